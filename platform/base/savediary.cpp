/*
 * Records the renames and removals of a save on disk before they are taken, so that another
 * program can complete them. Write stores the steps in a locked file, and the lock lasts as long
 * as the SaveDiary keeps that file open. FinishSaves goes through the folder, repeats the steps of
 * files whose lock is free and deletes each file once its steps succeed. Repeating works because
 * TakeSteps passes over a source that is no longer there.
 */
#include "savediary.h"
#include "winhandle.h"
#include "winpath.h"

#include <atomic>
#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr const char* DIARY_ENDING = ".save";

std::string GetDiaryFolder()
{
    const std::string folder = GetUserFolder() + "/saves";
    mkdir(folder.c_str(), 0700);
    return folder;
}

/// Each name ends with a zero byte.
std::string ToText(const std::vector<SaveStep>& steps)
{
    std::string text;
    for (const SaveStep& step : steps)
        text += step.from + '\0' + step.to + '\0';
    return text;
}

std::vector<SaveStep> ReadSteps(int fd)
{
    std::string text;
    char szBlock[4096];
    for (ssize_t nCount; (nCount = read(fd, szBlock, sizeof szBlock)) > 0;)
        text.append(szBlock, size_t(nCount));
    std::vector<std::string> names;
    for (size_t nStart = 0, nEnd; (nEnd = text.find('\0', nStart)) != std::string::npos; nStart = nEnd + 1)
        names.push_back(text.substr(nStart, nEnd - nStart));
    std::vector<SaveStep> steps;
    // A removal has an empty second name: "a", "b", "c", "" is a rename of a to b and a removal of
    // c. A last name without a partner is dropped.
    for (size_t i = 0; i + 1 < names.size(); i += 2)
        steps.push_back({names[i], names[i + 1]});
    return steps;
}

/// 0: done, or its program still lives.
int FinishSave(const std::string& path, std::string& failed)
{
    const int fd = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (fd < 0)
        return errno == ENOENT ? 0 : errno;
    int nError = 0;
    struct stat info;
    // A lock held elsewhere means that the save is still going on. The link count is read under
    // the lock, because the file may have been removed or replaced after it was opened.
    if (flock(fd, LOCK_EX | LOCK_NB) == 0 && fstat(fd, &info) == 0 && info.st_nlink > 0) {
        nError = TakeSteps(ReadSteps(fd), failed);
        if (!nError)
            unlink(path.c_str());
    }
    close(fd);
    return nError;
}

}

int TakeSteps(const std::vector<SaveStep>& steps, std::string& failed)
{
    for (const SaveStep& step : steps) {
        const int nResult = step.to.empty() ? unlink(step.from.c_str()) : rename(step.from.c_str(), step.to.c_str());
        if (nResult == 0 || errno == ENOENT)
            continue;
        // Kept at once, since the string assignment below may change errno.
        const int nError = errno;
        failed = step.to.empty() ? step.from : step.to;
        return nError;
    }
    return 0;
}

SaveDiary::~SaveDiary()
{
    if (m_nFile >= 0)
        close(m_nFile);
}

bool SaveDiary::Write(const std::vector<SaveStep>& steps)
{
    static std::atomic<unsigned> count;
    const std::string path =
        m_Path.empty() ? GetDiaryFolder() + "/" + std::to_string(getpid()) + "-" + std::to_string(count++) + DIARY_ENDING : m_Path;
    // The extension is now ".new", so the searches for ".save" pass over a file that is still
    // being written.
    const std::string written = path + ".new";
    const std::string text = ToText(steps);
    const int fd = open(written.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC, 0600);
    if (fd < 0)
        return false;
    // Locking comes before the rename, so that the file is never seen unlocked under its final
    // name, and fsync comes before it so that the name does not point to content that is not yet
    // on disk.
    if (flock(fd, LOCK_EX | LOCK_NB) != 0 || write(fd, text.data(), text.size()) != ssize_t(text.size()) || fsync(fd) != 0 ||
        rename(written.c_str(), path.c_str()) != 0) {
        close(fd);
        unlink(written.c_str());
        return false;
    }
    // The old file is let go after the new one has taken its name; whoever locks it now finds a
    // link count of zero.
    if (m_nFile >= 0)
        close(m_nFile);
    m_nFile = fd;
    m_Path = path;
    return true;
}

void SaveDiary::Remove()
{
    if (!m_Path.empty())
        unlink(m_Path.c_str());
}

bool HasUnfinishedSaves()
{
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator(GetDiaryFolder(), ignored))
        if (entry.path().extension() == DIARY_ENDING)
            return true;
    return false;
}

bool FinishSaves(std::string* pFailedPath)
{
    int nFirstError = 0;
    std::string failed;
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator(GetDiaryFolder(), ignored)) {
        const int nError = entry.path().extension() == DIARY_ENDING ? FinishSave(entry.path(), failed) : 0;
        // Later files are still tried after a failure, but the error and path of the first one are
        // reported.
        if (nError && !nFirstError) {
            nFirstError = nError;
            if (pFailedPath)
                *pFailedPath = ToDrivePath(failed);
        }
    }
    return !nFirstError || Fail(DWORD(nFirstError), false);
}
