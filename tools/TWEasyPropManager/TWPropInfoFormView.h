#pragma once
#include "PropSkinInfo.h"
#include "toolkit.h"

class CMapNumbers;

/// The values of the skin that is selected in the prop tree. They are stored by a button.
class CTWPropInfoFormView : public CFormView
{
public:
    MESSAGE_MAP;
    CTWPropInfoFormView();

    void OnInitialUpdate() override;
    /// -1: none
    void ShowSkin(int nSkin, const CString& strGroup);
    void Refresh();
    bool OnCommand(WPARAM wParam, LPARAM lParam) override;
    /// Asks about values that were typed and not applied, before the form shows others or the list is saved.
    /// false: they were to be applied, but one is refused and waits in its field.
    bool OfferChanges();

private:
    void DoDataExchange(CDataExchange* pDX) override;
    void OnApply();
    void OnFreeIndex();
    void TakeFreeIndex(CMapNumbers& maps);
    void OnLinkIndex();
    void OnFindBroken();
    void OnExport();

    PropSkinInfo* GetSkin() const;
    /// Reads the fields; false after the user was told what is wrong with one.
    bool ReadFields();
    void Store(PropSkinInfo& skin);
    void ShowFields();

    int m_nSkin = -1;
    CString m_strSkin, m_strGroup;
    PropSkinInfo m_Fields;
    int m_nAttrType = -1;   // row of the list, whose last one is "Empty"
    int m_nFrom = 0, m_nTo = 0;
    bool m_bShowing = false;   // the program fills the fields
    bool m_bChanged = false;   // the user did
};
