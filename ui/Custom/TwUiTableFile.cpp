#include "TwUiTableFile.h"

#include "tpGrammer.h"
#include "twdiagnostics.h"
#include "twkernel.h"

#include <algorithm>

std::string TwUiGetMenuPath(const char* szFile) { return CTwKernel::GetInstance()->GetFullName((std::string("Menu\\") + szFile).c_str()); }

bool TwUiSaveTable(const std::string& path, const std::string& text)
{
    if (tpGrammer::SaveText(path.c_str(), text))
        return true;
    TwConsolePrint("%s File Not Found", path.c_str());
    return false;
}

std::string TwUiDefineLine(const std::string& name, const std::string& value)
{
    constexpr size_t NAME_WIDTH = 56;
    return "#define " + name + std::string(NAME_WIDTH - std::min(name.size(), NAME_WIDTH), ' ') + value + '\n';
}
