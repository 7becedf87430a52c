#include "Common/Catalog/Interfaces/CDBFieldSetInterface.h"

#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"

using enum CatalogResult;

namespace {

// A column has two bytes for each character, and a key 240 in all.
bool FitsItsColumn(const CDBFieldSetFieldRec& field)
{
    if (field.DATA_TYPE != FieldKind::String || field.IS_INDEXED == TriState::Unset)
        return true;
    return field.SIZE <= (field.IS_INDEXED == TriState::Yes ? 120 : 127);
}

CatalogResult Copy(const CDBFieldSetFieldRec* found, CDBFieldSetFieldRec& field)
{
    if (!found)
        return NotFound;
    field = *found;
    return Success;
}

} // namespace

CatalogResult CDBFieldSetInterface::GetFieldSetFieldList(CollectionClass<CDBFieldSetFieldRec>& fields)
{
    fields = Tables().Get<CDBFieldSetFieldTable>().GetFields();
    return Success;
}

CatalogResult CDBFieldSetInterface::GetFieldSetFieldInfo(int64_t fieldID, CDBFieldSetFieldRec& field)
{
    return Copy(Tables().Get<CDBFieldSetFieldTable>().Find(fieldID), field);
}

CatalogResult CDBFieldSetInterface::GetFieldSetFieldInfoByName(const QString& displayName, CDBFieldSetFieldRec& field)
{
    return Copy(Tables().Get<CDBFieldSetFieldTable>().FindByName(displayName), field);
}

CatalogResult CDBFieldSetInterface::GetFieldSetFieldIDsOrderByClientID(
    ClientID2DBFSFMap& fields, vClientID2LookupListID& lists)
{
    return Tables().Get<CDBFieldSetFieldTable>().GetFieldIDsByClientID(fields, lists);
}

CatalogResult CDBFieldSetInterface::UpdateClientID(CDBFieldSetFieldRec& field, int32_t clientID)
{
    CATALOG_TRY(CheckWritable());
    return Tables().Get<CDBFieldSetFieldTable>().UpdateClientID(field, clientID);
}

CatalogResult CDBFieldSetInterface::AddDefinitions(
    std::vector<CDBFieldSetFieldRec>& fields, std::vector<CDBFieldPair>& pairs, std::vector<CDBFieldSetFieldRec>& added)
{
    auto& table = Tables().Get<CDBFieldSetFieldTable>();
    const auto add = [&](CDBFieldSetFieldRec& field) {
        CATALOG_TRY(table.AddRecord(field));
        added.push_back(field);
        return Success;
    };
    for (CDBFieldSetFieldRec& field : fields) {
        if (!FitsItsColumn(field))
            return FieldTooLong;
        CATALOG_TRY(add(field));
    }
    for (CDBFieldPair& pair : pairs) {
        CATALOG_TRY(add(pair.main));
        if (!pair.related)
            continue;
        pair.related->REL_ID = pair.main.FLD_SET_ID;
        CATALOG_TRY(add(*pair.related));
        CATALOG_TRY(table.SetRelatedFieldID(pair.main, pair.related->FLD_SET_ID));
    }
    return Success;
}

CatalogResult CDBFieldSetInterface::AddFieldSetFields(
    std::vector<CDBFieldSetFieldRec>& fields, std::vector<CDBFieldPair>& pairs)
{
    if (m_core.Access() != CatalogAccess::Exclusive)
        return NeedsExclusive;
    if (fields.empty() && pairs.empty())
        return BadArgument;
    std::vector<CDBFieldSetFieldRec> added;
    CatalogResult result = AddDefinitions(fields, pairs, added);
    if (Succeeded(result))
        result = Tables().Get<CDBAssetTable>().AddFieldColumns(added);
    if (!Succeeded(result)) {
        for (const CDBFieldSetFieldRec& field : added)
            CATALOG_TRY(Tables().Get<CDBFieldSetFieldTable>().DeleteRecordByID(field.FLD_SET_ID));
    }
    return result;
}

CatalogResult CDBFieldSetInterface::DeleteFieldSetFields(const CDBIDVector& fieldIDs)
{
    if (m_core.Access() != CatalogAccess::Exclusive)
        return NeedsExclusive;
    auto& table = Tables().Get<CDBFieldSetFieldTable>();
    std::vector<CDBFieldSetFieldRec> fields;
    for (const int64_t id : fieldIDs)
        CATALOG_TRY(GetFieldSetFieldInfo(id, fields.emplace_back()));
    if (std::ranges::any_of(fields, CDBAssetTable::IsFixedColumn))
        return BadArgument; // no program would open the catalog again

    // The columns first: when they can't be removed, nothing has changed.
    CATALOG_TRY(Tables().Get<CDBAssetTable>().RemoveFieldColumns(fields));
    for (const CDBFieldSetFieldRec& field : fields) {
        CATALOG_TRY(Tables().Get<CDBLookupValueItemTable>().RemoveValuesOfField(field.FLD_SET_ID));
        const bool isDate = field.DATA_TYPE == FieldKind::DateTime;
        if (isDate || field.REL_ID == 0)
            CATALOG_TRY(table.DeleteRecordByID(field.FLD_SET_ID));
        if (isDate && field.REL_ID != 0)
            CATALOG_TRY(IgnoreNotFound(table.DeleteRecordByID(field.REL_ID)));
    }
    return Success;
}
