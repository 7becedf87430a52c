#include "Common/Settings/COnlineFileListOptions.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int s_mostColumns = 1000;

QString ColumnName(const char* pattern, int column)
{
    return QString::fromLatin1(pattern).arg(column, 2, 10, QChar(u'0'));
}

} // namespace

void COnlineFileListOptions::Load()
{
    COptionsTemplate::Load();
    const RegKey key = OpenKey();
    const auto get = [&](const char* pattern, int column, int missing) {
        return static_cast<int>(key.GetDWORD(ColumnName(pattern, column), static_cast<uint32_t>(missing)));
    };
    columns.clear();
    columnOrder.clear();
    const int count = std::min(static_cast<int>(key.GetDWORD(u"OflColumnCount"_s, 0)), s_mostColumns);
    for (int i = 0; i < count; ++i) {
        columns.push_back(
            {get("OflColumn%1_Tag", i, -1), get("OflColumn%1_Group", i, -1), get("OflColumn%1_Width", i, 0)});
        columnOrder.push_back(get("OflColumnOrder_%1", i, 0));
    }
    if (columns.empty()) {
        columns = {{4, 1, 100}, {9, 1, 100}, {10, 1, 100}, {53, 3, 100}};
        columnOrder = {0, 1, 2, 3};
    }
}

void COnlineFileListOptions::Save()
{
    const CRegistryTransaction transaction;
    COptionsTemplate::Save();
    if (!m_ownValues.TakeChange())
        return;
    const RegKey key = OpenKey();
    const auto set = [&](const char* pattern, size_t column, int value) {
        key.SetDWORD(ColumnName(pattern, static_cast<int>(column)), static_cast<uint32_t>(value));
    };
    key.SetDWORD(u"OflColumnCount"_s, static_cast<uint32_t>(columns.size()));
    for (size_t i = 0; i < columns.size(); ++i) {
        set("OflColumn%1_Tag", i, columns[i].tag);
        set("OflColumn%1_Group", i, columns[i].group);
        set("OflColumn%1_Width", i, columns[i].width);
    }
    for (size_t i = 0; i < columnOrder.size(); ++i)
        set("OflColumnOrder_%1", i, columnOrder[i]);
}

} // namespace orv
