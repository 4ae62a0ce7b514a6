#pragma once
#include "msgmap.h"

class CDataExchange;
class CDocument;
class CFrameWnd;

/// What a view learns from the frame that creates it; `CREATESTRUCT::pParam` of its WM_CREATE.
struct CCreateContext
{
    const CRuntimeClass* m_pNewViewClass = nullptr;
    CDocument* m_pCurrentDoc = nullptr;
    CFrameWnd* m_pCurrentFrame = nullptr;
};

enum : UINT
{
    WM_INITIALUPDATE = WM_FRAMEWORK,   // to the views below a frame
    WM_PANESCHANGED,                   // to a main frame, posted: panes came into view or left it
    WM_DELETEREMOVED,                  // to a property grid, posted: items wait to be deleted
};

/// A window and the handlers of its messages. The object and the window may each outlive the other.
class CWnd : public CCmdTarget
{
public:
    MESSAGE_MAP;

    CWnd() = default;
    CWnd(const CWnd&) = delete;
    CWnd& operator=(const CWnd&) = delete;
    /// Destroys the window, without calling overrides.
    ~CWnd() override;

    bool Create(const char* szClass, const char* szText, DWORD nStyle, const RECT& rect, CWnd* pParent, UINT nID,
                CCreateContext* pContext = nullptr);
    bool CreateEx(DWORD nExStyle, const char* szClass, const char* szText, DWORD nStyle, const RECT& rect, CWnd* pParent, UINT nID,
                  void* pParam = nullptr);
    /// Takes over the messages of a window that exists.
    bool SubclassWindow(HWND hWnd);
    bool SubclassDlgItem(UINT nID, CWnd* pParent);

    /// The object of the window, else one of the class that suits it, which lives as long as the window.
    static CWnd* FromHandle(HWND hWnd);
    /// The object that the program made for the window; null: none.
    static CWnd* FromHandlePermanent(HWND hWnd);

    virtual bool PreCreateWindow(CREATESTRUCT& create);
    virtual bool PreTranslateMessage(MSG* pMsg);
    virtual LRESULT WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam);
    virtual LRESULT DefWindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam);
    virtual bool OnCommand(WPARAM wParam, LPARAM lParam);
    virtual bool OnNotify(WPARAM wParam, LPARAM lParam, LRESULT* pResult);
    virtual void DoDataExchange(CDataExchange* pDX);
    /// The window is gone; objects that live with their window delete themselves here.
    virtual void PostNcDestroy() {}
    /// Tab, Return and the like move between its controls.
    virtual bool HasDialogKeys() const { return false; }

    /// Default processing of the message that is being handled.
    LRESULT Default();
    /// Copies the fields of the window into the object (true), or back. false: a field does not parse, and the user was told.
    /// Notices of the controls are swallowed meanwhile.
    bool UpdateData(bool bSave = true);

    void SendMessageToDescendants(UINT nMessage, WPARAM wParam = 0, LPARAM lParam = 0);
    CFrameWnd* GetParentFrame() const;     // the nearest frame above
    CFrameWnd* GetTopLevelFrame() const;   // the outermost
    CWnd* GetOwner() const;                // who gets the notices: the parent unless set
    void SetOwner(CWnd* pOwner);

    // The calls of the window layer on this window
    bool DestroyWindow() { return ::DestroyWindow(m_hWnd); }
    LRESULT SendMessage(UINT nMessage, WPARAM wParam = 0, LPARAM lParam = 0) const
    {
        return ::SendMessage(m_hWnd, nMessage, wParam, lParam);
    }
    bool PostMessage(UINT nMessage, WPARAM wParam = 0, LPARAM lParam = 0) const { return ::PostMessage(m_hWnd, nMessage, wParam, lParam); }
    bool ShowWindow(int nShow) { return ::ShowWindow(m_hWnd, nShow); }
    bool UpdateWindow() { return ::UpdateWindow(m_hWnd); }
    bool EnableWindow(bool bEnable = true) { return ::EnableWindow(m_hWnd, bEnable); }
    bool IsWindowEnabled() const { return ::IsWindowEnabled(m_hWnd); }
    bool IsWindowVisible() const { return ::IsWindowVisible(m_hWnd); }
    void MoveWindow(int x, int y, int cx, int cy, bool bRepaint = true) { ::MoveWindow(m_hWnd, x, y, cx, cy, bRepaint); }
    void MoveWindow(const RECT& rect, bool bRepaint = true);
    bool SetWindowPos(const CWnd* pAfter, int x, int y, int cx, int cy, UINT nFlags);
    void GetClientRect(RECT* pRect) const { ::GetClientRect(m_hWnd, pRect); }
    void GetWindowRect(RECT* pRect) const { ::GetWindowRect(m_hWnd, pRect); }
    void ClientToScreen(POINT* pPoint) const { ::ClientToScreen(m_hWnd, pPoint); }
    void ClientToScreen(RECT* pRect) const;
    void ScreenToClient(POINT* pPoint) const { ::ScreenToClient(m_hWnd, pPoint); }
    void ScreenToClient(RECT* pRect) const;
    CWnd* GetParent() const { return FromHandle(::GetParent(m_hWnd)); }
    CWnd* SetParent(CWnd* pParent) { return FromHandle(::SetParent(m_hWnd, pParent ? pParent->m_hWnd : nullptr)); }
    CWnd* GetWindow(UINT nRelation) const { return FromHandle(::GetWindow(m_hWnd, nRelation)); }
    CWnd* GetDlgItem(int nID) const { return FromHandle(::GetDlgItem(m_hWnd, nID)); }
    int GetDlgCtrlID() const { return ::GetDlgCtrlID(m_hWnd); }
    void SetWindowText(const char* szText) { ::SetWindowTextA(m_hWnd, szText); }
    void SetWindowText(const CString& strText) { SetWindowText(strText.c_str()); }
    CString GetWindowText() const { return ::GetWindowText(m_hWnd); }
    void SetDlgItemText(int nID, const char* szText) { ::SetDlgItemTextA(m_hWnd, nID, szText); }
    CString GetDlgItemText(int nID) const { return ::GetWindowText(::GetDlgItem(m_hWnd, nID)); }
    DWORD GetStyle() const { return DWORD(::GetWindowLongPtr(m_hWnd, GWL_STYLE)); }
    bool ModifyStyle(DWORD nRemove, DWORD nAdd);
    void Invalidate(bool bErase = true) { ::InvalidateRect(m_hWnd, nullptr, bErase); }
    void InvalidateRect(const RECT* pRect, bool bErase = true) { ::InvalidateRect(m_hWnd, pRect, bErase); }
    void ValidateRect(const RECT* pRect) { ::ValidateRect(m_hWnd, pRect); }
    bool RedrawWindow(const RECT* pRect = nullptr, const void* hRegion = nullptr, UINT nFlags = RDW_INVALIDATE | RDW_UPDATENOW | RDW_ERASE);
    void SetRedraw(bool bRedraw) { ::SetRedraw(m_hWnd, bRedraw); }
    void SetFont(const CFont* pFont) { SendMessage(WM_SETFONT, reinterpret_cast<WPARAM>(pFont)); }
    const CFont* GetFont() const { return reinterpret_cast<const CFont*>(SendMessage(WM_GETFONT)); }
    CWnd* SetFocus() { return FromHandle(::SetFocus(m_hWnd)); }
    static CWnd* GetFocus() { return FromHandle(::GetFocus()); }
    static CWnd* GetActiveWindow() { return FromHandle(::GetActiveWindow()); }
    CWnd* SetActiveWindow() { return FromHandle(::SetActiveWindow(m_hWnd)); }
    CWnd* SetCapture() { return FromHandle(::SetCapture(m_hWnd)); }
    static CWnd* GetCapture() { return FromHandle(::GetCapture()); }
    static CWnd* WindowFromPoint(POINT point) { return FromHandle(::WindowFromPoint(point)); }
    intptr_t SetTimer(intptr_t nID, UINT nMilliseconds) { return ::SetTimer(m_hWnd, nID, nMilliseconds); }
    bool KillTimer(intptr_t nID) { return ::KillTimer(m_hWnd, nID); }
    void DragAcceptFiles(bool bAccept = true) { ::DragAcceptFiles(m_hWnd, bAccept); }
    void SetIcon(UINT nImageRes);   // in the title bar
    int MessageBox(const char* szText, const char* szCaption = nullptr, UINT nType = MB_OK) const;

    // What a handler calls for the rest of its message
    int OnCreate(CREATESTRUCT*) { return int(Default()); }
    void OnDestroy() { Default(); }
    void OnClose() { Default(); }
    void OnPaint() { Default(); }
    void OnSize(UINT, int, int) { Default(); }
    void OnMove(int, int) { Default(); }
    void OnTimer(intptr_t, int) { Default(); }
    void OnActivate(UINT, CWnd*, bool) { Default(); }
    void OnSetFocus(CWnd*) { Default(); }
    void OnKillFocus(CWnd*) { Default(); }
    bool OnEraseBkgnd(CDC*) { return Default() != 0; }
    bool OnSetCursor(CWnd*) { return Default() != 0; }
    CBrush* OnCtlColor(CDC*, CWnd*, UINT) { return reinterpret_cast<CBrush*>(Default()); }
    void OnMouseMove(UINT, POINT) { Default(); }
    void OnLButtonDown(UINT, POINT) { Default(); }
    void OnLButtonUp(UINT, POINT) { Default(); }
    void OnLButtonDblClk(UINT, POINT) { Default(); }
    void OnRButtonDown(UINT, POINT) { Default(); }
    void OnRButtonUp(UINT, POINT) { Default(); }
    void OnRButtonDblClk(UINT, POINT) { Default(); }
    void OnMButtonDown(UINT, POINT) { Default(); }
    void OnMButtonUp(UINT, POINT) { Default(); }
    bool OnMouseWheel(UINT, int, POINT) { return Default() != 0; }
    void OnContextMenu(CWnd*, POINT) { Default(); }
    void OnKeyDown(UINT, UINT, UINT) { Default(); }
    void OnKeyUp(UINT, UINT, UINT) { Default(); }
    void OnChar(UINT, UINT, UINT) { Default(); }
    void OnHScroll(UINT, int, CWnd*) { Default(); }
    void OnVScroll(UINT, int, CWnd*) { Default(); }
    void OnDropFiles(HDROP) { Default(); }

    HWND m_hWnd = nullptr;
    CWnd* m_pOwner = nullptr;

private:
    static LRESULT Procedure(HWND hWnd, UINT nMessage, WPARAM wParam, LPARAM lParam);
    void ReleaseWindow();
    bool OnMenuCommand(UINT nID);

    WNDPROC m_pfnSuper = nullptr;   // of a window that was taken over; null: the layer's own processing
    int m_nUpdating = 0;            // UpdateData is running
};

/// A window class for `CWnd::Create`; without a style it tells double-clicks.
const char* AfxRegisterWndClass(UINT nStyle, UINT nCursor = IDC_ARROW, intptr_t hBrush = 0, UINT nIcon = 0);
