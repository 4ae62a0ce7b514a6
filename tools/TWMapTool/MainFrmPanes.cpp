// The windows in the main frame's panes, and how document and views reach them.
#include "MainFrm.h"
#include "PaneFrameWnd.h"
#include "PaneLists.h"
#include "PanelXmlReader.h"
#include "PropListDlg.h"
#include "TWMCmdDlg.h"
#include "TWMapPropertyWnd.h"
#include "TWTroopProperty.h"
#include "WorkInfo.h"
#include "panemessages.h"
#include "resource.h"

// Defined here so that the frame's header needs none of these classes. The objects live as long as
// the frame object, but their windows are created later, which is why some functions test m_hWnd.
// Members are destroyed in reverse order, so the controls in the task panel go before the panel
// itself.
struct MapPanes
{
    CPaneFrameWnd<CTaskPanel> TaskPanel;
    CPaneFrameWnd<CTWMapPropertyWnd> Properties;
    CPaneFrameWnd<CTWTroopProperty> Extended;
    CTWPropManTreeCtrl PropTree;
    CTWAreaListCtrl Areas;
    CTWTroopListCtrl Troops;
    CTWPathListCtrl Paths;

    // In the task panel
    CTWLayerInfoWnd Layers;
    CTWBrushInfoWnd Brushes;
    CTWBrushSlider Strength;
    // Points to an item that the task panel made. It is null until FillTaskPanel has run, and
    // ShowBrushStrength uses it without a test.
    CTaskItem* pStrengthText = nullptr;

    // Beside them
    CPropListDlg PropList;
    CTWMCmdDlg Commands;
};

enum : UINT
{
    GROUP_WORK_INFO = 5006,
    GROUP_EDIT_MODE = 5100,
    // These IDs come back in OnTaskItemClick, so they must agree with TASK_ITEM in MainFrm.cpp.
    LINK_FIRST_LAYER = 5101,
    // No code here adds this group; ShowCurrentLink looks it up and does nothing when it is
    // absent.
    GROUP_BRUSHES = 20000,
    LINK_FIRST_BRUSH = 20001,
};

CMainFrame::CMainFrame() : m_pPanes(std::make_unique<MapPanes>()) {}
// Placed where MapPanes is complete, because unique_ptr must know the type to delete it.
CMainFrame::~CMainFrame() = default;

// The path is relative, so it depends on the current directory of the process.
static CString GetDataFile(const char* szFile) { return CString("Data\\") + szFile; }

static void FillTaskPanel(MapPanes& panes)
{
    constexpr int nLayers = 4, nFirstLayerIcon = 22;
    CTaskPanel& panel = panes.TaskPanel;
    CTaskGroup* pGroup = panel.AddGroup(GROUP_EDIT_MODE, "Edit Mode");
    pGroup->SetTooltip("Edit Mode");
    for (int i = 0; i < nLayers; ++i) {
        // Index 0 becomes "Layer 1" with ID 5101 and icon 22. The tooltip is more than a hint:
        // ShowCurrentLink builds the group's title from it.
        const CString strLayer = "Layer " + std::to_string(i + 1);
        pGroup->AddLink(LINK_FIRST_LAYER + UINT(i), strLayer.c_str(), nFirstLayerIcon + i)->SetTooltip(strLayer.c_str());
    }
    // Groups from the file land between the two made here. If it can't be loaded, the panel just
    // goes without them.
    if (CTaskXmlReader reader(panel); reader.Load(GetDataFile("UserCmd.xml").c_str()))
        reader.Walk();

    const COLORREF nGround = panel.GetTextBackColor();
    pGroup = panel.AddGroup(GROUP_WORK_INFO, "Work Info");
    pGroup->AddText(" Layer");
    panes.Layers.Create(&panel, 1000, IDB_LAYERS, UWM_LAYER_PICKED, nGround);
    pGroup->AddControl(&panes.Layers, 60);
    pGroup->AddText(" Brush");
    panes.Brushes.Create(&panel, 1001, IDB_BRUSHES, UWM_BRUSH_PICKED, nGround);
    pGroup->AddControl(&panes.Brushes, 70, {0, 10, 0, 10});
    // The text must exist before the slider, which is given a pointer to it.
    panes.pStrengthText = pGroup->AddText(" Brush Strength : 0");
    panes.Strength.Create(&panel, 1002, panes.pStrengthText, nGround);
    pGroup->AddControl(&panes.Strength, 20);

    CImageList items, groups;
    items.Create(IDB_TASK_ITEMS);
    groups.Create(IDB_TASK_GROUPS);
    panel.SetImages(items, groups);
}

bool CMainFrame::CreatePaneWindows()
{
    MapPanes& panes = *m_pPanes;
    // Stops at the first window that can't be created; OnCreate then fails as a whole.
    if (!panes.TaskPanel.Create({0, 0, 0, 0}, this, ID_PANE_WORKSPACE) || !panes.PropTree.Create(this, ID_PANE_PROPS) ||
        !panes.Areas.Create(this, ID_PANE_AREAS) || !panes.Troops.Create(this, ID_PANE_TROOPS) ||
        !panes.Paths.Create(this, ID_PANE_PATHS) || !panes.Properties.Create(this, ID_PANE_PROPERTIES) ||
        !panes.Extended.Create(this, ID_PANE_EXTENDED))
        return false;
    // Has to come before SelectBrush below, which writes the strength into the panel's text item.
    FillTaskPanel(panes);
    // A file that can't be loaded leaves the pane unfilled, but does not stop the start.
    const auto fill = [](CTWPropertyPane& pane, const char* szFile) {
        if (CPanelXmlReader reader(pane); reader.Load(GetDataFile(szFile).c_str()))
            reader.Walk();
    };
    fill(panes.Properties, "UserProperty.xml");
    panes.Properties.ApplyStartupItems();
    panes.Properties.UpdateAllItems();
    fill(panes.Extended, "TroopProperty.xml");
    // Must follow the fill, as the defaults are those of the items just read.
    panes.Extended.StoreDefaults();
    SelectLayer(0);
    // Goes through the document's painter, so the document must exist before the frame's window is
    // created.
    SelectBrush(0);
    const std::pair<UINT, CWnd*> windows[] = {{ID_PANE_WORKSPACE, &panes.TaskPanel}, {ID_PANE_PROPS, &panes.PropTree},
                                              {ID_PANE_AREAS, &panes.Areas},         {ID_PANE_TROOPS, &panes.Troops},
                                              {ID_PANE_PATHS, &panes.Paths},         {ID_PANE_PROPERTIES, &panes.Properties},
                                              {ID_PANE_EXTENDED, &panes.Extended}};
    for (const auto& [nPane, pWnd] : windows)
        m_PaneHost.SetPaneWindow(nPane, pWnd);
    return true;
}

// Properties

void CMainFrame::RefreshPropertyItem(UINT nID) { m_pPanes->Properties.UpdateItem(nID); }

void CMainFrame::RefreshPropertyItems(std::initializer_list<UINT> ids)
{
    for (const UINT nID : ids)
        RefreshPropertyItem(nID);
}

void CMainFrame::RefreshSelectionProperties() { m_pPanes->Properties.UpdateSelectionItems(); }

void CMainFrame::RefreshAllPropertyItems() { m_pPanes->Properties.UpdateAllItems(); }

void CMainFrame::RefreshExtendedProperties() { m_pPanes->Extended.UpdateItems(); }

void CMainFrame::ScrollToProperty(UINT nID)
{
    // Both panes are searched, so callers need not know which one holds the item. An unknown ID
    // scrolls nothing.
    for (CTWPropertyPane* pPane : std::initializer_list<CTWPropertyPane*>{&m_pPanes->Properties, &m_pPanes->Extended})
        if (const CXTPPropertyGridItem* pItem = pPane->FindItem(nID)) {
            // The item comes first and its title second: where both don't fit, the later call wins
            // and the title is in view.
            pPane->GetGrid().EnsureVisible(pItem);
            pPane->GetGrid().EnsureVisible(pItem->GetParentItem());   // its title, also in a pane that has no size yet
        }
}

// Lists

void CMainFrame::RefreshLists()
{
    m_pPanes->Areas.Refresh();
    m_pPanes->Troops.Refresh();
    m_pPanes->Paths.Refresh();
}

void CMainFrame::ClearPropTreeSelection() { m_pPanes->PropTree.ClearSelection(); }
void CMainFrame::ExpandPropTree() { m_pPanes->PropTree.ExpandFirstRoot(); }

// Work list

/// The group's title names the link that is current.
static void ShowCurrentLink(const CTaskPanel& panel, UINT nGroup, UINT nLink, int nIcon)
{
    CTaskGroup* pGroup = panel.FindGroup(nGroup);
    const CTaskItem* pLink = pGroup ? pGroup->FindItem(nLink) : nullptr;
    if (!pLink)
        return;
    // Made from the tooltips, which stay the same, and not from the old caption. So "Edit Mode
    // (Layer 1)" turns into "Edit Mode (Layer 2)" and does not grow with each choice.
    pGroup->SetCaption((pGroup->GetTooltip() + " (" + pLink->GetTooltip() + ')').c_str());
    pGroup->SetIcon(nIcon);
}

void CMainFrame::ShowPickers(int nLayer, int nBrush)
{
    // The group icons 0 to 3 belong to the layers, so brush 2 has icon 6.
    constexpr int nFirstBrushIcon = 4;
    MapPanes& panes = *m_pPanes;
    if (nLayer != -1) {
        panes.Layers.SetCurrent(nLayer);
        ShowCurrentLink(panes.TaskPanel, GROUP_EDIT_MODE, LINK_FIRST_LAYER + UINT(nLayer), nLayer);
    }
    if (nBrush != -1) {
        panes.Brushes.SetCurrent(nBrush);
        ShowCurrentLink(panes.TaskPanel, GROUP_BRUSHES, LINK_FIRST_BRUSH + UINT(nBrush), nFirstBrushIcon + nBrush);
    }
}

void CMainFrame::ShowBrushStrength(int nStrength, bool bSlider)
{
    m_pPanes->pStrengthText->SetCaption((" Brush Strength : " + std::to_string(nStrength)).c_str());
    // While the slider is dragged it is the source of the value, so it is not moved, and the
    // property items wait for the final strength.
    if (!bSlider)
        return;
    m_pPanes->Strength.SetPos(nStrength);
    RefreshPropertyItems({ITEM_HEIGHT_STRENGTH, ITEM_BRUSH_STRENGTH});
}

// Windows beside the panes

void CMainFrame::OnPropList() { m_pPanes->PropList.Open(this); }
void CMainFrame::OnShowCommands() { m_pPanes->Commands.Open(this); }
void CMainFrame::RefreshPropList() { m_pPanes->PropList.Refresh(); }

void CMainFrame::OnMapReplaced()
{
    RefreshAllPropertyItems();
    RefreshPropList();
    // The tree may have no window yet when a map arrives. Its selection is cleared before the
    // refresh, so that nothing of the old map stays selected.
    if (m_pPanes->PropTree.m_hWnd) {
        m_pPanes->PropTree.ClearSelection();
        m_pPanes->PropTree.Refresh();
    }
    if (m_pPanes->Commands.m_hWnd)   // it shows results for the old map
        m_pPanes->Commands.DestroyWindow();
}
