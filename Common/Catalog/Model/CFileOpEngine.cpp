#include "Common/Catalog/Model/CFileOpEngine.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Folders/SpecialFolders.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <cerrno>
#include <cstring>

using namespace Qt::StringLiterals;
using State = FileOpContext::State;

namespace {

constexpr size_t LongestName = 255; // bytes, on every file system of ours

QString ToSentence(const orv::Error& error)
{
    return error.code > 0 ? QString::fromLocal8Bit(std::strerror(error.code)) : QString::fromStdString(error.message);
}

bool IsGoodName(const QString& name)
{
    return !name.isEmpty() && name != u"." && name != u".." && !name.contains(u'/')
        && orv::ToFileBytes(name).size() <= LongestName;
}

std::pair<QString, QString> SplitName(const IDirEntry& entry, const QString& name)
{
    const QString extension = entry.IsFolder() ? QString() : orv::GetExtension(name);
    return extension.isEmpty() ? std::pair(name, extension)
                               : std::pair(name.chopped(extension.size() + 1), u'.' + extension);
}

// "photo - copy.jpg", "photo - copy (2).jpg"
QString MakeCopyName(const IDirEntry& entry, const QString& folder, const QString& name)
{
    const auto [base, extension] = SplitName(entry, name);
    QString copy = base + orv::Str(18097) + extension;
    for (int n = 2; orv::FileExists(orv::PathCombine(folder, copy)); ++n)
        copy = orv::Str(18098).arg(base).arg(n) + extension;
    return copy;
}

// "photo (2).jpg"
QString MakeFreeName(const IDirEntry& entry, const QString& folder, const QString& name)
{
    const auto [base, extension] = SplitName(entry, name);
    QString free = name;
    for (int n = 2; orv::FileExists(orv::PathCombine(folder, free)); ++n)
        free = u"%1 (%2)%3"_s.arg(base).arg(n).arg(extension);
    return free;
}

bool IsSameFileOnDisk(const QString& a, const QString& b)
{
    const auto first = orv::GetFileInfo(a), second = orv::GetFileInfo(b);
    return first && second && first->IsSameFile(*second);
}

} // namespace

CFileOpEngine::CFileOpEngine(CFileOpRequest& request)
    : m_request(request)
    , m_pDataManager(request.m_items[0]->GetDataManager())
    , m_deleteForEver(request.deleteForEver)
{
    m_context.count = request.m_items.GetCount();
}

CFileOpEngine::Step CFileOpEngine::Stop(FileOpResult result, const QString& error)
{
    m_result = result;
    m_request.m_error = error;
    return Step::Stop;
}

FileOpAnswer CFileOpEngine::Ask(State state, const orv::Error& error)
{
    m_context.state = state;
    m_context.error = ToSentence(error);
    if (m_request.decide)
        return m_request.decide(m_context);
    return state == State::Progress ? FileOpAnswer::Continue
        : state == State::Exists    ? FileOpAnswer::Skip
                                    : FileOpAnswer::Cancel;
}

bool CFileOpEngine::Report(uint64_t done, uint64_t total)
{
    m_context.bytesDone = done;
    m_context.bytesTotal = total;
    return Ask(State::Progress) != FileOpAnswer::Cancel;
}

FileOpResult CFileOpEngine::Run()
{
    const bool transfers = m_request.m_kind == FileOpKind::Copy || m_request.m_kind == FileOpKind::Move;
    const QString folder = transfers && m_request.targetFolder ? m_request.targetFolder->GetPath() : QString();
    if (transfers && folder.isEmpty())
        return FileOpResult::Failed;
    const bool single = m_request.m_items.GetCount() == 1;
    if (single && !m_request.newName.isEmpty() && !IsGoodName(m_request.newName))
        return FileOpResult::BadName;
    if (transfers)
        for (const DirEntryRefCountPtr& entry : m_request.m_items)
            if (entry->IsFolder() && !entry->IsLink() && orv::IsBelowFolder(folder, entry->GetPath()))
                return FileOpResult::IntoItself;

    for (const DirEntryRefCountPtr& entry : m_request.m_items) {
        m_context.entry = entry;
        m_context.targetPath = folder;
        if (!Report(0, 0))
            return FileOpResult::Cancelled;
        Step step = Step::Done;
        if (transfers)
            step = CopyOrMove(
                entry, folder, single && !m_request.newName.isEmpty() ? m_request.newName : entry->GetName(), false);
        else if (m_request.m_kind == FileOpKind::Delete)
            step = Delete(entry);
        else
            step = Rename(entry);
        if (step == Step::Stop)
            return m_result;
        ++m_context.index;
    }
    return FileOpResult::Done;
}

// ---- copy and move

CFileOpEngine::Step CFileOpEngine::CopyOrMove(
    const DirEntryRefCountPtr& entry, const QString& folder, QString name, bool isRelated)
{
    const bool copies = m_request.m_kind == FileOpKind::Copy;
    QString target = orv::PathCombine(folder, name);
    if (target == entry->GetPath()) {
        if (!copies)
            return Step::Skipped; // it is there already
        name = MakeCopyName(*entry, folder, name);
        target = orv::PathCombine(folder, name);
    }
    const std::vector<RelatedFile> related = isRelated ? std::vector<RelatedFile>() : FindRelatedFiles(*entry);

    if (entry->IsFolder() && !entry->IsLink())
        return TransferFolder(entry, target);

    auto ifThere = isRelated ? orv::IfThere::Replace : orv::IfThere::Fail; // a sidecar follows its picture
    std::vector<RelatedFile> replaced;
    while (ifThere == orv::IfThere::Fail && orv::FileExists(target)) {
        m_context.name = name;
        m_context.targetPath = target;
        switch (Ask(State::Exists)) {
        case FileOpAnswer::Cancel:
            return Stop(FileOpResult::Cancelled);
        case FileOpAnswer::Rename:
            if (!IsGoodName(m_context.name))
                return Stop(FileOpResult::BadName);
            name = m_context.name;
            target = orv::PathCombine(folder, name);
            break;
        case FileOpAnswer::Replace:
            if (IsSameFileOnDisk(entry->GetPath(), target))
                return Step::Skipped; // replacing a file by itself would lose it
            ifThere = orv::IfThere::Replace;
            replaced = FindRelatedFiles(*m_pDataManager->GetEntryForPath(target));
            break;
        default:
            return Step::Skipped;
        }
    }

    const Step step = TransferFile(entry, target, ifThere);
    if (step != Step::Done)
        return step;
    const Step rest = CopyOrMoveRelated(related, *entry, folder, name);
    RemoveLeftovers(replaced);
    return rest;
}

CFileOpEngine::Step CFileOpEngine::CopyOrMoveRelated(
    const std::vector<RelatedFile>& related, const IDirEntry& picture, const QString& folder, const QString& name)
{
    for (const RelatedFile& file : related) {
        if (m_request.m_items.Find(file.entry) >= 0)
            continue; // chosen itself
        const QString newName = GetRelatedNewName(file, picture, name);
        QString into = folder;
        if (file.relation != Relation::Beside) {
            into = orv::PathCombine(
                folder, file.relation == Relation::Original ? GetOriginalsFolderName() : GetDevelopedFolderName());
            if (const auto made = orv::CreateFolders(into); !made)
                return Stop(FileOpResult::Failed, ToSentence(made.error()));
        }
        if (CopyOrMove(file.entry, into, newName.isEmpty() ? file.entry->GetName() : newName, true) == Step::Stop)
            return Step::Stop;
    }
    return Step::Done;
}

// Of a picture that was replaced: they would describe the new one wrongly. Those that were replaced too are new.
void CFileOpEngine::RemoveLeftovers(const std::vector<RelatedFile>& old)
{
    for (const RelatedFile& file : old)
        if (m_request.m_replaced.Find(file.entry) < 0 && DeleteOne(file.entry, m_deleteForEver))
            m_pDataManager->RemoveEntry(file.entry, true);
}

CFileOpEngine::Step CFileOpEngine::TransferFolder(const DirEntryRefCountPtr& entry, const QString& target)
{
    const bool moves = m_request.m_kind == FileOpKind::Move;
    const bool isNew = !orv::FileExists(target);
    if (moves && isNew && orv::RenameFile(entry->GetPath(), target)) {
        m_request.m_removed.Add(entry);
        m_pDataManager->EntryRenamed(entry, target);
        m_request.m_created.Add(entry);
        return Step::Done;
    }

    // To another volume, or into a folder that is there: file by file.
    if (const auto made = orv::CreateFolders(target); !made)
        return Stop(FileOpResult::Failed, ToSentence(made.error()));
    const DirEntryRefCountPtr folder = m_pDataManager->GetEntryForPath(target);
    if (isNew) {
        m_request.m_created.Add(folder);
        if (entry->IsExcluded())
            folder->SetExclusionState(true);
    }
    CDirRefTable children;
    QString error;
    if (!entry->EnumerateChildren(children, {}, &error))
        return Stop(FileOpResult::Failed, error);
    std::vector<DirEntryRefCountPtr> left(children.begin(), children.end());
    for (const DirEntryRefCountPtr& child : left) {
        if (!orv::FileExists(child->GetPath()))
            continue; // went along with its picture
        m_context.entry = child;
        if (CopyOrMove(child, target, child->GetName(), false) == Step::Stop)
            return Step::Stop;
    }
    if (moves && orv::DeleteEmptyFolder(entry->GetPath())) { // it stays while something skipped is in it
        m_request.m_removed.Add(entry);
        m_pDataManager->RemoveEntry(entry, true);
    }
    return Step::Done;
}

orv::Result<> CFileOpEngine::CopyContents(const DirEntryRefCountPtr& entry, const QString& target, orv::IfThere ifThere)
{
    const QString path = entry->GetPath();
    if (entry->IsLink()) {
        if (ifThere == orv::IfThere::Replace && orv::FileExists(target))
            if (auto deleted = orv::DeleteFile(target); !deleted)
                return deleted;
        return orv::CopyLink(path, target);
    }
    const auto total = static_cast<uint64_t>(entry->GetFileSize(LoadMode::File).value_or(0));
    return orv::CopyFile(path, target, ifThere, [&](uint64_t done) { return Report(done, total); });
}

CFileOpEngine::Step CFileOpEngine::TransferFile(
    const DirEntryRefCountPtr& entry, const QString& target, orv::IfThere ifThere)
{
    const bool moves = m_request.m_kind == FileOpKind::Move;
    const bool existed = orv::FileExists(target);
    bool renamed = false;
    while (true) {
        orv::Result<> outcome
            = moves ? orv::RenameFile(entry->GetPath(), target, ifThere) : CopyContents(entry, target, ifThere);
        renamed = moves && outcome.has_value();
        if (moves && !outcome && outcome.error().code == EXDEV) {
            outcome = CopyContents(entry, target, ifThere);
            if (outcome)
                outcome = orv::DeleteFile(entry->GetPath());
            renamed = outcome.has_value();
        }
        if (outcome)
            break;
        if (outcome.error().code == ECANCELED)
            return Stop(FileOpResult::Cancelled);
        switch (Ask(State::Failed, outcome.error())) {
        case FileOpAnswer::Retry:
            continue;
        case FileOpAnswer::Skip:
            return Step::Skipped;
        default:
            return Stop(m_request.decide ? FileOpResult::Cancelled : FileOpResult::Failed, ToSentence(outcome.error()));
        }
    }

    const DirEntryRefCountPtr there = m_pDataManager->GetEntryForPath(target);
    if (existed)
        m_pDataManager->RemoveEntry(there, true); // what was said about the old picture isn't about this one
    if (renamed) {
        m_request.m_removed.Add(entry); // from where it was
        m_pDataManager->EntryRenamed(entry, target);
    }
    const DirEntryRefCountPtr now = m_pDataManager->GetEntryForPath(target);
    static_cast<const CDirEntry&>(*now).RefreshFileInfo();
    if (!renamed && m_request.copyCatalogData)
        CopyRecord(entry, now);
    (existed ? m_request.m_replaced : m_request.m_created).Add(now);
    return Step::Done;
}

void CFileOpEngine::CopyRecord(const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& copy)
{
    CDatabaseAccess* const database = m_pDataManager->GetDatabase();
    if (!database || copy->IsExcluded())
        return;
    const int64_t assetID = source->GetAssetID(LoadMode::Catalog);
    const int64_t folderID = assetID ? copy->GetFolderID(true) : 0;
    CDBAssetRec record;
    bool faceThumbnailMissing = false;
    if (folderID
        && database->Do(
            CDatabaseRequestManager::CopyAsset, assetID, folderID, copy->GetName(), true, record, faceThumbnailMissing))
        copy->MergeRecord(record);
}

// ---- delete

orv::Result<> CFileOpEngine::DeleteOne(const DirEntryRefCountPtr& entry, bool forEver)
{
    const QString path = entry->GetPath();
    if (!forEver)
        return orv::MoveToTrash(path);
    return entry->IsFolder() && !entry->IsLink() ? orv::DeleteFolderTree(path) : orv::DeleteFile(path);
}

CFileOpEngine::Step CFileOpEngine::Delete(const DirEntryRefCountPtr& entry)
{
    const std::vector<RelatedFile> related = FindRelatedFiles(*entry);
    bool forEver = m_deleteForEver;
    for (auto outcome = DeleteOne(entry, forEver); !outcome; outcome = DeleteOne(entry, forEver)) {
        const bool noTrash = !forEver && outcome.error().code == ENOTSUP;
        switch (Ask(noTrash ? State::NoTrash : State::Failed, outcome.error())) {
        case FileOpAnswer::Replace:
            forEver = true;
            continue;
        case FileOpAnswer::Retry:
            continue;
        case FileOpAnswer::Skip:
            return Step::Skipped;
        default:
            return Stop(m_request.decide ? FileOpResult::Cancelled : FileOpResult::Failed, ToSentence(outcome.error()));
        }
    }
    m_request.m_removed.Add(entry);
    m_pDataManager->RemoveEntry(entry, true);

    for (const RelatedFile& file : related)
        if (m_request.m_items.Find(file.entry) < 0 && DeleteOne(file.entry, forEver)) {
            m_request.m_removed.Add(file.entry);
            m_pDataManager->RemoveEntry(file.entry, true);
        }
    return Step::Done;
}

// ---- rename

CFileOpEngine::Step CFileOpEngine::Rename(const DirEntryRefCountPtr& entry)
{
    if (!entry->GetCapabilities().canRename)
        return Stop(FileOpResult::NotAllowed, orv::Str(18099));
    const QString oldPath = entry->GetPath(), folder = orv::GetParentPath(oldPath);
    QString& name = m_request.newName;
    if (name == entry->GetName())
        return Step::Done;
    if (!IsGoodName(name))
        return Stop(FileOpResult::BadName);

    // On some volumes a name that differs only in letter case is the same file.
    const bool sameFile = IsSameFileOnDisk(oldPath, orv::PathCombine(folder, name));
    if (!sameFile && entry->IsFolder() && orv::FileExists(orv::PathCombine(folder, name)))
        return Stop(FileOpResult::NameTaken, orv::Str(18292).arg(orv::ToDisplayName(name)));
    if (!sameFile)
        name = MakeFreeName(*entry, folder, name);

    std::vector<std::pair<DirEntryRefCountPtr, QString>>
        related; // with their new names, made before the picture's changes
    for (const RelatedFile& file : FindRelatedFiles(*entry))
        if (const QString newName = GetRelatedNewName(file, *entry, name); !newName.isEmpty())
            related.emplace_back(file.entry, orv::PathCombine(orv::GetParentPath(file.entry->GetPath()), newName));

    const QString newPath = orv::PathCombine(folder, name);
    if (const auto renamed = orv::RenameFile(oldPath, newPath, sameFile ? orv::IfThere::Replace : orv::IfThere::Fail);
        !renamed)
        return Stop(FileOpResult::Failed, ToSentence(renamed.error()));
    m_pDataManager->EntryRenamed(entry, newPath);

    for (const auto& [file, path] : related)
        if (orv::RenameFile(file->GetPath(), path)) // a taken name keeps its file
            m_pDataManager->EntryRenamed(file, path);
    return Step::Done;
}
