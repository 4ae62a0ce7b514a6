#include "twassertscreen.h"
#include <cstring>
#include <string>
#include "3ddevice.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "winsystem.h"
#include "wintime.h"

void TwAssertReport()
{
    constexpr size_t chunk = 40;
    constexpr int left = 60, top = 150, lineHeight = 20;
    constexpr DWORD color = 0xFFFFFFFF, waitMilliseconds = 5000;

    const std::string text = TwGetAssertText();
    if (text.empty())
        return;
    CTwKernel* pKernel = CTwKernel::GetInstance();
    int y = top;
    TwDebugPrint("Assert: %s\n", text.c_str());
    for (size_t i = 0; i < text.size(); i += chunk, y += lineHeight)
        pKernel->AddDebugText(left, y, text.substr(i, chunk).c_str(), color);
    pKernel->AddDebugText(left, y + 40, "Waiting for 5 sec.", color);
    pKernel->AddDebugText(left, y + 60, "Please capture this screen.", color);

    pKernel->GetDevice()->ClearTarget(0xFF000000);
    pKernel->DrawDebugTexts();
    pKernel->SaveAssertScreenshot();
    pKernel->GetDevice()->Present();
    if (!IsUnattended())
        Sleep(waitMilliseconds);
    TwClearAssertText();
}
