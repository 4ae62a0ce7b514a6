#pragma once

#include "winfile.h"

#include <memory>
#include <string>
#include <vector>

/// Lists the data files in the folders that a run has opened files in, for packing. Each category has two lists, of textures
/// and of other files: d:\TextureList0.txt and d:\FileList0.txt, and so on.
class CTwFileRecorder
{
public:
    /// Files whose name contains szPart, in any letter case, are recorded.
    void RegisterPattern(const char* szPart) { m_Patterns.push_back(szPart); }

    /// Remembers the file's folder. false: no pattern fits the name.
    bool AddFile(const char* szFileName);

    /// Switching off writes what the remembered folders hold and forgets patterns and folders.
    void SetRecording(bool bOn);

    /// Names from now on belong to that category, 0 to 8, until it is popped.
    void PushCategory(int nCategory);
    void PopCategory();
    void CloseLists();

private:
    static constexpr int CATEGORIES = 9;
    using List = std::unique_ptr<FILE, int (*)(FILE*)>;

    struct Lists
    {
        List files = {nullptr, fclose};
        List textures = {nullptr, fclose};
    };

    static void WriteFolder(const std::string& folder, const Lists& lists);

    Lists m_Lists[CATEGORIES];
    std::vector<int> m_Categories;
    std::vector<std::string> m_Patterns;
    std::vector<std::string> m_Folders;
    bool m_bRecording = false;
};
