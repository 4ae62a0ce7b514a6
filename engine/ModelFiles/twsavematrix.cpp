/*
 * Hands out matrices by moving a mark through one block. A request that does not fit gets a block
 * of its own, so pointers given out earlier stay valid, and Reset then enlarges the main block by
 * the total that overflowed.
 */
#include "twsavematrix.h"

#include <algorithm>

#include "twdiagnostics.h"

CTwSaveMatrix g_SaveMatrix;

CTwSaveMatrix::CTwSaveMatrix() : m_Block(std::make_unique_for_overwrite<D3DXMATRIX[]>(START_CAPACITY)) {}

D3DXMATRIX* CTwSaveMatrix::Alloc(int nCount)
{
    if (m_nCapacity - m_nUsed < nCount) {
        m_nOverflow += nCount;
        return m_ExtraBlocks.emplace_back(std::make_unique_for_overwrite<D3DXMATRIX[]>(nCount)).get();
    }
    D3DXMATRIX* pMatrices = &m_Block[m_nUsed];
    m_nUsed += nCount;
    return pMatrices;
}

void CTwSaveMatrix::Reset()
{
    if (m_nOverflow) {
        auto larger = std::make_unique_for_overwrite<D3DXMATRIX[]>(m_nCapacity + m_nOverflow);
        std::copy_n(m_Block.get(), m_nUsed, larger.get());
        m_Block = std::move(larger);
        m_nCapacity += m_nOverflow;
        m_ExtraBlocks.clear();
        m_nOverflow = 0;
        TwTrace("Render Index(%d), size = %d : Save Matrix Buffer Reallocation!\n", 0, m_nCapacity);
    }
    m_nUsed = 0;
    ++m_nFrame;
}

void CTwSaveMatrix::Clear()
{
    // The count carries on across the new object, so Clear too gives a frame number different from
    // the last.
    const DWORD nFrame = m_nFrame;
    *this = CTwSaveMatrix();
    m_nFrame = nFrame + 1;
}
