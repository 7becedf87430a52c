// Catalogs whose files were damaged, cut, lost or made by another version.
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Interfaces/Tests/TestCatalog.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Upkeep/CDBConfigTable.h"

#include <QDir>
#include <QFile>

#include <functional>

using enum CatalogResult;

namespace {

using Damage = std::function<void(const QString& folder)>;

Damage Remove(const char* name)
{
    return [=](const QString& folder) { EXPECT_TRUE(QFile::remove(folder + u'/' + name)); };
}
Damage Cut(const char* name, qint64 size)
{
    return [=](const QString& folder) { EXPECT_TRUE(QFile::resize(folder + u'/' + name, size)); };
}
Damage Overwrite(const char* name, const char* text)
{
    return [=](const QString& folder) {
        QFile file(folder + u'/' + name);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
    };
}

Damage Rename(const char* name, const char* column)
{
    return [=](const QString& folder) {
        QFile file(folder + u'/' + name);
        EXPECT_TRUE(file.open(QIODevice::ReadWrite));
        const qint64 place = file.readAll().indexOf(column);
        EXPECT_TRUE(place > 0 && file.seek(place) && file.putChar('_'));
    };
}

QMap<QString, QByteArray> ReadAll(const QString& folder)
{
    QMap<QString, QByteArray> contents;
    for (const QString& name : QDir(folder).entryList(QDir::Files)) {
        QFile file(folder + u'/' + name);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        contents[name] = file.readAll();
    }
    return contents;
}

TEST(DamagedCatalog, IsMendedOrSaysWhatIsWrong)
{
    const struct {
        const char* what;
        Damage damage;
        CatalogResult result;
    } cases[] = {
        {"index lost", Remove("Asset.cdx"), Success},
        {"index cut", Cut("Asset.cdx", 3000), Success},
        {"index of another file", Overwrite("Asset.cdx", "no index"), Success},
        {"thumbnails lost", Remove("Thumb1.dbf"), Success},
        {"thumbnails damaged", Overwrite("Thumb1.dbf", "no table"), Success},
        {"calendar lost", Remove("DateInfo.dbf"), Success},
        {"folders lost", Remove("Folder.dbf"), TableMissing},
        {"folders damaged", Overwrite("Folder.dbf", "no table"), TableDamaged},
        {"column of folders lost", Rename("Folder.dbf", "PRNT_ID"), TableDamaged},
        {"column of pictures lost", Rename("Asset.dbf", "ISREMOTE"), TableDamaged},
        {"folders cut", Cut("Folder.dbf", 20), TableDamaged},
        {"version lost", Remove("Config.dbf"), TableMissing},
        {"tag lost", Rename("Asset.cdx", "NAME_TAG"), Success},
        {"column of a field lost", Rename("AssetIPTC.dbf", "COL00"), Success},
    };
    for (const auto& [what, damage, expected] : cases) {
        SCOPED_TRACE(what);
        TestCatalog catalog;
        const int64_t folderID = catalog.AddFolder("A");
        const int64_t assetID = catalog.AddAsset(folderID, "a.jpg");
        EXPECT_EQ(catalog.connection.Disconnect(), Success);
        damage(catalog.Folder());
        const auto before = ReadAll(catalog.Folder());

        CDBConnection connection;
        EXPECT_EQ(connection.Connect(catalog.Folder(), CatalogAccess::Shared), expected);
        if (Succeeded(expected)) {
            int64_t found = 0;
            EXPECT_EQ(connection.Get<CDBQueryInterface>()->GetAssetID(folderID, "a.jpg", found), Success);
            EXPECT_EQ(found, assetID);
        } else {
            for (const char* name : {"Folder.dbf", "Folder.cdx", "Asset.dbf"})
                EXPECT_EQ(ReadAll(catalog.Folder())[name], before[name]) << name; // for somebody who can read them
            catalog.isWhole = false;
        }
    }
}

TEST(DamagedCatalog, KeepsTheFilesThatItReplaces)
{
    TestCatalog catalog;
    EXPECT_EQ(catalog.connection.Disconnect(), Success);
    Overwrite("Thumb1.dbf", "perhaps readable one day")(catalog.Folder());
    catalog.Connect(CatalogAccess::Shared);
    EXPECT_EQ(ReadAll(catalog.Folder())["Thumb1.damaged.dbf"], "perhaps readable one day");
}

TEST(DamagedCatalog, DoesntCountWhenItWasNeverFinished)
{
    TestCatalog catalog;
    catalog.Connect(CatalogAccess::Exclusive);
    EXPECT_EQ(catalog.connection.Core().Tables().Get<CDBConfigTable>().DeleteAllRecords(), Success);
    EXPECT_EQ(catalog.connection.CreateCatalog(catalog.Folder(), false, false), CatalogExists) << "it has a folder";

    EXPECT_EQ(catalog.connection.CreateCatalog(catalog.Folder(), true, true), Success);
    EXPECT_EQ(catalog.connection.Core().Tables().Get<CDBConfigTable>().DeleteAllRecords(), Success);
    EXPECT_EQ(catalog.connection.Connect(catalog.Folder(), CatalogAccess::Shared), CatalogNotFound);
    EXPECT_EQ(catalog.connection.CreateCatalog(catalog.Folder(), false, false), Success);
}

TEST(DamagedCatalog, OfAnotherVersionStaysAsItIs)
{
    const struct {
        int32_t major, minor, patch;
        CatalogResult result;
    } cases[] = {{1, 19, 9, CatalogTooOld}, {0, 99, 0, CatalogTooOld}, {1, 21, 0, CatalogTooNew},
        {2, 0, 0, CatalogTooNew}, {1, 20, 7, Success}};
    for (const auto& [major, minor, patch, expected] : cases) {
        TestCatalog catalog;
        auto& config = catalog.connection.Core().Tables().Get<CDBConfigTable>();
        CDBConfigRec record;
        EXPECT_EQ(config.GetConfigRec(record), Success);
        std::tie(record.MAJOR_VER, record.MINOR_VER, record.PATCH_VER) = std::tie(major, minor, patch);
        EXPECT_EQ(config.EditRecord(record), Success);
        EXPECT_EQ(catalog.connection.Connect(catalog.Folder(), CatalogAccess::Shared), expected);
        catalog.isWhole = Succeeded(expected);
    }
}

TEST(CatalogCheck, FindsWhatDoesntFit)
{
    TestCatalog catalog;
    const int64_t folderID = catalog.AddFolder("A\\B");
    catalog.AddAsset(folderID, "a.jpg");
    catalog.isWhole = false;
    auto& tables = catalog.connection.Core().Tables();
    EXPECT_EQ(tables.Get<CDBFolderTable>().DeleteRecordByID(folderID), Success); // without its assets
    CDBAssetRec twice;
    twice.FOLDER_ID = folderID;
    twice.NAME = "a.jpg";
    twice.FILE_TP_ID = 2;
    EXPECT_EQ(tables.Get<CDBAssetTable>().AddRecordDirect(twice), Success);
    CatalogFindings found;
    EXPECT_EQ(CheckCatalog(tables, found), Success);
    EXPECT_EQ(found.faults.join(u'\n').toStdString(),
        "Asset, row 3: Folder 3 is missing\nAsset, row 4: Folder 3 is missing\nAsset, row 4: there twice: FOLDER_ID, "
        "NAME");
}

} // namespace
