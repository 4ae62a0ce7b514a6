/*
 * Tests the framework by running a small document program without a user: how its parts are
 * created, which way commands go, how files are saved and opened, and how dialogs exchange values.
 * Each test starts its own GuiProgram and calls Main to get the window. Code that touches windows
 * or the document goes through Run, while input comes through Command, Key and Type. Answers to
 * dialogs are set before the command that opens them. The outcome is read from the log, from the
 * message boxes and from the files on disk.
 */
#include "program.h"
#include "savefiles.h"
#include "wholesaves.h"
#include <filesystem>
#include <fstream>
#include <thread>

using Strings = std::vector<std::string>;

static CTestFrame& GetFrame() { return *static_cast<CTestFrame*>(AfxGetMainWnd()); }

// Gives whichever view is active at the moment, which is not the first one while an inner view has
// the focus. The casts here are unchecked and rest on CTestApp registering exactly these classes.
static CTestView& GetView() { return *static_cast<CTestView*>(GetFrame().GetActiveView()); }

static CTestDoc& GetDoc() { return *static_cast<CTestDoc*>(AfxGetApp()->GetFirstDocument()); }

TEST(Document, FrameAndViewComeInOrderAndOnceOnly)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    // The frame logs after its base class has handled WM_CREATE, and the view is created during
    // that handling, so the view comes first.
    EXPECT_EQ(TakeLog(), (Strings{"view created", "frame created", "view updated"}));
    EXPECT_EQ(program.Text(hMain), "New page - Ledger");
    // A new document goes into the window that is already there. Nothing is created again, and the
    // view is merely told to start over.
    program.Command(ID_FILE_NEW);
    EXPECT_EQ(TakeLog(), (Strings{"view updated"}));
    EXPECT_EQ(program.Main(), hMain);
}

TEST(Command, GoesFromTheViewToTheApplication)
{
    GuiProgram program;
    program.Main();
    TakeLog();
    // View, document and frame all have a handler for ID_SHARED. That the log holds just "view"
    // shows both who is asked first and that the search stops there.
    for (const UINT nID : {ID_SHARED, ID_VIEW_ONLY, ID_DOC_ONLY, ID_FRAME_ONLY})
        program.Command(nID);
    EXPECT_EQ(TakeLog(), (Strings{"view", "view only", "document only", "frame only"}));
    // No message map has an entry for this command, and that alone disables it.
    EXPECT_FALSE(program.IsEnabled(ID_NOBODY));
    EXPECT_TRUE(program.IsChecked(ID_VIEW_ONLY));

    // a disabled command does not act, by whatever way it comes
    program.Run([] {
        GetView().m_bEnabled = false;
        // The message goes straight to the frame, past any menu or key that could have held it
        // back.
        GetFrame().PostMessage(WM_COMMAND, ID_VIEW_ONLY);
    });
    EXPECT_EQ(TakeLog(), Strings());
    EXPECT_FALSE(program.IsEnabled(ID_VIEW_ONLY));

    // a popup's command starts at its owner
    program.Run([] { GetView().PostMessage(WM_COMMAND, ID_FRAME_ONLY); });
    EXPECT_EQ(TakeLog(), (Strings{"frame only"}));
}

TEST(Command, ReachesTheDocumentWhenTheActiveViewIsGone)
{
    GuiProgram program;
    program.Main();
    TakeLog();
    program.Run([] {
        auto* pInner = new CTestView;
        // Without a creation context the inner view gets no document of its own.
        pInner->Create(nullptr, "", WS_CHILD | WS_VISIBLE, {0, 50, 100, 100}, &GetView(), 50);
        pInner->SetFocus();
        EXPECT_EQ(&GetView(), pInner);
        // When the active view goes, the view around it must become active again. Otherwise the
        // command below would find no way to the document.
        pInner->DestroyWindow();
    });
    // Drops what the inner view logged when it was created.
    TakeLog();
    program.Command(ID_DOC_ONLY);
    EXPECT_EQ(TakeLog(), Strings{"document only"});
}

TEST(Command, LettersBelongToATextThatIsEdited)
{
    GuiProgram program;
    program.Main();
    program.Run([] { GetView().SetFocus(); });
    TakeLog();
    // The plain letter is an accelerator for ID_LETTER. It must act while the view has the focus,
    // but become text while the edit field has it. Ctrl+D writes no text and works in both cases.
    program.Type("f");
    program.Key('D', MK_CONTROL);
    EXPECT_EQ(TakeLog(), (Strings{"letter", "document only"}));
    program.Run([] { GetView().m_Edit.SetFocus(); });
    program.Type("f");
    program.Key('D', MK_CONTROL);
    EXPECT_EQ(TakeLog(), (Strings{"edit changed", "document only"}));
    EXPECT_EQ(program.Run([] { return GetView().m_Edit.GetWindowText(); }), "f");

    // the Edit menu serves it too
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(program.Run([] { return GetView().m_Edit.GetWindowText(); }), "");
    program.Run([] { GetView().SetFocus(); });
    // With the focus back in the view there is no text field to serve, so nobody takes the
    // command.
    EXPECT_FALSE(program.IsEnabled(ID_EDIT_PASTE));
}

TEST(Document, KeepsTheOldFileWhenASaveFails)
{
    GuiProgram program;
    program.Main();
    const CString strFile = program.GetFolder() + "\\장부.led";
    const auto change = [&](const char* szText, bool bFail) {
        program.Run([=] {
            GetDoc().m_strText = szText;
            GetDoc().m_bFailSave = bFail;
            GetDoc().SetModifiedFlag();
        });
    };
    change("first", false);
    // The document has no name yet, so its first save asks for one, and this is the answer.
    program.ChooseFile(strFile.c_str());
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(program.Text(program.Main()), "장부.led - Ledger");

    // Serialize throws after it has written the new text, so this fails in the middle of a save
    // and not before it.
    change("second", true);
    program.Command(ID_FILE_SAVE);
    const std::vector<CString> boxes = program.Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    // The box must name both the file and the cause.
    EXPECT_NE(boxes[0].find(strFile), CString::npos);
    EXPECT_NE(boxes[0].find(GetErrorText(28)), CString::npos) << ToUtf8(boxes[0]);
    EXPECT_TRUE(program.Run([] { return GetDoc().IsModified(); }));
    std::string text;
    ASSERT_TRUE(ReadTextFile(strFile.c_str(), text));
    // Serialize ends the line with \r\n, and ReadTextFile gives it back as \n.
    EXPECT_EQ(text, "first\n");

    // cancelling the question keeps the changes, and so the document
    program.Answer(IDCANCEL);
    program.Command(ID_FILE_NEW);
    EXPECT_EQ(program.Run([] { return GetDoc().m_strText; }), "second");
    // No gives up the change, so the file opens again with the text of the save that succeeded.
    program.Answer(IDNO);
    program.Command(ID_FILE_MRU_FIRST);
    EXPECT_EQ(program.Run([] { return GetDoc().m_strText; }), "first");
}

TEST(RecentFiles, NameAFileOnceHoweverItIsReached)
{
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "ledgers";
    std::filesystem::create_directories(folder);
    std::ofstream(folder / "page.led") << "text\n";
    GuiProgram program("page.led", folder.c_str());
    program.Main();
    // The link leads to its own folder, so link\page.led is the same file as page.led.
    std::filesystem::create_directory_symlink(".", ToLinuxPath((program.GetFolder() + "\\link").c_str()));
    const auto getRecent = [] { return AfxGetApp()->GetRecentFiles(); };
    EXPECT_EQ(program.Run(getRecent), Strings{program.GetFolder() + "\\page.led"});
    // Another case, a way through a link and a dot in the path are different spellings of one file
    // and must not add entries.
    for (const char* szName : {"\\PAGE.led", "\\link\\page.led", "\\.\\page.led"}) {
        program.ChooseFile((program.GetFolder() + szName).c_str());
        program.Command(ID_FILE_OPEN);
        EXPECT_EQ(program.Run(getRecent).size(), 1u) << szName;
    }
    // a second copy of the program opens another one
    program.Run([] { AfxGetApp()->WriteProfileString("Recent File List", "File1", "C:\\other.led"); });
    program.ChooseFile((program.GetFolder() + "\\page.led").c_str());
    program.Command(ID_FILE_OPEN);
    EXPECT_EQ(program.Run(getRecent), (Strings{program.GetFolder() + "\\page.led", "C:\\other.led"}));
    std::filesystem::remove_all(folder);
}

TEST(Document, NoSaveLosesWork)
{
    GuiProgram program;
    program.Main();
    program.ChooseFile((program.GetFolder() + "\\page.led").c_str());
    // This gives the document its name, so that the saves below run without a file dialog.
    program.Command(ID_FILE_SAVE_AS);
    int nText = 0;
    const auto change = [&] {
        program.Run([&] {
            // A new number for each change makes the contents of one save differ from those of the
            // last.
            GetDoc().m_strText = std::to_string(++nText);
            GetDoc().SetModifiedFlag();
        });
    };
    ExpectWholeSaves(program, {"page.led"}, change, [&] { program.Command(ID_FILE_SAVE); });
}

TEST(Document, AsksBeforeAColleaguesChangesAreLost)
{
    GuiProgram program;
    program.Main();
    const CString strFile = program.GetFolder() + "\\shared.led";
    const std::string linuxFile = ToLinuxPath(strFile.c_str());
    const auto read = [&] {
        std::string text;
        ReadTextFile(strFile.c_str(), text);
        return text;
    };
    std::ofstream(linuxFile) << "first";
    program.ChooseFile(strFile.c_str());
    program.Command(ID_FILE_OPEN);
    // The file changes after the program has read it, so its present contents are unknown to the
    // program.
    std::ofstream(linuxFile) << "a colleague's";
    program.Run([] {
        GetDoc().m_strText = "mine";
        GetDoc().SetModifiedFlag();
    });
    program.Command(ID_FILE_SAVE);
    // No answer has been set up here, and the file stays as it is. The document must still count
    // as modified, or the user's text could be dropped without a question.
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_EQ(read(), "a colleague's");
    EXPECT_TRUE(program.Run([] { return GetDoc().IsModified(); }));
    program.Answer(IDYES);
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(read(), "mine\n");
    // Reading the boxes empties the list, so the last count covers the last save alone.
    program.Boxes();
    // What the program has written itself is known to it, so nothing is asked.
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(program.Boxes().size(), 0u);
}

TEST(SaveFiles, AsksAgainForWhatChangesDuringTheQuestion)
{
    // Static, because the lambda that answers the dialog captures nothing.
    static int nAsked;
    static CString strBeside;
    GuiProgram program;
    program.Main();
    program.Run([&] {
        const CString strMain = program.GetFolder() + "\\main.txt";
        strBeside = program.GetFolder() + "\\beside.txt";
        // Saving both files first makes their contents known, so that a question can come only
        // from the later changes.
        for (const CString& strFile : {strMain, strBeside})
            SaveTextFile(strFile.c_str(), "old");
        const auto change = [](const CString& strFile) { std::ofstream(ToLinuxPath(strFile.c_str())) << "by a colleague"; };
        change(strMain);
        // The first question names main.txt, and beside.txt changes while it is open. Yes to that
        // leads to a second question, about beside.txt, which is answered with No.
        SetDialogAnswers({[](const char*, int* pButton) {
                              std::ofstream(ToLinuxPath(strBeside.c_str())) << "by a colleague";
                              *pButton = ++nAsked == 1 ? IDYES : IDNO;
                              return true;
                          },
                          nullptr, nullptr});
        // The refusal holds for the whole set, so neither file is replaced, although the first one
        // was agreed to.
        EXPECT_FALSE(SaveFiles(strMain, [&] { return SaveTextFile(strMain.c_str(), "new") && SaveTextFile(strBeside.c_str(), "new"); }));
        EXPECT_EQ(nAsked, 2);
        CString strText;
        ReadTextFile(strBeside.c_str(), strText);
        EXPECT_EQ(strText, "by a colleague");
    });
}

TEST(Document, ALinkOpensTheFileWhereItLies)
{
    namespace fs = std::filesystem;
    GuiProgram program;
    program.Main();
    const CString strFolder = program.GetFolder();
    const fs::path folder = ToLinuxPath(strFolder.c_str());
    fs::create_directories(folder / "books" / "old");
    std::ofstream(folder / "books" / "page.led") << "text\n";
    fs::create_directory_symlink("books", folder / "linked");
    fs::create_directory_symlink("books/old", folder / "deep");
    fs::create_symlink("linked/page.led", folder / "one.led");
    fs::create_symlink("one.led", folder / "two.led");
    fs::create_symlink("../page.led", folder / "books" / "old" / "up.led");
    // Links to files are followed to their end, while a linked folder on the way keeps its name.
    // So two.led goes by one.led to linked\page.led, and linked is not turned into books.
    const struct
    {
        const char *szOpened, *szShown;
    } cases[] = {
        {"\\linked\\page.led", "\\linked\\page.led"}, {"\\two.led", "\\linked\\page.led"}, {"\\deep\\up.led", "\\books\\page.led"}};
    for (const auto& c : cases) {
        program.ChooseFile((strFolder + c.szOpened).c_str());
        program.Command(ID_FILE_OPEN);
        EXPECT_EQ(program.Run([] { return GetDoc().GetPathName(); }), strFolder + c.szShown);
    }
    // Saving under the name of a link must write the file it leads to and leave the link in place.
    program.ChooseFile((strFolder + "\\two.led").c_str());
    program.Command(ID_FILE_SAVE_AS);
    EXPECT_EQ(program.Run([] { return GetDoc().GetPathName(); }), strFolder + "\\linked\\page.led");
    EXPECT_TRUE(fs::is_symlink(folder / "two.led"));
}

TEST(Document, NamesAFileThatCannotBeOpened)
{
    GuiProgram program;
    program.Main();
    // The modified flag stays unset, so opening another file brings no question about saving, and
    // the one box below belongs to the failed open.
    program.Run([] { GetDoc().m_strText = "kept"; });
    program.ChooseFile("C:\\nowhere\\missing.led");
    program.Command(ID_FILE_OPEN);
    const std::vector<CString> boxes = program.Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("C:\\nowhere\\missing.led"), CString::npos);
    // A file that cannot be opened must not cost the user the document at hand.
    EXPECT_EQ(program.Run([] { return GetDoc().m_strText; }), "kept");

    // one that opens but holds nothing leaves no name to save over
    const CString strEmpty = program.GetFolder() + "\\empty.led";
    // Serialize finds no line in an empty file and throws, so this open fails after the file has
    // been found.
    std::ofstream(ToLinuxPath(strEmpty.c_str())).close();
    program.ChooseFile(strEmpty.c_str());
    program.Command(ID_FILE_OPEN);
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_EQ(program.Run([] { return GetDoc().GetPathName(); }), "");
}

/// Fields of every kind that data exchange knows.
class CValuesDlg : public CDialog
{
public:
    MESSAGE_MAP;
    CValuesDlg() : CDialog(101) {}

    CString m_strName = "홍길동";
    int m_nCount = -7;
    // Above 127, so it would come out negative if it were taken as signed.
    BYTE m_nByte = 200;
    double m_fReal = 0.1;
    int m_nSide = 1;
    bool m_bVisible = true;
    // Counts the EN_CHANGE notices of field 1001.
    int m_nChanges = 0;

private:
    void OnChange() { ++m_nChanges; }
    // Serves both directions, filling the controls when the dialog opens and the members on OK.
    // The order of the calls decides which bad field is reported first.
    void DoDataExchange(CDataExchange* pDX) override
    {
        DDX_Text(pDX, 1000, m_strName);
        // Also holds back typing: of "Rowan Alder" the field takes the eight characters "Rowan
        // Al".
        DDV_MaxChars(pDX, m_strName, 8);
        DDX_Text(pDX, 1001, m_nCount);
        DDX_Text(pDX, 1002, m_nByte);
        DDX_Text(pDX, 1003, m_fReal);
        // The value is the place in the group that begins at 1004, so 0 is Left and 1 is Right.
        DDX_Radio(pDX, 1004, m_nSide);
        DDX_Check(pDX, 1006, m_bVisible);
    }
};

const MsgMap& CValuesDlg::Map()
{
    static const MsgMap map{CDialog::Map, {Control<&CValuesDlg::OnChange>(1001, EN_CHANGE)}};
    return map;
}

TEST(Dialog, ExchangesItsFieldsAndStaysOpenOnABadOne)
{
    GuiProgram program;
    program.Main();
    CValuesDlg dialog;
    intptr_t nResult = 0;
    // DoModal does not return until the dialog closes, so a second thread opens it while this one
    // plays the user.
    std::thread opener([&] { program.Run([&] { nResult = dialog.DoModal(); }); });
    const HWND hDialog = program.Top("Values");
    const auto text = [&](int nID) { return program.Text(program.Child(hDialog, nID)); };
    EXPECT_EQ(text(1000), "홍길동");
    EXPECT_EQ(text(1001), "-7");
    EXPECT_EQ(text(1002), "200");
    EXPECT_EQ(text(1003), "0.1");
    // Filling the fields from the members must not reach the dialog as changes by the user.
    EXPECT_EQ(dialog.m_nChanges, 0);

    program.Type("Rowan Alder");   // the first field has the focus, its text selected
    EXPECT_EQ(text(1000), "Rowan Al");
    const struct
    {
        int nField;
        const char* szBad;
        const char* szGood;
        const char* szMessage;
    } cases[] = {{1001, "12x", "12", "Enter a whole number."},
                 {1002, "256", "255", "Enter a whole number from 0 to 255."},
                 {1003, "", "-2.5e3", "Enter a number."}};
    for (const auto& c : cases) {
        const HWND hField = program.Child(hDialog, c.nField);
        // The bad text is set directly, so what is tested is the check on OK and not a limit on
        // typing.
        program.Run([&] { ::SetWindowTextA(hField, c.szBad); });
        program.Key(VK_RETURN);
        EXPECT_EQ(program.Boxes(), std::vector<CString>{c.szMessage});
        // The focus goes to the field at fault, and the dialog is still open for the next case.
        EXPECT_EQ(program.Run([] { return ::GetFocus(); }), hField);
        // With all of it selected, the typed text replaces the bad one instead of joining it.
        program.Run([&] { ::SetEditSel(hField, 0, -1); });
        program.Type(c.szGood);
    }
    program.Run([&] { ::ClickButton(::GetDlgItem(hDialog, 1004)); });
    program.Key(VK_RETURN);
    opener.join();
    EXPECT_EQ(nResult, IDOK);
    EXPECT_EQ(dialog.m_strName, "Rowan Al");
    EXPECT_EQ(dialog.m_nCount, 12);
    EXPECT_EQ(dialog.m_nByte, 255);
    // The text -2.5e3 is read with its exponent.
    EXPECT_EQ(dialog.m_fReal, -2500);
    EXPECT_EQ(dialog.m_nSide, 0);
    EXPECT_TRUE(dialog.m_bVisible);
    EXPECT_GT(dialog.m_nChanges, 0);
}

TEST(Dialog, AllOfTheProgramFit)
{
    GuiProgram program;
    program.Main();
    ExpectDialogsFit(program);
}
