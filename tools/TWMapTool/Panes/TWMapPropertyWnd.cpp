#include "TWMapPropertyWnd.h"
#include "ColorTools.h"
#include "MainFrm.h"
#include "TWMapToolDoc.h"
#include "resource.h"
#include "wintext.h"
#include <cstring>

namespace {

using Doc = CTWMapToolDoc;

/// An item and what it shows and changes.
struct Binding
{
    UINT nID;
    std::function<void(Doc&, CXTPPropertyGrid&)> show;
    std::function<void(Doc&, const GRID_ITEM_VALUE&)> apply;
};

void ShowAgain(UINT nID) { CMainFrame::Get()->RefreshPropertyItem(nID); }

using Change = void (*)(Doc&);
void Nothing(Doc&) {}

template <class Field>
Binding Number(UINT nID, Field field, Change changed = Nothing)
{
    return {nID, [=](Doc& doc, CXTPPropertyGrid& grid) { SetGridItemNumber(grid, nID, field(doc)); },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                field(doc) = value.nValue;
                changed(doc);
            }};
}

template <class Field>
Binding Float(UINT nID, Field field, Change changed = Nothing)
{
    return {nID, [=](Doc& doc, CXTPPropertyGrid& grid) { SetGridItemFloat(grid, nID, field(doc)); },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                field(doc) = static_cast<float>(value.fValue);
                changed(doc);
            }};
}

template <class Field>
Binding Check(UINT nID, Field field, Change changed = Nothing)
{
    return {nID, [=](Doc& doc, CXTPPropertyGrid& grid) { SetGridItemBool(grid, nID, field(doc)); },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                field(doc) = value.bValue;
                changed(doc);
            }};
}

/// One of the map's names of files. Some keep their text when it is emptied.
Binding MapFile(UINT nID, const char* (TWFileManager::*get)() const, void (TWFileManager::*set)(const char*), Change changed = Nothing)
{
    return {nID,
            [=](Doc& doc, CXTPPropertyGrid& grid) {
                const char* szName = (doc.m_Map.*get)();
                SetGridItemText(grid, nID, szName ? szName : "");
            },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                (doc.m_Map.*set)(value.strText.c_str());
                changed(doc);
                ShowAgain(nID);
            }};
}

Binding Layer(int nLayer)   // 5: the blend texture
{
    const UINT nID = 50101 + static_cast<UINT>(nLayer);
    return {nID, [=](Doc& doc, CXTPPropertyGrid& grid) { SetGridItemText(grid, nID, doc.m_Map.m_szLayer[nLayer]); },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                CopyText(doc.m_Map.m_szLayer[nLayer], sizeof doc.m_Map.m_szLayer[nLayer], value.strText.c_str());
                if (nLayer < 5)
                    doc.m_Scene.ReloadLayerTexture(nLayer);
                doc.InvalidateEditView();
            }};
}

constexpr COLORREF SwapRedAndBlue(DWORD nColor) { return RGB(nColor >> 16 & 255, nColor >> 8 & 255, nColor & 255); }

template <class Field>
Binding PaintColor(UINT nID, Field field)
{
    return {nID, [=](Doc& doc, CXTPPropertyGrid& grid) { SetGridItemColor(grid, nID, SwapRedAndBlue(field(doc))); },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) { field(doc) = SwapRedAndBlue(value.nColor); }};
}

Binding BrushStrength(UINT nID)
{
    return {nID, [=](Doc& doc, CXTPPropertyGrid& grid) { SetGridItemNumber(grid, nID, doc.m_Painter.GetBrush().GetStrength()); },
            [](Doc&, const GRID_ITEM_VALUE& value) { CMainFrame::Get()->SetBrushStrength(value.nValue); }};
}

// Light

/// The colour in the light's own brightness, which is a whole number of steps.
COLORREF GetPureColor(const float* pColor)
{
    const auto fSteps = static_cast<float>(IntensitySteps(D3DXVECTOR4(pColor)));
    return Float4ToColor(pColor[0] / fSteps, pColor[1] / fSteps, pColor[2] / fSteps);
}

/// Items 81001 to 81003 are the colours, 81004 to 81006 their brightness.
constexpr UINT LIGHT_COLOR = 81001, LIGHT_STEPS = 81004;

float* GetLight(Doc& doc, UINT n) { return n == 0 ? doc.m_Map.m_Env.Diffuse : n == 1 ? doc.m_Map.m_Env.Specular : doc.m_Map.m_Env.Ambient; }

void SetLight(Doc& doc, UINT n, COLORREF nColor, int nSteps)
{
    const D3DXVECTOR4 color = ColorToFloat4(nColor, static_cast<float>(std::max(nSteps, 0)));
    float* pLight = GetLight(doc, n);
    pLight[0] = color.x, pLight[1] = color.y, pLight[2] = color.z, pLight[3] = 1;
    doc.m_Scene.ApplyLightColors();
}

void ShowLight(Doc& doc, CXTPPropertyGrid& grid, UINT n)
{
    const float* pLight = GetLight(doc, n);
    SetGridItemColor(grid, LIGHT_COLOR + n, GetPureColor(pLight));
    SetGridItemNumber(grid, LIGHT_STEPS + n, IntensitySteps(D3DXVECTOR4(pLight)));
}

// Props

CTwMapProp* Single(Doc& doc) { return doc.m_Props.GetSingle(); }

void ChangeProp(Doc& doc) { doc.CheckPoint(PART_PROP); }

/// Changes how the selected prop stands, if there is one.
template <class Change>
void ChangeSingle(Doc& doc, Change change)
{
    if (!Single(doc) || Single(doc)->IsBillboard())
        return;
    doc.EraseFootprints();
    change(*Single(doc));
    doc.StampFootprints();
    ChangeProp(doc);
}

void ApplyPropID(Doc& doc, const GRID_ITEM_VALUE& value)
{
    if (!Single(doc))
        return;
    if (doc.m_Props.IsIDUsed(value.nValue)) {
        AfxMessageBox("There is a Prop using same ID.\r\nRecover to the last saved setting.", MB_ICONERROR);
        return;
    }
    Single(doc)->nID = value.nValue;
    ChangeProp(doc);
}

void ApplyPropName(Doc& doc, const GRID_ITEM_VALUE& value)
{
    CTwMapProp* pProp = Single(doc);
    if (!pProp)
        return;
    char szName[sizeof pProp->szName];
    CopyText(szName, sizeof szName, value.strText.c_str());
    if (*szName && doc.m_Props.IsNameUsed(szName)) {
        AfxMessageBox("There is a Prop using same name.\r\nRecover to the last saved setting.", MB_ICONERROR);
        return;
    }
    if (*pProp->szName && !doc.RenameReferences(REFERENCE_PROP, pProp->szName, szName)) {
        AfxMessageBox("Trigger Error : Recover to the last saved setting.", MB_ICONERROR);
        return;
    }
    strcpy(pProp->szName, szName);
    ChangeProp(doc);
}

Binding PropParam(int n)
{
    const UINT nID = 71010 + static_cast<UINT>(n);
    return {nID, [=](Doc& doc, CXTPPropertyGrid& grid) { SetGridItemNumber(grid, nID, Single(doc) ? Single(doc)->nParam[n] : 0); },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                if (!Single(doc))
                    return;
                Single(doc)->nParam[n] = value.nValue;
                ChangeProp(doc);
            }};
}

/// An item of the kind of prop that is placed.
template <class Show, class Apply>
Binding PropKind(UINT nID, Show show, Apply apply)
{
    return {nID,
            [=](Doc& doc, CXTPPropertyGrid& grid) {
                if (const CTwPropSkinEntry* pKind = doc.m_Props.GetCurrentKind())
                    show(*pKind, grid);
            },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                if (CTwPropSkinEntry* pKind = doc.m_Props.GetCurrentKind())
                    apply(*pKind, value);
            }};
}

// clang-format off
std::vector<Binding> MakeBindings()
{
    using Grid = CXTPPropertyGrid;
    using Value = GRID_ITEM_VALUE;
    using Map = TWFileManager;
    const auto applyFog = [](Doc& doc) { doc.m_Scene.ApplyFog(); doc.m_Scene.ApplyFarPlane(); };
    const auto applyIntensities = [](Doc& doc) {
        constexpr int nWithGlow = 102;
        TWEnvironment& environment = doc.m_Map.m_Env;   // the game reads the first two
        environment.fGlow = environment.fGlowIntensity;
        environment.fHighlight = environment.fHighlightIntensity;
        environment.nVersion = std::max(environment.nVersion, nWithGlow);
        doc.m_Scene.ApplyIntensities();
    };
    const auto applyPreview = [](Doc& doc) { doc.m_Props.ApplyPreviewSettings(); doc.InvalidateEditView(); };
    const auto reloadTerrainTexture = [](Doc& doc) {
        if (const CString strError = doc.m_Scene.ReloadTerrainTexture(); !strError.empty())
            AfxMessageBox(strError.c_str(), MB_ICONWARNING);
        doc.InvalidateEditView();
    };
    const auto showOnly = [](Doc&, const Value&) {};

    std::vector<Binding> bindings = {
        {50001, [](Doc& doc, Grid& grid) { SetGridItemSize(grid, 50001, {doc.m_Map.m_Height.nCellsX, doc.m_Map.m_Height.nCellsZ}); }, showOnly},
        Float(50002, [](Doc& doc) -> float& { return doc.m_Map.m_Env.fFarClip; }, [](Doc& doc) { doc.m_Scene.ApplyFarPlane(); }),
        MapFile(50003, &Map::GetSkySkin, &Map::SetSkySkin, [](Doc& doc) { doc.m_Scene.LoadSky(); doc.InvalidateEditView(); }),
        MapFile(50004, &Map::GetEnvString2, &Map::SetEnvString2),
        MapFile(50005, &Map::GetTroopAIScript, &Map::SetTroopAIScript, [](Doc& doc) { doc.UpdateAllViews(nullptr, HINT_TRIGGERS); }),
        MapFile(50006, &Map::GetTextTableName, &Map::SetTextTableName),
        MapFile(50007, &Map::GetEnvString5, &Map::SetEnvString5),
        MapFile(50008, &Map::GetLightMapTexture, &Map::SetLightMapTexture, reloadTerrainTexture),
        MapFile(50009, &Map::GetBillboardTexture, &Map::SetBillboardTexture, [](Doc& doc) { doc.m_Scene.LoadBillboards(); doc.InvalidateEditView(); }),
        Layer(0), Layer(1), Layer(2), Layer(3), Layer(4), Layer(5),
        Number(50107, [](Doc& doc) -> int& { return doc.m_Map.m_nLayerID[0]; }),
        Number(50108, [](Doc& doc) -> int& { return doc.m_Map.m_nLayerID[1]; }),
        Number(50109, [](Doc& doc) -> int& { return doc.m_Map.m_nLayerID[2]; }),
        Number(50110, [](Doc& doc) -> int& { return doc.m_Map.m_nLayerID[3]; }),
        Number(50111, [](Doc& doc) -> int& { return doc.m_Map.m_nLayerID[4]; }),

        BrushStrength(ITEM_HEIGHT_STRENGTH), BrushStrength(ITEM_BRUSH_STRENGTH),
        Number(51002, [](Doc& doc) -> int& { return doc.m_Painter.m_nHighest; }),
        Check(51003, [](Doc& doc) -> bool& { return doc.m_Painter.m_bHeightFixed; }),
        Number(51004, [](Doc& doc) -> int& { return doc.m_Painter.m_nLowest; }),
        Number(51005, [](Doc& doc) -> int& { return doc.m_Painter.m_nSmoothStep; }),
        PaintColor(61002, [](Doc& doc) -> DWORD& { return doc.m_Painter.m_nPaintColor; }),
        PaintColor(61003, [](Doc& doc) -> DWORD& { return doc.m_Painter.m_nPaintAttribute; }),

        Check(71001, [](Doc& doc) -> bool& { return doc.m_Props.m_Placement.bSnap; }),
        Check(71002, [](Doc& doc) -> bool& { return doc.m_Props.m_Placement.bRandomScale; }),
        Check(71004, [](Doc& doc) -> bool& { return doc.m_Props.m_Placement.bRandomYaw; }),
        {71003, [](Doc& doc, Grid& grid) { SetGridItemScale(grid, 71003, Single(doc) ? Single(doc)->GetScale() : doc.m_Props.m_Placement.nScale); },
                [=](Doc& doc, const Value& value) {
                    doc.m_Props.m_Placement.nScale = value.nValue;
                    applyPreview(doc);
                    ChangeSingle(doc, [&](CTwMapProp& prop) { prop.SetScale(value.nValue); });
                }},
        {71005, [](Doc& doc, Grid& grid) { SetGridItemNumber(grid, 71005, Single(doc) ? Single(doc)->GetYaw() : doc.m_Props.m_Placement.nYaw); },
                [=](Doc& doc, const Value& value) {
                    doc.m_Props.m_Placement.nYaw = value.nValue & 255;
                    applyPreview(doc);
                    ChangeSingle(doc, [&](CTwMapProp& prop) { prop.SetYaw(value.nValue & 255); });
                }},
        {71006, [](Doc& doc, Grid& grid) { const auto& selection = doc.m_Props.GetSelection(); SetGridItemBool(grid, 71006, !selection.empty() && selection[0]->bKeepHeight); },
                [](Doc& doc, const Value& value) { doc.m_Props.SetSelectionKeepHeight(value.bValue); doc.InvalidateEditView(); }},
        {71007, [](Doc& doc, Grid& grid) { const auto& selection = doc.m_Props.GetSelection(); SetGridItemFloat(grid, 71007, selection.empty() ? 0 : selection[0]->fHeightOffset); }, showOnly},
        {71008, [](Doc& doc, Grid& grid) { SetGridItemNumber(grid, 71008, Single(doc) ? Single(doc)->nID : -1); },
                [](Doc& doc, const Value& value) { ApplyPropID(doc, value); ShowAgain(71008); }},
        {71009, [](Doc& doc, Grid& grid) { SetGridItemText(grid, 71009, Single(doc) ? Single(doc)->szName : ""); },
                [](Doc& doc, const Value& value) { ApplyPropName(doc, value); ShowAgain(71009); }},
        PropParam(0), PropParam(1), PropParam(2), PropParam(3), PropParam(4), PropParam(5), PropParam(6), PropParam(7),
        {71018, [](Doc& doc, Grid& grid) { SetGridItemText(grid, 71018, Single(doc) ? Single(doc)->szText : ""); },
                [](Doc& doc, const Value& value) {
                    if (CTwMapProp* pProp = Single(doc)) {
                        CopyText(pProp->szText, sizeof pProp->szText, value.strText.c_str());
                        ChangeProp(doc);
                    }
                }},
        {71019, [](Doc& doc, Grid& grid) { SetGridItemNumber(grid, 71019, doc.m_Props.m_Placement.nLeastScale); },
                [](Doc& doc, const Value& value) { doc.m_Props.m_Placement.nLeastScale = std::max(value.nValue, 0); ShowAgain(71019); }},
        {71020, [](Doc& doc, Grid& grid) { SetGridItemNumber(grid, 71020, doc.m_Props.m_Placement.nMostScale); },
                [](Doc& doc, const Value& value) { doc.m_Props.m_Placement.nMostScale = std::clamp(value.nValue, 0, 100); ShowAgain(71020); }},

        {72001, [](Doc& doc, Grid& grid) { const CTwPropSkinEntry* pKind = doc.m_Props.GetCurrentKind(); SetGridItemNumber(grid, 72001, pKind ? pKind->Line.nBufferIndex : -1); }, showOnly},
        PropKind(72002, [](const CTwPropSkinEntry& kind, Grid& grid) { SetGridItemBool(grid, 72002, !kind.Line.bAroundStamp); },
                        [](CTwPropSkinEntry& kind, const Value& value) { kind.Line.bAroundStamp = !value.bValue; }),
        PropKind(72003, [](const CTwPropSkinEntry& kind, Grid& grid) { SetGridItemFloat(grid, 72003, kind.Line.fSearchDistance); },
                        [](CTwPropSkinEntry& kind, const Value& value) { kind.Line.fSearchDistance = static_cast<float>(value.fValue); }),
        Number(72004, [](Doc& doc) -> int& { return doc.m_Props.m_Placement.nCount; }),

        {82001, [](Doc& doc, Grid& grid) { SetGridItemFloat(grid, 82001, doc.m_Map.m_Light.m_ZVector.x); }, showOnly},
        {82002, [](Doc& doc, Grid& grid) { SetGridItemFloat(grid, 82002, doc.m_Map.m_Light.m_ZVector.y); }, showOnly},
        {82003, [](Doc& doc, Grid& grid) { SetGridItemFloat(grid, 82003, doc.m_Map.m_Light.m_ZVector.z); }, showOnly},
        Float(83001, [](Doc& doc) -> float& { return doc.m_Map.m_Env.fFogStart; }, applyFog),
        Float(83002, [](Doc& doc) -> float& { return doc.m_Map.m_Env.fFogEnd; }, applyFog),
        Check(83003, [](Doc& doc) -> bool& { return doc.m_Scene.m_bFogRange; }, applyFog),
        {83004, [](Doc& doc, Grid& grid) { const float* pFog = doc.m_Map.m_Env.Fog; SetGridItemColor(grid, 83004, Float4ToColor(pFog[0], pFog[1], pFog[2])); },
                [=](Doc& doc, const Value& value) {
                    const D3DXVECTOR4 color = ColorToFloat4(value.nColor);
                    float* pFog = doc.m_Map.m_Env.Fog;
                    pFog[0] = color.x, pFog[1] = color.y, pFog[2] = color.z, pFog[3] = 1;
                    applyFog(doc);
                }},
        Float(84001, [](Doc& doc) -> float& { return doc.m_Map.m_Env.fSceneIntensity; }, applyIntensities),
        Float(84002, [](Doc& doc) -> float& { return doc.m_Map.m_Env.fGlowIntensity; }, applyIntensities),
        Float(84003, [](Doc& doc) -> float& { return doc.m_Map.m_Env.fHighlightIntensity; }, applyIntensities),
    };
    for (UINT n = 0; n < 3; ++n) {
        const auto show = [=](Doc& doc, Grid& grid) { ShowLight(doc, grid, n); };
        bindings.push_back({LIGHT_COLOR + n, show, nullptr});   // both are applied together
        bindings.push_back({LIGHT_STEPS + n, show, nullptr});
    }
    return bindings;
}
// clang-format on

const Binding* FindBinding(UINT nID)
{
    static const std::vector<Binding> bindings = MakeBindings();
    for (const Binding& binding : bindings)
        if (binding.nID == nID)
            return &binding;
    return nullptr;
}

/// Ids that stand for several items.
constexpr struct
{
    UINT nID, nFirst, nLast;
} GROUPS[] = {{72005, 72001, 72004}, {82004, 82001, 82003}, {83005, 83001, 83004}, {84004, 84001, 84003}};

}

CXTPPropertyGridItem* CTWMapPropertyWnd::AddItem(const CString& strType, const char* szCaption, UINT nID, const char* szValue)
{
    constexpr struct
    {
        UINT nID;
        const char* szExtension;
    } files[] = {{50003, "skin"}, {50005, "vxs"}, {50006, "txt"}, {50007, "cam"}};
    CXTPPropertyGridItem* pItem = CTWPropertyPane::AddItem(strType, szCaption, nID, szValue);
    if (auto* pFile = dynamic_cast<CCustomItemFile*>(pItem))
        for (const auto& file : files)
            if (file.nID == nID) {
                const CString strPattern = CString("*.") + file.szExtension;
                pFile->SetFileFilter(
                    (CString(file.szExtension) + " files (" + strPattern + ")|" + strPattern + "|All Files (*.*)|*.*||").c_str(),
                    file.szExtension, strPattern.c_str());
            }
    return pItem;
}

void CTWMapPropertyWnd::UpdateItem(UINT nID)
{
    constexpr UINT nSelectedKind = 72006;
    for (const auto& group : GROUPS)
        if (group.nID == nID)
            for (UINT n = group.nFirst; n <= group.nLast; ++n)
                UpdateItem(n);
    if (nID == nSelectedKind && Single(Doc()))
        SetGridItemNumber(m_Grid, 72001, Single(Doc())->nTypeID);
    if (const Binding* pBinding = FindBinding(nID))
        pBinding->show(Doc(), m_Grid);
}

void CTWMapPropertyWnd::UpdateAllItems()
{
    for (const CXTPPropertyGridItem* pCategory : m_Grid.GetCategories())
        for (const CXTPPropertyGridItem* pItem : pCategory->GetChildren())
            UpdateItem(pItem->GetID());
}

void CTWMapPropertyWnd::Apply(UINT nID, const GRID_ITEM_VALUE& value)
{
    const Binding* pBinding = FindBinding(nID);
    if (!pBinding)
        return;
    constexpr UINT nBrushes = 51001, nLastPropSetting = 72004;
    if (pBinding->apply) {
        pBinding->apply(Doc(), value);
    } else {
        const UINT n = (nID - LIGHT_COLOR) % 3;
        GRID_ITEM_VALUE color, steps;
        if (GetGridItemValue(m_Grid, LIGHT_COLOR + n, color) && GetGridItemValue(m_Grid, LIGHT_STEPS + n, steps))
            SetLight(Doc(), n, color.nColor, steps.nValue);
    }
    if (nID < nBrushes || nID > nLastPropSetting)   // the others are the tool's, or mark their own changes
        Doc().SetModifiedFlag();
}

void CTWMapPropertyWnd::ApplyStartupItems()
{
    GRID_ITEM_VALUE value;
    for (const UINT nID : {51002, 51003, 51004, 51005, 61002, 61003})
        if (GetGridItemValue(m_Grid, nID, value))
            FindBinding(nID)->apply(Doc(), value);
    if (!GetGridItemValue(m_Grid, ITEM_HEIGHT_STRENGTH, value))
        return;
    for (const CTwBrush::Use nUse : {CTwBrush::HEIGHT, CTwBrush::PAINT}) {
        Doc().m_Painter.SetBrushUse(nUse);
        Doc().m_Painter.SetBrushStrength(value.nValue, true);
    }
}
