#pragma once

#include "wintypes.h"

#include <cstdio>
#include <string>

// Every name here is a drive path; see winpath.h.

inline const HANDLE INVALID_HANDLE_VALUE = HANDLE(intptr_t(-1));
constexpr DWORD INVALID_SET_FILE_POINTER = 0xFFFFFFFF;
constexpr DWORD INVALID_FILE_SIZE = 0xFFFFFFFF;

enum : DWORD
{
    GENERIC_READ = 0x80000000,
    GENERIC_WRITE = 0x40000000
};
enum : DWORD
{
    FILE_SHARE_READ = 1,
    FILE_SHARE_WRITE = 2
};
enum : DWORD
{
    CREATE_NEW = 1,
    CREATE_ALWAYS = 2,
    OPEN_EXISTING = 3,
    OPEN_ALWAYS = 4
};
enum : DWORD
{
    FILE_ATTRIBUTE_READONLY = 0x1,
    FILE_ATTRIBUTE_DIRECTORY = 0x10,
    FILE_ATTRIBUTE_NORMAL = 0x80,
    FILE_FLAG_SEQUENTIAL_SCAN = 0x08000000,
    FILE_FLAG_NO_BUFFERING = 0x20000000,
    FILE_FLAG_OVERLAPPED = 0x40000000,
};
enum : DWORD
{
    FILE_BEGIN = 0,
    FILE_CURRENT = 1,
    FILE_END = 2
};

// Results of GetLastError beside the numbers of errno.
enum : DWORD
{
    ERROR_SUCCESS = 0,
    ERROR_FILE_NOT_FOUND = 2,
    ERROR_HANDLE_EOF = 38,
    ERROR_NEGATIVE_SEEK = 131,
    ERROR_MORE_DATA = 234,
    ERROR_IO_INCOMPLETE = 996,
    ERROR_IO_PENDING = 997,
};

/// A transfer at an offset of its own. It is done at once; the event, if any, is set.
struct OVERLAPPED
{
    DWORD Offset = 0;
    DWORD OffsetHigh = 0;
    HANDLE hEvent = nullptr;
    DWORD BytesDone = 0;
};

struct WIN32_FIND_DATAA
{
    DWORD dwFileAttributes;
    DWORD nFileSizeLow;
    char cFileName[MAX_PATH];
};

HANDLE CreateFileA(const char* szPath, DWORD nAccess, DWORD nShare, void* pSecurity, DWORD nCreation, DWORD nFlags, HANDLE hTemplateFile);
BOOL ReadFile(HANDLE hFile, void* pData, DWORD nBytes, DWORD* pDone, OVERLAPPED* pOverlapped);
BOOL WriteFile(HANDLE hFile, const void* pData, DWORD nBytes, DWORD* pDone, OVERLAPPED* pOverlapped);
DWORD SetFilePointer(HANDLE hFile, LONG nDistance, LONG* pHigh, DWORD nMethod);
DWORD GetFileSize(HANDLE hFile, DWORD* pHigh);
BOOL SetEndOfFile(HANDLE hFile);
BOOL GetOverlappedResult(HANDLE hFile, OVERLAPPED* pOverlapped, DWORD* pDone, BOOL bWait);

/// Closes files and events.
BOOL CloseHandle(HANDLE hHandle);

/// Entries come sorted without regard to letter case, without "." and "..".
HANDLE FindFirstFileA(const char* szPattern, WIN32_FIND_DATAA* pFound);
BOOL FindNextFileA(HANDLE hSearch, WIN32_FIND_DATAA* pFound);
BOOL FindClose(HANDLE hSearch);

BOOL DeleteFileA(const char* szPath);
BOOL CopyFileA(const char* szFrom, const char* to, BOOL bFailIfExists);
BOOL CreateDirectoryA(const char* szPath, void* pSecurity);
BOOL SetFileAttributesA(const char* szPath, DWORD nAttributes);
int _access(const char* szPath, int nMode);   // mode 0: exists, 2: writable, 4: readable; 0 means yes
DWORD GetCurrentDirectoryA(DWORD nSize, char* szPath);
BOOL SetCurrentDirectoryA(const char* szPath);
std::string GetCurrentFolder();   // the current directory, however long its name is

DWORD GetLastError();
void SetLastError(DWORD nError);
std::string GetErrorText(DWORD nError);

/// Text files have CR LF at line ends where the program sees LF. They cannot seek.
FILE* OpenTextFile(const char* szPath, const char* szMode);
FILE* OpenBinaryFile(const char* szPath, const char* szMode);

/// Reads a whole text file, its line ends as LF.
bool ReadTextFile(const char* szPath, std::string& text);
