#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"

#include "Common/Catalog/Tables/Assets/AssetColumns.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/DefaultFields.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/XBase/Code4.h"

#include <algorithm>
#include <array>

using enum CatalogResult;

namespace {

constexpr const char* s_nameTagKey = "LEFT(UPPER(NAME), 240)";

// Adds the lists of values that the default fields need, each once.
class DefaultLists {
public:
    explicit DefaultLists(CDBTableManager& tables)
        : m_lists(tables.Get<CDBLookupListTable>())
        , m_items(tables.Get<CDBLookupListItemTable>())
    {
    }

    CatalogResult Obtain(ListOf kind, const QString& fieldName, int64_t& listID)
    {
        using enum TriState;
        switch (kind) {
        case ListOf::None:
            return Success;
        case ListOf::ImageTypes:
            return m_lists.AddList("ImageType", No, No, listID);
        case ListOf::MediaTypes:
            return m_lists.AddList("MediaType", No, No, listID);
        case ListOf::Keywords:
            return m_lists.AddList("Keyword", Yes, Yes, listID);
        case ListOf::Own:
            return m_lists.AddList(fieldName, Yes, No, listID);
        case ListOf::OwnAutomatic:
            return m_lists.AddList(fieldName, Yes, Yes, listID);
        case ListOf::Ratings:
            break;
        }
        CATALOG_TRY(m_lists.AddList("Rating", Yes, No, listID));
        for (int stars = 0; stars <= 5; ++stars) {
            CDBLookupListItemRec item{
                .LUL_ID = listID, .KEY = QString::number(stars), .VALUE = orv::Str(41516 + stars)};
            CATALOG_TRY(m_items.AddRecord(false, item));
        }
        return Success;
    }

private:
    CDBLookupListTable& m_lists;
    CDBLookupListItemTable& m_items;
};

// The tags that no field brings with it; those of indexed fields stand between the two groups.
void AddFirstTags(xbase::Tag4info& tags)
{
    tags.add("NAME_TAG", s_nameTagKey);
    tags.add("F_ID_TAG", "FOLDER_ID");
    tags.add("FTYPID_TAG", "FILE_TP_ID");
}
void AddLastTags(xbase::Tag4info& tags)
{
    tags.add("TAGGEDTAG", "TAGGED", "TAGGED>0 .AND. .NOT. DELETED()");
    tags.add("QUEUED_TAG", "RSVDBOOL1", NotDeleted);
    tags.add("DBUPOFFTAG", "ORVDBUPOFF", NotDeleted);
    tags.add("HASDBSCTAG", "HASORVDBSC", NotDeleted);
    tags.add("ONLINE_TAG", "ORVONLINE", "ORVONLINE = 0");
    tags.add("FACEEPTAG", "FACEEBDPD", NotDeleted);
}

} // namespace

CDBAssetTable::CDBAssetTable(CDBConnectionCore& core)
    : CDBFieldValueTable(core, {.name = "Asset", .idField = "ASSET_ID", .smallMemos = true})
{
}

CatalogResult CDBAssetTable::CreateTable()
{
    auto& setTables = Tables().Get<CDBFieldSetTableTable>();
    auto& fieldTable = Tables().Get<CDBFieldSetFieldTable>();
    for (CDBTableBase* table : std::initializer_list<CDBTableBase*>{
             &setTables, &fieldTable, &Tables().Get<CDBLookupListTable>(), &Tables().Get<CDBLookupListItemTable>()})
        CATALOG_TRY(table->OpenTable());
    for (const char* name : SubTableNames) {
        CDBFieldSetTableRec table{.NAME = name};
        CATALOG_TRY(setTables.AddRecord(table));
    }

    constexpr size_t tableCount = 1 + std::size(SubTableNames); // by FieldTable
    std::array<xbase::Field4info, tableCount> fields;
    std::array<xbase::Tag4info, tableCount> tags;
    fields[0].add("NAME", 'C', 781);
    AddFirstTags(tags[0]);
    DefaultLists lists(Tables());
    for (const DefaultFieldGroup& group : GetDefaultFields()) {
        for (const DefaultField& defaults : group.fields) {
            for (int i = 0; i < defaults.count; ++i) {
                CDBFieldSetFieldRec field{.FS_TABL_ID = static_cast<int64_t>(group.table),
                    .COL_NAME = defaults.column ? defaults.column : "",
                    .DISP_NAME = orv::Str(defaults.text + i),
                    .DATA_TYPE = defaults.kind,
                    .CLIENT_ID = defaults.clientID ? defaults.clientID + i : 0,
                    .SIZE = defaults.size,
                    .IS_INDEXED = ToTriState(defaults.indexed),
                    .IS_FULLTXT = ToTriState(defaults.words)};
                CATALOG_TRY(lists.Obtain(defaults.list, field.DISP_NAME, field.LUL_ID));
                CATALOG_TRY(fieldTable.AddRecord(field));
                if (group.table != FieldTable::Nowhere)
                    AddColumns(field, fields.at(field.FS_TABL_ID), tags.at(field.FS_TABL_ID));
            }
        }
    }
    AddLastTags(tags[0]);

    for (size_t id = 1; id < tableCount; ++id) {
        CDBSubTableBase table(m_core, SubTableNames[id - 1], static_cast<int64_t>(id));
        CATALOG_TRY(table.CreateWithColumns(fields[id], tags[id]));
    }
    TableSchema schema = m_schema;
    schema.fields = fields[0].items;
    schema.tags = tags[0].items;
    return CreateFiles(schema);
}

CatalogResult CDBAssetTable::GetIndexInfo(xbase::Tag4info& tags)
{
    AddFirstTags(tags);
    for (const CDBFieldSetFieldRec& field : Tables().Get<CDBFieldSetFieldTable>().GetFields()) {
        if (field.FS_TABL_ID == FieldInAsset && field.IS_INDEXED == TriState::Yes && !IsMultiValue(field.DATA_TYPE))
            tags.add(field.COL_NAME, field.COL_NAME);
    }
    AddLastTags(tags);
    return Success;
}

bool CDBAssetTable::HasItsColumns()
{
    return CDBFieldValueTable::HasItsColumns()
        && std::ranges::all_of(AssetColumns(), [&](const AssetColumn& column) { return Data().field(column.name); });
}

void CDBAssetTable::BindFields()
{
    m_fields.clear();
    for (const AssetColumn& column : AssetColumns())
        m_fields.push_back(&Field(column.name));
    m_name = &Field("NAME");
    m_folderID = &Field("FOLDER_ID");
    m_online = &Field("ORVONLINE");
    m_remote = &Field("ISREMOTE");
}

bool CDBAssetTable::IsFixedColumn(const CDBFieldSetFieldRec& field)
{
    return field.FS_TABL_ID == FieldInAsset && std::ranges::any_of(AssetColumns(), [&](const AssetColumn& column) {
        return column.name == field.COL_NAME;
    });
}

CatalogResult CDBAssetTable::OpenTable()
{
    CATALOG_TRY(CDBTableBase::OpenTable());
    return OpenSubTables();
}

xbase::Field4info CDBAssetTable::GetFieldColumns()
{
    return GetColumnsOfFieldsIn(FieldInAsset);
}

CatalogResult CDBAssetTable::OpenSubTables()
{
    CollectionClass<CDBFieldSetTableRec> tables;
    CATALOG_TRY(Tables().Get<CDBFieldSetTableTable>().GetRecordList(tables));
    for (const CDBFieldSetTableRec& table : tables) {
        auto& subTable = m_subTables[table.FS_TABL_ID];
        if (!subTable)
            subTable = std::make_unique<CDBSubTableBase>(m_core, table.NAME, table.FS_TABL_ID);
        CATALOG_TRY(subTable->OpenTable());
    }
    return Success;
}

CDBSubTableBase* CDBAssetTable::GetSubTable(int64_t tableID) const
{
    const auto found = m_subTables.find(tableID);
    return found == m_subTables.end() ? nullptr : found->second.get();
}

CatalogResult CDBAssetTable::CloseTable()
{
    m_subTables.clear();
    return CDBTableBase::CloseTable();
}

CatalogResult CDBAssetTable::StartOptimization(bool lock)
{
    for (const auto& [id, table] : m_subTables)
        CATALOG_TRY(table->StartOptimization(lock));
    return CDBTableBase::StartOptimization(lock);
}

void CDBAssetTable::EndOptimization()
{
    for (const auto& [id, table] : m_subTables)
        table->EndOptimization();
    CDBTableBase::EndOptimization();
}

CatalogResult CDBAssetTable::PackTable(int pass, CDBProgress* progress)
{
    CATALOG_TRY(CDBTableBase::PackTable(pass, progress));
    for (const auto& [id, table] : m_subTables)
        CATALOG_TRY(table->PackTable(pass, progress));
    return Success;
}

CatalogResult CDBAssetTable::CompressMemo(int pass, CDBProgress* progress)
{
    CATALOG_TRY(CDBTableBase::CompressMemo(pass, progress));
    for (const auto& [id, table] : m_subTables)
        CATALOG_TRY(table->CompressMemo(pass, progress));
    return Success;
}

CatalogResult CDBAssetTable::ReindexTable(int pass, CDBProgress* progress)
{
    CATALOG_TRY(CDBTableBase::ReindexTable(pass, progress));
    for (const auto& [id, table] : m_subTables)
        CATALOG_TRY(table->ReindexTable(pass, progress));
    return Success;
}

CatalogResult CDBAssetTable::AddFieldColumns(const std::vector<CDBFieldSetFieldRec>& fields)
{
    xbase::Field4info columns;
    xbase::Tag4info tags;
    for (const CDBFieldSetFieldRec& field : fields) {
        if (field.FS_TABL_ID == FieldInAsset)
            AddColumns(field, columns, tags);
    }
    if (!columns.items.empty())
        CATALOG_TRY(Map(Data().fieldsAdd(columns)));
    if (!tags.items.empty())
        CATALOG_TRY(Map(Data().indexTagAdd(tags)));
    Rebind();
    return Success;
}

CatalogResult CDBAssetTable::RemoveFieldColumns(const std::vector<CDBFieldSetFieldRec>& fields)
{
    xbase::Field4info columns;
    xbase::Tag4info tags;
    for (const CDBFieldSetFieldRec& field : fields)
        AddColumns(field, columns, tags);
    std::vector<std::string> names;
    for (const auto& column : columns.items)
        names.push_back(column.name);
    if (!names.empty())
        CATALOG_TRY(Map(Data().fieldsRemove(names)));
    Rebind();
    return Success;
}
