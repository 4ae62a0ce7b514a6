#pragma once
#include <memory>
#include <vector>
#include "d3dx9math.h"

/// Hands out arrays of matrices that live for one frame. What did not fit makes the block larger for the next frame.
class CTwSaveMatrix
{
public:
    CTwSaveMatrix();

    /// Valid until the next Reset.
    D3DXMATRIX* Alloc(int nCount);
    void Reset();
    void Clear();

    int GetCapacity() const { return m_nCapacity; }
    /// Another number after each Reset.
    DWORD GetFrame() const { return m_nFrame; }

private:
    static constexpr int START_CAPACITY = 1000;

    std::unique_ptr<D3DXMATRIX[]> m_Block;
    int m_nCapacity = START_CAPACITY;
    int m_nUsed = 0;
    int m_nOverflow = 0;
    DWORD m_nFrame = 0;
    std::vector<std::unique_ptr<D3DXMATRIX[]>> m_ExtraBlocks;
};

/// The bone matrices of the current frame.
extern CTwSaveMatrix g_SaveMatrix;
