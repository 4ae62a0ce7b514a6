#pragma once

#include "twfxelement.h"
#include "twobject.h"

#include <memory>
#include <vector>

class CTwFXTemplate;

enum TW_FX_STATE
{
    FX_PLAY,
    FX_STOP,   // also: ended
    FX_PAUSE,
    FX_RESUME,
    FX_END_LOOPING   // the current pass is the last
};

/// An effect that plays: turns the effects' clock into its frame and places its elements.
class CTwFXObject : public CTwObject
{
public:
    static bool IsKind(int nType) { return nType == TW_FX_OBJECT; }
    CTwFXObject();

    /// Makes an instance of each element. An object outside the kernel's pool shares the template too.
    void CreateElements(CTwFXTemplate* pTemplate);

    int SetPlayState(int nState, int nLoops);   // loops: 0 once, n more, -1 endless
    int GetPlayState() const { return m_nState; }
    int SetFrame(DWORD nFrame);
    DWORD GetCurrentFrame() const { return m_nFrame; }
    DWORD GetTotalFrames() const { return m_nTotalFrames; }
    void SetTotalFrames(DWORD nFrames) { m_nTotalFrames = nFrames; }
    int GetElementCount() const { return int(m_pVecElement.size()); }
    CTwFXElement* GetElement(int n) const;   // null past the last
    CTwFXTemplate* GetTemplate() const { return m_pTemplate; }

    void SetShow(bool bShow) override;
    void Release() override;
    bool GetBox(TwOBB* pBox) override;
    bool UpdateLinks(float fCameraDistance) override;
    intptr_t ProcessMessage(int, intptr_t, intptr_t, intptr_t) override { return 0; }

protected:
    void Update();
    void ProcessElements();

    CTwFXTemplate* m_pTemplate = nullptr;
    std::vector<std::unique_ptr<CTwFXElement>> m_pVecElement;
    int m_nState = FX_STOP;
    DWORD m_nTotalFrames = 0;
    DWORD m_nFrame = 0;
    DWORD m_nPausedFrame = DWORD(-1);
    DWORD m_nStartTick = 0;
    int m_nLoops = 0;
    float m_fDistance = 0;
};
