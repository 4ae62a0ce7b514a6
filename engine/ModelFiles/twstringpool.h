#pragma once
#include <string>
#include "wintypes.h"

class CTwDataStream;

/// Copies of names on the heap. The caller frees them with FreeString.
class CTwStringPool
{
public:
    char* CopyString(const char* szName);

    /// Null when the stream holds no valid text.
    char* ReadString(CTwDataStream* pStream);
    void FreeString(char* szName);
};

// The text form of all model files: the length, which counts the closing zero, then the bytes.

/// False when the length is 0, above nMaxLength or more than the stream has left.
bool TwReadPoolText(CTwDataStream& stream, std::string& text, DWORD nMaxLength = 4096);
bool TwWritePoolText(CTwDataStream& stream, const std::string& text);

/// Whether the stream still holds nCount records of nSize bytes; negative counts never fit.
bool TwHasRecords(CTwDataStream& stream, int nCount, int nSize);
