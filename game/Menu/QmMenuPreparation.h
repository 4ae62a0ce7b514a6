#pragma once

#include "QmMenuScreen.h"

/// The last stop before a stage. With two players each has his turn.
class CQmMenuPreparation : public CQmMenuScreen
{
public:
    CQmMenuPreparation();
    void SetParam(int n) override;
    void OnClick(TwUiWindow& button) override;
    void OnKey(TwUiWindow& from, int nKey) override;

protected:
    void OnYes(int nType, TwUiWindow* pAsked) override;

private:
    bool IsLastTurn() const;
    void GiveTurn(int nPlayer, int hFocus);
    void UpdateStartButton() const;
};

class CQmMenuUnit : public CQmMenuPage
{
public:
    CQmMenuUnit();
};

class CQmMenuGuardian : public CQmMenuPage
{
public:
    CQmMenuGuardian();
};

class CQmMenuItem : public CQmMenuPage
{
public:
    CQmMenuItem();
};

class CQmMenuCharStatus : public CQmMenuPage
{
public:
    CQmMenuCharStatus();
};
