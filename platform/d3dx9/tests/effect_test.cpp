#include "d3dx9.h"
#include "tests/testdevice.h"

namespace {

const std::string SHADERS = R"(
float4 VS(float4 pos : POSITION, uniform bool moved) : POSITION { return moved ? mul(pos, World) : pos; }
technique Still { pass P { VertexShader = compile vs_2_0 VS(false); PixelShader = compile ps_2_0 PS(); } }
technique Moved { pass P { VertexShader = compile vs_2_0 VS(true); PixelShader = compile ps_2_0 PS(); } }
)";

class EffectTest : public DeviceTest
{
protected:
    ID3DXEffect* Make(const std::string& text, ID3DXEffectPool* pool = nullptr)
    {
        ID3DXEffect* effect = nullptr;
        ID3DXBuffer* errors = nullptr;
        EXPECT_EQ(D3DXCreateEffect(device, text.data(), UINT(text.size()), nullptr, nullptr, 0, pool, &effect, &errors), D3D_OK);
        EXPECT_EQ(errors, nullptr) << static_cast<const char*>(errors->GetBufferPointer());
        return effect;
    }

    void DrawQuad()
    {
        const float corners[] = {-1, 1, 0, 1, 1, 1, 0, 1, -1, -1, 0, 1, 1, -1, 0, 1};
        const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT4, 0, D3DDECLUSAGE_POSITION, 0}, D3DDECL_END()};
        IDirect3DVertexDeclaration9* declaration = nullptr;
        device->CreateVertexDeclaration(elements, &declaration);
        device->SetVertexDeclaration(declaration);
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, corners, 16), D3D_OK);
        declaration->Release();
    }

    void Draw(ID3DXEffect* effect, const char* technique = nullptr)
    {
        if (technique) {
            ASSERT_EQ(effect->SetTechnique(effect->GetTechniqueByName(technique)), D3D_OK);
        }
        UINT passes = 0;
        ASSERT_EQ(effect->Begin(&passes, 0), D3D_OK);
        EXPECT_EQ(passes, 1u);
        ASSERT_EQ(effect->BeginPass(0), D3D_OK);
        DrawQuad();
        effect->EndPass();
        effect->End();
    }

    DWORD State(D3DRENDERSTATETYPE state)
    {
        DWORD value = 0;
        device->GetRenderState(state, &value);
        return value;
    }
};

}

TEST_F(EffectTest, ValuesOfEveryTypeReachTheShader)
{
    ID3DXEffect* effect = Make(R"(
float4x4 World;
float Table[21];
float4x3 Narrow;
bool On = true;
int Number = 3;
float4 Default = { 1, 0, 0, 1 };
float4 PS() : COLOR { return On && Number == 5 ? float4(Table[20], Narrow[3].y, Narrow[0].z, 1) : Default; }
)" + SHADERS);
    Draw(effect);
    EXPECT_EQ(Pixel(3, 3), 0xFFFF0000u);

    float table[30] = {};
    table[20] = 0.2f;
    table[21] = 9;
    D3DXMATRIX matrix;
    D3DXMatrixIdentity(&matrix);
    matrix._42 = 0.4f;
    matrix._13 = 0.6f;
    EXPECT_EQ(effect->SetFloatArray(effect->GetParameterByName(0, "Table"), table, 30), D3D_OK);
    EXPECT_EQ(effect->SetMatrix(effect->GetParameterByName(0, "Narrow"), &matrix), D3D_OK);
    EXPECT_EQ(effect->SetFloat(effect->GetParameterByName(0, "Number"), 5), D3D_OK);
    Draw(effect);
    EXPECT_EQ(Pixel(3, 3), 0xFF336699u);

    // Translation in row 4: half the target to the right.
    D3DXMatrixTranslation(&matrix, 1, 0, 0);
    effect->SetMatrix(effect->GetParameterByName(0, "World"), &matrix);
    device->Clear(0, nullptr, 1, 0, 1, 0);
    Draw(effect, "Moved");
    EXPECT_EQ(Pixel(size / 2 - 1, 3), 0u);
    EXPECT_EQ(Pixel(size / 2, 3), 0xFF336699u);

    float back[12];
    EXPECT_EQ(effect->GetValue(effect->GetParameterByName(0, "Narrow"), back, D3DX_DEFAULT), D3D_OK);
    EXPECT_EQ(back[2], 0.6f);
    EXPECT_EQ(back[10], 0.4f);
    EXPECT_EQ(effect->SetFloat(0, 1), D3DERR_INVALIDCALL);
    EXPECT_EQ(effect->SetFloat(effect->GetTechnique(0), 1), D3DERR_INVALIDCALL);
    EXPECT_EQ(effect->GetParameterByName(0, "table"), nullptr);
    effect->Release();
}

TEST_F(EffectTest, LongArraysAreCut)
{
    ID3DXEffect* effect = Make("float4x4 World; float4x4 Palette[3]; float After[2] = { 0.2, 0.4 };\n"
                               "float4 PS() : COLOR { return float4(After[0], After[1], Palette[2][3][0], 1); }\n" +
                               SHADERS);
    D3DXMATRIX matrices[50];
    for (D3DXMATRIX& matrix : matrices)
        D3DXMatrixTranslation(&matrix, 0.6f, 9, 9);
    effect->SetMatrixArray(effect->GetParameterByName(0, "Palette"), matrices, 50);
    Draw(effect);
    EXPECT_EQ(Pixel(3, 3), 0xFF336699u);
    effect->Release();
}

TEST_F(EffectTest, ValuesStayWhenTheAlphaTestChanges)
{
    ID3DXEffect* effect = Make("float4x4 World; float4 Colour; float4 PS() : COLOR { return Colour; }\n" + SHADERS);
    const D3DXVECTOR4 red(1, 0, 0, 1), faintGreen(0, 1, 0, 0.2f);
    const D3DXHANDLE colour = effect->GetParameterByName(0, "Colour");
    const auto drawAndLook = [&](bool alphaTest) {
        device->Clear(0, nullptr, D3DCLEAR_TARGET, 0xFF000000, 1, 0);
        device->SetRenderState(D3DRS_ALPHATESTENABLE, alphaTest);
        DrawQuad();
        return Pixel(3, 3) & 0xFFFFFF;
    };
    device->SetRenderState(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
    device->SetRenderState(D3DRS_ALPHAREF, 127);
    effect->SetVector(colour, &red);
    ASSERT_EQ(effect->Begin(nullptr, 0), D3D_OK);
    effect->BeginPass(0);
    EXPECT_EQ(drawAndLook(false), 0xFF0000u);
    EXPECT_EQ(drawAndLook(true), 0xFF0000u);
    effect->SetVector(colour, &faintGreen);
    effect->CommitChanges();
    EXPECT_EQ(drawAndLook(true), 0u);
    EXPECT_EQ(drawAndLook(false), 0x00FF00u);
    effect->EndPass();
    effect->End();
    effect->Release();
}

TEST_F(EffectTest, EffectsOfEqualShadersKeepTheirValues)
{
    const std::string text =
        "float4x4 World; float Green; float Blue; float Red; float4 PS() : COLOR { return float4(Red, Green, Blue, 1); }\n" + SHADERS;
    ID3DXEffect *first = Make(text), *second = Make(text);
    const auto draw = [&](ID3DXEffect* effect, const char* technique) {
        Draw(effect, technique);
        return Pixel(3, 3) & 0xFFFFFF;
    };
    D3DXMATRIX identity;
    const auto set = [&](ID3DXEffect* effect, const char* name, float value) {
        effect->SetMatrix(effect->GetParameterByName(0, "World"), D3DXMatrixIdentity(&identity));
        effect->SetFloat(effect->GetParameterByName(0, name), value);
    };
    set(first, "Red", 1);
    set(second, "Green", 1);
    EXPECT_EQ(draw(first, "Still"), 0xFF0000u);
    EXPECT_EQ(draw(second, "Still"), 0x00FF00u);
    EXPECT_EQ(draw(first, "Still"), 0xFF0000u);
    set(first, "Blue", 1);
    EXPECT_EQ(draw(first, "Moved"), 0xFF00FFu);
    set(second, "Blue", 1);
    EXPECT_EQ(draw(second, "Moved"), 0x00FFFFu);
    EXPECT_EQ(draw(first, "Still"), 0xFF00FFu);
    EXPECT_EQ(draw(second, "Still"), 0x00FFFFu);
    first->Release();
    second->Release();
}

TEST_F(EffectTest, StatesFollowTheirOrder)
{
    ID3DXEffect* effect =
        Make("texture T; sampler S = sampler_state { Texture = <T>; AddressU = Border; };\n"
             "float4 VS(float4 pos : POSITION) : POSITION { return pos; }\n"
             "float4 PS() : COLOR { return tex2D(S, float2(0.5, 0.5)); }\n"
             "technique A { pass P { CullMode = None; VertexShader = compile vs_2_0 VS(); PixelShader = compile ps_2_0 PS(); } }");
    IDirect3DTexture9 *own = MakeTexture(1, 1, {0xFF00FF00}), *before = MakeTexture(1, 1, {0xFFFF0000}), *bound = nullptr;
    effect->SetTexture(effect->GetParameterByName(0, "T"), own);
    device->SetTexture(0, before);
    for (const DWORD flags : {0u, D3DXFX_DONOTSAVESTATE}) {
        device->SetRenderState(D3DRS_CULLMODE, D3DCULL_CCW);
        ASSERT_EQ(effect->Begin(nullptr, flags), D3D_OK);
        effect->BeginPass(0);
        EXPECT_EQ(State(D3DRS_CULLMODE), DWORD(D3DCULL_NONE));
        device->SetRenderState(D3DRS_CULLMODE, D3DCULL_CW);
        effect->CommitChanges();
        EXPECT_EQ(State(D3DRS_CULLMODE), DWORD(D3DCULL_CW));
        effect->EndPass();
        effect->End();

        DWORD address = 0;
        device->GetSamplerState(0, D3DSAMP_ADDRESSU, &address);
        device->GetTexture(0, reinterpret_cast<IDirect3DBaseTexture9**>(&bound));
        const bool restored = flags == 0;
        EXPECT_EQ(State(D3DRS_CULLMODE), DWORD(restored ? D3DCULL_CCW : D3DCULL_CW));
        EXPECT_EQ(address, DWORD(restored ? D3DTADDRESS_WRAP : D3DTADDRESS_BORDER));
        EXPECT_EQ(bound, restored ? before : own);
        bound->Release();
    }
    device->SetTexture(0, nullptr);
    own->Release();
    before->Release();
    effect->Release();
}

TEST_F(EffectTest, HandlesAndEffectsOutliveTheDevice)
{
    const std::string text = "float4 Colour; float4x4 World; float4 PS() : COLOR { return Colour; }\n" + SHADERS;
    ID3DXEffect* effect = Make(text);
    const D3DXHANDLE colour = effect->GetParameterByName(0, "Colour"), technique = effect->GetTechnique(1);
    Create(30, 10);
    const D3DXVECTOR4 green(0, 1, 0, 1), blue(0, 0, 1, 1);
    effect->SetVector(colour, &green);
    Draw(effect);
    EXPECT_EQ(Pixel(25, 5), 0xFF00FF00u);

    ID3DXEffect* reloaded = Make(text);
    ID3DXEffect* other =
        Make("float Before; texture Picture; float4 Colour; float4x4 World; float4 PS() : COLOR { return Colour + Before; }\n" + SHADERS);
    effect->Release();
    for (ID3DXEffect* each : {reloaded, other}) {
        EXPECT_EQ(each->SetVector(colour, &blue), D3D_OK);
        Draw(each);
        EXPECT_EQ(Pixel(25, 5), 0xFF0000FFu);
        D3DXTECHNIQUE_DESC desc;
        EXPECT_EQ(each->GetTechniqueDesc(technique, &desc), D3D_OK);
        EXPECT_STREQ(desc.Name, "Moved");
        each->Release();
    }
}

TEST_F(EffectTest, SharedValuesPassThroughThePool)
{
    ID3DXEffectPool* pool = nullptr;
    ASSERT_EQ(D3DXCreateEffectPool(&pool), D3D_OK);
    ID3DXEffect* first =
        Make("float4x4 World; shared float4 Light = { 1, 0, 0, 1 }; float4 PS() : COLOR { return Light; }\n" + SHADERS, pool);
    ID3DXEffect* second =
        Make("float Own; float4x4 World; shared float4 Light = { 0, 0, 1, 1 }; float4 PS() : COLOR { return Light; }\n" + SHADERS, pool);
    pool->Release();
    Draw(second);
    EXPECT_EQ(Pixel(1, 1), 0xFFFF0000u);   // the first effect's default counts
    const D3DXVECTOR4 green(0, 1, 0, 1);
    second->SetVector(second->GetParameterByName(0, "Light"), &green);
    Draw(first);
    EXPECT_EQ(Pixel(1, 1), 0xFF00FF00u);
    first->Release();
    second->Release();
}

TEST_F(EffectTest, Descriptions)
{
    ID3DXEffect* effect =
        Make("texture Shadow : SHADOWMAP; float4x4 World : World; float Table[3]; bool2 Pair; int One : Count; textureCUBE Sky;\n"
             "sampler S = sampler_state { Texture = <Shadow>; }; float4 PS() : COLOR { return 1; }\n" +
             SHADERS);
    D3DXEFFECT_DESC effectDesc;
    effect->GetDesc(&effectDesc);
    EXPECT_EQ(effectDesc.Parameters, 6u);
    EXPECT_EQ(effectDesc.Techniques, 2u);
    const struct
    {
        const char *name, *semantic;
        D3DXPARAMETER_CLASS kind;
        D3DXPARAMETER_TYPE type;
        UINT elements, bytes;
    } cases[] = {{"Shadow", "SHADOWMAP", D3DXPC_OBJECT, D3DXPT_TEXTURE, 0, 8},
                 {"World", "World", D3DXPC_MATRIX_ROWS, D3DXPT_FLOAT, 0, 64},
                 {"Table", nullptr, D3DXPC_SCALAR, D3DXPT_FLOAT, 3, 12},
                 {"Pair", nullptr, D3DXPC_VECTOR, D3DXPT_BOOL, 0, 8},
                 {"One", "Count", D3DXPC_SCALAR, D3DXPT_INT, 0, 4},
                 {"Sky", nullptr, D3DXPC_OBJECT, D3DXPT_TEXTURECUBE, 0, 8}};
    for (UINT i = 0; i < std::size(cases); i++) {
        D3DXPARAMETER_DESC desc;
        ASSERT_EQ(effect->GetParameterDesc(effect->GetParameter(0, i), &desc), D3D_OK);
        EXPECT_STREQ(desc.Name, cases[i].name);
        EXPECT_STREQ(desc.Semantic, cases[i].semantic);
        EXPECT_EQ(desc.Class, cases[i].kind) << cases[i].name;
        EXPECT_EQ(desc.Type, cases[i].type) << cases[i].name;
        EXPECT_EQ(desc.Elements, cases[i].elements) << cases[i].name;
        EXPECT_EQ(desc.Bytes, cases[i].bytes) << cases[i].name;
    }
    D3DXPASS_DESC pass;
    ASSERT_EQ(effect->GetPassDesc(effect->GetPass(effect->GetTechnique(1), 0), &pass), D3D_OK);
    D3DXSEMANTIC usages[MAXD3DDECLLENGTH];
    UINT count = 0;
    EXPECT_EQ(D3DXGetShaderInputSemantics(pass.pVertexShaderFunction, usages, &count), D3D_OK);
    EXPECT_EQ(count, 1u);
    EXPECT_EQ(effect->GetPass(effect->GetTechnique(1), 1), nullptr);
    effect->Release();
}

TEST_F(EffectTest, ErrorsComeBackAsText)
{
    ID3DXEffect* effect = nullptr;
    ID3DXBuffer* errors = nullptr;
    const std::string wrong = "float a;\nfloat4 b = c;";
    EXPECT_EQ(D3DXCreateEffect(device, wrong.data(), UINT(wrong.size()), nullptr, nullptr, 0, nullptr, &effect, &errors), E_FAIL);
    ASSERT_NE(errors, nullptr);
    EXPECT_EQ(std::string(static_cast<const char*>(errors->GetBufferPointer())).find("effect(2): error: "), 0u);
    errors->Release();
    EXPECT_EQ(D3DXCreateEffectFromFileA(device, "gone.fx", nullptr, nullptr, 0, nullptr, &effect, nullptr), D3DERR_NOTFOUND);
}
