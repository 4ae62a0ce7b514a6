#pragma once
#include "ToolFXElement.h"
#include "twfxmeshinstance.h"

/// A skin as a model in the scene.
class CToolFXMeshElement : public CToolFXElement
{
public:
    static constexpr int CUSTOM_COUNT = 4;

    explicit CToolFXMeshElement(bool bElement);
    ~CToolFXMeshElement() override;

    int CreateInstance() override;
    void Process(DWORD nFrame, float fDistance) override;
    void DeleteInstance() override;
    void CopyFrom(const CToolFXElement& other) override;
    void SetupCustomParameter(int nPage) override;
    const std::vector<FXPageRow>& GetPageRows() const override;
    void PropertyChanged(int nPage, int nItem) override;
    void UpdateProperty(int nPage, int nItem) override;
    void SaveProject(CTwDataStream& stream) const override;
    bool LoadProject(CTwDataStream& stream, float fVersion) override;
    void Export(CTwDataStream& stream) const override;

    /// The parameters are known that the custom tables drive; without the skin they are not.
    bool CanExport() const;
    int GetSkin() const { return m_nLoadIndex; }   // -1: not loaded

protected:
    void AddMissingKeys() override;
    FXTableLink GetTableLink(int nPage) override;

private:
    struct CustomParameter
    {
        int nID = -1;   // place among the parameters of all sub-meshes; -1: none
        CString strChoices = "None";
    };

    int GetCustomPage(int nPage) const;   // -1: another page
    void ReadParameterCounts();
    int PackID(int nID) const;   // sub-mesh << 16 | place in it; -1: unknown
    void PackIDs();
    void SetCustomDefaults(int nCustom);
    /// A new table of that type; the pane that showed the old one lets go of it.
    void MakeTable(int nCustom, int nKind);
    void ChangeTableType(int nCustom, int nKind);
    void ResetCustom(int nCustom);

    TwFXMeshData m_Data;
    float m_fLoopRatio = 1;   // passes of the texture animation
    CustomParameter m_Custom[CUSTOM_COUNT];
    std::vector<int> m_ParameterCounts;   // of each sub-mesh
    CTwFXMeshInstance m_Instance;
};
