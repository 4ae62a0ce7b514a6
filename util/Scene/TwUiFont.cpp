/*
 * Lays out interface text and draws it as textured quads. Plain characters come from the English
 * face, other characters from the face of the local language, and named, possibly animated signs
 * from the special face. LayoutText lets a Pen walk through the text; it applies tags and breaks,
 * fills one draw list per face and notes where each line ends. Measuring stops there, while
 * DrawText goes on to submit the lists, shifted by the line ends for alignment. Each layout
 * replaces the lists, but attributes changed by tags stay in the font and apply to the next text
 * too.
 */
#include "TwUiFont.h"

#include "Parser.h"
#include "TwLanguage.h"
#include "twdiagnostics.h"
#include "twfileio.h"
#include "twkernel.h"
#include "wintext.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr int SPACE_WIDTH = 8;
constexpr int MAX_GLYPHS = 256;
constexpr int GRID_CELL = 36;
constexpr int GRID_COLUMNS_KOR = 56;
constexpr int GLYPHS_KOR = 2350;
constexpr int GLYPHS_JPN = 3936;
constexpr int FIRST_GLYPH = '!';
// 126 - 33 + 1 = 94 places.
constexpr size_t PLAIN_GLYPHS = '~' - FIRST_GLYPH + 1;   // each font has them; of the places behind them some may be empty
// A space is 32 - 33 = -1, so GetCharCode yields this value without a case of its own.
constexpr int CODE_SPACE = -1;
constexpr int CODE_INVALID = -2;
constexpr int LINE_HEIGHT = 38;
constexpr int TAB_WIDTH = 46;

// Clamps first, because converting a float beyond the range of int is undefined. The cast cuts
// toward zero: 2.9 gives 2 and -2.9 gives -2.
int Truncate(float fValue) { return int(std::clamp(fValue, -1e6f, 1e6f)); }

/// Languages whose characters take two bytes and stand in a grid.
bool IsGrid(int nLanguage) { return nLanguage == TwLANGUAGE_KOR || nLanguage == TwLANGUAGE_JPN || nLanguage == TwLANGUAGE_CHN; }

// Setting bit 32 turns 'A' (65) into 'a' (97). The subtraction is unsigned, so characters before
// 'a' become huge and one comparison checks both ends. Digits and spaces are no word characters;
// bytes from 128 on are, which holds two-byte characters together.
bool IsWordChar(BYTE c) { return c >= 128 || unsigned(c | 32) - 'a' < 26u || c == '\'' || c == ',' || c == '.'; }

/// Number of the syllable among those of KS X 1001; -1: none.
int GetKoreanIndex(BYTE nLead, BYTE nTrail)
{
    // Each lead byte has 94 places: B0 A1 gives 0 and B1 A1 gives 94. The bytes are tested as
    // well, since a low trail byte could otherwise land on a syllable of the row before.
    const int nIndex = (nLead - 0xB0) * 94 + nTrail - 0xA1;
    return nLead >= 0xB0 && nTrail >= 0xA1 && nIndex < GLYPHS_KOR ? nIndex : -1;
}

/// Cell of the character, with room for all trail bytes; -1: none.
int GetShiftJisIndex(BYTE nLead, BYTE nTrail)
{
    // Each lead byte has 192 cells. The four from 0x81 to 0x84 fill 768, so 0x88 goes on at 768
    // and the lead bytes between take no room.
    const int nBlock = nLead >= 0x81 && nLead <= 0x84   ? (nLead - 0x81) * 192
                       : nLead >= 0x88 && nLead <= 0x9F ? (nLead - 0x88) * 192 + 768
                                                        : -1;
    // 0x7F is left out: 0x7E has cell 63 and 0x80 has 64. From 0x9E to 0x9F the cell jumps from 94
    // to 97.
    const int nCell = nTrail >= 0x3F && nTrail <= 0x7E   ? nTrail - 63
                      : nTrail >= 0x80 && nTrail <= 0x9E ? nTrail - 64
                      : nTrail >= 0x9F && nTrail <= 0xFC ? nTrail - 62
                                                         : -1;
    // Lead byte 0x98 begins at 3840, so only its first 96 cells lie within the 3936.
    return nBlock >= 0 && nCell >= 0 && nBlock + nCell < GLYPHS_JPN ? nBlock + nCell : -1;
}

/// The plain sign in place of a typographic quote or dash that a language's fonts lack; 0: none.
char GetPlainSign(const char* p, int nLanguage)
{
    constexpr struct
    {
        int nLanguage;
        std::string_view sign;
        char cPlain;
    } SIGNS[] = {{TwLANGUAGE_ENG, "\x91", '\''},     {TwLANGUAGE_ENG, "\x92", '\''},     {TwLANGUAGE_ENG, "\x93", '"'},
                 {TwLANGUAGE_ENG, "\x94", '"'},      {TwLANGUAGE_ENG, "\x96", '-'},      {TwLANGUAGE_ENG, "\x97", '-'},
                 {TwLANGUAGE_KOR, "\xA1\xAE", '\''}, {TwLANGUAGE_KOR, "\xA1\xAF", '\''}, {TwLANGUAGE_KOR, "\xA1\xB0", '"'},
                 {TwLANGUAGE_KOR, "\xA1\xB1", '"'},  {TwLANGUAGE_KOR, "\xA1\xAA", '-'}};
    // The language must match too, since a byte such as 0x91 can be half of a character in a
    // two-byte code page. strncmp stops at the text's end, so a lone lead byte there isn't read
    // past.
    for (const auto& row : SIGNS)
        if (row.nLanguage == nLanguage && strncmp(p, row.sign.data(), row.sign.size()) == 0)
            return row.cPlain;
    return 0;
}

RECT GridCell(int nLeft, int nTop) { return {nLeft, nTop, nLeft + GRID_CELL, nTop + GRID_CELL}; }

}

CTwUiFont::CTwUiFont()
{
    // Loaded once and kept, because plain characters use this face whatever the language is.
    LoadFont(TwLANGUAGE_ENG, SPACE_WIDTH);
    UpdateLanguage();
    LoadSpecialFont(Kernel().GetFullName("Interface\\Font\\Font_Special.txt"));
}

CTwUiFont::~CTwUiFont()
{
    for (TwUiFontFace& face : m_Faces)
        ReleaseFace(face);
}

void CTwUiFont::ReleaseFace(TwUiFontFace& face)
{
    if (face.nTexID != -1)
        Kernel().ReleaseTexture(face.nTexID);
    // Also empties the glyph list, to which LoadUVList only appends.
    face = TwUiFontFace();
}

void CTwUiFont::UpdateLanguage()
{
    // While English is set the local face stays loaded, so going back to its language costs
    // nothing.
    if (g_Language.GetIndex() == TwLANGUAGE_ENG || g_Language.GetIndex() == m_nLanguage)
        return;
    m_nLanguage = g_Language.GetIndex();
    // Must come before LoadFont, which overwrites nTexID and would lose the old texture.
    ReleaseFace(m_Faces[LOCAL]);
    LoadFont(m_nLanguage, SPACE_WIDTH);
}

void CTwUiFont::LoadFont(int nLanguage, int nSpaceWidth)
{
    TwUiFontFace& face = m_Faces[nLanguage == TwLANGUAGE_ENG ? ENGLISH : LOCAL];
    // These languages share one texture and one list of edges; the test needs their constants to
    // lie in a row.
    const bool bEuropean = nLanguage >= TwLANGUAGE_GER && nLanguage <= TwLANGUAGE_ITA;
    const std::string texture = std::string("Interface\\Font\\Font_0_") + (bEuropean ? "EURO" : CTwLanguage::GetCode(nLanguage)) + ".dds";
    face.nTexID = Kernel().LoadTexture(texture.c_str(), 0);
    // Without a texture the face gets no glyph list, and SubmitDrawList passes over it.
    if (!TwAssert(face.nTexID != -1, "pFont->nTexID != -1 : 텍스쳐 오류"))
        return;
    face.nSpaceWidth = nSpaceWidth;
    // Korean and Japanese glyphs lie in a regular grid whose cells GetGlyph computes, so a count
    // is enough. The others need the edges from a list.
    if (nLanguage == TwLANGUAGE_KOR)
        face.nGlyphCount = GLYPHS_KOR;
    else if (nLanguage == TwLANGUAGE_JPN)
        face.nGlyphCount = GLYPHS_JPN;
    else if (TwAssert(nLanguage != TwLANGUAGE_CHN, "0"))
        LoadUVList(Kernel().GetFullName(bEuropean ? "Interface\\Font\\Font0_EURO.txt" : "Interface\\Font\\Font_0_ENG.txt"), face);
}

/// "v:" and two numbers give a row's top and bottom; after it come left and right of each glyph. ";" begins a comment.
bool CTwUiFont::LoadUVList(const std::string& path, TwUiFontFace& face)
{
    const CTwFileData file(path.c_str());
    if (!TwAssert(bool(file), "0 : 파일 열기 오류"))
        return false;
    const char* p = static_cast<const char*>(file.GetData());
    const char* const pEnd = p + file.GetSize();
    LONG values[4] = {};   // top and bottom of the row, left and right of the glyph
    // Next place to fill in values. After a full glyph it returns to 2, so the row's edges serve
    // the glyphs that follow: "v:10 40 5 20 22 30" gives two glyphs from 10 to 40, one from 5 to
    // 20 and one from 22 to 30.
    int nValue = 0;
    bool bDamaged = false;
    while (p < pEnd && face.Glyphs.size() < MAX_GLYPHS) {
        if (*p == ';') {
            p = std::find(p, pEnd, '\n');
        } else if (*p == 'v' && p + 1 < pEnd && p[1] == ':') {
            bDamaged |= nValue % 2 != 0;   // a glyph has no right edge
            nValue = 0;
            p += 2;
        } else if (*p >= '0' && *p <= '9') {
            LONG nNumber = 0;
            // The cap prevents overflow: from 1,000,000 the next step reaches at most 10,000,009
            // before it is cut again.
            for (; p < pEnd && *p >= '0' && *p <= '9'; ++p)
                nNumber = std::min<LONG>(nNumber * 10 + *p - '0', 1000000);
            values[nValue++] = nNumber;
            if (nValue == 4) {
                bDamaged |= face.Glyphs.size() < PLAIN_GLYPHS && (values[2] >= values[3] || values[0] >= values[1]);
                face.Glyphs.push_back({values[2], values[0], values[3], values[1]});
                nValue = 2;
            }
            // A number can end right at pEnd, where no further step may be taken.
            p += p < pEnd;   // whatever ends a number
        } else {
            ++p;
        }
    }
    // A damaged list is told of but still used; GetGlyph checks each code against its size.
    face.nGlyphCount = int(face.Glyphs.size());
    if (bDamaged || face.Glyphs.size() < PLAIN_GLYPHS)
        TwTellFile("%s is damaged", path.c_str());
    return true;
}

bool CTwUiFont::LoadSpecialFont(const std::string& path)
{
    const size_t nFile = path.rfind('\\') + 1;
    CParser parser;
    parser.Initialize(true);
    parser.EnableBlockComments(true);
    // Added before the parse, so that ReadSpecialGlyphs can tell these words from glyph names.
    for (const char* szKeyword : {"SET_ANI_SPECIALCHAR", "SET_ANI_SPEED", "SET_ANI_FRAME_COUNT", "SET_ANI_FRAME"})
        parser.AddKeyword(szKeyword);
    CTokenList list;
    if (!TwAssert(parser.ParseFile(path.substr(0, nFile).c_str(), path.substr(nFile).c_str(), list) && parser.ProcessMacros(list),
                  "0 : Unable to read UV List File"))
        return false;
    m_Faces[SPECIAL].nTexID = Kernel().LoadTexture("Interface\\Font\\Font_Special.dds", 0);
    if (!ReadSpecialGlyphs(list))
        TwTellFile("%s is damaged", path.c_str());
    return true;
}

/// A plain glyph is a name and its edges; an animated one begins with a keyword, as do its values and each of its frames.
/// false: something was no part of a glyph, or missing.
bool CTwUiFont::ReadSpecialGlyphs(const CTokenList& list)
{
    TwUiFontFace& face = m_Faces[SPECIAL];
    auto itr = list.begin();
    bool bDamaged = false;
    // Takes the token only if it is an integer. Another token stays for the main loop and the
    // value becomes 0, so a missing edge doesn't swallow the next glyph's name.
    const auto nextInteger = [&] {
        const bool bInteger = itr != list.end() && itr->IsInteger();
        bDamaged |= !bInteger;
        return bInteger ? (itr++)->GetInteger() : 0;
    };
    const auto addFrame = [&] {
        LONG edges[4];
        for (LONG& nEdge : edges)
            nEdge = nextInteger();
        // The four edges are taken even when the face is full, which keeps the reading in step.
        if (TwAssert(face.Glyphs.size() < MAX_GLYPHS, "nFrame < 256"))
            face.Glyphs.push_back({edges[0], edges[1], edges[2], edges[3]});
    };
    const auto addGlyph = [&](const char* szName) {
        TwUiSpecialGlyph glyph;
        glyph.Name = szName;
        _strlwr(glyph.Name.data());
        // Frames belong to a glyph by position alone, so the name must be added before its frames.
        glyph.nFirstFrame = int(face.Glyphs.size());
        m_SpecialGlyphs.push_back(glyph);
    };
    while (itr != list.end()) {
        const CToken& token = *itr++;
        if (token.IsString()) {
            addGlyph(token.GetString());
            addFrame();
            continue;
        }
        const std::string keyword = token.GetKeyword();
        // A token that is neither name nor keyword, such as a surplus number, marks the damage,
        // and reading goes on behind it.
        bDamaged |= keyword.empty();
        if (keyword == "SET_ANI_SPECIALCHAR" && itr != list.end())
            addGlyph((itr++)->GetString());
        else if (keyword == "SET_ANI_FRAME")
            addFrame();
        else if (keyword == "SET_ANI_SPEED" && !m_SpecialGlyphs.empty())
            m_SpecialGlyphs.back().nSpeed = nextInteger();
        else if (keyword == "SET_ANI_FRAME_COUNT" && !m_SpecialGlyphs.empty())
            m_SpecialGlyphs.back().nFrameCount = nextInteger();
    }
    // Animations that say they have more frames than were given.
    for (TwUiSpecialGlyph& glyph : m_SpecialGlyphs)
        glyph.nFrameCount = std::min(glyph.nFrameCount, int(face.Glyphs.size()) - glyph.nFirstFrame);
    face.nGlyphCount = int(face.Glyphs.size());
    return !bDamaged;
}

void CTwUiFont::AdvanceSpecialFrames(int nTick)
{
    // nSpeed is the number of ticks for a frame: with speed 5 and 3 frames, ticks 5, 10 and 15
    // lead from frame 0 to 1, 2 and 0. A speed of 0 counts as 1, which avoids a remainder by zero.
    for (TwUiSpecialGlyph& glyph : m_SpecialGlyphs)
        if (glyph.nFrameCount > 0 && nTick % std::max(glyph.nSpeed, 1) == 0)
            glyph.nCurFrame = (glyph.nCurFrame + 1) % glyph.nFrameCount;
}

/// Frame of the special glyph named behind the "@"; -1: none. Moves the text behind the name and a ")" that ends it.
int CTwUiFont::FindSpecialGlyph(const char** ppText) const
{
    for (const TwUiSpecialGlyph& glyph : m_SpecialGlyphs) {
        const char* szName = *ppText + 1;
        // The first name that begins the text wins. If "ab" stands before "abc", "@abc" finds "ab"
        // and leaves the "c" as text, so longer names must come first.
        if (glyph.Name.empty() || _strnicmp(szName, glyph.Name.c_str(), glyph.Name.size()) != 0)
            continue;
        *ppText = szName + glyph.Name.size();
        if (**ppText == ')')
            ++*ppText;
        return glyph.nFirstFrame + glyph.nCurFrame;
    }
    return -1;
}

/// Code of the character at szText, its bytes, and whether the English face has it.
int CTwUiFont::GetCharCode(const char* szText, int* pBytes, bool* pEnglish) const
{
    // m_nLanguage still names the last local language while English is set, so the current
    // language is asked first.
    const int nLanguage = g_Language.GetIndex() == TwLANGUAGE_ENG ? int(TwLANGUAGE_ENG) : m_nLanguage;
    const BYTE c = BYTE(*szText);
    const char cPlain = c < 128 ? char(c) : GetPlainSign(szText, nLanguage);
    *pBytes = CharBytes(szText, CTwLanguage::GetCodePage(nLanguage));
    *pEnglish = cPlain != 0;
    // Index into the English glyphs: 'A' is 65 - 33 = 32. Control characters fall below 0.
    if (cPlain)
        return cPlain - FIRST_GLYPH;
    if (nLanguage == TwLANGUAGE_ENG)
        return CODE_INVALID;
    // For a grid the code only has to differ from CODE_INVALID, as GetGlyph works from the bytes
    // themselves. Otherwise it is an index into the local glyphs: 0xE4 gives 228 - 33 = 195.
    return IsGrid(nLanguage) ? c | BYTE(szText[1]) << 8 : c - FIRST_GLYPH;
}

bool CTwUiFont::CanWrite(const char* szText) const
{
    int nBytes;
    // GetCharCode sets nBytes in the body before the step uses it.
    for (const char* p = szText; *p; p += nBytes) {
        bool bEnglish;
        RECT texel;
        const int nCode = GetCharCode(p, &nBytes, &bEnglish);
        // A space passes without a glyph. Tags aren't interpreted here, and a tabulator or line
        // end has a code below 0, which makes the answer false.
        if (*p != ' ' && (nCode == CODE_INVALID || !GetGlyph(nCode, bEnglish, p, &texel)))
            return false;
    }
    return true;
}

bool CTwUiFont::GetGlyph(int nCode, bool bEnglish, const char* szText, RECT* pTexel) const
{
    if (!bEnglish && IsGrid(m_nLanguage)) {
        const BYTE nLead = BYTE(szText[0]), nTrail = BYTE(szText[1]);
        if (m_nLanguage == TwLANGUAGE_KOR) {
            // Index 57 lies in column 1 of row 1, so its cell begins at 36, 36. For -1 the cell
            // means nothing and only the result counts.
            const int n = GetKoreanIndex(nLead, nTrail);
            *pTexel = GridCell(n % GRID_COLUMNS_KOR * GRID_CELL, n / GRID_COLUMNS_KOR * GRID_CELL);
            return n >= 0;
        }
        // Blocks of 16 columns and 93 rows beside one another.
        constexpr int nColumns = 16, nBlock = 1488;
        // Cell 1500 is the 12th of block 1, counted from 0: column 16 + 12 = 28, row 0, so its
        // left edge is 28 * 36 = 1008.
        const int n = m_nLanguage == TwLANGUAGE_JPN ? GetShiftJisIndex(nLead, nTrail) : -1;
        *pTexel = GridCell((n / nBlock * nColumns + n % nColumns) * GRID_CELL, n % nBlock / nColumns * GRID_CELL);
        return n >= 0;
    }
    const TwUiFontFace& face = m_Faces[bEnglish ? ENGLISH : LOCAL];
    // Refuses spaces and control characters, whose codes are negative, and codes behind the end of
    // a short list.
    if (nCode < 0 || nCode >= int(face.Glyphs.size()))
        return false;
    *pTexel = face.Glyphs[nCode];
    return true;
}

// Gives the width that MeasureWord adds up for wrapping; when drawing, AddGlyph moves the pen by
// its own sum.
int CTwUiFont::GetGlyphAdvance(int nCode, int nLanguage) const
{
    switch (nLanguage) {
    case TwLANGUAGE_KOR:
        // 28 is 0.8 * 35, so the width doesn't jump at the limit; smaller scales are measured no
        // narrower.
        return Truncate(m_Attr.nSpace + (m_Attr.fScaleX < 0.8f ? 28 : m_Attr.fScaleX * 35));
    case TwLANGUAGE_JPN:
        return Truncate(m_Attr.nSpace + (m_Attr.fScaleX < 0.7f ? 25.2f : m_Attr.fScaleX * 36));
    case TwLANGUAGE_CHN:
        return 24;
    }
    const std::vector<RECT>& glyphs = m_Faces[ENGLISH].Glyphs;
    if (nCode < 0 || nCode >= int(glyphs.size()))
        return 5;
    // A glyph 20 wide at scale 0.5 with a spacing of 1 gives 18 * 0.5 + 1 = 10.
    return Truncate((glyphs[nCode].right - glyphs[nCode].left - 2) * m_Attr.fScaleX + m_Attr.nSpace);
}

int CTwUiFont::MeasureWord(const char* szText) const
{
    int nWidth = 0;
    // Also stops at "@" and a backslash, so no tag or written break is measured as part of a word.
    while (*szText && IsWordChar(BYTE(*szText))) {
        bool bEnglish;
        int nBytes;
        const int nCode = GetCharCode(szText, &nBytes, &bEnglish);
        if (nCode != CODE_INVALID)
            nWidth += GetGlyphAdvance(nCode, bEnglish ? int(TwLANGUAGE_ENG) : m_nLanguage);
        else if (!m_Faces[SPECIAL].Glyphs.empty())
            nWidth += m_Faces[SPECIAL].Glyphs[0].right - m_Faces[SPECIAL].Glyphs[0].left;
        szText += nBytes;
    }
    return nWidth;
}

/// Writes one text into the draw lists of its font, glyph by glyph.
class CTwUiFont::Pen
{
public:
    Pen(CTwUiFont& font, int nLeft, int nTop, int nRight)
        : m_Font(font), m_Attr(font.m_Attr), m_nLeft(nLeft), m_nRight(nRight), m_x(nLeft), m_y(nTop)
    {}

    /// Applies a tag, or draws the special glyph that it names.
    bool ReadTag(const char** ppText)
    {
        const char* const pStart = *ppText;
        if (*pStart != '@')
            return false;
        // A text that hasn't moved means that no tag was read, and the "@" may name a special
        // glyph instead. If it doesn't, false leaves the "@" to ReadCharacter.
        m_Attr.ParseTag(ppText);
        if (*ppText != pStart)
            return true;
        const int nFrame = m_Font.FindSpecialGlyph(ppText);
        if (nFrame != -1)
            AddSpecial(nFrame);
        return nFrame != -1;
    }

    /// A tabulator or line end, also written as \t and \n in the text.
    bool ReadBreak(const char** ppText)
    {
        const char* const p = *ppText;
        // Behind a backslash p[1] is at worst the ending 0, which counts as no escape.
        const char cEscaped = *p == '\\' ? p[1] : 0;
        const bool bTab = *p == '\t' || cEscaped == 't';
        if (!bTab && *p != '\n' && cEscaped != 'n')
            return false;
        if (bTab)
            Tabulate();
        else
            EndLine(m_nLeft);
        *ppText += cEscaped ? 2 : 1;
        return true;
    }

    void ReadCharacter(const char** ppText)
    {
        const char* const p = *ppText;
        bool bEnglish;
        int nBytes;
        // The text moves on by nBytes in each case, so the layout comes to an end. A character
        // without a glyph is drawn as the first special glyph.
        const int nCode = m_Font.GetCharCode(p, &nBytes, &bEnglish);
        *ppText += nBytes;
        RECT texel;
        if (bEnglish && nCode == CODE_SPACE)
            m_x += Truncate(m_Font.m_Faces[ENGLISH].nSpaceWidth * m_Attr.fScaleX) + Truncate(m_Attr.nSpace * m_Attr.fScaleX);
        else if (bEnglish && nCode < 0)
            return;   // a control character
        else if (nCode != CODE_INVALID && m_Font.GetGlyph(nCode, bEnglish, p, &texel))
            AddGlyph(bEnglish ? ENGLISH : LOCAL, texel);
        else
            AddSpecial(0);
    }

    // A word that ends exactly on the right edge still fits.
    bool HasRoomFor(const char* szWord) const { return m_x + m_Font.MeasureWord(szWord) <= m_nRight; }

    /// Goes on in the next line at x = nNext.
    void EndLine(int nNext)
    {
        // Must be noted before m_x is set back, since alignment and text width are worked out from
        // it.
        m_Font.m_LineEnds.push_back(m_x);
        m_x = nNext;
        // Without extra spacing a line is 38 high at scale 1 and 19 at scale 0.5.
        m_y += Truncate((m_Attr.nLineSpace + LINE_HEIGHT) * m_Attr.fScaleY);
    }

    int GetX() const { return m_x; }
    int GetY() const { return m_y; }

private:
    void Tabulate()
    {
        const int nTab = Truncate((m_Attr.nSpace + TAB_WIDTH) * m_Attr.fScaleX);
        // A tab that reaches the right edge carries its rest into the next line: with edges 0 and
        // 100, the pen at 80 and a tab of 46, that line begins at 26.
        if (m_nRight == -1 || m_x + nTab < m_nRight)
            m_x += nTab;
        else
            EndLine(m_nLeft + m_x + nTab - m_nRight);
    }

    /// Adds a glyph whose middle lies on the middle of the line.
    void AddGlyph(int nFace, const RECT& texel)
    {
        // Half the height is cut once and used both ways: 35 texels at scale 1 reach 17 up and 17
        // down.
        const LONG nWidth = texel.right - texel.left, nHalf = Truncate((texel.bottom - texel.top) * m_Attr.fScaleY / 2);
        const float* c = m_Attr.fColor;
        // The ends noted so far are as many as the lines before this one, so their count is the
        // line's number. Colour and alpha are copied, so a later tag doesn't change this glyph.
        m_Font.m_DrawLists[nFace].push_back({int(m_Font.m_LineEnds.size()),
                                             {c[0], c[1], c[2], c[3] * m_Font.m_fAlpha},
                                             {m_x, m_y - nHalf, m_x + Truncate(nWidth * m_Attr.fScaleX), m_y + nHalf},
                                             texel,
                                             nFace != SPECIAL && m_Attr.nStyle == 1});
        m_x += Truncate((nWidth + m_Attr.nSpace) * m_Attr.fScaleX);
    }

    void AddSpecial(int nFrame)
    {
        const std::vector<RECT>& glyphs = m_Font.m_Faces[SPECIAL].Glyphs;
        // Without a special font even frame 0 is missing; then nothing is drawn and the pen stays.
        if (nFrame < int(glyphs.size()))
            AddGlyph(SPECIAL, glyphs[nFrame]);
    }

    CTwUiFont& m_Font;
    // A tag read by the pen therefore still holds when SubmitDrawList reads the alignment and
    // scale.
    TwUiFontAttr& m_Attr;   // the font's
    const int m_nLeft, m_nRight;
    int m_x, m_y;
};

/// Fills the draw lists and the ends of the lines.
void CTwUiFont::LayoutText(int nLeft, int nTop, int nRight, const char* szText, int* pWidth, int* pHeight)
{
    for (auto& list : m_DrawLists)
        list.clear();
    m_LineEnds.clear();
    *pWidth = *pHeight = 0;
    // Leaves no lines at all. Any other text notes at least one line end, which max_element below
    // needs.
    if (!*szText)
        return;
    m_Attr.bIgnore = false;
    const bool bCanWrap = nRight != -1 && nLeft < nRight && g_Language.GetIndex() != TwLANGUAGE_JPN;
    Pen pen(*this, nLeft, nTop, nRight);
    BYTE cPrevious = 0;
    for (const char* p = szText; *p;) {
        // Tags and breaks come first, as ReadCharacter would take "@" or a backslash for a glyph.
        // They leave cPrevious alone, so a word behind a tag is judged by the character before the
        // tag.
        if (pen.ReadTag(&p) || pen.ReadBreak(&p))
            continue;
        // Asks for room only where a word begins: in "hello world" once, at the "w". The first
        // character is left out, since cPrevious is still 0.
        const bool bNewWord = cPrevious && !IsWordChar(cPrevious) && IsWordChar(BYTE(*p));
        if (bNewWord && bCanWrap && m_Attr.bWrap && !pen.HasRoomFor(p))
            pen.EndLine(nLeft);
        // The lead byte of a two-byte character is at least 128, so a run of such characters
        // counts as one word.
        cPrevious = BYTE(*p);
        pen.ReadCharacter(&p);
    }
    // The last line has no break to note its end.
    m_LineEnds.push_back(pen.GetX());
    *pWidth = *std::max_element(m_LineEnds.begin(), m_LineEnds.end()) - nLeft;
    *pHeight = pen.GetY() - nTop;
}

void CTwUiFont::DrawText(int x, int y, int nRight, int, const char* szText, float fAlpha)
{
    // Must be set before the layout, which multiplies it into the colour of each glyph.
    m_fAlpha = fAlpha;
    int nWidth, nHeight;
    // Glyphs are centred on the pen's y, so the pen starts HALF_LINE below the y that was given.
    LayoutText(x, y + HALF_LINE, nRight, szText, &nWidth, &nHeight);
    for (int nFace = 0; nFace < FACE_COUNT; ++nFace)
        SubmitDrawList(nFace, nRight);
}

// Tags take effect here as in drawing. The height runs from the first line to the last: two lines
// at scale 1 without extra spacing give 38, a single one gives 0.
void CTwUiFont::MeasureText(int* pWidth, int* pHeight, int* pLines, int x, int y, int nRight, int, const char* szText)
{
    LayoutText(x, y, nRight, szText, pWidth, pHeight);
    *pLines = int(m_LineEnds.size());
}

void CTwUiFont::SubmitDrawList(int nFace, int nRight) const
{
    constexpr int nGlyphs = 3, nFullSlant = 10;
    const int nTexture = m_Faces[nFace].nTexID;
    if (nTexture == -1)
        return;
    CTwKernel& kernel = Kernel();
    for (const TwUiFontDrawItem& item : m_DrawLists[nFace]) {
        int nShift = 0;
        // Alignment 1 centres, other values but 0 go to the right: with the edge at 200 and a line
        // end at 140 the shift is 30 or 60. The value left by the last tag holds for the whole
        // text.
        if (nRight != -1 && m_Attr.nAlign != 0)
            nShift = (nRight - m_LineEnds[item.nLine]) / (m_Attr.nAlign == 1 ? 2 : 1);
        const int nLeft = item.rcScreen.left + nShift, nEnd = item.rcScreen.right + nShift;
        const int nTop = item.rcScreen.top, nBottom = item.rcScreen.bottom;
        // Only the upper corners move, by 10 at scale 1, which slants the glyph to the right.
        const int nSlant = item.bItalic ? Truncate(nFullSlant * m_Attr.fScaleX) : 0;
        const RECT& texel = item.rcTexel;
        // Corners go in the order upper left, upper right, lower left, lower right.
        kernel.DrawUIQuad(nGlyphs, nLeft + nSlant, nTop, nEnd + nSlant, nTop, nLeft, nBottom, nEnd, nBottom, 0, item.fColor[0],
                          item.fColor[1], item.fColor[2], item.fColor[3], nTexture, texel.left, texel.top, texel.right, texel.bottom, -1,
                          false);
    }
}
