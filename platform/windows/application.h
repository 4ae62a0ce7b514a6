// Turns Qt's events into message records.
#pragma once

#include "core.h"

class WinApplication : public QApplication
{
public:
    WinApplication(int& argc, char** argv);

    bool notify(QObject* pReceiver, QEvent* pEvent) override;

private:
    bool Record(QWidget* pWidget, HWND hWnd, QEvent* pEvent);
    bool NotifyOfRelease(QObject* pReceiver, QEvent* pEvent);

    bool m_bReleaseHeard = false;   // some widget got the last release of a mouse button
};

/// Does DISPLAY name one that answers? Some desktops set it without XWayland.
bool HasXDisplay();

/// Keys of a US keyboard by their place. 0: none there, or the place is unknown.
UINT KeyFromPlace(quint32 nScanCode);
/// Tells games what is printed on the letters' keys in the layout that is on now.
void ReadKeyLabels();
