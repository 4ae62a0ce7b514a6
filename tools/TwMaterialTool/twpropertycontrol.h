#pragma once
#include "singleton.h"
#include "toolkit.h"

/// The "Property" pane: one page of settings at a time, for the lights, the physics or a sub-mesh. Every edit changes the scene
/// at once.
class CTwPropertyControl : public CSingleton<CTwPropertyControl>
{
public:
    /// The parent gets the grid's notices and hands them to OnGridNotify.
    bool Create(CWnd* pParent);
    CXTPPropertyGrid& GetGrid() { return m_wndPropertyGrid; }

    /// Empties the grid and closes the colour dialogs of its items.
    void ResetContent();
    void ShowDirectionalLight();
    void ShowPointLights();
    void ShowPhysics();
    void ShowSubMesh(int nSubMesh);
    /// Whose page is shown; -1: none's.
    int GetSubMesh() const { return m_nSubMesh; }

    void OnGridNotify(WPARAM nCode, CXTPPropertyGridItem* pItem);

    /// Strength of the push for a body that hangs on nothing.
    float GetPower() const { return m_fPower; }

private:
    void SetHeight(float fHeight);
    void ChangeDirectionalLight(UINT nID, const char* szValue);
    void ChangePointLight(UINT nID, CXTPPropertyGridItem* pItem);
    void ChangeParameter(UINT nID, CXTPPropertyGridItem* pItem);
    void AddParameters(int nSubMesh);

    CXTPPropertyGrid m_wndPropertyGrid;
    int m_nSubMesh = -1;
    float m_fPower = 0;
    float m_fHeight = 0;   // of the ground
};
