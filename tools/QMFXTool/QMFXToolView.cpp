/*
 * Fills the view with a tab control of two pages, the main pane and the particle generator, and
 * passes idle time, sizes and page changes on to them. OnCreate must have succeeded before
 * IdleStep or GetFramePause is called, as both use m_pMainPane without a test.
 */
#include "QMFXToolView.h"
#include "MainPaneView.h"
#include "ParticleGenPaneView.h"
#include "resource.h"

// These are tab indices, so their order must be that of the AddPage calls in OnCreate.
enum PAGE
{
    PAGE_FX_CONTROL,
    PAGE_PARTICLE_CONTROL
};

const MsgMap& CQMFXToolView::Map()
{
    using View = CQMFXToolView;
    static const MsgMap map{
        CView::Map,
        {Wm<WM_CREATE, &View::OnCreate>(), Wm<WM_SIZE, &View::OnSize>(), Notify<&View::OnPageChanged>(IDC_PAGE_TABS, TCN_SELCHANGE),
         Command<&View::OnGeneratorWindow>(ID_WINDOW_GENERATOR), Update<&View::OnUpdateGeneratorWindow>(ID_WINDOW_GENERATOR)}};
    return map;
}

int CQMFXToolView::OnCreate(CREATESTRUCT* pCreate)
{
    constexpr DWORD nStyle = WS_CHILD | WS_VISIBLE;
    // The tabs come first because both panes take them as parent. Returning -1 makes the creation
    // of the window fail.
    if (CView::OnCreate(pCreate) == -1 || !m_Tabs.Create({0, 0, 0, 0}, this, IDC_PAGE_TABS))
        return -1;
    auto* pContext = static_cast<CCreateContext*>(pCreate->pParam);
    m_pMainPane = new CMainPaneView;
    m_pGenerator = new CParticleGenPaneView;
    if (!m_pMainPane->Create("", "", nStyle, {0, 0, 0, 0}, &m_Tabs, IDC_MAIN_PANE, pContext) ||
        !m_pGenerator->Create("", "", nStyle, {0, 0, 0, 0}, &m_Tabs, IDC_GENERATOR_PANE, pContext))
        return -1;
    m_Tabs.AddPage("FX Control", m_pMainPane);
    m_Tabs.AddPage("Particle Control", m_pGenerator);
    return 0;
}

void CQMFXToolView::OnSize(UINT nType, int cx, int cy)
{
    CView::OnSize(nType, cx, cy);
    m_Tabs.MoveWindow(0, 0, cx, cy);
}

void CQMFXToolView::IdleStep() { m_pMainPane->RenderIfDue(m_Tabs.GetCurSel() == PAGE_FX_CONTROL); }
DWORD CQMFXToolView::GetFramePause() const { return m_pMainPane->GetFramePause(); }

void CQMFXToolView::OnPageChanged(NMHDR*, LRESULT*)
{
    if (m_Tabs.GetCurSel() == PAGE_FX_CONTROL)
        m_pMainPane->Invalidate();
}

void CQMFXToolView::OnGeneratorWindow()
{
    // Selecting a tab from code sends no TCN_SELCHANGE, so the handler is called directly; it
    // ignores its arguments, which may therefore be null.
    m_Tabs.SetCurSel(m_Tabs.GetCurSel() == PAGE_PARTICLE_CONTROL ? PAGE_FX_CONTROL : PAGE_PARTICLE_CONTROL);
    OnPageChanged(nullptr, nullptr);
}

void CQMFXToolView::OnUpdateGeneratorWindow(CCmdUI* pUI)
{
    pUI->Enable();
    pUI->SetCheck(m_Tabs.GetCurSel() == PAGE_PARTICLE_CONTROL);
}
