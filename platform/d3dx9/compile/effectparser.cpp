/*
 * Reads the tokens of an effect file once from front to back and sorts them into an EffectFile.
 * Parameters, samplers and techniques become data, with initial values and states computed on the
 * spot, while structs, statics and functions are kept as text for the shader translator, tied to
 * their source lines. Since names are resolved as they are met, a texture has to be declared
 * before the sampler that uses it. Only the kinds of plain samplers wait until the end, when the
 * whole file is known. Any error is thrown as an EffectError with its place and ends the parse.
 */
#include "effectparser.h"
#include "effectstates.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>

namespace {

struct NumberType
{
    D3DXPARAMETER_TYPE type;
    D3DXPARAMETER_CLASS kind;
    UINT rows, columns;
};

/// "float", "float3", "int4x4", "matrix" and the like.
std::optional<NumberType> FindNumberType(std::string_view name)
{
    // Every matrix has this kind, whatever its storage order; that is noted separately in
    // rowMajor.
    if (name == "matrix")
        return NumberType{D3DXPT_FLOAT, D3DXPC_MATRIX_ROWS, 4, 4};
    if (name == "vector")
        return NumberType{D3DXPT_FLOAT, D3DXPC_VECTOR, 1, 4};
    // Half and double become float here, so later steps know just three number types.
    constexpr std::pair<std::string_view, D3DXPARAMETER_TYPE> bases[] = {
        {"float", D3DXPT_FLOAT}, {"half", D3DXPT_FLOAT}, {"double", D3DXPT_FLOAT}, {"int", D3DXPT_INT}, {"bool", D3DXPT_BOOL}};
    for (const auto& [base, type] : bases) {
        if (!name.starts_with(base))
            continue;
        // What follows the base must be nothing, one side or two sides: "float3x4" gives 3 rows
        // and 4 columns, while "float5" and "floats" match no form and end as nullopt.
        const std::string_view size = name.substr(base.size());
        const auto isSide = [](char c) { return c >= '1' && c <= '4'; };
        if (size.empty())
            return NumberType{type, D3DXPC_SCALAR, 1, 1};
        if (size.size() == 1 && isSide(size[0]))
            return NumberType{type, D3DXPC_VECTOR, 1, UINT(size[0] - '0')};
        if (size.size() == 3 && isSide(size[0]) && size[1] == 'x' && isSide(size[2]))
            return NumberType{type, D3DXPC_MATRIX_ROWS, UINT(size[0] - '0'), UINT(size[2] - '0')};
    }
    return std::nullopt;
}

struct ObjectType
{
    const char* name;
    D3DXPARAMETER_TYPE type;
};
constexpr ObjectType TEXTURES[] = {{"texture", D3DXPT_TEXTURE},
                                   {"texture1d", D3DXPT_TEXTURE1D},
                                   {"texture2d", D3DXPT_TEXTURE2D},
                                   {"texture3d", D3DXPT_TEXTURE3D},
                                   {"texturecube", D3DXPT_TEXTURECUBE}};
// A plain one takes its kind from elsewhere.
constexpr ObjectType SAMPLERS[] = {{"sampler", D3DXPT_TEXTURE},
                                   {"sampler1d", D3DXPT_TEXTURE1D},
                                   {"sampler2d", D3DXPT_TEXTURE2D},
                                   {"sampler3d", D3DXPT_TEXTURE3D},
                                   {"samplercube", D3DXPT_TEXTURECUBE}};

template <size_t COUNT>
const ObjectType* FindObjectType(const ObjectType (&types)[COUNT], const Token& name)
{
    for (const ObjectType& type : types)
        if (name.IsWord(type.name))
            return &type;
    return nullptr;
}

SamplerKind KindOf(D3DXPARAMETER_TYPE type)
{
    // Plain and one-dimensional types count as flat; FinishSamplers may correct a plain one
    // afterwards.
    return type == D3DXPT_TEXTURE3D ? SamplerKind::Volume : type == D3DXPT_TEXTURECUBE ? SamplerKind::Cube : SamplerKind::Flat;
}

bool IsModifier(const Token& token)
{
    constexpr const char* modifiers[] = {"shared", "uniform", "const", "extern", "row_major", "column_major"};
    return std::any_of(std::begin(modifiers), std::end(modifiers), [&](const char* szWord) { return token.IsWord(szWord); });
}

class Parser
{
public:
    // Serves for one parse only, since Parse moves the result out. The source is held by reference
    // and must outlive the parser.
    explicit Parser(const EffectSource& source) : m_Source(source), m_Tokens(Tokenize(source.text)) {}

    EffectFile Parse()
    {
        while (Peek().kind != TokenKind::End)
            ParseDeclaration();
        // Must come last: it looks through the whole file for uses of each sampler.
        FinishSamplers();
        return std::move(m_File);
    }

private:
    // Looking past the end gives the last token again, so callers can look ahead without checking.
    // Parse relies on that last token being the End token.
    const Token& Peek(size_t nAhead = 0) const { return m_Tokens[std::min(m_nAt + nAhead, m_Tokens.size() - 1)]; }

    const Token& Next()
    {
        const Token& token = Peek();
        // Loops that skip tokens depend on this throw to stop when a bracket or semicolon is
        // missing.
        if (token.kind == TokenKind::End)
            throw EffectError(token.place, "unexpected end of file");
        ++m_nAt;
        return token;
    }

    bool Accept(std::string_view sign)
    {
        if (!Peek().Is(sign))
            return false;
        ++m_nAt;
        return true;
    }

    void Expect(std::string_view sign)
    {
        if (!Accept(sign))
            Fail("\"" + std::string(sign) + "\" expected");
    }

    std::string ExpectWord(const char* szWhat)
    {
        if (Peek().kind != TokenKind::Word)
            Fail(std::string(szWhat) + " expected");
        return std::string(Next().text);
    }

    [[noreturn]] void Fail(const std::string& text) const
    {
        // Names the token not yet taken, so a check has to fail before calling Next if the message
        // is to point at the culprit.
        const Token& token = Peek();
        throw EffectError(token.place, token.kind == TokenKind::End ? text + " at the end of the file"
                                                                    : text + " before \"" + std::string(token.text) + "\"");
    }

    /// Skips to the end of the bracket that was just opened, over those that lie in it.
    void SkipBrackets()
    {
        constexpr std::string_view opening = "({[", closing = ")}]";
        // Starts at 1 for the bracket already taken. In "a(b))" the depth goes 1, 2, 1, 0 and the
        // loop ends behind the last bracket. All three kinds share one count.
        for (int nDepth = 1; nDepth > 0;) {
            const Token& token = Next();
            if (token.kind != TokenKind::Sign)
                continue;
            nDepth += opening.find(token.text) != opening.npos;
            if (nDepth > DEEPEST)
                Fail("too many brackets");
            nDepth -= closing.find(token.text) != closing.npos;
        }
    }

    void SkipStatement()
    {
        // Semicolons within braces belong to members or statements and are passed over: "struct V
        // { float a; };" ends at the last one.
        while (!Accept(";"))
            if (Next().Is("{"))
                SkipBrackets();
    }

    void SkipAnnotation()
    {
        if (Accept("<"))
            while (!Next().Is(">")) {}
    }

    std::string_view TextBetween(size_t nFirst, size_t nEnd) const
    {
        // Cuts from the source itself, so blanks and line breaks between the tokens survive.
        // `nEnd` is the token behind the last one wanted and must be greater than `nFirst`.
        const size_t nStart = m_Tokens[nFirst].offset;
        const Token& last = m_Tokens[nEnd - 1];
        return std::string_view(m_Source.text.GetText()).substr(nStart, last.offset + last.text.size() - nStart);
    }

    // Passes the starting line along, so that errors found later in this code can be traced to the
    // effect file.
    void KeepCode(size_t nFirst) { m_File.code.AddLines(TextBetween(nFirst, m_nAt), m_Source.text, m_Tokens[nFirst].line); }

    void ParseDeclaration()
    {
        const size_t nFirst = m_nAt;
        if (Accept(";"))
            return;
        if (Peek().IsWord("technique")) {
            ParseTechnique();
        } else if (Peek().IsWord("struct") || Peek().IsWord("typedef") || Peek().IsWord("static") ||
                   (Peek().IsWord("const") && Peek(1).IsWord("static"))) {
            // Statics count as code, not as parameters, and reach the shader text unchanged.
            SkipStatement();
            KeepCode(nFirst);
        } else if (Peek().IsWord("string")) {
            // Strings are dropped: they become neither parameters nor shader code.
            SkipStatement();
        } else if (FindObjectType(TEXTURES, Peek(IsModifier(Peek())))) {
            // In the test above IsModifier counts as 0 or 1, so the type may stand behind one
            // modifier.
            ParseTextures();
        } else if (FindObjectType(SAMPLERS, Peek(IsModifier(Peek())))) {
            ParseSamplers();
        } else {
            // Tells functions from parameters by the token behind type and name: "(" in `float4
            // PS(`, something else in `float4 Color;`.
            size_t nType = 0;
            while (IsModifier(Peek(nType)) || Peek(nType).IsWord("inline"))
                ++nType;
            if (Peek(nType + 2).Is("("))
                ParseFunction();
            else
                ParseParameters();
        }
    }

    // Functions

    void ParseFunction()
    {
        FunctionDeclaration function;
        const TextPlace place = Peek().place;
        // All words before the name go into the result type, each with a blank behind it;
        // BindArguments searches for "void " in that form.
        while (!Peek(1).Is("("))
            function.result += std::string(Next().text) + " ";
        function.name = ExpectWord("function name");
        Expect("(");
        // f(void) is the same as f().
        if (Peek().IsWord("void") && Peek(1).Is(")"))
            Next();
        while (!Accept(")")) {
            function.arguments.push_back(ParseArgument());
            if (!Peek().Is(")"))
                Expect(",");
        }
        if (Accept(":"))
            function.semantic = " : " + ExpectWord("semantic");

        // The head is put together anew instead of copied, because ParseArgument leaves out
        // `uniform` and replaces plain samplers.
        std::string head = function.result + function.name + "(";
        for (const FunctionArgument& argument : function.arguments)
            head += (&argument == function.arguments.data() ? "" : ", ") + argument.text;
        head += ")" + function.semantic;
        m_File.code.AddLine(head, place);
        const size_t nBody = m_nAt;
        // A mere prototype is kept as code but not listed as a function, so a pass cannot find it
        // as an entry point.
        if (!Accept(";")) {
            Expect("{");
            SkipBrackets();
            m_File.functions.push_back(std::move(function));
        }
        KeepCode(nBody);
    }

    /// Reads one argument, up to the comma or bracket behind it. Its name is the last word before a semantic, default or array
    /// size.
    FunctionArgument ParseArgument()
    {
        FunctionArgument argument;
        bool bNamed = false;
        while (!Peek().Is(",") && !Peek().Is(")")) {
            const Token& token = Next();
            if (token.IsWord("uniform")) {
                argument.uniform = true;
                continue;
            }
            // From here on words no longer change the name: in "float2 Tex : TEXCOORD0" it stays
            // "Tex".
            bNamed |= token.Is(":") || token.Is("=") || token.Is("[");
            if (!bNamed && token.kind == TokenKind::Word)
                argument.name = token.text;
            if (token.Is("(")) {
                // Takes the bracket as one piece, so the comma in a default such as float2(1, 2)
                // does not end the argument.
                const size_t nFirst = m_nAt - 1;
                SkipBrackets();
                argument.text += TextBetween(nFirst, m_nAt);
            } else {
                // A function's sampler argument needs a definite type, and a plain one is taken as
                // two-dimensional.
                argument.text += token.Is("sampler") ? "sampler2D" : token.text;
            }
            argument.text += ' ';
        }
        return argument;
    }

    // Parameters

    void ParseParameters()
    {
        // Holds what all names of one declaration share: in "float3 a, b[2];" both start as copies
        // of it.
        ParameterDeclaration base;
        for (; IsModifier(Peek()); Next()) {
            base.shared |= Peek().IsWord("shared");
            base.rowMajor |= Peek().IsWord("row_major");
        }
        const std::optional<NumberType> type = Peek().kind == TokenKind::Word ? FindNumberType(Peek().text) : std::nullopt;
        if (!type)
            Fail("declaration expected");
        Next();
        base.type = type->type;
        base.kind = type->kind;
        base.rows = type->rows;
        base.columns = type->columns;
        do {
            ParameterDeclaration parameter = base;
            parameter.declaredAt = Peek().place;
            parameter.name = ExpectWord("name");
            if (Accept("[")) {
                constexpr double fMost = 4096;
                const std::vector<double> size = ParseSum();
                // The size may be a sum, so [2 * 4] gives 8. A fraction is cut off below: 2.5
                // gives 2.
                if (size.size() != 1 || size[0] < 1 || size[0] > fMost)
                    Fail("array size from 1 to 4096 expected");
                parameter.elements = UINT(size[0]);
                Expect("]");
            }
            ParseSemantics(parameter.semantic, parameter.reg, 'c');
            SkipAnnotation();
            if (Accept("="))
                parameter.values = ParseValues(parameter);
            AddParameter(std::move(parameter));
        } while (Accept(","));
        Expect(";");
    }

    void AddParameter(ParameterDeclaration parameter)
    {
        // Textures and numbers share this list and thus their names. Samplers store indexes into
        // it, so entries may only be added at the end.
        for (const ParameterDeclaration& other : m_File.parameters)
            if (other.name == parameter.name)
                throw EffectError(parameter.declaredAt, "\"" + parameter.name + "\" is declared twice");
        m_File.parameters.push_back(std::move(parameter));
    }

    /// ": SEMANTIC" and ": register(c3)", in any order and number.
    void ParseSemantics(std::string& semantic, int& nReg, char nRegisterKind)
    {
        while (Accept(":")) {
            if (!Peek().IsWord("register")) {
                // With several semantics the last one stays.
                semantic = ExpectWord("semantic");
                continue;
            }
            Next();
            Expect("(");
            const std::string name = ExpectWord("register");
            constexpr int nMost = 4096;
            // The kind is compared in lower case and must be followed by digits only: for 'c',
            // both "c3" and "C3" give 3, while "c" and "s3" are errors. Without a register `nReg`
            // keeps the value it came with.
            if ((name[0] | 32) == nRegisterKind && name.size() > 1 && name.find_first_not_of("0123456789", 1) == name.npos)
                nReg = std::min(atoi(name.c_str() + 1), nMost);
            else
                Fail("register name expected");
            Expect(")");
        }
    }

    std::vector<float> ParseValues(const EffectParameter& parameter)
    {
        const std::vector<double> values = ParseSum();
        std::vector<float> numbers(values.begin(), values.end());
        const size_t nNeeded = size_t(parameter.AllRows()) * parameter.columns;
        // A single number fills the whole parameter: 1 for a float4 gives 1, 1, 1, 1. Otherwise
        // missing numbers become 0 and surplus ones are dropped, so {1, 2} gives 1, 2, 0, 0.
        if (numbers.size() == 1)
            numbers.resize(nNeeded, numbers[0]);
        numbers.resize(nNeeded, 0);
        return numbers;
    }

    // Values: a list of numbers each; a single number meets every number of the other side.

    using Values = std::vector<double>;

    template <typename Operation>
    Values Combine(const Values& a, const Values& b, Operation operation) const
    {
        // {1, 2, 3} * 2 gives {2, 4, 6}, while sizes 2 and 3 do not go together. An empty list is
        // refused, as there is no number to take from it.
        if (a.empty() || b.empty() || (a.size() != b.size() && a.size() != 1 && b.size() != 1))
            Fail("values of one size expected");
        Values result(std::max(a.size(), b.size()));
        for (size_t i = 0; i < result.size(); ++i)
            result[i] = operation(a[a.size() == 1 ? 0 : i], b[b.size() == 1 ? 0 : i]);
        return result;
    }

    Values ParseSum()
    {
        // Products are read first and so bind tighter; the loop works from left to right, so 8 - 3
        // - 2 is 3.
        Values values = ParseProduct();
        while (true) {
            if (Accept("+"))
                values = Combine(values, ParseProduct(), std::plus());
            else if (Accept("-"))
                values = Combine(values, ParseProduct(), std::minus());
            else
                return values;
        }
    }

    Values ParseProduct()
    {
        // Division by zero gives 0 here, which keeps infinities out of the values.
        Values values = ParseValue();
        while (true) {
            if (Accept("*"))
                values = Combine(values, ParseValue(), std::multiplies());
            else if (Accept("/"))
                values = Combine(values, ParseValue(), [](double a, double b) { return b == 0 ? 0 : a / b; });
            else
                return values;
        }
    }

    Values ParseList(std::string_view closing)
    {
        // Nested lists are flattened: {1, {2, 3}} gives 1, 2, 3. A comma before the closing sign
        // is allowed. Round brackets come here as well, so (1 + 2) is a list of one number.
        Values all;
        while (!Accept(closing)) {
            const Values values = ParseSum();
            all.insert(all.end(), values.begin(), values.end());
            if (!Peek().Is(closing))
                Expect(",");
        }
        return all;
    }

    Values ParseValue()
    {
        // Every bracket and every leading sign comes back through here, so this bounds the
        // recursion. After a throw the count stays raised, which does no harm as the parse is
        // over.
        if (m_nDepth >= DEEPEST)
            Fail("too many brackets");
        ++m_nDepth;
        Values values = ParseSingleValue();
        --m_nDepth;
        return values;
    }

    Values ParseSingleValue()
    {
        // Computed as 0 minus the value, so it works on lists too: -{1, 2} gives -1, -2.
        if (Accept("-"))
            return Combine({0}, ParseValue(), std::minus());
        if (Accept("+"))
            return ParseValue();
        if (Accept("("))
            return ParseList(")");
        if (Accept("{"))
            return ParseList("}");
        const Token& token = Peek();
        if (token.kind == TokenKind::Number) {
            Next();
            // strtod needs a closing zero, hence the string, and stops by itself at a suffix such
            // as "f".
            return {strtod(std::string(token.text).c_str(), nullptr)};
        }
        if (token.IsWord("true") || token.IsWord("false")) {
            Next();
            // `token` still refers to the word itself, since Next only moves the index.
            return {token.IsWord("true") ? 1.0 : 0.0};
        }
        const std::optional<NumberType> type = token.kind == TokenKind::Word ? FindNumberType(token.text) : std::nullopt;
        if (!type || !Peek(1).Is("("))
            Fail("value expected");
        Next();
        Next();
        // Constructors may nest: float4(float3(1, 2, 3), 1) gives four numbers. One number fills
        // all, so float3(0.5) gives three halves; any other count must match exactly.
        Values values = ParseList(")");
        const size_t nSize = size_t(type->rows) * type->columns;
        if (values.size() == 1)
            values.resize(nSize, values[0]);
        if (values.size() != nSize)
            Fail(std::to_string(nSize) + " numbers expected");
        return values;
    }

    // Textures and samplers

    void ParseTextures()
    {
        ParameterDeclaration base;
        for (; IsModifier(Peek()); Next())
            base.shared |= Peek().IsWord("shared");
        base.kind = D3DXPC_OBJECT;
        // ParseDeclaration has already seen a texture type here, so the search finds one.
        base.type = FindObjectType(TEXTURES, Next())->type;
        do {
            ParameterDeclaration texture = base;
            texture.declaredAt = Peek().place;
            texture.name = ExpectWord("name");
            ParseSemantics(texture.semantic, texture.reg, 't');
            SkipAnnotation();
            AddParameter(std::move(texture));
        } while (Accept(","));
        Expect(";");
    }

    void ParseSamplers()
    {
        while (IsModifier(Peek()))
            Next();
        const D3DXPARAMETER_TYPE type = FindObjectType(SAMPLERS, Next())->type;
        do {
            SamplerDeclaration sampler;
            std::string semantic;
            int nReg = -1;
            const TextPlace place = Peek().place;
            sampler.name = ExpectWord("name");
            ParseSemantics(semantic, nReg, 's');
            SkipAnnotation();
            // Without a register the stage is the number of samplers declared before: the third
            // gets stage 2.
            sampler.stage = nReg >= 0 ? UINT(nReg) : UINT(m_File.samplers.size());
            if (sampler.stage >= D3D_STAGES)
                throw EffectError(place, "more than 16 samplers");
            if (Accept("=")) {
                if (Peek().IsWord("sampler_state"))
                    Next();
                Expect("{");
                while (!Accept("}"))
                    ParseSamplerState(sampler);
            }
            // Runs parallel to m_File.samplers; FinishSamplers reads both with the same index.
            m_SamplerTypes.push_back(type);
            m_File.samplers.push_back(std::move(sampler));
        } while (Accept(","));
        Expect(";");
    }

    void ParseSamplerState(SamplerDeclaration& sampler)
    {
        const Token& name = Next();
        Expect("=");
        if (name.IsWord("texture")) {
            // The texture may be written as <name>, (name) or just name.
            const bool bBracket = Accept("<") || Accept("(");
            const Token& texture = Peek();
            const std::string textureName = ExpectWord("texture name");
            // Only textures declared so far are found, and the sampler keeps the index, not the
            // name.
            for (size_t i = 0; i < m_File.parameters.size(); ++i)
                if (m_File.parameters[i].name == textureName && m_File.parameters[i].IsTexture())
                    sampler.texture = int(i);
            if (sampler.texture < 0)
                throw EffectError(texture.place, "no texture is called \"" + textureName + "\"");
            if (bBracket && !Accept(">"))
                Expect(")");
            Expect(";");
            return;
        }
        const StateName* pState = FindSamplerState(name);
        if (!pState)
            throw EffectError(name.place, "unknown sampler state \"" + std::string(name.text) + "\"");
        sampler.states.push_back({D3DSAMPLERSTATETYPE(pState->type), ParseStateValue(*pState)});
    }

    /// The kind of a plain sampler: its texture's, else that of the first function that reads it.
    void FinishSamplers()
    {
        constexpr std::pair<std::string_view, SamplerKind> readers[] = {
            {"tex1D", SamplerKind::Flat}, {"tex2D", SamplerKind::Flat}, {"tex3D", SamplerKind::Volume}, {"texCUBE", SamplerKind::Cube}};
        for (size_t i = 0; i < m_File.samplers.size(); ++i) {
            SamplerDeclaration& sampler = m_File.samplers[i];
            D3DXPARAMETER_TYPE type = m_SamplerTypes[i];
            // A texture with a definite type settles the question: a sampler on a texturecube is a
            // cube sampler.
            if (type == D3DXPT_TEXTURE && sampler.texture >= 0)
                type = m_File.parameters[size_t(sampler.texture)].type;
            sampler.kind = KindOf(type);
            if (type != D3DXPT_TEXTURE)
                continue;
            // Starts at 2, as each match looks two tokens back: reader, bracket, sampler.
            // Comparing only the start of the reader's name lets tex2Dlod count as tex2D. If
            // nothing matches, the sampler stays flat.
            for (size_t at = 2; at < m_Tokens.size(); ++at) {
                const auto pReader = std::find_if(std::begin(readers), std::end(readers), [&](const auto& entry) {
                    return m_Tokens[at].Is(sampler.name) && m_Tokens[at - 1].Is("(") && m_Tokens[at - 2].text.starts_with(entry.first);
                });
                if (pReader != std::end(readers)) {
                    sampler.kind = pReader->second;
                    break;
                }
            }
        }
    }

    // Techniques

    void ParseTechnique()
    {
        Next();
        TechniqueDeclaration technique;
        // The name is optional for techniques and passes.
        if (Peek().kind == TokenKind::Word)
            technique.name = Next().text;
        SkipAnnotation();
        Expect("{");
        while (!Accept("}")) {
            if (!Peek().IsWord("pass"))
                Fail("\"pass\" expected");
            Next();
            technique.passes.push_back(ParsePass());
        }
        m_File.techniques.push_back(std::move(technique));
    }

    PassDeclaration ParsePass()
    {
        PassDeclaration pass;
        if (Peek().kind == TokenKind::Word)
            pass.name = Next().text;
        SkipAnnotation();
        Expect("{");
        while (!Accept("}")) {
            const Token& name = Next();
            // Stray semicolons are allowed; the one behind a state is already taken by
            // ParseStateValue or ParseShader.
            if (name.Is(";"))
                continue;
            Expect("=");
            if (name.IsWord("vertexshader")) {
                pass.vertexShader = ParseShader();
            } else if (name.IsWord("pixelshader")) {
                pass.pixelShader = ParseShader();
            } else {
                const StateName* pState = FindRenderState(name);
                if (!pState)
                    throw EffectError(name.place, "unknown state \"" + std::string(name.text) + "\"");
                pass.states.push_back({D3DRENDERSTATETYPE(pState->type), ParseStateValue(*pState)});
            }
        }
        return pass;
    }

    ShaderCall ParseShader()
    {
        ShaderCall call;
        call.place = Peek().place;
        if (!Peek().IsWord("compile"))
            Fail("\"compile\" expected");
        Next();
        // The profile must be there but is not kept: whether the shader is a vertex or pixel
        // shader follows from the state it is assigned to.
        ExpectWord("profile");
        call.function = ExpectWord("function name");
        Expect("(");
        const size_t nFirst = m_nAt;
        SkipBrackets();
        // m_nAt now lies behind the closing bracket, so m_nAt - 1 is that bracket. For "VS(1,
        // true)" the arguments are "1, true"; for "VS()" they stay empty, as TextBetween needs at
        // least one token.
        if (m_nAt - 1 > nFirst)
            call.arguments = TextBetween(nFirst, m_nAt - 1);
        Expect(";");
        return call;
    }

    DWORD ParseStateValue(const StateName& state)
    {
        DWORD nValue = 0;
        do {
            const Token& token = Peek();
            // The list of words ends with an entry without a name. A word that is not in it is
            // read as a value instead.
            const StateWord* pWord = state.words;
            while (pWord->name && !token.IsWord(pWord->name))
                ++pWord;
            if (pWord->name) {
                Next();
                nValue |= pWord->value;
                // In a do loop this goes on to the condition, so a "|" behind the word is still
                // read.
                continue;
            }
            const Values numbers = ParseValue();
            if (numbers.size() != 1)
                Fail("one number expected");
            if (state.isFloat) {
                // Float states carry the bits of the number in a DWORD: 1.0 becomes 0x3F800000.
                const float fNumber = float(numbers[0]);
                memcpy(&nValue, &fNumber, sizeof(nValue));
            } else {
                // The range covers signed and unsigned 32-bit values. Going through int64_t makes
                // -1 become 0xFFFFFFFF, whereas converting a negative double straight to DWORD is
                // undefined. Flags add up: 1 | 2 gives 3.
                nValue |= DWORD(int64_t(std::clamp(numbers[0], -2147483648.0, 4294967295.0)));
            }
        } while (Accept("|"));
        Expect(";");
        return nValue;
    }

    static constexpr int DEEPEST = 64;   // brackets within brackets

    const EffectSource& m_Source;
    std::vector<Token> m_Tokens;
    // Only moves forward; decisions are made by looking ahead, not by going back.
    size_t m_nAt = 0;
    int m_nDepth = 0;
    EffectFile m_File;
    std::vector<D3DXPARAMETER_TYPE> m_SamplerTypes;
};

}

EffectFile ParseEffect(const EffectSource& source) { return Parser(source).Parse(); }
