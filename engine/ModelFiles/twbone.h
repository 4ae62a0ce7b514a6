#pragma once
#include <memory>
#include <string>
#include <vector>
#include "d3dx9math.h"
#include "twbonekeytrack.h"

/// A bone's pose where an animation has no keys for it.
struct TwBonePose
{
    D3DXVECTOR3 vPosition{0, 0, 0};
    D3DXQUATERNION qRotation{0, 0, 0, 1};
    D3DXQUATERNION qScaleRotation{0, 0, 0, 1};
    D3DXVECTOR3 vScale{1, 1, 1};
};

/// One node of the bone tree of an animation set, with a key track for each animation.
class CTwBone
{
public:
    static constexpr int MAX_NAME = 254;

    CTwBone() = default;
    CTwBone(const char* szName, const char* szParentName) : m_Name(szName), m_ParentName(szParentName) {}
    CTwBone(const CTwBone&) = delete;
    CTwBone& operator=(const CTwBone&) = delete;

    const char* GetName() const { return m_Name.c_str(); }
    const char* GetParentName() const { return m_ParentName.c_str(); }
    int GetIndex() const { return m_nIndex; }
    CTwBone* GetParent() const { return m_pParent; }
    int GetChildCount() const { return int(m_Children.size()); }
    CTwBone* GetChild(int nIndex) const;
    int GetTrackCount() const { return int(m_Tracks.size()); }
    CTwBoneKeyTrack* GetTrack(int nAni) const { return m_Tracks[nAni].get(); }

    /// From model space at rest to the bone: the offset that the skin matrix starts with.
    const D3DXMATRIX* GetInitMatrix() const { return &m_InitMatrix; }
    const D3DXMATRIX* GetInverseInitMatrix() const { return &m_InverseInitMatrix; }
    const D3DXMATRIX* GetSecondMatrix() const { return &m_SecondMatrix; }
    const TwBonePose& GetDefaultPose() const { return m_DefaultPose; }
    /// From the bone to model space in the pose of the set's last update.
    const D3DXMATRIX* GetWorldMatrix() const { return m_pWorldMatrix; }
    void SetWorldMatrix(const D3DXMATRIX* pMatrix) { m_pWorldMatrix = pMatrix; }

    void SetRest(const D3DXMATRIX& initMatrix, const TwBonePose& pose);
    void SetRootMotion(bool bOn) { m_bRootMotion = bOn; }
    bool IsRootMotion() const { return m_bRootMotion; }

    // The tree. A name is compared with its letter case.
    /// Reads a bone, puts it in its place and returns the root; null for a truncated or damaged record.
    static std::unique_ptr<CTwBone> ReadBone(CTwDataStream* pStream, std::unique_ptr<CTwBone> pRoot, int nAniCount);
    bool Read(CTwDataStream* pStream, int nAniCount);
    bool WriteHead(CTwDataStream* pStream) const;
    bool WriteTrack(CTwDataStream* pStream, int nAni) const;
    int Number(int nFirst);
    CTwBone* FindByName(const char* szName);
    int FindIndexByName(const char* szName);
    CTwBone* FindByIndex(int nIndex);
    int CountBones() const;
    void AddChild(std::unique_ptr<CTwBone> pBone);
    std::unique_ptr<CTwBone> RemoveChild(CTwBone* pBone);

    // Tracks
    CTwBoneKeyTrack* AddTrack();
    void ClearKeys();
    /// Whether every bone of this tree has one of the same name in the other; tells the user which one is missing.
    bool CheckBones(CTwBone* pOtherRoot);
    void InsertTracks(CTwBone* pOtherRoot, int nPosition);
    void RemoveTrack(int nAni);

    // Where the track has no keys, the default pose holds.
    D3DXVECTOR3 SamplePosition(int nAni, float fFrame) const;
    D3DXQUATERNION SampleRotation(int nAni, float fFrame) const;
    void SampleScale(int nAni, float fFrame, D3DXVECTOR3& outScale, D3DXQUATERNION& outScaleRotation) const;
    bool HasScale() const;   // other than 1, in any animation

private:
    int m_nIndex = -1;
    bool m_bRootMotion = false;   // its position is the model's own movement
    CTwBone* m_pParent = nullptr;
    std::vector<std::unique_ptr<CTwBone>> m_Children;
    std::string m_Name;
    std::string m_ParentName;
    std::vector<std::unique_ptr<CTwBoneKeyTrack>> m_Tracks;
    TwBonePose m_DefaultPose;
    D3DXMATRIX m_InitMatrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    D3DXMATRIX m_InverseInitMatrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    D3DXMATRIX m_SecondMatrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    const D3DXMATRIX* m_pWorldMatrix = &m_InverseInitMatrix;
};
