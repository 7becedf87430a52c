#include "Common/Settings/CFileListOptions.h"

#include <algorithm>
#include <numeric>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int s_mostColumns = 1000;
constexpr int s_newColumnWidth = 100;

QString ColumnName(const char* pattern, int column) // "Column%1Width"
{
    return QString::fromLatin1(pattern).arg(column, 2, 10, QChar(u'0'));
}

int GetInt(const RegKey& key, const QString& name, int defaultValue)
{
    return static_cast<int>(key.GetDWORD(name, static_cast<uint32_t>(defaultValue)));
}

} // namespace

void CFileListOptions::SetColumns(const std::vector<ColumnInfo>& columns)
{
    m_columns = columns;
    columnOrder.resize(columns.size());
    std::iota(columnOrder.begin(), columnOrder.end(), 0);
    columnWidths.assign(columns.size(), s_newColumnWidth);
    tileColumnWidths = columnWidths;
}

void CFileListOptions::SetColumnOrder(const std::vector<int>& order)
{
    columnOrder = order;
    columnOrder.resize(m_columns.size());
}

std::optional<int> CFileListOptions::GetSortColumnIndex() const
{
    const auto column = std::find_if(
        m_columns.begin(), m_columns.end(), [&](const ColumnInfo& one) { return one.tag == sortFieldTag; });
    if (suppressSort || column == m_columns.end())
        return {};
    return static_cast<int>(column - m_columns.begin());
}

void CFileListOptions::Load()
{
    COptionsTemplate::Load();
    LoadItems(OpenKey());

    const RegKey key = OpenSubKey(u"Columns"_s), tileKey = OpenSubKey(u"TPColumns"_s);
    SetColumns({});
    const int count = std::min(GetInt(key, u"ColCount"_s, 0), s_mostColumns);
    sortFieldTag = GetInt(key, u"SortFieldTag"_s, -1);
    if (const int tag = GetInt(key, u"UserSortFieldTag"_s, -1); tag != -1)
        userSortFieldTag = tag;
    for (int column = 0; column < count; ++column) {
        m_columns.push_back(
            {GetInt(key, ColumnName("Column%1Tag", column), -1), GetInt(key, ColumnName("Column%1Group", column), -1)});
        columnOrder.push_back(GetInt(key, ColumnName("Sort%1", column), 0));
        columnWidths.push_back(GetInt(key, ColumnName("Column%1Width", column), 0));
        tileColumnWidths.push_back(GetInt(tileKey, ColumnName("Column%1Width", column), 0));
    }
}

void CFileListOptions::Save()
{
    const CRegistryTransaction transaction;
    COptionsTemplate::Save();
    SaveItems(OpenKey());

    const RegKey key = OpenSubKey(u"Columns"_s), tileKey = OpenSubKey(u"TPColumns"_s);
    const auto set = [](const RegKey& where, const QString& name, int value) {
        where.SetDWORD(name, static_cast<uint32_t>(value));
    };
    if (m_sortValues.TakeChange()) {
        set(key, u"SortFieldTag"_s, sortFieldTag);
        if (userSortFieldTag)
            set(key, u"UserSortFieldTag"_s, *userSortFieldTag);
    }
    if (!m_columnValues.TakeChange())
        return;
    set(key, u"ColCount"_s, static_cast<int>(m_columns.size()));
    for (size_t i = 0; i < m_columns.size(); ++i) {
        const int column = static_cast<int>(i);
        set(key, ColumnName("Sort%1", column), i < columnOrder.size() ? columnOrder[i] : column);
        set(key, ColumnName("Column%1Tag", column), m_columns[i].tag);
        set(key, ColumnName("Column%1Group", column), m_columns[i].group);
        set(key, ColumnName("Column%1Width", column), i < columnWidths.size() ? columnWidths[i] : s_newColumnWidth);
        set(tileKey, ColumnName("Column%1Width", column),
            i < tileColumnWidths.size() ? tileColumnWidths[i] : s_newColumnWidth);
    }
}

} // namespace orv
