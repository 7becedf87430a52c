#include "Common/Catalog/Model/CFileOpEngine.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Model/CPendingWrites.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/LinksToRenamed.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Model/TrashNotes.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QSet>

#include <cerrno>
#include <cstring>
#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using State = FileOpContext::State;

namespace {

constexpr size_t LongestName = 255; // bytes, on every file system of ours

bool IsDiskFull(const orv::Error& error)
{
    return error.code == ENOSPC || error.code == EDQUOT;
}

bool AreOnOneDisk(const QString& one, const QString& other)
{
    const auto here = orv::GetFileInfo(one), there = orv::GetFileInfo(other);
    return here && there && here->device == there->device;
}

QString ToSentence(const orv::Error& error)
{
    if (IsDiskFull(error)) // the system says it in its own language
        return orv::Str(222453, "the disk is full");
    return error.code > 0 ? QString::fromLocal8Bit(std::strerror(error.code)) : QString::fromStdString(error.message);
}

} // namespace

CFileOpEngine::CFileOpEngine(CFileOpRequest& request)
    : m_request(request)
    , m_pDataManager(request.m_items[0]->GetDataManager())
{
    m_context.count = request.m_items.GetCount();
}

bool CFileOpEngine::IsGoodName(const QString& name)
{
    return !name.isEmpty() && name != u"." && name != u".." && !name.contains(u'/')
        && orv::ToFileBytes(name).size() <= LongestName;
}

CFileOpEngine::Step CFileOpEngine::Stop(FileOpResult result, const QString& error)
{
    m_result = result;
    m_request.m_error = error;
    return Step::Stop;
}

CFileOpEngine::Step CFileOpEngine::Stop(const orv::Error& error)
{
    return Stop(FileOpResult::Failed, ToSentence(error));
}

FileOpAnswer CFileOpEngine::Ask(State state, const orv::Error& error)
{
    m_context.state = state;
    m_context.error = ToSentence(error);
    m_context.isDiskFull = IsDiskFull(error);
    const FileOpAnswer answer = m_request.decide                 ? m_request.decide(m_context)
        : state == State::Exists || state == State::SidecarTaken ? FileOpAnswer::Skip
        : state == State::Progress                               ? FileOpAnswer::Continue
                                                                 : FileOpAnswer::Cancel;
    if (answer == FileOpAnswer::Skip)
        m_request.m_skipped.Add(m_context.entry);
    return answer;
}

bool CFileOpEngine::Report(uint64_t done, uint64_t total)
{
    m_context.bytesDone = done;
    m_context.bytesTotal = total;
    return Ask(State::Progress) != FileOpAnswer::Cancel || !m_context.canCancel;
}

bool CFileOpEngine::HasLostTarget() const
{
    return m_request.targetFolder && m_drives.HasLost(m_request.targetFolder->GetPath());
}

CFileOpEngine::Step CFileOpEngine::Try(const std::function<orv::Result<>()>& attempt)
{
    for (;;) {
        const auto outcome = HasLostTarget() ? orv::Failure("the drive has gone", ENODEV) : attempt();
        if (outcome)
            return Step::Done;
        if (HasLostTarget())
            return Stop(FileOpResult::Failed,
                orv::Str(133118, "The run has ended, because the drive").arg(m_request.targetFolder->GetDisplayPath()));
        if (outcome.error().code == ECANCELED)
            return Stop(FileOpResult::Cancelled);
        CFolderRoots* const roots = m_pDataManager->GetFolderRoots();
        const QString path = m_context.entry ? m_context.entry->GetPath() : QString();
        const bool isAway = roots && !orv::FileExists(path) && roots->HasLostDriveOf(path);
        const FileOpAnswer answer = Ask(State::Failed,
            isAway ? orv::Error{orv::Str(228023, "Its drive doesn't answer.").toStdString()} : outcome.error());
        if (answer == FileOpAnswer::Skip)
            return Step::Skipped;
        if (answer != FileOpAnswer::Retry)
            return Stop(m_request.decide ? FileOpResult::Cancelled : FileOpResult::Failed, ToSentence(outcome.error()));
    }
}

// ---- the run

CFileOpEngine::Step CFileOpEngine::CheckTarget()
{
    const FileOpKind kind = m_request.m_kind;
    if (HasOneItem() && !m_request.newName.isEmpty() && !IsGoodName(m_request.newName))
        return Stop(FileOpResult::BadName);
    if (kind == FileOpKind::Delete || kind == FileOpKind::Rename)
        return Step::Done;
    const DirEntryRefCountPtr& folder = m_request.targetFolder;
    if (!folder)
        return Stop(FileOpResult::Failed);
    // Said once and of the folder: each file would fail with words that blame the file.
    const auto content = folder->GetFolder();
    if (folder->IsOnUnmountedVolume() || !content || (content->IsFileSystem() && !orv::IsFolder(folder->GetPath())))
        return Stop(FileOpResult::Failed,
            orv::Str(120100, "The folder “%1” isn't there any more.").arg(folder->GetDisplayName()));
    if (!folder->CanCreateFiles())
        return Stop(FileOpResult::NotAllowed,
            orv::Str(120101, "You may not put anything into the folder “%1”.").arg(folder->GetDisplayName()));

    const auto real = [](const IDirEntry& each) { return orv::GetRealPath(each.GetPath()).value_or(each.GetPath()); };
    const QString target = real(*folder);
    for (const DirEntryRefCountPtr& entry : m_request.m_items)
        if (kind != FileOpKind::Link && (entry->IsFolder() || entry->IsArchive()) && !entry->IsLink()
            && orv::IsBelowFolder(target, real(*entry)))
            return Stop(FileOpResult::IntoItself);
    return Step::Done;
}

// Not where the folder forbids it anyway: a yes would only lead to a refusal.
CFileOpEngine::Step CFileOpEngine::ConfirmReadOnly(const IDirEntry& entry)
{
    const QString path = entry.GetPath();
    if (!m_request.confirmReadOnly || entry.IsFolder() || entry.IsLink() || !orv::IsReadOnly(path)
        || !orv::IsFolderWritable(orv::GetParentPath(path)))
        return Step::Done;
    const FileOpAnswer answer = Ask(State::ReadOnly);
    return answer == FileOpAnswer::Continue ? Step::Done
        : answer == FileOpAnswer::Skip      ? Step::Skipped
                                            : Stop(FileOpResult::Cancelled);
}

static bool HoldsOthers(const DirEntryRefCountPtr& folder, const QSet<const IDirEntry*>& known)
{
    CDirRefTable children;
    return !folder->EnumerateChildren(children) || std::ranges::any_of(children, [&](const DirEntryRefCountPtr& child) {
        return child->IsFolder() ? HoldsOthers(child, known) : !known.contains(child.Get());
    });
}

// Large folders take minutes, and people go on putting pictures there.
void CFileOpEngine::KeepOccupiedFolders(CDirRefTable& leaving)
{
    QSet<const IDirEntry*> all;
    for (const DirEntryRefCountPtr& entry : leaving)
        all.insert(entry.Get());
    leaving.RemoveIf([&](const DirEntryRefCountPtr& entry) { return entry->IsFolder() && HoldsOthers(entry, all); });
}

FileOpResult CFileOpEngine::Run()
{
    if (CheckTarget() == Step::Stop)
        return m_result;
    CPrivateFolderRoot::Use use;
    if (const DirEntryRefCountPtr& folder = m_request.targetFolder;
        CPrivateFolderRoot::IsPrivate(*m_request.m_items[0]) || (folder && CPrivateFolderRoot::IsPrivate(*folder)))
        use = CPrivateFolderRoot::Get(*m_pDataManager)->BeginUse();
    if (m_request.targetFolder && !m_request.targetFolder->GetFolder()->IsFileSystem())
        return m_request.m_kind == FileOpKind::Link ? FileOpResult::NotAllowed : PutIntoContainer();
    CDirRefTable items = m_request.m_items;
    if (m_request.m_kind == FileOpKind::Delete)
        if (const CDirRefTable contained = items.Filter(&IsContained); !contained.IsEmpty()) {
            items.RemoveEntries(contained);
            if (const FileOpResult result = DeleteContained(contained); result != FileOpResult::Done)
                return result;
        }

    const FileOpResult result = RunAll(items);
    if (m_leaving.IsEmpty() || HasLostTarget())
        return result;
    m_context.canCancel = false; // also after a cancel: what has arrived would be in both places
    KeepOccupiedFolders(m_leaving);
    const FileOpResult left = RemoveFromContainers(m_leaving);
    return result == FileOpResult::Done ? left : result;
}

FileOpResult CFileOpEngine::RunAll(const CDirRefTable& items)
{
    const QString folder = m_request.targetFolder ? m_request.targetFolder->GetPath() : QString();
    if (!folder.isEmpty())
        m_drives.Note(folder);
    m_context.index = 0; // after what was deleted in archives
    m_context.count = items.GetCount();
    if (m_request.m_kind == FileOpKind::Delete)
        for (const DirEntryRefCountPtr& entry : items)
            m_drives.NoteAsItIs(orv::GetParentPath(entry->GetPath()));
    if (m_request.m_kind == FileOpKind::Move || m_request.m_kind == FileOpKind::Rename)
        m_links.Find(items.Filter([](const IDirEntry& entry) { return !IsContained(entry); }));
    for (Waiting waiting = PutInOrder(items); const DirEntryRefCountPtr entry = TakeNext(waiting, folder);) {
        m_context.entry = entry;
        m_context.targetPath = folder;
        if (!Report(0, 0))
            return FileOpResult::Cancelled;
        const auto known = m_related.find(entry);
        const Step step = known == m_related.end() ? RunOne(entry) : known->second;
        if (step == Step::Stop)
            return m_result;
        if (step == Step::Done)
            m_request.m_processed.Add(entry);
        ++m_context.index;
        TellOfDeleted();
    }
    return FileOpResult::Done;
}

CFileOpEngine::Step CFileOpEngine::WaitForWrites(const DirEntryRefCountPtr& entry)
{
    for (; CPendingWrites::Get().Has(entry); std::this_thread::sleep_for(20ms))
        if (!Report(0, 0))
            return Stop(FileOpResult::Cancelled);
    return Step::Done;
}

CFileOpEngine::Step CFileOpEngine::RunOne(const DirEntryRefCountPtr& entry)
{
    if (WaitForWrites(entry) == Step::Stop)
        return Step::Stop;
    entry->Exists(true); // a list from the catalog doesn't know links from files
    m_forEver = m_request.deleteForEver;
    const QString name = HasOneItem() ? m_request.newName : QString();
    switch (m_request.m_kind) {
    case FileOpKind::Delete:
        return Delete(entry);
    case FileOpKind::Rename:
        return Rename(entry);
    case FileOpKind::Link:
        return Link(entry, m_request.targetFolder->GetPath(), name.isEmpty() ? entry->GetName() : name);
    default:
        return CopyOrMove(entry, m_request.targetFolder->GetPath(), name);
    }
}

// ---- link

CFileOpEngine::Step CFileOpEngine::Link(const DirEntryRefCountPtr& entry, const QString& folder, QString name)
{
    if (IsContained(*entry))
        return Stop(FileOpResult::NotAllowed, orv::Str(227006, "A link can't lead into an archive."));
    const DirEntryRefCountPtr wanted = entry->IsLink() ? entry->GetLinkTarget(true) : entry;
    const DirEntryRefCountPtr there = m_pDataManager->GetEntryForPath(orv::PathCombine(folder, name));
    auto ifThere = orv::IfThere::Fail;
    if (there->Exists(true) && there->IsLink() && there != entry) {
        if (!HasOneItem())
            return Step::Skipped;
        if (const Step step = AskForName(*entry, {}, folder, name, ifThere); step != Step::Done)
            return step;
    }
    const bool replaces = ifThere == orv::IfThere::Replace && name == there->GetName(); // never more than a link
    if (!replaces && orv::FileExists(orv::PathCombine(folder, name)))
        name = m_freeNames.Make(*entry, folder, name);
    const QString path = orv::PathCombine(folder, name);

    const Step step = Try([&]() -> orv::Result<> {
        if (const auto info = orv::GetRealPath((wanted ? wanted : entry)->GetPath()); !info)
            return tl::unexpected(info.error());
        if (replaces && orv::FileExists(path))
            if (auto deleted = orv::DeleteFile(path); !deleted)
                return deleted;
        return orv::CreateLink((wanted ? wanted : entry)->GetPath(), path);
    });
    if (step == Step::Done) {
        const DirEntryRefCountPtr link = m_pDataManager->GetEntryForPath(path);
        link->Exists(true);
        link->GetLinkTarget(true);
        (replaces ? m_request.m_replaced : m_request.m_created).Add(link);
    }
    return step;
}

// ---- delete

CFileOpEngine::Step CFileOpEngine::Discard(const DirEntryRefCountPtr& entry)
{
    const DirEntryRefCountPtr inWork = std::exchange(m_context.entry, entry);
    const QString path = entry->GetPath();
    orv::Result<> trashed;
    Step step = Step::Done;
    if (!m_forEver)
        step = Try([&] {
            const TrashNotes notes(entry); // the catalog may answer now
            trashed = notes.Keep();        // first: the record goes with the file
            if (!trashed && !AreOnOneDisk(path, m_pDataManager->GetCatalogPath()))
                trashed.error().code = -1; // deleting this makes no room there
            if (trashed)
                trashed = orv::MoveToTrash(path);
            if (!trashed)
                notes.Forget(); // they would come back instead of what is said later
            // The trash takes some room, too, and who deletes on a full disk wants to make some.
            const bool hasNone = !trashed && (trashed.error().code == ENOTSUP || IsDiskFull(trashed.error()));
            return hasNone ? orv::Result<>() : trashed;
        });
    if (step == Step::Done && !trashed) {
        const FileOpAnswer answer = Ask(State::NoTrash, trashed.error());
        m_forEver = answer == FileOpAnswer::Replace;
        if (!m_forEver)
            step = answer == FileOpAnswer::Skip ? Step::Skipped
                : m_request.decide              ? Stop(FileOpResult::Cancelled)
                                                : Stop(trashed.error());
    }
    if (step == Step::Done && m_forEver)
        step = Try([&] {
            return entry->IsFolder() && !entry->IsLink() ? orv::DeleteFolderTree(path) : orv::DeleteFile(path);
        });
    m_context.entry = inWork;
    return step;
}

CFileOpEngine::Step CFileOpEngine::Delete(const DirEntryRefCountPtr& entry)
{
    if (entry->IsOnUnmountedVolume() || m_drives.HasLost(orv::GetParentPath(entry->GetPath())))
        return Stop(FileOpResult::NotAllowed,
            orv::Str(111003, "“%1” lies on a drive that isn't connected.").arg(entry->GetDisplayName()));
    const CPictureTurn turn(entry);
    const std::vector<RelatedFile> related = FindRelatedFiles(*entry);
    const auto info = orv::GetFileInfo(entry->GetPath());
    const bool isLost = !info && info.error().code == ENOENT; // all that is left is what the catalog knows
    Step step = ConfirmReadOnly(*entry);
    if (step == Step::Done)
        step = Try([&] { return KeepWorkOnLost(entry); });
    if (step == Step::Done && !isLost)
        step = Discard(entry);
    if (step == Step::Skipped)
        for (const RelatedFile& file : related)
            m_related[file.entry] = step;
    if (step != Step::Done)
        return step;
    m_request.m_removed.Add(entry);
    m_pDataManager->RemoveEntry(entry, true);
    return isLost ? step : DeleteRelated(related);
}

CFileOpEngine::Step CFileOpEngine::DeleteRelated(const std::vector<RelatedFile>& related)
{
    for (const RelatedFile& file : related) {
        if (file.isShared)
            continue;
        const Step step = m_related[file.entry] = Discard(file.entry);
        if (step == Step::Stop)
            return step;
        if (step == Step::Done) {
            m_request.m_removed.Add(file.entry);
            m_pDataManager->RemoveEntry(file.entry, true);
        }
    }
    return Step::Done;
}

void CFileOpEngine::TellOfDeleted()
{
    const auto now = std::chrono::steady_clock::now();
    if (m_request.m_kind != FileOpKind::Delete || now - m_told < 500ms)
        return;
    m_told = now;
    m_request.TellWindows();
    m_request.m_removed.RemoveAll();
}

// ---- rename

CFileOpEngine::Step CFileOpEngine::Rename(const DirEntryRefCountPtr& entry)
{
    if (!entry->GetCapabilities().canRename)
        return Stop(FileOpResult::NotAllowed, orv::Str(18099, "This item can't be renamed."));
    const CPictureTurn turn(entry); // first: it may just be getting another name or place
    const QString oldPath = entry->GetPath(), folder = orv::GetParentPath(oldPath);
    QString& name = m_request.newName;
    if (name == entry->GetName())
        return Step::Done;
    if (!IsGoodName(name))
        return Stop(FileOpResult::BadName);
    if (const Step step = ConfirmReadOnly(*entry); step != Step::Done)
        return step;

    const bool sameFile = IsOtherSpelling(oldPath, orv::PathCombine(folder, name));
    if (!sameFile && (entry->IsFolder() || IsContained(*entry)) && orv::FileExists(orv::PathCombine(folder, name)))
        return Stop(FileOpResult::NameTaken,
            orv::Str(18292, "There is already an item named “%1” here.").arg(orv::ToDisplayName(name)));

    const std::vector<RelatedFile> related = FindRelatedFiles(*entry);
    const auto companionsTo
        = [&](const QString& path) { return CCompanions(related, oldPath, path, CCompanions::Going::Moved); };
    const auto suits = [&](const QString& path) { return companionsTo(path).FindOfAnotherPicture().isEmpty(); };
    if (const QString wanted = orv::PathCombine(folder, name); !sameFile && (orv::FileExists(wanted) || !suits(wanted)))
        name = m_freeNames.Make(*entry, folder, name, CFreeNames::Kind::Numbered, {}, suits);
    if (IsContained(*entry))
        return RenameContained(entry);

    const QString newPath = orv::PathCombine(folder, name);
    CCompanions companions = companionsTo(newPath);
    const std::vector<LinkChange> links = FindLinksToRenamed({{oldPath, name}});
    m_discarded = Step::Done;
    auto renamed
        = companions.GoAhead([this](const QString& path) { return MakeRoom(m_pDataManager->GetEntryForPath(path)); });
    if (renamed)
        renamed = orv::RenameFile(oldPath, newPath, sameFile ? orv::IfThere::Replace : orv::IfThere::Fail);
    if (m_discarded != Step::Done)
        return m_discarded;
    if (!renamed)
        return Stop(FileOpResult::Failed,
            orv::Str(120102, "“%1” couldn't be renamed. The system says: %2.")
                .arg(entry->GetDisplayName(), ToSentence(renamed.error())));
    companions.OnPictureArrived();
    m_pDataManager->EntryRenamed(entry, newPath);
    MendLinks(links);

    for (const CCompanions::Companion& file : companions.GetFiles()) {
        const Step step = companions.Leaves(file) ? Try([&] { return companions.LeaveOldPlace(file); }) : Step::Skipped;
        if (step == Step::Stop)
            return step;
        if (step == Step::Done)
            m_pDataManager->EntryRenamed(file.entry, file.target);
    }
    return Step::Done;
}
