// The object pool, its factories, effect templates and the world.
#include <algorithm>
#include "3ddevice.h"
#include "twani.h"
#include "twaniobject.h"
#include "twcamera.h"
#include "twclothobject.h"
#include "twdecal.h"
#include "twfxloadobject.h"
#include "twfxobject.h"
#include "twkernel.h"
#include "twlightobject.h"
#include "twlodworld.h"
#include "twmesh.h"
#include "twparticlepool.h"
#include "twphysicsactor.h"
#include "twskin.h"
#include "twskyboxobject.h"
#include "twslottable.h"
#include "twwater.h"
#include "twwaterobject.h"
#include "wintext.h"

namespace {

constexpr int FIRST_FREE_TEMPLATE = 300;   // those below are filled only by callers that name the slot

}

// Takes the first null slot, searching from m_nFirstFreeObject or, with bFromZero, from the fixed
// slots at the start of the pool. A full pool is reported and gives -1, which AddObject accepts.
int CTwKernel::FindEmptyObjectSlot(bool bFromZero)
{
    const auto first = m_ObjectPool.begin() + (bFromZero ? 0 : m_nFirstFreeObject);
    const auto found = std::find(first, m_ObjectPool.end(), nullptr);
    if (found != m_ObjectPool.end())
        return int(found - m_ObjectPool.begin());
    TwAssert(false, "Object Pool Overflow - Increase DEFAULT_TW_OBJECT_COUNT");
    return -1;
}

// Takes ownership in every case. With slot -1 the object is destroyed on return, which is why
// callers can pass the result of FindEmptyObjectSlot straight in. Any other slot must be empty,
// since the assignment would destroy its occupant.
int CTwKernel::AddObject(std::unique_ptr<CTwObject> pObject, int nSlot, const char* szTrace)
{
    if (nSlot == -1)
        return -1;
    // The mark is only where searches start, not a promise that the slot is free. Filling slot 40
    // while the mark is 40 moves it to 41, and if 41 is taken the next search simply walks on.
    if (nSlot == m_nFirstFreeObject)
        ++m_nFirstFreeObject;
    pObject->SetKernelPoolIndex(nSlot);
    m_ObjectPool[nSlot] = std::move(pObject);
    // CreateFXObject passes null here, because it writes a trace of its own that includes the
    // template.
    if (szTrace)
        TwTrace("%s : %d\n", szTrace, nSlot);
    return nSlot;
}

// The skin list is indexed without a test, so callers check HasSkin first. A missing mesh is
// reported and still returned as null, which callers have to handle.
CTwMesh* CTwKernel::GetSkinMesh(int nSkin) const
{
    CTwMesh* pMesh = GetMesh(m_pSkinList[nSkin]->GetMeshIndex());
    TwAssert(pMesh, "pMesh");
    return pMesh;
}

// With bEmpty the object gets no materials, even if nMesh names a real mesh. Otherwise a missing
// mesh fails before a slot is taken.
int CTwKernel::CreateStaticObject(int nMesh, bool bEmpty)
{
    CTwMesh* pMesh = GetMesh(nMesh);
    if (!pMesh && !bEmpty)
        return -1;
    const int nObject = AddObject(std::make_unique<CTwObject>(), FindEmptyObjectSlot(false), "CreateStaticObject");
    if (nObject != -1 && !bEmpty)
        m_ObjectPool[nObject]->InitMaterials(pMesh);
    return nObject;
}

int CTwKernel::CreateStaticObjectFromSkin(int nSkin)
{
    if (!HasSkin(nSkin))
        return -1;
    const int nObject = AddObject(std::make_unique<CTwObject>(), FindEmptyObjectSlot(false), "CreateStaticObjectFromSkin");
    // DressObject does nothing if the skin's mesh is missing; the object then stays in the pool
    // undressed and its index is still returned.
    if (nObject != -1)
        DressObject(nObject, nSkin);
    return nObject;
}

int CTwKernel::CreateWaterObjectFromSkin(int nSkin)
{
    if (!HasSkin(nSkin))
        return -1;
    const int nObject = AddObject(std::make_unique<CTwWaterObject>(), FindEmptyObjectSlot(false), "CreateWaterObjectFromSkin");
    if (nObject == -1)
        return -1;
    DressObject(nObject, nSkin);
    // The mesh is null when DressObject found none for the skin, and no water box is added in that
    // case.
    if (CTwMesh* pMesh = m_ObjectPool[nObject]->GetMesh())
        m_pWater->AddWaterBox(*pMesh->GetBox());
    return nObject;
}

int CTwKernel::CreateSkyBoxObjectFromSkin(int nSkin)
{
    if (!HasSkin(nSkin))
        return -1;
    // There is one current sky box at a time. The previous one goes first, so its slot can serve
    // the new one; an index of -1 makes this call do nothing. If a later step fails, the old sky
    // box is already gone.
    DeleteObject(CTwSkyBoxObject::GetCurrentIndex());
    const int nSlot = FindEmptyObjectSlot(true);
    // The sky box has to live in the fixed range. When that range is full, the search runs on into
    // the ordinary slots, and such a result is refused. A -1 passes this test and is caught after
    // AddObject.
    if (nSlot >= FIXED_OBJECT_COUNT)
        return -1;
    const int nObject = AddObject(std::make_unique<CTwSkyBoxObject>(), nSlot, "CreateSkyBoxObjectFromSkin");
    if (nObject == -1)
        return -1;
    CTwSkyBoxObject::SetCurrentIndex(nObject);
    DressObject(nObject, nSkin);
    return nObject;
}

int CTwKernel::CreateAniObject(int nMesh, int nAni)
{
    CTwMesh* pMesh = GetMesh(nMesh);
    CTwAni* pAni = GetAni(nAni);
    if (!pMesh || !pAni)
        return -1;
    auto pObject = std::make_unique<CTwAniObject>();
    // The object is complete before it enters the pool, which works here because neither call
    // needs its index.
    pObject->InitMaterials(pMesh);
    pObject->SetAnimationSet(pAni, nAni);
    const int nObject = AddObject(std::move(pObject), FindEmptyObjectSlot(false), "CreateAniObject");
    pMesh->BindAni(pAni);
    return nObject;
}

int CTwKernel::CreateAniObjectFromSkin(int nSkin, int nAni)
{
    CTwAni* pAni = GetAni(nAni);
    if (!HasSkin(nSkin) || !pAni)
        return -1;
    // Unlike CreateAniObject, the object enters the pool first, because ApplySkinToObject finds it
    // by index.
    const int nObject = AddObject(std::make_unique<CTwAniObject>(), FindEmptyObjectSlot(false), "CreateAniObjectFromSkin");
    if (nObject == -1)
        return -1;
    // The cast needs no check, as the slot was filled with this type just above.
    auto* pObject = static_cast<CTwAniObject*>(m_ObjectPool[nObject].get());
    if (CTwMesh* pMesh = GetSkinMesh(nSkin)) {
        pObject->InitMaterials(pMesh);
        pObject->SetAnimationSet(pAni, nAni);
        pMesh->BindAni(pAni);
        ApplySkinToObject(nObject, nSkin);
    }
    return nObject;
}

int CTwKernel::CreateClothObjectFromSkin(int nSkin, PHYSICS_DATA_CONTAINER* pPhysics, const D3DXMATRIX* pMatrix)
{
    if (!HasSkin(nSkin))
        return -1;
    const int nObject = AddObject(std::make_unique<CTwClothObject>(), FindEmptyObjectSlot(false), "CreateClothObjectFromSkin");
    if (nObject == -1)
        return -1;
    DressObject(nObject, nSkin);
    auto* pObject = static_cast<CTwClothObject*>(m_ObjectPool[nObject].get());
    pObject->SetBothMatrices(pMatrix);
    if (pObject->CreatePhysics(pPhysics))
        return nObject;
    // Without its physics the cloth is of no use, so the object is taken out again and the caller
    // sees a plain failure with no slot lost.
    DeleteObject(nObject);
    return -1;
}

int CTwKernel::CreateCameraObject(int nTargetTexture, float fLeft, float fTop, float fWidth, float fHeight, bool bLinked)
{
    // The slot is found first, so that no camera is constructed when the pool is full.
    const int nSlot = FindEmptyObjectSlot(false);
    if (nSlot == -1)
        return -1;
    std::unique_ptr<CTwCamera> pCamera;
    if (bLinked)
        pCamera = std::make_unique<CTwLinkedCamera>(nTargetTexture, fLeft, fTop, fWidth, fHeight);
    else
        pCamera = std::make_unique<CTwCamera>(nTargetTexture, fLeft, fTop, fWidth, fHeight);
    const int nObject = AddObject(std::move(pCamera), nSlot, "CreateCameraObject");
    // Linked cameras live in the pool but not in this list, so CreateParticleObject does not count
    // them among its eye positions.
    if (!bLinked)
        m_CameraList.push_back(nObject);
    return nObject;
}

int CTwKernel::CreateLightObject(int nType)
{
    const int nObject = AddObject(std::make_unique<CTwLightObject>(nType), FindEmptyObjectSlot(false), "CreateLightObject");
    if (nObject == -1)
        return -1;
    // Type 0 is handed to SetDirectionalLight and type 1 joins the point lights. A light of
    // another type only gets its place in the pool.
    if (nType == 0)
        SetDirectionalLight(nObject);
    else if (nType == 1)
        m_PointLights.Add(nObject);
    return nObject;
}

int CTwKernel::CreateFXObject(int nTemplate)
{
    if (nTemplate < 0 || nTemplate >= int(m_pFXTemplateList.size())) {
        TwDebugPrint("Error : CreateFXObject(%d) => Invalid FXTemplate Index!!", nTemplate);
        TwAssert(false, "Error : CreateFXObject => Invalid FXTemplate Index!!");
        return -1;
    }
    if (!TwAssert(m_pFXTemplateList[nTemplate], "Error : CreateFXObject => Invalid FXTemplate Data!!"))
        return -1;
    const int nObject = AddObject(std::make_unique<CTwFXObject>(), FindEmptyObjectSlot(false), nullptr);
    if (nObject != -1) {
        TwTrace("CreateFXObject & nFXTemplateIndex: %d , %d \n", nObject, nTemplate);
        // The elements are created once the effect holds its slot, so an object made along the way
        // cannot be given the same one.
        static_cast<CTwFXObject*>(m_ObjectPool[nObject].get())->CreateElements(m_pFXTemplateList[nTemplate]);
    }
    return nObject;
}

// The slot must already be filled. The materials are set up from the mesh before the skin is
// applied to them.
void CTwKernel::DressObject(int nObject, int nSkin)
{
    if (CTwMesh* pMesh = GetSkinMesh(nSkin)) {
        m_ObjectPool[nObject]->InitMaterials(pMesh);
        ApplySkinToObject(nObject, nSkin);
    }
}

// The full way to remove an object: it leaves processing, releases what it holds while its slot
// can still be looked up, and is then destroyed. An index of -1 is accepted, so callers can pass
// an unset index.
void CTwKernel::DeleteObject(int nObject)
{
    if (nObject == -1)
        return;
    SetObjectProcess(nObject, false);
    if (CTwObject* pObject = GetObject(nObject))
        pObject->Release();
    DestroyObject(nObject);
}

void CTwKernel::DestroyObject(int nObject)
{
    // An index of -1 is reported, while an empty slot is passed over quietly.
    if (!TwAssert(nObject != -1, "nObjectIndex != - 1") || !GetObject(nObject))
        return;
    // Whatever still names the slot would find the object that takes it next.
    std::erase(m_UpdateList, nObject);
    // A link names two objects, so both are compared: destroying 12 drops a link with nBuffer[0] 5
    // and nBuffer[2] 12, as well as an alpha change for 12. Device state commands are exempt
    // because they concern no object.
    std::erase_if(m_PreCommands, [nObject](const KERNEL_COMMAND& command) {
        const bool bNamesChild = command.nCommand == KERNEL_CMD_LINK_OBJECT && command.nBuffer[2] == nObject;
        return (command.nCommand != KERNEL_CMD_DEVICE_STATE && command.nBuffer[0] == nObject) || bNamesChild;
    });
    if (m_nDirectionalLight == nObject)
        m_nDirectionalLight = -1;
    // The mark may only move down, and never into the fixed range. With the mark at 500,
    // destroying ordinary slot 420 lowers it to 420, while destroying 600 leaves it alone, since a
    // search from 500 reaches 600 anyway.
    if (nObject >= FIXED_OBJECT_COUNT)
        m_nFirstFreeObject = std::min(m_nFirstFreeObject, nObject);
    m_ObjectPool[nObject].reset();
}

void CTwKernel::DeleteAllObjects()
{
    m_ProcessList.clear();
    ClearUpdateList();
    m_PreCommands.clear();
    // Effects hold objects of their own, so an object may go while another one is deleted.
    for (int i = 0; i < GetPoolSize(); ++i)
        if (m_ObjectPool[i])
            DeleteObject(i);
    // These lists hold pool indices, which would name other objects once the slots are filled
    // again.
    m_CameraList.clear();
    m_nCameraCount = 0;
    m_PointLights.Clear();
}

// Only the list entry goes; the camera object itself stays in the pool. An index that is not
// listed is ignored.
void CTwKernel::RemoveCamera(int nObject)
{
    const auto found = std::find(m_CameraList.begin(), m_CameraList.end(), nObject);
    if (found != m_CameraList.end())
        m_CameraList.erase(found);
}

intptr_t CTwKernel::SendObjectMessage(int nHandle, int nMessage, intptr_t p1, intptr_t p2, intptr_t p3)
{
    // The top four bits choose the receiver: 0x00000005 goes to object 5, 0x10000000 to the
    // kernel, and 0x80000000 is ignored without a report. The cast makes the shift unsigned, so -1
    // gives 15 and lands in the default case.
    switch (DWORD(nHandle) >> 28) {
    case 0:
        if (CTwObject* pObject = GetObject(nHandle))
            return pObject->ProcessMessage(nMessage, p1, p2, p3);
        return 0;
    case 1:
        // The message number becomes the query number, and p3 is not passed on.
        return QueryKernel(nMessage, p1, p2);
    case 8:
        return 0;
    default:
        TwAssert(false, "Error Invalid Handle!!");
        return 0;
    }
}

// File names are compared without regard to case, and empty slots are skipped.
int CTwKernel::FindFXTemplate(const char* szFile)
{
    for (size_t i = 0; i < m_pFXTemplateList.size(); ++i)
        if (m_pFXTemplateList[i] && _stricmp(m_pFXTemplateList[i]->GetFileName(), szFile) == 0)
            return int(i);
    return -1;
}

int CTwKernel::FindEmptyFXTemplateSlot()
{
    const int nSlot = FindEmpty(m_pFXTemplateList, FIRST_FREE_TEMPLATE);
    TwAssert(nSlot != -1, "No find empty FXTemplate slot!");
    return nSlot;
}

// With slot -1, a template already loaded from the same file is reused, and otherwise a free slot
// is chosen. With a named slot, the caller insists on that place. Returns the slot, or -1 on
// failure.
int CTwKernel::LoadFXTemplate(int nSlot, const char* szFile)
{
    if (!TwAssert(szFile, "Invalid FX Template File Name!"))
        return -1;
    if (nSlot == -1) {
        nSlot = FindFXTemplate(szFile);
        if (nSlot == -1)
            nSlot = FindEmptyFXTemplateSlot();
        if (nSlot == -1)
            return -1;
    }
    if (!TwAssert(nSlot >= 0 && nSlot < int(m_pFXTemplateList.size()), "nFXTemplateIndex>=0 && nFXTemplateIndex<600"))
        return -1;
    if (CTwFXTemplate* pTemplate = m_pFXTemplateList[nSlot]) {
        // A filled slot can only be shared by the same file; another name is refused and the
        // present template stays.
        if (!TwAssert(_stricmp(pTemplate->GetFileName(), szFile) == 0, "Index already used for a different FX Template"))
            return -1;
        pTemplate->AddRef();
        return nSlot;
    }
    auto pTemplate = std::make_unique<CTwFXTemplate>();
    // Until the slot takes it over, the unique_ptr owns the template and frees it if loading
    // fails.
    if (!pTemplate->Load(szFile))
        return -1;
    // Load has run since the slot was last looked at, so it is tested again; storing over an entry
    // would lose the pointer to it.
    if (!TwAssert(!m_pFXTemplateList[nSlot], "m_pFXTemplateList[nResultIndex] == 0"))
        return -1;
    m_pFXTemplateList[nSlot] = pTemplate.release();
    return nSlot;
}

CTwFXTemplate* CTwKernel::AddFXTemplateRef(int nSlot)
{
    if (!TwAssert(nSlot >= 0 && nSlot < int(m_pFXTemplateList.size()), "nIndex>=0 && nIndex<600") ||
        !TwAssert(m_pFXTemplateList[nSlot], "m_pFXTemplateList[nIndex]"))
        return nullptr;
    m_pFXTemplateList[nSlot]->AddRef();
    return m_pFXTemplateList[nSlot];
}

// A negative slot is ignored quietly, so an unset index may be released. A slot past the end or an
// empty one is reported. The slot is not emptied here; FreeUnusedFXTemplates does that through
// DestroyFXTemplate.
int CTwKernel::ReleaseFXTemplate(int nSlot)
{
    if (nSlot < 0 || !TwAssert(nSlot < int(m_pFXTemplateList.size()), "nIndex>=0 && nIndex<600") ||
        !TwAssert(m_pFXTemplateList[nSlot], "m_pFXTemplateList[nIndex]"))
        return 0;
    return m_pFXTemplateList[nSlot]->Release();
}

CTwFXTemplate* CTwKernel::GetFXTemplate(int nSlot)
{
    if (!TwAssert(nSlot >= 0 && nSlot < int(m_pFXTemplateList.size()), "Invalid FXTemplate Index!!"))
        return nullptr;
    // An empty slot is only reported; the caller still receives the null.
    TwAssert(m_pFXTemplateList[nSlot], "Can't reference at Invalid FXTemplate Index!!");
    return m_pFXTemplateList[nSlot];
}

void CTwKernel::DestroyFXTemplate(int nSlot)
{
    if (!TwAssert(nSlot >= 0 && nSlot < int(m_pFXTemplateList.size()), "Invalid FX Template Index!"))
        return;
    DestroyEntry(m_pFXTemplateList, nSlot);
}

void CTwKernel::DestroyAllFXTemplates() { DestroyEntries(m_pFXTemplateList); }

bool CTwKernel::IsFXTemplateInUse(const CTwFXTemplate* pTemplate)
{
    // Looks through the whole pool and compares addresses, so an effect counts for as long as its
    // object exists, playing or not.
    return std::any_of(m_ObjectPool.begin(), m_ObjectPool.end(), [pTemplate](const auto& pObject) {
        const auto* pEffect = ToKind<CTwFXObject>(pObject.get());
        return pEffect && pEffect->GetTemplate() == pTemplate;
    });
}

void CTwKernel::FlushFXTemplates()
{
    TwAssert(!IsRenderThread(), "!IsRenderThread()");
    // Particles go before templates. Those marked m_bEndWithEmitters are freed here even if nobody
    // released them, and after that none should be left in use.
    m_pParticles->FreeIf([](const CTwParticleObject& particle) { return particle.m_bReleased || particle.m_bEndWithEmitters; });
    TwAssert(m_pParticles->GetUsedCount() == 0, "nActiveParticleCount == 0");
    FreeUnusedFXTemplates();
}

void CTwKernel::FreeUnusedFXTemplates()
{
    ForEachUnused(m_pFXTemplateList, [this](int nSlot, const CTwFXTemplate& fx) {
        // An effect that still plays keeps its definition until it ends.
        if (!TwAssert(!IsFXTemplateInUse(&fx), "!IsFXTemplateInUse(m_pFXTemplateList[nTemplateIndex])"))
            return;
        // The name may be null, and printing a null string is undefined.
        const char* szName = fx.GetFileName();
        TwTrace("FlushFXTemplates: deleting FX template : %s (%d)\n", szName ? szName : "<unknown>", nSlot);
        DestroyFXTemplate(nSlot);
    });
}

int CTwKernel::CreateWorld(int nWidth, int nHeight, const short* pHeights, const char* const szTextures[6], const char* szLightMap,
                           const DWORD* pColors, const DWORD* pAttributes)
{
    // The old world is destroyed before the new one is built, so the two never exist side by side.
    // Assigning directly would construct the new one first.
    m_pWorld.reset();
    m_pWorld = std::make_unique<CTwLODWorld>(PATCH_CELLS, PATCH_CELLS);
    m_pWorld->Create(nWidth, nHeight, pHeights, szTextures, szLightMap, pColors, pAttributes);
    return 1;
}

CTwPhysicsActorBase* CTwKernel::CreateTerrainActor(int nWidth, int nHeight, const short* pHeights)
{
    // The kernel owns the actor; the returned pointer is borrowed and ends with the next call or
    // with DeleteWorld. Here the new actor is made before the old one is deleted.
    m_pTerrainActor.reset(CreateMeshActor(nWidth, nHeight, pHeights));
    return m_pTerrainActor.get();
}

void CTwKernel::DeleteWorld()
{
    m_pWorld.reset();
    m_pTerrainActor.reset();
}

float CTwKernel::GetWorldHeight(float x, float z, D3DXVECTOR3* pNormal)
{
    // Without a world the height is 0 and pNormal is not written.
    return m_pWorld ? m_pWorld->GetHeightAndNormal(x, z, pNormal) : 0;
}
float CTwKernel::GetWorldHeightAt(float x, float z) { return m_pWorld ? m_pWorld->GetHeight(x, z) : 0; }

float CTwKernel::GetWorldGridHeight(int nColumn, int nRow)
{
    if (!m_pWorld)
        return 0;
    const int nWidth = m_pWorld->GetCellsPerRow();
    // Heights belong to grid corners, one more per row than there are cells, so the upper limit
    // itself is valid. With 64 cells per row, column 70 becomes 64, and column 3 in row 2 reads
    // entry 3 + 2 * 65 = 133.
    nColumn = std::clamp(nColumn, 0, nWidth);
    nRow = std::clamp(nRow, 0, m_pWorld->GetCellsPerColumn());
    return m_pWorld->GetHeights()[nColumn + nRow * (nWidth + 1)];
}

void CTwKernel::ClearWater() { m_pWater->Clear(); }
bool CTwKernel::IsInWater(float x, float y, float z) { return m_pWater->IsInWater(x, y, z); }
float CTwKernel::GetWaterHeight() { return m_pWater->GetHeight(); }

void CTwKernel::AddDecal(float x, float z, int nTexture, float fRadius, int nLife, float fRotation, DWORD nColor, int nBlend)
{
    if (m_pDecalMgr)
        m_pDecalMgr->AddDecal(x, z, nTexture, fRadius, nLife, fRotation, nColor, nBlend);
}

void CTwKernel::ClearDecals()
{
    if (m_pDecalMgr)
        m_pDecalMgr->Clear();
}

void CTwKernel::SetRenderCallback(CTwRenderCallback* pCallback)
{
    // A callback should be cleared before another is set. The check only reports, and the new one
    // replaces the old. The pointer is merely stored, so the callback must outlive its
    // registration.
    TwAssert(!m_pRenderCallback, "Error!!");
    m_pRenderCallback = pCallback;
}

void CTwKernel::ClearRenderCallback()
{
    TwAssert(m_pRenderCallback, "Error!!");
    m_pRenderCallback = nullptr;
}

HRESULT CTwKernel::CreateEffectFromFile(const char* szPath, ID3DXEffectPool* pPool, ID3DXEffect** ppEffect)
{
    // The device takes the pool last, unlike this method.
    return m_pDevice->CreateEffectFromFile(szPath, ppEffect, pPool);
}
