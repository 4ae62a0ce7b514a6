/*
 * Reverses stored elements in place and copies between streams through a block in memory.
 */
#include "twdatastream.h"

#include <algorithm>
#include <vector>

void TwSwapBytes(int nElementSize, void* pData, DWORD nBytes)
{
    if (nElementSize != 2 && nElementSize != 4 && nElementSize != 8)
        return;
    BYTE* pElement = static_cast<BYTE*>(pData);
    // Nine bytes of size 4 give two reversals; the ninth byte stays.
    for (DWORD nLeft = nBytes; nLeft >= DWORD(nElementSize); nLeft -= nElementSize, pElement += nElementSize)
        std::reverse(pElement, pElement + nElementSize);
}

DWORD CTwDataStream::CopyFrom(CTwDataStream* pSource, DWORD nBytes)
{
    std::vector<BYTE> block(nBytes);
    // If the source has fewer bytes, this gives 0.
    const DWORD nRead = pSource->Read(block.data(), nBytes, 0);
    return Write(block.data(), nRead, 0) ? nRead : 0;
}
