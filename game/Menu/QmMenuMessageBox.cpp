/*
 * Shows a question or notice with up to three buttons and reports the choice. The message type
 * picks a row of MESSAGES, whose button kind picks a row of CHOICES, and the constructor writes
 * both into the layout's controls. A click or key ends in Answer, which only queues
 * MENU_CMD_ANSWER; the manager then tells the listener and closes the box.
 */
#include "QmMenuMessageBox.h"

#include "QmInterfaceManager.h"
#include "TwUiWindow.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr int LAYER = 0xB00000, TITLE_TEXT = 0xB03002, QUESTION_TEXT = 0xB03001;
// The class numbers do not rise from left to right, so neighbours are found by their place in this
// list and not by adding one.
constexpr int BUTTONS[] = {0xB01003, 0xB01001, 0xB01002};   // from left to right

struct Choice
{
    const char* szText;   // null: the button is hidden
    int nAnswer;
};

enum BUTTON_KIND
{
    ABORT_RETRY_IGNORE,
    OK,
    OK_CANCEL,
    RETRY_CANCEL,
    YES_NO,
    YES_NO_CANCEL
};

// Rows follow BUTTON_KIND and columns follow BUTTONS. Empty entries have a null text, which hides
// the button.
constexpr Choice CHOICES[][std::size(BUTTONS)] = {
    {{"Abort", ANSWER_ABORT}, {"Retry", ANSWER_RETRY}, {"Ignore", ANSWER_IGNORE}},
    {{"OK", ANSWER_OK}, {}, {}},
    {{"Ok", ANSWER_OK}, {"Cancel", ANSWER_CANCEL}, {}},
    {{"Retry", ANSWER_RETRY}, {"Cancel", ANSWER_CANCEL}, {}},
    {{"Yes", ANSWER_YES}, {"No", ANSWER_NO}, {}},
    {{"Yes", ANSWER_YES}, {"No", ANSWER_NO}, {"Cancel", ANSWER_CANCEL}},
};

// The constructor takes a row by its place, so the rows must keep the order of MESSAGE_TYPE.
constexpr struct
{
    int nType;
    BUTTON_KIND nButtons;
    const char *szTitle, *szQuestion;
} MESSAGES[] = {
    {MESSAGE_NEW_DATA, YES_NO, "Message box", "Select a new data?"},
    {MESSAGE_TO_OPENING, YES_NO, "Message box", "Return to Opening Movie?"},
    {MESSAGE_TO_TITLE, YES_NO, "Message box", "Back to Title Menu?"},
    {MESSAGE_SELECT_CHAR, YES_NO, "Message box", "Complete making selection?"},
    {MESSAGE_NEXT_PLAYER, YES_NO, "Message box", "Select next Player? "},
    {MESSAGE_PREVIOUS_PLAYER, YES_NO, "Message box", "Back to Previous Player? "},
    {MESSAGE_TO_SELECT_CHAR, YES_NO, "Message box", "Back to Select Player? "},
    {MESSAGE_SELECT_STAGE, YES_NO, "Message box", "Select this Stage?"},
    {MESSAGE_START_STAGE, YES_NO, "Message box", "Load this Stage?"},
    {MESSAGE_NEXT_MENU, YES_NO, "Message box", "Move to next Menu?"},
    {MESSAGE_LEAVE_STAGE, YES_NO, "Message box", "Exit this Stage?"},
    {MESSAGE_SAVE, YES_NO, "Message box", "Save a new data?"},
    {MESSAGE_NO_TEXTS, OK, "Message box", "This language has no texts that can be read."},
    {MESSAGE_NO_RECORDING, OK, "Message box", "This recording is damaged."},
    {MESSAGE_NO_MAP, OK, "Message box", "There is no map in data/map."},
};

}

CQmMenuMessageBox::CQmMenuMessageBox(int nType, CQmMenuScreen* pListener, TwUiHandle hFocusWindow)
    : CQmMenuScreen(SCREEN_MESSAGE_BOX), m_pListener(pListener), m_hFocusWindow(hFocusWindow), m_nMessageType(nType)
{
    m_hWindow = CreateLayer(LAYER);
    // An unknown type leaves the box open with whatever texts its layout has.
    if (!TwAssert(nType >= 0 && nType < int(std::size(MESSAGES)), "0"))
        return;
    const auto& message = MESSAGES[nType];
    SetControlText(TITLE_TEXT, message.szTitle);
    SetControlText(QUESTION_TEXT, message.szQuestion);
    // For YES_NO this makes 0xB01003 "Yes" and 0xB01001 "No", and hides and disables 0xB01002.
    // Buttons missing from the layout are skipped; OnKey then answers by itself.
    for (size_t i = 0; i < std::size(BUTTONS); ++i) {
        TwUiWindow* pButton = FindControl(BUTTONS[i]);
        if (!pButton)
            continue;
        const auto& [szText, nAnswer] = CHOICES[message.nButtons][i];
        pButton->SetStyle(TwUiSTYLE_VISIBLE, szText != nullptr);
        pButton->SetStyle(TwUiSTYLE_DISABLED, szText == nullptr);
        pButton->SetLabel(-1, szText, nAnswer);
    }
    std::for_each(std::rbegin(BUTTONS), std::rend(BUTTONS), [this](int hButton) { FocusControl(hButton); });   // the leftmost keeps it
}

// The button carries its answer as the user value, so its position does not matter here.
void CQmMenuMessageBox::OnClick(TwUiWindow& button) { Answer(int(button.m_nUserValue)); }

// The box stays open until the manager handles the command, so it can be answered more than once.
// Its own address tells the manager which box is meant.
void CQmMenuMessageBox::Answer(int nAnswer)
{
    CQmInterfaceManager::GetInstance()->GetMenuManager()->PushCommand(MENU_CMD_ANSWER, reinterpret_cast<intptr_t>(this),
                                                                      reinterpret_cast<intptr_t>(m_pListener), m_nMessageType,
                                                                      m_hFocusWindow, nAnswer);
}

void CQmMenuMessageBox::OnKey(TwUiWindow& from, int nKey)
{
    const auto pPlace = std::find(std::begin(BUTTONS), std::end(BUTTONS), from.m_hClass);
    if (pPlace == std::end(BUTTONS)) {   // the layout has none: the keys answer
        if (nKey == KEY_CONFIRM || nKey == KEY_BACK)
            Answer(nKey == KEY_CONFIRM ? ANSWER_YES : ANSWER_NO);
        return;
    }
    // Left and right stop at the ends and do not wrap: right from 0xB01003 goes to 0xB01001, left
    // from it does nothing.
    if (nKey == KEY_RIGHT && std::next(pPlace) != std::end(BUTTONS))
        FocusControl(*std::next(pPlace));
    else if (nKey == KEY_LEFT && pPlace != std::begin(BUTTONS))
        FocusControl(*std::prev(pPlace));
}
