/*
 * Draws one 3D scene into four viewports of a single window, using one engine camera and one back
 * buffer, and answers pointer questions about the active viewport. FXSceneSettings keeps a camera,
 * a pivot and a kind for each viewport. Paint chooses the viewports to draw; for each, RenderView
 * moves the engine camera there, renders, lays the helpers on top and presents the back buffer
 * into that viewport's rectangle. InitDevice makes the camera and the helpers, so it has to
 * succeed before painting or picking. Changes of size or layout go through Resize, which resets
 * the device only when the back buffer's size differs.
 */
#include "FXToolScene.h"
#include "3ddevice.h"
#include "FXToolManager.h"
#include "KeyPathHelper.h"
#include "StreamRecords.h"
#include "twcamera.h"
#include "twkernel.h"
#include "twlightobject.h"
#include "twobjectmessages.h"
#include "window.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr float NEAREST = 10, FARTHEST = 40000;
constexpr int GAP = 2;   // half of the space between the viewports

// A camera's three axes and its place. The perspective place is the front axis times about -470.7,
// so that camera looks at the world's origin just as the straight ones do.
struct Preset
{
    const char* szName;
    D3DXVECTOR3 vRight, vUp, vFront, vPosition;
};
const Preset PRESETS[FXVIEW_COUNT] = {
    {"Left", {0, 0, -1}, {0, 1, 0}, {1, 0, 0}, {-700, 0, 0}},
    {"Right", {0, 0, 1}, {0, 1, 0}, {-1, 0, 0}, {700, 0, 0}},
    {"Top", {1, 0, 0}, {0, 0, 1}, {0, -1, 0}, {0, 700, 0}},
    {"Bottom", {1, 0, 0}, {0, 0, -1}, {0, 1, 0}, {0, -700, 0}},
    {"Front", {1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {0, 0, -700}},
    {"Back", {-1, 0, 0}, {0, 1, 0}, {0, 0, -1}, {0, 0, 700}},
    {"Perspective",
     {0.6912199f, -0.0020278f, -0.7226415f},
     {-0.2785797f, 0.9219563f, -0.2690538f},
     {-0.6667895f, -0.3872886f, -0.6367096f},
     {313.87299f, 182.30556f, 299.71371f}},
};

/// A view that was turned is none of the six straight ones any more.
bool FitsPreset(const FXSceneSettings::View& view)
{
    constexpr float fStraight = 1e-4f;
    const Preset& preset = PRESETS[view.nKind];
    const std::pair<D3DXVECTOR3, D3DXVECTOR3> rows[] = {
        {Row(view.Camera.m_XVector), preset.vRight}, {Row(view.Camera.m_YVector), preset.vUp}, {Row(view.Camera.m_ZVector), preset.vFront}};
    // Only components that are 0 in the preset are tested. A single step of TurnAbout tilts an
    // axis by about 0.006, far above fStraight, so the smallest turn is noticed. The perspective
    // preset has no 0 and therefore fits whatever its camera does.
    for (auto [row, wanted] : rows)
        for (int i = 0; i < 3; ++i)
            if (wanted[i] == 0 && std::fabs(row[i]) > fStraight)
                return false;
    return true;
}

}

// Turns the three axes and then puts the camera back on its front axis at the old distance from
// the pivot. The camera has to look at the pivot beforehand; otherwise the view jumps to it.
CTwCross TurnAbout(const CTwCross& camera, const D3DXVECTOR3& pivot, float fYaw, float fPitch)
{
    constexpr float fStep = 2 * D3DX_PI / 1024;
    const D3DXVECTOR3 toPivot = pivot - camera.GetPosition(), right = Row(camera.m_XVector);
    const auto turned = [&](float fSteps) {
        D3DXMATRIX yaw, pitch;
        D3DXMatrixRotationY(&yaw, fYaw * fStep);
        D3DXMatrixRotationAxis(&pitch, &right, fSteps * fStep);
        // D3DX multiplies row vectors from the left, so the pitch about the camera's old right
        // axis comes first and the yaw about the upright axis second. This keeps the right axis
        // level.
        const D3DXMATRIX turn = pitch * yaw;
        CTwCross out = camera;
        for (D3DXVECTOR4* pRow : {&out.m_XVector, &out.m_YVector, &out.m_ZVector}) {
            D3DXVECTOR3 row = Row(*pRow);
            D3DXVec3TransformNormal(&row, &row, &turn);
            *pRow = D3DXVECTOR4(row, 0);
        }
        return out;
    };
    CTwCross out = turned(fPitch);
    // An up axis that points below the horizon means that the pitch went over a pole. The turn is
    // then made again with the yaw alone.
    if (out.m_YVector.y < 0)
        out = turned(0);
    const D3DXVECTOR3 place = pivot - Row(out.m_ZVector) * D3DXVec3Length(&toPivot);
    out.SetPosition(place.x, place.y, place.z);
    return out;
}

// Settings

void FXSceneSettings::View::SetKind(int nNewKind)
{
    // The kind is an index into PRESETS, so it must be from 0 to FXVIEW_COUNT - 1. The pivot is
    // left as it was.
    const Preset& preset = PRESETS[nNewKind];
    nKind = nNewKind;
    Camera.m_XVector = D3DXVECTOR4(preset.vRight, 0);
    Camera.m_YVector = D3DXVECTOR4(preset.vUp, 0);
    Camera.m_ZVector = D3DXVECTOR4(preset.vFront, 0);
    Camera.SetPosition(preset.vPosition.x, preset.vPosition.y, preset.vPosition.z);
}

FXSceneSettings::FXSceneSettings()
{
    const int kinds[VIEWPORT_COUNT] = {FXVIEW_TOP, FXVIEW_LEFT, FXVIEW_FRONT, FXVIEW_PERSPECTIVE};
    for (int i = 0; i < VIEWPORT_COUNT; ++i)
        Views[i].SetKind(kinds[i]);
}

void FXSceneSettings::Write(CTwDataStream& stream) const
{
    // Read takes the values in this same order: two for the layout, then 16 for each view, which
    // are the kind, four rows of three floats and the pivot. The w components are not stored.
    WriteRaw(stream, nActive);
    WriteRaw(stream, int(bMaximised));
    for (const View& view : Views) {
        WriteRaw(stream, view.nKind);
        for (const D3DXVECTOR4* pRow : {&view.Camera.m_XVector, &view.Camera.m_YVector, &view.Camera.m_ZVector, &view.Camera.m_Position})
            for (const float f : {pRow->x, pRow->y, pRow->z})
                WriteRaw(stream, f);
        for (const float f : {view.vPivot.x, view.vPivot.y, view.vPivot.z})
            WriteRaw(stream, f);
    }
}

bool FXSceneSettings::Read(CTwDataStream& stream)
{
    int nMaximised;
    // nActive later indexes Views without another check, so a value outside 0 to 3 is refused
    // here. When Read returns false, the members read up to then have already been overwritten.
    if (!ReadRaw(stream, nActive) || !ReadRaw(stream, nMaximised) || nActive < 0 || nActive >= VIEWPORT_COUNT)
        return false;
    bMaximised = nMaximised != 0;
    const auto readFloats = [&](std::initializer_list<float*> values) {
        // all_of stops at the first value that is missing, infinite or not a number, since one
        // such float would spoil the whole camera matrix.
        return std::all_of(values.begin(), values.end(), [&](float* p) { return ReadRaw(stream, *p) && std::isfinite(*p); });
    };
    for (View& view : Views) {
        if (!ReadRaw(stream, view.nKind) || view.nKind < 0 || view.nKind >= FXVIEW_COUNT)
            return false;
        for (D3DXVECTOR4* pRow : {&view.Camera.m_XVector, &view.Camera.m_YVector, &view.Camera.m_ZVector, &view.Camera.m_Position})
            if (!readFloats({&pRow->x, &pRow->y, &pRow->z}))
                return false;
        if (!readFloats({&view.vPivot.x, &view.vPivot.y, &view.vPivot.z}))
            return false;
    }
    return true;
}

// Device

SIZE CFXToolScene::GetClientSize() const
{
    RECT client;
    ::GetClientRect(m_hWnd, &client);
    return {client.right, client.bottom};
}

SIZE CFXToolScene::GetBackBufferSize(SIZE client, bool bMaximised)
{
    constexpr LONG nSmallest = 6;
    // The four viewports share a back buffer of one viewport's size: a client area of 804 x 604
    // gives 400 x 300. The lower limit keeps a tiny or minimised window from asking for an empty
    // buffer.
    if (!bMaximised)
        client = {client.cx / 2 - GAP, client.cy / 2 - GAP};
    return {std::max(client.cx, nSmallest), std::max(client.cy, nSmallest)};
}

bool CFXToolScene::InitDevice()
{
    m_BackBuffer = GetBackBufferSize(GetClientSize(), m_Settings.bMaximised);
    if (FAILED(Kernel().Initialize(m_hWnd, m_BackBuffer.cx, m_BackBuffer.cy, true, false)))
        return false;
    Kernel().SetImageProcessEnable(0);
    Kernel().SetDebugInfo(false, 0, 0);
    m_nCamera = Kernel().CreateCameraObject(-1, 0, 0, 1, 1, false);
    SetCameraRange();
    m_nLight = Kernel().CreateLightObject(CTwLightObject::LIGHT_DIRECTIONAL);
    CTwCross light;
    light.LookAt({-0.5f, -0.7f, 0.6f}, nullptr);
    Kernel().GetObject(m_nLight)->SetObjectMatrix(&light.GetMatrix());
    m_pGrid = std::make_unique<CGridHelper>(m_HelperView);
    m_pTripod = std::make_unique<CTripodHelper>(m_HelperView);
    m_pSelectionRect = std::make_unique<CSelectionRect>(m_HelperView);
    m_pMoveGizmo = std::make_unique<CMoveGizmo>(m_HelperView);
    m_pRotateGizmo = std::make_unique<CRotateGizmo>(m_HelperView);
    return true;
}

CFXToolScene::~CFXToolScene()
{
    // -1 marks what InitDevice did not get to make. The kernel must still exist here and while the
    // helpers are destroyed after this body.
    for (const int nObject : {m_nCamera, m_nLight})
        if (nObject != -1)
            Kernel().DeleteObject(nObject);
}

void CFXToolScene::SetCameraRange()
{
    CTwCamera* pCamera = Kernel().GetCamera(m_nCamera);
    pCamera->SetNearFar(NEAREST, FARTHEST);
    pCamera->SetViewRange(NEAREST, FARTHEST);
}

void CFXToolScene::Resize()
{
    const SIZE size = GetBackBufferSize(GetClientSize(), m_Settings.bMaximised);
    // Comes before the early return because SetSettings may bring other cameras at an unchanged
    // size. Before InitDevice there is no camera, and the layout simply waits in m_Settings.
    Invalidate();
    if (m_nCamera == -1 || (size.cx == m_BackBuffer.cx && size.cy == m_BackBuffer.cy))
        return;
    m_BackBuffer = size;
    if (SUCCEEDED(Kernel().ResetDevice(m_hWnd, size.cx, size.cy, true, false))) {
        Kernel().GetCamera(m_nCamera)->UpdateViewport();
        SetCameraRange();
    }
}

// Viewports

void CFXToolScene::SetSettings(const FXSceneSettings& settings)
{
    m_Settings = settings;
    Resize();
}

void CFXToolScene::ResetViews() { SetSettings({}); }

void CFXToolScene::SetView(int nKind)
{
    GetActiveView().SetKind(nKind);
    Invalidate();
}

void CFXToolScene::SetMaximised(bool bMaximised)
{
    m_Settings.bMaximised = bMaximised;
    Resize();
}

RECT CFXToolScene::GetViewportRect(int n, SIZE client)
{
    // The order goes down the left column and then down the right one. At 804 x 604 viewport 0 is
    // {0, 0, 400, 300} and viewport 3 is {404, 304, 804, 604}, both the size of the back buffer.
    const LONG a = client.cx / 2, c = client.cy / 2;
    const RECT rects[VIEWPORT_COUNT] = {{0, 0, a - GAP, c - GAP},
                                        {0, c + GAP, a - GAP, client.cy},
                                        {a + GAP, 0, client.cx, c - GAP},
                                        {a + GAP, c + GAP, client.cx, client.cy}};
    return rects[n];
}

RECT CFXToolScene::GetViewportRect(int n) const
{
    const SIZE client = GetClientSize();
    return m_Settings.bMaximised ? RECT{0, 0, client.cx, client.cy} : GetViewportRect(n, client);
}

void CFXToolScene::SelectViewportAt(POINT point)
{
    // A maximised viewport stays the active one wherever the point lies, and so does the present
    // one when the point falls into the gap.
    for (int i = 0; i < VIEWPORT_COUNT && !m_Settings.bMaximised; ++i) {
        const RECT rect = GetViewportRect(i);
        if (point.x >= rect.left && point.x <= rect.right && point.y >= rect.top && point.y <= rect.bottom) {
            if (i != m_Settings.nActive)
                Invalidate();
            m_Settings.nActive = i;
            return;
        }
    }
}

void CFXToolScene::GetPickRay(POINT point, D3DXVECTOR3& origin, D3DXVECTOR3& direction) const
{
    const RECT rect = GetViewportRect(m_Settings.nActive);
    const D3DXMATRIX& projection = *Kernel().GetCamera(m_nCamera)->GetProjectionMatrix();
    // Pixels become -1 to 1, and dividing by the projection's scale gives the offset at depth 1 in
    // front of the camera. In the rectangle {404, 304, 804, 604} the point (704, 379) gives 0.5
    // for both x and y before that division; y is negated because pixels count downwards.
    const float x = (2 * float(point.x - rect.left) / float(rect.right - rect.left) - 1) / projection._11;
    const float y = -(2 * float(point.y - rect.top) / float(rect.bottom - rect.top) - 1) / projection._22;
    CTwCross camera = m_Settings.Views[m_Settings.nActive].Camera;
    camera.Orthonormalize();
    direction = Row(camera.m_XVector) * x + Row(camera.m_YVector) * y + Row(camera.m_ZVector);
    D3DXVec3Normalize(&direction, &direction);
    origin = camera.GetPosition();
}

bool CFXToolScene::ProjectToView(const D3DXVECTOR3& world, float& x, float& y) const
{
    const CTwCross& camera = m_Settings.Views[m_Settings.nActive].Camera;
    const D3DXMATRIX& projection = *Kernel().GetCamera(m_nCamera)->GetProjectionMatrix();
    const D3DXVECTOR3 toPoint = world - camera.GetPosition(), right = Row(camera.m_XVector), up = Row(camera.m_YVector),
                      front = Row(camera.m_ZVector);
    const float fDepth = D3DXVec3Dot(&toPoint, &front);
    // At or behind the camera the division by depth would be meaningless. x and y are then left
    // unset, so callers must look at the result first. Points beside the viewport still return
    // true, with values beyond -1 to 1.
    if (fDepth <= 0)
        return false;
    x = D3DXVec3Dot(&toPoint, &right) * projection._11 / fDepth;
    y = D3DXVec3Dot(&toPoint, &up) * projection._22 / fDepth;
    return true;
}

void CFXToolScene::HoverTest(POINT point, bool bDrag)
{
    if (!bDrag) {
        D3DXVECTOR3 origin, direction;
        GetPickRay(point, origin, direction);
        const FXSceneSettings::View& view = GetActiveView();
        const D3DXVECTOR3 toPivot = view.vPivot - view.Camera.GetPosition();
        // Has to be read before Pick, which overwrites the axis; the comparison then shows whether
        // the highlight changed.
        const int nAxis = m_pMoveGizmo->GetAxis();
        if (m_pMoveGizmo->Pick(origin, direction, 0.004f * D3DXVec3Length(&toPivot)) != nAxis)
            Invalidate();
        m_pRotateGizmo->ReadAxisKeys();
    } else if (m_pMoveGizmo->GetAxis() != -1 || m_pRotateGizmo->GetAxis() != -1) {
        Invalidate();
    }
    Manager().SetGizmoHover(m_pMoveGizmo->GetAxis() != -1     ? HOVER_MOVE_AXIS
                            : m_pRotateGizmo->GetAxis() != -1 ? HOVER_ROTATE_AXIS
                                                              : HOVER_NOTHING);
}

void CFXToolScene::ReleaseGizmos()
{
    // The gizmos do not exist until InitDevice has succeeded.
    if (m_pMoveGizmo)
        m_pMoveGizmo->Release();
    if (m_pRotateGizmo)
        m_pRotateGizmo->Release();
}

// Drawing

void CFXToolScene::Paint()
{
    m_pGrid->Place();
    Kernel().ProcessObjects();   // once for all viewports
    // While an effect plays, the other viewports follow in turn.
    m_nNextView = Manager().AnyPlaying() ? (m_nNextView + 1) % VIEWPORT_COUNT : m_Settings.nActive;
    // The active viewport is drawn by each paint. With viewport 3 active and an effect playing,
    // successive paints draw 0 and 3, 1 and 3, 2 and 3, then 3 alone. A redraw request adds all
    // the others, unless the active one is maximised.
    for (int i = 0; i < VIEWPORT_COUNT; ++i)
        if (i == m_Settings.nActive || ((m_bRedraw || i == m_nNextView) && !m_Settings.bMaximised))
            RenderView(i);
    Kernel().ResetDeviceStates();
    Manager().HideAll();
    m_bRedraw = false;
}

void CFXToolScene::RenderView(int n)
{
    FXSceneSettings::View& view = m_Settings.Views[n];
    // Works on the stored camera itself, so rounding from repeated turns cannot build up.
    // FitsPreset needs the cleaned axes, and the kind it may change decides the label and the
    // grid's plane below.
    view.Camera.Orthonormalize();
    if (!FitsPreset(view))
        view.nKind = FXVIEW_PERSPECTIVE;
    Kernel().GetObject(m_nCamera)->SetObjectMatrix(&view.Camera.GetMatrix());
    Manager().TurnModelsToCamera();
    const D3DXVECTOR3 toPivot = view.vPivot - view.Camera.GetPosition();
    // Filled anew for each viewport before anything is drawn, because the helpers take their size,
    // plane and facing from it.
    m_HelperView = {view.Camera, view.vPivot, D3DXVec3Length(&toPivot), view.nKind, n == m_Settings.nActive, m_BackBuffer};

    const COLORREF nColour = Manager().GetBackgroundColour();
    // A COLORREF holds red in its lowest byte, Direct3D wants it above green and blue: 0x000080FF
    // becomes 0xFF8000.
    Kernel().GetDevice()->Clear(GetRValue(nColour) << 16 | GetGValue(nColour) << 8 | GetBValue(nColour), 1, 0);
    Kernel().AddDebugText(10, 10, PRESETS[view.nKind].szName, 0xFFFFFFFF);
    Kernel().UpdateFrame();
    Kernel().PhysicsStep();
    Kernel().Render();
    DrawOverlays();
    const RECT rect = GetViewportRect(n);
    // The back buffer holds just this one viewport, so it must be shown before the next RenderView
    // clears it.
    Kernel().GetDevice()->Present(&rect);
}

void CFXToolScene::DrawOverlays()
{
    // The helpers set only the world matrix themselves, so view and projection have to be this
    // camera's. They draw without a depth test, which makes the order of the calls below the order
    // in which they cover each other.
    Kernel().SendObjectMessage(m_nCamera, OBJMSG_APPLY_CAMERA);
    Kernel().GetDevice()->BeginScene();
    m_pTripod->DrawOver();
    Manager().ForEachElement([](const CToolFXElement& element) {
        if (element.GetKeyPath())
            element.GetKeyPath()->DrawOver();
    });
    m_pMoveGizmo->DrawOver();
    m_pRotateGizmo->DrawOver();
    m_pSelectionRect->DrawOver();
    Kernel().GetDevice()->EndScene();
}
