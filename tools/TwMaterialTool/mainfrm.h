#pragma once
#include "ToolMainFrame.h"
#include "resource.h"
#include "twpropertycontrol.h"

class CTWColorDlg;
class CPostProcessDlg;
class CTwMaterialToolView;

/// The main window: bars, panes and the commands that concern the whole model.
class CMainFrame : public CToolMainFrame
{
public:
    MESSAGE_MAP;

    CMainFrame();
    ~CMainFrame() override;

    static CMainFrame* Get() { return static_cast<CMainFrame*>(AfxGetMainWnd()); }
    static CTwMaterialToolView* GetActive3DView();   // null: another page is shown

    /// Opens a skin, mesh, animation or simulation file, by its extension. false after the user was told why not.
    bool OpenFile(const char* szPath);
    /// Asks whether changed effects and skins are to be saved; false: the user cancelled, or it failed.
    bool SaveChanges();
    /// Builds the sub-mesh tree anew and empties the property grid.
    void RefreshModelPanes();
    /// Brings the property grid to the front of its tabs.
    void ShowProperties() { GetPaneManager()->ShowPane(ID_PANE_PROPERTY); }
    void UpdateAnimationInfo();
    void UpdateFrameInfo();
    void ShowFrameRate(int nFPS);
    void SetTitleFromPath(const char* szPath);
    void SetEditorLineInfo(int nLine, int nCount);
    /// Moves a dialog off the model, over the sub-mesh tree.
    void PlaceAside(CWnd* pDialog);
    /// The 3D view draws its next frame also while a dialog has the focus.
    void RenderOnce();

    // Open colour dialogs; they belong to themselves
    void RegisterColorDialog(CTWColorDlg* pDialog) { m_ColorDialogs.push_back(pDialog); }
    void UnregisterColorDialog(CTWColorDlg* pDialog) { std::erase(m_ColorDialogs, pDialog); }
    void CloseColorDialogs();
    bool IsColorDialogOpenFor(const CXTPPropertyGridItem* pItem) const;

    // Commands that the document and the view hand on
    void OnNewSkin();
    void OnNewFx();
    void OnFileOpen();
    void OnFileSave();   // the open effect file too
    void OnFileSaveAs() { SaveModel(true); }
    void OnOpenSkyBox();
    void OnPrevAnimation();
    void OnNextAnimation();
    void OnPrevFrame();
    void OnNextFrame();

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void FillAnimationBar(CToolBar& bar);
    bool CreatePanes();
    void OnDestroy();
    void OnActivate(UINT nState, CWnd* pOther, bool bMinimized);
    void OnDropFiles(HDROP hDrop);
    LRESULT OnGridNotify(WPARAM wParam, LPARAM lParam);
    void OnLightSelected(NMHDR* pHeader, LRESULT* pResult);
    void OnLightClicked(NMHDR* pHeader, LRESULT* pResult);

    bool LoadSkin(const char* szPath);
    bool LoadMesh(const char* szPath);
    bool LoadAnimation(const char* szPath);
    bool LoadSimul(const char* szPath);
    bool Report(const char* szPath, const char* szWhat);
    bool SaveModel(bool bAskName);
    bool SaveChangedModel();
    void RefreshPanes();
    void AskAndOpen(const char* szExtension, const char* szFilter);
    bool HasMesh(const char* szOtherwise);

    void OnOpenMesh();
    void OnOpenAnimation();
    void OnOpenSimul();
    void OnResetCamera();
    void OnBackgroundColor();
    void OnPlay();
    void OnLoop();
    void OnUpdatePlay(CCmdUI* pUI);
    void OnUpdateLoop(CCmdUI* pUI);
    void OnFrameRate();
    void OnFrameRateStep(NMHDR* pHeader, LRESULT* pResult);
    void OnHScroll(UINT nCode, int nPosition, CWnd* pBar);
    void OnUpdateLine(CCmdUI* pUI) { pUI->Enable(); }
    void OnLockCamera();
    void OnUpdateLockCamera(CCmdUI* pUI);
    void OnUnit(UINT nID);
    void OnUpdateUnit(CCmdUI* pUI);
    void OnBloom();
    void OnUpdateBloom(CCmdUI* pUI);
    void OnLODDown();
    void OnLODUp();
    void OnReloadTextures();
    void OnCheckDds();
    void OnBoneList(UINT nID);
    void OnBoneTree(UINT nID);
    void OnMergeAni(UINT nID);
    void OnMergeLOD();
    void OnBoundingBox();

    CXTTreeCtrl m_wndLightTree;
    CTwPropertyControl m_PropertyPane;
    // On the animation bar, which owns them
    CEdit* m_pFPS = nullptr;
    CSliderCtrl* m_pFrameSlider = nullptr;
    CEdit* m_pFrameInfo = nullptr;
    CEdit* m_pAniInfo = nullptr;
    std::unique_ptr<CPostProcessDlg> m_pPostProcessDlg;   // from its first use on
    CString m_strSkinFile;                                // of the model; empty: it has none yet
    std::vector<CTWColorDlg*> m_ColorDialogs;
};
