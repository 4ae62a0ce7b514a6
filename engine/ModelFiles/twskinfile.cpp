/*
 * Reads and writes a file that names a mesh file and lists the effect, textures, parameters and
 * drawing flags of each sub-mesh. The data is a row of chunks, each opened by a number, up to an
 * end chunk. The header must come before the sub-meshes, because its version decides which fields
 * ReadSubMesh expects. Read fills a local object and moves it over the old contents only at the
 * end chunk, so a failure changes nothing.
 */
#include "twskinfile.h"

#include <strings.h>
#include <algorithm>

#include "twdatastream.h"
#include "twdiagnostics.h"
#include "twstringpool.h"

namespace {

enum
{
    CHUNK_HEADER = 0,
    CHUNK_SUBMESHES = 1,
    CHUNK_END = -1
};

// A parameter's code is 33 plus its row in the table, so the codes run from 33 to 48, and moving a
// row changes the codes that FindCode gives.
constexpr int FIRST_CODE = 33, UNKNOWN_CODE = 32;
constexpr struct
{
    const char* szName;
    int nValues;
} PARAMETERS[] = {
    {"MaterialAmbient", 4},   {"MaterialDiffuse", 4}, {"MaterialSpecular", 4},     {"SpecularPower", 1},
    {"BumpPower", 1},         {"ReflectPower", 1},    {"uvanimation_position", 4}, {"uvanimation_rotation", 4},
    {"uvanimation_scale", 4}, {"morph_weight", 1},    {"fx_custom0", 0},           {"fx_custom1", 0},
    {"fx_custom2", 0},        {"fx_custom3", 0},      {"NoisePower", 1},           {"WaterSpeed", 1},
};

bool ReadInt(CTwDataStream& stream, int& nValue) { return stream.Read(&nValue, 4, 4) == 4; }

bool ReadParameters(CTwDataStream& stream, std::vector<TwSkinFileParam>& params)
{
    int nCount;
    if (!ReadInt(stream, nCount) || !TwHasRecords(stream, nCount, 9))
        return false;
    params.resize(nCount);
    for (TwSkinFileParam& param : params) {
        int nStoredCode;
        if (!TwReadPoolText(stream, param.Name, 256) || !ReadInt(stream, nStoredCode))
            return false;
        // The name decides, and the stored code is read only to get past it. An unknown name has
        // no values here, so no bytes are taken for it.
        param.nCode = TwSkinFile::FindCode(param.Name.c_str());
        TwAssert(param.nCode != UNKNOWN_CODE, "지원하지 않는 Custom Paramter입니다.");
        const int nBytes = 4 * std::max(TwSkinFile::GetValueCount(param.nCode), 0);
        if (nBytes && stream.Read(param.fValue, nBytes, 4) != DWORD(nBytes))
            return false;
    }
    return true;
}

bool ReadSubMesh(CTwDataStream& stream, int nVersion, TwSkinFileSubMesh& subMesh)
{
    int nTextures;
    if (!TwReadPoolText(stream, subMesh.EffectFile) || !ReadInt(stream, nTextures) || !TwHasRecords(stream, nTextures, 5))
        return false;
    subMesh.Textures.resize(nTextures);
    for (std::string& texture : subMesh.Textures)
        if (!TwReadPoolText(stream, texture))
            return false;
    if (nVersion >= 0x1001 && !ReadParameters(stream, subMesh.Params))
        return false;
    if (nVersion >= 0x1003) {
        int nBlend;
        if (!ReadInt(stream, nBlend) || stream.Read(&subMesh.fAlpha, 4, 4) != 4)
            return false;
        subMesh.bAlphaBlend = nBlend != 0;
    }
    if (nVersion >= 0x1004) {
        int flags[32];
        if (stream.Read(flags, sizeof flags, 4) != sizeof flags)
            return false;
        // Later versions have their 128 bytes read as well, which keeps the stream in step, but
        // the flags are taken from 0x1004 alone.
        if (nVersion == 0x1004) {
            subMesh.bTwoSided = flags[0] == 1;
            subMesh.bTwoPassAlpha = flags[1] == 1;
        }
    }
    return true;
}

bool WriteInt(CTwDataStream& stream, int nValue) { return stream.Write(&nValue, 4, 4); }

bool WriteSubMesh(CTwDataStream& stream, const TwSkinFileSubMesh& subMesh)
{
    bool ok = TwWritePoolText(stream, subMesh.EffectFile) && WriteInt(stream, int(subMesh.Textures.size()));
    for (const std::string& texture : subMesh.Textures)
        ok = ok && TwWritePoolText(stream, texture);
    ok = ok && WriteInt(stream, int(subMesh.Params.size()));
    for (const TwSkinFileParam& param : subMesh.Params) {
        // The code must belong to the name, since reading finds the number of values by name.
        // SpecularPower with the code of MaterialAmbient would write 16 bytes where 4 are read
        // back.
        const int nBytes = 4 * std::max(TwSkinFile::GetValueCount(param.nCode), 0);
        ok = ok && TwWritePoolText(stream, param.Name) && WriteInt(stream, param.nCode) &&
             (nBytes == 0 || stream.Write(param.fValue, nBytes, 4));
    }
    // These 32 numbers are written whatever the version, and ReadSubMesh takes the flags back only
    // if VERSION is 0x1004.
    const int flags[32] = {subMesh.bTwoSided, subMesh.bTwoPassAlpha};
    return ok && WriteInt(stream, subMesh.bAlphaBlend) && stream.Write(&subMesh.fAlpha, 4, 4) && stream.Write(flags, sizeof flags, 4);
}

}

int TwSkinFile::GetValueCount(int nCode)
{
    // A code below 33 wraps round to a huge row, so one comparison rejects both sides: 32 gives
    // -1, while 41 is row 8 with 4 values.
    const size_t nRow = size_t(nCode - FIRST_CODE);
    return nRow < std::size(PARAMETERS) ? PARAMETERS[nRow].nValues : -1;
}

int TwSkinFile::FindCode(const char* szName)
{
    for (size_t nRow = 0; nRow < std::size(PARAMETERS); ++nRow)
        if (strcasecmp(PARAMETERS[nRow].szName, szName) == 0)
            return FIRST_CODE + int(nRow);
    return UNKNOWN_CODE;
}

bool TwSkinFile::Read(CTwDataStream* pStream)
{
    TwSkinFile file;
    int nVersion = 0;
    for (int nChunk; ReadInt(*pStream, nChunk);) {
        if (nChunk == CHUNK_END) {
            if (file.MeshFile.empty())
                return false;
            *this = std::move(file);
            return true;
        }
        if (nChunk == CHUNK_HEADER) {
            if (!ReadInt(*pStream, nVersion) || !TwReadPoolText(*pStream, file.MeshFile))
                return false;
            TwAssert(nVersion >= 0x1003, "버젼이 틀립니다.");
        } else if (nChunk == CHUNK_SUBMESHES) {
            int nCount;
            if (!ReadInt(*pStream, nCount) || !TwHasRecords(*pStream, nCount, 9))
                return false;
            // Starting from default sub-meshes leaves defaults in fields that an older version
            // lacks; a second chunk of this kind replaces the first.
            file.SubMeshes.assign(nCount, {});
            for (TwSkinFileSubMesh& subMesh : file.SubMeshes)
                if (!ReadSubMesh(*pStream, nVersion, subMesh))
                    return false;
        } else {
            return false;
        }
    }
    return false;
}

bool TwSkinFile::Write(CTwDataStream* pStream) const
{
    bool ok = WriteInt(*pStream, CHUNK_HEADER) && WriteInt(*pStream, VERSION) && TwWritePoolText(*pStream, MeshFile) &&
              WriteInt(*pStream, CHUNK_SUBMESHES) && WriteInt(*pStream, int(SubMeshes.size()));
    for (const TwSkinFileSubMesh& subMesh : SubMeshes)
        ok = ok && WriteSubMesh(*pStream, subMesh);
    // Written only if all before it succeeded; Read refuses data that stops without this mark.
    return ok && WriteInt(*pStream, CHUNK_END);
}
