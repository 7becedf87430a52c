#include "Common/ThemeLib/List/CMirellHintSinkController.h"

#include "Common/ThemeLib/List/GroupingListView.h"

#include <QLoggingCategory>

#include <pthread.h>

CMirellHintSinkController::CMirellHintSinkController(std::function<void(int)> prefetch, int minimumAheadRows)
    : m_prefetch(std::move(prefetch))
    , m_minimumAheadRows(minimumAheadRows)
    , m_worker([this] { RunHintLoop(); })
{
}

CMirellHintSinkController::~CMirellHintSinkController()
{
    Stop();
}

void CMirellHintSinkController::Stop()
{
    m_mailbox.Close();
    if (m_worker.joinable())
        m_worker.join();
}

void CMirellHintSinkController::Follow(GroupingListView* list)
{
    auto post = [this, list, before = 0]() mutable {
        const int first = list->GetVisibleRows().first;
        const int direction = first < std::exchange(before, first) ? -1 : 1;
        std::vector<int> items;
        for (const int away : {0, direction, 2 * direction, -direction}) {
            std::vector<int> rows = list->GetRowsInView(away);
            if (away < 0)
                std::ranges::reverse(rows); // the nearest first
            std::ranges::copy_if(
                rows, std::back_inserter(items), [&](int row) { return list->Layout().Locate(row).IsItem(); });
        }
        m_mailbox.PostItems(std::move(items));
    };
    connect(list, &GroupingListView::ContentReplaced, this, [this] { m_mailbox.Reset(); });
    connect(list, &GroupingListView::VisibleRowsChanged, this, post);
    post();
}

// The view, then the side that it came from, where people look back, then the side that it goes to.
std::vector<int> CMirellHintSinkController::ItemsOf(const ListHint& hint) const
{
    if (!hint.items.empty() || hint.count <= 0 || hint.first > hint.last)
        return hint.items;
    const int first = std::clamp(hint.first, 0, hint.count - 1), last = std::clamp(hint.last, 0, hint.count - 1);
    std::vector<int> items;
    const auto add = [&](int from, int step, int count) {
        for (int item = from; count-- > 0 && item >= 0 && item < hint.count; item += step)
            items.push_back(item);
    };
    const int aheadRows = std::max(2 * hint.rowsVisible, m_minimumAheadRows), step = hint.isBackward ? -1 : 1;
    add(first, 1, last - first + 1);
    add(hint.isBackward ? last + 1 : first - 1, -step, (hint.rowsVisible + aheadRows) * hint.perRow);
    add(hint.isBackward ? first - 1 : last + 1, step, aheadRows * hint.perRow);
    return items;
}

void CMirellHintSinkController::RunHintLoop()
{
    pthread_setname_np(pthread_self(), "Prefetch");
    while (const auto hint = m_mailbox.WaitForHint())
        for (const int item : ItemsOf(*hint)) {
            if (m_mailbox.IsOutdated())
                break;
            try {
                m_prefetch(item);
            } catch (const std::exception& error) { // that item keeps its placeholder
                qCWarning(QLoggingCategory("orv.list"), "item %d: %s", item, error.what());
            }
        }
}
