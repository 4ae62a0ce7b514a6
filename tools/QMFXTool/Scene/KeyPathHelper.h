#pragma once
#include "SceneHelper.h"

class CToolFXElement;
class CTwFXTable;

/// Shows the way that an element's position keys describe, and lets the user select and move the keys.
class CKeyPathHelper : public CSceneHelper
{
public:
    explicit CKeyPathHelper(const CToolFXElement* pElement);

    void SetArmed(bool bArmed);   // the keys can be edited; a new start selects none
    bool IsArmed() const { return m_bArmed; }

    /// After keys were added or removed: none is selected.
    void Rebuild();
    void SelectOnly(int nKey);   // -1: none
    bool IsSelected(int nKey) const { return nKey >= 0 && nKey < int(m_Selected.size()) && m_Selected[nKey]; }
    /// Brings the gizmo's position to the first selected key; false: there is none.
    bool GetFirstSelected();
    /// In -1 to 1 of the active viewport. Mode 0 selects the keys inside, 1 adds them, 2 takes them away. true: a key changed.
    bool SelectInRect(float x0, float y0, float x1, float y1, int nMode);
    const D3DXVECTOR3& GetGizmoPosition() const { return m_vPosition; }
    void SetGizmoPosition(const D3DXVECTOR3& position) { m_vPosition = position; }
    void MoveSelected(const D3DXVECTOR3& move);
    void RotateSelected(const D3DXVECTOR3& axis, float fAngle);   // about the origin, in radians
    void DeleteSelected();                                        // the first key stays

private:
    void Draw(C3DDevice& device) override;
    CTwFXTable& GetTable() const;
    D3DXVECTOR3 GetKeyPosition(int nKey) const;

    const CToolFXElement* m_pElement;
    bool m_bArmed = false;
    std::vector<bool> m_Selected;   // of each key
    D3DXVECTOR3 m_vPosition{0, 0, 0};
};
