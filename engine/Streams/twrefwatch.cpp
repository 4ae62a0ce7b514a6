/*
 * Looks a resource up by name in a watch list and, by the action bits set there, prints a line,
 * stops in the debugger, or both. The first entry that matches, ignoring case, decides.
 */
#include "twrefwatch.h"
#include "twdiagnostics.h"
#include "winsystem.h"
#include "wintext.h"

// Holds just the end entry, so a search of the default list stops at once and needs no null check.
static constexpr TwRefWatch NOTHING[] = {{"", 0, 0}};
const TwRefWatch* g_pRefWatch = NOTHING;

const TwRefWatch* TwRefWatchFind(const TwRefWatch* pList, const char* szName)
{
    for (; *pList->szName; ++pList) {
        if (_stricmp(pList->szName, szName) == 0)
            return pList;
    }
    return nullptr;
}

const char* TwRefWatchActionName(int nAction)
{
    static constexpr struct
    {
        int nAction;
        const char* szText;
    } names[] = {{0, "no action"},   {1, "load"}, {2, "add ref"}, {4, "release"}, {8, "delete"}, {9, "memory change action"},
                 {15, "all actions"}};
    for (const auto& name : names) {
        // Compares whole values, not bits: 3, load plus add ref, has no entry and is unknown.
        if (name.nAction == nAction)
            return name.szText;
    }
    return "<unknown action>";
}

void TwRefWatchReport(const TwRefWatch* pList, const char* szName, int nRefCount, int nAction)
{
    const TwRefWatch* pWatch = TwRefWatchFind(pList, szName);
    if (!pWatch)
        return;
    const bool bBreak = pWatch->nBreak & unsigned(nAction);
    if (pWatch->nInfo & unsigned(nAction))
        TwDebugPrint("%s: %s - %s (%d)\n", bBreak ? "Break On" : "Info", szName, TwRefWatchActionName(nAction), nRefCount);
    if (bBreak)
        DebugBreak();
}
