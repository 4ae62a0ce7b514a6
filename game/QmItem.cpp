/*
 * Accepts the calls for items, projectiles and orbs but changes nothing.
 */
#include "QmItem.h"

void CQmHPItem::LoadItemSkins() {}
void CQmHPItem::SetItemIndex(int) {}
void CQmProjectile::Launch(int, const CSmartPtr&, const CSmartPtr&) {}
void CQmOrb::Launch(int, const D3DXVECTOR3&, int, const CSmartPtr&) {}
