#pragma once
#include "ToolFXElement.h"

class CTwParticleGroup;

/// A particle group that goes the element's way. Entries of the particle list show theirs in the preview, where it is edited.
class CToolFXParticleElement : public CToolFXElement
{
public:
    explicit CToolFXParticleElement(bool bElement) : CToolFXElement(FX_ELEMENT_PARTICLE, bElement) {}
    ~CToolFXParticleElement() override;

    int CreateInstance() override;
    void Process(DWORD nFrame, float fDistance) override;
    void Show() override;
    void Hide() override;
    void DeleteInstance() override;
    void RecreateInstance() override;
    void ReleaseFile() override;
    bool IsInstanceAlive() override;
    void SetActive(bool bActive) override;
    void CopyFrom(const CToolFXElement& other) override;
    const std::vector<FXPageRow>& GetPageRows() const override;
    void PropertyChanged(int nPage, int nItem) override;
    void UpdateProperty(int nPage, int nItem) override;
    void SaveProject(CTwDataStream& stream) const override;
    bool LoadProject(CTwDataStream& stream, float fVersion) override;
    void Export(CTwDataStream& stream) const override;

    /// Takes the entry's particle group; bCreateNew writes an empty one first. false: it did not load, or was not written.
    bool LoadGroup(bool bCreateNew);
    CTwParticleGroup* GetGroup() const;   // null: not loaded
    /// From now on the group is that of a copy in the folder, if there is one that is the same as its file.
    void TakeCopy(const CString& strFolder);
    /// Full name of the group's file.
    CString GetGroupPath() const;

private:
    int* FindFlag(const CFXPropertyItem* pItem);
    bool LoadGroupFile(CString& strPath);
    void CreateParticles();

    int m_nIterate = 0;   // particles stay where they were born
    int m_nLoop = 1;
    int m_nStop = 1;   // 1: particles vanish at the end frame; 0: they live to their own end
};
