#include "Products/Mirell/Import/Run/DeletionRule.h"

#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Platform/Files.h"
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
    if (!rule.SparesAny())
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
    const orv::FileTime limit = orv::ToFileTime(QDate::fromString(rule.limit, Qt::ISODate).startOfDay());
    uint64_t free = card.free;
    for (const DatedShot& shot : pictures) {
        if (rule.which == Which::OlderThan ? shot.newest < limit : free < wanted)
            free += shot.size;
        else
            keep(shot.items);
    }
    return kept;
}

QSet<QString> FindOriginalsToKeep(const std::vector<ImportItem>& items, const DeletionRule& rule, const QString& card)
{
    constexpr orv::DiskSpace Endless{.free = std::numeric_limits<uint64_t>::max()};
    return FindOriginalsToKeep(items, rule, orv::GetDiskSpace(card).value_or(Endless));
}

void OfferWhatMayGo(std::vector<ImportItem>& items, const DeletionRule& rule, const ImportSource& source)
{
    if (rule.which == Which::All || rule.which == Which::Pictures) // what these spare stays for good
        return;
    const QSet<QString> kept = FindOriginalsToKeep(items, rule, source.path);
    const CImportLedger ledger(source);
    for (ImportItem& item : items) {
        const auto noted = item.wasImported && !kept.contains(item.path) ? ledger.Find(item) : std::nullopt;
        if (noted && orv::FileExists(noted->target)) // what a person has deleted doesn't come back
            item.wasImported = false;
    }
}
