/*
 * Turns effect text into an EffectProgram, and packs programs or single shaders into buffers. For
 * an effect, the preprocessed text is parsed, its numbers are placed in constant buffers, and HLSL
 * is put together from those buffers, the samplers and the remaining code; each shader that a pass
 * names is then translated from that HLSL. D3DXCompileShader takes the same road for one function,
 * but places globals by register. Errors travel as EffectError up to the public functions, which
 * describe them with the source they hold. Finished effects stay in a map for the life of the
 * process.
 */
#include "effectcompiler.h"
#include "d3d9link.h"
#include "effectparser.h"
#include "shadertranslator.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <cstring>
#include <map>

namespace {

std::string TypeName(const EffectParameter& parameter)
{
    // Written anew from the parsed type, so "half3" comes out as "float3" and "matrix" as
    // "float4x4". A scalar gets no number.
    std::string name = parameter.type == D3DXPT_INT ? "int" : parameter.type == D3DXPT_BOOL ? "bool" : "float";
    if (parameter.kind == D3DXPC_MATRIX_ROWS)
        name += std::to_string(parameter.rows) + "x" + std::to_string(parameter.columns);
    else if (parameter.kind == D3DXPC_VECTOR)
        name += std::to_string(parameter.columns);
    return name;
}

std::string Declaration(const EffectParameter& parameter)
{
    return TypeName(parameter) + " " + parameter.name + (parameter.elements ? "[" + std::to_string(parameter.elements) + "]" : "");
}

/// Gives the numbers of one type their places in a constant buffer, and declares that buffer.
UINT PlaceParameters(std::vector<ParameterDeclaration>& parameters, D3DXPARAMETER_TYPE type, const char* szBuffer, SourceText& hlsl)
{
    // Points into the caller's vector, so that the places below are stored in the parameters
    // themselves.
    std::vector<ParameterDeclaration*> placed;
    // Arrays last: what changes with every draw then lies close together.
    for (const bool bArrays : {false, true})
        for (ParameterDeclaration& parameter : parameters)
            if (parameter.type == type && !parameter.IsTexture() && (parameter.elements > 0) == bArrays)
                placed.push_back(&parameter);
    // A type that does not occur gets no buffer at all, and its register count is 0.
    if (placed.empty())
        return 0;
    UINT nNext = 0;
    hlsl.AddLine(szBuffer, {});
    for (ParameterDeclaration* pParameter : placed) {
        // Places count single numbers, four to a register. Arrays and matrices start at a register
        // of their own.
        const bool bWholeRegisters = pParameter->elements || pParameter->kind == D3DXPC_MATRIX_ROWS;
        // After a float3 at place 0, a float2 would need 3 + 2 = 5 places and moves on to place 4,
        // while a float still fits at place 3.
        const bool bCrosses = nNext % 4 + pParameter->columns > 4;   // no vector lies in two registers
        pParameter->place = bWholeRegisters || bCrosses ? (nNext + 3) / 4 * 4 : nNext;
        // Every row of an array or matrix takes a full register, however narrow it is.
        nNext = pParameter->place + (bWholeRegisters ? pParameter->AllRows() * 4 : pParameter->columns);
        // said aloud, as compilers differ in what they put behind the last row of a narrow matrix
        const std::string place = "c" + std::to_string(pParameter->place / 4) + "." + "xyzw"[pParameter->place % 4];
        // Place 7 is written as c1.w. Matrices are declared row_major whatever modifier the effect
        // gave them, because their places were counted by rows.
        hlsl.AddLine((pParameter->kind == D3DXPC_MATRIX_ROWS ? "row_major " : "") + Declaration(*pParameter) + " : packoffset(" + place +
                         ");",
                     pParameter->declaredAt);
    }
    hlsl.AddLine("};", {});
    // Whole registers: 5 numbers need 2.
    return (nNext + 3) / 4;
}

void DeclareSamplers(const EffectFile& file, SourceText& hlsl)
{
    for (const SamplerDeclaration& sampler : file.samplers) {
        // One-dimensional samplers have no kind of their own and are declared as sampler2D.
        const char* szType = sampler.kind == SamplerKind::Volume ? "sampler3D "
                             : sampler.kind == SamplerKind::Cube ? "samplerCUBE "
                                                                 : "sampler2D ";
        hlsl.AddLine(szType + sampler.name + " : register(s" + std::to_string(sampler.stage) + ");", {});
    }
    // Reads such a sampler in the middle of its height. The macro must come before the effect's
    // code, which may use it.
    hlsl.AddLine("#define tex1D(s, x) tex2D(s, float2(x, 0.5))", {});
}

/// Compiles the shaders that the passes call; equal calls once.
class ShaderCompiler
{
public:
    // Keeps references only: both must outlive the compiler, and the HLSL must be complete before
    // the first Compile.
    ShaderCompiler(const EffectFile& file, const SourceText& hlsl) : m_File(file), m_Hlsl(hlsl) {}

    const std::vector<DWORD>& Compile(const ShaderCall& call, bool bVertex)
    {
        // The key is the stage and the text of the call, so equal values written differently are
        // compiled separately. References into a map stay valid as it grows, which lets the result
        // be returned without a copy.
        std::vector<DWORD>& words = m_Done[{bVertex, call.function + "(" + call.arguments + ")"}];
        // An empty entry has not been compiled yet. One left behind by an exception is simply
        // tried again.
        if (!words.empty())
            return words;
        const auto function = std::find_if(m_File.functions.begin(), m_File.functions.end(),
                                           [&](const FunctionDeclaration& declaration) { return declaration.name == call.function; });
        if (function == m_File.functions.end())
            throw EffectError(call.place, "there is no function \"" + call.function + "\"");
        const auto isUniform = [](const FunctionArgument& argument) { return argument.uniform; };
        // With nothing to bind, the function itself can be the entry point.
        if (call.arguments.empty() && std::none_of(function->arguments.begin(), function->arguments.end(), isUniform))
            return words = TranslateShader(m_Hlsl, bVertex, call.function, call.place);
        // The wrapper goes into a copy, or the next call would find a second function of the same
        // name.
        SourceText hlsl = m_Hlsl;
        hlsl.AddLine(BindArguments(*function, call), call.place);
        return words = TranslateShader(hlsl, bVertex, ENTRY, call.place);
    }

private:
    static constexpr const char* ENTRY = "d3dEntry";

    /// A function with the other arguments that calls the first with the given ones.
    static std::string BindArguments(const FunctionDeclaration& function, const ShaderCall& call)
    {
        // For `float4 PS(float2 t : TEXCOORD0, uniform float k) : COLOR` called with "0.5", the
        // result is in essence `float4 d3dEntry(float2 t : TEXCOORD0) : COLOR { return PS(t, 0.5);
        // }`. Uniform arguments take the given values in order; the others are passed through by
        // name.
        std::string head, values;
        size_t at = 0;
        for (const FunctionArgument& argument : function.arguments) {
            std::string value = argument.name;
            if (argument.uniform) {
                const size_t nEnd = EndOfArgument(call.arguments, at);
                // After the last value `at` lies one behind the end of the text. The min keeps
                // substr from throwing, and the empty value then gives the error below.
                value = call.arguments.substr(std::min(at, call.arguments.size()), nEnd - at);
                at = nEnd + 1;
                if (value.empty())
                    throw EffectError(call.place, "\"" + function.name + "\" needs more arguments");
            } else {
                head += (head.empty() ? "" : ", ") + argument.text;
            }
            values += (values.empty() ? "" : ", ") + value;
        }
        // ParseFunction puts a blank behind each word of the result type, so "void " is found
        // behind modifiers too.
        const bool bGivesNothing = function.result.find("void ") != std::string::npos;
        return function.result + ENTRY + "(" + head + ")" + function.semantic + " { " + (bGivesNothing ? "" : "return ") + function.name +
               "(" + values + "); }";
    }

    /// The next comma outside of brackets, or the end.
    static size_t EndOfArgument(const std::string& arguments, size_t at)
    {
        // In "float2(1, 2), 3" the comma within the brackets is passed over and the one at
        // position 12 ends the argument.
        int nDepth = 0;
        for (; at < arguments.size(); ++at) {
            nDepth += (arguments[at] == '(') - (arguments[at] == ')');
            if (arguments[at] == ',' && nDepth == 0)
                break;
        }
        return at;
    }

    const EffectFile& m_File;
    const SourceText& m_Hlsl;
    std::map<std::pair<bool, std::string>, std::vector<DWORD>> m_Done;
};

/// The stages whose samplers the shader declares: unused ones are gone from its text.
UINT UsedStages(const std::vector<DWORD>& words)
{
    D3DShaderCode code;
    D3DUnpackShader(words.data(), code);
    // The translated text names the stage of each sampler right behind these words.
    constexpr std::string_view binding = "layout(binding = ";
    UINT nStages = 0;
    // Gives one bit per stage: bindings 0 and 3 make 9. The mask keeps the shift within 32 bits.
    for (size_t at = code.body.find(binding); at != std::string::npos; at = code.body.find(binding, at + 1))
        nStages |= 1u << (atoi(code.body.c_str() + at + binding.size()) & 31);
    return nStages;
}

EffectProgram BuildProgram(const EffectSource& source)
{
    EffectFile file = ParseEffect(source);
    EffectProgram program;
    SourceText hlsl;
    // Each call also stores the places in file.parameters, so all three must run before the
    // parameters are copied into the program.
    program.floats = PlaceParameters(file.parameters, D3DXPT_FLOAT, "cbuffer d3dcF : register(b0) {", hlsl);
    program.ints = PlaceParameters(file.parameters, D3DXPT_INT, "cbuffer d3dcI : register(b1) {", hlsl);
    program.bools = PlaceParameters(file.parameters, D3DXPT_BOOL, "cbuffer d3dcB : register(b2) {", hlsl);
    DeclareSamplers(file, hlsl);
    // Comes last, since the code uses the constants and samplers declared above it.
    hlsl.AddLines(file.code.GetText(), file.code, 0);

    program.functions = UINT(file.functions.size());
    // Copies only the EffectParameter part of each declaration; what served parsing alone stays
    // behind.
    program.parameters.assign(file.parameters.begin(), file.parameters.end());
    program.samplers.assign(file.samplers.begin(), file.samplers.end());
    ShaderCompiler compiler(file, hlsl);
    for (const TechniqueDeclaration& declared : file.techniques) {
        EffectTechnique& technique = program.techniques.emplace_back();
        technique.name = declared.name;
        for (const PassDeclaration& declaredPass : declared.passes) {
            EffectPass& pass = technique.passes.emplace_back();
            pass.name = declaredPass.name;
            pass.states = declaredPass.states;
            if (declaredPass.vertexShader.has_value() != declaredPass.pixelShader.has_value())
                throw EffectError((declaredPass.vertexShader ? declaredPass.vertexShader : declaredPass.pixelShader)->place,
                                  "a pass has both shaders or none");
            // A pass without shaders keeps its states and gets no samplers.
            if (!declaredPass.vertexShader)
                continue;
            pass.vertexShader = compiler.Compile(*declaredPass.vertexShader, true);
            pass.pixelShader = compiler.Compile(*declaredPass.pixelShader, false);
            // A sampler belongs to the pass if either shader reads its stage. Stage bits 5, for
            // example, pick the samplers at stages 0 and 2, stored as indexes into
            // program.samplers.
            const UINT nStages = UsedStages(pass.vertexShader) | UsedStages(pass.pixelShader);
            for (size_t i = 0; i < program.samplers.size(); ++i)
                if (nStages >> program.samplers[i].stage & 1)
                    pass.samplers.push_back(UINT(i));
        }
    }
    return program;
}

/// Words one after another; texts as length and bytes, rounded up to words.
class ProgramWriter
{
public:
    std::vector<BYTE> Write(const EffectProgram& program)
    {
        // The order of the words is the format: each count stands before the entries it counts, so
        // a change here needs the same change in whatever reads the buffer.
        Put({MARK, UINT(program.parameters.size()), UINT(program.samplers.size()), UINT(program.techniques.size()), program.floats,
             program.ints, program.bools});
        for (const EffectParameter& parameter : program.parameters) {
            Put(parameter.name);
            Put(parameter.semantic);
            Put({parameter.shared, UINT(parameter.kind), UINT(parameter.type), parameter.rows, parameter.columns, parameter.elements,
                 parameter.place, UINT(parameter.values.size())});
            PutBytes(parameter.values.data(), parameter.values.size() * sizeof(float));
        }
        for (const EffectSampler& sampler : program.samplers) {
            Put(sampler.name);
            Put({sampler.stage, UINT(sampler.texture), UINT(sampler.states.size())});
            for (const EffectSamplerState& state : sampler.states)
                Put({UINT(state.type), state.value});
        }
        for (const EffectTechnique& technique : program.techniques) {
            Put(technique.name);
            Put({UINT(technique.passes.size())});
            for (const EffectPass& pass : technique.passes) {
                Put(pass.name);
                Put({UINT(pass.states.size())});
                for (const EffectRenderState& state : pass.states)
                    Put({UINT(state.type), state.value});
                for (const std::vector<DWORD>* pShader : {&pass.vertexShader, &pass.pixelShader}) {
                    Put({UINT(pShader->size())});
                    PutBytes(pShader->data(), pShader->size() * sizeof(DWORD));
                }
            }
        }
        // Hands the bytes over and leaves the writer without them, hence one writer for each
        // program.
        return std::move(m_Bytes);
    }

private:
    static constexpr UINT MARK = 0x31584645;

    void PutBytes(const void* pData, size_t nBytes)
    {
        const size_t at = m_Bytes.size();
        // Rounds up to whole words, 5 bytes to 8, and resize fills the gap with zeros.
        m_Bytes.resize(at + (nBytes + 3) / 4 * 4);
        // With no bytes, the index would lie behind the end of the vector.
        if (nBytes)
            memcpy(&m_Bytes[at], pData, nBytes);
    }
    void Put(std::initializer_list<UINT> words) { PutBytes(words.begin(), words.size() * sizeof(UINT)); }
    void Put(const std::string& text)
    {
        Put({UINT(text.size())});
        PutBytes(text.data(), text.size());
    }

    std::vector<BYTE> m_Bytes;
};

/// For shaders outside of effects: globals at the registers that they name, fed one by one.
void PlaceRegisters(const EffectFile& file, bool bVertex, SourceText& hlsl)
{
    // Counts whole registers, unlike PlaceParameters, because callers address these constants by
    // register number.
    int nNext = 0;
    bool bAny = false;
    for (const ParameterDeclaration& parameter : file.parameters) {
        if (parameter.IsTexture())
            continue;
        if (parameter.type != D3DXPT_FLOAT)
            throw EffectError(parameter.declaredAt, "only float constants can be set");
        if (!bAny)
            hlsl.AddLine(bVertex ? "cbuffer d3dvF : register(b0) {" : "cbuffer d3dpF : register(b0) {", {});
        bAny = true;
        // A global without a register follows the highest one used so far.
        const int nPlace = parameter.reg >= 0 ? parameter.reg : nNext;
        // A column-major matrix takes a register per column: float4x3 needs 3, but 4 when it is
        // row_major.
        const UINT nLines = parameter.kind == D3DXPC_MATRIX_ROWS && !parameter.rowMajor ? parameter.columns : parameter.rows;
        // The max keeps a later low register from pulling the next place back: after a float4x4 at
        // c4 and a float4 at c0, the next free one is still c8.
        nNext = std::max(nNext, nPlace + int(nLines * std::max(parameter.elements, 1u)));
        const char* szOrder = parameter.kind != D3DXPC_MATRIX_ROWS ? "" : parameter.rowMajor ? "row_major " : "column_major ";
        hlsl.AddLine(szOrder + Declaration(parameter) + " : packoffset(c" + std::to_string(nPlace) + ");", parameter.declaredAt);
    }
    if (bAny)
        hlsl.AddLine("};", {});
}

void GiveBuffer(ID3DXBuffer** ppOut, const void* pData, size_t nBytes)
{
    // The caller gets a new buffer with a copy of the bytes, so `pData` may go away afterwards. A
    // null `ppOut` means that the buffer is not wanted.
    if (ppOut)
        *ppOut = new ID3DXBuffer(std::vector<BYTE>(static_cast<const BYTE*>(pData), static_cast<const BYTE*>(pData) + nBytes));
}

/// The text with its closing zero.
void GiveErrors(ID3DXBuffer** ppOut, const std::string& errors) { GiveBuffer(ppOut, errors.c_str(), errors.size() + 1); }

}

std::shared_ptr<const EffectProgram> CompileEffect(std::string_view text, const char* szFileName, const D3DXMACRO* pMacros,
                                                   ID3DXInclude* pInclude, std::string& errors)
{
    // Shared by all calls without a lock, so calls must not overlap.
    static std::map<std::string, std::shared_ptr<const EffectProgram>> programs;
    // Declared outside the try block, because the handler needs it to turn a place into a file and
    // line.
    EffectSource source;
    try {
        Preprocess(text, szFileName, pMacros, pInclude, source);
        // The key is the text after preprocessing, so a changed include or macro makes a new
        // program. If BuildProgram throws, the entry stays null and the same text is compiled, and
        // its error reported, again next time.
        std::shared_ptr<const EffectProgram>& program = programs[source.text.GetText()];
        if (!program)
            program = std::make_shared<const EffectProgram>(BuildProgram(source));
        return program;
    } catch (const EffectError& error) {
        errors += source.Describe(error.place, error.what());
        return nullptr;
    }
}

HRESULT D3DXCompileEffect(const void* pText, UINT nBytes, const char* szFileName, ID3DXInclude* pInclude, ID3DXBuffer** ppCode,
                          ID3DXBuffer** ppErrors)
{
    // Cleared first, so that a failure leaves no stale pointer with the caller.
    if (ppCode)
        *ppCode = nullptr;
    if (ppErrors)
        *ppErrors = nullptr;
    if (!pText)
        return D3DERR_INVALIDCALL;
    std::string errorText;
    const auto program =
        CompileEffect({static_cast<const char*>(pText), nBytes}, szFileName ? szFileName : "effect", nullptr, pInclude, errorText);
    if (!program) {
        GiveErrors(ppErrors, errorText);
        return E_FAIL;
    }
    const std::vector<BYTE> packed = ProgramWriter().Write(*program);
    GiveBuffer(ppCode, packed.data(), packed.size());
    return D3D_OK;
}

HRESULT D3DXCompileShader(const char* szText, UINT nBytes, const D3DXMACRO* pMacros, ID3DXInclude* pInclude, const char* szEntry,
                          const char* szProfile, DWORD, ID3DXBuffer** ppCode, ID3DXBuffer** ppErrors, void*)
{
    if (ppCode)
        *ppCode = nullptr;
    if (ppErrors)
        *ppErrors = nullptr;
    if (!szText || !szEntry || !szProfile)
        return D3DERR_INVALIDCALL;
    EffectSource source;
    try {
        Preprocess({szText, nBytes}, "shader", pMacros, pInclude, source);
        const EffectFile file = ParseEffect(source);
        // Setting bit 32 makes the letter lower case, so "VS_2_0" counts as well. Any other first
        // letter means a pixel shader.
        const bool bVertex = (szProfile[0] | 32) == 'v';
        SourceText hlsl;
        PlaceRegisters(file, bVertex, hlsl);
        DeclareSamplers(file, hlsl);
        hlsl.AddLines(file.code.GetText(), file.code, 0);
        // Compile returns a reference into this temporary compiler; the words are copied before it
        // goes at the end of the statement.
        const std::vector<DWORD> words = ShaderCompiler(file, hlsl).Compile({szEntry, "", {}}, bVertex);
        GiveBuffer(ppCode, words.data(), words.size() * sizeof(DWORD));
        return D3D_OK;
    } catch (const EffectError& error) {
        GiveErrors(ppErrors, source.Describe(error.place, error.what()));
        return E_FAIL;
    }
}

bool FindVertexUsage(const std::string& semantic, D3DXSEMANTIC& usage)
{
    constexpr std::pair<std::string_view, D3DDECLUSAGE> usages[] = {{"POSITION", D3DDECLUSAGE_POSITION},
                                                                    {"BLENDWEIGHT", D3DDECLUSAGE_BLENDWEIGHT},
                                                                    {"BLENDINDICES", D3DDECLUSAGE_BLENDINDICES},
                                                                    {"NORMAL", D3DDECLUSAGE_NORMAL},
                                                                    {"PSIZE", D3DDECLUSAGE_PSIZE},
                                                                    {"TEXCOORD", D3DDECLUSAGE_TEXCOORD},
                                                                    {"TANGENT", D3DDECLUSAGE_TANGENT},
                                                                    {"BINORMAL", D3DDECLUSAGE_BINORMAL},
                                                                    {"COLOR", D3DDECLUSAGE_COLOR}};
    // Splits the name from its number: "TEXCOORD12" gives 8 letters and 12, while "POSITION" has
    // no digits and gets number 0. The comparison is exact, upper case included.
    const size_t nDigits = semantic.find_last_not_of("0123456789") + 1;
    for (const auto& [name, number] : usages)
        if (std::string_view(semantic).substr(0, nDigits) == name) {
            usage = {UINT(number), UINT(atoi(semantic.c_str() + nDigits))};
            return true;
        }
    return false;
}

HRESULT D3DXGetShaderInputSemantics(const DWORD* pFunction, D3DXSEMANTIC* pSemantics, UINT* pCount)
{
    D3DShaderCode code;
    if (!D3DUnpackShader(pFunction, code))
        return D3DERR_INVALIDCALL;
    UINT nFound = 0;
    for (const D3DShaderVar& input : code.in) {
        D3DXSEMANTIC usage;
        // Inputs with a semantic that vertices cannot have are left out of both the list and the
        // count.
        if (!FindVertexUsage(input.semantic, usage))
            continue;
        // The array must have room for all that are found; a first call with null tells how many.
        if (pSemantics)
            pSemantics[nFound] = usage;
        ++nFound;
    }
    if (pCount)
        *pCount = nFound;
    return D3D_OK;
}
