#include "Products/Mirell/BatchRename/Run/CRenameRun.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/CScanPause.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Metadata/RelatedPaths.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SyncFolder.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/FileOperations/FollowFolder.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <cerrno>
#include <limits>
#include <ranges>
#include <set>

using namespace Qt::StringLiterals;
using orv::Result;
using Kind = RenameStage::Kind;

namespace {

std::mutex s_running; // one plan at a time

// While files and records change together.
struct Quiet {
    const std::shared_ptr<void> tasks = BrowseHost().HoldBackgroundTasks ? BrowseHost().HoldBackgroundTasks() : nullptr;
    const CScanPause scans;
    const CPictureTurn pictures;
};

bool HasRecord(const DirEntryRefCountPtr& entry)
{
    return entry->GetAssetID(LoadMode::Catalog) != 0 || entry->GetCatalogFolderID(false) != 0;
}

QSet<QString> FindFolders(const RenameStage& stage)
{
    QSet<QString> folders;
    for (const QStringList& names : stage.chains)
        folders.insert(orv::GetParentPath(names[0]));
    return folders;
}

} // namespace

CRenameRun::CRenameRun(CDataManager& dataManager)
    : m_dataManager(dataManager)
    , m_journal(dataManager, u"Unfinished renaming"_s)
{
}

// Before a stage begins, in either direction: all before it is safe on the disks then.
Result<> CRenameRun::Note(size_t stage, Direction direction)
{
    for (const QString& folder : stage > 0 ? FindFolders(m_plan.stages[stage - 1]) : QSet<QString>())
        if (auto synced = orv::SyncFolder(folder); !synced && synced.error().code != ENOENT)
            return synced;
    QJsonObject journal = m_plan.ToJson();
    journal[u"stage"] = int(stage);
    journal[u"back"] = direction == Direction::Back;
    journal[u"begun"] = qint64(m_begun);
    return m_journal.Write(journal);
}

Result<> CRenameRun::Do(Kind kind, const RenameStep& step, Direction direction)
{
    const bool isForward = direction == Direction::Forward;
    if (kind == Kind::Copy)
        return isForward ? orv::CopyFile(step.from, step.to) : orv::DeleteFile(step.to);
    const QString &from = isForward ? step.from : step.to, &to = isForward ? step.to : step.from;
    const DirEntryRefCountPtr entry = m_dataManager.GetEntryForPath(from);
    if (auto renamed = orv::RenameFile(from, to); !renamed)
        return renamed;
    m_dataManager.EntryRenamed(entry, to);
    if (orv::IsFolder(to)) // at once: the next one may get the name that it had
        FollowFolder(from, to);
    return {};
}

Result<> CRenameRun::Run(RenamePlan plan, const std::function<bool(int done)>& progress)
{
    const std::lock_guard running(s_running);
    const Quiet quiet;
    m_plan = std::move(plan);
    m_begun = GetCurrentFileTime();
    QSet<QString> folders;
    for (const RenameStage& stage : m_plan.stages)
        folders.unite(FindFolders(stage));
    m_journal.Begin(folders);
    int all = 0;
    for (size_t stage = 0; stage < m_plan.stages.size(); ++stage) {
        const std::vector<RenameStep> steps = m_plan.stages[stage].GetSteps();
        auto outcome = Note(stage, Direction::Forward);
        size_t done = 0;
        while (outcome && done < steps.size()) {
            m_failedAt = steps[done];
            if (progress && !progress(all))
                outcome = orv::Failure("cancelled", ECANCELED);
            else if ((outcome = Do(m_plan.stages[stage].kind, steps[done], Direction::Forward)))
                ++done, ++all;
        }
        if (!outcome) {
            // Who ends the session doesn't take it back: the next start finishes it.
            if (outcome.error().code == ECANCELED && AreDialogsDismissed())
                return outcome;
            if (auto back = TakeBack(stage, done); !back)
                return back;
            return outcome;
        }
    }
    MendLinks(m_plan.links);
    m_journal.End();
    return {};
}

// When it fails, the plan stays and the next start tries again. That one has a list for what can't get its name back
// any more, and goes on with the others.
Result<> CRenameRun::TakeBack(size_t stage, size_t done, std::vector<RenameStep>* leftOut)
{
    while (true) {
        if (done > 0)
            if (auto noted = Note(stage, Direction::Back); !noted && noted.error().code != ENOSPC)
                return noted; // a full disk can't hold the note, but files can still go back
        const std::vector<RenameStep> steps = m_plan.stages[stage].GetSteps();
        for (; done > 0; --done)
            if (auto undone = Do(m_plan.stages[stage].kind, steps[done - 1], Direction::Back); !undone) {
                m_failedAt = steps[done - 1];
                if (!leftOut) {
                    BringCompanionsBackTo({{m_failedAt.to, m_failedAt.from}});
                    return undone;
                }
                if (IsOurs(m_failedAt.to))
                    leftOut->push_back({m_failedAt.to, m_failedAt.from});
            }
        if (stage == 0)
            break;
        done = m_plan.stages[--stage].GetSteps().size();
    }
    if (leftOut)
        BringCompanionsBackTo(*leftOut);
    m_journal.End();
    return {};
}

// Others may use a name that a file has left.
bool CRenameRun::IsOurs(const QString& path) const
{
    const auto info = orv::GetFileInfo(path);
    return info && info->created <= m_begun;
}

// They have gone to the name that their picture was to get, and somebody else's has it now.
void CRenameRun::BringCompanionsBackTo(const std::vector<RenameStep>& leftOut)
{
    std::set<std::pair<QString, QString>> ways;
    QSet<QString> names, interim;
    for (const RenameStage& stage : m_plan.stages) {
        const QSet<QString> before = names;
        for (const RenameStep& step : stage.GetSteps()) {
            ways.insert({{step.from, step.to}, {step.to, step.from}});
            names << step.from << step.to;
            if (before.contains(step.from))
                interim << step.from;
        }
    }
    for (const RenameStep& step : leftOut)
        names.remove(step.to);
    // A picture and its sidecar have different names for the time being.
    const auto hasCome = [&](const QString& path, const QString& own, const QString& picture) {
        return ways.contains({own, path}) || (interim.contains(picture) && names.contains(path) && IsOurs(path));
    };
    for (const RenameStep& picture : leftOut | std::views::reverse) // of a row that shifts, the last has the free name
        for (const RelatedPath& file : FindRelatedPaths(picture.to))
            if (const QString own = GetRelatedNewPath(file, picture.to, picture.from);
                !file.isShared && hasCome(file.path, own, picture.from))
                if (const auto back = Do(Kind::Rename, {file.path, own}, Direction::Forward); !back)
                    qWarning("%s", back.error().message.c_str());
}

// The program may have been killed when the file had its new name, and what is known of it not yet.
void CRenameRun::MendRecord(const RenameStep& step)
{
    if (orv::FileExists(step.from))
        return;
    const DirEntryRefCountPtr old = m_dataManager.GetEntryForPath(step.from);
    if (HasRecord(old))
        m_dataManager.EntryRenamed(old, step.to);
    if (orv::IsFolder(step.to))
        FollowFolder(step.from, step.to);
}

std::optional<CRenameRun::Resumed> CRenameRun::Resume()
{
    const std::lock_guard running(s_running);
    std::optional<Resumed> all;
    for (const QString& journal : m_journal.FindAll()) {
        const std::optional<Resumed> one = ResumeJournal(journal);
        if (!one)
            continue;
        if (!all)
            all.emplace().wasTakenBack = true;
        all->files += one->files;
        all->wasTakenBack &= one->wasTakenBack;
        all->leftOut << one->leftOut;
    }
    return all;
}

std::optional<CRenameRun::Resumed> CRenameRun::ResumeJournal(const QString& path)
{
    const auto opened = m_journal.Open(path);
    if (!opened)
        return {};
    const Quiet quiet;
    const QJsonObject& journal = *opened;
    const auto plan = RenamePlan::FromJson(journal);
    const int first = journal[u"stage"].toInt(-1);
    if (!plan || first < 0 || size_t(first) >= plan->stages.size()) {
        qWarning("the plan of an unfinished renaming is damaged");
        m_journal.End();
        return {};
    }
    m_plan = *plan;
    for (const RenameStage& stage : m_plan.stages)
        for (const QString& folder : FindFolders(stage))
            if (orv::FileExists(folder) && !orv::IsFolderWritable(folder))
                return {}; // it waits, as for a drive: else pictures would stay apart from their sidecars
    m_begun = orv::FileTime(journal[u"begun"].toInteger(std::numeric_limits<qint64>::max()));
    size_t stage = size_t(first), done = m_plan.stages[stage].CountDone(m_begun);
    if (const auto steps = m_plan.stages[stage].GetSteps(); done > 0 && m_plan.stages[stage].kind == Kind::Rename) {
        MendRecord(steps[done - 1]);
        if (journal[u"back"].toBool() && done < steps.size()) // the last that was taken back
            MendRecord({steps[done].to, steps[done].from});
    }

    Resumed resumed{.files = m_plan.CountSteps()};
    std::vector<RenameStep> leftOut; // where they are, and where they should be
    if (journal[u"back"].toBool()) {
        resumed.wasTakenBack = true;
        if (!TakeBack(stage, done, &leftOut))
            return {};
        for (const RenameStep& step : leftOut)
            resumed.leftOut << step.from;
        return resumed;
    }
    for (; stage < m_plan.stages.size(); ++stage, done = 0) {
        if (const auto noted = Note(stage, Direction::Forward); !noted)
            qWarning("%s", noted.error().message.c_str());
        const std::vector<RenameStep> steps = m_plan.stages[stage].GetSteps();
        for (; done < steps.size(); ++done)
            if (!Do(m_plan.stages[stage].kind, steps[done], Direction::Forward) && IsOurs(steps[done].from))
                leftOut.push_back(steps[done]); // somebody has taken its name meanwhile
    }
    BringCompanionsBackTo(leftOut);
    for (const RenameStep& step : leftOut)
        resumed.leftOut << step.from;
    MendLinks(m_plan.links);
    m_journal.End();
    return resumed;
}
