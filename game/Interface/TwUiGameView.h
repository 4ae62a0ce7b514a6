#pragma once

#include "TwUiDrawView.h"

#include <string>

/// The game's look of the interface; texts come from g_TextTable.
class TwUiGameView : public TwUiDrawView
{
public:
    bool GetText(int nID, char* szOut) override;

    /// A file's name, which may be in any language, for the font of the menus; empty: that lacks letters of it.
    static std::string ToMenuText(const char* szName);

protected:
    void DrawPlainFrame(int nType, const RECT& rect) override;
    void DrawTextControl(TwUiWindow* pWindow) override;
    const char* ChooseText(const TwUiWindow* pWindow, const char* szText) const override;   // until the next call
    void DrawListBoxRows(TwUiListBox* pList) override;
    void DrawListCtrlRows(TwUiListCtrl* pList) override;

private:
    void DrawFileName(const TwUiWindow& window, const RECT& rect, int nFontAttr, const char* szName);

    mutable std::string m_Text;
};
