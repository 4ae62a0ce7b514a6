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

constexpr int WIDTH = 150, DEPTH = 150, POINT_COUNT = WIDTH * DEPTH;
constexpr int TRIANGLE_COUNT = 2 * (WIDTH - 1) * (DEPTH - 1);
constexpr int DURATION = 200, FADE_FRAMES = 50;

constexpr float SPRING_REST = 25, SPRING_PULL = 0.02f, GRAVITY = -2, DAMPING = 0.97f, FASTEST = 350;
constexpr float PUSH_STRENGTH = 20, ABOVE_GROUND = 50, RESTITUTION = 0.99f;
constexpr float RING_SIZE = 200, RING_DISTANCE = 220, RING_HEIGHT = 10;   // from the hero
constexpr float BURST_STRENGTH = 350;
constexpr int DROP_RATE = 40;

struct Vertex
{
    D3DXVECTOR3 vPosition, vNormal;
    float u, v;
};
const D3DVERTEXELEMENT9 ELEMENTS[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                      {0, 12, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_NORMAL, 0},
                                      {0, 24, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                      D3DDECL_END()};

/// Square rings of points, laid as circles whose radius grows and shrinks again towards the middle of the sheet.
class RingTable
{
public:
    RingTable()
    {
        constexpr float fQuarter = 1.5707963f;
        for (int nRing = 0; nRing < SIDE / 2; ++nRing) {
            const int nLast = SIDE - 1 - nRing, nSteps = nLast - nRing;
            const float fRadius = std::cos(nRing * fQuarter / 4 - fQuarter / 2);
            for (int k = 0; k < nSteps; ++k) {
                const auto at = [=](int nTurn) {
                    const float fAngle = (float(k) / nSteps + nTurn) * fQuarter;
                    return D3DXVECTOR2(fRadius * std::cos(fAngle), fRadius * std::sin(fAngle));
                };
                m_Points[nRing + k][nRing] = at(0);
                m_Points[nLast][nRing + k] = at(1);
                m_Points[nLast - k][nLast] = at(2);
                m_Points[nRing][nLast - k] = at(3);
            }
        }
    }

    /// The value between the points around; a and b run from 0 to 1 over the table.
    D3DXVECTOR2 Get(float a, float b) const
    {
        const int nColumn = int(a * SIDE), nRow = int(b * SIDE);
        const int nNextColumn = std::min(nColumn + 1, SIDE - 1), nNextRow = std::min(nRow + 1, SIDE - 1);
        const float fRight = a * SIDE - nColumn, fDown = b * SIDE - nRow;
        const D3DXVECTOR2 upper = m_Points[nColumn][nRow] * (1 - fRight) + m_Points[nNextColumn][nRow] * fRight;
        const D3DXVECTOR2 lower = m_Points[nColumn][nNextRow] * (1 - fRight) + m_Points[nNextColumn][nNextRow] * fRight;
        return upper * (1 - fDown) + lower * fDown;
    }

private:
    static constexpr int SIDE = 12;
    D3DXVECTOR2 m_Points[SIDE][SIDE];   // x and z
};

TwComPtr<IDirect3DIndexBuffer9> CreateIndices()
{
    IDirect3DIndexBuffer9* pBuffer = nullptr;
    void* pData = nullptr;
    constexpr UINT nBytes = TRIANGLE_COUNT * 3 * sizeof(WORD);
    if (FAILED(Kernel().CreateIndexBuffer(nBytes, 0, D3DFMT_INDEX16, D3DPOOL_DEFAULT, &pBuffer)))
        return nullptr;
    if (SUCCEEDED(pBuffer->Lock(0, nBytes, &pData, 0))) {
        auto* pIndex = static_cast<WORD*>(pData);
        for (int nRow = 0; nRow < DEPTH - 1; ++nRow)
            for (int nColumn = 0; nColumn < WIDTH - 1; ++nColumn) {
                const int nCorner = nRow * WIDTH + nColumn, nBelow = nCorner + WIDTH;
                for (const int nIndex : {nCorner, nBelow, nCorner + 1, nCorner + 1, nBelow, nBelow + 1})
                    *pIndex++ = WORD(nIndex);
            }
        pBuffer->Unlock();
    }
    return TwComPtr<IDirect3DIndexBuffer9>(pBuffer);
}

}

CQmFXTidalWave::CQmFXTidalWave()
{
    m_Material.Load("FakeLiquid.fx", "FakeLiquid Shader Compile Error!!", ELEMENTS);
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
    const bool bKnown = p1 >= 0 && p1 < intptr_t(m_Points.size());
    switch (nMsg) {
    case FXMSG_INIT:
        StartOrCancel();
        break;
    case FXMSG_GET_COUNT:
        *reinterpret_cast<int*>(p1) = POINT_COUNT;
        break;
    case FXMSG_GET_POINT:
        if (bKnown)
            *reinterpret_cast<D3DXVECTOR3*>(p2) = m_Points[p1].vPosition;
        break;
    case FXMSG_GET_POINT_VELOCITY:
        if (bKnown)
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
    const bool bRunning = !m_Points.empty();
    Stop();
    const CQmGameObject* pHero = ToUnit(CQmWorld::GetInstance()->GetPlayerHandle(0));
    if (bRunning || !pHero)
        return;
    const D3DXVECTOR4& front = pHero->m_Cross.m_ZVector;
    const D3DXVECTOR3 hero = pHero->m_Cross.GetPosition();
    const D3DXVECTOR3 center = hero + D3DXVECTOR3(front.x, front.y, front.z) * RING_DISTANCE + D3DXVECTOR3(0, RING_HEIGHT, 0);
    Form(center);
    Burst(center, hero);
    m_vCenter = hero;
    g_pFXManager->SendFXMessage(g_pFXManager->GetWaveDrops(), FXMSG_PLAY, DROP_RATE);
}

void CQmFXTidalWave::Form(const D3DXVECTOR3& center)
{
    static const RingTable table;
    m_Points.resize(POINT_COUNT);
    m_Smooth.resize(POINT_COUNT);
    m_pVertices = CreateFXVertices(nullptr, POINT_COUNT * sizeof(Vertex));
    m_pIndices = CreateIndices();
    for (int i = 0; i < POINT_COUNT; ++i) {
        const D3DXVECTOR2 place = table.Get(float(i % WIDTH) / WIDTH, float(i / WIDTH) / DEPTH) * RING_SIZE;
        m_Points[i] = {center + D3DXVECTOR3(place.x, 0, place.y), {0, 0, 0}, {0, 0, 0}};
    }
}

void CQmFXTidalWave::Burst(const D3DXVECTOR3& center, const D3DXVECTOR3& vFrom)
{
    constexpr float fNearest = 1.8f * RING_SIZE, fReach = 2.8f * RING_SIZE, fUpwards = 300;
    D3DXVECTOR3 from = vFrom - center;
    if (const float fDistance = D3DXVec3Length(&from); fDistance > fNearest)
        from *= fNearest / fDistance;
    from += center;
    for (Point& point : m_Points) {
        const D3DXVECTOR3 away = point.vPosition - from;
        const float fDistance = D3DXVec3Length(&away);
        const float fStrength = (float(RandomInt(40)) * 0.01f + 0.9f) * BURST_STRENGTH * fDistance / (fReach * fReach);
        point.vVelocity = {away.x * fStrength, fDistance / fReach * fUpwards * fStrength, away.z * fStrength};
    }
}

void CQmFXTidalWave::Process()
{
    if (m_Points.empty())
        return;
    PullSprings();
    MovePoints();
    if (++m_nFrame > DURATION)
        Stop();
    else
        FillVertices();
}

void CQmFXTidalWave::PullSprings()
{
    for (Point& point : m_Points)
        point.vForce = {0, GRAVITY, 0};
    const auto join = [this](int a, int b) {
        const D3DXVECTOR3 way = m_Points[b].vPosition - m_Points[a].vPosition;
        const float fLength = D3DXVec3Length(&way);
        if (fLength == 0)
            return;
        const D3DXVECTOR3 pull = way * (SPRING_PULL * (fLength - SPRING_REST) / fLength);
        m_Points[a].vForce += pull;
        m_Points[b].vForce -= pull;
    };
    for (int i = 0; i < POINT_COUNT; ++i) {
        if (i % WIDTH < WIDTH - 1)
            join(i, i + 1);
        if (i < POINT_COUNT - WIDTH)
            join(i, i + WIDTH);
    }
}

void CQmFXTidalWave::MovePoints()
{
    D3DXVECTOR3 pushes(0, 0, 0);
    for (Point& point : m_Points) {
        point.vVelocity = (point.vVelocity + point.vForce) * DAMPING;
        if (const float fSpeed = D3DXVec3Length(&point.vVelocity); fSpeed > FASTEST)
            point.vVelocity *= FASTEST / fSpeed;
        D3DXVECTOR3 push = point.vPosition - m_vCenter;
        D3DXVec3Normalize(&push, &push);
        push *= PUSH_STRENGTH;
        pushes += push;
        point.vPosition += push + point.vVelocity;
        MeetGround(point);
    }
    m_vCenter += pushes / float(POINT_COUNT);
}

void CQmFXTidalWave::MeetGround(Point& point) const
{
    constexpr float fSplashSpeed = 20, fSplashDistance = 2500;
    const float fGround = Kernel().GetWorldHeight(point.vPosition.x, point.vPosition.z) + ABOVE_GROUND;
    if (fGround <= point.vPosition.y)
        return;
    point.vPosition.y = fGround;
    D3DXVECTOR3 normal(0, 1, 0);
    Kernel().GetWorldHeight(point.vPosition.x, point.vPosition.z, &normal);
    const float fImpact = -D3DXVec3Dot(&point.vVelocity, &normal);
    if (fImpact <= 0)
        return;
    point.vVelocity += normal * (fImpact * (1 + RESTITUTION));

    const D3DXVECTOR3 out = point.vPosition - m_vCenter;
    if (fImpact <= fSplashSpeed || D3DXVec3Length(&out) <= fSplashDistance || SeenRandomInt(5000) > 4)
        return;
    D3DXMATRIX place;
    D3DXMatrixTranslation(&place, point.vPosition.x, point.vPosition.y, point.vPosition.z);
    Kernel().CreateParticleObject(m_nSplash, false, false, &place, 1 + float(SeenRandomInt(100)) * 0.01f, nullptr, true);
}

/// Each point is drawn in the middle of its neighbours, so that the sheet doesn't look torn.
void CQmFXTidalWave::SmoothPoints()
{
    constexpr int nReach = 2;
    static_assert(WIDTH == DEPTH);
    D3DXVECTOR3 line[WIDTH];
    const auto smoothLine = [&line](D3DXVECTOR3* pOut, int nStep) {
        for (int i = 0; i < WIDTH; ++i) {
            const int nFirst = std::max(i - nReach, 0), nLast = std::min(i + nReach, WIDTH - 1);
            D3DXVECTOR3 sum = line[nFirst];
            for (int j = nFirst + 1; j <= nLast; ++j)
                sum += line[j];
            pOut[i * nStep] = sum / float(nLast - nFirst + 1);
        }
    };
    for (int nRow = 0; nRow < DEPTH; ++nRow) {
        for (int nColumn = 0; nColumn < WIDTH; ++nColumn)
            line[nColumn] = m_Points[nRow * WIDTH + nColumn].vPosition;
        smoothLine(&m_Smooth[nRow * WIDTH], 1);
    }
    for (int nColumn = 0; nColumn < WIDTH; ++nColumn) {
        for (int nRow = 0; nRow < DEPTH; ++nRow)
            line[nRow] = m_Smooth[nRow * WIDTH + nColumn];
        smoothLine(&m_Smooth[nColumn], WIDTH);
    }
}

void CQmFXTidalWave::FillVertices()
{
    SmoothPoints();
    void* pData = nullptr;
    if (!m_pVertices || FAILED(m_pVertices->Lock(0, 0, &pData, 0)))
        return;
    auto* pVertex = static_cast<Vertex*>(pData);
    for (int nRow = 0; nRow < DEPTH; ++nRow) {
        const D3DXVECTOR3* const pRow = &m_Smooth[nRow * WIDTH];
        const D3DXVECTOR3* const pAbove = nRow > 0 ? pRow - WIDTH : pRow;
        const D3DXVECTOR3* const pBelow = nRow < DEPTH - 1 ? pRow + WIDTH : pRow;
        for (int nColumn = 0; nColumn < WIDTH; ++nColumn) {
            const D3DXVECTOR3 down = pBelow[nColumn] - pAbove[nColumn];
            const D3DXVECTOR3 across = pRow[std::min(nColumn + 1, WIDTH - 1)] - pRow[std::max(nColumn - 1, 0)];
            D3DXVECTOR3 normal;
            D3DXVec3Cross(&normal, &down, &across);   // the shader makes it a unit long
            *pVertex++ = {pRow[nColumn], normal, float(nColumn) / WIDTH, float(nRow) / DEPTH};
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
    const D3DXVECTOR4 counter(0.1f, std::min(1.0f, float(DURATION - m_nFrame) / FADE_FRAMES), 0, 0);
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
    pDevice->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, POINT_COUNT, TRIANGLE_COUNT, 0, 0);
    Kernel().GetImageProcess()->CaptureBackBuffer(pDevice);   // the drops on the lens bend the wave too
}
