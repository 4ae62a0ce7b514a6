#include "twgeneratetexture.h"
#include <gtest/gtest.h>
#include "3ddevice.h"
#include "enginescene.h"
#include "twcamera.h"
#include "twobject.h"
#include "twuserphysicsmgr.h"

namespace {

/// Shows one object, as a portrait does.
class Portrait : public CTwGenerateTexture
{
public:
    explicit Portrait(int nObject) : m_nObject(nObject) {}

    void Render(C3DDevice* pDevice) override
    {
        CTwKernel& kernel = Kernel();
        auto* pCamera = static_cast<CTwLinkedCamera*>(kernel.GetCamera(GetCamera()));
        if (pCamera->GetLinkedObjects().empty())
            pCamera->AddLinkedObject(m_nObject);
        kernel.SetActiveCamera(GetCamera());
        pDevice->Clear(0xFF000000, 1, 0);
        kernel.CollectCameraObjects(pCamera);
        kernel.RenderCameraObjectList(pCamera, pDevice);
        kernel.EndActiveCamera();
    }

private:
    int m_nObject;
};

}

TEST(GeneratedTexture, ShowsItsObjectsAlone)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    kernel.CreateUIBase();
    const int nRed = kernel.CreateStaticObjectFromSkin(scene.BoxSkin(100, {1, 0, 0, 1}));
    D3DXMATRIX place;
    D3DXMatrixTranslation(&place, 0, 0, 600);
    kernel.GetObject(nRed)->SetObjectMatrix(&place);
    auto* pPortrait = new Portrait(nRed);
    kernel.GetUserPhysicsMgr()->Register(pPortrait, 64, 64, 0, 0, 1, 1, true);
    const int nTexture = pPortrait->GetTextureIndex();
    ASSERT_GE(nTexture, 0);

    kernel.DrawUIRect(2, 10, 10, 64, 64, 0, 1, 1, 1, 1, 0, nTexture, 0, 0, 64, 64);
    scene.Frame({});
    EXPECT_EQ(scene.Pixel(42, 42), 0xFF0000u);   // the middle of the portrait
    EXPECT_EQ(scene.Pixel(12, 12), 0x000000u);
    EXPECT_EQ(scene.Pixel(100, 75), 0x0000FFu);   // it was not placed in the scene itself

    kernel.GetUserPhysicsMgr()->Unregister(pPortrait);
    EXPECT_FALSE(kernel.GetTexture(nTexture));
}
