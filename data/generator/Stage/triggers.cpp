// The triggers of stages, made from the templates that the map tool uses.
#include <algorithm>
#include <stdexcept>

#include "TWMapReport.h"
#include "TWTriggerManager.h"
#include "maker.h"
#include "script.h"

namespace {

class TriggerSource
{
public:
    explicit TriggerSource(const std::filesystem::path& path);

    TWTriggerManager Triggers{true};

private:
    void ReadVariable();
    void ReadValue(TWTriggerDefaultData& value);
    template <class Item>
    int FindTemplate(const TWOwnedList<Item>& templates, void (*pfnGetName)(int, char*));

    Script m_Script;
};

TriggerSource::TriggerSource(const std::filesystem::path& path) : m_Script(path)
{
    while (m_Script.Accept("variable"))
        ReadVariable();
    while (!m_Script.IsEnd()) {
        if (!m_Script.Accept("trigger"))
            m_Script.Fail("trigger is missing");
        Triggers.AddTrigger(m_Script.GetText().c_str());
        CTwTrigger& trigger = *Triggers.m_Triggers.back();
        for (;;) {
            CTwTriggerItem* pItem;
            if (m_Script.Accept("con")) {
                Triggers.AddConditionFromTemplate(&trigger,
                                                  FindTemplate(Triggers.m_ConditionTemplates, TWTriggerManager::GetConditionName));
                pItem = trigger.m_Conditions.back().get();
            } else if (m_Script.Accept("act")) {
                Triggers.AddActionFromTemplate(&trigger, FindTemplate(Triggers.m_ActionTemplates, TWTriggerManager::GetActionName));
                pItem = trigger.m_Actions.back().get();
            } else {
                break;
            }
            for (TWTriggerDefaultData& value : pItem->m_Params)
                ReadValue(value);
        }
    }
}

/// Name, start value and description of a whole number.
void TriggerSource::ReadVariable()
{
    Triggers.AddVariableDefault();
    std::vector<TWTriggerDefaultData>& values = Triggers.m_Variables.back()->m_Values;
    values[CTwTriggerVariable::NAME].SetString(m_Script.GetText().c_str());
    values[CTwTriggerVariable::TYPE].SetInt(0);
    values[CTwTriggerVariable::VALUE].SetInt(m_Script.GetInt());
    values[CTwTriggerVariable::DESCRIPTION].SetString(m_Script.GetText().c_str());
}

void TriggerSource::ReadValue(TWTriggerDefaultData& value)
{
    if (value.IsString())
        value.SetString(m_Script.GetText().c_str());
    else if (value.IsInteger())
        value.SetInt(m_Script.GetInt());
    else
        value.SetFloat(m_Script.GetNumber());
}

template <class Item>
int TriggerSource::FindTemplate(const TWOwnedList<Item>& templates, void (*pfnGetName)(int, char*))
{
    const std::string wanted = m_Script.GetWord();
    for (int i = 0; i < int(templates.size()); ++i) {
        char szName[64];
        pfnGetName(templates[i]->m_nType, szName);
        if (wanted == szName)
            return i;
    }
    m_Script.Fail("no template " + wanted);
}

void MakeTriggers(const std::filesystem::path& source, Output& output)
{
    g_pfnMapReport = [](const char* szText) { throw std::runtime_error(szText); };
    for (const auto& path : ListSources(source, ".trig")) {
        TriggerSource triggers(path);
        output.PutSaved("data/map/" + path.stem().string() + ".twtrg",
                        [&](const char* szPath) { return triggers.Triggers.SaveBinary(szPath); });
    }
}

const Maker TRIGGERS("triggers", MakeTriggers);

}
