#pragma once

#include "singleton.h"

#include <string>
#include <vector>

class CTokenList;
class TWTriggerManager;

/// A choice for a trigger parameter.
struct TWTriggerComboItem
{
    char szText[128] = {};
    int nValue = -1;
};

/// The lists from which the trigger editor's parameters are chosen. A parameter's list has the name of its definition as key,
/// in any letter case.
class TWTriggerComboData : public CSingleton<TWTriggerComboData>
{
public:
    TWTriggerComboData();   // reads the lists of the folder "Data" in the current directory

    void SetManager(TWTriggerManager* pManager) { m_pManager = pManager; }   // whose variables are offered as "VariableID"

    // The stage decides on the pieces of music.
    void SetStageName(const char* szName);
    void LoadWaveList();

    void LoadFXList();

    /// Choices of the troop AI file; null: none. One that stays missing is reported once.
    void LoadAIList(const char* szFile);

    int GetComboCount(const char* szKey) const;

    // Null: no such list or entry. An entry of "VariableID" is valid until the next call for that key.
    const TWTriggerComboItem* GetComboItem(const char* szKey, int i);
    const TWTriggerComboItem* GetComboItemEx(const char* szKey, int nValue, int* pIndex);   // by value; pIndex may be null

private:
    using List = std::vector<TWTriggerComboItem>;

    enum Key
    {
        PORTRAIT,
        COMPARE,
        VARIABLE_TYPE,
        FX,
        AI,
        BGM,
        TROOP_TYPE,
        TEAM,
        PLAYER,
        AMBIENT_SOUND,
        keyCount
    };

    const List* FindList(const char* szKey) const;
    const TWTriggerComboItem* GetVariable(int i);
    bool ParseListFile(const std::string& folder, const char* szFile, bool bIncludes, CTokenList& list) const;
    void LoadPortraitList();
    void LoadSoundCueList();

    List m_List[keyCount];
    TWTriggerManager* m_pManager = nullptr;
    TWTriggerComboItem m_Variable;
    std::string m_StageKey;
    std::string m_DataFolder;
    std::string m_MissingAI;
};
