// Dialogs from templates, message boxes, file and colour dialogs.
#pragma once

#include "gdi.h"
#include "resources.h"

using DLGPROC = bool (*)(HWND, UINT, WPARAM, LPARAM);

/// Makes the controls of a template as children of a window and gives the client size that they need.
SIZE CreateDialogControls(HWND hWnd, UINT nTemplate);
SIZE CreateDialogControls(HWND hWnd, const DialogRes& dialog);

/// Gives a dialog window the client size, centred on its owner, and inside the screen.
void PlaceDialog(HWND hWnd, SIZE client);
/// WM_INITDIALOG, and the focus to the first control when the answer is TRUE.
void InitDialog(HWND hWnd, LPARAM lParam);

/// Shows a template with its own procedure until EndDialog. -1: no such template.
intptr_t DialogBox(UINT nTemplate, WindowArg owner, DLGPROC pfnDialog, LPARAM lInit = 0);
void EndDialog(HWND hWnd, intptr_t nResult);
/// Window class of dialogs: its ground is the button colour.
constexpr const char* CLASS_DIALOG = "Dialog";

/// Tab, arrows in a radio group, mnemonics, Return, Escape: true when the record was one of them and has acted.
bool IsDialogMessage(HWND hDialog, MSG* pMsg);
/// The control that Tab reaches next; null: the first or last.
HWND GetNextDlgTabItem(HWND hDialog, HWND hControl, bool bPrevious);
int GetDefaultButton(HWND hDialog);   // 0: none
bool CheckDlgButton(HWND hDialog, int nID, int nCheck);
bool SetDlgItemTextA(HWND hDialog, int nID, const char* szText);

/// Message box with the program's name as its caption.
int AfxMessageBox(const char* szText, UINT nType = MB_OK);
/// The system's warning sound; its kinds all sound alike.
void MessageBeep(UINT nType);
CString GetProgramName();   // of the file, until it is set

constexpr DWORD OFN_OVERWRITEPROMPT = 2;
constexpr DWORD OFN_HIDEREADONLY = 4;
constexpr DWORD OFN_ALLOWMULTISELECT = 0x200;
constexpr DWORD OFN_PATHMUSTEXIST = 0x800;
constexpr DWORD OFN_FILEMUSTEXIST = 0x1000;

/// Asks for a file to open or to save. Paths come and go as drive paths.
class CFileDialog
{
public:
    /// Filter "text|*.a;*.b|...". A typed name gets the extension of the chosen one unless it has any of them; of several, and for all
    /// files, it is the default extension, with or without its dot.
    explicit CFileDialog(bool bOpen, const char* szDefaultExtension = nullptr, const char* szFileName = nullptr,
                         DWORD nFlags = OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, const char* szFilter = nullptr, WindowArg parent = nullptr);

    int DoModal();   // IDOK, IDCANCEL
    /// A dialog that names no folder begins where the last file was chosen; this one counts as chosen, too.
    static void SetLastFile(const CString& strPath);

    CString GetPathName() const;
    CString GetFileName() const;                                           // name with extension
    CString GetFileTitle() const;                                          // without
    CString GetFileExt() const;                                            // without its dot
    const std::vector<CString>& GetPathNames() const { return m_Paths; }   // in the dialog's order

    CString m_strTitle;
    CString m_strInitialDir;

private:
    bool m_bOpen;
    CString m_strExtension;
    CString m_strFileName;
    DWORD m_nFlags;
    CString m_strFilter;
    HWND m_hParent;
    int m_nFilter = 1;
    std::vector<CString> m_Paths;
};

class CColorDialog
{
public:
    explicit CColorDialog(COLORREF nColor = 0, DWORD nFlags = 0, WindowArg parent = nullptr);

    int DoModal();
    COLORREF GetColor() const { return m_nColor; }

private:
    COLORREF m_nColor;
    HWND m_hParent;
};

/// Asked before a box or dialog is shown to the user, when nobody can answer. Tests queue their answers here.
struct DialogAnswers
{
    bool (*pfnButton)(const char* szText, int* pButton);
    bool (*pfnFiles)(std::vector<CString>* pPaths);
    bool (*pfnColor)(COLORREF* pColor);
};
void SetDialogAnswers(const DialogAnswers& answers);
