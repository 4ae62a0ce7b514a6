#include "TWEnvironment.h"
#include "twdatastream.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

constexpr DWORD UNPADDED_BLOCK_SIZE = 156;   // a shorter one lacks the three intensities
constexpr DWORD LIGHT_SET_SIZE = 144;
constexpr DWORD SKY_NAME_SIZE = 260;
constexpr DWORD PLAIN_SET_SIZE = 140;
constexpr DWORD FULL_SET_SIZE = PLAIN_SET_SIZE + SKY_NAME_SIZE + 8;

struct LightRows
{
    D3DXVECTOR4* row[4];
    explicit LightRows(CTwCross& light) : row{&light.m_XVector, &light.m_YVector, &light.m_ZVector, &light.m_Position} {}
};

/// All values behind the light frame, in the order of the files.
std::vector<float*> ListValues(TWEnvironment& env)
{
    std::vector<float*> values;
    for (auto* pColor : {&env.Ambient, &env.Diffuse, &env.Specular, &env.Fog})
        for (float& fPart : *pColor)
            values.push_back(&fPart);
    for (float* pValue : {&env.fFogStart, &env.fFogEnd, &env.fGlow, &env.fHighlight, &env.fFarClip, &env.fFar2, &env.fFar3,
                          &env.fSceneIntensity, &env.fGlowIntensity, &env.fHighlightIntensity})
        values.push_back(pValue);
    return values;
}

bool ReadLight(CTwDataStream& stream, CTwCross& light, bool bPadded)
{
    float fPadding = 0;
    light.Reset();
    for (D3DXVECTOR4* pRow : LightRows(light).row)
        if (!stream.ReadValue(pRow->x) || !stream.ReadValue(pRow->y) || !stream.ReadValue(pRow->z) ||
            (bPadded && !stream.ReadValue(fPadding)))
            return false;
    const D3DXVECTOR4& front = light.m_ZVector;
    if (front.x == 0 && front.y == 0 && front.z == 0) {   // no light was set
        const D3DXVECTOR3 place = light.GetPosition();
        light.Reset();
        light.SetPosition(place.x, place.y, place.z);
    }
    return true;
}

void WriteLight(CTwDataStream& stream, const CTwCross& light, bool bPadded)
{
    CTwCross copy = light;
    for (const D3DXVECTOR4* pRow : LightRows(copy).row) {
        for (const float fValue : {pRow->x, pRow->y, pRow->z})
            stream.WriteValue(fValue);
        if (bPadded)
            stream.WriteValue(pRow->w);
    }
}

bool ReadValues(CTwDataStream& stream, const std::vector<float*>& values, size_t nCount)
{
    for (size_t i = 0; i < std::min(nCount, values.size()); ++i)
        if (!stream.ReadValue(*values[i]))
            return false;
    return true;
}

}

bool TWEnvironment::ReadBlock(CTwDataStream& stream, DWORD nSize)
{
    const DWORD nEnd = stream.Tell() + nSize;
    if (nSize > stream.GetLeft())
        return false;
    const bool bPadded = nSize == BLOCK_SIZE;
    const DWORD nLightEnd = 4 + (bPadded ? 64 : 48);
    if (nSize >= nLightEnd && (bPadded || nSize <= UNPADDED_BLOCK_SIZE)) {
        TWEnvironment loaded;
        stream.ReadValue(loaded.nVersion);
        ReadLight(stream, loaded.Light, bPadded);
        ReadValues(stream, ListValues(loaded), (nSize - nLightEnd) / 4);
        if (nSize < UNPADDED_BLOCK_SIZE) {
            loaded.fSceneIntensity = 1;
            loaded.fGlowIntensity = loaded.fHighlightIntensity = 0;
        }
        *this = loaded;
    }
    stream.Seek(int(nEnd), 0);
    return true;
}

bool TWEnvironment::WriteBlock(CTwDataStream& stream) const
{
    TWEnvironment copy = *this;
    bool bGood = stream.WriteValue(nVersion);
    WriteLight(stream, Light, true);
    for (const float* pValue : ListValues(copy))
        bGood &= stream.WriteValue(*pValue);
    return bGood;
}

bool TWEnvironment::ReadSet(CTwDataStream& stream, char* szSky)
{
    const DWORD nSize = stream.GetLeft();
    char szName[SKY_NAME_SIZE] = {};
    TWEnvironment loaded = *this;
    if (nSize == LIGHT_SET_SIZE) {
        loaded.ReadBlock(stream, nSize);
    } else if (nSize == PLAIN_SET_SIZE || nSize == FULL_SET_SIZE) {
        stream.ReadValue(loaded.nVersion);
        ReadLight(stream, loaded.Light, true);
        ReadValues(stream, ListValues(loaded), 18);   // four colours and the fog's ends
        if (nSize == FULL_SET_SIZE) {
            stream.Read(szName, SKY_NAME_SIZE, 0);
            stream.ReadValue(loaded.fGlow);
            stream.ReadValue(loaded.fHighlight);
        }
    } else {
        return false;
    }
    if (!std::ranges::all_of(ListValues(loaded), [](const float* pValue) { return std::isfinite(*pValue); }))
        return false;
    const auto keepWhenMissing = [](float& fNew, float fOld) { fNew = fNew > 0 ? fNew : fOld; };
    keepWhenMissing(loaded.fFarClip, fFarClip);
    keepWhenMissing(loaded.fFar2, fFar2);
    keepWhenMissing(loaded.fFar3, fFar3);
    if (nSize != PLAIN_SET_SIZE) {
        loaded.fSceneIntensity = 1 - loaded.fGlow;
        loaded.fGlowIntensity = loaded.fGlow;
        loaded.fHighlightIntensity = loaded.fHighlight;
    }
    *this = loaded;
    if (szSky) {
        szName[SKY_NAME_SIZE - 1] = 0;
        strcpy(szSky, szName);
    }
    return true;
}

bool TWEnvironment::WriteSet(CTwDataStream& stream, const char* szSky) const
{
    TWEnvironment copy = *this;
    const std::vector<float*> values = ListValues(copy);
    const DWORD nStart = stream.Tell();
    if (!szSky) {
        stream.WriteValue(nVersion);
        WriteLight(stream, Light, false);
        for (size_t i = 0; i < values.size() - 3; ++i)
            stream.WriteValue(*values[i]);
        return stream.Tell() - nStart == LIGHT_SET_SIZE;
    }
    char szName[SKY_NAME_SIZE] = {};
    strncpy(szName, szSky, SKY_NAME_SIZE - 1);
    stream.WriteValue(std::max(nVersion, 102));
    WriteLight(stream, Light, true);
    for (size_t i = 0; i < 18; ++i)
        stream.WriteValue(*values[i]);
    stream.Write(szName, SKY_NAME_SIZE, 0);
    stream.WriteValue(fGlow);
    stream.WriteValue(fHighlight);
    return stream.Tell() - nStart == FULL_SET_SIZE;
}
