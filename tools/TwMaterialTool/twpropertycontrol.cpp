/*
 * Shows one page of settings at a time in a property grid and carries edits back to the
 * directional light, the point lights, the ground height or the current sub-mesh. The Show methods
 * clear the grid, read the present values and give their items ids from the enum below.
 * OnGridNotify gets back an item and tells from its id alone what to change, so the ids made while
 * filling a page and the arithmetic that decodes them must agree. The edits of a sub-mesh also
 * need m_nSubMesh, which holds its index while its page is shown and is -1 otherwise.
 */
#include "twpropertycontrol.h"
#include "mainfrm.h"
#include "twkernel.h"
#include "twlightobject.h"
#include "twmtbridge.h"
#include "twobjectmessages.h"
#include "twpropertyitems.h"
#include "twskinfile.h"
#include "wintext.h"
#include <algorithm>

namespace {

// What an edit means stands in the item's id.
enum : UINT
{
    // Parameter ids run up from here and must stay below ITEM_AMBIENT, where OnGridNotify stops
    // taking an id for a parameter.
    ITEM_PARAMETER = 3000,   // + its number, of the sub-mesh whose page is shown
    ITEM_AMBIENT = 20000,
    ITEM_DIFFUSE = 20001,
    ITEM_SPECULAR = 20002,
    ITEM_NAME = 20101,
    ITEM_ALPHA_ENABLE = 20102,
    ITEM_ALPHA = 20103,
    ITEM_TWO_SIDE = 20104,
    ITEM_ALPHA_ALIGN = 20105,
    // The bases are multiples of ten and ten apart, because ChangePointLight takes the last digit
    // as the light: 20323 is the position of light 3. A block has room for ten lights.
    ITEM_POINT_LIGHT = 20300,   // these four: plus the number of the light
    ITEM_POINT_COLOR = 20310,
    ITEM_POINT_POSITION = 20320,
    ITEM_POINT_RANGE = 20330,
    ITEM_POWER = 20410,
    ITEM_HEIGHT = 20420,
    CATEGORY_LIGHT = 200,
    CATEGORY_SUBMESH = 20100,
    CATEGORY_PHYSICS = 20400,
};

CTwMTBridge& Bridge() { return *CTwMTBridge::GetInstance(); }
CTwMeshInfoMgr& MeshInfo() { return *CTwMeshInfoMgr::GetInstance(); }

void Add(CXTPPropertyGridItem* pCategory, CXTPPropertyGridItem* pItem, UINT nID) { pCategory->AddChildItem(pItem)->SetID(nID); }

/// A colour text as the engine's four numbers.
D3DXVECTOR4 ToFloats(const char* szColor)
{
    // Channels of 0 to 255 become 0 to 1, so 51 gives 0.2. The text carries no alpha; the fourth
    // number is always 1.
    const auto [nRed, nGreen, nBlue] = ReadColor(szColor);
    return {float(nRed) / 255, float(nGreen) / 255, float(nBlue) / 255, 1};
}

// The message answers with an address in an integer. How many floats may be read there depends on
// the message: ShowPointLights takes four from the position, the last being the range.
const float* GetLightValues(int nLight, int nMessage)
{
    return reinterpret_cast<const float*>(Kernel().SendObjectMessage(nLight, nMessage));
}

enum VALUE_FORM
{
    FORM_NONE,
    FORM_NUMBER,
    FORM_COLOR,
    FORM_VECTOR
};

// With more than one value, the order of the parameter codes decides: up to
// TW_PARAM_MATERIAL_SPECULAR it is a colour, above it a vector. AddParameters picks the item class
// by this and ChangeParameter casts by it, so both must keep asking here.
VALUE_FORM GetForm(int nCode)
{
    const int nValues = TwSkinFile::GetValueCount(nCode);
    if (nValues <= 1)
        return nValues == 1 ? FORM_NUMBER : FORM_NONE;
    return nCode <= TW_PARAM_MATERIAL_SPECULAR ? FORM_COLOR : FORM_VECTOR;
}

}

bool CTwPropertyControl::Create(CWnd* pParent)
{
    // A second call fails here and leaves the existing grid as it is.
    if (m_wndPropertyGrid.m_hWnd || !m_wndPropertyGrid.Create({0, 0, 0, 0}, pParent, 0))
        return false;
    m_wndPropertyGrid.SetOwner(pParent);
    m_wndPropertyGrid.ShowHelp(false);
    m_wndPropertyGrid.SetCustomColors(RGB(200, 200, 200), RGB(0, 0, 0), RGB(182, 210, 189), RGB(247, 243, 233), RGB(0, 0, 0),
                                      GetSysColor(COLOR_GRAYTEXT));
    return true;
}

void CTwPropertyControl::ResetContent()
{
    // The dialogs close while the items they were opened from still exist.
    CMainFrame::Get()->CloseColorDialogs();
    m_wndPropertyGrid.ResetContent();
    m_nSubMesh = -1;
}

void CTwPropertyControl::ShowDirectionalLight()
{
    ResetContent();
    const CTwLightObject* pLight = Bridge().GetDirectionalLight();
    if (!pLight)
        return;
    CXTPPropertyGridItem* pCategory = m_wndPropertyGrid.AddCategory("Directional Light Setting");
    pCategory->SetID(CATEGORY_LIGHT);
    Add(pCategory, new CTwColorItem("Ambient", *pLight->GetAmbient()), ITEM_AMBIENT);
    Add(pCategory, new CTwColorItem("Diffuse", *pLight->GetDiffuse()), ITEM_DIFFUSE);
    Add(pCategory, new CTwColorItem("Specular", *pLight->GetSpecular()), ITEM_SPECULAR);
    pCategory->Expand();
}

void CTwPropertyControl::ShowPointLights()
{
    ResetContent();
    // Ids count the lights from 0, captions from 1: light 0 is shown as number 1.
    UINT n = 0;
    for (const int nLight : Bridge().GetPointLights()) {
        const CString strCaption = "Point Light #" + std::to_string(n + 1) + " Setting ";
        CXTPPropertyGridItem* pCategory = m_wndPropertyGrid.AddCategory(strCaption.c_str());
        pCategory->SetID(ITEM_POINT_LIGHT + n);
        const float* pPosition = GetLightValues(nLight, LIGHTMSG_GET_POSITION);
        Add(pCategory, new CTwVector3Item("Position", pPosition[0], pPosition[1], pPosition[2]), ITEM_POINT_POSITION + n);
        Add(pCategory, new CTwFloatItem("Range", pPosition[3]), ITEM_POINT_RANGE + n);
        Add(pCategory, new CTwColorItem("Color", GetLightValues(nLight, LIGHTMSG_GET_PARAMETERS)), ITEM_POINT_COLOR + n);
        pCategory->Expand();
        ++n;
    }
}

// Shows the values kept in this object, which outlive the page, and asks the engine for nothing.
void CTwPropertyControl::ShowPhysics()
{
    ResetContent();
    CXTPPropertyGridItem* pCategory = m_wndPropertyGrid.AddCategory("{Physics Setting ");
    pCategory->SetID(CATEGORY_PHYSICS);
    Add(pCategory, new CTwFloatItem("Power", m_fPower), ITEM_POWER);
    Add(pCategory, new CTwFloatItem("Height", m_fHeight), ITEM_HEIGHT);
    pCategory->Expand();
}

void CTwPropertyControl::ShowSubMesh(int nSubMesh)
{
    ResetContent();
    // An index past the end leaves an empty page and m_nSubMesh at -1. The lower end is not
    // tested, so callers pass 0 or more.
    if (nSubMesh >= MeshInfo().GetSubMeshCount())
        return;
    // Set only now, because ResetContent has just put it back to -1.
    m_nSubMesh = nSubMesh;
    const CTwSubMeshInfo& subMesh = MeshInfo().GetSubMesh(nSubMesh);
    CXTPPropertyGridItem* pCategory = m_wndPropertyGrid.AddCategory("SubMesh Settrings");
    pCategory->SetID(CATEGORY_SUBMESH);
    auto* pName = new CXTPPropertyGridItem("Name", subMesh.strName.c_str());
    Add(pCategory, pName, ITEM_NAME);
    pName->SetReadOnly(true);
    Add(pCategory, new CXTPPropertyGridItemBool("Alpha Enable", subMesh.bAlphaEnable), ITEM_ALPHA_ENABLE);
    Add(pCategory, new CTwFloatItem("Alpha", subMesh.fAlpha), ITEM_ALPHA);
    Add(pCategory, new CXTPPropertyGridItemBool("Two Side Enable", subMesh.bTwoSide), ITEM_TWO_SIDE);
    Add(pCategory, new CXTPPropertyGridItemBool("Alpha Align Enable", subMesh.bAlphaAlign), ITEM_ALPHA_ALIGN);
    pCategory->Expand();
    // Parameters appear only if the sub-mesh's effect is in the bridge's list of effect files.
    if (Bridge().FindFx(subMesh.strFx.c_str()))
        AddParameters(nSubMesh);
}

void CTwPropertyControl::AddParameters(int nSubMesh)
{
    CXTPPropertyGridItem* pCategory = m_wndPropertyGrid.AddCategory("Fx Settrings");
    pCategory->SetID(CATEGORY_SUBMESH);
    UINT nID = ITEM_PARAMETER;
    const CTwSubMeshInfo& subMesh = MeshInfo().GetSubMesh(nSubMesh);
    const CTwMaterial* pMaterial = Kernel().GetMaterial(subMesh.nMaterial);
    for (const CUSTOM_PARAMETER_INFO& parameter : subMesh.Parameters) {
        const float* f = parameter.fValue;
        // Without a material no parameter is shown; with one, the material decides for each code.
        const VALUE_FORM form = pMaterial && pMaterial->ShowsCustomParameter(parameter.nCode) ? GetForm(parameter.nCode) : FORM_NONE;
        if (form == FORM_COLOR)
            Add(pCategory, new CTwColorItem(parameter.szName, f), nID);
        else if (form == FORM_VECTOR)
            Add(pCategory, new CTwVector4Item(parameter.szName, f[0], f[1], f[2], f[3]), nID);
        else if (form == FORM_NUMBER)
            Add(pCategory, new CTwFloatItem(parameter.szName, f[0]), nID);
        // Hidden parameters use up an id too, so that the id less ITEM_PARAMETER stays the index
        // in Parameters. If the second of three is hidden, the items get 3000 and 3002.
        ++nID;
    }
    pCategory->Expand();
}

void CTwPropertyControl::OnGridNotify(WPARAM nCode, CXTPPropertyGridItem* pItem)
{
    if (nCode != GRID_VALUE_CHANGED)
        return;
    const UINT nID = pItem->GetID();
    const char* szValue = pItem->GetValue().c_str();
    TwTrace("Value Changed. Caption = %s, ID = %u, Value = %s\n", pItem->GetCaption().c_str(), nID, szValue);
    const bool bOn = _stricmp(szValue, "True") == 0;
    // Only parameters and the editable sub-mesh values mark the model as modified; lights, power
    // and height do not.
    if (nID < ITEM_AMBIENT || (nID > ITEM_NAME && nID <= ITEM_ALPHA_ALIGN))
        MeshInfo().SetModified();
    switch (nID) {
    case ITEM_AMBIENT:
    case ITEM_DIFFUSE:
    case ITEM_SPECULAR:
        return ChangeDirectionalLight(nID, szValue);
    case ITEM_ALPHA_ENABLE:
        return MeshInfo().SetAlphaEnable(m_nSubMesh, bOn);
    case ITEM_ALPHA:
        return MeshInfo().SetAlpha(m_nSubMesh, float(atof(szValue)));
    case ITEM_TWO_SIDE:
        return MeshInfo().SetTwoSide(m_nSubMesh, bOn);
    case ITEM_ALPHA_ALIGN:
        return MeshInfo().SetAlphaAlign(m_nSubMesh, bOn);
    case ITEM_POWER:
        // Only kept here; unlike the height, it is not passed on to the bridge.
        m_fPower = float(atof(szValue));
        return;
    case ITEM_HEIGHT:
        return SetHeight(float(atof(szValue)));
    }
    // Ids that carry a number cannot be switch cases, so they are sorted by range after the single
    // ones have returned.
    if (nID >= ITEM_POINT_LIGHT && nID < CATEGORY_PHYSICS)
        ChangePointLight(nID, pItem);
    else if (nID >= ITEM_PARAMETER && nID < ITEM_AMBIENT)
        ChangeParameter(nID, pItem);
}

// Keeps the height as well as applying it, so that the next ShowPhysics shows it.
void CTwPropertyControl::SetHeight(float fHeight)
{
    m_fHeight = fHeight;
    Bridge().SetGroundHeight(fHeight);
}

// Needs the light that ShowDirectionalLight found to exist still, as the pointer is used untested.
void CTwPropertyControl::ChangeDirectionalLight(UINT nID, const char* szValue)
{
    const D3DXVECTOR4 color = ToFloats(szValue);
    CTwLightObject* pLight = Bridge().GetDirectionalLight();
    if (nID == ITEM_AMBIENT)
        pLight->SetAmbient(color.x, color.y, color.z, color.w);
    else if (nID == ITEM_DIFFUSE)
        pLight->SetDiffuse(color.x, color.y, color.z, color.w);
    else
        pLight->SetSpecular(color.x, color.y, color.z, color.w);
}

void CTwPropertyControl::ChangePointLight(UINT nID, CXTPPropertyGridItem* pItem)
{
    // Must equal the spacing of the point light ids: 20323 splits into light 3 and block 20320.
    constexpr UINT nMostLights = 10;
    CTwKernel& kernel = Kernel();
    const int nLight = Bridge().GetPointLights()[nID % nMostLights];
    switch (nID - nID % nMostLights) {
    case ITEM_POINT_COLOR: {
        const D3DXVECTOR4 color = ToFloats(pItem->GetValue().c_str());
        // The message carries the address of a local, which is valid only during the call.
        kernel.SendObjectMessage(nLight, LIGHTMSG_SET_PARAMETERS, reinterpret_cast<intptr_t>(&color));
        break;
    }
    case ITEM_POINT_POSITION: {
        // The numbers come from the item itself, not its text, so the cast relies on
        // ShowPointLights having made this class for these ids.
        const auto& parts = static_cast<CTwVector3Item*>(pItem)->GetParts();
        D3DXMATRIX matrix;
        kernel.UpdateObject(nLight, D3DXMatrixTranslation(&matrix, parts[0], parts[1], parts[2]));
        break;
    }
    case ITEM_POINT_RANGE: {
        const float fRange = static_cast<CTwFloatItem*>(pItem)->GetFloat();
        kernel.SendObjectMessage(nLight, LIGHTMSG_SET_RANGE, reinterpret_cast<intptr_t>(&fRange));
        break;
    }
    }
}

void CTwPropertyControl::ChangeParameter(UINT nID, CXTPPropertyGridItem* pItem)
{
    // A copy, so the name and code handed to SetParameter do not depend on the list it works on.
    const CUSTOM_PARAMETER_INFO parameter = MeshInfo().GetSubMesh(m_nSubMesh).Parameters[nID - ITEM_PARAMETER];
    // Right as it stands for a single number: "0.5" gives 0.5, 0, 0, 0. The other two forms
    // overwrite all four.
    float values[4] = {float(atof(pItem->GetValue().c_str()))};
    if (GetForm(parameter.nCode) == FORM_COLOR) {
        const D3DXVECTOR4 color = ToFloats(pItem->GetValue().c_str());
        std::copy_n(static_cast<const float*>(color), 4, values);
    } else if (GetForm(parameter.nCode) == FORM_VECTOR) {
        const auto& parts = static_cast<CTwVector4Item*>(pItem)->GetParts();
        std::copy(parts.begin(), parts.end(), values);
    }
    MeshInfo().SetParameter(m_nSubMesh, parameter.szName, parameter.nCode, values);
}
