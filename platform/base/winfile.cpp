/*
 * Carries out the Windows file calls with Linux ones. Paths pass through ToLinuxPath, handles and
 * FILE streams are opened by OpenFile, and their data moves through ReadBytes and WriteBytes.
 * Handles stand for objects derived from SystemObject, which CloseHandle deletes. Errors are
 * mostly errno values, with a few Windows numbers among them. A failed write marks its file in a
 * table shared by all threads, where GetWriteError finds it before a save is finished.
 */
#include "winfile.h"
#include "filesave.h"
#include "winhandle.h"
#include "winpath.h"
#include "winsync.h"
#include "wintext.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <dirent.h>
#include <fcntl.h>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <sys/stat.h>
#include <unistd.h>
#include <vector>

namespace {

// Owns its descriptor and closes it when destroyed, be it behind a handle, inside a stream's
// cookie or as a local in CopyBytes.
struct File : SystemObject
{
    explicit File(int nDescriptor) : fd(nDescriptor) {}
    ~File() override { close(fd); }
    int fd;
};

// The matches are collected and sorted when the search starts, so files made or deleted later do
// not change it.
struct Search : SystemObject
{
    std::vector<WIN32_FIND_DATAA> found;
    // Index of the record to hand out next; it equals found.size() once all are gone.
    size_t next = 0;
};

// Looks at the owner's write bit alone, whoever runs the program, because access() would tell root
// that any file can be written. A missing file is not read-only, so it can be created.
bool IsReadOnly(const std::string& linuxPath)
{
    struct stat info;
    return stat(linuxPath.c_str(), &info) == 0 && !(info.st_mode & S_IWUSR);
}

/// The files that lack bytes because a write failed: a save must not put them in the place of a whole one.
class DamagedFiles
{
public:
    // try_emplace leaves an existing entry alone, so the first error stays even if more writes
    // fail.
    static void Add(int fd, int nError) { Get().m_Errors.try_emplace(GetID(fd), nError); }
    static void Remove(int fd) { Get().m_Errors.erase(GetID(fd)); }

    /// Why the first bytes were lost; 0: the file is whole.
    static int GetError(int fd)
    {
        // Holding the result in a variable keeps the table locked until the error has been copied
        // out. In Add and Remove the temporary does the same up to the end of the statement.
        const Locked files = Get();
        const auto found = files.m_Errors.find(GetID(fd));
        return found == files.m_Errors.end() ? 0 : found->second;
    }

private:
    using ID = std::pair<dev_t, ino_t>;

    /// The files, locked as long as this lives.
    struct Locked
    {
        std::map<ID, int>& m_Errors;
        std::unique_lock<std::mutex> lock;
    };

    // Function-local statics are made at first use, so files opened before main can use the table
    // as well.
    static Locked Get()
    {
        static std::mutex mutex;
        static auto& files = *new std::map<ID, int>;   // also used by objects that outlive main
        return {files, std::unique_lock(mutex)};
    }

    // Device and inode name the file itself. Another descriptor of the same file finds the same
    // entry, and the entry outlives a rename.
    static ID GetID(int fd)
    {
        struct stat info = {};
        fstat(fd, &info);
        return {info.st_dev, info.st_ino};
    }
};

/// Pipes and devices wait for ever, or never end.
bool IsEndless(const std::string& linuxPath)
{
    // A missing path gives false, so that open() reports the real reason.
    struct stat info;
    return stat(linuxPath.c_str(), &info) == 0 && !S_ISREG(info.st_mode) && !S_ISDIR(info.st_mode);
}

/// Opens a file that is no folder and, for reading, an ordinary one; -1 and errno on failure.
int OpenFile(const std::string& linuxPath, int nFlags)
{
    const bool bWrites = (nFlags & O_ACCMODE) != O_RDONLY;
    // This has to come before open(), which would empty the file with O_TRUNC and does not refuse
    // root.
    if (bWrites && IsReadOnly(linuxPath)) {
        errno = EACCES;
        return -1;
    }
    // Tested before opening, since opening a pipe for reading would already wait for a writer.
    if (!bWrites && IsEndless(linuxPath)) {
        errno = ENOTSUP;
        return -1;
    }
    // O_CLOEXEC keeps the descriptor out of programs started later.
    const int fd = open(linuxPath.c_str(), nFlags | O_CLOEXEC, 0666);
    struct stat info;
    // Linux opens a folder for reading without complaint, so the kind is checked on the open
    // descriptor.
    if (fd >= 0 && fstat(fd, &info) == 0 && S_ISDIR(info.st_mode)) {
        close(fd);
        // Set after close(), which may change errno itself.
        errno = EISDIR;
        return -1;
    }
    // A file just emptied or created has lost nothing. An old entry may also come from a deleted
    // file whose inode number is in use again.
    if (fd >= 0 && (nFlags & (O_TRUNC | O_EXCL)))
        DamagedFiles::Remove(fd);
    return fd;
}

/// Moves all bytes unless the file ends or fails. -1: it failed before the first byte.
template <class Transfer>
ssize_t TransferAll(size_t nBytes, Transfer transfer)
{
    // transfer gets the bytes already moved and those still to go. If 10 are asked for and calls
    // give 4 and then 0, the result is 4.
    size_t nDone = 0;
    while (nDone < nBytes) {
        const ssize_t nCount = transfer(nDone, nBytes - nDone);
        // A signal interrupted the call before it moved anything, so the same part is tried again.
        if (nCount < 0 && errno == EINTR)
            continue;
        // After the first bytes an error returns the count instead, so the caller learns how much
        // was moved.
        if (nCount < 0 && nDone == 0)
            return -1;
        if (nCount <= 0)
            break;
        nDone += nCount;
    }
    return ssize_t(nDone);
}

// A negative offset means the file pointer, which moves along. Any other offset is read with
// pread, which leaves the pointer where it is.
ssize_t ReadBytes(int fd, void* pData, size_t nBytes, off_t nOffset = -1)
{
    return TransferAll(nBytes, [=](size_t nDone, size_t nLeft) {
        char* to = static_cast<char*>(pData) + nDone;
        return nOffset < 0 ? read(fd, to, nLeft) : pread(fd, to, nLeft, nOffset + off_t(nDone));
    });
}

ssize_t WriteBytes(int fd, const void* pData, size_t nBytes, off_t nOffset = -1)
{
    const ssize_t nWritten = TransferAll(nBytes, [=](size_t nDone, size_t nLeft) {
        const char* szFrom = static_cast<const char*>(pData) + nDone;
        return nOffset < 0 ? write(fd, szFrom, nLeft) : pwrite(fd, szFrom, nLeft, nOffset + off_t(nDone));
    });
    // Both -1 and a short count mean lost bytes. Without the cast, -1 would be compared as a huge
    // unsigned number and pass as complete.
    if (nWritten < ssize_t(nBytes)) {
        // Add calls other functions that may change errno, so the reason is kept and put back for
        // the caller.
        const int nError = errno;
        DamagedFiles::Add(fd, nError);
        errno = nError;
    }
    return nWritten;
}

// Turns a count into the answer of a Windows call. A short count is a success here, and 0 too;
// WriteFile adds its own test for lost bytes.
BOOL FinishTransfer(ssize_t nCount, DWORD* pDone, OVERLAPPED* pOverlapped)
{
    if (nCount < 0)
        return Fail(errno, FALSE);
    if (pDone)
        *pDone = DWORD(nCount);
    if (pOverlapped) {
        // The count must be stored before the event is set, because a waiting thread may read it
        // at once.
        pOverlapped->BytesDone = DWORD(nCount);
        if (pOverlapped->hEvent)
            SetEvent(pOverlapped->hEvent);
    }
    return TRUE;
}

// Without the structure -1 tells ReadBytes and WriteBytes to use the file pointer. Otherwise the
// halves are joined: high 1 and low 2 give 4294967298.
off_t GetOffset(const OVERLAPPED* pOverlapped) { return pOverlapped ? off_t(pOverlapped->OffsetHigh) << 32 | pOverlapped->Offset : -1; }

// Compares character by character, ignoring letter case. At a star the rest of the pattern is
// tried at each place of the name: "*.txt" on "a.b.txt" fails at "a", ".b" and "b" and fits at
// ".txt".
bool MatchesPattern(const char* szPattern, const char* szName)
{
    for (; *szPattern; szPattern += CharBytes(szPattern), szName += CharBytes(szName)) {
        if (*szPattern == '*') {
            while (*szPattern == '*')
                ++szPattern;
            // A star at the end takes whatever is left, even nothing.
            if (!*szPattern)
                return true;
            for (; *szName; szName += CharBytes(szName)) {
                if (MatchesPattern(szPattern, szName))
                    return true;
            }
            // The rest of the pattern starts with something other than a star and so needs at
            // least one character, which the end of the name cannot give.
            return false;
        }
        // This test also keeps the loop from stepping past the name's closing zero.
        if (!*szName)
            return false;
        const int nBytes = CharBytes(szPattern);
        // A question mark takes a whole character, even one of two bytes. Others are compared only
        // if they are equally long.
        if (*szPattern != '?' && (nBytes != CharBytes(szName) || _strnicmp(szPattern, szName, nBytes) != 0))
            return false;
    }
    // The pattern is used up, so the name must be too: "a" does not match "ab".
    return !*szName;
}

/// false: the entry's name is too long for the record.
bool DescribeFile(const std::string& linuxPath, WIN32_FIND_DATAA& data)
{
    // Going through the drive path gives the name in the program's own code page, in the form that
    // its later calls will pass back. If there is no backslash, npos + 1 is 0 and the whole text
    // is taken.
    const std::string drivePath = ToDrivePath(linuxPath);
    const std::string name = drivePath.substr(drivePath.rfind('\\') + 1);
    // Such an entry is left out, since a shortened name would lead to no file or to a wrong one.
    if (name.size() >= sizeof data.cFileName)
        return false;
    data = {FILE_ATTRIBUTE_NORMAL, 0, {}};
    CopyText(data.cFileName, sizeof data.cFileName, name.c_str());
    struct stat info;
    // A link whose target is gone is still listed, as an ordinary file of size 0.
    if (stat(linuxPath.c_str(), &info) != 0)
        return true;
    if (S_ISDIR(info.st_mode)) {
        data.dwFileAttributes = FILE_ATTRIBUTE_DIRECTORY;
    } else {
        data.nFileSizeLow = DWORD(info.st_size);
        if (!(info.st_mode & S_IWUSR))
            data.dwFileAttributes = FILE_ATTRIBUTE_READONLY;
    }
    return true;
}

void FindInFolder(const std::string& folder, const char* szPattern, std::vector<WIN32_FIND_DATAA>& found)
{
    // A folder that cannot be opened adds nothing, and closedir is not called on null.
    const std::unique_ptr<DIR, int (*)(DIR*)> dir(opendir(folder.c_str()), closedir);
    while (const dirent* pEntry = dir ? readdir(dir.get()) : nullptr) {
        const std::string name = pEntry->d_name;
        WIN32_FIND_DATAA data;
        // The pattern is compared with the name as the program sees it, so DescribeFile has to
        // fill the record first.
        if (name != "." && name != ".." && DescribeFile(folder + "/" + name, data) && MatchesPattern(szPattern, data.cFileName))
            found.push_back(data);
    }
}

/// What stands behind the FILE of OpenTextFile and OpenBinaryFile.
class FileCookie
{
public:
    // Takes over the descriptor, which is closed together with the stream.
    FileCookie(int fd, bool bText) : m_File(fd), m_bText(bText) {}

    static ssize_t Read(void* pCookie, char* szData, size_t nBytes)
    {
        const auto pSelf = static_cast<FileCookie*>(pCookie);
        return pSelf->m_bText ? pSelf->ReadText(szData, nBytes) : ReadBytes(pSelf->m_File.fd, szData, nBytes);
    }

    static ssize_t Write(void* pCookie, const char* szData, size_t nBytes)
    {
        const auto pSelf = static_cast<FileCookie*>(pCookie);
        // The stream library expects 0 for a failed write, not a negative number.
        if (!pSelf->m_bText)
            return std::max<ssize_t>(WriteBytes(pSelf->m_File.fd, szData, nBytes), 0);
        // The stream counts its own bytes, not the added "\r": for "a\n" three bytes go to the
        // file and 2 is returned. A partly written block cannot be expressed that way and counts
        // as failed.
        std::string text;
        for (size_t i = 0; i < nBytes; ++i) {
            if (szData[i] == '\n')
                text += '\r';
            text += szData[i];
        }
        return WriteBytes(pSelf->m_File.fd, text.data(), text.size()) == ssize_t(text.size()) ? ssize_t(nBytes) : 0;
    }

    static int Seek(void* pCookie, off64_t* pPosition, int nMethod)
    {
        const auto pSelf = static_cast<FileCookie*>(pCookie);
        // Text streams refuse to seek: line ends have another length in the file, and ReadText has
        // read ahead of what it handed out.
        const off_t nResult = pSelf->m_bText ? -1 : lseek(pSelf->m_File.fd, *pPosition, nMethod);
        if (nResult < 0)
            return -1;
        *pPosition = nResult;
        return 0;
    }

    static int Close(void* pCookie)
    {
        // fclose has flushed its own buffer through Write before this point; deleting the cookie
        // closes the descriptor.
        delete static_cast<FileCookie*>(pCookie);
        return 0;
    }

private:
    ssize_t ReadText(char* szData, size_t nBytes)
    {
        size_t nDone = 0;
        while (nDone < nBytes && FillBuffer()) {
            char c = m_Buffer[m_nPosition++];
            // If "\r" was the last byte of the buffer, FillBuffer loads the next block to look for
            // "\n". The "\r" is already in c, so nothing is lost, and it is kept if another byte
            // or the end follows.
            if (c == '\r' && FillBuffer() && m_Buffer[m_nPosition] == '\n')
                c = m_Buffer[m_nPosition++];
            szData[nDone++] = c;
        }
        return ssize_t(nDone);
    }

    bool FillBuffer()
    {
        // A new block may be loaded only when the old one is used up, as it overwrites the buffer
        // from the start.
        if (m_nPosition < m_nFilled)
            return true;
        m_nPosition = 0;
        m_nFilled = size_t(std::max<ssize_t>(ReadBytes(m_File.fd, m_Buffer, sizeof m_Buffer), 0));
        return m_nFilled > 0;
    }

    File m_File;
    bool m_bText;
    char m_Buffer[16384];
    // The bytes from here up to m_nFilled are read from the file but not yet handed out.
    size_t m_nPosition = 0;
    size_t m_nFilled = 0;
};

FILE* OpenStream(const char* szPath, const char* szMode, bool bText)
{
    // The plus sign counts for binary streams alone. Text streams run one way, since reading ahead
    // and writing would share one file pointer.
    const bool bUpdate = strchr(szMode, '+') && !bText;
    // "r" needs an existing file, "a" adds at the end, and any other letter empties or creates the
    // file like "w".
    int nFlags = szMode[0] == 'r' ? O_RDONLY : O_WRONLY | O_CREAT | (szMode[0] == 'a' ? O_APPEND : O_TRUNC);
    if (bUpdate)
        nFlags = (nFlags & ~O_ACCMODE) | O_RDWR;
    const int fd = OpenFile(ToLinuxPath(szPath), nFlags);
    if (fd < 0)
        return Fail<FILE*>(errno, nullptr);
    // The mode is built anew from the first letter and the plus sign; without the plus the second
    // zero ends it early.
    const char szStreamMode[] = {szMode[0], bUpdate ? '+' : '\0', '\0'};
    return fopencookie(new FileCookie(fd, bText), szStreamMode, {FileCookie::Read, FileCookie::Write, FileCookie::Seek, FileCookie::Close});
}

// Each thread has its own last error, as on Windows, so a failure in one does not disturb another.
thread_local DWORD lastError = 0;

}

// The entry belongs to the file behind the descriptor, so any open descriptor of it will do.
int GetWriteError(int fd) { return DamagedFiles::GetError(fd); }

void ForgetWriteError(int fd) { DamagedFiles::Remove(fd); }

bool CopyBytes(const std::string& from, const std::string& to)
{
    const File source(open(from.c_str(), O_RDONLY | O_CLOEXEC));
    const File target(open(to.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666));
    if (source.fd < 0 || target.fd < 0)
        return false;
    // The target was opened without OpenFile, which would have removed an old entry for the
    // emptied file.
    ForgetWriteError(target.fd);
    std::vector<char> block(1 << 20);
    for (;;) {
        const ssize_t nCount = ReadBytes(source.fd, block.data(), block.size());
        // 0 means that the whole source was read; -1 means that reading failed.
        if (nCount <= 0)
            return nCount == 0;
        if (WriteBytes(target.fd, block.data(), nCount) != nCount)
            return false;
    }
}

// The parameters without a name, such as the sharing mode, have no effect.
HANDLE CreateFileA(const char* szPath, DWORD nAccess, DWORD, void*, DWORD nCreation, DWORD, HANDLE)
{
    const bool bWrites = nAccess & GENERIC_WRITE;
    // OPEN_EXISTING adds no flag below, so a missing file makes open() fail.
    int nFlags = !bWrites ? O_RDONLY : nAccess & GENERIC_READ ? O_RDWR : O_WRONLY;
    if (nCreation == CREATE_NEW)
        nFlags |= O_CREAT | O_EXCL;
    else if (nCreation == CREATE_ALWAYS)
        nFlags |= O_CREAT | O_TRUNC;
    else if (nCreation == OPEN_ALWAYS)
        nFlags |= O_CREAT;
    const int fd = OpenFile(ToLinuxPath(szPath), nFlags);
    return fd < 0 ? Fail(errno, INVALID_HANDLE_VALUE) : ToHandle(new File(fd));
}

BOOL ReadFile(HANDLE hHandle, void* pData, DWORD nBytes, DWORD* pDone, OVERLAPPED* pOverlapped)
{
    const File* pFile = FromHandle<File>(hHandle);
    if (!pFile)
        return Fail(EBADF, FALSE);
    return FinishTransfer(ReadBytes(pFile->fd, pData, nBytes, GetOffset(pOverlapped)), pDone, pOverlapped);
}

BOOL WriteFile(HANDLE hHandle, const void* pData, DWORD nBytes, DWORD* pDone, OVERLAPPED* pOverlapped)
{
    const File* pFile = FromHandle<File>(hHandle);
    if (!pFile)
        return Fail(EBADF, FALSE);
    const ssize_t nWritten = WriteBytes(pFile->fd, pData, nBytes, GetOffset(pOverlapped));
    // Kept because FinishTransfer may set an event, and that may change errno.
    const int nError = errno;
    if (!FinishTransfer(nWritten, pDone, pOverlapped))
        return FALSE;
    // A short write fails, though *pDone tells how much arrived: with room for 4 of 10 bytes, it
    // holds 4 and the result is FALSE.
    return nWritten == ssize_t(nBytes) ? TRUE : Fail(nError, FALSE);
}

DWORD SetFilePointer(HANDLE hHandle, LONG nDistance, LONG* pHigh, DWORD nMethod)
{
    const File* pFile = FromHandle<File>(hHandle);
    // The method is also the index into the array below, so larger values must be turned away
    // first.
    if (!pFile || nMethod > FILE_END)
        return Fail(pFile ? EINVAL : EBADF, INVALID_SET_FILE_POINTER);
    // With pHigh the low half must be taken as unsigned, or a negative value would overwrite the
    // high half with ones. Without pHigh it is a plain signed distance, so -4 goes back four
    // bytes.
    const off_t nOffset = pHigh ? off_t(*pHigh) << 32 | DWORD(nDistance) : nDistance;
    const int methods[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    const off_t nPosition = lseek(pFile->fd, nOffset, methods[nMethod]);
    // lseek answers EINVAL for a position before the start, and Windows programs look for their
    // own number there.
    if (nPosition < 0)
        return Fail(errno == EINVAL ? DWORD(ERROR_NEGATIVE_SEEK) : DWORD(errno), INVALID_SET_FILE_POINTER);
    if (pHigh)
        *pHigh = LONG(nPosition >> 32);
    // The low half of a valid large position can equal INVALID_SET_FILE_POINTER. Callers tell the
    // two apart by the last error, so success must clear it.
    SetLastError(ERROR_SUCCESS);
    return DWORD(nPosition);
}

DWORD GetFileSize(HANDLE hHandle, DWORD* pHigh)
{
    const File* pFile = FromHandle<File>(hHandle);
    struct stat info;
    if (!pFile || fstat(pFile->fd, &info) != 0)
        return Fail(EBADF, INVALID_FILE_SIZE);
    if (pHigh)
        *pHigh = DWORD(info.st_size >> 32);
    return DWORD(info.st_size);
}

BOOL SetEndOfFile(HANDLE hHandle)
{
    const File* pFile = FromHandle<File>(hHandle);
    if (!pFile)
        return Fail(EBADF, FALSE);
    // Seeking by 0 returns the file pointer without moving it. If it lies beyond the end, the file
    // grows and the gap reads as zeros.
    return ftruncate(pFile->fd, lseek(pFile->fd, 0, SEEK_CUR)) == 0 ? TRUE : Fail(errno, FALSE);
}

// There is nothing to wait for, since ReadFile and WriteFile finish their work before they return.
// The count is the one FinishTransfer stored.
BOOL GetOverlappedResult(HANDLE hHandle, OVERLAPPED* pOverlapped, DWORD* pDone, BOOL)
{
    if (!FromHandle<File>(hHandle))
        return Fail(EBADF, FALSE);
    *pDone = pOverlapped->BytesDone;
    return TRUE;
}

BOOL CloseHandle(HANDLE hHandle)
{
    // Asking for the base type accepts each kind of handle, and the virtual destructor does the
    // right cleanup.
    const SystemObject* pObject = FromHandle<SystemObject>(hHandle);
    if (!pObject)
        return Fail(EBADF, FALSE);
    delete pObject;
    return TRUE;
}

HANDLE FindFirstFileA(const char* szPattern, WIN32_FIND_DATAA* pFound)
{
    const std::string path = szPattern;
    // The folder part keeps its separator: "sub\*" gives "sub\" and "*".
    const size_t nFolderLength = path.find_last_of("\\/:") + 1;   // 0 without a folder
    std::string name = path.substr(nFolderLength);
    // On Windows this pattern also finds names without a dot, which MatchesPattern would demand.
    if (name == "*.*")
        name = "*";

    const auto pSearch = new Search;
    // A plain name needs no walk through the folder, since ToLinuxPath finds it in any letter
    // case.
    if (name.find_first_of("*?") == std::string::npos) {
        const std::string linuxPath = ToLinuxPath(szPattern);
        WIN32_FIND_DATAA data;
        if (access(linuxPath.c_str(), F_OK) == 0 && DescribeFile(linuxPath, data))
            pSearch->found.push_back(data);
    } else {
        const std::string folder = ToLinuxPath(nFolderLength ? path.substr(0, nFolderLength).c_str() : ".");
        FindInFolder(folder, name.c_str(), pSearch->found);
        // Drive c: shows the Linux root together with the user's own drives/c, so a search at its
        // top must cover both.
        if (folder == "/")
            FindInFolder(GetUserFolder() + "/drives/c", name.c_str(), pSearch->found);
    }
    // A folder is read in no fixed order. Names that differ just in letter case are ordered by
    // their bytes, so the result is the same each time.
    std::sort(pSearch->found.begin(), pSearch->found.end(), [](const WIN32_FIND_DATAA& a, const WIN32_FIND_DATAA& b) {
        const int nOrder = _stricmp(a.cFileName, b.cFileName);
        return nOrder ? nOrder < 0 : strcmp(a.cFileName, b.cFileName) < 0;
    });
    // Taking the first record this way moves next on to the second. With no match the caller gets
    // no handle to close, so the search is deleted here.
    if (!FindNextFileA(ToHandle(pSearch), pFound)) {
        delete pSearch;
        return Fail(ERROR_FILE_NOT_FOUND, INVALID_HANDLE_VALUE);
    }
    return ToHandle(pSearch);
}

BOOL FindNextFileA(HANDLE hHandle, WIN32_FIND_DATAA* pFound)
{
    Search* pSearch = FromHandle<Search>(hHandle);
    if (!pSearch || pSearch->next == pSearch->found.size())
        return Fail(ERROR_FILE_NOT_FOUND, FALSE);
    *pFound = pSearch->found[pSearch->next++];
    return TRUE;
}

BOOL FindClose(HANDLE hSearch) { return CloseHandle(hSearch); }

BOOL DeleteFileA(const char* szPath)
{
    const std::string linuxPath = ToLinuxPath(szPath);
    // unlink() asks for rights on the folder, not on the file, so it would delete a read-only
    // file.
    if (IsReadOnly(linuxPath))
        return Fail(EACCES, FALSE);
    return unlink(linuxPath.c_str()) == 0 ? TRUE : Fail(errno, FALSE);
}

BOOL CopyFileA(const char* szFrom, const char* to, BOOL bFailIfExists)
{
    const std::string source = ToLinuxPath(szFrom);
    const std::string target = ToLinuxPath(to);
    struct stat info;
    if (stat(source.c_str(), &info) != 0)
        return Fail(errno, FALSE);
    // Pipes and devices are refused along with folders, since copying them might never end.
    if (!S_ISREG(info.st_mode))
        return Fail(EISDIR, FALSE);
    if (bFailIfExists && access(target.c_str(), F_OK) == 0)
        return Fail(EEXIST, FALSE);
    // The bytes go to the path that FileSave names, and each failure returns before Commit, so an
    // incomplete copy is never committed.
    FileSave copy(to);
    const std::string written = ToLinuxPath(copy.GetPath());
    // The copy gets the source's permissions, so a read-only file stays read-only. The mask leaves
    // out special bits such as set-user-ID.
    if (!CopyBytes(source, written) || chmod(written.c_str(), info.st_mode & 0777) != 0)
        return Fail(errno, FALSE);
    return copy.Commit();
}

BOOL CreateDirectoryA(const char* szPath, void*) { return mkdir(ToLinuxPath(szPath).c_str(), 0777) == 0 ? TRUE : Fail(errno, FALSE); }

BOOL SetFileAttributesA(const char* szPath, DWORD nAttributes)
{
    const std::string linuxPath = ToLinuxPath(szPath);
    struct stat info;
    if (stat(linuxPath.c_str(), &info) != 0)
        return Fail(errno, FALSE);
    // Read-only takes the write bit from everyone, but clearing it gives it back to the owner
    // alone: 0664 becomes 0444 and then 0644.
    const mode_t nMode = nAttributes & FILE_ATTRIBUTE_READONLY ? info.st_mode & ~0222 : info.st_mode | S_IWUSR;
    return chmod(linuxPath.c_str(), nMode & 07777) == 0 ? TRUE : Fail(errno, FALSE);
}

int _access(const char* szPath, int nMode)
{
    const std::string linuxPath = ToLinuxPath(szPath);
    // In nMode 2 asks for writing, 4 for reading, and 0 just whether the file exists.
    const bool bWritable = !(nMode & 2) || !IsReadOnly(linuxPath);
    return bWritable && access(linuxPath.c_str(), (nMode & 2 ? W_OK : 0) | (nMode & 4 ? R_OK : 0)) == 0 ? 0 : -1;
}

DWORD GetCurrentDirectoryA(DWORD nSize, char* szPath)
{
    const std::string current = GetCurrentFolder();
    if (current.empty())
        return Fail(ENOENT, 0);
    // A path of 10 characters needs 11 bytes. If they do not fit, szPath is not touched and 11 is
    // returned.
    if (current.size() >= nSize)
        return DWORD(current.size() + 1);
    memcpy(szPath, current.c_str(), current.size() + 1);
    return DWORD(current.size());
}

BOOL SetCurrentDirectoryA(const char* szPath) { return chdir(ToLinuxPath(szPath).c_str()) == 0 ? TRUE : Fail(errno, FALSE); }

std::string GetCurrentFolder()
{
    // With an error code the library returns an empty path instead of throwing, for instance when
    // the current folder was deleted.
    std::error_code ignored;
    return ToDrivePath(std::filesystem::current_path(ignored).native());
}

DWORD GetLastError() { return lastError; }

void SetLastError(DWORD nError) { lastError = nError; }

std::string GetErrorText(DWORD nError)
{
    // These numbers are Windows' own and have texts here. The rest is taken as errno, which fits
    // ERROR_FILE_NOT_FOUND too, as "not found" is 2 in both.
    switch (nError) {
    case ERROR_HANDLE_EOF:
        return "The end of the file was reached";
    case ERROR_NEGATIVE_SEEK:
        return "The position lies before the file's start";
    case ERROR_MORE_DATA:
        return "The buffer is too small";
    }
    return FromUtf8(strerror(int(nError)));
}

FILE* OpenTextFile(const char* szPath, const char* szMode) { return OpenStream(szPath, szMode, true); }

FILE* OpenBinaryFile(const char* szPath, const char* szMode) { return OpenStream(szPath, szMode, false); }

bool ReadTextFile(const char* szPath, std::string& text)
{
    const std::unique_ptr<FILE, int (*)(FILE*)> file(OpenTextFile(szPath, "r"), fclose);
    if (!file)
        return false;
    // Cleared after the file was opened, so text keeps its old content if that fails.
    text.clear();
    char szBlock[16384];
    while (const size_t nCount = fread(szBlock, 1, sizeof szBlock, file.get()))
        text.append(szBlock, nCount);
    return true;
}
