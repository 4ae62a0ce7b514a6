#pragma once

#include "QmFXBase.h"
#include "twcross.h"

#include <memory>
#include <vector>

class CTwFXObject;

struct CQmFXObjectRelease
{
    void operator()(CTwFXObject* pObject) const;
};
/// An effect of the engine that doesn't stand in the engine's pool.
using CQmFXObjectPtr = std::unique_ptr<CTwFXObject, CQmFXObjectRelease>;

/// A burning rock that somebody else flies. It throws off fragments on its way and bursts when told.
class CQmFXMeteor : public CQmFXBase
{
public:
    ~CQmFXMeteor() override;
    intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3) override;
    void Process() override;
    void Render() override;
    virtual void Init(float fSize);
    virtual void Explode();

protected:
    void LoadRock(const char* szSkinFormat);     // one of ten
    int LoadTemplate(const char* szFile);        // until the end of the effect
    static CQmFXObjectPtr Play(int nTemplate);   // null without a template
    bool CountDown();                            // false while it is not ending
    void RenderBurning(float fFlameSize);

    int m_nObject = -1;   // the rock
    int m_nCountdown = 0;
    float m_fSize = 0, m_fSpeed = 0;
    D3DXVECTOR3 m_vDirection{0, -1, 0};
    CTwCross m_Rock;
    CQmFXObjectPtr m_pFlame;

private:
    static constexpr int EXPLOSION_PARTS = 3;

    void ThrowFragment();

    std::vector<int> m_Templates;
    int m_nExplosion[EXPLOSION_PARTS] = {-1, -1, -1};   // templates: debris, dust, flame
    CQmFXObjectPtr m_pExplosion[EXPLOSION_PARTS];
};

/// A fragment: flies by itself and bends downwards.
class CQmFXMeteorSmall : public CQmFXMeteor
{
public:
    void Process() override;
    void Render() override;
    void Init(float fSize) override;

private:
    float m_fDamping = 1;   // of its horizontal motion, per frame
};
