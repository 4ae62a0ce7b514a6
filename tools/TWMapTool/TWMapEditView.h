#pragma once
#include "EditMode.h"

/// The 3D view of the map. The current edit mode decides what mouse and keys do in it.
class CTWMapEditView : public CView
{
public:
    MESSAGE_MAP;

    void OnInitialUpdate() override;
    bool PreTranslateMessage(MSG* pMsg) override;
    CTWMapToolDoc* GetDocument() const { return static_cast<CTWMapToolDoc*>(m_pDocument); }
    /// The mode's command: turns it on, or off when it is on.
    void ToggleMode(EDIT_MODE mode);
    EDIT_MODE GetMode() const { return m_Modes.back(); }
    /// The letters of the modes are for the map, also after a click beside it, where nobody types. false: it is none, or the map isn't
    /// shown.
    static bool TakeModeKey(const MSG& msg);
    /// The same for all letters and digits, Space, Escape and the backtick, in controls that have no use for them.
    static bool TakePaneKey(const MSG& msg);
    void PlaceProps(int nKind);   // at the mouse, in the mode for them
    void ShowModeState();         // cursor and status, after a change of brush or mode
    void ShowTip(UINT nText);     // 0: none

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnDestroy();
    void OnPaint();
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnSize(UINT nType, int cx, int cy);
    void OnTimer(intptr_t nID, int nPeriods);
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnLButtonUp(UINT nFlags, POINT point);
    void OnCameraButton(UINT nFlags, POINT point);
    void OnCameraButtonUp(UINT nFlags, POINT point);
    void OnMouseMove(UINT nFlags, POINT point);
    bool OnMouseWheel(UINT nFlags, int nDelta, POINT point);
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);

    void OnModeCommand(UINT nID);
    void OnUpdateMode(CCmdUI* pUI);
    void OnToggle(UINT nID);
    void OnUpdateToggle(CCmdUI* pUI);
    void OnTopCamera();
    void OnPreviousBrush();
    void OnNextBrush();
    void OnBrush(UINT nID);
    void OnPreviousLayer();
    void OnNextLayer();
    void OnSmoothAll();
    void OnViewMesh(UINT nID);
    void OnMiniMap();
    void OnMakeWaterMesh();
    void OnWaterHeight();
    void OnReviewTip();
    void OnUpdateReviewTip(CCmdUI* pUI);
    void OnUndo();
    void OnRedo();
    void OnUpdateUndo(CCmdUI* pUI);
    void OnUpdateRedo(CCmdUI* pUI);
    void OnClipboard(UINT nID);
    void OnUpdateCopy(CCmdUI* pUI);
    void OnUpdatePaste(CCmdUI* pUI);
    void OnEraseLine();

    void EndStroke();
    void EnterMode(EDIT_MODE mode);
    bool OnEscape();
    bool* GetToggle(UINT nID);   // the switch behind a view command
    POINT GetMouse() const;
    POINT GetPlaceToPaste() const;

    CTwEditMode& Handler() { return *m_Handlers[GetMode()]; }

    std::unique_ptr<CTwEditMode> m_Handlers[EDIT_MODES];
    std::vector<EDIT_MODE> m_Modes{MODE_NONE};   // the current one last; Escape goes back
    POINT m_LastPoint = {0, 0};
    bool m_bShowsAttributes = false;   // the mode does, and ends it
    bool m_bStarted = false;
    bool m_bStroke = false;   // the left button is down and paints
    CToolTip m_Tip;
};
