// The upkeep of a catalog, and what it tells a backup.
#include "Common/Catalog/Interfaces/CDBFileTypeInterface.h"
#include "Common/Catalog/Interfaces/CDBKeywordInterface.h"
#include "Common/Catalog/Interfaces/CDBMaintenanceInterface.h"
#include "Common/Catalog/Interfaces/Tests/TestCatalog.h"
#include "Common/Catalog/Records/CQueryResultQueue.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"

using enum CatalogResult;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

struct Maintenance : testing::Test {
    TestCatalog catalog;
    CDBMaintenanceInterface& upkeep() { return catalog.Get<CDBMaintenanceInterface>(); }

    std::vector<std::string> List(int64_t folderID) // the files and folders of a folder
    {
        std::vector<std::string> names;
        for (const char* name : {"a.jpg", "b.jpg", "c.jpg", "Inner"})
            if (catalog.Get<CDBAssetInterface>().HasAsset(folderID, name))
                names.emplace_back(name);
        return names;
    }
    int64_t FindFolder(const QString& path, int64_t rootID)
    {
        int64_t id = 0;
        bool added = false;
        (void)catalog.Get<CDBFolderInterface>().GetFolderIDForPath(rootID, path, MissingFolders::StayAway, added, id);
        return id;
    }
};

TEST_F(Maintenance, AMovedFolderKeepsItsRecordsAndThoseOfItsNewPlace)
{
    const int64_t old = catalog.AddFolder("home\\anna\\Pictures"),
                  inner = catalog.AddFolder("home\\anna\\Pictures\\Inner");
    const int64_t kept = catalog.AddAsset(old, "a.jpg", {.CAPTION = "old"});
    catalog.AddAsset(inner, "b.jpg");
    const QString home = catalog.folder.path(); // on a volume of this machine
    int64_t rootID = 0;
    ASSERT_EQ(upkeep().AddFolderRoot(home, rootID), Success);
    const QString mountPoint = orv::SetTrailingSlash(orv::FindMountPoint(home), orv::Slash::Add);
    const QString place = orv::ToStoredPath(home.mid(mountPoint.size()) + "/Bilder");
    int64_t there = 0;
    bool added = false;
    ASSERT_EQ(catalog.Get<CDBFolderInterface>().GetFolderIDForPath(
                  rootID, place + "\\Inner", MissingFolders::AreAdded, added, there),
        Success);
    catalog.AddAsset(there, "c.jpg");
    const int64_t again = catalog.AddAsset(FindFolder(place, rootID), "a.jpg", {.RATING = 3, .CAPTION = "new"});
    CDBKeywordRec keyword{.NAME = "Sea"};
    ASSERT_EQ(catalog.Get<CDBKeywordInterface>().AddKeyword(0, keyword), Success);
    auto& keywords = catalog.connection.Core().Tables().Get<CDBJoinKeywordAssetTable>();
    ASSERT_EQ(keywords.AddLinks(keyword.KW_ID, {again}), Success);

    // People may come to a folder by a link.
    ASSERT_TRUE(QFile::link(home, home + "/link"));
    ASSERT_EQ(upkeep().RebindSpecialFolder(home + "/link/Bilder", "/home/anna/Pictures"), Success);
    CDBAssetRec record;
    ASSERT_EQ(catalog.Get<CDBAssetInterface>().GetAssetInfo(kept, AssetField::RATING | AssetField::CAPTION, {}, record),
        Success);
    EXPECT_EQ(record.RATING, 3) << "given at the new place";
    EXPECT_EQ(record.CAPTION, "old");
    EXPECT_TRUE(keywords.HasLinksForAsset(kept));
    EXPECT_EQ(FindFolder(place, rootID), old);
    EXPECT_EQ(FindFolder("home\\anna\\Pictures", catalog.root.FOLD_RT_ID), 0);
    EXPECT_THAT(List(old), ElementsAre("a.jpg", "Inner"));
    EXPECT_THAT(List(inner), ElementsAre("b.jpg", "c.jpg"));
    int64_t folderID = 0;
    EXPECT_EQ(catalog.Get<CDBAssetInterface>().GetAssetFolderID(kept, folderID), Success);
    EXPECT_EQ(folderID, old);

    EXPECT_EQ(upkeep().RebindSpecialFolder(home, "/home/nobody"), Success) << "the catalog doesn't have it";
}

TEST_F(Maintenance, AMovedFolderMayTakeAWholeDisk)
{
    catalog.AddAsset(catalog.AddFolder("home\\anna\\Pictures"), "a.jpg");
    catalog.AddAsset(catalog.AddFolder("home\\anna\\Pictures\\Inner"), "b.jpg");
    const QString disk = orv::FindMountPoint(catalog.folder.path());
    int64_t rootID = 0;
    ASSERT_EQ(upkeep().AddFolderRoot(disk, rootID), Success);
    catalog.AddAsset(FindFolder({}, rootID), "c.jpg");
    ASSERT_EQ(upkeep().RebindSpecialFolder(disk, "/home/anna/Pictures"), Success);
    EXPECT_THAT(List(FindFolder({}, rootID)), ElementsAre("a.jpg", "c.jpg", "Inner"));
    EXPECT_THAT(List(FindFolder("Inner", rootID)), ElementsAre("b.jpg"));
    EXPECT_EQ(FindFolder("home\\anna\\Pictures", catalog.root.FOLD_RT_ID), 0);
}

TEST_F(Maintenance, TwoOldDisksLieOnANewOne)
{
    CDBFolderRootRec home{.NAME = "/home", .DISC_ID = "4711", .ROOT_TYPE = "Local", .SYS_PATH = "/home"};
    int64_t homeTop = 0;
    auto& folders = catalog.Get<CDBFolderInterface>();
    ASSERT_EQ(folders.AddFolderRoot(home, homeTop), Success);
    catalog.AddAsset(homeTop, "a.jpg");
    catalog.AddAsset(catalog.AddFolder("home\\Inner"), "b.jpg");
    const QString mountPoint = orv::FindMountPoint(catalog.folder.path()), place = catalog.folder.path() + "/new";
    for (const auto& [rootID, path] : {std::pair(home.FOLD_RT_ID, place + "/home"), {catalog.root.FOLD_RT_ID, place}})
        ASSERT_EQ(upkeep().RebindFolderRoot(rootID, path), Success);
    CDBFolderRootList roots;
    ASSERT_EQ(folders.GetFolderRootList(roots), Success);
    ASSERT_EQ(roots.GetCount(), 1);
    const QString stored = orv::ToStoredPath(place.mid(orv::SetTrailingSlash(mountPoint, orv::Slash::Add).size()));
    const int64_t moved = FindFolder(stored + "\\home", roots.GetAt(0).FOLD_RT_ID);
    EXPECT_THAT(List(moved), ElementsAre("a.jpg", "Inner"));

    EXPECT_EQ(upkeep().RebindFolderRoot(roots.GetAt(0).FOLD_RT_ID, place), BadArgument) << "into itself";
    EXPECT_THAT(List(moved), ElementsAre("a.jpg", "Inner"));
}

TEST_F(Maintenance, OptimisingKeepsWhatIsThere)
{
    const int64_t folder = catalog.AddFolder("A");
    catalog.AddAsset(folder, "a.jpg");
    const int64_t gone = catalog.AddAsset(folder, "b.jpg");
    EXPECT_EQ(upkeep().OptimizeDB(OptimizeFlag::Reindex, nullptr), NeedsExclusive);
    EXPECT_EQ(upkeep().OptimizeDB(OptimizeFlag::Compact, nullptr), BadArgument);
    catalog.Connect(CatalogAccess::Exclusive);
    ASSERT_EQ(upkeep().RemoveOrphans({}, {gone, 4711}), Success);
    for (const uint32_t flags : {OptimizeFlag::Reindex + 0U, OptimizeFlag::Pack | OptimizeFlag::Compact})
        ASSERT_EQ(upkeep().OptimizeDB(flags, nullptr), Success);
    EXPECT_EQ(upkeep().PurgeFTSWords(nullptr), Success);
    EXPECT_THAT(List(folder), ElementsAre("a.jpg"));

    CQueryResultQueue queue;
    queue.Close();
    EXPECT_EQ(upkeep().OptimizeDB(OptimizeFlag::Pack, &queue), Cancelled);
}

TEST_F(Maintenance, ABackupGetsTheChosenFilesWithTheirNewestCopies)
{
    auto& types = catalog.Get<CDBFileTypeInterface>();
    CDBAssetTypeRec images{.NAME = "Image"}, media{.NAME = "Media"};
    CDBFileTypeRec jpeg{.NAME = "JPEG", .EXT_LIST = "JPG"}, film{.NAME = "Film", .EXT_LIST = "MP4"};
    ASSERT_EQ(types.AddAssetType(images), Success);
    ASSERT_EQ(types.AddAssetType(media), Success);
    ASSERT_EQ(types.AddFileType(jpeg), Success);
    ASSERT_EQ(types.AddFileType(film), Success);
    ASSERT_EQ(types.AddFileTypeToAssetType(jpeg.FILE_TP_ID, images.ASST_TP_ID), Success);
    ASSERT_EQ(types.AddFileTypeToAssetType(film.FILE_TP_ID, media.ASST_TP_ID), Success);
    const int64_t folder = catalog.AddFolder("A");
    const int64_t first = catalog.AddAsset(folder, "a.jpg", {.FILE_TP_ID = jpeg.FILE_TP_ID});
    const int64_t second = catalog.AddAsset(folder, "b.jpg", {.FILE_TP_ID = jpeg.FILE_TP_ID});
    catalog.AddAsset(folder, "c.mp4", {.FILE_TP_ID = film.FILE_TP_ID});

    CBackupInfo backup{.name = "Mine",
        .rootFlags = BackupFlag::Images | BackupFlag::FromLocalDisks,
        .backupPath = "/media/disk/Backups/One"};
    const auto chosen = [&] {
        std::vector<CBackupAsset> assets;
        EXPECT_EQ(upkeep().GetBackupAssets(backup, assets), Success);
        std::vector<std::tuple<int64_t, std::string, std::string, int64_t>> found;
        for (const CBackupAsset& asset : assets)
            found.emplace_back(
                asset.id, asset.sourcePath.toStdString(), asset.destinationPath.toStdString(), asset.unitID);
        return found;
    };
    EXPECT_THAT(chosen(), ElementsAre(std::tuple(first, "/A/a.jpg", "", 0), std::tuple(second, "/A/b.jpg", "", 0)));

    ASSERT_EQ(upkeep().AddBackupUnit(0, backup), Success);
    const int64_t one = backup.unitID;
    ASSERT_EQ(upkeep().AddBackupAssetInfo(one,
                  {{.id = first, .destinationPath = "\\A\\a.jpg"}, {.id = second, .destinationPath = "\\A\\b.jpg"}}),
        Success);
    backup.backupPath = "/media/disk/Backups/Two";
    ASSERT_EQ(upkeep().AddBackupUnit(one, backup), Success);
    ASSERT_EQ(upkeep().AddBackupAssetInfo(backup.unitID, {{.id = first, .destinationPath = "\\B\\a.jpg"}}), Success);
    ASSERT_EQ(catalog.Get<CDBAssetInterface>().DeleteAsset(second), Success);
    EXPECT_THAT(chosen(),
        ElementsAre(std::tuple(first, "/A/a.jpg", "/B/a.jpg", backup.unitID), std::tuple(second, "", "/A/b.jpg", one)));

    std::vector<CBackupInfo> units;
    ASSERT_EQ(upkeep().GetBackupList(units), Success);
    ASSERT_EQ(units.size(), 2);
    EXPECT_EQ(units[1].backupPath, "/media/disk/Backups/Two");
    EXPECT_EQ(units[0].rootID, units[1].rootID);
    EXPECT_EQ(upkeep().RemoveBackupUnit(units[0].unitID), Success);
    EXPECT_EQ(upkeep().RemoveBackupUnit(units[1].unitID), Success);
    EXPECT_EQ(upkeep().RemoveBackupUnit(units[1].unitID), NotFound);
}

} // namespace
