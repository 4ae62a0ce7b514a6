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

void TwAssertReport()
{
    constexpr int lineBytes = 40;
    constexpr int left = 60, top = 150, lineHeight = 20;
    constexpr DWORD color = 0xFFFFFFFF, waitMilliseconds = 5000;

    const std::string text = TwGetAssertText();
    if (text.empty())
        return;
    CTwKernel* pKernel = CTwKernel::GetInstance();
    int y = top;
    for (const char* szRest = text.c_str(); *szRest; y += lineHeight) {
        char szLine[lineBytes + 1];
        CopyText(szLine, sizeof szLine, szRest);
        pKernel->AddDebugText(left, y, szLine, color);
        szRest += std::strlen(szLine);
    }
    pKernel->AddDebugText(left, y + 40, "Waiting for 5 sec.", color);
    pKernel->AddDebugText(left, y + 60, "Please capture this screen.", color);

    pKernel->GetDevice()->ClearTarget(0xFF000000);
    pKernel->DrawDebugTexts();
    pKernel->SaveAssertScreenshot();
    pKernel->GetDevice()->Present();
    if (D3DShowNow(pKernel->GetDevice()->GetPresentParameters().hDeviceWindow) && !IsUnattended())
        Sleep(waitMilliseconds);
    TwClearAssertText();
}
