#include "Products/Mirell/Chrome/Menus.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandInfo.h"

#include <QDir>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

using orv::ResourceLibrary;
using namespace Qt::StringLiterals;

namespace {

constexpr auto s_english = ":/1033/menus/"_L1;

// In the user's language, or else in English.
QJsonDocument Read(const QString& name)
{
    QFile file(u":/%1/menus/%2"_s.arg(ResourceLibrary::LanguageId()).arg(name));
    if (!file.exists())
        file.setFileName(s_english + name);
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QJsonParseError error;
    const auto document = QJsonDocument::fromJson(file.readAll(), &error);
    if (error.error != QJsonParseError::NoError)
        qWarning("%s, byte %d: %s", qPrintable(name), error.offset, qPrintable(error.errorString()));
    return document;
}

const QHash<QString, QJsonArray>& GetLists()
{
    static const auto s_lists = [] {
        QHash<QString, QJsonArray> lists;
        for (const QString& folder : QDir(s_english + u"folders"_s).entryList(QDir::Files, QDir::Name)) {
            const QJsonObject added = Read(u"folders/"_s + folder).object();
            for (auto list = added.begin(); list != added.end(); ++list)
                for (const QJsonValue& item : list->toArray())
                    lists[list.key()].append(item);
        }
        return lists;
    }();
    return s_lists;
}

void Expand(const QJsonArray& source, MenuItems& items, QStringList* unknown)
{
    for (const QJsonValue& item : source) {
        const QString name = item.toString();
        if (item.isObject()) {
            const QJsonValue text = item["text"_L1];
            items.push_back({.text = text.isString() ? text.toString() : orv::Str(text.toInt()),
                .provider = item["provider"_L1].toString(),
                .contexts = item["contexts"_L1].toVariant().toStringList(),
                .isKeysOnly = item["keysOnly"_L1].toBool()});
            Expand(item["items"_L1].toArray(), items.back().items, unknown);
        } else if (name.startsWith(u'@')) {
            Expand(GetLists().value(name.mid(1)), items, unknown);
        } else if (const CommandInfo* command = FindCommand(name)) {
            items.push_back({command->id});
        } else if (name == u"-") {
            if (!items.empty() && !items.back().command && items.back().text.isEmpty())
                continue; // around an empty slot
            items.push_back({});
        } else if (unknown) {
            unknown->append(item.toVariant().toString());
        }
    }
}

QList<QKeySequence> ToKeys(const QString& keys)
{
    return keys.isEmpty() ? QList<QKeySequence>() : QKeySequence::listFromString(keys);
}

void CollectKeys(const MenuItems& items, Shortcuts& shortcuts)
{
    for (const MenuItem& item : items)
        if (!item.command)
            CollectKeys(item.items, shortcuts);
        else if (const char* keys = FindCommand(item.command)->keys; *keys)
            shortcuts[item.command] = ToKeys(QString::fromUtf8(keys));
}

} // namespace

MenuItems ReadMenu(int number, QStringList* unknown)
{
    MenuItems items;
    Expand(Read(u"%1.json"_s.arg(number)).array(), items, unknown);
    return items;
}

MenuItems ReadMenu(const QString& list, QStringList* unknown)
{
    MenuItems items;
    Expand(GetLists().value(list), items, unknown);
    return items;
}

QStringList GetMenuLists()
{
    return GetLists().keys();
}

Shortcuts ReadShortcuts(int menuBar)
{
    Shortcuts shortcuts;
    CollectKeys(ReadMenu(menuBar), shortcuts);
    const QJsonObject own = ReadMenuTable(u"%1.keys"_s.arg(menuBar));
    for (auto keys = own.begin(); keys != own.end(); ++keys)
        if (const CommandInfo* command = FindCommand(keys.key()))
            shortcuts[command->id] = ToKeys(keys->toString());
    return shortcuts;
}

QJsonObject ReadMenuTable(const QString& name)
{
    return Read(name + u".json"_s).object();
}
