#pragma once
#include "object.h"
#include "gui.h"
#include <optional>
#include <vector>

class CCmdTarget;
class CWnd;

/// State of a menu item or button; update handlers change it, then it is shown.
class CCmdUI
{
public:
    explicit CCmdUI(UINT nID) : m_nID(nID) {}

    void Enable(bool bEnable = true) { m_bEnabled = bEnable; }
    void SetCheck(int nCheck = 1) { m_nCheck = nCheck, m_bSwitch = true; }
    void SetRadio(bool bOn = true) { m_nCheck = bOn, m_bSwitch = m_bRadio = true; }
    void SetText(const char* szText) { m_strText = szText; }

    UINT m_nID;
    bool m_bEnabled = true;
    bool m_bSwitch = false;   // has a check mark, or an empty box for one
    bool m_bRadio = false;
    int m_nCheck = 0;
    std::optional<CString> m_strText;   // empty: as it was
};

/// Codes for `OnCmdMsg` beside the notice codes of controls. 0 is both a notice and a menu command.
enum
{
    CN_COMMAND = 0,
    CN_UPDATE_COMMAND_UI = -1,
    CN_NOTIFY = -2,
    CN_IS_HANDLED = -3
};

/// `pExtra` of CN_NOTIFY.
struct NotifyCall
{
    NMHDR* pHeader;
    LRESULT* pResult;
};

/// One row of a message map: what is handled, and the call that takes the handler's parameters from it.
struct MsgRow
{
    enum Kind
    {
        COMMAND,
        UPDATE,
        CONTROL,
        NOTIFY,
        REFLECT_CONTROL,
        REFLECT_NOTIFY,
        MESSAGE,
        REFLECT_MESSAGE
    };

    Kind nKind;
    UINT nFirst, nLast;   // ids, of which 0 is any; for messages their number
    int nCode;            // notice code
    LRESULT (*pfnCall)(CCmdTarget*, WPARAM, LPARAM);
};

/// The rows of one class, and the map of its base class.
class MsgMap
{
public:
    using Base = const MsgMap& (*)();
    MsgMap(Base pfnBase, std::vector<MsgRow> rows) : m_pfnBase(pfnBase), m_Rows(std::move(rows)) {}

    /// The row of the most derived class that fits; null when there is none.
    const MsgRow* Find(MsgRow::Kind kind, UINT nID, int nCode = 0) const;

private:
    Base m_pfnBase;
    std::vector<MsgRow> m_Rows;
};

/// Stands in a class that defines `const MsgMap& Class::Map()`.
#define MESSAGE_MAP                                                                                                                        \
    const MsgMap& GetMessageMap() const override { return Map(); }                                                                         \
    static const MsgMap& Map()

/// Whatever takes commands: windows, documents, the application.
class CCmdTarget : public CObject
{
public:
    static const MsgMap& Map();
    virtual const MsgMap& GetMessageMap() const { return Map(); }

    /// Offers a command, its update or a control's notice; true when a row took it. `nCode` is a notice code or a CN_ value.
    virtual bool OnCmdMsg(UINT nID, int nCode, void* pExtra);
};

namespace msgmap {

template <class F>
struct Member;
template <class C, class R, class... A>
struct Member<R (C::*)(A...)>
{
    using Class = C;
};

template <auto F>
auto* TargetOf(CCmdTarget* pTarget)
{
    return static_cast<typename Member<decltype(F)>::Class*>(pTarget);
}

template <auto F>
LRESULT CallWithID(CCmdTarget* pTarget, WPARAM nID, LPARAM)
{
    auto* p = TargetOf<F>(pTarget);
    if constexpr (std::is_invocable_v<decltype(F), decltype(p)>)
        (p->*F)();
    else
        (p->*F)(UINT(nID));
    return 0;
}

template <auto F>
LRESULT CallUpdate(CCmdTarget* pTarget, WPARAM, LPARAM lParam)
{
    (TargetOf<F>(pTarget)->*F)(reinterpret_cast<CCmdUI*>(lParam));
    return 0;
}

template <auto F>
LRESULT CallNotify(CCmdTarget* pTarget, WPARAM wParam, LPARAM lParam)
{
    (TargetOf<F>(pTarget)->*F)(reinterpret_cast<NMHDR*>(wParam), reinterpret_cast<LRESULT*>(lParam));
    return 0;
}

template <auto F>
LRESULT CallMessage(CCmdTarget* pTarget, WPARAM wParam, LPARAM lParam)
{
    return (TargetOf<F>(pTarget)->*F)(wParam, lParam);
}

CWnd* WindowOf(WPARAM hWnd);
inline POINT PointOf(LPARAM lParam) { return {SHORT(LOWORD(lParam)), SHORT(HIWORD(lParam))}; }

template <UINT nMessage>
constexpr bool IsOneOf(auto... messages)
{
    return ((nMessage == UINT(messages)) || ...);
}

/// Takes the parameters of a window message apart for its handler.
template <UINT M, auto F>
LRESULT CallWm(CCmdTarget* pTarget, WPARAM wParam, LPARAM lParam)
{
    const auto call = [p = TargetOf<F>(pTarget)](auto... arguments) { return (p->*F)(arguments...); };
    if constexpr (IsOneOf<M>(WM_CREATE)) {
        return call(reinterpret_cast<CREATESTRUCT*>(lParam));
    } else if constexpr (IsOneOf<M>(WM_CLOSE, WM_DESTROY, WM_NCDESTROY, WM_PAINT)) {
        call();
    } else if constexpr (IsOneOf<M>(WM_SIZE)) {
        call(UINT(wParam), int(LOWORD(lParam)), int(HIWORD(lParam)));
    } else if constexpr (IsOneOf<M>(WM_MOVE)) {
        call(int(PointOf(lParam).x), int(PointOf(lParam).y));
    } else if constexpr (IsOneOf<M>(WM_SHOWWINDOW)) {
        call(wParam != 0);
    } else if constexpr (IsOneOf<M>(WM_TIMER)) {
        call(static_cast<intptr_t>(wParam), int(lParam));
    } else if constexpr (IsOneOf<M>(WM_ACTIVATE)) {
        call(UINT(LOWORD(wParam)), WindowOf(WPARAM(lParam)), HIWORD(wParam) != 0);
    } else if constexpr (IsOneOf<M>(WM_SETFOCUS, WM_KILLFOCUS)) {
        call(WindowOf(wParam));
    } else if constexpr (IsOneOf<M>(WM_CAPTURECHANGED)) {
        call(WindowOf(WPARAM(lParam)));
    } else if constexpr (IsOneOf<M>(WM_ERASEBKGND)) {
        return call(reinterpret_cast<CDC*>(wParam));
    } else if constexpr (IsOneOf<M>(WM_SETCURSOR)) {
        return call(WindowOf(wParam));
    } else if constexpr (IsOneOf<M>(WM_CTLCOLOR)) {
        const auto* pColor = reinterpret_cast<const CTLCOLORINFO*>(lParam);
        return reinterpret_cast<LRESULT>(call(pColor->pDC, WindowOf(reinterpret_cast<WPARAM>(pColor->hControl)), pColor->nKind));
    } else if constexpr (IsOneOf<M>(WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_LBUTTONUP, WM_LBUTTONDBLCLK, WM_RBUTTONDOWN, WM_RBUTTONUP,
                                    WM_RBUTTONDBLCLK, WM_MBUTTONDOWN, WM_MBUTTONUP, WM_MBUTTONDBLCLK)) {
        call(UINT(wParam), PointOf(lParam));
    } else if constexpr (IsOneOf<M>(WM_MOUSEWHEEL)) {
        return call(UINT(LOWORD(wParam)), int(SHORT(HIWORD(wParam))), PointOf(lParam));
    } else if constexpr (IsOneOf<M>(WM_CONTEXTMENU)) {
        call(WindowOf(wParam), PointOf(lParam));
    } else if constexpr (IsOneOf<M>(WM_KEYDOWN, WM_KEYUP, WM_CHAR, WM_SYSKEYDOWN, WM_SYSKEYUP, WM_SYSCHAR)) {
        call(UINT(wParam), UINT(LOWORD(lParam)), UINT(HIWORD(lParam)));
    } else if constexpr (IsOneOf<M>(WM_DROPFILES)) {
        call(reinterpret_cast<HDROP>(wParam));
    } else {
        static_assert(IsOneOf<M>(WM_HSCROLL, WM_VSCROLL), "no form of this message is known here: use Message<>");
        call(UINT(GetScrollCode(wParam)), GetScrollPosition(wParam), WindowOf(WPARAM(lParam)));
    }
    return 0;
}

}

// Rows. Handlers are void () or void (UINT id) for commands and controls, void (CCmdUI*) for updates,
// void (NMHDR*, LRESULT*) for notices, LRESULT (WPARAM, LPARAM) for numbered messages.

template <auto F>
MsgRow CommandRange(UINT nFirst, UINT nLast)
{
    return {MsgRow::COMMAND, nFirst, nLast, 0, msgmap::CallWithID<F>};
}
template <auto F>
MsgRow Command(UINT nID)
{
    return CommandRange<F>(nID, nID);
}
template <auto F>
MsgRow UpdateRange(UINT nFirst, UINT nLast)
{
    return {MsgRow::UPDATE, nFirst, nLast, 0, msgmap::CallUpdate<F>};
}
template <auto F>
MsgRow Update(UINT nID)
{
    return UpdateRange<F>(nID, nID);
}
template <auto F>
MsgRow Control(UINT nID, int nCode)
{
    return {MsgRow::CONTROL, nID, nID, nCode, msgmap::CallWithID<F>};
}
template <auto F>
MsgRow Notify(UINT nID, int nCode)
{
    return {MsgRow::NOTIFY, nID, nID, nCode, msgmap::CallNotify<F>};
}
/// The control's own notice, taken before its owner sees it.
template <auto F>
MsgRow ReflectControl(int nCode)
{
    return {MsgRow::REFLECT_CONTROL, 0, 0, nCode, msgmap::CallWithID<F>};
}
template <auto F>
MsgRow ReflectNotify(int nCode)
{
    return {MsgRow::REFLECT_NOTIFY, 0, 0, nCode, msgmap::CallNotify<F>};
}
template <auto F>
MsgRow Message(UINT nMessage)
{
    return {MsgRow::MESSAGE, nMessage, nMessage, 0, msgmap::CallMessage<F>};
}
template <UINT nMessage, auto F>
MsgRow Wm()
{
    return {MsgRow::MESSAGE, nMessage, nMessage, 0, msgmap::CallWm<nMessage, F>};
}
/// WM_HSCROLL, WM_VSCROLL and WM_CTLCOLOR of the control itself, when its owner left them to it.
template <UINT nMessage, auto F>
MsgRow ReflectWm()
{
    return {MsgRow::REFLECT_MESSAGE, nMessage, nMessage, 0, msgmap::CallWm<nMessage, F>};
}
