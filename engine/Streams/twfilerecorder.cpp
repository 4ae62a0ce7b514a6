/*
 * Collects the folders of matching file names while a run goes on, and lists their contents when
 * recording is switched off. AddFile fills the folders, and SetRecording hands them to WriteFolder
 * with the lists of the category pushed last. That category must still be on the stack then, and
 * its lists open.
 */
#include "twfilerecorder.h"
#include "twdiagnostics.h"
#include "wintext.h"

#include <algorithm>

namespace {

bool Contains(const std::string& text, const char* szPart) { return text.find(szPart) != std::string::npos; }

std::string Upper(std::string text)
{
    _strupr(text.data());
    return text;
}

}

bool CTwFileRecorder::AddFile(const char* szFileName)
{
    const std::string name = Upper(szFileName);
    const auto fits = [&](const std::string& pattern) { return Contains(name, Upper(pattern).c_str()); };
    if (std::none_of(m_Patterns.begin(), m_Patterns.end(), fits))
        return false;
    char szFolder[MAX_PATH], szFile[MAX_PATH];
    TwSplitPath(szFileName, szFolder, sizeof szFolder, szFile, sizeof szFile);
    const auto same = [&](const std::string& other) { return _stricmp(other.c_str(), szFolder) == 0; };
    // Keeps a folder once whatever its letter case, or its files would be listed twice.
    if (std::none_of(m_Folders.begin(), m_Folders.end(), same))
        m_Folders.push_back(szFolder);
    return true;
}

void CTwFileRecorder::SetRecording(bool bOn)
{
    // Only a real change from on to off writes the lists.
    if (bOn == m_bRecording)
        return;
    m_bRecording = bOn;
    if (bOn)
        return;
    // All folders go to the category on top at this moment. Without one nothing is written, yet
    // patterns and folders are forgotten.
    if (!m_Categories.empty()) {
        for (const std::string& folder : m_Folders)
            WriteFolder(folder, m_Lists[m_Categories.back()]);
    }
    m_Patterns.clear();
    m_Folders.clear();
}

void CTwFileRecorder::WriteFolder(const std::string& folder, const Lists& lists)
{
    // A list is null when its file could not be opened or has been closed.
    if (!lists.files || !lists.textures)
        return;
    WIN32_FIND_DATAA found;
    const HANDLE hSearch = FindFirstFileA((folder + "*").c_str(), &found);
    for (BOOL bFound = hSearch != INVALID_HANDLE_VALUE; bFound; bFound = FindNextFileA(hSearch, &found)) {
        std::string name = found.cFileName;
        if (found.dwFileAttributes == FILE_ATTRIBUTE_DIRECTORY || Contains(name, "txt") || Contains(name, "TXT"))
            continue;
        // Names with .dds go to the texture list, the others to the file list, except those with
        // .36t.
        if (!Contains(name, ".dds") && !Contains(name, ".DDS")) {
            if (!Contains(name, ".36t"))
                fprintf(lists.files.get(), "%s%s\r\n", folder.c_str(), name.c_str());
            continue;
        }
        if (Contains(name, "BILL_")) {   // of an animated billboard only the first picture is listed, without its number
            const size_t nNumber = name.find("BILL_ (0)");
            if (nNumber == std::string::npos)
                continue;
            // Puts a dot in place of the space, so that the cut below drops the number: TREEBILL_
            // (0).dds becomes TREEBILL_.(0).dds and is listed as TREEBILL_.36t.
            name[nNumber + strlen("BILL_")] = '.';
        }
        fprintf(lists.textures.get(), "%s%s.36t\r\n", folder.c_str(), name.substr(0, name.find('.')).c_str());
    }
    FindClose(hSearch);
}

void CTwFileRecorder::PushCategory(int nCategory)
{
    if (!TwAssert(nCategory >= 0 && nCategory < CATEGORIES, "nCategory >= 0 && nCategory < 9"))
        return;
    m_Categories.push_back(nCategory);
    Lists& lists = m_Lists[nCategory];
    const std::string end = std::to_string(nCategory) + ".txt";
    // Lists that are open stay so, and a category pushed again adds to them.
    if (!lists.files)
        lists.files.reset(OpenBinaryFile(("d:\\FileList" + end).c_str(), "w"));
    if (!lists.textures)
        lists.textures.reset(OpenBinaryFile(("d:\\TextureList" + end).c_str(), "w"));
}

void CTwFileRecorder::PopCategory()
{
    if (!m_Categories.empty())
        m_Categories.pop_back();
}

void CTwFileRecorder::CloseLists()
{
    // Replacing the old pointers closes their files through fclose.
    for (Lists& lists : m_Lists)
        lists = {};
}
