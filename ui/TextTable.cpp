#include "TextTable.h"

#include "Parser.h"
#include "TwLanguage.h"
#include "TwUiTableFile.h"
#include "tpGrammer.h"
#include "twdiagnostics.h"
#include "wintext.h"

#include <algorithm>

bool TextTable::Load(const char* szPath)
{
    Destroy();
    tpGrammer::s_damaged.erase(szPath);
    m_nCodePage = CTwLanguage::GetFileCodePage(szPath);
    const std::string path = szPath;
    const size_t nFile = path.rfind('\\') + 1;
    CParser parser;
    parser.Initialize(true);
    parser.SetCodePage(m_nCodePage);
    CTokenList list;
    if (!parser.ParseFile(path.substr(0, nFile).c_str(), path.substr(nFile).c_str(), list)) {
        TwDebugPrint("%s: %s", szPath, parser.GetLastError());
        return TwAssert(false, "Unable to read script");
    }
    if (!parser.ProcessHeaders(list)) {
        TwDebugPrint("%s: %s", szPath, parser.GetLastError());
        tpGrammer::SetDamaged(szPath, 1);
        return TwAssert(false, "Error processing script header");
    }
    parser.ProcessMacros(list);

    auto itr = list.begin();
    const auto next = [&](CToken::Type type) {
        const bool bEnd = itr == list.end();
        if (bEnd || itr->GetType() != type) {
            const int nLine = bEnd ? std::prev(itr)->GetLine() : itr->GetLine();
            TwDebugPrint("Error TextFile %s : Line : %d\n", TwGetFileName(szPath), nLine);
            tpGrammer::SetDamaged(szPath, nLine);
        }
        return bEnd ? CToken() : *itr++;
    };
    while (itr != list.end()) {
        Entry entry;
        const CToken id = next(CToken::INTEGER), text = next(CToken::STRING);
        entry.nID = id.IsInteger() ? id.GetInteger() : 0;
        entry.Text = text.IsString() ? text.GetString() : "";
        if (itr != list.end() && itr->IsOperator()) {
            ++itr;
            const CToken define = next(CToken::STRING);
            entry.Define = define.IsString() ? define.GetString() : "";
        }
        m_Entries.push_back(entry);
    }
    Sort();
    return true;
}

std::string TextTable::GetLine(const Entry& entry) const
{
    const std::string line = std::to_string(entry.nID) + "\t\"" + tpGrammer::Quote(entry.Text.c_str(), m_nCodePage) + '"';
    return entry.Define.empty() ? line : line + ", \"" + tpGrammer::Quote(entry.Define.c_str(), m_nCodePage) + '"';
}

bool TextTable::Fits(int nID) const
{
    constexpr int nLongestID = 9999;   // it may get another one
    const Entry* pEntry = Find(nID);
    return !pEntry || GetLine({nLongestID, pEntry->Text, pEntry->Define}).size() <= CParser::LONGEST_LINE;
}

bool TextTable::Save(const char* szPath)
{
    std::string text;
    for (const Entry& entry : m_Entries) {
        TwAssert(!entry.Text.empty(), "(int)strlen(textInfo.szStr)!=0");
        text += GetLine(entry) + '\n';
    }
    return tpGrammer::SaveText(szPath, text);
}

bool TextTable::SaveDefine(const char* szPath)
{
    std::string text;
    for (const Entry& entry : m_Entries)
        if (!entry.Define.empty())
            text += TwUiDefineLine(entry.Define, std::to_string(entry.nID));
    return tpGrammer::SaveText(szPath, text);
}

void TextTable::Destroy() { m_Entries.clear(); }

void TextTable::Sort()
{
    std::stable_sort(m_Entries.begin(), m_Entries.end(), [](const Entry& a, const Entry& b) { return a.nID < b.nID; });
}

/// The first entry with that id.
const TextTable::Entry* TextTable::Find(int nID) const
{
    const auto found = std::lower_bound(m_Entries.begin(), m_Entries.end(), nID, [](const Entry& entry, int n) { return entry.nID < n; });
    return found == m_Entries.end() || found->nID != nID ? nullptr : &*found;
}

bool TextTable::GetText(int nID, int nMax, char* szOut, char* szDefineOut)
{
    if (const Entry* pEntry = Find(nID))
        return GetByIndex(int(pEntry - m_Entries.data()), nMax, nullptr, szOut, szDefineOut);
    if (nMax > 0)
        snprintf(szOut, size_t(nMax), "Text Not Found: %d", nID);
    return false;
}

bool TextTable::GetByIndex(int i, int nMax, int* pID, char* szOut, char* szDefineOut)
{
    if (!TwAssert(i >= 0 && i < GetCount(), "0"))
        return false;
    const Entry& entry = m_Entries[i];
    const auto copy = [&](char* szTo, const std::string& text) {
        if (!szTo || nMax <= 0)
            return;
        TwAssert(nMax > int(text.size()), "nMaxStrLength > nLength");
        CopyText(szTo, size_t(nMax), text.c_str(), m_nCodePage);
    };
    if (pID)
        *pID = entry.nID;
    copy(szOut, entry.Text);
    copy(szDefineOut, entry.Define);
    return true;
}

const std::string* TextTable::FindText(int nID) const
{
    const Entry* pEntry = Find(nID);
    return pEntry ? &pEntry->Text : nullptr;
}

bool TextTable::HasID(int nID) { return Find(nID) != nullptr; }

int TextTable::FindFreeID(int nLimit)
{
    int nID = 0;
    while (nID < nLimit && HasID(nID))
        ++nID;
    return nID < nLimit ? nID : -1;
}

bool TextTable::Add(int nID, const char* szText, const char* szDefine)
{
    if (HasID(nID))
        return false;
    m_Entries.push_back({nID, tpGrammer::Quote(szText, m_nCodePage), szDefine ? szDefine : ""});
    Sort();
    return true;
}

bool TextTable::Remove(int nID)
{
    const Entry* pEntry = Find(nID);
    if (pEntry)
        m_Entries.erase(m_Entries.begin() + (pEntry - m_Entries.data()));
    return pEntry;
}

bool TextTable::ChangeID(int nOld, int nNew, int nTwin)
{
    const Entry* pFirst = Find(nOld);
    const int nEntry = pFirst ? int(pFirst - m_Entries.data()) + nTwin : GetCount();
    if (nEntry >= GetCount() || m_Entries[nEntry].nID != nOld || HasID(nNew))
        return false;
    m_Entries[nEntry].nID = nNew;
    Sort();
    return true;
}

bool TextTable::SetText(int nID, const char* szText)
{
    Entry* pEntry = Find(nID);
    if (pEntry)
        pEntry->Text = tpGrammer::Quote(szText, m_nCodePage);
    return pEntry;
}

bool TextTable::SetDefine(int nID, const char* szDefine)
{
    Entry* pEntry = Find(nID);
    if (pEntry)
        pEntry->Define = szDefine ? szDefine : "";
    return pEntry;
}
