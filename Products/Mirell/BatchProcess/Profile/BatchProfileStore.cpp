#include "Products/Mirell/BatchProcess/Profile/BatchProfileStore.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"

#include <QRegularExpression>
#include <QStringDecoder>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr auto s_extension = ".xml"_L1;
constexpr qint64 LargestFile = 4 << 20;

QString Folder()
{
    return LocalDataPath(u"Orv Systems/BatchProcess/Profile Version 3"_s);
}

bool IsProfile(const QString& file)
{
    return file.endsWith(s_extension, Qt::CaseInsensitive) && !IsHiddenName(file);
}

// Of the profile that has the name in any letter case, else of a new one. Empty for a name that no file can have. The
// last used values have a hidden one.
QString PathOf(const QString& name)
{
    const QString file = (name.isEmpty() ? u".last"_s : name.trimmed()) + s_extension;
    const bool isSound = !file.contains(QRegularExpression(u"[/\\x00-\\x1F]"_s))
        && (name.isEmpty() || !file.startsWith(u'.')) && file.toUtf8().size() <= 250;
    if (!isSound)
        return {};
    QString found = file;
    CFolderReader folder(Folder());
    while (!name.isEmpty() && folder.Next())
        if (folder.Name() == file)
            return PathCombine(Folder(), file);
        else if (folder.Name().compare(file, Qt::CaseInsensitive) == 0)
            found = folder.Name();
    return PathCombine(Folder(), found);
}

} // namespace

QStringList BatchProfileStore::GetNames() const
{
    QStringList names;
    CFolderReader folder(Folder());
    while (folder.Next())
        if (IsProfile(folder.Name()))
            names << folder.Name().chopped(s_extension.size());
    names.sort(Qt::CaseInsensitive);
    return names;
}

QString BatchProfileStore::Load(const QString& name) const
{
    constexpr auto damaged = "<"_L1; // no text at all would mean the defaults
    const QString path = PathOf(name);
    if (path.isEmpty() || !FileExists(path))
        return {};
    const QByteArray bytes = ReadWholeFile(path, LargestFile).value_or(QByteArray());
    // An editor may have saved it in UTF-16.
    const QString text = QStringDecoder(QStringDecoder::encodingForData(bytes).value_or(QStringDecoder::Utf8))(bytes);
    return text.isEmpty() ? damaged : text;
}

bool BatchProfileStore::Save(const QString& name, const QString& values)
{
    const QString path = PathOf(name);
    if (path.isEmpty() || !CreateFolders(Folder()))
        return false;
    CFileReplacement file(path);
    return file.Open() && file.Write(values.toUtf8()) && file.Commit();
}

bool BatchProfileStore::Remove(const QString& name)
{
    const QString path = PathOf(name);
    return !path.isEmpty() && (MoveToTrash(path) || DeleteFile(path));
}
