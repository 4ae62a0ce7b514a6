/*
 * Keeps one record per sub-mesh and mirrors it into an engine object by messages. A setter writes
 * the record first and then sends it, so when the object is replaced ApplyAll can dress the new
 * one from the records. Loads test their files before Clear takes the old model down. Mesh,
 * animation, object, material and texture slots are held as numbers and released by hand, with -1
 * for none. Choices are also stored by the effect's own names, which lets them outlive a reloaded
 * or exchanged effect. Relative file names depend on a FolderOf result that is alive in the
 * calling scope.
 */
#include "twmeshinfomgr.h"
#include "FilesElsewhere.h"
#include "savefiles.h"
#include "twani.h"
#include "twfileio.h"
#include "twfilestream.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twmemorystream.h"
#include "twmeshfile.h"
#include "twmtbridge.h"
#include "twobjectmessages.h"
#include "twskinfile.h"
#include "wintext.h"
#include <algorithm>

namespace {

constexpr const char* DAMAGED = "파일이 손상되었습니다.";
constexpr const char* DEFAULT_FX = "default.fx";
constexpr int ALL_AXES = 7;

// Hands the code back, so a caller can record and return in one statement. The reason is
// overwritten even when it is empty, which keeps the text of an earlier error from showing up
// beside a new code.
int Fail(int nError, const std::string& reason = "")
{
    CTwMTBridge::GetInstance()->SetLastError(nError, reason);
    return nError;
}

// Reads the thread's last Windows error, so it belongs directly behind the failed open. Another
// system call between the two could replace the code.
int FailToOpen() { return Fail(MT_ERROR_LOAD, GetErrorText(GetLastError())); }

/// Names are looked up in a file's own folder for as long as the result lives.
CTwFolder FolderOf(const char* szPath) { return CTwFolder::OfFile(Kernel().GetFullName(szPath)); }

/// Tells whether a mesh file is still the same but for its boxes. 0: it is damaged.
size_t GetMeshPrint(const char* szPath)
{
    constexpr size_t nBoxSize = 24;
    const CTwFileData file(szPath);
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    TwMeshFile mesh;
    if (!file || !mesh.Read(&stream))
        return 0;
    std::string bytes(static_cast<const char*>(file.GetData()), file.GetSize());
    // The box bytes of each level are zeroed in the copy before it is hashed, so a file whose
    // boxes alone were rewritten gives the same print. The replacement is as long as what it
    // replaces, which keeps the offsets of the later levels right.
    for (const TwMeshLevel& level : mesh.Levels)
        bytes.replace(level.nBoxOffset, nBoxSize, nBoxSize, 0);
    // Setting the lowest bit keeps 0 free for a damaged file: a hash of 0 becomes 1, and 6 becomes
    // 7.
    return std::hash<std::string>()(bytes) | 1;
}

// Works on its own copy of the name. The result serves as key of Before, where "Default.fx" and
// "default.fx" must meet in one entry, and for the search in sampler names.
std::string ToSmall(std::string name)
{
    _strlwr(name.data());
    return name;
}

// Turns a null answer into an empty string. Send answers 0 while there is no object, so names come
// out empty then.
std::string GetText(intptr_t szText) { return szText ? reinterpret_cast<const char*>(szText) : ""; }

// The flags choose the effect and the names fill its samplers, both in AssignDefaultFx.
struct MapFiles
{
    std::string strDiffuse;
    std::string strSpecular;
    bool bAny = false;
    bool bSpecular = false;
};

/// The pictures of the modelling scene's material; compressed ones beside them are preferred.
MapFiles ReadMaps(const TwNodeMaterial* pMaterial)
{
    enum
    {
        DIFFUSE = 1,
        SPECULAR = 3,
        MAX_KIND = 64,
        FIRST_KIND_WORD = 13
    };
    MapFiles maps;
    // The list ends at the first kind of 0 or at the end of the array. Without a record the loop
    // does not run, and the empty result leads to the plain default effect.
    for (size_t i = 0; pMaterial && i < std::size(pMaterial->szMaps); ++i) {
        const int nKind = pMaterial->nWords[FIRST_KIND_WORD + i];
        if (nKind == 0)
            break;
        if (nKind < 0 || nKind > MAX_KIND) {
            maps.bAny = false;
            break;
        }
        // A name may fill its whole array without a closing zero; the bounded length keeps the
        // read inside it.
        std::string file(pMaterial->szMaps[i], strnlen(pMaterial->szMaps[i], sizeof(pMaterial->szMaps[i])));
        // For "wood.tga" this looks for "wood.dds" and takes it only if it exists. The name is
        // resolved in the folder that AssignDefaultFx holds, so the caller must have set that up.
        const std::string compressed = ReplaceExtension(file.c_str(), "dds");
        if (_access(Kernel().GetFullName(compressed.c_str()), 0) == 0)
            file = compressed;
        maps.bAny = true;
        maps.bSpecular |= nKind == SPECULAR;
        if (nKind == DIFFUSE)
            maps.strDiffuse = file;
        else if (nKind == SPECULAR)
            maps.strSpecular = file;
    }
    return maps;
}

}

// Without an object the answer is 0 and nothing is sent. Counts are then 0, and the setters still
// update their records.
intptr_t CTwMeshInfoMgr::Send(int nMessage, intptr_t p1, intptr_t p2, intptr_t p3) const
{
    return m_nObject == -1 ? 0 : Kernel().SendObjectMessage(m_nObject, nMessage, p1, p2, p3);
}

// Gives back the slots and forgets the samplers, but leaves Chosen alone. That is why file names
// can be found again after an effect is rebound.
void CTwMeshInfoMgr::DropTextures(CTwSubMeshInfo& subMesh)
{
    for (const CTwSamplerInfo& sampler : subMesh.Samplers)
        if (sampler.nTexture != -1)
            Kernel().ReleaseTexture(sampler.nTexture);
    subMesh.Samplers.clear();
}

// The object goes first because it draws with the textures, materials and mesh that follow. The
// mesh print is left as it is: in LoadMesh, CheckMesh has already stored the new file's print when
// this runs.
void CTwMeshInfoMgr::Clear()
{
    Kernel().DeleteObject(m_nObject);
    for (CTwSubMeshInfo& subMesh : m_SubMeshes) {
        DropTextures(subMesh);
        Kernel().ReleaseMaterial(subMesh.nMaterial);
    }
    m_SubMeshes.clear();
    Kernel().DeleteMesh(m_nMesh);
    if (m_nAni != -1)
        Kernel().DestroyAni(m_nAni);
    m_nMesh = m_nAni = m_nObject = -1;
    m_strMeshFile.clear();
    m_bModified = false;
    m_NotSaved.clear();
}

// Deletes the old object and then stores the new handle. The new object knows nothing of the
// records, so the caller has to send them with ApplyAll, or fill them from the object as LoadMesh
// does. With -1 the model is merely without an object for a while.
void CTwMeshInfoMgr::SetObjectHandle(int nObject, bool bForeign)
{
    Kernel().DeleteObject(m_nObject);
    m_nObject = nObject;
    m_bForeign = bForeign;
    Send(OBJMSG_SET_LOD_FOLLOWS_MESH, true);   // the level that the user chose
}

// The records survive while a foreign object is shown. Setting the handle without bForeign makes
// GetSubMeshCount count again, and ApplyAll, which loops over that count, needs this to have
// happened first.
void CTwMeshInfoMgr::ShowMesh()
{
    if (m_nMesh == -1)
        return;
    SetObjectHandle(Kernel().CreateStaticObject(m_nMesh, false));
    ApplyAll();
}

// Opening and parsing are tested apart, so that a file that cannot be opened gets the Windows
// reason and a broken one the damage text. The print is stored only on success; after a failure
// the present model still has its own.
int CTwMeshInfoMgr::CheckMesh(const char* szPath)
{
    const std::string path = Kernel().GetFullName(szPath);
    if (!CTwFileStream(path.c_str()).IsValid())
        return FailToOpen();
    const size_t nPrint = GetMeshPrint(path.c_str());
    if (nPrint == 0)
        return Fail(MT_ERROR_LOAD, DAMAGED);
    m_nMeshPrint = nPrint;
    return 0;
}

bool CTwMeshInfoMgr::SaveBox()
{
    const std::string path = Kernel().GetFullName(m_strMeshFile.c_str());
    // With a foreign object the file is not even read. A damaged file gives 0, which cannot equal
    // the print of an opened mesh, since those are odd. As boxes do not count in the print, a box
    // can be saved several times in a row.
    const bool bSame = IsMeshShown() && GetMeshPrint(path.c_str()) == m_nMeshPrint;
    if (bSame)
        NoteFile(path.c_str());   // also when another program has written it between
    // The refusal is thrown inside the callback, so it takes the same way through SaveFiles as a
    // write that goes wrong.
    return SaveFiles(path, [&] {
        if (!bSame)
            throw std::runtime_error("메쉬 파일이 열린 뒤에 바뀌었습니다. 다시 열어 주십시오.");
        return Send(OBJMSG_SAVE_MESH, reinterpret_cast<intptr_t>(path.c_str())) != 0;
    });
}

// CheckMesh comes before Clear, because from Clear on the old model is gone. The path must not
// point into m_strMeshFile, which Clear empties before the path is used again.
int CTwMeshInfoMgr::LoadMesh(const char* szPath)
{
    if (const int nError = CheckMesh(szPath))
        return nError;
    Clear();
    // Comes after Clear, when the old model has let go of its slots.
    Kernel().FlushResources();
    Kernel().ReloadMaterial(Kernel().FindMaterial(DEFAULT_FX));   // the tool's own models keep it
    m_nMesh = Kernel().LoadOwnMesh(szPath);
    if (m_nMesh == -1)
        return Fail(MT_ERROR_LOAD, DAMAGED);
    SetObjectHandle(Kernel().CreateStaticObject(m_nMesh, false));
    m_strMeshFile = szPath;
    // Needs the object from the lines above: without one the count would be 0 and no sub-mesh
    // would get a record.
    m_SubMeshes.resize(Send(OBJMSG_GET_SUBMESH_COUNT));
    const std::string defaultFx = CTwMTBridge::GetInstance()->GetFxFolder() + DEFAULT_FX;
    for (int i = 0; i < GetSubMeshCount(); ++i) {
        CTwSubMeshInfo& subMesh = m_SubMeshes[i];
        subMesh.strName = GetText(Send(OBJMSG_GET_SUBMESH_NAME, i));
        Send(OBJMSG_GET_SUBMESH_ALPHA, i, reinterpret_cast<intptr_t>(&subMesh.fAlpha));
        subMesh.bAlphaEnable = Send(OBJMSG_GET_SUBMESH_ALPHA_BLEND, i) != 0;
        subMesh.bTwoSide = Send(OBJMSG_GET_SUBMESH_TWO_SIDED, i) != 0;
        subMesh.bAlphaAlign = Send(OBJMSG_GET_SUBMESH_TWO_PASS_ALPHA, i) != 0;
        subMesh.strFx = DEFAULT_FX;
        // The effect is loaded once for each sub-mesh, because every record gives its material
        // back on its own in TakeMaterial or Clear.
        TakeMaterial(i, Kernel().LoadMaterial(defaultFx.c_str(), true));
    }
    // Replaces the default effect where the mesh's own material names pictures. Where no better
    // one is found, the one bound above stays.
    AssignDefaultFx(szPath);
    return 0;
}

// For "walk.ta" the mesh is "walk.tm", needed only while no mesh is loaded. Its existence, the
// opening and a trial read are all tested before the present model is touched.
int CTwMeshInfoMgr::LoadAnimation(const char* szPath)
{
    const std::string mesh = ReplaceExtension(szPath, "tm");
    const bool bHasMesh = m_nMesh != -1;
    if (!bHasMesh && _access(mesh.c_str(), 0) != 0)
        return Fail(MT_ERROR_NO_MESH, mesh);
    if (!CTwFileStream(szPath).IsValid())
        return FailToOpen();
    // The trial goes into a temporary that is thrown away at once, so a damaged file is turned
    // down while the old animation still plays.
    if (CTwAni().LoadFile(szPath, false) != 1)
        return Fail(MT_ERROR_LOAD, DAMAGED);
    if (!bHasMesh)
        if (const int nError = LoadMesh(mesh.c_str()))
            return nError;

    SetObjectHandle(-1);   // before the animations that it plays
    if (m_nAni != -1)
        Kernel().DestroyAni(m_nAni);
    m_nAni = Kernel().LoadAni(-1, szPath, false);
    // If the animation cannot be taken after all, the mesh is shown standing still, so there is an
    // object to dress either way. The error is returned at the end.
    SetObjectHandle(m_nAni == -1 ? Kernel().CreateStaticObject(m_nMesh, false) : Kernel().CreateAniObject(m_nMesh, m_nAni));
    Send(OBJMSG_SET_BOX_CULL, false);
    Send(ANIMSG_SET_ROOT_AXIS_MASK, ALL_AXES);
    ApplyAll();
    return m_nAni == -1 ? Fail(MT_ERROR_LOAD, DAMAGED) : 0;
}

// The material comes first, since binding it fills the samplers and parameters anew; the remaining
// values follow from the record. Visibility is sent directly because ToggleSubMeshHidden would
// flip it.
void CTwMeshInfoMgr::ApplyAll()
{
    for (int i = 0; i < GetSubMeshCount(); ++i) {
        const CTwSubMeshInfo& subMesh = m_SubMeshes[i];
        RenewMaterial(i);
        SetAlphaEnable(i, subMesh.bAlphaEnable);
        SetAlpha(i, subMesh.fAlpha);
        SetTwoSide(i, subMesh.bTwoSide);
        SetAlphaAlign(i, subMesh.bAlphaAlign);
        Send(OBJMSG_SET_SUBMESH_SHOW, i, !subMesh.bHidden);
    }
}

/// Binds a loaded effect, with its own values and without textures. false: there is none.
bool CTwMeshInfoMgr::TakeMaterial(int nSubMesh, int nMaterial)
{
    // Returning before anything is dropped is what lets SetFx leave the old effect in place. From
    // here on the record owns the reference that came with nMaterial.
    if (nMaterial == -1)
        return false;
    CTwSubMeshInfo& subMesh = m_SubMeshes[nSubMesh];
    DropTextures(subMesh);
    Kernel().ReleaseMaterial(subMesh.nMaterial);
    subMesh.nMaterial = nMaterial;
    // Binding has to come before the questions below, which ask the sub-mesh for the parameters
    // and samplers of the effect it now has.
    Send(OBJMSG_SET_SUBMESH_MATERIAL, nSubMesh, nMaterial);
    subMesh.Parameters.clear();
    Send(OBJMSG_GET_CUSTOM_PARAMETERS, nSubMesh, reinterpret_cast<intptr_t>(&subMesh.Parameters));
    subMesh.Samplers.resize(Send(OBJMSG_GET_SAMPLER_COUNT, nSubMesh));
    for (size_t j = 0; j < subMesh.Samplers.size(); ++j) {
        subMesh.Samplers[j].strName = GetText(Send(OBJMSG_GET_SAMPLER_NAME, nSubMesh, static_cast<intptr_t>(j)));
        subMesh.Samplers[j].nKind = int(Send(OBJMSG_GET_SAMPLER_KIND, nSubMesh, static_cast<intptr_t>(j)));
        // The slot is still -1 here, so the blank texture is bound and the picture of the effect
        // before does not stay on the object.
        ShowTexture(nSubMesh, int(j));
    }
    return true;
}

/// The tables of the effect may have changed, or the object that is dressed. Everything that was chosen stays.
void CTwMeshInfoMgr::RenewMaterial(int nSubMesh)
{
    CTwSubMeshInfo& subMesh = m_SubMeshes[nSubMesh];
    CTwMaterial* pMaterial = Kernel().GetMaterial(subMesh.nMaterial);
    if (!pMaterial)
        return;
    // Has to live to the end of the method, because TakeTexture below looks names up in the mesh's
    // folder.
    const auto folder = FolderOf(m_strMeshFile.c_str());
    // Moving the samplers out leaves an empty list, so DropTextures inside TakeMaterial finds
    // nothing to release and the loaded textures survive.
    std::vector<CTwSamplerInfo> before = std::exchange(subMesh.Samplers, {});
    // The same slot is released and bound again. A count of 1 goes to 2 here and back to 1 in
    // TakeMaterial; without this it would reach 0 while the slot is still wanted.
    pMaterial->AddRef();   // for the one that TakeMaterial lets go
    TakeMaterial(nSubMesh, subMesh.nMaterial);
    for (int j = 0; j < int(subMesh.Samplers.size()); ++j) {
        CTwSamplerInfo& sampler = subMesh.Samplers[j];
        // The kind must agree as well as the name: a plain picture cannot serve a sampler that has
        // become a cube.
        const auto old = std::find_if(before.begin(), before.end(),
                                      [&](const CTwSamplerInfo& s) { return s.strName == sampler.strName && s.nKind == sampler.nKind; });
        if (old != before.end()) {
            // Leaves an empty sampler with slot -1 behind, which the release loop below then
            // skips.
            sampler = std::exchange(*old, {});
            ShowTexture(nSubMesh, j);
        } else if (const auto file = subMesh.Chosen.TextureFiles.find(sampler.strName); file != subMesh.Chosen.TextureFiles.end()) {
            // Passes a copy, because NameTexture assigns to this very map entry.
            TakeTexture(nSubMesh, j, std::string(file->second));
        }
    }
    // What is left has no sampler any more. Only the slot is given back; the file name stays in
    // Chosen and is loaded again once the effect has such a sampler.
    for (const CTwSamplerInfo& sampler : before)
        if (sampler.nTexture != -1)
            Kernel().ReleaseTexture(sampler.nTexture);
    // Walks over a copy, since SetParameter writes into Chosen.Values and may add a key there if
    // the effect spells the name in other letter case. Values that the effect lacks are turned
    // down and stay in Chosen.
    for (const auto& [name, parameter] : std::map(subMesh.Chosen.Values))
        SetParameter(nSubMesh, name.c_str(), parameter.nCode, parameter.fValue);
}

/// Without a texture it looks as in the game.
void CTwMeshInfoMgr::ShowTexture(int nSubMesh, int nSampler) const
{
    const int nTexture = m_SubMeshes[nSubMesh].Samplers[nSampler].nTexture;
    Send(OBJMSG_SET_SAMPLER_TEXTURE, nSubMesh, nSampler, nTexture == -1 ? Kernel().GetBlankTexture() : nTexture);
}

void CTwMeshInfoMgr::NameTexture(int nSubMesh, int nSampler, const std::string& file)
{
    CTwSamplerInfo& sampler = m_SubMeshes[nSubMesh].Samplers[nSampler];
    // Both places get the name: the sampler for saving, Chosen for later renewals. An empty name
    // is stored too, so having no texture is remembered as a choice.
    sampler.strFile = m_SubMeshes[nSubMesh].Chosen.TextureFiles[sampler.strName] = file;
}

// Tries the effect in a temporary and leaves the sub-mesh alone. A sub-mesh without bones fits any
// effect. One that does not load also answers true, which leaves the error to the call that sets
// it.
bool CTwMeshInfoMgr::MovesWithFx(int nSubMesh, const char* szPath) const
{
    const auto nBones = int(Send(OBJMSG_GET_SUBMESH_TECHNIQUE, nSubMesh));   // of a vertex
    CTwMaterial effect;
    if (nBones == 0 || effect.Load(szPath, true) != 0)
        return true;
    const std::vector<D3DXSEMANTIC>& inputs = effect.GetTechniqueSemantics(nBones);
    const auto isBone = [](const D3DXSEMANTIC& input) { return input.Usage == D3DDECLUSAGE_BLENDINDICES; };
    return std::any_of(inputs.begin(), inputs.end(), isBone) &&
           !effect.GetCustomParameterTable().empty();   // those of shadows and particles have no colours
}

int CTwMeshInfoMgr::SetFx(int nSubMesh, const char* szPath)
{
    if (!TakeMaterial(nSubMesh, Kernel().LoadMaterial(szPath, true)))
        return Fail(MT_ERROR_FX, szPath);
    CTwSubMeshInfo& subMesh = m_SubMeshes[nSubMesh];
    // The choices are put away under the old effect's name, so this must come before strFx
    // changes. Chosen is left empty for the new effect. The model is not marked as modified here,
    // because the loaders use this method too.
    subMesh.Before[ToSmall(subMesh.strFx)] = std::exchange(subMesh.Chosen, {});
    subMesh.strFx = GetFileNameFromPath(szPath);
    return 0;
}

int CTwMeshInfoMgr::PickFx(int nSubMesh, const char* szPath)
{
    // A trial load: a file that does not compile is reported before any sub-mesh has changed.
    if (CTwMaterial().Load(szPath, false) != 0)
        return Fail(MT_ERROR_FX, szPath);
    const char* szFx = GetFileNameFromPath(szPath);
    ReloadFx(szFx);
    CTwSubMeshInfo& subMesh = m_SubMeshes[nSubMesh];
    // ReloadFx has already renewed this sub-mesh along with the others that have the effect, so
    // nothing is left to do.
    if (_stricmp(szFx, subMesh.strFx.c_str()) == 0)
        return 0;
    if (const int nError = SetFx(nSubMesh, szPath))
        return nError;
    m_bModified = true;
    // SetFx has changed strFx, so this looks up the new effect. Going from a.fx to b.fx stores the
    // choices under "a.fx" and takes those of "b.fx", which are empty the first time; picking a.fx
    // again brings its own back.
    subMesh.Chosen = subMesh.Before[ToSmall(subMesh.strFx)];
    // RenewMaterial would otherwise match these blank samplers by name, carry them over, and never
    // look at the chosen files.
    subMesh.Samplers.clear();   // they have no textures yet
    RenewMaterial(nSubMesh);
    return 0;
}

int CTwMeshInfoMgr::SetTexture(int nSubMesh, int nSampler, const char* szFile)
{
    CTwSamplerInfo& sampler = m_SubMeshes[nSubMesh].Samplers[nSampler];
    const bool bNone = !szFile || !*szFile;
    int nTexture = -1;
    if (!bNone) {
        g_bForceLoadTexture = true;
        nTexture = sampler.nKind == 1   ? Kernel().LoadCubeTexture(szFile)
                   : sampler.nKind == 2 ? Kernel().LoadVolumeTexture(szFile)
                                        : Kernel().LoadTexture(szFile, 0);
        if (nTexture == -1)
            return Fail(MT_ERROR_LOAD, szFile);
    }
    // The old texture is released only now that the new one is there; a failed load has returned
    // above with everything unchanged.
    if (sampler.nTexture != -1)
        Kernel().ReleaseTexture(sampler.nTexture);
    sampler.nTexture = nTexture;
    NameTexture(nSubMesh, nSampler, bNone ? "" : szFile);
    ShowTexture(nSubMesh, nSampler);
    return 0;
}

/// A texture that a file names keeps its place also while its picture is missing.
void CTwMeshInfoMgr::TakeTexture(int nSubMesh, int nSampler, const std::string& file)
{
    // Where the sampler had no texture, a failed load leaves slot -1 together with a name.
    // GetMissingTextures looks for just that pair.
    if (SetTexture(nSubMesh, nSampler, file.c_str()) != 0)
        NameTexture(nSubMesh, nSampler, file);
}

int CTwMeshInfoMgr::FindParameter(int nSubMesh, const char* szName) const
{
    const auto& parameters = m_SubMeshes[nSubMesh].Parameters;
    const auto found =
        std::find_if(parameters.begin(), parameters.end(), [=](const auto& parameter) { return _stricmp(parameter.szName, szName) == 0; });
    return found == parameters.end() ? -1 : int(found - parameters.begin());
}

int CTwMeshInfoMgr::SetParameter(int nSubMesh, const char* szName, int nCode, const float* pValue)
{
    const int k = FindParameter(nSubMesh, szName);
    const int nValues = TwSkinFile::GetValueCount(nCode);
    // The code has to match too, so a value saved for another type is not copied into a parameter
    // that merely kept its name. No error text is recorded, as callers treat this as an ordinary
    // case.
    if (k == -1 || m_SubMeshes[nSubMesh].Parameters[k].nCode != nCode || nValues <= 0)
        return MT_ERROR_LOAD;
    CUSTOM_PARAMETER_INFO& parameter = m_SubMeshes[nSubMesh].Parameters[k];
    std::copy_n(pValue, nValues, parameter.fValue);
    Send(OBJMSG_SET_EDITABLE_PARAMETER, nSubMesh, Send(OBJMSG_FIND_EDITABLE_PARAMETER, nSubMesh, nCode),
         reinterpret_cast<intptr_t>(parameter.fValue));
    // The key is the effect's spelling and not the caller's: "glow" given for "Glow" is stored as
    // "Glow".
    m_SubMeshes[nSubMesh].Chosen.Values[parameter.szName] = parameter;
    return 0;
}

void CTwMeshInfoMgr::ShowWholeFoliage() const
{
    constexpr float fAll = 1000;   // also of textures that repeat
    // Goes straight to the material and not through SetParameter, so it does not count as a choice
    // of the user.
    for (const CTwSubMeshInfo& subMesh : m_SubMeshes)
        if (CTwMaterial* pMaterial = subMesh.nMaterial == -1 ? nullptr : Kernel().GetMaterial(subMesh.nMaterial))
            pMaterial->SetFloat(pMaterial->GetParameterByName("CardsAtLeast"), fAll);
}

std::set<std::string> CTwMeshInfoMgr::GetMissingTextures() const
{
    std::set<std::string> files;
    for (const CTwSubMeshInfo& subMesh : m_SubMeshes)
        for (const CTwSamplerInfo& sampler : subMesh.Samplers)
            if (sampler.nTexture == -1 && !sampler.strFile.empty())
                files.insert(sampler.strFile);
    return files;
}

std::set<std::string> CTwMeshInfoMgr::ReloadTextures()
{
    const auto folder = FolderOf(m_strMeshFile.c_str());
    std::set<std::string> failed;
    // Each name is copied before SetTexture overwrites it. Samplers without a file pass as none
    // and are not reported.
    for (int i = 0; i < GetSubMeshCount(); ++i)
        for (size_t j = 0; j < m_SubMeshes[i].Samplers.size(); ++j)
            if (const std::string file = m_SubMeshes[i].Samplers[j].strFile; SetTexture(i, int(j), file.c_str()) != 0)
                failed.insert(file);
    return failed;
}

void CTwMeshInfoMgr::ReloadFx(const char* szFileName)
{
    const int nMaterial = Kernel().FindMaterial(szFileName);
    if (nMaterial == -1)
        return;
    Kernel().ReloadMaterial(nMaterial);
    for (int i = 0; i < GetSubMeshCount(); ++i)
        if (m_SubMeshes[i].nMaterial == nMaterial)
            RenewMaterial(i);
    const std::set<std::string> homeless = GetHomelessNames();
    // If a name that the last save left out has a place again, a new save would write more than
    // the file holds. The model therefore counts as modified although the user touched nothing in
    // it.
    m_bModified |= std::any_of(m_NotSaved.begin(), m_NotSaved.end(), [&](const std::string& name) { return !homeless.contains(name); });
}

std::set<std::string> CTwMeshInfoMgr::GetHomelessNames() const
{
    std::set<std::string> names;
    // Counts the records and not GetSubMeshCount, which is 0 while a foreign object is shown;
    // saving is possible then too.
    for (int i = 0; i < int(m_SubMeshes.size()); ++i) {
        const CTwSubMeshInfo& subMesh = m_SubMeshes[i];
        // An entry reads like "body, metal.fx: glow". ReloadFx compares these texts with those of
        // the last save, so both must be built in the same way.
        const std::string start = subMesh.strName + ", " + subMesh.strFx + ": ";
        for (const auto& [name, file] : subMesh.Chosen.TextureFiles)
            if (!file.empty() &&
                std::none_of(subMesh.Samplers.begin(), subMesh.Samplers.end(), [&](const auto& s) { return s.strName == name; }))
                names.insert(start + name + " = " + GetFileNameFromPath(file.c_str()));
        for (const auto& [name, value] : subMesh.Chosen.Values)
            if (FindParameter(i, name.c_str()) == -1)
                names.insert(start + name);
    }
    return names;
}

void CTwMeshInfoMgr::AssignDefaultFx(const char* szMeshPath)
{
    const auto folder = FolderOf(szMeshPath);
    for (int i = 0; i < GetSubMeshCount(); ++i) {
        const MapFiles maps = ReadMaps(Kernel().GetSubMeshRecord(m_nObject, i));
        // A specular picture outranks the others. If the effect is not in the list, the one that
        // LoadMesh bound stays.
        const char* szFx = maps.bSpecular ? "Specular.fx" : maps.bAny ? "Diffuse.fx" : "Default.fx";
        if (const FxFileEntry* pEntry = CTwMTBridge::GetInstance()->FindFx(szFx))
            SetFx(i, pEntry->strPath.c_str());
        for (size_t j = 0; j < m_SubMeshes[i].Samplers.size(); ++j) {
            const std::string name = ToSmall(m_SubMeshes[i].Samplers[j].strName);
            // Samplers are recognised by a part of their name: "DiffuseMap" gets the diffuse
            // picture. A name with both words counts as diffuse.
            const bool bDiffuse = name.find("diffuse") != std::string::npos;
            const bool bSpecular = name.find("specular") != std::string::npos;
            const std::string file = bDiffuse ? maps.strDiffuse : bSpecular ? maps.strSpecular : "";
            if (!file.empty())
                TakeTexture(i, int(j), file);
        }
    }
}

int CTwMeshInfoMgr::LoadSkin(const char* szPath)
{
    CTwFileStream stream(szPath);
    if (!stream.IsValid())
        return FailToOpen();
    constexpr int nOldestVersion = 0x1003;
    int nMarker = 0, nVersion = 0;
    if (!stream.ReadValue(nMarker) || !stream.ReadValue(nVersion) || nMarker != 0)
        return Fail(MT_ERROR_BAD_SKIN);
    if (nVersion < nOldestVersion)
        return Fail(MT_ERROR_OLD_SKIN);
    if (nVersion > TwSkinFile::VERSION)
        return Fail(MT_ERROR_NEW_SKIN);
    // The skin reads the file from its first byte, marker and version included.
    stream.Seek(0, 0);
    TwSkinFile skin;
    const bool bRead = skin.Read(&stream);
    NoteFile(szPath, bRead);
    if (!bRead)
        return Fail(MT_ERROR_BAD_SKIN);

    const auto folder = FolderOf(szPath);
    // The mesh is named relative to the skin, so the folder above must be in force here, and it
    // stays so for the textures in ApplySkin.
    const std::string mesh = Kernel().GetFullName(skin.MeshFile.c_str());
    if (const int nError = LoadMesh(mesh.c_str())) {
        NoteFile(szPath, false);   // the model before stays, which may be an older state of the same skin
        // The reason that LoadMesh recorded is read while the argument is built, before Fail
        // overwrites it.
        return Fail(nError, mesh + '\n' + CTwMTBridge::GetInstance()->GetErrorReason());
    }
    std::string missing;
    // Parts beyond the mesh's count are reported like those whose effect fails, each as a line
    // such as "2: metal.fx". The model stays loaded all the same.
    for (size_t i = 0; i < skin.SubMeshes.size(); ++i)
        if (int(i) >= GetSubMeshCount() || !ApplySkin(int(i), skin.SubMeshes[i]))
            missing += "\n" + std::to_string(i) + ": " + skin.SubMeshes[i].EffectFile;
    m_bModified = int(skin.SubMeshes.size()) < GetSubMeshCount();   // the game shows only parts that the file names
    return missing.empty() ? 0 : Fail(MT_ERROR_SKIN_PARTS, missing.substr(1));
}

/// false: the effect does not load or has fewer textures than the skin.
bool CTwMeshInfoMgr::ApplySkin(int nSubMesh, const TwSkinFileSubMesh& skin)
{
    bool bWhole = SetFx(nSubMesh, (CTwMTBridge::GetInstance()->GetFxFolder() + skin.EffectFile).c_str()) == 0;
    auto& samplers = m_SubMeshes[nSubMesh].Samplers;
    for (size_t j = 0; j < skin.Textures.size(); ++j) {
        // Surplus entries matter only if they name a file. With two samplers, a third entry that
        // is empty still counts as whole.
        if (j >= samplers.size())
            bWhole &= skin.Textures[j].empty();
        else
            TakeTexture(nSubMesh, int(j), skin.Textures[j]);
    }
    for (const TwSkinFileParam& parameter : skin.Params) {
        const int nValues = TwSkinFile::GetValueCount(parameter.nCode);
        if (SetParameter(nSubMesh, parameter.Name.c_str(), parameter.nCode, parameter.fValue) == 0 || nValues <= 0)
            continue;
        // Being in Chosen alone, the value shows up in GetHomelessNames, and RenewMaterial applies
        // it when the effect gets such a parameter.
        CUSTOM_PARAMETER_INFO& value = m_SubMeshes[nSubMesh].Chosen.Values[parameter.Name];   // until the effect has it again
        CopyText(value.szName, sizeof value.szName, parameter.Name.c_str());
        value.nCode = parameter.nCode;
        std::copy_n(parameter.fValue, nValues, value.fValue);
    }
    SetAlphaEnable(nSubMesh, skin.bAlphaBlend);
    SetAlpha(nSubMesh, skin.fAlpha);
    SetTwoSide(nSubMesh, skin.bTwoSided);
    SetAlphaAlign(nSubMesh, skin.bTwoPassAlpha);
    return bWhole;
}

int CTwMeshInfoMgr::SaveSkin(const char* szPath)
{
    TwSkinFile skin;
    skin.MeshFile = GetFileNameFromPath(m_strMeshFile.c_str());
    for (const CTwSubMeshInfo& subMesh : m_SubMeshes) {   // also while a physical object stands in the model's place
        TwSkinFileSubMesh& out = skin.SubMeshes.emplace_back();
        out.EffectFile = subMesh.strFx;
        // Empty names are written as well, because ApplySkin assigns textures by position.
        for (const CTwSamplerInfo& sampler : subMesh.Samplers)
            out.Textures.push_back(GetFileNameFromPath(sampler.strFile.c_str()));
        for (const CUSTOM_PARAMETER_INFO& parameter : subMesh.Parameters) {
            TwSkinFileParam& param = out.Params.emplace_back();
            param.Name = parameter.szName;
            param.nCode = parameter.nCode;
            std::copy_n(parameter.fValue, std::size(param.fValue), param.fValue);
        }
        out.bAlphaBlend = subMesh.bAlphaEnable;
        out.fAlpha = subMesh.fAlpha;
        out.bTwoSided = subMesh.bTwoSide;
        out.bTwoPassAlpha = subMesh.bAlphaAlign;
    }
    if (!SaveFiles(szPath, [&] { return TwSaveStream(szPath, [&](CTwDataStream& stream) { skin.Write(&stream); }); }))
        return MT_ERROR_SAVE;
    m_bModified = false;
    m_NotSaved = GetHomelessNames();
    CString strNames;
    for (const std::string& name : m_NotSaved)
        strNames += '\n' + name;
    if (!strNames.empty())
        AfxMessageBox((CString(szPath) + "\nhas lost what its effects have no place for now:\n" + strNames).c_str(), MB_ICONWARNING);
    // The mesh's path is resolved before the next line changes where names are looked up. The skin
    // holds bare file names, so files in other folders have to be pointed out.
    std::set<std::string> files = {Kernel().GetFullName(m_strMeshFile.c_str())};
    const auto folder = FolderOf(m_strMeshFile.c_str());
    for (const CTwSubMeshInfo& subMesh : m_SubMeshes)
        for (const CTwSamplerInfo& sampler : subMesh.Samplers)
            if (!sampler.strFile.empty())
                files.insert(Kernel().GetFullName(sampler.strFile.c_str()));
    TellOfFilesElsewhere(szPath, files);
    return 0;
}

static const char* FindPrimitiveName(intptr_t nType)
{
    static const char* const names[] = {"PointList", "LineList", "LineStrip", "TriangleList", "TriangleStrip", "TriangleFan"};
    // The types count from 1: 4 gives "TriangleList", while 0 or 7 gives "Unknown".
    return nType >= 1 && nType <= static_cast<intptr_t>(std::size(names)) ? names[nType - 1] : "Unknown";
}

int CTwMeshInfoMgr::GetPrimitiveCount(int nSubMesh) const { return int(Send(OBJMSG_GET_SUBMESH_PRIMITIVE_COUNT, nSubMesh)); }

const char* CTwMeshInfoMgr::GetPrimitiveTypeName(int nSubMesh) const
{
    return FindPrimitiveName(Send(OBJMSG_GET_SUBMESH_PRIMITIVE_TYPE, nSubMesh));
}

int CTwMeshInfoMgr::GetBoneCount(int nSubMesh) const { return int(Send(OBJMSG_GET_SUBMESH_BONE_COUNT, nSubMesh)); }

std::string CTwMeshInfoMgr::GetBoneName(int nSubMesh, int nBone) const
{
    return GetText(Send(OBJMSG_GET_SUBMESH_BONE_NAME, nSubMesh, nBone));
}

int CTwMeshInfoMgr::GetLODCount() const { return int(Send(OBJMSG_GET_LOD_COUNT)); }

// Like the setters after it, stores and sends but does not mark the model as modified, because
// loading and ApplyAll come this way too.
void CTwMeshInfoMgr::SetAlphaEnable(int nSubMesh, bool bEnable)
{
    m_SubMeshes[nSubMesh].bAlphaEnable = bEnable;
    Send(OBJMSG_SET_SUBMESH_ALPHA_BLEND, nSubMesh, bEnable);
}

void CTwMeshInfoMgr::SetAlpha(int nSubMesh, float fAlpha)
{
    m_SubMeshes[nSubMesh].fAlpha = fAlpha;
    // The message takes integers, so the float travels by address. It is this call's own copy and
    // is gone after the return.
    Send(OBJMSG_SET_SUBMESH_ALPHA, nSubMesh, reinterpret_cast<intptr_t>(&fAlpha));
}

void CTwMeshInfoMgr::SetTwoSide(int nSubMesh, bool bEnable)
{
    m_SubMeshes[nSubMesh].bTwoSide = bEnable;
    Send(OBJMSG_SET_SUBMESH_TWO_SIDED, nSubMesh, bEnable);
}

void CTwMeshInfoMgr::SetAlphaAlign(int nSubMesh, bool bEnable)
{
    m_SubMeshes[nSubMesh].bAlphaAlign = bEnable;
    Send(OBJMSG_SET_SUBMESH_TWO_PASS_ALPHA, nSubMesh, bEnable);
}

void CTwMeshInfoMgr::ToggleSubMeshHidden(int nSubMesh)
{
    bool& bHidden = m_SubMeshes[nSubMesh].bHidden;
    bHidden = !bHidden;
    // The message asks for visible, the record holds hidden, hence the negation. SaveSkin does not
    // write this state.
    Send(OBJMSG_SET_SUBMESH_SHOW, nSubMesh, !bHidden);
}

// Sends nothing with a single level, nor without an object, where the count is 0.
void CTwMeshInfoMgr::DecreaseLOD()
{
    if (GetLODCount() > 1)
        Send(OBJMSG_LOD_DOWN);
}

void CTwMeshInfoMgr::IncreaseLOD()
{
    if (GetLODCount() > 1)
        Send(OBJMSG_LOD_UP);
}
