// Which rows of another catalog are the same as ours: types, lists of values, days, keys, devices and imports.
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Thumbnails/CDBDateInfoTable.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"
#include "Common/Catalog/Tables/Upkeep/AcceleratorTables.h"
#include "Common/Catalog/Tables/Upkeep/ImportTables.h"
#include "Common/Catalog/Tables/Upkeep/SyncDeviceTables.h"

#include <QScopeGuard>

using enum CatalogResult;

// --- File types and asset types

// By the first of its extensions that a type here has; one without extensions by its name.
CatalogResult CDBFileTypeTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    const auto extensionsOf
        = [](CDBTableBase& table) { return Of<QString>(table, "EXT_LIST").toUpper().split(u',', Qt::SkipEmptyParts); };
    const QStringList extensions = extensionsOf(source);
    if (extensions.isEmpty())
        return MatchText(source, "NAME", id);
    QHash<QString, int64_t> byExtension;
    CATALOG_TRY(VisitAll("ID_ND_TAG", [&] {
        for (const QString& extension : extensionsOf(*this))
            byExtension.insert(extension, CurrentID());
    }));
    for (auto extension = extensions.begin(); id == 0 && extension != extensions.end(); ++extension)
        id = byExtension.value(*extension);
    return Success;
}

CatalogResult CDBAssetTypeTable::MergeUpdateRecord(CDBTableBase& source, int64_t id)
{
    return TakeColumns(source, id, {"DESCR"});
}

auto CDBJoinAssetTypeFileTypeTable::GetReferences() const -> std::vector<Reference>
{
    return {{"FILE_TP_ID", &Tables().Get<CDBFileTypeTable>()}, {"ASST_TP_ID", &Tables().Get<CDBAssetTypeTable>()}};
}

CatalogResult CDBJoinAssetTypeFileTypeTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    const int64_t assetTypeID = Translated(source, "ASST_TP_ID");
    return VisitRows("FTYPID_TAG", Translated(source, "FILE_TP_ID"), [&] {
        if (Get<int64_t>("ASST_TP_ID") == assetTypeID)
            id = CurrentID();
    });
}

// --- Lists of values

CatalogResult CDBLookupListTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    CDBLookupListRec list;
    CATALOG_TRY(IgnoreNotFound(FindRecordByName(Of<QString>(source, "NAME"), list)));
    id = list.LUL_ID;
    return Success;
}

auto CDBLookupListItemTable::GetReferences() const -> std::vector<Reference>
{
    return {{"LUL_ID", &Tables().Get<CDBLookupListTable>()}};
}

CatalogResult CDBLookupListItemTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    const auto listID = Translated(source, "LUL_ID");
    CATALOG_TRY(IgnoreNotFound(FindItemByValue(listID, Of<QString>(source, "VALUE"), id)));
    const QString key = Of<QString>(source, "KEY");
    CDBLookupListRec list;
    if (id != 0 || key.isEmpty() || !Succeeded(Tables().Get<CDBLookupListTable>().GetRecord(listID, list))
        || list.IS_KEY_AT == TriState::Yes) // which only counts the items
        return Success;
    return IgnoreNotFound(FindItemByKey(listID, key, id)); // a format that is called otherwise here
}

CatalogResult CDBLookupListItemTable::MergeAddRecord(CDBTableBase& source, int64_t& id)
{
    CDBLookupListRec list;
    CATALOG_TRY(Tables().Get<CDBLookupListTable>().GetRecord(Translated(source, "LUL_ID"), list));
    CATALOG_TRY(AppendMerged(source, id));
    if (list.IS_KEY_AT != TriState::Yes)
        return Success;
    Set("KEY", QString::number(id)); // its old id may be the key of another item here
    return WriteRow();
}

// --- Days

CatalogResult CDBDateInfoTable::MergeFromTable(CDBTableBase& source, uint32_t flags, CDBProgress* progress)
{
    m_keepsMatches = (flags & MergeFlag::KeepMatches) != 0;
    return CDBRecordTable::MergeFromTable(source, flags & ~MergeFlag::KeepMatches, progress);
}

auto CDBDateInfoTable::GetReferences() const -> std::vector<Reference>
{
    return {{.column = "ASSET_ID", .table = &Tables().Get<CDBAssetTable>(), .optional = true}};
}

CatalogResult CDBDateInfoTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    return MatchKey("DATE_TAG", DateKey(Of<FileTime>(source, "DATEINFDTE")), id);
}

// A catalog on a disc knows all days, as they were when it was burned.
CatalogResult CDBDateInfoTable::MergeUpdateRecord(CDBTableBase& source, int64_t id)
{
    CDBDateInfoRec ours;
    CATALOG_TRY(GetRecord(id, ours));
    const auto take = [this]<class T>(T& here, const T& there) {
        if (here == T() || (!m_keepsMatches && there != T()))
            here = there;
    };
    take(ours.DESC, Of<QString>(source, "DESC"));
    take(ours.ASSET_ID, Translated(source, "ASSET_ID"));
    return EditRecord(ours);
}

// --- Keys

auto CDBAccelTable::GetReferences() const -> std::vector<Reference>
{
    return {{"CAT_ID", &Tables().Get<CDBCategoryTable>()}, {"KW_ID", &Tables().Get<CDBKeywordTable>()}};
}

CatalogResult CDBAccelTable::AcceptMergeRecord(CDBTableBase& source, uint32_t)
{
    const bool hasOneTarget = (Of<int64_t>(source, "CAT_ID") > 0) != (Of<int64_t>(source, "KW_ID") > 0);
    return hasOneTarget && Of<int32_t>(source, "ACCELKEY") != 0 ? Success : NoSuchRecord;
}

CatalogResult CDBAccelTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    return MatchKey("ACCKEY_TAG", Of<int32_t>(source, "ACCELKEY"), id);
}

// --- Devices

// A device that this catalog knows keeps its own state: neither it nor its links are taken.
CatalogResult CDBSyncDeviceTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    CATALOG_TRY(MatchText(source, "DEV_IDENT", id));
    return id == 0 ? Success : NoSuchRecord;
}

auto CDBJoinSyncDeviceAssetTable::GetReferences() const -> std::vector<Reference>
{
    return {{"SYNCDEV_ID", &Tables().Get<CDBSyncDeviceTable>()},
        {.column = "ASSET_ID", .table = &Tables().Get<CDBAssetTable>(), .optional = true}};
}

CatalogResult CDBJoinSyncDeviceAssetTable::FindMergeMatch(CDBTableBase& source, int64_t&)
{
    const std::string path = UpperUtf8(Of<QString>(source, "DEVFILEPTH"));
    return VisitRows("SYD_ID_TAG", Translated(source, "SYNCDEV_ID"),
        [&] { return UpperUtf8(Get<QString>("DEVFILEPTH")) == path ? NoSuchRecord : Success; });
}

CatalogResult CDBJoinSyncDeviceAssetTable::MergeAddRecord(CDBTableBase& source, int64_t& id)
{
    const int64_t assetID = Translated(source, "ASSET_ID");
    if (assetID != 0 && HasKey("SAJ_TAG", PairKey(Translated(source, "SYNCDEV_ID"), assetID, 17)))
        return NoSuchRecord;
    return AppendMerged(source, id);
}

// --- Imports

CatalogResult CDBImportTable::MergeFromTable(CDBTableBase& source, uint32_t flags, CDBProgress* progress)
{
    const auto forget = qScopeGuard([&] { m_byIdentifier.clear(); });
    CATALOG_TRY(VisitAll("ID_ND_TAG", [&] { m_byIdentifier.insert(Get<QString>("IM_UID").toUpper(), CurrentID()); }));
    return CDBRecordTable::MergeFromTable(source, flags & ~MergeFlag::KeepMatches, progress);
}

auto CDBImportTable::GetReferences() const -> std::vector<Reference>
{
    return {{"IMR_ID", &Tables().Get<CDBImportRootTable>()}};
}

CatalogResult CDBImportTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    const auto time = Of<FileTime>(source, "IM_LM_TIME");
    for (const int64_t candidate : m_byIdentifier.values(Of<QString>(source, "IM_UID").toUpper())) { // the last first
        CDBImportRec file;
        CATALOG_TRY(GetRecord(candidate, file));
        if (file.IMR_ID == Translated(source, "IMR_ID")
            && (IsFileTimeEmpty(file.IM_LM_TIME) || file.IM_LM_TIME == time))
            id = candidate;
    }
    return Success;
}

CatalogResult CDBImportTable::MergeUpdateRecord(CDBTableBase& source, int64_t id)
{
    return IsFileTimeEmpty(Of<FileTime>(source, "IM_LM_TIME")) ? Success : TakeColumns(source, id, {"IM_LM_TIME"});
}
