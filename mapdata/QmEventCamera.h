#pragma once

#include "twcross.h"

#include <vector>

/// A station of a camera move.
struct EventCamStatus
{
    D3DXVECTOR3 vEye{0, 0, 0}, vView{0, 0, 0};   // it looks at eye + view
    int nDuration = 0;                           // updates until the next station
    int nAttach = 0;                             // 0 none, 1 and 2 the players' heroes: it looks at them, view beside
    float fFOV = 0.8f, fSway = 0;
    float fRoll = 0;   // of the picture's top to the right, in radians; not when it looks straight up or down
    int nDOF = 0;
    int nEasing = 0;                    // 0 even, 1 ease in, 2 ease out, 3 cut
    D3DXVECTOR3 vStoredView{0, 0, 0};   // for editors; not saved
    D3DXVECTOR3 vTop{0, 0, 1};          // of the picture, when it looks straight up or down; not saved
};

/// Plays numbered camera moves, and shakes the picture.
class CQmEventCamera
{
public:
    /// What the camera moves need of the game: where the heroes are, and a camera that takes the field of view, which a frame of
    /// axes cannot hold.
    struct Target
    {
        virtual ~Target() = default;
        virtual bool GetPosition(int nAttach, D3DXVECTOR3* pPosition) = 0;
        virtual void SetFieldOfView(float fFOV) = 0;
    };

    using Sequence = std::vector<EventCamStatus>;
    static constexpr int EVENT_CAM_MAX = 200;

    /// Without a target, stations that are attached to a hero stay at their own place.
    explicit CQmEventCamera(Target* pTarget = nullptr) : m_pTarget(pTarget) {}

    bool Load(const char* szPath);   // false: missing or damaged, and the moves stay
    bool Save(const char* szPath);   // a failed save leaves the old file

    int Play(int nSequence);   // 0: it has no station
    int Replay() { return Play(m_nCurSeq); }
    bool IsPlaying() const { return m_bPlaying; }
    void Stop() { m_bPlaying = false; }
    void Process();   // once per update

    void Place(const EventCamStatus& status) { Place(status.vEye, GetView(status), status.vTop, status.fRoll); }
    /// The view without shaking; whoever steers the camera while nothing plays changes it.
    CTwCross& GetWorkFrame() { return m_Frame; }
    void SetSway(float fSway);   // 0 also ends a shaking
    float GetSway() const { return m_fSway; }

    // Play by frame: updates since the sequence began.
    void SetFrame(int nFrame);
    int GetFrame() const;
    const CTwCross& GetOutput() const { return m_Output; }

    void SetSequence(int n, const Sequence& statuses);
    Sequence& GetSequence(int n);   // -1: a spare one
    bool HasStatus(int n) { return n >= -1 && n < EVENT_CAM_MAX && !GetSequence(n).empty(); }

    // Of the current sequence.
    int GetCurrentSequence() const { return m_nCurSeq; }
    void ChangeSequence(int nDelta);
    int GetStatusCount() { return int(GetSequence(m_nCurSeq).size()); }
    EventCamStatus& GetStatus(int i);
    void AddStatus();   // at the present view
    void DeleteStatus(int i);

    void SetEditMode(bool bEdit);   // stops playing but for tests
    bool GetEditMode() const { return m_bEditMode; }
    void SetTest(bool bTest) { m_bTest = bTest; }
    bool GetTest() const { return m_bTest; }

    /// Shakes for that many updates. nAxes: 1 sideways, 2 up and down, 3 both.
    void StartQuake(int nUpdates, float fAmplitude, int nAxes);

private:
    void Step();
    void Place(const D3DXVECTOR3& eye, const D3DXVECTOR3& view, const D3DXVECTOR3& top, float fRoll);
    D3DXVECTOR3 GetView(const EventCamStatus& status) const;
    void ProcessQuake();
    void ProcessSway();

    Sequence m_Sequence[EVENT_CAM_MAX];
    Sequence m_Spare;
    Target* m_pTarget;
    CTwCross m_Frame, m_Output;

    int m_nCurSeq = 0;
    int m_nCurStatus = 0;
    int m_nCount = 0;   // updates within the status
    bool m_bPlaying = false;
    bool m_bEditMode = false;
    bool m_bTest = false;

    float m_fSway = 0;
    float m_fSwaySpeed[2] = {};
    float m_fOffset[2] = {};   // of quake and sway, sideways and up
    LONGLONG m_nQuakeStart = -1, m_nQuakeLength = 0;
    float m_fQuakeSpeed[2] = {};
};
