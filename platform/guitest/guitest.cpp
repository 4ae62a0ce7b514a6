/*
 * Runs a GUI program inside the test process: the main thread runs the program's windows while a
 * second thread runs the tests. The constructor of GuiProgram passes a command line through
 * g_Stage to RunPrograms, and the destructor closes the windows and waits for the end, so programs
 * run one after another. In between, input and queries go through RunOnProgram, which runs a
 * function on the window thread and then waits until the event queue is empty. Dialogs take their
 * answers from the queues in g_Answers, so a test has to queue an answer before the action that
 * asks for it.
 */
#include "guitest.h"

#include "core.h"

#include <QInputMethodEvent>
#include <QMimeData>
#include <QUrl>
#include <QWindow>
#include <atomic>
#include <condition_variable>
#include <csignal>
#include <deque>
#include <fcntl.h>
#include <filesystem>
#include <mutex>
#include <set>
#include <sys/prctl.h>
#include <thread>
#include <unistd.h>

// QtGui offers these to its own test library; they take the way of the window system's events
Q_GUI_EXPORT void qt_handleMouseEvent(QWindow* pWindow, const QPointF& local, const QPointF& global, Qt::MouseButtons state,
                                      Qt::MouseButton button, QEvent::Type type, Qt::KeyboardModifiers modifiers, int nTime);
Q_GUI_EXPORT void qt_handleKeyEvent(QWindow* pWindow, QEvent::Type type, int nKey, Qt::KeyboardModifiers modifiers, const QString& text,
                                    bool bRepeat, ushort nCount);

namespace {

using namespace std::chrono_literals;
constexpr auto PATIENCE = 60s;   // only a program that hangs takes so long, however busy the machine is

/// What the test's thread and the main thread tell each other.
struct Stage
{
    // Guards all the fields below; a change that the other thread waits for is followed by a
    // notify on changed.
    std::mutex mutex;
    std::condition_variable changed;
    // Doubles as the request: a value means start this, and RunPrograms empties it when it takes
    // it.
    std::optional<std::string> commandLine;   // of a program that is to start
    // Set by the test's thread together with the command line, and cleared by the main thread once
    // the program has returned.
    bool bRunning = false;
    int nExitCode = 0;
    bool bTestsDone = false;
    int nTestResult = 0;
};
Stage g_Stage;

// The queues are answers still to be given, oldest first; boxes collects the texts of message
// boxes that were shown. Every access holds g_AnswersMutex.
struct Answers
{
    std::deque<int> buttons;
    std::deque<std::vector<CString>> files;
    std::deque<COLORREF> colors;
    std::vector<CString> boxes;
};
std::mutex g_AnswersMutex;
Answers g_Answers;

// Leaves *pTaken alone and returns false if the queue is empty. It takes no lock, so the caller
// must hold g_AnswersMutex.
template <class T>
bool TakeFirst(std::deque<T>& queue, T* pTaken)
{
    if (queue.empty())
        return false;
    *pTaken = queue.front();
    queue.pop_front();
    return true;
}

bool AnswerButton(const char* szText, int* pButton)
{
    const std::lock_guard lock(g_AnswersMutex);
    // Recorded even if no answer is waiting, so a test can still find an unexpected box through
    // Boxes.
    g_Answers.boxes.push_back(szText);
    return TakeFirst(g_Answers.buttons, pButton);
}

bool AnswerFiles(std::vector<CString>* pPaths)
{
    const std::lock_guard lock(g_AnswersMutex);
    return TakeFirst(g_Answers.files, pPaths);
}

bool AnswerColor(COLORREF* pColor)
{
    const std::lock_guard lock(g_AnswersMutex);
    return TakeFirst(g_Answers.colors, pColor);
}

std::string MakeFolder(const char* szName)
{
    // mkdtemp writes the final name over the six X's in this very string, which is why it is not
    // const. On failure the result is empty.
    std::string path = std::filesystem::temp_directory_path() / (std::string(szName) + "XXXXXX");
    return mkdtemp(path.data()) ? path : std::string();
}

/// A display of this process's own, which ends with it.
bool StartDisplay()
{
    // a second program of the same test shares the first one's
    if (const char* szDisplay = getenv("GUITEST_DISPLAY"))
        return setenv("DISPLAY", szDisplay, 1) == 0;
    // Xvfb writes the number of the display it has chosen into this pipe.
    int ends[2];
    if (pipe(ends) != 0)
        return false;
    // Taken before the fork, so that the child can tell whether its parent is still the same.
    const pid_t nParent = getpid();
    const pid_t nChild = fork();
    if (nChild == 0) {
        // Asks the kernel to end the child, and later Xvfb, when the parent dies. If the parent
        // died before this call no signal would come, hence the comparison after it.
        prctl(PR_SET_PDEATHSIG, SIGTERM);
        if (getppid() != nParent)
            _exit(1);
        close(ends[0]);
        const int nNull = open("/dev/null", O_RDWR);
        for (int i = 0; i < 3; ++i)
            dup2(nNull, i);
        const std::string end = std::to_string(ends[1]);
        // With -displayfd Xvfb looks for a free display itself and reports it once it accepts
        // connections, so parallel test runs do not collide.
        execlp("Xvfb", "Xvfb", "-displayfd", end.c_str(), "-screen", "0", "1600x1200x24", "-nolisten", "tcp", "-noreset", nullptr);
        // Reached only if Xvfb cannot be started. _exit keeps the child from running the exit
        // handlers it inherited from the parent.
        _exit(1);
    }
    // While the parent held this end open, the read below would never see the end of the pipe if
    // Xvfb failed.
    close(ends[1]);
    std::string number;
    // Blocks until Xvfb is ready: the bytes "99" and a line break become DISPLAY ":99". If the
    // pipe closes first, number stays empty and the start counts as failed.
    for (char c; read(ends[0], &c, 1) == 1 && c != '\n';)
        number += c;
    close(ends[0]);
    return !number.empty() && setenv("DISPLAY", (":" + number).c_str(), 1) == 0;
}

// Splits at spaces, with quotes around a word that contains some: -a "b c" d gives -a, b c and d.
// A quote counts only at the start of a word and cannot be escaped.
std::vector<std::string> SplitArguments(const std::string& text)
{
    std::vector<std::string> words;
    for (size_t i = 0; (i = text.find_first_not_of(' ', i)) != std::string::npos;) {
        const bool bQuoted = text[i] == '"';
        // Without a closing quote the word reaches to the end of the text. Adding bQuoted, as 0 or
        // 1, steps over the opening quote.
        const size_t nEnd = std::min(text.find(bQuoted ? '"' : ' ', i + bQuoted), text.size());
        words.push_back(text.substr(i + bQuoted, nEnd - i - bQuoted));
        i = nEnd + bQuoted;
    }
    return words;
}

/// The main thread: runs each program that a test starts.
void RunPrograms(char* szProgram)
{
    static char* toolkitArguments[] = {szProgram, nullptr};   // Qt reads them as long as the process lives
    std::unique_lock lock(g_Stage.mutex);
    for (;;) {
        // The condition is checked before waiting, so a request made earlier is not missed.
        g_Stage.changed.wait(lock, [] { return g_Stage.commandLine || g_Stage.bTestsDone; });
        // A waiting command line goes first; the loop ends only if there is none and the tests are
        // done.
        if (!g_Stage.commandLine)
            return;
        // The exchange empties the request, otherwise the next round would start the same program
        // again.
        std::vector<std::string> words = SplitArguments(*std::exchange(g_Stage.commandLine, std::nullopt));
        // The lock must be free while the program runs, because RunOnProgram and WaitForEnd take
        // it from the test's thread.
        lock.unlock();
        std::vector<char*> arguments = {szProgram};
        for (std::string& word : words)
            arguments.push_back(word.data());
        // The closing null is part of argv but not of the count, hence size() - 1 below. The
        // pointers lead into words, which lives until the program has ended.
        arguments.push_back(nullptr);
        InitProgram(int(arguments.size()) - 1, arguments.data());
        const int nExitCode = RunProgramWindows(1, toolkitArguments);
        lock.lock();
        // The exit code is stored under the same lock as the flag, so whoever sees bRunning false
        // also sees the code.
        g_Stage.nExitCode = nExitCode;
        g_Stage.bRunning = false;
        g_Stage.changed.notify_all();
    }
}

// Visible top-level windows only. Its callers run it through Run or WaitFor, that is, on the
// window thread.
std::vector<HWND> ListTopLevel()
{
    std::vector<HWND> windows;
    for (const Window* pWindow : ListWindows()) {
        if (pWindow->bTopLevel && IsWindowVisible(pWindow->hWnd))
            windows.push_back(pWindow->hWnd);
    }
    return windows;
}

int g_nTime = 1000;   // of mouse events; clicks lie far enough apart not to become double-clicks

Qt::KeyboardModifiers ToModifiers(UINT nFlags)
{
    Qt::KeyboardModifiers modifiers;
    modifiers.setFlag(Qt::ShiftModifier, nFlags & MK_SHIFT);
    modifiers.setFlag(Qt::ControlModifier, nFlags & MK_CONTROL);
    modifiers.setFlag(Qt::AltModifier, nFlags & MK_ALT);
    return modifiers;
}

// Without a button flag the left button is meant, so MK_CONTROL alone gives a left click with
// Ctrl.
Qt::MouseButton ToButton(UINT nFlags)
{
    return nFlags & MK_RBUTTON ? Qt::RightButton : nFlags & MK_MBUTTON ? Qt::MiddleButton : Qt::LeftButton;
}

/// Sends a mouse event on the program's thread, as the window system would.
void SendMouse(HWND hWnd, int x, int y, QEvent::Type type, UINT nFlags, int nPause)
{
    // The buttons held down, kept from one call to the next because each event must report them.
    // SendMouse runs only on the window thread, so this needs no lock.
    static Qt::MouseButtons buttons;
    POINT point = {x, y};
    ClientToScreen(hWnd, &point);
    const QPoint at(point.x, point.y);
    // An open popup takes the mouse in Qt wherever the pointer is, so the event goes to it rather
    // than to the window of hWnd.
    QWidget* pTop = QApplication::activePopupWidget() ? QApplication::activePopupWidget() : GetWidget(hWnd)->window();
    const Qt::MouseButton button = type == QEvent::MouseMove ? Qt::NoButton : ToButton(nFlags);
    // The state must already include a button being pressed and no longer include one being
    // released.
    if (button != Qt::NoButton)
        buttons.setFlag(button, type == QEvent::MouseButtonPress);
    g_nTime += nPause;
    qt_handleMouseEvent(pTop->windowHandle(), pTop->mapFromGlobal(at), at, buttons, button, type, ToModifiers(nFlags), g_nTime);
}

QWindow* GetKeyWindow()
{
    QWidget* pTop = QApplication::activePopupWidget();
    pTop = pTop ? pTop : GetWidget(GetActiveWindow());
    return pTop ? pTop->windowHandle() : nullptr;
}

void SendKey(int nKey, Qt::KeyboardModifiers modifiers, const QString& text)
{
    // The window is looked up anew for the release, since the press may have closed it or opened
    // another.
    for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
        if (QWindow* pWindow = GetKeyWindow())
            qt_handleKeyEvent(pWindow, type, nKey, modifiers, text, false, 1);
    }
}

/// The key of a US keyboard for a sign.
int ToQtKey(QChar c)
{
    // Qt's codes for letters are those of the capitals, so 'a' and 'A' give the same key; SendKey
    // gets the difference as modifier and text.
    return c.isLetter() ? c.toUpper().unicode() : c == '\n' || c == '\r' ? int(Qt::Key_Return) : c == '\t' ? int(Qt::Key_Tab) : c.unicode();
}

int ToQtKeyOf(UINT nVirtualKey)
{
    // Holds the keys whose Windows code differs from Qt's. Letters and digits have the same code
    // in both and fall through to the end.
    static const std::map<UINT, int> keys = {
        {VK_BACK, Qt::Key_Backspace},
        {VK_TAB, Qt::Key_Tab},
        {VK_RETURN, Qt::Key_Return},
        {VK_ESCAPE, Qt::Key_Escape},
        {VK_PRIOR, Qt::Key_PageUp},
        {VK_NEXT, Qt::Key_PageDown},
        {VK_END, Qt::Key_End},
        {VK_HOME, Qt::Key_Home},
        {VK_LEFT, Qt::Key_Left},
        {VK_UP, Qt::Key_Up},
        {VK_RIGHT, Qt::Key_Right},
        {VK_DOWN, Qt::Key_Down},
        {VK_INSERT, Qt::Key_Insert},
        {VK_DELETE, Qt::Key_Delete},
        {VK_MENU, Qt::Key_Alt},
        {VK_SHIFT, Qt::Key_Shift},
        {VK_CONTROL, Qt::Key_Control},
        {186, ';'},
        {187, '='},
        {188, ','},
        {189, '-'},
        {190, '.'},
        {191, '/'},
        {192, '`'},
        {219, '['},
        {220, '\\'},
        {221, ']'},
        {222, '\''},
    };
    const auto it = keys.find(nVirtualKey);
    if (it != keys.end())
        return it->second;
    // The function keys follow one another in both numberings, so the distance from F1 carries
    // over: VK_F1 + 4 becomes Key_F5.
    return nVirtualKey >= VK_F1 && nVirtualKey < VK_F1 + 24u ? int(Qt::Key_F1) + int(nVirtualKey) - VK_F1 : int(nVirtualKey);
}
}

GuiProgram::GuiProgram(const char* szCommandLine, const char* szStartFolder)
{
    const std::string folder = MakeFolder("guitest");
    if (szStartFolder)
        std::filesystem::copy(ToLinuxPath(szStartFolder), folder, std::filesystem::copy_options::recursive);
    // The current folder belongs to the whole process, so it has to be set before the program is
    // asked to start.
    std::filesystem::current_path(folder);
    m_strFolder = ToDrivePath(folder);
    SetDialogAnswers({AnswerButton, AnswerFiles, AnswerColor});
    std::unique_lock lock(g_Stage.mutex);
    g_Stage.commandLine = szCommandLine;
    // Set here and not by the main thread: a call to RunOnProgram right after the constructor
    // would otherwise take the program for ended.
    g_Stage.bRunning = true;
    g_Stage.changed.notify_all();
}

GuiProgram::~GuiProgram()
{
    // The picture is taken before the windows close, and goes to the temporary folder under the
    // names of suite and test.
    if (testing::Test::HasFailure()) {
        const auto* pTest = testing::UnitTest::GetInstance()->current_test_info();
        const std::string name = std::string(pTest->test_suite_name()) + "." + pTest->name() + ".png";
        Save(Run([] { return GetActiveWindow(); }), (std::filesystem::temp_directory_path() / name).c_str());
    }
    Run([] {
        for (const HWND hWnd : ListTopLevel()) {
            // Only windows without a parent are asked to close. The message is posted, so its
            // handling starts after this function has returned.
            if (!GetParent(hWnd))
                PostMessage(hWnd, WM_CLOSE, 0, 0);
        }
    });
    const bool bEnded = WaitForEnd();
    EXPECT_TRUE(bEnded) << "the program does not end";
    EXPECT_EQ(g_Stage.nExitCode, 0);
    // The main thread is still inside the hanging program and could not run another, so the whole
    // process ends here.
    if (!bEnded)
        _exit(1);
    const std::lock_guard lock(g_AnswersMutex);
    g_Answers = {};   // nothing of it reaches the next program
    // Leaves the folder before it is removed. The error code keeps remove_all from throwing out of
    // a destructor.
    std::filesystem::current_path("/");
    std::error_code error;
    std::filesystem::remove_all(ToLinuxPath(m_strFolder.c_str()), error);
}

bool GuiProgram::WaitForEnd()
{
    std::unique_lock lock(g_Stage.mutex);
    // Returns false if the program still runs after PATIENCE.
    return g_Stage.changed.wait_for(lock, PATIENCE, [] { return !g_Stage.bRunning; });
}

// Runs f on the window thread and comes back when the program has nothing left to do. If the
// program ends before it takes the call, f never runs.
void GuiProgram::RunOnProgram(const std::function<void()>& f)
{
    // Without captures the lambda turns into a plain function pointer, and f travels as its
    // argument. f and the locals it refers to must therefore stay alive until the call is over.
    const auto call = [](void* p) { (*static_cast<const std::function<void()>*>(p))(); };
    const auto isRunning = [] {
        const std::lock_guard lock(g_Stage.mutex);
        return g_Stage.bRunning;
    };
    // the program may still be starting
    while (!RunOnWindowThread(call, const_cast<std::function<void()>*>(&f))) {
        // A program that has ended will never take the call, so waiting on would be endless.
        if (!isRunning())
            return;
        std::this_thread::sleep_for(1ms);
    }
    // until it has dealt with what this caused; counted in answers, since a busy machine may take long for one
    constexpr int nMostLooks = 20000;
    bool bSettled = false;
    const std::function<void()> look = [&] { bSettled = IsQueueEmpty(); };
    for (int i = 0; i < nMostLooks; ++i) {
        // A refused call means that f brought the program to its end, which counts as settled too.
        if (!RunOnWindowThread(call, const_cast<std::function<void()>*>(&look)) || bSettled)
            return;
        std::this_thread::sleep_for(1ms);
    }
    ADD_FAILURE() << "the program does not come to rest";
}

bool GuiProgram::WaitFor(const std::function<bool()>& condition)
{
    const auto tEnd = std::chrono::steady_clock::now() + PATIENCE;
    bool bLast = false;   // a busy program may have taken all the time for one answer
    do {
        // The clock is read before the condition, so one more try always follows the deadline,
        // even if a single answer took all the time.
        bLast = std::chrono::steady_clock::now() >= tEnd;
        if (Run(condition))
            return true;
        std::this_thread::sleep_for(5ms);
    } while (!bLast);
    return false;
}

HWND GuiProgram::Main()
{
    HWND hMain = nullptr;
    EXPECT_TRUE(WaitFor([&] {
        for (const HWND hWnd : ListTopLevel()) {
            // Keeps the first match, while Top below keeps the last of several windows with the
            // same caption.
            if (!hMain && !GetParent(hWnd))
                hMain = hWnd;
        }
        return hMain != nullptr;
    })) << "no main window";
    return hMain;
}

HWND GuiProgram::Top(const char* szCaption)
{
    HWND hTop = nullptr;
    EXPECT_TRUE(WaitFor([&] {
        for (const HWND hWnd : ListTopLevel()) {
            if (GetWindowText(hWnd) == szCaption)
                hTop = hWnd;
        }
        return hTop != nullptr;
    })) << "no window "
        << ToUtf8(szCaption);
    return hTop;
}

HWND GuiProgram::Child(HWND hWnd, UINT nID)
{
    HWND hChild = nullptr;
    // Looks among the direct children first and then depth-first in each of them, so controls
    // inside nested panes are found. It is a std::function because it calls itself.
    const std::function<HWND(HWND)> find = [&](HWND hParent) -> HWND {
        if (const HWND hFound = GetDlgItem(hParent, int(nID)))
            return hFound;
        for (HWND h = GetWindow(hParent, GW_CHILD); h; h = GetWindow(h, GW_HWNDNEXT)) {
            if (const HWND hFound = find(h))
                return hFound;
        }
        return nullptr;
    };
    EXPECT_TRUE(WaitFor([&] { return (hChild = find(hWnd)) != nullptr; })) << "no control " << nID;
    return hChild;
}

HWND GuiProgram::Pane(UINT nID)
{
    HWND hPane = nullptr;
    // The program may not have set its query yet, so a missing pfnPane means trying again, not
    // failure.
    EXPECT_TRUE(WaitFor([&] { return GetProgramQueries().pfnPane && (hPane = GetProgramQueries().pfnPane(nID)) != nullptr; }))
        << "no pane " << nID;
    return hPane;
}

void GuiProgram::Press(HWND hWnd, int x, int y, UINT nFlags)
{
    Run([=] {
        // The pause of 1000 keeps this press from joining the last click into a double-click. The
        // move puts the pointer in place first, as a real mouse would.
        SendMouse(hWnd, x, y, QEvent::MouseMove, nFlags, 1000);
        SendMouse(hWnd, x, y, QEvent::MouseButtonPress, nFlags, 1);
    });
}

void GuiProgram::Move(HWND hWnd, int x, int y, UINT nFlags)
{
    Run([=] { SendMouse(hWnd, x, y, QEvent::MouseMove, nFlags, 10); });
}

void GuiProgram::Release(HWND hWnd, int x, int y, UINT nFlags)
{
    Run([=] { SendMouse(hWnd, x, y, QEvent::MouseButtonRelease, nFlags, 10); });
}

void GuiProgram::Click(HWND hWnd, int x, int y, UINT nFlags)
{
    Press(hWnd, x, y, nFlags);
    // the window may be gone by now; a user's release then meets whatever lies there
    if (Run([=] { return IsWindow(hWnd); }))
        Release(hWnd, x, y, nFlags);
}

void GuiProgram::DoubleClick(HWND hWnd, int x, int y)
{
    Click(hWnd, x, y);
    // No long pause this time: if the first press is stamped 2001, the release is 2011 and this
    // press 2021, close enough for Qt to see a double-click.
    PressAgain(hWnd, x, y);
    if (Run([=] { return IsWindow(hWnd); }))
        Release(hWnd, x, y);
}

void GuiProgram::PressAgain(HWND hWnd, int x, int y)
{
    Run([=] { SendMouse(hWnd, x, y, QEvent::MouseButtonPress, MK_LBUTTON, 10); });
}

// Needs at least one point. The last point gets a move of its own before the button is released
// there.
void GuiProgram::Drag(HWND hWnd, const std::vector<POINT>& points, UINT nFlags)
{
    Press(hWnd, points.front().x, points.front().y, nFlags);
    for (size_t i = 1; i < points.size(); ++i)
        Move(hWnd, points[i].x, points[i].y, nFlags);
    Release(hWnd, points.back().x, points.back().y, nFlags);
}

void GuiProgram::Wheel(HWND hWnd, int x, int y, int nDelta)
{
    Run([=] {
        POINT point = {x, y};
        ClientToScreen(hWnd, &point);
        QWidget* pWidget = GetWidget(hWnd);
        // Sent straight to the widget, unlike the other mouse events. nDelta is the vertical
        // angle, of which Qt counts 120 for a notch of a common wheel.
        QWheelEvent event(pWidget->mapFromGlobal(QPoint(point.x, point.y)), QPoint(point.x, point.y), QPoint(), QPoint(0, nDelta),
                          Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(pWidget, &event);
    });
}

void GuiProgram::Key(UINT nVirtualKey, UINT nFlags)
{
    const int nKey = ToQtKeyOf(nVirtualKey);
    // Only printable keys without Ctrl carry text. The key 'A' gives "a", or "A" with MK_SHIFT.
    const bool bSign = nKey >= ' ' && nKey < 127 && !(nFlags & MK_CONTROL);
    const QChar c = QChar(char16_t(nKey));
    Run([=] { SendKey(nKey, ToModifiers(nFlags), bSign ? QString(nFlags & MK_SHIFT ? c : c.toLower()) : QString()); });
}

void GuiProgram::Type(const char* szText)
{
    for (const QChar c : ToQt(szText)) {
        // Each sign is a call of its own, so the program has dealt with one, and perhaps moved the
        // focus, before the next arrives.
        Run([=] {
            if (c.unicode() < 128) {
                SendKey(ToQtKey(c), c.isUpper() ? Qt::ShiftModifier : Qt::NoModifier, QString(c));
            } else if (QObject* pFocus = QGuiApplication::focusObject() ? QGuiApplication::focusObject() : GetWidget(GetFocus())) {
                // Signs beyond ASCII have no key on a US keyboard, so they come as finished text
                // from an input method.
                QInputMethodEvent event;
                event.setCommitString(QString(c));
                QCoreApplication::sendEvent(pFocus, &event);
            }
        });
    }
}

void GuiProgram::DropFiles(HWND hWnd, const std::vector<CString>& paths)
{
    Run([&] {
        QMimeData data;
        QList<QUrl> urls;
        for (const CString& strPath : paths)
            urls << QUrl::fromLocalFile(QString::fromStdString(ToLinuxPath(strPath.c_str())));
        data.setUrls(urls);
        QWidget* pWidget = GetWidget(hWnd);
        QPoint at = pWidget->rect().center();
        // Climbs to the nearest parent that accepts drops, carrying the point along into its
        // coordinates. If even the window takes none, nothing is sent.
        for (; !pWidget->acceptDrops(); pWidget = pWidget->parentWidget()) {   // whom Qt asks
            if (pWidget->isWindow())
                return;
            at = pWidget->mapToParent(at);
        }
        // Enter comes before the drop, as in a real drag. Both are handled before sendEvent
        // returns, so data may live on the stack.
        QDragEnterEvent enter(at, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(pWidget, &enter);
        QDropEvent drop(at, Qt::CopyAction, &data, Qt::LeftButton, Qt::NoModifier);
        QCoreApplication::sendEvent(pWidget, &drop);
    });
}

void GuiProgram::Command(UINT nID)
{
    // A disabled command is reported as a failure but still posted, since EXPECT does not stop the
    // test.
    EXPECT_TRUE(IsEnabled(nID)) << "command " << nID << " is disabled";
    const HWND hMain = Main();
    Run([=] { PostMessage(hMain, WM_COMMAND, nID, 0); });
}

bool GuiProgram::IsEnabled(UINT nID)
{
    return Run([=] {
        bool bEnabled = true, bChecked = false;
        const auto pfnState = GetProgramQueries().pfnCommandState;
        // A program without a state query counts every command as enabled; with one, a command it
        // does not know counts as disabled.
        return !pfnState || (pfnState(nID, &bEnabled, &bChecked) && bEnabled);
    });
}

bool GuiProgram::IsChecked(UINT nID)
{
    return Run([=] {
        bool bEnabled = true, bChecked = false;
        const auto pfnState = GetProgramQueries().pfnCommandState;
        // Here a missing query means not checked.
        return pfnState && pfnState(nID, &bEnabled, &bChecked) && bChecked;
    });
}

CString GuiProgram::Text(HWND hWnd)
{
    return Run([=] { return GetWindowText(hWnd); });
}

void GuiProgram::Answer(int nButton)
{
    const std::lock_guard lock(g_AnswersMutex);
    g_Answers.buttons.push_back(nButton);
}

void GuiProgram::ChooseFile(const char* szPath)
{
    const std::lock_guard lock(g_AnswersMutex);
    // One dialog takes one entry, which is a list because a dialog may return several files; this
    // one holds a single path.
    g_Answers.files.push_back({szPath});
}

void GuiProgram::ChooseColor(COLORREF nColor)
{
    const std::lock_guard lock(g_AnswersMutex);
    g_Answers.colors.push_back(nColor);
}

std::vector<CString> GuiProgram::Boxes()
{
    const std::lock_guard lock(g_AnswersMutex);
    // Hands the texts over and empties the list, so each box is reported once.
    return std::exchange(g_Answers.boxes, {});
}

COLORREF GuiProgram::Pixel(HWND hWnd, int x, int y)
{
    return Run([=]() -> COLORREF {
        const Window* pWindow = Find(hWnd);
        if (!pWindow || !pWindow->pWidget)
            return COLORREF(-1);
        // Windows marked bHost are read through their device context; for others the widget is
        // drawn into a picture on each call. A window that is not found gives COLORREF(-1).
        if (pWindow->bHost)
            return CDC(hWnd).GetPixel(x, y);
        return FromColor(pWindow->pWidget->grab().toImage().pixelColor(x, y));
    });
}

void GuiProgram::Save(HWND hWnd, const char* szPng)
{
    const std::string file = szPng;
    Run([=] {
        if (QWidget* pWidget = GetWidget(hWnd))
            pWidget->grab().save(QString::fromStdString(file));
    });
}

CString GuiProgram::GetFolder() const { return m_strFolder; }

// Builds the dialog with its real controls but without showing it, then measures them as laid out
// in the current font. Each fault is a separate failed expectation, so one run reports them all.
static void ExpectDialogFits(const DialogRes& dialog)
{
    struct Item
    {
        HWND hWnd;
        QRect place;
        bool bGroup;
    };
    const HWND hDialog =
        CreateWindowEx(0, CLASS_DIALOG, dialog.szCaption, WS_POPUP | WS_CAPTION, 0, 0, 10, 10, nullptr, 0, nullptr, nullptr);
    const SIZE client = CreateDialogControls(hDialog, dialog);
    std::vector<Item> items;
    std::set<int> ids;
    for (HWND h = GetWindow(hDialog, GW_CHILD); h; h = GetWindow(h, GW_HWNDNEXT)) {
        const QWidget* pWidget = GetWidget(h);
        const CString strClass = GetWindowClass(h), strText = GetWindowText(h);
        const bool bButton = strClass == CLASS_BUTTON;
        // Group boxes are buttons by class; only the type bits of the style tell them apart.
        const bool bGroup = bButton && (GetWindowLongPtr(h, GWL_STYLE) & BS_TYPEMASK) == BS_GROUPBOX;
        const std::string what =
            "dialog " + std::to_string(dialog.nID) + ", control " + std::to_string(GetDlgCtrlID(h)) + " " + ToUtf8(strText);
        const Item item = {h, pWidget->geometry(), bGroup};
        EXPECT_TRUE(QRect(0, 0, client.cx, client.cy).contains(item.place)) << what << " lies outside";
        // Ids of 0 or less and 0xFFFF may repeat; for any other, insert fails on the second use.
        EXPECT_TRUE(GetDlgCtrlID(h) <= 0 || GetDlgCtrlID(h) == 0xFFFF || ids.insert(GetDlgCtrlID(h)).second) << what << ": the id is taken";
        // Compares only with the controls before this one, so each pair is checked once. The group
        // box may be either of the two, hence both directions in bHolds.
        for (const Item& other : items) {
            const bool bHolds = (item.bGroup && item.place.contains(other.place)) || (other.bGroup && other.place.contains(item.place));
            EXPECT_TRUE(bHolds || !item.place.intersects(other.place)) << what << " overlaps " << ToUtf8(GetWindowText(other.hWnd));
        }
        const bool bShowsText = bButton || (strClass == CLASS_STATIC && strText[0] != '#');
        // Text with line breaks is left out, since the width measured here is that of a single
        // line.
        if (bShowsText && strText.find('\n') == CString::npos) {
            // TextShowMnemonic leaves the & of a shortcut out of the width.
            const int nText = pWidget->fontMetrics().size(Qt::TextShowMnemonic, ToQt(strText)).width();
            EXPECT_LE(nText, item.place.width()) << what << " is cut";
        }
        items.push_back(item);
    }
    DestroyWindow(hDialog);
}

void ExpectDialogsFit(GuiProgram& program)
{
    // One call covers all dialogs, because their windows have to be made on the window thread.
    program.Run([] {
        for (const DialogRes& dialog : g_Resources.dialogs)
            ExpectDialogFits(dialog);
    });
}

int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    // Listing the tests needs neither a display nor a home folder.
    if (testing::GTEST_FLAG(list_tests))
        return RUN_ALL_TESTS();
    const std::string home = MakeFolder("home");
    // The environment is set before the second thread exists, as setenv must not run while another
    // thread reads it. A last argument of 0 keeps a value that the caller has set.
    setenv("TARNWELL_HOME", home.c_str(), 1);
    setenv("XDG_RUNTIME_DIR", home.c_str(), 1);
    setenv("TARNWELL_UNATTENDED", "1", 1);
    // Makes Mesa draw in software, so pictures do not depend on the machine's graphics card.
    setenv("LIBGL_ALWAYS_SOFTWARE", "1", 1);
    // The program adds these itself when it starts; by then the thread of the tests reads the environment, too.
    setenv("QT_QPA_PLATFORM", "xcb", 0);
    setenv("GALLIVM_PERF", "brilinear,rho_approx", 0);
    // Forks, and so belongs before the thread of the tests is started.
    if (!StartDisplay()) {
        fputs("Xvfb does not start.\n", stderr);
        return 1;
    }
    // The tests get the second thread because Qt wants its windows on the main one.
    std::thread tests([] {
        const int nResult = RUN_ALL_TESTS();
        const std::lock_guard lock(g_Stage.mutex);
        g_Stage.nTestResult = nResult;
        g_Stage.bTestsDone = true;
        g_Stage.changed.notify_all();
    });
    // Returns once bTestsDone is set and no program is waiting to start.
    RunPrograms(argv[0]);
    // After the join nobody else touches g_Stage, so the result can be read without the lock.
    tests.join();
    std::error_code error;
    std::filesystem::remove_all(home, error);
    return g_Stage.nTestResult;
}

/// The application object and the window system's libraries live as long as the process: no leaks of the program's.
extern "C" const char* __asan_default_options() { return "detect_leaks=0"; }
