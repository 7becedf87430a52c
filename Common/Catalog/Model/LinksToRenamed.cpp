#include "Common/Catalog/Model/LinksToRenamed.h"

#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"

#include <QSet>

#include <filesystem>

namespace fs = std::filesystem;

namespace {

QString Resolve(const QString& folder, const QString& text)
{
    return orv::FromFileBytes(
        (fs::path(orv::ToFileBytes(folder)) / orv::ToFileBytes(text)).lexically_normal().native());
}

QString FollowNames(const QString& path, const QHash<QString, QString>& newNames)
{
    const QString folder = orv::GetParentPath(path);
    return folder.isEmpty() || folder == path
        ? path
        : orv::PathCombine(FollowNames(folder, newNames), newNames.value(path, orv::GetFileNamePart(path)));
}

} // namespace

std::vector<LinkChange> FindLinksToRenamed(const QHash<QString, QString>& newNames)
{
    QHash<QString, QString> names, folders; // by their real paths, as links name them; folders by the known ones
    for (const auto& [path, name] : newNames.asKeyValueRange()) {
        QString& folder = folders[orv::GetParentPath(path)];
        if (folder.isEmpty())
            folder = orv::GetRealPath(orv::GetParentPath(path)).value_or(orv::GetParentPath(path));
        names.insert(orv::PathCombine(folder, orv::GetFileNamePart(path)), name);
    }
    std::vector<LinkChange> changes;
    for (const QString& folder : QSet<QString>(folders.cbegin(), folders.cend()))
        for (orv::CFolderReader reader(folder); reader.Next();) {
            const QString link = orv::PathCombine(folder, reader.Name());
            const auto text = reader.IsLink() ? orv::ReadLinkText(link) : orv::Failure("no link");
            if (!text)
                continue;
            const QString newLink = FollowNames(link, names), newFolder = orv::GetParentPath(newLink);
            const QString target = FollowNames(Resolve(folder, *text), names);
            if (Resolve(newFolder, *text) == target)
                continue;
            const fs::path path = orv::ToFileBytes(target);
            const bool isRelative = !text->startsWith(u'/');
            changes.push_back({newLink, *text,
                isRelative ? orv::FromFileBytes(path.lexically_relative(orv::ToFileBytes(newFolder)).native())
                           : target});
        }
    return changes;
}

void MendLinks(const std::vector<LinkChange>& changes)
{
    for (const LinkChange& change : changes) {
        if (orv::ReadLinkText(change.link).value_or(QString()) != change.now)
            continue;
        const QString spare = orv::MakeUniqueFileName(change.link);
        auto done = orv::CreateLink(change.then, spare);
        if (done && !(done = orv::RenameFile(spare, change.link, orv::IfThere::Replace)))
            static_cast<void>(orv::DeleteFile(spare));
        if (!done)
            qWarning("a link to a renamed file stays as it was: %s", done.error().message.c_str());
    }
}
