#include "Common/Platform/DesktopPrograms.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Private/StartDetached.h"
#include "Common/Platform/Private/SystemCalls.h"

#include <QDirIterator>
#include <QLocale>
#include <QStandardPaths>

#include <algorithm>
#include <map>
#include <set>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// Of the group "[Desktop Entry]".
std::map<QString, QString> ReadEntry(const QByteArray& text)
{
    std::map<QString, QString> values;
    bool isInGroup = false;
    for (const QByteArray& raw : text.split('\n')) {
        const QByteArray line = raw.trimmed();
        if (line.startsWith('['))
            isInGroup = line == "[Desktop Entry]";
        else if (const qsizetype equals = line.indexOf('='); isInGroup && equals > 0 && !line.startsWith('#'))
            values.emplace(
                QString::fromUtf8(line.left(equals)).trimmed(), QString::fromUtf8(line.mid(equals + 1)).trimmed());
    }
    return values;
}

QString Unescape(const QString& text)
{
    QString plain;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] != u'\\' || i + 1 == text.size()) {
            plain += text[i];
            continue;
        }
        const QChar code = text[++i];
        plain += code == u's' ? u' ' : code == u'n' ? u'\n' : code == u't' ? u'\t' : code == u'r' ? u'\r' : code;
    }
    return plain;
}

// Addresses are passed as paths, which every program understands; other codes have no meaning here.
QStringList MakeCommand(const QString& line, const QString& name)
{
    QStringList command;
    for (const QString& argument : SplitCommand(line))
        if (argument == u"%F" || argument == u"%U")
            command << u"%F"_s;
        else if (argument == u"%f" || argument == u"%u")
            command << u"%f"_s;
        else if (argument == u"%c")
            command << name;
        else if (argument == u"@@u") // Flatpak lets the program see the addresses behind it, but no paths
            command << u"@@"_s;
        else if (argument.size() != 2 || argument[0] != u'%' || argument == u"%%")
            command << QString(argument).replace(u"%%"_s, u"%"_s);
    return command;
}

std::optional<DesktopProgram> ReadProgram(const QString& file, const QString& id)
{
    const auto text = ReadWholeFile(file);
    if (!text)
        return {};
    const auto values = ReadEntry(*text);
    const auto value = [&](const QString& key) {
        const auto found = values.find(key);
        return found == values.end() ? QString() : Unescape(found->second);
    };
    const auto line = values.find(u"Exec"_s);
    if (value(u"Type"_s) != u"Application" || line == values.end() || value(u"Hidden"_s) == u"true"
        || value(u"NoDisplay"_s) == u"true" || value(u"Terminal"_s) == u"true")
        return {};
    const QString language = QLocale().name();
    DesktopProgram program;
    for (const QString& key : {u"Name[%1]"_s.arg(language), u"Name[%1]"_s.arg(language.section(u'_', 0, 0)), u"Name"_s})
        if (program.name.isEmpty())
            program.name = value(key);
    program.command = MakeCommand(Unescape(line->second), program.name);
    program.mimeTypes = value(u"MimeType"_s).split(u';', Qt::SkipEmptyParts);
    program.id = id;
    const bool isThere
        = !program.command.isEmpty() && !QStandardPaths::findExecutable(program.command.front()).isEmpty();
    return isThere && !program.name.isEmpty() ? std::optional(program) : std::nullopt;
}

} // namespace

std::vector<DesktopProgram> ReadDesktopPrograms()
{
    std::vector<DesktopProgram> programs;
    std::set<QString> seen; // the user's entries stand before those of the system, and may hide them
    for (const QString& folder : QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation)) {
        QDirIterator files(
            folder, {u"*.desktop"_s}, QDir::Files, QDirIterator::Subdirectories | QDirIterator::FollowSymlinks);
        while (files.hasNext()) {
            const QString file = files.next();
            const QString id = file.mid(folder.size() + 1).replace(u'/', u'-');
            if (!seen.insert(id).second)
                continue;
            if (auto program = ReadProgram(file, id))
                programs.push_back(std::move(*program));
        }
    }
    std::ranges::sort(programs, [](const DesktopProgram& one, const DesktopProgram& other) {
        return QString::localeAwareCompare(one.name, other.name) < 0;
    });
    return programs;
}

QStringList SplitCommand(const QString& line)
{
    QStringList arguments;
    QString argument;
    bool isQuoted = false, isOpen = false;
    for (qsizetype i = 0; i < line.size(); ++i) {
        const QChar letter = line[i];
        if (letter == u'"') {
            isQuoted = !isQuoted;
            isOpen = true;
        } else if (isQuoted && letter == u'\\' && i + 1 < line.size()) {
            argument += line[++i];
        } else if (letter.isSpace() && !isQuoted) {
            if (isOpen)
                arguments << std::exchange(argument, {});
            isOpen = false;
        } else {
            argument += letter;
            isOpen = true;
        }
    }
    if (isOpen)
        arguments << argument;
    return isQuoted ? QStringList() : arguments;
}

QString JoinCommand(const QStringList& command)
{
    QStringList arguments;
    for (QString argument : command) {
        const bool isPlain = !argument.isEmpty()
            && std::ranges::none_of(argument, [](QChar c) { return c.isSpace() || c == u'"' || c == u'\\'; });
        arguments << (isPlain ? argument : u'"' + argument.replace(u'\\', u"\\\\"_s).replace(u'"', u"\\\""_s) + u'"');
    }
    return arguments.join(u' ');
}

Result<> StartProgramWithFiles(const DesktopProgram& program, const QStringList& paths)
{
    const QString file
        = program.command.isEmpty() ? QString() : QStandardPaths::findExecutable(program.command.front());
    if (file.isEmpty())
        return SystemFailure("start", ToFileBytes(program.command.value(0)), ENOENT);
    std::vector<std::string> command{ToFileBytes(file)};
    const auto add = [&](const QStringList& files) {
        for (const QString& path : files)
            command.push_back(ToFileBytes(path));
    };
    bool areNamed = false;
    for (const QString& argument : program.command.mid(1)) {
        const bool isForFiles = argument == u"%F" || argument == u"%f";
        areNamed |= isForFiles;
        add(!isForFiles ? QStringList{argument} : argument == u"%f" ? paths.mid(0, 1) : paths);
    }
    if (!areNamed)
        add(paths);
    return StartDetached(command);
}

} // namespace orv
