// How the engine changes folders that aren't the system's: archives, the private folder, devices.
//
// Everything is gathered and asked first, then done in one go: an archive is written anew for each change.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CVirtualFolder.h"
#include "Common/Catalog/Model/CFileOpEngine.h"
#include "Common/Platform/CVerifiedCopy.h"
#include "Common/Utils/PathUtils.h"

#include <cerrno>

using namespace Qt::StringLiterals;
using State = FileOpContext::State;
using Change = orv::ContainedChange;

namespace {

std::shared_ptr<CVirtualFolder> ContainerOf(const DirEntryRefCountPtr& folder)
{
    auto content = folder ? folder->GetFolder() : nullptr;
    return content && !content->IsFileSystem() ? content : nullptr;
}

// The archive, or the top of the device: what is changed as a whole.
DirEntryRefCountPtr TopOf(DirEntryRefCountPtr folder)
{
    while (!folder->IsArchive() && ContainerOf(folder->GetParent()))
        folder = folder->GetParent();
    return folder;
}

QString NameBelow(const DirEntryRefCountPtr& top, const QString& path)
{
    return path.mid(top->GetPath().size() + 1);
}

orv::Result<orv::ContentHash> HashFile(const QString& path)
{
    const auto file = orv::OpenFile(path);
    if (!file)
        return tl::unexpected(file.error());
    orv::CContentHasher hasher;
    for (QByteArray block = (*file)->read(1 << 20); !block.isEmpty(); block = (*file)->read(1 << 20))
        hasher.Add(block);
    return hasher.Get();
}

} // namespace

bool CFileOpEngine::IsContained(const IDirEntry& entry)
{
    return ContainerOf(entry.GetParent()) != nullptr;
}

CFileOpEngine::Step CFileOpEngine::ChangeContainer(
    const DirEntryRefCountPtr& folder, const std::vector<Change>& changes)
{
    return Try([&] {
        return ContainerOf(folder)->ChangeChildren(
            *folder, changes, [this](uint64_t done, uint64_t total) { return Report(done, total); });
    });
}

// ---- into a container

// Adds what the entry is to the changes. Stop: m_result says why.
CFileOpEngine::Step CFileOpEngine::Gather(const DirEntryRefCountPtr& entry, QString name, Gathered& gathered)
{
    m_context.entry = entry;
    if (!Report(0, 0))
        return Stop(FileOpResult::Cancelled);
    const DirEntryRefCountPtr& folder = m_request.targetFolder;
    const auto targetOf = [&](const QString& below) { return folder->GetFolder()->GetChildPath(*folder, below); };
    const bool isFolder = entry->IsFolder() && !entry->IsLink(); // a link may lead up again
    const auto isTaken
        = [&](const QString& below) { return gathered.names.contains(below) || orv::FileExists(targetOf(below)); };
    if (isFolder) {
        if (!isTaken(name))
            gathered.changes.push_back({Change::Kind::AddFolder, name});
        CDirRefTable children;
        const Step step = Try([&]() -> orv::Result<> {
            children.RemoveAll();
            QString error;
            return entry->EnumerateChildren(children, {}, &error) ? orv::Result<>() : orv::Failure(error.toStdString());
        });
        if (step != Step::Done)
            return step;
        gathered.names.insert(name);
        m_context.count += children.GetCount();
        for (const DirEntryRefCountPtr& child : children) {
            ++m_context.index;
            if (child->IsFolder() && !m_request.withSubfolders)
                continue;
            if (const Step done = Gather(child, orv::PathCombine(name, child->GetName()), gathered); done == Step::Stop)
                return done;
        }
        return Step::Done;
    }
    if (!entry->Exists(true))
        return Step::Skipped;
    while (isTaken(name)) {
        m_context.name = orv::GetFileNamePart(name);
        m_context.targetPath = targetOf(name);
        const FileOpAnswer answer = Ask(State::Exists);
        if (answer == FileOpAnswer::Cancel)
            return Stop(FileOpResult::Cancelled);
        if (answer == FileOpAnswer::Replace && !gathered.names.contains(name))
            break;
        if (answer != FileOpAnswer::KeepBoth && answer != FileOpAnswer::Rename)
            return Step::Skipped;
        const QString above = orv::GetParentPath(name);
        const auto inFolder = [&](const QString& one) { return above.isEmpty() ? one : orv::PathCombine(above, one); };
        if (answer == FileOpAnswer::Rename && !IsGoodName(m_context.name))
            return Stop(FileOpResult::BadName);
        name = answer == FileOpAnswer::Rename
            ? inFolder(m_context.name)
            : orv::MakeUniqueName(name, u'_', [&](const QString& one) { return !isTaken(one); });
    }
    gathered.names.insert(name);
    gathered.changes.push_back({Change::Kind::Add, name, entry->GetPath()});
    gathered.files.push_back({entry, name});
    return Step::Done;
}

FileOpResult CFileOpEngine::PutIntoContainer()
{
    const DirEntryRefCountPtr& folder = m_request.targetFolder;
    const bool moves = m_request.m_kind == FileOpKind::Move;
    Gathered gathered;
    CDirRefTable tops;
    for (const DirEntryRefCountPtr& entry : PutPicturesFirst(m_request.m_items)) {
        if (entry->GetParent() == folder && moves)
            continue; // it is there already
        const QString name = HasOneItem() && !m_request.newName.isEmpty() ? m_request.newName : entry->GetName();
        const size_t before = gathered.files.size();
        const Step step = m_related.contains(entry) ? Step::Skipped : Gather(entry, name, gathered);
        if (step == Step::Stop)
            return m_result;
        if (step == Step::Skipped)
            continue;
        tops.Add(entry);
        if (entry->IsFolder() || (!moves && !m_request.keepMetadata) || gathered.files.size() == before)
            continue;
        const std::vector<RelatedFile> related = FindRelatedFiles(*entry);
        const QString stem = u"/"_s; // their names hang on that of the picture, wherever it lies
        const CCompanions companions(
            related, entry->GetPath(), stem + gathered.files[before].name, CCompanions::Going::Copied);
        for (const CCompanions::Companion& file : companions.GetFiles()) {
            const QString below = file.target.mid(stem.size());
            if (!gathered.names.contains(below)) {
                gathered.names.insert(below);
                gathered.changes.push_back({Change::Kind::Add, below, file.path});
                if (!file.isShared)
                    gathered.files.push_back({file.entry, below});
            }
            m_related[file.entry] = Step::Done;
        }
    }
    if (gathered.changes.empty())
        return FileOpResult::Done;
    m_context.index = m_context.count = 1;
    if (const Step step = ChangeContainer(folder, gathered.changes); step != Step::Done)
        return step == Step::Stop ? m_result : FileOpResult::Done;

    for (const DirEntryRefCountPtr& top : tops)
        m_request.m_processed.Add(top);
    const auto content = folder->GetFolder();
    for (Gathered::File& file : gathered.files) {
        file.target = content->GetChildPath(*folder, file.name);
        if (const DirEntryRefCountPtr now = m_pDataManager->GetEntryForPath(file.target); now && now->Exists(true))
            CopyRecord(file.entry, now);
    }
    CDirRefTable listed; // new folders are told as such, not with all that is in them
    folder->EnumerateChildren(listed);
    for (const DirEntryRefCountPtr& child : listed)
        if (gathered.names.contains(child->GetName()))
            m_request.m_created.Add(child);
    return moves ? LeaveAfterMove(tops, gathered) : FileOpResult::Done;
}

// What was moved into an archive is read back before its file goes.
FileOpResult CFileOpEngine::LeaveAfterMove(const CDirRefTable& tops, const Gathered& gathered)
{
    CDirRefTable contained;
    for (const auto& [entry, name, target] : gathered.files) {
        m_context.entry = entry;
        const Step step = Try([&, path = entry->GetPath(), where = target]() -> orv::Result<> {
            const auto before = HashFile(path), after = HashFile(where);
            if (!before || !after)
                return tl::unexpected((before ? after : before).error());
            if (*before != *after)
                return orv::Failure("the copy differs from the file", EBADMSG);
            return IsContained(*entry) || entry->IsLink() ? orv::Result<>() : orv::DeleteFile(path);
        });
        if (step == Step::Stop)
            return m_result;
        if (step == Step::Skipped)
            continue;
        if (IsContained(*entry)) {
            contained.Add(entry);
        } else if (!entry->IsLink()) {
            m_request.m_removed.Add(entry);
            m_pDataManager->RemoveEntry(entry, true);
        }
    }
    for (const DirEntryRefCountPtr& top : tops)
        if (top->IsFolder() && !top->IsLink() && !IsContained(*top) && DeleteEmptyTree(top->GetPath())) {
            m_request.m_removed.Add(top);
            m_pDataManager->RemoveEntry(top, true);
        }
    return contained.IsEmpty() ? FileOpResult::Done : RemoveFromContainers(contained);
}

// Folders in which something has stayed stay, too.
bool CFileOpEngine::DeleteEmptyTree(const QString& folder)
{
    QStringList below;
    for (orv::CFolderReader reader(folder); reader.Next();)
        if (reader.Kind() == orv::FileKind::Folder && !reader.IsLink())
            below.append(orv::PathCombine(folder, reader.Name()));
    for (const QString& one : below)
        DeleteEmptyTree(one);
    return bool(orv::DeleteEmptyFolder(folder));
}

// ---- out of containers, and within one

FileOpResult CFileOpEngine::RemoveFromContainers(const CDirRefTable& entries)
{
    std::unordered_map<DirEntryRefCountPtr, std::pair<std::vector<Change>, CDirRefTable>> byTop;
    for (const DirEntryRefCountPtr& entry : entries) {
        const DirEntryRefCountPtr top = TopOf(entry->GetParent());
        auto& [changes, gone] = byTop[top];
        changes.push_back({Change::Kind::Remove, NameBelow(top, entry->GetPath())});
        gone.Add(entry);
    }
    for (const auto& [top, work] : byTop) {
        m_context.entry = work.second[0];
        const Step step = ChangeContainer(top, work.first);
        if (step == Step::Stop)
            return m_result;
        if (step == Step::Skipped)
            continue;
        for (const DirEntryRefCountPtr& entry : work.second) {
            m_request.m_removed.Add(entry);
            m_pDataManager->RemoveEntry(entry, true);
        }
    }
    return FileOpResult::Done;
}

// There is no trash for them: the person has to know.
FileOpResult CFileOpEngine::DeleteContained(const CDirRefTable& entries)
{
    m_context.entry = entries[0];
    if (!m_request.deleteForEver)
        switch (Ask(State::NoTrash)) {
        case FileOpAnswer::Replace:
            break;
        case FileOpAnswer::Skip:
            return FileOpResult::Done;
        default:
            return FileOpResult::Cancelled;
        }
    CDirRefTable all = entries;
    for (const DirEntryRefCountPtr& entry : entries)
        for (const RelatedFile& file : FindRelatedFiles(*entry))
            if (!file.isShared && all.Find(file.entry) < 0)
                all.Add(file.entry);
    const FileOpResult result = RemoveFromContainers(all);
    for (const DirEntryRefCountPtr& entry : entries)
        if (m_request.m_removed.Find(entry) >= 0)
            m_request.m_processed.Add(entry);
    return result;
}

CFileOpEngine::Step CFileOpEngine::RenameContained(const DirEntryRefCountPtr& entry)
{
    const DirEntryRefCountPtr top = TopOf(entry->GetParent());
    const QString oldPath = entry->GetPath(),
                  newPath = orv::PathCombine(orv::GetParentPath(oldPath), m_request.newName);
    const std::vector<RelatedFile> related = FindRelatedFiles(*entry);
    const CCompanions companions(related, oldPath, newPath, CCompanions::Going::Moved);
    std::vector<Change> changes{{Change::Kind::Rename, NameBelow(top, oldPath), {}, NameBelow(top, newPath)}};
    for (const CCompanions::Companion& file : companions.GetFiles())
        if (!file.isShared && !orv::FileExists(file.target))
            changes.push_back({Change::Kind::Rename, NameBelow(top, file.path), {}, NameBelow(top, file.target)});
    if (const Step step = ChangeContainer(top, changes); step != Step::Done)
        return step;
    m_pDataManager->EntryRenamed(entry, newPath);
    for (const CCompanions::Companion& file : companions.GetFiles())
        if (!file.isShared)
            m_pDataManager->EntryRenamed(file.entry, file.target);
    return Step::Done;
}
