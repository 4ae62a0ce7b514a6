#pragma once

#include "QmMenuScreen.h"

// The way from the logos to the title.

class CQmMenuLogo : public CQmMenuScreen
{
public:
    CQmMenuLogo();
    void Update() override;

private:
    const int m_nStart;   // on the interface's clock
    size_t m_nLogo = 0;
};

class CQmMenuLoadData : public CQmMenuScreen
{
public:
    CQmMenuLoadData();
    void OnKey(TwUiWindow& from, int nKey) override;

protected:
    void OnYes(int nType, TwUiWindow* pAsked) override;
};

/// An opening page, of the game or of the chosen character.
class CQmMenuTimedPage : public CQmMenuTimedScreen
{
public:
    explicit CQmMenuTimedPage(int nScreenID);
};

class CQmMenuTitle : public CQmMenuScreen
{
public:
    CQmMenuTitle();
    void SetParam(int n) override;
    void OnClick(TwUiWindow& button) override;
    void OnKey(TwUiWindow& from, int nKey) override;

protected:
    void OnYes(int nType, TwUiWindow* pAsked) override;
};
