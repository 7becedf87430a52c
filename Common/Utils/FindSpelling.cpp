#include "Common/Utils/FindSpelling.h"

#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"

namespace orv {

QString FindSpelling(const QString& path)
{
    const QString extension = GetExtension(path);
    if (!extension.isEmpty() && !FileExists(path))
        for (const QString& each : {extension.toUpper(), extension.toLower()})
            if (const QString spelled = ReplaceFileExtension(path, each); FileExists(spelled))
                return spelled;
    return path;
}

QString GetSpelledPath(const QString& path)
{
    const QString folder = GetParentPath(path), name = GetFileNamePart(path);
    const auto isThere = [&](const QString& spelled) { return FileExists(PathCombine(folder, spelled)); };
    if (!isThere(name) || !isThere(name.toLower()) || !isThere(name.toUpper()))
        return path; // most disks mind case: nobody waits for a long list
    QString found = path;
    for (CFolderReader names(folder); names.Next();) {
        if (names.Name() == name)
            return path;
        if (names.Name().compare(name, Qt::CaseInsensitive) == 0)
            found = PathCombine(folder, names.Name());
    }
    return found;
}

} // namespace orv
