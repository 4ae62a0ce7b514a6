/*
 * Rewrites a token list in place in two walks: the first puts included files where their
 * directives stood, the second collects definitions, enums and GUIDs as macros and replaces macro
 * names by their bodies. IncludeFile parses a file into its own list and calls ProcessHeaders on
 * it before splicing, so nesting is recursion and m_Including its stack. Included text carries
 * line markers, which show both walks where a directive ends; the second walk takes them out. The
 * macros live in the parser and outlast the walk.
 */
#include "Parser.h"
#include "twdiagnostics.h"
#include "wintext.h"

#include <algorithm>
#include <optional>

bool CParser::ParseScript(const char* szFolder, const char* szFile, const char* szIncludeFolder, CTokenList& list)
{
    if (!ParseFile(szFolder, szFile, list))
        return false;
    // ParseFile has set the directory to the script's own folder, so this has to follow it and
    // precede the lookup of includes.
    SetIncludeDirectory(szIncludeFolder);
    return ProcessHeaders(list) && ProcessMacros(list);
}

// A few files that include each other twice, or a few nested macros, make a text without end.
constexpr int MOST_INCLUDED = 10000, MOST_TOKENS = 1000000;
constexpr size_t DEEPEST_INCLUDE = 32;

bool CParser::ProcessHeaders(CTokenList& list)
{
    // An empty m_Including marks the outermost call; if nested calls reset the count too, the
    // limit would not hold for the whole script.
    if (m_Including.empty())
        m_nIncluded = 0;
    const bool bLineMarkers = m_bLineMarkers;
    m_bLineMarkers = true;
    bool bInDirective = false;
    bool bArmed = false;
    bool bDone = true;
    for (auto position = list.begin(); bDone && position != list.end();) {
        if (position->IsOperator("#"))
            bInDirective = true;
        else if (position->IsLineEnd())
            bInDirective = false;
        else if (position->IsKeyword("include"))
            bArmed = true;
        if (!position->IsString() || !bInDirective || !bArmed) {
            ++position;
            continue;
        }
        bInDirective = bArmed = false;
        bDone = IncludeFile(list, position);
    }
    m_bLineMarkers = bLineMarkers;
    return bDone;
}

/// Puts the file's tokens in the place of the directive that ends with the string at position, which moves behind them.
bool CParser::IncludeFile(CTokenList& list, CTokenList::iterator& position)
{
    const std::string name = position->GetString();
    const auto sameName = [&](const std::string& other) { return _stricmp(other.c_str(), name.c_str()) == 0; };
    CTokenList included;
    if (m_Including.size() >= DEEPEST_INCLUDE || ++m_nIncluded > MOST_INCLUDED)
        return SetError(*position, list, "Too many files are included with %s.\n", name.c_str());
    // Just the files still open count, compared without regard to case. A finished file may be
    // included again; one that leads back to itself fails.
    const bool bEndless = std::any_of(m_Including.begin(), m_Including.end(), sameName);
    // The directory is passed as a copy, because ParseFile sets m_IncludeDirectory and would
    // change the text its own argument points to.
    if (bEndless || !ParseFile(std::string(m_IncludeDirectory).c_str(), name.c_str(), included)) {
        m_ErrorFile = name;
        return SetError(*position, list, "Could not parse include file %s.\n", name.c_str());
    }
    m_Including.push_back(name);
    const bool bProcessed = ProcessHeaders(included);
    m_Including.pop_back();
    if (!bProcessed)
        return SetError(*position, list, "Was unable to process header files.\n");
    if (list.GetCount() + included.GetCount() > MOST_TOKENS)
        return SetError(*position, list, "The text is too long with %s.\n", name.c_str());

    // A token names its file by an index into its own list. If the header is file 0 in included
    // and AddFileName returns 1, files[0] is 1 and its tokens change from 0 to 1.
    std::vector<int> files;
    for (int i = 0; i < included.GetFileCount(); ++i)
        files.push_back(list.AddFileName(included.GetFileName(i)));
    for (CToken& token : included)
        token.SetFile(files[token.GetFile()]);

    // Goes back over include and #: with # at 4 and the string at 6, first becomes 4 and position
    // 7, so three tokens go.
    auto first = position++;
    for (int i = 0; i < 2 && first != list.begin(); ++i)
        --first;
    list.Remove(first, position);
    list.Splice(position, included);
    return true;
}

/// One walk over the tokens that takes out directives and definitions and replaces the names of macros.
class CParser::CMacroPass
{
public:
    CMacroPass(CParser& parser, CTokenList& list) : m_Parser(parser), m_List(list), m_Position(list.begin()) {}

    bool Run()
    {
        while (m_Position != m_List.end()) {
            // Nested expansions can end at the same token, as when a macro's last token is a macro
            // too. They are closed before that token is read, so it may name them again.
            while (!m_Expansions.empty() && m_Expansions.back().end == m_Position)
                m_Expansions.pop_back();
            if (!Step())
                return false;
        }
        return true;
    }

private:
    using iterator = CTokenList::iterator;

    /// A definition that is being read.
    struct Definition
    {
        enum
        {
            NAME,
            AFTER_NAME,
            PARAMETER,
            AFTER_PARAMETER,
            BODY
        } expected = NAME;
        std::string name;
        CMacro macro;
    };

    /// A macro whose tokens are being walked over.
    struct Expansion
    {
        std::string name;
        iterator end;
    };

    template <class... Arguments>
    bool Fail(const char* szFormat, Arguments... arguments)
    {
        const bool bAtEnd = m_Position == m_List.end() && m_List.GetCount() > 0;
        return m_Parser.SetError(*(bAtEnd ? std::prev(m_Position) : m_Position), m_List, szFormat, arguments...);
    }

    // Handles one token or the construct it starts. The branches that remove or replace tokens
    // return at once, having moved m_Position themselves; the others share the increment below.
    bool Step()
    {
        const CToken& token = *m_Position;
        if (token.IsLineEnd())
            return EndLine();
        if (token.IsOperator("#")) {
            m_InDirective = true;
            m_DirectiveStart = m_Position;
            m_Definition.reset();
        } else if (token.IsOperator("\\")) {
            m_LineGoesOn = true;
        } else if (token.IsKeyword("enum")) {
            return ReadEnum();
        } else if (token.IsKeyword("DEFINE_GUID")) {
            return ReadGuid() || Fail("Unable to parse GUID definition");
        } else if (m_Definition) {
            // Comes before the lookup of macros, so bodies are stored unexpanded and their names
            // resolved at use: #define A B, then #define B 5, makes A give 5.
            if (!ReadDefinition(token))
                return false;
        } else if (m_InDirective && token.IsKeyword("define")) {
            m_Definition = Definition{};
        } else if (token.IsVariable()) {
            const auto macro = m_Parser.m_Macros.find(token.GetVariable());
            if (macro != m_Parser.m_Macros.end())
                return Expand(macro->first, macro->second) || Fail("Could not expand macro");
        }
        ++m_Position;
        return true;
    }

    bool EndLine()
    {
        const auto next = std::next(m_Position);
        if (m_LineGoesOn || !m_InDirective) {
            m_LineGoesOn = false;
            Remove(m_Position, next);
            return true;
        }
        if (m_Definition) {
            switch (m_Definition->expected) {
            case Definition::NAME:
                return Fail("Illegal syntax in macro.\n");
            case Definition::PARAMETER:
            case Definition::AFTER_PARAMETER:
                return Fail("Syntax error in header macro.\n");
            default:
                // try_emplace keeps a macro that exists: after #define A 1, a #define A 2 changes
                // nothing. A name without a body is stored as well, and its uses vanish.
                m_Parser.m_Macros.try_emplace(m_Definition->name, std::move(m_Definition->macro));
            }
            m_Definition.reset();
        }
        m_InDirective = false;
        Remove(m_DirectiveStart, next);
        return true;
    }

    // For #define ADD(a, b) a + b, ADD becomes the name, the paren leads to PARAMETER, a and b
    // fill the parameters, the closing paren leads to BODY, and a, + and b are stored there.
    bool ReadDefinition(const CToken& token)
    {
        Definition& definition = *m_Definition;
        switch (definition.expected) {
        case Definition::NAME:
            if (!token.IsVariable())
                return Fail("Illegal syntax in macro.\n");
            definition.name = token.GetVariable();
            definition.expected = Definition::AFTER_NAME;
            return true;
        case Definition::AFTER_NAME:
            // A paren here opens the parameters, so a body cannot begin with one; another token is
            // itself the first of the body.
            definition.expected = token.IsOperator("(") ? Definition::PARAMETER : Definition::BODY;
            if (definition.expected == Definition::BODY)
                definition.macro.body.push_back(token);
            return true;
        case Definition::PARAMETER:
            if (token.IsOperator(")"))
                return Fail("Missing argument in macro.\n");
            if (!token.IsVariable())
                return Fail("Incorrect syntax for macro variable.\n");
            definition.macro.parameters.push_back(token.GetVariable());
            definition.expected = Definition::AFTER_PARAMETER;
            return true;
        case Definition::AFTER_PARAMETER:
            if (!token.IsOperator(",") && !token.IsOperator(")"))
                return Fail("Missing comma operator between macro arguments.\n");
            definition.expected = token.IsOperator(",") ? Definition::PARAMETER : Definition::BODY;
            return true;
        case Definition::BODY:
            definition.macro.body.push_back(token);
        }
        return true;
    }

    /// Removes tokens and goes on behind them.
    void Remove(iterator first, iterator last)
    {
        // A removed token may be the end of an open expansion, as when a body closes with a macro
        // name whose arguments lie behind the body. Without the move to last, Run would not find
        // that end.
        for (Expansion& expansion : m_Expansions) {
            for (auto i = first; i != last; ++i) {
                if (i == expansion.end)
                    expansion.end = last;
            }
        }
        m_Position = m_List.Remove(first, last);
    }

    void AddConstant(const std::string& name, CToken value) { m_Parser.m_Macros.try_emplace(name, CMacro{{}, {std::move(value)}}); }

    /// The next token that is no line end; the position stays there. An empty token at the end of the list.
    const CToken& Peek()
    {
        static const CToken end{};
        while (m_Position != m_List.end() && m_Position->IsLineEnd())
            ++m_Position;
        return m_Position == m_List.end() ? end : *m_Position;
    }

    // Makes macros of the constants and removes the enum: enum E { A, B = 5, C } gives A 0, B 5
    // and C 6, and E is skipped on the way to the brace.
    bool ReadEnum()
    {
        const auto first = m_Position;
        const auto fail = [&] {
            if (m_Position != m_List.end() && m_Position->GetFile() != first->GetFile())
                m_Position = first;   // its file breaks off within the enum
            return Fail("Enum syntax error\n");
        };
        while (!Peek().IsOperator("{")) {
            if (m_Position == m_List.end())
                return fail();
            ++m_Position;
        }
        ++m_Position;
        // Unsigned, so that counting past 2147483647 goes to -2147483648 without overflow.
        unsigned nValue = 0;
        while (!Peek().IsOperator("}")) {
            if (!Peek().IsVariable())
                return fail();
            const std::string name = Peek().GetVariable();
            ++m_Position;
            const bool bExplicitValue = Peek().IsOperator("=");
            if (bExplicitValue) {
                ++m_Position;
                if (!Peek().IsInteger())
                    return fail();
                nValue = unsigned(Peek().GetInteger());
                ++m_Position;
            }
            CToken constant;
            constant.SetInteger(int(nValue++));
            AddConstant(name, constant);
            if (Peek().IsOperator("}"))
                break;
            if (m_Position == m_List.end() || (!bExplicitValue && !Peek().IsOperator(",")))
                return fail();
            ++m_Position;   // behind a value, any token separates
        }
        ++m_Position;
        if (m_Position != m_List.end() && m_Position->IsOperator(";"))
            ++m_Position;
        Remove(first, m_Position);
        return true;
    }

    bool ReadGuid()
    {
        const auto first = m_Position++;
        // Does not skip line markers, so from the opening paren on, a definition in an included
        // file has to stay on one line.
        const auto skip = [this](const char* szText, const char* szError) {
            if (m_Position == m_List.end() || !m_Position->IsOperator(szText))
                return Fail(szError);
            ++m_Position;
            return true;
        };
        constexpr const char* szMissingComma = "Missing comma in GUID definition.\n";

        Peek();   // a line end may follow the keyword
        if (!skip("(", "Missing opening paren in GUID definition.\n"))
            return false;
        if (m_Position == m_List.end() || !m_Position->IsVariable())
            return Fail("Invalid GUID name in GUID definition.\n");
        const std::string name = m_Position->GetVariable();
        ++m_Position;
        unsigned values[11];
        for (unsigned& nValue : values) {
            const bool bIsFirst = &nValue == values;
            if (!skip(",", szMissingComma))
                return false;
            if (m_Position == m_List.end() || !m_Position->IsInteger())
                return Fail(bIsFirst ? "Error in first GUID value.\n" : "Error in GUID value.\n");
            nValue = unsigned(m_Position->GetInteger());
            ++m_Position;
        }
        if (!skip(")", "Missing ending paren in GUID definition.\n") || !skip(";", "Missing semicolon at end of GUID definition.\n"))
            return false;

        // WORD keeps the low 16 bits, so 0x12345 would become 0x2345; the copy keeps the low 8
        // bits of the last eight values.
        GUID guid = {values[0], WORD(values[1]), WORD(values[2]), {}};
        std::copy(values + 3, values + 11, guid.Data4);
        CToken constant;
        constant.SetGuid(guid);
        constant.SetLine(first->GetLine());
        constant.SetFile(first->GetFile());
        AddConstant(name, constant);
        Remove(first, m_Position);
        return true;
    }

    /// Puts the macro's tokens in the place of its name and arguments, and goes on with the first of them.
    bool Expand(const std::string& name, const CMacro& macro)
    {
        // Open expansions are those whose text the walk is in. With A standing for B and B for A,
        // the second A is found here instead of going on forever.
        for (const Expansion& expansion : m_Expansions) {
            if (expansion.name == name)
                return Fail("Macro %s leads back to itself\n", name.c_str());
        }
        // Macros can grow without leading back: twenty of two tokens, each naming the one before
        // twice, end in 2^20 = 1048576 tokens. The extra 1 counts empty bodies too.
        m_nExpanded += int(macro.body.size()) + 1;
        if (m_nExpanded > MOST_TOKENS)
            return Fail("The text is too long with macro %s\n", name.c_str());
        const auto first = m_Position++;
        std::vector<CToken> arguments;
        const auto skip = [this](const char* szText, const char* szError) {
            if (m_Position == m_List.end() || !m_Position->IsOperator(szText))
                return Fail(szError);
            ++m_Position;
            return true;
        };
        if (!macro.parameters.empty() && !skip("(", "Unable to find opening paren in macro definition"))
            return false;
        // An argument is one token, copied before Remove takes it out: ADD(1, 2) is accepted,
        // ADD(1 + 2, 3) fails at the +.
        while (arguments.size() < macro.parameters.size()) {
            const bool bLast = arguments.size() + 1 == macro.parameters.size();
            const char* szError = bLast ? "Unable to find closing paren in macro definition" : "Missing comma in macro definition";
            if (m_Position == m_List.end())
                return Fail(szError);
            arguments.push_back(*m_Position++);
            if (!skip(bLast ? ")" : ",", szError))
                return false;
        }
        Remove(first, m_Position);

        // The body goes in back to front before this token, so m_Position finishes on its first
        // token and the walk expands macros in the body and the arguments. An empty body leaves it
        // at end.
        const auto end = m_Position;
        for (auto token = macro.body.rbegin(); token != macro.body.rend(); ++token)
            m_Position = m_List.Insert(m_Position, Substitute(*token, macro, arguments));
        // Gives a lone token the macro's name. With A for B and B for 5, the B marked A is
        // replaced in turn, so the 5 carries B.
        if (macro.body.size() == 1)
            m_Position->SetConstant(name);
        m_Expansions.push_back({name, end});
        return true;
    }

    // Turns a + b into 1 + 2 for ADD(1, 2). Other tokens are copied as they are, and of two
    // parameters with one name the later counts.
    static CToken Substitute(const CToken& token, const CMacro& macro, const std::vector<CToken>& arguments)
    {
        for (size_t i = arguments.size(); i-- > 0;) {
            if (token.IsVariable() && macro.parameters[i] == token.GetVariable())
                return arguments[i];
        }
        return token;
    }

    CParser& m_Parser;
    CTokenList& m_List;
    iterator m_Position;
    iterator m_DirectiveStart;
    bool m_InDirective = false;
    bool m_LineGoesOn = false;   // the next line end does not count
    std::optional<Definition> m_Definition;
    std::vector<Expansion> m_Expansions;
    int m_nExpanded = 0;   // tokens of all expansions
};

bool CParser::ProcessMacros(CTokenList& list) { return CMacroPass(*this, list).Run(); }
