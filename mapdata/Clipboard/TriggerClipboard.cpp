#include "TriggerClipboard.h"
#include "TWTriggerManager.h"
#include "clipboard.h"

#include <iterator>
#include <span>

TriggerClipboard::TriggerClipboard()
    : m_nConditionFormat(RegisterClipboardFormatA("STR_CON_CLIPBOARD_FORMAT")),
      m_nActionFormat(RegisterClipboardFormatA("STR_ACT_CLIPBOARD_FORMAT")),
      m_nVariableFormat(RegisterClipboardFormatA("STR_VAL_CLIPBOARD_FORMAT"))
{}

/// The count, and then the block of each entry.
template <class T>
static std::vector<BYTE> ToBytes(const TWOwnedList<T>& list, const std::vector<int>& positions)
{
    const int nCount = int(positions.size());
    size_t nSize = sizeof nCount;
    for (const int i : positions)
        nSize += list[i]->GetBlockSize();
    std::vector<BYTE> bytes(nSize);
    memcpy(bytes.data(), &nCount, sizeof nCount);
    BYTE* pBlock = bytes.data() + sizeof nCount;
    for (const int i : positions) {
        list[i]->ToBlock(pBlock);
        pBlock += list[i]->GetBlockSize();
    }
    return bytes;
}

/// Adds the entries to the list; damaged ones end it.
template <class T>
static void FromBytes(std::span<const BYTE> bytes, TWOwnedList<T>& list)
{
    int nCount = 0;
    if (bytes.size() < sizeof nCount)
        return;
    memcpy(&nCount, bytes.data(), sizeof nCount);
    bytes = bytes.subspan(sizeof nCount);
    for (int i = 0; i < nCount; ++i) {
        auto pEntry = std::make_unique<T>();
        const int nRead = pEntry->FromBlock(bytes.data(), bytes.size());
        if (nRead == 0)
            return;
        list.push_back(std::move(pEntry));
        bytes = bytes.subspan(nRead);
    }
}

static void SetClipboardBytes(UINT nFormat, const std::vector<BYTE>& bytes)
{
    if (!OpenClipboard(nullptr))
        return;
    EmptyClipboard();
    const HGLOBAL hBlock = GlobalAlloc(GMEM_DDESHARE, bytes.size());
    memcpy(GlobalLock(hBlock), bytes.data(), bytes.size());
    GlobalUnlock(hBlock);
    SetClipboardData(nFormat, hBlock);
    CloseClipboard();
}

/// Nothing when the clipboard holds something else.
static std::vector<BYTE> GetClipboardBytes(UINT nFormat)
{
    std::vector<BYTE> bytes;
    if (!IsClipboardFormatAvailable(nFormat) || !OpenClipboard(nullptr))
        return bytes;
    if (const HANDLE hBlock = GetClipboardData(nFormat)) {
        const BYTE* pBlock = static_cast<const BYTE*>(GlobalLock(hBlock));
        bytes.assign(pBlock, pBlock + GlobalSize(hBlock));
        GlobalUnlock(hBlock);
    }
    CloseClipboard();
    return bytes;
}

/// In the clipboard, items know variables and triggers by name: another map may have them in another order.
template <class T>
void TriggerClipboard::CopyItems(UINT nFormat, TWOwnedList<T> CTwTriggerBase::*pList, const CTwTriggerBase& trigger,
                                 const std::vector<int>& positions)
{
    TWOwnedList<T> items, named;
    std::vector<int> all;
    for (const int i : positions) {
        all.push_back(int(named.size()));
        items.emplace_back(new T)->CopyFrom(*(trigger.*pList)[i]);
        named.emplace_back(new T)->CopyFrom(*items.back());
        if (m_pManager)
            m_pManager->NameReferences(*named.back());
    }
    m_Copied = ToBytes(named, all);
    SetClipboardBytes(nFormat, m_Copied);
    if (m_pManager)
        m_pManager->m_CopiedItems.*pList = std::move(items);
}

/// What was copied from this map may have other names and places by now; the manager has followed them.
template <class T>
void TriggerClipboard::PasteItems(UINT nFormat, TWOwnedList<T> CTwTriggerBase::*pList, TWOwnedList<T>& list)
{
    const std::vector<BYTE> bytes = GetClipboardBytes(nFormat);
    TWOwnedList<T> pasted;
    if (m_pManager && bytes == m_Copied)
        for (const auto& pItem : m_pManager->m_CopiedItems.*pList) {
            pasted.emplace_back(new T)->CopyFrom(*pItem);
            pasted.back()->m_nGroup = -1;
        }
    if (pasted.empty()) {
        FromBytes(bytes, pasted);
        for (size_t i = 0; m_pManager && i < pasted.size(); ++i)
            m_pManager->FindReferences(*pasted[i]);
    }
    std::move(pasted.begin(), pasted.end(), std::back_inserter(list));
}

void TriggerClipboard::CopyConditions(const CTwTriggerBase* pTrigger, const std::vector<int>& positions)
{
    CopyItems(m_nConditionFormat, &CTwTriggerBase::m_Conditions, *pTrigger, positions);
}

void TriggerClipboard::CopyActions(const CTwTriggerBase* pTrigger, const std::vector<int>& positions)
{
    CopyItems(m_nActionFormat, &CTwTriggerBase::m_Actions, *pTrigger, positions);
}

void TriggerClipboard::CopyVariables(const std::vector<int>& positions)
{
    if (m_pManager)
        SetClipboardBytes(m_nVariableFormat, ToBytes(m_pManager->m_Variables, positions));
}

void TriggerClipboard::PasteConditions(TWOwnedList<CTwTriggerCondition>& list)
{
    PasteItems(m_nConditionFormat, &CTwTriggerBase::m_Conditions, list);
}

void TriggerClipboard::PasteActions(TWOwnedList<CTwTriggerAction>& list) { PasteItems(m_nActionFormat, &CTwTriggerBase::m_Actions, list); }

void TriggerClipboard::PasteVariables(TWOwnedList<CTwTriggerVariable>& list) { FromBytes(GetClipboardBytes(m_nVariableFormat), list); }
