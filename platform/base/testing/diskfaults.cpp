/*
 * Makes chosen disk operations of a test program fail and checks that saving survives it. The
 * functions with the C library's names ask Fails first and otherwise make the system call
 * themselves. A DiskFaults object arms them through one shared Faults state and disarms them when
 * it goes. ExpectWholeSaves runs TrySave with the first operation failing, then the second and so
 * on, until a save gets through without meeting the fault.
 */
#include "diskfaults.h"

#include "filesave.h"
#include "winpath.h"

#include <cerrno>
#include <climits>
#include <cstdarg>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <mutex>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <unistd.h>

namespace {

struct Faults
{
    std::mutex mutex;
    std::vector<std::string> folders;   // empty: no operation fails
    // Counts down to the operation that fails; zero is that one, and below zero it has passed.
    int nLeft = 0;
    DiskFaults::Kind kind = DiskFaults::ONE_FAILS;
    int nError = 0;
    std::string failed;
};

Faults& Get()
{
    // Never destroyed, because the functions below may still be called while the program's static
    // objects are being taken down.
    static auto& faults = *new Faults;
    return faults;
}

/// Whether this operation is to fail; errno says why.
bool Fails(const char* szOperation, const std::string& path)
{
    Faults& faults = Get();
    const std::lock_guard lock(faults.mutex);
    bool bInside = false;
    for (const std::string& folder : faults.folders)
        bInside |= path.starts_with(folder + "/");
    // With 3 at the start, two operations inside the folders bring it to 2 and 1 and pass, and the
    // third brings it to 0 and fails. The fourth brings it to -1: it passes with ONE_FAILS and
    // fails with PROGRAM_ENDS. Paths outside are not counted, as the test stops before the
    // decrement.
    if (!bInside || --faults.nLeft > 0 || (faults.nLeft < 0 && faults.kind == DiskFaults::ONE_FAILS))
        return false;
    // Just the first failure is named, also when everything after it fails too.
    if (faults.nLeft == 0)
        faults.failed = std::string(szOperation) + " " + path;
    errno = faults.nError;
    return true;
}

bool Fails(const char* szOperation, int fd)
{
    // readlink may change errno, which the caller must not notice when its operation is let
    // through.
    const int nError = errno;
    char szPath[PATH_MAX];
    const ssize_t nLength = readlink(("/proc/self/fd/" + std::to_string(fd)).c_str(), szPath, sizeof szPath);
    errno = nError;
    return nLength > 0 && Fails(szOperation, std::string(szPath, size_t(nLength)));
}

bool IsArmed() { return !Get().folders.empty(); }

std::vector<std::string> ReadAll(const SaveTrial& trial)
{
    std::vector<std::string> contents;
    for (const std::string& name : trial.files) {
        std::ifstream file(trial.folder + "/" + name, std::ios::binary);
        // The prefix tells an empty file, "content ", from a missing one, "".
        contents.push_back(file ? "content " + std::string(std::istreambuf_iterator<char>(file), {}) : "");
    }
    return contents;
}

}

// These stand in front of the C library's for the whole test program.

extern "C" {

int open(const char* szPath, int nFlags, ...)
{
    va_list arguments;
    va_start(arguments, nFlags);
    // The caller passes a mode only with certain flags; reading one that was not passed is
    // undefined.
    const mode_t nMode = nFlags & (O_CREAT | O_TMPFILE) ? va_arg(arguments, mode_t) : 0;
    va_end(arguments);
    // Opening counts as a change of the disk when it may create or empty a file; plain reading
    // passes uncounted.
    if (nFlags & (O_CREAT | O_TRUNC) && IsArmed() && Fails("open", std::string(szPath)))
        return -1;
    // A system call, since calling open here would end up in this same function.
    return int(syscall(SYS_openat, AT_FDCWD, szPath, nFlags, nMode));
}

ssize_t write(int fd, const void* pData, size_t nBytes)
{
    return IsArmed() && Fails("write", fd) ? -1 : syscall(SYS_write, fd, pData, nBytes);
}

ssize_t writev(int fd, const iovec* pParts, int nCount)
{
    return IsArmed() && Fails("write", fd) ? -1 : syscall(SYS_writev, fd, pParts, nCount);
}

ssize_t pwrite(int fd, const void* pData, size_t nBytes, off_t nOffset)
{
    return IsArmed() && Fails("write", fd) ? -1 : syscall(SYS_pwrite64, fd, pData, nBytes, nOffset);
}

int ftruncate(int fd, off_t nSize) noexcept { return IsArmed() && Fails("truncate", fd) ? -1 : int(syscall(SYS_ftruncate, fd, nSize)); }

int fsync(int fd) { return IsArmed() && Fails("fsync", fd) ? -1 : int(syscall(SYS_fsync, fd)); }

int fchmod(int fd, mode_t nMode) noexcept { return IsArmed() && Fails("chmod", fd) ? -1 : int(syscall(SYS_fchmod, fd, nMode)); }

// Judged by the target path, so a move into the watched folders counts and the failure names the
// file that was to be replaced.
int rename(const char* szFrom, const char* to) noexcept
{
    return IsArmed() && Fails("rename", std::string(to)) ? -1 : int(syscall(SYS_rename, szFrom, to));
}

int link(const char* szFrom, const char* to) noexcept
{
    return IsArmed() && Fails("link", std::string(to)) ? -1 : int(syscall(SYS_link, szFrom, to));
}

int unlink(const char* szPath) noexcept
{
    return IsArmed() && Fails("remove", std::string(szPath)) ? -1 : int(syscall(SYS_unlink, szPath));
}

int mkdir(const char* szPath, mode_t nMode) noexcept
{
    return IsArmed() && Fails("mkdir", std::string(szPath)) ? -1 : int(syscall(SYS_mkdir, szPath, nMode));
}
}

DiskFaults::DiskFaults(const std::string& linuxFolder, int nOperation, Kind kind, int nError)
{
    const std::string user = GetUserFolder();
    Faults& faults = Get();
    const std::lock_guard lock(faults.mutex);
    faults.folders = {linuxFolder, user};
    faults.nLeft = nOperation;
    faults.kind = kind;
    faults.nError = nError;
    faults.failed.clear();
}

DiskFaults::~DiskFaults()
{
    // Without folders IsArmed is false, and operations go straight to the system again.
    const std::lock_guard lock(Get().mutex);
    Get().folders.clear();
}

std::string DiskFaults::GetFailed() const
{
    const std::lock_guard lock(Get().mutex);
    return Get().failed;
}

/// false: all operations succeeded.
static bool TrySave(const SaveTrial& trial, int nOperation, DiskFaults::Kind kind, int nError)
{
    const std::vector<std::string> before = ReadAll(trial);
    trial.change();
    // Clears a message from an earlier round, so that the check below sees just this save's.
    trial.wasTold();
    std::string failed;
    bool bSaved;
    {
        // The faults end with this block; completing, comparing and saving again work on a healthy
        // disk.
        const DiskFaults faults(trial.folder, nOperation, kind, nError);
        bSaved = trial.save();
        failed = faults.GetFailed();
    }
    const std::string what = (kind == DiskFaults::PROGRAM_ENDS ? "the program ended before: " : "failed: ") + failed;
    // A save may report success although an operation failed, for instance in tidying up, but a
    // failed one must have told the user.
    EXPECT_TRUE(bSaved || trial.wasTold()) << what;
    if (kind == DiskFaults::PROGRAM_ENDS) {   // the next one opens the document
        EXPECT_TRUE(FinishSaves());
        for (const std::string& name : trial.files) {
            const auto folder = std::filesystem::path(trial.folder + "/" + name).parent_path();
            for (const auto& entry : std::filesystem::directory_iterator(folder))   // also what the test does not compare
                NoteFile(ToDrivePath(entry.path().native()).c_str());
        }
    }
    // Read before the second save, which would otherwise hide a half-finished state.
    const std::vector<std::string> after = ReadAll(trial);
    EXPECT_TRUE(bSaved || trial.save()) << "cannot be saved afterwards; " << what;
    const std::vector<std::string> whole = ReadAll(trial);
    // Were old and new content alike in some file, the comparison below could miss a mixture.
    for (size_t i = 0; i < whole.size(); ++i)
        EXPECT_NE(before[i], whole[i]) << trial.files[i] << " did not change";
    // The old state is accepted only if the save did not claim success.
    EXPECT_TRUE(after == whole || (after == before && !bSaved)) << "mixed files; " << what;
    return !failed.empty();
}

void ExpectWholeSaves(const SaveTrial& trial)
{
    const int errors[] = {ENOSPC, EACCES, EIO};
    for (const DiskFaults::Kind kind : {DiskFaults::ONE_FAILS, DiskFaults::PROGRAM_ENDS}) {
        int n = 1;
        // The error changes with the position: EACCES for 1, EIO for 2, ENOSPC for 3, then again
        // from the start. A failed expectation ends the loop as well, so that one fault is not
        // reported over and over.
        while (TrySave(trial, n, kind, errors[n % 3]) && !testing::Test::HasFailure())
            ++n;
        // If n is still 1, the first round met no fault, and the test would have shown nothing.
        EXPECT_GT(n, 1) << "no disk operation was seen";
    }
}
