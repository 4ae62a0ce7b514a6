#pragma once
#include "app.h"
#include "dialog.h"

/// Shows a document. It is created with its window's frame and deletes itself with its window.
class CView : public CWnd
{
public:
    MESSAGE_MAP;

    ~CView() override;

    virtual void OnDraw(CDC*) {}
    virtual void OnInitialUpdate() { OnUpdate(nullptr, 0, nullptr); }
    virtual void OnUpdate(CView* pSender, LPARAM lHint, CObject* pHint);
    virtual void OnActivateView(bool bActivate, CView* pActivated, CView* pDeactivated);
    CDocument* GetDocument() const { return m_pDocument; }

    bool PreCreateWindow(CREATESTRUCT& create) override;
    LRESULT WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam) override;
    bool OnCmdMsg(UINT nID, int nCode, void* pExtra) override;
    void PostNcDestroy() override { delete this; }

    // Standard printing: the view's picture on one page
    void OnFilePrint();
    void OnFilePrintPreview();

    int OnCreate(CREATESTRUCT* pCreate);
    void OnPaint();

    CDocument* m_pDocument = nullptr;

protected:
    /// Prepares the DC that OnDraw gets.
    virtual void OnPrepareDC(CDC*) {}

private:
    LRESULT OnInitialUpdateMessage(WPARAM, LPARAM);
};

/// A view larger than its window. Its bars appear when they are needed.
class CScrollView : public CView
{
public:
    MESSAGE_MAP;
    enum
    {
        MM_TEXT = 1
    };

    /// Without sizes of page and line they are a tenth and a hundredth of the whole.
    void SetScrollSizes(int nMapMode, SIZE total, SIZE page = {0, 0}, SIZE line = {0, 0});
    POINT GetScrollPosition() const { return m_Position; }
    void ScrollToPosition(POINT position);
    SIZE GetTotalSize() const { return m_Total; }
    /// Client size without the bars.
    SIZE GetVisibleSize() const;

    void OnSize(UINT nType, int cx, int cy);
    void OnHScroll(UINT nCode, int nPosition, CWnd* pBar);
    void OnVScroll(UINT nCode, int nPosition, CWnd* pBar);
    bool OnMouseWheel(UINT nFlags, int nDelta, POINT point);

protected:
    void OnPrepareDC(CDC* pDC) override;
    /// The position has changed from `old`; the base moves child windows and draws anew.
    virtual void OnScrolled(POINT old);

private:
    void UpdateBars();
    int NewPosition(UINT nCode, int nTrack, int nNow, int nPage, int nLine, int nMax) const;

    SIZE m_Total = {0, 0}, m_Page = {0, 0}, m_Line = {0, 0};
    POINT m_Position = {0, 0};
    CScrollBar m_Bars[2];   // horizontal, vertical
};

/// A view made from a dialog template.
class CFormView : public CScrollView
{
public:
    MESSAGE_MAP;

    explicit CFormView(UINT nTemplate) : m_nTemplate(nTemplate) {}

    bool PreCreateWindow(CREATESTRUCT& create) override;
    bool HasDialogKeys() const override { return true; }
    void OnInitialUpdate() override;

    int OnCreate(CREATESTRUCT* pCreate);

private:
    UINT m_nTemplate;
};

/// A view whose window is a control; its notices come reflected.
template <class Control>
class CControlView : public CView
{
public:
    const MsgMap& GetMessageMap() const override { return Map(); }
    static const MsgMap& Map()
    {
        static const MsgMap map{CView::Map, {Wm<WM_PAINT, &CWnd::OnPaint>()}};   // the control paints itself
        return map;
    }

    explicit CControlView(DWORD nControlStyle) : m_nControlStyle(nControlStyle) {}
    bool PreCreateWindow(CREATESTRUCT& create) override
    {
        create.style |= m_nControlStyle;
        return m_Control.PreCreateWindow(create);
    }

protected:
    Control& GetControl() { return m_Control.m_hWnd = m_hWnd, m_Control; }

private:
    DWORD m_nControlStyle;
    Control m_Control;
};

/// A view that is a text field, with the commands of the Edit menu.
template <class Control>
class CTextView : public CControlView<Control>
{
public:
    using Base = CControlView<Control>;
    const MsgMap& GetMessageMap() const override { return Map(); }
    static const MsgMap& Map()
    {
        static const MsgMap map{Base::Map,
                                {::Command<&CTextView::OnUndo>(ID_EDIT_UNDO), ::Command<&CTextView::OnRedo>(ID_EDIT_REDO),
                                 ::Command<&CTextView::OnCut>(ID_EDIT_CUT), ::Command<&CTextView::OnCopy>(ID_EDIT_COPY),
                                 ::Command<&CTextView::OnPaste>(ID_EDIT_PASTE), ::Update<&CTextView::OnUpdateUndo>(ID_EDIT_UNDO),
                                 ::Update<&CTextView::OnUpdateRedo>(ID_EDIT_REDO)}};
        return map;
    }

    CTextView() : Base(ES_MULTILINE | ES_WANTRETURN | ES_AUTOVSCROLL) {}
    Control& GetEditCtrl() { return this->GetControl(); }

private:
    void OnUndo() { GetEditCtrl().Undo(); }
    void OnRedo() { GetEditCtrl().Redo(); }
    void OnCut() { GetEditCtrl().Cut(); }
    void OnCopy() { GetEditCtrl().Copy(); }
    void OnPaste() { GetEditCtrl().Paste(); }
    void OnUpdateUndo(CCmdUI* pUI) { pUI->Enable(GetEditCtrl().CanUndo()); }
    void OnUpdateRedo(CCmdUI* pUI) { pUI->Enable(GetEditCtrl().CanRedo()); }
};

class CEditView : public CTextView<CEdit>
{};

class CRichEditView : public CTextView<CRichEditCtrl>
{
public:
    CRichEditCtrl& GetRichEditCtrl() { return GetControl(); }
};

class CTreeView : public CControlView<CTreeCtrl>
{
public:
    CTreeView() : CControlView(TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT) {}
    CTreeCtrl& GetTreeCtrl() { return GetControl(); }
};

class CListView : public CControlView<CListCtrl>
{
public:
    CListView() : CControlView(LVS_REPORT) {}
    CListCtrl& GetListCtrl() { return GetControl(); }
};
