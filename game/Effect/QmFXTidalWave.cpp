#include "QmFXTidalWave.h"

#include "3ddevice.h"
#include "QmFXManager.h"
#include "QmGame.h"
#include "QmGameObject.h"
#include "QmUtility.h"
#include "QmWorld.h"
#include "twimageprocess.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int width = 150, depth = 150, pointCount = width * depth;
constexpr int triangleCount = 2 * (width - 1) * (depth - 1);
constexpr int duration = 200, fadeFrames = 50;

constexpr float springRest = 25, springPull = 0.02f, gravity = -2, damping = 0.97f, fastest = 350;
constexpr float pushStrength = 20, aboveGround = 50, restitution = 0.99f;
constexpr float ringSize = 200, ringDistance = 220, ringHeight = 10;   // from the hero
constexpr float burstStrength = 350;
constexpr int dropRate = 40;

struct Vertex
{
    D3DXVECTOR3 vPosition, vNormal;
    float u, v;
};
const D3DVERTEXELEMENT9 Elements[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                      {0, 12, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_NORMAL, 0},
                                      {0, 24, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                      D3DDECL_END()};

/// Square rings of points, laid as circles whose radius grows and shrinks again towards the middle of the sheet.
class RingTable
{
public:
    RingTable()
    {
        constexpr float quarter = 1.5707963f;
        for (int ring = 0; ring < side / 2; ring++) {
            const int last = side - 1 - ring, steps = last - ring;
            const float radius = std::cos(ring * quarter / 4 - quarter / 2);
            for (int k = 0; k < steps; k++) {
                const auto at = [=](int turn) {
                    const float angle = (float(k) / steps + turn) * quarter;
                    return D3DXVECTOR2(radius * std::cos(angle), radius * std::sin(angle));
                };
                m_Points[ring + k][ring] = at(0);
                m_Points[last][ring + k] = at(1);
                m_Points[last - k][last] = at(2);
                m_Points[ring][last - k] = at(3);
            }
        }
    }

    /// Between the points around; a and b run from 0 to 1.
    D3DXVECTOR2 Get(float a, float b) const
    {
        const int column = int(a * side), row = int(b * side);
        const int nextColumn = std::min(column + 1, side - 1), nextRow = std::min(row + 1, side - 1);
        const float right = a * side - column, down = b * side - row;
        const D3DXVECTOR2 upper = m_Points[column][row] * (1 - right) + m_Points[nextColumn][row] * right;
        const D3DXVECTOR2 lower = m_Points[column][nextRow] * (1 - right) + m_Points[nextColumn][nextRow] * right;
        return upper * (1 - down) + lower * down;
    }

private:
    static constexpr int side = 12;
    D3DXVECTOR2 m_Points[side][side];   // x and z
};

TwComPtr<IDirect3DIndexBuffer9> CreateIndices()
{
    IDirect3DIndexBuffer9* pBuffer = nullptr;
    void* pData = nullptr;
    constexpr UINT bytes = triangleCount * 3 * sizeof(WORD);
    if (FAILED(Kernel().CreateIndexBuffer(bytes, 0, D3DFMT_INDEX16, D3DPOOL_DEFAULT, &pBuffer)))
        return nullptr;
    if (SUCCEEDED(pBuffer->Lock(0, bytes, &pData, 0))) {
        auto* pIndex = static_cast<WORD*>(pData);
        for (int row = 0; row < depth - 1; row++)
            for (int column = 0; column < width - 1; column++) {
                const int corner = row * width + column, below = corner + width;
                for (const int index : {corner, below, corner + 1, corner + 1, below, below + 1})
                    *pIndex++ = WORD(index);
            }
        pBuffer->Unlock();
    }
    return TwComPtr<IDirect3DIndexBuffer9>(pBuffer);
}

}

CQmFXTidalWave::CQmFXTidalWave()
{
    m_Material.Load("FakeLiquid.fx", "FakeLiquid Shader Compile Error!!", Elements);
    {
        const CTwFolder folder("material");
        m_Swizzle.Take(Kernel().LoadVolumeTexture("swizzle_vol.dds"));
    }
    const CTwFolder folder("particle");
    m_nSplash = Kernel().LoadParticleGroup(-1, "WaterSplash.tpf");
}

CQmFXTidalWave::~CQmFXTidalWave() { Kernel().ReleaseParticleGroup(m_nSplash); }

intptr_t CQmFXTidalWave::ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t)
{
    const bool known = p1 >= 0 && p1 < intptr_t(m_Points.size());
    switch (nMsg) {
    case FXMSG_INIT:
        StartOrCancel();
        break;
    case FXMSG_GET_COUNT:
        *reinterpret_cast<int*>(p1) = pointCount;
        break;
    case FXMSG_GET_POINT:
        if (known)
            *reinterpret_cast<D3DXVECTOR3*>(p2) = m_Points[p1].vPosition;
        break;
    case FXMSG_GET_POINT_VELOCITY:
        if (known)
            *reinterpret_cast<D3DXVECTOR3*>(p2) = m_Points[p1].vVelocity;
        break;
    }
    return -1;
}

void CQmFXTidalWave::Stop()
{
    m_nFrame = 0;
    m_Points = {};
    m_Smooth = {};
    m_pVertices.reset();
    m_pIndices.reset();
    g_pFXManager->SendFXMessage(g_pFXManager->GetWaveDrops(), FXMSG_STOP);
}

void CQmFXTidalWave::StartOrCancel()
{
    m_nState = FX_STATE_RUNNING;
    const bool running = !m_Points.empty();
    Stop();
    const CQmGameObject* pHero = ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0));
    if (running || !pHero)
        return;
    const D3DXVECTOR4& front = pHero->m_Cross.m_ZVector;
    const D3DXVECTOR3 hero = pHero->m_Cross.GetPosition();
    const D3DXVECTOR3 center = hero + D3DXVECTOR3(front.x, front.y, front.z) * ringDistance + D3DXVECTOR3(0, ringHeight, 0);
    Form(center);
    Burst(center, hero);
    m_vCenter = hero;
    g_pFXManager->SendFXMessage(g_pFXManager->GetWaveDrops(), FXMSG_PLAY, dropRate);
}

void CQmFXTidalWave::Form(const D3DXVECTOR3& vCenter)
{
    static const RingTable table;
    m_Points.resize(pointCount);
    m_Smooth.resize(pointCount);
    m_pVertices = CreateFXVertices(nullptr, pointCount * sizeof(Vertex));
    m_pIndices = CreateIndices();
    for (int i = 0; i < pointCount; i++) {
        const D3DXVECTOR2 place = table.Get(float(i % width) / width, float(i / width) / depth) * ringSize;
        m_Points[i] = {vCenter + D3DXVECTOR3(place.x, 0, place.y), {0, 0, 0}, {0, 0, 0}};
    }
}

void CQmFXTidalWave::Burst(const D3DXVECTOR3& vCenter, const D3DXVECTOR3& vFrom)
{
    constexpr float nearest = 1.8f * ringSize, reach = 2.8f * ringSize, upwards = 300;
    D3DXVECTOR3 from = vFrom - vCenter;
    if (const float distance = D3DXVec3Length(&from); distance > nearest)
        from *= nearest / distance;
    from += vCenter;
    for (Point& point : m_Points) {
        const D3DXVECTOR3 away = point.vPosition - from;
        const float distance = D3DXVec3Length(&away);
        const float strength = (float(RandomInt(40)) * 0.01f + 0.9f) * burstStrength * distance / (reach * reach);
        point.vVelocity = {away.x * strength, distance / reach * upwards * strength, away.z * strength};
    }
}

void CQmFXTidalWave::Process()
{
    if (m_Points.empty())
        return;
    PullSprings();
    MovePoints();
    if (++m_nFrame > duration)
        Stop();
    else
        FillVertices();
}

void CQmFXTidalWave::PullSprings()
{
    for (Point& point : m_Points)
        point.vForce = {0, gravity, 0};
    const auto join = [this](int a, int b) {
        const D3DXVECTOR3 way = m_Points[b].vPosition - m_Points[a].vPosition;
        const float length = D3DXVec3Length(&way);
        if (length == 0)
            return;
        const D3DXVECTOR3 pull = way * (springPull * (length - springRest) / length);
        m_Points[a].vForce += pull;
        m_Points[b].vForce -= pull;
    };
    for (int i = 0; i < pointCount; i++) {
        if (i % width < width - 1)
            join(i, i + 1);
        if (i < pointCount - width)
            join(i, i + width);
    }
}

void CQmFXTidalWave::MovePoints()
{
    D3DXVECTOR3 pushes(0, 0, 0);
    for (Point& point : m_Points) {
        point.vVelocity = (point.vVelocity + point.vForce) * damping;
        if (const float speed = D3DXVec3Length(&point.vVelocity); speed > fastest)
            point.vVelocity *= fastest / speed;
        D3DXVECTOR3 push = point.vPosition - m_vCenter;
        D3DXVec3Normalize(&push, &push);
        push *= pushStrength;
        pushes += push;
        point.vPosition += push + point.vVelocity;
        MeetGround(point);
    }
    m_vCenter += pushes / float(pointCount);
}

void CQmFXTidalWave::MeetGround(Point& point) const
{
    constexpr float splashSpeed = 20, splashDistance = 2500;
    const float ground = Kernel().GetWorldHeight(point.vPosition.x, point.vPosition.z) + aboveGround;
    if (ground <= point.vPosition.y)
        return;
    point.vPosition.y = ground;
    D3DXVECTOR3 normal(0, 1, 0);
    Kernel().GetWorldHeight(point.vPosition.x, point.vPosition.z, &normal);
    const float impact = -D3DXVec3Dot(&point.vVelocity, &normal);
    if (impact <= 0)
        return;
    point.vVelocity += normal * (impact * (1 + restitution));

    const D3DXVECTOR3 out = point.vPosition - m_vCenter;
    if (impact <= splashSpeed || D3DXVec3Length(&out) <= splashDistance || SeenRandomInt(5000) > 4)
        return;
    D3DXMATRIX place;
    D3DXMatrixTranslation(&place, point.vPosition.x, point.vPosition.y, point.vPosition.z);
    Kernel().CreateParticleObject(m_nSplash, false, false, &place, 1 + float(SeenRandomInt(100)) * 0.01f, nullptr, true);
}

/// Each point is drawn in the middle of its neighbours, so that the sheet doesn't look torn.
void CQmFXTidalWave::SmoothPoints()
{
    constexpr int reach = 2;
    static_assert(width == depth);
    D3DXVECTOR3 line[width];
    const auto smoothLine = [&line](D3DXVECTOR3* pOut, int nStep) {
        for (int i = 0; i < width; i++) {
            const int first = std::max(i - reach, 0), last = std::min(i + reach, width - 1);
            D3DXVECTOR3 sum = line[first];
            for (int j = first + 1; j <= last; j++)
                sum += line[j];
            pOut[i * nStep] = sum / float(last - first + 1);
        }
    };
    for (int row = 0; row < depth; row++) {
        for (int column = 0; column < width; column++)
            line[column] = m_Points[row * width + column].vPosition;
        smoothLine(&m_Smooth[row * width], 1);
    }
    for (int column = 0; column < width; column++) {
        for (int row = 0; row < depth; row++)
            line[row] = m_Smooth[row * width + column];
        smoothLine(&m_Smooth[column], width);
    }
}

void CQmFXTidalWave::FillVertices()
{
    SmoothPoints();
    void* pData = nullptr;
    if (!m_pVertices || FAILED(m_pVertices->Lock(0, 0, &pData, 0)))
        return;
    auto* pVertex = static_cast<Vertex*>(pData);
    for (int row = 0; row < depth; row++) {
        const D3DXVECTOR3* const pRow = &m_Smooth[row * width];
        const D3DXVECTOR3* const pAbove = row > 0 ? pRow - width : pRow;
        const D3DXVECTOR3* const pBelow = row < depth - 1 ? pRow + width : pRow;
        for (int column = 0; column < width; column++) {
            const D3DXVECTOR3 down = pBelow[column] - pAbove[column];
            const D3DXVECTOR3 across = pRow[std::min(column + 1, width - 1)] - pRow[std::max(column - 1, 0)];
            D3DXVECTOR3 normal;
            D3DXVec3Cross(&normal, &down, &across);   // the shader makes it a unit long
            *pVertex++ = {pRow[column], normal, float(column) / width, float(row) / depth};
        }
    }
    m_pVertices->Unlock();
}

void CQmFXTidalWave::Draw(C3DDevice* pDevice)
{
    CTwMaterial* pMaterial = m_Material.Get();
    if (m_Points.empty() || !pMaterial)
        return;
    D3DXMATRIX identity;
    D3DXMatrixIdentity(&identity);
    const D3DXVECTOR4 counter(0.1f, std::min(1.0f, float(duration - m_nFrame) / fadeFrames), 0, 0);
    const CTwMaterialPass pass(*pMaterial, 0);
    const CQmFXBlending blending(*pDevice);
    pDevice->SetRenderState(D3DRS_ZWRITEENABLE, TRUE);   // of several folds the nearest is seen
    const auto matrix = [&](const char* szName, const D3DXMATRIX* pMatrix) {
        pMaterial->SetMatrix(pMaterial->GetParameterByName(szName), pMatrix);
    };
    const auto vector = [&](const char* szName, const float* pVector) {
        if (pVector)
            pMaterial->SetVector(pMaterial->GetParameterByName(szName), reinterpret_cast<const D3DXVECTOR4*>(pVector));
    };
    matrix("worldViewProj", Kernel().GetViewProjectionMatrix());
    matrix("world", &identity);
    matrix("worldInverseTranspose", &identity);
    matrix("viewInverse", Kernel().GetActiveCameraMatrix());
    vector("lightDir", Kernel().GetLightDirection());
    vector("lightDiffuse", Kernel().GetLightDiffuse());
    vector("lightAmbient", Kernel().GetLightAmbient());
    vector("counter", &counter.x);
    pMaterial->SetTextureByIndex(pMaterial->GetParameterByName("BackBuffer"), GetSceneCopy());
    pMaterial->SetTextureByIndex(pMaterial->GetParameterByName("Swizzle"), m_Swizzle.GetSlot());
    pMaterial->CommitChanges();
    m_Material.SetDeclaration();
    pDevice->SetStreamSource(0, m_pVertices.get(), 0, sizeof(Vertex));
    pDevice->SetIndices(m_pIndices.get());
    pDevice->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, pointCount, triangleCount, 0, 0);
    Kernel().GetImageProcess()->CaptureBackBuffer(pDevice);   // the drops on the lens bend the wave too
}
