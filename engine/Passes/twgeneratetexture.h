#pragma once

#include "d3d9.h"
#include "d3dx9.h"

class C3DDevice;

/// A texture that a camera of its own draws each frame. Derived classes say what is drawn.
class CTwGenerateTexture
{
public:
    CTwGenerateTexture() = default;
    virtual ~CTwGenerateTexture() = default;
    CTwGenerateTexture(const CTwGenerateTexture&) = delete;
    CTwGenerateTexture& operator=(const CTwGenerateTexture&) = delete;

    /// The camera covers the given fractions of the new texture; returns its object handle.
    virtual intptr_t Create(int nWidth, int nHeight, float fLeft, float fTop, float fWidth, float fHeight, bool bAlpha);
    virtual void Update() {}
    virtual void Render(C3DDevice*) {}
    virtual void OnUnregister() {}

    /// Deletes the camera and with it the texture; the manager calls it when the device is recreated.
    virtual void Release();
    int GetTextureIndex() const;   // -1 none
    int GetCamera() const { return m_nCamera; }
    bool IsActive() const { return m_bActive; }
    void SetActive(bool bActive) { m_bActive = bActive; }

    intptr_t m_nRegistration = 0;   // written by the manager

private:
    int m_nCamera = -1;
    bool m_bActive = true;
};

/// A generated texture with a screen quad and the effect that draws a scene picture on it.
class CTwGenerateSceneTexture : public CTwGenerateTexture
{
public:
    explicit CTwGenerateSceneTexture(int nValue) : m_nValue(nValue) {}
    ~CTwGenerateSceneTexture() override;

    /// Returns the handle of the effect's "SceneMap".
    intptr_t Create(int nWidth, int nHeight, float fLeft, float fTop, float fWidth, float fHeight, bool bAlpha) override;
    void Release() override;

protected:
    struct Vertex
    {
        float x, y, u, v;
    };

    Vertex m_Quad[4] = {{-1, 1, 0, 0}, {1, 1, 1, 0}, {-1, -1, 0, 1}, {1, -1, 1, 1}};
    int m_nValue;
    int m_nVertexDeclIndex = -1;
    int m_nMaterialIndex = -1;
    D3DXHANDLE m_hSceneMap = nullptr;
};
