#pragma once
#include "MapProp.h"
#include <cstring>
#include <span>
#include <vector>

// Blocks that edit modes exchange through the clipboard, also with another running copy of the program.

/// Takes numbers and texts out of a block; a read beyond its end gives nothing and makes the reader false.
class CTwBlockReader
{
public:
    explicit CTwBlockReader(std::span<const BYTE> bytes) : m_Bytes(bytes) {}
    explicit operator bool() const { return m_bGood; }

    void Read(void* pData, size_t nBytes);
    template <class T>
    T Get()
    {
        T value{};
        Read(&value, sizeof value);
        return value;
    }

private:
    std::span<const BYTE> m_Bytes;
    bool m_bGood = true;
};

template <class T>
void PutValue(std::vector<BYTE>& block, const T& value)
{
    const size_t nEnd = block.size();
    block.resize(nEnd + sizeof value);
    memcpy(&block[nEnd], &value, sizeof value);
}

void PutProp(std::vector<BYTE>& block, const CTwMapProp& prop);
CTwMapProp GetProp(CTwBlockReader& reader);

void SetClipboardBlock(UINT nFormat, const std::vector<BYTE>& payload);
std::vector<BYTE> GetClipboardBlock(UINT nFormat);   // empty: none, or not whole
bool HasClipboardBlock(UINT nFormat);
