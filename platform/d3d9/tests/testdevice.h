#pragma once

#include <gtest/gtest.h>
#include <algorithm>
#include <initializer_list>
#include "d3d9.h"
#include "d3d9link.h"
#include "d3d9window.h"

const HWND testWindow = reinterpret_cast<HWND>(1);

/// A device of a few pixels without a screen, with small helpers to draw and to look at the result.
class DeviceTest : public testing::Test
{
protected:
    static constexpr int size = 20;

    void SetUp() override
    {
        d3d = Direct3DCreate9(D3D_SDK_VERSION);
        Create(size, size);
    }
    void TearDown() override
    {
        device->Release();
        d3d->Release();
        EXPECT_EQ(D3DGetCounters().errors, 0u);
    }

    void Create(int width, int height)
    {
        if (device)
            device->Release();
        D3DPRESENT_PARAMETERS parameters{};
        parameters.BackBufferWidth = width;
        parameters.BackBufferHeight = height;
        parameters.BackBufferFormat = D3DFMT_A8R8G8B8;
        parameters.EnableAutoDepthStencil = TRUE;
        ASSERT_EQ(d3d->CreateDevice(0, D3DDEVTYPE_HAL, testWindow, 0, &parameters, &device), D3D_OK);
        device->Clear(0, nullptr, 7, 0xFF000000, 1, 0);
    }

    /// A texel of the present render target.
    D3DCOLOR Pixel(int x, int y)
    {
        IDirect3DSurface9* target = nullptr;
        device->GetRenderTarget(0, &target);
        D3DLOCKED_RECT locked{};
        EXPECT_EQ(target->LockRect(&locked, nullptr, D3DLOCK_READONLY), D3D_OK);
        const D3DCOLOR color = *reinterpret_cast<D3DCOLOR*>(static_cast<BYTE*>(locked.pBits) + y * locked.Pitch + x * 4);
        target->UnlockRect();
        target->Release();
        return color;
    }

    IDirect3DTexture9* MakeTexture(int width, int height, std::initializer_list<D3DCOLOR> texels)
    {
        IDirect3DTexture9* texture = nullptr;
        device->CreateTexture(width, height, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &texture, nullptr);
        D3DLOCKED_RECT locked;
        texture->LockRect(0, &locked, nullptr, 0);
        std::copy(texels.begin(), texels.end(), static_cast<D3DCOLOR*>(locked.pBits));
        texture->UnlockRect(0);
        return texture;
    }

    IDirect3DVertexShader9* MakeVertexShader(const char* body, std::vector<D3DShaderVar> in, std::vector<D3DShaderVar> out, UINT floats = 0)
    {
        IDirect3DVertexShader9* shader = nullptr;
        EXPECT_EQ(device->CreateVertexShader(D3DPackShader({true, body, in, out, floats, 0, 0, floats}).data(), &shader), D3D_OK);
        return shader;
    }
    IDirect3DPixelShader9* MakePixelShader(const char* body, std::vector<D3DShaderVar> in, UINT floats = 0)
    {
        const std::vector<D3DShaderVar> out = {{"COLOR0", "d3do_COLOR0", "vec4", 4, false}};
        IDirect3DPixelShader9* shader = nullptr;
        EXPECT_EQ(device->CreatePixelShader(D3DPackShader({false, body, in, out, floats, 0, 0, floats}).data(), &shader), D3D_OK);
        return shader;
    }
    template <class VertexShader, class PixelShader>
    void SetShaders(VertexShader* vertex, PixelShader* pixel)   // and forgets them
    {
        device->SetVertexShader(vertex);
        device->SetPixelShader(pixel);
        vertex->Release();
        pixel->Release();
    }

    struct Vertex
    {
        float x, y, z;
        D3DCOLOR color;
        float u, v;
    };
    /// A rectangle in clip space, drawn as a strip in fixed function or with the shaders set.
    void DrawQuad(float left, float top, float right, float bottom, float z, D3DCOLOR color = ~0u)
    {
        const Vertex quad[] = {
            {left, top, z, color, 0, 0}, {right, top, z, color, 1, 0}, {left, bottom, z, color, 0, 1}, {right, bottom, z, color, 1, 1}};
        device->SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE | D3DFVF_TEX1);
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, quad, sizeof(Vertex)), D3D_OK);
    }

    IDirect3D9* d3d = nullptr;
    IDirect3DDevice9* device = nullptr;
};
