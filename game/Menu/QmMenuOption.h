#pragma once

#include "QmMenuScreen.h"

/// Seven rows of a caption, which takes the focus, and its value. Nothing is kept.
class CQmMenuOption : public CQmMenuScreen
{
public:
    explicit CQmMenuOption(int nFrom);   // the screen that it goes back to
    void OnKey(TwUiWindow& from, int nKey) override;

private:
    const int m_nFrom;
};
