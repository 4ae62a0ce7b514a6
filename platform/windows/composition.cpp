// Letters that an input method still works on, such as a Korean syllable: shown in the field where they are typed, and put
// into it before anything else happens there or the focus leaves.
#include "core.h"

#include <QInputMethodEvent>

namespace {
struct Composition
{
    HWND hWnd = nullptr;
    QPointer<QWidget> pWidget;   // the part that shows it
    QString text;
    QList<QInputMethodEvent::Attribute> attributes;
};
Composition g_Open;
QString* g_pCommitted = nullptr;   // what the input method commits goes here while it is asked to finish

void Show(const QString& text, const QList<QInputMethodEvent::Attribute>& attributes)
{
    if (!g_Open.pWidget)
        return;
    QInputMethodEvent event(text, attributes);
    Replay(g_Open.pWidget, &event);
}

void PostTo(HWND hWnd, UINT nMessage, WPARAM wParam)
{
    PostRecord({{hWnd, nMessage, wParam, 0, GetTickCount(), {QCursor::pos().x(), QCursor::pos().y()}, 0}, {}});
}

void SendCharacters(HWND hWnd, const std::vector<WPARAM>& chars)
{
    for (const WPARAM nChar : chars)
        SendMessage(hWnd, WM_CHAR, nChar, 0);
}
}

void RecordInputMethod(QWidget* pWidget, HWND hReceiver, const QInputMethodEvent& event)
{
    if (g_pCommitted) {
        *g_pCommitted += event.commitString();
        return;
    }
    const HWND hWnd = Find(g_Open.hWnd) ? g_Open.hWnd : GetKeyTarget(hReceiver);
    if (Find(g_Open.hWnd))
        PostTo(hWnd, WM_COMPOSITION, false);   // the finished letters take the place of the open ones
    for (const WPARAM nChar : ToCharRecords(event.commitString()))
        PostTo(hWnd, WM_CHAR, nChar);
    if (event.preeditString().isEmpty()) {
        g_Open.hWnd = nullptr;
        return;
    }
    g_Open = {hWnd, pWidget, event.preeditString(), event.attributes()};
    PostTo(hWnd, WM_COMPOSITION, true);
}

void ShowComposition(bool bShow)
{
    const bool bOpen = bShow && Find(g_Open.hWnd);
    Show(bOpen ? g_Open.text : QString(), bOpen ? g_Open.attributes : QList<QInputMethodEvent::Attribute>());
}

void FinishComposition()
{
    if (!Find(g_Open.hWnd) || g_pCommitted)
        return;
    const HWND hWnd = g_Open.hWnd;
    const std::vector<WPARAM> before = TakeComposed(hWnd);
    QString text;
    g_pCommitted = &text;
    QGuiApplication::inputMethod()->commit();
    g_pCommitted = nullptr;
    const QString open = std::exchange(g_Open.text, {});
    g_Open.hWnd = nullptr;
    ShowComposition(false);
    SendCharacters(hWnd, before);
    SendCharacters(hWnd, ToCharRecords(text.isEmpty() ? open : text));
}
