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

constexpr int FIRST_CODE = 33, UNKNOWN_CODE = 32;
constexpr struct
{
    const char* szName;
    int nValues;
} Parameters[] = {
    {"MaterialAmbient", 4},   {"MaterialDiffuse", 4}, {"MaterialSpecular", 4},     {"SpecularPower", 1},
    {"BumpPower", 1},         {"ReflectPower", 1},    {"uvanimation_position", 4}, {"uvanimation_rotation", 4},
    {"uvanimation_scale", 4}, {"morph_weight", 1},    {"fx_custom0", 0},           {"fx_custom1", 0},
    {"fx_custom2", 0},        {"fx_custom3", 0},      {"NoisePower", 1},           {"WaterSpeed", 1},
};

bool ReadInt(CTwDataStream& stream, int& value) { return stream.Read(&value, 4, 4) == 4; }

bool ReadParameters(CTwDataStream& stream, std::vector<TwSkinFileParam>& params)
{
    int count;
    if (!ReadInt(stream, count) || !TwHasRecords(stream, count, 9))
        return false;
    params.resize(count);
    for (TwSkinFileParam& param : params) {
        int storedCode;
        if (!TwReadPoolText(stream, param.Name, 256) || !ReadInt(stream, storedCode))
            return false;
        param.nCode = TwSkinFile::FindCode(param.Name.c_str());
        TwAssert(param.nCode != UNKNOWN_CODE, "지원하지 않는 Custom Paramter입니다.");
        const int bytes = 4 * std::max(TwSkinFile::GetValueCount(param.nCode), 0);
        if (bytes && stream.Read(param.fValue, bytes, 4) != DWORD(bytes))
            return false;
    }
    return true;
}

bool ReadSubMesh(CTwDataStream& stream, int version, TwSkinFileSubMesh& subMesh)
{
    int textures;
    if (!TwReadPoolText(stream, subMesh.EffectFile) || !ReadInt(stream, textures) || !TwHasRecords(stream, textures, 5))
        return false;
    subMesh.Textures.resize(textures);
    for (std::string& texture : subMesh.Textures)
        if (!TwReadPoolText(stream, texture))
            return false;
    if (version >= 0x1001 && !ReadParameters(stream, subMesh.Params))
        return false;
    if (version >= 0x1003) {
        int blend;
        if (!ReadInt(stream, blend) || stream.Read(&subMesh.fAlpha, 4, 4) != 4)
            return false;
        subMesh.bAlphaBlend = blend != 0;
    }
    if (version >= 0x1004) {
        int flags[32];
        if (stream.Read(flags, sizeof flags, 4) != sizeof flags)
            return false;
        if (version == 0x1004) {
            subMesh.bTwoSided = flags[0] == 1;
            subMesh.bTwoPassAlpha = flags[1] == 1;
        }
    }
    return true;
}

bool WriteInt(CTwDataStream& stream, int value) { return stream.Write(&value, 4, 4); }

bool WriteSubMesh(CTwDataStream& stream, const TwSkinFileSubMesh& subMesh)
{
    bool ok = TwWritePoolText(stream, subMesh.EffectFile) && WriteInt(stream, int(subMesh.Textures.size()));
    for (const std::string& texture : subMesh.Textures)
        ok = ok && TwWritePoolText(stream, texture);
    ok = ok && WriteInt(stream, int(subMesh.Params.size()));
    for (const TwSkinFileParam& param : subMesh.Params) {
        const int bytes = 4 * std::max(TwSkinFile::GetValueCount(param.nCode), 0);
        ok = ok && TwWritePoolText(stream, param.Name) && WriteInt(stream, param.nCode) &&
             (bytes == 0 || stream.Write(param.fValue, bytes, 4));
    }
    const int flags[32] = {subMesh.bTwoSided, subMesh.bTwoPassAlpha};
    return ok && WriteInt(stream, subMesh.bAlphaBlend) && stream.Write(&subMesh.fAlpha, 4, 4) && stream.Write(flags, sizeof flags, 4);
}

}

int TwSkinFile::GetValueCount(int nCode)
{
    const size_t row = size_t(nCode - FIRST_CODE);
    return row < std::size(Parameters) ? Parameters[row].nValues : -1;
}

int TwSkinFile::FindCode(const char* szName)
{
    for (size_t row = 0; row < std::size(Parameters); ++row)
        if (strcasecmp(Parameters[row].szName, szName) == 0)
            return FIRST_CODE + int(row);
    return UNKNOWN_CODE;
}

bool TwSkinFile::Read(CTwDataStream* pStream)
{
    TwSkinFile file;
    int version = 0;
    for (int chunk; ReadInt(*pStream, chunk);) {
        if (chunk == CHUNK_END) {
            *this = std::move(file);
            return true;
        }
        if (chunk == CHUNK_HEADER) {
            if (!ReadInt(*pStream, version) || !TwReadPoolText(*pStream, file.MeshFile))
                return false;
            TwAssert(version >= 0x1003, "버젼이 틀립니다.");
        } else if (chunk == CHUNK_SUBMESHES) {
            int count;
            if (!ReadInt(*pStream, count) || !TwHasRecords(*pStream, count, 9))
                return false;
            file.SubMeshes.assign(count, {});
            for (TwSkinFileSubMesh& subMesh : file.SubMeshes)
                if (!ReadSubMesh(*pStream, version, subMesh))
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
    return ok && WriteInt(*pStream, CHUNK_END);
}
