#pragma once

#include "TwTrigger.h"

#include <algorithm>

class CTokenList;

/// What conditions and actions refer to: things of the map by their names, triggers and variables by their places.
enum TRIGGER_REFERENCE
{
    REFERENCE_NONE = 0,
    REFERENCE_AREA = 1000,
    REFERENCE_TROOP = 1001,
    REFERENCE_PROP = 1002,
    REFERENCE_PATH = 1003,
    REFERENCE_TRIGGER,
    REFERENCE_VARIABLE
};

/// What a parameter with this name holds the name of.
TRIGGER_REFERENCE FindNameReference(const char* szParam);

/// The triggers, events and variables of a map, and the templates from which an editor makes new ones.
class TWTriggerManager
{
public:
    /// With templates it reads the definitions and captions from "data" in the current directory; without them items have no
    /// sentences.
    explicit TWTriggerManager(bool bTemplates);

    void Clear();   // triggers, events and variables

    /// false: missing or damaged, reported with the file's name; then everything stays as it was.
    bool LoadBinary(const char* szPath);
    bool SaveBinary(const char* szPath);   // a failed save leaves the old file
    void Write(CTwDataStream& stream);     // what that file holds
    bool SaveText(const char* szPath);     // a listing for people

    // Items refer to triggers and variables by position; they are renumbered, and what referred to a deleted one becomes -1.
    void AddTrigger(const char* szName);   // without a name when it is too long
    void InsertTrigger(int i, const CTwTrigger& trigger);
    void DeleteTrigger(int i);
    void MoveTrigger(int nFrom, int nTo);   // nTo: its place afterwards
    void CopyTriggers(const std::vector<int>& rows);
    int PasteTriggers(int i);   // pastes those copied last, as they were then; returns how many

    void AddVariableDefault();
    void InsertVariable(int i, const CTwTriggerVariable& variable);
    void DeleteVariable(int i);
    void MoveVariable(int nFrom, int nTo);

    /// Follows a new name of an area, troop, prop or path. 0: another kind, nothing changes. The texts with the numbers in others mean
    /// something else that had the old name.
    int RenameReferences(int nKind, const char* szOld, const char* szNew, const std::vector<int>& others = {});
    std::vector<int> FindTexts(TRIGGER_REFERENCE kind, const char* szName);   // numbers of those that refer to it
    /// The triggers and events, as people know them, that refer to one of these.
    std::vector<std::string> FindUsers(TRIGGER_REFERENCE kind, const std::vector<std::string>& names) const;
    std::vector<std::string> FindUsers(TRIGGER_REFERENCE kind, const std::vector<int>& places) const;   // the others, for triggers

    // Copies of templates: a new item, or in the place of item i, whose group stays. Template numbers that don't exist change nothing.
    void AddConditionFromTemplate(CTwTriggerBase* pTrigger, int n);
    void AddActionFromTemplate(CTwTriggerBase* pTrigger, int n);
    void CopyConditionTemplate(CTwTriggerBase* pTrigger, int n, int i);
    void CopyActionTemplate(CTwTriggerBase* pTrigger, int n, int i);

    // The item that an editor works on, until it takes the place of item i.
    void SetEditCondition(const CTwTriggerCondition& condition) { m_EditCondition.CopyFrom(condition); }
    void SetEditAction(const CTwTriggerAction& action) { m_EditAction.CopyFrom(action); }
    void ApplyEditCondition(CTwTriggerBase* pTrigger, int i);
    void ApplyEditAction(CTwTriggerBase* pTrigger, int i);

    // For the clipboard: variables and triggers that an item knows by their places stand in it by their names, and back. Those that are
    // not in the list become -1.
    void NameReferences(CTwTriggerItem& item) const;
    void FindReferences(CTwTriggerItem& item) const;

    // The sentence of the item's template, its slots unfilled.
    const char* FindSentence(const CTwTriggerItem& item) const;   // null: there is none
    void RefreshConditionText(CTwTriggerCondition* pCondition) const;
    void RefreshActionText(CTwTriggerAction* pAction) const;

    // Definition n; "" when there is none.
    const char* GetParamName(int n) const;
    const char* GetParamCaption(int n) const;

    /// The value takes type, control and position of the definition. false: unknown name, reported.
    bool InitParam(const char* szName, TWTriggerDefaultData* pValue) const;

    /// Adds a parameter for each slot of the sentence.
    void ParseSentenceParams(const char* szSentence, CTwTriggerItem* pItem) const;

    // "CON_VAR", "ACT_DELAY"; szOut holds at least 64 characters.
    static void GetConditionName(int nType, char* szOut);
    static void GetActionName(int nType, char* szOut);

    TWOwnedList<CTwTrigger> m_Triggers;
    TWOwnedList<CTwTriggerEvent> m_Events;
    TWOwnedList<CTwTriggerVariable> m_Variables;
    TWOwnedList<CTwTriggerCondition> m_ConditionTemplates;
    TWOwnedList<CTwTriggerAction> m_ActionTemplates;
    TWOwnedList<TWTriggerParamDef> m_ParamDefs;
    CTwTriggerBase m_CopiedItems;   // those copied last; what they refer to is followed, as in the triggers

private:
    void ResetEvents();
    void LoadParameterFile();
    void LoadCaptionFile();
    bool Parse(CTwDataStream& stream);
    void RefreshAllTexts() const;
    std::vector<std::string> ListNames(TRIGGER_REFERENCE kind) const;   // of triggers or variables

    bool IsReference(TRIGGER_REFERENCE kind, const CTwTriggerItem& item, const TWTriggerDefaultData& param) const;
    /// Calls the function with each parameter that refers to something of that kind, those of copied and edited items included.
    template <class Change>
    void ChangeReferences(TRIGGER_REFERENCE kind, Change change);
    template <class Renumber>
    void RenumberReferences(TRIGGER_REFERENCE kind, Renumber renumber);
    template <class Renumber>
    void RenumberTriggers(Renumber renumber);
    template <class Renumber>
    void RenumberTriggersIn(const CTwTrigger& trigger, Renumber renumber) const;
    template <class Test>
    std::vector<std::string> FindUsersOf(TRIGGER_REFERENCE kind, Test refers, const std::vector<int>& without) const;

    TWOwnedList<CTwTrigger> m_CopiedTriggers;
    std::vector<int> m_CopiedFrom;   // where they stand; -1: deleted
    CTwTriggerCondition m_EditCondition;
    CTwTriggerAction m_EditAction;
};

/// Place of the template for a type; -1: there is none.
template <class T>
int FindTemplate(const TWOwnedList<T>& templates, int nType)
{
    const auto found = std::find_if(templates.begin(), templates.end(), [=](const auto& p) { return p->m_nType == nType; });
    return found == templates.end() ? -1 : int(found - templates.begin());
}

/// The language of the user's texts on triggers, TwLANGUAGE_KOR or TwLANGUAGE_JPN; -1: there are none for him.
int GetTriggerLanguage();

/// The sentence with slot k, counted by its opening brackets, holding the text; other slots and all brackets stay. szOut holds
/// 1024 characters. A null text leaves the slot empty.
void FillSentenceSlot(char* szOut, const char* szSentence, int k, const char* szText);

/// The same, with the parameter's own text when szText is null.
void FormatTriggerSentenceParam(char* szOut, const char* szSentence, TWTriggerDefaultData* pParam, int k, const char* szText);
