#include "Common/Catalog/Tables/Assets/CDBFieldValueTable.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"

using enum CatalogResult;

namespace {

// A fraction lies in three columns: the number for searches, then numerator and denominator.
std::string NumeratorOf(const CDBFieldSetFieldRec& field)
{
    return field.COL_NAME + "-N";
}
std::string DenominatorOf(const CDBFieldSetFieldRec& field)
{
    return field.COL_NAME + "-D";
}

// Calls `use` with the value as what it is.
template<class Value, class Use>
void Visit(Value& value, Use&& use)
{
    const auto as = [&]<class T>(std::type_identity<T>) {
        use(static_cast<std::conditional_t<std::is_const_v<Value>, const T, T>&>(value));
    };
    switch (value.kind) {
    case FieldKind::Integer:
        return as(std::type_identity<CDBFieldValueInteger>());
    case FieldKind::ID:
        return as(std::type_identity<CDBFieldValueID>());
    case FieldKind::Double:
        return as(std::type_identity<CDBFieldValueDouble>());
    case FieldKind::Boolean:
        return as(std::type_identity<CDBFieldValueBoolean>());
    case FieldKind::DateTime:
        return as(std::type_identity<CDBFieldValueDateTime>());
    case FieldKind::String:
        return as(std::type_identity<CDBFieldValueString>());
    case FieldKind::Memo:
        return as(std::type_identity<CDBFieldValueMemo>());
    case FieldKind::BinaryMemo:
        return as(std::type_identity<CDBFieldValueBinaryMemo>());
    case FieldKind::SingleLookupList:
        return as(std::type_identity<CDBFieldValueSingleLookupList>());
    case FieldKind::Rational:
    case FieldKind::MultiLookupList:
    case FieldKind::MultiStringList:
        return;
    }
}

} // namespace

void CDBFieldValueTable::AddColumns(const CDBFieldSetFieldRec& field, xbase::Field4info& fields, xbase::Tag4info& tags)
{
    const std::string& name = field.COL_NAME;
    switch (field.DATA_TYPE) {
    case FieldKind::Integer:
    case FieldKind::Boolean:
        fields.add(name, 'I');
        break;
    case FieldKind::ID:
    case FieldKind::SingleLookupList:
        fields.add(name, 'B', 8);
        break;
    case FieldKind::Double:
        fields.add(name, 'B', 8, field.DECIMALS);
        break;
    case FieldKind::DateTime:
        fields.add(name, '7', 8);
        break;
    case FieldKind::String:
        fields.add(name, 'C', 2 * field.SIZE);
        break;
    case FieldKind::Memo:
        fields.add(name, 'M');
        break;
    case FieldKind::BinaryMemo:
        fields.add(name, 'X');
        break;
    case FieldKind::Rational:
        fields.add(name, 'B', 8, 6);
        fields.add(NumeratorOf(field), 'I');
        fields.add(DenominatorOf(field), 'I');
        break;
    case FieldKind::MultiLookupList:
    case FieldKind::MultiStringList:
        return;
    }
    if (field.IS_INDEXED == TriState::Yes)
        tags.add(name, name);
}

xbase::Field4info CDBFieldValueTable::GetColumnsOfFieldsIn(int64_t tableID) const
{
    xbase::Field4info columns;
    xbase::Tag4info tags;
    for (const CDBFieldSetFieldRec& field : Tables().Get<CDBFieldSetFieldTable>().GetFields())
        if (field.FS_TABL_ID == tableID)
            AddColumns(field, columns, tags);
    return columns;
}

void CDBFieldValueTable::ReadValue(const CDBFieldSetFieldRec& field, CDBFieldValueBase& value)
{
    if (!Data().field(field.COL_NAME)) // a table that may only be read doesn't get it
        return;
    if (auto* rational = dynamic_cast<CDBFieldValueRational*>(&value)) {
        rational->SetValue({Get<int32_t>(NumeratorOf(field)), Get<int32_t>(DenominatorOf(field))});
    } else {
        Visit(value,
            [&](auto& typed) { typed.SetValue(Get<std::remove_cvref_t<decltype(typed.GetValue())>>(field.COL_NAME)); });
    }
    value.modified = false;
    value.state = FieldValueState::Stored;
}

void CDBFieldValueTable::WriteValue(const CDBFieldSetFieldRec& field, const CDBFieldValueBase& value)
{
    if (const auto* rational = dynamic_cast<const CDBFieldValueRational*>(&value)) {
        Set(field.COL_NAME, rational->GetValue().AsDouble());
        Set(NumeratorOf(field), rational->GetValue().numerator);
        Set(DenominatorOf(field), rational->GetValue().denominator);
    } else {
        Visit(value, [&](const auto& typed) { Set(field.COL_NAME, typed.GetValue()); });
    }
}

CDBSubTableBase::CDBSubTableBase(CDBConnectionCore& core, std::string name, int64_t tableID)
    : CDBFieldValueTable(core, {.name = std::move(name), .idField = "ASSET_ID", .ownIDs = true, .smallMemos = true})
    , m_tableID(tableID)
{
}

CatalogResult CDBSubTableBase::CreateWithColumns(const xbase::Field4info& fields, const xbase::Tag4info& tags)
{
    TableSchema schema = m_schema;
    schema.fields = fields.items;
    schema.tags = tags.items;
    return CreateFiles(schema);
}

CatalogResult CDBSubTableBase::CreateTable()
{
    xbase::Tag4info tags;
    CATALOG_TRY(GetIndexInfo(tags));
    return CreateWithColumns(GetFieldColumns(), tags);
}

CatalogResult CDBSubTableBase::GetIndexInfo(xbase::Tag4info& tags)
{
    for (const CDBFieldSetFieldRec& field : Tables().Get<CDBFieldSetFieldTable>().GetFields()) {
        if (field.FS_TABL_ID == m_tableID && field.IS_INDEXED == TriState::Yes && !IsMultiValue(field.DATA_TYPE))
            tags.add(field.COL_NAME, field.COL_NAME);
    }
    return Success;
}

CatalogResult CDBSubTableBase::ReadValues(
    int64_t assetID, const std::vector<const CDBFieldSetFieldRec*>& fields, CDBFieldValueRecMap& values)
{
    const CatalogResult found = SeekID(assetID);
    for (const CDBFieldSetFieldRec* field : fields) {
        CDBFieldValueBase& value = values.Obtain(field->DATA_TYPE, field->FLD_SET_ID);
        if (Succeeded(found))
            ReadValue(*field, value);
        else
            value.state = FieldValueState::NoRow;
    }
    return found == NotFound ? Success : found;
}

CatalogResult CDBSubTableBase::WriteValues(
    int64_t assetID, const std::vector<const CDBFieldSetFieldRec*>& fields, const CDBFieldValueRecMap& values)
{
    const auto write = [&] {
        for (const CDBFieldSetFieldRec* field : fields)
            WriteValue(*field, *values.Find(field->FLD_SET_ID));
    };
    const Unlocker unlocker(*this);
    CATALOG_TRY(LockAppend());
    const CatalogResult found = SeekID(assetID);
    if (found == NotFound)
        return AppendRow([&] {
            Set("ASSET_ID", assetID);
            write();
        });
    CATALOG_TRY(found);
    CATALOG_TRY(LockRow());
    write();
    return WriteRow();
}

CatalogResult CDBSubTableBase::WriteFirstValues(const std::vector<ValuesOfAsset>& assets)
{
    std::vector<const ValuesOfAsset*> added, present; // somebody else may have been quicker
    {
        const Unlocker unlocker(*this);
        CATALOG_TRY(LockAppend());
        for (const ValuesOfAsset& asset : assets)
            (HasKey("ID_ND_TAG", asset.assetID) ? present : added).push_back(&asset);
        CATALOG_TRY(AppendRows(added.size(), [&](size_t row) {
            Set("ASSET_ID", added[row]->assetID);
            for (const CDBFieldSetFieldRec* field : added[row]->fields)
                WriteValue(*field, *added[row]->values->Find(field->FLD_SET_ID));
        }));
    }
    for (const ValuesOfAsset* asset : present)
        CATALOG_TRY(WriteValues(asset->assetID, asset->fields, *asset->values));
    return Success;
}

QString CDBSubTableBase::GetText(const CDBFieldSetFieldRec& field, int64_t assetID)
{
    return Succeeded(SeekID(assetID)) ? Get<QString>(field.COL_NAME) : QString();
}

CatalogResult CDBSubTableBase::DeleteAsset(int64_t assetID)
{
    return IgnoreNotFound(DeleteRecordByID(assetID));
}
