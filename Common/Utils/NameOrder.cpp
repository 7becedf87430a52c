#include "Common/Utils/NameOrder.h"

#include <algorithm>

namespace orv {

const QCollator& GetNameOrder()
{
    thread_local const QCollator collator = [] { // making one is slow, and none may be shared between threads
        QCollator result(
            QLocale().language() == QLocale::C ? QLocale(QLocale::English) : QLocale()); // "C" knows no numbers
        result.setNumericMode(true);
        result.setCaseSensitivity(Qt::CaseInsensitive);
        return result;
    }();
    return collator;
}

void SortNames(QStringList& names)
{
    std::vector<std::pair<QCollatorSortKey, QString>> order;
    order.reserve(static_cast<size_t>(names.size()));
    for (QString& name : names) {
        QCollatorSortKey key = GetNameOrder().sortKey(name);
        order.emplace_back(std::move(key), std::move(name));
    }
    std::ranges::sort(order, [](const auto& a, const auto& b) { return a.first.compare(b.first) < 0; });
    std::ranges::transform(order, names.begin(), [](auto& entry) { return std::move(entry.second); });
}

} // namespace orv
