#pragma once

#include "wintypes.h"

#include <string>

class CTwDataStream;

/// One typed word of a script, with the place that it was read from.
class CToken
{
public:
    enum Type
    {
        KEYWORD = 1,
        OPERATOR,
        VARIABLE,
        STRING,
        INTEGER,
        REAL,
        BOOLEAN,
        T_GUID
    };   // 0: empty

    void Clear() { *this = CToken(); }

    void SetKeyword(std::string_view text) { SetText(KEYWORD, text); }
    void SetOperator(std::string_view text) { SetText(OPERATOR, text); }
    void SetVariable(std::string_view text) { SetText(VARIABLE, text); }
    void SetString(std::string_view text) { SetText(STRING, text); }
    void SetInteger(int nValue);
    void SetReal(float fValue);
    void SetBoolean(bool bValue);
    void SetGuid(const GUID& value);
    void SetLine(int nLine) { m_Line = nLine; }
    void SetFile(int nFile) { m_File = nFile; }
    void SetConstant(std::string_view name);   // that an integer was written as

    // Asked of a token of another type, a getter reports it and returns an empty text, 0 or false.
    const char* GetKeyword() const { return GetTextOf(KEYWORD, "m_Type == KEYWORD"); }
    const char* GetOperator() const { return GetTextOf(OPERATOR, "m_Type == OPERATOR"); }
    const char* GetVariable() const { return GetTextOf(VARIABLE, "m_Type == VARIABLE"); }
    const char* GetString() const { return GetTextOf(STRING, "m_Type == STRING"); }
    int GetInteger() const;
    float GetReal() const;
    bool GetBoolean() const;
    GUID GetGuid() const;   // all zero when it came from a binary file, which does not hold it

    /// The word that stood in the script: for an integer the name of its constant, if it had one.
    const char* GetWord() const { return IsConstant() ? m_Text.c_str() : GetText(); }
    bool IsConstant() const { return m_Type == INTEGER && !m_Text.empty(); }   // its line is that of the definition, if any

    int GetType() const { return m_Type; }
    int GetLine() const { return m_Line; }   // from 1; 0: unknown
    int GetFile() const { return m_File; }   // index into the file names of the list that holds the token

    bool IsKeyword(std::string_view text) const { return m_Type == KEYWORD && m_Text == text; }
    bool IsOperator(std::string_view text) const { return m_Type == OPERATOR && m_Text == text; }
    bool IsOperator() const { return m_Type == OPERATOR; }
    bool IsInteger() const { return m_Type == INTEGER; }
    bool IsVariable() const { return m_Type == VARIABLE; }
    bool IsString() const { return m_Type == STRING; }
    bool IsLineEnd() const { return IsOperator(LINE_END); }

    /// "Integer: 5". Valid until the next call for any token.
    const char* ToString() const;

    /// "5": texts as they are, reals by "%f", "true" or "false". Valid until the next call for any token.
    const char* GetText() const;

    // One record of a binary token file. Read fails on a damaged one.
    bool Write(CTwDataStream& stream) const;
    bool Read(CTwDataStream& stream);

    static constexpr const char* LINE_END = "/n";   // text of the operator that marks a line's end

private:
    void SetText(Type type, std::string_view text);
    const char* GetTextOf(Type type, const char* szCondition) const;

    int m_Type = 0;
    int m_Line = 0;
    int m_File = 0;
    union
    {
        int m_Integer = 0;
        float m_Real;
        bool m_Boolean;
    };
    std::string m_Text;   // of a GUID: its 16 bytes; of an integer: its constant
};
