/*
 * Prints a view by copying what its window and the windows inside it show into one image and
 * scaling that image onto the page. Print and preview take the picture first and open their dialog
 * afterwards. Page setup, print and preview work on the same printer object, so a page set up once
 * also holds for later printing in the same run.
 */
#include "frame.h"
#include "qtwindow.h"
#include <QPageSetupDialog>
#include <QPainter>
#include <QPrintDialog>
#include <QPrintPreviewDialog>
#include <QPrinter>

/// Keeps the page that the user has set up.
static QPrinter& GetPrinter()
{
    static QPrinter printer(QPrinter::HighResolution);
    return printer;
}

/// Runs one of Qt's dialogs; unattended it counts as cancelled.
static bool RunDialog(QDialog& dialog)
{
    if (IsUnattended())
        return false;
    dialog.setModal(true);
    dialog.show();
    // The dialogs live on the stacks of the callers, so this must not return while one is still
    // shown. The result is read after that.
    ServeUntil([&] { return !dialog.isVisible(); });
    return dialog.result() == QDialog::Accepted;
}

/// Draws a window and those that lie in it.
static void CopyWindow(CDC& to, HWND hWnd, POINT place)
{
    RECT client;
    ::GetClientRect(hWnd, &client);
    CDC from(hWnd);
    to.BitBlt(place.x, place.y, client.right, client.bottom, from, 0, 0);
    for (HWND hChild = ::GetWindow(hWnd, GW_CHILD); hChild; hChild = ::GetWindow(hChild, GW_HWNDNEXT)) {
        // The child's origin goes to the screen and back into its parent's coordinates. A child at
        // 10,20 in a window drawn at 100,50 is drawn at 110,70.
        POINT inside = {0, 0};
        ::ClientToScreen(hChild, &inside);
        ::ScreenToClient(hWnd, &inside);
        // A hidden child is left out together with all that lies in it.
        if (::IsWindowVisible(hChild))
            CopyWindow(to, hChild, {place.x + inside.x, place.y + inside.y});
    }
}

static QImage GetPicture(CView& view)
{
    RECT client;
    view.GetClientRect(&client);
    CBitmap picture(client.right, client.bottom);
    CDC dc(picture);
    CopyWindow(dc, view.m_hWnd, {0, 0});
    return ToQt(picture);
}

/// As large as the page allows.
static void PrintPicture(QPrinter& printer, const QImage& picture)
{
    QPainter painter(&printer);
    // A picture of 400 x 300 on a page of 4000 x 6000 becomes 4000 x 3000.
    const QSize size = picture.size().scaled(painter.viewport().size(), Qt::KeepAspectRatio);
    painter.drawImage(QRect(QPoint(0, 0), size), picture);
}

void CView::OnFilePrint()
{
    const QImage picture = GetPicture(*this);
    QPrintDialog dialog(&GetPrinter(), GetWidget(GetTopLevelFrame()->m_hWnd));
    if (RunDialog(dialog))
        PrintPicture(GetPrinter(), picture);
}

void CView::OnFilePrintPreview()
{
    const QImage picture = GetPicture(*this);
    QPrintPreviewDialog dialog(&GetPrinter(), GetWidget(GetTopLevelFrame()->m_hWnd));
    // The preview asks for its pages whenever it needs them, so the picture must outlive the
    // dialog's run.
    QObject::connect(&dialog, &QPrintPreviewDialog::paintRequested, [&](QPrinter* pPrinter) { PrintPicture(*pPrinter, picture); });
    RunDialog(dialog);
}

void CWinApp::OnFilePrintSetup()
{
    QPageSetupDialog dialog(&GetPrinter(), GetWidget(AfxGetMainWnd()->m_hWnd));
    RunDialog(dialog);
}
