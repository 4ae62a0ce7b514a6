#include "effectvalues.h"

#include <algorithm>
#include <cstring>
#include <utility>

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

D3DRegisterChange EffectValues::TakeChange()
{
    static uint64_t s_nLastState = 0;
    if (m_Change.nFirst < m_Change.nEnd)
        m_Change.nNow = ++s_nLastState;
    return std::exchange(m_Change, {m_Change.nNow, m_Change.nNow});
}

void EffectValues::MarkWritten(const EffectParameter& parameter, UINT rows)
{
    if (parameter.type != D3DXPT_FLOAT)
        return;
    const UINT first = parameter.place / 4;
    const bool isFirst = m_Change.nFirst == m_Change.nEnd;
    m_Change.nFirst = isFirst ? first : std::min(m_Change.nFirst, first);
    m_Change.nEnd = std::max(m_Change.nEnd, first + rows);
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
    MarkWritten(parameter, rows);
    size_t place = parameter.place;
    if (parameter.type == D3DXPT_FLOAT && columns == 4 && sourceColumns == 4) {   // as they lie in the registers
        memcpy(&m_Floats[place], numbers, rows * 4 * sizeof(float));
        return;
    }
    for (UINT row = 0; row < rows; row++, place += 4, numbers += sourceColumns) {
        for (UINT column = 0; column < columns; column++)
            Store(parameter.type, place + column, numbers[column]);
    }
}

void EffectValues::SetPacked(const EffectParameter& parameter, const float* numbers, size_t count)
{
    count = std::min(count, size_t(parameter.AllRows()) * parameter.columns);
    for (size_t i = 0; i < count; i++)
        Store(parameter.type, parameter.place + i / parameter.columns * 4 + i % parameter.columns, numbers[i]);
    MarkWritten(parameter, parameter.AllRows());
}

void EffectValues::SetMatrices(const EffectParameter& parameter, const D3DXMATRIX* matrices, UINT count)
{
    count = std::min(count, std::max(parameter.elements, 1u));
    MarkWritten(parameter, count * parameter.rows);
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
    MarkWritten(parameter, parameter.AllRows());
}

void EffectValues::SetTexture(size_t parameter, IDirect3DBaseTexture9* texture)
{
    if (m_Textures[parameter] == texture)
        return;
    if (texture)
        texture->AddRef();
    if (m_Textures[parameter])
        m_Textures[parameter]->Release();
    m_Textures[parameter] = texture;
}
