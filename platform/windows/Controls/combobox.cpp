/*
 * Puts a QComboBox behind a combo box window, either a plain list or one with an edit field, as
 * the style says. Choices, typing and the opening and closing of the list reach the owner as CBN_
 * notices, while changes by the program stay silent. The selection is held twice, in Qt and in
 * m_nSel, and the two must agree after each change to the rows: m_nSel tells a new choice from a
 * repeated one and restores the selection when Qt moves it. The free functions find the control by
 * handle and fall back to 0, -1, false or empty text.
 */
#include "qtcontrol.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QLineEdit>

namespace {

constexpr int CLOSED_HEIGHT = 22;

class ComboWidget : public QComboBox
{
public:
    ComboWidget(QWidget* pParent, std::function<void(int)> notify) : QComboBox(pParent), m_Notify(std::move(notify)) {}

    void showPopup() override
    {
        // Sent before the list opens, so that the owner can still fill it.
        m_Notify(CBN_DROPDOWN);
        QComboBox::showPopup();
    }

    void hidePopup() override
    {
        // Read before the base class hides the list. Qt may also call this while no list is open,
        // and then no CBN_CLOSEUP must go out.
        const bool bShown = view()->isVisible();
        QComboBox::hidePopup();
        if (bShown)
            m_Notify(CBN_CLOSEUP);
    }

private:
    std::function<void(int)> m_Notify;
};

class ComboControl : public QtControl
{
public:
    using QtControl::QtControl;

    QWidget* MakeWidget(QWidget* pParent) override
    {
        m_pCombo = new ComboWidget(pParent, [this](int nCode) { Notify(nCode); });
        // Otherwise Return in the edit field would add the typed text as a new row.
        m_pCombo->setInsertPolicy(QComboBox::NoInsert);
        m_pCombo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        if (IsEditable()) {
            m_pCombo->setEditable(true);
            // Qt's own completer would extend what the user types.
            m_pCombo->setCompleter(nullptr);
            m_pCombo->setEditText(ToQt(m_Window.text));
            // textEdited comes from the user's typing, not from setEditText, so SetText sends no
            // notices.
            QObject::connect(m_pCombo->lineEdit(), &QLineEdit::textEdited, m_pCombo, [this] {
                Notify(CBN_EDITUPDATE);
                // The owner may destroy the control while it handles the first notice.
                if (IsAlive())
                    Notify(CBN_EDITCHANGE);
            });
        }
        // Qt emits this for a user's choice even if the same row is picked again; with m_nSel at
        // 2, picking row 2 sends nothing. The new value is stored before the notice goes out.
        QObject::connect(m_pCombo, &QComboBox::activated, m_pCombo, [this](int i) {
            if (std::exchange(m_nSel, i) != i)
                Notify(CBN_SELCHANGE);
        });
        return m_pCombo;
    }

    /// A combo box is created with the height that it has when open: what goes beyond the closed box is room for the list.
    SIZE AdjustSize(SIZE size) override
    {
        // With a font 15 high a row takes 18 pixels, so a height of 202 leaves 180 for the list
        // and shows 10 rows, while the box itself becomes 22 high. At least five rows are allowed,
        // however little room was given.
        if (size.cy > CLOSED_HEIGHT) {
            const int nRow = std::max(1, m_pCombo->fontMetrics().height() + 3);
            m_pCombo->setMaxVisibleItems(std::max(5, (size.cy - CLOSED_HEIGHT) / nRow));
        }
        return {size.cx, std::min<LONG>(size.cy, CLOSED_HEIGHT)};
    }

    CString GetText() const override { return FromQt(m_pCombo->currentText()); }
    void SetText(const char* szText) override
    {
        // In a plain list the text follows the selection, so it cannot be set.
        if (IsEditable())
            m_pCombo->setEditText(ToQt(szText));
    }

    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override
    {
        if (nMessage == WM_GETDLGCODE)
            return DLGC_WANTARROWS | (IsEditable() ? DLGC_WANTCHARS | DLGC_EDITING : 0);
        return QtControl::Process(nMessage, wParam, lParam);
    }

    ComboWidget* GetCombo() const { return m_pCombo; }
    // Any type but CBS_DROPDOWNLIST counts as editable, 0 included.
    bool IsEditable() const { return (m_Window.nStyle & CBS_TYPEMASK) != CBS_DROPDOWNLIST; }
    void Select(int i)
    {
        m_pCombo->setCurrentIndex(i);
        // Read back from Qt, which turns an index out of range into -1.
        m_nSel = m_pCombo->currentIndex();
    }
    bool IsSorted() const { return m_Window.nStyle & CBS_SORT; }

    int Insert(int i, const char* szText)
    {
        // Changing the current row overwrites the edit field, so what the user typed is saved here
        // and put back at the end.
        const QString text = IsEditable() ? m_pCombo->currentText() : QString();
        m_pCombo->insertItem(i, ToQt(szText), QVariant::fromValue<qlonglong>(0));
        // Qt selects the first item by itself
        m_pCombo->setCurrentIndex(m_nSel < 0 ? -1 : i <= m_nSel ? ++m_nSel : m_nSel);
        if (IsEditable())
            m_pCombo->setEditText(text);
        return i;
    }

    void Remove(int i)
    {
        m_pCombo->removeItem(i);
        // With row 3 selected, removing row 1 selects 2, which is the same item; removing row 3
        // itself leaves none.
        Select(i == m_nSel ? -1 : i < m_nSel ? m_nSel - 1 : m_nSel);
    }

protected:
    std::pair<int, int> FocusCodes() const override { return {CBN_SETFOCUS, CBN_KILLFOCUS}; }
    UINT ColorKind() const override { return CTLCOLOR_EDIT; }
    bool TakesCapture() const override { return false; }   // its list takes the release
    bool IsKeyTaken(UINT nKey) const override
    {
        // The range covers Page Up, Page Down, End, Home and the four arrows. Space is left out
        // for an editable box, where it is a character to type.
        return (nKey >= VK_PRIOR && nKey <= VK_DOWN) || nKey == VK_DELETE || nKey == VK_F4 || (nKey == VK_SPACE && !IsEditable());
    }
    void TypeCharacter(WPARAM nChar) override
    {
        if (nChar != VK_RETURN && nChar != VK_TAB && nChar != VK_ESCAPE)
            SendCharacter(m_pCombo, nChar);
    }

private:
    ComboWidget* m_pCombo = nullptr;
    // The selection last chosen or set, -1 for none.
    int m_nSel = -1;
};

ComboControl* FindCombo(HWND hWnd) { return FindBehaviour<ComboControl>(hWnd); }
}

void RegisterComboBox() { RegisterControlClass(CLASS_COMBOBOX, MakeBehaviour<ComboControl>); }

int AddComboText(HWND hCombo, const char* szText)
{
    ComboControl* pCombo = FindCombo(hCombo);
    if (!pCombo)
        return -1;
    int i = pCombo->GetCombo()->count();
    // Walks back from the end past greater rows, which relies on the rows being in order already.
    // Adding "b" to "a", "c" gives position 1; equal texts go behind those already there.
    while (pCombo->IsSorted() && i > 0 && _stricmp(GetComboText(hCombo, i - 1).c_str(), szText) > 0)
        --i;
    return pCombo->Insert(i, szText);
}

void ResetCombo(HWND hCombo)
{
    if (ComboControl* pCombo = FindCombo(hCombo)) {
        pCombo->GetCombo()->clear();
        // Without this m_nSel would keep the old index, and a choice of that row in the refilled
        // list would pass as no change.
        pCombo->Select(-1);
    }
}

int GetComboCount(HWND hCombo)
{
    const ComboControl* pCombo = FindCombo(hCombo);
    return pCombo ? pCombo->GetCombo()->count() : 0;
}

int GetComboSel(HWND hCombo)
{
    const ComboControl* pCombo = FindCombo(hCombo);
    return pCombo ? pCombo->GetCombo()->currentIndex() : -1;
}

int SetComboSel(HWND hCombo, int i)
{
    ComboControl* pCombo = FindCombo(hCombo);
    if (!pCombo)
        return -1;
    // An index past the end clears the selection; the answer is what is selected afterwards.
    pCombo->Select(i < GetComboCount(hCombo) ? i : -1);
    return GetComboSel(hCombo);
}

CString GetComboText(HWND hCombo, int i)
{
    const ComboControl* pCombo = FindCombo(hCombo);
    return pCombo ? FromQt(pCombo->GetCombo()->itemText(i)) : CString();
}

intptr_t GetComboData(HWND hCombo, int i)
{
    const ComboControl* pCombo = FindCombo(hCombo);
    return pCombo ? intptr_t(pCombo->GetCombo()->itemData(i).toLongLong()) : 0;
}

void SetComboData(HWND hCombo, int i, intptr_t nData)
{
    if (const ComboControl* pCombo = FindCombo(hCombo))
        pCombo->GetCombo()->setItemData(i, QVariant::fromValue<qlonglong>(nData));
}

int FindComboText(HWND hCombo, int nAfter, const char* szText, bool bExact)
{
    const int nCount = GetComboCount(hCombo);
    const size_t nLength = strlen(szText);
    for (int n = 0; n < nCount; ++n) {
        // Starts behind nAfter and wraps round, so nAfter itself comes last: with 4 rows and
        // nAfter 2 the order is 3, 0, 1, 2. In an empty list the loop does not run, so there is no
        // division by 0.
        const int i = (std::max(nAfter, -1) + 1 + n) % nCount;
        const CString strItem = GetComboText(hCombo, i);
        if (bExact ? _stricmp(strItem.c_str(), szText) == 0 : _strnicmp(strItem.c_str(), szText, nLength) == 0)
            return i;
    }
    return -1;
}

bool IsComboListShown(HWND hCombo)
{
    const ComboControl* pCombo = FindCombo(hCombo);
    return pCombo && pCombo->GetCombo()->view()->isVisible();
}

void LimitComboText(HWND hCombo, int nBytes)
{
    const ComboControl* pCombo = FindCombo(hCombo);
    // 0 lifts the limit back to Qt's default of 32767.
    if (pCombo && pCombo->IsEditable())
        pCombo->GetCombo()->lineEdit()->setMaxLength(nBytes ? nBytes : 32767);
}

void SetComboEditSel(HWND hCombo, int nStart, int nEnd)
{
    const ComboControl* pCombo = FindCombo(hCombo);
    if (!pCombo || !pCombo->IsEditable())
        return;
    QLineEdit* pEdit = pCombo->GetCombo()->lineEdit();
    // Qt wants a length, not an end: 2 to 5 selects 3 characters. For a negative end the whole
    // text length is passed, and Qt stops at the end of the text.
    pEdit->setSelection(std::max(0, nStart), nEnd < 0 ? int(pEdit->text().size()) : nEnd - nStart);
}
