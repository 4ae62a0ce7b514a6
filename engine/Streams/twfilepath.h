#pragma once

#include <string>

/// Makes full file names of a base path, a current directory below it and the names that loaders use.
class CTwFilePath
{
public:
    void SetRootPath(const char* szPath);   // also leaves the current directory
    void SetCurrentDir(const char* szDirectory);

    /// Base path and current directory; valid until the next call.
    const char* GetCurrentDir();

    /// Enters a directory, or leaves one with "..". -1: nothing to enter, or nothing left above.
    int ChangeDir(const char* szName);

    /// Valid until the next call. Names with a drive or a host stay as they are.
    const char* GetFullName(const char* szName);

private:
    std::string m_BasePath;
    std::string m_CurrentDir;
    std::string m_FullName;
    std::string m_FullDir;
};
