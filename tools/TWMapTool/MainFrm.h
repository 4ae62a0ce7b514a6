#pragma once
#include "ToolMainFrame.h"
#include "propertyids.h"

class CTWMapToolDoc;
struct MapPanes;

/// The main window: bars, the panes around the views, and what passes between panes, document and map view.
class CMainFrame : public CToolMainFrame
{
public:
    MESSAGE_MAP;
    CMainFrame();
    ~CMainFrame() override;
    static CMainFrame* Get();   // null before and after

    bool PreCreateWindow(CREATESTRUCT& create) override;
    void SetStatusText(int nPane, const char* szText);   // 1 the line, 2 the camera's place
    void ShowProgress(const char* szText);               // at once, while the program works; "": done
    void FocusEditView();
    bool ActivatePage(int nPage);

    // Panes by edit mode
    void ShowWorkspacePanes();
    void ShowPropPanes();
    void ShowAreaPanes();
    void ShowTroopPanes();
    void ShowPathPanes();
    /// In a small window the panes, which show the map's things, give their place to the triggers, and come back (false).
    void MakeRoom(bool bForTriggers);

    void SelectLayer(int nLayer);           // shows it; the document has it already
    void SelectBrush(int nBrush);           // makes it the document's, too
    void ChangeBrushStrength(int nSteps);   // of 10
    void SetBrushStrength(int nStrength);   // of the present brush

    // The panes show what the document holds now (MainFrmPanes.cpp).
    void RefreshPropertyItem(UINT nID);
    void RefreshPropertyItems(std::initializer_list<UINT> ids);
    void RefreshAllPropertyItems();
    void RefreshSelectionProperties();   // of the selected props
    void RefreshLists();                 // areas, troops and paths, with their selection
    void RefreshExtendedProperties();    // of the selected troop, area or path
    void RefreshPropList();              // the window beside the panes
    void ClearPropTreeSelection();
    void OnMapReplaced();

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnClose();
    bool CreatePanes();
    LRESULT OnTaskPanelNotify(WPARAM, LPARAM lItem);
    void OnTaskItemClick(UINT nID);
    void OnHeightLoad();
    void OnPropList();
    void OnShowCommands();
    void OnStrengthUp() { ChangeBrushStrength(1); }
    void OnStrengthDown() { ChangeBrushStrength(-1); }
    void OnUpdateIndicator(CCmdUI* pUI) { pUI->Enable(); }
    LRESULT OnBrushStrength(WPARAM wParam, LPARAM nStrength);
    LRESULT OnSetBrushSlider(WPARAM, LPARAM nStrength);
    LRESULT OnLayerPicked(WPARAM nLayer, LPARAM);
    LRESULT OnBrushPicked(WPARAM nBrush, LPARAM);
    void ShowPanes(UINT nLeft, UINT nRight);

    // MainFrmPanes.cpp
    bool CreatePaneWindows();
    void ExpandPropTree();
    void ScrollToProperty(UINT nID);            // in the pane that has it
    void ShowPickers(int nLayer, int nBrush);   // -1 leaves one
    void ShowBrushStrength(int nStrength, bool bSlider);

    std::unique_ptr<MapPanes> m_pPanes;
    std::vector<UINT> m_HiddenPanes;   // by MakeRoom; those that were covered by others come first
};
