// How the engine copies and moves.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFileOpEngine.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Model/TrashNotes.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"

#include <cerrno>

using State = FileOpContext::State;

namespace {

orv::Result<> ForgetEdits(IDirEntry& picture)
{
    if (picture.SaveDevelopSettings({}) && picture.SetImageEdited(false) && picture.SetSnapshots({}))
        return {};
    return orv::Failure(orv::Str(120103, "The copy is there, but is still marked as edited").toStdString());
}

orv::Result<> Refuse(int code)
{
    return tl::unexpected(orv::Error{{}, code});
}

// Two mounts of one folder, by the network or an overlay, may have two devices. But what is new in one is in the other.
bool HaveOneFolder(const QString& path, const QString& target)
{
    const QString mark = orv::MakeTemporaryPath(target);
    const bool isMade = bool(orv::OpenFile(mark, QIODevice::WriteOnly | QIODevice::NewOnly));
    const bool isSeen
        = isMade && orv::FileExists(orv::PathCombine(orv::GetParentPath(path), orv::GetFileNamePart(mark)));
    if (isMade)
        static_cast<void>(orv::DeleteFile(mark));
    return isSeen;
}

// Replacing a file by itself would lose it. A link to it may be replaced by it. Empty: nobody can tell, as some shares
// show what is new only after minutes.
std::optional<bool> IsOneFile(const QString& path, const QString& target)
{
    const auto file = orv::GetFileInfo(path), there = orv::GetFileInfo(target);
    if (!file || !there || (there->isLink && !file->isLink))
        return false;
    if (file->device == there->device)
        return orv::IsSameFile(path, target);
    const QString real = orv::GetRealPath(path).value_or(path);
    if (HaveOneFolder(real, target))
        return orv::IsSameFile(orv::PathCombine(orv::GetParentPath(target), orv::GetFileNamePart(real)), target);
    return orv::MayBeOneFile(path, target) ? std::optional<bool>() : false;
}

} // namespace

CFileOpEngine::Waiting CFileOpEngine::PutInOrder(const CDirRefTable& entries)
{
    if (m_request.m_kind == FileOpKind::Copy || m_request.m_kind == FileOpKind::Move)
        m_freeNames.AddFiles(entries);
    Waiting waiting;
    std::unordered_map<QString, size_t> places;
    for (const DirEntryRefCountPtr& entry : PutPicturesFirst(entries)) {
        const auto [place, isNew] = places.try_emplace(orv::ReplaceFileExtension(entry->GetPath(), {}), waiting.size());
        if (isNew)
            waiting.emplace_back();
        waiting[place->second].push_back(entry);
    }
    return waiting;
}

// Of a pair the one whose name is taken comes first: when it gets a number, the other one can follow.
DirEntryRefCountPtr CFileOpEngine::TakeNext(Waiting& waiting, const QString& folder)
{
    while (!waiting.empty() && waiting.front().empty())
        waiting.pop_front();
    if (waiting.empty())
        return {};
    CDirRefTable::Entries& files = waiting.front();
    auto next = files.begin();
    if (files.size() > 1 && (m_request.m_kind == FileOpKind::Copy || m_request.m_kind == FileOpKind::Move))
        next = std::ranges::find_if(files, [&](const DirEntryRefCountPtr& entry) {
            return !GoesWithPictures(*entry) && m_freeNames.IsTaken(*entry, orv::PathCombine(folder, entry->GetName()));
        });
    if (next == files.end())
        next = files.begin();
    DirEntryRefCountPtr entry = *next;
    files.erase(next);
    return entry;
}

// Done: the name is free now, or what has it may be replaced; and no other picture loses its sidecar.
CFileOpEngine::Step CFileOpEngine::AskForName(const IDirEntry& entry, const std::vector<RelatedFile>& related,
    const QString& folder, QString& name, orv::IfThere& ifThere)
{
    const auto findHarmed = [&](const QString& target) {
        return CCompanions(related, entry.GetPath(), target, CCompanions::Going::Copied).FindOfAnotherPicture();
    };
    for (;;) {
        const QString target = orv::PathCombine(folder, name);
        const bool isTaken = ifThere == orv::IfThere::Fail && orv::FileExists(target);
        const QString harmed = isTaken ? QString() : findHarmed(target);
        if (!isTaken && harmed.isEmpty())
            return Step::Done;
        m_context.name = name;
        m_context.targetPath = isTaken ? target : harmed;
        ifThere = orv::IfThere::Fail;
        switch (Ask(isTaken ? State::Exists : State::SidecarTaken)) {
        case FileOpAnswer::Cancel:
            return Stop(FileOpResult::Cancelled);
        case FileOpAnswer::KeepBoth:
            m_context.name = m_freeNames.Make(entry, folder, name, CFreeNames::Kind::Numbered,
                m_request.numberSeparator, [&](const QString& path) { return findHarmed(path).isEmpty(); });
            [[fallthrough]];
        case FileOpAnswer::Rename:
            if (!IsGoodName(m_context.name))
                return Stop(FileOpResult::BadName);
            name = m_context.name;
            break;
        case FileOpAnswer::Replace:
            if (!isTaken)
                return Step::Skipped;
            ifThere = orv::IfThere::Replace;
            name = orv::GetFileNamePart(GetKnownPath(*m_pDataManager, target));
            break;
        default:
            return Step::Skipped;
        }
    }
}

// Cards, sticks and excluded folders have no records.
CFileOpEngine::Step CFileOpEngine::ConfirmLeavingCatalog(const DirEntryRefCountPtr& entry, const QString& folder)
{
    if (m_request.m_kind != FileOpKind::Move || m_leavesCatalog
        || !m_pDataManager->GetEntryForPath(folder)->IsExcluded() || TrashNotes(entry).IsEmpty())
        return Step::Done;
    m_context.targetPath = folder;
    const FileOpAnswer answer = Ask(State::LeavesCatalog);
    m_leavesCatalog = answer == FileOpAnswer::Continue;
    return m_leavesCatalog ? Step::Done : answer == FileOpAnswer::Skip ? Step::Skipped : Stop(FileOpResult::Cancelled);
}

CFileOpEngine::Step CFileOpEngine::WaitForFile(const DirEntryRefCountPtr& entry)
{
    if (entry->Exists(true))
        return Step::Done;
    const Step step = Try([&]() -> orv::Result<> {
        const auto info = orv::GetFileInfo(entry->GetPath());
        return info ? orv::Result<>() : tl::unexpected(info.error());
    });
    entry->Exists(true);
    if (step == Step::Skipped)
        LeaveListedRelated(*entry);
    return step;
}

// By their names: the card may be back when their turn comes. What other folders have of it isn't listed yet.
void CFileOpEngine::LeaveListedRelated(const IDirEntry& entry)
{
    const QString path = entry.GetPath(), folder = orv::GetParentPath(path);
    for (const RelatedPath& file : FindRelatedPaths(path, [&](const QString& related) {
             return m_freeNames.HasFile(related) || orv::GetParentPath(related) != folder;
         }))
        m_related.try_emplace(m_pDataManager->GetEntryForPath(file.path), Step::Skipped);
}

CFileOpEngine::Step CFileOpEngine::CopyOrMove(const DirEntryRefCountPtr& entry, const QString& folder, QString name)
{
    std::optional<CPictureTurn> turn; // a folder's pictures have theirs
    if (!entry->IsFolder() || entry->IsLink())
        turn.emplace(entry);
    if (const Step step = WaitForFile(entry); step != Step::Done)
        return step;
    if (entry->IsFolder() && !entry->IsLink()) // while its card was away, nobody knew
        turn.reset();
    const bool moves = m_request.m_kind == FileOpKind::Move;
    if (name.isEmpty())
        name = entry->GetName(); // now: it may only just have got it
    if (const QString paired = m_freeNames.FindOfPartner(*entry); !paired.isEmpty()) {
        name = paired;
    } else if (name == entry->GetName() && orv::IsSameFile(folder, orv::GetParentPath(entry->GetPath()))) {
        if (moves)
            return Step::Skipped; // it is there already
        name = m_freeNames.Make(*entry, folder, name, CFreeNames::Kind::Copy);
    }
    const bool isBare = !moves && !m_request.keepMetadata;
    const std::vector<RelatedFile> related = isBare ? std::vector<RelatedFile>() : FindRelatedFiles(*entry);
    for (const RelatedFile& file : related)
        m_related[file.entry] = Step::Skipped; // unless the picture goes
    if (const Step step = ConfirmLeavingCatalog(entry, folder); step != Step::Done)
        return step;
    if (entry->IsFolder() && !entry->IsLink())
        return TransferFolder(entry, orv::PathCombine(folder, name));

    auto ifThere = orv::IfThere::Fail;
    if (const Step step = AskForName(*entry, related, folder, name, ifThere); step != Step::Done)
        return step;
    const QString target = orv::PathCombine(folder, name);
    if (ifThere == orv::IfThere::Replace) {
        std::optional<bool> isOne = false;
        const Step step = Try([&]() -> orv::Result<> {
            isOne = IsContained(*entry) ? false : IsOneFile(entry->GetPath(), target);
            if (isOne || !moves) // a copy does no harm
                return {};
            return orv::Failure(orv::Str(120163, "It may be the very file").toStdString());
        });
        if (step != Step::Done || isOne.value_or(false)) // it is there already
            return step == Step::Done ? Step::Skipped : step;
        if (entry->GetPath() == COriginalsController::GetOriginalPath(target)
            && COriginalsController::HasOriginal(target))
            return Try([&] {
                return m_pDataManager->GetOriginalsController().RestoreOriginal(
                    m_pDataManager->GetEntryForPath(target));
            });
    }

    m_forEver = m_request.deleteForEver;
    const bool leavesLater = moves && IsContained(*entry);
    CCompanions companions(related, entry->GetPath(), target,
        moves && !leavesLater ? CCompanions::Going::Moved : CCompanions::Going::Copied);
    if (const Step step = TransferFile(entry, target, ifThere, companions); step != Step::Done)
        return step;
    if (leavesLater) {
        m_leaving.Add(entry);
        for (const CCompanions::Companion& file : companions.GetFiles())
            if (!file.isShared || !IsNeededWithout(m_leaving, file.path))
                m_leaving.Add(file.entry);
    }
    if (isBare && entry->IsImage() && !entry->IsLink())
        return Try([&] { return ForgetEdits(*m_pDataManager->GetEntryForPath(target)); });
    return FinishCompanions(companions);
}

CFileOpEngine::Step CFileOpEngine::FinishCompanions(CCompanions& companions)
{
    for (const CCompanions::Companion& file : companions.GetFiles()) {
        const bool leaves = companions.Leaves(file);
        file.entry->Exists(true);
        const Step step = leaves ? Try([&] { return companions.LeaveOldPlace(file); }) : Step::Done;
        if ((m_related[file.entry] = step) == Step::Stop)
            return step;
        if (NoteArrival(file.entry, file.target, leaves && step == Step::Done, !file.isPlaced) == Step::Stop)
            return Step::Stop;
    }
    return Step::Done;
}

// Whole, where that can be done.
bool CFileOpEngine::MoveFolder(const DirEntryRefCountPtr& entry, const QString& target)
{
    const CPictureTurn turn(entry);
    if (!orv::RenameFile(entry->GetPath(), target))
        return false;
    FollowWithEntry(entry, target);
    return true;
}

bool CFileOpEngine::WasDeleted(const IDirEntry& entry) const
{
    const auto info = orv::GetFileInfo(entry.GetPath());
    const QString folder = orv::GetParentPath(entry.GetPath());
    return !info && info.error().code == ENOENT && orv::FileExists(folder) && !m_drives.HasLost(folder);
}

CFileOpEngine::Step CFileOpEngine::TransferFolder(const DirEntryRefCountPtr& entry, const QString& target)
{
    const bool moves = m_request.m_kind == FileOpKind::Move;
    const bool isNew = !orv::FileExists(target);
    if (moves && isNew && MoveFolder(entry, target)) {
        m_request.m_removed.Add(entry);
        if (!m_request.keepExclusion && entry->IsExcluded())
            entry->SetExclusionState(false);
        m_request.m_created.Add(entry);
        return Step::Done;
    }

    // To another volume, or into a folder that is there: file by file.
    m_drives.Note(entry->GetPath());
    const auto info = orv::GetFileInfo(entry->GetPath());
    const orv::CFolderProperties properties(entry->GetPath());
    CDirRefTable children;
    Step step = Try([&]() -> orv::Result<> {
        children.RemoveAll();
        if (QString error; !entry->EnumerateChildren(children, {}, &error))
            return tl::unexpected(orv::Error{error.toStdString()});
        if (moves && !IsContained(*entry))
            if (auto kept = KeepWorkOnLost(entry); !kept) // while their sidecars are still here
                return kept;
        return orv::CreateFolders(target);
    });
    if (step != Step::Done)
        return step;
    if (isNew) {
        properties.GiveRightsTo(target);
        const DirEntryRefCountPtr folder = m_pDataManager->GetEntryForPath(target);
        folder->Exists(true);
        if (const auto parent = entry->GetParent();
            m_request.keepExclusion && entry->IsExcluded() && !parent->IsExcluded())
            folder->SetExclusionState(true);
        else if (!entry->IsExcluded() && folder->IsExcluded() && !folder->GetParent()->IsExcluded())
            folder->SetExclusionState(false); // a backup that a person has included
        if (const FolderSortOrder order = entry->GetFolderSortOrder(); order.column >= 0)
            folder->SetFolderSortOrder(order);
        if (step = CopyRecord(entry, folder); step != Step::Done) {
            if (orv::DeleteEmptyFolder(target))
                m_pDataManager->RemoveEntry(folder, true);
            return step;
        }
        m_request.m_created.Add(folder);
    }
    m_context.count += children.GetCount();
    bool hasLeft = false, hasStayed = false;
    for (Waiting waiting = PutInOrder(children); const DirEntryRefCountPtr child = TakeNext(waiting, target);) {
        ++m_context.index;
        if (m_related.contains(child))
            continue;
        if (!child->Exists(true) && WasDeleted(*child))
            continue;
        m_context.entry = child;
        if (!Report(0, 0))
            return Stop(FileOpResult::Cancelled);
        const Step done = CopyOrMove(child, target);
        if (done == Step::Stop)
            return done;
        (done == Step::Done ? hasLeft : hasStayed) = true;
    }
    if (isNew)
        properties.GiveDateTo(target);
    if (moves && IsContained(*entry)) {
        if (std::ranges::all_of(children, [&](const auto& child) { return m_leaving.Find(child) >= 0; }))
            m_leaving.Add(entry);
    } else if (moves && !(info && info->isMountPoint)  // which looks empty when its card is away
        && orv::DeleteEmptyFolder(entry->GetPath())) { // it stays while something skipped is in it
        m_links.Follow(entry, target);
        m_request.m_removed.Add(entry);
        m_pDataManager->RemoveEntry(entry, true);
    }
    return hasStayed && !hasLeft ? Step::Skipped : Step::Done;
}

// One that leads out of what is copied must still lead there afterwards.
orv::Result<> CFileOpEngine::CopyLink(const QString& link, const QString& target) const
{
    const auto named = orv::ReadLink(link);
    if (!named)
        return tl::unexpected(named.error());
    const bool goesAlong = std::ranges::any_of(m_request.m_items, [&](const DirEntryRefCountPtr& item) {
        const QString folder = orv::GetParentPath(item->GetPath());
        const QString path = orv::PathCombine(orv::GetRealPath(folder).value_or(folder), item->GetName());
        return path == *named || orv::IsBelowFolder(*named, path);
    });
    return goesAlong ? orv::CopyLink(link, target) : orv::CreateLink(*named, target);
}

// What has the name goes at the last moment: a full disk or a cancelled copy leaves it where it is.
orv::Result<> CFileOpEngine::CopyContents(
    const IDirEntry& entry, const QString& target, orv::IfThere ifThere, const Prepare& prepare)
{
    const auto source = orv::GetFileInfo(entry.GetPath());
    if (!source)
        return tl::unexpected(source.error());
    if (source->isLink) {
        const auto prepared = prepare();
        return prepared ? CopyLink(entry.GetPath(), target) : prepared;
    }
    if (source->kind != orv::FileKind::File)
        return Refuse(ENOTSUP); // a pipe or a device has no end
    return orv::CopyFile(
        entry.GetPath(), target, ifThere, [&](uint64_t done) { return Report(done, source->size); }, prepare);
}

orv::Result<> CFileOpEngine::MoveContents(
    const IDirEntry& entry, const QString& target, orv::IfThere ifThere, const Prepare& prepare)
{
    const QString path = entry.GetPath();
    const auto from = orv::GetFileInfo(orv::GetParentPath(path)), to = orv::GetFileInfo(orv::GetParentPath(target));
    if (!orv::FileExists(path) || !from || !to)
        return Refuse(ENOENT);
    if (!orv::IsFolderWritable(orv::GetParentPath(path)))
        return Refuse(errno);
    if (from->device == to->device && !entry.IsLink()) {
        if (auto prepared = prepare(); !prepared)
            return prepared;
        if (auto renamed = orv::RenameFile(path, target); renamed || renamed.error().code != EXDEV)
            return renamed;
    }
    // Another program may save it while it is copied, and what it saved is all that there is of that.
    bool isCut = false;
    for (int attempt = 0; attempt < 3; ++attempt) {
        const auto before = orv::GetFileInfo(path);
        if (auto copied = attempt == 0
                ? CopyContents(entry, target, ifThere, prepare)
                : CopyContents(entry, target, orv::IfThere::Replace, [] { return orv::Result<>(); });
            !copied)
            return copied;
        if (HasLostTarget())
            return Refuse(ENODEV);
        const auto now = orv::GetFileInfo(path), copy = orv::GetFileInfo(target);
        const bool isUnchanged = before && now && now->IsSameFile(*before) && now->size == before->size
            && now->modified == before->modified;
        isCut = isUnchanged && copy && !now->isLink && copy->size < now->size; // some disks end files early
        if (isUnchanged && copy && !isCut)
            return orv::DeleteFile(path);
    }
    static_cast<void>(orv::DeleteFile(target));
    return isCut ? orv::Failure(orv::Str(120162, "It couldn't be read to its end").toStdString()) : Refuse(EBUSY);
}

orv::Result<> CFileOpEngine::MakeRoom(const DirEntryRefCountPtr& old)
{
    old->Exists(true);
    if (old->IsFolder() && !old->IsLink())
        return Refuse(EISDIR);
    m_discarded = Discard(old);
    return m_discarded == Step::Done ? orv::Result<>() : Refuse(ECANCELED);
}

CFileOpEngine::Step CFileOpEngine::TransferFile(
    const DirEntryRefCountPtr& entry, const QString& target, orv::IfThere ifThere, CCompanions& companions)
{
    const bool moves = m_request.m_kind == FileOpKind::Move && !IsContained(*entry);
    const DirEntryRefCountPtr old = m_pDataManager->GetEntryForPath(target);
    const bool existed = old->Exists(true);
    // A picture that others took away comes back: what was said about it has waited here.
    const bool comesBack = !existed && old->IsMetadataPending(LoadMode::Catalog)
        && !entry->IsMetadataPending(LoadMode::Catalog)
        && old->GetFileSize(LoadMode::Catalog) == entry->GetFileSize(LoadMode::Catalog);
    const Prepare prepare = [&]() -> orv::Result<> {
        if (ifThere == orv::IfThere::Replace && orv::FileExists(target)) {
            std::vector<RelatedFile> leftovers = FindRelatedFiles(*old); // they would describe the new one wrongly
            std::erase_if(leftovers, [&](const RelatedFile& file) { return m_related.contains(file.entry); });
            if (auto made = MakeRoom(old); !made)
                return made;
            if ((m_discarded = DeleteRelated(leftovers)) != Step::Done)
                return Refuse(ECANCELED);
        }
        return companions.GoAhead(
            [this](const QString& path) { return MakeRoom(m_pDataManager->GetEntryForPath(path)); });
    };
    m_discarded = Step::Done;
    const Step step = Try([&] {
        auto outcome
            = moves ? MoveContents(*entry, target, ifThere, prepare) : CopyContents(*entry, target, ifThere, prepare);
        return m_discarded == Step::Done ? outcome : orv::Result<>(); // the person has been asked already
    });
    if (step != Step::Done || m_discarded != Step::Done)
        return step == Step::Done ? m_discarded : step;
    const Step noted = NoteArrival(entry, target, moves, existed, comesBack);
    if (noted == Step::Done || existed || !orv::DeleteFile(target)) // else it would lie here and in the private folder
        companions.OnPictureArrived();
    return noted;
}

CFileOpEngine::Step CFileOpEngine::NoteArrival(
    const DirEntryRefCountPtr& entry, const QString& target, bool moved, bool existed, bool comesBack)
{
    const DirEntryRefCountPtr old = m_pDataManager->GetEntryForPath(target);
    if (!existed && !comesBack)
        SetApartFromLost(old);
    m_pDataManager->RemoveEntry(old, existed); // what was said about another picture isn't about this one
    m_request.m_superseded.Add(old);
    if (moved) {
        m_request.m_removed.Add(entry); // from where it was
        if (comesBack) {
            m_links.Follow(entry, target);
            m_pDataManager->RemoveEntry(entry, true);
        } else {
            FollowWithEntry(entry, target);
        }
    }
    const DirEntryRefCountPtr now = m_pDataManager->GetEntryForPath(target);
    now->Exists(true);
    Step step = Step::Done;
    if (!moved && !comesBack) {
        step = CopyRecord(entry, now);
        if (const auto& tell = BrowseHost().OnPictureCopied)
            tell(entry, now);
    }
    if (step == Step::Done || existed)
        (existed ? m_request.m_replaced : m_request.m_created).Add(now);
    return step;
}

// Whoever sees the file at its new place before the entry is there gets another one, and would list it twice.
void CFileOpEngine::FollowWithEntry(const DirEntryRefCountPtr& entry, const QString& target)
{
    const DirEntryRefCountPtr other = m_pDataManager->GetEntryForPath(target);
    other->Exists(true); // or the window would ask the disk what it is
    m_request.m_superseded.Add(other);
    m_pDataManager->EntryRenamed(entry, target);
}

CFileOpEngine::Step CFileOpEngine::CopyRecord(const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& copy)
{
    if (!m_request.copyCatalogData && m_request.m_kind != FileOpKind::Move)
        return Step::Done;
    if (m_pDataManager->GetDatabase() && !source->IsLink() && !copy->IsExcluded()
        && CPrivateFolderRoot::IsPrivate(*source))
        return BringWorkBack(source, copy);
    while (::CopyRecord(*source, copy) == RecordCopy::Refused)
        if (const FileOpAnswer answer = Ask(State::LacksWords); answer != FileOpAnswer::Retry)
            return answer == FileOpAnswer::Continue ? Step::Done
                : answer == FileOpAnswer::Skip      ? Step::Skipped
                                                    : Stop(FileOpResult::Cancelled);
    return Step::Done;
}
