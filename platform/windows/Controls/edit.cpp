/*
 * Puts the Win32 edit and rich edit on top of Qt's line edit and plain text edit. The functions at
 * the end find the EditControl behind a handle and translate between the caller's byte positions
 * and Qt's character positions, where a line end may count as one or two bytes. Signals of the Qt
 * widgets come back to the owner as EN_ notifications, after which the control may be gone. The
 * byte limit is kept by a validator in one-line edits and by HasRoom in the others.
 */
#include "qtcontrol.h"

#include <QAbstractTextDocumentLayout>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QPlainTextEdit>
#include <QTextBlock>
#include <QValidator>
#include <algorithm>

namespace {

/// Bytes of a character in the program's text.
int CharSize(const QString& text, int i, int nLineEnd)
{
    const QChar c = text[i];
    if (c == '\n')
        return nLineEnd;
    // A surrogate pair is counted in full at its high half and as 0 at its low half, so a sum over
    // both is right.
    if (c.unicode() < 128 || c.isLowSurrogate())
        return c.isLowSurrogate() ? 0 : 1;
    // Both halves of a pair are converted together, because half a pair is no character that could
    // be encoded.
    return int(FromQt(c.isHighSurrogate() ? text.mid(i, 2) : QString(c)).size());
}

// Byte offset of a character position; counting stops at the end of the text. With "\r\n" as line
// end, position 2 in "a\nb" gives 1 + 2 = 3.
int ToBytes(const QString& text, int nChars, int nLineEnd)
{
    int nBytes = 0;
    for (int i = 0; i < nChars && i < text.size(); ++i)
        nBytes += CharSize(text, i, nLineEnd);
    return nBytes;
}

// The way back from ToBytes. An offset inside a character gives that character's start, and one
// past the end gives the text's length. In "a\nb" with "\r\n", offset 3 gives position 2, but
// offset 2 falls between '\r' and '\n' and gives 1.
int ToChars(const QString& text, int nBytes, int nLineEnd)
{
    int i = 0;
    for (int nAt = 0; i < text.size(); ++i) {
        nAt += CharSize(text, i, nLineEnd);
        if (nAt > nBytes)
            break;
    }
    return i;
}

/// What all edits can do; positions here are Qt's.
class EditControl : public QtControl
{
public:
    using QtControl::QtControl;

    virtual QString GetQtText() const = 0;
    // The selection runs from nStart to nEnd; equal values just place the cursor.
    virtual void SetQtSel(int nStart, int nEnd) = 0;
    virtual std::pair<int, int> GetQtSel() const = 0;
    virtual void Insert(const QString& text) = 0;
    virtual void SetReadOnly(bool bReadOnly) = 0;
    virtual bool CanUndo() const = 0;
    virtual bool CanRedo() const = 0;
    virtual void Undo() = 0;
    virtual void Redo() = 0;
    virtual void EmptyUndo() {}
    virtual void Cut() = 0;
    virtual void Copy() = 0;
    virtual void Paste() = 0;

    void SetColors(COLORREF nText, COLORREF nGround)
    {
        QPalette colors = GetWidget()->palette();
        colors.setColor(QPalette::Text, ToColor(nText));
        colors.setColor(QPalette::Base, ToColor(nGround));
        GetWidget()->setPalette(colors);
    }

    const char* GetLineEnd() const { return m_szLineEnd; }
    int LineEndSize() const { return int(strlen(m_szLineEnd)); }
    int m_nLimit = 0;   // bytes; 0: none

    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override
    {
        if (nMessage == WM_GETDLGCODE) {
            const DWORD nStyle = m_Window.nStyle;
            return DLGC_WANTARROWS | DLGC_WANTCHARS | DLGC_EDITING | (nStyle & ES_MULTILINE ? 0 : DLGC_TEXT) |
                   (nStyle & ES_WANTRETURN ? DLGC_WANTRETURN : 0);
        }
        if (nMessage == WM_CONTEXTMENU) {
            // An lParam of -1 means that the menu was asked for by keyboard and there is no mouse
            // position, so it opens at the centre.
            const QPoint at =
                lParam == -1 ? GetWidget()->mapToGlobal(GetWidget()->rect().center()) : QPoint(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
            QContextMenuEvent event(QContextMenuEvent::Mouse, GetWidget()->mapFromGlobal(at), at);
            Replay(GetMenuWidget(), &event);
            return 0;
        }
        if (nMessage == WM_KEYDOWN && wParam == 'Y' && GetKeyState(VK_CONTROL) < 0) {   // Qt has another key for it
            RedoEdit(GetHandle());
            return 0;
        }
        return QtControl::Process(nMessage, wParam, lParam);
    }

protected:
    std::pair<int, int> FocusCodes() const override { return {EN_SETFOCUS, EN_KILLFOCUS}; }
    // Read-only edits ask for their colours as statics do, which is the rule in Windows; the
    // fallback in ApplyColors follows the same split.
    UINT ColorKind() const override { return m_Window.nStyle & ES_READONLY ? CTLCOLOR_STATIC : CTLCOLOR_EDIT; }
    void ApplyColors(const CBrush* pGround, COLORREF nText) override
    {
        SetColors(nText, pGround ? pGround->m_nColor : GetSysColor(m_Window.nStyle & ES_READONLY ? COLOR_BTNFACE : COLOR_WINDOW));
    }
    // VK_PRIOR to VK_DOWN covers Page Up, Page Down, End, Home and the four arrows.
    bool IsKeyTaken(UINT nKey) const override { return (nKey >= VK_PRIOR && nKey <= VK_DOWN) || nKey == VK_INSERT || nKey == VK_DELETE; }
    // Receiver of the replayed menu event. TextControl answers with its viewport, as a Qt scroll
    // area gets such events there.
    virtual QWidget* GetMenuWidget() const { return GetWidget(); }

    /// Room for a typed character?
    bool HasRoom(const QString& typed) const
    {
        if (!m_nLimit)
            return true;
        const QString text = GetQtText();
        const auto [nStart, nEnd] = GetQtSel();
        // Typing replaces the selection, so its bytes don't count. With a limit of 10, a full text
        // and 3 bytes selected, 7 are kept and 2 more fit.
        const int nKept =
            ToBytes(text, int(text.size()), LineEndSize()) - ToBytes(text.mid(nStart, nEnd - nStart), nEnd - nStart, LineEndSize());
        return nKept + ToBytes(typed, int(typed.size()), LineEndSize()) <= m_nLimit;
    }

    void NotifyChange()
    {
        // The owner may destroy the control while it handles EN_UPDATE; EN_CHANGE is then left
        // out.
        Notify(EN_UPDATE);
        if (IsAlive())
            Notify(EN_CHANGE);
    }

    /// What the user typed or pasted is more than the edit takes.
    void TellRefusal() const
    {
        // The limit is in bytes and a Korean letter is reckoned at two, so a limit of 10 is told
        // as 10 letters or 5 Korean ones.
        const CString strLimit = std::to_string(m_nLimit), strKorean = std::to_string(m_nLimit / 2);
        RECT client;
        GetClientRect(GetHandle(), &client);
        ShowRefusal(GetHandle(), client, "There is room for " + strLimit + " letters, or " + strKorean + " Korean ones.");
    }

    // Qt keeps a lone '\n' in the text; this is the line end that callers get and that offsets and
    // limits count. Show may change it for a rich edit.
    const char* m_szLineEnd = "\r\n";
};

// One line

class LineWidget : public QLineEdit
{
public:
    LineWidget(QWidget* pParent, const DWORD& nStyle) : QLineEdit(pParent), m_nStyle(nStyle) {}

    /// The selected text stays when the clipboard holds something else than text.
    void PasteText()
    {
        if (!isReadOnly() && !QApplication::clipboard()->text().isEmpty())
            paste();
    }

protected:
    void keyPressEvent(QKeyEvent* pEvent) override
    {
        // Takes the key before Qt does, so that Ctrl+V keeps to the same rule as PasteEdit.
        if (pEvent->matches(QKeySequence::Paste))
            return PasteText();
        QLineEdit::keyPressEvent(pEvent);
    }

    void resizeEvent(QResizeEvent* pEvent) override
    {
        // a low edit has no room for Qt's frame and margins
        const bool bLow = height() < 22;
        // True just when the frame is wrong for the height: low with a frame, or high without one.
        // At height 20 with a frame both sides are true, so the frame goes and the left margin
        // becomes 1; the next resize at that height changes nothing.
        if (bLow == hasFrame()) {
            setFrame(!bLow);
            setTextMargins(bLow ? 1 : 0, 0, 0, 0);
        }
        QLineEdit::resizeEvent(pEvent);
    }

    void paintEvent(QPaintEvent* pEvent) override
    {
        QLineEdit::paintEvent(pEvent);
        if (!hasFrame() && m_nStyle & WS_BORDER) {
            QPainter painter(this);
            painter.setPen(ToColor(GetSysColor(COLOR_BTNSHADOW)));
            // A one-pixel pen draws the right and bottom lines just outside the rectangle's size,
            // so it is made one smaller to stay visible.
            painter.drawRect(rect().adjusted(0, 0, -1, -1));
        }
    }

private:
    // Refers to the window's own style, so painting sees later changes; the window must outlive
    // the widget.
    const DWORD& m_nStyle;
};

// Edit of one line. With ES_LABEL it serves as a label editor, which reports its end to the parent
// window.
class LineControl : public EditControl
{
public:
    using EditControl::EditControl;

    QWidget* MakeWidget(QWidget* pParent) override
    {
        m_pEdit = new LineWidget(pParent, m_Window.nStyle);
        // The text is set before textChanged is connected, so creation sends no EN_CHANGE.
        m_pEdit->setText(ToQt(m_Window.text));
        m_pEdit->setCursorPosition(0);
        // The widget becomes the validator's parent and deletes it. Rules reads m_pEdit in its
        // constructor, so the widget must be assigned by now.
        m_pEdit->setValidator(new Rules(*this));
        m_pEdit->setEchoMode(m_Window.nStyle & ES_PASSWORD ? QLineEdit::Password : QLineEdit::Normal);
        m_Window.pWidget = m_pEdit;   // a read-only one takes its colours at once
        StyleChanged();
        QObject::connect(m_pEdit, &QLineEdit::textChanged, m_pEdit, [this] { NotifyChange(); });
        // Qt reports each refused input, but just a full edit is explained to the user. A letter
        // in an ES_NUMBER edit with room left is dropped silently. m_bTooLong holds the result of
        // the check that caused the signal.
        QObject::connect(m_pEdit, &QLineEdit::inputRejected, m_pEdit, [this] {
            if (m_bTooLong)
                TellRefusal();
        });
        return m_pEdit;
    }

    void StyleChanged() override
    {
        const DWORD nStyle = m_Window.nStyle;
        // ES_RIGHT wins when ES_CENTER is set too.
        m_pEdit->setAlignment((nStyle & ES_RIGHT    ? Qt::AlignRight
                               : nStyle & ES_CENTER ? Qt::AlignHCenter
                                                    : Qt::AlignLeft) |
                              Qt::AlignVCenter);
        m_pEdit->setReadOnly(nStyle & ES_READONLY);
        if (nStyle & ES_READONLY)
            SetColors(GetSysColor(COLOR_WINDOWTEXT), GetSysColor(COLOR_BTNFACE));
    }

    LRESULT Process(UINT nMessage, WPARAM wParam, LPARAM lParam) override
    {
        // Return, Escape or loss of focus ends label editing. The parent gets 1 for Escape and 0
        // for the other two, and may destroy the edit meanwhile, so the answer is returned without
        // touching a member again.
        if (m_Window.nStyle & ES_LABEL) {
            const bool bKey = nMessage == WM_KEYDOWN && (wParam == VK_RETURN || wParam == VK_ESCAPE);
            if (nMessage == WM_GETDLGCODE)
                return DLGC_WANTALLKEYS | DLGC_WANTCHARS | DLGC_EDITING;
            if (bKey || nMessage == WM_KILLFOCUS)
                return SendMessage(GetParent(GetHandle()), WM_ENDLABEL, bKey && wParam == VK_ESCAPE, 0);
        }
        // An arrow key steps the spin control first; when StepSpinOf answers false it goes on as a
        // normal key.
        if (nMessage == WM_KEYDOWN && (wParam == VK_UP || wParam == VK_DOWN) && StepSpinOf(GetHandle(), wParam == VK_UP ? 1 : -1))
            return 0;
        // Gaining focus arms the selection of a number and a key disarms it, so a click after
        // typing just places the cursor.
        if (nMessage == WM_SETFOCUS || nMessage == WM_KEYDOWN)
            m_bEntered = nMessage == WM_SETFOCUS;
        const LRESULT nResult = EditControl::Process(nMessage, wParam, lParam);
        // The exchange runs only when the button goes up and uses up the flag, so a second click
        // leaves the number unselected. Text that the user selected by dragging is kept as well.
        const bool bClicked = nMessage == WM_LBUTTONUP && std::exchange(m_bEntered, false);
        if (IsAlive() && ((bClicked && !m_pEdit->hasSelectedText()) || nMessage == WM_LBUTTONDBLCLK))
            SelectNumber();   // a double click alone leaves out its sign
        return nResult;
    }

    CString GetText() const override { return FromQt(m_pEdit->text()); }
    void SetText(const char* szText) override
    {
        const NestedCall nested;
        const QString text = ToQt(szText);
        // Qt emits no textChanged for equal text, so the owner is told by hand and gets its
        // notifications either way.
        if (text == m_pEdit->text())
            NotifyChange();
        else
            m_pEdit->setText(text);
        // The notification may have destroyed the control, and setText left the cursor at the end.
        if (IsAlive())
            m_pEdit->setCursorPosition(0);
    }

    QString GetQtText() const override { return m_pEdit->text(); }
    void SetQtSel(int nStart, int nEnd) override
    {
        m_pEdit->deselect();
        if (nStart == nEnd)
            m_pEdit->setCursorPosition(nStart);
        else
            m_pEdit->setSelection(nStart, nEnd - nStart);
    }
    std::pair<int, int> GetQtSel() const override
    {
        // Without a selection Qt gives no usable start, so the cursor position stands for both
        // ends.
        const int nAt = m_pEdit->cursorPosition();
        return m_pEdit->hasSelectedText() ? std::pair(m_pEdit->selectionStart(), m_pEdit->selectionEnd()) : std::pair(nAt, nAt);
    }
    void Insert(const QString& text) override { m_pEdit->insert(text); }
    void SetReadOnly(bool bReadOnly) override
    {
        // The style bit must follow, since ColorKind and ApplyColors read it when colours are next
        // chosen.
        m_Window.nStyle = bReadOnly ? m_Window.nStyle | ES_READONLY : m_Window.nStyle & ~ES_READONLY;
        m_pEdit->setReadOnly(bReadOnly);
        SetColors(GetSysColor(COLOR_WINDOWTEXT), GetSysColor(bReadOnly ? COLOR_BTNFACE : COLOR_WINDOW));
    }
    bool CanUndo() const override { return m_pEdit->isUndoAvailable(); }
    bool CanRedo() const override { return m_pEdit->isRedoAvailable(); }
    void Undo() override { m_pEdit->undo(); }
    void Redo() override { m_pEdit->redo(); }
    void EmptyUndo() override
    {
        // setText moves the cursor to the end, so its place is kept and put back.
        const int nAt = m_pEdit->cursorPosition();
        m_pEdit->setText(m_pEdit->text());   // forgets what was typed
        m_pEdit->setCursorPosition(nAt);
    }
    void Cut() override { m_pEdit->cut(); }
    void Copy() override { m_pEdit->copy(); }
    void Paste() override { m_pEdit->PasteText(); }

protected:
    void TypeCharacter(WPARAM nChar) override
    {
        // These three keys have no character to enter in a single line.
        if (nChar != VK_RETURN && nChar != VK_TAB && nChar != VK_ESCAPE)
            SendCharacter(m_pEdit, nChar);
    }

private:
    /// The first click into a number takes all of it, so that typing replaces it.
    void SelectNumber()
    {
        bool bNumber = false;
        m_pEdit->text().toDouble(&bNumber);
        if (bNumber)
            m_pEdit->selectAll();
    }

    /// What a user may type or paste: the style's letters, up to the limit.
    class Rules : public QValidator
    {
    public:
        explicit Rules(LineControl& edit) : QValidator(edit.m_pEdit), m_Edit(edit) {}

        // Qt passes the whole text as it would be after the change, so no selection has to be
        // subtracted as in HasRoom. Invalid makes Qt drop the change entirely: a paste that is too
        // long is refused in full, while TextWidget shortens it.
        State validate(QString& text, int&) const override
        {
            const DWORD nStyle = m_Edit.m_Window.nStyle;
            // Rewrites Qt's text in place, so "ab" is entered as "AB"; the size below is that of
            // the converted text.
            if (nStyle & ES_UPPERCASE)
                text = text.toUpper();
            if (nStyle & ES_LOWERCASE)
                text = text.toLower();
            // True for empty text too, so a number edit can be cleared.
            const bool bDigits = std::all_of(text.begin(), text.end(), [](QChar c) { return c >= '0' && c <= '9'; });
            m_Edit.m_bTooLong = m_Edit.m_nLimit && int(FromQt(text).size()) > m_Edit.m_nLimit;
            return !m_Edit.m_bTooLong && (bDigits || !(nStyle & ES_NUMBER)) ? Acceptable : Invalid;
        }

    private:
        LineControl& m_Edit;
    };

    LineWidget* m_pEdit = nullptr;
    bool m_bEntered = false;   // since then no click and no key
    bool m_bTooLong = false;   // what was checked last
};

// Several lines

class TextWidget : public QPlainTextEdit
{
public:
    // The widget doesn't know the limit or the line end; it asks the control through these
    // functions, which must stay callable as long as the widget lives.
    TextWidget(QWidget* pParent, std::function<bool(const QString&)> hasRoom, std::function<void()> tellRefusal)
        : QPlainTextEdit(pParent), m_HasRoom(std::move(hasRoom)), m_TellRefusal(std::move(tellRefusal))
    {}

    using QPlainTextEdit::blockBoundingGeometry;
    using QPlainTextEdit::contentOffset;

protected:
    void mousePressEvent(QMouseEvent* pEvent) override
    {
        // a press on the selection would start a drag of Qt's, which runs a loop of its own
        if (pEvent->button() == Qt::LeftButton && textCursor().hasSelection() && !(pEvent->modifiers() & Qt::ShiftModifier))
            setTextCursor(cursorForPosition(pEvent->position().toPoint()));
        QPlainTextEdit::mousePressEvent(pEvent);
    }

    void insertFromMimeData(const QMimeData* pData) override
    {
        QString text = pData->text();
        if (text.isEmpty())
            return;   // the selected text stays
        if (!m_HasRoom(text))
            m_TellRefusal();
        // Takes characters off the end until the rest fits: with room for 2 bytes, "abcd" is
        // pasted as "ab". The user has already been told.
        while (!text.isEmpty() && !m_HasRoom(text))
            text.chop(1);
        textCursor().insertText(text);
        ensureCursorVisible();
    }

private:
    std::function<bool(const QString&)> m_HasRoom;
    std::function<void()> m_TellRefusal;
};

// Edit of several lines, plain or rich. m_bRich turns off wrapping, lets the text choose its line
// end, and adds EN_SELCHANGE and an EN_CHANGE after SetText.
class TextControl : public EditControl
{
public:
    TextControl(Window& window, bool bRich) : EditControl(window), m_bRich(bRich) {}

    QWidget* MakeWidget(QWidget* pParent) override
    {
        m_pEdit = new TextWidget(
            pParent, [this](const QString& text) { return HasRoom(text); }, [this] { TellRefusal(); });
        // A plain edit wraps at its width unless the style asks for horizontal scrolling.
        const bool bWrap = !m_bRich && !(m_Window.nStyle & (ES_AUTOHSCROLL | WS_HSCROLL));
        m_pEdit->setLineWrapMode(bWrap ? QPlainTextEdit::WidgetWidth : QPlainTextEdit::NoWrap);
        m_pEdit->setReadOnly(m_Window.nStyle & ES_READONLY);
        Show(m_Window.text.c_str());
        QObject::connect(m_pEdit, &QPlainTextEdit::textChanged, m_pEdit, [this] {
            if (!m_bSilent)
                NotifyChange();
        });
        if (m_bRich) {
            // A cursor move without a selection raises just the second signal, while other changes
            // can raise both; NotifySelection drops the repeats.
            QObject::connect(m_pEdit, &QPlainTextEdit::selectionChanged, m_pEdit, [this] { NotifySelection(); });
            QObject::connect(m_pEdit, &QPlainTextEdit::cursorPositionChanged, m_pEdit, [this] { NotifySelection(); });
        }
        return m_pEdit;
    }

    CString GetText() const override
    {
        QString text = m_pEdit->toPlainText();
        return FromQt(text.replace('\n', m_szLineEnd));
    }

    void SetText(const char* szText) override
    {
        const NestedCall nested;
        // Show is silent, so a plain edit tells its owner nothing here, as in Windows, and a rich
        // one gets a single notification by hand.
        Show(szText);
        if (m_bRich)
            NotifyChange();
    }

    QString GetQtText() const override { return m_pEdit->toPlainText(); }
    void SetQtSel(int nStart, int nEnd) override
    {
        QTextCursor cursor = m_pEdit->textCursor();
        // The first call sets the anchor and the second pulls the cursor away from it, so the
        // cursor ends up at nEnd.
        cursor.setPosition(nStart);
        cursor.setPosition(nEnd, QTextCursor::KeepAnchor);
        m_pEdit->setTextCursor(cursor);
    }
    std::pair<int, int> GetQtSel() const override
    {
        const QTextCursor cursor = m_pEdit->textCursor();
        return {cursor.selectionStart(), cursor.selectionEnd()};
    }
    // Line ends must be a lone '\n' inside the document, or the '\r' would shift the offsets.
    void Insert(const QString& text) override { m_pEdit->textCursor().insertText(QString(text).replace("\r\n", "\n")); }
    void SetReadOnly(bool bReadOnly) override { m_pEdit->setReadOnly(bReadOnly); }
    bool CanUndo() const override { return m_pEdit->document()->isUndoAvailable(); }
    bool CanRedo() const override { return m_pEdit->document()->isRedoAvailable(); }
    void Undo() override { m_pEdit->undo(); }
    void Redo() override { m_pEdit->redo(); }
    // Clears the stacks directly, so text, cursor and selection stay as they are.
    void EmptyUndo() override { m_pEdit->document()->clearUndoRedoStacks(); }
    void Cut() override { m_pEdit->cut(); }
    void Copy() override { m_pEdit->copy(); }
    void Paste() override { m_pEdit->paste(); }
    TextWidget* GetEdit() const { return m_pEdit; }

protected:
    void TypeCharacter(WPARAM nChar) override
    {
        if (nChar == VK_ESCAPE)
            return;
        // Control characters such as Backspace pass without the check, so a full edit can still be
        // shortened. Return counts as a whole line end, 2 bytes with "\r\n".
        if ((nChar >= 32 || nChar == VK_RETURN || nChar == VK_TAB) && !HasRoom(nChar == VK_RETURN ? "\n" : ToQt(GetCharText(nChar)))) {
            TellRefusal();
            Notify(EN_MAXTEXT);
        } else {
            SendCharacter(m_pEdit, nChar);
        }
    }
    QWidget* GetMenuWidget() const override { return m_pEdit->viewport(); }

private:
    /// The first line end decides for all, so that a file keeps its bytes.
    void Show(const char* szText)
    {
        // "a\r\nb" gives "\r\n" and "a\nb" gives "\n". Text without a line end keeps the previous
        // choice, and a plain edit stays with "\r\n". The test against szText guards a '\n' at the
        // very start.
        const char* pEnd = strchr(szText, '\n');
        if (m_bRich && pEnd)
            m_szLineEnd = pEnd > szText && pEnd[-1] == '\r' ? "\r\n" : "\n";
        // Keeps the signals raised by setPlainText from reaching the owner as if the user had
        // typed.
        m_bSilent = true;
        m_pEdit->setPlainText(ToQt(szText).replace("\r\n", "\n"));
        m_bSilent = false;
    }

    void NotifySelection()
    {
        const auto selection = GetQtSel();
        // The flag is tested first, so a silent change doesn't touch m_Selection, which remains
        // the last selection the owner was told of.
        if (!m_bSilent && std::exchange(m_Selection, selection) != selection)
            Notify(EN_SELCHANGE);
    }

    TextWidget* m_pEdit = nullptr;
    const bool m_bRich;
    bool m_bSilent = false;
    std::pair<int, int> m_Selection;
};

std::unique_ptr<Behaviour> MakeEdit(Window& window)
{
    if (window.nStyle & ES_MULTILINE)
        return std::make_unique<TextControl>(window, false);
    return std::make_unique<LineControl>(window);
}

std::unique_ptr<Behaviour> MakeRichEdit(Window& window)
{
    // Written into the window's style, where WM_GETDLGCODE finds it later.
    window.nStyle |= ES_MULTILINE | ES_WANTRETURN;
    return std::make_unique<TextControl>(window, true);
}

// A line past the last one gives an empty string.
QString LineOf(const QString& text, int nLine) { return text.section('\n', nLine, nLine); }
}

void RegisterEdit()
{
    // CS_DBLCLKS is needed for WM_LBUTTONDBLCLK, on which LineControl selects numbers.
    RegisterControlClass(CLASS_EDIT, MakeEdit, CS_DBLCLKS, IDC_IBEAM);
    RegisterControlClass(CLASS_RICHEDIT, MakeRichEdit, CS_DBLCLKS, IDC_IBEAM);
}

// A negative limit becomes 0, which means none. Text already in the edit isn't cut.
void LimitEditText(HWND hEdit, int nBytes)
{
    if (EditControl* pEdit = FindBehaviour<EditControl>(hEdit))
        pEdit->m_nLimit = std::max(0, nBytes);
}

void SetEditSel(HWND hEdit, int nStart, int nEnd)
{
    EditControl* pEdit = FindBehaviour<EditControl>(hEdit);
    if (!pEdit)
        return;
    const NestedCall nested;
    const QString text = pEdit->GetQtText();
    // A negative start drops the selection and leaves the cursor at its end.
    if (nStart < 0) {
        const int nAt = pEdit->GetQtSel().second;
        pEdit->SetQtSel(nAt, nAt);
        return;
    }
    // A negative end means the end of the text, so 0 and -1 select everything.
    const int nLast = nEnd < 0 ? int(text.size()) : ToChars(text, nEnd, pEdit->LineEndSize());
    pEdit->SetQtSel(ToChars(text, nStart, pEdit->LineEndSize()), nLast);
}

void GetEditSel(HWND hEdit, int* pStart, int* pEnd)
{
    *pStart = *pEnd = 0;
    if (const EditControl* pEdit = FindBehaviour<EditControl>(hEdit)) {
        const QString text = pEdit->GetQtText();
        const auto [nStart, nEnd] = pEdit->GetQtSel();
        *pStart = ToBytes(text, nStart, pEdit->LineEndSize());
        *pEnd = ToBytes(text, nEnd, pEdit->LineEndSize());
    }
}

// Replaces the selection, or inserts at the cursor. In a one-line edit the validator still judges
// the result; an edit of several lines takes the text without asking HasRoom. Without bCanUndo the
// whole undo history goes, not just this step.
void ReplaceEditSel(HWND hEdit, const char* szText, bool bCanUndo)
{
    if (EditControl* pEdit = FindBehaviour<EditControl>(hEdit)) {
        const NestedCall nested;
        pEdit->Insert(ToQt(szText));
        if (!bCanUndo)
            pEdit->EmptyUndo();
    }
}

CString GetEditSelText(HWND hEdit)
{
    const EditControl* pEdit = FindBehaviour<EditControl>(hEdit);
    if (!pEdit)
        return CString();
    const auto [nStart, nEnd] = pEdit->GetQtSel();
    // Puts back the control's own line end, so the result matches the same range of GetText.
    return FromQt(pEdit->GetQtText().mid(nStart, nEnd - nStart).replace('\n', pEdit->GetLineEnd()));
}

void SetEditReadOnly(HWND hEdit, bool bReadOnly)
{
    if (EditControl* pEdit = FindBehaviour<EditControl>(hEdit))
        pEdit->SetReadOnly(bReadOnly);
}

int GetEditLineCount(HWND hEdit)
{
    const EditControl* pEdit = FindBehaviour<EditControl>(hEdit);
    // Counts line ends, not wrapped rows; empty text is one line.
    return pEdit ? int(pEdit->GetQtText().count('\n')) + 1 : 0;
}

CString GetEditLine(HWND hEdit, int nLine)
{
    const EditControl* pEdit = FindBehaviour<EditControl>(hEdit);
    return pEdit && nLine >= 0 ? FromQt(LineOf(pEdit->GetQtText(), nLine)) : CString();
}

int GetEditLineFromChar(HWND hEdit, int nPosition)
{
    const EditControl* pEdit = FindBehaviour<EditControl>(hEdit);
    if (!pEdit)
        return 0;
    const QString text = pEdit->GetQtText();
    const int nAt = nPosition < 0 ? pEdit->GetQtSel().first : ToChars(text, nPosition, pEdit->LineEndSize());
    return int(text.left(nAt).count('\n'));
}

bool CanUndoEdit(HWND hEdit)
{
    const EditControl* pEdit = FindBehaviour<EditControl>(hEdit);
    return pEdit && pEdit->CanUndo();
}

bool CanRedoEdit(HWND hEdit)
{
    const EditControl* pEdit = FindBehaviour<EditControl>(hEdit);
    return pEdit && pEdit->CanRedo();
}

/// Changes the text by a member that may notify.
static void Change(HWND hEdit, void (EditControl::*pfn)())
{
    if (EditControl* pEdit = FindBehaviour<EditControl>(hEdit)) {
        const NestedCall nested;
        (pEdit->*pfn)();
    }
}

// The calls through these member pointers are virtual, so they reach the override of the actual
// control.
void UndoEdit(HWND hEdit) { Change(hEdit, &EditControl::Undo); }
void RedoEdit(HWND hEdit) { Change(hEdit, &EditControl::Redo); }
void EmptyEditUndo(HWND hEdit) { Change(hEdit, &EditControl::EmptyUndo); }
void CutEdit(HWND hEdit) { Change(hEdit, &EditControl::Cut); }
void CopyEdit(HWND hEdit) { Change(hEdit, &EditControl::Copy); }
void PasteEdit(HWND hEdit) { Change(hEdit, &EditControl::Paste); }
void ClearEdit(HWND hEdit) { ReplaceEditSel(hEdit, ""); }

void SetEditColors(HWND hEdit, COLORREF nText, COLORREF nGround)
{
    if (EditControl* pEdit = FindBehaviour<EditControl>(hEdit))
        pEdit->SetColors(nText, nGround);
}

void SetRichEditTabs(HWND hEdit, int nPixels)
{
    // Looks for a TextControl, so one-line edits are left alone, while a plain edit of several
    // lines is accepted.
    if (const TextControl* pEdit = FindBehaviour<TextControl>(hEdit))
        pEdit->GetEdit()->setTabStopDistance(nPixels);
}

int FindEditText(HWND hEdit, const char* szText, int nFrom, bool bMatchCase)
{
    const EditControl* pEdit = FindBehaviour<EditControl>(hEdit);
    if (!pEdit)
        return -1;
    const QString text = pEdit->GetQtText();
    // The sought text is brought to Qt's line ends, and the hit goes back to bytes. In "a\r\nb",
    // "b" is found at position 2 and reported as 3.
    const qsizetype nAt = text.indexOf(ToQt(szText).replace("\r\n", "\n"), ToChars(text, nFrom, pEdit->LineEndSize()),
                                       bMatchCase ? Qt::CaseSensitive : Qt::CaseInsensitive);
    return nAt < 0 ? -1 : ToBytes(text, int(nAt), pEdit->LineEndSize());
}
