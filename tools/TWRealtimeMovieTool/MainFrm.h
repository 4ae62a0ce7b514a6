/*
 * Declares the main frame, which owns the tree, effect, property and object panes as members, so
 * they live as long as the frame. Other code reaches them through Get and RefreshPanes.
 */
#pragma once
#include "PaneFrameWnd.h"
#include "PanelWnd.h"
#include "TWRTMEffectList.h"
#include "TWRTMPropertyWnd.h"
#include "TWRTMWorkTree.h"
#include "ToolMainFrame.h"
#include "WorkDummyView.h"

/// The main window with the panes around the 3D view.
class CMainFrame : public CToolMainFrame
{
public:
    MESSAGE_MAP;
    static CMainFrame* Get();   // null before and after

    bool PreCreateWindow(CREATESTRUCT& create) override;

    enum StatusPane
    {
        // Starts at 1 because position 0 of the status bar is the separator.
        STATUS_CAMERA = 1,
        STATUS_TIME
    };
    void SetStatusText(StatusPane pane, const char* szText) { m_StatusBar.SetPaneText(pane, szText); }
    // The work view belongs to the pane host and is looked up on each call. Check the result for
    // null, as RefreshPanes does.
    CWorkDummyView* GetWork() const { return static_cast<CWorkDummyView*>(m_PaneHost.GetPaneView(m_nWorkPane)); }
    /// All panes show the document anew.
    void RefreshPanes();

    CTWRTMWorkTree m_Tree;
    CTWRTMEffectList m_Effects;
    CPaneFrameWnd<CTWRTMPropertyWnd> m_Property;
    CPaneFrameWnd<CPanelWnd> m_Objects;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnClose();
    bool CreatePanes();
    void OnUpdateIndicator(CCmdUI* pUI) { pUI->Enable(); }

    static const UINT m_nWorkPane;
};
