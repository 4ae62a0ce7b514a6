/*
 * Moves controls along when their window is resized, and carries a window's place to and from the
 * program's settings. CResizeRules records where controls lie at a start size; on WM_SIZE the
 * dialog or form applies the rules, which work out the edges from those records and the growth
 * since then. Start must therefore get the size that the recorded places belong to. CXTWindowPos
 * loads, applies and saves a rectangle with a maximized flag, and CXTResizeDialog uses it once
 * KeepPlacement has given it a name.
 */
#include "resizing.h"
#include "qtwindow.h"
#include <algorithm>

void CResizeRules::Set(HWND hParent, int nID, float fLeft, float fTop, float fRight, float fBottom)
{
    RECT rect;
    ::GetWindowRect(::GetDlgItem(hParent, nID), &rect);
    // GetWindowRect answers in screen coordinates, but MoveWindow places a child in its parent's
    // client area, so the parent's client origin is taken off.
    POINT origin = {0, 0};
    ::ClientToScreen(hParent, &origin);
    rect = {rect.left - origin.x, rect.top - origin.y, rect.right - origin.x, rect.bottom - origin.y};
    m_Rules.push_back({nID, fLeft, fTop, fRight, fBottom, rect});
}

void CResizeRules::Apply(HWND hParent)
{
    RECT client;
    ::GetClientRect(hParent, &client);
    const float fWider = float(client.right - m_Start.cx);
    const float fHigher = float(client.bottom - m_Start.cy);
    // Edges are worked out from the recorded rectangle, not from the present one, so rounding does
    // not add up over many resizes. With shares 0 left and 1 right, a control from 10 to 110
    // reaches from 10 to 160 once the window is 50 wider.
    for (const Rule& rule : m_Rules) {
        const int x = rule.rect.left + int(fWider * rule.fLeft);
        const int y = rule.rect.top + int(fHigher * rule.fTop);
        const int nRight = rule.rect.right + int(fWider * rule.fRight);
        const int nBottom = rule.rect.bottom + int(fHigher * rule.fBottom);
        ::MoveWindow(::GetDlgItem(hParent, rule.nID), x, y, std::max(0, nRight - x), std::max(0, nBottom - y));
    }
}

const MsgMap& CXTResizeDialog::Map()
{
    static const MsgMap map{CDialog::Map, {Wm<WM_SIZE, &CXTResizeDialog::OnSize>(), Wm<WM_DESTROY, &CXTResizeDialog::OnDestroy>()}};
    return map;
}

bool CXTResizeDialog::OnInitDialog()
{
    RECT client;
    GetClientRect(&client);
    m_Rules.Start({client.right, client.bottom});
    return CDialog::OnInitDialog();
}

void CXTResizeDialog::KeepPlacement(const char* szName)
{
    // The name is kept even if nothing is stored yet, so that OnDestroy writes the first entry.
    // Applying a stored place can resize the window and so run the rules set up to then; later
    // ones wait for the next WM_SIZE.
    m_strPlacement = szName;
    CXTWindowPos place;
    if (place.Load(szName))
        place.Apply(this);
}

void CXTResizeDialog::OnSize(UINT nType, int cx, int cy)
{
    CDialog::OnSize(nType, cx, cy);
    m_Rules.Apply(m_hWnd);
}

void CXTResizeDialog::OnDestroy()
{
    if (!m_strPlacement.empty())
        CXTWindowPos().Save(this, m_strPlacement.c_str());
    CDialog::OnDestroy();
}

const MsgMap& CResizeForm::Map()
{
    static const MsgMap map{CFormView::Map, {Wm<WM_CREATE, &CResizeForm::OnCreate>(), Wm<WM_SIZE, &CResizeForm::OnSize>()}};
    return map;
}

int CResizeForm::OnCreate(CREATESTRUCT* pCreate)
{
    if (CFormView::OnCreate(pCreate) == -1)
        return -1;
    m_Rules.Start(GetTotalSize());   // the template's size, whatever the window has now
    return 0;
}

void CResizeForm::OnSize(UINT nType, int cx, int cy)
{
    CFormView::OnSize(nType, cx, cy);
    m_Rules.Apply(m_hWnd);
}

bool CXTWindowPos::Load(const char* szSection)
{
    m_strSection = szSection;
    CWinApp* pApp = AfxGetApp();
    int* const edges[] = {&rcNormal.left, &rcNormal.top, &rcNormal.right, &rcNormal.bottom};
    const char* const names[] = {"Left", "Top", "Right", "Bottom"};
    for (int i = 0; i < 4; ++i)
        *edges[i] = pApp->GetProfileInt(szSection, names[i], 0);
    m_bMaximized = pApp->GetProfileInt(szSection, "Maximized", 0) != 0;
    // Absent entries read as 0 and leave an empty rectangle, which is how a first start is
    // recognized.
    return rcNormal.right > rcNormal.left && rcNormal.bottom > rcNormal.top;
}

void CXTWindowPos::Save(CWnd* pWnd, const char* szSection)
{
    if (szSection)
        m_strSection = szSection;
    m_bMaximized = ::IsZoomed(pWnd->m_hWnd);
    const QWidget* pWidget = ::GetWidget(pWnd->m_hWnd);   // knows the place of its frame, and the size to go back to
    const QSize size = m_bMaximized ? pWidget->normalGeometry().size() : pWidget->size();
    // In Qt, x() and y() of a top-level widget include the frame but its size does not, so this
    // joins the frame's corner with the inner size.
    rcNormal = {pWidget->x(), pWidget->y(), pWidget->x() + size.width(), pWidget->y() + size.height()};
    CWinApp* pApp = AfxGetApp();
    const std::pair<const char*, int> values[] = {{"Left", rcNormal.left},
                                                  {"Top", rcNormal.top},
                                                  {"Right", rcNormal.right},
                                                  {"Bottom", rcNormal.bottom},
                                                  {"Maximized", m_bMaximized}};
    for (const auto& [szName, nValue] : values)
        pApp->WriteProfileInt(m_strSection.c_str(), szName, nValue);
}

bool CXTWindowPos::Apply(CWnd* pWnd)
{
    const RECT screen = GetScreenAround({(rcNormal.left + rcNormal.right) / 2, (rcNormal.top + rcNormal.bottom) / 2});
    const LONG nLowest = screen.bottom - ::GetSystemMetrics(SM_CYCAPTION);   // the rectangle lies below its title bar
    // The size is limited before the place, since clamp needs a lower bound that is not above the
    // upper one. On a screen from 0 to 1920, a window 800 wide stored at 1900 moves to 1120.
    const LONG nWidth = std::min(rcNormal.right - rcNormal.left, screen.right - screen.left);
    const LONG nHeight = std::min(rcNormal.bottom - rcNormal.top, nLowest - screen.top);
    if (nWidth <= 0 || nHeight <= 0)
        return false;
    const LONG x = std::clamp(rcNormal.left, screen.left, screen.right - nWidth);
    const LONG y = std::clamp(rcNormal.top, screen.top, nLowest - nHeight);
    pWnd->MoveWindow(x, y, nWidth, nHeight);
    if (m_bMaximized)
        ::GetWidget(pWnd->m_hWnd)->setWindowState(Qt::WindowMaximized);   // shown by the program when it is ready
    return true;
}
