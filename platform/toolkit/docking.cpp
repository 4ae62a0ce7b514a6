/*
 * Places the panes of a frame as Qt dock widgets around its inner main window and keeps their
 * sizes, tabs, pictures and stored arrangement. Install comes first, then the panes are created;
 * Layout, or LoadLayout before it, settles their places. From then on the program is asked for the
 * window of a pane when the pane is open and uncovered and has none, so windows are made on
 * demand. A dock widget remembers its height when it is hidden, and the manager uses that to make
 * room when the pane returns.
 */
#include "docking.h"
#include "arrangement.h"
#include "qttext.h"
#include "qtwindow.h"
#include <QCloseEvent>
#include <QDockWidget>
#include <QLayout>
#include <QProxyStyle>
#include <QStyleOption>
#include <QTabBar>
#include <algorithm>

/// Side of the frame. Panes above and below a hidden view share a column.
static int GetColumn(QDockWidget* pDock)
{
    // The cast relies on CreatePane, which makes the inner main window the parent of each dock
    // widget.
    const auto* pInner = static_cast<const QMainWindow*>(pDock->parentWidget());
    const int nArea = pInner->dockWidgetArea(pDock);
    // A maximum height of 0 is the mark that FlattenHiddenView leaves on the view. The top and
    // bottom areas then touch, so the bottom one is reported as the top one and both compare
    // equal.
    const bool bHidden = pInner->centralWidget() && pInner->centralWidget()->maximumHeight() == 0;
    return bHidden && nArea == Qt::BottomDockWidgetArea ? int(Qt::TopDockWidgetArea) : nArea;
}

/// The widget of a pane: asks the program before the user closes it, and tells when it comes into view or leaves it.
class PaneDock : public QDockWidget
{
public:
    PaneDock(CToolFrame* pFrame, CDockingPane* pPane, QWidget* pParent) : QDockWidget(pParent), m_pFrame(pFrame), m_pPane(pPane)
    {
        // saveState and restoreState recognise a dock widget by its object name, so the ID of a
        // pane must be unique and stay the same from one run to the next.
        setObjectName("pane" + QString::number(pPane->GetID()));
        // Posted, so the frame reacts after Qt has finished the change. The handler holds the
        // window handle and does not touch the frame object.
        connect(this, &QDockWidget::visibilityChanged, [hFrame = pFrame->m_hWnd] { ::PostMessage(hFrame, WM_PANESCHANGED, 0, 0); });
        const auto putBack = [this](bool bFloats) {
            // The call is queued, so the manager may be gone by now; its destructor clears the
            // pointer in the frame.
            if (bFloats || !m_pFrame->GetPaneManager())
                return;
            // The remembered height belongs to the column that the pane has left. With 0, MakeRoom
            // treats the pane as a newcomer.
            if (m_nColumn != GetColumn(this))
                m_nHeight = 0;   // it is new there
            m_pFrame->GetPaneManager()->MakeRoom(*m_pPane);
            raise();
        };
        connect(this, &QDockWidget::topLevelChanged, this, putBack, Qt::QueuedConnection);   // when it has its place
    }

    // before it was closed or floated
    int m_nHeight = 0;
    int m_nColumn = 0;

protected:
    void closeEvent(QCloseEvent* pEvent) override
    {
        // Sent and not posted, because the answer decides: 0 ignores the close event and the pane
        // stays open.
        const bool bAllowed = m_pFrame->SendMessage(XTPWM_DOCKINGPANE_NOTIFY, PANE_CLOSING, reinterpret_cast<LPARAM>(m_pPane));
        pEvent->setAccepted(bAllowed);
    }

    void hideEvent(QHideEvent* pEvent) override
    {
        // The height of a floating pane says nothing about its place in a column, so it is not
        // recorded.
        if (!isFloating() && window()->isVisible()) {   // else it was never laid out
            m_nHeight = height();
            m_nColumn = GetColumn(this);
        }
        QDockWidget::hideEvent(pEvent);
    }

private:
    CToolFrame* m_pFrame;
    CDockingPane* m_pPane;
};

void CDockingPane::SetTitle(const char* szTitle) { m_pDock->setWindowTitle(ToQt(szTitle)); }

CString CDockingPane::GetTitle() const { return FromQt(m_pDock->windowTitle()); }

void CDockingPane::Attach(CWnd* pWnd)
{
    // From here on GetWindow finds the window, and RequestWindows no longer asks the program for
    // one.
    m_hWnd = pWnd->m_hWnd;
    PlaceWidget(m_hWnd, m_pDock);
    m_pDock->setWidget(::GetWidget(m_hWnd));
    m_pDock->widget()->setAcceptDrops(true);   // for the frame, also while the pane floats
    ::ShowWindow(m_hWnd, SW_SHOWNA);
}

// isHidden tells whether the pane itself was hidden. A pane in a frame that is not yet on the
// screen counts as open, which ApplySizes and RequestWindows depend on.
bool CDockingPane::IsClosed() const { return m_pDock->isHidden(); }

bool CDockingPane::IsFloating() const { return m_pDock->isFloating(); }

void CDockingPane::Float(bool bFloat) { m_pDock->setFloating(bFloat); }

CXTPDockingPaneManager::~CXTPDockingPaneManager()
{
    // The frame and the queued handlers of the dock widgets test this pointer before they use the
    // manager.
    if (m_pFrame)
        m_pFrame->m_pPanes = nullptr;
}

static QMainWindow* GetInner(const CWnd* pFrame) { return GetFrameWidget(pFrame->m_hWnd)->GetInner(); }

bool CXTPDockingPaneManager::Install(CToolFrame* pFrame)
{
    // The frame window must exist already, with a frame widget behind it.
    if (!GetFrameWidget(pFrame->m_hWnd))
        return false;
    m_pFrame = pFrame;
    pFrame->m_pPanes = this;
    // Looks up the main window at each call. The answer is null when that is no CToolFrame, has no
    // manager, or the pane is unknown or still without a window.
    GetProgramQueries().pfnPane = [](UINT nID) -> HWND {
        const auto* pFrame = dynamic_cast<CToolFrame*>(AfxGetMainWnd());
        const CDockingPane* pPane = pFrame && pFrame->m_pPanes ? pFrame->m_pPanes->FindPane(nID) : nullptr;
        return pPane ? pPane->m_hWnd : nullptr;
    };
    return true;
}

static Qt::DockWidgetArea ToArea(int nSide)
{
    // The order follows DOCK_LEFT to DOCK_BOTTOM. Other numbers take the nearest end, so 7 means
    // the bottom.
    constexpr Qt::DockWidgetArea areas[] = {Qt::LeftDockWidgetArea, Qt::RightDockWidgetArea, Qt::TopDockWidgetArea,
                                            Qt::BottomDockWidgetArea};
    return areas[std::clamp(nSide, 0, 3)];
}

/// Of the panes docked to the frame, later ones take the corners that they share with earlier ones.
void CXTPDockingPaneManager::ShareCorners()
{
    constexpr Qt::Corner corners[4][2] = {{Qt::TopLeftCorner, Qt::BottomLeftCorner},
                                          {Qt::TopRightCorner, Qt::BottomRightCorner},
                                          {Qt::TopLeftCorner, Qt::TopRightCorner},
                                          {Qt::BottomLeftCorner, Qt::BottomRightCorner}};
    // With a left pane and then a bottom one, the left pane first takes both left corners, then
    // the bottom pane takes the lower left one. The bottom pane thus reaches the left edge of the
    // frame.
    for (const auto& pPane : m_Panes) {
        if (!pPane->m_bAtFrame)
            continue;
        for (const Qt::Corner corner : corners[pPane->m_nSide])
            GetInner(m_pFrame)->setCorner(corner, ToArea(pPane->m_nSide));
    }
}

CDockingPane* CXTPDockingPaneManager::CreatePane(UINT nID, SIZE size, int nSide, CDockingPane* pNeighbour)
{
    QMainWindow* pInner = GetInner(m_pFrame);
    nSide = std::clamp(nSide, 0, 3);
    const bool bAtFrame = !pNeighbour;
    // The search runs from the newest pane backwards, so a third pane at one side is split off
    // from the second, which lies outermost so far. It reads the dock widget of each listed pane,
    // so the new pane must not be in the list yet.
    if (bAtFrame) {
        // A second pane at the same side lies outside the first.
        const auto same = std::find_if(m_Panes.rbegin(), m_Panes.rend(),
                                       [&](const auto& p) { return pInner->dockWidgetArea(p->m_pDock) == ToArea(nSide); });
        pNeighbour = same == m_Panes.rend() ? nullptr : same->get();
    }
    std::unique_ptr<CDockingPane> pOwned(new CDockingPane);
    CDockingPane* pPane = pOwned.get();
    m_Panes.push_back(std::move(pOwned));
    pPane->m_nID = nID;
    pPane->m_Size = size;
    pPane->m_nSide = nSide;
    pPane->m_bAtFrame = bAtFrame;
    // Reads the side and the frame flag of the new pane, which have to be set by now. Its dock
    // widget is not needed yet.
    ShareCorners();
    pPane->m_pDock = new PaneDock(m_pFrame, pPane, pInner);
    // A pane beside a neighbour enters the area of that neighbour: one to the left of a bottom
    // pane still belongs to the bottom area.
    pInner->addDockWidget(pNeighbour ? pInner->dockWidgetArea(pNeighbour->m_pDock) : ToArea(nSide), pPane->m_pDock);
    if (pNeighbour) {
        const Qt::Orientation direction = nSide == DOCK_LEFT || nSide == DOCK_RIGHT ? Qt::Horizontal : Qt::Vertical;
        // splitDockWidget divides the space of its first argument and puts the second to the right
        // of it or below. For the left and the top the new pane therefore comes first, which works
        // because it was added to the area just before.
        if (nSide == DOCK_LEFT || nSide == DOCK_TOP)
            pInner->splitDockWidget(pPane->m_pDock, pNeighbour->m_pDock, direction);
        else
            pInner->splitDockWidget(pNeighbour->m_pDock, pPane->m_pDock, direction);
    }
    pPane->m_pDock->show();
    return pPane;
}

void CXTPDockingPaneManager::AttachPane(CDockingPane* pPane, CDockingPane* pOnto)
{
    GetInner(m_pFrame)->tabifyDockWidget(pOnto->m_pDock, pPane->m_pDock);
    // Tabs share one place, so ApplySizes must not ask for two different sizes there.
    pPane->m_Size = pOnto->m_Size;
    // As a tab the pane no longer claims corners of the frame.
    pPane->m_bAtFrame = false;
    ShareCorners();
    // Keeps the older tab in front. The new one is then covered, and its window is not asked for
    // until it is shown.
    pOnto->m_pDock->raise();
}

CDockingPane* CXTPDockingPaneManager::FindPane(UINT nID) const
{
    const auto pane = std::find_if(m_Panes.begin(), m_Panes.end(), [nID](const auto& p) { return p->m_nID == nID; });
    return pane == m_Panes.end() ? nullptr : pane->get();
}

/// A pane comes back as high as it was, and with half of the highest one of its column when it is new there.
void CXTPDockingPaneManager::MakeRoom(const CDockingPane& pane)
{
    constexpr int nLeast = 60;
    QMainWindow* pInner = GetInner(m_pFrame);
    // Finishes a pending layout, so that the heights read below are current.
    pInner->layout()->activate();
    // With 200 remembered and 80 now, 120 are missing. A remembered height of 0 never gives a
    // positive number, which marks a pane without a former height in this column.
    const int nMissing = static_cast<PaneDock*>(pane.m_pDock)->m_nHeight - pane.m_pDock->height();
    if (!m_bLaidOut || pane.IsFloating() || (nMissing <= 0 && pane.m_pDock->height() >= nLeast))
        return;
    const QList<QDockWidget*> tabs = pInner->tabifiedDockWidgets(pane.m_pDock);
    if (std::any_of(tabs.begin(), tabs.end(), [](const QDockWidget* pDock) { return !pDock->isHidden(); }))
        return;   // it takes the place of the others, which are open
    QList<QDockWidget*> docks;
    QList<int> heights;
    for (const auto& pPane : m_Panes) {
        if (pPane.get() == &pane || pPane->IsClosed() || pPane->IsFloating() ||
            GetColumn(pPane->m_pDock) != GetColumn(pane.m_pDock))
            continue;
        docks.push_back(pPane->m_pDock);
        heights.push_back(pPane->m_pDock->height());
    }
    if (docks.isEmpty())
        return;
    // A reference into the list, so the subtraction below changes the entry itself. It must not be
    // used after the push_back, which may move the elements.
    int& nHighest = *std::max_element(heights.begin(), heights.end());
    // If the highest pane has 300, a pane that misses 120 takes 120, and one that misses 400 takes
    // 299 and leaves one pixel. A newcomer takes 150.
    const int nTaken = nMissing > 0 ? std::min(nMissing, nHighest - 1) : nHighest / 2;
    nHighest -= nTaken;
    docks.push_back(pane.m_pDock);
    heights.push_back(pane.m_pDock->height() + nTaken);
    pInner->resizeDocks(docks, heights, Qt::Vertical);
    pInner->layout()->activate();
}

void CXTPDockingPaneManager::ShowPane(UINT nID)
{
    if (CDockingPane* pPane = FindPane(nID)) {
        // With 0, MakeRoom leaves a pane alone that is open and at least 60 high.
        if (!pPane->IsClosed() && !pPane->IsFloating())
            static_cast<PaneDock*>(pPane->m_pDock)->m_nHeight = 0;   // it may have changed since
        pPane->m_pDock->show();
        MakeRoom(*pPane);
        // Raised before windows are requested, since covered panes are passed over there.
        pPane->m_pDock->raise();
        RequestWindows();
    }
}

void CXTPDockingPaneManager::ClosePane(UINT nID)
{
    if (CDockingPane* pPane = FindPane(nID))
        pPane->m_pDock->hide();
}

bool CXTPDockingPaneManager::IsPaneClosed(UINT nID) const
{
    const CDockingPane* pPane = FindPane(nID);
    // An unknown ID counts as closed, while IsPaneCovered answers false for it.
    return !pPane || pPane->IsClosed();
}

/// Behind another tab of the same place.
static bool IsCovered(const QMainWindow* pInner, const QDockWidget* pDock)
{
    // Qt keeps the tab bars of docked panes as direct children of the main window, with the
    // address of the dock widget as the data of each tab. Looking at direct children alone leaves
    // out tab bars inside the panes.
    for (const QTabBar* pTabs : pInner->findChildren<QTabBar*>(QString(), Qt::FindDirectChildrenOnly)) {
        for (int i = 0; i < pTabs->count(); ++i) {
            if (pTabs->tabData(i).value<quintptr>() == reinterpret_cast<quintptr>(pDock))
                return i != pTabs->currentIndex();
        }
    }
    // No tab bar holds the pane, so it has its place for itself.
    return false;
}

bool CXTPDockingPaneManager::IsPaneCovered(UINT nID) const
{
    const CDockingPane* pPane = FindPane(nID);
    return pPane && IsCovered(GetInner(m_pFrame), pPane->m_pDock);
}

void CXTPDockingPaneManager::SetIcons(UINT nImageRes, const UINT* pIDs, int nCount)
{
    CImageList images;
    images.Create(nImageRes);
    // Picture i belongs to ID i. An unknown ID still uses up its picture, so the later panes keep
    // theirs.
    for (int i = 0; i < nCount; ++i) {
        if (CDockingPane* pPane = FindPane(pIDs[i]))
            pPane->m_pDock->setWindowIcon(GetImageIcon(images, i));
    }
}

/// Where there is no room for the texts of all tabs, those behind show their pictures alone.
class PaneTabStyle : public QProxyStyle
{
public:
    QSize sizeFromContents(ContentsType type, const QStyleOption* pOption, const QSize& size, const QWidget* pWidget) const override
    {
        // The height is kept, so that shortened tabs stay in line with the selected one.
        const QSize whole = QProxyStyle::sizeFromContents(type, pOption, size, pWidget);
        const auto* pTab = qstyleoption_cast<const QStyleOptionTab*>(pOption);
        if (type != CT_TabBarTab || !IsShort(pTab, pWidget))
            return whole;
        constexpr int nEdges = 14;
        // A picture 16 wide gives a tab of 30.
        return {pTab->iconSize.width() + nEdges, whole.height()};
    }

    void drawControl(ControlElement element, const QStyleOption* pOption, QPainter* pPainter, const QWidget* pWidget) const override
    {
        const auto* pTab = qstyleoption_cast<const QStyleOptionTab*>(pOption);
        // The same test as for the size: were the two to differ, a text would be drawn into a tab
        // that has room for a picture alone.
        if (element != CE_TabBarTabLabel || !IsShort(pTab, pWidget))
            return QProxyStyle::drawControl(element, pOption, pPainter, pWidget);
        drawItemPixmap(pPainter, pTab->rect, Qt::AlignCenter, pTab->icon.pixmap(pTab->iconSize));
    }

private:
    static bool IsShort(const QStyleOptionTab* pTab, const QWidget* pWidget)
    {
        const auto* pTabs = qobject_cast<const QTabBar*>(pWidget);
        // The selected tab keeps its text, and so does a tab without a picture, which would
        // otherwise be empty. Both casts give null for other kinds of controls.
        if (!pTab || !pTabs || pTab->icon.isNull() || pTab->state & State_Selected)
            return false;
        constexpr int nAroundText = 44;   // picture and edges
        int nWidth = 0;
        // Adds up the full widths and not the present ones. Otherwise shortening would make room,
        // and the tabs would switch back and forth. Three texts of 60 need 3 * (60 + 44) = 312, so
        // a bar of 300 shortens its tabs.
        for (int i = 0; i < pTabs->count(); ++i)
            nWidth += pTab->fontMetrics.horizontalAdvance(pTabs->tabText(i)) + nAroundText;
        return nWidth > pTabs->width();
    }
};

void CXTPDockingPaneManager::ShowTabIcons()
{
    // Tabs find their panes by title, so titles and icons have to be set before. Tabs that have a
    // picture are passed over, which allows repeated calls when new tabs have appeared.
    for (QTabBar* pTabs : GetInner(m_pFrame)->findChildren<QTabBar*>(Qt::FindDirectChildrenOnly))
        for (int i = 0; i < pTabs->count(); ++i)
            for (const auto& pPane : m_Panes) {
                const QIcon icon = pPane->m_pDock->windowIcon();
                if (icon.isNull() || !pTabs->tabIcon(i).isNull() || pTabs->tabText(i) != pPane->m_pDock->windowTitle())
                    continue;
                static PaneTabStyle& style = *new PaneTabStyle;   // goes with the application
                pTabs->setStyle(&style);
                pTabs->setTabIcon(i, icon);
            }
}

/// Sizes hold only between two activations, and when all panes of a row or column are given together.
void CXTPDockingPaneManager::ApplySizes()
{
    QMainWindow* pInner = GetInner(m_pFrame);
    QList<QDockWidget*> docks;
    QList<int> widths, heights;
    for (const auto& pPane : m_Panes) {
        if (pPane->IsClosed() || pPane->IsFloating())
            continue;
        docks.push_back(pPane->m_pDock);
        // resizeDocks wants sizes above 0, and a pane may have been created with none.
        widths.push_back(std::max<int>(1, pPane->m_Size.cx));
        heights.push_back(std::max<int>(1, pPane->m_Size.cy));
    }
    pInner->layout()->activate();
    pInner->resizeDocks(docks, widths, Qt::Horizontal);
    pInner->resizeDocks(docks, heights, Qt::Vertical);
    pInner->layout()->activate();
}

/// A view that was created hidden leaves its place to the panes. Without any widget in the middle, those beside it would grow with
/// each layout.
static void FlattenHiddenView(const QMainWindow& inner)
{
    QWidget* pView = inner.centralWidget();
    if (!pView || !pView->isHidden())
        return;
    // Shown but without height, the view stays in the layout as its middle. As it is no longer
    // hidden, a second call changes nothing.
    pView->setMaximumHeight(0);
    pView->show();
}

void CXTPDockingPaneManager::Layout()
{
    if (!m_bLaidOut)
        FlattenHiddenView(*GetInner(m_pFrame));
    // Sizes that were restored must not be overwritten by those given at creation.
    if (!m_bLaidOut && !m_bRestored)
        ApplySizes();
    // Set before the request, which does nothing until then. Later calls of Layout just ask for
    // windows.
    m_bLaidOut = true;
    RequestWindows();
}

void CXTPDockingPaneManager::RequestWindows()
{
    if (!m_bLaidOut)
        return;
    // Goes by index, because the program may create panes while it answers, and that can move the
    // elements of the vector.
    for (size_t i = 0; i < m_Panes.size(); ++i) {
        CDockingPane* pPane = m_Panes[i].get();
        if (!pPane->GetWindow() && !pPane->IsClosed() && !IsCovered(GetInner(m_pFrame), pPane->m_pDock))
            m_pFrame->SendMessage(XTPWM_DOCKINGPANE_NOTIFY, PANE_SHOWING, reinterpret_cast<LPARAM>(pPane));
    }
}

/// Keys never go to a pane that is closed or covered, where nobody sees what they do.
void CXTPDockingPaneManager::ReleaseFocus()
{
    const HWND hFocus = ::GetFocus();
    // The focus may lie in the window of the pane or deeper in it. Without the test for a window,
    // a pane that has none would match when nothing has the focus.
    const auto hasFocus = [&](const auto& pPane) { return pPane->m_hWnd && (pPane->m_hWnd == hFocus || ::IsChild(pPane->m_hWnd, hFocus)); };
    const auto pane = std::find_if(m_Panes.begin(), m_Panes.end(), hasFocus);
    if (pane != m_Panes.end() && (IsPaneClosed((*pane)->m_nID) || IsPaneCovered((*pane)->m_nID)))
        m_pFrame->SetFocus();
}

constexpr const char* LAYOUT_SECTION = "DockingPanes";

void CXTPDockingPaneManager::SaveLayout(const char* szName) { StoreArrangement(LAYOUT_SECTION, szName, GetInner(m_pFrame)->saveState()); }

bool CXTPDockingPaneManager::LoadLayout(const char* szName)
{
    // The panes must exist already, as restoreState places those it finds by name. Without a
    // stored state nothing is touched.
    const QByteArray state = ReadArrangement(LAYOUT_SECTION, szName);
    if (state.isEmpty())
        return false;
    QMainWindow* pInner = GetInner(m_pFrame);
    FlattenHiddenView(*pInner);
    // The layouts are brought up to date first, so the state kept as a fallback describes real
    // places.
    GetFrameWidget(m_pFrame->m_hWnd)->layout()->activate();
    pInner->layout()->activate();
    const QByteArray first = pInner->saveState();
    m_bRestored = pInner->restoreState(state);
    if (std::all_of(m_Panes.begin(), m_Panes.end(), [](const auto& pPane) { return pPane->IsClosed(); })) {
        pInner->restoreState(first);   // a program without any pane looks broken
        // Lets the first Layout apply the sizes given at creation after all.
        m_bRestored = false;
    }
    RequestWindows();
    return m_bRestored;
}
