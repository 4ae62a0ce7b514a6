#include "twparticlefile.h"

#include "twdatastream.h"
#include "wintext.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

constexpr int oldVersion = 11;
constexpr DWORD oldParamSize = 92;   // without the attached and screen flags
constexpr int longestName = 260, headerPadding = 120, newPadding = 252, oldPadding = 256;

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
    const bool old = nVersion <= oldVersion;
    const DWORD nSize = old ? oldParamSize : DWORD(sizeof Param);
    Param = {};
    if (pStream->Read(&Param, nSize, 4) != nSize || !IsUsable(Param))
        return false;
    Param.nLife = std::max(Param.nLife, 1);
    Param.nEmissionFrames = std::max(Param.nEmissionFrames, 1);
    return (old || Skip(pStream, newPadding)) && Color.Load(pStream) && Alpha.Load(pStream) && Scale.Load(pStream) &&
           (!old || Skip(pStream, oldPadding));
}

void TwParticleEmitterRecord::Save(CTwDataStream* pStream) const
{
    const char padding[newPadding] = {};
    pStream->Write(&Param, sizeof Param, 4);
    pStream->Write(padding, newPadding, 0);
    Color.Save(pStream);
    Alpha.Save(pStream);
    Scale.Save(pStream);
}

bool TwParticleFile::Load(CTwDataStream* pStream)
{
    int nCount;
    if (pStream->Read(&nVersion, 4, 4) != 4 || pStream->Read(&nCount, 4, 4) != 4 || nCount < 0 || !Skip(pStream, headerPadding))
        return false;
    for (int i = 0; i < nCount; ++i) {
        char szTexture[longestName];
        if (pStream->Read(szTexture, longestName, 0) != longestName || !std::memchr(szTexture, 0, longestName))
            return false;
        Emitter& emitter = Emitters.emplace_back();
        emitter.sTexture = szTexture;
        if (!emitter.Record.Load(pStream, nVersion))
            return false;
    }
    return true;
}

void TwParticleFile::SaveHeader(CTwDataStream* pStream, int nEmitterCount)
{
    const int nCurrentVersion = 12;
    const char padding[headerPadding] = {};
    pStream->Write(&nCurrentVersion, 4, 4);
    pStream->Write(&nEmitterCount, 4, 4);
    pStream->Write(padding, headerPadding, 0);
}

void TwParticleFile::SaveTextureName(CTwDataStream* pStream, const std::string& sPath)
{
    char szName[longestName] = {};
    const size_t nName = sPath.rfind('\\') + 1;
    CopyText(szName, longestName, sPath.c_str() + nName);   // whole characters
    pStream->Write(szName, longestName, 0);
}
