#pragma once

#include "QmMenuScreen.h"

/// Seven rows, each with a caption, which takes the focus, and a value. The values are not saved.
class CQmMenuOption : public CQmMenuScreen
{
public:
    explicit CQmMenuOption(int nFrom);   // the screen that it goes back to
    void OnKey(TwUiWindow& from, int nKey) override;

private:
    const int m_nFrom;
};
