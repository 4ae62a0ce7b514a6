/*
 * Answers the commands for files, views, navigation and playing by calling the workspace behind
 * Manager(), and itself keeps just two paths. m_strProject is where a plain save goes, and
 * m_strProposed is the name a dialog starts with. Both ways of opening share Open and differ in
 * what they do with the path afterwards. New and Open ask SaveModified before they replace the
 * work, and give up when it returns false.
 */
#include "QMFXToolDoc.h"
#include "FXToolManager.h"
#include "FXToolScene.h"
#include "GridScrollView.h"
#include "MainPaneView.h"
#include "PaneLink.h"
#include "TableColorView.h"
#include "TableGraphView.h"
#include "messages.h"
#include "resource.h"
#include "savefiles.h"
#include <algorithm>

namespace {

constexpr const char* FXW_FILTER = "FXW File (*.fxw)|*.fxw|All Files (*.*)|*.*||";
constexpr const char* TFX_FILTER = "TFX File (*.tfx)|*.tfx|All Files (*.*)|*.*||";

struct CommandValue
{
    UINT nCommand;
    int nValue;
};
// These rows serve twice: Map registers the handlers for each command, and ValueOf turns the
// command back into its value. A further view therefore needs a row here but no handler of its
// own.
constexpr CommandValue VIEW_COMMANDS[] = {
    {ID_VIEW_BACK, FXVIEW_BACK}, {ID_VIEW_BOTTOM, FXVIEW_BOTTOM},           {ID_VIEW_FRONT, FXVIEW_FRONT}, {ID_VIEW_LEFT, FXVIEW_LEFT},
    {ID_VIEW_TOP, FXVIEW_TOP},   {ID_VIEW_PERSPECTIVE, FXVIEW_PERSPECTIVE}, {ID_VIEW_RIGHT, FXVIEW_RIGHT},
};
constexpr CommandValue NAVIGATION_COMMANDS[] = {
    {ID_VIEW_SELECT, NAVIGATE_SELECT},     {ID_VIEW_ZOOM, NAVIGATE_ZOOM},
    {ID_VIEW_ZOOM_ALL, NAVIGATE_ZOOM_ALL}, {ID_VIEW_FIELD_OF_VIEW, NAVIGATE_FIELD_OF_VIEW},
    {ID_VIEW_PAN, NAVIGATE_PAN},           {ID_VIEW_ARC_ROTATE, NAVIGATE_ARC_ROTATE},
};

template <size_t N>
int ValueOf(const CommandValue (&rows)[N], UINT nCommand)
{
    // The search leaves out the last row and falls back on it, so the result can always be
    // dereferenced. Of the seven view rows six are compared; ID_VIEW_RIGHT matches none of them
    // and so lands on the seventh. An unknown command would get that value too.
    return std::find_if(rows, rows + N - 1, [=](const CommandValue& row) { return row.nCommand == nCommand; })->nValue;
}

/// With the file's name and the reason.
void ShowFileError(const char* szText, const char* szPath)
{
    ShowMessage(CString(szText) + "\n" + szPath + "\n" + Manager().GetError(), "QMFXTool");
}

}

const MsgMap& CQMFXToolDoc::Map()
{
    using Doc = CQMFXToolDoc;
    // The lambda runs once, at the first call, because the rows from the two tables have to be
    // appended before the map is built.
    static const MsgMap map = [] {
        // CommandRange covers every id from ID_PLAY_PREV to ID_PLAY_FORWARD, so the play commands
        // must keep adjacent numbers. ID_PLAY_REWIND has its own row and reaches the same handler.
        std::vector<MsgRow> rows = {
            Command<&Doc::OnFileNew>(ID_FILE_NEW),
            Command<&Doc::OnFileOpen>(ID_FILE_OPEN),
            Command<&Doc::OnFileSave>(ID_FILE_SAVE),
            Command<&Doc::OnFileSaveAs>(ID_FILE_SAVE_AS),
            Command<&Doc::OnExport>(ID_EXPORT),
            Command<&Doc::OnNothing>(ID_VIEW_ZOOM_EXTENTS),
            Command<&Doc::OnNothing>(ID_VIEW_ZOOM_EXTENTS_ALL),
            Command<&Doc::OnMaximize>(ID_VIEW_MAXIMIZE),
            Command<&Doc::OnShowGrid>(ID_SHOW_GRID),
            Update<&Doc::OnUpdateShowGrid>(ID_SHOW_GRID),
            Command<&Doc::OnDelete>(ID_DELETE),
            CommandRange<&Doc::OnPlay>(ID_PLAY_PREV, ID_PLAY_FORWARD),
            Command<&Doc::OnPlay>(ID_PLAY_REWIND),
            Update<&Doc::OnUpdatePlay>(ID_PLAY_STOP),
            Command<&Doc::OnLoop>(ID_PLAY_LOOP),
            Update<&Doc::OnUpdateLoop>(ID_PLAY_LOOP),
        };
        for (const CommandValue& row : VIEW_COMMANDS) {
            rows.push_back(Command<&Doc::OnView>(row.nCommand));
            rows.push_back(Update<&Doc::OnUpdateView>(row.nCommand));
        }
        for (const CommandValue& row : NAVIGATION_COMMANDS) {
            rows.push_back(Command<&Doc::OnNavigate>(row.nCommand));
            rows.push_back(Update<&Doc::OnUpdateNavigate>(row.nCommand));
        }
        return MsgMap(CDocument::Map, rows);
    }();
    return map;
}

// Files

void CQMFXToolDoc::SetProject(const char* szPath)
{
    // With both paths equal, the next save writes here without asking. Called only after a load or
    // save has succeeded.
    m_strProject = m_strProposed = szPath;
    AfxGetMainWnd()->SetWindowText(m_strProject + " - QMFXTool");
    AfxGetApp()->AddToRecentFileList(szPath);
}

void CQMFXToolDoc::ForgetProject()
{
    m_strProject.clear();
    m_strProposed.clear();
    AfxGetMainWnd()->SetWindowText("Untitled - QMFXTool");
}

bool CQMFXToolDoc::Open(const char* szPath)
{
    // Saves for this path are dealt with before the file is noted and read, so the order of these
    // three steps matters.
    FinishSavesFor(szPath);
    NoteFile(szPath);   // as it is before it is read
    if (!Manager().LoadProject(szPath)) {
        NoteFile(szPath, false);
        // A failed load that leaves something in the workspace also leaves the project's path, so
        // that work can still be saved where it belongs.
        if (Manager().IsEmpty())
            ForgetProject();   // an empty workspace must not be saved over it
        ShowFileError("파일 읽기 실패!!", szPath);
        return false;
    }
    Manager().TellFilesNotShown();
    return true;
}

/// From the recent files, the command line, or dropped on the window. Saving then asks for a name.
bool CQMFXToolDoc::OnOpenDocument(const char* szPath)
{
    if (!Open(szPath))
        return false;
    // SetProject is left out on purpose of the path: an empty m_strProject sends OnFileSave to the
    // dialog, which starts with m_strProposed.
    m_strProject.clear();
    m_strProposed = szPath;
    return true;
}

bool CQMFXToolDoc::SaveModified()
{
    if (Manager().IsModified()) {
        const int nAnswer = AfxMessageBox("Save the changes to the project?", MB_YESNOCANCEL | MB_ICONQUESTION);
        if (nAnswer == IDYES)
            OnFileSave();
        // The modified flag is asked again because OnFileSave returns nothing: a cancelled dialog
        // or a failed save leaves it set, as does the answer Cancel. Each of these stops the
        // caller, while No lets it go on and lose the changes.
        if (nAnswer != IDNO && Manager().IsModified())
            return false;
    }
    // The generator is asked even if the project is unmodified, and any answer but 0 stops the
    // caller.
    return Manager().SendToGenerator(WM_FX_ASK_TO_SAVE) == 0;
}

void CQMFXToolDoc::OnFileNew()
{
    if (!SaveModified())
        return;
    Manager().Reset(true);
    ForgetProject();
}

void CQMFXToolDoc::OnFileOpen()
{
    CFileDialog dialog(true, "fxw", nullptr, OFN_FILEMUSTEXIST | OFN_HIDEREADONLY, FXW_FILTER, AfxGetMainWnd());
    dialog.m_strTitle = "Open Tarnwell Studios FX Tool File";
    // The file is chosen first, so cancelling the dialog brings no question about saving.
    if (dialog.DoModal() != IDOK || !SaveModified())
        return;
    const CString strPath = FollowFileLink(dialog.GetPathName());
    if (Open(strPath.c_str()))
        SetProject(strPath.c_str());
}

void CQMFXToolDoc::Save(const char* szPath)
{
    // The path changes only on success; after a failed save under a new name the project keeps its
    // old one.
    if (Manager().SaveProject(szPath))
        SetProject(szPath);
}

void CQMFXToolDoc::OnFileSave()
{
    // Save gets a copy of the path, because SetProject overwrites m_strProject while it still uses
    // the pointer passed to it.
    if (m_strProject.empty())
        OnFileSaveAs();
    else
        Save(CString(m_strProject).c_str());
}

void CQMFXToolDoc::OnFileSaveAs()
{
    CFileDialog dialog(false, "fxw", m_strProposed.c_str(), OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, FXW_FILTER, AfxGetMainWnd());
    dialog.m_strTitle = "Save Tarnwell Studios FX Tool File";
    if (dialog.DoModal() == IDOK)
        Save(FollowFileLink(dialog.GetPathName()).c_str());
}

void CQMFXToolDoc::OnExport()
{
    // The last extension is replaced: "fire.fxw" is offered as "fire.tfx". A path with no dot
    // gives npos, so substr keeps it whole and the extension is added.
    const CString strName = m_strProposed.empty() ? "" : m_strProposed.substr(0, m_strProposed.rfind('.')) + ".tfx";
    CFileDialog dialog(false, "tfx", strName.c_str(), OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, TFX_FILTER, AfxGetMainWnd());
    dialog.m_strTitle = "Export Tarnwell Studios FX File";
    if (dialog.DoModal() != IDOK)
        return;
    const CString strPath = FollowFileLink(dialog.GetPathName());
    // An export can return false with no error text, and then no message appears.
    if (!Manager().Export(strPath) && !Manager().GetError().empty())
        ShowFileError("파일 쓰기 실패!!", strPath.c_str());
}

// View

void CQMFXToolDoc::OnView(UINT nCommand)
{
    if (CFXToolScene* pScene = Manager().GetScene())
        pScene->SetView(ValueOf(VIEW_COMMANDS, nCommand));
}

void CQMFXToolDoc::OnUpdateView(CCmdUI* pUI)
{
    CFXToolScene* pScene = Manager().GetScene();
    // Without a scene none of the views is marked, and the pointer is not followed.
    pUI->SetRadio(pScene && pScene->GetActiveView().nKind == ValueOf(VIEW_COMMANDS, pUI->m_nID));
}

void CQMFXToolDoc::OnNavigate(UINT nCommand) { Manager().SetNavigationMode(ValueOf(NAVIGATION_COMMANDS, nCommand)); }

void CQMFXToolDoc::OnUpdateNavigate(CCmdUI* pUI)
{
    pUI->SetCheck(Manager().GetNavigationMode() == ValueOf(NAVIGATION_COMMANDS, pUI->m_nID));
}

void CQMFXToolDoc::OnMaximize()
{
    CFXToolScene* pScene = Manager().GetScene();
    if (!pScene)
        return;
    pScene->SetMaximised(!pScene->IsMaximised());
    Manager().DeviceReset();
}

void CQMFXToolDoc::OnShowGrid()
{
    Manager().SetShowGrid(!Manager().GetShowGrid());
    SendToPane(ID_PANE_PROPERTIES, WM_FX_SHOW_PAGE, 0, -1);   // the page may show this setting
    Manager().RedrawScene();
}

void CQMFXToolDoc::OnUpdateShowGrid(CCmdUI* pUI) { pUI->SetCheck(Manager().GetShowGrid()); }

/// What is selected where the focus is.
void CQMFXToolDoc::OnDelete()
{
    // The type of the focused window decides. Keys in the main pane are deleted through the
    // workspace, grids and tables get ID_REMOVE themselves, and a tree passes it to its parent.
    // With no focus every cast gives null and nothing happens.
    CWnd* pFocus = CWnd::GetFocus();
    if (dynamic_cast<CMainPaneView*>(pFocus))
        Manager().DeleteSelectedKeys();
    else if (dynamic_cast<CGridScrollView*>(pFocus) || dynamic_cast<CTableGraphView*>(pFocus) || dynamic_cast<CTableColorView*>(pFocus))
        pFocus->SendMessage(WM_COMMAND, ID_REMOVE);
    else if (dynamic_cast<CXTTreeCtrl*>(pFocus))
        pFocus->GetParent()->SendMessage(WM_COMMAND, ID_REMOVE);
}

// Playing

void CQMFXToolDoc::OnPlay(UINT nCommand)
{
    // The longest effect supplies the frame count and current frame for the steps below; without
    // an effect there is nothing to play.
    const CToolFXObject* pObject = Manager().GetLongestEffect();
    if (!pObject)
        return;
    // Remembered before pausing, since the last branch needs the state from before. A command
    // without a branch of its own thus only pauses when something was playing, and starts playing
    // otherwise.
    const bool bPlaying = Manager().AnyPlaying();
    if (bPlaying)
        Manager().PauseAll();
    const int nFrames = int(pObject->GetTotalFrames()), nFrame = int(pObject->GetCurrentFrame());
    if (nCommand == ID_PLAY_REWIND)
        Manager().GoToFrame(0);
    else if (nCommand == ID_PLAY_PREV)
        Manager().GoToFrame(nFrame - 1);
    else if (nCommand == ID_PLAY_NEXT)
        Manager().GoToFrame(nFrame + 1 > nFrames ? 0 : nFrame + 1);
    else if (nCommand == ID_PLAY_FORWARD)
        Manager().GoToFrame(nFrames);
    else if (!bPlaying)
        Manager().TogglePlay();
    Manager().RedrawScene();
}

// Checked as soon as one effect plays, the same test by which OnPlay decides whether to pause.
void CQMFXToolDoc::OnUpdatePlay(CCmdUI* pUI) { pUI->SetCheck(Manager().AnyPlaying()); }
void CQMFXToolDoc::OnLoop() { Manager().SetLoop(!Manager().GetLoop()); }
void CQMFXToolDoc::OnUpdateLoop(CCmdUI* pUI) { pUI->SetCheck(Manager().GetLoop()); }
