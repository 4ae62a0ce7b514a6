#pragma once
// Effect files and shaders become packed shaders, without a device.
#include "d3d9.h"

#include <vector>

/// Bytes that a function hands out.
class ID3DXBuffer : public D3DObject
{
public:
    explicit ID3DXBuffer(std::vector<BYTE> bytes) : m_Bytes(std::move(bytes)) {}

    void* GetBufferPointer() { return m_Bytes.data(); }
    DWORD GetBufferSize() const { return DWORD(m_Bytes.size()); }

private:
    std::vector<BYTE> m_Bytes;
};

/// A list of these ends with an entry whose name is null.
struct D3DXMACRO
{
    const char* Name;
    const char* Definition;
};

enum D3DXINCLUDE_TYPE
{
    D3DXINC_LOCAL,
    D3DXINC_SYSTEM
};

struct ID3DXInclude
{
    /// `pParent` is the text of the including file, null for the first.
    virtual HRESULT Open(D3DXINCLUDE_TYPE type, const char* szName, const void* pParent, const void** ppData, UINT* pBytes) = 0;
    virtual HRESULT Close(const void* pData) = 0;

protected:
    ~ID3DXInclude() = default;
};

/// A vertex input: D3DDECLUSAGE and its number.
struct D3DXSEMANTIC
{
    UINT Usage, UsageIndex;
};
constexpr UINT MAXD3DDECLLENGTH = 64;

enum D3DXPARAMETER_CLASS
{
    D3DXPC_SCALAR,
    D3DXPC_VECTOR,
    D3DXPC_MATRIX_ROWS,
    D3DXPC_MATRIX_COLUMNS,
    D3DXPC_OBJECT,
    D3DXPC_STRUCT
};

enum D3DXPARAMETER_TYPE
{
    D3DXPT_VOID,
    D3DXPT_BOOL,
    D3DXPT_INT,
    D3DXPT_FLOAT,
    D3DXPT_STRING,
    D3DXPT_TEXTURE,
    D3DXPT_TEXTURE1D,
    D3DXPT_TEXTURE2D,
    D3DXPT_TEXTURE3D,
    D3DXPT_TEXTURECUBE
};

/// `ppCode` holds what CreateVertexShader and CreatePixelShader take. Either buffer may be null.
HRESULT D3DXCompileShader(const char* szText, UINT nBytes, const D3DXMACRO* pMacros, ID3DXInclude* pInclude, const char* szEntry,
                          const char* szProfile, DWORD nFlags, ID3DXBuffer** ppCode, ID3DXBuffer** ppErrors, void* pConstants);

/// With `pSemantics` null only the count is given.
HRESULT D3DXGetShaderInputSemantics(const DWORD* pFunction, D3DXSEMANTIC* pSemantics, UINT* pCount);

/// Compiles every technique; `ppCode` holds parameters, techniques and packed shaders. Errors are lines "file(line): error: text".
HRESULT D3DXCompileEffect(const void* pText, UINT nBytes, const char* szFileName, ID3DXInclude* pInclude, ID3DXBuffer** ppCode,
                          ID3DXBuffer** ppErrors);
