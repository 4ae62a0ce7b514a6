// A small document program whose parts log what reaches them.
#pragma once

#include "guitest.h"
#include "mfc.h"

// Shared by all parts of the program, so the order of its entries is the order in which they were
// reached.
extern std::vector<std::string> g_Log;
std::vector<std::string> TakeLog();

// ID_SHARED has handlers in view, document and frame, and ID_NOBODY has none. The others belong to
// one part each.
enum : UINT
{
    ID_SHARED = 40001,
    ID_VIEW_ONLY,
    ID_DOC_ONLY,
    ID_FRAME_ONLY,
    ID_NOBODY,
    ID_LETTER,
    IDC_EDIT = 1000
};

class CTestDoc : public CDocument
{
public:
    MESSAGE_MAP;
    void Serialize(CArchive& archive) override;
    // Clears the text but leaves m_bFailSave as it is.
    void DeleteContents() override { m_strText.clear(); }

    CString m_strText;
    // While set, Serialize throws at the end of writing; reading is not affected.
    bool m_bFailSave = false;

private:
    void OnShared() { g_Log.push_back("document"); }
    void OnDocOnly() { g_Log.push_back("document only"); }
};

class CTestView : public CView
{
public:
    MESSAGE_MAP;
    void OnInitialUpdate() override;

    bool m_bEnabled = true;
    // Gets its window in OnCreate, so it can take the focus once the view exists.
    CEdit m_Edit;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnShared() { g_Log.push_back("view"); }
    void OnViewOnly() { g_Log.push_back("view only"); }
    // Whether the command may run is decided here from m_bEnabled, so a test switches it off by
    // changing that field.
    void OnUpdateViewOnly(CCmdUI* pUI) { pUI->Enable(m_bEnabled), pUI->SetCheck(); }
    void OnLetter() { g_Log.push_back("letter"); }
    void OnEditChange() { g_Log.push_back("edit changed"); }
};

class CTestFrame : public CFrameWnd
{
public:
    MESSAGE_MAP;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnShared() { g_Log.push_back("frame"); }
    void OnFrameOnly() { g_Log.push_back("frame only"); }
};

class CTestApp : public CWinApp
{
public:
    bool InitInstance() override;
};
