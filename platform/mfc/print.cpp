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
    ServeUntil([&] { return !dialog.isVisible(); });
    return dialog.result() == QDialog::Accepted;
}

static QImage GetPicture(CView& view)
{
    RECT client;
    view.GetClientRect(&client);
    CBitmap picture(client.right, client.bottom);
    CDC source(&view);
    CDC(picture).BitBlt(0, 0, client.right, client.bottom, source, 0, 0);
    return ToQt(picture);
}

/// As large as the page allows.
static void PrintPicture(QPrinter& printer, const QImage& picture)
{
    QPainter painter(&printer);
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
    QObject::connect(&dialog, &QPrintPreviewDialog::paintRequested, [&](QPrinter* pPrinter) { PrintPicture(*pPrinter, picture); });
    RunDialog(dialog);
}

void CWinApp::OnFilePrintSetup()
{
    QPageSetupDialog dialog(&GetPrinter(), GetWidget(AfxGetMainWnd()->m_hWnd));
    RunDialog(dialog);
}
