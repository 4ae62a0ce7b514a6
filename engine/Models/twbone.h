#pragma once
#include <memory>
#include <string>
#include <vector>
#include "d3dx9math.h"
#include "twbonekeytrack.h"

/// Two moments of animations, and the way that the root-motion bone goes from the second to the first.
struct TwAniBlendInfo
{
    int nAni1;
    int nAni2;
    float fFrame1;
    float fFrame2;
    D3DXVECTOR3* pResult;
};

/// A bone's pose where an animation has no keys for it.
struct TwBonePose
{
    D3DXVECTOR3 vPosition{0, 0, 0};
    D3DXQUATERNION qRotation{0, 0, 0, 1};
    D3DXQUATERNION qScaleRotation{0, 0, 0, 1};
    D3DXVECTOR3 vScale{1, 1, 1};
};

/// One node of the bone tree of an animation set, with a key track for each animation and the matrices of the present pose.
class CTwBone
{
public:
    static constexpr int MAX_BLEND_COUNT = 5;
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
    /// From the bone to model space in the present pose.
    const D3DXMATRIX* GetWorldMatrix() const { return &m_AnimatedMatrix; }
    const D3DXMATRIX* GetSkinMatrix() const { return &m_SkinMatrix; }

    void SetRest(const D3DXMATRIX& initMatrix, const TwBonePose& pose);
    void SetRootMotion(bool bOn) { m_bRootMotion = bOn; }
    /// Degrees about x, y and z, added in the next update only. The numbers must live until then.
    void SetExtraRotation(const float* pAngles) { m_pExtraRotation = pAngles; }

    // The tree. A name is compared with its letter case.
    static std::unique_ptr<CTwBone> ReadBone(CTwDataStream* pStream, std::unique_ptr<CTwBone> pRoot, int nAniCount);
    bool Read(CTwDataStream* pStream, int nAniCount);
    bool WriteHead(CTwDataStream* pStream) const;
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
    /// Whether every bone of this tree has one of the same name in the other; tells the user which has not.
    bool CheckBones(CTwBone* pOtherRoot);
    void InsertTracks(CTwBone* pOtherRoot, int nPosition);
    void RemoveTrack(int nAni);

    // The pose of the next update. Blend entries are used up by it.
    void SetCurrentAni(int nAni, float fFrame)
    {
        m_nCurrentAni = nAni;
        m_fCurrentFrame = fFrame;
    }
    void SetCurrentAniTree(int nAni, float fFrame);
    void AddBlend(int nAni, float fFrame, float fWeight);

    /// Axes of a root-motion bone's position that follow the animation, for all bones: 1 x, 2 y, 4 z.
    static void SetFlags(int nFlags) { ms_nRootAxisFlags = nFlags; }
    static int GetFlags() { return ms_nRootAxisFlags; }

    D3DXVECTOR3 SamplePosition(int nAni, float fFrame) const;
    D3DXQUATERNION SampleRotation(int nAni, float fFrame) const;
    void SampleScale(int nAni, float fFrame, D3DXVECTOR3& outScale, D3DXQUATERNION& outScaleRotation) const;
    void GetRootMove(TwAniBlendInfo* pInfo) const;

    void UpdateLocal(D3DXMATRIX& out);
    /// The parent must be up to date.
    void UpdateMatrix();

private:
    struct Blend
    {
        int nAni;
        float fFrame;
        float fWeight;
    };

    int m_nIndex = -1;
    bool m_bRootMotion = false;
    int m_nCurrentAni = 0;
    float m_fCurrentFrame = 0;
    int m_nCurBlendCount = 0;
    Blend m_Blends[MAX_BLEND_COUNT];
    const float* m_pExtraRotation = nullptr;
    CTwBone* m_pParent = nullptr;
    std::vector<std::unique_ptr<CTwBoneKeyTrack>> m_Tracks;
    TwBonePose m_DefaultPose;
    D3DXMATRIX m_InitMatrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    D3DXMATRIX m_AnimatedMatrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    D3DXMATRIX m_SkinMatrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    D3DXMATRIX m_InverseInitMatrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    D3DXMATRIX m_SecondMatrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    std::vector<std::unique_ptr<CTwBone>> m_Children;
    std::string m_Name;
    std::string m_ParentName;

    static int ms_nRootAxisFlags;
};
