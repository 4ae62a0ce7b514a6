#include "numbers.h"

#include <algorithm>
#include <cstdio>
#include <iterator>
#include <utility>

#include "TWFileManager.h"
#include "TWMapReport.h"
#include "maker.h"
#include "winpath.h"

bool HasUnit(const TWFileManager& map, int nUnit)
{
    return std::any_of(map.m_vecTroop.begin(), map.m_vecTroop.end(), [=](const TWMapTroop& troop) {
        const auto has = [=](const auto& units) { return std::find(std::begin(units), std::end(units), nUnit) != std::end(units); };
        return has(troop.nUnit) || has(troop.nHorse) || troop.nLeader == nUnit || troop.nLeaderHorse == nUnit;
    });
}

bool HasProp(const TWFileManager& map, int nType)
{
    return std::find(map.m_vecUsedType.begin(), map.m_vecUsedType.end(), nType) != map.m_vecUsedType.end();
}

void TellNewNames(const char* szFile, const NumberNames& before, const NumberNames& now, bool (*pfnUses)(const TWFileManager&, int))
{
    NumberNames changed;   // and what is said of them
    for (const auto& [nNumber, name] : before) {
        const auto found = now.find(nNumber);
        if (found == now.end())
            changed[nNumber] = '"' + name + "\" and is nothing now";
        else if (found->second != name)
            changed[nNumber] = '"' + name + "\" and is \"" + found->second + "\" now";
    }
    if (changed.empty())
        return;
    const auto pfnReport = std::exchange(g_pfnMapReport, [](const char*) {});   // a map that cannot be read uses nothing
    for (const auto& path : ListSources("data/map", ".twmap")) {
        TWFileManager map;
        map.LoadMap(ToDrivePath(std::filesystem::absolute(path).string()).c_str());
        for (const auto& [nNumber, what] : changed)
            if (pfnUses(map, nNumber))
                std::printf("%s: the map %s has number %d, which was %s: choose it again there\n", szFile, path.stem().c_str(), nNumber,
                            what.c_str());
    }
    g_pfnMapReport = pfnReport;
}
