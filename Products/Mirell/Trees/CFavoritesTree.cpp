#include "Products/Mirell/Trees/CFavoritesTree.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"

using namespace Qt::StringLiterals;

namespace {

QString FavoritesFolder()
{
    return orv::LocalDataPath(u"Orv Systems/Favorites"_s);
}

} // namespace

orv::Result<> CFavoritesTree::AddFavorite(const IDirEntry& folder)
{
    if (const auto made = orv::CreateFolders(FavoritesFolder()); !made)
        return made;
    const auto place = orv::GetRealPath(folder.GetPath());
    for (orv::CFolderReader reader(FavoritesFolder()); place && reader.Next();)
        if (const auto other = orv::GetRealPath(orv::PathCombine(FavoritesFolder(), reader.Name()));
            other && *other == *place)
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

std::vector<FolderItem> CFavoritesTree::ListRoots() const
{
    std::vector<FolderItem> favorites;
    orv::CFolderReader reader(FavoritesFolder());
    while (reader.Next()) {
        const QString link = orv::PathCombine(FavoritesFolder(), reader.Name());
        const auto target = orv::GetRealPath(link);
        FolderItem item{.entry = GetDataManager().GetEntryForPath(target ? *target : link),
            .name = orv::ToDisplayName(reader.Name()),
            .link = link,
            .isGone = !target};
        if (item.isGone)
            item.icon = u"folder-x"_s;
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
