#include "Products/Mirell/BatchProcess/Profile/BatchProfileStore.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr auto s_extension = ".xml"_L1;
constexpr qint64 LargestFile = 4 << 20;

QString Folder()
{
    return LocalDataPath(u"Orv Systems/BatchProcess/Profile Version 3"_s);
}

// Empty for a name that no file can have. The last used values have a hidden one.
QString PathOf(const QString& name)
{
    const QString file = name.isEmpty() ? u".last"_s : name.trimmed();
    const bool isSound = !file.contains(QRegularExpression(u"[/\\x00-\\x1F]"_s))
        && (name.isEmpty() || !file.startsWith(u'.')) && file.toUtf8().size() <= 250;
    return isSound && !file.isEmpty() ? Folder() + u'/' + file + s_extension : QString();
}

} // namespace

QStringList BatchProfileStore::GetNames() const
{
    QStringList names;
    CFolderReader folder(Folder());
    while (folder.Next())
        if (folder.Name().endsWith(s_extension) && !IsHiddenName(folder.Name()))
            names << folder.Name().chopped(s_extension.size());
    names.sort(Qt::CaseInsensitive);
    return names;
}

QString BatchProfileStore::Load(const QString& name) const
{
    const Result<QByteArray> bytes = ReadWholeFile(PathOf(name), LargestFile);
    return bytes ? QString::fromUtf8(*bytes) : QString();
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
