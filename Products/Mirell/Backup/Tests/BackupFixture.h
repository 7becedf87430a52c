// A catalog with pictures, backups of it, and the way back.
#pragma once

#include "Common/Catalog/Interfaces/CDBAssetInterface.h"
#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Backup/Engine/BackupList.h"
#include "Products/Mirell/Backup/Engine/BackupSet.h"
#include "Products/Mirell/Backup/Engine/CBackup.h"
#include "Products/Mirell/Backup/Engine/CRestore.h"

struct AgreeingHost final : IRestoreHost {
    bool OnProgress(RestoreStep step, double part) override { return !onProgress || onProgress(step, part); }
    bool AskForDisks(std::vector<OldDisk>& disks) override
    {
        asked = disks;
        return true;
    }

    std::function<bool(RestoreStep, double)> onProgress;
    std::vector<OldDisk> asked;
};

class BackupFixture : public CatalogTest {
protected:
    [[nodiscard]] QString Path(const char* below) const { return home.path() + u'/' + QString::fromUtf8(below); }
    void WriteText(const std::string& name, const QByteArray& text) const
    {
        ASSERT_TRUE(orv::CreateFolders(orv::GetParentPath(orv::FromFileBytes(Pictures(name)))));
        ASSERT_TRUE(orv::ReplaceFile(orv::FromFileBytes(Pictures(name)), text));
    }
    // Every file of the pictures with its bytes.
    [[nodiscard]] std::map<std::string, QByteArray> ReadPictures() const
    {
        std::map<std::string, QByteArray> files;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(Pictures("")))
            if (entry.is_regular_file())
                files[entry.path().native().substr(Pictures("").size())]
                    = *orv::ReadWholeFile(orv::FromFileBytes(entry.path().native()));
        return files;
    }

    void Rate(const std::string& name, int stars) const
    {
        const int64_t id = Entry(name)->GetAssetID(LoadMode::Catalog);
        ASSERT_NE(id, 0);
        ASSERT_TRUE(data->GetDatabase()->ChangeAssets({id}, {.RATING = stars, .ChangedFields = AssetField::RATING}));
    }
    // Through a connection of its own: after a restore the program doesn't use the old ones any more.
    static int ReadRating(const QString& catalog, const QString& name)
    {
        CDBConnection connection;
        EXPECT_EQ(connection.Connect(catalog, CatalogAccess::Shared), CatalogResult::Success);
        CollectionClass<CDBAssetRec> found;
        EXPECT_EQ(connection.Get<CDBQueryInterface>()->FullTextSearch(
                      {.text = name, .fileNames = true, .fields = AssetField::RATING}, found),
            CatalogResult::Success);
        return found.IsEmpty() ? -1 : found.GetAt(0).RATING;
    }

    [[nodiscard]] CBackupInfo MakeInfo(int32_t flags = BackupFlag::Images) const
    {
        CBackupInfo info;
        info.name = u"Mine"_s;
        info.rootFlags
            = BackupFlag::AllThumbnails | flags | (flags & BackupFlag::OnlyCatalog ? 0 : BackupFlag::FromFolder);
        info.rootFolderPath = orv::FromFileBytes(Pictures("")).chopped(1);
        info.backupPath = Path("backups");
        return info;
    }
    [[nodiscard]] BackupReport BackUp(const CBackupInfo* before = nullptr, const BackupProgress& progress = {}) const
    {
        CBackupInfo info = before ? *before : MakeInfo();
        info.backupPath = Path("backups");
        return CBackup(*data->GetDatabase(), info, before ? before->unitID : 0).Run(progress);
    }
};
