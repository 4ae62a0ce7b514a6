/*
 * Keeps the parameter values of one effect in arrays shaped like shader registers, four numbers to
 * a register, with floats, ints and bools apart and textures by parameter. The setters cut their
 * input to the size of the parameter, convert it to its type and leave unused columns alone. Float
 * writes also widen one range of registers, which TakeChange hands out and starts anew. GetPacked
 * and CopyFrom carry values between effects as plain bits without gaps.
 */
#include "effectvalues.h"

#include <algorithm>
#include <cstring>
#include <utility>

EffectValues::EffectValues(const EffectProgram& program)
    : m_Floats(program.floats * 4), m_Ints(program.ints * 4), m_Bools(program.bools * 4), m_Textures(program.parameters.size())
{
    // Registers without an initial value stay zero.
    for (const EffectParameter& parameter : program.parameters)
        if (!parameter.IsTexture())
            SetPacked(parameter, parameter.values.data(), parameter.values.size());
}

EffectValues::~EffectValues()
{
    for (IDirect3DBaseTexture9* pTexture : m_Textures)
        if (pTexture)
            pTexture->Release();
}

// A range that is not empty gets a number of its own; the counter is shared by all effects, so no
// two changes have the same one. The next range starts from that number and is empty.
D3DRegisterChange EffectValues::TakeChange()
{
    static uint64_t s_nLastState = 0;
    if (m_Change.nFirst < m_Change.nEnd)
        m_Change.nNow = ++s_nLastState;
    return std::exchange(m_Change, {m_Change.nNow, m_Change.nNow});
}

void EffectValues::MarkWritten(const EffectParameter& parameter, UINT nRows)
{
    if (parameter.type != D3DXPT_FLOAT)
        return;
    const UINT nFirst = parameter.place / 4;
    // An empty range has no first register, so its nFirst must not take part in the minimum.
    // Writing registers 4 to 7 and then 10 gives the range 4 to 11, end excluded, which takes in
    // the unwritten 8 and 9.
    const bool bIsFirst = m_Change.nFirst == m_Change.nEnd;
    m_Change.nFirst = bIsFirst ? nFirst : std::min(m_Change.nFirst, nFirst);
    m_Change.nEnd = std::max(m_Change.nEnd, nFirst + nRows);
}

void EffectValues::Store(D3DXPARAMETER_TYPE type, size_t nPlace, float fNumber)
{
    if (type == D3DXPT_FLOAT)
        m_Floats[nPlace] = fNumber;
    else if (type == D3DXPT_INT)
        m_Ints[nPlace] = int(std::clamp(fNumber, -2147483648.0f, 2147483520.0f));
    else
        m_Bools[nPlace] = fNumber != 0;
}

DWORD* EffectValues::Register(D3DXPARAMETER_TYPE type, size_t nPlace)
{
    // The three arrays hold words of one size; the bits are what counts.
    return type == D3DXPT_FLOAT ? reinterpret_cast<DWORD*>(&m_Floats[nPlace])
           : type == D3DXPT_INT ? reinterpret_cast<DWORD*>(&m_Ints[nPlace])
                                : &m_Bools[nPlace];
}

void EffectValues::SetRows(const EffectParameter& parameter, const float* pNumbers, UINT nRows, UINT nSourceColumns)
{
    const UINT nColumns = std::min(nSourceColumns, parameter.columns);
    nRows = std::min(nRows, parameter.AllRows());
    MarkWritten(parameter, nRows);
    size_t nPlace = parameter.place;
    if (parameter.type == D3DXPT_FLOAT && nColumns == 4 && nSourceColumns == 4) {   // as they lie in the registers
        memcpy(&m_Floats[nPlace], pNumbers, nRows * 4 * sizeof(float));
        return;
    }
    // The source moves on by its own width and the target by a whole register, so four source
    // columns for a parameter of three skip the fourth.
    for (UINT nRow = 0; nRow < nRows; ++nRow, nPlace += 4, pNumbers += nSourceColumns) {
        for (UINT nColumn = 0; nColumn < nColumns; ++nColumn)
            Store(parameter.type, nPlace + nColumn, pNumbers[nColumn]);
    }
}

void EffectValues::SetPacked(const EffectParameter& parameter, const float* pNumbers, size_t nCount)
{
    nCount = std::min(nCount, size_t(parameter.AllRows()) * parameter.columns);
    // Number i goes to row i / columns and column i % columns. With three columns, number 5 lands
    // 1 * 4 + 2 = 6 places after the start.
    for (size_t i = 0; i < nCount; ++i)
        Store(parameter.type, parameter.place + i / parameter.columns * 4 + i % parameter.columns, pNumbers[i]);
    MarkWritten(parameter, parameter.AllRows());
}

// Matrices beyond the elements of the parameter are ignored, and so are rows and columns it does
// not have. Full 4x4 float matrices lie in the registers just as in memory and are copied whole.
void EffectValues::SetMatrices(const EffectParameter& parameter, const D3DXMATRIX* pMatrices, UINT nCount)
{
    nCount = std::min(nCount, std::max(parameter.elements, 1u));
    MarkWritten(parameter, nCount * parameter.rows);
    if (parameter.type == D3DXPT_FLOAT && parameter.rows == 4 && parameter.columns == 4) {
        memcpy(&m_Floats[parameter.place], pMatrices, nCount * sizeof(D3DXMATRIX));
        return;
    }
    for (UINT nElement = 0; nElement < nCount; ++nElement)
        for (UINT nRow = 0; nRow < parameter.rows; ++nRow)
            for (UINT nColumn = 0; nColumn < parameter.columns; ++nColumn)
                Store(parameter.type, parameter.place + (nElement * parameter.rows + nRow) * 4 + nColumn,
                      pMatrices[nElement].m[nRow][nColumn]);
}

void EffectValues::GetPacked(const EffectParameter& parameter, DWORD* pNumbers, size_t nCount) const
{
    nCount = std::min(nCount, size_t(parameter.AllRows()) * parameter.columns);
    for (size_t i = 0; i < nCount; ++i)
        pNumbers[i] =
            *const_cast<EffectValues*>(this)->Register(parameter.type, parameter.place + i / parameter.columns * 4 + i % parameter.columns);
}

// Copies bits without conversion, so the numbers must come from a parameter of the same type.
// Missing ones keep their old value.
void EffectValues::CopyFrom(const EffectParameter& parameter, const std::vector<DWORD>& packed)
{
    const size_t nCount = std::min(packed.size(), size_t(parameter.AllRows()) * parameter.columns);
    for (size_t i = 0; i < nCount; ++i)
        *Register(parameter.type, parameter.place + i / parameter.columns * 4 + i % parameter.columns) = packed[i];
    MarkWritten(parameter, parameter.AllRows());
}

void EffectValues::SetTexture(size_t nParameter, IDirect3DBaseTexture9* pTexture)
{
    if (m_Textures[nParameter] == pTexture)
        return;
    // The new texture gets its reference before the old one loses its own.
    if (pTexture)
        pTexture->AddRef();
    if (m_Textures[nParameter])
        m_Textures[nParameter]->Release();
    m_Textures[nParameter] = pTexture;
}
