/*
 * Base for tests that drive the whole tool through its windows. A test calls Start first, because
 * the other helpers use m_pProgram. It then clicks tree rows and sends commands, and reads the
 * result straight from the effect's tables. Whatever touches the tool's windows or its manager
 * belongs inside m_pProgram->Run, Table included. The destructor calls Stop, so a test need not.
 */
#pragma once
#include "FXToolManager.h"
#include "FXToolScene.h"
#include "GridScrollView.h"
#include "resource.h"
#include "testing/toolfixture.h"
#include <algorithm>

/// The tool in a start folder that holds the game's effects.
class EffectTool : public ToolFixture
{
protected:
    EffectTool() { AddParts({"data/FX", "data/Material", "fxc.exe"}); }
    ~EffectTool() override { Stop(); }

    void Start(const char* szCommandLine = "")
    {
        Launch(szCommandLine);
        m_pProgram->Main();
    }

    void Stop()
    {
        // The answer must be waiting before the reset, as closing a modified project asks about
        // it. After an earlier Stop the pointer is null and nothing happens.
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

    /// Clicks the row at the end of the path, as "fire/Point Light 1/Position", after the rows above it were opened. Gives the place.
    POINT ClickRow(HWND hTree, const std::string& path)
    {
        const RECT row = m_pProgram->Run([&]() -> RECT {
            HTREEITEM hItem = nullptr;
            for (size_t nStart = 0; nStart <= path.size();) {
                // For "fire/Alpha" the ends are 4 and then 10, the whole length, since npos is cut
                // down to it. nStart becomes 11 and the loop ends.
                const size_t nEnd = std::min(path.find('/', nStart), path.size());
                const std::string text = path.substr(nStart, nEnd - nStart);
                nStart = nEnd + 1;
                if (hItem)
                    ExpandTreeItem(hTree, hItem, TVE_EXPAND);
                hItem = GetTreeNextItem(hTree, hItem, hItem ? TVGN_CHILD : TVGN_ROOT);
                while (hItem && GetTreeItemText(hTree, hItem) != text)
                    hItem = GetTreeNextItem(hTree, hItem, TVGN_NEXT);
                if (!hItem) {
                    ADD_FAILURE() << "no row " << text;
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
        // MFC keeps its window maps per thread, hence Run. The result is null for a window of
        // another class, so callers assert it.
        return m_pProgram->Run([=] { return dynamic_cast<View*>(CWnd::FromHandle(hWnd)); });
    }

    static CTwFXTable& Table(int nElement, int nTable)
    {
        return *Manager().GetFirstEffectObject()->GetToolElement(nElement)->GetTable(nTable);
    }
};
