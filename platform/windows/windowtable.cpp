/*
 * Keeps the table that turns handles into window records, the registered classes, and the course
 * of a window's life. CreateWindowFor finds the class, takes a slot, has the widget made, and only
 * then sends WM_CREATE and sizes and shows the window. DestroyWindow goes the other way: it marks
 * the tree, ends owned windows, sends the farewell messages while the handles still work, and
 * buries the records last. Since Find refuses a dead handle, code that has just run a window
 * procedure can ask it whether the window is still there.
 */
#include "core.h"

#include <QScreen>
#include <algorithm>
#include <map>

namespace {

// A handle is the slot's number and, above it, how often the slot has been used, so that a dead one never names a new window.
constexpr uintptr_t SLOTS = 0x100000;

// The count outlives the window: leaving a slot clears the pointer only, so the next handle made
// from it differs.
struct Slot
{
    uintptr_t nUses = 0;
    Window* pWindow = nullptr;
};
// Built on the first call, so that it is ready even for a static object that is set up before
// main.
std::vector<Slot>& Slots()
{
    static std::vector<Slot> table;
    return table;
}
std::vector<size_t>& FreeSlots()
{
    static std::vector<size_t> numbers;
    return numbers;
}

// Class names are keyed in lower case, so they match in any spelling; the record keeps the name as
// given.
std::string Lower(const char* sz)
{
    std::string text(sz);
    _strlwr(text.data());
    return text;
}
std::map<std::string, WindowClass>& Classes()
{
    static std::map<std::string, WindowClass> classes;
    return classes;
}

// Controls are registered before each lookup, so their names are known from the first one. Windows
// hold on to the pointer, which works because a std::map doesn't move its entries when others are
// added.
const WindowClass* FindClass(const char* szClass)
{
    RegisterControls();
    const auto it = Classes().find(Lower(szClass));
    return it == Classes().end() ? nullptr : &it->second;
}

HWND TakeSlot(Window* pWindow)
{
    size_t i;
    if (FreeSlots().empty()) {
        i = Slots().size();
        Slots().emplace_back();
    } else {
        i = FreeSlots().back();
        FreeSlots().pop_back();
    }
    Slots()[i].pWindow = pWindow;
    // Counted before the handle is made, so the count in it is at least 1 and no handle is null.
    // The second use of slot 3 gives 0x200003.
    Slots()[i].nUses++;
    return HWND(Slots()[i].nUses * SLOTS + i);
}

// Takes the handle of a window that is still in the table; a second call for it would put the slot
// on the free list twice.
void LeaveSlot(HWND hWnd)
{
    const size_t i = uintptr_t(hWnd) % SLOTS;
    Slots()[i].pWindow = nullptr;
    FreeSlots().push_back(i);
}

Qt::WindowFlags TopLevelFlags(const Window& window, bool bOwned)
{
    // A window that must not activate becomes a frameless tooltip, and the other styles,
    // WS_EX_TOPMOST among them, have no say.
    if (window.nExStyle & WS_EX_NOACTIVATE) {
        Qt::WindowFlags flags = Qt::ToolTip | Qt::FramelessWindowHint;
        return window.nExStyle & WS_EX_TRANSPARENT ? flags | Qt::WindowTransparentForInput : flags;
    }
    Qt::WindowFlags flags = window.nExStyle & WS_EX_TOOLWINDOW ? Qt::Tool : bOwned ? Qt::Dialog : Qt::Window;
    // A popup without a caption gets no frame. Otherwise a missing WS_MAXIMIZEBOX, which has the
    // same bit as WS_MINIMIZEBOX, leaves a title, system menu and close button only.
    if (window.nStyle & WS_POPUP && (window.nStyle & WS_CAPTION) != WS_CAPTION)
        flags |= Qt::FramelessWindowHint;
    else if (!(window.nStyle & WS_MAXIMIZEBOX))
        flags |= Qt::CustomizeWindowHint | Qt::WindowTitleHint | Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint;
    if (window.nExStyle & WS_EX_TOPMOST)
        flags |= Qt::WindowStaysOnTopHint;
    return flags;
}

// Relies on bHost, so it is asked after the widget has been chosen. A top-level window with a
// caption has its frame from the window manager.
bool HasOwnFrame(const Window& window)
{
    const bool bStyle = window.nStyle & WS_BORDER || window.nExStyle & (WS_EX_CLIENTEDGE | WS_EX_STATICEDGE);
    return bStyle && window.bHost && !(window.bTopLevel && window.nStyle & WS_CAPTION);
}

// The control's behaviour is asked first, then CS_FRAME makes a frame, and what is left gets a
// host widget. bFrame and bHost record the outcome for later calls.
void MakeWidget(Window& window, QWidget* pParent)
{
    const Qt::WindowFlags flags = window.bTopLevel ? TopLevelFlags(window, pParent) : Qt::WindowFlags(Qt::Widget);
    QWidget* pWidget = window.pBehaviour ? window.pBehaviour->MakeWidget(pParent) : nullptr;
    if (!pWidget && window.pClass->nStyle & CS_FRAME) {
        window.bFrame = true;
        pWidget = new FrameWidget;
    }
    if (!pWidget) {
        window.bHost = true;
        pWidget = new HostWidget(window.hWnd, pParent, flags);
    }
    window.pWidget = pWidget;
    // The way back from a widget to its window, which FindWindowOf follows.
    pWidget->setProperty("hwnd", qulonglong(uintptr_t(window.hWnd)));
    // Otherwise Qt would pass a mouse event that the widget ignores on to the parent, which is a
    // window of its own here. Tracking brings moves without a button down.
    pWidget->setAttribute(Qt::WA_NoMousePropagation);
    pWidget->setMouseTracking(true);
    // A control may be built of several Qt widgets, and the pointer meets those parts first, so
    // they need the same settings.
    for (QWidget* pPart : pWidget->findChildren<QWidget*>()) {
        if (!window.bFrame) {
            pPart->setMouseTracking(true);
            pPart->setAttribute(Qt::WA_NoMousePropagation);
        }
    }
    if (window.bTopLevel) {
        pWidget->setAcceptDrops(true);
        pWidget->setWindowTitle(ToShown(window.text));
        if (window.nExStyle & WS_EX_NOACTIVATE)
            pWidget->setAttribute(Qt::WA_ShowWithoutActivating);
        if (const ImageRes* pIcon = window.pClass->nIcon ? FindImageRes(window.pClass->nIcon) : nullptr) {
            CBitmap icon;
            if (icon.Load(pIcon->nID))
                pWidget->setWindowIcon(QPixmap::fromImage(ToQt(icon)));
        }
    }
    if (HasOwnFrame(window))
        window.nFrameColor = RGB(160, 160, 160);
}

// Goes through a copy of the list and looks up each handle, since a procedure may destroy or add
// children meanwhile. Owned top-level windows are passed over.
void SendToTree(Window& window, UINT nMessage, bool bChildrenFirst)
{
    const HWND hWnd = window.hWnd;
    if (!bChildrenFirst)
        CallWindow(window, nMessage, 0, 0);
    const std::vector<HWND> children = window.children;
    for (const HWND hChild : children) {
        Window* pChild = Find(hChild);
        if (pChild && !pChild->bTopLevel)
            SendToTree(*pChild, nMessage, bChildrenFirst);
    }
    if (bChildrenFirst && Find(hWnd))
        CallWindow(window, nMessage, 0, 0);
}

void BuryTree(Window& window)
{
    // A copy, because each child erases itself from this list when it is buried.
    const std::vector<HWND> children = window.children;
    for (const HWND hChild : children) {
        if (Window* pChild = Find(hChild))
            BuryTree(*pChild);
    }
    if (window.bPictureMarked || window.bNative) {
        if (const PictureHooks* pHooks = GetPictureHooks())
            pHooks->pfnRelease(window.hWnd);
    }
    window.surface.End();
    DropRecords(window.hWnd);
    DropTimers(window.hWnd);
    if (Window* pParent = Find(window.hParent))
        std::erase(pParent->children, window.hWnd);
    // The handle dies here, after the steps above that release things by it.
    LeaveSlot(window.hWnd);
    if (window.pWidget)
        window.pWidget->setProperty("hwnd", QVariant());
    // Hands the record over to be freed, so nothing here touches it afterwards.
    DropDead(&window);
}

// Owned top-level windows stay unmarked, because DestroyWindow refuses a marked one and
// DestroyOwned still has to call it for them.
void MarkDestroying(Window& window)
{
    window.bDestroying = true;
    for (const HWND hChild : window.children) {
        if (Window* pChild = Find(hChild); pChild && !pChild->bTopLevel)
            MarkDestroying(*pChild);
    }
}

// Looks for owned windows below the children too, since a child can own a dialog. Children are
// only searched; they end with the tree itself.
void DestroyOwned(Window& window)
{
    const std::vector<HWND> children = window.children;
    for (const HWND hChild : children) {
        Window* pChild = Find(hChild);
        if (pChild && pChild->bTopLevel)
            DestroyWindow(hChild);
        else if (pChild)
            DestroyOwned(*pChild);
    }
}
}

// Both parts of the handle must fit. If slot 3 is in its second use, 0x100003 carries the count 1
// and gives null. In a slot left but not yet reused the count fits, but the pointer is null; a
// null handle fails as its count is 0.
Window* Find(HWND hWnd)
{
    const size_t i = uintptr_t(hWnd) % SLOTS;
    if (i >= Slots().size() || Slots()[i].nUses != uintptr_t(hWnd) / SLOTS)
        return nullptr;
    return Slots()[i].pWindow;
}

// Each top-level window is followed by its children, depth first. Owned windows come by their own
// slot, so none is listed twice. The pointers are good only as long as no window is destroyed.
std::vector<Window*> ListWindows()
{
    std::vector<Window*> windows;
    const std::function<void(Window*)> addTree = [&](Window* pWindow) {
        windows.push_back(pWindow);
        for (const HWND hChild : pWindow->children) {
            Window* pChild = Find(hChild);
            if (pChild && !pChild->bTopLevel)
                addTree(pChild);
        }
    };
    for (const Slot& slot : Slots()) {
        if (slot.pWindow && slot.pWindow->bTopLevel)
            addTree(slot.pWindow);
    }
    return windows;
}

Window* FindTopLevel(Window* pWindow)
{
    while (pWindow && !pWindow->bTopLevel)
        pWindow = Find(pWindow->hParent);
    return pWindow;
}

ATOM RegisterClassEx(const WNDCLASSEX* pClass)
{
    if (IsClassRegistered(pClass->lpszClassName))
        return 0;
    WindowClass made;
    made.name = pClass->lpszClassName;
    made.nStyle = pClass->style;
    made.pfnProc = pClass->lpfnWndProc ? pClass->lpfnWndProc : DefWindowProc;
    made.nIcon = pClass->hIcon;
    made.nCursor = pClass->hCursor ? pClass->hCursor : UINT(IDC_ARROW);
    // Small values are a colour index plus one, so COLOR_WINDOW, which is 0, can be told from no
    // background. Larger ones are a brush, whose colour is copied, so the class doesn't need the
    // brush later.
    if (pClass->hbrBackground > 0 && pClass->hbrBackground < 0x100)
        made.ground = GetSysColor(int(pClass->hbrBackground - 1));
    else if (pClass->hbrBackground)
        made.ground = reinterpret_cast<const CBrush*>(pClass->hbrBackground)->m_nColor;
    Classes()[Lower(pClass->lpszClassName)] = std::move(made);
    // Taken after the insertion, so the count includes this class.
    return ATOM(Classes().size());
}

bool IsClassRegistered(const char* szClass) { return FindClass(szClass) != nullptr; }

// Writes straight to the table without looking the name up; FindClass would call RegisterControls
// again.
void RegisterControlClass(const char* szName, std::unique_ptr<Behaviour> (*pfnMake)(Window&), UINT nStyle, UINT nCursor,
                          std::optional<COLORREF> ground)
{
    WindowClass made;
    made.name = szName;
    made.ground = ground;
    made.nStyle = nStyle;
    made.nCursor = nCursor;
    made.pfnMake = pfnMake;
    Classes()[Lower(szName)] = std::move(made);
}

// Refuses an unknown class, a child without a live parent, and a parent that is being destroyed,
// whose farewell could otherwise leave the new window behind.
HWND CreateWindowFor(const CREATESTRUCT& create, WNDPROC pfnWndProc, void* pObject)
{
    const WindowClass* pClass = FindClass(create.szClass);
    Window* pParent = Find(create.hParent);
    if (!pClass || (create.style & WS_CHILD && !pParent) || (pParent && pParent->bDestroying))
        return nullptr;

    Window* pWindow = new Window;   // DropDead frees it
    // The handle must exist before the behaviour and the widget, as MakeWidget passes it on.
    const HWND hWnd = TakeSlot(pWindow);
    pWindow->hWnd = hWnd;
    pWindow->pClass = pClass;
    pWindow->pfnProc = pfnWndProc ? pfnWndProc : pClass->pfnProc;
    pWindow->pObject = pObject;
    pWindow->hParent = pParent ? create.hParent : nullptr;
    // Held back until the end, so that ShowWindow sees a change and sends WM_SHOWWINDOW.
    pWindow->nStyle = create.style & ~WS_VISIBLE;
    pWindow->nExStyle = create.nExStyle;
    pWindow->nID = create.nID;
    pWindow->bTopLevel = !(create.style & WS_CHILD);
    pWindow->bAcceptFiles = create.nExStyle & WS_EX_ACCEPTFILES;
    pWindow->text = create.szText ? create.szText : "";
    if (pClass->pfnMake)
        pWindow->pBehaviour = pClass->pfnMake(*pWindow);
    MakeWidget(*pWindow, pParent ? pParent->pWidget.data() : nullptr);
    if (pParent && pParent->bNative)
        LayOverPicture(*pWindow);
    // Done before WM_CREATE, so the procedure can already find the window among the parent's
    // children.
    if (pParent)
        pParent->children.push_back(hWnd);

    QWidget* pWidget = pWindow->pWidget;
    if (!pWindow->bTopLevel)
        pWidget->hide();   // else Qt shows it together with its parent
    const int nInset = pParent && !pWindow->bTopLevel ? pParent->FrameWidth() : 0;
    if (create.cx != CW_USEDEFAULT)
        ResizeWidget(*pWindow, create.cx, create.cy);
    const QScreen* pMainScreen = QGuiApplication::primaryScreen();
    // 0,0 means the corner of the main screen: if that starts at 1920,0, the window goes there.
    if (pWindow->bTopLevel && create.x == 0 && create.y == 0 && pMainScreen)   // there may be no screen at the corner of the desktop
        pWidget->move(pMainScreen->geometry().topLeft());
    else if (create.x != CW_USEDEFAULT)
        pWidget->move(create.x + nInset, create.y + nInset);
    if (create.style & WS_DISABLED)
        pWidget->setEnabled(false);

    SyncPicture(*pWindow);
    // -1 is the procedure's refusal, and the window is taken down again. The message points to the
    // caller's struct.
    if (CallWindow(*pWindow, WM_CREATE, 0, LPARAM(&create)) == -1) {
        DestroyWindow(hWnd);
        return nullptr;
    }
    if (!Find(hWnd))
        return nullptr;
    // A size no window can have, so the size set above counts as not yet sent.
    pWindow->sentSize = {-1, -1};
    SendSizes(*pWindow);
    if (Find(hWnd) && create.style & WS_VISIBLE)
        ShowWindow(hWnd, create.style & WS_MAXIMIZE ? SW_SHOWMAXIMIZED : create.nExStyle & WS_EX_NOACTIVATE ? SW_SHOWNA : SW_SHOW);
    return Find(hWnd) ? hWnd : nullptr;
}

HWND CreateWindowEx(DWORD nExStyle, const char* szClass, const char* szText, DWORD nStyle, int x, int y, int w, int h, HWND hParent,
                    intptr_t nID, HINSTANCE, void* pParam)
{
    // The struct is filled by position, so the order must follow its fields.
    return CreateWindowFor({x, y, w, h, nStyle, nExStyle, szText, szClass, nID, hParent, pParam}, nullptr, nullptr);
}

bool DestroyWindow(HWND hWnd)
{
    Window* pWindow = Find(hWnd);
    if (!pWindow || pWindow->bDestroying)
        return false;
    // Marked first, so that a procedure that calls DestroyWindow again gets false, and no child
    // can be created in the tree any more.
    MarkDestroying(*pWindow);
    DestroyOwned(*pWindow);
    if (pWindow->pWidget)
        pWindow->pWidget->hide();
    // Parents hear WM_DESTROY before their children and WM_NCDESTROY after them. All records stay
    // until both rounds are over.
    SendToTree(*pWindow, WM_DESTROY, false);
    SendToTree(*pWindow, WM_NCDESTROY, true);
    // Read now, as the record is given up in the next step.
    const HWND hParent = pWindow->hParent;
    BuryTree(*pWindow);
    RestoreFocus(hParent);
    return true;
}

bool IsWindow(HWND hWnd) { return Find(hWnd); }

CString GetWindowClass(HWND hWnd)
{
    const Window* pWindow = Find(hWnd);
    return pWindow ? pWindow->pClass->name : CString();
}

void* GetWindowObject(HWND hWnd)
{
    const Window* pWindow = Find(hWnd);
    return pWindow ? pWindow->pObject : nullptr;
}

void SetWindowObject(HWND hWnd, void* pObject)
{
    if (Window* pWindow = Find(hWnd))
        pWindow->pObject = pObject;
}

QWidget* GetWidget(HWND hWnd)
{
    const Window* pWindow = Find(hWnd);
    return pWindow ? pWindow->pWidget.data() : nullptr;
}

// Climbs to the nearest widget with a live handle. A part inside a control counts as the control,
// but a widget without a handle inside a host or frame gives null. The climb ends at a top-level
// widget, so it doesn't reach the owner.
HWND FindWindowOf(const QWidget* pWidget)
{
    for (bool bPart = false; pWidget; pWidget = pWidget->parentWidget(), bPart = true) {
        const HWND hWnd = HWND(uintptr_t(pWidget->property("hwnd").toULongLong()));
        if (const Window* pWindow = Find(hWnd))
            return !bPart || !(pWindow->bHost || pWindow->bFrame) ? hWnd : nullptr;
        if (pWidget->isWindow())
            return nullptr;
    }
    return nullptr;
}
