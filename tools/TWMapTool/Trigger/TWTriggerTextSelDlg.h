#pragma once
#include "toolkit.h"
#include <set>

/// Chooses a text of the game by what it says.
class TWTriggerTextSelDlg : public CDialog
{
public:
    MESSAGE_MAP;
    explicit TWTriggerTextSelDlg(CWnd* pParent = nullptr);
    /// Finds the language's tables and the map's own. false: there are none, or the map names none.
    bool Prepare(const char* szMapTable);
    std::set<int> ReadNumbers();   // of all texts in them
    void SetChosenId(int nID) { m_nChosen = nID; }
    int GetChosenId() const { return m_nChosen; }   // -1: none

    bool OnInitDialog() override;
    void OnOK() override;   // Return

private:
    struct Entry
    {
        int nID;
        CString strText;
    };

    bool LoadTable(const CString& strPath);   // false: the user was told why; then the list is empty
    void ShowEntries();
    int FindChosen() const;   // row; -1: not in this table
    void SelectEntry(int nRow);
    void OnTableChange();
    void OnEntryChange();
    void OnExit();

    std::vector<std::pair<CString, CString>> m_Tables;   // name and path
    std::vector<Entry> m_Entries;
    int m_nCodePage;
    int m_nChosen = -1;
    CListBox m_TableList, m_EntryList;
};
