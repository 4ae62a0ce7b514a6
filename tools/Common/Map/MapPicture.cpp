#include "MapPicture.h"
#include "3ddevice.h"
#include "TWEnvironment.h"
#include "twcamera.h"
#include "TWMapTypes.h"
#include "twfolder.h"
#include "twobjectmessages.h"

bool SetEngineWindow(HWND hWnd, int nWidth, int nHeight)
{
    return SUCCEEDED(Kernel().IsInitialized() ? Kernel().ResetDevice(hWnd, nWidth, nHeight, true, false)
                                              : Kernel().Initialize(hWnd, nWidth, nHeight, true, false));
}

int CreateSky(const char* szSkin)
{
    Kernel().DestroySkin(SKY_TYPE);
    if (!szSkin)
        return -1;
    const CTwFolder folder("Data", "Sky");
    return Kernel().LoadSkin(SKY_TYPE, szSkin) == SKY_TYPE ? Kernel().CreateSkyBoxObjectFromSkin(SKY_TYPE) : -1;
}

void SetIntensities(const TWEnvironment& environment)
{
    Kernel().SetSceneIntensity(environment.fSceneIntensity);
    Kernel().SetGlowIntensity(environment.fGlowIntensity);
    Kernel().SetHighlightIntensity(environment.fHighlightIntensity);
}

void FinishPicture(int nCamera, const std::function<void()>& drawOverlays)
{
    Kernel().SendObjectMessage(nCamera, OBJMSG_APPLY_CAMERA);
    Kernel().GetCamera(nCamera)->UpdateFrustum();
    Kernel().GetDevice()->BeginScene();
    drawOverlays();
    Kernel().GetDevice()->EndScene();
    Kernel().DrawDebugTexts();
    Kernel().Present();
    Kernel().ResetDeviceStates();
}
