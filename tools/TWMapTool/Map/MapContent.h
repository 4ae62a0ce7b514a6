#pragma once
#include "AttributeGrid.h"
#include "BlendTexture.h"
#include "MapLines.h"
#include "MapRects.h"
#include "NavMeshPreview.h"
#include "PropManager.h"
#include "TWFileManager.h"
#include "TerrainPatchGrid.h"
#include "TerrainRectOutline.h"
#include "twkernel.h"

/// What the map consists of while it is edited.
struct MapContent
{
    std::unique_ptr<CTwKernel> m_pKernel = std::make_unique<CTwKernel>();   // goes last
    TWFileManager m_Map;   // terrain, names of files, light; the rest of its records is filled when the map is saved
    CTwTerrainPatchGrid m_Grid;
    CTwBlendTexture m_Blend;
    CTwAttributeGrid m_Cells;
    TWPropManager m_Props{m_Map.m_Height};
    CTwMapRects<CTwMapArea> m_Areas;
    CTwMapRects<CTwMapTroop> m_Troops;
    CTwLineList m_Paths;
    CTwWaterList m_Water;
    CTwTerrainRectOutline m_SelectionBox;
    CTwNavMeshPreview m_NavMesh, m_ColMesh;
};
