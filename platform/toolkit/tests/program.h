// A tool with bars, eight docking panes, and pages with a property grid and the toolkit's panels.
#pragma once

#include "guitest.h"
#include "toolkit.h"

extern std::vector<std::string> g_Log;
std::vector<std::string> TakeLog();

enum : UINT
{
    ID_PAGE_COMMAND = 40001,
    ID_ZOOM,
    ID_FIRST_PANE = 200,
    IDC_GRID = 1000,
    IDC_PANEL,
    IDC_BOX
};

/// Holds a property grid and logs its notices.
class CGridPage : public CView
{
public:
    MESSAGE_MAP;
    CXTPPropertyGrid m_Grid;
    std::function<void(int nCode, CXTPPropertyGridItem*)> m_OnNotice;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT, int cx, int cy) { m_Grid.MoveWindow(0, 0, cx, cy); }
    LRESULT OnNotice(WPARAM nCode, LPARAM lItem);
    void OnPageCommand() { g_Log.push_back("grid page"); }
};

/// Shows the task panel beside the toolbox.
class CPanelPage : public CView
{
public:
    MESSAGE_MAP;
    CTaskPanel m_Panel;
    CToolBox m_Box;
    CColorButton m_Color;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT, int cx, int cy);
    LRESULT OnLink(WPARAM, LPARAM lItem);
    LRESULT OnTool(WPARAM nCode, LPARAM nIndex);
    void OnPageCommand() { g_Log.push_back("panel page"); }
};

class CPages : public CXTTabView
{
public:
    MESSAGE_MAP;

private:
    int OnCreate(CREATESTRUCT* pCreate);
};

class CPanesFrame : public CToolFrame
{
public:
    MESSAGE_MAP;
    CXTPDockingPaneManager m_Panes;
    CSliderCtrl* m_pZoom = nullptr;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    LRESULT OnPane(WPARAM nAction, LPARAM lPane);
    void OnHScroll(UINT nCode, int nPosition, CWnd* pBar);

    CStatusBar m_StatusBar;
    std::vector<std::unique_ptr<CStatic>> m_Windows;
};
