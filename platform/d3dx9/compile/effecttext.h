#pragma once
// The text of an effect file after its preprocessor, cut into tokens that know their place.
#include "d3dx9compile.h"

#include <stdexcept>
#include <string>
#include <string_view>

struct TextPlace
{
    int file = 0, line = 0;
};

/// Ends compiling; becomes a line "file(line): error: text".
struct EffectError : std::runtime_error
{
    EffectError(TextPlace place, const std::string& text) : std::runtime_error(text), place(place) {}

    TextPlace place;
};

/// Text whose lines know where they come from.
class SourceText
{
public:
    void AddLine(std::string_view line, TextPlace place);
    /// Several lines, which stand in `source` from that line on. Lines count from 0.
    void AddLines(std::string_view lines, const SourceText& source, size_t nFirstLine);

    const std::string& GetText() const { return m_Text; }
    TextPlace GetPlace(size_t nLine) const;

private:
    std::string m_Text;
    std::vector<TextPlace> m_Places;
};

struct EffectSource
{
    SourceText text;
    std::vector<std::string> files;

    std::string Describe(TextPlace place, const std::string& error) const;
};

/// Macros and includes resolved. Throws EffectError.
void Preprocess(std::string_view text, const char* szFileName, const D3DXMACRO* pMacros, ID3DXInclude* pInclude, EffectSource& source);

enum class TokenKind
{
    End,
    Word,
    Number,
    String,
    Sign
};

struct Token
{
    TokenKind kind = TokenKind::End;
    std::string_view text;
    size_t offset = 0, line = 0;   // in the source's text
    TextPlace place;

    bool Is(std::string_view sign) const { return kind != TokenKind::String && text == sign; }
    /// Key words of effect files have no letter case.
    bool IsWord(const char* szLowerCase) const;
};

/// The last token has the kind End.
std::vector<Token> Tokenize(const SourceText& source);
