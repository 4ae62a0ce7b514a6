#include "ControlTypeView.h"
#include "CtrlPropertyView.h"
#include "FontAttrListView.h"
#include "LayoutReferences.h"
#include "MainFrm.h"
#include "SceneListView.h"
#include "TextTableSet.h"
#include "TwUiFontAttrManager.h"
#include "TwUiImageCtrl.h"
#include "TwUiSystem.h"
#include "TwUiToolView.h"
#include "TwUiUVManager.h"
#include "resource.h"
#include "savediary.h"
#include "testing/toolfixture.h"
#include "twkernel.h"
#include "wholesaves.h"

/// The tool in a start folder with the interface of the starter data.
class UiTool : public ToolFixture
{
protected:
    UiTool() { AddParts({"data/Material", "data/Interface", "data/Menu", "data/text", "data/particle", "data/blank.dds"}); }

    void Start(int nLanguage = 0, size_t nBoxes = 0)
    {
        Launch();
        const HWND hDialog = m_pProgram->Top("TwUiTool");
        const HWND hList = m_pProgram->Child(hDialog, IDC_LANGUAGE);
        m_pProgram->Run([=] { SetComboSel(hList, nLanguage); });
        Press(hDialog, IDOK);
        ASSERT_NO_FATAL_FAILURE(WaitForWindow());
        ASSERT_EQ(m_pProgram->Boxes().size(), nBoxes);
    }

    /// Presses a dialog's button as the user's mouse would; the dialog may go with it.
    void Press(HWND hDialog, UINT nID)
    {
        const HWND hButton = m_pProgram->Child(hDialog, nID);
        m_pProgram->Click(hButton, 10, 10);
    }

    void Open(const char* szFile)
    {
        m_pProgram->ChooseFile(GetPath(szFile).c_str());
        m_pProgram->Command(ID_FILE_OPEN);
    }

    CString GetPath(const char* szFile) const { return m_pProgram->GetFolder() + "\\data\\" + szFile; }
    CString Read(const char* szFile) const { return ReadBytes(GetPath(szFile)); }

    HWND View()
    {
        return m_pProgram->Run([] { return CTwUiToolView::Get()->m_hWnd; });
    }

    /// Makes a window with the toolbox.
    void MakeWindow(int nItem, const char* szName, POINT at)
    {
        const HWND hBox = m_pProgram->Child(m_pProgram->Pane(ID_PANE_OPERATION_TYPE), IDC_TOOLBOX);
        const RECT item = m_pProgram->Run([=] { return static_cast<CToolBox*>(CWnd::FromHandle(hBox))->GetItemRect(nItem); });
        m_pProgram->Click(hBox, item.left + 30, item.top + 5);
        m_pProgram->Click(View(), at.x, at.y);
        const HWND hDialog = m_pProgram->Top("Dialog");
        m_pProgram->Type(szName);
        m_pProgram->Key(VK_RETURN);
        EXPECT_FALSE(m_pProgram->Run([=] { return IsWindow(hDialog); }));
    }

    /// Types a value into a row of the property pane.
    void SetProperty(const char* szCaption, const char* szValue)
    {
        m_pProgram->Run([=] {
            auto* pGrid = static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(GetGrid()));
            CXTPPropertyGridItem* pItem = pGrid->FindItem(szCaption);
            ASSERT_TRUE(pItem) << szCaption;
            ASSERT_FALSE(pItem->IsReadOnly()) << szCaption;
            pItem->OnValueChanged(szValue);
        });
    }
    CString GetProperty(const char* szCaption)
    {
        return m_pProgram->Run([=]() -> CString {
            const CXTPPropertyGridItem* pItem = static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(GetGrid()))->FindItem(szCaption);
            return pItem ? pItem->GetValue() : "no such row";
        });
    }
    static HWND GetGrid() { return ::GetDlgItem(CMainFrame::Get()->GetPaneView(ID_PANE_PROPERTY)->m_hWnd, IDC_PROPERTY_GRID); }

    static void WidenScene()
    {
        ++TwUiSystem::GetInstance()->m_windows[0]->m_nWidth;
        CTwUiToolDoc::Get()->TakeSnapshot();
    }
    static TwUiWindow* Find(const char* szName)
    {
        for (int i = 0; i < g_UiClassID.GetCount(); ++i) {
            const int hClass = g_UiClassID.GetClassID(i);
            if (!strcmp(g_UiClassID.GetName(hClass), szName))
                return TwUiSystem::GetInstance()->FindWindowByClass(hClass);
        }
        return nullptr;
    }
    std::vector<int> GetRect(const char* szName)   // empty: there is no such window
    {
        return m_pProgram->Run([=] {
            const TwUiWindow* p = Find(szName);
            return p ? std::vector<int>{p->m_nX, p->m_nY, p->m_nWidth, p->m_nHeight} : std::vector<int>{};
        });
    }
    void Select(std::vector<const char*> names)
    {
        m_pProgram->Run([&] {
            TwUiSystem::GetInstance()->m_selection.clear();
            for (const char* szName : names)
                TwUiSystem::GetInstance()->SelectWindow(Find(szName));
            CTwUiToolView::NotifySelection();
        });
    }
    /// As the user's mouse does in the scene list.
    void Pick(const char* szName, UINT nFlags = MK_LBUTTON)
    {
        const HWND hTree = m_pProgram->Child(m_pProgram->Pane(ID_PANE_SCENE_LIST), IDC_TREE);
        const RECT row = m_pProgram->Run([=] {
            const auto* pTree = static_cast<CTreeCtrl*>(CWnd::FromHandle(hTree));
            HTREEITEM hItem = pTree->GetChildItem(pTree->GetChildItem(pTree->GetRootItem()));
            while (pTree->GetItemText(hItem) != szName)
                hItem = pTree->GetNextSiblingItem(hItem);
            return pTree->GetItemRect(hItem, true);
        });
        m_pProgram->Click(hTree, row.left + 5, row.top + 5, nFlags);
    }
    /// In the view
    void ClickOn(const char* szName, UINT nFlags = 0)
    {
        const std::vector<int> rect = GetRect(szName);
        m_pProgram->Click(View(), rect[0] + rect[2] / 2, rect[1] + 15, MK_LBUTTON | nFlags);
    }
    using Names = std::vector<CString>;
    Names GetSelection()
    {
        return m_pProgram->Run([] {
            Names names;
            for (const TwUiWindow* pWindow : TwUiSystem::GetInstance()->m_selection)
                names.emplace_back(g_UiClassID.GetName(pWindow->m_hClass));
            return names;
        });
    }
    /// What the property pane shows, by row.
    std::map<CString, CString> GetProperties()
    {
        return m_pProgram->Run([] {
            std::map<CString, CString> values;
            for (const auto& pCategory : static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(GetGrid()))->GetCategories())
                for (const auto& pItem : pCategory->GetChildren())
                    values[pCategory->GetCaption() + '/' + pItem->GetCaption()] = pItem->GetValue();
            return values;
        });
    }

    HWND OpenTexts()
    {
        m_pProgram->Run([] { CMainFrame::Get()->PostMessage(WM_COMMAND, ID_TEXT_TABLE); });
        return m_pProgram->Top("Text Table");
    }
    /// Opens a cell of the text with that number and replaces what it holds.
    void TypeCell(HWND hDialog, int nID, int nColumn, const CString& strText)
    {
        const HWND hList = m_pProgram->Child(hDialog, IDC_TEXT_LIST);
        const RECT cell = m_pProgram->Run([=] {
            const int nRow = FindListItemData(hList, -1, nID);
            EnsureListItemVisible(hList, nRow);
            return GetListSubItemRect(hList, nRow, nColumn);
        });
        m_pProgram->DoubleClick(hList, cell.left + 10, cell.top + 5);
        m_pProgram->Run([=] { SetWindowTextA(GetFocus(), strText.c_str()); });
    }
    CString GetText(int nLanguage, int nID)
    {
        return m_pProgram->Run([=] {
            const int nBefore = g_Language.GetIndex();
            char szText[2000] = "";
            g_Language.SetLanguage(nLanguage);
            g_TextTableSet.GetText(nID, sizeof szText, szText, nullptr);
            g_Language.SetLanguage(nBefore);
            return CString(szText);
        });
    }
    CString Title() { return m_pProgram->Text(m_pProgram->Main()); }
};

TEST_F(UiTool, BuildsAScreenThatIsTheSameWhenOpenedAgain)
{
    Start();
    GuiProgram& program = *m_pProgram;
    EXPECT_EQ(Title(), "TwUiTool - *.uit");
    EXPECT_FALSE(program.IsEnabled(ID_EDIT_UNDO));
    MakeWindow(1, "Camp", {50, 40});   // a scene, 200 x 200
    MakeWindow(2, "Go", {60, 60});     // a button in it
    EXPECT_EQ(GetProperty("Name"), "BT_Go");
    program.Drag(View(), {{150, 150}, {160, 160}, {170, 170}});   // over the scene: the button was let go of
    EXPECT_EQ(GetRect("BT_Go")[0], 60);
    Select({"BT_Go"});
    for (const char* szName : {"Go on", "9", "switch", ""}) {   // they would break the header
        SetProperty("Name", szName);
        EXPECT_EQ(program.Boxes().size(), 1u) << szName;
    }
    EXPECT_EQ(GetProperty("Name"), "BT_Go");
    EXPECT_EQ(Title(), "TwUiTool - *.uit*");
    program.Key(VK_RIGHT, MK_SHIFT);
    program.Key(VK_DOWN);
    EXPECT_EQ(GetProperty("Absolute Pos X"), "65");
    EXPECT_EQ(GetProperty("Relative Pos Y"), "21");
    SetProperty("Width", "120");
    SetProperty("Defaulted Font", "FA_TITLE");
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(GetProperty("Defaulted Font"), "FA_DEFAULT");
    program.Command(ID_EDIT_REDO);
    EXPECT_EQ(GetProperty("Defaulted Font"), "FA_TITLE");

    program.ChooseFile(GetPath("Nowhere\\Camp.uit").c_str());
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_EQ(Title(), "TwUiTool - *.uit*");   // the next Save asks again
    program.ChooseFile(GetPath("Menu\\Camp.uit").c_str());
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(Title(), "TwUiTool - " + GetPath("Menu\\Camp.uit"));
    const CString strSaved = Read("Menu\\Camp.uit");
    EXPECT_NE(strSaved.find("SIZE = 120, 30"), CString::npos) << strSaved;
    EXPECT_NE(Read("Menu\\TwUiControlID.h").find("#define BT_Go "), CString::npos);
    program.Command(ID_FILE_NEW);
    EXPECT_EQ(program.Run([] { return TwUiSystem::GetInstance()->m_windows.size(); }), 0u);
    Open("Menu\\Camp.uit");
    Select({"BT_Go"});
    EXPECT_EQ(GetProperty("Width"), "120");
    EXPECT_EQ(GetProperty("Defaulted Font"), "FA_TITLE");
    program.ChooseFile(GetPath("Menu\\Again.uit").c_str());
    program.Command(ID_FILE_SAVE_AS);
    EXPECT_EQ(Title(), "TwUiTool - " + GetPath("Menu\\Camp.uit"));   // where Save goes
    EXPECT_EQ(Read("Menu\\Again.uit"), strSaved);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

TEST_F(UiTool, NamesOfDeletedWindowsLeaveTheTables)
{
    Start();
    GuiProgram& program = *m_pProgram;
    MakeWindow(1, "Camp", {50, 40});
    MakeWindow(2, "Go", {60, 60});
    program.ChooseFile(GetPath("Menu\\Camp.uit").c_str());
    program.Command(ID_FILE_SAVE);
    EXPECT_NE(Read("Menu\\TwUiControlID.h").find("#define BT_Go "), CString::npos);
    program.Key(VK_DELETE);
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(Read("Menu\\TwUiControlID.h").find("#define BT_Go "), CString::npos);
    EXPECT_EQ(Read("Menu\\TwUiClassID.txt").find("BT_Go"), CString::npos);
}

TEST_F(UiTool, StarterScreensComeBackFromEveryEdit)
{
    Start();
    GuiProgram& program = *m_pProgram;
    for (const auto& entry : std::filesystem::directory_iterator(Linux("data/Menu"))) {
        if (entry.path().extension() != ".uit")
            continue;
        const CString strFile = "Menu\\" + entry.path().filename().string();
        Open(strFile.c_str());
        program.Run([&] {
            CTwUiToolDoc* pDoc = CTwUiToolDoc::Get();
            TwUiSystem* pSystem = TwUiSystem::GetInstance();
            pSystem->m_selection = pSystem->m_windows.front()->m_children;
            pDoc->AlignSelection(ALIGN_LEFT);
            pDoc->DeleteSelection();
            pDoc->TakeSnapshot();
            for (int i = 0; i < 3; ++i)
                pDoc->Undo();
            EXPECT_TRUE(pDoc->OnSaveDocument(GetPath("Menu\\Saved.uit").c_str()));
        });
        EXPECT_EQ(Read("Menu\\Saved.uit"), Read(strFile.c_str())) << strFile;
    }
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

TEST_F(UiTool, ASelectionLeavesTheOrderOfSavedScenes)
{
    Start();
    Open("Menu\\UiDebugMenu.uit");
    for (const char* szName : {"DebugSubList", "DebugMenuList"}) {   // their scenes come to the front
        Select({szName});
        m_pProgram->Run([&] { EXPECT_TRUE(CTwUiToolDoc::Get()->OnSaveDocument(GetPath("Menu\\Saved.uit").c_str())); });
        EXPECT_EQ(Read("Menu\\Saved.uit"), Read("Menu\\UiDebugMenu.uit")) << szName;
    }
}

TEST_F(UiTool, CopiesAndAlignsWhatIsSelected)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Open("Menu\\UiOption.uit");
    const auto rect = [this](const char* szName) { return GetRect(szName); };
    const std::vector<int> source = rect("OptionCaption2");
    Select({"OptionCaption2"});
    program.Command(ID_EDIT_COPY);
    program.Command(ID_EDIT_PASTE);
    EXPECT_EQ(rect("OptionCaption2_1"), (std::vector<int>{source[0] + 5, source[1] + 5, source[2], source[3]}));
    EXPECT_EQ(GetProperty("Text Id"), "31");

    const std::vector<int> reference = rect("OptionValue1"), other = rect("OptionCaption1");
    Select({"OptionCaption1", "OptionValue1"});   // the last one has the focus
    EXPECT_EQ(GetProperty("Name"), "no such row");
    program.Command(ID_ALIGN_RIGHT);
    EXPECT_EQ(rect("OptionCaption1")[0], reference[0] + reference[2] - other[2]);
    program.Command(ID_SAME_SIZE);
    EXPECT_EQ(rect("OptionCaption1")[3], reference[3]);
    SetProperty("Add Pos X", "10");
    SetProperty("Add Pos X", "15");   // five more
    EXPECT_EQ(rect("OptionValue1")[0], reference[0] + 15);
    const std::vector<int> before = rect("OptionValue1");
    for (const char* szRow : {"Add Pos X", "Add Pos Y", "Add Width", "Add Height"}) {   // an edge stops them, and they come back
        const CString strBefore = GetProperty(szRow);
        for (const char* szValue : {"3000", "-3000", strBefore.c_str()})
            SetProperty(szRow, szValue);
        EXPECT_EQ(rect("OptionValue1"), before) << szRow;
    }
    Pick("OptionCaption1");
    EXPECT_EQ(GetProperty("Name"), "OptionCaption1");   // it alone

    // Scenes take their controls along, which are selected with them.
    const auto selectScenes = [&](std::vector<const char*> names) {
        Select({});
        program.Run([&] {
            for (const char* szName : names)
                TwUiSystem::GetInstance()->ToggleSelection(Find(szName));
        });
    };
    selectScenes({"Option"});
    program.Command(ID_EDIT_COPY);
    program.Command(ID_EDIT_PASTE);
    selectScenes({"Option", "Option_1"});
    const auto getInside = [&](const char* szName) {
        const std::vector<int> scene = rect("Option"), control = rect(szName);
        return std::vector<int>{control[0] - scene[0], control[1] - scene[1], control[2], control[3]};
    };
    const std::vector<int> inside = getInside("OptionValue1");
    for (const UINT nCommand : {ID_ALIGN_LEFT, ID_SAME_SIZE, ID_CENTER_VERTICAL}) {
        program.Command(nCommand);
        EXPECT_EQ(getInside("OptionValue1"), inside) << nCommand;
    }
    EXPECT_EQ(rect("Option"), rect("Option_1"));
    program.Command(ID_EDIT_DELETE);
    for (int i = 0; i < 5; ++i)
        program.Command(ID_EDIT_UNDO);

    Select({"Option"});
    program.Run([] { Find("Option")->SetRect(7, 7, 500, 300); });
    program.Command(ID_CENTER_HORIZONTAL);
    EXPECT_EQ(rect("Option"), (std::vector<int>{390, 7, 500, 300}));
    EXPECT_EQ(GetProperty("Absolute Pos X"), "390");
    program.Command(ID_EDIT_DELETE);   // its controls go with it, names and all
    EXPECT_TRUE(program.Run([] { return !g_UiClassID.HasName("Option") && !g_UiClassID.HasName("OptionCaption2"); }));
    program.Command(ID_EDIT_UNDO);
    EXPECT_FALSE(rect("OptionCaption2").empty());
}

TEST_F(UiTool, ShiftAndClickAddsNoMoreThanWasClicked)
{
    Start();
    Open("Menu\\UiOption.uit");
    ClickOn("OptionCaption2", MK_SHIFT);   // the scene has the focus
    ClickOn("OptionCaption3", MK_SHIFT);
    EXPECT_EQ(GetSelection(), (Names{"OptionCaption2", "OptionCaption3"}));
    ClickOn("OptionCaption2", MK_SHIFT);
    EXPECT_EQ(GetSelection(), Names{"OptionCaption3"});
    Pick("OptionCaption2");
    Pick("OptionCaption4", MK_LBUTTON | MK_CONTROL);
    EXPECT_EQ(GetSelection(), (Names{"OptionCaption2", "OptionCaption4"}));
    ClickOn("OptionCaption1", 0);
    ClickOn("OptionCaption2", MK_SHIFT);
    EXPECT_EQ(GetSelection(), (Names{"OptionCaption1", "OptionCaption2"}));
    Pick("OptionCaption4", MK_LBUTTON | MK_CONTROL);   // the list shows all that is selected
    EXPECT_EQ(GetSelection(), (Names{"OptionCaption1", "OptionCaption2", "OptionCaption4"}));
    m_pProgram->Command(ID_EDIT_DELETE);
    EXPECT_TRUE(GetRect("OptionCaption1").empty() && GetRect("OptionCaption2").empty());
    EXPECT_FALSE(GetRect("OptionCaption3").empty());
    m_pProgram->Answer(IDNO);   // to saving, at the end
}

TEST_F(UiTool, TheFirstClickAfterOpenSelectsWhatWasClicked)
{
    Start();
    constexpr UINT ADD = MK_LBUTTON | MK_CONTROL, RANGE = MK_LBUTTON | MK_SHIFT;
    const struct
    {
        const char* szCase;
        std::function<void()> click;
        Names selection;
        const char* szShown;   // by the property pane
    } cases[] = {
        {"Control in the list",
         [&] { Pick("OptionCaption2", ADD), Pick("OptionCaption3", ADD); },
         {"OptionCaption2", "OptionCaption3"},
         ""},
        {"Shift in the list", [&] { Pick("OptionHeading", RANGE); }, {"OptionVeil", "OptionHeading"}, ""},
        {"Control in the view",
         [&] { ClickOn("OptionCaption2", MK_CONTROL), ClickOn("OptionCaption3", MK_CONTROL); },
         {"OptionCaption2", "OptionCaption3"},
         ""},
        {"the list's title", [&] { m_pProgram->Click(GetControl(ID_PANE_SCENE_LIST, IDC_TREE), 30, 5); }, {}, "Option"},
    };
    for (const auto& c : cases) {
        Open("Menu\\UiOption.uit");
        c.click();
        EXPECT_EQ(GetSelection(), c.selection) << c.szCase;
        EXPECT_EQ(GetProperty("Name"), *c.szShown ? c.szShown : "no such row") << c.szCase;
    }
}

TEST_F(UiTool, ListsMarkWhatDeleteMeansAlsoAfterAClickOnTheirTitle)
{
    Start();
    const struct
    {
        UINT nMode, nPane, nTree;
        const char* szMarked;
    } cases[] = {{ID_MODE_FONT, ID_PANE_FONT_LIST, IDC_FONT_TREE, "FA_DEBUG_FOCUS"},
                 {ID_MODE_TEXTURE, ID_PANE_TEXTURE_LIST, IDC_TREE, "MenuPage.dds"}};
    for (const auto& c : cases) {
        m_pProgram->Command(c.nMode);
        const HWND hTree = GetControl(c.nPane, c.nTree);
        m_pProgram->Click(hTree, 30, 5);
        const CString strMarked = m_pProgram->Run([=] {
            const auto* pTree = static_cast<CTreeCtrl*>(CWnd::FromHandle(hTree));
            return CString(pTree->GetItemText(pTree->GetSelectedItem()));
        });
        EXPECT_EQ(strMarked, c.szMarked);
    }
}

TEST_F(UiTool, SavesInEveryMode)
{
    Start();
    const auto showFirstLook = [] {
        CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES, reinterpret_cast<WPARAM>(g_UiFontAttr.GetAttrInfo(2)));
    };
    const struct
    {
        UINT nMode;
        const char *szRow, *szValue, *szFile, *szSaved;
    } cases[] = {{ID_MODE_FONT, "Width Scale", "37", "text\\ENG\\TwUiFontAttr_ENG.txt", "scale=0.37"},
                 {ID_MODE_TEXTURE, "Name", "UV_SAVED", "Menu\\TwUiUVList.txt", "UV_SAVED"}};
    for (const auto& c : cases) {
        m_pProgram->Command(c.nMode);
        if (c.nMode == ID_MODE_FONT)
            m_pProgram->Run(showFirstLook);
        SetProperty(c.szRow, c.szValue);
        m_pProgram->Key('S', MK_CONTROL);
        EXPECT_NE(Read(c.szFile).find(c.szSaved), CString::npos) << c.szFile;
    }
}

TEST_F(UiTool, OpenGivesBackThePointer)
{
    Start();
    const HWND hBox = GetControl(ID_PANE_OPERATION_TYPE, IDC_TOOLBOX);
    Open("Menu\\UiTitle.uit");
    const RECT item = m_pProgram->Run([=] { return static_cast<CToolBox*>(CWnd::FromHandle(hBox))->GetItemRect(2); });
    m_pProgram->Click(hBox, item.left + 30, item.top + 5);
    Open("Menu\\UiOption.uit");
    ClickOn("OptionCaption2");
    EXPECT_EQ(GetProperty("Name"), "OptionCaption2");
}

TEST_F(UiTool, UndoSelectsWhatComesBackAndElseLeavesTheSelection)
{
    Start();
    Open("Menu\\UiOption.uit");
    const auto getFocus = [this] {
        return m_pProgram->Run([] { return CString(g_UiClassID.GetName(TwUiSystem::s_pFocusWnd->m_hClass)); });
    };
    for (const char* szName : {"OptionCaption1", "OptionCaption2"}) {
        ClickOn(szName);
        m_pProgram->Key(VK_RIGHT);
    }
    m_pProgram->Command(ID_EDIT_UNDO);
    EXPECT_EQ(getFocus(), "OptionCaption2");

    ClickOn("OptionCaption3", MK_SHIFT);
    m_pProgram->Command(ID_EDIT_DELETE);
    m_pProgram->Command(ID_EDIT_UNDO);
    EXPECT_EQ(GetSelection(), (Names{"OptionCaption2", "OptionCaption3"}));
    m_pProgram->Command(ID_EDIT_UNDO);
    EXPECT_EQ(GetSelection(), (Names{"OptionCaption2", "OptionCaption3"}));
    m_pProgram->Command(ID_EDIT_REDO);
    m_pProgram->Command(ID_EDIT_REDO);
    EXPECT_EQ(GetSelection(), Names());
    EXPECT_EQ(getFocus(), "Option");   // as after Delete
    m_pProgram->Answer(IDNO);          // to saving, at the end
}

TEST_F(UiTool, WhatIsEnteredHoldsForAllSelectedAlsoWhenTheFirstHasItAlready)
{
    Start();
    Open("Menu\\UiOption.uit");
    Select({"OptionCaption2"});
    SetProperty("Show", "False");
    Select({"OptionCaption1", "OptionCaption2"});
    ASSERT_EQ(GetProperty("Show"), "True");
    const RECT value =
        m_pProgram->Run([] { return static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(GetGrid()))->FindItem("Show")->GetValueRect(); });
    m_pProgram->Click(m_pProgram->Run(GetGrid), value.left + 10, value.top + 5);
    m_pProgram->Type("True");
    m_pProgram->Key(VK_RETURN);
    Select({"OptionCaption2"});
    EXPECT_EQ(GetProperty("Show"), "True");
    m_pProgram->Answer(IDNO);   // to saving, at the end
}

TEST_F(UiTool, UndoAndRedoLeaveScenesWhereTheyWere)
{
    Start();
    Open("Menu\\UiDebugMenu.uit");   // its backdrop covers the others until they are chosen
    const auto getList = [this] {
        const HWND hTree = GetControl(ID_PANE_SCENE_LIST, IDC_TREE);
        return m_pProgram->Run([=] {
            const auto* pTree = static_cast<CTreeCtrl*>(CWnd::FromHandle(hTree));
            Names names;
            for (HTREEITEM hItem = pTree->GetChildItem(pTree->GetRootItem()); hItem; hItem = pTree->GetNextSiblingItem(hItem))
                names.push_back(pTree->GetItemText(hItem));
            return names;
        });
    };
    const Names list = getList();
    for (const char* szName : {"DebugSubList", "DebugMenuList"})
        Select({szName});
    m_pProgram->Key(VK_RIGHT);
    for (const UINT nCommand : {ID_EDIT_UNDO, ID_EDIT_REDO}) {
        m_pProgram->Command(nCommand);
        EXPECT_EQ(getList(), list) << nCommand;
        ClickOn("DebugSubList");
        EXPECT_EQ(GetProperty("Name"), "DebugSubList") << nCommand;
    }
    m_pProgram->Answer(IDNO);   // to saving, at the end
}

TEST_F(UiTool, DeleteAsksBeforeASceneGoes)
{
    Start();
    Open("Menu\\UiTitle.uit");
    ClickOn("TitleButton1");
    m_pProgram->Answer(IDNO);
    for (const size_t nBoxes : {0u, 1u}) {   // pressed once too often
        m_pProgram->Key(VK_DELETE);
        EXPECT_EQ(m_pProgram->Boxes().size(), nBoxes);
    }
    EXPECT_TRUE(GetRect("TitleButton1").empty());
    EXPECT_FALSE(GetRect("TitleButton2").empty());
    m_pProgram->Key(VK_DELETE);   // Yes
    EXPECT_TRUE(GetRect("Title").empty());
    m_pProgram->Answer(IDNO);   // to saving, at the end
}

TEST_F(UiTool, CutTakesTheControlsOfAScene)
{
    Start();
    Open("Menu\\UiOption.uit");
    const auto getRects = [this] {
        return m_pProgram->Run([] {
            std::map<CString, std::vector<int>> rects;
            for (const TwUiWindow* pLayer : TwUiSystem::GetInstance()->m_windows) {
                for (const TwUiWindow* p : pLayer->m_children)
                    rects[g_UiClassID.GetName(p->m_hClass)] = {p->m_nX - pLayer->m_nX, p->m_nY - pLayer->m_nY, p->m_nWidth, p->m_nTextID,
                                                               p->m_hClass};   // by which the game finds it
            }
            return rects;
        });
    };
    m_pProgram->Run([] { Find("OptionCaption1")->SetPos(-40, 2000); });   // outside its scene
    const auto before = getRects();
    ASSERT_GT(before.size(), 3u);
    for (const std::vector<const char*>& selected : {std::vector<const char*>{"Option"}, {"OptionCaption2", "Option", "OptionCaption1"}}) {
        Select(selected);
        m_pProgram->Command(ID_EDIT_CUT);
        EXPECT_EQ(getRects().size(), 0u);
        m_pProgram->Command(ID_EDIT_COPY);   // there is nothing
        m_pProgram->Command(ID_EDIT_PASTE);
        EXPECT_EQ(getRects(), before);
    }
    Select({"Option"});
    m_pProgram->Command(ID_EDIT_COPY);   // the scene alone
    m_pProgram->Command(ID_EDIT_PASTE);
    EXPECT_EQ(getRects(), before);
    Select({"OptionCaption2", "Option"});   // the control was chosen first
    m_pProgram->Command(ID_EDIT_COPY);
    m_pProgram->Command(ID_EDIT_PASTE);
    EXPECT_EQ(m_pProgram->Run([] { return Find("Option")->m_children.size(); }), before.size());
    m_pProgram->Command(ID_EDIT_UNDO);
    m_pProgram->Run([] { Find("OptionCaption1")->m_nX = -40; });   // as in a scene whose left edge was moved
    Select({"OptionCaption1"});
    m_pProgram->Command(ID_EDIT_COPY);
    m_pProgram->Command(ID_EDIT_PASTE);
    EXPECT_EQ(getRects().size(), before.size() + 1);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
}

TEST_F(UiTool, WhatIsCutKeepsItsNumberAlsoWhenAnotherControlIsMadeBeforeItIsPasted)
{
    Start();
    Open("Menu\\UiOption.uit");
    const auto getClass = [this](const char* szName) { return m_pProgram->Run([=] { return Find(szName)->m_hClass; }); };
    const int hClass = getClass("OptionCaption1");
    const std::vector<int> place = GetRect("OptionCaption1");
    Select({"OptionCaption1"});
    m_pProgram->Command(ID_EDIT_CUT);
    MakeWindow(2, "New", {place[0], place[1]});
    m_pProgram->Command(ID_EDIT_PASTE);
    EXPECT_EQ(getClass("OptionCaption1"), hClass);
    EXPECT_NE(getClass("BT_New"), hClass);
}

TEST_F(UiTool, WhatIsCutReturnsAlsoToASceneThatTakesNoFocus)
{
    Start();
    Open("Menu\\UiDebugMenu.uit");   // it has other scenes, too
    const auto getPlace = [this] {
        return m_pProgram->Run([] {
            const TwUiWindow* pList = Find("DebugMenuList");
            return std::pair(pList->m_hClass, CString(g_UiClassID.GetName(pList->m_pParent->m_hClass)));
        });
    };
    const auto before = getPlace();
    Select({"DebugMenu"});
    SetProperty("Enable Focus", "False");
    Select({"DebugMenuList"});
    m_pProgram->Command(ID_EDIT_CUT);
    m_pProgram->Command(ID_EDIT_PASTE);
    EXPECT_EQ(getPlace(), before);
}

TEST_F(UiTool, AChangeThatBringsAControlBackIntoItsSceneCounts)
{
    Start();
    Open("Menu\\UiOption.uit");
    m_pProgram->Run([] {
        TwUiWindow* pCaption = Find("OptionCaption1");
        pCaption->m_nX = pCaption->m_pParent->m_nX;
        pCaption->m_nY = pCaption->m_pParent->m_nY - 10;   // as in a scene whose upper edge was moved
    });
    Select({"OptionCaption1"});
    SetProperty("Relative Pos X", "-5");
    EXPECT_EQ(GetProperty("Relative Pos Y"), "0");
    EXPECT_TRUE(m_pProgram->IsEnabled(ID_EDIT_UNDO));
    m_pProgram->Answer(IDNO);   // to saving, at the end
}

TEST_F(UiTool, ActualSizeLeavesTheControlsOfASceneInTheirPlaces)
{
    Start();
    Open("Menu\\UiOption.uit");
    m_pProgram->Run([] {
        TwUiWindow& scene = *Find("OptionCaption1")->m_pParent;
        const auto getPlaces = [&] {
            std::vector<std::pair<int, int>> places;
            for (const TwUiWindow* pControl : scene.m_children)
                places.emplace_back(pControl->m_nX, pControl->m_nY);
            return places;
        };
        const std::vector<std::pair<int, int>> before = getPlaces();
        const auto button = std::find_if(scene.m_children.begin(), scene.m_children.end(),
                                         [](const TwUiWindow* pControl) { return g_UiUV.HasUV(pControl->m_nUV[TwUiSTATE_ACTIVE]); });
        ASSERT_NE(button, scene.m_children.end());
        scene.m_nImageMode = (*button)->m_nImageMode;
        scene.m_nUV[TwUiSTATE_ACTIVE] = (*button)->m_nUV[TwUiSTATE_ACTIVE];
        const TwUiUV& picture = *g_UiUV.FindUV(scene.m_nUV[TwUiSTATE_ACTIVE]);
        const std::unique_ptr<CPropertySource> pProperties = MakeWindowProperties(scene);
        for (const PropertyCategory& category : pProperties->GetTable())
            for (const PropertyRow& row : category.rows)
                if (!strcmp(row.szCaption, "Actual Size"))
                    pProperties->OnButton(row.nID);
        EXPECT_EQ(scene.m_nWidth, picture.right - picture.left);
        EXPECT_LT(scene.m_nWidth, before.back().first);
        EXPECT_EQ(getPlaces(), before);
    });
    m_pProgram->Answer(IDNO);   // to saving, at the end
}

TEST_F(UiTool, DeletesASceneWithTheSceneInIt)
{
    Start();
    const auto getLayer = [](const char* szName, const char* szClass, const char* szAttached) {
        return CString("LAYER (\"") + szName + "\")\n{\nCLASSID = " + szClass + "\nSIZE = 300, 300\nATTRIBUTE = 3\nATTACH\n{\n" +
               szAttached + "}\n}\n";
    };
    WriteBytes(GetPath("Menu\\Nested.uit"),
               getLayer("Outer", "83886080", "ADDITEM = CLASSID(84934656), POS(100, 90)\n") + getLayer("Inner", "84934656", ""));
    Open("Menu\\Nested.uit");
    const auto count = [this] { return m_pProgram->Run([] { return TwUiSystem::GetInstance()->m_windows.size(); }); };
    m_pProgram->Run([] { TwUiSystem::GetInstance()->ToggleSelection(Find("Outer")); });   // and what is in it
    m_pProgram->Command(ID_EDIT_DELETE);
    EXPECT_EQ(count(), 1u);
    EXPECT_FALSE(GetRect("Inner").empty());   // it stands on its own, too
    m_pProgram->Command(ID_EDIT_UNDO);
    EXPECT_EQ(count(), 2u);
    EXPECT_EQ(m_pProgram->Run([] { return Find("Outer")->m_children.size(); }), 1u);
}

TEST_F(UiTool, LayoutsKeepWhatTheyUseOfTheTables)
{
    AddParts({"data/map", "data/TWTriggerParameter.txt", "data/TWConditionActionList_KOR.txt"});
    Start();
    GuiProgram& program = *m_pProgram;
    Open("Menu\\UiOption.uit");
    const CString strOption = Read("Menu\\UiOption.uit"), strTitle = Read("Menu\\UiTitle.uit");
    ASSERT_NE(strTitle.find("FA_TITLE"), CString::npos);
    program.Command(ID_MODE_FONT);
    const auto selectFont = [&](const char* szName) {
        program.Run([=] {
            const auto* pInfo = g_UiFontAttr.GetAttrInfo(g_UiFontAttr.GetAttrID(szName));
            CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES, reinterpret_cast<WPARAM>(pInfo));
        });
    };
    selectFont("FA_TITLE");
    for (const char* szName : {"Big title", "FA_DEFAULT"}) {   // they would break the header, and mean no look at all
        SetProperty("Attribute Name", szName);
        EXPECT_EQ(program.Boxes().size(), 1u) << szName;
        EXPECT_EQ(GetProperty("Attribute Name"), "FA_TITLE");
    }
    for (const int nAnswer : {IDNO, IDYES}) {
        program.Answer(nAnswer);
        SetProperty("Attribute Name", "FA_BIG");
        const std::vector<CString> boxes = program.Boxes();
        ASSERT_EQ(boxes.size(), 1u);
        EXPECT_NE(boxes[0].find(GetPath("Menu\\UiTitle.uit")), CString::npos) << boxes[0];
        EXPECT_EQ(GetProperty("Attribute Name"), nAnswer == IDYES ? "FA_BIG" : "FA_TITLE");
        EXPECT_EQ(Read("Menu\\UiTitle.uit") == strTitle, nAnswer == IDNO);
    }
    EXPECT_NE(Read("text\\KOR\\TwUiFontAttr_KOR.txt").find("\"FA_BIG\""), CString::npos);
    CString strRenamed = strTitle;
    for (size_t n; (n = strRenamed.find("FA_TITLE")) != CString::npos;)
        strRenamed.replace(n, strlen("FA_TITLE"), "FA_BIG");
    EXPECT_EQ(Read("Menu\\UiTitle.uit"), strRenamed);
    program.Run([] { g_UiFontAttr.AddAttr("FA_NEW", "@(reset)@(space=9)"); });   // which no layout has
    selectFont("FA_NEW");
    SetProperty("Attribute Name", "FA_OTHER");
    EXPECT_EQ(program.Boxes(), std::vector<CString>());

    // A layout that went while the question was open does not come back without its content.
    const CString strGone = GetPath("Menu\\Gone.uit");
    EXPECT_FALSE(program.Run([&] { return RenameFontInLayouts({strGone}, "FA_BIG", "FA_TITLE"); }));
    EXPECT_NE(_access(strGone.c_str(), 0), 0);

    // What is deleted is told with the layouts that show it.
    const auto find = [&](LayoutReference kind, const char* szValue) { return program.Run([=] { return FindLayouts(kind, {szValue}); }); };
    EXPECT_EQ(find(REFERENCE_TEXT, "31"), std::vector<CString>{GetPath("Menu\\UiOption.uit")});
    EXPECT_EQ(m_pProgram->Run([] { return ListUsers(REFERENCE_TEXT, {"2000"}); }), '\n' + GetPath("map\\Greyford.twtrg"));
    EXPECT_EQ(find(REFERENCE_FONT, "FA_OTHER"), std::vector<CString>{});
    program.Command(ID_MODE_TOOLBOX);
    Select({"OptionCaption2"});
    SetProperty("Defaulted Font", "FA_OTHER");   // not saved yet
    EXPECT_EQ(find(REFERENCE_FONT, "FA_OTHER"), std::vector<CString>{GetPath("Menu\\UiOption.uit")});
    EXPECT_EQ(Read("Menu\\UiOption.uit"), strOption);
}

TEST_F(UiTool, ALayoutThatAColleagueSavedIsNotReplacedUnasked)
{
    Start();
    Open("Menu\\UiOption.uit");
    const CString strTheirs = Read("Menu\\UiOption.uit") + "\n";
    WriteBytes(GetPath("Menu\\UiOption.uit"), strTheirs);
    Select({"OptionCaption2"});
    SetProperty("Width", "101");
    m_pProgram->Answer(IDNO);
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    EXPECT_EQ(Read("Menu\\UiOption.uit"), strTheirs);
    m_pProgram->Answer(IDNO);   // at the end, whether to save
}

TEST_F(UiTool, ALayoutThatItCannotReadWholeIsNotReplacedUnasked)
{
    const CString strPath = Drive("data") + "\\Menu\\UiOption.uit";
    CString strDamaged = ReadBytes(strPath);
    strDamaged.replace(strDamaged.find("BUTTON"), 6, "BUTTOM");
    WriteBytes(strPath, strDamaged);
    Start();
    Open("Menu\\UiOption.uit");
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    Select({"OptionCaption2"});
    SetProperty("Width", "101");
    m_pProgram->Answer(IDNO);
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    EXPECT_EQ(Read("Menu\\UiOption.uit"), strDamaged);
    m_pProgram->Answer(IDYES);
    m_pProgram->Command(ID_FILE_SAVE);
    SetProperty("Width", "102");
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);   // once
}

TEST_F(UiTool, UndoKeepsTheNamesThatAColleagueSaved)
{
    Start();
    Open("Menu\\UiOption.uit");
    Select({"OptionCaption2"});
    SetProperty("Width", "101");
    const CString strTable = GetPath("Menu\\TwUiClassID.txt"), strTheirs = "\nID = 822083584, TYPE = 0, Name = \"SN_Theirs\"\n";
    WriteBytes(strTable, ReadBytes(strTable) + strTheirs);
    for (const UINT nCommand : {ID_FILE_SAVE, ID_EDIT_UNDO, ID_FILE_SAVE}) {
        m_pProgram->Command(nCommand);
        EXPECT_NE(ReadBytes(strTable).find("SN_Theirs"), CString::npos);
    }
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
}

TEST_F(UiTool, NamesOfItsWindowsReturnToATableThatSomebodyPutBack)
{
    Start();
    const CString strTable = GetPath("Menu\\TwUiClassID.txt"), strOld = ReadBytes(strTable);
    MakeWindow(1, "Camp", {50, 40});
    m_pProgram->ChooseFile(GetPath("Menu\\Camp.uit").c_str());
    m_pProgram->Command(ID_FILE_SAVE);
    WriteBytes(strTable, strOld);
    Select({"SN_Camp"});
    SetProperty("Width", "123");
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_NE(ReadBytes(strTable).find("SN_Camp"), CString::npos);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
}

TEST_F(UiTool, ScenesThatTwoPeopleMakeAtOnceHaveNumbersOfTheirOwn)
{
    Start();
    const CString strTable = GetPath("Menu\\TwUiClassID.txt");
    MakeWindow(1, "Camp", {50, 40});
    MakeWindow(2, "Go", {60, 60});
    const auto getClass = [&](const char* szName) { return m_pProgram->Run([=] { return Find(szName)->m_hClass; }); };
    const int hFirst = getClass("SN_Camp");
    WriteBytes(strTable, ReadBytes(strTable) + "ID = " + std::to_string(hFirst) + ", TYPE = 0, Name = \"SN_Theirs\"\n");
    m_pProgram->ChooseFile(GetPath("Menu\\Camp.uit").c_str());
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    EXPECT_NE(ReadBytes(strTable).find("SN_Theirs"), CString::npos);
    const int hCamp = getClass("SN_Camp");
    EXPECT_NE(hCamp, hFirst);
    EXPECT_EQ(getClass("BT_Go") - hCamp, 0x1001);
    Select({"SN_Camp"});
    EXPECT_EQ(GetProperty("Name"), "SN_Camp");
    for (const UINT nCommand : {ID_EDIT_UNDO, ID_EDIT_REDO, ID_FILE_SAVE})
        m_pProgram->Command(nCommand);
    EXPECT_EQ(getClass("SN_Camp"), hCamp);
    Open("Menu\\Camp.uit");
    EXPECT_EQ(getClass("SN_Camp"), hCamp);

    // A table with a damaged line keeps back neither the layout nor what others have in it.
    const CString strDamaged = ReadBytes(strTable) + "<<<<<<< theirs\n";
    WriteBytes(strTable, strDamaged);
    Select({"SN_Camp"});
    SetProperty("Width", "123");
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    EXPECT_EQ(ReadBytes(strTable), strDamaged);
    EXPECT_NE(Read("Menu\\Camp.uit").find("SIZE = 123, "), CString::npos);
}

TEST_F(UiTool, ALookIsRenamedAlsoWhenAColleagueHasChangedTheTable)
{
    Start();
    Open("Menu\\UiTitle.uit");
    m_pProgram->Command(ID_MODE_FONT);
    const CString strTable = GetPath("text\\ENG\\TwUiFontAttr_ENG.txt"), strLayout = GetPath("Menu\\UiTitle.uit");
    WriteBytes(strTable, ReadBytes(strTable) + "ID = 900, Name = \"FA_THEIRS\", EDIT = 1\nAttr = \"@(scale=8.0,8.0)\"\n");
    WriteBytes(strLayout, ReadBytes(strLayout) + "\n");
    m_pProgram->Run([] {
        const auto* pInfo = g_UiFontAttr.GetAttrInfo(g_UiFontAttr.GetAttrID("FA_TITLE"));
        g_nCurFontAttr = pInfo->nID;
        CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES, reinterpret_cast<WPARAM>(pInfo));
    });
    m_pProgram->Answer(IDYES);
    SetProperty("Attribute Name", "FA_BIG");
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    EXPECT_EQ(GetProperty("Attribute Name"), "FA_BIG");
    for (const char* szName : {"FA_BIG", "FA_THEIRS"})
        EXPECT_NE(ReadBytes(strTable).find(szName), CString::npos) << szName;
    EXPECT_NE(ReadBytes(strLayout).find("FA_BIG"), CString::npos);

    m_pProgram->Command(ID_MODE_TOOLBOX);   // what the colleague made of the layout is still not in the open one
    m_pProgram->Run(WidenScene);
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    m_pProgram->Answer(IDNO);   // at the end, whether to save
}

TEST_F(UiTool, TablesOfTwoProgramsComeTogether)
{
    constexpr const char* languages[] = {"ENG", "KOR", "JPN"};
    constexpr int nMine = 31, nTheirs = 32, nBoth = 33;
    Start();
    Open("Menu\\UiOption.uit");
    int nText = 0, nFont = 0, nPiece = 0;
    m_pProgram->Run([&] {
        g_TextTableSet.SetText(nMine, "mine");
        nText = g_TextTableSet.FindFreeID();
        g_TextTableSet.Add(nText, "my new text", nullptr);
        nFont = g_UiFontAttr.AddAttr("FA_New", "@(scale=7.0,7.0)");
        nPiece = g_UiUV.AddUV(1, 2, 3, 4);
        TwUiWindow* pCaption = Find("OptionCaption2");
        pCaption->SetTextID(nText);
        pCaption->m_nFontAttr[0] = nFont;
        TwUiSystem::GetInstance()->m_windows[0]->m_nUV[0] = nPiece;
        CTwUiToolDoc::Get()->TakeSnapshot();
    });
    const auto getTexts = [&](const CString& strLanguage) {
        return GetPath("text\\") + strLanguage + "\\DefaultTextTable0000_" + strLanguage + ".txt";
    };
    const auto append = [](const CString& strPath, const CString& strText) { WriteBytes(strPath, ReadBytes(strPath) + strText); };
    const auto replaceText = [&](int nID, const char* szText) {
        CString strTexts = ReadBytes(getTexts("ENG"));
        const size_t nStart = strTexts.find("\n" + std::to_string(nID) + "\t") + 1;
        strTexts.replace(nStart, strTexts.find('\n', nStart) - nStart, std::to_string(nID) + "\t\"" + szText + '"');
        WriteBytes(getTexts("ENG"), strTexts);
    };
    for (const CString strLanguage : languages) {
        append(getTexts(strLanguage), std::to_string(nText) + "\t\"their new text\"\n");
        append(GetPath("text\\") + strLanguage + "\\TwUiFontAttr_" + strLanguage + ".txt",
               "ID = " + std::to_string(nFont) + ", Name = \"FA_New\", EDIT = 1\nAttr = \"@(scale=8.0,8.0)\"\n");
    }
    replaceText(nTheirs, "theirs");
    append(GetPath("Menu\\TwUiUVList.txt"), "ID = " + std::to_string(nPiece) + ", Name = \"UV_THEIRS\"\nUV = 5, 6, 7, 8\n");

    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    const int nMoved = m_pProgram->Run([] { return Find("OptionCaption2")->m_nTextID; });
    EXPECT_NE(nMoved, nText);
    const auto expectLine = [](const CString& strFile, const CString& strLine) {
        EXPECT_NE(ReadBytes(strFile).find(strLine), CString::npos) << strLine;
    };
    for (const auto& [nID, szText] : {std::pair(nMine, "mine"), {nTheirs, "theirs"}, {nText, "their new text"}, {nMoved, "my new text"}})
        expectLine(getTexts("ENG"), std::to_string(nID) + "\t\"" + szText + '"');
    expectLine(GetPath("text\\KOR\\TwUiFontAttr_KOR.txt"),
               "ID = " + std::to_string(nFont) + ", Name = \"FA_New\", EDIT = 1\nAttr = \"@(scale=8.0");
    expectLine(GetPath("text\\KOR\\TwUiFontAttr_KOR.txt"), "Name = \"FA_New_1\", EDIT = 1\nAttr = \"@(scale=7.0");
    expectLine(GetPath("Menu\\TwUiUVList.txt"), "ID = " + std::to_string(nPiece) + ", Name = \"UV_THEIRS\"\nUV = 5, 6, 7, 8");
    expectLine(GetPath("Menu\\TwUiUVList.txt"), "\nUV = 1, 2, 3, 4");
    for (const CString& strLine : {"TEXTID = " + std::to_string(nMoved), CString("\"FA_New_1\""), "UV_MODE: " + std::to_string(nPiece + 1)})
        expectLine(GetPath("Menu\\UiOption.uit"), strLine);

    // the same text: theirs stays after a no, and the screen is saved
    m_pProgram->Run([] { g_TextTableSet.SetText(nBoth, "mine, too"); });
    replaceText(nBoth, "theirs, too");
    Select({"OptionCaption2"});
    SetProperty("Width", "103");
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    expectLine(getTexts("ENG"), std::to_string(nBoth) + "\t\"theirs, too\"");
    expectLine(GetPath("Menu\\UiOption.uit"), "SIZE = 103, ");
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
}

TEST_F(UiTool, AnOlderTableThatSomebodyPutsBackRemovesNothingUnasked)
{
    const auto getPath = [&](const char* szCode) { return GetPath("text\\") + szCode + "\\DefaultTextTable0000_" + szCode + ".txt"; };
    Start();
    Open("Menu\\UiOption.uit");
    const CString strOldKorean = ReadBytes(getPath("KOR"));
    const int nCaption = m_pProgram->Run([] {
        const int nID = g_TextTableSet.FindFreeID();
        g_TextTableSet.Add(nID, "my caption", nullptr);
        Find("OptionCaption2")->SetTextID(nID);
        CTwUiToolDoc::Get()->TakeSnapshot();
        return nID;
    });
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    const int nTexts = m_pProgram->Run([] { return g_TextTableSet.GetCount(); });

    WriteBytes(getPath("KOR"), strOldKorean);   // a translator's editor still held it
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    EXPECT_EQ(GetText(TwLANGUAGE_KOR, nCaption), "my caption");
    EXPECT_NE(ReadBytes(getPath("KOR")).find("my caption"), CString::npos);

    // A table cut short, while another language has none: what somebody changed in it comes in, and nothing is lost.
    const CString strShort = "1\t\"theirs\"\n10\t\"also theirs\"\n";
    DeleteFileA(getPath("JPN").c_str());
    WriteBytes(getPath("ENG"), strShort);
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    EXPECT_EQ(GetText(TwLANGUAGE_ENG, 10), "also theirs");

    // Texts that all languages lack were removed: the user chooses.
    for (const int nAnswer : {IDNO, IDYES}) {
        EXPECT_EQ(m_pProgram->Run([] { return g_TextTableSet.GetCount(); }), nTexts);
        for (const char* szCode : {"ENG", "KOR", "JPN"}) {
            EXPECT_NE(ReadBytes(getPath(szCode)).find("my caption"), CString::npos);
            WriteBytes(getPath(szCode), strShort);
        }
        m_pProgram->Answer(nAnswer);
        m_pProgram->Command(ID_FILE_SAVE);
        EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    }
    EXPECT_LT(m_pProgram->Run([] { return g_TextTableSet.GetCount(); }), nTexts);
    EXPECT_EQ(GetText(TwLANGUAGE_ENG, nCaption), "my caption");
}

TEST_F(UiTool, OfTwoTextsWithOneNumberTheUserChoosesWhichGetsAnother)
{
    constexpr int nID = 500;
    for (const CString strLanguage : {"ENG", "KOR", "JPN"}) {   // as version control joins two people's tables
        const CString strTable = Drive("data") + "\\text\\" + strLanguage + "\\DefaultTextTable0000_" + strLanguage + ".txt";
        const CString strTheirs = strLanguage == "JPN" ? "" : "500\t\"theirs " + strLanguage + "\"\n";
        WriteBytes(strTable, ReadBytes(strTable) + "500\t\"mine " + strLanguage + "\"\n" + strTheirs);
    }
    Start(0, 1);   // says so, and a no one's answer changes nothing
    Open("Menu\\UiOption.uit");
    m_pProgram->Run([] {
        Find("OptionCaption2")->SetTextID(nID);
        CTwUiToolDoc::Get()->TakeSnapshot();
    });
    const HWND hDialog = OpenTexts();
    const HWND hList = m_pProgram->Child(hDialog, IDC_TEXT_LIST);
    m_pProgram->Run([=] {
        const int nSecond = FindListItemData(hList, -1, nID) + 1;
        static_cast<CListCtrl*>(CWnd::FromHandle(hList))->SetItemState(nSecond, LVIS_SELECTED, LVIS_SELECTED);
    });
    m_pProgram->Answer(IDNO);   // the second one
    Press(hDialog, IDC_REMOVE);
    const std::vector<CString> boxes = m_pProgram->Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    for (const char* szPart : {"mine ENG", "theirs ENG", "UiOption.uit"})
        EXPECT_NE(boxes[0].find(szPart), CString::npos) << boxes[0];
    Press(hDialog, IDOK);
    const int nNew = m_pProgram->Run([] { return Find("OptionCaption2")->m_nTextID == nID ? 0 : -1; });   // the lowest free one
    const struct
    {
        int nLanguage, nID;
        const char* szText;
    } cases[] = {{TwLANGUAGE_ENG, nID, "mine ENG"},    {TwLANGUAGE_KOR, nID, "mine KOR"},    {TwLANGUAGE_JPN, nID, "mine JPN"},
                 {TwLANGUAGE_ENG, nNew, "theirs ENG"}, {TwLANGUAGE_KOR, nNew, "theirs KOR"}, {TwLANGUAGE_JPN, nNew, "theirs ENG"}};
    for (const auto& c : cases)
        EXPECT_EQ(GetText(c.nLanguage, c.nID), c.szText) << c.nLanguage;
    m_pProgram->Answer(IDNO);
}

TEST_F(UiTool, OfTwoScenesWithOneNumberTheUserChoosesWhichGetsAnother)
{
    constexpr int nStep = 0x100000, nButton = 0x1001;
    Start();
    const CString strTable = GetPath("Menu\\TwUiClassID.txt");
    int nScene = 800 * nStep;
    for (const int nAnswer : {IDCANCEL, IDYES, IDNO}) {
        nScene += nStep;
        const CString strScene = std::to_string(nScene), strButton = std::to_string(nScene + nButton);
        CString strNames = ReadBytes(strTable), layouts[2];
        const CString names[] = {"Camp" + strScene, "Hill" + strScene};
        for (int i = 0; i < 2; ++i) {   // as version control joins two people's files
            strNames += "ID = " + strScene + ", TYPE = 0, Name = \"SN_" + names[i] + "\"\n" + "ID = " + strButton +
                        ", TYPE = 1, Name = \"BT_" + names[i] + "\"\n";
            layouts[i] = "LAYER (\"SN_" + names[i] + "\")\n{\n\tCLASSID = " + strScene + "\n\tSIZE = 200, 200\n\tATTACH\n\t{\n" +
                         "\t\tADDITEM = CLASSID(" + strButton + "), POS(5, 5)\n\t}\n\n\tBUTTON (\"BT_" + names[i] +
                         "\")\n\t{\n\t\tCLASSID = " + strButton + "\n\t\tSIZE = 50, 20\n\t}\n}\n";
            WriteBytes(GetPath("Menu\\") + names[i] + ".uit", layouts[i]);
        }
        WriteBytes(strTable, strNames);
        m_pProgram->Answer(nAnswer);
        const int nMoved = nAnswer == IDYES ? 0 : nAnswer == IDNO ? 1 : -1;
        for (int i = 0; i < 2; ++i) {
            Open(("Menu\\" + names[i] + ".uit").c_str());
            EXPECT_EQ(m_pProgram->Boxes().size(), i == 0 ? 1u : 0u);   // asked once
            m_pProgram->Run(WidenScene);
            m_pProgram->Command(ID_EDIT_UNDO);
            const std::string scene = "SN_" + names[i], button = "BT_" + names[i];
            const auto getClass = [&](const std::string& name) {
                return m_pProgram->Run([&] { return Find(name.c_str()) ? Find(name.c_str())->m_hClass : 0; });
            };
            EXPECT_EQ(getClass(scene) == nScene, i != nMoved) << nAnswer;
            EXPECT_EQ(getClass(button) - getClass(scene), nButton) << nAnswer;
            EXPECT_EQ(Read(("Menu\\" + names[i] + ".uit").c_str()) == layouts[i], i != nMoved) << nAnswer;
        }
        EXPECT_EQ(ReadBytes(strTable) == strNames, nMoved == -1) << nAnswer;
    }

    // The new number goes into a layout with a damaged line, but what the line was meant to be is still not replaced unasked.
    const CString strScene = std::to_string(nScene + nStep);
    for (const char* szName : {"Ford", "Moor"})
        WriteBytes(GetPath("Menu\\") + szName + ".uit",
                   CString("LAYER (\"SN_") + szName + "\")\n{\n\tCLASSID = " + strScene + "\n\tSIZ = 200, 200\n}\n");
    m_pProgram->Answer(IDOK);    // the line
    m_pProgram->Answer(IDYES);   // the first scene
    Open("Menu\\Ford.uit");
    EXPECT_EQ(m_pProgram->Boxes().size(), 2u);
    EXPECT_EQ(Read("Menu\\Ford.uit").find(strScene), CString::npos);
    m_pProgram->Run(WidenScene);
    m_pProgram->Answer(IDNO);
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    EXPECT_NE(Read("Menu\\Ford.uit").find("SIZ "), CString::npos);
    m_pProgram->Answer(IDNO);   // at the end, whether to save
}

TEST_F(UiTool, DragsWindowsOnTheZoomedSurface)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Open("Menu\\UiOption.uit");
    const HWND hView = View();
    program.Wheel(hView, 0, 0, 120);
    EXPECT_EQ(program.Run([] { return CTwUiToolView::Get()->GetModeView().nZoom; }), 2);
    program.Run([] { Find("OptionCaption1")->SetPos(100, 100); });
    program.Click(hView, 260, 220);   // inside, away from the corner
    program.Drag(hView, {{204, 204}, {224, 224}, {244, 264}});
    EXPECT_EQ(GetProperty("Absolute Pos X"), "120");
    EXPECT_EQ(GetProperty("Absolute Pos Y"), "130");
    program.Command(ID_EDIT_UNDO);   // the drag was one step
    EXPECT_FALSE(program.IsEnabled(ID_EDIT_UNDO));

    // What is selected goes along, and grows along.
    const auto change = [&](const char* szName, const std::vector<POINT>& path) {
        const std::vector<int> before = GetRect(szName);
        program.Drag(hView, path);
        const std::vector<int> after = GetRect(szName);
        return std::vector<int>{after[0] - before[0], after[1] - before[1], after[2] - before[2], after[3] - before[3]};
    };
    program.Run([] { Find("OptionCaption1")->SetRect(100, 100, 120, 40); });
    Select({"OptionCaption2", "OptionCaption1"});
    EXPECT_EQ(change("OptionCaption2", {{204, 204}, {224, 224}, {244, 264}}), (std::vector<int>{20, 30, 0, 0}));
    const std::vector<int> rect = GetRect("OptionCaption1");   // its right lower corner
    const POINT corner = {2 * (rect[0] + rect[2] - 3), 2 * (rect[1] + rect[3] - 3)};
    EXPECT_EQ(change("OptionCaption2", {corner, {corner.x + 10, corner.y}, {corner.x + 20, corner.y + 8}}),
              (std::vector<int>{0, 0, 10, 4}));

    // A scene that is selected with its controls moves as one, whichever of them is dragged.
    program.Run([] {
        Find("Option")->SetRect(50, 50, 600, 300);
        Find("OptionCaption1")->SetRect(100, 100, 120, 40);
        Find("OptionCaption2")->SetRect(200, 100, 120, 40);
        TwUiSystem::GetInstance()->SelectInRect(0, 0, 60, 60);
    });
    EXPECT_EQ(change("OptionCaption2", {{204, 204}, {214, 204}, {224, 204}, {234, 214}, {244, 224}}), (std::vector<int>{20, 10, 0, 0}));
    EXPECT_EQ(GetRect("OptionCaption1"), (std::vector<int>{120, 110, 120, 40}));
    EXPECT_EQ(GetRect("Option"), (std::vector<int>{70, 60, 600, 300}));
    program.Click(hView, 300, 250);   // in the middle of a control
    EXPECT_EQ(GetProperty("Name"), "OptionCaption1");

    program.Command(ID_MODE_TEXTURE);
    EXPECT_EQ(program.Run([] { return CTwUiToolView::Get()->GetModeView().nZoom; }), 1);
    program.Command(ID_MODE_TOOLBOX);
    EXPECT_EQ(program.Run([] { return CTwUiToolView::Get()->GetModeView().nZoom; }), 2);
}

TEST_F(UiTool, AHandleIsTakenAlsoWhereAnotherControlLiesOverIt)
{
    Start();
    Open("Menu\\UiOption.uit");   // the scene is selected, and a control covers it
    m_pProgram->Drag(View(), {{4, 4}, {14, 19}, {24, 34}});
    EXPECT_EQ(GetProperty("Name"), "Option");
    EXPECT_EQ(GetRect("Option"), (std::vector<int>{20, 30, 1280, 720}));
    m_pProgram->Command(ID_EDIT_UNDO);
}

TEST_F(UiTool, ANewControlBeginsEmpty)
{
    Start();
    Open("Menu\\UiOption.uit");
    const std::vector<int> place = GetRect("OptionCaption1");
    Select({"OptionCaption1"});
    EXPECT_NE(GetProperty("Text Id"), "");
    m_pProgram->Command(ID_EDIT_DELETE);
    m_pProgram->Run([] { TwUiClassIDManager::s_used.clear(); });   // so that its class is free
    MakeWindow(2, "New", {place[0], place[1]});
    EXPECT_EQ(GetProperty("Name"), "BT_New");
    EXPECT_EQ(GetProperty("Text Id"), "");
}

TEST_F(UiTool, AKeyInTheMidstOfADragEndsIt)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Open("Menu\\UiOption.uit");
    const HWND hView = View();
    const auto getX = [this] { return GetRect("OptionCaption1")[0]; };
    const auto drag = [&](int nKey) {
        const std::vector<int> rect = GetRect("OptionCaption1");
        const POINT from = {rect[0] + 2, rect[1] + 2};
        program.Press(hView, from.x, from.y);
        program.Move(hView, from.x + 20, from.y, MK_LBUTTON);
        program.Key(UINT(nKey), MK_CONTROL);
        program.Move(hView, from.x + 50, from.y, MK_LBUTTON);
        program.Release(hView, from.x + 50, from.y);
    };
    program.Run([] { Find("OptionCaption1")->SetPos(100, 100); });
    Select({"OptionCaption1"});
    SetProperty("Width", "101");
    drag('O');   // cancelled
    EXPECT_EQ(getX(), 120);
    drag('Z');
    EXPECT_EQ(getX(), 120);
    program.Command(ID_EDIT_REDO);
    EXPECT_EQ(getX(), 140);
    for (const int nX : {120, 100}) {
        program.Command(ID_EDIT_UNDO);
        EXPECT_EQ(getX(), nX);
    }
    EXPECT_EQ(GetProperty("Width"), "101");

    // an arrow key that comes up elsewhere has moved it all the same
    const HWND hTree = program.Child(program.Pane(ID_PANE_SCENE_LIST), IDC_TREE);
    program.Run([=] { SetFocus(hView); });
    program.Run([=] { PostMessage(hView, WM_KEYDOWN, VK_RIGHT, 0); });
    program.Run([=] { SetFocus(hTree); });
    EXPECT_EQ(getX(), 101);
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(getX(), 100);

    // and when a command comes while it is down
    program.Command(ID_EDIT_REDO);
    program.Run([=] { SetFocus(hView); });
    program.Run([=] { PostMessage(hView, WM_KEYDOWN, VK_RIGHT, 0); });
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(getX(), 101);
    program.Run([=] { PostMessage(hView, WM_KEYUP, VK_RIGHT, 0); });
    program.Command(ID_EDIT_REDO);
    EXPECT_EQ(getX(), 102);
}

TEST_F(UiTool, SaveMakesTheHeadersThatAreMissing)
{
    Start();
    for (const char* szHeader : {"Menu\\TwUiUVID.h", "text\\TwUiFontAttrID.h", "text\\DefaultTextTableDefine.h"})
        DeleteFileA(GetPath(szHeader).c_str());   // the start folder has them once somebody saved there
    m_pProgram->Command(ID_FILE_SAVE);            // nothing was changed
    EXPECT_NE(Read("Menu\\TwUiUVID.h").find("#define UV_"), CString::npos);
    EXPECT_NE(Read("text\\TwUiFontAttrID.h").find("#define FA_TITLE "), CString::npos);
    EXPECT_NE(Read("text\\DefaultTextTableDefine.h").find("#define TXT_GAME "), CString::npos);
    Open("Menu\\UiOption.uit");
    Select({"OptionCaption1"});
    SetProperty("Width", "101");
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_NE(Read("Menu\\TwUiControlID.h").find("#define OptionCaption1 "), CString::npos);

    constexpr const char* tables[] = {"Menu\\TwUiClassID.txt", "Menu\\TwUiUVList.txt", "text\\KOR\\DefaultTextTable0000_KOR.txt"};
    std::vector<CString> texts;
    for (const char* szTable : tables) {   // somebody took them away
        texts.push_back(Read(szTable));
        DeleteFileA(GetPath(szTable).c_str());
    }
    SetProperty("Width", "102");
    m_pProgram->Command(ID_FILE_SAVE);
    for (size_t i = 0; i < texts.size(); ++i)
        EXPECT_FALSE(texts[i].empty() || Read(tables[i]).empty()) << tables[i];

    for (const char* szTable : tables)   // or a copy broke off
        WriteBytes(GetPath(szTable), "");
    SetProperty("Width", "103");
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    for (size_t i = 0; i < texts.size(); ++i)
        EXPECT_EQ(Read(tables[i]), texts[i]) << tables[i];

    DeleteFileA(GetPath("Menu\\UiOption.uit").c_str());   // nor is the layout itself forgotten
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_NE(Read("Menu\\UiOption.uit"), "");
}

TEST_F(UiTool, UndoTakesBackWhatIsBeingTyped)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Open("Menu\\UiOption.uit");
    Select({"OptionCaption1"});
    SetProperty("Width", "101");
    const HWND hGrid = program.Run([] { return GetGrid(); });
    const RECT value =
        program.Run([=] { return static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(hGrid))->FindItem("Width")->GetValueRect(); });
    program.Click(hGrid, value.left + 5, value.top + 5);
    program.Type("7");
    program.Command(ID_EDIT_UNDO);   // from the menu: the key belongs to the field
    EXPECT_EQ(GetRect("OptionCaption1")[2], 101);
}

TEST_F(UiTool, TheArrowsOfANumberStepWhatIsTyped)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Open("Menu\\UiOption.uit");
    const HWND hGrid = program.Run([] { return GetGrid(); });
    const auto typeAndStep = [&](const char* szCaption, const char* szTyped) {
        const RECT value =
            program.Run([=] { return static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(hGrid))->FindItem(szCaption)->GetValueRect(); });
        program.Click(hGrid, value.left + 5, value.top + 5);
        program.Type(szTyped);
        const HWND hArrows = program.Run([=] {
            HWND h = GetWindow(hGrid, GW_CHILD);
            while (GetWindowClass(h) != CLASS_SPIN || !IsWindowVisible(h))
                h = GetWindow(h, GW_HWNDNEXT);
            return h;
        });
        program.Click(hArrows, 5, 3);
    };
    Select({"OptionCaption1"});
    typeAndStep("Width", "120");
    EXPECT_EQ(GetProperty("Width"), "121");
    program.Type("90");   // anew
    program.Key(VK_RETURN);
    EXPECT_EQ(GetProperty("Width"), "90");

    Select({"OptionValue1"});
    typeAndStep("Min Range", "5");
    EXPECT_EQ(program.Boxes().size(), 1u) << "the greatest value is 1";
}

TEST_F(UiTool, CutsPiecesOutOfATexture)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const auto isClosed = [&](UINT nPane) { return program.Run([=] { return CMainFrame::Get()->GetPaneManager()->IsPaneClosed(nPane); }); };
    EXPECT_FALSE(isClosed(ID_PANE_SCENE_LIST));
    program.Command(ID_MODE_TEXTURE);
    EXPECT_TRUE(isClosed(ID_PANE_SCENE_LIST));
    EXPECT_FALSE(isClosed(ID_PANE_TEXTURE_LIST));
    const HWND hBox = program.Child(program.Pane(ID_PANE_OPERATION_TYPE), IDC_TOOLBOX);
    const auto clickItem = [&](int nItem) {
        const RECT item = program.Run([=] { return static_cast<CToolBox*>(CWnd::FromHandle(hBox))->GetItemRect(nItem); });
        program.Click(hBox, item.left + 30, item.top + 5);
    };
    WriteBytes(GetPath("Interface\\Torn.dds"), "no picture");
    for (const auto& [szFile, nOwn, szReason] : {std::tuple("Torn.dds", IDNO, "Torn.dds there is a problem"),
                                                 {"MenuPage.dds", IDNO, "becoming the Load already"},
                                                 {"MenuPage.dds", IDYES, "Every language would show this picture"}}) {
        program.ChooseFile(GetPath((CString("Interface\\") + szFile).c_str()).c_str());
        program.Answer(nOwn);   // whether each language has its own
        clickItem(2);
        const std::vector<CString> boxes = program.Boxes();
        ASSERT_EQ(boxes.size(), 2u) << szFile;
        EXPECT_NE(boxes[1].find(szReason), CString::npos) << boxes[1];
    }
    clickItem(4);
    program.Drag(View(), {{30, 20}, {20, 10}, {-9, -9}});   // beyond the page
    EXPECT_EQ(GetProperty("U1"), "0");
    EXPECT_EQ(GetProperty("V1"), "0");
    program.Drag(View(), {{30, 20}, {50, 50}, {90, 60}});
    EXPECT_EQ(GetProperty("Width"), "60");
    SetProperty("U1", "95");   // beyond the other edge
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"The U1 grows, or the U2 compared to."});
    EXPECT_EQ(GetProperty("U1"), "89");
    SetProperty("Name", "UV_CORNER");
    program.Run([] { g_UiUV.Save(); });
    EXPECT_NE(Read("Menu\\TwUiUVID.h").find("#define UV_CORNER "), CString::npos);
    EXPECT_NE(Read("Menu\\TwUiUVList.txt").find("UV = 89, 20, 90, 60"), CString::npos);

    const POINT height = program.Run([] {
        auto* pGrid = static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(GetGrid()));
        pGrid->EnsureVisible(pGrid->FindItem("Height"));
        return Middle(pGrid->FindItem("Height")->GetValueRect());
    });
    program.Click(GetGrid(), height.x, height.y);
    program.Run([] { SetWindowTextA(GetFocus(), "33"); });
    clickItem(1);   // "Save UV", without Return
    EXPECT_TRUE(program.WaitFor([&] { return Read("Menu\\TwUiUVList.txt").find("UV = 89, 20, 90, 53") != CString::npos; }));
}

TEST_F(UiTool, ATextureKeepsItsPiecesWhenItsPictureIsCopiedIntoTheData)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const CString strOutside = program.GetFolder() + "\\Sign.dds", strInside = GetPath("Interface\\Sign.dds");
    WriteBytes(strOutside, ReadBytes(GetPath("Interface\\TestInterface.dds")));
    program.Command(ID_MODE_TEXTURE);
    const HWND hBox = program.Child(program.Pane(ID_PANE_OPERATION_TYPE), IDC_TOOLBOX);
    const auto clickItem = [&](int nItem) {
        const RECT item = program.Run([=] { return static_cast<CToolBox*>(CWnd::FromHandle(hBox))->GetItemRect(nItem); });
        program.Click(hBox, item.left + 30, item.top + 5);
    };
    const auto add = [&](const CString& strFile) {
        program.ChooseFile(strFile.c_str());
        program.Answer(IDNO);   // the same picture in all languages
        clickItem(2);
        return program.Boxes().size() - 1;   // beside that question
    };
    EXPECT_EQ(add(strOutside), 1u);   // "Copy it to ..."
    clickItem(4);
    program.Drag(View(), {{10, 20}, {30, 40}, {50, 60}});
    WriteBytes(strInside, ReadBytes(strOutside));
    EXPECT_EQ(add(strInside), 0u);
    clickItem(1);
    EXPECT_TRUE(program.WaitFor([&] { return Read("Menu\\TwUiUVList.txt").find("\"Interface\\Sign.dds\"") != CString::npos; }));
    EXPECT_NE(Read("Menu\\TwUiUVList.txt").find("UV = 10, 20, 50, 60"), CString::npos);
}

TEST_F(UiTool, ChoosesThePieceThatIsMarked)
{
    Start();
    Open("Menu\\UiTitle.uit");
    const struct
    {
        const char* szCase;
        std::function<void(HWND hList)> choose;
        const char* szPiece;
    } cases[] = {
        {"nothing", [](HWND) {}, "UV_BUTTON_FOCUS"},
        {"Down", [&](HWND hList) { m_pProgram->Run([=] { SetFocus(hList); }), m_pProgram->Key(VK_DOWN); }, "UV_BUTTON"},
        {"a click, then Down",
         [&](HWND hList) {
             const RECT row = m_pProgram->Run([=] { return GetListSubItemRect(hList, 1, 1); });
             m_pProgram->Click(hList, row.left + 5, row.top + 5);
             m_pProgram->Key(VK_DOWN);
         },
         "UV_BUTTON_DISABLED"},
        {"a search", [&](HWND) { m_pProgram->Type("slider"); }, "UV_SLIDER_BASE"},
    };
    for (const auto& c : cases) {
        Select({"TitleButton1"});
        const POINT button = m_pProgram->Run([] {
            auto* pGrid = static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(GetGrid()));
            CXTPPropertyGridItem* pItem = pGrid->FindItem("Select UV");
            pItem->GetParentItem()->Expand();
            pItem->Select();
            pGrid->EnsureVisible(pItem);
            const RECT rect = pGrid->GetItemRect(pItem);
            return POINT{rect.right - 5, rect.top + 5};
        });
        m_pProgram->Click(GetGrid(), button.x, button.y);
        const HWND hDialog = m_pProgram->Top("Dialog");
        c.choose(m_pProgram->Child(hDialog, IDC_LIST));
        m_pProgram->Key(VK_RETURN);
        EXPECT_EQ(GetProperty("Select UV"), c.szPiece) << c.szCase;
        m_pProgram->Run([] { CTwUiToolDoc::Get()->Undo(); });
    }
}

TEST_F(UiTool, SelectsThePieceAfterARemovedOne)
{
    Start();
    m_pProgram->Command(ID_MODE_TEXTURE);
    const HWND hList = GetControl(ID_PANE_UV_LIST, IDC_LIST);
    const RECT row = m_pProgram->Run([=] {
        EnsureListItemVisible(hList, 3);
        return GetListSubItemRect(hList, 3, 1);
    });
    m_pProgram->Click(hList, row.left + 5, row.top + 5);
    m_pProgram->Answer(IDYES);
    m_pProgram->Key(VK_DELETE);
    EXPECT_EQ(m_pProgram->Run([=] { return GetListNextItem(hList, -1, LVNI_SELECTED); }), 3);
    EXPECT_EQ(GetProperty("ID"), m_pProgram->Run([=] { return GetListItemText(hList, 3, 0); }));
}

TEST_F(UiTool, AClickBelowThePiecesSelectsNone)
{
    Start();
    m_pProgram->Run([] {
        const auto& pieces = *g_UiUV.GetUVList(g_UiUV.GetTextureIDByIndex(0));
        while (pieces.size() > 3)   // the list has room below
            g_UiUV.DeleteUV(pieces.back().nID);
    });
    m_pProgram->Command(ID_MODE_TEXTURE);
    EXPECT_NE(GetProperty("U1"), "no such row");
    const HWND hList = GetControl(ID_PANE_UV_LIST, IDC_LIST);
    const RECT last = m_pProgram->Run([=] { return GetListSubItemRect(hList, 2, 1); });
    m_pProgram->Click(hList, last.left + 5, last.bottom + 20);
    EXPECT_EQ(GetProperty("U1"), "no such row");
}

TEST_F(UiTool, EditsTheTextsOfOneLanguage)
{
    Start(TwLANGUAGE_KOR);
    GuiProgram& program = *m_pProgram;
    Open("Menu\\UiOption.uit");
    const auto edit = [&](const char* szFind, const char* szText, int nButton) {
        program.Run([] { CMainFrame::Get()->PostMessage(WM_COMMAND, ID_TEXT_TABLE); });
        const HWND hDialog = program.Top("Text Table");
        const HWND hList = program.Child(hDialog, IDC_TEXT_LIST);
        EXPECT_FALSE(program.Run([=] { return IsWindowEnabled(GetDlgItem(hDialog, IDC_NEW)); }));
        const HWND hFind = program.Child(hDialog, IDC_FIND);
        program.Run([=] { SetWindowTextA(hFind, szFind); });
        ASSERT_EQ(program.Run([=] { return GetListItemCount(hList); }), 1);
        const RECT cell = program.Run([=] { return GetListSubItemRect(hList, 0, 1); });
        program.DoubleClick(hList, cell.left + 10, cell.top + 5);
        program.Type(szText);
        program.Key(VK_RETURN);
        EXPECT_EQ(program.Run([=] { return GetListItemText(hList, 0, 1); }), szText);
        program.Answer(IDYES);   // to leave without the changes
        Press(hDialog, nButton);
    };
    edit("자막", "덧말", IDOK);
    edit("덧말", "글", IDCANCEL);   // taken back
    EXPECT_EQ(program.Run([] { return CString(Find("OptionCaption2")->m_pszText); }), "덧말");
    WriteBytes(GetPath("text\\DefaultTextTableDefine.h"), "made in English");
    program.Run([] { g_TextTableSet.Save(0); });
    EXPECT_NE(Read("text\\KOR\\DefaultTextTable0000_KOR.txt").find("31\t\"덧말\""), CString::npos);
    EXPECT_NE(Read("text\\ENG\\DefaultTextTable0000_ENG.txt").find("31\t\"Subtitles\""), CString::npos);
    EXPECT_EQ(Read("text\\DefaultTextTableDefine.h"), "made in English");
}

TEST_F(UiTool, ATypedTextStaysInItsRowWhenTheListScrolls)
{
    Start();
    const HWND hDialog = OpenTexts(), hList = m_pProgram->Child(hDialog, IDC_TEXT_LIST);
    const RECT cell = m_pProgram->Run([=] { return GetListSubItemRect(hList, 2, 1); });
    const RECT header = m_pProgram->Run([=] { return GetListHeaderRect(hList, -1); });
    m_pProgram->DoubleClick(hList, cell.left + 10, cell.top + 5);
    m_pProgram->Type("mine");
    m_pProgram->Click(hList, header.right + 5, 350);   // the scroll bar
    EXPECT_LT(m_pProgram->Run([=] { return GetListSubItemRect(hList, 2, 1).top; }), 0);
    EXPECT_EQ(m_pProgram->Run([=] { return GetListItemText(hList, 2, 1); }), "mine");
    m_pProgram->Answer(IDYES);   // to leave without the changes
    Press(hDialog, IDCANCEL);
}

TEST_F(UiTool, SelectsTheTextAfterARemovedOne)
{
    Start();
    const HWND hDialog = OpenTexts(), hList = m_pProgram->Child(hDialog, IDC_TEXT_LIST);
    const RECT row = m_pProgram->Run([=] { return GetListItemRect(hList, 3); });
    m_pProgram->Click(hList, row.left + 5, row.top + 5);
    for (const bool bKey : {true, false}) {
        const int nCount = m_pProgram->Run([=] { return GetListItemCount(hList); });
        m_pProgram->Answer(IDYES);
        bKey ? m_pProgram->Key(VK_DELETE) : Press(hDialog, IDC_REMOVE);
        EXPECT_EQ(m_pProgram->Run([=] { return GetListItemCount(hList); }), nCount - 1);
        EXPECT_EQ(m_pProgram->Run([=] { return GetListNextItem(hList, -1, LVNI_SELECTED); }), 3);
    }
    m_pProgram->Answer(IDYES);   // to leave without the changes
    Press(hDialog, IDCANCEL);
}

TEST_F(UiTool, RemovesATextThatWasSearchedFor)
{
    constexpr int nID = 31;
    Start();
    const HWND hDialog = OpenTexts();
    const HWND hFind = m_pProgram->Child(hDialog, IDC_FIND);
    m_pProgram->Run([=] { SetWindowTextA(hFind, "Subtitles"); });
    m_pProgram->Answer(IDYES);
    Press(hDialog, IDC_REMOVE);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    Press(hDialog, IDOK);   // the list is empty now
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    EXPECT_FALSE(m_pProgram->Run([=] { return IsWindow(hDialog) || g_TextTableSet.HasID(nID); }));
}

TEST_F(UiTool, SaysWhichFileItCannotReadOrWrite)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Open("Menu\\UiTitle.uit");
    std::ofstream(ToLinuxPath(GetPath("Menu\\Broken.uit").c_str())) << "LAYER ( 5 }{ nothing";
    const CString strTitle = Title();
    for (const char* szFile : {"Menu\\Missing.uit", "Menu\\Broken.uit"}) {
        Open(szFile);
        const std::vector<CString> boxes = program.Boxes();
        ASSERT_EQ(boxes.size(), 1u) << szFile;
        EXPECT_EQ(boxes[0].find(GetPath(szFile)), 0u) << boxes[0];
        EXPECT_EQ(Title(), strTitle);   // what was shown stays
    }
    Select({program.Run([] { return g_UiClassID.GetName(TwUiSystem::GetInstance()->m_windows.front()->m_hClass); })});
    SetProperty("Show", "False");
    const CString strOld = Read("Menu\\UiTitle.uit");
    SetFileAttributesA(GetPath("Menu\\UiTitle.uit").c_str(), FILE_ATTRIBUTE_READONLY);
    program.Command(ID_FILE_SAVE);
    const std::vector<CString> boxes = program.Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].find(GetPath("Menu\\UiTitle.uit") + "\nThe file cannot be saved.\n"), 0u) << boxes[0];
    EXPECT_EQ(Read("Menu\\UiTitle.uit"), strOld);
    EXPECT_EQ(Title(), strTitle + "*");
    program.Answer(IDCANCEL);
    program.Command(ID_FILE_NEW);
    EXPECT_EQ(Title(), strTitle + "*");   // cancelled
    SetFileAttributesA(GetPath("Menu\\UiTitle.uit").c_str(), FILE_ATTRIBUTE_NORMAL);
    program.Answer(IDYES);
    program.Command(ID_FILE_NEW);
    EXPECT_EQ(Title(), "TwUiTool - *.uit");
    EXPECT_NE(Read("Menu\\UiTitle.uit"), strOld);
}

TEST_F(UiTool, LeavesTablesAloneThatItCannotRead)
{
    constexpr const char* tables[] = {"Menu\\TwUiClassID.txt", "Menu\\TwUiUVList.txt", "text\\ENG\\TwUiFontAttr_ENG.txt",
                                      "text\\KOR\\DefaultTextTable0000_KOR.txt"};
    std::vector<CString> torn;
    for (const CString strTable : tables) {
        const CString strPath = Drive("data") + '\\' + strTable;
        CString strText = ReadBytes(strPath);
        strText.erase(strText.find('"', strText.size() / 2), 1);
        WriteBytes(strPath, strText);
        torn.push_back(strText);
    }
    Start(0, std::size(tables));   // each is told
    m_pProgram->Run([] {
        g_UiUV.AddUV(1, 1, 2, 2);
        g_TextTableSet.SetText(31, "new");
    });
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);   // whether to replace them: No
    for (size_t i = 0; i < torn.size(); ++i)
        EXPECT_EQ(Read(tables[i]), torn[i]) << tables[i];
    m_pProgram->Answer(IDNO);
    m_pProgram->Answer(IDYES);   // closes without them
}

TEST_F(UiTool, PicturesShowAsTheyAreNow)
{
    const auto change = [this] { WriteBytes(GetPath("Interface\\MenuPage.dds"), ReadBytes(GetPath("Interface\\TestInterface.dds"))); };
    const auto open = [this] {
        Open("Menu\\UiTitle.uit");
        return GetColors(View());
    };
    ExpectFilesAreReadAnew(
        [this] {
            m_pProgram.reset();
            Start();
        },
        change, open);
}

TEST_F(UiTool, ShowsNoPictureForAnotherOfItsName)
{
    constexpr UINT nImageMode = 13, nFileName = 39;
    Start();
    GuiProgram& program = *m_pProgram;
    for (const auto& [szFolder, szPicture, szName] : {std::tuple("A", "MenuPage.dds", "Logo.dds"),
                                                      {"B", "TestInterface.dds", "Logo.dds"},
                                                      {"B", "TestInterface.dds", "MenuPage.dds"}}) {
        std::filesystem::create_directory(ToLinuxPath((GetPath("Interface\\") + szFolder).c_str()));
        WriteBytes(GetPath("Interface\\") + szFolder + '\\' + szName, ReadBytes(GetPath("Interface\\") + szPicture));
    }
    WriteBytes(GetPath("Logo.dds"), ReadBytes(GetPath("Interface\\TestInterface.dds")));
    const auto choose = [&](const char* szFile) {
        program.Answer(IDNO);   // the same picture in all languages
        program.ChooseFile(GetPath(szFile).c_str());
        program.Run([&] { static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(GetGrid()))->FindItem(nFileName)->OnInplaceButtonDown(); });
        return program.Boxes().size() - 1;   // beside that question
    };
    const auto isShown = [&](int nWidth) {
        return program.Run([=] {
            const auto* pImage = static_cast<const TwUiImageCtrl*>(TwUiSystem::GetInstance()->m_windows.at(0)->m_children.at(0));
            return Kernel().GetTextureInfo(pImage->m_nTexture).nWidth == nWidth;
        });
    };
    const auto setMode = [&](const char* szMode) {
        program.Run([=] { static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(GetGrid()))->FindItem(nImageMode)->OnValueChanged(szMode); });
    };
    const struct
    {
        const char *szLayout, *szPicture;
        int nWidth;
    } layouts[] = {
        {"Menu\\A.uit", "Interface\\A\\Logo.dds", 1024}, {"Menu\\B.uit", "Interface\\B\\Logo.dds", 512}, {"Menu\\C.uit", "Logo.dds", 512}};
    for (const auto& layout : layouts) {
        program.Command(ID_FILE_NEW);
        MakeWindow(1, "Camp", {50, 40});
        MakeWindow(5, "Logo", {60, 60});
        setMode("File");
        EXPECT_EQ(choose("Interface\\B\\MenuPage.dds"), 1u);   // the name of a page
        EXPECT_EQ(GetProperty("Filename"), "");
        EXPECT_EQ(choose(layout.szPicture), 0u);
        program.ChooseFile(GetPath(layout.szLayout).c_str());
        program.Command(ID_FILE_SAVE);
    }
    for (const auto& layout : layouts) {
        Open(layout.szLayout);
        EXPECT_TRUE(isShown(layout.nWidth)) << layout.szLayout;
    }
    Select({"IM_Logo_1"});
    setMode("Default");   // keeps the picture for later
    program.Command(ID_FILE_SAVE);
    Open(layouts[1].szLayout);
    Select({"IM_Logo_1"});
    setMode("File");
    program.Command(ID_FILE_SAVE);
    EXPECT_TRUE(isShown(layouts[1].nWidth));
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
    Select({"IM_Logo_1"});
    EXPECT_EQ(choose(layouts[0].szPicture), 0u);   // in the place of the one of that name
    EXPECT_TRUE(isShown(layouts[0].nWidth));
    program.Command(ID_EDIT_UNDO);
    EXPECT_TRUE(isShown(layouts[1].nWidth));
    Select({"IM_Logo_1"});
    program.Command(ID_EDIT_COPY);
    Open(layouts[0].szLayout);   // while the clipboard has the other picture
    EXPECT_EQ(program.Boxes().size(), 1u);
}

TEST_F(UiTool, TellsOfPicturesThatALayoutDoesNotFind)
{
    constexpr UINT nImageMode = 13, nFileName = 39;
    Start();
    GuiProgram& program = *m_pProgram;
    std::string folder = ToLinuxPath(GetPath("Interface").c_str()) + '/';
    for (int i = 0; i < 32; ++i)
        folder += "\xE0\xB8\x81";   // a Thai letter, which takes 8 bytes in a path
    std::filesystem::create_directory(folder);
    std::filesystem::copy_file(ToLinuxPath(GetPath("Interface\\MenuPage.dds").c_str()), folder + "/Logo.dds");
    program.Command(ID_FILE_NEW);
    MakeWindow(1, "Camp", {50, 40});
    MakeWindow(5, "Logo", {60, 60});
    program.Run([] { static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(GetGrid()))->FindItem(nImageMode)->OnValueChanged("File"); });
    const std::string outside = ToLinuxPath(program.GetFolder().c_str()) + "/Logo.dds";
    const std::string other = ToLinuxPath(program.GetFolder().c_str()) + "/other/data/Interface";
    std::filesystem::create_directories(other);
    std::filesystem::copy_file(folder + "/Logo.dds", outside);
    std::filesystem::copy_file(folder + "/Logo.dds", other + "/MenuPage.dds");   // this program has one of that name, too
    const struct
    {
        std::string file;
        const char* szWarning;
        bool bTaken;
    } cases[] = {{folder + "/Logo.dds", "too long", false}, {other + "/MenuPage.dds", "another folder", false}, {outside, "outside", true}};
    for (const auto& c : cases) {
        program.Answer(IDNO);   // the same picture in all languages
        program.ChooseFile(ToDrivePath(c.file).c_str());
        program.Run([] { static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(GetGrid()))->FindItem(nFileName)->OnInplaceButtonDown(); });
        const std::vector<CString> boxes = program.Boxes();
        ASSERT_EQ(boxes.size(), 2u);
        EXPECT_NE(boxes[1].find(c.szWarning), CString::npos) << boxes[1];
        EXPECT_EQ(GetProperty("Filename").empty(), !c.bTaken) << c.file;
    }
    program.Answer(IDNO);   // to saving, at the end
}

TEST_F(UiTool, OpeningAndClosingChangesNoFile)
{
    Start();
    Open("Menu\\UiOption.uit");   // keeps its tokens beside it
    ExpectFolderStays([&] {
        Open("Menu\\UiOption.uit");
        for (const UINT nMode : {ID_MODE_FONT, ID_MODE_TEXTURE, ID_MODE_TOOLBOX})
            m_pProgram->Command(nMode);
    });
}

TEST_F(UiTool, NoSaveLosesWork)
{
    Start();
    Open("Menu\\UiTitle.uit");
    int n = 0;
    const auto change = [&] {
        const CString strName = "Title" + std::to_string(++n);
        m_pProgram->Run([&] {
            TwUiWindow& window = *TwUiSystem::GetInstance()->m_windows.front();
            window.SetPos(n, n);
            g_UiClassID.SetName(window.m_hClass, strName.c_str());
            for (const int nLanguage : {TwLANGUAGE_KOR, TwLANGUAGE_JPN, TwLANGUAGE_ENG}) {
                g_Language.SetLanguage(nLanguage);
                g_TextTableSet.SetText(31, strName.c_str());
            }
            CTwUiToolDoc::Get()->TakeSnapshot();
        });
    };
    std::vector<std::string> files = {"data/Menu/UiTitle.uit", "data/Menu/TwUiClassID.txt", "data/Menu/TwUiControlID.h"};
    for (const std::string code : {"ENG", "KOR", "JPN"})
        files.push_back("data/text/" + code + "/DefaultTextTable0000_" + code + ".txt");
    ExpectWholeSaves(*m_pProgram, files, change, [&] { m_pProgram->Command(ID_FILE_SAVE); });
}

TEST_F(UiTool, CompletesASaveThatWasCutShortWhenItStarts)
{
    const std::string written = Linux("written"), table = Linux("table");
    std::ofstream(written) << "new";
    SaveDiary().Write({{written, table}});
    Start();
    EXPECT_TRUE(std::filesystem::exists(table));
}

TEST_F(UiTool, SavesTextsBeforeItsWindowGoes)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const CString strText(1000, 'x');   // none is cut
    program.Run([&] { g_TextTableSet.SetText(31, strText.c_str()); });
    const CString strFile = GetPath("text\\ENG\\DefaultTextTable0000_ENG.txt");
    SetFileAttributesA(strFile.c_str(), FILE_ATTRIBUTE_READONLY);
    const auto close = [&] { program.Run([] { AfxGetMainWnd()->PostMessage(WM_CLOSE); }); };
    close();
    const std::vector<CString> boxes = program.Boxes();
    ASSERT_EQ(boxes.size(), 2u);   // the second asks whether to close nevertheless: No
    EXPECT_EQ(boxes[0].find(strFile), 0u) << boxes[0];
    SetFileAttributesA(strFile.c_str(), FILE_ATTRIBUTE_NORMAL);
    close();
    EXPECT_TRUE(program.WaitForEnd());
    EXPECT_NE(ReadBytes(strFile).find(strText), CString::npos);
}

TEST_F(UiTool, KnowsWhatIsSavedAlsoAfterUndo)
{
    Start();
    const auto isModified = [this] { return m_pProgram->Run([] { return CTwUiToolDoc::Get()->IsModified(); }); };
    Open("Menu\\UiOption.uit");
    Select({"OptionCaption1"});
    SetProperty("Width", "101");
    m_pProgram->Command(ID_FILE_SAVE);
    m_pProgram->Command(ID_EDIT_UNDO);
    EXPECT_TRUE(isModified());
    Select({"OptionCaption1"});
    SetProperty("Width", "103");   // as many steps as when it was saved, but others
    EXPECT_TRUE(isModified());
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_FALSE(isModified());
    EXPECT_NE(Read("Menu\\UiOption.uit").find("SIZE = 103, "), CString::npos);
    Select({"OptionCaption1"});
    SetProperty("Width", "104");
    m_pProgram->ChooseFile(GetPath("Menu\\UiOption.uit").c_str());
    m_pProgram->Command(ID_FILE_SAVE_AS);   // over the open one
    EXPECT_FALSE(isModified());
    m_pProgram->Command(ID_EDIT_UNDO);
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_NE(Read("Menu\\UiOption.uit").find("SIZE = 103, "), CString::npos);

    m_pProgram->Run([] {
        for (size_t i = 0; i < CTwUiToolDoc::MAX_SNAPSHOTS + 10; ++i)   // more than Undo keeps
            WidenScene();
    });
    int nUndone = 0;
    for (; m_pProgram->IsEnabled(ID_EDIT_UNDO); ++nUndone)
        m_pProgram->Run([] { CTwUiToolDoc::Get()->Undo(); });
    EXPECT_EQ(nUndone, int(CTwUiToolDoc::MAX_SNAPSHOTS) - 1);
    EXPECT_TRUE(isModified());
    m_pProgram->Answer(IDNO);
}

TEST_F(UiTool, TheButtonsOfTheSceneListMoveAllThatIsSelected)
{
    Start();
    const struct
    {
        std::vector<const char*> selection;
        int nButton;
        const char* szOrder;   // the ends of the names
    } cases[] = {
        {{"TitleButton2", "TitleButton3"}, IDC_TOP, "23ee145"},  {{"TitleButton1", "TitleButton3"}, IDC_BOTTOM, "ee24513"},
        {{"TitleButton2", "TitleButton4"}, IDC_UP, "ee21435"},   {{"TitleButton1", "TitleButton2"}, IDC_DOWN, "ee31245"},
        {{"TitleButton4", "TitleButton5"}, IDC_DOWN, "ee12345"}, {{"TitleButton3"}, IDC_UP, "ee13245"},
    };
    for (const auto& c : cases) {
        Open("Menu\\UiTitle.uit");
        Select(c.selection);
        m_pProgram->Click(GetControl(ID_PANE_SCENE_LIST, c.nButton), 10, 10);
        const std::string order = m_pProgram->Run([] {
            std::string ends;
            for (const TwUiWindow* p : TwUiSystem::GetInstance()->m_windows[0]->m_children)
                ends += CString(g_UiClassID.GetName(p->m_hClass)).back();
            return ends;
        });
        EXPECT_EQ(order, c.szOrder) << c.nButton;
        EXPECT_EQ(m_pProgram->IsEnabled(ID_EDIT_UNDO), order != "ee12345") << c.szOrder;
        m_pProgram->Answer(IDNO);   // to saving
    }
}

TEST_F(UiTool, WhatCannotMoveIsNoChange)
{
    Start();
    MakeWindow(1, "Camp", {50, 40});
    MakeWindow(2, "Go", {60, 60});
    SetProperty("Relative Pos X", "0");
    m_pProgram->Command(ID_CENTER_VERTICAL);
    const int y = GetRect("BT_Go")[1] + 3;
    m_pProgram->ChooseFile(GetPath("Menu\\Camp.uit").c_str());
    m_pProgram->Command(ID_FILE_SAVE);
    const std::vector<std::function<void()>> gestures = {[&] { m_pProgram->Key(VK_LEFT); },
                                                         [&] {
                                                             m_pProgram->Drag(View(), {{53, y}, {50, y}, {45, y}});
                                                         },
                                                         [&] {
                                                             m_pProgram->Drag(View(), {{53, y}, {70, y + 9}, {53, y}});
                                                         },
                                                         [&] { m_pProgram->Command(ID_CENTER_VERTICAL); }};
    for (const auto& gesture : gestures) {
        gesture();
        EXPECT_EQ(GetRect("BT_Go")[0], 50);
        EXPECT_FALSE(m_pProgram->Run([] { return CTwUiToolDoc::Get()->IsModified(); }));
    }
    const HWND hView = View();
    for (const UINT nMessage : {WM_KEYDOWN, WM_KEYUP}) {   // the picture is drawn between the two
        m_pProgram->Run([=] { PostMessage(hView, nMessage, VK_RIGHT, 0); });
        m_pProgram->Run([=] { UpdateWindow(hView); });
    }
    EXPECT_EQ(Title().back(), '*');
    m_pProgram->Command(ID_EDIT_UNDO);
    EXPECT_EQ(GetRect("BT_Go")[0], 50);
}

TEST_F(UiTool, KeepsItsPanesWhereTheyWereLeft)
{
    const auto findPane = [](UINT nID) { return CMainFrame::Get()->GetPaneManager()->FindPane(nID); };
    for (const bool bSecond : {false, true}) {
        m_pProgram.reset();
        Start();
        m_pProgram->Run([&] {
            EXPECT_EQ(findPane(ID_PANE_PROPERTY)->IsFloating(), bSecond);
            EXPECT_FALSE(findPane(ID_PANE_SCENE_LIST)->IsClosed());   // whatever mode was left
            EXPECT_TRUE(findPane(ID_PANE_TEXTURE_LIST)->IsClosed());
            findPane(ID_PANE_PROPERTY)->Float(true);
        });
        const auto getHeight = [this] {
            return m_pProgram->Run([] {
                RECT rect;
                CMainFrame::Get()->GetPaneView(ID_PANE_OPERATION_TYPE)->GetClientRect(&rect);
                return rect.bottom;
            });
        };
        const LONG nHeight = getHeight();
        for (const UINT nMode : {ID_MODE_FONT, ID_MODE_TOOLBOX, ID_MODE_TEXTURE}) {
            m_pProgram->Command(nMode);
            EXPECT_EQ(getHeight(), nHeight) << nMode;   // the lists take turns in one place
        }
        m_pProgram->Command(ID_MODE_IMAGE);   // which has none
        m_pProgram->Command(ID_MODE_TOOLBOX);
        EXPECT_NEAR(getHeight(), nHeight, 3);
    }
}

TEST_F(UiTool, KeepsTheToolboxThatLayoutsNeed)
{
    Start();
    const HWND hBox = m_pProgram->Child(m_pProgram->Pane(ID_PANE_OPERATION_TYPE), IDC_TOOLBOX);
    const POINT title = m_pProgram->Run([=] { return Middle(static_cast<CToolBox*>(CWnd::FromHandle(hBox))->GetFolderRect(0)); });
    m_pProgram->Answer(IDYES);
    m_pProgram->Click(hBox, title.x, title.y, MK_RBUTTON);
    m_pProgram->Key(VK_DOWN);
    m_pProgram->Key(VK_RETURN);   // "Remove Folder"
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    m_pProgram->Command(ID_MODE_FONT);
    m_pProgram->Command(ID_MODE_TOOLBOX);
    EXPECT_TRUE(m_pProgram->IsEnabled(ID_FILE_OPEN));
}

TEST_F(UiTool, DialogsFit)
{
    Start();
    ExpectDialogsFit(*m_pProgram);
}

TEST_F(UiTool, TextsComeBackAsTheyAreShown)
{
    constexpr int nID = 31;
    const CString strLongest(980, 'x');
    const struct
    {
        CString strTyped, strShown;   // "": refused
    } cases[] = {
        {"plain", "plain"},
        {"He says \"no\".", "He says 'no'."},
        {"a, b; 100% // c /* d", "a, b; 100% // c /* d"},
        {"  between blanks  ", "  between blanks  "},
        {"C:\\data\\", "C:\\data\\ "},
        {strLongest, strLongest},
        {strLongest + strLongest, ""},
        {"가", ""},   // not a letter of English
        {"", ""},
    };
    Start();
    GuiProgram& program = *m_pProgram;
    const HWND hDialog = OpenTexts();
    CString strBefore = GetText(TwLANGUAGE_ENG, nID);
    for (const auto& c : cases) {
        TypeCell(hDialog, nID, 1, c.strTyped);
        program.Key(VK_RETURN);
        EXPECT_EQ(program.Boxes().size(), size_t(c.strShown.empty())) << c.strTyped;
        if (c.strShown.empty())
            program.Key(VK_ESCAPE);   // the cell is still open
        strBefore = c.strShown.empty() ? strBefore : c.strShown;
        EXPECT_EQ(GetText(TwLANGUAGE_ENG, nID), strBefore) << c.strTyped;
        program.Run([&] {
            const CTextTableSet shown = g_TextTableSet;
            g_TextTableSet.Save(0);
            g_TextTableSet.Load(0);
            EXPECT_TRUE(g_TextTableSet == shown) << c.strTyped;   // in all languages
        });
    }
    for (const CString& strDefine : {CString(190, 'D'), CString("TXT_GAME")}) {   // no room beside the longest text; taken
        TypeCell(hDialog, nID, 2, strDefine);
        program.Key(VK_RETURN);
        EXPECT_EQ(program.Boxes().size(), 1u) << strDefine;
        program.Key(VK_ESCAPE);
    }
    program.Click(program.Child(hDialog, IDC_EDIT), 10, 10);
    const HWND hEdit = program.Top("Edit Text"), hID = program.Child(hEdit, IDC_EDIT_ID);
    program.Run([=] { SetWindowTextA(hID, ""); });
    Press(hEdit, IDOK);
    EXPECT_EQ(program.Boxes().size(), 1u);   // it is no number
    Press(hEdit, IDCANCEL);
    program.Run([] {
        for (int nNew = 0; nNew != -1; nNew = g_TextTableSet.FindFreeID())
            g_TextTableSet.Add(nNew, "full", nullptr);
    });
    Press(hDialog, IDC_NEW);
    EXPECT_EQ(program.Boxes().size(), 1u);   // before he types a text in vain
    Press(hDialog, IDOK);
}

TEST_F(UiTool, ANewTextTakesNoNumberThatOnlyAnotherLanguageHas)
{
    const CString strKorean = Drive("data") + "\\text\\KOR\\DefaultTextTable0000_KOR.txt";
    WriteBytes(strKorean, "0\t\"left\"\n" + ReadBytes(strKorean));
    Start();
    const int nNew = m_pProgram->Run([] {
        const int nID = g_TextTableSet.FindFreeID();
        g_TextTableSet.Add(nID, "new", nullptr);
        return nID;
    });
    EXPECT_EQ(GetText(TwLANGUAGE_KOR, nNew), "new");
    EXPECT_EQ(GetText(TwLANGUAGE_KOR, 0), "left");
}

TEST_F(UiTool, AChangedTextKeepsItsTranslations)
{
    constexpr int nTranslated = 31, nSame = 32;
    Start();
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        g_TextTableSet.SetText(nSame, "CD 1");
        g_Language.SetLanguage(TwLANGUAGE_KOR);
        g_TextTableSet.SetText(nSame, "CD 1");
        g_Language.SetLanguage(TwLANGUAGE_ENG);
    });
    const CString strKorean = GetText(TwLANGUAGE_KOR, nTranslated);
    const HWND hDialog = OpenTexts();
    const HWND hFind = program.Child(hDialog, IDC_FIND);
    TypeCell(hDialog, nTranslated, 1, "Subtitles.");
    program.Click(hFind, 5, 5);   // elsewhere
    EXPECT_EQ(GetText(TwLANGUAGE_ENG, nTranslated), "Subtitles.");
    EXPECT_EQ(GetText(TwLANGUAGE_KOR, nTranslated), strKorean);
    TypeCell(hDialog, nSame, 1, "gone");
    program.Key(VK_ESCAPE);
    EXPECT_EQ(GetText(TwLANGUAGE_ENG, nSame), "CD 1");
    TypeCell(hDialog, nSame, 1, "CD 2");
    program.Answer(IDNO);   // it stays open
    Press(hDialog, IDCANCEL);
    EXPECT_EQ(program.Boxes().size(), 1u);
    Press(hDialog, IDOK);
    EXPECT_FALSE(program.Run([=] { return IsWindow(hDialog); }));
    EXPECT_EQ(GetText(TwLANGUAGE_KOR, nSame), "CD 2");
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

TEST_F(UiTool, EachWindowComesBackWithTheGreatestValuesThatItTakes)
{
    static constexpr const char* names[] = {"SN_Camp", "BT_A", "LB_A", "LC_A", "TT_A", "IM_A", "SD_A", "BT_Check"};
    Start();
    GuiProgram& program = *m_pProgram;
    MakeWindow(1, "Camp", {0, 0});
    program.Run([] { Find("SN_Camp")->SetRect(0, 0, 1280, 720); });
    program.Run([] {
        int nType = TwUiTYPE_LAYER;
        for (const char* szName : names) {
            if (nType > TwUiTYPE_LAYER) {
                const int hClass = g_UiClassID.NewClassID(nType, szName, Find("SN_Camp")->m_hClass);
                TwUiSystem::GetInstance()->CreateWindowByType(nType, hClass, 10, 10, Find("SN_Camp"));
            }
            ++nType;
        }
    });
    for (const char* szValue : {"2000000000", "-2000000000"}) {
        std::map<CString, std::map<CString, CString>> shown;
        for (const char* szName : names) {
            Select({szName});
            for (const auto& [strRow, strValue] : GetProperties()) {
                program.Run([&] {
                    CXTPPropertyGridItem* pItem =
                        static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(GetGrid()))->FindItem(strRow.substr(strRow.find('/') + 1).c_str());
                    if (dynamic_cast<CXTPPropertyGridItemNumber*>(pItem) && !pItem->IsReadOnly())
                        pItem->OnValueChanged(szValue);
                });
            }
            shown[szName] = GetProperties();
            EXPECT_GT(shown[szName].size(), 5u) << szName;
        }
        program.Boxes();
        program.ChooseFile(GetPath("Menu\\Camp.uit").c_str());
        program.Command(ID_FILE_SAVE);
        Open("Menu\\Camp.uit");
        for (const char* szName : names) {
            Select({szName});
            EXPECT_EQ(GetProperties(), shown[szName]) << szName << ' ' << szValue;
        }
    }
}

TEST_F(UiTool, WindowsKeepTheirNamesWhenTheTableLostThem)
{
    Start();
    GuiProgram& program = *m_pProgram;
    MakeWindow(1, "Camp", {50, 40});
    program.ChooseFile(GetPath("Menu\\Camp.uit").c_str());
    program.Command(ID_FILE_SAVE);
    const int hCamp = program.Run([] { return Find("SN_Camp")->m_hClass; });
    Select({"SN_Camp"});
    program.Command(ID_EDIT_DELETE);
    MakeWindow(1, "Hill", {50, 40});
    program.ChooseFile(GetPath("Menu\\Hill.uit").c_str());
    program.Command(ID_FILE_SAVE_AS);
    EXPECT_EQ(Read("Menu\\TwUiClassID.txt").find("SN_Camp"), CString::npos);
    program.Answer(IDNO);
    Open("Menu\\Camp.uit");
    EXPECT_EQ(program.Run([] { return Find("SN_Camp") ? Find("SN_Camp")->m_hClass : 0; }), hCamp);
    MakeWindow(1, "Ford", {300, 40});
    program.Command(ID_FILE_SAVE);
    Open("Menu\\Camp.uit");
    EXPECT_FALSE(GetRect("SN_Camp").empty());
    EXPECT_FALSE(GetRect("SN_Ford").empty());
    EXPECT_EQ(program.Boxes().size(), 1u);
}

TEST_F(UiTool, ACopyThatIsSavedRenamesNothingInTheLayout)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Open("Menu\\UiTitle.uit");
    const auto getNames = [&] {
        return program.Run([] {
            std::map<int, CString> names;
            for (const TwUiWindow* p : TwUiSystem::GetInstance()->m_windows[0]->m_children)
                names[p->m_hClass] = g_UiClassID.GetName(p->m_hClass);
            return names;
        });
    };
    const auto before = getNames();
    Select({"TitleButton3"});
    program.Command(ID_EDIT_DELETE);
    Select({"TitleButton4"});
    program.Command(ID_EDIT_COPY);
    program.Command(ID_EDIT_DELETE);
    program.Command(ID_EDIT_PASTE);   // under the number of TitleButton3
    program.ChooseFile(GetPath("Menu\\Copy.uit").c_str());
    program.Command(ID_FILE_SAVE_AS);
    const auto copy = getNames();
    program.Answer(IDNO);
    Open("Menu\\UiTitle.uit");
    EXPECT_EQ(getNames(), before);
    Open("Menu\\Copy.uit");
    EXPECT_EQ(getNames(), copy);
}

TEST_F(UiTool, FontLooksComeBackWithTheGreatestValuesThatTheyTake)
{
    Start();
    GuiProgram& program = *m_pProgram;
    program.Command(ID_MODE_FONT);
    for (const char* szValue : {"2000000000", "-2000000000", "33"}) {
        program.Run([=] {
            const int nAttr = g_UiFontAttr.GetAttrID("FA_TITLE");
            CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES, reinterpret_cast<WPARAM>(g_UiFontAttr.GetAttrInfo(nAttr)));
            for (const auto& pCategory : static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(GetGrid()))->GetCategories())
                for (const auto& pItem : pCategory->GetChildren())
                    if (dynamic_cast<CXTPPropertyGridItemNumber*>(pItem.get()))
                        pItem->OnValueChanged(szValue);
                    else if (dynamic_cast<CXTPPropertyGridItemColor*>(pItem.get()))
                        pItem->OnValueChanged((CString(szValue) + "; 7; 300").c_str());
            const TwUiFontAttr shown = g_UiFontAttr.GetAttrInfo(nAttr)->Values;
            g_UiFontAttr.Save();
            g_UiFontAttr.Load();
            char szShown[256], szAgain[256];
            shown.Format(szShown, true);
            g_UiFontAttr.GetAttrInfo(nAttr)->Values.Format(szAgain, true);
            EXPECT_STREQ(szAgain, szShown);
            EXPECT_EQ(g_UiFontAttr.GetAttrInfo(nAttr)->Values.nLineSpace, shown.nLineSpace);
            EXPECT_EQ(g_UiFontAttr.GetAttrInfo(nAttr)->Values.fScaleY, shown.fScaleY);
            EXPECT_EQ(g_UiFontAttr.GetAttrInfo(nAttr)->Values.fColor[2], shown.fColor[2]);
        });
    }
}

TEST(LayoutReferences, AFileThatIsNoLayoutHasNone)
{
    const std::string letters(300000, 'x'), blanks(300000, ' ');
    for (const std::string& text : {letters, "TEXT" + blanks, "TEXT (\"" + letters, "FONTATTRID = \"" + letters + '"', "TEXTID" + blanks}) {
        EXPECT_EQ(FindWindows(text).size(), 0u);
        for (const LayoutReference kind : {REFERENCE_FONT, REFERENCE_TEXT, REFERENCE_PIECE})
            EXPECT_EQ(FindReferences(kind, text).size(), 0u);
    }
}
