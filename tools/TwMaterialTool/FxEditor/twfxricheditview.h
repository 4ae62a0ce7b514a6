#pragma once
#include "singleton.h"
#include "toolkit.h"

/// The "Fx Editor" page: one effect file at a time, as plain text. Its changes are written before another file takes its place
/// and before it is compiled.
class CTwFxRichEditView : public CRichEditView, public CSingleton<CTwFxRichEditView>
{
public:
    MESSAGE_MAP;

    void OnInitialUpdate() override;

    /// Shows the file at that place of the bridge's list, or starts it empty. false: it cannot be read, and the old one stays.
    bool LoadFx(int nIndex, bool bEmpty);
    /// Writes the file when it has changes. false: it could not be written, and the user was told.
    bool SaveFx();

private:
    void OnCompile() { Compile(); }
    void OnCompileAndApply();
    void OnDiscardAndReload();
    bool Compile();   // false: there are errors, or nothing was compiled
    void OnChange();
    void OnSelChange();
    void OnContextMenu(CWnd* pWnd, POINT point);

    bool m_bLoading = false;
    bool m_bUtf8 = false;   // the open file, which another editor wrote
};
