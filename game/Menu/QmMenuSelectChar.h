#pragma once

#include "QmMenuScreen.h"

/// A column of characters and, for each player, a panel that shows the one he is at.
class CQmMenuCharColumn : public CQmMenuScreen
{
public:
    struct Panel
    {
        int hImage;
        int hText[6];
    };

    void SetParam(int n) override;   // a character; -1: none yet
    void OnClick(TwUiWindow& button) override;
    void OnKey(TwUiWindow& from, int nKey) override;

protected:
    CQmMenuCharColumn(int nScreenID, int hLayer, int hFirstButton, const Panel* pPanels, int nPanels);

    virtual int GetTurn() const { return 0; }   // the player who chooses
    virtual void OnBack(TwUiWindow& from) = 0;

private:
    void ShowCharacter(int nPanel, int nCharacter) const;
    void ShowFocusedCharacter() const;
    void LightPanel(int nPanel) const;

    const int m_hFirstButton;
    const Panel* const m_pPanels;
    const int m_nPanels;
};

class CQmMenuSelectChar : public CQmMenuCharColumn
{
public:
    CQmMenuSelectChar();

protected:
    void OnBack(TwUiWindow& from) override;
    void OnYes(int nType, TwUiWindow* pAsked) override;
};

/// The players choose one after the other, each with his own pad.
class CQmMenuSelectChar2P : public CQmMenuCharColumn
{
public:
    CQmMenuSelectChar2P();
    void Update() override;

protected:
    int GetTurn() const override;
    void OnBack(TwUiWindow& from) override;
    void OnYes(int nType, TwUiWindow* pAsked) override;
};
