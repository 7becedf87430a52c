#include "Products/Mirell/Chrome/CommandInfo.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/Commands.h" // so that the section is never missing
#include "Products/Mirell/Chrome/Menus.h"

#include <QJsonObject>

using namespace Qt::StringLiterals;

extern "C" const CommandInfo __start_orv_commands[], __stop_orv_commands[]; // by the linker

namespace {

struct Index {
    Index()
    {
        for (const CommandInfo& command : GetDeclaredCommands()) {
            byId.insert(command.id, &command);
            byName.insert(QString::fromLatin1(command.name), &command);
        }
    }
    QHash<int, const CommandInfo*> byId;
    QHash<QString, const CommandInfo*> byName;
};

const Index& GetIndex()
{
    static const Index s_index;
    return s_index;
}

QString CommandText(int id)
{
    const CommandInfo* command = FindCommand(id);
    if (!command)
        return orv::ResourceLibrary::Has(id) ? orv::Str(id) : QString();
    static const QJsonObject s_translated = ReadMenuTable(u"commands"_s); // by name; English needs none
    return s_translated[QLatin1StringView(command->name)].toString(QString::fromUtf8(command->text));
}

} // namespace

std::span<const CommandInfo> GetDeclaredCommands()
{
    return {__start_orv_commands, __stop_orv_commands};
}

const CommandInfo* FindCommand(int id)
{
    return GetIndex().byId.value(id);
}

const CommandInfo* FindCommand(const QString& name)
{
    return GetIndex().byName.value(name);
}

QString CommandName(int id, NameStyle style)
{
    QString name = CommandText(id).section(u'\n', -1);
    if (style == NameStyle::Mnemonic)
        return name;
    return name.replace(u"&&"_s, u"\x1"_s).remove(u'&').replace(u'\x1', u'&');
}

QString CommandHint(int id)
{
    const QString text = CommandText(id);
    return text.contains(u'\n') ? text.section(u'\n', 0, 0) : QString();
}
