#include "TwUiPicture.h"

#include "TwLanguage.h"
#include "twkernel.h"
#include "wintext.h"

#include <cstring>

std::string MakeDataPath(const char* szPath, bool bLocal)
{
    std::string path = szPath;
    const std::string folder = Kernel().GetFullName("");
    size_t nFolder = _strnicmp(szPath, folder.c_str(), folder.size()) == 0 ? folder.size() : 0;
    for (size_t n = nFolder ? path.npos : 0; (n = path.find('\\', n)) != path.npos; ++n)
        if (_strnicmp(&path[n + 1], "Data\\", 5) == 0)   // of another start folder: the last one, since projects may lie in "data"
            nFolder = n + 6;
    path.erase(0, nFolder);
    if (nFolder && path.find('\\') == path.npos)
        path.insert(0, ".\\");   // a name alone stands for a picture in "Interface"
    if (bLocal)
        TwUiLocalizePath(path.data());
    return path;
}

bool TwUiLocalizePath(char* szPath)
{
    constexpr size_t nCodeFromEnd = 7;   // "KOR.dds"
    const size_t nLength = std::strlen(szPath);
    if (nLength < nCodeFromEnd)
        return false;
    char* szCode = szPath + nLength - nCodeFromEnd;
    const std::string folder = '\\' + std::string(szCode, 3) + '\\';
    for (char* p = szPath; *p; ++p)
        if (_strnicmp(p, folder.c_str(), folder.size()) == 0) {
            std::memcpy(p + 1, g_Language.GetCode(), 3);
            std::memcpy(szCode, g_Language.GetCode(), 3);
            return true;
        }
    return false;
}

int TwUiLoadPicture(const char* szPath)
{
    const std::string path = std::strchr(szPath, '\\') ? szPath : std::string("Interface\\") + szPath;
    return Kernel().LoadTexture(path.c_str(), 0);
}
