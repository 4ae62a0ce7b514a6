#pragma once
#include "twobject.h"

/// The sun, or a lamp with a range.
class CTwLightObject : public CTwObject
{
public:
    static bool IsKind(int nType) { return nType == TW_LIGHT_OBJECT; }
    enum
    {
        LIGHT_DIRECTIONAL,
        LIGHT_POINT
    };

    explicit CTwLightObject(int nLightType);

    void Release() override;
    bool GetBox(TwOBB* pBox) override;
    void Render(C3DDevice* /*pDevice*/) override {}
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;

    void SetDiffuse(float r, float g, float b, float a) { m_vDiffuse = {r, g, b, a}; }
    void SetSpecular(float r, float g, float b, float a) { m_vSpecular = {r, g, b, a}; }
    void SetAmbient(float r, float g, float b, float a) { m_vAmbient = {r, g, b, a}; }
    const D3DXVECTOR4* GetDiffuse() const { return &m_vDiffuse; }
    const D3DXVECTOR4* GetSpecular() const { return &m_vSpecular; }
    const D3DXVECTOR4* GetAmbient() const { return &m_vAmbient; }
    /// The light's place in x, y and z, and its range in w.
    const D3DXVECTOR4* GetPosition();
    /// A point light's colour.
    const D3DXVECTOR4* GetParameters() const { return &m_vParameters; }

private:
    struct Messages;

    int m_nLightType;
    D3DXVECTOR4 m_vDiffuse{1, 1, 1, 1};
    D3DXVECTOR4 m_vSpecular{1, 1, 1, 1};
    D3DXVECTOR4 m_vAmbient{1, 1, 1, 1};
    D3DXVECTOR4 m_vPosition{0, 0, 0, 0};
    D3DXVECTOR4 m_vParameters{1, 1, 1, 1};
};
