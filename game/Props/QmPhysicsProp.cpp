/*
 * Props that physics moves or breaks. One kind rolls: its actor leads, and the prop's position and
 * drawing follow it. The other stands as a box until a fast body hits it or Break or AddForce is
 * called; Shatter then replaces its engine object with loose pieces, which are put to sleep after
 * a while. A bridge is such a prop without the box, but with a deck and a collision mesh to walk
 * on, and Break also deals with the units and items on it.
 */
#include "QmPhysicsProp.h"

#include "QmGameObject.h"
#include "QmInterfaceManager.h"
#include "QmItem.h"
#include "QmPhysicsLoader.h"
#include "QmTroopObject.h"
#include "QmUtility.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "twclothobject.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twobjectmessages.h"
#include "twphysicsactor.h"
#include "twphysicsdata.h"
#include "twphysicssurface.h"

#include <cstring>
#include <string>

namespace {

constexpr int LOOSE_UPDATES = 420;   // pieces have come down and slid to their places

}

// What rolls

CQmDynamicProp::CQmDynamicProp(int nTypeIndex, const PROP_TYPE_DATA& type, const TWMapProp& record) : CQmProp(nTypeIndex, type, record)
{
    D3DXMATRIX pose = m_Frame.GetMatrix();
    const D3DXVECTOR3 size = RemoveScale(pose);
    // It rolls about the middle of its model, whose origin may be its foot.
    const auto* pBox = reinterpret_cast<const AABB*>(Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_GET_MESH_BOX));
    const float fMiddle = pBox ? (pBox->vMin.y + pBox->vMax.y) / 2 : 0;
    D3DXMATRIX up, down;
    // The pose has lost its scale, so the way up is given in world size, while the way down is in
    // the model's own units. With a middle of 40 and a scale of 2, that is 80 up and 40 down.
    D3DXMatrixTranslation(&up, 0, fMiddle * size.y, 0);
    D3DXMatrixTranslation(&down, 0, -fMiddle, 0);
    m_pActor.reset(CreateSphereBoxActor(m_fRadius, up * pose));
    m_pActor->SetOffsetMatrix(down);
    m_pActor->SetScale(size.x, size.y, size.z);
    m_pActor->SetUserData(this);
    m_pActor->SetGroup("DynamicProp");
    m_pActor->SetSleep(true);   // until something pushes it
}

CQmDynamicProp::~CQmDynamicProp() = default;

void CQmDynamicProp::Process()
{
    constexpr float fDustSpeed = 2;
    if (!m_pActor->GetNxActor())
        return;
    m_pActor->GetGlobalPosition(m_vPos);
    // The ground is opened once, when the prop is more than its own radius away from where the map
    // put it.
    if (!m_bLeftItsPlace && GetGroundDistance(m_vPos, m_Frame.GetPosition()) > m_fRadius) {
        m_bLeftItsPlace = true;
        OpenGround();
    }
    D3DXVECTOR3 speed;
    m_pActor->GetLinearVelocity(speed);
    if (D3DXVec3Length(&speed) > fDustSpeed && SeenRandomInt(5000) < 300)
        RaiseDust();
}

void CQmDynamicProp::RaiseDust()
{
    constexpr int nDust = 23;
    D3DXVECTOR3 speed;
    m_pActor->GetLinearVelocity(speed);
    // Behind the prop, one radius against its movement; the height is lowered further below,
    // towards the ground.
    const D3DXVECTOR3 place = m_vPos - UnitVector(speed) * m_fRadius;
    D3DXMATRIX frame;
    D3DXMatrixTranslation(&frame, place.x, place.y - 0.7f * m_fRadius, place.z);
    Kernel().CreateParticleObject(nDust, false, false, &frame, 1, nullptr, true);
}

void CQmDynamicProp::Render()
{
    D3DXMATRIX place = m_Frame.GetMatrix();
    if (m_pActor->GetNxActor())
        m_pActor->GetWorldMatrix(place);
    Show(&place);
}

/// One that the map has half in the ground, as the map tool puts it, comes out first: there it would lose its speed.
void CQmDynamicProp::AddForce(const D3DXVECTOR3& speed)
{
    D3DXVECTOR3 place;
    m_pActor->GetGlobalPosition(place);
    // With a radius of 40 on ground at 100, a centre below 120 is lifted to 140, where the prop
    // just rests on the ground.
    if (const float fGround = Kernel().GetWorldHeight(place.x, place.z); place.y < fGround + m_fRadius / 2)
        m_pActor->SetGlobalPosition({place.x, fGround + m_fRadius, place.z});
    m_pActor->AddVelocity(&speed, nullptr);
}

// What breaks

CQmBreakableProp::CQmBreakableProp(int nTypeIndex, const PROP_TYPE_DATA& type, const PROP_TYPE_DATA& pieces, const TWMapProp& record)
    : CQmProp(nTypeIndex, type, record), m_nPiecesSkin(pieces.nSkinIndex)
{
    {
        const CTwFolder folder("Prop");
        const std::string name(pieces.szName);
        // The description is named after the pieces' skin, with the ending replaced: "crate.skin"
        // leads to "crate.txt".
        m_pPieces = QmPhysicsLoader::GetPhysicsData((name.substr(0, name.rfind('.')) + ".txt").c_str());
    }

    const auto* pBox = reinterpret_cast<const AABB*>(Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_GET_MESH_BOX));
    if (!pBox)
        return;
    // A box in the description goes before that of the mesh. Without a mesh box none is made at
    // all, even if the description has one.
    const D3DXVECTOR3 low = m_pPieces->bHasBox ? m_pPieces->vBoxMin : pBox->vMin;
    const D3DXVECTOR3 high = m_pPieces->bHasBox ? m_pPieces->vBoxMax : pBox->vMax;
    D3DXMATRIX pose = m_Frame.GetMatrix();
    const D3DXVECTOR3 size = RemoveScale(pose), half = (high - low) / 2, middle = (high + low) / 2;
    CreateBox({half.x * size.x, half.y * size.y, half.z * size.z}, {middle.x * size.x, middle.y * size.y, middle.z * size.z}, pose);
}

// The description is held until here because Shatter and SettlePieces still read it.
CQmBreakableProp::~CQmBreakableProp() { QmPhysicsLoader::ReleasePhysicsData(m_pPieces); }

void CQmBreakableProp::Process()
{
    constexpr int nEntered = 1;
    for (const TwTriggerEvent& event : GetEvents()) {
        // Events other than an entry get an empty name, which matches neither group below.
        const char* szGroup = event.other && event.status == nEntered ? event.other->GetGroupName() : "";
        // Asked again for each event, since an earlier one in the same list may have broken the
        // prop.
        if (!m_bBroken && (!strcmp(szGroup, "DynamicProp") || !strcmp(szGroup, "Ragdoll")))
            Collide(*event.other);
    }
    GetEvents().clear();
    if (m_nLooseUpdates > 0 && --m_nLooseUpdates == 0)
        SettlePieces();
}

/// Thin boards on a heap would twitch for ever.
void CQmBreakableProp::SettlePieces()
{
    auto* pPieces = ToKind<CTwClothObject>(Kernel().GetObject(m_nObjectIndex));
    if (!pPieces)
        return;
    for (const ActorInfo& piece : m_pPieces->Actors)
        if (CTwPhysicsActorBase* pActor = pPieces->FindActor(piece.sName.c_str()))
            pActor->SetSleep(true);
}

/// Throws back what came in, which loses most of its speed. If it was fast, the prop breaks.
void CQmBreakableProp::Collide(CTwPhysicsActorBase& other)
{
    constexpr float fBreakingSpeed = 10, fKeptSpeed = 0.2f, fKeptSpin = 0.15f, fStepBack = 100 * 0.02f;
    NxActor* pBody = other.GetNxActor();
    if (!pBody)
        return;
    D3DXVECTOR3 speed, position;
    other.GetLinearVelocity(speed);
    other.GetGlobalPosition(position);
    const D3DXVECTOR3 away = UnitVector(position - m_vPos);
    // The speed is mirrored at the plane across the way out, then cut. A speed of (-20, 0, 0) with
    // away (1, 0, 0) has a dot product of -20, is turned into (20, 0, 0) and leaves as (4, 0, 0).
    const D3DXVECTOR3 back = (speed - away * (2 * D3DXVec3Dot(&speed, &away))) * fKeptSpeed;
    const NxVec3 spin = pBody->GetAngularVelocity();
    other.SetGlobalPosition(position - speed * fStepBack);
    pBody->SetLinearVelocity({back.x, back.y, back.z});
    pBody->SetAngularVelocity({spin.x * fKeptSpin, spin.y * fKeptSpin, spin.z * fKeptSpin});
    // The speed before the bounce counts: 20 breaks the prop, though the body leaves with 4.
    if (D3DXVec3Length(&speed) > fBreakingSpeed)
        Shatter();
}

void CQmBreakableProp::Shatter()
{
    if (m_bBroken)
        return;
    m_bBroken = true;
    m_nLooseUpdates = LOOSE_UPDATES;
    ReleaseActor();
    OpenGround();
    DropCrew();
    Kernel().DeleteObject(m_nObjectIndex);
    // From here on the index means the pieces, which take the place of the whole model.
    m_nObjectIndex = Kernel().CreateClothObjectFromSkin(m_nPiecesSkin, m_pPieces, &m_Frame.GetMatrix());
    auto* pPieces = ToKind<CTwClothObject>(Kernel().GetObject(m_nObjectIndex));
    if (!pPieces)
        return;
    pPieces->SetUserDataAll(this);
    // This group is not one of those that Process reacts to, so flying pieces don't break other
    // props.
    pPieces->SetGroupAll("BreakableProp");
}

void CQmBreakableProp::DropCrew()
{
    const CQmTroopObject* pCrew = ToTroop(m_hCrew);
    for (int i = 0; pCrew && i < pCrew->GetUnitCount(); ++i)
        if (CQmGameObject* pUnit = ToUnit(pCrew->GetUnit(i))) {
            // The crew no longer has the prop to stand on and must fall.
            pUnit->m_bGravity = true;
            pUnit->LoseGround();
        }
}

void CQmBreakableProp::Break()
{
    // Shatter asks this too, but here it also keeps the effect from playing again, or after a
    // collision has broken the prop.
    if (m_bBroken)
        return;
    Shatter();
    CTwCross place;
    place.SetPosition(m_vPos.x, m_vPos.y, m_vPos.z);
    if (const int nEffect = GetTypeData()->nFxIndex; nEffect != -1)
        CQmWorld::GetInstance()->PlaySimpleFX(nEffect, place);
}

void CQmBreakableProp::AddForce(const D3DXVECTOR3& speed)
{
    Break();
    // Pieces that are already lying about are thrown again, so they get the full time to settle
    // once more.
    m_nLooseUpdates = LOOSE_UPDATES;
    if (m_nObjectIndex != -1)
        Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_CLOTH_SCATTER, intptr_t(&speed));
}

// Bridges

CQmBridgeProp::CQmBridgeProp(int nTypeIndex, const PROP_TYPE_DATA& type, const PROP_TYPE_DATA& pieces, const TWMapProp& record)
    : CQmBreakableProp(nTypeIndex, type, pieces, record)
{
    ReleaseActor();   // what falls onto a bridge doesn't break it
    const CTwMesh* pMesh = Kernel().GetMesh(type.nCollisionMeshIndex);
    if (!pMesh) {
        if (!type.nClimb)   // else the model has been told
            CQmInterfaceManager::GetInstance()->ShowNotice(std::string("Nobody can walk on ") + type.szName +
                                                           ":\nallow it in the prop manager, with a model \"_cl.tm\".");
        return;
    }
    m_pCollisionMesh = std::make_unique<CQmPropCollisionMesh>(*pMesh, m_Frame.GetMatrix());
    std::vector<D3DXVECTOR3> corners;
    // Three corners in a row make one triangle of the deck.
    for (const auto& triangle : CQmPropCollisionMesh::GetTriangles(*pMesh, m_Frame.GetMatrix()))
        corners.insert(corners.end(), std::begin(triangle.vCorner), std::end(triangle.vCorner));
    m_pDeck = std::make_unique<CTwPhysicsSurface>(corners);
}

CQmBridgeProp::~CQmBridgeProp() = default;

void CQmBridgeProp::Break()
{
    m_pDeck.reset();
    CQmBreakableProp::Break();
    std::vector<CSmartPtr> units;
    CQmWorld::GetInstance()->GetUnitsInRange(m_vPos, 2 * m_fRadius, units);
    for (const CSmartPtr& hUnit : units) {
        CQmGameObject& unit = *ToUnit(hUnit);
        float fHeight;
        if (GetHeightAt(unit.m_Cross.m_Position.x, unit.m_Cross.m_Position.z, &fHeight))
            unit.LoseGround();
    }
    CQmBaseObject::s_ObjectMng.ForEach<CQmBaseObject>([this](CQmBaseObject& object) {
        D3DXVECTOR4& place = object.m_Cross.m_Position;
        float fHeight;
        // Only items above the deck are lowered, and they keep their height over it: with the deck
        // at 300 and the ground at 100, an item at 320 goes to 120. One under the bridge stays.
        if (dynamic_cast<CQmHPItem*>(&object) && GetHeightAt(place.x, place.z, &fHeight) && place.y > fHeight)
            place.y += Kernel().GetWorldHeight(place.x, place.z) - fHeight;   // where a hero reaches it
    });
    // Released last, after the loops above have asked for the height of the bridge.
    m_pCollisionMesh.reset();
}
