#include "application.h"

#include <QCloseEvent>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QMenuBar>
#include <QMimeData>
#include <QMouseEvent>
#include <QSessionManager>
#include <QStyle>
#include <QStyleFactory>
#include <QUrl>
#include <QWindow>
#include <clocale>
#include <csignal>
#include <map>

namespace {
const QEvent* g_pReplayed = nullptr;   // given to its widget past the recording
int g_nStamp = 0;
Qt::MouseButtons g_Buttons;   // that are down, as far as the program knows

WPARAM ToMouseFlags(Qt::MouseButtons buttons, Qt::KeyboardModifiers modifiers)
{
    return (buttons & Qt::LeftButton ? MK_LBUTTON : 0) | (buttons & Qt::RightButton ? MK_RBUTTON : 0) |
           (buttons & Qt::MiddleButton ? MK_MBUTTON : 0) | (modifiers & Qt::ShiftModifier ? MK_SHIFT : 0) |
           (modifiers & Qt::ControlModifier ? MK_CONTROL : 0);
}

UINT ToVirtualKey(const QKeyEvent& event)
{
    static const std::map<int, UINT> keys = {
        {Qt::Key_Backspace, VK_BACK}, {Qt::Key_Tab, VK_TAB},          {Qt::Key_Backtab, VK_TAB},     {Qt::Key_Return, VK_RETURN},
        {Qt::Key_Enter, VK_RETURN},   {Qt::Key_Shift, VK_SHIFT},      {Qt::Key_Control, VK_CONTROL}, {Qt::Key_Alt, VK_MENU},
        {Qt::Key_Escape, VK_ESCAPE},  {Qt::Key_Space, VK_SPACE},      {Qt::Key_PageUp, VK_PRIOR},    {Qt::Key_PageDown, VK_NEXT},
        {Qt::Key_End, VK_END},        {Qt::Key_Home, VK_HOME},        {Qt::Key_Left, VK_LEFT},       {Qt::Key_Up, VK_UP},
        {Qt::Key_Right, VK_RIGHT},    {Qt::Key_Down, VK_DOWN},        {Qt::Key_Insert, VK_INSERT},   {Qt::Key_Delete, VK_DELETE},
        {Qt::Key_Pause, VK_PAUSE},    {Qt::Key_CapsLock, VK_CAPITAL}, {Qt::Key_NumLock, VK_NUMLOCK}, {Qt::Key_ScrollLock, VK_SCROLL},
        {Qt::Key_Menu, VK_APPS},      {Qt::Key_Hangul, VK_HANGUL},    {Qt::Key_Print, VK_SNAPSHOT},  {Qt::Key_Semicolon, 186},
        {Qt::Key_Colon, 186},         {Qt::Key_Equal, 187},           {Qt::Key_Plus, 187},           {Qt::Key_Comma, 188},
        {Qt::Key_Less, 188},          {Qt::Key_Minus, 189},           {Qt::Key_Underscore, 189},     {Qt::Key_Period, 190},
        {Qt::Key_Greater, 190},       {Qt::Key_Slash, 191},           {Qt::Key_Question, 191},       {Qt::Key_QuoteLeft, 192},
        {Qt::Key_AsciiTilde, 192},    {Qt::Key_BracketLeft, 219},     {Qt::Key_BraceLeft, 219},      {Qt::Key_Backslash, 220},
        {Qt::Key_Bar, 220},           {Qt::Key_BracketRight, 221},    {Qt::Key_BraceRight, 221},     {Qt::Key_Apostrophe, 222},
        {Qt::Key_QuoteDbl, 222},
    };
    static const std::map<int, UINT> shiftedDigits = {{Qt::Key_Exclam, '1'},    {Qt::Key_At, '2'},       {Qt::Key_NumberSign, '3'},
                                                      {Qt::Key_Dollar, '4'},    {Qt::Key_Percent, '5'},  {Qt::Key_AsciiCircum, '6'},
                                                      {Qt::Key_Ampersand, '7'}, {Qt::Key_Asterisk, '8'}, {Qt::Key_ParenLeft, '9'},
                                                      {Qt::Key_ParenRight, '0'}};
    static const std::map<int, UINT> keypad = {{Qt::Key_Asterisk, VK_MULTIPLY}, {Qt::Key_Plus, VK_ADD},      {Qt::Key_Minus, VK_SUBTRACT},
                                               {Qt::Key_Period, VK_DECIMAL},    {Qt::Key_Comma, VK_DECIMAL}, {Qt::Key_Slash, VK_DIVIDE}};
    const int nKey = event.key();
    const bool bKeypad = event.modifiers() & Qt::KeypadModifier;
    if (bKeypad && nKey >= Qt::Key_0 && nKey <= Qt::Key_9)
        return UINT(VK_NUMPAD0 + nKey - Qt::Key_0);
    if (const auto it = keypad.find(nKey); bKeypad && it != keypad.end())
        return it->second;
    if (nKey >= Qt::Key_A && nKey <= Qt::Key_Z)
        return UINT(nKey);
    // the number row holds other signs, or other shifted ones, on many layouts
    const UINT nPlace = KeyFromPlace(event.nativeScanCode());
    if (nPlace >= '0' && nPlace <= '9')
        return nPlace;
    if (nKey >= Qt::Key_0 && nKey <= Qt::Key_9)
        return UINT(nKey);
    if (nKey >= Qt::Key_F1 && nKey <= Qt::Key_F24)
        return UINT(VK_F1 + nKey - Qt::Key_F1);
    if (const auto it = keys.find(nKey); it != keys.end())
        return it->second;
    if (const auto it = shiftedDigits.find(nKey); it != shiftedDigits.end() && !nPlace)
        return it->second;
    constexpr UINT nSomeLetter = 231;   // as remote desktops and screen keyboards send those that no key has
    return nPlace || event.text().isEmpty() ? nPlace : nSomeLetter;
}

MSG MakeRecord(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam, QPoint at)
{
    return {hWnd, nMessage, wParam, lParam, GetTickCount(), {at.x(), at.y()}, 0};
}

/// Who gets a mouse record: the capturing window, else the deepest enabled one under the pointer. 0: a widget of its own, or nobody.
HWND FindMouseTarget(QWidget* pReceiver, QPoint at, bool bWheel)
{
    if (GetCapture() && !bWheel)
        return GetCapture();
    QWidget* pTop = pReceiver->window();
    QWidget* pChild = pTop->childAt(pTop->mapFromGlobal(at));
    const bool bSeeThrough = pTop->windowFlags() & Qt::WindowTransparentForInput;   // some displays give it the mouse all the same
    const Window* pWindow = Find(bSeeThrough ? WindowFromPoint({at.x(), at.y()}) : FindWindowOf(pChild ? pChild : pTop));
    while (pWindow && pWindow->nStyle & WS_DISABLED)
        pWindow = pWindow->bTopLevel ? nullptr : Find(pWindow->hParent);
    return pWindow ? pWindow->hWnd : nullptr;
}

/// Qt misses the second press of a double-click on some of its controls. It may meet a child that the first has opened there.
bool IsSecondPress(HWND hTarget, const QMouseEvent& event)
{
    static HWND hLast = nullptr;
    static Qt::MouseButton lastButton;
    static quint64 nLastTime;
    static QPointF lastPlace;
    const QPointF way = event.globalPosition() - lastPlace;
    const bool bSameWindow = hLast && (hTarget == hLast || GetParent(hTarget) == hLast);
    const bool bSecond = bSameWindow && event.button() == lastButton &&
                         event.timestamp() - nLastTime < quint64(QApplication::doubleClickInterval()) &&
                         way.manhattanLength() < QApplication::startDragDistance();
    hLast = bSecond ? nullptr : hTarget;
    lastButton = event.button();
    nLastTime = event.timestamp();
    lastPlace = event.globalPosition();
    return bSecond;
}

/// A pane that was floated just now stands in the screen's corner for Qt, when the window manager has framed it at the wrong moment.
void CorrectPlace(const QWidget* pReceiver, const QMouseEvent& event)
{
    const QWidget* pTop = pReceiver->window();
    QWindow* pWindow = pTop->windowHandle();
    const QPoint place = event.globalPosition().toPoint() - pReceiver->mapTo(pTop, event.position().toPoint());
    if (pWindow && pWindow->position() != place && pTop->geometry().topLeft() == place)
        pWindow->setPosition(place);
}

void RecordMouse(QWidget* pReceiver, const QMouseEvent& event)
{
    CorrectPlace(pReceiver, event);
    const QPoint at = event.globalPosition().toPoint();
    NotePointer(at);
    const HWND hTarget = FindMouseTarget(pReceiver, at, false);
    const Window* pTarget = Find(hTarget);
    if (!pTarget)
        return;
    UINT nMessage = WM_MOUSEMOVE;
    if (event.type() != QEvent::MouseMove) {
        static const std::map<Qt::MouseButton, UINT> presses = {
            {Qt::LeftButton, WM_LBUTTONDOWN}, {Qt::RightButton, WM_RBUTTONDOWN}, {Qt::MiddleButton, WM_MBUTTONDOWN}};
        const auto it = presses.find(event.button());
        if (it == presses.end())
            return;
        const bool bDouble =
            event.type() != QEvent::MouseButtonRelease && IsSecondPress(hTarget, event) && pTarget->pClass->nStyle & CS_DBLCLKS;
        nMessage = it->second + (event.type() == QEvent::MouseButtonRelease ? 1 : bDouble ? 2 : 0);
    }
    POINT client = {at.x(), at.y()};
    ScreenToClient(hTarget, &client);
    const WPARAM nFlags = ToMouseFlags(event.buttons(), event.modifiers());
    g_Buttons = event.buttons();
    PostRecord({MakeRecord(hTarget, nMessage, nFlags, MAKELONG(client.x, client.y), at), event.modifiers()});
}

/// Whole lines that the wheel has turned, three per notch: touchpads send less at a time.
int TakeWheelLines(HWND hTarget, int nDelta)
{
    constexpr int nLine = 40;
    static HWND hLast = nullptr;
    static int nRest = 0;
    if (std::exchange(hLast, hTarget) != hTarget || (nRest > 0) != (nDelta > 0))
        nRest = 0;
    nRest += nDelta;
    const int nWhole = nRest / nLine * nLine;
    nRest -= nWhole;
    return nWhole;
}

void RecordWheel(QWidget* pReceiver, const QWheelEvent& event)
{
    const QPoint at = event.globalPosition().toPoint();
    const HWND hTarget = FindMouseTarget(pReceiver, at, true);
    // Alt turns the wheel sideways for Qt
    const int nDelta = TakeWheelLines(hTarget, event.angleDelta().y() ? event.angleDelta().y() : event.angleDelta().x());
    const WPARAM wParam = WPARAM(DWORD(MAKELONG(int(ToMouseFlags(event.buttons(), event.modifiers())), nDelta)));
    if (hTarget && nDelta)
        PostRecord({MakeRecord(hTarget, WM_MOUSEWHEEL, wParam, MAKELONG(at.x(), at.y()), at), event.modifiers()});
}

void RecordKey(HWND hReceiver, const QKeyEvent& event)
{
    const UINT nKey = ToVirtualKey(event);
    const bool bDown = event.type() == QEvent::KeyPress;
    if (!nKey || (!bDown && event.isAutoRepeat()))
        return;
    if (bDown && !event.isAutoRepeat())
        ReadKeyLabels();   // the layout may have changed
    const UINT nPlace = KeyFromPlace(event.nativeScanCode());
    SetKeyDown(int(nKey), bDown, int(nPlace ? nPlace : nKey));
    const bool bAltAlone = event.modifiers() & Qt::AltModifier && !(event.modifiers() & Qt::ControlModifier);
    const bool bSystem = bAltAlone || nKey == VK_F10 || (nKey == VK_MENU && !(event.modifiers() & Qt::ControlModifier));
    const UINT nMessage = bSystem ? (bDown ? WM_SYSKEYDOWN : WM_SYSKEYUP) : (bDown ? WM_KEYDOWN : WM_KEYUP);
    MSG msg = MakeRecord(GetKeyTarget(hReceiver), nMessage, nKey, event.isAutoRepeat() ? 1 << 30 : 0, QCursor::pos());
    Qt::KeyboardModifiers modifiers = event.modifiers();
    if (nKey == VK_SHIFT || nKey == VK_CONTROL || nKey == VK_MENU)   // Qt counts the key itself only while it is held on
        modifiers.setFlag(nKey == VK_SHIFT ? Qt::ShiftModifier : nKey == VK_CONTROL ? Qt::ControlModifier : Qt::AltModifier, bDown);
    msg.nKey = KeepKeyText({event.text(), modifiers});
    PostRecord({msg, modifiers});
}

/// The nearest window around the pointer that accepts files.
HWND FindDropTarget(QWidget* pReceiver, QPoint at)
{
    QWidget* pChild = pReceiver->childAt(at);
    const Window* pWindow = Find(FindWindowOf(pChild ? pChild : pReceiver));
    while (pWindow && !pWindow->bAcceptFiles)
        pWindow = pWindow->bTopLevel ? nullptr : Find(pWindow->hParent);
    return pWindow ? pWindow->hWnd : nullptr;
}

/// false: no files, or nobody wants them, so the event is Qt's.
bool TakeDrop(QWidget* pReceiver, QDropEvent& event)
{
    const HWND hTarget = event.mimeData()->hasUrls() ? FindDropTarget(pReceiver, event.position().toPoint()) : nullptr;
    if (!hTarget)
        return false;
    event.setDropAction(Qt::CopyAction);
    event.accept();
    if (event.type() != QEvent::Drop)
        return true;
    std::vector<CString> paths;
    for (const QUrl& url : event.mimeData()->urls()) {
        if (url.isLocalFile())
            paths.push_back(ToDrivePath(url.toLocalFile().toStdString()));
    }
    if (!paths.empty())
        PostMessage(hTarget, WM_DROPFILES, WPARAM(MakeDrop(std::move(paths))), 0);
    return true;
}
}

UINT KeyFromPlace(quint32 nScanCode)
{
    static constexpr char szRows[] = "\x1b"
                                     "1234567890-=\b\tQWERTYUIOP[]\r\0ASDFGHJKL;'`\0\\ZXCVBNM,./";
    const quint32 i = nScanCode - 9;
    if (i >= sizeof szRows - 1 || !szRows[i])
        return 0;
    static const std::map<char, UINT> signs = {{';', 186}, {'=', 187}, {',', 188},  {'-', 189}, {'.', 190}, {'/', 191},
                                               {'`', 192}, {'[', 219}, {'\\', 220}, {']', 221}, {'\'', 222}};
    const auto it = signs.find(szRows[i]);
    return it == signs.end() ? UINT(BYTE(szRows[i])) : it->second;
}

/// Qt gives its focus to the tabs and buttons of a frame, or to a floating pane itself, when no window of the program there can
/// have it. Their keys are the program's.
static HWND FindReceiver(const QWidget& widget, const QEvent& event)
{
    const HWND hWnd = FindWindowOf(&widget);
    const bool bKey = event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
    if (hWnd || !bKey || qobject_cast<const QMenuBar*>(&widget))
        return hWnd;
    const QWidget* pTop = widget.window();
    return FindWindowOf(pTop->windowType() == Qt::Tool && pTop->parentWidget() ? pTop->parentWidget()->window() : pTop);
}

void Replay(QWidget* pWidget, QEvent* pEvent)
{
    const NestedCall nested;
    const QEvent* pBefore = std::exchange(g_pReplayed, pEvent);
    QCoreApplication::sendEvent(pWidget, pEvent);
    g_pReplayed = pBefore;
}

void ProcessQt(bool bWait)
{
    const QEvent* pBefore = std::exchange(g_pReplayed, nullptr);
    QCoreApplication::processEvents(bWait ? QEventLoop::WaitForMoreEvents : QEventLoop::AllEvents);
    g_pReplayed = pBefore;
    // Qt's own dialogs keep what happens over them, and nobody hears of what happens behind a dialog
    if (g_Buttons != QGuiApplication::mouseButtons()) {
        g_Buttons = QGuiApplication::mouseButtons();
        NoteButtons(ToMouseFlags(g_Buttons, Qt::NoModifier));
    }
}

/// Escape closes a menu, but leaves the focus to the menu bar, where no key reaches the program.
static void LeaveMenuBar()
{
    auto* pBar = qobject_cast<QMenuBar*>(QApplication::focusWidget());
    QKeyEvent escape(QEvent::KeyPress, Qt::Key_Escape, Qt::NoModifier);
    if (pBar && !QApplication::activePopupWidget())
        Replay(pBar, &escape);
}

/// Names every colour itself, so that none comes from the desktop's theme.
static QPalette MakePalette()
{
    const QColor face = ToColor(GetSysColor(COLOR_BTNFACE)), gray = ToColor(GetSysColor(COLOR_GRAYTEXT));
    QPalette colors(face, face);
    colors.setColor(QPalette::AlternateBase, QColor(247, 247, 247));
    colors.setColor(QPalette::Highlight, ToColor(GetSysColor(COLOR_HIGHLIGHT)));
    colors.setColor(QPalette::HighlightedText, ToColor(GetSysColor(COLOR_HIGHLIGHTTEXT)));
    colors.setColor(QPalette::ToolTipBase, ToColor(GetSysColor(COLOR_INFOBK)));
    colors.setColor(QPalette::ToolTipText, ToColor(GetSysColor(COLOR_INFOTEXT)));
    colors.setColor(QPalette::PlaceholderText, gray);
    colors.setColor(QPalette::Link, Qt::blue);
    colors.setColor(QPalette::LinkVisited, Qt::magenta);
    colors.setColor(QPalette::Disabled, QPalette::Base, face);
    for (const QPalette::ColorRole role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText})
        colors.setColor(QPalette::Disabled, role, gray);
    return colors;
}

bool MayEndSession()
{
    const NestedCall nested;
    for (const Window* pWindow : ListWindows()) {
        if (!pWindow->bTopLevel || pWindow->hParent || !IsWindowVisible(pWindow->hWnd))
            continue;
        const HWND hWnd = pWindow->hWnd;
        if (IsModalLoop())   // what runs it needs its windows
            return SendMessage(hWnd, WM_QUERYENDSESSION, 0, 0);
        SendMessage(hWnd, WM_CLOSE, 0, 0);
        return !IsWindow(hWnd);
    }
    return true;
}

/// What is unsaved is asked about now, while the answer can still stop the end.
static void EndSession(QSessionManager& session)
{
    if (!session.allowsInteraction())
        return;
    if (MayEndSession())
        session.release();
    else
        session.cancel();
}

WinApplication::WinApplication(int& argc, char** argv) : QApplication(argc, argv)
{
    setlocale(LC_NUMERIC, "C");
    setStyle(QStyleFactory::create("Fusion"));
    setFont(ToQt(CFont("", 12)));
    setPalette(MakePalette());
    setQuitOnLastWindowClosed(false);
    connect(this, &QGuiApplication::focusWindowChanged, this, NoteActivation);
    connect(this, &QGuiApplication::commitDataRequest, this, EndSession, Qt::DirectConnection);
}

/// Qt tells nobody of the release when the pressed window has hidden meanwhile, such as a button that gives way to another.
bool WinApplication::NotifyOfRelease(QObject* pReceiver, QEvent* pEvent)
{
    m_bReleaseHeard = false;
    const bool bTaken = QApplication::notify(pReceiver, pEvent);
    if (QWidget* pCapture = GetCapture() ? GetWidget(GetCapture()) : nullptr; pCapture && !m_bReleaseHeard)
        RecordMouse(pCapture->window(), *static_cast<QMouseEvent*>(pEvent));
    return bTaken;
}

bool WinApplication::notify(QObject* pReceiver, QEvent* pEvent)
{
    const bool bRelease = pEvent->type() == QEvent::MouseButtonRelease && pEvent != g_pReplayed;
    if (bRelease && pReceiver->isWindowType())
        return NotifyOfRelease(pReceiver, pEvent);
    m_bReleaseHeard |= bRelease;
    if (pEvent == g_pReplayed || !pReceiver->isWidgetType())
        return QApplication::notify(pReceiver, pEvent);
    QWidget* pWidget = static_cast<QWidget*>(pReceiver);
    const HWND hWnd = FindReceiver(*pWidget, *pEvent);
    if (hWnd && Record(pWidget, hWnd, pEvent))
        return true;
    const bool bEscape = pEvent->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(pEvent)->key() == Qt::Key_Escape;
    const bool bLeave = bEscape && qobject_cast<QMenu*>(pWidget);
    const bool bTaken = QApplication::notify(pReceiver, pEvent);
    if (bLeave)
        LeaveMenuBar();
    return bTaken;
}

bool WinApplication::Record(QWidget* pWidget, HWND hWnd, QEvent* pEvent)
{
    switch (pEvent->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
        RecordMouse(pWidget, *static_cast<QMouseEvent*>(pEvent));
        break;
    case QEvent::Wheel:
        RecordWheel(pWidget, *static_cast<QWheelEvent*>(pEvent));
        break;
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
        RecordKey(hWnd, *static_cast<QKeyEvent*>(pEvent));
        break;
    case QEvent::InputMethod:
        RecordInputMethod(pWidget, hWnd, *static_cast<QInputMethodEvent*>(pEvent));
        break;
    case QEvent::ShortcutOverride:   // so no shortcut of Qt's takes a key before the program
    case QEvent::ContextMenu:
        break;
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
        return TakeDrop(pWidget, *static_cast<QDropEvent*>(pEvent));
    case QEvent::Close:
        PostRecord({MakeRecord(hWnd, WM_CLOSE, 0, 0, QCursor::pos()), {}, true});
        pEvent->ignore();
        return true;
    case QEvent::Leave:
        if (GetWidget(hWnd) == pWidget)
            PostMessage(hWnd, WM_MOUSELEAVE, 0, 0);
        return false;
    case QEvent::Show:
        if (pWidget->isWindow())
            pWidget->setProperty("stamp", ++g_nStamp);
        NotePaint();
        return false;
    case QEvent::WindowActivate:
        if (pWidget->isWindow())
            pWidget->setProperty("stamp", ++g_nStamp);
        return false;
    case QEvent::Resize:
    case QEvent::Move:
        if (GetWidget(hWnd) == pWidget)
            NoteOutsideChange(*Find(hWnd));
        return false;
    default:
        return false;
    }
    pEvent->accept();
    return true;
}

/// Tells the user when the program draws with a 3D device and this machine has none.
static bool HasDevice()
{
    const PictureHooks* pHooks = GetPictureHooks();
    if (!pHooks)
        return true;
    const char* szMissing = nullptr;
    if (QGuiApplication::platformName().startsWith("wayland"))
        szMissing = "This program needs an X display, which this desktop does not offer: XWayland is missing.";
    else if (!pHooks->pfnIsAvailable())
        szMissing = "This program needs OpenGL 4.5, or 4.3 with the extensions that the README names. This machine offers neither.";
    if (szMissing)
        AfxMessageBox(szMissing, MB_OK | MB_ICONERROR);
    return !szMissing;
}

/// The 3D device draws into X windows, so an X display is taken wherever there is one. false: there is no display at all.
static bool ChooseDisplay()
{
    const QByteArray wanted = qgetenv("QT_QPA_PLATFORM");
    if (!wanted.isEmpty() && !wanted.startsWith("xcb") && !wanted.startsWith("wayland"))
        return true;
    const bool bX = HasXDisplay();
    qputenv("QT_QPA_PLATFORM", bX ? "xcb" : "wayland");
    return bX || !qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY");
}

int RunProgramWindows(int argc, char** argv)
{
    // Unsaved work outlives the terminal, or the pager, that shows the program's messages.
    signal(SIGHUP, SIG_IGN);
    signal(SIGPIPE, SIG_IGN);
    if (!ChooseDisplay()) {
        const char* szDisplay = getenv("DISPLAY");
        if (szDisplay && *szDisplay)
            fprintf(stderr, "This program needs a display, and \"%s\", which DISPLAY names, does not answer.\n", szDisplay);
        else
            fputs("This program needs a display, and neither DISPLAY nor WAYLAND_DISPLAY names one.\n", stderr);
        return 1;
    }
    QCoreApplication::setAttribute(Qt::AA_DontCreateNativeWidgetSiblings);
    QGuiApplication::setDesktopSettingsAware(false);   // its colours would mix with those that the programs paint
    // never deleted: the engine's singletons outlive WinMain and still use the display
    static int nArguments = argc;
    if (!qApp)
        new WinApplication(nArguments, argv);
    StartServing();
    HookMessageBox();
    if (IsUnattended())
        SetInputActive(true);
    const int nExitCode = HasDevice() ? WinMain(nullptr, nullptr, GetCommandLineText().c_str(), SW_SHOWNORMAL) : 1;
    StopServing();
    return nExitCode;
}
