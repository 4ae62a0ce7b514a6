#pragma once
#include "TWFileManager.h"
#include "TWSkinList.h"
#include <map>

/// The map on which the movie plays, with its props.
class CTWRTMMapData
{
public:
    static constexpr int PATCH = 40;   // cells of a terrain patch, each way

    void CreateEmpty();                  // flat land of one patch
    void Assign(TWFileManager&& file);   // as it was read
    void Clear();

    // Props stand in the engine while the map is shown.
    void CreatePropObjects();
    void ReleasePropObjects();
    /// Has the props of a terrain patch drawn in this frame.
    void SubmitBlockProps(int nColumn, int nRow) const;

    TWFileManager m_File;

private:
    void SetDefaultTextures();

    TWSkinList m_Skins;
    std::map<int, int> m_PropSkins;                        // engine slots by type id; actors may hold the same number
    std::vector<std::vector<const TWMapProp*>> m_Blocks;   // by patch, row by row
    int m_nBlocksAcross = 0;
};
