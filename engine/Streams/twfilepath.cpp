/*
 * Keeps a base path and a directory below it as two strings, each empty or ending in a backslash,
 * so that GetFullName and GetCurrentDir can join them without adding separators. Code that changes
 * either string must keep to this.
 */
#include "twfilepath.h"

#include <algorithm>

namespace {

std::string AsFolder(std::string path)
{
    if (!path.ends_with('\\'))
        path += '\\';
    return path;
}

}

void CTwFilePath::SetRootPath(const char* szPath)
{
    if (!szPath)
        return;
    if (*szPath)
        m_BasePath = AsFolder(szPath);
    m_CurrentDir.clear();
}

void CTwFilePath::SetCurrentDir(const char* szDirectory)
{
    const std::string directory = szDirectory;
    if (!directory.starts_with(m_BasePath)) {
        m_BasePath = AsFolder(directory);
        m_CurrentDir.clear();
    } else {
        m_CurrentDir = directory == m_BasePath ? "" : AsFolder(directory.substr(m_BasePath.size()));
    }
}

const char* CTwFilePath::GetCurrentDir()
{
    m_FullDir = m_BasePath + m_CurrentDir;
    return m_FullDir.c_str();
}

int CTwFilePath::ChangeDir(const char* szName)
{
    const std::string name = szName;
    if (name.empty())
        return -1;
    if (name != "..") {
        m_CurrentDir += AsFolder(name);
        return 1;
    }
    if (m_CurrentDir.empty())
        return -1;
    m_CurrentDir.pop_back();
    m_CurrentDir.resize(m_CurrentDir.rfind('\\') + 1);   // empty when none is left
    return m_CurrentDir.empty() ? -1 : 1;
}

const char* CTwFilePath::GetFullName(const char* szName)
{
    std::string name = szName;
    if (name.starts_with('/'))   // typed as Linux writes it
        name.insert(0, "C:");
    std::replace(name.begin(), name.end(), '/', '\\');
    const bool bAbsolute = (name.size() > 1 && name[1] == ':') || name.starts_with("\\\\");
    // One leading backslash is dropped, as the folder already ends in one.
    m_FullName = bAbsolute ? name : m_BasePath + m_CurrentDir + name.substr(name.starts_with('\\') ? 1 : 0);
    return m_FullName.c_str();
}
