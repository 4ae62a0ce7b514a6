#pragma once

#include "QmFXBase.h"
#include "SmartPtr.h"
#include "twcross.h"

#include <set>
#include <vector>

struct FX_ATTACH_INFO;

/// Plays the effects of a list at places of the stage, and particles that follow units.
class CQmFXSimplePlay : public CQmFXBase
{
public:
    CQmFXSimplePlay() { m_nState = FX_STATE_RUNNING; }
    ~CQmFXSimplePlay() override;
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;
    void Process() override;
    void Render() override;

private:
    struct Playing
    {
        CTwCross frame;
        int nObject;
        DWORD nStart, nFrames;   // on the effects' clock, since the engine only steps what is in view
    };
    struct Attached
    {
        int nParticle;
        CSmartPtr hUnit;
        D3DXVECTOR3 vOffset;
    };

    void LoadList(const char* szFile);
    void Play(int nEntry, const CTwCross& frame);
    void Attach(const FX_ATTACH_INFO& info);
    static bool Follow(const Attached& attached);   // false: there is nothing to follow or to move

    std::vector<int> m_nVecFxList;   // template slots, by position in the list
    bool m_bWhole = false;           // else what the list lacks has been told
    std::set<int> m_Missing;         // that were asked for and reported
    std::vector<Playing> m_Playing;
    std::vector<Attached> m_Attached;
};
