#include "twrealmoviecam.h"
#include <algorithm>
#include <cmath>
#include "3ddevice.h"
#include "twfolder.h"
#include "twkernel.h"

namespace {

auto Angles(auto& key) { return std::tie(key.nYaw, key.nRoll, key.nPitch); }

RMVertex MakeVertex(const D3DXVECTOR3& position, DWORD nColor) { return {position.x, position.y, position.z, nColor}; }

D3DXVECTOR3 Axis(const D3DXVECTOR4& row) { return {row.x, row.y, row.z}; }

/// The angle halfway between two, on the shorter way; rounded down also below 0.
int Middle(int a, int b)
{
    constexpr long long nTurn = 1024;
    long long nWay = static_cast<long long>(b) - a;
    if (std::abs(nWay) > nTurn / 2)
        nWay -= std::llround(double(nWay) / nTurn) * nTurn;
    return int(a + (nWay >> 1));
}

constexpr int KEY_RECORD_VERSION = 100;

}

// Keys

void CRMCameraKey::RebuildFrame() { RMTurnFrame(Frame, nYaw, nPitch, nRoll); }

std::array<RMVertex, 6> CRMCameraKey::GetAxisLines() const
{
    const struct
    {
        D3DXVECTOR3 vAxis;
        float fLength;
        DWORD nColor;
    } lines[] = {
        {Axis(Frame.m_XVector), 100, 0xFFFF00FF}, {Axis(Frame.m_ZVector), 400, 0xFF0000FF}, {Axis(Frame.m_YVector), 100, 0xFF00FF00}};
    std::array<RMVertex, 6> vertices;
    for (int i = 0; i < 3; ++i) {
        vertices[i * 2] = MakeVertex(Frame.GetPosition() + lines[i].vAxis, lines[i].nColor);
        vertices[i * 2 + 1] = MakeVertex(Frame.GetPosition() + lines[i].vAxis * lines[i].fLength, lines[i].nColor);
    }
    return vertices;
}

void CRMCameraKey::Save(CTwDataStream* pStream) const
{
    RMWriteFrame(pStream, Frame);
    RMWriteValues(pStream, fFieldOfView, fDuration, nYaw, nRoll, nPitch, vTarget.x, vTarget.y, vTarget.z, nSwayType, fRollType, nMoveType,
                  nDurationFrames, nCumulativeFrames);
}

bool CRMCameraKey::Load(CTwDataStream* pStream, int nFileVersion)
{
    if (!RMReadFrame(pStream, Frame) || !RMReadValues(pStream, fFieldOfView, fDuration, nYaw, nRoll, nPitch, vTarget.x, vTarget.y,
                                                      vTarget.z, nSwayType, fRollType, nMoveType, nDurationFrames, nCumulativeFrames))
        return false;
    if (nDurationFrames == -1 && fDuration >= 0 && nFileVersion < 102)   // the last key has none
        nDurationFrames = RMTimeToFrame(fDuration, nFileVersion == 101 ? 40.0f : 60.0f);
    return true;
}

// The camera

/// All cameras share one, which is not that of an actor whose files have the same names.
static std::shared_ptr<const int> ShareCameraSkin()
{
    static std::weak_ptr<const int> pShared;
    if (const std::shared_ptr<const int> pSkin = pShared.lock())
        return pSkin;
    const CTwFolder folder("RealMovie");
    const int nSkin = Kernel().LoadOwnSkin(-1, "CAMERA.SKIN");
    if (nSkin == -1)
        return nullptr;
    const std::shared_ptr<const int> pSkin(new int(nSkin), [](const int* pSlot) {
        Kernel().ReleaseSkin(*pSlot);
        delete pSlot;
    });
    pShared = pSkin;
    return pSkin;
}

CRMCamera::~CRMCamera() { ReleaseCameraObject(); }

int CRMCamera::CreateCameraObject()
{
    if (m_nObject != -1)
        return m_nObject;
    ReleaseCameraObject();
    m_pSkin = ShareCameraSkin();
    if (m_pSkin)
        m_nObject = Kernel().CreateStaticObjectFromSkin(*m_pSkin);
    return m_nObject;
}

void CRMCamera::ReleaseCameraObject()
{
    if (m_nObject != -1)
        Kernel().DeleteObject(m_nObject);
    m_nObject = -1;
    m_pSkin.reset();
}

void CRMCamera::SubmitFrame()
{
    D3DXMATRIX start;
    GetBoneCameraMatrix(&start, 0);
    if (m_nObject != -1)
        Kernel().UpdateObject(m_nObject, &start);
}

void CRMCamera::LoadBoneCamera()
{
    m_BoneCamera = {};
    const std::string path = std::string(BoneFolder.c_str()) + BoneFile.c_str();
    if (!BoneFile.IsEmpty() && RMFileExists(path))
        m_BoneCamera.Load(path.c_str());
}

int CRMCamera::GetBoneCameraMatrix(D3DXMATRIX* pOut, int nFrame) const
{
    if (!HasBoneCamera()) {
        *pOut = Frame.GetMatrix();
        return 0;
    }
    const int nLast = m_BoneCamera.GetLastFrame();
    m_BoneCamera.GetFrameMatrix(pOut, float(std::min(nFrame, nLast)));
    if (nRelative) {
        pOut->_41 += Frame.m_Position.x;
        pOut->_42 += Frame.m_Position.y;
        pOut->_43 += Frame.m_Position.z;
    }
    return nFrame >= nLast ? nLast : 0;
}

CRMCameraKey* CRMCamera::AddKey(const D3DXMATRIX& frame, int nIndex)
{
    nIndex = std::min(nIndex, GetKeyCount());
    auto pKey = std::make_unique<CRMCameraKey>();
    pKey->Frame = frame;
    pKey->fFieldOfView = m_Keys.empty() ? fFieldOfView : m_Keys[std::max(nIndex - 1, 0)]->fFieldOfView;
    if (nIndex == 0)
        Frame = frame;
    return m_Keys.insert(m_Keys.begin() + nIndex, std::move(pKey))->get();
}

CRMCameraKey* CRMCamera::GetKey(int nIndex) const { return nIndex >= 0 && nIndex < GetKeyCount() ? m_Keys[nIndex].get() : nullptr; }

int CRMCamera::DeleteKey(int nIndex)
{
    const CRMCameraKey* const pKey = GetKey(nIndex);
    if (!pKey)
        return -1;
    if (nIndex > 0 && nIndex + 1 < GetKeyCount()) {   // the others keep their times
        CRMCameraKey& before = *m_Keys[nIndex - 1];
        if (pKey->fDuration >= 0)
            before.fDuration = std::max(before.fDuration, 0.0f) + pKey->fDuration;
        if (pKey->nDurationFrames >= 0)
            before.nDurationFrames = std::max(before.nDurationFrames, 0) + pKey->nDurationFrames;
    }
    m_Keys.erase(m_Keys.begin() + nIndex);
    if (nIndex == 0 && !m_Keys.empty())
        Frame = m_Keys[0]->Frame;
    UpdateCumulativeFrames();
    return GetKeyCount();
}

bool CRMCamera::InsertKey(int nIndex)
{
    if (nIndex < 1 || nIndex >= GetKeyCount())
        return false;
    CRMCameraKey& before = *m_Keys[nIndex - 1];
    const CRMCameraKey& after = *m_Keys[nIndex];
    auto pKey = std::make_unique<CRMCameraKey>();
    const D3DXVECTOR3 position = (before.Frame.GetPosition() + after.Frame.GetPosition()) * 0.5f;
    pKey->Frame.SetPosition(position.x, position.y, position.z);
    Angles(*pKey) =
        std::make_tuple(Middle(before.nYaw, after.nYaw), Middle(before.nRoll, after.nRoll), Middle(before.nPitch, after.nPitch));
    pKey->RebuildFrame();
    pKey->fFieldOfView = before.fFieldOfView;   // which lasts to the next key
    pKey->fDuration = before.fDuration /= 2;
    if (before.nDurationFrames >= 0) {
        pKey->nDurationFrames = before.nDurationFrames / 2;
        before.nDurationFrames -= pKey->nDurationFrames;
    }
    m_Keys.insert(m_Keys.begin() + nIndex, std::move(pKey));
    UpdateCumulativeFrames();
    return true;
}

CRMCameraKey* CRMCamera::SetFrame(const D3DXMATRIX& frame)
{
    Frame = frame;
    return m_Keys.empty() ? AddKey(frame) : nullptr;
}

void CRMCamera::SetPosition(float x, float y, float z)
{
    Frame.SetPosition(x, y, z);
    if (!m_Keys.empty())
        m_Keys[0]->Frame.SetPosition(x, y, z);
}

void CRMCamera::SetKeyFrame(int nIndex, const D3DXMATRIX& frame)
{
    CRMCameraKey* const pKey = GetKey(nIndex);
    if (!pKey)
        return;
    pKey->Frame = frame;
    if (nIndex == 0)
        Frame = frame;
}

void CRMCamera::SetKeyPosition(int nIndex, float x, float y, float z)
{
    if (CRMCameraKey* const pKey = GetKey(nIndex)) {
        pKey->Frame.SetPosition(x, y, z);
        RefreshKey(nIndex);
    }
}

void CRMCamera::SetKeyX(int nIndex, float x)
{
    if (const CRMCameraKey* pKey = GetKey(nIndex))
        SetKeyPosition(nIndex, x, pKey->Frame.m_Position.y, pKey->Frame.m_Position.z);
}

void CRMCamera::SetKeyY(int nIndex, float y)
{
    if (const CRMCameraKey* pKey = GetKey(nIndex))
        SetKeyPosition(nIndex, pKey->Frame.m_Position.x, y, pKey->Frame.m_Position.z);
}

void CRMCamera::SetKeyZ(int nIndex, float z)
{
    if (const CRMCameraKey* pKey = GetKey(nIndex))
        SetKeyPosition(nIndex, pKey->Frame.m_Position.x, pKey->Frame.m_Position.y, z);
}

void CRMCamera::RefreshKey(int nIndex)
{
    if (nIndex != 0 || m_Keys.empty())
        return;
    const D3DXVECTOR3 position = m_Keys[0]->Frame.GetPosition();
    Frame.SetPosition(position.x, position.y, position.z);
}

float CRMCamera::GetTotalDuration() const
{
    float fTotal = 0;
    for (const auto& pKey : m_Keys)
        fTotal += std::max(pKey->fDuration, 0.0f);
    return fTotal;
}

void CRMCamera::SetEndTime(float fTime)
{
    if (GetKeyCount() < 3)
        return;
    float fBefore = fStartTime;
    for (int i = 0; i < GetKeyCount() - 2; ++i)
        fBefore += std::max(m_Keys[i]->fDuration, 0.0f);
    CRMCameraKey& key = *m_Keys[GetKeyCount() - 2];
    key.fDuration = fTime - fBefore;
    key.nDurationFrames = RMTimeToFrame(key.fDuration);
}

void CRMCamera::UpdateCumulativeFrames()
{
    long long nTotal = 0;
    for (const auto& pKey : m_Keys) {
        nTotal += pKey->nDurationFrames == -1 ? 0 : pKey->nDurationFrames;
        pKey->nCumulativeFrames = int(nTotal);
    }
}

void CRMCamera::ConvertTo40Fps()
{
    int nFrame = RMTimeToFrame(fStartTime, 60);
    RMConvertFrame60To40(nFrame, fStartTime);
    for (int i = 0; i + 1 < GetKeyCount(); ++i)
        m_Keys[i]->nDurationFrames = RMConvertFrame60To40(m_Keys[i]->nDurationFrames);
    UpdateCumulativeFrames();
}

void CRMCamera::DrawPath(C3DDevice* pDevice) const
{
    std::vector<RMVertex> poles, path;
    for (const auto& pKey : m_Keys) {
        const D3DXVECTOR3 position = pKey->Frame.GetPosition();
        poles.push_back(MakeVertex(position, 0xFFFFFF00));
        poles.push_back(MakeVertex({position.x, 0, position.z}, 0xFFFFFF00));
        path.push_back(MakeVertex(position, 0x7FFF0000));
    }
    if (!path.empty())
        pDevice->DrawPrimitiveUP(D3DPT_LINELIST, UINT(path.size()), poles.data(), sizeof(RMVertex));
    if (path.size() > 1)
        pDevice->DrawPrimitiveUP(D3DPT_LINESTRIP, UINT(path.size() - 1), path.data(), sizeof(RMVertex));
}

void CRMCamera::DrawKeyAxes(C3DDevice* pDevice) const
{
    for (const auto& pKey : m_Keys)
        pDevice->DrawPrimitiveUP(D3DPT_LINELIST, 3, pKey->GetAxisLines().data(), sizeof(RMVertex));
}

// File

void CRMCamera::Save(CTwDataStream* pStream) const
{
    RMWriteText(pStream, Name);
    RMWriteText(pStream, BoneFile);
    RMWriteValues(pStream, nValues[0], nValues[1], nValues[2], fStartTime, fFieldOfView);
    RMWriteFrame(pStream, Frame);
    RMWriteValues(pStream, KEY_RECORD_VERSION, GetKeyCount());
    for (const auto& pKey : m_Keys)
        pKey->Save(pStream);
}

bool CRMCamera::Load(CTwDataStream* pStream, int nFileVersion)
{
    int nKeyVersion, nCount;
    if (!RMReadText(pStream, BoneFile) || !RMReadValues(pStream, nValues[0], nValues[1], nValues[2], fStartTime, fFieldOfView) ||
        !RMReadFrame(pStream, Frame) || !pStream->ReadValue(nKeyVersion) || !RMReadCount(pStream, nCount))
        return false;
    for (int i = 0; i < nCount; ++i) {
        m_Keys.push_back(std::make_unique<CRMCameraKey>());
        if (!m_Keys.back()->Load(pStream, nFileVersion))
            return false;
    }
    return true;
}

void CRMCamera::SaveData(CTwDataStream* pStream) const
{
    pStream->WriteValue(2);   // blocks
    RMWriteText(pStream, BoneFolder);
    RMWriteValues(pStream, 1, nRelative);
}

bool CRMCamera::LoadData(CTwDataStream* pStream)
{
    int nBlocks, nCount;
    if (!pStream->ReadValue(nBlocks) || (nBlocks > 0 && !RMReadText(pStream, BoneFolder)))
        return false;
    if (nBlocks < 2)
        return true;
    if (!RMReadCount(pStream, nCount))
        return false;
    for (int i = 0; i < nCount; ++i)
        if (!pStream->ReadValue(nRelative))
            return false;
    return true;
}
