// The camera's editor: stations of event cameras are added, tried out and changed with the pads.
#include "QmCameraObject.h"
#include "QmGame.h"
#include "QmInput.h"
#include "QmVector.h"
#include "TwUiDrawView.h"
#include "TwUiFont.h"
#include "twcamera.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <cstdio>
#include <string>

namespace {

constexpr int BOTH_PADS = -1, DELETE_BUTTON = 2, TEN_STEPS_BUTTON = 5;
const char* const ATTACH_NAME[] = {"Non", "Player", "Player2", "Guardian", "Air", "Name"};
constexpr int LAST_ATTACH = int(std::size(ATTACH_NAME)) - 1, LAST_EASING = 3;

enum Column
{
    COLUMN_NUMBER,
    COLUMN_DURATION,
    COLUMN_EASING,
    COLUMN_FOV,
    COLUMN_SWAY,
    COLUMN_ATTACH,
    COLUMN_DOF,
    COLUMN_ROLL,
    COLUMN_COUNT
};
constexpr int PLACE_IN_LINE[COLUMN_COUNT] = {0, 5, 16, 27, 38, 51, 68, 79};

const struct
{
    int nSequence;
    const char* szName;
} SEQUENCE_NAME[] = {{100, "OrbSpark Water"}, {101, "OrbSpark Fire"},    {102, "OrbSpark Earth"},  {103, "OrbSpark Soul"},
                     {104, "OrbSpark Wind"},  {105, "OrbSpark Light 1"}, {106, "OrbSpark Light 2"}};

int Held(int nButton) { return CQmInput::GetInstance()->GetButton(BOTH_PADS, nButton); }
bool IsPressed(int nButton) { return Held(nButton) == 1; }

/// Whether a button acts now: when it is pressed and, while it is held, again and again after a moment.
bool IsRepeated(int nButton)
{
    constexpr int nPause = 40, nInterval = 10;
    const int nHeld = Held(nButton);
    return nHeld == 1 || (nHeld > nPause && nHeld % nInterval == 0);
}

void ChangeAttach(EventCamStatus& status, int nAttach)
{
    if (status.nAttach == 0) {
        status.vStoredView = status.vView;
        status.vView = {0, 0, 0};
    } else if (nAttach == 0 && D3DXVec3Length(&status.vStoredView) > 0) {   // the file doesn't keep it
        status.vView = status.vStoredView;
    }
    status.nAttach = nAttach;
}

}

void CQmCameraObject::Edit()
{
    CQmEventCamera& camera = *m_pEventCamera;
    if (camera.GetTest()) {
        if (IsPressed(BUTTON_BACK))
            camera.SetTest(false);
        return;
    }
    if (IsPressed(BUTTON_CONFIRM)) {
        camera.AddStatus();
        if (GetEditedStatus())   // the new one has the view now; the one before it keeps its own
            m_nEditStatus = camera.GetStatusCount() - 1;
        m_bViewMoved = false;
        m_bFlightsChanged = true;
    }
    if (IsPressed(DELETE_BUTTON) && GetEditedStatus()) {
        m_bFlightsChanged = true;
        camera.DeleteStatus(m_nEditStatus);
        --m_nEditStatus;
        PreviewStatus();
    }
    if (IsPressed(BUTTON_BACK)) {
        KeepView();
        camera.SetTest(true);
        m_nEditStatus = -1;
        camera.Replay();
    }
    if (IsPressed(BUTTON_LEFT))
        MoveSideways(-1);
    if (IsPressed(BUTTON_RIGHT))
        MoveSideways(1);
    if (IsPressed(BUTTON_UP))
        SelectStatus(m_nEditStatus - 1);
    if (IsPressed(BUTTON_DOWN))
        SelectStatus(m_nEditStatus + 1);
    if (IsRepeated(BUTTON_ZOOM_IN))
        ChangeValue(-1);
    if (IsRepeated(BUTTON_ZOOM_OUT))
        ChangeValue(1);
    if (const EventCamStatus* pStatus = GetEditedStatus()) {
        GetEngineCamera()->SetFOVLogic(pStatus->fFOV);
        camera.SetSway(pStatus->fSway);
    }
}

EventCamStatus* CQmCameraObject::GetEditedStatus()
{
    const bool bExists = m_nEditStatus >= 0 && m_nEditStatus < m_pEventCamera->GetStatusCount();
    return bExists ? &m_pEventCamera->GetStatus(m_nEditStatus) : nullptr;
}

/// The selected status takes the view to which the camera has been moved.
void CQmCameraObject::KeepView()
{
    EventCamStatus* pStatus = m_bViewMoved && GetEditMode() ? GetEditedStatus() : nullptr;
    if (!pStatus)
        return;
    const CTwCross& frame = m_pEventCamera->GetWorkFrame();
    pStatus->vEye = frame.GetPosition();
    pStatus->vView = Axis(frame.m_ZVector);
    m_bViewMoved = false;
    m_bFlightsChanged = true;
}

void CQmCameraObject::SelectStatus(int nStatus)
{
    KeepView();
    m_nEditStatus = std::clamp(nStatus, -1, m_pEventCamera->GetStatusCount());
    PreviewStatus();
}

void CQmCameraObject::PreviewStatus()
{
    m_bViewMoved = false;
    const EventCamStatus* pStatus = GetEditedStatus();
    D3DXVECTOR3 hero;
    if (pStatus && (pStatus->nAttach == 0 || m_pTargetProvider->GetPosition(pStatus->nAttach, &hero)))
        m_pEventCamera->Place(*pStatus);
}

/// A step to the side: on the top line to another sequence, on the lines below to another column.
void CQmCameraObject::MoveSideways(int nDelta)
{
    const bool bTenSteps = Held(TEN_STEPS_BUTTON) != 0;
    if (m_nEditStatus < 0)
        m_pEventCamera->ChangeSequence(bTenSteps ? 10 * nDelta : nDelta);
    else if (!bTenSteps)
        m_nEditColumn = std::clamp(m_nEditColumn + nDelta, 0, COLUMN_COUNT - 1);
}

void CQmCameraObject::ChangeValue(int nDelta)
{
    EventCamStatus* pStatus = GetEditedStatus();
    if (!pStatus)
        return;
    KeepView();
    m_bFlightsChanged = true;
    switch (m_nEditColumn) {
    case COLUMN_DURATION:
        pStatus->nDuration = std::max(pStatus->nDuration + nDelta, 0);
        break;
    case COLUMN_EASING:
        pStatus->nEasing = std::clamp(pStatus->nEasing + nDelta, 0, LAST_EASING);
        break;
    case COLUMN_FOV:
        pStatus->fFOV = std::max(pStatus->fFOV + nDelta * 0.1f, 0.1f);
        break;
    case COLUMN_SWAY:
        pStatus->fSway = std::max(pStatus->fSway + nDelta, 0.0f);
        break;
    case COLUMN_ATTACH:
        ChangeAttach(*pStatus, std::clamp(pStatus->nAttach + nDelta, 0, LAST_ATTACH));
        PreviewStatus();
        break;
    case COLUMN_DOF:
        pStatus->nDOF = std::max(pStatus->nDOF + nDelta, 0);
        break;
    case COLUMN_ROLL:
        pStatus->fRoll = std::max(pStatus->fRoll + nDelta * 0.5f, 0.0f);
        PreviewStatus();
        break;
    }
}

void CQmCameraObject::DrawEditor()
{
    constexpr int nLeft = 50, nBottom = 624, nLineHeight = 32;
    if (!g_pUiFont)
        return;
    CQmEventCamera& camera = *m_pEventCamera;
    const int nCount = camera.GetStatusCount(), nSequence = camera.GetCurrentSequence();
    int y = nBottom - nLineHeight * nCount;
    const auto draw = [&](const char* szLine) {
        g_pUiFont->DrawText(nLeft, y, -1, -1, (std::string("@(reset)@(scale=0.8,0.8)") + szLine).c_str(), 1);   // a line fits the screen
        y += nLineHeight;
    };
    draw("X:Delete, L-RTrigger:Change value, B:Test, Test cancel");

    char szBuffer[256];
    const bool bBlinks = camera.GetTest() && GetFrameCount() % 40 < 20;
    const auto pName =
        std::find_if(std::begin(SEQUENCE_NAME), std::end(SEQUENCE_NAME), [=](const auto& s) { return s.nSequence == nSequence; });
    const bool bNamed = pName != std::end(SEQUENCE_NAME);
    snprintf(szBuffer, sizeof szBuffer, "%cSeqIndex: %3d%s%s%s", m_nEditStatus < 0 ? '>' : ' ', nSequence, bBlinks ? " Play" : "",
             bNamed ? "  " : "", bNamed ? pName->szName : "");
    draw(szBuffer);

    for (int i = 0; i < nCount; ++i) {
        const EventCamStatus& status = camera.GetStatus(i);
        const bool bKnown = TwAssert(status.nAttach >= 0 && status.nAttach <= LAST_ATTACH, "nType >= 0 && nType < CAM_ATTACH_NUM");
        snprintf(szBuffer, sizeof szBuffer, " %3d, Dur: %4d, Accel: %2d, FOV: %1.2f, Sway: %3.1f, T: %12s, DOF: %4d, ROLL: %1.2f, ", i,
                 status.nDuration, status.nEasing, status.fFOV, status.fSway, bKnown ? ATTACH_NAME[status.nAttach] : "", status.nDOF,
                 status.fRoll);
        if (i == m_nEditStatus)
            szBuffer[PLACE_IN_LINE[m_nEditColumn]] = '>';
        draw(szBuffer);
    }
    if (m_nEditStatus >= nCount)
        draw("Press A to add");
}
