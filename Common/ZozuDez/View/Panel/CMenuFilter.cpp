#include "Common/ZozuDez/View/Panel/CMenuFilter.h"

#include "Common/Utils/ResourceLibrary.h"

namespace orv {

CMenuFilter::CMenuFilter(std::span<const FilterMenuItem> filters, QWidget* parent)
    : CEditModeGroupContainerCtrl(QStringLiteral("Filters"), parent)
{
    const std::pair<FilterGroup, QString> groups[] = {{FilterGroup::Repair, Str(142024, "Repair")},
        {FilterGroup::Add, Str(142025, "Add")}, {FilterGroup::Geometry, Str(142026, "Geometry")},
        {FilterGroup::LightAndColour, Str(142027, "Light and colour")}, {FilterGroup::Detail, Str(142028, "Detail")},
        {FilterGroup::PlugIns, Str(142029, "Plug-ins")}};
    for (const auto& [group, title] : groups) {
        std::vector<Item> items;
        for (size_t i = 0; i < filters.size(); ++i)
            if (filters[i].group == group)
                items.push_back({int(i) + 1, QString::fromLatin1(filters[i].icon), Str(filters[i].name)});
        if (!items.empty())
            AddItems(title, items);
    }
    connect(this, &CMenuFilter::ItemClicked, this,
        [this, filters](int id) { Q_EMIT FilterChosen(filters[size_t(id - 1)]); });
}

} // namespace orv
