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
    virtual HRESULT GetDesc(D3DXEFFECT_DESC* desc) = 0;
    virtual D3DXHANDLE GetParameter(D3DXHANDLE parent, UINT index) = 0;
    virtual D3DXHANDLE GetParameterByName(D3DXHANDLE parent, const char* name) = 0;
    virtual HRESULT GetParameterDesc(D3DXHANDLE parameter, D3DXPARAMETER_DESC* desc) = 0;
    virtual D3DXHANDLE GetTechnique(UINT index) = 0;
    virtual D3DXHANDLE GetTechniqueByName(const char* name) = 0;
    virtual HRESULT GetTechniqueDesc(D3DXHANDLE technique, D3DXTECHNIQUE_DESC* desc) = 0;
    virtual D3DXHANDLE GetPass(D3DXHANDLE technique, UINT index) = 0;
    virtual HRESULT GetPassDesc(D3DXHANDLE pass, D3DXPASS_DESC* desc) = 0;

    /// The first technique is current at the start.
    virtual HRESULT SetTechnique(D3DXHANDLE technique) = 0;
    /// `passes` may be null. Unless told not to, End puts back the states, textures and shaders that the technique sets.
    virtual HRESULT Begin(UINT* passes, DWORD flags) = 0;
    virtual HRESULT BeginPass(UINT pass) = 0;
    /// Sends values and textures set since BeginPass; states that the program set stay.
    virtual HRESULT CommitChanges() = 0;
    virtual HRESULT EndPass() = 0;
    virtual HRESULT End() = 0;

    // A handle of 0 or of a name that this effect lacks gives D3DERR_INVALIDCALL. Arrays are cut to the declared length.
    virtual HRESULT SetFloat(D3DXHANDLE parameter, float value) = 0;
    virtual HRESULT SetFloatArray(D3DXHANDLE parameter, const float* values, UINT count) = 0;
    virtual HRESULT SetVector(D3DXHANDLE parameter, const D3DXVECTOR4* vector) = 0;
    virtual HRESULT SetVectorArray(D3DXHANDLE parameter, const D3DXVECTOR4* vectors, UINT count) = 0;
    virtual HRESULT SetMatrix(D3DXHANDLE parameter, const D3DXMATRIX* matrix) = 0;
    virtual HRESULT SetMatrixArray(D3DXHANDLE parameter, const D3DXMATRIX* matrices, UINT count) = 0;
    virtual HRESULT SetTexture(D3DXHANDLE parameter, IDirect3DBaseTexture9* texture) = 0;
    /// The packed values; D3DX_DEFAULT bytes = all of them. A texture gives a new reference.
    virtual HRESULT GetValue(D3DXHANDLE parameter, void* data, UINT bytes) = 0;
};

HRESULT D3DXCreateEffect(IDirect3DDevice9* device, const void* text, UINT bytes, const D3DXMACRO* macros, ID3DXInclude* include,
                         DWORD flags, ID3DXEffectPool* pool, ID3DXEffect** effect, ID3DXBuffer** errors);
/// Without an include handler, includes are found beside the file.
HRESULT D3DXCreateEffectFromFileA(IDirect3DDevice9* device, const char* name, const D3DXMACRO* macros, ID3DXInclude* include, DWORD flags,
                                  ID3DXEffectPool* pool, ID3DXEffect** effect, ID3DXBuffer** errors);
HRESULT D3DXCreateEffectPool(ID3DXEffectPool** pool);

// Textures: default sizes and format UNKNOWN mean the file's; levels 0 or D3DX_DEFAULT a full chain

HRESULT D3DXCreateTextureFromFileInMemoryEx(IDirect3DDevice9* device, const void* data, UINT size, UINT width, UINT height, UINT levels,
                                            DWORD usage, D3DFORMAT format, D3DPOOL pool, DWORD filter, DWORD mipFilter, D3DCOLOR colourKey,
                                            D3DXIMAGE_INFO* info, void* palette, IDirect3DTexture9** texture);
HRESULT D3DXCreateCubeTextureFromFileInMemoryEx(IDirect3DDevice9* device, const void* data, UINT size, UINT edge, UINT levels, DWORD usage,
                                                D3DFORMAT format, D3DPOOL pool, DWORD filter, DWORD mipFilter, D3DCOLOR colourKey,
                                                D3DXIMAGE_INFO* info, void* palette, IDirect3DCubeTexture9** texture);
HRESULT D3DXCreateVolumeTextureFromFileInMemoryEx(IDirect3DDevice9* device, const void* data, UINT size, UINT width, UINT height,
                                                  UINT depth, UINT levels, DWORD usage, D3DFORMAT format, D3DPOOL pool, DWORD filter,
                                                  DWORD mipFilter, D3DCOLOR colourKey, D3DXIMAGE_INFO* info, void* palette,
                                                  IDirect3DVolumeTexture9** texture);

HRESULT D3DXGetImageInfoFromFileA(const char* name, D3DXIMAGE_INFO* info);

/// Between any formats; the nearest texel when sizes differ. A null rectangle is the whole surface.
HRESULT D3DXLoadSurfaceFromSurface(IDirect3DSurface9* dest, const void* destPalette, const RECT* destRect, IDirect3DSurface9* source,
                                   const void* sourcePalette, const RECT* sourceRect, DWORD filter, D3DCOLOR colourKey);
HRESULT D3DXLoadSurfaceFromMemory(IDirect3DSurface9* dest, const void* destPalette, const RECT* destRect, const void* bits,
                                  D3DFORMAT format, UINT pitch, const void* sourcePalette, const RECT* sourceRect, DWORD filter,
                                  D3DCOLOR colourKey);
HRESULT D3DXSaveSurfaceToFileA(const char* name, D3DXIMAGE_FILEFORMAT fileFormat, IDirect3DSurface9* surface, const void* palette,
                               const RECT* sourceRect);

// Fonts

/// Stands in the signature of DrawText, always null.
class ID3DXSprite;

/// Draws text in the system's code page with one typeface and size.
class ID3DXFont : public D3DObject
{
public:
    /// From the rectangle's upper left corner; "\n" starts a line. Count -1: up to the closing zero. Gives the height.
    virtual int DrawText(ID3DXSprite* sprite, const char* text, int count, RECT* rect, DWORD format, D3DCOLOR colour) = 0;
};

/// A positive height is ascent and descent together, in pixels.
HRESULT D3DXCreateFont(IDirect3DDevice9* device, int height, UINT width, UINT weight, UINT levels, BOOL italic, DWORD charset,
                       DWORD precision, DWORD quality, DWORD pitch, const char* face, ID3DXFont** font);

// Meshes

class ID3DXMesh : public D3DObject
{
public:
    /// With the states and transforms set now. There is one subset, 0.
    virtual HRESULT DrawSubset(DWORD subset) = 0;
};

/// Along Z, its middle on the origin; `radius1` at the negative end.
HRESULT D3DXCreateCylinder(IDirect3DDevice9* device, float radius1, float radius2, float length, UINT slices, UINT stacks, ID3DXMesh** mesh,
                           ID3DXBuffer** adjacency);
