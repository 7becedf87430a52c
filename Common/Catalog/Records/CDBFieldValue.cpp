#include "Common/Catalog/Records/CDBFieldValue.h"

#include <algorithm>

namespace {

std::unique_ptr<CDBFieldValueBase> MakeFieldValue(FieldKind kind, int64_t fieldID)
{
    switch (kind) {
    case FieldKind::Integer:
        return std::make_unique<CDBFieldValueInteger>(fieldID);
    case FieldKind::ID:
        return std::make_unique<CDBFieldValueID>(fieldID);
    case FieldKind::Double:
        return std::make_unique<CDBFieldValueDouble>(fieldID);
    case FieldKind::Boolean:
        return std::make_unique<CDBFieldValueBoolean>(fieldID);
    case FieldKind::DateTime:
        return std::make_unique<CDBFieldValueDateTime>(fieldID);
    case FieldKind::String:
        return std::make_unique<CDBFieldValueString>(fieldID);
    case FieldKind::Memo:
        return std::make_unique<CDBFieldValueMemo>(fieldID);
    case FieldKind::BinaryMemo:
        return std::make_unique<CDBFieldValueBinaryMemo>(fieldID);
    case FieldKind::SingleLookupList:
        return std::make_unique<CDBFieldValueSingleLookupList>(fieldID);
    case FieldKind::MultiLookupList:
        return std::make_unique<CDBFieldValueMultiLookupList>(fieldID);
    case FieldKind::Rational:
        return std::make_unique<CDBFieldValueRational>(fieldID);
    case FieldKind::MultiStringList:
        return std::make_unique<CDBFieldValueMultiStringList>(fieldID);
    }
    return std::make_unique<CDBFieldValueInteger>(fieldID); // a kind of a newer catalog: carried, never stored
}

} // namespace

CDBFieldValueRecMap::CDBFieldValueRecMap(const CDBFieldValueRecMap& other)
{
    m_values.reserve(other.m_values.size());
    for (const auto& value : other.m_values)
        m_values.push_back(value->Clone());
}

CDBFieldValueBase* CDBFieldValueRecMap::Find(int64_t fieldID) const
{
    const auto found = std::find_if(
        m_values.begin(), m_values.end(), [fieldID](const auto& value) { return value->fieldID == fieldID; });
    return found == m_values.end() ? nullptr : found->get();
}

CDBFieldValueBase& CDBFieldValueRecMap::Obtain(FieldKind kind, int64_t fieldID)
{
    if (CDBFieldValueBase* found = Find(fieldID))
        return *found;
    return *m_values.emplace_back(MakeFieldValue(kind, fieldID));
}

void CDBFieldValueRecMap::Merge(const CDBFieldValueRecMap& other)
{
    for (const auto& value : other.m_values) {
        const auto mine = std::find_if(
            m_values.begin(), m_values.end(), [&](const auto& one) { return one->fieldID == value->fieldID; });
        if (mine == m_values.end())
            m_values.push_back(value->Clone());
        else if (!(*mine)->modified)
            *mine = value->Clone();
    }
}
