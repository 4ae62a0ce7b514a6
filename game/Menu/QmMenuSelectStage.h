#pragma once

#include "QmMenuScreen.h"

class CQmMenuSelectStage : public CQmMenuScreen
{
public:
    CQmMenuSelectStage();
    void OnKey(TwUiWindow& from, int nKey) override;

protected:
    void OnYes(int nType, TwUiWindow* pAsked) override;
};

class CQmMenuStageName : public CQmMenuPage
{
public:
    CQmMenuStageName();
};

class CQmMenuStageMission : public CQmMenuScreen
{
public:
    explicit CQmMenuStageMission(int nFrom);   // the screen that back leads to
    void OnKey(TwUiWindow& from, int nKey) override;

private:
    const int m_nFrom;
};
