// Empty bodies for the classes of physics, terrain, effects and particles whose sources are still to come, so that scenes can
// be drawn without them. Each group goes by itself once the source of that name exists.
#include "twclothobject.h"
#include "twfxloadobject.h"
#include "twfxobject.h"
#include "twlodworld.h"
#include "twparticle.h"
#include "twphysicsactor.h"
#include "twphysicsjoint.h"
#include "twphysicsmgr.h"
#include "twuserphysicsmgr.h"

#if !__has_include("../twphysicsmgr.cpp")
// The check for a source is made when this file is compiled, with paths relative to its own
// folder. After a source is added, this file has to be compiled again, or the linker meets two
// definitions of everything in that group. The pointer starts null, and CreatePhysicsMgr below
// hands back its object without storing it here.
CTwPhysicsMgrBase* s_pPhysicsMgr = nullptr;
CTwPhysicsJointBase* CTwNullPhysicsMgr::CreateJointFromInfo(CTwPhysicsActorBase*, CTwPhysicsActorBase*, const JointInfo&,
                                                            const D3DXVECTOR3&, int, int)
{
    // Neither actor nor the joint info is looked at, so null actors give a joint too, and each
    // call makes a new one.
    return new CTwNullPhysicsJoint;
}
CTwPhysicsMgrBase* CreatePhysicsMgr() { return new CTwNullPhysicsMgr; }
#endif

#if !__has_include("../twphysicsactor.cpp")
// Size and pose are dropped here: the actor made has no knowledge of where it was put or how large
// it was to be.
CTwPhysicsActorBase* CreateSphereActor(float, const D3DXMATRIX&) { return new CTwNullPhysicsActor; }
CTwPhysicsActorBase* CreateCapsuleActor(float, float, const D3DXMATRIX&) { return new CTwNullPhysicsActor; }
CTwPhysicsActorBase* CreateCapsuleBoneActor(float, float, const D3DXMATRIX&, const D3DXMATRIX&, const char*)
{
    return new CTwNullPhysicsActor;
}
CTwPhysicsActor::CTwPhysicsActor() {}
CTwPhysicsActor::~CTwPhysicsActor() {}
void CTwPhysicsActor::SetKinematic(bool) {}
void CTwPhysicsActor::SetGlobalPose(const D3DXMATRIX&) {}
void CTwPhysicsActor::SetGlobalPosition(const D3DXVECTOR3&) {}
void CTwPhysicsActor::UpdateFromParent(const D3DXMATRIX&) {}
void CTwPhysicsActor::GetGlobalPose(D3DXMATRIX&) {}
// Hands back the caller's own vector as it came: {1, 2, 3} goes in and {1, 2, 3} comes out.
// GetGlobalPose and GetWorldMatrix write nothing either, so a matrix that is read afterwards must
// be filled before the call.
D3DXVECTOR3& CTwPhysicsActor::GetGlobalPosition(D3DXVECTOR3& out) { return out; }
void CTwPhysicsActor::GetWorldMatrix(D3DXMATRIX&) {}
void CTwPhysicsActor::SetGroup(const char*) {}
void CTwPhysicsActor::AddImpulse(const D3DXVECTOR3&) {}
void CTwPhysicsActor::AddVelocity(const D3DXVECTOR3*, const D3DXVECTOR3*) {}
D3DXVECTOR3& CTwPhysicsActor::GetLinearVelocity(D3DXVECTOR3& out) { return out; }
void CTwPhysicsActor::Release() {}
void CTwPhysicsActor::SetUserData(void*) {}
void CTwPhysicsActor::SetSleep(bool) {}
CTwMeshActor::CTwMeshActor(int, int, const short*) {}
#endif

#if !__has_include("../twphysicsjoint.cpp")
CTwPhysicsJointBase* CreateRagdollJoint(CTwPhysicsActorBase*, CTwPhysicsActorBase*, const D3DXVECTOR3&, bool)
{
    return new CTwNullPhysicsJoint;
}
#endif

#if !__has_include("../twuserphysicsmgr.cpp")
CTwUserPhysicsMgr::~CTwUserPhysicsMgr() {}
void CTwUserPhysicsMgr::Update() {}
void CTwUserPhysicsMgr::Render(C3DDevice*) {}
void CTwUserPhysicsMgr::ReleaseRenderTargets() {}
#endif

#if !__has_include("../twclothobject.cpp")
CTwClothObject::CTwClothObject() {}
CTwClothObject::~CTwClothObject() {}
bool CTwClothObject::CreatePhysics(PHYSICS_DATA_CONTAINER*) { return false; }
void CTwClothObject::RebuildVertexDeclarations() {}
void CTwClothObject::ApplyLinkMatrices() {}
void CTwClothObject::Release() {}
int CTwClothObject::InitMaterials(CTwMesh*) { return 0; }
// The box is not written, so after false it still holds whatever the caller had in it.
bool CTwClothObject::GetBox(TwOBB*) { return false; }
bool CTwClothObject::UpdateLinks(float) { return false; }
void CTwClothObject::Render(C3DDevice*) {}
void CTwClothObject::RenderShadowMap(C3DDevice*) {}
// Gives 0 for each message number, and pointers passed as arguments are not followed.
intptr_t CTwClothObject::ProcessMessage(int, intptr_t, intptr_t, intptr_t) { return 0; }
// A free function that goes with this group: the source that replaces the group has to define it
// along with the class.
void FlushPendingPhysicsObjects() {}
#endif

#if !__has_include("../twhfworld.cpp")
CTwHFWorld::CTwHFWorld(int, int) {}
CTwHFWorld::~CTwHFWorld() {}
void CTwHFWorld::Render(C3DDevice*) {}
void CTwHFWorld::ReleaseResources() {}
void CTwHFWorld::Create(int, int, const short*, const char* const[6], const char*, const DWORD*, const DWORD*) {}
void CTwHFWorld::RestoreDeviceObjects() {}
bool CTwHFWorld::IsZoneVisible(int) { return false; }
// The ground is flat at height 0 everywhere, also outside the terrain's bounds.
float CTwHFWorld::GetHeight(float, float) const { return 0; }
// The normal is left unwritten, so a caller that uses it must give it a value beforehand.
float CTwHFWorld::GetHeightAndNormal(float, float, D3DXVECTOR3*) const { return 0; }
#endif

#if !__has_include("../twlodworld.cpp")
// The base gets sizes of 0 whatever was asked for. The two terrain groups are switched separately,
// so this constructor also has to link and run with the CTwHFWorld of a real source.
CTwLODWorld::CTwLODWorld(int, int) : CTwHFWorld(0, 0) {}
CTwLODWorld::~CTwLODWorld() {}
void CTwLODWorld::Render(C3DDevice*) {}
void CTwLODWorld::ReleaseResources() {}
void CTwLODWorld::Create(int, int, const short*, const char* const[6], const char*, const DWORD*, const DWORD*) {}
int CTwLODWorld::SetLightmap(const char*) { return -1; }
#endif

#if !__has_include("../twfxobject.cpp")
CTwFXObject::CTwFXObject() {}
void CTwFXObject::CreateElements(CTwFXTemplate*) {}
int CTwFXObject::SetPlayState(int, int) { return 0; }
void CTwFXObject::SetShow(bool) {}
void CTwFXObject::Release() {}
bool CTwFXObject::GetBox(TwOBB*) { return false; }
bool CTwFXObject::UpdateLinks(float) { return false; }
#endif

#if !__has_include("../twfxloadobject.cpp")
int CTwFXTemplate::Load(const char*) { return 0; }
void CTwFXTemplate::AddRef() {}
// No count is kept: two calls of AddRef and one of Release still give 0, and the template is not
// deleted here.
int CTwFXTemplate::Release() { return 0; }
#endif

#if !__has_include("../Effects/twfxelement.cpp") && !__has_include("../twfxelement.cpp")
// Either of two places may hold the source, and finding it in one of them is enough to drop this
// group.
CTwFXElement::~CTwFXElement() {}
void CTwFXElement::Process(DWORD, float) {}
int CTwFXElement::Load(CTwDataStream*) { return 0; }
#endif

#if !__has_include("../twparticle.cpp")
CTwParticleGroup::~CTwParticleGroup() {}
void CTwParticleGroup::AddRef() {}
int CTwParticleGroup::Release() { return 0; }
void CTwParticleGroup::SetFileName(const char*) {}
// Points to a literal, so the result is not null and stays valid after the group is gone. A name
// given to SetFileName is not kept.
const char* CTwParticleGroup::GetFileName() const { return ""; }
int CTwParticleGroup::Load(CTwDataStream*) { return 0; }
void CTwParticleGroup::CountParticles() {}
CTwParticleEmitter::~CTwParticleEmitter() {}
CTwParticleObject::~CTwParticleObject() {}
void CTwParticleObject::Reset() {}
void CTwParticleObject::SetGroup(CTwParticleGroup*) {}
void CTwParticleObject::SetMatrix(const D3DXMATRIX*) {}
void CTwParticleObject::SetStopFrame(int) {}
void CTwParticleObject::ShiftIterateBase(int, int) {}
// No particle object reports its end, so a loop that waits for this to turn true would not finish.
bool CTwParticleObject::IsFinished() const { return false; }
void CTwParticleObject::Render(C3DDevice*) {}
void InitParticleShader() {}
void ReleaseParticleShader() {}
void SetParticleShaderGlobals() {}
#endif
