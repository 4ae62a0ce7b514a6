// Base of the controls that Qt draws: their events are made again from records, so that a subclass sees everything first.
#pragma once

#include "core.h"

class QtControl : public Behaviour
{
public:
    using Behaviour::Behaviour;
    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override;

protected:
    /// The notices that tell the owner when the focus comes and goes; 0, 0: there are none.
    virtual std::pair<int, int> FocusCodes() const { return {0, 0}; }
    virtual UINT ColorKind() const { return CTLCOLOR_BTN; }
    virtual void ApplyColors(const CBrush* pGround, COLORREF nText);
    virtual bool TakesCapture() const { return true; }
    /// A key that the widget handles when it goes down; others come as characters.
    virtual bool IsKeyTaken(UINT nKey) const = 0;
    virtual void TypeCharacter(WPARAM) {}

    QWidget* GetWidget() const { return m_Window.pWidget; }
    void SendKey(QWidget* pTo, QEvent::Type type, int nKey, Qt::KeyboardModifiers modifiers, const QString& text = QString());
    /// A character as the key event that types it; control characters come with Control.
    void SendCharacter(QWidget* pTo, WPARAM nChar);

private:
    void SendMouse(UINT nMessage, WPARAM nFlags, LPARAM nPoint);
    void SendWheel(WPARAM wParam, LPARAM nPoint);

    QPalette m_Colors;   // as set by the program; the owner's answer lies over it
    bool m_bColored = false;
};

Qt::Key ToQtKey(UINT nVirtualKey);
