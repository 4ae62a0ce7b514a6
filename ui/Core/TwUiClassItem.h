#pragma once

#include "wintypes.h"

#include <string>
#include <vector>

/// A class of windows as a layout file describes it. Each type uses the fields up to its own.
struct TwUiClassItem
{
    struct Attach
    {
        int hClass, x, y;
    };
    struct ListItem
    {
        int nTextID, nData;
    };

    int hClass = 0;
    int nType = -1;
    int nWidth = 0, nHeight = 0;
    DWORD dwAttribute = 0;   // style
    int nTextID = -1;
    int nTextPosX = 0, nTextPosY = 0;
    int nFontAttr[3] = {-1, -1, -1};
    int nImageMode = 0;
    int nUV[3] = {-1, -1, -1};
    int nBlock[3] = {-1, -1, -1};
    std::vector<Attach> AttachList;   // the children of a layer

    // Layer
    int x = 0, y = 0;

    // Button, check button
    short nGroup = -1;
    short nCheck = -1;

    // List box, list control
    std::vector<ListItem> Items;
    short nLine = 1;
    short bShowSelBox = 1;
    int nSelBoxUV[3] = {-1, -1, -1};
    int nSelBoxBlock[3] = {-1, -1, -1};
    short nLbType = 0;
    short nColumn = 1;

    // Image
    std::string FileName;
    short bLocal = 0;
    int rcUV[4] = {0, 0, 0, 0};   // left, top, right, bottom
    short bRealSize = 0;
    short bReverse = 0;
    int nRotate = 0;

    // Slider
    short nSdType = 0;
    short nSdOrientation = 0;
    int nBarWidth = 10, nBarHeight = 30;
    short nMinRange = 0, nMaxRange = 10;
    int nBarUV[3] = {-1, -1, -1};
    int nLineUV = -1;
    int nBaseUV = -1;
    int nBar1UV[3] = {-1, -1, -1};
    int nBar2UV[3] = {-1, -1, -1};
};
