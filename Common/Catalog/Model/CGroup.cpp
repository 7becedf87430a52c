#include "Common/Catalog/Model/CGroup.h"

#include "Common/Catalog/Folders/NameSortKey.h"
#include "Common/Metadata/Fields.h"

namespace {

// Their groups stand in the order of a number behind the name.
bool IsOrderedByValue(int field)
{
    return field == MDSF_FILE_SIZE || field == MDSF_IMAGE_PROPERTIES || field == MDSF_EXIF_DATETIMEORIGINAL;
}

} // namespace

CGroup::CGroup(QString name, GroupRank rank, int field, bool descending, uint64_t value)
    : m_name(std::move(name))
    , m_rank(rank)
    , m_field(field)
    , m_descending(descending)
    , m_value(value)
{
}

int CGroup::GetFileCount(bool foldersToo) const
{
    if (foldersToo)
        return m_entries.GetCount();
    return static_cast<int>(
        std::count_if(m_entries.begin(), m_entries.end(), [](const auto& entry) { return !entry->IsFolder(); }));
}

bool CGroup::IsSameGroup(const CGroup& other) const
{
    if (m_rank != other.m_rank)
        return false;
    return IsOrderedByValue(m_field) ? m_value == other.m_value
                                     : m_name.compare(other.m_name, Qt::CaseInsensitive) == 0;
}

bool CGroup::IsBefore(const CGroup& other) const
{
    if (m_rank != other.m_rank)
        return m_rank < other.m_rank;
    if (IsOrderedByValue(m_field))
        return m_descending ? m_value > other.m_value : m_value < other.m_value;

    std::u16string mine, others;
    AppendNameSortKey(m_name, mine);
    AppendNameSortKey(other.m_name, others);
    return m_descending ? mine > others : mine < others;
}
