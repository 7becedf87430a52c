#include "Products/Mirell/Import/Run/DeletionRule.h"

#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Utils/QtValues.h"
#include "Products/Mirell/Import/Run/CImportPlanner.h"

#include <algorithm>
#include <limits>

using Which = DeletionRule::Which;

namespace {

struct DatedShot {
    CImportPlanner::Shot items;
    orv::FileTime newest{};
    uint64_t size = 0;
};

DatedShot Measure(CImportPlanner::Shot items)
{
    constexpr auto Unknown = orv::FileTime(std::numeric_limits<uint64_t>::max()); // it may be new
    DatedShot shot{std::move(items)};
    for (const ImportItem* item : shot.items) {
        shot.newest = std::max(shot.newest, IsFileTimeEmpty(item->modified) ? Unknown : item->modified);
        shot.size += item->size;
    }
    return shot;
}

} // namespace

QSet<QString> FindOriginalsToKeep(
    const std::vector<ImportItem>& items, const DeletionRule& rule, const orv::DiskSpace& card)
{
    QSet<QString> kept;
    if (rule.which == Which::All)
        return kept;
    const auto keep = [&kept](const CImportPlanner::Shot& shot) {
        for (const ImportItem* item : shot)
            kept.insert(item->path);
    };
    std::vector<DatedShot> pictures;
    uint64_t size = 0;
    for (CImportPlanner::Shot& shot : CImportPlanner::FindShots(items)) {
        if (std::ranges::none_of(shot, [](const auto* item) { return item->kind == ImportItem::Kind::Picture; })) {
            keep(shot);
            continue;
        }
        pictures.push_back(Measure(std::move(shot)));
        size += pictures.back().size;
    }
    if (rule.which == Which::Pictures || pictures.empty())
        return kept;

    std::ranges::stable_sort(pictures, {}, &DatedShot::newest);
    const auto number = uint64_t(std::max(rule.number, 0));
    const uint64_t wanted
        = rule.which == Which::UntilPercentFree ? card.total / 100 * number : size / pictures.size() * number;
    uint64_t free = card.free;
    for (const DatedShot& shot : pictures) {
        if (rule.which == Which::OlderThan ? shot.newest < orv::ToFileTime(rule.limit) : free < wanted)
            free += shot.size;
        else
            keep(shot.items);
    }
    return kept;
}
