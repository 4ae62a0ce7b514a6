/*
 * Declares the library menu, which handles focus, clicks and keys itself, and its five pages,
 * which add only a constructor and leave the rest of their behaviour to CQmMenuPage.
 */
#pragma once

#include "QmMenuScreen.h"

class CQmMenuLibrary : public CQmMenuScreen
{
public:
    CQmMenuLibrary();
    void SetParam(int n) override;
    void OnClick(TwUiWindow& button) override;
    void OnKey(TwUiWindow& from, int nKey) override;
};

class CQmMenuMovieStockDB : public CQmMenuPage
{
public:
    CQmMenuMovieStockDB();
};

class CQmMenuCharStockDB : public CQmMenuPage
{
public:
    CQmMenuCharStockDB();
};

class CQmMenuItemStockDB : public CQmMenuPage
{
public:
    CQmMenuItemStockDB();
};

class CQmMenuMissionClearDB : public CQmMenuPage
{
public:
    CQmMenuMissionClearDB();
};

class CQmMenuCreationDB : public CQmMenuPage
{
public:
    CQmMenuCreationDB();
};
