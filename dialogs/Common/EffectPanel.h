#pragma once
#include "mfc.h"

/// One 32-bit number of an effect's parameter file, in the file's order, and the edit control that shows it.
struct EffectField
{
    enum Type
    {
        INT,
        FLOAT,
        BYTE_SIZED,
        UNUSED
    };   // UNUSED: no control, written as 0, ignored when loading

    Type nType;
    int nControl;
};

/// The parameter file of one game effect.
struct EffectFile
{
    const char* szName;        // written in the current directory
    const char* szExtension;   // of files that can be dropped
    UINT nSaveButton;
    std::vector<EffectField> fields;
};

enum : UINT
{
    IDD_ABOUT = 100,
    IDS_ABOUT = 101,
    IDD_PANEL = 102,
    IDR_ICON = 128,
    IDM_ABOUT = 16,   // in the dialog's own menu
};

/// Edits the numbers of an effect. Save writes the file and ends the dialog; a file dropped on it is loaded.
class CEffectPanelDlg : public CDialog
{
public:
    MESSAGE_MAP;

    explicit CEffectPanelDlg(const EffectFile& file);

    bool OnInitDialog() override;
    void DoDataExchange(CDataExchange* pDX) override;
    void OnOK() override;
    bool PreTranslateMessage(MSG* pMsg) override;

private:
    bool OnCommand(WPARAM wParam, LPARAM lParam) override;
    LRESULT OnSysCommand(WPARAM wParam, LPARAM lParam);
    void OnDropFiles(HDROP hDrop);
    void OnClose();
    LRESULT OnQueryEndSession(WPARAM, LPARAM) { return MayDropTexts(); }
    CString GetTexts() const;   // of all fields
    bool MayDropTexts();
    bool Save();
    void Load(const char* szPath);

    union Value
    {
        int nInt;
        float fFloat;
        BYTE nByte;
    };
    const EffectFile& m_File;
    CString m_strPath;
    CString m_strStart;            // the texts before anything was typed
    std::vector<Value> m_Values;   // as edited
    std::vector<DWORD> m_Record;   // as in the file
};

/// The program is one dialog.
class CEffectPanelApp : public CWinApp
{
public:
    explicit CEffectPanelApp(const EffectFile& file) : m_File(file) {}
    bool InitInstance() override;

private:
    const EffectFile& m_File;
};
