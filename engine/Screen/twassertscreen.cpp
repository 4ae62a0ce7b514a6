/*
 * Draws the pending assert text on a black screen, saves a picture of it and holds it for five
 * seconds if somebody can see it. The text is cleared afterwards, so a report appears once.
 */
#include "twassertscreen.h"
#include <cstring>
#include <string>
#include "3ddevice.h"
#include "d3d9window.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "winsystem.h"
#include "wintext.h"
#include "wintime.h"

bool g_bAssertScreen = true;

void TwAssertReport()
{
    constexpr int nLineBytes = 40;
    constexpr int nLeft = 60, nTop = 150, nLineHeight = 20;
    constexpr DWORD nColor = 0xFFFFFFFF, nWaitMilliseconds = 5000;

    if (!g_bAssertScreen)
        return;
    if (TwHasToldFiles())
        TwClearAssertText();   // it follows from a file that has been named
    const std::string text = TwGetAssertText();
    if (text.empty())
        return;
    CTwKernel& kernel = Kernel();
    int y = nTop;
    // A text of 100 bytes becomes pieces of 40, 40 and 20 at y 150, 170 and 190; y ends at 210 and
    // the hints follow at 250 and 270.
    for (const char* szRest = text.c_str(); *szRest; y += nLineHeight) {
        char szLine[nLineBytes + 1];
        CopyText(szLine, sizeof szLine, szRest);
        kernel.AddDebugText(nLeft, y, szLine, nColor);
        szRest += std::strlen(szLine);
    }
    kernel.AddDebugText(nLeft, y + 40, "Waiting for 5 sec.", nColor);
    kernel.AddDebugText(nLeft, y + 60, "Please capture this screen.", nColor);

    kernel.GetDevice()->ClearTarget(0xFF000000);
    kernel.DrawDebugTexts();
    // Saved before Present, after which the back buffer need not keep its contents.
    kernel.SaveAssertScreenshot();
    kernel.GetDevice()->Present();
    if (D3DShowNow(kernel.GetDevice()->GetPresentParameters().hDeviceWindow) && !IsUnattended())
        Sleep(nWaitMilliseconds);
    TwClearAssertText();
}
