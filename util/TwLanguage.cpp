/*
 * Maps language numbers to codes, locales and code pages through one table, and finds the language
 * of the user or of a file name. The rest checks text for UTF-8 and converts it from there to a
 * code page, one character at a time.
 */
#include "TwLanguage.h"

#include "twdiagnostics.h"
#include "winsystem.h"
#include "wintext.h"

#include <cstring>

CTwLanguage g_Language;

namespace {

// The position of an entry is its language number.
constexpr struct
{
    const char *szCode, *szLocale;
    int nCodePage;
} LANGUAGES[MAX_LANGAUGES] = {
    {"ENG", "en", CP_WESTERN}, {"KOR", "ko", CP_KOREAN},  {"JPN", "ja", CP_JAPANESE}, {"GER", "de", CP_WESTERN},
    {"FRA", "fr", CP_WESTERN}, {"SPA", "es", CP_WESTERN}, {"ITA", "it", CP_WESTERN},  {"CHN", "zh", CP_KOREAN},
};

bool IsLanguage(int nIndex) { return nIndex >= 0 && nIndex < MAX_LANGAUGES; }

}

void CTwLanguage::SetLanguage(int nIndex)
{
    if (TwAssert(IsLanguage(nIndex), "nLocal > -1 && nLocal < MAX_LANGAUGES"))
        m_nIndex = nIndex;
}

int CTwLanguage::GetUserLanguage()
{
    // Stays empty if the call fails, which matches no entry and gives English.
    char szName[16] = "";
    GetLocaleInfoA(LOCALE_USER_DEFAULT, LOCALE_SISO639LANGNAME, szName, sizeof szName);
    for (int i = 0; i < MAX_LANGAUGES; ++i)
        if (strcmp(LANGUAGES[i].szLocale, szName) == 0)
            return i;
    return TwLANGUAGE_ENG;
}

const char* CTwLanguage::GetCode(int nIndex) { return IsLanguage(nIndex) ? LANGUAGES[nIndex].szCode : ""; }

// An unknown number gives Korean, and so does a file name without a language code, for which
// GetFileLanguage returns -1.
int CTwLanguage::GetCodePage(int nIndex) { return IsLanguage(nIndex) ? LANGUAGES[nIndex].nCodePage : CP_KOREAN; }

int CTwLanguage::GetFileLanguage(const char* szPath)
{
    const std::string_view path = szPath;
    const size_t nCode = path.rfind('_');
    if (nCode != path.npos)
        for (int i = 0; i < MAX_LANGAUGES; ++i)
            if (path.size() == nCode + sizeof "_KOR.txt" - 1 && _strnicmp(szPath + nCode + 1, LANGUAGES[i].szCode, 3) == 0)
                return i;
    return -1;
}

int CTwLanguage::GetFileCodePage(const char* szPath) { return GetCodePage(GetFileLanguage(szPath)); }

bool IsUtf8(std::string_view text)
{
    int nMissing = 0;   // bytes of a character that has begun
    for (const unsigned char c : text) {
        const bool bGoesOn = (c & 0xC0) == 0x80;
        if (bGoesOn != (nMissing > 0))
            return false;
        // The first byte tells how many must follow: E2 80 93 takes the count through 2, 1 and 0.
        nMissing = bGoesOn ? nMissing - 1 : c >= 0xF0 ? 3 : c >= 0xE0 ? 2 : c >= 0xC0 ? 1 : 0;
    }
    return nMissing == 0;
}

std::string EncodeText(std::string_view utf8, int nCodePage)
{
    constexpr size_t nMostBytes = 2;   // of a character; FromUtf8 escapes others for paths
    std::string text;
    while (!utf8.empty()) {
        // At least one byte is taken, so the loop advances even over a stray continuation byte.
        size_t nBytes = 1;
        while (nBytes < utf8.size() && (utf8[nBytes] & 0xC0) == 0x80)
            ++nBytes;
        const std::string character = FromUtf8(utf8.substr(0, nBytes), nCodePage);
        if (character.size() <= nMostBytes && character != "?")
            text += character;
        else
            text += utf8.starts_with("\xE2\x80\x93") || utf8.starts_with("\xE2\x80\x94") ? '-' : '?';   // the long dashes
        utf8.remove_prefix(nBytes);
    }
    return text;
}
