#include "QmTroopAIScript.h"

#include "Parser.h"
#include "twdiagnostics.h"
#include "twkernel.h"

namespace {

constexpr int CODES_BELOW = -799999;   // smaller numbers are commands

bool IsCode(const CToken& token) { return token.IsInteger() && token.GetInteger() < CODES_BELOW; }

int KindOfCode(int nCode)
{
    if (nCode >= -900000 && nCode <= -899993)
        return TROOP_AI_COMMAND::CONDITION;
    if (nCode >= -900500 && nCode <= -900482)
        return TROOP_AI_COMMAND::ACTION;
    return TROOP_AI_COMMAND::INVALID;
}

/// Walks over the tokens of a file.
class Reader
{
public:
    Reader(const CTokenList& tokens, TROOP_AI_DEFINITIONS& definitions)
        : m_Tokens(tokens), m_Definitions(definitions), m_Token(tokens.begin())
    {}

    /// false: there are mistakes in it.
    bool ReadFile()
    {
        for (; m_Token != m_Tokens.end(); ++m_Token) {
            if (m_Token->GetType() != CToken::KEYWORD || m_Token->IsKeyword("define"))
                continue;
            if (!m_Token->IsKeyword("AIDef")) {
                Report("0 && \"Syntax error\"");
                continue;
            }
            ++m_Token;
            ReadDefinition();
            if (m_Token == m_Tokens.end())
                break;
        }
        return m_bSound;
    }

private:
    /// Ends on AIDefEnd. A definition that the file's end cuts short is not used.
    void ReadDefinition()
    {
        auto definition = std::make_unique<TROOP_AI_DEFINITION>();
        if (ReadKeyword("Id") && !AtEnd())
            definition->nId = (m_Token++)->GetInteger();
        if (ReadKeyword("Name") && !AtEnd())
            definition->name = (m_Token++)->GetString();
        while (!AtEnd() && !m_Token->IsKeyword("AIDefEnd"))
            ReadCommand(*definition);
        if (AtEnd())
            m_bSound = TwAssert(false, "\"AIDefEnd\" is missing");
        else
            m_Definitions.push_back(std::move(definition));
    }

    void ReadCommand(TROOP_AI_DEFINITION& definition)
    {
        TROOP_AI_COMMAND command;
        if (m_Token->IsVariable()) {
            command.nKind = TROOP_AI_COMMAND::LABEL;
            command.params.emplace_back().SetString(m_Token->GetVariable());
            ++m_Token;
            if (AtEnd() || !m_Token->IsOperator())
                m_bSound = TwAssert(false, "itr->IsOperator()");
            else
                ++m_Token;
        } else if (IsCode(*m_Token)) {
            command.nCode = m_Token->GetInteger();
            command.nKind = KindOfCode(command.nCode);
            if (command.nKind == TROOP_AI_COMMAND::INVALID)
                Report("0");
            for (++m_Token; !AtEnd() && !EndsParameters(); ++m_Token)
                ReadParameter(command);
        } else {
            Report("0");
            ++m_Token;
            return;
        }
        definition.commands.push_back(std::move(command));
    }

    bool EndsParameters() const
    {
        const auto next = std::next(m_Token);
        return IsCode(*m_Token) || m_Token->GetType() == CToken::KEYWORD ||
               (m_Token->IsVariable() && next != m_Tokens.end() && next->IsOperator(":"));
    }

    void ReadParameter(TROOP_AI_COMMAND& command)
    {
        CQmParamVariable value;
        if (m_Token->IsVariable() && command.nKind == TROOP_AI_COMMAND::ACTION)
            Report("0");   // conditions take labels; here it is a word that nothing defines
        switch (m_Token->GetType()) {
        case CToken::INTEGER:
            value.SetInt(m_Token->GetInteger());
            break;
        case CToken::REAL:
            value.SetFloat(m_Token->GetReal());
            break;
        case CToken::BOOLEAN:
            value.SetBoolean(m_Token->GetBoolean());
            break;
        case CToken::STRING:
        case CToken::OPERATOR:
        case CToken::VARIABLE:
            value.SetString(m_Token->GetText());
            break;
        default:
            Report("0");
            return;
        }
        command.params.push_back(value);
    }

    bool ReadKeyword(const char* szText)
    {
        if (AtEnd() || !m_Token->IsKeyword(szText))
            return m_bSound = TwAssert(false, "0");
        ++m_Token;
        return true;
    }

    /// The report tells the place in the code, the trace that in the script.
    void Report(const char* szText)
    {
        TwDebugPrint("Troop AI: %s\n", m_Tokens.GetTokenText(m_Token).c_str());
        m_bSound = TwAssert(false, szText);
    }

    bool AtEnd() const { return m_Token == m_Tokens.end(); }

    const CTokenList& m_Tokens;
    TROOP_AI_DEFINITIONS& m_Definitions;
    CTokenList::const_iterator m_Token;
    bool m_bSound = true;
};

}

bool LoadTroopAIScript(const char* szFile, TROOP_AI_DEFINITIONS& definitions)
{
    const std::string folder = Kernel().GetCurrentDirectory(), scripts = folder + "AI\\Troop\\";
    CParser parser;
    parser.Initialize(true);
    for (const char* szKeyword : {"AIDef", "Id", "Name", "AIDefEnd"})
        parser.AddKeyword(szKeyword);
    CTokenList tokens;
    const bool bParsed = parser.ParseScript(scripts.c_str(), szFile, folder.c_str(), tokens);
    if (bParsed && Reader(tokens, definitions).ReadFile() && !definitions.empty())
        return true;
    std::string broken = parser.GetErrorFile();
    if (broken.empty() && tokens.GetCount() > 0)   // headers leave nothing behind, unless they hold something else
        broken = tokens.GetFileName(tokens.begin()->GetFile());
    TwTellFile("%s has mistakes.", (broken.empty() || broken == szFile ? scripts + szFile : folder + broken).c_str());
    return false;
}
