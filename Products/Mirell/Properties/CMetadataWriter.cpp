#include "Products/Mirell/Properties/CMetadataWriter.h"

#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Each waits for the disk most of the time; more would only make the thumbnails wait.
constexpr int WriterCount = 4;

// One picture without enough memory mustn't cost the others their texts.
orv::Result<> TryToApply(const DirEntryRefCountPtr& entry, const std::vector<FieldEdit>& edits, int index)
{
    try {
        return ApplyEdits(entry, edits, index);
    } catch (const std::exception& error) {
        qWarning("writing metadata: %s", error.what());
        return orv::Failure(orv::Str(6752, "The picture is too large").toStdString());
    }
}

} // namespace

CMetadataWriter::CMetadataWriter(CDataManager& dataManager, QObject* parent)
    : QObject(parent)
    , m_dataManager(dataManager)
    , m_thread(orv::ThreadLib::Create([this] { Work(); }, u"Metadata writer"_s))
{
    orv::ThreadLib::Resume(m_thread);
}

CMetadataWriter::~CMetadataWriter()
{
    m_port.Close();
    {
        const std::lock_guard guard(m_lock);
        m_ends = true;
    }
    m_changed.notify_one();
    orv::ThreadLib::Wait(m_thread);
}

void CMetadataWriter::Write(Job job)
{
    if (job.entries.IsEmpty() || job.edits.empty())
        return;
    m_pending->Add(job.entries);
    m_total += job.entries.GetCount();
    {
        const std::lock_guard guard(m_lock);
        m_jobs.push_back(std::move(job));
    }
    m_changed.notify_one();
}

void CMetadataWriter::Cancel()
{
    m_cancelled = true;
}

void CMetadataWriter::Work()
{
    for (;;) {
        Job job;
        {
            std::unique_lock lock(m_lock);
            m_changed.wait(lock, [this] { return m_ends || !m_jobs.empty(); });
            if (m_jobs.empty())
                return;
            job = std::move(m_jobs.front());
            m_jobs.pop_front();
        }
        Run(job);
        m_pending->Remove(job.entries);
        if (BrowseHost().OnDirEntriesChanged)
            BrowseHost().OnDirEntriesChanged(job.entries);

        const std::lock_guard guard(m_lock);
        if (m_jobs.empty()) {
            m_cancelled = false;
            m_done = m_total = 0;
            TellProgress();
        }
    }
}

void CMetadataWriter::Run(const Job& job)
{
    bool assigned = true;
    for (const FieldEdit& edit : job.edits)
        if (IsAssignedField(edit.tag) && !ApplyAssignments(job.entries, edit, m_dataManager))
            assigned = false;

    std::mutex lock; // guards the failures
    std::vector<std::pair<int, QString>> failed;
    std::atomic<int> next = 0;
    const auto write = [&] {
        for (int i = next++; i < job.entries.GetCount() && !m_cancelled; i = next++) {
            if (const auto applied = TryToApply(job.entries[i], job.edits, i); !applied) {
                const std::lock_guard guard(lock);
                failed.emplace_back(i, QString::fromStdString(applied.error().message));
            }
            if (++m_done % 16 == 0)
                TellProgress();
        }
    };
    orv::OnSeveralThreads(std::min(WriterCount, job.entries.GetCount()), write);
    if (!assigned) // of all or none: the first picture stands for them
        failed.emplace_back(0, orv::Str(59114, "The catalog didn't take the change."));
    if (failed.empty())
        return;

    std::sort(failed.begin(), failed.end());
    Failures failures{{{}, job.edits}, {}};
    for (const auto& [index, reason] : failed) {
        failures.job.entries.Add(job.entries[index]);
        failures.reasons += reason;
    }
    m_port.Post([this, failures] { Q_EMIT Failed(failures); });
}

void CMetadataWriter::TellProgress()
{
    m_port.Post([this, done = m_done.load(), total = m_total.load()] { Q_EMIT Progress(done, total); });
}
