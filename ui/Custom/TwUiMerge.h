#pragma once

#include "TwUiTableFile.h"

#include <algorithm>
#include <map>
#include <set>
#include <string>
#include <vector>

// Two programs may have a table open and save it in turn: what both made of it comes together, row by row.

/// A list of rows, each with its number nID: as it is here, as it was read here, and as another program has saved it since.
template <class Row>
struct TwUiSides
{
    std::vector<Row>& own;
    const std::vector<Row>&base, &now;
};

/// Takes over what only the other program changed. Gives the numbers of rows that both changed; they stay, or become the other's.
template <class Row>
std::set<int> TwUiMergeRows(const TwUiSides<Row>& sides, bool bTheirs)
{
    using Rows = std::map<int, std::vector<Row>>;   // by number, which may stand there twice
    const auto getRows = [](const std::vector<Row>& list) {
        Rows rows;
        for (const Row& row : list)
            rows[row.nID].push_back(row);
        return rows;
    };
    Rows own = getRows(sides.own), base = getRows(sides.base), now = getRows(sides.now);
    std::set<int> numbers, both;
    for (const Rows* pRows : {&base, &now})
        for (const auto& [nID, row] : *pRows)
            numbers.insert(nID);
    for (const int nID : numbers) {
        if (now[nID] == base[nID] || now[nID] == own[nID])
            continue;
        const bool bOnlyTheirs = own[nID] == base[nID];
        if (!bOnlyTheirs)
            both.insert(nID);
        if (bOnlyTheirs || bTheirs)
            own[nID] = now[nID];
    }
    sides.own.clear();
    for (const auto& [nID, rows] : own)
        sides.own.insert(sides.own.end(), rows.begin(), rows.end());
    return both;
}

/// The same for a table with a list for each language. Where both made a new row of one number, the own one takes a free number of
/// the same nRange; moved tells which, since windows may name it.
template <class Row>
std::set<int> TwUiMergeTable(const std::vector<TwUiSides<Row>>& languages, int nRange, bool bTheirs, std::map<int, int>& moved)
{
    const auto merge = [&](bool bTakeTheirs) {
        std::set<int> both;
        for (const TwUiSides<Row>& sides : languages)
            both.merge(TwUiMergeRows(sides, bTakeTheirs));
        return both;
    };
    std::set<int> old, taken;
    const std::set<int> both = merge(false);
    for (const TwUiSides<Row>& sides : languages) {
        for (const Row& row : sides.base)
            old.insert(row.nID);
        for (const auto* pList : {&sides.now, const_cast<const std::vector<Row>*>(&sides.own)})
            for (const Row& row : *pList)
                taken.insert(row.nID);
    }
    taken.insert(old.begin(), old.end());
    for (const int nID : both) {
        const int nFirst = nID - nID % nRange;
        int nFree = nFirst;
        while (taken.contains(nFree))
            ++nFree;
        if (old.contains(nID) || nFree >= nFirst + nRange)
            continue;
        for (const TwUiSides<Row>& sides : languages)
            for (Row& row : sides.own)
                row.nID = row.nID == nID ? nFree : row.nID;
        taken.insert(nFree);
        moved[nID] = nFree;
    }
    return merge(bTheirs);
}

/// After that: a row that was made or renamed here gets another name where the other program has given that to another row.
template <class Row>
void TwUiPartTwins(const TwUiSides<Row>& sides, std::string Row::*pName)
{
    for (Row& row : sides.own) {
        const std::string name = row.*pName;
        const auto isTwin = [&](const Row& other) { return other.nID != row.nID && other.*pName == name; };
        const auto isTheirs = [&](const Row& other) { return other.nID == row.nID && other.*pName == name; };
        const auto isTaken = [&](const char* szName) {
            return std::any_of(sides.own.begin(), sides.own.end(), [&](const Row& other) { return other.*pName == szName; });
        };
        if (!name.empty() && std::any_of(sides.own.begin(), sides.own.end(), isTwin) &&
            std::none_of(sides.now.begin(), sides.now.end(), isTheirs))
            row.*pName = TwUiMakeFreeName(name, isTaken);
    }
}
