#include "Products/Mirell/Chrome/CommandActions.h"

#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/CStopwatch.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellUsageTracker.h"
#include "Products/Mirell/Chrome/CommandTarget.h"

#include <QAction>
#include <QClipboard>
#include <QGuiApplication>
#include <QMenu>
#include <QMenuBar>
#include <QTimerEvent>

using namespace Qt::StringLiterals;

namespace {

// A sub-menu stands in its parent only while it has something to offer.
bool HasVisibleActions(const QMenu& menu)
{
    const auto actions = menu.actions();
    return std::any_of(actions.begin(), actions.end(), [](const QAction* action) {
        if (action->menu())
            return HasVisibleActions(*action->menu());
        return action->isVisible() && !action->isSeparator();
    });
}

void HideEmptySubMenus(const QList<QAction*>& actions)
{
    for (QAction* action : actions)
        if (const QMenu* menu = action->menu())
            action->setVisible(HasVisibleActions(*menu));
}

// The letter that opens it in a menu, or a null one. "&&" is an "&" to read.
QChar GetLetter(const QString& text)
{
    const QString key = QKeySequence::mnemonic(text).toString(QKeySequence::PortableText);
    return key.isEmpty() ? QChar() : key.back();
}

// Where this letter stands, best at the beginning of a word. -1: nowhere.
qsizetype FindLetter(const QString& text, QChar letter)
{
    qsizetype inside = -1;
    for (qsizetype at = 0; at < text.size(); ++at)
        if (text[at].toUpper() == letter) {
            if (at == 0 || text[at - 1].isSpace())
                return at;
            inside = inside < 0 ? at : inside;
        }
    return inside;
}

QString WithoutLetter(QString text)
{
    for (qsizetype at = text.indexOf(u'&'); at >= 0; at = text.indexOf(u'&', at + 2))
        if (text.mid(at + 1, 1) != u"&")
            return text.remove(at, 1);
    return text;
}

QString WithLetter(QString text, QChar letter)
{
    const qsizetype at = letter.isNull() || !GetLetter(text).isNull() ? -1 : FindLetter(text, letter);
    return at < 0 ? text : text.insert(at, u'&');
}

constexpr char s_givenLetter[] = "givenLetter";

// Most commands stand in several menus, and those have no letter of their own that would be taken in one of them. In
// the menu that opens they get what is left there.
void GiveLetters(const QMenu& menu)
{
    QSet<QChar> taken;
    QList<QAction*> others;
    for (QAction* action : menu.actions()) {
        const QChar given = action->property(s_givenLetter).toChar(), now = GetLetter(action->text());
        if (!given.isNull() && given == now)
            action->setText(WithoutLetter(action->text()));
        else if (!now.isNull())
            taken.insert(now);
        action->setProperty(s_givenLetter, {});
        const bool isNamedByUs = action->menu() || FindCommand(action->data().toInt());
        if (GetLetter(action->text()).isNull() && action->isVisible() && !action->isSeparator() && isNamedByUs)
            others << action;
    }
    std::ranges::stable_partition(others, [](const QAction* action) { return action->shortcut().isEmpty(); });
    for (QAction* action : others)
        for (const bool atBeginning : {true, false}) {
            const QString text = action->text();
            for (qsizetype at = 0; at < text.size() && GetLetter(action->text()).isNull(); ++at) {
                const QChar letter = text[at].toUpper();
                const bool isFirst = at == 0 || text[at - 1].isSpace();
                if (!letter.isLetter() || (atBeginning && !isFirst) || taken.contains(letter))
                    continue;
                taken.insert(letter);
                action->setProperty(s_givenLetter, letter);
                action->setText(WithLetter(text, letter));
            }
        }
}

} // namespace

CommandActions::CommandActions(QWidget* frame, CommandTarget* target)
    : QObject(frame)
    , m_frame(frame)
    , m_target(target)
{
    frame->installEventFilter(this);
    connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, this, &CommandActions::ScheduleUpdate);
}

QAction* CommandActions::Get(int id)
{
    QAction*& action = m_actions[id];
    if (action)
        return action;

    action = new QAction(CommandName(id, NameStyle::Mnemonic), this);
    action->setObjectName(QString::number(id));
    action->setData(id);
    action->setStatusTip(CommandHint(id));
    action->setToolTip(CommandName(id));
    if (const CommandInfo* command = FindCommand(id)) {
        if (*command->icon)
            action->setIcon(ThemeIcon(QString::fromLatin1(command->icon)));
        // A finger that rests on a key would delete the next files, too, or paste the same ones ten times.
        action->setAutoRepeat(!command->isFileCommand && !command->pastes);
    }
    connect(action, &QAction::triggered, this, [this, id] {
        CMirellUsageTracker::Note(id);
        std::optional<orv::CStopwatch> timer;
        if (const QString line = ModeSwitchTimingLine(id); !line.isEmpty())
            timer.emplace(line, orv::CStopwatch::Run::Now);
        m_target->OnCmdMsg(id, nullptr);
        ScheduleUpdate();
    });
    Update(id, action);
    return action;
}

const QAction* CommandActions::FindUser(const QKeySequence& keys) const
{
    const QList<QAction*> actions = m_frame->actions();
    const auto user = std::ranges::find_if(
        actions, [&](const QAction* action) { return !keys.isEmpty() && action->shortcuts().contains(keys); });
    return user == actions.end() ? nullptr : *user;
}

void CommandActions::SetShortcuts(int id, const QList<QKeySequence>& keys)
{
    QAction* action = Get(id);
    action->setShortcuts(keys);
    action->setShortcutContext(Qt::WindowShortcut);
    m_frame->addAction(action);
    const QString name = CommandName(id).remove(u"…"_s);
    action->setToolTip(keys.isEmpty() ? name : u"%1 (%2)"_s.arg(name, keys.first().toString(QKeySequence::NativeText)));
}

void CommandActions::LoadShortcuts(int menu, const QStringList& changed)
{
    m_keysMenu = menu;
    Shortcuts shortcuts = ReadShortcuts(menu);
    for (auto action = m_actions.begin(); action != m_actions.end(); ++action)
        if (!shortcuts.contains(action.key()) && !(*action)->shortcuts().isEmpty())
            shortcuts[action.key()] = {}; // of the menu bar before
    for (const QString& command : changed) {
        const QString keys = command.section(u'=', 1);
        shortcuts[command.section(u'=', 0, 0).toInt()]
            = keys.isEmpty() ? QList<QKeySequence>() : QKeySequence::listFromString(keys);
    }
    for (auto action = m_actions.begin(); action != m_actions.end(); ++action)
        if (!shortcuts.contains(action.key()) && !(*action)->shortcuts().isEmpty()) // of another menu bar
            shortcuts[action.key()] = {};
    for (auto command = shortcuts.begin(); command != shortcuts.end(); ++command)
        SetShortcuts(command.key(), *command);
}

QStringList CommandActions::GetChangedShortcuts(int menu) const
{
    QStringList changed;
    const Shortcuts usual = ReadShortcuts(menu);
    for (auto action = m_actions.begin(); action != m_actions.end(); ++action)
        if (const auto keys = (*action)->shortcuts(); keys != usual.value(action.key()))
            changed.append(u"%1=%2"_s.arg(action.key()).arg(QKeySequence::listToString(keys)));
    return changed;
}

std::vector<CommandActions::MenuCommand> CommandActions::GetMenuCommands(int menu)
{
    std::vector<MenuCommand> commands;
    const std::function<void(const MenuItems&, const QString&)> collect = [&](const MenuItems& items, QString name) {
        for (const MenuItem& item : items)
            if (const int id = item.command; !id)
                collect(item.items, name + u" › "_s + item.text);
            else if (Get(id)->isVisible() && !std::ranges::count(commands, id, &MenuCommand::id))
                commands.push_back({id, name.remove(u'&')});
    };
    for (const MenuItem& item : ReadMenu(menu))
        collect(item.items, item.text);
    return commands;
}

QMenu* CommandActions::MakeMenu(const MenuItem& source, QWidget* parent)
{
    auto* menu = new QMenu(source.text, parent);
    menu->setObjectName(source.provider);
    for (const MenuItem& item : source.items) {
        if (item.command)
            menu->addAction(Get(item.command));
        else if (item.text.isEmpty())
            menu->addSeparator();
        else
            menu->addMenu(MakeMenu(item, menu));
    }
    connect(menu, &QMenu::aboutToShow, this, [this, menu] { OnAboutToShow(menu); });
    return menu;
}

void CommandActions::OnAboutToShow(QMenu* menu)
{
    const auto provide = [this](QMenu* filled) {
        if (const auto fill = filled ? m_providers.value(filled->objectName()) : nullptr)
            fill(*filled);
    };
    if (const auto* parent = qobject_cast<QMenu*>(menu->parent()); !parent || !parent->isVisible())
        provide(menu); // it opens by itself, from a bar or a button
    for (const QAction* action : menu->actions())
        provide(action->menu());
    Q_EMIT MenuAboutToShow(menu);
    UpdateUI();
    HideEmptySubMenus(menu->actions());
    if (!m_providers.contains(menu->objectName())) // names that people gave stay as they are
        GiveLetters(*menu);
}

void CommandActions::Provide(const QString& provider, std::function<void(QMenu&)> fill)
{
    m_providers.insert(provider, std::move(fill));
}

void CommandActions::FillMenuBar(QMenuBar* bar, int number)
{
    for (const MenuItem& item : ReadMenu(number))
        if (!item.isKeysOnly)
            bar->addMenu(MakeMenu(item, bar));
    HideEmptySubMenus(bar->actions());
}

QMenu* CommandActions::MakeMenu(const QString& list, QWidget* parent)
{
    return MakeMenu({.items = ReadMenu(list)}, parent);
}

QMenu* CommandActions::MakeMenu(int number, QWidget* parent)
{
    return MakeMenu({.items = ReadMenu(number)}, parent);
}

QMenu* CommandActions::MakeSubMenu(int number, int index, QWidget* parent)
{
    return MakeMenu(ReadMenu(number).at(index), parent);
}

void CommandActions::Update(int id, QAction* action)
{
    CmdUI ui{id};
    action->setVisible(m_target->OnCmdMsg(id, &ui) && ui.isShown);
    action->setEnabled(ui.enabled);
    action->setCheckable(ui.checkable);
    if (ui.checkable) {
        action->setChecked(ui.checked);
        action->setAutoRepeat(false); // a held key would switch it on and off
    }
    action->setText(WithLetter(
        ui.text.isEmpty() ? CommandName(id, NameStyle::Mnemonic) : ui.text, action->property(s_givenLetter).toChar()));
}

void CommandActions::UpdateUI()
{
    m_updateGate.stop();
    for (auto action = m_actions.begin(); action != m_actions.end(); ++action)
        Update(action.key(), *action);
    Q_EMIT Updated();
}

void CommandActions::ScheduleUpdate()
{
    if (!m_updateGate.isActive())
        m_updateGate.start(50, this);
}

void CommandActions::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_updateGate.timerId())
        UpdateUI();
    else
        QObject::timerEvent(event);
}

// A key reaches only commands that are available, and nobody may have asked for an update yet: a busy program gets a
// click and the key after it at once, and what the click selected is told after both.
bool CommandActions::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::ShortcutOverride)
        UpdateUI();
    return QObject::eventFilter(object, event);
}
