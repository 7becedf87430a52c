#include "Common/Utils/FindSpelling.h"

#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"

#include <map>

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

QStringList GetSpelledPaths(const QStringList& paths)
{
    QStringList spelled = paths;
    std::map<QString, std::multimap<QString, qsizetype>> folders; // and the paths in them, by their names
    for (qsizetype i = 0; i < paths.size(); ++i) {
        const QString folder = GetParentPath(paths[i]), name = GetFileNamePart(paths[i]);
        const auto isThere = [&](const QString& other) { return FileExists(PathCombine(folder, other)); };
        if (isThere(name) && isThere(name.toLower()) && isThere(name.toUpper()))
            folders[folder].emplace(name.toCaseFolded(), i);
    } // most disks mind case: nobody waits for a long list
    for (auto& [folder, names] : folders)
        for (CFolderReader reader(folder); !names.empty() && reader.Next();) {
            const auto [first, last] = names.equal_range(reader.Name().toCaseFolded());
            for (auto each = first; each != last;) {
                spelled[each->second] = PathCombine(folder, reader.Name());
                each = reader.Name() == GetFileNamePart(paths[each->second]) ? names.erase(each) : std::next(each);
            }
        }
    return spelled;
}

QString GetSpelledPath(const QString& path)
{
    return GetSpelledPaths({path}).constFirst();
}

} // namespace orv
