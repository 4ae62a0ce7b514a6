#pragma once

#include "QmMenuScreen.h"

// What follows a stage.

/// The notice that it is won or lost.
class CQmMenuTimedResult : public CQmMenuTimedScreen
{
public:
    explicit CQmMenuTimedResult(int nScreenID);
};

class CQmMenuStageResult : public CQmMenuPage
{
public:
    CQmMenuStageResult();
};

class CQmMenuGetOrb : public CQmMenuPage
{
public:
    CQmMenuGetOrb();
};

class CQmMenuLvUp : public CQmMenuPage
{
public:
    CQmMenuLvUp();
};

class CQmMenuGetItem : public CQmMenuPage
{
public:
    CQmMenuGetItem();
};

class CQmMenuBattleResult : public CQmMenuPage
{
public:
    CQmMenuBattleResult();
};

class CQmMenuEnd : public CQmMenuPage
{
public:
    CQmMenuEnd();
};

/// Leads back to the first menu; nothing is written.
class CQmMenuGameDataSave : public CQmMenuScreen
{
public:
    CQmMenuGameDataSave();
    void OnKey(TwUiWindow& from, int nKey) override;

protected:
    void OnYes(int nType, TwUiWindow* pAsked) override;
};
