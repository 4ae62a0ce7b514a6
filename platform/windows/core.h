// What the sources of the layer share: the table of windows, their pictures and the way from Qt's events to records.
#pragma once

#include "clipboard.h"
#include "controls.h"
#include "dialogs.h"
#include "menu.h"
#include "qttext.h"
#include "qtwindow.h"

#include <QApplication>
#include <QIcon>
#include <QImage>
#include <QKeyEvent>
#include <QPainter>
#include <QRegion>
#include <algorithm>
#include <functional>
#include <optional>

struct Window;

/// Pixels that several device contexts draw on in turn: one painter, kept while the same one goes on.
/// On a screen with scaling the image has more of them than the program knows of.
struct Surface
{
    QImage image;
    std::unique_ptr<QPainter> pPainter;
    const void* pUser = nullptr;

    void End();   // before the image is read, replaced or shown
    QRect GetRect() const { return QRect(QPoint(), image.deviceIndependentSize().toSize()); }
    QRect ToPixels(const QRect& rect) const;
};

/// What a control does by itself: the default processing of its window.
class Behaviour
{
public:
    explicit Behaviour(Window& window) : m_Window(window) {}
    virtual ~Behaviour() = default;

    /// null: a plain window with a picture.
    virtual QWidget* MakeWidget(QWidget*) { return nullptr; }
    virtual LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam);
    virtual CString GetText() const;
    virtual void SetText(const char* szText);
    virtual void StyleChanged() {}
    virtual SIZE AdjustSize(SIZE size) { return size; }   // of a size that the program gives

    HWND GetHandle() const;

protected:
    /// Tells the owner. The window may be gone afterwards; this object lives until the program is back in its outermost loop.
    LRESULT Notify(int nCode) const { return NotifyCommand(GetHandle(), nCode); }
    bool IsAlive() const;

    Window& m_Window;
};

struct WindowClass
{
    CString name;
    UINT nStyle = 0;
    WNDPROC pfnProc = DefWindowProc;
    UINT nIcon = 0;
    UINT nCursor = IDC_ARROW;
    std::optional<COLORREF> ground;
    std::unique_ptr<Behaviour> (*pfnMake)(Window&) = nullptr;
};

struct Window
{
    HWND hWnd = nullptr;
    const WindowClass* pClass = nullptr;
    WNDPROC pfnProc = nullptr;
    void* pObject = nullptr;
    std::unique_ptr<Behaviour> pBehaviour;
    QPointer<QWidget> pWidget;
    bool bHost = false;    // the widget shows the window's picture
    bool bFrame = false;   // a FrameWidget

    HWND hParent = nullptr;   // parent, or owner of a top-level window
    HWND hNoticeOwner = nullptr;
    std::vector<HWND> children;   // in order of creation, owned top-level windows too
    DWORD nStyle = 0;
    DWORD nExStyle = 0;
    intptr_t nID = 0;
    intptr_t nUserData = 0;
    intptr_t nDialogResult = 0;
    CString text;
    const CFont* pFont = nullptr;
    CFont ownFont;
    bool bAcceptFiles = false;
    bool bDestroying = false;
    bool bTopLevel = false;

    COLORREF nFrameColor = COLORREF(-1);   // -1: no frame
    SIZE sentSize = {-1, -1};
    POINT sentPos = {};
    DWORD nSizeChange = 0;   // time of the last change from outside; 0: none waits

    Surface surface;
    QRegion update;   // client coordinates
    bool bErase = false;
    bool bRedraw = true;
    QRect touched;                 // drawn, not yet handed to Qt
    bool bNative = false;          // has an X window of its own for 3D pictures
    QPointer<QWidget> pSurface;    // that X window's widget, where the window has a frame to draw around it
    bool bPictureMarked = false;   // a 3D picture waits to be read

    UINT nCursor = 0;        // as last given to the widget
    HWND hFocus = nullptr;   // of a top-level window: who gets the focus back
    std::unique_ptr<CMenu> pSystemMenu;
    QPointer<QWidget> pPressed;   // part of a Qt-built control that was pressed

    int FrameWidth() const { return nFrameColor == COLORREF(-1) ? 0 : 1; }
    SIZE ClientSize() const;
    POINT Position() const;   // in the parent's client area, or on the screen
};

Window* Find(HWND hWnd);   // null: dead
Window* FindTopLevel(Window* pWindow);
/// Every window, top-level ones first, parents before children.
std::vector<Window*> ListWindows();

LRESULT CallWindow(Window& window, UINT nMessage, WPARAM wParam, LPARAM lParam);
/// Default processing that all windows share; controls call it for what they leave alone.
LRESULT DefaultProcess(Window& window, UINT nMessage, WPARAM wParam, LPARAM lParam);
/// The classes of all controls, once.
void RegisterControls();
void RegisterStatic(), RegisterButton(), RegisterEdit(), RegisterComboBox(), RegisterListBox(), RegisterScrollBar();
void RegisterSlider(), RegisterSpin(), RegisterTree(), RegisterList(), RegisterDialog();
void RegisterControlClass(const char* szName, std::unique_ptr<Behaviour> (*pfnMake)(Window&), UINT nStyle = CS_DBLCLKS,
                          UINT nCursor = IDC_ARROW, std::optional<COLORREF> ground = {});
template <class T>
std::unique_ptr<Behaviour> MakeBehaviour(Window& window)
{
    return std::make_unique<T>(window);
}
/// The behaviour of a control of that kind; null: another kind, or dead.
template <class T>
T* FindBehaviour(HWND hWnd)
{
    Window* pWindow = Find(hWnd);
    return pWindow ? dynamic_cast<T*>(pWindow->pBehaviour.get()) : nullptr;
}

// Size and painting
void ResizeWidget(Window& window, int w, int h);
void SyncPicture(Window& window);   // gives the picture the client's size and invalidates what is new
void SendSizes(Window& window);     // what differs from the last WM_SIZE and WM_MOVE
void NoteOutsideChange(Window& window);
bool SendOutsideSizes();   // false: some wait for quiet
void Touch(Window& window, const QRect& rect);
void FlushTouched();   // hands everything drawn to Qt
Window* FindWindowToPaint();
void NotePaint();                                                // a window has something to paint, or has been shown
COLORREF GetGround(Window& window);                              // of the nearest parent that has one
const CBrush* AskColors(Window& window, UINT nKind, CDC* pDC);   // the owner's answer to WM_CTLCOLOR
void ShowSystemMenu(Window& window, LPARAM nPoint);

// An edit that a row's label has opened tells its parent when it is done
constexpr DWORD ES_LABEL = 0x4000;
constexpr UINT WM_ENDLABEL = 190;   // wParam: cancelled
/// An edit shows what an input method has open, or nothing any longer (wParam 0).
constexpr UINT WM_COMPOSITION = 191;

/// Arrow keys in an edit move the up-down buttons beside it; false: there are none that want them.
bool StepSpinOf(HWND hBuddy, int nDirection);

// Queue
struct Record
{
    MSG msg;
    Qt::KeyboardModifiers modifiers;
    bool bUserCloses = false;
};
struct KeyText
{
    QString text;
    Qt::KeyboardModifiers modifiers;
};
void PostRecord(const Record& record);
void PostFirst(HWND hWnd, UINT nMessage);                 // before all that wait
void NotePointer(QPoint point);                           // of any mouse event
constexpr WPARAM OUTSIDE_PAGE = 0x10000;                  // + code of a character that the page lacks, in a WM_CHAR
std::vector<WPARAM> ToCharRecords(const QString& text);   // wParam of a WM_CHAR for each character
std::vector<WPARAM> TakeComposed(HWND hWnd);              // characters of an input method that wait for that window
bool IsLockOn(int nVirtualKey);                           // Caps Lock, Num Lock, Scroll Lock
DWORD KeepKeyText(const KeyText& text);                   // the number for MSG::nKey
void DropRecords(HWND hWnd);
/// Before a modal window opens: what the user did meanwhile was not meant for what lies behind it.
void DropImpatience();
void DropTimers(HWND hWnd);
void DropDead(Window* pWindow);   // frees it when the program is back in its outermost loop
/// While one exists a handler of the program is running, so that nothing dead may be freed.
class NestedCall
{
public:
    NestedCall() { s_nDepth++; }
    ~NestedCall() { s_nDepth--; }
    static bool IsOutermost() { return s_nDepth == 0; }

private:
    static inline int s_nDepth = 0;
};

void RunLater(std::function<void()> f);   // from any thread: at the next fetch of the windows' thread
void StartServing();                      // this thread owns the windows from here on
void StopServing();                       // nobody waits for it any longer
void ProcessQt(bool bWait);               // Qt's events, which only fill the queue

// Input methods
void RecordInputMethod(QWidget* pWidget, HWND hReceiver, const QInputMethodEvent& event);
void ShowComposition(bool bShow);
void FinishComposition();   // what is open goes into the field where it was typed

// Activation and focus
void NoteActivation(QWindow* pWindow);   // Qt's report; applied by the next fetch
void ApplyActivation();
HWND GetKeyTarget(HWND hReceiver);             // who gets a key that Qt gives to that window
void Activate(Window* pTopLevel, UINT nHow);   // null: another program is in front
void RestoreFocus(HWND hParent);               // after the destruction of one of its windows
void NoteKey(UINT nVirtualKey, bool bDown);    // for GetKeyState
void NoteButtons(WPARAM nFlags);               // MK_ flags, for GetKeyState
bool IsButtonDown();                           // any of the mouse, as GetKeyState tells

/// While one exists, a modal loop runs.
class ModalScope
{
public:
    ModalScope() { s_nDepth++; }
    ~ModalScope() { s_nDepth--; }
    static bool IsOpen() { return s_nDepth > 0; }

private:
    static inline int s_nDepth = 0;
};

/// Gives an event to a widget past the recording.
void Replay(QWidget* pWidget, QEvent* pEvent);
Qt::KeyboardModifiers GetModifiers();   // as of the last fetched record

HDROP MakeDrop(std::vector<CString> paths);
void HookMessageBox();

/// The device's picture of a window, without linking OpenGL.
struct PictureHooks
{
    bool (*pfnIsAvailable)();
    bool (*pfnHas)(HWND);
    float (*pfnScale)(HWND);
    void (*pfnRead)(HWND, const RECT&, DWORD*, int);   // places in pixels of the picture
    void (*pfnDraw)(HWND, const RECT&, const DWORD*, int);
    void (*pfnShow)(HWND);
    void (*pfnRelease)(HWND);
};
void SetPictureHooks(const PictureHooks& hooks);
const PictureHooks* GetPictureHooks();   // null: no device
bool HasPicture(HWND hWnd);
/// Fills the window's own image with the device's.
void ReadPicture(Window& window);
/// Gives a child of a window with a picture an X window above it.
void LayOverPicture(const Window& child);
/// An X window of the widget's own; false: no such window.
bool MakeNative(HWND hWnd, unsigned long& xWindow);
bool MarkPicture(HWND hWnd);
void ReadMarkedPictures();
void PlaceNativeWindows();
bool ArePicturesMarked();

/// Widget of a plain window: shows the window's picture.
class HostWidget : public QWidget
{
public:
    HostWidget(HWND hWnd, QWidget* pParent, Qt::WindowFlags flags);

    QPaintEngine* paintEngine() const override;

protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void keyPressEvent(QKeyEvent* pEvent) override { pEvent->accept(); }
    void keyReleaseEvent(QKeyEvent* pEvent) override { pEvent->accept(); }

private:
    HWND m_hWnd;
};

QFont ToQt(const CFont& font);
inline QColor ToColor(COLORREF n) { return QColor(GetRValue(n), GetGValue(n), GetBValue(n)); }
inline COLORREF FromColor(const QColor& c) { return RGB(c.red(), c.green(), c.blue()); }
inline RECT FromQt(const QRect& r) { return {r.left(), r.top(), r.left() + r.width(), r.top() + r.height()}; }
