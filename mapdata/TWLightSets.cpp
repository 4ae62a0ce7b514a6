#include "TWLightSets.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include <sstream>

std::string ReadLightSets(const char* szList, std::vector<TWLightSet>& sets)
{
    CTwFileStream listFile(szList);
    if (!listFile.IsValid())
        return szList;
    std::string text(listFile.GetSize(), 0);
    listFile.Read(text.data(), DWORD(text.size()), 0);
    const std::string folder(szList, TwGetFileName(szList));
    std::istringstream list(text);
    int nCount;
    std::string extra;
    if (!(list >> nCount) || (nCount <= 0 && list >> extra))
        return szList;
    for (int i = 0; i < nCount; ++i) {
        TWLightSet set;
        std::string name;
        if (!(list >> set.nID >> name))
            return szList;
        CTwFileStream file((folder + name).c_str());
        if (!file.IsValid() || !set.Environment.ReadSet(file, nullptr))
            return folder + name;
        sets.push_back(set);
    }
    return "";
}
