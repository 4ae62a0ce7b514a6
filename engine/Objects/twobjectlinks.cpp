// What an object carries.
#include <algorithm>

#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmesh.h"
#include "twobject.h"

CTwObject* CTwObject::GetChild(int nObject) const
{
    CTwObject* pObject = Kernel().GetObject(nObject);
    return pObject && pObject->GetParent() == m_nKernelPoolIndex ? pObject : nullptr;
}

void CTwObject::PrefetchParts() const
{
    __builtin_prefetch(m_pMaterials.get());
    for (const Link& link : m_Links)
        Kernel().PrefetchObject(link.nObject);
}

CTwObject* CTwObject::GetLinkedObject(int nObject) const
{
    const std::vector<KERNEL_COMMAND>& commands = Kernel().GetPreCommandList();
    const bool bWaits = std::any_of(commands.begin(), commands.end(), [=, this](const KERNEL_COMMAND& c) {
        return c.nCommand == KERNEL_CMD_LINK_OBJECT && c.nBuffer[0] == m_nKernelPoolIndex && c.nBuffer[2] == nObject;
    });
    return bWaits ? Kernel().GetObject(nObject) : GetChild(nObject);
}

void CTwObject::DropLostLinks()
{
    std::erase_if(m_Links, [this](const Link& link) { return !GetChild(link.nObject); });
}

void CTwObject::PostLink(CTwObject& child, int nLinkIndex)
{
    child.ClearLogicBoneMatrices();
    Kernel().GetPreCommandList().push_back({KERNEL_CMD_LINK_OBJECT, {m_nKernelPoolIndex, nLinkIndex, child.GetKernelPoolIndex(), 0}});
}

const D3DXMATRIX* CTwObject::PostUnlink(int nObject, const D3DXVECTOR3* pVelocity)
{
    CTwObject* pChild = GetLinkedObject(nObject);
    if (!pChild)
        return nullptr;
    if (pChild->IsRagdollLinked())
        pChild->UnlinkRagdoll(pVelocity);
    Kernel().GetPreCommandList().push_back({KERNEL_CMD_UNLINK_OBJECT, {m_nKernelPoolIndex, nObject, 0, 0}});
    return pChild->GetObjectMatrix();
}

void CTwObject::LinkObject(int nLinkIndex, int nObjectID)
{
    CTwObject* pChild = Kernel().GetObject(nObjectID);
    const auto isSame = [&](const Link& link) { return link.nLinkIndex == nLinkIndex && link.nObject == nObjectID; };
    if (!pChild || (GetChild(nObjectID) && std::any_of(m_Links.begin(), m_Links.end(), isSame)))
        return;
    PostLink(*pChild, nLinkIndex);
    TwTrace("CTwObject(%d) : LinkObject(%d, %d)\n", m_nKernelPoolIndex, nLinkIndex, nObjectID);
}

const D3DXMATRIX* CTwObject::UnlinkObject(int nObjectID, const D3DXVECTOR3* pVelocity)
{
    TwTrace("CTwObject(%d) : UnlinkObject(%d)\n", m_nKernelPoolIndex, nObjectID);
    return PostUnlink(nObjectID, pVelocity);
}

void CTwObject::ProcessLinkCommand(const KERNEL_COMMAND* pCmd)
{
    CTwObject* pChild = Kernel().GetObject(pCmd->nBuffer[2]);
    if (!TwAssert(pCmd->nBuffer[0] == m_nKernelPoolIndex,
                  "pCmd->nBuffer[0]== GetKernelPoolIndex() && \"Error : Invalid Link Request!!\"") ||
        !pChild)
        return;
    for (const CTwObject* pCarrier = this; pCarrier; pCarrier = Kernel().GetObject(pCarrier->GetParent()))
        if (!TwAssert(pCarrier != pChild, "no object carries itself"))
            return;
    pChild->SetEnable(false);
    pChild->ClearRenderBoneMatrices();
    pChild->SetParent(m_nKernelPoolIndex);
    m_Links.push_back({pCmd->nBuffer[1], pCmd->nBuffer[2]});
}

void CTwObject::ProcessUnlinkCommand(const KERNEL_COMMAND* pCmd)
{
    const int nObject = pCmd->nBuffer[1];
    const auto link = std::find_if(m_Links.begin(), m_Links.end(), [&](const Link& l) { return l.nObject == nObject; });
    if (link == m_Links.end())
        return;
    if (CTwObject* pChild = GetChild(nObject)) {
        pChild->SetParent(-1);
        pChild->SetEnable(true);
    }
    m_Links.erase(link);
}

void CTwObject::ApplyLinkMatrices()
{
    if (!m_pMesh || m_pMesh->GetLinkDummyCount() == 0)
        return;
    const auto place = [this](CTwObject& child, int nLinkIndex) {
        if (const D3DXMATRIX* pDummy = child.IsRagdollLinked() ? m_pMesh->GetLinkDummyMatrix(nLinkIndex) : nullptr) {
            const D3DXMATRIX matrix = *pDummy * m_Matrix;
            child.SetRagdollLinkMatrix(false, &matrix);
        }
    };
    ForEachLink(place);
    // Links that have been asked for count already.
    for (const KERNEL_COMMAND& command : Kernel().GetPreCommandList())
        if (command.nCommand == KERNEL_CMD_LINK_OBJECT && command.nBuffer[0] == m_nKernelPoolIndex)
            if (CTwObject* pChild = Kernel().GetObject(command.nBuffer[2]))
                place(*pChild, command.nBuffer[1]);
}

bool CTwObject::UpdateLinks(float fDistance)
{
    m_fCameraDistance = fDistance;
    ForEachLink([&](CTwObject& child, int nLinkIndex) {
        if (!child.IsShow())
            return;
        if (const D3DXMATRIX* pDummy = m_pMesh ? m_pMesh->GetLinkDummyMatrix(nLinkIndex) : nullptr) {
            const D3DXMATRIX matrix = *pDummy * m_Matrix;
            child.SetObjectMatrix(&matrix);
        }
        child.UpdateLinks(m_fCameraDistance);
    });
    return true;
}
