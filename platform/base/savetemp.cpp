/*
 * Names the temporary files beside a saved file, marks them as in use and clears away those of
 * programs that have ended. HoldFile puts a shared lock on a file that lasts until its FileHold
 * closes it. RemoveLeftovers asks for an exclusive lock on each file with a matching name, which
 * fails while somebody holds it.
 */
#include "savetemp.h"
#include "savediary.h"
#include "winpath.h"

#include <atomic>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr const char* NAME_FORMAT = "saving-%u-%u.tmp";   // process, count

/// The lock lies far behind the content: some network disks let nobody write what is locked.
bool Lock(int fd, short nType, int nCommand)
{
    struct flock lock = {};
    lock.l_type = nType;
    lock.l_whence = SEEK_SET;
    lock.l_start = off_t(1) << 40;
    lock.l_len = 1;
    return fcntl(fd, nCommand, &lock) == 0;
}

bool IsSaveName(const std::string& name)
{
    unsigned nProcess, nCount;
    char szName[64];
    if (sscanf(name.c_str(), NAME_FORMAT, &nProcess, &nCount) != 2)
        return false;
    // Printing the numbers again catches what sscanf lets through, such as "saving-1-2.tmpx" or
    // "saving-01-2.tmp".
    snprintf(szName, sizeof szName, NAME_FORMAT, nProcess, nCount);
    return name == szName;
}

/// Another user's may belong to a save that only he can complete.
bool IsLeftover(int fd)
{
    struct stat info;
    return fstat(fd, &info) == 0 && S_ISREG(info.st_mode) && info.st_uid == geteuid() && Lock(fd, F_WRLCK, F_OFD_SETLK) &&
           !HasUnfinishedSaves();
}

}

FileHold::~FileHold()
{
    if (m_nFile >= 0)
        close(m_nFile);
}

std::string GetFreeName(const std::string& target)
{
    static std::atomic<unsigned> count;
    std::string name;
    do {
        char szName[64];
        snprintf(szName, sizeof szName, NAME_FORMAT, unsigned(getpid()), count++);
        name = target.substr(0, target.rfind('/') + 1) + szName;
    } while (PathExists(name));
    return name;
}

std::shared_ptr<const FileHold> HoldFile(const std::string& path)
{
    const int fd = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    auto pHold = std::make_shared<FileHold>(fd);
    if (fd >= 0)
        Lock(fd, F_RDLCK, F_OFD_SETLKW);   // a disk without locks still saves
    // Checked after locking: a file that still exists now can no longer be locked for removal,
    // while an earlier check would leave a gap.
    return PathExists(path) ? pHold : nullptr;
}

void RemoveLeftovers(const std::string& target)
{
    std::error_code ignored;
    for (const auto& entry : std::filesystem::directory_iterator(std::filesystem::path(target).parent_path(), ignored)) {
        if (!IsSaveName(entry.path().filename()))
            continue;
        // An exclusive lock through fcntl needs a file that is open for writing.
        const int fd = open(entry.path().c_str(), O_RDWR | O_NOFOLLOW | O_CLOEXEC);
        const FileHold file(fd);
        if (fd >= 0 && IsLeftover(fd))
            unlink(entry.path().c_str());
    }
}
