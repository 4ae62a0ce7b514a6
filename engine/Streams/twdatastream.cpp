#include "twdatastream.h"

#include <algorithm>
#include <vector>

void TwSwapBytes(int elementSize, void* data, DWORD bytes)
{
    if (elementSize != 2 && elementSize != 4 && elementSize != 8)
        return;
    BYTE* element = static_cast<BYTE*>(data);
    for (DWORD left = bytes; left >= DWORD(elementSize); left -= elementSize, element += elementSize)
        std::reverse(element, element + elementSize);
}

DWORD CTwDataStream::CopyFrom(CTwDataStream* pSource, DWORD nBytes)
{
    std::vector<BYTE> block(nBytes);
    const DWORD nRead = pSource->Read(block.data(), nBytes, 0);
    return Write(block.data(), nRead, 0) ? nRead : 0;
}
