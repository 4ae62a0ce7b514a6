/*
 * Draws one list entry into a small picture by borrowing the kernel and the scene's camera for a
 * frame. Messages set what is shown: the entry, and the vector that the arrow follows. RenderIfDue
 * then draws a frame when the timer allows it, and Render puts the camera's viewport and
 * perspective back afterwards. Neither the entry nor the vector belongs to the pane, so a new
 * message has to replace the pointer before its target goes away. Dragging turns the pane's own
 * camera about the origin or, with Control, writes the turned vector back into the generator's
 * memory.
 */
#include "ParticlePrevPaneView.h"
#include "3ddevice.h"
#include "FXToolManager.h"
#include "FXToolScene.h"
#include "PaneLink.h"
#include "ToolFXParticleElement.h"
#include "messages.h"
#include "resource.h"
#include "twcamera.h"
#include "twkernel.h"
#include "twparticle.h"
#include <algorithm>
#include <cmath>

namespace {

enum : UINT
{
    IDC_PLAY = 1003,
    IDC_STOP = 1006,
    IDC_LOOP_ON = 1007,
    IDC_PICTURE = 1010,
    IDC_LOOP_OFF = 1011,
    IDC_TIME_BAR = 1031,
    IDC_GREY = 1032,
};

constexpr int EDGE = 20;           // pixels that the controls take below and at the right
constexpr float WHEEL_STEP = 20;   // units
// A drag of 100 pixels is 170 of 1024, about 60 degrees.
constexpr float TURN = 1.7f;       // 1024ths of a turn for a pixel
constexpr float USUAL_DISTANCE = 500;

}

const MsgMap& CParticlePrevPaneView::Map()
{
    using View = CParticlePrevPaneView;
    // In a window class that gets double clicks, Windows sends the second press of a quick pair as
    // WM_LBUTTONDBLCLK. It has the same handler, so that press starts a drag too.
    static const MsgMap map{CFormView::Map,
                            {Wm<WM_SIZE, &View::OnSize>(), Wm<WM_DESTROY, &View::OnDestroy>(),
                             Message<&View::OnDeviceReset>(WM_FX_DEVICE_RESET), Message<&View::OnPreviewEntry>(WM_FX_PREVIEW_ENTRY),
                             Message<&View::OnPreviewVector>(WM_FX_PREVIEW_VECTOR),
                             Message<&View::OnParticleChanged>(WM_FX_PARTICLE_CHANGED), ::Control<&View::OnPlay>(IDC_PLAY, BN_CLICKED),
                             ::Control<&View::OnStop>(IDC_STOP, BN_CLICKED), ::Control<&View::OnLoop>(IDC_LOOP_ON, BN_CLICKED),
                             ::Control<&View::OnLoop>(IDC_LOOP_OFF, BN_CLICKED), Wm<WM_VSCROLL, &View::OnVScroll>(),
                             Wm<WM_LBUTTONDOWN, &View::OnLButtonDown>(), Wm<WM_LBUTTONDBLCLK, &View::OnLButtonDown>(),
                             Wm<WM_LBUTTONUP, &View::OnLButtonUp>(), Wm<WM_CAPTURECHANGED, &View::OnCaptureChanged>(),
                             Wm<WM_MOUSEMOVE, &View::OnMouseMove>(), Wm<WM_MOUSEWHEEL, &View::OnMouseWheel>()}};
    return map;
}

CParticlePrevPaneView::CParticlePrevPaneView() : CFormView(IDD_PARTICLE_PREVIEW) { m_Camera.SetPosition(0, 0, -USUAL_DISTANCE); }
CParticlePrevPaneView::~CParticlePrevPaneView() = default;

void CParticlePrevPaneView::OnInitialUpdate()
{
    constexpr DWORD nStyle = WS_CHILD | WS_VISIBLE;
    constexpr RECT none = {0, 0, 0, 0};
    CFormView::OnInitialUpdate();
    // The controls may be created only once, however often the view is initialised. The flag also
    // opens OnSize, which has nothing to move before.
    if (std::exchange(m_bSetUp, true))
        return;
    m_Picture.Create("", nStyle | WS_DISABLED, none, this, IDC_PICTURE);   // the mouse is the pane's
    m_TimeBar.Create(nStyle | TBS_NOTICKS | WS_DISABLED, none, this, IDC_TIME_BAR);
    m_Grey.Create(nStyle | TBS_NOTICKS | TBS_VERT, none, this, IDC_GREY);
    m_Grey.SetRange(0, 255);
    CImageList play, loop;
    play.Create(IDB_PLAY);
    loop.Create(IDB_LOOP);
    // Play and Stop share one place and one bitmap, as do the two loop buttons; which of a pair is
    // seen is decided by ShowWindow.
    const auto createButton = [&](CButton& button, UINT nID, const CImageList& images, int nImage) {
        button.Create("", nStyle, none, this, nID);
        button.SetImages(images, nImage);
    };
    createButton(m_Play, IDC_PLAY, play, 0);
    createButton(m_Stop, IDC_STOP, play, 1);
    createButton(m_LoopOn, IDC_LOOP_ON, loop, 0);
    createButton(m_LoopOff, IDC_LOOP_OFF, loop, 1);
    m_Timer.Start();
    // All four buttons were created visible. Showing "no entry" hides one of each pair and
    // disables the others.
    OnPreviewEntry(0, 0);
    RECT client;
    GetClientRect(&client);
    // Sizes that arrived before the set-up were ignored, so the first layout is made by hand.
    OnSize(SIZE_RESTORED, client.right, client.bottom);
}

void CParticlePrevPaneView::OnDestroy()
{
    // The surface draws into the picture's window, which still exists at this point, before the
    // base class goes on.
    m_Surface.Release();
    m_pArrow.reset();
    CFormView::OnDestroy();
}

SIZE CParticlePrevPaneView::GetPictureSize() const
{
    RECT client;
    GetClientRect(&client);
    // A pane narrower or lower than EDGE gives 0 and not a negative size.
    return {std::max<LONG>(0, client.right - EDGE), std::max<LONG>(0, client.bottom - EDGE)};
}

void CParticlePrevPaneView::OnSize(UINT nType, int cx, int cy)
{
    CFormView::OnSize(nType, cx, cy);
    if (!m_bSetUp)
        return;
    // The layout always fits the pane, so the form never needs scroll bars.
    SetScrollSizes(MM_TEXT, {0, 0});
    // A client area of 300 by 200 gives a picture of 280 by 180, buttons at x 0 and 20 below it, a
    // time bar from 40 that is 260 wide, and the grey slider at x 280.
    const SIZE picture = GetPictureSize();
    m_Picture.MoveWindow(0, 0, picture.cx, picture.cy);
    for (CButton* pButton : {&m_Play, &m_Stop})
        pButton->MoveWindow(0, picture.cy, EDGE, EDGE);
    for (CButton* pButton : {&m_LoopOn, &m_LoopOff})
        pButton->MoveWindow(EDGE, picture.cy, EDGE, EDGE);
    m_TimeBar.MoveWindow(2 * EDGE, picture.cy, std::max(0, cx - 2 * EDGE), EDGE);
    m_Grey.MoveWindow(picture.cx, 0, EDGE, picture.cy);
    // The surface has the size of the picture, so it is made again with each new size.
    OnDeviceReset(0, 0);
}

LRESULT CParticlePrevPaneView::OnDeviceReset(WPARAM, LPARAM)
{
    const SIZE picture = GetPictureSize();
    if (!m_Surface.Create(m_Picture.m_hWnd, picture.cx, picture.cy))
        ShowMessage("미리보기를 할 수 없습니다.");
    return 0;
}

// Entry

LRESULT CParticlePrevPaneView::OnPreviewEntry(WPARAM pEntry, LPARAM)
{
    // The old entry may have been deleted from the list in the meantime. IsListEntry is asked
    // about the pointer before anything is called through it.
    if (m_pEntry && Manager().IsListEntry(m_pEntry))
        m_pEntry->Hide();
    m_pEntry = reinterpret_cast<CToolFXElement*>(pEntry);
    m_bStopped = false;
    m_TimeBar.SetRange(0, 1);
    m_TimeBar.SetPos(0);
    // Looping is kept in the entry itself. It starts switched off, to match the loop buttons set
    // below.
    if (m_pEntry)
        m_pEntry->m_bRecreate = false;
    m_LoopOn.ShowWindow(SW_SHOW);
    m_LoopOff.ShowWindow(SW_HIDE);
    ShowPlaying(false);
    for (CButton* pButton : {&m_Play, &m_LoopOn, &m_LoopOff})
        pButton->EnableWindow(m_pEntry != nullptr);
    OnParticleChanged(0, 0);
    return 0;
}

void CParticlePrevPaneView::ShowPlaying(bool bPlaying)
{
    m_Play.ShowWindow(bPlaying ? SW_HIDE : SW_SHOW);
    m_Stop.ShowWindow(bPlaying ? SW_SHOW : SW_HIDE);
    for (CButton* pButton : {&m_LoopOn, &m_LoopOff})
        pButton->EnableWindow(m_pEntry != nullptr);
}

LRESULT CParticlePrevPaneView::OnParticleChanged(WPARAM, LPARAM)
{
    if (m_pEntry && m_pEntry->IsInstanceAlive())
        m_bStopped = false;   // it was made anew, and plays
    // The cast gives null for no entry and for meshes and lights, which leave the bar's range
    // alone. The length is at least 1, so the range is never empty.
    const auto* pParticle = dynamic_cast<const CToolFXParticleElement*>(m_pEntry);
    if (pParticle && pParticle->GetGroup())
        m_TimeBar.SetRange(0, std::max(1, pParticle->GetGroup()->GetPassLength()));
    return 0;
}

void CParticlePrevPaneView::OnPlay()
{
    if (!m_pEntry)
        return;
    // Render skips a stopped entry, so the flag has to go before the new instance can be seen.
    m_bStopped = false;
    m_pEntry->RecreateInstance();
    ShowPlaying(true);
}

void CParticlePrevPaneView::OnStop()
{
    // The flag alone takes meshes and lights out of the picture. A particle must lose its instance
    // as well, or UpdateTimeBar would find it alive and bring the Stop button back.
    m_bStopped = true;
    if (m_pEntry && m_pEntry->GetType() == FX_ELEMENT_PARTICLE)
        m_pEntry->DeleteInstance();
    ShowPlaying(false);
}

void CParticlePrevPaneView::OnLoop(UINT nButton)
{
    // IDC_LOOP_ON is the button seen while looping is off; pressing it switches looping on and
    // shows the other.
    const bool bLoop = nButton == IDC_LOOP_ON;
    if (m_pEntry)
        m_pEntry->m_bRecreate = bLoop;
    m_LoopOn.ShowWindow(bLoop ? SW_HIDE : SW_SHOW);
    m_LoopOff.ShowWindow(bLoop ? SW_SHOW : SW_HIDE);
}

void CParticlePrevPaneView::OnVScroll(UINT nCode, int nPosition, CWnd* pBar)
{
    CFormView::OnVScroll(nCode, nPosition, pBar);
    // The slider only passes its value to the manager; Render reads it from there for the
    // background.
    if (pBar == &m_Grey)
        Manager().SetPreviewOption(m_Grey.GetPos());
}

LRESULT CParticlePrevPaneView::OnPreviewVector(WPARAM pVector, LPARAM)
{
    m_pVector = reinterpret_cast<float*>(pVector);
    if (!m_pVector)
        return 0;
    // The up vector must not run along the front, or no sideways axis could be found. For (0, 1,
    // 0) the test is 1 > 0 and z is up; for (1, 1, 0) it is 1 > 1, which fails, and y stays up.
    const D3DXVECTOR3 front(m_pVector),
        up = std::fabs(front.y) > std::fabs(front.x) + std::fabs(front.z) ? D3DXVECTOR3(0, 0, 1) : D3DXVECTOR3(0, 1, 0);
    m_Vector.Reset();
    m_Vector.LookAt(front, &up);
    return 0;
}

// Drawing

bool CParticlePrevPaneView::IsDrawn() const
{
    // Render uses the scene's camera without a check of its own, so it may be called only when
    // this holds.
    return m_Surface.IsValid() && Kernel().IsInitialized() && Manager().GetScene() && IsWindowVisible();
}

void CParticlePrevPaneView::RenderIfDue()
{
    if (IsDrawn() && m_Timer.IsFrameDue())
        Render();
}

void CParticlePrevPaneView::Render()
{
    constexpr float fFieldOfView = D3DX_PI / 4, fNearest = 1, fFarthest = 2000;
    CTwCamera& camera = *Kernel().GetCamera(Manager().GetScene()->GetCamera());
    const D3DVIEWPORT9 savedViewport = camera.GetViewport();
    const float fSavedView = camera.GetFOVLogic(), fSavedNear = camera.GetNearZ(), fSavedFar = camera.GetFarZ();
    const SIZE picture = GetPictureSize();
    const D3DXVECTOR3 place = m_Camera.GetPosition();
    const float fDistance = D3DXVec3Length(&place);
    if (!m_pArrow)
        m_pArrow = std::make_unique<CDirectionArrow>();

    m_Surface.Begin();
    // The viewport comes first, since the perspective takes its proportions from it.
    camera.SetViewport({0, 0, DWORD(picture.cx), DWORD(picture.cy), 0, 1});
    camera.SetPerspective(fNearest, fFarthest, fFieldOfView);
    camera.SetObjectMatrix(&m_Camera.GetMatrix());
    Manager().SendToGenerator(WM_FX_SHOW_ALL_EMITTERS, 0);
    if (m_pVector) {
        // The size grows with the camera's distance, so the arrow looks equally large from
        // anywhere: about 14.3 units at 500.
        m_pArrow->SetSize(0.028571429f * fDistance);
        m_pArrow->Place(&m_Vector.GetMatrix());
    }
    if (m_pEntry && !m_bStopped) {
        m_pEntry->Show();
        m_pEntry->Process(0, 0);
    }
    // RenderFrame draws the kernel's objects, so the project's background object is switched off
    // for this frame. An index of -1 means there is none.
    CTwObject* pBackground = Manager().GetBackgroundObject() == -1 ? nullptr : Kernel().GetObject(Manager().GetBackgroundObject());
    if (pBackground)
        pBackground->SetEnable(false);
    const int nGrey = Manager().GetPreviewOption();
    if (m_Grey.GetPos() != nGrey)
        m_Grey.SetPos(nGrey);   // another project
    // One value fills red, green and blue: 128 gives 0xFF808080. It has to stay within 0 to 255,
    // or it would spill into the next channel.
    Kernel().GetDevice()->Clear(0xFF000000 | nGrey << 16 | nGrey << 8 | nGrey, 1, 0);
    Kernel().RenderFrame();
    m_Surface.End();
    // Hidden again at once, so that the entry does not turn up in other views of the same kernel.
    if (m_pEntry)
        m_pEntry->Hide();
    Kernel().ResetDeviceStates();

    if (pBackground)
        pBackground->SetEnable(true);
    camera.SetViewport(savedViewport);
    camera.SetPerspective(fSavedNear, fSavedFar, fSavedView);   // takes the viewport's proportions
    Manager().SendToGenerator(WM_FX_SHOW_ALL_EMITTERS, 1);
    UpdateTimeBar();
}

void CParticlePrevPaneView::UpdateTimeBar()
{
    if (!m_pEntry || m_pEntry->GetType() != FX_ELEMENT_PARTICLE)
        return;
    const bool bAlive = m_pEntry->IsInstanceAlive();
    if (bAlive)
        m_TimeBar.SetPos(Kernel().GetParticleFrame(m_pEntry->GetParticleIndex()));
    // A particle that ends by itself brings Play back, and one that is made anew brings Stop.
    // Visibility can stand for the state here because Render runs only while the pane itself is
    // visible.
    if (bAlive != m_Stop.IsWindowVisible())
        ShowPlaying(bAlive);
}

// Mouse

void CParticlePrevPaneView::OnLButtonDown(UINT, POINT point)
{
    // Windows sends the wheel to the window with the focus. The capture keeps the moves coming
    // outside the pane; losing it, by release or to another window, ends the drag in
    // OnCaptureChanged.
    SetFocus();
    SetCapture();
    m_bDragging = true;
    m_Last = point;
}

void CParticlePrevPaneView::OnMouseMove(UINT nFlags, POINT point)
{
    CFormView::OnMouseMove(nFlags, point);
    if (!m_bDragging)
        return;
    const float fYaw = TURN * float(point.x - m_Last.x), fPitch = TURN * float(point.y - m_Last.y);
    // Each move counts from the one before, so the turns add up over the drag.
    m_Last = point;
    if (!(nFlags & MK_CONTROL)) {
        m_Camera = TurnAbout(m_Camera, {0, 0, 0}, fYaw, fPitch);
    } else if (m_pVector && m_pEntry) {
        // The vector turns by whole 1024ths: 10 pixels give 17.
        m_Vector.RotateYawMatrix(int(fYaw));
        m_Vector.RotatePitchMatrix(int(-fPitch));
        const float front[] = {m_Vector.m_ZVector.x, m_Vector.m_ZVector.y, m_Vector.m_ZVector.z};
        // The generator's own floats are written before it is told, so it finds the new vector
        // there.
        std::copy_n(front, 3, m_pVector);
        Manager().SendToGenerator(WM_FX_VECTOR_EDITED);
    }
}

bool CParticlePrevPaneView::OnMouseWheel(UINT, int nDelta, POINT)
{
    const D3DXVECTOR3 place = m_Camera.GetPosition(), front(m_Camera.m_ZVector.x, m_Camera.m_ZVector.y, m_Camera.m_ZVector.z);
    const D3DXVECTOR3 moved = place + front * (nDelta > 0 ? WHEEL_STEP : -WHEEL_STEP);
    // The product is the place along the line of sight, negative before the origin. From 500 away
    // a step gives -480 and is taken; from 40 away it would give -20, and the camera stays.
    if (D3DXVec3Dot(&moved, &front) < -WHEEL_STEP)   // it stays before the origin, about which it turns
        m_Camera.SetPosition(moved.x, moved.y, moved.z);
    return true;
}
