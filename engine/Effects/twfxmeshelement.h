#pragma once

#include "twfxelement.h"
#include "twfxmeshinstance.h"

#include <memory>

/// A mesh made from a skin; the tables drive its place and its materials.
class CTwFXMeshElement : public CTwFXElement
{
public:
    explicit CTwFXMeshElement(const CTwFXMeshElement* pTemplate);
    ~CTwFXMeshElement() override;

    int CreateInstance() override;
    void Process(DWORD nFrame, float fDistance) override;
    int Load(CTwDataStream* pStream) override;
    void DeleteInstance() override;

private:
    void ReleaseSkin();

    CTwFXMeshInstance m_Instance;
    std::shared_ptr<TwFXMeshData> m_pData;   // the template's
};
