#include "QmTriggerCommander.h"

#include "QmGame.h"
#include "QmInput.h"
#include "QmInterfaceManager.h"
#include "QmTriggerAction.h"
#include "QmTriggerCondition.h"
#include "TWTriggerManager.h"
#include "twdiagnostics.h"

// A trigger

static void AddItem(std::vector<std::unique_ptr<CQmTriggerItem>>& list, std::unique_ptr<CQmTriggerItem> pItem, const CTwTriggerItem& source,
                    int nOrGroup = -1)
{
    pItem->m_ParamList = source.m_Params;
    pItem->m_nOrGroup = nOrGroup;
    pItem->Reset();
    list.push_back(std::move(pItem));
}

/// Disabled items and actions that the game doesn't know are left out.
CQmTrigger::CQmTrigger(const CTwTrigger& trigger) : m_Name(trigger.m_szName)
{
    int nAlone = 0;   // conditions so far that are no alternatives: they keep those before and behind them apart, disabled ones too
    for (const auto& pCondition : trigger.m_Conditions) {
        const bool bAlone = pCondition->m_nGroup == -1;
        nAlone += bAlone;
        if (pCondition->IsEnabled())
            AddItem(m_ConditionList, CreateTriggerCondition(pCondition->m_nType), *pCondition, bAlone ? -1 : nAlone);
    }
    for (const auto& pAction : trigger.m_Actions) {
        if (!pAction->IsEnabled())
            continue;
        if (auto pItem = CreateTriggerAction(pAction->m_nType)) {
            AddItem(m_ActionList, std::move(pItem), *pAction);
            continue;
        }
        char szName[64];
        TWTriggerManager::GetActionName(pAction->m_nType, szName);
        TwConsolePrint("The trigger \"%s\" has the action %s, which no battle knows: it is left out.", m_Name.c_str(), szName);
    }
}

void CQmTrigger::Reset()
{
    m_bActive = true;
    m_bStartsOver = m_bRunning;
    if (m_bRunning)
        return;
    m_bLoop = m_bConditionLatched = false;
    for (const auto& pCondition : m_ConditionList)
        pCondition->Reset();
    for (const auto& pAction : m_ActionList) {
        pAction->m_bPending = true;
        pAction->Reset();
    }
}

bool CQmTrigger::CheckConditions()
{
    const size_t nCount = m_ConditionList.size();
    for (size_t i = 0; i < nCount && !m_bConditionLatched;) {
        // A run of alternatives counts as one condition.
        const int nOrGroup = m_ConditionList[i]->m_nOrGroup;
        bool bHolds = m_ConditionList[i]->Check();
        for (++i; nOrGroup != -1 && i < nCount && m_ConditionList[i]->m_nOrGroup == nOrGroup; ++i)
            bHolds = bHolds || m_ConditionList[i]->Check();
        if (!bHolds)
            return false;
    }
    return m_bConditionLatched = true;
}

/// The actions may reset and switch any trigger, this one too.
void CQmTrigger::RunActions()
{
    m_bRunning = true;
    for (const auto& pAction : m_ActionList) {
        if (!pAction->m_bPending)
            continue;
        if (!pAction->Execute())
            break;
        pAction->m_bPending = false;
        if (pAction == m_ActionList.back())
            Finish();
    }
    m_bRunning = false;
}

void CQmTrigger::Finish()
{
    m_bRunning = false;
    const bool bActive = m_bActive && (m_bStartsOver || m_bLoop);
    if (m_bStartsOver)
        Reset();
    m_bActive = bActive;
}

void CQmTrigger::Loop(bool bLoop)
{
    m_bActive = true;
    m_bLoop = bLoop;
    m_bStartsOver = false;
    for (const auto& pAction : m_ActionList) {
        pAction->Reset();
        pAction->m_bPending = true;
    }
}

// All triggers

CQmTriggerCommander::CQmTriggerCommander(int nPeriod) : m_nPeriod(nPeriod) { ClearInputSlots(); }

CQmTriggerCommander::~CQmTriggerCommander() = default;

bool CQmTriggerCommander::Load(const char* szPath)
{
    TWTriggerManager file(false);
    const bool bLoaded = file.LoadBinary(szPath);
    for (const auto& pTrigger : file.m_Triggers)
        m_TriggerList.push_back(std::make_unique<CQmTrigger>(*pTrigger));
    for (const auto& pVariable : file.m_Variables) {
        const auto& values = pVariable->m_Values;
        const bool bNumber = values.size() > CTwTriggerVariable::VALUE && values[CTwTriggerVariable::VALUE].IsInteger();
        m_VariableList.push_back(bNumber ? values[CTwTriggerVariable::VALUE].GetInt() : 0);
    }
    return bLoaded;
}

void CQmTriggerCommander::Process()
{
    RecordInput();
    if (GetFrameCount() % m_nPeriod != 0)
        return;
    for (size_t i = 0; i < m_TriggerList.size(); ++i) {
        m_nCurrentTrigger = int(i);
        CQmTrigger& trigger = *m_TriggerList[i];
        if (trigger.m_bActive && (trigger.m_bLoop || trigger.CheckConditions()))
            trigger.RunActions();
    }
}

void CQmTriggerCommander::RecordInput()
{
    constexpr int nBothPads = -1;
    CQmInput& input = *CQmInput::GetInstance();
    if (!input.IsLocked(INPUT_LOCK_HOOK))
        return;
    for (int i = 0; i < BUTTONS; ++i)
        if (input.GetButton(nBothPads, i))
            m_InputSlot[i] = i;
}

void CQmTriggerCommander::ResetTrigger(int iTriggerIndex)
{
    if (iTriggerIndex >= 0 && iTriggerIndex < int(m_TriggerList.size()))
        m_TriggerList[iTriggerIndex]->Reset();
}

void CQmTriggerCommander::ResetThisTrigger() { ResetTrigger(m_nCurrentTrigger); }

void CQmTriggerCommander::LoopThisTrigger(bool bLoop)
{
    if (m_nCurrentTrigger != -1)
        m_TriggerList[m_nCurrentTrigger]->Loop(bLoop);
}

void CQmTriggerCommander::ResetAllTriggers()
{
    for (const auto& pTrigger : m_TriggerList)
        if (!pTrigger->IsRunning())
            pTrigger->Reset();
}

void CQmTriggerCommander::ReportMissing(const char* szKind, const std::string& name)
{
    // What a file lacks that has been named as damaged goes without saying.
    constexpr std::pair<std::string_view, const char*> lists[] = {
        {"camera flight", "default.cam"}, {"portrait", "testportraituv.txt"}, {"text", "usertexttable"}};
    for (const auto& [kind, file] : lists)
        if (kind == szKind && TwHasToldFiles(file))
            return;
    Report(std::string(" names the ") + szKind + " \"" + name + "\",\nwhich this map doesn't have.");
}

void CQmTriggerCommander::ReportUnknown(const char* szCondition)
{
    Report(std::string(" has the condition ") + szCondition + ",\nwhich no battle knows: it never holds.");
}

void CQmTriggerCommander::Report(const std::string& what)
{
    const std::string report = "The trigger \"" + m_TriggerList[m_nCurrentTrigger]->m_Name + "\"" + what;
    if (m_Reported.insert(report).second)
        CQmInterfaceManager::GetInstance()->ShowNotice(report);
}
