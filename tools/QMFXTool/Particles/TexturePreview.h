#pragma once
#include "PreviewSurface.h"
#include "d3dx9image.h"
#include "wintypes.h"
#include <string>

/// Shows one image of a texture file: a mip level, and of it a slice of a volume or a face of a cube.
class CTexturePreview
{
public:
    static constexpr int SIZE_IN_PIXELS = 150;
    enum Part
    {
        MIP_LEVEL,
        SLICE,
        FACE,
        PART_COUNT
    };

    bool CreateSurface(HWND hWnd);   // false: there can be no preview
    void ReleaseSurface();

    void Clear();
    bool Load(const char* szPath);   // false: it cannot be read, and nothing is shown
    int GetCount(Part part) const;   // of images to choose from
    void Step(Part part, int nBy);
    std::string GetInfo() const;
    /// bAlphaGround: transparent parts show a chequered background.
    void Draw(bool bAlphaGround);

private:
    void BuildTexture();
    void CreateGround();

    CPreviewSurface m_Surface;
    D3DXImage m_Image;         // 32-bit colours
    D3DXIMAGE_INFO m_Info{};   // of the file
    int m_Shown[PART_COUNT] = {0, 0, 0};
    TwComPtr<IDirect3DTexture9> m_pTexture, m_pGround;
};
