#pragma once
#include "singleton.h"
#include "twmaterial.h"
#include <map>
#include <set>
#include <string>
#include <vector>

struct TwSkinFileSubMesh;

/// One texture of a sub-mesh's effect.
struct CTwSamplerInfo
{
    int nTexture = -1;     // slot
    std::string strFile;   // as it was chosen; empty: none
    std::string strName;   // the effect's
    int nKind = 0;         // 0 plain, 1 cube, 2 volume
};

/// What was chosen for an effect, by the effect's names: also for what a change of its file has taken away.
struct CTwFxChoices
{
    std::map<std::string, CUSTOM_PARAMETER_INFO> Values;
    std::map<std::string, std::string> TextureFiles;
};

/// How one sub-mesh is dressed.
struct CTwSubMeshInfo
{
    std::string strName;
    bool bHidden = false;
    bool bAlphaEnable = false;
    float fAlpha = 1;
    bool bTwoSide = false;
    bool bAlphaAlign = false;   // drawn in two passes
    std::string strFx;          // without folder
    int nMaterial = -1;         // slot
    std::vector<CUSTOM_PARAMETER_INFO> Parameters;
    std::vector<CTwSamplerInfo> Samplers;
    CTwFxChoices Chosen;
    std::map<std::string, CTwFxChoices> Before;   // of effects that it had, also as the mesh came; names in small letters
};

/// Owns the model that is edited: mesh, animations, the object that shows them, and how each sub-mesh is dressed. Every change
/// is kept here and goes to the object at once. Loads answer 0 or one of MT_ERROR; a file that cannot be read leaves the model
/// as it is.
class CTwMeshInfoMgr : public CSingleton<CTwMeshInfoMgr>
{
public:
    int LoadMesh(const char* szPath);
    /// Applies to the loaded mesh; without one, the mesh file of the same name is loaded first.
    int LoadAnimation(const char* szPath);
    int LoadSkin(const char* szPath);
    int SaveSkin(const char* szPath);
    void Clear();
    /// Another object takes the place of the present one, which is deleted. bForeign: it does not show this mesh.
    void SetObjectHandle(int nObject, bool bForeign = false);
    void ShowMesh();   // without animation, after another object stood in its place
    bool IsMeshShown() const { return m_nMesh != -1 && !m_bForeign; }
    /// Writes the box that the user edited into the mesh file. false: the file is no longer the one that was opened, or it failed.
    bool SaveBox();

    int GetObjectHandle() const { return m_nObject; }   // -1: none
    int GetMeshSlot() const { return m_nMesh; }         // -1: none
    const std::string& GetMeshFileName() const { return m_strMeshFile; }

    /// Whether the user changed something since the model was opened or saved.
    bool IsModified() const { return m_bModified; }
    void SetModified(bool bModified = true) { m_bModified = bModified; }

    int GetSubMeshCount() const { return m_nObject == -1 || m_bForeign ? 0 : int(m_SubMeshes.size()); }
    const CTwSubMeshInfo& GetSubMesh(int nSubMesh) const { return m_SubMeshes[nSubMesh]; }
    int GetPrimitiveCount(int nSubMesh) const;
    const char* GetPrimitiveTypeName(int nSubMesh) const;
    int GetBoneCount(int nSubMesh) const;
    std::string GetBoneName(int nSubMesh, int nBone) const;
    /// In any letter case; -1: the effect has no such parameter.
    int FindParameter(int nSubMesh, const char* szName) const;
    int GetLODCount() const;

    /// false: the sub-mesh has bones, and with that effect it would not be seen where they are.
    bool MovesWithFx(int nSubMesh, const char* szPath) const;
    /// An effect that does not load leaves the old one. The new one starts without textures.
    int SetFx(int nSubMesh, const char* szPath);
    /// The same for an effect that the user picks: its file is read again for all sub-meshes that have it, which keep what they wear.
    /// One that the sub-mesh had before comes back with its textures and values.
    int PickFx(int nSubMesh, const char* szPath);
    /// Reads the file again even when it is loaded; null or empty: none. A file that does not load changes nothing.
    int SetTexture(int nSubMesh, int nSampler, const char* szFile);
    /// A parameter that the effect does not have changes nothing.
    int SetParameter(int nSubMesh, const char* szName, int nCode, const float* pValue);
    void SetAlphaEnable(int nSubMesh, bool bEnable);
    void SetAlpha(int nSubMesh, float fAlpha);
    void SetTwoSide(int nSubMesh, bool bEnable);
    void SetAlphaAlign(int nSubMesh, bool bEnable);
    void ToggleSubMeshHidden(int nSubMesh);
    /// Leaves are thinned out before the lens of a battle, not here.
    void ShowWholeFoliage() const;
    void DecreaseLOD();
    void IncreaseLOD();
    /// Files that are part of the skin but could not be read.
    std::set<std::string> GetMissingTextures() const;
    /// Reads all pictures again; gives the files that could not be read and keep their old picture.
    std::set<std::string> ReloadTextures();
    /// Brings a changed effect file into the sub-meshes that are drawn with it; they keep textures and edited values.
    void ReloadFx(const char* szFileName);

private:
    int CheckMesh(const char* szPath);
    bool TakeMaterial(int nSubMesh, int nMaterial);
    void RenewMaterial(int nSubMesh);
    void ShowTexture(int nSubMesh, int nSampler) const;
    void NameTexture(int nSubMesh, int nSampler, const std::string& file);
    void TakeTexture(int nSubMesh, int nSampler, const std::string& file);
    void DropTextures(CTwSubMeshInfo& subMesh);
    /// Textures and values that were chosen and have no place in the effects as they are now.
    std::set<std::string> GetHomelessNames() const;
    void AssignDefaultFx(const char* szMeshPath);
    void ApplyAll();
    bool ApplySkin(int nSubMesh, const TwSkinFileSubMesh& skin);
    intptr_t Send(int nMessage, intptr_t p1 = 0, intptr_t p2 = 0, intptr_t p3 = 0) const;

    std::vector<CTwSubMeshInfo> m_SubMeshes;
    int m_nMesh = -1;
    int m_nAni = -1;
    int m_nObject = -1;
    std::string m_strMeshFile;
    size_t m_nMeshPrint = 0;   // of the file's bytes
    bool m_bForeign = false;
    bool m_bModified = false;
    std::set<std::string> m_NotSaved;   // names that the skin file lacks since it was saved
};
