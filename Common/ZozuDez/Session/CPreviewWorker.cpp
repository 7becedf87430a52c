#include "Common/ZozuDez/Session/CPreviewWorker.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"

namespace orv {

namespace {

constexpr std::chrono::milliseconds FirstPictureTime(
    250); // less, and a slow setting would show nothing while it is dragged
constexpr int Whole = 1000;

} // namespace

Progress CPreviewWorker::Job::GetProgress(int part, int parts)
{
    return [this, part, parts](int done, int total) {
        const int now = int((part + (total > 0 ? double(done) / total : 0)) * Whole / parts);
        if (!m_isPreview && now >= m_reported + Whole / 100) {
            m_reported = now;
            Deliver([worker = m_pWorker, now] { worker->m_progress.StepProgress(now, Whole); });
        }
        return !IsStopped();
    };
}

bool CPreviewWorker::Job::IsStopped() const
{
    return m_isCancelled
        || (m_isOutdated && (m_hasDelivered || std::chrono::steady_clock::now() - m_start > FirstPictureTime));
}

void CPreviewWorker::Job::Deliver(std::function<void()> call)
{
    m_hasDelivered = true;
    m_pWorker->Post([job = m_self.lock(), call = std::move(call)] {
        if (!job->m_isCancelled)
            call();
    });
}

CPreviewWorker::CPreviewWorker(IEditProgress& progress, IEditMessages& messages, Mode mode)
    : m_progress(progress)
    , m_messages(messages)
    , m_mode(mode)
{
}

CPreviewWorker::~CPreviewWorker()
{
    Stop();
}

void CPreviewWorker::Abandon()
{
    CancelPreviews();
    Cancel();
    m_whenIdle.clear();
    if (IsBusy())
        Wait();
}

void CPreviewWorker::Stop()
{
    CancelPreviews();
    Cancel();
    m_thread = {};
    m_waiting.clear();
    m_deliveries.clear();
    m_whenIdle.clear();
    m_longJob.reset();
}

CPreviewWorker::JobPtr CPreviewWorker::MakeJob(std::function<void(Job&)> work)
{
    const auto job = std::make_shared<Job>();
    job->m_pWorker = this;
    job->m_work = std::move(work);
    job->m_self = job;
    return job;
}

void CPreviewWorker::Request(std::function<void(Job&)> preview)
{
    std::erase_if(m_previews, [](const auto& job) { return job.expired(); });
    for (const auto& weak : m_previews)
        if (const JobPtr job = weak.lock())
            job->m_isOutdated = true;
    const JobPtr job = MakeJob(std::move(preview));
    m_previews.push_back(job);
    Queue(job);
}

void CPreviewWorker::CancelPreviews()
{
    for (const auto& weak : std::exchange(m_previews, {}))
        if (const JobPtr job = weak.lock())
            job->m_isCancelled = true;
}

bool CPreviewWorker::Run(const QString& text, LongWork work, std::function<void(Outcome)> ended)
{
    if (IsBusy())
        return false;
    CancelPreviews();
    const JobPtr job = MakeJob([this, text, work = std::move(work), ended = std::move(ended)](Job& own) mutable {
        std::function<void()> commit;
        try {
            if (!own.IsStopped())
                commit = work(own);
        } catch (const std::exception&) { // without a result it counts as failed
        }
        work = {}; // its share of the document's buffers would cost the next stroke a copy
        Post([this, text, commit = std::move(commit), ended] { Finish(text, commit, ended); });
    });
    job->m_isPreview = false;
    m_longJob = job;
    Q_EMIT BusyChanged(true);
    m_progress.BeginProgress(text, [weak = std::weak_ptr(job)] {
        if (const JobPtr running = weak.lock())
            running->m_isCancelled = true;
    });
    Queue(job);
    return true;
}

void CPreviewWorker::Finish(
    const QString& text, const std::function<void()>& commit, const std::function<void(Outcome)>& ended)
{
    const bool isCancelled = std::exchange(m_longJob, {})->m_isCancelled;
    const Outcome outcome = isCancelled ? Outcome::Cancelled : commit ? Outcome::Done : Outcome::Failed;
    if (outcome == Outcome::Done)
        commit();
    m_progress.EndProgress();
    if (outcome == Outcome::Failed)
        m_messages.ShowError(Str(138000, "“%1” can't be done, and the picture is as it").arg(text));
    if (ended)
        ended(outcome);
    if (!IsBusy())
        Q_EMIT BusyChanged(false);
    while (!IsBusy() && !m_whenIdle.empty()) {
        const auto call = std::move(m_whenIdle.front());
        m_whenIdle.pop_front();
        call();
    }
}

void CPreviewWorker::Cancel()
{
    if (m_longJob)
        m_longJob->m_isCancelled = true;
}

void CPreviewWorker::WhenIdle(std::function<void()> call)
{
    if (IsBusy())
        m_whenIdle.push_back(std::move(call));
    else
        call();
}

void CPreviewWorker::Queue(const JobPtr& job)
{
    if (m_mode == Mode::Inline)
        return job->m_work(*job);
    const std::lock_guard guard(m_lock);
    std::erase_if(m_waiting, [](const JobPtr& waiting) { return waiting->m_isPreview; });
    m_waiting.push_back(job);
    if (!m_thread.joinable())
        m_thread = std::jthread([this](const std::stop_token& stop) { Work(stop); });
    m_changed.notify_all();
}

void CPreviewWorker::Work(const std::stop_token& stop)
{
    std::unique_lock guard(m_lock);
    while (m_changed.wait(guard, stop, [this] { return !m_waiting.empty(); }) && !stop.stop_requested()) {
        JobPtr job = std::move(m_waiting.front());
        m_waiting.pop_front();
        m_isWorking = true;
        guard.unlock();
        job->m_start = std::chrono::steady_clock::now();
        try {
            if (!job->m_isPreview || !job->m_isCancelled)
                job->m_work(*job);
        } catch (const std::exception&) { // the preview before it stays on the screen
        }
        job->m_work = {};
        job.reset();
        guard.lock();
        m_isWorking = false;
        m_changed.notify_all();
    }
}

void CPreviewWorker::Post(std::function<void()> call)
{
    if (m_mode == Mode::Inline)
        return call();
    const std::lock_guard guard(m_lock);
    m_deliveries.push_back(std::move(call));
    m_changed.notify_all();
    QMetaObject::invokeMethod(this, &CPreviewWorker::RunDeliveries, Qt::QueuedConnection);
}

void CPreviewWorker::RunDeliveries()
{
    for (std::unique_lock guard(m_lock); !m_deliveries.empty(); guard.lock()) {
        const auto call = std::move(m_deliveries.front());
        m_deliveries.pop_front();
        guard.unlock();
        call();
    }
}

void CPreviewWorker::Wait()
{
    for (std::unique_lock guard(m_lock);; guard.lock()) {
        m_changed.wait(guard, [this] { return !m_deliveries.empty() || (m_waiting.empty() && !m_isWorking); });
        if (m_deliveries.empty())
            return;
        guard.unlock();
        RunDeliveries();
    }
}

} // namespace orv
