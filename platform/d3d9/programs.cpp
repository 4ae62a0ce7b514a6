#include "programs.h"
#include "context.h"
#include "winsystem.h"
#include <algorithm>
#include <cstring>

namespace d3d9 {

namespace {

const char* const swizzles[] = {".x", ".x", ".xy", ".xyz", ".xyzw"};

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

const char header[] = "#version 450\n";
// clip plane; alpha low, high, inverted, point size; depth bias, pixels of the target for each that the program knows of
const char common[] = "uniform vec4 d3d[3];\n";

std::string WriteVertexShader(const D3DShaderCode& vertex, const D3DShaderCode& pixel)
{
    // passes of several programs compare the depths of one surface
    std::string text = header + vertex.body + common + "out float gl_ClipDistance[1];\ninvariant gl_Position;\n";
    std::string main = "void main() {\n";
    for (size_t i = 0; i < vertex.in.size(); i++) {
        const D3DShaderVar& input = vertex.in[i];
        text += "layout(location=" + std::to_string(i) + ") in vec4 a_" + input.semantic + ";\n";
        main += input.name + " = " + input.type + "(a_" + input.semantic + swizzles[GetParts(input)] + ");\n";
    }
    const D3DShaderVar* position = FindVar(vertex.out, "POSITION0");
    const D3DShaderVar* size = FindVar(vertex.out, "PSIZE0");
    main += "d3dMain();\ngl_Position = " + (position ? Widen(*position) : "vec4(0)") +
            ";\ngl_ClipDistance[0] = dot(d3d[0], gl_Position);\n"
            // no bias pushes anything out of the view
            "gl_Position.z = clamp(gl_Position.z + d3d[2].x * gl_Position.w, min(gl_Position.z, 0.0), max(gl_Position.z, gl_Position.w));\n"
            "gl_PointSize = d3d[2].y * " +
            (size ? size->name : "d3d[1].w") + ";\n";
    const std::vector<std::string> varyings = GetVaryings(pixel);
    for (size_t i = 0; i < varyings.size(); i++) {
        const D3DShaderVar* output = FindVar(vertex.out, varyings[i]);
        text += "layout(location=" + std::to_string(i) + ") out vec4 v_" + varyings[i] + ";\n";
        std::string value = output ? Widen(*output) : "vec4(0)";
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
    std::string text = header + pixel.body + common + "layout(location=0) out vec4 c_COLOR0;\n";
    std::string main = "void main() {\n";
    const std::vector<std::string> varyings = GetVaryings(pixel);
    for (size_t i = 0; i < varyings.size(); i++)
        text += "layout(location=" + std::to_string(i) + ") in vec4 v_" + varyings[i] + ";\n";
    for (const D3DShaderVar& input : pixel.in)
        main += input.name + " = " + input.type + "(" + GetPixelInput(input, nExtras) + swizzles[GetParts(input)] + ");\n";
    const D3DShaderVar* color = FindVar(pixel.out, "COLOR0");
    const D3DShaderVar* depth = FindVar(pixel.out, "DEPTH0");
    main += "d3dMain();\nc_COLOR0 = " + (color ? Widen(*color) : "vec4(0, 0, 0, 1)") + ";\n";
    if (depth)
        main += "gl_FragDepth = " + depth->name + ";\n";
    if (nExtras & EXTRA_ALPHA_TEST)
        main += "float d3dA = floor(clamp(c_COLOR0.a, 0.0, 1.0) * 255.0 + 0.5);\n"
                "if ((d3dA < d3d[1].x || d3dA > d3d[1].y) != (d3d[1].z != 0.0)) discard;\n";
    return text + main + "}\n";
}

void Report(const std::string& text) { OutputDebugStringA((text + "\n").c_str()); }

GLuint Compile(GLenum stage, const std::string& text)
{
    const GLuint shader = glCreateShader(stage);
    const char* source = text.c_str();
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint compiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (!compiled) {
        char log[2000] = "";
        glGetShaderInfoLog(shader, sizeof log, nullptr, log);
        Report("Shader: " + std::string(log) + "\n" + text);
    }
    return shader;
}

GLuint Link(const std::string& vertexText, const std::string& pixelText)
{
    const GLuint vertex = Compile(GL_VERTEX_SHADER, vertexText), pixel = Compile(GL_FRAGMENT_SHADER, pixelText);
    GLuint program = glCreateProgram();
    glAttachShader(program, vertex);
    glAttachShader(program, pixel);
    glLinkProgram(program);
    glDetachShader(program, vertex);
    glDetachShader(program, pixel);
    glDeleteShader(vertex);
    glDeleteShader(pixel);
    GLint linked = 0;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    if (linked)
        return program;
    char log[2000] = "";
    glGetProgramInfoLog(program, sizeof log, nullptr, log);
    Report("Program: " + std::string(log));
    glDeleteProgram(program);
    return 0;
}

void SendUniform(GLuint program, GLint location, UINT count, const float* values) { glProgramUniform4fv(program, location, count, values); }

void SendUniform(GLuint program, GLint location, UINT count, const int* values) { glProgramUniform4iv(program, location, count, values); }

void SendUniform(GLuint program, GLint location, UINT count, const UINT* values) { glProgramUniform4uiv(program, location, count, values); }

}

void RegisterArray::Find(GLuint nProgram, const char* szName, UINT nUsed)
{
    const GLuint index = glGetProgramResourceIndex(nProgram, GL_UNIFORM, szName);
    if (index == GL_INVALID_INDEX)
        return;
    const GLenum wanted[] = {GL_LOCATION, GL_ARRAY_SIZE};
    GLint values[2];
    glGetProgramResourceiv(nProgram, GL_UNIFORM, index, 2, wanted, 2, nullptr, values);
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
    const auto sameBlock = [=](UINT i, UINT count) { return memcmp(&wanted[i], &sent[i], count * sizeof(Vector)) == 0; };
    UINT first = nFirst, end = std::min(nEnd, m_nCount);
    for (const UINT block : {64, 8, 1}) {   // the outer vector tells in most cases
        while (first + block <= end && same(first) && sameBlock(first, block))
            first += block;
        while (first + block <= end && same(end - 1) && sameBlock(end - block, block))
            end -= block;
    }
    if (first >= end)
        return;
    std::copy(wanted + first, wanted + end, sent + first);
    end = std::min(end, m_nInProgram);
    if (first >= end)
        return;
    SendUniform(nProgram, m_nLocation + first, end - first, wanted[first].parts);
    g_Counters.registerBytes += (end - first) * sizeof(Vector);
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
    g_Counters.links++;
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
    GLint count = 0;
    glGetProgramInterfaceiv(m_nName, GL_UNIFORM, GL_ACTIVE_RESOURCES, &count);
    for (GLint i = 0; i < count; i++) {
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
        GLint stage = 0;
        glGetUniformiv(m_nName, values[1], &stage);
        if (stage >= 0 && stage < D3D_STAGES)
            m_Samplers.push_back({UINT(stage), kind});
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
        const size_t digits = std::min(var.semantic.find_first_of("0123456789"), var.semantic.size());
        VertexInput input = {0xFF, BYTE(atoi(var.semantic.c_str() + digits))};   // 0xFF: no declaration has it
        for (const auto& entry : usages)
            if (var.semantic.compare(0, digits, entry.name) == 0)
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
