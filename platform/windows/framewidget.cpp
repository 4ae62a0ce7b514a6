/*
 * Nests one main window inside another: the inner one holds the client view at its centre, and
 * SetClientView swaps views without deleting the one before.
 */
#include "core.h"

FrameWidget::FrameWidget() : m_pInner(new QMainWindow)
{
    setObjectName("frame");
    m_pInner->setObjectName("panes");
    // A QMainWindow is a top-level window by default; this flag makes it an ordinary child.
    m_pInner->setWindowFlags(Qt::Widget);
    m_pInner->setDockOptions(QMainWindow::AllowNestedDocks | QMainWindow::AllowTabbedDocks);
    setCentralWidget(m_pInner);
}

void FrameWidget::SetClientView(HWND hView)
{
    QWidget* pView = GetWidget(hView);
    if (pView == m_pInner->centralWidget())
        return;
    // the view before belongs to its window, not to the frame
    if (QWidget* pBefore = m_pInner->takeCentralWidget()) {
        // Taking the widget out left it without an owner; the frame becomes its parent.
        pBefore->hide();
        pBefore->setParent(this);
    }
    if (pView)
        m_pInner->setCentralWidget(pView);
}

FrameWidget* GetFrameWidget(HWND hFrame)
{
    const Window* pWindow = Find(hFrame);
    return pWindow && pWindow->bFrame ? static_cast<FrameWidget*>(pWindow->pWidget.data()) : nullptr;
}
