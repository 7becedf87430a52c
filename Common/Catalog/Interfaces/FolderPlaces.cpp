#include "Common/Catalog/Interfaces/Private/FolderPlaces.h"

#include "Common/Catalog/Interfaces/CDBFolderInterface.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"

using enum CatalogResult;

CatalogResult ObtainFolder(CDBConnectionCore& core, const QString& shownPath, FolderPlace& place)
{
    const QString path = orv::WithoutLinks(shownPath);
    const auto volume = orv::FindVolume(path);
    if (!volume)
        return BadLocation;
    CDBFolderInterface folders(core);
    CDBFolderRootRec root = MakeFolderRoot(*volume);
    int64_t topFolderID = 0;
    bool added = false;
    CATALOG_TRY(folders.AddFolderRoot(root, topFolderID));
    place.rootID = root.FOLD_RT_ID;
    place.path = GetStoredPathBelow(path, volume->mountPoint);
    return folders.GetFolderIDForPath(place.rootID, place.path, MissingFolders::AreAdded, added, place.folderID);
}

QString ToExchangePath(const QString& shownPath)
{
    const QString path = orv::WithoutLinks(shownPath);
    const auto volume = path.isEmpty() ? std::nullopt : orv::FindVolume(path);
    return volume ? QStringLiteral("<%1>\\%2")
                        .arg(MakeFolderRoot(*volume).GetDBRootPath(), GetStoredPathBelow(path, volume->mountPoint))
                  : QString();
}

QString GetStoredPathBelow(const QString& path, const QString& mountPoint)
{
    return orv::ToStoredPath(
        orv::SetTrailingSlash(path, orv::Slash::Remove).mid(orv::SetTrailingSlash(mountPoint, orv::Slash::Add).size()));
}
