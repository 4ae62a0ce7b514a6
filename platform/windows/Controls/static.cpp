/*
 * Shows a fixed text, frame or image and reports clicks to its owner under SS_NOTIFY. The type
 * bits of the style choose what Paint draws. An image comes either from a resource named in the
 * window text at creation or later through SetStaticImage, and it lies under any text.
 */
#include "drawncontrol.h"

#include <cstdlib>

namespace {

class StaticControl : public DrawnControl
{
public:
    using DrawnControl::DrawnControl;

    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override
    {
        switch (nMessage) {
        case WM_GETDLGCODE:
            return DLGC_STATIC;
        case WM_CREATE:
            // The window text is read for an image here and not again, so a later change of it
            // loads nothing.
            LoadImage();
            break;
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK:
            if (m_Window.nStyle & SS_NOTIFY)
                Notify(nMessage == WM_LBUTTONDOWN ? STN_CLICKED : STN_DBLCLK);
            return 0;
        default:
            break;
        }
        return DrawnControl::Process(nMessage, wParam, lParam);
    }

    void SetImage(const CBitmap& bitmap)
    {
        m_Image = bitmap;
        Invalidate();
    }

protected:
    void Paint(CDC& dc) override
    {
        const RECT client = ClientRect();
        const DWORD nType = m_Window.nStyle & SS_TYPEMASK;
        if (m_Window.nStyle & SS_SUNKEN || nType == SS_ETCHEDFRAME)
            dc.Draw3dRect(client, GetSysColor(COLOR_BTNSHADOW),
                          GetSysColor(nType == SS_ETCHEDFRAME ? COLOR_BTNSHADOW : COLOR_BTNHIGHLIGHT));
        if (nType == SS_BLACKFRAME)
            dc.FrameRect(client, RGB(0, 0, 0));
        if (!m_Image.IsEmpty()) {
            const SIZE size = m_Image.GetSize();
            // A 32 pixel image in a 100 pixel client starts at 34; one larger than the client
            // starts at a negative place and loses both edges.
            const bool bCenter = m_Window.nStyle & SS_CENTERIMAGE;
            dc.DrawImage(bCenter ? (client.right - size.cx) / 2 : 0, bCenter ? (client.bottom - size.cy) / 2 : 0, m_Image);
        }
        // SS_LEFT, SS_CENTER and SS_RIGHT are the lowest types. Those above carry no text, so the
        // "#107" of an image is not printed.
        if (nType > SS_RIGHT)
            return;
        if (!IsEnabled())
            dc.SetTextColor(GetSysColor(COLOR_GRAYTEXT));
        const UINT nAlign = nType == SS_CENTER ? DT_CENTER : nType == SS_RIGHT ? DT_RIGHT : DT_LEFT;
        // DT_VCENTER works only together with DT_SINGLELINE, so a vertically centred text is not
        // wrapped.
        const UINT nLines = m_Window.nStyle & SS_CENTERIMAGE ? DT_SINGLELINE | DT_VCENTER : DT_WORDBREAK;
        dc.DrawText(m_Window.text.c_str(), client, nAlign | nLines | (m_Window.nStyle & SS_NOPREFIX ? DT_NOPREFIX : 0));
    }

private:
    /// "#107" names an image resource.
    void LoadImage()
    {
        const DWORD nType = m_Window.nStyle & SS_TYPEMASK;
        if ((nType == SS_ICON || nType == SS_BITMAP) && m_Window.text.starts_with("#"))
            m_Image.Load(UINT(atoi(m_Window.text.c_str() + 1)));
    }

    CBitmap m_Image;
};
}

void RegisterStatic() { RegisterControlClass(CLASS_STATIC, MakeBehaviour<StaticControl>); }

void SetStaticImage(HWND hStatic, const CBitmap& bitmap)
{
    if (StaticControl* pStatic = FindBehaviour<StaticControl>(hStatic))
        pStatic->SetImage(bitmap);
}
