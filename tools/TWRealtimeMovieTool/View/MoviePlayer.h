#pragma once
#include "MovieEntity.h"
#include "QmEventCamera.h"
#include "QmFrameTimer.h"
#include "wintypes.h"
#include <atomic>
#include <thread>
#include <vector>

class CRMCamera;
class CTWRealtimeMovieToolDoc;
class CTroopArea;

constexpr UINT UWM_PLAY_FRAME = 1126;   // to the game view

/// Plays the movie. A thread of its own gives the pace; the frames are made on the windows' thread.
class CMoviePlayer
{
public:
    explicit CMoviePlayer(CTWRealtimeMovieToolDoc& doc);
    ~CMoviePlayer();

    void Play(HWND hGameView, int nFrame);
    void Stop();
    bool IsPlaying() const { return m_bPlaying; }
    /// The movie and its sounds wait as long as this lives: while the user answers, what he saw when he was asked stays.
    class Pause
    {
    public:
        explicit Pause(CMoviePlayer& player) : m_Player(player) { m_Player.Wait(1); }
        ~Pause() { m_Player.Wait(-1); }
        Pause(const Pause&) = delete;
        Pause& operator=(const Pause&) = delete;

    private:
        CMoviePlayer& m_Player;
    };
    /// The game view's answer to UWM_PLAY_FRAME.
    void PlayFrame();
    void Seek(int nFrame);   // shows the movie there
    void BuildEvents();      // what starts in which frame, after an edit
    void Draw();             // the present frame once more
    int GetFrame() const { return m_nFrame; }
    /// Where the camera's way begins in the shot that it films at the frame; its own time when no event has used it yet.
    static int GetShotStart(const CRMCamera& camera, int nFrame);

    /// How much the film shows from the camera's key on.
    float GetFieldOfView(const CRMCamera& camera, int nKey) const;

    /// While the user looks from elsewhere, the model of the movie's camera goes its way.
    void ShowFilmCamera();
    const CTroopArea* GetTroopArea() const;   // where the movie has its troops at the frame; null: nowhere
    /// Adds the particles and effects that are playing to this frame.
    void PlaceEffects();
    void StopEffects();   // before events are deleted

private:
    void Wait(int nMore);
    void Join();
    void CatchUp();   // what began before the present frame and still lasts goes on
    /// Starts what begins at the frame; when that has passed, without its beginning.
    void ProcessFiredEvents(int nFrame);
    void StartParticle(CRMEffect* pEffect, const char* szGroup, int nSkipped);
    void StartFX(CRMEffect* pEffect, const char* szFile, int nSkipped);
    /// What the movie sees through its camera at the frame; null: none films.
    const CRMCamera* GetFilmView(CTwCross& view, float& fFieldOfView);
    void PlaceCameraAndLight();
    void ShowFiredNames();
    void ShowTime() const;

    struct Running
    {
        int nHandle;
        const CRMEffect* pEffect;
    };

    CTWRealtimeMovieToolDoc& m_Doc;
    std::vector<Running> m_Particles, m_Effects;
    std::vector<std::pair<int, std::string>> m_Fired;   // frame and name
    std::atomic<bool> m_bPlaying = false;
    bool m_bInFrame = false;
    int m_nPauses = 0;
    int m_nFrame = 0;
    CQmEventCamera m_Follower;   // follows the paths of the movie's cameras
    CQmFrameTimer m_Timer{FRAMES_PER_SECOND};
    HANDLE m_hEnded;   // set when the thread has made its last frame
    std::thread m_Thread;
};
