#include "Common/Catalog/Browse/CImageCache.h"

#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/Platform/Machine.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/LeftThreads.h"
#include "Common/Utils/PathUtils.h"

#include <QColorSpace>
#include <QScopeGuard>

#include <condition_variable>
#include <deque>
#include <list>
#include <unordered_map>
#include <unordered_set>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace {

// Thumbnails have the usual colours, wherever they come from.
QImage ToScreen(QImage image, orv::CColorManager* colours)
{
    static const QByteArray s_usual = QColorSpace(QColorSpace::SRgb).iccProfile();
    const auto transform = colours && !image.isNull() ? colours->GetTransform(s_usual) : nullptr;
    if (!transform)
        return image;
    image.convertTo(image.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    transform->Apply(image.bits(), image.width() * image.height());
    return image;
}

} // namespace

// Its workers hold it, too: on a busy machine one may end long after the window that wanted its pictures.
class CImageCache::Private : public std::enable_shared_from_this<Private> {
public:
    struct Item {
        DirEntryRefCountPtr entry;
        QImage image;
        QSize box; // for which it was made
    };
    using Items = std::list<Item>; // the last used first

    const BrowseListener listener;
    const size_t budget;

    mutable std::mutex lock; // guards what follows
    std::condition_variable_any wanted;
    mutable Items items;
    std::unordered_map<DirEntryRefCountPtr, Items::iterator> index;
    size_t bytes = 0;
    std::unordered_set<DirEntryRefCountPtr> wantedNow;
    std::deque<DirEntryRefCountPtr> queue;
    std::unordered_map<DirEntryRefCountPtr, bool> inWork; // true: its file changed meanwhile
    QSize box;
    std::shared_ptr<orv::CColorManager> colours;
    CDirRefTable ready;
    bool posted = false;
    int workers = 0;
    bool isEnding = false;

    orv::CThreadStore threads; // last: its threads use the others

    Private(BrowseListener who, size_t budgetInBytes)
        : listener(std::move(who))
        , budget(budgetInBytes)
    {
    }

    [[nodiscard]] bool Has(const DirEntryRefCountPtr& entry, QSize size) const
    {
        const auto found = index.find(entry);
        return found != index.end() && found->second->box == size;
    }

    void Store(const DirEntryRefCountPtr& entry, const QImage& image, QSize size)
    {
        Remove(entry);
        items.push_front({entry, image, size});
        index[entry] = items.begin();
        bytes += static_cast<size_t>(image.sizeInBytes());
        // What is in sight, or next to it, stays: on a large screen that alone may be more than the budget.
        while (bytes > budget && items.size() > 1 && !wantedNow.contains(items.back().entry))
            Remove(DirEntryRefCountPtr(items.back().entry));
    }

    void Remove(const DirEntryRefCountPtr& entry)
    {
        const auto found = index.find(entry);
        if (found == index.end())
            return;
        bytes -= static_cast<size_t>(found->second->image.sizeInBytes());
        items.erase(found->second);
        index.erase(found);
    }

    // One more, when all have work and some is left. Each begins the next, so the window waits for one at most.
    void StartWorker(std::unique_lock<std::mutex>& guard)
    {
        const int most = std::clamp(orv::GetProcessorCount() - 1, 1, 8); // one processor stays free for the window
        if (isEnding || queue.empty() || workers > int(inWork.size()) || workers >= most)
            return;
        ++workers;
        guard.unlock();
        const bool hasStarted = threads.Start(
            u"Thumbnails"_s, [self = shared_from_this()](auto& quit) { self->Work(quit); },
            orv::ThreadPriority::BelowNormal);
        guard.lock();
        workers -= !hasStarted;
    }

    // Idle workers end soon: on a busy machine the program's end would wait until each gets its turn.
    void Work(orv::CThreadStore::CQuitThread& quit)
    {
        constexpr auto Patience = 300ms;
        const std::stop_token stop = quit.GetStopToken();
        const CReadWhileWanted reading(stop);
        std::unique_lock guard(lock);
        const auto end = qScopeGuard([this] { // under the lock
            --workers;
            wanted.notify_all();
        });
        while (wanted.wait_for(guard, stop, Patience, [this] { return !queue.empty(); }) && !stop.stop_requested()) {
            const DirEntryRefCountPtr entry = queue.front();
            queue.pop_front();
            if (Has(entry, box) || inWork.contains(entry))
                continue;
            QSize size;
            QImage image;
            do {
                size = box;
                inWork[entry] = false;
                StartWorker(guard);
                const auto screen = colours;
                guard.unlock();
                image = ToScreen(MakeThumbnail(*entry, size, stop), screen.get());
                guard.lock();
                if (stop.stop_requested())
                    return;
            } while (inWork[entry] || size != box);
            inWork.erase(entry);
            Store(entry, image, size);
            ready.Add(entry);
            if (!posted)
                posted = listener.Post(ThumbnailsReadyMsg{});
        }
    }

    // By a disk that no longer answers. Asked once they were told to stop: others do that in a moment.
    bool AreWorkersHeld()
    {
        std::unique_lock guard(lock);
        for (int i = 0; i < 10 && !wanted.wait_for(guard, 300ms, [this] { return workers == 0; }); ++i) {
            const auto busy = inWork;
            guard.unlock();
            if (std::ranges::any_of(busy, [](const auto& each) { return !orv::AnswersSoon(each.first->GetPath()); }))
                return true;
            guard.lock();
        }
        return false;
    }
};

CImageCache::CImageCache(BrowseListener listener, size_t budgetInBytes)
    : m_pPrivate(std::make_shared<Private>(
        std::move(listener), budgetInBytes ? budgetInBytes : orv::GetMachineFacts().memoryTotal / 16))
{
}

CImageCache::~CImageCache()
{
    {
        const std::lock_guard guard(m_pPrivate->lock);
        m_pPrivate->isEnding = true; // what a worker begins now, nobody would wait for
    }
    m_pPrivate->threads.QuitAll(false);
    if (m_pPrivate->AreWorkersHeld()) {
        Clear();
        orv::LeaveThread(m_pPrivate);
    } else {
        m_pPrivate->threads.QuitAll(true);
    }
}

void CImageCache::Want(const CDirRefTable& entries, QSize box)
{
    std::unordered_set<DirEntryRefCountPtr> wanted(entries.begin(), entries.end());
    std::unique_lock lock(m_pPrivate->lock);
    m_pPrivate->wantedNow.swap(wanted);
    m_pPrivate->box = box;
    m_pPrivate->queue.clear();
    for (const DirEntryRefCountPtr& entry : entries) {
        const auto known = m_pPrivate->index.find(entry);
        const bool isKnown = known != m_pPrivate->index.end();
        if (isKnown) // before all that nobody wants now: those go first
            m_pPrivate->items.splice(m_pPrivate->items.begin(), m_pPrivate->items, known->second);
        if (!isKnown || known->second->box != box)
            m_pPrivate->queue.push_back(entry);
    }
    m_pPrivate->wanted.notify_all();
    m_pPrivate->StartWorker(lock);
}

std::optional<CImageCache::Thumbnail> CImageCache::Lookup(const DirEntryRefCountPtr& entry, QSize box) const
{
    const std::lock_guard lock(m_pPrivate->lock);
    const auto found = m_pPrivate->index.find(entry);
    if (found == m_pPrivate->index.end())
        return {};
    auto& items = m_pPrivate->items;
    items.splice(items.begin(), items, found->second);
    return Thumbnail{found->second->image, found->second->box == box};
}

CDirRefTable CImageCache::TakeReady()
{
    const std::lock_guard lock(m_pPrivate->lock);
    m_pPrivate->posted = false;
    return std::exchange(m_pPrivate->ready, {});
}

QImage CImageCache::GetThumbnail(const DirEntryRefCountPtr& entry, QSize box, const std::stop_token& quit)
{
    if (const auto known = Lookup(entry, box); known && known->isFinal)
        return known->image;
    const auto screen = [this] {
        const std::lock_guard lock(m_pPrivate->lock);
        return m_pPrivate->colours;
    }();
    const QImage image = ToScreen(MakeThumbnail(*entry, box, quit), screen.get());
    const std::lock_guard lock(m_pPrivate->lock);
    if (!quit.stop_requested() && m_pPrivate->colours == screen)
        m_pPrivate->Store(entry, image, box);
    return image;
}

void CImageCache::SetColours(std::shared_ptr<orv::CColorManager> colours)
{
    {
        const std::lock_guard lock(m_pPrivate->lock);
        if (m_pPrivate->colours == colours)
            return;
        m_pPrivate->colours = std::move(colours);
    }
    Clear();
}

void CImageCache::RemoveEntry(const DirEntryRefCountPtr& entry)
{
    const std::lock_guard lock(m_pPrivate->lock);
    if (const auto known = m_pPrivate->index.find(entry); known != m_pPrivate->index.end())
        known->second->box = {};
    if (const auto work = m_pPrivate->inWork.find(entry); work != m_pPrivate->inWork.end())
        work->second = true;
}

void CImageCache::RemoveBelow(const QString& folder)
{
    const auto isBelow = [&](const DirEntryRefCountPtr& entry) { return orv::IsBelowFolder(entry->GetPath(), folder); };
    const std::lock_guard lock(m_pPrivate->lock);
    for (Private::Item& item : m_pPrivate->items)
        if (isBelow(item.entry))
            item.box = {};
    for (auto& [entry, isOutdated] : m_pPrivate->inWork)
        isOutdated |= isBelow(entry);
}

void CImageCache::Clear()
{
    const std::lock_guard lock(m_pPrivate->lock);
    m_pPrivate->items.clear();
    m_pPrivate->index.clear();
    m_pPrivate->bytes = 0;
    for (auto& [entry, isOutdated] : m_pPrivate->inWork)
        isOutdated = true;
}
