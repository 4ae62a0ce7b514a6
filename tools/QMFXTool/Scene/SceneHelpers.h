#pragma once
#include "SceneHelper.h"
#include "twcross.h"

class CKeyPathHelper;
class CTwFXTable;

/// An axis of a frame.
inline D3DXVECTOR3 Row(const D3DXVECTOR4& row) { return {row.x, row.y, row.z}; }

/// The viewport that is being drawn, as the helpers need to know it.
struct SceneHelperView
{
    CTwCross Camera;
    D3DXVECTOR3 vPivot{0, 0, 0};
    float fDistance = 1;   // from the camera to the pivot
    int nKind = 0;         // FXVIEW_
    bool bActive = false;
    SIZE size = {1, 1};   // pixels

    float GetGizmoScale() const { return 0.004f * fDistance; }
};

/// Lines every 10 units, lying across the view.
class CGridHelper : public CSceneHelper
{
public:
    explicit CGridHelper(const SceneHelperView& view) : m_View(view) {}

private:
    void Draw(C3DDevice& device) override;

    const SceneHelperView& m_View;
};

/// The axes with their letters, at the point about which the view turns.
class CTripodHelper : public CSceneHelper
{
public:
    explicit CTripodHelper(const SceneHelperView& view) : m_View(view) {}

private:
    void Draw(C3DDevice& device) override;

    const SceneHelperView& m_View;
};

/// The rectangle that the user draws to select keys; corners in pixels of the active viewport.
class CSelectionRect : public CSceneHelper
{
public:
    explicit CSelectionRect(const SceneHelperView& view) : m_View(view) {}
    void SetStart(POINT point) { m_Start = point; }
    void SetEnd(POINT point) { m_End = point; }
    void Show(bool bShow) { m_bShow = bShow; }
    bool IsShown() const { return m_bShow; }
    /// In -1 to 1, y up.
    void GetRectInViewport(SIZE viewport, float& x0, float& y0, float& x1, float& y1) const;

private:
    void Draw(C3DDevice& device) override;

    const SceneHelperView& m_View;
    POINT m_Start = {0, 0}, m_End = {0, 0};
    bool m_bShow = false;
};

/// Three arrows by which the selected position keys are moved.
class CMoveGizmo : public CSceneHelper
{
public:
    explicit CMoveGizmo(const SceneHelperView& view) : m_View(view) {}
    void Attach(CKeyPathHelper* pTarget) { m_pTarget = pTarget; }
    void Release();
    bool IsShown() const { return m_pTarget != nullptr; }

    /// Finds the arrow under a ray; -1: none.
    int Pick(const D3DXVECTOR3& origin, const D3DXVECTOR3& direction, float fScale);
    int GetAxis() const { return m_nAxis; }
    /// By pixels that the pointer moved right and down. With bRotate the keys turn about the axis.
    void Drag(const CTwCross& camera, int dx, int dy, bool bRotate);

private:
    void Draw(C3DDevice& device) override;

    const SceneHelperView& m_View;
    CKeyPathHelper* m_pTarget = nullptr;
    int m_nAxis = -1;
};

/// Three rings that show the axes of a rotation key; the keys X, Y and Z choose one of them.
class CRotateGizmo : public CSceneHelper
{
public:
    explicit CRotateGizmo(const SceneHelperView& view) : m_View(view) {}
    void Attach(CTwFXTable* pTable, const D3DXVECTOR3& position);
    void Release() { Attach(nullptr, {0, 0, 0}); }
    bool IsShown() const { return m_pTable != nullptr; }

    int ReadAxisKeys();   // -1: none is held
    int GetAxis() const { return m_nAxis; }
    void Drag(int dx, int dy);   // changes the selected rotation key by degrees

private:
    void Draw(C3DDevice& device) override;

    const SceneHelperView& m_View;
    CTwFXTable* m_pTable = nullptr;
    D3DXVECTOR3 m_vPosition{0, 0, 0};
    int m_nAxis = -1;
};

/// Shows in the preview where an emitter shoots, or where its gravity pulls.
class CDirectionArrow : public CSceneHelper
{
public:
    void SetSize(float fSize) { m_fSize = fSize; }
    void Show(bool bShow) { m_bShow = bShow; }

private:
    void Draw(C3DDevice& device) override;

    float m_fSize = 1;
    bool m_bShow = true;
};
