#include "Common/Settings/ITilesPickerOptions.h"

#include <numeric>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr const char* s_views[] = {"Tiles", "Thumbs", "InfoTips"};
constexpr int s_mostItems = 100; // a made-up count must not fill the memory

QString RowName(const QString& view, int row, const char* field)
{
    return view + u"%1"_s.arg(row, 2, 10, QChar(u'0')) + QString::fromLatin1(field);
}

} // namespace

void ITilesPickerOptions::SetItems(ItemView view, const std::vector<CTilesInfo>& items)
{
    m_items[Index(view)] = items;
    m_isStored[Index(view)] = true;
}

int ITilesPickerOptions::GetLineCount(ItemView view) const
{
    const auto& items = GetItems(view);
    return std::accumulate(
        items.begin(), items.end(), 0, [](int sum, const CTilesInfo& item) { return sum + item.lineCount; });
}

QString ITilesPickerOptions::ValueName(ItemView view, const char* rest) const
{
    return QString::fromStdString(m_prefix + s_views[Index(view)] + rest);
}

void ITilesPickerOptions::LoadItems(const RegKey& key)
{
    for (const ItemView view : {ItemView::Tiles, ItemView::Thumbs, ItemView::InfoTips}) {
        const QString name = ValueName(view, "");
        const int count = static_cast<int>(key.GetDWORD(name + u"ModeItemCount"_s, static_cast<uint32_t>(-1)));
        m_isStored[Index(view)] = count >= 0;
        auto& items = m_items[Index(view)];
        items.clear();
        for (int row = 0; row < std::min(count, s_mostItems); ++row)
            items.push_back({static_cast<int>(key.GetDWORD(RowName(name, row, "Tag"), 0)),
                static_cast<int>(key.GetDWORD(RowName(name, row, "Group"), 0)),
                static_cast<int>(key.GetDWORD(RowName(name, row, "Count"), 1))});
    }
}

void ITilesPickerOptions::SaveItems(const RegKey& key)
{
    for (const ItemView view : {ItemView::Tiles, ItemView::Thumbs, ItemView::InfoTips}) {
        if (!m_ownValues[Index(view)].TakeChange() || !HasItems(view))
            continue;
        const QString name = ValueName(view, "");
        const auto& items = GetItems(view);
        key.SetDWORD(name + u"ModeItemCount"_s, static_cast<uint32_t>(items.size()));
        for (int row = 0; row < static_cast<int>(items.size()); ++row) {
            const CTilesInfo& item = items[static_cast<size_t>(row)];
            key.SetDWORD(RowName(name, row, "Count"), static_cast<uint32_t>(item.lineCount));
            key.SetDWORD(RowName(name, row, "Tag"), static_cast<uint32_t>(item.tag));
            key.SetDWORD(RowName(name, row, "Group"), static_cast<uint32_t>(item.group));
        }
    }
}

} // namespace orv
