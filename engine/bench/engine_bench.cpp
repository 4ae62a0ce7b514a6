// What a frame of many objects costs: finding those in view, allocations while they are drawn, terrain and particles.
#include "../ModelFiles/tests/modelhelpers.h"
#include "../tests/enginescene.cpp"
#include "withoutdriver.h"
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <new>
#include <random>
#include "twaniobject.h"
#include "3ddevice.h"
#include "twcamera.h"
#include "twlodworld.h"
#include "twparticle.h"

// Grows with every call of the operator new below. A measurement takes the difference between two
// readings.
static long g_Allocations = 0;

// Replaces the global operator for the whole program, so allocations inside the engine code linked
// into it count as well. The matching deletes must use free, because the memory comes from malloc.
void* operator new(std::size_t nSize)
{
    ++g_Allocations;
    if (void* p = std::malloc(nSize))
        return p;
    throw std::bad_alloc();
}
void operator delete(void* p) noexcept { std::free(p); }
void operator delete(void* p, std::size_t) noexcept { std::free(p); }

/// A square field of boxes, 100 units apart, around the world's origin.
static std::vector<EngineScene::Placed> PlaceField(EngineScene& scene, int nCount)
{
    const int nSkin = scene.BoxSkin(10, {1, 0, 0, 1});
    // Rounded up so that the square has room for all objects. 2000 objects give a side of 45, and
    // the first stands at x and z -2200.
    const int nSide = int(std::ceil(std::sqrt(nCount)));
    std::vector<EngineScene::Placed> objects;
    for (int i = 0; i < nCount; ++i)
        objects.push_back(
            {scene.Kernel().CreateStaticObjectFromSkin(nSkin), {(i % nSide - nSide / 2) * 100.0f, 0, (i / nSide - nSide / 2) * 100.0f}});
    return objects;
}

// Times UpdateFrame alone. Handing over the matrices and clearing the lists happen in every round,
// but outside the clock.
static void MeasureCulling()
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const auto objects = PlaceField(scene, 29900);
    double fBest = 1e9;
    size_t nVisible = 0;
    for (int nRound = 0; nRound < 200; ++nRound) {
        for (const EngineScene::Placed& placed : objects) {
            D3DXMATRIX matrix;
            D3DXMatrixTranslation(&matrix, placed.position.x, placed.position.y, placed.position.z);
            kernel.UpdateObject(placed.object, &matrix);
        }
        const auto start = std::chrono::steady_clock::now();
        kernel.UpdateFrame();
        fBest = std::min(fBest, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
        CTwCamera* pCamera = kernel.GetCamera(scene.Camera());
        nVisible = pCamera->GetRenderList().size();
        // Empties the lists, so that the next round does not start with this round's objects.
        pCamera->ClearRenderLists();
        kernel.ResetDeviceStates();
    }
    // Scales the time from the 29900 objects placed to 30000; the visible count is the last
    // round's and is not scaled.
    std::printf("cull_30000 %.2f ms (%zu visible)\n", fBest * 30000 / objects.size(), nVisible);
}

static void MeasureSubmission()
{
    EngineScene scene;
    D3DXMATRIX above;
    D3DXMatrixTranslation(&above, 0, 0, -4000);
    scene.Kernel().GetObject(scene.Camera())->SetObjectMatrix(&above);
    auto objects = PlaceField(scene, 2000);
    // Stands the field upright before the camera, with half the spacing: the depth becomes the
    // height, and the wall reaches from -1100 to 1100 both ways.
    for (EngineScene::Placed& placed : objects)
        placed.position = {placed.position.x / 2, placed.position.z / 2, 0};
    // These frames do the work of first use, which would otherwise count as allocations of an
    // ordinary frame.
    for (int i = 0; i < 3; ++i)
        scene.Frame(objects);
    constexpr int nFrames = 10;
    const long nBefore = g_Allocations;
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < nFrames; ++i)
        scene.Frame(objects);
    // An average over the frames, unlike the best round that the other measurements take.
    const double ms = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count() / nFrames;
    // The division drops the fraction: 25 allocations in 10 frames are printed as 2.
    std::printf("submit_allocations %ld a frame\nframe_2000 %.2f ms\n", (g_Allocations - nBefore) / nFrames, ms);
}

/// What each bone of 1000 models costs: sampling, blending of two animations, and palettes.
static void MeasureAnimation()
{
    constexpr int nModels = 1000, nBones = 30, nRounds = 200;
    const std::vector<int> lengths = {40, 60, 30, 80, 50, 44, 36, 70};
    const std::unique_ptr<CTwAni> pAni = MakeChain(nBones, lengths);
    // The fixed seed gives the same moments in every run, so that results can be compared.
    std::mt19937 random(1);
    struct Moment
    {
        int nAni;
        float fFrame;
    };
    // Two for each model: the even one is its current animation, the odd one is blended in.
    std::vector<Moment> moments(nModels * 2);
    for (Moment& moment : moments) {
        moment.nAni = int(random() % lengths.size());
        // Stays below the last frame: in an animation of 40 frames, a draw of 500 gives 0.5 * 39 =
        // 19.5.
        moment.fFrame = float(random() % 1000) / 1000 * float(lengths[moment.nAni] - 1);
    }
    std::vector<D3DXMATRIX> palettes(nModels * nBones);
    double fBest = 1e9;
    for (int nRound = 0; nRound < nRounds; ++nRound) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < nModels; ++i) {
            pAni->SetCurrentAni(moments[i * 2].nAni, moments[i * 2].fFrame);
            pAni->AddBlendAni(moments[i * 2 + 1].nAni, moments[i * 2 + 1].fFrame, 0.3f, 0);
            pAni->UpdateBones(&palettes[i * nBones]);
        }
        fBest = std::min(fBest, std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count());
    }
    std::printf("animation_per_bone %.1f ns\n", fBest / (nModels * nBones));
}

/// A crowd of 1000 models of 30 bones: each by itself, and in eight different moments, sharing what another has worked out in this
/// frame, or in any before.
static void MeasureCrowd()
{
    constexpr int nModels = 1000, nBones = 30;
    constexpr struct
    {
        const char* szName;
        int nMoments;
        bool bCached;
    } CROWDS[] = {{"animation_single", nModels, false}, {"animation_shared", 8, false}, {"animation_cached", 8, true}};
    EngineScene scene;
    const std::unique_ptr<CTwAni> pAni = MakeChain(nBones, {40});
    // The three cases differ in how many models share a moment and in the cache switch. The
    // animation set is made outside the loop and so outlives the crowds, which get only a bare
    // pointer to it.
    for (const auto& [szName, nMoments, bCached] : CROWDS) {
        std::vector<std::unique_ptr<CTwAniObject>> crowd;
        for (int i = 0; i < nModels; ++i) {
            CTwAniObject& object = *crowd.emplace_back(std::make_unique<CTwAniObject>());
            object.SetAnimationSet(pAni.get(), 200);
            // With 8 moments the models start at frames 0, 4.5, 9 and so on to 31.5, so 125 models
            // share each. With 1000 moments no two are alike.
            object.PushCurrentAni(0, float(i % nMoments) * 36 / float(nMoments));
        }
        double fBest = 1e9;
        for (int nRound = 0; nRound < 50; ++nRound) {
            // Sets the cache switch before the clock starts, so the message is not part of the
            // time.
            for (const auto& pObject : crowd)
                pObject->ProcessMessage(ANIMSG_SET_ANI_CACHE, bCached, 0, 0);
            const auto start = std::chrono::steady_clock::now();
            for (const auto& pObject : crowd)
                pObject->UpdateLinks(0);
            fBest = std::min(fBest, std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count());
            scene.Kernel().ResetDeviceStates();
        }
        std::printf("%s %.1f ns a bone\n", szName, fBest / (nModels * nBones));
    }
}

/// The lowest time that the work took in some rounds, in milliseconds.
template <class Work>
static double Best(int nRounds, Work work)
{
    double fBest = 1e9;
    for (int i = 0; i < nRounds; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work();
        // Interruptions by other programs only lengthen a round, so the lowest time is the closest
        // to the cost of the work itself.
        fBest = std::min(fBest, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    return fBest;
}

struct PassCost
{
    double ms;
    UINT draws;
};

/// What a pass takes to put its draws together, without the driver's share.
template <class Pass>
static PassCost MeasurePass(EngineScene& scene, Pass pass)
{
    scene.Kernel().SetActiveCamera(scene.Camera());
    scene.Kernel().GetDevice()->BeginScene();
    pass();   // what is made on first use
    // Made after the first run, so that buffers and other things of first use are still created
    // through the driver. It lasts until the function returns.
    const WithoutDriver withoutDriver;
    constexpr int nRounds = 100;
    const UINT nBefore = D3DGetCounters().draws;
    const double ms = Best(nRounds, pass);
    // The counter runs on over all rounds, so the difference is divided to give the draws of a
    // single pass.
    const UINT nDraws = (D3DGetCounters().draws - nBefore) / nRounds;
    scene.Kernel().GetDevice()->EndScene();
    scene.Kernel().EndActiveCamera();
    return {ms, nDraws};
}

static void MeasureTerrain()
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    constexpr int nSide = 400;
    std::vector<short> heights;
    // One height for each corner, 401 x 401 of them. The product keeps neighbours apart within 0
    // to 499: corner 1 gets 419, corner 2 gets 338.
    for (int i = 0; i < (nSide + 1) * (nSide + 1); ++i)
        heights.push_back(short(i * 7919 % 500));
    const char* const noTextures[6] = {};
    kernel.CreateWorld(nSide, nSide, heights.data(), noTextures, nullptr, nullptr, nullptr);

    constexpr int nQueries = 1000000;
    float fSum = 0;
    const double ms = Best(5, [&] {
        // The places stay inside the world, which is 80000 units wide: the largest x is 79998.3
        // and the largest z 79998.6.
        for (int i = 0; i < nQueries; ++i)
            fSum += kernel.GetWorldHeightAt(i % 79999 + 0.3f, i * 13 % 79999 + 0.6f);
    });
    // Printing depends on the sum, so the compiler cannot drop the queries as unused. The factor
    // turns milliseconds into nanoseconds: 5 ms for a million queries are 5 ns each.
    std::printf("height_query %.1f ns%s\n", ms * 1e6 / nQueries, fSum == 0 ? " of nothing" : "");

    D3DXMATRIX eye;
    // Halfway along the edge z = 0, and above the highest ground of 499.
    D3DXMatrixTranslation(&eye, 40000, 600, 0);
    kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
    kernel.GetCamera(scene.Camera())->SetPerspective(10, 100000, 1);
    scene.Frame({});
    const PassCost submit = MeasurePass(scene, [&] { kernel.GetWorld()->Render(kernel.GetDevice()); });
    std::printf("terrain_submit %.2f ms (%u draws)\n", submit.ms, submit.draws);
}

/// Soldiers of 24 bones in view, all in poses of their own.
static void MeasureSoldiers()
{
    constexpr int nBones = 24, nSoldiers = 400;
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    // The animation, the mesh and the skin are written as files first, because the kernel loads
    // them by name.
    MakeChain(nBones, {40})->Save("soldier.ta");
    const D3DXVECTOR3 low(-10, 0, -10), high(10, 180, 10);
    TwSubMeshData body;
    body.nFlags = TwSubMeshData::SKINNED;
    body.NodeName = "Body";
    body.Stream = BoxStream(low, high);
    body.Stream.nLinkCount = 1;
    for (int i = 0; i < nBones; ++i)
        body.Stream.BoneNames.push_back(i ? "Bone" + std::to_string(i) : "Root");
    // The indices are value-initialised to zero, so every vertex hangs on the first bone.
    AddElement(body.Stream, D3DDECLTYPE_SHORT2, D3DDECLUSAGE_BLENDINDICES, std::vector<std::array<short, 2>>(body.Stream.nVertexCount));
    WriteMesh("soldier.tm", body, low, high);
    TwSkinFile skin;
    skin.MeshFile = "soldier.tm";
    skin.SubMeshes.emplace_back().EffectFile = "Diffuse.fx";
    CTwFileStream file("soldier.skin", CTwFileStream::WRITE);
    skin.Write(&file);
    // Closed before LoadSkin opens the same file to read it.
    file.Close();

    const int nSlot = kernel.LoadSkin(-1, "soldier.skin"), nAni = kernel.LoadAni(-1, "soldier.ta", false);
    for (int i = 0; i < nSoldiers; ++i) {
        const int nObject = kernel.CreateAniObjectFromSkin(nSlot, nAni);
        // Each soldier is 0.09 frames ahead of the one before; the last stands at 35.91, still
        // inside the 40 frames.
        kernel.SetCurrentAni(nObject, 0, i * 0.09f);
        D3DXMATRIX place;
        // D3DXMatrixTranslation returns the matrix it filled. The soldiers stand in 20 rows of 20,
        // 20 units apart.
        kernel.UpdateObject(nObject, D3DXMatrixTranslation(&place, i % 20 * 20.0f - 200, -100, i / 20 * 20.0f));
    }
    kernel.UpdateFrame();
    // Read before the passes, as the time is shared out among the soldiers in view and not among
    // all 400.
    const size_t nVisible = kernel.GetCamera(scene.Camera())->GetRenderList().size();
    const PassCost submit = MeasurePass(scene, [&] { kernel.RenderObjectList(); });
    std::printf("soldier_submit %.3f microseconds (%zu soldiers, %u draws)\n", 1000 * submit.ms / nVisible, nVisible, submit.draws);
    kernel.ResetDeviceStates();
}

/// Three hundred playing objects, each of two emitters, in view.
static void MeasureParticles()
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    CTwParticleGroup sparks;
    PARTICLE_EMITTER_DATA emitter{};
    emitter.nParticleCount = 30;
    emitter.nLife = emitter.nEmissionFrames = 30;
    emitter.fSpeedMin = emitter.fSpeedMax = 50;
    emitter.vDirection = D3DXVECTOR3(0, 1, 0);
    emitter.nSrcBlend = 4;
    emitter.nDestBlend = 1;
    sparks.AddEmitter(&emitter);
    // The same data again, which gives the group its second emitter.
    sparks.AddEmitter(&emitter);
    CTwFileStream file("sparks.tpf", CTwFileStream::WRITE);
    sparks.Save(&file);
    file.Close();
    const int nGroup = kernel.LoadParticleGroup(-1, "sparks.tpf");
    for (int i = 0; i < 300; ++i) {
        D3DXMATRIX place;
        // Upright before the camera, in 15 rows of 20: x from -200 to 180, y from -150 to 130.
        D3DXMatrixTranslation(&place, i % 20 * 20.0f - 200, i / 20 * 20.0f - 150, 0);
        kernel.CreateParticleObject(nGroup, true, false, &place, 1, nullptr, false);
    }
    // Lets the emitters play for 20 frames first, so that the measured pass finds particles to
    // draw.
    for (int i = 0; i < 20; ++i)
        scene.Frame({});
    const PassCost submit = MeasurePass(scene, [&] { kernel.RenderParticleObjectList(); });
    std::printf("particles_300 %.2f ms (%u draws)\n", submit.ms, submit.draws);
}

// Every measurement but the first makes a scene of its own, which ends with its function, so no
// two scenes exist at once.
int main()
{
    MeasureAnimation();
    MeasureCrowd();
    MeasureTerrain();
    MeasureSoldiers();
    MeasureParticles();
    MeasureCulling();
    MeasureSubmission();
}
