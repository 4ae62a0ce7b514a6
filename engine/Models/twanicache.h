#pragma once
#include <functional>
#include <unordered_map>
#include <vector>
#include "d3dx9math.h"

/// Ready bone matrices, so that objects which show the same frame of the same animation compute it once.
class CTwAniCache
{
public:
    static constexpr int MAX_INDEX = 255;

    CTwAniCache(int nCount, int nBoneCount);

    int GetBoneCount() const { return m_nBoneCount; }
    /// Null when the frame is not stored, or an index is above MAX_INDEX. The matrices stay the cache's.
    D3DXMATRIX* Find(int nAniFileIndex, int nAniIndex, float fFrame, int* pCount);
    void Add(int nAniFileIndex, int nAniIndex, float fFrame, const D3DXMATRIX* pMatrices, int nCount);
    void Clear();
    /// Frees what no object used in this frame, once 50 or fewer places are free.
    void FreeUnused();
    /// Forgets all frames of an animation set, whose slot is about to be emptied or reused.
    void RemoveSlot(int nAniFileIndex);

private:
    struct Entry
    {
        DWORD nLastUse;
        int nPalette;
        int nCount;
    };
    void Free(const std::function<bool(DWORD nKey, const Entry&)>& isUnused);
    static DWORD MakeKey(int nAniFileIndex, int nAniIndex, float fFrame);
    D3DXMATRIX* GetPalette(int nPalette) { return &m_Matrices[size_t(nPalette) * m_nBoneCount]; }

    int m_nCount;
    int m_nBoneCount;
    std::vector<int> m_FreeList;
    std::unordered_map<DWORD, Entry> m_Map;
    std::vector<D3DXMATRIX> m_Matrices;
};

extern CTwAniCache g_SmallAniCache;   // up to 32 bones
extern CTwAniCache g_LargeAniCache;   // up to 66 bones
