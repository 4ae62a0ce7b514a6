#pragma once

#include "d3dx9math.h"

class C3DDevice;
class CTwImplMaterial;
class CTwSubMesh;

/// Objects that could be drawn as instances offer themselves here. All offers are refused, so every object draws itself.
class CTwInstancingMgr
{
public:
    CTwInstancingMgr();
    virtual ~CTwInstancingMgr() = default;

    bool AddInstance(CTwSubMesh*, int, const D3DXMATRIX*, const D3DXMATRIX*, CTwImplMaterial*) { return false; }
    void Render(C3DDevice*) {}
    bool IsSupported() const { return m_bSupported; }   // by the device

    // Stored only.
    void SetEnable(bool bOn) { m_bOn = bOn; }
    bool IsEnabled() const { return m_bOn; }
    void SetParameter(int nValue) { m_nParameter = nValue; }
    int GetParameter() const { return m_nParameter; }

private:
    bool m_bSupported = false;
    bool m_bOn = false;
    int m_nParameter = 5;
};
