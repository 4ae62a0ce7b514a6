#include "TextTools.h"
#include "TwLanguage.h"
#include "wintext.h"

static int GetCodePage() { return CTwLanguage::GetCodePage(g_Language.GetIndex()); }

CString FromLanguageText(const char* szText) { return FromUtf8(ToUtf8(szText, GetCodePage())); }
CString ToLanguageText(const CString& strText) { return EncodeText(ToUtf8(strText), GetCodePage()); }

bool ContainsText(const CString& strText, const CString& strFind)
{
    const char* p = strText.c_str();
    while (*p && strncmp(p, strFind.c_str(), strFind.size()) != 0)
        p += CharBytes(p);
    return *p || strFind.empty();
}
