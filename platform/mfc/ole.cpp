#include "ole.h"
#include "app.h"

/// The targets that are registered, by their windows.
static std::map<HWND, COleDropTarget*>& Targets()
{
    static std::map<HWND, COleDropTarget*> targets;
    return targets;
}

static HGLOBAL CopyBlock(HANDLE hSource)
{
    const size_t nBytes = GlobalSize(hSource);
    const HGLOBAL hCopy = GlobalAlloc(GMEM_MOVEABLE, nBytes);
    if (hCopy && nBytes)
        memcpy(GlobalLock(hCopy), GlobalLock(hSource), nBytes);
    return hCopy;
}

COleDataSource::~COleDataSource()
{
    for (const auto& [nFormat, hBlock] : m_Blocks)
        GlobalFree(hBlock);
}

void COleDataSource::CacheGlobalData(UINT nFormat, HGLOBAL hBlock)
{
    HGLOBAL& hKept = m_Blocks[nFormat];
    if (hKept)
        GlobalFree(hKept);
    hKept = hBlock;
}

void COleDataSource::SetClipboard()
{
    if (!OpenClipboard(nullptr))
        return;
    EmptyClipboard();
    for (const auto& [nFormat, hBlock] : std::exchange(m_Blocks, {}))
        SetClipboardData(nFormat, hBlock);
    CloseClipboard();
}

bool COleDataObject::IsDataAvailable(UINT nFormat) const
{
    return m_pSource ? m_pSource->m_Blocks.contains(nFormat) : IsClipboardFormatAvailable(nFormat);
}

HGLOBAL COleDataObject::GetGlobalData(UINT nFormat) const
{
    if (m_pSource) {
        const auto block = m_pSource->m_Blocks.find(nFormat);
        return block == m_pSource->m_Blocks.end() ? nullptr : CopyBlock(block->second);
    }
    if (!OpenClipboard(nullptr))
        return nullptr;
    const HANDLE hBlock = GetClipboardData(nFormat);
    const HGLOBAL hCopy = hBlock ? CopyBlock(hBlock) : nullptr;
    CloseClipboard();
    return hCopy;
}

COleDropTarget::~COleDropTarget() { Revoke(); }

bool COleDropTarget::Register(CWnd* pWnd)
{
    Revoke();
    m_hWnd = pWnd->m_hWnd;
    return Targets().emplace(m_hWnd, this).second;
}

void COleDropTarget::Revoke()
{
    if (const auto entry = Targets().find(m_hWnd); entry != Targets().end() && entry->second == this)
        Targets().erase(entry);
    m_hWnd = nullptr;
}

UINT COleDropTarget::OnDragEnter(CWnd* pWnd, COleDataObject* pData, UINT nKeyFlags, POINT point)
{
    return OnDragOver(pWnd, pData, nKeyFlags, point);
}

UINT COleDropTarget::OnDragOver(CWnd*, COleDataObject*, UINT, POINT) { return DROPEFFECT_NONE; }

bool COleDropTarget::OnDrop(CWnd*, COleDataObject*, UINT, POINT) { return false; }

/// A drag under way: where it is, and what a drop there would do.
class Drag
{
public:
    Drag(const COleDataSource* pSource, UINT nEffects) : m_Data(pSource), m_nEffects(nEffects) {}

    void MoveTo(POINT screen, UINT nKeyFlags)
    {
        // The nearest registered window under the pointer
        HWND hWnd = ::WindowFromPoint(screen);
        TellOthers(hWnd, screen, nKeyFlags);
        while (hWnd && !Targets().contains(hWnd))
            hWnd = ::GetParent(hWnd);

        m_Point = screen;
        ::ScreenToClient(hWnd, &m_Point);
        if (hWnd != m_hWnd) {
            Leave();
            m_hWnd = hWnd;
            m_nEffect = hWnd ? Targets()[hWnd]->OnDragEnter(CWnd::FromHandle(hWnd), &m_Data, nKeyFlags, m_Point) : DROPEFFECT_NONE;
        } else if (hWnd) {
            m_nEffect = Targets()[hWnd]->OnDragOver(CWnd::FromHandle(hWnd), &m_Data, nKeyFlags, m_Point);
        }
        m_nEffect &= m_nEffects;
        ::SetCursor(m_nEffect ? IDC_HAND : IDC_NO);
    }

    void Leave()
    {
        if (const auto entry = Targets().find(m_hWnd); entry != Targets().end())
            entry->second->OnDragLeave(CWnd::FromHandle(m_hWnd));
        m_hWnd = nullptr;
    }

    UINT Drop()
    {
        const auto entry = Targets().find(m_hWnd);
        if (entry == Targets().end())
            return DROPEFFECT_NONE;
        if (!m_nEffect) {
            Leave();
            return DROPEFFECT_NONE;
        }
        return entry->second->OnDrop(CWnd::FromHandle(m_hWnd), &m_Data, m_nEffect, m_Point) ? m_nEffect : DROPEFFECT_NONE;
    }

private:
    /// Lets the tab views know where the drag is: they change their page when it rests on a tab.
    static void TellOthers(HWND hWnd, POINT screen, UINT nKeyFlags)
    {
        if (!hWnd || Targets().contains(hWnd))
            return;
        ::ScreenToClient(hWnd, &screen);
        ::SendMessage(hWnd, WM_MOUSEMOVE, nKeyFlags, MAKELONG(screen.x, screen.y));
    }

    COleDataObject m_Data;
    UINT m_nEffects;
    HWND m_hWnd = nullptr;
    POINT m_Point = {0, 0};
    UINT m_nEffect = DROPEFFECT_NONE;
};

UINT COleDataSource::DoDragDrop(UINT nEffects)
{
    CWnd* pOwner = AfxGetMainWnd();
    if (!pOwner)
        return DROPEFFECT_NONE;
    const HWND hOwner = pOwner->m_hWnd;
    ::SetCapture(hOwner);
    Drag drag(this, nEffects);
    UINT nResult = DROPEFFECT_NONE;
    bool bDropped = false;
    MSG msg;
    while (::GetCapture() == hOwner) {
        if (!GetMessage(&msg, nullptr, 0, 0)) {
            PostQuitMessage(int(msg.wParam));
            break;
        }
        if (msg.message == WM_RBUTTONDOWN || (msg.message == WM_KEYDOWN && msg.wParam == VK_ESCAPE))
            break;
        if (msg.message == WM_MOUSEMOVE || msg.message == WM_LBUTTONUP) {
            drag.MoveTo(msg.pt, UINT(msg.wParam));
            if (msg.message == WM_MOUSEMOVE)
                continue;
            nResult = drag.Drop();
            bDropped = true;
            break;
        }
        DispatchMessage(&msg);
    }
    if (!bDropped)
        drag.Leave();
    if (::GetCapture() == hOwner)
        ::ReleaseCapture();
    ::SetCursor(IDC_ARROW);
    return nResult;
}
