#pragma once
#include "ToolFXElement.h"
#include "twfxobject.h"

/// An effect that is being made: the engine's effect object, whose elements are the tool's own.
class CToolFXObject : public CTwFXObject, public CFXPropertyHost
{
public:
    CToolFXObject();

    bool UpdateLinks(float fCameraDistance) override;
    void SetLoop(bool bLoop) { m_nLoops = bLoop ? -1 : 0; }
    /// An inactive effect is not drawn.
    void SetActive(bool bActive);

    CToolFXElement* GetToolElement(int n) const { return static_cast<CToolFXElement*>(GetElement(n)); }   // null behind the last
    int FindElementIndex(const CToolFXElement* pElement) const;   // -1: the element belongs to another effect
    CToolFXElement* AddElement(std::unique_ptr<CToolFXElement> pElement);
    void RemoveElement(int nIndex);
    void MoveElement(int nFrom, int nTo);
    /// The selected position keys of armed elements, all but the first key.
    void DeleteSelectedKeys();

    bool IsValid() override;
    const std::vector<FXPageRow>& GetPageRows() const override;
    void PropertyChanged(int nPage, int nItem) override;
    void UpdateProperty(int nPage, int nItem) override;
    bool MouseInput(float x0, float y0, float x1, float y1, int nMode) override;
    void SaveProject(CTwDataStream& stream) const override;
    bool LoadProject(CTwDataStream& stream, float fVersion) override;
    void Export(CTwDataStream& stream) const override;
};
