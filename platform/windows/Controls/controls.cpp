/*
 * Runs each listed registration once; bDone is set before the first, so repeated calls return at
 * once.
 */
#include "core.h"

void RegisterControls()
{
    static bool bDone = false;
    if (std::exchange(bDone, true))
        return;
    for (void (*pfn)() : {RegisterStatic, RegisterButton, RegisterEdit, RegisterComboBox, RegisterListBox, RegisterScrollBar,
                          RegisterSlider, RegisterSpin, RegisterTree, RegisterList, RegisterDialog})
        pfn();
}
