#include "Common/Settings/CGenericOptions.h"

#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int s_mostRows = 1000;

QString RowName(int row, const char* field)
{
    return u"Property%1"_s.arg(row, 2, 10, QChar(u'0')) + QString::fromLatin1(field);
}

std::vector<CCustomPropertyData> DefaultRows()
{
    struct Section {
        int title;
        std::vector<std::pair<int, int>> properties; // tag, group
    };
    const Section sections[] = {
        {TextId(18063, "Catalog"), {{19, 2}, {21, 2}, {22, 2}}},
        {TextId(18052, "File"), {{4, 1}, {7, 1}, {11, 1}, {10, 1}, {9, 1}, {55, 1}, {46, 1}}},
        {TextId(18204, "EXIF"),
            {{62, 7}, {68, 7}, {93, 8}, {94, 8}, {80, 8}, {96, 8}, {99, 8}, {101, 8}, {102, 8}, {129, 8}}},
        {TextId(18206, "IPTC"), {{515, 24}, {516, 24}, {511, 24}, {497, 24}, {514, 24}, {503, 24}}},
    };
    std::vector<CCustomPropertyData> rows;
    for (const Section& section : sections) {
        rows.push_back({true, false, Str(section.title), -1, -1});
        for (const auto& [tag, group] : section.properties)
            rows.push_back({false, false, {}, tag, group});
    }
    return rows;
}

} // namespace

void CGenericOptions::Load()
{
    COptionsTemplate::Load();
    const RegKey key = OpenKey();
    const int count = std::min(static_cast<int>(key.GetDWORD(u"PropertyPaneInfoCount"_s, 0)), s_mostRows);
    if (count <= 0) {
        propertyPaneTitle = Str(789, "Default");
        propertyRows = DefaultRows();
        return;
    }
    propertyPaneTitle = key.GetString(u"PropertyPaneTitle"_s, {});
    propertyRows.clear();
    for (int row = 0; row < count; ++row)
        propertyRows.push_back(
            {key.GetDWORD(RowName(row, "IsTitle"), 0) != 0, key.GetDWORD(RowName(row, "IsCollapsed"), 0) != 0,
                key.GetString(RowName(row, "Title"), {}), static_cast<int>(key.GetDWORD(RowName(row, "Tag"), 0)),
                static_cast<int>(key.GetDWORD(RowName(row, "Group"), 0))});
}

void CGenericOptions::Save()
{
    const CRegistryTransaction transaction;
    COptionsTemplate::Save();
    if (!m_rows.TakeChange())
        return;
    const RegKey key = OpenKey();
    key.SetDWORD(u"PropertyPaneInfoCount"_s, static_cast<uint32_t>(propertyRows.size()));
    key.SetString(u"PropertyPaneTitle"_s, propertyPaneTitle);
    for (int row = 0; row < static_cast<int>(propertyRows.size()); ++row) {
        const CCustomPropertyData& data = propertyRows[static_cast<size_t>(row)];
        key.SetDWORD(RowName(row, "IsTitle"), data.isTitle);
        key.SetString(RowName(row, "Title"), data.title);
        key.SetDWORD(RowName(row, "IsCollapsed"), data.isCollapsed);
        key.SetDWORD(RowName(row, "Tag"), static_cast<uint32_t>(data.tag));
        key.SetDWORD(RowName(row, "Group"), static_cast<uint32_t>(data.group));
    }
}

} // namespace orv
