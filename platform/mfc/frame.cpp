#include "frame.h"
#include "framewidgets.h"
#include <algorithm>

const MsgMap& CFrameWnd::Map()
{
    static const MsgMap map{
        CWnd::Map,
        {Wm<WM_CREATE, &CFrameWnd::OnCreate>(), Wm<WM_CLOSE, &CFrameWnd::OnClose>(),
         Message<&CFrameWnd::OnQueryEndSession>(WM_QUERYENDSESSION), Wm<WM_DESTROY, &CFrameWnd::OnDestroy>(),
         Wm<WM_SIZE, &CFrameWnd::OnSize>(), Wm<WM_SETFOCUS, &CFrameWnd::OnSetFocus>(), Wm<WM_DROPFILES, &CFrameWnd::OnDropFiles>(),
         CommandRange<&CFrameWnd::OnEditText>(ID_EDIT_COPY, ID_EDIT_CUT), Command<&CFrameWnd::OnEditText>(ID_EDIT_PASTE),
         CommandRange<&CFrameWnd::OnEditText>(ID_EDIT_UNDO, ID_EDIT_REDO),
         UpdateRange<&CFrameWnd::OnUpdateEditText>(ID_EDIT_COPY, ID_EDIT_CUT), Update<&CFrameWnd::OnUpdateEditText>(ID_EDIT_PASTE),
         UpdateRange<&CFrameWnd::OnUpdateEditText>(ID_EDIT_UNDO, ID_EDIT_REDO)}};
    return map;
}

CFrameWnd::~CFrameWnd()
{
    CWinApp* pApp = AfxGetApp();
    if (pApp && pApp->GetDocTemplate() && pApp->GetDocTemplate()->m_pFrame == this)
        pApp->GetDocTemplate()->m_pFrame = nullptr;
}

static bool IsMainFrame(const CWnd* pWnd) { return !(pWnd->GetStyle() & WS_CHILD); }

bool CFrameWnd::PreCreateWindow(CREATESTRUCT& create)
{
    if (!*create.szClass) {
        const bool bChild = create.style & WS_CHILD;
        create.szClass = bChild ? AfxRegisterWndClass(CS_DBLCLKS, IDC_ARROW, COLOR_BTNFACE + 1)
                                : AfxRegisterWndClass(CS_FRAME | CS_DBLCLKS, IDC_ARROW, COLOR_BTNFACE + 1);
    }
    return true;
}

bool CFrameWnd::Create(const char* szClass, const char* szTitle, DWORD nStyle, const RECT& rect, CWnd* pParent, UINT nID,
                       CCreateContext* pContext)
{
    m_strTitle = szTitle ? szTitle : "";
    return CreateEx(0, szClass, szTitle, nStyle, rect, pParent, nID, pContext);
}

bool CFrameWnd::LoadFrame(UINT nID, DWORD nStyle, CWnd* pParent, CCreateContext* pContext)
{
    const auto has = [nID](const auto& rows) {
        return std::any_of(rows.begin(), rows.end(), [nID](const auto& row) { return row.nID == nID; });
    };
    if (has(g_Resources.accelerators))
        m_nAccelerators = nID;
    if (has(g_Resources.menus))
        m_Menu.LoadMenu(nID);
    const CString strText = HasText(nID) ? LoadText(nID) : GetProgramName();
    const CString strTitle = strText.substr(0, strText.find('\n'));
    constexpr int nLowScreen = 800;   // is used whole
    const int nScreenHeight = ::GetSystemMetrics(SM_CYFULLSCREEN);
    const int nWidth = std::min(1280, ::GetSystemMetrics(SM_CXFULLSCREEN));
    const int nHeight = nScreenHeight < nLowScreen ? nScreenHeight : std::min(960, nScreenHeight * 9 / 10);
    return Create(nullptr, strTitle.c_str(), nStyle, {0, 0, nWidth, nHeight}, pParent, 0, pContext);
}

int CFrameWnd::OnCreate(CREATESTRUCT* pCreate)
{
    if (CWnd::OnCreate(pCreate) == -1)
        return -1;
    CWinApp* pApp = AfxGetApp();
    if (IsMainFrame(this) && pApp && !pApp->m_pFrame)
        pApp->m_pFrame = this;
    return OnCreateClient(pCreate, static_cast<CCreateContext*>(pCreate->pParam)) ? 0 : -1;
}

bool CFrameWnd::OnCreateClient(CREATESTRUCT*, CCreateContext* pContext)
{
    return !pContext || !pContext->m_pNewViewClass || CreateView(pContext);
}

CWnd* CFrameWnd::CreateView(CCreateContext* pContext, UINT nID)
{
    auto* pView = dynamic_cast<CWnd*>(pContext->m_pNewViewClass->Create());
    if (!pView)
        return nullptr;
    pContext->m_pCurrentFrame = this;
    RECT client;
    GetClientRect(&client);
    if (!pView->Create(nullptr, "", WS_CHILD | WS_VISIBLE, client, this, nID, pContext))
        return nullptr;
    if (nID == AFX_IDW_PANE_FIRST) {
        m_pClient = pView;
        if (IsMainFrame(this))
            SetFrameClient(m_hWnd, pView->m_hWnd);
    }
    return pView;
}

void CFrameWnd::RecalcLayout()
{
    if (IsMainFrame(this)) {
        LayoutFrame(m_hWnd);
    } else if (m_pClient) {
        RECT client;
        GetClientRect(&client);
        m_pClient->MoveWindow(client);
    }
}

void CFrameWnd::OnSize(UINT nType, int cx, int cy)
{
    CWnd::OnSize(nType, cx, cy);
    if (!IsMainFrame(this))
        RecalcLayout();
}

void CFrameWnd::InitialUpdate()
{
    SendMessageToDescendants(WM_INITIALUPDATE);
    if (!m_pActiveView)
        SetActiveView(dynamic_cast<CView*>(m_pClient));
    UpdateTitle();
}

void CFrameWnd::SetActiveView(CView* pView, bool bNotify)
{
    if (pView == m_pActiveView)
        return;
    CView* pOld = std::exchange(m_pActiveView, pView);
    if (!bNotify)
        return;
    if (pOld)
        pOld->OnActivateView(false, pView, pOld);
    if (pView)
        pView->OnActivateView(true, pView, pOld);
}

bool CFrameWnd::OnCmdMsg(UINT nID, int nCode, void* pExtra)
{
    return (m_pActiveView && m_pActiveView->OnCmdMsg(nID, nCode, pExtra)) || CWnd::OnCmdMsg(nID, nCode, pExtra) ||
           (IsMainFrame(this) && AfxGetApp() && AfxGetApp()->OnCmdMsg(nID, nCode, pExtra));
}

CCmdUI CFrameWnd::QueryCommand(UINT nID)
{
    CCmdUI ui(nID);
    OnCmdMsg(nID, CN_UPDATE_COMMAND_UI, &ui);
    if (!OnCmdMsg(nID, CN_IS_HANDLED, nullptr))
        ui.Enable(false);
    return ui;
}

bool CFrameWnd::OnCommand(WPARAM wParam, LPARAM lParam)
{
    const bool bDisabled = !lParam && !QueryCommand(LOWORD(wParam)).m_bEnabled;   // reached by its key
    return bDisabled || CWnd::OnCommand(wParam, lParam);
}

/// The commands of the Edit menu that nobody else handles serve the text field that has the focus.
void CFrameWnd::OnEditText(UINT nID)
{
    const HWND hEdit = ::GetFocus();
    switch (nID) {
    case ID_EDIT_COPY:
        return ::CopyEdit(hEdit);
    case ID_EDIT_CUT:
        return ::CutEdit(hEdit);
    case ID_EDIT_PASTE:
        return ::PasteEdit(hEdit);
    case ID_EDIT_UNDO:
        return ::UndoEdit(hEdit);
    default:
        return ::RedoEdit(hEdit);
    }
}

void CFrameWnd::OnUpdateEditText(CCmdUI* pUI)
{
    const HWND hEdit = ::GetFocus();
    const CString strClass = ::GetWindowClass(hEdit);
    const bool bText = strClass == CLASS_EDIT || strClass == CLASS_RICHEDIT;
    pUI->Enable(pUI->m_nID == ID_EDIT_UNDO ? ::CanUndoEdit(hEdit) : pUI->m_nID == ID_EDIT_REDO ? ::CanRedoEdit(hEdit) : bText);
}

bool CFrameWnd::TranslateFrameKey(MSG* pMsg) { return m_nAccelerators && ::TranslateAccelerator(m_hWnd, m_nAccelerators, pMsg); }

void CFrameWnd::SetMessageText(const char* szText)
{
    if (m_pStatusBar)
        m_pStatusBar->SetPaneText(0, szText);
}

void CFrameWnd::UpdateTitle()
{
    const CDocument* pDocument = AfxGetApp()->GetFirstDocument();
    const CString strDocument = pDocument ? pDocument->GetTitle() : "";
    SetWindowText(strDocument.empty() ? m_strTitle : strDocument + " - " + m_strTitle);
}

void CFrameWnd::UpdateBars()
{
    if (m_pStatusBar)
        m_pStatusBar->UpdatePanes();
}

/// Null: the frame holds none.
static CDocument* GetDocumentOf(const CFrameWnd* pFrame)
{
    return AfxGetApp() && AfxGetMainWnd() == pFrame ? AfxGetApp()->GetFirstDocument() : nullptr;
}

LRESULT CFrameWnd::OnQueryEndSession(WPARAM, LPARAM)
{
    CDocument* pDocument = GetDocumentOf(this);
    return !pDocument || pDocument->SaveModified();
}

void CFrameWnd::OnClose()
{
    CDocument* pDocument = GetDocumentOf(this);
    if (!pDocument)
        DestroyWindow();
    else if (pDocument->SaveModified())
        pDocument->OnCloseDocument();
}

void CFrameWnd::OnDestroy()
{
    CWinApp* pApp = AfxGetApp();
    if (pApp && AfxGetMainWnd() == this)
        ::PostQuitMessage(0);
    CWnd::OnDestroy();
}

void CFrameWnd::PostNcDestroy()
{
    if (CWinApp* pApp = AfxGetApp()) {
        if (pApp->m_pMainWnd == this)
            pApp->m_pMainWnd = nullptr;
        if (pApp->m_pFrame == this)
            pApp->m_pFrame = nullptr;
    }
    delete this;
}

void CFrameWnd::OnSetFocus(CWnd* pOld)
{
    if (m_pActiveView)
        m_pActiveView->SetFocus();
    else
        CWnd::OnSetFocus(pOld);
}

void CFrameWnd::OnDropFiles(HDROP hDrop)
{
    std::vector<CString> paths;
    for (UINT i = 0; i < ::DragQueryFileA(hDrop, UINT(-1), nullptr, 0); ++i)
        paths.push_back(::GetDroppedFile(hDrop, i));
    ::DragFinish(hDrop);
    for (const CString& strPath : paths)
        AfxGetApp()->OpenDocumentFile(strPath.c_str());
}

constexpr int STATUS_HEIGHT = 22;
constexpr int STATUS_MARGIN = 6;   // beside the text of a pane

const MsgMap& CStatusBar::Map()
{
    static const MsgMap map{CWnd::Map, {Wm<WM_PAINT, &CStatusBar::OnPaint>()}};
    return map;
}

CStatusBar::~CStatusBar()
{
    if (m_pFrame && m_pFrame->m_pStatusBar == this)
        m_pFrame->m_pStatusBar = nullptr;
}

bool CStatusBar::Create(CFrameWnd* pFrame)
{
    const char* szClass = AfxRegisterWndClass(CS_HREDRAW, IDC_ARROW, COLOR_BTNFACE + 1);
    if (!CWnd::Create(szClass, "", WS_CHILD | WS_VISIBLE, {0, 0, 100, STATUS_HEIGHT}, pFrame, ID_VIEW_STATUS_BAR))
        return false;
    m_pFrame = pFrame;
    pFrame->m_pStatusBar = this;
    PlaceStatusBar(pFrame->m_hWnd, m_hWnd, STATUS_HEIGHT);
    return true;
}

static CString GetIndicatorText(UINT nID)
{
    switch (nID) {
    case ID_INDICATOR_CAPS:
        return "CAP";
    case ID_INDICATOR_NUM:
        return "NUM";
    case ID_INDICATOR_SCRL:
        return "SCRL";
    default:
        return nID && HasText(nID) ? LoadText(nID) : "";
    }
}

void CStatusBar::SetIndicators(const std::vector<UINT>& ids)
{
    m_Panes.clear();
    CDC dc(this);
    dc.SetFont(DefaultGuiFont());
    for (const UINT nID : ids) {
        const CString strText = GetIndicatorText(nID);
        const int nWidth = nID || !m_Panes.empty() ? dc.GetTextExtent(strText.c_str()).cx + 2 * STATUS_MARGIN : 0;
        m_Panes.push_back({nID, strText, nWidth});
    }
    Invalidate();
}

void CStatusBar::SetPaneInfo(int nIndex, UINT nID, UINT, int nWidth)
{
    if (nIndex < 0 || nIndex >= int(m_Panes.size()))
        return;
    m_Panes[nIndex].nID = nID;
    m_Panes[nIndex].nWidth = nIndex == 0 && nID == 0 ? 0 : nWidth + 2 * STATUS_MARGIN;
    Invalidate();
}

void CStatusBar::SetPaneText(int nIndex, const char* szText)
{
    if (nIndex < 0 || nIndex >= int(m_Panes.size()) || m_Panes[nIndex].strText == szText)
        return;
    m_Panes[nIndex].strText = szText;
    const RECT rect = GetPaneRect(nIndex);
    InvalidateRect(&rect);
}

int CStatusBar::CommandToIndex(UINT nID) const
{
    const auto pane = std::find_if(m_Panes.begin(), m_Panes.end(), [nID](const Pane& p) { return p.nID == nID; });
    return pane == m_Panes.end() ? -1 : int(pane - m_Panes.begin());
}

RECT CStatusBar::GetPaneRect(int nIndex) const
{
    RECT client;
    GetClientRect(&client);
    int nFree = client.right;
    for (const Pane& pane : m_Panes)
        nFree -= pane.nWidth;
    int x = 0;
    for (int i = 0; i < int(m_Panes.size()); ++i) {
        const int nWidth = m_Panes[i].nWidth ? m_Panes[i].nWidth : std::max(0, nFree);
        if (i == nIndex)
            return {x, 0, x + nWidth, client.bottom};
        x += nWidth;
    }
    return {0, 0, 0, 0};
}

void CStatusBar::ShowBar(bool bShow)
{
    m_bShown = bShow;
    ShowStatusBar(m_pFrame->m_hWnd, bShow);
}

void CStatusBar::UpdatePanes()
{
    static const std::pair<UINT, int> lockKeys[] = {
        {ID_INDICATOR_CAPS, VK_CAPITAL}, {ID_INDICATOR_NUM, VK_NUMLOCK}, {ID_INDICATOR_SCRL, VK_SCROLL}};
    for (int i = 0; i < int(m_Panes.size()); ++i) {
        Pane& pane = m_Panes[i];
        const auto pLockKey = std::find_if(std::begin(lockKeys), std::end(lockKeys), [&](const auto& k) { return k.first == pane.nID; });
        if (pLockKey != std::end(lockKeys)) {
            const bool bOn = ::GetKeyState(pLockKey->second) & 1;
            if (std::exchange(pane.bOn, bOn) != bOn)
                Invalidate();
            continue;
        }
        CCmdUI ui(pane.nID);
        if (pane.nID && m_pFrame->OnCmdMsg(pane.nID, CN_UPDATE_COMMAND_UI, &ui) && ui.m_strText)
            SetPaneText(i, ui.m_strText->c_str());
    }
}

void CStatusBar::OnPaint()
{
    CPaintDC dc(this);
    dc.SetFont(DefaultGuiFont());
    dc.SetBkMode(TRANSPARENT);
    for (int i = 0; i < int(m_Panes.size()); ++i) {
        const RECT rect = GetPaneRect(i);
        if (i > 0)
            dc.FillSolidRect({rect.left, 4, rect.left + 1, rect.bottom - 4}, ::GetSysColor(COLOR_BTNSHADOW));
        if (!m_Panes[i].bOn)
            continue;
        dc.SetTextColor(::GetSysColor(COLOR_BTNTEXT));
        const RECT text = {rect.left + STATUS_MARGIN, rect.top, rect.right - 2, rect.bottom};
        dc.DrawText(m_Panes[i].strText.c_str(), text, DT_VCENTER | DT_SINGLELINE | DT_END_ELLIPSIS | DT_NOPREFIX);
    }
}
