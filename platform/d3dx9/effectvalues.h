#pragma once
// The values of an effect's parameters, laid out as the registers of its shaders.
#include "d3d9link.h"
#include "d3dx9.h"
#include "effectprogram.h"

class EffectValues
{
public:
    explicit EffectValues(const EffectProgram& program);
    ~EffectValues();
    EffectValues(const EffectValues&) = delete;
    EffectValues& operator=(const EffectValues&) = delete;

    /// Writes rows of `nSourceColumns` numbers, one after another; what the parameter has no room for is cut.
    void SetRows(const EffectParameter& parameter, const float* pNumbers, UINT nRows, UINT nSourceColumns);
    /// Writes numbers in the packed order of the parameter.
    void SetPacked(const EffectParameter& parameter, const float* pNumbers, size_t nCount);
    void SetMatrices(const EffectParameter& parameter, const D3DXMATRIX* pMatrices, UINT nCount);
    /// Copies as many numbers as fit, packed, in the parameter's own type.
    void GetPacked(const EffectParameter& parameter, DWORD* pNumbers, size_t nCount) const;
    /// Takes over the parameter's value from the registers of another effect, where it may lie elsewhere.
    void CopyFrom(const EffectParameter& parameter, const std::vector<DWORD>& packed);

    void SetTexture(size_t nParameter, IDirect3DBaseTexture9* pTexture);
    IDirect3DBaseTexture9* GetTexture(size_t nParameter) const { return m_Textures[nParameter]; }

    const float* GetFloats() const { return m_Floats.empty() ? nullptr : m_Floats.data(); }
    const int* GetInts() const { return m_Ints.empty() ? nullptr : m_Ints.data(); }
    const UINT* GetBools() const { return m_Bools.empty() ? nullptr : m_Bools.data(); }
    /// The floats written since the last call.
    D3DRegisterChange TakeChange();

private:
    void MarkWritten(const EffectParameter& parameter, UINT nRows);
    void Store(D3DXPARAMETER_TYPE type, size_t nPlace, float fNumber);
    DWORD* Register(D3DXPARAMETER_TYPE type, size_t nPlace);

    std::vector<float> m_Floats;
    D3DRegisterChange m_Change;
    std::vector<int> m_Ints;
    std::vector<UINT> m_Bools;
    std::vector<IDirect3DBaseTexture9*> m_Textures;   // by parameter; null for numbers
};
