#pragma once

#include "twfxtable.h"
#include "wintypes.h"
#include "d3dx9math.h"

#include <memory>
#include <string>

class CTwDataStream;

enum TW_FX_ELEMENT
{
    FX_ELEMENT_MESH,
    FX_ELEMENT_PARTICLE,
    FX_ELEMENT_POINT_LIGHT
};

enum TW_FX_TABLE
{
    FX_TABLE_COLOR,
    FX_TABLE_ALPHA,
    FX_TABLE_SCALE,
    FX_TABLE_POSITION,
    FX_TABLE_ROTATION,
    FX_TABLE_COUNT
};

/// A part of an effect that lasts from its start frame up to, not including, its end frame. The template holds what the file
/// says; each playing effect has an instance of it, which shares the tables and has an engine object of its own.
class CTwFXElement
{
public:
    CTwFXElement(int nType, const CTwFXElement* pTemplate);   // null: a template, with empty tables
    virtual ~CTwFXElement();
    CTwFXElement(const CTwFXElement&) = delete;
    CTwFXElement& operator=(const CTwFXElement&) = delete;

    virtual int CreateInstance() { return 1; }   // 0: there is no engine object

    /// Places the element at a frame of its effect.
    virtual void Process(DWORD nFrame, float fDistance);
    virtual int Load(CTwDataStream* pStream);   // 0: failed
    virtual void Show() { m_bVisible = true; }
    virtual void Hide() { m_bVisible = false; }
    virtual void SetFrame(DWORD) {}
    virtual int GetInstanceFrame() { return 0; }
    virtual void DeleteInstance() {}
    virtual void EndAt(DWORD nFrame) { m_nEndFrame = nFrame; }   // this instance only

    int GetType() const { return m_nType; }
    CTwFXTable* GetTable(int n) const { return m_pTables[n].get(); }
    DWORD GetStartFrame() const { return m_nStartFrame; }
    DWORD GetEndFrame() const { return m_nEndFrame; }
    bool IsVisible() const { return m_bVisible; }
    int GetObjectIndex() const { return m_nObject; }
    int GetParticleIndex() const { return m_nParticleIndex; }
    int GetPositionMode() const { return m_nPositionMode; }
    const char* GetName() const { return m_Name.c_str(); }
    bool LacksFile() const { return m_bLacksFile; }
    const D3DXMATRIX* GetWorldMatrix() const { return &m_World; }
    const float* GetColor() const { return m_Color; }
    void SetParentMatrix(const D3DXMATRIX* pMatrix) { m_pParent = pMatrix; }   // null: none; must live until Process

protected:
    bool IsActiveAt(DWORD nFrame) const { return nFrame >= m_nStartFrame && nFrame < m_nEndFrame; }
    float GetRelativeFrame(DWORD nFrame) const { return float(nFrame - m_nStartFrame); }
    float GetNormalizedTime(DWORD nFrame) const;   // 1 at the last active frame
    D3DXVECTOR3 EvaluatePosition(DWORD nFrame) const;
    D3DXQUATERNION EvaluateRotation(DWORD nFrame) const;
    float EvaluateScale(DWORD nFrame) const;
    void EvaluateColor(DWORD nFrame);   // with alpha, into m_Color

    int m_nType;
    DWORD m_nStartFrame = 0;
    DWORD m_nEndFrame = 0;
    bool m_bVisible = true;
    int m_nObject = -1;          // the instance's mesh object or light
    int m_nParticleIndex = -1;   // the instance's particle object
    int m_nLoadIndex = -1;       // skin or particle group, one reference held
    D3DXMATRIX m_World;
    const D3DXMATRIX* m_pParent = nullptr;
    std::shared_ptr<CTwFXTable> m_pTables[FX_TABLE_COUNT];
    int m_nPositionMode = 0;   // 0 linear, 1 spline
    float m_Color[4] = {1, 1, 1, 1};
    std::string m_Name;          // the resource's file
    bool m_bLacksFile = false;   // which could not be loaded, and has been told
};

/// The version of the effect file that was read last.
extern float g_fFXFileVersion;
