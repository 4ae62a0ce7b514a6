/*
 * Writes small effect, skin and particle files, loads them through the kernel and plays them frame
 * by frame in an EngineScene, judging the result by the colour of single pixels or by the state
 * that the kernel reports. The helpers build an effect file in the order in which it is read:
 * header, elements with their tables, then the values that depend on the element's type and the
 * file's version. A file has to be closed before it is loaded, and an effect has to be set playing
 * before its frames count. Each scene.Frame draws a picture and moves the effects on by one frame,
 * while AdvanceFXFrame moves them on without a picture. With the usual camera, 200 units to the
 * side at the origin's depth are 32 pixels from the middle at x = 100.
 */
#include "enginescene.h"
#include "../Streams/tests/damagedfile.h"
#include "twaniobject.h"
#include "twfilestream.h"
#include "twfxobject.h"
#include "twfxloadobject.h"
#include "twparticle.h"
#include "twskinfile.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

namespace {

// Blue without alpha, as Pixel reports it. The effects here are green or red, so they can't be
// mistaken for it.
constexpr DWORD BACKGROUND = 0x0000FF;

// The first number of a key is its time, the others are its values: {4, 200, 0, 0} in a position
// table means x = 200 at time 4. The table takes ownership of each key.
void AddKeys(CTwFXTable* pTable, int nType, std::initializer_list<std::array<float, 4>> keys)
{
    for (const auto& key : keys)
        pTable->AddKey(std::make_unique<CTwFXTableValue>(nType, key[0], key[1], key[2], key[3]));
}

void WriteInts(CTwDataStream& stream, std::initializer_list<int> values)
{
    for (int nValue : values)
        stream.Write(&nValue, 4, 4);
}

// Writes the part that all element types share. What follows the tables depends on the type and
// the version, and the caller has to write it directly afterwards, or the reader loses its place.
void WriteElement(CTwDataStream& stream, int nType, const char* szName, int nStart, int nEnd,
                  std::initializer_list<std::array<float, 4>> path, float fAlpha = 1)
{
    // The length stands before the name, and the name has no terminator. An empty name is a length
    // of 0 with no bytes after it.
    WriteInts(stream, {nType, int(std::strlen(szName))});
    stream.Write(szName, DWORD(std::strlen(szName)), 0);
    WriteInts(stream, {nStart, nEnd, 0});
    // The tables are saved in the order of their index, filled or not. A single key at time 0
    // holds for the whole life of the element.
    CTwFXTable tables[FX_TABLE_COUNT];
    AddKeys(&tables[FX_TABLE_COLOR], FX_VALUE_COLOR, {{0, 0, 1, 0}});
    AddKeys(&tables[FX_TABLE_ALPHA], FX_VALUE_ALPHA, {{0, fAlpha, 0, 0}});
    AddKeys(&tables[FX_TABLE_SCALE], FX_VALUE_SCALE, {{0, 1, 0, 0}});
    AddKeys(&tables[FX_TABLE_POSITION], FX_VALUE_POSITION, path);
    AddKeys(&tables[FX_TABLE_ROTATION], FX_VALUE_ROTATION, {{0, 0, 0, 0}});
    for (const CTwFXTable& table : tables)
        table.Save(&stream);
}

// The title fills its 24 bytes exactly, 23 letters and the terminator. A higher version makes the
// reader expect more values behind each element, so it must fit what the caller writes there.
void WriteHeader(CTwDataStream& stream, int nFrames, int nElements, float fVersion = 1.4f)
{
    const char szName[24] = "Tarnwell FX Export File";
    stream.Write(szName, sizeof szName, 0);
    stream.Write(&fVersion, sizeof fVersion, 0);
    WriteInts(stream, {nFrames, nElements});
}

/// A green box that crosses the picture between frames 2 and 7 of 10.
void WriteBoxEffect(const char* szFile, const char* szSkin, float fAlpha = 1)
{
    CTwFileStream stream(szFile, CTwFileStream::WRITE);
    WriteHeader(stream, 10, 1);
    // The times of the path count from the start of the element: time 0 is frame 2 at x = -200,
    // time 4 is frame 6 at x = 200. That makes 100 units a frame, with the middle reached in frame
    // 4.
    WriteElement(stream, FX_ELEMENT_MESH, szSkin, 2, 7, {{0, -200, 0, 0}, {4, 200, 0, 0}}, fAlpha);
    WriteInts(stream, {0});
}

/// A steady cloud of big red particles; without a texture they are squares.
int LoadCloud(CTwKernel& kernel, bool bEndless)
{
    CTwParticleGroup cloud;
    PARTICLE_EMITTER_DATA param{};
    param.nParticleCount = 20;
    param.nLife = 10;
    // Twenty particles over ten frames are two in each frame, and as each lives for ten frames,
    // the endless cloud never thins out. Otherwise all twenty are born in a single frame.
    param.nEmissionFrames = bEndless ? 10 : 1;
    param.nTextureRepeat = 1;
    param.nSrcBlend = 1;
    cloud.AddEmitter(&param);
    AddKeys(cloud.GetEmitter(0)->GetTable(0), FX_VALUE_COLOR, {{0, 1, 0, 0}});
    AddKeys(cloud.GetEmitter(0)->GetTable(1), FX_VALUE_ALPHA, {{0, 1, 0, 0}});
    AddKeys(cloud.GetEmitter(0)->GetTable(2), FX_VALUE_SCALE, {{0, 100, 0, 0}});
    // The picture is written below without this folder, so the group has to find it by its bare
    // name.
    cloud.SetEmitterTexture(0, "folder\\white.tga");
    CTwFileStream file("cloud.tpf", CTwFileStream::WRITE);
    cloud.Save(&file);
    // Without this the stream would stay open until the function returns, which is after the group
    // is loaded.
    file.Close();

    const BYTE tga[] = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 1, 0, 32, 8, 255, 255, 255, 255};
    CTwFileStream("white.tga", CTwFileStream::WRITE).Write(tga, sizeof tga, 0);
    return kernel.LoadParticleGroup(-1, "cloud.tpf");
}

// D3DXMatrixTranslation returns the address of the local matrix; it is copied into the result
// before the local ends.
D3DXMATRIX At(float x, float y, float z)
{
    D3DXMATRIX matrix;
    return *D3DXMatrixTranslation(&matrix, x, y, z);
}

}

TEST(Effect, ShowsItsMeshOnItsWayInItsFrames)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    scene.BoxSkin(60, {1, 1, 1, 1});
    WriteBoxEffect("box.tfx", "box0.skin");
    const int nSlot = kernel.LoadFXTemplate(-1, "box.tfx");
    // With -1 the kernel picks the slot itself, and it takes slots from 300 on. The same file
    // under other capitals must give the slot it already has.
    ASSERT_GE(nSlot, 300);
    EXPECT_EQ(kernel.LoadFXTemplate(-1, "BOX.tfx"), nSlot);
    const int nEffect = kernel.CreateFXObject(nSlot);
    scene.Frame({{nEffect, {0, 0, 0}}});
    kernel.SetFXObjectState(nEffect, FX_PLAY, 2);
    // Two passes of ten frames, then two frames more. Frame 12 is frame 2 of the second pass and
    // shows the box on the left again; frame 22 would do the same in a third pass, but the effect
    // has stopped by then.
    for (int i = 1; i <= 22; ++i) {
        scene.Frame({{nEffect, {0, 0, 0}}});
        const int nFrame = i % 10;   // of its pass
        const bool bShown = i < 20 && nFrame >= 2 && nFrame < 7;
        // These are x = -200, 0 and 200. The box moves 16 pixels a frame, so it covers each of
        // them in one frame of a pass.
        const DWORD nLeft = scene.Pixel(68, 75), nMiddle = scene.Pixel(100, 75), nRight = scene.Pixel(132, 75);
        EXPECT_EQ(nLeft != BACKGROUND, bShown && nFrame == 2) << i;
        EXPECT_EQ(nMiddle != BACKGROUND, bShown && nFrame == 4) << i;
        EXPECT_EQ(nRight != BACKGROUND, bShown && nFrame == 6) << i;
        EXPECT_TRUE(nMiddle == BACKGROUND || nMiddle == 0x00FF00u);
    }
    EXPECT_EQ(kernel.GetFXObjectState(nEffect), FX_STOP);
    // The object goes while the scene has just used it; the empty frame checks that drawing copes
    // with that.
    kernel.DeleteObject(nEffect);
    scene.Frame({});
}

// Two cameras share the picture, each with one half. The alpha of the element must be applied once
// to the mesh and not once more for each camera, or a half would turn into a quarter in the second
// view.
TEST(Effect, IsAsTranslucentInEachCamera)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    D3DXMATRIX eye = At(0, 0, -1000);
    for (float fLeft : {0.0f, 0.5f})
        kernel.GetObject(kernel.CreateCameraObject(-1, fLeft, 0, 0.5f, 1, false))->SetObjectMatrix(&eye);
    kernel.DeleteObject(scene.Camera());
    scene.BoxSkin(60, {1, 1, 1, 1});
    // A skin of its own for the mesh that BoxSkin has made, with default.fx as its effect.
    TwSkinFile skin;
    skin.MeshFile = "box0.tm";
    skin.SubMeshes.resize(1);
    skin.SubMeshes[0].EffectFile = "default.fx";
    {
        CTwFileStream stream("glass.skin", CTwFileStream::WRITE);
        skin.Write(&stream);
    }
    WriteBoxEffect("glass.tfx", "glass.skin", 0.5f);
    const int nEffect = kernel.CreateFXObject(kernel.LoadFXTemplate(-1, "glass.tfx"));
    kernel.SetFXObjectState(nEffect, FX_PLAY, 1);
    for (int i = 0; i < 4; ++i)
        scene.Frame({{nEffect, {0, 0, 0}}});
    // Checked first, because two empty halves would be equal as well.
    EXPECT_NE(scene.Pixel(50, 75), BACKGROUND);
    // Pixels 50 and 150 are the middles of the two halves.
    EXPECT_EQ(scene.Pixel(150, 75), scene.Pixel(50, 75));
}

// The same thin plate is seen from its edge, once left as it is and once turned to the camera.
TEST(Effect, FlatMeshTurnsTowardTheCamera)
{
    for (const bool bFaces : {false, true}) {
        EngineScene scene;
        CTwKernel& kernel = scene.Kernel();
        scene.BoxSkin(60, {1, 1, 1, 1});
        {
            CTwFileStream stream("plate.tfx", CTwFileStream::WRITE);
            WriteHeader(stream, 1000, 1, 1.5f);
            WriteElement(stream, FX_ELEMENT_MESH, "box0.skin", 0, 1000, {{0, 0, 0, 0}});
            // Version 1.5 reads these values and three scale tables behind the element. The second
            // value is what differs between the two cases: 5 turns the mesh to the camera, 0
            // leaves it.
            WriteInts(stream, {0, bFaces ? 5 : 0, 4, 1, 5, 6});
            // A table without keys leaves its axis at full size. The third one squeezes z to a
            // fifth, and z is what runs across the picture when the camera looks along x.
            CTwFXTable whole, thin;
            AddKeys(&thin, FX_VALUE_SCALE, {{0, 0.2f, 0, 0}});
            for (const CTwFXTable* pTable : {&whole, &whole, &thin})
                pTable->Save(&stream);
        }
        const int nEffect = kernel.CreateFXObject(kernel.LoadFXTemplate(-1, "plate.tfx"));
        D3DXMATRIX eye;
        D3DXMatrixRotationY(&eye, 1.5707964f);   // looks along x, at the plate's edge
        eye._41 = -1000;
        kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
        kernel.SetFXObjectState(nEffect, FX_PLAY, 0);
        for (int i = 0; i < 3; ++i)
            scene.Frame({{nEffect, {0, 0, 0}}});
        EXPECT_EQ(scene.Pixel(100, 75), 0x00FF00u);
        // Seven pixels from the middle is beside the plate's edge but still on its face, so green
        // here means that it has turned.
        EXPECT_EQ(scene.Pixel(107, 75), bFaces ? 0x00FF00u : BACKGROUND);
    }
}

// Opaque and translucent meshes are both tried, since ignoring the depth must work for either.
TEST(Effect, WhatIgnoresDepthIsSeenThroughTheGround)
{
    constexpr int nSide = 40;
    for (const float fAlpha : {1.0f, 0.9f})
        for (const int nDepth : {0, 1}) {
            EngineScene scene;
            CTwKernel& kernel = scene.Kernel();
            // Forty fields have 41 corners along a side. The heights start at zero, so the ground
            // is flat and hides the box 200 units below it.
            const std::vector<short> level((nSide + 1) * (nSide + 1));
            const char* const noTextures[6] = {};
            kernel.CreateWorld(nSide, nSide, level.data(), noTextures, nullptr, nullptr, nullptr);
            scene.BoxSkin(60, {1, 1, 1, 1});
            {
                CTwFileStream stream("buried.tfx", CTwFileStream::WRITE);
                WriteHeader(stream, 1000, 1, 1.6f);
                WriteElement(stream, FX_ELEMENT_MESH, "box0.skin", 0, 1000, {{0, 0, 0, 0}}, fAlpha);
                // The last value belongs to version 1.6: 0 lets the element ignore the depth, 1
                // lets the ground cover it.
                WriteInts(stream, {0, 0, 0, 1, 5, 6, nDepth});
                const CTwFXTable whole;
                for (int i = 0; i < 3; ++i)
                    whole.Save(&stream);
            }
            const int nEffect = kernel.CreateFXObject(kernel.LoadFXTemplate(-1, "buried.tfx"));
            D3DXMATRIX eye;
            D3DXMatrixRotationX(&eye, 1.5707964f);   // looks down
            eye._41 = eye._43 = 1000;
            eye._42 = 1000;
            kernel.GetObject(scene.Camera())->SetObjectMatrix(&eye);
            kernel.SetFXObjectState(nEffect, FX_PLAY, 0);
            for (int i = 0; i < 3; ++i)
                scene.Frame({{nEffect, {1000, -200, 1000}}});
            const DWORD nPixel = scene.Pixel(100, 75);
            EXPECT_NE(nPixel, BACKGROUND);
            // The box shows through if green is more than 100 above red. Adding to red instead of
            // subtracting from green keeps the unsigned numbers from wrapping below zero.
            EXPECT_EQ((nPixel >> 8 & 0xFF) > (nPixel >> 16) + 100, nDepth == 0) << fAlpha << ' ' << nDepth << ' ' << std::hex << nPixel;
        }
}

TEST(Effect, LightReachesOnlyWhileItsElementLasts)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    {
        CTwFileStream stream("light.tfx", CTwFileStream::WRITE);
        WriteHeader(stream, 10, 1);
        WriteElement(stream, FX_ELEMENT_POINT_LIGHT, "", 3, 6, {{0, 100, 0, 0}});
        // The value behind a light's tables is its range. At x = 100 with 200 units it reaches
        // from -100 to 300.
        WriteInts(stream, {200});
    }
    const int nEffect = kernel.CreateFXObject(kernel.LoadFXTemplate(-1, "light.tfx"));
    kernel.SetFXObjectState(nEffect, FX_PLAY, 0);
    for (int nFrame = 1; nFrame < 9; ++nFrame) {
        scene.Frame({{nEffect, {0, 0, 0}}});
        // The lists hold the lights of the current frame, so they are built anew after each frame
        // and before anything is selected.
        kernel.BuildPointLightLists();
        const bool bLit = nFrame >= 3 && nFrame < 6;
        // The result is a count, compared with 0 or 1. The sphere at 250 is 150 away and within
        // range; the one at -150 is 250 away, and its radius of 10 doesn't bridge the remaining
        // 50.
        EXPECT_EQ(kernel.SelectPointLights(250, 0, 0, 10), bLit) << nFrame;
        EXPECT_EQ(kernel.SelectPointLights(-150, 0, 0, 10), 0);
    }
}

// Steps an effect object by hand, without drawing, so that the frame in which it changes its state
// can be checked exactly.
TEST(Effect, PlayStates)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    scene.BoxSkin(60, {1, 1, 1, 1});
    WriteBoxEffect("box.tfx", "box0.skin");
    // Declared before the effect and so destroyed after it, because the elements are made from
    // this template.
    CTwFXTemplate effectTemplate;
    ASSERT_TRUE(effectTemplate.Load("box.tfx"));
    CTwFXObject effect;
    effect.CreateElements(&effectTemplate);
    const auto step = [&](int nFrames) {
        for (int i = 0; i < nFrames; ++i) {
            kernel.AdvanceFXFrame();
            effect.UpdateLinks(0);
        }
    };
    // Zero loops and one loop both mean a single pass. One step before the end the effect still
    // plays, in frame 9 of its last pass, and the next step stops it.
    const struct
    {
        int loops, frames;
    } cases[] = {{0, 10}, {1, 10}, {3, 30}};
    for (const auto& c : cases) {
        effect.SetPlayState(FX_PLAY, c.loops);
        effect.SetShow(true);
        step(c.frames - 1);
        EXPECT_EQ(effect.GetPlayState(), FX_PLAY) << c.loops;
        EXPECT_EQ(effect.GetCurrentFrame(), 9u);
        step(1);
        EXPECT_EQ(effect.GetPlayState(), FX_STOP) << c.loops;
    }

    // With -1 it repeats without end: after 1004 steps of a ten-frame effect it stands in frame 4.
    effect.SetPlayState(FX_PLAY, -1);
    step(1004);
    effect.SetPlayState(FX_PAUSE, 0);
    step(100);
    EXPECT_EQ(effect.GetCurrentFrame(), 4u);
    effect.SetPlayState(FX_RESUME, 0);
    // No frame has passed since the pause ended, so the effect must still be in frame 4 and not
    // catch up the hundred it stood still.
    effect.UpdateLinks(0);
    EXPECT_EQ(effect.GetCurrentFrame(), 4u);
    step(2);
    EXPECT_EQ(effect.GetCurrentFrame(), 6u);
    // Ends the repetition but plays the current pass to its end: from frame 6 that takes four more
    // steps.
    effect.SetPlayState(FX_END_LOOPING, 0);
    step(4);
    EXPECT_EQ(effect.GetPlayState(), FX_STOP);
    effect.Release();
}

// A template is refused as a whole, with -1, if its skin or the file itself can't be found, if an
// element has an unknown type, or if the header holds zeros behind a valid title.
TEST(Effect, FilesWithUnknownOrMissingPartsAreRefused)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    WriteBoxEffect("noskin.tfx", "nowhere.skin");
    EXPECT_EQ(kernel.LoadFXTemplate(-1, "noskin.tfx"), -1);
    EXPECT_EQ(kernel.LoadFXTemplate(-1, "nowhere.tfx"), -1);
    {
        CTwFileStream stream("type.tfx", CTwFileStream::WRITE);
        WriteHeader(stream, 10, 1);
        WriteElement(stream, 3, "x", 0, 5, {});
    }
    EXPECT_EQ(kernel.LoadFXTemplate(-1, "type.tfx"), -1);
    {
        CTwFileStream stream("zeros.tfx", CTwFileStream::WRITE);
        WriteHeader(stream, 0, 0, 0);
    }
    EXPECT_EQ(kernel.LoadFXTemplate(-1, "zeros.tfx"), -1);

    scene.BoxSkin(60, {1, 1, 1, 1});
    WriteBoxEffect("box.tfx", "box0.skin");
    CTwFileStream file("box.tfx");
    std::vector<BYTE> bytes(file.GetSize());
    file.Read(bytes.data(), DWORD(bytes.size()), 0);
    // Damage often leaves a file that still loads, and such a template must play as well. There is
    // no result to compare; getting through without a crash is the test.
    ReadDamaged(bytes, 500, [](CTwDataStream* pStream) {
        CTwFXTemplate damaged;
        if (!damaged.LoadFromStream(pStream))
            return;
        CTwFXObject effect;
        effect.CreateElements(&damaged);
        effect.SetPlayState(FX_PLAY, 0);
        // Frame 3 lies within the box's frames 2 to 7, so its element is really at work if the
        // damage has spared those numbers.
        effect.SetFrame(3);
        effect.UpdateLinks(0);
        effect.Release();
    });
}

/// Without "Stop" they live on behind the element's end, as the effect tool shows, but no new ones are born.
TEST(Effect, ItsParticlesDieOutAfterTheirElementsEnd)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    LoadCloud(kernel, true);
    {
        CTwFileStream stream("cloud.tfx", CTwFileStream::WRITE);
        WriteHeader(stream, 60, 1);
        WriteElement(stream, FX_ELEMENT_PARTICLE, "cloud.tpf", 0, 20, {{0, 0, 0, 0}});
        WriteInts(stream, {0, 1, 0});
    }
    const int nEffect = kernel.CreateFXObject(kernel.LoadFXTemplate(-1, "cloud.tfx"));
    // The second pass begins after 54 of the 60 frames, so it restarts an effect that is still
    // playing and must get a new cloud.
    for (const int nPass : {0, 1}) {
        kernel.SetFXObjectState(nEffect, FX_PLAY, 0);
        for (int nFrame = 1; nFrame < 55; ++nFrame) {
            // Clears away the finished cloud as the game goes on, so that the effect can't lean on
            // a particle object that is gone.
            kernel.DeleteFinishedParticleObjects();
            scene.Frame({{nEffect, {0, 0, 0}}});
            // The element ends in frame 20 and the last particles live for ten more frames. Frame
            // 15 is within the element, 25 is in the time of dying out, and after 35 nothing may
            // be left. The frames around 30 are left out, as the exact end isn't the point.
            if (nFrame == 15 || nFrame == 25 || nFrame > 35) {
                EXPECT_EQ(scene.Pixel(100, 75) != BACKGROUND, nFrame < 30) << nPass << ' ' << nFrame;
            }
        }
    }
}

TEST(Particles, AreSeenWhereTheirObjectStandsUntilItEnds)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nGroup = LoadCloud(kernel, true);
    const D3DXMATRIX place = At(200, 0, 0);
    const int nCloud = kernel.CreateParticleObject(nGroup, true, false, &place, 1, nullptr, false);
    // Three times the life of a particle, so the cloud has reached its steady state.
    for (int i = 0; i < 30; ++i)
        scene.Frame({});
    EXPECT_EQ(scene.Pixel(132, 75), 0xFF0000u);
    EXPECT_EQ(scene.Pixel(100, 75), BACKGROUND);

    const D3DXMATRIX moved = At(0, 0, 0);
    // The object is not iterated, so its living particles move along with it: one frame later the
    // old place must be empty and the new one filled.
    kernel.UpdateParticle(nCloud, &moved, false, nullptr);
    scene.Frame({});
    EXPECT_EQ(scene.Pixel(132, 75), BACKGROUND);
    EXPECT_EQ(scene.Pixel(100, 75), 0xFF0000u);

    kernel.SetParticleStopFrame(nCloud, -1);   // the last one is born, and lives on
    for (int i = 0; i < 5; ++i)
        scene.Frame({});
    EXPECT_EQ(scene.Pixel(100, 75), 0xFF0000u);
    // With the five frames before, this makes fifteen since the stop, more than the ten that the
    // last particle lives.
    for (int i = 0; i < 10; ++i)
        scene.Frame({});
    EXPECT_EQ(scene.Pixel(100, 75), BACKGROUND);
    EXPECT_FALSE(kernel.IsParticleObjectAlive(nCloud));
}

/// A battle full of sparks still shows those next to the player, and what somebody steers.
TEST(Particles, TheFarthestMakeRoomForNewOnes)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nGroup = LoadCloud(kernel, false);
    const auto create = [&](float z, bool bSteered) {
        const D3DXMATRIX place = At(0, 0, z);
        return kernel.CreateParticleObject(nGroup, bSteered, false, &place, 1, nullptr, !bSteered);
    };
    // The steered one is by far the farthest of all and would be the first to go if distance alone
    // decided.
    const int nSteered = create(90000, true), nNear = create(100, false);
    std::vector<int> far;
    // Their distance grows with the index, so far[597] is the farthest of those that may be
    // replaced.
    for (int i = 0; i < 598; ++i)
        far.push_back(create(10000 + 10.0f * i, false));
    // Each of these must get a place. Even if all 200 drive out another, that reaches from
    // far[597] down to far[398], so far[300] has to survive.
    for (int i = 0; i < 200; ++i)
        EXPECT_NE(create(200, i == 0), -1);
    EXPECT_TRUE(kernel.IsParticleObjectAlive(nSteered));
    EXPECT_TRUE(kernel.IsParticleObjectAlive(nNear));
    EXPECT_TRUE(kernel.IsParticleObjectAlive(far[300]));
    EXPECT_FALSE(kernel.IsParticleObjectAlive(far[597]));
}

/// The fires of the fallen, which nobody puts out.
TEST(Particles, EndlessOnesMakeRoomWhenThereAreFewOthers)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nGroup = LoadCloud(kernel, true);
    const auto create = [&](float z, bool bLoop) {
        const D3DXMATRIX place = At(0, 0, z);
        return kernel.CreateParticleObject(nGroup, bLoop, false, &place, 1, nullptr, true);
    };
    std::vector<int> fires;
    // Looping objects that nobody steers, each farther away than the one before; the last lies at
    // z = 6090.
    for (int i = 0; i < 600; ++i)
        fires.push_back(create(100 + 10.0f * float(i), true));
    const int nSpark = create(50, false);
    for (int i = 0; i < 50; ++i)
        create(50, false);
    EXPECT_TRUE(kernel.IsParticleObjectAlive(nSpark));
    // The 51 sparks can cost at most the fires 599 down to 549, so number 530 must still burn. The
    // first spark must not be driven out by later ones while there are fires farther away.
    EXPECT_TRUE(kernel.IsParticleObjectAlive(fires[530]));
    EXPECT_FALSE(kernel.IsParticleObjectAlive(fires[599]));
}

/// The smoke of a fire must not change places with its flames.
TEST(Particles, TheNewestLieInFrontOfOthersAtTheSamePlace)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nGroup = LoadCloud(kernel, true);
    const D3DXMATRIX place = At(0, 0, 0);
    // Halves the red of the older clouds, so full red in the middle proves that the newest one
    // lies on top.
    const float dark[] = {0.5f, 1, 1, 1};
    std::vector<int> clouds;
    for (int i = 0; i < 40; ++i) {
        // The next cloud takes over the freed entry, which can lie before those of older clouds.
        // Sorting equal distances by entry would then put the newest behind them, so the order has
        // to follow the time of creation.
        if (i % 3 == 2) {   // its entry is used again
            kernel.DeleteParticleObject(clouds.front());
            clouds.erase(clouds.begin());
        }
        for (const int nCloud : clouds)
            kernel.UpdateParticle(nCloud, &place, false, dark);
        clouds.push_back(kernel.CreateParticleObject(nGroup, true, false, &place, 1, nullptr, false));
        // A few frames, so that the new cloud has particles to show before the pixel is read.
        for (int j = 0; j < 3; ++j)
            scene.Frame({});
        EXPECT_EQ(scene.Pixel(100, 75), 0xFF0000u) << i;
    }
}

// An iterated object gives its particles their place at birth. Moving it later affects those still
// to be born.
TEST(Particles, OfAnIteratedObjectStayWhereTheyWereBorn)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nGroup = LoadCloud(kernel, true);
    const D3DXMATRIX start = At(-200, 0, 0), end = At(200, 0, 0);
    const int nCloud = kernel.CreateParticleObject(nGroup, true, true, &start, 1, nullptr, false);
    for (int i = 0; i < 30; ++i)
        scene.Frame({});
    EXPECT_EQ(scene.Pixel(68, 75), 0xFF0000u);
    kernel.UpdateParticle(nCloud, &end, false, nullptr);
    for (int i = 0; i < 4; ++i)
        scene.Frame({});
    EXPECT_EQ(scene.Pixel(68, 75), 0xFF0000u);    // the old ones
    EXPECT_EQ(scene.Pixel(132, 75), 0xFF0000u);   // the new ones
    // Fourteen frames after the move, every particle from the old place has outlived its ten
    // frames.
    for (int i = 0; i < 10; ++i)
        scene.Frame({});
    EXPECT_EQ(scene.Pixel(68, 75), BACKGROUND);
}

TEST(Particles, AreAlsoBornInFramesThatNobodyDraws)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nGroup = LoadCloud(kernel, true);
    const D3DXMATRIX place = At(-200, 0, 0);
    kernel.CreateParticleObject(nGroup, true, true, &place, 1, nullptr, false);
    const auto play = [&] {
        for (int i = 0; i < 10; ++i) {
            // Three frames pass for each picture, two of them without drawing. Particles born in
            // those must also be given the object's place; otherwise they would show up at the
            // origin, in the middle of the picture.
            kernel.AdvanceFXFrame();
            kernel.AdvanceFXFrame();
            scene.Frame({});
            EXPECT_EQ(scene.Pixel(100, 75), BACKGROUND) << i;   // nothing stays at the world's origin
        }
        EXPECT_EQ(scene.Pixel(68, 75), 0xFF0000u);
    };
    play();
    // The object that is already playing now has a second emitter to care for, and its particles
    // must find their place as well.
    kernel.GetParticleGroup(nGroup)->CloneEmitter(0);   // edited while it plays
    play();
}

TEST(Particles, StayWhereTheyWereBornAlsoWhenTheyAreMadeForLongerThanTheyLive)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nGroup = LoadCloud(kernel, true);
    CTwParticleGroup& group = *kernel.GetParticleGroup(nGroup);
    PARTICLE_EMITTER_DATA param;
    group.GetEmitter(0)->GetParam(&param);
    // Forty frames of emission with a life of ten, and four times the particles, so there are
    // still two new ones in each frame. An entry is thus not needed again as soon as its particle
    // dies, and must not show it at the origin meanwhile.
    param.nEmissionFrames = 4 * param.nLife;
    param.nParticleCount = 4 * param.nParticleCount;
    group.GetEmitter(0)->SetParam(&param);
    // The group keeps a total of its own, which has to be counted again after an emitter's
    // parameters are changed directly.
    group.CountParticles();
    const D3DXMATRIX place = At(-200, 0, 0);
    kernel.CreateParticleObject(nGroup, true, true, &place, 1, nullptr, false);
    for (int i = 0; i < 60; ++i) {
        scene.Frame({});
        EXPECT_EQ(scene.Pixel(100, 75), BACKGROUND) << i;   // the world's origin
        // The first frames are left open, until enough particles are born to cover the pixel.
        if (i > 5) {
            EXPECT_EQ(scene.Pixel(68, 75), 0xFF0000u) << i;
        }
    }
}

/// Each particle is seen for ten frames, for the rest of its life it is too small.
int LoadFountain(CTwKernel& kernel, int nParticles, int nLife, int nEmission)
{
    const int nGroup = LoadCloud(kernel, true);
    CTwParticleGroup& group = *kernel.GetParticleGroup(nGroup);
    PARTICLE_EMITTER_DATA param;
    group.GetEmitter(0)->GetParam(&param);
    param.nLife = nLife;
    param.nEmissionFrames = nEmission;
    param.nParticleCount = nParticles;
    group.GetEmitter(0)->SetParam(&param);
    // Times in a particle's table are shares of its life. With a life of 40 this is 0.25: full
    // size for ten frames, then down to nothing at 0.3, two frames later. With a life of 10 it is
    // 1, the whole life.
    const float fSeen = 10.0f / float(nLife);
    CTwFXTable& size = *group.GetEmitter(0)->GetTable(2);
    // The cloud's own key at time 0 has to go first, or it would stand beside the new one.
    size.Clear();
    AddKeys(&size, FX_VALUE_SCALE, {{0, 100, 0, 0}, {fSeen, 100, 0, 0}, {fSeen + 0.05f, 0, 0, 0}, {2, 0, 0, 0}});
    group.CountParticles();
    return nGroup;
}

TEST(Particles, ComeAsLongAsTheirObjectSays)
{
    constexpr int nNever = 1000, nFrames = 150;
    // The first picture is empty, so a steady fountain shows in 149 of 150. A single emission of
    // 100 frames plus the ten that the last particle is seen gives 110. In the last two cases a
    // burst comes every 40 frames and shows for about 16; two have begun before the stop at 57 or
    // 70, which makes 32, and the one due at 80 must not come.
    const struct
    {
        int nParticles, nLife, nEmission;
        bool bLoop;
        int nStop, nSeen;   // the frame in which they are stopped, and how many show some
    } cases[] = {
        {1, 10, 10, true, nNever, 149},                                  // a steady glow
        {50, 40, 50, true, nNever, 149},                                 // making them takes longer than they live
        {100, 40, 100, false, nNever, 110}, {10, 40, 5, true, 57, 32},   // a burst in each life, until it is stopped
        {10, 40, 5, true, 70, 32},
    };
    for (const auto& c : cases) {
        EngineScene scene;
        CTwKernel& kernel = scene.Kernel();
        const D3DXMATRIX place = At(0, 0, 0);
        const int nGroup = LoadFountain(kernel, c.nParticles, c.nLife, c.nEmission);
        const int nObject = kernel.CreateParticleObject(nGroup, c.bLoop, false, &place, 1, nullptr, true);
        int nSeen = 0;
        for (int i = 0; i < nFrames; ++i) {
            if (i == c.nStop)
                kernel.SetParticleStopFrame(nObject, -1);
            scene.Frame({});
            nSeen += scene.Pixel(100, 75) != BACKGROUND;
        }
        // The steady ones must not have a gap, so they allow no difference; the others may be off
        // by two frames for growing and shrinking at the ends.
        EXPECT_NEAR(nSeen, c.nSeen, c.nSeen == nFrames - 1 ? 0 : 2) << c.nLife << ' ' << c.nEmission << ' ' << c.nStop;
        // What does not loop has run out by the end, and what was stopped has died out.
        EXPECT_EQ(kernel.IsParticleObjectAlive(nObject), c.nStop == nNever && c.bLoop);
    }
}

TEST(Particles, LeaveATrailWhereTheirObjectFliesFarBetweenTwoPictures)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nGroup = LoadCloud(kernel, true);
    const D3DXMATRIX start = At(-200, 0, 0), end = At(200, 0, 0);
    const int nCloud = kernel.CreateParticleObject(nGroup, true, true, &start, 1, nullptr, false);
    for (int i = 0; i < 30; ++i)
        scene.Frame({});
    // Four frames lie between the two pictures, these three and the one drawn below. Spread evenly
    // over the 400 units, their births fall at x = -100, 0, 100 and 200, which are the pixels 84,
    // 100, 116 and 132. Pixel 68 still shows the older particles.
    for (int i = 0; i < 3; ++i)
        kernel.AdvanceFXFrame();
    kernel.UpdateParticle(nCloud, &end, false, nullptr);
    scene.Frame({});
    for (const int x : {68, 84, 100, 116})
        EXPECT_EQ(scene.Pixel(x, 75), 0xFF0000u) << x;
}

TEST(Particles, AreTheSameInEachCamera)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    kernel.DeleteObject(scene.Camera());
    const D3DXMATRIX eye = At(0, 0, -1000), place = At(0, 0, 0);
    for (float fLeft : {0.0f, 0.5f})
        kernel.GetObject(kernel.CreateCameraObject(-1, fLeft, 0, 0.5f, 1, false))->SetObjectMatrix(&eye);
    const int nGroup = LoadCloud(kernel, true);
    const int nColumn = kernel.CreateAniObjectFromSkin(scene.ColumnSkin(50, {0, 1, 0, 1}), scene.ColumnAnimation());
    // Once free and iterated, once linked to a bone of the column, where the place comes from the
    // animation. The column stands 100 units behind, so it doesn't cover the cloud.
    for (const bool bOnBone : {false, true}) {
        const int nCloud = kernel.CreateParticleObject(nGroup, true, !bOnBone, &place, 1, nullptr, false);
        if (bOnBone)
            kernel.SendObjectMessage(nColumn, ANIMSG_LINK_PARTICLE, 0, nCloud);
        scene.Frame({{nColumn, {0, 0, 100}}});
        // Both halves are checked from the first birth on: drawing the second camera must neither
        // skip new particles nor move them on again.
        for (int i = 1; i < 5; ++i) {   // the first particle is born in frame 1
            scene.Frame({{nColumn, {0, 0, 100}}});
            EXPECT_EQ(scene.Pixel(50, 75), 0xFF0000u) << bOnBone << i;
            EXPECT_EQ(scene.Pixel(150, 75), 0xFF0000u) << bOnBone << i;
        }
        kernel.DeleteParticleObject(nCloud);
        scene.Frame({});
    }
}

TEST(Particles, ThoseOnBonesEndWithTheirObject)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const D3DXMATRIX place = At(0, 0, 0);
    const int nGroup = LoadCloud(kernel, true);
    const int nColumn = kernel.CreateAniObjectFromSkin(scene.ColumnSkin(50, {0, 1, 0, 1}), scene.ColumnAnimation());
    // Waits three times the longest life, so that whatever has been stopped is gone, then clears
    // the finished objects and the commands still waiting before it counts.
    const auto countAfterLives = [&] {
        for (int i = 0; i < 3 * kernel.GetParticleGroup(nGroup)->GetLongestLife(); ++i)
            scene.Frame({{nColumn, {0, 0, 100}}});
        kernel.DeleteFinishedParticleObjects();
        kernel.ProcessPostCommands();
        int nUsed, nCapacity;
        kernel.GetParticleObjectCount(&nUsed, &nCapacity);
        return nUsed;
    };
    // One more than the column can hold. They all loop, so one that is turned away has to be
    // ended, or it would be counted for ever.
    for (int i = 0; i < CTwAniObject::MAX_LINK_PARTICLES + 1; ++i)
        kernel.SendObjectMessage(nColumn, ANIMSG_LINK_PARTICLE, 0,
                                 kernel.CreateParticleObject(nGroup, true, false, &place, 1, nullptr, true));
    EXPECT_EQ(countAfterLives(), CTwAniObject::MAX_LINK_PARTICLES);   // one more would loop where it was made
    constexpr int nNoBone = 99;
    // A link to a bone that the column doesn't have must end the particle object too, and leave
    // the count as it was.
    kernel.SendObjectMessage(nColumn, ANIMSG_LINK_PARTICLE, nNoBone,
                             kernel.CreateParticleObject(nGroup, true, false, &place, 1, nullptr, true));
    EXPECT_EQ(countAfterLives(), CTwAniObject::MAX_LINK_PARTICLES);
    // Taken before the column is deleted, to show that its flames don't vanish at once but live
    // out their time.
    const DWORD nBurning = scene.Pixel(100, 75);
    kernel.DeleteObject(nColumn);
    scene.Frame({});
    EXPECT_EQ(scene.Pixel(100, 75), nBurning);   // they die out
    EXPECT_EQ(countAfterLives(), 0);
}

// A load that fails must leave the group as it was, so nothing may be replaced before the whole
// file has proved valid.
TEST(Particles, GroupsKeepTheirEmittersWhenAFileIsDamaged)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    CTwParticleGroup& group = *kernel.GetParticleGroup(LoadCloud(kernel, false));
    EXPECT_EQ(group.GetTotal(), 20);
    // The clone gets index 1 and the same 20 particles, and must have a texture of its own to draw
    // with.
    EXPECT_EQ(group.CloneEmitter(0), 1);
    EXPECT_EQ(group.GetTotal(), 40);
    EXPECT_NE(group.GetEmitter(1)->GetTexture(), -1);
    CTwFileStream file("cloud.tpf", CTwFileStream::UPDATE);
    file.Seek(128 + 260, 0);
    const int nTooMany = 20000;
    file.Write(&nTooMany, 4, 4);
    // Writing has moved the position, and loading has to begin at the start of the file.
    file.Seek(0, 0);
    EXPECT_FALSE(group.Load(&file));
    // The file holds one emitter and the group has two by now, so a count of 2 proves that the
    // group's own are still there.
    EXPECT_EQ(group.GetEmitterCount(), 2);
    group.RemoveEmitter(0);
    EXPECT_EQ(group.GetTotal(), 20);
}
