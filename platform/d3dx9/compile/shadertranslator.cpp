/*
 * Translates one HLSL entry point into the packed words of a D3DShaderCode. TranslateShader is the
 * way in: it asks the shader cache first and otherwise runs the work through RunApart. There
 * CompileToSpirv lets glslang make SPIR-V, GlslWriter lets SPIRV-Cross turn it into GLSL, and
 * D3DPackShader packs the result. Everything comes back as one string, either the words or an
 * error with its place, which is thrown again as EffectError. Only a successful translation is
 * stored.
 */
#include "shadertranslator.h"
#include "apart.h"
#include "d3d9link.h"
#include "glslang.h"
#include "shadercache.h"

#include <glslang/SPIRV/GlslangToSpv.h>
#include <algorithm>
#include <cctype>
#include <cstring>
#include <spirv_cross/spirv_glsl.hpp>

namespace {

/// Part of each name in the shader cache: goes up with every change of what comes out.
constexpr std::string_view TRANSLATOR_VERSION = "2";

/// Builds the library's tables for both kinds of shader, which takes some ten times as long as a shader.
void PrepareGlslang()
{
    UseGlslang();
    for (const EShLanguage stage : {EShLangVertex, EShLangFragment}) {
        glslang::TShader shader(stage);
        const char* szText = "float4 main() : COLOR { return 0; }";
        shader.setStrings(&szText, 1);
        // Version, messages and environment match those in CompileToSpirv. glslang keeps its
        // built-in symbols by such settings, so differing ones could prepare tables that go
        // unused.
        shader.setEnvInput(glslang::EShSourceHlsl, stage, glslang::EShClientVulkan, 100);
        shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_0);
        shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_0);
        shader.parse(GetDefaultResources(), SHADER_VERSION, false, SHADER_MESSAGES);
    }
}

std::vector<uint32_t> CompileToSpirv(const SourceText& hlsl, bool bVertex, const std::string& entry, TextPlace calledAt)
{
    const EShLanguage stage = bVertex ? EShLangVertex : EShLangFragment;
    glslang::TShader shader(stage);
    const char* szText = hlsl.GetText().c_str();
    // The shader keeps the pointer to szText and does not copy the text, so both must stay in
    // place until parse() is done.
    shader.setStrings(&szText, 1);
    shader.setEnvInput(glslang::EShSourceHlsl, stage, glslang::EShClientVulkan, 100);
    shader.setEnvClient(glslang::EShClientVulkan, glslang::EShTargetVulkan_1_0);
    shader.setEnvTarget(glslang::EShTargetSpv, glslang::EShTargetSpv_1_0);
    // Makes glslang write the HLSL semantics into the SPIR-V, where NameVariables reads them;
    // without this every input and output would seem to have none.
    shader.setEnvTargetHlslFunctionality1();
    // HLSL inputs and outputs carry no locations of their own; these numbers are what
    // NameVariables sorts by.
    shader.setAutoMapLocations(true);
    shader.setAutoMapBindings(true);
    shader.setEntryPoint(entry.c_str());
    shader.setSourceEntryPoint(entry.c_str());

    const auto fail = [&](const char* szLog) {
        const CompilerMessage message = FindFirstError(szLog);
        throw EffectError(message.line > 0 ? hlsl.GetPlace(size_t(message.line) - 1) : calledAt, message.text);
    };
    if (!shader.parse(GetDefaultResources(), SHADER_VERSION, false, SHADER_MESSAGES))
        fail(shader.getInfoLog());
    // Declared after the shader, so it is destroyed first; glslang wants a program gone before its
    // shaders.
    glslang::TProgram program;
    program.addShader(&shader);
    if (!program.link(SHADER_MESSAGES) || !program.mapIO())
        fail(program.getInfoLog());
    std::vector<uint32_t> words;
    glslang::SpvOptions options;
    options.disableOptimizer = false;
    glslang::GlslangToSpv(*program.getIntermediate(stage), words, &options);
    // An entry point that the text lacks is only warned of.
    if (words.empty())
        throw EffectError(calledAt, "\"" + entry + "\" gives no shader");
    return words;
}

/// Turns the lines that declare inputs and outputs into plain variables, which the device's own main fills and reads, and drops the
/// version line.
std::string EditText(const std::string& glsl)
{
    std::string edited;
    std::string_view rest = glsl;
    while (!rest.empty()) {
        std::string_view line = rest.substr(0, rest.find('\n'));
        rest.remove_prefix(std::min(rest.size(), line.size() + 1));
        if (line.starts_with("#version"))
            continue;
        // "layout(location = 0) in vec4 d3di_POSITION0;" becomes "vec4 d3di_POSITION0;". Words
        // such as "flat" before the direction go as well.
        if (line.starts_with("layout(location"))
            for (const std::string_view direction : {" in ", " out "})
                if (const size_t at = line.find(direction); at != line.npos) {
                    line.remove_prefix(at + direction.size());
                    break;
                }
        // Frees the name main for the device's function. The whole line has to match, as
        // SPIRV-Cross writes it.
        if (line == "void main()")
            line = "void d3dMain()";
        edited.append(line).push_back('\n');
    }
    return edited;
}

// Good for one shader: Write changes the compiler object by flattening blocks and renaming
// variables, and both have to happen before compile() produces the text.
class GlslWriter
{
public:
    GlslWriter(const std::vector<uint32_t>& spirv, bool bVertex) : m_Compiler(spirv) { m_Code.vertex = bVertex; }

    D3DShaderCode Write()
    {
        spirv_cross::CompilerGLSL::Options options;
        options.version = D3D_GLSL_VERSION;
        options.es = false;
        // SPIRV-Cross would otherwise add code that converts depth from 0..w to -w..w; the body
        // keeps the Direct3D range.
        options.vertex.fixup_clipspace = false;
        m_Compiler.set_common_options(options);

        // Only variables that the shader really uses are listed and declared, so an unused input
        // needs no semantic and gets no entry.
        const auto active = m_Compiler.get_active_interface_variables();
        const spirv_cross::ShaderResources resources = m_Compiler.get_shader_resources(active);
        m_Compiler.set_enabled_interface_variables(active);
        for (const spirv_cross::Resource& block : resources.uniform_buffers)
            Flatten(block);
        m_Code.in = NameVariables(resources.stage_inputs, "d3di_");
        m_Code.out = NameVariables(resources.stage_outputs, "d3do_");
        m_Code.body = EditText(m_Compiler.compile());
        return m_Code;
    }

private:
    void Flatten(const spirv_cross::Resource& block)
    {
        // Turns the block into a plain array of four-part vectors, one for each register.
        // SPIRV-Cross demands one basic type throughout for this, which is why the first member
        // can speak for the whole block below.
        m_Compiler.flatten_buffer_block(block.id);
        const spirv_cross::SPIRType& type = m_Compiler.get_type(block.base_type_id);
        // Rounds up to whole registers of 16 bytes: 20 bytes take (20 + 15) / 16 = 2.
        const UINT nRegisters = UINT(m_Compiler.get_declared_struct_size(type) + 15) / 16;
        switch (m_Compiler.get_type(type.member_types[0]).basetype) {
        case spirv_cross::SPIRType::Float:
            m_Code.floats = nRegisters;
            // Finds the end of the highest range in use, not the number of registers used: a range
            // of 16 bytes at offset 32 gives 3, even if registers 0 and 1 are never read.
            for (const spirv_cross::BufferRange& range : m_Compiler.get_active_buffer_ranges(block.id))
                m_Code.usedFloats = std::max(m_Code.usedFloats, UINT(range.offset + range.range + 15) / 16);
            break;
        case spirv_cross::SPIRType::Int:
            m_Code.ints = nRegisters;
            break;
        // Bools land here, since SPIR-V blocks cannot hold them as such and carry them as unsigned
        // integers.
        default:
            m_Code.bools = nRegisters;
            break;
        }
    }

    /// Sorted by location.
    std::vector<D3DShaderVar> NameVariables(const spirv_cross::SmallVector<spirv_cross::Resource>& resources, const char* szPrefix)
    {
        std::vector<spirv_cross::Resource> sorted(resources.begin(), resources.end());
        const auto location = [&](const spirv_cross::Resource& resource) {
            return m_Compiler.get_decoration(resource.id, spv::DecorationLocation);
        };
        std::sort(sorted.begin(), sorted.end(), [&](const auto& a, const auto& b) { return location(a) < location(b); });
        std::vector<D3DShaderVar> variables;
        for (const spirv_cross::Resource& resource : sorted) {
            D3DShaderVar variable;
            // An empty semantic is thrown as a plain runtime_error without a place;
            // TranslateShader then reports it at calledAt.
            variable.semantic = m_Compiler.get_decoration_string(resource.id, spv::DecorationHlslSemanticGOOGLE);
            if (variable.semantic.empty())
                throw std::runtime_error("\"" + resource.name + "\" has no semantic");
            for (char& c : variable.semantic)
                c = char(toupper(BYTE(c)));
            // "texcoord" and "TEXCOORD0" must give the same name, so letters are made large and a
            // missing number becomes 0.
            if (!isdigit(BYTE(variable.semantic.back())))
                variable.semantic += '0';
            const spirv_cross::SPIRType& type = m_Compiler.get_type(resource.type_id);
            variable.parts = int(type.vecsize);
            variable.integer = type.basetype != spirv_cross::SPIRType::Float;
            const std::string kind = type.basetype == spirv_cross::SPIRType::Float ? ""
                                     : type.basetype == spirv_cross::SPIRType::Int ? "i"
                                                                                   : "u";
            // An int2 gives "ivec2", a single float "float".
            variable.type = variable.parts > 1 ? kind + "vec" + std::to_string(variable.parts)
                            : kind == ""       ? "float"
                            : kind == "i"      ? "int"
                                               : "uint";
            variable.name = szPrefix + variable.semantic;
            // Sets the name that the GLSL text will use, so body and variable list agree.
            m_Compiler.set_name(resource.id, variable.name);
            variables.push_back(variable);
        }
        return variables;
    }

    spirv_cross::CompilerGLSL m_Compiler;
    D3DShaderCode m_Code;
};

}

std::vector<DWORD> TranslateShader(const SourceText& hlsl, bool bVertex, const std::string& entry, TextPlace calledAt)
{
    // Holds everything given here that changes the result: translator version, kind of shader,
    // entry point and text. The kind is needed because the same text can be compiled both ways.
    const std::string name =
        ShaderCacheName(std::string(TRANSLATOR_VERSION) + (bVertex ? " vertex " : " pixel ") + entry + "\n" + hlsl.GetText());
    std::vector<DWORD> words = LoadCachedShader(name);
    D3DShaderCode known;
    // A cached shader counts only if its second word equals the number of words and it can be
    // unpacked; otherwise it is translated again and stored under the same name.
    if (!words.empty() && words.size() == words[1] && D3DUnpackShader(words.data(), known))
        return words;

    // Runs once, at the first shader that the cache cannot supply, so a program that finds all its
    // shaders there never pays for it.
    static const bool bPrepared = (PrepareGlslang(), true);
    (void)bPrepared;
    // The compiler library crashes on some wrong texts. The answer is the shader's words or, marked by a zero, an error.
    std::string answer;
    const bool bWhole = RunApart(
        [&] {
            TextPlace place = calledAt;
            std::string error;
            try {
                const std::vector<DWORD> translated =
                    D3DPackShader(GlslWriter(CompileToSpirv(hlsl, bVertex, entry, calledAt), bVertex).Write());
                return std::string(reinterpret_cast<const char*>(translated.data()), translated.size() * sizeof(DWORD));
            } catch (const EffectError& failure) {
                // EffectError is itself a runtime_error, so it has to be caught first or its place
                // would be lost.
                place = failure.place;
                error = failure.what();
            } catch (const std::runtime_error& failure) {
                // SPIRV-Cross errors arrive here too and keep calledAt as their place.
                error = failure.what();
            }
            const DWORD head[3] = {0, DWORD(place.file), DWORD(place.line)};
            return std::string(reinterpret_cast<const char*>(head), sizeof(head)) + error;
        },
        answer);
    DWORD head[3];
    // Both kinds of answer are expected to have at least these 12 bytes, so a shorter one is
    // treated like a run that broke off.
    if (!bWhole || answer.size() < sizeof(head))
        throw EffectError(calledAt, "the compiler cannot make sense of \"" + entry + "\"");
    memcpy(head, answer.data(), sizeof(head));
    if (head[0] == 0)
        throw EffectError({int(head[1]), int(head[2])}, answer.substr(sizeof(head)));
    words.resize(answer.size() / sizeof(DWORD));
    memcpy(words.data(), answer.data(), words.size() * sizeof(DWORD));
    // Errors have been thrown by now, so they are not cached and the same text is tried again next
    // time.
    StoreCachedShader(name, words);
    return words;
}
