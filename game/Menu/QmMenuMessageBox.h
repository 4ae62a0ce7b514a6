#pragma once

#include "QmMenuScreen.h"

enum MESSAGE_BOX_ANSWER
{
    ANSWER_ABORT,
    ANSWER_CANCEL,
    ANSWER_IGNORE,
    ANSWER_NO,
    ANSWER_OK,
    ANSWER_RETRY,
    ANSWER_YES
};

/// The questions of the menus.
enum MESSAGE_TYPE
{
    MESSAGE_NEW_DATA,
    MESSAGE_TO_OPENING,
    MESSAGE_TO_TITLE,
    MESSAGE_SELECT_CHAR,
    MESSAGE_NEXT_PLAYER,
    MESSAGE_PREVIOUS_PLAYER,
    MESSAGE_TO_SELECT_CHAR,
    MESSAGE_SELECT_STAGE,
    MESSAGE_START_STAGE,
    MESSAGE_NEXT_MENU,
    MESSAGE_LEAVE_STAGE,
    MESSAGE_SAVE,
    MESSAGE_NO_TEXTS,
    MESSAGE_NO_RECORDING,
    MESSAGE_NO_MAP
};

/// A question with up to three buttons. The screen that asked gets the answer.
class CQmMenuMessageBox : public CQmMenuScreen
{
public:
    /// pListener may be null. hFocusWindow goes back to it with the answer.
    CQmMenuMessageBox(int nType, CQmMenuScreen* pListener, TwUiHandle hFocusWindow);
    void OnClick(TwUiWindow& button) override;
    void OnKey(TwUiWindow& from, int nKey) override;
    const CQmMenuScreen* GetListener() const { return m_pListener; }

private:
    void Answer(int nAnswer);

    CQmMenuScreen* const m_pListener;
    const TwUiHandle m_hFocusWindow;
    const int m_nMessageType;
};
