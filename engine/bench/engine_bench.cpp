// What a frame of many objects costs: finding those in view, and allocations while they are drawn.
#include "../Models/tests/modelhelpers.h"
#include "../tests/enginescene.cpp"
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <new>
#include "twaniobject.h"
#include "twcamera.h"

static long g_Allocations = 0;

void* operator new(std::size_t size)
{
    g_Allocations++;
    if (void* p = std::malloc(size))
        return p;
    throw std::bad_alloc();
}
void operator delete(void* p) noexcept { std::free(p); }
void operator delete(void* p, std::size_t) noexcept { std::free(p); }

/// A square field of boxes, 100 units apart, around the world's origin.
static std::vector<EngineScene::Placed> PlaceField(EngineScene& scene, int count)
{
    const int skin = scene.BoxSkin(10, {1, 0, 0, 1});
    const int side = static_cast<int>(std::ceil(std::sqrt(count)));
    std::vector<EngineScene::Placed> objects;
    for (int i = 0; i < count; i++)
        objects.push_back(
            {scene.Kernel().CreateStaticObjectFromSkin(skin), {(i % side - side / 2) * 100.0f, 0, (i / side - side / 2) * 100.0f}});
    return objects;
}

static void MeasureCulling()
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const auto objects = PlaceField(scene, 29900);
    double best = 1e9;
    size_t visible = 0;
    for (int round = 0; round < 200; round++) {
        for (const EngineScene::Placed& placed : objects) {
            D3DXMATRIX matrix;
            D3DXMatrixTranslation(&matrix, placed.position.x, placed.position.y, placed.position.z);
            kernel.UpdateObject(placed.object, &matrix);
        }
        const auto start = std::chrono::steady_clock::now();
        kernel.UpdateFrame();
        best = std::min(best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
        CTwCamera* pCamera = kernel.GetCamera(scene.Camera());
        visible = pCamera->GetRenderList().size();
        pCamera->ClearRenderLists();
        kernel.ResetDeviceStates();
    }
    std::printf("cull_30000 %.2f ms (%zu visible)\n", best * 30000 / objects.size(), visible);
}

static void MeasureSubmission()
{
    EngineScene scene;
    D3DXMATRIX above;
    D3DXMatrixTranslation(&above, 0, 0, -4000);
    scene.Kernel().GetObject(scene.Camera())->SetObjectMatrix(&above);
    auto objects = PlaceField(scene, 2000);
    for (EngineScene::Placed& placed : objects)
        placed.position = {placed.position.x / 2, placed.position.z / 2, 0};
    for (int i = 0; i < 3; i++)
        scene.Frame(objects);
    constexpr int frames = 10;
    const long before = g_Allocations;
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < frames; i++)
        scene.Frame(objects);
    const double ms = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count() / frames;
    std::printf("submit_allocations %ld a frame\nframe_2000 %.2f ms\n", (g_Allocations - before) / frames, ms);
}

/// A crowd of 1000 models of 30 bones in eight different moments: each by itself, and sharing what another has worked out.
static void MeasureCrowd()
{
    EngineScene scene;
    const std::unique_ptr<CTwAni> pAni = MakeChain(30, {40});
    std::vector<std::unique_ptr<CTwAniObject>> crowd;
    for (int i = 0; i < 1000; i++) {
        CTwAniObject& object = *crowd.emplace_back(std::make_unique<CTwAniObject>());
        object.SetAnimationSet(pAni.get(), 200);
        object.PushCurrentAni(0, i % 8 * 4.5f);
    }
    for (const bool cached : {false, true}) {
        double best = 1e9;
        for (int round = 0; round < 50; round++) {
            for (const auto& pObject : crowd)
                pObject->ProcessMessage(ANIMSG_SET_ANI_CACHE, cached, 0, 0);
            const auto start = std::chrono::steady_clock::now();
            for (const auto& pObject : crowd)
                pObject->UpdateLinks(0);
            best = std::min(best, std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count());
            scene.Kernel().ResetDeviceStates();
        }
        std::printf("%s %.1f ns a bone\n", cached ? "animation_shared" : "animation_single", best / (1000 * 30));
    }
}

int main()
{
    MeasureCrowd();
    MeasureCulling();
    MeasureSubmission();
}
