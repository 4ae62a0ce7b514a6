/*
 * Keeps the table of window ids, types and names, sorted by id as an unsigned number because Find
 * searches it by halves. Load fills it from the text file and Save writes it back. When another
 * program has saved the file meanwhile, FindMoves first works out new ids for own windows that
 * clash, Renumber puts them in, and Merge then joins the rows. GetType, GetName and SetName go
 * through Find, which gives the first of several entries with one id, so Prefer decides which that
 * is.
 */
#include "TwUiClassIDManager.h"

#include "TwUiTypes.h"
#include "tpGrammer.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

TwUiClassIDManager g_UiClassID;

namespace {

constexpr const char* LIST_FILE = "TwUiClassID.txt";
// An id has the layer from bit 20 up, the type from bit 12 and a running number below. Layer
// 0x300000 and type 2 start at 0x302000, so the first control is 0x302001.
constexpr int TYPE_SHIFT = 12;

}

bool TwUiClassIDManager::Load()
{
    constexpr int nLine = 971;
    Clear();
    tpGrammer grammar;
    grammar.AddPattern(nLine, "ID=%d,TYPE=%d,Name=%s");
    grammar.LoadFile(TwUiGetMenuPath(LIST_FILE).c_str(), ".");
    while (const int nPattern = grammar.NextPattern()) {
        if (nPattern == -1) {
            grammar.SetDamaged();
            return false;
        }
        m_pClassInfo.push_back({grammar.GetInt(0), grammar.GetInt(1), grammar.GetParam(2)});
    }
    Sort();
    return true;
}

bool TwUiClassIDManager::Save()
{
    std::string list, header;
    for (const ClassInfo& info : m_pClassInfo) {
        char szID[16];
        std::snprintf(szID, sizeof szID, "0x%x", unsigned(info.nID));
        const std::string name = tpGrammer::Quote(info.Name.c_str());
        list += "ID = " + std::to_string(info.nID) + ", TYPE = " + std::to_string(info.nType) + ", Name = \"" + name + "\"\n";
        header += TwUiDefineLine(name, szID);
    }
    return TwUiSaveTable(TwUiGetMenuPath(LIST_FILE), list) && TwUiSaveTable(TwUiGetMenuPath("TwUiControlID.h"), header);
}

void TwUiClassIDManager::Take(const TwUiClassIDManager& other, const TwUiFileChoice& isChosen)
{
    if (isChosen(TwUiGetMenuPath(LIST_FILE)))
        *this = other;
}

void TwUiClassIDManager::AddMissing(const TwUiClassIDManager& other)
{
    // Has compares id, type and name together, so an id can come to stand here twice under two
    // names.
    for (const ClassInfo& info : other.m_pClassInfo)
        if (!Has(info))
            AddClassInfo(info.nID, info.nType, TwUiMakeFreeName(info.Name, [this](const char* szName) { return HasName(szName); }).c_str());
}

std::map<int, int> TwUiClassIDManager::FindMoves(const std::vector<const TwUiClassIDManager*>& own, const TwUiClassIDManager& base,
                                                 const TwUiClassIDManager& now)
{
    // NewClassID must avoid the ids of either side, so it works on a copy that holds them all. It
    // also adds what it gives, so two clashes do not get one id.
    TwUiClassIDManager taken = now;
    for (const TwUiClassIDManager* pOwn : own)
        taken.AddMissing(*pOwn);
    std::map<int, int> moved;
    const auto check = [&](const ClassInfo& info, bool bLayers) {
        const int nPlace = info.nID & (LAYER_STEP - 1), nLayer = info.nID - nPlace;
        // Ids known to base were there before either side added windows, so they keep their
        // numbers.
        if ((nPlace == 0) != bLayers || base.Find(info.nID) || moved.contains(info.nID))
            return;
        const ClassInfo* pTheirs = now.Find(info.nID);
        // Goes first, because a control must follow its layer even if its own id is free: with
        // 0x300000 moved to 0x500000, 0x302001 becomes 0x502001.
        if (const auto layer = moved.find(nLayer); layer != moved.end())
            moved[info.nID] = layer->second + nPlace;
        else if (pTheirs && *pTheirs != info)
            moved[info.nID] = taken.NewClassID(info.nType, info.Name.c_str(), nLayer);
    };
    for (const bool bLayers : {true, false})   // a control goes with its layer
        for (const TwUiClassIDManager* pOwn : own)
            for (const ClassInfo& info : pOwn->m_pClassInfo)
                check(info, bLayers);
    return moved;
}

void TwUiClassIDManager::Prefer(const TwUiClassIDManager& other)
{
    std::stable_sort(m_pClassInfo.begin(), m_pClassInfo.end(), [&](const ClassInfo& a, const ClassInfo& b) {
        // Within one id, entries that the other table has too come first; Find then gives one of
        // them.
        return a.nID == b.nID ? other.Has(a) && !other.Has(b) : unsigned(a.nID) < unsigned(b.nID);
    });
}

void TwUiClassIDManager::Renumber(const std::map<int, int>& moved)
{
    for (ClassInfo& info : m_pClassInfo)
        if (const auto found = moved.find(info.nID); found != moved.end())
            info.nID = found->second;
    // New ids break the order that Find needs.
    Sort();
}

void TwUiClassIDManager::Merge(const TwUiClassIDManager& base, const TwUiClassIDManager& now, const std::function<bool(int nID)>& isUsed)
{
    // With a range of 1 no number but its own can be tried, so TwUiMergeTable moves nothing;
    // FindMoves and Renumber must have run.
    constexpr int nNoOther = 1;   // ids were found before
    // A copy, since the merge rewrites m_pClassInfo through sides.
    const TwUiClassIDManager before = *this;
    const TwUiSides<ClassInfo> sides = {m_pClassInfo, base.m_pClassInfo, now.m_pClassInfo};
    // Unchanged rows that the file has lost go unless isUsed keeps them; rows changed on both
    // sides stay as they are here.
    TwUiMergeTable<ClassInfo>({sides}, nNoOther, &ClassInfo::Name, {isUsed, [](const auto&, bool bGone) { return bGone; }});
    TwUiPartTwins<ClassInfo>(sides, &ClassInfo::Name);
    // TwUiMergeTable leaves the rows in signed order; this also restores the unsigned one.
    Prefer(before);
}

void TwUiClassIDManager::Sort()
{
    std::stable_sort(m_pClassInfo.begin(), m_pClassInfo.end(),
                     [](const ClassInfo& a, const ClassInfo& b) { return unsigned(a.nID) < unsigned(b.nID); });
}

const TwUiClassIDManager::ClassInfo* TwUiClassIDManager::Find(int nID) const
{
    const auto found = std::lower_bound(m_pClassInfo.begin(), m_pClassInfo.end(), unsigned(nID),
                                        [](const ClassInfo& info, unsigned n) { return unsigned(info.nID) < n; });
    return found == m_pClassInfo.end() || found->nID != nID ? nullptr : &*found;
}

bool TwUiClassIDManager::Has(const ClassInfo& info) const
{
    return std::find(m_pClassInfo.begin(), m_pClassInfo.end(), info) != m_pClassInfo.end();
}

int TwUiClassIDManager::NewClassID(int nType, const char* szName, int nLayerID, const std::set<int>& kept)
{
    const bool bLayer = nType == TwUiTYPE_LAYER;
    unsigned nID = bLayer ? 0 : unsigned(nLayerID) | unsigned(nType) << TYPE_SHIFT;
    do
        nID += bLayer ? LAYER_STEP : 1;
    while (Find(int(nID)) || kept.contains(int(nID)) || (bLayer && s_used.contains(int(nID))));
    // Keeps the id from a later layer even if this one is removed.
    if (bLayer)
        s_used.insert(int(nID));
    AddClassInfo(int(nID), nType, szName);
    return int(nID);
}

bool TwUiClassIDManager::AddClassInfo(int nID, int nType, const char* szName)
{
    // upper_bound puts the entry behind others with its id, so Find still gives the older one.
    const auto place = std::upper_bound(m_pClassInfo.begin(), m_pClassInfo.end(), unsigned(nID),
                                        [](unsigned n, const ClassInfo& info) { return n < unsigned(info.nID); });
    m_pClassInfo.insert(place, {nID, nType, szName});
    return true;
}

void TwUiClassIDManager::MakeUniqueName(char* szName) const
{
    std::strcpy(szName, TwUiMakeFreeName(szName, [this](const char* sz) { return HasName(sz); }).c_str());
}

bool TwUiClassIDManager::HasName(const char* szName) const
{
    return std::any_of(m_pClassInfo.begin(), m_pClassInfo.end(), [=](const ClassInfo& info) { return info.Name == szName; });
}

void TwUiClassIDManager::SetName(int nID, const char* szName)
{
    // The name is no sort key, so it can change in place.
    if (const ClassInfo* pInfo = Find(nID))
        const_cast<ClassInfo*>(pInfo)->Name = szName;
}

bool TwUiClassIDManager::Remove(int nID, const char* szName)
{
    const auto found = std::find_if(m_pClassInfo.begin(), m_pClassInfo.end(),
                                    [=](const ClassInfo& info) { return info.nID == nID && (!szName || info.Name == szName); });
    if (found == m_pClassInfo.end())
        return false;
    m_pClassInfo.erase(found);
    return true;
}

int TwUiClassIDManager::GetClassID(int i) const { return i >= 0 && i < GetCount() ? m_pClassInfo[i].nID : -1; }

int TwUiClassIDManager::GetType(int nID) const
{
    const ClassInfo* pInfo = Find(nID);
    return pInfo ? pInfo->nType : -1;
}

const char* TwUiClassIDManager::GetName(int nID) const
{
    // The pointer holds until the entry is renamed or the table changes.
    const ClassInfo* pInfo = Find(nID);
    return pInfo ? pInfo->Name.c_str() : nullptr;
}
