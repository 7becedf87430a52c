#include "Products/Mirell/Chrome/CommandActions.h"

#include "Common/ThemeLib/Theme.h"
#include "Common/Utils/CStopwatch.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellUsageTracker.h"
#include "Products/Mirell/Chrome/CommandTarget.h"

#include <QAction>
#include <QClipboard>
#include <QFile>
#include <QGuiApplication>
#include <QJsonDocument>
#include <QMenu>
#include <QMenuBar>
#include <QTimerEvent>

using orv::ResourceLibrary;
using namespace Qt::StringLiterals;

namespace {

QJsonDocument ReadResource(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        qWarning("%s is missing", qPrintable(path));
        return {};
    }
    QJsonParseError error;
    const auto document = QJsonDocument::fromJson(file.readAll(), &error);
    if (error.error != QJsonParseError::NoError)
        qWarning("%s, byte %d: %s", qPrintable(path), error.offset, qPrintable(error.errorString()));
    return document;
}

// "Name" or "Sentence for the status bar\nName"
QString CommandText(int id)
{
    static const QHash<int, QString> s_texts
        = ReadCommandTable(u":/%1/menus/commands.json"_s.arg(ResourceLibrary::LanguageId()));
    const auto found = s_texts.constFind(id);
    return found != s_texts.constEnd() ? *found : ResourceLibrary::Has(id) ? orv::Str(id) : QString();
}

QString IconName(int id)
{
    static const QHash<int, QString> s_icons = ReadCommandTable(u":/icons/commands.json"_s);
    return s_icons.value(id);
}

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

} // namespace

QHash<int, QString> ReadCommandTable(const QString& path)
{
    QHash<int, QString> table;
    const QJsonObject entries = ReadResource(path).object();
    for (auto entry = entries.begin(); entry != entries.end(); ++entry)
        table.insert(entry.key().toInt(), entry->toString());
    return table;
}

QJsonArray ReadMenuResource(int number)
{
    return ReadResource(ResourceLibrary::MenuPath(number)).array();
}

QString CommandName(int id, NameStyle style)
{
    const QString name = CommandText(id).section(u'\n', -1);
    if (style == NameStyle::Mnemonic)
        return name;
    QString plain = name;
    return plain.replace(u"&&"_s, u"\x1"_s).remove(u'&').replace(u'\x1', u'&');
}

QString CommandHint(int id)
{
    const QString text = CommandText(id);
    return text.contains(u'\n') ? text.section(u'\n', 0, 0) : QString();
}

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
    if (const QString icon = IconName(id); !icon.isEmpty())
        action->setIcon(ThemeIcon(icon));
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

CommandActions::Shortcuts CommandActions::ReadShortcuts(int menu)
{
    Shortcuts shortcuts;
    const QJsonObject commands
        = ReadResource(ResourceLibrary::MenuPath(menu).replace(u".json"_s, u".keys.json"_s)).object();
    for (auto command = commands.begin(); command != commands.end(); ++command)
        for (const QJsonValue& key : command->toArray())
            shortcuts[command.key().toInt()].append(QKeySequence(key.toString()));
    return shortcuts;
}

void CommandActions::LoadShortcuts(int menu, const QStringList& changed)
{
    Shortcuts shortcuts = ReadShortcuts(menu);
    for (const QString& command : changed) {
        const QString keys = command.section(u'=', 1);
        shortcuts[command.section(u'=', 0, 0).toInt()]
            = keys.isEmpty() ? QList<QKeySequence>() : QKeySequence::listFromString(keys);
    }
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
    const std::function<void(const QJsonArray&, const QString&)> collect = [&](const QJsonArray& items, QString name) {
        for (const QJsonValue& item : items)
            if (item.isObject())
                collect(item["items"_L1].toArray(), name + u" › "_s + item["text"_L1].toString());
            else if (const int id = item.toInt();
                     id && Get(id)->isVisible() && !std::ranges::count(commands, id, &MenuCommand::id))
                commands.push_back({id, name.remove(u'&')});
    };
    for (const QJsonValue& item : ReadMenuResource(menu))
        collect(item["items"_L1].toArray(), item["text"_L1].toString());
    return commands;
}

QMenu* CommandActions::MakeNamedMenu(const QJsonObject& entry, QWidget* parent)
{
    const QJsonValue text = entry["text"_L1];
    auto* menu = new QMenu(text.isString() ? text.toString() : orv::Str(text.toInt()), parent);
    menu->setObjectName(entry["name"_L1].toString());
    Fill(menu, entry["items"_L1].toArray());
    return menu;
}

void CommandActions::Fill(QMenu* menu, const QJsonArray& items)
{
    for (const QJsonValue& item : items) {
        if (item.isObject())
            menu->addMenu(MakeNamedMenu(item.toObject(), menu));
        else if (const int id = item.toInt())
            menu->addAction(Get(id));
        else
            menu->addSeparator();
    }
    connect(menu, &QMenu::aboutToShow, this, [this, menu] {
        Q_EMIT MenuAboutToShow(menu);
        UpdateUI();
        HideEmptySubMenus(menu->actions());
    });
}

void CommandActions::FillMenuBar(QMenuBar* bar, int number)
{
    for (const QJsonValue& item : ReadMenuResource(number))
        if (!item["keysOnly"_L1].toBool())
            bar->addMenu(MakeNamedMenu(item.toObject(), bar));
    HideEmptySubMenus(bar->actions());
}

QMenu* CommandActions::MakeMenu(int number, QWidget* parent)
{
    auto* menu = new QMenu(parent);
    Fill(menu, ReadMenuResource(number));
    return menu;
}

QMenu* CommandActions::MakeSubMenu(int number, int index, QWidget* parent)
{
    return MakeNamedMenu(ReadMenuResource(number).at(index).toObject(), parent);
}

void CommandActions::Update(int id, QAction* action)
{
    CmdUI ui{id};
    action->setVisible(m_target->OnCmdMsg(id, &ui) && ui.isShown);
    action->setEnabled(ui.enabled);
    action->setCheckable(ui.checkable);
    if (ui.checkable)
        action->setChecked(ui.checked);
    action->setText(ui.text.isEmpty() ? CommandName(id, NameStyle::Mnemonic) : ui.text);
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

// A key reaches only commands that are available. Quick typists press it before the update that is due.
bool CommandActions::eventFilter(QObject* object, QEvent* event)
{
    if (event->type() == QEvent::ShortcutOverride && m_updateGate.isActive())
        UpdateUI();
    return QObject::eventFilter(object, event);
}
