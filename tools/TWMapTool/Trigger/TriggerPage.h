#pragma once
#include "TWTriggerListCtrl.h"
#include "TWTriggerParamCtrl.h"
#include "TriggerItems.h"

class CTWMapToolDoc;
class CTriggerContentView;

/// One of the pages of the trigger content view. It writes what is edited into the document at once.
class CTriggerPage : public CWnd
{
public:
    MESSAGE_MAP;

    explicit CTriggerPage(CTriggerContentView& view) : m_View(view) {}
    bool Create();
    virtual SIZE GetLeastSize() const { return {370, 400}; }
    virtual void Fill() = 0;             // when it is shown
    virtual void Refresh() { Fill(); }   // something that it shows may have changed elsewhere
    virtual void SetFirstFocus() {}

protected:
    virtual void Layout(int nWidth, int nHeight) = 0;
    CTWMapToolDoc& Doc() const;
    TWTriggerManager& Manager() const;
    /// Lets the user drag the list's selected rows to a place on the screen. false: given up.
    bool DragRows(const CTWTriggerListCtrl& list, POINT* pDrop);

    CTriggerContentView& m_View;

private:
    bool OnEraseBkgnd(CDC* pDC);
    CBrush* OnCtlColor(CDC* pDC, CWnd* pControl, UINT nKind);
    void OnSize(UINT nType, int cx, int cy);
};

/// The conditions and actions of a trigger; without one everything is disabled.
class CTriggerListPage : public CTriggerPage
{
public:
    MESSAGE_MAP;
    using CTriggerPage::CTriggerPage;
    void Fill() override;
    void SelectRow(TRIGGER_ITEM kind, int nRow);

protected:
    void Layout(int nWidth, int nHeight) override;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    LRESULT OnNameKey(WPARAM nKey, LPARAM);
    void OnNameChange();
    void OnNameLeft();
    LRESULT OnListOpen(WPARAM, LPARAM nID);
    LRESULT OnListKey(WPARAM nKey, LPARAM nID);
    LRESULT OnOrEnable(WPARAM bPair, LPARAM nID);
    void OnBeginDrag(NMHDR* pHeader, LRESULT*);
    void OnOr();
    void OnToggle();
    void OnToggleAll();
    void Copy(TRIGGER_ITEM kind);   // what is selected
    void OnCopy() { Copy(TRIGGER_ITEM(GetFocusedList())); }
    void OnCut();
    void OnPaste();
    void OnUpdateClipboard(CCmdUI* pUI);
    void RemoveSelected(TRIGGER_ITEM kind);
    int GetFocusedList() const;   // TRIGGER_ITEM; -1: none
    CTwTrigger* GetTrigger() const;
    void Changed();

    CStatic m_NameLabel;
    CTWTriggerEdit m_Name;
    CButton m_Or, m_Toggle, m_ToggleAll;
    CTWTriggerListCtrl m_Lists[2];   // by TRIGGER_ITEM
};

/// The variables of the mission.
class CTriggerVariableListPage : public CTriggerPage
{
public:
    MESSAGE_MAP;
    using CTriggerPage::CTriggerPage;
    void Fill() override;
    void SetFirstFocus() override { m_List.SetFocus(); }
    void SelectRow(int nRow) { m_List.SelectRow(nRow); }

protected:
    void Layout(int nWidth, int nHeight) override;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    LRESULT OnListOpen(WPARAM, LPARAM);
    LRESULT OnListKey(WPARAM nKey, LPARAM);
    void OnBeginDrag(NMHDR*, LRESULT*);

    CTWTriggerListCtrl m_List;
};

/// A row for each parameter of something.
class CTriggerParamPage : public CTriggerPage
{
public:
    MESSAGE_MAP;
    using CTriggerPage::CTriggerPage;
    void Refresh() override;
    bool OnCommand(WPARAM wParam, LPARAM lParam) override;

protected:
    virtual std::vector<TWTriggerDefaultData>& GetParams() const = 0;
    virtual void OnParamChanged(int nRow) = 0;
    virtual void PickParam(int) {}
    virtual void Leave() = 0;
    virtual void Cancel() { Leave(); }
    virtual void OnTab(int nRow, UINT) { FocusRow(nRow + 1); }   // in a row, or in another control (-1)

    void CreateRows(UINT nFirstLabelID, UINT nFirstID);
    void LoadRow(int nRow);
    int LayoutRows(int nTop, int nWidth);   // their bottom
    void FocusRow(int nRow);                // the first, when there is no such row
    int OnCreate(CREATESTRUCT* pCreate);

    std::vector<std::unique_ptr<CTWTriggerParamCtrl>> m_Rows;
    CButton m_Complete;

    LRESULT OnComboSelect(WPARAM, LPARAM nID);

private:
    LRESULT OnKey(WPARAM nKey, LPARAM nID);
    LRESULT OnPick(WPARAM, LPARAM nID);
    void OnComplete() { Leave(); }
    void StoreRow(int nRow);
    int FindRow(LPARAM nID) const;   // -1: not a row

    UINT m_nFirstID = 0;
    bool m_bLoading = false;
};

/// One condition or action: its kind, its parameters and the sentence that they make.
class CTriggerItemPage : public CTriggerParamPage
{
public:
    MESSAGE_MAP;
    CTriggerItemPage(CTriggerContentView& view, TRIGGER_ITEM kind, int nItem, bool bNew)
        : CTriggerParamPage(view), m_nKind(kind), m_nItem(nItem), m_bNew(bNew)
    {}
    SIZE GetLeastSize() const override { return {370, 500}; }
    void Fill() override;
    void Refresh() override;
    void SetFirstFocus() override { m_Kinds.FocusCombo(); }

protected:
    void Layout(int nWidth, int nHeight) override;
    std::vector<TWTriggerDefaultData>& GetParams() const override { return GetItem().m_Params; }
    void OnParamChanged(int nRow) override;
    void PickParam(int nRow) override;
    void Leave() override;
    void Cancel() override;
    void OnTab(int nRow, UINT nID) override;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    LRESULT OnSearch(WPARAM, LPARAM);
    LRESULT OnComboSelect(WPARAM wParam, LPARAM nID);
    void ShowSentence();
    CTwTriggerItem& GetItem() const;
    int FindKind() const;   // of the item, in the list of kinds; -1: not there

    TRIGGER_ITEM m_nKind;
    int m_nItem;
    bool m_bNew;
    bool m_bChanged = false;
    CTWTriggerSeachEdit m_Kinds;
    CStatic m_Name, m_SentenceLabel;
    CEdit m_Sentence;
};

class CTriggerVariablePage : public CTriggerParamPage
{
public:
    CTriggerVariablePage(CTriggerContentView& view, int nVariable, bool bNew)
        : CTriggerParamPage(view), m_nVariable(nVariable), m_bNew(bNew), m_Before(GetParams())
    {}
    void Fill() override;
    void SetFirstFocus() override { FocusRow(0); }

protected:
    void Layout(int nWidth, int nHeight) override;
    std::vector<TWTriggerDefaultData>& GetParams() const override;
    void OnParamChanged(int nRow) override;
    void Leave() override;
    void Cancel() override;

private:
    int m_nVariable;
    bool m_bNew;
    bool m_bChanged = false;
    std::vector<TWTriggerDefaultData> m_Before;   // for Escape
    CStatic m_Title;
};
