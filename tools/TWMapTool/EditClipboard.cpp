#include "EditClipboard.h"
#include "toolkit.h"

constexpr DWORD BLOCK_VERSION = 1;

void CTwBlockReader::Read(void* pData, size_t nBytes)
{
    m_bGood = m_bGood && nBytes <= m_Bytes.size();
    if (!m_bGood)
        return;
    memcpy(pData, m_Bytes.data(), nBytes);
    m_Bytes = m_Bytes.subspan(nBytes);
}

/// The text behind a number that tells whether there is one.
template <size_t N>
static void PutText(std::vector<BYTE>& block, const char (&szText)[N])
{
    PutValue(block, int(szText[0] != 0));
    if (szText[0])
        PutValue(block, szText);
}

template <size_t N>
static void GetText(CTwBlockReader& reader, char (&szText)[N])
{
    if (reader.Get<int>() != 0)
        reader.Read(szText, N);
    szText[N - 1] = 0;
}

void PutProp(std::vector<BYTE>& block, const CTwMapProp& prop)
{
    for (const int n : {prop.nID, prop.nObject, prop.nTypeID})
        PutValue(block, n);
    for (const float f : {prop.x, prop.y, prop.z})
        PutValue(block, f);
    PutValue(block, prop.dwTransform);
    PutValue(block, int(prop.nHalfX));
    PutValue(block, int(prop.nHalfZ));
    PutValue(block, prop.fHeightOffset);
    PutValue(block, prop.nParam);
    PutText(block, prop.szName);
    PutText(block, prop.szText);
}

CTwMapProp GetProp(CTwBlockReader& reader)
{
    CTwMapProp prop;
    prop.nID = reader.Get<int>();
    reader.Get<int>();   // the other program's object
    prop.nTypeID = reader.Get<int>();
    for (float* p : {&prop.x, &prop.y, &prop.z})
        *p = reader.Get<float>();
    prop.dwTransform = reader.Get<DWORD>();
    prop.nHalfX = short(reader.Get<int>());
    prop.nHalfZ = short(reader.Get<int>());
    prop.fHeightOffset = reader.Get<float>();
    reader.Read(prop.nParam, sizeof prop.nParam);
    GetText(reader, prop.szName);
    GetText(reader, prop.szText);
    return prop;
}

void SetClipboardBlock(UINT nFormat, const std::vector<BYTE>& payload)
{
    const DWORD header[] = {BLOCK_VERSION, DWORD(payload.size())};
    const HGLOBAL hBlock = GlobalAlloc(GMEM_MOVEABLE | GMEM_DDESHARE, sizeof header + payload.size());
    auto* pBlock = static_cast<BYTE*>(GlobalLock(hBlock));
    memcpy(pBlock, header, sizeof header);
    memcpy(pBlock + sizeof header, payload.data(), payload.size());
    GlobalUnlock(hBlock);
    COleDataSource source;
    source.CacheGlobalData(nFormat, hBlock);
    source.SetClipboard();
}

std::vector<BYTE> GetClipboardBlock(UINT nFormat)
{
    COleDataObject data;
    data.AttachClipboard();
    const HGLOBAL hBlock = data.GetGlobalData(nFormat);
    if (!hBlock)
        return {};
    CTwBlockReader reader({static_cast<const BYTE*>(GlobalLock(hBlock)), GlobalSize(hBlock)});
    const bool bKnown = reader.Get<DWORD>() == BLOCK_VERSION;
    const size_t nLength = reader.Get<DWORD>();
    std::vector<BYTE> payload(reader && bKnown && nLength <= GlobalSize(hBlock) ? nLength : 0);
    reader.Read(payload.data(), payload.size());
    GlobalUnlock(hBlock);
    GlobalFree(hBlock);
    return reader ? payload : std::vector<BYTE>();
}

bool HasClipboardBlock(UINT nFormat)
{
    COleDataObject data;
    data.AttachClipboard();
    return data.IsDataAvailable(nFormat);
}
