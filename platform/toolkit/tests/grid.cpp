/*
 * Drives a property grid in the running program as a user would, with clicks, typed text and keys,
 * and checks what it reports. The fixture starts the program, takes its active view as the grid
 * page and fills the grid with one category of six items. GuiProgram::Run hands a function to the
 * program and returns its result. Many tests compare TakeLog with the exact list of entries they
 * expect, such as "Count=12", so a missing, doubled or extra commit fails them.
 */
#include "program.h"
#include "qtwindow.h"
#include <QApplication>
#include <QToolTip>
#include <algorithm>

using Strings = std::vector<std::string>;

/// The grid of the first page, with a few items.
class GridTest : public testing::Test
{
protected:
    GridTest()
    {
        m_Program.Main();
        m_pPage = m_Program.Run([] { return static_cast<CGridPage*>(static_cast<CFrameWnd*>(AfxGetMainWnd())->GetActiveView()); });
        m_Program.Run([this] {
            CXTPPropertyGridItem* pCategory = Grid().AddCategory("속성 Values");
            // The pointer binds the item to a member of the fixture, where a test can see that an
            // accepted edit has arrived.
            pCategory->AddChildItem(new CXTPPropertyGridItem("Name", "Rowan", &m_strName))->SetDescription("What the unit is called.");
            pCategory->AddChildItem(new CXTPPropertyGridItemNumber("Count", 3, &m_nCount));
            pCategory->AddChildItem(new CXTPPropertyGridItemBool("Visible", true, &m_bVisible));
            pCategory->AddChildItem(new CXTPPropertyGridItemColor("Colour", RGB(200, 60, 30)));
            pCategory->AddChildItem(new CXTPPropertyGridItemSize("Size", {640, 480}));
            pCategory->AddChildItem(new CXTPPropertyGridItem("Fixed", "stays"))->SetReadOnly(true);
            pCategory->Expand();
        });
        // Drops what the start and the filling logged, so that a test sees only its own entries.
        TakeLog();
    }

    CXTPPropertyGrid& Grid() { return m_pPage->m_Grid; }

    void ClickValue(const char* szCaption)
    {
        // Read anew for each click, since added or expanded rows can move it. The point lies well
        // left of the arrow, which other tests click at the right end of the row.
        const RECT rect = m_Program.Run([=, this] { return Grid().FindItem(szCaption)->GetValueRect(); });
        m_Program.Click(Grid().m_hWnd, rect.left + 30, rect.top + 5);
    }

    GuiProgram m_Program;
    CGridPage* m_pPage;
    CString m_strName;
    int m_nCount = 0;
    bool m_bVisible = false;
};

TEST_F(GridTest, ShowsWholeWhatAColumnCuts)
{
    constexpr const char* szLong =
        "A caption that is longer than any column of a property grid will ever have room for, even on a wide screen";
    m_Program.Run([this] {
        Grid().FindItem("Name")->AddChildItem(new CXTPPropertyGridItem(szLong, ""));
        Grid().FindItem("Name")->Expand();
        // strcmp gives 0 only for the long caption, so that one expects its full text as the tip
        // and "Count", which fits, expects none.
        for (const char* szCaption : {"Count", szLong}) {
            const RECT row = Grid().GetItemRect(Grid().FindItem(szCaption));
            Grid().SendMessage(WM_MOUSEMOVE, 0, MAKELONG(40, row.top + 5));
            EXPECT_EQ(QToolTip::text(), strcmp(szCaption, szLong) ? "" : szLong);
        }
    });
}

TEST_F(GridTest, TellsEachEditOnce)
{
    ClickValue("Name");
    m_Program.Type("Alder");
    m_Program.Key(VK_RETURN);
    EXPECT_EQ(m_strName, "Alder");
    ClickValue("Count");
    m_Program.Type("12");
    ClickValue("Name");   // the loss of the focus commits too
    // Escape drops this text and the read-only row takes none, so the log holds just two entries,
    // one from Return and one from the click on another row.
    m_Program.Type("never");
    m_Program.Key(VK_ESCAPE);
    ClickValue("Fixed");
    m_Program.Type("x");
    m_Program.Key(VK_RETURN);
    EXPECT_EQ(TakeLog(), (Strings{"Name=Alder", "Count=12"}));
    EXPECT_EQ(m_nCount, 12);
    EXPECT_EQ(m_strName, "Alder");
}

TEST_F(GridTest, UndoBringsBackNothingOfAnotherValue)
{
    for (const char* szCaption : {"Name", "Count"}) {
        ClickValue(szCaption);
        m_Program.Type("7");
    }
    // This click commits Count, so both entries are logged before the undo. An undo that reached
    // back to Rowan, or to the 3 of Count, would make Return log a third one.
    ClickValue("Name");
    m_Program.Key('Z', MK_CONTROL);
    m_Program.Key(VK_RETURN);
    EXPECT_EQ(TakeLog(), (Strings{"Name=7", "Count=7"}));
}

TEST_F(GridTest, ADoubleClickTakesTheWholeValueOrChangesIt)
{
    const struct
    {
        const char *szItem, *szTyped, *szLog;
    } cases[] = {{"Name", "Alder", "Name=Alder"},
                 {"Count", "12", "Count=12"},
                 {"Colour", "1; 2; 3", "Colour=1; 2; 3"},
                 {"Visible", "", "Visible=False"}};
    // In the first three cases the double click marks the whole value and the typed text replaces
    // it. Visible gets no text: the double click itself turns True into False, and Return must not
    // add a second entry.
    for (const auto& c : cases) {
        const RECT rect = m_Program.Run([&] { return Grid().FindItem(c.szItem)->GetValueRect(); });
        m_Program.DoubleClick(Grid().m_hWnd, rect.left + 30, rect.top + 5);
        m_Program.Type(c.szTyped);
        m_Program.Key(VK_RETURN);
        EXPECT_EQ(TakeLog(), Strings{c.szLog});
    }
}

TEST_F(GridTest, AThirdClickTakesTheWholeValueToo)
{
    // The interval belongs to the whole application, so the old one is kept and put back. The
    // third press must fall within it to count as part of the same series.
    const int nInterval = m_Program.Run([] {
        const int nBefore = QApplication::doubleClickInterval();
        QApplication::setDoubleClickInterval(60'000);   // however slow the machine is
        return nBefore;
    });
    const RECT rect = m_Program.Run([this] { return Grid().FindItem("Name")->GetValueRect(); });
    m_Program.DoubleClick(Grid().m_hWnd, rect.left + 30, rect.top + 5);
    // If this press only set the caret, Alder would be typed into the middle of the old value.
    m_Program.PressAgain(Grid().m_hWnd, rect.left + 30, rect.top + 5);
    m_Program.Release(Grid().m_hWnd, rect.left + 30, rect.top + 5);
    m_Program.Run([=] { QApplication::setDoubleClickInterval(nInterval); });
    m_Program.Type("Alder");
    m_Program.Key(VK_RETURN);
    EXPECT_EQ(TakeLog(), Strings{"Name=Alder"});
}

TEST_F(GridTest, RefusesTextsThatAreNoValues)
{
    // The texts fail in different ways: a number with a tail (12x), one beyond the range of int
    // (1e99), a colour with a part that is no number, and fractions where whole numbers are
    // needed.
    const struct
    {
        const char *szItem, *szTyped;
    } cases[] = {{"Count", "abc"},          {"Count", "12x"},         {"Count", "nan"},   {"Count", "1e99"},
                 {"Colour", "red"},         {"Colour", "200; 60; x"}, {"Size", "large"},  {"Visible", "maybe"},
                 {"Colour", "0.5,0.2,0.1"}, {"Colour", "1.0; 0; 0"},  {"Size", "10.5; 3"}};
    for (const auto& c : cases) {
        const CString strBefore = m_Program.Run([&] { return Grid().FindItem(c.szItem)->GetValue(); });
        ClickValue(c.szItem);
        m_Program.Type(c.szTyped);
        m_Program.Key(VK_RETURN);
        EXPECT_EQ(m_Program.Run([&] { return Grid().FindItem(c.szItem)->GetValue(); }), strBefore) << c.szTyped;
        // The user has to be told of the refusal too, so a visible top-level window of the class
        // ToolTip must exist.
        const bool bTold = m_Program.Run([] {
            const QWidgetList widgets = QApplication::topLevelWidgets();
            return std::any_of(widgets.begin(), widgets.end(), [](const QWidget* pWidget) {
                return pWidget->isVisible() && GetWindowClass(FindWindowOf(pWidget)) == "ToolTip";
            });
        });
        EXPECT_TRUE(bTold) << c.szTyped;
    }
    EXPECT_EQ(TakeLog(), Strings());
    // Parts may be split by semicolons or commas, with or without blanks. The last text is
    // hexadecimal in mixed letter case: ff is 255, 5A is 90 and 28 is 40. It names the same colour
    // as the text before it and is logged all the same.
    for (const char* szColor : {"1; 2;3", "255,90 , 40", "ff5A28"}) {
        ClickValue("Colour");
        m_Program.Type(szColor);
        m_Program.Key(VK_RETURN);
    }
    ClickValue("Count");
    m_Program.Type(" -7");
    m_Program.Key(VK_RETURN);
    EXPECT_EQ(TakeLog(), (Strings{"Colour=1; 2; 3", "Colour=255; 90; 40", "Colour=255; 90; 40", "Count=-7"}));
}

TEST_F(GridTest, ItsRefusalsLeaveTheNextRowFree)
{
    ClickValue("Count");
    m_Program.Type("abc");
    m_Program.Key(VK_RETURN);
    const HWND hTip = m_Program.Run([this]() -> HWND {
        RECT next = Grid().GetItemRect(Grid().FindItem("Visible"));
        Grid().ClientToScreen(&next);
        for (const QWidget* pWidget : QApplication::topLevelWidgets())
            if (pWidget->isVisible() && GetWindowClass(FindWindowOf(pWidget)) == "ToolTip") {
                // In Qt, bottom() is the last pixel row inside the rectangle, so the tip must end
                // no lower than the top of the row below Count.
                EXPECT_LE(pWidget->frameGeometry().bottom(), next.top);
                return FindWindowOf(pWidget);
            }
        return nullptr;
    });
    // Without a tip there is no window to click, so the test stops here.
    ASSERT_TRUE(hTip);
    m_Program.Click(hTip, 40, 5);   // some displays give it the mouse
    // Name is the row above Count, where the tip lies, and the click has to reach it through the
    // tip.
    EXPECT_EQ(m_Program.Run([this] { return Grid().GetSelectedItem()->GetCaption(); }), "Name");
}

TEST_F(GridTest, AMarkedChoiceCountsWithoutReturn)
{
    const struct
    {
        const char* szHow;
        std::function<void()> end;
        Strings log;
    } cases[] = {{"command", [this] { m_Program.Command(ID_PAGE_COMMAND); }, {"Visible=False", "grid page"}},
                 {"click elsewhere", [this] { ClickValue("Fixed"); }, {"Visible=True"}},
                 {"Escape", [this] { m_Program.Key(VK_ESCAPE); }, {}},
                 {"other items", [this] { m_Program.Run([this] { Grid().ResetContent(); }); }, {}}};
    // The cases share one grid and build on each other. Visible starts as True, so the first marks
    // False and commits it before the command logs its own entry. The second goes back to True,
    // and the third marks False but drops it. ResetContent comes last because it leaves no rows.
    for (const auto& c : cases) {
        ClickValue("Visible");
        // Closes what the click on the value opened but leaves the row selected, so that the click
        // on the arrow starts from a closed list.
        m_Program.Key(VK_ESCAPE);
        const RECT row = m_Program.Run([this] { return Grid().GetItemRect(Grid().FindItem("Visible")); });
        m_Program.Click(Grid().m_hWnd, row.right - 5, row.top + 5);
        // True stands above False in the list, so this always marks the other value.
        m_Program.Key(m_bVisible ? VK_DOWN : VK_UP);
        c.end();
        EXPECT_EQ(TakeLog(), c.log) << c.szHow;
    }
}

TEST_F(GridTest, AClickElsewhereTakesNoNameThatDiffersInLetterCase)
{
    m_Program.Run([this] {
        CXTPPropertyGridItem* pItem = Grid().FindItem("Name");
        pItem->SetFlags(ITEM_HAS_COMBO_BUTTON);
        // The first choice differs from the value Rowan only in letter case. Leaving the row
        // without an edit must not swap in the spelling of the list.
        pItem->Constraints() = {"ROWAN", "Alder"};
    });
    for (const char* szRow : {"Name", "Fixed"})
        ClickValue(szRow);
    EXPECT_EQ(TakeLog(), Strings());
    EXPECT_EQ(m_Program.Run([this] { return Grid().FindItem("Name")->GetValue(); }), "Rowan");
}

TEST_F(GridTest, OffersChoicesAndColours)
{
    ClickValue("Visible");
    m_Program.Key(VK_ESCAPE);
    const RECT row = m_Program.Run([this] { return Grid().GetItemRect(Grid().FindItem("Visible")); });
    m_Program.Click(Grid().m_hWnd, row.right - 5, row.top + 5);
    // The open list has the focus, which is how its window is found. Its choice 1 is False, below
    // True.
    const HWND hList = m_Program.Run([] { return GetFocus(); });
    const RECT choice = m_Program.Run([=] { return GetListBoxItemRect(hList, 1); });
    m_Program.Click(hList, choice.left + 5, choice.top + 5);
    EXPECT_FALSE(m_bVisible);

    ClickValue("Colour");
    m_Program.Key(VK_ESCAPE);
    // Set before the arrow is clicked, because that click asks for the colour.
    m_Program.ChooseColor(RGB(1, 2, 3));
    const RECT color = m_Program.Run([this] { return Grid().GetItemRect(Grid().FindItem("Colour")); });
    m_Program.Click(Grid().m_hWnd, color.right - 5, color.top + 5);
    EXPECT_EQ(TakeLog(), (Strings{"Visible=False", "Colour=1; 2; 3"}));
}

TEST_F(GridTest, TheArrowOfAnOpenListClosesIt)
{
    ClickValue("Visible");
    m_Program.Key(VK_ESCAPE);
    const RECT row = m_Program.Run([this] { return Grid().GetItemRect(Grid().FindItem("Visible")); });
    const POINT arrow = {row.right - 5, row.top + 5};
    // An open list or edit takes the focus from the grid, so the focus tells whether one is open.
    const auto isOpen = [this] { return m_Program.Run([this] { return GetFocus() != Grid().m_hWnd; }); };
    // With single clicks the list goes open, closed by Escape, open, closed. In the quick round
    // the first press of the double click opens it again after Escape and the second closes it.
    for (const bool bQuick : {false, true}) {
        m_Program.Click(Grid().m_hWnd, arrow.x, arrow.y);
        EXPECT_TRUE(isOpen()) << bQuick;
        m_Program.Key(VK_ESCAPE);
        if (bQuick) {
            m_Program.DoubleClick(Grid().m_hWnd, arrow.x, arrow.y);
        } else {
            m_Program.Click(Grid().m_hWnd, arrow.x, arrow.y);
            EXPECT_TRUE(isOpen());   // also after Escape, with the mouse still there
            m_Program.Click(Grid().m_hWnd, arrow.x, arrow.y);
        }
        EXPECT_FALSE(isOpen()) << bQuick;
    }
    m_Program.Click(Grid().m_hWnd, arrow.x, arrow.y);
    m_Program.Run([this] { Grid().SetFocus(); });   // as a right click does
    // The list was closed by the loss of the focus, not by a press on its arrow. This press must
    // therefore open the edit of Name and not be swallowed as one that closes a list.
    ClickValue("Name");
    EXPECT_TRUE(isOpen()) << "the next press is another one";
    EXPECT_EQ(TakeLog(), Strings());
}

TEST_F(GridTest, OpensTheListOfAnItemThatTakesNoText)
{
    m_Program.Run([this] {
        CXTPPropertyGridItem* pItem = Grid().FindItem("Name")->GetParentItem()->AddChildItem(new CXTPPropertyGridItem("Kind", "Melee"));
        // With only this flag the value is chosen and not typed, so a click on it opens the list.
        pItem->SetFlags(ITEM_HAS_COMBO_BUTTON);
        pItem->Constraints() = {"Melee", "Range", "Siege"};
    });
    // Clicks on the same value open, close and open the list, and leave it open for the keys
    // below.
    for (const bool bOpen : {true, false, true}) {
        ClickValue("Kind");
        EXPECT_EQ(m_Program.Run([this] { return GetFocus() != Grid().m_hWnd; }), bOpen);
    }
    MSG key{};
    key.message = WM_KEYDOWN;
    key.wParam = 'S';
    EXPECT_TRUE(m_Program.Run([&] { return IsKeyOfEdit(&key); }));   // also where S is a key of the program
    m_Program.Type("S");
    m_Program.Key(VK_RETURN);
    EXPECT_EQ(TakeLog(), Strings{"Kind=Siege"});
    // The two letters together find Range and must still give a single entry.
    m_Program.Type("Ra");   // with the row selected, but its list closed
    m_Program.Key(VK_RETURN);
    EXPECT_EQ(TakeLog(), Strings{"Kind=Range"});
}

TEST_F(GridTest, ItemsMayGoInTheirOwnNotice)
{
    m_Program.Run([this] {
        // Empties the grid while it is still reporting the change. The item has to outlive
        // ResetContent for its caption to be read afterwards, and the grid must not go on with
        // rows it no longer has.
        m_pPage->m_OnNotice = [this](int nCode, CXTPPropertyGridItem* pItem) {
            if (nCode != GRID_VALUE_CHANGED)
                return;
            Grid().ResetContent();
            g_Log.push_back(pItem->GetCaption() + " is still there");
            Grid().AddCategory("New")->AddChildItem(new CXTPPropertyGridItem("Other", "1"));
        };
    });
    ClickValue("Count");
    m_Program.Type("5");
    ClickValue("Visible");   // commits, and is gone before it can be selected
    EXPECT_EQ(TakeLog(), (Strings{"Count=5", "Count is still there"}));
    // Neither the removed Visible nor the new Other may end up selected by the click that caused
    // the commit.
    EXPECT_EQ(m_Program.Run([this] { return Grid().GetSelectedItem(); }), nullptr);
    EXPECT_NE(m_Program.Run([this] { return Grid().FindItem("Other"); }), nullptr);
}
