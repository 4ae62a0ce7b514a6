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

    /// Writes rows of `sourceColumns` numbers, one after another; what the parameter has no room for is cut.
    void SetRows(const EffectParameter& parameter, const float* numbers, UINT rows, UINT sourceColumns);
    /// Writes numbers in the packed order of the parameter.
    void SetPacked(const EffectParameter& parameter, const float* numbers, size_t count);
    void SetMatrices(const EffectParameter& parameter, const D3DXMATRIX* matrices, UINT count);
    /// Copies as many numbers as fit, packed, in the parameter's own type.
    void GetPacked(const EffectParameter& parameter, DWORD* numbers, size_t count) const;
    /// From the registers of another effect, where the parameter may lie elsewhere.
    void CopyFrom(const EffectParameter& parameter, const std::vector<DWORD>& packed);

    void SetTexture(size_t parameter, IDirect3DBaseTexture9* texture);
    IDirect3DBaseTexture9* GetTexture(size_t parameter) const { return m_Textures[parameter]; }

    const float* GetFloats() const { return m_Floats.empty() ? nullptr : m_Floats.data(); }
    const int* GetInts() const { return m_Ints.empty() ? nullptr : m_Ints.data(); }
    const UINT* GetBools() const { return m_Bools.empty() ? nullptr : m_Bools.data(); }
    /// The floats written since the last call.
    D3DRegisterChange TakeChange();

private:
    void MarkWritten(const EffectParameter& parameter, UINT rows);
    void Store(D3DXPARAMETER_TYPE type, size_t place, float number);
    DWORD* Register(D3DXPARAMETER_TYPE type, size_t place);

    std::vector<float> m_Floats;
    D3DRegisterChange m_Change;
    std::vector<int> m_Ints;
    std::vector<UINT> m_Bools;
    std::vector<IDirect3DBaseTexture9*> m_Textures;   // by parameter; null for numbers
};
