// What a catalog holds, in numbers.
#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Upkeep/BackupTables.h"

#include <algorithm>

using enum CatalogResult;

namespace {

constexpr int s_cameraText = 40016; // the fields are known by the texts of their names
constexpr int s_speedText = 40034;
constexpr AssetField::Mask s_countedFields = AssetField::FILE_TP_ID | AssetField::FOLDER_ID | AssetField::WIDTH
    | AssetField::HEIGHT | AssetField::BPP | AssetField::IMAGE_TYPE | AssetField::CAPTION | AssetField::AUTHOR
    | AssetField::NOTES | AssetField::LABEL | AssetField::RATING | AssetField::TAGGED | AssetField::ISORPHAN;

class Counter {
public:
    Counter(CDBTableManager& tables, CDBBasicFileStatistics& statistics)
        : m_tables(tables)
        , m_assets(tables.Get<CDBAssetTable>())
        , m_statistics(statistics)
    {
    }

    CatalogResult Prepare()
    {
        CATALOG_TRY(m_tables.Get<CDBBackupUnitTable>().GetLastBackupDate(m_statistics.lastBackup));
        CollectionClass<CDBFileTypeRec> fileTypes;
        CATALOG_TRY(m_tables.Get<CDBFileTypeTable>().GetRecordList({}, fileTypes));
        for (const CDBFileTypeRec& type : fileTypes)
            m_statistics.byFileType[type.FILE_TP_ID] = 0;
        auto& folders = m_tables.Get<CDBFolderTable>();
        for (auto& [rootType, count, ids] : m_folders)
            CATALOG_TRY(folders.GetFolderIDsOnRootType(rootType, ids));
        auto& fields = m_tables.Get<CDBFieldSetFieldTable>();
        for (const int text : {s_cameraText, s_speedText}) {
            if (const CDBFieldSetFieldRec* field = fields.FindByText(text))
                m_fieldIDs.Add(field->FLD_SET_ID);
        }
        return Success;
    }

    CatalogResult AddCurrent(bool withoutOrphans)
    {
        if (m_assets.IsOnline())
            return Success;
        CDBAssetRec asset;
        m_assets.ReadAssetFields(asset, s_countedFields);
        const bool isFolder = asset.FILE_TP_ID == FolderItemType;
        if (asset.ISORPHAN == TriState::Yes) {
            ++(isFolder ? m_statistics.orphanFolders : m_statistics.orphanFiles);
            if (withoutOrphans)
                return Success;
        }
        ++m_statistics.total;
        m_statistics.organized += IsOrganized(asset);
        if (isFolder) {
            for (auto& [rootType, count, ids] : m_folders)
                m_statistics.*count += ids.contains(asset.FOLDER_ID);
        } else if (CDBThumbTable* thumbnails = m_tables.GetThumbTable(1)) {
            m_statistics.withThumbnail += thumbnails->HasImage(asset.ASSET_ID);
        }
        if (asset.IMAGE_TYPE != 0)
            return AddImage(asset);
        if (const auto type = m_statistics.byFileType.find(asset.FILE_TP_ID); type != m_statistics.byFileType.end())
            ++type->second;
        return Success;
    }

private:
    [[nodiscard]] bool IsOrganized(const CDBAssetRec& asset) const
    {
        return asset.RATING > 0 || asset.TAGGED == TriState::Yes || !asset.CAPTION.isEmpty() || !asset.AUTHOR.isEmpty()
            || !asset.NOTES.isEmpty() || !asset.LABEL.isEmpty()
            || m_tables.Get<CDBJoinCategoryAssetTable>().HasLinksForAsset(asset.ASSET_ID)
            || m_tables.Get<CDBJoinKeywordAssetTable>().HasLinksForAsset(asset.ASSET_ID)
            || m_tables.Get<CDBCollectionAssetTable>().HasLinksForAsset(asset.ASSET_ID);
    }

    CatalogResult AddImage(const CDBAssetRec& asset)
    {
        ++m_statistics.byImageType[asset.IMAGE_TYPE];
        ++m_statistics.byDepth[{asset.IMAGE_TYPE, asset.BPP}];
        if (asset.WIDTH > 0 && asset.HEIGHT > 0)
            ++m_statistics.bySize[{asset.IMAGE_TYPE, asset.WIDTH, asset.HEIGHT}];

        CDBFieldValueRecMap values;
        CATALOG_TRY(m_assets.ReadFieldValues(values, m_fieldIDs, asset.ASSET_ID));
        for (const auto& value : values) {
            if (value->state == FieldValueState::NoRow)
                continue;
            if (const auto* speed = dynamic_cast<const CDBFieldValueInteger*>(value.get()))
                ++m_statistics.bySpeed[speed->GetValue()];
            else if (const auto* camera = dynamic_cast<const CDBFieldValueMemo*>(value.get());
                     camera && !camera->GetValue().isEmpty())
                ++m_statistics.byCamera[m_firstForms.try_emplace(UpperUtf8(camera->GetValue()), camera->GetValue())
                                            .first->second];
        }
        return Success;
    }

    struct FolderCount {
        const char* rootType;
        uint32_t CDBBasicFileStatistics::*count;
        CDBIDSet ids{};
    };

    CDBTableManager& m_tables;
    CDBAssetTable& m_assets;
    CDBBasicFileStatistics& m_statistics;
    FolderCount m_folders[3]{{"Local", &CDBBasicFileStatistics::localFolders},
        {"Remote", &CDBBasicFileStatistics::remoteFolders}, {"Removable", &CDBBasicFileStatistics::removableFolders}};
    CDBIDVector m_fieldIDs;
    std::map<std::string, QString> m_firstForms; // "canon" counts as "Canon" when that came first
};

} // namespace

CatalogResult CDBQueryInterface::GetBasicFileStatistics(
    bool withoutOrphans, const std::shared_ptr<std::atomic<bool>>& cancel, CDBBasicFileStatistics& statistics)
{
    statistics = {};
    Counter counter(Tables(), statistics);
    CATALOG_TRY(counter.Prepare());
    return Tables().Get<CDBAssetTable>().VisitLive(
        [&] { return cancel && *cancel ? Cancelled : counter.AddCurrent(withoutOrphans); });
}
