/*
 * Creates a layer either at a fixed 200 by 200 or with the type, size and attributes of its class
 * item, which go to Create unchanged.
 */
#include "TwUiLayer.h"

#include "TwUiLoader.h"
#include "TwUiSystem.h"

TwUiLayer::TwUiLayer(int hClass, int x, int y, TwUiWindow* pParent)
{
    Create(TwUiTYPE_LAYER, hClass, x, y, 200, 200, TwUiSTYLE_VISIBLE | TwUiSTYLE_MOVABLE, pParent);
}

bool TwUiLayer::CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent)
{
    const TwUiClassItem& item = *TwUiSystem::GetInstance()->pLoader->GetClass(hClass);
    return Create(item.nType, hClass, x, y, item.nWidth, item.nHeight, item.dwAttribute, pParent);
}
