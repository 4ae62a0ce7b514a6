// 2D drawing, the movie, and plain buffers.
#include <cstring>
#include "3ddevice.h"
#include "twfpscounter.h"
#include "twkernel.h"
#include "twrealmovie.h"
#include "twuibase.h"
#include "twuiclick.h"

void CTwKernel::CreateUI()
{
    CreateUIBase();
    if (!m_pUiClick)
        m_pUiClick = std::make_unique<CTwUiClick>();
}

void CTwKernel::CreateUIBase()
{
    if (!m_pUiBase)
        m_pUiBase = std::make_unique<CTwUiBase>();
}

void CTwKernel::SetUILayer(int nViewport)
{
    if (m_pUiBase)
        m_pUiBase->SetLayer(nViewport);
}

void CTwKernel::ClearUI()
{
    if (!m_pUiBase)
        return;
    m_pUiBase->ClearElements();
    m_pUiBase->ClearOverlayElements();
    m_pUiBase->ClearExceptionElements();
}

bool CTwKernel::DrawUIRect(int nMode, int x, int y, int nWidth, int nHeight, float z, float r, float g, float b, float a, float fRotation,
                           int nTexture, int nTexLeft, int nTexTop, int nTexRight, int nTexBottom, int nTexture2, bool bNoRef)
{
    return DrawUIRectCorners(nMode, x, y, x + nWidth, y + nHeight, z, r, g, b, a, fRotation, nTexture, nTexLeft, nTexTop, nTexRight,
                             nTexBottom, nTexture2, bNoRef);
}

bool CTwKernel::DrawUIRectCorners(int nMode, int nLeft, int nTop, int nRight, int nBottom, float z, float r, float g, float b, float a,
                                  float fRotation, int nTexture, int nTexLeft, int nTexTop, int nTexRight, int nTexBottom, int nTexture2,
                                  bool bNoRef)
{
    return m_pUiBase && m_pUiBase->AddElementDefaultColors(nMode, nLeft, nTop, nRight, nBottom, z, r, g, b, a, fRotation, nTexture,
                                                           nTexLeft, nTexTop, nTexRight, nTexBottom, nTexture2, bNoRef);
}

bool CTwKernel::DrawUIQuad(int nMode, int x0, int y0, int x1, int y1, int x2, int y2, int x3, int y3, float z, float r, float g, float b,
                           float a, int nTexture, int nTexLeft, int nTexTop, int nTexRight, int nTexBottom, int nTexture2, bool bNoRef)
{
    return m_pUiBase && m_pUiBase->AddElementWithColors(nMode, x0, y0, x1, y1, x2, y2, x3, y3, z, r, g, b, a, nTexture, nTexLeft, nTexTop,
                                                        nTexRight, nTexBottom, nTexture2, bNoRef);
}

bool CTwKernel::DrawUIQuadColors(int nMode, const TwUiCorner pCorners[4], float z, int nTexture, int nTexLeft, int nTexTop, int nTexRight,
                                 int nTexBottom, int nTexture2, bool bNoRef)
{
    return m_pUiBase &&
           m_pUiBase->AddElementFull(nMode, pCorners, z, nTexture, nTexLeft, nTexTop, nTexRight, nTexBottom, nTexture2, bNoRef);
}

bool CTwKernel::DrawUIMesh(int nMode, int nMesh, int x, int y, float r, float g, float b, float a, int nTexture, float f0, float f1,
                           float f2, float f3)
{
    return m_pUiBase && m_pUiBase->AddColorElement(nMode, nMesh, x, y, r, g, b, a, nTexture, f0, f1, f2, f3);
}

bool CTwKernel::DrawUIString(int x, int y, const char* szText, float r, float g, float b, float a)
{
    return m_pUiBase && m_pUiBase->AddElementType0(x, y, r, g, b, a, szText);
}

void CTwKernel::DrawUIText(int x, int y, const char* szText, DWORD nColor)
{
    if (!*szText || !m_pFont)
        return;
    RECT rect = {x, y, 0, 0};
    m_pFont->DrawText(nullptr, szText, -1, &rect, DT_NOCLIP, nColor);
}

const char* CTwKernel::GetFPSText() { return m_pFpsCounter->GetText(); }

void CTwKernel::SaveMovie(CTwDataStream* pStream)
{
    if (m_pMovie)
        m_pMovie->Save(pStream);
    else
        CTwRealMovie().Save(pStream);
}

int CTwKernel::LoadMovie(CTwDataStream* pStream)
{
    if (!m_pMovie)
        m_pMovie = std::make_unique<CTwRealMovie>();
    return m_pMovie->Load(pStream);
}

void CTwKernel::UpdateMovie(float fFrame, int nFrame)
{
    if (m_pMovie)
        m_pMovie->UpdateObjects(fFrame, nFrame);
}

void CTwKernel::ReleaseMovie() { m_pMovie.reset(); }

void CTwKernel::NewMovie()
{
    ReleaseMovie();
    m_pMovie = std::make_unique<CTwRealMovie>();
    m_pMovie->AllocateData();
}

HRESULT CTwKernel::CreateVertexBuffer(UINT nBytes, DWORD nUsage, DWORD nFVF, D3DPOOL pool, IDirect3DVertexBuffer9** ppBuffer)
{
    return m_pDevice->CreateVertexBuffer(nBytes, nUsage, nFVF, pool, ppBuffer);
}

HRESULT CTwKernel::CreateIndexBuffer(UINT nBytes, DWORD nUsage, D3DFORMAT format, D3DPOOL pool, IDirect3DIndexBuffer9** ppBuffer)
{
    return m_pDevice->CreateIndexBuffer(nBytes, nUsage, format, pool, ppBuffer);
}
