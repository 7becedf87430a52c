#include "Products/Mirell/Places/CFavoritesTree.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"

#include <QMultiHash>

#include <chrono>
#include <filesystem>
#include <mutex>

using namespace Qt::StringLiterals;

namespace {

QString FavoritesFolder()
{
    return orv::LocalDataPath(u"Orv Systems/Favorites"_s);
}

// Where it points, whether that is there or not. Empty for what is no link.
QString ReadLink(const QString& link)
{
    std::error_code ignored;
    const std::filesystem::path place = orv::ToFileBytes(link), target = std::filesystem::read_symlink(place, ignored);
    return target.empty() ? QString() : orv::FromFileBytes((place.parent_path() / target).lexically_normal().string());
}

QStringList ListLinks(const QString& folder = FavoritesFolder())
{
    QStringList links;
    for (orv::CFolderReader reader(folder); reader.Next();)
        links.append(orv::PathCombine(folder, reader.Name()));
    return links;
}

QStringList ListLinksWithGroups()
{
    QStringList links = ListLinks();
    for (const QString& group : CFavoritesTree::ListGroups())
        links += ListLinks(orv::PathCombine(FavoritesFolder(), group));
    return links;
}

// Thousands of files may get new names in a row, and reading all links for each would take minutes: so they are read
// once a second. Nobody renames a picture as soon as that after making it a favourite.
using Clock = std::chrono::steady_clock;
struct {
    std::mutex lock;                    // guards the others
    QMultiHash<QString, QString> links; // by where they lead
    Clock::time_point end;              // until when they are good
} s_known;

// Answers the link, which may have a new name.
orv::Result<QString> FollowWithLink(const QString& link, const QString& from, const QString& to)
{
    const QString target = ReadLink(link);
    if (target.isEmpty() || !orv::IsBelowFolder(target, from) || orv::FileExists(target))
        return link;
    // A name that the person gave stays.
    const bool isNamedAlike = target == from && orv::GetFileNamePart(link) == orv::GetFileNamePart(from);
    const QString name = orv::GetFileNamePart(isNamedAlike ? to : link);
    const QString spare = orv::MakeUniqueFileName(orv::PathCombine(orv::GetParentPath(link), name), u' ');
    const bool keepsName = name == orv::GetFileNamePart(link);
    orv::Result<> done = orv::CreateLink(to + target.mid(from.size()), spare);
    if (done)
        done = keepsName ? orv::RenameFile(spare, link, orv::IfThere::Replace) : orv::DeleteFile(link);
    return done.map([&] { return keepsName ? link : spare; });
}

} // namespace

bool CFavoritesTree::IsGroup(const QString& folder)
{
    return orv::IsBelowFolder(folder, FavoritesFolder());
}

orv::Result<> CFavoritesTree::AddFavorite(const IDirEntry& folder)
{
    if (const auto made = orv::CreateFolders(FavoritesFolder()); !made)
        return made;
    for (const QString& link : ListLinks())
        if (orv::IsSameFile(link, folder.GetPath()))
            return {};
    const QString name = folder.GetName().isEmpty() ? folder.GetDisplayName() : folder.GetName();
    return orv::CreateLink(folder.GetPath(), orv::MakeUniqueFileName(orv::PathCombine(FavoritesFolder(), name), u' '));
}

orv::Result<> CFavoritesTree::RenameFavorite(const QString& link, const QString& name)
{
    if (name.trimmed().isEmpty() || name.contains(u'/'))
        return orv::Failure("no name for a link");
    return orv::RenameFile(link, orv::PathCombine(FavoritesFolder(), name.trimmed()), orv::IfThere::Fail);
}

orv::Result<> CFavoritesTree::RemoveFavorite(const QString& link)
{
    return ReadLink(link).isEmpty() ? orv::MoveToTrash(link) : orv::DeleteFile(link); // a group may hold real files
}

orv::Result<> CFavoritesTree::FollowMove(const QString& from, const QString& to)
{
    const std::lock_guard lock(s_known.lock);
    s_known.end = {};
    for (const QString& link : ListLinksWithGroups())
        if (const auto followed = FollowWithLink(link, from, to); !followed)
            return tl::unexpected(followed.error());
    return {};
}

orv::Result<> CFavoritesTree::FollowFile(const QString& from, const QString& to)
{
    const std::lock_guard lock(s_known.lock);
    if (Clock::now() >= s_known.end) {
        s_known.links.clear();
        for (const QString& link : ListLinksWithGroups())
            s_known.links.insert(ReadLink(link), link);
        s_known.end = Clock::now() + std::chrono::seconds(1);
    }
    for (const QString& link : s_known.links.values(from)) {
        const auto followed = FollowWithLink(link, from, to);
        if (!followed)
            return tl::unexpected(followed.error());
        s_known.links.remove(from, link);
        s_known.links.insert(ReadLink(*followed), *followed);
    }
    return {};
}

orv::Result<> CFavoritesTree::Forget(const std::function<bool(const QString& path)>& goes)
{
    orv::Result<> done;
    for (const QString& link : ListLinksWithGroups())
        if (const QString target = ReadLink(link); !target.isEmpty() && goes(target))
            if (auto deleted = orv::DeleteFile(link); !deleted)
                done = deleted;
    return done;
}

QStringList CFavoritesTree::ListGroups()
{
    QStringList names;
    for (const QString& link : ListLinks())
        if (ReadLink(link).isEmpty())
            names.append(orv::GetFileNamePart(link));
    return names;
}

orv::Result<QString> CFavoritesTree::MakeGroup(const QString& name)
{
    QString path = orv::PathCombine(FavoritesFolder(), name);
    if (!ReadLink(path).isEmpty()) // the links would land in that favourite's folder
        path = orv::MakeUniqueFileName(path, u' ');
    return orv::CreateFolders(path).map([&] { return path; });
}

std::vector<FolderItem> CFavoritesTree::ListRoots() const
{
    std::vector<FolderItem> favorites;
    for (const QString& link : ListLinks()) {
        // By the path that the person knows it by: the address and the other tree then agree with this one.
        const QString target = ReadLink(link);
        FolderItem item{.entry = GetDataManager().GetEntryForPath(target.isEmpty() ? link : target),
            .name = orv::ToDisplayName(orv::GetFileNamePart(link)),
            .link = link,
            .isGone = !orv::IsFolder(link)};
        item.icon = item.isGone ? u"folder-x"_s : target.isEmpty() ? u"star"_s : u"folder"_s;
        favorites.push_back(item);
    }
    std::ranges::sort(favorites,
        [](const FolderItem& a, const FolderItem& b) { return orv::CompareNamesLogically(a.name, b.name) < 0; });
    return favorites;
}

DirEntryRefCountPtr CFavoritesTree::GetTopFolder() const
{
    return GetDataManager().GetEntryForPath(FavoritesFolder());
}
