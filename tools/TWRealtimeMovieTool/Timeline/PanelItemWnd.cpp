/*
 * Draws the objects of the movie as rows with their tracks as bars, and turns mouse and keys into
 * new start frames. The bars are not kept: painting and hit testing both collect them afresh from
 * the movie, in the same order and with the same rectangles, so what is seen is what is hit. A
 * press makes a row current and selects the bar in the document. The commands that follow work on
 * that selection, so the press has to come first. Zoom, scroll position and marker are held here,
 * and the panel around it reads them for its ruler.
 */
#include "PanelItemWnd.h"
#include "DragLoop.h"
#include "EventDialogs.h"
#include "PanelWnd.h"
#include "TWRealtimeMovieToolDoc.h"
#include "WorkDummyView.h"
#include "resource.h"
#include <algorithm>
#include <cstdlib>

namespace {

constexpr int BAR = 17;   // width of the scroll bars
constexpr int TRACK_HEIGHT = 20;
constexpr UINT IDC_HORIZONTAL = 100, IDC_VERTICAL = 101;
// A track's index is the same here, in the pens and brushes, in the order within a row and in the
// panel's list of choices. Change one and the others have to follow.
constexpr int TRACK_ENTITIES[] = {ENTITY_ACT, ENTITY_LIP, ENTITY_FACE, ENTITY_BONE};
constexpr COLORREF PENS[] = {RGB(255, 192, 192), RGB(139, 139, 0), RGB(30, 144, 255), RGB(128, 128, 240)};
constexpr COLORREF BRUSHES[] = {RGB(255, 255, 0), RGB(212, 255, 127), RGB(0, 191, 255), RGB(193, 182, 255)};
constexpr COLORREF MARKER = RGB(255, 105, 180);

int GetLength(const CRMAct& act)
{
    // Multiplied in 64 bits, as frames times loops can exceed an int. The cap keeps the result
    // within an int and a bar within the length of the timeline.
    return int(std::min<long long>(static_cast<long long>(act.GetPlayFrames()) * act.nLoopCount, CWorkDummyView::LENGTH));
}
int GetLength(const CRMFace& face) { return face.nDurationFrames; }
int GetLength(const CRMBone&) { return 0; }
int GetLength(const CRMLip& lip)
{
    const auto& keys = lip.Keys.GetKeys();
    // The end of the last key, in seconds, is taken for the end of the track, which relies on the
    // keys being in order of time.
    return keys.empty() ? 0 : int(keys.back().fEnd * FRAMES_PER_SECOND);
}

/// The longest go to the back, and each that lies over others begins a little lower.
void Stack(std::vector<CPanelItemWnd::Bar>& bars)
{
    using Bar = CPanelItemWnd::Bar;
    // Stable, so that bars of equal length keep the order of the records and don't change places
    // from one paint to the next.
    std::stable_sort(bars.begin(), bars.end(), [](const Bar& a, const Bar& b) { return a.nLength > b.nLength; });
    const auto getEnd = [](const Bar& bar) {
        constexpr int nShortest = 6;   // as it is drawn
        return bar.pTrack->nStartFrame + std::max(bar.nLength, nShortest);
    };
    // Until the last loop nTop counts levels: a bar gets one more than the highest level among
    // those before it whose time it shares. The highest starts from 1 because it is a divisor
    // below.
    int nHighest = 1;
    for (auto bar = bars.begin(); bar != bars.end(); ++bar) {
        for (auto below = bars.begin(); below != bar; ++below)
            if (bar->pTrack->nStartFrame < getEnd(*below) && below->pTrack->nStartFrame < getEnd(*bar))
                bar->nTop = std::max(bar->nTop, below->nTop + 1);
        nHighest = std::max(nHighest, bar->nTop);
    }
    constexpr int nMostStep = 5;
    // Levels become pixels. With levels 0 to 2 the step is 15 / 2 = 7, cut to 5, so the tops are
    // 0, 5 and 10; with levels up to 5 it is 3. From level 15 on the bars share the top 15, which
    // still leaves 4 pixels of them.
    for (Bar& bar : bars)
        bar.nTop = std::min(bar.nTop * std::clamp((TRACK_HEIGHT - 5) / nHighest, 1, nMostStep), TRACK_HEIGHT - 5);
}

template <class T>
std::vector<CPanelItemWnd::Bar> CollectBars(const CRMObject& object, const CRMRecords<T>& records, int nKind)
{
    std::vector<CPanelItemWnd::Bar> bars;
    // A negative start means no place in time, so such a track gets no bar. The bars point to the
    // movie's own tracks and must not outlive them.
    for (const auto& [strName, pTrack] : records)
        if (pTrack->nStartFrame >= 0)
            bars.push_back({pTrack.get(), {nKind, strName, object.Name.c_str()}, std::max(GetLength(*pTrack), 0)});
    Stack(bars);
    return bars;
}

}

const MsgMap& CPanelItemWnd::Map()
{
    using Wnd = CPanelItemWnd;
    static const MsgMap map{CWnd::Map,
                            {Wm<WM_CREATE, &Wnd::OnCreate>(), Wm<WM_SIZE, &Wnd::OnSize>(), Wm<WM_PAINT, &Wnd::OnPaint>(),
                             Wm<WM_ERASEBKGND, &Wnd::OnEraseBkgnd>(), Wm<WM_LBUTTONDOWN, &Wnd::OnLButtonDown>(),
                             Wm<WM_RBUTTONDOWN, &Wnd::OnRButtonDown>(), Wm<WM_KEYDOWN, &Wnd::OnKeyDown>(),
                             Wm<WM_HSCROLL, &Wnd::OnHScroll>(), Wm<WM_VSCROLL, &Wnd::OnVScroll>(), Wm<WM_MOUSEWHEEL, &Wnd::OnMouseWheel>(),
                             Command<&Wnd::OnAddEvent>(ID_PANEL_ADD), Command<&Wnd::OnToCursor>(ID_PANEL_TO_CURSOR)}};
    return map;
}

bool CPanelItemWnd::Create(UINT nID)
{
    // OnPaint fills the whole client area; WS_CLIPCHILDREN keeps it off the scroll bars.
    return CWnd::Create(AfxRegisterWndClass(CS_HREDRAW | CS_VREDRAW), "ItemWnd", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, {}, &m_Panel,
                        nID);
}

int CPanelItemWnd::OnCreate(CREATESTRUCT* pCreate)
{
    const bool bMade = CWnd::OnCreate(pCreate) != -1 && m_Horizontal.Create(WS_CHILD | WS_VISIBLE | SBS_HORZ, {}, this, IDC_HORIZONTAL) &&
                       m_Vertical.Create(WS_CHILD | WS_VISIBLE | SBS_VERT, {}, this, IDC_VERTICAL);
    return bMade ? 0 : -1;
}

// Rows and bars

std::vector<CPanelItemWnd::Bar> CPanelItemWnd::GetBars(const CRMObject& object, int nTrack)
{
    // nTrack has to be 0 to 3. The choice of all tracks, 4, is no index of the table.
    switch (TRACK_ENTITIES[nTrack]) {
    case ENTITY_ACT:
        return CollectBars(object, object.Acts, ENTITY_ACT);
    case ENTITY_LIP:
        return CollectBars(object, object.Lips, ENTITY_LIP);
    case ENTITY_FACE:
        return CollectBars(object, object.Faces, ENTITY_FACE);
    default:
        return CollectBars(object, object.Bones, ENTITY_BONE);
    }
}

std::vector<CRMObject*> CPanelItemWnd::GetObjects() const
{
    // A row's number is its place in this list, for drawing as well as for Press. Without a movie
    // the list is empty.
    std::vector<CRMObject*> objects;
    if (const CTwRealMovie* pMovie = CTWRTMEngineBridge::GetMovie())
        for (const auto& [name, pObject] : pMovie->GetObjects())
            objects.push_back(pObject.get());
    return objects;
}

int CPanelItemWnd::GetRowHeight() const { return ShowsAll() ? TRACKS * TRACK_HEIGHT : TRACK_HEIGHT; }

RECT CPanelItemWnd::GetContent() const
{
    RECT client;
    GetClientRect(&client);
    // Without the scroll bars, but with the column of labels.
    return {0, 0, client.right - BAR, client.bottom - BAR};
}

RECT CPanelItemWnd::GetBarRect(int nRow, int nTrack, const Bar& bar) const
{
    // Bones have length 0, and short tracks can round down to no pixels at all. With 3 they can
    // still be seen and clicked.
    constexpr int nNarrowest = 3;
    // At zoom 20 and unscrolled, a track that starts three seconds in lies at 200 + 60 = 260.
    const int x = LABEL_WIDTH - m_nScrollX + ToPixels(bar.pTrack->nStartFrame);
    const int y = nRow * GetRowHeight() - m_nScrollY + (ShowsAll() ? nTrack * TRACK_HEIGHT : 0);
    return {x, y + bar.nTop, x + std::max(ToPixels(bar.nLength), nNarrowest), y + TRACK_HEIGHT - 1};
}

void CPanelItemWnd::Rebuild()
{
    // Before the repaint, as fewer or lower rows can pull the scroll position back.
    UpdateBars();
    Invalidate(false);
}

void CPanelItemWnd::ShowTracks(int nTracks)
{
    // A list without a choice reports -1, which becomes the first track.
    m_nTracks = std::clamp(nTracks, 0, TRACKS);
    Rebuild();
}

void CPanelItemWnd::SetMarker(int nFrame)
{
    m_nMarker = std::clamp(nFrame, 0, CWorkDummyView::LENGTH - 1);
    Invalidate(false);
    // Paints now instead of when the message queue is empty, so that the line keeps up while the
    // marker moves.
    UpdateWindow();
}

void CPanelItemWnd::Zoom(bool bIn)
{
    constexpr int nLeast = 20, nMost = 160;
    const int nZoom = std::clamp(bIn ? m_nZoom * 2 : m_nZoom / 2, nLeast, nMost);
    // Keeps the same time at the left edge: scroll 100 at zoom 20 becomes 200 at zoom 40. It needs
    // the old zoom, while ScrollTo needs the new one for its range, hence the order.
    const int nScroll = m_nScrollX * nZoom / m_nZoom;
    m_nZoom = nZoom;
    ScrollTo(nScroll, m_nScrollY);
}

// Drawing

void CPanelItemWnd::OnPaint()
{
    CPaintDC dc(this);
    RECT client;
    GetClientRect(&client);
    const RECT content = GetContent();
    dc.FillSolidRect(client, RGB(255, 255, 255));
    dc.SaveDC();
    // Holds the rows off the strip of the horizontal bar. RestoreDC lifts the clipping again, as
    // the corners filled at the end lie outside it.
    dc.IntersectClipRect(content);
    dc.SetBkMode(TRANSPARENT);
    dc.SetFont(DefaultGuiFont());
    int nRow = 0;
    for (const CRMObject* pObject : GetObjects())
        DrawRow(dc, *pObject, nRow++);
    // After the rows, so that the line lies over the bars. Where it is scrolled out to the left it
    // is left out, else it would cross the labels.
    const int x = LABEL_WIDTH + ToPixels(m_nMarker) - m_nScrollX;
    if (x >= LABEL_WIDTH) {
        dc.SetPen(CPen(PS_DOT, 1, MARKER));
        dc.MoveTo(x, 0);
        dc.LineTo(x, content.bottom);
    }
    dc.RestoreDC(-1);
    dc.FrameRect({0, 0, LABEL_WIDTH, content.bottom}, GetSysColor(COLOR_GRAYTEXT));
    dc.FillSolidRect({0, content.bottom, LABEL_WIDTH, client.bottom}, GetSysColor(COLOR_BTNFACE));
    dc.FillSolidRect({content.right, content.bottom, client.right, client.bottom}, GetSysColor(COLOR_BTNFACE));
}

void CPanelItemWnd::DrawRow(CDC& dc, const CRMObject& object, int nRow) const
{
    const RECT content = GetContent();
    const int y = nRow * GetRowHeight() - m_nScrollY, nBottom = y + GetRowHeight();
    // Before the bars are collected and sorted, so that rows out of sight cost next to nothing.
    if (nBottom < 0 || y >= content.bottom)
        return;
    const bool bCurrent = m_strObject == object.Name.c_str();
    dc.SetPen(CPen(PS_DOT, 1, RGB(192, 192, 192)));
    dc.MoveTo(LABEL_WIDTH, nBottom - 1);
    dc.LineTo(content.right, nBottom - 1);
    for (int nTrack = 0; nTrack < TRACKS; ++nTrack) {
        if (!ShowsAll() && nTrack != m_nTracks)
            continue;
        dc.SetPen(CPen(PS_SOLID, 1, PENS[nTrack]));
        dc.SetBrush(CBrush(BRUSHES[nTrack]));
        for (const Bar& bar : GetBars(object, nTrack)) {
            const RECT rect = GetBarRect(nRow, nTrack, bar);
            dc.Rectangle(rect);
            // Start and length in frames, such as 120 (45), shown where the bar is wider than the
            // text.
            const CString strText = std::to_string(bar.pTrack->nStartFrame) + " (" + std::to_string(bar.nLength) + ')';
            if (bCurrent && dc.GetTextExtent(strText.c_str()).cx < rect.right - rect.left)
                dc.DrawText(strText.c_str(), rect, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
            if (bCurrent && bar.entity == CTWRealtimeMovieToolDoc::Get()->GetSelection())
                dc.DrawFocusRect({rect.left + 1, rect.top + 1, rect.right - 1, rect.bottom - 1});
        }
    }
    // Drawn last, to cover the parts of bars that are scrolled under the label.
    const RECT label = {0, y, LABEL_WIDTH, nBottom};
    dc.FillSolidRect(label, GetSysColor(COLOR_BTNFACE));
    dc.DrawButtonFrame(label, true);
    dc.DrawText(object.Name, label, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
    if (bCurrent)
        dc.DrawFocusRect({label.left + 2, label.top + 2, label.right - 2, label.bottom - 2});
}

// Scrolling

void CPanelItemWnd::OnSize(UINT nType, int cx, int cy)
{
    CWnd::OnSize(nType, cx, cy);
    // Begins right of the labels, as these don't move sideways. In a very small window the sizes
    // would turn negative without the lower limit.
    m_Horizontal.MoveWindow(LABEL_WIDTH, cy - BAR, std::max(cx - LABEL_WIDTH - BAR, 0), BAR);
    m_Vertical.MoveWindow(cx - BAR, 0, BAR, std::max(cy - BAR, 0));
    UpdateBars();
}

void CPanelItemWnd::UpdateBars()
{
    const RECT content = GetContent();
    const int nHeight = int(GetObjects().size()) * GetRowHeight();
    const auto update = [](CScrollBar& bar, int nTotal, int nPage, int& nPosition) {
        // Writes back into the scroll member, so callers may ask for positions out of range. Ten
        // rows of 20 pixels in a height of 150 allow 0 to 50. The range given to Windows includes
        // its end, 199 here, and with a page of 150 the thumb also stops at 50.
        nPosition = std::clamp(nPosition, 0, std::max(nTotal - nPage, 0));
        SCROLLINFO info{};
        info.nMax = std::max(nTotal - 1, 0);
        info.nPage = UINT(std::max(nPage, 1));
        info.nPos = nPosition;
        bar.SetScrollInfo(info);
    };
    update(m_Horizontal, ToPixels(CWorkDummyView::LENGTH), content.right - LABEL_WIDTH, m_nScrollX);
    update(m_Vertical, nHeight, content.bottom, m_nScrollY);
}

void CPanelItemWnd::ScrollTo(int nX, int nY)
{
    m_nScrollX = nX;
    // -1 keeps the rows where they are, for callers that scroll the time alone.
    if (nY != -1)
        m_nScrollY = nY;
    UpdateBars();
    Invalidate(false);
    // The ruler is drawn by the panel from the scroll position and zoom held here.
    m_Panel.Invalidate(false);
}

/// The position that a notice of a scroll bar asks for.
static int GetScrolled(UINT nCode, int nPosition, int nNow, int nLine, int nPage)
{
    // The result may lie outside the range; ScrollTo has it clamped. Horizontal notices use the
    // same codes, as left and up share their values.
    switch (nCode) {
    case SB_LINEUP:
        return nNow - nLine;
    case SB_LINEDOWN:
        return nNow + nLine;
    case SB_PAGEUP:
        return nNow - nPage;
    case SB_PAGEDOWN:
        return nNow + nPage;
    case SB_THUMBPOSITION:
    case SB_THUMBTRACK:
        return nPosition;
    case SB_TOP:
        return 0;
    case SB_BOTTOM:
        return INT32_MAX;   // as far as it goes
    default:
        return nNow;
    }
}

void CPanelItemWnd::OnHScroll(UINT nCode, int nPosition, CWnd*)
{
    ScrollTo(GetScrolled(nCode, nPosition, m_nScrollX, 2, GetContent().right - LABEL_WIDTH), m_nScrollY);
}

void CPanelItemWnd::OnVScroll(UINT nCode, int nPosition, CWnd*)
{
    // Not below 0, because ScrollTo takes -1 for "keep": a line up from 39 would give 39 - 40 = -1
    // and not move at all.
    ScrollTo(m_nScrollX, std::max(GetScrolled(nCode, nPosition, m_nScrollY, 2 * TRACK_HEIGHT, GetContent().bottom), 0));
}

bool CPanelItemWnd::OnMouseWheel(UINT, int nDelta, POINT)
{
    // One line of 40 pixels for each message, however far the wheel was turned.
    OnVScroll(nDelta < 0 ? SB_LINEDOWN : SB_LINEUP, 0, nullptr);
    return true;
}

// Mouse and keys

CRMTrack* CPanelItemWnd::Press(POINT point)
{
    SetFocus();
    // Cleared first, so that a press below the last row leaves no row current.
    m_strObject.clear();
    Invalidate(false);
    const std::vector<CRMObject*> objects = GetObjects();
    const int nRow = (point.y + m_nScrollY) / GetRowHeight();
    if (nRow < 0 || nRow >= int(objects.size()))
        return nullptr;
    const CRMObject& object = *objects[size_t(nRow)];
    m_strObject = object.Name;
    for (int nTrack = 0; nTrack < TRACKS && point.x >= LABEL_WIDTH; ++nTrack) {
        if (!ShowsAll() && nTrack != m_nTracks)
            continue;
        const std::vector<Bar> bars = GetBars(object, nTrack);
        // Searched from the back, as the bars drawn last lie on top: a short bar wins over the
        // long one behind it.
        const auto bar =
            std::find_if(bars.rbegin(), bars.rend(), [&](const Bar& b) { return IsInside(GetBarRect(nRow, nTrack, b), point); });
        if (bar == bars.rend())
            continue;
        CTWRealtimeMovieToolDoc::Get()->SelectEntity(bar->entity);
        // Once more, so that Delete and the arrow keys come here whatever the selection did to the
        // focus.
        SetFocus();
        return bar->pTrack;
    }
    return nullptr;
}

void CPanelItemWnd::OnLButtonDown(UINT, POINT point)
{
    if (CRMTrack* pTrack = Press(point))
        DragBar(pTrack, point);
}

void CPanelItemWnd::DragBar(CRMTrack* pTrack, POINT start)
{
    constexpr int nThreshold = 2;
    // While the mouse moves, the track itself is changed as a preview. At the end it gets its old
    // start back, and the new one goes through the document, which thus finds the track as it was
    // before the drag.
    const int nStart = pTrack->nStartFrame;
    bool bMoved = false, bReleased = false;
    RunDragLoop(this, [&](const MSG& msg) {
        const int nWay = msgmap::PointOf(msg.lParam).x - start.x;
        bMoved = bMoved || std::abs(nWay) > nThreshold;
        if (bMoved) {
            ::SetCursor(IDC_SIZEWE);
            // Not below 0, as a negative start would take the bar out of the row.
            pTrack->SetStartFrame(std::max(nStart + ToFrames(nWay), 0));
            Invalidate(false);
        }
        // If the loop ends in another way than by releasing the button, this stays false and the
        // track keeps its old start.
        bReleased = msg.message == WM_LBUTTONUP;
        return true;
    });
    ::SetCursor(IDC_ARROW);
    const int nEnd = pTrack->nStartFrame;
    pTrack->SetStartFrame(nStart);
    Invalidate(false);
    if (bMoved && bReleased)
        SetSelectedStart(nEnd);
}

void CPanelItemWnd::OnRButtonDown(UINT, POINT point)
{
    const bool bBar = Press(point) != nullptr;
    if (point.x < LABEL_WIDTH || m_strObject.empty())
        return;
    // Kept in client coordinates, before ClientToScreen changes the point: OnAddEvent takes the
    // frame from it.
    m_MenuPoint = point;
    CMenu menu;
    menu.CreatePopupMenu();
    if (bBar)
        menu.AppendMenu(MF_STRING, ID_PANEL_TO_CURSOR, "Adjust to cursor");
    else
        menu.AppendMenu(MF_STRING, ID_PANEL_ADD, "Add New Event");
    const int nKind = TRACK_ENTITIES[m_nTracks % TRACKS];   // while all are shown, new ones are acts
    if (!bBar && nKind != ENTITY_ACT && nKind != ENTITY_FACE)
        menu.EnableMenuItem(ID_PANEL_ADD, MF_GRAYED);
    ClientToScreen(&point);
    menu.TrackPopupMenu(TPM_LEFTALIGN, point.x + 5, point.y, this);
}

void CPanelItemWnd::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    const MovieEntity& selection = CTWRealtimeMovieToolDoc::Get()->GetSelection();
    // With all tracks shown, ShowsAll() has to be asked first, as m_nTracks is then one past the
    // end of the table.
    const bool bShown = selection.IsTrack() && (ShowsAll() || selection.nKind == TRACK_ENTITIES[m_nTracks]);
    if (nKey == VK_DELETE && bShown && selection.strOwner == m_strObject)   // its bar is marked
        SetSelectedStart(-1);
    else
        m_Panel.OnKeyDown(nKey, nRepeat, nFlags);
}

void CPanelItemWnd::SetSelectedStart(int nFrame)
{
    CTWRealtimeMovieToolDoc* pDoc = CTWRealtimeMovieToolDoc::Get();
    // Works on the document's selection, so the track meant has to be selected beforehand, as
    // Press does.
    pDoc->SetTrackStart(pDoc->GetSelection(), nFrame);
}

void CPanelItemWnd::OnToCursor() { SetSelectedStart(m_nMarker); }

void CPanelItemWnd::OnAddEvent()
{
    const CRMObject* pObject = CTWRTMEngineBridge::GetMovie()->FindObject(m_strObject.c_str());
    CAniListDlg dialog(this);
    // An object that is not found offers no animations.
    dialog.m_nCount = pObject ? pObject->GetAniCount() : 0;
    if (dialog.DoModal() != IDOK || dialog.m_nChoice == -1)
        return;
    // 2 is the index of the faces. Lips and bones don't get here from the menu, where their entry
    // is grayed.
    const int nKind = m_nTracks == 2 ? ENTITY_FACE : ENTITY_ACT;
    CTWRealtimeMovieToolDoc::Get()->CreateTrackAt({nKind, "", m_strObject}, GetFrameAt(m_MenuPoint.x), dialog.m_nChoice);
}
