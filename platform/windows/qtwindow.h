// The widgets behind the windows. For sources that build on widgets.
#pragma once

#include "gdi.h"

#include <QImage>
#include <QMainWindow>
#include <QPointer>

QWidget* GetWidget(HWND hWnd);
/// The window whose widget this is, or that it is a part of; 0: a widget of its own.
HWND FindWindowOf(const QWidget* pWidget);

/// Main frame. Bars and status line belong to the outer window, panes and the client view to the inner one,
/// so that bars and panes are saved and restored apart.
class FrameWidget : public QMainWindow
{
public:
    FrameWidget();

    QMainWindow* GetInner() const { return m_pInner; }
    /// Fills the middle of the inner window.
    void SetClientView(HWND hView);

private:
    QMainWindow* m_pInner;
};
FrameWidget* GetFrameWidget(HWND hFrame);   // null: no window of a CS_FRAME class

/// Gives a window's widget another place in the widgets' tree; parent and owner of the window stay as they are.
void PlaceWidget(HWND hWnd, QWidget* pParent);

/// Dispatches one record, if there is one. false: none.
bool ServeRecord();
bool IsProgramEnding();   // every loop ends then
/// Serves all windows until the condition is true. Popups and Qt's own dialogs run in it; never call exec.
template <class F>
void ServeUntil(F done)
{
    while (!done() && !IsProgramEnding()) {
        if (!ServeRecord() && !done())
            WaitForInput(0xFFFFFFFF);
    }
}

/// The screen that holds the point, or lies nearest to it, without the desktop's own bars.
RECT GetScreenAround(POINT point);
/// The rectangle moved into its screen, as far as it fits.
RECT MoveIntoScreen(const RECT& rect);

/// The character of a WM_CHAR as text; it may be one that the code page lacks.
CString GetCharText(WPARAM nChar);

QImage ToQt(const CBitmap& bitmap);
CBitmap FromQt(const QImage& image);
QIcon GetImageIcon(const CImageList& images, int i);
QRect ToQt(const RECT& rect);
