/*
 * Compiles an effect file and sorts the parameters it recognises by who supplies the value: the
 * engine for a draw, the engine for a scene, the artist, or a caller with texture slots. Load
 * fills these lists at once or leaves that to Bind, and the setters of a draw then walk them by
 * handle. The handles belong to the present effect, so Clear drops them with it and Reload gathers
 * new ones. Vertex declarations live here too, with a copy of their elements from which they can
 * be made again.
 */
#include "twmaterial.h"
#include "3ddevice.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twprofile.h"
#include "twshaderparameters.h"
#include "winsync.h"
#include "wintext.h"
#include <algorithm>

TwComPtr<ID3DXEffectPool> CTwMaterial::s_pEffectPool;
DWORD CTwMaterial::s_nScene = 0;
// Goes on counting when a scene ends, so a material that still holds an earlier scene's number
// sees that the new one differs.
DWORD CTwMaterial::s_nLastScene = 0;

namespace {

// Takes the first row that fits, whatever the case of the letters. The class must fit too, so a
// semantic on a parameter of another class finds nothing. szSemantic must not be null; the callers
// test that first.
const TwShaderParameter* FindSemantic(const char* szSemantic, TwShaderParameter::Class nClass)
{
    for (const TwShaderParameter& row : TwGetShaderParameters())
        if (row.nClass == nClass && _stricmp(row.szSemantic, szSemantic) == 0)
            return &row;
    return nullptr;
}

const char* GetCustomName(int nCode)
{
    if (nCode == TW_PARAM_UNKNOWN)
        return "default";
    for (const TwShaderParameter& row : TwGetShaderParameters())
        if (row.IsEditable() && row.nCode == nCode)
            return row.szSemantic;
    return "?";
}

// D3DX numbers the texture types in one run from the plain one to the cube, so the range leaves
// out strings before it and samplers after it.
bool IsTexture(const D3DXPARAMETER_DESC& desc)
{
    return desc.Class == D3DXPC_OBJECT && desc.Type >= D3DXPT_TEXTURE && desc.Type <= D3DXPT_TEXTURECUBE;
}

const D3DXVECTOR4* ToVector(const float* pValues) { return reinterpret_cast<const D3DXVECTOR4*>(pValues); }

}

// Counts a reference only when the compile succeeds.
int CTwMaterial::Load(const char* szPath, bool bBind)
{
    m_bBind = bBind;
    const CTwScopeProfile profile(0, szPath);
    // The TwReceive temporary hands the effect over when this statement ends, so m_pEffect is up
    // to date only from the next line on.
    const int nResult = Kernel().CreateEffectFromFile(szPath, s_pEffectPool.get(), TwReceive(m_pEffect));
    if (FAILED(nResult)) {
        m_pEffect.reset();
        TwTellFile("File [%s] Failed Compile Material!!", Kernel().GetDevice()->GetBrokenEffectFile(szPath).c_str());
    } else {
        m_pEffect->GetDesc(&m_EffectDesc);
        if (m_EffectDesc.Techniques == 0)
            TwTellFile("%s has no technique: nothing is drawn with it", szPath);
        AddRef();
    }
    // The path is kept after a failure as well, because Reload compiles from it.
    SetPath(szPath);
    if (m_pEffect && bBind)
        BindParameters();
    return nResult;
}

void CTwMaterial::Bind()
{
    // A material already bound is skipped, or its lists would hold the handles twice. Without an
    // effect only the flag is set, and the next successful Reload then binds.
    if (!m_bBind && m_pEffect)
        BindParameters();
    m_bBind = true;
}

int CTwMaterial::Reload()
{
    // Load adds a reference on success and none on failure, so the old count is put back either
    // way: with 3 holders it goes 3, 4, 3.
    const int nReferences = m_nReferences;
    Clear();
    // A copy, because Load assigns m_Path from the very pointer it is given.
    const std::string path = m_Path;
    const int nResult = Load(path.c_str(), m_bBind);
    m_nReferences = nReferences;
    return nResult;
}

// Leaves the path, the reference count and m_bBind alone; Reload relies on them afterwards.
void CTwMaterial::Clear()
{
    for (auto& semantics : m_Semantics)
        semantics.clear();
    m_nInstancingTechnique = -1;
    m_OfObject.clear();
    m_OfScene.clear();
    // With the old number, a material reloaded in the middle of a scene would pass for up to date,
    // and the new effect would miss the values of the scene.
    m_nScene = 0;
    m_Customs.clear();
    m_OwnValues.clear();
    m_bDrawn = false;
    m_Samplers.clear();
    m_pEffect.reset();
}

// The last release deletes the object, so it must come from new and not be touched after a result
// of 0. A material that failed to load has no reference, and one call deletes it too.
int CTwMaterial::Release()
{
    const int nLeft = --m_nReferences;
    if (nLeft > 0)
        return nLeft;
    delete this;
    return 0;
}

void CTwMaterial::SetPath(const char* szPath) { m_Path = szPath; }

const char* CTwMaterial::GetFileName() const { return TwGetFileName(m_Path.c_str()); }

int CTwMaterial::LoadFromDataFolder(const char* szName, bool bBind)
{
    CTwKernel& kernel = Kernel();
    // The name is appended as it stands, so the data path has to end with its separator.
    return kernel.LoadMaterial((std::string(kernel.GetDataPath()) + szName).c_str(), bBind);
}

void CTwMaterial::CreateEffectPool()
{
    if (!s_pEffectPool)
        D3DXCreateEffectPool(TwReceive(s_pEffectPool));
}

void CTwMaterial::ReleaseSharedData() { s_pEffectPool.reset(); }

void CTwMaterial::BindParameters()
{
    if (!TwAssert(IsLoaded(), "m_pEffect"))
        return;
    BindTechniques();
    m_hWorldMatrixArray = nullptr;
    // Counts all textures of the effect, those set by the engine included, so that GetSamplerName
    // can find the same one again.
    int nTexture = 0;
    for (UINT i = 0; i < m_EffectDesc.Parameters; ++i) {
        const D3DXHANDLE hParameter = m_pEffect->GetParameter(nullptr, i);
        D3DXPARAMETER_DESC desc;
        m_pEffect->GetParameterDesc(hParameter, &desc);
        if (IsTexture(desc)) {
            BindTexture(hParameter, desc.Semantic, nTexture++);
            continue;
        }
        // D3DX orders the classes scalar, vector, matrix by rows, matrix by columns, then objects
        // and structs; what lies beyond the matrices isn't bound.
        if (!desc.Semantic || desc.Class > D3DXPC_MATRIX_COLUMNS)
            continue;
        const auto nClass = desc.Class == D3DXPC_SCALAR   ? TwShaderParameter::SCALAR
                            : desc.Class == D3DXPC_VECTOR ? TwShaderParameter::VECTOR
                                                          : TwShaderParameter::MATRIX;
        if (nClass == TwShaderParameter::MATRIX && _stricmp(desc.Semantic, "worldmatrixarray") == 0)
            m_hWorldMatrixArray = hParameter;
        const TwShaderParameter* pRow = FindSemantic(desc.Semantic, nClass);
        // A row that names a parameter holds for that name only; a row without one takes any
        // parameter with the semantic.
        if (!pRow || (pRow->szParameter && _stricmp(pRow->szParameter, desc.Name) != 0))
            continue;
        if (pRow->IsEditable()) {
            // m_Customs and m_OwnValues grow together: one index serves both. The value is read
            // now, before a draw can overwrite what the file says.
            m_Customs.push_back({hParameter, pRow->nCode});
            m_pEffect->GetValue(hParameter, &m_OwnValues.emplace_back(), sizeof m_OwnValues[0]);
        } else if (pRow->pfnSetOfObject)
            m_OfObject.push_back({hParameter, pRow->pfnSetOfObject});
        else
            m_OfScene.push_back({hParameter, pRow->pfnSet});
    }
}

void CTwMaterial::BindTechniques()
{
    TwAssert(m_EffectDesc.Techniques <= TW_MAX_TECHNIQUE, "Technique 갯수 제한!!");
    // m_Semantics has room for TW_MAX_TECHNIQUE entries, so techniques beyond that are left out.
    m_EffectDesc.Techniques = std::min<UINT>(m_EffectDesc.Techniques, TW_MAX_TECHNIQUE);
    for (UINT nTechnique = 0; nTechnique < m_EffectDesc.Techniques; ++nTechnique) {
        const D3DXHANDLE hTechnique = m_pEffect->GetTechnique(nTechnique);
        D3DXTECHNIQUE_DESC desc;
        m_pEffect->GetTechniqueDesc(hTechnique, &desc);
        if (strcmp(desc.Name, "Instanced") == 0)
            m_nInstancingTechnique = int(nTechnique);
        TwAssert(desc.Passes == 1, "현재 Pass는 1개만 지원!!");
        for (UINT nPass = 0; nPass < desc.Passes; ++nPass) {
            D3DXPASS_DESC passDesc;
            m_pEffect->GetPassDesc(m_pEffect->GetPass(hTechnique, nPass), &passDesc);
            D3DXSEMANTIC semantics[MAXD3DDECLLENGTH + 1];
            UINT nCount = 0;
            // A pass without a vertex shader has no function to read and adds no semantics.
            if (passDesc.pVertexShaderFunction &&
                SUCCEEDED(D3DXGetShaderInputSemantics(passDesc.pVertexShaderFunction, semantics, &nCount)))
                m_Semantics[nTechnique].insert(m_Semantics[nTechnique].end(), semantics, semantics + nCount);
        }
    }
    // With "Instanced" third of three, the count becomes 2, and GetTechniqueIndex(2) gives 0, so
    // an ordinary draw doesn't reach it. An effect with that technique alone ends with 0, and
    // CanDraw is false.
    if (m_nInstancingTechnique != -1)   // the last one; the others are numbered by the bones of a vertex
        --m_EffectDesc.Techniques;
}

void CTwMaterial::BindTexture(D3DXHANDLE hParameter, const char* szSemantic, int nTexture)
{
    const TwShaderParameter* pRow = szSemantic ? FindSemantic(szSemantic, TwShaderParameter::TEXTURE) : nullptr;
    if (pRow) {
        m_OfScene.push_back({hParameter, pRow->pfnSet});
        return;
    }
    const auto is = [&](const char* szText) { return szSemantic && _stricmp(szSemantic, szText) == 0; };
    m_Samplers.push_back({nTexture, hParameter, is("Environment") ? 1 : is("Volume") ? 2 : 0});
}

int CTwMaterial::GetTechniqueIndex(int nTechnique) const
{
    return nTechnique >= 0 && nTechnique < int(m_EffectDesc.Techniques) ? nTechnique : 0;
}

const std::vector<D3DXSEMANTIC>& CTwMaterial::GetTechniqueSemantics(int nTechnique) const
{
    return m_Semantics[GetTechniqueIndex(nTechnique)];
}

// The index isn't brought into range here, so that of the instancing technique can be passed as
// well.
void CTwMaterial::BeginMaterial(int nTechnique, DWORD nFlags)
{
    if (!m_pEffect)
        return;
    m_nTechnique = nTechnique;
    m_pEffect->SetTechnique(m_pEffect->GetTechnique(nTechnique));
    m_pEffect->Begin(nullptr, nFlags);
}

// Each pass is begun and ended at once, with nothing drawn. EndMaterial still marks the effect as
// drawn, so custom defaults then come from the values saved at binding.
void CTwMaterial::LinkPrograms()
{
    D3DXEFFECT_DESC desc{};   // m_EffectDesc leaves out the technique "Instanced"
    if (m_pEffect)
        m_pEffect->GetDesc(&desc);
    for (UINT i = 0; i < desc.Techniques; ++i)
        const CTwMaterialPass pass(*this, int(i));   // sets the shaders and their values, for which the device needs the program
}

void CTwMaterial::SetWorldMatrix(const D3DXMATRIX& matrix)
{
    m_World = matrix;
    // Without a view matrix, the product of the last call stays.
    if (const D3DXMATRIX* pView = Kernel().GetViewMatrix())
        m_WorldView = matrix * *pView;
}

// The setters of the object get this material, so SetWorldMatrix belongs before this call. The
// result also counts scene values that were skipped as already set.
int CTwMaterial::ApplySharedParameters()
{
    if (!m_pEffect || !Kernel().GetActiveCamera())
        return 0;
    for (const auto& parameter : m_OfObject)
        parameter.pfnSet(*m_pEffect, parameter.hParameter, *this);
    // Within scene 5, a material that holds 4 takes the scene's values once and then holds 5, so
    // its next draws skip them. Outside a scene the number is 0, and they are set on each call.
    if (s_nScene == 0 || s_nScene != m_nScene)
        for (const auto& parameter : m_OfScene)
            parameter.pfnSet(*m_pEffect, parameter.hParameter);
    m_nScene = s_nScene;
    return int(m_OfObject.size() + m_OfScene.size());
}

bool CTwMaterial::SetWorldMatrixArray(const D3DXMATRIX* pMatrices, int nCount)
{
    if (!m_hWorldMatrixArray || !m_pEffect)
        return false;
    m_pEffect->SetMatrixArray(m_hWorldMatrixArray, pMatrices, nCount);
    return true;
}

// pValue must hold four floats for colours and UV values; for the other codes only the first is
// read.
void CTwMaterial::ApplyEditableParameter(int nIndex, const void* pValue)
{
    if (!m_pEffect || nIndex < 0 || nIndex >= int(m_Customs.size()))
        return;
    const CustomParameter& parameter = m_Customs[nIndex];
    // Until the next EndMaterial, GetCustomParameterDefault reads the effect itself and so returns
    // the value set here.
    m_bDrawn = false;
    const float* pFloats = static_cast<const float*>(pValue);
    switch (parameter.nCode) {
    case TW_PARAM_MATERIAL_AMBIENT:
    case TW_PARAM_MATERIAL_DIFFUSE:
    case TW_PARAM_MATERIAL_SPECULAR:
    case TW_PARAM_UV_POSITION:
    case TW_PARAM_UV_ROTATION:
    case TW_PARAM_UV_SCALE:
        m_pEffect->SetVector(parameter.hParameter, ToVector(pFloats));
        break;
    default:
        m_pEffect->SetFloat(parameter.hParameter, pFloats[0]);
    }
}

bool CTwMaterial::ShowsCustomParameter(int nCode) const
{
    // The mask has a bit for each of the four numbers. If only the fourth is read (8), a colour
    // gives 8 & 7 = 0 and doesn't show, while a UV scale gives 8 & 15 = 8 and does.
    const bool bColor = nCode >= TW_PARAM_MATERIAL_AMBIENT && nCode <= TW_PARAM_MATERIAL_SPECULAR;
    return m_pEffect && std::any_of(m_Customs.begin(), m_Customs.end(), [&](const CustomParameter& custom) {
               return custom.nCode == nCode && m_pEffect->GetReadNumbers(custom.hParameter) & (bColor ? 7 : 15);
           });
}

D3DXHANDLE CTwMaterial::GetParameterByName(const char* szName) const
{
    return m_pEffect ? m_pEffect->GetParameterByName(nullptr, szName) : nullptr;
}

void CTwMaterial::SetTexture(D3DXHANDLE hParameter, IDirect3DBaseTexture9* pTexture)
{
    if (m_pEffect)
        m_pEffect->SetTexture(hParameter, pTexture);
}

void CTwMaterial::SetTextureByIndex(D3DXHANDLE hParameter, int nSlot)
{
    IDirect3DBaseTexture9* pTexture = Kernel().GetTexture(nSlot);
    TwAssert(pTexture, "Invalid Texture!!");
    SetTexture(hParameter, pTexture);
}

void CTwMaterial::SetVector(D3DXHANDLE hParameter, const D3DXVECTOR4* pVector)
{
    if (m_pEffect)
        m_pEffect->SetVector(hParameter, pVector);
}

void CTwMaterial::SetVectorArray(D3DXHANDLE hParameter, const D3DXVECTOR4* pVectors, int nCount)
{
    if (m_pEffect)
        m_pEffect->SetVectorArray(hParameter, pVectors, nCount);
}

void CTwMaterial::SetMatrix(D3DXHANDLE hParameter, const D3DXMATRIX* pMatrix)
{
    if (m_pEffect)
        m_pEffect->SetMatrix(hParameter, pMatrix);
}

void CTwMaterial::SetMatrixArray(D3DXHANDLE hParameter, const D3DXMATRIX* pMatrices, int nCount)
{
    if (m_pEffect)
        m_pEffect->SetMatrixArray(hParameter, pMatrices, nCount);
}

void CTwMaterial::SetFloat(D3DXHANDLE hParameter, float fValue)
{
    if (m_pEffect)
        m_pEffect->SetFloat(hParameter, fValue);
}

void CTwMaterial::SetFloatArray(D3DXHANDLE hParameter, const float* pValues, int nCount)
{
    if (m_pEffect)
        m_pEffect->SetFloatArray(hParameter, pValues, nCount);
}

int CTwMaterial::GetSamplerType(int nSampler) const
{
    return TwAssert(nSampler >= 0 && nSampler < GetSamplerCount(), "Invalid Sampler Index!!") ? m_Samplers[nSampler].nKind : 0;
}

// pSlots needs GetSamplerCount() entries. If the engine sets the second of three textures, there
// are two: for the first and the third.
void CTwMaterial::SetSamplerTextures(const int* pSlots)
{
    const CTwKernel& kernel = Kernel();
    for (const Sampler& sampler : m_Samplers)
        SetTexture(sampler.hParameter, kernel.GetTexture(*pSlots++));
}

const char* CTwMaterial::GetSamplerName(int nTexture) const
{
    if (!TwAssert(IsLoaded(), "m_pEffect"))
        return nullptr;
    for (UINT i = 0; i < m_EffectDesc.Parameters; ++i) {
        D3DXPARAMETER_DESC desc;
        m_pEffect->GetParameterDesc(m_pEffect->GetParameter(nullptr, i), &desc);
        // The count drops only at textures: for 2 it meets 2, 1, 0 and stops at the third. Pass
        // the result of GetSamplerTexture, not a sampler's index.
        if (IsTexture(desc) && nTexture-- == 0)
            return desc.Name;
    }
    TwAssert(false, "이름 얻어오기 실패");
    return nullptr;
}

int CTwMaterial::GetCustomParameterCode(const char* szName)
{
    for (const TwShaderParameter& row : TwGetShaderParameters())
        if (row.IsEditable() && _stricmp(row.szSemantic, szName) == 0)
            return row.nCode;
    TwAssert(false, "Invalid Parameter!!");
    return TW_PARAM_UNKNOWN;
}

int CTwMaterial::FindCustomParameter(int nCode) const
{
    for (size_t i = 0; i < m_Customs.size(); ++i)
        if (m_Customs[i].nCode == nCode)
            return int(i);
    TwAssert(false, "Invalid Custom Parameter Search!!");
    return -1;
}

void CTwMaterial::GetCustomParameterDefault(int nCode, void* pOut) const
{
    for (size_t i = 0; i < m_Customs.size(); ++i)
        if (m_Customs[i].nCode == nCode && m_pEffect) {
            D3DXPARAMETER_DESC desc;
            m_pEffect->GetParameterDesc(m_Customs[i].hParameter, &desc);
            // The limit is 64 bytes: a 4x4 matrix just fits, five vectors (80 bytes) don't and
            // leave pOut as it was.
            if (desc.Bytes > sizeof m_OwnValues[i])
                return;
            if (m_bDrawn)
                memcpy(pOut, &m_OwnValues[i], desc.Bytes);
            else
                m_pEffect->GetValue(m_Customs[i].hParameter, pOut, D3DX_DEFAULT);
            return;
        }
    TwAssert(false, "Invalid Search Custom Parameter type!!");
}

int CTwMaterial::GetCustomParameterList(std::vector<CUSTOM_PARAMETER_INFO>& list) const
{
    list.clear();
    for (const CustomParameter& parameter : m_Customs) {
        // Zeroed first, so the floats that a smaller value doesn't fill are 0.
        CUSTOM_PARAMETER_INFO info{};
        CopyText(info.szName, sizeof info.szName, GetCustomName(parameter.nCode));
        info.nCode = parameter.nCode;
        GetCustomParameterDefault(parameter.nCode, info.fValue);
        list.push_back(info);
    }
    return int(list.size());
}

HRESULT CTwVertexDeclaration::Create(const D3DVERTEXELEMENT9* pElements)
{
    const HRESULT hr = CreateDeclaration(pElements);
    if (FAILED(hr))
        return hr;
    // The first call asks only for the count, which in Direct3D includes the end marker. Recreate
    // depends on that marker being stored.
    UINT nCount = 0;
    m_pDeclaration->GetDeclaration(nullptr, &nCount);
    m_Elements.resize(nCount);
    m_pDeclaration->GetDeclaration(m_Elements.data(), &nCount);
    AddRef();
    return hr;
}

void CTwVertexDeclaration::Recreate() { CreateDeclaration(m_Elements.data()); }

// TwReceive replaces the old declaration even when the call fails, and then leaves none.
HRESULT CTwVertexDeclaration::CreateDeclaration(const D3DVERTEXELEMENT9* pElements)
{
    return Kernel().GetDevice()->CreateVertexDeclaration(pElements, TwReceive(m_pDeclaration));
}

// Unlike the material's Release, this doesn't delete at 0.
int CTwVertexDeclaration::Release()
{
    const int nNewRefCount = InterlockedDecrement(&m_nReferences);
    TwAssert(nNewRefCount >= 0, "nNewRefCount >= 0");
    return nNewRefCount;
}

// The stored end marker is compared too, so a declaration that merely starts the same differs. The
// loop stops at the first difference, hence a shorter pElements isn't read past its own marker.
bool CTwVertexDeclaration::IsSame(const D3DVERTEXELEMENT9* pElements) const
{
    for (const D3DVERTEXELEMENT9& element : m_Elements)
        if (memcmp(&element, pElements++, sizeof element) != 0)
            return false;
    return true;
}
