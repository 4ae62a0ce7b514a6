/*
 * Steers a point light in the kernel by the element's tables for position, colour and scale.
 * CreateInstance makes the light for elements only, so for list entries m_nObject stays -1 and the
 * methods that reach the light do nothing. Process sends colour, range and matrix on each frame in
 * which the element is active and visible.
 */
#include "ToolFXPointLightElement.h"
#include "StreamRecords.h"
#include "twkernel.h"
#include "twlightobject.h"
#include "twobjectmessages.h"

int CToolFXPointLightElement::CreateInstance()
{
    // A second call keeps the light that is there, so none is left behind in the kernel.
    if (IsElement() && m_nObject == -1)
        m_nObject = Kernel().CreateLightObject(CTwLightObject::LIGHT_POINT);
    return 1;
}

void CToolFXPointLightElement::DeleteInstance()
{
    if (m_nObject != -1)
        Kernel().DeleteObject(m_nObject);
    m_nObject = -1;
}

void CToolFXPointLightElement::SetLightRange(float fRange)
{
    // The message carries the address of the parameter, which is valid only during this call.
    if (m_nObject != -1)
        Kernel().SendObjectMessage(m_nObject, LIGHTMSG_SET_RANGE, reinterpret_cast<intptr_t>(&fRange));
}

void CToolFXPointLightElement::SetActive(bool bActive)
{
    CToolFXElement::SetActive(bActive);
    // The light object remains and a range of 0 puts it out. Process sets the range again once the
    // element is active.
    if (!bActive)
        SetLightRange(0);
}

/// Outside its frames the light stays as it was last.
void CToolFXPointLightElement::Process(DWORD nFrame, float)
{
    if (!IsElement() || !IsActive() || !m_bVisible || m_nObject == -1 || !IsActiveAt(nFrame))
        return;
    const D3DXVECTOR3 position = EvaluatePosition(nFrame);
    D3DXMatrixTranslation(&m_World, position.x, position.y, position.z);
    // The light's own position comes first and the parent's matrix after it, so the position is
    // relative to the parent.
    if (m_pParent)
        m_World *= *m_pParent;
    EvaluateColor(nFrame);
    // The fourth value is fixed at 1, whatever the colour table gave.
    m_Color[3] = 1;
    CTwKernel& kernel = Kernel();
    kernel.SendObjectMessage(m_nObject, LIGHTMSG_SET_PARAMETERS, reinterpret_cast<intptr_t>(m_Color));
    // The scale table works as a factor: a range of 100 at scale 0.5 gives 50.
    SetLightRange(float(m_nRange) * EvaluateScale(nFrame));
    kernel.UpdateObject(m_nObject, &m_World);
}

void CToolFXPointLightElement::CopyFrom(const CToolFXElement& other)
{
    CToolFXElement::CopyFrom(other);
    if (const auto* pLight = dynamic_cast<const CToolFXPointLightElement*>(&other))
        m_nRange = pLight->m_nRange;
}

const std::vector<FXPageRow>& CToolFXPointLightElement::GetPageRows() const
{
    static const std::vector<FXPageRow> rows = {
        LifePage("Set start frame of the specific element.", "Set end frame of the specific element."),
        {"Diffuse", {GetLinkRow(FXPROPERTY_COLORS)}, FXPAGE_COLOR},
        {"Range",
         {GetLinkRow(FXPROPERTY_GRAPH), {FXPROPERTY_ATTENUATION, "Attenuation", FXITEM_NUMBER, "Light Attenuation."}},
         FXPAGE_SCALE},
        PositionPage(true),
    };
    return rows;
}

void CToolFXPointLightElement::PropertyChanged(int nPage, int nItem)
{
    const CFXPropertyItem* pItem = GetItem(nPage, nItem);
    if (pItem && pItem->m_nProperty == FXPROPERTY_ATTENUATION)
        m_nRange = pItem->m_nValue;
    CToolFXElement::PropertyChanged(nPage, nItem);
}

void CToolFXPointLightElement::UpdateProperty(int nPage, int nItem)
{
    CFXPropertyItem* pItem = GetItem(nPage, nItem);
    if (pItem && pItem->m_nProperty == FXPROPERTY_ATTENUATION)
        pItem->m_nValue = m_nRange;
    CToolFXElement::UpdateProperty(nPage, nItem);
}

void CToolFXPointLightElement::SaveProject(CTwDataStream& stream) const
{
    CToolFXElement::SaveProject(stream);
    if (IsElement())
        WriteRaw(stream, m_nRange);
}

bool CToolFXPointLightElement::LoadProject(CTwDataStream& stream, float fVersion)
{
    // Entries have no range in the project, so for them the common part is enough.
    return CToolFXElement::LoadProject(stream, fVersion) && (!IsElement() || ReadRaw(stream, m_nRange));
}

void CToolFXPointLightElement::Export(CTwDataStream& stream) const
{
    CToolFXElement::Export(stream);
    stream.WriteValue(m_nRange);
}
