#include "Common/Catalog/Convert/FindOldCatalogs.h"

#include "Common/Catalog/Convert/OldFormats.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"

#include <algorithm>
#include <vector>

using namespace Qt::StringLiterals;

QStringList FindOldCatalogs()
{
    constexpr auto catalogs = "Orv Systems/Catalogs"_L1;
    QStringList places{orv::LocalDataPath(catalogs)};
    for (const orv::Volume& volume : orv::GetVolumes()) {
        // One that never answers would hold the window that waits for this until its end.
        if (volume.type != orv::VolumeType::Local || !orv::AnswersSoon(volume.mountPoint))
            continue;
        const QString people = orv::PathCombine(volume.mountPoint, u"Users"_s);
        for (orv::CFolderReader person(people); person.Next();)
            for (const QString& data : {u"AppData/Local"_s, u"AppData/Roaming"_s})
                places << orv::PathCombine(orv::PathCombine(orv::PathCombine(people, person.Name()), data), catalogs);
    }

    std::vector<std::pair<int, QString>> found;
    const auto look = [&](const QString& folder) {
        if (const OldFormat* const format = FindOldFormat(folder))
            found.emplace_back(format->major * 100 + format->minor, folder);
    };
    for (const QString& place : places) {
        look(orv::PathCombine(place, u"Default"_s));
        for (orv::CFolderReader version(place); version.Next();)
            look(orv::PathCombine(orv::PathCombine(place, version.Name()), u"Default"_s));
    }
    std::ranges::stable_sort(found, std::greater(), [](const auto& catalog) { return catalog.first; });
    QStringList folders;
    for (const auto& [version, folder] : found)
        folders << folder;
    return folders;
}
