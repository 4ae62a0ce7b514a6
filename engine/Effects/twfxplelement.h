#pragma once

#include "twfxelement.h"

class CTwFXPointLightElement : public CTwFXElement
{
public:
    explicit CTwFXPointLightElement(const CTwFXPointLightElement* pTemplate);

    int CreateInstance() override;
    void Process(DWORD nFrame, float fDistance) override;
    int Load(CTwDataStream* pStream) override;
    void DeleteInstance() override;

private:
    int m_nRange = 500;
};
