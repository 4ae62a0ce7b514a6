#pragma once

#include "QmAISearch.h"
#include "QmUnitAIScript.h"
#include "twpooled.h"
#include "SmartPtr.h"

#include <memory>
#include <string>
#include <vector>

class CQmAIBuiltinFunction;
class CQmAIRunner;
class CQmGameObject;
class CQmUnitAIFunction;
struct vector2;

/// Units that an AI remembers, each under a number of the script's choice.
class CQmUnitAIMemory
{
public:
    static constexpr int ENEMY = 0;   // the number of whom it fights

    CQmUnitAIMemory() { m_Entries.reserve(4); }   // so that a battle takes no memory for most units
    CSmartPtr Get(int nKey) const;                // empty: none, or it is deleted
    void Set(int nKey, const CSmartPtr& hUnit);
    void SetWatch(int nKey, bool bWatch);   // the AI's unit faces a watched one all the time
    bool IsWatching() const { return m_nWatched > 0; }
    void FaceWatched(CQmGameObject& unit) const;

private:
    struct Entry
    {
        int nKey;
        CSmartPtr hUnit;
        bool bWatch;
    };
    Entry* Find(int nKey);
    void CountWatched();

    std::vector<Entry> m_Entries;
    int m_nWatched = 0;
};

/// An element of a running script.
class CQmUnitAIElement
{
public:
    enum RESULT
    {
        STOP = -1,   // the script goes on with the next run
        FAILED,
        DONE
    };

    CQmUnitAIElement(CQmAIRunner& owner, const AI_ELEMENT& element);

    int Run(int nTick);
    void SetDelay(int nUpdates);   // from now on

    int GetParentMode() const { return m_pElement->nParentMode; }
    const CQmAISearch* GetSearch() const { return m_pSearch.get(); }

    CSmartPtr m_hTarget;

private:
    int RunBody();
    int RunActions(const std::vector<CQmAIAction>& actions);

    CQmAIRunner* m_pOwner;
    const AI_ELEMENT* m_pElement;
    std::unique_ptr<CQmAISearch> m_pSearch;
    int m_nDelayLength = 0, m_nDelayStart = 0;
};

/// A variable of a running script.
struct AI_VARIABLE
{
    CQmParamVariable value;
    CSmartPtr hUnit;   // behind a PTR
};

/// Runs the elements of a script for a unit.
class CQmAIRunner
{
public:
    CQmAIRunner() = default;
    virtual ~CQmAIRunner();
    CQmAIRunner(const CQmAIRunner&) = delete;
    CQmAIRunner& operator=(const CQmAIRunner&) = delete;

    virtual CQmUnitAIMemory& GetMemory() = 0;
    virtual int GetInterval() const = 0;   // updates between two runs

    /// The unit for which the present element acts. It exists while an element runs.
    CQmGameObject& GetSubject() const { return *m_pSubject; }

    // Values of parameters, at this moment
    const CQmParamVariable& GetValue(const AI_PARAM& param);   // until the next value is asked for
    int GetInt(const AI_PARAM& param);                         // of a range: drawn from it
    float GetFloat(const AI_PARAM& param);
    const char* GetText(const AI_PARAM& param);      // of a variable: its name
    AI_VARIABLE* GetGlobal(const AI_PARAM& param);   // null: the parameter names none

    CQmUnitAIElement* GetElement(int i) { return i >= 0 && i < int(m_Elements.size()) ? &m_Elements[i] : nullptr; }
    void Call(const AI_CALL& call);

protected:
    void SetScript(std::shared_ptr<const CQmUnitAIScript> pScript, const CSmartPtr& hUnit);
    void RunElements();
    virtual const CQmParamVariable& GetArgument(int) { return m_Scratch; }

private:
    const CQmParamVariable& Calculate(int nExpression);
    CQmParamVariable GetOperand(const AI_PARAM& param);

    std::shared_ptr<const CQmUnitAIScript> m_pScript;
    std::vector<AI_VARIABLE> m_Globals;
    std::vector<CQmParamVariable> m_Results;   // of expressions, when they were last calculated
    std::vector<CQmUnitAIElement> m_Elements;
    std::vector<std::unique_ptr<CQmUnitAIFunction>> m_Functions;
    CQmParamVariable m_Scratch;

protected:
    CQmGameObject* m_pSubject = nullptr;
    CSmartPtr m_hUnit;
};

/// A function that a unit's script includes.
class CQmUnitAIFunction : public CQmAIRunner
{
public:
    CQmUnitAIFunction(CQmAIRunner& parent, const AI_INCLUDED_FUNCTION& function, const CSmartPtr& hUnit);
    ~CQmUnitAIFunction() override;

    CQmUnitAIMemory& GetMemory() override { return m_Parent.GetMemory(); }
    int GetInterval() const override { return m_Parent.GetInterval(); }
    void Execute(const std::vector<AI_PARAM>& arguments);
    int GetArgumentInt(int n) { return m_Parent.GetInt((*m_pArguments)[n]); }

protected:
    const CQmParamVariable& GetArgument(int n) override { return m_Parent.GetValue((*m_pArguments)[n]); }

private:
    CQmAIRunner& m_Parent;
    const std::vector<AI_PARAM>* m_pArguments = nullptr;   // of the call
    std::unique_ptr<CQmAIBuiltinFunction> m_pBuiltin;
};

/// Drives a unit by a script. Near the camera it thinks four times a second, far from it less.
class CQmUnitAI : public CQmAIRunner, public CTwPooled
{
public:
    CQmUnitAI();
    ~CQmUnitAI() override;

    static void Initialize();   // once, at the game's start
    static void ProcessAll();   // once per update
    static void ResetAll();     // loads every script anew
    static void ReleaseAll(bool bAll);

    bool Load(const char* szFile, const CSmartPtr& hUnit);   // false: delete it
    void SetEnabled(bool bEnabled) { m_bEnabled = bEnabled; }

    CQmUnitAIMemory& GetMemory() override { return m_Memory; }
    int GetInterval() const override { return m_nInterval; }

    static CSmartPtrList s_UnitAIMng;

    CSmartPtr m_hSelf;

private:
    void Process(int nTick);
    void ChooseInterval(CQmGameObject& unit);

    bool m_bEnabled = true;
    int m_nInterval = 10;
    int m_nStagger = 0;   // so that not all think in the same update
    CQmUnitAIMemory m_Memory;
    std::string m_Name;
};

CQmUnitAI* ToUnitAI(const CSmartPtr& ptr);   // null: deleted

/// Where the unit has its place in its troop, or before the rock, wall or edge of the map beyond which that lies.
vector2 GetStandingPlace(const CQmGameObject& unit);

/// Where the unit goes next on its way to the place.
vector2 GetWayTo(CQmGameObject& unit, const vector2& place);
