#include "TriggerClipboard.h"
#include "TWTriggerManager.h"
#include "clipboard.h"

TriggerClipboard::TriggerClipboard()
    : m_nConditionFormat(RegisterClipboardFormatA("STR_CON_CLIPBOARD_FORMAT")),
      m_nActionFormat(RegisterClipboardFormatA("STR_ACT_CLIPBOARD_FORMAT")),
      m_nVariableFormat(RegisterClipboardFormatA("STR_VAL_CLIPBOARD_FORMAT"))
{}

/// Puts the count and then the block of each entry into the clipboard.
template <class T>
static void Copy(UINT nFormat, const TWOwnedList<T>& list, const std::vector<int>& positions)
{
    const int nCount = int(positions.size());
    size_t nSize = sizeof nCount;
    for (const int i : positions)
        nSize += list[i]->GetBlockSize();
    if (!OpenClipboard(nullptr))
        return;
    EmptyClipboard();
    const HGLOBAL hBlock = GlobalAlloc(GMEM_DDESHARE | GMEM_ZEROINIT, nSize);
    BYTE* pBlock = static_cast<BYTE*>(GlobalLock(hBlock));
    memcpy(pBlock, &nCount, sizeof nCount);
    pBlock += sizeof nCount;
    for (const int i : positions) {
        list[i]->ToBlock(pBlock);
        pBlock += list[i]->GetBlockSize();
    }
    GlobalUnlock(hBlock);
    SetClipboardData(nFormat, hBlock);
    CloseClipboard();
}

/// Damaged entries end the paste.
template <class T>
static void Paste(UINT nFormat, TWOwnedList<T>& list)
{
    if (!IsClipboardFormatAvailable(nFormat) || !OpenClipboard(nullptr))
        return;
    const HANDLE hBlock = GetClipboardData(nFormat);
    size_t nLeft = hBlock ? GlobalSize(hBlock) : 0;
    int nCount = 0;
    if (nLeft >= sizeof nCount) {
        const BYTE* pBlock = static_cast<const BYTE*>(GlobalLock(hBlock));
        memcpy(&nCount, pBlock, sizeof nCount);
        pBlock += sizeof nCount;
        nLeft -= sizeof nCount;
        for (int i = 0; i < nCount; ++i) {
            auto pEntry = std::make_unique<T>();
            const int nRead = pEntry->FromBlock(pBlock, nLeft);
            if (nRead == 0)
                break;
            list.push_back(std::move(pEntry));
            pBlock += nRead;
            nLeft -= nRead;
        }
        GlobalUnlock(hBlock);
    }
    CloseClipboard();
}

/// Items know variables by name while they are in the clipboard: another map may have them in another order.
template <class T>
static void CopyItems(UINT nFormat, const TWOwnedList<T>& list, const std::vector<int>& positions, const TWTriggerManager* pManager)
{
    TWOwnedList<T> items;
    std::vector<int> all;
    for (const int i : positions) {
        all.push_back(int(items.size()));
        items.emplace_back(new T)->CopyFrom(*list[i]);
        if (pManager)
            pManager->NameReferences(*items.back());
    }
    Copy(nFormat, items, all);
}

template <class T>
static void PasteItems(UINT nFormat, TWOwnedList<T>& list, const TWTriggerManager* pManager)
{
    const size_t nFirst = list.size();
    Paste(nFormat, list);
    for (size_t i = nFirst; pManager && i < list.size(); ++i)
        pManager->FindReferences(*list[i]);
}

void TriggerClipboard::CopyConditions(const CTwTriggerBase* pTrigger, const std::vector<int>& positions)
{
    CopyItems(m_nConditionFormat, pTrigger->m_Conditions, positions, m_pManager);
}

void TriggerClipboard::CopyActions(const CTwTriggerBase* pTrigger, const std::vector<int>& positions)
{
    CopyItems(m_nActionFormat, pTrigger->m_Actions, positions, m_pManager);
}

void TriggerClipboard::CopyVariables(const std::vector<int>& positions)
{
    if (m_pManager)
        Copy(m_nVariableFormat, m_pManager->m_Variables, positions);
}

void TriggerClipboard::PasteConditions(TWOwnedList<CTwTriggerCondition>& list) { PasteItems(m_nConditionFormat, list, m_pManager); }

void TriggerClipboard::PasteActions(TWOwnedList<CTwTriggerAction>& list) { PasteItems(m_nActionFormat, list, m_pManager); }

void TriggerClipboard::PasteVariables(TWOwnedList<CTwTriggerVariable>& list) { Paste(m_nVariableFormat, list); }
