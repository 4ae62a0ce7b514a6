#pragma once

#include <string>
#include <string_view>

/// The languages that texts exist in; their indices stand in files and in lists on the screen.
enum TwLanguageIndex
{
    TwLANGUAGE_ENG,
    TwLANGUAGE_KOR,
    TwLANGUAGE_JPN,
    TwLANGUAGE_GER,
    TwLANGUAGE_FRA,
    TwLANGUAGE_SPA,
    TwLANGUAGE_ITA,
    TwLANGUAGE_CHN,
    MAX_LANGAUGES
};

/// The language that the program speaks. Fonts, text tables and language-specific pictures follow it.
class CTwLanguage
{
public:
    /// Does nothing for an index that is no language.
    void SetLanguage(int nIndex);

    int GetIndex() const { return m_nIndex; }
    const char* GetCode() const { return GetCode(m_nIndex); }   // "KOR"
    int GetCodePage() const { return GetCodePage(m_nIndex); }

    /// That of the user's desktop; English if it is none of these.
    static int GetUserLanguage();

    static const char* GetCode(int nIndex);
    static int GetCodePage(int nIndex);
    /// Of a text file whose name ends in "_KOR.txt" or another language's code; -1: none.
    static int GetFileLanguage(const char* szPath);
    /// The code page of a text file whose name ends in "_KOR.txt" or another language's code; 949 for other names.
    static int GetFileCodePage(const char* szPath);

private:
    int m_nIndex = TwLANGUAGE_JPN;
};

extern CTwLanguage g_Language;

bool IsUtf8(std::string_view text);

/// Bytes for a text file of that code page. What the page cannot write becomes "?", a long dash "-".
std::string EncodeText(std::string_view utf8, int nCodePage);
