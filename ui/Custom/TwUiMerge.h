#pragma once

#include "TwUiTableFile.h"

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <vector>

// Two programs may have a table open and save it in turn: what both made of it comes together, row by row.

/// A list of rows, each with its number nID: as it is here, as it was read, and as the file has it now.
template <class Row>
struct TwUiSides
{
    std::vector<Row>& own;
    const std::vector<Row>&base, &now;
};

/// What only the user knows about a table.
struct TwUiMergeChoice
{
    /// Whether a row stays here without a question, although the file has lost it.
    std::function<bool(int nID)> isUsed;
    /// Whether rows become as the file has them. bGone: it has lost them, because somebody removed them or put an older file back;
    /// else both have changed them. By number, with their names.
    std::function<bool(const std::map<int, std::string>& rows, bool bGone)> takesTheirs;
};

/// By number, which may stand in a list twice.
template <class Row>
std::map<int, std::vector<Row>> TwUiGroupRows(const std::vector<Row>& list)
{
    std::map<int, std::vector<Row>> rows;
    for (const Row& row : list)
        rows[row.nID].push_back(row);
    return rows;
}

/// Where both made a new row of one number, the own one takes a free number of the same nRange. Gives old and new ones.
template <class Row>
std::map<int, int> TwUiMoveNewRows(const std::vector<TwUiSides<Row>>& languages, int nRange)
{
    std::set<int> old, taken, clashes;
    for (const TwUiSides<Row>& sides : languages)
        for (const Row& row : sides.base)
            old.insert(row.nID);
    taken = old;
    for (const TwUiSides<Row>& sides : languages) {
        const auto now = TwUiGroupRows(sides.now);
        for (const auto& [nID, rows] : now)
            taken.insert(nID);
        for (const auto& [nID, rows] : TwUiGroupRows(sides.own)) {
            taken.insert(nID);
            if (!old.contains(nID) && now.contains(nID) && now.at(nID) != rows)
                clashes.insert(nID);
        }
    }
    std::map<int, int> moved;
    for (const int nID : clashes) {
        const int nFirst = nID - nID % nRange;
        int nFree = nFirst;
        while (taken.contains(nFree))
            ++nFree;
        if (nFree >= nFirst + nRange)
            continue;
        for (const TwUiSides<Row>& sides : languages)
            for (Row& row : sides.own)
                row.nID = row.nID == nID ? nFree : row.nID;
        taken.insert(nFree);
        moved[nID] = nFree;
    }
    return moved;
}

/// The rows of one number in one language.
template <class Row>
struct TwUiNumberRows
{
    std::vector<Row> own, base, now;
};

/// What has become of them since they were read.
enum TwUiChange
{
    TwUiCHANGE_OWN,      // they stay as they are here
    TwUiCHANGE_THEIRS,   // only the other program has changed them
    TwUiCHANGE_BOTH,
    TwUiCHANGE_GONE,   // only the file has lost them
    TwUiCHANGES
};

/// A number comes and goes in all languages at once; what one of them lacks, while another has it, was lost with an older file.
template <class Row>
TwUiChange TwUiCompare(const std::vector<TwUiNumberRows<Row>>& languages, const TwUiNumberRows<Row>& rows)
{
    const auto any = [&](auto is) { return std::any_of(languages.begin(), languages.end(), is); };
    if (!any([](const auto& r) { return !r.now.empty(); }))
        return any([](const auto& r) { return r.own != r.base; }) ? TwUiCHANGE_OWN : TwUiCHANGE_GONE;
    if (!any([](const auto& r) { return !r.own.empty(); })) {
        const bool bNew = !any([](const auto& r) { return !r.base.empty(); });
        return bNew ? TwUiCHANGE_THEIRS : any([](const auto& r) { return r.now != r.base; }) ? TwUiCHANGE_BOTH : TwUiCHANGE_OWN;
    }
    if (rows.now.empty() || rows.now == rows.base || rows.now == rows.own)
        return TwUiCHANGE_OWN;
    return rows.own.empty() || rows.own == rows.base ? TwUiCHANGE_THEIRS : TwUiCHANGE_BOTH;
}

/// Brings a table together that has a list for each language. Gives old and new numbers of rows that were made here, since windows
/// may name them.
template <class Row>
std::map<int, int> TwUiMergeTable(const std::vector<TwUiSides<Row>>& languages, int nRange, std::string Row::*pName,
                                  const TwUiMergeChoice& choice)
{
    const std::map<int, int> moved = TwUiMoveNewRows(languages, nRange);
    std::map<int, std::vector<TwUiNumberRows<Row>>> numbers;
    for (size_t i = 0; i < languages.size(); ++i) {
        const auto add = [&](const std::vector<Row>& list, std::vector<Row> TwUiNumberRows<Row>::*pSide) {
            for (const Row& row : list)
                (numbers.try_emplace(row.nID, languages.size()).first->second[i].*pSide).push_back(row);
        };
        add(languages[i].own, &TwUiNumberRows<Row>::own);
        add(languages[i].base, &TwUiNumberRows<Row>::base);
        add(languages[i].now, &TwUiNumberRows<Row>::now);
    }
    std::map<int, std::string> names[TwUiCHANGES];
    std::vector<std::map<int, TwUiChange>> changes(languages.size());
    for (const auto& [nID, sides] : numbers)
        for (size_t i = 0; i < languages.size(); ++i) {
            const TwUiNumberRows<Row>& rows = sides[i];
            const TwUiChange change = TwUiCompare(sides, rows);
            if (change == TwUiCHANGE_GONE && choice.isUsed(nID))
                continue;
            changes[i][nID] = change;
            for (const std::vector<Row>* pRows : {&rows.now, &rows.base})
                if (!pRows->empty())
                    names[change].emplace(nID, pRows->front().*pName);
        }
    bool takes[TwUiCHANGES] = {false, true};
    for (const TwUiChange change : {TwUiCHANGE_BOTH, TwUiCHANGE_GONE})
        takes[change] = !names[change].empty() && choice.takesTheirs(names[change], change == TwUiCHANGE_GONE);
    for (size_t i = 0; i < languages.size(); ++i) {
        std::vector<Row>& own = languages[i].own;
        const std::vector<Row>& now = languages[i].now;
        const auto isTheirs = [&](const Row& row) { return takes[changes[i][row.nID]]; };   // others are TwUiCHANGE_OWN
        std::erase_if(own, isTheirs);
        std::copy_if(now.begin(), now.end(), std::back_inserter(own), isTheirs);
        std::stable_sort(own.begin(), own.end(), [](const Row& a, const Row& b) { return a.nID < b.nID; });
    }
    return moved;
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
