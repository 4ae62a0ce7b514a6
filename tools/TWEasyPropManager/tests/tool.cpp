#include "MainFrm.h"
#include "TWAttrEditView.h"
#include "TWEasyPropManagerDoc.h"
#include "TWEasyPropManagerView.h"
#include "resource.h"
#include "testing/toolfixture.h"
#include "twkernel.h"
#include "wholesaves.h"
#include "wintext.h"
#include <algorithm>

/// The tool in a start folder with the props of the starter data, whose skin list is open.
class PropTool : public ToolFixture
{
protected:
    PropTool()
    {
        AddParts({"data/Material", "data/prop", "data/particle", "data/blank.dds"});
        Start();
    }
    ~PropTool() override { Stop(); }

    void Start()
    {
        Launch();
        m_pProgram->Top("Skin 패스 설정");
        m_pProgram->Key(VK_RETURN);   // the folder that it proposes
        WaitForWindow();
        OpenList("SkinList.txt");
        EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>{"기본 파일인 'PropAttr.twattr' 파일을 로드 하였습니다."});
        m_hTree = m_pProgram->Run([] { return CMainFrame::GetTree()->m_hWnd; });
    }

    /// Ends the program without saving.
    void Stop()
    {
        m_pProgram->Run([] { CTWEasyPropManagerDoc::Get()->SetModifiedFlag(false); });
        m_pProgram->Answer(IDNO);   // the list
        m_pProgram.reset();
    }

    CString GetPath(const char* szFile) const { return m_pProgram->GetFolder() + "\\data\\prop\\" + szFile; }
    void OpenList(const char* szFile)
    {
        m_pProgram->ChooseFile(GetPath(szFile).c_str());
        m_pProgram->Command(ID_OPEN_SKIN_LIST);
    }
    void SaveList(const char* szFile)
    {
        m_pProgram->Answer(IDNO);   // no binary list
        m_pProgram->ChooseFile(GetPath(szFile).c_str());
        m_pProgram->Command(ID_SAVE_SKIN_LIST);
    }

    POINT GetRow(const char* szText)
    {
        return m_pProgram->Run([=, this]() -> POINT {
            for (HTREEITEM h = GetTreeNextItem(m_hTree, nullptr, TVGN_ROOT); h; h = GetTreeNextItem(m_hTree, h, TVGN_NEXTVISIBLE)) {
                if (GetTreeItemText(m_hTree, h) != szText)
                    continue;
                const RECT rect = GetTreeItemRect(m_hTree, h, true);
                return {rect.left + 5, (rect.top + rect.bottom) / 2};
            }
            ADD_FAILURE() << "no row " << szText;
            return {0, 0};
        });
    }
    void ClickRow(const char* szText)
    {
        const POINT at = GetRow(szText);
        m_pProgram->Click(m_hTree, at.x, at.y);
    }
    void ShowPage(int nPage)
    {
        m_pProgram->Run([=] {
            for (CView* pView : CTWEasyPropManagerDoc::Get()->GetViews()) {
                if (auto* pTabs = dynamic_cast<CTWEasyPropManagerView*>(pView))
                    pTabs->SetActivePage(nPage);
            }
        });
    }
    /// Of the page "Prop List"
    HWND GetList()
    {
        return m_pProgram->Run([] {
            for (CView* pView : CTWEasyPropManagerDoc::Get()->GetViews()) {
                if (GetWindowClass(GetWindow(pView->m_hWnd, GW_CHILD)) == CLASS_LIST)
                    return GetWindow(pView->m_hWnd, GW_CHILD);
            }
            return HWND();
        });
    }
    static CString GetCells(const char* szSkin)
    {
        const PropAttrGrid& grid = CTWEasyPropManagerDoc::Get()->FindSkin(szSkin)->grid;
        CString strCells;
        for (const BYTE nCell : grid.cells)
            strCells += char('0' + nCell);
        return strCells;
    }

    static int FindFree(int nFrom = 0, int nTo = 0)
    {
        const CTWEasyPropManagerDoc& doc = *CTWEasyPropManagerDoc::Get();
        CMapNumbers maps(doc.GetStartFolder());
        return doc.FindFreeBufferIndex(nFrom, nTo, maps);
    }

    HWND m_hTree = nullptr;
};

TEST_F(PropTool, PaintsCellsThatAreThereWhenOpenedAgain)
{
    GuiProgram& program = *m_pProgram;
    ClickRow("Tent.skin");
    ShowPage(1);
    program.Command(ID_CAMERA_INSIGHT);
    program.Command(ID_TOGGLE_ALPHA);
    const HWND hView = program.Run([] { return CTWEasyPropManagerDoc::Get()->FindView<CTWAttrEditView>()->m_hWnd; });
    const RECT client = program.Run([=] {
        RECT rect;
        GetClientRect(hView, &rect);
        return rect;
    });
    const int x = client.right / 2, y = client.bottom / 2;   // above the origin
    const CString strBefore = program.Run([] { return GetCells("Tent.skin"); });
    EXPECT_NE(strBefore.find("2222"), CString::npos);
    const COLORREF nMarked = program.Pixel(hView, x + 20, y + 20);
    EXPECT_GT(GetGValue(nMarked), GetRValue(nMarked) + 50);        // green
    program.Press(hView, x + 20, y + 20, MK_LBUTTON | MK_SHIFT);   // empties
    program.Move(hView, x + 22, y + 22, MK_SHIFT);
    program.Release(hView, x + 22, y + 22, MK_LBUTTON | MK_SHIFT);
    const CString strAfter = program.Run([] { return GetCells("Tent.skin"); });
    EXPECT_EQ(std::count(strAfter.begin(), strAfter.end(), '2'), std::count(strBefore.begin(), strBefore.end(), '2') - 1);
    const COLORREF nEmpty = program.Pixel(hView, x + 20, y + 20);
    EXPECT_GT(GetRValue(nEmpty), GetRValue(nMarked) + 50);

    program.Command(ID_FILE_SAVE);
    program.Boxes();
    program.Run([] { CTWEasyPropManagerDoc::Get()->FindSkin("Tent.skin")->grid.FloodFill(0, 0, 1); });
    OpenList("SkinList.txt");
    EXPECT_EQ(program.Run([] { return GetCells("Tent.skin"); }), strAfter);
    program.Boxes();

    ClickRow("Tent.skin");
    program.Key(VK_SPACE);   // the tree has the focus
    program.Click(hView, x + 20, y + 20);
    EXPECT_EQ(program.Run([] { return GetCells("Tent.skin"); }), strBefore);
}

TEST_F(PropTool, SavingAsksAboutAChosenType)
{
    GuiProgram& program = *m_pProgram;
    ClickRow("Tent.skin");
    const HWND hTypes = program.Child(program.Main(), IDC_ATTR_TYPE);
    for (const auto& [nAnswer, nType] : {std::pair(IDNO, PROP_TYPE_NORMAL), {IDYES, PROP_TYPE_TOWER}}) {
        program.Run([=] { SetFocus(hTypes); });
        program.Key(VK_DOWN);
        program.Answer(nAnswer);
        program.Command(ID_FILE_SAVE);
        EXPECT_EQ(program.Boxes()[0], "'Tent.skin'의 변경된 값을 적용하시겠습니까?");
        TWPropAttrFile file;
        EXPECT_TRUE(file.Read(GetPath("PropAttr.twattr").c_str()));
        const auto tent = std::find_if(file.m_vecRecord.begin(), file.m_vecRecord.end(),
                                       [](const auto& record) { return !strcmp(record.szName, "Tent.skin"); });
        EXPECT_EQ(tent->nType, nType);
        EXPECT_EQ(program.Run([=] { return GetComboSel(hTypes); }), nType);
    }
}

TEST_F(PropTool, CellsThatNobodyWantsToSaveAreGivenUp)
{
    const auto getCells = [this] { return m_pProgram->Run([] { return GetCells("Tent.skin") + GetCells("Fence.skin"); }); };
    const CString strBefore = getCells();
    WriteBytes(GetPath("Other.txt"), ReadBytes(GetPath("SkinList.txt")));
    for (const char* szList : {"SkinList.txt", "Other.txt"}) {
        m_pProgram->Run([] {
            for (const char* szSkin : {"Tent.skin", "Fence.skin"})
                CTWEasyPropManagerDoc::Get()->FindSkin(szSkin)->grid.FloodFill(0, 0, 1);
            CTWEasyPropManagerDoc::Get()->SetModifiedFlag();
        });
        ASSERT_NE(getCells(), strBefore);
        m_pProgram->Answer(IDNO);
        OpenList(szList);
        EXPECT_EQ(getCells(), strBefore) << szList;
    }
    m_pProgram->Boxes();
}

TEST_F(PropTool, APropMayLieInTwoGroups)
{
    std::string list = ReadBytes(GetPath("SkinList.txt"));
    const size_t nTent = list.find("9,Tent.skin");
    const std::string tent = list.substr(nTent, list.find('\n', nTent) + 1 - nTent);
    list.insert(list.find(";Plants"), tent);
    list.replace(0, list.find_first_not_of("0123456789"), std::to_string(atoi(list.c_str()) + 1));
    WriteBytes(GetPath("Other.txt"), list);
    m_pProgram->Run([] { CTWEasyPropManagerDoc::Get()->SetModifiedFlag(false); });
    OpenList("Other.txt");
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    EXPECT_EQ(m_pProgram->Run([] { return CTWEasyPropManagerDoc::Get()->FindSkin("Tent.skin")->nBufferIndex; }), 9);
}

TEST_F(PropTool, LinksAModelThatCameLaterToItsPieces)
{
    GuiProgram& program = *m_pProgram;
    CopyFileA(GetPath("Crate.skin").c_str(), GetPath("통 1.skin").c_str(), true);
    CopyFileA(GetPath("Crate_BR.skin").c_str(), GetPath("통 1_BR.skin").c_str(), true);
    ClickRow("Works");
    const int nFirst = program.Run([] { return FindFree(); });
    const CString strModel = std::to_string(nFirst), strPieces = std::to_string(nFirst + 1);
    program.Run([] { CMainFrame::GetTree()->PostMessage(WM_COMMAND, ID_REGISTER_SKINS); });
    const HWND hFree = program.Child(program.Top("Skin List"), IDC_FREE_SKINS);
    const RECT row = program.Run([=] { return GetListBoxItemRect(hFree, 0); });
    program.Click(hFree, row.left + 5, row.top + 5);
    program.Click(hFree, row.left + 5, row.bottom + 5, MK_LBUTTON | MK_SHIFT);
    program.Run([=] { ClickButton(GetDlgItem(GetParent(hFree), IDC_ADD)); });
    program.Key(VK_RETURN);

    ClickRow("통 1.skin");
    const HWND hForm = GetParent(program.Child(program.Main(), IDC_APPLY));
    program.Run([=] { ClickButton(GetDlgItem(hForm, IDC_FIND_BR)); });
    ClickRow("통 1_BR.skin");
    EXPECT_EQ(program.Boxes(), std::vector<CString>());   // nothing was typed that it could ask about
    SaveList("Changed.txt");
    const CString strList = ReadBytes(GetPath("Changed.txt"));
    EXPECT_NE(strList.find(strModel + ",통 1.skin,0,0,0.000000,1,0,0,0,-1," + strPieces + ','), CString::npos) << strList;
    EXPECT_NE(strList.find(strPieces + ",통 1_BR.skin,0,0,0.000000,0,0,0,0,-1," + strModel + ','), CString::npos) << strList;
    program.Boxes();
}

TEST_F(PropTool, RegroupsPropsAndKeepsTheirValues)
{
    GuiProgram& program = *m_pProgram;
    SaveList("Same.txt");
    EXPECT_EQ(ReadBytes(GetPath("Same.txt")), ReadBytes(GetPath("SkinList.txt")));
    EXPECT_EQ(ReadBytes(program.GetFolder() + "\\UnusedProps.txt"), ToUtf8("** Prop 폴더에 있으나, 등록 안된 Prop 들 **\r\n\r\n"));

    const POINT from = GetRow("Tent.skin"), to = GetRow("Rocks");
    program.Drag(m_hTree, {from, {from.x + 8, from.y - 8}, to});
    ClickRow("Camp");
    program.Answer(IDNO);
    program.Run([] { CMainFrame::GetTree()->PostMessage(WM_COMMAND, ID_DELETE_GROUP); });
    program.Boxes();
    SaveList("Moved.txt");
    const CString strMoved = ReadBytes(GetPath("Moved.txt"));
    const size_t nTent = strMoved.find("9,Tent.skin,0,0,0.000000,0,0,0,0,0,-1,1,-1,1,0,,\r\n");
    EXPECT_NE(nTent, CString::npos) << strMoved;
    EXPECT_LT(nTent, strMoved.find(";Plants,0"));

    program.Answer(IDYES);
    program.Run([] { CMainFrame::GetTree()->PostMessage(WM_COMMAND, ID_DELETE_GROUP); });
    program.Boxes();
    SaveList("Fewer.txt");
    EXPECT_EQ(atoi(ReadBytes(GetPath("Fewer.txt")).c_str()), atoi(strMoved.c_str()) - 3);   // three skins have gone with their group
    EXPECT_NE(ReadBytes(program.GetFolder() + "\\UnusedProps.txt").find("Banner.skin"), CString::npos);
    EXPECT_EQ(program.Run([] { return FindFree(); }), 8);   // the fence's
    program.Boxes();
}

TEST_F(PropTool, PropsKeepTheirGroupBesideGroupsInIt)
{
    GuiProgram& program = *m_pProgram;
    ClickRow("Camp");
    program.Run([] { CMainFrame::GetTree()->PostMessage(WM_COMMAND, ID_ADD_GROUP); });
    program.Top("Group Dialog");
    program.Type("Inner");
    program.Key(VK_RETURN);
    const POINT from = GetRow("RockA.skin"), to = GetRow("Camp");
    program.Drag(m_hTree, {from, {from.x + 8, from.y + 8}, to});   // comes behind the new group
    SaveList("Nested.txt");
    program.Boxes();
    OpenList("Nested.txt");
    program.Boxes();
    EXPECT_EQ(program.Run([] { return CTWEasyPropManagerDoc::Get()->FindSkin("RockA.skin")->strGroupName; }), "Camp");
}

TEST_F(PropTool, ChangesValuesInTheFormAndInTheList)
{
    GuiProgram& program = *m_pProgram;
    ClickRow("Crate.skin");
    const HWND hForm = GetParent(program.Child(program.Main(), IDC_APPLY));
    const auto setField = [&](int nID, const char* szText) { program.Run([=] { SetWindowTextA(GetDlgItem(hForm, nID), szText); }); };
    setField(IDC_SHADOW_TYPE, "x");
    program.Run([=] { ClickButton(GetDlgItem(hForm, IDC_APPLY)); });
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"Enter a whole number."});
    setField(IDC_SHADOW_TYPE, "2");
    setField(IDC_BUFFER_INDEX, "3000");   // the engine has fewer slots
    program.Run([=] { ClickButton(GetDlgItem(hForm, IDC_APPLY)); });
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"Buffer index: 1 ~ 2999, -1"});
    setField(IDC_BUFFER_INDEX, "15");
    setField(IDC_FX_NAME0, "불꽃.tfx");
    ClickRow("Tent.skin");   // without a click on the button
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"'Crate.skin'의 변경된 값을 적용하시겠습니까?"});
    ClickRow("Crate.skin");
    EXPECT_EQ(program.Boxes(), std::vector<CString>());

    ShowPage(2);
    const HWND hList = GetList();
    const RECT cell = program.Run([=] { return GetListSubItemRect(hList, FindListItem(hList, -1, "Crate.skin", true), 2); });
    program.DoubleClick(hList, cell.left + 10, cell.top + 5);
    program.Type("2");
    program.Key(VK_DOWN);   // stores it and goes on to the next row
    program.Type("1");
    program.Key(VK_ESCAPE);
    program.Run([=] {
        constexpr int nFxIndex = 9;
        const int nRow = FindListItem(hList, -1, "Crate.skin", true);
        SendMessage(GetParent(hList), UM_CELL_EDITED, WPARAM(nRow << 16 | nFxIndex), reinterpret_cast<LPARAM>("0"));
        EXPECT_EQ(GetListItemText(hList, nRow, nFxIndex), "-1");   // as it comes back
    });
    SaveList("Changed.txt");
    const CString strList = ReadBytes(GetPath("Changed.txt"));
    EXPECT_NE(strList.find("15,Crate.skin,2,0,0.000000,1,0,0,0,0,16,0,-1,2,0,불꽃.tfx,\r\n"), CString::npos) << strList;
    EXPECT_NE(strList.find("16,Crate_BR.skin,0,"), CString::npos);
    program.Boxes();
}

TEST_F(PropTool, TypedValuesOutliveOtherEdits)
{
    GuiProgram& program = *m_pProgram;
    ClickRow("Crate.skin");
    const HWND hForm = GetParent(program.Child(program.Main(), IDC_APPLY));
    const std::vector<CString> question = {"'Crate.skin'의 변경된 값을 적용하시겠습니까?"};
    const auto type = [&](const char* szText) { program.Run([=] { SetWindowTextA(GetDlgItem(hForm, IDC_SHADOW_TYPE), szText); }); };
    const auto crate = [&] { return program.Run([] { return PropSkinInfo(*CTWEasyPropManagerDoc::Get()->FindSkin("Crate.skin")); }); };
    const HWND hList = GetList();
    const auto cell = [&](int nColumn) {
        return program.Run([=] { return GetListItemText(hList, FindListItem(hList, -1, "Crate.skin", true), nColumn); });
    };
    type("2");
    ShowPage(2);
    const RECT clipping = program.Run([=] { return GetListSubItemRect(hList, FindListItem(hList, -1, "Crate.skin", true), 2); });
    program.DoubleClick(hList, clipping.left + 10, clipping.top + 5);
    program.Type("1");
    program.Key(VK_RETURN);
    EXPECT_EQ(program.Boxes(), question);
    EXPECT_EQ(crate().nShadowType, 2);
    EXPECT_EQ(crate().nClipType, 1);
    EXPECT_EQ(cell(2), "1");

    program.Run([] { CTWEasyPropManagerDoc::Get()->FindSkin("Crate.skin")->nLinkID = -1; });
    type("3");
    program.Command(ID_LINK_BR);
    EXPECT_EQ(program.Boxes(), question);
    EXPECT_EQ(crate().nShadowType, 3);
    EXPECT_EQ(cell(8), "16");
}

TEST_F(PropTool, ACellIsSeenWhileItIsOpen)
{
    ShowPage(2);
    const HWND hList = GetList();
    const auto getCell = [&](int nColumn) { return m_pProgram->Run([=] { return GetListSubItemRect(hList, 1, nColumn); }); };
    const int nWidth = m_pProgram->Run([=] { return int(GetListHeaderRect(hList, -1).right); });
    int nColumn = 2;
    while (getCell(nColumn).right <= nWidth)
        ASSERT_LT(++nColumn, 12) << "all are seen";
    const RECT cut = getCell(nColumn);
    m_pProgram->DoubleClick(hList, cut.left + 3, cut.top + 5);
    EXPECT_EQ(getCell(nColumn).right, nWidth);

    m_pProgram->Type("7");
    const RECT client = m_pProgram->Run([=] {
        RECT rect;
        GetClientRect(hList, &rect);
        return rect;
    });
    m_pProgram->Click(hList, 30, client.bottom - 5);   // the scroll bar, back to the left
    EXPECT_GT(getCell(nColumn).right, nWidth);
    EXPECT_EQ(m_pProgram->Run([=] { return GetListItemText(hList, 1, nColumn); }), "7");
    EXPECT_EQ(m_pProgram->Run([=] { return GetFocus(); }), hList);
}

TEST_F(PropTool, TheRowAfterADeletedOneIsSelected)
{
    ShowPage(2);
    const HWND hList = GetList();
    const RECT row = m_pProgram->Run([=] { return GetListItemRect(hList, 1); });
    m_pProgram->Click(hList, row.left + 5, row.top + 5);
    for (int i = 0; i < 2; ++i) {
        m_pProgram->Answer(IDYES);
        m_pProgram->Key(VK_DELETE);
        EXPECT_EQ(m_pProgram->Run([=] { return GetListNextItem(hList, -1, LVNI_SELECTED); }), 1);
    }
}

TEST_F(PropTool, AnOpenCellCountsInCommandsAndAtTheEnd)
{
    GuiProgram& program = *m_pProgram;
    const HWND hList = GetList();
    const auto open = [&](int nColumn) {
        const RECT cell = program.Run([=] { return GetListSubItemRect(hList, FindListItem(hList, -1, "Crate.skin", true), nColumn); });
        program.DoubleClick(hList, cell.left + 10, cell.top + 5);
    };
    const auto crate = [&] { return program.Run([] { return PropSkinInfo(*CTWEasyPropManagerDoc::Get()->FindSkin("Crate.skin")); }); };
    ShowPage(2);
    open(3);
    program.Type("0");
    program.Command(ID_LINK_BR);   // Crate.skin has pieces
    program.Run([=] { SetFocus(hList); });
    EXPECT_EQ(crate().nBroken, 1);
    program.Run([] { CTWEasyPropManagerDoc::Get()->SetModifiedFlag(false); });
    SaveList("Changed.txt");
    program.Boxes();

    open(2);
    program.Type("2");
    const HWND hMain = program.Main();
    program.Answer(IDCANCEL);
    program.Run([=] { PostMessage(hMain, WM_CLOSE, 0, 0); });
    EXPECT_EQ(crate().nClipType, 2);
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"Skinlist가 변경되었습니다. 저장하시겠습니까?"});
}

TEST_F(PropTool, ANewAttributeFileTakesTypesOnceItIsSaved)
{
    GuiProgram& program = *m_pProgram;
    program.Command(ID_FILE_NEW);
    program.Boxes();
    ClickRow("Crate.skin");
    const HWND hForm = GetParent(program.Child(program.Main(), IDC_APPLY));
    const auto choose = [&](int nType) {
        program.Run([=] {
            SetComboSel(GetDlgItem(hForm, IDC_ATTR_TYPE), nType);
            ClickButton(GetDlgItem(hForm, IDC_APPLY));
        });
        return program.Run([] { return CTWEasyPropManagerDoc::Get()->FindSkin("Crate.skin")->grid.nType; });
    };
    EXPECT_EQ(choose(PROP_TYPE_TOWER), PROP_TYPE_EMPTY);
    program.ChooseFile(GetPath("New.twattr").c_str());
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(choose(PROP_TYPE_TOWER), PROP_TYPE_TOWER);
    program.Boxes();
}

TEST_F(PropTool, NumbersInUseDoNotGoUnseen)
{
    GuiProgram& program = *m_pProgram;
    const std::filesystem::path maps = ToLinuxPath((program.GetFolder() + "\\data").c_str()) + "/map";
    std::filesystem::create_directories(maps);
    std::filesystem::copy(RUN_DIR "/data/map/Greyford.twmap", maps);
    const HWND hForm = GetParent(program.Child(program.Main(), IDC_APPLY));
    const auto setNumber = [&](const char* szText) {
        program.Run([=] {
            SetWindowTextA(GetDlgItem(hForm, IDC_BUFFER_INDEX), szText);
            ClickButton(GetDlgItem(hForm, IDC_APPLY));
        });
    };
    const auto number = [&] { return program.Run([] { return CTWEasyPropManagerDoc::Get()->FindSkin("Crate_BR.skin")->nBufferIndex; }); };
    const auto link = [&] { return program.Run([] { return CTWEasyPropManagerDoc::Get()->FindSkin("Crate.skin")->nLinkID; }); };
    ClickRow("Crate_BR.skin");
    setNumber("9");
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"[9] Buffer에 다른 Skin이 이미 등록되어 있습니다."});
    EXPECT_EQ(number(), 16);
    setNumber("100");
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
    EXPECT_EQ(number(), 100);
    EXPECT_EQ(link(), 100);   // follows

    const std::vector<CString> question = {"These know a prop by the number that it loses:\nGreyford.twmap\nGo on?"};
    ClickRow("Tent.skin");
    program.Answer(IDNO);
    setNumber("101");
    EXPECT_EQ(program.Boxes(), question);
    EXPECT_EQ(program.Run([] { return CTWEasyPropManagerDoc::Get()->FindSkin("Tent.skin")->nBufferIndex; }), 9);
    ClickRow("Camp");
    program.Answer(IDYES);
    program.Answer(IDNO);
    program.Run([] { CMainFrame::GetTree()->PostMessage(WM_COMMAND, ID_DELETE_GROUP); });
    const std::vector<CString> boxes = program.Boxes();
    ASSERT_EQ(boxes.size(), 2u);
    EXPECT_EQ(boxes[1], question[0]);
    GetRow("Tent.skin");
    program.Run([] {
        CTWEasyPropManagerDoc::Get()->ReleaseAllBufferIndices();
        EXPECT_EQ(FindFree(9, 10), -1);   // the map still has tents
    });
}

TEST_F(PropTool, SaysWhichFileItCannotReadOrWrite)
{
    GuiProgram& program = *m_pProgram;
    std::ofstream(ToLinuxPath(GetPath("Broken.twattr").c_str())) << "nothing of the kind";
    program.ChooseFile(GetPath("Broken.twattr").c_str());
    program.Command(ID_FILE_OPEN);
    std::vector<CString> boxes = program.Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].find(GetPath("Broken.twattr")), 0u) << boxes[0];
    EXPECT_NE(program.Run([] { return GetCells("Tent.skin"); }), "");

    const CString strOld = ReadBytes(GetPath("PropAttr.twattr"));
    SetFileAttributesA(GetPath("PropAttr.twattr").c_str(), FILE_ATTRIBUTE_READONLY);
    program.Command(ID_FILE_SAVE);
    boxes = program.Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_EQ(boxes[0].find(GetPath("PropAttr.twattr") + "\nThe file cannot be saved.\n"), 0u) << boxes[0];
    EXPECT_EQ(ReadBytes(GetPath("PropAttr.twattr")), strOld);
    SetFileAttributesA(GetPath("PropAttr.twattr").c_str(), FILE_ATTRIBUTE_NORMAL);
}

TEST_F(PropTool, KeepsItsPaneAndItsFolder)
{
    const auto findPane = [] { return static_cast<CToolFrame*>(AfxGetMainWnd())->GetPaneManager()->FindPane(ID_PANE_PROPS); };
    m_pProgram->Run([&] { findPane()->Float(true); });
    Stop();
    Launch();
    WaitForWindow();   // it does not ask for the folder again
    EXPECT_TRUE(
        m_pProgram->Run([&] { return findPane()->IsFloating() && CMainFrame::GetTree() && CMainFrame::GetTree()->GetCount() == 1; }));
}

TEST_F(PropTool, FilesThatWereNotOpenedAreNotReplacedUnasked)
{
    const CString strOtherFolder = m_pProgram->GetFolder();
    Stop();
    Launch();   // in another start folder
    WaitForWindow();
    EXPECT_NE(m_pProgram->GetFolder(), strOtherFolder);
    const std::pair<const char*, UINT> files[] = {{"skinlist.txt", ID_SAVE_SKIN_LIST}, {"PropAttr.twattr", ID_FILE_SAVE}};
    for (const auto& [szFile, nCommand] : files) {
        const std::string before = ReadBytes(GetPath(szFile));
        m_pProgram->ChooseFile(GetPath(szFile).c_str());
        m_pProgram->Command(nCommand);
        const std::vector<CString> boxes = m_pProgram->Boxes();
        ASSERT_EQ(boxes.size(), 1u) << szFile;
        EXPECT_EQ(boxes[0].find("These files have contents that this program has not read"), 0u) << boxes[0];
        EXPECT_EQ(ReadBytes(GetPath(szFile)), before);
    }
}

TEST_F(PropTool, AnotherFolderLeavesTheOldFilesAlone)
{
    GuiProgram& program = *m_pProgram;
    program.Answer(IDNO);   // a new list, not more skins
    program.Answer(IDNO);   // the old one is not saved
    program.Run([] { AfxGetMainWnd()->PostMessage(WM_COMMAND, ID_SET_PATH); });
    program.Top("Skin 패스 설정");
    program.Key(VK_RETURN);
    program.Boxes();
    EXPECT_EQ(program.Run([] { return CTWEasyPropManagerDoc::Get()->GetPathName(); }), "");
    EXPECT_FALSE(program.Run([] { return CTWEasyPropManagerDoc::Get()->IsModified(); }));
}

TEST_F(PropTool, FindsTheSkinsBesideTheListAndWarnsBeforeItLosesMissingOnes)
{
    const CString strList = ReadBytes(GetPath("SkinList.txt"));
    m_pProgram->Run([] { AfxGetApp()->WriteProfileString("WorkPath", "path", "C:\\gone"); });
    Stop();
    Launch();
    WaitForWindow();
    DeleteFileA(GetPath("Tent.skin").c_str());
    OpenList("SkinList.txt");
    m_pProgram->Boxes();
    EXPECT_EQ(m_pProgram->Run([] { return FindFree(9, 10); }), -1);   // the tent may come back
    m_pProgram->Answer(IDNO);
    m_pProgram->ChooseFile(GetPath("SkinList.txt").c_str());
    m_pProgram->Command(ID_SAVE_SKIN_LIST);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>{"읽을 때 폴더에 없던 Prop 1개는 저장되지 않습니다.\r\n저장하시겠습니까?"});
    EXPECT_EQ(ReadBytes(GetPath("SkinList.txt")), strList);
}

TEST_F(PropTool, DialogsFit) { ExpectDialogsFit(*m_pProgram); }

TEST_F(PropTool, NoSaveLosesWork)
{
    const auto change = [&] {
        m_pProgram->Run([&] {
            BYTE& nCell = CTWEasyPropManagerDoc::Get()->FindSkin("Tent.skin")->grid.cells.at(0);
            nCell = nCell == 1 ? 2 : 1;
            CTWEasyPropManagerDoc::Get()->SetModifiedFlag();
        });
    };
    ExpectWholeSaves(
        *m_pProgram, {"data/prop/PropAttr.twattr"}, change, [&] { m_pProgram->Command(ID_FILE_SAVE); }, "개의 속성을 저장하였습니다");
    m_pProgram->Boxes();
}

TEST_F(PropTool, OpeningAndClosingWritesNothing) { ExpectNothingWritten(*m_pProgram, Drive("").c_str()); }

TEST_F(PropTool, NumbersBelongToOneSkin)
{
    GuiProgram& program = *m_pProgram;
    const auto getNumber = [&](const char* szSkin) {
        return program.Run([=] { return CTWEasyPropManagerDoc::Get()->FindSkin(szSkin)->nBufferIndex; });
    };
    program.Run([] {
        EXPECT_EQ(FindFree(2899, 3000), 2899);
        EXPECT_EQ(FindFree(2900, 3000), 2931);   // billboards have those between
        EXPECT_EQ(FindFree(2999, 3000), -1);
    });

    // Skins leave their group, another one gets the number of the first, and they come back.
    const auto move = [&](UINT nFrom, UINT nButton) {
        ClickRow("Works");
        program.Run([] { CMainFrame::GetTree()->PostMessage(WM_COMMAND, ID_REGISTER_SKINS); });
        const HWND hDialog = program.Top("Skin List"), hList = program.Child(hDialog, nFrom);
        for (const char* szSkin : {"Crate.skin", "Crate_BR.skin"}) {
            const RECT row = program.Run([=] { return GetListBoxItemRect(hList, FindListBoxText(hList, -1, szSkin, true)); });
            program.Click(hList, row.left + 5, row.top + 5);
            program.Run([=] { ClickButton(GetDlgItem(hDialog, nButton)); });
        }
        program.Key(VK_RETURN);
    };
    const int nNumber = getNumber("Crate.skin");
    move(IDC_GROUP_SKINS, IDC_REMOVE);
    program.Run([=] {
        CTWEasyPropManagerDoc& doc = *CTWEasyPropManagerDoc::Get();
        doc.ReleaseBufferIndex(std::exchange(doc.FindSkin("Tent.skin")->nBufferIndex, nNumber));
        EXPECT_TRUE(doc.RegisterBufferIndex(nNumber, "Tent.skin"));
        doc.FindSkin("Crate_BR.skin")->nLinkID = nNumber;
    });
    move(IDC_FREE_SKINS, IDC_ADD);
    EXPECT_EQ(getNumber("Tent.skin"), nNumber);
    const int nNew = getNumber("Crate.skin");
    EXPECT_NE(nNew, nNumber);
    EXPECT_GT(nNew, 0);
    program.Run([=, this] {
        const CTWEasyPropManagerDoc& doc = *CTWEasyPropManagerDoc::Get();
        EXPECT_EQ(doc.FindSkin("Crate_BR.skin")->nLinkID, nNew);
        EXPECT_EQ(doc.FindSkin("Crate.skin")->nLinkID, doc.FindSkin("Crate_BR.skin")->nBufferIndex);
        EXPECT_EQ(GetListItemText(GetList(), FindListItem(GetList(), -1, "Crate.skin", true), 1), std::to_string(nNew));
    });
}

TEST_F(PropTool, TheFormsValuesComeBack)
{
    constexpr int fields[] = {IDC_CLIP_TYPE,   IDC_BROKEN,      IDC_CLIMB,    IDC_RECV_SHADOW,    IDC_DYNAMIC,
                              IDC_ALPHA_BLOCK, IDC_SHADOW_TYPE, IDC_FX_INDEX, IDC_SEARCH_DISTANCE};
    GuiProgram& program = *m_pProgram;
    const HWND hForm = GetParent(program.Child(program.Main(), IDC_APPLY));
    for (const auto& [szNumber, szEffect] :
         {std::pair{"2000000000", "한밤의 불꽃, 1"}, {"-2000000000", "\"a\" %d;.tfx"}, {"1e30", " b "}}) {
        ClickRow("Crate.skin");
        program.Run([=] {
            for (const int nID : fields)
                SetWindowTextA(GetDlgItem(hForm, nID), szNumber);
            SetWindowTextA(GetDlgItem(hForm, IDC_FX_NAME0 + 1), szEffect);
            ClickButton(GetDlgItem(hForm, IDC_APPLY));
        });
        if (!program.Boxes().empty()) {   // refused: each of them alone
            program.Run([=] {
                for (const int nID : fields)
                    SetWindowTextA(GetDlgItem(hForm, nID), nID == IDC_SEARCH_DISTANCE ? szNumber : "7");
                SetWindowTextA(GetDlgItem(hForm, IDC_FX_NAME0 + 1), "b");
                ClickButton(GetDlgItem(hForm, IDC_APPLY));
            });
            EXPECT_EQ(program.Boxes(), std::vector<CString>());
        }
        const auto getLine = [&] { return program.Run([] { return CTWEasyPropManagerDoc::Get()->FindSkin("Crate.skin")->MakeLine(); }); };
        const TWSkinListLine shown = getLine();
        SaveList("Changed.txt");
        program.Boxes();
        OpenList("Changed.txt");
        program.Boxes();
        const TWSkinListLine again = getLine();
        EXPECT_EQ(again.nClipType, shown.nClipType);
        EXPECT_EQ(again.nFxIndex, shown.nFxIndex);
        EXPECT_EQ(again.nShadowType, shown.nShadowType);
        EXPECT_EQ(again.fSearchDistance, shown.fSearchDistance);
        EXPECT_STREQ(again.szFxName[1], shown.szFxName[1]);
    }
}

TEST_F(PropTool, ModelsAreMeasuredAsTheyAreNow)
{
    const auto change = [this] { WriteBytes(GetPath("Tent.tm"), ReadBytes(GetPath("RockB.tm"))); };
    const auto open = [this] {
        OpenList("SkinList.txt");
        ShowPage(1);
        for (int i = 0; i < 10; ++i)
            for (const char* szSkin : {"Crate.skin", "Tent.skin"})
                ClickRow(szSkin);
        m_pProgram->ChooseFile(GetPath("Other.twattr").c_str());
        m_pProgram->Command(ID_FILE_SAVE_AS);
        m_pProgram->Boxes();
        EXPECT_LT(m_pProgram->Run([] { return Kernel().FindEmptySkinSlot(); }), 5);
        return GetColors(m_pProgram->Run([] { return CTWEasyPropManagerDoc::Get()->FindView<CTWAttrEditView>()->m_hWnd; })) +
               ReadBytes(GetPath("Other.twattr"));
    };
    ExpectFilesAreReadAnew(
        [this] {
            m_pProgram->Run([] { AfxGetApp()->WriteProfileString("WorkPath", "path", ""); });   // it goes with the program
            Stop();
            Start();
        },
        change, open);
}

TEST_F(PropTool, AListThatWasNotSavedIsOfferedAgain)
{
    GuiProgram& program = *m_pProgram;
    const CString strQuestion = "Skinlist가 변경되었습니다. 저장하시겠습니까?";
    program.Run([] {
        CTWEasyPropManagerDoc::Get()->SetListModified();
        CTWEasyPropManagerDoc::Get()->SetModifiedFlag();
    });
    for (int i = 0; i < 2; ++i) {
        program.Answer(IDNO);
        program.Answer(IDCANCEL);   // the program goes on
        program.Run([] { AfxGetMainWnd()->PostMessage(WM_CLOSE); });
        const std::vector<CString> boxes = program.Boxes();
        ASSERT_EQ(boxes.size(), 2u);
        EXPECT_EQ(boxes[0], strQuestion);
    }
}

TEST_F(PropTool, ASkinThatLeftItsGroupKeepsNoNumber)
{
    GuiProgram& program = *m_pProgram;
    const HWND hForm = GetParent(program.Child(program.Main(), IDC_APPLY));
    ClickRow("Fence.skin");
    program.Run([=] {
        CTWEasyPropManagerDoc& doc = *CTWEasyPropManagerDoc::Get();
        PropSkinInfo& fence = *doc.FindSkin("Fence.skin");
        const int nNumber = fence.nBufferIndex;
        fence.bRegistered = false;
        doc.ReleaseBufferIndex(nNumber);
        ClickButton(GetDlgItem(hForm, IDC_APPLY));   // the form still shows it
        EXPECT_EQ(FindFree(), nNumber);
        fence.bRegistered = true;
    });
}

TEST_F(PropTool, AValueThatIsRefusedStaysInItsField)
{
    GuiProgram& program = *m_pProgram;
    ClickRow("Crate.skin");
    const HWND hForm = GetParent(program.Child(program.Main(), IDC_APPLY)), hMain = program.Main();
    const std::vector<CString> refused = {"'Crate.skin'의 변경된 값을 적용하시겠습니까?", "Enter a whole number."};
    program.Run([=] {
        CTWEasyPropManagerDoc::Get()->SetModifiedFlag(false);
        SetWindowTextA(GetDlgItem(hForm, IDC_SHADOW_TYPE), "2x");
    });
    const std::function<void()> ways[] = {
        [&] { ClickRow("Tent.skin"); },
        [&] { program.Command(ID_SAVE_SKIN_LIST); },
        [&] { program.Run([=] { PostMessage(hMain, WM_CLOSE, 0, 0); }); },
    };
    for (const auto& leave : ways) {
        program.Answer(IDYES);
        leave();
        EXPECT_EQ(program.Boxes(), refused);
        ASSERT_TRUE(program.Run([=] { return IsWindow(hMain); }));
        EXPECT_EQ(program.Text(GetDlgItem(hForm, IDC_SHADOW_TYPE)), "2x");
    }
    program.Answer(IDNO);   // given up
    ClickRow("Tent.skin");
}

TEST_F(PropTool, TheCameraStaysOverTheCells)
{
    ClickRow("Tent.skin");
    ShowPage(1);
    const HWND hView = m_pProgram->Run([] { return CTWEasyPropManagerDoc::Get()->FindView<CTWAttrEditView>()->m_hWnd; });
    const auto seesCell = [=] {
        RECT client;
        GetClientRect(hView, &client);
        int nColumn, nRow;
        return CTWEasyPropManagerDoc::Get()->GetPreview().PickCell(client.right / 2, client.bottom / 2, &nColumn, &nRow);
    };
    for (int i = 0; i < 20; ++i)
        m_pProgram->Wheel(hView, 100, 100, 120);
    EXPECT_TRUE(m_pProgram->Run(seesCell)) << "wheel";
    m_pProgram->Command(ID_CAMERA_RESET);
    m_pProgram->Drag(hView, {{100, 400}, {100, 200}, {100, 20}}, MK_RBUTTON);
    EXPECT_GT(m_pProgram->Run([] { return CTWEasyPropManagerDoc::Get()->GetPreview().m_Camera.m_Position.y; }), 0) << "drag";
}

TEST_F(PropTool, ANewFileLeavesTheModelInView)
{
    GuiProgram& program = *m_pProgram;
    ClickRow("Tent.skin");
    ShowPage(1);
    program.Command(ID_CAMERA_INSIGHT);
    const HWND hView = program.Run([] { return CTWEasyPropManagerDoc::Get()->FindView<CTWAttrEditView>()->m_hWnd; });
    const auto look = [&] {
        std::vector<COLORREF> colors;
        for (int i = 1; i < 8; ++i)
            colors.push_back(program.Run([=] {
                RECT client;
                GetClientRect(hView, &client);
                return CDC(hView).GetPixel(client.right / 2 + 9 * i, client.bottom / 2 + 7 * i);
            }));
        return colors;
    };
    const std::vector<COLORREF> before = look();
    program.Answer(IDNO);
    program.Command(ID_FILE_NEW);
    program.Run([=] { InvalidateRect(hView, nullptr, false); });
    EXPECT_EQ(look(), before);
    program.Boxes();
}

TEST(PropToolStart, TellsWhenItsDataLiesElsewhere)
{
    GuiProgram program;
    EXPECT_TRUE(program.WaitForEnd());
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"The tool must be started in the folder where the game's data lies."});
}
