#include "twparticlefile.h"

#include "twdatastream.h"
#include "wintext.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr int OLD_VERSION = 11;
constexpr DWORD OLD_PARAM_SIZE = 92;   // without the attached and screen flags
constexpr int LONGEST_NAME = 260, HEADER_PADDING = 120, NEW_PADDING = 252, OLD_PADDING = 256;

bool Skip(CTwDataStream* pStream, int nBytes)
{
    if (pStream->GetSize() - pStream->Tell() < DWORD(nBytes))
        return false;
    pStream->Seek(nBytes, 1);
    return true;
}

/// Whether the values can be drawn with.
bool IsUsable(const PARTICLE_EMITTER_DATA& param)
{
    const float* pFirst = &param.fSpeedMin;
    return param.nParticleCount >= 0 && param.nParticleCount <= MAX_EMITTER_PARTICLES && param.nBlendOp >= 0 && param.nBlendOp <= 4 &&
           param.nSrcBlend >= 0 && param.nSrcBlend <= 10 && param.nDestBlend >= 0 && param.nDestBlend <= 10 &&
           std::all_of(pFirst, &param.fResistLength + 1, [](float f) { return std::isfinite(f); });
}

}

bool TwParticleEmitterRecord::Load(CTwDataStream* pStream, int nVersion)
{
    const bool bOld = nVersion <= OLD_VERSION;
    const DWORD nSize = bOld ? OLD_PARAM_SIZE : DWORD(sizeof Param);
    Param = {};
    if (pStream->Read(&Param, nSize, 4) != nSize || !IsUsable(Param))
        return false;
    Param.nLife = std::max(Param.nLife, 1);
    Param.nEmissionFrames = std::max(Param.nEmissionFrames, 1);
    return (bOld || Skip(pStream, NEW_PADDING)) && Color.Load(pStream) && Alpha.Load(pStream) && Scale.Load(pStream) &&
           (!bOld || Skip(pStream, OLD_PADDING));
}

void TwParticleEmitterRecord::Save(CTwDataStream* pStream) const
{
    const char szPadding[NEW_PADDING] = {};
    pStream->Write(&Param, sizeof Param, 4);
    pStream->Write(szPadding, NEW_PADDING, 0);
    Color.Save(pStream);
    Alpha.Save(pStream);
    Scale.Save(pStream);
}

bool TwParticleFile::Load(CTwDataStream* pStream)
{
    int nCount;
    if (pStream->Read(&nVersion, 4, 4) != 4 || pStream->Read(&nCount, 4, 4) != 4 || nCount < 0 || !Skip(pStream, HEADER_PADDING))
        return false;
    for (int i = 0; i < nCount; ++i) {
        char szTexture[LONGEST_NAME];
        if (pStream->Read(szTexture, LONGEST_NAME, 0) != LONGEST_NAME || !std::memchr(szTexture, 0, LONGEST_NAME))
            return false;
        Emitter& emitter = Emitters.emplace_back();
        emitter.sTexture = szTexture;
        if (!emitter.Record.Load(pStream, nVersion))
            return false;
    }
    return nCount > 0 || pStream->IsEOF();   // models begin like a file without emitters
}

void TwParticleFile::SaveHeader(CTwDataStream* pStream, int nEmitterCount)
{
    const int nCurrentVersion = 12;
    const char szPadding[HEADER_PADDING] = {};
    pStream->Write(&nCurrentVersion, 4, 4);
    pStream->Write(&nEmitterCount, 4, 4);
    pStream->Write(szPadding, HEADER_PADDING, 0);
}

void TwParticleFile::SaveTextureName(CTwDataStream* pStream, const std::string& path)
{
    char szName[LONGEST_NAME] = {};
    const size_t nName = path.rfind('\\') + 1;
    CopyText(szName, LONGEST_NAME, path.c_str() + nName);   // whole characters
    pStream->Write(szName, LONGEST_NAME, 0);
}
