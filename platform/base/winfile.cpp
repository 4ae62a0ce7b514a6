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

struct File : SystemObject
{
    explicit File(int descriptor) : fd(descriptor) {}
    ~File() override { close(fd); }
    int fd;
};

struct Search : SystemObject
{
    std::vector<WIN32_FIND_DATAA> found;
    size_t next = 0;
};

bool IsReadOnly(const std::string& linuxPath)
{
    struct stat info;
    return stat(linuxPath.c_str(), &info) == 0 && !(info.st_mode & S_IWUSR);
}

/// The files that lack bytes because a write failed: a save must not put them in the place of a whole one.
class DamagedFiles
{
public:
    static void Add(int fd, int error) { Get().m_Errors.try_emplace(GetID(fd), error); }
    static void Remove(int fd) { Get().m_Errors.erase(GetID(fd)); }

    /// Why the first bytes were lost; 0: the file is whole.
    static int GetError(int fd)
    {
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

    static Locked Get()
    {
        static std::mutex mutex;
        static auto& files = *new std::map<ID, int>;   // also used by objects that outlive main
        return {files, std::unique_lock(mutex)};
    }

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
    struct stat info;
    return stat(linuxPath.c_str(), &info) == 0 && !S_ISREG(info.st_mode) && !S_ISDIR(info.st_mode);
}

/// Opens a file that is no folder and, for reading, an ordinary one; -1 and errno on failure.
int OpenFile(const std::string& linuxPath, int flags)
{
    const bool writes = (flags & O_ACCMODE) != O_RDONLY;
    if (writes && IsReadOnly(linuxPath)) {
        errno = EACCES;
        return -1;
    }
    if (!writes && IsEndless(linuxPath)) {
        errno = ENOTSUP;
        return -1;
    }
    const int fd = open(linuxPath.c_str(), flags | O_CLOEXEC, 0666);
    struct stat info;
    if (fd >= 0 && fstat(fd, &info) == 0 && S_ISDIR(info.st_mode)) {
        close(fd);
        errno = EISDIR;
        return -1;
    }
    if (fd >= 0 && (flags & (O_TRUNC | O_EXCL)))
        DamagedFiles::Remove(fd);
    return fd;
}

/// Moves all bytes unless the file ends or fails. -1: it failed before the first byte.
template <class Transfer>
ssize_t TransferAll(size_t bytes, Transfer transfer)
{
    size_t done = 0;
    while (done < bytes) {
        const ssize_t count = transfer(done, bytes - done);
        if (count < 0 && errno == EINTR)
            continue;
        if (count < 0 && done == 0)
            return -1;
        if (count <= 0)
            break;
        done += count;
    }
    return ssize_t(done);
}

ssize_t ReadBytes(int fd, void* data, size_t bytes, off_t offset = -1)
{
    return TransferAll(bytes, [=](size_t done, size_t left) {
        char* to = static_cast<char*>(data) + done;
        return offset < 0 ? read(fd, to, left) : pread(fd, to, left, offset + off_t(done));
    });
}

ssize_t WriteBytes(int fd, const void* data, size_t bytes, off_t offset = -1)
{
    const ssize_t written = TransferAll(bytes, [=](size_t done, size_t left) {
        const char* from = static_cast<const char*>(data) + done;
        return offset < 0 ? write(fd, from, left) : pwrite(fd, from, left, offset + off_t(done));
    });
    if (written < ssize_t(bytes)) {
        const int error = errno;
        DamagedFiles::Add(fd, error);
        errno = error;
    }
    return written;
}

BOOL FinishTransfer(ssize_t count, DWORD* done, OVERLAPPED* overlapped)
{
    if (count < 0)
        return Fail(errno, FALSE);
    if (done)
        *done = DWORD(count);
    if (overlapped) {
        overlapped->BytesDone = DWORD(count);
        if (overlapped->hEvent)
            SetEvent(overlapped->hEvent);
    }
    return TRUE;
}

off_t GetOffset(const OVERLAPPED* overlapped) { return overlapped ? off_t(overlapped->OffsetHigh) << 32 | overlapped->Offset : -1; }

bool MatchesPattern(const char* pattern, const char* name)
{
    for (; *pattern; pattern += CharBytes(pattern), name += CharBytes(name)) {
        if (*pattern == '*') {
            while (*pattern == '*')
                ++pattern;
            if (!*pattern)
                return true;
            for (; *name; name += CharBytes(name)) {
                if (MatchesPattern(pattern, name))
                    return true;
            }
            return false;
        }
        if (!*name)
            return false;
        const int bytes = CharBytes(pattern);
        if (*pattern != '?' && (bytes != CharBytes(name) || _strnicmp(pattern, name, bytes) != 0))
            return false;
    }
    return !*name;
}

/// false: the entry's name is too long for the record.
bool DescribeFile(const std::string& linuxPath, WIN32_FIND_DATAA& data)
{
    const std::string drivePath = ToDrivePath(linuxPath);
    const std::string name = drivePath.substr(drivePath.rfind('\\') + 1);
    if (name.size() >= sizeof data.cFileName)
        return false;
    data = {FILE_ATTRIBUTE_NORMAL, 0, {}};
    CopyText(data.cFileName, sizeof data.cFileName, name.c_str());
    struct stat info;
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

void FindInFolder(const std::string& folder, const char* pattern, std::vector<WIN32_FIND_DATAA>& found)
{
    const std::unique_ptr<DIR, int (*)(DIR*)> dir(opendir(folder.c_str()), closedir);
    while (const dirent* entry = dir ? readdir(dir.get()) : nullptr) {
        const std::string name = entry->d_name;
        WIN32_FIND_DATAA data;
        if (name != "." && name != ".." && DescribeFile(folder + "/" + name, data) && MatchesPattern(pattern, data.cFileName))
            found.push_back(data);
    }
}

/// What stands behind the FILE of OpenTextFile and OpenBinaryFile.
class FileCookie
{
public:
    FileCookie(int fd, bool text) : m_File(fd), m_bText(text) {}

    static ssize_t Read(void* cookie, char* data, size_t bytes)
    {
        const auto self = static_cast<FileCookie*>(cookie);
        return self->m_bText ? self->ReadText(data, bytes) : ReadBytes(self->m_File.fd, data, bytes);
    }

    static ssize_t Write(void* cookie, const char* data, size_t bytes)
    {
        const auto self = static_cast<FileCookie*>(cookie);
        if (!self->m_bText)
            return std::max<ssize_t>(WriteBytes(self->m_File.fd, data, bytes), 0);
        std::string text;
        for (size_t i = 0; i < bytes; ++i) {
            if (data[i] == '\n')
                text += '\r';
            text += data[i];
        }
        return WriteBytes(self->m_File.fd, text.data(), text.size()) == ssize_t(text.size()) ? ssize_t(bytes) : 0;
    }

    static int Seek(void* cookie, off64_t* position, int method)
    {
        const auto self = static_cast<FileCookie*>(cookie);
        const off_t result = self->m_bText ? -1 : lseek(self->m_File.fd, *position, method);
        if (result < 0)
            return -1;
        *position = result;
        return 0;
    }

    static int Close(void* cookie)
    {
        delete static_cast<FileCookie*>(cookie);
        return 0;
    }

private:
    ssize_t ReadText(char* data, size_t bytes)
    {
        size_t done = 0;
        while (done < bytes && FillBuffer()) {
            char c = m_Buffer[m_nPosition++];
            if (c == '\r' && FillBuffer() && m_Buffer[m_nPosition] == '\n')
                c = m_Buffer[m_nPosition++];
            data[done++] = c;
        }
        return ssize_t(done);
    }

    bool FillBuffer()
    {
        if (m_nPosition < m_nFilled)
            return true;
        m_nPosition = 0;
        m_nFilled = size_t(std::max<ssize_t>(ReadBytes(m_File.fd, m_Buffer, sizeof m_Buffer), 0));
        return m_nFilled > 0;
    }

    File m_File;
    bool m_bText;
    char m_Buffer[16384];
    size_t m_nPosition = 0;
    size_t m_nFilled = 0;
};

FILE* OpenStream(const char* path, const char* mode, bool text)
{
    const bool update = strchr(mode, '+') && !text;
    int flags = mode[0] == 'r' ? O_RDONLY : O_WRONLY | O_CREAT | (mode[0] == 'a' ? O_APPEND : O_TRUNC);
    if (update)
        flags = (flags & ~O_ACCMODE) | O_RDWR;
    const int fd = OpenFile(ToLinuxPath(path), flags);
    if (fd < 0)
        return Fail<FILE*>(errno, nullptr);
    const char streamMode[] = {mode[0], update ? '+' : '\0', '\0'};
    return fopencookie(new FileCookie(fd, text), streamMode, {FileCookie::Read, FileCookie::Write, FileCookie::Seek, FileCookie::Close});
}

thread_local DWORD lastError = 0;

}

int GetWriteError(int fd) { return DamagedFiles::GetError(fd); }

void ForgetWriteError(int fd) { DamagedFiles::Remove(fd); }

bool CopyBytes(const std::string& from, const std::string& to)
{
    const File source(open(from.c_str(), O_RDONLY | O_CLOEXEC));
    const File target(open(to.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666));
    if (source.fd < 0 || target.fd < 0)
        return false;
    ForgetWriteError(target.fd);
    std::vector<char> block(1 << 20);
    for (;;) {
        const ssize_t count = ReadBytes(source.fd, block.data(), block.size());
        if (count <= 0)
            return count == 0;
        if (WriteBytes(target.fd, block.data(), count) != count)
            return false;
    }
}

HANDLE CreateFileA(const char* path, DWORD access, DWORD, void*, DWORD creation, DWORD, HANDLE)
{
    const bool writes = access & GENERIC_WRITE;
    int flags = !writes ? O_RDONLY : access & GENERIC_READ ? O_RDWR : O_WRONLY;
    if (creation == CREATE_NEW)
        flags |= O_CREAT | O_EXCL;
    else if (creation == CREATE_ALWAYS)
        flags |= O_CREAT | O_TRUNC;
    else if (creation == OPEN_ALWAYS)
        flags |= O_CREAT;
    const int fd = OpenFile(ToLinuxPath(path), flags);
    return fd < 0 ? Fail(errno, INVALID_HANDLE_VALUE) : ToHandle(new File(fd));
}

BOOL ReadFile(HANDLE handle, void* data, DWORD bytes, DWORD* done, OVERLAPPED* overlapped)
{
    const File* file = FromHandle<File>(handle);
    if (!file)
        return Fail(EBADF, FALSE);
    return FinishTransfer(ReadBytes(file->fd, data, bytes, GetOffset(overlapped)), done, overlapped);
}

BOOL WriteFile(HANDLE handle, const void* data, DWORD bytes, DWORD* done, OVERLAPPED* overlapped)
{
    const File* file = FromHandle<File>(handle);
    if (!file)
        return Fail(EBADF, FALSE);
    const ssize_t written = WriteBytes(file->fd, data, bytes, GetOffset(overlapped));
    const int error = errno;
    if (!FinishTransfer(written, done, overlapped))
        return FALSE;
    return written == ssize_t(bytes) ? TRUE : Fail(error, FALSE);
}

DWORD SetFilePointer(HANDLE handle, LONG distance, LONG* high, DWORD method)
{
    const File* file = FromHandle<File>(handle);
    if (!file || method > FILE_END)
        return Fail(file ? EINVAL : EBADF, INVALID_SET_FILE_POINTER);
    const off_t offset = high ? off_t(*high) << 32 | DWORD(distance) : distance;
    const int methods[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    const off_t position = lseek(file->fd, offset, methods[method]);
    if (position < 0)
        return Fail(errno == EINVAL ? DWORD(ERROR_NEGATIVE_SEEK) : DWORD(errno), INVALID_SET_FILE_POINTER);
    if (high)
        *high = LONG(position >> 32);
    SetLastError(ERROR_SUCCESS);
    return DWORD(position);
}

DWORD GetFileSize(HANDLE handle, DWORD* high)
{
    const File* file = FromHandle<File>(handle);
    struct stat info;
    if (!file || fstat(file->fd, &info) != 0)
        return Fail(EBADF, INVALID_FILE_SIZE);
    if (high)
        *high = DWORD(info.st_size >> 32);
    return DWORD(info.st_size);
}

BOOL SetEndOfFile(HANDLE handle)
{
    const File* file = FromHandle<File>(handle);
    if (!file)
        return Fail(EBADF, FALSE);
    return ftruncate(file->fd, lseek(file->fd, 0, SEEK_CUR)) == 0 ? TRUE : Fail(errno, FALSE);
}

BOOL GetOverlappedResult(HANDLE handle, OVERLAPPED* overlapped, DWORD* done, BOOL)
{
    if (!FromHandle<File>(handle))
        return Fail(EBADF, FALSE);
    *done = overlapped->BytesDone;
    return TRUE;
}

BOOL CloseHandle(HANDLE handle)
{
    const SystemObject* object = FromHandle<SystemObject>(handle);
    if (!object)
        return Fail(EBADF, FALSE);
    delete object;
    return TRUE;
}

HANDLE FindFirstFileA(const char* pattern, WIN32_FIND_DATAA* found)
{
    const std::string path = pattern;
    const size_t folderLength = path.find_last_of("\\/:") + 1;   // 0 without a folder
    std::string name = path.substr(folderLength);
    if (name == "*.*")
        name = "*";

    const auto search = new Search;
    if (name.find_first_of("*?") == std::string::npos) {
        const std::string linuxPath = ToLinuxPath(pattern);
        WIN32_FIND_DATAA data;
        if (access(linuxPath.c_str(), F_OK) == 0 && DescribeFile(linuxPath, data))
            search->found.push_back(data);
    } else {
        const std::string folder = ToLinuxPath(folderLength ? path.substr(0, folderLength).c_str() : ".");
        FindInFolder(folder, name.c_str(), search->found);
        if (folder == "/")
            FindInFolder(GetUserFolder() + "/drives/c", name.c_str(), search->found);
    }
    std::sort(search->found.begin(), search->found.end(), [](const WIN32_FIND_DATAA& a, const WIN32_FIND_DATAA& b) {
        const int order = _stricmp(a.cFileName, b.cFileName);
        return order ? order < 0 : strcmp(a.cFileName, b.cFileName) < 0;
    });
    if (!FindNextFileA(ToHandle(search), found)) {
        delete search;
        return Fail(ERROR_FILE_NOT_FOUND, INVALID_HANDLE_VALUE);
    }
    return ToHandle(search);
}

BOOL FindNextFileA(HANDLE handle, WIN32_FIND_DATAA* found)
{
    Search* search = FromHandle<Search>(handle);
    if (!search || search->next == search->found.size())
        return Fail(ERROR_FILE_NOT_FOUND, FALSE);
    *found = search->found[search->next++];
    return TRUE;
}

BOOL FindClose(HANDLE search) { return CloseHandle(search); }

BOOL DeleteFileA(const char* path)
{
    const std::string linuxPath = ToLinuxPath(path);
    if (IsReadOnly(linuxPath))
        return Fail(EACCES, FALSE);
    return unlink(linuxPath.c_str()) == 0 ? TRUE : Fail(errno, FALSE);
}

BOOL CopyFileA(const char* from, const char* to, BOOL failIfExists)
{
    const std::string source = ToLinuxPath(from);
    const std::string target = ToLinuxPath(to);
    struct stat info;
    if (stat(source.c_str(), &info) != 0)
        return Fail(errno, FALSE);
    if (!S_ISREG(info.st_mode))
        return Fail(EISDIR, FALSE);
    if (failIfExists && access(target.c_str(), F_OK) == 0)
        return Fail(EEXIST, FALSE);
    FileSave copy(to);
    const std::string written = ToLinuxPath(copy.GetPath());
    if (!CopyBytes(source, written) || chmod(written.c_str(), info.st_mode & 0777) != 0)
        return Fail(errno, FALSE);
    return copy.Commit();
}

BOOL CreateDirectoryA(const char* path, void*) { return mkdir(ToLinuxPath(path).c_str(), 0777) == 0 ? TRUE : Fail(errno, FALSE); }

BOOL SetFileAttributesA(const char* path, DWORD attributes)
{
    const std::string linuxPath = ToLinuxPath(path);
    struct stat info;
    if (stat(linuxPath.c_str(), &info) != 0)
        return Fail(errno, FALSE);
    const mode_t mode = attributes & FILE_ATTRIBUTE_READONLY ? info.st_mode & ~0222 : info.st_mode | S_IWUSR;
    return chmod(linuxPath.c_str(), mode & 07777) == 0 ? TRUE : Fail(errno, FALSE);
}

int _access(const char* path, int mode)
{
    const std::string linuxPath = ToLinuxPath(path);
    const bool writable = !(mode & 2) || !IsReadOnly(linuxPath);
    return writable && access(linuxPath.c_str(), (mode & 2 ? W_OK : 0) | (mode & 4 ? R_OK : 0)) == 0 ? 0 : -1;
}

DWORD GetCurrentDirectoryA(DWORD size, char* path)
{
    const std::string current = GetCurrentFolder();
    if (current.empty())
        return Fail(ENOENT, 0);
    if (current.size() >= size)
        return DWORD(current.size() + 1);
    memcpy(path, current.c_str(), current.size() + 1);
    return DWORD(current.size());
}

BOOL SetCurrentDirectoryA(const char* path) { return chdir(ToLinuxPath(path).c_str()) == 0 ? TRUE : Fail(errno, FALSE); }

std::string GetCurrentFolder()
{
    std::error_code ignored;
    return ToDrivePath(std::filesystem::current_path(ignored).native());
}

DWORD GetLastError() { return lastError; }

void SetLastError(DWORD error) { lastError = error; }

std::string GetErrorText(DWORD error)
{
    switch (error) {
    case ERROR_HANDLE_EOF:
        return "The end of the file was reached";
    case ERROR_NEGATIVE_SEEK:
        return "The position lies before the file's start";
    case ERROR_MORE_DATA:
        return "The buffer is too small";
    }
    return FromUtf8(strerror(int(error)));
}

FILE* OpenTextFile(const char* path, const char* mode) { return OpenStream(path, mode, true); }

FILE* OpenBinaryFile(const char* path, const char* mode) { return OpenStream(path, mode, false); }

bool ReadTextFile(const char* path, std::string& text)
{
    const std::unique_ptr<FILE, int (*)(FILE*)> file(OpenTextFile(path, "r"), fclose);
    if (!file)
        return false;
    text.clear();
    char block[16384];
    while (const size_t count = fread(block, 1, sizeof block, file.get()))
        text.append(block, count);
    return true;
}
