#include "TWMapToolDoc.h"
#include "EngineReport.h"
#include "MainFrm.h"
#include "MapDialogs.h"
#include "TWMapEditView.h"
#include "TWMapReport.h"
#include "TWMapTool.h"
#include "TWMapToolView.h"
#include "TriggerItems.h"
#include "filereport.h"
#include "savefiles.h"
#include "twfilestream.h"
#include "wintext.h"
#include <algorithm>
#include <cstring>

constexpr int PATCH_CELLS = CTwTerrainPatch::CELLS;
constexpr int METRES_PER_CELL = 2;

const MsgMap& CTWMapToolDoc::Map()
{
    using Doc = CTWMapToolDoc;
    static const MsgMap map{CDocument::Map,
                            {Command<&Doc::OnImportSet>(ID_IMPORT_SET), Command<&Doc::OnSaveTerrain>(ID_SAVE_TERRAIN),
                             Command<&Doc::OnLoadTerrain>(ID_LOAD_TERRAIN), Command<&Doc::OnExportProps>(ID_EXPORT_PROPS),
                             Command<&Doc::OnExportTerrain>(ID_EXPORT_TERRAIN), Command<&Doc::OnHeightRate>(ID_HEIGHT_RATE),
                             Command<&Doc::OnHeightIncDec>(ID_HEIGHT_INC_DEC), Command<&Doc::MakeNavigationMesh>(ID_MAKE_NAV_MESH),
                             Command<&Doc::MakeCollisionMesh>(ID_MAKE_COL_MESH), Command<&Doc::OnResetIDs>(ID_RESET_IDS),
                             Command<&Doc::OnClearBillboardName>(ID_CLEAR_BILLBOARD_NAME), Command<&Doc::OnTextureList>(ID_TEXTURE_LIST),
                             Command<&Doc::OnUsedSkinList>(ID_USED_SKIN_LIST)}};
    return map;
}

CTWMapToolDoc* CTWMapToolDoc::Get() { return static_cast<CTWMapToolDoc*>(AfxGetApp()->GetFirstDocument()); }

CTWMapToolDoc::CTWMapToolDoc()
{
    const CString& strFolder = CTWMapToolApp::Get().m_strStartFolder;
    m_TriggerLists.SetManager(&m_Triggers);
    m_Units.Load(strFolder);
    m_Props.ReadKinds(strFolder + "\\Data");
    m_Map.m_GetPropBox = [this](const TWMapProp& prop, float* pMin, float* pMax) { m_Props.GetPropBox(prop, pMin, pMax); };
    const auto isKept = [this](TRIGGER_REFERENCE kind) {
        return [=, this](const char* szName) { return !m_Triggers.FindTexts(kind, szName).empty(); };
    };
    m_Areas.m_IsNameKept = isKept(REFERENCE_AREA);
    m_Troops.m_IsNameKept = isKept(REFERENCE_TROOP);
    m_Paths.m_IsNameKept = isKept(REFERENCE_PATH);
    m_Props.m_IsNameKept = isKept(REFERENCE_PROP);
}

CTWMapToolDoc::~CTWMapToolDoc() = default;

void CTWMapToolDoc::DeleteContents()
{
    UpdateAllViews(nullptr, HINT_MAP_GOES);
    CTWMapToolApp::Get().m_Errors.clear();
    m_History.Clear();
    m_SelectionBox.Clear();
    m_Props.Clear();
    m_Areas.Clear();
    m_Troops.Clear();
    m_Water = {};
    m_Paths.Assign({});
    m_NavMesh.Clear();
    m_ColMesh.Clear();
    m_Scene.Release();
    m_Scene.m_bLightCone = false;
    m_Props.ReadKinds(CTWMapToolApp::Get().m_strStartFolder + "\\Data");
    m_pKernel->FlushResources();
    m_Cells.Free();
    m_Map.FreeAll();
    m_Triggers.Clear();
    CDocument::DeleteContents();
}

// New, open, save

/// Whole patches, at least one.
static int GetCells(int nMetres)
{
    constexpr int nMost = 16000;   // its attribute grid just fits into a texture
    return std::max((std::clamp(nMetres, 0, nMost) / METRES_PER_CELL + PATCH_CELLS - 1) / PATCH_CELLS, 1) * PATCH_CELLS;
}

bool CTWMapToolDoc::OnNewDocument()
{
    CTWMapInitDlg dialog(AfxGetMainWnd());
    if (AfxGetApp()->m_pMainWnd && dialog.DoModal() != IDOK)
        return false;
    if (!CDocument::OnNewDocument())
        return false;
    m_Map.CreateHeightMap(GetCells(dialog.m_nSizeX), GetCells(dialog.m_nSizeZ));
    m_Map.CreateVertexMaps();
    for (int i = 0; i < 5; ++i)
        strcpy(m_Map.m_szLayer[i], GetUsualLayer(i).c_str());
    strcpy(m_Map.m_szLayer[5], "Blend.dds");
    m_Map.SetSkySkin("sky.skin");
    m_Map.m_Env.fFogStart = 50000;
    m_Map.m_Env.fFogEnd = 100000;
    std::fill_n(m_Map.m_Env.Fog, 3, 0.5f);
    ShowMap("");
    SetModifiedFlag(false);
    CMainFrame::Get()->ActivatePage(CTWMapToolView::PAGE_MAP);
    return true;
}

bool CTWMapToolDoc::OnOpenDocument(const char* szPath)
{
    TWFileManager map;
    if (!map.LoadMap(szPath))
        return false;
    DeleteContents();
    map.m_GetPropBox = m_Map.m_GetPropBox;
    m_Map = std::move(map);
    m_Map.CreateVertexMaps();
    const CString strTriggers = WithoutExtension(szPath) + ".twtrg";
    if (_access(strTriggers.c_str(), 0) != 0) {
        CTWMapToolApp::Get().m_Errors.push_back("'" + strTriggers + "' 파일이 존재하지 않습니다.");
        NoteFile(strTriggers.c_str(), false);   // the user may bring it now
    } else {
        NoteReadFile(strTriggers, m_Triggers.LoadBinary(strTriggers.c_str()));
    }
    SetPathName(szPath);
    ShowMap(GetMapFolder().c_str());
    SetModifiedFlag(false);
    CTWMapToolApp::Get().ShowErrorReport();
    CMainFrame::Get()->ActivatePage(CTWMapToolView::PAGE_MAP);
    return true;
}

/// One that cannot be read is listed, and is not overwritten unasked by what stands in its place.
void CTWMapToolDoc::NoteReadFile(const CString& strPath, bool bRead)
{
    NoteFile(strPath.c_str(), bRead);
    if (!bRead)
        CTWMapToolApp::Get().m_Errors.push_back("'" + strPath + "' 파일을 읽지 못하였습니다. 패스 및 파일 명을 확인해 주시기 바랍니다.");
}

/// A new map would keep its painted layers where a terrain file of its name has them already.
static bool MayReplaceLayers(const CString& strBase)
{
    const auto exists = [&](const char* szExtension) { return _access((strBase + szExtension).c_str(), 0) == 0; };
    const CString strLayers = strBase + ".dds";
    if (exists(".twmap") || !exists(".ter") || !exists(".dds"))
        return true;
    const CString strText = strLayers + "\nhas the painted layers of the terrain file of that name. Replace them by those of the map?";
    if (AfxMessageBox(strText.c_str(), MB_YESNO | MB_DEFBUTTON2 | MB_ICONWARNING) != IDYES)
        return false;
    NoteFile(strLayers.c_str());   // nobody asks again
    return true;
}

/// Counts the values that are missing, in place of a message for each.
static bool SaveTriggers(TWTriggerManager& triggers, const CString& strPath, int& nMissing)
{
    static int nFound;
    nFound = 0;
    const auto pfnReport = std::exchange(g_pfnMapReport, [](const char*) { ++nFound; });
    const bool bSaved = triggers.SaveBinary(strPath.c_str());
    g_pfnMapReport = pfnReport;
    nMissing = nFound;
    return bSaved;
}

bool CTWMapToolDoc::OnSaveDocument(const char* szPath)
{
    const CString strFolder(szPath, TwGetFileName(szPath)), strBase = WithoutExtension(szPath), strText = strBase + ".txt";
    if (!MayReplaceLayers(strBase))
        return false;
    const CString strOldBlend = m_Map.m_szLayer[5];
    if (!SetBlendName(szPath))
        return false;
    CollectRecords();
    const bool bTextLocked = _access(strText.c_str(), 0) == 0 && _access(strText.c_str(), 2) != 0;   // it is for people only
    RenderAllSentences(m_Triggers);
    int nMissing = 0;
    const bool bSaved = SaveFiles(szPath, [&] {
        return TwSaveStream(szPath, [&](CTwDataStream& stream) { return m_Map.WriteMap(stream); }) && m_Map.ExportNavigation(szPath) &&
               m_Blend.SaveToFile((strFolder + m_Map.m_szLayer[5]).c_str()) && SaveTriggers(m_Triggers, strBase + ".twtrg", nMissing) &&
               (bTextLocked || m_Triggers.SaveText(strText.c_str()));
    });
    if (!bSaved) {
        SetBlendName(strOldBlend.c_str());
        return false;
    }
    if (bTextLocked)
        AfxMessageBox("Didn't save trigger Text file as read only", MB_ICONWARNING);
    if (nMissing)
        AfxMessageBox(("The map is saved. Its triggers lack " + CountThings(size_t(nMissing), "value") +
                       ". On the page \"Trigger\", Build > \"Test trigger..\" says where.")
                          .c_str(),
                      MB_ICONINFORMATION);
    SetPathName(szPath);   // the lists of triggers go by it
    SetModifiedFlag(false);
    CMainFrame::Get()->RefreshPropertyItem(ITEM_BLEND_TEXTURE);
    UpdateAllViews(nullptr, HINT_TRIGGERS);
    return true;
}

/// The blend texture lies beside its map and has the map's name. false: that is too long for the game, which the user was told.
bool CTWMapToolDoc::SetBlendName(const char* szPath)
{
    const CString strName = WithoutExtension(TwGetFileName(szPath));
    constexpr size_t nLongest = 63 - sizeof(".twmap") + 1;   // in the game
    if (strName.size() > nLongest)
        return ReportFile(szPath, "The file cannot be saved.",
                          "The game does not know maps of so long a name: it has at most 57 letters, or 28 Korean ones.");
    strcpy(m_Map.m_szLayer[5], (strName + ".dds").c_str());
    return true;
}

void CTWMapToolDoc::CollectRecords()
{
    m_Map.m_vecProp = m_Props.GetPropRecords();
    m_Map.m_vecBillboard = m_Props.GetBillboardRecords();
    m_Areas.CopyTo(m_Map.m_vecArea);
    m_Troops.CopyTo(m_Map.m_vecTroop);
    m_Map.m_vecPath = m_Paths.GetLines();
    m_Map.m_vecWater = m_Water.GetStrips();
    std::erase_if(m_Map.m_vecWater, [](const auto& strip) { return strip.empty(); });   // the game asks the first one for its height
    m_Map.m_Env.Light = m_Map.m_Light;                                                  // the game takes this one
    m_Map.m_nAttrWidth = m_Cells.m_nWidth;
    m_Map.m_nAttrHeight = m_Cells.m_nHeight;
    m_Map.m_vecAttrCell = m_Cells.ExportFlags();
    const CTwBlendMap& blend = m_Blend.GetMap();
    m_Map.SetBlendMap(blend.GetWidth(), blend.GetHeight(), blend.m_Texels.data());
}

/// Keeps nothing of what is written to it but a number that other contents hardly ever have.
class PrintStream : public CTwDataStream
{
public:
    DWORD Seek(int nOffset, int) override { return m_nPosition = DWORD(nOffset); }   // from the start
    DWORD Read(void*, DWORD, int, bool) override { return 0; }
    DWORD Write(const void* pData, DWORD nBytes, int) override
    {
        m_nPrint = m_nPrint * 31 + std::hash<std::string_view>()({static_cast<const char*>(pData), nBytes});
        m_nPosition += nBytes;
        return nBytes;
    }
    bool IsEOF() override { return true; }
    DWORD Tell() override { return m_nPosition; }
    DWORD GetSize() override { return m_nPosition; }
    bool IsValid() override { return true; }

    size_t m_nPrint = 1;

private:
    DWORD m_nPosition = 0;
};

size_t CTWMapToolDoc::GetPrint()
{
    PrintStream stream;
    CollectRecords();
    m_Map.WriteMap(stream);
    m_Map.m_vecAttrCell = {};   // they are large
    const std::vector<DWORD>& texels = m_Blend.GetMap().m_Texels;
    stream.Write(texels.data(), DWORD(texels.size() * sizeof(DWORD)), 0);
    const auto pfnReport = std::exchange(g_pfnMapReport, [](const char*) {});   // a save tells of missing values
    m_Triggers.Write(stream);
    g_pfnMapReport = pfnReport;
    return stream.m_nPrint;
}

void CTWMapToolDoc::SetModifiedFlag(bool bModified)
{
    CDocument::SetModifiedFlag(bModified);
    if (!bModified)
        m_nSavedPrint = GetPrint();
}

void CTWMapToolDoc::ShowMap(const char* szFolder)
{
    const TWHeightMap& land = m_Map.m_Height;
    if (const std::vector<BYTE> flags = std::exchange(m_Map.m_vecAttrCell, {}); !flags.empty())   // they are large
        m_Cells.ImportFlags(m_Map.m_nAttrWidth, m_Map.m_nAttrHeight, flags);
    m_Areas.Assign(m_Map.m_vecArea, land);
    m_Troops.Assign(m_Map.m_vecTroop, land);
    m_Paths.Assign(m_Map.m_vecPath);
    m_Paths.DropToTerrain(land);
    m_Water.Assign(m_Map.m_vecWater);
    ShowMeshes();
    m_Scene.m_fSpeed = land.nCellsX <= 300 ? 1 : land.nCellsX <= 1000 ? 2 : 4;
    m_Scene.ResetCamera();
    m_strFolder = szFolder;
    if (m_pKernel->IsInitialized())
        BuildScene();
    CMainFrame::Get()->OnMapReplaced();
    OnListsChanged();
    UpdateAllViews(nullptr, HINT_TRIGGERS);
}

void CTWMapToolDoc::BuildScene()
{
    m_Scene.CreateCameraAndLight();
    m_Props.AssignFromMap(m_Map.m_vecProp, m_Map.m_vecBillboard);
    for (const std::string& missing : m_Props.ListMissingKinds())
        CTWMapToolApp::Get().m_Errors.push_back(missing);
    const CString strBlend = m_strFolder + m_Map.m_szLayer[5];
    const bool bHasBlend = !m_strFolder.empty() && *m_Map.m_szLayer[5];
    const bool bBlendRead = m_Scene.Build(m_strFolder.c_str());
    if (bHasBlend)
        NoteReadFile(strBlend, bBlendRead);
    if (const CString strError = m_Scene.ReloadLightMap(GetMapFolder()); !strError.empty())
        CTWMapToolApp::Get().m_Errors.push_back(strError);
    if (const CString strOthers = ReportOtherFiles(); !strOthers.empty())
        CTWMapToolApp::Get().m_Errors.push_back(strOthers);
    m_LastProps = m_Props.CopyProps();
    InvalidateEditView();
}

bool CTWMapToolDoc::StartEngine(HWND hWnd, int nWidth, int nHeight)
{
    const bool bFirst = !m_pKernel->IsInitialized();
    if (!m_Scene.SetWindow(hWnd, nWidth, nHeight))
        return false;
    if (bFirst) {
        BuildScene();
        SetModifiedFlag(false);
    }
    return true;
}

CString CTWMapToolDoc::GetMapFolder() const
{
    const CString& strPath = GetPathName();
    return {strPath.c_str(), TwGetFileName(strPath.c_str())};
}

CString CTWMapToolDoc::GetMapTitle() const { return WithoutExtension(TwGetFileName(GetPathName().c_str())); }

CString CTWMapToolDoc::WithoutExtension(const char* szPath)
{
    const char* szPoint = FindLastChar(TwGetFileName(szPath), '.');
    return szPoint ? CString(szPath, szPoint) : szPath;
}

CString CTWMapToolDoc::GetUsualLayer(int nLayer) { return "test_title_layer0" + std::to_string(nLayer) + ".dds"; }

void CTWMapToolDoc::InvalidateEditView()
{
    if (auto* pView = FindView<CTWMapEditView>())
        pView->Invalidate(false);
}

HWND CTWMapToolDoc::GetEditWindow() const
{
    const auto* pView = FindView<CTWMapEditView>();
    return pView ? pView->m_hWnd : nullptr;
}

// Edit mode and undo

bool CTWMapToolDoc::SetEditMode(MAP_PART mode)
{
    const MAP_PART old = std::exchange(m_nEditMode, mode);
    m_Scene.m_nEdited = mode;
    if (old == PART_PROP || old == PART_BILLBOARD)
        m_Props.DropPreview();
    return old == PART_PROP || old == PART_BILLBOARD || old == PART_AREA || old == PART_TROOP || old == PART_RIVER || old == PART_PATH;
}

/// Undoes the step, or does it again.
void CTWMapToolDoc::Exchange(UNDO_PART part, MapStep& step)
{
    const TWHeightMap& land = m_Map.m_Height;
    switch (part) {
    case UNDO_HEIGHT: {
        step.Heights.Exchange(m_Map.m_Height.vecHeight);
        const auto [nFirst, nLast] = step.Heights.GetRows(land.nCellsX + 1);
        m_Grid.RefreshHeights(0, nFirst - 1, land.nCellsX, nLast + 1);
        m_Props.ReseatAll();
        FollowTerrain();
        break;
    }
    case UNDO_BLEND:
        step.Texels.Exchange(m_Blend.GetMap().m_Texels);
        m_Blend.Upload();
        break;
    case UNDO_COLOR:
    case UNDO_VERTEX_ATTRIBUTE: {
        step.Texels.Exchange(part == UNDO_COLOR ? m_Map.m_vecColor : m_Map.m_vecAttr);
        const auto [nFirst, nLast] = step.Texels.GetRows(land.nCellsX + 1);
        m_Grid.RefreshWorldPatches(0, nFirst - 1, land.nCellsX, nLast + 1);
        break;
    }
    case UNDO_PROP:
        m_LastProps.swap(*step.Props);
        FollowPropNames(m_LastProps, step.OtherTexts);
        m_Props.AssignProps(m_LastProps);
        m_Props.ReseatAll();   // the ground may have changed since
        OnPropSelectionChanged();
        CMainFrame::Get()->RefreshPropList();
        [[fallthrough]];
    case UNDO_CELL:
        m_History.RestoreCells(m_Cells.m_Cells, step.Cells);
        m_Cells.Upload();
        break;
    default:
        break;
    }
}

/// When the step renamed a prop, the triggers follow. A name that went with its prop stands in them still, also when another prop
/// had it for a while.
void CTWMapToolDoc::FollowPropNames(const std::vector<CTwMapProp>& props, const std::vector<int>& others)
{
    const auto& now = m_Props.GetProps();
    for (size_t i = 0; i < now.size() && now.size() == props.size(); ++i)
        if (*now[i]->szName && *props[i].szName && strcmp(now[i]->szName, props[i].szName) != 0)
            Rename(REFERENCE_PROP, now[i]->szName, props[i].szName, others);
}

bool CTWMapToolDoc::ConfirmProps(const std::vector<CTwMapProp>& props) const
{
    const auto& now = m_Props.GetProps();
    std::vector<std::string> lost;
    for (size_t i = 0; i < now.size(); ++i) {
        const char* szName = now[i]->szName;
        const bool bRenamed = now.size() == props.size() && *props[i].szName;
        const auto hasName = [=](const CTwMapProp& prop) { return strcmp(prop.szName, szName) == 0; };
        if (*szName && !bRenamed && std::none_of(props.begin(), props.end(), hasName))
            lost.emplace_back(szName);
    }
    return ConfirmLostNames(lost);
}

void CTWMapToolDoc::FollowTerrain()
{
    m_Areas.Reheight(m_Map.m_Height);
    m_Troops.Reheight(m_Map.m_Height);
    m_Paths.DropToTerrain(m_Map.m_Height);
}

void CTWMapToolDoc::CheckPoint(MAP_PART part, bool bGoesOn)
{
    if (GetUndoPart(part) == UNDO_NONE)
        return SetModifiedFlag();
    MapStep& step = m_History.GetOpen(GetUndoPart(part));
    step.Heights.Finish(m_Map.m_Height.vecHeight);
    step.Texels.Finish(part == PART_BLEND ? m_Blend.GetMap().m_Texels : part == PART_COLOR ? m_Map.m_vecColor : m_Map.m_vecAttr);
    step.Cells.Finish(m_Cells.m_Cells);
    if (part == PART_PROP) {
        std::vector<CTwMapProp> props = m_Props.CopyProps();
        if (step.Cells.IsSeen() || props != m_LastProps)
            step.Props = std::exchange(m_LastProps, std::move(props));
    }
    if (!step.IsEmpty())
        SetModifiedFlag();
    m_History.Close(GetUndoPart(part), bGoesOn);
    if (part == PART_HEIGHT)
        FollowTerrain();
    if (part == PART_PROP)
        CMainFrame::Get()->RefreshPropList();
}

void CTWMapToolDoc::Undo() { Take(&CTwEditHistory::Undo, &CTwEditHistory::Redo); }
void CTWMapToolDoc::Redo() { Take(&CTwEditHistory::Redo, &CTwEditHistory::Undo); }

void CTWMapToolDoc::Take(TakeStep pfnTake, TakeStep pfnPutBack)
{
    const UNDO_PART part = GetUndoPart(m_nEditMode);
    MapStep* pStep = (m_History.*pfnTake)(part);
    if (!pStep)
        return;
    if (pStep->Props && !ConfirmProps(*pStep->Props)) {
        (m_History.*pfnPutBack)(part);
        return;
    }
    Exchange(part, *pStep);
    SetModifiedFlag();
}
