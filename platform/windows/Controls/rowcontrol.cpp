#include "rowcontrol.h"

#include <QScrollBar>
#include <algorithm>
#include <cstdlib>

namespace {
constexpr int BAR = 16;
constexpr int DRAG_DISTANCE = 4;
constexpr intptr_t EDIT_TIMER = -1;
constexpr DWORD TYPE_PAUSE = 1000;   // ms; then typing starts a new search
}

int RowControl::RowHeight() const { return m_nRowHeight ? m_nRowHeight : std::max(17, GetFont().m_nPixels + 1); }

void RowControl::SetRowHeight(int nPixels)
{
    m_nRowHeight = std::max(0, nPixels);
    Changed();
}

RECT RowControl::RowsRect() const
{
    UpdateBars();
    RECT rect = ClientRect();
    rect.top = std::min<LONG>(HeaderHeight(), rect.bottom);
    if (m_pVertical && !m_pVertical->isHidden())
        rect.right = std::max<LONG>(0, rect.right - BAR);
    if (m_pHorizontal && !m_pHorizontal->isHidden())
        rect.bottom = std::max(rect.top, rect.bottom - BAR);
    return rect;
}

int RowControl::RowsInView() const
{
    const RECT rows = RowsRect();
    return std::max(1, int(rows.bottom - rows.top) / RowHeight());
}

RECT RowControl::RowRect(int nRow) const
{
    const RECT rows = RowsRect();
    const int y = rows.top + (nRow - m_nTop) * RowHeight();
    return {rows.left, y, rows.right, y + RowHeight()};
}

bool RowControl::IsInView(int nRow) const
{
    const RECT rows = RowsRect(), row = RowRect(nRow);
    return nRow >= 0 && nRow < RowCount() && row.top >= rows.top && row.top < rows.bottom;
}

int RowControl::RowAt(int y) const
{
    const RECT rows = RowsRect();
    if (y < rows.top || y >= rows.bottom)
        return -1;
    const int nRow = m_nTop + (y - rows.top) / RowHeight();
    return nRow < RowCount() ? nRow : -1;
}

void RowControl::SetTop(int nRow)
{
    m_nTop = std::clamp(nRow, 0, std::max(0, RowCount() - RowsInView()));
    Changed();
}

void RowControl::EnsureVisible(int nRow)
{
    if (nRow < 0 || nRow >= RowCount())
        return;
    if (nRow < m_nTop)
        SetTop(nRow);
    else if (nRow >= m_nTop + RowsInView())
        SetTop(nRow - RowsInView() + 1);
}

void RowControl::SetColors(COLORREF nText, COLORREF nGround)
{
    m_nText = nText;
    m_nGround = nGround;
    Invalidate();
}

void RowControl::MakeBars()
{
    const auto make = [this](Qt::Orientation orientation, int& nValue) {
        QScrollBar* pBar = new QScrollBar(orientation, m_Window.pWidget);
        pBar->setCursor(Qt::ArrowCursor);
        pBar->hide();
        // The user's wish is a message like a click, so that the program can end what it shows over the rows.
        QObject::connect(pBar, &QScrollBar::actionTriggered, pBar, [this, pBar, orientation] {
            const WPARAM nScroll = MakeScroll(SB_THUMBPOSITION, pBar->sliderPosition());
            pBar->setSliderPosition(pBar->value());
            PostMessage(GetHandle(), orientation == Qt::Vertical ? WM_VSCROLL : WM_HSCROLL, nScroll, 0);
        });
        QObject::connect(pBar, &QScrollBar::valueChanged, pBar, [this, &nValue](int nNew) {
            nValue = nNew;
            Invalidate();
        });
        return pBar;
    };
    m_pVertical = make(Qt::Vertical, m_nTop);
    m_pHorizontal = make(Qt::Horizontal, m_nLeft);
}

void RowControl::Changed()
{
    m_bBarsOld = true;
    Invalidate();
}

int RowControl::GetTop() const
{
    UpdateBars();
    return m_nTop;
}

void RowControl::UpdateBars() const
{
    if (!m_pVertical || !std::exchange(m_bBarsOld, false))
        return;
    const RECT client = ClientRect();
    const int nHeight = client.bottom - HeaderHeight();
    // each bar takes room from the other's direction
    bool bVertical = RowCount() * RowHeight() > nHeight;
    const bool bHorizontal = ContentWidth() > client.right - (bVertical ? BAR : 0);
    bVertical |= bHorizontal && RowCount() * RowHeight() > nHeight - BAR;
    const int nFrame = m_Window.FrameWidth();
    m_pVertical->setVisible(bVertical);
    m_pHorizontal->setVisible(bHorizontal);
    m_pVertical->setGeometry(client.right - BAR + nFrame, nFrame, BAR, client.bottom - (bHorizontal ? BAR : 0));
    m_pHorizontal->setGeometry(nFrame, client.bottom - BAR + nFrame, client.right - (bVertical ? BAR : 0), BAR);

    const RECT rows = RowsRect();
    const int nTop = std::clamp(m_nTop, 0, std::max(0, RowCount() - RowsInView()));
    m_pVertical->setRange(0, std::max(0, RowCount() - RowsInView()));
    m_pVertical->setPageStep(RowsInView());
    m_pVertical->setValue(nTop);
    m_pHorizontal->setRange(0, std::max(0, ContentWidth() - int(rows.right)));
    m_pHorizontal->setPageStep(std::max(1, int(rows.right)));
    m_pHorizontal->setSingleStep(16);
    m_nTop = m_pVertical->value();
    m_nLeft = m_pHorizontal->value();
}

LRESULT RowControl::Process(UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    const POINT point = {GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)};
    switch (nMessage) {
    case WM_CREATE:
        MakeBars();
        break;
    case WM_SIZE:
    case WM_SETFONT:
        DrawnControl::Process(nMessage, wParam, lParam);
        Changed();
        return 0;
    case WM_PAINT:
        if (m_hEdit && !m_bEnding) {   // while it ends, a message may be up, and no label is edited any more
            const RECT rect = EditRect();
            MoveWindow(m_hEdit, rect.left, rect.top, rect.right - rect.left, rect.bottom - rect.top);
        }
        break;
    case WM_HSCROLL:
    case WM_VSCROLL:   // to the position, whatever the code
        UpdateBars();
        (nMessage == WM_HSCROLL ? m_pHorizontal : m_pVertical)->setValue(GetScrollPosition(wParam));
        return 0;
    case WM_GETDLGCODE:
        return DLGC_WANTARROWS | DLGC_WANTCHARS;
    case WM_SETFOCUS:
    case WM_KILLFOCUS:
        Invalidate();
        FocusChanged(nMessage == WM_SETFOCUS);
        return 0;
    case WM_LBUTTONDOWN:
        StopEditTimer();   // it was for the row that was clicked before
        SetFocus(GetHandle());
        if (!IsAlive())
            return 0;
        SetCapture(GetHandle());
        m_bHeld = true;
        m_Pressed = point;
        Press(point, UINT(wParam));
        return 0;
    case WM_MOUSEMOVE:
        if (m_Pressed && wParam & MK_LBUTTON &&
            std::max(std::abs(point.x - m_Pressed->x), std::abs(point.y - m_Pressed->y)) >= DRAG_DISTANCE) {
            const POINT from = *std::exchange(m_Pressed, std::nullopt);
            StopEditTimer();
            if (RowAt(from.y) >= 0) {
                m_bHeld = false;
                ReleaseCapture();
                BeginDrag(from);
            }
        }
        break;
    case WM_LBUTTONUP: {
        const bool bClick = m_Pressed.has_value();
        m_bHeld = false;
        m_Pressed.reset();
        if (GetCapture() == GetHandle())
            ReleaseCapture();
        if (bClick && IsAlive())
            Release(point);
        return 0;
    }
    case WM_CAPTURECHANGED:
        if (std::exchange(m_bHeld, false)) {
            m_Pressed.reset();
            PressLost();
        }
        return 0;
    case WM_LBUTTONDBLCLK:
        SetFocus(GetHandle());
        StopEditTimer();
        if (IsAlive())
            DoubleClick(point);
        return 0;
    case WM_RBUTTONDOWN:
        StopEditTimer();
        SetFocus(GetHandle());
        if (IsAlive())
            PressRight(point, UINT(wParam));
        return 0;
    case WM_RBUTTONUP:
        if (ReleaseRight(point) || !IsAlive())
            return 0;
        break;
    case WM_MOUSEWHEEL:
        SetTop(m_nTop - GET_WHEEL_DELTA_WPARAM(wParam) * 3 / 120);
        return 0;
    case WM_KEYDOWN: {
        StopEditTimer();
        const HWND hWnd = GetHandle();
        if (NotifyKey(UINT(wParam)) || !IsWindow(hWnd) || (wParam == VK_SPACE && IsFinding()) || HandleKey(UINT(wParam)))
            return 0;
        break;
    }
    case WM_CHAR:
        if (wParam > VK_SPACE || (wParam == VK_SPACE && IsFinding()))
            FindTyped(wParam);
        return 0;
    case WM_TIMER:
        if (intptr_t(wParam) != EDIT_TIMER)
            break;
        StopEditTimer();
        EditTimer();
        return 0;
    case WM_ENDLABEL:
        EndEdit(wParam);
        return 0;
    default:
        break;
    }
    return DrawnControl::Process(nMessage, wParam, lParam);
}

bool RowControl::HandleKey(UINT nKey)
{
    const int nCount = RowCount(), nCaret = CaretRow();
    const int nPage = std::max(1, RowsInView() - 1);
    int nRow;
    switch (nKey) {
    case VK_UP:
        nRow = nCaret - 1;
        break;
    case VK_DOWN:
        nRow = nCaret + 1;
        break;
    case VK_PRIOR:
        nRow = nCaret - nPage;
        break;
    case VK_NEXT:
        nRow = nCaret + nPage;
        break;
    case VK_HOME:
        nRow = 0;
        break;
    case VK_END:
        nRow = nCount - 1;
        break;
    default:
        return PressKey(nKey);
    }
    if (!nCount)
        return true;
    nRow = std::clamp(nRow, 0, nCount - 1);
    const UINT nFlags = (GetKeyState(VK_SHIFT) < 0 ? MK_SHIFT : 0) | (GetKeyState(VK_CONTROL) < 0 ? MK_CONTROL : 0);
    if (nRow != nCaret)
        MoveCaret(nRow, nFlags);
    if (IsAlive())
        EnsureVisible(nRow);
    return true;
}

bool RowControl::IsFinding() const { return !m_strTyped.empty() && GetTickCount() - m_nTypeTime <= TYPE_PAUSE; }

void RowControl::FindTyped(WPARAM nChar)
{
    if (!IsFinding())
        m_strTyped.clear();
    m_nTypeTime = GetTickCount();
    const int nCount = RowCount(), nFrom = std::max(0, CaretRow() + m_strTyped.empty());
    m_strTyped += GetCharText(nChar);
    for (int n = 0; n < nCount; ++n) {
        const int nRow = (nFrom + n) % nCount;
        if (_strnicmp(RowText(nRow).c_str(), m_strTyped.c_str(), m_strTyped.size()) != 0)
            continue;
        if (nRow != CaretRow())
            MoveCaret(nRow, 0);
        if (IsAlive())
            EnsureVisible(nRow);
        return;
    }
}

void RowControl::StartEditTimer() { SetTimer(GetHandle(), EDIT_TIMER, 500); }
void RowControl::StopEditTimer() { KillTimer(GetHandle(), EDIT_TIMER); }

HWND RowControl::BeginEdit(const RECT& label, const CString& strText)
{
    m_hEdit = CreateWindowEx(0, CLASS_EDIT, strText.c_str(), WS_CHILD | WS_VISIBLE | WS_BORDER | ES_AUTOHSCROLL | ES_LABEL, label.left,
                             label.top, label.right - label.left, label.bottom - label.top, GetHandle(), 1, nullptr, nullptr);
    LimitEditText(m_hEdit, MAX_PATH);
    SetEditSel(m_hEdit, 0, -1);
    SetFocus(m_hEdit);
    return m_hEdit;
}

void RowControl::EndEdit(bool bCancel)
{
    // the program may still ask for the edit in its notice
    const HWND hEdit = m_hEdit;
    if (!hEdit || m_bEnding)
        return;
    m_bEnding = true;
    const CString strText = GetWindowText(hEdit);
    FinishEdit(bCancel ? nullptr : strText.c_str());
    m_bEnding = false;
    m_hEdit = nullptr;
    DestroyWindow(hEdit);
    if (IsAlive())
        Invalidate();
}

void SetRowColors(HWND hControl, COLORREF nText, COLORREF nGround)
{
    if (auto* pControl = FindBehaviour<RowControl>(hControl))
        pControl->SetColors(nText, nGround);
}

void SetRowHeight(HWND hControl, int nPixels)
{
    if (auto* pControl = FindBehaviour<RowControl>(hControl))
        pControl->SetRowHeight(nPixels);
}
