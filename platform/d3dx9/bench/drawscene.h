/*
 * Sets up a Direct3D 9 device with one effect and a grid of small discs, and draws them all once
 * per frame. The constructor makes the device, effect, vertex declaration and eight textures in
 * that order; CreateModel then adds the discs, which share those textures. DrawFrame sets every
 * effect parameter anew for each model, through handles looked up once. A failure to make the
 * device or the effect ends the constructor early, so IsReady has to be asked before DrawFrame.
 */
#pragma once

#include <cmath>
#include <cstring>
#include <memory>
#include <vector>
#include "d3dx9.h"

/// Many small models drawn as the engine draws them: for each one an effect from Begin to End with ten parameters, two
/// textures and three streams.
class DrawScene
{
public:
    DrawScene(int nModels, int nWidth, int nHeight);
    ~DrawScene();
    DrawScene(const DrawScene&) = delete;
    DrawScene& operator=(const DrawScene&) = delete;

    // The effect is the last thing whose failure ends the constructor, so a null here covers a
    // failed device as well.
    bool IsReady() const { return m_pEffect != nullptr; }
    void DrawFrame();

private:
    enum
    {
        PARAMETERS = 10
    };
    // The buffers belong to the model and are released by ~DrawScene. The textures are borrowed
    // from m_Textures and must not be released through it.
    struct Model
    {
        IDirect3DVertexBuffer9* streams[3];
        IDirect3DIndexBuffer9* indices;
        IDirect3DTexture9* textures[2];
        D3DXMATRIX world;
    };

    static constexpr int TRIANGLES = 32;   // a model, as a fan

    void CreateModel(int nNumber);

    IDirect3D9* m_pD3D = nullptr;
    IDirect3DDevice9* m_pDevice = nullptr;
    ID3DXEffect* m_pEffect = nullptr;
    IDirect3DVertexDeclaration9* m_pDeclaration = nullptr;
    // The first four serve as diffuse textures, the last four as detail textures.
    IDirect3DTexture9* m_Textures[8]{};
    std::vector<Model> m_Models;
    D3DXHANDLE m_hTechnique = nullptr;
    // In the order of `names` in the constructor; DrawFrame addresses them by plain numbers, so
    // both must change together.
    D3DXHANDLE m_hParameters[PARAMETERS]{};
    D3DXHANDLE m_hTextures[2]{};
    int m_nFrame = 0;
};

inline DrawScene::DrawScene(int nModels, int nWidth, int nHeight)
{
    static const char szText[] = R"(
        float4x4 WorldView; float4x4 Projection; float4x4 ShadowAll;
        float4 LightColor; float4 LightAmbient; float4 LightDirection; float4 MaterialDiffuse; float4 FogFactor; float4 FogColor;
        float Time;
        texture diffuseTexture; texture detailTexture;
        sampler Diffuse = sampler_state { Texture = <diffuseTexture>; AddressU = Wrap; AddressV = Wrap; };
        sampler Detail = sampler_state { Texture = <detailTexture>; AddressU = Clamp; AddressV = Clamp; };
        struct VSOUT { float4 Pos : POSITION; float2 Tex : TEXCOORD0; float4 Color : COLOR0; float4 Shadow : TEXCOORD1; };
        VSOUT VS(float3 Pos : POSITION, float3 Normal : NORMAL, float2 Tex : TEXCOORD0)
        {
            VSOUT Out;
            float4 View = mul(float4(Pos, 1), WorldView);
            Out.Pos = mul(View, Projection);
            Out.Tex = Tex + Time;
            Out.Shadow = mul(float4(Pos, 1), ShadowAll);
            float Light = max(0, dot(mul(Normal, (float3x3)WorldView), -LightDirection.xyz));
            Out.Color = LightAmbient + LightColor * MaterialDiffuse * Light;
            Out.Color = lerp(FogColor, Out.Color, saturate((FogFactor.x - View.z) * FogFactor.y));
            return Out;
        }
        float4 PS(VSOUT In) : COLOR { return tex2D(Diffuse, In.Tex) * tex2D(Detail, In.Shadow.xy) * In.Color; }
        technique Rigid { pass p0 { VertexShader = compile vs_2_0 VS(); PixelShader = compile ps_2_0 PS(); } }
    )";
    static const char* const names[PARAMETERS] = {"WorldView",      "Projection",      "ShadowAll", "LightColor", "LightAmbient",
                                                  "LightDirection", "MaterialDiffuse", "FogFactor", "FogColor",   "Time"};
    D3DPRESENT_PARAMETERS parameters{};
    parameters.BackBufferWidth = nWidth;
    parameters.BackBufferHeight = nHeight;
    parameters.BackBufferFormat = D3DFMT_A8R8G8B8;
    parameters.EnableAutoDepthStencil = TRUE;
    m_pD3D = Direct3DCreate9(D3D_SDK_VERSION);
    if (FAILED(m_pD3D->CreateDevice(0, D3DDEVTYPE_HAL, reinterpret_cast<HWND>(1), 0, &parameters, &m_pDevice)))
        return;
    ID3DXBuffer* pErrors = nullptr;
    // The size leaves out the closing zero of the text.
    if (FAILED(D3DXCreateEffect(m_pDevice, szText, sizeof szText - 1, nullptr, nullptr, 0, nullptr, &m_pEffect, &pErrors)))
        return;
    m_hTechnique = m_pEffect->GetTechnique(0);
    for (int i = 0; i < PARAMETERS; ++i)
        m_hParameters[i] = m_pEffect->GetParameterByName(nullptr, names[i]);
    m_hTextures[0] = m_pEffect->GetParameterByName(nullptr, "diffuseTexture");
    m_hTextures[1] = m_pEffect->GetParameterByName(nullptr, "detailTexture");

    // Each element has a stream of its own, which is why all offsets are 0. The stream numbers
    // must agree with the SetStreamSource calls in DrawFrame.
    const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_POSITION, 0},
                                          {1, 0, D3DDECLTYPE_FLOAT3, 0, D3DDECLUSAGE_NORMAL, 0},
                                          {2, 0, D3DDECLTYPE_FLOAT2, 0, D3DDECLUSAGE_TEXCOORD, 0},
                                          D3DDECL_END()};
    m_pDevice->CreateVertexDeclaration(elements, &m_pDeclaration);
    for (IDirect3DTexture9*& pTexture : m_Textures) {
        // A level count of 0 asks for the full chain, here 16, 8, 4, 2 and 1 texels wide.
        m_pDevice->CreateTexture(16, 16, 0, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &pTexture, nullptr);
        for (UINT nLevel = 0; nLevel < pTexture->GetLevelCount(); ++nLevel) {
            D3DLOCKED_RECT locked;
            pTexture->LockRect(nLevel, &locked, nullptr, 0);
            // Pitch is the length of a row in bytes, and level 2, for example, has 16 >> 2 = 4
            // rows.
            memset(locked.pBits, 0xFF, locked.Pitch * (16 >> nLevel));
            pTexture->UnlockRect(nLevel);
        }
    }
    // Comes after the textures, as CreateModel copies their pointers into the models.
    for (int i = 0; i < nModels; ++i)
        CreateModel(i);
}

inline DrawScene::~DrawScene()
{
    for (const Model& model : m_Models) {
        for (IDirect3DVertexBuffer9* pStream : model.streams)
            pStream->Release();
        model.indices->Release();
    }
    // These are null when the constructor returned early; m_Models is empty then, so the loop
    // above needs no such test.
    for (IDirect3DTexture9* pTexture : m_Textures)
        if (pTexture)
            pTexture->Release();
    if (m_pDeclaration)
        m_pDeclaration->Release();
    if (m_pEffect)
        m_pEffect->Release();
    if (m_pDevice)
        m_pDevice->Release();
    m_pD3D->Release();
}

inline void DrawScene::CreateModel(int nNumber)
{
    // Each list starts with the centre of the disc as vertex 0; the rim follows from vertex 1.
    std::vector<float> values[3] = {{0, 0, 0}, {0, 0, -1}, {0.5f, 0.5f}};   // positions, normals, texture coordinates
    std::vector<WORD> indices;
    // Runs once more than there are triangles: the last rim vertex lies on the first but closes
    // the circle. That makes 1 + 33 = 34 vertices.
    for (int i = 0; i <= TRIANGLES; ++i) {
        // The negative angle goes round clockwise with y upwards, the winding that Direct3D takes
        // for a front face by default.
        const float fAngle = -6.2831853f * i / TRIANGLES, x = std::cos(fAngle), y = std::sin(fAngle);
        values[0].insert(values[0].end(), {x, y, 0});
        // Slanted outwards yet of length 1, as 0.6² + 0.8² = 1.
        values[1].insert(values[1].end(), {x * 0.6f, y * 0.6f, -0.8f});
        values[2].insert(values[2].end(), {x / 2 + 0.5f, y / 2 + 0.5f});
        // Triangle 0 is 0, 1, 2 and triangle 31 is 0, 32, 33. The last round adds none, as it
        // would need a vertex 34.
        if (i < TRIANGLES)
            indices.insert(indices.end(), {0, WORD(i + 1), WORD(i + 2)});
    }
    const auto fill = [](auto* pBuffer, const void* pData, size_t nBytes) {
        void* pMemory = nullptr;
        // Offset and size 0 lock the whole buffer.
        pBuffer->Lock(0, 0, &pMemory, 0);
        memcpy(pMemory, pData, nBytes);
        pBuffer->Unlock();
    };
    Model model{};
    for (int i = 0; i < 3; ++i) {
        const UINT nBytes = UINT(values[i].size() * sizeof(float));
        m_pDevice->CreateVertexBuffer(nBytes, 0, 0, D3DPOOL_MANAGED, &model.streams[i], nullptr);
        fill(model.streams[i], values[i].data(), nBytes);
    }
    const UINT nIndexBytes = UINT(indices.size() * sizeof(WORD));
    m_pDevice->CreateIndexBuffer(nIndexBytes, 0, D3DFMT_INDEX16, D3DPOOL_MANAGED, &model.indices, nullptr);
    fill(model.indices, indices.data(), nIndexBytes);
    // Sixteen pairs: the diffuse texture changes with every model, the detail texture with every
    // fourth. Model 5 gets textures 1 and 5.
    model.textures[0] = m_Textures[nNumber % 4];
    model.textures[1] = m_Textures[4 + nNumber / 4 % 4];
    D3DXMatrixScaling(&model.world, 0.01f, 0.01f, 0.01f);
    // Columns lie 0.025 apart and rows 0.04, more than the disc's width of 0.02. Model 81 is in
    // column 1 of row 1, at -0.965, -0.94; model 4000 falls on the place of model 0.
    model.world._41 = (nNumber % 80) / 40.0f - 0.99f;
    model.world._42 = (nNumber / 80 % 50) / 25.0f - 0.98f;
    model.world._43 = 0.5f;
    m_Models.push_back(model);
}

inline void DrawScene::DrawFrame()
{
    D3DXMATRIX identity;
    D3DXMatrixIdentity(&identity);
    // With `fog` the shader computes (10 - 0.5) * 1 for these models, which saturates to 1 and
    // leaves the lit colour as it is.
    const D3DXVECTOR4 light(0.8f, 0.8f, 0.7f, 1), ambient(0.2f, 0.2f, 0.3f, 1), direction(0, 0, 1, 0), fog(10, 1, 0, 0);
    m_pDevice->Clear(0, nullptr, 7, 0xFF000000, 1, 0);
    ++m_nFrame;
    for (size_t i = 0; i < m_Models.size(); ++i) {
        const Model& model = m_Models[i];
        const D3DXVECTOR4 diffuse((i % 7) / 7.0f, (i % 5) / 5.0f, 1, 1);
        m_pEffect->SetTechnique(m_hTechnique);
        // Without saved state End puts nothing back, so what one model sets stays on the device
        // until the next one replaces it.
        m_pEffect->Begin(nullptr, D3DXFX_DONOTSAVESTATE);
        m_pDevice->SetVertexDeclaration(m_pDeclaration);
        m_pEffect->SetTexture(m_hTextures[0], model.textures[0]);
        m_pEffect->SetTexture(m_hTextures[1], model.textures[1]);
        // The world matrix serves as WorldView and as ShadowAll; with an identity projection,
        // model positions land directly in clip space.
        m_pEffect->SetMatrix(m_hParameters[0], &model.world);
        m_pEffect->SetMatrix(m_hParameters[1], &identity);
        m_pEffect->SetMatrix(m_hParameters[2], &model.world);
        m_pEffect->SetVector(m_hParameters[3], &light);
        m_pEffect->SetVector(m_hParameters[4], &ambient);
        m_pEffect->SetVector(m_hParameters[5], &direction);
        m_pEffect->SetVector(m_hParameters[6], &diffuse);
        m_pEffect->SetVector(m_hParameters[7], &fog);
        m_pEffect->SetVector(m_hParameters[8], &ambient);
        // Frame 20 shifts the texture by 0.5 and frame 40 by a whole 1, which looks like no shift
        // since the diffuse sampler wraps.
        m_pEffect->SetFloat(m_hParameters[9], m_nFrame / 40.0f);
        m_pEffect->BeginPass(0);
        // Has to stand before the draw: a parameter changed after BeginPass would reach the
        // shaders only through this call.
        m_pEffect->CommitChanges();
        // The strides are three floats, three floats and two floats, as CreateModel packed them.
        m_pDevice->SetStreamSource(0, model.streams[0], 0, 12);
        m_pDevice->SetStreamSource(1, model.streams[1], 0, 12);
        m_pDevice->SetStreamSource(2, model.streams[2], 0, 8);
        m_pDevice->SetIndices(model.indices);
        m_pDevice->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, 0, 0, TRIANGLES + 2, 0, TRIANGLES);
        m_pEffect->EndPass();
        m_pEffect->End();
    }
}
