#include "TerrainPainter.h"
#include "TWMapToolDoc.h"
#include "d3dx9image.h"
#include "twfileio.h"
#include <algorithm>
#include <cmath>

constexpr int LOWEST_HEIGHT = -32768, HIGHEST_HEIGHT = 32767;

static short ToHeight(int n) { return static_cast<short>(std::clamp(n, LOWEST_HEIGHT, HIGHEST_HEIGHT)); }

/// Calls the function with each corner of the map that the brush touches, and its weight there.
template <class Function>
void CTwTerrainPainter::ForBrush(int x, int z, Function function)
{
    const TWHeightMap& map = m_Doc.m_Map.m_Height;
    const CTwBrush& brush = GetBrush();
    const int nHalf = brush.GetHalf();
    for (int dz = std::max(-nHalf, -z); dz <= std::min(nHalf, map.nCellsZ - z); ++dz)
        for (int dx = std::max(-nHalf, -x); dx <= std::min(nHalf, map.nCellsX - x); ++dx)
            if (const int nWeight = brush.GetWeight(dx, dz))
                function(x + dx, z + dz, nWeight);
}

void CTwTerrainPainter::RaiseLowerHeight(int x, int z, bool bRaise)
{
    TWHeightMap& map = m_Doc.m_Map.m_Height;
    ForBrush(x, z, [&](int nColumn, int nRow, int nWeight) {
        short& nHeight = map.vecHeight[static_cast<size_t>(nRow) * (map.nCellsX + 1) + nColumn];
        int nNew = nHeight;
        if (!bRaise)
            nNew -= nWeight;
        else if (!m_bHeightFixed || nNew < m_nHighest)
            nNew += nWeight;
        if (!m_bHeightFixed)
            nNew = std::min(nNew, m_nHighest);
        nHeight = ToHeight(std::max(nNew, m_nLowest));
    });
    RefreshBrush(x, z);
}

/// The mean of a corner and those around it.
static int GetMean(const TWHeightMap& map, int x, int z)
{
    int nSum = 0, nCount = 0;
    for (int nRow = std::max(z - 1, 0); nRow <= std::min(z + 1, map.nCellsZ); ++nRow)
        for (int nColumn = std::max(x - 1, 0); nColumn <= std::min(x + 1, map.nCellsX); ++nColumn, ++nCount)
            nSum += map.vecHeight[static_cast<size_t>(nRow) * (map.nCellsX + 1) + nColumn];
    return nSum / nCount;
}

void CTwTerrainPainter::SmoothHeight(int x, int z)
{
    TWHeightMap& map = m_Doc.m_Map.m_Height;
    ForBrush(x, z, [&](int nColumn, int nRow, int) {
        short& nHeight = map.vecHeight[static_cast<size_t>(nRow) * (map.nCellsX + 1) + nColumn];
        const int nMean = GetMean(map, nColumn, nRow);
        nHeight = ToHeight(m_nSmoothStep == 0 ? nMean : nHeight < nMean ? nHeight + m_nSmoothStep : nHeight - m_nSmoothStep);
    });
    RefreshBrush(x, z);
}

void CTwTerrainPainter::RefreshBrush(int x, int z)
{
    const int nHalf = GetBrush().GetHalf() + 1;   // the slopes next to it change too
    m_Doc.m_Grid.RefreshHeights(x - nHalf, z - nHalf, x + nHalf, z + nHalf);
    m_Doc.m_Props.Reseat(x - nHalf, z - nHalf, x + nHalf, z + nHalf);
}

void CTwTerrainPainter::PaintCorners(std::vector<DWORD>& values, int x, int z, DWORD nValue)
{
    ForBrush(x, z, [&](int nColumn, int nRow, int) {
        values[static_cast<size_t>(nRow) * (m_Doc.m_Map.m_Height.nCellsX + 1) + nColumn] = nValue;
    });
    const int nHalf = GetBrush().GetHalf() + 1;
    m_Doc.m_Grid.RefreshWorldPatches(x - nHalf, z - nHalf, x + nHalf, z + nHalf);
}

void CTwTerrainPainter::PaintColor(int x, int z, bool bPaint)
{
    PaintCorners(m_Doc.m_Map.m_vecColor, x, z, bPaint ? 0xFF000000 | m_nPaintColor : 0xFFFFFFFF);
}

void CTwTerrainPainter::PaintAttribute(int x, int z, bool bPaint)
{
    PaintCorners(m_Doc.m_Map.m_vecAttr, x, z, bPaint ? m_nPaintAttribute : 0);
}

void CTwTerrainPainter::PaintCells(int x, int z, BYTE nValue)
{
    m_Doc.m_Cells.StampMask(x, z, GetBrush(), nValue);
    m_Doc.m_Scene.RefreshCells();
}

void CTwTerrainPainter::PaintLayer(const D3DXVECTOR3& vPoint, bool bPaint, bool bExclusive)
{
    CTwBlendMap& map = m_Doc.m_Blend.GetMap();
    const TWHeightMap& land = m_Doc.m_Map.m_Height;
    const int x = static_cast<int>(vPoint.x / (static_cast<float>(land.nCellsX) * mapCellSize) * static_cast<float>(map.GetWidth()));
    const int y = static_cast<int>(vPoint.z / (static_cast<float>(land.nCellsZ) * mapCellSize) * static_cast<float>(map.GetHeight()));
    const CTwBrush& brush = GetBrush();
    const int nHalf = brush.GetHalf();
    for (int dy = -nHalf; dy <= nHalf; ++dy)
        for (int dx = -nHalf; dx <= nHalf; ++dx) {
            const int nWeight = brush.GetWeight(dx, dy);
            if (bPaint)
                bExclusive ? map.PaintExclusive(m_nLayer, x + dx, y + dy, nWeight) : map.AddWeight(m_nLayer, x + dx, y + dy, nWeight);
            else
                bExclusive ? map.EraseAll(x + dx, y + dy, nWeight) : map.EraseWeight(m_nLayer, x + dx, y + dy, nWeight);
        }
    m_Doc.m_Blend.UploadRect(x - nHalf, y - nHalf, x + nHalf, y + nHalf);
}

// The whole land

void CTwTerrainPainter::SmoothAll()
{
    TWHeightMap& map = m_Doc.m_Map.m_Height;
    const auto height = [&](int x, int z) {
        return map.vecHeight[static_cast<size_t>(std::clamp(z, 0, map.nCellsZ)) * (map.nCellsX + 1) + std::clamp(x, 0, map.nCellsX)];
    };
    size_t i = 0;
    for (int z = 0; z <= map.nCellsZ; ++z)
        for (int x = 0; x <= map.nCellsX; ++x) {
            int nSum = -height(x, z);
            for (int dz = -1; dz <= 1; ++dz)
                for (int dx = -1; dx <= 1; ++dx)
                    nSum += height(x + dx, z + dz);
            map.vecHeight[i++] = static_cast<short>(nSum >> 3);   // eight neighbours
        }
    FinishHeights();
}

void CTwTerrainPainter::ScaleHeights(float fRate)
{
    for (short& nHeight : m_Doc.m_Map.m_Height.vecHeight)
        nHeight = static_cast<short>(std::clamp(fRate * nHeight, static_cast<float>(LOWEST_HEIGHT), static_cast<float>(HIGHEST_HEIGHT)));
    FinishHeights();
}

void CTwTerrainPainter::AddHeight(int nHeight)
{
    for (short& nOld : m_Doc.m_Map.m_Height.vecHeight)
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
    UINT nPitch = 0, nSlice = 0;
    const BYTE* pBits = image.Bits(0, 0, nPitch, nSlice);
    TWHeightMap& map = m_Doc.m_Map.m_Height;
    const UINT nColumns = static_cast<UINT>(map.nCellsX) + 1, nRows = static_cast<UINT>(map.nCellsZ) + 1;
    size_t i = 0;
    for (UINT nRow = 0; nRow < nRows; ++nRow)
        for (UINT nColumn = 0; nColumn < nColumns; ++nColumn) {
            const UINT x = image.width * nColumn / nColumns, y = image.height - 1 - image.height * nRow / nRows;   // z runs upwards
            const BYTE* pTexel = pBits + static_cast<size_t>(y) * nPitch + static_cast<size_t>(x) * sizeof(DWORD);
            map.vecHeight[i++] = ToHeight(nMultiplier * ((pTexel[0] + pTexel[1] + pTexel[2]) / 3));
        }
    FinishHeights();
    return true;
}

void CTwTerrainPainter::FinishHeights()
{
    m_Doc.m_Grid.RefreshAll();
    m_Doc.m_Props.ReseatAll();
    m_Doc.CheckPoint(PART_HEIGHT);
    m_Doc.InvalidateEditView();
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

void CTwTerrainPainter::SetBrushUse(CTwBrush::Use nUse)
{
    for (CTwBrush& brush : m_Brushes)
        brush.SetUse(nUse);
}
