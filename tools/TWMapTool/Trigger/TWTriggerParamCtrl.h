#pragma once
#include "TWTriggerDefaultData.h"
#include "toolkit.h"

/// A text field that leaves Return, Tab and Escape to the editor.
class CTWTriggerEdit : public CEdit
{
public:
    MESSAGE_MAP;

private:
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);
    void OnChar(UINT nCharacter, UINT nRepeat, UINT nFlags);
    void OnLButtonDblClk(UINT nFlags, POINT point);
};

/// A choice list that does the same. Its rows begin with their numbers, and a typed number chooses its row.
class CTWTriggerComboBox : public CComboBox
{
public:
    MESSAGE_MAP;

private:
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);
    void OnChar(UINT nCharacter, UINT nRepeat, UINT nFlags);
    bool OnMouseWheel(UINT nFlags, int nDelta, POINT point);
    void OnSelChange();

    CString m_strNumber;   // typed so far
    DWORD m_nTyped = 0;    // when its last digit came
};

/// The numbered kinds of items, and a field that narrows them to those with a text, or from a number on.
class CTWTriggerSeachEdit : public CTWTriggerEdit
{
public:
    MESSAGE_MAP;

    bool Create(CWnd* pParent, UINT nID, UINT nComboID);
    void Place(const RECT& rect);   // field and list
    void SetEntries(std::vector<CString> entries);
    void Select(int nEntry);
    int GetEntry() const;   // -1: none is left
    void FocusCombo() { m_Combo.SetFocus(); }

    /// Positions of what remains.
    static std::vector<int> Filter(const std::vector<CString>& entries, const CString& strSearch);

private:
    void OnChange();

    std::vector<CString> m_Entries;
    CTWTriggerComboBox m_Combo;
};

/// One parameter: its name, and a field or a list for its value.
class CTWTriggerParamCtrl
{
public:
    /// szKey: the name under which TWTriggerComboData has the parameter's choices. bCombo: a list shows them.
    CTWTriggerParamCtrl(const char* szCaption, const char* szKey, bool bCombo, CWnd* pParent, UINT nLabelID, UINT nID);
    void Place(const RECT& rect);

    /// Makes the field read-only: a dialog, which a double-click opens, gives the value.
    void SetPicked();
    bool IsPicked() const { return m_bPicked; }

    void Load(const TWTriggerDefaultData& value);
    void Store(TWTriggerDefaultData& value) const;
    void SetFocus();
    bool IsTypedInto() const;
    const CString& GetKey() const { return m_strKey; }

private:
    void FillChoices();

    CString m_strKey;
    bool m_bPicked = false;
    CStatic m_Label;
    CTWTriggerEdit m_Edit;
    CTWTriggerComboBox m_Combo;   // one of the two has a window
    std::vector<CString> m_Choices;
};
