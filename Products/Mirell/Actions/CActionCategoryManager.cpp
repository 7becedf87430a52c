#include "Products/Mirell/Actions/CActionCategoryManager.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Actions/CActionScriptManager.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QLoggingCategory>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

Q_LOGGING_CATEGORY(logActions, "orv.actions")

constexpr int s_user = int(ActionOrigin::User), s_program = int(ActionOrigin::Program);
const QString s_documentName = u"ActionsCategories.json"_s;
const QString s_version = u"Version"_s, s_major = u"Major"_s, s_minor = u"Minor"_s;
const QString s_categories = u"Categories"_s, s_actions = u"Actions"_s, s_name = u"Name"_s, s_category = u"Category"_s;

constexpr std::pair<ActionCategoryType, QStringView> s_types[]
    = {{ActionCategoryType::General, u"General"}, {ActionCategoryType::Protected, u"Protected"},
        {ActionCategoryType::Phantom, u"Phantom"}, {ActionCategoryType::Error, u"Error"}};

QString ToText(ActionCategoryType type)
{
    return std::ranges::find(s_types, type, &std::pair<ActionCategoryType, QStringView>::first)->second.toString();
}

ActionCategoryType ToType(const QString& name, const QString& text)
{
    const auto known = std::ranges::find(s_types, text, &std::pair<ActionCategoryType, QStringView>::second);
    if (known == std::end(s_types))
        return ActionCategoryType::Error;
    const bool wasBuiltIn = known->first == ActionCategoryType::Protected && name == Str(41053, "HDR");
    return wasBuiltIn ? ActionCategoryType::General : known->first;
}

bool IsStored(ActionCategoryType type)
{
    return type != ActionCategoryType::Phantom; // also one of a newer program, with its actions
}

QByteArray ToDocument(const QJsonObject& categories, const QJsonObject& actions)
{
    return QJsonDocument(QJsonObject{{s_version, QJsonObject{{s_major, 1}, {s_minor, 0}}}, {s_categories, categories},
                             {s_actions, actions}})
        .toJson();
}

// Empty when it is none, or one of another version.
QJsonObject FromDocument(const QByteArray& bytes)
{
    const QJsonObject root = QJsonDocument::fromJson(bytes).object();
    const QJsonObject version = root[s_version].toObject();
    return version[s_major].toDouble() == 1 && version[s_minor].isDouble() ? root : QJsonObject();
}

} // namespace

CActionCategoryManager::CActionCategoryManager(CActionScriptManager& actions)
    : m_actions(actions)
{
}

QString CActionCategoryManager::GetDefaultCategory()
{
    return Str(29666, "My actions");
}

QString CActionCategoryManager::GetInitialCategory() const
{
    const QString first = Str(29840, "Colour");
    return CategoryExists(first) ? first : GetDefaultCategory();
}

void CActionCategoryManager::Load()
{
    {
        const std::lock_guard guard(m_lock);
        m_state = Read({});
    }
    Q_EMIT CategoriesChanged();
}

void CActionCategoryManager::Reload()
{
    {
        const std::lock_guard guard(m_lock);
        State state = Read(m_state);
        if (state == m_state)
            return;
        m_state = std::move(state);
    }
    Q_EMIT CategoriesChanged();
}

CActionCategoryManager::State CActionCategoryManager::Read(const State& known) const
{
    State state;
    for (const int origin : {s_user, s_program}) {
        if (ReadDocument(state, PathCombine(m_actions.GetFolder(ActionOrigin(origin)), s_documentName), origin))
            continue;
        for (const auto& [name, category] : known.categories)
            if (category.origins & origin)
                state.categories.try_emplace(name, category.type).first->second.origins |= origin;
        for (auto action = known.filed.begin(); action != known.filed.end(); ++action)
            if (const ActionPtr there = m_actions.Find(action.key());
                (!there || int(there->origin) == origin) && !state.filed.contains(action.key()))
                state.filed.insert(action.key(), action.value());
    }
    QStringList further = ListFolderFiles(m_actions.GetFolder(ActionOrigin::Program), u".json"_s);
    further.sort();
    for (const QString& path : further)
        if (GetFileNamePart(path).compare(s_documentName, Qt::CaseInsensitive) != 0)
            (void)ReadDocument(state, path, s_program);
    state.categories.try_emplace(GetDefaultCategory(), ActionCategoryType::Phantom, s_user);
    state.categories.try_emplace(Str(29667, "Favourites"), ActionCategoryType::Protected, s_user);
    return state;
}

bool CActionCategoryManager::ReadDocument(State& state, const QString& path, int origin)
{
    const Result<QByteArray> bytes = ReadWholeFile(path);
    if (!bytes)
        return false;
    const QJsonObject document = FromDocument(*bytes);
    if (document.isEmpty())
        qCWarning(logActions) << path << "is damaged or of a newer program";
    else
        Merge(state, document, origin);
    return !document.isEmpty();
}

// What was read first stays.
void CActionCategoryManager::Merge(State& state, const QJsonObject& document, int origin)
{
    const QJsonObject categories = document[s_categories].toObject(), actions = document[s_actions].toObject();
    for (auto category = categories.begin(); category != categories.end(); ++category)
        if (!category.key().trimmed().isEmpty())
            state.categories.try_emplace(category.key(), ToType(category.key(), category->toString()))
                .first->second.origins
                |= origin;
    for (auto action = actions.begin(); action != actions.end(); ++action)
        if (const QString name = action->toObject()[s_category].toString(); !name.isEmpty())
            if (!state.filed.contains(action.key()))
                state.filed[action.key()] = name;
}

QStringList CActionCategoryManager::GetCategoryNames() const
{
    const std::lock_guard guard(m_lock);
    QStringList names;
    for (const auto& [name, category] : m_state.categories)
        names << name;
    return names;
}

bool CActionCategoryManager::CategoryExists(const QString& name) const
{
    const std::lock_guard guard(m_lock);
    return m_state.categories.contains(name);
}

ActionCategoryType CActionCategoryManager::GetCategoryType(const QString& name) const
{
    const std::lock_guard guard(m_lock);
    const auto found = m_state.categories.find(name);
    return found == m_state.categories.end() ? ActionCategoryType::Error : found->second.type;
}

QString CActionCategoryManager::GetActionCategory(const QString& guid) const
{
    const std::lock_guard guard(m_lock);
    const auto found = m_state.categories.find(m_state.filed.value(guid));
    return found == m_state.categories.end() ? GetDefaultCategory() : found->first;
}

Actions CActionCategoryManager::GetActionsOf(const QString& category) const
{
    Actions actions = m_actions.GetActions();
    std::erase_if(actions, [&](const ActionPtr& action) {
        return GetActionCategory(action->GetGuid()).compare(category, Qt::CaseInsensitive) != 0;
    });
    return actions;
}

// ---- Changes

Result<> CActionCategoryManager::Change(const std::function<void(State&)>& change)
{
    {
        const std::lock_guard guard(m_lock);
        State changed = Read(m_state); // another computer may share the folder, or its drive was missing
        change(changed);
        for (const int origin : {s_user, s_program})
            if (const Result<> written = Write(changed, origin); !written)
                return written;
        m_state = std::move(changed);
    }
    Q_EMIT CategoriesChanged();
    return {};
}

Result<> CActionCategoryManager::Write(const State& state, int origin) const
{
    QJsonObject categories, actions;
    for (const auto& [name, category] : state.categories)
        if (category.origins & origin && IsStored(category.type))
            categories[name] = ToText(category.type);
    const auto file = [&](const QString& guid, const QString& name) {
        const auto category = state.categories.find(state.filed.value(guid));
        if (category != state.categories.end() && IsStored(category->second.type))
            actions[guid] = QJsonObject{{s_name, name}, {s_category, category->first}};
    };
    for (const ActionPtr& action : m_actions.GetActions())
        if (int(action->origin) == origin)
            file(action->GetGuid(), action->GetName());
    const QString folder = m_actions.GetFolder(ActionOrigin(origin));
    if (const Result<> made = CreateFolders(folder); !made)
        return made;
    const QString path = PathCombine(folder, s_documentName);
    const Result<QByteArray> present = ReadWholeFile(path);
    // Of an action that is in the trash, or still on its way from another computer.
    const QJsonObject before = FromDocument(present.value_or(QByteArray()))[s_actions].toObject();
    for (auto action = before.begin(); action != before.end(); ++action)
        if (!m_actions.Find(action.key()))
            file(action.key(), action->toObject()[s_name].toString());
    const QByteArray document = ToDocument(categories, actions);
    if (present && *present == document)
        return {};
    if (FileExists(path) && (!present || FromDocument(*present).isEmpty())) // nobody has read what it says
        if (const Result<> aside = RenameFile(path, MakeUniqueFileName(path + u".unreadable"_s)); !aside)
            return aside;
    return ReplaceFile(path, document);
}

void CActionCategoryManager::File(State& state, const QString& guid, const QString& category) const
{
    const ActionPtr action = m_actions.Find(guid);
    const auto [found, isNew] = state.categories.try_emplace(category);
    found->second.origins |= action ? int(action->origin) : s_user;
    state.filed[guid] = found->first;
}

Result<> CActionCategoryManager::AddCategory(const QString& name)
{
    if (CategoryExists(name))
        return {};
    return Change([&](State& state) { state.categories[name].origins = s_user; });
}

Result<> CActionCategoryManager::DeleteCategory(const QString& name)
{
    if (GetCategoryType(name) != ActionCategoryType::General)
        return Failure("the category can't be deleted", EPERM);
    return Change([&](State& state) {
        state.categories.erase(name);
        state.filed.removeIf([&](auto action) { return action.value().compare(name, Qt::CaseInsensitive) == 0; });
    });
}

Result<> CActionCategoryManager::MoveActions(const QStringList& guids, const QString& category)
{
    return Change([&](State& state) {
        for (const QString& guid : guids)
            File(state, guid, category);
    });
}

Result<> CActionCategoryManager::MoveActions(const QHash<QString, QString>& categories)
{
    return Change([&](State& state) {
        for (auto action = categories.begin(); action != categories.end(); ++action)
            File(state, action.key(), *action);
    });
}

Result<> CActionCategoryManager::Save()
{
    return Change([](State&) {});
}

Result<> CActionCategoryManager::LoadAndTakeAlong()
{
    const State before = [this] {
        const std::lock_guard guard(m_lock);
        return m_state;
    }();
    Load();
    return Change([&](State& state) {
        for (const auto& [name, category] : before.categories)
            state.categories.try_emplace(name, category.type).first->second.origins |= category.origins;
        state.filed.insert(before.filed);
    });
}

// ---- Packages

QByteArray CActionCategoryManager::ExportCategories(const QStringList& guids) const
{
    QJsonObject categories, actions;
    for (const QString& guid : guids) {
        const QString category = GetActionCategory(guid);
        const ActionPtr action = m_actions.Find(guid);
        if (!action || action->origin != ActionOrigin::User || !IsStored(GetCategoryType(category)))
            continue;
        categories[category] = ToText(GetCategoryType(category));
        actions[guid] = QJsonObject{{s_name, action->GetName()}, {s_category, category}};
    }
    return ToDocument(categories, actions);
}

QHash<QString, QString> CActionCategoryManager::ReadPackageCategories(const QByteArray& document)
{
    State state;
    Merge(state, FromDocument(document), s_user);
    state.filed.removeIf([&](auto action) { return !state.categories.contains(action.value()); });
    for (QString& category : state.filed)
        category = MakeValidActionName(category);
    return state.filed;
}
