#include "twphysicsactor.h"

#include "twdiagnostics.h"
#include "twkernel.h"
#include "twphysicsmgr.h"

#include <algorithm>
#include <cmath>

CTwPhysicsActor::CTwPhysicsActor()
{
    D3DXMatrixIdentity(&m_Local);
    D3DXMatrixIdentity(&m_Offset);
}

CTwPhysicsActor::~CTwPhysicsActor() { CTwPhysicsActor::Release(); }

void CTwPhysicsActor::Create(const std::vector<NxShapeDesc>& shapes, const NxBodyDesc* pBody, float fDensity, const D3DXMATRIX& pose,
                             const char* szName)
{
    NxActorDesc desc;
    desc.shapes = shapes;
    desc.body = pBody;
    desc.density = fDensity;
    desc.name = szName;
    TwMatrixToNxMat34(desc.pose, pose, GetPhysicsScale());
    TwAssert(desc.isValid(), "actorDesc.isValid()");
    if (s_pPhysicsMgr)
        m_pActor = s_pPhysicsMgr->CreateActor(desc, this);
}

void CTwPhysicsActor::Release()
{
    if (m_pActor && s_pPhysicsMgr)
        s_pPhysicsMgr->ReleaseActor(this);
    m_pActor = nullptr;
}

void CTwPhysicsActor::SetKinematic(bool bOn)
{
    if (bOn == m_bKinematic)
        return;
    m_bKinematic = bOn;
    if (m_pActor)
        m_pActor->SetBodyFlag(NX_BF_KINEMATIC, bOn);
}

void CTwPhysicsActor::SetGlobalPose(const D3DXMATRIX& m)
{
    if (!m_pActor)
        return;
    NxMat34 pose;
    TwMatrixToNxMat34(pose, m, GetPhysicsScale());
    if (m_bKinematic)
        m_pActor->MovePose(pose);
    else
        m_pActor->SetPose(pose);
}

void CTwPhysicsActor::SetGlobalPosition(const D3DXVECTOR3& v)
{
    if (!m_pActor || !std::isfinite(v.x) || !std::isfinite(v.y) || !std::isfinite(v.z))
        return;
    const float fScale = GetPhysicsScale();
    const NxVec3 position{v.x * fScale, v.y * fScale, v.z * fScale};
    if (m_bKinematic)
        m_pActor->MovePosition(position);
    else
        m_pActor->SetPosition(position);
}

void CTwPhysicsActor::UpdateFromParent(const D3DXMATRIX& parent)
{
    if (m_pActor && !m_pActor->IsSleeping())
        SetGlobalPose(m_Local * parent);
}

void CTwPhysicsActor::GetGlobalPose(D3DXMATRIX& out)
{
    if (m_pActor)
        TwNxMat34ToMatrix(out, m_pActor->GetPose(), GetPhysicsInvScale());
    else
        D3DXMatrixIdentity(&out);
}

D3DXVECTOR3& CTwPhysicsActor::GetGlobalPosition(D3DXVECTOR3& out)
{
    const NxVec3 position = m_pActor ? m_pActor->GetPosition() : NxVec3();
    return out = D3DXVECTOR3(position.x, position.y, position.z) * GetPhysicsInvScale();
}

void CTwPhysicsActor::GetWorldMatrix(D3DXMATRIX& out)
{
    GetGlobalPose(out);
    if (!m_pActor)
        return;
    D3DXMATRIX offset = m_Offset, scaling;
    offset._41 *= m_vScale.x;
    offset._42 *= m_vScale.y;
    offset._43 *= m_vScale.z;
    D3DXMatrixScaling(&scaling, m_vScale.x, m_vScale.y, m_vScale.z);
    out = scaling * (offset * out);
}

void CTwPhysicsActor::SetGroup(const char* szName)
{
    const int nGroup = s_pPhysicsMgr ? s_pPhysicsMgr->GetGroupID(szName) : -1;
    if (nGroup == -1) {
        TwDebugPrint("Error : Novodex Group Full!!!\n");
        return;
    }
    m_GroupName = szName;
    if (m_pActor)
        m_pActor->SetGroup(nGroup);
}

void CTwPhysicsActor::AddImpulse(const D3DXVECTOR3& v)
{
    constexpr float fScale = 0.01f;
    if (IsMovable() && !m_pActor->HasBodyFlag(NX_BF_KINEMATIC))
        m_pActor->AddForce({v.x * fScale, v.y * fScale, v.z * fScale}, NX_VELOCITY_CHANGE);
}

void CTwPhysicsActor::AddVelocity(const D3DXVECTOR3* pLinear, const D3DXVECTOR3* pAngular)
{
    if (!IsMovable() || m_bKinematic)
        return;
    if (pLinear) {
        const NxVec3 old = m_pActor->GetLinearVelocity();
        m_pActor->SetLinearVelocity({old.x + pLinear->x, old.y + pLinear->y, old.z + pLinear->z});
    }
    if (pAngular) {
        const NxVec3 old = m_pActor->GetAngularVelocity();
        m_pActor->SetAngularVelocity({old.x + pAngular->x, old.y + pAngular->y, old.z + pAngular->z});
    }
}

D3DXVECTOR3& CTwPhysicsActor::GetLinearVelocity(D3DXVECTOR3& out)
{
    const NxVec3 velocity = m_pActor ? m_pActor->GetLinearVelocity() : NxVec3();
    return out = D3DXVECTOR3(velocity.x, velocity.y, velocity.z);
}

void CTwPhysicsActor::SetUserData(void* pData)
{
    if (m_pActor)
        for (NxShape* pShape : m_pActor->GetShapes())
            pShape->userData = pData;
}

void CTwPhysicsActor::SetSleep(bool bSleep)
{
    if (!IsMovable() || m_pActor->IsSleeping() == bSleep)
        return;
    if (bSleep)
        m_pActor->Sleep();
    else
        m_pActor->Wake();
}

namespace {

NxShapeDesc Box(float x, float y, float z, int nMaterial)
{
    const float fScale = GetPhysicsScale();
    NxShapeDesc shape;
    shape.type = NX_BOX;
    shape.halfExtents = {x * fScale, y * fScale, z * fScale};
    shape.material = nMaterial;
    return shape;
}

NxShapeDesc Sphere(float fRadius, int nMaterial)
{
    NxShapeDesc shape;
    shape.type = NX_SPHERE;
    shape.radius = fRadius * GetPhysicsScale();
    shape.material = nMaterial;
    return shape;
}

NxShapeDesc Capsule(float fRadius, float fHeight, int nMaterial)
{
    NxShapeDesc shape = Sphere(fRadius, nMaterial);
    shape.type = NX_CAPSULE;
    shape.height = fHeight * GetPhysicsScale();
    return shape;
}

/// The length between the caps of a capsule that is so long in all.
float InnerLength(float fRadius, float fLength) { return std::max(fLength - 2 * fRadius, 0.0f); }

NxBodyDesc RagdollBody(int nSolverIterations)
{
    NxBodyDesc body;
    body.linearDamping = 0.65f;
    body.angularDamping = 1;
    body.solverIterations = nSolverIterations;
    return body;
}

constexpr int PLAIN_MATERIAL = 0;
constexpr int ANY_TRIGGER = NX_TRIGGER_ON_ENTER | NX_TRIGGER_ON_LEAVE | NX_TRIGGER_ON_STAY;
constexpr float BODY_DENSITY = 10, HOLLOW_DENSITY = 0.00001f;

}

CTwCapsuleBoneActor::CTwCapsuleBoneActor(float fRadius, float fHeight, const D3DXMATRIX& shape, const D3DXMATRIX& pose, const char* szName)
{
    NxBodyDesc body;
    body.linearDamping = 0.7f;
    body.angularDamping = 0.8f;
    body.solverIterations = 20;
    body.sleepLinear = body.sleepAngular = 0;
    NxShapeDesc capsule = Capsule(fRadius, fHeight, PLAIN_MATERIAL);
    TwMatrixToNxMat34(capsule.localPose, shape, GetPhysicsScale());
    Create({capsule}, &body, BODY_DENSITY, pose, szName);
    m_vSize = D3DXVECTOR3(fRadius, fHeight / 2, fRadius);
}

CTwBoxActor::CTwBoxActor(float x, float y, float z, const D3DXMATRIX& pose, int nMode)
{
    NxBodyDesc body;
    body.linearDamping = nMode == 1 ? 5 : 15;
    body.angularDamping = 0;
    body.solverIterations = 1;
    body.sleepLinear = body.sleepAngular = 0;
    body.flags = nMode == 1 ? NX_BF_DISABLE_GRAVITY : 0;
    Create({Box(x, y, z, s_nMaterialFrictionless)}, &body, 1, pose);
    m_vSize = D3DXVECTOR3(x, y, z);
}

CTwBoxTriggerActor::CTwBoxTriggerActor(float x, float y, float z, float px, float py, float pz, const D3DXMATRIX& pose, int nMoreFlags)
{
    const float fScale = GetPhysicsScale();
    NxShapeDesc box = Box(x, y, z, PLAIN_MATERIAL);
    box.localPose.t = {px * fScale, py * fScale, pz * fScale};
    box.flags = ANY_TRIGGER | nMoreFlags;
    Create({box}, nullptr, 0, pose);
    m_vSize = D3DXVECTOR3(x, y, z);
    m_bTrigger = true;
}

CTwSphereActor::CTwSphereActor(float fRadius, const D3DXMATRIX& pose)
{
    const NxBodyDesc body;
    Create({Sphere(fRadius, s_nMaterialFrictionless)}, &body, HOLLOW_DENSITY, pose);
    m_vSize = D3DXVECTOR3(fRadius, fRadius, fRadius);
}

CTwCapsuleActor::CTwCapsuleActor(float fRadius, float fLength, const D3DXMATRIX& pose)
{
    const NxBodyDesc body;
    Create({Capsule(fRadius, InnerLength(fRadius, fLength), s_nMaterialFrictionless)}, &body, HOLLOW_DENSITY, pose);
    m_vSize = D3DXVECTOR3(fRadius, fLength / 2, fRadius);
}

CTwRagdollBoxActor::CTwRagdollBoxActor(float x, float y, float z, const D3DXMATRIX& pose)
{
    const NxBodyDesc body = RagdollBody(1);
    Create({Box(x, y, z, s_nMaterialRough)}, &body, BODY_DENSITY, pose);
    m_vSize = D3DXVECTOR3(x, y, z);
}

CTwRagdollSphereActor::CTwRagdollSphereActor(float fRadius, const D3DXMATRIX& pose)
{
    const NxBodyDesc body = RagdollBody(4);
    Create({Sphere(fRadius, s_nMaterialRough)}, &body, BODY_DENSITY, pose);
    m_vSize = D3DXVECTOR3(fRadius, fRadius, fRadius);
}

CTwRagdollCapsuleActor::CTwRagdollCapsuleActor(float fRadius, float fLength, const D3DXMATRIX& pose)
{
    const NxBodyDesc body = RagdollBody(4);
    Create({Capsule(fRadius, InnerLength(fRadius, fLength), s_nMaterialRough)}, &body, BODY_DENSITY, pose);
    m_vSize = D3DXVECTOR3(fRadius, fLength / 2, fRadius);
}

CTwSphereBoxActor::CTwSphereBoxActor(float fRadius, const D3DXMATRIX& pose)
{
    NxBodyDesc body;
    body.sleepLinear = 0.8f;
    body.sleepAngular = 0.6f;
    body.solverIterations = 1;
    const float fHalf = fRadius / std::sqrt(3.0f);
    Create({Sphere(0.87f * fRadius, s_nMaterialBouncy), Box(fHalf, fHalf, fHalf, PLAIN_MATERIAL)}, &body, BODY_DENSITY, pose);
    m_vSize = D3DXVECTOR3(fRadius, fRadius, fRadius);
}

CTwCapsuleTriggerActor::CTwCapsuleTriggerActor(float fRadius, float fHeight, const D3DXMATRIX& pose)
{
    NxShapeDesc capsule = Capsule(fRadius, fHeight, PLAIN_MATERIAL);
    capsule.localPose.t.y = (fRadius + fHeight / 2) * GetPhysicsScale();
    capsule.flags = ANY_TRIGGER;
    Create({capsule}, nullptr, 0, pose);
    m_vSize = D3DXVECTOR3(fRadius, fHeight / 2, fRadius);
}

CTwPlaneActor::CTwPlaneActor(float a, float b, float c, float d)
{
    NxShapeDesc plane;
    plane.type = NX_PLANE;
    plane.normal = {a, b, c};
    plane.distance = d * GetPhysicsScale();
    Create({plane}, nullptr, 0, m_Local);
}

template <class Actor, class... Arguments>
static CTwPhysicsActorBase* CreateIfOn(const Arguments&... arguments)
{
    if (IsPhysicsOn())
        return new Actor(arguments...);
    return new CTwNullPhysicsActor;
}

CTwPhysicsActorBase* CreateCapsuleBoneActor(float fRadius, float fHeight, const D3DXMATRIX& shape, const D3DXMATRIX& pose,
                                            const char* szName)
{
    return CreateIfOn<CTwCapsuleBoneActor>(fRadius, fHeight, shape, pose, szName);
}

CTwPhysicsActorBase* CreateBoxActor(float x, float y, float z, const D3DXMATRIX& pose, int nMode)
{
    return CreateIfOn<CTwBoxActor>(x, y, z, pose, nMode);
}

CTwPhysicsActorBase* CreateBoxTriggerActor(float x, float y, float z, float px, float py, float pz, const D3DXMATRIX& pose)
{
    return CreateIfOn<CTwBoxTriggerActor>(x, y, z, px, py, pz, pose);
}

CTwPhysicsActorBase* CreateSphereActor(float fRadius, const D3DXMATRIX& pose) { return CreateIfOn<CTwSphereActor>(fRadius, pose); }

CTwPhysicsActorBase* CreateCapsuleActor(float fRadius, float fLength, const D3DXMATRIX& pose)
{
    return CreateIfOn<CTwCapsuleActor>(fRadius, fLength, pose);
}

CTwPhysicsActorBase* CreateRagdollBoxActor(float x, float y, float z, const D3DXMATRIX& pose)
{
    return CreateIfOn<CTwRagdollBoxActor>(x, y, z, pose);
}

CTwPhysicsActorBase* CreateRagdollSphereActor(float fRadius, const D3DXMATRIX& pose)
{
    return CreateIfOn<CTwRagdollSphereActor>(fRadius, pose);
}

CTwPhysicsActorBase* CreateRagdollCapsuleActor(float fRadius, float fLength, const D3DXMATRIX& pose)
{
    return CreateIfOn<CTwRagdollCapsuleActor>(fRadius, fLength, pose);
}

CTwPhysicsActorBase* CreateSphereBoxActor(float fRadius, const D3DXMATRIX& pose) { return CreateIfOn<CTwSphereBoxActor>(fRadius, pose); }

CTwPhysicsActorBase* CreateCapsuleTriggerActor(float fRadius, float fHeight, const D3DXMATRIX& pose)
{
    return CreateIfOn<CTwCapsuleTriggerActor>(fRadius, fHeight, pose);
}

CTwPhysicsActorBase* CreatePlaneActor(float a, float b, float c, float d) { return CreateIfOn<CTwPlaneActor>(a, b, c, d); }

CTwPhysicsActorBase* CreateMeshActor(int nWidth, int nHeight, const short* pHeights)
{
    return CreateIfOn<CTwMeshActor>(nWidth, nHeight, pHeights);
}
