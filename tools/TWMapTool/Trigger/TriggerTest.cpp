#include "TriggerTest.h"
#include "MapDialogs.h"
#include "QmEventCamera.h"
#include "TWBattleLimits.h"
#include "TWLightSets.h"
#include "TWMapToolDoc.h"
#include "TWMapTypes.h"
#include "TWTriggerTextSelDlg.h"
#include "TWTriggerTypes.h"
#include "TriggerItems.h"
#include <algorithm>
#include <optional>
#include <set>

namespace {

/// Names that belong to nothing on the map go; the user is told which.
bool ClearLostNames(CTWMapToolDoc& doc, CTwTriggerItem& item)
{
    const auto hasArea = [&](const char* szName) { return doc.m_Areas.FindByName(szName) != nullptr; };
    const auto hasTroop = [&](const char* szName) { return doc.m_Troops.FindByName(szName) != nullptr; };
    const auto hasPath = [&](const char* szName) { return doc.m_Paths.FindByName(szName) != nullptr; };
    const auto hasProp = [&](const char* szName) { return doc.m_Props.IsNameUsed(szName); };
    const struct
    {
        TRIGGER_REFERENCE reference;
        const char* szKind;
        std::function<bool(const char*)> exists;
    } kinds[] = {{REFERENCE_AREA, "AreaName", hasArea},
                 {REFERENCE_TROOP, "TroopName", hasTroop},
                 {REFERENCE_PATH, "PathName", hasPath},
                 {REFERENCE_PROP, "PropName", hasProp}};
    CString strReport;
    for (TWTriggerDefaultData& param : item.m_Params)
        for (const auto& kind : kinds) {
            const char* szName = param.IsString() ? param.GetString() : nullptr;
            const bool bOfKind = FindNameReference(doc.m_Triggers.GetParamName(param.m_nDefIndex)) == kind.reference;
            if (!szName || !*szName || !bOfKind || kind.exists(szName))
                continue;
            strReport += CString("\n") + kind.szKind + ':' + szName;
            param.SetString("");
        }
    if (strReport.empty())
        return false;
    AfxMessageBox((strReport + "\nProperty names was changed in using at trigger. please specify name one more the other name").c_str());
    return true;
}

/// "CON_FORCE_ELIMINATED"
std::string GetKindName(const CTwTriggerItem& item, TRIGGER_ITEM kind)
{
    char szName[64];
    (kind == ITEM_CONDITION ? TWTriggerManager::GetConditionName : TWTriggerManager::GetActionName)(item.m_nType, szName);
    return szName;
}

bool IsKnown(const CTwTriggerItem& item, TRIGGER_ITEM kind)
{
    return !item.IsEnabled() || item.m_nType < 0 ||
           (kind == ITEM_CONDITION ? IsKnownInBattle(TRIGGER_CONDITION(item.m_nType)) : IsKnownInBattle(TRIGGER_ACTION(item.m_nType)));
}

/// Numbers of which battles have fewer than their list or field offers.
constexpr struct
{
    const char* szParam;
    int nCount;
} COUNTS_IN_BATTLE[] = {{"PlayerID", BATTLE_PLAYERS}, {"MarkID", BATTLE_TIME_MARKS}, {"AIPathID", BATTLE_AI_PATHS}};

/// Finds the parameters that hold nothing, or the number of something that isn't there, or a prop that cannot do what is asked.
class CMissingValues
{
public:
    explicit CMissingValues(CTWMapToolDoc& doc) : m_Doc(doc)
    {
        m_Flights.Load("Data\\default.cam");
        ReadLightSets("Data\\Set\\LightSet.txt", m_LightSets);
    }

    /// "Effect, Area"; "": all is there.
    std::string Find(const CTwTriggerItem& item)
    {
        std::string names;
        for (const TWTriggerDefaultData& param : item.m_Params)
            if (IsMissing(param))
                names += (names.empty() ? "" : ", ") + std::string(m_Doc.m_Triggers.GetParamCaption(param.m_nDefIndex));
        return names;
    }

private:
    bool IsMissing(const TWTriggerDefaultData& param)
    {
        const CString strKey = m_Doc.m_Triggers.GetParamName(param.m_nDefIndex);
        if (param.IsString())
            return !param.GetString() || !*param.GetString() || IsUnfit(strKey, param.GetString());
        if (!param.IsInteger())
            return param.GetFloat() == -1;
        const int n = param.GetInt();
        if (n == -1)
            return true;
        for (const auto& [szParam, nCount] : COUNTS_IN_BATTLE)
            if (strKey == szParam)
                return n < 0 || n >= nCount;
        if (strKey == "TextID")
            return !HasText(n);
        if (strKey == "TriggerID")
            return n < 0 || n >= int(m_Doc.m_Triggers.m_Triggers.size());
        if (strKey == "CameraID")
            return n < 0 || n >= CQmEventCamera::EVENT_CAM_MAX || !m_Flights.HasStatus(n);
        if (strKey == "LightSetID")
            return std::none_of(m_LightSets.begin(), m_LightSets.end(), [=](const TWLightSet& set) { return set.nID == n; });
        return param.GetCtrlType() == TWTriggerDefaultData::TW_TG_CTRL_COMBOBOX &&
               !m_Doc.m_TriggerLists.GetComboItemEx(strKey.c_str(), n, nullptr);
    }
    /// Whether it is no gate, or neither breaks nor moves.
    bool IsUnfit(const CString& strKey, const char* szProp)
    {
        if (FindNameReference(strKey.c_str()) != REFERENCE_PROP)
            return false;
        const CTwMapProp* pProp = m_Doc.m_Props.FindByName(szProp);
        const CTwPropSkinEntry* pKind = pProp ? m_Doc.m_Props.FindKind(pProp->nTypeID) : nullptr;
        if (!pKind)
            return false;
        const TWSkinListLine& kind = pKind->Line;
        return strKey == "GateID" ? kind.nPropType != PROP_TYPE_GATE
                                  : kind.nPropType != PROP_TYPE_BRIDGE && !kind.nBroken && !kind.nDynamic;
    }
    bool HasText(int nID)
    {
        if (!m_Texts) {
            TWTriggerTextSelDlg tables;
            tables.Prepare(m_Doc.m_Map.GetTextTableName());
            m_Texts = tables.ReadNumbers();
        }
        return m_Texts->contains(nID);
    }

    CTWMapToolDoc& m_Doc;
    CQmEventCamera m_Flights;
    std::vector<TWLightSet> m_LightSets;
    std::optional<std::set<int>> m_Texts;   // read when the first one is asked for
};

}

void TestTriggers(CTWMapToolDoc& doc)
{
    CMissingValues missing(doc);
    std::vector<std::string> incomplete, unknown;
    bool bChanged = false;
    for (int nTrigger = 0; nTrigger < int(doc.m_Triggers.m_Triggers.size()); ++nTrigger) {
        const CTwTrigger& trigger = *doc.m_Triggers.m_Triggers[size_t(nTrigger)];
        for (const TRIGGER_ITEM kind : {ITEM_CONDITION, ITEM_ACTION})
            for (int i = 0; i < CountItems(trigger, kind); ++i) {
                CTwTriggerItem& item = GetItem(trigger, kind, i);
                bChanged |= ClearLostNames(doc, item);
                const std::string place = std::to_string(nTrigger) + " - " + trigger.m_szName + ": " + GetKindName(item, kind);
                if (const std::string names = missing.Find(item); !names.empty())
                    incomplete.push_back(place + ": " + names);
                if (!IsKnown(item, kind))
                    unknown.push_back(place);
            }
    }
    const CString strIncomplete = GetReportLines("These name nothing, or nothing that can do it:", incomplete);
    const CString strUnknown = GetReportLines("These do nothing in a battle:", unknown);
    if (!strIncomplete.empty() || !strUnknown.empty())
        AfxMessageBox((strIncomplete + (strIncomplete.empty() || strUnknown.empty() ? "" : "\n\n") + strUnknown).c_str());
    else
        AfxMessageBox("All triggers find their names, and battles know what they ask and do.", MB_OK | MB_ICONINFORMATION);
    if (bChanged)
        doc.SetModifiedFlag();
}
