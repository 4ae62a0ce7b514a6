#include "QmFXScreenWaterDrop.h"

#include "3ddevice.h"
#include "QmFXManager.h"
#include "QmGame.h"
#include "QmUtility.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr int SEGMENT_COUNT = 15000;

// The way of a drop in each frame, in steps of 0.00001.
constexpr signed char SIDEWAYS[] = {0,  0,  0,  2,  3,  6,  4,  4,  3, 1, 2, 2, 2, 1, 0, 2,  1,  0,  -1, -3, -4, -6, -4, -7,
                                    -7, -5, -5, -4, -1, -1, 1,  1,  4, 3, 2, 2, 2, 0, 0, -1, -2, -2, -1, -1, 0,  1,  1,  2,
                                    2,  2,  2,  2,  2,  1,  1,  0,  2, 2, 4, 4, 4, 4, 4, 4,  2,  0,  -1, -3, -5, -6, -7, -7,
                                    -7, -5, -5, -4, -4, -1, 0,  1,  1, 1, 1, 1, 1, 0, 1, 1,  2,  4,  4,  4,  4,  4,  3,  2,
                                    1,  1,  -2, -2, -2, -2, -2, -1, 0, 0, 2, 3, 4, 4, 2, 4,  1,  0,  -2, -4, -4, -5, -6};
constexpr signed char DOWNWARDS[] = {-7,  -8,  -7,  -7,  -6,  -12, -11, -15, -14, -18, -17, -16, -20, -20, -25, -28, -34, -33, -34, -30,
                                     -25, -26, -20, -19, -20, -17, -16, -14, -12, -13, -11, -11, -12, -19, -20, -19, -20, -15, -13, -10,
                                     -10, -8,  -12, -15, -16, -15, -13, -14, -18, -18, -22, -28, -31, -31, -32, -29, -26, -26, -26, -27,
                                     -27, -26, -30, -27, -26, -25, -23, -27, -33, -31, -28, -27, -28, -19, -14, -15, -11, -12, -12, -12,
                                     -11, -11, -8,  -9,  -10, -14, -15, -21, -18, -15, -15, -11, -12, -9,  -14, -16, -19, -20, -20};
constexpr float CURVE_STEP = 0.00001f;

struct TrailVertex
{
    float x, y, u, v, fTime;
};
const D3DVERTEXELEMENT9 TRAIL_ELEMENTS[] = {{0, 0, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                            {0, 8, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                            D3DDECL_END()};

struct DropVertex
{
    float x, y, u, v;
};
constexpr DropVertex QUAD[] = {{-0.5625f, 1, 0, 0}, {0.5625f, 1, 1, 0}, {-0.5625f, -1, 0, 1}, {0.5625f, -1, 1, 1}};
const D3DVERTEXELEMENT9 DROP_ELEMENTS[] = {{0, 0, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                           {0, 8, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                           D3DDECL_END()};

template <size_t count>
float NextStep(const signed char (&curve)[count], int& nIndex)
{
    if (nIndex >= int(count))
        nIndex = 0;
    return curve[nIndex++] * CURVE_STEP;
}

}

intptr_t CQmFXScreenWaterDrop::ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3)
{
    switch (nMsg) {
    case FXMSG_INIT:
        Initialize();
        return 1;
    case FXMSG_PLAY:
        m_nRate = int(p1);
        if (const auto* pSize = reinterpret_cast<const float*>(p2); pSize && *pSize > 0)
            m_fLargestSize = *pSize;
        m_nState = FX_STATE_RUNNING;
        return 1;
    case FXMSG_STOP:
        Stop(p1 == 1);
        return 1;
    case FXMSG_SET_VALUE:
        m_fTrailLife = *reinterpret_cast<const float*>(p1);
        return 1;
    default:
        return CQmFXBase::ProcessMessage(nMsg, p1, p2, p3);
    }
}

void CQmFXScreenWaterDrop::Initialize()
{
    for (int i = 0; i < 10; ++i)
        Spawn();
    m_TrailMaterial.Load("WaterDrop.fx", "Water Shader Compile Error!!", TRAIL_ELEMENTS);
    m_DropMaterial.Load("WaterDrop.fx", "Water Shader Compile Error!!", DROP_ELEMENTS);
    m_Lens.Load("drop.dds");
    if (const CTwMaterial* pMaterial = m_DropMaterial.Get()) {
        m_hConst = pMaterial->GetParameterByName("vConst");
        m_hScene = pMaterial->GetParameterByName("diffuseTexture");
        m_hLens = pMaterial->GetParameterByName("normTexture");
    }
    m_Trail.Create(SEGMENT_COUNT, sizeof(TrailVertex));
    m_pQuad = CreateFXVertices(QUAD, sizeof QUAD);
}

void CQmFXScreenWaterDrop::Stop(bool bAtOnce)
{
    m_nRate = 0;
    if (!bAtOnce)
        return;
    for (Drop& drop : m_Drops)
        drop.bAlive = false;
    m_nState = FX_STATE_IDLE;
}

int CQmFXScreenWaterDrop::CountAlive() const
{
    return int(std::count_if(std::begin(m_Drops), std::end(m_Drops), [](const Drop& drop) { return drop.bAlive; }));
}

void CQmFXScreenWaterDrop::Spawn()
{
    Drop* const pDrop = std::find_if(std::begin(m_Drops), std::end(m_Drops), [](const Drop& drop) { return !drop.bAlive; });
    if (pDrop == std::end(m_Drops) || CountAlive() > m_nRate * DROP_COUNT / 100)
        return;
    pDrop->x = SeenRandomFloat(0, 2) - 1;
    pDrop->y = SeenRandomFloat(0.5f, 1);
    pDrop->fSize = SeenRandomFloat(m_fLargestSize * 0.1f, m_fLargestSize);
    pDrop->nDelay = SeenRandomRange(60, 240);
    pDrop->nSidewaysIndex = int(SeenRandomInt(DWORD(std::size(SIDEWAYS))));
    pDrop->nDownwardsIndex = int(SeenRandomInt(DWORD(std::size(DOWNWARDS))));
    const int nWobble = SeenRandomRange(0, 40);
    pDrop->fSideways = float(nWobble - 20);
    pDrop->fDownwards = float(SeenRandomRange(nWobble + 10, 50));
    pDrop->bAlive = true;
}

void CQmFXScreenWaterDrop::Slide(Drop& drop)
{
    const float x = drop.x, y = drop.y, fSize = drop.fSize;
    drop.x += NextStep(SIDEWAYS, drop.nSidewaysIndex) * drop.fSideways;
    drop.y += NextStep(DOWNWARDS, drop.nDownwardsIndex) * drop.fDownwards;
    const auto place = [](float y) { return 0.5f - y * 0.5f; };
    const TrailVertex left{x - fSize, y, 0, place(y), m_fTime - 1}, right{x + fSize, y, 1, place(y), m_fTime - 1};
    const TrailVertex nextLeft{drop.x - fSize, drop.y, 0, place(drop.y), m_fTime};
    const TrailVertex nextRight{drop.x + fSize, drop.y, 1, place(drop.y), m_fTime};
    const TrailVertex vertices[] = {left, right, nextLeft, right, nextRight, nextLeft};
    m_Trail.Add(vertices, m_fTime);
    drop.bAlive = drop.y > -1;
}

void CQmFXScreenWaterDrop::Process()
{
    m_fTime = float(GetFrameCount());
    for (Drop& drop : m_Drops) {
        if (!drop.bAlive)
            continue;
        if (drop.nDelay > 0)
            --drop.nDelay;
        else
            Slide(drop);
    }
    if (m_nRate != 0) {
        if (int(SeenRandomInt(100)) < m_nRate)
            Spawn();
    } else if (CountAlive() == 0) {
        m_nState = FX_STATE_IDLE;
    }
}

void CQmFXScreenWaterDrop::Draw(C3DDevice* pDevice)
{
    CTwMaterial* pMaterial = m_DropMaterial.Get();
    if (m_nState != FX_STATE_RUNNING || !pMaterial)
        return;
    const CQmFXBlending blending(*pDevice);
    pMaterial->SetTextureByIndex(m_hScene, GetSceneCopy());
    pMaterial->SetTextureByIndex(m_hLens, m_Lens.GetSlot());
    {
        const CTwMaterialPass trails(*pMaterial, 0);
        const D3DXVECTOR4 age(m_fTime, m_fTrailLife, 0, 0);
        pMaterial->SetVector(m_hConst, &age);
        pMaterial->CommitChanges();
        m_TrailMaterial.SetDeclaration();
        m_Trail.Draw(*pDevice, m_fTime - m_fTrailLife);
    }
    const CTwMaterialPass drops(*pMaterial, 1);
    m_DropMaterial.SetDeclaration();
    pDevice->SetStreamSource(0, m_pQuad.get(), 0, sizeof(DropVertex));
    for (const Drop& drop : m_Drops) {
        if (!drop.bAlive)
            continue;
        const D3DXVECTOR4 place(drop.x, drop.y, drop.fSize * 3, 0);
        pMaterial->SetVector(m_hConst, &place);
        pMaterial->CommitChanges();
        pDevice->DrawPrimitive(D3DPT_TRIANGLESTRIP, 0, 2);
    }
}
