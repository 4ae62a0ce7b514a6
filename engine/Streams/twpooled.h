#pragma once

#include <cstddef>

/// Base of objects that a battle has by the thousand. Those of one size lie side by side in memory, whatever else is allocated in
/// between, because each update or frame runs through all of them.
class CTwPooled
{
public:
    static constexpr size_t CACHE_LINE = 64;   // their alignment

#ifndef __SANITIZE_ADDRESS__   // which finds errors only in blocks of their own
    static void* operator new(size_t nSize);
    static void* operator new[](size_t nSize) { return operator new(nSize); }
    static void operator delete(void* pObject, size_t nSize);
    static void operator delete[](void* pObjects, size_t nSize) { operator delete(pObjects, nSize); }
#endif
};
