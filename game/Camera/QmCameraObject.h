#pragma once

#include "QmBaseObject.h"
#include "QmEventCamera.h"

#include <memory>

class CTwCamera;

/// A player's camera: it follows an object, plays event cameras and can be flown freely. It also edits the event cameras.
class CQmCameraObject : public CQmBaseObject
{
public:
    explicit CQmCameraObject(const CTwCross* pFrame = nullptr);
    ~CQmCameraObject() override;

    static CSmartPtr GetCameraHandle(int n);   // 0 and 1; empty: there is none
    static CQmCameraObject* GetCamera(int n);

    /// Returns the engine's camera object.
    int Create(int nCamera, bool bSplit, int nPad);

    void Process() override;
    void Render() override;

    void SetTarget(const CSmartPtr& hTarget);
    CSmartPtr GetTarget() const { return m_hTarget; }

    /// Where the camera would stand if nothing shook it and nobody flew it. Shaking follows the clock, and recordings don't hold all
    /// flights: neither may change a battle.
    const D3DXVECTOR3& GetSteadyPlace() const { return m_vSteadyPlace; }

    /// An event camera is played or edited: heroes take no input.
    bool IsEventControlled() const;
    bool GetEditMode() const;
    void SetEditMode(bool bEdit);
    void SaveEventCamera();
    bool PlayEventCamera(int nSequence);     // until ResetEventCamera; false: there is no such flight
    void PlayEventSequence(int nSequence);   // an ability's
    void ResetEventCamera();
    void Shake(int nUpdates, float fAmplitude, int nAxes);   // axes: 1 sideways, 2 up and down

    /// Called in each update in which something strikes far away: it turns there once and looks down less steeply, so that this is in
    /// the picture.
    void LookAhead(const D3DXVECTOR3& vPlace);

    /// It can be flown while the stage stands still. Then it goes back to where it was, as after editing.
    void SetFreeCam(bool bFree);
    bool IsFreeCam() const { return m_bFreeCam; }

private:
    CTwCamera* GetEngineCamera() const;
    void LoadFlights();

    bool IsFlown() const { return m_bFreeCam || GetEditMode(); }
    template <class Function>
    void ChangeFlight(Function change);   // begins or ends one
    void Fly();
    void Follow();
    void Turn(int* pYaw, bool* pMoved);
    int TurnAhead(const CTwCross& view);
    void Zoom();
    D3DXVECTOR3 RiseIntoView(const D3DXVECTOR3& vPlace, const D3DXVECTOR3& vAim);

    // Editor
    void Edit();
    EventCamStatus* GetEditedStatus();   // null: another line is selected
    void SelectStatus(int nStatus);
    void KeepView();
    void PreviewStatus();
    void MoveSideways(int nDelta);
    void ChangeValue(int nDelta);
    void DrawEditor();

    float m_fDistance = 1000;             // from the target
    int m_nPitch = 50;                    // 1024 make a full turn
    int m_nAheadUpdates = 0;              // left of looking ahead
    int m_nWantedLift = 0, m_nLift = 0;   // by which the pitch is less meanwhile
    bool m_bTurnsAhead = false;           // until it looks that way, or the player turns it
    D3DXVECTOR3 m_vAhead{0, 0, 0};
    D3DXVECTOR3 m_vEye, m_vSmoothEye;
    D3DXVECTOR3 m_vAimBack{0, 0, 0};   // from the target to where it still looks, after one nearby: who mounts stays in his place
    D3DXVECTOR3 m_vSteadyPlace;
    bool m_bGlides = false;                  // to where the target's moves call it
    float m_fRise = 0, m_fRiseOverMen = 0;   // radians: how far hills and men lift it above where the player has it
    CSmartPtr m_hTarget;
    int m_nPad = 0;

    bool m_bFreeCam = false;
    CTwCross m_BeforeFlight;

    // The view before an event camera was started
    bool m_bSaved = false;
    CTwCross m_SavedCross;
    float m_fSavedFOV = 0, m_fSavedSway = 0;

    bool m_bEventShot = false;
    std::unique_ptr<CQmEventCamera::Target> m_pTargetProvider;
    std::unique_ptr<CQmEventCamera> m_pEventCamera;

    int m_nEditColumn = 0;
    int m_nEditStatus = 0;            // -1: the sequence line; the number of statuses: the line to add one
    bool m_bViewMoved = false;        // by the sticks, since the status was selected
    bool m_bFlightsChanged = false;   // since they were loaded or saved
};
