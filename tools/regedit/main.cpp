// regedit: shows and changes the settings of the user, or with --machine those that stand behind everybody's.
#include "Common/Platform/Files.h"
#include "Common/Utils/RegKey.h"

#include <QCoreApplication>
#include <QtEndian>

#include <fmt/format.h>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

constexpr const char* s_usage = R"(regedit [--machine] COMMAND

  list [KEY]                    keys and values at and below KEY
  set KEY NAME text TEXT        writes a value, with the key when it is missing
  set KEY NAME number N         32 bits; 0x10 is 16
  set KEY NAME bytes HEX
  delete KEY NAME               a value
  delete KEY                    a key with everything below it

A KEY begins with User\ or Machine\: 'User\Software\Orv Systems\Mirell Hemlar\250'. Programs that run see a
change at once, but most have read their settings already and write them again when they end.
)";

[[noreturn]] void Fail(const std::string& message)
{
    fmt::print(stderr, "{}\n", message);
    exit(1);
}

CRegistryKey FindKey(const QString& text)
{
    const QString root = text.section(u'\\', 0, 0).toLower(), path = text.section(u'\\', 1);
    if (root == u"user")
        return {RegRoot::User, path};
    if (root == u"machine")
        return {RegRoot::Machine, path};
    Fail("a key begins with User\\ or Machine\\");
}

QString Describe(const RegValue& value)
{
    switch (value.type) {
    case RegType::String:
    case RegType::ExpandString:
        return u"text    "_s
            + QString(reinterpret_cast<const QChar*>(value.data.constData()), value.data.size() / 2)
                  .section(QChar(), 0, 0);
    case RegType::DWord:
        if (value.data.size() == 4)
            return u"number  "_s + QString::number(qFromLittleEndian<uint32_t>(value.data.constData()));
        break;
    default:
        break;
    }
    return u"bytes   "_s + QString::fromLatin1(value.data.toHex());
}

void List(const CRegistryKey& key, const QString& name)
{
    fmt::print("{}\n", name.toStdString());
    for (const QString& value : key.Values())
        if (const std::optional<RegValue> found = key.Value(value))
            fmt::print("    {:32} {}\n", value.toStdString(), Describe(*found).toStdString());
    for (const QString& child : key.SubKeys())
        List(key.SubKey(child), name + u'\\' + child);
}

RegResult Set(const CRegistryKey& key, const QString& name, const QString& type, const QString& data)
{
    const RegKey values(key.Root(), key.Path());
    if (type == u"text")
        return values.SetString(name, data);
    if (type == u"bytes") {
        const QByteArray bytes = QByteArray::fromHex(data.toLatin1());
        if (bytes.size() * 2 != QString(data).remove(u' ').size())
            Fail("bytes are written as pairs of the digits 0-9 and a-f");
        return values.SetBinary(name, bytes);
    }
    bool isNumber = false;
    const uint32_t number = data.toUInt(&isNumber, 0);
    if (type != u"number" || !isNumber)
        Fail("a value is text, a number from 0 to 4294967295, or bytes");
    return values.SetDWORD(name, number);
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    QStringList arguments = QCoreApplication::arguments().mid(1);
    if (arguments.value(0) == u"--machine") {
        const QString folder
            = qEnvironmentVariable("XDG_CONFIG_DIRS", u"/etc/xdg"_s).section(u':', 0, 0) + u"/Orv Systems"_s;
        if (const Result<> made = CreateFolders(folder); !made)
            Fail(made.error().message);
        UseRegistryFile(folder + u"/Settings.db"_s);
        arguments.removeFirst();
    }

    const QString command = arguments.value(0);
    const qsizetype count = arguments.size() - 1;
    RegResult result = RegResult::Done;
    if (command == u"list" && count == 0) {
        List(RegRoot::User, u"User"_s);
        List(RegRoot::Machine, u"Machine"_s);
    } else if (command == u"list" && count == 1) {
        const CRegistryKey key = FindKey(arguments[1]);
        if (!key.Exists())
            result = RegResult::NotFound;
        else
            List(key, arguments[1]);
    } else if (command == u"set" && count == 4) {
        result = Set(FindKey(arguments[1]), arguments[2], arguments[3], arguments[4]);
    } else if (command == u"delete" && count == 2) {
        result = FindKey(arguments[1]).DeleteValue(arguments[2]);
    } else if (command == u"delete" && count == 1) {
        result = FindKey(arguments[1]).DeleteTree();
    } else {
        Fail(s_usage);
    }
    if (result == RegResult::NotFound)
        Fail("there is no such key or value");
    if (result != RegResult::Done)
        Fail("the settings can't be written; is the disk full, or may you not write there?");
    return 0;
}
