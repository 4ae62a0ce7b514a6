#pragma once
#include "Brush.h"
#include "EditHistory.h"
#include "TerrainPatchGrid.h"

class CTwAttributeGrid;
class CTwBlendTexture;
class TWFileManager;
class TWPropManager;

/// What the height, paint and layer modes do to the terrain, with their brushes and settings. It keeps what Undo needs; the
/// caller ends the step.
class CTwTerrainPainter
{
public:
    CTwTerrainPainter(TWFileManager& map, CTwTerrainPatchGrid& grid, CTwBlendTexture& blend, CTwAttributeGrid& cells, TWPropManager& props,
                      CTwEditHistory& history)
        : m_Map(map), m_Grid(grid), m_Blend(blend), m_Cells(cells), m_Props(props), m_History(history), m_Brushes(MakeBrushes())
    {}

    // At the corners of the map along the way
    void RaiseLowerHeight(const BrushWay& way, bool bRaise);
    void SmoothHeight(const BrushWay& way);
    void PaintColor(const BrushWay& way, bool bPaint);       // false: back to white
    void PaintAttribute(const BrushWay& way, bool bPaint);   // false: back to nothing
    // At half-cells of the attribute grid
    void PaintCells(const BrushWay& way, BYTE nValue);
    void FillCells(POINT place, BYTE nValue);
    /// At texels of the blend map. Exclusive: the other layers go.
    void PaintLayer(const BrushWay& way, bool bPaint, bool bExclusive);
    POINT GetTexel(const D3DXVECTOR3& point) const;
    void ClearLayers();   // layer 0 alone

    // The whole land
    void SmoothAll();
    void ScaleHeights(float fRate);
    void AddHeight(int nHeight);                                   // as far as heights go
    bool LoadHeightFromTga(const char* szPath, int nMultiplier);   // brightness times that; false: the user was told why

    CTwBrush& GetBrush() { return m_Brushes[size_t(m_nBrush)]; }
    int GetBrushIndex() const { return m_nBrush; }
    int GetBrushCount() const { return int(m_Brushes.size()); }
    void SelectBrush(int nBrush);   // 0 for one that there is not
    void SetBrushStrength(int nStrength, bool bAll);
    void SetBrushUse(CTwBrush::Use use);

    int m_nLayer = 0;   // 0 to 3: the terrain's layers 1 to 4
    int m_nHighest = 3000, m_nLowest = -500;
    bool m_bHeightFixed = false;                                    // raising leaves what is higher already
    int m_nSmoothStep = 0;                                          // 0: to the mean at once
    DWORD m_nPaintColor = 0xFFFFFF, m_nPaintAttribute = 0xFFFFFF;   // 0x00RRGGBB

private:
    RECT GetReach(const BrushWay& way);   // of the brush, with both ends
    template <class T, class Function>
    void ForCorners(std::vector<T>& values, CTwGridStep<T>& step, const BrushWay& way, Function function);
    template <class Function>
    void ChangeHeights(const BrushWay& way, Function function);
    void PaintCorners(UNDO_PART part, std::vector<DWORD>& values, const BrushWay& way, DWORD nValue);
    void KeepHeights();   // before all of them change
    void FinishHeights();

    TWFileManager& m_Map;
    CTwTerrainPatchGrid& m_Grid;
    CTwBlendTexture& m_Blend;
    CTwAttributeGrid& m_Cells;
    TWPropManager& m_Props;
    CTwEditHistory& m_History;
    std::vector<CTwBrush> m_Brushes;
    int m_nBrush = 0;
};
