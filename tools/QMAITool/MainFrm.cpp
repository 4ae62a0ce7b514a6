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

constexpr const char* BARS_SECTION = "CommandBars";
constexpr const char* LAYOUT_NAME = "NormalLayout";
constexpr const char* WINDOW_SECTION = "WindowPos";

const MsgMap& CMainFrame::Map()
{
    static const MsgMap map{CToolFrame::Map,
                            {Wm<WM_CREATE, &CMainFrame::OnCreate>(), Wm<WM_CLOSE, &CMainFrame::OnClose>(),
                             Wm<WM_DESTROY, &CMainFrame::OnDestroy>(), Message<&CMainFrame::OnPaneNotify>(XTPWM_DOCKINGPANE_NOTIFY)}};
    return map;
}

int CMainFrame::OnCreate(CREATESTRUCT* pCreate)
{
    if (CToolFrame::OnCreate(pCreate) == -1 || !m_StatusBar.Create(this))
        return -1;
    m_StatusBar.SetIndicators({ID_SEPARATOR, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_INDICATOR_SCRL});
    CCommandBars& bars = GetCommandBars();
    if (!bars.SetMenuBar("Menu Bar", IDR_MAINFRAME) || !bars.AddToolBar(IDR_MAINFRAME, "Standard"))
        return -1;
    if (!m_Panes.Create(this, GetPaneRows()))
        return -1;
    SetIcon(IDR_ICON);
    CXTWindowPos place;
    if (place.Load(WINDOW_SECTION))
        place.Apply(this);
    bars.LoadState(BARS_SECTION);
    m_Panes.GetManager().LoadLayout(LAYOUT_NAME);
    return 0;
}

LRESULT CMainFrame::SendToPane(UINT nID, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    const auto* pFrame = dynamic_cast<CMainFrame*>(AfxGetMainWnd());
    const CWnd* pView = pFrame ? pFrame->GetPaneView(nID) : nullptr;
    return pView ? pView->SendMessage(nMessage, wParam, lParam) : 0;
}

static bool HasChanges()
{
    const auto& units = CAIToolData::GetInstance()->m_Units;
    return std::any_of(units.begin(), units.end(), [](const auto& pUnit) {
        return std::any_of(pUnit->m_Elements.begin(), pUnit->m_Elements.end(), [](const auto& p) { return p->IsModified(); });
    });
}

void CMainFrame::OnClose()
{
    if (HasChanges()) {
        const int nAnswer = AfxMessageBox("Save the changed AI scripts?", MB_YESNOCANCEL | MB_ICONQUESTION);
        if (nAnswer == IDYES)
            CAIToolData::GetInstance()->SaveModified();
        if (nAnswer == IDCANCEL || (nAnswer == IDYES && HasChanges()))   // some could not be saved
            return;
    }
    CToolFrame::OnClose();
}

void CMainFrame::OnDestroy()
{
    CXTWindowPos().Save(this, WINDOW_SECTION);
    GetCommandBars().SaveState(BARS_SECTION);
    m_Panes.GetManager().SaveLayout(LAYOUT_NAME);
    SendToPane(ID_PANE_PROPERTY, UM_SHOW_PARAMETERS);   // the panes let go of the data
    SendToPane(ID_PANE_DESCRIPTION, UM_SHOW_DESCRIPTION);
    CAIToolData::DestroyInstance();
    CToolFrame::OnDestroy();
}
