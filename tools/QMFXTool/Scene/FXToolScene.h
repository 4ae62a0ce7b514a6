#pragma once
#include "SceneHelpers.h"
#include <memory>

class CTwDataStream;

enum FXVIEW_KIND
{
    FXVIEW_LEFT,
    FXVIEW_RIGHT,
    FXVIEW_TOP,
    FXVIEW_BOTTOM,
    FXVIEW_FRONT,
    FXVIEW_BACK,
    FXVIEW_PERSPECTIVE,
    FXVIEW_COUNT
};

constexpr int VIEWPORT_COUNT = 4;

/// The four viewports as a project keeps them.
struct FXSceneSettings
{
    struct View
    {
        int nKind = FXVIEW_PERSPECTIVE;
        CTwCross Camera;
        D3DXVECTOR3 vPivot{0, 0, 0};   // the camera turns about it

        void SetKind(int nNewKind);   // and the camera's usual place for it
    };

    FXSceneSettings();   // Top, Left, Front, Perspective
    void Write(CTwDataStream& stream) const;
    bool Read(CTwDataStream& stream);   // false: damaged

    int nActive = VIEWPORT_COUNT - 1;
    bool bMaximised = false;   // only the active viewport is shown
    View Views[VIEWPORT_COUNT];
};

/// The camera after it went around a point that it looks at: angles in 1024ths of a turn, about the world's upright axis and the
/// camera's own level one. It stops above and below the point.
CTwCross TurnAbout(const CTwCross& camera, const D3DXVECTOR3& pivot, float fYaw, float fPitch);

/// The engine's side of the main 3D view: four viewports that one camera draws in turn, with light and helpers.
class CFXToolScene
{
public:
    explicit CFXToolScene(HWND hWnd) : m_hWnd(hWnd) {}
    ~CFXToolScene();
    CFXToolScene(const CFXToolScene&) = delete;
    CFXToolScene& operator=(const CFXToolScene&) = delete;

    bool InitDevice();
    void Resize();
    void Invalidate() { m_bRedraw = true; }   // the next paint draws all viewports
    void Paint();

    const FXSceneSettings& GetSettings() const { return m_Settings; }
    void SetSettings(const FXSceneSettings& settings);
    void ResetViews();
    void SetView(int nKind);   // of the active viewport
    void SetMaximised(bool bMaximised);
    bool IsMaximised() const { return m_Settings.bMaximised; }
    int GetActiveViewport() const { return m_Settings.nActive; }
    FXSceneSettings::View& GetActiveView() { return m_Settings.Views[m_Settings.nActive]; }
    FXSceneSettings::View& GetView(int n) { return m_Settings.Views[n]; }

    RECT GetViewportRect(int n) const;   // client coordinates
    void SelectViewportAt(POINT point);
    void GetPickRay(POINT point, D3DXVECTOR3& origin, D3DXVECTOR3& direction) const;
    /// World to -1..1 of the active viewport; false: behind the camera.
    bool ProjectToView(const D3DXVECTOR3& world, float& x, float& y) const;
    /// Tells the manager which gizmo's axis lies under the pointer. During a drag the axis stays.
    void HoverTest(POINT point, bool bDrag);

    int GetCamera() const { return m_nCamera; }
    CSelectionRect& GetSelectionRect() { return *m_pSelectionRect; }
    CMoveGizmo& GetMoveGizmo() { return *m_pMoveGizmo; }
    CRotateGizmo& GetRotateGizmo() { return *m_pRotateGizmo; }
    void ReleaseGizmos();

    static RECT GetViewportRect(int n, SIZE client);
    static SIZE GetBackBufferSize(SIZE client, bool bMaximised);

private:
    SIZE GetClientSize() const;
    void SetCameraRange();
    void RenderView(int n);
    void DrawOverlays();

    HWND m_hWnd;
    FXSceneSettings m_Settings;
    bool m_bRedraw = true;
    int m_nNextView = 0;
    SIZE m_BackBuffer = {0, 0};
    int m_nCamera = -1;
    int m_nLight = -1;
    SceneHelperView m_HelperView;
    std::unique_ptr<CGridHelper> m_pGrid;
    std::unique_ptr<CTripodHelper> m_pTripod;
    std::unique_ptr<CSelectionRect> m_pSelectionRect;
    std::unique_ptr<CMoveGizmo> m_pMoveGizmo;
    std::unique_ptr<CRotateGizmo> m_pRotateGizmo;
};
