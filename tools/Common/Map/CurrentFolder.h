#pragma once
#include "twkernel.h"
#include <string>

/// Makes a folder the engine's current one for as long as the object lives.
class CurrentFolder
{
public:
    explicit CurrentFolder(const std::string& strFolder) : m_strOld(CTwKernel::GetInstance()->GetCurrentDirectory())
    {
        CTwKernel::GetInstance()->SetCurrentDirectory(strFolder.c_str());
    }
    ~CurrentFolder() { CTwKernel::GetInstance()->SetCurrentDirectory(m_strOld.c_str()); }

private:
    std::string m_strOld;
};
