/*
 * Ties window handles to CWnd objects and routes each window's messages to the handlers in its
 * object's message map. CreateEx and SubclassWindow install Procedure, which finds the object and
 * calls WindowProc; that tries commands and notices first, then the map, then DefWindowProc.
 * Procedure keeps the running message in s_pCurrent so that Default can process it again from
 * inside a handler. Windows without a program object get a temporary one, kept by handle. After
 * WM_NCDESTROY the link is cut and PostNcDestroy runs, which may delete the object, so nothing may
 * touch the object after that.
 */
#include "app.h"
#include "controlwnd.h"
#include "dialog.h"
#include "frame.h"
#include <map>

/// The message that is being handled, for Default().
static const MSG* s_pCurrent = nullptr;

/// Objects for windows that the program has none for.
static CWnd* FindTemporary(HWND hWnd)
{
    // Owns the temporary objects. An entry outlives its window until the next sweep below.
    static std::map<HWND, std::unique_ptr<CWnd>> objects;
    static size_t nLimit = 64;

    std::unique_ptr<CWnd>& pObject = objects[hWnd];
    if (pObject)
        return pObject.get();

    static const std::map<CString, std::unique_ptr<CWnd> (*)()> makers = {
        {CLASS_STATIC, []() -> std::unique_ptr<CWnd> { return std::make_unique<CStatic>(); }},
        {CLASS_BUTTON, []() -> std::unique_ptr<CWnd> { return std::make_unique<CButton>(); }},
        {CLASS_EDIT, []() -> std::unique_ptr<CWnd> { return std::make_unique<CEdit>(); }},
        {CLASS_RICHEDIT, []() -> std::unique_ptr<CWnd> { return std::make_unique<CRichEditCtrl>(); }},
        {CLASS_COMBOBOX, []() -> std::unique_ptr<CWnd> { return std::make_unique<CComboBox>(); }},
        {CLASS_LISTBOX, []() -> std::unique_ptr<CWnd> { return std::make_unique<CListBox>(); }},
        {CLASS_SCROLLBAR, []() -> std::unique_ptr<CWnd> { return std::make_unique<CScrollBar>(); }},
        {CLASS_SLIDER, []() -> std::unique_ptr<CWnd> { return std::make_unique<CSliderCtrl>(); }},
        {CLASS_SPIN, []() -> std::unique_ptr<CWnd> { return std::make_unique<CSpinButtonCtrl>(); }},
        {CLASS_TREE, []() -> std::unique_ptr<CWnd> { return std::make_unique<CTreeCtrl>(); }},
        {CLASS_LIST, []() -> std::unique_ptr<CWnd> { return std::make_unique<CListCtrl>(); }},
    };
    // A window class without a maker gets a plain CWnd.
    const auto maker = makers.find(::GetWindowClass(hWnd));
    pObject = maker != makers.end() ? maker->second() : std::make_unique<CWnd>();
    pObject->m_hWnd = hWnd;
    CWnd* pResult = pObject.get();

    // The sweep drops the objects of dead windows. It first runs at 65 entries; if 40 survive, the
    // next waits until there are more than 2 * 40 + 64 = 144, so creating many windows does not
    // mean a sweep each time.
    if (objects.size() > nLimit) {
        std::erase_if(objects, [](const auto& entry) { return !::IsWindow(entry.first); });
        nLimit = 2 * objects.size() + 64;
    }
    return pResult;
}

CWnd* CWnd::FromHandlePermanent(HWND hWnd)
{
    // The stored pointer is untyped, so it is taken for a CWnd only while Procedure handles the
    // window's messages.
    const bool bOurs = ::GetWindowLongPtr(hWnd, GWL_WNDPROC) == reinterpret_cast<intptr_t>(&CWnd::Procedure);
    return bOurs ? static_cast<CWnd*>(::GetWindowObject(hWnd)) : nullptr;
}

CWnd* CWnd::FromHandle(HWND hWnd)
{
    // Null and dead handles stop here and so get no entry in the temporary map.
    if (!::IsWindow(hWnd))
        return nullptr;
    CWnd* pWnd = FromHandlePermanent(hWnd);
    return pWnd ? pWnd : FindTemporary(hWnd);
}

CWnd* msgmap::WindowOf(WPARAM hWnd) { return CWnd::FromHandle(reinterpret_cast<HWND>(hWnd)); }

const MsgMap& CWnd::Map()
{
    // Without rows of its own, a message that no derived map lists ends in DefWindowProc.
    static const MsgMap map{CCmdTarget::Map, {}};
    return map;
}

CWnd::~CWnd()
{
    // Temporary objects, and a control object that shares its view's handle, do not own the window
    // and must leave it alone.
    if (!m_hWnd || FromHandlePermanent(m_hWnd) != this)
        return;
    // Object and procedure are detached before the window is destroyed, so its last messages go to
    // the former or default procedure and not to a half-destroyed object.
    const HWND hWnd = std::exchange(m_hWnd, nullptr);
    ::SetWindowObject(hWnd, nullptr);
    ::SetWindowLongPtr(hWnd, GWL_WNDPROC, reinterpret_cast<intptr_t>(m_pfnSuper ? m_pfnSuper : &::DefWindowProc));
    ::DestroyWindow(hWnd);
}

bool CWnd::Create(const char* szClass, const char* szText, DWORD nStyle, const RECT& rect, CWnd* pParent, UINT nID,
                  CCreateContext* pContext)
{
    return CreateEx(0, szClass, szText, nStyle | WS_CHILD, rect, pParent, nID, pContext);
}

bool CWnd::CreateEx(DWORD nExStyle, const char* szClass, const char* szText, DWORD nStyle, const RECT& rect, CWnd* pParent, UINT nID,
                    void* pParam)
{
    CREATESTRUCT create;
    create.x = rect.left;
    create.y = rect.top;
    // CREATESTRUCT wants a size, not corners: left 10 and right 110 give a width of 100.
    create.cx = rect.right - rect.left;
    create.cy = rect.bottom - rect.top;
    create.style = nStyle;
    create.nExStyle = nExStyle;
    create.szText = szText ? szText : "";
    create.szClass = szClass ? szClass : "";
    create.nID = nID;
    create.hParent = pParent ? pParent->m_hWnd : nullptr;
    create.pParam = pParam;
    // A refusal still ends in PostNcDestroy, so an object that deletes itself there is gone when
    // false comes back.
    if (!PreCreateWindow(create)) {
        PostNcDestroy();
        return false;
    }
    // Tested after PreCreateWindow, so that an override can still name a class.
    if (!*create.szClass)
        create.szClass = AfxRegisterWndClass(0, IDC_ARROW, COLOR_WINDOW + 1);
    // Read before creation, because a failure may delete this object. SetOwner is called again
    // afterwards since an owner chosen earlier could not be tied to a window yet.
    CWnd* pOwner = m_pOwner;
    const HWND hWnd = ::CreateWindowFor(create, &CWnd::Procedure, this);
    if (hWnd && pOwner)
        SetOwner(pOwner);
    return hWnd != nullptr;   // without a window the object may be gone
}

bool CWnd::SubclassWindow(HWND hWnd)
{
    // A window has one program object at most; on false this object is unchanged.
    if (!::IsWindow(hWnd) || FromHandlePermanent(hWnd))
        return false;
    m_hWnd = hWnd;
    ::SetWindowObject(hWnd, this);
    // The previous procedure is kept for everything the map does not handle. The object is stored
    // first, so Procedure finds it from its first message.
    m_pfnSuper = reinterpret_cast<WNDPROC>(::SetWindowLongPtr(hWnd, GWL_WNDPROC, reinterpret_cast<intptr_t>(&CWnd::Procedure)));
    return true;
}

bool CWnd::SubclassDlgItem(UINT nID, CWnd* pParent) { return SubclassWindow(::GetDlgItem(pParent->m_hWnd, int(nID))); }

LRESULT CWnd::Procedure(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    CWnd* pWnd = static_cast<CWnd*>(::GetWindowObject(hWnd));
    // ReleaseWindow clears the object but leaves the procedure in place, so later messages get
    // default processing.
    if (!pWnd)
        return ::DefWindowProc(hWnd, nMessage, wParam, lParam);

    pWnd->m_hWnd = hWnd;   // from the first message on
    const MSG message{hWnd, nMessage, wParam, lParam, 0, {0, 0}, 0};
    // Handlers can send further messages, which nest here. The outer one is put back afterwards,
    // as `message` lives only in this call.
    const MSG* pOuter = std::exchange(s_pCurrent, &message);
    const LRESULT nResult = pWnd->WindowProc(nMessage, wParam, lParam);
    s_pCurrent = pOuter;

    // A handler may have deleted the object, and its destructor then cleared the window's slot.
    // Comparing the pointers detects this without touching the object.
    if (nMessage == WM_NCDESTROY && ::GetWindowObject(hWnd) == pWnd)
        pWnd->ReleaseWindow();
    return nResult;
}

void CWnd::ReleaseWindow()
{
    ::SetWindowObject(m_hWnd, nullptr);
    // Cleared before PostNcDestroy, so that a destructor run from there finds no window to
    // destroy.
    m_hWnd = nullptr;
    m_pfnSuper = nullptr;
    PostNcDestroy();   // may delete this
}

LRESULT CWnd::WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    if (nMessage == WM_COMMAND && OnCommand(wParam, lParam))
        return 1;
    if (nMessage == WM_NOTIFY) {
        LRESULT nResult = 0;
        if (OnNotify(wParam, lParam, &nResult))
            return nResult;
    }
    const MsgRow* pRow = GetMessageMap().Find(MsgRow::MESSAGE, nMessage);
    if (!pRow)
        return DefWindowProc(nMessage, wParam, lParam);
    const LRESULT nResult = pRow->pfnCall(this, wParam, lParam);
    // A wheel handler that returns 0 did not use the turn, so default processing follows.
    const bool bLeftToParent = nMessage == WM_MOUSEWHEEL && !nResult;
    return bLeftToParent ? Default() : nResult;
}

LRESULT CWnd::DefWindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    // What the owner left alone belongs to the control.
    HWND hControl = nullptr;
    // lParam is null for a window's own scroll bars, and then nothing is reflected.
    if (nMessage == WM_HSCROLL || nMessage == WM_VSCROLL)
        hControl = reinterpret_cast<HWND>(lParam);
    else if (nMessage == WM_CTLCOLOR)
        hControl = reinterpret_cast<const CTLCOLORINFO*>(lParam)->hControl;
    else if (nMessage == WM_DRAWITEM)
        hControl = reinterpret_cast<const DRAWITEMSTRUCT*>(lParam)->hwndItem;
    // Reached when the owner has no row for the message or its handler calls Default. WM_DRAWITEM,
    // for example, then comes to CListCtrl::OnDrawItem.
    if (CWnd* pControl = hControl ? FromHandlePermanent(hControl) : nullptr) {
        if (const MsgRow* pRow = pControl->GetMessageMap().Find(MsgRow::REFLECT_MESSAGE, nMessage))
            return pRow->pfnCall(pControl, wParam, lParam);
    }
    return m_pfnSuper ? ::CallWindowProc(m_pfnSuper, m_hWnd, nMessage, wParam, lParam) : ::DefWindowProc(m_hWnd, nMessage, wParam, lParam);
}

LRESULT CWnd::Default()
{
    // The running message may belong to another window; then nothing is processed and the result
    // is 0. Otherwise the original parameters are used, whatever the handler did to its arguments.
    const bool bMine = s_pCurrent && s_pCurrent->hwnd == m_hWnd;
    return bMine ? DefWindowProc(s_pCurrent->message, s_pCurrent->wParam, s_pCurrent->lParam) : 0;
}

bool CWnd::PreCreateWindow(CREATESTRUCT&) { return true; }

bool CWnd::PreTranslateMessage(MSG*) { return false; }

bool CWnd::OnCommand(WPARAM wParam, LPARAM lParam)
{
    const UINT nID = LOWORD(wParam);
    const HWND hControl = reinterpret_cast<HWND>(lParam);
    // Without a control the command comes from a menu or an accelerator, and it passes even while
    // UpdateData runs.
    if (!hControl)
        return OnMenuCommand(nID);
    if (m_nUpdating)
        return true;

    const int nCode = HIWORD(wParam);
    // The control's own row goes first, and if it has one the owner does not see the notice.
    if (CWnd* pControl = FromHandlePermanent(hControl)) {
        if (const MsgRow* pRow = pControl->GetMessageMap().Find(MsgRow::REFLECT_CONTROL, 0, nCode)) {
            pRow->pfnCall(pControl, nID, 0);
            return true;
        }
    }
    return OnCmdMsg(nID, nCode, nullptr);
}

bool CWnd::OnMenuCommand(UINT nID)
{
    if (OnCmdMsg(nID, CN_COMMAND, nullptr))
        return true;
    // Frames are asked from the nearest outward, the application last. The qualified call bypasses
    // the frame's override, so its wider routing does not run for each frame.
    for (CFrameWnd* pFrame = GetParentFrame(); pFrame; pFrame = pFrame->GetParentFrame()) {
        if (pFrame->CCmdTarget::OnCmdMsg(nID, CN_COMMAND, nullptr))
            return true;
    }
    return AfxGetApp() && AfxGetApp()->OnCmdMsg(nID, CN_COMMAND, nullptr);
}

bool CWnd::OnNotify(WPARAM, LPARAM lParam, LRESULT* pResult)
{
    // The result stays at the 0 that WindowProc set.
    if (m_nUpdating)
        return true;
    NMHDR* pHeader = reinterpret_cast<NMHDR*>(lParam);
    if (CWnd* pControl = FromHandlePermanent(pHeader->hwndFrom)) {
        if (const MsgRow* pRow = pControl->GetMessageMap().Find(MsgRow::REFLECT_NOTIFY, 0, pHeader->code)) {
            pRow->pfnCall(pControl, reinterpret_cast<WPARAM>(pHeader), reinterpret_cast<LPARAM>(pResult));
            return true;
        }
    }
    // Lives on the stack, so a handler must not keep its address.
    NotifyCall notify{pHeader, pResult};
    return OnCmdMsg(UINT(pHeader->idFrom), CN_NOTIFY, &notify);
}

void CWnd::DoDataExchange(CDataExchange*) {}

bool CWnd::UpdateData(bool bSave)
{
    CDataExchange exchange(this, bSave);
    // A counter, not a flag: when a nested UpdateData ends, notices stay swallowed until the outer
    // one is done.
    ++m_nUpdating;
    bool bDone = true;
    try {
        // Failed ends the exchange at that field; what was copied before it stays copied.
        DoDataExchange(&exchange);
    } catch (const CDataExchange::Failed&) {
        bDone = false;
    }
    --m_nUpdating;
    return bDone;
}

static void SendBelow(HWND hParent, UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    std::vector<HWND> children;   // handlers may create and destroy some
    for (HWND hChild = ::GetWindow(hParent, GW_CHILD); hChild; hChild = ::GetWindow(hChild, GW_HWNDNEXT))
        children.push_back(hChild);
    for (const HWND hChild : children) {
        ::SendMessage(hChild, nMessage, wParam, lParam);
        // Children are listed after their parent has handled the message, so those it creates then
        // are reached too.
        SendBelow(hChild, nMessage, wParam, lParam);
    }
}

void CWnd::SendMessageToDescendants(UINT nMessage, WPARAM wParam, LPARAM lParam) { SendBelow(m_hWnd, nMessage, wParam, lParam); }

CFrameWnd* CWnd::GetParentFrame() const
{
    // The search starts at the parent, so a frame does not find itself.
    for (HWND hWnd = ::GetParent(m_hWnd); hWnd; hWnd = ::GetParent(hWnd)) {
        if (auto* pFrame = dynamic_cast<CFrameWnd*>(FromHandlePermanent(hWnd)))
            return pFrame;
    }
    return nullptr;
}

CFrameWnd* CWnd::GetTopLevelFrame() const
{
    // A frame with none above it is its own top; null is returned if there is no frame at all.
    CFrameWnd* pTop = dynamic_cast<CFrameWnd*>(const_cast<CWnd*>(this));
    for (CFrameWnd* pFrame = GetParentFrame(); pFrame; pFrame = pFrame->GetParentFrame())
        pTop = pFrame;
    return pTop;
}

CWnd* CWnd::GetOwner() const { return m_pOwner ? m_pOwner : GetParent(); }

void CWnd::SetOwner(CWnd* pOwner)
{
    m_pOwner = pOwner;
    ::SetNoticeOwner(m_hWnd, pOwner ? pOwner->m_hWnd : nullptr);
}

void CWnd::MoveWindow(const RECT& rect, bool bRepaint)
{
    MoveWindow(rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top, bRepaint);
}

bool CWnd::SetWindowPos(const CWnd* pAfter, int x, int y, int cx, int cy, UINT nFlags)
{
    // Null means the top of the order, not "leave as it is"; that takes a flag.
    return ::SetWindowPos(m_hWnd, pAfter ? pAfter->m_hWnd : HWND_TOP, x, y, cx, cy, nFlags);
}

void CWnd::ClientToScreen(RECT* pRect) const
{
    POINT point = {0, 0};
    // Shifts by the client origin: with it at (100, 50), {10, 10, 30, 20} becomes {110, 60, 130,
    // 70}.
    ClientToScreen(&point);
    *pRect = {pRect->left + point.x, pRect->top + point.y, pRect->right + point.x, pRect->bottom + point.y};
}

void CWnd::ScreenToClient(RECT* pRect) const
{
    POINT point = {0, 0};
    // The same origin, subtracted this time.
    ClientToScreen(&point);
    *pRect = {pRect->left - point.x, pRect->top - point.y, pRect->right - point.x, pRect->bottom - point.y};
}

bool CWnd::ModifyStyle(DWORD nRemove, DWORD nAdd)
{
    const DWORD nOld = GetStyle();
    // Removal comes first, so a bit in both masks ends up set: 0110 with 0010 removed and 0011
    // added gives 0111.
    const DWORD nNew = (nOld & ~nRemove) | nAdd;
    ::SetWindowLongPtr(m_hWnd, GWL_STYLE, nNew);
    return nNew != nOld;
}

bool CWnd::RedrawWindow(const RECT* pRect, const void* hRegion, UINT nFlags) { return ::RedrawWindow(m_hWnd, pRect, hRegion, nFlags); }

int CWnd::MessageBox(const char* szText, const char* szCaption, UINT nType) const
{
    return ::MessageBoxA(m_hWnd, szText, szCaption ? szCaption : ::GetProgramName().c_str(), nType);
}

const char* AfxRegisterWndClass(UINT nStyle, UINT nCursor, intptr_t hBrush, UINT nIcon)
{
    static std::map<CString, int> names;
    // Replaced before the name is built, so 0 and CS_DBLCLKS share one class.
    if (!nStyle)
        nStyle = CS_DBLCLKS;
    // The name holds all four values: 3, 5, 6 and 0 give "Afx:3:5:6:0". Equal arguments thus find
    // the class already registered.
    const CString strName =
        "Afx:" + std::to_string(nStyle) + ':' + std::to_string(nCursor) + ':' + std::to_string(hBrush) + ':' + std::to_string(nIcon);
    const auto [entry, bNew] = names.emplace(strName, 0);
    if (bNew) {
        WNDCLASSEX windowClass;
        windowClass.style = nStyle;
        windowClass.hCursor = nCursor;
        windowClass.hbrBackground = hBrush;
        windowClass.hIcon = nIcon;
        windowClass.lpszClassName = entry->first.c_str();
        RegisterClassEx(&windowClass);
    }
    // Map keys do not move and none is erased, so the pointer stays valid for later calls.
    return entry->first.c_str();
}

const MsgMap& CListCtrl::Map()
{
    static const MsgMap map{CControl::Map,
                            {{MsgRow::REFLECT_MESSAGE, WM_DRAWITEM, WM_DRAWITEM, 0, msgmap::CallMessage<&CListCtrl::OnDrawItem>}}};
    return map;
}

LRESULT CListCtrl::OnDrawItem(WPARAM, LPARAM lParam)
{
    // The owner passed the message on, so lParam is still its DRAWITEMSTRUCT; TRUE reports the
    // item as drawn.
    DrawItem(reinterpret_cast<DRAWITEMSTRUCT*>(lParam));
    return TRUE;
}
