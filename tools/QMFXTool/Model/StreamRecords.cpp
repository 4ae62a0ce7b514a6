/*
 * Stores strings and key tables as a count followed by raw data, each reader taking the fields in
 * exactly the order its writer put them, so both sides have to change together.
 */
#include "StreamRecords.h"

void WriteString(CTwDataStream& stream, const std::string& text)
{
    WriteRaw(stream, int(text.size()));
    if (!text.empty())
        stream.Write(text.data(), DWORD(text.size()), 0);
}

bool ReadString(CTwDataStream& stream, std::string& text)
{
    int nLength;
    // Checked before the resize: a damaged length fails here instead of asking for a huge buffer.
    if (!ReadRaw(stream, nLength) || nLength < 0 || stream.GetLeft() < DWORD(nLength))
        return false;
    text.resize(nLength);
    return nLength == 0 || stream.Read(text.data(), nLength, 0) == DWORD(nLength);
}

void WriteKeyTable(CTwDataStream& stream, const CTwFXTable& table)
{
    WriteRaw(stream, table.GetKeyCount());
    for (int i = 0; i < table.GetKeyCount(); ++i) {
        const CTwFXTableValue& key = *table.GetKey(i);
        WriteRaw(stream, key.GetType());
        WriteRaw(stream, key.m_fTime);
        stream.Write(key.GetData(), key.GetSize(), 0);
    }
}

// The old keys are lost even on failure, and the table then holds, unsorted, the keys read so far.
bool ReadKeyTable(CTwDataStream& stream, CTwFXTable& table)
{
    table.Clear();
    int nCount;
    if (!ReadRaw(stream, nCount) || nCount < 0)
        return false;
    for (int i = 0; i < nCount; ++i) {
        int nType;
        std::unique_ptr<CTwFXTableValue> pKey;
        if (ReadRaw(stream, nType))
            pKey = CreateTableValue(nType);
        if (!pKey || !ReadRaw(stream, pKey->m_fTime) || stream.GetLeft() < DWORD(pKey->GetSize()))
            return false;
        stream.Read(pKey->GetData(), pKey->GetSize(), 0);
        table.AddKey(std::move(pKey));
    }
    table.Sort();
    return true;
}
