// What people want to have brought up or down: it is planned on a worker, then they are asked, then it is queued.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Settings/COnlineOptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/ShortList.h"
#include "Products/Mirell/Online/Model/COnlineAccountInfo.h"
#include "Products/Mirell/Online/Model/COnlineTransferController.h"
#include "Products/Mirell/Online/Model/OnlineQuestions.h"

#include <QPointer>

using namespace Qt::StringLiterals;
using orv::PathCombine;
using orv::Str;

namespace {

COnlineDataTree& Tree()
{
    return COnlineDataTree::Get();
}

void Tell(QWidget* owner, const QString& text, MessageIcon icon = MessageIcon::Warning)
{
    MirellMessageBox(owner, text, MessageButtons::Ok, icon, {.title = Str(240, "Online storage")});
}

// One answer may be for all that follow.
class CDecisions {
public:
    template<typename Ask>
    FileOpAnswer Get(Ask ask)
    {
        if (!m_decision.forAll)
            m_decision = ask();
        return m_decision.answer;
    }

private:
    FileDecision m_decision;
};

} // namespace

QString COnlineTransferController::GetRefusal(TransferKind kind) const
{
    const COnlineAccountProfile& profile = m_account.GetProfile();
    if (kind == TransferKind::Upload)
        return profile.mayUpload ? QString() : Str(237, "Your account doesn't allow uploads at the moment.");
    return profile.mayDownload ? QString() : Str(238, "Your account doesn't allow downloads at the moment.");
}

UploadType COnlineTransferController::GetUsualUploadType() const
{
    return UploadType(std::clamp(m_account.Options().Get<orv::COnlineOptions>()->uploadType.Get(), 2, 5));
}

UploadRules COnlineTransferController::GetUploadRules(UploadType type) const
{
    return {.type = type,
        .takesAllFiles = m_account.Options().Get<orv::COnlineOptions>()->allowUploadOfAllFileTypes,
        .largestVideoMegabytes = m_account.GetProfile().largestVideoMegabytes};
}

// ---- up

std::vector<uint32_t> COnlineTransferController::UploadEntries(
    QWidget* owner, const CDirRefTable& entries, const QString& folder, UploadType type, Failures failures)
{
    const auto refuse = [owner](const QString& why) {
        Tell(owner, why);
        return std::vector<uint32_t>();
    };
    if (const QString refusal = GetRefusal(TransferKind::Upload); !refusal.isEmpty())
        return refuse(refusal);
    if (const auto item = Tree().Find(folder); item && (!item->isFolder || item->work == OnlineWork::OnItself))
        return refuse(Str(254, "Files can't be uploaded to this folder while it is being changed. Try again later."));

    const QPointer self(this);
    UploadPlan plan;
    OnlineProblem problem = OnlineProblem::None;
    const auto result = CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(21767, "Upload"),
            .text = Str(21768, "Preparing the upload…"),
            .work = [&, rules = GetUploadRules(type), isOffline = m_account.IsOffline()](MP_Callbacks& progress) {
                const GoesOn goesOn = [&progress] { return !progress.IsCancelled(); };
                plan = PlanUploads(entries, rules, goesOn);
                // Another computer may have put files there since, and the service replaces without a question.
                using enum COnlineDataTree::Listing;
                if (goesOn() && (Tree().Find(folder) || Tree().IsKnown(folder))) // else it is new
                    problem = Tree().LoadAndWait(folder, isOffline ? MayBeKnown : IsNew, goesOn);
                if (Tree().IsKnown(folder)) // without a connection, what was seen last has to do
                    problem = OnlineProblem::None;
                return goesOn();
            }});
    if (!self || result != ORV_ProgressMarqueeResult::Succeeded)
        return {};
    if (problem != OnlineProblem::None)
        return refuse(DescribeOnlineProblem(problem, m_account.Client().GetService().api.name));
    if (!AskAboutTaken(owner, plan, folder) || !self)
        return {};
    const std::vector<uint32_t> ids = QueueUploads(plan, folder, failures);
    if (!plan.unread.isEmpty())
        Tell(owner,
            Str(295537, "These folders can't be read, so they weren't uploaded:") + u"\n\n"_s
                + orv::ShortList(plan.unread));
    if (!plan.badNames.isEmpty())
        Tell(owner,
            Str(295539, "The online storage can't keep these names. Rename the files or folders:") + u"\n\n"_s
                + orv::ShortList(plan.badNames));
    if (!plan.refused.isEmpty())
        Tell(owner,
            Str(295509, "The online storage doesn't take these files:") + u"\n\n"_s + orv::ShortList(plan.refused));
    else if (m_account.GetProfile().IsStorageNearlyFull())
        Tell(owner, Str(291, "Your online storage is almost full. Delete files that you no longer need."),
            MessageIcon::Information);
    return ids;
}

// False: the person gave up. Folders get a free name, so nothing in one of the same name is touched.
bool COnlineTransferController::AskAboutTaken(QWidget* owner, UploadPlan& plan, const QString& folder) const
{
    QHash<QString, QString> folders; // chosen ones: their new names
    CDecisions decisions;
    std::vector<UploadPlan::File> files;
    const auto rename = [&](const QString& name) {
        const QString top = name.section(u'/', 0, 0);
        if (!folders.contains(top))
            folders[top] = COnlineItemOperations::MakeUniqueName(folder, top, folders.values());
        return folders[top] + name.mid(top.size());
    };
    for (UploadPlan::File& file : plan.files) {
        if (file.name.contains(u'/')) {
            file.name = rename(file.name);
        } else if (const QString taken = Tree().FindTaken(folder, file.name); !taken.isEmpty()) {
            const OnlineItem there = Tree().Find(PathCombine(folder, taken)).value_or(OnlineItem());
            if (there.isFolder) {
                file.name = COnlineItemOperations::MakeUniqueName(folder, file.name);
            } else if (there.work == OnlineWork::None) {
                const FileOpAnswer answer = decisions.Get([&] {
                    return AskOnlineCollision(owner, orv::ToDisplayName(taken),
                        {.entry = m_dataManager.GetEntryForPath(PathCombine(folder, taken)),
                            .size = int64_t(there.size),
                            .modified = orv::ToQDateTime(there.modified)},
                        {.entry = m_dataManager.GetEntryForPath(file.localPath),
                            .size = file.size,
                            .modified = orv::ToQDateTime(file.modified)},
                        plan.files.size() > 1);
                });
                if (answer == FileOpAnswer::Cancel)
                    return false;
                if (answer != FileOpAnswer::Replace)
                    continue;
                file.name = taken;
                file.replaces = there.GetVersion();
            } else if (there.work != OnlineWork::Uploading || there.source != file.localPath) {
                Tell(owner, Str(233, "This item is being transferred. Try again when the transfer has finished."));
                return false;
            }
        }
        files.push_back(file);
    }
    plan.files.swap(files);
    for (QString& name : plan.emptyFolders)
        name = rename(name);
    return true;
}

std::vector<uint32_t> COnlineTransferController::QueueUploads(
    const UploadPlan& plan, const QString& folder, Failures failures)
{
    for (const QString& name : plan.emptyFolders)
        m_operations.CreateFolder(PathCombine(folder, name), [this](const QString& problem) {
            if (!problem.isEmpty())
                Q_EMIT Problem(problem);
        });
    std::vector<COnlineTransferEntry> entries;
    for (const UploadPlan::File& file : plan.files) {
        COnlineTransferEntry& entry = entries.emplace_back();
        entry.localPath = file.localPath;
        entry.onlinePath = Tree().ToClientPath(PathCombine(folder, file.name));
        entry.uploadType = file.type;
        entry.replaces = file.replaces;
        entry.totalBytes = file.size;
        entry.tellsFailure = failures == Failures::AreTold;
    }
    return Queue(TransferKind::Upload, std::move(entries));
}

// ---- down

std::vector<uint32_t> COnlineTransferController::DownloadEntries(
    QWidget* owner, const QStringList& paths, const QString& localFolder)
{
    if (const QString refusal = GetRefusal(TransferKind::Download); !refusal.isEmpty()) {
        Tell(owner, refusal);
        return {};
    }
    DownloadPlaces coming;
    for (const auto& [id, entry] : m_downloads.queue.GetAll())
        if (entry.state != OnlineTransferState::Finished && entry.state != OnlineTransferState::Cancelled)
            coming[entry.localPath.toLower()] = Tree().FromClientPath(entry.onlinePath);
    const QPointer self(this);
    DownloadPlan plan;
    const auto result = CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(21769, "Download"),
            .text = Str(21770, "Preparing the download…"),
            .work = [&](MP_Callbacks& progress) {
                plan = PlanDownloads(paths, localFolder, coming, [&progress] { return !progress.IsCancelled(); });
                return !progress.IsCancelled();
            }});
    if (!self || result != ORV_ProgressMarqueeResult::Succeeded)
        return {};
    if (!plan.problem.isEmpty()) {
        Tell(owner, plan.problem);
        return {};
    }
    return AskAboutTaken(owner, plan) && self ? QueueDownloads(plan, Failures::AreTold) : std::vector<uint32_t>();
}

bool COnlineTransferController::AskAboutTaken(QWidget* owner, DownloadPlan& plan) const
{
    CDecisions decisions;
    std::vector<DownloadPlan::File> files;
    for (DownloadPlan::File& file : plan.files) {
        if (file.there && file.there->kind == orv::FileKind::Folder) {
            file.localPath = orv::MakeUniqueFileName(file.localPath);
            file.there.reset();
        }
        const FileOpAnswer answer = !file.there ? FileOpAnswer::Replace : decisions.Get([&] {
            return AskOnlineCollision(owner, orv::ToDisplayName(orv::GetFileNamePart(file.localPath)),
                {.entry = m_dataManager.GetEntryForPath(file.localPath),
                    .size = int64_t(file.there->size),
                    .modified = orv::ToQDateTime(file.there->modified)},
                {.entry = m_dataManager.GetEntryForPath(file.onlinePath),
                    .size = file.size,
                    .modified = orv::ToQDateTime(file.modified)},
                plan.files.size() > 1);
        });
        if (answer == FileOpAnswer::Cancel)
            return false;
        if (answer == FileOpAnswer::Replace)
            files.push_back(file);
    }
    plan.files.swap(files);
    return true;
}

std::vector<uint32_t> COnlineTransferController::QueueDownloads(const DownloadPlan& plan, Failures failures)
{
    std::vector<COnlineTransferEntry> entries;
    for (const DownloadPlan::File& file : plan.files) {
        COnlineTransferEntry& entry = entries.emplace_back();
        entry.localPath = file.localPath;
        entry.onlinePath = Tree().ToClientPath(file.onlinePath);
        entry.totalBytes = file.size;
        entry.tellsFailure = failures == Failures::AreTold;
        entry.drive = plan.drive;
    }
    return Queue(TransferKind::Download, std::move(entries));
}
