// A new catalog in a temporary folder, with one root and what a test puts into it.
#pragma once

#include "Common/Catalog/Interfaces/CDBAssetInterface.h"
#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Interfaces/CDBFolderInterface.h"
#include "Common/Catalog/Tables/CatalogCheck.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"

#include <QDir>
#include <QTemporaryDir>

#include <gmock/gmock.h>

class TestCatalog {
public:
    explicit TestCatalog(const QString& fileSystem = "ext4")
    {
        CopyNewCatalog();
        Connect(CatalogAccess::Shared);
        root.ROOT_TYPE = "Local";
        root.DISC_ID = "0A1B2C3D";
        root.NAME = root.SYS_PATH = "/";
        root.FS_TYPE = fileSystem;
        EXPECT_EQ(Get<CDBFolderInterface>().AddFolderRoot(root, topFolderID), CatalogResult::Success);
    }

    // Whatever the test did: the tables still fit together.
    ~TestCatalog()
    {
        if (!isWhole)
            return;
        Connect(CatalogAccess::ReadOnly);
        CatalogFindings found;
        EXPECT_EQ(CheckCatalog(connection.Core().Tables(), found), CatalogResult::Success);
        EXPECT_EQ((found.faults + found.leftovers).join(u'\n').toStdString(), "");
    }

    void Connect(CatalogAccess access) { EXPECT_EQ(connection.Connect(Folder(), access), CatalogResult::Success); }
    [[nodiscard]] QString Folder() const { return folder.path() + "/My catalog"; }

    template<class Interface>
    [[nodiscard]] Interface& Get() const
    {
        return *connection.Get<Interface>();
    }

    int64_t AddFolder(const QString& path) // "A\B"
    {
        int64_t folderID = 0;
        bool added = false;
        EXPECT_EQ(Get<CDBFolderInterface>().GetFolderIDForPath(
                      root.FOLD_RT_ID, path, MissingFolders::AreAdded, added, folderID),
            CatalogResult::Success);
        return folderID;
    }

    int64_t AddAsset(int64_t folderID, const QString& name, CDBAssetRec asset = {})
    {
        asset.FOLDER_ID = folderID;
        asset.NAME = name;
        asset.FILE_TP_ID = asset.FILE_TP_ID ? asset.FILE_TP_ID : 2;
        EXPECT_EQ(Get<CDBAssetInterface>().AddAsset(asset), CatalogResult::Success) << name.toStdString();
        return asset.ASSET_ID;
    }

    // Making a catalog takes longer than most tests: one is made, the others are copies.
    void CopyNewCatalog()
    {
        static const QTemporaryDir s_new(InMemory());
        if (QDir(s_new.path()).isEmpty()) {
            EXPECT_EQ(connection.CreateCatalog(s_new.path(), false, false), CatalogResult::Success);
        }
        EXPECT_TRUE(QDir().mkdir(Folder()));
        for (const QString& name : QDir(s_new.path()).entryList(QDir::Files))
            EXPECT_TRUE(QFile::copy(s_new.filePath(name), Folder() + u'/' + name));
    }

    // Catalogs wait for the disk when they are closed; tests needn't.
    static QString InMemory()
    {
        return (QDir("/dev/shm").exists() ? "/dev/shm" : QDir::tempPath()) + "/catalog-XXXXXX";
    }

    QTemporaryDir folder{InMemory()};
    CDBConnection connection;
    CDBFolderRootRec root;
    int64_t topFolderID = 0;
    bool isWhole = true; // false: the test has damaged it
};
