/*
 * Tests the three-way merge of numbered, named rows that the tables share, using short texts such
 * as "1a 2b" for rows. ToRows turns them into a base, an own and a current state per language,
 * TwUiMergeTable changes the own rows in place, and ToText makes them comparable again. The first
 * test goes through the cases of one language with both answers to the merge's question. The
 * second checks that a number is kept or dropped for two languages together.
 */
#include <gtest/gtest.h>

#include <sstream>

#include "TwUiMerge.h"

// Number and name both count for equality, so a row with a new name is a changed row.
struct MergedRow
{
    int nID;
    std::string Name;
    bool operator==(const MergedRow&) const = default;
};

/// "1a 2b": a number and a name each.
static std::vector<MergedRow> ToRows(const std::string& text)
{
    std::vector<MergedRow> rows;
    std::istringstream stream(text);
    // Reading the number stops at the letter, so "1a" needs no blank: 1 goes to nID and "a" to
    // Name. An empty text gives no rows.
    for (MergedRow row; stream >> row.nID >> row.Name;)
        rows.push_back(row);
    return rows;
}

static std::string ToText(const std::vector<MergedRow>& rows)
{
    std::string text;
    for (const MergedRow& row : rows)
        text += (text.empty() ? "" : " ") + std::to_string(row.nID) + row.Name;
    return text;
}

TEST(TableMerge, KeepsWhatBothMadeAndAsksOnlyWhereOneWouldLoseSomething)
{
    // Numbers run from 0 to 9, one digit each, and row 9 counts as shown in a window. It therefore
    // survives in "cut short" even when the answer is yes.
    constexpr int nUsed = 9, nRange = 10;
    const struct
    {
        // For "new in both", 2b and 2c were made independently. The file keeps 2, and own's row
        // moves to the lowest free number, giving "0b 1a 2c". Where 0 to 9 are all taken, moving
        // is impossible and the question is asked instead.
        const char *szCase, *szBase, *szOwn, *szNow;
        const char *szAfterNo, *szAfterYes;   // the question is whether the file's rows hold
        const char* szAsked;
    } cases[] = {
        {"nothing changed", "1a 2b", "1a 2b", "1a 2b", "1a 2b", "1a 2b", ""},
        {"changed there", "1a 2b", "1a 2b", "1a 2c", "1a 2c", "1a 2c", ""},
        {"changed here", "1a 2b", "1a 2c", "1a 2b", "1a 2c", "1a 2c", ""},
        {"changed in both to the same", "1a 2b", "1a 2c", "1a 2c", "1a 2c", "1a 2c", ""},
        {"changed in both", "1a 2b", "1a 2c", "1a 2d", "1a 2c", "1a 2d", "both 2"},
        {"new there", "1a", "1a", "1a 2b", "1a 2b", "1a 2b", ""},
        {"new here, and an older file", "1a 2b", "1a 2b 3c", "1a", "1a 2b 3c", "1a 3c", "gone 2"},
        {"changed here, gone there", "1a 2b", "1a 2c", "1a", "1a 2c", "1a 2c", ""},
        {"removed here, changed there", "1a 2b", "1a", "1a 2c", "1a", "1a 2c", "both 2"},
        {"removed here", "1a 2b", "1a", "1a 2b", "1a", "1a", ""},
        {"gone there, and shown here", "1a 9b", "1a 9b", "1a", "1a 9b", "1a 9b", ""},
        {"cut short", "1a 2b 3c 9d", "1a 2b 3c 9d", "", "1a 2b 3c 9d", "9d", "gone 1 2 3"},
        {"new in both", "1a", "1a 2b", "1a 2c", "0b 1a 2c", "0b 1a 2c", ""},
        {"new in both, the same", "1a", "1a 2b", "1a 2b", "1a 2b", "1a 2b", ""},
        {"new in both, and no number is free", "1a 2a 3a 4a 5a 6a 7a 8a 0a", "0a 1a 2a 3a 4a 5a 6a 7a 8a 9b",
         "0a 1a 2a 3a 4a 5a 6a 7a 8a 9c", "0a 1a 2a 3a 4a 5a 6a 7a 8a 9b", "0a 1a 2a 3a 4a 5a 6a 7a 8a 9c", "both 9"},
        {"two of one number", "1a 1b", "1a 1b", "1a 1b 2c", "1a 1b 2c", "1a 1b 2c", ""},
    };
    for (const auto& c : cases)
        for (const bool bYes : {false, true}) {
            // The second language has the same row in all three states, so whatever happens to the
            // first must leave it as "7x".
            std::vector<MergedRow> own = ToRows(c.szOwn), other = ToRows("7x");
            const std::vector<MergedRow> base = ToRows(c.szBase), now = ToRows(c.szNow), otherBase = other;
            std::string asked;
            // Notes the kind of question and its numbers, such as "gone 1 2 3". A second question
            // would add to the text and fail the comparison.
            const auto takesTheirs = [&](const std::map<int, std::string>& rows, bool bGone) {
                asked += bGone ? "gone" : "both";
                for (const auto& [nID, name] : rows)
                    asked += ' ' + std::to_string(nID);
                return bYes;
            };
            const std::map<int, int> moved =
                TwUiMergeTable<MergedRow>({{own, base, now}, {other, otherBase, otherBase}}, nRange, &MergedRow::Name,
                                          {[](int nID) { return nID == nUsed; }, takesTheirs});
            EXPECT_EQ(ToText(own), bYes ? c.szAfterYes : c.szAfterNo) << c.szCase;
            EXPECT_EQ(ToText(other), "7x") << c.szCase << ": another language";
            EXPECT_EQ(asked, c.szAsked) << c.szCase;
            // A number moves in the one case where both sides made a row and another number is
            // free.
            EXPECT_EQ(moved.size(), std::string(c.szCase) == "new in both" ? 1u : 0u) << c.szCase;
        }
}

TEST(TableMerge, ANumberStaysInAllLanguagesOrInNone)
{
    const struct
    {
        // The arrays have one entry per language. In the third case the file lacks row 1 in the
        // second language but changed it in the first, so the number is alive and stays in both,
        // without a question.
        const char *szCase, *szOwn[2], *szNow[2], *szAfter[2];   // the question is whether the file's rows hold: yes
        int nQuestions;
    } cases[] = {
        {"changed here in one language, gone there", {"1b", "1a"}, {"", ""}, {"1b", "1a"}, 0},
        {"removed here, changed there in one language", {"", ""}, {"1b", "1a"}, {"1b", "1a"}, 1},
        {"an older file in one language", {"1a", "1a"}, {"1b", ""}, {"1b", "1a"}, 0},
        {"gone there", {"1a", "1a"}, {"", ""}, {"", ""}, 1},
    };
    const std::vector<MergedRow> base = ToRows("1a");
    for (const auto& c : cases) {
        std::vector<MergedRow> first = ToRows(c.szOwn[0]), second = ToRows(c.szOwn[1]);
        const std::vector<MergedRow> firstNow = ToRows(c.szNow[0]), secondNow = ToRows(c.szNow[1]);
        int nQuestions = 0;
        // The answer is always yes, as the count is at least 1 after its increase. One question
        // covers both languages, so "gone there" counts 1 and not 2.
        TwUiMergeTable<MergedRow>({{first, base, firstNow}, {second, base, secondNow}}, 10, &MergedRow::Name,
                                  {[](int) { return false; }, [&](const auto&, bool) { return ++nQuestions > 0; }});
        EXPECT_EQ(ToText(first), c.szAfter[0]) << c.szCase;
        EXPECT_EQ(ToText(second), c.szAfter[1]) << c.szCase;
        EXPECT_EQ(nQuestions, c.nQuestions) << c.szCase;
    }
}
