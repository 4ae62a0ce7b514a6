// The slots of shared, file-backed resources, and the folders that they are loaded from.
#include <algorithm>
#include <cstring>
#include <filesystem>
#include <utility>
#include "3ddevice.h"
#include "twani.h"
#include "twanicache.h"
#include "twdiagnostics.h"
#include "twfileio.h"
#include "twfilepath.h"
#include "twkernel.h"
#include "twmaterial.h"
#include "twmemorystream.h"
#include "twmesh.h"
#include "twimplmaterial.h"
#include "twobject.h"
#include "twparticlepool.h"
#include "twprofile.h"
#include "twskin.h"
#include "twslottable.h"
#include "twstringpool.h"
#include "twtexture.h"
#include "winpath.h"
#include "winsystem.h"
#include "wintext.h"

namespace {

// FindEmptyParticleGroupSlot and LoadParticleGroup both pass this number on, so automatic placing
// stays out of slots 0 to 299.
constexpr int FIRST_FREE_GROUP = 300;   // those below are filled only by callers that name the slot

// These texts are used both by the searches for an empty slot and by the FindPlace calls, so a
// full table reads the same in the log whichever way it was met.
constexpr char NO_MESH_SLOT[] = "0 && \"No find mesh slot!!\"";
constexpr char NO_ANI_SLOT[] = "0 && \"No find ani slot!\"";
constexpr char NO_GROUP_SLOT[] = "0 && \"No find particle group slot!\"";

/// Notes in the memory log how much memory a load takes, from its start to its end.
class LoadingStep
{
public:
    // Begin and End are tied to the life of the object, so a load that returns early on a failure
    // still closes its entry in the log.
    explicit LoadingStep(const std::string& name) { CTwMemLog::Begin(name.c_str()); }
    ~LoadingStep() { CTwMemLog::End(); }
    // A copy would call End a second time for a single Begin.
    LoadingStep(const LoadingStep&) = delete;
    LoadingStep& operator=(const LoadingStep&) = delete;
};

// Free physical memory of the whole machine, so a difference between two calls also takes in what
// other programs did meanwhile.
DWORD GetFreeMemory()
{
    MEMORYSTATUS status;
    GlobalMemoryStatus(&status);
    return status.dwAvailPhys;
}

/// Whether two files lie beside each other and differ only in the letter case of their names.
bool AreTwins(const char* szA, const char* szB)
{
    // Whole paths are compared, so files in differently named folders are not twins. Wood.dds and
    // wood.dds in one folder are twins where the disk holds two files, but not where both names
    // lead to the same one. The error code keeps a failed check from throwing, and such a failure
    // counts as no twins.
    std::error_code error;
    return std::strcmp(szA, szB) != 0 && _stricmp(szA, szB) == 0 &&
           !std::filesystem::equivalent(ToLinuxPath(szA), ToLinuxPath(szB), error) && !error;
}

/// Slot of the resource whose file has this name in any letter case, in whatever folder, but for the twins of the file itself.
template <class List>
int FindFileAnyCase(const List& list, const std::string& path)
{
    // Only the file name takes part in the match: with a\Wood.dds loaded, a request for b\wood.dds
    // finds its slot. Callers then report the differing path through NoteOtherFile.
    const char* szName = TwGetFileName(path.c_str());
    const auto isIt = [&](const auto* pResource) {
        // The null test has to come first, because the lists have gaps where slots are empty.
        return pResource && IsForAll(*pResource) && _stricmp(pResource->GetFileName(), szName) == 0 &&
               !AreTwins(pResource->GetName(), path.c_str());
    };
    // A path without a file name, such as one that ends in its folder, matches nothing and gives
    // -1.
    const auto found = *szName ? std::find_if(list.begin(), list.end(), isIt) : list.end();
    return found == list.end() ? -1 : int(found - list.begin());
}

// The caches know a set only by its slot number. Without this, a set loaded later into the same
// slot could be given poses of the one before it.
void ForgetPoses(int nAni)
{
    g_SmallAniCache.RemoveSlot(nAni);
    g_LargeAniCache.RemoveSlot(nAni);
}

}

// A request for one load: LoadOwnTexture sets it, and LoadTextureOfType reads and clears it in one
// step.
bool g_bForceLoadTexture = false;

// Resources of all kinds

void CTwKernel::FlushResources()
{
    // The order goes from the holders to what they hold. If skins and groups were flushed before
    // the commands and templates, those still held by them would stay loaded until the next flush.
    ProcessPostCommands();     // deleted particles hold their groups until then
    FreeUnusedFXTemplates();   // which hold skins and groups
    FreeUnusedParticleGroups();
    // Skins, animation sets, particle groups and vertex declarations need a flush because their
    // release methods only lower the count. Meshes, materials and textures need none here:
    // DeleteMesh, ReleaseMaterial and ReleaseTexture empty the slot themselves when the count runs
    // out.
    FlushSkins();
    FlushAnis();
    FlushVertexDeclarations();
    // The noted pairs may name resources that the flushes above have just destroyed.
    m_OtherFiles.clear();
    TwReadFilesAnew();
}

// Called when a request was met with a resource that is already loaded, to record that the path
// asked for stands for the path that was loaded.
void CTwKernel::NoteOtherFile(const std::string& path, const char* szLoaded)
{
    // The comparison is exact, so a path that differs only in letter case is noted too.
    if (path != szLoaded)
        m_OtherFiles.emplace(path, szLoaded);
}

// Meshes

int CTwKernel::FindMesh(const char* szFile) { return FindFile(m_pMeshList, szFile); }

// A full table still gives -1 after the assert, so callers have to test the result, as LoadOwnMesh
// does.
int CTwKernel::FindEmptyMeshSlot()
{
    const int nSlot = FindEmpty(m_pMeshList);
    TwAssert(nSlot != -1, NO_MESH_SLOT);
    return nSlot;
}

CTwMesh* CTwKernel::GetMesh(int nSlot) const { return GetEntry(m_pMeshList, nSlot); }

// Takes one of three ways: a mesh of its own while m_bLoadOwn is set, a slot that already holds
// the file, or a fresh load into the slot that FindPlace chose.
int CTwKernel::LoadMesh(int nSlot, const char* szFile)
{
    TwAssert(nSlot < int(m_pMeshList.size()), "nIndex < 1000");
    // LoadOwnSkin sets this flag while it loads. The slot asked for is then disregarded and an
    // empty one is taken.
    if (m_bLoadOwn)
        return LoadOwnMesh(szFile);
    const FilePlace place = FindPlace(m_pMeshList, nSlot, szFile, 0, NO_MESH_SLOT, "false && \"Different mesh already in mesh slot\"");
    if (place.nSlot == -1)
        return -1;
    if (!place.bShared)
        return LoadMeshFile(place.nSlot, szFile);
    NoteOtherFile(GetFullName(szFile), m_pMeshList[place.nSlot]->GetName());
    return place.nSlot;
}

// Does not look for a mesh already loaded from the file, so two calls with one name fill two
// slots.
int CTwKernel::LoadOwnMesh(const char* szFile)
{
    const int nSlot = FindEmptyMeshSlot();
    if (nSlot == -1 || LoadMeshFile(nSlot, szFile) == -1)
        return -1;
    m_pMeshList[nSlot]->SetShared(false);
    return nSlot;
}

// The slot must be valid and empty, since a pointer already in it would be overwritten without
// being released.
int CTwKernel::LoadMeshFile(int nSlot, const char* szFile)
{
    const std::string fullName = GetFullName(szFile);
    const CTwFileData file(fullName.c_str());
    if (!file)
        return -1;
    auto* pMesh = new CTwMesh;
    pMesh->SetName(fullName.c_str());
    // The mesh goes into its slot before it is loaded, unlike animation sets and skins, so GetMesh
    // can reach it during Load. A failed load therefore has to undo both the object and the slot.
    m_pMeshList[nSlot] = pMesh;
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    if (pMesh->Load(&stream))
        return nSlot;
    pMesh->Release();
    m_pMeshList[nSlot] = nullptr;
    return -1;
}

// Gives back one reference. The slot is emptied only when none is left, so other users of the mesh
// keep it.
void CTwKernel::DeleteMesh(int nSlot)
{
    CTwMesh* pMesh = GetMesh(nSlot);
    if (!pMesh)
        return;
    // The name is traced before the release, as the mesh may be gone after it.
    TwTrace("DeleteMesh : [%s]\n", pMesh->GetFileName());
    const int nReferences = pMesh->Release();
    if (nReferences < 1)
        m_pMeshList[nSlot] = nullptr;
    TwTrace("Reference Count : %d\n", nReferences);
}

void CTwKernel::DestroyMesh(int nSlot)
{
    CTwMesh* pMesh = GetMesh(nSlot);
    if (!pMesh)
        return;
    // Gives back all references, whoever holds them: with a count of 3, Release returns 2, 1 and
    // 0, and the loop ends. Holders must not use or release the mesh afterwards.
    while (pMesh->Release() > 0)
        ;
    m_pMeshList[nSlot] = nullptr;
}

void CTwKernel::DestroyAllMeshes()
{
    for (size_t i = 0; i < m_pMeshList.size(); ++i)
        DestroyMesh(int(i));
}

void CTwKernel::ReloadMeshes()
{
    // All meshes are read again before the first object is refreshed, so an object never refreshes
    // from a mesh whose file is still to be read.
    for (CTwMesh* pMesh : m_pMeshList)
        if (pMesh)
            pMesh->LoadFile();
    for (const auto& pObject : m_ObjectPool)
        if (pObject)
            pObject->RefreshMesh();
}

// Animation sets

int CTwKernel::FindAni(const char* szFile) { return FindFile(m_pAniList, szFile); }

int CTwKernel::FindEmptyAniSlot()
{
    const int nSlot = FindEmpty(m_pAniList);
    TwAssert(nSlot != -1, NO_ANI_SLOT);
    return nSlot;
}

CTwAni* CTwKernel::GetAni(int nSlot) const { return GetEntry(m_pAniList, nSlot); }

// The set enters its slot only after a full load, and the unique_ptr frees it on each earlier
// return. For a set that is already loaded, bRoot has no effect: the set is shared as it was first
// loaded.
int CTwKernel::LoadAni(int nSlot, const char* szFile, bool bRoot)
{
    TwAssert(nSlot == -1, "nIndex == -1");
    const FilePlace place =
        FindPlace(m_pAniList, nSlot, szFile, 0, NO_ANI_SLOT, "false && \"Different animation already in animation slot\"");
    if (place.nSlot == -1)
        return -1;
    const std::string fullName = GetFullName(szFile);
    if (place.bShared) {
        NoteOtherFile(fullName, m_pAniList[place.nSlot]->GetPath());
        return place.nSlot;
    }
    // Begun only after the check for sharing, so the memory log holds real loads and not mere
    // lookups.
    const LoadingStep log(std::string("Load Ani ") + szFile);
    const CTwFileData file(fullName.c_str());
    if (!file)
        return -1;
    auto pAni = std::make_unique<CTwAni>();
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    if (!pAni->Load(&stream, bRoot)) {
        // Told only for a file that was opened but could not be understood; one that could not be
        // opened has returned above.
        TwTellFile("Load ani fail %s", fullName.c_str());
        return -1;
    }
    pAni->SetPath(fullName.c_str());
    m_pAniList[place.nSlot] = pAni.release();
    return place.nSlot;
}

// Only the count drops here. The set stays in its slot until FlushAnis destroys it. A negative
// slot is ignored quietly, while an empty one raises the assert.
void CTwKernel::ReleaseAni(int nSlot)
{
    if (nSlot >= 0 && TwAssert(GetAni(nSlot), "m_pAniList[ nAniIndex ]"))
        m_pAniList[nSlot]->Release();
}

void CTwKernel::FlushAnis()
{
    ForEachUnused(m_pAniList, [this](int nSlot, const CTwAni& ani) {
        // The trace comes first because ani refers to the very object that the next line destroys.
        TwTrace("FlushAnis: deleting ani : %s (%d)\n", ani.GetFileName(), nSlot);
        DestroyAni(nSlot);
    });
}

// The way to remove a single set: calling DestroyEntry alone would leave its poses in the caches
// under a slot number that can be used again.
void CTwKernel::DestroyAni(int nSlot)
{
    DestroyEntry(m_pAniList, nSlot);
    ForgetPoses(nSlot);
}

void CTwKernel::DestroyAllAnis()
{
    // Goes slot by slot through DestroyAni, where other kinds use DestroyEntries, so that the
    // cached poses go as well.
    for (size_t i = 0; i < m_pAniList.size(); ++i)
        if (m_pAniList[i])
            DestroyAni(int(i));
}

int CTwKernel::GetAniCount(int nSlot)
{
    const CTwAni* pAni = GetAni(nSlot);
    return pAni ? pAni->GetAniCount() : 0;
}

void CTwKernel::RemoveAniBone(int nAni, int nBone)
{
    if (!TwAssert(GetAni(nAni), "m_pAniList[nAniIndex]"))
        return;
    // Poses cached before this were made with the bone still present, so they must be dropped
    // along with the change.
    m_pAniList[nAni]->RemoveBone(nBone);
    ForgetPoses(nAni);
}

// Effect materials

int CTwKernel::FindMaterial(const char* szFile) { return FindFile(m_pMaterialList, szFile); }
int CTwKernel::FindEmptyMaterialSlot() { return FindEmpty(m_pMaterialList); }
CTwMaterial* CTwKernel::GetMaterial(int nSlot) const { return GetEntry(m_pMaterialList, nSlot); }

// A material that is already loaded gets one more reference, and bBind then binds it at once; for
// a new one, bBind is handed on to Load.
int CTwKernel::LoadMaterial(const char* szFile, bool bBind)
{
    int nSlot = FindMaterial(szFile);
    if (nSlot != -1) {
        m_pMaterialList[nSlot]->AddRef();
        if (bBind)
            m_pMaterialList[nSlot]->Bind();
        return nSlot;
    }
    nSlot = FindEmptyMaterialSlot();
    if (!szFile || !TwAssert(nSlot != -1, "nIndex!=-1"))
        return -1;
    const std::string fullName = GetFullName(szFile);
    auto pMaterial = std::make_unique<CTwMaterial>();
    // Zero means success here. The loaders differ: a mesh, animation set or particle group returns
    // nonzero on success, and a skin returns -1 on failure.
    if (pMaterial->Load(fullName.c_str(), bBind) != 0)
        return -1;
    m_pMaterialList[nSlot] = pMaterial.release();
    return nSlot;
}

// Empties the slot as soon as the last reference is gone, so the slot may soon hold another
// material.
void CTwKernel::ReleaseMaterial(int nSlot)
{
    if (GetMaterial(nSlot) && m_pMaterialList[nSlot]->Release() == 0)
        m_pMaterialList[nSlot] = nullptr;
}

// Returns the number it was given, whether or not the slot held anything.
int CTwKernel::DestroyMaterial(int nSlot)
{
    DestroyEntry(m_pMaterialList, nSlot);
    return nSlot;
}

void CTwKernel::DestroyAllMaterials() { DestroyEntries(m_pMaterialList); }

int CTwKernel::ReloadMaterial(int nSlot)
{
    CTwMaterial* pMaterial = GetMaterial(nSlot);
    if (!pMaterial)
        return E_FAIL;
    // The objects are refreshed even when the reload fails, since what they took from the material
    // before may no longer fit. The result of the reload is still what the caller gets.
    const int nResult = pMaterial->Reload();
    for (const auto& pObject : m_ObjectPool)
        if (pObject)
            pObject->RefreshMaterial(nSlot);
    return nResult;
}

void CTwKernel::LinkMaterials()
{
    for (const DWORD bAlphaTest : {FALSE, TRUE}) {   // it belongs to the program; most effects are drawn in one way, skins in both
        // The state must be set before the programs are linked, as it is part of them. With 40
        // materials this makes 80 calls of LinkPrograms, and alpha testing is left switched on at
        // the end.
        m_pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, bAlphaTest);
        for (CTwMaterial* pMaterial : m_pMaterialList)
            if (pMaterial)
                pMaterial->LinkPrograms();
    }
}

void CTwKernel::OnLostMaterials()
{
    // Empty slots need no test: ReloadMaterial returns E_FAIL for them, and that is ignored here.
    for (int i = 0; i < int(m_pMaterialList.size()); ++i)
        ReloadMaterial(i);
}

// Vertex declarations

int CTwKernel::FindVertexDeclaration(const D3DVERTEXELEMENT9* pElements)
{
    // Declarations have no file name, so they are told apart by their elements alone.
    for (size_t i = 0; i < m_pVertexDeclList.size(); ++i)
        if (m_pVertexDeclList[i] && m_pVertexDeclList[i]->IsSame(pElements))
            return int(i);
    return -1;
}

int CTwKernel::FindEmptyVertexDeclSlot() { return FindEmpty(m_pVertexDeclList); }
CTwVertexDeclaration* CTwKernel::GetVertexDeclaration(int nSlot) const { return GetEntry(m_pVertexDeclList, nSlot); }

// Equal element lists share one slot and add a reference to it, so each successful call needs its
// own ReleaseVertexDeclaration.
int CTwKernel::CreateVertexDeclaration(const D3DVERTEXELEMENT9* pElements)
{
    int nSlot = FindVertexDeclaration(pElements);
    if (nSlot != -1) {
        m_pVertexDeclList[nSlot]->AddRef();
        return nSlot;
    }
    nSlot = FindEmptyVertexDeclSlot();
    if (!TwAssert(nSlot != -1, "nIndex != -1"))
        return -1;
    auto pDeclaration = std::make_unique<CTwVertexDeclaration>();
    if (!TwAssert(SUCCEEDED(pDeclaration->Create(pElements)), "0 && \"Failed Create Vertex Declaration\""))
        return -1;
    m_pVertexDeclList[nSlot] = pDeclaration.release();
    return nSlot;
}

void CTwKernel::SetVertexDeclaration(int nSlot)
{
    // With an empty slot the device keeps the declaration it had before.
    if (TwAssert(GetVertexDeclaration(nSlot), "m_pVertexDeclList[nIndex]"))
        m_pDevice->SetVertexDeclaration(m_pVertexDeclList[nSlot]->GetDeclaration());
}

// Lowers the count but leaves the declaration in its slot, ready to be found again until
// FlushVertexDeclarations runs.
void CTwKernel::ReleaseVertexDeclaration(int nSlot)
{
    if (nSlot >= 0 && TwAssert(GetVertexDeclaration(nSlot), "m_pVertexDeclList[nIndex]"))
        m_pVertexDeclList[nSlot]->Release();
}

void CTwKernel::FlushVertexDeclarations()
{
    ForEachUnused(m_pVertexDeclList, [this](int nSlot, const CTwVertexDeclaration&) {
        TwTrace("FlushVertexDeclarations: deleting VertexDeclaraion(%d)\n", nSlot);
        DestroyEntry(m_pVertexDeclList, nSlot);
    });
}

void CTwKernel::OnResetVertexDeclarations()
{
    // Declarations are made again inside their objects, so the slot numbers held elsewhere stay
    // good.
    for (CTwVertexDeclaration* pDeclaration : m_pVertexDeclList)
        if (pDeclaration)
            pDeclaration->Recreate();
}

// Textures

int CTwKernel::FindTexture(const char* szFile) { return szFile ? FindFileAnyCase(m_pTextureList, GetFullName(szFile)) : -1; }
// Has no assert of its own, unlike the searches for meshes and animation sets; the callers that
// fill the slot check for -1.
int CTwKernel::FindEmptyTextureSlot() { return FindEmpty(m_pTextureList); }

// Common path of plain, cube and volume textures. With bInFolder the name is completed by
// GetFullName; without it, the name is used as it was given.
int CTwKernel::LoadTextureOfType(const char* szFile, int nType, DWORD nUsage, bool bInFolder)
{
    if (!szFile)
        return -1;
    // The exchange must stand first. If m_bLoadOwn came before it, a true value there would skip
    // the exchange, and the flag would stay set for some later texture.
    const bool bOwn = std::exchange(g_bForceLoadTexture, false) || m_bLoadOwn;
    const std::string name = bInFolder ? GetFullName(szFile) : szFile;
    // An own texture skips the search and is always read from its file. Type and usage take no
    // part in the search, so a shared texture keeps those of its first load.
    const int nSlot = bOwn ? -1 : FindFileAnyCase(m_pTextureList, name);
    if (nSlot == -1) {
        const int nNew = LoadTextureFile(szFile, name, nType, nUsage);
        // Marked at once, because FindFileAnyCase asks IsForAll before it hands a slot to another
        // caller.
        if (nNew != -1)
            m_pTextureList[nNew]->SetShared(!bOwn);
        return nNew;
    }
    NoteOtherFile(name, m_pTextureList[nSlot]->GetName());
    m_pTextureList[nSlot]->AddRef();
    return nSlot;
}

int CTwKernel::LoadTextureFile(const char* szFile, const std::string& fullName, int nType, DWORD nUsage)
{
    // Picked by nType, so the rows must stay in the order of the values of PLAIN, CUBE and VOLUME,
    // which have to be 0, 1 and 2.
    static constexpr struct
    {
        const char *szLog, *szFailure;
    } texts[] = {{"Load Texture : ", "%s Texture File Not Found!!"},
                 {"Load cube texture : ", "%s Cube Texture File Not Found!!"},
                 {"Load volume texture : ", "%s Volume Texture File Not Found!!"}};

    const int nSlot = FindEmptyTextureSlot();
    if (!TwAssert(nSlot != -1, "nIndex!=-1"))
        return -1;
    const LoadingStep log(std::string(texts[nType].szLog) + szFile);
    auto pTexture = std::make_unique<CTwTexture>();
    if (FAILED(pTexture->Load(m_pDevice.get(), fullName.c_str(), nType, nUsage))) {
        TwTellFile(texts[nType].szFailure, fullName.c_str());
        return -1;
    }
    m_pTextureList[nSlot] = pTexture.release();
    return nSlot;
}

int CTwKernel::LoadTexture(const char* szFile, DWORD nUsage, bool bInFolder)
{
    return LoadTextureOfType(szFile, CTwTexture::PLAIN, nUsage, bInFolder);
}

int CTwKernel::LoadOwnTexture(const char* szFile, DWORD nUsage)
{
    // Set directly before the load, so that no other texture takes the request.
    g_bForceLoadTexture = true;
    return LoadTexture(szFile, nUsage);
}

int CTwKernel::LoadCubeTexture(const char* szFile) { return LoadTextureOfType(szFile, CTwTexture::CUBE, 0, true); }
int CTwKernel::LoadVolumeTexture(const char* szFile) { return LoadTextureOfType(szFile, CTwTexture::VOLUME, 0, true); }

// The number of levels is accepted but not used. The texture gets no name here; SetTextureName can
// give it one.
int CTwKernel::CreateTexture(int nWidth, int nHeight, int /*nLevels*/, DWORD nUsage, D3DFORMAT format)
{
    const int nSlot = FindEmptyTextureSlot();
    if (!TwAssert(nSlot != -1, "nIndex != -1"))
        return -1;
    auto pTexture = std::make_unique<CTwTexture>();
    // Direct3D demands that textures in the default pool be released before a device reset, for
    // which ReleaseTextureResources goes through the slots.
    if (FAILED(pTexture->CreateTexture(m_pDevice.get(), nWidth, nHeight, nUsage, format, D3DPOOL_DEFAULT)))
        return -1;
    m_pTextureList[nSlot] = pTexture.release();
    return nSlot;
}

IDirect3DBaseTexture9* CTwKernel::GetTexture(int nSlot) const
{
    const CTwTexture* pTexture = GetEntry(m_pTextureList, nSlot);
    return pTexture ? pTexture->GetTexture() : nullptr;
}

// An empty slot gives E_FAIL and leaves the stage as it was.
HRESULT CTwKernel::SetTexture(int nStage, int nSlot)
{
    if (!TwAssert(GetEntry(m_pTextureList, nSlot), "m_pTextureList[nTextureIndex]"))
        return E_FAIL;
    return m_pDevice->SetTexture(nStage, GetTexture(nSlot));
}

// The size is that of the top level, and 0 by 0 stands for an empty slot.
TwTextureInfo CTwKernel::GetTextureInfo(int nSlot)
{
    const CTwTexture* pTexture = GetEntry(m_pTextureList, nSlot);
    if (!pTexture)
        return {0, 0};
    const SIZE size = pTexture->GetSize(0);
    return {int(size.cx), int(size.cy)};
}

// Both pointers must be valid, as both are written even when the slot is empty.
void CTwKernel::GetTextureSize(int nSlot, int* pWidth, int* pHeight)
{
    const TwTextureInfo info = GetTextureInfo(nSlot);
    *pWidth = info.nWidth;
    *pHeight = info.nHeight;
}

// Null for an empty slot, so test the result before using it as text.
const char* CTwKernel::GetTextureName(int nSlot)
{
    const CTwTexture* pTexture = GetEntry(m_pTextureList, nSlot);
    return pTexture ? pTexture->GetFileName() : nullptr;
}

void CTwKernel::SetTextureName(int nSlot, const char* szName)
{
    if (CTwTexture* pTexture = GetEntry(m_pTextureList, nSlot))
        pTexture->SetName(szName);
}

void CTwKernel::AddTextureRef(int nSlot)
{
    if (CTwTexture* pTexture = GetEntry(m_pTextureList, nSlot))
        pTexture->AddRef();
}

// Must be called once for each reference taken by a load or by AddTextureRef; the last call
// empties the slot.
void CTwKernel::ReleaseTexture(int nSlot)
{
    CTwTexture* pTexture = GetEntry(m_pTextureList, nSlot);
    if (pTexture && pTexture->Release() == 0)
        m_pTextureList[nSlot] = nullptr;
}

void CTwKernel::DestroyTexture(int nSlot) { DestroyEntry(m_pTextureList, nSlot); }

// Finds the texture as FindTexture does, without regard to the folder, so the one destroyed may
// come from another folder than the name suggests. The result is -1 if none matched.
int CTwKernel::DestroyTextureByName(const char* szFile)
{
    const int nSlot = FindTexture(szFile);
    DestroyTexture(nSlot);
    return nSlot;
}

void CTwKernel::DestroyAllTextures() { DestroyEntries(m_pTextureList); }

// The CTwTexture objects stay in their slots with their names and counts. ReloadTextures can then
// fill them again, and slot numbers held elsewhere remain good.
void CTwKernel::ReleaseTextureResources()
{
    for (CTwTexture* pTexture : m_pTextureList)
        if (pTexture)
            pTexture->ReleaseTexture();
}

void CTwKernel::ReloadTextures()
{
    for (int i = 0; i < int(m_pTextureList.size()); ++i)
        ReloadTexture(i);
}

void CTwKernel::ReloadTexture(int nSlot)
{
    if (CTwTexture* pTexture = GetEntry(m_pTextureList, nSlot))
        pTexture->Reload(m_pDevice.get());
}

// Skins

int CTwKernel::FindSkin(const char* szFile) { return szFile ? FindFileAnyCase(m_pSkinList, GetFullName(szFile)) : -1; }
int CTwKernel::FindEmptySkinSlot() { return FindEmpty(m_pSkinList); }

// Does not look for the file in other slots: with -1 it reads a new copy each time. ShareSkin is
// the method that searches first.
int CTwKernel::LoadSkin(int nSlot, const char* szFile)
{
    if (!szFile || nSlot >= int(m_pSkinList.size()))
        return -1;
    // Only -1 asks for an empty slot; other negative numbers end at the check below.
    if (nSlot == -1)
        nSlot = FindEmptySkinSlot();
    if (!TwAssert(nSlot >= 0, "nSkinIndex != -1 && \"No empty skin slot!!\""))
        return -1;
    // A filled slot is shared as it is, without comparing its file with szFile.
    if (m_pSkinList[nSlot]) {
        m_pSkinList[nSlot]->AddRef();
        return nSlot;
    }
    // Measured before the file is read, so that the difference taken at the end spans the whole
    // load.
    const DWORD nAvailable = GetFreeMemory();
    const std::string fullName = GetFullName(szFile);
    const LoadingStep log(std::string("Load skin ") + szFile);
    const CTwFileData file(fullName.c_str());
    if (!file)
        return -1;
    // What the skin names lies beside it.
    PushDirectoryOfFile(fullName.c_str());
    auto pSkin = std::make_unique<CTwSkin>();
    pSkin->SetName(fullName.c_str());
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    const int nResult = pSkin->Load(&stream);
    // Comes before the result is looked at, so the former folder returns after a failed load as
    // well.
    PopDirectory();
    if (nResult == -1)
        return -1;
    // If 500 bytes were free before and 420 after, the skin is noted with 80. When other programs
    // free memory meanwhile, the difference can come out negative.
    pSkin->m_nMemory = int(nAvailable - GetFreeMemory());
    m_pSkinList[nSlot] = pSkin.release();
    return nSlot;
}

int CTwKernel::LoadOwnSkin(int nSlot, const char* szFile)
{
    // While this is set, LoadMesh and LoadTextureOfType read separate copies, so what is loaded
    // along with the skin is not shared with others. It must be cleared again whether or not the
    // load succeeds.
    m_bLoadOwn = true;
    const int nSkin = LoadSkin(nSlot, szFile);
    m_bLoadOwn = false;
    if (nSkin != -1)
        m_pSkinList[nSkin]->SetShared(false);
    return nSkin;
}

// Either way the caller ends up with one reference: a found skin gets it from GetSkin, and a new
// one comes with its first.
int CTwKernel::ShareSkin(const char* szFile)
{
    const int nSlot = FindSkin(szFile);
    if (nSlot == -1)
        return LoadSkin(-1, szFile);
    NoteOtherFile(GetFullName(szFile), m_pSkinList[nSlot]->GetName());
    GetSkin(nSlot);
    return nSlot;
}

// Hands nothing back; it only adds a reference, or notes in the debug output why it could not.
void CTwKernel::GetSkin(int nSlot)
{
    if (nSlot < 0)
        TwDebugPrint("CTwKernel::GetSkin() : Invalid Skin Index!\n");
    else if (!HasSkin(nSlot))
        TwDebugPrint("CTwKernel::GetSkin() : Invalid Skin Pointer!\n");
    else
        m_pSkinList[nSlot]->AddRef();
}

// The skin stays in its slot even at a count of zero, until FlushSkins removes it.
void CTwKernel::ReleaseSkin(int nSlot)
{
    if (nSlot >= 0 && TwAssert(HasSkin(nSlot), "m_pSkinList[ nSkinIndex ]"))
        m_pSkinList[nSlot]->Release();
}

void CTwKernel::FlushSkins()
{
    ForEachUnused(m_pSkinList, [this](int nSlot, const CTwSkin& skin) {
        TwTrace("FlushSkins: deleting skin : %s (%d)\n", skin.GetFileName(), nSlot);
        DestroySkin(nSlot);
    });
}

void CTwKernel::DestroySkin(int nSlot) { DestroyEntry(m_pSkinList, nSlot); }
void CTwKernel::DestroySkinByName(const char* szFile) { DestroySkin(FindSkin(szFile)); }

void CTwKernel::DestroyAllSkins() { DestroyEntries(m_pSkinList); }

// Carries the skin over one sub-mesh at a time, mostly by messages to the object. Nothing is
// changed if the object, the skin or its mesh is missing.
void CTwKernel::ApplySkinToObject(int nObject, int nSkin)
{
    CTwObject* pObject = GetObject(nObject);
    if (!pObject || !HasSkin(nSkin))
        return;
    const CTwSkin& skin = *m_pSkinList[nSkin];
    const CTwMesh* pMesh = GetSkinMesh(nSkin);
    if (!pMesh)
        return;
    if (pMesh->GetSubMeshCount() != skin.GetSubMeshCount())
        TwDebugPrint("Invalid Skin Data : %s\n", pMesh->GetFileName());
    // Differing counts are reported but not fatal: a skin with 5 sub-meshes on a mesh with 3 sets
    // numbers 0 to 2.
    for (int i = 0; i < std::min(skin.GetSubMeshCount(), pMesh->GetSubMeshCount()); ++i) {
        const TwSkinSubMeshInfo& info = skin.GetSubMesh(i);
        // The material comes first, because the samplers and parameters asked for below are those
        // of its effect.
        pObject->SetSubMeshMaterial(i, info.nMaterial);
        for (size_t nSampler = 0; nSampler < info.Samplers.size(); ++nSampler) {
            // A sampler without a texture gets the blank one, so that it does not keep a texture
            // from an earlier skin.
            const int nTexture = info.Samplers[nSampler].nTexture;
            pObject->ProcessMessage(OBJMSG_SET_SAMPLER_TEXTURE, i, static_cast<intptr_t>(nSampler),
                                    nTexture == -1 ? m_nBlankTexture : nTexture);
        }
        // The effect may have got more since the skin was saved.
        const intptr_t nSamplers = pObject->ProcessMessage(OBJMSG_GET_SAMPLER_COUNT, i, 0, 0);
        // If the skin was saved with 2 samplers and the effect now has 4, samplers 2 and 3 get the
        // blank texture.
        for (auto nSampler = static_cast<intptr_t>(info.Samplers.size()); nSampler < nSamplers; ++nSampler)
            pObject->ProcessMessage(OBJMSG_SET_SAMPLER_TEXTURE, i, nSampler, m_nBlankTexture);
        for (const auto& pParam : info.Params) {
            // By code: the effect may have been changed since the skin was saved.
            const intptr_t nParameter = pObject->ProcessMessage(OBJMSG_FIND_EDITABLE_PARAMETER, i, pParam->m_nCode, 0);
            // A parameter that the effect no longer has is passed over, and the others are still
            // set.
            if (nParameter != -1)
                pObject->ProcessMessage(OBJMSG_SET_EDITABLE_PARAMETER, i, nParameter, reinterpret_cast<intptr_t>(pParam->m_fValue));
        }
        pObject->ProcessMessage(OBJMSG_SET_SUBMESH_ALPHA_BLEND, i, info.bAlphaBlend, 0);
        // The address is sent, not the number: the message carries integers, and an alpha of 0.5
        // converted to one would become 0.
        pObject->ProcessMessage(OBJMSG_SET_SUBMESH_ALPHA, i, reinterpret_cast<intptr_t>(&info.fAlpha), 0);
        pObject->ProcessMessage(OBJMSG_SET_SUBMESH_TWO_SIDED, i, info.bTwoSided, 0);
        pObject->ProcessMessage(OBJMSG_SET_SUBMESH_TWO_PASS_ALPHA, i, info.bTwoPassAlpha, 0);
    }
    pObject->SetSkinIndex(nSkin);
}

// Particle groups

int CTwKernel::FindParticleGroup(const char* szFile) { return FindFile(m_ParticleGroupList, szFile); }

int CTwKernel::FindEmptyParticleGroupSlot()
{
    const int nSlot = FindEmpty(m_ParticleGroupList, FIRST_FREE_GROUP);
    TwAssert(nSlot != -1, NO_GROUP_SLOT);
    return nSlot;
}

CTwParticleGroup* CTwKernel::GetParticleGroup(int nSlot) const { return GetEntry(m_ParticleGroupList, nSlot); }

// Works like LoadAni, but the file's folder is made current during the load, so that names inside
// the file are looked up beside it.
int CTwKernel::LoadParticleGroup(int nSlot, const char* szFile)
{
    const FilePlace place = FindPlace(m_ParticleGroupList, nSlot, szFile, FIRST_FREE_GROUP, NO_GROUP_SLOT,
                                      "false && \"Particle group index already used by another group\"");
    if (place.nSlot == -1)
        return -1;
    const std::string fullName = GetFullName(szFile);
    if (place.bShared) {
        NoteOtherFile(fullName, m_ParticleGroupList[place.nSlot]->GetPath());
        return place.nSlot;
    }
    const LoadingStep log(std::string("Load particle : ") + szFile);
    const CTwFileData file(fullName.c_str());
    if (!file)
        return -1;
    auto pGroup = std::make_unique<CTwParticleGroup>();
    // The full path is kept in the group, where ReloadParticleGroup later reads it to find the
    // file again.
    pGroup->SetFileName(fullName.c_str());
    PushDirectoryOfFile(fullName.c_str());
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    const int nResult = pGroup->Load(&stream);
    PopDirectory();
    if (!nResult) {
        TwTellFile("%s is no particle file", fullName.c_str());
        return -1;
    }
    m_ParticleGroupList[place.nSlot] = pGroup.release();
    return place.nSlot;
}

void CTwKernel::AddParticleGroupRef(int nSlot)
{
    // A negative slot passes the assert and is only noted in the debug output; a slot number from
    // 0 up must hold a group.
    TwAssert(nSlot < 0 || GetParticleGroup(nSlot), "m_ParticleGroupList[nIndex]");
    if (CTwParticleGroup* pGroup = GetParticleGroup(nSlot))
        pGroup->AddRef();
    else
        TwDebugPrint("CTwKernel::AddParticleGroupRef() : Invalid ParticleGroup Index!\n");
}

void CTwKernel::ReleaseParticleGroup(int nSlot)
{
    if (nSlot >= 0 && TwAssert(GetParticleGroup(nSlot), "m_ParticleGroupList[ nIndex ]"))
        m_ParticleGroupList[nSlot]->Release();
}

// Loads into the existing group object, so particles that point to it and holders of the slot
// number need not be told. If the file cannot be opened, the group stays as it was.
int CTwKernel::ReloadParticleGroup(int nSlot)
{
    TwAssert(nSlot < int(m_ParticleGroupList.size()), "nIndex < 600");
    CTwParticleGroup* pGroup = GetParticleGroup(nSlot);
    if (!pGroup)
        return -1;
    const std::string path = pGroup->GetPath();
    const CTwFileData file(path.c_str());
    if (!file)
        return -1;
    PushDirectoryOfFile(path.c_str());
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    const int nResult = pGroup->Load(&stream);
    PopDirectory();
    return nResult ? nSlot : -1;
}

// Does not read the group files again: the shader is made anew, and each group then counts its
// particles.
void CTwKernel::ReloadParticleGroups()
{
    ReleaseParticleShader();
    InitParticleShader();
    for (CTwParticleGroup* pGroup : m_ParticleGroupList)
        if (pGroup)
            pGroup->CountParticles();
}

// Must not run on the render thread. It expects that no particle holds a group any more, and names
// those that do before it frees the rest.
void CTwKernel::FlushParticleGroups()
{
    TwAssert(!IsRenderThread(), "!IsRenderThread()");
    int nParticles = 0, nNumParticleGroupsInUse = 0;
    m_pParticles->ForEachUsed([&](const CTwParticleObject& particle) {
        ++nParticles;
        if (!particle.GetGroup())
            return;
        // Counts particles that have a group, not different groups: three particles of one group
        // add 3.
        ++nNumParticleGroupsInUse;
        TwDebugPrint("Particle in use by: %s\n", particle.GetGroup()->GetFileName());
    });
    if (nParticles || nNumParticleGroupsInUse)
        TwDebugPrint("Num particles: %d\tNum particle groups: %d\n", nParticles, nNumParticleGroupsInUse);
    TwAssert(nNumParticleGroupsInUse == 0, "numParticleGroupsInUse == 0");
    FreeUnusedParticleGroups();
    m_pParticles->ClearIterates();
}

void CTwKernel::FreeUnusedParticleGroups()
{
    ForEachUnused(m_ParticleGroupList, [this](int nSlot, const CTwParticleGroup& group) {
        // A reference count of zero is not enough, since a particle may still point to the group.
        // Such a group is traced with the warning and kept for a later flush.
        const bool bInUse = IsParticleGroupInUse(&group);
        TwTrace("FlushParticleGroups: deleting particle group : %s (%d)%s\n", group.GetFileName(), nSlot,
                bInUse ? " [WARNING: GROUP STILL IN USE]" : "");
        if (!bInUse)
            DestroyParticleGroup(nSlot);
    });
}

void CTwKernel::DestroyParticleGroup(int nSlot) { DestroyEntry(m_ParticleGroupList, nSlot); }

void CTwKernel::DestroyAllParticleGroups() { DestroyEntries(m_ParticleGroupList); }

// Folders and texts

void CTwKernel::SetRootPath(const char* szPath) { m_pFilePath->SetRootPath(szPath); }
void CTwKernel::SetCurrentDirectory(const char* szFullPath) { m_pFilePath->SetCurrentDir(szFullPath); }
int CTwKernel::ChangeDirectory(const char* szName) { return m_pFilePath->ChangeDir(szName); }
const char* CTwKernel::GetCurrentDirectory() { return m_pFilePath->GetCurrentDir(); }
const char* CTwKernel::GetFullName(const char* szName) { return m_pFilePath->GetFullName(szName); }

int CTwKernel::CopyCurrentDirectory(int nSize, char* szBuffer)
{
    CopyText(szBuffer, nSize, GetCurrentDirectory());
    // Measured in the buffer, so it is the length of the text as it was copied there.
    return int(std::strlen(szBuffer));
}

void CTwKernel::SetDataPath(const char* szPath)
{
    m_DataPath = szPath;
    if (*TwGetFileName(szPath))
        m_DataPath += '\\';
}

void CTwKernel::PushDirectoryOfFile(const char* szFullName)
{
    // Saves a copy of the whole path object, so calls can be nested. It is saved even if the name
    // has no folder, so that each push is matched by one PopDirectory.
    m_SavedFolders.push_back(*m_pFilePath);
    const char* szName = TwGetFileName(szFullName);
    // For c:\a\b.dat the name begins at b, and the text up to the separator before it gives c:\a.
    // If no folder stands before the name, the current one stays.
    if (TwAssert(szName != szFullName, "0"))
        SetCurrentDirectory(std::string(szFullName, szName - 1).c_str());
}

// Brings back the folder of the latest push; with none saved, nothing changes.
void CTwKernel::PopDirectory()
{
    if (m_SavedFolders.empty())
        return;
    *m_pFilePath = m_SavedFolders.back();
    m_SavedFolders.pop_back();
}

char* CTwKernel::AddPoolString(const char* szText) { return CTwStringPool().CopyString(szText); }

void CTwKernel::AddDebugText(int x, int y, const char* szText, DWORD nColor)
{
    // When the table is full, further texts are dropped quietly and the earlier ones stay.
    if (m_nDebugTextCount == MAX_DEBUG_TEXTS)
        return;
    DebugText& text = m_DebugTexts[m_nDebugTextCount++];
    text.x = x;
    text.y = y;
    text.nColor = nColor;
    text.Text = szText;
}

void CTwKernel::SetDebugInfo(bool bOn, int x, int y)
{
    m_bDebugInfo = bOn;
    m_nDebugInfoX = x;
    m_nDebugInfoY = y;
}
