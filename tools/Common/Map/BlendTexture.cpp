#include "BlendTexture.h"
#include "d3dx9.h"
#include "dialog.h"
#include "twcomptr.h"
#include "twkernel.h"
#include "winfile.h"
#include <algorithm>
#include <cstring>

constexpr int CHANNEL_SHIFT[BLEND_CHANNELS] = {16, 8, 0, 24};

void CTwBlendMap::Create(int nWidth, int nHeight)
{
    m_nWidth = nWidth;
    m_nHeight = nHeight;
    m_Texels.assign(static_cast<size_t>(nWidth) * nHeight, 0);
}

void CTwBlendMap::Change(int nChannel, int x, int y, int nAmount)
{
    if (!IsInside(x, y) || nChannel < 0 || nChannel >= BLEND_CHANNELS)
        return;
    DWORD& nTexel = m_Texels[GetIndex(x, y)];
    const int nShift = CHANNEL_SHIFT[nChannel];
    const int nWeight = std::clamp(static_cast<int>(nTexel >> nShift & 0xFF) + nAmount, 0, 255);
    nTexel = (nTexel & ~(0xFFu << nShift)) | static_cast<DWORD>(nWeight) << nShift;
}

void CTwBlendMap::AddWeight(int nChannel, int x, int y, int nAmount) { Change(nChannel, x, y, nAmount); }
void CTwBlendMap::EraseWeight(int nChannel, int x, int y, int nAmount) { Change(nChannel, x, y, -nAmount); }

void CTwBlendMap::PaintExclusive(int nChannel, int x, int y, int nAmount)
{
    if (nAmount == 0 || nChannel < 0 || nChannel >= BLEND_CHANNELS || !IsInside(x, y))
        return;
    m_Texels[GetIndex(x, y)] &= 0xFFu << CHANNEL_SHIFT[nChannel];
    Change(nChannel, x, y, nAmount);
}

void CTwBlendMap::EraseAll(int x, int y, int nAmount)
{
    for (int nChannel = 0; nChannel < BLEND_CHANNELS; ++nChannel)
        Change(nChannel, x, y, -nAmount);
}

/// Level 0 of an engine texture, locked for as long as the object lives.
class TextureLock
{
public:
    TextureLock(int nSlot, const RECT* pRect) : m_pTexture(dynamic_cast<IDirect3DTexture9*>(CTwKernel::GetInstance()->GetTexture(nSlot)))
    {
        if (!m_pTexture || FAILED(m_pTexture->LockRect(0, &m_Locked, pRect, 0)))
            m_pTexture = nullptr;
    }
    ~TextureLock()
    {
        if (m_pTexture)
            m_pTexture->UnlockRect(0);
    }
    explicit operator bool() const { return m_pTexture; }
    BYTE* GetRow(int y) const { return static_cast<BYTE*>(m_Locked.pBits) + static_cast<ptrdiff_t>(y) * m_Locked.Pitch; }

private:
    IDirect3DTexture9* m_pTexture;
    D3DLOCKED_RECT m_Locked{};
};

bool CTwBlendTexture::Attach(int nSlot)
{
    m_nSlot = nSlot;
    const TwTextureInfo info = CTwKernel::GetInstance()->GetTextureInfo(nSlot);
    m_Map.Create(info.nWidth, info.nHeight);
    if (nSlot == -1)
        return true;
    const TextureLock lock(nSlot, nullptr);
    if (!lock) {
        AfxMessageBox("Error : LockRect 얻을 수 없음.");
        return false;
    }
    for (int y = 0; y < info.nHeight; ++y)
        memcpy(&m_Map.m_Texels[static_cast<size_t>(y) * info.nWidth], lock.GetRow(y), static_cast<size_t>(info.nWidth) * sizeof(DWORD));
    return true;
}

void CTwBlendTexture::Upload() const { UploadRect(0, 0, m_Map.GetWidth() - 1, m_Map.GetHeight() - 1); }

void CTwBlendTexture::UploadRect(int x0, int y0, int x1, int y1) const
{
    const int nWidth = m_Map.GetWidth(), nHeight = m_Map.GetHeight();
    const RECT rect = {std::max(x0, 0), std::max(nHeight - 1 - y1, 0), std::min(x1 + 1, nWidth), std::min(nHeight - y0, nHeight)};
    if (m_nSlot == -1 || rect.left >= rect.right || rect.top >= rect.bottom)
        return;
    const TextureLock lock(m_nSlot, &rect);
    if (!lock)
        return;
    for (int y = rect.top; y < rect.bottom; ++y)
        memcpy(lock.GetRow(y - rect.top), &m_Map.m_Texels[static_cast<size_t>(y) * nWidth + rect.left],
               static_cast<size_t>(rect.right - rect.left) * sizeof(DWORD));
}

void CTwBlendTexture::Clear()
{
    std::fill(m_Map.m_Texels.begin(), m_Map.m_Texels.end(), 0);
    Upload();
}

bool CTwBlendTexture::SaveToFile(const char* szPath) const
{
    auto* pTexture = dynamic_cast<IDirect3DTexture9*>(CTwKernel::GetInstance()->GetTexture(m_nSlot));
    IDirect3DSurface9* pSurface = nullptr;
    if (!pTexture || FAILED(pTexture->GetSurfaceLevel(0, &pSurface)))
        return true;
    const TwComPtr<IDirect3DSurface9> surface(pSurface);
    const CString strNew = GetSavePath(szPath);
    HRESULT nResult = D3DXSaveSurfaceToFileA(strNew.c_str(), D3DXIFF_DDS, pSurface, nullptr, nullptr);
    if (SUCCEEDED(nResult) && CommitSave(szPath))
        return true;
    if (SUCCEEDED(nResult))
        nResult = static_cast<HRESULT>(GetLastError());
    DeleteFileA(strNew.c_str());
    char szText[MAX_PATH + 100];
    snprintf(szText, sizeof szText, "'%s' 파일을 저장할 수 없습니다. Error [%x]", szPath, static_cast<UINT>(nResult));
    AfxMessageBox(szText, MB_ICONERROR);
    return false;
}
