#pragma once

/// Names a resource whose uses are traced (nInfo) or stop the debugger (nBreak). Both are sums of actions; a list ends with an
/// entry whose name is empty.
struct TwRefWatch
{
    const char* szName;
    unsigned nInfo;
    unsigned nBreak;
};

enum
{
    TW_REF_LOAD = 1,
    TW_REF_ADD = 2,
    TW_REF_RELEASE = 4,
    TW_REF_DELETE = 8
};

/// The engine's own list.
extern const TwRefWatch* g_pRefWatch;

const TwRefWatch* TwRefWatchFind(const TwRefWatch* pList, const char* szName);   // null: not watched
const char* TwRefWatchActionName(int nAction);
void TwRefWatchReport(const TwRefWatch* pList, const char* szName, int nRefCount, int nAction);
