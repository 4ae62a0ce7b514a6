#pragma once
#include "d3dx9math.h"
#include "wintypes.h"
#include <functional>
#include <memory>

class CGameViewWnd;
class CTWRealtimeMovieToolDoc;

enum VIEW_MODE
{
    MODE_CAMERA,
    MODE_OBJECT,
    MODE_AREA,
    MODE_EFFECT,
    MODE_SELECT,
    VIEW_MODES
};

/// What mouse and keys do in the 3D view while one kind of thing is edited. The base moves the camera.
class CViewController
{
public:
    explicit CViewController(CGameViewWnd& view) : m_View(view) {}
    virtual ~CViewController() = default;

    virtual bool OnLButtonDown(UINT nFlags, POINT point) = 0;   // false: nothing was hit, OnLButtonDownFree follows
    virtual void OnLButtonDownFree(POINT) {}
    // true: the picture has changed
    virtual bool OnMouseMove(UINT nFlags, POINT delta);
    virtual bool OnMouseWheel(UINT nFlags, int nDelta);
    virtual bool OnKeyDown(UINT nKey, POINT mouse) = 0;

protected:
    static CTWRealtimeMovieToolDoc& Doc();
    static bool RemoveSelected(int nKind);   // false: what is selected is of another kind, or stays
    /// Follows the mouse, once it has moved that far from the press, until the button comes up. false: it never did, or the right
    /// button or a lost capture ended the drag.
    bool Drag(POINT start, int nThreshold, const std::function<void(POINT point)>& onMove);
    /// The same over the ground: tells each new place on it, as far from the mouse as the offset says.
    bool DragOnGround(POINT start, int nThreshold, const std::function<void(const D3DXVECTOR3& vPoint)>& onMove, POINT offset = {});

    CGameViewWnd& m_View;
};

std::unique_ptr<CViewController> MakeController(VIEW_MODE mode, CGameViewWnd& view);
