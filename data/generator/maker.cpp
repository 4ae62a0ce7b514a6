#include "maker.h"

#include <algorithm>
#include <cstring>

std::vector<Maker*>& Maker::GetList()
{
    static std::vector<Maker*> list;
    return list;
}

Maker::Maker(const char* name, Function make) : m_Name(name), m_Make(make) { GetList().push_back(this); }

void Maker::MakeAll(const std::filesystem::path& source, Output& output)
{
    std::vector<Maker*>& list = GetList();
    std::sort(list.begin(), list.end(), [](const Maker* a, const Maker* b) { return strcmp(a->m_Name, b->m_Name) < 0; });
    for (const Maker* maker : list)
        maker->m_Make(source, output);
}

std::vector<std::filesystem::path> ListSources(const std::filesystem::path& folder, const char* extension)
{
    std::vector<std::filesystem::path> list;
    if (std::filesystem::exists(folder))
        for (const auto& entry : std::filesystem::directory_iterator(folder))
            if (entry.path().extension() == extension)
                list.push_back(entry.path());
    std::sort(list.begin(), list.end());
    return list;
}
