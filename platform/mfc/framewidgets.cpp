#include "framewidgets.h"
#include "wnd.h"
#include "qtwindow.h"
#include <QLayout>
#include <QStatusBar>

void SetFrameClient(HWND hFrame, HWND hView) { GetFrameWidget(hFrame)->SetClientView(hView); }

void PlaceStatusBar(HWND hFrame, HWND hBar, int nHeight)
{
    QStatusBar* pBar = GetFrameWidget(hFrame)->statusBar();
    pBar->setSizeGripEnabled(false);
    pBar->setContentsMargins(0, 0, 0, 0);
    pBar->layout()->setContentsMargins(0, 0, 0, 0);
    pBar->setFixedHeight(nHeight);
    PlaceWidget(hBar, pBar);
    pBar->addWidget(GetWidget(hBar), 1);
    GetWidget(hBar)->setFixedHeight(nHeight);
    GetWidget(hBar)->show();
}

void ShowStatusBar(HWND hFrame, bool bShow) { GetFrameWidget(hFrame)->statusBar()->setVisible(bShow); }

static void SendSizesBelow(HWND hParent)
{
    std::vector<HWND> children;
    for (HWND hChild = GetWindow(hParent, GW_CHILD); hChild; hChild = GetWindow(hChild, GW_HWNDNEXT))
        children.push_back(hChild);
    for (const HWND hChild : children) {
        SetWindowPos(hChild, nullptr, 0, 0, 0, 0, SWP_NOSIZE | SWP_NOMOVE | SWP_NOZORDER | SWP_NOACTIVATE);
        SendSizesBelow(hChild);
    }
}

void LayoutFrame(HWND hFrame)
{
    FrameWidget* pFrame = GetFrameWidget(hFrame);
    pFrame->ensurePolished();
    pFrame->layout()->activate();
    pFrame->GetInner()->layout()->activate();
    SendSizesBelow(hFrame);
}

void CWnd::SetIcon(UINT nImageRes)
{
    CImageList images;
    if (images.Create(nImageRes))
        GetWidget(m_hWnd)->setWindowIcon(GetImageIcon(images, 0));
}
