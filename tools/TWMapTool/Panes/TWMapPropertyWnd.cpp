#include "TWMapPropertyWnd.h"
#include "ColorTools.h"
#include "MainFrm.h"
#include "TWMapTool.h"
#include "TWMapToolDoc.h"
#include "TwLanguage.h"
#include "d3dx9image.h"
#include "propertyids.h"
#include "twfileio.h"
#include "wintext.h"
#include <algorithm>
#include <cstring>

namespace {

using Doc = CTWMapToolDoc;

constexpr int MOST_AT_ONCE = 1000;   // props that a click places

/// An item and what it shows and changes.
struct Binding
{
    UINT nID;
    std::function<void(Doc&, CXTPPropertyGrid&)> show;
    std::function<void(Doc&, const GRID_ITEM_VALUE&)> apply;
    bool bOfSelection = false;   // it shows something of the selected props
};

Binding OfSelection(Binding binding)
{
    binding.bOfSelection = true;
    return binding;
}

void ShowAgain(UINT nID) { CMainFrame::Get()->RefreshPropertyItem(nID); }

using Change = void (*)(Doc&);
void Nothing(Doc&) {}

template <class Field>
Binding Number(UINT nID, Field field, Change pfnChanged = Nothing)
{
    return {nID, [=](Doc& doc, CXTPPropertyGrid& grid) { SetGridItemNumber(grid, nID, field(doc)); },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                field(doc) = value.nValue;
                pfnChanged(doc);
            }};
}

template <class Field>
Binding Float(UINT nID, Field field, Change pfnChanged = Nothing)
{
    return {nID, [=](Doc& doc, CXTPPropertyGrid& grid) { SetGridItemFloat(grid, nID, field(doc)); },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                field(doc) = float(value.fValue);
                pfnChanged(doc);
            }};
}

/// Where something ends that is seen. Battles would show next to nothing with a smaller value, 0 included: it changes nothing.
template <class Field>
Binding EndOfView(UINT nID, Field field, Change pfnChanged)
{
    constexpr double fLeast = 200;
    Binding binding = Float(nID, field, pfnChanged);
    binding.apply = [=, set = binding.apply](Doc& doc, const GRID_ITEM_VALUE& value) {
        if (value.fValue >= fLeast)
            set(doc, value);
        ShowAgain(nID);
    };
    return binding;
}

template <class Field>
Binding Check(UINT nID, Field field, Change pfnChanged = Nothing)
{
    return {nID, [=](Doc& doc, CXTPPropertyGrid& grid) { SetGridItemBool(grid, nID, field(doc)); },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                field(doc) = value.bValue;
                pfnChanged(doc);
            }};
}

/// One of the map's names of files. Some keep their text when it is emptied.
Binding MapFile(UINT nID, const char* (TWFileManager::*pfnGet)() const, void (TWFileManager::*pfnSet)(const char*),
                Change pfnChanged = Nothing)
{
    return {nID,
            [=](Doc& doc, CXTPPropertyGrid& grid) {
                const char* szName = (doc.m_Map.*pfnGet)();
                SetGridItemText(grid, nID, szName ? szName : "");
            },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                (doc.m_Map.*pfnSet)(value.strText.c_str());
                pfnChanged(doc);
                ShowAgain(nID);
            }};
}

Binding Layer(int nLayer)   // 5: the blend texture
{
    const UINT nID = ITEM_LAYER + UINT(nLayer);
    return {nID, [=](Doc& doc, CXTPPropertyGrid& grid) { SetGridItemText(grid, nID, doc.m_Map.m_szLayer[nLayer]); },
            [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                const CString strName = value.strText.empty() && nLayer < 5 ? Doc::GetUsualLayer(nLayer) : value.strText;
                CopyText(doc.m_Map.m_szLayer[nLayer], sizeof doc.m_Map.m_szLayer[nLayer], strName.c_str());
                if (nLayer < 5)
                    doc.m_Scene.ReloadLayerTexture(nLayer);
                ShowAgain(nID);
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
    const auto fSteps = float(IntensitySteps(D3DXVECTOR4(pColor)));
    return Float4ToColor(pColor[0] / fSteps, pColor[1] / fSteps, pColor[2] / fSteps);
}

float* GetLight(Doc& doc, UINT n) { return n == 0 ? doc.m_Map.m_Env.Diffuse : n == 1 ? doc.m_Map.m_Env.Specular : doc.m_Map.m_Env.Ambient; }

void SetLight(Doc& doc, UINT n, COLORREF nColor, int nSteps)
{
    const D3DXVECTOR4 color = ColorToFloat4(nColor, float(std::max(nSteps, 0)));
    float* pLight = GetLight(doc, n);
    pLight[0] = color.x, pLight[1] = color.y, pLight[2] = color.z, pLight[3] = 1;
    doc.m_Scene.ApplyLightColors();
}

void ShowLight(Doc& doc, CXTPPropertyGrid& grid, UINT n)
{
    const float* pLight = GetLight(doc, n);
    SetGridItemColor(grid, ITEM_LIGHT_COLOR + n, GetPureColor(pLight));
    SetGridItemNumber(grid, ITEM_LIGHT_STEPS + n, IntensitySteps(D3DXVECTOR4(pLight)));
}

// Props

/// The selected prop whose values show; null: those of the next new one do. Billboards have none.
const CTwMapProp* First(Doc& doc)
{
    const auto& selection = doc.m_Props.GetSelection();
    return doc.m_Props.HasPreview() || selection.empty() || selection[0]->IsBillboard() ? nullptr : selection[0];
}

/// The one prop that is selected; null while another one is placed.
CTwMapProp* Single(Doc& doc) { return First(doc) ? doc.m_Props.GetSingle() : nullptr; }

/// Grey while the map has nothing that it could change.
template <class Find>
Binding OnlyWith(Find find, Binding binding)
{
    binding.show = [=, nID = binding.nID, show = binding.show](Doc& doc, CXTPPropertyGrid& grid) {
        show(doc, grid);
        if (CXTPPropertyGridItem* pItem = grid.FindItem(nID))
            pItem->SetReadOnly(!find(doc));
    };
    return OfSelection(binding);
}

/// New props begin without it.
Binding OnlyOfSelection(Binding binding) { return OnlyWith(First, std::move(binding)); }

void ChangeProp(Doc& doc) { doc.CheckPoint(PART_PROP); }

/// Changes what all selected props tell the game.
template <class Change>
void ChangeSettings(Doc& doc, Change change)
{
    if (!First(doc))
        return;
    for (CTwMapProp* pProp : doc.m_Props.GetSelection())
        change(*pProp);
    doc.m_Props.NameSettings(doc.m_Props.GetSelection());
    ChangeProp(doc);
    ShowAgain(ITEM_PROP_NAME);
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
    CTwMapProp renamed = *pProp;
    CopyText(renamed.szName, sizeof renamed.szName, value.strText.c_str());
    if (*renamed.szName && doc.m_Props.IsNameUsed(renamed.szName)) {
        AfxMessageBox("There is a Prop using same name.\r\nRecover to the last saved setting.", MB_ICONERROR);
        return;
    }
    doc.m_Props.NameSettings({&renamed});
    doc.m_History.GetOpen(UNDO_PROP).OtherTexts = doc.m_Triggers.FindTexts(REFERENCE_PROP, renamed.szName);
    if (doc.Rename(REFERENCE_PROP, pProp->szName, renamed.szName))
        ChangeProp(doc);
}

Binding PropParam(int n)
{
    const UINT nID = ITEM_PROP_SETTING + UINT(n);
    return OnlyOfSelection(
        {nID, [=](Doc& doc, CXTPPropertyGrid& grid) { SetGridItemNumber(grid, nID, First(doc) ? First(doc)->nParam[n] : 0); },
         [=](Doc& doc, const GRID_ITEM_VALUE& value) { ChangeSettings(doc, [&](CTwMapProp& prop) { prop.nParam[n] = value.nValue; }); }});
}

/// An item of the kind of prop that is placed.
template <class Show, class Apply>
Binding PropKind(UINT nID, Show show, Apply apply)
{
    const auto find = [](Doc& doc) { return doc.m_Props.GetCurrentKind(); };
    return OnlyWith(find, {nID,
                           [=](Doc& doc, CXTPPropertyGrid& grid) {
                               if (const CTwPropSkinEntry* pKind = find(doc))
                                   show(*pKind, grid);
                           },
                           [=](Doc& doc, const GRID_ITEM_VALUE& value) {
                               if (CTwPropSkinEntry* pKind = find(doc))
                                   apply(*pKind, value);
                           }});
}

// clang-format off
std::vector<Binding> MakeBindings()
{
    using Grid = CXTPPropertyGrid;
    using Value = GRID_ITEM_VALUE;
    using Map = TWFileManager;
    const auto applyFog = [](Doc& doc) { doc.m_Scene.ApplyFog(); doc.m_Scene.ApplyFarPlane(); };
    const auto applyFogStart = [](Doc& doc) {   // the other end gives way: fog that ends before it begins covers all
        TWEnvironment& environment = doc.m_Map.m_Env;
        environment.fFogEnd = std::max(environment.fFogEnd, environment.fFogStart);
        ShowAgain(ITEM_FOG_END);
        doc.m_Scene.ApplyFog();
    };
    const auto applyFogEnd = [](Doc& doc) {
        TWEnvironment& environment = doc.m_Map.m_Env;
        environment.fFogStart = std::min(environment.fFogStart, environment.fFogEnd);
        ShowAgain(ITEM_FOG_START);
        doc.m_Scene.ApplyFog();
    };
    const auto applyIntensities = [](Doc& doc) {
        constexpr int nWithGlow = 102;
        TWEnvironment& environment = doc.m_Map.m_Env;   // the game reads the first two
        environment.fGlow = environment.fGlowIntensity;
        environment.fHighlight = environment.fHighlightIntensity;
        environment.nVersion = std::max(environment.nVersion, nWithGlow);
        doc.m_Scene.ApplyIntensities();
    };
    const auto reloadLightMap = [](Doc& doc) {
        if (const CString strError = doc.m_Scene.ReloadLightMap(doc.GetMapFolder()); !strError.empty())
            AfxMessageBox(strError.c_str(), MB_ICONWARNING);
        doc.InvalidateEditView();
    };
    const auto showOnly = [](Doc&, const Value&) {};

    std::vector<Binding> bindings = {
        {ITEM_MAP_SIZE, [](Doc& doc, Grid& grid) { SetGridItemSize(grid, ITEM_MAP_SIZE, {doc.m_Map.m_Height.nCellsX, doc.m_Map.m_Height.nCellsZ}); }, showOnly},
        EndOfView(ITEM_FAR_PLANE, [](Doc& doc) -> float& { return doc.m_Map.m_Env.fFarClip; }, [](Doc& doc) { doc.m_Scene.ApplyFarPlane(); }),
        MapFile(ITEM_SKY, &Map::GetSkySkin, &Map::SetSkySkin, [](Doc& doc) { doc.m_Scene.LoadSky(); doc.InvalidateEditView(); }),
        MapFile(ITEM_SECOND_FILE, &Map::GetEnvString2, &Map::SetEnvString2),
        MapFile(ITEM_TROOP_AI, &Map::GetTroopAIScript, &Map::SetTroopAIScript, [](Doc& doc) { doc.UpdateAllViews(nullptr, HINT_TRIGGERS); }),
        MapFile(ITEM_TEXTS, &Map::GetTextTableName, &Map::SetTextTableName),
        MapFile(ITEM_CAMERAS, &Map::GetEnvString5, &Map::SetEnvString5),
        MapFile(ITEM_LIGHT_MAP, &Map::GetLightMapTexture, &Map::SetLightMapTexture, reloadLightMap),
        {ITEM_BILLBOARD_TEXTURE, [](Doc& doc, Grid& grid) { const char* szName = doc.m_Map.GetBillboardTexture(); SetGridItemText(grid, ITEM_BILLBOARD_TEXTURE, szName ? szName : ""); },
                [](Doc& doc, const Value& value) {
                    if (!value.strText.empty() || doc.ConfirmLostBillboards()) {
                        doc.m_Map.SetBillboardTexture(value.strText.c_str());
                        doc.m_Scene.LoadBillboards();
                        doc.InvalidateEditView();
                    }
                    ShowAgain(ITEM_BILLBOARD_TEXTURE);
                }},
        Layer(0), Layer(1), Layer(2), Layer(3), Layer(4), Layer(5),

        BrushStrength(ITEM_HEIGHT_STRENGTH), BrushStrength(ITEM_BRUSH_STRENGTH),
        Number(ITEM_HIGHEST, [](Doc& doc) -> int& { return doc.m_Painter.m_nHighest; }),
        Check(ITEM_HEIGHT_FIXED, [](Doc& doc) -> bool& { return doc.m_Painter.m_bHeightFixed; }),
        Number(ITEM_LOWEST, [](Doc& doc) -> int& { return doc.m_Painter.m_nLowest; }),
        Number(ITEM_SMOOTH_STEP, [](Doc& doc) -> int& { return doc.m_Painter.m_nSmoothStep; }),
        PaintColor(ITEM_MULTIPLIED_COLOR, [](Doc& doc) -> DWORD& { return doc.m_Painter.m_nPaintColor; }),
        PaintColor(ITEM_ADDED_COLOR, [](Doc& doc) -> DWORD& { return doc.m_Painter.m_nPaintAttribute; }),

        Check(ITEM_PROP_SNAP, [](Doc& doc) -> bool& { return doc.m_Props.m_Placement.bSnap; }),
        Check(ITEM_PROP_RANDOM_SIZE, [](Doc& doc) -> bool& { return doc.m_Props.m_Placement.bRandomScale; }),
        Check(ITEM_PROP_RANDOM_TURN, [](Doc& doc) -> bool& { return doc.m_Props.m_Placement.bRandomYaw; }),
        OfSelection({ITEM_PROP_SIZE, [](Doc& doc, Grid& grid) { SetGridItemScale(grid, ITEM_PROP_SIZE, First(doc) ? First(doc)->GetScale() : doc.m_Props.m_Placement.nScale); },
                [](Doc& doc, const Value& value) { doc.SetPropForm(value.nValue, {}); }}),
        OfSelection({ITEM_PROP_TURN, [](Doc& doc, Grid& grid) { SetGridItemNumber(grid, ITEM_PROP_TURN, First(doc) ? First(doc)->GetYaw() : doc.m_Props.m_Placement.nYaw); },
                [](Doc& doc, const Value& value) { doc.SetPropForm({}, value.nValue & 255); }}),
        OnlyOfSelection({ITEM_PROP_KEEPS_HEIGHT, [](Doc& doc, Grid& grid) { SetGridItemBool(grid, ITEM_PROP_KEEPS_HEIGHT, First(doc) && First(doc)->bKeepHeight); },
                [](Doc& doc, const Value& value) {
                    if (!First(doc))
                        return;
                    doc.m_Props.SetSelectionKeepHeight(value.bValue);
                    ChangeProp(doc);
                    doc.InvalidateEditView();
                }}),
        OfSelection({ITEM_PROP_HEIGHT, [](Doc& doc, Grid& grid) { const auto& selection = doc.m_Props.GetSelection(); SetGridItemFloat(grid, ITEM_PROP_HEIGHT, selection.empty() ? 0 : selection[0]->fHeightOffset); }, showOnly}),
        OnlyOfSelection({ITEM_PROP_ID, [](Doc& doc, Grid& grid) { SetGridItemNumber(grid, ITEM_PROP_ID, Single(doc) ? Single(doc)->nID : -1); },
                [](Doc& doc, const Value& value) { ApplyPropID(doc, value); ShowAgain(ITEM_PROP_ID); }}),
        OnlyOfSelection({ITEM_PROP_NAME, [](Doc& doc, Grid& grid) { SetGridItemText(grid, ITEM_PROP_NAME, Single(doc) ? Single(doc)->szName : ""); },
                [](Doc& doc, const Value& value) { ApplyPropName(doc, value); ShowAgain(ITEM_PROP_NAME); }}),
        PropParam(0), PropParam(1), PropParam(2), PropParam(3), PropParam(4), PropParam(5), PropParam(6), PropParam(7),
        OnlyOfSelection({ITEM_PROP_TEXT, [](Doc& doc, Grid& grid) { SetGridItemText(grid, ITEM_PROP_TEXT, First(doc) ? First(doc)->szText : ""); },
                [](Doc& doc, const Value& value) {
                    ChangeSettings(doc, [&](CTwMapProp& prop) { CopyText(prop.szText, sizeof prop.szText, value.strText.c_str()); });
                }}),
        {ITEM_PROP_SMALLEST, [](Doc& doc, Grid& grid) { SetGridItemNumber(grid, ITEM_PROP_SMALLEST, doc.m_Props.m_Placement.nLeastScale); },
                [](Doc& doc, const Value& value) { doc.m_Props.m_Placement.nLeastScale = std::clamp(value.nValue, 0, 100); ShowAgain(ITEM_PROP_SMALLEST); }},
        {ITEM_PROP_LARGEST, [](Doc& doc, Grid& grid) { SetGridItemNumber(grid, ITEM_PROP_LARGEST, doc.m_Props.m_Placement.nMostScale); },
                [](Doc& doc, const Value& value) { doc.m_Props.m_Placement.nMostScale = std::clamp(value.nValue, 0, 100); ShowAgain(ITEM_PROP_LARGEST); }},

        OfSelection({ITEM_KIND_NUMBER, [](Doc& doc, Grid& grid) { const CTwPropSkinEntry* pKind = doc.m_Props.GetCurrentKind(); SetGridItemNumber(grid, ITEM_KIND_NUMBER, pKind ? pKind->Line.nBufferIndex : doc.m_Props.GetSingle() ? doc.m_Props.GetSingle()->nTypeID : -1); }, showOnly}),
        PropKind(ITEM_KIND_SINGLE, [](const CTwPropSkinEntry& kind, Grid& grid) { SetGridItemBool(grid, ITEM_KIND_SINGLE, !kind.Line.bAroundStamp); },
                        [](CTwPropSkinEntry& kind, const Value& value) { kind.Line.bAroundStamp = !value.bValue; }),
        PropKind(ITEM_KIND_DISTANCE, [](const CTwPropSkinEntry& kind, Grid& grid) { SetGridItemFloat(grid, ITEM_KIND_DISTANCE, kind.Line.fSearchDistance); },
                        [](CTwPropSkinEntry& kind, const Value& value) { kind.Line.fSearchDistance = float(value.fValue); }),
        {ITEM_PROP_COUNT, [](Doc& doc, Grid& grid) { SetGridItemNumber(grid, ITEM_PROP_COUNT, doc.m_Props.m_Placement.nCount); },
                [](Doc& doc, const Value& value) { doc.m_Props.m_Placement.nCount = std::clamp(value.nValue, -MOST_AT_ONCE, MOST_AT_ONCE); ShowAgain(ITEM_PROP_COUNT); }},

        Float(ITEM_FOG_START, [](Doc& doc) -> float& { return doc.m_Map.m_Env.fFogStart; }, applyFogStart),
        EndOfView(ITEM_FOG_END, [](Doc& doc) -> float& { return doc.m_Map.m_Env.fFogEnd; }, applyFogEnd),
        Check(ITEM_FOG_SHOWN, [](Doc& doc) -> bool& { return doc.m_Scene.m_bFogRange; }, applyFog),
        {ITEM_FOG_COLOR, [](Doc& doc, Grid& grid) { const float* pFog = doc.m_Map.m_Env.Fog; SetGridItemColor(grid, ITEM_FOG_COLOR, Float4ToColor(pFog[0], pFog[1], pFog[2])); },
                [=](Doc& doc, const Value& value) {
                    const D3DXVECTOR4 color = ColorToFloat4(value.nColor);
                    float* pFog = doc.m_Map.m_Env.Fog;
                    pFog[0] = color.x, pFog[1] = color.y, pFog[2] = color.z, pFog[3] = 1;
                    applyFog(doc);
                }},
        Float(ITEM_SCENE, [](Doc& doc) -> float& { return doc.m_Map.m_Env.fSceneIntensity; }, applyIntensities),
        Float(ITEM_GLOW, [](Doc& doc) -> float& { return doc.m_Map.m_Env.fGlowIntensity; }, applyIntensities),
        Float(ITEM_HIGHLIGHTS, [](Doc& doc) -> float& { return doc.m_Map.m_Env.fHighlightIntensity; }, applyIntensities),
    };
    for (UINT n = 0; n < 5; ++n)
        bindings.push_back(Number(ITEM_LAYER_NUMBER + n, [=](Doc& doc) -> int& { return doc.m_Map.m_nLayerID[n]; }));
    for (UINT n = 0; n < 3; ++n) {
        const auto showAxis = [=](Doc& doc, Grid& grid) { SetGridItemFloat(grid, ITEM_LIGHT_ALONG_AXIS + n, (&doc.m_Map.m_Light.m_ZVector.x)[n]); };
        bindings.push_back({ITEM_LIGHT_ALONG_AXIS + n, showAxis, showOnly});
        const auto show = [=](Doc& doc, Grid& grid) { ShowLight(doc, grid, n); };
        bindings.push_back({ITEM_LIGHT_COLOR + n, show, nullptr});   // both are applied together
        bindings.push_back({ITEM_LIGHT_STEPS + n, show, nullptr});
    }
    return bindings;
}
// clang-format on

const std::vector<Binding>& GetBindings()
{
    static const std::vector<Binding> bindings = MakeBindings();
    return bindings;
}

const Binding* FindBinding(UINT nID)
{
    const auto found = std::find_if(GetBindings().begin(), GetBindings().end(), [=](const Binding& binding) { return binding.nID == nID; });
    return found == GetBindings().end() ? nullptr : &*found;
}

/// Ids that stand for several items.
constexpr struct
{
    UINT nID, nFirst, nLast;
} GROUPS[] = {{ITEMS_OF_KIND, ITEM_KIND_NUMBER, ITEM_PROP_COUNT},
              {ITEMS_OF_LIGHT_DIRECTION, ITEM_LIGHT_ALONG_AXIS, ITEM_LIGHT_ALONG_AXIS + 2},
              {ITEMS_OF_FOG, ITEM_FOG_START, ITEM_FOG_COLOR},
              {ITEMS_OF_PICTURE, ITEM_SCENE, ITEM_HIGHLIGHTS}};

// Files

constexpr const char* MAP_FOLDER = "";   // that of the map, or of all maps while it has none

struct FileRow
{
    UINT nID;
    const char* szExtension;
    const char* szFolder;    // where such files lie, and where they are looked for
    bool bChecked = false;   // a file that cannot be read is refused
    int nLongest = 0;        // bytes that the map holds; 0: any
};
constexpr int LONGEST_LAYER = sizeof TWFileManager::m_szLayer[0] - 1;
constexpr FileRow FILES[] = {
    {ITEM_SKY, "skin", "Data\\Sky\\", true},
    {ITEM_SECOND_FILE, "dds", "Data\\"},
    {ITEM_TROOP_AI, "vxs", "Data\\AI\\Troop\\", true},
    {ITEM_TEXTS, "txt", "Data\\Text\\KOR\\"},
    {ITEM_CAMERAS, "cam", "Data\\"},
    {ITEM_LIGHT_MAP, "dds", MAP_FOLDER},
    {ITEM_BILLBOARD_TEXTURE, "dds", "Data\\Prop\\", true},
    {ITEM_LAYER, "dds", "Data\\Map\\", true, LONGEST_LAYER},
    {ITEM_LAYER + 1, "dds", "Data\\Map\\", true, LONGEST_LAYER},
    {ITEM_LAYER + 2, "dds", "Data\\Map\\", true, LONGEST_LAYER},
    {ITEM_LAYER + 3, "dds", "Data\\Map\\", true, LONGEST_LAYER},
    {ITEM_LAYER + 4, "dds", "Data\\Map\\", true, LONGEST_LAYER},
    {ITEM_BLEND_TEXTURE, "dds", MAP_FOLDER, false, LONGEST_LAYER},
};

const FileRow* FindFileRow(UINT nID)
{
    const auto* pRow = std::find_if(std::begin(FILES), std::end(FILES), [=](const FileRow& row) { return row.nID == nID; });
    return pRow == std::end(FILES) ? nullptr : pRow;
}

CString GetFolder(const FileRow& row)
{
    const CString& strStart = CTWMapToolApp::Get().m_strStartFolder;
    const CString strMap = *row.szFolder || !CTWMapToolDoc::Get() ? "" : CTWMapToolDoc::Get()->GetMapFolder();
    return !strMap.empty() ? strMap : strStart + '\\' + (*row.szFolder ? row.szFolder : "Data\\Map\\");
}

/// The game puts the code of its own language in place of the one before the name's only point.
bool IsTextTable(const CString& strName)
{
    return CTwLanguage::GetFileLanguage(strName.c_str()) != -1 && strName.find('.') == strName.size() - strlen(".txt");
}

/// What is wrong with a new name of a file; empty: nothing.
CString CheckFile(UINT nID, const CString& strName)
{
    const FileRow* pRow = FindFileRow(nID);
    if (!pRow || strName.empty())
        return "";
    if (pRow->nLongest && int(strName.size()) > pRow->nLongest)
        return "'" + strName + "'\nA map holds names of " + std::to_string(pRow->nLongest) + " letters, or " +
               std::to_string(pRow->nLongest / 2) + " Korean ones.";
    if (nID == ITEM_TEXTS && !IsTextTable(strName))
        return "'" + strName + "'\nThe game would find no texts: the name of a table ends in its language, as in 'Camp_KOR.txt'.";
    if (!pRow->bChecked)
        return "";
    const CString strPath = GetFolder(*pRow) + strName;
    const CTwFileData file(strPath.c_str());
    D3DXImage image;
    const bool bPicture = strcmp(pRow->szExtension, "dds") == 0;
    if (!file || (bPicture && FAILED(D3DXReadImage(file.GetData(), file.GetSize(), image))))
        return "'" + strPath + "' 파일을 읽지 못하였습니다. 패스 및 파일 명을 확인해 주시기 바랍니다.";
    const bool bKnownPage =
        TWFileManager::GetBillboardBase(strName.c_str()) && CTWMapToolDoc::Get()->m_Props.HasBillboardPage(strName.c_str());
    return nID == ITEM_BILLBOARD_TEXTURE && !bKnownPage ? "등록되지 않은 Billboard Texture입니다." : "";
}

}

CXTPPropertyGridItem* CTWMapPropertyWnd::AddItem(const CString& strType, const char* szCaption, UINT nID, const char* szValue)
{
    CXTPPropertyGridItem* pItem = CTWPropertyPane::AddItem(strType, szCaption, nID, szValue);
    const FileRow* pRow = FindFileRow(nID);
    if (pItem)
        pItem->LimitText(nID == ITEM_PROP_NAME   ? int(sizeof TWMapProp::szName) - 1
                         : nID == ITEM_PROP_TEXT ? int(sizeof TWMapProp::szText) - 1
                         : pRow                  ? pRow->nLongest
                                                 : 0);
    if (auto* pFile = dynamic_cast<CCustomItemFile*>(pItem); pFile && pRow) {
        const CString strPattern = CString("*.") + pRow->szExtension;
        const CString strFilter = pRow->szExtension + CString(" files (") + strPattern + ")|" + strPattern + "|All Files (*.*)|*.*||";
        pFile->SetFileFilter(strFilter.c_str(), pRow->szExtension, strPattern.c_str());
        pFile->SetFolder([pRow] { return GetFolder(*pRow); });
        pFile->SetFlags(ITEM_HAS_EDIT | ITEM_HAS_BROWSE_BUTTON);
    }
    return pItem;
}

void CTWMapPropertyWnd::UpdateItem(UINT nID)
{
    for (const auto& group : GROUPS)
        if (group.nID == nID)
            for (UINT n = group.nFirst; n <= group.nLast; ++n)
                UpdateItem(n);
    if (const Binding* pBinding = FindBinding(nID))
        pBinding->show(Doc(), m_Grid);
}

void CTWMapPropertyWnd::UpdateSelectionItems()
{
    for (const Binding& binding : GetBindings())
        if (binding.bOfSelection)
            binding.show(Doc(), m_Grid);
}

void CTWMapPropertyWnd::UpdateAllItems()
{
    for (const auto& pCategory : m_Grid.GetCategories())
        for (const auto& pItem : pCategory->GetChildren())
            UpdateItem(pItem->GetID());
}

void CTWMapPropertyWnd::Apply(UINT nID, const GRID_ITEM_VALUE& value)
{
    const Binding* pBinding = FindBinding(nID);
    if (!pBinding)
        return;
    if (const CString strError = CheckFile(nID, value.strText); !strError.empty()) {
        UpdateItem(nID);
        AfxMessageBox(strError.c_str(), MB_ICONWARNING);
        return;
    }
    if (pBinding->apply) {
        pBinding->apply(Doc(), value);
    } else {
        const UINT n = (nID - ITEM_LIGHT_COLOR) % 3;
        GRID_ITEM_VALUE color, steps;
        if (GetGridItemValue(m_Grid, ITEM_LIGHT_COLOR + n, color) && GetGridItemValue(m_Grid, ITEM_LIGHT_STEPS + n, steps))
            SetLight(Doc(), n, color.nColor, steps.nValue);
    }
    if (nID < ITEM_HEIGHT_STRENGTH || nID > ITEM_PROP_COUNT)   // the others are the tool's, or mark their own changes
        Doc().SetModifiedFlag();
}

bool CTWMapPropertyWnd::ShowsOneOfSeveral() const { return Doc().m_Props.GetSelection().size() > 1; }

void CTWMapPropertyWnd::ApplyStartupItems()
{
    GRID_ITEM_VALUE value;
    for (const UINT nID : {ITEM_HIGHEST, ITEM_HEIGHT_FIXED, ITEM_LOWEST, ITEM_SMOOTH_STEP, ITEM_MULTIPLIED_COLOR, ITEM_ADDED_COLOR})
        if (GetGridItemValue(m_Grid, nID, value))
            FindBinding(nID)->apply(Doc(), value);
    if (!GetGridItemValue(m_Grid, ITEM_HEIGHT_STRENGTH, value))
        return;
    for (const CTwBrush::Use use : {CTwBrush::HEIGHT, CTwBrush::PAINT}) {
        Doc().m_Painter.SetBrushUse(use);
        Doc().m_Painter.SetBrushStrength(value.nValue, true);
    }
}
