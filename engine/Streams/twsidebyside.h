#pragma once
#include <cstddef>
#include <memory_resource>

/// Base of what each frame visits by the thousand: objects of one size lie side by side in memory, in place of between all that was
/// allocated with them.
class TwSideBySide
{
public:
    static void* operator new(size_t nBytes) { return GetPool().allocate(nBytes); }
    static void* operator new[](size_t nBytes) { return GetPool().allocate(nBytes); }
    static void operator delete(void* pMemory, size_t nBytes) { GetPool().deallocate(pMemory, nBytes); }
    static void operator delete[](void* pMemory, size_t nBytes) { GetPool().deallocate(pMemory, nBytes); }

private:
    static std::pmr::memory_resource& GetPool()
    {
        static auto* pPool = new std::pmr::synchronized_pool_resource;   // outlives all objects, static ones too
        return *pPool;
    }
};
