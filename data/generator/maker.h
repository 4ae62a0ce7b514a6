#pragma once
#include <filesystem>
#include <vector>

#include "output.h"

/// Something that writes files into the start folder. A static object of this class in any source unit is enough to have its
/// function called.
class Maker
{
public:
    using Function = void (*)(const std::filesystem::path& source, Output& output);

    Maker(const char* szName, Function pfnMake);

    /// Calls all makers in the order of their names. source is the folder data/ of the repository.
    static void MakeAll(const std::filesystem::path& source, Output& output);

private:
    static std::vector<Maker*>& GetList();

    const char* m_Name;
    Function m_Make;
};

/// The files of a folder with that extension, sorted.
std::vector<std::filesystem::path> ListSources(const std::filesystem::path& folder, const char* szExtension);
