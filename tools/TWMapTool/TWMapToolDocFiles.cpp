// Terrain and light files, and the reports on the whole map.
#include "MainFrm.h"
#include "MapDialogs.h"
#include "NavMeshBuilder.h"
#include "TWMapTool.h"
#include "TWMapToolDoc.h"
#include "TextReport.h"
#include "filereport.h"
#include "savefiles.h"
#include "twfilestream.h"
#include <algorithm>

// Moves terrain, light settings and text reports between the open map and files the user picks,
// and applies the height dialogs and the clearing of the billboard texture. The file handlers take
// a path from ChooseFile, where an empty one means cancelled, and end there before the map is
// touched. Writers run inside SaveFiles, whose result decides whether a message or an editor
// follows. Loading terrain is the widest step: it reads into a copy of the map, asks about props
// that would be lost, and then rebuilds scene, cells and props from the new ground. Height edits
// go through the painter, then CheckPoint, then a redraw.
static CString ChooseFile(bool bOpen, const char* szExtension, const char* szName, const char* szFilter)
{
    const UINT nFlags = OFN_HIDEREADONLY | (bOpen ? OFN_FILEMUSTEXIST : OFN_OVERWRITEPROMPT);
    CFileDialog dialog(bOpen, szExtension, szName, nFlags, szFilter, AfxGetMainWnd());
    return dialog.DoModal() == IDOK ? FollowFileLink(dialog.GetPathName()) : "";   // the layers lie beside the terrain
}

// Terrain

constexpr const char* TERRAIN_FILTER = "terrain files (*.ter)|*.ter|All Files (*.*)|*.*||";

// Names the blend texture after the terrain file just for the write, then gives the map its own
// name back.
void CTWMapToolDoc::OnSaveTerrain()
{
    const CString strPath = ChooseFile(false, "ter", "", TERRAIN_FILTER);
    if (strPath.empty())
        return;
    // Has to be copied before SetBlendName replaces the name in the map.
    const CString strMapBlend = m_Map.m_szLayer[5];
    CString strBlend = WithoutExtension(strPath.c_str());
    // Picking hill.ter beside an existing hill.twmap gives hill_ter.dds; if hill_ter.twmap exists
    // as well, the loop goes on to hill_ter_ter.dds.
    while (_access((strBlend + ".twmap").c_str(), 0) == 0)   // that map keeps its layers there
        strBlend += "_ter";
    if (!SetBlendName((strBlend + ".dds").c_str()))
        return;
    // WriteTerrain works on m_Map alone, so the records must be gathered there first.
    CollectRecords();
    SaveFiles(
        strPath,
        [&] {
            return TwSaveStream(strPath.c_str(), [&](CTwDataStream& stream) { return m_Map.WriteTerrain(stream); }) &&
                   m_Blend.SaveToFile((CString(strPath.c_str(), TwGetFileName(strPath.c_str())) + m_Map.m_szLayer[5]).c_str());
        },
        "Error : Terrain file does not create.");
    SetBlendName(strMapBlend.c_str());   // the map's own texture stays beside the map
}

// Works in two halves. Up to the question every exit drops the copy and leaves the shown terrain
// and its props in place; after it the old state is torn down and there is no way back.
void CTWMapToolDoc::OnLoadTerrain()
{
    const CString strPath = ChooseFile(true, "ter", "*.ter", TERRAIN_FILTER);
    if (strPath.empty())
        return;
    CTwFileStream stream(strPath.c_str());
    if (!stream.IsValid()) {
        ReportFile(strPath, "The file cannot be opened.");
        return;
    }
    CollectRecords();   // areas, troops and paths stay
    // Starts as a copy, so that whatever ReadTerrain does not fill keeps its present value and a
    // damaged file costs nothing but the copy.
    TWFileManager map = m_Map;
    // A grid without at least one cell in both directions is refused like an unreadable one.
    if (!map.ReadTerrain(stream) || map.m_Height.nCellsX < 1 || map.m_Height.nCellsZ < 1) {
        AfxMessageBox((strPath + "\nThe terrain file is damaged.").c_str(), MB_ICONWARNING);
        return;
    }
    map.SetTroopAIScript(m_Map.GetTroopAIScript());   // which the troops and triggers know
    map.SetTextTableName(m_Map.GetTextTableName());
    // Collects the names that no prop of the new file carries. With "gate" and "well" on the map
    // and only "gate" in the file, "well" is lost. Unnamed props are skipped, as no name can refer
    // to them.
    std::vector<std::string> lost;   // with the props, whose place others take
    for (const auto& pProp : m_Props.GetProps()) {
        const auto isSame = [&](const TWMapProp& prop) { return strcmp(prop.szName, pProp->szName) == 0; };
        if (*pProp->szName && std::none_of(map.m_vecProp.begin(), map.m_vecProp.end(), isSame))
            lost.emplace_back(pProp->szName);
    }
    const size_t nProps = m_Props.GetProps().size() + m_Props.GetBillboards().size();
    const CString strQuestion = "The terrain file's props take the place of the " + std::to_string(nProps) +
                                " on the map.\nUndo does not bring them back. Load it?";
    const bool bNamed = !m_Triggers.FindUsers(REFERENCE_PROP, lost).empty();   // then those are asked about
    // At most one question appears: the one about names when triggers use a lost prop, otherwise
    // the general one. A map without props or billboards loads without asking.
    if (bNamed ? !ConfirmLostNames(lost) : nProps > 0 && AfxMessageBox(strQuestion.c_str(), MB_YESNO | MB_ICONQUESTION) != IDYES)
        return;
    // Undo steps and selection belong to the old ground, so they go before m_Map is replaced.
    m_History.Clear();
    m_SelectionBox.Clear();
    m_Props.Clear();
    m_Scene.Release();
    m_Cells.Free();
    // The local map is moved from here and must not be read below; use m_Map.
    m_Map = std::move(map);
    m_Map.CreateVertexMaps();
    // Hands over just the folder of the chosen file, cut off as in OnSaveTerrain.
    ShowMap(CString(strPath.c_str(), TwGetFileName(strPath.c_str())).c_str());
    MakeNavigation(m_Map, m_Cells);   // the old ones would lead over other ground, and off a smaller one
    MakeCollision(m_Map, m_Cells);
    ShowMeshes();
    m_Props.ReseatAll();
    OnResetIDs();
    CTWMapToolApp::Get().ShowErrorReport();
}

// Reads the settings into the map's environment, then brings the separate light copy, the scene
// and the property list into line with it.
void CTWMapToolDoc::OnImportSet()
{
    const CString strPath = ChooseFile(true, "set", "*.set", "set files (*.set)|*.set|All Files (*.*)|*.*||");
    if (strPath.empty())
        return;
    CTwFileStream stream(strPath.c_str());
    if (!stream.IsValid()) {
        ReportFile(strPath, "The file cannot be opened.");
        return;
    }
    // Starts empty, so a file that names no sky leaves the present one loaded.
    char szSky[260] = "";
    TWEnvironment& environment = m_Map.m_Env;
    if (!environment.ReadSet(stream, szSky)) {
        AfxMessageBox((strPath + "\nThe file holds no light settings.").c_str(), MB_ICONWARNING);
        return;
    }
    // The map holds the light a second time outside m_Env; without this line the two would differ
    // after an import.
    m_Map.m_Light = environment.Light;
    m_Scene.ApplyEnvironment();
    m_Scene.ApplyIntensities();
    if (*szSky) {
        m_Map.SetSkySkin(szSky);
        m_Scene.LoadSky();
    }
    SetModifiedFlag();
    // The property list would go on showing the values from before the import.
    CMainFrame::Get()->RefreshAllPropertyItems();
}

// For modelling programs

constexpr const char* EXPORTED = "지형 정보를 외부 파일로 생성하였습니다.";

void CTWMapToolDoc::OnExportProps()
{
    const CString strPath = ChooseFile(false, "txt", "NONAME.txt", "Text files (*.txt)|*.txt|All Files (*.*)|*.*||");
    if (strPath.empty())
        return;
    if (SaveFiles(strPath, [&] { return m_Props.WriteModelList(strPath.c_str()); }))
        AfxMessageBox(EXPORTED, MB_ICONINFORMATION);
}

void CTWMapToolDoc::OnExportTerrain()
{
    const CString strPath = ChooseFile(false, "twter", "NONAME.twter", "terrain text (*.twter)|*.twter|All Files (*.*)|*.*||");
    if (strPath.empty())
        return;
    HeightGridText text;
    // Set receives a bare pointer without a length, so the height vector must fit the two cell
    // counts passed with it.
    text.Set(m_Map.m_Height.nCellsX, m_Map.m_Height.nCellsZ, m_Map.m_Height.vecHeight.data());
    if (SaveFiles(strPath, [&] { return text.Write(strPath.c_str()); }))
        AfxMessageBox(EXPORTED, MB_ICONINFORMATION);
}

// Reports

/// Asks for a file, writes the text and opens it in the user's editor.
static void ShowReport(const CString& strText)
{
    const CString strPath = ChooseFile(false, "txt", "", "Text files (*.txt)|*.txt|All Files (*.*)|*.*||");
    if (strPath.empty())
        return;
    if (SaveFiles(strPath, [&] { return SaveTextReport(strPath.c_str(), strText); }))
        ShowTextReport(strPath.c_str());
}

constexpr const char* NO_PROPS = "오브젝트들이 존재하지 않습니다.";

// Writes one line for each prop kind in use, with its count. An empty count list ends in a message
// instead of an empty report.
void CTWMapToolDoc::OnUsedSkinList()
{
    CString strText = "** Used skin list **\n\n";
    const std::vector<std::pair<int, int>> uses = m_Props.CountSkinUse();
    if (uses.empty()) {
        AfxMessageBox(NO_PROPS);
        return;
    }
    for (const auto& [nType, nCount] : uses) {
        // Null when a prop's type has no skin entry; such types stay in the report under their
        // number so that they can be found.
        const CTwPropSkinEntry* pKind = m_Props.FindKind(nType);
        // Names are padded to 64 columns to line up the counts. A name of that length needs at
        // most 78 bytes with the space, an 11 character number, the newline and the terminator.
        char szLine[160];
        if (pKind)
            snprintf(szLine, sizeof szLine, "%-64s %d\n", pKind->Line.szName, nCount);
        else
            snprintf(szLine, sizeof szLine, "Invalid skin Index : %d Count : %d\n", nType, nCount);
        strText += szLine;
    }
    ShowReport(strText);
}

// Asks the kernel for the textures of each kind in use. Equal names are not merged, so a texture
// that two kinds share is listed for both.
void CTWMapToolDoc::OnTextureList()
{
    CString strText = "** Texture list **\n\n";
    const std::vector<std::pair<int, int>> uses = m_Props.CountSkinUse();
    if (uses.empty()) {
        AfxMessageBox(NO_PROPS);
        return;
    }
    for (const auto& [nType, nCount] : uses) {
        // Made anew for each kind, since the kernel gets its address as an integer and fills it
        // during the call. A type without an entry leaves it empty and adds no line.
        std::vector<std::string> names;
        if (m_Props.FindKind(nType))
            m_pKernel->SendObjectMessage(KERNEL_HANDLE, KERNEL_QUERY_SKIN_INFO, nType, reinterpret_cast<intptr_t>(&names));
        for (const std::string& name : names)
            strText += name + '\n';
    }
    ShowReport(strText);
}

// Heights and names

void CTWMapToolDoc::OnHeightRate()
{
    CTWHeightSetDlg dialog(AfxGetMainWnd());
    if (dialog.DoModal() != IDOK)
        return;
    m_Painter.ScaleHeights(dialog.m_fValue);
    // Comes after the change and names the heights as the only part that changed; OnHeightIncDec
    // does the same.
    CheckPoint(PART_HEIGHT);
    InvalidateEditView();
}

// Borrows the dialog of OnHeightRate under another title and label, and takes its value as an
// amount to add.
void CTWMapToolDoc::OnHeightIncDec()
{
    CTWHeightSetDlg dialog(AfxGetMainWnd());
    dialog.m_strTitle = "Edit Height";
    dialog.m_strLabel = "Height Inc/Dec";
    if (dialog.DoModal() != IDOK)
        return;
    // Clamped while still a float, because converting one beyond the range of int is undefined.
    // The fraction is cut toward zero: 12.9 adds 12, -12.9 takes away 12, and 100000 becomes
    // 65535.
    m_Painter.AddHeight(int(std::clamp(dialog.m_fValue, -65535.0f, 65535.0f)));
    CheckPoint(PART_HEIGHT);
    InvalidateEditView();
}

// Without billboards it returns true and shows nothing. Otherwise No is the default button, so a
// stray Enter keeps the name.
bool CTWMapToolDoc::ConfirmLostBillboards() const
{
    const size_t nCount = m_Props.GetBillboards().size();
    const CString strText = CountThings(nCount, "billboard") +
                            " will be gone when the map is opened again, since it keeps none without a texture for them.\nClear the name?";
    return nCount == 0 || AfxMessageBox(strText.c_str(), MB_YESNO | MB_DEFBUTTON2 | MB_ICONWARNING) == IDYES;
}

void CTWMapToolDoc::OnClearBillboardName()
{
    if (!ConfirmLostBillboards())
        return;
    m_Map.SetBillboardTexture(nullptr);
    // Follows the change of name, so that the scene drops the old texture at once.
    m_Scene.LoadBillboards();
    SetModifiedFlag();
    CMainFrame::Get()->RefreshPropertyItem(ITEM_BILLBOARD_TEXTURE);
}
