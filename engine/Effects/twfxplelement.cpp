#include "twfxplelement.h"

#include "twdatastream.h"
#include "twkernel.h"
#include "twobjectmessages.h"

CTwFXPointLightElement::CTwFXPointLightElement(const CTwFXPointLightElement* pTemplate) : CTwFXElement(FX_ELEMENT_POINT_LIGHT, pTemplate)
{
    if (pTemplate)
        m_nRange = pTemplate->m_nRange;
}

int CTwFXPointLightElement::Load(CTwDataStream* pStream) { return CTwFXElement::Load(pStream) && pStream->Read(&m_nRange, 4, 4) == 4; }

int CTwFXPointLightElement::CreateInstance()
{
    constexpr int nPointLight = 1;
    m_nObject = Kernel().CreateLightObject(nPointLight);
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
    if (m_nObject == -1)
        return;
    const bool bLit = m_bVisible && IsActiveAt(nFrame);
    const float fRange = bLit ? m_nRange * EvaluateScale(nFrame) : 0;   // outside its time it lights nothing
    Kernel().SendObjectMessage(m_nObject, LIGHTMSG_SET_RANGE, reinterpret_cast<intptr_t>(&fRange));
    if (!bLit)
        return;
    const D3DXVECTOR3 position = EvaluatePosition(nFrame);
    D3DXMatrixTranslation(&m_World, position.x, position.y, position.z);
    if (m_pParent)
        m_World *= *m_pParent;
    EvaluateColor(nFrame);
    m_Color[3] = 1;
    Kernel().SendObjectMessage(m_nObject, LIGHTMSG_SET_PARAMETERS, reinterpret_cast<intptr_t>(m_Color));
    Kernel().UpdateObject(m_nObject, &m_World);
}
