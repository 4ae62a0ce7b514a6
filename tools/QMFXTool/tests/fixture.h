#pragma once
#include "FXToolManager.h"
#include "FXToolScene.h"
#include "GridScrollView.h"
#include "guitest.h"
#include "resource.h"
#include <filesystem>
#include <fstream>

/// The tool in a start folder that holds the game's effects.
class EffectTool : public testing::Test
{
protected:
    EffectTool()
    {
        std::string path = std::filesystem::temp_directory_path() / "effecttoolXXXXXX";
        m_Folder = mkdtemp(path.data());
        std::filesystem::create_directories(m_Folder / "data");
        for (const char* szPart : {"data/FX", "data/Material", "fxc.exe"})
            std::filesystem::copy(std::filesystem::path(RUN_DIR) / szPart, m_Folder / szPart, std::filesystem::copy_options::recursive);
    }
    ~EffectTool() override
    {
        Stop();
        std::filesystem::remove_all(m_Folder);
    }

    void Start(const char* szCommandLine = "")
    {
        m_pProgram = std::make_unique<GuiProgram>(szCommandLine, ToDrivePath(m_Folder.string()).c_str());
        m_pProgram->Main();
        m_pProgram->Boxes();   // of the program before
    }

    void Stop()
    {
        if (m_pProgram && m_pProgram->Run([] { return Manager().IsModified(); }))
            m_pProgram->Answer(IDNO);
        m_pProgram.reset();
    }

    CString GetPath(const char* szFile) { return m_pProgram->GetFolder() + "\\data\\FX\\" + szFile; }

    void Choose(UINT nCommand, const CString& strPath)
    {
        m_pProgram->ChooseFile(strPath.c_str());
        m_pProgram->Command(nCommand);
    }

    HWND GetControl(UINT nPane, UINT nControl) { return m_pProgram->Child(m_pProgram->Pane(nPane), nControl); }

    /// Clicks the row at the end of the path, as "fire/Point Light 1/Position", after the rows above it were opened. Gives the place.
    POINT ClickRow(HWND hTree, const std::string& strPath)
    {
        const RECT row = m_pProgram->Run([&]() -> RECT {
            HTREEITEM hItem = nullptr;
            for (size_t nStart = 0; nStart <= strPath.size();) {
                const size_t nEnd = std::min(strPath.find('/', nStart), strPath.size());
                const std::string strText = strPath.substr(nStart, nEnd - nStart);
                nStart = nEnd + 1;
                if (hItem)
                    ExpandTreeItem(hTree, hItem, TVE_EXPAND);
                hItem = GetTreeNextItem(hTree, hItem, hItem ? TVGN_CHILD : TVGN_ROOT);
                while (hItem && GetTreeItemText(hTree, hItem) != strText)
                    hItem = GetTreeNextItem(hTree, hItem, TVGN_NEXT);
                if (!hItem) {
                    ADD_FAILURE() << "no row " << strText;
                    return {};
                }
            }
            EnsureTreeItemVisible(hTree, hItem);
            return GetTreeItemRect(hTree, hItem, true);
        });
        const POINT place = {row.left + 5, (row.top + row.bottom) / 2};
        m_pProgram->Click(hTree, place.x, place.y);
        return place;
    }

    template <class View>
    View* GetView(HWND hWnd)
    {
        return m_pProgram->Run([=] { return dynamic_cast<View*>(CWnd::FromHandle(hWnd)); });
    }

    static CFXToolManager& Manager() { return *CFXToolManager::GetInstance(); }
    static CTwFXTable& Table(int nElement, int nTable)
    {
        return *Manager().GetFirstEffectObject()->GetToolElement(nElement)->GetTable(nTable);
    }

    std::filesystem::path m_Folder;
    std::unique_ptr<GuiProgram> m_pProgram;
};

inline POINT Middle(const RECT& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }

inline std::string ReadBytes(const CString& strPath)
{
    std::ifstream file(ToLinuxPath(strPath.c_str()), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

inline void WriteBytes(const CString& strPath, const std::string& strBytes)
{
    std::ofstream(ToLinuxPath(strPath.c_str()), std::ios::binary) << strBytes;
}
