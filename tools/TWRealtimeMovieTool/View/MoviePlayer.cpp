/*
 * Runs the movie frame by frame and keeps sounds, particles, effects, camera and light in step
 * with it. A worker thread sends the game view one message per frame, and PlayFrame does the work
 * on the window's thread, so engine and document are not touched by two threads. Starting or
 * jumping into the middle first replays the signals of all earlier frames, telling each how many
 * frames it has missed. Stop ends the loop and clears what was started. The present frame number
 * is shared by playing, seeking and drawing.
 */
#include "MoviePlayer.h"
#include "MainFrm.h"
#include "TWRealtimeMovieToolDoc.h"
#include "twcamera.h"
#include "twfolder.h"
#include "twfxloadobject.h"
#include "twfxobject.h"
#include "twparticle.h"
#include "winsync.h"
#include <algorithm>
#include <cmath>
#include <cstring>

// A manual-reset event that starts out set: it stays set after a wait until Play resets it for a
// new thread.
CMoviePlayer::CMoviePlayer(CTWRealtimeMovieToolDoc& doc) : m_Doc(doc), m_hEnded(CreateEventA(nullptr, TRUE, TRUE, nullptr)) {}

CMoviePlayer::~CMoviePlayer()
{
    m_bPlaying = false;
    Join();
    CloseHandle(m_hEnded);
}

// Transport

void CMoviePlayer::Join()
{
    if (!m_Thread.joinable())
        return;
    // The worker may sit in SendMessage until this thread answers, so a plain join could leave
    // both waiting for each other.
    WaitServing(m_hEnded, INFINITE);   // it may be waiting for its last frame
    m_Thread.join();
}

void CMoviePlayer::Play(HWND hGameView, int nFrame)
{
    // Also joins the old thread, even one whose movie ended by itself. Assigning to a thread that
    // is still joinable would end the program.
    Stop();
    m_Doc.m_EffectSounds.Clear();
    BuildEvents();
    CTWRTMEngineBridge::GetMovie()->SyncData();
    // CatchUp measures what has been missed from this number, so it is set first.
    m_nFrame = nFrame;
    CatchUp();
    m_bPlaying = true;
    m_Doc.m_Scene.ApplyView();
    // Has to come before the thread starts. Later it could wipe out the signal of a thread that
    // has already finished, and Join would wait forever.
    ResetEvent(m_hEnded);
    m_Timer.Start();
    m_Thread = std::thread([this, hGameView] {
        // SendMessage returns when the frame is done, so requests cannot pile up behind a slow
        // picture.
        while (m_bPlaying) {
            ::SendMessage(hGameView, UWM_PLAY_FRAME, 0, 0);
            m_Timer.WaitForNextFrame();
        }
        SetEvent(m_hEnded);
    });
}

void CMoviePlayer::BuildEvents()
{
    std::vector<RM_SOUND_EVENT> sounds;
    CTwRealMovie* pMovie = CTWRTMEngineBridge::GetMovie();
    pMovie->ClearFrameEvents();
    pMovie->BuildFrameEvents(&sounds);
    m_Doc.LoadEffectSounds(sounds);
}

void CMoviePlayer::Stop()
{
    // The exchange lets just one call do the cleaning up; a further one at most joins the thread.
    const bool bWasPlaying = m_bPlaying.exchange(false);
    // At the movie's end PlayFrame calls this while the worker waits for that very frame, so
    // waiting for the worker here would never end. The thread is then left for a later Stop or the
    // destructor.
    if (!m_bInFrame)
        Join();
    if (!bWasPlaying)
        return;
    m_Doc.StopSounds();
    StopEffects();
    m_Doc.m_Scene.ApplyView();
}

void CMoviePlayer::Wait(int nMore)
{
    // A count instead of a flag, so that pauses can overlap: 0, 1, 2, and back at 1 the movie
    // still waits.
    m_nPauses += nMore;
    m_Doc.m_TrackSounds.WaitAll(m_nPauses > 0);
    m_Doc.m_EffectSounds.WaitAll(m_nPauses > 0);
}

void CMoviePlayer::PlayFrame()
{
    // A message that was already on its way when the movie stopped has no effect, nor has one that
    // comes in the middle of a frame.
    if (!m_bPlaying || m_bInFrame)
        return;
    if (m_nPauses > 0) {
        m_Timer.IsLate();   // keeps the pace
        return;
    }
    m_bInFrame = true;
    ProcessFiredEvents(m_nFrame);
    Kernel().DeleteFinishedParticleObjects();
    Kernel().AdvanceFXFrame();
    PlaceCameraAndLight();
    // A late frame is not drawn, but its events have been fired and the frame number still rises.
    // That is how the picture catches up with the sound.
    if (m_Timer.IsLate()) {
        CTWRTMEngineBridge::GetMovie()->ClearObjectsAnimation();
        Kernel().ResetDeviceStates();
    } else {
        ShowFiredNames();
        m_Doc.m_Scene.Draw(m_nFrame);
    }
    ShowTime();
    if (m_Doc.m_Bridge.m_bCameraView)
        m_Doc.m_Scene.ShowStatus();
    ::RedrawWindow(CMainFrame::Get()->m_hWnd, nullptr, nullptr, RDW_UPDATENOW | RDW_ALLCHILDREN);   // no idle time is left for edits
    // The second condition ends the movie at frame LENGTH - 1; one more would make the time line
    // wrap to its beginning.
    const bool bEnd = CTWRTMEngineBridge::GetMovie()->CheckEndOfMovie(GetSeconds(m_nFrame)) || m_nFrame + 1 == CWorkDummyView::LENGTH;
    if (bEnd)
        Stop();
    else
        ++m_nFrame;
    m_bInFrame = false;
    if (bEnd)
        m_Doc.OnPlayEnded();
}

void CMoviePlayer::Seek(int nFrame)
{
    // Sounds and effects start anew after a real jump in a playing movie. Seeking to the frame
    // that is already shown leaves them running.
    if (std::exchange(m_nFrame, nFrame) != nFrame && m_bPlaying) {
        m_Doc.StopSounds();
        StopEffects();
        CatchUp();
    }
    m_Doc.m_Scene.ApplyView();
    PlaceCameraAndLight();
    Draw();
    ShowTime();
    m_Doc.m_Scene.ShowStatus();
}

void CMoviePlayer::Draw() { m_Doc.m_Scene.Draw(m_nFrame); }

void CMoviePlayer::ShowTime() const
{
    char szText[64];
    snprintf(szText, sizeof szText, "Time : %.2f   Frame : %d", GetSeconds(m_nFrame), m_nFrame);
    CMainFrame::Get()->SetStatusText(CMainFrame::STATUS_TIME, szText);
    // SetFrame repaints the strips at once, so a time line that already stands at the frame is
    // left alone.
    if (CWorkDummyView* pWork = CMainFrame::Get()->GetWork(); pWork && pWork->GetFrame() != m_nFrame)
        pWork->SetFrame(m_nFrame);
    CMainFrame::Get()->m_Objects.SetMarker(m_nFrame);
}

// Events

void CMoviePlayer::CatchUp()
{
    m_Fired.clear();
    // Stops short of the present frame, which PlayFrame fires itself; otherwise its sounds and
    // effects would start twice.
    for (int nFrame = 0; nFrame < m_nFrame; ++nFrame)
        ProcessFiredEvents(nFrame);
}

void CMoviePlayer::ProcessFiredEvents(int nFrame)
{
    std::vector<RM_SIGNAL> signals;
    CTwRealMovie* pMovie = CTWRTMEngineBridge::GetMovie();
    pMovie->GetFrameSignals(nFrame, signals);
    // How much of the beginning is left out: at frame 100 a signal of frame 60 has missed 40
    // frames. In normal playing this is 0.
    const int nSkipped = m_nFrame - nFrame;
    for (const RM_SIGNAL& signal : signals) {
        // Looks just at the signals before this one, so the first of several equal ones is kept.
        // Code, record and text must all agree.
        const bool bAgain = std::any_of(std::as_const(signals).data(), &signal, [&](const RM_SIGNAL& before) {
            return before.nCode == signal.nCode && before.nRecord == signal.nRecord && strcmp(before.szText, signal.szText) == 0;
        });
        if (bAgain)   // packages list what they start once more
            continue;
        const bool bSound = signal.nCode == RM_SIGNAL_VOICE || signal.nCode == RM_SIGNAL_WAVE;
        if (bSound)
            m_Doc.m_TrackSounds.Play(signal.szText, GetSeconds(nSkipped));
        // Sorts out the signals that need no effect record. Below this point nRecord is used as a
        // pointer to a CRMEffect.
        if (bSound || signal.nCode < RM_SIGNAL_FADE_IN || signal.nCode == RM_SIGNAL_OTHER) {
            if (bSound)
                m_Fired.emplace_back(nFrame, signal.szText);
            continue;
        }
        auto* pEffect = reinterpret_cast<CRMEffect*>(signal.nRecord);
        m_Fired.emplace_back(nFrame, pEffect->Name.c_str());
        switch (signal.nCode) {
        case RM_SIGNAL_COMMAND:
            StartParticle(pEffect, signal.szText, nSkipped);
            break;
        case RM_SIGNAL_FX:
            StartFX(pEffect, signal.szText, nSkipped);
            break;
        case RM_SIGNAL_DOF:
            Kernel().SetProcessParamInt(pEffect->nParams[0]);
            Kernel().SetProcessParam0(float(pEffect->nParams[1]));
            Kernel().SetProcessParam1(float(pEffect->nParams[2]));
            break;
        case RM_SIGNAL_SOUND:
            m_Doc.m_EffectSounds.Play(pEffect->Target.c_str(), GetSeconds(nSkipped));
            break;
        default:   // belongs to each frame from now on
            break;
        }
    }
}

/// For a second each, when the user wants them.
void CMoviePlayer::ShowFiredNames()
{
    constexpr int nLeft = 10, nTop = 10, nLine = 14;
    // Done even when the names are not wanted, so that the list stays short.
    std::erase_if(m_Fired, [this](const auto& fired) { return m_nFrame - fired.first > FRAMES_PER_SECOND; });
    int y = nTop;
    for (const auto& [nFrame, name] : m_Fired)
        if (m_Doc.m_Bridge.m_bPlayedEvent)
            Kernel().AddDebugText(nLeft, std::exchange(y, y + nLine), name.c_str(), 0xFFFFFF00);
}

void CMoviePlayer::StartParticle(CRMEffect* pEffect, const char* szGroup, int nSkipped)
{
    const int nGroup = Kernel().FindParticleGroup(szGroup);
    const bool bLoop = pEffect->nParams[0] != 0;
    // A particle that does not loop and whose pass is over is not created: with a pass of 90
    // frames, 89 skipped still start it and 90 do not. A looping one starts however long ago it
    // began.
    if (nGroup == -1 || (!bLoop && nSkipped >= Kernel().GetParticleGroup(nGroup)->GetPassLength()))
        return;
    const int nHandle = Kernel().CreateParticleObject(nGroup, bLoop, false, &pEffect->Frame.GetMatrix(), 1, nullptr, true);
    if (nHandle == -1)
        return;
    // The skipped frames are added to the frame that the new object already has.
    Kernel().SetParticleFrame(nHandle, Kernel().GetParticleFrame(nHandle) + nSkipped);
    m_Particles.push_back({nHandle, pEffect});
}

void CMoviePlayer::StartFX(CRMEffect* pEffect, const char* szFile, int nSkipped)
{
    const CTwFolder data("data"), folder("FX");
    const int nTemplate = Kernel().FindFXTemplate((std::string(Kernel().GetCurrentDirectory()) + szFile).c_str());
    // An effect that would have ended before the present frame is not created at all.
    const bool bLasts = nTemplate != -1 && nSkipped < int(Kernel().GetFXTemplate(nTemplate)->GetTotalFrames());
    const int nObject = bLasts ? Kernel().CreateFXObject(nTemplate) : -1;
    if (nObject == -1)
        return;
    Kernel().SetFXObjectState(nObject, FX_PLAY, 0);
    if (nSkipped > 0) {
        static_cast<CTwFXObject*>(Kernel().GetObject(nObject))->SetFrame(DWORD(nSkipped));
        for (const int nState : {FX_PAUSE, FX_RESUME})   // goes on from there
            Kernel().SetFXObjectState(nObject, nState, 0);
    }
    m_Effects.push_back({nObject, pEffect});
}

void CMoviePlayer::PlaceEffects()
{
    constexpr int nEnded = 1;
    // Dead particles are just forgotten here, while ended effects below are deleted by the player
    // itself. Both leave the lists before the rest is placed, so no finished object is updated.
    std::erase_if(m_Particles, [](const Running& particle) { return !Kernel().IsParticleObjectAlive(particle.nHandle); });
    for (const Running& particle : m_Particles)
        Kernel().UpdateParticle(particle.nHandle, &particle.pEffect->Frame.GetMatrix(), false, nullptr);
    std::erase_if(m_Effects, [](const Running& effect) {
        const bool bEnded = Kernel().GetFXObjectState(effect.nHandle) == nEnded;
        if (bEnded)
            Kernel().DeleteObject(effect.nHandle);
        return bEnded;
    });
    // The matrix is read from the event for each picture, so an effect follows its event when that
    // is moved.
    for (const Running& effect : m_Effects)
        Kernel().UpdateObject(effect.nHandle, &effect.pEffect->Frame.GetMatrix());
}

void CMoviePlayer::StopEffects()
{
    for (const Running& particle : m_Particles)
        Kernel().DeleteParticleObject(particle.nHandle);
    for (const Running& effect : m_Effects)
        Kernel().DeleteObject(effect.nHandle);
    m_Particles.clear();
    m_Effects.clear();
    Kernel().ProcessPostCommands();   // not even the next picture shows them
}

// Cameras

/// How far along its path the event's camera is. With 1 as first parameter an event goes on where the one before stopped.
static int GetCameraFrame(const CRMEffect& event, int nFrame)
{
    // Events that continue one another add up. If one starts at 100 and the next at 160 goes on
    // from it, frame 180 gives 20 of its own plus 60 from the one before, thus 80.
    const int nOwn = nFrame - event.nStartFrame;
    const CRMEffect* pBefore = event.nParams[0] == 1 ? CTWRTMEngineBridge::GetMovie()->GetCameraEventAt(event.nStartFrame - 1) : nullptr;
    return pBefore ? nOwn + GetCameraFrame(*pBefore, event.nStartFrame) : nOwn;
}

int CMoviePlayer::GetShotStart(const CRMCamera& camera, int nFrame)
{
    const CRMEffect* pEvent = CTWRTMEngineBridge::GetMovie()->GetCameraEventAt(nFrame, &camera);
    // With the frames 100, 160 and 180 of the example above this gives 180 - 80 = 100, the start
    // of the whole way and not of the second event. A negative start time counts as 0.
    return pEvent ? nFrame - GetCameraFrame(*pEvent, nFrame) : RMTimeToFrame(std::max(camera.fStartTime, 0.0f));
}

float CMoviePlayer::GetFieldOfView(const CRMCamera& camera, int nKey) const
{
    constexpr float fUsualView = 0.8f;
    // A camera that moves by a bone file has one angle for its whole way, so its keys are not
    // asked.
    const CRMCameraKey* pKey = camera.BoneFile.IsEmpty() ? camera.GetKey(nKey) : nullptr;
    const float fOwn = pKey ? pKey->fFieldOfView : camera.fFieldOfView;
    // An angle out of range is replaced: for a key by the usual one, for a camera as a whole by
    // the scene's default.
    return CMovieScene::IsFieldOfView(fOwn) ? fOwn : pKey ? fUsualView : m_Doc.m_Scene.GetDefaultFieldOfView();
}

/// How far the picture's top leans to the right, in radians.
static float GetRoll(const CTwCross& frame)
{
    const D3DXVECTOR3 up(0, 1, 0);
    CTwCross upright = frame;
    upright.LookAt(frame.GetPosition() + D3DXVECTOR3(frame.m_ZVector.x, frame.m_ZVector.y, frame.m_ZVector.z), &up);
    // The upright frame looks the same way without leaning. The parts of the real top along its
    // right and top axes are sine and cosine of the lean, so a top that points fully to the right
    // gives a quarter turn.
    return std::atan2(D3DXVec4Dot(&frame.m_YVector, &upright.m_XVector), D3DXVec4Dot(&frame.m_YVector, &upright.m_YVector));
}

const CRMCamera* CMoviePlayer::GetFilmView(CTwCross& view, float& fFieldOfView)
{
    const CTwRealMovie& movie = *CTWRTMEngineBridge::GetMovie();
    const CRMEffect* pEvent = movie.GetCameraEventAt(m_nFrame);
    if (!pEvent)
        return nullptr;
    const CRMCamera& camera = *movie.GetEventCamera(*pEvent);
    const int nFrame = GetCameraFrame(*pEvent, m_nFrame);
    // The outputs count when a camera is returned; on null the callers must not use them.
    if (!camera.BoneFile.IsEmpty()) {
        camera.GetBoneCameraMatrix(&view.GetMatrix(), nFrame);
        fFieldOfView = GetFieldOfView(camera, 0);
        return camera.HasBoneCamera() || camera.GetKeyCount() > 0 ? &camera : nullptr;   // else it never got a place
    }
    std::vector<EventCamStatus> way;
    int nLength = 0;   // up to the last key
    for (int i = 0; i < camera.GetKeyCount(); ++i) {
        const CRMCameraKey& key = *camera.GetKey(i);
        const bool bLast = i + 1 == camera.GetKeyCount();
        EventCamStatus& status = way.emplace_back();
        status.vEye = key.Frame.GetPosition();
        status.vView = {key.Frame.m_ZVector.x, key.Frame.m_ZVector.y, key.Frame.m_ZVector.z};
        status.vTop = {key.Frame.m_YVector.x, key.Frame.m_YVector.y, key.Frame.m_YVector.z};
        status.fRoll = GetRoll(key.Frame);
        status.nDuration = std::max(key.nDurationFrames, bLast ? 1 : 0);   // else nobody stops there
        status.fSway = m_bPlaying ? float(key.nSwayType) : 0;              // a still picture does not shake
        status.nEasing = key.nMoveType;
        // The last key that has been reached sets the angle. With durations of 30 and 20 the keys
        // begin at 0, 30 and 50, so frame 40 takes the second. The first is taken in any case,
        // which gives the output a value.
        if (i == 0 || nLength <= nFrame)
            fFieldOfView = GetFieldOfView(camera, i);
        if (!bLast)
            nLength += status.nDuration;
    }
    m_Follower.SetSequence(0, way);
    if (!m_Follower.Play(0))   // without keys
        return nullptr;
    // Past the last key the camera rests there: with keys at 0, 30 and 50, frame 70 is shown as
    // 50.
    m_Follower.SetFrame(std::min(nFrame, nLength));
    m_Follower.Process();
    view = m_Follower.GetOutput();
    return &camera;
}

/// While the user looks through the movie's cameras, the work camera follows them.
void CMoviePlayer::PlaceCameraAndLight()
{
    CMovieScene& scene = m_Doc.m_Scene;
    CTwCross view;
    float fFieldOfView;
    // GetFilmView is asked last and fills both values before they are used. Without a filming
    // camera the user's view stays as it is.
    if (m_Doc.m_Bridge.m_bCameraView && scene.GetCamera() && GetFilmView(view, fFieldOfView)) {
        scene.m_View.Frame = view;
        scene.SetFieldOfView(fFieldOfView);
    }
    CTwRealMovie& movie = *CTWRTMEngineBridge::GetMovie();
    // Events whose light does not exist are passed over, so an earlier one stays in force and the
    // lookup below cannot give null.
    const CRMEffect* pEvent = movie.GetLastEvent(
        m_nFrame, [&](const CRMEffect& event) { return event.nType == RM_EVENT_USE_LIGHT && movie.FindLight(event.Target); });
    scene.ShowFilmLight(pEvent ? &movie.FindLight(pEvent->Target)->Frame : nullptr);
}

void CMoviePlayer::ShowFilmCamera()
{
    CTwCross view;
    float fFieldOfView;
    // The reverse of the case above: when the user looks through the movie's cameras, no model
    // needs to be moved.
    const CRMCamera* pCamera = m_Doc.m_Bridge.m_bCameraView ? nullptr : GetFilmView(view, fFieldOfView);
    if (pCamera && pCamera->GetHandle() != -1)
        Kernel().UpdateObject(pCamera->GetHandle(), &view.GetMatrix());
}

const CTroopArea* CMoviePlayer::GetTroopArea() const
{
    // Serves twice: as the condition for the search, where null passes over events that name no
    // known area, and then to get the area of the event found.
    const auto find = [this](const CRMEffect& event) {
        const bool bTroop = event.nType == RM_EVENT_SET_TROOP || event.nType == RM_EVENT_MOVE_TROOP;
        return bTroop ? m_Doc.m_Areas.FindByName(event.SecondName) : nullptr;
    };
    const CRMEffect* pEvent = CTWRTMEngineBridge::GetMovie()->GetLastEvent(m_nFrame, find);
    return pEvent ? find(*pEvent) : nullptr;
}
