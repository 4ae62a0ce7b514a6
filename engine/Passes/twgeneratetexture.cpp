#include "twgeneratetexture.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmaterial.h"

intptr_t CTwGenerateTexture::Create(int nWidth, int nHeight, float fLeft, float fTop, float fWidth, float fHeight, bool bAlpha)
{
    CTwGenerateTexture::Release();
    CTwKernel& kernel = Kernel();
    const int nTexture = kernel.CreateTexture(nWidth, nHeight, 1, D3DUSAGE_RENDERTARGET, bAlpha ? D3DFMT_A8R8G8B8 : D3DFMT_X8R8G8B8);
    m_nCamera = kernel.CreateCameraObject(nTexture, fLeft, fTop, fWidth, fHeight, true);
    return m_nCamera;
}

void CTwGenerateTexture::Release()
{
    if (m_nCamera >= 0)
        Kernel().DeleteObject(m_nCamera);
    m_nCamera = -1;
}

int CTwGenerateTexture::GetTextureIndex() const
{
    const CTwCamera* pCamera = m_nCamera >= 0 ? Kernel().GetCamera(m_nCamera) : nullptr;
    return pCamera ? pCamera->GetRenderTargetTexture() : -1;
}

CTwGenerateSceneTexture::~CTwGenerateSceneTexture() { Release(); }

intptr_t CTwGenerateSceneTexture::Create(int nWidth, int nHeight, float fLeft, float fTop, float fWidth, float fHeight, bool bAlpha)
{
    CTwGenerateTexture::Create(nWidth, nHeight, fLeft, fTop, fWidth, fHeight, bAlpha);
    static const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                                 {0, 8, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                                 D3DDECL_END()};
    CTwKernel& kernel = Kernel();
    kernel.ReleaseVertexDeclaration(m_nVertexDeclIndex);
    m_nVertexDeclIndex = kernel.CreateVertexDeclaration(elements);
    if (!TwAssert(m_nMaterialIndex < 0, "m_nMaterialIndex < 0 && \"Duplicated Index!!\""))
        kernel.ReleaseMaterial(m_nMaterialIndex);
    m_nMaterialIndex = CTwMaterial::LoadFromDataFolder("scene_default.fx", false);
    m_hSceneMap = m_nMaterialIndex < 0 ? nullptr : kernel.GetMaterial(m_nMaterialIndex)->GetParameterByName("SceneMap");
    return reinterpret_cast<intptr_t>(m_hSceneMap);
}

void CTwGenerateSceneTexture::Release()
{
    CTwGenerateTexture::Release();
    CTwKernel& kernel = Kernel();
    if (m_nMaterialIndex >= 0)
        kernel.ReleaseMaterial(m_nMaterialIndex);
    if (m_nVertexDeclIndex >= 0)
        kernel.ReleaseVertexDeclaration(m_nVertexDeclIndex);
    m_nMaterialIndex = m_nVertexDeclIndex = -1;
}
