/*
 * Loads, edits, saves and compiles the effect that the bridge holds as current. The bridge keeps
 * the paths and the modified and compiled states; the view keeps the text, its encoding in m_bUtf8
 * and the guard m_bLoading. LoadFx makes a file current, OnChange marks it modified and SaveFx
 * writes it. Compile saves first, because the compiler reads the file from disk, and then shows
 * the result on the output page. The file list is refilled after these steps to show the new
 * state.
 */
#include "twfxricheditview.h"
#include "Parser.h"
#include "mainfrm.h"
#include "savefiles.h"
#include "twfilestream.h"
#include "twfxeditview.h"
#include "twfxlistview.h"
#include "twmaintabview.h"
#include "twmtbridge.h"
#include "twsubmeshview.h"

namespace {

constexpr const char* RESULT_FILE = "c:\\fxcompileresult.txt";
constexpr const char* ERROR_FILE = "c:\\fxcomplieerror.txt";
constexpr int TAB_WIDTH = 28;   // pixels
constexpr size_t RULE_LENGTH = 71;

CTwMTBridge& Bridge() { return *CTwMTBridge::GetInstance(); }

void Report(const char* szText, const CString& strPath)
{
    // Reads GetLastError itself, so it must be called right after the call that failed.
    AfxMessageBox((szText + CString("\n(") + strPath + ") " + GetErrorText(GetLastError())).c_str(), MB_ICONERROR);
}

/// Reads a text file and gives it the line ends that an edit control needs.
CString ReadOutput(const char* szPath)
{
    CString strText, strOut;
    ReadTextFile(szPath, strText);
    for (const char c : strText)
        strOut += c == '\n' ? "\r\n" : CString(1, c);
    return strOut;
}

}

const MsgMap& CTwFxRichEditView::Map()
{
    using View = CTwFxRichEditView;
    static const MsgMap map{CRichEditView::Map,
                            {Command<&View::OnCompile>(ID_COMPILE), Command<&View::OnCompileAndApply>(ID_COMPILE_APPLY),
                             Command<&View::OnDiscardAndReload>(ID_DISCARD_RELOAD), ReflectControl<&View::OnChange>(EN_CHANGE),
                             ReflectControl<&View::OnSelChange>(EN_SELCHANGE), Wm<WM_CONTEXTMENU, &View::OnContextMenu>()}};
    return map;
}

void CTwFxRichEditView::OnInitialUpdate()
{
    // Static, because the control may go on using the font after this method returns.
    static const CFont font("NanumGothicCoding", 14);
    CRichEditView::OnInitialUpdate();
    SetFont(&font);
    GetRichEditCtrl().SetTabs(TAB_WIDTH);
    GetRichEditCtrl().SetReadOnly();   // until a file is open
}

bool CTwFxRichEditView::LoadFx(int nIndex, bool bEmpty)
{
    CString strText;
    const CString strPath = Bridge().GetFxEntry(nIndex)->strPath;
    if (!bEmpty) {
        CFile file;
        if (!file.Open(strPath.c_str(), CFile::modeRead)) {
            Report("FX 파일을 읽는데 실패했습니다.", strPath);
            return false;
        }
        strText.resize(size_t(file.GetLength()));
        // Read may deliver fewer bytes than the length promised; this cuts off the rest.
        strText.resize(file.Read(strText.data(), UINT(strText.size())));
    }
    NoteFile(strPath.c_str(), !bEmpty);
    const CString strKnown = FromEditor(strText);
    // Set if the conversion changed the text and converting back gives the bytes of the file
    // again. Comparing only the end allows for leading bytes that the conversion dropped. If the
    // way back fails, the text is edited and saved unconverted.
    m_bUtf8 = strKnown != strText && strText.ends_with(ToUtf8(strKnown));   // no letter is lost
    if (m_bUtf8)
        strText = strKnown;
    // Setting the text can fire EN_CHANGE. The bridge still holds the previous file as current
    // then, and without this flag OnChange would mark that one as modified.
    m_bLoading = true;
    GetRichEditCtrl().SetReadOnly(false);
    if (nIndex != Bridge().GetCurrentFx()) {
        SetWindowText(strText);
        // Otherwise undo could bring the previous file's text into this one.
        GetRichEditCtrl().EmptyUndoBuffer();
    } else if (GetWindowText() != strText) {   // read again, which can be undone
        GetRichEditCtrl().SetSel(0, -1);
        GetRichEditCtrl().ReplaceSel(strText.c_str());
    }
    GetRichEditCtrl().SetSel(0, 0);
    m_bLoading = false;
    // A failed read has returned before this, so the old file stays current together with its
    // text.
    Bridge().SelectFx(nIndex);
    if (bEmpty)
        Bridge().MarkCurrentFxModified();   // there is no file yet
    CTwFxListView::GetInstance()->ShowOpenFile();
    OnSelChange();
    return true;
}

bool CTwFxRichEditView::SaveFx()
{
    const int nIndex = Bridge().GetCurrentFx();
    const FxFileEntry* pEntry = Bridge().GetFxEntry(nIndex);
    // Having nothing to save counts as success, so callers can go on.
    if (!pEntry || !pEntry->bModified)
        return true;
    // Turns the text back into the encoding that LoadFx found.
    const CString strText = m_bUtf8 ? CString(ToUtf8(GetWindowText())) : GetWindowText();
    const auto write = [&](CTwDataStream& stream) { stream.Write(strText.data(), DWORD(strText.size()), 0); };
    if (!SaveFiles(pEntry->strPath, [&] { return TwSaveStream(pEntry->strPath.c_str(), write); }))
        return false;
    Bridge().MarkFxSaved(nIndex);
    CTwFxListView::GetInstance()->FillList();
    return true;
}

bool CTwFxRichEditView::Compile()
{
    if (!SaveFx())
        return false;
    const CString strCompiler = Bridge().GetWorkDir() + "fxc.exe";
    std::vector<std::string> arguments = {"/Vi", "/Cc", "/Xu0"};
    if (const char* szFile = Bridge().GetCurrentFxPath())
        arguments.push_back(szFile);
    CString strOutput, strErrors;
    if (RunProgram(strCompiler.c_str(), arguments, RESULT_FILE, ERROR_FILE, nullptr)) {
        strOutput = ReadOutput(RESULT_FILE);
        strErrors = ReadOutput(ERROR_FILE);
    } else {
        // A compiler that does not run is reported like a compile error, so the effect counts as
        // failed.
        strErrors = "(" + strCompiler + ") " + GetErrorText(GetLastError());
    }
    // Success means that the error output is empty; any text in it counts as a failure.
    Bridge().SetCurrentFxCompiled(strErrors.empty());
    if (!strErrors.empty())
        strOutput += "\r\n\r\n" + CString(RULE_LENGTH, '-') + "\r\n\r\n" + strErrors;
    CTwFxEditView::GetInstance()->SetWindowText(strOutput);
    CTwFxListView::GetInstance()->FillList();
    CTwMainTabView::GetInstance()->ActivateOutput();
    return Bridge().IsCurrentFxCompiled();
}

void CTwFxRichEditView::OnCompileAndApply()
{
    if (!Compile())
        return;
    CTwMeshInfoMgr::GetInstance()->ReloadFx(GetFileNameFromPath(Bridge().GetCurrentFxPath()));
    // Noted before the panes are refreshed and selected again afterwards, so the user stays at the
    // same submesh.
    const int nSubMesh = CTwPropertyControl::GetInstance()->GetSubMesh();
    CMainFrame::Get()->RefreshModelPanes();   // its textures and values may be others now
    CTwSubMeshView::GetInstance()->SelectSubMesh(nSubMesh);
}

void CTwFxRichEditView::OnDiscardAndReload()
{
    if (Bridge().GetCurrentFx() != -1)
        LoadFx(Bridge().GetCurrentFx(), false);
}

void CTwFxRichEditView::OnChange()
{
    const FxFileEntry* pEntry = Bridge().GetFxEntry(Bridge().GetCurrentFx());
    // Once the file is marked, further typing stops here and does not refill the list at each key.
    if (m_bLoading || !pEntry || pEntry->bModified)
        return;
    Bridge().MarkCurrentFxModified();
    CTwFxListView::GetInstance()->FillList();
}

void CTwFxRichEditView::OnSelChange()
{
    int nStart = 0, nEnd = 0;
    GetRichEditCtrl().GetSel(nStart, nEnd);
    // LineFromChar counts from 0, the display from 1.
    CMainFrame::Get()->SetEditorLineInfo(GetRichEditCtrl().LineFromChar(nStart) + 1, GetRichEditCtrl().GetLineCount());
}

void CTwFxRichEditView::OnContextMenu(CWnd*, POINT point)
{
    CMenu menu;
    menu.LoadMenu(IDR_CONTEXT);
    // WM_CONTEXTMENU gives screen coordinates, which TrackPopupMenu expects, so nothing is
    // converted.
    menu.GetSubMenu(POPUP_FX_EDITOR)->TrackPopupMenu(TPM_RIGHTBUTTON, point.x, point.y, this);
}
