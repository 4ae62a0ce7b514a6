#pragma once
#include "MovieEntity.h"
#include "toolkit.h"

class CPanelWnd;
class CRMObject;
struct CRMTrack;

/// A row for each object of the movie with the bars of its tracks, which can be dragged along the time.
class CPanelItemWnd : public CWnd
{
public:
    MESSAGE_MAP;
    static constexpr int LABEL_WIDTH = 200;
    static constexpr int TRACKS = 4;   // acts, lips, faces, bones; as choice: all of them

    explicit CPanelItemWnd(CPanelWnd& panel) : m_Panel(panel) {}
    bool Create(UINT nID);
    void Rebuild();
    void Zoom(bool bIn);
    void ShowTracks(int nTracks);
    void SetMarker(int nFrame);

    int GetMarker() const { return m_nMarker; }   // frame
    int GetZoom() const { return m_nZoom; }       // pixels per second
    int GetScroll() const { return m_nScrollX; }
    int ToPixels(int nFrames) const { return nFrames * m_nZoom / FRAMES_PER_SECOND; }
    int ToFrames(int nPixels) const { return nPixels * FRAMES_PER_SECOND / m_nZoom; }
    int GetFrameAt(int x) const { return ToFrames(m_nScrollX + x - LABEL_WIDTH); }
    void ScrollTo(int nX, int nY);

    struct Bar
    {
        CRMTrack* pTrack;
        MovieEntity entity;
        int nLength;    // frames
        int nTop = 0;   // pixels below the row's top: where several lie over each other, each is seen
    };
    /// Of one kind of track, those that have a place in time, in the order in which they are drawn.
    static std::vector<Bar> GetBars(const CRMObject& object, int nTrack);
    RECT GetBarRect(int nRow, int nTrack, const Bar& bar) const;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    void OnPaint();
    bool OnEraseBkgnd(CDC*) { return true; }
    void OnLButtonDown(UINT nFlags, POINT point);
    void OnRButtonDown(UINT nFlags, POINT point);
    void OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags);
    void OnHScroll(UINT nCode, int nPosition, CWnd* pBar);
    void OnVScroll(UINT nCode, int nPosition, CWnd* pBar);
    bool OnMouseWheel(UINT nFlags, int nDelta, POINT point);
    void OnAddEvent();
    void OnToCursor();

    bool ShowsAll() const { return m_nTracks == TRACKS; }
    int GetRowHeight() const;
    RECT GetContent() const;
    std::vector<CRMObject*> GetObjects() const;
    void DrawRow(CDC& dc, const CRMObject& object, int nRow) const;
    /// Makes the row under the point the current one and shows the bar there; null: there is none.
    CRMTrack* Press(POINT point);
    void DragBar(CRMTrack* pTrack, POINT start);
    void SetSelectedStart(int nFrame);   // -1: it has no place any more
    void UpdateBars();

    CPanelWnd& m_Panel;
    CScrollBar m_Horizontal, m_Vertical;
    int m_nTracks = 0;
    int m_nZoom = 20;
    int m_nMarker = 0;
    int m_nScrollX = 0, m_nScrollY = 0;
    CString m_strObject;   // of the current row
    POINT m_MenuPoint = {0, 0};
};
