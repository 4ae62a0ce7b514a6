/*
 * Keeps finished bone palettes in a fixed number of places. Add takes a place from the free list
 * and files it under a key; Find looks the key up and renews its tick; Free hands places back.
 * With an empty free list Add stores nothing, so FreeUnused has to be called between frames.
 */
#include "twanicache.h"

#include <algorithm>
#include <numeric>

#include "twdiagnostics.h"
#include "twkernel.h"

CTwAniCache g_SmallAniCache(2000, 32);
CTwAniCache g_LargeAniCache(500, 66);

CTwAniCache::CTwAniCache(int nCount, int nBoneCount) : m_nCount(nCount), m_nBoneCount(nBoneCount) { Clear(); }

DWORD CTwAniCache::MakeKey(int nAniFileIndex, int nAniIndex, float fFrame)
{
    // Set 2, animation 3, frame 10.7 gives 0x0203000A; the fraction is dropped, so 10.2 finds the
    // same pose. An index above 255 would spill into its neighbour's bits, hence the checks in
    // Find and Add.
    return DWORD(nAniFileIndex) << 24 | DWORD(nAniIndex) << 16 | WORD(fFrame);
}

D3DXMATRIX* CTwAniCache::Find(int nAniFileIndex, int nAniIndex, float fFrame, int* pCount)
{
    if (nAniFileIndex > MAX_INDEX || nAniIndex > MAX_INDEX)
        return nullptr;
    const auto found = m_Map.find(MakeKey(nAniFileIndex, nAniIndex, fFrame));
    if (found == m_Map.end())
        return nullptr;
    found->second.nLastUse = Kernel().GetBufferTick();
    *pCount = found->second.nCount;
    return GetPalette(found->second.nPalette);
}

void CTwAniCache::Add(int nAniFileIndex, int nAniIndex, float fFrame, const D3DXMATRIX* pMatrices, int nCount)
{
    if (nAniFileIndex > MAX_INDEX || nAniIndex > MAX_INDEX || !TwAssert(nCount <= m_nBoneCount, "nCount <= m_nBoneCount"))
        return;
    if (m_FreeList.empty())
        return;
    const Entry entry{Kernel().GetBufferTick(), m_FreeList.back(), nCount};
    // A pose already stored under the key is kept. The place leaves the free list only after this
    // test, or each duplicate would lose one.
    if (!m_Map.emplace(MakeKey(nAniFileIndex, nAniIndex, fFrame), entry).second)
        return;
    m_FreeList.pop_back();
    m_Matrices.resize(size_t(m_nCount) * m_nBoneCount);   // allocated with the first pose: programs without any save the memory
    std::copy_n(pMatrices, nCount, GetPalette(entry.nPalette));
}

void CTwAniCache::Clear()
{
    m_Map.clear();
    m_FreeList.resize(m_nCount);
    std::iota(m_FreeList.begin(), m_FreeList.end(), 0);
}

void CTwAniCache::Free(const std::function<bool(DWORD nKey, const Entry&)>& isUnused)
{
    for (auto entry = m_Map.begin(); entry != m_Map.end();) {
        if (!isUnused(entry->first, entry->second)) {
            ++entry;
            continue;
        }
        m_FreeList.push_back(entry->second.nPalette);
        // The place number is saved first, as erase destroys the entry; its result is the next one
        // to visit.
        entry = m_Map.erase(entry);
    }
}

void CTwAniCache::FreeUnused()
{
    constexpr size_t nEnough = 50;
    const DWORD nNow = Kernel().GetBufferTick();
    if (m_FreeList.size() <= nEnough)
        Free([=](DWORD, const Entry& entry) { return entry.nLastUse < nNow; });
}

void CTwAniCache::RemoveSlot(int nAniFileIndex)
{
    // The top byte of the key is the set's index, so one pass finds all its animations and frames.
    Free([=](DWORD nKey, const Entry&) { return int(nKey >> 24) == nAniFileIndex; });
}
