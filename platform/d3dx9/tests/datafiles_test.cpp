/*
 * Compiles the effect files in the material directory and holds them against a table of what
 * programs expect from them. The table names the parameters looked up by name or semantic and, for
 * each technique, the vertex inputs in shader order. The test walks the directory, loads a file,
 * checks names and inputs, and draws once with each technique so that its shaders are linked as
 * well. Table and directory must match both ways: a file without an entry fails, and so does an
 * entry without a file.
 */
#include "d3d9link.h"
#include "d3dx9.h"
#include "tests/testdevice.h"
#include "winpath.h"

#include <filesystem>
#include <map>
#include <sstream>

namespace {

// A row of the table. Parameters are separated by spaces; the vector holds one string for each
// technique, so its length is also the expected number of techniques.
struct EffectFileNeeds
{
    const char* name;
    const char* parameters;                // that programs look up by name or semantic
    std::vector<const char*> techniques;   // the inputs of each, in the order of the file
};

const char MODEL[] = "WorldView Projection World ViewToLight LightColor LightSpecular LightAmbient LightDir FogFactor FogColor Time "
                     "MaterialAmbient MaterialDiffuse Palette ShadowMap";
// The input strings are compared as a whole with what InputsOf builds. Names, index digits, order
// and single spaces must therefore match the shader exactly, including the 0 after a semantic.
const char RIGID[] = "POSITION0 NORMAL0 TEXCOORD0";
const char ONE_BONE[] = "POSITION0 NORMAL0 TEXCOORD0 BLENDINDICES0";
const char TWO_BONES[] = "POSITION0 NORMAL0 TEXCOORD0 BLENDINDICES0 BLENDWEIGHT0";
// The same inputs as for two bones, followed by four more sets of texture coordinates.
const char COPIES[] = "POSITION0 NORMAL0 TEXCOORD0 BLENDINDICES0 BLENDWEIGHT0 TEXCOORD1 TEXCOORD2 TEXCOORD3 TEXCOORD4";
const char QUAD[] = "POSITION0 TEXCOORD0";
const char PICTURE[] = "POSITION0 TEXCOORD0 COLOR0";
const char GROUND[] = "POSITION0 NORMAL0 COLOR0 COLOR1 TEXCOORD0";

// The techniques stand in the order in which GetTechnique numbers them, so one inserted in the
// middle of a file needs its string at the same place here. Terrain_Pc.fx repeats one string 20
// times, since its techniques share their inputs.
const EffectFileNeeds FILES[] = {
    {"default.fx", MODEL, {RIGID, ONE_BONE, TWO_BONES, COPIES}},
    {"Diffuse.fx", "diffuseTexture", {RIGID, ONE_BONE, TWO_BONES, COPIES}},
    {"Specular.fx",
     "diffuseTexture specularTexture environmentTexture MaterialSpecular SpecularPower ReflectPower",
     {RIGID, ONE_BONE, TWO_BONES, COPIES}},
    {"Foliage.fx", "diffuseTexture NoisePower", {RIGID, COPIES}},
    {"Water.fx", "waveTexture environmentTexture ScreenMap NoisePower WaterSpeed", {"POSITION0 TEXCOORD0"}},
    {"Sky.fx", "diffuseTexture", {RIGID}},
    {"FxMesh.fx", "diffuseTexture uvanimation_position uvanimation_rotation uvanimation_scale", {RIGID}},
    {"scene_downfilter4.fx", "SceneMap ScreenSize HighlightThreshold", {QUAD}},
    {"scene_brightpass.fx", "SceneMap ScreenSize HighlightThreshold", {QUAD}},
    {"scene_upfilter4.fx", "SceneMap ScreenSize HighlightThreshold", {QUAD}},
    {"scene_bloomH.fx", "SceneMap ScreenSize HighlightThreshold", {QUAD}},
    {"scene_bloomV.fx", "SceneMap ScreenSize HighlightThreshold", {QUAD}},
    {"scene_combine.fx", "FinalTexture BackBufferTexture ScreenSize SceneIntensity GlowIntensity HighlightIntensity addColor", {QUAD}},
    {"scene_DOF.fx", "NearMap fTap ScreenSize", {QUAD}},
    {"scene_CustomBlur1.fx", "backTexture diffuseTexture fTime", {QUAD}},
    {"scene_CustomBlur2.fx", "backTexture diffuseTexture fTime", {QUAD}},
    {"scene_default.fx", "SceneMap", {QUAD}},
    {"Shadow.fx",
     "WorldToLight ViewToLight Palette",
     {"POSITION0", "POSITION0 BLENDINDICES0", "POSITION0 BLENDINDICES0 BLENDWEIGHT0", "POSITION0 BLENDINDICES0 BLENDWEIGHT0",
      "POSITION0 BLENDINDICES0 BLENDWEIGHT0", "POSITION0 BLENDINDICES0 BLENDWEIGHT0 TEXCOORD1 TEXCOORD2 TEXCOORD3 TEXCOORD4"}},
    {"ShadowVolume.fx",
     "WorldView Projection Palette LightDirection",
     {"POSITION0 NORMAL0", "POSITION0 NORMAL0 BLENDINDICES0", "POSITION0 NORMAL0 BLENDINDICES0", "POSITION0"}},
    {"Decal.fx", "viewProjectionCustom diffuseTexture", {PICTURE}},
    {"billboard.fx",
     "Tex0 ObjTex lightmapTexture matInvV matVP vCommon fogFactor fogColor lightAmbient fRcpWorldXSize fRcpWorldZSize",
     {"POSITION0 TEXCOORD0 TEXCOORD1", "POSITION0 TEXCOORD0 TEXCOORD1 COLOR0"}},
    {"UIBase.fx", "LayerTexture DummyTexture VolumnTexture time fPos_X fPos_Y fClick_time", {PICTURE, PICTURE, PICTURE}},
    {"UIBase_Mesh.fx",
     "LayerTexture VolumnTexture fPos_X fPos_Y fMeshOffset0 fMeshOffset1 fMeshOffset2 fMeshOffset3 fMeshColor",
     {QUAD, QUAD, QUAD}},
    {"UiWave.fx", "LayerTexture WaveTexture", {"POSITION0 TEXCOORD0 TEXCOORD1 TEXCOORD2"}},
    {"Terrain_PC.fx",
     "worldViewProj WorldView worldviewInverseTranspose worldInverseTranspose shadowAll lightDir lightDiffuse lightSpecular lightAmbient "
     "fogFactor fogColor Layer0texture Layer1texture Layer2texture Layer3texture Layer4texture BlendTexture ShadowMap LightmapTexture "
     "AttributeTexture Attribute2Texture",
     std::vector<const char*>(20, GROUND)},
    {"ParticleNormal.fx",
     "view WorldViewMat projection Origin ParticleColor fParticleScale fGravityAccel GravityVec fSpinStart fSpinRange fResistTime "
     "fResistLength fScaleTable ColorTable fTextureRepeat fParticleTime fLifeTime diffuseTexture BackBuffer VertexOffset UVTable SinTable",
     {"NORMAL0 TEXCOORD0 BLENDINDICES0", "TEXCOORD0 BLENDINDICES0 POSITION0 NORMAL1", "NORMAL0 TEXCOORD0 BLENDINDICES0",
      "TEXCOORD0 BLENDINDICES0 POSITION0 NORMAL1"}},
    {"MotionBlur.fx", "backTexture noiseTexture tableTexture fTime vConst", {QUAD}},
    {"SimpleTrail.fx", "ViewProj maskTexture envTexture curTime life lifeRsq", {"POSITION0 COLOR0 TEXCOORD0"}},
    {"WaterDrop.fx", "vConst diffuseTexture normTexture", {QUAD, QUAD}},
    {"FakeLiquid.fx",
     "worldViewProj world worldInverseTranspose viewInverse lightDir lightDiffuse lightAmbient counter BackBuffer Swizzle",
     {RIGID}},
    {"LiquidChunk.fx",
     "matView matProj viewInverse lightDir lightDiffuse lightAmbient time time10 time40 BackBuffer Swizzle Swizzle2 Spec",
     {"POSITION0 NORMAL0 TEXCOORD0 COLOR0"}},
    {"MeshMorph.fx",
     "worldViewProj world diffuseTexture fInterpolate fTime",
     {"POSITION0 POSITION1", "POSITION0 NORMAL0 POSITION1 NORMAL1"}},
    {"Terrain_Map.fx", "WorldViewProjection", {"POSITION0"}},
};

class DataFiles : public DeviceTest
{
protected:
    // Compiles one file through the same call that programs use. The caller owns the effect and
    // must release it; the result is null if the file could not be compiled, which the caller has
    // to check.
    ID3DXEffect* Load(const std::string& name)
    {
        const std::string path = ToDrivePath(std::string(SOURCE_DIR) + "/data/Material/" + name);
        ID3DXEffect* pEffect = nullptr;
        ID3DXBuffer* pErrors = nullptr;
        EXPECT_EQ(D3DXCreateEffectFromFileA(device, path.c_str(), nullptr, nullptr, 0, nullptr, &pEffect, &pErrors), D3D_OK) << name;
        // The text after the check is evaluated only when the check fails, that is when there is
        // an error buffer to read.
        EXPECT_EQ(pErrors, nullptr) << static_cast<const char*>(pErrors->GetBufferPointer());
        return pEffect;
    }

    // Unpacks the vertex shader of a pass and joins the semantics of its inputs with single
    // spaces, in the order in which the shader lists them. A shader without inputs gives an empty
    // string.
    static std::string InputsOf(const D3DXPASS_DESC& pass)
    {
        D3DShaderCode shader;
        EXPECT_TRUE(D3DUnpackShader(pass.pVertexShaderFunction, shader));
        std::string inputs;
        for (const D3DShaderVar& input : shader.in)
            inputs += (inputs.empty() ? "" : " ") + input.semantic;
        return inputs;
    }
};

}

TEST_F(DataFiles, EveryEffectCompilesLinksAndHasItsNames)
{
    // Starts with the whole table and loses an entry for each file found, so what remains at the
    // end has no file.
    std::map<std::string, const EffectFileNeeds*> needs;
    for (const EffectFileNeeds& file : FILES)
        needs[file.name] = &file;
    for (const auto& entry : std::filesystem::directory_iterator(std::string(SOURCE_DIR) + "/data/Material")) {
        if (entry.path().extension() != ".fx")
            continue;
        const std::string name = entry.path().filename().string();
        SCOPED_TRACE(name);
        // This must come before the lookup below, because operator[] would insert a null pointer
        // for an unknown name and the next line would follow it.
        ASSERT_TRUE(needs.count(name)) << "no expectations";
        // Refers to the row in FILES and not to the map, so it stays valid after the entry is
        // erased.
        const EffectFileNeeds& file = *needs[name];
        needs.erase(name);
        ID3DXEffect* pEffect = Load(name);
        ASSERT_NE(pEffect, nullptr);

        std::istringstream parameters(file.parameters);
        // Splits the string at the spaces. The handle 0 means that the name is looked up at the
        // top level of the effect.
        for (std::string parameter; parameters >> parameter;)
            EXPECT_NE(pEffect->GetParameterByName(0, parameter.c_str()), nullptr) << parameter;

        D3DXEFFECT_DESC desc;
        pEffect->GetDesc(&desc);
        // Stops the test on a mismatch, because the loop below uses the same index for the
        // techniques of the effect and the strings of the table.
        ASSERT_EQ(desc.Techniques, file.techniques.size());
        for (UINT i = 0; i < desc.Techniques; ++i) {
            const D3DXHANDLE pTechnique = pEffect->GetTechnique(i);
            D3DXPASS_DESC pass;
            // Only the first pass of a technique is examined and drawn.
            ASSERT_EQ(pEffect->GetPassDesc(pEffect->GetPass(pTechnique, 0), &pass), D3D_OK);
            EXPECT_EQ(InputsOf(pass), file.techniques[i]) << "technique " << i;
            // The first draw links the program; a failure counts as an error.
            pEffect->SetTechnique(pTechnique);
            // The pass count is not asked for, so a null pointer is enough.
            pEffect->Begin(nullptr, 0);
            pEffect->BeginPass(0);
            DrawQuad(-1, 1, 1, -1, 0);
            pEffect->EndPass();
            pEffect->End();
            // The counter is compared with zero and the test ends at the first error. The message
            // therefore names the technique whose draw raised it and not a later one.
            ASSERT_EQ(D3DGetCounters().errors, 0u) << "technique " << i;
        }
        // Released inside the loop, so that one effect at a time is alive.
        pEffect->Release();
    }
    for (const auto& missing : needs)
        ADD_FAILURE() << missing.first << " is missing";
}
