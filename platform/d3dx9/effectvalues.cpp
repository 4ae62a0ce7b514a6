#include "effectvalues.h"

#include <algorithm>
#include <cstring>

EffectValues::EffectValues(const EffectProgram& program)
    : m_Floats(program.floats * 4), m_Ints(program.ints * 4), m_Bools(program.bools * 4), m_Textures(program.parameters.size())
{
    for (const EffectParameter& parameter : program.parameters)
        if (!parameter.IsTexture())
            SetPacked(parameter, parameter.values.data(), parameter.values.size());
}

EffectValues::~EffectValues()
{
    for (IDirect3DBaseTexture9* texture : m_Textures)
        if (texture)
            texture->Release();
}

void EffectValues::Store(D3DXPARAMETER_TYPE type, size_t place, float number)
{
    if (type == D3DXPT_FLOAT)
        m_Floats[place] = number;
    else if (type == D3DXPT_INT)
        m_Ints[place] = int(std::clamp(number, -2147483648.0f, 2147483520.0f));
    else
        m_Bools[place] = number != 0;
}

DWORD* EffectValues::Register(D3DXPARAMETER_TYPE type, size_t place)
{
    // The three arrays hold words of one size; the bits are what counts.
    return type == D3DXPT_FLOAT ? reinterpret_cast<DWORD*>(&m_Floats[place])
           : type == D3DXPT_INT ? reinterpret_cast<DWORD*>(&m_Ints[place])
                                : &m_Bools[place];
}

void EffectValues::SetRows(const EffectParameter& parameter, const float* numbers, UINT rows, UINT sourceColumns)
{
    const UINT columns = std::min(sourceColumns, parameter.columns);
    rows = std::min(rows, parameter.AllRows());
    size_t place = parameter.place;
    for (UINT row = 0; row < rows; row++, place += 4, numbers += sourceColumns) {
        if (parameter.type == D3DXPT_FLOAT)
            std::copy_n(numbers, columns, &m_Floats[place]);
        else
            for (UINT column = 0; column < columns; column++)
                Store(parameter.type, place + column, numbers[column]);
    }
}

void EffectValues::SetPacked(const EffectParameter& parameter, const float* numbers, size_t count)
{
    count = std::min(count, size_t(parameter.AllRows()) * parameter.columns);
    for (size_t i = 0; i < count; i++)
        Store(parameter.type, parameter.place + i / parameter.columns * 4 + i % parameter.columns, numbers[i]);
}

void EffectValues::SetMatrices(const EffectParameter& parameter, const D3DXMATRIX* matrices, UINT count)
{
    count = std::min(count, std::max(parameter.elements, 1u));
    if (parameter.type == D3DXPT_FLOAT && parameter.rows == 4 && parameter.columns == 4) {
        memcpy(&m_Floats[parameter.place], matrices, count * sizeof(D3DXMATRIX));
        return;
    }
    for (UINT element = 0; element < count; element++)
        for (UINT row = 0; row < parameter.rows; row++)
            for (UINT column = 0; column < parameter.columns; column++)
                Store(parameter.type, parameter.place + (element * parameter.rows + row) * 4 + column, matrices[element].m[row][column]);
}

void EffectValues::GetPacked(const EffectParameter& parameter, DWORD* numbers, size_t count) const
{
    count = std::min(count, size_t(parameter.AllRows()) * parameter.columns);
    for (size_t i = 0; i < count; i++)
        numbers[i] =
            *const_cast<EffectValues*>(this)->Register(parameter.type, parameter.place + i / parameter.columns * 4 + i % parameter.columns);
}

void EffectValues::CopyFrom(const EffectParameter& parameter, const std::vector<DWORD>& packed)
{
    const size_t count = std::min(packed.size(), size_t(parameter.AllRows()) * parameter.columns);
    for (size_t i = 0; i < count; i++)
        *Register(parameter.type, parameter.place + i / parameter.columns * 4 + i % parameter.columns) = packed[i];
}

void EffectValues::SetTexture(size_t parameter, IDirect3DBaseTexture9* texture)
{
    if (texture)
        texture->AddRef();
    if (m_Textures[parameter])
        m_Textures[parameter]->Release();
    m_Textures[parameter] = texture;
}
