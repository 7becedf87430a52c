#include "Common/Platform/FileAssociations.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Private/DesktopEntry.h"

#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr QByteArrayView s_group = "[Default Applications]";

QString EntryName(const QString& program)
{
    return program + u".desktop"_s;
}

// The package's entry has an icon and names all kinds that the program opens. One of the user's own would hide it.
bool IsInstalled(const QString& program)
{
    const QStringList folders = QStandardPaths::standardLocations(QStandardPaths::ApplicationsLocation);
    return std::any_of(folders.begin() + 1, folders.end(), // the first is the user's
        [&](const QString& folder) { return FileExists(folder + u'/' + EntryName(program)); });
}

// The user's choices; the desktop's and the administrator's stand behind them and name none of our programs.
QString ListFile()
{
    return GetKnownFolder(KnownFolder::DesktopSettings) + u"/mimeapps.list"_s;
}

Result<QList<QByteArray>> ReadList()
{
    const Result<QByteArray> text = ReadWholeFile(ListFile());
    if (!text && text.error().code != ENOENT)
        return tl::unexpected(text.error());
    return text.value_or(QByteArray()).trimmed().split('\n');
}

// Where the group's lines begin; at the end of the list when there is none.
qsizetype FindGroup(const QList<QByteArray>& lines)
{
    const qsizetype header = lines.indexOf(s_group.toByteArray());
    return header < 0 ? lines.size() : header + 1;
}

qsizetype FindType(const QList<QByteArray>& lines, const QString& mimeType) // -1: it has no line
{
    for (qsizetype i = FindGroup(lines); i < lines.size() && !lines[i].startsWith('['); ++i)
        if (lines[i].startsWith(mimeType.toUtf8() + '='))
            return i;
    return -1;
}

// Takes the type's line out of the list, and answers the programs in it but ours.
QList<QByteArray> TakeOthers(QList<QByteArray>& lines, const QString& mimeType, const QString& program)
{
    const qsizetype line = FindType(lines, mimeType);
    if (line < 0)
        return {};
    QList<QByteArray> programs = lines.takeAt(line).mid(mimeType.toUtf8().size() + 1).split(';');
    programs.removeAll(EntryName(program).toUtf8());
    programs.removeAll(QByteArray());
    return programs;
}

} // namespace

const QStringList& GetPictureTypes()
{
    static const QStringList types{u"image/jpeg"_s, u"image/png"_s, u"image/tiff"_s, u"image/gif"_s, u"image/bmp"_s,
        u"image/webp"_s, u"image/heif"_s, u"image/avif"_s, u"image/jxl"_s};
    return types;
}

bool OpensByDefault(const QString& program, const QString& mimeType)
{
    const QList<QByteArray> lines = ReadList().value_or(QList<QByteArray>());
    const qsizetype line = FindType(lines, mimeType);
    return line >= 0 && lines[line].mid(mimeType.size() + 1).split(';').front() == EntryName(program).toUtf8();
}

Result<> MakeDefaultProgram(const QString& program, const QString& displayName, const QStringList& mimeTypes)
{
    if (!IsInstalled(program)) {
        const QString entry = LocalDataPath(u"applications/"_s + EntryName(program));
        if (Result<> written
            = WriteDesktopEntry(entry, {displayName, GetProgramFolder() + u'/' + program, {}, mimeTypes});
            !written)
            return written;
    }

    Result<QList<QByteArray>> list = ReadList();
    if (!list)
        return tl::unexpected(list.error());
    QList<QByteArray>& lines = *list;
    if (!lines.contains(s_group.toByteArray()))
        lines.append(s_group.toByteArray());
    for (const QString& type : mimeTypes) {
        const QList<QByteArray> others = TakeOthers(lines, type, program);
        lines.insert(FindGroup(lines),
            (type + u'=' + EntryName(program)).toUtf8() + (others.isEmpty() ? "" : ';' + others.join(';') + ';'));
    }
    return ReplaceFile(ListFile(), lines.join('\n') + '\n');
}

Result<> GiveUpDefaultProgram(const QString& program, const QStringList& mimeTypes)
{
    Result<QList<QByteArray>> list = ReadList();
    if (!list)
        return tl::unexpected(list.error());
    QList<QByteArray>& lines = *list;
    for (const QString& type : mimeTypes)
        if (const QList<QByteArray> others = TakeOthers(lines, type, program); !others.isEmpty())
            lines.insert(FindGroup(lines), type.toUtf8() + '=' + others.join(';') + ';');
    return ReplaceFile(ListFile(), lines.join('\n') + '\n');
}

} // namespace orv
