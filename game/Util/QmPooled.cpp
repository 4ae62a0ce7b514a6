#include "QmPooled.h"

#ifndef __SANITIZE_ADDRESS__

#include <map>
#include <new>

namespace {

constexpr size_t cacheLine = CQmPooled::cacheLine, blocksOfChunk = 64;

struct FreeBlock
{
    FreeBlock* pNext;
};

/// The first free block of that size. Sizes are odd numbers of cache lines: with even ones, the same members of all objects
/// would compete for a few places of the cache.
FreeBlock*& GetFreeBlocks(size_t nSize, size_t* pBlockSize)
{
    static std::map<size_t, FreeBlock*> lists;
    *pBlockSize = ((nSize + cacheLine - 1) / cacheLine | 1) * cacheLine;
    return lists[*pBlockSize];
}

}

void* CQmPooled::operator new(size_t nSize)
{
    size_t blockSize;
    FreeBlock*& pFirst = GetFreeBlocks(nSize, &blockSize);
    if (!pFirst) {
        auto* pChunk = static_cast<char*>(::operator new(blockSize* blocksOfChunk, std::align_val_t(cacheLine)));
        for (size_t i = blocksOfChunk; i-- > 0;)
            pFirst = new (pChunk + i * blockSize) FreeBlock{pFirst};
    }
    FreeBlock* pBlock = pFirst;
    pFirst = pBlock->pNext;
    return pBlock;
}

void CQmPooled::operator delete(void* pObject, size_t nSize)
{
    size_t blockSize;
    FreeBlock*& pFirst = GetFreeBlocks(nSize, &blockSize);
    pFirst = new (pObject) FreeBlock{pFirst};
}

#endif
