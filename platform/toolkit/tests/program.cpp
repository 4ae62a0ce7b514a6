/*
 * Builds the program that the tests drive: an application with one document template, a frame with
 * bars and eight docking panes, and a tab view with two pages. InitInstance has the first document
 * made, and the OnCreate handlers of frame, tab view and pages then fill their windows. Notices
 * and commands end as short texts in g_Log, so the tests can compare what happened and in which
 * order. The IDs in g_Resources, the frame and the tests have to agree.
 */
#include "program.h"

std::vector<std::string> g_Log;

// Returns the entries and leaves the log empty, so an entry is seen by one call only.
std::vector<std::string> TakeLog() { return std::exchange(g_Log, {}); }

const MsgMap& CGridPage::Map()
{
    // Built at the first call and kept. CView::Map is handed over as the map of the base class.
    static const MsgMap map{CView::Map,
                            {Wm<WM_CREATE, &CGridPage::OnCreate>(), Wm<WM_SIZE, &CGridPage::OnSize>(),
                             Message<&CGridPage::OnNotice>(XTPWM_PROPERTYGRID_NOTIFY),
                             Command<&CGridPage::OnPageCommand>(ID_PAGE_COMMAND)}};
    return map;
}

int CGridPage::OnCreate(CREATESTRUCT* pCreate)
{
    // The first size does not matter, for OnSize stretches the grid over the page.
    m_Grid.Create({0, 0, 100, 100}, this, IDC_GRID);
    m_Grid.ShowHelp(true);
    m_Grid.ShowToolBar(true);
    return CView::OnCreate(pCreate);
}

// Logs a changed value as "caption=value". Every notice, whatever its code, then goes to
// m_OnNotice if a test has set it.
LRESULT CGridPage::OnNotice(WPARAM nCode, LPARAM lItem)
{
    auto* pItem = reinterpret_cast<CXTPPropertyGridItem*>(lItem);
    if (nCode == GRID_VALUE_CHANGED)
        g_Log.push_back(pItem->GetCaption() + "=" + pItem->GetValue());
    if (m_OnNotice)
        m_OnNotice(int(nCode), pItem);
    return 0;
}

const MsgMap& CPanelPage::Map()
{
    static const MsgMap map{CView::Map,
                            {Wm<WM_CREATE, &CPanelPage::OnCreate>(), Wm<WM_SIZE, &CPanelPage::OnSize>(),
                             Message<&CPanelPage::OnLink>(XTPWM_TASKPANEL_NOTIFY), Message<&CPanelPage::OnTool>(XTPWM_TOOLBOX_NOTIFY),
                             Command<&CPanelPage::OnPageCommand>(ID_PAGE_COMMAND)}};
    return map;
}

int CPanelPage::OnCreate(CREATESTRUCT* pCreate)
{
    m_Panel.Create({0, 0, 10, 10}, this, IDC_PANEL);
    m_Box.Create({0, 0, 10, 10}, this, IDC_BOX);
    CTaskGroup* pTools = m_Panel.AddGroup(1, "지형 Terrain");
    pTools->SetSpecial();
    pTools->AddLink(11, "Raise");
    pTools->AddLink(12, "Lower the ground below the brush");
    CTaskGroup* pBrush = m_Panel.AddGroup(2, "Brush");
    pBrush->AddText("The colour that is painted on the ground, layer by layer:");
    // The button is a child of the panel, not of the page, and has to exist before AddControl puts
    // it into the group.
    m_Color.Create({0, 0, 10, 10}, &m_Panel, 21);
    m_Color.SetColor(RGB(200, 80, 40));
    pBrush->AddControl(&m_Color, 24, {8, 4, 8, 4});
    // AddFolder itself puts an item at index 0, so the three shapes get 1 to 3 and the item
    // disabled below is "List Box".
    const int nShapes = m_Box.AddFolder("Shapes");
    for (const char* szShape : {"Scene", "Button", "List Box"})
        m_Box.AddItem(nShapes, szShape, 0, 0);
    m_Box.EnableItem(nShapes, 3, false);
    m_Box.AddItem(m_Box.AddFolder("Fonts"), "New Attribute", 0, 0);
    return CView::OnCreate(pCreate);
}

void CPanelPage::OnSize(UINT, int cx, int cy)
{
    m_Panel.MoveWindow(0, 0, cx / 2, cy);
    // The toolbox takes the rest rather than another cx / 2, so an odd width leaves no gap: 301 is
    // split into 150 and 151.
    m_Box.MoveWindow(cx / 2, 0, cx - cx / 2, cy);
}

LRESULT CPanelPage::OnLink(WPARAM, LPARAM lItem)
{
    g_Log.push_back("link " + std::to_string(reinterpret_cast<const CTaskItem*>(lItem)->GetID()));
    return 0;
}

// The result 0 also lets the toolbox go on when it asks about a removal; any other value would
// keep the item or folder.
LRESULT CPanelPage::OnTool(WPARAM nCode, LPARAM nIndex)
{
    g_Log.push_back("tool " + std::to_string(nCode) + " " + std::to_string(nIndex));
    return 0;
}

const MsgMap& CPages::Map()
{
    static const MsgMap map{CXTTabView::Map, {Wm<WM_CREATE, &CPages::OnCreate>()}};
    return map;
}

int CPages::OnCreate(CREATESTRUCT* pCreate)
{
    // The base class comes first, so that the tab view is set up before pages are added. Their
    // order gives the indexes that the tests use: 0 for the grid, 1 for the panels.
    const int nResult = CXTTabView::OnCreate(pCreate);
    AddView("Grid", ClassOf<CGridPage>());
    AddView("Panels", ClassOf<CPanelPage>());
    return nResult;
}

const MsgMap& CPanesFrame::Map()
{
    static const MsgMap map{CToolFrame::Map,
                            {Wm<WM_CREATE, &CPanesFrame::OnCreate>(), Wm<WM_HSCROLL, &CPanesFrame::OnHScroll>(),
                             Message<&CPanesFrame::OnPane>(XTPWM_DOCKINGPANE_NOTIFY)}};
    return map;
}

// Sets up the bars, the hosted slider and the panes. The result -1 makes the creation of the
// window fail.
int CPanesFrame::OnCreate(CREATESTRUCT* pCreate)
{
    if (CToolFrame::OnCreate(pCreate) == -1 || !m_StatusBar.Create(this))
        return -1;
    m_StatusBar.SetIndicators({0, ID_INDICATOR_CAPS});
    GetCommandBars().SetMenuBar("Menu Bar", 100);
    CToolBar* pFirst = GetCommandBars().AddToolBar(100, "Standard");
    CToolBar* pSecond = GetCommandBars().AddToolBar(101, "View");
    GetCommandBars().DockRightOf(pSecond, pFirst);
    m_pZoom = new CSliderCtrl;
    m_pZoom->Create(WS_VISIBLE, {0, 0, 100, 24}, this, ID_ZOOM);
    // ID_ZOOM is also the command listed for the "View" toolbar in g_Resources, which ties the
    // slider to its place there.
    pSecond->HostControl(ID_ZOOM, m_pZoom, 100, 24);

    static const struct
    {
        const char* szTitle;
        int nSide;
        SIZE size;
        // Rows of this table, or -1 for none. They must name an earlier row, because the pane is
        // looked up while the later ones are still to be made.
        int nBeside, nTabOnto;
    } rows[] = {{"Frame Control", DOCK_BOTTOM, {250, 150}, -1, -1}, {"Particle List", DOCK_RIGHT, {250, 400}, -1, -1},
                {"Particle Preview", DOCK_TOP, {250, 200}, 1, -1},  {"Workspace", DOCK_LEFT, {200, 300}, -1, -1},
                {"Properties", DOCK_BOTTOM, {200, 150}, 3, -1},     {"Table Graph", DOCK_BOTTOM, {250, 150}, -1, 0},
                {"Table Color", DOCK_BOTTOM, {250, 150}, -1, 0},    {"Key Control", DOCK_BOTTOM, {250, 150}, -1, 0}};
    m_Panes.Install(this);
    UINT nID = ID_FIRST_PANE;
    for (const auto& row : rows) {
        // Turns a row into its pane: row 3 is pane 203, as the IDs count up from ID_FIRST_PANE in
        // step with the rows.
        const auto paneOf = [&](int nRow) { return nRow < 0 ? nullptr : m_Panes.FindPane(ID_FIRST_PANE + nRow); };
        CDockingPane* pPane = m_Panes.CreatePane(nID++, row.size, row.nSide, paneOf(row.nBeside));
        pPane->SetTitle(row.szTitle);
        // Applies to the last three rows, which become tabs on pane 200.
        if (row.nTabOnto >= 0)
            m_Panes.AttachPane(pPane, paneOf(row.nTabOnto));
    }
    // Logged at the end of the creation. The tests rely on the panes asking for their windows
    // after this entry.
    g_Log.push_back("created");
    return 0;
}

// Answers both kinds of notice. A pane that comes into view gets a new window; for another action
// the result tells whether it may happen, which is 0 for pane 200 and 1 for the rest.
LRESULT CPanesFrame::OnPane(WPARAM nAction, LPARAM lPane)
{
    auto* pPane = reinterpret_cast<CDockingPane*>(lPane);
    g_Log.push_back((nAction == PANE_SHOWING ? "show " : "close ") + std::to_string(pPane->GetID()));
    if (nAction != PANE_SHOWING)
        return pPane->GetID() != ID_FIRST_PANE;
    // m_Windows owns the windows. When the vector grows, the unique_ptrs move but the CStatic
    // objects stay, so the pointers given to Attach remain valid.
    m_Windows.push_back(std::make_unique<CStatic>());
    m_Windows.back()->Create("", WS_CHILD | WS_VISIBLE, {0, 0, 10, 10}, this, pPane->GetID());
    pPane->Attach(m_Windows.back().get());
    return 0;
}

void CPanesFrame::OnHScroll(UINT nCode, int nPosition, CWnd* pBar)
{
    // TB_ENDTRACK reports the end of a movement, not a new position. Logging it would add a second
    // entry for the same step.
    if (pBar == m_pZoom && nCode != TB_ENDTRACK)
        g_Log.push_back("zoom " + std::to_string(m_pZoom->GetPos()));
    CToolFrame::OnHScroll(nCode, nPosition, pBar);
}

class CPanesApp : public CWinApp
{
public:
    bool InitInstance() override
    {
        SetRegistryKey("Tests");
        // Must come before ProcessShellCommand, which makes the first document from this template.
        // 100 is the ID of the menu and the title in g_Resources.
        AddDocTemplate(new CSingleDocTemplate(100, ClassOf<CDocument>(), ClassOf<CPanesFrame>(), ClassOf<CPages>()));
        if (!ProcessShellCommand({}))
            return false;
        // m_pMainWnd is set only once the document and its frame have been made, hence the return
        // above on failure.
        m_pMainWnd->ShowWindow(SW_SHOW);
        return true;
    }
};
static CPanesApp s_App;

// 100 stands for the menu, the title and the first toolbar alike. In a command's text, the part
// before the line break is the long prompt and the part after it the short tip.
const ProgramResources g_Resources = {
    .menus = {{100,
               {{"&File", {{ID_FILE_NEW, "&New\tCtrl+N"}, {ID_APP_EXIT, "E&xit"}}},
                {"&Page", {{ID_PAGE_COMMAND, "&Run"}}},
                {"&View", {{ID_VIEW_STATUS_BAR, "&Status Bar"}, {}, {ID_VIEW_PANES, "Panes"}}}}}},
    .texts = {{100, "Panes"}, {ID_PAGE_COMMAND, "Runs the page\nRun"}},
    .toolbars = {{100, "Standard", 0, {ID_FILE_NEW, 0, ID_PAGE_COMMAND}}, {101, "View", 0, {ID_ZOOM}}},
    .dialogs = {{200, "Resized", {{DLG_EDIT, 1000, "", ES_MULTILINE}, {DLG_ROW}, {DLG_PUSH, IDCANCEL, "Close"}}, WS_THICKFRAME}},
};
