// How the engine copies and moves.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/SpecialFolders.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFileOpEngine.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QScopedValueRollback>

#include <cerrno>

using State = FileOpContext::State;

namespace {

bool IsSameFileOnDisk(const QString& a, const QString& b)
{
    const auto first = orv::GetFileInfo(a), second = orv::GetFileInfo(b);
    return first && second && first->IsSameFile(*second);
}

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

} // namespace

// Done: the name is free now, or what has it may be replaced.
CFileOpEngine::Step CFileOpEngine::AskForName(const QString& folder, QString& name, orv::IfThere& ifThere)
{
    while (orv::FileExists(orv::PathCombine(folder, name))) {
        m_context.name = name;
        m_context.targetPath = orv::PathCombine(folder, name);
        switch (Ask(State::Exists)) {
        case FileOpAnswer::Cancel:
            return Stop(FileOpResult::Cancelled);
        case FileOpAnswer::Rename:
            if (!IsGoodName(m_context.name))
                return Stop(FileOpResult::BadName);
            name = m_context.name;
            break;
        case FileOpAnswer::Replace:
            ifThere = orv::IfThere::Replace;
            return Step::Done;
        default:
            return Step::Skipped;
        }
    }
    return Step::Done;
}

CFileOpEngine::Step CFileOpEngine::CopyOrMove(const DirEntryRefCountPtr& entry, const QString& folder, QString name)
{
    if (name == entry->GetName() && IsSameFileOnDisk(folder, orv::GetParentPath(entry->GetPath()))) {
        if (m_request.m_kind == FileOpKind::Move)
            return Step::Skipped; // it is there already
        name = MakeFreeName(*entry, folder, name, true);
    }
    if (entry->IsFolder() && !entry->IsLink())
        return TransferFolder(entry, orv::PathCombine(folder, name));

    const bool isBare = m_request.m_kind == FileOpKind::Copy && !m_request.keepMetadata;
    const std::vector<RelatedFile> related = isBare ? std::vector<RelatedFile>() : FindRelatedFiles(*entry);
    for (const RelatedFile& file : related)
        m_related[file.entry] = Step::Skipped; // unless the picture goes
    auto ifThere = orv::IfThere::Fail;
    if (const Step step = AskForName(folder, name, ifThere); step != Step::Done)
        return step;

    const QString target = orv::PathCombine(folder, name);
    std::vector<RelatedFile> leftovers; // of the replaced picture: they would describe the new one wrongly
    if (ifThere == orv::IfThere::Replace) {
        if (IsSameFileOnDisk(entry->GetPath(), target))
            return Step::Skipped; // replacing a file by itself would lose it
        const DirEntryRefCountPtr old = m_pDataManager->GetEntryForPath(target);
        if (entry->GetPath() == COriginalsController::GetOriginalPath(target))
            return Try([&] { return m_pDataManager->GetOriginalsController().RestoreOriginal(old); });
        old->Exists(true);
        leftovers = FindRelatedFiles(*old);
    }

    m_forEver = m_request.deleteForEver;
    if (const Step step = TransferFile(entry, target, ifThere); step != Step::Done)
        return step;
    std::erase_if(leftovers, [&](const RelatedFile& file) { return m_related.contains(file.entry); });
    if (DeleteRelated(leftovers) == Step::Stop)
        return Step::Stop;
    if (isBare && entry->IsImage() && !entry->IsLink())
        return Try([&] { return ForgetEdits(*m_pDataManager->GetEntryForPath(target)); });
    return CopyOrMoveRelated(related, *entry, folder, name);
}

CFileOpEngine::Step CFileOpEngine::CopyOrMoveRelated(
    const std::vector<RelatedFile>& related, const IDirEntry& picture, const QString& folder, const QString& name)
{
    const QScopedValueRollback finishing(m_isFinishing, true);
    for (const RelatedFile& file : related) {
        QString into = folder;
        if (file.relation != Relation::Beside) {
            const QString special
                = file.relation == Relation::Original ? GetOriginalsFolderName() : GetDevelopedFolderName();
            into = orv::PathCombine(folder, special);
            if (const auto made = orv::CreateFolders(into); !made)
                return Stop(made.error());
        }
        const QString newName = GetRelatedNewName(file, picture, name);
        const QString target = orv::PathCombine(into, newName.isEmpty() ? file.entry->GetName() : newName);
        if (IsSameFileOnDisk(file.entry->GetPath(), target))
            continue;
        file.entry->Exists(true);
        if ((m_related[file.entry] = TransferFile(file.entry, target, orv::IfThere::Replace)) == Step::Stop)
            return Step::Stop;
    }
    return Step::Done;
}

CFileOpEngine::Step CFileOpEngine::TransferFolder(const DirEntryRefCountPtr& entry, const QString& target)
{
    const bool moves = m_request.m_kind == FileOpKind::Move;
    const bool isNew = !orv::FileExists(target);
    if (moves && isNew && orv::RenameFile(entry->GetPath(), target)) {
        m_request.m_removed.Add(entry);
        FollowWithEntry(entry, target);
        if (!m_request.keepExclusion && entry->IsExcluded())
            entry->SetExclusionState(false);
        m_request.m_created.Add(entry);
        return Step::Done;
    }

    // To another volume, or into a folder that is there: file by file.
    CDirRefTable children;
    Step step = Try([&]() -> orv::Result<> {
        children.RemoveAll();
        if (QString error; !entry->EnumerateChildren(children, {}, &error))
            return tl::unexpected(orv::Error{error.toStdString()});
        return orv::CreateFolders(target);
    });
    if (step != Step::Done)
        return step;
    if (isNew) {
        const DirEntryRefCountPtr folder = m_pDataManager->GetEntryForPath(target);
        folder->Exists(true);
        m_request.m_created.Add(folder);
        if (const auto parent = entry->GetParent();
            m_request.keepExclusion && entry->IsExcluded() && !parent->IsExcluded())
            folder->SetExclusionState(true);
        if (const FolderSortOrder order = entry->GetFolderSortOrder(); order.column >= 0)
            folder->SetFolderSortOrder(order);
        CopyRecord(entry, folder);
    }
    m_context.count += children.GetCount();
    for (const DirEntryRefCountPtr& child : PutPicturesFirst(children)) {
        ++m_context.index;
        if (m_related.contains(child) || !child->Exists(true))
            continue;
        m_context.entry = child;
        if (!Report(0, 0))
            return Stop(FileOpResult::Cancelled);
        if (CopyOrMove(child, target, child->GetName()) == Step::Stop)
            return Step::Stop;
    }
    if (moves && orv::DeleteEmptyFolder(entry->GetPath())) { // it stays while something skipped is in it
        m_request.m_removed.Add(entry);
        m_pDataManager->RemoveEntry(entry, true);
    }
    return Step::Done;
}

// What has the name goes at the last moment: a full disk or a cancelled copy leaves it where it is.
orv::Result<> CFileOpEngine::CopyContents(const IDirEntry& entry, const QString& target, const MakeRoom& makeRoom)
{
    const auto source = orv::GetFileInfo(entry.GetPath()), old = orv::GetFileInfo(target);
    if (!source)
        return tl::unexpected(source.error());
    if (!source->isLink && source->kind != orv::FileKind::File)
        return Refuse(ENOTSUP);                                                 // a pipe or a device has no end
    const bool beforehand = makeRoom && old && (source->isLink || old->isLink); // nothing is written through a link
    if (beforehand)
        if (auto made = makeRoom(); !made)
            return made;
    if (source->isLink)
        return orv::CopyLink(entry.GetPath(), target);
    const bool replaces = makeRoom && old && !beforehand;
    return orv::CopyFile(
        entry.GetPath(), target, replaces ? orv::IfThere::Replace : orv::IfThere::Fail,
        [&](uint64_t done) { return Report(done, source->size); }, replaces ? makeRoom : MakeRoom());
}

orv::Result<> CFileOpEngine::MoveContents(const IDirEntry& entry, const QString& target, const MakeRoom& makeRoom)
{
    const QString path = entry.GetPath();
    const auto from = orv::GetFileInfo(orv::GetParentPath(path)), to = orv::GetFileInfo(orv::GetParentPath(target));
    if (!orv::FileExists(path) || !from || !to)
        return Refuse(ENOENT);
    if (!orv::IsFolderWritable(orv::GetParentPath(path)))
        return Refuse(errno);
    if (from->device == to->device) {
        if (makeRoom && orv::FileExists(target))
            if (auto made = makeRoom(); !made)
                return made;
        if (auto renamed = orv::RenameFile(path, target); renamed || renamed.error().code != EXDEV)
            return renamed;
    }
    if (auto copied = CopyContents(entry, target, makeRoom); !copied)
        return copied;
    return orv::DeleteFile(path);
}

CFileOpEngine::Step CFileOpEngine::TransferFile(
    const DirEntryRefCountPtr& entry, const QString& target, orv::IfThere ifThere)
{
    const bool moves = m_request.m_kind == FileOpKind::Move;
    const DirEntryRefCountPtr old = m_pDataManager->GetEntryForPath(target);
    const bool existed = old->Exists(true);
    // A picture that others took away comes back: what was said about it has waited here.
    const bool comesBack = !existed && old->IsMetadataPending(LoadMode::Catalog)
        && !entry->IsMetadataPending(LoadMode::Catalog)
        && old->GetFileSize(LoadMode::Catalog) == entry->GetFileSize(LoadMode::Catalog);
    Step discarded = Step::Done;
    const MakeRoom makeRoom = [&] {
        if (old->IsFolder() && !old->IsLink())
            return Refuse(EISDIR);
        discarded = Discard(old);
        return discarded == Step::Done ? orv::Result<>() : Refuse(ECANCELED);
    };
    const Step step = Try([&] {
        const MakeRoom allowed = ifThere == orv::IfThere::Replace ? makeRoom : MakeRoom();
        auto outcome = moves ? MoveContents(*entry, target, allowed) : CopyContents(*entry, target, allowed);
        return discarded == Step::Done ? outcome : orv::Result<>(); // the person has been asked already
    });
    if (step != Step::Done || discarded != Step::Done)
        return step == Step::Done ? discarded : step;

    m_pDataManager->RemoveEntry(old, !comesBack); // what was said about another picture isn't about this one
    m_request.m_superseded.Add(old);
    if (moves) {
        m_request.m_removed.Add(entry); // from where it was
        if (comesBack)
            m_pDataManager->RemoveEntry(entry, true);
        else
            FollowWithEntry(entry, target);
    }
    const DirEntryRefCountPtr now = m_pDataManager->GetEntryForPath(target);
    now->Exists(true);
    if (!moves && !comesBack)
        CopyRecord(entry, now);
    (existed ? m_request.m_replaced : m_request.m_created).Add(now);
    return Step::Done;
}

// Whoever sees the file at its new place before the entry is there gets another one, and would list it twice.
void CFileOpEngine::FollowWithEntry(const DirEntryRefCountPtr& entry, const QString& target)
{
    const DirEntryRefCountPtr other = m_pDataManager->GetEntryForPath(target);
    other->Exists(true); // or the window would ask the disk what it is
    m_request.m_superseded.Add(other);
    m_pDataManager->EntryRenamed(entry, target);
}

void CFileOpEngine::CopyRecord(const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& copy)
{
    CDatabaseAccess* const database = m_pDataManager->GetDatabase();
    const bool isWanted = m_request.copyCatalogData || m_request.m_kind == FileOpKind::Move;
    if (!database || !isWanted || source->IsLink() || copy->IsExcluded())
        return;
    const int64_t assetID = source->GetAssetID(LoadMode::Catalog);
    const int64_t folderID = assetID ? copy->GetFolderID(true) : 0;
    if (folderID == 0)
        return;
    CDBAssetRec record;
    bool faceThumbnailMissing = false;
    if (database->Insist(
            CDatabaseRequestManager::CopyAsset, assetID, folderID, copy->GetName(), true, record, faceThumbnailMissing)
        == CatalogResult::Done)
        copy->MergeRecord(record);
    else
        qWarning("a copy didn't get what the catalog knows of its picture");
}
