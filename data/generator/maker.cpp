#include "maker.h"

#include <algorithm>
#include <cstring>

std::vector<Maker*>& Maker::GetList()
{
    static std::vector<Maker*> list;
    return list;
}

Maker::Maker(const char* szName, Function pfnMake) : m_Name(szName), m_Make(pfnMake) { GetList().push_back(this); }

void Maker::MakeAll(const std::filesystem::path& source, Output& output)
{
    std::vector<Maker*>& list = GetList();
    std::sort(list.begin(), list.end(), [](const Maker* a, const Maker* b) { return strcmp(a->m_Name, b->m_Name) < 0; });
    for (const Maker* pMaker : list)
        pMaker->m_Make(source, output);
}

std::vector<std::filesystem::path> ListSources(const std::filesystem::path& folder, const char* szExtension)
{
    std::vector<std::filesystem::path> list;
    if (std::filesystem::exists(folder))
        for (const auto& entry : std::filesystem::directory_iterator(folder))
            if (entry.path().extension() == szExtension)
                list.push_back(entry.path());
    std::sort(list.begin(), list.end());
    return list;
}
