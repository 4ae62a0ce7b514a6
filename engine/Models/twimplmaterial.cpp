/*
 * Holds what one sub-mesh sets on a material from the kernel: its textures, parameter values and
 * vertex declarations by level of detail. SetMaterial rebuilds these lists from the material's
 * tables, and the setters then change single entries and reset m_nLook so that GetLook computes it
 * again. For a faded draw ApplyRenderStates has to come before ApplyEditableParameters, which
 * reads the alpha it stores in m_fDrawnAlpha; RestoreRenderStates ends the fade.
 */
#include "twimplmaterial.h"
#include "3ddevice.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twsubmesh.h"
#include <algorithm>
#include <string>

// The setter, the getter and SetMaterial's users rely on this count for the size of the caller's
// buffer. A type without numbers gives 0, so nothing is copied for it.
int CTwMaterialParam::GetFloatCount(int nType)
{
    switch (nType) {
    case FLOAT:
    case SCALAR:
        return 1;
    case VECTOR:
    case COLOR:
        return 4;
    case MATRIX:
        return 16;
    default:
        return 0;
    }
}

int CTwImplMaterial::GetParameterType(int nCode)
{
    switch (nCode) {
    case TW_PARAM_MATERIAL_AMBIENT:
    case TW_PARAM_MATERIAL_DIFFUSE:
    case TW_PARAM_MATERIAL_SPECULAR:
    case TW_PARAM_UV_POSITION:
    case TW_PARAM_UV_ROTATION:
    case TW_PARAM_UV_SCALE:
        return CTwMaterialParam::VECTOR;
    default:
        // Codes inside the known range that are not listed above have one number. Those outside it
        // become NONE and carry no value.
        return nCode > TW_PARAM_UNKNOWN && nCode <= TW_PARAM_WATER_SPEED ? CTwMaterialParam::SCALAR : CTwMaterialParam::NONE;
    }
}

int CTwImplMaterial::SetMaterial(int nMaterialIndex, CTwSubMesh* pSubMesh)
{
    TwAssert(nMaterialIndex >= 0, "Invalid Material Index!!");
    const CTwMaterial* pMaterial = nMaterialIndex >= 0 ? Kernel().GetMaterial(nMaterialIndex) : nullptr;
    // Clear also empties m_LODs, so it has to come before SetLODCount.
    Clear();
    SetLODCount(pSubMesh->GetStreamCount());   // drawing asks for them also without a material
    m_nMaterial = pMaterial ? nMaterialIndex : -1;
    if (!pMaterial)
        return -1;
    // One entry for each sampler, where -1 means that no texture is chosen yet.
    m_Textures.assign(pMaterial->GetSamplerCount(), -1);
    for (int i = 0; i < GetSamplerCount(); ++i)
        m_SamplerNames.push_back(pMaterial->GetSamplerHandle(i));
    // The list is empty here and is filled in table order, so a parameter's index equals its index
    // in the material's table. Parameters added later by FindOrAddEditableParameter need not
    // match, which is why m_nCustomIndex is stored.
    for (const CTwMaterial::CustomParameter& custom : pMaterial->GetCustomParameterTable()) {
        CTwMaterialParam& parameter = m_Parameters.emplace_back(GetParameterType(custom.nCode));
        parameter.m_nCustomIndex = int(m_Parameters.size()) - 1;
        parameter.m_nCode = custom.nCode;
        pMaterial->GetCustomParameterDefault(custom.nCode, parameter.m_fValue);
    }
    for (int nLOD = 0; nLOD < GetLODCount(); ++nLOD)
        m_LODs[nLOD].StreamMap.assign(pMaterial->GetTechniqueSemantics(pSubMesh->GetStreamTechnique(nLOD)).size(), -1);
    return GetSamplerCount();
}

void CTwImplMaterial::RefreshMaterial(CTwSubMesh* pSubMesh)
{
    // These have to be copies, because SetMaterial clears the members before it fills them again.
    const std::vector<int> textures = m_Textures;
    const std::vector<D3DXHANDLE> names = m_SamplerNames;
    const std::vector<CTwMaterialParam> values = m_Parameters;
    SetMaterial(m_nMaterial, pSubMesh);
    for (int i = 0; i < GetSamplerCount(); ++i) {
        // Textures follow the sampler's handle, not its position: if handles A, B come back as B,
        // A, the texture of A moves from 0 to 1. A handle that was not there before gets the blank
        // texture.
        const auto found = std::find(names.begin(), names.end(), m_SamplerNames[i]);
        SetSamplerTexture(i, found == names.end() ? Kernel().GetBlankTexture() : textures[found - names.begin()]);
    }
    // Only values that were set are carried over; the rest take the material's present defaults. A
    // code that the material no longer has gives index -1, which SetEditableParameter ignores.
    for (const CTwMaterialParam& value : values)
        if (value.m_bSet)
            SetEditableParameter(FindEditableParameter(value.m_nCode), value.m_fValue);
    EnableUVAnimation(IsUVAnimated());
}

void CTwImplMaterial::Clear()
{
    m_nLook = 0;
    m_LODs.clear();
    m_Textures.clear();
    m_SamplerNames.clear();
    m_Parameters.clear();
}

// Gives a number that is equal for equal material, textures and values, or 0 when the sub-mesh
// can't be drawn as an instance. The costly part is kept in m_nLook until a setter or Clear resets
// it to 0.
size_t CTwImplMaterial::GetLook()
{
    if (m_nLook == 0) {
        std::string values;
        const auto add = [&](const auto& value) { values.append(reinterpret_cast<const char*>(&value), sizeof value); };
        add(m_nMaterial);
        for (const int nTexture : m_Textures)
            add(nTexture);
        for (const CTwMaterialParam& parameter : m_Parameters)
            add(parameter.m_fValue);
        const CTwMaterial* pMaterial = GetMaterial();
        // In m_nLook 0 means not computed and 1 means no instancing technique. Setting bit 1 keeps
        // a hash clear of both: a hash of 0 becomes 2.
        m_nLook = pMaterial && pMaterial->GetInstancingTechnique() != -1 ? std::hash<std::string>()(values) | 2 : 1;
    }
    // These states are tested on each call, since they are not part of the stored number. The
    // two-sided flag flips only bit 0, so 2 becomes 3 and the result can't turn into 0.
    return m_nLook == 1 || IsUVAnimated() || !m_bDepthTest || m_bAlphaReference ? 0 : m_nLook ^ size_t(m_bTwoSided);
}

void CTwImplMaterial::SetLODCount(int nCount) { m_LODs.assign(nCount, {}); }

CTwMaterial* CTwImplMaterial::GetMaterial() const { return m_nMaterial < 0 ? nullptr : Kernel().GetMaterial(m_nMaterial); }

int CTwImplMaterial::GetSamplerTexture(int nSampler) const
{
    return nSampler >= 0 && nSampler < GetSamplerCount() ? m_Textures[nSampler] : -1;
}

void CTwImplMaterial::SetSamplerTexture(int nSampler, int nSlot)
{
    if (TwAssert(nSampler >= 0 && nSampler < GetSamplerCount(), "Invalid Sampler Index!!"))
        m_Textures[nSampler] = nSlot;
    m_nLook = 0;
}

int CTwImplMaterial::FindEditableParameter(int nCode) const
{
    const auto found = std::find_if(m_Parameters.begin(), m_Parameters.end(),
                                    [&](const CTwMaterialParam& parameter) { return parameter.m_nCode == nCode; });
    return found == m_Parameters.end() ? -1 : int(found - m_Parameters.begin());
}

// Searches the material's own table, not this object's list, so it also finds parameters that have
// no value here yet.
int CTwImplMaterial::FindCustomIndex(int nCode) const
{
    const CTwMaterial* pMaterial = GetMaterial();
    if (!pMaterial)
        return -1;
    const auto& customs = pMaterial->GetCustomParameterTable();
    const auto found =
        std::find_if(customs.begin(), customs.end(), [&](const CTwMaterial::CustomParameter& custom) { return custom.nCode == nCode; });
    return found == customs.end() ? -1 : int(found - customs.begin());
}

int CTwImplMaterial::FindOrAddEditableParameter(int nCode)
{
    const int nFound = FindEditableParameter(nCode);
    // The table is searched only when the list lacks the code. If both lack it the result is -1,
    // and nothing is added.
    const int nCustom = nFound < 0 ? FindCustomIndex(nCode) : -1;
    if (nCustom < 0)
        return nFound;
    CTwMaterialParam& parameter = m_Parameters.emplace_back(GetParameterType(nCode));
    parameter.m_nCustomIndex = nCustom;
    parameter.m_nCode = nCode;
    GetMaterial()->GetCustomParameterDefault(nCode, parameter.m_fValue);
    return int(m_Parameters.size()) - 1;
}

void CTwImplMaterial::SetEditableParameter(int nIndex, const void* pValue)
{
    // A negative index is the "not found" of FindEditableParameter and is passed over quietly; one
    // past the end is reported.
    if (nIndex < 0 || !TwAssert(nIndex < GetEditableCount(), "Invalid Editable Parameter Index!!"))
        return;
    CTwMaterialParam& parameter = m_Parameters[nIndex];
    // The parameter's type decides how much is read, so pValue has to point to four floats for a
    // vector and one for a scalar.
    std::copy_n(static_cast<const float*>(pValue), CTwMaterialParam::GetFloatCount(parameter.m_nType), parameter.m_fValue);
    parameter.m_bSet = true;
    m_nLook = 0;
}

void CTwImplMaterial::GetEditableParameter(int nIndex, void* pOut) const
{
    if (nIndex < 0 || !TwAssert(nIndex < GetEditableCount(), "Invalid Editable Parameter Index!!"))
        return;
    const CTwMaterialParam& parameter = m_Parameters[nIndex];
    std::copy_n(parameter.m_fValue, CTwMaterialParam::GetFloatCount(parameter.m_nType), static_cast<float*>(pOut));
}

void CTwImplMaterial::ApplyEditableParameters()
{
    CTwMaterial* pMaterial = GetMaterial();
    if (!pMaterial)
        return;
    for (const CTwMaterialParam& parameter : m_Parameters) {
        // While fading, the fourth ambient number is replaced in a copy: (1, 0.5, 0.5, 1) at alpha
        // 0.3 is sent as (1, 0.5, 0.5, 0.3). The stored value stays, so the next draw without a
        // fade sends the full colour.
        if (parameter.m_nCode == TW_PARAM_MATERIAL_AMBIENT && m_fDrawnAlpha != 1) {
            const float* pColor = parameter.m_fValue;
            const float faded[] = {pColor[0], pColor[1], pColor[2], m_fDrawnAlpha};
            pMaterial->ApplyEditableParameter(parameter.m_nCustomIndex, faded);
        } else {
            pMaterial->ApplyEditableParameter(parameter.m_nCustomIndex, parameter.m_fValue);
        }
    }
}

void CTwImplMaterial::UpdateUVAnimation(CTwSubMesh* pSubMesh)
{
    D3DXVECTOR3 vPosition(0, 0, 0), vScale(1, 1, 1);
    D3DXQUATERNION qRotation(0, 0, 0, 1);
    const std::vector<TwUVKey>& keys = pSubMesh->GetUVKeys();
    // The phase is a share of the span between the first and last key: keys from 0 to 60 at phase
    // 0.25 give frame 15.
    const float fFrame = keys.empty() ? 0 : (keys.back().nFrame - keys.front().nFrame) * m_fUVPhase;
    const bool bPos = pSubMesh->SampleUVPosition(&vPosition, fFrame);
    const bool bRot = pSubMesh->SampleUVRotation(&qRotation, fFrame);
    const bool bSca = pSubMesh->SampleUVScale(&vScale, fFrame);
    TwAssert(bPos && bRot && bSca, "bPos && bRot && bSca");

    // m_nUVState has two uses: UV_UNBOUND until the parameters are looked up, then the index of
    // the position parameter. The search thus isn't repeated on each update.
    if (m_nUVState == UV_UNBOUND) {
        m_nUVState = FindOrAddEditableParameter(TW_PARAM_UV_POSITION);
        m_nUVRotation = FindOrAddEditableParameter(TW_PARAM_UV_ROTATION);
        m_nUVScale = FindOrAddEditableParameter(TW_PARAM_UV_SCALE);
    }
    const float position[] = {vPosition.x, vPosition.y, vPosition.z, 1};
    const float scale[] = {vScale.x, vScale.y, vScale.z, 1};
    SetEditableParameter(m_nUVState, position);
    // The quaternion's x, y, z and w lie one after another and are read as the four numbers of a
    // vector.
    SetEditableParameter(m_nUVRotation, &qRotation.x);
    SetEditableParameter(m_nUVScale, scale);
}

bool CTwImplMaterial::Begin(C3DDevice*, CTwObject*, int nTechnique, int nLOD)
{
    CTwMaterial* pMaterial = GetMaterial();
    // Leaves before BeginMaterial, so after false there is no pass to draw or end.
    if (!pMaterial || !pMaterial->CanDraw())
        return false;
    // With this flag the effect doesn't save the device state, so states changed by its passes
    // remain afterwards.
    pMaterial->BeginMaterial(nTechnique, D3DXFX_DONOTSAVESTATE);
    Kernel().SetVertexDeclaration(m_LODs[nLOD].nVertexDeclaration);
    pMaterial->SetSamplerTextures(m_Textures.data());
    return true;
}

void CTwImplMaterial::ApplyRenderStates(C3DDevice* pDevice)
{
    pDevice->SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);
    pDevice->SetRenderState(D3DRS_BLENDOP, m_nBlendOp);
    pDevice->SetRenderState(D3DRS_SRCBLEND, m_nSrcBlend);
    pDevice->SetRenderState(D3DRS_DESTBLEND, m_nDestBlend);
    // Depth is not written, so that a see-through surface doesn't hide what is drawn behind it
    // later.
    pDevice->SetRenderState(D3DRS_ZWRITEENABLE, FALSE);
    m_fDrawnAlpha = m_fAlpha;
}

void CTwImplMaterial::RestoreRenderStates(C3DDevice* pDevice)
{
    // From here on ambient is sent with its own fourth number again. The states below are set to
    // fixed values, not to those found before ApplyRenderStates.
    m_fDrawnAlpha = 1;
    pDevice->SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_ADD);   // others set only the factors
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, TRUE);
    pDevice->SetRenderState(D3DRS_ALPHABLENDENABLE, FALSE);
    pDevice->SetRenderState(D3DRS_ZWRITEENABLE, TRUE);
}
