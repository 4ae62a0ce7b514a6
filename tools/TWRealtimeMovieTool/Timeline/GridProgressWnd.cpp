/*
 * Draws one strip of the timeline and turns mouse and keys into cursor moves and signal edits. The
 * work view owns the current frame: a strip derives its marker from it and asks the view to seek,
 * and never stores a cursor itself. A strip that shows signals also has a grid under its track,
 * where a page is one second and a cell is one frame and row. The selected cell is kept as an
 * absolute frame, so it has to be compared with the current page before use. Edits go through the
 * document, which has the last word on where a signal lands.
 */
#include "GridProgressWnd.h"
#include "DragLoop.h"
#include "EventDialogs.h"
#include "MainFrm.h"
#include "TWRealtimeMovieToolDoc.h"
#include "WorkDummyView.h"
#include "resource.h"
#include <algorithm>
#include <cstdlib>

namespace {

constexpr int LEFT = 100, TOP = 20;   // of the cells
constexpr int COLUMN = 15, ROW = 20;
constexpr int GRID_ROWS = 16;
constexpr int TRACK_TOP = 8, TRACK_BOTTOM = 11;
constexpr int MARKER_WIDTH = 7, MARKER_HEIGHT = 15;
constexpr int THRESHOLD = 10;   // pixels before a press becomes a drag
constexpr COLORREF LIGHT = RGB(192, 192, 192);

}

const MsgMap& CGridProgressWnd::Map()
{
    using Wnd = CGridProgressWnd;
    // CS_DBLCLKS makes the second press of a double click arrive as WM_LBUTTONDBLCLK. It goes to
    // the same handler, so quick presses are not lost.
    static const MsgMap map{CWnd::Map,
                            {Wm<WM_PAINT, &Wnd::OnPaint>(), Wm<WM_LBUTTONDOWN, &Wnd::OnLButtonDown>(),
                             Wm<WM_LBUTTONDBLCLK, &Wnd::OnLButtonDown>(), Wm<WM_RBUTTONDOWN, &Wnd::OnRButtonDown>(),
                             Wm<WM_KEYDOWN, &Wnd::OnKeyDown>(), Command<&Wnd::OnInsertEvent>(ID_EVENT_INSERT),
                             Command<&Wnd::OnCreateEvent>(ID_EVENT_CREATE), Command<&Wnd::OnRemoveEvent>(ID_EVENT_REMOVE),
                             Command<&Wnd::OnMenuMoveEvent>(ID_EVENT_MOVE)}};
    return map;
}

bool CGridProgressWnd::Create(UINT nID)
{
    // The window's ID also picks its marker: ID 1 takes IDB_MARKER_FIRST, ID 3 the one two further
    // on. The IDs have to start at 1 and the bitmaps must be numbered in the same order.
    m_Marker.Load(IDB_MARKER_FIRST + nID - 1);
    if (ShowsSignals())
        m_Signals.Create(IDB_SIGNALS);
    return CWnd::Create(AfxRegisterWndClass(CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW), m_szCaption, WS_CHILD | WS_VISIBLE, {}, &m_Work, nID);
}

CTWRealtimeMovieToolDoc& CGridProgressWnd::GetDoc() const { return *CTWRealtimeMovieToolDoc::Get(); }

// Geometry

int CGridProgressWnd::GetCursor() const { return m_Work.GetFrame() / m_nUnit % m_nColumns; }

RECT CGridProgressWnd::GetMarkerRect() const
{
    // Column 5 gives x = 5 * 15 + 100 + 5 = 180. The cell spans 175 to 190, so the marker, 7 wide,
    // stands near its middle.
    const int x = GetCursor() * COLUMN + LEFT + 5, y = 2;
    return {x, y, x + MARKER_WIDTH, y + MARKER_HEIGHT};
}

RECT CGridProgressWnd::GetCellRect(POINT cell) const
{
    const int x = LEFT + cell.x * COLUMN, y = TOP + cell.y * ROW;
    return {x, y, x + COLUMN, y + ROW};
}

POINT CGridProgressWnd::HitCell(POINT point) const
{
    // The bounds are tested before dividing, because integer division would round a point just
    // left of the cells into column 0. Point (130, 45) gives column 2, row 1. Callers recognize a
    // miss by x == -1.
    const RECT cells = {LEFT, TOP, LEFT + CTimelinePage::COLUMNS * COLUMN, TOP + CTimelinePage::ROWS * ROW};
    if (!ShowsSignals() || !IsInside(cells, point))
        return {-1, -1};
    return {(point.x - LEFT) / COLUMN, (point.y - TOP) / ROW};
}

CGridProgressWnd::Place CGridProgressWnd::GetPlace(POINT cell) const
{
    // Frame minus cursor is the first frame of the page, given one frame a column: at frame 95
    // with the cursor in column 5, column 12 is frame 90 + 12 = 102.
    return cell.x == -1 ? Place() : Place{m_Work.GetFrame() - GetCursor() + int(cell.x), int(cell.y)};
}

CGridProgressWnd::Place CGridProgressWnd::GetSelected() const
{
    // A selection on another page counts as none, except during playback, when pages run on under
    // it. An empty selection has frame -1, which division puts on page 0; it is then returned as
    // it is and still means none.
    const bool bSeen = m_Selected.nFrame / FRAMES_PER_SECOND == m_Work.GetFrame() / FRAMES_PER_SECOND;
    return bSeen || GetDoc().IsPlaying() ? m_Selected : Place();
}

const TIMELINE_SIGNAL* CGridProgressWnd::GetSignal(const Place& place) const
{
    return place.nFrame == -1 ? nullptr
                              : GetDoc().m_Pages.GetSignal(place.nFrame / FRAMES_PER_SECOND, place.nFrame % FRAMES_PER_SECOND, place.nRow);
}

CGridProgressWnd::Place CGridProgressWnd::FindPlace(const CRMRecord* pRecord, const Place& place) const
{
    // The document may have put the record in another row than the one asked for, so the rows of
    // that frame are searched for it. Without a record, or if it is not found, the given place is
    // the answer.
    for (int nRow = 0; pRecord && nRow < CTimelinePage::ROWS; ++nRow)
        if (const TIMELINE_SIGNAL* pSignal = GetSignal({place.nFrame, nRow}); pSignal && pSignal->pTarget == pRecord)
            return {place.nFrame, nRow};
    return place;
}

void CGridProgressWnd::OnPageTurned(int nOldFrame, int nNewFrame)
{
    const int nOldPage = nOldFrame / FRAMES_PER_SECOND;
    // The selection follows the page and keeps its column: at 30 frames a second, frame 95 becomes
    // 125 when page 3 turns to page 4. During playback it stays on its own frame.
    if (m_Selected.nFrame != -1 && m_Selected.nFrame / FRAMES_PER_SECOND == nOldPage && !GetDoc().IsPlaying())
        m_Selected.nFrame += (nNewFrame / FRAMES_PER_SECOND - nOldPage) * FRAMES_PER_SECOND;
}

// Drawing

void CGridProgressWnd::OnPaint()
{
    CPaintDC dc(this);
    RECT client;
    GetClientRect(&client);
    // Other methods call Invalidate(false), which leaves the old picture in place, so the whole
    // client area is filled here first.
    dc.FillSolidRect(client, m_nGround);
    dc.SetPen(CPen(PS_SOLID, 1, GetSysColor(COLOR_GRAYTEXT)));
    const POINT frame[] = {{0, 0}, {LEFT, 0}, {LEFT, TOP - 2}, {client.right, TOP - 2}};
    dc.Polyline(frame, int(std::size(frame)));
    dc.SetBkMode(TRANSPARENT);
    dc.SetFont(ToolkitFont());
    dc.DrawText(m_szCaption, {0, 0, LEFT, TOP}, DT_CENTER | DT_VCENTER | DT_SINGLELINE);

    dc.SetPen(CPen(PS_SOLID, 1, LIGHT));
    dc.SetBrush(CBrush(m_nGround));
    dc.Rectangle({LEFT + 1, TRACK_TOP, client.right, TRACK_BOTTOM});
    const RECT marker = GetMarkerRect();
    dc.DrawImage(marker.left, marker.top, m_Marker);
    // Under 60 pixels of height, the track's 20 and two rows of 20, the grid is left out.
    if (!ShowsSignals() || client.bottom - TOP < 2 * ROW)
        return;
    DrawCells(dc, client);
    DrawSignals(dc);
    // Frame -1 needs its own test: divided, it gives page 0 and would match the first second of
    // the movie.
    if (m_Selected.nFrame != -1 && m_Selected.nFrame / FRAMES_PER_SECOND == m_Work.GetFrame() / FRAMES_PER_SECOND) {
        const RECT cell = GetCellRect({m_Selected.nFrame % FRAMES_PER_SECOND, m_Selected.nRow});
        dc.DrawFocusRect({cell.left + 1, cell.top + 2, cell.right, cell.bottom + 1});
    }
}

void CGridProgressWnd::DrawCells(CDC& dc, RECT client) const
{
    constexpr int nDrawnColumns = 60;
    constexpr COLORREF nPlain = RGB(211, 211, 211), nFifth = RGB(120, 200, 255), nTenth = RGB(100, 149, 237), nBeyond = RGB(240, 240, 240);
    // One pixel is added for the closing line, and the grid is cut off at the window's edge.
    const int nRight = std::min<int>(LEFT + nDrawnColumns * COLUMN + 1, client.right);
    const int nBottom = std::min<int>(TOP + GRID_ROWS * ROW + 1, client.bottom - 1);
    dc.FillSolidRect({LEFT, TOP, nRight, nBottom}, RGB(255, 255, 255));
    dc.SetPen(CPen(PS_DOT, 1, nPlain));
    for (int y = TOP + ROW; y < nBottom; y += ROW) {
        dc.MoveTo(LEFT, y);
        dc.LineTo(nRight, y);
    }
    for (int i = 0; i <= nDrawnColumns; ++i) {
        // The line at COLUMNS itself closes the last usable column and is still drawn in the
        // normal colours. Those after it are pale, as no signal can be placed there.
        const bool bBeyond = i > CTimelinePage::COLUMNS;
        const bool bSolid = !bBeyond && i % 5 == 0;
        // Ten is tested before five, since every tenth line is also a fifth one.
        dc.SetPen(CPen(bSolid ? PS_SOLID : PS_DOT, 1, bBeyond ? nBeyond : i % 10 == 0 ? nTenth : i % 5 == 0 ? nFifth : nPlain));
        dc.MoveTo(LEFT + i * COLUMN, TOP);
        dc.LineTo(LEFT + i * COLUMN, nBottom);
    }
    dc.FrameRect({LEFT, TOP, nRight, nBottom}, LIGHT);
}

void CGridProgressWnd::DrawSignals(CDC& dc) const
{
    const CTimelinePage* pPage = GetDoc().m_Pages.GetPage(m_Work.GetFrame() / FRAMES_PER_SECOND);
    if (!pPage)
        return;
    for (const auto& [nKey, signal] : pPage->m_Signals) {
        // A key holds column * ROWS + row. Were ROWS 16, key 37 would be column 2, row 5.
        const RECT cell = GetCellRect({nKey / CTimelinePage::ROWS, nKey % CTimelinePage::ROWS});
        m_Signals.Draw(dc, GetDoc().GetSignalImage(signal), cell.left + 1, cell.top + 1);
    }
}

// Cursor

void CGridProgressWnd::Seek(int nFrame) { m_Work.SeekToCursor(nFrame); }

void CGridProgressWnd::SetCursorColumn(int nColumn)
{
    // Moving the cursor by track or marker gives up this strip's selected cell.
    m_Selected = {};
    // The move is relative, so a coarse strip keeps the frames within its unit. With a unit of 30,
    // frame 95 stands in column 3, and going to column 5 seeks to 95 + 2 * 30 = 155.
    Seek(m_Work.GetFrame() + (std::clamp(nColumn, 0, m_nColumns - 1) - GetCursor()) * m_nUnit);
}

bool CGridProgressWnd::PressTrack(POINT point)
{
    constexpr int nMost = 5;   // columns at once
    if (point.x < LEFT + 1 || point.y < 2 || point.y >= TOP)
        return false;
    // A press moves the cursor towards the point by 5 columns at most: from column 3, a press in
    // column 12 leads to column 8.
    const int nWay = (point.x - LEFT - 1) / COLUMN - GetCursor();
    SetCursorColumn(GetCursor() + std::clamp(nWay, -nMost, nMost));
    return true;
}

void CGridProgressWnd::DragCursor()
{
    RunDragLoop(this, [this](const MSG& msg) {
        if (msg.wParam & MK_RBUTTON)
            return false;
        // The pointer may leave the strip during the drag; SetCursorColumn holds the column within
        // range.
        SetCursorColumn((msgmap::PointOf(msg.lParam).x - LEFT - 1) / COLUMN);
        return true;
    });
}

// Mouse and keys

void CGridProgressWnd::OnLButtonDown(UINT, POINT point)
{
    SetFocus();
    // The marker lies within the track's height, so it is tested first. Otherwise a press on it
    // would count as a press on the track and never start a drag.
    if (IsInside(GetMarkerRect(), point))
        return DragCursor();
    if (PressTrack(point))
        return;
    const Place place = GetPlace(HitCell(point));
    if (place.nFrame == -1)
        return;
    // Compared before SelectPlace overwrites the selection. The first press on a signal selects
    // it, and only a further press on the same cell can drag it.
    const bool bAgain = place == m_Selected;
    SelectPlace(place);
    if (bAgain && GetSelectedSignal())
        DragSignal(point);
}

void CGridProgressWnd::SelectPlace(const Place& place)
{
    m_Selected = place;
    Invalidate(false);
    if (const TIMELINE_SIGNAL* pSignal = GetSelectedSignal()) {
        GetDoc().SelectSignal(*pSignal);
        SetFocus();   // the panes may have taken it
    }
}

void CGridProgressWnd::DragSignal(POINT start)
{
    // A copy, because the selection can change while the drag loop handles messages.
    const Place from = m_Selected;
    bool bMoved = false, bReleased = false;
    POINT end = start;
    RunDragLoop(this, [&](const MSG& msg) {
        if (msg.wParam & MK_RBUTTON)
            return false;
        end = msgmap::PointOf(msg.lParam);
        // Once past the threshold the drag stays one, even if the pointer comes back close to its
        // start.
        bMoved = bMoved || std::abs(end.x - start.x) > THRESHOLD || std::abs(end.y - start.y) > THRESHOLD;
        if (bMoved)
            ::SetCursor(IDC_DRAG_SIGNAL);
        bReleased = msg.message == WM_LBUTTONUP;
        return true;
    });
    ::SetCursor(IDC_ARROW);
    const POINT cell = HitCell(end);
    // At 30 frames a second, a drag from frame 95 to column 12 ends at 95 - 5 + 12 = 102.
    const Place to = {from.nFrame - from.nFrame % FRAMES_PER_SECOND + int(cell.x), int(cell.y)};   // on its page, whatever plays by now
    // Nothing moves if the drag was broken off by the right button, stayed within the threshold,
    // ended outside the cells or came back to its own cell.
    if (bReleased && bMoved && cell.x != -1 && to != from)
        MoveSignal(from, to);
}

void CGridProgressWnd::OnRButtonDown(UINT, POINT point)
{
    SetFocus();
    if (IsInside(GetMarkerRect(), point))
        return;
    if (const POINT cell = HitCell(point); cell.x != -1)
        SelectPlace(GetPlace(cell));
    else
        PressTrack(point);
    Invalidate(false);
    if (!ShowsSignals())
        return;
    CMenu menus;
    menus.LoadMenu(IDR_GRID_MENU);
    CMenu menu = *menus.GetSubMenu(0);
    const auto gray = [&](UINT nCommand) { menu.EnableMenuItem(nCommand, MF_GRAYED); };
    // Inserting needs an empty selected cell, creating any selected cell, and removing or moving a
    // cell with a signal.
    if (GetSelected().nFrame == -1 || GetSelectedSignal())
        gray(ID_EVENT_INSERT);
    if (GetSelected().nFrame == -1)
        gray(ID_EVENT_CREATE);
    if (!GetSelectedSignal()) {
        gray(ID_EVENT_REMOVE);
        gray(ID_EVENT_MOVE);
    }
    // The popup menu is placed in screen coordinates, while the mouse message gave client ones.
    ClientToScreen(&point);
    menu.TrackPopupMenu(TPM_LEFTALIGN, point.x + 5, point.y, this);
}

void CGridProgressWnd::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    constexpr struct
    {
        UINT nKey;
        int nType;
    } events[] = {{'E', 0}, {'R', RM_EVENT_SET_TROOP}, {'S', RM_EVENT_USE_SOUND}, {'T', RM_EVENT_MOVE_TROOP}};
    CGridProgressWnd& frames = m_Work.GetFrames();   // has the selected cell, whichever strip has the focus
    if (nKey == VK_LEFT || nKey == VK_RIGHT)
        Seek(m_Work.GetFrame() + (nKey == VK_LEFT ? -m_nUnit : m_nUnit));
    else if (nKey == VK_DELETE)
        frames.RemoveSelectedSignal();
    // CreateEffectEvent returns false when no cell is selected, and then the view does not seek.
    // Type 0 leaves the new effect the type it was created with.
    for (const auto& event : events)
        if (event.nKey == nKey && !IsCommandKey(nKey) && frames.CreateEffectEvent(event.nType))
            Seek(m_Work.GetFrame());
    CWnd::OnKeyDown(nKey, nRepeat, nFlags);
}

// Signals

bool CGridProgressWnd::AddEvent(const MovieEntity& entity, const Place& place)
{
    // Without a place the entity is not put on the timeline, but it is still selected below, so
    // the user sees what was created or chosen.
    const bool bPlaced = place.nFrame != -1 && GetDoc().PlaceEntity(entity, place.nFrame, place.nRow);
    // The selection follows the record only if it is still on the cell the event was meant for.
    if (bPlaced && place == m_Selected)
        m_Selected = FindPlace(CTWRTMEngineBridge::GetRecord(entity), place);
    GetDoc().SelectEntity(entity);
    Invalidate(false);
    return bPlaced;
}

bool CGridProgressWnd::CreateEffectEvent(int nType)
{
    const Place place = GetSelected();
    // Tested before the effect is created, so that a key press without a selected cell adds
    // nothing to the movie.
    if (place.nFrame == -1)
        return false;
    const MovieEntity effect = GetDoc().CreateEntity(ENTITY_EFFECT);
    if (nType != 0)
        GetDoc().SetEventType(effect.strName, nType);
    AddEvent(effect, place);
    return true;
}

void CGridProgressWnd::MoveSignal(const Place& from, const Place& to)
{
    // The record's address is fetched before the move, as the signal itself may no longer be at
    // this address afterwards. The record then serves to find the new row.
    const TIMELINE_SIGNAL* pSignal = GetSignal(from);
    const CRMRecord* pRecord = pSignal ? pSignal->pTarget : nullptr;
    if (GetDoc().MoveSignal(from.nFrame, from.nRow, to.nFrame, to.nRow))
        m_Selected = FindPlace(pRecord, to);
    Invalidate(false);
}

void CGridProgressWnd::RemoveSelectedSignal()
{
    const TIMELINE_SIGNAL* pSignal = GetSelectedSignal();
    if (!pSignal || GetDoc().m_Bridge.GetEntity(*pSignal) != GetDoc().GetSelection())   // the panes show something else
        return;
    if (!GetDoc().RemoveSignal(m_Selected.nFrame, m_Selected.nRow))
        AfxMessageBox("Selected signal does not exist. Failed to delete.");
    Invalidate(false);
}

void CGridProgressWnd::OnMenuMoveEvent()
{
    // Taken before the dialog opens, because the selection may change while it is up.
    const Place place = GetSelected();
    if (place.nFrame == -1) {
        AfxMessageBox("오브젝트를 선택한 커서의 위치가 잘 못 되었습니다.");
        return;
    }
    CMoveEventDlg dialog(this);
    dialog.m_nPosition = place.nFrame;
    // The dialog yields only a frame, so row 0 is asked for and MoveSignal looks up the row the
    // signal really got.
    if (GetSelectedSignal() && dialog.DoModal() == IDOK)
        MoveSignal(place, {dialog.m_nPosition, 0});
}

/// Lets the user choose one of the texts; empty: none.
static CString Choose(CWnd* pParent, const char* szTitle, const std::vector<CString>& entries)
{
    CEventListDlg dialog(pParent);
    dialog.m_strTitle = szTitle;
    dialog.m_Entries = entries;
    return dialog.DoModal() == IDOK ? dialog.m_strChoice : CString();
}

void CGridProgressWnd::OnInsertEvent()
{
    constexpr struct
    {
        const char *szName, *szTitle;
        int nKind;
    } kinds[] = {{"Act", "Act list", ENTITY_ACT},
                 {"Lip", "Lip list", ENTITY_LIP},
                 {"Face", "Face list", ENTITY_FACE},
                 {"Wave", "Wave List", ENTITY_WAVE},
                 {"Effect", "Effect list", ENTITY_EFFECT},
                 {"Bone", "Bone list", ENTITY_BONE},
                 {"Package", "Package list", ENTITY_PACKAGE}};
    std::vector<CString> kindNames;
    for (const auto& kind : kinds)
        kindNames.push_back(kind.szName);
    const Place place = GetSelected();   // the movie may play on while the user chooses
    const CString strKind = Choose(this, "Event list", kindNames);
    // A cancelled choice is empty and matches no kind, so the loop ends without doing anything.
    for (const auto& kind : kinds) {
        if (strKind != kind.szName)
            continue;
        const std::vector<MovieEntity> entities = GetDoc().GetInsertable(kind.nKind);
        std::vector<CString> names;
        for (const MovieEntity& entity : entities)
            names.push_back(GetFullName(entity));
        // Names and entities run in parallel, so the position of the chosen text is that of its
        // entity. Of two equal names the first is taken.
        const auto chosen = std::find(names.begin(), names.end(), Choose(this, kind.szTitle, names));
        if (chosen != names.end())
            AddEvent(entities[size_t(chosen - names.begin())], place);
    }
}

void CGridProgressWnd::OnCreateEvent()
{
    const Place place = GetSelected();
    const CString strKind = Choose(this, "Create Event list", {"Act", "Face", "Bone", "Effect", "Package"});
    // Stays without a name if the user cancels either list, and the test below then leaves the
    // movie as it was.
    MovieEntity created;
    if (strKind == "Effect" || strKind == "Package") {
        created = GetDoc().CreateEntity(strKind == "Effect" ? ENTITY_EFFECT : ENTITY_PACKAGE);
    } else if (!strKind.empty()) {
        // Acts, faces and bones belong to an object, which has to be chosen first. Effects and
        // packages stand on their own.
        const CString strObject = Choose(this, "Object list", GetDoc().GetNames(ENTITY_OBJECT));
        if (!strObject.empty())
            created = GetDoc().CreateEntity(strKind == "Act" ? ENTITY_ACT : strKind == "Face" ? ENTITY_FACE : ENTITY_BONE, strObject);
    }
    if (created.strName.empty())
        return;
    AddEvent(created, place);
}
