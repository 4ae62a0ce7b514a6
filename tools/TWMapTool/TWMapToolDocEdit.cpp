// What changes areas, troops, paths, props and meshes.
#include "MainFrm.h"
#include "MapDialogs.h"
#include "NavMeshBuilder.h"
#include "TWMapTool.h"
#include "TWMapToolDoc.h"
#include "propertyids.h"
#include "wintext.h"
#include <cstring>
#include <deque>
#include <set>

constexpr const char* AREA_NAME = "NewArea%04d";
constexpr const char* TROOP_NAME = "Troop%d";
constexpr const char* TROOP_COPY_NAME = "NewTroop%04d";

// Areas, troops and paths

void CTWMapToolDoc::OnListsChanged()
{
    CMainFrame::Get()->RefreshLists();
    CMainFrame::Get()->RefreshExtendedProperties();
    InvalidateEditView();
}

template <class Record>
static void SetRecordRect(Record& record, float x0, float z0, float x1, float z1)
{
    record.x0 = x0, record.z0 = z0, record.x1 = x1, record.z1 = z1;
}

bool CTWMapToolDoc::CreateArea(float x0, float z0, float x1, float z1)
{
    TWMapArea area = m_AreaDefaults;
    SetRecordRect(area, x0, z0, x1, z1);
    CTwMapArea* pNew = m_Areas.Add(area, AREA_NAME, m_Map.m_Height);
    if (!pNew)
        return false;
    CheckPoint(PART_AREA);
    SelectArea(pNew);
    return true;
}

bool CTWMapToolDoc::CreateTroop(float x0, float z0, float x1, float z1)
{
    TWMapTroop troop = m_TroopDefaults;
    SetRecordRect(troop, x0, z0, x1, z1);
    CTwMapTroop* pNew = m_Troops.Add(troop, TROOP_NAME, m_Map.m_Height);
    if (!pNew)
        return false;
    CheckPoint(PART_TROOP);
    SelectTroop(pNew);
    return true;
}

/// At the point, or beside the source when that is negative.
template <class Record>
static Record MoveCopy(Record record, float x, float z)
{
    constexpr float fBeside = 400;
    if (x < 0 && z < 0) {
        x = record.x0 + fBeside;
        z = record.z0 + fBeside;
    }
    SetRecordRect(record, x, z, x + record.x1 - record.x0, z + record.z1 - record.z0);
    return record;
}

/// The name of a record that was cut is free; triggers still know it by that.
template <class Rects, class Record>
static bool AddCopy(Rects& rects, const Record& source, float x, float z, const char* szNameFormat, const TWHeightMap& map)
{
    const bool bNameFree = *source.szName && !rects.FindByName(source.szName);
    auto* pNew = rects.Add(MoveCopy(source, x, z), szNameFormat, map);
    if (pNew && bNameFree)
        strcpy(pNew->szName, source.szName);
    return pNew;
}

void CTWMapToolDoc::DuplicateArea(const TWMapArea& source, float x, float z)
{
    if (AddCopy(m_Areas, source, x, z, AREA_NAME, m_Map.m_Height))
        CheckPoint(PART_AREA);
    OnListsChanged();
}

void CTWMapToolDoc::DuplicateTroop(const TWMapTroop& source, float x, float z)
{
    if (AddCopy(m_Troops, source, x, z, TROOP_COPY_NAME, m_Map.m_Height))
        CheckPoint(PART_TROOP);
    OnListsChanged();
}

template <class Rects>
bool CTWMapToolDoc::DeleteSelectedRect(Rects& rects, TRIGGER_REFERENCE kind, MAP_PART part)
{
    if (!rects.GetSelected() || !ConfirmDeletionOf(kind, rects.GetSelected()->szName))
        return false;
    rects.RemoveSelected();
    m_SelectionBox.Clear();
    CheckPoint(part);
    OnListsChanged();
    return true;
}

bool CTWMapToolDoc::DeleteSelectedArea() { return DeleteSelectedRect(m_Areas, REFERENCE_AREA, PART_AREA); }
bool CTWMapToolDoc::DeleteSelectedTroop() { return DeleteSelectedRect(m_Troops, REFERENCE_TROOP, PART_TROOP); }

bool CTWMapToolDoc::DeleteSelectedPath()
{
    if (!m_Paths.GetSelected() || !ConfirmDeletionOf(REFERENCE_PATH, m_Paths.GetSelectedLine()->szName))
        return false;
    m_Paths.RemoveLine(m_Paths.GetSelected().nLine);
    CheckPoint(PART_PATH);
    OnListsChanged();
    return true;
}

/// Outlines what is selected.
template <class T>
static void ShowSelected(CTwTerrainRectOutline& box, const T* pSelected, const TWHeightMap& map)
{
    if (pSelected)
        box.SetWorld(pSelected->x0, pSelected->z0, pSelected->x1, pSelected->z1, map);
    else
        box.Clear();
}

void CTWMapToolDoc::SelectArea(CTwMapArea* pArea)
{
    m_Areas.Select(pArea);
    ShowSelected(m_SelectionBox, m_Areas.GetSelected(), m_Map.m_Height);
    OnListsChanged();
}

void CTWMapToolDoc::SelectTroop(CTwMapTroop* pTroop)
{
    m_Troops.Select(pTroop);
    ShowSelected(m_SelectionBox, m_Troops.GetSelected(), m_Map.m_Height);
    OnListsChanged();
}

void CTWMapToolDoc::SetSelectedAreaRect(float x0, float z0, float x1, float z1)
{
    CTwMapArea* pArea = m_Areas.GetSelected();
    if (pArea && pArea->SetRect(x0, z0, x1, z1, m_Map.m_Height))
        CheckPoint(PART_AREA);
    ShowSelected(m_SelectionBox, pArea, m_Map.m_Height);
    OnListsChanged();
}

void CTWMapToolDoc::SetSelectedTroopRect(float x0, float z0, float x1, float z1)
{
    CTwMapTroop* pTroop = m_Troops.GetSelected();
    if (pTroop && pTroop->SetRect(x0, z0, x1, z1, m_Map.m_Height))
        CheckPoint(PART_TROOP);
    ShowSelected(m_SelectionBox, pTroop, m_Map.m_Height);
    OnListsChanged();
}

void CTWMapToolDoc::SelectPath(int nLine)
{
    m_Paths.SelectLine(nLine);
    OnListsChanged();
}

void CTWMapToolDoc::SelectPathPoint(TwLinePoint point)
{
    m_Paths.Select(point);
    OnListsChanged();
}

void CTWMapToolDoc::OnResetIDs()
{
    m_Troops.ResetIDs();
    m_Areas.ResetIDs();
    m_Paths.ResetIDs();
    SetModifiedFlag();
    OnListsChanged();
}

// Names that triggers know

/// The name of the first record that is called so: battles take that one, and in older maps others may have the same name.
const char* CTWMapToolDoc::FindNamed(TRIGGER_REFERENCE kind, const char* szName)
{
    const auto getName = [](const auto* pRecord) -> const char* { return pRecord ? pRecord->szName : nullptr; };
    if (kind == REFERENCE_AREA)
        return getName(m_Areas.FindByName(szName));
    if (kind == REFERENCE_TROOP)
        return getName(m_Troops.FindByName(szName));
    if (kind == REFERENCE_PATH)
        return getName(m_Paths.FindByName(szName));
    return getName(m_Props.FindByName(szName));
}

bool CTWMapToolDoc::Rename(TRIGGER_REFERENCE kind, char (&szName)[32], const char* szNew, const std::vector<int>& others)
{
    if (!*szNew && !ConfirmLostNames({szName}))
        return false;
    if (*szNew && FindNamed(kind, szName) == szName && m_Triggers.RenameReferences(kind, szName, szNew, others) == 0) {
        AfxMessageBox("Trigger Error : Recover to the last saved setting.", MB_ICONERROR);
        return false;
    }
    CopyText(szName, sizeof szName, szNew);
    SetModifiedFlag();
    UpdateAllViews(nullptr, HINT_TRIGGERS);
    return true;
}

bool CTWMapToolDoc::ConfirmDeletionOf(TRIGGER_REFERENCE kind, const char* szName) const
{
    return ConfirmDeletion(szName, m_Triggers.FindUsers(kind, std::vector<std::string>{szName}));
}

bool CTWMapToolDoc::ConfirmLostNames(const std::vector<std::string>& names) const
{
    CString strNames;
    for (const std::string& name : names)
        strNames += (strNames.empty() ? "" : ", ") + name;
    return ConfirmLoss(strNames, m_Triggers.FindUsers(REFERENCE_PROP, names));
}

// Props

bool CTWMapToolDoc::PlaceProps(const D3DXVECTOR3& point)
{
    const std::vector<CTwMapProp*> placed = m_Props.Place(point);
    if (m_Props.m_Placement.nCount > 0)   // scattered ones leave the ground as it is
        StampFootprints(placed);
    return !placed.empty();
}

/// A map without a page of billboards gets that of the first one, which could not be seen otherwise.
bool CTWMapToolDoc::PlaceBillboards(const D3DXVECTOR3& point)
{
    const char* szPage = m_Map.GetBillboardTexture();
    if (!TWFileManager::GetBillboardBase(szPage ? szPage : m_Props.GetPageOfCurrentKind())) {
        AfxMessageBox("Maps keep no billboards of this texture.", MB_ICONWARNING);
        return false;
    }
    if (m_Props.PlaceBillboards(point) == 0)
        return false;
    if (!m_Map.GetBillboardTexture()) {
        m_Map.SetBillboardTexture(m_Props.GetPageOfCurrentKind());
        m_Scene.LoadBillboards();
        CMainFrame::Get()->RefreshPropertyItem(ITEM_BILLBOARD_TEXTURE);
    }
    return true;
}

void CTWMapToolDoc::SetPropForm(std::optional<int> nScale, std::optional<int> nYaw)
{
    m_Props.m_Placement.nScale = nScale.value_or(m_Props.m_Placement.nScale);
    m_Props.m_Placement.nYaw = nYaw.value_or(m_Props.m_Placement.nYaw);
    m_Props.ApplyPreviewSettings();
    const std::vector<CTwMapProp*>& selection = m_Props.GetSelection();
    if ((nScale || nYaw) && !m_Props.HasPreview() && !selection.empty() && !selection[0]->IsBillboard()) {
        EraseFootprints();
        for (CTwMapProp* pProp : selection) {
            pProp->SetScale(nScale.value_or(pProp->GetScale()));
            pProp->SetYaw(nYaw.value_or(pProp->GetYaw()));
        }
        StampFootprints();
        CheckPoint(PART_PROP);
    }
    InvalidateEditView();
}

bool CTWMapToolDoc::DeleteSelectedProps()
{
    if (!ConfirmLostNames(m_Props.GetSelectedNames()))
        return false;
    EraseFootprints();
    m_Props.DeleteSelection();
    CheckPoint(PART_PROP);
    OnPropSelectionChanged();
    return true;
}

void CTWMapToolDoc::EraseFootprints()
{
    std::vector<CTwAttributeGrid::Footprint> selected, others;
    for (const auto& pProp : m_Props.GetProps())
        if (const CTwPropSkinEntry* pKind = pProp->nObject == -1 ? nullptr : m_Props.FindKind(pProp->nTypeID))
            (m_Props.IsSelected(pProp.get()) ? selected : others).push_back({&pKind->Footprint, pProp.get()});
    m_Cells.EraseFootprints(selected, others, m_History.GetOpen(UNDO_PROP).Cells);
    m_Cells.Upload();
}

void CTWMapToolDoc::RenewFootprints()
{
    EraseFootprints();
    std::deque<TWPropAttrRecord> reaches;
    std::vector<CTwAttributeGrid::Footprint> selected, others;
    for (const auto& pProp : m_Props.GetProps()) {
        const CTwPropSkinEntry* pKind = pProp->nObject == -1 ? nullptr : m_Props.FindKind(pProp->nTypeID);
        if (pKind && m_Props.IsSelected(pProp.get()))
            selected.push_back({&reaches.emplace_back(m_Props.GetReach(*pKind)), pProp.get()});
        else if (pKind)
            others.push_back({&pKind->Footprint, pProp.get()});
    }
    const std::set<size_t> left = m_Cells.FindUncovered(selected, others);
    const CString strQuestion = std::to_string(left.size()) + " cells under these props are painted, but no prop covers them any more.\n"
                                                              "Open them? Answer No if you painted them yourself.";
    if (!left.empty() && AfxMessageBox(strQuestion.c_str(), MB_YESNO | MB_ICONQUESTION) == IDYES)
        m_Cells.Open(left, m_History.GetOpen(UNDO_PROP).Cells);
    StampFootprints();
}

void CTWMapToolDoc::RestoreFootprints()
{
    m_History.GetOpen(UNDO_PROP).Cells.TakeBack(m_Cells.m_Cells);
    m_Cells.Upload();
}

void CTWMapToolDoc::StampFootprints(const std::vector<CTwMapProp*>& props)
{
    for (const CTwMapProp* pProp : props)
        if (const CTwPropSkinEntry* pKind = m_Props.FindKind(pProp->nTypeID))
            m_Cells.StampFootprint({&pKind->Footprint, pProp}, m_History.GetOpen(UNDO_PROP).Cells);
    m_Cells.Upload();
}

void CTWMapToolDoc::ReplaceSkin()
{
    const std::vector<CTwMapProp*>& selection = m_Props.GetSelection();
    if (selection.size() != 2 || selection[0]->IsBillboard()) {
        AfxMessageBox("Select two props. One of the kind that you choose then takes their place.", MB_ICONINFORMATION);
        return;
    }
    const std::map<CString, int>& kinds = CTWMapToolApp::Get().m_SkinReplacements;
    CSkinListDlg dialog(kinds, AfxGetMainWnd());
    if (dialog.DoModal() != IDOK || !kinds.contains(dialog.m_strKind))
        return;
    if (!ConfirmLostNames(m_Props.GetSelectedNames()))
        return;
    EraseFootprints();
    m_Props.ReplacePair(kinds.at(dialog.m_strKind));
    StampFootprints();
    CheckPoint(PART_PROP);
    OnPropSelectionChanged();
}

void CTWMapToolDoc::OnPropSelectionChanged()
{
    CMainFrame::Get()->RefreshSelectionProperties();
    InvalidateEditView();
}

// Meshes

void CTWMapToolDoc::ShowMeshes()
{
    std::vector<int> none;
    m_NavMesh.SetMesh(m_Map.m_vecNavVertex, m_Map.m_vecNavIndex, m_Map.m_vecAreaList);
    m_ColMesh.SetMesh(m_Map.m_vecColVertex, none, m_Map.m_vecCollisionList);
}

/// Shows the wait cursor while it lives.
class WaitCursor
{
public:
    WaitCursor() { ::SetCursor(IDC_WAIT); }
    ~WaitCursor() { ::SetCursor(IDC_ARROW); }
};

/// false: the user has pressed Escape. His other keys do nothing meanwhile.
static bool ShowNavigationProgress(int nPercent)
{
    const std::string text = "Making the path-finding mesh: " + std::to_string(nPercent) + " %. Escape stops.";
    CMainFrame::Get()->ShowProgress(text.c_str());
    bool bGoOn = true;
    for (MSG msg; PeekMessage(&msg, nullptr, WM_KEYDOWN, WM_KEYDOWN, PM_REMOVE);)
        bGoOn &= msg.wParam != VK_ESCAPE;
    return bGoOn;
}

void CTWMapToolDoc::MakeNavigationMesh()
{
    NAVIGATION_RESULT result;
    {
        const WaitCursor wait;
        result = MakeNavigation(m_Map, m_Cells, ShowNavigationProgress);
        CMainFrame::Get()->ShowProgress("");
    }
    if (result == NAVIGATION_STOPPED)
        return;
    ShowMeshes();
    SetModifiedFlag();
    InvalidateEditView();
    if (result == NAVIGATION_NO_GROUND) {
        AfxMessageBox("There is no open ground for a path-finding mesh.", MB_ICONWARNING);
        return;
    }
    char szText[128];
    snprintf(szText, sizeof szText, "NavVertex Count [%d] , Face Count [%d] - Created a path-finding mesh.",
             int(m_Map.m_vecNavVertex.size() / 3), int(m_Map.m_vecNavIndex.size() / 3));
    AfxMessageBox(szText, MB_ICONINFORMATION);
}

void CTWMapToolDoc::MakeCollisionMesh()
{
    {
        const WaitCursor wait;
        MakeCollision(m_Map, m_Cells);
    }
    ShowMeshes();
    SetModifiedFlag();
    InvalidateEditView();
    char szText[128];
    snprintf(szText, sizeof szText, "ColVertex Count [%d] , Block Count [%d] - Created a Collision mesh.",
             int(m_Map.m_vecColVertex.size() / 3), int(m_Map.m_vecCollisionList.size()));
    AfxMessageBox(szText, MB_ICONINFORMATION);
}
