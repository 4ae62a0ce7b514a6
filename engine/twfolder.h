#pragma once

#include <string>

#include "twfilepath.h"
#include "twkernel.h"

/// Has the kernel look names up in another folder for as long as the object lives.
class CTwFolder
{
public:
    /// Below the current one; further names are nested.
    template <class... Names>
    explicit CTwFolder(const char* szName, Names... names)
    {
        for (const char* sz : {szName, static_cast<const char*>(names)...})
            Kernel().ChangeDirectory(sz);
    }
    ~CTwFolder() { *Kernel().GetFilePath() = m_Before; }
    CTwFolder(const CTwFolder&) = delete;
    CTwFolder& operator=(const CTwFolder&) = delete;

    static CTwFolder At(const std::string& fullPath) { return CTwFolder(fullPath, 0); }
    /// The folder of a file given by its full name.
    static CTwFolder OfFile(const std::string& fullName) { return At(fullName.substr(0, fullName.rfind('\\'))); }

private:
    CTwFolder(const std::string& fullPath, int) { Kernel().SetCurrentDirectory(fullPath.c_str()); }

    const CTwFilePath m_Before = *Kernel().GetFilePath();
};
