/*
 * Checks how the text of an effect file becomes a material in the kernel and how a sub-mesh then
 * uses it. The tests write an effect to disk, load it into a slot and compare what the material
 * reports with the declarations in the text. Binding, reloading after an error and the values that
 * a sub-mesh record keeps for itself are tried in turn. The files must be written before the load
 * or reload that reads them, and a slot number stays the handle to its material throughout.
 */
#include "twmaterial.h"
#include <gtest/gtest.h>
#include <cstring>
#include "3ddevice.h"
#include "enginescene.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "twimplmaterial.h"
#include "twmesh.h"

namespace {

/// One parameter of each kind that the engine looks for, and some that it must leave alone.
const char BOUND_EFFECT[] = R"(
    float4x4 World : WORLD;
    float4 NotAMatrix : world;
    float4 LightColor : LightDiffuse;
    float4 OtherName : LightDiffuse;
    float4 Diffuse : materialdiffuse = {0.1, 0.2, 0.3, 0.4};
    float Power : SpecularPower = 20;
    float Loose = 3;
    texture shadow : SHADOWMAP;
    texture colour;
    textureCUBE sky : Environment;
    texture3D smoke : Volume;
    sampler Colour = sampler_state { Texture = <colour>; };
    float4 VS(float3 p : POSITION, float2 t : TEXCOORD1) : POSITION { return mul(float4(p, t.x), World) * Power + Diffuse; }
    float4 VS2(float3 p : POSITION) : POSITION { return float4(p, Loose); }
    float4 PS() : COLOR { return LightColor + OtherName + NotAMatrix + tex2D(Colour, float2(0, 0)); }
    technique A { pass p { VertexShader = compile vs_3_0 VS(); PixelShader = compile ps_3_0 PS(); } }
    technique B { pass p { VertexShader = compile vs_3_0 VS2(); PixelShader = compile ps_3_0 PS(); } }
)";

// The stream is a temporary that ends with the statement, so the file is closed before a loader
// opens it. The text goes out without its final null.
void WriteText(const char* szPath, const char* szText)
{
    CTwFileStream(szPath, CTwFileStream::WRITE).Write(szText, DWORD(strlen(szText)), 0);
}

// Passes true so that the parameters are bound at once; with false the sampler count would still
// be 0.
int LoadText(CTwKernel& kernel, const char* szName, const char* szText)
{
    WriteText(szName, szText);
    return kernel.LoadMaterial(szName, true);
}

}

TEST(Material, BindsBySemanticAndKind)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nSlot = LoadText(kernel, "bound.fx", BOUND_EFFECT);
    ASSERT_GE(nSlot, 0);
    CTwMaterial& material = *kernel.GetMaterial(nSlot);

    EXPECT_EQ(material.GetSamplerCount(), 3);   // the shadow map is the engine's
    // The types follow the order of declaration: colour is a plain texture (0), sky a cube (1) and
    // smoke a volume (2).
    EXPECT_EQ(material.GetSamplerType(0), 0);
    EXPECT_EQ(material.GetSamplerType(1), 1);
    EXPECT_EQ(material.GetSamplerType(2), 2);
    EXPECT_STREQ(material.GetSamplerName(0), "shadow");   // counts every texture
    EXPECT_STREQ(material.GetSamplerName(1), "colour");
    // Samplers and textures are numbered apart. The shadow map takes texture 0 but no sampler, so
    // sampler 0 leads to texture 1.
    EXPECT_STREQ(material.GetSamplerName(material.GetSamplerTexture(0)), "colour");

    std::vector<CUSTOM_PARAMETER_INFO> list;
    ASSERT_EQ(material.GetCustomParameterList(list), 2);
    // The semantic is matched without regard to case, and the name comes back in the engine's
    // spelling, not the file's.
    EXPECT_STREQ(list[0].szName, "MaterialDiffuse");
    EXPECT_EQ(list[0].nCode, 34);
    EXPECT_FLOAT_EQ(list[0].fValue[3], 0.4f);
    EXPECT_EQ(list[1].nCode, 36);
    EXPECT_FLOAT_EQ(list[1].fValue[0], 20);

    // VS reads POSITION and TEXCOORD1, VS2 reads POSITION alone, so the techniques need 2 and 1
    // vertex elements.
    ASSERT_EQ(material.GetTechniqueSemanticCount(0), 2);
    EXPECT_EQ(material.GetTechniqueSemantics(0)[1].Usage, UINT(D3DDECLUSAGE_TEXCOORD));
    EXPECT_EQ(material.GetTechniqueSemantics(0)[1].UsageIndex, 1u);
    EXPECT_EQ(material.GetTechniqueSemanticCount(1), 1);
    // There are two techniques, so 5 and 8 are out of range and fall back to technique 0.
    EXPECT_EQ(material.GetTechniqueIndex(5), 0);
    EXPECT_EQ(material.GetTechniqueSemantics(8).size(), 2u);

    EXPECT_EQ(CTwMaterial::GetCustomParameterCode("watersPEED"), 48);
    EXPECT_EQ(CTwMaterial::GetCustomParameterCode("nothing"), 32);
}

TEST(Material, IsBoundOnceAUserNeedsIt)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    WriteText("bound.fx", BOUND_EFFECT);
    const int nSlot = kernel.LoadMaterial("bound.fx", false);
    ASSERT_GE(nSlot, 0);
    const CTwMaterial& material = *kernel.GetMaterial(nSlot);
    EXPECT_EQ(material.GetSamplerCount(), 0);
    // The second round shows that binding again adds nothing: the count stays 3 and does not
    // become 6.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(kernel.LoadMaterial("bound.fx", true), nSlot);
        EXPECT_EQ(material.GetSamplerCount(), 3);
    }
}

TEST(Material, AFailedReloadDrawsNothing)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nSlot = LoadText(kernel, "bound.fx", BOUND_EFFECT);
    ASSERT_GE(nSlot, 0);
    CTwMaterial& material = *kernel.GetMaterial(nSlot);
    // Release at the end gives this reference back, so its result would show a count changed by
    // the reloads.
    material.AddRef();
    // The declaration lacks its semicolon, so the compilation fails and Reload returns something
    // other than 0.
    WriteText("bound.fx", "float4 broken");
    EXPECT_NE(material.Reload(), 0);
    EXPECT_FALSE(material.IsLoaded());
    material.BeginMaterial(0, 0);
    EXPECT_EQ(material.ApplySharedParameters(), 0);
    material.EndMaterial();
    WriteText("bound.fx", BOUND_EFFECT);
    EXPECT_EQ(material.Reload(), 0);
    EXPECT_EQ(material.GetSamplerCount(), 3);
    EXPECT_EQ(material.Release(), 1);   // reloading took no reference
}

TEST(Material, SubMeshesHaveValuesOfTheirOwn)
{
    EngineScene scene;
    CTwKernel& kernel = scene.Kernel();
    const int nSlot = LoadText(kernel, "bound.fx", BOUND_EFFECT);
    scene.BoxSkin(10, {1, 1, 1, 1});
    CTwSubMesh* pSubMesh = kernel.GetMesh(0)->GetSubMesh(0);
    CTwImplMaterial record;
    ASSERT_EQ(record.SetMaterial(nSlot, pSubMesh), 3);
    EXPECT_EQ(record.GetSamplerTexture(2), -1);
    EXPECT_EQ(record.GetEditableCount(), 2);
    EXPECT_EQ(record.FindOrAddEditableParameter(36), 1);
    // Code 36 was found at index 1 without adding an entry; a code that the effect lacks gives -1
    // and leaves the count at 2.
    EXPECT_EQ(record.FindOrAddEditableParameter(42), -1);   // the effect has no such value
    EXPECT_EQ(record.GetEditableCount(), 2);

    const float values[] = {5, 6, 7, 8};
    float read[4] = {};
    record.SetEditableParameter(1, values);
    record.GetEditableParameter(1, read);
    EXPECT_EQ(read[0], 5);
    EXPECT_EQ(read[1], 0);   // a scalar takes one
    // Two parameters have the indexes 0 and 1, so this write has no target and must change
    // nothing.
    record.SetEditableParameter(2, values);
    record.SetMaterial(nSlot, pSubMesh);
    record.GetEditableParameter(1, read);
    EXPECT_EQ(read[0], 20);   // the effect's own again
    // Slot -1 takes the material away, after which Begin refuses to start.
    EXPECT_EQ(record.SetMaterial(-1, pSubMesh), -1);
    EXPECT_FALSE(record.Begin(kernel.GetDevice(), nullptr, 0, 0));
    ASSERT_EQ(record.GetLODCount(), 1);
    EXPECT_EQ(record.GetLook(), 0u);
}
