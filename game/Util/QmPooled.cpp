#include "QmPooled.h"

#ifndef __SANITIZE_ADDRESS__

#include <map>
#include <new>

namespace {

constexpr size_t CACHE_LINE = CQmPooled::CACHE_LINE, BLOCKS_OF_CHUNK = 64;

struct FreeBlock
{
    FreeBlock* pNext;
};

/// The first free block of that size. Sizes are odd numbers of cache lines: with even ones, the same members of all objects
/// would compete for a few places of the cache.
FreeBlock*& GetFreeBlocks(size_t nSize, size_t* pBlockSize)
{
    static std::map<size_t, FreeBlock*> lists;
    *pBlockSize = ((nSize + CACHE_LINE - 1) / CACHE_LINE | 1) * CACHE_LINE;
    return lists[*pBlockSize];
}

}

void* CQmPooled::operator new(size_t nSize)
{
    size_t nBlockSize;
    FreeBlock*& pFirst = GetFreeBlocks(nSize, &nBlockSize);
    if (!pFirst) {
        auto* pChunk = static_cast<char*>(::operator new(nBlockSize* BLOCKS_OF_CHUNK, std::align_val_t(CACHE_LINE)));
        for (size_t i = BLOCKS_OF_CHUNK; i-- > 0;)
            pFirst = new (pChunk + i * nBlockSize) FreeBlock{pFirst};
    }
    FreeBlock* pBlock = pFirst;
    pFirst = pBlock->pNext;
    return pBlock;
}

void CQmPooled::operator delete(void* pObject, size_t nSize)
{
    size_t nBlockSize;
    FreeBlock*& pFirst = GetFreeBlocks(nSize, &nBlockSize);
    pFirst = new (pObject) FreeBlock{pFirst};
}

#endif
