#include "resources.h"

#include <algorithm>
#include <filesystem>
#include <set>

namespace {
void ReportMissing(const char* szKind, UINT nID)
{
    static std::set<std::pair<std::string, UINT>> reported;
    if (reported.insert({szKind, nID}).second)
        OutputDebugStringA(("Resource missing: " + std::string(szKind) + " " + std::to_string(nID) + "\n").c_str());
}

template <class T>
const T* FindRes(const std::vector<T>& rows, const char* szKind, UINT nID)
{
    const auto it = std::find_if(rows.begin(), rows.end(), [nID](const T& row) { return row.nID == nID; });
    if (it != rows.end())
        return &*it;
    ReportMissing(szKind, nID);
    return nullptr;
}
}

const MenuRes* FindMenuRes(UINT nID) { return FindRes(g_Resources.menus, "menu", nID); }
const AccelRes* FindAccelRes(UINT nID) { return FindRes(g_Resources.accelerators, "accelerators", nID); }
const ToolBarRes* FindToolBarRes(UINT nID) { return FindRes(g_Resources.toolbars, "toolbar", nID); }
const DialogRes* FindDialogRes(UINT nID) { return FindRes(g_Resources.dialogs, "dialog", nID); }
const ImageRes* FindImageRes(UINT nID) { return FindRes(g_Resources.images, "image", nID); }

bool HasText(UINT nID)
{
    return std::any_of(g_Resources.texts.begin(), g_Resources.texts.end(), [nID](const TextRes& row) { return row.nID == nID; });
}

std::string LoadText(UINT nID)
{
    const TextRes* pRes = FindRes(g_Resources.texts, "text", nID);
    return pRes ? pRes->szText : "";
}

int LoadStringA(UINT nID, char* szText, int nSize)
{
    if (nSize <= 0)
        return 0;
    CopyText(szText, size_t(nSize), LoadText(nID).c_str());
    return int(strlen(szText));
}

std::vector<BYTE> LoadData(const char* szType, UINT nID)
{
    for (const DataRes& row : g_Resources.data) {
        if (row.nID != nID || _stricmp(row.szType, szType) != 0)
            continue;
        std::vector<BYTE> bytes;
        if (FILE* pFile = OpenBinaryFile(FindResourceFile(row.szFile).c_str(), "r")) {
            BYTE block[4096];
            while (const size_t n = fread(block, 1, sizeof block, pFile))
                bytes.insert(bytes.end(), block, block + n);
            fclose(pFile);
            return bytes;
        }
    }
    ReportMissing(szType, nID);
    return {};
}

std::string FindResourceFile(const char* szFile)
{
    // res/NAME beside the program NAME; a program's tests share its pictures
    std::error_code error;
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe", error);
    std::string name = program.filename();
    if (name.ends_with("_test"))
        name.resize(name.size() - 5);
    const std::filesystem::path file = program.parent_path() / "res" / name / szFile;
    return std::filesystem::exists(file, error) ? ToDrivePath(file.string()) : "";
}
