#pragma once
#include "TokenList.h"
#include "wintypes.h"

#include <string>
#include <string_view>
#include <vector>

class CAIElementData;
class CParser;

/// Value of one parameter of an AI function. Its type is one of ScriptType.
class CAIParamData
{
public:
    explicit CAIParamData(int nType) : m_nType(nType) {}

    int GetType() const { return m_nType; }
    /// As it is shown; empty for types that are not edited as text.
    std::string Format() const;
    /// As it stands in a script.
    std::string GetScriptText() const;
    /// Takes the value from the tokens of a call and moves the cursor behind what belongs to it.
    void Read(CTokenList::const_iterator& cursor, CTokenList::const_iterator end);

    // The one that the type names is in use
    int m_nValue = 0;
    float m_fValue = 0;
    char m_cValue = 0;
    std::string m_strValue;   // also of types that the tool doesn't know
    float m_Vector[3] = {0, 0, 0};
    bool m_bValue = false;
    short m_nLow = 0, m_nHigh = 0;   // of a pair

private:
    int m_nType;
};

/// An AI function as its description file tells it and, inside an element, one call of it.
class CAIFunctionData
{
public:
    struct Parameter
    {
        std::string strDescription;   // or its name, when the file has none
        CAIParamData value;
        std::string strRead;   // script text of the value that the call had; empty: it had none
        std::string strWord;   // the same as the author wrote it
    };

    explicit CAIFunctionData(CAIElementData* pOwner = nullptr) : m_pOwner(pOwner) {}

    bool LoadFile(const char* szFileName);
    /// Reads description and parameters. false: the file cannot be read, as m_strError tells, and the rest stays as it was.
    bool Load(const char* szFileName);

    /// Takes over a call: its text up to the next one, and what its values mean.
    void ReadCall(std::string_view call, const CTokenList& values);
    /// The call as it was read, with the values that have changed since or were missing.
    std::string GetCallText() const;
    /// Bytes that the text of a parameter may have for the call to fit on a line, whatever the numbers beside it become.
    int GetTextLimit(const Parameter& text) const;
    /// Whether the script's call had fewer values than the function takes.
    bool LacksValues() const;

    CAIElementData* m_pOwner;       // null: an entry of the list of functions
    std::string m_strFileName;      // "BattleIdle.ai_func"
    std::string m_strDescription;   // lines end in CR LF
    std::vector<Parameter> m_Parameters;
    std::string m_strError;
    std::string m_strInclude;   // how a script names the file; empty: it cannot be included

private:
    std::string m_strCall;   // name and values as they stand in the script; empty: a new call
    std::string m_strNote;   // comments behind them
};

/// Cuts the text of a script into names, numbers, strings and signs; comments are left out.
std::vector<std::string_view> SplitScript(std::string_view text);

/// Whether a script can call a function of this name.
bool IsFunctionName(std::string_view name);

/// As a string of a script, which ends at a quote and cannot end in a backslash.
std::string QuoteForScript(std::string text);

/// The last error, behind the name of the file in which it lies: often a header.
std::string DescribeError(const CParser& parser);

constexpr const char* FUNCTION_EXTENSION = ".ai_func";
constexpr const char* FUNCTION_FOLDER = ".\\Data\\AI\\Unit\\Function\\";
