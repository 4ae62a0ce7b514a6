#include "QmButtonNames.h"

#include "QmInput.h"
#include "QmTextTable.h"
#include "winkeys.h"

#include <cstring>
#include <utility>

namespace {

constexpr char KEY_COLOR[] = "@(color=255,205,110,255)";
constexpr char ARROWS[] = "";   // have no label in letters
constexpr int ARROWS_TEXT = 113;

/// Single letters are places of a US keyboard.
constexpr struct
{
    const char *szButton, *szKeys, *szSecondKeys;   // the last are the second player's beside a controller; null: he lacks the button
} BUTTONS[] = {
    {"btn_ok", "Enter", "End"},  {"btn_cancel", "Backspace", "Page Down"},
    {"btn_list", "W S", "W S"},  {"btn_a", "K", "End"},
    {"btn_b", "L", "Page Down"}, {"btn_x", "J", "Home"},
    {"btn_y", "I", "Page Up"},   {"btn_lb", "R", "R"},
    {"btn_rb", "E", nullptr},    {"btn_lt", "U", nullptr},
    {"btn_rt", "O", nullptr},    {"btn_ls", "W A S D", "W A S D"},
    {"btn_rs", ARROWS, ARROWS},  {"btn_rp", "C", nullptr},
};

std::string GetLabels(const std::string& keys)
{
    if (keys == ARROWS)
        return GetTableText(ARROWS_TEXT);
    std::string labels = keys;
    for (size_t i = 0; i < keys.size(); ++i) {
        const bool bAlone = (i == 0 || keys[i - 1] == ' ') && (i + 1 == keys.size() || keys[i + 1] == ' ');
        if (bAlone)
            labels[i] = GetKeyLabel(keys[i]);
    }
    return labels;
}

/// Of a hint, with one of the gaps beside it.
void ErasePart(std::string& text, size_t nPlace)
{
    const size_t nBefore = text.rfind(HINT_GAP, nPlace), nBehind = text.find(HINT_GAP, nPlace);
    if (nBefore != std::string::npos)
        text.erase(nBefore, nBehind == std::string::npos ? nBehind : nBehind - nBefore);
    else
        text.erase(0, nBehind == std::string::npos ? nBehind : nBehind + strlen(HINT_GAP));
}

}

std::string NameButtons(const char* szText, int nPlayer, const char* szColor)
{
    const PAD_KIND pad = CQmInput::HasInstance() ? CQmInput::GetInstance()->GetPadKind(nPlayer) : PAD_KEYBOARD;
    std::string text = szText;
    if (pad == PAD_CONTROLLER)
        return text;   // the font has the pictures
    for (const auto& button : BUTTONS) {
        const std::string tag = std::string("@") + button.szButton;
        for (size_t nPlace = text.find(tag); nPlace != std::string::npos; nPlace = text.find(tag, nPlace)) {
            const char* szKeys = pad == PAD_KEYBOARD ? button.szKeys : button.szSecondKeys;
            if (szKeys)
                text.replace(nPlace, tag.size(), KEY_COLOR + GetLabels(szKeys) + szColor);
            else
                ErasePart(text, std::exchange(nPlace, 0));
        }
    }
    return text;
}
