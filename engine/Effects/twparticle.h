#pragma once

#include "twparticlefile.h"
#include "d3d9.h"
#include "twcomptr.h"

#include <atomic>
#include <memory>
#include <string>
#include <vector>

class C3DDevice;
class CTwDataStream;

/// Prepares random particles once; the graphics card moves them.
class CTwParticleEmitter
{
public:
    CTwParticleEmitter() = default;
    ~CTwParticleEmitter();
    CTwParticleEmitter(const CTwParticleEmitter&) = delete;
    CTwParticleEmitter& operator=(const CTwParticleEmitter&) = delete;

    int Load(CTwDataStream* pStream, const char* szTexture, int nVersion);   // 0: damaged
    void Save(CTwDataStream* pStream) const;
    void LoadTexture(const char* szFile);

    /// Rebuilds the particles and buffers; call it after every change.
    void Prepare();

    void GetParam(PARTICLE_EMITTER_DATA* pOut) const { *pOut = m_Record.Param; }
    void SetParam(const PARTICLE_EMITTER_DATA* pParam) { m_Record.Param = *pParam; }
    CTwFXTable* GetTable(int n);   // 0 colour, 1 alpha, 2 scale
    int GetTexture() const { return m_nTexture; }
    void SetTexture(int nSlot) { m_nTexture = nSlot; }   // with its reference
    int GetLife() const { return m_Record.Param.nLife; }
    int GetPassLength() const;   // frames until one that doesn't loop has ended
    int GetParticleCount() const { return m_Record.Param.nParticleCount; }
    bool IsEnabled() const { return m_bEnabled; }
    void SetEnabled(bool bEnabled) { m_bEnabled = bEnabled; }

private:
    friend class CTwParticleGroup;
    struct Vertex
    {
        D3DXVECTOR3 vVelocity;
        float fStart;   // fraction of the life that passes before the birth
        short nCorner, nSpin;
    };
    struct WorldVertex
    {
        Vertex Base;
        D3DXVECTOR3 vPosition, vVelocity;   // at emission, in the world
    };
    static constexpr int SAMPLE_COUNT = 21;

    void SetRecord(TwParticleEmitterRecord record, const char* szTexture);
    void SampleTables();
    void MakeParticles();
    void CreateBuffers();
    void Iterate(int nBase, int nFrame, const D3DXMATRIX& world) const;
    void CopyIterate(int nBase);
    /// Frames since the emitter began, or its loop did; the second is that of the last emission.
    void Draw(C3DDevice* pDevice, int nFrame, int nStopFrame, bool bLooped, bool bIterated) const;
    void DrawRange(C3DDevice* pDevice, int nFirst, int nCount, bool bIterated) const;
    void Render(C3DDevice* pDevice, const class CTwParticleObject& object, int nStopFrame, int nBase);

    bool m_bEnabled = true;
    int m_nTexture = -1;
    TwParticleEmitterRecord m_Record;
    float m_ColorSamples[SAMPLE_COUNT][4];
    float m_ScaleSamples[SAMPLE_COUNT];
    std::vector<WorldVertex> m_Vertices;
    std::vector<WORD> m_Indices;
    TwComPtr<IDirect3DVertexBuffer9> m_pVertexBuffer;
    TwComPtr<IDirect3DIndexBuffer9> m_pIndexBuffer;
};

/// The emitters of one particle file, shared by all that play them.
class CTwParticleGroup
{
public:
    CTwParticleGroup() = default;
    ~CTwParticleGroup();

    void AddRef();
    int Release();   // returns the references left; the kernel deletes
    int GetRefCount() const { return m_nRefCount; }
    void SetFileName(const char* szPath);
    const char* GetFileName() const;   // without folders
    const char* GetPath() const { return m_Path.c_str(); }

    int Load(CTwDataStream* pStream);   // 0: damaged, the emitters stay as they were
    void Save(CTwDataStream* pStream) const;

    /// Sums up and prepares every emitter; call it after every edit.
    void CountParticles();
    int GetTotal() const { return m_nTotal; }
    int GetLongestLife() const { return m_nLongestLife; }
    int GetPassLength() const { return m_nPassLength; }
    int GetEmitterCount() const { return int(m_Emitters.size()); }
    CTwParticleEmitter* GetEmitter(int n) const;   // null: no such emitter

    int AddEmitter(const PARTICLE_EMITTER_DATA* pParam);   // null: all zero; returns its index
    int CloneEmitter(int n);
    void RemoveEmitter(int n);
    void SwapEmitterParams(int a, int b);   // and their textures
    void ClearEmitters();
    void SetEmitterTexture(int n, const char* szFile);
    /// As it was set; from a file without folders. Empty: none.
    const char* GetEmitterTexture(int n) const { return GetEmitter(n) ? m_Emitters[n].sTexture.c_str() : ""; }

private:
    friend class CTwParticleObject;
    struct Entry
    {
        std::unique_ptr<CTwParticleEmitter> pEmitter;
        std::string sTexture;
    };

    void Sum();
    void UpdateIterate(int nBase, int nFrame, const D3DXMATRIX& world) const;
    void Render(C3DDevice* pDevice, const class CTwParticleObject& object, int nStopFrame);

    std::atomic<int> m_nRefCount = 1;
    int m_nTotal = 0;
    int m_nLongestLife = 0;
    int m_nPassLength = 0;
    std::vector<Entry> m_Emitters;
    std::string m_Path;
};

/// One playing instance of a particle group. The kernel keeps them in a pool and sets their state.
class CTwParticleObject
{
public:
    ~CTwParticleObject();

    void Reset();   // as new, without a group
    void SetGroup(CTwParticleGroup* pGroup);
    CTwParticleGroup* GetGroup() const { return m_pGroup; }
    void SetMatrix(const D3DXMATRIX* pMatrix);   // null: unchanged
    void SetColor(const float* pColor);          // four values; null: unchanged
    /// The matrix brings its own scale, or takes the object's.
    void Place(const D3DXMATRIX& matrix, bool bScaleFromMatrix);
    void SetPosition(const D3DXVECTOR3& position);   // upright
    void SetStopFrame(int nFrame);                   // once; -1: the next frame
    void SetShowOnce(bool bShowOnce) { m_bShowOnce = bShowOnce; }
    void ShiftIterateBase(int nFreedStart, int nFreedCount);
    /// Returns its records to the pool; the next draw takes new ones.
    void FreeIterate();
    bool IsFinished() const;
    /// Records where the particles of the current frame are born; drawing does so, too.
    void UpdateIterate();
    void Render(C3DDevice* pDevice);

    int m_nIterateBase = -1;   // first of its records in the kernel's iterate buffer
    int m_nStopFrame = -1;     // -1: emits without end
    int m_nFrame = -1;
    DWORD m_nBorn = 0;   // counts the pool's objects
    float m_fScale = 1;
    bool m_bReleased = false;   // the kernel frees it after its commands
    bool m_bInUse = false;
    bool m_bShow = true;
    bool m_bShowOnce = false;    // hidden again before each frame
    bool m_bKeepAlive = false;   // never finished
    bool m_bIterate = false;     // particles stay where they were born in the world
    bool m_bLoop = false;
    bool m_bDistanceFade = true;
    bool m_bEndWithEmitters = false;
    float m_Color[4] = {1, 1, 1, 1};
    D3DXMATRIX m_World;

private:
    CTwParticleGroup* m_pGroup = nullptr;
    int m_nIterateCount = 0;                 // its records
    int m_nIteratedFrame = -1;               // the last one whose births they hold
    D3DXVECTOR3 m_vIteratedPlace{0, 0, 0};   // of the object in that frame
};

// The effect that draws all particles.
void InitParticleShader();   // does nothing when it is loaded
void ReleaseParticleShader();
void SetParticleShaderGlobals();
