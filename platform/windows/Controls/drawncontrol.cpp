/*
 * Paints controls that the layer draws itself and lets the owner take part. Process asks the owner
 * for the background, fills the client area and hands the prepared DC to the derived class's
 * Paint. A CustomDraw object wraps the drawing of items: its construction, DrawItem and
 * destruction send the owner the stages in order.
 */
#include "drawncontrol.h"

const CFont& ControlFont()
{
    static const CFont font("", 12);
    return font;
}

DrawnControl::DrawnControl(Window& window) : Behaviour(window) { window.pFont = &ControlFont(); }

LRESULT DrawnControl::Process(UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    switch (nMessage) {
    case WM_ERASEBKGND:
        // Claims the ground is erased, since WM_PAINT fills it; a separate erase would flicker.
        return 1;
    case WM_PAINT: {
        PAINTSTRUCT paint;
        CDC& dc = *BeginPaint(GetHandle(), &paint);
        const CBrush* pGround = AskColors(m_Window, ColorKind(), &dc);
        // The owner was just asked for colours and may have destroyed the control; EndPaint must
        // follow BeginPaint either way.
        if (IsAlive()) {
            dc.FillSolidRect(ClientRect(), pGround ? pGround->m_nColor : DefaultGround());
            dc.SetBkMode(TRANSPARENT);
            dc.SetFont(GetFont());
            Paint(dc);
        }
        EndPaint(GetHandle(), &paint);
        return 0;
    }
    default:
        return Behaviour::Process(nMessage, wParam, lParam);
    }
}

RECT DrawnControl::ClientRect() const
{
    const SIZE size = m_Window.ClientSize();
    return {0, 0, size.cx, size.cy};
}

int DrawnControl::TextWidth(const CString& strText) const { return QFontMetrics(ToQt(GetFont())).horizontalAdvance(ToQt(strText)); }

LRESULT DrawnControl::NotifyHeader(int nCode) const
{
    NMHDR header;
    return NotifyOwner(GetHandle(), nCode, &header);
}

CustomDraw::CustomDraw(HWND hControl, CDC& dc, const RECT& client) : m_hControl(hControl), m_DC(dc), m_Client(client)
{
    m_nAnswer = Send(CDDS_PREPAINT, client, 0, 0, 0);
}

CustomDraw::~CustomDraw()
{
    if (m_nAnswer & CDRF_NOTIFYPOSTPAINT)
        Send(CDDS_POSTPAINT, m_Client, 0, 0, 0);
}

void CustomDraw::DrawItem(const RECT& rect, intptr_t nItem, UINT nState, LPARAM nData)
{
    if (WantsItems() && Send(CDDS_ITEMPREPAINT, rect, nItem, nState, nData) & CDRF_NOTIFYPOSTPAINT)
        Send(CDDS_ITEMPOSTPAINT, rect, nItem, nState, nData);
}

LRESULT CustomDraw::Send(DWORD nStage, const RECT& rect, intptr_t nItem, UINT nState, LPARAM nData)
{
    NMCUSTOMDRAW draw = {{}, nStage, &m_DC, rect, nItem, nState, nData};
    // What the owner selects or sets in the DC is undone after its turn, so it can't leak into the
    // next item.
    const int nSaved = m_DC.SaveDC();
    const LRESULT nAnswer = NotifyOwner(m_hControl, NM_CUSTOMDRAW, &draw.hdr);
    m_DC.RestoreDC(nSaved);
    return nAnswer;
}
