#include "QmMenuSelectChar.h"

#include "QmGameData.h"
#include "QmInterfaceManager.h"
#include "QmMenuMessageBox.h"
#include "TwUiImageCtrl.h"
#include "TwUiSystem.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr struct
{
    int nPortrait;
    const char* szText[6];
} CHARACTERS[] = {
    {0, {"Oren Vail", "Male", "Human", "Kinght", "demo", "Completion"}},
    {1, {"Mirre Tallow", "Female", "Human", "Kinght", "demo", "Completion"}},
    {2, {"Dace Harrow", "Male", "Human", "Kinght", "demo", "Completion"}},
    {3, {"Sunna Reeve", "Female", "Human", "Kinght", "demo", "Completion"}},
    {4, {"Bram Ostley", "Male", "Human", "Kinght", "demo", "Completion"}},
    {5, {"Ilse Corran", "Female", "Human", "Kinght", "demo", "Completion"}},
    {3, {"Wyn Pardoe", "Male", "Human", "Kinght", "demo", "Completion"}},
};
constexpr int CHARACTER_COUNT = int(std::size(CHARACTERS));

constexpr CQmMenuCharColumn::Panel PANELS_OF_ONE[] = {{0x505001, {0x503004, 0x503005, 0x503006, 0x503007, 0x503008, 0x503009}}};
constexpr CQmMenuCharColumn::Panel PANELS_OF_TWO[] = {
    {0x2C05001, {0x2C04004, 0x2C04005, 0x2C04006, 0x2C04007, 0x2C04008, 0x2C04009}},
    {0x2C05002, {0x2C04003, 0x2C0400A, 0x2C0400B, 0x2C0400C, 0x2C0400D, 0x2C0400E}},
};

/// Whose pad drives the menus.
int& InputPad() { return CQmInterfaceManager::GetInstance()->GetMenuManager()->m_nInputPad; }

}

CQmMenuCharColumn::CQmMenuCharColumn(int nScreenID, int hLayer, int hFirstButton, const Panel* pPanels, int nPanels)
    : CQmMenuScreen(nScreenID), m_hFirstButton(hFirstButton), m_pPanels(pPanels), m_nPanels(nPanels)
{
    m_hWindow = CreateLayer(hLayer);
    for (int i = 0; i < CHARACTER_COUNT; ++i)
        if (TwUiWindow* pButton = FindControl(hFirstButton + i))
            pButton->SetLabel(-1, CHARACTERS[i].szText[0], i);
    for (int i = nPanels - 1; i >= 0; --i)
        ShowCharacter(i, g_QMGameData.Player[i].nCharacter);
}

/// The others wait in the dark.
void CQmMenuCharColumn::LightPanel(int nPanel) const
{
    constexpr float fWaiting = 0.35f;
    for (int i = 0; i < m_nPanels; ++i) {
        const Panel& panel = m_pPanels[i];
        const auto light = [&](int hClass) {
            if (TwUiWindow* pControl = FindControl(hClass))
                pControl->m_color[3] = i == nPanel ? 1 : fWaiting;
        };
        light(panel.hImage);
        std::for_each(std::begin(panel.hText), std::end(panel.hText), light);
    }
}

void CQmMenuCharColumn::ShowCharacter(int nPanel, int nCharacter) const
{
    const auto& character = CHARACTERS[std::clamp(nCharacter, 0, CHARACTER_COUNT - 1)];
    const Panel& panel = m_pPanels[nPanel];
    if (auto* pImage = static_cast<TwUiImageCtrl*>(FindControl(panel.hImage))) {
        const QM_UV_RECT uv = CQmInterfaceManager::GetInstance()->GetPortraitTable()->GetUVRect(character.nPortrait);
        pImage->SetImageInfo({uv.nTexID, false, uv.nLeft, uv.nTop, uv.nRight, uv.nBottom});
    }
    for (size_t i = 0; i < std::size(panel.hText); ++i)
        SetControlText(panel.hText[i], character.szText[i]);
    LightPanel(nPanel);
}

void CQmMenuCharColumn::SetParam(int n)
{
    FocusControl(m_hFirstButton + std::clamp(n, 0, CHARACTER_COUNT - 1));
    if (!HasFocus())
        TakeFocus();
    ShowFocusedCharacter();
}

void CQmMenuCharColumn::ShowFocusedCharacter() const
{
    if (HasFocus())
        ShowCharacter(GetTurn(), int(TwUiSystem::GetInstance()->GetFocusWindow()->m_nUserValue));
}

void CQmMenuCharColumn::OnClick(TwUiWindow& button) { Ask(MESSAGE_SELECT_CHAR, button); }

void CQmMenuCharColumn::OnKey(TwUiWindow& from, int nKey)
{
    if (nKey == KEY_BACK) {
        OnBack(from);
        return;
    }
    StepFocus(from, nKey, m_hFirstButton, CHARACTER_COUNT);
    ShowFocusedCharacter();
}

CQmMenuSelectChar::CQmMenuSelectChar() : CQmMenuCharColumn(SCREEN_SELECT_CHAR, 0x500000, 0x501001, PANELS_OF_ONE, 1) {}

void CQmMenuSelectChar::OnBack(TwUiWindow& from) { Ask(MESSAGE_TO_TITLE, from); }

void CQmMenuSelectChar::OnYes(int nType, TwUiWindow* pAsked)
{
    if (nType == MESSAGE_TO_TITLE) {
        Push(MENU_CMD_TITLE);
    } else if (nType == MESSAGE_SELECT_CHAR && pAsked) {
        g_QMGameData.Player[0].nCharacter = int(pAsked->m_nUserValue);
        Push(MENU_CMD_CHAR_OPENING);
    }
}

CQmMenuSelectChar2P::CQmMenuSelectChar2P() : CQmMenuCharColumn(SCREEN_SELECT_CHAR_2P, 0x2C00000, 0x2C01001, PANELS_OF_TWO, 2)
{
    InputPad() = 0;
}

void CQmMenuSelectChar2P::Update()
{
    constexpr int nHint = 0x2C04043;
    TellMissingController(nHint);
}

int CQmMenuSelectChar2P::GetTurn() const { return InputPad() == 1 ? 1 : 0; }

void CQmMenuSelectChar2P::OnBack(TwUiWindow& from) { Ask(GetTurn() == 0 ? MESSAGE_TO_TITLE : MESSAGE_PREVIOUS_PLAYER, from); }

void CQmMenuSelectChar2P::OnYes(int nType, TwUiWindow* pAsked)
{
    if (nType == MESSAGE_TO_TITLE) {
        Push(MENU_CMD_TITLE);
        InputPad() = -1;
    } else if (nType == MESSAGE_PREVIOUS_PLAYER) {
        InputPad() = 0;
        SetParam(g_QMGameData.Player[0].nCharacter);
    } else if (nType == MESSAGE_SELECT_CHAR && pAsked) {
        const int nTurn = GetTurn();
        g_QMGameData.Player[nTurn].nCharacter = int(pAsked->m_nUserValue);
        InputPad() = 1 - nTurn;
        if (nTurn == 0)
            SetParam(g_QMGameData.Player[1].nCharacter);
        else
            Push(MENU_CMD_SELECT_STAGE);
    }
}
