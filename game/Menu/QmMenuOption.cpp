#include "QmMenuOption.h"

#include "TwUiSlider.h"

#include <iterator>

namespace {

constexpr int FIRST_CAPTION = 0x601001;

constexpr struct
{
    int hValue;
    int nPos;   // -1: "On" and "Off"
} ROWS[] = {{0x606001, -1}, {0x606002, -1}, {0x606005, 5}, {0x606006, 7}, {0x606007, 2}, {0x606003, -1}, {0x606004, -1}};

int GetBackCommand(int nFrom)
{
    switch (nFrom) {
    case SCREEN_TITLE:
        return MENU_CMD_TITLE;
    case SCREEN_PREPARATION:
        return MENU_CMD_PREPARATION;
    case SCREEN_PAUSE:
        return MENU_CMD_PAUSE;
    default:
        return MENU_CMD_NONE;
    }
}

}

CQmMenuOption::CQmMenuOption(int nFrom) : CQmMenuScreen(SCREEN_OPTION), m_nFrom(nFrom)
{
    m_hWindow = CreateLayer(0x600000);
    for (size_t i = 0; i < std::size(ROWS); ++i) {
        auto* pValue = static_cast<TwUiSlider*>(FindControl(ROWS[i].hValue));
        if (!pValue)
            continue;
        pValue->m_pFocusPartner = FindControl(FIRST_CAPTION + int(i));
        if (ROWS[i].nPos != -1) {
            pValue->SetPos(ROWS[i].nPos);
            continue;
        }
        pValue->AddItem("On", 0);
        pValue->AddItem("Off", 1);
    }
}

void CQmMenuOption::OnKey(TwUiWindow& from, int nKey)
{
    const size_t nRow = size_t(from.m_hClass - FIRST_CAPTION);
    auto* pValue = nRow < std::size(ROWS) ? static_cast<TwUiSlider*>(FindControl(ROWS[nRow].hValue)) : nullptr;
    if (nKey == KEY_BACK)
        Push(GetBackCommand(m_nFrom));
    else if (pValue && (nKey == KEY_LEFT || nKey == KEY_RIGHT))
        pValue->Step(nKey == KEY_RIGHT);
    else
        StepFocus(from, nKey, FIRST_CAPTION, int(std::size(ROWS)));
}
