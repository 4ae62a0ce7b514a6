#include "QmLiquidObject.h"

#include "3ddevice.h"
#include "QmUtility.h"
#include "QmVector.h"
#include "twfolder.h"
#include "twkernel.h"
#include "twmesh.h"
#include "twobjectmessages.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int corners = 4;
constexpr float drag = 0.98f, pull = 0.002f, fullAlpha = 0.9f;

}

CQmLiquidObject::CQmLiquidObject(const CTwCross* pFrame) : CQmGameObject(pFrame)
{
    static const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT4, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                                 {0, 16, D3DDECLTYPE_FLOAT4, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_NORMAL, 0},
                                                 {0, 32, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                                 {0, 44, D3DDECLTYPE_FLOAT4, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_COLOR, 0},
                                                 D3DDECL_END()};
    m_Material.Load("LiquidChunk.fx", "0 && \"FakeLiquid Shader Compile Error!!\"", elements);
    const CTwFolder folder("Material");
    const char* const files[] = {"waterChunk.dds", "waterChunk2.dds", "waterSpec.dds"};
    for (size_t i = 0; i < std::size(files); i++)
        m_Textures[i].Take(Kernel().LoadTexture(files[i], 0));
}

void CQmLiquidObject::Initialize(int nUnitIndex, int nTeam, int nForce, const CSmartPtr& hTroop, float fMinScale, float fMaxScale)
{
    CQmGameObject::Initialize(nUnitIndex, nTeam, nForce, hTroop, fMinScale, fMaxScale);
    Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_SET_RENDER_CALLBACK, intptr_t(&OnRender), intptr_t(this));
    Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_SET_ALPHA_BLEND, 1);   // drawn after the ground, which it shows
    const auto hide = [](int nObject) {
        for (int i = 0; i < Kernel().SendObjectMessage(nObject, OBJMSG_GET_SUBMESH_COUNT); i++)
            Kernel().SendObjectMessage(nObject, OBJMSG_SET_SUBMESH_SHOW, i, 0);
        Kernel().SendObjectMessage(nObject, OBJMSG_SET_SHADOW_TYPE, 0);
    };
    hide(m_nObjectIndex);
    m_Parts.ForEachObject(hide);
    LoadShape();
    SetFormed(true);
}

/// One drop for each vertex of the figure.
void CQmLiquidObject::LoadShape()
{
    constexpr float smallest = 80, largest = 110, trailSize = 0.95f;
    constexpr int mostDrops = 0x10000 / (points * corners);   // the vertices have 16-bit numbers
    const int slot = Kernel().LoadMesh(-1, "char\\LiquidTest\\LiquidTest.TM");
    if (slot < 0)
        return;
    D3DXVECTOR3 *pPositions = nullptr, *pNormals = nullptr;
    int count = 0;
    Kernel().GetMesh(slot)->GetVertexData(&pPositions, &pNormals, nullptr, &count);
    Kernel().DeleteMesh(slot);
    const std::unique_ptr<D3DXVECTOR3[]> positions(pPositions), normals(pNormals);
    m_Drops.resize(std::min(count, mostDrops));
    for (size_t i = 0; i < m_Drops.size(); i++) {
        Drop& drop = m_Drops[i] = {};
        drop.vShape = positions[i];
        drop.vNormal = normals[i];
        drop.fRandom = SeenRandomFloat(0, 1);
        drop.fAlpha = fullAlpha;
        drop.fSize[0] = SeenRandomFloat(smallest, largest);
        for (int point = 1; point < points; point++)
            drop.fSize[point] = drop.fSize[point - 1] * trailSize;
    }
    m_Vertices.resize(m_Drops.size() * points * corners);
    for (size_t quad = 0; quad < m_Drops.size() * points; quad++)
        for (const int corner : {1, 0, 2, 1, 2, 3})
            m_Indices.push_back(WORD(quad * corners + corner));
}

void CQmLiquidObject::SetFormed(bool bFormed)
{
    constexpr float nearest = 10, farthest = 500, depth = 100, burst = 5, fullTurn = 6.2831853f;
    m_bFormed = bFormed;
    const D3DXVECTOR3 place = GetPosition();
    for (Drop& drop : m_Drops) {
        if (bFormed) {
            const float angle = SeenRandomFloat(0, fullTurn), distance = SeenRandomFloat(nearest, farthest);
            const float x = place.x + std::sin(angle) * distance, z = place.z + std::cos(angle) * distance;
            std::fill(std::begin(drop.vPoint), std::end(drop.vPoint), D3DXVECTOR3(x, Kernel().GetWorldHeight(x, z) - depth, z));
            std::fill(std::begin(drop.vSpeed), std::end(drop.vSpeed), D3DXVECTOR3(0, 0, 0));
        } else {
            const D3DXVECTOR3 way = drop.vPoint[0] - place;
            drop.vSpeed[0] = (D3DXVec3Length(&way) > 1 ? UnitVector(way) : way) * burst;
        }
    }
}

void CQmLiquidObject::PostProcess() { m_Cross.m_Position.y = Kernel().GetWorldHeight(m_Cross.m_Position.x, m_Cross.m_Position.z); }

void CQmLiquidObject::Process()
{
    CQmGameObject::Process();
    for (Drop& drop : m_Drops)
        MoveDrop(drop);
    WriteVertices();
}

void CQmLiquidObject::MoveDrop(Drop& drop)
{
    constexpr float fastest = 5, slack = 0.3f;
    D3DXVECTOR3 force[points];
    if (!(m_bFormed ? Gather(drop, &force[0]) : Fall(drop, &force[0])))
        return;
    for (int i = 1; i < points; i++) {
        const D3DXVECTOR3 way = drop.vPoint[i - 1] - drop.vPoint[i];
        const float distance = D3DXVec3Length(&way), longest = slack * (drop.fSize[i - 1] + drop.fSize[i]);
        force[i] = distance < 1 ? D3DXVECTOR3(0, 0, 0) : way * pull;
        if (distance > longest)
            drop.vPoint[i] = drop.vPoint[i - 1] - way * (longest / distance);
    }
    for (int i = 0; i < points; i++) {
        drop.vSpeed[i] = (drop.vSpeed[i] + force[i]) * drag;
        const float speed = D3DXVec3Length(&drop.vSpeed[i]);
        if (i == 0 && m_bFormed && speed > fastest)
            drop.vSpeed[i] *= fastest / speed;
        drop.vPoint[i] += drop.vSpeed[i];
    }
}

/// Pulled to its place in the figure.
bool CQmLiquidObject::Gather(Drop& drop, D3DXVECTOR3* pForce)
{
    constexpr float close = 10, lastPull = 0.1f, alphaStep = 0.1f;
    const D3DXVECTOR3 way = GetPosition() + drop.vShape - drop.vPoint[0];
    *pForce = D3DXVec3Length(&way) > close ? way * pull : UnitVector(way) * lastPull;
    drop.fAlpha = std::min(drop.fAlpha + alphaStep, fullAlpha);
    drop.nBounces = 0;
    return true;
}

/// Splashes a few times, fades and sinks into the ground; false: it is gone.
bool CQmLiquidObject::Fall(Drop& drop, D3DXVECTOR3* pForce)
{
    constexpr float gone = 400, gravity = -0.7f, alphaStep = 0.01f;
    constexpr int bounces = 4;
    const D3DXVECTOR3& head = drop.vPoint[0];
    if (head.y < Kernel().GetWorldHeight(head.x, head.z) - gone)
        return false;
    *pForce = {0, gravity, 0};
    if (drop.nBounces > 0)
        drop.fAlpha = std::max(drop.fAlpha - alphaStep, 0.0f);
    if (drop.nBounces <= bounces && Bounce(drop))
        drop.nBounces++;
    return true;
}

bool CQmLiquidObject::Bounce(Drop& drop)
{
    constexpr float aboveGround = 10, reflection = 1.99f;
    D3DXVECTOR3 &head = drop.vPoint[0], &speed = drop.vSpeed[0], normal;
    const float lowest = Kernel().GetWorldHeight(head.x, head.z, &normal) + aboveGround;
    if (head.y >= lowest)
        return false;
    head.y = lowest;
    speed -= normal * (reflection * D3DXVec3Dot(&speed, &normal));
    return true;
}

void CQmLiquidObject::WriteVertices()
{
    Vertex* pVertex = m_Vertices.data();
    for (const Drop& drop : m_Drops)
        for (int point = 0; point < points; point++)
            for (int corner = 0; corner < corners; corner++) {
                const D3DXVECTOR3& place = drop.vPoint[point];
                *pVertex++ = {{place.x, place.y, place.z, drop.fSize[point]},
                              {drop.vNormal.x, drop.vNormal.y, drop.vNormal.z, 0},
                              {float(1 - corner % 2), float(corner / 2), drop.fRandom},
                              {1, 1, 1, drop.fAlpha}};
            }
}

void CQmLiquidObject::Draw(C3DDevice& device)
{
    constexpr float timeStep = 0.0005f;
    CTwMaterial* pMaterial = m_Material.Get();
    if (!pMaterial || m_Indices.empty() || !Kernel().GetActiveCamera() || !Kernel().GetLightDirection())
        return;
    m_fTime += timeStep;
    const CTwMaterialPass pass(*pMaterial, 0);
    const CQmFXBlending blending(device);
    m_Material.SetDeclaration();
    const auto parameter = [=](const char* szName) { return pMaterial->GetParameterByName(szName); };
    const auto setVector = [&](const char* szName, const float* pValue) {
        const D3DXVECTOR4 value(pValue);
        pMaterial->SetVector(parameter(szName), &value);
    };
    pMaterial->SetMatrix(parameter("matView"), Kernel().GetViewMatrix());
    pMaterial->SetMatrix(parameter("matProj"), Kernel().GetProjectionMatrix());
    pMaterial->SetMatrix(parameter("viewInverse"), Kernel().GetActiveCameraMatrix());
    setVector("lightDir", Kernel().GetLightDirection());
    setVector("lightDiffuse", Kernel().GetLightDiffuse());
    setVector("lightAmbient", Kernel().GetLightAmbient());
    pMaterial->SetFloat(parameter("time"), m_fTime);
    pMaterial->SetFloat(parameter("time10"), m_fTime * 10);
    pMaterial->SetFloat(parameter("time40"), m_fTime * 40);
    pMaterial->SetTextureByIndex(parameter("BackBuffer"), GetSceneCopy());
    pMaterial->SetTextureByIndex(parameter("Swizzle"), m_Textures[0].GetSlot());
    pMaterial->SetTextureByIndex(parameter("Swizzle2"), m_Textures[1].GetSlot());
    pMaterial->SetTextureByIndex(parameter("Spec"), m_Textures[2].GetSlot());
    pMaterial->CommitChanges();
    device.DrawIndexedPrimitiveUP(D3DPT_TRIANGLELIST, 0, UINT(m_Vertices.size()), UINT(m_Indices.size() / 3), m_Indices.data(),
                                  D3DFMT_INDEX16, m_Vertices.data(), sizeof(Vertex));
}
