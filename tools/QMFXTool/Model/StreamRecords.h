#pragma once
#include "twdatastream.h"
#include "twfxtable.h"
#include "wintypes.h"
#include <string>

// Parts of the tool's own files. Their numbers are stored with the lowest byte first.

template <class T>
void WriteRaw(CTwDataStream& stream, const T& value)
{
    static_assert(std::is_trivially_copyable_v<T>);
    stream.Write(&value, sizeof(T), 0);
}

template <class T>
bool ReadRaw(CTwDataStream& stream, T& value)
{
    static_assert(std::is_trivially_copyable_v<T>);
    return stream.GetLeft() >= sizeof(T) && stream.Read(&value, sizeof(T), 0) == sizeof(T);
}

// false: damaged, or the file ends too early
void WriteString(CTwDataStream& stream, const std::string& text);
bool ReadString(CTwDataStream& stream, std::string& text);
void WriteKeyTable(CTwDataStream& stream, const CTwFXTable& table);
bool ReadKeyTable(CTwDataStream& stream, CTwFXTable& table);
