#pragma once
#include <atomic>
#include <memory>
#include <string>
#include <vector>
#include "twbone.h"

/// An animation set: a bone tree and the animations that move it.
class CTwAni
{
public:
    static constexpr int MAX_MERGED = 256;   // files, and animations in the result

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
    int GetBoneIndex(const char* szName) const { return FindBone(szName); }
    /// Writes all names, 256 bytes each, and gives their count.
    int GetBoneNames(char (*pNames)[256]) const;
    void GetRootDefaultPosition(D3DXVECTOR3* pOut) const;

    // The pose of a frame: current animations first, then blends, then UpdateBones.
    void SetCurrentAni(int nAni, float fFrame);
    void SetBoneAni(int nAni, float fFrame, int nBone);
    void AddBlendAni(int nAni, float fFrame, float fWeight, int nBone);
    void SetBoneRotation(const char* szBone, const float* pAngles);
    void SetBoneFlags(int nFlags) { CTwBone::SetFlags(nFlags); }
    /// pPalette, when given, receives a skin matrix for each bone.
    void UpdateBones(D3DXMATRIX* pPalette);

    // Root motion
    void GetRootPosition(int nAni, float fFrame, D3DXVECTOR3* pOut) const;
    void BlendBoneMatrices(TwAniBlendInfo* pInfo) const;
    void GetRootRotationMatrix(int nAni, float fFrame, D3DXMATRIX* pOut) const;
    void GetRootMatrix(int nAni, float fFrame, D3DXMATRIX* pOut, int nAxes) const;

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
    void NumberBones();
    void BuildRootPositions();

    std::atomic<int> m_nRefCount = 1;
    std::vector<int> m_TotalFrames;
    std::unique_ptr<CTwBone> m_pRootBone;
    std::vector<CTwBone*> m_BoneList;                        // parents before children
    std::vector<std::vector<D3DXVECTOR3>> m_RootPositions;   // for each animation and whole frame
    std::string m_Path;
};
