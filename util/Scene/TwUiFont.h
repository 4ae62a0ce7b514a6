#pragma once

#include "TwUiFontAttr.h"
#include "wintypes.h"

#include <string>
#include <vector>

class CTokenList;

/// One font texture with its glyphs; Korean and Japanese glyphs stand in a fixed grid and need no table.
struct TwUiFontFace
{
    int nTexID = -1;
    std::vector<RECT> Glyphs;
    int nGlyphCount = 0;
    int nSpaceWidth = 0;
};

/// A picture or a small animation that text calls up by name: "@btn_a".
struct TwUiSpecialGlyph
{
    std::string Name;
    int nFirstFrame = 0;
    int nSpeed = 0;   // ticks per frame
    int nFrameCount = -1;
    int nCurFrame = 0;
};

/// One glyph of a text, laid out.
struct TwUiFontDrawItem
{
    int nLine;
    float fColor[4];
    RECT rcScreen;
    RECT rcTexel;
    bool bItalic;
};

/// Draws text in the current language from bitmap fonts, through the kernel's 2D layer. What the tags of a text set holds for
/// the texts after it too, until one begins with "@(reset)".
class CTwUiFont
{
public:
    static constexpr int HALF_LINE = 14;   // from the place where a text is drawn down to the middle of its first line, at any scale

    /// The kernel's current directory must be the one that holds "Interface".
    CTwUiFont();
    ~CTwUiFont();
    CTwUiFont(const CTwUiFont&) = delete;
    CTwUiFont& operator=(const CTwUiFont&) = delete;

    /// Loads the glyphs of a language chosen since.
    void UpdateLanguage();

    /// Whether it has a glyph for every character of a text in the current language.
    bool CanWrite(const char* szText) const;

    /// nRight -1: no edge. nExtra is not used.
    void DrawText(int x, int y, int nRight, int nExtra, const char* szText, float fAlpha);
    void MeasureText(int* pWidth, int* pHeight, int* pLines, int x, int y, int nRight, int nExtra, const char* szText);

    static void ParseAttributes(TwUiFontAttr* pAttr, const char** ppText) { pAttr->Parse(ppText); }
    static void FormatAttributes(char* szOut, bool bClear, const TwUiFontAttr* pAttr) { pAttr->Format(szOut, bClear); }

    /// Once a frame.
    void AdvanceSpecialFrames(int nTick);

private:
    enum
    {
        ENGLISH,
        LOCAL,
        SPECIAL,
        FACE_COUNT
    };

    class Pen;

    void LoadFont(int nLanguage, int nSpaceWidth);
    bool LoadUVList(const std::string& path, TwUiFontFace& face);
    bool LoadSpecialFont(const std::string& path);
    bool ReadSpecialGlyphs(const CTokenList& list);
    void ReleaseFace(TwUiFontFace& face);

    void LayoutText(int nLeft, int nTop, int nRight, const char* szText, int* pWidth, int* pHeight);
    int FindSpecialGlyph(const char** ppText) const;
    int GetCharCode(const char* szText, int* pBytes, bool* pEnglish) const;
    bool GetGlyph(int nCode, bool bEnglish, const char* szText, RECT* pTexel) const;
    int MeasureWord(const char* szText) const;
    int GetGlyphAdvance(int nCode, int nLanguage) const;
    void SubmitDrawList(int nFace, int nRight) const;

    TwUiFontFace m_Faces[FACE_COUNT];
    std::vector<TwUiSpecialGlyph> m_SpecialGlyphs;
    TwUiFontAttr m_Attr;
    int m_nLanguage = 0;   // of the local face
    std::vector<TwUiFontDrawItem> m_DrawLists[FACE_COUNT];
    std::vector<int> m_LineEnds;
    float m_fAlpha = 1;
};
