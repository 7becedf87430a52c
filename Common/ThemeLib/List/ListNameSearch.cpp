#include "Common/ThemeLib/List/ListNameSearch.h"

#include "Common/ThemeLib/List/GroupingListView.h"

namespace {

constexpr int s_pauseMs = 600; // letters typed within this time belong together
constexpr int s_sliceMs = 4;   // a million names take a quarter of a second

} // namespace

ListNameSearch::ListNameSearch(const GroupingListView& list, std::function<void(int)> found)
    : m_list(list)
    , m_found(std::move(found))
{
    QObject::connect(&m_nextSlice, &QTimer::timeout, [this] { Search(QDeadlineTimer(s_sliceMs)); });
}

bool ListNameSearch::IsTyping() const
{
    return !m_typed.isEmpty() && m_sinceTyped.elapsed() < s_pauseMs;
}

void ListNameSearch::Cancel()
{
    m_typed.clear();
    m_passes.clear();
}

void ListNameSearch::KeepOver(const std::function<void()>& refill)
{
    QString typed = m_typed;
    std::vector<Pass> passes = m_passes;
    refill();
    for (Pass& pass : passes)
        pass.done = 0;
    m_typed = std::move(typed);
    m_passes = std::move(passes);
}

void ListNameSearch::Type(const QString& text)
{
    m_typed = IsTyping() ? m_typed + text : text;
    m_sinceTyped.start();

    const int focus = std::max(0, m_list.GetFocusRow());
    m_passes.clear();
    if (m_typed.size() > 1 && m_typed.count(text) == m_typed.size())
        m_passes.push_back({text, focus + 1});
    m_passes.push_back({m_typed, m_typed == text && m_list.IsSelected(focus) ? focus + 1 : focus});
    Search(QDeadlineTimer(s_sliceMs));
}

void ListNameSearch::Search(QDeadlineTimer until)
{
    m_nextSlice.stop();
    const int count = m_list.RowCount();
    for (; !m_passes.empty(); m_passes.pop_back())
        for (Pass& pass = m_passes.back(); pass.done < count; ++pass.done) {
            const int row = (pass.firstRow + pass.done) % count;
            if (m_list.Layout().Locate(row).IsItem()
                && m_list.GetRowText(row).startsWith(pass.beginning, Qt::CaseInsensitive)) {
                m_passes.clear();
                return m_found(row);
            }
            if (pass.done % 1024 == 1023 && until.hasExpired())
                return m_nextSlice.start(0);
        }
}
