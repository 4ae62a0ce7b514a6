#include "TWMCmdDlg.h"
#include "TWMapToolDoc.h"
#include "resource.h"
#include "wintext.h"
#include <algorithm>

namespace {

struct ConsoleCommand
{
    const char *szRegistry, *szName;
    CString (*pfnExecute)(CTWMapToolDoc& doc);
};

template <class List>
CString Count(const char* szWhat, const List& list)
{
    return CString(szWhat) + " Count : " + std::to_string(list.size()) + "\r\n";
}

CString ClearBillboards(CTWMapToolDoc& doc)
{
    doc.m_Props.ClearBillboards();
    doc.SetModifiedFlag();
    doc.InvalidateEditView();
    return "Billboard clear all\r\n";
}

constexpr ConsoleCommand COMMANDS[] = {
    {"get", "areacnt", [](CTWMapToolDoc& doc) { return Count("Area", doc.m_Areas.GetItems()); }},
    {"get", "billboardcnt", [](CTWMapToolDoc& doc) { return Count("Billboard", doc.m_Props.GetBillboards()); }},
    {"get", "propcnt", [](CTWMapToolDoc& doc) { return Count("Prop", doc.m_Props.GetProps()); }},
    {"get", "troopcnt", [](CTWMapToolDoc& doc) { return Count("Troop", doc.m_Troops.GetItems()); }},
    {"cmd", "billboardclearall", ClearBillboards},
};

}

void CTWMCmdDlg::Open(CWnd* pParent)
{
    if (!m_hWnd)
        Create(IDD_COMMAND, pParent);
    ShowWindow(SW_SHOW);
}

CString CTWMCmdDlg::Run(CString strCommand)
{
    strCommand.resize(std::min(strCommand.find(' '), strCommand.size()));
    _strlwr(strCommand.data());
    CString strHelp;
    for (const ConsoleCommand& command : COMMANDS) {
        if (strCommand == command.szName)
            return command.pfnExecute(*CTWMapToolDoc::Get());
        strHelp += CString(command.szRegistry) + ' ' + command.szName + "\r\n";
    }
    return strCommand == "help" ? strHelp : "Invalid command\r\n";
}

void CTWMCmdDlg::OnOK()
{
    const CString strCommand = GetDlgItemText(IDC_COMMAND);
    if (strCommand.empty())
        return;
    SetDlgItemText(IDC_OUTPUT, ("CMD> " + strCommand + "\r\n" + Run(strCommand)).c_str());
    SetDlgItemText(IDC_COMMAND, "");
}
