#include "Products/Mirell/Batch/Pipeline/RunBatch.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/Machine.h"
#include "Products/Mirell/Batch/Pipeline/Private/CBatchUnitRun.h"

#include <thread>

using namespace orv;

namespace {

void Append(FileChanges& all, const FileChanges& some)
{
    all.added.AppendTable(some.added);
    all.changed.AppendTable(some.changed);
    all.deleted.AppendTable(some.deleted);
}

} // namespace

BatchReport RunBatch(CDataManager& dataManager, const BatchJob& job, IBatchHost& host)
{
    constexpr uint64_t MostMemory = uint64_t(2) << 30;
    BatchPlan plan = MakeBatchPlan(job, host);
    BatchRunState run{dataManager, job, host, CRunOriginals(dataManager.GetOriginalsController()),
        CMemoryGate(std::min(GetMachineFacts().memoryFree / 2, MostMemory))};

    std::vector<CBatchUnitRun::Outcome> outcomes(plan.units.size());
    std::atomic<size_t> next = 0;
    std::atomic<int> done = int(plan.log.size());
    const int total = job.pictures.GetCount();
    const auto work = [&] {
        for (size_t i = next++; i < plan.units.size(); i = next++) {
            host.OnProgress(done, total, plan.units[i].sources.front().path);
            outcomes[i] = CBatchUnitRun(plan.units[i], run).Run();
            done += int(plan.units[i].sources.size());
        }
    };
    const size_t threads = std::min(size_t(job.threads > 0 ? job.threads : GetProcessorCount()), plan.units.size());
    {
        std::vector<std::jthread> helpers;
        for (size_t i = 1; i < threads; ++i)
            helpers.emplace_back(work);
        work();
    }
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
    return report;
}
