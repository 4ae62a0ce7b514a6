/*
 * Shows a frame's commands as Qt menus and tool bars and posts each choice back to the frame as
 * WM_COMMAND. Popups are filled whenever they are about to open, while visible tool bars are
 * refreshed by UpdateBars; both ask the frame for the state of their commands. Bars are known by
 * their resource number, which also names them in the saved settings, so they must be added before
 * LoadState can restore them. Before a command or a close goes through, the frame commits text
 * that is still being typed.
 */
#include "toolframe.h"
#include "arrangement.h"
#include "commandicons.h"
#include "docking.h"
#include "propertygrid.h"
#include "qttext.h"
#include "qtwindow.h"
#include <QMenuBar>
#include <QStatusTipEvent>
#include <QToolBar>
#include <QToolButton>
#include <algorithm>
#include <map>

QIcon GetCommandIcon(UINT nID)
{
    // A strip is loaded when the first icon is wanted from it and kept until the program ends; one
    // that is still empty is tried again at the next request.
    static std::map<UINT, CImageList> strips;
    for (const ToolBarRes& bar : g_Resources.toolbars) {
        int nImage = 0;
        for (const UINT nCommand : bar.commands) {
            if (nCommand && nCommand == nID && bar.nImages) {
                CImageList& images = strips[bar.nImages];
                if (!images.GetImageCount())
                    images.Create(bar.nImages);
                return GetImageIcon(images, nImage);
            }
            // Separators have no picture in the strip, so only commands advance the index: in {10,
            // 0, 20} the command 20 has image 1.
            nImage += nCommand != 0;
        }
    }
    return {};
}

/// The first line of a command's text is for the status line, the second for the tooltip.
static CString GetTextPart(UINT nID, int nPart)
{
    const CString strText = HasText(nID) ? LoadText(nID) : "";
    // "Open a file\nOpen" gives "Open a file" as part 0 and "Open" as part 1. Without a line break
    // the whole text is part 0 and part 1 is empty.
    const size_t nCut = strText.find('\n');
    if (nPart == 0)
        return strText.substr(0, nCut);
    return nCut == CString::npos ? "" : strText.substr(nCut + 1);
}

QString GetCommandTip(UINT nID) { return ToQt(GetTextPart(nID, 1)); }

CString GetCommandStatus(UINT nID) { return GetTextPart(nID, 0); }

CString GetCommandCaption(const CMenu& menu, UINT nID)
{
    CString strText = menu.GetMenuString(nID);
    // Cuts off the shortcut: "&Open\tCtrl+O" becomes "&Open", and the next line makes it "Open".
    // Without a tab, find returns npos, the largest value, and the text keeps its length.
    strText.resize(std::min(strText.size(), strText.find('\t')));
    std::erase(strText, '&');
    return strText.empty() ? GetTextPart(nID, 1) : strText;
}

static void ShowState(QAction* pAction, const CCmdUI& ui)
{
    pAction->setEnabled(ui.m_bEnabled);
    // An action that was once checkable stays so, and a later answer without a check must still
    // clear its mark.
    if (ui.m_bSwitch || pAction->isCheckable()) {
        pAction->setCheckable(true);
        pAction->setChecked(ui.m_nCheck != 0);
    }
    if (ui.m_strText)
        pAction->setText(ToQt(*ui.m_strText));
}

// Posted rather than sent, so the command runs from the message loop after Qt has left the menu's
// or button's handler. A command may therefore open a dialog or rebuild the bar it came from.
static void PostCommand(const CWnd* pFrame, UINT nID) { ::PostMessage(pFrame->m_hWnd, WM_COMMAND, nID, 0); }

struct CToolBar::Button
{
    UINT nID = 0;
    // The Qt bar is its parent and deletes it at the end; code that drops a button earlier has to
    // delete the action itself.
    QAction* pAction = nullptr;
    std::unique_ptr<CWnd> pControl;   // shown in place of the button
    bool bCaption = false;
};

CToolBar::CToolBar(CToolFrame* pFrame, UINT nID, const char* szTitle)
    : m_pFrame(pFrame), m_nID(nID), m_strTitle(szTitle), m_pBar(new QToolBar(ToQt(szTitle), GetFrameWidget(pFrame->m_hWnd)))
{
    // Qt's saveState and restoreState recognise a bar by its object name, so this must be unique
    // in the frame and the same at each start.
    m_pBar->setObjectName("bar" + QString::number(nID));
    m_pBar->setIconSize({m_nButtonSize, m_nButtonSize});
}

// Stands here because the header only declares Button, and unique_ptr needs the full type to
// delete it. The Qt bar is left alone: it belongs to the frame's widget, or goes in
// CCommandBars::Remove.
CToolBar::~CToolBar() = default;

CToolBar::Button* CToolBar::FindButton(UINT nID) const
{
    const auto button = std::find_if(m_Buttons.begin(), m_Buttons.end(), [nID](const auto& p) { return p->nID == nID; });
    return button == m_Buttons.end() ? nullptr : button->get();
}

void CToolBar::AddButton(UINT nID)
{
    auto pButton = std::make_unique<Button>();
    pButton->nID = nID;
    if (!nID) {
        pButton->pAction = m_pBar->addSeparator();
    } else {
        const CMenu* pMenu = m_pFrame->GetMenu();
        // The caption comes from the frame's menu, so the menu has to be set before the bars are
        // added; without one the button's text is empty.
        pButton->pAction = m_pBar->addAction(GetCommandIcon(nID), ToQt(pMenu ? GetCommandCaption(*pMenu, nID) : ""));
        pButton->pAction->setToolTip(GetCommandTip(nID));
        pButton->pAction->setStatusTip(ToQt(GetCommandStatus(nID)));
        // Captures the frame and the number, not the Button, so the handler doesn't depend on
        // where m_Buttons keeps its entries.
        QObject::connect(pButton->pAction, &QAction::triggered, [pFrame = m_pFrame, nID] { PostCommand(pFrame, nID); });
    }
    m_Buttons.push_back(std::move(pButton));
}

void CToolBar::SetButtonSize(int nPixels)
{
    m_nButtonSize = nPixels;
    m_pBar->setIconSize({nPixels, nPixels});
}

void CToolBar::ShowCaption(UINT nID)
{
    Button* pButton = FindButton(nID);
    if (!pButton)
        return;
    pButton->bCaption = true;
    // The cast gives null for a hosted control, which then keeps its own look.
    if (auto* pWidget = qobject_cast<QToolButton*>(m_pBar->widgetForAction(pButton->pAction)))
        pWidget->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
}

void CToolBar::HostControl(UINT nID, CWnd* pControl, int nWidth, int nHeight)
{
    Button* pButton = FindButton(nID);
    // A command that isn't on the bar yet gets its place at the end.
    if (!pButton) {
        AddButton(nID);
        pButton = m_Buttons.back().get();
    }
    // The button holds the control from here on and deletes it when the button itself goes.
    pButton->pControl.reset(pControl);
    PlaceWidget(pControl->m_hWnd, m_pBar);
    QWidget* pWidget = GetWidget(pControl->m_hWnd);
    pWidget->setFixedSize(nWidth, nHeight);
    pWidget->setStatusTip(ToQt(GetCommandStatus(nID)));
    // The control is inserted in front of the old action before that one is removed, since the old
    // action marks the place. The exchange then stores the new action and hands the old one to
    // delete, so pAction never points to a deleted object.
    QAction* pHost = m_pBar->insertWidget(pButton->pAction, pWidget);
    m_pBar->removeAction(pButton->pAction);
    delete std::exchange(pButton->pAction, pHost);
    pWidget->show();
}

// Asks for isHidden because Qt's isVisible is also false while the frame itself isn't shown; a bar
// counts as visible here unless it was hidden itself.
bool CToolBar::IsVisible() const { return !m_pBar->isHidden(); }

void CToolBar::Show(bool bShow) { m_pBar->setVisible(bShow); }

RECT CToolBar::GetButtonRect(UINT nID) const
{
    const Button* pButton = FindButton(nID);
    const QWidget* pWidget = pButton ? m_pBar->widgetForAction(pButton->pAction) : nullptr;
    // Covers both an unknown command and an action without a widget; the caller gets an empty
    // rectangle.
    if (!pWidget)
        return {0, 0, 0, 0};
    const QPoint at = pWidget->mapToGlobal(QPoint(0, 0));
    return {at.x(), at.y(), at.x() + pWidget->width(), at.y() + pWidget->height()};
}

std::vector<UINT> CToolBar::GetCommands() const
{
    std::vector<UINT> commands;
    for (const auto& pButton : m_Buttons)
        commands.push_back(pButton->nID);
    return commands;
}

void CToolBar::SetCommands(const std::vector<UINT>& commands)
{
    // Buttons with controls stay as they are, at the front.
    std::erase_if(m_Buttons, [this](const auto& pButton) {
        // Deleting the action also takes it off the Qt bar. It happens inside the predicate, which
        // std::erase_if calls once for each button.
        if (!pButton->pControl)
            delete pButton->pAction;
        return !pButton->pControl;
    });
    for (const UINT nID : commands) {
        // Separators may repeat but commands may not: {5, 0, 5, 0} gives 5, 0, 0. The test also
        // skips commands whose controls were kept above.
        if (!nID || !FindButton(nID))
            AddButton(nID);
    }
}

void CToolBar::Update()
{
    for (const auto& pButton : m_Buttons) {
        if (!pButton->nID)
            continue;
        if (!pButton->pControl) {
            ShowState(pButton->pAction, m_pFrame->QueryCommand(pButton->nID));
            continue;
        }
        CCmdUI ui(pButton->nID);
        // A hosted control takes over only the enabled state, and only if a handler answered.
        // Comparing first spares it an EnableWindow call at each update.
        if (m_pFrame->OnCmdMsg(pButton->nID, CN_UPDATE_COMMAND_UI, &ui) && ui.m_bEnabled != pButton->pControl->IsWindowEnabled())
            pButton->pControl->EnableWindow(ui.m_bEnabled);
    }
}

/// Shows the status text of what the mouse is on in menus and bars.
class StatusTips : public QObject
{
public:
    explicit StatusTips(CToolFrame* pFrame) : m_pFrame(pFrame) { GetFrameWidget(pFrame->m_hWnd)->installEventFilter(this); }

    bool eventFilter(QObject*, QEvent* pEvent) override
    {
        if (pEvent->type() != QEvent::StatusTip)
            return false;
        m_pFrame->SetMessageText(FromQt(static_cast<QStatusTipEvent*>(pEvent)->tip()).c_str());
        // True ends the event here, so the frame widget doesn't handle the tip as well.
        return true;
    }

private:
    CToolFrame* m_pFrame;
};

CCommandBars::CCommandBars(CToolFrame* pFrame) : m_pFrame(pFrame) {}

// Stands here for the same reason as ~CToolBar: the header only declares QObject, which
// m_pStatusTips has to delete.
CCommandBars::~CCommandBars() = default;

bool CCommandBars::SetMenuBar(const char*, UINT nMenu)
{
    CMenu menu;
    if (!menu.LoadMenu(nMenu))
        return false;
    m_pFrame->SetMenu(menu);
    m_pStatusTips = std::make_unique<StatusTips>(m_pFrame);
    QMenuBar* pBar = GetFrameWidget(m_pFrame->m_hWnd)->menuBar();
    pBar->setNativeMenuBar(false);
    pBar->clear();
    // Walks the menu that the frame holds, not the local one, because the handlers below keep
    // pointers to its popups after this method has returned.
    for (const CMenu::Item& item : m_pFrame->GetMenu()->m_Items) {
        if (!item.pPopup) {
            QObject::connect(pBar->addAction(ToQt(item.strText)), &QAction::triggered,
                             [this, nID = item.nID] { PostCommand(m_pFrame, nID); });
            continue;
        }
        QMenu* pPopup = pBar->addMenu(ToQt(item.strText));
        // Filling at each opening keeps states, recent files and panes current, and folds the
        // hidden commands away again.
        QObject::connect(pPopup, &QMenu::aboutToShow, [this, pPopup, pMenu = item.pPopup] { FillPopup(pPopup, *pMenu, false); });
    }
    return true;
}

void CCommandBars::AddMenuCommand(QMenu* pPopup, const CMenu::Item& item)
{
    const auto add = [&](UINT nID, const QString& text) {
        QAction* pAction = pPopup->addAction(text);
        QObject::connect(pAction, &QAction::triggered, [this, nID] { PostCommand(m_pFrame, nID); });
        pAction->setStatusTip(ToQt(GetCommandStatus(nID)));
        return pAction;
    };
    // The entry for recent files is a placeholder that grows into one row for each file; other
    // entries show the state the frame reports.
    if (item.nID != ID_FILE_MRU_FIRST) {
        ShowState(add(item.nID, ToQt(item.strText)), m_pFrame->QueryCommand(item.nID));
        return;
    }
    const std::vector<CString>& files = AfxGetApp()->GetRecentFiles();
    // Without recent files the placeholder's own text remains, greyed.
    if (files.empty())
        add(item.nID, ToQt(item.strText))->setEnabled(false);
    // File 0 becomes "&1 name" with the number ID_FILE_MRU_FIRST, file 1 "&2 name" with the next
    // one. An ampersand in a file name is doubled, or Qt would take it for a mnemonic.
    for (UINT i = 0; i < files.size(); ++i)
        add(item.nID + i, "&" + QString::number(i + 1) + " " + ToShown(files[i]).replace('&', "&&"));
}

static void AddPanes(QMenu* pPopup, CToolFrame* pFrame)
{
    CXTPDockingPaneManager* pPanes = pFrame->GetPaneManager();
    // A frame without a pane manager gets no rows, and the placeholder vanishes.
    if (!pPanes)
        return;
    for (const auto& pPane : pPanes->GetPanes()) {
        QAction* pAction = pPopup->addAction(ToQt(pPane->GetTitle()).replace('&', "&&"));
        pAction->setCheckable(true);
        pAction->setChecked(!pPane->IsClosed());
        QObject::connect(pAction, &QAction::triggered, [=, pPane = pPane.get()](bool bShow) {
            // Qt has already toggled the mark, so bShow is the state the user wants. Closing asks
            // the frame first, and an answer of 0 keeps the pane open; the mark is set right when
            // the popup is filled again.
            if (bShow)
                pPanes->ShowPane(pPane->GetID());
            else if (pFrame->SendMessage(XTPWM_DOCKINGPANE_NOTIFY, PANE_CLOSING, reinterpret_cast<LPARAM>(pPane)))
                pPanes->ClosePane(pPane->GetID());
        });
    }
}

void CCommandBars::FillPopup(QMenu* pPopup, const CMenu& menu, bool bExpanded)
{
    const auto isHidden = [this](UINT nID) { return std::find(m_Hidden.begin(), m_Hidden.end(), nID) != m_Hidden.end(); };
    bool bMore = false;
    // The same popup is filled at each opening and once more when it is expanded, so the old rows
    // must go first.
    pPopup->clear();
    for (const CMenu::Item& item : menu.m_Items) {
        if (item.pPopup) {
            QMenu* pSub = pPopup->addMenu(ToQt(item.strText));
            QObject::connect(pSub, &QMenu::aboutToShow, [this, pSub, pMenu = item.pPopup] { FillPopup(pSub, *pMenu, false); });
        } else if (!item.nID) {
            pPopup->addSeparator();
        } else if (item.nID == ID_VIEW_PANES) {
            AddPanes(pPopup, m_pFrame);
        } else if (!bExpanded && isHidden(item.nID)) {
            // Remembers that something was left out; a popup with nothing hidden gets no entry for
            // expanding.
            bMore = true;
        } else {
            AddMenuCommand(pPopup, item);
        }
    }
    if (!bMore)
        return;
    // Pointing at the last entry shows the rest. The menu still uses the entry, so it is filled a moment later.
    QAction* pMore = pPopup->addAction(QString::fromUtf8("\xE2\x96\xBE"));
    QObject::connect(pMore, &QAction::hovered, [this, pPopup, pMenu = &menu] {
        // The popup is the context object of the queued call, so Qt drops the call if the popup is
        // destroyed before it runs.
        QMetaObject::invokeMethod(
            pPopup, [this, pPopup, pMenu] { FillPopup(pPopup, *pMenu, true); }, Qt::QueuedConnection);
    });
}

bool CCommandBars::OpenMenu(UINT nCharacter)
{
    QMenuBar* pBar = GetFrameWidget(m_pFrame->m_hWnd)->menuBar();
    for (QAction* pAction : pBar->actions()) {
        const QString text = pAction->text();
        const qsizetype nMark = text.indexOf('&');
        // The mnemonic is the character after the first ampersand, in either case: "&File" fits
        // both 'f' and 'F'. A mark at the very end of the text has no character and fits nothing.
        const bool bFits =
            !nCharacter || (nMark >= 0 && nMark + 1 < text.size() && text[nMark + 1].toUpper() == QChar(nCharacter).toUpper());
        if (!bFits)
            continue;
        // An entry with a popup is opened; one without is a command and runs at once. Both count
        // as found.
        if (pAction->menu())
            pBar->setActiveAction(pAction);
        else
            pAction->trigger();
        return true;
    }
    return false;
}

CToolBar* CCommandBars::AddToolBar(UINT nToolBar, const char* szTitle)
{
    const ToolBarRes* pResource = FindToolBarRes(nToolBar);
    if (!pResource)
        return nullptr;
    FrameWidget* pFrame = GetFrameWidget(m_pFrame->m_hWnd);
    m_Bars.push_back(std::make_unique<CToolBar>(m_pFrame, nToolBar, szTitle));
    CToolBar* pBar = m_Bars.back().get();
    for (const UINT nID : pResource->commands)
        pBar->AddButton(nID);
    // The break starts a new row for the bar added next; the first bar needs none.
    if (m_Bars.size() > 1)
        pFrame->addToolBarBreak();
    pFrame->addToolBar(pBar->m_pBar);
    pBar->m_pBar->show();
    return pBar;
}

void CCommandBars::DockRightOf(CToolBar* pBar, CToolBar* pLeft)
{
    FrameWidget* pFrame = GetFrameWidget(m_pFrame->m_hWnd);
    // Without its break the bar joins the row of the bar before it. pLeft must be one of m_Bars,
    // since the search below steps one past its result without a test.
    pFrame->removeToolBarBreak(pBar->m_pBar);
    // Behind the left one: in front of what follows it, if that stands in the same row
    const auto next = std::find_if(m_Bars.begin(), m_Bars.end(), [&](const auto& p) { return p.get() == pLeft; }) + 1;
    // If the bar already follows pLeft, removing the break was enough: with A and B in two rows, B
    // moves up beside A.
    if (next != m_Bars.end() && next->get() != pBar && !pFrame->toolBarBreak((*next)->m_pBar))
        pFrame->insertToolBar((*next)->m_pBar, pBar->m_pBar);
    pBar->m_pBar->show();
}

void CCommandBars::Remove(CToolBar* pBar)
{
    // The Qt bar goes first, while pBar can still name it; the next line destroys pBar, so the
    // caller's pointer is dead afterwards.
    delete pBar->m_pBar;
    std::erase_if(m_Bars, [pBar](const auto& p) { return p.get() == pBar; });
}

void CCommandBars::HideCommand(UINT nID) { m_Hidden.push_back(nID); }

void CCommandBars::UpdateBars()
{
    for (const auto& pBar : m_Bars) {
        // A hidden bar asks the frame nothing; it catches up at the first update after it is
        // shown.
        if (pBar->IsVisible())
            pBar->Update();
    }
}

void CCommandBars::SaveState(const char* szSection)
{
    CWinApp* pApp = AfxGetApp();
    StoreArrangement(szSection, "State", GetFrameWidget(m_pFrame->m_hWnd)->saveState());
    for (const auto& pBar : m_Bars) {
        const CString strBar = std::to_string(pBar->m_nID);
        std::vector<UINT> commands = pBar->GetCommands();
        // The resource is there, because AddToolBar makes no bar without one. LoadState takes the
        // empty list as "leave the buttons alone".
        if (commands == FindToolBarRes(pBar->m_nID)->commands)
            commands.clear();   // a bar that nobody changed also shows what the next version adds to it
        pApp->WriteProfileInt(szSection, ("Size" + strBar).c_str(), pBar->m_nButtonSize);
        pApp->WriteProfileBinary(szSection, ("Commands" + strBar).c_str(), commands.data(), UINT(commands.size() * sizeof(UINT)));
    }
}

bool CCommandBars::LoadState(const char* szSection)
{
    CWinApp* pApp = AfxGetApp();
    for (const auto& pBar : m_Bars) {
        const CString strBar = std::to_string(pBar->m_nID);
        // A missing entry keeps the present size, and a stored one is held in range: 200 becomes
        // 64.
        pBar->SetButtonSize(std::clamp(pApp->GetProfileInt(szSection, ("Size" + strBar).c_str(), pBar->GetButtonSize()), 16, 64));
        const std::vector<BYTE> data = pApp->GetProfileBinary(szSection, ("Commands" + strBar).c_str());
        // Counts whole numbers only: with a UINT of 4 bytes, 10 stored bytes give 2 commands and
        // the last 2 bytes are ignored.
        std::vector<UINT> commands(data.size() / sizeof(UINT));
        std::copy_n(data.data(), commands.size() * sizeof(UINT), reinterpret_cast<BYTE*>(commands.data()));   // also none
        if (!commands.empty() && commands != pBar->GetCommands())
            pBar->SetCommands(commands);
    }
    // Comes last, when the bars have their final buttons and sizes. The result speaks only for
    // Qt's arrangement; sizes and commands read above stay in force even if it is false.
    return GetFrameWidget(m_pFrame->m_hWnd)->restoreState(ReadArrangement(szSection, "State"));
}

const MsgMap& CToolFrame::Map()
{
    static const MsgMap map{
        CFrameWnd::Map,
        {Command<&CToolFrame::OnViewToolBar>(ID_VIEW_TOOLBAR), Update<&CToolFrame::OnUpdateViewToolBar>(ID_VIEW_TOOLBAR),
         Command<&CToolFrame::OnViewStatusBar>(ID_VIEW_STATUS_BAR), Update<&CToolFrame::OnUpdateViewStatusBar>(ID_VIEW_STATUS_BAR),
         Command<&CToolFrame::OnCustomize>(ID_CUSTOMIZE), Wm<WM_SYSCHAR, &CToolFrame::OnSysChar>(),
         Message<&CToolFrame::OnPanesChanged>(WM_PANESCHANGED)}};
    return map;
}

CToolFrame::CToolFrame() : m_pBars(std::make_unique<CCommandBars>(this)) {}

CToolFrame::~CToolFrame() = default;

/// What is typed into a label of a tree or list counts from now on.
static void CommitLabel()
{
    const HWND hFocus = ::GetFocus(), hRows = hFocus ? ::GetParent(hFocus) : nullptr;
    // Only an edit field directly inside a tree or list is a label being edited; other fields keep
    // the focus.
    if (!hRows || ::GetWindowClass(hFocus) != CLASS_EDIT)
        return;
    const CString strClass = ::GetWindowClass(hRows);
    if (strClass == CLASS_TREE || strClass == CLASS_LIST)
        ::SetFocus(hRows);
}

LRESULT CToolFrame::WindowProc(UINT nMessage, WPARAM wParam, LPARAM lParam)
{
    const UINT nID = LOWORD(wParam);
    // The Edit menu serves the text field that has the focus, unless the document has such commands of its own.
    const bool bEditsText =
        nID >= ID_EDIT_COPY && nID <= ID_EDIT_REDO && !(GetActiveView() && GetActiveView()->OnCmdMsg(nID, CN_IS_HANDLED, nullptr));
    // A WM_COMMAND with lParam 0 comes from a menu, key or bar. One from a control must not pass
    // here, or a field's own notification would end the editing in it. Edit commands that the view
    // doesn't handle are left out too, because they need the field to keep the focus.
    if (nMessage == WM_CLOSE || nMessage == WM_DROPFILES || (nMessage == WM_COMMAND && !lParam && !bEditsText)) {
        // Done before the base class acts, so that a command such as saving already finds the
        // typed value.
        CXTPPropertyGrid::CommitEdit();
        CommitLabel();
    }
    return CFrameWnd::WindowProc(nMessage, wParam, lParam);
}

void CToolFrame::RecalcLayout()
{
    // The base layout runs again after the panes' own, so that the frame takes account of whatever
    // Layout changed.
    CFrameWnd::RecalcLayout();
    if (m_pPanes) {
        m_pPanes->Layout();
        CFrameWnd::RecalcLayout();
    }
}

LRESULT CToolFrame::OnPanesChanged(WPARAM, LPARAM)
{
    if (m_pPanes) {
        m_pPanes->RequestWindows();
        m_pPanes->ReleaseFocus();
    }
    return 0;
}

void CToolFrame::UpdateBars()
{
    m_pBars->UpdateBars();
    if (m_pPanes)
        m_pPanes->ShowTabIcons();
    CFrameWnd::UpdateBars();
}

bool CToolFrame::TranslateFrameKey(MSG* pMsg)
{
    // The base class has the first claim on each key; F10 opens the first menu only if it left the
    // key alone.
    if (CFrameWnd::TranslateFrameKey(pMsg))
        return true;
    return pMsg->message == WM_SYSKEYDOWN && pMsg->wParam == VK_F10 && m_pBars->OpenMenu(0);
}

void CToolFrame::OnSysChar(UINT nCharacter, UINT, UINT)
{
    // A letter that no menu uses goes on to the default handling, which keeps the system's own Alt
    // keys working.
    if (!m_pBars->OpenMenu(nCharacter))
        Default();
}

static bool AnyVisible(CCommandBars& bars)
{
    const auto& all = bars.GetToolBars();
    return std::any_of(all.begin(), all.end(), [](const auto& pBar) { return pBar->IsVisible(); });
}

void CToolFrame::OnViewToolBar()
{
    // One visible bar is enough to make this hide them all: with one of three showing, the first
    // use hides it and the second shows all three.
    const bool bShow = !AnyVisible(*m_pBars);
    for (const auto& pBar : m_pBars->GetToolBars())
        pBar->Show(bShow);
}

void CToolFrame::OnUpdateViewToolBar(CCmdUI* pUI) { pUI->SetCheck(AnyVisible(*m_pBars)); }

void CToolFrame::OnViewStatusBar()
{
    if (m_pStatusBar)
        m_pStatusBar->ShowBar(!m_pStatusBar->IsShown());
}

void CToolFrame::OnUpdateViewStatusBar(CCmdUI* pUI)
{
    // Without a status bar the entry is greyed and unchecked, and OnViewStatusBar does nothing.
    pUI->Enable(m_pStatusBar != nullptr);
    pUI->SetCheck(m_pStatusBar && m_pStatusBar->IsShown());
}
