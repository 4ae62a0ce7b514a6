#pragma once
#include "TWTriggerManager.h"
#include "toolkit.h"

/// Chooses an area, troop, path or prop of the map by name, or on a small plan of the map.
class ParamListDlg : public CDialog
{
public:
    MESSAGE_MAP;
    /// The key of the parameter that takes the name, and the name that it has.
    ParamListDlg(const CString& strKey, const char* szName, CWnd* pParent = nullptr);
    const CString& GetChosenName() const { return m_strName; }   // empty: none

    bool OnInitDialog() override;
    void OnOK() override;

private:
    struct Place
    {
        CString strName;
        std::vector<std::pair<float, float>> Points;   // shares of the map; two corners of a rectangle
    };

    /// The map with its places.
    class Plan : public CStatic
    {
    public:
        MESSAGE_MAP;
        explicit Plan(ParamListDlg& dialog) : m_Dialog(dialog) {}

    private:
        void OnPaint();
        void OnLButtonDown(UINT, POINT point) { m_Dialog.SelectAt(point); }

        ParamListDlg& m_Dialog;
    };

    void CollectPlaces();
    void Redraw() { m_Plan.Invalidate(); }
    void DrawPlan(CDC& dc) const;
    void DrawRect(CDC& dc, const Place& place, SIZE plan, bool bSelected) const;
    void DrawPath(CDC& dc, const Place& place, SIZE plan, bool bSelected) const;
    RECT GetRect(const Place& place, SIZE plan) const;
    SIZE GetPlanSize() const;
    void SelectAt(POINT point);   // of the plan
    void OnVScroll(UINT nCode, int nPosition, CWnd* pBar);

    TRIGGER_REFERENCE m_nKind;
    std::vector<Place> m_Places;
    CListBox m_List;
    Plan m_Plan{*this};
    CScrollBar m_ZoomBar;
    float m_fZoom = 1;
    CString m_strName;
};
