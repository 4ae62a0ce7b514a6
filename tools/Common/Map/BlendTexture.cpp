/*
 * Holds the weights of the blend channels as one ARGB texel per point, paints them, and exchanges
 * them with image files and an engine texture. CTwBlendMap changes memory only; the texture
 * follows when Upload or UploadRect copies the texels, which needs the slot from CreateTexture.
 * Load fills the map alone, so the texture must be created or uploaded after it.
 */
#include "BlendTexture.h"
#include "d3d9.h"
#include "d3dx9image.h"
#include "filesave.h"
#include "twfileio.h"
#include "twfilestream.h"
#include "twkernel.h"
#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <utility>

// Channels 0 to 3 are red, green, blue and alpha: weight 0x40 in channel 0 is 0x00400000.
constexpr int CHANNEL_SHIFT[BLEND_CHANNELS] = {16, 8, 0, 24};

void CTwBlendMap::Create(int nWidth, int nHeight)
{
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    m_Texels.assign(size_t(nWidth) * nHeight, 0);
}

void CTwBlendMap::Change(int nChannel, int x, int y, int nAmount)
{
    if (!IsInside(x, y) || nChannel < 0 || nChannel >= BLEND_CHANNELS)
        return;
    DWORD& nTexel = m_Texels[GetIndex(x, y)];
    const int nShift = CHANNEL_SHIFT[nChannel];
    // Computed as int and clamped, so 250 + 10 stays at 255 and cannot spill into the next
    // channel.
    const int nWeight = std::clamp(int(nTexel >> nShift & 0xFF) + nAmount, 0, 255);
    nTexel = (nTexel & ~(0xFFu << nShift)) | DWORD(nWeight) << nShift;
}

void CTwBlendMap::AddWeight(int nChannel, int x, int y, int nAmount) { Change(nChannel, x, y, nAmount); }
void CTwBlendMap::EraseWeight(int nChannel, int x, int y, int nAmount) { Change(nChannel, x, y, -nAmount); }

void CTwBlendMap::PaintExclusive(int nChannel, int x, int y, int nAmount)
{
    // These checks come before the wipe below; without the one for 0, a stroke of no strength
    // would still erase the other channels.
    if (nAmount == 0 || nChannel < 0 || nChannel >= BLEND_CHANNELS || !IsInside(x, y))
        return;
    // The other channels drop to 0 at once, whatever the amount. Channel 1 with amount 0x10 turns
    // 0x20304050 into 0x00004000, then 0x00005000.
    m_Texels[GetIndex(x, y)] &= 0xFFu << CHANNEL_SHIFT[nChannel];
    Change(nChannel, x, y, nAmount);
}

void CTwBlendMap::EraseAll(int x, int y, int nAmount)
{
    for (int nChannel = 0; nChannel < BLEND_CHANNELS; ++nChannel)
        Change(nChannel, x, y, -nAmount);
}

// Texture

bool CTwBlendTexture::Load(const char* szPath)
{
    D3DXImage image;
    const CTwFileData file(szPath);
    if (!file || FAILED(D3DXReadImage(file.GetData(), file.GetSize(), image)) || FAILED(D3DXConvertImage(image, D3DFMT_A8R8G8B8, 1, 0)))
        return false;
    // Only after reading and converting succeeded, so a failed load leaves the old map. Create
    // also gives m_Texels the size that the copy relies on.
    m_Map.Create(int(image.width), int(image.height));
    memcpy(m_Map.m_Texels.data(), image.data.data(), m_Map.m_Texels.size() * sizeof(DWORD));
    return true;
}

bool CTwBlendTexture::SaveToFile(const char* szPath) const
{
    D3DXImage image;
    image.format = D3DFMT_A8R8G8B8;
    image.width = UINT(m_Map.GetWidth());
    image.height = UINT(m_Map.GetHeight());
    image.levels = 1;
    // Needs the format, size and levels set above.
    image.Allocate();
    memcpy(image.data.data(), m_Map.m_Texels.data(), m_Map.m_Texels.size() * sizeof(DWORD));
    std::vector<BYTE> bytes;
    HRESULT nResult = D3DXConvertImage(image, D3DFMT_A8R8G8B8, 0, 0);
    if (SUCCEEDED(nResult))
        nResult = D3DXWriteImage(image, D3DXIFF_DDS, bytes);
    // Callers meet two kinds of failure: false from writing the file, and an exception when the
    // picture cannot be converted or encoded.
    if (SUCCEEDED(nResult))
        return SaveBinaryFile(szPath, bytes.data(), bytes.size());
    char szText[MAX_PATH + 100];
    snprintf(szText, sizeof szText, "'%s' 파일을 저장할 수 없습니다. Error [%x]", szPath, UINT(nResult));
    throw std::runtime_error(szText);
}

void CTwBlendTexture::CreateTexture()
{
    constexpr DWORD nDynamic = 0x200;
    // Gives back the former slot, so this may be called again after the map has changed its size.
    ReleaseTexture();
    m_nSlot = Kernel().CreateTexture(m_Map.GetWidth(), m_Map.GetHeight(), 1, nDynamic, D3DFMT_A8R8G8B8);
    Upload();
}

void CTwBlendTexture::ReleaseTexture() { Kernel().ReleaseTexture(std::exchange(m_nSlot, -1)); }

void CTwBlendTexture::Upload() const { UploadRect(0, 0, m_Map.GetWidth() - 1, m_Map.GetHeight() - 1); }

// The corners are inclusive, and y counts up from the last stored row. With a height of 256, y0 =
// 0 and y1 = 9 give the rows 246 to 255. Parts outside the map are cut off.
void CTwBlendTexture::UploadRect(int x0, int y0, int x1, int y1) const
{
    const int nWidth = m_Map.GetWidth(), nHeight = m_Map.GetHeight();
    const RECT rect = {std::max(x0, 0), std::max(nHeight - 1 - y1, 0), std::min(x1 + 1, nWidth), std::min(nHeight - y0, nHeight)};
    if (m_nSlot == -1 || rect.left >= rect.right || rect.top >= rect.bottom)
        return;
    auto* pTexture = dynamic_cast<IDirect3DTexture9*>(Kernel().GetTexture(m_nSlot));
    D3DLOCKED_RECT locked;
    if (!pTexture || FAILED(pTexture->LockRect(0, &locked, &rect, 0)))
        return;
    // pBits points at the corner of the locked rectangle, hence y - rect.top. Rows are Pitch bytes
    // apart, which can be more than the width needs, so each is copied by itself.
    for (int y = rect.top; y < rect.bottom; ++y)
        memcpy(static_cast<BYTE*>(locked.pBits) + ptrdiff_t(y - rect.top) * locked.Pitch, &m_Map.m_Texels[size_t(y) * nWidth + rect.left],
               size_t(rect.right - rect.left) * sizeof(DWORD));
    pTexture->UnlockRect(0);
}

void CTwBlendTexture::Clear()
{
    std::fill(m_Map.m_Texels.begin(), m_Map.m_Texels.end(), 0);
    Upload();
}
