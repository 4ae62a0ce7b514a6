#pragma once
#include "TWSkinList.h"
#include "toolkit.h"

/// The areas, troops or paths of the map by name. A click selects one on the map, too.
class CTWRecordListCtrl : public CListCtrl
{
public:
    MESSAGE_MAP;
    bool Create(CWnd* pParent, UINT nID);
    bool PreTranslateMessage(MSG* pMsg) override;
    virtual void Refresh() = 0;   // from the document

protected:
    void Show(const std::vector<CString>& rows, int nSelected);   // -1: none
    virtual void SelectRecord(int nRow) = 0;
    virtual void DeleteRecord() = 0;   // the selected one, when the user agrees

private:
    void OnSize(UINT nType, int cx, int cy);
    void OnItemChanged(NMHDR* pHeader, LRESULT* pResult);
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);

    bool m_bFilling = false;
};

class CTWAreaListCtrl : public CTWRecordListCtrl
{
public:
    void Refresh() override;

private:
    void SelectRecord(int nRow) override;
    void DeleteRecord() override;
};

class CTWTroopListCtrl : public CTWRecordListCtrl
{
public:
    void Refresh() override;

private:
    void SelectRecord(int nRow) override;
    void DeleteRecord() override;
};

class CTWPathListCtrl : public CTWRecordListCtrl
{
public:
    void Refresh() override;

private:
    void SelectRecord(int nRow) override;
    void DeleteRecord() override;
};

/// The kinds of props in their groups. A click takes one to place.
class CTWPropManTreeCtrl : public CTreeCtrl
{
public:
    MESSAGE_MAP;
    bool Create(CWnd* pParent, UINT nID);
    bool PreTranslateMessage(MSG* pMsg) override;
    void Refresh();   // when the list of kinds has changed
    void ExpandFirstRoot() { Expand(GetRootItem(), TVE_EXPAND); }
    void ClearSelection() { SelectItemSilent(nullptr); }

private:
    void OnSelChanged(NMHDR* pHeader, LRESULT* pResult);

    std::vector<TWSkinListLine> m_Shown;
};
