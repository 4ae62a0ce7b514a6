#include "twfxplelement.h"

#include "twdatastream.h"
#include "twkernel.h"
#include "twobjectmessages.h"

static CTwKernel& Kernel() { return *CTwKernel::GetInstance(); }

CTwFXPointLightElement::CTwFXPointLightElement(const CTwFXPointLightElement* pTemplate) : CTwFXElement(FX_ELEMENT_POINT_LIGHT, pTemplate)
{
    if (pTemplate)
        m_nRange = pTemplate->m_nRange;
}

int CTwFXPointLightElement::Load(CTwDataStream* pStream) { return CTwFXElement::Load(pStream) && pStream->Read(&m_nRange, 4, 4) == 4; }

int CTwFXPointLightElement::CreateInstance()
{
    constexpr int pointLight = 1;
    m_nObject = Kernel().CreateLightObject(pointLight);
    return 1;
}

void CTwFXPointLightElement::DeleteInstance()
{
    if (m_nObject != -1)
        Kernel().DeleteObject(m_nObject);
    m_nObject = -1;
}

void CTwFXPointLightElement::Process(DWORD nFrame, float)
{
    if (!m_bVisible || m_nObject == -1 || !IsActiveAt(nFrame))
        return;
    const D3DXVECTOR3 position = EvaluatePosition(nFrame);
    D3DXMatrixTranslation(&m_World, position.x, position.y, position.z);
    if (m_pParent)
        m_World *= *m_pParent;
    EvaluateColor(nFrame);
    m_Color[3] = 1;
    const float range = m_nRange * EvaluateScale(nFrame);
    Kernel().SendObjectMessage(m_nObject, LIGHTMSG_SET_PARAMETERS, reinterpret_cast<intptr_t>(m_Color));
    Kernel().SendObjectMessage(m_nObject, LIGHTMSG_SET_RANGE, reinterpret_cast<intptr_t>(&range));
    Kernel().UpdateObject(m_nObject, &m_World);
}
