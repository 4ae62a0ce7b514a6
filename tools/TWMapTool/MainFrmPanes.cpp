// The windows in the main frame's panes, and how document and views reach them.
#include "MainFrm.h"
#include "PaneFrameWnd.h"
#include "TWMapToolDoc.h"
#include "resource.h"

struct MapPanes
{
    CPaneFrameWnd<CTaskPanel> TaskPanel;
};

CMainFrame::CMainFrame() : m_pPanes(std::make_unique<MapPanes>()) {}
CMainFrame::~CMainFrame() = default;

bool CMainFrame::CreatePaneWindows()
{
    if (!m_pPanes->TaskPanel.Create({0, 0, 0, 0}, this, ID_PANE_WORKSPACE))
        return false;
    m_PaneHost.SetPaneWindow(ID_PANE_WORKSPACE, &m_pPanes->TaskPanel);
    return true;
}

void CMainFrame::RefreshPropertyItem(UINT) {}

void CMainFrame::RefreshPropertyItems(std::initializer_list<UINT> ids)
{
    for (const UINT nID : ids)
        RefreshPropertyItem(nID);
}

void CMainFrame::RefreshAllPropertyItems()
{
    RefreshPropertyItems({50001, 50101, 50102, 50103, 50104, 50105, 50106, 50107, 50108, 50109, 50110, 50111, 81001, 81002, 81003,
                          81004, 81005, 81006, 82004, 83005, 50002, 50003, 50004, 50005, 50006, 50007, 50008, 50009, 84004});
}

void CMainFrame::RefreshLists() {}
void CMainFrame::RefreshExtendedProperties() {}
void CMainFrame::ClearPropTreeSelection() {}
void CMainFrame::ExpandPropTree() {}
void CMainFrame::ShowPickers(int, int) {}
void CMainFrame::ShowBrushStrength(int, bool) {}
