#include "TerrainPainter.h"
#include "AttributeGrid.h"
#include "BlendTexture.h"
#include "PropManager.h"
#include "TWFileManager.h"
#include "d3dx9image.h"
#include "twfileio.h"
#include <algorithm>
#include <climits>

constexpr int LOWEST_HEIGHT = -32768, HIGHEST_HEIGHT = 32767;

static short ToHeight(int n) { return short(std::clamp(n, LOWEST_HEIGHT, HIGHEST_HEIGHT)); }

RECT CTwTerrainPainter::GetReach(const BrushWay& way)
{
    const int nHalf = GetBrush().GetHalf();
    RECT reach = {INT_MAX, INT_MAX, INT_MIN, INT_MIN};
    for (const POINT place : way) {
        reach.left = std::min<LONG>(reach.left, place.x - nHalf);
        reach.top = std::min<LONG>(reach.top, place.y - nHalf);
        reach.right = std::max<LONG>(reach.right, place.x + nHalf);
        reach.bottom = std::max<LONG>(reach.bottom, place.y + nHalf);
    }
    return reach;
}

/// Calls the function with each corner of the map that the brush touches on its way, its value, and the brush's weight there.
template <class T, class Function>
void CTwTerrainPainter::ForCorners(std::vector<T>& values, CTwGridStep<T>& step, const BrushWay& way, Function function)
{
    const TWHeightMap& land = m_Map.m_Height;
    const CTwBrush& brush = GetBrush();
    const int nHalf = brush.GetHalf();
    for (const POINT place : way)
        for (int z = std::max<int>(place.y - nHalf, 0); z <= std::min<int>(place.y + nHalf, land.nCellsZ); ++z) {
            const int x0 = std::max<int>(place.x - nHalf, 0), x1 = std::min<int>(place.x + nHalf, land.nCellsX);
            const size_t nRow = size_t(z) * (land.nCellsX + 1);
            step.Keep(values, nRow + x0, nRow + x1);
            for (int x = x0; x <= x1; ++x)
                if (const int nWeight = brush.GetWeight(x - place.x, z - place.y))
                    function(x, z, values[nRow + x], nWeight);
        }
}

template <class Function>
void CTwTerrainPainter::ChangeHeights(const BrushWay& way, Function function)
{
    ForCorners(m_Map.m_Height.vecHeight, m_History.GetOpen(UNDO_HEIGHT).Heights, way, function);
    const RECT reach = GetReach(way);   // the slopes next to it change too
    m_Grid.RefreshHeights(reach.left - 1, reach.top - 1, reach.right + 1, reach.bottom + 1);
    m_Props.Reseat(reach.left - 1, reach.top - 1, reach.right + 1, reach.bottom + 1);
}

void CTwTerrainPainter::RaiseLowerHeight(const BrushWay& way, bool bRaise)
{
    ChangeHeights(way, [=, this](int, int, short& nHeight, int nWeight) {
        if (!bRaise)
            nHeight = std::min(nHeight, ToHeight(std::max(nHeight - nWeight, m_nLowest)));
        else
            nHeight = std::max(nHeight, ToHeight(m_bHeightFixed ? std::min(nHeight + nWeight, m_nHighest) : nHeight + nWeight));
    });
}

/// The mean of a corner and those around it.
static int GetMean(const TWHeightMap& map, int x, int z)
{
    int nSum = 0, nCount = 0;
    for (int nRow = std::max(z - 1, 0); nRow <= std::min(z + 1, map.nCellsZ); ++nRow)
        for (int nColumn = std::max(x - 1, 0); nColumn <= std::min(x + 1, map.nCellsX); ++nColumn, ++nCount)
            nSum += map.vecHeight[size_t(nRow) * (map.nCellsX + 1) + nColumn];
    return nSum / nCount;
}

void CTwTerrainPainter::SmoothHeight(const BrushWay& way)
{
    ChangeHeights(way, [this](int x, int z, short& nHeight, int) {
        const int nMean = GetMean(m_Map.m_Height, x, z);
        nHeight = ToHeight(m_nSmoothStep == 0 ? nMean : nHeight < nMean ? nHeight + m_nSmoothStep : nHeight - m_nSmoothStep);
    });
}

void CTwTerrainPainter::PaintCorners(UNDO_PART part, std::vector<DWORD>& values, const BrushWay& way, DWORD nValue)
{
    ForCorners(values, m_History.GetOpen(part).Texels, way, [=](int, int, DWORD& nCorner, int) { nCorner = nValue; });
    const RECT reach = GetReach(way);
    m_Grid.RefreshWorldPatches(reach.left - 1, reach.top - 1, reach.right + 1, reach.bottom + 1);
}

void CTwTerrainPainter::PaintColor(const BrushWay& way, bool bPaint)
{
    PaintCorners(UNDO_COLOR, m_Map.m_vecColor, way, bPaint ? 0xFF000000 | m_nPaintColor : 0xFFFFFFFF);
}

void CTwTerrainPainter::PaintAttribute(const BrushWay& way, bool bPaint)
{
    PaintCorners(UNDO_VERTEX_ATTRIBUTE, m_Map.m_vecAttr, way, bPaint ? m_nPaintAttribute : 0);
}

void CTwTerrainPainter::PaintCells(const BrushWay& way, BYTE nValue)
{
    for (const POINT place : way)
        m_Cells.StampMask(place.x, place.y, GetBrush(), nValue, m_History.GetOpen(UNDO_CELL).Cells);
    const RECT reach = GetReach(way);
    m_Cells.UploadRect(reach.left, reach.top, reach.right, reach.bottom);
}

void CTwTerrainPainter::FillCells(POINT place, BYTE nValue)
{
    m_Cells.FillRegion(place.x, place.y, nValue, m_History.GetOpen(UNDO_CELL).Cells);
    m_Cells.Upload();
}

POINT CTwTerrainPainter::GetTexel(const D3DXVECTOR3& point) const
{
    const CTwBlendMap& map = m_Blend.GetMap();
    const auto texel = [](float f, int nCells, int nTexels) { return LONG(f / (float(nCells) * MAP_CELL_SIZE) * float(nTexels)); };
    return {texel(point.x, m_Map.m_Height.nCellsX, map.GetWidth()), texel(point.z, m_Map.m_Height.nCellsZ, map.GetHeight())};
}

void CTwTerrainPainter::PaintLayer(const BrushWay& way, bool bPaint, bool bExclusive)
{
    CTwBlendMap& map = m_Blend.GetMap();
    const RECT reach = GetReach(way);
    const int x0 = std::max<int>(reach.left, 0), x1 = std::min<int>(reach.right, map.GetWidth() - 1);
    for (int y = std::max<int>(reach.top, 0); x0 <= x1 && y <= std::min<int>(reach.bottom, map.GetHeight() - 1); ++y)
        m_History.GetOpen(UNDO_BLEND).Texels.Keep(map.m_Texels, map.GetIndex(x0, y), map.GetIndex(x1, y));
    const CTwBrush& brush = GetBrush();
    const int nHalf = brush.GetHalf();
    for (const POINT place : way)
        for (int dy = -nHalf; dy <= nHalf; ++dy)
            for (int dx = -nHalf; dx <= nHalf; ++dx) {
                const int nWeight = brush.GetWeight(dx, dy), x = place.x + dx, y = place.y + dy;
                if (bPaint)
                    bExclusive ? map.PaintExclusive(m_nLayer, x, y, nWeight) : map.AddWeight(m_nLayer, x, y, nWeight);
                else
                    bExclusive ? map.EraseAll(x, y, nWeight) : map.EraseWeight(m_nLayer, x, y, nWeight);
            }
    m_Blend.UploadRect(reach.left, reach.top, reach.right, reach.bottom);
}

void CTwTerrainPainter::ClearLayers()
{
    m_History.GetOpen(UNDO_BLEND).Texels.KeepAll(m_Blend.GetMap().m_Texels);
    m_Blend.Clear();
}

// The whole land

void CTwTerrainPainter::SmoothAll()
{
    KeepHeights();
    TWHeightMap& map = m_Map.m_Height;
    const auto height = [&](int x, int z) {
        return map.vecHeight[size_t(std::clamp(z, 0, map.nCellsZ)) * (map.nCellsX + 1) + std::clamp(x, 0, map.nCellsX)];
    };
    size_t i = 0;
    for (int z = 0; z <= map.nCellsZ; ++z)
        for (int x = 0; x <= map.nCellsX; ++x) {
            int nSum = -height(x, z);
            for (int dz = -1; dz <= 1; ++dz)
                for (int dx = -1; dx <= 1; ++dx)
                    nSum += height(x + dx, z + dz);
            map.vecHeight[i++] = short(nSum >> 3);   // eight neighbours
        }
    FinishHeights();
}

void CTwTerrainPainter::ScaleHeights(float fRate)
{
    KeepHeights();
    for (short& nHeight : m_Map.m_Height.vecHeight)
        nHeight = short(std::clamp(fRate * nHeight, float(LOWEST_HEIGHT), float(HIGHEST_HEIGHT)));
    FinishHeights();
}

void CTwTerrainPainter::AddHeight(int nHeight)
{
    KeepHeights();
    for (short& nOld : m_Map.m_Height.vecHeight)
        nOld = ToHeight(nOld + std::clamp(nHeight, LOWEST_HEIGHT * 2, HIGHEST_HEIGHT * 2));
    FinishHeights();
}

bool CTwTerrainPainter::LoadHeightFromTga(const char* szPath, int nMultiplier)
{
    D3DXImage image;
    D3DXIMAGE_INFO info{};
    const CTwFileData file(szPath);
    if (!file || FAILED(D3DXReadImage(file.GetData(), file.GetSize(), image, &info)) || info.ImageFileFormat != D3DXIFF_TGA ||
        FAILED(D3DXConvertImage(image, D3DFMT_A8R8G8B8, 1, 0))) {
        AfxMessageBox((CString(szPath) + "\nWrong or incorrect TGA file.").c_str(), MB_ICONWARNING);
        return false;
    }
    KeepHeights();
    UINT nPitch = 0, nSlice = 0;
    const BYTE* pBits = image.Bits(0, 0, nPitch, nSlice);
    TWHeightMap& map = m_Map.m_Height;
    const UINT nColumns = UINT(map.nCellsX) + 1, nRows = UINT(map.nCellsZ) + 1;
    size_t i = 0;
    for (UINT nRow = 0; nRow < nRows; ++nRow)
        for (UINT nColumn = 0; nColumn < nColumns; ++nColumn) {
            const UINT x = image.width * nColumn / nColumns, y = image.height - 1 - image.height * nRow / nRows;   // z runs upwards
            const BYTE* pTexel = pBits + size_t(y) * nPitch + size_t(x) * sizeof(DWORD);
            map.vecHeight[i++] = ToHeight(nMultiplier * ((pTexel[0] + pTexel[1] + pTexel[2]) / 3));
        }
    FinishHeights();
    return true;
}

void CTwTerrainPainter::KeepHeights() { m_History.GetOpen(UNDO_HEIGHT).Heights.KeepAll(m_Map.m_Height.vecHeight); }

void CTwTerrainPainter::FinishHeights()
{
    m_Grid.RefreshAll();
    m_Props.ReseatAll();
}

// Brushes

void CTwTerrainPainter::SelectBrush(int nBrush) { m_nBrush = nBrush >= 0 && nBrush < GetBrushCount() ? nBrush : 0; }

void CTwTerrainPainter::SetBrushStrength(int nStrength, bool bAll)
{
    nStrength = std::clamp(nStrength, CTwBrush::WEAKEST, CTwBrush::STRONGEST);
    if (!bAll)
        return GetBrush().SetStrength(nStrength);
    for (CTwBrush& brush : m_Brushes)
        brush.SetStrength(nStrength);
}

void CTwTerrainPainter::SetBrushUse(CTwBrush::Use use)
{
    for (CTwBrush& brush : m_Brushes)
        brush.SetUse(use);
}
