/*
 * Starts the tool afresh in each test and drives it with keys, clicks and menu commands, then
 * compares editor text, list entries, model data and file bytes with what is expected. Work on the
 * tool's own objects goes through Run(), while files are read and written directly from the test.
 * Boxes() hands over the messages shown since the last call, so a test that leaves some unread
 * would count them later. Answers for questions have to be set before the command that asks them.
 */
#include "fixture.h"
#include "twfxeditview.h"
#include "twfxlistview.h"
#include "twfxricheditview.h"
#include "twmaintabview.h"

TEST_F(MaterialTool, CompilesAnEffectAndAppliesIt)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Open(GetPath("char\\Soldier\\Spearman1.skin"));
    program.Run([] { CMainFrame::Get()->GetPaneManager()->ShowPane(ID_PANE_FX_LIST); });
    const HWND hList = program.Run([] { return CTwFxListView::GetInstance()->m_hWnd; });
    const int nRow = program.Run([=] { return FindListItem(hList, -1, "Diffuse.fx", true); });
    const RECT row = program.Run([=] {
        EnsureListItemVisible(hList, nRow);
        return GetListItemRect(hList, nRow, false);
    });
    program.Run([] { CTwMainTabView::GetInstance()->ActivateFxEditor(); });   // what is typed reaches it nonetheless
    const HWND hEditor = program.Run([] { return CTwFxRichEditView::GetInstance()->m_hWnd; });
    program.Type("x");
    EXPECT_EQ(program.Text(hEditor), "");   // no file would keep it
    program.DoubleClick(hList, row.left + 20, row.top + 5);
    const CString strPath = GetPath("Material\\Diffuse.fx");
    const std::string before = ReadBytes(strPath);
    EXPECT_EQ(program.Text(hEditor), before);

    const auto getStatus = [=] { return GetListItemText(hList, nRow, 1); };
    const auto getOutput = [] { return CTwFxEditView::GetInstance()->GetWindowText(); };
    constexpr const char* szLine = "texture secondTexture; float NoisePower : NoisePower = 3";   // lacks its end
    const int nLength = int(strlen(szLine));
    program.Type((szLine + CString("\n")).c_str());
    EXPECT_EQ(program.Run(getStatus), "*");
    program.Key(VK_F7);
    EXPECT_EQ(program.Run(getStatus), "X");
    const CString strOutput = program.Run(getOutput);
    EXPECT_NE(strOutput.find("(2): error"), CString::npos) << ToUtf8(strOutput);   // where the next thing stands

    // A failed compilation must leave the model with the parameters it had. The same count becomes
    // 3 below, once NoisePower has been compiled and applied.
    EXPECT_EQ(program.Run([] { return Info().GetSubMesh(0).Parameters.size(); }), 2u);

    program.Run([=] {
        CTwMainTabView::GetInstance()->ActivateFxEditor();
        CTwFxRichEditView::GetInstance()->GetRichEditCtrl().SetSel(nLength, nLength);
    });
    program.Type(";");
    program.Command(ID_COMPILE_APPLY);
    EXPECT_EQ(program.Run(getStatus), "0 / 0");
    // The parentheses make a std::string first; without them two plain character pointers would be
    // added, which does not compile.
    EXPECT_EQ(ReadBytes(strPath), szLine + (";\n" + before));
    ASSERT_EQ(program.Run([] { return Info().GetSubMesh(0).Parameters.size(); }), 3u);
    // secondTexture is declared first and takes sampler 0, so the old texture moves to 1. Its file
    // has to follow the name of the sampler and not its number.
    EXPECT_EQ(program.Run([] { return Info().GetSubMesh(0).Samplers.at(1).strFile; }), "Spearman.dds");
    const HWND hTree = program.Run([&] { return ::GetWindow(program.Pane(ID_PANE_SUBMESH), GW_CHILD); });
    EXPECT_EQ(program.Run([=] {
        // From the root to its first child, then to the sibling after that, whose first child is
        // sampler 0. It has no file yet, so nothing stands before the colon.
        const HTREEITEM hFx = GetTreeNextItem(hTree, GetTreeNextItem(hTree, nullptr, TVGN_ROOT), TVGN_CHILD);
        return GetTreeItemText(hTree, GetTreeNextItem(hTree, GetTreeNextItem(hTree, hFx, TVGN_NEXT), TVGN_CHILD));
    }),
              "0, :secondTexture");
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

TEST_F(MaterialTool, NewEffectsMayStayEmptyForAWhile)
{
    Start();
    Open(GetPath("char\\Soldier\\Spearman1.skin"));
    const CString strPath = GetPath("Material\\New.fx");
    m_pProgram->Run([&] {
        auto& editor = *CTwFxRichEditView::GetInstance();
        const int nNew = Bridge().AddFx("New.fx");
        EXPECT_TRUE(editor.LoadFx(nNew, true));
        EXPECT_TRUE(editor.SaveFx());
        // Going to another effect and back makes the editor read the file that was saved empty,
        // which must succeed as well.
        EXPECT_TRUE(editor.LoadFx(0, false));
        EXPECT_TRUE(editor.LoadFx(nNew, false));
    });
    // what is picked shows the file as it is now, in all parts that have it
    const std::string diffuse = ReadBytes(GetPath("Material\\Diffuse.fx"));
    // The second round picks the same path again, so the sampler count can go from 0 to 1 only if
    // the file is read anew. Rendering in both rounds shows that an effect without content stops
    // nothing.
    for (const auto& [text, nSamplers] : {std::pair<std::string, size_t>("// nothing yet\n", 0), {diffuse, 1}}) {
        WriteBytes(strPath, text);
        m_pProgram->Run([&] {
            EXPECT_EQ(Info().PickFx(0, strPath.c_str()), 0);
            EXPECT_EQ(Info().GetSubMesh(0).Samplers.size(), nSamplers);
            Bridge().Render();
        });
    }
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
}

TEST_F(MaterialTool, WhatIsTypedCanBeUndoneAfterItWasSavedAndRead)
{
    Start();
    m_pProgram->Run([] {
        auto& editor = *CTwFxRichEditView::GetInstance();
        CRichEditCtrl& text = editor.GetRichEditCtrl();
        ASSERT_TRUE(editor.LoadFx(0, false));
        EXPECT_FALSE(text.CanUndo());
        const CString strFile = editor.GetWindowText();
        // The text grows at the caret: the file, then "saved" before it, then "given up" between
        // the two. Reloading must replace the text as one more step that can be undone, rather
        // than empty the history.
        text.ReplaceSel("// saved\n");
        const CString strSaved = editor.GetWindowText();
        EXPECT_TRUE(editor.SaveFx());
        text.ReplaceSel("// given up\n");
        const CString strLast = editor.GetWindowText();
        editor.SendMessage(WM_COMMAND, ID_DISCARD_RELOAD);
        EXPECT_EQ(editor.GetWindowText(), strSaved);
        EXPECT_FALSE(Bridge().GetFxEntry(0)->bModified);
        // Three steps back: the first undoes the reload, the second takes out "given up", the
        // third takes out "saved". The effect counts as modified after each, even at strSaved,
        // which is what the file holds.
        for (const CString& strBefore : {strLast, strSaved, strFile}) {
            text.Undo();
            EXPECT_EQ(editor.GetWindowText(), strBefore);
            EXPECT_TRUE(Bridge().GetFxEntry(0)->bModified);
        }
        // Writes the first text back, so that effect 0 has no unsaved changes when the editor
        // turns to effect 1.
        EXPECT_TRUE(editor.SaveFx());
        ASSERT_TRUE(editor.LoadFx(1, false));
        EXPECT_FALSE(text.CanUndo()) << "another file";
    });
}

TEST_F(MaterialTool, KeepsTheEncodingOfAnotherEditor)
{
    Start();
    m_pProgram->Run([] {
        auto& editor = *CTwFxRichEditView::GetInstance();
        const CString strPath = Bridge().GetFxEntry(0)->strPath;
        WriteBytes(strPath, ToUtf8("// 무늬\n"));
        ASSERT_TRUE(editor.LoadFx(0, false));
        EXPECT_EQ(editor.GetWindowText(), "// 무늬\n");
        editor.GetRichEditCtrl().ReplaceSel("// 색\n");
        EXPECT_TRUE(editor.SaveFx());
        // Bytes are compared because the window would show the same text in either encoding: a
        // Hangul syllable takes three bytes in UTF-8 but two in the Korean code page.
        EXPECT_EQ(ReadBytes(strPath), ToUtf8("// 색\n// 무늬\n"));
    });
}

TEST_F(MaterialTool, NewEffectsReplaceNoFileThatCameMeanwhile)
{
    Start();
    const std::string text = "// made in another program\n";
    for (const bool bBefore : {true, false}) {   // the name was chosen
        // "Late 1.5" has a dot of its own. The effect must still become "Late 1.5.fx", or saving
        // would not meet the file that is written there.
        const CString strName = bBefore ? "Early" : "Late 1.5", strPath = GetPath("Material\\") + strName + ".fx";
        if (bBefore)
            WriteBytes(strPath, text);
        m_pProgram->Command(ID_NEW_FX);
        m_pProgram->Type(strName.c_str());
        m_pProgram->Key(VK_RETURN);
        if (bBefore)
            m_pProgram->Key(VK_ESCAPE);   // it asks for another name
        else
            WriteBytes(strPath, text);
        // In the first round the dialog was left without a new effect. In the second, the save
        // finds a file that was not there when the name was chosen, and must ask before it writes.
        m_pProgram->Command(ID_FILE_SAVE);
        EXPECT_EQ(ReadBytes(strPath), text) << strName;
        EXPECT_EQ(m_pProgram->Boxes().size(), 1u) << strName;
    }
    m_pProgram->Answer(IDNO);   // when it ends
}

TEST_F(MaterialTool, KeepsItsEffectsWhenNoNetworkFolderIsNamed)
{
    Start();
    const auto getFolder = [this] { return m_pProgram->Run([] { return Bridge().GetFxFolder(); }); };
    const std::string folder = getFolder();
    m_pProgram->Command(ID_NETWORK_FX);
    m_pProgram->Key(VK_RETURN);   // to what the dialog begins with
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    EXPECT_EQ(getFolder(), folder);
}

TEST_F(MaterialTool, KeepsItsPanesWhereTheyWereLeft)
{
    // The first round expects the default layout and changes it; the second expects those changes.
    // Start() ends the first program in between, so they must have outlived it.
    for (const bool bSecond : {false, true}) {
        Start();
        m_pProgram->Run([=] {
            CXTPDockingPaneManager* pPanes = CMainFrame::Get()->GetPaneManager();
            EXPECT_EQ(pPanes->FindPane(ID_PANE_LIGHT)->IsFloating(), bSecond);
            EXPECT_EQ(pPanes->IsPaneClosed(ID_PANE_FX_LIST), bSecond);
            EXPECT_EQ(CMainFrame::Get()->GetCommandBars().GetToolBars()[0]->IsVisible(), !bSecond);
            pPanes->FindPane(ID_PANE_LIGHT)->Float(true);
            pPanes->ClosePane(ID_PANE_FX_LIST);
            CMainFrame::Get()->GetCommandBars().GetToolBars()[0]->Show(false);
        });
    }
}

TEST_F(MaterialTool, DialogsFit)
{
    Start();
    ExpectDialogsFit(*m_pProgram);
}
