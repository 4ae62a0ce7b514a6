/*
 * Shows the selected troop, path and area in a property grid and writes the user's edits back.
 * Where nothing is selected, the document's defaults stand in, for showing and for editing.
 * UpdateItems carries records to the grid, while Apply takes one edited item to the record it
 * belongs to. For troops, both directions share the FIELDS table. StoreDefaults copies the grid
 * into the defaults and needs the choices of the lists to be there already.
 */
#include "TWTroopProperty.h"
#include "TWMapToolDoc.h"
#include "wintext.h"
#include <algorithm>
#include <climits>
#include <cstring>

namespace {

// 1001 to 1006 are five units and the leader, and 1011 to 1016 are their AI files in the same
// order, so a unit's id plus 10 is the id of its AI file. Both runs must stay unbroken, as loops
// and subtractions rely on them.
enum : UINT
{
    ITEM_TROOP_NUMBER = 2,
    ITEM_TROOP_NAME = 3,
    ITEM_FIRST_UNIT = 1001,
    ITEM_LEADER = 1006,
    ITEM_FIRST_AI = 1011,
    ITEM_LEADER_AI = 1016,
    ITEM_COLUMNS = 2001,
    ITEM_ROWS = 2002,
    ITEM_SPACING = 2003,
    ITEM_FACING = 3007,
    ITEM_PATH_ID = 10001,
    ITEM_PATH_NAME = 10002,
    ITEM_PATH_NUMBER = 10003,
    ITEM_AREA_ID = 20001,
    ITEM_AREA_NAME = 20002,
    ITEM_AREA_NUMBER = 20003,
};

// UpdateTroopItems turns the number into what is shown by this kind, and StoreTroopItem turns it
// back; a new kind needs a branch in both.
enum FieldKind
{
    NUMBER,
    SWITCH,
    CHOICE,   // position in the item's choices
    UNIT,     // row of the unit table
    HORSE
};

/// A number of the troop's record and the item that shows it.
struct TroopField
{
    UINT nID;
    FieldKind nKind;
    // Gives a reference into the troop passed in, so the same entry serves for reading and for
    // writing.
    int& (*field)(TWMapTroop&);
    int nLeast = INT_MIN, nMost = INT_MAX;
};

constexpr TroopField FIELDS[] = {
    {1, CHOICE, [](TWMapTroop& troop) -> int& { return troop.nType; }},
    {ITEM_TROOP_NUMBER, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nSpare10; }},
    {ITEM_FIRST_UNIT, UNIT, [](TWMapTroop& troop) -> int& { return troop.nUnit[0]; }},
    {1002, UNIT, [](TWMapTroop& troop) -> int& { return troop.nUnit[1]; }},
    {1003, UNIT, [](TWMapTroop& troop) -> int& { return troop.nUnit[2]; }},
    {1004, UNIT, [](TWMapTroop& troop) -> int& { return troop.nUnit[3]; }},
    {1005, UNIT, [](TWMapTroop& troop) -> int& { return troop.nUnit[4]; }},
    {ITEM_LEADER, UNIT, [](TWMapTroop& troop) -> int& { return troop.nLeader; }},
    {1007, HORSE, [](TWMapTroop& troop) -> int& { return troop.nLeaderHorse; }},
    {1008, HORSE, [](TWMapTroop& troop) -> int& { return troop.nHorse[0]; }},
    {1009, HORSE, [](TWMapTroop& troop) -> int& { return troop.nHorse[1]; }},
    {1010, HORSE, [](TWMapTroop& troop) -> int& { return troop.nHorse[2]; }},
    {ITEM_COLUMNS, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nColumns; }, 0, TWMapTroop::MOST_IN_LINE},
    {ITEM_ROWS, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nRows; }, 0, TWMapTroop::MOST_IN_LINE},
    {ITEM_SPACING, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nSpacing; }, -1, TWMapTroop::WIDEST_SPACING},
    {2004, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nSpare23; }},
    {2005, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nSpare24; }},
    {3001, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nTeam; }},
    {3002, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nSide; }},
    {3003, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nTotalHP; }},
    {3004, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nSpeed; }, INT_MIN, TWMapTroop::FASTEST},
    {3005, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nTroopAI; }},
    {3006, SWITCH, [](TWMapTroop& troop) -> int& { return troop.bEnable; }},
    {ITEM_FACING, CHOICE, [](TWMapTroop& troop) -> int& { return troop.nDirection; }},
    {3008, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nLeaderPlace; }},
    {3009, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nFormation; }},
    {3010, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nSpare26; }},
    {3011, NUMBER, [](TWMapTroop& troop) -> int& { return troop.nSpare27; }},
    {3012, SWITCH, [](TWMapTroop& troop) -> int& { return troop.bSpare28; }},
};

/// The AI file of a unit or, last, of the leader.
char (&GetAIFile(TWMapTroop& troop, UINT nID))[32]
{
    // Needs an id from 1011 to 1016: 1013 gives szUnitAI[2], 1016 the leader's. Another id would
    // index outside the array. The result refers to the record itself, so writing to it changes
    // the troop.
    return nID == ITEM_LEADER_AI ? troop.szLeaderAI : troop.szUnitAI[nID - ITEM_FIRST_AI];
}

/// The AI files that the unit in this place can have.
std::vector<std::string> GetAIFiles(const CTwUnitTables& units, const TWMapTroop& troop, UINT nID)
{
    return units.GetAIFiles(nID == ITEM_LEADER_AI ? troop.nLeader : troop.nUnit[nID - ITEM_FIRST_AI]);
}

// Tells whether the AI file now set is among those offered for the unit now in this place. The
// answer can change as soon as the unit's row does, so ApplyTroopItem asks before and after
// storing.
bool HasOwnAI(const CTwUnitTables& units, TWMapTroop& troop, UINT nID)
{
    const std::vector<std::string> files = GetAIFiles(units, troop, nID);
    return std::find(files.begin(), files.end(), GetAIFile(troop, nID)) != files.end();
}

CString FindName(const std::map<int, std::string>& table, int nRow)
{
    const auto found = table.find(nRow);
    return found == table.end() ? CString() : found->second;
}

/// A record takes another name. The user is told why it must not.
template <class Records>
void Rename(CTWMapToolDoc& doc, TRIGGER_REFERENCE kind, char (&szName)[32], const CString& strNew, Records& records, const char* szUsed)
{
    char szNew[sizeof szName];
    // The new name is brought to the record's size first, so the search compares the name as it
    // would be stored. szName isn't written here: the document gets the old and the new name.
    CopyText(szNew, sizeof szNew, strNew.c_str());
    if (records.FindByName(szNew))
        AfxMessageBox(szUsed, MB_ICONERROR);
    else if (!*szNew)
        AfxMessageBox("It needs a name.\r\nRecover to the last saved setting.", MB_ICONERROR);
    else
        doc.Rename(kind, szName, szNew);
}

/// The lists and the game tell records by their numbers.
void Renumber(int& nID, int nNew, bool bUsed, const char* szUsed)
{
    if (bUsed)
        AfxMessageBox(szUsed, MB_ICONERROR);
    else
        nID = nNew;
}

}

CXTPPropertyGridItem* CTWTroopProperty::AddItem(const CString& strType, const char* szCaption, UINT nID, const char* szValue)
{
    const bool bList = _stricmp(strType.c_str(), "list") == 0;
    CXTPPropertyGridItem* pItem = CTWPropertyPane::AddItem(bList ? "string" : strType, szCaption, nID, szValue);
    if (bList && pItem)
        pItem->SetFlags(ITEM_HAS_COMBO_BUTTON);
    // 31 characters, as the names are arrays of 32 with a closing zero. The area's array can stand
    // for all three because Rename takes only arrays of exactly 32.
    if (pItem && (nID == ITEM_TROOP_NAME || nID == ITEM_PATH_NAME || nID == ITEM_AREA_NAME))
        pItem->LimitText(int(sizeof TWMapArea::szName) - 1);
    return pItem;
}

// Showing

void CTWTroopProperty::UpdateItems()
{
    CTWMapToolDoc& doc = Doc();
    TWMapTroop* pTroop = doc.m_Troops.GetSelected();
    UpdateTroopItems(pTroop ? *pTroop : doc.m_TroopDefaults);
    const TWMapArea* pSelectedArea = doc.m_Areas.GetSelected();
    const TWMapArea& area = pSelectedArea ? *pSelectedArea : doc.m_AreaDefaults;
    SetGridItemNumber(m_Grid, ITEM_AREA_ID, area.nID);
    SetGridItemText(m_Grid, ITEM_AREA_NAME, area.szName);
    SetGridItemNumber(m_Grid, ITEM_AREA_NUMBER, area.nKind);
    const TWMapPath* pSelectedPath = doc.m_Paths.GetSelectedLine();
    const TWMapPath& path = pSelectedPath ? *pSelectedPath : doc.m_PathDefaults;
    SetGridItemNumber(m_Grid, ITEM_PATH_ID, path.nID);
    SetGridItemText(m_Grid, ITEM_PATH_NAME, path.szName);
    SetGridItemNumber(m_Grid, ITEM_PATH_NUMBER, path.nValue[0]);
    // These items can be edited only while a record is selected. The troop's fields and the area's
    // number are left out, since editing them with nothing selected sets the defaults.
    const std::pair<UINT, bool> own[] = {{ITEM_TROOP_NAME, pTroop != nullptr},       {ITEM_AREA_ID, pSelectedArea != nullptr},
                                         {ITEM_AREA_NAME, pSelectedArea != nullptr}, {ITEM_PATH_ID, pSelectedPath != nullptr},
                                         {ITEM_PATH_NAME, pSelectedPath != nullptr}, {ITEM_PATH_NUMBER, pSelectedPath != nullptr}};
    for (const auto& [nID, bSelected] : own)   // new ones get it by themselves
        if (CXTPPropertyGridItem* pItem = FindItem(nID))
            pItem->SetReadOnly(!bSelected);
}

void CTWTroopProperty::UpdateTroopItems(TWMapTroop& troop)
{
    const CTwUnitTables& units = Doc().m_Units;
    for (const TroopField& field : FIELDS) {
        CXTPPropertyGridItem* pItem = FindItem(field.nID);
        const int nValue = field.field(troop);
        if (!pItem)
            continue;
        // For CHOICE, an index outside the item's choices, such as the -1 that StoreTroopItem
        // keeps for an unknown text, shows as empty instead of reading outside the vector.
        if (field.nKind == NUMBER)
            SetGridItemNumber(m_Grid, field.nID, nValue);
        else if (field.nKind == SWITCH)
            SetGridItemBool(m_Grid, field.nID, nValue != 0);
        else if (field.nKind == CHOICE)
            pItem->SetValue(nValue >= 0 && nValue < int(pItem->Constraints().size()) ? pItem->Constraints()[size_t(nValue)].c_str() : "");
        else
            pItem->SetValue(FindName(field.nKind == UNIT ? units.GetUnits() : units.GetHorses(), nValue).c_str());
    }
    // The choices depend on the unit in each place, so they are filled anew whenever a troop is
    // shown.
    for (UINT nID = ITEM_FIRST_AI; nID <= ITEM_LEADER_AI; ++nID) {
        FillAIChoices(troop, nID);
        SetGridItemText(m_Grid, nID, GetAIFile(troop, nID));
    }
    SetGridItemText(m_Grid, ITEM_TROOP_NAME, troop.szName);
}

void CTWTroopProperty::FillAIChoices(const TWMapTroop& troop, UINT nID)
{
    if (CXTPPropertyGridItem* pItem = FindItem(nID))
        pItem->Constraints() = GetAIFiles(Doc().m_Units, troop, nID);
}

// Changing

void CTWTroopProperty::StoreTroopItem(TWMapTroop& troop, UINT nID, const GRID_ITEM_VALUE& value)
{
    // AI files are text and have no entry in FIELDS, so they must be dealt with before the search.
    if (nID >= ITEM_FIRST_AI && nID <= ITEM_LEADER_AI)
        return CopyText(GetAIFile(troop, nID), sizeof troop.szLeaderAI, value.strText.c_str());
    const auto* pField = std::find_if(std::begin(FIELDS), std::end(FIELDS), [=](const TroopField& field) { return field.nID == nID; });
    if (pField == std::end(FIELDS))
        return;
    const CTwUnitTables& units = Doc().m_Units;
    int& nValue = pField->field(troop);
    if (pField->nKind == NUMBER) {
        // A spacing of -5 is stored as -1, and columns or rows of -5 as 0. Fields without limits
        // in the table take the whole int range.
        nValue = std::clamp(value.nValue, pField->nLeast, pField->nMost);
    } else if (pField->nKind == SWITCH) {
        nValue = value.bValue;
    } else if (pField->nKind == CHOICE) {
        // The number stored is the position in the list: the first choice gives 0, a text that
        // isn't among them gives -1. Reordering the choices therefore changes what stored numbers
        // mean.
        const std::vector<CString>& choices = FindItem(nID)->Constraints();
        const auto found = std::find(choices.begin(), choices.end(), value.strText);
        nValue = found == choices.end() ? -1 : int(found - choices.begin());
    } else {
        nValue = CTwUnitTables::FindRow(pField->nKind == UNIT ? units.GetUnits() : units.GetHorses(), value.strText);
    }
}

void CTWTroopProperty::StoreDefaults()
{
    // Reads the grid, not the selected records, so it must run once the items hold the file's
    // values. An item that yields no value leaves its default as it is. Ids and names aren't
    // taken.
    GRID_ITEM_VALUE value;
    TWMapTroop& troop = Doc().m_TroopDefaults;
    for (const TroopField& field : FIELDS)
        if (GetGridItemValue(m_Grid, field.nID, value))
            StoreTroopItem(troop, field.nID, value);
    for (UINT nID = ITEM_FIRST_AI; nID <= ITEM_LEADER_AI; ++nID)
        if (GetGridItemValue(m_Grid, nID, value))
            StoreTroopItem(troop, nID, value);
    if (GetGridItemValue(m_Grid, ITEM_AREA_NUMBER, value))
        Doc().m_AreaDefaults.nKind = value.nValue;
}

void CTWTroopProperty::ApplyTroopItem(UINT nID, const GRID_ITEM_VALUE& value)
{
    CTWMapToolDoc& doc = Doc();
    CTwMapTroop* pSelected = doc.m_Troops.GetSelected();
    TWMapTroop& troop = pSelected ? static_cast<TWMapTroop&>(*pSelected) : doc.m_TroopDefaults;
    if (nID == ITEM_TROOP_NAME)
        return Rename(doc, REFERENCE_TROOP, troop.szName, value.strText, doc.m_Troops,
                      "There is a Troop using same name.\r\n Recover to the last saved setting.");
    // A text of 31 characters still fits with its closing zero; 32 or more are refused before
    // anything is stored.
    if (nID >= ITEM_FIRST_AI && nID <= ITEM_LEADER_AI && value.strText.size() >= sizeof troop.szLeaderAI) {
        AfxMessageBox((value.strText +
                       "\nThe name is too long for maps: without it these units would stand still. Rename the script in the AI "
                       "tool.")
                          .c_str(),
                      MB_ICONWARNING);
        return;
    }
    // Id 1003 becomes 1013, the AI file of the same unit. For ids outside the units the result
    // means nothing, and it is used only when bUnit holds.
    const UINT nAI = nID - ITEM_FIRST_UNIT + ITEM_FIRST_AI;
    // Must be asked before StoreTroopItem puts in the new unit, while the old unit's files can
    // still be looked up.
    const bool bUnit = nID >= ITEM_FIRST_UNIT && nID <= ITEM_LEADER, bHadOwnAI = bUnit && HasOwnAI(doc.m_Units, troop, nAI);
    StoreTroopItem(troop, nID, value);
    // Resets the AI file only if it belonged to the old unit and doesn't belong to the new one. A
    // file that wasn't among the old unit's stays, whatever unit comes in.
    if (bHadOwnAI && !HasOwnAI(doc.m_Units, troop, nAI))   // archers would not shoot with the script of spearmen
        strcpy(GetAIFile(troop, nAI), "-1");
    if (!pSelected || (nID != ITEM_COLUMNS && nID != ITEM_ROWS && nID != ITEM_SPACING && nID != ITEM_FACING))
        return;
    // After a change of rows the columns go in as -1, and the other way round; a new spacing or
    // facing passes both counts. They come from the troop, so they are already clamped.
    pSelected->ResizeFormation(nID == ITEM_ROWS ? -1 : troop.nColumns, nID == ITEM_COLUMNS ? -1 : troop.nRows, doc.m_Map.m_Height);
    doc.SelectTroop(pSelected);   // outlines its new place
}

void CTWTroopProperty::Apply(UINT nID, const GRID_ITEM_VALUE& value)
{
    CTWMapToolDoc& doc = Doc();
    TWMapArea* pArea = doc.m_Areas.GetSelected();
    TWMapPath* pPath = doc.m_Paths.GetSelectedLine();
    TWMapArea& area = pArea ? *pArea : doc.m_AreaDefaults;
    TWMapPath& path = pPath ? *pPath : doc.m_PathDefaults;
    // The two searches answer differently: for paths -1 means that the number is free, while for
    // areas the result itself counts as true when it is taken.
    if (nID == ITEM_PATH_ID)
        Renumber(path.nID, value.nValue, doc.m_Paths.FindByID(value.nValue) != -1,
                 "There is a Path using same ID.\r\nRecover to the last saved setting.");
    else if (nID == ITEM_PATH_NUMBER)
        path.nValue[0] = value.nValue;
    else if (nID == ITEM_PATH_NAME)
        Rename(doc, REFERENCE_PATH, path.szName, value.strText, doc.m_Paths,
               "There is a Path using same name.\r\nRecover to the last saved setting.");
    else if (nID == ITEM_AREA_ID)
        Renumber(area.nID, value.nValue, doc.m_Areas.FindByID(value.nValue),
                 "There is a Area using same ID.\r\nRecover to the last saved setting.");
    else if (nID == ITEM_AREA_NUMBER)
        area.nKind = value.nValue;
    else if (nID == ITEM_AREA_NAME)
        Rename(doc, REFERENCE_AREA, area.szName, value.strText, doc.m_Areas,
               "There is a Area using same name.\r\n Recover to the last saved setting.");
    else
        ApplyTroopItem(nID, value);
    doc.SetModifiedFlag();
    doc.OnListsChanged();
}
