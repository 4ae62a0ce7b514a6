#include "QmEventCamera.h"
#include "QmFrameTimer.h"
#include "QmUtility.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "wintime.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr int RESERVED_WORDS = 124;   // the first two hold sway and easing
constexpr DWORD STATUS_SIZE = 44 + RESERVED_WORDS * 4;

/// Calls the function with each value of a status, in the order of the file.
template <class Status, class Function>
void ForEachValue(Status& status, Function function)
{
    for (auto* pVector : {&status.vEye, &status.vView}) {
        function(pVector->x);
        function(pVector->y);
        function(pVector->z);
    }
    function(status.nDuration);
    function(status.fFOV);
    function(status.nAttach);
    function(status.nDOF);
    function(status.fRoll);
    function(status.fSway);
    function(status.nEasing);
}

void WriteStatus(CTwDataStream& stream, const EventCamStatus& status)
{
    ForEachValue(status, [&](const auto& value) { stream.WriteValue(value); });
    const DWORD zeros[RESERVED_WORDS - 2] = {};
    stream.Write(zeros, sizeof zeros, sizeof(DWORD));
}

bool ReadStatus(CTwDataStream& stream, EventCamStatus& status)
{
    if (stream.GetLeft() < STATUS_SIZE)
        return false;
    ForEachValue(status, [&](auto& value) { stream.ReadValue(value); });
    stream.Seek((RESERVED_WORDS - 2) * 4, 1);
    return true;
}

/// The share, from 0 to 1, of the way to the next station that is done after k of d updates.
float GetShare(int nEasing, int k, int d)
{
    enum
    {
        EVEN,
        EASE_IN,
        EASE_OUT,
        CUT
    };
    if (d <= 0)
        return 1;
    const float fSum = float(d) * (float(d) + 1);   // twice the sum of 1 to d
    switch (nEasing) {
    case EVEN:
        return float(k + 1) / d;
    case EASE_IN:
        return float(k) * (k + 1) / fSum;
    case EASE_OUT:
        return 1 - float(d - k) * (d - k + 1) / fSum;
    case CUT:
        return k + 1 < d ? 0 : 1;
    }
    return 0;
}

}

bool CQmEventCamera::Load(const char* szPath)
{
    CTwFileStream stream(szPath);
    int nSequences = 0;
    std::vector<Sequence> loaded(EVENT_CAM_MAX);
    bool bGood = stream.IsValid() && stream.ReadValue(nSequences) && nSequences > 0 && nSequences <= EVENT_CAM_MAX;
    for (int i = 0; i < nSequences && bGood; ++i) {
        int nStatuses = 0;
        bGood = stream.ReadValue(nStatuses) && nStatuses >= 0 && DWORD(nStatuses) <= stream.GetLeft() / STATUS_SIZE;
        loaded[i].resize(bGood ? nStatuses : 0);
        for (EventCamStatus& status : loaded[i])
            bGood = bGood && ReadStatus(stream, status);
    }
    if (!bGood) {   // a rest is left of a longer file over which some were written
        TwTellFile("Camera file load fail: %s", szPath);
        return false;
    }
    std::move(loaded.begin(), loaded.end(), m_Sequence);
    m_bPlaying = false;
    return true;
}

bool CQmEventCamera::Save(const char* szPath)
{
    const bool bSaved = TwSaveStream(szPath, [this](CTwDataStream& stream) {
        stream.WriteValue(int(EVENT_CAM_MAX));
        for (const Sequence& sequence : m_Sequence) {
            stream.WriteValue(int(sequence.size()));
            for (const EventCamStatus& status : sequence)
                WriteStatus(stream, status);
        }
    });
    return TwAssert(bSaved, "0 && \"Camera file save fail\"");
}

void CQmEventCamera::SetSequence(int n, const std::vector<EventCamStatus>& statuses) { GetSequence(n) = statuses; }

std::vector<EventCamStatus>& CQmEventCamera::GetSequence(int n)
{
    if (n == -1 || !TwAssert(n >= 0 && n < EVENT_CAM_MAX, "nIndex >= 0 && nIndex < m_nNumSeq"))
        return m_Spare;
    return m_Sequence[n];
}

void CQmEventCamera::ChangeSequence(int nDelta)
{
    TwAssert(nDelta != 0, "0");
    m_nCurSeq = std::clamp(m_nCurSeq + nDelta, 0, EVENT_CAM_MAX - 1);
}

EventCamStatus& CQmEventCamera::GetStatus(int i)
{
    static EventCamStatus none;
    Sequence& sequence = GetSequence(m_nCurSeq);
    const bool bExists =
        TwAssert(i >= 0 && i < int(sequence.size()), "nIndex >= 0 && nIndex < (int)m_pSeqInfo[m_nCurSeq].vecStatus.size()");
    return bExists ? sequence[i] : none = {};
}

void CQmEventCamera::AddStatus()
{
    EventCamStatus status;
    status.vEye = m_Output.GetPosition();
    status.vView = {m_Output.m_ZVector.x, m_Output.m_ZVector.y, m_Output.m_ZVector.z};
    GetSequence(m_nCurSeq).push_back(status);
}

void CQmEventCamera::DeleteStatus(int i)
{
    Sequence& sequence = GetSequence(m_nCurSeq);
    if (i >= 0 && i < int(sequence.size()))
        sequence.erase(sequence.begin() + i);
}

void CQmEventCamera::SetEditMode(bool bEdit)
{
    m_bEditMode = bEdit;
    m_bTest = false;
}

int CQmEventCamera::Play(int nSequence)
{
    if (!HasStatus(nSequence)) {
        TwDebugPrint("Camera isn't ready\n");
        return 0;
    }
    m_nCurSeq = nSequence;
    m_nCurStatus = m_nCount = 0;
    m_bPlaying = true;
    Place(GetSequence(nSequence).front());
    m_Output = m_Frame;
    return 1;
}

void CQmEventCamera::SetFrame(int nFrame)
{
    const Sequence& sequence = GetSequence(m_nCurSeq);
    m_nCurStatus = 0;
    m_nCount = std::max(nFrame, 0);
    while (m_nCurStatus + 1 < int(sequence.size()) && m_nCount >= std::max(sequence[m_nCurStatus].nDuration, 0))
        m_nCount -= std::max(sequence[m_nCurStatus++].nDuration, 0);
    m_bPlaying = !sequence.empty();
}

int CQmEventCamera::GetFrame() const
{
    const Sequence& sequence = m_nCurSeq == -1 ? m_Spare : m_Sequence[m_nCurSeq];
    int nFrame = m_nCount;
    for (int i = 0; i < m_nCurStatus && i < int(sequence.size()); ++i)
        nFrame += std::max(sequence[i].nDuration, 0);
    return nFrame;
}

/// The direction in which a station's camera looks, as long as the way to what it looks at. Attached to a hero it looks at him, or
/// vView beside him.
D3DXVECTOR3 CQmEventCamera::GetView(const EventCamStatus& status) const
{
    D3DXVECTOR3 hero;
    if (status.nAttach == 0 || !m_pTarget || !m_pTarget->GetPosition(status.nAttach, &hero))
        return status.vView;
    return hero + status.vView - status.vEye;
}

void CQmEventCamera::Place(const D3DXVECTOR3& eye, const D3DXVECTOR3& view, const D3DXVECTOR3& top, float fRoll)
{
    constexpr float fUpright = 0.001f, fAhead = 1000;   // far from the map's corner, places are rounded too much for a nearer aim
    const D3DXVECTOR3 up(0, 1, 0);
    D3DXVECTOR3 front;
    D3DXVec3Normalize(&front, &view);
    m_Frame.SetPosition(eye.x, eye.y, eye.z);
    const bool bSteep = std::hypot(view.x, view.z) <= std::abs(view.y) * fUpright;
    m_Frame.LookAt(eye + front * fAhead, bSteep ? &top : &up);
    if (bSteep || fRoll == 0)
        return;
    const D3DXVECTOR4 leaning = m_Frame.m_YVector * std::cos(fRoll) + m_Frame.m_XVector * std::sin(fRoll);
    const D3DXVECTOR3 leaningTop(leaning.x, leaning.y, leaning.z);
    m_Frame.LookAt(eye + front * fAhead, &leaningTop);
}

void CQmEventCamera::SetSway(float fSway)
{
    m_fSway = fSway;
    if (fSway == 0)
        m_fOffset[0] = m_fOffset[1] = 0;
}

void CQmEventCamera::Step()
{
    const Sequence& sequence = GetSequence(m_nCurSeq);
    const int nLast = int(sequence.size()) - 1;
    if (m_nCurStatus > nLast) {   // an editor removed it
        m_bPlaying = false;
        return;
    }
    if (m_nCount >= sequence[m_nCurStatus].nDuration) {
        const bool bEnds = m_nCurStatus + 1 >= nLast;
        m_nCurStatus = std::min(m_nCurStatus + 1, nLast);
        m_nCount = 0;
        if (bEnds) {
            Place(sequence[nLast]);   // a move that gets faster has a step left
            m_bPlaying = false;
            return;
        }
    }
    const EventCamStatus& status = sequence[m_nCurStatus];
    if (m_pTarget)
        m_pTarget->SetFieldOfView(status.fFOV);
    SetSway(status.fSway);
    D3DXVECTOR3 eye = status.vEye, view = GetView(status), top = status.vTop;
    float fRoll = status.fRoll;
    if (m_nCurStatus < nLast) {
        const EventCamStatus& next = sequence[m_nCurStatus + 1];
        const float fShare = GetShare(status.nEasing, m_nCount, status.nDuration);
        D3DXVECTOR3 nextView = GetView(next);
        if ((status.nAttach == 0) != (next.nAttach == 0)) {   // to a hero it is far, and he would have all the weight at once
            D3DXVec3Normalize(&view, &view);
            D3DXVec3Normalize(&nextView, &nextView);
        }
        eye += (next.vEye - eye) * fShare;
        view += (nextView - view) * fShare;
        top += (next.vTop - top) * fShare;
        fRoll += std::remainder(next.fRoll - fRoll, 2 * D3DX_PI) * fShare;
        if (D3DXVec3Length(&top) < 0.01f)   // halfway between opposite ones
            top = next.vTop;
    }
    Place(eye, view, top, fRoll);
    ++m_nCount;
}

void CQmEventCamera::Process()
{
    if (m_bPlaying && (!m_bEditMode || m_bTest))
        Step();
    ProcessQuake();
    ProcessSway();
    m_Output = m_Frame;
    const D3DXVECTOR4 shift = m_Frame.m_XVector * m_fOffset[0] + m_Frame.m_YVector * m_fOffset[1];
    const D3DXVECTOR3 place = m_Frame.GetPosition();
    m_Output.SetPosition(place.x + shift.x, place.y + shift.y, place.z + shift.z);
}

void CQmEventCamera::StartQuake(int nUpdates, float fAmplitude, int nAxes)
{
    LONGLONG nFrequency;
    QueryPerformanceFrequency(&nFrequency);
    QueryPerformanceCounter(&m_nQuakeStart);
    m_nQuakeLength = LONGLONG(double(nUpdates) * double(nFrequency) / UPDATES_PER_SECOND);
    for (const int nAxis : {1, 0}) {
        m_fOffset[nAxis] = m_fQuakeSpeed[nAxis] = 0;
        if (nAxes >> nAxis & 1) {
            const float fSize = RandomFloat(0.5f, 1);
            const bool bNegative = RandomInt(2) != 0;
            m_fOffset[nAxis] = bNegative ? -fSize : fSize;
        }
    }
    const float fLength = std::sqrt(m_fOffset[0] * m_fOffset[0] + m_fOffset[1] * m_fOffset[1]);
    for (float& fOffset : m_fOffset)
        fOffset *= fLength > 0 ? fAmplitude / fLength : 0;
}

void CQmEventCamera::ProcessQuake()
{
    if (m_nQuakeStart == -1)
        return;
    LONGLONG nNow;
    QueryPerformanceCounter(&nNow);
    const bool bEnds = nNow - m_nQuakeStart > m_nQuakeLength;
    if (bEnds)
        m_nQuakeStart = -1;
    for (int nAxis = 0; nAxis < 2; ++nAxis) {
        float &fSpeed = m_fQuakeSpeed[nAxis], &fOffset = m_fOffset[nAxis];
        fSpeed = bEnds ? 0 : (fSpeed - fOffset * 0.9f) * 0.99f;
        fOffset = bEnds ? 0 : fOffset + fSpeed;
    }
}

void CQmEventCamera::ProcessSway()
{
    if (!(m_fSway > 0))
        return;
    for (int nAxis = 0; nAxis < 2; ++nAxis) {
        float &fSpeed = m_fSwaySpeed[nAxis], &fOffset = m_fOffset[nAxis];
        const float fTarget = (SeenRandomFloat(0, 1) - 0.5f) * m_fSway * 10;
        fSpeed = (fTarget - fSpeed - fOffset * 1.5f) * 0.007f + fSpeed * 0.7f;
        fOffset += fSpeed;
    }
}
