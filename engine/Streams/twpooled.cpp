#include "twpooled.h"

#ifndef __SANITIZE_ADDRESS__

#include <algorithm>
#include <map>
#include <new>

namespace {

constexpr size_t CACHE_LINE = CTwPooled::CACHE_LINE, CHUNK = 0x10000;

struct FreeBlock
{
    FreeBlock* pNext;
};

/// The first free block of that size. Sizes are odd numbers of cache lines: with even ones, the same members of all objects
/// would compete for a few places of the cache.
FreeBlock*& GetFreeBlocks(size_t nSize, size_t* pBlockSize)
{
    static auto& lists = *new std::map<size_t, FreeBlock*>;   // outlives static objects
    *pBlockSize = ((nSize + CACHE_LINE - 1) / CACHE_LINE | 1) * CACHE_LINE;
    return lists[*pBlockSize];
}

}

void* CTwPooled::operator new(size_t nSize)
{
    size_t nBlockSize;
    FreeBlock*& pFirst = GetFreeBlocks(nSize, &nBlockSize);
    if (!pFirst) {
        const size_t nBlocks = std::max<size_t>(CHUNK / nBlockSize, 1);
        auto* pChunk = static_cast<char*>(::operator new(nBlockSize* nBlocks, std::align_val_t(CACHE_LINE)));
        for (size_t i = nBlocks; i-- > 0;)
            pFirst = new (pChunk + i * nBlockSize) FreeBlock{pFirst};
    }
    FreeBlock* pBlock = pFirst;
    pFirst = pBlock->pNext;
    return pBlock;
}

void CTwPooled::operator delete(void* pObject, size_t nSize)
{
    size_t nBlockSize;
    FreeBlock*& pFirst = GetFreeBlocks(nSize, &nBlockSize);
    pFirst = new (pObject) FreeBlock{pFirst};
}

#endif
