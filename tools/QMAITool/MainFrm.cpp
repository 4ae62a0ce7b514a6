/*
 * Builds the frame with its bars and docked panes, and guards unsaved scripts when the program or
 * the session ends. Panes talk to each other through SendToPane with the pane IDs of the table
 * below. Closing asks first and only then destroys the window; OnDestroy detaches the panes from
 * the data before deleting it.
 */
#include "MainFrm.h"
#include "AIPaneView.h"
#include "AIToolData.h"
#include "CharListPaneView.h"
#include "DescPaneView.h"
#include "FunctionListPaneView.h"
#include "PropertyPaneView.h"
#include "resource.h"
#include <algorithm>

static const std::vector<PaneRow>& GetPaneRows()
{
    static const std::vector<PaneRow> rows = {
        {ID_PANE_AI_SETTING, "AI Setting", ClassOf<CAIPaneView>, DOCK_TOP, {250, 1000}},
        {ID_PANE_PROPERTY, "Property", ClassOf<CPropertyPaneView>, DOCK_BOTTOM, {250, 800}},
        {ID_PANE_CHAR_LIST, "Char List", ClassOf<CCharListPaneView>, DOCK_LEFT, {250, 250}},
        {ID_PANE_FUNCTION_LIST, "Function List", ClassOf<CFunctionListPaneView>, DOCK_RIGHT, {250, 250}},
        {ID_PANE_DESCRIPTION, "Description", ClassOf<CDescPaneView>, DOCK_BOTTOM, {250, 200}, 3},
    };
    return rows;
}

const MsgMap& CMainFrame::Map()
{
    static const MsgMap map{CToolMainFrame::Map,
                            {Wm<WM_CREATE, &CMainFrame::OnCreate>(), Wm<WM_CLOSE, &CMainFrame::OnClose>(),
                             Wm<WM_DESTROY, &CMainFrame::OnDestroy>(), Message<&CMainFrame::OnQueryEndSession>(WM_QUERYENDSESSION)}};
    return map;
}

int CMainFrame::OnCreate(CREATESTRUCT* pCreate)
{
    // Bars and panes need the frame's window, so the base class comes first. Returning -1 makes
    // the creation of the window fail.
    if (CToolMainFrame::OnCreate(pCreate) == -1 ||
        !AddBars({ID_SEPARATOR, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_INDICATOR_SCRL}, {{IDR_MAINFRAME, "Standard"}}) ||
        !m_PaneHost.Create(this, GetPaneRows()))
        return -1;
    SetIcon(IDR_ICON);
    // Needs the panes to exist.
    RestorePlaces();
    return 0;
}

static bool HasChanges()
{
    const auto& units = CAIToolData::GetInstance()->m_Units;
    return std::any_of(units.begin(), units.end(), [](const auto& pUnit) { return pUnit->IsModified(); });
}

/// false: the user wants to go on, or some could not be saved.
static bool SaveChanges()
{
    if (!HasChanges())
        return true;
    const int nAnswer = AfxMessageBox("Save the changed AI scripts?", MB_YESNOCANCEL | MB_ICONQUESTION);
    if (nAnswer == IDYES)
        CAIToolData::GetInstance()->SaveModified();
    // Cancel gives false. After Yes the units are checked again, so a script that could not be
    // saved keeps the window open.
    return nAnswer == IDNO || (nAnswer == IDYES && !HasChanges());
}

// True lets the session end, false objects to it.
LRESULT CMainFrame::OnQueryEndSession(WPARAM, LPARAM) { return SaveChanges(); }

void CMainFrame::OnClose()
{
    if (SaveChanges())
        CToolMainFrame::OnClose();
}

void CMainFrame::OnDestroy()
{
    // The property grid finishes an open edit on this message and writes it into the function
    // shown, so the data must still exist here.
    SendToPane(ID_PANE_PROPERTY, UM_SHOW_PARAMETERS);   // the panes let go of the data
    SendToPane(ID_PANE_DESCRIPTION, UM_SHOW_DESCRIPTION);
    CAIToolData::DestroyInstance();
    CToolMainFrame::OnDestroy();
}
