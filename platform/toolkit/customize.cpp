/*
 * Builds and runs a modal dialog in which the user shows or hides toolbars, sets the size of their
 * buttons and edits the commands they hold. One page acts on the bars straight from its signal
 * handlers. The other fills lists from the menu and the selected bar and writes an edit back at
 * once, so closing the dialog has nothing to apply or undo. Rows are mapped back to bars by index,
 * so the number and order of the bars must stay as they are while the dialog is open.
 */
#include "commandicons.h"
#include "qttext.h"
#include "qtwindow.h"
#include "toolframe.h"
#include <QCheckBox>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>
#include <algorithm>

namespace {

constexpr int SMALL_BUTTONS = 16;
constexpr int LARGE_BUTTONS = 24;

/// Which bars are shown, and how large their buttons are.
QWidget* MakeBarsPage(CCommandBars& bars)
{
    auto* pPage = new QWidget;
    auto* pLayout = new QVBoxLayout(pPage);
    auto* pList = new QListWidget;
    // The handlers below run long after this function has returned, so this has to refer to the
    // container of the bars themselves and not to a temporary.
    const auto& all = bars.GetToolBars();
    for (const auto& pBar : all) {
        auto* pItem = new QListWidgetItem(ToQt(pBar->GetTitle()), pList);
        pItem->setCheckState(pBar->IsVisible() ? Qt::Checked : Qt::Unchecked);
    }
    // Connected after the rows are filled, because setting a check state emits itemChanged too.
    // The row serves as the index of the bar, which holds as long as rows are added in the order
    // of the bars and the list is not sorted.
    QObject::connect(pList, &QListWidget::itemChanged,
                     [&all, pList](QListWidgetItem* pItem) { all[pList->row(pItem)]->Show(pItem->checkState() == Qt::Checked); });
    auto* pLarge = new QCheckBox("Large buttons");
    // The first bar stands for the others, since the toggle gives them one common size. Without
    // bars the box starts unchecked.
    pLarge->setChecked(!all.empty() && all[0]->GetButtonSize() > SMALL_BUTTONS);
    QObject::connect(pLarge, &QCheckBox::toggled, [&all](bool bLarge) {
        for (const auto& pBar : all)
            pBar->SetButtonSize(bLarge ? LARGE_BUTTONS : SMALL_BUTTONS);
    });
    pLayout->addWidget(pList);
    pLayout->addWidget(pLarge);
    return pPage;
}

// Walks depth first, so the commands of a submenu stand where its popup stands. Items with ID 0
// are left out, and a command that occurs twice in the menu is listed twice.
void CollectCommands(const CMenu& menu, std::vector<UINT>& commands)
{
    for (const CMenu::Item& item : menu.m_Items) {
        if (item.pPopup)
            CollectCommands(*item.pPopup, commands);
        else if (item.nID && item.nID != ID_VIEW_PANES)
            commands.push_back(item.nID);
    }
}

/// Commands by popup of the menu, to be added to a bar or removed from it.
class CommandsPage : public QWidget
{
public:
    CommandsPage(CCommandBars& bars, const CMenu& menu);

private:
    void PlaceWidgets();
    void AddRow(QListWidget* pList, UINT nID) const;
    void ShowCommands(int nCategory);
    void ShowButtons(int nBar);
    void AddButton();
    void RemoveButton();
    void SetCommands(const std::vector<UINT>& commands);
    // Needs a current bar: an index of -1 would reach outside the container. The callers test the
    // index first, or have a button row, which implies a bar.
    CToolBar& GetBar() const { return *m_Bars.GetToolBars()[m_pBars->currentIndex()]; }

    CCommandBars& m_Bars;
    const CMenu& m_Menu;
    QListWidget* m_pCategories = new QListWidget;   // the last one holds all commands
    QListWidget* m_pCommands = new QListWidget;
    QComboBox* m_pBars = new QComboBox;
    // Row n is command n of the selected bar, separators included.
    QListWidget* m_pButtons = new QListWidget;
    QPushButton* m_pAdd = new QPushButton("Add >>");
    QPushButton* m_pRemove = new QPushButton("Remove");
};

CommandsPage::CommandsPage(CCommandBars& bars, const CMenu& menu) : m_Bars(bars), m_Menu(menu)
{
    PlaceWidgets();
    // A category keeps the index of its popup, as items without a popup get no row. If item 1 is a
    // plain command, popup 2 stands in row 1.
    for (int i = 0; i < menu.GetMenuItemCount(); ++i) {
        if (!menu.m_Items[i].pPopup)
            continue;
        CString strCaption = menu.m_Items[i].strText;
        std::erase(strCaption, '&');
        (new QListWidgetItem(ToQt(strCaption), m_pCategories))->setData(Qt::UserRole, i);
    }
    m_pCategories->addItem("All Commands");
    for (const auto& pBar : bars.GetToolBars())
        m_pBars->addItem(ToQt(pBar->GetTitle()));

    // Connected after the lists are filled, as adding the first bar already changes the current
    // index of the combo box. ShowButtons is therefore called by hand below, while setCurrentRow
    // reaches ShowCommands through the signal.
    connect(m_pCategories, &QListWidget::currentRowChanged, this, &CommandsPage::ShowCommands);
    connect(m_pBars, &QComboBox::currentIndexChanged, this, &CommandsPage::ShowButtons);
    connect(m_pAdd, &QPushButton::clicked, this, &CommandsPage::AddButton);
    connect(m_pRemove, &QPushButton::clicked, this, &CommandsPage::RemoveButton);
    m_pCategories->setCurrentRow(0);
    ShowButtons(m_pBars->currentIndex());
}

void CommandsPage::PlaceWidgets()
{
    // The layout makes the page the parent of the widgets placed in it, and so the page deletes
    // them.
    auto* pLayout = new QGridLayout(this);
    pLayout->addWidget(new QLabel("Categories"), 0, 0);
    pLayout->addWidget(new QLabel("Commands"), 0, 1);
    pLayout->addWidget(m_pBars, 0, 3);
    pLayout->addWidget(m_pCategories, 1, 0, 3, 1);
    pLayout->addWidget(m_pCommands, 1, 1, 3, 1);
    pLayout->addWidget(m_pAdd, 1, 2);
    pLayout->addWidget(m_pRemove, 2, 2);
    pLayout->addWidget(m_pButtons, 1, 3, 3, 1);
}

// ID 0 is a separator and shows as dashes. The ID is stored with the row, from where AddButton
// reads it back.
void CommandsPage::AddRow(QListWidget* pList, UINT nID) const
{
    const QString text = nID ? ToQt(GetCommandCaption(m_Menu, nID)) : "----------";
    (new QListWidgetItem(GetCommandIcon(nID), text, pList))->setData(Qt::UserRole, nID);
}

void CommandsPage::ShowCommands(int nCategory)
{
    std::vector<UINT> commands;
    // Of four rows, 0 to 2 are popups. Row 3, and -1 for no row, take the whole menu.
    if (nCategory >= 0 && nCategory + 1 < m_pCategories->count())
        CollectCommands(*m_Menu.m_Items[m_pCategories->item(nCategory)->data(Qt::UserRole).toInt()].pPopup, commands);
    else
        CollectCommands(m_Menu, commands);
    m_pCommands->clear();
    for (const UINT nID : commands)
        AddRow(m_pCommands, nID);
}

// The argument is just tested; the bar itself comes from the combo box, so callers pass its
// current index.
void CommandsPage::ShowButtons(int nBar)
{
    m_pButtons->clear();
    if (nBar < 0)
        return;
    for (const UINT nID : GetBar().GetCommands())
        AddRow(m_pButtons, nID);
}

void CommandsPage::AddButton()
{
    const QListWidgetItem* pItem = m_pCommands->currentItem();
    if (!pItem || m_pBars->currentIndex() < 0)
        return;
    const UINT nID = pItem->data(Qt::UserRole).toUInt();
    std::vector<UINT> commands = GetBar().GetCommands();
    // A command that the bar already has is not added a second time.
    if (std::find(commands.begin(), commands.end(), nID) == commands.end())
        commands.push_back(nID);
    SetCommands(commands);
}

void CommandsPage::RemoveButton()
{
    const int nRow = m_pButtons->currentRow();
    if (nRow < 0)
        return;
    std::vector<UINT> commands = GetBar().GetCommands();
    // Erased by position and not by ID, so that of several separators the chosen one goes.
    commands.erase(commands.begin() + nRow);
    SetCommands(commands);
}

void CommandsPage::SetCommands(const std::vector<UINT>& commands)
{
    GetBar().SetCommands(commands);
    // Filled again from the bar, so the list shows what the bar has actually taken.
    ShowButtons(m_pBars->currentIndex());
}

}

void CCommandBars::Customize()
{
    const CMenu* pMenu = m_pFrame->GetMenu();
    // The wait below ends when the dialog is closed, which nobody would do in an unattended run.
    if (IsUnattended() || !pMenu)
        return;
    QDialog dialog(GetWidget(m_pFrame->m_hWnd));
    dialog.setWindowTitle("Customize");
    dialog.setModal(true);
    auto* pLayout = new QVBoxLayout(&dialog);
    auto* pPages = new QTabWidget;
    pPages->addTab(MakeBarsPage(*this), "Toolbars");
    pPages->addTab(new CommandsPage(*this, *pMenu), "Commands");
    auto* pClose = new QDialogButtonBox(QDialogButtonBox::Close);
    QObject::connect(pClose, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    pLayout->addWidget(pPages);
    pLayout->addWidget(pClose);
    dialog.resize(640, 400);
    dialog.show();
    // show() returns at once, so this keeps the function, and with it the dialog on its stack,
    // alive until the dialog is hidden. Closing by the button gets there through reject.
    ServeUntil([&] { return !dialog.isVisible(); });
}
