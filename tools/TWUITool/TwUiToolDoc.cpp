#include "TwUiToolDoc.h"
#include "ControlTypeView.h"
#include "EngineReport.h"
#include "FontAttrListView.h"
#include "LayoutReferences.h"
#include "LocalDlg.h"
#include "MainFrm.h"
#include "PropertySource.h"
#include "TextTableDlg.h"
#include "TextTableSet.h"
#include "TwLanguage.h"
#include "TwUiFontAttrManager.h"
#include "TwUiHandle.h"
#include "TwUiImageCtrl.h"
#include "TwUiLoader.h"
#include "TwUiPicture.h"
#include "TwUiStore.h"
#include "TwUiSystem.h"
#include "TwUiTableFile.h"
#include "TwUiToolView.h"
#include "TwUiUVManager.h"
#include "WindowTools.h"
#include "filenames.h"
#include "filereport.h"
#include "resource.h"
#include "savefiles.h"
#include "tpGrammer.h"
#include "twkernel.h"
#include <algorithm>

constexpr const char* NO_FILE = "*.uit";

static bool IsLayoutMode() { return CControlTypeView::GetMode() == EDITMODE_TOOLBOX; }

const MsgMap& CTwUiToolDoc::Map()
{
    using Doc = CTwUiToolDoc;
    static const MsgMap map{CDocument::Map,
                            {Command<&Doc::OnFileOpen>(ID_FILE_OPEN),
                             Command<&Doc::OnFileSave>(ID_FILE_SAVE),
                             Command<&Doc::OnEditCopy>(ID_EDIT_COPY),
                             Command<&Doc::OnEditCut>(ID_EDIT_CUT),
                             Command<&Doc::OnEditPaste>(ID_EDIT_PASTE),
                             Command<&Doc::OnEditDelete>(ID_EDIT_DELETE),
                             Command<&Doc::Undo>(ID_EDIT_UNDO),
                             Command<&Doc::Redo>(ID_EDIT_REDO),
                             CommandRange<&Doc::OnAlign>(ID_ALIGN_LEFT, ID_SAME_SIZE),
                             CommandRange<&Doc::OnEditingMode>(ID_MODE_TOOLBOX, ID_MODE_FONT),
                             CommandRange<&Doc::OnEditingMode>(ID_MODE_IMAGE, ID_MODE_TEXTURE),
                             Command<&Doc::OnTextTable>(ID_TEXT_TABLE),
                             CommandRange<&Doc::OnZoomTool>(ID_ZOOM_IN, ID_ZOOM_OUT),
                             Update<&Doc::OnUpdateLayoutMode>(ID_FILE_NEW),
                             Update<&Doc::OnUpdateLayoutMode>(ID_FILE_OPEN),
                             UpdateRange<&Doc::OnUpdateSave>(ID_FILE_SAVE, ID_FILE_SAVE_AS),
                             UpdateRange<&Doc::OnUpdateLayoutMode>(ID_EDIT_COPY, ID_EDIT_CUT),
                             Update<&Doc::OnUpdatePaste>(ID_EDIT_PASTE),
                             Update<&Doc::OnUpdateLayoutMode>(ID_EDIT_DELETE),
                             Update<&Doc::OnUpdateUndo>(ID_EDIT_UNDO),
                             Update<&Doc::OnUpdateRedo>(ID_EDIT_REDO),
                             UpdateRange<&Doc::OnUpdateLayoutMode>(ID_ALIGN_LEFT, ID_SAME_SIZE),
                             UpdateRange<&Doc::OnUpdateEditingMode>(ID_MODE_TOOLBOX, ID_MODE_FONT),
                             UpdateRange<&Doc::OnUpdateEditingMode>(ID_MODE_IMAGE, ID_MODE_TEXTURE),
                             UpdateRange<&Doc::OnUpdateZoomTool>(ID_ZOOM_IN, ID_ZOOM_OUT)}};
    return map;
}

CTwUiToolDoc::CTwUiToolDoc() : m_strFile(NO_FILE) {}

CTwUiToolDoc::~CTwUiToolDoc()
{
    m_Clipboard.clear();
    ClearHistory();
    g_UiUV.Clear();
    g_TextTableSet.Destroy();
    if (TwUiSystem::HasInstance())
        delete TwUiSystem::GetInstance();
    TwUiCheckHandles();
}

void CTwUiToolDoc::ChooseLanguage()
{
    CLocalDlg dialog;
    dialog.DoModal();
    g_Language.SetLanguage(dialog.m_nLanguage);
    m_bLanguageChosen = true;
    CMainFrame::Get()->SetStatusText(ID_INDICATOR_LANGUAGE, (CString("Localized : ") + g_Language.GetCode()).c_str());
    CControlTypeView::Get()->UpdateToolboxItems();
}

void CTwUiToolDoc::OnSystemReady()
{
    CEngineReport();   // of the start
    m_Tables.NoteAll();
    TwClearAssertText();   // an empty text is reported when the user saves it
    for (const auto& [path, nLine] : tpGrammer::s_damaged)
        ReportFile(path, "The file cannot be read to its end. Saving would lose the rest.",
                   "Line " + std::to_string(nLine) + " is damaged.");
    PartTexts();
    const CString strFile = std::exchange(m_strFile, NO_FILE);
    if (strFile == NO_FILE || !OnOpenDocument(strFile.c_str()))
        OnNewDocument();
}

// Files

void CTwUiToolDoc::ClearLayout()
{
    CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES);
    TwUiSystem* pSystem = TwUiSystem::GetInstance();
    pSystem->DestroyAllWindows();
    pSystem->pLoader->Clear();
    pSystem->m_selection.clear();
    CMainFrame::SendToPane(ID_PANE_SCENE_LIST, UWM_SCENE_RESET);
}

void CTwUiToolDoc::ClearHistory()
{
    m_RedoStack.clear();
    m_UndoStack.clear();
    m_CutClasses.clear();
}

/// A new history begins with what is shown.
static void ShowNewLayout()
{
    CMainFrame::SendToPane(ID_PANE_OPERATION_TYPE, UWM_RESET_TOOLBOX);
    CTwUiToolView::NotifySelection();
    CTwUiToolView::Redraw();
    if (const CString strOthers = ReportOtherFiles(); !strOthers.empty())
        ShowWarning(strOthers);
}

bool CTwUiToolDoc::OnNewDocument()
{
    if (!CDocument::OnNewDocument())
        return false;
    if (!TwUiSystem::HasInstance())
        return true;
    ClearLayout();
    ClearHistory();
    Kernel().ReloadTextures();   // pictures show as they are now
    g_UiUV.LoadMissingPictures();
    LoadClasses();
    TakeSnapshot();
    m_nChanges = 0;
    m_strFile = NO_FILE;
    ShowNewLayout();
    return true;
}

void CTwUiToolDoc::OnFileOpen()
{
    if (!SaveModified())
        return;
    const CString strFile = ShowFileDialog(true, "Open UiTool File", "UiTool Formats|*.uit|All Files|*.*||", NO_FILE);
    if (!strFile.empty())
        FinishSavesFor(strFile);
    if (!strFile.empty() && OnOpenDocument(strFile.c_str()))
        SetPathName(strFile.c_str());
}

/// The user is told of a file without layers, and of lines that cannot be read. false: it is not to be opened.
static bool CheckLayoutFile(const char* szPath)
{
    TwUiLoader loader;
    loader.LoadFile(szPath);
    const bool bWhole = loader.GetErrorLine() == 0;
    NoteFile(szPath, bWhole);   // saving would lose the rest
    if (bWhole)
        return true;
    const CString strWhere = CString(szPath) + "\nLine " + std::to_string(loader.GetErrorLine()) + " cannot be read.";
    const bool bUsable = !loader.GetClasses().empty();
    AfxMessageBox((strWhere + (bUsable ? "\nThe layout is shown without it." : "\nThe file is not a layout.")).c_str(),
                  MB_OK | MB_ICONWARNING);
    return bUsable;
}

static void TellUnknownFonts(const char* szPath)
{
    CString strNames;
    for (const std::string& name : FindReferences(REFERENCE_FONT, ReadLayout(szPath))) {
        if (name != g_UiFontAttr.GetAttrName(-1) && !g_UiFontAttr.HasName(name.c_str()))
            strNames += '\n' + name;
    }
    if (!strNames.empty())
        AfxMessageBox((CString(szPath) + "\nThese font looks are in no table. Saving the layout loses them:\n" + strNames).c_str(),
                      MB_OK | MB_ICONWARNING);
}

bool CTwUiToolDoc::OnOpenDocument(const char* szPath)
{
    if (!CDocument::OnOpenDocument(szPath))
        return false;
    if (!TwUiSystem::HasInstance()) {   // the program has just been started with it
        m_strFile = szPath;
        return true;
    }
    if (!CheckLayoutFile(szPath))
        return false;
    ClearLayout();
    ClearHistory();              // it holds the old pictures, also against new ones of their names
    Kernel().ReloadTextures();   // pictures show as they are now
    g_UiUV.LoadMissingPictures();
    LoadClasses(szPath);
    TwUiSystem* pSystem = TwUiSystem::GetInstance();
    pSystem->LoadFile(szPath);
    for (const auto& [hClass, pItem] : pSystem->pLoader->GetClasses()) {
        if (pItem->nType != TwUiTYPE_LAYER)
            continue;
        const TwUiHandle hLayer = pSystem->CreateWindowFromClass(hClass, -1, -1);
        CMainFrame::SendToPane(ID_PANE_SCENE_LIST, UWM_SCENE_ADD_LAYER, WPARAM(hLayer));
    }
    pSystem->pLoader->Clear();   // the windows have it all; new ones begin empty
    CMainFrame::SendToPane(ID_PANE_SCENE_LIST, UWM_SCENE_RESELECT);
    TakeSnapshot();
    m_nChanges = 0;
    m_strFile = szPath;
    ShowNewLayout();
    TellUnknownFonts(szPath);
    return true;
}

void CTwUiToolDoc::LoadClasses(const char* szLayout)
{
    g_UiClassID.Load();
    m_Tables.NoteClasses();
    std::string all = szLayout ? ReadLayout(szLayout) : "";   // it may lie in another folder
    for (const auto& [strLayout, text] : ReadLayouts())
        all += text;
    for (const LayoutWindow& window : FindWindows(all))
        TwUiClassIDManager::s_used.insert(window.nClass);
    PartScenes();
    if (szLayout)
        AddWindows(g_UiClassID, ReadLayout(szLayout), true);
}

void CTwUiToolDoc::OnFileSave()
{
    if (SaveLayout())
        SaveTables();   // those that were kept back for a question
}

void CTwUiToolDoc::TakeOverTables()
{
    if (!ReadTables())
        return;
    PartTexts();
    ShowTables();
}

bool CTwUiToolDoc::ReadTables(int* pFont)
{
    return m_Tables.TakeOver([=, this](LayoutReference kind) {
        std::vector<int*> numbers = GetReferences(kind);
        if (kind == REFERENCE_FONT)
            numbers.push_back(&g_nCurFontAttr);
        if (kind == REFERENCE_FONT && pFont)
            numbers.push_back(pFont);
        return numbers;
    });
}

void CTwUiToolDoc::ShowTables()
{
    UpdateTexts();
    CFontAttrListView::Get()->Refresh();
    if (IsLayoutMode())
        CTwUiToolView::NotifySelection();
    else if (CControlTypeView::GetMode() == EDITMODE_TEXTURE)
        CMainFrame::SendToPane(ID_PANE_TEXTURE_LIST, UWM_REFRESH_TEXTURE_LIST);
    CTwUiToolView::Redraw();
}

bool CTwUiToolDoc::TakeOverClasses()
{
    std::vector<const TwUiClassIDManager*> history;
    for (const std::vector<UndoSnapshot>* pStack : {&m_UndoStack, &m_RedoStack})
        for (const UndoSnapshot& snapshot : *pStack)
            history.push_back(&snapshot.classes);
    std::map<int, int> moved;
    if (m_Tables.TakeOverClasses(m_strFile, history, moved)) {
        RenumberClasses(moved);
        return true;
    }
    const CString strText = TwUiGetMenuPath("TwUiClassID.txt") +
                            "\nThe names of windows in this file cannot be read to their end. Replace them by those that are known here?\n"
                            "After a no the layout is saved without them.";
    if (AfxMessageBox(strText.c_str(), MB_YESNO | MB_DEFBUTTON2 | MB_ICONWARNING) != IDYES)
        return false;
    m_Tables.AllowClasses();
    return true;
}

bool CTwUiToolDoc::OnSaveDocument(const char* szPath)
{
    TakeOverTables();
    const bool bClasses = TakeOverClasses();
    const CTableFiles::Texts tables = m_Tables.GetTexts(bClasses, false);
    const bool bSaved = SaveFiles(szPath, [&] { return TwUiSystem::GetInstance()->pStore->Save(szPath) && CTableFiles::Write(tables); });
    if (bSaved)
        m_Tables.OnSaved(tables);
    if (bSaved && _stricmp(szPath, m_strFile.c_str()) == 0)   // also when "Save As" took the open file
        m_nChanges = 0;
    CTwUiToolView::Redraw();   // "Save As" puts the copy's name into the title, but work goes on in the old file
    return bSaved;
}

bool CTwUiToolDoc::SaveTables()
{
    TakeOverTables();
    for (const bool bUnseen : {false, true}) {
        const CTableFiles::Texts tables = m_Tables.GetTexts(false, bUnseen);
        if (tables.empty())
            continue;
        if (!SaveFiles(tables.begin()->first, [&] { return CTableFiles::Write(tables); }))
            return false;
        m_Tables.OnSaved(tables);
    }
    return true;
}

bool CTwUiToolDoc::RenameFont(int& nAttr, const CString& strName)
{
    const bool bChanged = ReadTables(&nAttr);
    const bool bRenamed = RenameFontEverywhere(nAttr, strName);
    if (bChanged)
        ShowTables();
    return bRenamed;
}

bool CTwUiToolDoc::RenameFontEverywhere(int nAttr, const CString& strName)
{
    if (g_UiFontAttr.HasName(strName.c_str()) || strName == g_UiFontAttr.GetAttrName(-1)) {   // which stands for none
        ShowWarning("The " + strName + " already there is a name which is.");
        return false;
    }
    const CString strOld = g_UiFontAttr.GetAttrName(nAttr);
    std::vector<CString> layouts = FindLayouts(REFERENCE_FONT, {strOld});
    std::erase_if(layouts, [](const CString& strLayout) { return _access(strLayout.c_str(), 0) != 0; });   // the open one follows by itself
    g_UiFontAttr.SetName(nAttr, strName.c_str());
    if (layouts.empty())
        return true;
    const CString strText = "These layouts use " + strOld + ":\n" + ListLines(layouts) + "\n\nThey are saved with the name " + strName +
                            ", and the tables with them. Rename it?";
    const auto write = [&] { return RenameFontInLayouts(layouts, strOld, strName); };
    if (AfxMessageBox(strText.c_str(), MB_YESNO | MB_ICONQUESTION) == IDYES &&
        SavePartsOfLayouts(layouts, write, m_Tables.GetTexts(false, true)))
        return true;
    g_UiFontAttr.SetName(nAttr, strOld.c_str());
    return false;
}

bool CTwUiToolDoc::SavePartsOfLayouts(const std::vector<CString>& layouts, const std::function<bool()>& write,
                                      const CTableFiles::Texts& tables)
{
    std::vector<CString> unseen;
    std::copy_if(layouts.begin(), layouts.end(), std::back_inserter(unseen),
                 [](const CString& strLayout) { return IsFileUnseen(strLayout.c_str()); });
    const auto note = [&](bool bSeen) {
        for (const CString& strLayout : unseen)
            NoteFile(strLayout.c_str(), bSeen);
    };
    note(true);
    const bool bSaved = SaveFiles(layouts[0], [&] { return write() && CTableFiles::Write(tables); });
    note(false);
    if (bSaved)
        m_Tables.OnSaved(tables);
    return bSaved;
}

bool CTwUiToolDoc::SaveLayout()
{
    CTwUiToolView::EndKeyMove();
    if (!IsModified() && (m_strFile == NO_FILE || TwFileExists(m_strFile.c_str())))
        return SaveTables();
    CString strFile = m_strFile;
    if (strFile == NO_FILE)
        strFile = ShowFileDialog(false, "Save UiTool File", "UiTool Formats|*.uit|All Files|*.*||", NO_FILE);
    if (strFile.empty() || !OnSaveDocument(strFile.c_str()))
        return false;
    m_strFile = strFile;
    SetPathName(m_strFile.c_str());
    m_nChanges = 0;
    CTwUiToolView::Redraw();
    return true;
}

bool CTwUiToolDoc::SaveModified()
{
    CTwUiToolView::EndKeyMove();
    if (IsModified()) {
        const CString strText = "The " + m_strFile + " the contents of file was changed. \nIt stores the contents which is changed?";
        const int nAnswer = AfxGetMainWnd()->MessageBox(strText.c_str(), "Warning!!", MB_YESNOCANCEL | MB_ICONWARNING);
        if (nAnswer == IDCANCEL || (nAnswer == IDYES && !SaveLayout()))
            return false;
    }
    return !m_bLanguageChosen || !m_Tables.IsChanged() || SaveTables() ||
           AfxMessageBox("Texts, fonts or texture pieces could not be saved. Go on without saving them?",
                         MB_YESNO | MB_DEFBUTTON2 | MB_ICONWARNING) == IDYES;
}

void CTwUiToolDoc::UpdateTitle()
{
    const CString strTitle = "TwUiTool - " + m_strFile + (IsModified() ? "*" : "");
    if (AfxGetMainWnd()->GetWindowText() != strTitle)
        AfxGetMainWnd()->SetWindowText(strTitle);
}

CString CTwUiToolDoc::ShowFileDialog(bool bOpen, const char* szTitle, const char* szFilter, const char* szFileName)
{
    const char* szExtension = szFileName[0] == '*' ? szFileName + 1 : nullptr;
    const DWORD nFlags = OFN_HIDEREADONLY | (bOpen ? OFN_FILEMUSTEXIST : OFN_OVERWRITEPROMPT);
    CFileDialog dialog(bOpen, szExtension, szFileName, nFlags, szFilter, AfxGetMainWnd());
    dialog.m_strTitle = szTitle;
    static CString strLayouts = ".\\data";   // where the last layout was chosen
    const bool bLayout = strcmp(szFileName, NO_FILE) == 0;
    dialog.m_strInitialDir = bLayout ? strLayouts : ".\\data";
    if (dialog.DoModal() != IDOK)
        return {};
    const CString strPath = dialog.GetPathName();
    if (bLayout)
        strLayouts = strPath.substr(0, strPath.size() - dialog.GetFileName().size());
    return strPath;
}

/// Whether a page or another control shows the picture; the history may hold it, too.
static bool IsPictureUsed(int nPicture, const TwUiWindow* pExcept)
{
    const auto shows = [=](const TwUiWindow* pWindow) {
        const auto* pImage = dynamic_cast<const TwUiImageCtrl*>(pWindow);
        return pImage && pImage != pExcept && pImage->m_nTexture == nPicture;
    };
    const std::vector<TwUiWindow*>& layers = TwUiSystem::GetInstance()->m_windows;
    return g_UiUV.GetTextureName(nPicture) || std::any_of(layers.begin(), layers.end(), [&](const TwUiWindow* pLayer) {
               return std::any_of(pLayer->m_children.begin(), pLayer->m_children.end(), shows);
           });
}

/// Tells the user why the picture cannot be shown.
static bool CheckImageFile(const CString& strPath, bool bLocal, const TwUiWindow* pFor)
{
    constexpr size_t nLongest = sizeof TwUiImageCtrl::m_szFileName - 1;
    CString strName = MakeDataPath(strPath.c_str(), bLocal);
    const char* szRefusal = nullptr;   // what is shown later would not be what was chosen
    if (pFor && strName.size() > nLongest)
        szRefusal = "This path is too long for a control. Copy the picture into the folder \"data\\Interface\", or give it a shorter name.";
    else if (strName.find('"') != CString::npos)
        szRefusal = "A path with \" in it cannot be saved. Give the picture another name.";
    else if (!IsSameFile(Kernel().GetFullName(MakeDataPath(strPath.c_str(), false).c_str()), strPath.c_str()))
        szRefusal = "This picture lies in another folder \"data\". Copy it into the one of this program.";
    else if (bLocal && !TwUiLocalizePath(strName.data()))
        szRefusal = "Every language would show this picture. For one of its own, each needs a folder and a name with its code, like "
                    "Interface\\ENG\\Sign_ENG.tga and Interface\\KOR\\Sign_KOR.tga.";
    if (szRefusal) {
        ShowWarning(strName + '\n' + szRefusal);
        return false;
    }
    Kernel().TakeOtherFiles();
    const int nPicture = TwUiLoadPicture(strName.c_str());
    const CString strOthers = ReportOtherFiles();
    const bool bNameUsed = !strOthers.empty() && IsPictureUsed(nPicture, pFor);
    Kernel().ReleaseTexture(nPicture);
    if (nPicture == -1)
        ShowWarning("The " + strPath + " there is a problem to the file which is.");
    else if (bNameUsed)
        ShowWarning(strOthers);
    else if (strName.find(':') != CString::npos)
        ShowWarning(strPath +
                    "\nThis picture lies outside the folder \"data\", and no other computer will show it. Copy it to \"data\\Interface\" "
                    "and choose it there.");
    g_bForceLoadTexture = !strOthers.empty() && !bNameUsed;   // or it would be the other one
    return nPicture != -1 && !bNameUsed;
}

CTwUiToolDoc::ImageFile CTwUiToolDoc::ChooseImageFile(const TwUiWindow* pFor)
{
    const int nLocal =
        AfxGetMainWnd()->MessageBox("Is this Texture the Texture it uses from the local?", "Warning!!", MB_YESNOCANCEL | MB_ICONQUESTION);
    if (nLocal == IDCANCEL)
        return {};
    const CString strPath = ShowFileDialog(
        true, "Open Image File", "DDS Formats|*.dds|tga Formats|*.tga|jpg Formats|*.jpg|bmp Formats|*.bmp|All Files|*.*||", "*.dds");
    return strPath.empty() || !CheckImageFile(strPath, nLocal == IDYES, pFor) ? ImageFile() : ImageFile{strPath, nLocal == IDYES};
}

// Commands

void CTwUiToolDoc::OnEdited()
{
    TakeSnapshot();
    CTwUiToolView::NotifySelection();
    CTwUiToolView::Redraw();
}

void CTwUiToolDoc::OnEditCut()
{
    if (GetChosenWindows().empty())
        return;
    CopySelection(true);
    DeleteSelection();
    OnEdited();
}

void CTwUiToolDoc::OnEditPaste()
{
    PasteClipboard();
    OnEdited();
}

/// A scene has the focus when nothing else was chosen, as after a control was deleted.
static bool ConfirmScenes(const std::vector<TwUiWindow*>& windows)
{
    CString strScenes;
    for (const TwUiWindow* pWindow : windows)
        if (!pWindow->m_pParent && !pWindow->m_children.empty())
            strScenes += GetClassName(*pWindow) + CString("\n");
    return strScenes.empty() ||
           AfxMessageBox((strScenes + "\nDelete the scene with all that is in it?").c_str(), MB_YESNO | MB_ICONQUESTION) == IDYES;
}

void CTwUiToolDoc::OnEditDelete()
{
    const std::vector<TwUiWindow*> windows = GetChosenWindows();
    if (windows.empty() || !ConfirmScenes(windows))
        return;
    DeleteSelection();
    OnEdited();
}

void CTwUiToolDoc::OnAlign(UINT nID)
{
    constexpr struct
    {
        UINT nID;
        AlignCode nCode;
    } commands[] = {{ID_ALIGN_LEFT, ALIGN_LEFT},
                    {ID_ALIGN_RIGHT, ALIGN_RIGHT},
                    {ID_ALIGN_TOP, ALIGN_TOP},
                    {ID_ALIGN_BOTTOM, ALIGN_BOTTOM},
                    {ID_CENTER_HORIZONTAL, CENTER_HORIZONTAL},
                    {ID_CENTER_VERTICAL, CENTER_VERTICAL},
                    {ID_SAME_WIDTH, SAME_WIDTH},
                    {ID_SAME_HEIGHT, SAME_HEIGHT},
                    {ID_SAME_SIZE, SAME_SIZE}};
    for (const auto& command : commands) {
        if (command.nID == nID)
            AlignSelection(command.nCode);
    }
}

static int GetModeOfCommand(UINT nID)
{
    constexpr UINT commands[] = {ID_MODE_TOOLBOX, ID_MODE_FONT, ID_MODE_TEXTURE, ID_MODE_IMAGE};
    return int(std::find(std::begin(commands), std::end(commands), nID) - commands);
}

void CTwUiToolDoc::OnEditingMode(UINT nID) { CControlTypeView::Get()->SetEditingMode(GetModeOfCommand(nID)); }

void CTwUiToolDoc::OnTextTable()
{
    CTextTableDlg(AfxGetMainWnd()).DoModal();
    UpdateTexts();
    CTwUiToolView::Redraw();
}

void CTwUiToolDoc::OnZoomTool(UINT nID)
{
    const ZoomTool tool = nID == ID_ZOOM_IN ? ZOOM_IN : ZOOM_OUT;
    m_nZoomTool = m_nZoomTool == tool ? ZOOM_OFF : tool;
}

void CTwUiToolDoc::OnUpdateLayoutMode(CCmdUI* pUI) { pUI->Enable(IsLayoutMode()); }
void CTwUiToolDoc::OnUpdateSave(CCmdUI* pUI) { pUI->Enable(m_bLanguageChosen); }
void CTwUiToolDoc::OnUpdatePaste(CCmdUI* pUI) { pUI->Enable(IsLayoutMode() && !m_Clipboard.empty()); }
void CTwUiToolDoc::OnUpdateUndo(CCmdUI* pUI) { pUI->Enable(IsLayoutMode() && (m_UndoStack.size() > 1)); }
void CTwUiToolDoc::OnUpdateRedo(CCmdUI* pUI) { pUI->Enable(IsLayoutMode() && !m_RedoStack.empty()); }
void CTwUiToolDoc::OnUpdateEditingMode(CCmdUI* pUI) { pUI->SetRadio(CControlTypeView::GetMode() == GetModeOfCommand(pUI->m_nID)); }

void CTwUiToolDoc::OnUpdateZoomTool(CCmdUI* pUI)
{
    pUI->Enable(CControlTypeView::GetMode() != EDITMODE_FONT);
    pUI->SetCheck(m_nZoomTool == (pUI->m_nID == ID_ZOOM_IN ? ZOOM_IN : ZOOM_OUT));
}
