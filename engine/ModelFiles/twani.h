#pragma once
#include <atomic>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>
#include "twbone.h"
#include "twposetable.h"

/// Two moments of animations, and the way that the root-motion bone goes from the second to the first.
struct TwAniBlendInfo
{
    int nAni1;
    int nAni2;
    float fFrame1;
    float fFrame2;
    D3DXVECTOR3* pResult;
};

/// An animation set: a bone tree and the animations that move it.
class CTwAni
{
public:
    static constexpr int MAX_MERGED = 256;      // files, and animations in the result
    static constexpr int MAX_FRAMES = 100000;   // of one animation
    static constexpr int MAX_BLEND_COUNT = 5;
    static constexpr char FACE[] = "B_Root";   // the bone below the head on which a face hangs

    CTwAni() = default;
    CTwAni(const CTwAni&) = delete;
    CTwAni& operator=(const CTwAni&) = delete;

    // The new count. The kernel deletes sets that nobody uses.
    int AddRef() { return ++m_nRefCount; }
    int Release();
    int GetRefCount() const { return m_nRefCount; }

    void Clear();
    void SetPath(const char* szPath) { m_Path = szPath; }
    const char* GetPath() const { return m_Path.c_str(); }
    const char* GetFileName() const;

    // 1: done, 0: failed. bRoot: the root bone's position counts as the model's own movement.
    int LoadFile(const char* szPath, bool bRoot);
    int Load(CTwDataStream* pStream, bool bRoot);
    int Save(const char* szPath);
    int Save(CTwDataStream* pStream) const;
    /// Writes the animations of all files as one set; all have the same bones.
    static int MergeFiles(const char* const* szFiles, int nCount, const char* szOut);

    int GetAniCount() const { return int(m_TotalFrames.size()); }
    int GetFrameCount(int nAni) const { return m_TotalFrames[nAni]; }
    const int* GetTotalFrames() const { return m_TotalFrames.data(); }
    int GetBoneCount() const { return int(m_BoneList.size()); }
    CTwBone* GetRootBone() const { return m_pRootBone.get(); }
    CTwBone* GetBone(int nBone) const { return m_BoneList[nBone]; }
    const char* GetBoneName(int nBone) const;
    CTwBone* GetBoneByName(const char* szName) const;
    int FindBone(const char* szName) const;   // -1 when absent
    int GetBranchEnd(int nBone) const;        // behind the last bone below it
    int GetBoneIndex(const char* szName) const { return FindBone(szName); }
    /// Equal for sets that have the same bones at the same indices.
    size_t GetBoneOrder() const { return m_nBoneOrder; }
    /// Writes all names, 256 bytes each, and returns their count.
    int GetBoneNames(char (*pNames)[256]) const;
    void GetRootDefaultPosition(D3DXVECTOR3* pOut) const;

    // The pose of a frame: current animations first, then up to MAX_BLEND_COUNT blends, then UpdateBones. From a bone on means
    // with all bones below it.
    void SetCurrentAni(int nAni, float fFrame);
    void SetBoneAni(int nAni, float fFrame, int nBone);
    void AddBlendAni(int nAni, float fFrame, float fWeight, int nBone);
    /// Degrees about x, y and z, added in the next update only.
    void SetBoneRotation(const char* szBone, const float* pAngles);
    /// Axes of a root-motion bone's position that follow the animation; the others keep that of frame 0: 1 x, 2 y, 4 z.
    void SetBoneFlags(int nFlags) { m_nRootAxisFlags = nFlags; }
    /// pPalette, when given, receives a skin matrix for each bone.
    void UpdateBones(D3DXMATRIX* pPalette);
    /// The skin matrices at a frame of one animation, worked out once for all who show it in this frame of the picture.
    D3DXMATRIX* GetSharedPalette(int nAni, float fFrame, int nRootAxisFlags);
    /// Until the next update something else than the animation has the bone.
    void SetBoneWorldMatrix(int nBone, const D3DXMATRIX& matrix) { m_WorldMatrices[nBone] = matrix; }

    // Root motion
    void GetRootPosition(int nAni, float fFrame, D3DXVECTOR3* pOut) const;
    void BlendBoneMatrices(TwAniBlendInfo* pInfo) const;
    void GetRootRotationMatrix(int nAni, float fFrame, D3DXMATRIX* pOut) const;
    void GetRootMatrix(int nAni, float fFrame, D3DXMATRIX* pOut, int nAxes) const;
    /// The farthest that any animation takes the root bone from the model's origin, and from the upright axis there.
    float GetRootReach() const { return m_fRootReach; }
    float GetRootReachAside() const { return m_fRootReachAside; }

    // Editing
    void RemoveBone(int nBone);
    void RemoveBoneByName(const char* szName);
    void ClearBoneKeys(int nBone);
    /// -1 inserts at the end.
    int InsertAnimations(CTwAni* pOther, int nPosition);
    void RemoveAnimation(int nAni);

    /// Takes over a tree made by hand; every bone has a track for each animation.
    void Build(std::unique_ptr<CTwBone> pRoot, const std::vector<int>& totalFrames, bool bRoot);

private:
    bool IsAni(int nAni) const { return nAni >= 0 && nAni < GetAniCount(); }
    bool HasFrame(int nAni, float fFrame) const;
    static bool WriteHeader(CTwDataStream* pStream, const std::vector<int>& totalFrames, int nBones);
    static bool WriteBones(CTwDataStream* pStream, const std::vector<const CTwAni*>& sets);
    struct Moment
    {
        int nAni;
        float fFrame;
    };
    struct ExtraRotation
    {
        int nBone;
        D3DXVECTOR3 vAngles;
    };

    void PrepareBones();
    void ForgetPoses();
    const CTwPoseTable& GetPoses(int nAni);
    void PlaceRootMotion();
    void ScaleLocal(int nBone, D3DXMATRIX& local) const;
    void TurnBone(int nBone);
    void BuildRootPositions();

    std::atomic<int> m_nRefCount = 1;
    std::vector<int> m_TotalFrames;
    std::unique_ptr<CTwBone> m_pRootBone;
    std::vector<CTwBone*> m_BoneList;   // parents before children, each followed by all bones below it
    size_t m_nBoneOrder = 0;
    std::vector<std::vector<D3DXVECTOR3>> m_RootPositions;   // for each animation and whole frame
    float m_fRootReach = 0, m_fRootReachAside = 0;
    std::string m_Path;

    // For each bone, apart from the tree so that an update runs straight through them.
    std::vector<int> m_Parents;
    std::vector<D3DXMATRIX> m_InitMatrices;
    std::vector<D3DXMATRIX> m_WorldMatrices;
    std::vector<Moment> m_Moments;   // the current animation
    std::vector<int> m_RootMotionBones;
    bool m_bScaled = false;

    std::vector<std::unique_ptr<CTwPoseTable>> m_PoseTables;   // made when an animation is first played
    std::vector<TwPoseGroup> m_Pose;
    std::vector<TwPoseGroup> m_OtherPose;
    int m_nBlendCount = 0;
    int m_nRootAxisFlags = 2;
    std::vector<ExtraRotation> m_ExtraRotations;
    std::unordered_map<uint64_t, D3DXMATRIX*> m_SharedPalettes;   // in g_SaveMatrix
    DWORD m_nSharedFrame = 0;                                     // of g_SaveMatrix
};
