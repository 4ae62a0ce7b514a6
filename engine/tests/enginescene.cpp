/*
 * Builds a small world of its own for engine tests: a temporary folder that becomes the current
 * directory, an effect and a texture written into it, and a kernel with a camera. Boxes and
 * columns are computed as vertex streams, written out as mesh and skin files and then loaded
 * through the kernel, so the engine's file code takes part as well. The folder has to exist before
 * the kernel starts, and the kernel has to go before the folder does. Frame draws to the window,
 * from which Picture and Pixel read the colours back.
 */
#include "enginescene.h"
#include <array>
#include <cstring>
#include <filesystem>
#include "3ddevice.h"
#include "d3d9window.h"
#include "twani.h"
#include "twbone.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "twmeshfile.h"
#include "twskinfile.h"
#include "winfile.h"
#include "winpath.h"

namespace {

// Light depends on the normal's z in view space: a face turned to the viewer gets 0.25 + 0.75 = 1,
// one seen edge-on 0.25. OneBone applies nothing but the palette matrix before the projection, so
// the palette must already contain the view. It takes the bone number from the second of the two
// indices, which is where ColumnSkin puts it.
const char* const PLAIN_EFFECT = R"(
float4x4 WorldView : WORLDVIEW;
float4x4 Projection : PROJECTION;
float4x4 Palette[50] : WORLDMATRIXARRAY;
float4 MaterialDiffuse : MaterialDiffuse = {1, 1, 1, 1};

struct Out { float4 position : POSITION; float light : TEXCOORD0; };

Out Place(float4 position, float3 normal)
{
    Out o;
    o.position = mul(position, Projection);
    o.light = 0.25 + 0.75 * abs(normalize(normal).z);
    return o;
}
Out Rigid(float3 position : POSITION, float3 normal : NORMAL)
{
    return Place(mul(float4(position, 1), WorldView), mul(normal, (float3x3)WorldView));
}
Out OneBone(float3 position : POSITION, float3 normal : NORMAL, float2 bones : BLENDINDICES)
{
    float4x4 bone = Palette[bones.y];
    return Place(mul(float4(position, 1), bone), mul(normal, (float3x3)bone));
}
float4 Color(float light : TEXCOORD0) : COLOR0 { return float4(MaterialDiffuse.rgb * light, 1); }

technique T0 { pass P0 { VertexShader = compile vs_3_0 Rigid(); PixelShader = compile ps_3_0 Color(); } }
technique T1 { pass P0 { VertexShader = compile vs_3_0 OneBone(); PixelShader = compile ps_3_0 Color(); } }
)";

/// Adds one value per vertex.
template <class T>
void AddElement(TwStreamData& stream, int nType, int nUsage, const std::vector<T>& values)
{
    // Add is told the size of one value only, so nVertexCount must be set before this call, and
    // values must hold exactly that many entries.
    std::memcpy(stream.Add(nType, nUsage, 0, sizeof(T)).Data.data(), values.data(), values.size() * sizeof(T));
}

/// Four corners per side, seen from outside in clockwise order.
TwStreamData BoxStream(const D3DXVECTOR3& low, const D3DXVECTOR3& high)
{
    // Sides don't share corners, because each side needs a normal of its own: 3 axes x 2 sides x 4
    // corners make 24 vertices, and 6 indices per side make 36.
    std::vector<D3DXVECTOR3> positions, normals;
    std::vector<WORD> indices;
    for (int nAxis = 0; nAxis < 3; ++nAxis) {
        for (const float fSide : {-1.0f, 1.0f}) {
            const WORD nFirst = WORD(positions.size());
            // The other two axes in cyclic order. This keeps the same handedness for x, y and z,
            // so one winding rule fits all three.
            const int u = (nAxis + 1) % 3, v = (nAxis + 2) % 3;
            float normal[3] = {0, 0, 0};
            normal[nAxis] = fSide;
            for (int nCorner = 0; nCorner < 4; ++nCorner) {
                float p[3];
                p[nAxis] = fSide < 0 ? (&low.x)[nAxis] : (&high.x)[nAxis];
                p[u] = nCorner & 1 ? (&high.x)[u] : (&low.x)[u];
                p[v] = nCorner & 2 ? (&high.x)[v] : (&low.x)[v];
                positions.emplace_back(p[0], p[1], p[2]);
                normals.emplace_back(normal[0], normal[1], normal[2]);
            }
            // Corner 1 is far along u, 2 far along v, 3 far along both. The high side gets the
            // triangles 0 1 2 and 2 1 3, the low side 0 2 1 and 1 2 3, since it is looked at from
            // the opposite direction.
            const WORD a = fSide > 0 ? 1 : 2, b = fSide > 0 ? 2 : 1;
            for (const WORD nCorner : {WORD(0), a, b, b, a, WORD(3)})
                indices.push_back(nFirst + nCorner);
        }
    }
    TwStreamData stream;
    stream.nVertexCount = int(positions.size());
    stream.nPrimitiveCount = int(indices.size() / 3);
    stream.Indices = indices;
    AddElement(stream, D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION, positions);
    AddElement(stream, D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_NORMAL, normals);
    return stream;
}

void WriteMesh(const char* szFile, const TwSubMeshData& subMesh, const D3DXVECTOR3& low, const D3DXVECTOR3& high)
{
    TwMeshFile mesh;
    TwMeshLevel level;
    level.SubMeshes.push_back(subMesh);
    // The bounds come from the caller and aren't worked out from the vertices, so they must
    // enclose them.
    level.vBoxMin = low;
    level.vBoxMax = high;
    mesh.Levels.push_back(level);
    CTwFileStream stream(szFile, CTwFileStream::WRITE);
    mesh.Write(&stream);
}

void WriteSkin(const std::string& file, const std::string& mesh, const D3DXVECTOR4& color)
{
    TwSkinFile skin;
    skin.MeshFile = mesh;
    TwSkinFileSubMesh subMesh;
    subMesh.EffectFile = "Plain.fx";
    TwSkinFileParam param;
    param.Name = "MaterialDiffuse";
    param.nCode = 34;
    // Copies as many bytes as fValue has, which therefore must not be larger than the colour's
    // four floats.
    std::memcpy(param.fValue, &color, sizeof(param.fValue));
    subMesh.Params.push_back(param);
    skin.SubMeshes.push_back(subMesh);
    CTwFileStream stream(file.c_str(), CTwFileStream::WRITE);
    skin.Write(&stream);
}

}

EngineScene::EngineScene(int nWidth, int nHeight)
{
    // The current directory belongs to the whole process, so the destructor needs this to put it
    // back.
    m_OldDirectory = GetCurrentFolder();
    // mkdtemp replaces the six X in place and so needs a writable buffer.
    std::string folder = (std::filesystem::temp_directory_path() / "engine_test_XXXXXX").string();
    m_Folder = mkdtemp(folder.data());
    // From here on relative names such as "box0.tm" or "column.ta" land in the new folder.
    SetCurrentDirectoryA(ToDrivePath(m_Folder).c_str());
    // The copy below creates Material itself, but not the folder above it.
    std::filesystem::create_directory(m_Folder + "/data");
    std::filesystem::copy(SOURCE_DIR "/data/Material", m_Folder + "/data/Material", std::filesystem::copy_options::recursive);
    CTwFileStream("data\\Material\\Plain.fx", CTwFileStream::WRITE).Write(PLAIN_EFFECT, DWORD(std::strlen(PLAIN_EFFECT)), 0);
    constexpr BYTE white[] = {'B', 'M', 58, 0, 0, 0, 0, 0, 0, 0, 54, 0, 0, 0, 40, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0,   1,   0,   24,
                              0,   0,   0,  0, 0, 4, 0, 0, 0, 0, 0,  0, 0, 0, 0,  0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 255, 255, 255, 0};
    CTwFileStream("data\\blank.dds", CTwFileStream::WRITE).Write(white, sizeof white, 0);

    TwResetAsserts();
    m_pKernel = std::make_unique<CTwKernel>();
    m_pKernel->Initialize(Window(), nWidth, nHeight, true, false);
    m_pKernel->SetImageProcessEnable(0);
    m_Camera = m_pKernel->CreateCameraObject(-1, 0, 0, 1, 1, false);
    D3DXMATRIX eye;
    D3DXMatrixTranslation(&eye, 0, 0, -1000);
    m_pKernel->GetObject(m_Camera)->SetObjectMatrix(&eye);
}

EngineScene::~EngineScene()
{
    // Released by hand, because members are destroyed only after this body, when the window and
    // the folder would already be gone.
    m_pKernel.reset();
    D3DReleaseWindow(Window());
    // Leaves the folder before it is deleted.
    SetCurrentDirectoryA(m_OldDirectory.c_str());
    std::filesystem::remove_all(m_Folder);
}

int EngineScene::BoxSkin(float fHalfSize, const D3DXVECTOR4& color)
{
    // BoxSkin and ColumnSkin share the counter, so a box followed by a column gives box0 and
    // column1. Tests that open such a file by name depend on the order of these calls.
    const std::string name = "box" + std::to_string(m_Skins++);
    const D3DXVECTOR3 high(fHalfSize, fHalfSize, fHalfSize);
    TwSubMeshData subMesh;
    subMesh.NodeName = "Box";
    subMesh.Stream = BoxStream(-high, high);
    WriteMesh((name + ".tm").c_str(), subMesh, -high, high);
    WriteSkin(name + ".skin", name + ".tm", color);
    return m_pKernel->LoadSkin(-1, (name + ".skin").c_str());
}

int EngineScene::ColumnSkin(float fHalfSize, const D3DXVECTOR4& color)
{
    const std::string name = "column" + std::to_string(m_Skins++);
    const float fWidth = fHalfSize / 4;
    // With fHalfSize 80 the column is 40 wide and deep and reaches from y 0 to 160.
    const D3DXVECTOR3 low(-fWidth, 0, -fWidth), high(fWidth, 2 * fHalfSize, fWidth);
    TwSubMeshData subMesh;
    subMesh.nFlags = TwSubMeshData::SKINNED;
    subMesh.NodeName = "Column";
    subMesh.Stream = BoxStream(low, high);
    subMesh.Stream.nLinkCount = 1;
    // The position in this list is the number that the blend indices refer to: Root is 0, Top is
    // 1.
    subMesh.Stream.BoneNames = {"Root", "Top"};
    const auto* pPositions = reinterpret_cast<const D3DXVECTOR3*>(subMesh.Stream.Find(D3DDECLUSAGE_POSITION)->Data.data());
    std::vector<std::array<short, 2>> bones;
    // Vertices lie only at the two ends, so those at y 0 follow Root and those at the top follow
    // Top, and the sides stretch between them.
    for (int i = 0; i < subMesh.Stream.nVertexCount; ++i)
        bones.push_back({0, short(pPositions[i].y > fHalfSize ? 1 : 0)});
    AddElement(subMesh.Stream, D3DDECLTYPE_SHORT2, D3DDECLUSAGE_BLENDINDICES, bones);
    WriteMesh((name + ".tm").c_str(), subMesh, low, high);
    WriteSkin(name + ".skin", name + ".tm", color);
    return m_pKernel->LoadSkin(-1, (name + ".skin").c_str());
}

int EngineScene::ColumnAnimation()
{
    auto pRoot = std::make_unique<CTwBone>("Root", "");
    auto pTop = std::make_unique<CTwBone>("Top", "Root");
    D3DXMATRIX identity;
    D3DXMatrixIdentity(&identity);
    pRoot->SetRest(identity, {});
    pTop->SetRest(identity, {});
    pRoot->AddTrack();
    CTwBoneKeyTrack* pTrack = pTop->AddTrack();
    D3DXQUATERNION upright, leaning;
    D3DXQuaternionRotationYawPitchRoll(&upright, 0, 0, 0);
    // A quarter turn about z in the negative direction takes +y to +x.
    D3DXQuaternionRotationYawPitchRoll(&leaning, 0, 0, -1.5707964f);
    pTrack->AddRotationKey({0, upright});
    pTrack->AddRotationKey({10, leaning});
    // The keys are already in place; only ownership of the bone moves into the parent.
    pRoot->AddChild(std::move(pTop));
    CTwAni ani;
    // Keys at 0 and 10 span 11 frames, counting both ends.
    ani.Build(std::move(pRoot), {11}, false);
    ani.Save("column.ta");
    return m_pKernel->LoadAni(-1, "column.ta", false);
}

void EngineScene::Frame(const std::vector<Placed>& objects)
{
    m_pKernel->DeleteFinishedParticleObjects();
    m_pKernel->AdvanceFXFrame();
    // The objects get their places before ShowFrame, so the picture shows them where this call put
    // them.
    for (const Placed& placed : objects) {
        D3DXMATRIX matrix;
        D3DXMatrixTranslation(&matrix, placed.position.x, placed.position.y, placed.position.z);
        m_pKernel->UpdateObject(placed.object, &matrix);
    }
    m_pKernel->GetDevice()->Clear(0xFF0000FF, 1, 0);
    m_pKernel->ShowFrame(1 / 60.0f);
}

int EngineScene::Width() const { return m_pKernel->GetDevice()->GetBackBufferWidth(); }
int EngineScene::Height() const { return m_pKernel->GetDevice()->GetBackBufferHeight(); }

std::vector<DWORD> EngineScene::Picture() const
{
    std::vector<DWORD> pixels(size_t(Width()) * Height());
    // Rows lie one after another without padding, so pixel (x, y) is at y * Width() + x. The top
    // byte is cleared below to leave plain 0xRRGGBB.
    D3DReadWindow(Window(), {0, 0, Width(), Height()}, pixels.data(), Width() * 4);
    for (DWORD& nPixel : pixels)
        nPixel &= 0xFFFFFF;
    return pixels;
}

DWORD EngineScene::Pixel(int x, int y) const
{
    DWORD nPixel = 0;
    // Right and bottom are exclusive, so this rectangle covers a single pixel.
    D3DReadWindow(Window(), {x, y, x + 1, y + 1}, &nPixel, 4);
    return nPixel & 0xFFFFFF;
}
