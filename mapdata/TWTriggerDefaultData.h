#pragma once

#include "wintypes.h"

#include <string>

class CTwDataStream;

/// A typed value: a parameter of a condition or action, or a part of a trigger variable. Using it as another type is reported
/// and then takes its 32 bits.
class TWTriggerDefaultData
{
public:
    enum Type
    {
        TW_TG_TYPE_INT,
        TW_TG_TYPE_FLOAT,
        TW_TG_TYPE_STRING
    };
    enum Control
    {
        TW_TG_CTRL_EDIT,
        TW_TG_CTRL_COMBOBOX
    };

    virtual ~TWTriggerDefaultData() = default;

    /// The value becomes -1, -1.0 or no text. A new value has type -1.
    void SetType(int nType);
    int GetType() const { return m_nType; }
    void SetCtrlType(int nControl) { m_nCtrlType = nControl; }
    int GetCtrlType() const { return m_nCtrlType; }
    bool IsString() const { return m_nType == TW_TG_TYPE_STRING; }
    bool IsInteger() const { return m_nType == TW_TG_TYPE_INT; }

    int GetInt() const;
    float GetFloat() const;
    const char* GetString() const;        // null: no text
    void CopyString(char* szOut) const;   // at most 129 characters with the end; nothing when there is no text
    void SetInt(int n);
    void SetFloat(float f);
    void SetString(const char* szText);   // at most 128 characters; null changes nothing
    void Free();                          // a text becomes none

    /// Each text that is set gets a number of its own. Copies keep it, also under a new name of what they mean.
    int GetTextNumber() const { return m_nTextNumber; }
    void RenameText(const char* szText);

    /// The value as text; null: no text, or no type. Valid until the next call.
    const char* ToText();
    void SetDisplayText(const char* szText);

    const char* GetTypeName() const;      // "INT", "FLOAT", "STRING"; reported and "" for another type
    const char* GetCompareText() const;   // "==", ">", "<", ">=", "<=" for 0 to 4; reported and "" for another value

    /// All but the display text.
    void CopyFrom(const TWTriggerDefaultData& other);

    // In the trigger file. Variables may be -1, and their missing texts become "Desc : ".
    void Write(CTwDataStream& stream, bool bVariable);
    bool Read(CTwDataStream& stream);
    void WriteText(std::string& text) const;

    // In a clipboard block.
    static constexpr int BLOCK_SIZE = 148;
    void ToBlock(BYTE* pBlock) const;
    void FromBlock(const BYTE* pBlock);

    static constexpr int MAX_TEXT = 128;

    int m_nDefIndex = -1;   // position of the parameter definition

private:
    bool Expect(int nType) const;

    int m_nType = -1;
    int m_nCtrlType = -1;
    union
    {
        int m_nValue = 0;
        float m_fValue;
    };
    bool m_bHasText = false;
    std::string m_Text;
    int m_nTextNumber = 0;
    static inline int s_nNextTextNumber = 0;
    char m_szDisplay[128] = {};
};

/// A kind of parameter as the trigger editor shows it.
class TWTriggerParamDef : public TWTriggerDefaultData
{
public:
    void SetName(const char* szName);         // cut to 31 characters and reported when longer
    void SetCaption(const char* szCaption);   // cut to 127 characters and reported when longer
    const char* GetName() const { return m_szName; }
    const char* GetCaption() const { return m_szCaption; }

private:
    char m_szCaption[128] = {};
    char m_szName[32] = {};
};

// Positions in the list of definitions that the programs know.
constexpr int VARIABLE_DEFINITION = 7;   // a trigger variable's position
constexpr int COMPARE_DEFINITION = 8;
constexpr int TEXT_DEFINITION = 11;   // was a number in older files
