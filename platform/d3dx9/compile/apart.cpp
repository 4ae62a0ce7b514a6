/*
 * Runs work in a forked child and brings its string back through a pipe. The child limits its own
 * time and memory before it starts, and the parent judges success by its exit status.
 */
#include "apart.h"

#include <algorithm>
#include <cerrno>
#include <fstream>
#include <new>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Beyond these the child ends as if it had crashed.
constexpr unsigned LONGEST_SECONDS = 60;
constexpr rlim_t MOST_MEMORY = rlim_t(2) << 30;   // beside what the program has already

void LimitMemory()
{
    rlim_t nPages = 0;
    if (!(std::ifstream("/proc/self/statm") >> nPages))
        return;
    rlimit limit;
    getrlimit(RLIMIT_AS, &limit);
    // The limit counts what is mapped already: a program of 1 GB gets 3 GB.
    limit.rlim_cur = std::min(limit.rlim_max, nPages * rlim_t(sysconf(_SC_PAGESIZE)) + MOST_MEMORY);
    setrlimit(RLIMIT_AS, &limit);
}

[[noreturn]] void WorkAndLeave(const std::function<std::string()>& work, int nPipe)
{
    const rlimit noCoreFile = {0, 0};
    setrlimit(RLIMIT_CORE, &noCoreFile);
    alarm(LONGEST_SECONDS);
    LimitMemory();
    std::string result;
    try {
        result = work();
    } catch (const std::bad_alloc&) {
        _exit(1);
    }
    for (size_t at = 0; at < result.size();) {
        const ssize_t nWritten = write(nPipe, result.data() + at, result.size() - at);
        if (nWritten < 0 && errno != EINTR)
            _exit(1);
        at += nWritten > 0 ? size_t(nWritten) : 0;
    }
    _exit(0);   // without the program's own clean-up
}

}

bool RunApart(const std::function<std::string()>& work, std::string& result)
{
    int ends[2];
    if (pipe(ends) != 0) {
        // Without a pipe or a child, the work runs here, unlimited and unprotected.
        result = work();
        return true;
    }
    const pid_t nChild = fork();
    if (nChild == 0)
        WorkAndLeave(work, ends[1]);
    // While the parent held this end open, read would not report the end of the data.
    close(ends[1]);
    if (nChild < 0) {
        close(ends[0]);
        result = work();
        return true;
    }
    result.clear();
    char szBlock[16384];
    ssize_t nBytes;
    // Reads before waiting, since a child with a full pipe cannot finish.
    while ((nBytes = read(ends[0], szBlock, sizeof(szBlock))) > 0 || (nBytes < 0 && errno == EINTR))
        if (nBytes > 0)
            result.append(szBlock, size_t(nBytes));
    close(ends[0]);
    int nStatus = 0;
    while (waitpid(nChild, &nStatus, 0) < 0 && errno == EINTR) {}
    return WIFEXITED(nStatus) && WEXITSTATUS(nStatus) == 0;
}
