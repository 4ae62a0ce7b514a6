#pragma once
#include "Brush.h"
#include "TerrainPatchGrid.h"

class CTWMapToolDoc;

/// What the height, paint and layer modes do to the terrain, with their brushes and settings.
class CTwTerrainPainter
{
public:
    explicit CTwTerrainPainter(CTWMapToolDoc& doc) : m_Doc(doc), m_Brushes(MakeBrushes()) {}

    // Under the brush with its middle at the corner (x, z)
    void RaiseLowerHeight(int x, int z, bool bRaise);
    void SmoothHeight(int x, int z);
    void PaintColor(int x, int z, bool bPaint);       // false: back to white
    void PaintAttribute(int x, int z, bool bPaint);   // false: back to nothing
    void PaintCells(int x, int z, BYTE nValue);       // half-cells of the attribute grid
    /// At a point in world units. Exclusive: the other layers go.
    void PaintLayer(const D3DXVECTOR3& vPoint, bool bPaint, bool bExclusive);

    // The whole land; each can be undone
    void SmoothAll();
    void ScaleHeights(float fRate);
    void AddHeight(int nHeight);                                   // as far as heights go
    bool LoadHeightFromTga(const char* szPath, int nMultiplier);   // brightness times that; false: the user was told why

    CTwBrush& GetBrush() { return m_Brushes[static_cast<size_t>(m_nBrush)]; }
    int GetBrushIndex() const { return m_nBrush; }
    int GetBrushCount() const { return static_cast<int>(m_Brushes.size()); }
    void SelectBrush(int nBrush);   // 0 for one that there is not
    void SetBrushStrength(int nStrength, bool bAll);
    void SetBrushUse(CTwBrush::Use nUse);

    int m_nLayer = 0;   // 0 to 3: the terrain's layers 1 to 4
    int m_nHighest = 3000, m_nLowest = -500;
    bool m_bHeightFixed = false;                                    // raising leaves what is higher already
    int m_nSmoothStep = 0;                                          // 0: to the mean at once
    DWORD m_nPaintColor = 0xFFFFFF, m_nPaintAttribute = 0xFFFFFF;   // 0x00RRGGBB

private:
    template <class Function>
    void ForBrush(int x, int z, Function function);
    void RefreshBrush(int x, int z);
    void PaintCorners(std::vector<DWORD>& values, int x, int z, DWORD nValue);
    void FinishHeights();

    CTWMapToolDoc& m_Doc;
    std::vector<CTwBrush> m_Brushes;
    int m_nBrush = 0;
};
