// The camera's editor: stations of event cameras are added, tried out and changed with the pads.
#include "QmCameraObject.h"
#include "QmGame.h"
#include "QmInput.h"
#include "QmInterfaceManager.h"
#include "QmMenuManager.h"
#include "TwUiDrawView.h"
#include "TwUiFont.h"
#include "twcamera.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <cstdio>
#include <string>

namespace {

constexpr int bothPads = -1, deleteButton = 2, tenStepsButton = 5;
const char* const AttachName[] = {"Non", "Player", "Player2", "Guardian", "Air", "Name"};
constexpr int lastAttach = int(std::size(AttachName)) - 1, lastEasing = 3;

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
constexpr int PlaceInLine[COLUMN_COUNT] = {0, 5, 16, 27, 38, 51, 68, 79};

const struct
{
    int nSequence;
    const char* szName;
} SequenceName[] = {{100, "OrbSpark Water"}, {101, "OrbSpark Fire"},    {102, "OrbSpark Earth"},  {103, "OrbSpark Soul"},
                    {104, "OrbSpark Wind"},  {105, "OrbSpark Light 1"}, {106, "OrbSpark Light 2"}};

int Held(int nButton) { return CQmInput::GetInstance()->GetButton(bothPads, nButton); }
bool IsPressed(int nButton) { return Held(nButton) == 1; }

/// At the press, and again and again after a while.
bool IsRepeated(int nButton)
{
    constexpr int pause = 40, interval = 10;
    const int held = Held(nButton);
    return held == 1 || (held > pause && held % interval == 0);
}

D3DXVECTOR3 FrontOf(const CTwCross& frame) { return D3DXVECTOR3(frame.m_ZVector.x, frame.m_ZVector.y, frame.m_ZVector.z); }

void ChangeAttach(EventCamStatus& status, int nAttach)
{
    if (status.nAttach == 0) {
        status.vStoredView = status.vView;
        status.vView = {0, 0, 0};
    } else if (nAttach == 0) {
        status.vView = status.vStoredView;
    }
    status.nAttach = nAttach;
}

}

void CQmCameraObject::Edit()
{
    if (CQmInterfaceManager::GetInstance()->GetMenuManager()->GetTopScreenID() == 0)
        return;
    CQmEventCamera& camera = *m_pEventCamera;
    if (camera.GetTest()) {
        if (IsPressed(BUTTON_BACK))
            camera.SetTest(false);
        return;
    }
    if (IsPressed(BUTTON_CONFIRM))
        camera.AddStatus();
    if (IsPressed(deleteButton) && GetEditedStatus()) {
        camera.DeleteStatus(m_nEditStatus);
        m_nEditStatus--;
        PreviewStatus();
    }
    if (IsPressed(BUTTON_BACK)) {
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
    const bool exists = m_nEditStatus >= 0 && m_nEditStatus < m_pEventCamera->GetStatusCount();
    return exists ? &m_pEventCamera->GetStatus(m_nEditStatus) : nullptr;
}

/// The status that is left takes the view to which the camera has been moved.
void CQmCameraObject::SelectStatus(int nStatus)
{
    if (EventCamStatus* pStatus = GetEditedStatus()) {
        const CTwCross& frame = m_pEventCamera->GetWorkFrame();
        pStatus->vEye = frame.GetPosition();
        pStatus->vView = FrontOf(frame);
    }
    m_nEditStatus = std::clamp(nStatus, -1, m_pEventCamera->GetStatusCount());
    PreviewStatus();
}

void CQmCameraObject::PreviewStatus()
{
    const EventCamStatus* pStatus = GetEditedStatus();
    if (!pStatus)
        return;
    D3DXVECTOR3 aim = pStatus->vEye;
    if (pStatus->nAttach != 0 && !m_pTargetProvider->GetPosition(pStatus->nAttach, &aim))
        return;
    CTwCross frame;
    frame.SetPosition(pStatus->vEye.x, pStatus->vEye.y, pStatus->vEye.z);
    frame.LookAt(aim + pStatus->vView, nullptr);
    m_pEventCamera->GetWorkFrame() = frame;
}

/// On the line of the sequence to another one, on the others to another column.
void CQmCameraObject::MoveSideways(int nDelta)
{
    const bool tenSteps = Held(tenStepsButton) != 0;
    if (m_nEditStatus < 0)
        m_pEventCamera->ChangeSequence(tenSteps ? 10 * nDelta : nDelta);
    else if (!tenSteps)
        m_nEditColumn = std::clamp(m_nEditColumn + nDelta, 0, COLUMN_COUNT - 1);
}

void CQmCameraObject::ChangeValue(int nDelta)
{
    EventCamStatus* pStatus = GetEditedStatus();
    if (!pStatus)
        return;
    switch (m_nEditColumn) {
    case COLUMN_DURATION:
        pStatus->nDuration = std::max(pStatus->nDuration + nDelta, 0);
        break;
    case COLUMN_EASING:
        pStatus->nEasing = std::clamp(pStatus->nEasing + nDelta, 0, lastEasing);
        break;
    case COLUMN_FOV:
        pStatus->fFOV = std::max(pStatus->fFOV + nDelta * 0.1f, 0.1f);
        break;
    case COLUMN_SWAY:
        pStatus->fSway = std::max(pStatus->fSway + nDelta, 0.0f);
        break;
    case COLUMN_ATTACH:
        ChangeAttach(*pStatus, std::clamp(pStatus->nAttach + nDelta, 0, lastAttach));
        PreviewStatus();
        break;
    case COLUMN_DOF:
        pStatus->nDOF = std::max(pStatus->nDOF + nDelta, 0);
        break;
    case COLUMN_ROLL:
        pStatus->fRoll = std::max(pStatus->fRoll + nDelta * 0.5f, 0.0f);
        break;
    }
}

void CQmCameraObject::DrawEditor()
{
    constexpr int left = 50, bottom = 624, lineHeight = 32;
    if (!g_pUiFont)
        return;
    CQmEventCamera& camera = *m_pEventCamera;
    const int count = camera.GetStatusCount(), sequence = camera.GetCurrentSequence();
    int y = bottom - lineHeight * count;
    const auto draw = [&](const char* szLine) {
        g_pUiFont->DrawText(left, y, -1, -1, (std::string("@(reset)@(scale=0.8,0.8)") + szLine).c_str(), 1);   // a line fits the screen
        y += lineHeight;
    };
    draw("X:Delete, L-RTrigger:Change value, B:Test, Test cancel");

    char line[256];
    const bool blinks = camera.GetTest() && GetFrameCount() % 40 < 20;
    const auto name =
        std::find_if(std::begin(SequenceName), std::end(SequenceName), [=](const auto& s) { return s.nSequence == sequence; });
    const bool named = name != std::end(SequenceName);
    snprintf(line, sizeof line, "%cSeqIndex: %3d%s%s%s", m_nEditStatus < 0 ? '>' : ' ', sequence, blinks ? " Play" : "", named ? "  " : "",
             named ? name->szName : "");
    draw(line);

    for (int i = 0; i < count; i++) {
        const EventCamStatus& status = camera.GetStatus(i);
        const bool known = TwAssert(status.nAttach >= 0 && status.nAttach <= lastAttach, "nType >= 0 && nType < CAM_ATTACH_NUM");
        snprintf(line, sizeof line, " %3d, Dur: %4d, Accel: %2d, FOV: %1.2f, Sway: %3.1f, T: %12s, DOF: %4d, ROLL: %1.2f, ", i,
                 status.nDuration, status.nEasing, status.fFOV, status.fSway, known ? AttachName[status.nAttach] : "", status.nDOF,
                 status.fRoll);
        if (i == m_nEditStatus)
            line[PlaceInLine[m_nEditColumn]] = '>';
        draw(line);
    }
    if (m_nEditStatus >= count)
        draw("Press A to add");
}
