#pragma once
#include "MovieEntity.h"
#include "toolkit.h"

class CTWRealtimeMovieToolDoc;
class CWorkDummyView;

/// One time scale as a row of columns with the cursor on it. That of the frames also shows what starts in the present second, and
/// there the user puts, moves and removes it.
class CGridProgressWnd : public CWnd
{
public:
    MESSAGE_MAP;

    /// nUnit: frames in one column.
    CGridProgressWnd(CWorkDummyView& work, const char* szCaption, int nUnit, int nColumns, COLORREF nGround)
        : m_Work(work), m_szCaption(szCaption), m_nUnit(nUnit), m_nColumns(nColumns), m_nGround(nGround)
    {}
    bool Create(UINT nID);   // as a child of the work window

    int GetCursor() const;   // column
    RECT GetCellRect(POINT cell) const;

    /// A new event in the selected cell; false: none is selected.
    bool CreateEffectEvent(int nType);
    void RemoveSelectedSignal();
    void ClearSelection() { m_Selected = {}; }
    /// The selected cell goes along with the page that the user turns. A playing movie leaves it where it is.
    void OnPageTurned(int nOldFrame, int nNewFrame);

private:
    void OnPaint();
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnRButtonDown(UINT nFlags, POINT point);
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);
    void OnInsertEvent();
    void OnCreateEvent();
    void OnRemoveEvent() { RemoveSelectedSignal(); }
    void OnMenuMoveEvent();

    bool ShowsSignals() const { return m_nUnit == 1; }
    RECT GetMarkerRect() const;
    POINT HitCell(POINT point) const;    // {-1, -1}: none
    bool PressTrack(POINT point);        // moves the cursor towards the point; false: it lies elsewhere
    void SetCursorColumn(int nColumn);   // and shows the movie there
    void DragCursor();
    void DragSignal(POINT start);
    void Seek(int nFrame);
    /// A cell by its frame, counted from the start of the movie.
    struct Place
    {
        int nFrame = -1, nRow = -1;   // -1: none
        bool operator==(const Place&) const = default;
    };
    Place GetPlace(POINT cell) const;       // on the page that is seen now
    void SelectPlace(const Place& place);   // the panes show what starts there
    Place GetSelected() const;              // none while the user can't know of it
    const TIMELINE_SIGNAL* GetSignal(const Place& place) const;
    const TIMELINE_SIGNAL* GetSelectedSignal() const { return GetSignal(GetSelected()); }
    /// Where the record stands that was put there: another one may have its row.
    Place FindPlace(const CRMRecord* pRecord, const Place& place) const;
    void MoveSignal(const Place& from, const Place& to);            // it stays selected
    bool AddEvent(const MovieEntity& entity, const Place& place);   // false: no place, or there is no such record
    CTWRealtimeMovieToolDoc& GetDoc() const;
    void DrawCells(CDC& dc, RECT client) const;
    void DrawSignals(CDC& dc) const;

    CWorkDummyView& m_Work;
    const char* m_szCaption;
    int m_nUnit, m_nColumns;
    COLORREF m_nGround;
    CBitmap m_Marker;
    CImageList m_Signals;
    Place m_Selected;
};
