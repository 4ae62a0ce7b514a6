// Base of the controls that the layer draws itself.
#pragma once

#include "core.h"

class DrawnControl : public Behaviour
{
public:
    explicit DrawnControl(Window& window);
    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override;

protected:
    virtual void Paint(CDC& dc) = 0;
    virtual UINT ColorKind() const { return CTLCOLOR_STATIC; }
    /// The background colour when the owner names none.
    virtual COLORREF DefaultGround() const { return GetGround(m_Window); }

    void Invalidate() const { InvalidateRect(GetHandle(), nullptr); }
    RECT ClientRect() const;
    const CFont& GetFont() const { return *m_Window.pFont; }
    int TextWidth(const CString& strText) const;
    bool HasFocus() const { return GetFocus() == GetHandle(); }
    bool IsEnabled() const { return !(m_Window.nStyle & WS_DISABLED); }

    LRESULT NotifyHeader(int nCode) const;
    // T must have a member hdr of the type NotifyOwner takes; the record comes by reference, so
    // the caller can still read its fields after the call.
    template <class T>
    LRESULT NotifyRecord(int nCode, T& record) const
    {
        return NotifyOwner(GetHandle(), nCode, &record.hdr);
    }
};

/// The stages of custom draw while a control paints.
class CustomDraw
{
public:
    // Sends CDDS_PREPAINT at once and keeps the answer, so build it before drawing items; the
    // destructor ends the cycle if the owner asked for that.
    CustomDraw(HWND hControl, CDC& dc, const RECT& client);
    ~CustomDraw();
    // A copy would send CDDS_POSTPAINT a second time from its own destructor.
    CustomDraw(const CustomDraw&) = delete;
    CustomDraw& operator=(const CustomDraw&) = delete;

    bool WantsItems() const { return m_nAnswer & CDRF_NOTIFYITEMDRAW; }
    // Sends nothing unless the first answer held CDRF_NOTIFYITEMDRAW.
    void DrawItem(const RECT& rect, intptr_t nItem, UINT nState, LPARAM nData);

private:
    LRESULT Send(DWORD nStage, const RECT& rect, intptr_t nItem, UINT nState, LPARAM nData);

    HWND m_hControl;
    // Used again in the destructor, so the DC must outlive this object.
    CDC& m_DC;
    RECT m_Client;
    LRESULT m_nAnswer;
};

const CFont& ControlFont();   // 12 pixels, as Qt's controls
void DrawCheck(CDC& dc, const RECT& room, bool bChecked);
