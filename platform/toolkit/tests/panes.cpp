/*
 * Drives a small docking-pane program as a user would and checks what its frame, bars and pages
 * do. A test makes a GuiProgram, calls Main(), and then reaches the windows through functions
 * handed to Run, which gives their results back. Two things are observed: the log that the
 * program's handlers append to and TakeLog empties, and the screen rectangles that GetPlaces
 * collects. Start-up writes to the log too, so a test that compares the log has to take those
 * entries first.
 */
#include "program.h"
#include <QApplication>
#include <QKeyEvent>
#include <QMenuBar>

using Strings = std::vector<std::string>;

// The cast is unchecked. It holds because the application's document template names CPanesFrame as
// its frame class.
static CPanesFrame& GetFrame() { return *static_cast<CPanesFrame*>(AfxGetMainWnd()); }

/// Rectangles of the windows in the panes that show one, on the screen.
static std::map<UINT, RECT> GetPlaces()
{
    // Panes without a visible window get no entry, so the map's size is the number of panes in
    // view and at() throws for a hidden one.
    std::map<UINT, RECT> places;
    for (const auto& pPane : GetFrame().m_Panes.GetPanes()) {
        // A pane has no window until it first comes into view, hence the null test before the
        // visibility test.
        if (pPane->GetWindow() && pPane->GetWindow()->IsWindowVisible())
            pPane->GetWindow()->GetWindowRect(&places[pPane->GetID()]);
    }
    return places;
}

// Compares the four edges one by one, so a window that moved and one that changed its size both
// fail. A difference of exactly nPixels still passes.
static bool IsNear(const RECT& a, const RECT& b, int nPixels)
{
    return abs(a.left - b.left) <= nPixels && abs(a.top - b.top) <= nPixels && abs(a.right - b.right) <= nPixels &&
           abs(a.bottom - b.bottom) <= nPixels;
}

// Windows are made on demand: CPanesFrame::OnPane logs "show" and attaches a window when a pane
// asks for one. The log therefore tells which panes asked, and how often.
TEST(Panes, AskForTheirWindowsWhenTheyComeIntoView)
{
    GuiProgram program;
    program.Main();
    // after the frame is made, in order of creation; the three behind tabs not yet
    EXPECT_EQ(TakeLog(), (Strings{"created", "show 200", "show 201", "show 202", "show 203", "show 204"}));

    const std::map<UINT, RECT> places = program.Run(GetPlaces);
    // Eight panes less 205, 206 and 207, which are tabs on 200. The assertion stops the test here,
    // since the at() calls below would throw for a missing pane.
    ASSERT_EQ(places.size(), 5u);
    const auto width = [&](UINT nID) { return places.at(nID).right - places.at(nID).left; };
    // 250 and 200 are the widths that the frame's table asks for in the rows of 201 and 203.
    EXPECT_NEAR(width(201), 250, 10);
    EXPECT_NEAR(width(203), 200, 10);
    EXPECT_LT(places.at(202).bottom, places.at(201).top);   // beside its neighbour, above it
    EXPECT_GT(places.at(204).top, places.at(203).bottom);
    EXPECT_GT(places.at(200).left, places.at(203).right);   // the sides were docked later, so they reach further
    EXPECT_LT(places.at(200).right, places.at(201).left);

    // 206 has been behind the tab of 200 and asks for its window now, so one entry is expected.
    program.Run([] { GetFrame().m_Panes.ShowPane(206); });
    EXPECT_EQ(TakeLog(), (Strings{"show 206"}));
    // Were 206 not in view, operator[] would add a zero rectangle, and the comparison would fail
    // instead of throwing.
    EXPECT_TRUE(IsNear(program.Run(GetPlaces)[206], places.at(200), 3));   // behind whose tab it was
    // A close by ClosePane sends the frame no notice: the log taken below must be empty, without a
    // "close 203" either.
    program.Run([] { GetFrame().m_Panes.ClosePane(203); });
    EXPECT_TRUE(program.Run([] { return GetFrame().m_Panes.IsPaneClosed(203); }));
    program.Run([] { GetFrame().m_Panes.ShowPane(203); });
    EXPECT_EQ(TakeLog(), Strings());   // it has kept its window
    EXPECT_TRUE(program.Run([] { return GetFrame().m_Panes.FindPane(203)->GetWindow()->IsWindowVisible(); }));
}

// Panes and bars are saved in two separate stores. Loading the bars must leave the panes as they
// are, and loading the layout must then bring the panes back.
TEST(Panes, KeepTheirLayoutWhateverHappensToTheBars)
{
    GuiProgram program;
    program.Main();
    const std::map<UINT, RECT> first = program.Run(GetPlaces);
    program.Run([] {
        // Both states are saved before the three changes that follow: a closed pane, a floating
        // pane and a hidden toolbar.
        GetFrame().m_Panes.SaveLayout("Normal");
        GetFrame().GetCommandBars().SaveState("Bars");
        GetFrame().m_Panes.ClosePane(204);
        GetFrame().m_Panes.FindPane(201)->Float(true);
        GetFrame().GetCommandBars().GetToolBars()[1]->Show(false);
    });
    const std::map<UINT, RECT> changed = program.Run(GetPlaces);
    program.Run([] { EXPECT_TRUE(GetFrame().GetCommandBars().LoadState("Bars")); });
    EXPECT_TRUE(program.Run([] { return GetFrame().GetCommandBars().GetToolBars()[1]->IsVisible(); }));
    // 204 is still closed and 201 still floats, for only the bars were loaded. The number of
    // visible panes has to stay as it was after the changes.
    EXPECT_EQ(program.Run(GetPlaces).size(), changed.size());
    EXPECT_TRUE(program.Run([] { return GetFrame().m_Panes.FindPane(201)->IsFloating(); }));

    program.Run([] { EXPECT_TRUE(GetFrame().m_Panes.LoadLayout("Normal")); });
    const std::map<UINT, RECT> restored = program.Run(GetPlaces);
    // Checked before the loop, because restored.at() throws for a pane that did not come back.
    ASSERT_EQ(restored.size(), first.size());
    for (const auto& [nID, place] : first)
        EXPECT_TRUE(IsNear(restored.at(nID), place, 3)) << nID;
    // A name that was never saved is reported by the result.
    program.Run([] { EXPECT_FALSE(GetFrame().m_Panes.LoadLayout("Unknown")); });
}

// The slider in the frame has the focus while the key goes to the floating pane's own top-level
// window. The key must still arrive at the slider, whose move the frame logs.
TEST(Panes, FloatingOnesLeaveKeysToTheFrame)
{
    GuiProgram program;
    program.Main();
    program.Run([] {
        GetFrame().m_Panes.FindPane(201)->Float(true);
        SetFocus(GetFrame().m_pZoom->m_hWnd);
    });
    // Drops the start-up entries, so that the log below holds the key's effect alone.
    TakeLog();
    program.Run([] {
        // A floating pane is recognised as a visible top-level widget of the type Qt::Tool.
        // sendEvent delivers at once and does not take the event over, so it can live on the
        // stack.
        for (QWidget* pWidget : QApplication::topLevelWidgets()) {
            QKeyEvent right(QEvent::KeyPress, Qt::Key_Right, Qt::NoModifier);
            if (pWidget->windowType() == Qt::Tool && pWidget->isVisible())
                QApplication::sendEvent(pWidget, &right);
        }
    });
    // One entry with the position 1: the slider moved one step from 0, and the key was not handled
    // twice.
    EXPECT_EQ(TakeLog(), (Strings{"zoom 1"}));
}

// A pane that has the focus while it is closed or covered must hand it to the active view. One
// that starts to float stays visible and keeps it.
TEST(Panes, KeepNoKeysWhenTheyLeaveTheView)
{
    GuiProgram program;
    program.Main();
    // The cases run one after another in the same program, so none may disturb the pane of a later
    // one. The lambdas capture nothing, which lets them convert to plain function pointers.
    const struct
    {
        UINT nPane;
        void (*pfnLeave)();
        bool bKeepsFocus;
    } cases[] = {{203, [] { GetFrame().m_Panes.ClosePane(203); }, false},
                 {200, [] { GetFrame().m_Panes.ShowPane(206); }, false},   // its tab covers 200
                 {201, [] { GetFrame().m_Panes.FindPane(201)->Float(true); }, true}};
    for (const auto& c : cases) {
        // Taken before the pane leaves, while its window is sure to exist: 200, 201 and 203 are in
        // view from the start.
        const HWND hPane = program.Run([&] { return GetFrame().m_Panes.FindPane(c.nPane)->GetWindow()->m_hWnd; });
        program.Run([=] { SetFocus(hPane); });
        program.Run(c.pfnLeave);
        const HWND hExpected = c.bKeepsFocus ? hPane : program.Run([] { return GetFrame().GetActiveView()->m_hWnd; });
        EXPECT_EQ(program.Run(GetFocus), hExpected) << c.nPane;
    }
}

// 200 shares its place with the tabs 205 to 207. After floating and docking again it must be the
// tab in front, not one that another covers.
TEST(Panes, LieInFrontOfOtherTabsWhenTheyArePutBack)
{
    GuiProgram program;
    program.Main();
    for (const bool bFloat : {true, false})
        program.Run([=] { GetFrame().m_Panes.FindPane(200)->Float(bFloat); });
    EXPECT_FALSE(program.Run([] { return GetFrame().m_Panes.IsPaneCovered(200); }));
}

TEST(Panes, LeaveADamagedLayoutAlone)
{
    GuiProgram program;
    program.Main();
    program.Run([] {
        CWinApp& app = *AfxGetApp();
        // Because of the &&, the bars are loaded only if the layout was. With damaged bars the
        // first call has to succeed and the second has to fail.
        const auto loads = [] { return GetFrame().m_Panes.LoadLayout("Normal") && GetFrame().GetCommandBars().LoadState("Bars"); };
        GetFrame().m_Panes.SaveLayout("Normal");
        GetFrame().GetCommandBars().SaveState("Bars");
        // The layout's name is the entry within "DockingPanes", whereas the name of the bars'
        // state is the section and "State" the entry.
        for (const auto& [szSection, szEntry] : {std::pair{"DockingPanes", "Normal"}, {"Bars", "State"}}) {
            const std::vector<BYTE> whole = app.GetProfileBinary(szSection, szEntry);
            std::vector<BYTE> damaged = whole;
            // Flips a single bit in the middle and keeps the length, so the damage can be noticed
            // only by the content.
            damaged[whole.size() / 2] ^= 0x40;
            app.WriteProfileBinary(szSection, szEntry, damaged.data(), UINT(damaged.size()));
            EXPECT_FALSE(loads()) << szSection;
            // The whole data goes back before the next round, which needs both stores to load.
            app.WriteProfileBinary(szSection, szEntry, whole.data(), UINT(whole.size()));
            EXPECT_TRUE(loads()) << szSection;
        }
    });
}

// A toolbar's commands are stored only when they differ from its own. An unchanged bar leaves no
// entry, and a changed one comes back as chosen.
TEST(Bars, KeepOnlyTheButtonsThatTheUserChose)
{
    GuiProgram program;
    program.Main();
    program.Run([] {
        CCommandBars& bars = GetFrame().GetCommandBars();
        CToolBar& bar = *bars.GetToolBars()[0];
        // The entry ends in the toolbar's resource ID, here "Commands100".
        const std::string kept = "Commands" + std::to_string(g_Resources.toolbars[0].nID);
        // chosen is built from own in the same declaration, so own has to stand first. It lacks
        // the last command.
        const std::vector<UINT> own = bar.GetCommands(), chosen(own.begin(), own.end() - 1);
        bars.SaveState("Buttons");
        EXPECT_TRUE(AfxGetApp()->GetProfileBinary("Buttons", kept.c_str()).empty());
        bar.SetCommands(chosen);
        bars.SaveState("Buttons");
        // Puts the full set back, so that the comparison below can succeed only if LoadState
        // changes the bar.
        bar.SetCommands(own);
        bars.LoadState("Buttons");
        EXPECT_EQ(bar.GetCommands(), chosen);
    });
}

TEST(Panes, ComeBackThroughTheViewMenu)
{
    GuiProgram program;
    program.Main();
    // Opens the View menu, triggers the row with this text and returns whether it was checked,
    // which means that the pane was open.
    const auto choose = [&](const char* szPane) {   // gives its check mark before
        program.Run([] { GetFrame().GetCommandBars().OpenMenu('V'); });
        return program.Run([=] {
            const auto* pPopup = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            EXPECT_TRUE(pPopup) << "no menu";
            // EXPECT_TRUE does not stop the function, so a missing menu is replaced by an empty
            // list and ends at the failure below.
            for (QAction* pAction : pPopup ? pPopup->actions() : QList<QAction*>()) {
                if (pAction->text() != szPane)
                    continue;
                // Read before trigger(), which toggles a checkable action.
                const bool bChecked = pAction->isChecked();
                pAction->trigger();
                // trigger() does not close the menu as a click would, so it is closed here, before
                // the next one is opened.
                QApplication::activePopupWidget()->close();
                return bChecked;
            }
            ADD_FAILURE() << "no row " << szPane;
            return false;
        });
    };
    const auto isClosed = [&](UINT nID) { return program.Run([=] { return GetFrame().m_Panes.IsPaneClosed(nID); }); };
    EXPECT_TRUE(choose("Workspace"));
    EXPECT_TRUE(isClosed(203));
    EXPECT_FALSE(choose("Workspace"));
    EXPECT_FALSE(isClosed(203));
    // The menu asks the frame first, and OnPane answers 0 for the first pane, 200, so it stays
    // open although its row was chosen.
    EXPECT_TRUE(choose("Frame Control"));
    EXPECT_FALSE(isClosed(200)) << "the program refuses";
}

TEST(Bars, SwitchesShowThatTheyAreOff)
{
    GuiProgram program;
    program.Main();
    // Switches the status bar off. The second Command at the end switches it on again.
    program.Command(ID_VIEW_STATUS_BAR);
    program.Run([] { GetFrame().GetCommandBars().OpenMenu('V'); });
    program.Run([] {
        auto* pPopup = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(pPopup);
        // The status bar's row is the first of the View menu in g_Resources. It must stay
        // checkable while off, not merely lose its mark.
        EXPECT_TRUE(pPopup->actions().front()->isCheckable());
        EXPECT_FALSE(pPopup->actions().front()->isChecked());
        pPopup->close();
    });
    program.Command(ID_VIEW_STATUS_BAR);
    EXPECT_TRUE(program.IsChecked(ID_VIEW_STATUS_BAR));
}

// Loads a layout that was saved with all panes closed. The panes that are open at that time must
// stay open.
TEST(Panes, AreThereEvenWhenAllWereClosed)
{
    GuiProgram program;
    program.Main();
    program.Run([] {
        CXTPDockingPaneManager& panes = GetFrame().m_Panes;
        // Closes 200 as well, since ClosePane does not ask the frame as the menu does.
        for (const auto& pPane : panes.GetPanes())
            panes.ClosePane(pPane->GetID());
        panes.SaveLayout("Empty");
        for (const UINT nID : {201, 203})
            panes.ShowPane(nID);
        panes.LoadLayout("Empty");
        EXPECT_FALSE(panes.IsPaneClosed(201));
        EXPECT_FALSE(panes.IsPaneClosed(203));
    });
}

// Escape in an open menu must close it and also take the focus off the menu bar, back to the
// control that had it before.
TEST(Bars, EscapeLeavesTheMenuBarToo)
{
    GuiProgram program;
    program.Main();
    const HWND hZoom = program.Run([] { return GetFrame().m_pZoom->m_hWnd; });
    program.Run([=] { SetFocus(hZoom); });
    program.Run([] { GetFrame().GetCommandBars().OpenMenu('V'); });
    program.Run([] {
        // Returns from the lambda if there is no menu, so that sendEvent below gets no null
        // receiver.
        ASSERT_TRUE(QApplication::activePopupWidget());
        QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
        QApplication::sendEvent(QApplication::activePopupWidget(), &escape);
        EXPECT_FALSE(qobject_cast<QMenuBar*>(QApplication::focusWidget()));
    });
    EXPECT_EQ(program.Run([] { return GetFocus(); }), hZoom);
}

TEST(Bars, HostControlsThatReportToTheFrame)
{
    GuiProgram program;
    program.Main();
    TakeLog();
    const HWND hZoom = program.Run([] { return GetFrame().m_pZoom->m_hWnd; });
    program.Run([=] { SetFocus(hZoom); });
    // The slider lies in a toolbar, yet its scroll message has to reach CPanesFrame::OnHScroll,
    // which logs the new position.
    program.Key(VK_RIGHT);
    EXPECT_EQ(TakeLog(), (Strings{"zoom 1"}));

    // a button's click is a command of the active page
    const RECT button = program.Run([] { return GetFrame().GetCommandBars().GetToolBars()[0]->GetButtonRect(ID_PAGE_COMMAND); });
    const HWND hMain = program.Main();
    POINT at = {(button.left + button.right) / 2, (button.top + button.bottom) / 2};
    // The button's rectangle is in screen coordinates, while Click takes a point within the
    // window.
    program.Run([&] { ScreenToClient(hMain, &at); });
    program.Click(hMain, at.x, at.y);
    EXPECT_EQ(TakeLog(), (Strings{"grid page"}));
}

TEST(Tabs, TheShownPageIsTheActiveView)
{
    GuiProgram program;
    program.Main();
    TakeLog();
    // The view fills the frame's AFX_IDW_PANE_FIRST child. The cast holds because the document
    // template names CPages as the view class.
    auto* pPages = program.Run([] { return static_cast<CPages*>(CWnd::FromHandle(::GetDlgItem(GetFrame().m_hWnd, AFX_IDW_PANE_FIRST))); });
    // The same command is sent before and after the click on the second tab. Each page logs its
    // own name, which shows where the command went.
    program.Command(ID_PAGE_COMMAND);
    const RECT tab = program.Run([=] { return pPages->GetTabRect(1); });
    program.Click(pPages->m_hWnd, tab.left + 5, tab.top + 5);
    program.Command(ID_PAGE_COMMAND);
    EXPECT_EQ(TakeLog(), (Strings{"grid page", "panel page"}));

    auto* pPage = program.Run([=] { return static_cast<CPanelPage*>(pPages->GetPage(1)); });
    const RECT link = program.Run([=] { return pPage->m_Panel.GetItemRect(pPage->m_Panel.FindItem(12)); });
    program.Click(pPage->m_Panel.m_hWnd, link.left + 5, link.top + 5);
    const auto clickBox = [&](const RECT& rect) { program.Click(pPage->m_Box.m_hWnd, rect.left + 5, rect.top + 5); };
    // Item 0 is the "Pointer" that each folder starts with, so 2 is "Button" and 3 is the disabled
    // "List Box".
    clickBox(program.Run([=] { return pPage->m_Box.GetItemRect(2); }));
    clickBox(program.Run([=] { return pPage->m_Box.GetItemRect(3); }));   // disabled
    clickBox(program.Run([=] { return pPage->m_Box.GetFolderRect(1); }));
    // The numbers after "tool" are the notice's code and its index: item 2 was clicked, then
    // folder 1 was opened. The disabled item leaves no entry.
    EXPECT_EQ(TakeLog(), (Strings{"link 12", "tool 1 2", "tool 2 1"}));

    // With the shown page closed, the grid page has to become the active view again and receive
    // the command.
    program.Run([=] { pPages->ClosePage(1); });
    program.Command(ID_PAGE_COMMAND);
    EXPECT_EQ(TakeLog(), (Strings{"grid page"}));
}
