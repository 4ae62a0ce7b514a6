/*
 * These tests run HLSL effect text through the compiler and check what comes out: parameter
 * places, sampler and pass states, the unpacked GLSL, and the file and line that open an error
 * message. Most go through `Compile`, with `TextInclude` standing in for files on disk, and
 * `Unpack` opens the packed shaders. Others call the D3DX entry points or the shader cache
 * directly. The `Effects` fixture must point the cache at a temporary folder before the first
 * compile. The later tests feed in broken or runaway text, which has to end in an error message.
 */
#include "d3d9link.h"
#include "effectcompiler.h"
#include "shadercache.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>

namespace {

/// Include files that live in the test.
struct TextInclude : ID3DXInclude
{
    // `Open` hands out pointers into these strings, so the map must stay unchanged while a file is
    // open.
    std::map<std::string, std::string> files;
    // Successful opens less closes. It must be back at 0 after a compile, including one that
    // failed.
    int open = 0;

    HRESULT Open(D3DXINCLUDE_TYPE, const char* szName, const void*, const void** ppData, UINT* pBytes) override
    {
        const auto file = files.find(szName);
        if (file == files.end())
            return E_FAIL;
        ++open;
        *ppData = file->second.data();
        *pBytes = UINT(file->second.size());
        return S_OK;
    }
    HRESULT Close(const void*) override
    {
        --open;
        return S_OK;
    }
};

// The text packs awkward spots into a small effect: a ">" inside an annotation's string, a sampler
// tied to a register other than 0, arguments for `uniform` parameters that need arithmetic, and
// state names in both cases. `DamagedTextGivesErrorsOnly` also uses it as the text to damage.
const std::string SMALL_EFFECT = R"(
float4x4 World : WORLD;
float4 Colour < string UIName = "a > b"; > = { 1, 0.5, 0, 1 };
texture Picture;
sampler PictureSampler : register(s2) = sampler_state { Texture = <Picture>; MinFilter = Linear; AddressU = Clamp; };

struct VSOUT { float4 pos : POSITION; float2 uv : TEXCOORD0; };

VSOUT VS(float3 pos : POSITION, float2 uv : TEXCOORD, uniform float scale)
{
    VSOUT o = (VSOUT)0;
    o.pos = mul(float4(pos * scale, 1), World);
    o.uv = uv;
    return o;
}
float4 PS(float2 uv : TEXCOORD0) : COLOR { return tex2D(PictureSampler, uv) * Colour; }

technique First { pass P0 { VertexShader = compile vs_2_0 VS(2); PixelShader = compile ps_2_0 PS(); } }
technique Second { pass P0 { CullMode = None; ColorWriteEnable = Red | Green; DepthBias = 0.5;
    vertexshader = compile vs_3_0 VS(0.5 * (1 + 1)); pixelshader = compile ps_3_0 PS(); } }
)";

// The main text is named "test.fx", which is why expected errors outside of includes begin with
// that name. The result is null on failure, and `errors` then holds the message.
std::shared_ptr<const EffectProgram> Compile(const std::string& text, std::string& errors, ID3DXInclude* pInclude = nullptr)
{
    return CompileEffect(text, "test.fx", nullptr, pInclude, errors);
}

D3DShaderCode Unpack(const std::vector<DWORD>& words)
{
    D3DShaderCode code;
    // EXPECT rather than ASSERT, because ASSERT needs a function that returns void. After a
    // failure the caller goes on with whatever `code` holds.
    EXPECT_TRUE(D3DUnpackShader(words.data(), code));
    return code;
}

/// Keeps the user's shader cache out of the tests.
class Effects : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        // The process id keeps test runs that happen at the same time from sharing a folder.
        s_Folder = std::filesystem::temp_directory_path() / ("shadertest" + std::to_string(getpid()));
        setenv("XDG_CACHE_HOME", s_Folder.c_str(), 1);
    }
    static void TearDownTestSuite() { std::filesystem::remove_all(s_Folder); }

    static std::filesystem::path s_Folder;
};
std::filesystem::path Effects::s_Folder;

}

TEST_F(Effects, DeclarationsAndShaders)
{
    std::string errors;
    const auto program = Compile(SMALL_EFFECT, errors);
    ASSERT_TRUE(program) << errors;
    ASSERT_EQ(program->parameters.size(), 3u);
    EXPECT_EQ(program->parameters[0].semantic, "WORLD");
    // Places count single floats, not registers: `World` fills 0 to 15, so `Colour` starts at 16.
    // Together they take 20 floats, which are the 5 registers in `floats`.
    EXPECT_EQ(program->parameters[1].place, 16u);
    EXPECT_EQ(program->parameters[1].values, (std::vector<float>{1, 0.5f, 0, 1}));
    EXPECT_TRUE(program->parameters[2].IsTexture());
    EXPECT_EQ(program->floats, 5u);

    ASSERT_EQ(program->samplers.size(), 1u);
    EXPECT_EQ(program->samplers[0].stage, 2u);
    // An index into `parameters`, where `Picture` is the third. The `Texture` line is stored here
    // and not among the sampler's states, which leaves two: the filter and the address mode.
    EXPECT_EQ(program->samplers[0].texture, 2);
    ASSERT_EQ(program->samplers[0].states.size(), 2u);
    EXPECT_EQ(program->samplers[0].states[1].value, DWORD(D3DTADDRESS_CLAMP));

    ASSERT_EQ(program->techniques.size(), 2u);
    const EffectPass& pass = program->techniques[1].passes[0];
    ASSERT_EQ(pass.states.size(), 3u);
    EXPECT_EQ(pass.states[0].value, DWORD(D3DCULL_NONE));
    // Red is 1 and Green is 2, so the combined mask is 3.
    EXPECT_EQ(pass.states[1].value, 3u);
    // A float state is kept as its bit pattern: 0.5 is 0x3F000000.
    EXPECT_EQ(pass.states[2].value, 0x3F000000u);
    // This is an index into `program->samplers`, not a stage: the sampler is number 0 although it
    // sits on stage 2.
    EXPECT_EQ(pass.samplers, std::vector<UINT>{0});

    const D3DShaderCode vertex = Unpack(program->techniques[0].passes[0].vertexShader);
    EXPECT_TRUE(vertex.vertex);
    ASSERT_EQ(vertex.in.size(), 2u);
    // A semantic without a number gets a 0, so `POSITION` becomes POSITION0 and `TEXCOORD` becomes
    // TEXCOORD0.
    EXPECT_EQ(vertex.in[0].name, "d3di_POSITION0");
    EXPECT_EQ(vertex.in[0].type, "vec3");
    EXPECT_EQ(vertex.in[1].semantic, "TEXCOORD0");
    EXPECT_EQ(vertex.floats, 5u);
    // The shader declares all 5 registers of the effect but reads only the 4 of `World`; `Colour`
    // behind them is used by the pixel shader alone.
    EXPECT_EQ(vertex.usedFloats, 4u);
    for (const char* szExpected : {"uniform vec4 d3dcF[5];", "void d3dMain()", "\nvec3 d3di_POSITION0;", "\nvec4 d3do_POSITION0;"})
        EXPECT_NE(vertex.body.find(szExpected), std::string::npos) << szExpected << " is missing in\n" << vertex.body;
    EXPECT_EQ(vertex.body.find("layout(location"), std::string::npos);
    const D3DShaderCode pixel = Unpack(pass.pixelShader);
    EXPECT_NE(pixel.body.find("layout(binding = 2) uniform sampler2D PictureSampler;"), std::string::npos) << pixel.body;

    EXPECT_EQ(Compile(SMALL_EFFECT, errors), program);   // kept for the process
}

// The places given to parameters must be those that the shader compiler chooses.
TEST_F(Effects, PlacesAreThoseOfTheShader)
{
    // Each parameter after the first is multiplied by a factor of its own, from 2 to 12. The
    // factor next to a register read in the GLSL then tells which parameter was read there.
    const std::string text = R"(
float a; float3 b; float c[3]; float2 d; float e; float2 l; float4x3 f; bool g; float3x3 h[2]; int i[2]; int2 j; float k;
float4 VS(float4 p : POSITION) : POSITION
{
    return p + a + b.xyzz * 2 + c[1] * 3 + d.xyxy * 4 + e * 5 + mul(p, f).xyzz * 6 + g * 7 + h[1][2].xyzz * 8 + i[1] * 9 + j.xyxy * 10 + k * 11 + l.xyxy * 12;
}
float4 PS() : COLOR { return 1; }
technique T { pass P { VertexShader = compile vs_3_0 VS(); PixelShader = compile ps_3_0 PS(); } }
)";
    std::string errors;
    const auto program = Compile(text, errors);
    ASSERT_TRUE(program) << errors;
    std::map<std::string, UINT> places;
    for (const EffectParameter& parameter : program->parameters)
        places[parameter.name] = parameter.place;
    const std::string body = Unpack(program->techniques[0].passes[0].vertexShader).body;
    const auto expectRead = [&](const char* szName, UINT nRow, UINT nParts, const char* szFactor) {
        // A row starts a new register, hence 4 places each. `h[1][2]` is row 1 * 3 + 2 = 5, as
        // each 3x3 element has three rows.
        const UINT nPlace = places[szName] + nRow * 4;
        const std::string array = szName == std::string("g")                                 ? "d3dcB["
                                  : szName == std::string("i") || szName == std::string("j") ? "d3dcI["
                                                                                             : "d3dcF[";
        // The place is split into register and components. Place 6 with 2 parts, for example,
        // reads register 6 / 4 = 1 from component 6 % 4 = 2 on, which gives "[1].zw".
        const std::string read = array + std::to_string(nPlace / 4) + "]." + std::string("xyzw").substr(nPlace % 4, nParts);
        const size_t nFound = body.find(read);
        EXPECT_NE(nFound, std::string::npos) << szName << ": " << read << " is missing in\n" << body;
        // The factor must follow within 60 characters of the read, or it may belong to another
        // parameter. If the read was not found, this check fails as well, because the sum wraps
        // round to a small number.
        EXPECT_LT(body.find(szFactor, nFound), nFound + 60) << szName << " is not what is read at " << read << " in\n" << body;
    };
    expectRead("a", 0, 1, "");
    expectRead("b", 0, 3, " 2.0");
    expectRead("c", 1, 1, " 3.0");
    expectRead("d", 0, 2, " 4.0");
    expectRead("e", 0, 1, " 5.0");
    expectRead("f", 3, 3, " 6.0");
    expectRead("g", 0, 1, " 7");
    expectRead("h", 5, 3, " 8.0");
    expectRead("i", 1, 1, " 9");
    expectRead("j", 0, 2, "10");
    expectRead("k", 0, 1, " 11.0");
    expectRead("l", 0, 2, " 12.0");
    EXPECT_GT(places["c"], places["k"]);   // techniques that read no array then send few registers
    // `c` takes 3 registers, `f` 4 and `h` 6. The remaining 4 are shared by the six small float
    // parameters, so this count also checks that scalars and vectors are packed together.
    EXPECT_EQ(program->floats, 17u) << body;
    // Two for the array `i`, whose elements have a register each, and one for `j`.
    EXPECT_EQ(program->ints, 3u);
    EXPECT_EQ(program->bools, 1u);
}

TEST_F(Effects, AcceptedLanguage)
{
    TextInclude include;
    // Both the include and the main text start with a UTF-8 byte order mark, and the main text has
    // bytes in a comment that are not valid UTF-8. Neither may disturb the compile.
    include.files["sub\\shared.fxh"] = "\xEF\xBB\xBF#define COUNT 4\nshared float4 Light : LightDiffuse = float4(1, 1, 1, 1) * 0.5;\n";
    const std::string text = "\xEF\xBB\xBF// \xB0\xA1 \xFF\n#include \"sub\\shared.fxh\"\n" + std::string(R"(
static const float HALF = 0.5f;
uniform row_major matrix ViewProjection : register(c4);
float Table[COUNT] = { 1, 2, 3 }, Other = 1;
bool On = true;
texture3D Smoke : Volume < string Name = "smoke 1.dds"; >;
textureCUBE Sky;
sampler SmokeSampler = sampler_state { texture = (Smoke); MAGFILTER = POINT; };
samplerCUBE SkySampler = sampler_state { Texture = <Sky>; };
sampler1D Ramp;
sampler Plain : register(s5);

struct VSIN { float4 pos : position; half2 index : blendindices; };
struct VSOUT { float4 pos : POSITION; float3 uv : TEXCOORD1; float size : PSIZE; };

float3 Read(sampler2D s, float2 uv) { float3 texel = tex2D(s, uv); return texel; }
void Body(VSIN i, out VSOUT o)
{
    o = (VSOUT)0;
    o.pos = mul(i.pos, ViewProjection) * Table[i.index.x];
    o.uv = mul(i.pos.xyz, (float3x3)ViewProjection);
    o.size = On ? 3 : lit(0.5, 0.5, 2).y;
}
float4 Pixel(float3 uv : TEXCOORD1, float2 place : VPOS, uniform bool bright) : COLOR0
{
    float s, c;
    sincos(uv.x, s, c);
    clip(s + 1);
    float4 colour = tex3D(SmokeSampler, uv) + texCUBE(SkySampler, uv) + tex1D(Ramp, c) + tex2Dlod(Plain, float4(uv.xy, 0, 2));
    colour.rgb += Read(Plain, uv) * HALF + D3DCOLORtoUBYTE4(colour).x;
    [branch] if (bright) colour += tex2Dproj(Plain, uv.xyzz) + tex2Dbias(Plain, uv.xyzz) + tex2D(Plain, uv.xy, uv.xy, uv.xy);
    return colour * Light;
}
Technique Main < int Order = 1; > { Pass { VERTEXSHADER = Compile vs_2_0 Body(); PixelShader = compile ps_2_0 Pixel(true); } }
technique { pass { ZWRITEENABLE = FALSE; SrcBlend = InvSrcAlpha; StencilRef = 0x10; } }
)");
    std::string errors;
    const auto program = Compile(text, errors, &include);
    ASSERT_TRUE(program) << errors;
    EXPECT_EQ(include.open, 0);
    // `Light` comes first because its include stands before the other declarations. `HALF` is
    // static and gets no parameter, which makes `ViewProjection` number 1 and `Table` number 2.
    EXPECT_TRUE(program->parameters[0].shared);
    EXPECT_EQ(program->parameters[0].values, std::vector<float>(4, 0.5f));
    // `COUNT` is 4 but the text gives three values; the rest is filled with 0.
    EXPECT_EQ(program->parameters[2].values, (std::vector<float>{1, 2, 3, 0}));
    EXPECT_EQ(program->samplers[3].stage, 5u);
    // The pass uses all four samplers, `Plain` among them by way of the argument to `Read`.
    EXPECT_EQ(program->techniques[0].passes[0].samplers.size(), 4u);
    // A pass may set states without naming shaders. Its shader words are then empty.
    EXPECT_TRUE(program->techniques[1].passes[0].vertexShader.empty());
    EXPECT_EQ(program->techniques[1].passes[0].states[2].value, 16u);
}

TEST_F(Effects, ErrorsNameFileAndLine)
{
    const std::string shaders = "float4 VS(float4 p : POSITION) : POSITION { return p; }\n"
                                "float4 PS() : COLOR { return nothing; }\n"
                                "technique T { pass P { VertexShader = compile vs_2_0 VS(); PixelShader = compile ps_2_0 PS(); } }\n";
    TextInclude include;
    include.files["bad.fxh"] = "\n\n" + shaders;
    include.files["part.fxh"] = "\n\n    float a = 1;\n\n";
    include.files["self.fxh"] = "#include \"self.fxh\"\n";
    const struct
    {
        std::string text;
        const char *place, *word;
    } cases[] = {
        {"\n#include \"bad.fxh\"\n", "bad.fxh(4): error: ", "nothing"},
        {"float4 F()\n{\n#include \"part.fxh\"\n    return nothing; }\n" + shaders, "test.fx(4): error: ", "nothing"},
        {"#include \"gone.fxh\"\n", "test.fx(1): error: ", "gone.fxh"},
        {"\n#include \"self.fxh\"\n", "self.fxh(1): error: ", "self.fxh"},
        {"\n\nfloat4 PS() : COLOR { return 1 + ; }\n" + shaders, "test.fx(3): error: ", ""},
        // The compiler library crashes on the next one.
        {"float4 F(float[ uv : COLOR) { return uv; }\n" + shaders, "test.fx(", ""},
        {"technique T { pass P {\nVertexShader = compile vs_2_0 Gone(); PixelShader = compile ps_2_0 Gone(); } }",
         "test.fx(2): error: ", "Gone"},
        {"technique T { pass P {\nCullMood = None; } }", "test.fx(2): error: ", "CullMood"},
        {"technique T { pass P {\nCullMode = Sideways; } }", "test.fx(2): error: ", "Sideways"},
        {"sampler s = sampler_state {\n Texture = <gone>; };", "test.fx(2): error: ", "gone"},
        {"float a;\nfloat a;", "test.fx(2): error: ", "twice"},
        {"float a[100000000];", "test.fx(1): error: ", "array size"},
        {"float a = \"text", "test.fx(1): error: ", "string"},
        {"hello", "test.fx(1): error: ", "declaration"},
        {"float4 F() {\n\n", "test.fx(", "end of file"},
        {"float a = " + std::string(100000, '('), "test.fx(1): error: ", "brackets"},
    };
    for (const auto& c : cases) {
        std::string errors;
        EXPECT_FALSE(Compile(c.text, errors, &include)) << c.text;
        // The message has to begin with the place, not just contain it. Cases that give only
        // "test.fx(" leave the line open.
        EXPECT_EQ(errors.find(c.place), 0u) << errors;
        EXPECT_NE(errors.find(c.word), std::string::npos) << errors;
        // One error line per failure, closed by a newline.
        EXPECT_EQ(std::count(errors.begin(), errors.end(), '\n'), 1) << errors;
    }
}

TEST_F(Effects, ShadersOutsideOfEffects)
{
    const std::string text = "float4x4 matWVP : register(c0);\nfloat4 tint : register(c6);\n"
                             "struct V { float4 pos : POSITION; };\nV main(V i) { V o; o.pos = mul(matWVP, i.pos) + tint; return o; }";
    ID3DXBuffer *pCode = nullptr, *pErrors = nullptr;
    ASSERT_EQ(D3DXCompileShader(text.data(), UINT(text.size()), nullptr, nullptr, "main", "vs_2_0", 0, &pCode, &pErrors, nullptr), D3D_OK);
    D3DShaderCode shader;
    ASSERT_TRUE(D3DUnpackShader(static_cast<const DWORD*>(pCode->GetBufferPointer()), shader));
    // The matrix takes c0 to c3 and `tint` is tied to c6, so the count runs to the highest
    // register used, 6 + 1 = 7, with the gap at c4 and c5 included.
    EXPECT_EQ(shader.floats, 7u);
    EXPECT_NE(shader.body.find("d3dvF[6]"), std::string::npos) << shader.body;
    D3DXSEMANTIC usages[MAXD3DDECLLENGTH];
    UINT nCount = 0;
    ASSERT_EQ(D3DXGetShaderInputSemantics(static_cast<const DWORD*>(pCode->GetBufferPointer()), usages, &nCount), D3D_OK);
    EXPECT_EQ(nCount, 1u);
    EXPECT_EQ(usages[0].Usage, UINT(D3DDECLUSAGE_POSITION));
    // The buffer may go only now: `shader` and `usages` were both read from its memory.
    pCode->Release();

    ASSERT_EQ(D3DXCompileShader(text.data(), UINT(text.size()), nullptr, nullptr, "gone", "vs_2_0", 0, &pCode, &pErrors, nullptr), E_FAIL);
    EXPECT_NE(std::string(static_cast<const char*>(pErrors->GetBufferPointer())).find("gone"), std::string::npos);
    pErrors->Release();
}

TEST_F(Effects, DamagedCacheFilesAreMisses)
{
    const std::vector<DWORD> words = {1, 2, 3};
    const std::string name = ShaderCacheName("some text");
    // A name follows from the text, so a change of one letter must lead to another file.
    EXPECT_NE(name, ShaderCacheName("some texu"));
    // Nothing is stored yet; this relies on the suite's folder being fresh.
    EXPECT_TRUE(LoadCachedShader(name).empty());
    StoreCachedShader(name, words);
    EXPECT_EQ(LoadCachedShader(name), words);

    const std::filesystem::path file = s_Folder / "tarnwell" / "shaders" / name;
    std::string bytes(std::filesystem::file_size(file), 0);
    std::ifstream(file, std::ios::binary).read(bytes.data(), std::streamsize(bytes.size()));
    // Every byte is damaged once by flipping one bit, and the file is cut to every length from 0
    // to one short of whole. The load has to notice each of these and give no words.
    for (size_t at = 0; at < bytes.size(); ++at) {
        std::string damaged = bytes;
        damaged[at] ^= 4;
        // The stream is a temporary, closed at the end of the statement, so the bytes are in the
        // file before the load on the next line.
        std::ofstream(file, std::ios::binary | std::ios::trunc) << damaged;
        EXPECT_TRUE(LoadCachedShader(name).empty()) << "byte " << at;
        std::ofstream(file, std::ios::binary | std::ios::trunc) << bytes.substr(0, at);
        EXPECT_TRUE(LoadCachedShader(name).empty()) << "cut to " << at;
    }
}

TEST_F(Effects, DamagedTextGivesErrorsOnly)
{
    // The fixed seed gives the same texts on every run, so a failing round can be repeated.
    std::mt19937 random(11);
    for (int nRound = 0; nRound < 600; ++nRound) {
        // Odd rounds cut the text short; even rounds overwrite one to three characters. The loop's
        // limit is drawn anew at each step: the first change always happens, the second in two of
        // three cases. Three in four replacements are characters that matter to the syntax, which
        // reach deeper into the parser than random bytes would.
        std::string damaged = SMALL_EFFECT;
        if (nRound % 2)
            damaged.resize(random() % damaged.size());
        else
            for (UINT i = 0; i <= random() % 3; ++i)
                damaged[random() % damaged.size()] = random() % 4 ? "(){}[]<>;,:#\"=0.+*"[random() % 18] : char(random());
        std::string errors;
        // Some damage leaves a valid effect, for instance a changed number. Such rounds have
        // nothing to check.
        if (Compile(damaged, errors))
            continue;
        EXPECT_EQ(errors.find("test.fx("), 0u) << errors;
        EXPECT_NE(errors.find("): error: "), std::string::npos) << errors;
    }
}

TEST_F(Effects, FilesThatIncludeEachOtherTwiceAreRefused)
{
    // Each file includes the next one twice, so "f30" would be read 2^30 times, about a billion.
    // No file includes itself, which means that a check for cycles alone would not stop it.
    TextInclude files;
    for (int i = 0; i < 30; ++i) {
        const std::string next = "#include \"f" + std::to_string(i + 1) + "\"\n";
        files.files["f" + std::to_string(i)] = next + next;
    }
    files.files["f30"] = "float x;\n";
    std::string errors;
    EXPECT_FALSE(Compile("#include \"f0\"\n", errors, &files));
    EXPECT_NE(errors.find("): error: "), std::string::npos) << errors;
}

TEST_F(Effects, MacrosThatGrowWithoutReasonAreRefused)
{
    // Four kinds of growth are built here. `words`, `value` and `join` double at each of 40 steps,
    // towards 2^40 copies. `chain` and `deep` yield next to nothing but nest 1000 and 100000
    // levels deep, so a limit on the output's size would not catch them.
    std::string words = "#define A0 x\n", calls = "float D40;\n#define D(x) x x\n#define E D\n", brackets = "#define D(x)\n",
                joined = "#define J(x) x##x\n";
    std::string value = "1", deep, chain = "#define A0 x\n", join = "a";
    for (int i = 1; i <= 40; ++i) {
        const std::string before = "A" + std::to_string(i - 1);
        words += "#define A" + std::to_string(i) + " " + before + " \\\n " + before + "\n";
        // `E` stands for `D` without its arguments, which follow only in the text behind it.
        value = "E(" + value + ")";
        join = "J(" + join + ")";
    }
    for (int i = 1; i <= 1000; ++i)
        chain += "#define A" + std::to_string(i) + " A" + std::to_string(i - 1) + "\n";
    for (int i = 0; i < 100000; ++i)
        deep += "D(";
    deep += '1' + std::string(100000, ')');
    TextInclude files;
    files.files["words.fxh"] = words;
    files.files["use.fxh"] = "\n#include \"words.fxh\"\nA40\n";
    // The place is that of the macro's use, not of its definition: with "words.fxh" included, the
    // error still names the line with `A40`. The case with an apostrophe in a comment and an
    // unclosed quote checks that neither upsets the line count.
    const struct
    {
        std::string text, place;
    } cases[] = {
        {words + "\nA40\n", "test.fx(83): error: macros"},
        {"// don't \n\"open\n" + words + "\nA40\n", "test.fx(85): error: macros"},
        {words + "#if A40\n#endif\n", "test.fx(82): error: macros"},
        {"\n#include \"words.fxh\"\nA40\n", "test.fx(3): error: macros"},
        {"#include \"use.fxh\"\n", "use.fxh(3): error: macros"},
        {calls + "float a = " + value + ";\n", "test.fx(4): error: macros"},
        {joined + "float " + join + ";\n", "test.fx(2): error: macros"},
        {brackets + deep + "\n", "test.fx(2): error: macros"},
        {chain + "A1000\n", "test.fx(1002): error: macros"},
    };
    for (const auto& c : cases) {
        std::string errors;
        EXPECT_FALSE(Compile(c.text, errors, &files));
        // Only the first 200 characters are printed, in case the message carries a piece of the
        // grown text.
        EXPECT_EQ(errors.find(c.place), 0u) << errors.substr(0, 200) << " in place of " << c.place;
    }
    EXPECT_EQ(files.open, 0);
}
