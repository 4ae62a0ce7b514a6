/*
 * Declares an element that owns one kernel light and adds a single setting, the range, to the
 * common ones.
 */
#pragma once
#include "ToolFXElement.h"

/// A point light whose colour and range follow their tables.
class CToolFXPointLightElement : public CToolFXElement
{
public:
    explicit CToolFXPointLightElement(bool bElement) : CToolFXElement(FX_ELEMENT_POINT_LIGHT, bElement) {}
    // Within a destructor the call reaches this class's own DeleteInstance, which removes the
    // light.
    ~CToolFXPointLightElement() override { DeleteInstance(); }

    int CreateInstance() override;
    void Process(DWORD nFrame, float fDistance) override;
    void DeleteInstance() override;
    void SetActive(bool bActive) override;
    void CopyFrom(const CToolFXElement& other) override;
    const std::vector<FXPageRow>& GetPageRows() const override;
    void PropertyChanged(int nPage, int nItem) override;
    void UpdateProperty(int nPage, int nItem) override;
    void SaveProject(CTwDataStream& stream) const override;
    bool LoadProject(CTwDataStream& stream, float fVersion) override;
    void Export(CTwDataStream& stream) const override;

private:
    void SetLightRange(float fRange);

    // Range at scale 1; a scale of 2 doubles it to 200.
    int m_nRange = 100;
};
