/*
 * Runs small effects through compiling, setting values, drawing and describing, and judges most
 * results by the colour of a pixel. Each test writes its own parameters and pixel shader and
 * mostly appends SHADERS, which brings the vertex shader and two techniques. Make compiles the
 * text and Draw takes an effect through SetTechnique, Begin, BeginPass and the calls that end
 * them. Colours are chosen so that each channel reveals one value: 0.2, 0.4 and 0.6 read back as
 * 33, 66 and 99 in hexadecimal.
 */
#include "d3dx9.h"
#include "tests/testdevice.h"

namespace {

// Must follow a text that declares World and a function PS, since both are used here. The uniform
// argument is fixed by each technique, so one function yields two shaders: Still ignores World and
// Moved applies it.
const std::string SHADERS = R"(
float4 VS(float4 pos : POSITION, uniform bool moved) : POSITION { return moved ? mul(pos, World) : pos; }
technique Still { pass P { VertexShader = compile vs_2_0 VS(false); PixelShader = compile ps_2_0 PS(); } }
technique Moved { pass P { VertexShader = compile vs_2_0 VS(true); PixelShader = compile ps_2_0 PS(); } }
)";

class EffectTest : public DeviceTest
{
protected:
    // Compiles with the length of the text and not up to a terminating zero. The caller releases
    // the effect. With a pool, parameters marked as shared are kept in common with the other
    // effects of that pool.
    ID3DXEffect* Make(const std::string& text, ID3DXEffectPool* pPool = nullptr)
    {
        ID3DXEffect* pEffect = nullptr;
        ID3DXBuffer* pErrors = nullptr;
        EXPECT_EQ(D3DXCreateEffect(device, text.data(), UINT(text.size()), nullptr, nullptr, 0, pPool, &pEffect, &pErrors), D3D_OK);
        EXPECT_EQ(pErrors, nullptr) << static_cast<const char*>(pErrors->GetBufferPointer());
        return pEffect;
    }

    void DrawQuad()
    {
        // Four corners of x, y, z, w in clip coordinates, in strip order, which cover the whole
        // target. A vertex takes 16 bytes, the stride passed below.
        const float corners[] = {-1, 1, 0, 1, 1, 1, 0, 1, -1, -1, 0, 1, 1, -1, 0, 1};
        const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT4, 0, D3DDECLUSAGE_POSITION, 0}, D3DDECL_END()};
        IDirect3DVertexDeclaration9* pDeclaration = nullptr;
        device->CreateVertexDeclaration(elements, &pDeclaration);
        device->SetVertexDeclaration(pDeclaration);
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLESTRIP, 2, corners, 16), D3D_OK);
        pDeclaration->Release();
    }

    // Draws one pass and expects the technique to have exactly one. Without a name the technique
    // that is current in the effect stays in use. A failed ASSERT leaves only this function, and
    // the calling test goes on.
    void Draw(ID3DXEffect* pEffect, const char* szTechnique = nullptr)
    {
        if (szTechnique) {
            ASSERT_EQ(pEffect->SetTechnique(pEffect->GetTechniqueByName(szTechnique)), D3D_OK);
        }
        UINT nPasses = 0;
        ASSERT_EQ(pEffect->Begin(&nPasses, 0), D3D_OK);
        EXPECT_EQ(nPasses, 1u);
        ASSERT_EQ(pEffect->BeginPass(0), D3D_OK);
        DrawQuad();
        pEffect->EndPass();
        pEffect->End();
    }

    DWORD State(D3DRENDERSTATETYPE state)
    {
        DWORD nValue = 0;
        device->GetRenderState(state, &nValue);
        return nValue;
    }
};

}

TEST_F(EffectTest, ValuesOfEveryTypeReachTheShader)
{
    ID3DXEffect* pEffect = Make(R"(
float4x4 World;
float Table[21];
float4x3 Narrow;
bool On = true;
int Number = 3;
float4 Default = { 1, 0, 0, 1 };
float4 PS() : COLOR { return On && Number == 5 ? float4(Table[20], Narrow[3].y, Narrow[0].z, 1) : Default; }
)" + SHADERS);
    // Number still has its default of 3, so the shader returns Default, which is red. This shows
    // that initial values reach the shader without being set.
    Draw(pEffect);
    EXPECT_EQ(Pixel(3, 3), 0xFFFF0000u);

    // Longer than the 21 elements of Table. The 9 at index 21 is the first value beyond the end
    // and must not reach what is stored after it.
    float table[30] = {};
    table[20] = 0.2f;
    table[21] = 9;
    D3DXMATRIX matrix;
    D3DXMatrixIdentity(&matrix);
    // Row 4, column 2 of the matrix is Narrow[3].y in the shader, and row 1, column 3 is
    // Narrow[0].z. Swapped rows and columns would show up in green and blue.
    matrix._42 = 0.4f;
    matrix._13 = 0.6f;
    EXPECT_EQ(pEffect->SetFloatArray(pEffect->GetParameterByName(0, "Table"), table, 30), D3D_OK);
    EXPECT_EQ(pEffect->SetMatrix(pEffect->GetParameterByName(0, "Narrow"), &matrix), D3D_OK);
    // The parameter is an int, so the float has to be converted; its bits copied as they are would
    // not compare equal to 5.
    EXPECT_EQ(pEffect->SetFloat(pEffect->GetParameterByName(0, "Number"), 5), D3D_OK);
    Draw(pEffect);
    EXPECT_EQ(Pixel(3, 3), 0xFF336699u);

    // Translation in row 4: half the target to the right.
    D3DXMatrixTranslation(&matrix, 1, 0, 0);
    pEffect->SetMatrix(pEffect->GetParameterByName(0, "World"), &matrix);
    device->Clear(0, nullptr, 1, 0, 1, 0);
    Draw(pEffect, "Moved");
    // Clip coordinates span 2 units, so a shift by 1 moves the left edge of the quad to the middle
    // column. The pixel before it keeps the cleared colour.
    EXPECT_EQ(Pixel(PICTURE_SIZE / 2 - 1, 3), 0u);
    EXPECT_EQ(Pixel(PICTURE_SIZE / 2, 3), 0xFF336699u);

    float back[12];
    EXPECT_EQ(pEffect->GetValue(pEffect->GetParameterByName(0, "Narrow"), back, D3DX_DEFAULT), D3D_OK);
    // The values come back as 4 rows of 3 without padding: index 2 is row 0, column 2, and index
    // 10 = 3 * 3 + 1 is row 3, column 1.
    EXPECT_EQ(back[2], 0.6f);
    EXPECT_EQ(back[10], 0.4f);
    // Neither a null handle nor the handle of a technique may be written to, and names are matched
    // with their case.
    EXPECT_EQ(pEffect->SetFloat(0, 1), D3DERR_INVALIDCALL);
    EXPECT_EQ(pEffect->SetFloat(pEffect->GetTechnique(0), 1), D3DERR_INVALIDCALL);
    EXPECT_EQ(pEffect->GetParameterByName(0, "table"), nullptr);
    pEffect->Release();
}

TEST_F(EffectTest, LongArraysAreCut)
{
    ID3DXEffect* pEffect = Make("float4x4 World; float4x4 Palette[3]; float After[2] = { 0.2, 0.4 };\n"
                                "float4 PS() : COLOR { return float4(After[0], After[1], Palette[2][3][0], 1); }\n" +
                                SHADERS);
    D3DXMATRIX matrices[50];
    // The translation of 0.6 is read as Palette[2][3][0], the last matrix that fits. The other 47
    // must be dropped: written on, they would replace the 0.2 and 0.4 of After.
    for (D3DXMATRIX& matrix : matrices)
        D3DXMatrixTranslation(&matrix, 0.6f, 9, 9);
    pEffect->SetMatrixArray(pEffect->GetParameterByName(0, "Palette"), matrices, 50);
    Draw(pEffect);
    EXPECT_EQ(Pixel(3, 3), 0xFF336699u);
    pEffect->Release();
}

TEST_F(EffectTest, ValuesStayWhenTheAlphaTestChanges)
{
    ID3DXEffect* pEffect = Make("float4x4 World; float4 Colour; float4 PS() : COLOR { return Colour; }\n" + SHADERS);
    // An alpha of 0.2 is 51 of 255 and fails the test against 127 below, while red with 255
    // passes.
    const D3DXVECTOR4 red(1, 0, 0, 1), faintGreen(0, 1, 0, 0.2f);
    const D3DXHANDLE pColour = pEffect->GetParameterByName(0, "Colour");
    // Switches the alpha test between draws of one open pass. The values set on the effect must
    // hold across the switch, although nothing sets them again.
    const auto drawAndLook = [&](bool bAlphaTest) {
        device->Clear(0, nullptr, D3DCLEAR_TARGET, 0xFF000000, 1, 0);
        device->SetRenderState(D3DRS_ALPHATESTENABLE, bAlphaTest);
        DrawQuad();
        return Pixel(3, 3) & 0xFFFFFF;
    };
    device->SetRenderState(D3DRS_ALPHAFUNC, D3DCMP_GREATEREQUAL);
    device->SetRenderState(D3DRS_ALPHAREF, 127);
    pEffect->SetVector(pColour, &red);
    ASSERT_EQ(pEffect->Begin(nullptr, 0), D3D_OK);
    pEffect->BeginPass(0);
    EXPECT_EQ(drawAndLook(false), 0xFF0000u);
    EXPECT_EQ(drawAndLook(true), 0xFF0000u);
    pEffect->SetVector(pColour, &faintGreen);
    // A value changed inside a pass takes effect with this call.
    pEffect->CommitChanges();
    // The faint green is rejected, so the cleared black remains; with the test off the same values
    // give green.
    EXPECT_EQ(drawAndLook(true), 0u);
    EXPECT_EQ(drawAndLook(false), 0x00FF00u);
    pEffect->EndPass();
    pEffect->End();
    pEffect->Release();
}

TEST_F(EffectTest, EffectsOfEqualShadersKeepTheirValues)
{
    const std::string text =
        "float4x4 World; float Green; float Blue; float Red; float4 PS() : COLOR { return float4(Red, Green, Blue, 1); }\n" + SHADERS;
    // Both effects come from the same text, so their shaders are equal, but their values must stay
    // apart however the draws alternate.
    ID3DXEffect *pFirst = Make(text), *pSecond = Make(text);
    const auto draw = [&](ID3DXEffect* pEffect, const char* szTechnique) {
        Draw(pEffect, szTechnique);
        return Pixel(3, 3) & 0xFFFFFF;
    };
    D3DXMATRIX identity;
    const auto set = [&](ID3DXEffect* pEffect, const char* szName, float fValue) {
        // World is set to the identity so that the technique Moved covers the whole target too.
        pEffect->SetMatrix(pEffect->GetParameterByName(0, "World"), D3DXMatrixIdentity(&identity));
        pEffect->SetFloat(pEffect->GetParameterByName(0, szName), fValue);
    };
    set(pFirst, "Red", 1);
    set(pSecond, "Green", 1);
    EXPECT_EQ(draw(pFirst, "Still"), 0xFF0000u);
    EXPECT_EQ(draw(pSecond, "Still"), 0x00FF00u);
    EXPECT_EQ(draw(pFirst, "Still"), 0xFF0000u);
    set(pFirst, "Blue", 1);
    // Blue was set after the last draw with Still. It has to reach Moved now and Still below as
    // well, so a change may not count as sent once a single technique has seen it.
    EXPECT_EQ(draw(pFirst, "Moved"), 0xFF00FFu);
    set(pSecond, "Blue", 1);
    EXPECT_EQ(draw(pSecond, "Moved"), 0x00FFFFu);
    EXPECT_EQ(draw(pFirst, "Still"), 0xFF00FFu);
    EXPECT_EQ(draw(pSecond, "Still"), 0x00FFFFu);
    pFirst->Release();
    pSecond->Release();
}

TEST_F(EffectTest, StatesFollowTheirOrder)
{
    ID3DXEffect* pEffect =
        Make("texture T; sampler S = sampler_state { Texture = <T>; AddressU = Border; };\n"
             "float4 VS(float4 pos : POSITION) : POSITION { return pos; }\n"
             "float4 PS() : COLOR { return tex2D(S, float2(0.5, 0.5)); }\n"
             "technique A { pass P { CullMode = None; VertexShader = compile vs_2_0 VS(); PixelShader = compile ps_2_0 PS(); } }");
    // The effect's own texture is green and the one bound before is red, so the texture found
    // after the effect tells whether the old binding came back.
    IDirect3DTexture9 *pOwn = MakeTexture(1, 1, {0xFF00FF00}), *pBefore = MakeTexture(1, 1, {0xFFFF0000}), *pBound = nullptr;
    pEffect->SetTexture(pEffect->GetParameterByName(0, "T"), pOwn);
    device->SetTexture(0, pBefore);
    // The order matters: the run without flags restores what it found, whereas the second leaves
    // its states behind and would spoil the starting point of the first.
    for (const DWORD nFlags : {0u, D3DXFX_DONOTSAVESTATE}) {
        device->SetRenderState(D3DRS_CULLMODE, D3DCULL_CCW);
        ASSERT_EQ(pEffect->Begin(nullptr, nFlags), D3D_OK);
        pEffect->BeginPass(0);
        EXPECT_EQ(State(D3DRS_CULLMODE), DWORD(D3DCULL_NONE));
        // A state that the program sets inside the pass must survive CommitChanges, which may not
        // apply the states of the pass again.
        device->SetRenderState(D3DRS_CULLMODE, D3DCULL_CW);
        pEffect->CommitChanges();
        EXPECT_EQ(State(D3DRS_CULLMODE), DWORD(D3DCULL_CW));
        pEffect->EndPass();
        pEffect->End();

        DWORD nAddress = 0;
        device->GetSamplerState(0, D3DSAMP_ADDRESSU, &nAddress);
        device->GetTexture(0, reinterpret_cast<IDirect3DBaseTexture9**>(&pBound));
        // Without flags, End brings back the states from before Begin. With D3DXFX_DONOTSAVESTATE
        // the last values stay: the program's own culling, the border addressing and the texture
        // of the effect.
        const bool bRestored = nFlags == 0;
        EXPECT_EQ(State(D3DRS_CULLMODE), DWORD(bRestored ? D3DCULL_CCW : D3DCULL_CW));
        EXPECT_EQ(nAddress, DWORD(bRestored ? D3DTADDRESS_WRAP : D3DTADDRESS_BORDER));
        EXPECT_EQ(pBound, bRestored ? pBefore : pOwn);
        // GetTexture added a reference, which is given back here.
        pBound->Release();
    }
    // Unbinds the texture before the test gives up its own references.
    device->SetTexture(0, nullptr);
    pOwn->Release();
    pBefore->Release();
    pEffect->Release();
}

TEST_F(EffectTest, HandlesAndEffectsOutliveTheDevice)
{
    const std::string text = "float4 Colour; float4x4 World; float4 PS() : COLOR { return Colour; }\n" + SHADERS;
    ID3DXEffect* pEffect = Make(text);
    // Both handles are kept through the rest of the test, beyond the device and the effect they
    // came from.
    const D3DXHANDLE pColour = pEffect->GetParameterByName(0, "Colour"), pTechnique = pEffect->GetTechnique(1);
    // Replaces the device by one with a target of 30 by 10, while the effect made on the former
    // one is still in use.
    Create(30, 10);
    const D3DXVECTOR4 green(0, 1, 0, 1), blue(0, 0, 1, 1);
    pEffect->SetVector(pColour, &green);
    Draw(pEffect);
    EXPECT_EQ(Pixel(25, 5), 0xFF00FF00u);

    ID3DXEffect* pReloaded = Make(text);
    // Here Colour is the third parameter and no longer the first, so the old handle cannot be
    // resolved by position alone.
    ID3DXEffect* pOther =
        Make("float Before; texture Picture; float4 Colour; float4x4 World; float4 PS() : COLOR { return Colour + Before; }\n" + SHADERS);
    // The effect that gave out the handles goes first; the loop then uses them on the two others.
    pEffect->Release();
    for (ID3DXEffect* pEach : {pReloaded, pOther}) {
        EXPECT_EQ(pEach->SetVector(pColour, &blue), D3D_OK);
        Draw(pEach);
        EXPECT_EQ(Pixel(25, 5), 0xFF0000FFu);
        D3DXTECHNIQUE_DESC desc;
        EXPECT_EQ(pEach->GetTechniqueDesc(pTechnique, &desc), D3D_OK);
        EXPECT_STREQ(desc.Name, "Moved");
        pEach->Release();
    }
}

TEST_F(EffectTest, SharedValuesPassThroughThePool)
{
    ID3DXEffectPool* pPool = nullptr;
    ASSERT_EQ(D3DXCreateEffectPool(&pPool), D3D_OK);
    ID3DXEffect* pFirst =
        Make("float4x4 World; shared float4 Light = { 1, 0, 0, 1 }; float4 PS() : COLOR { return Light; }\n" + SHADERS, pPool);
    // Light stands behind another parameter here and has a different default, so sharing must go
    // by name and not by place.
    ID3DXEffect* pSecond =
        Make("float Own; float4x4 World; shared float4 Light = { 0, 0, 1, 1 }; float4 PS() : COLOR { return Light; }\n" + SHADERS, pPool);
    // The effects must keep the pool alive by themselves from here on.
    pPool->Release();
    Draw(pSecond);
    EXPECT_EQ(Pixel(1, 1), 0xFFFF0000u);   // the first effect's default counts
    const D3DXVECTOR4 green(0, 1, 0, 1);
    // Set through the second effect and read by the first, which shows that there is one value and
    // not a copy for each.
    pSecond->SetVector(pSecond->GetParameterByName(0, "Light"), &green);
    Draw(pFirst);
    EXPECT_EQ(Pixel(1, 1), 0xFF00FF00u);
    pFirst->Release();
    pSecond->Release();
}

TEST_F(EffectTest, Descriptions)
{
    ID3DXEffect* pEffect =
        Make("texture Shadow : SHADOWMAP; float4x4 World : World; float Table[3]; bool2 Pair; int One : Count; textureCUBE Sky;\n"
             "sampler S = sampler_state { Texture = <Shadow>; }; float4 PS() : COLOR { return 1; }\n" +
             SHADERS);
    D3DXEFFECT_DESC effectDesc;
    pEffect->GetDesc(&effectDesc);
    // The sampler S is not counted among the parameters.
    EXPECT_EQ(effectDesc.Parameters, 6u);
    EXPECT_EQ(effectDesc.Techniques, 2u);
    // Elements is 0 for what is not an array. Textures count as the 8 bytes of a pointer, and a
    // bool takes 4 bytes, so a pair of them takes 8.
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
    for (UINT i = 0; i < std::size(cases); ++i) {
        D3DXPARAMETER_DESC desc;
        ASSERT_EQ(pEffect->GetParameterDesc(pEffect->GetParameter(0, i), &desc), D3D_OK);
        EXPECT_STREQ(desc.Name, cases[i].name);
        // The comparison accepts null on both sides, which stands for a parameter without a
        // semantic.
        EXPECT_STREQ(desc.Semantic, cases[i].semantic);
        EXPECT_EQ(desc.Class, cases[i].kind) << cases[i].name;
        EXPECT_EQ(desc.Type, cases[i].type) << cases[i].name;
        EXPECT_EQ(desc.Elements, cases[i].elements) << cases[i].name;
        EXPECT_EQ(desc.Bytes, cases[i].bytes) << cases[i].name;
    }
    D3DXPASS_DESC pass;
    ASSERT_EQ(pEffect->GetPassDesc(pEffect->GetPass(pEffect->GetTechnique(1), 0), &pass), D3D_OK);
    D3DXSEMANTIC usages[MAXD3DDECLLENGTH];
    UINT nCount = 0;
    EXPECT_EQ(D3DXGetShaderInputSemantics(pass.pVertexShaderFunction, usages, &nCount), D3D_OK);
    // The position is the one input; the uniform argument of the vertex shader does not count.
    EXPECT_EQ(nCount, 1u);
    // An index past the last pass gives null.
    EXPECT_EQ(pEffect->GetPass(pEffect->GetTechnique(1), 1), nullptr);
    pEffect->Release();
}

TEST_F(EffectTest, ErrorsComeBackAsText)
{
    ID3DXEffect* pEffect = nullptr;
    ID3DXBuffer* pErrors = nullptr;
    // The error is in the second line, where c is not declared, so the message must begin with
    // that line number.
    const std::string wrong = "float a;\nfloat4 b = c;";
    EXPECT_EQ(D3DXCreateEffect(device, wrong.data(), UINT(wrong.size()), nullptr, nullptr, 0, nullptr, &pEffect, &pErrors), E_FAIL);
    ASSERT_NE(pErrors, nullptr);
    EXPECT_EQ(std::string(static_cast<const char*>(pErrors->GetBufferPointer())).find("effect(2): error: "), 0u);
    pErrors->Release();
    // A file that does not exist has an error code of its own, and the pointer for messages may be
    // null.
    EXPECT_EQ(D3DXCreateEffectFromFileA(device, "gone.fx", nullptr, nullptr, 0, nullptr, &pEffect, nullptr), D3DERR_NOTFOUND);
}
