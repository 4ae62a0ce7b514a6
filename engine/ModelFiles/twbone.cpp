/*
 * Keeps the bones of an animation set as a tree in which a node owns its children and points back
 * to its parent. ReadBone takes one record and the root, hangs the bone in and hands the root
 * back. A track number means the same animation in every bone, so InsertTracks and RemoveTrack
 * walk down the whole tree. Sampling starts from the default pose and lets the track overwrite it.
 */
#include "twbone.h"

#include <algorithm>
#include <cstring>

#include "printtotext.h"
#include "twdatastream.h"
#include "twdiagnostics.h"
#include "winsystem.h"

namespace {

constexpr int NAME_BYTES = 255, TRACK_TYPE = 2;

/// A name field of a bone record; what follows the closing zero means nothing.
bool ReadName(CTwDataStream& stream, std::string& name)
{
    char szText[NAME_BYTES];
    if (stream.Read(szText, sizeof szText, 0) != sizeof szText)
        return false;
    name.assign(szText, strnlen(szText, CTwBone::MAX_NAME));
    return true;
}

bool WriteName(CTwDataStream& stream, const std::string& name)
{
    // The copy adds no closing zero, so the buffer is cleared first; a longer name is cut at 254
    // characters.
    char szText[NAME_BYTES]{};
    name.copy(szText, CTwBone::MAX_NAME);
    return stream.Write(szText, sizeof szText, 0);
}

bool IsAncestor(const CTwBone* pBone, const CTwBone* pBelow)
{
    while (pBelow && pBelow != pBone)
        pBelow = pBelow->GetParent();
    return pBelow != nullptr;
}

}

CTwBone* CTwBone::GetChild(int nIndex) const
{
    return TwAssert(nIndex < GetChildCount(), "nIndex < m_nChildCount") ? m_Children[nIndex].get() : nullptr;
}

// The inverse is kept beside the matrix and must change with it. Until SetWorldMatrix is called,
// GetWorldMatrix points at this inverse.
void CTwBone::SetRest(const D3DXMATRIX& initMatrix, const TwBonePose& pose)
{
    m_DefaultPose = pose;
    m_InitMatrix = initMatrix;
    D3DXMatrixInverse(&m_InverseInitMatrix, nullptr, &m_InitMatrix);
}

std::unique_ptr<CTwBone> CTwBone::ReadBone(CTwDataStream* pStream, std::unique_ptr<CTwBone> pRoot, int nAniCount)
{
    std::string name, parentName;
    if (!ReadName(*pStream, name) || !ReadName(*pStream, parentName))
        return nullptr;
    // A bone that is already in the tree gets its rest and tracks replaced where it stands, and
    // the record's parent name is ignored. On failure the root is not handed back and the whole
    // tree is destroyed.
    if (CTwBone* pBone = pRoot ? pRoot->FindByName(name.c_str()) : nullptr)
        return pBone->Read(pStream, nAniCount) ? std::move(pRoot) : nullptr;

    auto newBone = std::make_unique<CTwBone>(name.c_str(), parentName.c_str());
    if (!newBone->Read(pStream, nAniCount))
        return nullptr;
    if (!pRoot)
        return newBone;

    // A bone whose parent has not been read yet waits below the root.
    CTwBone* pBone = newBone.get();
    // The search runs before the bone is in the tree, so one that names itself as parent finds
    // nothing and goes below the root.
    CTwBone* pParent = pRoot->FindByName(parentName.c_str());
    (pParent ? pParent : pRoot.get())->AddChild(std::move(newBone));
    // Bones that waited for this one move below it. RemoveChild shifts the rest down, so i
    // advances only when nothing was taken out. If A names B as parent and B names A, A waits at
    // the root and B goes below A; IsAncestor then stops A from moving under B, which would cut
    // both off.
    for (int i = 0; i < pRoot->GetChildCount();) {
        CTwBone* pWaiting = pRoot->GetChild(i);
        if (pWaiting->m_ParentName == name && !IsAncestor(pWaiting, pBone))
            pBone->AddChild(pRoot->RemoveChild(pWaiting));
        else
            ++i;
    }
    return pRoot;
}

bool CTwBone::Read(CTwDataStream* pStream, int nAniCount)
{
    static_assert(sizeof(TwBonePose) == 56);
    D3DXMATRIX init;
    TwBonePose pose;
    if (!pStream->Read(&init, sizeof init, 4) || !pStream->Read(&m_SecondMatrix, sizeof m_SecondMatrix, 4) ||
        !pStream->Read(&pose, sizeof pose, 4))
        return false;
    SetRest(init, pose);
    m_Tracks.clear();
    for (int nAni = 0; nAni < nAniCount; ++nAni) {
        int nType;
        if (!pStream->Read(&nType, 4, 4) || !AddTrack()->Read(pStream))
            return false;
    }
    return true;
}

// Same order as ReadBone and Read take; the inverse is left out because SetRest computes it.
bool CTwBone::WriteHead(CTwDataStream* pStream) const
{
    return WriteName(*pStream, m_Name) && WriteName(*pStream, m_ParentName) && pStream->Write(&m_InitMatrix, sizeof m_InitMatrix, 4) &&
           pStream->Write(&m_SecondMatrix, sizeof m_SecondMatrix, 4) && pStream->Write(&m_DefaultPose, sizeof m_DefaultPose, 4);
}

bool CTwBone::WriteTrack(CTwDataStream* pStream, int nAni) const
{
    return pStream->Write(&TRACK_TYPE, 4, 4) && m_Tracks[nAni]->Write(pStream);
}

// Numbers depth first, parent before children, and returns the last number given. From 0, a root
// with children A and B, where A has a child C, gives A 1, C 2 and B 3, and returns 3.
int CTwBone::Number(int nFirst)
{
    m_nIndex = nFirst;
    for (const auto& child : m_Children)
        nFirst = child->Number(nFirst + 1);
    return nFirst;
}

CTwBone* CTwBone::FindByName(const char* szName)
{
    if (m_Name == szName)
        return this;
    for (const auto& child : m_Children)
        if (CTwBone* pBone = child->FindByName(szName))
            return pBone;
    return nullptr;
}

// The result -1 means an unknown name, but also a bone that Number has not reached yet.
int CTwBone::FindIndexByName(const char* szName)
{
    const CTwBone* pBone = FindByName(szName);
    return pBone ? pBone->m_nIndex : -1;
}

CTwBone* CTwBone::FindByIndex(int nIndex)
{
    if (m_nIndex == nIndex)
        return this;
    for (const auto& child : m_Children)
        if (CTwBone* pBone = child->FindByIndex(nIndex))
            return pBone;
    return nullptr;
}

int CTwBone::CountBones() const
{
    int nCount = 1;
    for (const auto& child : m_Children)
        nCount += child->CountBones();
    return nCount;
}

void CTwBone::AddChild(std::unique_ptr<CTwBone> pBone)
{
    for (const auto& child : m_Children)
        TwAssert(child->m_Name != pBone->m_Name, "0");
    pBone->m_pParent = this;
    m_Children.push_back(std::move(pBone));
}

// Hands the bone over with everything below it; null when it is not a direct child.
std::unique_ptr<CTwBone> CTwBone::RemoveChild(CTwBone* pBone)
{
    for (auto child = m_Children.begin(); child != m_Children.end(); ++child) {
        if (child->get() != pBone)
            continue;
        std::unique_ptr<CTwBone> removed = std::move(*child);
        m_Children.erase(child);
        removed->m_pParent = nullptr;
        return removed;
    }
    TwAssert(false, "0");
    return nullptr;
}

CTwBoneKeyTrack* CTwBone::AddTrack() { return m_Tracks.emplace_back(std::make_unique<CTwBoneKeyTrack>()).get(); }

void CTwBone::ClearKeys()
{
    for (const auto& track : m_Tracks)
        track->Clear();
}

bool CTwBone::CheckBones(CTwBone* pOtherRoot)
{
    if (!pOtherRoot->FindByName(m_Name.c_str())) {
        MessageBoxA(nullptr, PrintToText("Can't find bone %s in anim %d", m_Name.c_str(), GetTrackCount()).c_str(), "Error", MB_OK);
        return false;
    }
    for (const auto& child : m_Children)
        if (!child->CheckBones(pOtherRoot))
            return false;
    return true;
}

void CTwBone::InsertTracks(CTwBone* pOtherRoot, int nPosition)
{
    // The tracks are copied, so the other tree stays whole. With nPosition 2, three tracks land at
    // 2, 3 and 4. A bone without a counterpart gets none, and its track numbers no longer match
    // the others; CheckBones can tell beforehand.
    if (const CTwBone* pOther = pOtherRoot->FindByName(m_Name.c_str()))
        for (int i = 0; i < pOther->GetTrackCount(); ++i)
            m_Tracks.insert(m_Tracks.begin() + nPosition + i, std::make_unique<CTwBoneKeyTrack>(*pOther->m_Tracks[i]));
    for (const auto& child : m_Children)
        child->InsertTracks(pOtherRoot, nPosition);
}

void CTwBone::RemoveTrack(int nAni)
{
    m_Tracks.erase(m_Tracks.begin() + nAni);
    for (const auto& child : m_Children)
        child->RemoveTrack(nAni);
}

D3DXVECTOR3 CTwBone::SamplePosition(int nAni, float fFrame) const
{
    D3DXVECTOR3 position = m_DefaultPose.vPosition;
    m_Tracks[nAni]->SamplePosition(fFrame, position);
    return position;
}

D3DXQUATERNION CTwBone::SampleRotation(int nAni, float fFrame) const
{
    D3DXQUATERNION rotation = m_DefaultPose.qRotation;
    m_Tracks[nAni]->SampleRotation(fFrame, rotation);
    return rotation;
}

void CTwBone::SampleScale(int nAni, float fFrame, D3DXVECTOR3& outScale, D3DXQUATERNION& outScaleRotation) const
{
    outScale = m_DefaultPose.vScale;
    outScaleRotation = m_DefaultPose.qScaleRotation;
    m_Tracks[nAni]->SampleScale(fFrame, outScale, outScaleRotation);
}

bool CTwBone::HasScale() const
{
    const auto hasKeys = [](const auto& track) { return track->GetScaleKeyCount() > 0; };
    // Scale keys count even if they all hold 1; the default scale is compared exactly.
    return !(m_DefaultPose.vScale == D3DXVECTOR3(1, 1, 1)) || std::any_of(m_Tracks.begin(), m_Tracks.end(), hasKeys);
}
