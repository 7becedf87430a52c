#include "Products/Mirell/BatchRename/CBatchFileRenameController.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/BatchRename/Run/CNamePlanner.h"
#include "Products/Mirell/BatchRename/Run/CRenameRun.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <cerrno>
#include <cstring>

using namespace Qt::StringLiterals;
using orv::Str;

CBatchFileRenameController::CBatchFileRenameController(const CDirRefTable& files, PlaceholderStyle style)
    : m_style(std::move(style))
{
    QHash<QString, int> numbers;
    QSet<uint32_t> known; // a file may have been chosen twice
    for (const DirEntryRefCountPtr& entry : files) {
        if (known.contains(entry->GetUniqueID()))
            continue;
        known.insert(entry->GetUniqueID());
        const QString name = entry->GetName(), key = entry->IsFolder() ? name + u'/' : NameParts(name).base;
        if (!numbers.contains(key))
            numbers.insert(key, int(numbers.size()));
        m_files.push_back({entry, numbers[key]});
    }
    if (!m_files.empty())
        m_detected = DetectTemplate(GetName(0), m_files[0].entry->IsFolder());
}

QString CBatchFileRenameController::GetNewName(const CBatchFileRenameParams& params, int file) const
{
    const auto& [entry, number] = m_files[size_t(file)];
    return ApplyRules(params, {entry->GetName(), &*entry, number, m_detected.start, entry->IsFolder()}, m_style);
}

BatchReport CBatchFileRenameController::Run(
    CDataManager& dataManager, const CBatchFileRenameParams& params, IBatchHost& host) const
{
    BatchReport report;
    const auto leaveAll = [&](const QString& reason) {
        report.log.clear();
        for (const File& file : m_files)
            report.log.push_back({BatchLogLine::Result::Skipped, file.entry->GetPath(), {}, reason});
        return report;
    };
    const auto cancelled = [&] {
        report.wasCancelled = true;
        return leaveAll(Str(41195, "Cancelled"));
    };
    const CCatalogAnswers answers;
    std::vector<CNamePlanner::File> files;
    for (int i = 0; i < GetCount(); ++i) {
        host.OnProgress(0, GetCount(), m_files[size_t(i)].entry->GetPath()); // no file has a new name yet
        if (host.IsCancelled())
            return cancelled();
        files.push_back({m_files[size_t(i)].entry, m_files[size_t(i)].number, GetNewName(params, i)});
        if (!answers.AreComplete()) // the names would lack what it says of the pictures
            return leaveAll(Str(169100, "The catalog can't be read at the moment."));
    }
    CNamePlanner planner(std::move(files), params, host);
    if (!planner.Plan())
        return cancelled();
    report.log = planner.GetLog();

    const RenamePlan plan = MakeRenamePlan(planner.GetMoves());
    const int steps = std::max(1, plan.CountSteps());
    CRenameRun run(dataManager);
    // Before it begins: who does again what the next start finishes gets wrong names.
    host.OnNoted();
    if (AreDialogsDismissed()) // it was named already, and nobody has answered its questions
        return cancelled();
    const auto done = run.Run(plan, [&](int step) {
        host.OnProgress(int(int64_t(GetCount()) * step / steps), GetCount(), {});
        return !host.IsCancelled();
    });
    if (!done && done.error().code == ECANCELED)
        return cancelled();
    if (!done) {
        // One file that can't go back, such as when others have taken its old name, holds up no other.
        const auto takenBack = run.IsLeftUnfinished() ? CRenameRun(dataManager).Resume() : std::nullopt;
        const bool isLeft = run.IsLeftUnfinished();
        const QString failedAt = run.GetFailedStep().from,
                      reason = QString::fromLocal8Bit(std::strerror(done.error().code));
        report.stoppedBy = failedAt.isEmpty()
            ? Str(264006, "No file was renamed, because the new names couldn't be noted").arg(reason)
            : Str(isLeft ? orv::TextId(264004, "The run ended at “%1”, and not all files")
                         : orv::TextId(264002, "“%1” couldn't be renamed. The system says: %2."))
                  .arg(orv::ToDisplayName(failedAt), reason);
        for (BatchLogLine& line : report.log)
            if (takenBack && takenBack->leftOut.contains(line.output)) {
                line.result = BatchLogLine::Result::Notice;
                line.message = Str(264007, "The old name couldn't be given back, so the new one stays.");
            } else if (line.result == BatchLogLine::Result::Done) {
                line.result = BatchLogLine::Result::Skipped;
                line.message = isLeft ? Str(264005, "The run ended. The old name may only come back later.")
                                      : Str(264003, "The run ended, so the old name is back.");
                line.output.clear();
            }
        return report;
    }
    return report; // the windows have heard of each file
}
