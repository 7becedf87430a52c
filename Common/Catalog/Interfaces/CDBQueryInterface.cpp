#include "Common/Catalog/Interfaces/CDBQueryInterface.h"

#include "Common/Catalog/Interfaces/Private/CDBFolderPath.h"
#include "Common/Catalog/Interfaces/Search/CDBSearch.h"
#include "Common/Catalog/Interfaces/Search/CSearchResults.h"
#include "Common/Catalog/Records/QueryPhraseOper.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"

using enum CatalogResult;

// --- Files

CatalogResult CDBQueryInterface::GetAssetID(int64_t folderID, const QString& name, int64_t& assetID)
{
    return Tables().Get<CDBAssetTable>().FindAssetByFolderAndName(folderID, name, assetID);
}

// Fills in the id. A missing file is added when asked and possible; otherwise its id is 0.
CatalogResult CDBQueryInterface::FindOrAdd(CDBAssetIDRequest& file, bool addMissing)
{
    auto& assets = Tables().Get<CDBAssetTable>();
    file.added = false;
    const CatalogResult found = assets.FindAssetByFolderAndName(file.folderID, file.name, file.assetID);
    CATALOG_TRY(IgnoreNotFound(found));
    if (Succeeded(found) || !addMissing)
        return Success;
    CDBAssetRec record;
    record.FILE_TP_ID = file.fileTypeID;
    record.FOLDER_ID = file.folderID;
    record.NAME = file.name;
    record.RSVDMEMO1 = file.note;
    record.ChangedFields = AssetField::ForNewFile;
    const CatalogResult added = assets.AddRecord(record);
    if (Succeeded(added) || added == AlreadyExists) // by another program, just now
        file.assetID = record.ASSET_ID;
    file.added = Succeeded(added);
    return added == EngineError ? added : Success; // the other files can be had all the same
}

CatalogResult CDBQueryInterface::GetAssetIDList(std::vector<CDBAssetIDRequest>& files, bool addMissing)
{
    if (addMissing)
        CATALOG_TRY(CheckWritable());
    for (CDBAssetIDRequest& file : files)
        CATALOG_TRY(FindOrAdd(file, addMissing));
    return Success;
}

CatalogResult CDBQueryInterface::GetAssetListByFolder(
    int64_t folderID, bool withFolders, CollectionClass<CDBAssetRec>& assets)
{
    auto& table = Tables().Get<CDBAssetTable>();
    return table.VisitFolder(folderID, [&] {
        if (withFolders || !table.IsFolderItem()) {
            auto record = std::make_unique<CDBAssetRec>();
            table.ReadAssetFields(*record, AssetField::ForList);
            const int64_t assetID = record->ASSET_ID;
            assets.Add(assetID, std::move(record));
        }
        return Success;
    });
}

CatalogResult CDBQueryInterface::GetBrowseInfo(std::vector<CDBAssetIDRequest>& files, const CDBIDVector& fieldIDs,
    const BrowseOptions& options, std::vector<CDBAssetBasicRec>& records)
{
    CATALOG_TRY(CheckWritable());
    auto& assets = Tables().Get<CDBAssetTable>();
    std::vector<std::string> columns;
    CATALOG_TRY(assets.GetBrowseColumns(fieldIDs, columns));
    std::vector<CDBFieldSetFieldRec> moreFields;
    for (size_t i = columns.size(); i < fieldIDs.GetCount(); ++i) {
        const CDBFieldSetFieldRec* field = Tables().Get<CDBFieldSetFieldTable>().Find(fieldIDs.GetAt(i));
        if (!field && fieldIDs.GetAt(i) != 0)
            return NotFound;
        if (field && field->DATA_TYPE == FieldKind::BinaryMemo)
            return BadArgument;
        if (field && field->FS_TABL_ID == FieldInAsset)
            moreFields.push_back(*field);
    }

    for (CDBAssetIDRequest& file : files) {
        CATALOG_TRY(FindOrAdd(file, options.addMissing));
        if (file.assetID == 0)
            continue;
        CDBAssetBasicRec& record = records.emplace_back();
        CATALOG_TRY(assets.GetBrowseInfo(file.assetID, columns, record));
        record.HasFieldValues = std::ranges::any_of(
            moreFields, [&](const CDBFieldSetFieldRec& field) { return assets.HasFieldValue(field); });
        if (options.categoryLinks)
            record.InCategory = Tables().Get<CDBJoinCategoryAssetTable>().HasLinksForAsset(file.assetID);
        if (options.keywordLinks)
            record.HasKeywords = Tables().Get<CDBJoinKeywordAssetTable>().HasLinksForAsset(file.assetID);
        if (options.collectionLinks)
            record.InCollection = Tables().Get<CDBCollectionAssetTable>().HasLinksForAsset(file.assetID);
    }
    return Success;
}

// --- Lists

CatalogResult CDBQueryInterface::GetTaggedAssets(
    const CDBIDVector& fieldIDs, AssetField::Mask fields, CollectionClass<CDBAssetRec>& assets)
{
    CSearchResults results(Tables(), fields, fieldIDs, assets);
    auto& table = Tables().Get<CDBAssetTable>();
    return table.VisitTagged([&] { return results.AddCurrent(0); });
}

CatalogResult CDBQueryInterface::GetQueuedAssets(AssetField::Mask fields, std::vector<CDBAssetRec>& assets)
{
    auto& table = Tables().Get<CDBAssetTable>();
    CDBFolderPath paths(Tables());
    return table.VisitQueued([&] {
        table.ReadAssetFields(assets.emplace_back(), fields);
        return paths.Complete(assets.back(), fields);
    });
}

CatalogResult CDBQueryInterface::GetReScanVector(CDBIDVector& assetIDs)
{
    assetIDs = Tables().Get<CDBAssetTable>().TakeReScanList();
    return Success;
}

CatalogResult CDBQueryInterface::GetMarkedAssets(
    int64_t folderID, bool withSubfolders, CollectionClass<CDBAssetRec>& assets)
{
    // Two flags by the names of their fields: the first must be set, the second mustn't.
    constexpr int setText = 41641, unsetText = 40141;
    auto& fields = Tables().Get<CDBFieldSetFieldTable>();
    CDBSearchCriteria criteria;
    for (const auto& [text, oper] :
        {std::pair(setText, typQueryPhraseOper::Equal), std::pair(unsetText, typQueryPhraseOper::NotEqual)}) {
        const CDBFieldSetFieldRec* field = fields.FindByText(text);
        if (!field)
            return NotFound;
        criteria.phrases.push_back(
            {.FieldName = std::to_string(field->FLD_SET_ID), .Operator = int(oper), .ValueText = "1"});
    }
    criteria.folderIDs.Add(folderID);
    criteria.flags = withSubfolders ? SearchFlag::WithSubfolders : SearchFlag::None;
    return GetAssetList(criteria, assets);
}

CatalogResult CDBQueryInterface::GetImageCount(uint32_t& count)
{
    constexpr int64_t images = 2; // the asset type
    count = 0;
    CDBIDSet fileTypes;
    CATALOG_TRY(Tables().Get<CDBJoinAssetTypeFileTypeTable>().GetFileTypesOfAssetType(images, fileTypes));
    auto& assets = Tables().Get<CDBAssetTable>();
    for (const int64_t fileType : fileTypes) {
        CATALOG_TRY(assets.VisitFileType(fileType, [&] {
            count += !assets.IsOnline();
            return Success;
        }));
    }
    return Success;
}

CatalogResult CDBQueryInterface::GetFolderListContainingAssetTypes(
    const CDBIDSet& assetTypeIDs, bool withoutOrphans, CollectionClass<CDBFolderRec>& folders)
{
    CDBIDSet fileTypes, folderIDs;
    for (const int64_t assetType : assetTypeIDs)
        CATALOG_TRY(Tables().Get<CDBJoinAssetTypeFileTypeTable>().GetFileTypesOfAssetType(assetType, fileTypes));
    fileTypes.erase(FolderItemType);
    auto& assets = Tables().Get<CDBAssetTable>();
    const auto isOrphan = [&assets] {
        CDBAssetRec asset;
        assets.ReadAssetFields(asset, AssetField::ISORPHAN);
        return asset.ISORPHAN == TriState::Yes;
    };
    for (const int64_t fileType : fileTypes) {
        CATALOG_TRY(assets.VisitFileType(fileType, [&] {
            if (const int64_t folderID = assets.CurrentFolderID();
                !assets.IsOnline() && !folderIDs.contains(folderID) && !(withoutOrphans && isOrphan()))
                folderIDs.insert(folderID);
            return Success;
        }));
    }
    for (const int64_t folderID : folderIDs) {
        CDBFolderRec folder;
        CATALOG_TRY(Tables().Get<CDBFolderTable>().GetRecord(folderID, folder));
        folders.Add(folderID, std::move(folder));
    }
    return Success;
}

CatalogResult CDBQueryInterface::GetAutoCategoryItems(int64_t fieldID, QStringList& values)
{
    const CDBFieldSetFieldRec* field = Tables().Get<CDBFieldSetFieldTable>().Find(fieldID);
    if (!field)
        return NotFound;
    using enum FieldKind;
    if (field->DATA_TYPE == String || field->DATA_TYPE == Memo || field->DATA_TYPE == Integer
        || field->DATA_TYPE == Rational)
        return Tables().Get<CDBAssetTable>().GetAutoCategoryItems(*field, values);
    if (field->DATA_TYPE != FieldKind::SingleLookupList && !IsMultiValue(field->DATA_TYPE))
        return BadArgument;
    CollectionClass<CDBLookupListItemRec> items;
    CATALOG_TRY(Tables().Get<CDBLookupListItemTable>().GetItemList(field->LUL_ID, items));
    for (const CDBLookupListItemRec& item : items)
        values.append(item.VALUE);
    return Success;
}

CatalogResult CDBQueryInterface::GetPhotoDiscVersion(const QString& folder, int32_t& version)
{
    version = CDBTableManager::GetPhotoDiscVersion(folder);
    return Success;
}

// --- Searches

CatalogResult CDBQueryInterface::GetAssetList(const CDBSearchCriteria& criteria, CollectionClass<CDBAssetRec>& assets)
{
    CSearchResults results(Tables(), criteria.resultFields, criteria.resultFieldIDs, assets);
    return CDBSearch(Tables(), criteria).DoSearch([&](int64_t, int) { return results.AddCurrent(0); });
}

CatalogResult CDBQueryInterface::QueueAssetList(const CDBSearchCriteria& criteria, CQueryResultQueue& queue)
{
    CSearchResults results(Tables(), criteria.resultFields, criteria.resultFieldIDs, queue);
    return results.Finish(
        CDBSearch(Tables(), criteria).DoSearch([&](int64_t, int percent) { return results.AddCurrent(percent); }));
}

CatalogResult CDBQueryInterface::GetAssetCount(const CDBSearchCriteria& criteria, int32_t& count)
{
    count = 0;
    return CDBSearch(Tables(), criteria).DoSearch([&](int64_t, int) {
        ++count;
        return Success;
    });
}

// Which of these assets the search finds
CatalogResult CDBQueryInterface::TestAssets(
    const CDBIDVector& assetIDs, const CDBSearchCriteria& criteria, std::vector<bool>& answers)
{
    CDBSearch search(Tables(), criteria);
    search.SetCandidateAssets(assetIDs);
    CDBIDSet found;
    CATALOG_TRY(search.DoSearch([&](int64_t assetID, int) {
        found.insert(assetID);
        return Success;
    }));
    answers.clear();
    for (const int64_t assetID : assetIDs)
        answers.push_back(found.contains(assetID));
    return Success;
}

CatalogResult CDBQueryInterface::AreAssetsInCategories(
    const CDBIDVector& assetIDs, const CDBIDVector& categoryIDs, uint32_t flags, std::vector<bool>& answers)
{
    CDBSearchCriteria criteria;
    criteria.categoryIDs = categoryIDs;
    criteria.flags = flags;
    return TestAssets(assetIDs, criteria, answers);
}

CatalogResult CDBQueryInterface::AreAssetsInKeywords(
    const CDBIDVector& assetIDs, const CDBIDVector& keywordIDs, uint32_t flags, std::vector<bool>& answers)
{
    CDBSearchCriteria criteria;
    criteria.keywordIDs = keywordIDs;
    criteria.flags = flags;
    return TestAssets(assetIDs, criteria, answers);
}

CatalogResult CDBQueryInterface::AreAssetsInPersons(
    const CDBIDVector& assetIDs, const CDBIDVector& personIDs, uint32_t flags, std::vector<bool>& answers)
{
    CDBSearchCriteria criteria;
    criteria.personIDs = personIDs;
    criteria.flags = flags;
    return TestAssets(assetIDs, criteria, answers);
}
