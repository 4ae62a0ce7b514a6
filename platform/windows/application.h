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
};
