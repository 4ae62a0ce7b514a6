/*
 * Reads an image file into memory as 32-bit colours and draws one chosen part of it, blended over
 * black or a background bitmap, on a small square surface. Load and Step change the choice in
 * m_Shown, and BuildTexture then copies just that mip level, slice or face into m_pTexture, which
 * Draw stretches over the whole square. An image with zero levels stands for "nothing loaded", and
 * the public methods test for it. Drawing needs CreateSurface first, and the device is reached
 * through the kernel.
 */
#include "TexturePreview.h"
#include "3ddevice.h"
#include "gdi.h"
#include "resource.h"
#include "twfileio.h"
#include "twkernel.h"
#include <algorithm>
#include <cstring>

namespace {

// Indexed by m_Shown[FACE], so the order must stay that of the Direct3D cube faces, where 0 is
// positive X.
const char* const FACES[] = {"Positive X", "Negative X", "Positive Y", "Negative Y", "Positive Z", "Negative Z"};

C3DDevice& Device() { return *Kernel().GetDevice(); }

IDirect3DTexture9* CreateTexture(UINT nWidth, UINT nHeight, const BYTE* pRows, UINT nPitch)
{
    // The caller owns the returned reference, and null means that creation failed. The managed
    // pool lets the texture survive a device reset.
    IDirect3DTexture9* pTexture = nullptr;
    if (FAILED(Device().GetD3DDevice()->CreateTexture(nWidth, nHeight, 1, 0, D3DFMT_A8R8G8B8, D3DPOOL_MANAGED, &pTexture, nullptr)))
        return nullptr;
    D3DLOCKED_RECT locked;
    if (SUCCEEDED(pTexture->LockRect(0, &locked, nullptr, 0))) {
        // Copied row by row because the locked pitch may exceed the row's own bytes: a row 3
        // pixels wide has 12 bytes, yet the next may start later.
        for (UINT y = 0; y < nHeight; ++y)
            memcpy(static_cast<BYTE*>(locked.pBits) + y * locked.Pitch, pRows + y * nPitch, nWidth * 4);
        pTexture->UnlockRect(0);
    }
    return pTexture;
}

void DrawQuad(IDirect3DTexture9* pTexture)
{
    // The member order must match the FVF set in Draw: position with rhw, diffuse colour, then one
    // texture coordinate pair. With rhw the positions are already in pixels, so no matrix applies.
    struct Vertex
    {
        float x, y, z, rhw;
        D3DCOLOR nColor;
        float u, v;
    };
    // Direct3D 9 puts pixel centres at whole numbers, so the square runs from -0.5 to 149.5;
    // without the half pixel the texels would be sampled off centre and blur.
    constexpr float fMin = -0.5f, fMax = CTexturePreview::SIZE_IN_PIXELS - 0.5f;
    constexpr D3DCOLOR nWhite = 0xFFFFFFFF;
    const Vertex corners[] = {{fMin, fMin, 0, 1, nWhite, 0, 0},
                              {fMax, fMin, 0, 1, nWhite, 1, 0},
                              {fMin, fMax, 0, 1, nWhite, 0, 1},
                              {fMax, fMax, 0, 1, nWhite, 1, 1}};
    Device().SetTexture(0, pTexture);
    Device().DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, corners, sizeof(Vertex));
}

}

bool CTexturePreview::CreateSurface(HWND hWnd)
{
    // Made once and kept until ReleaseSurface. Without an initialised kernel there is no device to
    // make it on, and Draw then leaves the background out.
    if (!m_pGround && Kernel().IsInitialized())
        CreateGround();
    return m_Surface.Create(hWnd, SIZE_IN_PIXELS, SIZE_IN_PIXELS);
}

void CTexturePreview::ReleaseSurface()
{
    // m_Image and m_Shown stay, so a later Step can build the texture again without reading the
    // file.
    m_Surface.Release();
    m_pTexture.reset();
    m_pGround.reset();
}

void CTexturePreview::CreateGround()
{
    CBitmap ground;
    if (!ground.Load(IDB_ALPHA_GROUND))
        return;
    const SIZE size = ground.GetSize();
    // The rows are gathered without gaps, which is why the pitch passed below is exactly the width
    // times 4.
    std::vector<DWORD> pixels;
    for (int y = 0; y < size.cy; ++y)
        pixels.insert(pixels.end(), ground.GetRow(y), ground.GetRow(y) + size.cx);
    m_pGround.reset(CreateTexture(size.cx, size.cy, reinterpret_cast<const BYTE*>(pixels.data()), size.cx * 4));
}

// Image

void CTexturePreview::Clear()
{
    m_pTexture.reset();
    m_Image = {};
    m_Info = {};
    std::fill(std::begin(m_Shown), std::end(m_Shown), 0);
}

bool CTexturePreview::Load(const char* szPath)
{
    // Opaque magenta in ARGB order, handed to the conversion as its key colour.
    constexpr D3DCOLOR nKey = 0xFFFF00FF;
    Clear();
    const CTwFileData file(szPath);
    if (!file || FAILED(D3DXReadImage(file.GetData(), file.GetSize(), m_Image, &m_Info)) ||
        FAILED(D3DXConvertImage(m_Image, D3DFMT_A8R8G8B8, m_Image.levels, nKey))) {
        // A failed conversion can come after a successful read, so the image is emptied again and
        // the other methods see zero levels.
        Clear();
        return false;
    }
    BuildTexture();
    return true;
}

int CTexturePreview::GetCount(Part part) const
{
    // The slices halve with each mip level but never fall below one: a volume 8 deep has 2 at
    // level 2, and at level 4 the shift gives 0, which becomes 1.
    const int counts[PART_COUNT] = {int(m_Image.levels),
                                    m_Image.kind == D3DRTYPE_VOLUMETEXTURE ? std::max(1, int(m_Image.depth) >> m_Shown[MIP_LEVEL]) : 1,
                                    int(m_Image.Faces())};
    return m_Image.levels == 0 ? 0 : counts[part];
}

void CTexturePreview::Step(Part part, int nBy)
{
    // Without an image GetCount gives 0, and clamp would get an upper bound of -1, below its lower
    // one.
    if (m_Image.levels == 0)
        return;
    // Stops at both ends instead of wrapping. If slice 7 of a volume 8 deep is shown and the level
    // goes to 2, the next line brings the slice down to 1.
    m_Shown[part] = std::clamp(m_Shown[part] + nBy, 0, GetCount(part) - 1);
    m_Shown[SLICE] = std::min(m_Shown[SLICE], GetCount(SLICE) - 1);   // smaller mip levels have fewer slices
    BuildTexture();
}

void CTexturePreview::BuildTexture()
{
    UINT nRowPitch, nSlicePitch;
    const BYTE* pBits = m_Image.Bits(m_Shown[FACE], m_Shown[MIP_LEVEL], nRowPitch, nSlicePitch);
    // A long, narrow image reaches 0 on one side first: 256x4 at level 3 shifts to 32x0 and is
    // made as 32x1.
    const UINT nWidth = std::max(1u, m_Image.width >> m_Shown[MIP_LEVEL]), nHeight = std::max(1u, m_Image.height >> m_Shown[MIP_LEVEL]);
    m_pTexture.reset(CreateTexture(nWidth, nHeight, pBits + m_Shown[SLICE] * nSlicePitch, nRowPitch));
}

std::string CTexturePreview::GetInfo() const
{
    if (m_Image.levels == 0)
        return "Texture Information";
    const bool bCube = m_Image.kind == D3DRTYPE_CUBETEXTURE, bVolume = m_Image.kind == D3DRTYPE_VOLUMETEXTURE;
    // Counted from 1 for the reader: index 0 of 9 levels reads "1 / 9". The size is that of the
    // shown level, while the format is the one in the file, before conversion.
    const auto count = [this](Part part) { return std::to_string(m_Shown[part] + 1) + " / " + std::to_string(GetCount(part)); };
    std::string info = std::to_string(std::max(1u, m_Image.width >> m_Shown[MIP_LEVEL])) + "x" +
                       std::to_string(std::max(1u, m_Image.height >> m_Shown[MIP_LEVEL])) + " - " + D3DFormatName(m_Info.Format);
    info += bCube ? "\nType : Cubemap" : bVolume ? "\nType : Volume" : "\nType : Texture";
    if (m_Image.levels > 1)
        info += "\nMipmap : " + count(MIP_LEVEL);
    if (bVolume)
        info += "\nVolume : " + count(SLICE);
    if (bCube)
        info += std::string("\n") + FACES[m_Shown[FACE]];
    return info;
}

void CTexturePreview::Draw(bool bAlphaGround)
{
    if (!m_Surface.IsValid())
        return;
    C3DDevice& device = Device();
    m_Surface.Begin();
    device.Clear(0xFF000000, 1, 0);
    // The states set below are undone by PopState, so other users of the shared device keep
    // theirs.
    device.PushState();
    device.BeginScene();
    device.SetVertexShader(nullptr);
    device.SetPixelShader(nullptr);
    device.SetFVF(D3DFVF_XYZRHW | D3DFVF_DIFFUSE | D3DFVF_TEX1);
    for (const auto state : {D3DRS_ZENABLE, D3DRS_ALPHATESTENABLE, D3DRS_LIGHTING})
        device.SetRenderState(state, FALSE);
    device.SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
    device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
    device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);
    // The background must come first, since the image is blended over what is already there.
    // Without it, transparent parts show the black of the clear.
    if (bAlphaGround && m_pGround)
        DrawQuad(m_pGround.get());
    if (m_pTexture)
        DrawQuad(m_pTexture.get());
    device.EndScene();
    device.PopState();
    // The device holds a reference to a bound texture, so it is unbound once drawing is over.
    device.SetTexture(0, nullptr);
    m_Surface.End();
}
