#pragma once

#include "QmBaseObject.h"

/// A player's camera: it follows an object, plays event cameras and can be flown freely.
class CQmCameraObject : public CQmBaseObject
{
public:
    explicit CQmCameraObject(const CTwCross* pFrame = nullptr) : CQmBaseObject(pFrame) {}
    ~CQmCameraObject() override;

    static CSmartPtr GetCameraHandle(int n);   // 0 and 1; empty: there is none
    static CQmCameraObject* GetCamera(int n);
    static void SetCameraHandle(int n, const CSmartPtr& hCamera);

    /// Gives the engine's camera object.
    int Create(int nCamera, bool bSplit, int nPad);

    void Process() override;

    void SetTarget(const CSmartPtr& hTarget);
    CSmartPtr GetTarget() const { return m_hTarget; }

    /// An event camera is played or edited: heroes take no input.
    bool IsEventControlled();
    bool GetEditMode();
    void SetEditMode(bool bEdit);
    void SaveEventCamera();
    void PlayEventCamera(int nSequence);     // until ResetEventCamera
    void PlayEventSequence(int nSequence);   // an ability's
    void ResetEventCamera();
    void Shake(int nUpdates, float fAmplitude, int nAxes);

    bool m_bFreeCam = false;

private:
    CSmartPtr m_hTarget;
};
