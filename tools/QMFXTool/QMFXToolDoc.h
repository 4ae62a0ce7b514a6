#pragma once
#include "toolkit.h"

/// Turns the commands of menus, bars and keys into calls of the workspace, which holds all that is edited, and remembers the
/// project's path.
class CQMFXToolDoc : public CDocument
{
public:
    MESSAGE_MAP;

    bool OnOpenDocument(const char* szPath) override;
    bool SaveModified() override;

private:
    void OnFileNew();
    void OnFileOpen();
    void OnFileSave();
    void OnFileSaveAs();
    void OnExport();
    void OnView(UINT nCommand);
    void OnUpdateView(CCmdUI* pUI);
    void OnNavigate(UINT nCommand);
    void OnUpdateNavigate(CCmdUI* pUI);
    void OnNothing() {}
    void OnMaximize();
    void OnShowGrid();
    void OnUpdateShowGrid(CCmdUI* pUI);
    void OnDelete();
    void OnPlay(UINT nCommand);
    void OnUpdatePlay(CCmdUI* pUI);
    void OnLoop();
    void OnUpdateLoop(CCmdUI* pUI);

    bool Open(const char* szPath);
    void Save(const char* szPath);
    void SetProject(const char* szPath);
    void ForgetProject();

    CString m_strProject;    // empty: saving asks for a name
    CString m_strProposed;   // the name that it begins with
};
