/*
 * Shows a figure made of drops that gather out of the ground into its shape, or burst, splash and
 * sink away. LoadShape makes the drops from a mesh, and SetFormed chooses which of the two motions
 * they follow. Each update Process moves every drop, a head with a trail of points behind it, and
 * then writes the quads that Draw hands to the device. The model itself is hidden, so only the
 * drops are seen.
 */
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

constexpr int CORNERS = 4;
constexpr float DRAG = 0.98f, PULL = 0.002f, FULL_ALPHA = 0.9f;

}

CQmLiquidObject::CQmLiquidObject(const CTwCross* pFrame) : CQmGameObject(pFrame)
{
    // The offsets add up to 60 bytes a vertex and must agree with Vertex, which WriteVertices
    // fills in this order and Draw passes as the stride.
    static const D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT4, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                                 {0, 16, D3DDECLTYPE_FLOAT4, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_NORMAL, 0},
                                                 {0, 32, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                                 {0, 44, D3DDECLTYPE_FLOAT4, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_COLOR, 0},
                                                 D3DDECL_END()};
    m_Material.Load("LiquidChunk.fx", "0 && \"FakeLiquid Shader Compile Error!!\"", elements);
    const CTwFolder folder("Material");
    const char* const files[] = {"waterChunk.dds", "waterChunk2.dds", "waterSpec.dds"};
    for (size_t i = 0; i < std::size(files); ++i)
        m_Textures[i].Take(Kernel().LoadTexture(files[i], 0));
}

void CQmLiquidObject::Initialize(int nUnitIndex, int nTeam, int nForce, const CSmartPtr& hTroop, float fMinScale, float fMaxScale)
{
    CQmGameObject::Initialize(nUnitIndex, nTeam, nForce, hTroop, fMinScale, fMaxScale);
    m_nHP = 0;   // nobody fights it
    // The engine gets the bare address of this object, which must therefore stay valid as long as
    // the callback is set.
    Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_SET_RENDER_CALLBACK, intptr_t(&OnRender), intptr_t(this));
    Kernel().SendObjectMessage(m_nObjectIndex, OBJMSG_SET_ALPHA_BLEND, 1);   // drawn after the ground, which it shows
    const auto hide = [](int nObject) {
        for (int i = 0; i < Kernel().SendObjectMessage(nObject, OBJMSG_GET_SUBMESH_COUNT); ++i)
            Kernel().SendObjectMessage(nObject, OBJMSG_SET_SUBMESH_SHOW, i, 0);
        Kernel().SendObjectMessage(nObject, OBJMSG_SET_SHADOW_TYPE, 0);
    };
    hide(m_nObjectIndex);
    m_Parts.ForEachObject(hide);
    // The drops must exist before SetFormed, which gives them their starting places.
    LoadShape();
    SetFormed(true);
}

/// One drop for each vertex of the figure.
void CQmLiquidObject::LoadShape()
{
    constexpr float fSmallest = 80, fLargest = 110, fTrailSize = 0.95f;
    constexpr int nMostDrops = 0x10000 / (POINTS * CORNERS);   // the vertices have 16-bit numbers
    const int nSlot = Kernel().LoadMesh(-1, "char\\LiquidTest\\LiquidTest.TM");
    // Without the mesh there are no drops and no indices, and Draw returns early.
    if (nSlot < 0)
        return;
    D3DXVECTOR3 *pPositions = nullptr, *pNormals = nullptr;
    int nCount = 0;
    Kernel().GetMesh(nSlot)->GetVertexData(&pPositions, &pNormals, nullptr, &nCount);
    // The arrays are still read after the mesh is gone; the two unique_ptrs own them and free them
    // at the end.
    Kernel().DeleteMesh(nSlot);
    const std::unique_ptr<D3DXVECTOR3[]> positions(pPositions), normals(pNormals);
    m_Drops.resize(std::min(nCount, nMostDrops));
    for (size_t i = 0; i < m_Drops.size(); ++i) {
        Drop& drop = m_Drops[i] = {};
        drop.vShape = positions[i];
        drop.vNormal = normals[i];
        drop.fRandom = SeenRandomFloat(0, 1);
        drop.fAlpha = FULL_ALPHA;
        drop.fSize[0] = SeenRandomFloat(fSmallest, fLargest);
        // Each point is 5% smaller than the one before: a head of 100 is followed by 95, then
        // 90.25.
        for (int nPoint = 1; nPoint < POINTS; ++nPoint)
            drop.fSize[nPoint] = drop.fSize[nPoint - 1] * fTrailSize;
    }
    m_Vertices.resize(m_Drops.size() * POINTS * CORNERS);
    for (size_t nQuad = 0; nQuad < m_Drops.size() * POINTS; ++nQuad)
        for (const int nCorner : {1, 0, 2, 1, 2, 3})
            m_Indices.push_back(WORD(nQuad * CORNERS + nCorner));
}

// Forming puts each drop, trail and all, at rest 100 below the ground somewhere around the object,
// from where Gather pulls it up. Bursting leaves the points where they are and only gives the
// heads a speed away from the object's position; the trails follow by their pull.
void CQmLiquidObject::SetFormed(bool bFormed)
{
    constexpr float fNearest = 10, fFarthest = 500, fDepth = 100, fBurst = 5, fFullTurn = 6.2831853f;
    m_bFormed = bFormed;
    const D3DXVECTOR3 place = GetPosition();
    for (Drop& drop : m_Drops) {
        if (bFormed) {
            const float fAngle = SeenRandomFloat(0, fFullTurn), fDistance = SeenRandomFloat(fNearest, fFarthest);
            const float x = place.x + std::sin(fAngle) * fDistance, z = place.z + std::cos(fAngle) * fDistance;
            std::fill(std::begin(drop.vPoint), std::end(drop.vPoint), D3DXVECTOR3(x, Kernel().GetWorldHeight(x, z) - fDepth, z));
            std::fill(std::begin(drop.vSpeed), std::end(drop.vSpeed), D3DXVECTOR3(0, 0, 0));
        } else {
            const D3DXVECTOR3 way = drop.vPoint[0] - place;
            // Within a distance of 1 the way is used as it is, since a unit vector of almost
            // nothing has no sound direction.
            drop.vSpeed[0] = (D3DXVec3Length(&way) > 1 ? UnitVector(way) : way) * fBurst;
        }
    }
}

// Gather adds the shape to this position, so the whole figure rises and falls with the ground it
// stands on.
void CQmLiquidObject::PostProcess() { m_Cross.m_Position.y = Kernel().GetWorldHeight(m_Cross.m_Position.x, m_Cross.m_Position.z); }

void CQmLiquidObject::Process()
{
    CQmGameObject::Process();
    for (Drop& drop : m_Drops)
        MoveDrop(drop);
    WriteVertices();
}

// Gather or Fall gives the force on the head; every other point is drawn to the one before it. A
// drop for which Fall returns false stays where it is.
void CQmLiquidObject::MoveDrop(Drop& drop)
{
    constexpr float fFastest = 5, fSlack = 0.3f;
    D3DXVECTOR3 force[POINTS];
    if (!(m_bFormed ? Gather(drop, &force[0]) : Fall(drop, &force[0])))
        return;
    for (int i = 1; i < POINTS; ++i) {
        const D3DXVECTOR3 way = drop.vPoint[i - 1] - drop.vPoint[i];
        // For sizes 100 and 95 the gap may be 0.3 * 195 = 58.5. A point farther off is set back to
        // exactly that distance, and going from head to tail lets each one measure from a
        // neighbour already corrected.
        const float fDistance = D3DXVec3Length(&way), fLongest = fSlack * (drop.fSize[i - 1] + drop.fSize[i]);
        force[i] = fDistance < 1 ? D3DXVECTOR3(0, 0, 0) : way * PULL;
        if (fDistance > fLongest)
            drop.vPoint[i] = drop.vPoint[i - 1] - way * (fLongest / fDistance);
    }
    for (int i = 0; i < POINTS; ++i) {
        // Drag bounds the speed: under a steady force f it nears 49 * f, so gravity of 0.7 alone
        // leads to about 34 an update.
        drop.vSpeed[i] = (drop.vSpeed[i] + force[i]) * DRAG;
        const float fSpeed = D3DXVec3Length(&drop.vSpeed[i]);
        // Only a gathering head is held to 5 an update; falling heads and the trails may be
        // faster.
        if (i == 0 && m_bFormed && fSpeed > fFastest)
            drop.vSpeed[i] *= fFastest / fSpeed;
        drop.vPoint[i] += drop.vSpeed[i];
    }
}

/// Pulled to its place in the figure.
bool CQmLiquidObject::Gather(Drop& drop, D3DXVECTOR3* pForce)
{
    constexpr float fClose = 10, fLastPull = 0.1f, fAlphaStep = 0.1f;
    // The pull grows with the distance, 0.2 at 100 away, but within 10 it is a constant 0.1, so it
    // does not fade out as the drop arrives. The shape is added as loaded, without the object's
    // turn or scale.
    const D3DXVECTOR3 way = GetPosition() + drop.vShape - drop.vPoint[0];
    *pForce = D3DXVec3Length(&way) > fClose ? way * PULL : UnitVector(way) * fLastPull;
    drop.fAlpha = std::min(drop.fAlpha + fAlphaStep, FULL_ALPHA);
    // The next burst may then splash its full number of times again.
    drop.nBounces = 0;
    return true;
}

/// Splashes a few times, fades and sinks into the ground; false: it is gone.
bool CQmLiquidObject::Fall(Drop& drop, D3DXVECTOR3* pForce)
{
    constexpr float fGone = 400, fGravity = -0.7f, fAlphaStep = 0.01f;
    constexpr int nBounces = 4;
    const D3DXVECTOR3& head = drop.vPoint[0];
    if (head.y < Kernel().GetWorldHeight(head.x, head.z) - fGone)
        return false;
    *pForce = {0, fGravity, 0};
    // Fading starts with the first bounce and takes 90 updates from full alpha.
    if (drop.nBounces > 0)
        drop.fAlpha = std::max(drop.fAlpha - fAlphaStep, 0.0f);
    // Counts 0 to 4 still bounce, which makes five splashes; after that the drop falls through the
    // ground until it is fGone below.
    if (drop.nBounces <= nBounces && Bounce(drop))
        ++drop.nBounces;
    return true;
}

bool CQmLiquidObject::Bounce(Drop& drop)
{
    constexpr float fAboveGround = 10, fReflection = 1.99f;
    D3DXVECTOR3 &head = drop.vPoint[0], &speed = drop.vSpeed[0], normal;
    const float fLowest = Kernel().GetWorldHeight(head.x, head.z, &normal) + fAboveGround;
    if (head.y >= fLowest)
        return false;
    head.y = fLowest;
    // Takes away 1.99 times the part of the speed along the normal, which reverses it with a loss
    // of 1%: falling at 10 on level ground becomes rising at 9.9, while the sideways speed stays.
    speed -= normal * (fReflection * D3DXVec3Dot(&speed, &normal));
    return true;
}

void CQmLiquidObject::WriteVertices()
{
    Vertex* pVertex = m_Vertices.data();
    for (const Drop& drop : m_Drops)
        for (int nPoint = 0; nPoint < POINTS; ++nPoint)
            for (int nCorner = 0; nCorner < CORNERS; ++nCorner) {
                // All four corners get the same place, with the size as its fourth value; only the
                // texture coordinates tell them apart, so spreading them into a quad is left to
                // the shader.
                const D3DXVECTOR3& place = drop.vPoint[nPoint];
                *pVertex++ = {{place.x, place.y, place.z, drop.fSize[nPoint]},
                              {drop.vNormal.x, drop.vNormal.y, drop.vNormal.z, 0},
                              {float(1 - nCorner % 2), float(nCorner / 2), drop.fRandom},
                              {1, 1, 1, drop.fAlpha}};
            }
}

void CQmLiquidObject::Draw(C3DDevice& device)
{
    constexpr float fTimeStep = 0.0005f;
    CTwMaterial* pMaterial = m_Material.Get();
    if (!pMaterial || m_Indices.empty() || !Kernel().GetActiveCamera() || !Kernel().GetLightDirection())
        return;
    // The shader's time advances with each drawing and not with the updates; 2000 drawings make 1.
    m_fTime += fTimeStep;
    // Both this and the blending are named variables so that they last until after the draw call.
    const CTwMaterialPass pass(*pMaterial, 0);
    const CQmFXBlending blending(device);
    m_Material.SetDeclaration();
    const auto parameter = [=](const char* szName) { return pMaterial->GetParameterByName(szName); };
    const auto setVector = [&](const char* szName, const float* pValue) {
        // This constructor reads four floats, so each pointer passed in must lead to as many.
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
    // The parameters were set inside the pass already begun, so they must be committed before
    // drawing.
    pMaterial->CommitChanges();
    device.DrawIndexedPrimitiveUP(D3DPT_TRIANGLELIST, 0, UINT(m_Vertices.size()), UINT(m_Indices.size() / 3), m_Indices.data(),
                                  D3DFMT_INDEX16, m_Vertices.data(), sizeof(Vertex));
}
