/*
 * Keeps the triggers, events and variables of a map, reads and writes them as binary and lists
 * them as text, and holds the templates from which new conditions and actions are made. Items name
 * map things by text but know triggers and variables by their position, so insertions, deletions
 * and moves in those lists also renumber the parameters that refer to them. ChangeReferences is
 * the common path for this: it visits the items of triggers, events, copies and the two edited
 * items, and IsReference decides which parameters count. The definition lists are read once in the
 * constructor, parameters before captions, because the sentences of the templates look up their
 * slots among the parameter definitions.
 */
#include "TWTriggerManager.h"
#include "Parser.h"
#include "TWMapReport.h"
#include "TWTriggerTypes.h"
#include "TwLanguage.h"
#include "filesave.h"
#include "twfileio.h"
#include "twfilestream.h"
#include "twmemorystream.h"
#include "winfile.h"
#include "winsystem.h"

#include <algorithm>
#include <set>
#include <span>

// Written by Write and SaveText; Parse passes the number found in the file on to the Read of
// triggers and events, so a change of their layout needs a new number here.
static constexpr int FILE_VERSION = 1200;

// Parameter definitions must come first: LoadCaptionFile turns each sentence slot into a parameter
// through InitParam, which searches m_ParamDefs.
TWTriggerManager::TWTriggerManager(bool bTemplates)
{
    if (bTemplates) {
        LoadParameterFile();
        LoadCaptionFile();
    }
    ResetEvents();
}

// Templates and definitions stay, as they belong to the program's lists and not to the map.
void TWTriggerManager::Clear()
{
    m_Triggers.clear();
    // An empty row list drops the copied triggers together with m_CopiedFrom, whose positions
    // would otherwise point into the list just cleared.
    CopyTriggers({});
    m_CopiedItems.m_Conditions.clear();
    m_CopiedItems.m_Actions.clear();
    m_Variables.clear();
    ResetEvents();
}

// Events are a fixed set: entry n is the event with handle n, and there are EVENT_COUNT of them
// even when none has any items. Parse relies on this to read into existing events.
void TWTriggerManager::ResetEvents()
{
    m_Events.clear();
    for (int nHandle = 0; nHandle < CTwTriggerEvent::EVENT_COUNT; ++nHandle)
        m_Events.push_back(std::make_unique<CTwTriggerEvent>(nHandle));
}

// Files

bool TWTriggerManager::LoadBinary(const char* szPath)
{
    const CTwFileData file(szPath);
    if (!file)
        return false;
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    // Reading goes into a separate manager, so a file that breaks off halfway leaves this one
    // untouched. It has no templates, hence its items still lack their sentences after Parse.
    TWTriggerManager loaded(false);
    if (!loaded.Parse(stream)) {
        MapReport("The trigger file %s is damaged.", szPath);
        return false;
    }
    // From here on nothing can fail. The old triggers, events and variables are destroyed, so
    // pointers to them must not be kept across a load.
    m_Triggers = std::move(loaded.m_Triggers);
    m_Events = std::move(loaded.m_Events);
    m_Variables = std::move(loaded.m_Variables);
    if (!m_ConditionTemplates.empty() || !m_ActionTemplates.empty())   // else the user was told when the lists were read
        RefreshAllTexts();
    return true;
}

// Expects the order that Write produces: version, triggers, events, variables, each list behind
// its count. On false the lists may be partly filled, which is harmless only because LoadBinary
// throws the whole object away.
bool TWTriggerManager::Parse(CTwDataStream& stream)
{
    int nVersion = 0, nTriggers = 0, nEvents = 0, nVariables = 0;
    if (!stream.ReadValue(nVersion) || !stream.ReadValue(nTriggers) || nTriggers < 0)
        return false;
    // Nothing is reserved from the count; a count that is too high ends at the first entry that
    // can't be read.
    for (int i = 0; i < nTriggers; ++i)
        if (!m_Triggers.emplace_back(new CTwTrigger)->Read(stream, nVersion))
            return false;
    if (!stream.ReadValue(nEvents) || nEvents < 0)
        return false;
    for (int i = 0; i < nEvents; ++i) {
        // Takes the contents of an event beyond the known ones. It is read and dropped, because
        // skipping the read would leave the stream in front of that event and the variable count
        // would be taken from its bytes. When the file has fewer events than there are here, the
        // remaining ones stay as ResetEvents made them.
        CTwTriggerEvent unknown;
        const bool bKnown = i < int(m_Events.size());
        if (!bKnown)
            g_pfnMapReport("It is over index in eventlist");
        if (!(bKnown ? *m_Events[i] : unknown).Read(stream, nVersion))
            return false;
    }
    if (!stream.ReadValue(nVariables) || nVariables < 0)
        return false;
    for (int i = 0; i < nVariables; ++i)
        if (!m_Variables.emplace_back(new CTwTriggerVariable)->Read(stream))
            return false;
    // Bytes left over mean that the counts and the contents don't agree, so the file counts as
    // damaged.
    return stream.GetLeft() == 0;
}

// The dynamic type of the item chooses the list, since conditions and actions number their types
// separately and the same m_nType may occur in both. The result points into the template and is
// valid as long as that template is.
const char* TWTriggerManager::FindSentence(const CTwTriggerItem& item) const
{
    const bool bAction = dynamic_cast<const CTwTriggerAction*>(&item);
    const int n = bAction ? FindTemplate(m_ActionTemplates, item.m_nType) : FindTemplate(m_ConditionTemplates, item.m_nType);
    return n == -1 ? nullptr : bAction ? m_ActionTemplates[n]->m_szText : m_ConditionTemplates[n]->m_szText;
}

/// The sentence of the item's template; false: there is none.
static bool TakeText(const TWTriggerManager& manager, CTwTriggerItem& item)
{
    const char* szSentence = manager.FindSentence(item);
    // Also false when SetText refuses the sentence, so callers report that case in the same way as
    // a missing template.
    return szSentence && item.SetText(szSentence);
}

/// An item without a template keeps its text; one message names them all.
void TWTriggerManager::RefreshAllTexts() const
{
    // A set, so that a kind used by many items is named once. It sorts as text: "condition 10"
    // comes before "condition 2".
    std::set<std::string> unknown;
    const auto refresh = [&](const auto& owners) {
        for (const auto& pOwner : owners) {
            for (const auto& pCondition : pOwner->m_Conditions)
                if (!TakeText(*this, *pCondition))
                    unknown.insert("condition " + std::to_string(pCondition->m_nType));
            for (const auto& pAction : pOwner->m_Actions)
                if (!TakeText(*this, *pAction))
                    unknown.insert("action " + std::to_string(pAction->m_nType));
        }
    };
    refresh(m_Triggers);
    refresh(m_Events);
    std::string names;
    for (const std::string& name : unknown)
        names += (names.empty() ? "" : ", ") + name;
    if (!names.empty())
        MapReport("Not found in the lists of kinds: %s", names.c_str());
}

// The counterpart of Parse; both must change together, in the same order.
void TWTriggerManager::Write(CTwDataStream& stream)
{
    stream.WriteValue(FILE_VERSION);
    stream.WriteValue(int(m_Triggers.size()));
    for (const auto& pTrigger : m_Triggers)
        pTrigger->Write(stream);
    stream.WriteValue(int(m_Events.size()));
    for (const auto& pEvent : m_Events)
        pEvent->Write(stream);
    stream.WriteValue(int(m_Variables.size()));
    for (const auto& pVariable : m_Variables)
        pVariable->Write(stream);
}

bool TWTriggerManager::SaveBinary(const char* szPath)
{
    return TwSaveStream(szPath, [this](CTwDataStream& stream) { Write(stream); });
}

bool TWTriggerManager::SaveText(const char* szPath)
{
    // The whole listing is built in memory first, so the file is written in one go at the end.
    std::string text = "QUILLMARROW_TRIGGER_DATA\nFILE_VERSION " + std::to_string(FILE_VERSION) + "\n\n";
    text += "TRIGGER_COUNT\t" + std::to_string(m_Triggers.size()) + "\n";
    for (const auto& pTrigger : m_Triggers)
        pTrigger->WriteText(text);
    text += "\nEVENT_COUNT\t" + std::to_string(m_Events.size()) + "\n";
    for (const auto& pEvent : m_Events)
        pEvent->WriteText(text);
    text += "\nVARIABLE_COUNT\t" + std::to_string(m_Variables.size()) + "\n";
    for (const auto& pVariable : m_Variables)
        pVariable->WriteText(text);

    return SaveTextFile(szPath, text);
}

// Triggers and variables

template <class T>
static void Move(TWOwnedList<T>& list, int nFrom, int nTo)
{
    // Rotates only the stretch between the two places, so that nTo is the final position. With A B
    // C D E, moving 1 to 3 gives A C D B E; moving 3 to 1 gives A D B C E. Both numbers must be
    // valid positions in the list.
    const auto from = list.begin() + nFrom, to = list.begin() + nTo;
    if (nFrom < nTo)
        std::rotate(from, from + 1, to + 1);
    else
        std::rotate(to, from, from + 1);
}

// Appending shifts no position, so no references need renumbering.
void TWTriggerManager::AddTrigger(const char* szName) { m_Triggers.emplace_back(new CTwTrigger)->SetName(szName); }

// From the old position in a list to the new one, after an entry was inserted, deleted or moved

static auto AfterInsertion(int i)
{
    // After an insertion at 3, position 2 stays 2 and 3 becomes 4. Negative numbers, which mean
    // deleted triggers or variables, pass unchanged here and in the two functions below.
    return [=](int n) { return n >= i ? n + 1 : n; };
}

static auto AfterDeletion(int i)
{
    // After the deletion of 3, position 3 becomes -1, 4 becomes 3 and 2 stays.
    return [=](int n) { return n == i ? -1 : n > i ? n - 1 : n; };
}

static auto AfterMove(int nFrom, int nTo)
{
    // Must describe the same shift as Move. For 1 to 3: 1 becomes 3, 2 becomes 1, 3 becomes 2. For
    // 3 to 1: 3 becomes 1, 1 becomes 2, 2 becomes 3. Positions outside the stretch stay.
    return [=](int n) { return n == nFrom ? nTo : n > nFrom && n <= nTo ? n - 1 : n < nFrom && n >= nTo ? n + 1 : n; };
}

// References

TRIGGER_REFERENCE FindNameReference(const char* szParam)
{
    // Several parameter names may lead to the same kind; the comparison is exact, including upper
    // and lower case.
    static constexpr struct
    {
        const char* szParam;
        TRIGGER_REFERENCE kind;
    } params[] = {{"AreaID", REFERENCE_AREA}, {"TroopID", REFERENCE_TROOP}, {"TargetTroopID", REFERENCE_TROOP},
                  {"PropID", REFERENCE_PROP}, {"GateID", REFERENCE_PROP},   {"PathID", REFERENCE_PATH}};
    for (const auto& param : params)
        if (strcmp(param.szParam, szParam) == 0)
            return param.kind;
    return REFERENCE_NONE;
}

/// The list in which the parameter names a place.
static TRIGGER_REFERENCE FindPlaceReference(const CTwTriggerItem& item, const TWTriggerDefaultData& param)
{
    // Variables are recognized by the position of the parameter's definition, so the order of
    // definitions in the parameter file matters: VARIABLE_DEFINITION must remain the place of the
    // one for variables.
    if (param.m_nDefIndex == VARIABLE_DEFINITION)
        return REFERENCE_VARIABLE;
    // Only the first parameter of the three actions that switch or reset triggers holds a trigger.
    // It is recognized by its address, so param has to be the element of item.m_Params itself; a
    // copy of it would not be found to be a reference.
    const bool bTrigger =
        dynamic_cast<const CTwTriggerAction*>(&item) && &param == &item.m_Params[0] &&
        (item.m_nType == ACT_TRIGGER_ACTIVATE || item.m_nType == ACT_TRIGGER_DEACTIVATE || item.m_nType == ACT_TRIGGER_RESET);
    return bTrigger ? REFERENCE_TRIGGER : REFERENCE_NONE;
}

// Kinds known by position must be integers here. Once NameReferences has turned such a parameter
// into text, it is no longer a reference and renumbering leaves it alone.
bool TWTriggerManager::IsReference(TRIGGER_REFERENCE kind, const CTwTriggerItem& item, const TWTriggerDefaultData& param) const
{
    if (kind == REFERENCE_VARIABLE || kind == REFERENCE_TRIGGER)
        return param.IsInteger() && FindPlaceReference(item, param) == kind;
    // Without the list of definitions any text may be a name.
    return param.IsString() && (m_ParamDefs.empty() || FindNameReference(GetParamName(param.m_nDefIndex)) == kind);
}

template <class Owner>
static std::vector<CTwTriggerItem*> ListItems(const Owner& owner)
{
    // Conditions first, then actions. The pointers are borrowed and become invalid when the owner
    // removes an item.
    std::vector<CTwTriggerItem*> items;
    for (const auto& pCondition : owner.m_Conditions)
        items.push_back(pCondition.get());
    for (const auto& pAction : owner.m_Actions)
        items.push_back(pAction.get());
    return items;
}

template <class Change>
void TWTriggerManager::ChangeReferences(TRIGGER_REFERENCE kind, Change change)
{
    // The copied and edited items are outside the three lists but refer to the same map. If they
    // were left out, pasting or applying them after a deletion would bring back old positions.
    std::vector<CTwTriggerItem*> items = ListItems(m_CopiedItems);
    items.push_back(&m_EditCondition);
    items.push_back(&m_EditAction);
    const auto add = [&](const auto& owners) {
        for (const auto& pOwner : owners)
            for (CTwTriggerItem* pItem : ListItems(*pOwner))
                items.push_back(pItem);
    };
    add(m_Triggers);
    add(m_CopiedTriggers);
    add(m_Events);
    // All pointers are collected before the first call, so change may alter the parameter it gets
    // but must not add or remove items, triggers or events.
    for (CTwTriggerItem* pItem : items)
        for (TWTriggerDefaultData& param : pItem->m_Params)
            if (IsReference(kind, *pItem, param))
                change(param);
}

template <class Renumber>
void TWTriggerManager::RenumberReferences(TRIGGER_REFERENCE kind, Renumber renumber)
{
    ChangeReferences(kind, [&](TWTriggerDefaultData& param) { param.SetInt(renumber(param.GetInt())); });
}

/// After a change of the list of triggers.
template <class Renumber>
void TWTriggerManager::RenumberTriggers(Renumber renumber)
{
    RenumberReferences(REFERENCE_TRIGGER, renumber);
    // The rows from which triggers were copied are positions too. They follow each change, so that
    // DeleteTrigger can still tell whether the trigger it removes was copied.
    for (int& nTrigger : m_CopiedFrom)
        nTrigger = renumber(nTrigger);
}

template <class Renumber>
void TWTriggerManager::RenumberTriggersIn(const CTwTrigger& trigger, Renumber renumber) const
{
    // Changes one trigger only, unlike RenumberReferences. The trigger is const, but the items it
    // owns are not, so their parameters can be set.
    for (CTwTriggerItem* pItem : ListItems(trigger))
        for (TWTriggerDefaultData& param : pItem->m_Params)
            if (IsReference(REFERENCE_TRIGGER, *pItem, param))
                param.SetInt(renumber(param.GetInt()));
}

// The numbers come from GetTextNumber, the same that RenameReferences compares with its list of
// others. Texts in copied and edited items are included.
std::vector<int> TWTriggerManager::FindTexts(TRIGGER_REFERENCE kind, const char* szName)
{
    std::vector<int> numbers;
    ChangeReferences(kind, [&](const TWTriggerDefaultData& param) {
        if (param.GetString() && strcmp(param.GetString(), szName) == 0)
            numbers.push_back(param.GetTextNumber());
    });
    return numbers;
}

int TWTriggerManager::RenameReferences(int nKind, const char* szOld, const char* szNew, const std::vector<int>& others)
{
    // Triggers and variables lie above REFERENCE_PATH and are refused: items know them by
    // position, so a new name of theirs changes no reference.
    if (nKind < REFERENCE_AREA || nKind > REFERENCE_PATH)
        return 0;
    if (*szOld)   // else it names nothing yet
        ChangeReferences(TRIGGER_REFERENCE(nKind), [&](TWTriggerDefaultData& param) {
            // A parameter can hold the old name and still mean another thing that shared it; the
            // text number tells the two apart where the name can't.
            const bool bOther = std::find(others.begin(), others.end(), param.GetTextNumber()) != others.end();
            if (param.GetString() && strcmp(param.GetString(), szOld) == 0 && !bOther)
                param.RenameText(szNew);
        });
    return 1;
}

std::vector<std::string> TWTriggerManager::ListNames(TRIGGER_REFERENCE kind) const
{
    std::vector<std::string> names;
    // Any kind but REFERENCE_TRIGGER yields the variables, so callers have to sort out
    // REFERENCE_NONE before.
    if (kind == REFERENCE_TRIGGER)
        for (const auto& pTrigger : m_Triggers)
            names.emplace_back(pTrigger->m_szName);
    else
        for (const auto& pVariable : m_Variables)
            names.emplace_back(pVariable->GetName());
    return names;
}

/// A place and what stands there, as far as a text parameter holds it.
static std::string DescribePlace(int n, const std::string& name)
{
    char szText[TWTriggerDefaultData::MAX_TEXT + 1];
    // The number stands in front, so it survives when a long name is cut off. Entry 3 with the
    // name "Gate" becomes "3 Gate".
    CopyText(szText, sizeof szText, (std::to_string(n) + ' ' + name).c_str());
    return szText;
}

void TWTriggerManager::NameReferences(CTwTriggerItem& item) const
{
    for (TWTriggerDefaultData& param : item.m_Params) {
        const TRIGGER_REFERENCE kind = FindPlaceReference(item, param);
        if (kind == REFERENCE_NONE || !param.IsInteger())
            continue;
        const std::vector<std::string> names = ListNames(kind);
        const int n = param.GetInt();
        // A position that is not in the list, such as -1 for a deleted one, has no name to give;
        // the parameter stays an integer, and FindReferences then passes over it.
        if (n < 0 || n >= int(names.size()))
            continue;
        param.SetType(TWTriggerDefaultData::TW_TG_TYPE_STRING);
        param.SetString(DescribePlace(n, names[n]).c_str());
    }
}

// The reverse of NameReferences, possibly after the lists have changed in between. Parameters that
// are still integers are left as they are.
void TWTriggerManager::FindReferences(CTwTriggerItem& item) const
{
    for (TWTriggerDefaultData& param : item.m_Params) {
        const TRIGGER_REFERENCE kind = FindPlaceReference(item, param);
        if (kind == REFERENCE_NONE || !param.IsString())
            continue;
        const std::string place = param.GetString() ? param.GetString() : "";
        const std::vector<std::string> names = ListNames(kind);
        const int nOld = atoi(place.c_str());
        // Describes the candidate with the old number, so in effect only the names are compared,
        // and a name cut off on copying is cut off here in the same way. "3 Gate" therefore also
        // matches a "Gate" that now stands at 5.
        const auto isMeant = [&](const std::string& name) { return DescribePlace(nOld, name) == place; };
        const auto found = std::find_if(names.begin(), names.end(), isMeant);
        // With "Gate" at both 1 and 3, "3 Gate" keeps 3, whereas the search alone would give 1.
        // When entry 3 has another name by now, the first match counts, and without a match the
        // result is -1.
        const bool bStays = nOld >= 0 && nOld < int(names.size()) && isMeant(names[nOld]);   // others may have the same name
        param.SetType(TWTriggerDefaultData::TW_TG_TYPE_INT);
        param.SetInt(bStays ? nOld : found == names.end() ? -1 : int(found - names.begin()));
    }
}

template <class Test>
std::vector<std::string> TWTriggerManager::FindUsersOf(TRIGGER_REFERENCE kind, Test refers, const std::vector<int>& without) const
{
    const auto isUser = [&](const CTwTriggerBase& owner) {
        for (const CTwTriggerItem* pItem : ListItems(owner))
            for (const TWTriggerDefaultData& param : pItem->m_Params)
                if (IsReference(kind, *pItem, param) && refers(param))
                    return true;
        return false;
    };
    std::vector<std::string> users;
    // Positions in without are passed over as users, even if they refer to something sought.
    for (int i = 0; i < int(m_Triggers.size()); ++i)
        if (std::find(without.begin(), without.end(), i) == without.end() && isUser(*m_Triggers[i]))
            users.push_back(std::to_string(i) + " - " + m_Triggers[i]->m_szName);
    for (const auto& pEvent : m_Events)
        if (isUser(*pEvent))
            users.emplace_back(pEvent->GetName());
    return users;
}

std::vector<std::string> TWTriggerManager::FindUsers(TRIGGER_REFERENCE kind, const std::vector<std::string>& names) const
{
    const auto refers = [&](const TWTriggerDefaultData& param) {
        const char* szName = param.GetString();
        // An empty text refers to nothing, even if names contains an empty one.
        return szName && *szName && std::find(names.begin(), names.end(), szName) != names.end();
    };
    return FindUsersOf(kind, refers, {});
}

std::vector<std::string> TWTriggerManager::FindUsers(TRIGGER_REFERENCE kind, const std::vector<int>& places) const
{
    const auto refers = [&](const TWTriggerDefaultData& param) {
        return std::find(places.begin(), places.end(), param.GetInt()) != places.end();
    };
    // When triggers are asked about, they are not listed as users themselves: references among the
    // given triggers don't count, only those from other triggers and from events.
    return FindUsersOf(kind, refers, kind == REFERENCE_TRIGGER ? places : std::vector<int>());
}

// Changes of the lists

/// A copy that keeps what is disabled.
static std::unique_ptr<CTwTrigger> CopyWhole(const CTwTrigger& trigger)
{
    auto pCopy = std::make_unique<CTwTrigger>();
    pCopy->CopyFrom(trigger);
    // The flags are matched by position, which requires that CopyFrom gives the copy the same
    // items in the same order.
    for (size_t i = 0; i < trigger.m_Conditions.size(); ++i)
        pCopy->m_Conditions[i]->m_nDisabled = trigger.m_Conditions[i]->m_nDisabled;
    for (size_t i = 0; i < trigger.m_Actions.size(); ++i)
        pCopy->m_Actions[i]->m_nDisabled = trigger.m_Actions[i]->m_nDisabled;
    return pCopy;
}

void TWTriggerManager::InsertTrigger(int i, const CTwTrigger& trigger)
{
    // The copy is in the list before the renumbering, so its own references are shifted like the
    // others. They must therefore be positions from before the insertion.
    m_Triggers.insert(m_Triggers.begin() + i, CopyWhole(trigger));
    RenumberTriggers(AfterInsertion(i));
}

/// By these numbers downwards the copied triggers know those of them that were deleted since, to find them when they are pasted.
static constexpr int FIRST_COPY = -2;

void TWTriggerManager::DeleteTrigger(int i)
{
    // The trigger goes first, so its own references need no care.
    m_Triggers.erase(m_Triggers.begin() + i);
    const auto copied = std::find(m_CopiedFrom.begin(), m_CopiedFrom.end(), i);
    // This has to happen before RenumberTriggers, which would turn the number into -1 and lose
    // which copy was meant. With rows 4 and 7 copied, deleting 7 finds entry 1, so references to 7
    // inside the copies become -2 - 1 = -3, while m_CopiedFrom becomes 4 and -1.
    for (size_t n = 0; copied != m_CopiedFrom.end() && n < m_CopiedTriggers.size(); ++n)
        RenumberTriggersIn(*m_CopiedTriggers[n],
                           [=, this](int nTrigger) { return nTrigger == i ? FIRST_COPY - int(copied - m_CopiedFrom.begin()) : nTrigger; });
    RenumberTriggers(AfterDeletion(i));
}

void TWTriggerManager::MoveTrigger(int nFrom, int nTo)
{
    Move(m_Triggers, nFrom, nTo);
    RenumberTriggers(AfterMove(nFrom, nTo));
}

void TWTriggerManager::CopyTriggers(const std::vector<int>& rows)
{
    m_CopiedTriggers.clear();
    // Entry n here is the origin of entry n in m_CopiedTriggers. DeleteTrigger and PasteTriggers
    // use the same n for both, so the two lists must be filled and emptied together.
    m_CopiedFrom = rows;
    for (const int nRow : rows)
        m_CopiedTriggers.push_back(CopyWhole(*m_Triggers[nRow]));
}

int TWTriggerManager::PasteTriggers(int i)
{
    const int nCount = int(m_CopiedTriggers.size());
    // Each insertion also renumbers the copies that are still to come, because ChangeReferences
    // visits m_CopiedTriggers. A reference to trigger 4, pasted with two copies at 2, thus ends at
    // 6, where that trigger now stands.
    for (int n = 0; n < nCount; ++n)
        InsertTrigger(i + n, *m_CopiedTriggers[n]);
    for (int n = i; n < i + nCount; ++n)
        RenumberTriggersIn(*m_Triggers[n], [=](int nTrigger) {
            // Resolves the numbers that DeleteTrigger left: pasted at 2, a reference of -3 gives
            // copy 1 and so position 3. For -1 and for real positions nCopy is negative, so they
            // stay. The copies keep their numbers and can be pasted again.
            const int nCopy = FIRST_COPY - nTrigger;
            return nCopy >= 0 && nCopy < nCount ? i + nCopy : nTrigger;
        });
    return nCount;
}

void TWTriggerManager::AddVariableDefault()
{
    CTwTriggerVariable& variable = *m_Variables.emplace_back(new CTwTriggerVariable);
    // The order of the names is the order of the values in m_Values, which is addressed by
    // constants such as DESCRIPTION. The value is appended even when InitParam doesn't find the
    // name, so the positions hold without definitions too.
    for (const char* szName : {"VariableName", "VariableType", "VariableVal", "VariableDesc"})
        InitParam(szName, &variable.m_Values.emplace_back());
    variable.m_Values[CTwTriggerVariable::DESCRIPTION].SetString("Desc : ");
}

void TWTriggerManager::InsertVariable(int i, const CTwTriggerVariable& variable)
{
    // The copy is complete before the list changes.
    auto copy = std::make_unique<CTwTriggerVariable>();
    copy->CopyValuesFrom(variable);
    m_Variables.insert(m_Variables.begin() + i, std::move(copy));
    RenumberReferences(REFERENCE_VARIABLE, AfterInsertion(i));
}

void TWTriggerManager::DeleteVariable(int i)
{
    RenumberReferences(REFERENCE_VARIABLE, AfterDeletion(i));
    m_Variables.erase(m_Variables.begin() + i);
}

void TWTriggerManager::MoveVariable(int nFrom, int nTo)
{
    Move(m_Variables, nFrom, nTo);
    RenumberReferences(REFERENCE_VARIABLE, AfterMove(nFrom, nTo));
}

// Templates

template <class T>
static const T* GetTemplate(const TWOwnedList<T>& list, int n)
{
    // The one check of template and definition numbers; null for those outside the list lets the
    // callers do nothing or return "".
    return n >= 0 && n < int(list.size()) ? list[n].get() : nullptr;
}

void TWTriggerManager::AddConditionFromTemplate(CTwTriggerBase* pTrigger, int n)
{
    if (const CTwTriggerCondition* pTemplate = GetTemplate(m_ConditionTemplates, n))
        pTrigger->AddCondition(*pTemplate);
}

void TWTriggerManager::AddActionFromTemplate(CTwTriggerBase* pTrigger, int n)
{
    if (const CTwTriggerAction* pTemplate = GetTemplate(m_ActionTemplates, n))
        pTrigger->AddAction(*pTemplate);
}

void TWTriggerManager::CopyConditionTemplate(CTwTriggerBase* pTrigger, int n, int i)
{
    const CTwTriggerCondition* pTemplate = GetTemplate(m_ConditionTemplates, n);
    if (!pTemplate)
        return;
    CTwTriggerCondition& condition = *pTrigger->m_Conditions[i];
    // CopyFrom takes over the template's contents, but the group belongs to the place in the
    // trigger, so it is put back afterwards. Unlike n, i is not checked and must be an existing
    // condition.
    const int nGroup = condition.m_nGroup;
    condition.CopyFrom(*pTemplate);
    condition.m_nGroup = nGroup;
}

void TWTriggerManager::CopyActionTemplate(CTwTriggerBase* pTrigger, int n, int i)
{
    if (const CTwTriggerAction* pTemplate = GetTemplate(m_ActionTemplates, n))
        pTrigger->m_Actions[i]->CopyFrom(*pTemplate);
}

// The edited item is copied, not moved, so it can be applied more than once.
void TWTriggerManager::ApplyEditCondition(CTwTriggerBase* pTrigger, int i) { pTrigger->m_Conditions[i]->CopyFrom(m_EditCondition); }

void TWTriggerManager::ApplyEditAction(CTwTriggerBase* pTrigger, int i) { pTrigger->m_Actions[i]->CopyFrom(m_EditAction); }

void TWTriggerManager::RefreshConditionText(CTwTriggerCondition* pCondition) const
{
    // Reports each failure at once, which suits a single item; for a whole map RefreshAllTexts
    // gathers them into one message.
    if (!TakeText(*this, *pCondition))
        g_pfnMapReport("Not found condition index");
}

void TWTriggerManager::RefreshActionText(CTwTriggerAction* pAction) const
{
    if (!TakeText(*this, *pAction))
        g_pfnMapReport("Not found action index");
}

const char* TWTriggerManager::GetParamName(int n) const
{
    const TWTriggerParamDef* pDefinition = GetTemplate(m_ParamDefs, n);
    return pDefinition ? pDefinition->GetName() : "";
}

const char* TWTriggerManager::GetParamCaption(int n) const
{
    const TWTriggerParamDef* pDefinition = GetTemplate(m_ParamDefs, n);
    return pDefinition ? pDefinition->GetCaption() : "";
}

// On false the value is untouched.
bool TWTriggerManager::InitParam(const char* szName, TWTriggerDefaultData* pValue) const
{
    for (size_t i = 0; i < m_ParamDefs.size(); ++i)
        if (strcmp(m_ParamDefs[i]->GetName(), szName) == 0) {
            pValue->SetType(m_ParamDefs[i]->GetType());
            pValue->SetCtrlType(m_ParamDefs[i]->GetCtrlType());
            // The position in m_ParamDefs is what ties a value to its definition later on, for its
            // name, its caption and the recognition of variables.
            pValue->m_nDefIndex = int(i);
            return true;
        }
    if (!m_ParamDefs.empty())   // else the user was told when the list was read
        MapReport("(%s) This Parameter didn't register.", szName);
    return false;
}

void TWTriggerManager::ParseSentenceParams(const char* szSentence, CTwTriggerItem* pItem) const
{
    bool bInSlot = false;
    std::string name;
    for (const char* p = szSentence; *p; ++p) {
        if (*p == '[') {
            // Only a bracket followed by an ASCII character opens a slot. The cast is needed
            // because a plain char may be signed, and then bytes from 128 up would be negative and
            // pass the test.
            bInSlot |= p[1] != 0 && BYTE(p[1]) < 128;
        } else if (*p == ']') {
            TWTriggerDefaultData value;
            // The text between the brackets is the name of a definition: "[TroopID]" adds one
            // parameter with its type and control. The order of the slots becomes the order in
            // m_Params.
            if (InitParam(name.c_str(), &value))
                pItem->AddParam(value);
            bInSlot = false;
            name.clear();
        } else if (bInSlot) {
            name += *p;
        }
    }
}

/// The tokens of a definition file in "data" of the current directory. The parser has told why, when it cannot be read.
static bool ParseDefinitionFile(const char* szFile, CTokenList& list)
{
    CParser parser;
    parser.Initialize(true);
    parser.SetCodePage(CTwLanguage::GetFileCodePage(szFile));
    if (!parser.ParseFile((GetCurrentFolder() + "\\data\\").c_str(), szFile, list))
        return false;
    // Headers and macros are resolved in the token list itself, so the loaders see only the
    // finished tokens.
    if (parser.ProcessHeaders(list) && parser.ProcessMacros(list))
        return true;
    g_pfnMapReport("Parameter file not found");
    return false;
}

static int FindWord(std::initializer_list<const char*> words, const char* szWord)
{
    const auto ppFound = std::find_if(words.begin(), words.end(), [&](const char* sz) { return strcmp(sz, szWord) == 0; });
    // The position is the result, and LoadParameterFile passes it on as a type or control number,
    // so the order of the words in its calls carries meaning.
    return ppFound == words.end() ? -1 : int(ppFound - words.begin());
}

void TWTriggerManager::LoadParameterFile()
{
    CTokenList list;
    if (!ParseDefinitionFile("TWTriggerParameter.txt", list))
        return;
    auto pDefinition = std::make_unique<TWTriggerParamDef>();
    for (auto token = list.begin(); token != list.end(); ++token) {
        const int nWord = FindWord({"PARAMETER_NAME", "PARAMETER_CAPTION", "PARAMETER_DAYA_TYPE", "PARAMETER_CTRL_TYPE"}, token->GetText());
        if (nWord < 0)
            continue;
        // Each keyword takes the next token as its value. When the file ends behind a keyword, the
        // definitions completed so far remain.
        if (++token == list.end())
            return;
        const std::string text = token->GetText();
        if (nWord == 0) {
            // A name starts afresh, so caption or type given before it don't carry over, and a
            // definition that never got its control line is dropped.
            pDefinition = std::make_unique<TWTriggerParamDef>();
            pDefinition->SetName(text.c_str());
        } else if (nWord == 1) {
            pDefinition->SetCaption(text.c_str());
        } else if (nWord == 2) {
            const int nType = FindWord({"TW_TG_TYPE_INT", "TW_TG_TYPE_FLOAT", "TW_TG_TYPE_STRING"}, text.c_str());
            if (nType >= 0)
                pDefinition->SetType(nType);
        } else {
            const int nControl = FindWord({"TW_TG_CTRL_EDIT", "TW_TG_CTRL_COMBOBOX"}, text.c_str());
            if (nControl >= 0)
                pDefinition->SetCtrlType(nControl);
            // The control line completes a definition, even with an unknown control word, so it
            // must be the last of its block. The place in this list becomes m_nDefIndex.
            m_ParamDefs.push_back(std::move(pDefinition));
            pDefinition = std::make_unique<TWTriggerParamDef>();
        }
    }
}

#define TW_NAME(name) #name,
// The place of a name in these tables is its type number: AddTemplate searches here for m_nType,
// and GetConditionName and GetActionName go the other way.
static const char* const CONDITION_NAMES[] = {TW_TRIGGER_CONDITIONS(TW_NAME)};
static const char* const ACTION_NAMES[] = {TW_TRIGGER_ACTIONS(TW_NAME)};
#undef TW_NAME

/// Adds a template of the kind that the word before its sentence names. false: unknown, then its place counts. An overlong sentence
/// leaves it without one.
template <class T>
static bool AddTemplate(TWOwnedList<T>& templates, std::span<const char* const> names, const std::string& word, const char* szSentence,
                        const TWTriggerManager& manager)
{
    const auto name = std::find(names.begin(), names.end(), word);
    T& item = *templates.emplace_back(new T);
    item.m_nTemplate = int(templates.size()) - 1;
    // An unknown word still gets a template, with its place as type: as the sixth entry it gets
    // type 5. The entries behind it thus keep their places.
    item.m_nType = name == names.end() ? item.m_nTemplate : int(name - names.begin());
    // The sentence serves as the caption until a CAPTION entry replaces it.
    item.SetCaption(szSentence);
    if (item.SetText(szSentence))
        manager.ParseSentenceParams(szSentence, &item);
    return name != names.end();
}

int GetTriggerLanguage()
{
    constexpr int nJapaneseEras = 3, nKoreanEras = 5;
    char szCalendar[8] = "";
    GetLocaleInfoA(LOCALE_USER_DEFAULT, LOCALE_IOPTIONALCALENDAR, szCalendar, sizeof szCalendar);
    // The user's language is judged by the optional calendar of his locale: 3 gives Japanese, 5
    // Korean, and another one, such as 1 for the Gregorian calendar, gives -1.
    const int nCalendar = atoi(szCalendar);
    return nCalendar == nJapaneseEras ? TwLANGUAGE_JPN : nCalendar == nKoreanEras ? TwLANGUAGE_KOR : -1;
}

void TWTriggerManager::LoadCaptionFile()
{
    const int nLanguage = GetTriggerLanguage();
    // Without a list there are no templates, and FindSentence then returns null for every item.
    if (nLanguage == -1) {
        g_pfnMapReport("Programe cannot support language current OS.");
        return;
    }
    const char* szFile = nLanguage == TwLANGUAGE_KOR ? "TWConditionActionList_KOR.txt" : "TWConditionActionList_JPN.txt";
    CTokenList list;
    if (!ParseDefinitionFile(szFile, list))
        return;

    enum
    {
        NONE,
        CONDITIONS,
        ACTIONS
    } section = NONE;
    // The file is a sequence of a word and then its text. The word waits here until the string
    // comes; unknown collects names for one message at the end.
    std::string word, unknown;   // before the text
    for (const CToken& token : list) {
        if (!token.IsString()) {
            word = token.GetText();
            // Other words leave the section as it is, so it lasts until the next START word.
            section = word == "START_CONDITIONS" ? CONDITIONS : word == "START_ACTIONS" ? ACTIONS : section;
            continue;
        }
        const std::string text = FromUtf8(ToUtf8(token.GetString(), CTwLanguage::GetFileCodePage(szFile)));   // as windows show it
        const char* szText = text.c_str();
        if (word == "CAPTION") {
            // A caption belongs to the template added last in this section; before the first one
            // there is nothing to attach it to, and back() must not be called on an empty list.
            if (section == CONDITIONS && !m_ConditionTemplates.empty())
                m_ConditionTemplates.back()->SetCaption(szText);
            else if (section == ACTIONS && !m_ActionTemplates.empty())
                m_ActionTemplates.back()->SetCaption(szText);
        } else if (!word.empty() && section == CONDITIONS) {
            unknown += AddTemplate(m_ConditionTemplates, CONDITION_NAMES, word, szText, *this) ? "" : " " + word;
        } else if (!word.empty() && section == ACTIONS) {
            unknown += AddTemplate(m_ActionTemplates, ACTION_NAMES, word, szText, *this) ? "" : " " + word;
        }
        // Each word serves for one string; a second string in a row has no word and is ignored.
        word.clear();
    }
    if (!word.empty())
        unknown += " " + word;   // the file breaks off behind it
    if (!unknown.empty())
        MapReport("The list of conditions and actions has unknown names:%s", unknown.c_str());
}

// Names

void TWTriggerManager::GetConditionName(int nType, char* szOut)
{
    // The range is checked because types come from files and from AddTemplate, which may assign
    // numbers of its own.
    strcpy(szOut, nType >= 0 && nType < CONDITION_COUNT ? CONDITION_NAMES[nType] : "CONDITION_NONAME");
}

void TWTriggerManager::GetActionName(int nType, char* szOut)
{
    strcpy(szOut, nType >= 0 && nType < ACTION_COUNT ? ACTION_NAMES[nType] : "ACTION_NONAME");
}

void FillSentenceSlot(char* szOut, const char* szSentence, int k, const char* szText)
{
    // Working on a copy allows szOut and szSentence to be the same buffer, so slots can be filled
    // one after another in place.
    std::string filled = szSentence;
    size_t nSlot = filled.find('[');
    // Slots count from 0. In "If [A] is [B]" slot 1 opens at index 10 and closes at 12, so one
    // character at 11 is replaced, and "5" gives "If [A] is [5]". When there is no slot k, the
    // sentence is copied unchanged.
    for (int i = 0; i < k && nSlot != std::string::npos; ++i)
        nSlot = filled.find('[', nSlot + 1);
    if (nSlot != std::string::npos) {
        const size_t nEnd = filled.find(']', nSlot);
        // Without a closing bracket the slot reaches to the end of the sentence.
        filled.replace(nSlot + 1, nEnd == std::string::npos ? nEnd : nEnd - nSlot - 1, szText ? szText : "");
    }
    CopyText(szOut, sizeof CTwTriggerItem::m_szText, filled.c_str());
}

void FormatTriggerSentenceParam(char* szOut, const char* szSentence, TWTriggerDefaultData* pParam, int k, const char* szText)
{
    // pParam is used only when szText is null, so it may be null otherwise.
    FillSentenceSlot(szOut, szSentence, k, szText ? szText : pParam->ToText());
}
