#pragma once

#include <map>
#include "d3d9.h"
#include "d3dx9.h"
#include "twcomptr.h"

class C3DDevice;
class CTwMaterial;

/// Two textures of which one is drawn on while the other is read.
class CTwRenderTargetPair
{
public:
    CTwRenderTargetPair() = default;
    virtual ~CTwRenderTargetPair() { Release(); }
    CTwRenderTargetPair(const CTwRenderTargetPair&) = delete;
    CTwRenderTargetPair& operator=(const CTwRenderTargetPair&) = delete;

    void Create(int nWidth, int nHeight, D3DFORMAT format);
    void Release();
    void Recreate();
    void Swap() { m_nCurrent = 1 - m_nCurrent; }
    IDirect3DSurface9* GetTargetSurface() const { return m_pSurfaces[m_nCurrent].get(); }
    /// Texture slot of the other one: after a swap the one just drawn.
    int GetResultTexture() const { return m_nTextures[1 - m_nCurrent]; }
    int GetWidth() const { return m_nWidth; }
    int GetHeight() const { return m_nHeight; }

private:
    int m_nCurrent = 0;
    int m_nWidth = 0;
    int m_nHeight = 0;
    D3DFORMAT m_Format = D3DFMT_UNKNOWN;
    int m_nTextures[2] = {-1, -1};
    TwComPtr<IDirect3DSurface9> m_pSurfaces[2];
};

/// One full-screen pass with an effect of its own.
class CTwImageFilter
{
public:
    enum Kind
    {
        DOWN_FILTER = 1,
        BRIGHT_PASS,
        BLOOM_H,
        BLOOM_V,
        UP_FILTER,
        COMBINE,
        DEPTH_OF_FIELD,
        CUSTOM_BLUR1,
        CUSTOM_BLUR2
    };
    static const int MAX_PARAMETERS = 7;

    CTwImageFilter() = default;
    virtual ~CTwImageFilter() { Release(); }
    CTwImageFilter(const CTwImageFilter&) = delete;
    CTwImageFilter& operator=(const CTwImageFilter&) = delete;

    void Create(int nWidth, int nHeight, int nKind);
    void Release();
    CTwMaterial* GetMaterial() const;   // null without the effect
    /// The n-th parameter of those that the filter's kind lists.
    D3DXHANDLE GetParameter(int n) const { return m_hParameters[n]; }
    /// Draws the screen quad with what was set before.
    void Draw(C3DDevice* pDevice);

private:
    int m_nMaterial = -1;
    D3DXHANDLE m_hParameters[MAX_PARAMETERS]{};
    int m_nVertexDeclaration = -1;
};

/// The glow over the finished frame, and the copies of the frame that effects read.
class CTwImageProcess
{
public:
    CTwImageProcess() = default;
    virtual ~CTwImageProcess() { Release(); }
    CTwImageProcess(const CTwImageProcess&) = delete;
    CTwImageProcess& operator=(const CTwImageProcess&) = delete;

    void Create();
    void Release();
    void Reset();
    void CopyBackBuffer(C3DDevice* pDevice);   // into the screen texture
    /// Copies the back buffer into the capture texture; while a camera draws, only its view.
    void CaptureBackBuffer(C3DDevice* pDevice);
    void Render(C3DDevice* pDevice);

    /// The texture slot with the whole scene, without the glow.
    int GetScreenTextureIndex() const { return m_nScreen; }
    /// The texture slot with the scene as it was when it was captured last.
    int GetCaptureTextureIndex() const { return m_nCapture; }
    const CTwRenderTargetPair& GetWorkTargets() const { return m_Targets; }

    void SetEnable(int nValue) { m_nEnable = nValue; }
    int GetEnable() const { return m_nEnable; }
    void SetSceneIntensity(float f) { m_fSceneIntensity = f; }
    float GetSceneIntensity() const { return m_fSceneIntensity; }
    void SetGlowIntensity(float f) { m_fGlowIntensity = f; }
    float GetGlowIntensity() const { return m_fGlowIntensity; }
    void SetHighlightIntensity(float f) { m_fHighlightIntensity = f; }
    float GetHighlightIntensity() const { return m_fHighlightIntensity; }
    void SetHighlightThreshold(float f) { m_fHighlightThreshold = f; }
    float GetHighlightThreshold() const { return m_fHighlightThreshold; }
    void SetAddColor(const D3DXVECTOR4& color) { m_vAddColor = color; }
    const D3DXVECTOR4& GetAddColor() const { return m_vAddColor; }
    // Kept for the programs; nothing here uses them.
    void SetParamInt(int n) { m_nParam = n; }
    int GetParamInt() const { return m_nParam; }
    void SetParam(int nIndex, float f) { m_fParams[nIndex] = f; }
    float GetParam(int nIndex) const { return m_fParams[nIndex]; }

private:
    void DrawPass(C3DDevice* pDevice, CTwImageFilter& filter, int nSource, float fWidth, float fHeight);

    int m_nEnable = 1;
    float m_fSceneIntensity = 0.6f;
    float m_fGlowIntensity = 0.4f;
    float m_fHighlightIntensity = 0.15f;
    float m_fHighlightThreshold = 0.9f;
    int m_nParam = 0;
    float m_fParams[5] = {1500, 1000, 1000, 1000, 1000};
    D3DXVECTOR4 m_vAddColor{0, 0, 0, 0};
    CTwRenderTargetPair m_Targets;
    std::map<int, CTwImageFilter> m_Filters;   // by kind
    int m_nScreen = -1;
    int m_nCapture = -1;
    TwComPtr<IDirect3DSurface9> m_pScreenSurface;
};
