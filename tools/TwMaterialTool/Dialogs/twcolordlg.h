#pragma once
#include "resource.h"
#include "toolkit.h"

/// Edits a colour of the property grid by sliders and numbers, from 0 to 255 or from 0 to 1. The view shows every change.
class CTWColorDlg : public CDialog
{
public:
    MESSAGE_MAP;

    /// Takes over a colour of the grid; Cancel gives it back.
    void SetColorText(const char* szText);
    void SetItem(CXTPPropertyGridItem* pItem) { m_pItem = pItem; }
    const CXTPPropertyGridItem* GetItem() const { return m_pItem; }
    /// Creates and shows the window; the object lives as long as it.
    void ShowModeless(const char* szCaption);
    CString GetColorText() const;

    bool OnInitDialog() override;
    void OnOK() override;
    void OnCancel() override;
    void DoDataExchange(CDataExchange* pDX) override;
    bool PreTranslateMessage(MSG* pMsg) override;
    void PostNcDestroy() override { delete this; }

private:
    static constexpr int CHANNELS = 3;

    int GetChannel(int n) const;
    void SetChannel(int n, int nValue);
    void UpdateColor();
    void SetItemText(const CString& strText);
    void OnDestroy();
    void OnMove(int x, int y);
    void OnHScroll(UINT nCode, int nPosition, CWnd* pBar);
    CBrush* OnCtlColor(CDC* pDC, CWnd* pControl, UINT nKind);
    void OnEditChange();
    void OnFloat();

    CXTPPropertyGridItem* m_pItem = nullptr;
    CString m_strInitial;
    CString m_strChannels[CHANNELS];   // as they stand in the fields
    bool m_bFloat = false;
    CBrush m_Swatch;
};
