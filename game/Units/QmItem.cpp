/*
 * Lets an item turn on the spot until a living hero comes within reach, gives him hit points once
 * and then lives on unseen as a text rising over him. m_hPicker divides the two phases: while it
 * is empty Process searches and Render draws the model, afterwards Process only counts until the
 * item deletes itself. The skins are shared, and must be loaded before SetItemIndex picks one.
 */
#include "QmItem.h"

#include "QmGameObject.h"
#include "QmInterfaceManager.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "twdiagnostics.h"
#include "twfolder.h"
#include "twkernel.h"

#include <algorithm>
#include <vector>

namespace {

constexpr int BIG_ITEM = 1, BIG_ITEM_HP = 150, SMALL_ITEM_HP = 100;

std::vector<int> g_ItemSkins;

}

void CQmHPItem::LoadItemSkins()
{
    const CTwFolder folder("Item");
    g_ItemSkins = {Kernel().LoadSkin(-1, "P_GV_C_ET04.skin"), Kernel().LoadSkin(-1, "P_GV_C_ET05.skin")};
}

void CQmHPItem::SetItemIndex(int nItem)
{
    constexpr int nGlitter = 42;
    // Before the skins are loaded the list is empty, so any index is refused and m_nItemIndex
    // keeps its value.
    if (!TwAssert(nItem >= 0 && nItem < int(g_ItemSkins.size()), "nItemIndex < ( int )m_SkinList.size()"))
        return;
    m_nItemIndex = nItem;
    Kernel().CreateParticleObject(nGlitter, false, false, &m_Cross.GetMatrix(), 1, nullptr, true);
    CreateEngineObject(g_ItemSkins[nItem], false);
}

void CQmHPItem::Process()
{
    constexpr int nTextUpdates = 180, nTextHeight = 120, nUpdatesPerUnit = 3;
    if (!m_hPicker) {
        LookForHero();
        return;
    }
    const CQmWorld& world = *CQmWorld::GetInstance();
    if (const CQmBaseObject* pHero = ToObject(m_hPicker)) {
        // Integer division lifts the text one unit in three updates: 120 above the hero at count
        // 0, 180 at count 180.
        const D3DXVECTOR3 place = pHero->m_Cross.GetPosition() + D3DXVECTOR3(0, float(nTextHeight + m_nCount / nUpdatesPerUnit), 0);
        CQmInterfaceManager::GetInstance()->DrawText3D(m_hPicker == world.GetPlayerHandle(1), place,
                                                       m_nItemIndex == BIG_ITEM ? "Add HP 150" : "Add HP 100");
    }
    if (m_nCount++ >= nTextUpdates)
        m_bDelete = true;
}

void CQmHPItem::LookForHero()
{
    constexpr float fReach = 100;
    constexpr int nTurn = 3;
    // Player 0 comes first and gets the item when both stand in reach.
    for (int nPlayer = 0; nPlayer < 2; ++nPlayer) {
        const CSmartPtr hHero = CQmWorld::GetInstance()->GetPlayerHandle(nPlayer);
        CQmGameObject* pHero = ToUnit(hHero);
        if (!pHero || pHero->IsDead() || GetDistance(m_Cross.GetPosition(), pHero->m_Cross.GetPosition()) >= fReach)
            continue;
        m_hPicker = hHero;
        pHero->AddHP(m_nItemIndex == BIG_ITEM ? BIG_ITEM_HP : SMALL_ITEM_HP);
        s_ObjectMng.ForEach<CQmBaseObject>([&](CQmBaseObject& object) {   // the text rises below those of the last ones
            constexpr int nLineUpdates = 60;
            const auto* pItem = dynamic_cast<const CQmHPItem*>(&object);
            // 60 updates keep the texts 20 units apart: with others at 10 and -50 this one begins
            // at -110.
            if (pItem && pItem != this && pItem->m_hPicker == hHero)
                m_nCount = std::min(m_nCount, pItem->m_nCount - nLineUpdates);
        });
        return;
    }
    m_Cross.RotateYaw(nTurn);
}

void CQmHPItem::Render()
{
    if (!m_hPicker)
        CQmBaseObject::Render();
}
