/*
 * Checks the timeline's pages of signals and the reader of wave files without starting the tool.
 * Signals point at records, so three dummy records serve as targets: GetName turns such a pointer
 * into a name when pages are saved, Find turns the name back into a pointer on loading, and
 * Describe writes a whole timeline as one text to compare. Timelines pass through byte buffers
 * behind a memory stream, while the wave test writes a real file.
 */
#include "RTMSound.h"
#include "TimelinePageData.h"
#include "testing/savedfile.h"
#include "twmemorystream.h"
#include "winpath.h"
#include <gtest/gtest.h>
#include <cstring>
#include <filesystem>
#include <fstream>

namespace {

CRMRecord g_Records[3];

// The pointer's distance from the start of g_Records is the record's number, so a target must lie
// in that array; Find reads the number back from the last digit. A bone gets an empty name and so
// loses its target on the way through a file.
std::string GetName(const TIMELINE_SIGNAL& signal)
{
    return signal.nKind == RM_KIND_BONE ? "" : "record" + std::to_string(static_cast<CRMRecord*>(signal.pTarget) - g_Records);
}
CRMRecord* Find(int, const std::string& name) { return &g_Records[name.back() - '0']; }

/// Page, column, row, kind and record of every signal.
std::string Describe(const CTimelinePageData& data)
{
    // Kind 5 for record 1 at page 2, column 5, row 0 gives "2:5/0 51 ", and a dash stands for no
    // target. A bone must have no target here, as after loading, because its empty name has no
    // last character to take.
    std::string text;
    for (int nPage = 0; nPage < CTimelinePageData::PAGES; ++nPage)
        for (int nColumn = 0; nColumn < CTimelinePage::COLUMNS; ++nColumn)
            for (int nRow = 0; nRow < CTimelinePage::ROWS; ++nRow)
                if (const TIMELINE_SIGNAL* pSignal = data.GetSignal(nPage, nColumn, nRow))
                    text += std::to_string(nPage) + ':' + std::to_string(nColumn) + '/' + std::to_string(nRow) + ' ' +
                            std::to_string(pSignal->nKind) + (pSignal->pTarget ? GetName(*pSignal).back() : '-') + ' ';
    return text;
}

}

TEST(Timeline, SignalsOfOneFrameShareItsRows)
{
    CTimelinePageData data;
    // Row 3 is asked for each time. The first signal gets it and later ones take the lowest free
    // row, in the order 3, 0, 1, 2, 4 and on, so record 1, which comes second, fourth, sixth and
    // eighth, holds rows 0, 2, 5 and 7 below.
    for (int i = 0; i < CTimelinePage::ROWS; ++i)
        EXPECT_TRUE(data.AddSignal(2, 5, 3, {RM_KIND_WAVE, &g_Records[i % 2]}));
    EXPECT_FALSE(data.AddSignal(2, 5, 3, {RM_KIND_WAVE, &g_Records[0]}));   // the column is full
    EXPECT_FALSE(data.AddSignal(CTimelinePageData::PAGES, 0, 0, {RM_KIND_WAVE, &g_Records[0]}));
    EXPECT_TRUE(data.RemoveTarget(&g_Records[0]));
    EXPECT_EQ(Describe(data), "2:5/0 51 2:5/2 51 2:5/5 51 2:5/7 51 ");
    EXPECT_TRUE(data.RemoveSignal(2, 5, 2));
    EXPECT_FALSE(data.RemoveSignal(2, 5, 2));
}

TEST(Timeline, ComesBackFromItsFile)
{
    CTimelinePageData data;
    data.AddSignal(61, 5, 3, {RM_KIND_ACT, &g_Records[1]});
    data.AddSignal(61, 39, 0, {RM_KIND_BONE, &g_Records[2]});
    data.AddSignal(0, 0, 7, {RM_KIND_EFFECT, &g_Records[0]});
    BYTE file[512] = {};
    CTwMemoryStream out(file, sizeof file);
    data.Save(out, GetName);
    const DWORD nSize = out.Tell();
    constexpr BYTE start[] = {2, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 0, 20, 0, 0, 0, 7, 0, 0, 0, 0, 0, 0, 0, 7, 0, 0, 0, 7, 0, 0, 0};
    EXPECT_EQ(memcmp(file, start, sizeof start), 0);   // pages; page, signals, 20; key, column, row, kind

    CTwMemoryStream in(file, nSize);
    CTimelinePageData loaded;
    ASSERT_TRUE(loaded.Load(in, Find));
    EXPECT_EQ(Describe(loaded), "0:0/7 70 61:5/3 11 61:39/0 4- ");   // bones have no names there

    for (DWORD nCut = 1; nCut < nSize; ++nCut) {   // damaged: nothing changes
        CTwMemoryStream cut(file, nSize - nCut);
        EXPECT_FALSE(loaded.Load(cut, Find)) << nCut;
    }
    // A page count of zero with bytes left behind it has to be refused too, not taken for an empty
    // timeline.
    BYTE zeros[sizeof file] = {};
    CTwMemoryStream damaged(zeros, nSize);
    EXPECT_FALSE(loaded.Load(damaged, Find));
    EXPECT_EQ(Describe(loaded), "0:0/7 70 61:5/3 11 61:39/0 4- ");
}

TEST(Timeline, PagesSavedBeforeOpen)
{
    const auto save = [](const CTimelinePageData& data) {
        std::string file(512, 0);
        CTwMemoryStream stream(file.data(), DWORD(file.size()));
        data.Save(stream, GetName);
        return file.substr(0, stream.Tell());
    };
    CTimelinePageData data;
    for (int nKind = RM_KIND_ACT; nKind <= RM_KIND_PACKAGE; ++nKind)
        data.AddSignal(7 * (nKind / 2), 4 * nKind, nKind % 3, {nKind, &g_Records[nKind % 3]});
    ExpectSavedFileOpens("tools/TWRealtimeMovieTool/tests/saved/each-kind.twpd", save(data), [&](std::string saved) {
        CTwMemoryStream stream(saved.data(), DWORD(saved.size()));
        CTimelinePageData loaded;
        EXPECT_TRUE(loaded.Load(stream, Find));
        return save(loaded);
    });
}

TEST(Timeline, TellsWhatAnotherFrameRateLoses)
{
    CTimelinePageData data;
    for (int i = 0; i < 5; ++i) {
        data.AddSignal(1, 3, i, {RM_KIND_WAVE, &g_Records[0]});
        data.AddSignal(4, i, 0, {RM_KIND_WAVE, &g_Records[1]});
        data.AddSignal(1, 4, i, {RM_KIND_WAVE, &g_Records[0]});   // 3 and 4 become 2
    }
    std::vector<int> lost;
    // Columns shrink within their page and round down: on page 4, columns 0 to 4 become 0, 0, 1, 2
    // and 2. On page 1 ten signals press into column 2, more than it has rows for, so the callback
    // runs, once for them all.
    data.RescaleAll(2, 3, [&](int nPage) { lost.push_back(nPage); });
    EXPECT_EQ(lost, std::vector{2});
    data.RemoveTarget(&g_Records[0]);
    EXPECT_EQ(Describe(data), "4:0/0 51 4:0/1 51 4:1/0 51 4:2/0 51 4:2/1 51 ");

    // The key is 0 although the signal lies at column 50, row 2: loading places it by column and
    // row. Frame 50 then becomes 50 * 2 / 3 = 33.
    BYTE file[] = {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 20, 0, 0, 0, 0, 0, 0, 0, 50, 0, 0, 0, 2, 0, 0, 0, 4, 0, 0, 0, 0, 0, 0, 0};
    CTwMemoryStream old(file, sizeof file);   // with a signal at frame 50 of 60
    EXPECT_TRUE(data.Load(old, Find, 60));
    data.RescaleAll(2, 3, [](int nPage) { ADD_FAILURE() << nPage; });
    EXPECT_EQ(Describe(data), "1:33/2 4- ");
}

TEST(WaveFile, ReadsFormatAndSamplesOfSoundFilesOnly)
{
    const std::filesystem::path path = std::filesystem::temp_directory_path() / ("movietool" + std::to_string(getpid()) + ".wav");
    const auto open = [&](const std::string& bytes, CRTMWaveFile& wave) {
        // The temporary stream closes at the end of this statement, so the bytes are on disk
        // before Open reads them.
        std::ofstream(path, std::ios::binary) << bytes;
        return SUCCEEDED(wave.Open(ToDrivePath(path.string()).c_str()));
    };
    // The lengths are given because the texts contain zero bytes, at which a plain literal would
    // end.
    const std::string format("fmt \x10\0\0\0\1\0\1\0\x22\x56\0\0\x44\xAC\0\0\2\0\x10\0", 24);
    const std::string data("data\4\0\0\0\1\2\3\4", 12), riff("RIFF\x30\0\0\0WAVE", 12);
    CRTMWaveFile wave;
    EXPECT_TRUE(open(riff + format + data, wave));
    EXPECT_EQ(wave.m_Format.nSamplesPerSec, 22050u);
    EXPECT_EQ(wave.m_Samples, (std::vector<BYTE>{1, 2, 3, 4}));
    for (const std::string& bad : {std::string(), riff, riff + data, riff + format, format + data})
        EXPECT_FALSE(open(bad, wave)) << bad.size();
    std::filesystem::remove(path);
    EXPECT_TRUE(FAILED(wave.Open(ToDrivePath(path.string()).c_str())));
}
