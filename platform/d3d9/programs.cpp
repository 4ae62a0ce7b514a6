#include "programs.h"
#include "context.h"
#include "winsystem.h"
#include <algorithm>
#include <cstring>

namespace d3d9 {

namespace {

const char* const SWIZZLES[] = {".x", ".x", ".xy", ".xyz", ".xyzw"};

int GetParts(const D3DShaderVar& var) { return std::clamp(var.parts, 1, 4); }

const D3DShaderVar* FindVar(const std::vector<D3DShaderVar>& vars, const std::string& semantic)
{
    const auto found = std::find_if(vars.begin(), vars.end(), [&](const D3DShaderVar& var) { return var.semantic == semantic; });
    return found == vars.end() ? nullptr : &*found;
}

/// A value of one to four parts as vec4, filled up as vertex data is.
std::string Widen(const D3DShaderVar& var)
{
    static const char* const rest[] = {"", ", 0, 0, 1)", ", 0, 1)", ", 1)", ")"};
    return "vec4(" + var.name + rest[GetParts(var)];
}

bool IsColor(const std::string& semantic) { return semantic.starts_with("COLOR"); }

/// Pixel shader inputs that no vertex shader writes.
bool IsBuiltIn(const D3DShaderVar& input)
{
    return input.semantic.starts_with("VPOS") || input.semantic.starts_with("VFACE") || input.semantic.starts_with("POSITION");
}

std::vector<std::string> GetVaryings(const D3DShaderCode& pixel)
{
    std::vector<std::string> varyings;
    for (const D3DShaderVar& input : pixel.in)
        if (!IsBuiltIn(input))
            varyings.push_back(input.semantic);
    return varyings;
}

const std::string HEADER = "#version " + std::to_string(D3D_GLSL_VERSION) + "\n";
// clip plane; alpha low, high, inverted, point size; depth bias, pixels of the target for each that the program knows of
const char COMMON[] = "uniform vec4 d3d[3];\n";

std::string WriteVertexShader(const D3DShaderCode& vertex, const D3DShaderCode& pixel)
{
    // passes of several programs compare the depths of one surface
    std::string text = HEADER + vertex.body + COMMON + "out float gl_ClipDistance[1];\ninvariant gl_Position;\n";
    std::string main = "void main() {\n";
    for (size_t i = 0; i < vertex.in.size(); ++i) {
        const D3DShaderVar& input = vertex.in[i];
        text += "layout(location=" + std::to_string(i) + ") in vec4 a_" + input.semantic + ";\n";
        main += input.name + " = " + input.type + "(a_" + input.semantic + SWIZZLES[GetParts(input)] + ");\n";
    }
    const D3DShaderVar* pPosition = FindVar(vertex.out, "POSITION0");
    const D3DShaderVar* pSize = FindVar(vertex.out, "PSIZE0");
    main += "d3dMain();\ngl_Position = " + (pPosition ? Widen(*pPosition) : "vec4(0)") +
            ";\ngl_ClipDistance[0] = dot(d3d[0], gl_Position);\n"
            // no bias pushes anything out of the view
            "gl_Position.z = clamp(gl_Position.z + d3d[2].x * gl_Position.w, min(gl_Position.z, 0.0), max(gl_Position.z, gl_Position.w));\n"
            "gl_PointSize = d3d[2].y * " +
            (pSize ? pSize->name : "d3d[1].w") + ";\n";
    const std::vector<std::string> varyings = GetVaryings(pixel);
    for (size_t i = 0; i < varyings.size(); ++i) {
        const D3DShaderVar* pOutput = FindVar(vertex.out, varyings[i]);
        text += "layout(location=" + std::to_string(i) + ") out vec4 v_" + varyings[i] + ";\n";
        std::string value = pOutput ? Widen(*pOutput) : "vec4(0)";
        if (IsColor(varyings[i]))
            value = "clamp(" + value + ", 0.0, 1.0)";
        main += "v_" + varyings[i] + " = " + value + ";\n";
    }
    return text + main + "}\n";
}

std::string GetPixelInput(const D3DShaderVar& input, UINT nExtras)
{
    if (input.semantic.starts_with("VPOS"))
        return "vec4(floor(gl_FragCoord.xy / d3d[2].y), gl_FragCoord.zw)";
    if (input.semantic.starts_with("VFACE"))
        return "vec4(gl_FrontFacing ? 1.0 : -1.0)";
    if (input.semantic.starts_with("POSITION"))
        return "vec4(0)";
    if (nExtras & EXTRA_SPRITES && input.semantic.starts_with("TEXCOORD"))
        return "vec4(gl_PointCoord, 0, 1)";
    return "v_" + input.semantic;
}

std::string WritePixelShader(const D3DShaderCode& pixel, UINT nExtras)
{
    std::string text = HEADER + pixel.body + COMMON + "layout(location=0) out vec4 c_COLOR0;\n";
    std::string main = "void main() {\n";
    const std::vector<std::string> varyings = GetVaryings(pixel);
    for (size_t i = 0; i < varyings.size(); ++i)
        text += "layout(location=" + std::to_string(i) + ") in vec4 v_" + varyings[i] + ";\n";
    for (const D3DShaderVar& input : pixel.in)
        main += input.name + " = " + input.type + "(" + GetPixelInput(input, nExtras) + SWIZZLES[GetParts(input)] + ");\n";
    const D3DShaderVar* pColor = FindVar(pixel.out, "COLOR0");
    const D3DShaderVar* pDepth = FindVar(pixel.out, "DEPTH0");
    main += "d3dMain();\nc_COLOR0 = " + (pColor ? Widen(*pColor) : "vec4(0, 0, 0, 1)") + ";\n";
    if (pDepth)
        main += "gl_FragDepth = " + pDepth->name + ";\n";
    if (nExtras & EXTRA_ALPHA_TEST)
        main += "float d3dA = floor(clamp(c_COLOR0.a, 0.0, 1.0) * 255.0 + 0.5);\n"
                "if ((d3dA < d3d[1].x || d3dA > d3d[1].y) != (d3d[1].z != 0.0)) discard;\n";
    return text + main + "}\n";
}

void Report(const std::string& text) { OutputDebugStringA((text + "\n").c_str()); }

GLuint Compile(GLenum nStage, const std::string& text)
{
    const GLuint nShader = glCreateShader(nStage);
    const char* szSource = text.c_str();
    glShaderSource(nShader, 1, &szSource, nullptr);
    glCompileShader(nShader);
    GLint nCompiled = 0;
    glGetShaderiv(nShader, GL_COMPILE_STATUS, &nCompiled);
    if (!nCompiled) {
        char szLog[2000] = "";
        glGetShaderInfoLog(nShader, sizeof szLog, nullptr, szLog);
        Report("Shader: " + std::string(szLog) + "\n" + text);
    }
    return nShader;
}

GLuint Link(const std::string& vertexText, const std::string& pixelText)
{
    const GLuint nVertex = Compile(GL_VERTEX_SHADER, vertexText), nPixel = Compile(GL_FRAGMENT_SHADER, pixelText);
    GLuint nProgram = glCreateProgram();
    glAttachShader(nProgram, nVertex);
    glAttachShader(nProgram, nPixel);
    glLinkProgram(nProgram);
    glDetachShader(nProgram, nVertex);
    glDetachShader(nProgram, nPixel);
    glDeleteShader(nVertex);
    glDeleteShader(nPixel);
    GLint nLinked = 0;
    glGetProgramiv(nProgram, GL_LINK_STATUS, &nLinked);
    if (nLinked)
        return nProgram;
    char szLog[2000] = "";
    glGetProgramInfoLog(nProgram, sizeof szLog, nullptr, szLog);
    Report("Program: " + std::string(szLog));
    glDeleteProgram(nProgram);
    return 0;
}

void SendUniform(GLuint nProgram, GLint nLocation, UINT nCount, const float* pValues)
{
    glProgramUniform4fv(nProgram, nLocation, nCount, pValues);
}

void SendUniform(GLuint nProgram, GLint nLocation, UINT nCount, const int* pValues)
{
    glProgramUniform4iv(nProgram, nLocation, nCount, pValues);
}

void SendUniform(GLuint nProgram, GLint nLocation, UINT nCount, const UINT* pValues)
{
    glProgramUniform4uiv(nProgram, nLocation, nCount, pValues);
}

}

void RegisterArray::Find(GLuint nProgram, const char* szName, UINT nUsed)
{
    const GLuint nIndex = glGetProgramResourceIndex(nProgram, GL_UNIFORM, szName);
    if (nIndex == GL_INVALID_INDEX)
        return;
    const GLenum wanted[] = {GL_LOCATION, GL_ARRAY_SIZE};
    GLint values[2];
    glGetProgramResourceiv(nProgram, GL_UNIFORM, nIndex, 2, wanted, 2, nullptr, values);
    m_nLocation = values[0];
    m_nCount = nUsed;
    m_nInProgram = std::min(UINT(values[1]), nUsed);
    m_Sent.assign(m_nCount * 4, 0);
}

template <class T>
void RegisterArray::Set(GLuint nProgram, const T* pValues, UINT nFirst, UINT nEnd)
{
    static_assert(sizeof(T) == sizeof(DWORD));
    struct Vector
    {
        T parts[4];
    };
    const Vector* wanted = reinterpret_cast<const Vector*>(pValues);
    Vector* sent = reinterpret_cast<Vector*>(m_Sent.data());
    const auto same = [=](UINT i) { return memcmp(&wanted[i], &sent[i], sizeof(Vector)) == 0; };
    const auto sameBlock = [=](UINT i, UINT nCount) { return memcmp(&wanted[i], &sent[i], nCount * sizeof(Vector)) == 0; };
    UINT nFrom = nFirst, nTo = std::min(nEnd, m_nCount);
    for (const UINT nBlock : {64, 8, 1}) {   // the outer vector tells in most cases
        while (nFrom + nBlock <= nTo && same(nFrom) && sameBlock(nFrom, nBlock))
            nFrom += nBlock;
        while (nFrom + nBlock <= nTo && same(nTo - 1) && sameBlock(nTo - nBlock, nBlock))
            nTo -= nBlock;
    }
    if (nFrom >= nTo)
        return;
    std::copy(wanted + nFrom, wanted + nTo, sent + nFrom);
    nTo = std::min(nTo, m_nInProgram);
    if (nFrom >= nTo)
        return;
    SendUniform(nProgram, m_nLocation + nFrom, nTo - nFrom, wanted[nFrom].parts);
    g_Counters.registerBytes += (nTo - nFrom) * sizeof(Vector);
}

template <class T>
void RegisterArray::Take(GLuint nProgram, const RegisterArray& other)
{
    if (m_nCount == other.m_nCount)
        Set(nProgram, reinterpret_cast<const T*>(other.m_Sent.data()));
}

Program::Program(const D3DShaderCode& vertex, const D3DShaderCode& pixel, UINT nExtras)
{
    m_nName = Link(WriteVertexShader(vertex, pixel), WritePixelShader(pixel, nExtras));
    ++g_Counters.links;
    if (!m_nName)
        return;
    m_Floats.Find(m_nName, "d3dcF[0]", std::max(vertex.usedFloats, pixel.usedFloats));
    m_Ints.Find(m_nName, "d3dcI[0]", std::max(vertex.ints, pixel.ints));
    m_Bools.Find(m_nName, "d3dcB[0]", std::max(vertex.bools, pixel.bools));
    m_VertexConstants.Find(m_nName, "d3dvF[0]", 256);
    m_PixelConstants.Find(m_nName, "d3dpF[0]", 256);
    m_Common.Find(m_nName, "d3d[0]", 3);
    FindSamplers();
}

Program::~Program()
{
    if (HasContext())
        glDeleteProgram(m_nName);
}

void Program::FindSamplers()
{
    GLint nCount = 0;
    glGetProgramInterfaceiv(m_nName, GL_UNIFORM, GL_ACTIVE_RESOURCES, &nCount);
    for (GLint i = 0; i < nCount; ++i) {
        const GLenum wanted[] = {GL_TYPE, GL_LOCATION};
        GLint values[2];
        glGetProgramResourceiv(m_nName, GL_UNIFORM, i, 2, wanted, 2, nullptr, values);
        D3DRESOURCETYPE kind;
        if (values[0] == GL_SAMPLER_2D)
            kind = D3DRTYPE_TEXTURE;
        else if (values[0] == GL_SAMPLER_3D)
            kind = D3DRTYPE_VOLUMETEXTURE;
        else if (values[0] == GL_SAMPLER_CUBE)
            kind = D3DRTYPE_CUBETEXTURE;
        else
            continue;
        GLint nStage = 0;
        glGetUniformiv(m_nName, values[1], &nStage);
        if (nStage >= 0 && nStage < D3D_STAGES)
            m_Samplers.push_back({UINT(nStage), kind});
    }
}

void Program::SetRegisters(const float* pFloats, const int* pInts, const UINT* pBools, const D3DRegisterChange& change)
{
    const bool bKnown = change.nBefore != 0 && change.nBefore == m_nFloatState;
    m_nFloatState = change.nNow;
    if (pFloats && bKnown)
        m_Floats.Set(m_nName, pFloats, change.nFirst, change.nEnd);
    else if (pFloats)
        m_Floats.Set(m_nName, pFloats);
    if (pInts)
        m_Ints.Set(m_nName, pInts);
    if (pBools)
        m_Bools.Set(m_nName, pBools);
}

void Program::TakeRegisters(const Program& other)
{
    m_Floats.Take<float>(m_nName, other.m_Floats);
    m_nFloatState = other.m_nFloatState;
    m_Ints.Take<int>(m_nName, other.m_Ints);
    m_Bools.Take<UINT>(m_nName, other.m_Bools);
}

void Program::SetConstants(const float* pVertex, const float* pPixel)
{
    if (m_VertexConstants.IsUsed())
        m_VertexConstants.Set(m_nName, pVertex);
    if (m_PixelConstants.IsUsed())
        m_PixelConstants.Set(m_nName, pPixel);
}

uint32_t PixelShader::NewSerial() { return NextSerial(); }

static std::vector<VertexInput> GetInputs(const D3DShaderCode& code)
{
    static const struct
    {
        const char* name;
        BYTE usage;
    } usages[] = {
        {"POSITIONT", D3DDECLUSAGE_POSITIONT}, {"POSITION", D3DDECLUSAGE_POSITION},         {"BLENDWEIGHT", D3DDECLUSAGE_BLENDWEIGHT},
        {"NORMAL", D3DDECLUSAGE_NORMAL},       {"BLENDINDICES", D3DDECLUSAGE_BLENDINDICES}, {"PSIZE", D3DDECLUSAGE_PSIZE},
        {"TEXCOORD", D3DDECLUSAGE_TEXCOORD},   {"TANGENT", D3DDECLUSAGE_TANGENT},           {"BINORMAL", D3DDECLUSAGE_BINORMAL},
        {"COLOR", D3DDECLUSAGE_COLOR},
    };
    std::vector<VertexInput> inputs;
    for (const D3DShaderVar& var : code.in) {
        const size_t nDigits = std::min(var.semantic.find_first_of("0123456789"), var.semantic.size());
        VertexInput input = {0xFF, BYTE(atoi(var.semantic.c_str() + nDigits))};   // 0xFF: no declaration has it
        for (const auto& entry : usages)
            if (var.semantic.compare(0, nDigits, entry.name) == 0)
                input.usage = entry.usage;
        inputs.push_back(input);
    }
    return inputs;
}

VertexShader::VertexShader(D3DShaderCode code) : m_Code(std::move(code)), m_nInputList(GetInputListNumber(GetInputs(m_Code))) {}

Program* VertexShader::GetProgram(const PixelShader& pixel, UINT nExtras)
{
    auto pair = std::find_if(m_Programs.begin(), m_Programs.end(), [&](const Pair& p) { return p.pixel == pixel.GetSerial(); });
    if (pair == m_Programs.end()) {
        m_Programs.emplace_back().pixel = pixel.GetSerial();
        pair = m_Programs.end() - 1;
    }
    std::unique_ptr<Program>& program = pair->programs[nExtras];
    if (!program)
        program = std::make_unique<Program>(m_Code, pixel.GetCode(), nExtras);
    if (!program->IsLinked())
        return nullptr;
    if (pair->latest && pair->latest != program.get())
        program->TakeRegisters(*pair->latest);
    pair->latest = program.get();
    return pair->latest;
}

}
