#pragma once

#include "TwUiMerge.h"

#include <map>
#include <set>
#include <string>
#include <vector>

/// Names and types of all window classes, in the order of their ids; kept in Menu\TwUiClassID.txt.
class TwUiClassIDManager
{
public:
    bool Load();
    bool Save();   // with the header TwUiControlID.h
    void Clear() { m_pClassInfo.clear(); }
    /// What the other has, if its file is chosen.
    void Take(const TwUiClassIDManager& other, const TwUiFileChoice& isChosen);
    /// Another program has saved the file as now since it was read here as base. Gives free ids to the windows that were made here,
    /// in any of these states of the table, under ids that the other one has also used: old and new ones.
    static std::map<int, int> FindMoves(const std::vector<const TwUiClassIDManager*>& own, const TwUiClassIDManager& base,
                                        const TwUiClassIDManager& now);
    void Renumber(const std::map<int, int>& moved);
    /// After that: see TwUiMergeTable and TwUiPartTwins. Windows that are not used go with the file's; where both gave a window a name,
    /// the own one stays.
    void Merge(const TwUiClassIDManager& base, const TwUiClassIDManager& now, const std::function<bool(int nID)>& isUsed);
    /// Entries that are not here come in, under another name if theirs is taken.
    void AddMissing(const TwUiClassIDManager& other);
    /// Of windows that two people made under one id those come first that the other one knows by their names.
    void Prefer(const TwUiClassIDManager& other);

    /// Makes an id, none of those that are kept for others; the name must be free. A control's id holds its layer's.
    int NewClassID(int nType, const char* szName, int nLayerID, const std::set<int>& kept = {});
    /// Ids that saved layouts may still use without a name in the table. No new layer gets one of them; a control that is made in
    /// the place of a removed one gets its id, by which the game finds it.
    static inline std::set<int> s_used;
    static bool IsInScene(int nID, int nLayerID) { return (nID & ~(LAYER_STEP - 1)) == nLayerID; }   // or the scene itself
    bool AddClassInfo(int nID, int nType, const char* szName);
    void MakeUniqueName(char* szName) const;   // may append a few characters
    bool HasName(const char* szName) const;
    void SetName(int nID, const char* szName);
    bool Remove(int nID, const char* szName = nullptr);   // of several with that id the one with this name

    int GetCount() const { return int(m_pClassInfo.size()); }
    int GetClassID(int i) const;          // -1: no such entry
    int GetType(int nID) const;           // -1: unknown
    const char* GetName(int nID) const;   // null: unknown

private:
    static constexpr int LAYER_STEP = 0x100000;

    struct ClassInfo
    {
        int nID;
        int nType;
        std::string Name;

        bool operator==(const ClassInfo&) const = default;
    };
    const ClassInfo* Find(int nID) const;
    bool Has(const ClassInfo& info) const;
    void Sort();

    std::vector<ClassInfo> m_pClassInfo;
};

extern TwUiClassIDManager g_UiClassID;
