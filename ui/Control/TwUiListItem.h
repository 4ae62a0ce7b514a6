#pragma once

#include "wintypes.h"

#include <string>

struct TwUiListItem
{
    int nTextID = -1;
    std::string Text;
    int nData = -1;
};

/// Index of the item of a list control at the point; -1: none.
template <class List>
int FindItemAt(const List& list, POINT point)
{
    for (int i = 0; i < list.GetItemCount(); ++i) {
        const RECT rect = list.GetItemRect(i);
        if (point.x >= rect.left && point.x <= rect.right && point.y >= rect.top && point.y <= rect.bottom)
            return i;
    }
    return -1;
}
