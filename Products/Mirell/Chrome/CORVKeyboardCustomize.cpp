#include "Products/Mirell/Chrome/CORVKeyboardCustomize.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Controls/SearchField.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CKeysEdit.h"
#include "Products/Mirell/Chrome/CommandActions.h"

#include <QApplication>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

constexpr int CommandRole = Qt::UserRole;

void ForEachItem(const QTreeWidget& list, const std::function<void(QTreeWidgetItem*)>& call)
{
    for (QTreeWidgetItemIterator item(const_cast<QTreeWidget*>(&list)); *item; ++item)
        if ((*item)->data(0, CommandRole).isValid())
            call(*item);
}

// With the other windows that have these menus now. Keys of categories and keywords travel through the catalog.
void ShareCustomShortcuts(const CommandActions& changed, const Shortcuts& keys)
{
    for (const QWidget* window : QApplication::topLevelWidgets()) {
        auto* actions = window->findChild<CommandActions*>({}, Qt::FindDirectChildrenOnly);
        if (!actions || actions == &changed || actions->GetKeysMenu() != changed.GetKeysMenu())
            continue;
        for (const auto& [command, sequences] : keys.asKeyValueRange())
            if (command > 0)
                actions->SetShortcuts(command, sequences);
    }
}

} // namespace

QIcon IconInList(CommandActions& actions, int command)
{
    if (const QIcon icon = command ? actions.Get(command)->icon() : QIcon(); !icon.isNull())
        return icon;
    QPixmap empty(16, 16);
    empty.fill(Qt::transparent);
    return empty;
}

CORVKeyboardCustomize::CORVKeyboardCustomize(CommandActions& actions, int menu, QWidget* parent)
    : QWidget(parent)
    , m_actions(actions)
    , m_menu(menu)
    , m_find(new QLineEdit)
    , m_list(new QTreeWidget)
    , m_pressed(new CKeysEdit)
    , m_note(Note({}))
    , m_assign(PushButton(Str(119001, "Assign")))
    , m_remove(PushButton(Str(119002, "Remove")))
{
    MakeSearchField(*m_find, Str(119003, "Find a command"));
    connect(m_find, &QLineEdit::textChanged, this, [this] {
        ShowFound();
        m_list->setCurrentItem(nullptr); // else one that isn't seen any more would get the next keys
    });
    m_list->setProperty(StyleMark::Framed, true);
    m_list->setHeaderLabels({Str(119004, "Commands"), Str(119005, "Keys")});
    m_list->setRootIsDecorated(true);
    m_list->setMinimumHeight(260);
    m_list->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    m_list->header()->setSectionResizeMode(1, QHeaderView::ResizeToContents);
    m_pressed->setAccessibleName(Str(119006, "New keys"));

    auto* keys = new QHBoxLayout;
    keys->setSpacing(8);
    auto* label = new QLabel(Str(119006, "New keys"));
    label->setBuddy(m_pressed);
    keys->addWidget(label);
    keys->addWidget(m_pressed, 1);
    keys->addWidget(m_assign);
    keys->addWidget(m_remove);
    QPushButton* reset = PushButton(Str(119007, "Reset all keys"));
    auto* foot = new QHBoxLayout;
    foot->addWidget(m_note, 1);
    foot->addWidget(reset);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(Look::RowGap);
    column->addWidget(m_find);
    column->addWidget(m_list, 1);
    column->addLayout(keys);
    column->addLayout(foot);

    connect(m_list, &QTreeWidget::currentItemChanged, this, &CORVKeyboardCustomize::OnCurrentChanged);
    connect(m_pressed, &QKeySequenceEdit::keySequenceChanged, this, &CORVKeyboardCustomize::OnKeysPressed);
    connect(m_assign, &QPushButton::clicked, this, &CORVKeyboardCustomize::Assign);
    connect(m_remove, &QPushButton::clicked, this, &CORVKeyboardCustomize::Remove);
    connect(reset, &QPushButton::clicked, this, &CORVKeyboardCustomize::ResetAll);
    AddCommands();
    OnCurrentChanged();
}

void CORVKeyboardCustomize::ShowFound()
{
    for (int heading = 0; heading < m_list->topLevelItemCount(); ++heading)
        m_list->topLevelItem(heading)->setHidden(true);
    const QStringList words = m_find->text().split(u' ', Qt::SkipEmptyParts);
    ForEachItem(*m_list, [&](QTreeWidgetItem* item) {
        const QString name = item->parent()->text(0) + u' ' + item->text(0); // "sort size"
        item->setHidden(
            std::ranges::any_of(words, [&](const QString& word) { return !name.contains(word, Qt::CaseInsensitive); }));
        if (!item->isHidden())
            item->parent()->setHidden(false);
    });
}

void CORVKeyboardCustomize::AddCommands()
{
    const auto listed = m_actions.GetMenuCommands(m_menu);
    // Also of those that can't be used just now: later the same keys would have two users.
    for (const QAction* action : m_actions.findChildren<QAction*>(Qt::FindDirectChildrenOnly))
        m_keys[action->data().toInt()] = action->shortcuts();
    QHash<QString, QTreeWidgetItem*> menus;
    for (const auto& [id, menu] : listed) {
        QTreeWidgetItem*& heading = menus[menu];
        if (!heading)
            heading = AddHeading(menu);
        auto* item = new QTreeWidgetItem(heading, {CommandName(id)});
        item->setData(0, CommandRole, id);
        item->setIcon(0, IconInList(m_actions, id));
        ShowKeys(item);
    }
}

QTreeWidgetItem* CORVKeyboardCustomize::AddHeading(const QString& text)
{
    auto* heading = new QTreeWidgetItem(m_list, {text});
    heading->setFont(0, Look::Strong());
    heading->setExpanded(true);
    return heading;
}

void CORVKeyboardCustomize::AddOthers(
    const QString& heading, const std::vector<Other>& others, bool (*canKeep)(const QKeySequence&))
{
    QList<QTreeWidgetItem*> items;
    for (const Other& other : others) {
        const int id = -1 - static_cast<int>(m_others.size());
        m_others[id] = other;
        m_others[id].canKeep = canKeep;
        if (!other.keys.isEmpty())
            m_keys[id] = {other.keys};
        items.append(new QTreeWidgetItem({other.name}));
        items.last()->setData(0, CommandRole, id);
        ShowKeys(items.last());
    }
    if (items.isEmpty())
        return;
    AddHeading(heading)->addChildren(items);
    ShowFound();
}

QString CORVKeyboardCustomize::NameOf(int id) const
{
    return id < 0 ? m_others[id].name : CommandName(id);
}

void CORVKeyboardCustomize::ShowKeys(QTreeWidgetItem* item)
{
    item->setText(1,
        QKeySequence::listToString(m_keys.value(item->data(0, CommandRole).toInt()), QKeySequence::NativeText)
            .replace(u"; "_s, u", "_s));
}

int CORVKeyboardCustomize::Current() const
{
    const QTreeWidgetItem* item = m_list->currentItem();
    return item ? item->data(0, CommandRole).toInt() : 0;
}

int CORVKeyboardCustomize::FindUser(const QKeySequence& keys) const
{
    for (auto command = m_keys.begin(); command != m_keys.end(); ++command)
        if (command->contains(keys))
            return command.key();
    return 0;
}

void CORVKeyboardCustomize::OnCurrentChanged()
{
    m_pressed->clear();
    m_pressed->setEnabled(Current() != 0);
    m_remove->setEnabled(!m_keys.value(Current()).isEmpty());
    OnKeysPressed({});
}

void CORVKeyboardCustomize::OnKeysPressed(const QKeySequence& keys)
{
    const int user = keys.isEmpty() ? 0 : FindUser(keys);
    const QAction* other = m_actions.FindUser(keys);
    const bool isTaken
        = m_others.isEmpty() && other && !other->data().isValid(); // by no command: it can't be taken away here
    m_assign->setEnabled(
        !keys.isEmpty() && user != Current() && !isTaken && (Current() >= 0 || m_others[Current()].canKeep(keys)));
    m_note->setText(isTaken             ? Str(119008, "These keys belong to “%1” now.").arg(other->text())
            : user && user != Current() ? Str(119008, "These keys belong to “%1” now.").arg(NameOf(user))
            : Current() > 0             ? CommandHint(Current())
                                        : QString());
}

void CORVKeyboardCustomize::Assign()
{
    const QKeySequence keys = m_pressed->keySequence();
    if (const int user = FindUser(keys))
        m_keys[user].removeAll(keys);
    if (Current() < 0)
        m_keys[Current()].clear();
    m_keys[Current()].prepend(keys);
    m_list->setFocus(); // else the keyboard falls to "Remove" when this button goes off
    ForEachItem(*m_list, [this](QTreeWidgetItem* item) { ShowKeys(item); });
    OnCurrentChanged();
}

void CORVKeyboardCustomize::Remove()
{
    QList<QKeySequence> keys = m_keys.value(Current()); // others may join the page while the menu is open
    if (keys.size() > 1) {
        QMenu which;
        for (const QKeySequence& each : std::as_const(keys))
            which.addAction(each.toString(QKeySequence::NativeText));
        const QAction* const chosen = which.exec(m_remove->mapToGlobal(QPoint(0, m_remove->height())));
        if (!chosen)
            return;
        keys.removeAt(which.actions().indexOf(chosen));
    } else {
        keys.clear();
    }
    m_keys[Current()] = keys;
    ShowKeys(m_list->currentItem());
    OnCurrentChanged();
}

void CORVKeyboardCustomize::ResetAll()
{
    const auto usual = ReadShortcuts(m_menu);
    QList<QKeySequence> taken; // back from an action or a program that had got them
    for (auto command = m_keys.begin(); command != m_keys.end(); ++command)
        if (command.key() > 0) {
            *command = usual.value(command.key());
            taken += *command;
        }
    for (auto other = m_keys.begin(); other != m_keys.end(); ++other)
        if (other.key() < 0)
            other->removeIf([&](const QKeySequence& keys) { return taken.contains(keys); });
    ForEachItem(*m_list, [this](QTreeWidgetItem* item) { ShowKeys(item); });
    OnCurrentChanged();
}

void CORVKeyboardCustomize::Apply()
{
    bool isStored = true;
    for (auto command = m_keys.begin(); command != m_keys.end(); ++command)
        if (command.key() > 0)
            m_actions.SetShortcuts(command.key(), *command);
        else if (const Other& other = m_others[command.key()]; other.keys != command->value(0))
            isStored &= other.setKeys(command->value(0));
    ShareCustomShortcuts(m_actions, m_keys);
    if (!isStored)
        MirellMessageBox(this, Str(220078, "“%1” couldn't be saved. Check that your home").arg(Str(119005, "Keys")));
}
