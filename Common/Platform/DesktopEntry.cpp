#include "Common/Platform/Private/DesktopEntry.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"

#include <QRegularExpression>

namespace orv {

namespace {

// Quoted for the command line, then escaped as every text of such a file. Plain ones stay as they are: xdg-mime takes a
// program in quotes for missing.
QByteArray Quoted(const QString& argument)
{
    static const QRegularExpression plain(QStringLiteral("^[A-Za-z0-9/._+-]+$"));
    if (plain.match(argument).hasMatch())
        return argument.toLatin1();
    QByteArray result;
    for (const char c : ToFileBytes(argument)) {
        if (c == '"' || c == '`' || c == '$' || c == '\\')
            result += '\\';
        if (c == '%')
            result += '%';
        result += c;
    }
    return '"' + result.replace('\\', "\\\\").replace('\n', "\\n") + '"';
}

} // namespace

Result<> WriteDesktopEntry(const QString& file, const DesktopEntry& entry)
{
    QByteArray text
        = "[Desktop Entry]\nType=Application\nName=" + entry.name.toUtf8() + "\nExec=" + Quoted(entry.program);
    for (const QString& argument : entry.arguments)
        text += ' ' + Quoted(argument);
    if (!entry.mimeTypes.isEmpty())
        text += " %F\nMimeType=" + entry.mimeTypes.join(u';').toUtf8() + ';';
    if (Result<> made = CreateFolders(file.left(file.lastIndexOf(u'/'))); !made)
        return made;
    return ReplaceFile(file, text + '\n');
}

} // namespace orv
