#pragma once

#include "TWTriggerDefaultData.h"

#include <memory>
#include <vector>

template <class T>
using TWOwnedList = std::vector<std::unique_ptr<T>>;

/// A condition or an action: a sentence with a parameter for each of its slots.
class CTwTriggerItem
{
public:
    virtual ~CTwTriggerItem() = default;

    // At most 1023 characters. false: longer, and nothing changes.
    bool SetText(const char* szText);
    bool SetCaption(const char* szText);
    bool GetText(char* szOut, int nSize) const;   // false: does not fit

    bool IsEnabled() const { return m_nDisabled == 0; }
    void ToggleEnable() { m_nDisabled = !m_nDisabled; }

    void AddParam(const TWTriggerDefaultData& value);
    void ClearParams() { m_Params.clear(); }

    // In the trigger file.
    virtual bool Read(CTwDataStream& stream, int nVersion);
    virtual void Write(CTwDataStream& stream);

    // In the clipboard, without the disabled flag and the group.
    int GetBlockSize() const;
    void ToBlock(BYTE* pBlock) const;
    int FromBlock(const BYTE* pBlock, size_t nLeft);   // bytes read; 0: damaged

    std::vector<TWTriggerDefaultData> m_Params;
    int m_nType = -1;       // TRIGGER_CONDITION or TRIGGER_ACTION
    int m_nTemplate = -1;   // the template that it was made from
    int m_nDisabled = 0;
    int m_nGroup = -1;   // neighbouring conditions that have one are alternatives; actions have none
    char m_szText[1024] = {};
    char m_szCaption[1024] = {};   // of templates

protected:
    /// Type, template, sentence and parameters; the disabled flag and the caption stay.
    void CopyContent(const CTwTriggerItem& other);
    void WriteParamsText(std::string& text) const;
};

class CTwTriggerCondition : public CTwTriggerItem
{
public:
    void CopyFrom(const CTwTriggerCondition& other);
    bool Read(CTwDataStream& stream, int nVersion) override;
    void Write(CTwDataStream& stream) override;
    void WriteText(std::string& text) const;
};

class CTwTriggerAction : public CTwTriggerItem
{
public:
    void CopyFrom(const CTwTriggerAction& other) { CopyContent(other); }
    void WriteText(std::string& text) const;
};

/// What triggers and events have in common. Adding and inserting keep a copy.
class CTwTriggerBase
{
public:
    virtual ~CTwTriggerBase() = default;

    void AddCondition(const CTwTriggerCondition& condition);
    void InsertCondition(int i, const CTwTriggerCondition& condition);   // later groups count one up
    void RemoveCondition(int i);
    void AddAction(const CTwTriggerAction& action);
    void InsertAction(int i, const CTwTriggerAction& action);
    void RemoveAction(int i);

    TWOwnedList<CTwTriggerCondition> m_Conditions;
    TWOwnedList<CTwTriggerAction> m_Actions;

protected:
    bool ReadItems(CTwDataStream& stream, int nVersion);
    void WriteItems(CTwDataStream& stream);
    void WriteItemsText(std::string& text) const;
};

/// When all conditions hold, the actions run.
class CTwTrigger : public CTwTriggerBase
{
public:
    bool SetName(const char* szName);   // at most 127 characters, else false and nothing changes

    /// Takes the name and adds copies of all conditions and actions.
    void CopyFrom(const CTwTrigger& other);

    bool IsActive() const;   // empty, or something in it is enabled
    void SetAllDisabled(int nDisabled);

    bool Read(CTwDataStream& stream, int nVersion);
    void Write(CTwDataStream& stream);
    void WriteText(std::string& text) const;

    char m_szName[128] = {};
};

/// Conditions and actions for one of the moments that the game knows.
class CTwTriggerEvent : public CTwTriggerBase
{
public:
    static constexpr int EVENT_COUNT = 2;

    explicit CTwTriggerEvent(int nHandle = 0) : m_nHandle(nHandle) {}
    const char* GetName() const;   // "" for an unknown handle

    bool Read(CTwDataStream& stream, int nVersion);
    void Write(CTwDataStream& stream);
    void WriteText(std::string& text) const;

    int m_nHandle;
};

/// A variable of the mission: name, type, value and description.
class CTwTriggerVariable
{
public:
    enum
    {
        NAME,
        TYPE,
        VALUE,
        DESCRIPTION,
        valueCount
    };

    void AddValue(const TWTriggerDefaultData& value);
    void CopyValuesFrom(const CTwTriggerVariable& other);   // adds them
    const char* GetName() const;                            // "" without one

    bool Read(CTwDataStream& stream);
    void Write(CTwDataStream& stream);
    void WriteText(std::string& text) const;

    int GetBlockSize() const;
    void ToBlock(BYTE* pBlock) const;
    int FromBlock(const BYTE* pBlock, size_t nLeft);   // bytes read; 0: damaged

    std::vector<TWTriggerDefaultData> m_Values;
};
