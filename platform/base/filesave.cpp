/*
 * Replaces files by writing new content beside the target and renaming it over the old file.
 * FileSave does this for one file; while a SaveSet lives on the thread, it hands its finished file
 * to the set instead, and the outermost SaveSet::Commit gives them all to ReplaceAll. That keeps
 * old contents under second names and notes its plan in a SaveDiary, in case the program ends
 * midway. KnownFiles remembers the state of files that were read or written, from which follows
 * whether a replacement would lose unseen changes.
 */
#include "filesave.h"
#include "savediary.h"
#include "savetemp.h"
#include "winhandle.h"
#include "winpath.h"

#include <algorithm>
#include <cerrno>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {

// The innermost set of this thread. Constructor and destructor of SaveSet push and pop it, so sets
// must end in reverse order and on the thread that made them.
thread_local SaveSet* currentSet = nullptr;

/// Without links, also where the file is not there yet; a link that leads nowhere stays.
std::string FollowLinks(const std::string& linuxPath)
{
    std::error_code error;
    const std::string real = std::filesystem::weakly_canonical(linuxPath, error);
    return error ? linuxPath : real;
}

/// The error that forbids replacing the file, or 0. nMode becomes the file's own mode if it exists.
int CheckTarget(const std::string& target, mode_t& nMode)
{
    // lstat looks at a link itself: rename replaces the link, so the permissions of the file
    // behind it do not matter.
    struct stat info;
    if (lstat(target.c_str(), &info) != 0 || S_ISLNK(info.st_mode))
        return 0;
    if (!S_ISREG(info.st_mode))
        return S_ISDIR(info.st_mode) ? EISDIR : EINVAL;
    nMode = info.st_mode & 07777;
    // rename asks for rights on the folder, not on the file, and would replace a write-protected
    // file without complaint.
    return info.st_mode & S_IWUSR ? 0 : EACCES;
}

/// What this program knows of the files that it has read or written.
class KnownFiles
{
public:
    static void Note(const std::string& linuxPath, bool bReadable)
    {
        const std::string path = FollowLinks(linuxPath);
        // Time and print are taken before the lock, so that reading a big file here does not hold
        // up other threads.
        const State state = {GetTime(path), GetPrint(path), bReadable};
        const std::lock_guard lock(Get().m_Mutex);
        Get().m_States[FoldCase(path)] = state;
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
        const auto found = Get().m_States.find(FoldCase(path));
        if (found == Get().m_States.end())
            return UNKNOWN;
        const State& state = found->second;   // files that were only fetched again have another time
        // The time is compared first, because the print has to read the whole file. A print of 0
        // stands for no content and must not match another 0.
        const bool bSame = state.time == GetTime(path) || (state.print && state.print == GetPrint(path));
        // A file that is gone has nothing to lose and counts as seen. One that was noted as
        // unreadable stays unseen as long as it exists.
        return (state.readable && bSame) || !PathExists(path) ? SEEN : UNSEEN;
    }

private:
    using Time = std::pair<long long, long long>;
    struct State
    {
        Time time;
        size_t print;
        bool readable;
    };

    static KnownFiles& Get()
    {
        static auto& files = *new KnownFiles;   // also used by objects that outlive main
        return files;
    }

    /// Somebody may have renamed a file so, and programs find it nevertheless.
    static std::string FoldCase(std::string path)
    {
        // Changes ASCII letters only; the bytes of other letters stay as they are.
        for (char& c : path)
            c = c >= 'A' && c <= 'Z' ? char(c | 0x20) : c;
        return path;
    }

    static Time GetTime(const std::string& path)
    {
        // The zeros remain if stat fails, so a missing file has the time 0 and the size 0.
        struct stat info = {};
        stat(path.c_str(), &info);
        return {info.st_mtim.tv_sec * 1'000'000'000LL + info.st_mtim.tv_nsec, info.st_size};
    }

    /// Of the content; 0: there is none.
    static size_t GetPrint(const std::string& path)
    {
        std::error_code ignored;
        if (!std::filesystem::is_regular_file(path, ignored))
            return 0;
        std::ifstream file(path, std::ios::binary);
        std::string block(1 << 16, '\0');
        // Starting at 1 gives an empty file a print other than 0.
        size_t nPrint = 1;
        // The last block is usually short: read then fails, but gcount still tells how many bytes
        // came, and these must count.
        while (file.read(block.data(), std::streamsize(block.size())) || file.gcount() > 0)
            nPrint = nPrint * 31 + std::hash<std::string_view>()({block.data(), size_t(file.gcount())});
        // A loop that ended without reaching the end of the file met a read error, or the file
        // never opened.
        return file.eof() ? nPrint : 0;
    }

    std::mutex m_Mutex;
    std::map<std::string, State> m_States;
};

void Append(std::vector<SaveStep>& steps, const std::vector<SaveStep>& more) { steps.insert(steps.end(), more.begin(), more.end()); }

/// Gives a file's old content a second name, from which the step brings it back.
int KeepOldFile(SaveStep& back)
{
    do {
        // A hard link costs no copying and keeps the old content alive when rename gives the first
        // name to the new file. If no hold is obtained, the loop tries another name.
        back.from = GetFreeName(back.to);
        if (link(back.to.c_str(), back.from.c_str()) != 0 && !CopyBytes(back.to, back.from))   // some disks know no second names
            return errno;
        back.pHold = HoldFile(back.from);
    } while (!back.pHold);
    return 0;
}

/// Each file but the last gets a second name for its old content, and the way back from the new one.
int KeepOldFiles(const std::vector<SaveStep>& files, std::vector<SaveStep>& wayBack, std::string& failed)
{
    // The last file needs no way back: if its rename fails, it is unchanged, and if it succeeds,
    // the whole save is done. A single file is therefore replaced without a second name.
    for (size_t i = 0; i + 1 < files.size(); ++i) {
        const std::string& target = files[i].to;
        if (!PathExists(target)) {
            // The way back from a file that did not exist is to remove it.
            wayBack.push_back({target, ""});
            continue;
        }
        // The step is added before the attempt, so that ReplaceAll also cleans up after one that
        // fails.
        wayBack.push_back({"", target});
        if (const int nError = KeepOldFile(wayBack.back())) {
            failed = target;
            return nError;
        }
    }
    return 0;
}

/// Puts all new files in place, or none.
int ReplaceAll(const std::vector<SaveStep>& files, std::string& failed)
{
    std::vector<SaveStep> wayBack, cleaning;
    int nError = KeepOldFiles(files, wayBack, failed);
    for (const SaveStep& step : wayBack) {
        if (!step.to.empty())
            cleaning.push_back({step.from, ""});
    }

    SaveDiary diary;
    size_t nReplaced = 0;
    if (!nError) {
        // The plan leads forward: all replacements, then the removal of the second names. One file
        // needs no diary, since a single rename happens wholly or not at all.
        std::vector<SaveStep> plan = files;
        Append(plan, cleaning);
        if (files.size() > 1)
            diary.Write(plan);   // without it the files can still be saved
        while (nReplaced < files.size() && rename(files[nReplaced].from.c_str(), files[nReplaced].to.c_str()) == 0)
            ++nReplaced;
        if (nReplaced < files.size()) {
            // errno must be read before another call can change it.
            nError = errno;
            failed = files[nReplaced].to;
        }
    }

    std::vector<SaveStep> rest;
    if (nError) {
        // Only the files already replaced go back: if the second of three fails, nReplaced is 1
        // and the first step is taken. wayBack is long enough, because on failure at most all
        // files but the last were replaced.
        rest.assign(wayBack.begin(), wayBack.begin() + nReplaced);
        for (const SaveStep& file : files)
            rest.push_back({file.from, ""});
    }
    Append(rest, cleaning);
    // From here on the diary must lead backward. With the old plan in it, a program that ends
    // during the undoing would have the refused save completed later.
    if (nError)
        diary.Write(rest);
    std::string ignored;
    // If a step fails, the diary stays for a later attempt. The caller still gets the error that
    // stopped the save.
    if (TakeSteps(rest, ignored) == 0)
        diary.Remove();
    return nError;
}

}

FileSave::FileSave(const char* szPath) : m_Target(ToLinuxPath(szPath))
{
    // Only the set's main file is written through a link; for other files the link itself gets
    // replaced.
    if (currentSet && currentSet->m_Main == m_Target)
        m_Target = FollowLinks(m_Target);
    if (m_Target.empty()) {
        m_nError = ENOENT;
        return;
    }
    do {
        m_Written = GetFreeName(m_Target);
        // O_EXCL refuses a name that somebody took since GetFreeName, and the loop then asks for
        // another. The file is closed again at once, as the caller opens it by its path.
        const int fd = open(m_Written.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        m_nError = fd < 0 ? errno : 0;
        if (fd >= 0) {
            ForgetWriteError(fd);   // the disk may have given it the number of a damaged file that is gone
            close(fd);
            m_pHold = HoldFile(m_Written);
        }
    } while (m_nError == EEXIST || (!m_nError && !m_pHold));
    m_Path = ToDrivePath(m_Written);
}

FileSave::~FileSave()
{
    if (m_bDone)
        return;
    // Without a successful commit the reason is looked for first in the written file, then in the
    // last error of the thread. Noting it in the set makes the set's Commit fail, too, even if the
    // caller ignored the failure.
    if (!m_nError)
        m_nError = CheckWritten(false);
    if (currentSet)
        currentSet->NoteFailure(m_Target, m_nError ? m_nError : int(GetLastError()));
    unlink(m_Written.c_str());
}

int FileSave::CheckWritten(bool bLasting) const
{
    const int fd = open(m_Written.c_str(), O_RDONLY | O_CLOEXEC);
    if (fd < 0)
        return errno;
    int nError = GetWriteError(fd);
    mode_t nMode = 0;
    // nMode stays 0 if there is no old file, and the new one then keeps the permissions it was
    // created with. They are set before the rename, so the target never appears with the wrong
    // ones.
    if (!nError)
        nError = CheckTarget(m_Target, nMode);
    if (!nError && nMode && fchmod(fd, nMode) != 0)
        nError = errno;
    // The content must reach the disk before the rename, or a power failure could leave the name
    // on an incomplete file.
    if (!nError && bLasting && fsync(fd) != 0)
        nError = errno;
    close(fd);
    return nError;
}

bool FileSave::Finish(bool bLasting)
{
    if (!m_nError)
        m_nError = CheckWritten(bLasting);
    // Within a set nothing is renamed yet. Noting the file and removing leftovers also wait for
    // SaveSet::Commit.
    if (!m_nError && currentSet)
        currentSet->Add({m_Written, m_Target, m_pHold});
    else if (!m_nError)
        m_nError = rename(m_Written.c_str(), m_Target.c_str()) == 0 ? 0 : errno;
    m_bDone = !m_nError;
    if (m_bDone && !currentSet) {
        KnownFiles::Note(m_Target, true);
        RemoveLeftovers(m_Target);
    }
    return m_bDone || Fail(DWORD(m_nError), false);
}

bool FileSave::Commit() { return Finish(true); }

bool FileSave::CommitCache() { return Finish(false); }

bool SaveBinaryFile(const char* szPath, const void* pData, size_t nBytes)
{
    FileSave save(szPath);
    FILE* pFile = OpenBinaryFile(save.GetPath(), "w");
    if (!pFile)
        return false;
    fwrite(pData, 1, nBytes, pFile);   // Commit knows whether all arrived
    fclose(pFile);
    return save.Commit();
}

/// Whether the first line ends without CR.
static bool HasBareLineFeeds(const char* szPath)
{
    std::ifstream file(ToLinuxPath(szPath));
    std::string line;
    // Reaching the end of the file means that the line had no line feed and tells nothing. Such a
    // file, like a missing one, gets CR LF.
    return std::getline(file, line) && !file.eof() && !line.ends_with('\r');
}

bool SaveTextFile(const char* szPath, const std::string& text)
{
    FileSave save(szPath);
    // This looks at the old file, which is still in place until Commit.
    FILE* pFile = (HasBareLineFeeds(szPath) ? OpenBinaryFile : OpenTextFile)(save.GetPath(), "w");
    if (!pFile)
        return false;
    fwrite(text.data(), 1, text.size(), pFile);
    fclose(pFile);
    return save.Commit();
}

SaveSet::SaveSet(const char* szMainPath) : m_Main(ToLinuxPath(szMainPath)), m_pOuter(currentSet)
{
    FinishSaves();   // an older save must not come back over this one
    // Asked after FinishSaves, which may just have put the main file in place.
    m_bMainIsNew = !PathExists(m_Main);
    currentSet = this;
}

SaveSet::~SaveSet()
{
    currentSet = m_pOuter;
    if (m_pOuter && !m_Failed.empty())
        m_pOuter->NoteFailure(m_Failed, m_nError);
    // Commit empties the list, so this removes files that were made ready but never handed on.
    for (const SaveStep& file : m_Files)
        unlink(file.from.c_str());
}

void SaveSet::Add(const SaveStep& file)
{
    // A file written twice in one set keeps its later content; the earlier one is removed from the
    // disk and the list.
    const auto same = std::find_if(m_Files.begin(), m_Files.end(), [&](const SaveStep& other) { return other.to == file.to; });
    if (same != m_Files.end()) {
        unlink(same->from.c_str());
        m_Files.erase(same);
    }
    m_Files.push_back(file);
}

void SaveSet::NoteFailure(const std::string& target, int nError)
{
    // The first failure is kept, whatever fails after it.
    if (!m_Failed.empty())
        return;
    m_Failed = target;
    m_nError = nError;
}

std::string SaveSet::GetFailedPath() const { return ToDrivePath(m_Failed); }

std::vector<std::string> SaveSet::GetUnseenFiles() const
{
    const std::string main = FollowLinks(m_Main);
    std::vector<std::string> paths;
    for (const SaveStep& file : m_Files) {
        const KnownFiles::Answer answer = KnownFiles::Ask(file.to);
        // A new main file may have neighbours that the program never touched. They would be
        // overwritten although nobody chose them, so they are reported as well.
        const bool bBesideNew = m_bMainIsNew && answer == KnownFiles::UNKNOWN && file.to != main && PathExists(file.to);
        if (answer == KnownFiles::UNSEEN || bBesideNew)
            paths.push_back(ToDrivePath(file.to));
    }
    return paths;
}

bool SaveSet::Commit()
{
    if (m_Failed.empty() && m_pOuter) {
        // The exchange empties this set, whose destructor would otherwise delete files that now
        // belong to the outer one.
        for (const SaveStep& file : std::exchange(m_Files, {}))
            m_pOuter->Add(file);
        return true;
    }
    if (!m_Failed.empty())
        return Fail(DWORD(m_nError), false);
    const std::string main = FollowLinks(m_Main);
    // Moves the main file to the end and keeps the order of the others, so it changes last in
    // ReplaceAll.
    std::stable_partition(m_Files.begin(), m_Files.end(), [&](const SaveStep& file) { return file.to != main; });
    const std::vector<SaveStep> files = std::exchange(m_Files, {});
    m_nError = ReplaceAll(files, m_Failed);
    if (m_nError)
        return Fail(DWORD(m_nError), false);
    std::map<std::string, std::string> folders;   // with one file of each
    for (const SaveStep& file : files) {
        KnownFiles::Note(file.to, true);
        // One entry per folder is enough, so the cleaning runs once for each folder and not for
        // each file.
        folders[file.to.substr(0, file.to.rfind('/'))] = file.to;
    }
    for (const auto& [folder, target] : folders)
        RemoveLeftovers(target);
    return true;
}

void NoteFile(const char* szPath, bool bReadable) { KnownFiles::Note(ToLinuxPath(szPath), bReadable); }

bool IsFileUnseen(const char* szPath) { return KnownFiles::Ask(ToLinuxPath(szPath)) == KnownFiles::UNSEEN; }

std::string GetNewestContent(const char* szPath)
{
    const std::string target = FollowLinks(ToLinuxPath(szPath));
    // Goes from the innermost set outward, since an inner set was begun later and holds the newer
    // content. Links are followed on both sides, so a file is found under either name.
    for (const SaveSet* pSet = currentSet; pSet; pSet = pSet->m_pOuter) {
        for (const SaveStep& file : pSet->m_Files) {
            if (FollowLinks(file.to) == target)
                return ToDrivePath(file.from);
        }
    }
    return szPath;
}
