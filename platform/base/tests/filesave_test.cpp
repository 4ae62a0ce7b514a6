/*
 * Tests saving against a real folder: single files, sets that must change together, links,
 * leftovers of killed programs and changes made by others. Most cases compare both the content and
 * the list of names afterwards, because a forgotten temporary file is a failure too. Disk faults
 * come from ExpectWholeSaves, while a file size limit and a killed child process cover what
 * happens outside it.
 */
#include "filesave.h"
#include "testing/diskfaults.h"
#include "testing/testfolder.h"

#include <algorithm>
#include <csignal>
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/wait.h>

using namespace std::filesystem;

class Saving : public TestFolder
{
protected:
    // The base class names this folder but does not create it.
    Saving() { create_directory(Linux("home")); }

    /// Names in the folder; new files that were left behind would show here.
    std::vector<std::string> List(const std::string& folder = "") const
    {
        std::vector<std::string> names;
        for (const auto& entry : directory_iterator(Linux(folder))) {
            if (entry.path().filename() != "home")
                names.push_back(entry.path().filename());
        }
        // The order in which a directory is read is unspecified, and the tests compare whole
        // lists.
        std::sort(names.begin(), names.end());
        return names;
    }

    using Names = std::vector<std::string>;
};

TEST_F(Saving, ReadOnlyFilesStay)
{
    Write("a.txt", "old");
    const std::string path = Drive("a.txt");
    ASSERT_TRUE(SetFileAttributesA(path.c_str(), FILE_ATTRIBUTE_READONLY));
    EXPECT_FALSE(SaveTextFile(path.c_str(), "new"));
    // The error must still be that of the refused save, not of some tidying up after it.
    EXPECT_EQ(GetLastError(), DWORD(EACCES));
    EXPECT_EQ(Read("a.txt"), "old");
    EXPECT_EQ(List(), Names{"a.txt"});
}

TEST_F(Saving, WhatLacksBytesIsRefused)
{
    Write("a.txt", "old");
    const std::string path = Drive("a.txt");
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // The hard limit stays as it was, because an ordinary process could not raise it again.
    const rlimit full = {10000, limit.rlim_max};
    // Writing past the limit sends this signal, which would end the test program; when it is
    // ignored, the write fails with EFBIG instead.
    const auto oldHandler = signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    const bool bSaved = SaveTextFile(path.c_str(), std::string(20000, 'x'));
    // Both settings go back before the first expectation, since they hold for the whole process,
    // including what the test framework writes.
    setrlimit(RLIMIT_FSIZE, &limit);
    signal(SIGXFSZ, oldHandler);
    EXPECT_FALSE(bSaved);
    EXPECT_EQ(GetErrorText(GetLastError()), "File too large");
    EXPECT_EQ(Read("a.txt"), "old");
    EXPECT_EQ(List(), Names{"a.txt"});
    EXPECT_TRUE(CopyFileA(path.c_str(), Drive("b.txt").c_str(), TRUE)) << "a new file with the damaged one's number";
    EXPECT_TRUE(SaveTextFile(path.c_str(), "new"));
    EXPECT_EQ(Read("a.txt"), "new");
}

TEST_F(Saving, TextsKeepTheirKindOfLineEnds)
{
    // Pairs of old content and expected result for the same text "1\n2\n": an empty file gets CR
    // LF, and the other two keep the ends they had.
    for (const auto& [szOld, szSaved] : {std::pair{"", "1\r\n2\r\n"}, {"a\r\nb\r\n", "1\r\n2\r\n"}, {"a\nb\n", "1\n2\n"}}) {
        Write("a.txt", szOld);
        EXPECT_TRUE(SaveTextFile(Drive("a.txt").c_str(), "1\n2\n"));
        EXPECT_EQ(Read("a.txt"), szSaved);
    }
}

TEST_F(Saving, NeighboursStay)
{
    for (const char* szName : {"a.txt", "a.txt~"})
        Write(szName, "mine");
    // Two unfinished saves of one target must not write into the same file.
    FileSave first(Drive("a.txt").c_str()), second(Drive("a.txt").c_str());
    EXPECT_STRNE(first.GetPath(), second.GetPath());
    EXPECT_TRUE(SaveTextFile(Drive("a.txt").c_str(), "new"));
    EXPECT_EQ(Read("a.txt~"), "mine");
}

TEST_F(Saving, OnlyTheNamedDocumentIsFollowedThroughALink)
{
    Write("real/a.txt", "old");
    Write("real/b.txt", "old");
    // An unusual mode, so that a file created with default rights would be noticed below.
    chmod(Linux("real/a.txt").c_str(), 0640);
    create_symlink(Linux("real/a.txt"), Linux("a.txt"));
    create_symlink(Linux("real/b.txt"), Linux("b.txt"));
    // The set is named after a.txt, so that link is followed and its target replaced. The link
    // b.txt is saved in the same set but gives way to a plain file, and real/b.txt keeps its old
    // content.
    SaveSet files(Drive("a.txt").c_str());
    EXPECT_TRUE(SaveTextFile(Drive("a.txt").c_str(), "new"));
    EXPECT_TRUE(SaveTextFile(Drive("b.txt").c_str(), "new"));
    EXPECT_TRUE(files.Commit());
    EXPECT_TRUE(is_symlink(Linux("a.txt")));
    EXPECT_EQ(Read("real/a.txt"), "new");
    EXPECT_EQ(int(status(Linux("real/a.txt")).permissions()), 0640);
    EXPECT_FALSE(is_symlink(Linux("b.txt")));
    EXPECT_EQ(Read("b.txt"), "new");
    EXPECT_EQ(Read("real/b.txt"), "old");
}

TEST_F(Saving, ASetIsSavedWholeOrNotAtAll)
{
    for (const char* szName : {"map.txt", "side.txt", "other/far.txt"})
        Write(szName, "first");
    // Goes into each file's content, so that no round writes what an earlier one wrote.
    int nContent = 0;
    bool bTold = false;
    const auto save = [&] {
        SaveSet files(Drive("map.txt").c_str());
        for (const char* szName : {"map.txt", "side.txt", "other/far.txt"})
            SaveTextFile(Drive(szName).c_str(), std::to_string(nContent) + szName);   // a failure shows at the end
        // In odd rounds the set also holds a file that did not exist before, which takes another
        // path than replacing one. Even rounds leave it where it is, so it is in the final list.
        if (nContent % 2) {                                                           // comes and goes
            remove(Linux("new.txt"));
            SaveTextFile(Drive("new.txt").c_str(), std::to_string(nContent));
        }
        const bool bSaved = files.Commit();
        // A failed save counts as told when the set names both a path and an error.
        bTold |= !bSaved && !files.GetFailedPath().empty() && files.GetError();
        return bSaved;
    };
    const auto wasTold = [&] {
        // After a failed save this runs before FinishSaves, so an unrelated save in the same
        // folder comes between the interruption and the completion. It must not clear away files
        // that the completion still needs.
        SaveTextFile(Drive("neighbour.txt").c_str(), "by a program that knows nothing of the set");
        return std::exchange(bTold, false);
    };
    ExpectWholeSaves({m_Folder, {"map.txt", "side.txt", "other/far.txt"}, [&] { ++nContent; }, save, wasTold});
    EXPECT_EQ(List(), (Names{"map.txt", "neighbour.txt", "new.txt", "other", "side.txt"}));
}

TEST_F(Saving, ASetWithOneBadFileLeavesNothingBehind)
{
    Write("map.txt", "old");
    // A file cannot be renamed over a directory, which gives the EISDIR expected below.
    create_directory(Linux("side.txt"));   // in the way
    {
        SaveSet files(Drive("map.txt").c_str());
        EXPECT_TRUE(SaveTextFile(Drive("map.txt").c_str(), "new"));
        EXPECT_FALSE(SaveTextFile(Drive("side.txt").c_str(), "new"));
        EXPECT_FALSE(files.Commit());
        EXPECT_EQ(files.GetFailedPath(), Drive("side.txt"));
        EXPECT_EQ(files.GetError(), EISDIR);
    }
    // Checked after the block, when the set is gone and has had its chance to tidy up.
    EXPECT_EQ(Read("map.txt"), "old");
    EXPECT_EQ(List(), (Names{"map.txt", "side.txt"}));
}

TEST_F(Saving, WhatAKilledProgramLeftGoesWithTheNextSave)
{
    const int nProgram = fork();
    if (nProgram == 0) {
        // One unfinished save on its own and one in a set; SIGKILL lets no destructor run, so both
        // temporary files stay.
        const FileSave save(Drive("a.txt").c_str());
        SaveSet files(Drive("b.txt").c_str());
        SaveTextFile(Drive("b.txt").c_str(), "half");
        kill(getpid(), SIGKILL);
    }
    // Once the child has been waited for, its files are closed and its locks are gone.
    waitpid(nProgram, nullptr, 0);
    ASSERT_EQ(List().size(), 2u);
    const auto old = List();
    // Begins and ends like a temporary name but has no numbers in it, so it must be left alone.
    Write("saving-throws.tmp", "mine");
    FileSave save(Drive("c.txt").c_str());   // still being written
    EXPECT_TRUE(SaveTextFile(Drive("a.txt").c_str(), "new"));
    const Names names = List();
    // The three are a.txt, saving-throws.tmp and the temporary file for c.txt, which this process
    // still holds.
    EXPECT_EQ(names.size(), 3u);
    for (const std::string& name : old)
        EXPECT_EQ(std::count(names.begin(), names.end(), name), 0) << name;
    EXPECT_TRUE(save.Commit());
    EXPECT_EQ(List(), (Names{"a.txt", "c.txt", "saving-throws.tmp"}));
}

TEST_F(Saving, NamesWhatWouldBeLostUnseen)
{
    // The set is never committed, so asking leaves the files as they are for the next question.
    const auto getUnseen = [&](const char* szName, const char* szMain) {
        SaveSet files(Drive(szMain).c_str());
        SaveTextFile(Drive(szName).c_str(), "new");
        return files.GetUnseenFiles().size();
    };
    for (const char* szName : {"seen.txt", "fetched.txt", "changed.txt", "renamed.txt", "damaged.txt", "other.txt"})
        Write(szName, "old");
    // gone.txt does not exist when it is noted; as it is still missing later, nothing would be
    // lost.
    for (const char* szName : {"seen.txt", "fetched.txt", "changed.txt", "renamed.txt", "gone.txt"})
        NoteFile(Drive(szName).c_str());
    NoteFile(Drive("damaged.txt").c_str(), false);
    Write("changed.txt", "by a colleague");
    // The name now differs in case alone, and the colleague's change must be found under the old
    // spelling as well.
    std::filesystem::rename(Linux("renamed.txt"), Linux("Renamed.txt"));
    Write("Renamed.txt", "by a colleague");
    // A changed time by itself must not count as a change.
    last_write_time(Linux("fetched.txt"), {});   // the same content, put there anew
    EXPECT_EQ(getUnseen("seen.txt", "seen.txt"), 0u);
    EXPECT_EQ(getUnseen("fetched.txt", "seen.txt"), 0u);
    EXPECT_EQ(getUnseen("gone.txt", "seen.txt"), 0u);
    EXPECT_EQ(getUnseen("changed.txt", "changed.txt"), 1u);
    EXPECT_EQ(getUnseen("renamed.txt", "renamed.txt"), 1u);
    EXPECT_EQ(getUnseen("damaged.txt", "seen.txt"), 1u);
    EXPECT_EQ(getUnseen("other.txt", "seen.txt"), 0u);   // belongs to a document that was there
    // The same file counts here, because the main document none.txt does not exist.
    EXPECT_EQ(getUnseen("other.txt", "none.txt"), 1u);
    // What the program saved itself counts as seen, so the next question finds nothing.
    EXPECT_TRUE(SaveTextFile(Drive("changed.txt").c_str(), "mine"));
    EXPECT_EQ(getUnseen("changed.txt", "changed.txt"), 0u);

    // The link points to its own folder, so link/late.txt and late.txt are one file. It is noted
    // as missing by one path and created by the other, and must still be reported.
    std::filesystem::create_directory_symlink(".", Linux("link"));
    NoteFile(Drive("link/late.txt").c_str());   // is not there yet
    Write("late.txt", "by a colleague");
    EXPECT_EQ(getUnseen("link/late.txt", "seen.txt"), 1u);
}
