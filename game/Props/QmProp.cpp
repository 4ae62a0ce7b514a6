#include "QmProp.h"

#include "QmDebugDraw.h"
#include "QmGameObject.h"
#include "QmPassage.h"
#include "QmPropCollisionMesh.h"
#include "QmTroopObject.h"
#include "QmWorld.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmesh.h"
#include "twobject.h"
#include "twobjectmessages.h"

#include <algorithm>
#include <cstring>

namespace {

int CreateObject(const PROP_TYPE_DATA& type)
{
    const int nObject = type.nAniIndex != -1 ? Kernel().CreateAniObjectFromSkin(type.nSkinIndex, type.nAniIndex)
                                             : Kernel().CreateStaticObjectFromSkin(type.nSkinIndex);
    TwAssert(nObject >= 0, "0");
    return nObject;
}

}

CQmProp::CQmProp(int nTypeIndex, const PROP_TYPE_DATA& type, const TWMapProp& record)
    : m_vPos(record.x, record.y, record.z), m_vFiledPos(m_vPos), m_nTypeIndex(nTypeIndex), m_nObjectIndex(CreateObject(type)),
      m_Frame(GetPropFrame(record))
{
    if (record.szName[0]) {
        m_pNamedData = std::make_unique<PROP_NAMED_DATA>();
        static_assert(sizeof m_pNamedData->szName >= sizeof record.szName);
        strcpy(m_pNamedData->szName, record.szName);
        m_pNamedData->nParam1 = record.nParam[0];
        m_pNamedData->nParam2 = record.nParam[1];
    }
    if (m_nObjectIndex < 0)
        return;
    Kernel().GetObject(m_nObjectIndex)->SetObjectMatrix(&m_Frame.GetMatrix());
    if (type.nShadowType != 0)
        Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_SET_SHADOW_TYPE, type.nShadowType);
    if (const auto* pBox = reinterpret_cast<const AABB*>(Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_GET_MESH_BOX))) {
        const float fSize = D3DXVec4Length(&m_Frame.m_XVector);
        m_fRadius = (pBox->vMax.x - pBox->vMin.x + pBox->vMax.z - pBox->vMin.z) / 4 * fSize;
    }
}

CQmProp::~CQmProp() { Kernel().DeleteObject(m_nObjectIndex); }

void CQmProp::AddPassage(CQmPassage* pPassage)
{
    m_Passages.push_back(pPassage);
    pPassage->Close(this);
}

void CQmProp::OpenGround()
{
    CQmWorld::GetInstance()->StampPropAttribute(*this, false);
    for (CQmPassage* pPassage : m_Passages)
        pPassage->Open(this);
}

void CQmProp::Render() { Show(nullptr); }

static void MakeTransparent(int nObject, const float& fAlpha)
{
    Kernel().SendObjectMessage(nObject, OBJMSG_SET_ALPHA_BLEND, 1);
    Kernel().SendObjectMessage(nObject, OBJMSG_SET_ALPHA, intptr_t(&fAlpha));
    Kernel().SendObjectMessage(nObject, OBJMSG_MARK_ALPHA_RESET);
}

void CQmProp::Show(const D3DXMATRIX* pPlace)
{
    constexpr float fStep = 0.1f, fOnTop = 100;
    if (m_nObjectIndex == -1)
        return;
    m_fAlpha += std::clamp(m_fWantedAlpha - m_fAlpha, -fStep, fStep);
    m_fWantedAlpha = 1;
    if (m_fAlpha < 1) {
        MakeTransparent(m_nObjectIndex, m_fAlpha);
        const CQmTroopObject* pCrew = ToTroop(m_hCrew);
        for (int i = 0; pCrew && i < pCrew->GetUnitCount(); ++i)   // who would seem to stand in the air
            if (const CQmGameObject* pMan = ToUnit(pCrew->GetUnit(i)); pMan && pMan->m_Cross.m_Position.y > m_vPos.y + fOnTop)
                MakeTransparent(pMan->m_nObjectIndex, m_fAlpha);
    }
    Kernel().UpdateObject(m_nObjectIndex, pPlace);
}

const PROP_TYPE_DATA* CQmProp::GetTypeData() const { return CQmWorld::GetInstance()->GetPropTypeData(m_nTypeIndex); }
bool CQmProp::IsBreakable() const { return GetTypeData()->nBroken != 0; }
bool CQmProp::IsDynamic() const { return GetTypeData()->nDynamic != 0; }
int CQmProp::GetBookingCount() const { return int(Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_GET_BOOKING_DUMMY_COUNT)); }

const float* CQmProp::GetBooking(int i) const
{
    return reinterpret_cast<const float*>(Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_GET_BOOKING_DUMMY, i));
}

const D3DXMATRIX* CQmProp::GetEngineMatrix() const
{
    CTwObject* pObject = Kernel().GetObject(m_nObjectIndex);
    return pObject ? pObject->GetObjectMatrix() : &m_Frame.GetMatrix();
}

bool CQmProp::GetHeightAt(float x, float z, float* pHeight) const
{
    const CQmPropCollisionMesh* pMesh = GetCollisionMesh();
    return pMesh && pMesh->GetHeightAt(x, z, pHeight);
}

void CQmProp::DebugRenderCollisionMesh() const
{
    const CTwMesh* pMesh = Kernel().GetMesh(GetTypeData()->nCollisionMeshIndex);
    if (!pMesh)
        return;
    for (const CQmPropCollisionMesh::Triangle& triangle : CQmPropCollisionMesh::GetTriangles(*pMesh, m_Frame.GetMatrix())) {
        const D3DXVECTOR3 outline[] = {triangle.vCorner[0], triangle.vCorner[1], triangle.vCorner[2], triangle.vCorner[0]};
        DrawDebugStrip(outline, 4, 0x0FFFFFFF);
    }
}
