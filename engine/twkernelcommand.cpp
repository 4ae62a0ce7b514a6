// Commands that wait for their place in the frame, queries, and small operations on single objects.
#include <algorithm>
#include <bit>
#include <cstdio>
#include "3ddevice.h"
#include "twani.h"
#include "twaniobject.h"
#include "twcamera.h"
#include "twfxobject.h"
#include "twkernel.h"
#include "twmesh.h"
#include "twparticlepool.h"
#include "twphysicsmgr.h"
#include "twskin.h"
#include "winfile.h"
#include "wintext.h"
#include "wintime.h"

namespace {

/// Null, with a report, for anything but an animated object.
CTwAniObject* GetAniObject(CTwKernel& kernel, int nObject)
{
    // A negative index is reported and refused before it reaches GetObject.
    if (!TwAssert(nObject >= 0, "nObjectIndex >= 0"))
        return nullptr;
    CTwObject* pObject = kernel.GetObject(nObject);
    auto* pAniObject = ToKind<CTwAniObject>(pObject);
    // This report is limited to an object that exists but is of another kind. When GetObject
    // yields null, the caller gets null without this second message.
    if (pObject)
        TwAssert(pAniObject, "m_ppObjectPool[nObjectIndex]->GetObjectType()==CTwObject::TW_ANIMATION_OBJECT");
    return pAniObject;
}

}

// The value travels in nBuffer[3], where ProcessPreCommands picks it up for SetDeviceState. The -1
// in nBuffer[0] stands in the place where other commands carry an object index.
void CTwKernel::PostSetRenderState(int nValue) { m_PreCommands.push_back({KERNEL_CMD_DEVICE_STATE, {-1, 0, 0, nValue}}); }

// Shared by both queues. The object may have gone since the command was queued, and the unlink is
// then dropped without a report.
void CTwKernel::ProcessUnlink(const KERNEL_COMMAND& command)
{
    CTwObject* pObject = GetObject(command.nBuffer[0]);
    if (!pObject)
        return;
    // Every command other than KERNEL_CMD_UNLINK_OBJECT takes the bone branch, so callers pass in
    // only the two unlink kinds. For a bone unlink, nBuffer[1] selects what UnlinkBoneObjects
    // works on, and an object that is not animated is left alone.
    if (command.nCommand == KERNEL_CMD_UNLINK_OBJECT)
        pObject->ProcessUnlinkCommand(&command);
    else if (auto* pAniObject = ToKind<CTwAniObject>(pObject))
        pAniObject->UnlinkBoneObjects(command.nBuffer[1]);
}

void CTwKernel::ProcessPreCommands()
{
    // A handler may add commands; they run in the same pass.
    for (size_t i = 0; i < m_PreCommands.size(); ++i) {
        // Copied by value, because a handler that adds a command can make the vector reallocate,
        // which would leave a reference dangling.
        const KERNEL_COMMAND command = m_PreCommands[i];
        CTwObject* pObject = GetObject(command.nBuffer[0]);
        switch (command.nCommand) {
        case KERNEL_CMD_LINK_OBJECT: {
            // The parent is in nBuffer[0] and the child in nBuffer[2]. Both must exist when the
            // command runs, not merely when it was queued.
            CTwObject* pChild = GetObject(command.nBuffer[2]);
            if (!TwAssert(pObject && pChild, "pObject && \"Invalid Object!!\""))
                break;
            pObject->ProcessLinkCommand(&command);
            // Linking an effect also resumes and shows it, so whoever queues the link needs no
            // separate call for that.
            if (CTwFXObject* pEffect = ToKind<CTwFXObject>(pChild)) {
                pEffect->SetPlayState(FX_RESUME, 0);
                pEffect->SetShow(true);
            }
            break;
        }
        case KERNEL_CMD_UNLINK_OBJECT:
        case KERNEL_CMD_UNLINK_BONE:
            ProcessUnlink(command);
            break;
        case KERNEL_CMD_PROPAGATE_FLAG:
            if (TwAssert(pObject, "pObject && \"Pre Kernel Command : Invalid Object!!\""))
                pObject->SetAlphaBlend(command.nBuffer[1] != 0);
            break;
        case KERNEL_CMD_SET_ALPHA:
            // The slot is an int that holds the bits of a float, so it is reinterpreted and not
            // converted: 0x3F000000 becomes 0.5, where a plain cast would give about a billion.
            if (TwAssert(pObject, "pObject && \"Pre Kernel Command : Invalid Object!!\""))
                pObject->SetAlpha(std::bit_cast<float>(command.nBuffer[3]));
            break;
        case KERNEL_CMD_PROPAGATE_MARK:
            if (TwAssert(pObject, "pObject && \"Pre Kernel Command : Invalid Object!!\""))
                pObject->MarkAlphaReset();
            break;
        case KERNEL_CMD_DEVICE_STATE:
            m_pDevice->SetDeviceState(command.nBuffer[3]);
            break;
        default:
            TwAssert(false, "0 && \"Invalid Pre Kernel Command!!\"");
        }
    }
    // Cleared only after the loop, which reads the size anew on each turn in order to reach
    // commands added meanwhile.
    m_PreCommands.clear();
}

void CTwKernel::ProcessPostCommands()
{
    for (size_t i = 0; i < m_PostCommands.size(); ++i) {
        // A copy here too, since a delete runs other objects' code, which must not be able to pull
        // the command away from under this loop.
        const KERNEL_COMMAND command = m_PostCommands[i];
        switch (command.nCommand) {
        case KERNEL_CMD_DELETE_OBJECT:
            ProcessDelete(&command);
            break;
        case KERNEL_CMD_MATERIAL_LOST:
            OnLostMaterials();
            break;
        case KERNEL_CMD_UNLINK_OBJECT:
        case KERNEL_CMD_UNLINK_BONE:
            ProcessUnlink(command);
            break;
        default:
            TwAssert(false, "0 && \"Invalid Post Kernel Command!!\"");
        }
    }
    m_PostCommands.clear();
    // Particle deletes only set m_bReleased; here, after the queued commands, the marked ones are
    // really freed.
    m_pParticles->FreeIf([](const CTwParticleObject& particle) { return particle.m_bReleased; });
}

// The order matters: links and alpha changes waiting in the first queue still find their objects,
// because queued deletes run only in the second.
void CTwKernel::ProcessCommands()
{
    ProcessPreCommands();
    ProcessPostCommands();
}

// Tolerates a repeated delete. If object 7 is queued twice, the first command empties the slot and
// the second finds nothing there and returns.
void CTwKernel::ProcessDelete(const KERNEL_COMMAND* pCommand)
{
    const int nObject = pCommand->nBuffer[0];
    if (!GetObject(nObject))
        return;
    TwTrace("call : Delete(%d) true in ProcessDelete()\n", nObject);
    DeleteObject(nObject);
}

// What nIndex and pOut mean depends on the query: an index with a vector of strings, an index with
// a TwTextureInfo, or a pattern pointer with a table of names. The casts check nothing, so the
// caller must match the types exactly.
intptr_t CTwKernel::QueryKernel(int nQuery, intptr_t nIndex, intptr_t pOut)
{
    switch (nQuery) {
    case KERNEL_QUERY_SKIN_INFO:
        // Without the skin the caller's vector stays as it was, and the result is 1 either way.
        if (HasSkin(int(nIndex)))
            m_pSkinList[nIndex]->GetTextureNames(reinterpret_cast<std::vector<std::string>*>(pOut));
        return 1;
    case KERNEL_QUERY_TEXTURE_INFO:
        *reinterpret_cast<TwTextureInfo*>(pOut) = GetTextureInfo(int(nIndex));
        return 1;
    case KERNEL_QUERY_LIST_FILES:
        return ListFiles(reinterpret_cast<const char*>(nIndex), reinterpret_cast<char(*)[256]>(pOut));
    default:
        TwAssert(false, "!\"Error Invalid Kernel Command!!\"");
        return 0;
    }
}

// With a null pNames it only counts. With a table, the caller must provide one row more than there
// are matches, because an empty name ends the list: three matches fill rows 0 to 2, row 3 becomes
// empty, and the result is 3. Directories that fit the pattern are counted as well.
int ListFiles(const char* szPattern, char (*pNames)[256])
{
    int nCount = 0;
    WIN32_FIND_DATAA found;
    const HANDLE hSearch = FindFirstFileA(szPattern, &found);
    if (TwAssert(hSearch != INVALID_HANDLE_VALUE, "0 && \"FX 리스트 에러 1\"")) {
        // FindFirstFileA has already delivered the first match, so the body runs once before the
        // next one is requested.
        do {
            if (pNames)
                CopyText(pNames[nCount], sizeof(pNames[nCount]), found.cFileName);
            ++nCount;
        } while (FindNextFileA(hSearch, &found));
        FindClose(hSearch);
    }
    // Also reached after a failed search, where row 0 becomes empty and the count is 0.
    if (pNames)
        pNames[nCount][0] = 0;
    return nCount;
}

void CTwKernel::SimulatePhysics(float fSeconds)
{
    if (m_pPhysicsMgr)
        m_pPhysicsMgr->Simulate(fSeconds);
}

TwNodeMaterial* CTwKernel::GetSubMeshRecord(int nObject, int nSubMesh)
{
    const CTwObject* pObject = GetObject(nObject);
    const CTwMesh* pMesh = pObject ? pObject->GetMesh() : nullptr;
    // A missing object, a missing mesh and a sub mesh number out of range all give null.
    return pMesh && nSubMesh >= 0 && nSubMesh < pMesh->GetSubMeshCount() ? pMesh->GetSubMesh(nSubMesh)->GetNodeMaterial() : nullptr;
}

int CTwKernel::GetMeshPrimitiveType(int nMesh)
{
    const CTwMesh* pMesh = GetMesh(nMesh);
    // Sub mesh 0 and its stream 0 speak for the whole mesh; -1 means no mesh or no sub meshes.
    return pMesh && pMesh->GetSubMeshCount() > 0 ? pMesh->GetSubMesh(0)->GetStream(0)->GetPrimitiveType() : -1;
}

void CTwKernel::SetObjectShow(int nObject, bool bShow)
{
    if (CTwObject* pObject = GetObject(nObject))
        pObject->SetShow(bShow);
}

bool CTwKernel::IsObjectShow(int nObject)
{
    const CTwObject* pObject = GetObject(nObject);
    return pObject && pObject->IsShow();
}

void CTwKernel::SetFXObjectState(int nObject, int nState, int nLoops)
{
    if (CTwFXObject* pEffect = ToKind<CTwFXObject>(GetObject(nObject)))
        pEffect->SetPlayState(nState, nLoops);
}

int CTwKernel::GetFXObjectState(int nObject)
{
    CTwFXObject* pEffect = ToKind<CTwFXObject>(GetObject(nObject));
    // A missing object, or one that is no effect, reads as stopped.
    return pEffect ? pEffect->GetPlayState() : FX_STOP;
}

void CTwKernel::AssertCameraIndex(int nObject)
{
    // CreateCameraObject leaves linked cameras out of this list, so the index of one is reported
    // here as well.
    TwAssert(std::find(m_CameraList.begin(), m_CameraList.end(), nObject) != m_CameraList.end(), "0 && \"Invalid CameraIndex\"");
}

void CTwKernel::SaveAssertScreenshot()
{
    SYSTEMTIME time;
    GetSystemTime(&time);
    char szPath[64];
    // The time is UTC and the numbers are not padded, so 9 March 14:05:07 gives
    // Assert_3_9_14_5_7.bmp. Two calls within one second produce the same name.
    std::snprintf(szPath, sizeof(szPath), "d:\\Assert_%d_%d_%d_%d_%d.bmp", time.wMonth, time.wDay, time.wHour, time.wMinute, time.wSecond);
    SaveScreenShot(szPath);
}

void CTwKernel::SetCurrentAni(int nObject, int nAni, float fFrame)
{
    if (CTwAniObject* pObject = GetAniObject(*this, nObject))
        pObject->PushCurrentAni(nAni, fFrame);
}

void CTwKernel::SetBlendAni(int nObject, int nAni, float fFrame, float fWeight)
{
    if (CTwAniObject* pObject = GetAniObject(*this, nObject))
        pObject->PushBlendAni(nAni, fFrame, fWeight);
}

void CTwKernel::SetAniBoneFlags(int nObject, int nMask)
{
    if (CTwAniObject* pObject = GetAniObject(*this, nObject))
        pObject->SetRootAxisMask(nMask);
}

void CTwKernel::BlendAni(int nObject, TwAniBlendInfo* pInfo)
{
    // The blend runs on the animation set that the object hands out, not on the object itself.
    if (CTwAniObject* pObject = GetAniObject(*this, nObject))
        pObject->GetAni()->BlendBoneMatrices(pInfo);
}

int CTwKernel::GetAniLength(int nObject, int nAni)
{
    CTwAniObject* pObject = GetAniObject(*this, nObject);
    return pObject ? pObject->GetAniLength(nAni) : 0;
}

void CTwKernel::SetCameraViewRange(int nCamera, float fStart, float fEnd)
{
    if (CTwCamera* pCamera = GetCamera(nCamera))
        pCamera->SetViewRange(fStart, fEnd);
}
