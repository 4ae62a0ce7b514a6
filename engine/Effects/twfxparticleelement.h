#pragma once

#include "twfxelement.h"

/// A particle group that is carried along.
class CTwFXParticleElement : public CTwFXElement
{
public:
    explicit CTwFXParticleElement(const CTwFXParticleElement* pTemplate);
    ~CTwFXParticleElement() override;

    int CreateInstance() override;
    void Process(DWORD nFrame, float fDistance) override;
    int Load(CTwDataStream* pStream) override;
    void SetFrame(DWORD nFrame) override;
    int GetInstanceFrame() override;
    void EndAt(DWORD nFrame) override   // particles in the air live on
    {
        CTwFXElement::EndAt(nFrame);
        m_nBounded = 0;
    }

private:
    int m_nIterate = 0;   // particles stay where they were born
    int m_nLoop = 1;
    int m_nBounded = 1;   // 0: shown also after the end frame
};
