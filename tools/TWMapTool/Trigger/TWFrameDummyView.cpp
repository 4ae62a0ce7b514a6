/*
 * Fills a view with a two-pane splitter, the trigger tree on the left and the content view on the
 * right, and keeps the splitter as large as itself. Focus that reaches the view is passed on to a
 * child window. The two commands work on the shared document and then bring its views up to date.
 */
#include "TWFrameDummyView.h"
#include "DlgChangeTrg.h"
#include "TWMapToolDoc.h"
#include "TWTriggerTreeView.h"
#include "TriggerContentView.h"
#include "TriggerTest.h"
#include "resource.h"

const MsgMap& CTWFrameDummyView::Map()
{
    using View = CTWFrameDummyView;
    static const MsgMap map{CView::Map,
                            {Wm<WM_CREATE, &View::OnCreate>(), Wm<WM_SIZE, &View::OnSize>(), Wm<WM_SETFOCUS, &View::OnSetFocus>(),
                             Wm<WM_SHOWWINDOW, &View::OnShowWindow>(), Command<&View::OnTriggerSort>(ID_TRIGGER_SORT),
                             Command<&View::OnTestTrigger>(ID_TEST_TRIGGER)}};
    return map;
}

int CTWFrameDummyView::OnCreate(CREATESTRUCT* pCreate)
{
    auto* pContext = static_cast<CCreateContext*>(pCreate->pParam);
    // The chain stops at the first step that fails, and the -1 that follows makes the creation of
    // the window fail.
    const bool bCreated = CView::OnCreate(pCreate) != -1 && m_Splitter.CreateStatic(this, 1, 2) &&
                          m_Splitter.CreateView(0, 0, ClassOf<CTWTriggerTreeView>(), {200, 400}, pContext) &&
                          m_Splitter.CreateView(0, 1, ClassOf<CTriggerContentView>(), {300, 100}, pContext);
    return bCreated ? 0 : -1;
}

void CTWFrameDummyView::OnSize(UINT nType, int cx, int cy)
{
    CView::OnSize(nType, cx, cy);
    m_Splitter.MoveWindow(0, 0, cx, cy);
}

void CTWFrameDummyView::OnShowWindow(bool bShow)
{
    // The message comes before the window is hidden, so the focus is still where the user left it.
    // A window outside this view may be noted as well; OnSetFocus tests for that.
    if (!bShow)
        m_hLeft = ::GetFocus();
}

/// Who looks at the map meanwhile goes on where he was.
void CTWFrameDummyView::OnSetFocus(CWnd*) { ::SetFocus(::IsChild(m_hWnd, m_hLeft) ? m_hLeft : m_Splitter.GetPane(0, 0)->m_hWnd); }

void CTWFrameDummyView::OnTriggerSort()
{
    CTWMapToolDoc& doc = *CTWMapToolDoc::Get();
    doc.FindView<CTriggerContentView>()->ShowPage(TRIGGER_PAGE_TRIGGER, -1);   // its trigger may go
    if (CDlgChangeTrg dialog(doc.m_Triggers, this); dialog.DoModal() == IDOK)
        doc.SetModifiedFlag();
    // Done after Cancel, too.
    doc.FindView<CTWTriggerTreeView>()->Rebuild();
}

void CTWFrameDummyView::OnTestTrigger()
{
    CTWMapToolDoc& doc = *CTWMapToolDoc::Get();
    doc.m_TriggerLists.LoadFXList();   // the effect tool may have made one meanwhile
    TestTriggers(doc);
    doc.UpdateAllViews(nullptr, HINT_TRIGGERS);
}
