#pragma once

#include "wintypes.h"

#include <string>
#include <vector>

// Program start and other programs

/// First line of every main.
void InitProgram(int argc, char** argv);

/// Arguments without the program's name, in the programs' own text; names of files are drive paths.
const std::vector<std::string>& GetArguments();
std::string GetCommandLineText();   // the same, joined by blanks

/// Runs a program to its end, without a shell. A null szOutFile or szErrFile leaves that stream as it is.
/// false: it did not start; see GetLastError.
bool RunProgram(const char* szPath, const std::vector<std::string>& arguments, const char* szOutFile, const char* szErrFile,
                int* pExitCode);

/// Starts the user's text editor and returns at once.
bool OpenTextEditor(const char* szPath);

// Messages to the user

enum : UINT
{
    MB_OK = 0,
    MB_OKCANCEL = 1,
    MB_YESNOCANCEL = 3,
    MB_YESNO = 4,
    MB_ICONERROR = 16,
    MB_ICONQUESTION = 32,
    MB_ICONWARNING = 48,
    MB_ICONINFORMATION = 64,
    MB_DEFBUTTON2 = 256,
    MB_DEFBUTTON3 = 512,
};
enum
{
    IDOK = 1,
    IDCANCEL = 2,
    IDYES = 6,
    IDNO = 7
};

/// Shows the text and waits for the answer. Programs without windows have nobody to show it to; see AnswerMessageBox.
int MessageBoxA(HWND hOwner, const char* szText, const char* szCaption, UINT nType);
extern int (*g_pfnMessageBox)(HWND hOwner, const char* szText, const char* szCaption, UINT nType);

/// What happens when nobody can be asked: the text goes to standard error, and the default button is the answer.
int AnswerMessageBox(const char* szText, const char* szCaption, UINT nType);

/// Nobody can answer: a test run, or no display.
bool IsUnattended();

void OutputDebugStringA(const char* szText);   // to standard error
bool IsDebuggerPresent();
void DebugBreak();   // stops only under a debugger

// Registry: settings by key and name, kept in registry.txt of the user's folder

enum HKEY
{
    HKEY_LOCAL_MACHINE,
    HKEY_CURRENT_USER
};
enum : DWORD
{
    REG_SZ = 1,
    REG_BINARY = 3,
    REG_DWORD = 4
};

/// Results are 0, ERROR_FILE_NOT_FOUND or ERROR_MORE_DATA, which sets bytes to what is needed. Reading makes a missing key.
LONG RegRead(HKEY root, const char* szKey, const char* szName, void* pData, DWORD* pBytes);
LONG RegWrite(HKEY root, const char* szKey, const char* szName, DWORD nType, const void* pData, DWORD nBytes);
LONG RegDelete(HKEY root, const char* szKey, const char* szName);   // name null: the key and all below it

// Numbers, locale, memory

/// 0 to 32767, the same row for the same seed; each thread has its own, seeded with 1.
int Rand();
void SeedRand(unsigned nSeed);

enum
{
    LOCALE_USER_DEFAULT = 0x400,
    LOCALE_SISO639LANGNAME = 0x59,
    LOCALE_IOPTIONALCALENDAR = 0x100B
};

/// Of the desktop, or of the language that TARNWELL_LANGUAGE names ("JPN"). LOCALE_SISO639LANGNAME: "ja"; LOCALE_IOPTIONALCALENDAR: "3"
/// for a Japanese user, else "5". Gives the bytes written; 0: too few, or another type.
int GetLocaleInfoA(DWORD nLocale, DWORD nType, char* szText, int nSize);

/// What this program has left of a memory of at most 4 GB; what others take does not count.
struct MEMORYSTATUS
{
    DWORD dwTotalPhys, dwAvailPhys;   // bytes, at most 0xFFFFFFFF
};
void GlobalMemoryStatus(MEMORYSTATUS* pStatus);
