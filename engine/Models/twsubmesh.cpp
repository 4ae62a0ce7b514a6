/*
 * Holds the levels of detail of one sub-mesh, each in a CTwStream, and draws the one that the
 * global g_nCurrentLOD selects. Load comes first because it clears everything, then AddLOD for
 * further levels, bone binding, and BuildVertexDeclarations, which matches streams to the inputs
 * of the effect and makes the stream maps that drawing takes. SetWorldMatrix precedes the render
 * methods, which begin and end pass 0 themselves; EndRender closes the material. The rest samples
 * animated texture coordinates and joins single-level mesh files into one.
 */
#include "twsubmesh.h"

#include <algorithm>

#include "3ddevice.h"
#include "printtotext.h"
#include "twani.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "twimplmaterial.h"
#include "twkernel.h"
#include "twmesh.h"
#include "twposetable.h"
#include "winsystem.h"
#include "wintext.h"

namespace {

/// The keys around the frame; outside them both are the end key.
template <class Use>
bool SampleKeys(const std::vector<TwUVKey>& keys, float fFrame, Use use)
{
    // Without keys the callback does not run, so the caller's output stays as it was.
    if (keys.empty())
        return false;
    // Finds the first key at or after the frame, which needs keys in ascending order.
    const auto upper = std::find_if(keys.begin(), keys.end(), [=](const TwUVKey& key) { return key.nFrame >= fFrame; });
    if (upper == keys.begin() || upper == keys.end()) {
        const TwUVKey& key = upper == keys.end() ? keys.back() : *upper;
        use(key, key, 0.0f);
        return true;
    }
    const TwUVKey& lower = upper[-1];
    // With keys at 10 and 20, frame 15 gives (15 - 10) / (20 - 10) = 0.5. The lower key lies
    // strictly before the frame and the upper one not before it, so the divisor is above zero even
    // when keys share a frame.
    use(lower, *upper, (fFrame - float(lower.nFrame)) / (float(upper->nFrame) - float(lower.nFrame)));
    return true;
}

}

CTwSubMesh::~CTwSubMesh() { CTwSubMesh::Clear(); }

// m_nBoneIndex survives this and Load too, so the bone must be bound again after loading other
// data.
void CTwSubMesh::Clear()
{
    m_Streams.clear();
    m_UVKeys.clear();
}

void CTwSubMesh::Load(const TwSubMeshData& data)
{
    Clear();
    m_BoneName = data.BoneName;
    m_NodeName = data.NodeName;
    m_Material = data.Material;
    m_UVKeys = data.UVKeys;
    // The last byte of the raw material is the flag for animated coordinates; it counts only when
    // the data has a material.
    m_bUVAnimated = data.bMaterial && data.Material.Raw[sizeof data.Material.Raw - 1];
    AddLOD(data);
}

// The order of calls sets the level: Load makes level 0, the next call level 1.
void CTwSubMesh::AddLOD(const TwSubMeshData& data) { m_Streams.emplace_back(std::make_unique<CTwStream>())->Load(data.Stream); }

// A sub-mesh with fewer levels uses its last one: level 3 asked of two streams gives stream 1. The
// render methods use the result unchecked, so at least one level must be loaded.
CTwStream* CTwSubMesh::GetCurrentStream() const { return GetStream(std::min(g_nCurrentLOD, GetStreamCount() - 1)); }

// An absent level gives 0, the same answer as a rigid stream.
int CTwSubMesh::GetStreamTechnique(int nLOD) const
{
    const CTwStream* pStream = GetStream(nLOD);
    return pStream ? pStream->GetTechnique() : 0;
}

int CTwSubMesh::GetPrimitiveCount(int nLOD) const
{
    const CTwStream* pStream = GetStream(nLOD);
    return pStream ? pStream->GetPrimitiveCount() : 0;
}

// Bones

void CTwSubMesh::BindBoneNames(const std::vector<std::string>& names)
{
    // Ignores case and takes the first match; -1 leaves the sub-mesh attached to no bone.
    const auto isSame = [this](const std::string& name) { return _stricmp(name.c_str(), m_BoneName.c_str()) == 0; };
    const auto found = std::find_if(names.begin(), names.end(), isSame);
    m_nBoneIndex = found == names.end() ? -1 : int(found - names.begin());
}

void CTwSubMesh::BindAni(const CTwAni* pAni)
{
    if (TwAssert(pAni, "pAni"))
        m_nBoneIndex = pAni->FindBone(m_BoneName.c_str());
}

// Vertex declarations

void CTwSubMesh::BuildVertexDeclarations(CTwImplMaterial* pMaterial)
{
    CTwMaterial* pEffect = pMaterial->GetMaterial();
    // Covers the levels that both the sub-mesh and the material have; without an effect nothing is
    // built.
    for (int nLOD = 0; pEffect && nLOD < std::min(GetStreamCount(), pMaterial->GetLODCount()); ++nLOD) {
        CTwStream& stream = *m_Streams[nLOD];
        // The number of bones per vertex selects the technique, so levels can differ in their
        // inputs and each gets its own map and declaration.
        const int nTechnique = pEffect->GetTechniqueIndex(stream.GetTechnique());
        const std::vector<D3DXSEMANTIC>& inputs = pEffect->GetTechniqueSemantics(nTechnique);
        CTwImplMaterial::LOD& lod = pMaterial->GetLOD(nLOD);
        lod.StreamMap.assign(inputs.size(), -1);
        std::vector<D3DVERTEXELEMENT9> elements;
        for (size_t i = 0; i < inputs.size(); ++i) {
            const int nUsage = int(inputs[i].Usage), nUsageIndex = int(inputs[i].UsageIndex);
            // Must run before FindStream so that a tangent or binormal the shader asks for can be
            // found. It adds nothing for other usages.
            stream.GenerateTangents(nUsage);
            lod.StreamMap[i] = stream.FindStream(nUsage, nUsageIndex);
            if (lod.StreamMap[i] == -1)
                continue;   // the shader reads zeros
            const int nType = stream.GetElements()[lod.StreamMap[i]].nType;
            // Each input has a device stream to itself, at offset 0, numbered as SetStreams binds
            // it. If normals are input 1 but element 2, the declaration says stream 1 and the map
            // sends element 2 there.
            elements.push_back({WORD(i), 0, BYTE(nType), D3DDECLMETHOD_DEFAULT, BYTE(nUsage), BYTE(nUsageIndex)});
        }
        elements.push_back(D3DDECL_END());
        lod.nVertexDeclaration = Kernel().CreateVertexDeclaration(elements.data());
    }
}

// Drawing

D3DXMATRIX CTwSubMesh::GetWorldMatrix(const D3DXMATRIX& object, const D3DXMATRIX* pBones) const
{
    // Without bone matrices or a bound bone, the object matrix alone places the sub-mesh. A bound
    // index must lie within pBones.
    if (!pBones || m_nBoneIndex == -1)
        return object;
    D3DXMATRIX world;
    TwMultiplyAffine(world, pBones[m_nBoneIndex], object);
    return world;
}

void CTwSubMesh::SetWorldMatrix(C3DDevice*, CTwMaterial* pMaterial, const D3DXMATRIX* pObject, const D3DXMATRIX* pBones)
{
    pMaterial->SetWorldMatrix(GetWorldMatrix(*pObject, pBones));
    pMaterial->ApplySharedParameters();
}

// Leaves the pass open; the caller draws and then calls EndPass. The map must belong to the
// current level and technique, as its length is taken from the technique.
void CTwSubMesh::BeginPass(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap) const
{
    pMaterial->BeginPass(0);
    pMaterial->CommitChanges();
    GetCurrentStream()->SetStreams(pDevice, pMaterial->GetTechniqueSemanticCount(pMaterial->GetCurrentTechnique()), pStreamMap);
}

void CTwSubMesh::Render(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap)
{
    BeginPass(pDevice, pMaterial, pStreamMap);
    GetCurrentStream()->Draw(pDevice);
    pMaterial->EndPass();
}

void CTwSubMesh::RenderStream(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap)
{
    // The qualified name calls this very Render, even if a derived class has its own.
    CTwSubMesh::Render(pDevice, pMaterial, pStreamMap);
}

void CTwSubMesh::RenderTwoSided(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap)
{
    const CTwStream* pStream = GetCurrentStream();
    BeginPass(pDevice, pMaterial, pStreamMap);
    // First what is opaque, with depth, then the soft rest: back sides, front sides.
    pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    pDevice->SetRenderState(D3DRS_ZWRITEENABLE, TRUE);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    // The comparison is not set here, so which pixels pass depends on the alpha function already
    // in force.
    pDevice->SetRenderState(D3DRS_ALPHAREF, 255);
    pStream->Draw(pDevice);
    pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_CW);
    // Soft pixels must not write depth, or back sides could hide what is blended after them.
    pDevice->SetRenderState(D3DRS_ZWRITEENABLE, FALSE);
    // The first draw left its own depth behind; LESS rejects equal depth, so those opaque pixels
    // are not blended a second time.
    pDevice->SetRenderState(D3DRS_ZFUNC, D3DCMP_LESS);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);
    pStream->Draw(pDevice);
    pDevice->SetRenderState(D3DRS_CULLMODE, D3DCULL_CCW);
    pStream->Draw(pDevice);
    // Sets fixed values, not saved ones; only the alpha reference comes from the device. Culling
    // stays at CCW and the alpha test stays off.
    pDevice->SetRenderState(D3DRS_ZWRITEENABLE, TRUE);
    pDevice->SetRenderState(D3DRS_ZFUNC, D3DCMP_LESSEQUAL);
    pDevice->SetRenderState(D3DRS_ALPHAREF, pDevice->GetAlphaRef());
    pMaterial->EndPass();
}

// Draws each vertex once as a point, so the indices play no part.
void CTwSubMesh::RenderPoints(C3DDevice* pDevice, CTwMaterial* pMaterial, const int* pStreamMap)
{
    BeginPass(pDevice, pMaterial, pStreamMap);
    GetCurrentStream()->DrawPoints(pDevice);
    pMaterial->EndPass();
}

void CTwSubMesh::EndRender(C3DDevice*, CTwMaterial* pMaterial) { pMaterial->EndMaterial(); }

void CTwSubMesh::DrawShadowStream(C3DDevice* pDevice, const CTwStream& stream)
{
    const int map[] = {stream.FindStream(D3DDECLUSAGE_POSITION, 0), stream.FindStream(D3DDECLUSAGE_BLENDINDICES, 0),
                       stream.FindStream(D3DDECLUSAGE_BLENDWEIGHT, 0)};
    // The inputs have a fixed order and the bones per vertex set how many are bound: 0 gives
    // position alone, 1 adds the bone indices, 2 or more add the weights. Four bones still give
    // min(4, 2) + 1 = 3.
    stream.SetStreams(pDevice, std::min(stream.GetTechnique(), 2) + 1, map);
    stream.Draw(pDevice);
}

void CTwSubMesh::RenderShadowMap(C3DDevice* pDevice, CTwMaterial* pMaterial)
{
    pMaterial->BeginPass(0);
    pMaterial->CommitChanges();
    DrawShadowStream(pDevice, *GetCurrentStream());
    pMaterial->EndPass();
}

void CTwSubMesh::RenderShadowVolume(C3DDevice* pDevice, CTwMaterial* pMaterial)
{
    pMaterial->BeginPass(0);
    pMaterial->CommitChanges();
    // Needs a volume from BuildShadowVolume; without one both calls do nothing and the pass stays
    // empty.
    GetCurrentStream()->SetShadowStreams(pDevice);
    GetCurrentStream()->DrawShadowVolume(pDevice);
    pMaterial->EndPass();
}

// Animated texture coordinates

bool CTwSubMesh::SampleUVPosition(D3DXVECTOR3* pOut, float fFrame) const
{
    return SampleKeys(m_UVKeys, fFrame,
                      [=](const TwUVKey& a, const TwUVKey& b, float t) { D3DXVec3Lerp(pOut, &a.vPosition, &b.vPosition, t); });
}

bool CTwSubMesh::SampleUVRotation(D3DXQUATERNION* pOut, float fFrame) const
{
    return SampleKeys(m_UVKeys, fFrame,
                      [=](const TwUVKey& a, const TwUVKey& b, float t) { D3DXQuaternionSlerp(pOut, &a.qRotation, &b.qRotation, t); });
}

bool CTwSubMesh::SampleUVScale(D3DXVECTOR3* pOut, float fFrame) const
{
    return SampleKeys(m_UVKeys, fFrame, [=](const TwUVKey& a, const TwUVKey& b, float t) { D3DXVec3Lerp(pOut, &a.vScale, &b.vScale, t); });
}

// Merging files

namespace {

// In bytes, 16 * 1,048,576 = 16,777,216, for each source file and not for the sum.
constexpr int LARGEST_FILE = 16 << 20;

// Blocks until the user closes the box.
void TellUser(const char* szFormat, const char* szFile, int nSize = 0)
{
    MessageBoxA(nullptr, PrintToText(szFormat, szFile, nSize).c_str(), "엔진 메세지 박스", MB_OK);
}

/// Whether the file has one level with that many parts; -1 takes any number and sets it.
bool CanMerge(const char* szFile, int& nParts)
{
    CTwFileStream stream(szFile);
    TwMeshFile file;
    if (!stream.IsValid() || !file.Read(&stream) || file.Levels.size() != 1)
        return false;
    const int nCount = int(file.Levels[0].GetParts().size());
    // The first file sets the number and the rest must match it: with 3, 3 and 2 parts the third
    // is refused.
    if (nParts == -1)
        nParts = nCount;
    return nCount == nParts;
}

/// Copies the first header with the number of levels in it; the oldest headers end before that word.
bool CopyHeader(CTwDataStream& in, CTwDataStream& out, int nLevels)
{
    constexpr int nLevelCountWord = 4;
    int words[nLevelCountWord + 1];
    if (!in.Read(words, 4 * nLevelCountWord, 4))
        return false;
    int nIgnored;
    // The first word is the header's size in bytes. A size of 16 or less has no level count, so it
    // becomes 20 to cover the added word. Otherwise the old count is read and dropped; a header of
    // 28 keeps its size, and its last 8 bytes follow with the rest of the file.
    if (words[0] <= 4 * nLevelCountWord)
        words[0] = sizeof words;
    else if (!in.Read(&nIgnored, 4, 4))
        return false;
    words[nLevelCountWord] = nLevels;
    return out.Write(words, sizeof words, 4);
}

bool AppendFiles(const char** szFiles, int nCount, CTwDataStream& out)
{
    for (int i = 0; i < nCount; ++i) {
        CTwFileStream in(szFiles[i]);
        if (!in.IsValid() || (i == 0 && !CopyHeader(in, out, nCount)))
            return false;
        // For the first file this is what follows the words already read; later files go in with
        // their own headers.
        const DWORD nRest = in.GetSize() - in.Tell();
        if (out.CopyFrom(&in, nRest) != nRest)
            return false;
    }
    return true;
}

}

int CTwSubMesh::MergeLODFiles(const char** szFiles, int nCount, const char* szOut)
{
    if (nCount < 1 || nCount > MAX_LOD_COUNT)
        return 0;
    int nParts = -1;
    // Checks all files before the output is opened, so a refusal leaves an existing szOut
    // untouched. The order of szFiles becomes the order of the levels.
    for (int i = 0; i < nCount; ++i) {
        if (!CanMerge(szFiles[i], nParts)) {
            TellUser("TM 이 LOD 1개 짜리가 아니거나, 서브메쉬 갯수가 다릅니다 %s", szFiles[i]);
            return 0;
        }
        const int nSize = int(CTwFileStream(szFiles[i]).GetSize());
        if (nSize > LARGEST_FILE) {
            TellUser("메쉬 파일 크기가 범위를 벗어납니다 %s %d", szFiles[i], nSize);
            return 0;
        }
    }
    // Returns 1 when written and 0 on failure, which goes to the console and not to a message box.
    if (TwSaveStream(szOut, [&](CTwDataStream& out) { return AppendFiles(szFiles, nCount, out); }))
        return 1;
    TwConsolePrint("%s File Create Failed", szOut);
    return 0;
}
