#pragma once
#include "toolkit.h"

/// The movie's events by name.
class CTWRTMEffectList : public CListCtrl
{
public:
    MESSAGE_MAP;

    bool Create(CWnd* pParent, UINT nID);
    void Fill();                                 // from the movie
    void SelectEffect(const CString& strName);   // empty: none; tells nobody
    void SetEffectImage(const CString& strName, int nType);
    void SetEffectName(const CString& strName, const char* szNew) { SetItemText(FindEffect(strName), 0, szNew); }

private:
    LRESULT WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam) override;
    int FindEffect(const CString& strName) const;   // -1: none; names may differ in the case of letters alone
    void ShowMarked();
    void OnClick(NMHDR* pHeader, LRESULT* pResult);
    void OnRClick(NMHDR* pHeader, LRESULT* pResult);
    void OnListKey(NMHDR* pHeader, LRESULT* pResult);
    void OnSize(UINT nType, int cx, int cy);
    void OnInsert();
    void OnRemove();

    bool m_bChoosing = false;   // its own marks stay as they are
};
