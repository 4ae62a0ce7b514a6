#pragma once
#include "resource.h"
#include "toolkit.h"

class CTwMergeList;

/// What a merge dialog joins, and what it says.
struct MergeKind
{
    UINT nTemplate;
    const char* szExtension;
    const char* szFilter;   // to open
    const char* szSaveFilter;
    const char* szScratchFile;   // in the work folder
    const char* szFailure;
    int (*pfnMerge)(const char** szFiles, int nCount, const char* szOut);   // 1: done
};

/// Edits an ordered list of files, joins them into one and opens that. The list outlives the dialog; "Save As" also writes it
/// beside the result as a text that can be read again.
class CTwMergeDlg : public CDialog
{
public:
    MESSAGE_MAP;

    bool OnInitDialog() override;
    void DoDataExchange(CDataExchange* pDX) override;
    void OnOK() override;   // Save As

    static CString FormatList(const CTwMergeList& list);
    /// Adds the entries of a list text.
    static void ParseList(const CString& strText, CTwMergeList& list);

protected:
    CTwMergeDlg(const MergeKind& kind, CTwMergeList& list, CWnd* pParent);

    void OnAdd();
    void OnClear();
    void OnMerge();

private:
    bool WriteList(const CString& strPath) const;
    bool Merge(const CString& strTarget, bool bScratch);
    void ShowLastName(const char* szPath);
    void RefillList();
    void Select(int nRow);
    int GetSelected() const { return m_List.GetNextItem(-1, LVNI_SELECTED); }
    void OnDelete();
    void OnReadList();
    void OnMove(NMHDR* pHeader, LRESULT* pResult);

    const MergeKind& m_Kind;
    CTwMergeList& m_Files;
    CListCtrl m_List;
};
