/*
 * Turns a window of the button class into a Qt widget whose kind follows from the type number in
 * the window's style: a framed group box, a radio button, a check box or a push button. A user's
 * click travels from Qt's signal through the radio group's update to BN_CLICKED, so the owner
 * reads settled states. A null m_pButton marks a group box, and much of the code branches on it.
 * The free functions at the end look the control up by handle and do nothing, or answer 0 or
 * false, when there is no real button behind it.
 */
#include "qtcontrol.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QPushButton>
#include <QRadioButton>

namespace {

/// A frame around controls, broken by its title. It has no background of its own, so that the dialog's shows.
class GroupBox : public QGroupBox
{
public:
    using QGroupBox::QGroupBox;

protected:
    // The order of painting makes the gap: the frame first, then a strip of the dialog's colour
    // over its top edge, then the title on that strip.
    void paintEvent(QPaintEvent*) override
    {
        constexpr int nTitleIndent = 8;
        const QFontMetrics metrics = fontMetrics();
        const QRect text(nTitleIndent, 0, metrics.size(Qt::TextShowMnemonic, title()).width(), metrics.height());
        QPainter painter(this);
        painter.setPen(ToColor(GetSysColor(COLOR_BTNSHADOW)));
        // The top edge runs through the middle of the title. With a font 16 high it lies at y = 8,
        // and the bottom edge falls on the last pixel row, since drawRect paints one pixel beyond
        // the given size.
        painter.drawRect(QRect(0, metrics.height() / 2, width() - 1, height() - metrics.height() / 2 - 1));
        if (title().isEmpty())
            return;
        painter.fillRect(text.adjusted(-3, 0, 3, 0), ToColor(GetSysColor(COLOR_BTNFACE)));
        painter.setPen(palette().color(isEnabled() ? QPalette::Active : QPalette::Disabled, QPalette::WindowText));
        painter.drawText(text, Qt::TextShowMnemonic, title());
    }
};

class ButtonControl : public QtControl
{
public:
    using QtControl::QtControl;

    QWidget* MakeWidget(QWidget* pParent) override
    {
        const DWORD nType = m_Window.nStyle & BS_TYPEMASK;
        const QString text = ToQt(m_Window.text);
        if (nType == BS_GROUPBOX) {
            QGroupBox* pBox = new GroupBox(text, pParent);
            pBox->setAttribute(Qt::WA_TransparentForMouseEvents);   // it lies behind the controls that it surrounds
            pBox->lower();
            return pBox;
        }
        const bool bPushLike = m_Window.nStyle & BS_PUSHLIKE;
        if (IsRadio() && !bPushLike)
            m_pButton = new QRadioButton(text, pParent);
        else if (IsCheck() && !bPushLike)
            m_pButton = new QCheckBox(text, pParent);
        else
            m_pButton = new QPushButton(text, pParent);
        // Left to itself, Qt would treat the radio buttons of one parent as a single group, blind
        // to WS_GROUP, and would refuse to uncheck the one that is on.
        m_pButton->setAutoExclusive(false);   // groups are ours
        m_pButton->setCheckable(IsRadio() || IsCheck());
        if (QCheckBox* pCheck = dynamic_cast<QCheckBox*>(m_pButton); pCheck && (nType == BS_3STATE || nType == BS_AUTO3STATE))
            pCheck->setTristate();
        StyleChanged();
        // Qt has already toggled the button here. A second click on a radio button that is on has
        // thus switched it off, and SelectRadio puts it back on before the owner hears of the
        // click. Changes made through SetCheck do not emit clicked and so send nothing.
        QObject::connect(m_pButton, &QAbstractButton::clicked, m_pButton, [this] {
            if (IsRadio())
                SelectRadio();
            Notify(BN_CLICKED);
        });
        QObject::connect(m_pButton, &QAbstractButton::pressed, m_pButton, [this] { ShowImage(m_nPressed); });
        QObject::connect(m_pButton, &QAbstractButton::released, m_pButton, [this] { ShowImage(m_nNormal); });
        return m_pButton;
    }

    void SetText(const char* szText) override
    {
        m_Window.text = szText;
        if (m_pButton)
            m_pButton->setText(ToQt(szText));
        else
            static_cast<QGroupBox*>(GetWidget())->setTitle(ToQt(szText));
    }

    void StyleChanged() override
    {
        // A push-like check box or radio button is a QPushButton too and passes this cast; its
        // type number differs from BS_DEFPUSHBUTTON, so it does not become the default.
        if (QPushButton* pPush = dynamic_cast<QPushButton*>(m_pButton)) {
            pPush->setAutoDefault(false);
            pPush->setDefault((m_Window.nStyle & BS_TYPEMASK) == BS_DEFPUSHBUTTON);
            pPush->setFlat(m_Window.nStyle & BS_FLAT);
        }
    }

    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override
    {
        // The type decides here, not the widget: a push-like radio button still answers
        // DLGC_RADIO, and a push-like check box 0. ShowWhatReturnPresses relies on this.
        if (nMessage == WM_GETDLGCODE) {
            const DWORD nType = m_Window.nStyle & BS_TYPEMASK;
            return IsRadio()                   ? DLGC_RADIO
                   : nType == BS_GROUPBOX      ? DLGC_STATIC
                   : IsCheck()                 ? 0
                   : nType == BS_DEFPUSHBUTTON ? DLGC_DEFPUSH
                                               : DLGC_PUSH;
        }
        // A group box leaves everything but painting to the base behaviour, focus changes
        // included.
        if (!m_pButton && nMessage != WM_PAINT)
            return Behaviour::Process(nMessage, wParam, lParam);
        if (nMessage == WM_SETFOCUS || nMessage == WM_KILLFOCUS)
            ShowWhatReturnPresses(nMessage == WM_SETFOCUS);
        return QtControl::Process(nMessage, wParam, lParam);
    }

    QAbstractButton* GetButton() const { return m_pButton; }

    // Gives 0, 1 or BST_INDETERMINATE; a group box gives 0.
    int GetCheck() const
    {
        const QCheckBox* pCheck = dynamic_cast<QCheckBox*>(m_pButton);
        return pCheck && pCheck->checkState() == Qt::PartiallyChecked ? int(BST_INDETERMINATE) : m_pButton && m_pButton->isChecked();
    }

    // Where the widget is no QCheckBox, as with a push-like one, BST_INDETERMINATE counts as on,
    // like any other value but 0.
    void SetCheck(int nCheck)
    {
        QCheckBox* pCheck = dynamic_cast<QCheckBox*>(m_pButton);
        if (pCheck && nCheck == BST_INDETERMINATE)
            pCheck->setCheckState(Qt::PartiallyChecked);
        else if (m_pButton)
            m_pButton->setChecked(nCheck);
    }

    void SetImages(const CImageList& images, int nNormal, int nPressed)
    {
        m_Images = images;
        m_nNormal = nNormal;
        // A negative index means that the button keeps its normal picture while pressed.
        m_nPressed = nPressed < 0 ? nNormal : nPressed;
        ShowImage(m_nNormal);
    }

protected:
    bool IsKeyTaken(UINT nKey) const override { return nKey == VK_SPACE; }
    UINT ColorKind() const override { return IsRadio() || IsCheck() || !m_pButton ? CTLCOLOR_STATIC : CTLCOLOR_BTN; }

private:
    bool IsRadio() const
    {
        // The types are numbers, not flags, so they must be compared whole: BS_3STATE is 5 and
        // shares bit 4 with BS_RADIOBUTTON.
        const DWORD nType = m_Window.nStyle & BS_TYPEMASK;
        return nType == BS_RADIOBUTTON || nType == BS_AUTORADIOBUTTON;
    }
    bool IsCheck() const
    {
        const DWORD nType = m_Window.nStyle & BS_TYPEMASK;
        return nType == BS_CHECKBOX || nType == BS_AUTOCHECKBOX || nType == BS_3STATE || nType == BS_AUTO3STATE;
    }

    /// The push button that has the focus, else the dialog's own default button.
    void ShowWhatReturnPresses(bool bFocused)
    {
        QPushButton* pPush = dynamic_cast<QPushButton*>(m_pButton);
        // Push-like check boxes and radio buttons are QPushButtons as well, but Return does not
        // press them; their dialog code keeps them out.
        if (!pPush || !(Process(WM_GETDLGCODE, 0, 0) & (DLGC_PUSH | DLGC_DEFPUSH)))
            return;
        const HWND hDialog = GetParent(GetHandle());
        const ButtonControl* pOwn = FindBehaviour<ButtonControl>(GetDlgItem(hDialog, GetDefaultButton(hDialog)));
        pPush->setDefault(bFocused);
        // With the focus on Browse and OK as the dialog's default, Browse gets the mark and OK
        // loses it; when the focus leaves, OK has it again. If the focused button is itself the
        // default, it keeps the mark both times.
        if (QPushButton* pDefault = pOwn ? dynamic_cast<QPushButton*>(pOwn->m_pButton) : nullptr)
            pDefault->setDefault(!bFocused || pDefault == pPush);
    }

    /// This one on, the others of its group off. A group begins with WS_GROUP.
    void SelectRadio()
    {
        // Collects radio buttons in sibling order and starts afresh at each WS_GROUP until this
        // button has been met. With A and C carrying WS_GROUP in A B C D, a click on D drops A and
        // B at C and leaves C and D.
        std::vector<ButtonControl*> group;
        bool bHere = false;
        for (HWND h = GetWindow(GetParent(GetHandle()), GW_CHILD); h; h = GetWindow(h, GW_HWNDNEXT)) {
            if (GetWindowLongPtr(h, GWL_STYLE) & WS_GROUP) {
                // Tested before bHere is updated, so that a button with WS_GROUP of its own opens
                // its group instead of ending it.
                if (bHere)
                    break;
                group.clear();
            }
            bHere |= h == GetHandle();
            ButtonControl* pOther = FindBehaviour<ButtonControl>(h);
            // Other controls between the radio buttons are passed over and do not end the group.
            if (pOther && pOther->IsRadio())
                group.push_back(pOther);
        }
        for (ButtonControl* pButton : group)
            pButton->SetCheck(pButton == this);
    }

    void ShowImage(int i)
    {
        // Pressing and releasing lead here even when no images were set.
        if (m_Images.GetImageCount() == 0)
            return;
        m_pButton->setIcon(GetImageIcon(m_Images, i));
        m_pButton->setIconSize({m_Images.GetImageSize().cx, m_Images.GetImageSize().cy});
    }

    QAbstractButton* m_pButton = nullptr;   // null: a group box
    CImageList m_Images;
    int m_nNormal = 0;
    int m_nPressed = 0;
};

// A group box is a ButtonControl without a QAbstractButton. Refusing it here lets the callers use
// GetButton() unchecked.
ButtonControl* FindButton(HWND hWnd)
{
    ButtonControl* pButton = FindBehaviour<ButtonControl>(hWnd);
    return pButton && pButton->GetButton() ? pButton : nullptr;
}
}

void RegisterButton() { RegisterControlClass(CLASS_BUTTON, MakeBehaviour<ButtonControl>); }

int GetButtonCheck(HWND hButton)
{
    const ButtonControl* pButton = FindButton(hButton);
    return pButton ? pButton->GetCheck() : 0;
}

void SetButtonCheck(HWND hButton, int nCheck)
{
    if (ButtonControl* pButton = FindButton(hButton))
        pButton->SetCheck(nCheck);
}

bool GetButtonPressed(HWND hButton)
{
    const ButtonControl* pButton = FindButton(hButton);
    return pButton && pButton->GetButton()->isDown();
}

void SetButtonImages(HWND hButton, const CImageList& images, int nNormal, int nPressed)
{
    if (ButtonControl* pButton = FindButton(hButton))
        pButton->SetImages(images, nNormal, nPressed);
}

void ClickButton(HWND hButton)
{
    if (ButtonControl* pButton = FindButton(hButton)) {
        const NestedCall nested;
        // Qt runs press, release and clicked in turn, so the owner has handled BN_CLICKED before
        // this returns. A disabled button does nothing.
        pButton->GetButton()->click();
    }
}
