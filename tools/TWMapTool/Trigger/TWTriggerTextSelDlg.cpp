/*
 * Lets the user choose a text by its number from the text tables of one language. Prepare has to
 * run first: it sets the code page and fills m_Tables, with the default tables ahead of the map's
 * own. LoadTable then reads one table at a time into m_Entries, whose positions are also the rows
 * of the entry list. m_nChosen holds the chosen number while tables are changed, with -1 for none.
 */
#include "TWTriggerTextSelDlg.h"
#include "Parser.h"
#include "TWMapTool.h"
#include "TWTriggerManager.h"
#include "TwLanguage.h"
#include "resource.h"
#include "winfile.h"
#include "wintext.h"
#include <algorithm>

// Counts the map's own table, for which the search in Prepare leaves a place; so at most nine
// default tables are taken.
constexpr size_t MOST_TABLES = 10;

const MsgMap& TWTriggerTextSelDlg::Map()
{
    using Dialog = TWTriggerTextSelDlg;
    static const MsgMap map{CDialog::Map,
                            {Control<&Dialog::OnTableChange>(IDC_TEXT_TABLES, LBN_SELCHANGE),
                             Control<&Dialog::OnEntryChange>(IDC_TEXT_LIST, LBN_SELCHANGE),
                             Control<&Dialog::OnExit>(IDC_TEXT_LIST, LBN_DBLCLK), Control<&Dialog::OnExit>(IDC_TEXT_EXIT, BN_CLICKED)}};
    return map;
}

TWTriggerTextSelDlg::TWTriggerTextSelDlg(CWnd* pParent) : CDialog(IDD_TEXT_LIST, pParent), m_nCodePage(CP_KOREAN) {}

/// A map may name its table with the code of another language.
static CString GetTableName(const char* szMapTable, const CString& strLanguage)
{
    CString strName = szMapTable;
    const size_t nCode = strName.rfind('_');
    // Replaces the three characters behind the last underscore: with the code ENG, "Map_KOR.txt"
    // becomes "Map_ENG.txt". A name that ends right after them, such as "Map_KOR", stays as it is.
    if (nCode != CString::npos && strName.size() > nCode + 4)
        strName.replace(nCode + 1, 3, strLanguage);
    return strName;
}

bool TWTriggerTextSelDlg::Prepare(const char* szMapTable)
{
    int nLanguage = GetTriggerLanguage();
    if (nLanguage == -1) {
        AfxMessageBox("It can't support this language");
        nLanguage = TwLANGUAGE_KOR;
    }
    const CString strLanguage = CTwLanguage::GetCode(nLanguage);
    m_nCodePage = CTwLanguage::GetCodePage(nLanguage);

    const CString strFolder = CTWMapToolApp::Get().m_strStartFolder + "\\Data\\Text\\" + strLanguage + '\\';
    WIN32_FIND_DATAA found;
    const HANDLE hSearch = FindFirstFileA((strFolder + "*.*").c_str(), &found);
    if (hSearch == INVALID_HANDLE_VALUE) {
        AfxMessageBox("File or folder not found");
        return false;
    }
    do {
        // Only this copy is put in capitals, for a comparison that ignores case; the table keeps
        // the name it has in the folder.
        CString strUpper = found.cFileName;
        _strupr(strUpper.data());
        if (strUpper.find("DEFAULTTEXTTABLE") != CString::npos && m_Tables.size() + 1 < MOST_TABLES)
            m_Tables.emplace_back(found.cFileName, strFolder + found.cFileName);
    } while (FindNextFileA(hSearch, &found));
    FindClose(hSearch);
    // The default tables found so far stay in m_Tables even though the result is false.
    if (!szMapTable || !*szMapTable)
        return false;
    const CString strName = GetTableName(szMapTable, strLanguage);
    // Has to be added last, since OnInitDialog takes the last table for the map's own.
    m_Tables.emplace_back(strName, strFolder + strName);
    return true;
}

std::set<int> TWTriggerTextSelDlg::ReadNumbers()
{
    // A number found in several tables is kept once, and a table that can't be read adds none.
    // Afterwards m_Entries no longer holds what it did before.
    std::set<int> numbers;
    for (const auto& [name, path] : m_Tables)
        if (LoadTable(path))
            for (const Entry& entry : m_Entries)
                numbers.insert(entry.nID);
    return numbers;
}

bool TWTriggerTextSelDlg::OnInitDialog()
{
    m_TableList.SubclassDlgItem(IDC_TEXT_TABLES, this);
    m_EntryList.SubclassDlgItem(IDC_TEXT_LIST, this);
    for (const auto& [name, path] : m_Tables)
        m_TableList.AddString(name.c_str());
    // the table with the chosen text, else the map's own
    int nTable = int(m_Tables.size()) - 1;
    // LoadTable has to come first in the test, since FindChosen searches the entries it has just
    // read.
    for (int i = 0; i < int(m_Tables.size()) && m_nChosen != -1; ++i)
        if (LoadTable(m_Tables[size_t(i)].second) && FindChosen() != -1) {
            nTable = i;
            break;
        }
    m_TableList.SetCurSel(nTable);
    // SetCurSel sends no LBN_SELCHANGE, so the entries are loaded by hand.
    OnTableChange();
    return CDialog::OnInitDialog();
}

bool TWTriggerTextSelDlg::LoadTable(const CString& strPath)
{
    // Cleared at once, so that after a failure no entries of the previous table remain.
    m_Entries.clear();
    CParser parser;
    CTokenList list;
    parser.Initialize(true);
    parser.SetCodePage(m_nCodePage);
    if (!parser.ParseFile("", strPath.c_str(), list)) {
        AfxMessageBox(("Parsing error\n" + strPath).c_str());
        return false;
    }
    // Gathered apart from m_Entries, so that an error halfway leaves no partial table behind.
    std::vector<Entry> entries;
    // An entry is a number and a text, then perhaps a comma and a second string. From 12 "Hello",
    // "MSG_HELLO" the loop keeps 12 and Hello and skips the rest. The next entry starts with a
    // number, so a string at that place can't belong to it.
    for (auto token = list.begin(); token != list.end();) {
        const auto id = token++;
        if (!id->IsInteger() || token == list.end() || !token->IsString()) {
            // Names the line of the number if that is wrong or nothing follows it, otherwise the
            // line of the token that should have been a text.
            AfxMessageBox(
                ("TextTable Error Line " + std::to_string((token == list.end() || !id->IsInteger() ? id : token)->GetLine())).c_str());
            return false;
        }
        entries.push_back({id->GetInteger(), FromUtf8(ToUtf8(token->GetString(), m_nCodePage))});
        if (++token != list.end() && token->IsOperator(","))
            ++token;
        if (token != list.end() && token->IsString())   // its name in programs
            ++token;
    }
    m_Entries = std::move(entries);
    return true;
}

void TWTriggerTextSelDlg::ShowEntries()
{
    int nWidest = 0;
    CDC dc(&m_EntryList);
    m_EntryList.ResetContent();
    // The rows must keep the order of m_Entries, because a selected row is used as an index into
    // it.
    for (const Entry& entry : m_Entries) {
        const CString strRow = std::to_string(entry.nID) + "     " + entry.strText;
        m_EntryList.AddString(strRow.c_str());
        nWidest = std::max<int>(nWidest, dc.GetTextExtent(strRow.c_str()).cx);
    }
    // A list box does not work out this width itself; without it, long texts could not be scrolled
    // sideways.
    m_EntryList.SetHorizontalExtent(nWidest);
}

int TWTriggerTextSelDlg::FindChosen() const
{
    for (size_t i = 0; i < m_Entries.size(); ++i)
        if (m_Entries[i].nID == m_nChosen)
            return int(i);
    return -1;
}

void TWTriggerTextSelDlg::OnTableChange()
{
    const int nTable = m_TableList.GetCurSel();
    if (nTable < 0)
        return;
    // If this fails, m_Entries is empty, and the calls below clear the list and select nothing.
    LoadTable(m_Tables[size_t(nTable)].second);
    ShowEntries();
    SelectEntry(FindChosen());
}

void TWTriggerTextSelDlg::SelectEntry(int nRow)
{
    // With -1 this only removes the selection; the two fields keep what they show.
    m_EntryList.SetCurSel(nRow);
    if (nRow < 0)
        return;
    const Entry& entry = m_Entries[size_t(nRow)];
    SetDlgItemText(IDC_TEXT_TEXT, entry.strText.c_str());
    SetDlgItemText(IDC_TEXT_ID, std::to_string(entry.nID).c_str());
}

void TWTriggerTextSelDlg::OnEntryChange()
{
    const int nRow = m_EntryList.GetCurSel();
    if (nRow < 0)
        return;
    m_nChosen = m_Entries[size_t(nRow)].nID;
    SelectEntry(nRow);
}

/// A number that was typed counts without Return, too.
void TWTriggerTextSelDlg::OnExit()
{
    // The number need not occur in a table. If the field holds no whole number, the last choice
    // stands.
    if (const CString strNumber = GetDlgItemText(IDC_TEXT_ID); IsWholeNumber(strNumber.c_str()))
        m_nChosen = atoi(strNumber.c_str());
    EndDialog(IDOK);
}

/// What is typed into the fields changes the list, not the file.
void TWTriggerTextSelDlg::OnOK()
{
    const int nRow = m_EntryList.GetCurSel();
    if (nRow < 0)
        return;
    Entry& entry = m_Entries[size_t(nRow)];
    // The field with the focus decides what is taken over; the dialog stays open.
    const int nFocus = ::GetDlgCtrlID(::GetFocus());
    if (nFocus == IDC_TEXT_TEXT)
        entry.strText = GetDlgItemText(IDC_TEXT_TEXT);
    else if (nFocus == IDC_TEXT_ID)
        m_nChosen = entry.nID = atoi(GetDlgItemText(IDC_TEXT_ID).c_str());
    // Filling the list again drops its selection, so the row is selected afterwards.
    ShowEntries();
    SelectEntry(nRow);
}
