#include "Common/Catalog/Model/CatalogValues.h"

namespace {

CDBIDVector GetItemIDs(const MetadataValue& value)
{
    CDBIDVector ids;
    MetadataValue::Items items;
    value.GetList(items);
    for (const CDBLookupListItemRec& item : items)
        if (item.LLITEM_ID != 0)
            ids.Add(item.LLITEM_ID);
    return ids;
}

MetadataValue::Items FindItems(const CMetadataFieldDefn& field, const CDBIDVector& ids)
{
    MetadataValue::Items items;
    for (const int64_t id : ids)
        if (auto item = field.FindLookupItemByID(id))
            items.push_back(std::move(*item));
    return items;
}

} // namespace

bool StoreFieldValue(const CMetadataFieldDefn& field, const MetadataValue& value, CDBFieldValueRecMap& values)
{
    const int64_t id = GetFieldKey(field);
    const auto set = [&]<class Value>(std::type_identity<Value>, auto typed) {
        values.Set<Value>(id, std::move(typed));
        return true;
    };
    int number = 0;
    double real = 0;
    QString text;
    QByteArray bytes;
    Rational fraction;
    orv::FileTime time{};
    switch (field.GetKind()) {
    case FieldKind::Integer:
        return (value.GetInteger(number) || !value.IsSet()) && set(std::type_identity<CDBFieldValueInteger>(), number);
    case FieldKind::ID:
        return value.GetInteger(number) && set(std::type_identity<CDBFieldValueID>(), int64_t{number});
    case FieldKind::Boolean:
        return value.GetInteger(number)
            && set(std::type_identity<CDBFieldValueBoolean>(), static_cast<int8_t>(number > 0 ? 1 : -1));
    case FieldKind::Double:
        value.GetDouble(real);
        return set(std::type_identity<CDBFieldValueDouble>(), real);
    case FieldKind::DateTime:
        value.GetFileTime(time);
        return set(std::type_identity<CDBFieldValueDateTime>(), time);
    case FieldKind::String:
        value.GetText(text);
        return set(std::type_identity<CDBFieldValueString>(), text.left(field.GetSize()));
    case FieldKind::Memo:
        value.GetText(text);
        return set(std::type_identity<CDBFieldValueMemo>(), text);
    case FieldKind::BinaryMemo:
        value.GetBinary(bytes);
        return set(std::type_identity<CDBFieldValueBinaryMemo>(), bytes);
    case FieldKind::Rational:
        value.GetRational(fraction);
        return set(std::type_identity<CDBFieldValueRational>(), fraction);
    case FieldKind::SingleLookupList:
        return set(std::type_identity<CDBFieldValueSingleLookupList>(), GetItemIDs(value).GetAt(0));
    case FieldKind::MultiLookupList:
        return set(std::type_identity<CDBFieldValueMultiLookupList>(), GetItemIDs(value));
    case FieldKind::MultiStringList:
        return set(std::type_identity<CDBFieldValueMultiStringList>(), GetItemIDs(value));
    }
    return false;
}

bool ReadFieldValue(const CMetadataFieldDefn& field, const CDBFieldValueRecMap& values, MetadataValue& value)
{
    const int64_t id = GetFieldKey(field);
    const CDBFieldValueBase* const stored = values.Find(id);
    if (!stored || stored->kind != field.GetKind())
        return false;

    switch (stored->kind) {
    case FieldKind::Integer:
        return value.SetInteger(&field, values.FindAs<CDBFieldValueInteger>(id)->GetValue());
    case FieldKind::ID:
        return value.SetInteger(&field, static_cast<int>(values.FindAs<CDBFieldValueID>(id)->GetValue()));
    case FieldKind::Double:
        return value.SetReal(&field, values.FindAs<CDBFieldValueDouble>(id)->GetValue());
    case FieldKind::Boolean: {
        const int8_t flag = values.FindAs<CDBFieldValueBoolean>(id)->GetValue(); // 0: never set
        return flag != 0 && value.SetInteger(&field, flag > 0);
    }
    case FieldKind::DateTime: {
        const orv::FileTime time = values.FindAs<CDBFieldValueDateTime>(id)->GetValue();
        return !IsFileTimeEmpty(time) && value.SetFileTime(&field, time);
    }
    case FieldKind::String: {
        const QString& text = values.FindAs<CDBFieldValueString>(id)->GetValue();
        return !text.isEmpty() && value.SetString(&field, text);
    }
    case FieldKind::Memo: {
        const QString& text = values.FindAs<CDBFieldValueMemo>(id)->GetValue();
        return !text.isEmpty() && value.SetString(&field, text);
    }
    case FieldKind::BinaryMemo: {
        const QByteArray& bytes = values.FindAs<CDBFieldValueBinaryMemo>(id)->GetValue();
        return !bytes.isEmpty() && value.SetBinary(&field, bytes);
    }
    case FieldKind::Rational: {
        const Rational fraction = values.FindAs<CDBFieldValueRational>(id)->GetValue();
        return fraction.denominator != 0 && value.SetRational(&field, fraction);
    }
    case FieldKind::SingleLookupList: {
        const int64_t item = values.FindAs<CDBFieldValueSingleLookupList>(id)->GetValue();
        return item != 0 && value.SetLookupItem(&field, item);
    }
    case FieldKind::MultiLookupList: {
        const auto items = FindItems(field, values.FindAs<CDBFieldValueMultiLookupList>(id)->GetValue());
        return !items.empty() && value.SetList(&field, items);
    }
    case FieldKind::MultiStringList: {
        const auto items = FindItems(field, values.FindAs<CDBFieldValueMultiStringList>(id)->GetValue());
        return !items.empty() && value.SetList(&field, items);
    }
    }
    return false;
}
