#pragma once

#include <vector>

/// A line of the skin list: a group, or a prop skin with its properties in the game.
struct TWSkinListLine
{
    bool bGroup = false;
    int nDepth = 0;   // 0: top level
    char szName[64] = {};
    int nBufferIndex = -1;   // the type id of the prop
    int nClipType = 0;
    bool bAroundStamp = false;
    float fSearchDistance = 0;
    int nBroken = 0, nClimb = 0, nRecvShadow = 0, nDynamic = 0;
    int nPropType = -1;   // PROP_TYPE
    int nLinkID = -1, nAlphaBlock = 0, nFxIndex = -1, nShadowType = 0, nExport = 0;
    char szFxName[2][32] = {};
    bool operator==(const TWSkinListLine&) const = default;
};

/// The prop types: as text with their groups for people and tools, as a table of skins alone for the game. A damaged or missing
/// file is reported and leaves the lines as they are; a failed save leaves the old file.
class TWSkinList
{
public:
    bool ReadText(const char* szPath);
    bool WriteText(const char* szPath) const;
    bool ReadBinary(const char* szPath);
    bool WriteBinary(const char* szPath) const;

    std::vector<TWSkinListLine> m_vecLine;   // in tree order: a group, then what it holds
};
