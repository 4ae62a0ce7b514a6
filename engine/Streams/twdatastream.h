#pragma once

#include "wintypes.h"

#include <type_traits>

/// Reverses the bytes of each whole element of 2, 4 or 8 bytes; other sizes change nothing.
void TwSwapBytes(int nElementSize, void* pData, DWORD nBytes);

/// The byte stream through which all files are read and written. Elements of 2, 4 and 8 bytes are stored with the highest
/// byte first; text and blocks of bytes move with element size 0.
class CTwDataStream
{
public:
    virtual ~CTwDataStream() = default;

    /// Returns the new position. nOrigin: 0 from the start, 1 from here, 2 from the end.
    virtual DWORD Seek(int nOffset, int nOrigin) = 0;

    /// Returns the bytes read. Fewer than asked for are an error and return 0, unless bAllowPartial.
    virtual DWORD Read(void* pData, DWORD nBytes, int nElementSize, bool bAllowPartial = false) = 0;

    /// 0: failed. pData stays as it is.
    virtual DWORD Write(const void* pData, DWORD nBytes, int nElementSize) = 0;

    /// Moves bytes from the source's position to this one's and returns their count.
    virtual DWORD CopyFrom(CTwDataStream* pSource, DWORD nBytes);

    virtual bool IsEOF() = 0;
    virtual DWORD Tell() = 0;
    virtual DWORD GetSize() = 0;
    virtual bool IsValid() = 0;

    /// Bytes left after the position. Check counts and lengths from a file against it.
    DWORD GetLeft() { return Tell() < GetSize() ? GetSize() - Tell() : 0; }

    // One number, with its own size as element size. false: the stream ended, or the write failed.
    template <class T>
    bool ReadValue(T& value)
    {
        static_assert(std::is_arithmetic_v<T>);
        return GetLeft() >= sizeof(T) && Read(&value, sizeof(T), sizeof(T)) == sizeof(T);
    }
    template <class T>
    bool WriteValue(const T& value)
    {
        static_assert(std::is_arithmetic_v<T>);
        return Write(&value, sizeof(T), sizeof(T)) != 0;
    }
};
