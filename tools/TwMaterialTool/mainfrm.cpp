/*
 * Turns menu, toolbar, tree and drag-and-drop messages into calls on the bridge, then copies the
 * bridge's new state back into the panes, the animation bar and the title. Paths of models,
 * animations and simulations run through OpenFile, which picks a loader by the file name; loaders
 * that replace the model first offer to save a changed one. m_strSkinFile links loading and
 * saving: it is the place a plain save writes to, and while it is empty the user is asked for a
 * name. OnCreate must build the bars before it fills the animation bar.
 */
#include "mainfrm.h"
#include "postprocessdlg.h"
#include "twbonelistdlg.h"
#include "twbonelisttreedlg.h"
#include "twcolordlg.h"
#include "twdiagnostics.h"
#include "twfxlistview.h"
#include "twfxricheditview.h"
#include "twgetstringdlg.h"
#include "twkernel.h"
#include "twmaintabview.h"
#include "twmaterialtoolview.h"
#include "twmergeanidlg.h"
#include "twmergeanidlg2.h"
#include "twmergeloddlg.h"
#include "twmtbridge.h"
#include "twregistry.h"
#include "twsubmeshview.h"
#include "wintext.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr const char* SKIN_FILTER = "Tarnwell Skin Files (*.skin)|*.skin|";
constexpr const char* MESH_FILTER = "Tarnwell Mesh Files (*.tm)|*.tm||";
constexpr const char* ANI_FILTER = "Tarnwell Ani Files (*.ta)|*.ta||";
constexpr const char* SIMUL_FILTER = "Tarnwell Simul Files (*.txt)|*.txt||";
// Simulation files are not among these kinds; they come in through OnOpenSimul or by dropping.
constexpr const char* ANY_FILTER = "Tarnwell Skin Files (*.skin)|*.skin|Tarnwell Mesh Files (*.tm)|*.tm|Tarnwell Ani Files (*.ta)|*.ta|";
constexpr const char* NO_MESH = "결과가 적용될 TM 이 없습니다...";
constexpr const char* RESULT = "결과 보고";

// Stored as the data of the tree nodes. No value is 0, because OnLightSelected uses 0 for "nothing
// selected".
enum LIGHT_ITEM
{
    ITEM_DIRECTIONAL = 2000,
    ITEM_POINT = 2001,
    ITEM_PHYSICS = 2002
};

CTwMTBridge& Bridge() { return *CTwMTBridge::GetInstance(); }

// Compares the end of the name without regard to case. The extension is passed with its dot:
// "Glow.FX" against ".fx" is true.
bool HasExtension(const CString& strFile, const char* szExtension)
{
    const size_t nLength = strlen(szExtension);
    // Strictly longer, so a bare ".fx" (3 characters against 3) fails, and for a shorter name the
    // subtraction is never reached, where it would wrap around.
    return strFile.size() > nLength && _stricmp(strFile.c_str() + strFile.size() - nLength, szExtension) == 0;
}

const std::vector<PaneRow>& GetPaneRows()
{
    // Positions in the table below, 0 and 1. A row inserted before either of them shifts the
    // numbers, and the panes would dock against the wrong neighbour.
    enum
    {
        ROW_SUBMESH,
        ROW_PROPERTY
    };
    // Rows with nullptr have no view class of their own; CreatePanes gives those panes their
    // window through SetPaneWindow. The table is static because callers get a reference to it.
    static const std::vector<PaneRow> rows = {
        {ID_PANE_SUBMESH, "SubMesh Tree", ClassOf<CTwSubMeshView>, DOCK_LEFT, {300, 150}},
        {ID_PANE_PROPERTY, "Property", nullptr, DOCK_BOTTOM, {300, 100}, ROW_SUBMESH},
        {ID_PANE_LIGHT, "Light, Physics Tree", nullptr, DOCK_BOTTOM, {300, 150}, ROW_PROPERTY, ROW_PROPERTY},
        {ID_PANE_FX_LIST, "Fx List", ClassOf<CTwFxListView>, DOCK_BOTTOM, {300, 150}, ROW_PROPERTY, ROW_PROPERTY},
    };
    return rows;
}

}

const MsgMap& CMainFrame::Map()
{
    using Frame = CMainFrame;
    // Messages not listed here go on to the map of CToolMainFrame. Where two commands share a
    // handler, such as OnBoneList, the handler tells them apart by the ID it is given. The unit
    // entries are a range, so the two unit IDs must stay next to each other, centimetre first.
    static const MsgMap map{CToolMainFrame::Map,
                            {Wm<WM_CREATE, &Frame::OnCreate>(),
                             Wm<WM_DESTROY, &Frame::OnDestroy>(),
                             Wm<WM_ACTIVATE, &Frame::OnActivate>(),
                             Wm<WM_HSCROLL, &Frame::OnHScroll>(),
                             Wm<WM_DROPFILES, &Frame::OnDropFiles>(),
                             Message<&Frame::OnGridNotify>(XTPWM_PROPERTYGRID_NOTIFY),
                             Notify<&Frame::OnLightSelected>(ID_PANE_LIGHT, TVN_SELCHANGED),
                             Notify<&Frame::OnLightClicked>(ID_PANE_LIGHT, NM_CLICK),

                             Command<&Frame::OnOpenMesh>(ID_OPEN_MESH),
                             Command<&Frame::OnOpenAnimation>(ID_OPEN_ANIMATION),
                             Command<&Frame::OnOpenSimul>(ID_OPEN_SIMUL),
                             Command<&Frame::OnResetCamera>(ID_RESET_CAMERA),
                             Command<&Frame::OnBackgroundColor>(ID_BACKGROUND_COLOR),

                             Command<&Frame::OnPrevAnimation>(ID_PREV_ANIMATION),
                             Command<&Frame::OnPrevFrame>(ID_PREV_FRAME),
                             Command<&Frame::OnPlay>(ID_PLAY),
                             Update<&Frame::OnUpdatePlay>(ID_PLAY),
                             Command<&Frame::OnNextFrame>(ID_NEXT_FRAME),
                             Command<&Frame::OnNextAnimation>(ID_NEXT_ANIMATION),
                             Command<&Frame::OnLoop>(ID_LOOP),
                             Update<&Frame::OnUpdateLoop>(ID_LOOP),
                             Control<&Frame::OnFrameRate>(ID_FPS_EDIT, EN_CHANGE),
                             Notify<&Frame::OnFrameRateStep>(ID_FPS_SPIN, UDN_DELTAPOS),

                             Update<&Frame::OnUpdateLine>(ID_INDICATOR_LINE),
                             Command<&Frame::OnLockCamera>(ID_LOCK_CAMERA),
                             Update<&Frame::OnUpdateLockCamera>(ID_LOCK_CAMERA),
                             CommandRange<&Frame::OnUnit>(ID_UNIT_CENTIMETRE, ID_UNIT_METRE),
                             UpdateRange<&Frame::OnUpdateUnit>(ID_UNIT_CENTIMETRE, ID_UNIT_METRE),
                             Command<&Frame::OnBloom>(ID_BLOOM),
                             Update<&Frame::OnUpdateBloom>(ID_BLOOM),
                             Command<&Frame::OnLODDown>(ID_LOD_DOWN),
                             Command<&Frame::OnLODUp>(ID_LOD_UP),
                             Command<&Frame::OnReloadTextures>(ID_RELOAD_TEXTURES),
                             Command<&Frame::OnCheckDds>(ID_CHECK_DDS),

                             Command<&Frame::OnBoneList>(ID_BONE_LIST_TM),
                             Command<&Frame::OnBoneList>(ID_BONE_LIST_TA),
                             Command<&Frame::OnBoneTree>(ID_BONE_TREE_TM),
                             Command<&Frame::OnBoneTree>(ID_BONE_TREE_TA),
                             Command<&Frame::OnMergeAni>(ID_MERGE_ANI),
                             Command<&Frame::OnMergeAni>(ID_MERGE_ANI_COMPARE),
                             Command<&Frame::OnMergeLOD>(ID_MERGE_LOD),
                             Command<&Frame::OnBoundingBox>(ID_BOUNDING_BOX)}};
    return map;
}

// Defined here and not in the header, since the unique_ptr member needs the complete
// CPostProcessDlg to destroy it and the header only declares that class.
CMainFrame::CMainFrame() = default;
CMainFrame::~CMainFrame() = default;

int CMainFrame::OnCreate(CREATESTRUCT* pCreate)
{
    // The steps run from left to right and stop at the first failure. Returning -1 from WM_CREATE
    // makes the creation of the window fail as a whole.
    if (CToolMainFrame::OnCreate(pCreate) == -1 ||
        !AddBars({ID_SEPARATOR, ID_INDICATOR_CAPS, ID_INDICATOR_NUM, ID_SEPARATOR, ID_INDICATOR_LINE},
                 {{IDR_MAINFRAME, "Standard"}, {IDR_ANIMATION_BAR, "Animation Bar"}}) ||
        !CreatePanes())
        return -1;
    // Index 1 is the "Animation Bar", the second in the list given to AddBars; changing that order
    // means changing this index.
    FillAnimationBar(*GetCommandBars().GetToolBars()[1]);
    SetIcon(IDR_ICON);
    // A starting place for the window. RestorePlaces has to come after it, or this default would
    // overwrite what was restored.
    CXTWindowPos first;
    first.rcNormal = {1, 1, 1024, 768};
    first.Apply(this);
    RestorePlaces();
    return 0;
}

void CMainFrame::FillAnimationBar(CToolBar& bar)
{
    // Creates a control and puts it on the bar in place of the button with the same ID, so each ID
    // used below must also be in the toolbar's list in the resources. The bar owns the control
    // from then on.
    const auto add = [&](auto* pControl, UINT nID, DWORD nStyle, int nWidth) {
        pControl->Create(WS_CHILD | WS_VISIBLE | nStyle, {0, 0, nWidth, 16}, this, nID);
        bar.HostControl(nID, pControl, nWidth, 16);
        return pControl;
    };
    m_pFPS = add(new CEdit, ID_FPS_EDIT, WS_TABSTOP | ES_NUMBER | ES_CENTER | ES_AUTOHSCROLL, 40);
    add(new CSpinButtonCtrl, ID_FPS_SPIN, 0, 20);
    m_pFrameSlider = add(new CSliderCtrl, ID_FRAME_SLIDER, TBS_NOTICKS, 200);
    m_pFrameInfo = add(new CEdit, ID_FRAME_INFO, ES_READONLY | ES_AUTOHSCROLL, 150);
    m_pAniInfo = add(new CEdit, ID_ANI_INFO, ES_READONLY | ES_AUTOHSCROLL, 150);
    // Changing an edit's text raises EN_CHANGE, so OnFrameRate can run from here; it does nothing
    // as long as no model is loaded. The other values are placeholders until UpdateAnimationInfo
    // and UpdateFrameInfo replace them.
    m_pFPS->SetWindowText("40");
    m_pFrameSlider->SetRange(0, 255);
    m_pFrameInfo->SetWindowText("Cur Frame: 1");
    m_pAniInfo->SetWindowText("Cur Ani: 1");
}

bool CMainFrame::CreatePanes()
{
    // The host must have its panes before windows can be assigned to them, so this comes first.
    if (!m_PaneHost.Create(this, GetPaneRows()) || !m_PropertyPane.Create(this))
        return false;
    m_PaneHost.SetPaneWindow(ID_PANE_PROPERTY, &m_PropertyPane.GetGrid());
    // The position in this array is the number of the image in IDB_TREE: ID_PANE_PROPERTY at index
    // 4 gets the fifth image. A 0 skips an image that no pane uses.
    constexpr UINT icons[] = {ID_PANE_SUBMESH, 0, 0, 0, ID_PANE_PROPERTY, ID_PANE_LIGHT, 0, ID_PANE_FX_LIST};
    m_PaneHost.GetManager().SetIcons(IDB_TREE, icons, int(std::size(icons)));

    // TVS_SHOWSELALWAYS keeps the chosen light marked while the focus is in the property grid.
    constexpr DWORD nTreeStyle = TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT | TVS_SHOWSELALWAYS;
    if (!m_wndLightTree.Create(WS_CHILD | WS_VISIBLE | nTreeStyle, {0, 0, 0, 0}, this, ID_PANE_LIGHT))
        return false;
    CImageList images;
    images.Create(IDB_TREE);
    m_wndLightTree.SetImageList(images);
    // nData ends up as the item data of the node, which is all that OnLightSelected looks at; the
    // text can change freely.
    static constexpr struct
    {
        const char* szText;
        int nImage;
        LIGHT_ITEM nData;
    } items[] = {{"Directional", IMAGE_SUN, ITEM_DIRECTIONAL}, {"Point", IMAGE_LAMP, ITEM_POINT}, {"Physics", IMAGE_PHYSICS, ITEM_PHYSICS}};
    for (const auto& item : items) {
        const HTREEITEM hItem = m_wndLightTree.InsertItem(item.szText, item.nImage, item.nImage, TVI_ROOT, TVI_LAST, item.nData);
        m_wndLightTree.SetItemState(hItem, TVIS_BOLD, TVIS_BOLD);
    }
    m_PaneHost.SetPaneWindow(ID_PANE_LIGHT, &m_wndLightTree);
    return true;
}

void CMainFrame::OnDestroy()
{
    // WM_DESTROY arrives while the child windows still exist, so the dialogs are closed before the
    // grid items they may refer to are gone.
    CloseColorDialogs();
    m_pPostProcessDlg.reset();
    CToolMainFrame::OnDestroy();
}

CTwMaterialToolView* CMainFrame::GetActive3DView()
{
    // There may be no main window yet, or no longer, hence the test. The cast gives null when the
    // active view is of another class, which is how callers notice that another page is shown.
    const CMainFrame* pFrame = Get();
    return pFrame ? dynamic_cast<CTwMaterialToolView*>(pFrame->GetActiveView()) : nullptr;
}

void CMainFrame::OnActivate(UINT nState, CWnd* pOther, bool bMinimized)
{
    CToolMainFrame::OnActivate(nState, pOther, bMinimized);
    CTwMaterialToolView* pView = GetActive3DView();
    // Activation is passed on in either case, deactivation only with a model loaded.
    if (pView && (nState != WA_INACTIVE || Bridge().IsModelLoaded()))   // without a model the view goes on
        pView->SetActive(nState != WA_INACTIVE);
}

void CMainFrame::RenderOnce()
{
    if (CTwMaterialToolView* pView = GetActive3DView())
        pView->RenderOnce();
}

void CMainFrame::PlaceAside(CWnd* pDialog)
{
    RECT tree;
    CTwSubMeshView::GetInstance()->GetWindowRect(&tree);
    // GetWindowRect gives screen coordinates, so the dialog must be a top-level window and not a
    // child. SWP_NOSIZE makes the two zeros meaningless: the dialog keeps its size.
    pDialog->SetWindowPos(nullptr, tree.left, tree.top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}

LRESULT CMainFrame::OnGridNotify(WPARAM nCode, LPARAM lItem)
{
    m_PropertyPane.OnGridNotify(nCode, reinterpret_cast<CXTPPropertyGridItem*>(lItem));
    return 0;
}

void CMainFrame::OnLightSelected(NMHDR*, LRESULT*)
{
    const HTREEITEM hItem = m_wndLightTree.GetSelectedItem();
    // Without a selection the value is 0, no case matches, and the grid keeps its present page.
    switch (hItem ? m_wndLightTree.GetItemData(hItem) : 0) {
    case ITEM_DIRECTIONAL:
        return m_PropertyPane.ShowDirectionalLight();
    case ITEM_POINT:
        return m_PropertyPane.ShowPointLights();
    case ITEM_PHYSICS:
        return m_PropertyPane.ShowPhysics();
    }
}

void CMainFrame::OnLightClicked(NMHDR* pHeader, LRESULT* pResult)
{
    if (!m_wndLightTree.GetSelectedItem())
        return;
    // A click on the node that is already selected sends no TVN_SELCHANGED, so the page has to be
    // filled from here as well.
    OnLightSelected(pHeader, pResult);   // another page may be there
    ShowProperties();
}

void CMainFrame::CloseColorDialogs()
{
    // Walks a copy: a dialog can call UnregisterColorDialog while it is being destroyed, and
    // erasing from the vector under the loop would invalidate its iterators.
    for (CTWColorDlg* pDialog : std::vector(m_ColorDialogs))
        pDialog->DestroyWindow();
    m_ColorDialogs.clear();
}

bool CMainFrame::IsColorDialogOpenFor(const CXTPPropertyGridItem* pItem) const
{
    // Compares addresses, not names or colours, so an item that the grid has built anew counts as
    // a different one.
    return std::any_of(m_ColorDialogs.begin(), m_ColorDialogs.end(),
                       [=](const CTWColorDlg* pDialog) { return pDialog->GetItem() == pItem; });
}

// Files

bool CMainFrame::Report(const char* szPath, const char* szWhat)
{
    TwClearAssertText();   // the engine's own report of the same, which would stand before this one
    // Reads the bridge's latest error at this moment. No other bridge call that could set an error
    // may come between the failure and the report. The text has the form "(path) what", with the
    // error on the next line.
    AfxMessageBox((CString("(") + szPath + ") " + szWhat + '\n' + Bridge().GetErrorMessage()).c_str(), MB_ICONERROR);
    // False in every case, so that a loader can report and fail in one statement.
    return false;
}

static void ReportTextures(const std::set<std::string>& files)
{
    // Joins the names in the sorted order of the set, each once: a.dds and b.dds become "a.dds,
    // b.dds". An empty set shows no message, so callers need not test for it.
    CString strFiles;
    for (const std::string& file : files)
        strFiles += (strFiles.empty() ? "" : ", ") + file;
    if (!files.empty())
        AfxMessageBox(("텍스쳐 파일(" + strFiles + ")의 로딩에 실패했습니다.").c_str(), MB_ICONWARNING);
}

bool CMainFrame::OpenFile(const char* szPath)
{
    static constexpr struct
    {
        const char* szExtension;
        bool (CMainFrame::*pfnLoad)(const char*);
    } kinds[] = {{".skin", &CMainFrame::LoadSkin},
                 {".txt", &CMainFrame::LoadSimul},
                 {".tm", &CMainFrame::LoadMesh},
                 {".ta", &CMainFrame::LoadAnimation}};
    // Only this copy is put in lower case, for the search below; the loader gets the path with its
    // own spelling.
    CString strName = GetFileNameFromPath(szPath);
    _strlwr(strName.data());
    // The kind is judged by the name as given, while the loader gets what FollowFileLink makes of
    // the path. Searching the whole name, not just its end, lets "hero.skin.lnk" count as a skin.
    const CString strFile = FollowFileLink(szPath);
    // The first match wins, so the order of the table decides for names with two extensions:
    // "hero.tm.txt" is opened as a simulation, because .txt stands before .tm.
    for (const auto& kind : kinds)
        if (strName.find(kind.szExtension) != CString::npos)
            return (this->*kind.pfnLoad)(strFile.c_str());
    // Gives Report something to append: the patterns that can be opened.
    Bridge().SetLastError(MT_ERROR_LOAD, "*.skin, *.tm, *.ta, *.txt");
    return Report(szPath, "열 수 없는 파일입니다.");
}

/// One file at a time.
void CMainFrame::OnDropFiles(HDROP hDrop)
{
    // The index -1 asks for the number of files. With more than one, nothing is opened.
    const bool bOne = DragQueryFileA(hDrop, UINT(-1), nullptr, 0) == 1;
    const std::string path = GetDroppedFile(hDrop, 0);
    // The path is already copied, so the handle can be released before OpenFile, which may keep a
    // message box open for long.
    DragFinish(hDrop);
    if (bOne)
        OpenFile(path.c_str());
}

bool CMainFrame::LoadSkin(const char* szPath)
{
    // Asked before the bridge touches the model. On cancel or a failed save, the old model stays
    // as it is.
    if (!SaveChangedModel())
        return false;
    const bool bWhole = Bridge().LoadSkin(szPath);
    if (!bWhole)
        Report(szPath, "스킨 로딩 실패");
    // MT_ERROR_SKIN_PARTS is the one failure after which something was loaded. The panes and the
    // title must then follow the new model although the result is still false; after any other
    // error they stay as they were.
    if (!bWhole && Bridge().GetLastError() != MT_ERROR_SKIN_PARTS)
        return false;
    m_strSkinFile = bWhole ? szPath : "";   // what is left of a skin must not replace it
    RefreshPanes();
    SetTitleFromPath(szPath);
    ReportTextures(CTwMeshInfoMgr::GetInstance()->GetMissingTextures());
    return bWhole;
}

bool CMainFrame::LoadMesh(const char* szPath)
{
    if (!SaveChangedModel())
        return false;
    if (!Bridge().LoadMesh(szPath))
        return Report(szPath, "메쉬 로딩 실패");
    // A mesh has no skin file yet. With the path empty, the next save asks for a name and suggests
    // one made from the mesh's.
    m_strSkinFile.clear();
    RefreshPanes();
    SetTitleFromPath(szPath);
    ReportTextures(CTwMeshInfoMgr::GetInstance()->GetMissingTextures());
    return true;
}

bool CMainFrame::LoadAnimation(const char* szPath)
{
    // There is no question about unsaved changes here, and m_strSkinFile keeps its value: the
    // title shows the animation, but saving still goes to the skin.
    if (!Bridge().LoadAnimation(szPath))
        return Report(szPath, "애니메이션 로딩 실패");
    RefreshPanes();
    SetTitleFromPath(szPath);
    CTwMainTabView::GetInstance()->FocusSkinView();   // whose keys play it
    return true;
}

bool CMainFrame::LoadSimul(const char* szPath)
{
    // Remembered because attaching a simulation can change whether the model is shown. The panes
    // are rebuilt only when that happened, also when the attaching itself failed.
    const bool bShown = Bridge().IsModelShown();
    const bool bAttached = Bridge().AttachSimul(szPath, m_PropertyPane.GetPower());
    if (Bridge().IsModelShown() != bShown)
        RefreshModelPanes();   // which have nothing to say about an object in its place
    return bAttached || Report(szPath, "simul 로딩 실패");
}

void CMainFrame::RefreshModelPanes()
{
    CTwSubMeshView::GetInstance()->RebuildTree();
    m_PropertyPane.ResetContent();
}

void CMainFrame::RefreshPanes()
{
    RefreshModelPanes();
    // Must precede UpdateFrameInfo: this sets the slider's range, and a position set before it
    // would be cut to the old range.
    UpdateAnimationInfo();
    UpdateFrameInfo();
    RenderOnce();
}

void CMainFrame::SetTitleFromPath(const char* szPath)
{
    CString strTitle = szPath;
    _strupr(strTitle.data());
    SetWindowText(strTitle);
    // Gets the path as it came, not the copy in capitals.
    CFileDialog::SetLastFile(szPath);
}

void CMainFrame::OnNewSkin()
{
    if (!SaveChangedModel())
        return;
    Bridge().NewModel();
    // Otherwise the first save of the new skin would write over the file of the former one without
    // asking.
    m_strSkinFile.clear();
    RefreshPanes();
    UpdateTitle();
}

void CMainFrame::OnNewFx()
{
    CTwGetStringDlg dialog("새 FX 이름을 입력하세요.", this);
    CString strName;
    // Asks until the name is free or the user cancels.
    do {
        if (dialog.DoModal() != IDOK)
            return;
        // Drops a folder the user may have typed. "glow" then becomes "glow.fx", while "glow.FX"
        // stays as it is. The folder in the test below is joined without a separator, so
        // GetFxFolder must end in one.
        strName = GetFileNameFromPath(dialog.m_strText.c_str());
        if (!HasExtension(strName, ".fx"))
            strName += ".fx";
        if (!Bridge().FindFx(strName.c_str()) && !TwFileExists((Bridge().GetFxFolder() + strName).c_str()))
            break;   // the list lacks files that came since the start
        AfxMessageBox("동일한 이름이 이미 존재합니다.", MB_ICONWARNING);
    } while (true);
    auto* pEditor = CTwFxRichEditView::GetInstance();
    // The editor holds one effect at a time, so the open one is written first. If that fails, no
    // entry is added and the editor keeps its file; the list and the page are shown in either
    // case.
    if (pEditor->SaveFx())
        pEditor->LoadFx(Bridge().AddFx(strName.c_str()), true);
    CTwFxListView::GetInstance()->FillList();
    CTwMainTabView::GetInstance()->ActivateFxEditor();
}

void CMainFrame::AskAndOpen(const char* szExtension, const char* szFilter)
{
    CFileDialog dialog(true, szExtension, nullptr, OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, szFilter, this);
    // OpenFile decides by the name again, so a .ta chosen in the mesh dialog is still loaded as an
    // animation.
    if (dialog.DoModal() == IDOK)
        OpenFile(dialog.GetPathName().c_str());
}

void CMainFrame::OnFileOpen() { AskAndOpen(".skin", ANY_FILTER); }
void CMainFrame::OnOpenMesh() { AskAndOpen(".tm", MESH_FILTER); }
void CMainFrame::OnOpenAnimation() { AskAndOpen(".ta", ANI_FILTER); }

void CMainFrame::OnOpenSimul()
{
    CFileDialog dialog(true, ".txt", nullptr, OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT | OFN_ALLOWMULTISELECT, SIMUL_FILTER, this);
    // The files are opened in the order the dialog returns them. One that fails is reported, and
    // the next is still tried.
    if (dialog.DoModal() == IDOK)
        for (const CString& strPath : dialog.GetPathNames())
            OpenFile(strPath.c_str());
}

void CMainFrame::OnOpenSkyBox()
{
    CFileDialog dialog(true, ".skin", nullptr, OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, SKIN_FILTER, this);
    if (dialog.DoModal() != IDOK)
        return;
    const CString strPath = dialog.GetPathName();
    // Bypasses OpenFile, which would take the .skin for the model. The model, its save path and
    // the title have no part in this.
    if (!Bridge().OpenSky(strPath.c_str()))
        Report(strPath.c_str(), "스킨 로딩 실패");
}

/// false: there was nothing to save, the user cancelled, or it failed.
bool CMainFrame::SaveModel(bool bAskName)
{
    if (!Bridge().IsModelLoaded())
        return false;
    CString strPath = m_strSkinFile;
    // Nothing to write counts as success. If the file has disappeared since, it is written again
    // even without changes.
    if (!bAskName && !CTwMeshInfoMgr::GetInstance()->IsModified() && TwFileExists(strPath.c_str()))
        return true;
    if (bAskName || strPath.empty()) {
        if (strPath.empty()) {
            // The suggested name comes from the mesh: "d:\models\hero.tm" gives
            // "d:\models\HERO.SKIN". The pointer difference below requires GetFileNameFromPath to
            // return a pointer into the same text.
            strPath = ReplaceExtension(CTwMeshInfoMgr::GetInstance()->GetMeshFileName().c_str(), "skin");
            _strupr(strPath.data() + (GetFileNameFromPath(strPath.c_str()) - strPath.c_str()));   // the folder keeps its letters
        }
        CFileDialog dialog(false, "skin", strPath.c_str(), OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, SKIN_FILTER, this);
        if (dialog.DoModal() != IDOK)
            return false;
        strPath = FollowFileLink(dialog.GetPathName());
    }
    if (!Bridge().SaveSkin(strPath.c_str()))
        return false;
    // Taken over only after the file was written, so a failed "save as" leaves the former path and
    // title in force.
    m_strSkinFile = strPath;
    SetTitleFromPath(strPath.c_str());
    return true;
}

void CMainFrame::OnFileSave()
{
    CTwFxRichEditView::GetInstance()->SaveFx();   // one that stays as somebody else has it keeps back no model
    SaveModel(false);
}

static int AskToSave(const CString& strWhat)
{
    // Returns IDYES, IDNO or IDCANCEL. Callers must tell No from Cancel: No goes on without
    // saving, Cancel stops the action that asked.
    return AfxMessageBox(("(" + strWhat + ") 변경된 내용을 저장하시겠습니까?").c_str(), MB_YESNOCANCEL | MB_ICONQUESTION);
}

bool CMainFrame::SaveChangedModel()
{
    const CTwMeshInfoMgr& info = *CTwMeshInfoMgr::GetInstance();
    if (!info.IsModified())
        return true;
    const int nAnswer = AskToSave(m_strSkinFile.empty() ? info.GetMeshFileName() : m_strSkinFile);
    // True means "go ahead": No, or Yes with a successful save. Cancelling the file dialog after
    // Yes stops the action just like Cancel here.
    return nAnswer == IDYES ? SaveModel(false) : nAnswer == IDNO;
}

bool CMainFrame::SaveChanges()
{
    // The effect comes first, then the model. The entry is null when no effect is open; after No
    // the model is still asked about.
    const FxFileEntry* pFx = Bridge().GetFxEntry(Bridge().GetCurrentFx());
    if (pFx && pFx->bModified) {
        const int nAnswer = AskToSave(pFx->strPath);
        if (nAnswer == IDCANCEL || (nAnswer == IDYES && !CTwFxRichEditView::GetInstance()->SaveFx()))
            return false;
    }
    return SaveChangedModel();
}

// Animation bar

void CMainFrame::UpdateAnimationInfo()
{
    const int nCount = Bridge().GetAnimationCount();
    char szText[64];
    // The bridge counts from 0, the user from 1: the first of three shows "1/3", none at all shows
    // "0/0".
    snprintf(szText, sizeof(szText), "Cur Ani: %d/%d", nCount ? Bridge().GetCurrentAnimation() + 1 : 0, nCount);
    m_pAniInfo->SetWindowText(szText);
    // 100 frames give the range 0 to 99. Without an animation the length 0 would give -1, which
    // max turns into 0.
    m_pFrameSlider->SetRange(0, std::max(Bridge().GetAnimationLength() - 1, 0));
}

void CMainFrame::UpdateFrameInfo()
{
    const int nLength = Bridge().GetAnimationLength();
    const int nFrame = nLength ? Bridge().GetCurrentFrame() : 0;
    char szText[64];
    snprintf(szText, sizeof(szText), "Cur Frame: %d/%d", nLength ? nFrame + 1 : 0, nLength);
    m_pFrameInfo->SetWindowText(szText);
    // The slider counts from 0, unlike the text. Setting its position sends no WM_HSCROLL, so this
    // does not come back through OnHScroll.
    m_pFrameSlider->SetPos(nFrame);
}

void CMainFrame::OnPrevAnimation()
{
    Bridge().PrevAnimation();
    // The next or previous animation can have another length, so the range is renewed before the
    // position.
    UpdateAnimationInfo();
    UpdateFrameInfo();
}

void CMainFrame::OnNextAnimation()
{
    Bridge().NextAnimation();
    UpdateAnimationInfo();
    UpdateFrameInfo();
}

void CMainFrame::OnPrevFrame()
{
    Bridge().PrevFrame();
    UpdateFrameInfo();
}

void CMainFrame::OnNextFrame()
{
    Bridge().NextFrame();
    UpdateFrameInfo();
}

void CMainFrame::OnPlay() { Bridge().TogglePlay(); }
void CMainFrame::OnUpdatePlay(CCmdUI* pUI) { pUI->SetCheck(Bridge().IsPlaying()); }
void CMainFrame::OnLoop() { Bridge().ToggleLoop(); }
void CMainFrame::OnUpdateLoop(CCmdUI* pUI) { pUI->SetCheck(Bridge().IsLooping()); }

void CMainFrame::OnHScroll(UINT nCode, int nPosition, CWnd* pBar)
{
    if (pBar != m_pFrameSlider)
        return CToolMainFrame::OnHScroll(nCode, nPosition, pBar);
    // The position is read from the slider, because the message's own position is valid only for
    // the thumb-drag codes and not for arrow keys or clicks beside the thumb.
    Bridge().SetFrame(m_pFrameSlider->GetPos());
    UpdateFrameInfo();
}

// The change of text raises EN_CHANGE, and through OnFrameRate the number also reaches the view.
void CMainFrame::ShowFrameRate(int nFPS) { m_pFPS->SetWindowText(std::to_string(nFPS)); }

void CMainFrame::OnFrameRate()
{
    CTwMaterialToolView* pView = GetActive3DView();
    if (pView && Bridge().IsModelLoaded())
        pView->SetFrameRate(atoi(m_pFPS->GetWindowText().c_str()));
}

void CMainFrame::OnFrameRateStep(NMHDR* pHeader, LRESULT* pResult)
{
    // Subtracted, so an iDelta of -1 turns 40 into 41. The clamped number is only written to the
    // field; applying it is left to the EN_CHANGE that follows.
    const int nFPS = atoi(m_pFPS->GetWindowText().c_str()) - reinterpret_cast<const NMUPDOWN*>(pHeader)->iDelta;
    ShowFrameRate(std::clamp(nFPS, CTwMaterialToolView::LOWEST_FPS, CTwMaterialToolView::HIGHEST_FPS));
    *pResult = 0;
}

void CMainFrame::SetEditorLineInfo(int nLine, int nCount)
{
    // 4 is the position of ID_INDICATOR_LINE in the list that OnCreate gives to AddBars,
    // separators counted.
    constexpr int nPane = 4, nWidth = 110;
    char szText[64];
    snprintf(szText, sizeof(szText), "Line: %d / %d", nLine, nCount);
    m_StatusBar.SetPaneInfo(nPane, ID_INDICATOR_LINE, 0, nWidth);
    m_StatusBar.SetPaneText(nPane, szText);
}

// View

void CMainFrame::OnResetCamera() { Bridge().ResetCamera(); }

void CMainFrame::OnBackgroundColor()
{
    CColorDialog dialog(Bridge().GetBackgroundColor(), 0, this);
    if (dialog.DoModal() == IDOK)
        Bridge().SetBackgroundColor(dialog.GetColor());
}

void CMainFrame::OnLockCamera() { Bridge().SetCameraLocked(!Bridge().IsCameraLocked()); }
void CMainFrame::OnUpdateLockCamera(CCmdUI* pUI) { pUI->SetCheck(Bridge().IsCameraLocked()); }

static float GetScaleOf(UINT nUnit) { return nUnit == ID_UNIT_METRE ? 1 : 0.01f; }

void CMainFrame::OnUnit(UINT nID)
{
    const float fScale = GetScaleOf(nID);
    // The order matters: the bounds are computed under the new scale, and the camera is then reset
    // to suit them. A locked camera stays where it is.
    Bridge().SetUnitScale(fScale);
    Bridge().UpdateBounds();
    if (!Bridge().IsCameraLocked())
        Bridge().ResetCamera();
    // Stored in hundredths: 1 for centimetres, 100 for metres. Rounding keeps a product slightly
    // below 1 from becoming 0.
    RegWriteDWORD(HKEY_LOCAL_MACHINE, SETTINGS_KEY, VALUE_UNIT_SCALE, DWORD(std::lround(fScale * 100)));
}

// An exact comparison of floating-point numbers: the mark appears only if the current scale is
// precisely a value that GetScaleOf returns.
void CMainFrame::OnUpdateUnit(CCmdUI* pUI) { pUI->SetCheck(Bridge().GetUnitScale() == GetScaleOf(pUI->m_nID)); }

void CMainFrame::OnBloom()
{
    // Created at the first use and kept, so later calls only show it again. PlaceAside runs just
    // once, which leaves the dialog where the user has moved it since.
    if (!m_pPostProcessDlg) {
        m_pPostProcessDlg = std::make_unique<CPostProcessDlg>();
        m_pPostProcessDlg->Create(IDD_POST_PROCESS, this);
        PlaceAside(m_pPostProcessDlg.get());
    }
    m_pPostProcessDlg->ShowWindow(SW_SHOW);
}

void CMainFrame::OnUpdateBloom(CCmdUI* pUI) { pUI->SetCheck(Bridge().IsImageProcessOn()); }
void CMainFrame::OnLODDown() { CTwMeshInfoMgr::GetInstance()->DecreaseLOD(); }
void CMainFrame::OnLODUp() { CTwMeshInfoMgr::GetInstance()->IncreaseLOD(); }

// What needs a mesh

bool CMainFrame::HasMesh(const char* szOtherwise)
{
    // The warning is given here; callers simply leave on false.
    if (!Bridge().IsModelShown())
        AfxMessageBox(szOtherwise, MB_ICONWARNING);
    return Bridge().IsModelShown();
}

void CMainFrame::OnReloadTextures()
{
    if (HasMesh(NO_MESH))
        ReportTextures(CTwMeshInfoMgr::GetInstance()->ReloadTextures());
}

void CMainFrame::OnCheckDds()
{
    if (!HasMesh(NO_MESH))
        return;
    const CTwMeshInfoMgr& info = *CTwMeshInfoMgr::GetInstance();
    // Looks at file names only, not at contents, and stops at the first that does not end in .dds.
    // A sampler with an empty name counts as not DDS, while a mesh without samplers passes.
    for (int i = 0; i < info.GetSubMeshCount(); ++i)
        for (const CTwSamplerInfo& sampler : info.GetSubMesh(i).Samplers)
            if (!HasExtension(sampler.strFile, ".dds")) {
                MessageBox("DDS 가 아닌 텍스쳐가 있습니다 (실패)", RESULT, MB_OK | MB_ICONWARNING);
                return;
            }
    MessageBox("모두 DDS 입니다", RESULT);
}

void CMainFrame::OnBoneList(UINT nID)
{
    // Serves two commands: the flag is true for the TA list and false for the TM list. OnBoneTree
    // and OnMergeAni tell their pairs apart in the same way.
    if (HasMesh("파일을 먼저 로드해 주십시오..."))
        CTwBoneListDlg(nID == ID_BONE_LIST_TA, this).DoModal();
}

void CMainFrame::OnBoneTree(UINT nID)
{
    if (HasMesh("파일을 먼저 로드해 주십시오..."))
        CTwBoneListTreeDlg(nID == ID_BONE_TREE_TA, this).DoModal();
}

void CMainFrame::OnMergeAni(UINT nID)
{
    if (HasMesh(NO_MESH))
        CTwMergeAniDlg(nID == ID_MERGE_ANI_COMPARE, this).DoModal();
}

void CMainFrame::OnMergeLOD()
{
    if (HasMesh(NO_MESH))
        CTwMergeLODDlg(this).DoModal();
}

void CMainFrame::OnBoundingBox()
{
    // CTwMergeAniDlg2 is the dialog of the bounding box command; merging animations uses
    // CTwMergeAniDlg.
    if (HasMesh("편집할 TM 이 없습니다..."))
        CTwMergeAniDlg2(this).DoModal();
}
