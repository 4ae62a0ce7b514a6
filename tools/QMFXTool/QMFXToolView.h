#pragma once
#include "toolkit.h"

class CMainPaneView;
class CParticleGenPaneView;

/// The middle of the main window: one page with the 3D view, one with the particle generator.
class CQMFXToolView : public CView
{
public:
    MESSAGE_MAP;

    /// The 3D view draws its next frame when it is due. While the other page is shown only its time goes on.
    void IdleStep();
    DWORD GetFramePause() const;   // milliseconds until the next one

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    void OnPageChanged(NMHDR* pHeader, LRESULT* pResult);
    void OnGeneratorWindow();
    void OnUpdateGeneratorWindow(CCmdUI* pUI);

    CPageTabs m_Tabs;
    CMainPaneView* m_pMainPane = nullptr;
    CParticleGenPaneView* m_pGenerator = nullptr;
};
