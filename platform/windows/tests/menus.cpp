/*
 * Plays the user of a small window program and checks what menus, accelerators, dialogs, boxes,
 * dropped files and the clipboard then do. A GuiProgram runs the program, and Run carries a lambda
 * over to it. To test something modal, a handler goes into g_OnMessage and a message is posted to
 * the main window: the handler opens the menu or dialog, while the test is free to send keys and
 * to wait for the end. Handlers that refer to a test's locals must be taken out of g_OnMessage
 * before those locals die, which is why such tests end by setting it to nullptr.
 */
#include "program.h"
#include "qtwindow.h"

#include <QApplication>
#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QPushButton>
#include <QScreen>
#include <QTimer>
#include <filesystem>
#include <fstream>

// Menu 100 holds Copy 101, Paste 102, a separator and Delete 103. Up from nothing lands on 103, Up
// again passes the separator to 102, and Return posts 102.
TEST(Menu, PostsTheChosenCommand)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    std::vector<int> commands, hovered;
    program.Run([&] {
        // It returns false throughout, so the default handling still follows; the test only
        // listens.
        g_OnMessage = [&](HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM, LRESULT*) {
            if (nMessage == WM_USER) {
                CMenu menu;
                menu.LoadMenu(100);
                menu.EnableMenuItem(101, MF_GRAYED);
                // Without TPM_RETURNCMD the choice arrives as a WM_COMMAND at hWnd.
                menu.FindPopup("Edit")->TrackPopupMenu(0, 100, 100, hWnd);   // the menu dies before its command arrives
            }
            if (nMessage == WM_COMMAND)
                commands.push_back(LOWORD(wParam));
            if (nMessage == WM_MENUSELECT)
                hovered.push_back(LOWORD(wParam));
            return false;
        };
        // Posted, not sent: Run has to return while the menu is still to open, or nobody could
        // press its keys.
        PostMessage(hMain, WM_USER, 0, 0);
    });
    // Keys sent before the menu's loop runs would miss the menu, so the test stops here if it
    // never opens.
    ASSERT_TRUE(program.WaitFor(IsModalLoop));
    program.Key(VK_UP);   // the last entry
    program.Key(VK_UP);   // over the separator
    program.Key(VK_RETURN);
    EXPECT_TRUE(program.WaitFor([] { return !IsModalLoop(); }));
    // The command is still in the queue when the menu's loop ends; an empty Run returns once the
    // waiting messages are served.
    program.Run([] {});
    EXPECT_EQ(commands, std::vector<int>{102});
    // The final 0 is the WM_MENUSELECT that tells of the menu's closing.
    EXPECT_EQ(hovered, (std::vector<int>{103, 102, 0}));
    program.Run([] { g_OnMessage = nullptr; });
}

// The break before Four makes two columns: One, Two, Three and Four, Five, Six. Down, Down goes
// from 1 past the grey 2 to 3. Down, Right goes from 1 across to 4. Up starts at the last entry,
// 6, Left crosses to 3, and a second Left stays there. Escape chooses nothing and gives 0.
TEST(Menu, InColumnsIsChosenFromWithKeys)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    const struct
    {
        std::vector<UINT> keys;
        UINT nChosen;
    } cases[] = {{{VK_DOWN, VK_DOWN, VK_RETURN}, 3},   // over the grey entry
                 {{VK_DOWN, VK_RIGHT, VK_RETURN}, 4},
                 {{VK_UP, VK_LEFT, VK_LEFT, VK_RETURN}, 3},
                 {{VK_DOWN, VK_ESCAPE}, 0}};
    for (const auto& c : cases) {
        // Neither an entry nor the 0 of Escape, so a menu that never returned shows up as a wrong
        // result.
        UINT nChosen = 99;
        program.Run([&] {
            // Refers to this round's nChosen; the next round puts its own handler in place before
            // it posts WM_USER.
            g_OnMessage = [&](HWND hWnd, UINT nMessage, WPARAM, LPARAM, LRESULT*) {
                if (nMessage == WM_USER) {
                    CMenu menu;
                    menu.AppendMenu(0, 1, "One");
                    menu.AppendMenu(MF_GRAYED, 2, "Two");
                    menu.AppendMenu(0, 3, "Three");
                    menu.AppendMenu(MF_MENUBARBREAK, 4, "Four");
                    menu.AppendMenu(0, 5, "Five");
                    menu.AppendMenu(0, 6, "Six");
                    // With TPM_RETURNCMD the choice is the return value, and 0 means that none was
                    // made.
                    nChosen = menu.TrackPopupMenu(TPM_RETURNCMD, 100, 100, hWnd);
                }
                return false;
            };
            PostMessage(hMain, WM_USER, 0, 0);
        });
        ASSERT_TRUE(program.WaitFor(IsModalLoop));
        for (const UINT nKey : c.keys)
            program.Key(nKey);
        EXPECT_TRUE(program.WaitFor([] { return !IsModalLoop(); }));
        // Read by way of Run, since the end of the modal loop comes a little before TrackPopupMenu
        // has returned and its result is stored.
        EXPECT_EQ(program.Run([&] { return nChosen; }), c.nChosen);
    }
    program.Run([] { g_OnMessage = nullptr; });
}

// Table 100 has the character f for 201 and the key F5 for 202. With the focus on the main window
// both are taken. In the edit field f has to remain text, while F5, which types nothing, still
// works; hence 201, 202, 202.
TEST(Accelerators, LeaveTypingAlone)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    std::vector<UINT> commands;
    HWND hEdit = nullptr;
    program.Run([&] {
        hEdit = MakeChild(CLASS_EDIT, "", 0, {10, 10, 200, 32}, 1);
        SetFocus(hMain);
        g_OnMessage = [&](HWND, UINT nMessage, WPARAM wParam, LPARAM lParam, LRESULT*) {
            // An accelerator's command has lParam 0. The edit field's own notices, such as that of
            // getting the focus, carry its handle there and are left out.
            if (nMessage == WM_COMMAND && !lParam)
                commands.push_back(LOWORD(wParam));
            return false;
        };
    });
    // the test program has no loop with accelerators, so the records are shown to them here
    const auto press = [&](UINT nMessage, WPARAM nKey) {
        return program.Run([=] {
            // Addressed to the window with the focus, as a real key would be; this is what tells
            // typing in the field from a key to the main window.
            const MSG msg = {GetFocus(), nMessage, nKey, 0, 0, {}, 0};
            return TranslateAccelerator(hMain, 100, &msg);
        });
    };
    EXPECT_TRUE(press(WM_CHAR, 'f'));
    EXPECT_TRUE(press(WM_KEYDOWN, VK_F5));
    program.Run([=] { SetFocus(hEdit); });
    EXPECT_FALSE(press(WM_CHAR, 'f'));
    EXPECT_TRUE(press(WM_KEYDOWN, VK_F5));
    EXPECT_EQ(commands, (std::vector<UINT>{201, 202, 202}));
    program.Run([] { g_OnMessage = nullptr; });
}

// Walks dialog 100 by keyboard: from edit 1000 to 1001 and back, then backwards around the end to
// Cancel. It also follows the default button, which decides what Return does, and closes the
// dialog once by Return and once by Escape.
TEST(Dialog, KeysMoveAndPress)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    intptr_t nResult = 0;
    program.Run([&] {
        g_OnMessage = [&](HWND hWnd, UINT nMessage, WPARAM, LPARAM, LRESULT*) {
            if (nMessage == WM_USER)
                nResult = DialogBox(100, hWnd, [](HWND hDialog, UINT nMessage, WPARAM wParam, LPARAM) {
                    // Return and Escape reach the dialog as the commands IDOK and IDCANCEL, like
                    // clicks on the buttons.
                    if (nMessage == WM_COMMAND && (LOWORD(wParam) == IDOK || LOWORD(wParam) == IDCANCEL))
                        EndDialog(hDialog, intptr_t(wParam));
                    // True for WM_INITDIALOG leaves the first focus to the dialog, which gives it
                    // to edit 1000.
                    return nMessage == WM_INITDIALOG || nMessage == WM_COMMAND;
                });
            return false;
        };
        PostMessage(hMain, WM_USER, 0, 0);
    });
    // The dialog is found by the title it has in g_Resources.
    program.Top("모든 컨트롤");
    const auto focus = [&] { return program.Run([] { return GetDlgCtrlID(GetFocus()); }); };
    EXPECT_EQ(focus(), 1000);
    program.Type("새 이름");   // the focus selects the text
    program.Key(VK_TAB);
    EXPECT_EQ(focus(), 1001);
    program.Key(VK_TAB, MK_SHIFT);
    // Exactly the typed text: had the old content not been selected, it would still be part of it.
    EXPECT_EQ(program.Run([] { return GetWindowText(GetFocus()); }), "새 이름");
    program.Key(VK_TAB, MK_SHIFT);
    EXPECT_EQ(focus(), IDCANCEL) << "around the end";
    // Tells whether a button is the one drawn as default. The handle is looked up anew and the
    // widget is touched only inside Run.
    const auto framed = [&](int nID) {
        const HWND hButton = program.Child(program.Top("모든 컨트롤"), nID);
        return program.Run([=] { return dynamic_cast<QPushButton*>(GetWidget(hButton))->isDefault(); });
    };
    EXPECT_TRUE(framed(IDCANCEL) && !framed(IDOK)) << "what Return presses";
    // Tab from Cancel, the last control, goes around to edit 1000. No button has the focus then,
    // so the default returns to the OK button declared with DLG_DEFPUSH.
    program.Key(VK_TAB);
    EXPECT_TRUE(framed(IDOK) && !framed(IDCANCEL));
    program.Key(VK_RETURN);
    EXPECT_TRUE(program.WaitFor([&] { return nResult == IDOK; }));
    EXPECT_EQ(program.Run([] { return GetActiveWindow(); }), hMain);

    // The handler is still in place, so the same message opens the dialog again. nResult is IDOK
    // from the first round, and only the second can turn it into IDCANCEL.
    program.Run([=] { PostMessage(hMain, WM_USER, 0, 0); });
    program.Top("모든 컨트롤");
    program.Key(VK_ESCAPE);
    EXPECT_TRUE(program.WaitFor([&] { return nResult == IDCANCEL; }));
    program.Run([] { g_OnMessage = nullptr; });
}

// Two equal commands stand in the queue. The first opens a dialog, whose own loop then comes upon
// the second; that one must not reach the handler and open another.
TEST(Dialog, OpensOnceHoweverOftenOneClicksMeanwhile)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    // Static, so that the handler needs no captures and may stay installed after the test. It is
    // set to 0 below because it keeps its value if the test is repeated in one process.
    static int nOpened;
    nOpened = 0;
    g_OnMessage = [](HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM, LRESULT*) {
        // Only command 300 is dealt with here; the rest goes on to the default.
        if (nMessage != WM_COMMAND || LOWORD(wParam) != 300)
            return false;
        ++nOpened;
        DialogBox(100, hWnd, [](HWND hDialog, UINT nNumber, WPARAM nID, LPARAM) {
            if (nNumber == WM_COMMAND && LOWORD(nID) == IDCANCEL)
                EndDialog(hDialog, IDCANCEL);
            return false;
        });
        return true;
    };
    program.Run([=] {   // both wait when the first is served
        PostMessage(hMain, WM_COMMAND, 300, 0);
        PostMessage(hMain, WM_COMMAND, 300, 0);
    });
    program.Top("모든 컨트롤");
    program.Key(VK_ESCAPE);
    // The main window is active again only after the dialog has gone.
    EXPECT_TRUE(program.WaitFor([=] { return GetActiveWindow() == hMain; }));
    EXPECT_EQ(nOpened, 1);
}

// The default handling of a button's release makes a WM_CONTEXTMENU. Here the press has opened a
// dialog in between, and the release that was waiting must no longer bring up a menu.
TEST(Dialog, OpenedByARightClickGetsNoMenuBesides)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    static int nMenus;
    nMenus = 0;
    g_OnMessage = [](HWND hWnd, UINT nMessage, WPARAM, LPARAM, LRESULT*) {
        // Adds 1 for a WM_CONTEXTMENU and 0 for other messages.
        nMenus += nMessage == WM_CONTEXTMENU;
        if (nMessage == WM_RBUTTONDOWN)
            DialogBox(100, hWnd, [](HWND hDialog, UINT nNumber, WPARAM nID, LPARAM) {
                if (nNumber == WM_COMMAND && LOWORD(nID) == IDCANCEL)
                    EndDialog(hDialog, IDCANCEL);
                return false;
            });
        // A context menu request counts as dealt with. The press returns false and gets its
        // default handling, though only after the dialog has closed.
        return nMessage == WM_CONTEXTMENU;
    };
    program.Run([=] {   // a quick click: its release waits when the press is served
        PostMessage(hMain, WM_RBUTTONDOWN, MK_RBUTTON, MAKELONG(20, 20));
        PostMessage(hMain, WM_RBUTTONUP, 0, MAKELONG(20, 20));
    });
    program.Top("모든 컨트롤");
    program.Key(VK_ESCAPE);
    EXPECT_TRUE(program.WaitFor([=] { return GetActiveWindow() == hMain; }));
    EXPECT_EQ(nMenus, 0);
    program.Run([] { g_OnMessage = nullptr; });
}

// A prepared answer serves one box. The first box takes IDNO, although its default is Yes. The
// next two find none and give their default button: the second of Yes and No is No, the third of
// Yes, No and Cancel is Cancel.
TEST(Boxes, AnswerFromTheQueueElseByDefault)
{
    GuiProgram program;
    program.Main();
    program.Answer(IDNO);
    EXPECT_EQ(program.Run([] { return AfxMessageBox("저장?", MB_YESNOCANCEL); }), IDNO);
    EXPECT_EQ(program.Run([] { return AfxMessageBox("Again?", MB_YESNO | MB_DEFBUTTON2); }), IDNO);
    EXPECT_EQ(program.Run([] { return AfxMessageBox("Which?", MB_YESNOCANCEL | MB_DEFBUTTON3); }), IDCANCEL);
    // The texts of the boxes in the order of their appearance, whether answered or left to the
    // default.
    EXPECT_EQ(program.Boxes(), (std::vector<CString>{"저장?", "Again?", "Which?"}));

    program.ChooseFile("C:\\data\\새 지도.twmap");
    program.Run([] {
        CFileDialog dialog(true, ".twmap", nullptr, 0, "Maps|*.twmap||");
        EXPECT_EQ(dialog.DoModal(), IDOK);
        EXPECT_EQ(dialog.GetFileName(), "새 지도.twmap");
        EXPECT_EQ(dialog.GetFileTitle(), "새 지도");
        EXPECT_EQ(dialog.GetFileExt(), "twmap");
        // The prepared file was used up by the dialog before; without one, a file dialog counts as
        // cancelled.
        EXPECT_EQ(CFileDialog(false).DoModal(), IDCANCEL);
    });
}

// The default extension is added unless the typed name already ends in one that the filter's
// current kind accepts. A dot alone is therefore no sign of an ending.
TEST(Boxes, ASavedNameGetsTheEndingOfItsKind)
{
    constexpr const char* szAll = "Layouts (*.uit)|*.uit|All Files (*.*)|*.*||";
    constexpr const char* szPictures = "Pictures (*.dds, *.tga)|*.dds;*.tga||";
    const struct
    {
        // The name as typed, the default extension, the filter, and the name that has to come out;
        // both names are relative to the data folder.
        const char *szTyped, *szExtension, *szFilter, *szSaved;
    } cases[] = {
        {"Parley", "uit", szAll, "Parley.uit"},
        {"Parley.2", "uit", szAll, "Parley.2.uit"},
        {"v1.5\\회담.2", ".uit", szAll, "v1.5\\회담.2.uit"},
        {"Parley.UIT", "uit", szAll, "Parley.UIT"},
        {"sky.tga", "dds", szPictures, "sky.tga"},
        {"sky", "tga", szPictures, "sky.tga"},
        {"list", "*.txt", "All Files (*.*)|*.*||", "list.txt"},
        {"list.2", "txt", "All Files (*.*)|*.*||", "list.2"},
    };
    GuiProgram program;
    program.Main();
    for (const auto& c : cases) {
        program.ChooseFile((CString("C:\\data\\") + c.szTyped).c_str());
        program.Run([&] {
            CFileDialog dialog(false, c.szExtension, nullptr, OFN_OVERWRITEPROMPT, c.szFilter);
            EXPECT_EQ(dialog.DoModal(), IDOK);
            EXPECT_EQ(dialog.GetPathName(), CString("C:\\data\\") + c.szSaved);
        });
    }
}

// Types names into the real file dialog in other letter cases than the disk has. Saving over a
// file must ask about it by its true name, and No leaves nothing chosen. A new file goes into the
// existing folder Maps, spelt as on disk, and gets its ending. Opening finds the file without
// asking.
TEST(Boxes, ATypedNameFindsItsFileInAnyLetterCase)
{
    GuiProgram program;
    program.Main();
    const std::filesystem::path folder = ToLinuxPath(program.GetFolder().c_str());
    std::filesystem::create_directory(folder / "Maps");
    for (const char* szFile : {"Greyford.twmap", "Maps/Hill.twmap"})
        std::ofstream(folder / szFile) << "a map";

    unsetenv("TARNWELL_UNATTENDED");   // the dialog itself shall appear
    const struct
    {
        bool bOpen;
        const char *szTyped, *szQuestion, *szChosen;   // the question is answered with No
    } cases[] = {{false, "greyford", "Greyford.twmap", ""},   {false, "maps/HILL.TWMAP", "Hill.twmap", ""},
                 {false, "Battle of \"Hill\" two", "\"", ""}, {false, "maps/new", "", "\\Maps\\new.twmap"},
                 {true, "greyford", "", "\\Greyford.twmap"},  {true, "MAPS/hill.twmap", "", "\\Maps\\Hill.twmap"}};
    for (const auto& c : cases) {
        program.Run([&] {
            QString question;
            bool bTyped = false;
            // DoModal blocks this thread but runs an event loop of its own, in which the timer
            // fires and plays the user.
            QTimer user;
            QObject::connect(&user, &QTimer::timeout, [&] {
                QWidget* pShown = QApplication::activeModalWidget();
                // The question lies above the file dialog and is then the active modal widget, so
                // it is met first.
                if (auto* pBox = qobject_cast<QMessageBox*>(pShown)) {
                    question = pBox->text();
                    pBox->reject();
                } else if (auto* pDialog = qobject_cast<QFileDialog*>(pShown)) {
                    // The first tick types. A later one that still finds the file dialog, as after
                    // No, cancels it; otherwise DoModal would not return.
                    if (std::exchange(bTyped, true))
                        return pDialog->reject();
                    pDialog->findChild<QLineEdit*>()->setText(c.szTyped);
                    QMetaObject::invokeMethod(pDialog, "accept", Qt::QueuedConnection);   // the timer rests while it is in here
                }
            });
            user.start(10);
            CFileDialog dialog(c.bOpen, "twmap", "", OFN_OVERWRITEPROMPT | (c.bOpen ? OFN_FILEMUSTEXIST : 0), "Maps (*.twmap)|*.twmap||");
            dialog.m_strInitialDir = program.GetFolder() + "\\";
            // Cut down to the part after the test's folder, such as \Maps\new.twmap; a cancelled
            // dialog gives an empty string.
            const CString strChosen = dialog.DoModal() == IDOK ? dialog.GetPathName().substr(program.GetFolder().size()) : "";
            EXPECT_EQ(strChosen, c.szChosen) << c.szTyped;
            // An empty szQuestion is contained in whatever text there is, so the second half
            // demands that no box appeared in those cases.
            EXPECT_TRUE(question.contains(c.szQuestion) && question.isEmpty() == !*c.szQuestion)
                << c.szTyped << ": " << question.toStdString();
        });
    }
    // The variable belongs to the whole process, and the tests after this one count on boxes being
    // answered unseen.
    setenv("TARNWELL_UNATTENDED", "1", 1);
}

// Two thousand names come once as one long line that has to wrap and once as a line each. Either
// would make a box taller than the screen and push its buttons off it.
TEST(Boxes, LongMessagesKeepTheirButtonsOnTheScreen)
{
    GuiProgram program;
    program.Main();
    unsetenv("TARNWELL_UNATTENDED");   // the box itself shall appear
    for (const char* szBetween : {", ", "\n"})
        program.Run([=] {
            CString strText = "First";
            for (int i = 0; i < 2000; ++i)
                strText += szBetween + ("Name" + std::to_string(i));
            QTimer user;
            QObject::connect(&user, &QTimer::timeout, [] {
                if (auto* pBox = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
                    EXPECT_LT(pBox->height(), pBox->screen()->availableGeometry().height());
                    // The beginning and the question at the end have to survive; only the names
                    // between may be cut.
                    EXPECT_TRUE(pBox->text().startsWith("First") && pBox->text().endsWith("\nAll of them?"));
                    // Ends the box's modal loop, so that MessageBoxA returns and the next text
                    // gets its turn.
                    pBox->reject();
                }
            });
            user.start(10);
            MessageBoxA(nullptr, (strText + "\nAll of them?").c_str(), "", MB_YESNO);
        });
    setenv("TARNWELL_UNATTENDED", "1", 1);
}

// The child fills the main window and does not accept files. What is dropped on it has to climb to
// the main window, which does.
TEST(DroppedFiles, ReachTheNearestAcceptingParent)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    std::vector<CString> files;
    program.Run([&] {
        MakeChild("Logged", "", 0, {0, 0, 800, 600});
        DragAcceptFiles(hMain, true);
        g_OnMessage = [&](HWND, UINT nMessage, WPARAM wParam, LPARAM, LRESULT*) {
            if (nMessage != WM_DROPFILES)
                return false;
            char szPath[MAX_PATH];
            // The index UINT(-1) asks for the number of files instead of a path.
            for (UINT i = 0; i < DragQueryFileA(HDROP(wParam), UINT(-1), nullptr, 0); ++i) {
                DragQueryFileA(HDROP(wParam), i, szPath, sizeof szPath);
                files.push_back(szPath);
            }
            // Gives the handle back, so it comes after the last path has been copied out.
            DragFinish(HDROP(wParam));
            return true;
        };
    });
    const std::vector<CString> dropped = {program.GetFolder() + "\\가.earth", program.GetFolder() + "\\b"};
    program.DropFiles(hMain, dropped);
    // Compared without waiting: DropFiles has to return only after the handler ran.
    EXPECT_EQ(files, dropped);
    program.Run([] { g_OnMessage = nullptr; });
}

// Both programs of the clipboard test register this name, and by it they mean the same format.
static const UINT TEST_FORMAT = RegisterClipboardFormatA("Test rows");   // before the program has windows

// Runs in two processes. The first puts a block on the clipboard and starts its own executable
// again with CLIPBOARD_READER set. The second comes into this same test, sees the variable and
// only reads. Its failures reach the first by way of the exit code.
TEST(Clipboard, CarriesBlocksToAnotherProgram)
{
    static constexpr size_t nBytes = 1 << 20;
    const char* szRole = getenv("CLIPBOARD_READER");
    GuiProgram program;
    program.Main();
    if (szRole) {   // the second program
        program.Run([] {
            ASSERT_TRUE(OpenClipboard(nullptr));
            const HANDLE hBlock = GetClipboardData(TEST_FORMAT);
            ASSERT_EQ(GlobalSize(hBlock), nBytes);
            const BYTE* p = static_cast<const BYTE*>(GlobalLock(hBlock));
            // The pattern is i * 7 cut to a byte: byte 36 is 252 and byte 37 is 259 - 256 = 3. A
            // shifted or shortened block does not match it.
            for (size_t i = 0; i < nBytes; ++i)
                ASSERT_EQ(p[i], BYTE(i * 7));
            // A format that nobody put there gives null, even with the clipboard filled.
            EXPECT_EQ(GetClipboardData(RegisterClipboardFormatA("Other")), nullptr);
            CloseClipboard();
        });
        // Without this the reader would start a reader of its own, and so on.
        return;
    }
    program.Run([] {
        const HGLOBAL hBlock = GlobalAlloc(GMEM_MOVEABLE, nBytes);
        BYTE* p = static_cast<BYTE*>(GlobalLock(hBlock));
        for (size_t i = 0; i < nBytes; ++i)
            p[i] = BYTE(i * 7);
        ASSERT_TRUE(OpenClipboard(nullptr));
        EmptyClipboard();
        // The clipboard owns the block from here on, so it is not freed here.
        SetClipboardData(TEST_FORMAT, hBlock);
        CloseClipboard();
    });
    setenv("CLIPBOARD_READER", "1", 1);
    // The reader has to join the display of this program, because each display has its own
    // clipboard.
    setenv("GUITEST_DISPLAY", getenv("DISPLAY"), 1);
    int nExitCode = -1;
    // The path of the running executable, in the drive form that RunProgram is given.
    const std::string self = ToDrivePath(std::filesystem::read_symlink("/proc/self/exe").string());
    // Called from the test and not within Run, so the program's windows stay free to serve the
    // clipboard while the reader asks for it.
    ASSERT_TRUE(RunProgram(self.c_str(), {"--gtest_filter=Clipboard.*"}, nullptr, nullptr, &nExitCode));
    EXPECT_EQ(nExitCode, 0);
}
