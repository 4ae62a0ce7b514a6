#include "twparticle.h"

#include "3ddevice.h"
#include "twcamera.h"
#include "twdatastream.h"
#include "twdiagnostics.h"
#include "twimageprocess.h"
#include "twkernel.h"
#include "twmaterial.h"
#include "twrefwatch.h"
#include "twsintable.h"
#include "winsystem.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

/// The effect file that draws all particles, and the places of its parameters.
struct ParticleShader
{
    int nMaterial = -1;
    int nPlainDecl = -1, nIteratedDecl = -1;
    D3DXHANDLE hView, hWorldView, hProjection, hOrigin, hColor, hScale, hGravity, hGravityVector, hSpinStart, hSpinRange, hResistTime,
        hResistLength, hScaleTable, hColorTable, hTextureRepeat, hTime, hLifeTime, hTexture, hBackBuffer, hVertexOffset, hUVTable,
        hSinTable;
};
ParticleShader s_Shader;

enum TECHNIQUE
{
    PLAIN,
    ITERATED,
    SCREEN,
    SCREEN_ITERATED
};

constexpr int CORNER_COUNT = 4, INDEX_COUNT = 6;

float Random(float fFrom, float to)
{
    const int nNumber = Rand();
    return fFrom + nNumber / 32767.0f * (to - fFrom);
}

/// Turns the y axis onto a direction.
D3DXMATRIX TurnUpTo(D3DXVECTOR3 direction)
{
    D3DXMATRIX turn;
    if (D3DXVec3Length(&direction) < 1e-6f)
        return *D3DXMatrixIdentity(&turn);
    D3DXVec3Normalize(&direction, &direction);
    const D3DXVECTOR3 up(0, 1, 0);
    D3DXVECTOR3 axis;
    D3DXVec3Cross(&axis, &up, &direction);
    if (D3DXVec3Length(&axis) < 1e-6f)
        axis = D3DXVECTOR3(1, 0, 0);   // straight up or down
    return *D3DXMatrixRotationAxis(&turn, &axis, std::acos(std::clamp(direction.y, -1.0f, 1.0f)));
}

}

void InitParticleShader()
{
    if (s_Shader.nMaterial != -1)
        return;
    s_Shader.nMaterial = CTwMaterial::LoadFromDataFolder("ParticleNormal.fx", false);
    if (s_Shader.nMaterial == -1)
        return;

    D3DVERTEXELEMENT9 elements[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_NORMAL, 0},
                                    {0, 12, D3DDECLTYPE_FLOAT1, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                    {0, 16, D3DDECLTYPE_SHORT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_BLENDINDICES, 0},
                                    {0, 20, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                    {0, 32, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_NORMAL, 1},
                                    D3DDECL_END()};
    s_Shader.nIteratedDecl = Kernel().CreateVertexDeclaration(elements);
    elements[3] = D3DDECL_END();
    s_Shader.nPlainDecl = Kernel().CreateVertexDeclaration(elements);

    const struct
    {
        D3DXHANDLE ParticleShader::*handle;
        const char* szName;
    } parameters[] = {
        {&ParticleShader::hView, "view"},
        {&ParticleShader::hWorldView, "WorldViewMat"},
        {&ParticleShader::hProjection, "projection"},
        {&ParticleShader::hOrigin, "Origin"},
        {&ParticleShader::hColor, "ParticleColor"},
        {&ParticleShader::hScale, "fParticleScale"},
        {&ParticleShader::hGravity, "fGravityAccel"},
        {&ParticleShader::hGravityVector, "GravityVec"},
        {&ParticleShader::hSpinStart, "fSpinStart"},
        {&ParticleShader::hSpinRange, "fSpinRange"},
        {&ParticleShader::hResistTime, "fResistTime"},
        {&ParticleShader::hResistLength, "fResistLength"},
        {&ParticleShader::hScaleTable, "fScaleTable"},
        {&ParticleShader::hColorTable, "ColorTable"},
        {&ParticleShader::hTextureRepeat, "fTextureRepeat"},
        {&ParticleShader::hTime, "fParticleTime"},
        {&ParticleShader::hLifeTime, "fLifeTime"},
        {&ParticleShader::hTexture, "diffuseTexture"},
        {&ParticleShader::hBackBuffer, "BackBuffer"},
        {&ParticleShader::hVertexOffset, "VertexOffset"},
        {&ParticleShader::hUVTable, "UVTable"},
        {&ParticleShader::hSinTable, "SinTable"},
    };
    const CTwMaterial* pMaterial = Kernel().GetMaterial(s_Shader.nMaterial);
    for (const auto& parameter : parameters)
        s_Shader.*parameter.handle = pMaterial->GetParameterByName(parameter.szName);
}

void ReleaseParticleShader()
{
    if (s_Shader.nMaterial == -1)
        return;
    Kernel().ReleaseVertexDeclaration(s_Shader.nPlainDecl);
    Kernel().ReleaseVertexDeclaration(s_Shader.nIteratedDecl);
    Kernel().ReleaseMaterial(s_Shader.nMaterial);
    s_Shader.nMaterial = s_Shader.nPlainDecl = s_Shader.nIteratedDecl = -1;
}

void SetParticleShaderGlobals()
{
    if (s_Shader.nMaterial == -1)
        return;
    constexpr int nSinCount = 64;
    static const D3DXVECTOR4 offsets[CORNER_COUNT] = {{-0.5f, 0.5f, 0, 0}, {0.5f, 0.5f, 0, 0}, {-0.5f, -0.5f, 0, 0}, {0.5f, -0.5f, 0, 0}};
    static const D3DXVECTOR4 uv[CORNER_COUNT] = {{0, 0, 0, 0}, {1, 0, 0, 0}, {0, 1, 0, 0}, {1, 1, 0, 0}};
    D3DXVECTOR4 turns[nSinCount];
    for (int i = 0; i < nSinCount; ++i) {
        const float s = g_pSinTable[i * 1024 / nSinCount], c = g_pCosTable[i * 1024 / nSinCount];
        turns[i] = D3DXVECTOR4(c, -s, s, c);
    }
    CTwMaterial* pMaterial = Kernel().GetMaterial(s_Shader.nMaterial);
    pMaterial->SetVectorArray(s_Shader.hVertexOffset, offsets, CORNER_COUNT);
    pMaterial->SetVectorArray(s_Shader.hUVTable, uv, CORNER_COUNT);
    pMaterial->SetVectorArray(s_Shader.hSinTable, turns, nSinCount);
}

// Emitter

CTwParticleEmitter::~CTwParticleEmitter()
{
    if (m_nTexture != -1)
        Kernel().ReleaseTexture(m_nTexture);
}

int CTwParticleEmitter::GetPassLength() const { return GetLife() + std::max(GetLife(), m_Record.Param.nEmissionFrames); }

CTwFXTable* CTwParticleEmitter::GetTable(int n) { return n == 0 ? &m_Record.Color : n == 1 ? &m_Record.Alpha : &m_Record.Scale; }

int CTwParticleEmitter::Load(CTwDataStream* pStream, const char* szTexture, int nVersion)
{
    TwParticleEmitterRecord record;
    if (!record.Load(pStream, nVersion))
        return 0;
    SetRecord(std::move(record), szTexture);
    return 1;
}

void CTwParticleEmitter::SetRecord(TwParticleEmitterRecord record, const char* szTexture)
{
    m_Record = std::move(record);
    if (*szTexture)
        LoadTexture(szTexture);
    Prepare();
}

void CTwParticleEmitter::Save(CTwDataStream* pStream) const { m_Record.Save(pStream); }

void CTwParticleEmitter::LoadTexture(const char* szFile)
{
    if (m_nTexture != -1)
        Kernel().ReleaseTexture(m_nTexture);
    D3DXIMAGE_INFO info{};
    D3DXGetImageInfoFromFileA(Kernel().GetFullName(szFile), &info);
    if (info.ResourceType == D3DRTYPE_CUBETEXTURE)
        m_nTexture = Kernel().LoadCubeTexture(szFile);
    else if (info.ResourceType == D3DRTYPE_VOLUMETEXTURE && info.Depth > 0)
        m_nTexture = Kernel().LoadVolumeTexture(szFile);
    else
        m_nTexture = Kernel().LoadTexture(szFile, 0);
}

void CTwParticleEmitter::Prepare()
{
    PARTICLE_EMITTER_DATA& param = m_Record.Param;
    param.nParticleCount = std::clamp(param.nParticleCount, 0, MAX_EMITTER_PARTICLES);
    param.nLife = std::max(param.nLife, 1);
    param.nEmissionFrames = std::max(param.nEmissionFrames, 1);
    SampleTables();
    MakeParticles();
    CreateBuffers();
}

void CTwParticleEmitter::SampleTables()
{
    constexpr float fDefaultScale = 50;
    const bool bComplete = m_Record.Color.GetKeyCount() && m_Record.Alpha.GetKeyCount() && m_Record.Scale.GetKeyCount();
    for (int i = 0; i < SAMPLE_COUNT; ++i) {
        std::fill_n(m_ColorSamples[i], 4, 1.0f);
        m_ScaleSamples[i] = fDefaultScale;
        if (!bComplete)
            continue;
        const float fAge = i * 0.05f;
        std::copy_n(m_Record.Color.Evaluate(fAge, TwFXLinearVector), 3, m_ColorSamples[i]);
        m_ColorSamples[i][3] = *m_Record.Alpha.Evaluate(fAge, TwFXLinearFloat);
        m_ScaleSamples[i] = *m_Record.Scale.Evaluate(fAge, TwFXLinearFloat);
    }
}

void CTwParticleEmitter::MakeParticles()
{
    const PARTICLE_EMITTER_DATA& param = m_Record.Param;
    const D3DXMATRIX turn = TurnUpTo(param.vDirection);
    const float fSpread = g_pSinTable[int(std::clamp(param.fSpread, 0.0f, 360.0f) * (1024 / 360.0f))];
    m_Vertices.clear();
    m_Indices.clear();
    for (int i = 0; i < param.nParticleCount; ++i) {
        D3DXVECTOR3 velocity;
        velocity.x = Random(-fSpread, fSpread);
        velocity.y = 1 - Random(-fSpread, fSpread);
        velocity.z = Random(-fSpread, fSpread);
        D3DXVec3TransformNormal(&velocity, &velocity, &turn);
        D3DXVec3Normalize(&velocity, &velocity);
        velocity *= Random(param.fSpeedMin, param.fSpeedMax);
        const float fStart = float(i) * param.nEmissionFrames / param.nParticleCount / param.nLife;
        const short nSpin = !param.bRandomSpin || Rand() % 2 == 1 ? 1 : -1;
        for (short nCorner = 0; nCorner < CORNER_COUNT; ++nCorner)
            m_Vertices.push_back({{velocity, fStart, nCorner, nSpin}, {0, 0, 0}, {0, 1, 0}});
        for (int nCorner : {0, 1, 2, 2, 1, 3})
            m_Indices.push_back(WORD(i * CORNER_COUNT + nCorner));
    }
}

void CTwParticleEmitter::CreateBuffers()
{
    m_pVertexBuffer.reset();
    m_pIndexBuffer.reset();
    if (m_Vertices.empty())
        return;
    const UINT nVertexBytes = UINT(m_Vertices.size() * sizeof(Vertex)), nIndexBytes = UINT(m_Indices.size() * sizeof(WORD));
    IDirect3DVertexBuffer9* pVertices;
    IDirect3DIndexBuffer9* pIndices;
    if (FAILED(Kernel().CreateVertexBuffer(nVertexBytes, D3DUSAGE_WRITEONLY, 0, D3DPOOL_MANAGED, &pVertices)))
        return;
    m_pVertexBuffer.reset(pVertices);
    if (FAILED(Kernel().CreateIndexBuffer(nIndexBytes, D3DUSAGE_WRITEONLY, D3DFMT_INDEX16, D3DPOOL_MANAGED, &pIndices))) {
        m_pVertexBuffer.reset();
        return;
    }
    m_pIndexBuffer.reset(pIndices);

    void* pData;
    if (SUCCEEDED(pVertices->Lock(0, 0, &pData, 0))) {
        Vertex* pVertex = static_cast<Vertex*>(pData);
        for (const WorldVertex& vertex : m_Vertices)
            *pVertex++ = vertex.Base;
        pVertices->Unlock();
    }
    if (SUCCEEDED(pIndices->Lock(0, 0, &pData, 0))) {
        std::memcpy(pData, m_Indices.data(), nIndexBytes);
        pIndices->Unlock();
    }
}

/// Records where and how fast the particles born in this frame start in the world.
void CTwParticleEmitter::Iterate(int nBase, int nFrame, const D3DXMATRIX& world) const
{
    const float fLife = float(GetLife()), fNow = float(nFrame % GetLife());
    for (int i = 0; i < GetParticleCount(); ++i) {
        const Vertex& particle = m_Vertices[i * CORNER_COUNT].Base;
        const float fBirth = std::fmod(particle.fStart * fLife, fLife);   // the emission may last for several lives
        if (fBirth < fNow || fBirth >= fNow + 1)
            continue;
        D3DXVECTOR3 entry[2] = {D3DXVECTOR3(world.m[3]), {0, 0, 0}};
        D3DXVec3TransformNormal(&entry[1], &particle.vVelocity, &world);
        Kernel().SetParticleIterate(nBase + i, entry);
    }
}

void CTwParticleEmitter::CopyIterate(int nBase)
{
    for (int i = 0; i < GetParticleCount(); ++i) {
        const auto* pEntry = static_cast<const D3DXVECTOR3*>(Kernel().GetParticleIterate(nBase + i));
        if (!pEntry)
            return;
        for (int nCorner = 0; nCorner < CORNER_COUNT; ++nCorner) {
            WorldVertex& vertex = m_Vertices[i * CORNER_COUNT + nCorner];
            vertex.vPosition = pEntry[0];
            vertex.vVelocity = pEntry[1];
        }
    }
}

void CTwParticleEmitter::Render(C3DDevice* pDevice, const CTwParticleObject& object, int nStopFrame, int nBase)
{
    const PARTICLE_EMITTER_DATA& param = m_Record.Param;
    const int nLife = param.nLife, nFrame = object.m_nFrame;
    if (!m_bEnabled || (!object.m_bLoop && nFrame >= GetPassLength()) || nFrame - nStopFrame >= nLife)
        return;

    const bool bIterated = nBase >= 0 && !param.bAttached;
    if (bIterated)
        CopyIterate(nBase);
    const int nLoopStart = object.m_bLoop ? nFrame / nLife * nLife : 0;   // it begins anew with each life

    CTwMaterial& material = *Kernel().GetMaterial(s_Shader.nMaterial);
    material.BeginMaterial(param.bScreen ? (bIterated ? SCREEN_ITERATED : SCREEN) : (bIterated ? ITERATED : PLAIN), 1);
    material.SetFloat(s_Shader.hScale, object.m_fScale);
    material.SetFloat(s_Shader.hGravity, param.fGravity * object.m_fScale);
    const D3DXVECTOR4 gravity(param.vGravity, 0);
    material.SetVector(s_Shader.hGravityVector, &gravity);
    material.SetFloat(s_Shader.hSpinStart, param.fSpinStart);
    material.SetFloat(s_Shader.hSpinRange, param.fSpinEnd - param.fSpinStart);
    material.SetFloat(s_Shader.hResistTime, param.fResistTime);
    material.SetFloat(s_Shader.hResistLength, param.fResistLength);
    material.SetFloatArray(s_Shader.hScaleTable, m_ScaleSamples, SAMPLE_COUNT);
    material.SetVectorArray(s_Shader.hColorTable, reinterpret_cast<const D3DXVECTOR4*>(m_ColorSamples), SAMPLE_COUNT);
    material.SetFloat(s_Shader.hTextureRepeat, float(param.nTextureRepeat));
    material.SetFloat(s_Shader.hTime, float(nFrame - nLoopStart) / nLife);
    material.SetFloat(s_Shader.hLifeTime, nLife / 30.0f);
    material.SetTexture(s_Shader.hTexture, Kernel().GetTexture(m_nTexture));
    if (param.bScreen && Kernel().GetImageProcess())
        material.SetTexture(s_Shader.hBackBuffer, Kernel().GetTexture(Kernel().GetImageProcess()->GetCaptureTextureIndex()));
    material.BeginPass(0);
    material.CommitChanges();
    Kernel().SetVertexDeclaration(bIterated ? s_Shader.nIteratedDecl : s_Shader.nPlainDecl);
    Draw(pDevice, nFrame - nLoopStart, nStopFrame - nLoopStart, nLoopStart > 0, bIterated);
    material.EndPass();
    material.EndMaterial();
}

void CTwParticleEmitter::Draw(C3DDevice* pDevice, int nFrame, int nStopFrame, bool bLooped, bool bIterated) const
{
    const PARTICLE_EMITTER_DATA& param = m_Record.Param;
    if (!m_pVertexBuffer || !m_bEnabled)
        return;
    const float fPerFrame = float(param.nParticleCount) / param.nEmissionFrames;
    const auto limit = [&](float fCount) { return int(std::clamp(fCount, 0.0f, float(param.nParticleCount))); };
    const auto countBornBefore = [=](int n) { return limit(std::ceil(float(n) * fPerFrame)); };
    // In a loop each particle is born again in the frame in which it dies.
    const int nBorn = bLooped ? limit(std::floor(float(nStopFrame) * fPerFrame) + 1) : countBornBefore(nStopFrame);
    const int nDead = countBornBefore(nFrame - param.nLife + 1), nAlive = nBorn - nDead;
    const int nOldDead = countBornBefore(nFrame + 1);   // of the loop before
    const int nOldAlive = bLooped ? countBornBefore(std::min(nStopFrame, 0) + param.nLife) - nOldDead : 0;
    if (nAlive <= 0 && nOldAlive <= 0)
        return;

    pDevice->SetRenderState(D3DRS_BLENDOP, param.nBlendOp + 1);
    pDevice->SetRenderState(D3DRS_SRCBLEND, param.nSrcBlend + 1);
    pDevice->SetRenderState(D3DRS_DESTBLEND, param.nDestBlend + 1);
    if (!bIterated) {
        pDevice->SetStreamSourceStride(0, m_pVertexBuffer.get(), sizeof(Vertex));
        pDevice->SetIndices(m_pIndexBuffer.get());
    }
    DrawRange(pDevice, nOldDead, nOldAlive, bIterated);
    DrawRange(pDevice, nDead, nAlive, bIterated);
}

void CTwParticleEmitter::DrawRange(C3DDevice* pDevice, int nFirst, int nCount, bool bIterated) const
{
    if (nCount <= 0 || !TwAssert(nCount <= GetParticleCount(), "nDrawCount <= m_Param.nParticleCount"))
        return;
    const UINT nVertices = UINT(m_Vertices.size());
    if (bIterated)
        pDevice->DrawIndexedPrimitiveUP(D3DPT_TRIANGLELIST, 0, nVertices, 2 * nCount, &m_Indices[nFirst * INDEX_COUNT], D3DFMT_INDEX16,
                                        m_Vertices.data(), sizeof(WorldVertex));
    else
        pDevice->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, nVertices, 2 * nCount, nFirst * INDEX_COUNT, 0);
}

// Group

CTwParticleGroup::~CTwParticleGroup() { TwRefWatchReport(g_pRefWatch, GetFileName(), m_nRefCount, TW_REF_DELETE); }

void CTwParticleGroup::AddRef() { TwRefWatchReport(g_pRefWatch, GetFileName(), ++m_nRefCount, TW_REF_ADD); }

int CTwParticleGroup::Release()
{
    const int nNewRefCount = --m_nRefCount;
    TwAssert(nNewRefCount >= 0, "nNewRefCount >= 0");
    TwRefWatchReport(g_pRefWatch, GetFileName(), nNewRefCount, TW_REF_RELEASE);
    return nNewRefCount;
}

void CTwParticleGroup::SetFileName(const char* szPath)
{
    m_Path = szPath;
    TwRefWatchReport(g_pRefWatch, GetFileName(), m_nRefCount, TW_REF_LOAD);
}

const char* CTwParticleGroup::GetFileName() const { return m_Path.c_str() + (m_Path.rfind('\\') + 1); }

int CTwParticleGroup::Load(CTwDataStream* pStream)
{
    TwParticleFile file;
    if (!file.Load(pStream))
        return 0;
    m_Emitters.clear();
    for (TwParticleFile::Emitter& emitter : file.Emitters) {
        if (file.IsOld())
            TwConsolePrint("옛날버전이네~ 툴에서 쌔이브 눌러주는 쎈쓰~");
        Entry& entry = m_Emitters.emplace_back();
        entry.pEmitter = std::make_unique<CTwParticleEmitter>();
        entry.sTexture = emitter.sTexture;
        entry.pEmitter->SetRecord(std::move(emitter.Record), entry.sTexture.c_str());
    }
    Sum();
    return 1;
}

void CTwParticleGroup::Save(CTwDataStream* pStream) const
{
    TwParticleFile::SaveHeader(pStream, GetEmitterCount());
    for (const Entry& entry : m_Emitters) {
        TwParticleFile::SaveTextureName(pStream, entry.sTexture);
        entry.pEmitter->Save(pStream);
    }
}

void CTwParticleGroup::Sum()
{
    m_nTotal = m_nLongestLife = m_nPassLength = 0;
    for (const Entry& entry : m_Emitters) {
        m_nTotal += entry.pEmitter->GetParticleCount();
        m_nLongestLife = std::max(m_nLongestLife, entry.pEmitter->GetLife());
        m_nPassLength = std::max(m_nPassLength, entry.pEmitter->GetPassLength());
    }
}

void CTwParticleGroup::CountParticles()
{
    for (const Entry& entry : m_Emitters)
        entry.pEmitter->Prepare();
    Sum();
}

CTwParticleEmitter* CTwParticleGroup::GetEmitter(int n) const
{
    return n >= 0 && n < GetEmitterCount() ? m_Emitters[n].pEmitter.get() : nullptr;
}

int CTwParticleGroup::AddEmitter(const PARTICLE_EMITTER_DATA* pParam)
{
    m_Emitters.push_back({std::make_unique<CTwParticleEmitter>(), ""});
    if (pParam)
        m_Emitters.back().pEmitter->SetParam(pParam);
    CountParticles();
    return GetEmitterCount() - 1;
}

int CTwParticleGroup::CloneEmitter(int n)
{
    const CTwParticleEmitter* pSource = GetEmitter(n);
    if (!pSource)
        return -1;
    PARTICLE_EMITTER_DATA param;
    pSource->GetParam(&param);
    Kernel().AddTextureRef(pSource->GetTexture());
    const int nTexture = pSource->GetTexture();
    const std::string texture = m_Emitters[n].sTexture;
    const int nNew = AddEmitter(&param);
    m_Emitters[nNew].pEmitter->SetTexture(nTexture);
    m_Emitters[nNew].sTexture = texture;
    return nNew;
}

void CTwParticleGroup::RemoveEmitter(int n)
{
    if (!GetEmitter(n))
        return;
    m_Emitters.erase(m_Emitters.begin() + n);
    Sum();
}

void CTwParticleGroup::SwapEmitterParams(int a, int b)
{
    CTwParticleEmitter *pA = GetEmitter(a), *pB = GetEmitter(b);
    if (!pA || !pB)
        return;
    std::swap(pA->m_Record.Param, pB->m_Record.Param);
    std::swap(pA->m_nTexture, pB->m_nTexture);
    std::swap(m_Emitters[a].sTexture, m_Emitters[b].sTexture);
}

void CTwParticleGroup::ClearEmitters()
{
    m_Emitters.clear();
    Sum();
}

void CTwParticleGroup::SetEmitterTexture(int n, const char* szFile)
{
    if (!GetEmitter(n))
        return;
    m_Emitters[n].sTexture = szFile;
    m_Emitters[n].pEmitter->LoadTexture(szFile);
}

void CTwParticleGroup::UpdateIterate(int nBase, int nFrame, const D3DXMATRIX& world) const
{
    for (const Entry& entry : m_Emitters) {
        entry.pEmitter->Iterate(nBase, nFrame, world);
        nBase += entry.pEmitter->GetParticleCount();
    }
}

void CTwParticleGroup::Render(C3DDevice* pDevice, const CTwParticleObject& object, int nStopFrame)
{
    const D3DXMATRIX *pView = Kernel().GetViewMatrix(), *pProjection = Kernel().GetProjectionMatrix();
    D3DXMATRIX turn = object.m_World;
    const D3DXVECTOR3 position(turn.m[3]);
    turn._41 = turn._42 = turn._43 = 0;
    turn *= *pView;
    D3DXVECTOR4 origin;
    D3DXVec3Transform(&origin, &position, pView);

    D3DXVECTOR4 color(object.m_Color);
    CTwCamera* pCamera = Kernel().GetActiveCamera();
    const float fStart = pCamera->GetViewRangeStart(), fEnd = pCamera->GetViewRangeEnd();
    if (object.m_bDistanceFade && fStart != fEnd)
        color.w *= (fEnd - origin.z) / (fEnd - fStart);

    CTwMaterial& material = *Kernel().GetMaterial(s_Shader.nMaterial);
    material.SetMatrix(s_Shader.hView, pView);
    material.SetMatrix(s_Shader.hWorldView, &turn);
    material.SetMatrix(s_Shader.hProjection, pProjection);
    material.SetVector(s_Shader.hOrigin, &origin);
    material.SetVector(s_Shader.hColor, &color);

    int nBase = object.m_nIterateBase;
    for (const Entry& entry : m_Emitters) {
        entry.pEmitter->Render(pDevice, object, nStopFrame, nBase);
        if (nBase >= 0)
            nBase += entry.pEmitter->GetParticleCount();
    }
}

// Object

CTwParticleObject::~CTwParticleObject()
{
    if (m_pGroup)
        m_pGroup->Release();
}

void CTwParticleObject::Reset()
{
    if (m_nIterateBase != -1)
        FreeIterate();
    SetGroup(nullptr);
    m_nStopFrame = m_nFrame = -1;
    m_fScale = 1;
    m_bReleased = m_bInUse = m_bShowOnce = m_bKeepAlive = m_bIterate = m_bLoop = m_bEndWithEmitters = false;
    m_bShow = m_bDistanceFade = true;
    std::fill_n(m_Color, 4, 1.0f);
}

void CTwParticleObject::SetGroup(CTwParticleGroup* pGroup)
{
    if (pGroup)
        pGroup->AddRef();
    if (m_pGroup)
        m_pGroup->Release();
    m_pGroup = pGroup;
}

void CTwParticleObject::SetMatrix(const D3DXMATRIX* pMatrix)
{
    if (pMatrix)
        m_World = *pMatrix;
}

void CTwParticleObject::SetColor(const float* pColor)
{
    if (pColor)
        std::copy_n(pColor, 4, m_Color);
}

void CTwParticleObject::Place(const D3DXMATRIX& matrix, bool bScaleFromMatrix)
{
    if (bScaleFromMatrix) {
        const D3DXVECTOR3 up(matrix.m[1]);
        m_fScale = D3DXVec3Length(&up);
        m_World = matrix;
    } else {
        D3DXMATRIX scaling;
        D3DXMatrixScaling(&scaling, m_fScale, m_fScale, m_fScale);
        m_World = scaling * matrix;
    }
}

void CTwParticleObject::SetPosition(const D3DXVECTOR3& position)
{
    D3DXMatrixTranslation(&m_World, position.x, position.y, position.z);
    m_World._11 = m_World._22 = m_World._33 = m_fScale;
}

void CTwParticleObject::SetStopFrame(int nFrame)
{
    if (m_nStopFrame == -1)
        m_nStopFrame = nFrame == -1 ? m_nFrame + 1 : nFrame;
}

void CTwParticleObject::ShiftIterateBase(int nFreedStart, int nFreedCount)
{
    if (nFreedStart < m_nIterateBase)
        m_nIterateBase -= nFreedCount;
}

bool CTwParticleObject::IsFinished() const
{
    if (m_bKeepAlive)
        return false;
    if (m_bReleased || !m_pGroup)
        return true;
    if (m_bLoop)
        return m_nStopFrame != -1 && m_nFrame - m_nStopFrame >= m_pGroup->GetLongestLife();
    return m_bEndWithEmitters && m_nFrame >= m_pGroup->GetPassLength();
}

void CTwParticleObject::FreeIterate()
{
    const int nBase = m_nIterateBase;
    m_nIterateBase = m_nIteratedFrame = -1;
    Kernel().FreeParticleIterate(nBase, m_nIterateCount);
}

void CTwParticleObject::UpdateIterate()
{
    if (m_nIterateCount != m_pGroup->GetTotal())   // the group was edited
        FreeIterate();
    if (m_nIterateBase == -1) {
        m_nIterateCount = m_pGroup->GetTotal();
        m_nIterateBase = Kernel().AllocParticleIterate(m_nIterateCount);
    }
    if (m_nIterateBase == -1 || m_nFrame < 0 || m_nIteratedFrame == m_nFrame)   // for another camera, or while the game pauses
        return;
    // Particles are also born in frames that nobody drew, on the way from where the object was drawn last. The very first place may
    // not have been known in frame 0.
    const int nMissed = std::max(m_nIteratedFrame + 1, m_nFrame - m_pGroup->GetLongestLife());
    const D3DXVECTOR3 place(m_World.m[3]), way = m_nIteratedFrame > 0 ? place - m_vIteratedPlace : D3DXVECTOR3(0, 0, 0);
    for (int nFrame = m_nFrame == 1 ? 0 : std::min(nMissed, m_nFrame); nFrame <= m_nFrame; ++nFrame) {
        const float fLeft = nFrame < m_nFrame ? float(m_nFrame - nFrame) / float(m_nFrame - m_nIteratedFrame) : 0;
        D3DXMATRIX world = m_World;
        for (int nAxis = 0; nAxis < 3; ++nAxis)
            world.m[3][nAxis] -= way[nAxis] * fLeft;
        m_pGroup->UpdateIterate(m_nIterateBase, nFrame, world);
    }
    m_nIteratedFrame = m_nFrame;
    m_vIteratedPlace = place;
}

void CTwParticleObject::Render(C3DDevice* pDevice)
{
    if (!m_bShow || !m_pGroup || s_Shader.nMaterial == -1)
        return;
    if (m_bIterate)
        UpdateIterate();
    m_pGroup->Render(pDevice, *this, m_nStopFrame != -1 ? std::min(m_nStopFrame, m_nFrame) : m_nFrame);
}
