#include "twpointlights.h"

#include <algorithm>
#include <cmath>

#include "twdiagnostics.h"
#include "twkernel.h"
#include "twlightobject.h"

void CTwPointLights::Add(int nObject)
{
    if (TwAssert(m_Objects.size() < MAX_LIGHTS, "m_nPointLightCount < 200"))
        m_Objects.push_back(nObject);
}

void CTwPointLights::Remove(int nObject) { std::erase(m_Objects, nObject); }

void CTwPointLights::Update()
{
    m_Positions.clear();
    m_Colors.clear();
    for (const int nObject : m_Objects)
        if (auto* pLight = ToKind<CTwLightObject>(Kernel().GetObject(nObject))) {
            m_Positions.push_back(*pLight->GetPosition());
            m_Colors.push_back(*pLight->GetParameters());
        }
}

int CTwPointLights::Select(const D3DXVECTOR3& center, float fRadius)
{
    int nCount = 0;
    for (size_t i = 0; i < m_Positions.size() && nCount < MAX_SELECTED; ++i) {
        const D3DXVECTOR4& light = m_Positions[i];
        if (light.w == 0 || fRadius == 0)
            continue;
        const D3DXVECTOR3 toLight(light.x - center.x, light.y - center.y, light.z - center.z);
        const float fReach = light.w + fRadius;
        if (fReach * fReach - D3DXVec3LengthSq(&toLight) > 0)
            m_nSelected[nCount++] = int(i);
    }
    m_nSelected[nCount] = -1;
    return nCount;
}

int CTwPointLights::GetSelectedCount() const { return int(std::find(m_nSelected.begin(), m_nSelected.end(), -1) - m_nSelected.begin()); }

void CTwPointLights::DrawSpots() const
{
    for (const int nObject : m_Objects) {
        auto* pLight = ToKind<CTwLightObject>(Kernel().GetObject(nObject));
        if (!pLight)
            continue;
        const D3DXVECTOR4& light = *pLight->GetPosition();
        const float fHeight = light.y - Kernel().GetWorldHeight(light.x, light.z);
        const float fRadiusSquared = light.w * light.w - fHeight * fHeight;
        if (fHeight <= 0 || fRadiusSquared <= 0)
            continue;
        const D3DXVECTOR4& color = *pLight->GetParameters();
        const float fFade = 1 - fHeight / light.w;
        const auto channel = [fFade](float fValue) { return DWORD(int(fValue * fFade * 255)) & 0xFF; };
        Kernel().AddDecal(light.x, light.z, -1, std::sqrt(fRadiusSquared), 0, 0,
                          0xFF000000 | channel(color.x) << 16 | channel(color.y) << 8 | channel(color.z), 1);
    }
}
