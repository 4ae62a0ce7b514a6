#pragma once
#include <array>
#include <climits>
#include <memory>
#include <vector>
#include "twboneanimation.h"
#include "twrealmovieutil.h"

class C3DDevice;

/// For lines and areas that the movie's author sees; the device's vertex format is position and diffuse colour.
struct RMVertex
{
    float x, y, z;
    DWORD nColor;
};

/// A place on the way of a camera.
struct CRMCameraKey
{
    CTwCross Frame;
    float fFieldOfView = -1;   // -1: the program's own
    float fDuration = -1;      // seconds to the next key
    int nDurationFrames = -1;
    int nCumulativeFrames = 0;   // from the start to the next key
    int nYaw = 0, nRoll = 0, nPitch = 0;
    D3DXVECTOR3 vTarget{0, 0, 0};
    int nSwayType = 0;
    float fRollType = 0;
    int nMoveType = 0;   // 0 steady, 1 accelerating, 2 slowing down

    /// Turns the frame to the three angles.
    void RebuildFrame();
    /// Lines along the right, front and up axis.
    std::array<RMVertex, 6> GetAxisLines() const;

    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream, int nFileVersion);
};

/// A camera of the movie: a way of keys, or a recorded movement in a file of its own.
class CRMCamera : public CRMRecord
{
public:
    ~CRMCamera();
    CRMCamera() = default;
    CRMCamera(const CRMCamera&) = delete;
    CRMCamera& operator=(const CRMCamera&) = delete;

    CRMName BoneFile;   // empty: the keys count
    CRMName BoneFolder;
    int nValues[3] = {};   // only stored
    int nRelative = 0;     // the recorded movement starts at the camera's own place
    float fFieldOfView = -1;
    CTwCross Frame;   // as key 0's

    // The model that shows the camera to the author
    int CreateCameraObject();
    void ReleaseCameraObject();
    int GetHandle() const { return m_nObject; }
    void SubmitFrame();

    void LoadBoneCamera();
    bool HasBoneCamera() const { return m_BoneCamera.GetTrack().GetPositionKeyCount() + m_BoneCamera.GetTrack().GetRotationKeyCount() > 0; }
    /// The movement stops at its end; without its file, the camera stands at its own place. Returns the last frame from there on, else 0.
    int GetBoneCameraMatrix(D3DXMATRIX* pOut, int nFrame) const;

    // Keys stay where they are in memory. Null or false for an unknown index.
    /// In front of the key at the index, or behind the last one.
    CRMCameraKey* AddKey(const D3DXMATRIX& frame, int nIndex = INT_MAX);
    CRMCameraKey* GetKey(int nIndex) const;
    int GetKeyCount() const { return int(m_Keys.size()); }
    /// Returns how many are left; -1 for an unknown index.
    int DeleteKey(int nIndex);
    /// Puts a new key in front of the key at the index, halfway to the one before.
    bool InsertKey(int nIndex);
    void ClearKeys() { m_Keys.clear(); }

    /// Returns the first key, if the camera had none.
    CRMCameraKey* SetFrame(const D3DXMATRIX& frame);
    void SetPosition(float x, float y, float z);
    void SetX(float x) { SetPosition(x, Frame.m_Position.y, Frame.m_Position.z); }
    void SetY(float y) { SetPosition(Frame.m_Position.x, y, Frame.m_Position.z); }
    void SetZ(float z) { SetPosition(Frame.m_Position.x, Frame.m_Position.y, z); }
    void SetKeyFrame(int nIndex, const D3DXMATRIX& frame);
    void SetKeyPosition(int nIndex, float x, float y, float z);
    void SetKeyX(int nIndex, float x);
    void SetKeyY(int nIndex, float y);
    void SetKeyZ(int nIndex, float z);
    /// Updates what the camera has derived from a key; call it after changing the key itself.
    void RefreshKey(int nIndex);

    float GetTotalDuration() const;
    /// Lengthens the last but one section so that the path ends then; needs three keys.
    void SetEndTime(float fTime);
    void UpdateCumulativeFrames();
    void ConvertTo40Fps();

    void DrawPath(C3DDevice* pDevice) const;
    void DrawKeyAxes(C3DDevice* pDevice) const;

    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream, int nFileVersion);
    void SaveData(CTwDataStream* pStream) const;
    bool LoadData(CTwDataStream* pStream);

private:
    std::shared_ptr<const int> m_pSkin;   // its slot
    int m_nObject = -1;
    CTwBoneAnimation m_BoneCamera;
    std::vector<std::unique_ptr<CRMCameraKey>> m_Keys;
};
