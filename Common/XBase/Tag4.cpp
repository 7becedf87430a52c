#include "Common/XBase/Tag4.h"

#include "Common/XBase/Data4.h"
#include "Common/XBase/Private/Table.h"

#include <utility>

namespace xbase {

Tag4::Tag4(Data4& table, int index, std::string name)
    : m_table(&table)
    , m_name(std::move(name))
    , m_index(index)
{
}

int Tag4::find(std::string_view key, bool partial, uint32_t* recNo)
{
    return m_table->table().Find(m_index, key, partial, recNo);
}

int Tag4::findDouble(double key, uint32_t* recNo)
{
    return m_table->table().FindNumber(m_index, key, recNo);
}

int Tag4::rowsWith(std::string_view key, std::vector<int64_t>& recNos)
{
    return m_table->table().RowsWith(m_index, key, recNos);
}

int Tag4::numbersBehind(std::string_view prefix, std::vector<int64_t>& numbers)
{
    return m_table->table().NumbersBehind(m_index, prefix, numbers);
}

int Tag4::uniqueSet(int unique)
{
    return std::exchange(m_table->table().Tags()[static_cast<size_t>(m_index)].unique, unique);
}

} // namespace xbase
