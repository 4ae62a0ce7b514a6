#pragma once
#include "EditHistory.h"
#include "MapContent.h"
#include "MapScene.h"
#include "TWTriggerComboData.h"
#include "TWTriggerManager.h"
#include "TerrainPainter.h"
#include "UnitTables.h"
#include "toolkit.h"
#include <optional>

/// Hints of UpdateAllViews.
enum MAP_HINT : LPARAM
{
    HINT_TRIGGERS = 1,   // other triggers, or another name of the map
    HINT_MAP_GOES = 2,   // let go of everything in it
};

/// The map that is edited: its data, the services that change them, and the commands on the whole map. Views, edit modes, panes
/// and dialogs reach everything through it.
class CTWMapToolDoc : public CDocument, public MapContent
{
public:
    MESSAGE_MAP;
    CTWMapToolDoc();
    ~CTWMapToolDoc() override;
    static CTWMapToolDoc* Get();   // null before the first

    bool OnNewDocument() override;
    bool OnOpenDocument(const char* szPath) override;   // a file that cannot be read leaves the map as it is
    bool OnSaveDocument(const char* szPath) override;
    void DeleteContents() override;
    bool IsModified() override { return CDocument::IsModified() && GetPrint() != m_nSavedPrint; }   // edits may leave all as it was
    void SetModifiedFlag(bool bModified = true) override;
    CString GetMapTitle() const;    // file name without folder and extension
    CString GetMapFolder() const;   // with its backslash; empty: the map has no file yet
    static CString WithoutExtension(const char* szPath);
    static CString GetUsualLayer(int nLayer);   // texture of a new map's layer, 0 to 4

    static void NoteReadFile(const CString& strPath, bool bRead);

    void InvalidateEditView();
    HWND GetEditWindow() const;
    /// For the map view: the engine draws there from now on, in this size. false: there is no graphics device.
    bool StartEngine(HWND hWnd, int nWidth, int nHeight);

    // Edit mode and undo
    /// true: something that is shown for the old mode alone disappears.
    bool SetEditMode(MAP_PART mode);
    MAP_PART GetEditMode() const { return m_nEditMode; }
    /// After an edit: the map has changed, and where the part has a history, the step that Undo takes back ends.
    void CheckPoint(MAP_PART part, bool bGoesOn = false);   // true: that step goes on
    void Undo();
    void Redo();
    CTwEditHistory m_History;

    // Areas, troops and paths. These keep the panes up to date.
    bool CreateArea(float x0, float z0, float x1, float z1);
    bool CreateTroop(float x0, float z0, float x1, float z1);   // as m_TroopDefaults says
    void DuplicateArea(const TWMapArea& source, float x, float z);
    void DuplicateTroop(const TWMapTroop& source, float x, float z);
    bool DeleteSelectedArea();   // these ask first; false: it stays
    bool DeleteSelectedTroop();
    bool DeleteSelectedPath();
    void SelectArea(CTwMapArea* pArea);   // null: none
    void SelectTroop(CTwMapTroop* pTroop);
    void SelectPath(int nLine);
    void SelectPathPoint(TwLinePoint point);
    void SetSelectedAreaRect(float x0, float z0, float x1, float z1);
    void SetSelectedTroopRect(float x0, float z0, float x1, float z1);
    /// Areas, troops or paths have changed: lists and properties show them again.
    void OnListsChanged();

    /// Gives an area, troop, path or prop a name that is free, or a prop none; the triggers follow. false: the old one stays.
    bool Rename(TRIGGER_REFERENCE kind, char (&szName)[32], const char* szNew, const std::vector<int>& others = {});

    // Props
    bool PlaceProps(const D3DXVECTOR3& point);
    bool PlaceBillboards(const D3DXVECTOR3& point);
    bool ConfirmLostBillboards() const;   // before the map loses the name of their texture
    /// Size and turn of the selected props and of the next new ones; without a value it stays.
    void SetPropForm(std::optional<int> nScale, std::optional<int> nYaw);
    bool DeleteSelectedProps();   // asks when triggers use them
    void EraseFootprints();       // of the selected props; the others keep theirs
    void RestoreFootprints();     // as before the edit that goes on
    void StampFootprints() { StampFootprints(m_Props.GetSelection()); }
    void StampFootprints(const std::vector<CTwMapProp*>& props);
    void RenewFootprints();   // of the selected props, whose kinds may have blocked other ground when they were placed
    void ReplaceSkin();       // two selected props by one of a kind that the user chooses
    void OnPropSelectionChanged();

    // Meshes
    void MakeNavigationMesh();
    void MakeCollisionMesh();

    /// What a troop, area or path begins with, and what the pane shows while none is selected.
    TWMapTroop m_TroopDefaults;
    TWMapArea m_AreaDefaults;
    TWMapPath m_PathDefaults;

    TWTriggerManager m_Triggers{true};
    TWTriggerComboData m_TriggerLists;
    CTwUnitTables m_Units;
    CTwTerrainPainter m_Painter{m_Map, m_Grid, m_Blend, m_Cells, m_Props, m_History};
    CTwMapScene m_Scene{*this};   // of the content alone
    bool m_bLockProp = false;     // props are picked by their picture, not by the ray

private:
    void CollectRecords();                // of what is edited, for a save
    size_t GetPrint();                    // tells what a save would write from other contents
    void ShowMap(const char* szFolder);   // after m_Map was filled anew; blend texture and light map lie in that folder
    void BuildScene();
    void ShowMeshes();
    bool SetBlendName(const char* szPath);
    template <class Rects>
    bool DeleteSelectedRect(Rects& rects, TRIGGER_REFERENCE kind, MAP_PART part);
    const char* FindNamed(TRIGGER_REFERENCE kind, const char* szName);
    bool ConfirmDeletionOf(TRIGGER_REFERENCE kind, const char* szName) const;
    bool ConfirmLostNames(const std::vector<std::string>& names) const;   // of props; asks only when triggers use them
    void FollowPropNames(const std::vector<CTwMapProp>& props, const std::vector<int>& others);
    bool ConfirmProps(const std::vector<CTwMapProp>& props) const;   // in place of the present ones
    void FollowTerrain();                                            // areas, troops and paths lie on it
    void Exchange(UNDO_PART part, MapStep& step);
    using TakeStep = MapStep* (CTwEditHistory::*)(UNDO_PART);
    void Take(TakeStep pfnTake, TakeStep pfnPutBack);

    void OnImportSet();
    void OnSaveTerrain();
    void OnLoadTerrain();
    void OnExportProps();
    void OnExportTerrain();
    void OnHeightRate();
    void OnHeightIncDec();
    void OnResetIDs();
    void OnClearBillboardName();
    void OnTextureList();
    void OnUsedSkinList();

    MAP_PART m_nEditMode = PART_NONE;
    std::vector<CTwMapProp> m_LastProps;   // before the edit that goes on
    CString m_strFolder;
    size_t m_nSavedPrint = 0;
};
