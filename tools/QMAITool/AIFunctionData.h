#pragma once
#include "TokenList.h"
#include "wintypes.h"

#include <memory>
#include <string>
#include <vector>

class CAIElementData;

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
    std::string m_strValue;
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
        std::string strDescription;
        std::unique_ptr<CAIParamData> pValue;   // null: the file gives no type
    };

    explicit CAIFunctionData(CAIElementData* pOwner = nullptr) : m_pOwner(pOwner) {}

    bool LoadFile(const char* szFileName);
    /// Reads description and parameters. false: the file cannot be read, and everything stays as it was.
    bool Load(const char* szFileName);

    CAIElementData* m_pOwner;       // null: an entry of the list of functions
    std::string m_strFileName;      // "BattleIdle.ai_func"
    std::string m_strDescription;   // lines end in CR LF
    std::vector<Parameter> m_Parameters;
};

constexpr const char* FUNCTION_EXTENSION = ".ai_func";
constexpr const char* FUNCTION_FOLDER = ".\\Data\\AI\\Unit\\Function\\";
