#include "msgmap.h"

const MsgRow* MsgMap::Find(MsgRow::Kind kind, UINT nID, int nCode) const
{
    for (const MsgRow& row : m_Rows) {
        const bool bFits = row.nFirst == 0 || (row.nFirst <= nID && nID <= row.nLast);
        if (row.nKind == kind && row.nCode == nCode && bFits)
            return &row;
    }
    return m_pfnBase ? m_pfnBase().Find(kind, nID, nCode) : nullptr;
}

const MsgMap& CCmdTarget::Map()
{
    static const MsgMap map{nullptr, {}};
    return map;
}

bool CCmdTarget::OnCmdMsg(UINT nID, int nCode, void* pExtra)
{
    const MsgMap& map = GetMessageMap();
    const auto call = [&](const MsgRow* pRow, WPARAM wParam, LPARAM lParam) {
        if (pRow)
            pRow->pfnCall(this, wParam, lParam);
        return pRow != nullptr;
    };
    switch (nCode) {
    case CN_IS_HANDLED:
        return map.Find(MsgRow::COMMAND, nID) || map.Find(MsgRow::CONTROL, nID);
    case CN_UPDATE_COMMAND_UI:
        return call(map.Find(MsgRow::UPDATE, nID), nID, reinterpret_cast<LPARAM>(pExtra));
    case CN_NOTIFY: {
        const auto* pNotify = static_cast<const NotifyCall*>(pExtra);
        return call(map.Find(MsgRow::NOTIFY, nID, pNotify->pHeader->code), reinterpret_cast<WPARAM>(pNotify->pHeader),
                    reinterpret_cast<LPARAM>(pNotify->pResult));
    }
    default:
        return (nCode == CN_COMMAND && call(map.Find(MsgRow::COMMAND, nID), nID, 0)) || call(map.Find(MsgRow::CONTROL, nID, nCode), nID, 0);
    }
}
