#include "Common/Metadata/CMetadataFieldDefn.h"

#include "Common/Utils/ResourceLibrary.h"

#include <memory>

namespace {

template<class Matches>
std::optional<CDBLookupListItemRec> FindItem(const std::vector<CDBLookupListItemRec>& items, Matches matches)
{
    const auto found = std::find_if(items.begin(), items.end(), matches);
    return found == items.end() ? std::nullopt : std::optional(*found);
}

std::vector<std::unique_ptr<CMetadataFieldDefn>> MakeBuiltInDefinitions()
{
    std::vector<std::unique_ptr<CMetadataFieldDefn>> definitions(MetadataTagCount);
    for (const FieldInfo& field : GetMetadataFields()) {
        auto definition = std::make_unique<CMetadataFieldDefn>(field);
        int64_t id = 0;
        for (const BuiltInValue& value : GetBuiltInValues())
            if (value.list == field.values && field.values)
                definition->AddLookupItem({++id, field.values, QString::fromLatin1(value.key), orv::Str(value.text)});
        definitions[static_cast<size_t>(field.tag)] = std::move(definition);
    }
    return definitions;
}

} // namespace

CMetadataFieldDefn::CMetadataFieldDefn(const FieldInfo& info)
    : m_info(&info)
    , m_style(info.style)
{
    SetKind(info.kind);
}

const CMetadataFieldDefn& CMetadataFieldDefn::GetBuiltIn(METADATA_TAG tag)
{
    static const auto definitions = MakeBuiltInDefinitions();
    return *definitions.at(static_cast<size_t>(tag));
}

QString CMetadataFieldDefn::GetDisplayName() const
{
    return m_info->text ? orv::Str(m_info->text) : QString();
}

void CMetadataFieldDefn::SetKind(FieldKind kind)
{
    m_kind = kind;
    if (kind == FieldKind::DateTime)
        m_style = FieldStyle::DateAndTime;
    if (IsTextKind(kind))
        m_size = 80;
}

bool CMetadataFieldDefn::AddLookupItem(const CDBLookupListItemRec& item)
{
    if (!IsLookupKind(m_kind) || !item.LLITEM_ID)
        return false;
    const std::lock_guard guard(m_lock);
    std::erase_if(m_items, [&item](const auto& known) { return known.LLITEM_ID == item.LLITEM_ID; });
    m_items.push_back(item);
    return true;
}

void CMetadataFieldDefn::SetLookupItems(std::vector<CDBLookupListItemRec> items)
{
    std::erase_if(items, [](const CDBLookupListItemRec& item) { return item.LLITEM_ID == 0; });
    const std::lock_guard guard(m_lock);
    m_items = std::move(items);
}

std::vector<CDBLookupListItemRec> CMetadataFieldDefn::GetLookupItems() const
{
    const std::lock_guard guard(m_lock);
    return m_items;
}

std::optional<CDBLookupListItemRec> CMetadataFieldDefn::FindLookupItemByID(int64_t id) const
{
    const std::lock_guard guard(m_lock);
    return FindItem(m_items, [id](const auto& item) { return item.LLITEM_ID == id; });
}

std::optional<CDBLookupListItemRec> CMetadataFieldDefn::FindLookupItemByKey(const QString& key) const
{
    const std::lock_guard guard(m_lock);
    return FindItem(m_items, [&key](const auto& item) { return item.KEY == key; });
}

std::optional<CDBLookupListItemRec> CMetadataFieldDefn::FindLookupItemByValue(const QString& value) const
{
    const std::lock_guard guard(m_lock);
    return FindItem(m_items, [&value](const auto& item) { return item.VALUE == value; });
}
