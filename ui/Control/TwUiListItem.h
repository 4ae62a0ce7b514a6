#pragma once

#include <string>

struct TwUiListItem
{
    int nTextID = -1;
    std::string Text;
    int nData = -1;
};
