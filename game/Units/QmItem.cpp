#include "QmItem.h"

#include "QmGameObject.h"
#include "QmInterfaceManager.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "twdiagnostics.h"
#include "twfolder.h"
#include "twkernel.h"

#include <vector>

namespace {

constexpr int bigItem = 1, bigItemHP = 150, smallItemHP = 100;

std::vector<int> g_ItemSkins;

}

void CQmHPItem::LoadItemSkins()
{
    const CTwFolder folder("Item");
    g_ItemSkins = {Kernel().LoadSkin(-1, "P_GV_C_ET04.skin"), Kernel().LoadSkin(-1, "P_GV_C_ET05.skin")};
}

void CQmHPItem::SetItemIndex(int nItem)
{
    constexpr int glitter = 42;
    if (!TwAssert(nItem >= 0 && nItem < int(g_ItemSkins.size()), "nItemIndex < ( int )m_SkinList.size()"))
        return;
    m_nItemIndex = nItem;
    Kernel().CreateParticleObject(glitter, false, false, &m_Cross.GetMatrix(), 1, nullptr, true);
    CreateEngineObject(g_ItemSkins[nItem], false);
}

void CQmHPItem::Process()
{
    constexpr int textUpdates = 180, textHeight = 120, updatesPerUnit = 3;
    if (!m_hPicker) {
        LookForHero();
        return;
    }
    const CQmWorld& world = *CQmWorld::GetInstance();
    if (const CQmBaseObject* pHero = ToObject(m_hPicker)) {
        const D3DXVECTOR3 place = pHero->m_Cross.GetPosition() + D3DXVECTOR3(0, float(textHeight + m_nCount / updatesPerUnit), 0);
        CQmInterfaceManager::GetInstance()->DrawText3D(m_hPicker == world.GetPlayerHandle(1), place,
                                                       m_nItemIndex == bigItem ? "Add HP 150" : "Add HP 100");
    }
    if (m_nCount++ >= textUpdates)
        m_bDelete = true;
}

void CQmHPItem::LookForHero()
{
    constexpr float reach = 100;
    constexpr int turn = 3;
    for (int player = 0; player < 2; player++) {
        const CSmartPtr hHero = CQmWorld::GetInstance()->GetPlayerHandle(player);
        CQmGameObject* pHero = ToUnit(hHero);
        if (!pHero || pHero->IsDead() || GetDistance(m_Cross.GetPosition(), pHero->m_Cross.GetPosition()) >= reach)
            continue;
        m_hPicker = hHero;
        pHero->AddHP(m_nItemIndex == bigItem ? bigItemHP : smallItemHP);
        return;
    }
    m_Cross.RotateYaw(turn);
}

void CQmHPItem::Render()
{
    if (!m_hPicker)
        CQmBaseObject::Render();
}
