/*
 * Builds the lists of choices for trigger parameters and finds their entries by key. The
 * constructor loads portraits, effects and ambient sounds and adds the fixed choices; music and
 * troop AI are loaded by calls of their own. The loaders get their tokens from ParseListFile and
 * add entries with AddItem. Trigger variables are not stored: their entries are made on request
 * from the manager's current variables, so there are none before SetManager. SetStageName must
 * come before LoadWaveList, which searches for that stage. Loading a list again makes pointers to
 * its earlier entries invalid.
 */
#include "TWTriggerComboData.h"
#include "Parser.h"
#include "TWMapReport.h"
#include "TWMapTypes.h"
#include "TWTriggerManager.h"
#include "winfile.h"

#include <algorithm>
#include <utility>

static void AddItem(std::vector<TWTriggerComboItem>& list, const char* szText, int nValue)
{
    CopyText(list.emplace_back().szText, sizeof TWTriggerComboItem::szText, szText);
    list.back().nValue = nValue;
}

TWTriggerComboData::TWTriggerComboData()
{
    // Needed before the loaders run, as ParseListFile puts it in front of their paths. It is taken
    // once, so a later change of the current directory has no effect.
    m_DataFolder = GetCurrentFolder() + "\\Data\\";
    LoadPortraitList();
    LoadFXList();
    LoadSoundCueList();

    // The values of COMPARE must keep the order of the signs in
    // TWTriggerDefaultData::GetCompareText, where 3 is ">=" as it is here.
    static constexpr struct
    {
        Key key;
        int nValue;
        const char* szText;
    } fixed[] = {
        {COMPARE, 0, "equal to ( = )"},
        {COMPARE, 1, "greater than ( > )"},
        {COMPARE, 2, "less than ( < )"},
        {COMPARE, 3, "greater than or equal to ( >= )"},
        {COMPARE, 4, "less than or equal to ( <= )"},
        {VARIABLE_TYPE, 0, "INTEGER"},
        {VARIABLE_TYPE, 1, "BOOL"},
        {VARIABLE_TYPE, 2, "RANDOM"},
        {VARIABLE_TYPE, 3, "STRING"},
        {VARIABLE_TYPE, 4, "GLOBAL"},
        {TROOP_TYPE, TROOPTYPE_GUARDIAN, "TROOPTYPE_GUARDIAN"},
        {TROOP_TYPE, TROOPTYPE_PLAYER_1, "TROOPTYPE_PLAYER_1"},
        {TROOP_TYPE, TROOPTYPE_PLAYER_2, "TROOPTYPE_PLAYER_2"},
        {TROOP_TYPE, TROOPTYPE_MELEE, "TROOPTYPE_MELEE"},
        {TROOP_TYPE, TROOPTYPE_RANGE, "TROOPTYPE_RANGE"},
        {TROOP_TYPE, TROOPTYPE_SIEGE, "TROOPTYPE_SIEGE"},
        {TROOP_TYPE, TROOPTYPE_FLYING, "TROOPTYPE_FLYING"},
        {TROOP_TYPE, TROOPTYPE_ON_PROP, "TROOPTYPE_ON_PROP"},
        {TEAM, 0, "Myteam"},
        {TEAM, 1, "Enemy"},
        {TEAM, 2, "All"},
        {PLAYER, 0, "OREN VAIL"},
        {PLAYER, 1, "MIRRE TALLOW"},
        {PLAYER, 2, "DACE HARROW"},
        {PLAYER, 3, "SUNNA REEVE"},
        {PLAYER, 4, "BRAM OSTLEY"},
        {PLAYER, 5, "ILSE CORRAN"},
        {PLAYER, 6, "WYN PARDOE"},
    };
    for (const auto& item : fixed)
        AddItem(m_List[item.key], item.szText, item.nValue);
}

// Returns false, with an empty list, only when the file itself fails. Failing headers are reported
// too, but the tokens are kept and true is returned, without the macro step. The loaders ignore
// the result: an empty list just gives them no entries.
bool TWTriggerComboData::ParseListFile(const std::string& folder, const char* szFile, bool bIncludes, CTokenList& list) const
{
    CParser parser;
    parser.Initialize(true);
    const bool bRead = parser.ParseFile((m_DataFolder + folder).c_str(), szFile, list);
    if (!bRead || (bIncludes && !parser.ProcessHeaders(list))) {
        MapReport("Parsing error\n%s%s", (m_DataFolder + folder).c_str(), szFile);
        if (!bRead)
            list.Clear();
        return bRead;
    }
    parser.ProcessMacros(list);
    return true;
}

void TWTriggerComboData::LoadPortraitList()
{
    constexpr int nTokensInRecord = 7;   // number, name and the picture's place
    CTokenList list;
    ParseListFile("Interface\\Portrait\\", "PortraitUV.txt", true, list);
    // Copied to a vector so that a record's tokens can be reached by index.
    const std::vector<CToken> tokens(list.begin(), list.end());
    // An incomplete record at the end is left out: 15 tokens give two entries, and the last token
    // is ignored.
    for (size_t i = 0; i + nTokensInRecord <= tokens.size(); i += nTokensInRecord)
        AddItem(m_List[PORTRAIT], tokens[i + 1].GetVariable(), tokens[i].GetInteger());
}

void TWTriggerComboData::LoadFXList()
{
    CTokenList list;
    // Cleared before parsing, so the list can be loaded again without doubles and ends up empty
    // when the file fails.
    m_List[FX].clear();
    ParseListFile("", "FxList.txt", true, list);
    const std::vector<CToken> tokens(list.begin(), list.end());
    for (size_t i = 0; i + 2 <= tokens.size(); i += 2)
        AddItem(m_List[FX], tokens[i + 1].GetString(), tokens[i].GetInteger());
}

void TWTriggerComboData::LoadSoundCueList()
{
    // A cue is a number and one or two words.
    CTokenList list;
    ParseListFile("Sound\\", "RKV_SoundCues.txt", true, list);
    int nCue = 0;
    // An entry's value is the cue's position in the file, not the number written there. nCue
    // therefore counts cues that are not offered as well: if the second cue is the first with
    // "AMB_", its value is 1. The body moves the token itself, past two or three tokens for each
    // cue.
    for (auto token = list.begin(); token != list.end(); ++nCue) {
        if (++token == list.end())
            return;
        std::string name = token->GetVariable();
        // A second word belongs to the same name; anything else is the number of the next cue and
        // must stay for the next round.
        if (++token != list.end() && token->IsVariable())
            name += " " + std::string((token++)->GetVariable());
        if (name.find("AMB_") != std::string::npos)
            AddItem(m_List[AMBIENT_SOUND], name.c_str(), nCue);
    }
}

void TWTriggerComboData::SetStageName(const char* szName)
{
    // _strupr changes its argument in place, so it works on a copy, which holds at most 63
    // characters. The music list stays as it is until LoadWaveList is called.
    char szKey[64];
    CopyText(szKey, sizeof szKey, szName);
    m_StageKey = _strupr(szKey);
}

void TWTriggerComboData::LoadWaveList()
{
    CTokenList list;
    m_List[BGM].clear();
    ParseListFile("Sound\\", "QmMissionWaveList.txt", true, list);
    int nWave = -1;   // within the stage's section; -1: outside
    for (const CToken& token : list) {
        // The string that names the stage opens the section and is not an entry itself. The
        // strings after it are numbered from 0 until the word END: "a.wav" "b.wav" END gives the
        // values 0 and 1. Strings in other sections are passed over, since nWave is -1 there.
        if (nWave < 0 && token.IsString() && _stricmp(token.GetString(), m_StageKey.c_str()) == 0)
            nWave = 0;
        else if (nWave >= 0 && token.IsString())
            AddItem(m_List[BGM], token.GetString(), nWave++);
        else if (token.IsVariable() && _stricmp(token.GetVariable(), "END") == 0)
            nWave = -1;
    }
}

void TWTriggerComboData::LoadAIList(const char* szFile)
{
    m_List[AI].clear();
    // The remembered name is cleared on every call and set again only if the file is missing. The
    // same missing file twice in a row is thus reported once, but again after a call with null or
    // with a file that exists.
    const std::string folder = "AI\\Troop\\", missing = std::exchange(m_MissingAI, "");
    if (!szFile)
        return;
    if (_access((m_DataFolder + folder + szFile).c_str(), 0) != 0) {
        if (missing != szFile)
            MapReport("Couldn't find AI File : %s", szFile);
        m_MissingAI = szFile;
        return;
    }
    CTokenList list;
    ParseListFile(folder, szFile, false, list);
    int nID = -1;
    std::string word;
    // word holds the token just before this one, or nothing if that was no word, so a value counts
    // only directly after its keyword. Id 7 followed later by Name "x" gives the entry "x" with
    // value 7. A Name takes the latest Id, or -1 if there was none yet.
    for (const CToken& token : list) {
        if (_stricmp(word.c_str(), "Id") == 0 && token.IsInteger())
            nID = token.GetInteger();
        else if (_stricmp(word.c_str(), "Name") == 0 && token.IsString())
            AddItem(m_List[AI], token.GetString(), nID);
        word = token.IsVariable() ? token.GetVariable() : "";
    }
}

static constexpr const char* VARIABLE_KEY = "VariableID";

const TWTriggerComboData::List* TWTriggerComboData::FindList(const char* szKey) const
{
    // In the order of enum Key, as the position found here is the index into m_List. A new Key
    // needs its name at the same place. "VariableID" is not among them, so callers must test for
    // it first.
    static const char* const keys[keyCount] = {"PortraitID", "Compare",   "VariableType", "FXID",     "AI_ID",
                                               "BGM_ID",     "TroopType", "Team",         "PlayerID", "AmbiSoundID"};
    for (int i = 0; i < keyCount; ++i)
        if (_stricmp(szKey, keys[i]) == 0)
            return &m_List[i];
    return nullptr;
}

const TWTriggerComboItem* TWTriggerComboData::GetVariable(int i)
{
    if (!m_pManager || i < 0 || i >= int(m_pManager->m_Variables.size()))
        return nullptr;
    // All variables share this one entry, so the next call overwrites what an earlier pointer
    // shows. The variable's index serves as its value.
    CopyText(m_Variable.szText, sizeof m_Variable.szText, m_pManager->m_Variables[i]->GetName());
    m_Variable.nValue = i;
    return &m_Variable;
}

int TWTriggerComboData::GetComboCount(const char* szKey) const
{
    // Counted at each call, so variables added or removed in the manager show at once. An unknown
    // key counts 0.
    if (_stricmp(szKey, VARIABLE_KEY) == 0)
        return m_pManager ? int(m_pManager->m_Variables.size()) : 0;
    const List* pList = FindList(szKey);
    return pList ? int(pList->size()) : 0;
}

const TWTriggerComboItem* TWTriggerComboData::GetComboItem(const char* szKey, int i)
{
    if (_stricmp(szKey, VARIABLE_KEY) == 0)
        return GetVariable(i);
    const List* pList = FindList(szKey);
    return pList && i >= 0 && i < int(pList->size()) ? &(*pList)[i] : nullptr;
}

// For variables the value is already the index. In the other lists the first entry with the value
// wins, and -1 finds nothing, as it stands for no choice. *pIndex is written only when an entry is
// found, so callers can preset it.
const TWTriggerComboItem* TWTriggerComboData::GetComboItemEx(const char* szKey, int nValue, int* pIndex)
{
    const TWTriggerComboItem* pItem = nullptr;
    int nIndex = nValue;
    if (_stricmp(szKey, VARIABLE_KEY) == 0) {
        pItem = GetVariable(nValue);
    } else if (const List* pList = FindList(szKey); pList && nValue != -1) {
        const auto found = std::find_if(pList->begin(), pList->end(), [&](const auto& item) { return item.nValue == nValue; });
        pItem = found != pList->end() ? &*found : nullptr;
        nIndex = int(found - pList->begin());
    }
    if (pItem && pIndex)
        *pIndex = nIndex;
    return pItem;
}
