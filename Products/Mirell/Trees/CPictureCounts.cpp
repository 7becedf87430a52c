#include "Products/Mirell/Trees/CPictureCounts.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <ctime>

using namespace Qt::StringLiterals;

namespace {

constexpr int FirstLookMs = 100, ShortestRestMs = 300, RestPerWork = 10;

// Of this thread. What it waited for others would keep old numbers on the screen for minutes.
int GetProcessorMs()
{
    timespec used{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &used);
    return static_cast<int>(used.tv_sec * 1000 + used.tv_nsec / 1'000'000);
}

} // namespace

CPictureCounts::CPictureCounts(IBrowser& browser, QObject* parent)
    : QObject(parent)
    , m_browser(browser)
    , m_restMs(ShortestRestMs)
{
    m_start.setSingleShot(true);
    m_start.setInterval(FirstLookMs);
    connect(&m_start, &QTimer::timeout, this, &CPictureCounts::CountWanted);
    m_outdate.setSingleShot(true);
    connect(&m_outdate, &QTimer::timeout, this, [this] {
        for (auto& [key, count] : m_counts)
            count.isCurrent = false;
        m_wanted.clear();
        Q_EMIT Changed(); // what is seen asks again
    });
    browser.Attach(this);
}

CPictureCounts::~CPictureCounts()
{
    m_port.Close();
    m_browser.Detach(this);
}

void CPictureCounts::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    const bool wasAssigned = notification
        && (notification->code == orv::Notification::CategoriesAssigned
            || notification->code == orv::Notification::CollectionsAssigned);
    if (wasAssigned) // people look at the number that they have just changed
        m_outdate.start(ShortestRestMs);
    else if (!m_outdate.isActive()) // most of what a window tells may change one of the numbers
        m_outdate.start(m_restMs);
}

std::optional<int> CPictureCounts::Get(const CatalogTreeItem& item)
{
    // The properties of a million pictures take too long to be counted one by one.
    if (item.IsHeading() || item.kind == CatalogKind::SavedSearch || item.kind == CatalogKind::Property || item.IsSet())
        return {};
    Count& count = m_counts[{item.kind, item.id}];
    if (!std::exchange(count.isCurrent, true)) {
        m_wanted.push_back(item);
        m_start.start(); // not while people scroll
    }
    return count.pictures;
}

void CPictureCounts::CountWanted()
{
    if (m_wanted.empty() || std::exchange(m_isCounting, true))
        return;
    m_threads.Start(
        u"Count pictures"_s,
        [this, port = m_port, items = std::exchange(m_wanted, {}), data = m_browser.GetDataManager(),
            withBelow
            = m_browser.GetOptions()->Get<orv::CCategoryTreeOptions>()->categoryTreeIncludeSubCategories.Get()](
            auto& quit) {
            const CReadWhileWanted reading(quit.GetStopToken());
            const int begin = GetProcessorMs();
            for (auto item = items.rbegin(); item != items.rend() && !quit.IsQuitRequested();
                 ++item) { // the newest first
                CatalogQuery query = MakeItemQuery(*item);
                query.withSubcategories = withBelow;
                port.Post([this, key = Key(item->kind, item->id), pictures = CountCatalogQuery(*data, query)] {
                    if (std::exchange(m_counts[key].pictures, pictures) != pictures)
                        Q_EMIT Changed();
                });
            }
            port.Post([this, workMs = GetProcessorMs() - begin] {
                m_isCounting = false;
                m_restMs = ShortestRestMs + RestPerWork * workMs;
                CountWanted();
            });
        },
        orv::ThreadPriority::BelowNormal);
}
