#include "Common/Platform/Private/DesktopEntry.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"

namespace orv {

namespace {

// Quoted for the command line, then escaped as every text of such a file.
QByteArray Quoted(const QString& argument)
{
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
