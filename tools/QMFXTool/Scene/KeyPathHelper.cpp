/*
 * Draws the path through an element's position keys and edits the keys picked on it. m_Selected
 * holds one flag for each key of the table, and the editing methods use its indices as key
 * numbers, so Rebuild has to follow whenever keys are added or removed elsewhere. The edits write
 * straight into the table, and moving or turning then tells the key pane.
 */
#include "KeyPathHelper.h"
#include "3ddevice.h"
#include "FXToolManager.h"
#include "FXToolScene.h"
#include "PaneLink.h"
#include "messages.h"
#include "resource.h"
#include <algorithm>
#include <cmath>
#include <cstring>

CKeyPathHelper::CKeyPathHelper(const CToolFXElement* pElement) : m_pElement(pElement) { Rebuild(); }

CTwFXTable& CKeyPathHelper::GetTable() const { return *m_pElement->GetTable(FX_TABLE_POSITION); }

D3DXVECTOR3 CKeyPathHelper::GetKeyPosition(int nKey) const { return D3DXVECTOR3(GetTable().GetKey(nKey)->GetData()); }

void CKeyPathHelper::SetArmed(bool bArmed)
{
    // Arming a path that is armed already keeps its selection.
    if (bArmed && !m_bArmed)
        Rebuild();
    m_bArmed = bArmed;
}

void CKeyPathHelper::Rebuild() { m_Selected.assign(GetTable().GetKeyCount(), false); }

void CKeyPathHelper::SelectOnly(int nKey)
{
    Rebuild();
    if (nKey < 0 || nKey >= int(m_Selected.size()))
        return;
    m_Selected[nKey] = true;
    m_vPosition = GetKeyPosition(nKey);
}

bool CKeyPathHelper::GetFirstSelected()
{
    const auto found = std::find(m_Selected.begin(), m_Selected.end(), true);
    if (found == m_Selected.end())
        return false;
    m_vPosition = GetKeyPosition(int(found - m_Selected.begin()));
    return true;
}

bool CKeyPathHelper::SelectInRect(float x0, float y0, float x1, float y1, int nMode)
{
    const CFXToolScene* pScene = Manager().GetScene();
    bool bChanged = false;
    for (size_t i = 0; pScene && i < m_Selected.size(); ++i) {
        float x, y;
        // ProjectToView comes first because x and y are unset when it fails. A key behind the
        // camera counts as outside: mode 0 drops it, modes 1 and 2 leave it as it is.
        const bool bInside = pScene->ProjectToView(GetKeyPosition(int(i)), x, y) && x >= x0 && x <= x1 && y >= y0 && y <= y1;
        const bool bSelect = nMode == 0 ? bInside : nMode == 1 ? m_Selected[i] || bInside : m_Selected[i] && !bInside;
        bChanged |= bSelect != m_Selected[i];
        m_Selected[i] = bSelect;
    }
    return bChanged;
}

void CKeyPathHelper::MoveSelected(const D3DXVECTOR3& move)
{
    m_vPosition += move;
    for (size_t i = 0; i < m_Selected.size(); ++i) {
        if (!m_Selected[i])
            continue;
        const D3DXVECTOR3 moved = GetKeyPosition(int(i)) + move;
        GetTable().GetKey(i)->Set(&moved);
    }
    SendToPane(ID_PANE_KEY_CONTROL, WM_FX_KEY_MOVED);
}

void CKeyPathHelper::RotateSelected(const D3DXVECTOR3& axis, float fAngle)
{
    D3DXMATRIX rotation;
    D3DXMatrixRotationAxis(&rotation, &axis, fAngle);
    for (size_t i = 0; i < m_Selected.size(); ++i) {
        if (!m_Selected[i])
            continue;
        D3DXVECTOR3 position = GetKeyPosition(int(i));
        D3DXVec3TransformCoord(&position, &position, &rotation);
        GetTable().GetKey(i)->Set(&position);
    }
    // The first selected key has turned too, so the gizmo is brought to its new place.
    GetFirstSelected();
    SendToPane(ID_PANE_KEY_CONTROL, WM_FX_KEY_MOVED);
}

void CKeyPathHelper::DeleteSelected()
{
    // Going backwards keeps the lower indices valid after each removal. With four keys it visits
    // 3, 2 and 1, never 0.
    for (size_t i = m_Selected.size(); i-- > 1;)
        if (m_Selected[i])
            GetTable().RemoveKey(i);
    Rebuild();
}

void CKeyPathHelper::Draw(C3DDevice& device)
{
    constexpr D3DCOLOR nSelected = 0xFFFF2020, nPlain = 0xFF8C8CFF, nWay = 0xFFFFFFFF;
    const int nKeys = int(m_Selected.size());
    // Differing counts mean that the table changed without a Rebuild, and the flags would no
    // longer belong to the keys.
    if (!m_bArmed || nKeys == 0 || nKeys != GetTable().GetKeyCount())
        return;
    std::vector<Vertex> way;
    const auto addLine = [&](const D3DXVECTOR3& from, const D3DXVECTOR3& to) {
        way.push_back({from, nWay});
        way.push_back({to, nWay});
    };
    for (int i = 0; i + 1 < nKeys; ++i) {
        D3DXVECTOR3 from = GetKeyPosition(i);
        if (m_pElement->GetPositionMode() != 0) {   // a bent way: by whole frames
            const float fEnd = GetTable().GetKey(i + 1)->m_fTime;
            // Starts at the first whole frame after the key: keys at 2.5 and 5 give points at 3
            // and 4, and the line after the loop closes the way to the second key.
            for (float fFrame = std::floor(GetTable().GetKey(i)->m_fTime) + 1; fFrame < fEnd; ++fFrame) {
                const D3DXVECTOR3 to(GetTable().Evaluate(fFrame, TwFXCatmullRom));
                addLine(from, to);
                from = to;
            }
        }
        addLine(from, GetKeyPosition(i + 1));
    }
    DrawLines(device, way);

    std::vector<Vertex> points;
    for (int i = 0; i < nKeys; ++i)
        points.push_back({GetKeyPosition(i), m_Selected[i] ? nSelected : nPlain});
    constexpr float fPointSize = 7;
    DWORD nPointSize;
    // Direct3D takes this state as a DWORD that carries the bits of the float.
    memcpy(&nPointSize, &fPointSize, sizeof(nPointSize));
    device.SetRenderState(D3DRS_POINTSIZE, nPointSize);
    device.DrawPrimitiveUP(D3DPT_POINTLIST, nKeys, points.data(), sizeof(Vertex));
}
