#pragma once

#include "QmMenuScreen.h"

class CQmMenuPause : public CQmMenuScreen
{
public:
    CQmMenuPause();
    void SetParam(int n) override;
    void OnClick(TwUiWindow& button) override;
    void OnKey(TwUiWindow& from, int nKey) override;

protected:
    void OnYes(int nType, TwUiWindow* pAsked) override;
};

class CQmMenuControl : public CQmMenuPage
{
public:
    CQmMenuControl();
};
