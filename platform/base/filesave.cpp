#include "filesave.h"
#include "savediary.h"
#include "winhandle.h"
#include "winpath.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <fstream>
#include <map>
#include <memory>
#include <mutex>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {

thread_local SaveSet* currentSet = nullptr;

bool Exists(const std::string& linuxPath)
{
    struct stat info;
    return lstat(linuxPath.c_str(), &info) == 0;
}

/// Where a link leads; the path itself when it is none or leads nowhere.
std::string FollowLinks(const std::string& linuxPath)
{
    const std::unique_ptr<char, void (*)(void*)> real(realpath(linuxPath.c_str(), nullptr), free);
    return real ? real.get() : linuxPath;
}

/// A name beside the file that nothing has yet.
std::string GetFreeName(const std::string& target)
{
    static std::atomic<unsigned> count;
    std::string name;
    do
        name = target.substr(0, target.rfind('/') + 1) + "saving-" + std::to_string(getpid()) + "-" + std::to_string(count++) + ".tmp";
    while (Exists(name));
    return name;
}

/// Why the file may not be replaced; 0: it may, and mode becomes its own if it exists.
int CheckTarget(const std::string& target, mode_t& mode)
{
    struct stat info;
    if (lstat(target.c_str(), &info) != 0 || S_ISLNK(info.st_mode))
        return 0;
    if (!S_ISREG(info.st_mode))
        return S_ISDIR(info.st_mode) ? EISDIR : EINVAL;
    mode = info.st_mode & 07777;
    return info.st_mode & S_IWUSR ? 0 : EACCES;
}

/// What this program knows of the files that it has read or written.
class KnownFiles
{
public:
    static void Note(const std::string& linuxPath, bool readable)
    {
        const std::string path = FollowLinks(linuxPath);
        const State state = {GetState(path), readable};
        const std::lock_guard lock(Get().m_Mutex);
        Get().m_States[path] = state;
    }

    enum Answer
    {
        UNKNOWN,
        SEEN,
        UNSEEN
    };
    static Answer Ask(const std::string& linuxPath)
    {
        const std::string path = FollowLinks(linuxPath);
        const std::lock_guard lock(Get().m_Mutex);
        const auto found = Get().m_States.find(path);
        if (found == Get().m_States.end())
            return UNKNOWN;
        const bool same = found->second.readable && found->second.time == GetState(path);
        return same || !Exists(path) ? SEEN : UNSEEN;
    }

private:
    using Time = std::pair<long long, long long>;
    struct State
    {
        Time time;
        bool readable;
    };

    static KnownFiles& Get()
    {
        static auto& files = *new KnownFiles;   // also used by objects that outlive main
        return files;
    }

    static Time GetState(const std::string& path)
    {
        struct stat info = {};
        stat(path.c_str(), &info);
        return {info.st_mtim.tv_sec * 1'000'000'000LL + info.st_mtim.tv_nsec, info.st_size};
    }

    std::mutex m_Mutex;
    std::map<std::string, State> m_States;
};

void Append(std::vector<SaveStep>& steps, const std::vector<SaveStep>& more) { steps.insert(steps.end(), more.begin(), more.end()); }

/// Each file but the last gets a second name for its old content, and the way back from the new one.
int KeepOldFiles(const std::vector<SaveStep>& files, std::vector<SaveStep>& wayBack, std::string& failed)
{
    for (size_t i = 0; i + 1 < files.size(); ++i) {
        const std::string& target = files[i].to;
        if (!Exists(target)) {
            wayBack.push_back({target, ""});
            continue;
        }
        const std::string old = GetFreeName(target);
        wayBack.push_back({old, target});
        if (link(target.c_str(), old.c_str()) == 0 || CopyBytes(target, old))   // some disks know no second names
            continue;
        failed = target;
        return errno;
    }
    return 0;
}

/// Puts all new files in place, or none.
int ReplaceAll(const std::vector<SaveStep>& files, std::string& failed)
{
    std::vector<SaveStep> wayBack, cleaning;
    int error = KeepOldFiles(files, wayBack, failed);
    for (const SaveStep& step : wayBack) {
        if (!step.to.empty())
            cleaning.push_back({step.from, ""});
    }

    SaveDiary diary;
    size_t replaced = 0;
    if (!error) {
        std::vector<SaveStep> plan = files;
        Append(plan, cleaning);
        if (files.size() > 1)
            diary.Write(plan);   // without it the files can still be saved
        while (replaced < files.size() && rename(files[replaced].from.c_str(), files[replaced].to.c_str()) == 0)
            ++replaced;
        if (replaced < files.size()) {
            error = errno;
            failed = files[replaced].to;
        }
    }

    std::vector<SaveStep> rest;
    if (error) {
        rest.assign(wayBack.begin(), wayBack.begin() + replaced);
        for (const SaveStep& file : files)
            rest.push_back({file.from, ""});
    }
    Append(rest, cleaning);
    if (error)
        diary.Write(rest);
    std::string ignored;
    if (TakeSteps(rest, ignored) == 0)
        diary.Remove();
    return error;
}

}

FileSave::FileSave(const char* path) : m_Target(ToLinuxPath(path))
{
    if (currentSet && currentSet->m_Main == m_Target)
        m_Target = FollowLinks(m_Target);
    if (m_Target.empty()) {
        m_nError = ENOENT;
        return;
    }
    do {
        m_Written = GetFreeName(m_Target);
        const int fd = open(m_Written.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        m_nError = fd < 0 ? errno : 0;
        if (fd >= 0) {
            ForgetWriteError(fd);   // the disk may have given it the number of a damaged file that is gone
            close(fd);
        }
    } while (m_nError == EEXIST);
    m_Path = ToDrivePath(m_Written);
}

FileSave::~FileSave()
{
    if (m_bDone)
        return;
    if (!m_nError)
        m_nError = CheckWritten(false);
    if (currentSet)
        currentSet->NoteFailure(m_Target, m_nError ? m_nError : int(GetLastError()));
    unlink(m_Written.c_str());
}

int FileSave::CheckWritten(bool lasting) const
{
    const int fd = open(m_Written.c_str(), O_RDONLY | O_CLOEXEC);
    if (fd < 0)
        return errno;
    int error = GetWriteError(fd);
    mode_t mode = 0;
    if (!error)
        error = CheckTarget(m_Target, mode);
    if (!error && mode && fchmod(fd, mode) != 0)
        error = errno;
    if (!error && lasting && fsync(fd) != 0)
        error = errno;
    close(fd);
    return error;
}

bool FileSave::Finish(bool lasting)
{
    if (!m_nError)
        m_nError = CheckWritten(lasting);
    if (!m_nError && currentSet)
        currentSet->Add({m_Written, m_Target});
    else if (!m_nError)
        m_nError = rename(m_Written.c_str(), m_Target.c_str()) == 0 ? 0 : errno;
    m_bDone = !m_nError;
    if (m_bDone && !currentSet)
        KnownFiles::Note(m_Target, true);
    return m_bDone || Fail(DWORD(m_nError), false);
}

bool FileSave::Commit() { return Finish(true); }

bool FileSave::CommitCache() { return Finish(false); }

bool SaveBinaryFile(const char* path, const void* data, size_t bytes)
{
    FileSave save(path);
    FILE* file = OpenBinaryFile(save.GetPath(), "w");
    if (!file)
        return false;
    fwrite(data, 1, bytes, file);   // Commit knows whether all arrived
    fclose(file);
    return save.Commit();
}

/// Whether the first line ends without CR.
static bool HasBareLineFeeds(const char* path)
{
    std::ifstream file(ToLinuxPath(path));
    std::string line;
    return std::getline(file, line) && !file.eof() && !line.ends_with('\r');
}

bool SaveTextFile(const char* path, const std::string& text)
{
    FileSave save(path);
    FILE* file = (HasBareLineFeeds(path) ? OpenBinaryFile : OpenTextFile)(save.GetPath(), "w");
    if (!file)
        return false;
    fwrite(text.data(), 1, text.size(), file);
    fclose(file);
    return save.Commit();
}

SaveSet::SaveSet(const char* mainPath) : m_Main(ToLinuxPath(mainPath)), m_pOuter(currentSet)
{
    FinishSaves();   // an older save must not come back over this one
    m_bMainIsNew = !Exists(m_Main);
    currentSet = this;
}

SaveSet::~SaveSet()
{
    currentSet = m_pOuter;
    if (m_pOuter && !m_Failed.empty())
        m_pOuter->NoteFailure(m_Failed, m_nError);
    for (const SaveStep& file : m_Files)
        unlink(file.from.c_str());
}

void SaveSet::Add(const SaveStep& file)
{
    const auto same = std::find_if(m_Files.begin(), m_Files.end(), [&](const SaveStep& other) { return other.to == file.to; });
    if (same != m_Files.end()) {
        unlink(same->from.c_str());
        m_Files.erase(same);
    }
    m_Files.push_back(file);
}

void SaveSet::NoteFailure(const std::string& target, int error)
{
    if (!m_Failed.empty())
        return;
    m_Failed = target;
    m_nError = error;
}

std::string SaveSet::GetFailedPath() const { return ToDrivePath(m_Failed); }

std::vector<std::string> SaveSet::GetUnseenFiles() const
{
    const std::string main = FollowLinks(m_Main);
    std::vector<std::string> paths;
    for (const SaveStep& file : m_Files) {
        const KnownFiles::Answer answer = KnownFiles::Ask(file.to);
        const bool besideNew = m_bMainIsNew && answer == KnownFiles::UNKNOWN && file.to != main && Exists(file.to);
        if (answer == KnownFiles::UNSEEN || besideNew)
            paths.push_back(ToDrivePath(file.to));
    }
    return paths;
}

bool SaveSet::Commit()
{
    if (m_Failed.empty() && m_pOuter) {
        for (const SaveStep& file : std::exchange(m_Files, {}))
            m_pOuter->Add(file);
        return true;
    }
    if (!m_Failed.empty())
        return Fail(DWORD(m_nError), false);
    const std::string main = FollowLinks(m_Main);
    std::stable_partition(m_Files.begin(), m_Files.end(), [&](const SaveStep& file) { return file.to != main; });
    const std::vector<SaveStep> files = std::exchange(m_Files, {});
    m_nError = ReplaceAll(files, m_Failed);
    if (m_nError)
        return Fail(DWORD(m_nError), false);
    for (const SaveStep& file : files)
        KnownFiles::Note(file.to, true);
    return true;
}

void NoteFile(const char* path, bool readable) { KnownFiles::Note(ToLinuxPath(path), readable); }

std::string GetNewestContent(const char* path)
{
    const std::string target = FollowLinks(ToLinuxPath(path));
    for (const SaveSet* set = currentSet; set; set = set->m_pOuter) {
        for (const SaveStep& file : set->m_Files) {
            if (FollowLinks(file.to) == target)
                return ToDrivePath(file.from);
        }
    }
    return path;
}
