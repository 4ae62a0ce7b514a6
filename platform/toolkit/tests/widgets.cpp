/*
 * Tests single widgets of the toolkit: a scroll view, a splitter, a resizable dialog and a folder
 * tree. The program from program.h serves as the host, and all but the dialog are put into its
 * active view. Windows are made, read and destroyed inside Run, while the wheel and the mouse are
 * driven from outside it. The expected numbers are pixels that follow from the sizes given at
 * creation.
 */
#include "program.h"
#include <filesystem>
#include <fstream>

static CFrameWnd& GetFrame() { return *static_cast<CFrameWnd*>(AfxGetMainWnd()); }

// Gives the window's rectangle in the client coordinates of its parent, so the window must have
// one.
static RECT GetPlace(const CWnd& window)
{
    RECT rect;
    window.GetWindowRect(&rect);
    window.GetParent()->ScreenToClient(&rect);
    return rect;
}

/// Draws a mark at a place far below the first page.
class CLongView : public CScrollView
{
public:
    void OnDraw(CDC* pDC) override { pDC->FillSolidRect({10, 900, 20, 910}, RGB(255, 0, 0)); }
};

TEST(Widgets, ScrollViewShowsWhatLiesBelow)
{
    GuiProgram program;
    program.Main();
    auto* pView = new CLongView;
    program.Run([=] {
        pView->Create(nullptr, "", WS_CHILD | WS_VISIBLE, {0, 0, 300, 200}, GetFrame().GetActiveView(), 50);
        // The width of 280 fits into 300 even beside a vertical bar of up to 20 pixels, so no
        // horizontal bar cuts the height of 200.
        pView->SetScrollSizes(CScrollView::MM_TEXT, {280, 1000});
    });
    EXPECT_EQ(program.Run([=] { return pView->GetVisibleSize().cy; }), 200);   // the bar beside takes no height
    program.Wheel(pView->m_hWnd, 50, 50, -120);
    EXPECT_EQ(program.Run([=] { return pView->GetScrollPosition().y; }), 30);   // three lines of a hundredth
    // Too far on purpose: the position stops at 1000 - 200 = 800.
    program.Run([=] { pView->ScrollToPosition({0, 5000}); });
    EXPECT_EQ(program.Run([=] { return pView->GetScrollPosition().y; }), 800);
    // The mark at 900 to 910 now appears at 100 to 110, so the point (15, 105) lies inside it.
    EXPECT_EQ(program.Pixel(pView->m_hWnd, 15, 105), RGB(255, 0, 0));
    program.Run([=] { pView->DestroyWindow(); });
}

TEST(Widgets, SplitterBarIsDragged)
{
    GuiProgram program;
    program.Main();
    CXTSplitterWnd splitter;
    program.Run([&] {
        CCreateContext context;
        splitter.CreateStatic(GetFrame().GetActiveView(), 1, 2);
        splitter.MoveWindow(0, 0, 400, 200);
        splitter.CreateView(0, 0, ClassOf<CEditView>(), {150, 100}, &context);
        splitter.CreateView(0, 1, ClassOf<CEditView>(), {10, 100}, &context);
    });
    const auto place = [&](int nColumn) { return program.Run([&] { return GetPlace(*splitter.GetPane(0, nColumn)); }); };
    EXPECT_EQ(place(0).right, 150);
    // The last column reaches the splitter's edge at 400, although a width of only 10 was asked
    // for.
    EXPECT_EQ(place(1).right, 400);
    // The press at 152 hits the bar, which lies from 150 to 155. The pane's edge then lands on the
    // pointer at 250, not at 150 + 98 = 248.
    program.Drag(splitter.m_hWnd, {{152, 50}, {200, 50}, {250, 50}});
    EXPECT_EQ(place(0).right, 250);
    EXPECT_EQ(place(1).left, 255);
    // splitter is a local object, so its window goes before the object does.
    program.Run([&] { splitter.DestroyWindow(); });
}

TEST(Widgets, ResizedDialogMovesItsControlsAndComesBackWhereItWas)
{
    GuiProgram program;
    program.Main();
    RECT first, again;
    // The first round places the dialog and destroys it. The second never moves it, so its place
    // can come only from what was kept under "Resized".
    for (RECT* pPlace : {&first, &again}) {
        CXTResizeDialog dialog;
        program.Run([&] {
            dialog.Create(200);
            // The text field keeps its left and top edges and stretches with the dialog. The
            // button below follows the lower right corner with all four edges.
            dialog.SetResize(1000, 0, 0, 1, 1);
            dialog.SetResize(IDCANCEL, 1, 1, 1, 1);
            dialog.KeepPlacement("Resized");
            dialog.ShowWindow(SW_SHOW);
            if (pPlace == &first)
                dialog.MoveWindow(200, 150, 500, 400);
        });
        program.Run([&] {
            const RECT text = GetPlace(*dialog.GetDlgItem(1000)), button = GetPlace(*dialog.GetDlgItem(IDCANCEL));
            // In both rounds the edges lie 10 short of the width 500 and the height 400 that only
            // the first round sets.
            EXPECT_EQ(text.right, 490);
            EXPECT_EQ(button.right, 490);
            EXPECT_EQ(button.bottom, 390);
            EXPECT_LT(text.bottom, button.top);
            // Must be read before DestroyWindow, after which there is no rectangle to ask for.
            dialog.GetWindowRect(pPlace);
            dialog.DestroyWindow();
        });
    }
    EXPECT_EQ(first.left, again.left);
    EXPECT_EQ(first.bottom, again.bottom);
}

TEST(Widgets, FolderTreeReadsWhatIsExpanded)
{
    GuiProgram program;
    program.Main();
    CFolderTree tree;
    const CString strPath = program.GetFolder() + "\\one\\가나";
    std::filesystem::create_directories(ToLinuxPath((strPath + "\\deep").c_str()));
    // The path is relative, so the current directory has to be the program's folder for the file
    // to lie beside the selected one.
    std::ofstream("one/file.txt").close();
    program.Run([&] {
        tree.Create(WS_VISIBLE, {0, 0, 300, 200}, GetFrame().GetActiveView(), 60);
        tree.SetPath(strPath.c_str());
        EXPECT_EQ(tree.GetPath(), strPath);
        // SetPath has selected the last folder of the path, so its parent item is "one".
        const HTREEITEM hOne = tree.GetParentItem(tree.GetSelectedItem());
        EXPECT_EQ(tree.GetItemText(hOne), "one");
        EXPECT_FALSE(tree.GetNextSiblingItem(tree.GetSelectedItem()));   // a file is no folder
        // "deep" has to be known as a child although nobody has expanded its parent.
        EXPECT_TRUE(tree.ItemHasChildren(tree.GetSelectedItem()));
        tree.DestroyWindow();
    });
}
