/*
 * Poses an animated mesh and moves what hangs on its bones: linked objects, particles and
 * collision shapes. Callers fill the stacks of current and blended animations, from which
 * UpdateBoneMatrices makes the palette that UpdateLinks and OnRendered use to place children and
 * particles. The bones inside the animation set are shared with other objects, so code that reads
 * them directly must pose them first. Links by bone are requested through the kernel's command
 * list and carried out later, while particles are linked at once. Messages reach these methods
 * through a table, which is used once an animation set is there.
 */
#include "twaniobject.h"

#include <algorithm>

#include "twani.h"
#include "twanicache.h"
#include "twclothobject.h"
#include "twdiagnostics.h"
#include "twfxobject.h"
#include "twkernel.h"
#include "twmesh.h"
#include "twmessagetable.h"
#include "twparticle.h"
#include "twphysicsactor.h"
#include "twphysicsdata.h"
#include "twphysicsjoint.h"
#include "twsavematrix.h"

namespace {

/// From the modelling program's facing to the engine's.
const D3DXMATRIX FACING(0, 0, -1, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 1);

}

CTwAniObject::CTwAniObject()
{
    m_nObjectType = TW_ANIMATION_OBJECT;
    m_nShadowType = 1;
}

CTwAniObject::~CTwAniObject() { ReleasePhysics(); }

void CTwAniObject::SetAnimationSet(CTwAni* pAni, int nSlot)
{
    m_pAni = pAni;
    m_nAniSlot = nSlot;
}

// Gives 0 without an animation set, so range checks against it refuse every bone. The three
// lookups below need the set.
int CTwAniObject::GetBoneCount() { return m_pAni ? m_pAni->GetBoneCount() : 0; }
int CTwAniObject::GetAniCount() const { return m_pAni->GetAniCount(); }
int CTwAniObject::GetAniLength(int nAni) const { return nAni >= 0 && nAni < m_pAni->GetAniCount() ? m_pAni->GetFrameCount(nAni) : 0; }
int CTwAniObject::FindBoneByName(const char* szName) const { return m_pAni->FindBone(szName); }

void CTwAniObject::BindBones()
{
    if (m_pAni)
        m_pMesh->BindAni(m_pAni);
}

// Animation stacks

void CTwAniObject::PushCurrentAni(int nAni, float fFrame, int nStartBone)
{
    // An animation from bone 0 covers the whole body and starts a new pose, dropping earlier
    // blends as well. So it has to be pushed before the partial animations and blends that belong
    // to it: after (5, f, 0) and (7, f, 12) the stack holds both, but in the other order just
    // animation 5.
    if (nStartBone == 0)
        ClearAniStacks();
    if (TwAssert(m_nCurrentAniSize < MAX_CURRENT_ANI_SIZE, "m_nCurrentAniSize < MAX_CURRENT_ANI_SIZE"))
        m_CurrentAni[m_nCurrentAniSize++] = {nAni, fFrame, nStartBone};
}

void CTwAniObject::PushBlendAni(int nAni, float fFrame, float fWeight, int nStartBone)
{
    if (TwAssert(m_nBlendAniSize < MAX_BLEND_ANI_SIZE, "m_nBlendAniSize < MAX_BLEND_ANI_SIZE"))
        m_BlendAni[m_nBlendAniSize++] = {nAni, fFrame, fWeight, nStartBone};
}

void CTwAniObject::InsertBlendAni(int nAni, float fFrame, float fWeight, int nStartBone)
{
    if (!TwAssert(m_nBlendAniSize < MAX_BLEND_ANI_SIZE, "m_nBlendAniSize >= 0 && m_nBlendAniSize < MAX_BLEND_ANI_SIZE"))
        return;
    // Copied from the back because the ranges overlap: A, B becomes A, A, B, and the new entry
    // then takes the first place. ApplyAnimation adds blends in this order, so an inserted one
    // comes before those that were pushed.
    std::copy_backward(m_BlendAni, m_BlendAni + m_nBlendAniSize, m_BlendAni + m_nBlendAniSize + 1);
    m_BlendAni[0] = {nAni, fFrame, fWeight, nStartBone};
    ++m_nBlendAniSize;
}

void CTwAniObject::PopBlendAni()
{
    if (m_nBlendAniSize > 0)
        --m_nBlendAniSize;
}

void CTwAniObject::RemoveFirstCurrentAni()
{
    // The decrement yields the old size, so the range ends at the old end: of 3 entries, 1 and 2
    // move to 0 and 1, and the size becomes 2.
    if (TwAssert(m_nCurrentAniSize > 0, "m_nCurrentAniSize > 0 && m_nCurrentAniSize <= MAX_CURRENT_ANI_SIZE"))
        std::copy(m_CurrentAni + 1, m_CurrentAni + m_nCurrentAniSize--, m_CurrentAni);
}

void CTwAniObject::MoveFirstCurrentToBlend()
{
    // Copied because the removal below overwrites the first place. The entry goes to the end of
    // the blends at weight 0.5, and what was second becomes the first current animation.
    const TwCurrentAni first = m_CurrentAni[0];
    if (m_nCurrentAniSize > 0)
        PushBlendAni(first.nAni, first.fFrame, 0.5f, first.nStartBone);
    RemoveFirstCurrentAni();
}

void CTwAniObject::ClearAniStacks() { m_nCurrentAniSize = m_nBlendAniSize = 0; }

// Pose

void CTwAniObject::ApplyAnimation()
{
    // Other objects use the same bones, so something must be set.
    if (m_nCurrentAniSize == 0 && m_pAni->GetAniCount() > 0)
        m_pAni->SetCurrentAni(0, 0);
    // The stack is applied in the order of pushing, so a partial animation goes on top of the
    // whole-body one before it. Blends follow, and the overrides come after both, so that no
    // animation replaces the angles they set.
    for (int i = 0; i < m_nCurrentAniSize; ++i) {
        const TwCurrentAni& ani = m_CurrentAni[i];
        if (ani.nStartBone == 0)
            m_pAni->SetCurrentAni(ani.nAni, ani.fFrame);
        else
            m_pAni->SetBoneAni(ani.nAni, ani.fFrame, ani.nStartBone);
    }
    for (int i = 0; i < m_nBlendAniSize; ++i)
        m_pAni->AddBlendAni(m_BlendAni[i].nAni, m_BlendAni[i].fFrame, m_BlendAni[i].fWeight, m_BlendAni[i].nStartBone);
    for (const BoneOverride& bone : m_BoneOverrides)
        m_pAni->SetBoneRotation(bone.BoneName.c_str(), bone.fAngles);
    m_pAni->SetBoneFlags(m_nRootAxisMask);
}

// The palette is borrowed: from g_SaveMatrix here, from the cache or the animation set in
// UpdateBoneMatrices. Nothing here frees it, and each update may point m_pBoneMatrices somewhere
// else.
void CTwAniObject::AllocBoneMatrices() { m_pBoneMatrices = g_SaveMatrix.Alloc(GetBoneCount()); }

void CTwAniObject::SetBoneMatrix(const D3DXMATRIX* pMatrix, int nSaveIndex)
{
    if (TwAssert(nSaveIndex < GetBoneCount(), "nSaveIndex < GetBoneCount()"))
        m_pBoneMatrices[nSaveIndex] = *pMatrix;
}

const D3DXMATRIX* CTwAniObject::GetBoneMatrix(int nIndex)
{
    TwAssert(0 <= nIndex && nIndex < GetBoneCount(), "0 <= nIndex && nIndex < GetBoneCount()");
    // Null until a palette has been set, so callers must check the result.
    return m_pBoneMatrices ? m_pBoneMatrices + nIndex : nullptr;
}

void CTwAniObject::UpdateBoneMatrices()
{
    // A linked ragdoll decides the pose, so the animation stacks, the cache and the shared palette
    // are all passed over. The inverse of the object's matrix is there to bring the actors' world
    // poses back into the object's space, where the palette belongs.
    if (IsRagdollLinked()) {
        AllocBoneMatrices();
        D3DXMATRIX toObject;
        D3DXMatrixInverse(&toObject, nullptr, &m_Matrix);
        for (int i = 0; i < int(m_BoneActors.size()); ++i)
            m_pBoneMatrices[i] = GetRagdollSkin(i, toObject);
        return;
    }
    const TwCurrentAni& current = m_CurrentAni[0];
    // The key is the slot of the animation set, the animation and its frame. A hit saves the whole
    // evaluation; after a miss, the palette made below is added under the same key.
    if (CanUseCache()) {
        int nCount;
        m_pBoneMatrices = m_pAniCache->Find(m_nAniSlot, current.nAni, current.fFrame, &nCount);
        if (m_pBoneMatrices)
            return;
    }
    // This way does not go through ApplyAnimation, so the root axis mask has to be handed over
    // here; the other way sets it with SetBoneFlags.
    if (IsPlain()) {
        m_pBoneMatrices = m_pAni->GetSharedPalette(current.nAni, current.fFrame, m_nRootAxisMask);
    } else {
        ApplyAnimation();
        AllocBoneMatrices();
        m_pAni->UpdateBones(m_pBoneMatrices);
    }
    if (CanUseCache())
        m_pAniCache->Add(m_nAniSlot, current.nAni, current.fFrame, m_pBoneMatrices, GetBoneCount());
}

/// Where the bone is in this frame, in the object's space.
D3DXMATRIX CTwAniObject::GetBonePose(int nBone) const
{
    // A palette matrix takes a point from the rest pose to the current pose. The rest matrix
    // multiplied by it therefore gives the bone's current place, without touching the shared
    // bones. Before there is a palette, the rest pose is the answer.
    const D3DXMATRIX& rest = *m_pAni->GetBone(nBone)->GetInverseInitMatrix();
    return m_pBoneMatrices ? rest * m_pBoneMatrices[nBone] : rest;
}

bool CTwAniObject::UpdateLinks(float fDistance)
{
    m_fCameraDistance = fDistance;
    CTwKernel::CountAnimatedObject();
    // Must come before the links, since GetBonePose reads the palette that this makes.
    UpdateBoneMatrices();
    ForEachLink([&](CTwObject& child, int nBone) {
        if (!child.IsShow())
            return;
        // Cloth is not moved here, but it still gets its own update below. Hidden children are
        // left out together with whatever they carry.
        if (!ToKind<CTwClothObject>(&child)) {
            // Vectors are rows, so the bone comes first and the object second: with a bone at (0,
            // 2, 0) and an unrotated object at (10, 0, 0), the child lands at (10, 2, 0).
            const D3DXMATRIX matrix = GetBonePose(nBone) * m_Matrix;
            child.SetObjectMatrix(&matrix);
        }
        child.UpdateLinks(fDistance);
    });
    return true;
}

void CTwAniObject::UpdateNoCamera()
{
    ApplyAnimation();
    // Without a palette to fill, this serves to update the bones' own matrices, which the links
    // below read.
    m_pAni->UpdateBones(nullptr);
    ForEachLink([&](CTwObject& child, int nBone) {
        const D3DXMATRIX matrix = *m_pAni->GetBone(nBone)->GetWorldMatrix() * m_Matrix;
        child.SetObjectMatrix(&matrix);
    });
    // A child may have the same bones, so it comes after all have been read.
    ForEachLink([](CTwObject& child, int) { child.UpdateNoCamera(); });
}

// Leaves the shared bones in this object's pose. It holds just until another object with the same
// set poses them, so read what you need right after the call. The ragdoll comes second, because
// its bones have to replace the animated ones.
void CTwAniObject::PoseBones()
{
    ApplyAnimation();
    m_pAni->UpdateBones(nullptr);
    if (IsRagdollLinked())
        TakeBonesFromRagdoll();
}

void CTwAniObject::ApplyLinkMatrices()
{
    PoseBones();
    // A child with a linked ragdoll is handed the matrix through its ragdoll link instead of being
    // moved itself. Cloth without one is left where it is.
    const auto place = [this](CTwObject& child, int nBone) {
        const D3DXMATRIX matrix = *m_pAni->GetBone(nBone)->GetWorldMatrix() * m_Matrix;
        if (child.IsRagdollLinked())
            child.SetRagdollLinkMatrix(true, &matrix);
        else if (!ToKind<CTwClothObject>(&child))
            child.SetObjectMatrix(&matrix);
    };
    // In a link command, nBuffer holds the parent, the bone and the child, in this order. A child
    // that no longer exists is skipped.
    const auto forEachNewChild = [this](auto visit) {   // whose link waits for the next frame
        for (const KERNEL_COMMAND& command : Kernel().GetPreCommandList())
            if (command.nCommand == KERNEL_CMD_LINK_OBJECT && command.nBuffer[0] == m_nKernelPoolIndex)
                if (CTwObject* pChild = Kernel().GetObject(command.nBuffer[2]))
                    visit(*pChild, command.nBuffer[1]);
    };
    ForEachLink(place);
    forEachNewChild([&](CTwObject& child, int nBone) {
        if (child.IsRagdollLinked())
            place(child, nBone);
    });
    // A shape with bone -1 is not tied to the skeleton and keeps its pose. For the others, the
    // local matrix is applied first, then the bone's, then the object's.
    for (CollisionObject& object : m_CollisionObjects)
        if (object.nBone != -1)
            object.pActor->SetGlobalPose(object.LocalMatrix * *m_pAni->GetBone(object.nBone)->GetWorldMatrix() * m_Matrix);
    FollowBones();
    // What the children carry comes last: they may have the same bones.
    ForEachLink([](CTwObject& child, int) {
        if (!child.IsRagdollLinked())
            child.ApplyLinkMatrices();
    });
    forEachNewChild([](CTwObject& child, int) {
        if (ToKind<CTwClothObject>(&child) && !child.IsRagdollLinked())
            child.ApplyLinkMatrices();
    });
}

bool CTwAniObject::GetBox(TwOBB* pBox)
{
    if (!m_pMesh)
        return false;
    *pBox = TwOBB();
    const bool bRagdoll = IsRagdollLinked();
    AABB box = *m_pMesh->GetBox();
    if (bRagdoll) {
        // The actors' positions are already in world space, so the box is built anew from them and
        // the mesh's box is not used. Positions are only points, so the largest size of any actor
        // is added on every side: actors at x 0 and 4 with a largest size of 1 give x from -1 to
        // 5.
        box.Reset();
        float fWidest = 0;
        for (const auto& pActor : m_BoneActors) {
            D3DXVECTOR3 v;
            pActor->GetGlobalPosition(v);
            box.AddPoint(v.x, v.y, v.z);
            pActor->GetSize(v);
            fWidest = std::max({fWidest, v.x, v.y, v.z});
        }
        const D3DXVECTOR3 margin(fWidest, fWidest, fWidest);
        box.vMin -= margin;
        box.vMax += margin;
    }
    const D3DXVECTOR3 center = box.GetCenter(), extent = box.GetExtent();
    pBox->vCenter = center;
    std::copy_n(&extent.x, 3, pBox->fExtent);
    // The mesh's box is in the object's space: its centre is transformed, and the first three rows
    // of the matrix become the axes. A ragdoll's box keeps the default axes, as it is already in
    // world space.
    if (!bRagdoll) {
        D3DXVec3TransformCoord(&pBox->vCenter, &center, &m_Matrix);
        for (int nAxis = 0; nAxis < 3; ++nAxis)
            pBox->vAxis[nAxis] = D3DXVECTOR3(m_Matrix.m[nAxis]);
    }
    m_vBoxCenter = pBox->vCenter;
    return true;
}

// Objects on bones

void CTwAniObject::LinkObject(int nBoneIndex, int nObjectID)
{
    CTwObject* pChild = Kernel().GetObject(nObjectID);
    // Lost links go first, so that they do not use up places when the limit is checked.
    DropLostLinks();
    if (!TwAssert(nObjectID != -1 && pChild, "nObjectID!=-1") || !TwAssert(m_Links.size() < MAX_LINK_OBJECTS, "m_nLinkObjectCount<12") ||
        !TwAssert(0 <= nBoneIndex && nBoneIndex < GetBoneCount(), "0 <= nBoneIndex && nBoneIndex < m_pAni->GetBoneCount()"))
        return;
    // This only asks for the link; ProcessLinkCommand enters it later. Until then,
    // ApplyLinkMatrices finds the child by looking through the kernel's commands.
    PostLink(*pChild, nBoneIndex);
    TwTrace("CTwAniObject(%d, %d) : LinkObject(%d, %d)\n", GetProcessBufferIndex(), m_nKernelPoolIndex, nBoneIndex, nObjectID);
}

const D3DXMATRIX* CTwAniObject::UnlinkObject(int nObjectID, const D3DXVECTOR3* pVelocity)
{
    TwTrace("CTwAniObject(%d) : UnlinkObject(%d)\n", m_nKernelPoolIndex, nObjectID);
    return PostUnlink(nObjectID, pVelocity);
}

void CTwAniObject::ProcessLinkCommand(const KERNEL_COMMAND* pCmd)
{
    // Several links can be requested before the first is carried out, so the limit is checked
    // again here. A repeat of the same bone and object is dropped without a report.
    const auto isSame = [=](const Link& link) { return link.nLinkIndex == pCmd->nBuffer[1] && link.nObject == pCmd->nBuffer[2]; };
    DropLostLinks();
    if (m_Links.size() < MAX_LINK_OBJECTS && std::none_of(m_Links.begin(), m_Links.end(), isSame))
        CTwObject::ProcessLinkCommand(pCmd);
}

void CTwAniObject::UnlinkBone(int nBone)
{
    TwTrace("UnlinkBone(%d)\n", nBone);
    // Queued for the kernel like a link, so a link and an unlink requested one after the other
    // keep their order in the list.
    Kernel().GetPreCommandList().push_back({KERNEL_CMD_UNLINK_BONE, {m_nKernelPoolIndex, nBone, 0, 0}});
}

void CTwAniObject::UnlinkBoneObjects(int nBone)
{
    // The children lose their parent while the links can still lead to them; with the links erased
    // first, they could not be found any more.
    ForEachLink([=](CTwObject& child, int nChildBone) {
        if (nChildBone == nBone)
            child.SetParent(-1);
    });
    std::erase_if(m_Links, [=](const Link& link) { return link.nLinkIndex == nBone; });
}

void CTwAniObject::OnCulled()
{
    ForEachLink([](CTwObject& child, int) { child.OnCulled(); });
}

void CTwAniObject::OnRenderedLate()
{
    // Ended effects are gathered first and unlinked after the walk, so that the links do not
    // change while ForEachLink goes through them. The command is carried out directly and does not
    // wait in the kernel's list.
    std::vector<int> ended;
    ForEachLink([&](CTwObject& child, int) {
        if (const auto* pEffect = ToKind<CTwFXObject>(&child); pEffect && pEffect->GetPlayState() == FX_STOP)
            ended.push_back(child.GetKernelPoolIndex());
    });
    for (const int nObject : ended) {
        const KERNEL_COMMAND unlink = {KERNEL_CMD_UNLINK_OBJECT, {m_nKernelPoolIndex, nObject, 0, 0}};
        ProcessUnlinkCommand(&unlink);
    }
}

// Particles on bones

void CTwAniObject::DropDeadParticles()
{
    std::erase_if(m_ParticleLinks, [](const ParticleLink& link) { return !Kernel().IsParticleObjectAlive(link.nHandle); });
}

void CTwAniObject::LinkParticle(int nBone, int nHandle, const D3DXMATRIX* pOffset)
{
    DropDeadParticles();
    CTwParticleObject* pParticle = Kernel().GetParticleObject(nHandle);
    // The same particle may hang on several bones, but just once on each.
    const auto isSame = [=](const ParticleLink& link) { return link.nHandle == nHandle && link.nBone == nBone; };
    if (!pParticle || std::any_of(m_ParticleLinks.begin(), m_ParticleLinks.end(), isSame))
        return;
    // A bone of -1, which RequireBone passes on for an unknown name, is refused here. Only a full
    // list is reported.
    const bool bBone = nBone >= 0 && nBone < GetBoneCount();
    if (!bBone || m_ParticleLinks.size() >= MAX_LINK_PARTICLES) {
        if (bBone)
            TwDebugPrint("%s : Link Particle Exceed = %d", m_pMesh ? m_pMesh->GetFileName() : "", int(m_ParticleLinks.size()));
        if (pParticle->m_bLoop)
            pParticle->SetStopFrame(-1);   // nobody else would end it
        return;
    }
    ParticleLink& link = m_ParticleLinks.emplace_back();
    link.nHandle = nHandle;
    link.nBone = nBone;
    D3DXMatrixIdentity(&link.Offset);
    if (pOffset) {
        link.Offset = *pOffset;
        // The length of the offset's second row is taken as the scale, which assumes an even one:
        // a row of (0, 2, 0) gives 2. Without an offset, the particle keeps the scale it has.
        const D3DXVECTOR3 up(pOffset->m[1]);
        pParticle->m_fScale = D3DXVec3Length(&up);
    }
    pParticle->SetShowOnce(true);
}

void CTwAniObject::OnRendered()
{
    // Has to come first: the loop uses each particle without checking for null.
    DropDeadParticles();
    for (const ParticleLink& link : m_ParticleLinks) {
        CTwParticleObject* pParticle = Kernel().GetParticleObject(link.nHandle);
        // Applied from left to right: the offset in the particle's own space, the change of
        // facing, the bone, then the object. FACING turns (1, 0, 0) into (0, 0, -1) and (0, 0, 1)
        // into (1, 0, 0), and leaves y alone. The bone's place comes from the current palette, so
        // UpdateLinks must have run for this frame.
        const D3DXMATRIX matrix = link.Offset * FACING * GetBonePose(link.nBone) * m_Matrix;
        pParticle->SetMatrix(&matrix);
        pParticle->m_bShow = true;
    }
}

const D3DXMATRIX* CTwAniObject::UnlinkParticle(int nHandle)
{
    const auto link =
        std::find_if(m_ParticleLinks.begin(), m_ParticleLinks.end(), [=](const ParticleLink& l) { return l.nHandle == nHandle; });
    if (link == m_ParticleLinks.end())
        return nullptr;
    // Erased before the particle is looked up, so the link goes even when the particle is gone.
    // The loop in Release relies on this: each call takes one link away.
    m_ParticleLinks.erase(link);
    Kernel().SetParticleStopFrame(nHandle, -1);
    CTwParticleObject* pParticle = Kernel().GetParticleObject(nHandle);
    if (!pParticle)
        return nullptr;
    pParticle->SetShowOnce(false);   // it dies out where it was seen last
    // Points into the particle, which keeps ownership, so the matrix must be copied if it is
    // needed for longer than the particle lives.
    return &pParticle->m_World;
}

void CTwAniObject::Release()
{
    DropDeadParticles();
    while (!m_ParticleLinks.empty())
        UnlinkParticle(m_ParticleLinks.back().nHandle);   // those that loop would never end
}

void CTwAniObject::UnlinkBoneParticles(int nBone)
{
    // A copy, because UnlinkParticle erases from m_ParticleLinks while this loop runs.
    const std::vector<ParticleLink> links = m_ParticleLinks;
    for (const ParticleLink& link : links)
        if (link.nBone == nBone)
            UnlinkParticle(link.nHandle);
}

// Messages

namespace {

using P = TwMessageParams;

/// What the bone names of a message stand for; a name that no bone has is reported.
int RequireBone(CTwAniObject& object, intptr_t pName)
{
    // An unknown name still returns -1 after the report; LinkObject and LinkParticle both refuse
    // it by their range checks.
    const int nBone = object.FindBoneByName(reinterpret_cast<const char*>(pName));
    TwAssert(nBone != -1, "nBoneIndex != -1");
    return nBone;
}

}

struct CTwAniObject::Messages
{
    static const TwMessageTable<CTwAniObject&, P> TABLE;

    static void SetCache(CTwAniObject& o, bool bOn)
    {
        o.m_pAniCache = nullptr;
        // The small cache is tried last and so wins where both have room. With room for 100 and 40
        // bones, an object of 30 would get the small one, one of 60 the large one and one of 120
        // none. Switching off leaves the pointer null.
        for (CTwAniCache* pCache : {&g_LargeAniCache, &g_SmallAniCache})
            if (bOn && o.GetBoneCount() <= pCache->GetBoneCount())
                o.m_pAniCache = pCache;
    }

    static const D3DXMATRIX* GetBoneMatrix(CTwAniObject& o, intptr_t pName)
    {
        CTwBone* pBone = o.m_pAni->GetBoneByName(reinterpret_cast<const char*>(pName));
        if (!TwAssert(pBone, "pBone && \"Invalid Bone Name\""))
            return nullptr;
        // The shared bones may hold another object's pose, so they are posed before the matrix is
        // read. The result is in the object's space, without m_Matrix, and the next pose of the
        // same set overwrites it.
        o.PoseBones();
        return pBone->GetWorldMatrix();
    }

    static const D3DXMATRIX* GetRestMatrix(CTwAniObject& o, intptr_t pName)
    {
        const CTwBone* pBone = o.m_pAni->GetBoneByName(reinterpret_cast<const char*>(pName));
        return TwAssert(pBone, "pBone && \"Invalid Bone Name\"") ? pBone->GetInverseInitMatrix() : nullptr;
    }

    static void GetRagdollState(CTwAniObject& o, P p)
    {
        // Without a running ragdoll nothing is written, so the caller's variables keep their
        // values. Either pointer may be null when that value is not wanted.
        if (!TwAssert(o.m_bRagdollEnable, "m_bRagdollEnable == true") || !TwAssert(o.m_bSimulationMode, "m_bSimulationMode == true") ||
            !TwAssert(!o.m_BoneActors.empty(), "!m_BoneActors.empty()"))
            return;
        D3DXMATRIX matrix;
        // The first bone's actor stands for the whole ragdoll; row 3 of its matrix is the
        // position.
        o.m_BoneActors[0]->GetWorldMatrix(matrix);
        if (p.p1)
            *p.Ptr<D3DXVECTOR3>(p.p1) = D3DXVECTOR3(matrix.m[3]);
        if (p.p2)
            o.m_BoneActors[0]->GetLinearVelocity(*p.Ptr<D3DXVECTOR3>(p.p2));
    }

    static void AddOverride(CTwAniObject& o, P p)
    {
        // Reads three angles. The override stays and is applied with each ApplyAnimation until
        // ANIMSG_CLEAR_BONE_OVERRIDES; a second one for the same bone is added behind the first
        // and applied after it.
        const float* pAngles = p.Ptr<const float>(p.p2);
        o.m_BoneOverrides.push_back({p.Ptr<const char>(p.p1), {pAngles[0], pAngles[1], pAngles[2]}});
    }
};

// Parameters are integers, so floats and structures come by pointer and must be valid during the
// call. Most entries read these pointers without a check, so null is allowed just where an entry
// tests for it, as ANIMSG_GET_BONE_NAMES does to return the count alone.
const TwMessageTable<CTwAniObject&, P> CTwAniObject::Messages::TABLE = {
    {ANIMSG_SET_ANI_CACHE, [](CTwAniObject& o, P p) { SetCache(o, p.p1 != 0); }},
    {ANIMSG_GET_ANI_SLOT, [](CTwAniObject& o, P) { return o.m_nAniSlot; }},
    {ANIMSG_GET_ANI_LENGTH, [](CTwAniObject& o, P p) { return o.GetAniLength(p.Int(p.p1)); }},
    {ANIMSG_GET_ROOT_DELTA, [](CTwAniObject& o, P p) { o.m_pAni->BlendBoneMatrices(p.Ptr<TwAniBlendInfo>(p.p1)); }},
    {ANIMSG_GET_ANI_COUNT, [](CTwAniObject& o, P) { return o.GetAniCount(); }},
    {ANIMSG_PLAY_ANI, [](CTwAniObject& o, P p) { o.PushCurrentAni(p.Int(p.p1), *p.Ptr<const float>(p.p2)); }},
    {ANIMSG_BLEND_ANI, [](CTwAniObject& o, P p) { o.PushBlendAni(p.Int(p.p1), *p.Ptr<const float>(p.p2), *p.Ptr<const float>(p.p3)); }},
    {ANIMSG_PUSH_CURRENT_ANI,
     [](CTwAniObject& o, P p) {
         const auto& ani = *p.Ptr<const TwCurrentAni>(p.p1);
         o.PushCurrentAni(ani.nAni, ani.fFrame, ani.nStartBone);
     }},
    {ANIMSG_PUSH_BLEND_ANI,
     [](CTwAniObject& o, P p) {
         const auto& ani = *p.Ptr<const TwBlendAni>(p.p1);
         o.PushBlendAni(ani.nAni, ani.fFrame, ani.fWeight, ani.nStartBone);
     }},
    {ANIMSG_GET_BONE_NAMES, [](CTwAniObject& o, P p) { return p.p1 ? o.m_pAni->GetBoneNames(p.Ptr<char[256]>(p.p1)) : o.GetBoneCount(); }},
    {ANIMSG_SET_ROOT_AXIS_MASK, [](CTwAniObject& o, P p) { o.m_nRootAxisMask = p.Int(p.p1); }},
    {ANIMSG_LINK_OBJECT_TO_BONE_NAME, [](CTwAniObject& o, P p) { o.LinkObject(RequireBone(o, p.p1), p.Int(p.p2)); }},
    {ANIMSG_UNLINK_BONE,
     [](CTwAniObject& o, P p) {
         TwAssert(p.p2 == 0, "dwParam2 == 0");
         o.UnlinkBone(p.Int(p.p1));
     }},
    {ANIMSG_LINK_PARTICLE_TO_BONE_NAME,
     [](CTwAniObject& o, P p) { o.LinkParticle(RequireBone(o, p.p1), p.Int(p.p2), p.Ptr<const D3DXMATRIX>(p.p3)); }},
    {ANIMSG_LINK_PARTICLE, [](CTwAniObject& o, P p) { o.LinkParticle(p.Int(p.p1), p.Int(p.p2), p.Ptr<const D3DXMATRIX>(p.p3)); }},
    {ANIMSG_UNLINK_PARTICLE, [](CTwAniObject& o, P p) { return o.UnlinkParticle(p.Int(p.p1)); }},
    {ANIMSG_UNLINK_BONE_PARTICLES, [](CTwAniObject& o, P p) { o.UnlinkBoneParticles(p.Int(p.p1)); }},
    {ANIMSG_UPDATE_NO_CAMERA, [](CTwAniObject& o, P) { o.UpdateNoCamera(); }},
    {ANIMSG_GET_BONE_MATRIX_BY_NAME, [](CTwAniObject& o, P p) { return GetBoneMatrix(o, p.p1); }},
    {ANIMSG_FIND_BONE, [](CTwAniObject& o, P p) { return o.FindBoneByName(p.Ptr<const char>(p.p1)); }},
    {ANIMSG_SET_RAGDOLL_LINK_ACTOR, [](CTwAniObject& o, P p) { o.m_nRagdollLinkActor = p.Int(p.p1); }},
    {ANIMSG_GET_BONE_REST_MATRIX_BY_NAME, [](CTwAniObject& o, P p) { return GetRestMatrix(o, p.p1); }},
    {ANIMSG_GET_ROOT_ROTATION,
     [](CTwAniObject& o, P p) { o.m_pAni->GetRootRotationMatrix(p.Int(p.p1), *p.Ptr<const float>(p.p2), p.Ptr<D3DXMATRIX>(p.p3)); }},
    {ANIMSG_GET_ROOT_TRANSFORM,
     [](CTwAniObject& o, P p) {
         // Unlike ANIMSG_GET_ROOT_ROTATION, this passes on the object's root axis mask, so the
         // answer depends on the last ANIMSG_SET_ROOT_AXIS_MASK.
         o.m_pAni->GetRootMatrix(p.Int(p.p1), *p.Ptr<const float>(p.p2), p.Ptr<D3DXMATRIX>(p.p3), o.m_nRootAxisMask);
     }},
    {ANIMSG_GET_BONE_COUNT, [](CTwAniObject& o, P) { return o.GetBoneCount(); }},
    {ANIMSG_GET_BONE_NAME, [](CTwAniObject& o, P p) { return o.m_pAni->GetBoneName(p.Int(p.p1)); }},
    {ANIMSG_SET_RESERVED_VALUE, [](CTwAniObject& o, P p) { o.m_nReservedValue = p.Int(p.p1); }},
    {ANIMSG_GET_RAGDOLL_STATE, [](CTwAniObject& o, P p) { GetRagdollState(o, p); }},
    {ANIMSG_SET_COLLISION_OBJECTS, [](CTwAniObject& o, P p) { o.SetCollisionObjects(*p.Ptr<const std::vector<CollisionMeshInfo>>(p.p1)); }},
    {ANIMSG_ENABLE_RAGDOLL, [](CTwAniObject& o, P p) { o.EnableRagdoll(p.Ptr<const std::vector<SimulInfo>>(p.p1), p.p2 != 0); }},
    {ANIMSG_SET_SIMULATION_MODE, [](CTwAniObject& o, P p) { o.SetSimulationMode(p.p1 == 1); }},
    {ANIMSG_RELEASE_PHYSICS, [](CTwAniObject& o, P) { o.ReleasePhysics(); }},
    {ANIMSG_ADD_BONE_OVERRIDE, [](CTwAniObject& o, P p) { AddOverride(o, p); }},
    {ANIMSG_CLEAR_BONE_OVERRIDES, [](CTwAniObject& o, P) { o.ClearBoneOverrides(); }},
};

intptr_t CTwAniObject::ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3)
{
    // The entries use m_pAni without a check, so the table is passed over while there is no
    // animation set. Such messages then go to the base class, as do those that the table does not
    // have.
    const auto answer = m_pAni ? Messages::TABLE.Find(nMsg) : nullptr;
    return answer ? answer(*this, {p1, p2, p3}) : CTwObject::ProcessMessage(nMsg, p1, p2, p3);
}
