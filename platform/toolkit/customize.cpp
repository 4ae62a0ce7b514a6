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
    const auto& all = bars.GetToolBars();
    for (const auto& pBar : all) {
        auto* pItem = new QListWidgetItem(ToQt(pBar->GetTitle()), pList);
        pItem->setCheckState(pBar->IsVisible() ? Qt::Checked : Qt::Unchecked);
    }
    QObject::connect(pList, &QListWidget::itemChanged,
                     [&all, pList](QListWidgetItem* pItem) { all[pList->row(pItem)]->Show(pItem->checkState() == Qt::Checked); });
    auto* pLarge = new QCheckBox("Large buttons");
    pLarge->setChecked(!all.empty() && all[0]->GetButtonSize() > SMALL_BUTTONS);
    QObject::connect(pLarge, &QCheckBox::toggled, [&all](bool bLarge) {
        for (const auto& pBar : all)
            pBar->SetButtonSize(bLarge ? LARGE_BUTTONS : SMALL_BUTTONS);
    });
    pLayout->addWidget(pList);
    pLayout->addWidget(pLarge);
    return pPage;
}

void CollectCommands(const CMenu& menu, std::vector<UINT>& commands)
{
    for (const CMenu::Item& item : menu.m_Items) {
        if (item.pPopup)
            CollectCommands(*item.pPopup, commands);
        else if (item.nID)
            commands.push_back(item.nID);
    }
}

/// Commands by popup of the menu, to be added to a bar or removed from it.
QWidget* MakeCommandsPage(CCommandBars& bars, const CMenu& menu)
{
    auto* pPage = new QWidget;
    auto* pLayout = new QGridLayout(pPage);
    auto* pCategories = new QListWidget;
    auto* pCommands = new QListWidget;
    auto* pBars = new QComboBox;
    auto* pButtons = new QListWidget;
    auto* pAdd = new QPushButton("Add >>");
    auto* pRemove = new QPushButton("Remove");
    const auto& all = bars.GetToolBars();

    const auto addRow = [&menu](QListWidget* pList, UINT nID) {
        const QString text = nID ? ToQt(GetCommandCaption(menu, nID)) : "----------";
        (new QListWidgetItem(GetCommandIcon(nID), text, pList))->setData(Qt::UserRole, nID);
    };
    const auto showCommands = [=, &menu](int nCategory) {
        std::vector<UINT> commands;
        if (nCategory >= 0 && nCategory + 1 < pCategories->count())
            CollectCommands(*menu.m_Items[pCategories->item(nCategory)->data(Qt::UserRole).toInt()].pPopup, commands);
        else
            CollectCommands(menu, commands);
        pCommands->clear();
        for (const UINT nID : commands)
            addRow(pCommands, nID);
    };
    const auto showButtons = [=, &all](int nBar) {
        pButtons->clear();
        if (nBar < 0)
            return;
        for (const UINT nID : all[nBar]->GetCommands())
            addRow(pButtons, nID);
    };
    for (int i = 0; i < menu.GetMenuItemCount(); ++i) {
        if (!menu.m_Items[i].pPopup)
            continue;
        CString strCaption = menu.m_Items[i].strText;
        std::erase(strCaption, '&');
        (new QListWidgetItem(ToQt(strCaption), pCategories))->setData(Qt::UserRole, i);
    }
    pCategories->addItem("All Commands");
    for (const auto& pBar : all)
        pBars->addItem(ToQt(pBar->GetTitle()));

    QObject::connect(pCategories, &QListWidget::currentRowChanged, showCommands);
    QObject::connect(pBars, &QComboBox::currentIndexChanged, showButtons);
    const auto changeBar = [=, &all](auto change) {
        CToolBar& bar = *all[pBars->currentIndex()];
        std::vector<UINT> commands = bar.GetCommands();
        change(commands);
        bar.SetCommands(commands);
        showButtons(pBars->currentIndex());
    };
    QObject::connect(pAdd, &QPushButton::clicked, [=] {
        const QListWidgetItem* pItem = pCommands->currentItem();
        if (!pItem || pBars->currentIndex() < 0)
            return;
        changeBar([nID = pItem->data(Qt::UserRole).toUInt()](std::vector<UINT>& commands) {
            if (std::find(commands.begin(), commands.end(), nID) == commands.end())
                commands.push_back(nID);
        });
    });
    QObject::connect(pRemove, &QPushButton::clicked, [=] {
        if (const int nRow = pButtons->currentRow(); nRow >= 0)
            changeBar([nRow](std::vector<UINT>& commands) { commands.erase(commands.begin() + nRow); });
    });
    pCategories->setCurrentRow(0);
    showButtons(pBars->currentIndex());

    pLayout->addWidget(new QLabel("Categories"), 0, 0);
    pLayout->addWidget(new QLabel("Commands"), 0, 1);
    pLayout->addWidget(pBars, 0, 3);
    pLayout->addWidget(pCategories, 1, 0, 3, 1);
    pLayout->addWidget(pCommands, 1, 1, 3, 1);
    pLayout->addWidget(pAdd, 1, 2);
    pLayout->addWidget(pRemove, 2, 2);
    pLayout->addWidget(pButtons, 1, 3, 3, 1);
    return pPage;
}

}

void CCommandBars::Customize()
{
    const CMenu* pMenu = m_pFrame->GetMenu();
    if (IsUnattended() || !pMenu)
        return;
    QDialog dialog(GetWidget(m_pFrame->m_hWnd));
    dialog.setWindowTitle("Customize");
    dialog.setModal(true);
    auto* pLayout = new QVBoxLayout(&dialog);
    auto* pPages = new QTabWidget;
    pPages->addTab(MakeBarsPage(*this), "Toolbars");
    pPages->addTab(MakeCommandsPage(*this, *pMenu), "Commands");
    auto* pClose = new QDialogButtonBox(QDialogButtonBox::Close);
    QObject::connect(pClose, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    pLayout->addWidget(pPages);
    pLayout->addWidget(pClose);
    dialog.resize(640, 400);
    dialog.show();
    ServeUntil([&] { return !dialog.isVisible(); });
}
