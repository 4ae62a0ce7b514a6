/*
 * Loads a skin, which names a mesh and gives each sub-mesh an effect, textures, editable values
 * and blending. Load parses the file, then takes mesh, materials and textures from the kernel as
 * slot numbers, which the skin holds until Clear gives them back. The remaining methods answer
 * questions from the stored data.
 */
#include "twskin.h"

#include "twdiagnostics.h"
#include "twimplmaterial.h"
#include "twkernel.h"
#include "twskinfile.h"
#include <algorithm>

namespace {

// The kind is the sampler type that the material reports; all but 1 and 2 load as an ordinary
// texture.
int LoadTextureOfKind(const char* szName, int nKind)
{
    switch (nKind) {
    case 1:
        return Kernel().LoadCubeTexture(szName);
    case 2:
        return Kernel().LoadVolumeTexture(szName);
    default:
        return Kernel().LoadTexture(szName, 0);
    }
}

}

// Defined here because the unique_ptr members can delete a CTwMaterialParam only where its type is
// complete.
TwSkinSubMeshInfo::TwSkinSubMeshInfo() = default;
TwSkinSubMeshInfo::~TwSkinSubMeshInfo() = default;

int CTwSkin::Load(CTwDataStream* pStream)
{
    TwSkinFile file;
    if (!TwAssert(pStream, "pStream"))
        return -1;
    if (!file.Read(pStream)) {
        TwTellFile("Load skin fail %s", m_Name.c_str());
        return -1;
    }
    // An unreadable file leaves the old skin in place. A failure after this point returns -1 with
    // the skin partly filled, and the next Clear releases what was taken.
    Clear();
    m_MeshFile = file.MeshFile;
    m_nMesh = Kernel().LoadMesh(-1, m_MeshFile.c_str());
    if (m_nMesh == -1)
        return -1;
    for (const TwSkinFileSubMesh& subMesh : file.SubMeshes)
        if (!AddSubMesh(subMesh))
            return -1;
    return 0;
}

bool CTwSkin::AddSubMesh(const TwSkinFileSubMesh& file)
{
    // The entry joins the list before anything is loaded, so Clear finds its slots even if this
    // method fails.
    TwSkinSubMeshInfo& info = *m_SubMeshes.emplace_back(std::make_unique<TwSkinSubMeshInfo>());
    info.EffectFile = file.EffectFile;
    info.nMaterial = Kernel().LoadMaterial((Kernel().GetDataPath() + file.EffectFile).c_str(), true);
    const CTwMaterial* pMaterial = Kernel().GetMaterial(info.nMaterial);
    if (!TwAssert(pMaterial, "pMaterial"))
        return false;

    // An empty name still gets an entry, so that place i in the list keeps meaning sampler i.
    // Names beyond the material's samplers are loaded as kind 0.
    for (const std::string& texture : file.Textures) {
        const int nSampler = int(info.Samplers.size());
        TwSkinSampler& sampler = info.Samplers.emplace_back(TwSkinSampler{texture});
        if (texture.empty())
            TwDebugPrint(" %s 's Sampler %d/%d Bad \n", m_MeshFile.c_str(), int(m_SubMeshes.size()) - 1, nSampler);
        else
            sampler.nTexture =
                LoadTextureOfKind(texture.c_str(), nSampler < pMaterial->GetSamplerCount() ? pMaterial->GetSamplerType(nSampler) : 0);
    }
    for (size_t i = 0; i < file.Params.size(); ++i) {
        const TwSkinFileParam& param = file.Params[i];
        if (TwSkinFile::GetValueCount(param.nCode) <= 0)
            continue;
        CTwMaterialParam& stored =
            *info.Params.emplace_back(std::make_unique<CTwMaterialParam>(CTwImplMaterial::GetParameterType(param.nCode)));
        // Counts skipped values too, as it is the place in the file: if the second of three is
        // skipped, the stored ones get 0 and 2.
        stored.m_nCustomIndex = int(i);
        stored.m_nCode = param.nCode;
        std::copy(std::begin(param.fValue), std::end(param.fValue), stored.m_fValue);
    }
    info.bAlphaBlend = file.bAlphaBlend;
    info.fAlpha = file.fAlpha;
    info.bTwoSided = file.bTwoSided;
    info.bTwoPassAlpha = file.bTwoPassAlpha;
    return true;
}

void CTwSkin::Clear()
{
    for (const auto& pInfo : m_SubMeshes) {
        for (const TwSkinSampler& sampler : pInfo->Samplers)
            Kernel().ReleaseTexture(sampler.nTexture);
        Kernel().ReleaseMaterial(pInfo->nMaterial);
    }
    m_SubMeshes.clear();
    if (m_nMesh != -1)
        Kernel().DeleteMesh(m_nMesh);
    // Marks the mesh as given back, so that a second Clear does not delete it again.
    m_nMesh = -1;
}

// Unlike CTwMesh, the skin does not delete itself at 0; the caller has to act on the returned
// count.
int CTwSkin::Release()
{
    const int nCount = --m_nRefCount;
    TwAssert(nCount >= 0, "nNewRefCount >= 0");
    return nCount;
}

const char* CTwSkin::GetFileName() const { return TwGetFileName(m_Name.c_str()); }

// Appends to the list, with repeated and empty names included.
void CTwSkin::GetTextureNames(std::vector<std::string>* pNames) const
{
    for (const auto& pInfo : m_SubMeshes)
        for (const TwSkinSampler& sampler : pInfo->Samplers)
            pNames->push_back(sampler.Name);
}

// A sub-mesh without the value counts as zero: 1 in one sub-mesh and none in another give 0.5. If
// a code occurs twice in a sub-mesh, the last one counts.
D3DXVECTOR4 CTwSkin::GetAverageParameter(int nCode) const
{
    D3DXVECTOR4 sum(0, 0, 0, 0);
    for (const auto& pInfo : m_SubMeshes) {
        D3DXVECTOR4 value(0, 0, 0, 0);
        for (const auto& pParam : pInfo->Params)
            if (pParam->m_nCode == nCode)
                value = D3DXVECTOR4(pParam->m_fValue);
        sum += value;
    }
    // Without sub-meshes the zero sum is returned, which avoids dividing by zero.
    return m_SubMeshes.empty() ? sum : sum / float(m_SubMeshes.size());
}
