#include "TextTools.h"
#include "TwLanguage.h"
#include "wintext.h"

CString FromLanguageText(const char* szText) { return FromUtf8(ToUtf8(szText, g_Language.GetCodePage())); }
CString ToLanguageText(const CString& strText) { return EncodeText(ToUtf8(strText), g_Language.GetCodePage()); }

bool ContainsText(const CString& strText, const CString& strFind, bool bAnyCase)
{
    const auto compare = bAnyCase ? _strnicmp : strncmp;
    const char* p = strText.c_str();
    while (*p && compare(p, strFind.c_str(), strFind.size()) != 0)
        p += CharBytes(p);
    return *p || strFind.empty();
}
