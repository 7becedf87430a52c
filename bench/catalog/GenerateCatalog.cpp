#include "GenerateCatalog.h"

#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Interfaces/CDBFolderInterface.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"

#include <fmt/format.h>

#include <algorithm>
#include <random>

using enum CatalogResult;

namespace {

constexpr int s_assetsPerFolder = 50;
constexpr int s_foldersPerYear = 1000;
constexpr int s_keywords = 5000;
constexpr int64_t s_imageFile = 2;

class Generator {
public:
    explicit Generator(CDBConnection& connection)
        : m_connection(connection)
        , m_tables(connection.Core().Tables())
    {
    }

    CatalogResult Run(int assetCount)
    {
        CDBFolderRootRec root;
        root.ROOT_TYPE = "Local";
        root.DISC_ID = "0123456789ABCDEF";
        root.NAME = root.SYS_PATH = "/";
        root.FS_TYPE = "ext4";
        CATALOG_TRY(m_connection.Get<CDBFolderInterface>()->AddFolderRoot(root, m_topID));
        m_rootID = root.FOLD_RT_ID;
        CATALOG_TRY(AddKeywords());

        int64_t yearID = 0;
        for (int folder = 0; folder * s_assetsPerFolder < assetCount; ++folder) {
            if (folder % s_foldersPerYear == 0)
                CATALOG_TRY(AddFolder(m_topID, QString::number(2005 + folder / s_foldersPerYear), yearID));
            int64_t folderID = 0;
            // Every tenth folder is a large one that takes the pictures of its neighbours.
            CATALOG_TRY(
                AddFolder(yearID, QString("Event %1").arg(folder % s_foldersPerYear, 4, 10, QChar('0')), folderID));
            if (folder % 20 == 0)
                m_fullFolderID = folderID;
            for (int i = 0; i < s_assetsPerFolder - 1; ++i)
                CATALOG_TRY(AddAsset(folder % 20 < 10 ? folderID : m_fullFolderID, folder));
        }
        return Success;
    }

private:
    CatalogResult AddKeywords()
    {
        auto& table = m_tables.Get<CDBKeywordTable>();
        for (int i = 0; i < s_keywords; ++i) {
            CDBKeywordRec keyword{.PRNT_ID = i < 50 ? 0 : m_keywordIDs[static_cast<size_t>(i % 50)],
                .NAME = QString("Keyword %1").arg(i)};
            CATALOG_TRY(table.AddRecordDirect(keyword));
            m_keywordIDs.push_back(keyword.KW_ID);
        }
        return Success;
    }

    CatalogResult AddFolder(int64_t parentID, const QString& name, int64_t& folderID)
    {
        CDBFolderRec folder{.FOLD_RT_ID = m_rootID, .PRNT_ID = parentID, .NAME = name, .IS_EXCLUDE = TriState::No};
        CATALOG_TRY(m_tables.Get<CDBFolderTable>().AddRecord(folder));
        folderID = folder.FOLDER_ID;
        CDBAssetRec item;
        item.FOLDER_ID = parentID;
        item.FILE_TP_ID = FolderItemType;
        item.NAME = name;
        return m_tables.Get<CDBAssetTable>().AddRecordDirect(item);
    }

    CatalogResult AddAsset(int64_t folderID, int folder)
    {
        static constexpr const char* names[] = {"IMG_", "DSC", "P10", "Sunset ", "Wedding ", "_MG_"};
        const int number = m_count++;
        CDBAssetRec asset;
        asset.FOLDER_ID = folderID;
        asset.FILE_TP_ID = s_imageFile;
        asset.NAME = QString("%1%2.jpg").arg(names[number / 997 % 6]).arg(number % 10'000, 4, 10, QChar('0'));
        if (number / 10'000 % 7 == 0 || folder % 20 >= 10) // large folders hold a number twice
            asset.NAME.insert(0, QString::number(number / 10'000) + '-');
        asset.SIZE = 3'000'000 + number % 5'000'000;
        asset.WIDTH = 6000;
        asset.HEIGHT = 4000;
        asset.BPP = 24;
        asset.RATING = static_cast<int32_t>(std::max(0, static_cast<int>(m_random() % 20) - 14));
        asset.CAPTION = number % 10 ? QString() : QString("What happened on day %1").arg(folder);
        const CalendarTime taken{
            2005 + folder / s_foldersPerYear, 1 + folder % 12, 1 + folder % 28, number % 24, number % 60};
        asset.EXIFDATE = asset.ORVDATE = asset.FTMODIFIED = asset.LMTSCNCMPL = ToFileTime(taken);
        CATALOG_TRY(m_tables.Get<CDBAssetTable>().AddRecordDirect(asset));

        // Low numbers are frequent, as some keywords are.
        CDBIDSet keywordIDs;
        for (int i = 0; i < 3; ++i) {
            const double part = std::uniform_real_distribution(0.0, 1.0)(m_random);
            keywordIDs.insert(m_keywordIDs[static_cast<size_t>(part * part * part * (s_keywords - 1))]);
        }
        for (const int64_t keywordID : keywordIDs) {
            CDBAssetLinkRec link{.ASSET_ID = asset.ASSET_ID, .OwnerID = keywordID};
            CATALOG_TRY(m_tables.Get<CDBJoinKeywordAssetTable>().AddRecord(link));
        }
        return Success;
    }

    CDBConnection& m_connection;
    CDBTableManager& m_tables;
    std::mt19937 m_random{1};
    std::vector<int64_t> m_keywordIDs;
    int64_t m_rootID = 0;
    int64_t m_topID = 0;
    int64_t m_fullFolderID = 0;
    int m_count = 0;
};

} // namespace

CatalogResult GenerateCatalog(const QString& folder, int assetCount)
{
    CDBConnection connection;
    CATALOG_TRY(connection.CreateCatalog(folder, true, false));
    return Generator(connection).Run(assetCount);
}
