/*
 * Steps the rigid bodies of two scenes and looks after their lifetime; new bodies and joints go
 * into the scene last chosen with SelectScene. Initialize has to come first, as it makes the SDK
 * object and the scenes. A step is Simulate followed by FetchResults. ReleaseActor and
 * ReleaseJoint only queue, and the queues are emptied at set points of those two calls or in
 * ClearAll. The scenes work in physics units, 0.01 of the engine's, so lengths are converted on
 * the way in and out.
 */
#include "twphysicsmgr.h"

#include "3ddevice.h"
#include "twdiagnostics.h"
#include "twheightfieldpatch.h"
#include "twkernel.h"
#include "twphysicsactor.h"
#include "twphysicsdata.h"
#include "twphysicsjoint.h"
#include "twusernxclass.h"
#include "wintext.h"

#include <algorithm>
#include <utility>

CTwPhysicsMgrBase* s_pPhysicsMgr = nullptr;
int s_nMaterialBouncy = 0;
int s_nMaterialRough = 1;
int s_nMaterialFrictionless = 2;

namespace {

constexpr int DEFAULT_GROUP = 0;
constexpr int UNTOUCHED_FRAMES = 1000;   // after which an unused terrain patch drops its collision

}

float GetPhysicsScale() { return 0.01f; }
float GetPhysicsInvScale() { return 100; }

// D3DX matrices multiply row vectors and keep the translation in the fourth row, while the pose is
// written for column vectors, so the 3x3 part is transposed: out.M[0][1] comes from m.m[1][0].
// fScale touches the translation alone; a scaling inside the 3x3 part passes through unchanged.
NxMat34& TwMatrixToNxMat34(NxMat34& out, const D3DXMATRIX& m, float fScale)
{
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            out.M[i][j] = m.m[j][i];
    out.t = {m._41 * fScale, m._42 * fScale, m._43 * fScale};
    return out;
}

D3DXMATRIX& TwNxMat34ToMatrix(D3DXMATRIX& out, const NxMat34& pose, float fScale)
{
    // Has to come first: it writes the whole matrix, with 0, 0, 0, 1 in the fourth column, and the
    // loop then replaces only the 3x3 part.
    D3DXMatrixTranslation(&out, pose.t.x * fScale, pose.t.y * fScale, pose.t.z * fScale);
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            out.m[j][i] = pose.M[i][j];
    return out;
}

// One manager may exist at a time. With physics off the pointer is set all the same, to a manager
// that creates no bodies.
CTwPhysicsMgrBase* CreatePhysicsMgr()
{
    TwAssert(s_pPhysicsMgr == nullptr, "s_pPhysicsMgr == 0");
    if (IsPhysicsOn())
        s_pPhysicsMgr = new CTwPhysicsMgr;
    else
        s_pPhysicsMgr = new CTwNullPhysicsMgr;
    return s_pPhysicsMgr;
}

CTwPhysicsMgrBase::~CTwPhysicsMgrBase()
{
    // The derived destructor has already run, so the pointer stayed valid throughout Shutdown. The
    // comparison keeps a manager from clearing a pointer that belongs to another.
    if (s_pPhysicsMgr == this)
        s_pPhysicsMgr = nullptr;
}

// Unlike CreateActor and CreateJoint of this class, it returns a real object instead of null.
CTwPhysicsJointBase* CTwNullPhysicsMgr::CreateJointFromInfo(CTwPhysicsActorBase*, CTwPhysicsActorBase*, const JointInfo&,
                                                            const D3DXVECTOR3&, int, int)
{
    return new CTwNullPhysicsJoint;
}

CTwPhysicsMgr::CTwPhysicsMgr() = default;
CTwPhysicsMgr::~CTwPhysicsMgr() { Shutdown(); }

void CTwPhysicsMgr::Initialize()
{
    m_pPhysicsSDK = NxCreatePhysicsSDK(NX_PHYSICS_SDK_VERSION, GetUserOutputStream());
    // Without the SDK object the scenes stay null; Simulate then skips them and CreateActor
    // returns null.
    if (!TwAssert(m_pPhysicsSDK != nullptr, "m_pPhysicsSDK"))
        return;
    NxInitCooking();

    for (NxScene*& pScene : m_pScene)
        pScene = CreateScene();
    m_pCurrentScene = m_pScene[0];

    // At first a group meets itself, "DEFAULT" and the terrain.
    const int nDefaultGroup = GetGroupID("DEFAULT");
    // The first name asked for takes slot 0, so no other group may be registered before "DEFAULT".
    TwAssert(nDefaultGroup == DEFAULT_GROUP, "nDefaultGroup == 0");
    const int nHeightField = GetGroupID("HEIGHT_FIELD");
    // All slots are covered, named or not. Both loops start at 1 and j stays below i, so each pair
    // is set once, and pairs with group 0 or of a group with itself keep the SDK's own setting.
    // With HEIGHT_FIELD in slot 1, groups 5 and 1 collide, 5 and 3 do not.
    for (int i = 1; i < GROUP_COUNT; ++i)
        for (int j = 1; j < i; ++j)
            m_pPhysicsSDK->SetGroupCollision(i, j, i == nHeightField || j == nHeightField);
}

NxScene* CTwPhysicsMgr::CreateScene()
{
    constexpr float fLongestStep = 0.025f;
    // Gravity comes to -2452.5 * 0.01 = -24.525 physics units.
    NxScene* pScene = m_pPhysicsSDK->CreateScene({0, -2452.5f * GetPhysicsScale(), 0}, fLongestStep);
    pScene->SetTriggerReport(GetUserTriggerReport());
    // The numbers live in globals that the scene made last overwrites, so each scene has to create
    // its materials in this same order.
    s_nMaterialBouncy = pScene->CreateMaterial({0.7f, 0.6f, 0.5f});
    s_nMaterialRough = pScene->CreateMaterial({0.9f, 0.9f, 0.4f});
    s_nMaterialFrictionless = pScene->CreateMaterial({0, 0, 0});
    return pScene;
}

void CTwPhysicsMgr::Shutdown()
{
    if (!m_pPhysicsSDK)
        return;
    // Needs the SDK object and the scenes, so it runs before they go. It may put fresh scenes into
    // the array; the loop below releases those.
    ClearAll();
    NxCloseCooking();
    for (NxScene*& pScene : m_pScene) {
        m_pPhysicsSDK->ReleaseScene(pScene);
        pScene = nullptr;
    }
    m_pCurrentScene = nullptr;
    m_pPhysicsSDK->Release();
    m_pPhysicsSDK = nullptr;
}

void CTwPhysicsMgr::Simulate(float fSeconds)
{
    ReleaseQueuedActors(m_ReleaseBeforeStep);
    // Scene 0 can be paused with SetSimulateScene0; scene 1 is stepped whenever it exists.
    for (int i = 0; i < SCENE_COUNT; ++i)
        if (IsSimulated(i))
            m_pScene[i]->Simulate(fSeconds);
}

void CTwPhysicsMgr::FetchResults()
{
    ++m_nFrameCount;
    if (m_bDebugRender && IsSimulated(0))
        m_pScene[0]->Visualize(*GetUserDebugRenderer());
    for (const auto& [nNumber, pPatch] : m_UsedPatches) {
        if (pPatch->IsPending())
            pPatch->Cook();
        // A patch last touched in frame 50 keeps its collision through frame 1050 and loses it in
        // frame 1051.
        if (pPatch->HasActor() && m_nFrameCount - pPatch->GetLastTouchFrame() > UNTOUCHED_FRAMES)
            pPatch->ReleaseCollision();
    }
    // Waits until the walk is over, since erasing the current entry would break the loop's
    // iterator. A patch that has no body even after Cook leaves the map too, until
    // UseHeightFieldPatch enters it again.
    std::erase_if(m_UsedPatches, [](const auto& used) { return !used.second->HasActor(); });
    ReleaseQueuedActors(m_ReleaseAfterFetch);
    ReleaseQueuedJoints();
}

void CTwPhysicsMgr::ClearAll()
{
    ReleaseQueuedActors(m_ReleaseBeforeStep);
    ReleaseQueuedActors(m_ReleaseAfterFetch);
    ReleaseQueuedJoints();
    // Even an empty scene keeps traces of what was in it, and the next things would move a little differently.
    for (NxScene*& pScene : m_pScene) {
        if (!pScene)
            continue;
        // A scene that still holds something is kept, as its owners have pointers into it.
        if (pScene->GetActorCount() != 0 || pScene->GetJointCount() != 0) {
            TwDebugPrint("Novodex Actor Clear Failed (%d actor,%d joint remain) !!\n", pScene->GetActorCount(), pScene->GetJointCount());
            continue;
        }
        // The replacement exists before the old scene is released, and the selection moves along
        // with it. It starts with the gravity of CreateScene, not with one given to SetGravity
        // earlier.
        NxScene* pOld = std::exchange(pScene, CreateScene());
        if (m_pCurrentScene == pOld)
            m_pCurrentScene = pScene;
        m_pPhysicsSDK->ReleaseScene(pOld);
    }
}

NxActor* CTwPhysicsMgr::CreateActor(const NxActorDesc& desc, CTwPhysicsActorBase* pOwner)
{
    if (!desc.isValid() || !m_pCurrentScene) {
        TwDebugPrint(" actorDesc Invalid \n");
        return nullptr;
    }
    NxActor* pActor = m_pCurrentScene->CreateActor(desc);
    if (!TwAssert(pActor != nullptr, "pActor != 0"))
        return nullptr;
    // Body and shapes both carry the owner, because CTwTriggerReport looks at both. The owner may
    // be null, as for the ground; such shapes cause no trigger events.
    pActor->userData = pOwner;
    for (NxShape* pShape : pActor->GetShapes())
        pShape->appData = pOwner;
    return pActor;
}

// The wrapper may go away while its body still waits in its scene: a trigger's body until the next
// Simulate, others until the end of FetchResults. The wrapper must still have its body here.
void CTwPhysicsMgr::ReleaseActor(CTwPhysicsActorBase* pActor)
{
    NxActor* pBody = pActor->GetNxActor();
    pActor->SetUserData(nullptr);   // no event reaches the wrapper any more
    pBody->userData = nullptr;
    (pActor->IsTrigger() ? m_ReleaseBeforeStep : m_ReleaseAfterFetch).push_back(pBody);
}

void CTwPhysicsMgr::ReleaseQueuedActors(std::vector<NxActor*>& actors)
{
    // Each body is released through its own scene, which need not be the selected one.
    for (NxActor* pActor : actors)
        pActor->GetScene().ReleaseActor(pActor);
    actors.clear();
}

NxTriangleMesh* CTwPhysicsMgr::CreateTriangleMesh(NxStream& cooked) { return m_pPhysicsSDK->CreateTriangleMesh(cooked); }
void CTwPhysicsMgr::ReleaseTriangleMesh(NxTriangleMesh* pMesh) { m_pPhysicsSDK->ReleaseTriangleMesh(pMesh); }

NxJoint* CTwPhysicsMgr::CreateJoint(const NxJointDesc& desc)
{
    if (!TwAssert(desc.isValid(), "JointDesc.isValid()"))
        return nullptr;
    NxJoint* pJoint = m_pCurrentScene->CreateJoint(desc);
    // The scene is remembered because another one may be selected by the time the joint is
    // released.
    if (pJoint)
        pJoint->userData = m_pCurrentScene;
    return pJoint;
}

CTwPhysicsJointBase* CTwPhysicsMgr::CreateJointFromInfo(CTwPhysicsActorBase* pActor1, CTwPhysicsActorBase* pActor2, const JointInfo& info,
                                                        const D3DXVECTOR3& anchor, int nKind, int nLevel)
{
    constexpr int nHumanRagdoll = 777;
    if (info.nType == PHYSICS_POINT_POINT)
        return CreateSphericalJoint(pActor1, pActor2, anchor, nKind, nLevel);
    // The human hinge is built without info; every other hinge receives it.
    if (info.nType == PHYSICS_HINGE)
        return nKind == nHumanRagdoll ? CreateHumanRevoluteJoint(pActor1, pActor2, anchor)
                                      : CreateRevoluteJoint(pActor1, pActor2, anchor, info);
    TwConsolePrint("Invalid Joint Type!");
    return nullptr;
}

// Null may be queued, as ReleaseQueuedJoints skips it.
void CTwPhysicsMgr::ReleaseJoint(NxJoint* pJoint) { m_JointRelease.push_back(pJoint); }

void CTwPhysicsMgr::ReleaseQueuedJoints()
{
    for (NxJoint* pJoint : m_JointRelease)
        if (pJoint)
            static_cast<NxScene*>(pJoint->userData)->ReleaseJoint(pJoint);
    m_JointRelease.clear();
}

// Case does not matter: "Default" finds "DEFAULT".
int CTwPhysicsMgr::GetGroupID(const char* szName)
{
    for (int i = 0; i < GROUP_COUNT; ++i)
        if (_stricmp(m_GroupNames[i].c_str(), szName) == 0)
            return i;
    return AddGroup(szName);
}

// An empty string marks a free slot. Known names are not looked up here, so adding one again takes
// a second slot, while GetGroupID goes on finding the lower one.
int CTwPhysicsMgr::AddGroup(const char* szName)
{
    std::string* pFree = std::find(std::begin(m_GroupNames), std::end(m_GroupNames), "");
    if (pFree == std::end(m_GroupNames))
        return -1;
    *pFree = szName;
    return int(pFree - m_GroupNames);
}

void CTwPhysicsMgr::SetGroupCollision(const char* szName1, const char* szName2, bool bEnable)
{
    const int nGroup1 = GetGroupID(szName1), nGroup2 = GetGroupID(szName2);
    if (TwAssert(nGroup1 != -1 && nGroup2 != -1, "No More Group."))
        m_pPhysicsSDK->SetGroupCollision(nGroup1, nGroup2, bEnable);
}

// Acts on the selected scene alone and passes the value on unscaled, as it is already in physics
// units.
void CTwPhysicsMgr::SetGravity(float y) { m_pCurrentScene->SetGravity({0, y, 0}); }
void CTwPhysicsMgr::SelectScene(int nScene) { m_pCurrentScene = m_pScene[nScene]; }

bool CTwPhysicsMgr::RaycastAny(D3DXVECTOR3 start, D3DXVECTOR3 end)
{
    const D3DXVECTOR3 from = start * GetPhysicsScale(), way = (end - start) * GetPhysicsScale();
    return m_pCurrentScene->RaycastStatic({from.x, from.y, from.z}, {way.x, way.y, way.z}, D3DXVec3Length(&way));
}

// Fills the process buffer while RenderDebug reads the render buffer, so collecting and drawing
// can work on different frames.
void CTwPhysicsMgr::CollectDebugGeometry(const NxDebugRenderable& data)
{
    const auto vertex = [](const NxVec3& p, DWORD nColor) {
        const float fScale = GetPhysicsInvScale();
        return DebugVertex{p.x * fScale, p.y * fScale, p.z * fScale, nColor};
    };
    DebugGeometry& geometry = m_DebugGeometry[GetProcessBufferIndex()];
    geometry.Points.clear();
    geometry.Lines.clear();
    geometry.Triangles.clear();
    for (const NxDebugPoint& point : data.points)
        geometry.Points.push_back(vertex(point.p, point.color));
    for (const NxDebugLine& line : data.lines)
        for (const NxVec3& p : {line.p0, line.p1})
            geometry.Lines.push_back(vertex(p, line.color));
    for (const NxDebugTriangle& triangle : data.triangles)
        for (const NxVec3& p : {triangle.p0, triangle.p1, triangle.p2})
            geometry.Triangles.push_back(vertex(p, triangle.color));
}

void CTwPhysicsMgr::RenderDebug()
{
    if (!m_bDebugRender)
        return;
    C3DDevice& device = *Kernel().GetDevice();
    D3DXMATRIX identity;
    D3DXMatrixIdentity(&identity);
    device.SetTexture(0, nullptr);
    device.SetVertexShader(nullptr);
    device.SetPixelShader(nullptr);
    device.SetFVF(D3DFVF_XYZ | D3DFVF_DIFFUSE);
    device.SetTransform(D3DTS_WORLD, &identity);
    device.SetRenderState(D3DRS_LIGHTING, FALSE);
    device.SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);

    // nMostAtOnce counts primitives, not vertices. With 9000 lines there are 18000 vertices, and
    // the calls start at 0, 8000 and 16000 with 4000, 4000 and 1000 lines. An empty list draws
    // nothing, so the step of 0 that empty points would give is not used.
    const auto draw = [&](D3DPRIMITIVETYPE type, const std::vector<DebugVertex>& vertices, size_t nCornersEach, size_t nMostAtOnce) {
        for (size_t nFirst = 0; nFirst < vertices.size(); nFirst += nMostAtOnce * nCornersEach) {
            const size_t nCount = std::min(vertices.size() - nFirst, nMostAtOnce * nCornersEach) / nCornersEach;
            device.DrawPrimitiveUP(type, UINT(nCount), &vertices[nFirst], sizeof(DebugVertex));
        }
    };
    const DebugGeometry& geometry = m_DebugGeometry[GetRenderBufferIndex()];
    draw(D3DPT_POINTLIST, geometry.Points, 1, geometry.Points.size());
    draw(D3DPT_LINELIST, geometry.Lines, 2, 4000);
    draw(D3DPT_TRIANGLELIST, geometry.Triangles, 3, 2000);

    // Both states end up on, whatever they were before the call.
    device.SetRenderState(D3DRS_LIGHTING, TRUE);
    device.SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
}
