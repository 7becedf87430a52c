#include "Common/Catalog/Tables/CDBTableManager.h"

#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/Assets/WordTables.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/DefaultFields.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Thumbnails/CDBDateInfoTable.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"
#include "Common/Catalog/Tables/Trees/CollectionTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"
#include "Common/Catalog/Tables/Upkeep/AcceleratorTables.h"
#include "Common/Catalog/Tables/Upkeep/ActivityTables.h"
#include "Common/Catalog/Tables/Upkeep/BackupTables.h"
#include "Common/Catalog/Tables/Upkeep/CDBConfigTable.h"
#include "Common/Catalog/Tables/Upkeep/ImportTables.h"
#include "Common/Catalog/Tables/Upkeep/SyncDeviceTables.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/XBase/Code4.h"

#include <QtEndian>

#include <algorithm>

using enum CatalogResult;

namespace {

// A table of a catalog of unknown version, on its first row; null when it can't be read.
std::unique_ptr<xbase::Data4> OpenFirstRow(xbase::Code4& engine, const QString& folder, const char* name)
{
    engine.readOnly = true;
    engine.autoOpen = false;
    auto table = engine.open(orv::ToFileBytes(orv::PathCombine(folder, QString::fromUtf8(name))));
    return table && table->top() == xbase::Done ? std::move(table) : nullptr;
}

QByteArray GetVersionBytes()
{
    const quint32 version[] = {qToLittleEndian<quint32>(CDBConfigTable::Major),
        qToLittleEndian<quint32>(CDBConfigTable::Minor), qToLittleEndian<quint32>(CDBConfigTable::Patch)};
    return {reinterpret_cast<const char*>(version), sizeof version};
}

// The ids of a table that is never empty.
CatalogResult ObtainIDs(CDBTableBase& table, CDBIDVector& ids)
{
    CATALOG_TRY(table.GetIDs(ids));
    if (!ids.IsEmpty())
        return Success;
    CATALOG_TRY(table.AddDefaultRecords());
    return table.GetIDs(ids);
}

} // namespace

template<class Table>
void CDBTableManager::Add()
{
    m_tables.push_back(std::make_unique<Table>(m_core));
    m_byType[typeid(Table)] = m_tables.back().get();
}

CDBTableManager::CDBTableManager(CDBConnectionCore& core)
    : m_core(core)
{
    Add<CDBConfigTable>();
    Add<CDBAccelTableTypeTable>();
    Add<CDBPersonThumbTable>();
    Add<CDBPersonTable>();
    Add<CDBFaceThumbTable>();
    Add<CDBFaceTable>();
    Add<CDBRecognizedPersonTable>();
    Add<CDBManualFacePersonTable>();
    Add<CDBFaceDescriptorTable>();
    Add<CDBCategoryTable>();
    Add<CDBCategoryRootTable>();
    Add<CDBCollectionTable>();
    Add<CDBCollectionRootTable>();
    Add<CDBCollectionAssetTable>();
    Add<CDBCollectionQueryTable>();
    Add<CDBKeywordTable>();
    Add<CDBFolderTable>();
    Add<CDBFolderRootTable>();
    Add<CDBImportRootTable>();
    Add<CDBImportTable>();
    Add<CDBThumbDefnTable>();
    Add<CDBJoinCategoryAssetTable>();
    Add<CDBJoinKeywordAssetTable>();
    Add<CDBSyncDeviceTable>();
    Add<CDBJoinSyncDeviceAssetTable>();
    Add<CDBFileTypeTable>();
    Add<CDBAssetTypeTable>();
    Add<CDBJoinAssetTypeFileTypeTable>();
    Add<CDBLookupValueItemTable>();
    Add<CDBFieldSetFieldTable>();
    Add<CDBLookupListTable>();
    Add<CDBLookupListItemTable>();
    Add<CDBFieldSetTableTable>();
    Add<CDBDateInfoTable>();
    Add<CDBActivityTable>();
    Add<CDBJoinActivityAssetTable>();
    Add<CDBAssetTable>(); // after the tables of fields and lists, which say what columns it has
    Add<CDBBackupRootTable>();
    Add<CDBBackupUnitTable>();
    Add<CDBJoinBackupAssetTable>();
    Add<CDBFTSSearchWordTable>();
    Add<CDBJoinAssetFTSSearchWordTable>();
}

CDBTableManager::~CDBTableManager() = default;

CDBThumbTable* CDBTableManager::GetThumbTable(int64_t definitionID) const
{
    const auto found = m_thumbTables.find(definitionID);
    return found == m_thumbTables.end() ? nullptr : found->second.get();
}

CDBAccelTable* CDBTableManager::GetAccelTable(int64_t typeID) const
{
    const auto found = m_accelTables.find(typeID);
    return found == m_accelTables.end() ? nullptr : found->second.get();
}

std::vector<CDBTableBase*> CDBTableManager::GetAllTables() const
{
    std::vector<CDBTableBase*> tables;
    for (const auto& table : m_tables)
        tables.push_back(table.get());
    for (const auto& [id, table] : Get<CDBAssetTable>().SubTables())
        tables.push_back(table.get());
    for (const auto& [id, table] : m_thumbTables)
        tables.push_back(table.get());
    for (const auto& [id, table] : m_accelTables)
        tables.push_back(table.get());
    return tables;
}

// --- Opening

CatalogResult CDBTableManager::OpenOne(CDBTableBase& table, bool rebuildIndex, bool& madeAnew)
{
    using Loss = CDBTableBase::Loss;
    madeAnew = false;
    const CatalogResult opened = table.OpenTable();
    if (Succeeded(opened))
        return rebuildIndex ? table.ReindexTable() : Success;

    const bool missing = opened == TableMissing;
    const bool replaces = (missing && table.WhenLost() != Loss::Fails)
        || (opened == TableDamaged && table.WhenLost() == Loss::IsMadeAnew);
    if (!replaces || m_core.Access() == CatalogAccess::ReadOnly)
        return opened;
    if (!missing)
        CATALOG_TRY(table.SetDamagedFilesAside());
    CATALOG_TRY(table.CreateTable());
    CATALOG_TRY(table.OpenTable());
    madeAnew = true;
    if (!m_catalogIsNew)
        WriteDBErrorLog(QStringLiteral("%1 is %2; it has been made anew as an empty table.")
                            .arg(QString::fromStdString(table.Data().fileName()),
                                missing ? QStringLiteral("missing") : QStringLiteral("damaged")));
    return Success;
}

template<class Table>
CatalogResult CDBTableManager::OpenNumbered(
    CDBTableBase& list, std::map<int64_t, std::unique_ptr<Table>>& tables, bool rebuildIndexes)
{
    CDBIDVector ids;
    CATALOG_TRY(ObtainIDs(list, ids));
    for (const int64_t id : ids) {
        auto& table = tables[id];
        if (!table)
            table = std::make_unique<Table>(m_core, id);
        bool madeAnew = false;
        CATALOG_TRY(OpenOne(*table, rebuildIndexes, madeAnew));
    }
    return Success;
}

CatalogResult CDBTableManager::OpenAllTables(bool rebuildIndexes)
{
    bool activitiesAreNew = false;
    for (const auto& table : m_tables) {
        bool madeAnew = false;
        CATALOG_TRY(OpenOne(*table, rebuildIndexes, madeAnew));
        if (table.get() == &Get<CDBActivityTable>())
            activitiesAreNew = madeAnew;
        else if (table.get() == &Get<CDBJoinActivityAssetTable>() && activitiesAreNew && !madeAnew)
            CATALOG_TRY(table->DeleteAllRecords()); // links to activities that are gone
    }

    CATALOG_TRY(OpenNumbered(Get<CDBThumbDefnTable>(), m_thumbTables, rebuildIndexes));
    return OpenNumbered(Get<CDBAccelTableTypeTable>(), m_accelTables, rebuildIndexes);
}

CDBTableBase* CDBTableManager::GetLastRefused() const
{
    // They are opened in this order, the parts of the assets right behind these.
    std::vector<CDBTableBase*> tables = GetAllTables();
    std::ranges::stable_partition(tables, [](CDBTableBase* table) { return dynamic_cast<CDBSubTableBase*>(table); });
    return *std::ranges::find_if_not(tables, &CDBTableBase::IsOpen);
}

bool CDBTableManager::HasRowsOfPeople() const
{
    return std::ranges::any_of(
        std::array{"Asset", "Folder", "Keyword", "Category", "Collection", "Person"}, [this](const char* name) {
            const auto survey = xbase::Code4::survey(m_core.TablePath(name));
            return survey.rows + survey.lostRows > 0;
        });
}

bool CDBTableManager::KnowsItsLastFolder()
{
    xbase::Data4& assets = Get<CDBAssetTable>().Data();
    assets.tagSelect(assets.tag("F_ID_TAG"));
    int status = assets.bottom();
    for (int passed = 0; status == xbase::Done && assets.deleted() && passed < 100; ++passed)
        status = assets.skip(-1);
    if (status != xbase::Done || assets.deleted()
        || Get<CDBFolderTable>().CheckIDExists(assets.field("FOLDER_ID")->asLong()) != NoSuchRecord)
        return true;
    return assets.go(assets.recNo()) != xbase::Done || assets.deleted(); // with its folder, just now
}

bool CDBTableManager::IsDamaged(const QString& folder)
{
    CDBConnectionCore core;
    const CatalogResult result = core.Connect(folder, CatalogAccess::Shared);
    return result == TableDamaged || result == TableMissing;
}

CatalogResult CDBTableManager::CloseAllTables()
{
    for (const auto& table : m_tables)
        CATALOG_TRY(table->CloseTable());
    for (const auto& [id, table] : m_thumbTables)
        CATALOG_TRY(table->CloseTable());
    for (const auto& [id, table] : m_accelTables)
        CATALOG_TRY(table->CloseTable());
    return Success;
}

// --- A new catalog

CatalogResult CDBTableManager::InitializeNewCatalog()
{
    m_catalogIsNew = true;
    for (const auto& table : m_tables)
        CATALOG_TRY(table->CreateTable());
    CATALOG_TRY(OpenAllTables(false));
    for (const auto& [id, table] : m_thumbTables) // of an earlier catalog: new pictures will have the same ids
        CATALOG_TRY(table->DeleteAllRecords());
    CATALOG_TRY(AddDefaultTypes());
    CATALOG_TRY(Get<CDBLookupListItemTable>().AddDefaultRecords());
    // Last: a catalog without it doesn't open, so nobody uses one that was left half made.
    CATALOG_TRY(Get<CDBConfigTable>().AddDefaultRecords());
    return WriteVersionFile(m_core.Folder());
}

CatalogResult CDBTableManager::AddDefaultTypes()
{
    CDBAssetTypeRec folders{.NAME = orv::Str(40121, "Folder"), .DESCR = orv::Str(40122, "Folders")};
    CDBFileTypeRec folder{.NAME = orv::Str(40000, "Folder"), .EXT_LIST = orv::Str(40001, "/")};
    CDBFileTypeRec unknown{.NAME = orv::Str(40002, "Unknown file"), .EXT_LIST = orv::Str(40003, "?")};
    CATALOG_TRY(Get<CDBAssetTypeTable>().AddRecord(folders));
    CATALOG_TRY(Get<CDBFileTypeTable>().AddRecord(folder));
    CATALOG_TRY(Get<CDBJoinAssetTypeFileTypeTable>().AddRecord(folder.FILE_TP_ID, folders.ASST_TP_ID));
    return Get<CDBFileTypeTable>().AddRecord(unknown);
}

CatalogResult CDBTableManager::WriteVersionFile(const QString& folder) const
{
    const auto written = orv::ReplaceFile(orv::PathCombine(folder, "ver.bin"), GetVersionBytes());
    if (!written) // a catalog opens without it, too
        WriteDBErrorLog(QString::fromStdString(written.error().message));
    return Success;
}

bool CDBTableManager::HasCurrentVersionFile(const QString& folder)
{
    return orv::ReadWholeFile(orv::PathCombine(folder, "ver.bin"), 4096).value_or(QByteArray()) == GetVersionBytes();
}

// --- Batches and changes

std::vector<CDBTableBase*> CDBTableManager::TablesOf(uint32_t groups) const
{
    std::vector<CDBTableBase*> tables;
    if (groups & OptimizationGroup::Assets)
        tables.insert(tables.end(),
            {&Get<CDBAssetTable>(), &Get<CDBLookupValueItemTable>(), &Get<CDBFTSSearchWordTable>(),
                &Get<CDBJoinAssetFTSSearchWordTable>()});
    if (groups & OptimizationGroup::Folders)
        tables.push_back(&Get<CDBFolderTable>());
    if (groups & OptimizationGroup::Categories)
        tables.insert(tables.end(), {&Get<CDBCategoryTable>(), &Get<CDBJoinCategoryAssetTable>()});
    if (groups & OptimizationGroup::Collections)
        tables.insert(tables.end(), {&Get<CDBCollectionTable>(), &Get<CDBCollectionAssetTable>()});
    return tables;
}

CatalogResult CDBTableManager::BeginUpdate(uint32_t groups)
{
    for (CDBTableBase* table : TablesOf(groups))
        CATALOG_TRY(table->StartOptimization(!(groups & OptimizationGroup::WithoutLocks)));
    return Success;
}

void CDBTableManager::EndUpdate(uint32_t groups)
{
    for (CDBTableBase* table : TablesOf(groups))
        table->EndOptimization();
    ReportCatalogChange(m_core.Folder(), std::exchange(m_pendingChanges, 0));
}

void CDBTableManager::NotifyChange(uint32_t changes)
{
    if (m_core.HoldsNotifications())
        return;
    if (m_core.IsOptimizing())
        m_pendingChanges |= changes;
    else
        ReportCatalogChange(m_core.Folder(), changes);
}

// --- Other catalogs

CDBConfigTable::Version CDBTableManager::LookAtVersion(const QString& folder)
{
    using enum CDBConfigTable::Version;
    xbase::Code4 engine;
    const auto config = OpenFirstRow(engine, folder, "Config");
    if (!config || config->bottom() != xbase::Done || !config->field("MAJOR_VER") || !config->field("MINOR_VER"))
        return Unreadable;
    return CDBConfigTable::CompareVersion(config->field("MAJOR_VER")->asInt(), config->field("MINOR_VER")->asInt());
}

int32_t CDBTableManager::GetPhotoDiscVersion(const QString& folder)
{
    xbase::Code4 engine;
    const auto config = OpenFirstRow(engine, folder, "Config");
    if (!config || !config->field("MAJOR_VER") || !config->field("MINOR_VER"))
        return 0;
    const int major = config->field("MAJOR_VER")->asInt();
    if (major != 1)
        return major == 0 ? 3 : 0;
    switch (config->field("MINOR_VER")->asInt()) {
    case 0:
        return 4;
    case 2:
        return 5;
    case 3:
        return 7;
    case 4:
        return 8;
    default:
        return 0;
    }
}

bool CDBTableManager::IsPhotoDiscCatalog(const QString& folder)
{
    xbase::Code4 engine;
    const auto roots = OpenFirstRow(engine, folder, "FolderRoot");
    return roots && roots->field("NAME") && ReadText(*roots->field("NAME")).startsWith(u"CD");
}

bool CDBTableManager::IsCatalogFile(const QString& name) const
{
    if (name == u"ver.bin")
        return true;
    static const QStringList s_extensions{"dbf", "cdx", "fpt", "new"};
    if (!s_extensions.contains(orv::GetExtension(name), Qt::CaseInsensitive))
        return false;
    QString table = name.left(name.indexOf(u'.')); // also of "Thumb1.damaged.dbf"
    const auto isTable
        = [&](const auto& known) { return table.compare(QString::fromUtf8(known), Qt::CaseInsensitive) == 0; };
    if (std::ranges::any_of(m_tables, [&](const auto& each) { return isTable(each->Name().c_str()); })
        || std::ranges::any_of(SubTableNames, isTable))
        return true;
    const qsizetype length = table.size();
    while (!table.isEmpty() && table.back().isDigit())
        table.chop(1);
    return table.size() < length && (isTable("Thumb") || isTable("TempThumb") || isTable("AccelTable"));
}
