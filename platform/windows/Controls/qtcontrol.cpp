#include "qtcontrol.h"

#include <QKeyEvent>
#include <QMouseEvent>
#include <map>

Qt::Key ToQtKey(UINT nVirtualKey)
{
    static const std::map<UINT, Qt::Key> keys = {
        {VK_BACK, Qt::Key_Backspace}, {VK_TAB, Qt::Key_Tab},       {VK_RETURN, Qt::Key_Return}, {VK_ESCAPE, Qt::Key_Escape},
        {VK_SPACE, Qt::Key_Space},    {VK_PRIOR, Qt::Key_PageUp},  {VK_NEXT, Qt::Key_PageDown}, {VK_END, Qt::Key_End},
        {VK_HOME, Qt::Key_Home},      {VK_LEFT, Qt::Key_Left},     {VK_UP, Qt::Key_Up},         {VK_RIGHT, Qt::Key_Right},
        {VK_DOWN, Qt::Key_Down},      {VK_INSERT, Qt::Key_Insert}, {VK_DELETE, Qt::Key_Delete},
    };
    if (nVirtualKey >= VK_F1 && nVirtualKey < VK_F1 + 24u)
        return Qt::Key(Qt::Key_F1 + int(nVirtualKey) - VK_F1);
    if ((nVirtualKey >= 'A' && nVirtualKey <= 'Z') || (nVirtualKey >= '0' && nVirtualKey <= '9'))
        return Qt::Key(nVirtualKey);
    const auto it = keys.find(nVirtualKey);
    return it == keys.end() ? Qt::Key_unknown : it->second;
}

LRESULT QtControl::Process(UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    switch (nMessage) {
    case WM_MOUSEMOVE:
    case WM_LBUTTONDOWN:
    case WM_LBUTTONUP:
    case WM_LBUTTONDBLCLK:
        SendMouse(nMessage, wParam, lParam);
        return 0;
    case WM_CAPTURECHANGED:
        if (m_Window.pPressed)   // the button comes up elsewhere
            SendMouse(WM_LBUTTONUP, 0, MAKELONG(-1, -1));
        return 0;
    case WM_MOUSEWHEEL:
        if (GetFocus() != GetHandle())
            break;
        SendWheel(wParam, lParam);
        return 0;
    case WM_KEYDOWN:
    case WM_KEYUP:
        if (!IsKeyTaken(UINT(wParam)))
            break;
        SendKey(GetWidget(), nMessage == WM_KEYDOWN ? QEvent::KeyPress : QEvent::KeyRelease, ToQtKey(UINT(wParam)), GetModifiers(),
                wParam == VK_SPACE ? " " : QString());
        return 0;
    case WM_CHAR:
        TypeCharacter(wParam);
        return 0;
    case WM_COMPOSITION:
        ShowComposition(wParam);
        return 0;
    case WM_SETFOCUS:
        if (FocusCodes().first)
            Notify(FocusCodes().first);
        return 0;
    case WM_KILLFOCUS:
        if (FocusCodes().second)
            Notify(FocusCodes().second);
        return 0;
    case WM_PAINT: {
        m_Window.update = QRegion();
        CDC dc(GetHandle());
        const CBrush* pGround = AskColors(m_Window, ColorKind(), &dc);
        if (!IsAlive())
            return 0;
        const COLORREF nText = dc.GetTextColor();
        if (pGround || m_bColored) {
            m_bColored = pGround;
            ApplyColors(pGround, nText);
        }
        GetWidget()->update();
        return 0;
    }
    default:
        break;
    }
    return Behaviour::Process(nMessage, wParam, lParam);
}

void QtControl::ApplyColors(const CBrush* pGround, COLORREF nText)
{
    QPalette colors = QApplication::palette();
    if (pGround) {
        for (const QPalette::ColorRole role : {QPalette::Base, QPalette::Window})
            colors.setColor(role, ToColor(pGround->m_nColor));
        for (const QPalette::ColorRole role : {QPalette::Text, QPalette::WindowText, QPalette::ButtonText})
            colors.setColor(role, ToColor(nText));
    }
    GetWidget()->setPalette(colors);
}

void QtControl::SendMouse(UINT nMessage, WPARAM nFlags, LPARAM nPoint)
{
    const bool bPress = nMessage == WM_LBUTTONDOWN || nMessage == WM_LBUTTONDBLCLK;
    if (bPress) {
        SetFocus(GetHandle());
        if (!IsAlive())
            return;
        if (TakesCapture())
            SetCapture(GetHandle());
    }
    QWidget* pWidget = GetWidget();
    const QPoint at(GET_X_LPARAM(nPoint), GET_Y_LPARAM(nPoint));
    QWidget* pPart = m_Window.pPressed;
    if (!pPart) {
        pPart = pWidget->childAt(at);
        pPart = pPart ? pPart : pWidget;
    }
    if (bPress)
        m_Window.pPressed = pPart;

    const QEvent::Type type = nMessage == WM_MOUSEMOVE       ? QEvent::MouseMove
                              : nMessage == WM_LBUTTONUP     ? QEvent::MouseButtonRelease
                              : nMessage == WM_LBUTTONDBLCLK ? QEvent::MouseButtonDblClick
                                                             : QEvent::MouseButtonPress;
    const bool bHeld = nFlags & MK_LBUTTON && m_Window.pPressed;   // what is dragged from elsewhere is no drag here
    const Qt::MouseButtons buttons = bHeld ? Qt::LeftButton : Qt::NoButton;
    QMouseEvent event(type, pPart->mapFrom(pWidget, at), pWidget->mapToGlobal(at),
                      type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, buttons, GetModifiers());
    Replay(pPart, &event);
    if (nMessage == WM_LBUTTONUP || (nMessage == WM_MOUSEMOVE && !(nFlags & MK_LBUTTON))) {
        m_Window.pPressed = nullptr;
        if (GetCapture() == GetHandle())
            ReleaseCapture();
    }
}

void QtControl::SendWheel(WPARAM wParam, LPARAM nPoint)
{
    QWidget* pWidget = GetWidget();
    const QPoint global(GET_X_LPARAM(nPoint), GET_Y_LPARAM(nPoint));
    const QPoint at = pWidget->mapFromGlobal(global);
    QWidget* pPart = pWidget->childAt(at);
    pPart = pPart ? pPart : pWidget;
    QWheelEvent event(pPart->mapFrom(pWidget, at), global, QPoint(), QPoint(0, GET_WHEEL_DELTA_WPARAM(wParam)), Qt::NoButton,
                      GetModifiers(), Qt::NoScrollPhase, false);
    Replay(pPart, &event);
}

void QtControl::SendKey(QWidget* pTo, QEvent::Type type, int nKey, Qt::KeyboardModifiers modifiers, const QString& text)
{
    QKeyEvent event(type, nKey, modifiers, text);
    Replay(pTo, &event);
}

void QtControl::SendCharacter(QWidget* pTo, WPARAM nChar)
{
    if (nChar == VK_BACK || nChar == VK_TAB || nChar == VK_RETURN) {
        SendKey(pTo, QEvent::KeyPress, ToQtKey(UINT(nChar)), GetModifiers() & ~Qt::AltModifier, QString(QChar(char16_t(nChar))));
    } else if (nChar < 27) {
        SendKey(pTo, QEvent::KeyPress, int(nChar) + Qt::Key_A - 1, GetModifiers() | Qt::ControlModifier);
    } else if (nChar >= 32) {
        SendKey(pTo, QEvent::KeyPress, 0, Qt::NoModifier, ToQt(GetCharText(nChar)));
    }
}
