/*
 * Reads AI script files into CQmUnitAIScript objects, which units with the same script share. A
 * Reader splits the file into tokens and walks them with one cursor: ReadStatement chooses a
 * method by keyword, and the block methods read on to their end word. An included file gets a
 * Reader and a script of its own. A mistake throws SyntaxError with the cursor still at the bad
 * token, which Read then describes. Names are resolved while reading, so parameters and included
 * functions have to stand before their use.
 */
#include "QmUnitAIScript.h"

#include "AIScriptWords.h"
#include "Parser.h"
#include "QmAIAction.h"
#include "QmAIBuiltinFunction.h"
#include "QmAICondition.h"
#include "QmAISearch.h"
#include "QmUnitAIFunctionTable.h"
#include "twdiagnostics.h"
#include "twkernel.h"

#include <algorithm>
#include <map>

namespace {

/// Thrown at the token that makes a script unusable.
struct SyntaxError
{};

int FindByName(const std::vector<CQmParamVariable>& variables, const std::string& name)
{
    // From the end, so that of two variables with the same name the later one counts.
    for (int i = int(variables.size()) - 1; i >= 0; --i)
        if (name == variables[i].m_szName)
            return i;
    return -1;
}

/// Reads one file into a script.
class Reader
{
public:
    /// pIncluding: the reader whose file includes this one.
    Reader(const std::string& name, CQmUnitAIScript& script, const Reader* pIncluding)
        : m_Name(name), m_Script(script), m_pIncluding(pIncluding)
    {}

    /// false: what came before the mistake is kept.
    bool Read()
    {
        if (!Tokenize())
            return TellFailure();
        m_Token = m_Tokens.begin();
        try {
            // Whatever follows AI_END is not read.
            while (m_Token != m_Tokens.end() && !m_Token->IsKeyword("AI_END"))
                ReadStatement();
            // These two only print warnings; the script stays usable.
            NameOpenElement();
            NameUnknownVariables();
        } catch (const SyntaxError&) {
            // A function that failed does not stop this file by itself. Only when this file then
            // fails too is its own message left out, as it may merely follow from the first
            // mistake.
            if (m_bFunctionFailed)   // which has been told
                return false;
            if (m_BrokenFile.empty()) {
                TwConsolePrint("%s%s", DescribePlace().c_str(), m_Expected.c_str());
                // The file of a constant's token is not taken for the broken one; TellFailure then
                // names the script.
                if (!AtEnd() && !m_Token->IsConstant())
                    m_BrokenFile = m_Tokens.GetFileName(m_Token->GetFile());
            }
            return TellFailure();
        }
        return true;
    }

private:
    bool TellFailure() const
    {
        // A header is named by its own path, whereas a script's name is relative to the folder of
        // unit scripts.
        const bool bInHeader = !m_BrokenFile.empty() && m_BrokenFile != m_Name;
        TwTellFile("%s cannot be used.", Kernel().GetFullName((bInHeader ? m_BrokenFile : "AI\\Unit\\" + m_Name).c_str()));
        return false;
    }

    bool Tokenize()
    {
        const std::string folder = Kernel().GetCurrentDirectory(), scripts = folder + "AI\\Unit\\";
        CParser parser;
        parser.Initialize(true);
        parser.AddKeywords(AI_SCRIPT_WORDS);
        parser.AddKeywords(AI_FUNCTION_WORDS);
        // The words of the function table must be keywords as well, or ParseValue would not meet
        // them as such.
        for (const AI_NATIVE_FUNCTION& function : CQmUnitAIFunctionTable::FUNCTIONS)
            parser.AddKeyword(function.szName);
        const bool bParsed = parser.ParseScript(scripts.c_str(), m_Name.c_str(), folder.c_str(), m_Tokens);
        m_BrokenFile = parser.GetErrorFile();
        // An empty file is a failure only for a function; a unit's own script may be empty.
        const bool bEmptyFunction = m_pIncluding && m_Tokens.GetCount() == 0;   // which has been told
        return bParsed && !bEmptyFunction;
    }

    // Tokens

    bool AtEnd() const { return m_Token == m_Tokens.end(); }

    /// The current token with its line; constants have that of the word before them.
    std::string DescribePlace() const
    {
        if (AtEnd())
            return "unexpected end of file " + m_Name;
        CTokenList::const_iterator place = m_Token;
        // Goes back to the nearest token that has a line and does not stem from a constant.
        while ((!place->GetLine() || place->IsConstant()) && place != m_Tokens.begin())
            --place;
        // A copy takes on that line, so the message shows the wrong token at the place where it is
        // written.
        CToken token = *m_Token;
        token.SetLine(place->GetLine());
        return DescribeToken(token, m_Tokens.GetFileName(place->GetFile()));
    }

    /// Mistakes in what follows are told with the word whose values are read.
    void Expect(const CToken& word, int nValues)
    {
        m_Expected = std::string(": ") + word.GetWord() + " takes " + (nValues ? std::to_string(nValues) : "no") +
                     (nValues == 1 ? " value" : " values");
    }

    /// The current token; there must be one.
    const CToken& Current() const { return AtEnd() ? throw SyntaxError() : *m_Token; }

    const CToken& Next() { return *Check(Current(), true); }

    // Both arguments are evaluated before the cursor moves, so the callers get the token they
    // tested. On failure the cursor stays, and the message names the right token.
    const CToken* Check(const CToken& token, bool bGood)
    {
        if (!bGood)
            throw SyntaxError();
        ++m_Token;
        return &token;
    }

    int ReadInteger() { return Check(Current(), Current().IsInteger())->GetInteger(); }
    const char* ReadString() { return Check(Current(), Current().IsString())->GetString(); }
    const char* ReadVariable() { return Check(Current(), Current().IsVariable())->GetVariable(); }

    /// Steps over the word, if it stands here.
    bool Accept(const char* szKeyword)
    {
        // At the end of the file Current throws. The loops that wait for an end word rely on this
        // to finish when it is missing.
        if (!Current().IsKeyword(szKeyword))
            return false;
        ++m_Token;
        return true;
    }

    void SkipSeparator()
    {
        // Steps over one operator at most, such as a comma between two values. None is required.
        if (!AtEnd() && m_Token->IsOperator() && !m_Token->IsOperator("("))   // which begins the next value
            ++m_Token;
    }

    // Statements

    void ReadStatement()
    {
        static const struct
        {
            const char* szKeyword;
            void (Reader::*pfnRead)();
        } statements[] = {{"include_ai", &Reader::ReadInclude},
                          {"AI_ELEMENT", &Reader::StartElement},
                          {"AI_ELEMENT_END", &Reader::EndElement},
                          {"AI_ELEMENT_PROCESS_TYPE", &Reader::ReadProcessType},
                          {"AI_ELEMENT_PARENT", &Reader::ReadParentMode},
                          {"AI_FUNC", &Reader::ReadCalls},
                          {"AI_FUNC_END", &Reader::PassOver},
                          {"AI_SEARCH", &Reader::ReadSearch},
                          {"AI_CON", &Reader::ReadConditions},
                          {"AI_ACTION", &Reader::ReadActions},
                          {"AI_ACTION_ELSE", &Reader::ReadElseActions},
                          {"AI_GLOBAL_VARIABLE", &Reader::ReadGlobals},
                          {"AI_DESCRIPTION", &Reader::SkipDescription},
                          {"AI_PARAMETER_DESCRIPTION", &Reader::SkipDescription},
                          {"AI_FUNCTION_PARAMETER", &Reader::ReadParameters}};
        // Stray punctuation between statements is passed over.
        if (m_Token->IsOperator()) {
            ++m_Token;
            return;
        }
        // Otherwise a mistake at the next statement would be told with the values that an earlier
        // word takes.
        m_Expected.clear();
        // Accept has already stepped over the keyword when the method starts, so each begins at
        // what follows it.
        for (const auto& statement : statements)
            if (Accept(statement.szKeyword))
                return (this->*statement.pfnRead)();
        throw SyntaxError();
    }

    // ReadCalls consumes the end of its own list, so this is for an AI_FUNC_END that stands alone.
    void PassOver() {}

    void SkipDescription()
    {
        while (!Accept("AI_DESCRIPTION_END") && !Accept("AI_PARAMETER_DESCRIPTION_END"))
            ++m_Token;
    }

    void ReadInclude()
    {
        // The cursor stays on the name until the check below is done, so that an error points to
        // it.
        const std::string file = Current().IsString() ? Current().GetString() : throw SyntaxError();
        // The chain runs from this reader up to the unit's script, so a detour is found too: A
        // includes B, which includes A. Two files may still include the same third one.
        for (const Reader* pReader = this; pReader; pReader = pReader->m_pIncluding)
            if (pReader->m_Name == file)
                throw SyntaxError();   // it would include itself for ever
        ++m_Token;

        AI_INCLUDED_FUNCTION function;
        // The name in calls has neither folder nor extension: "func/Charge.txt" becomes "Charge".
        // Without a slash, find_last_of gives npos, and npos + 1 is 0, so nothing is erased.
        function.name = file.substr(0, file.find('.'));
        function.name.erase(0, function.name.find_last_of("/\\") + 1);
        // A built-in function goes before a file of the same name, which is then not opened.
        function.pBuiltin = CQmAIBuiltinFunction::FindType(function.name);
        if (!function.pBuiltin) {
            const auto pScript = std::make_shared<CQmUnitAIScript>();
            // A function that could not be read to its end is added all the same, with what came
            // before the mistake, so that calls to it can still be resolved.
            m_bFunctionFailed |= !Reader(file, *pScript, this).Read();
            function.pScript = pScript;
        }
        // The position here is the index that calls store, so the order must not change
        // afterwards.
        m_Script.functions.push_back(std::move(function));
    }

    void ReadParameters()
    {
        while (!Accept("AI_FUNCTION_PARAMETER_END")) {
            const char* szName = ReadVariable();
            // The type is kept with the name, since ReadCalls reads each argument by it.
            m_Script.parameters.emplace_back(ReadType()).SetName(szName);
        }
    }

    void ReadGlobals()
    {
        while (!Accept("AI_GLOBAL_VARIABLE_END")) {
            const std::string name = ReadString();
            CQmParamVariable value = ReadTypedValue(ReadType());
            // The name is set after the value, because a value copied from another global comes
            // without one.
            value.SetName(name.c_str());
            // Added only once its value is read, so a global can take its value from those before
            // it but not from itself.
            m_Script.globals.push_back(value);
        }
    }

    // Elements

    AI_ELEMENT& Element() { return m_Element ? *m_Element : throw SyntaxError(); }

    void StartElement()
    {
        NameOpenElement();
        // This drops an element that is still open.
        m_Element.emplace();
    }

    /// Only those with an end are kept.
    void NameOpenElement() const
    {
        if (m_Element)
            TwConsolePrint("%s: the AI_ELEMENT before has no AI_ELEMENT_END", DescribePlace().c_str());
    }

    void EndElement()
    {
        // Without an open element, Element throws. This also catches an end word that stands
        // twice.
        m_Script.elements.push_back(std::move(Element()));
        // Moving from the optional does not empty it; without the reset, the element would still
        // count as open.
        m_Element.reset();
    }

    void ReadProcessType()
    {
        Element().nProcessType = ReadInteger();
        Element().nProcessValue = ReadInteger();
    }

    void ReadParentMode()
    {
        // A token that is no integer is stepped over and leaves the mode as it was.
        if (Current().IsInteger())
            Element().nParentMode = Current().GetInteger();
        ++m_Token;
    }

    /// The included function that the current token names; null: none.
    const AI_INCLUDED_FUNCTION* FindFunction() const
    {
        const auto named = [&](const AI_INCLUDED_FUNCTION& f) { return Current().IsVariable() && f.name == Current().GetVariable(); };
        const auto function = std::find_if(m_Script.functions.begin(), m_Script.functions.end(), named);
        // The pointer holds only until another function is included, which may move the list.
        return function == m_Script.functions.end() ? nullptr : &*function;
    }

    void ReadCalls()
    {
        while (!Accept("AI_FUNC_END")) {
            const AI_INCLUDED_FUNCTION* pFunction = FindFunction();
            if (!pFunction)
                throw SyntaxError();
            Expect(Next(), pFunction->GetParamCount());
            // The distance from the start of the list is the index by which CQmAIRunner::Call
            // finds the function.
            AI_CALL call{int(pFunction - m_Script.functions.data()), {}};
            // For a function with a script, a global given as an argument is copied here, so the
            // call passes its starting value. A built-in function gets a reference to the global
            // and reads what it holds at the time of the call.
            for (int i = 0; i < pFunction->GetParamCount(); ++i)
                call.arguments.push_back(pFunction->pScript
                                             ? AI_PARAM{AI_PARAM::CONSTANT, -1, ReadTypedValue(pFunction->pScript->parameters[i].m_nType)}
                                             : ReadLooseValue());
            Element().calls.push_back(std::move(call));
        }
    }

    void ReadSearch()
    {
        constexpr int nFilterBits = 0xff00;
        AI_SEARCH search;
        while (!Accept("AI_SEARCH_END")) {
            if (Accept("AI_SEARCH_TICK")) {
                search.nTick = ReadInteger();
            } else if (Current().IsInteger()) {
                const int nCode = ReadInteger();
                std::vector<AI_PARAM> params = ReadValues(GetAISearchParamCount(nCode));
                // Any bit in the second byte makes the code a filter: 0x0203 is one, 0x0003 is a
                // source. Filters add up in their order, while a later source replaces an earlier
                // one.
                if (nCode & nFilterBits) {
                    search.filters.push_back({nCode, std::move(params)});
                } else {
                    search.nType = nCode;
                    search.params = std::move(params);
                }
            } else if (Current().GetType() == CToken::KEYWORD) {
                // Another keyword before AI_SEARCH_END means that the end is missing.
                throw SyntaxError();
            } else {
                ++m_Token;
            }
        }
        // Stored only when complete; a second search in the same element replaces the first.
        Element().search = std::move(search);
    }

    void ReadConditions()
    {
        while (!Accept("AI_CON_END"))
            Element().conditions.push_back(ReadItem<CQmAICondition>(FindAIConditionType));
    }

    void NameUnknownVariables() const
    {
        // Done after the whole file, so a global declared below its use counts as well. A name
        // that comes in through a function's parameter is not known yet and is left out.
        const auto check = [this](const auto& items) {
            for (const auto& item : items)
                if (item.pType->bOfVariable && item.params[0].nKind == AI_PARAM::CONSTANT &&
                    m_Script.FindGlobal(item.params[0].value.GetString()) < 0)
                    TwConsolePrint("%s: AI_GLOBAL_VARIABLE has no \"%s\"", m_Name.c_str(), item.params[0].value.GetString());
        };
        for (const AI_ELEMENT& element : m_Script.elements) {
            check(element.conditions);
            check(element.actions);
            check(element.elseActions);
        }
    }

    void ReadActions() { ReadActionList(&AI_ELEMENT::actions); }
    void ReadElseActions() { ReadActionList(&AI_ELEMENT::elseActions); }

    // Both lists share this loop through the member pointer. Either end word closes either list.
    void ReadActionList(std::vector<CQmAIAction> AI_ELEMENT::*pfnList)
    {
        while (!Accept("AI_ACTION_END") && !Accept("AI_ACTION_ELSE_END"))
            (Element().*pfnList).push_back(ReadItem<CQmAIAction>(FindAIActionType));
    }

    template <class Item, class Type>
    Item ReadItem(const Type* (*pfnFind)(int))
    {
        // The type tells how many values follow, so an unknown number cannot be skipped and ends
        // the reading.
        const Type* pType = Current().IsInteger() ? pfnFind(Current().GetInteger()) : nullptr;
        if (!pType)
            throw SyntaxError();
        Expect(Next(), pType->nParams);
        return {pType, ReadValues(pType->nParams)};
    }

    // Values

    std::vector<AI_PARAM> ReadValues(int nCount)
    {
        std::vector<AI_PARAM> values;
        for (int i = 0; i < nCount; ++i) {
            values.push_back(ReadValue());
            SkipSeparator();
        }
        return values;
    }

    /// The next value, whatever punctuation stands before it.
    AI_PARAM ReadLooseValue()
    {
        AI_PARAM value;
        // ParseValue leaves the cursor in place when it returns false, so this loop has to step
        // on. A keyword means that the argument is missing, and throws before the end word is
        // swallowed.
        while (!ParseValue(value)) {
            if (Current().GetType() == CToken::KEYWORD)
                throw SyntaxError();
            ++m_Token;
        }
        return value;
    }

    AI_PARAM ReadValue()
    {
        AI_PARAM value;
        // The test for the next item comes first. Otherwise a list with one value too few would
        // take the number of the following condition or action as its last value.
        return !IsNextItem() && ParseValue(value) ? value : throw SyntaxError();
    }

    /// Conditions and actions are numbers, too, but no values: the word before lacks one.
    bool IsNextItem() const
    {
        const std::string_view word = Current().GetWord();
        return Current().IsConstant() && (word.starts_with("IF_") || word.starts_with("DO_"));
    }

    /// false: the token is no value, and stays.
    bool ParseValue(AI_PARAM& out)
    {
        const CToken& token = Current();
        switch (token.GetType()) {
        case CToken::INTEGER:
            out.value.SetInt(token.GetInteger());
            break;
        case CToken::REAL:
            out.value.SetFloat(token.GetReal());
            break;
        case CToken::BOOLEAN:
            out.value.SetBoolean(token.GetBoolean());
            break;
        case CToken::KEYWORD:
            if (token.IsKeyword("TRUE") || token.IsKeyword("FALSE")) {
                out.value.SetBoolean(token.IsKeyword("TRUE"));
            } else if (CQmUnitAIFunctionTable::Find(token.GetKeyword())) {
                // Only the word is stored; CQmAIRunner::GetValue counts for the unit each time it
                // is needed.
                out.value.m_nType = ScriptType::CUSTOM;
                out.value.SetString(token.GetKeyword());
            } else {
                return false;
            }
            break;
        case CToken::STRING:
            // A string that names a global becomes a reference to it, but keeps its text, which
            // GetText returns. If the global is declared further down, the string stays a
            // constant, and GetGlobal can still find it by name.
            out.nIndex = m_Script.FindGlobal(token.GetString());
            out.nKind = out.nIndex < 0 ? AI_PARAM::CONSTANT : AI_PARAM::GLOBAL;
            out.value.SetString(token.GetString());
            break;
        case CToken::VARIABLE:
            // A variable that is no parameter of this file is no value, which ReadValue treats as
            // a mistake.
            out.nIndex = FindByName(m_Script.parameters, token.GetVariable());
            if (out.nIndex < 0)
                return false;
            out.nKind = AI_PARAM::PARAMETER;
            break;
        case CToken::OPERATOR:
            if (!token.IsOperator("("))
                return false;
            // The cursor is already behind the closing bracket afterwards, so this case returns
            // without the step below.
            ReadExpression(out);
            return true;
        default:
            return false;
        }
        ++m_Token;
        return true;
    }

    /// Inner brackets have no meaning.
    void ReadExpression(AI_PARAM& out)
    {
        CQmAIExpression expression;
        // Starts behind the opening bracket and ends at the first closing one. From "(2 * (3 + 1)"
        // come the operands 2, 3, 1 and the operators * and +, which Calculate works out from left
        // to right as 7.
        for (++m_Token; !Current().IsOperator(")");) {
            AI_PARAM operand;
            const char nFirst = *Current().GetText();
            if (Current().IsOperator() && (nFirst == '+' || nFirst == '-' || nFirst == '*' || nFirst == '/'))
                expression.operators.push_back(nFirst);
            else if (!Current().IsOperator() && ParseValue(operand)) {
                expression.operands.push_back(std::move(operand));
                // ParseValue has stepped over the operand itself; another step would lose the
                // operator behind it.
                continue;
            }
            ++m_Token;
        }
        ++m_Token;
        // Calculate takes the first operand without asking whether there is one.
        if (expression.operands.empty())
            throw SyntaxError();
        out.nKind = AI_PARAM::EXPRESSION;
        // The index of the entry that the next line adds.
        out.nIndex = int(m_Script.expressions.size());
        m_Script.expressions.push_back(std::move(expression));
    }

    int ReadType()
    {
        // A token that is no integer becomes UNSET, which the range check is there to refuse.
        const int nType = Current().IsInteger() ? Current().GetInteger() : ScriptType::UNSET;
        if (nType < ScriptType::INT || nType > ScriptType::CUSTOM)
            throw SyntaxError();
        ++m_Token;
        return nType;
    }

    /// Numbers stand for each other.
    double ReadNumber()
    {
        // Brackets, commas and other words before the number are passed over. A keyword or the
        // name of an included function means that the value is missing, and the number behind it
        // belongs to something else.
        while (!Current().IsInteger() && Current().GetType() != CToken::REAL)
            Check(Current(), Current().GetType() != CToken::KEYWORD && !FindFunction());
        const CToken& token = Next();
        // The callers convert to what they need: 2.7 for an INT becomes 2, and 3 for a FLOAT
        // becomes 3.0.
        return token.IsInteger() ? token.GetInteger() : double(token.GetReal());
    }

    CQmParamVariable ReadTypedValue(int nType)
    {
        while (Current().IsOperator())
            ++m_Token;
        if (Current().IsString()) {
            // The name of a global stands for its value as read so far. The copy keeps the
            // global's type, even if another one was asked for.
            const int nGlobal = m_Script.FindGlobal(Current().GetString());
            if (nGlobal >= 0) {
                ++m_Token;
                CQmParamVariable copy = m_Script.globals[nGlobal];
                copy.SetName(nullptr);
                return copy;
            }
        }
        CQmParamVariable value(nType);
        switch (nType) {
        case ScriptType::INT:
            value.SetInt(int(ReadNumber()));
            break;
        case ScriptType::CHAR:
            value.SetChar(char(ReadInteger()));
            break;
        case ScriptType::FLOAT:
            value.SetFloat(float(ReadNumber()));
            break;
        case ScriptType::STRING:
            value.SetString(ReadString());
            break;
        case ScriptType::VECTOR: {
            // Separate declarators are initialised in their order, so x, y and z match the file.
            // As arguments of one call, the three reads could happen in any order.
            const float x = float(ReadNumber()), y = float(ReadNumber()), z = float(ReadNumber());
            value.SetVector(x, y, z);
            // ReadNumber passes over what stands before a number, but nothing else takes the
            // bracket behind the last one.
            SkipClosingBracket();
            break;
        }
        case ScriptType::PTR:
            Next();   // stands for a unit that is found later
            break;
        case ScriptType::BOOLEAN:
            // Whatever is not true counts as false and is stepped over like a value.
            value.SetBoolean(Current().IsKeyword("TRUE") || (Current().GetType() == CToken::BOOLEAN && Current().GetBoolean()));
            ++m_Token;
            break;
        case ScriptType::PAIR: {
            // Two declarators again, so that the lower end is surely read first.
            const int nLow = int(ReadNumber()), nHigh = int(ReadNumber());
            value.SetPair(nLow, nHigh);
            SkipClosingBracket();
            break;
        }
        case ScriptType::CUSTOM:
            value.SetString(Next().GetText());
            break;
        }
        return value;
    }

    void SkipClosingBracket()
    {
        if (!AtEnd() && m_Token->IsOperator(")"))
            ++m_Token;
    }

    std::string m_Name;
    CQmUnitAIScript& m_Script;
    // The including reader waits in ReadInclude while this one works, so the pointer stays valid.
    // Null for a unit's own script.
    const Reader* m_pIncluding;
    bool m_bFunctionFailed = false;   // one that this file includes
    std::string m_BrokenFile;         // the script or a header, whose mistake keeps the script from being used
    std::string m_Expected;           // ": DO_ANI takes 4 values", for the message; empty outside of lists
    CTokenList m_Tokens;
    // Points into m_Tokens, and is set only after Tokenize has succeeded.
    CTokenList::const_iterator m_Token;
    std::optional<AI_ELEMENT> m_Element;   // between its start and its end
};

}

int CQmUnitAIScript::FindGlobal(const std::string& name) const { return FindByName(globals, name); }

// ReadInclude sets either the script or the built-in type, so one of the two is there to ask.
int AI_INCLUDED_FUNCTION::GetParamCount() const { return pScript ? int(pScript->parameters.size()) : pBuiltin->nParams; }

std::shared_ptr<const CQmUnitAIScript> CQmUnitAIScript::Load(const std::string& name)
{
    // Weak pointers: a script lives as long as some AI holds it, and the next Load after that
    // reads the file again. CQmUnitAI::ResetAll depends on this. Scripts of included functions do
    // not come here, so each including script has its own copy.
    static std::map<std::string, std::weak_ptr<const CQmUnitAIScript>> loaded;
    if (const auto pScript = loaded[name].lock())
        return pScript;
    const auto pScript = std::make_shared<CQmUnitAIScript>();
    // A script that failed is not remembered, so the next Load tries the file again.
    if (!Reader(name, *pScript, nullptr).Read())
        return nullptr;
    loaded[name] = pScript;
    return pScript;
}
