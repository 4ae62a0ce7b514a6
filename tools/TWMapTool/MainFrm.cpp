/*
 * Connects what the user picks in the bars, panes and task list with the document's painter and
 * the map view. Messages and commands come in through Map(). A picked layer, brush or strength is
 * written to the painter first, and the panes are then set to match, so the document stays the one
 * holder of that state. The functions by edit mode bring up a pair of panes and scroll their
 * property grids. OnCreate builds bars before panes, and the layer and brush functions need an
 * existing document.
 */
#include "MainFrm.h"
#include "MapDialogs.h"
#include "TWMapEditView.h"
#include "TWMapToolView.h"
#include "panemessages.h"
#include "resource.h"
#include <algorithm>

// MakeRoom walks this list too, so a pane that is not in it would stay open beside the triggers.
constexpr UINT PANES[] = {ID_PANE_WORKSPACE, ID_PANE_PROPERTIES, ID_PANE_PROPS, ID_PANE_AREAS,   // in the order of their pictures
                          ID_PANE_EXTENDED,  ID_PANE_TROOPS,     ID_PANE_PATHS};

const MsgMap& CMainFrame::Map()
{
    using Frame = CMainFrame;
    // Built on the first call and chained to the base class's map. Two command IDs lead to
    // OnHeightLoad.
    static const MsgMap map{CToolMainFrame::Map,
                            {Wm<WM_CREATE, &Frame::OnCreate>(), Wm<WM_CLOSE, &Frame::OnClose>(),
                             Message<&Frame::OnTaskPanelNotify>(XTPWM_TASKPANEL_NOTIFY),
                             Message<&Frame::OnBrushStrength>(UWM_BRUSH_STRENGTH), Message<&Frame::OnSetBrushSlider>(UWM_SET_BRUSH_SLIDER),
                             Message<&Frame::OnLayerPicked>(UWM_LAYER_PICKED), Message<&Frame::OnBrushPicked>(UWM_BRUSH_PICKED),
                             Command<&Frame::OnHeightLoad>(ID_HEIGHT_LOAD), Command<&Frame::OnHeightLoad>(ID_HEIGHT_LOAD_BAR),
                             Command<&Frame::OnPropList>(ID_PROP_LIST), Command<&Frame::OnShowCommands>(ID_SHOW_COMMANDS),
                             Command<&Frame::OnStrengthUp>(ID_STRENGTH_UP), Command<&Frame::OnStrengthDown>(ID_STRENGTH_DOWN),
                             UpdateRange<&Frame::OnUpdateIndicator>(ID_INDICATOR_POSITION, ID_INDICATOR_LINE)}};
    return map;
}

// The cast is not checked at run time, so it relies on the application's main window being of this
// class.
CMainFrame* CMainFrame::Get() { return static_cast<CMainFrame*>(AfxGetMainWnd()); }

bool CMainFrame::PreCreateWindow(CREATESTRUCT& create)
{
    create.cx = ::GetSystemMetrics(SM_CXFULLSCREEN);
    create.cy = ::GetSystemMetrics(SM_CYFULLSCREEN);
    // Keeps the frame from painting over its child windows.
    create.style |= WS_CLIPCHILDREN | WS_CLIPSIBLINGS;
    return CToolMainFrame::PreCreateWindow(create);
}

int CMainFrame::OnCreate(CREATESTRUCT* pCreate)
{
    constexpr int nLineWidth = 200, nPositionWidth = 300;
    // The order matters: the base creates the window that the bars and panes belong to. The first
    // failure returns -1, which makes Windows give up creating the frame.
    if (CToolMainFrame::OnCreate(pCreate) == -1 ||
        !AddBars({ID_SEPARATOR, ID_INDICATOR_LINE, ID_INDICATOR_POSITION, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_INDICATOR_SCRL},
                 {{IDR_MAINFRAME, "Standard"}, {IDR_TOOLBAR_2, "Standard 2"}, {IDR_TOOLBAR_3, "Standard 3"}}) ||
        !CreatePanes())
        return -1;
    // Indexes 1 and 2 follow the order of the indicators given to AddBars. Index 0 is the
    // separator, whose text ShowProgress sets.
    m_StatusBar.SetPaneInfo(1, ID_INDICATOR_LINE, 0, nLineWidth);
    m_StatusBar.SetPaneInfo(2, ID_INDICATOR_POSITION, 0, nPositionWidth);
    GetCommandBars().HideCommand(ID_FILE_PRINT);
    GetCommandBars().HideCommand(ID_FILE_PRINT_PREVIEW);
    SetIcon(IDR_ICON);
    RestorePlaces(false);
    return 0;
}

bool CMainFrame::CreatePanes()
{
    constexpr SIZE left = {240, 120}, right = {260, 120};
    static const std::vector<PaneRow> rows = {
        {ID_PANE_WORKSPACE, "Workspace", nullptr, DOCK_LEFT, left},
        {ID_PANE_PROPERTIES, "Properties", nullptr, DOCK_RIGHT, right},
        {ID_PANE_PROPS, "Props", nullptr, DOCK_BOTTOM, left, 0, 0},
        {ID_PANE_AREAS, "Areas", nullptr, DOCK_BOTTOM, left, 0, 0},
        {ID_PANE_TROOPS, "Troops", nullptr, DOCK_BOTTOM, left, 0, 0},
        {ID_PANE_PATHS, "Paths", nullptr, DOCK_BOTTOM, left, 0, 0},
        {ID_PANE_EXTENDED, "Extended Properties", nullptr, DOCK_BOTTOM, right, 1, 1},
    };
    // The panes must exist first, because CreatePaneWindows ends by putting its windows into them
    // by ID.
    if (!m_PaneHost.Create(this, rows) || !CreatePaneWindows())
        return false;
    m_PaneHost.GetManager().SetIcons(IDB_PANES, PANES, int(std::size(PANES)));
    ShowPanes(ID_PANE_WORKSPACE, ID_PANE_PROPERTIES);
    return true;
}

void CMainFrame::OnClose()
{
    // Reopens what was closed for the triggers before the base class handles the closing, so it
    // finds the usual panes.
    MakeRoom(false);
    ShowPanes(ID_PANE_WORKSPACE, ID_PANE_PROPERTIES);
    CToolMainFrame::OnClose();
}

// Views and panes

void CMainFrame::SetStatusText(int nPane, const char* szText) { m_StatusBar.SetPaneText(nPane, szText); }

void CMainFrame::ShowProgress(const char* szText)
{
    m_StatusBar.SetPaneText(0, szText);
    // Paints at once. A normal repaint waits for the message loop, which does not run during long
    // work.
    m_StatusBar.UpdateWindow();
}

void CMainFrame::FocusEditView()
{
    const CTWMapToolDoc* pDoc = CTWMapToolDoc::Get();
    // Without a document, a view or a visible view the focus stays where it is.
    if (auto* pView = pDoc ? pDoc->FindView<CTWMapEditView>() : nullptr; pView && pView->IsWindowVisible())
        pView->SetFocus();
}

bool CMainFrame::ActivatePage(int nPage)
{
    const CTWMapToolDoc* pDoc = CTWMapToolDoc::Get();
    auto* pTabs = pDoc ? pDoc->FindView<CTWMapToolView>() : nullptr;
    // False also when there is no document or no tab view yet.
    return pTabs && pTabs->ActivatePage(nPage);
}

void CMainFrame::ShowPanes(UINT nLeft, UINT nRight)
{
    m_PaneHost.GetManager().ShowPane(nLeft);
    m_PaneHost.GetManager().ShowPane(nRight);
}

void CMainFrame::ShowWorkspacePanes()
{
    ShowPanes(ID_PANE_WORKSPACE, ID_PANE_PROPERTIES);
    ScrollToProperty(ITEM_HEIGHT_STRENGTH);
}

void CMainFrame::ShowAreaPanes()
{
    ShowPanes(ID_PANE_AREAS, ID_PANE_EXTENDED);
    ScrollToProperty(ITEM_LAST_OF_AREA);
}

void CMainFrame::ShowTroopPanes()
{
    ShowPanes(ID_PANE_TROOPS, ID_PANE_EXTENDED);
    ScrollToProperty(ITEM_FIRST_OF_TROOP);
}

void CMainFrame::ShowPathPanes()
{
    ShowPanes(ID_PANE_PATHS, ID_PANE_EXTENDED);
    ScrollToProperty(ITEM_LAST_OF_PATH);
}

void CMainFrame::ShowPropPanes()
{
    ShowPanes(ID_PANE_PROPS, ID_PANE_PROPERTIES);
    ScrollToProperty(ITEM_PROP_COUNT);
    ExpandPropTree();
}

// Each call first reopens what an earlier one closed, so calling it twice with the same argument
// does no harm. A client width of 1200 or more keeps all panes open.
void CMainFrame::MakeRoom(bool bForTriggers)
{
    constexpr int nEnoughForAll = 1200;
    CXTPDockingPaneManager& manager = m_PaneHost.GetManager();
    RECT client;
    GetClientRect(&client);
    // The member is emptied before the loop, so the list below starts fresh.
    for (const UINT nID : std::exchange(m_HiddenPanes, {}))
        manager.ShowPane(nID);
    if (!bForTriggers || client.right >= nEnoughForAll)
        return;
    // Covered panes go in first. When they are reopened in this order, the ones that were in front
    // are shown last and so end up in front again.
    for (const bool bCovered : {true, false})
        for (const UINT nID : PANES)
            if (!manager.IsPaneClosed(nID) && manager.IsPaneCovered(nID) == bCovered)
                m_HiddenPanes.push_back(nID);
    // Closing waits until the list is complete, since closing a pane can uncover its neighbour and
    // change the answer of IsPaneCovered.
    for (const UINT nID : m_HiddenPanes)
        manager.ClosePane(nID);
}

// Layers and brushes

void CMainFrame::SelectLayer(int nLayer) { ShowPickers(nLayer, -1); }

void CMainFrame::SelectBrush(int nBrush)
{
    CTwTerrainPainter& painter = CTWMapToolDoc::Get()->m_Painter;
    painter.SelectBrush(nBrush);
    // Index and strength are read back from the painter, so the panes show what it holds and not
    // what was asked for.
    ShowPickers(-1, painter.GetBrushIndex());
    if (auto* pView = CTWMapToolDoc::Get()->FindView<CTWMapEditView>())
        pView->ShowModeState();   // the reach of its cursor
    ShowBrushStrength(painter.GetBrush().GetStrength(), true);
}

void CMainFrame::SetBrushStrength(int nStrength)
{
    CTwTerrainPainter& painter = CTWMapToolDoc::Get()->m_Painter;
    painter.SetBrushStrength(nStrength, false);
    ShowBrushStrength(painter.GetBrush().GetStrength(), true);
}

void CMainFrame::ChangeBrushStrength(int nSteps)
{
    constexpr int nStep = 10;
    // With a strength of 40, -1 step asks for 30. No range is checked here; the panes show the
    // value that the painter kept.
    SetBrushStrength(CTWMapToolDoc::Get()->m_Painter.GetBrush().GetStrength() + nSteps * nStep);
}

LRESULT CMainFrame::OnBrushStrength(WPARAM wParam, LPARAM nStrength)
{
    // During a drag only the caption follows. The painter gets the strength with the final
    // message, whose wParam is 0.
    if (wParam)   // while it is dragged
        ShowBrushStrength(int(nStrength), false);
    else
        SetBrushStrength(int(nStrength));
    return 0;
}

LRESULT CMainFrame::OnSetBrushSlider(WPARAM, LPARAM nStrength)
{
    // Display only: the painter's strength is not touched.
    ShowBrushStrength(int(nStrength), true);
    return 0;
}

LRESULT CMainFrame::OnLayerPicked(WPARAM nLayer, LPARAM)
{
    // SelectLayer only updates the display, unlike SelectBrush, so the painter must get the layer
    // here.
    CTWMapToolDoc::Get()->m_Painter.m_nLayer = int(nLayer);
    SelectLayer(int(nLayer));
    return 0;
}

LRESULT CMainFrame::OnBrushPicked(WPARAM nBrush, LPARAM)
{
    SelectBrush(int(nBrush));
    return 0;
}

// Work list

enum TASK_ITEM : UINT
{
    TASK_HEIGHT_LOAD = 5005,
    // The range must match LINK_FIRST_LAYER and the number of layers in FillTaskPanel. The offset
    // is the layer's index: 5103 gives layer 2.
    TASK_LAYER_FIRST = 5101,
    TASK_LAYER_LAST = 5104,
    TASK_PAINT_MUL = 5105,
    TASK_PAINT_ADD = 5106,
    TASK_HEIGHT_LOAD_2 = 10001,
    TASK_HEIGHT = 10003,
    // Must start at the same ID as LINK_FIRST_BRUSH; 20004 gives brush 3.
    TASK_BRUSH_FIRST = 20001,
    TASK_BRUSH_LAST = 20006,
};

LRESULT CMainFrame::OnTaskPanelNotify(WPARAM, LPARAM lItem)
{
    OnTaskItemClick(reinterpret_cast<const CTaskItem*>(lItem)->GetID());
    return 0;
}

void CMainFrame::OnTaskItemClick(UINT nID)
{
    auto* pView = CTWMapToolDoc::Get()->FindView<CTWMapEditView>();
    if (nID == TASK_HEIGHT_LOAD || nID == TASK_HEIGHT_LOAD_2)
        OnHeightLoad();
    else if (nID >= TASK_LAYER_FIRST && nID <= TASK_LAYER_LAST)
        OnLayerPicked(nID - TASK_LAYER_FIRST, 0);
    else if (nID >= TASK_BRUSH_FIRST && nID <= TASK_BRUSH_LAST)
        SelectBrush(int(nID - TASK_BRUSH_FIRST));
    else if (nID == TASK_HEIGHT)
        pView->ToggleMode(MODE_HEIGHT);
    else if (nID == TASK_PAINT_MUL)
        pView->ToggleMode(MODE_PAINT_MUL);
    else if (nID == TASK_PAINT_ADD)
        pView->ToggleMode(MODE_PAINT_ADD);
    // The click left the focus in the task panel; this hands the keyboard back to the map view,
    // also after an ID that matched nothing.
    FocusEditView();
}

void CMainFrame::OnHeightLoad()
{
    constexpr int nUsualRate = 3;
    CFileDialog files(true, "tga", "", OFN_HIDEREADONLY | OFN_PATHMUSTEXIST | OFN_FILEMUSTEXIST, "TGA File(*.tga)|*.tga||", this);
    files.m_strTitle = "Open Height Map File";
    if (files.DoModal() == IDOK) {
        CTWHeightSetDlg rate(this);
        // Cancelling this dialog does not cancel the load, it only takes the usual rate. Clamping
        // comes before the cast because a float beyond the range of int has no defined result;
        // 40000 becomes 32767, and 2.9 is cut to 2.
        const int nRate = rate.DoModal() == IDOK ? int(std::clamp(rate.m_fValue, -32768.0f, 32767.0f)) : nUsualRate;
        CTWMapToolDoc& doc = *CTWMapToolDoc::Get();
        if (doc.m_Painter.LoadHeightFromTga(files.GetPathName().c_str(), nRate)) {
            // Reached only when the file was loaded, so a failed load leaves no checkpoint.
            doc.CheckPoint(PART_HEIGHT);
            doc.InvalidateEditView();
        }
    }
    FocusEditView();
}
