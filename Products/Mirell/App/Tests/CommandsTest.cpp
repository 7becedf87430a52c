// Holds all declarations, menus and keys of the program against each other.
#include "glance/Commands.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/App/Features.h"
#include "Products/Mirell/Chrome/CommandInfo.h"
#include "Products/Mirell/Chrome/Menus.h"

#include <QDir>
#include <QJsonObject>

using namespace Qt::StringLiterals;

namespace {

QList<int> GetNumberedMenus()
{
    JoinFeatures(); // so that all of them are linked
    QList<int> numbers;
    for (const QString& file : QDir(orv::ResourceLibrary::MenuPath(2).section(u'/', 0, -2)).entryList())
        if (const int number = file.chopped(u".json"_s.size()).toInt())
            numbers.append(number);
    return numbers;
}

TEST(Commands, NoNumberAndNoNameIsDeclaredTwice)
{
    for (const CommandInfo& command : GetDeclaredCommands()) {
        EXPECT_EQ(FindCommand(command.id), &command) << command.name << " and " << FindCommand(command.id)->name;
        EXPECT_EQ(FindCommand(QString::fromLatin1(command.name)), &command) << command.name;
    }
}

TEST(Commands, MenusNameOnlyThoseThatAreDeclared)
{
    QStringList unknown;
    for (const int number : GetNumberedMenus()) {
        EXPECT_FALSE(ReadMenu(number, &unknown).empty()) << number;
        for (const QString& name : ReadMenuTable(u"%1.keys"_s.arg(number)).keys())
            if (!FindCommand(name))
                unknown.append(name);
    }
    for (const QString& list : GetMenuLists())
        static_cast<void>(ReadMenu(list, &unknown));
    EXPECT_EQ(unknown.join(u' ').toStdString(), "");
}

// Qt gives a key with two users to neither.
TEST(Commands, NoKeyIsTakenTwiceInOneMenuBar)
{
    const QList<int> numbers = GetNumberedMenus();
    ASSERT_TRUE(numbers.contains(2));
    for (const int number : numbers) {
        if (!ReadMenu(number).front().text.contains(u'&'))
            continue; // context menus have no keys of their own
        QHash<QKeySequence, int> users;
        Shortcuts shortcuts = ReadShortcuts(number);
        if (number == 21801) // stands beside those of Manage
            shortcuts.insert(ReadShortcuts(2));
        for (const auto& [command, keys] : shortcuts.asKeyValueRange())
            for (const QKeySequence& key : keys) {
                EXPECT_FALSE(key.toString().isEmpty()) << FindCommand(command)->name << " has a key that there isn't";
                EXPECT_FALSE(users.contains(key))
                    << number << ": " << qPrintable(key.toString()) << " of " << FindCommand(command)->name << " and "
                    << FindCommand(users[key])->name;
                users[key] = command;
            }
    }
}

} // namespace
