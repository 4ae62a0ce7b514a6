#pragma once

#include <string>

#include "twfilepath.h"
#include "twkernel.h"

/// The kernel looks names up in another folder for as long as the object lives; then in the one before again.
class CTwFolder
{
public:
    /// Below the present one; further names lie in each other.
    template <class... Names>
    explicit CTwFolder(const char* szName, Names... names)
    {
        for (const char* sz : {szName, static_cast<const char*>(names)...})
            Kernel().ChangeDirectory(sz);
    }
    ~CTwFolder() { *Kernel().GetFilePath() = m_Before; }
    CTwFolder(const CTwFolder&) = delete;
    CTwFolder& operator=(const CTwFolder&) = delete;

    static CTwFolder At(const std::string& strFullPath) { return CTwFolder(strFullPath, 0); }
    /// Where a file lies, given with its full name.
    static CTwFolder OfFile(const std::string& strFullName) { return At(strFullName.substr(0, strFullName.rfind('\\'))); }

private:
    CTwFolder(const std::string& strFullPath, int) { Kernel().SetCurrentDirectory(strFullPath.c_str()); }

    const CTwFilePath m_Before = *Kernel().GetFilePath();
};
