/*
 * Holds the map file and makes engine objects for its props, sorted by terrain patch so that a
 * patch can be drawn with what stands on it. CreatePropObjects shares a skin for each listed type
 * that the map uses, creates the objects and fills m_Blocks, from which SubmitBlockProps draws.
 * The blocks point into m_File.m_vecProp, so that list must not change while they are filled.
 */
#include "TWRTMMapData.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twobjectmessages.h"
#include "twrealmovieutil.h"
#include "winfile.h"
#include <algorithm>

void CTWRTMMapData::SetDefaultTextures()
{
    // Fills just the empty names: a missing layer 3 becomes test_title_layer03.dds, while names
    // from the file stay.
    for (int i = 0; i < 5; ++i)
        if (!m_File.m_szLayer[i][0])
            snprintf(m_File.m_szLayer[i], sizeof m_File.m_szLayer[i], "test_title_layer%02d.dds", i);
    if (!m_File.m_szLayer[5][0])
        strcpy(m_File.m_szLayer[5], "Blend.dds");
    m_File.CreateVertexMaps();
}

void CTWRTMMapData::Clear()
{
    // Must come before m_File is replaced, since the object numbers are kept in its props.
    ReleasePropObjects();
    m_File = TWFileManager();
    m_Skins = {};   // another program may change the list
}

void CTWRTMMapData::CreateEmpty()
{
    Clear();
    m_File.CreateHeightMap(PATCH, PATCH);
    m_File.SetSkySkin("sky.skin");
    std::fill_n(m_File.m_Env.Fog, 3, 0.5f);
    SetDefaultTextures();
}

void CTWRTMMapData::Assign(TWFileManager&& file)
{
    Clear();
    m_File = std::move(file);
    SetDefaultTextures();
}

void CTWRTMMapData::CreatePropObjects()
{
    ReleasePropObjects();
    constexpr const char* szSkinList = "data\\Prop\\SkinList.txt";
    if (m_Skins.m_vecLine.empty() && _access(szSkinList, 0) == 0)
        m_Skins.ReadText(szSkinList);
    const CTwFolder data("data"), folder("Prop");
    for (const TWSkinListLine& line : m_Skins.m_vecLine) {
        const auto& used = m_File.m_vecUsedType;
        // Loads no skin for types that the map does not use.
        if (!line.bGroup && std::find(used.begin(), used.end(), line.nBufferIndex) != used.end())
            m_PropSkins[line.nBufferIndex] = Kernel().ShareSkin(line.szName);
    }
    const int nColumns = m_File.m_Height.nCellsX / PATCH, nRows = m_File.m_Height.nCellsZ / PATCH;
    m_nBlocksAcross = nColumns;
    m_Blocks.resize(size_t(nColumns * nRows));
    for (TWMapProp& prop : m_File.m_vecProp) {
        constexpr float fBlock = PATCH * MAP_CELL_SIZE;
        // With 4 columns, a prop 2.5 blocks along x and 1.2 along z falls in column 2, row 1,
        // which is block 2 + 1 * 4 = 6.
        const int nColumn = int(prop.x / fBlock), nRow = int(prop.z / fBlock);
        if (nColumn < 0 || nRow < 0 || nColumn >= nColumns || nRow >= nRows)
            continue;
        const auto skin = m_PropSkins.find(prop.nTypeID);
        prop.nObject = skin == m_PropSkins.end() ? -1 : Kernel().CreateStaticObjectFromSkin(skin->second);
        // Props without an object stay out of the blocks, so SubmitBlockProps need not test for
        // them.
        if (prop.nObject == -1)
            continue;
        m_Blocks[size_t(nColumn + nRow * nColumns)].push_back(&prop);
        for (const TWSkinListLine& line : m_Skins.m_vecLine)
            if (!line.bGroup && line.nBufferIndex == prop.nTypeID)
                Kernel().SendObjectMessage(prop.nObject, OBJMSG_SET_SHADOW_TYPE, line.nShadowType);
    }
}

void CTWRTMMapData::ReleasePropObjects()
{
    m_Blocks.clear();
    // Objects go before the skins from which they were made. Each number is set back to -1, so a
    // second call deletes nothing twice.
    for (TWMapProp& prop : m_File.m_vecProp)
        if (prop.nObject != -1)
            Kernel().DeleteObject(std::exchange(prop.nObject, -1));
    for (const auto& [nType, nSkin] : m_PropSkins)
        if (nSkin != -1)
            Kernel().ReleaseSkin(nSkin);
    m_PropSkins.clear();
}

void CTWRTMMapData::SubmitBlockProps(int nColumn, int nRow) const
{
    // nColumn has to be below m_nBlocksAcross, as the test covers just the combined index. After a
    // release there are no blocks, and nothing is drawn.
    const size_t nBlock = size_t(nColumn + nRow * m_nBlocksAcross);
    if (nBlock < m_Blocks.size())
        for (const TWMapProp* pProp : m_Blocks[nBlock])
            Kernel().UpdateObject(pProp->nObject, &GetPropFrame(*pProp).GetMatrix());
}
