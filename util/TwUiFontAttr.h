#pragma once

/// How text looks. Tags in the text change it: "@(reset)@(scale=0.6,0.6)".
struct TwUiFontAttr
{
    int nType = 0;
    float fColor[4] = {1, 1, 1, 1};
    float fScaleX = 1, fScaleY = 1;
    int nStyle = 0;   // 1: italic
    int nAlign = 0;   // 0 left, 1 centre, else right
    int nSpace = 0;   // pixels after each glyph
    int nLineSpace = 0;
    bool bWrap = true;
    bool bTruncate = false;
    bool bIgnore = false;   // tags that follow have no effect
    bool bReset = false;

    /// Applies the tag at the text's "@" and moves the text behind it. false: no tag, or one without effect.
    bool ParseTag(const char** ppText);
    /// Starts from the defaults and applies all tags at the start of the text.
    void Parse(const char** ppText);
    /// Appends a tag for each value that differs from the default; bClear empties the text first. 256 bytes are enough.
    void Format(char* szOut, bool bClear) const;
};
