/*
 * Drives drag and drop and the clipboard through a running program. A target that logs its calls
 * is registered on one window, and the mouse is then pressed, moved and released over different
 * places. The log tells which calls reached the target, and the result of DoDragDrop tells what
 * the source learned. Both tests build their data with MakeBlock and read it back with GetText.
 */
#include "program.h"
#include <thread>

using Strings = std::vector<std::string>;

// The size counts the terminating zero, since GetText reads the block as a C string.
static HGLOBAL MakeBlock(const char* szText)
{
    const HGLOBAL hBlock = GlobalAlloc(GMEM_MOVEABLE, strlen(szText) + 1);
    strcpy(static_cast<char*>(GlobalLock(hBlock)), szText);
    return hBlock;
}

/// Takes texts that begin with a capital letter.
class CLoggingTarget : public COleDropTarget
{
public:
    UINT OnDragEnter(CWnd* pWnd, COleDataObject* pData, UINT nKeyFlags, POINT point) override
    {
        g_Log.push_back("enter");
        return OnDragOver(pWnd, pData, nKeyFlags, point);
    }
    UINT OnDragOver(CWnd*, COleDataObject* pData, UINT, POINT) override
    {
        // Without a text block GetText gives an empty string, whose [0] is the terminating zero,
        // so that is refused too.
        return isupper(GetText(*pData)[0]) ? DROPEFFECT_MOVE : DROPEFFECT_NONE;
    }
    void OnDragLeave(CWnd*) override { g_Log.push_back("leave"); }
    bool OnDrop(CWnd*, COleDataObject* pData, UINT, POINT) override
    {
        g_Log.push_back("drop " + GetText(*pData));
        return true;
    }

    static std::string GetText(const COleDataObject& data)
    {
        const HGLOBAL hBlock = data.GetGlobalData(CF_TEXT);
        const std::string text = hBlock ? static_cast<const char*>(GlobalLock(hBlock)) : "";
        // The text has been copied by now, so the block can go.
        GlobalFree(hBlock);
        return text;
    }
};

TEST(DragDrop, FindsTheTargetUnderThePointer)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    CEdit field, inner;
    CStatic area;
    CLoggingTarget target;
    program.Run([&] {
        CWnd* pView = static_cast<CFrameWnd*>(AfxGetMainWnd())->GetActiveView();
        area.Create("", WS_VISIBLE, {300, 100, 500, 200}, pView);
        // In the view's coordinates it covers 310,110 to 400,132, around the point 330,120 used
        // below. The search for a target must therefore go on from the edit field to the area
        // around it.
        inner.Create(WS_VISIBLE, {10, 10, 100, 32}, &area, 5);   // without a target of its own
        target.Register(&area);
        TakeLog();
    });
    const auto drag = [&](const char* szText, POINT to, bool bEscape) {
        // No drop effect has this value, so it would show that DoDragDrop never answered.
        UINT nEffect = 99;
        program.Press(hMain, 20, 300);
        // DoDragDrop does not return until the drag ends, so it runs from a second thread while
        // this one moves the mouse.
        std::thread loop([&] {
            program.Run([&] {
                COleDataSource source;
                source.CacheGlobalData(CF_TEXT, MakeBlock(szText));
                nEffect = source.DoDragDrop();
            });
        });
        // Moves sent before the drag has captured the mouse would not belong to it.
        EXPECT_TRUE(program.WaitFor([] { return GetCapture() != nullptr; }));
        program.Move(hMain, to.x, to.y, MK_LBUTTON);
        if (bEscape)
            program.Key(VK_ESCAPE);
        program.Release(hMain, to.x, to.y);
        // nEffect is written by the other thread and may be read only after the join.
        loop.join();
        return nEffect;
    };
    EXPECT_EQ(drag("Spear", {330, 120}, false), DROPEFFECT_MOVE);
    EXPECT_EQ(TakeLog(), (Strings{"enter", "drop Spear"}));
    // A refused text still enters the target, but the release then counts as leaving.
    EXPECT_EQ(drag("shield", {330, 120}, false), DROPEFFECT_NONE);
    EXPECT_EQ(TakeLog(), (Strings{"enter", "leave"}));
    EXPECT_EQ(drag("Spear", {330, 120}, true), DROPEFFECT_NONE);
    EXPECT_EQ(TakeLog(), (Strings{"enter", "leave"}));
    EXPECT_EQ(drag("Spear", {100, 400}, false), DROPEFFECT_NONE);
    EXPECT_EQ(TakeLog(), Strings());
    // Locals die in reverse order, target before area, so the window is destroyed while its target
    // still lives.
    program.Run([&] { area.DestroyWindow(); });
}

TEST(DragDrop, ClipboardKeepsABlockOfEachFormat)
{
    GuiProgram program;
    program.Main();
    program.Run([] {
        const UINT nFormat = RegisterClipboardFormatA("TW_TEST_DATA");
        COleDataSource source;
        source.CacheGlobalData(CF_TEXT, MakeBlock("old"));
        // The second block of a format takes the place of the first, as the last check shows.
        source.CacheGlobalData(CF_TEXT, MakeBlock("text"));
        source.CacheGlobalData(nFormat, MakeBlock("data"));
        source.SetClipboard();
        COleDataObject data;
        data.AttachClipboard();
        EXPECT_TRUE(data.IsDataAvailable(nFormat));
        EXPECT_FALSE(data.IsDataAvailable(RegisterClipboardFormatA("TW_OTHER")));
        EXPECT_EQ(CLoggingTarget::GetText(data), "text");
    });
}
