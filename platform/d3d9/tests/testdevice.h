/*
 * Gives a test a small Direct3D 9 device and the helpers to draw on it and read it back. SetUp
 * makes the interface and then the device through Create; TearDown lets them go in reverse order
 * and checks the error counter. DrawQuad draws to the present render target, and Pixel locks that
 * same target to read it.
 */
#pragma once

#include <gtest/gtest.h>
#include <algorithm>
#include <initializer_list>
#include "d3d9.h"
#include "d3d9link.h"
#include "d3d9window.h"

const HWND TEST_WINDOW = reinterpret_cast<HWND>(1);

/// A device of a few pixels without a screen, with small helpers to draw and to look at the result.
class DeviceTest : public testing::Test
{
protected:
    static constexpr int PICTURE_SIZE = 20;

    void SetUp() override
    {
        d3d = Direct3DCreate9(D3D_SDK_VERSION);
        Create(PICTURE_SIZE, PICTURE_SIZE);
    }
    void TearDown() override
    {
        device->Release();
        d3d->Release();
        // Read after both releases, so that errors raised while objects are torn down count too.
        EXPECT_EQ(D3DGetCounters().errors, 0u);
    }

    // A test may call this again for another size: the present device is released before the new
    // one is made and cleared. Returns void because ASSERT_EQ needs that.
    void Create(int nWidth, int nHeight)
    {
        if (device)
            device->Release();
        D3DPRESENT_PARAMETERS parameters{};
        parameters.BackBufferWidth = nWidth;
        parameters.BackBufferHeight = nHeight;
        parameters.BackBufferFormat = D3DFMT_A8R8G8B8;
        parameters.EnableAutoDepthStencil = TRUE;
        ASSERT_EQ(d3d->CreateDevice(0, D3DDEVTYPE_HAL, TEST_WINDOW, 0, &parameters, &device), D3D_OK);
        device->Clear(0, nullptr, 7, 0xFF000000, 1, 0);
    }

    /// A texel of the present render target.
    D3DCOLOR Pixel(int x, int y)
    {
        IDirect3DSurface9* pTarget = nullptr;
        device->GetRenderTarget(0, &pTarget);
        D3DLOCKED_RECT locked{};
        EXPECT_EQ(pTarget->LockRect(&locked, nullptr, D3DLOCK_READONLY), D3D_OK);
        // The pitch counts bytes, hence the step through BYTE. The target must have 4 bytes a
        // texel. The colour is copied before UnlockRect, which can empty the memory.
        const D3DCOLOR nColor = *reinterpret_cast<D3DCOLOR*>(static_cast<BYTE*>(locked.pBits) + y * locked.Pitch + x * 4);
        pTarget->UnlockRect();
        pTarget->Release();
        return nColor;
    }

    // Copies the texels row by row without regard to the pitch, which works because a level has no
    // padding. More than nWidth * nHeight texels would run past its end. The caller owns the
    // reference.
    IDirect3DTexture9* MakeTexture(int nWidth, int nHeight, std::initializer_list<D3DCOLOR> texels)
    {
        IDirect3DTexture9* pTexture = nullptr;
        device->CreateTexture(nWidth, nHeight, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &pTexture, nullptr);
        D3DLOCKED_RECT locked;
        pTexture->LockRect(0, &locked, nullptr, 0);
        std::copy(texels.begin(), texels.end(), static_cast<D3DCOLOR*>(locked.pBits));
        pTexture->UnlockRect(0);
        return pTexture;
    }

    IDirect3DVertexShader9* MakeVertexShader(const char* szBody, std::vector<D3DShaderVar> in, std::vector<D3DShaderVar> out,
                                             UINT nFloats = 0)
    {
        IDirect3DVertexShader9* pShader = nullptr;
        EXPECT_EQ(device->CreateVertexShader(D3DPackShader({true, szBody, in, out, nFloats, 0, 0, nFloats}).data(), &pShader), D3D_OK);
        return pShader;
    }
    IDirect3DPixelShader9* MakePixelShader(const char* szBody, std::vector<D3DShaderVar> in, UINT nFloats = 0)
    {
        const std::vector<D3DShaderVar> out = {{"COLOR0", "d3do_COLOR0", "vec4", 4, false}};
        IDirect3DPixelShader9* pShader = nullptr;
        EXPECT_EQ(device->CreatePixelShader(D3DPackShader({false, szBody, in, out, nFloats, 0, 0, nFloats}).data(), &pShader), D3D_OK);
        return pShader;
    }
    // Binds the shaders before releasing the caller's references, so that the device keeps them
    // alive. The pointers aren't for use afterwards.
    template <class VertexShader, class PixelShader>
    void SetShaders(VertexShader* pVertex, PixelShader* pixel)   // and forgets them
    {
        device->SetVertexShader(pVertex);
        device->SetPixelShader(pixel);
        pVertex->Release();
        pixel->Release();
    }

    // The order is the one D3DFVF_XYZ, D3DFVF_DIFFUSE and D3DFVF_TEX1 demand: 12 + 4 + 8 = 24
    // bytes, which is also the stride.
    struct Vertex
    {
        float x, y, z;
        D3DCOLOR color;
        float u, v;
    };
    /// A rectangle in clip space, drawn as a strip in fixed function or with the shaders set.
    void DrawQuad(float fLeft, float fTop, float fRight, float fBottom, float z, D3DCOLOR nColor = ~0u)
    {
        // The strip is clockwise while fLeft < fRight and fTop > fBottom, so default culling keeps
        // it.
        const Vertex quad[] = {{fLeft, fTop, z, nColor, 0, 0},
                               {fRight, fTop, z, nColor, 1, 0},
                               {fLeft, fBottom, z, nColor, 0, 1},
                               {fRight, fBottom, z, nColor, 1, 1}};
        device->SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1);
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, quad, sizeof(Vertex)), D3D_OK);
    }

    IDirect3D9* d3d = nullptr;
    IDirect3DDevice9* device = nullptr;
};
