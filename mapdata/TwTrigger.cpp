/*
 * Holds a mission's triggers, events and variables and moves them between memory, the versioned
 * trigger file, a text listing and flat clipboard blocks. An item carries a type, a sentence and
 * its parameters; triggers and events own lists of conditions and actions and pass a read or write
 * down to them, conditions first. The reading and writing methods are pairs, so a field added to
 * one needs the same place in the other. Readers return false, or 0 for blocks, on damaged input,
 * and the object may then be partly filled.
 */
#include "TwTrigger.h"
#include "TWTriggerManager.h"
#include "twdatastream.h"
#include "wintext.h"

#include <cstdio>

namespace {

// Files below 1100 carry no disabled flag, so a version 1099 item ends after its template and
// keeps the flag it had, 0 for a new one.
constexpr int FIRST_VERSION_WITH_DISABLED = 1100;
// An item without parameters still has its type, its count and its template, 4 bytes each.
constexpr DWORD SMALLEST_ITEM = 12;    // bytes of an item in a file
constexpr DWORD SMALLEST_VALUE = 12;   // and of a value

// SIZE is deduced from the array and includes the terminator, so a field of 128 takes 127
// characters. The text must not lie in the field itself, because the field is cleared before the
// copy.
template <size_t SIZE>
bool SetField(char (&szField)[SIZE], const char* szText)
{
    if (strlen(szText) >= SIZE)
        return false;
    // Whole fields go into files and blocks, so the rest of a longer earlier text must not stay
    // behind the new one.
    memset(szField, 0, SIZE);
    strcpy(szField, szText);
    return true;
}

// Checks a count against the bytes that are left before anyone allocates for it. With 100 bytes
// left and a smallest size of 12, a count of 8 passes and 9 fails.
bool ReadCount(CTwDataStream& stream, DWORD nSmallest, int& nCount)
{
    return stream.ReadValue(nCount) && nCount >= 0 && DWORD(nCount) <= stream.GetLeft() / nSmallest;
}

void AppendLine(std::string& text, const char* szWord, int nValue) { text += std::string(szWord) + "\t" + std::to_string(nValue) + "\n"; }

void AppendLine(std::string& text, const char* szWord, const char* szValue) { text += std::string(szWord) + "\t\"" + szValue + "\"\n"; }

// Replaces the list. A bad count leaves the old entries alone, but a failure further on leaves the
// entries read so far, including the one that failed.
template <class T>
bool ReadList(CTwDataStream& stream, int nVersion, TWOwnedList<T>& list)
{
    int nCount = 0;
    if (!ReadCount(stream, SMALLEST_ITEM, nCount))
        return false;
    list.clear();
    // The new entry joins the list before it is read, so the list owns it even when Read fails.
    for (int i = 0; i < nCount; ++i)
        if (!list.emplace_back(new T)->Read(stream, nVersion))
            return false;
    return true;
}

template <class T>
void WriteList(CTwDataStream& stream, const TWOwnedList<T>& list)
{
    stream.WriteValue(int(list.size()));
    for (const auto& pItem : list)
        pItem->Write(stream);
}

// Puts a copy before position i, where i runs from 0 to the size of the list. The copy is made
// with CopyFrom, so what that leaves out, such as the disabled flag, starts at its default.
template <class T>
void Insert(TWOwnedList<T>& list, int i, const T& item)
{
    auto copy = std::make_unique<T>();
    copy->CopyFrom(item);
    list.insert(list.begin() + i, std::move(copy));
}

}

bool CTwTriggerItem::SetText(const char* szText) { return SetField(m_szText, szText); }

bool CTwTriggerItem::SetCaption(const char* szText) { return SetField(m_szCaption, szText); }

// nSize counts the terminator: a sentence of 5 characters needs 6. When it does not fit, szOut is
// left as it was.
bool CTwTriggerItem::GetText(char* szOut, int nSize) const
{
    if (int(strlen(m_szText)) >= nSize)
        return false;
    strcpy(szOut, m_szText);
    return true;
}

void CTwTriggerItem::AddParam(const TWTriggerDefaultData& value) { m_Params.emplace_back().CopyFrom(value); }

void CTwTriggerItem::CopyContent(const CTwTriggerItem& other)
{
    // Copying onto itself would clear the sentence before reading it and then empty the
    // parameters.
    if (this == &other)
        return;
    m_nType = other.m_nType;
    m_nTemplate = other.m_nTemplate;
    SetText(other.m_szText);
    ClearParams();
    for (const TWTriggerDefaultData& param : other.m_Params)
        AddParam(param);
}

// The order is type, count, parameters, template, then the flag if the version has it. Derived
// classes append their own fields after this.
bool CTwTriggerItem::Read(CTwDataStream& stream, int nVersion)
{
    int nParams = 0;
    if (!stream.ReadValue(m_nType) || !ReadCount(stream, SMALLEST_VALUE, nParams))
        return false;
    // Old parameters are replaced by fresh ones, so nothing from an earlier read shows through.
    m_Params.assign(nParams, {});
    for (TWTriggerDefaultData& param : m_Params)
        if (!param.Read(stream))
            return false;
    return stream.ReadValue(m_nTemplate) && (nVersion < FIRST_VERSION_WITH_DISABLED || stream.ReadValue(m_nDisabled));
}

// Writes the layout of the newest version, with the disabled flag, so the file's version must be
// at least FIRST_VERSION_WITH_DISABLED for Read to stay in step.
void CTwTriggerItem::Write(CTwDataStream& stream)
{
    stream.WriteValue(m_nType);
    stream.WriteValue(int(m_Params.size()));
    for (TWTriggerDefaultData& param : m_Params)
        param.Write(stream, false);
    stream.WriteValue(m_nTemplate);
    stream.WriteValue(m_nDisabled);
}

// A block: type, sentence, caption, count of parameters, the parameters, template.
static constexpr int BLOCK_HEAD_SIZE = 4 + 2 * 1024 + 4;

// The head is 4 + 2048 + 4 = 2056 bytes and the template adds 4, so an item without parameters
// takes 2060.
int CTwTriggerItem::GetBlockSize() const { return BLOCK_HEAD_SIZE + int(m_Params.size()) * TWTriggerDefaultData::BLOCK_SIZE + 4; }

// The caller provides at least GetBlockSize() bytes; nothing here checks the room.
void CTwTriggerItem::ToBlock(BYTE* pBlock) const
{
    const int nParams = int(m_Params.size());
    memcpy(pBlock, &m_nType, 4);
    memcpy(pBlock + 4, m_szText, sizeof m_szText);
    memcpy(pBlock + 4 + sizeof m_szText, m_szCaption, sizeof m_szCaption);
    // The count is the last field of the head, at offset 2052, where FromBlock looks for it before
    // it takes anything else.
    memcpy(pBlock + BLOCK_HEAD_SIZE - 4, &nParams, 4);
    BYTE* pParam = pBlock + BLOCK_HEAD_SIZE;
    for (const TWTriggerDefaultData& param : m_Params) {
        param.ToBlock(pParam);
        pParam += TWTriggerDefaultData::BLOCK_SIZE;
    }
    memcpy(pParam, &m_nTemplate, 4);
}

// Checks the size and count before changing any member, so a result of 0 leaves the item as it
// was. The result is also the distance to whatever follows the block.
int CTwTriggerItem::FromBlock(const BYTE* pBlock, size_t nLeft)
{
    int nParams = 0;
    if (nLeft < BLOCK_HEAD_SIZE + 4)
        return 0;
    memcpy(&nParams, pBlock + BLOCK_HEAD_SIZE - 4, 4);
    // The check above keeps the subtraction from wrapping, and dividing instead of multiplying the
    // count avoids an overflow.
    if (nParams < 0 || size_t(nParams) > (nLeft - BLOCK_HEAD_SIZE - 4) / TWTriggerDefaultData::BLOCK_SIZE)
        return 0;
    memcpy(&m_nType, pBlock, 4);
    // The last byte of the field is not copied. It stays 0 from the initializer, so the sentence
    // ends even when the block has no terminator.
    memcpy(m_szText, pBlock + 4, sizeof m_szText - 1);
    memcpy(m_szCaption, pBlock + 4 + sizeof m_szText, sizeof m_szCaption - 1);
    m_Params.assign(nParams, {});
    const BYTE* pParam = pBlock + BLOCK_HEAD_SIZE;
    for (TWTriggerDefaultData& param : m_Params) {
        param.FromBlock(pParam);
        pParam += TWTriggerDefaultData::BLOCK_SIZE;
    }
    memcpy(&m_nTemplate, pParam, 4);
    return GetBlockSize();
}

void CTwTriggerItem::WriteParamsText(std::string& text) const
{
    text += "\"" + std::string(m_szText) + "\"\n";
    for (const TWTriggerDefaultData& param : m_Params)
        param.WriteText(text);
    text += "\n";
}

// The group is copied here because CopyContent leaves it out, being shared with actions.
void CTwTriggerCondition::CopyFrom(const CTwTriggerCondition& other)
{
    m_nGroup = other.m_nGroup;
    CopyContent(other);
}

// The group follows the complete base item, so it comes after the disabled flag in versions that
// have one.
bool CTwTriggerCondition::Read(CTwDataStream& stream, int nVersion)
{
    return CTwTriggerItem::Read(stream, nVersion) && stream.ReadValue(m_nGroup);
}

void CTwTriggerCondition::Write(CTwDataStream& stream)
{
    CTwTriggerItem::Write(stream);
    stream.WriteValue(m_nGroup);
}

void CTwTriggerCondition::WriteText(std::string& text) const
{
    char szName[64], szLine[256];
    TWTriggerManager::GetConditionName(m_nType, szName);
    // The word PARAM_COUNT is followed by the count, the template and the group; the line of an
    // action stops at the template.
    snprintf(szLine, sizeof szLine, "%s %d PARAM_COUNT %d %d %d\n", szName, m_nType, int(m_Params.size()), m_nTemplate, m_nGroup);
    text += szLine;
    WriteParamsText(text);
}

void CTwTriggerAction::WriteText(std::string& text) const
{
    char szName[64], szLine[256];
    TWTriggerManager::GetActionName(m_nType, szName);
    snprintf(szLine, sizeof szLine, "%s %d PARAM_COUNT %d %d\n", szName, m_nType, int(m_Params.size()), m_nTemplate);
    text += szLine;
    WriteParamsText(text);
}

void CTwTriggerBase::AddCondition(const CTwTriggerCondition& condition) { Insert(m_Conditions, int(m_Conditions.size()), condition); }

// The new condition keeps the group it came with. Inserting at 1 into groups 0, 1, -1, 3 leaves
// the 0, turns the later ones into 2, -1, 4, and so keeps ungrouped conditions ungrouped.
void CTwTriggerBase::InsertCondition(int i, const CTwTriggerCondition& condition)
{
    Insert(m_Conditions, i, condition);
    for (size_t nLater = i + 1; nLater < m_Conditions.size(); ++nLater)
        if (m_Conditions[nLater]->m_nGroup != -1)
            ++m_Conditions[nLater]->m_nGroup;
}

// i must be the index of an existing condition. The list owns the condition, so pointers to it end
// here.
void CTwTriggerBase::RemoveCondition(int i) { m_Conditions.erase(m_Conditions.begin() + i); }

void CTwTriggerBase::AddAction(const CTwTriggerAction& action) { Insert(m_Actions, int(m_Actions.size()), action); }

void CTwTriggerBase::InsertAction(int i, const CTwTriggerAction& action) { Insert(m_Actions, i, action); }

void CTwTriggerBase::RemoveAction(int i) { m_Actions.erase(m_Actions.begin() + i); }

// Conditions come first in the file. If they fail, the actions are not read and keep their old
// content.
bool CTwTriggerBase::ReadItems(CTwDataStream& stream, int nVersion)
{
    return ReadList(stream, nVersion, m_Conditions) && ReadList(stream, nVersion, m_Actions);
}

void CTwTriggerBase::WriteItems(CTwDataStream& stream)
{
    WriteList(stream, m_Conditions);
    WriteList(stream, m_Actions);
}

// Both counts are written even when they are 0, each ahead of its own items.
void CTwTriggerBase::WriteItemsText(std::string& text) const
{
    AppendLine(text, "CONDITION_COUNT", int(m_Conditions.size()));
    for (const auto& pCondition : m_Conditions)
        pCondition->WriteText(text);
    AppendLine(text, "ACTION_COUNT", int(m_Actions.size()));
    for (const auto& pAction : m_Actions)
        pAction->WriteText(text);
}

bool CTwTrigger::SetName(const char* szName) { return SetField(m_szName, szName); }

// Existing conditions and actions stay in front of the added copies. The copies come out enabled,
// since the disabled flag is not taken along.
void CTwTrigger::CopyFrom(const CTwTrigger& other)
{
    SetName(other.m_szName);
    for (const auto& pCondition : other.m_Conditions)
        AddCondition(*pCondition);
    for (const auto& pAction : other.m_Actions)
        AddAction(*pAction);
}

bool CTwTrigger::IsActive() const
{
    // Without this an empty trigger would fall through both loops and count as inactive.
    if (m_Conditions.empty() && m_Actions.empty())
        return true;
    for (const auto& pCondition : m_Conditions)
        if (pCondition->IsEnabled())
            return true;
    for (const auto& pAction : m_Actions)
        if (pAction->IsEnabled())
            return true;
    return false;
}

void CTwTrigger::SetAllDisabled(int nDisabled)
{
    for (const auto& pCondition : m_Conditions)
        pCondition->m_nDisabled = nDisabled;
    for (const auto& pAction : m_Actions)
        pAction->m_nDisabled = nDisabled;
}

bool CTwTrigger::Read(CTwDataStream& stream, int nVersion)
{
    // The name has a fixed size of 128 bytes, so a shorter rest cannot hold a trigger.
    if (stream.GetLeft() < sizeof m_szName)
        return false;
    stream.Read(m_szName, sizeof m_szName, 0);
    // The bytes come from the file as they are; this ends the name even if it fills the whole
    // field.
    m_szName[sizeof m_szName - 1] = 0;
    return ReadItems(stream, nVersion);
}

void CTwTrigger::Write(CTwDataStream& stream)
{
    stream.Write(m_szName, sizeof m_szName, 0);
    WriteItems(stream);
}

void CTwTrigger::WriteText(std::string& text) const
{
    AppendLine(text, "TRIGGER_NAME", m_szName);
    WriteItemsText(text);
}

// The handle is the index into the names. Read takes over whatever handle the file has, so the
// range is checked here.
const char* CTwTriggerEvent::GetName() const
{
    static const char* const names[EVENT_COUNT] = {"Activated when hero dies.", "Activated when mission ends."};
    return m_nHandle >= 0 && m_nHandle < EVENT_COUNT ? names[m_nHandle] : "";
}

bool CTwTriggerEvent::Read(CTwDataStream& stream, int nVersion)
{
    constexpr DWORD nOldNameSize = 508;   // older files kept the event's name behind a marker of 0
    int nMarker = 0;
    if (!stream.ReadValue(nMarker))
        return false;
    // With the marker at 0, 508 bytes are skipped and the handle follows. With another marker,
    // such as the -1 that Write puts there, the handle comes at once.
    if (nMarker == 0) {
        if (stream.GetLeft() < nOldNameSize)
            return false;
        stream.Seek(nOldNameSize, 1);
    }
    return stream.ReadValue(m_nHandle) && ReadItems(stream, nVersion);
}

void CTwTriggerEvent::Write(CTwDataStream& stream)
{
    stream.WriteValue(-1);
    stream.WriteValue(m_nHandle);
    WriteItems(stream);
}

void CTwTriggerEvent::WriteText(std::string& text) const
{
    AppendLine(text, "EVENT_NAME", GetName());
    AppendLine(text, "EVENT_HANDLE", m_nHandle);
    WriteItemsText(text);
}

void CTwTriggerVariable::AddValue(const TWTriggerDefaultData& value) { m_Values.emplace_back().CopyFrom(value); }

void CTwTriggerVariable::CopyValuesFrom(const CTwTriggerVariable& other)
{
    for (const TWTriggerDefaultData& value : other.m_Values)
        AddValue(value);
}

// A null string also becomes "", so callers can use the result without a check. The pointer
// belongs to the stored value.
const char* CTwTriggerVariable::GetName() const
{
    const char* szName = m_Values.empty() || !m_Values[NAME].IsString() ? nullptr : m_Values[NAME].GetString();
    return szName ? szName : "";
}

bool CTwTriggerVariable::Read(CTwDataStream& stream)
{
    int nValues = 0;
    // A variable has exactly four values, and GetName and WriteText index them by position, so
    // other counts are refused before the old values are replaced.
    if (!ReadCount(stream, SMALLEST_VALUE, nValues) || nValues != valueCount)
        return false;
    m_Values.assign(nValues, {});
    for (TWTriggerDefaultData& value : m_Values)
        if (!value.Read(stream))
            return false;
    return true;
}

void CTwTriggerVariable::Write(CTwDataStream& stream)
{
    stream.WriteValue(int(m_Values.size()));
    for (TWTriggerDefaultData& value : m_Values)
        value.Write(stream, true);
}

void CTwTriggerVariable::WriteText(std::string& text) const
{
    // An incomplete variable gives no line, as the indexes below need all four values.
    if (m_Values.size() < valueCount)
        return;
    const auto quote = [](const char* szText) { return "\"" + std::string(szText ? szText : "") + "\""; };
    const TWTriggerDefaultData& value = m_Values[VALUE];
    text += quote(m_Values[NAME].GetString()) + " " + std::to_string(m_Values[TYPE].GetInt()) + " " +
            quote(m_Values[DESCRIPTION].GetString()) + " " + value.GetTypeName() + " ";
    // ToText is called on a copy, which leaves the stored value untouched in this const method.
    TWTriggerDefaultData copy = value;
    // Strings are quoted; other values appear bare, or as nothing when they have no text.
    text += (value.IsString() ? quote(value.GetString()) : std::string(copy.ToText() ? copy.ToText() : "")) + "\n";
}

int CTwTriggerVariable::GetBlockSize() const { return 4 + int(m_Values.size()) * TWTriggerDefaultData::BLOCK_SIZE; }

void CTwTriggerVariable::ToBlock(BYTE* pBlock) const
{
    const int nValues = int(m_Values.size());
    memcpy(pBlock, &nValues, 4);
    for (int i = 0; i < nValues; ++i)
        m_Values[i].ToBlock(pBlock + 4 + i * TWTriggerDefaultData::BLOCK_SIZE);
}

// The same exact count as in Read is required. A refused block returns 0 and leaves the values
// unchanged.
int CTwTriggerVariable::FromBlock(const BYTE* pBlock, size_t nLeft)
{
    int nValues = 0;
    if (nLeft < 4)
        return 0;
    memcpy(&nValues, pBlock, 4);
    if (nValues != valueCount || size_t(nValues) > (nLeft - 4) / TWTriggerDefaultData::BLOCK_SIZE)
        return 0;
    m_Values.assign(nValues, {});
    for (int i = 0; i < nValues; ++i)
        m_Values[i].FromBlock(pBlock + 4 + i * TWTriggerDefaultData::BLOCK_SIZE);
    return GetBlockSize();
}
