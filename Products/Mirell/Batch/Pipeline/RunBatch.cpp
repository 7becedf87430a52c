#include "Products/Mirell/Batch/Pipeline/RunBatch.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/Machine.h"
#include "Common/Threads/ThreadLib.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Batch/Pipeline/Private/CBatchUnitRun.h"
#include "Products/Mirell/FileOperations/Unfinished/CUnfinishedChanges.h"
#include "Products/Mirell/Start/EndSignals.h"

using namespace orv;

namespace {

void Append(FileChanges& all, const FileChanges& some)
{
    all.added.AppendTable(some.added);
    all.changed.AppendTable(some.changed);
    all.deleted.AppendTable(some.deleted);
}

// Memory may go in any library. The others go on.
CBatchUnitRun::Outcome RunUnit(const BatchUnit& unit, BatchRunState& run)
{
    try {
        return CBatchUnitRun(unit, run).Run();
    } catch (const std::exception& error) {
        qWarning("a picture was given up: %s", error.what());
    }
    CBatchUnitRun::Outcome outcome;
    for (const BatchSource& source : unit.sources)
        outcome.log.push_back({source.index,
            {.result = BatchLogLine::Result::Failed,
                .source = source.path,
                .message = Str(133022, "This step failed. There may be too little memory.")}});
    return outcome;
}

// One alone is changed or not, which is seen.
std::optional<CBatchJournal> NoteChanges(CDataManager& dataManager, const BatchJob& job, const BatchPlan& plan)
{
    std::vector<CUnfinishedChanges::Picture> pictures;
    for (const BatchUnit& unit : plan.units)
        for (const PlannedFile& file : unit.files)
            if (file.place == PlannedFile::Place::ChangesPicture)
                pictures.push_back(
                    {unit.sources[size_t(file.parts.front().source)].entry, file.parts.front().output.keepsTime});
    if (job.title.isEmpty() || pictures.size() < 2)
        return {};
    return CUnfinishedChanges::Note(dataManager, job.title, pictures);
}

} // namespace

BatchReport RunBatch(CDataManager& dataManager, const BatchJob& job, IBatchHost& host)
{
    BatchPlan plan = MakeBatchPlan(job, host);
    BatchRunState run{dataManager, job, host, plan.drives, CRunOriginals(dataManager.GetOriginalsController()),
        CKeptVersions(run.originals, plan.changedBytes),
        CMemoryGate(std::min(GetMachineFacts().memoryFree / 2, job.mostMemory))};

    const auto journal = host.IsCancelled() ? std::nullopt : NoteChanges(dataManager, job, plan);
    if (journal)
        host.OnNoted();
    std::vector<CBatchUnitRun::Outcome> outcomes(plan.units.size());
    std::atomic<size_t> next = 0;
    std::atomic<int> done = int(plan.log.size());
    const int total = job.pictures.GetCount();
    const auto mustEnd = [&] { return run.hasToEnd || host.IsCancelled(); };
    const auto tell = [&](const BatchUnit& unit) {
        if (!mustEnd())
            host.OnProgress(done, total, unit.sources.front().path);
    };
    const auto runNext = [&] {
        const size_t i = next++;
        if (i >= plan.units.size())
            return false;
        tell(plan.units[i]);
        outcomes[i] = RunUnit(plan.units[i], run);
        done += int(plan.units[i].sources.size());
        tell(plan.units[i]); // the last ones have all begun: nothing else would
        return true;
    };
    const auto work = [&] {
        while (!mustEnd() && runNext()) { }
    };
    const size_t threads = std::min(size_t(job.threads > 0 ? job.threads : GetProcessorCount()), plan.units.size());
    std::vector<ThreadId> workers;
    for (size_t i = 0; i < threads && !mustEnd(); ++i) {
        workers.push_back(ThreadLib::Create(work, QStringLiteral("Batch")));
        ThreadLib::SetPriority(workers.back(), ThreadPriority::BelowNormal); // the person goes on working
        ThreadLib::Resume(workers.back());
    }
    for (const ThreadId worker : workers)
        ThreadLib::Wait(worker);
    // What is left when the system has given no thread. After a cancelled run it is thousands of files that only have
    // to be logged: nobody waits until threads of low priority get their turn.
    while (runNext()) { }
    host.OnProgress(total, total, {});

    BatchReport report;
    std::vector<IndexedLine> log = std::move(plan.log);
    for (CBatchUnitRun::Outcome& outcome : outcomes) {
        std::ranges::move(outcome.log, std::back_inserter(log));
        Append(report.changes, outcome.changes);
        report.written += outcome.written;
        if (report.stoppedBy.isEmpty())
            report.stoppedBy = outcome.stoppedBy;
    }
    std::ranges::stable_sort(log, {}, &IndexedLine::picture);
    std::ranges::transform(log, std::back_inserter(report.log), [](IndexedLine& each) { return std::move(each.line); });
    report.wasCancelled = host.IsCancelled();
    // Who ends the session doesn't see which pictures are left.
    if (journal && (!report.wasCancelled || !AreDialogsDismissed()))
        journal->End();
    return report;
}
