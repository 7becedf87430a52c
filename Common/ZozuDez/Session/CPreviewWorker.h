// CPreviewWorker: the one thread on which a session computes: previews, of which the newest request wins, and long
// work, during which the document can't be changed.
//
//     worker.Request([this, run = page.GetRun(), source](CPreviewWorker::Job& job) {
//         if (const CDIBPtr result = run.render(source, {.progress = job.GetProgress()}))
//             job.Deliver([this, result] { Show(result); });
//     });
//
// Work gets copies and shared buffers, and touches the session only in what it delivers.
#pragma once

#include "Common/Threads/Parallel.h"

#include <QObject>

#include <chrono>
#include <condition_variable>
#include <deque>
#include <memory>
#include <thread>

namespace orv {

class IEditMessages;
class IEditProgress;

class CPreviewWorker : public QObject {
    Q_OBJECT

public:
    // What running work has of the worker.
    class Job {
    public:
        // For filters: reports, and answers false once the work should end. Parts of the work each take their share.
        [[nodiscard]] Progress GetProgress(int part = 0, int parts = 1);
        [[nodiscard]] bool IsStopped() const;
        // Runs on the session's thread, in order, unless the job is cancelled by then.
        void Deliver(std::function<void()> call);

    private:
        friend class CPreviewWorker;
        CPreviewWorker* m_pWorker = nullptr;
        std::function<void(Job&)> m_work;
        bool m_isPreview = true;
        std::atomic<bool> m_isCancelled = false, m_isOutdated = false, m_hasDelivered = false;
        std::atomic<int> m_reported = 0; // thousandths
        std::chrono::steady_clock::time_point m_start;
        std::weak_ptr<Job> m_self;
    };

    enum class Outcome { Done, Cancelled, Failed };
    // Gives what is to be done with its result on the session's thread, or nothing when it failed or was stopped.
    using LongWork = std::function<std::function<void()>(Job&)>;

    // Inline: every call does its work before it returns, for sessions on a thread without an event loop.
    enum class Mode { OwnThread, Inline };
    CPreviewWorker(IEditProgress& progress, IEditMessages& messages, Mode mode = Mode::OwnThread);
    ~CPreviewWorker() override;

    // Replaces a request that waits. One that runs may still deliver a first, quick picture, so that a steady drag
    // shows something; then it is stopped.
    void Request(std::function<void(Job&)> preview);
    void CancelPreviews(); // none delivers any more

    // False while other long work runs. A failure is told to the person. `ended` comes last in every case.
    bool Run(const QString& text, LongWork work, std::function<void(Outcome)> ended = {});
    void Cancel();
    [[nodiscard]] bool IsBusy() const { return bool(m_longJob); }

    // At once, or after the long work.
    void WhenIdle(std::function<void()> call);

    // Until all work is done and delivered. For tests and for the end of the program.
    void Wait();

    // Cancels everything, forgets what waits for it, and returns when long work has ended.
    void Abandon();
    // Cancels everything and waits for the thread; nothing is called back.
    void Stop();

Q_SIGNALS:
    void BusyChanged(bool isBusy);

private:
    using JobPtr = std::shared_ptr<Job>;

    JobPtr MakeJob(std::function<void(Job&)> work);
    void Queue(const JobPtr& job);
    void Work(const std::stop_token& stop);
    void Post(std::function<void()> call);
    void RunDeliveries();
    void Finish(const QString& text, const std::function<void()>& commit, const std::function<void(Outcome)>& ended);

    IEditProgress& m_progress;
    IEditMessages& m_messages;
    const Mode m_mode;
    JobPtr m_longJob;
    std::vector<std::weak_ptr<Job>> m_previews; // that may still deliver
    std::deque<std::function<void()>> m_whenIdle;

    std::mutex m_lock; // guards the three below
    std::deque<JobPtr> m_waiting;
    bool m_isWorking = false;
    std::deque<std::function<void()>> m_deliveries;
    std::condition_variable_any m_changed;
    std::jthread m_thread;
};

} // namespace orv
