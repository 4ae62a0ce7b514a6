#pragma once

#include "QmGame.h"
#include "QmTroopObject.h"
#include "TWFileManager.h"
#include "TWMapTypes.h"
#include "TWTriggerManager.h"
#include "TWTriggerTypes.h"
#include "testing/testfolder.h"

#include <memory>
#include <set>

/// A level meadow of 24 000 x 24 000 units on which tests put troops, scripts and triggers; then the game plays it. The hero
/// stands in a far corner.
class Battlefield : public TestFolder
{
protected:
    enum Unit
    {
        SPEARMAN = 2,
        ARCHER,
        RAIDER,
        SLINGER,
        RIDER,
        HORSE,
        KITE,
        CAPTAIN
    };
    static constexpr int FRIENDS = 0, ENEMIES = 1;

    Battlefield();
    ~Battlefield() override;

    /// Two columns and rows, of that unit.
    TWMapTroop& AddTroop(const char* szName, int nUnit, int nSide, float x, float z);
    TWMapTroop& AddMan(const char* szName, int nUnit, int nSide, float x, float z);   // a troop of one

    // For triggers; both return the number in their list. Texts and whole numbers are parameters.
    template <class... Params>
    static void AddCondition(CTwTrigger& trigger, int nType, Params... params)
    {
        trigger.AddCondition(Item<CTwTriggerCondition>(nType, params...));
    }
    template <class... Params>
    static void AddAction(CTwTrigger& trigger, int nType, Params... params)
    {
        trigger.AddAction(Item<CTwTriggerAction>(nType, params...));
    }
    CTwTrigger& AddTrigger();

    /// Saves the map with its scripts and starts the stage.
    void Start();
    void StartMap(TWFileManager& map);   // instead: on another one
    void StartGreyford();                // instead: the whole stage of the starter data
    static void Run(int nUpdates);
    static HWND Window() { return reinterpret_cast<HWND>(1); }
    static CQmTroopObject& Troop(const char* szName);

    /// Every unit of the stage, to the last bit of its place, and the random number in turn.
    static std::string GetBattle();

    static std::vector<DWORD> GetPicture();   // of the last frame that was drawn, row by row

    static std::vector<int> CountUsedSlots();   // of the engine, for each kind of what it holds

    /// What scripts and loaders printed on the console since the last call, a line each.
    static std::string TakeConsole();

    /// The stage's troop AI script, behind the words of TroopAIDef.h.
    std::string m_TroopAI = "AIDef Id 1000 Name \"Hold\" TAI_KEEP AIDefEnd\n";
    TWFileManager m_Map;
    TWTriggerManager m_Triggers{false};
    // Squares of 1000 units
    std::set<std::pair<int, int>> m_Walls;      // that no way crosses
    std::set<std::pair<int, int>> m_Passages;   // that gates close, each by itself

private:
    static TWTriggerDefaultData Param(int n);
    static TWTriggerDefaultData Param(float f);
    static TWTriggerDefaultData Param(const char* szText);

    template <class T, class... Params>
    static T Item(int nType, Params... params)
    {
        T item;
        item.m_nType = nType;
        (item.AddParam(Param(params)), ...);
        return item;
    }

    void MakeNavigation();
    static void StartStage(const char* szMap);

    std::string m_OldDirectory;
    std::unique_ptr<CQmGame> m_pGame;
};
