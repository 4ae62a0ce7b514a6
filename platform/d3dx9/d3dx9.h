#pragma once
// Effects, textures, fonts and meshes for the device.
#include "d3dx9compile.h"
#include "d3dx9image.h"
#include "d3dx9math.h"
#include "textformat.h"

constexpr UINT D3DX_DEFAULT = UINT(-1);
constexpr UINT D3DX_DEFAULT_NONPOW2 = UINT(-2);

constexpr DWORD D3DX_FILTER_NONE = 1;
constexpr DWORD D3DX_FILTER_POINT = 2;
constexpr DWORD D3DX_FILTER_LINEAR = 3;
constexpr DWORD D3DX_FILTER_TRIANGLE = 4;
constexpr DWORD D3DX_FILTER_BOX = 5;

// Effects

constexpr DWORD D3DXFX_DONOTSAVESTATE = 1;

/// A parameter's or technique's name, kept for the process: it serves every effect that has that name. 0 = none.
typedef const struct D3DXName* D3DXHANDLE;

struct D3DXEFFECT_DESC
{
    const char* Creator;
    UINT Parameters, Techniques, Functions;
};

struct D3DXPARAMETER_DESC
{
    const char *Name, *Semantic;   // the semantic is null when there is none
    D3DXPARAMETER_CLASS Class;
    D3DXPARAMETER_TYPE Type;
    UINT Rows, Columns, Elements, Annotations, StructMembers;   // elements: 0 for what is no array
    DWORD Flags;
    UINT Bytes;
};

struct D3DXTECHNIQUE_DESC
{
    const char* Name;
    UINT Passes, Annotations;
};

struct D3DXPASS_DESC
{
    const char* Name;
    UINT Annotations;
    const DWORD *pVertexShaderFunction, *pPixelShaderFunction;
};

/// Holds the values of `shared` parameters for all effects made with it.
class ID3DXEffectPool : public D3DObject
{};

/// A compiled effect file with its parameter values.
class ID3DXEffect : public D3DObject
{
public:
    virtual HRESULT GetDesc(D3DXEFFECT_DESC* pDesc) = 0;
    virtual D3DXHANDLE GetParameter(D3DXHANDLE pParent, UINT nIndex) = 0;
    virtual D3DXHANDLE GetParameterByName(D3DXHANDLE pParent, const char* szName) = 0;
    virtual HRESULT GetParameterDesc(D3DXHANDLE pParameter, D3DXPARAMETER_DESC* pDesc) = 0;
    virtual D3DXHANDLE GetTechnique(UINT nIndex) = 0;
    virtual D3DXHANDLE GetTechniqueByName(const char* szName) = 0;
    virtual HRESULT GetTechniqueDesc(D3DXHANDLE pTechnique, D3DXTECHNIQUE_DESC* pDesc) = 0;
    virtual D3DXHANDLE GetPass(D3DXHANDLE pTechnique, UINT nIndex) = 0;
    virtual HRESULT GetPassDesc(D3DXHANDLE pPass, D3DXPASS_DESC* pDesc) = 0;

    /// The first technique is current at the start.
    virtual HRESULT SetTechnique(D3DXHANDLE pTechnique) = 0;
    /// `pPasses` may be null. Unless told not to, End puts back the states, textures and shaders that the technique sets.
    virtual HRESULT Begin(UINT* pPasses, DWORD nFlags) = 0;
    virtual HRESULT BeginPass(UINT nPass) = 0;
    /// Sends values and textures set since BeginPass; states that the program set stay.
    virtual HRESULT CommitChanges() = 0;
    virtual HRESULT EndPass() = 0;
    virtual HRESULT End() = 0;

    // A handle of 0 or of a name that this effect lacks gives D3DERR_INVALIDCALL. Arrays are cut to the declared length.
    virtual HRESULT SetFloat(D3DXHANDLE pParameter, float fValue) = 0;
    virtual HRESULT SetFloatArray(D3DXHANDLE pParameter, const float* pValues, UINT nCount) = 0;
    virtual HRESULT SetVector(D3DXHANDLE pParameter, const D3DXVECTOR4* pVector) = 0;
    virtual HRESULT SetVectorArray(D3DXHANDLE pParameter, const D3DXVECTOR4* pVectors, UINT nCount) = 0;
    virtual HRESULT SetMatrix(D3DXHANDLE pParameter, const D3DXMATRIX* pMatrix) = 0;
    virtual HRESULT SetMatrixArray(D3DXHANDLE pParameter, const D3DXMATRIX* pMatrices, UINT nCount) = 0;
    virtual HRESULT SetTexture(D3DXHANDLE pParameter, IDirect3DBaseTexture9* pTexture) = 0;
    /// The packed values; D3DX_DEFAULT bytes = all of them. A texture gives a new reference.
    virtual HRESULT GetValue(D3DXHANDLE pParameter, void* pData, UINT nBytes) = 0;
    /// Which numbers of a vector the effect's shaders read, a bit each from x on. 0 for what is no float.
    virtual UINT GetReadNumbers(D3DXHANDLE pParameter) = 0;
};

HRESULT D3DXCreateEffect(IDirect3DDevice9* pDevice, const void* pText, UINT nBytes, const D3DXMACRO* pMacros, ID3DXInclude* pInclude,
                         DWORD nFlags, ID3DXEffectPool* pPool, ID3DXEffect** ppEffect, ID3DXBuffer** ppErrors);
/// Without an include handler, includes are found beside the file.
HRESULT D3DXCreateEffectFromFileA(IDirect3DDevice9* pDevice, const char* szName, const D3DXMACRO* pMacros, ID3DXInclude* pInclude,
                                  DWORD nFlags, ID3DXEffectPool* pPool, ID3DXEffect** ppEffect, ID3DXBuffer** ppErrors);
HRESULT D3DXCreateEffectPool(ID3DXEffectPool** ppPool);

// Textures: default sizes and format UNKNOWN mean the file's; levels 0 or D3DX_DEFAULT a full chain

HRESULT D3DXCreateTextureFromFileInMemoryEx(IDirect3DDevice9* pDevice, const void* pData, UINT nSize, UINT nWidth, UINT nHeight,
                                            UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool, DWORD nFilter, DWORD nMipFilter,
                                            D3DCOLOR nColourKey, D3DXIMAGE_INFO* pInfo, void* pPalette, IDirect3DTexture9** ppTexture);
HRESULT D3DXCreateCubeTextureFromFileInMemoryEx(IDirect3DDevice9* pDevice, const void* pData, UINT nSize, UINT nEdge, UINT nLevels,
                                                DWORD nUsage, D3DFORMAT format, D3DPOOL pool, DWORD nFilter, DWORD nMipFilter,
                                                D3DCOLOR nColourKey, D3DXIMAGE_INFO* pInfo, void* pPalette,
                                                IDirect3DCubeTexture9** ppTexture);
HRESULT D3DXCreateVolumeTextureFromFileInMemoryEx(IDirect3DDevice9* pDevice, const void* pData, UINT nSize, UINT nWidth, UINT nHeight,
                                                  UINT nDepth, UINT nLevels, DWORD nUsage, D3DFORMAT format, D3DPOOL pool, DWORD nFilter,
                                                  DWORD nMipFilter, D3DCOLOR nColourKey, D3DXIMAGE_INFO* pInfo, void* pPalette,
                                                  IDirect3DVolumeTexture9** ppTexture);

HRESULT D3DXGetImageInfoFromFileA(const char* szName, D3DXIMAGE_INFO* pInfo);

/// Copies texels between surfaces of any formats; takes the nearest texel when the sizes differ. A null rectangle is the whole
/// surface.
HRESULT D3DXLoadSurfaceFromSurface(IDirect3DSurface9* pDest, const void* pDestPalette, const RECT* pDestRect, IDirect3DSurface9* pSource,
                                   const void* pSourcePalette, const RECT* pSourceRect, DWORD nFilter, D3DCOLOR nColourKey);
HRESULT D3DXLoadSurfaceFromMemory(IDirect3DSurface9* pDest, const void* pDestPalette, const RECT* pDestRect, const void* pBits,
                                  D3DFORMAT format, UINT nPitch, const void* pSourcePalette, const RECT* pSourceRect, DWORD nFilter,
                                  D3DCOLOR nColourKey);
HRESULT D3DXSaveSurfaceToFileA(const char* szName, D3DXIMAGE_FILEFORMAT fileFormat, IDirect3DSurface9* pSurface, const void* pPalette,
                               const RECT* pSourceRect);

// Fonts

/// Stands in the signature of DrawText, always null.
class ID3DXSprite;

/// Draws text in the system's code page with one typeface and size.
class ID3DXFont : public D3DObject
{
public:
    /// From the rectangle's upper left corner; "\n" starts a line. Count -1: up to the closing zero. Gives the height.
    virtual int DrawText(ID3DXSprite* pSprite, const char* szText, int nCount, RECT* pRect, DWORD nFormat, D3DCOLOR nColour) = 0;
};

/// A positive height is ascent and descent together, in pixels.
HRESULT D3DXCreateFont(IDirect3DDevice9* pDevice, int nHeight, UINT nWidth, UINT nWeight, UINT nLevels, BOOL bItalic, DWORD nCharset,
                       DWORD nPrecision, DWORD nQuality, DWORD nPitch, const char* szFace, ID3DXFont** ppFont);

// Meshes

class ID3DXMesh : public D3DObject
{
public:
    /// Draws the mesh with the device's present states and transforms. Its only subset is 0.
    virtual HRESULT DrawSubset(DWORD nSubset) = 0;
};

/// Along Z, its middle on the origin; `fRadius1` at the negative end.
HRESULT D3DXCreateCylinder(IDirect3DDevice9* pDevice, float fRadius1, float fRadius2, float fLength, UINT nSlices, UINT nStacks,
                           ID3DXMesh** ppMesh, ID3DXBuffer** ppAdjacency);
