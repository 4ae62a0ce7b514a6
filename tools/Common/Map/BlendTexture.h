#pragma once
#include "wintypes.h"
#include <vector>

enum BLEND_CHANNEL
{
    BLEND_LAYER_1,   // red
    BLEND_LAYER_2,   // green
    BLEND_LAYER_3,   // blue
    BLEND_LAYER_4,   // alpha
    BLEND_CHANNELS
};

/// How much of the terrain's layers 1 to 4 lies over layer 0 at each texel. y counts from the texture's bottom row, as z does.
class CTwBlendMap
{
public:
    void Create(int nWidth, int nHeight);
    int GetWidth() const { return m_nWidth; }
    int GetHeight() const { return m_nHeight; }

    // Weights stay within 0 to 255. Texels outside are not changed.
    void AddWeight(int nChannel, int x, int y, int nAmount);
    void PaintExclusive(int nChannel, int x, int y, int nAmount);   // the other channels become 0
    void EraseWeight(int nChannel, int x, int y, int nAmount);
    void EraseAll(int x, int y, int nAmount);

    DWORD GetTexel(int x, int y) const { return m_Texels[GetIndex(x, y)]; }
    size_t GetIndex(int x, int y) const { return size_t(x) + size_t(m_nHeight - 1 - y) * m_nWidth; }
    std::vector<DWORD> m_Texels;   // as in the texture, from the top

private:
    bool IsInside(int x, int y) const { return x >= 0 && y >= 0 && x < m_nWidth && y < m_nHeight; }
    void Change(int nChannel, int x, int y, int nAmount);

    int m_nWidth = 0, m_nHeight = 0;
};

/// A blend map and the engine's texture that shows it.
class CTwBlendTexture
{
public:
    /// Reads the map from a picture; false: there is none, and the map stays.
    bool Load(const char* szPath);
    /// Saves the map as a texture file with its smaller levels. false: the user was told why; the old file stays.
    bool SaveToFile(const char* szPath) const;

    void CreateTexture();
    void ReleaseTexture();
    int GetSlot() const { return m_nSlot; }   // of the texture in the engine

    void Upload() const;
    void UploadRect(int x0, int y0, int x1, int y1) const;   // texels with both ends, counted as in the map
    void Clear();                                            // layer 0 alone

    CTwBlendMap& GetMap() { return m_Map; }
    const CTwBlendMap& GetMap() const { return m_Map; }

private:
    int m_nSlot = -1;
    CTwBlendMap m_Map;
};
