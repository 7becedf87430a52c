#include "Products/Mirell/Chrome/CMirellToolbarCustomize.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellToolBar.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Chrome/CORVKeyboardCustomize.h"

#include <QComboBox>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QTabWidget>
#include <QToolButton>
#include <QTreeWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;
using orv::TextId;

namespace {

constexpr int CommandRole = Qt::UserRole;

} // namespace

CMirellToolbarCustomize::CMirellToolbarCustomize(QWidget* frame, CommandActions& actions, CMirellToolBar& bar, int menu)
    : CMirellDialog(frame, Str(1043, "Customise"), 620)
    , m_actions(actions)
    , m_barChoice(new QComboBox)
    , m_commands(new QTreeWidget)
    , m_buttons(new QListWidget)
    , m_keyboard(new CORVKeyboardCustomize(actions, menu))
{
    auto* tabs = new QTabWidget;
    tabs->addTab(MakeBarPage(menu), Str(1044, "Toolbar"));
    tabs->addTab(m_keyboard, Str(119009, "Keyboard"));
    for (int page = 0; page < tabs->count(); ++page)
        tabs->widget(page)->setContentsMargins(0, Look::RowGap, 0, 0);
    Body()->addWidget(tabs);
    SetAction(Str(119010, "Apply"));
    AddBar(bar);
}

void CMirellToolbarCustomize::AddBar(CMirellToolBar& bar)
{
    m_bars.push_back({&bar, bar.GetCommands()});
    m_barChoice->addItem(bar.windowTitle());
    m_barChoice->setVisible(m_bars.size() > 1);
}

void CMirellToolbarCustomize::ShowBar(int index)
{
    if (m_shownBar >= 0)
        m_bars[m_shownBar].commands = GetButtons();
    m_shownBar = index;
    ShowButtons(m_bars[index].commands);
}

QWidget* CMirellToolbarCustomize::MakeBarPage(int menu)
{
    m_commands->setProperty(StyleMark::Framed, true);
    m_commands->setHeaderHidden(true);
    m_commands->setAccessibleName(Str(119004, "Commands"));
    QHash<QString, QTreeWidgetItem*> headings;
    for (const auto& [id, name] : m_actions.GetMenuCommands(menu)) {
        QTreeWidgetItem*& heading = headings[name];
        if (!heading) {
            heading = new QTreeWidgetItem(m_commands, {name});
            heading->setFont(0, Look::Strong());
            heading->setExpanded(true);
        }
        auto* item = new QTreeWidgetItem(heading, {CommandName(id)}); // without an icon its button has the name
        item->setIcon(0, IconInList(m_actions, id));
        item->setData(0, CommandRole, id);
    }
    m_barChoice->setObjectName(u"Bar"_s);
    m_barChoice->setAccessibleName(Str(1044, "Toolbar"));
    connect(m_barChoice, &QComboBox::currentIndexChanged, this, &CMirellToolbarCustomize::ShowBar);
    m_buttons->setProperty(StyleMark::Framed, true);
    m_buttons->setIconSize({16, 16});
    m_buttons->setMinimumHeight(320);
    m_buttons->setDragDropMode(QAbstractItemView::InternalMove);
    m_buttons->setAccessibleName(Str(119011, "Buttons in the toolbar"));

    auto* moves = new QVBoxLayout;
    moves->addStretch();
    const auto addButton = [&](const QString& icon, int text, auto clicked) {
        QToolButton* button = IconButton(icon, Str(text));
        connect(button, &QToolButton::clicked, this, clicked);
        moves->addWidget(button);
    };
    const auto add = [this] {
        if (const QTreeWidgetItem* item = m_commands->currentItem(); item && item->parent())
            AddButton(item->data(0, CommandRole).toInt());
    };
    const auto move = [this](int by) {
        const int row = m_buttons->currentRow();
        if (row < 0 || row + by < 0 || row + by >= m_buttons->count())
            return;
        m_buttons->insertItem(row + by, m_buttons->takeItem(row));
        m_buttons->setCurrentRow(row + by);
    };
    addButton(u"plus-lg"_s, TextId(119012, "Add the command"), add);
    addButton(u"dash-lg"_s, TextId(119013, "Remove the button"), [this] { delete m_buttons->currentItem(); });
    addButton(u"vr"_s, TextId(119014, "Add a separator"), [this] { AddButton(0); });
    addButton(u"arrow-up"_s, TextId(119015, "Move up"), [move] { move(-1); });
    addButton(u"arrow-down"_s, TextId(119016, "Move down"), [move] { move(+1); });
    moves->addStretch();
    connect(m_commands, &QTreeWidget::itemActivated, this, add);

    const auto column = [](int title, QWidget* list) {
        auto* whole = new QVBoxLayout;
        whole->setSpacing(6);
        whole->addWidget(Heading(Str(title)));
        whole->addWidget(list);
        return whole;
    };
    auto* page = new QWidget;
    auto* row = new QHBoxLayout;
    row->addLayout(column(TextId(119004, "Commands"), m_commands), 1);
    row->addLayout(moves);
    row->addLayout(column(TextId(119011, "Buttons in the toolbar"), m_buttons), 1);
    QPushButton* reset = PushButton(Str(119017, "Usual buttons"));
    connect(reset, &QPushButton::clicked, this, [this] { ShowButtons(m_bars[m_shownBar].bar->GetUsualCommands()); });
    auto* all = new QVBoxLayout(page);
    all->setContentsMargins({});
    all->setSpacing(Look::RowGap);
    all->addWidget(m_barChoice, 0, Qt::AlignLeft);
    all->addLayout(row);
    all->addWidget(reset, 0, Qt::AlignRight);
    return page;
}

void CMirellToolbarCustomize::ShowButtons(const std::vector<int>& commands)
{
    m_buttons->clear();
    for (const int command : commands)
        AddButton(command);
}

void CMirellToolbarCustomize::AddButton(int command)
{
    auto* item = new QListWidgetItem(command ? CommandName(command) : Str(119018, "Separator"));
    item->setIcon(IconInList(m_actions, command));
    item->setData(CommandRole, command);
    m_buttons->insertItem(m_buttons->currentRow() < 0 ? m_buttons->count() : m_buttons->currentRow() + 1, item);
    if (m_buttons->currentRow() >= 0)
        m_buttons->setCurrentItem(item);
}

std::vector<int> CMirellToolbarCustomize::GetButtons() const
{
    std::vector<int> commands;
    for (int row = 0; row < m_buttons->count(); ++row)
        commands.push_back(m_buttons->item(row)->data(CommandRole).toInt());
    return commands;
}

void CMirellToolbarCustomize::accept()
{
    m_bars[m_shownBar].commands = GetButtons();
    for (const auto& [bar, commands] : m_bars)
        bar->SetCommands(commands);
    m_keyboard->Apply();
    CMirellDialog::accept();
}

// ---- In the settings

namespace {

constexpr QLatin1StringView s_shortcuts("Shortcuts"), s_buttons("ToolBar");

} // namespace

void CMirellToolbarCustomize::Restore(const orv::RegKey& key, CommandActions& actions, CMirellToolBar& bar, int menu)
{
    RestoreKeys(key, actions, menu);
    bar.RestoreButtons(key, s_buttons);
}

void CMirellToolbarCustomize::Keep(
    const orv::RegKey& key, const CommandActions& actions, const CMirellToolBar& bar, int menu)
{
    bar.KeepButtons(key, s_buttons);
    KeepKeys(key, actions, menu);
}

void CMirellToolbarCustomize::RestoreKeys(const orv::RegKey& key, CommandActions& actions, int menu)
{
    QStringList keys;
    static_cast<void>(key.GetMultiString(s_shortcuts, keys)); // nobody changed any
    actions.LoadShortcuts(menu, keys);
}

void CMirellToolbarCustomize::KeepKeys(const orv::RegKey& key, const CommandActions& actions, int menu)
{
    key.SetMultiString(s_shortcuts, actions.GetChangedShortcuts(menu));
}
