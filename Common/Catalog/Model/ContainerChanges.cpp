// How the engine changes folders that aren't the system's: archives, the private folder, devices.
//
// Everything is gathered and asked first, then done in one go: an archive is written anew for each change.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFileOpEngine.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Model/TrashNotes.h"
#include "Common/PImage/GreyPattern.h"
#include "Common/Platform/CVerifiedCopy.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <cerrno>

using namespace Qt::StringLiterals;
using State = FileOpContext::State;
using Change = orv::ContainedChange;
using Request = CDatabaseRequestManager;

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
    orv::CContentHasher hasher;
    const auto read = orv::ReadThrough(path, [&hasher](QByteArrayView bytes) {
        hasher.Add(bytes);
        return orv::Result<>();
    });
    return read ? orv::Result<orv::ContentHash>(hasher.Get()) : tl::unexpected(read.error()); // halves are alike, too
}

// What was said about a secret waits by its contents and its name: there may be copies of one picture.
QByteArray ToKey(const orv::ContentHash& hash, const QString& name)
{
    return QByteArray::number(quint64(hash.high), 16) + '-' + QByteArray::number(quint64(hash.low), 16) + '/'
        + name.toUtf8();
}

// A person's picture was stored anew: the face has the same pixels, but for what that has lost.
bool IsPictureOfFace(const QImage& portrait, const QByteArray& face)
{
    constexpr QSize size(64, 64);
    constexpr int most = 2 * size.width() * size.height(); // pictures of a burst differ more
    const QImage picture = QImage::fromData(face);
    if (portrait.isNull() || picture.size() != portrait.size())
        return false;
    return orv::SumDifferences(portrait, picture, size) <= most;
}

// The face that has lent the person its picture, unless it is in this asset: else 0, also when nobody knows. `known`
// was answered before.
DB_FaceTable_FaceID FindFaceShownElsewhere(
    const CDatabaseAccess& database, DB_PersonTable_PersonID person, int64_t assetID, DB_FaceTable_FaceID known)
{
    CDBPersonThumbnailRec shown;
    if (database.Insist(Request::GetPersonThumbnailInfo, person, shown) != CatalogResult::Done)
        return {};
    const auto isShown = [&, portrait = QImage::fromData(shown.THUMBNAIL)](DB_FaceTable_FaceID face) {
        CDBFaceThumbnailRec own;
        return database.Insist(Request::GetFaceThumbnail, face, own) == CatalogResult::Done
            && IsPictureOfFace(portrait, own.THUMBNAIL);
    };
    if (known.value != 0 && isShown(known))
        return known;
    std::vector<CDBFaceAssetRec> faces;
    const Request::WhichFaces named{.personID = person, .links = SearchFlag::ConfirmedLinks};
    static_cast<void>(database.Insist(Request::GetPersonFaceAssetList, named, faces));
    const auto found = std::ranges::find_if(
        faces, [&](const CDBFaceAssetRec& face) { return face.assetID != assetID && isShown(face.faceID); });
    return found == faces.end() ? DB_FaceTable_FaceID() : found->faceID;
}

// People may be shown by a face from this picture. They get one from another.
void ForgetFacesOfPersons(
    const CDatabaseAccess& database, int64_t assetID, std::map<int64_t, DB_FaceTable_FaceID>& shownBy)
{
    std::vector<CDBFaceRec> faces;
    static_cast<void>(database.Insist(Request::GetAssetFaceList, assetID, faces));
    for (const CDBFaceRec& face : faces) {
        DB_PersonTable_PersonID person;
        static_cast<void>(face.ISMANUAL ? database.Insist(Request::FindPersonByManualFaceID, face.FACE_ID, person)
                                        : database.Insist(Request::FindPersonByDescriptorID, face.DESC_ID, person));
        if (person.value == 0)
            continue;
        DB_FaceTable_FaceID& known = shownBy[person.value];
        if (std::ranges::find(faces, known, &CDBFaceRec::FACE_ID) != faces.end())
            known = {};
        known = FindFaceShownElsewhere(database, person, assetID, known);
        CDBPersonThumbnailRec none;
        none.PERSON_ID = person.value;
        if (known.value == 0 && database.Insist(Request::SetPersonThumbnailInfo, none) != CatalogResult::Done)
            qWarning("a person is still shown by a face from a private picture");
    }
}

} // namespace

bool CFileOpEngine::IsContained(const IDirEntry& entry)
{
    return ContainerOf(entry.GetParent()) != nullptr;
}

CFileOpEngine::Step CFileOpEngine::ChangeContainer(
    const DirEntryRefCountPtr& folder, const std::vector<Change>& changes)
{
    m_context.index = 0; // of one: all of it together
    m_context.count = 1;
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
        m_drives.Note(entry->GetPath());
        const Step step = Try([&]() -> orv::Result<> {
            children.RemoveAll();
            QString error;
            return entry->EnumerateChildren(children, {}, &error) ? orv::Result<>() : orv::Failure(error.toStdString());
        });
        if (step != Step::Done)
            return step;
        gathered.names.insert(name);
        m_context.count += children.GetCount();
        CDirRefTable needed; // here, too, by pictures that stay
        for (Waiting waiting = PutInOrder(children);
             const DirEntryRefCountPtr child = TakeNext(waiting, u'/' + name);) {
            ++m_context.index;
            if ((child->IsFolder() && !m_request.withSubfolders) || m_related.contains(child))
                continue;
            const size_t before = gathered.files.size();
            const QString paired = m_freeNames.FindOfPartner(*child);
            const Step done
                = Gather(child, orv::PathCombine(name, paired.isEmpty() ? child->GetName() : paired), gathered);
            if (done == Step::Stop)
                return done;
            if (needed.Find(child) >= 0 && gathered.files.size() > before) {
                gathered.shared.push_back(gathered.files.back());
                gathered.files.pop_back();
            }
            if (done != Step::Skipped)
                continue;
            const std::vector<RelatedFile> related = FindRelatedFiles(*child);
            if (related.empty())
                LeaveListedRelated(*child);
            for (const RelatedFile& file : related) { // its sidecar stays with it
                if (file.isShared)
                    needed.Add(file.entry);
                else
                    m_related[file.entry] = Step::Skipped;
            }
        }
        return Step::Done;
    }
    bool isFile = false;
    const Step step = Try([&]() -> orv::Result<> {
        const auto info = orv::GetFileInfo(entry->GetPath());
        if (!info)
            return WasDeleted(*entry) ? orv::Result<>() : tl::unexpected(info.error());
        isFile = info->kind == orv::FileKind::File; // a link to a folder stays where it is
        if (!isFile || IsContained(*entry))
            return {};
        const auto file = orv::OpenFile(entry->GetPath()); // later all would fail, and nobody could say with which
        if (!file)
            return tl::unexpected(file.error());
        const bool canLeave = m_request.m_kind != FileOpKind::Move || entry->IsLink()
            || orv::IsFolderWritable(orv::GetParentPath(entry->GetPath()));
        return canLeave ? orv::Result<>() : orv::Failure("its folder can't be changed", errno);
    });
    if (step != Step::Done || !isFile)
        return step == Step::Done ? Step::Skipped : step;
    entry->Exists(true);
    while (isTaken(name)) {
        m_context.name = orv::GetFileNamePart(name);
        m_context.targetPath = targetOf(name);
        const FileOpAnswer answer = Ask(State::Exists);
        if (answer == FileOpAnswer::Cancel)
            return Stop(FileOpResult::Cancelled);
        if (answer == FileOpAnswer::Replace && !gathered.names.contains(name)) {
            const QString old = targetOf(name);
            if (const Step agreed = ConfirmLoss(m_pDataManager->GetEntryForPath(old)); agreed != Step::Done)
                return agreed;
            m_request.deleteForEver = true; // once is enough
            gathered.replaced.insert(name);
            for (const RelatedPath& leftover : FindRelatedPaths(old)) // it would describe the new one wrongly
                if (!leftover.isShared)
                    gathered.changes.push_back({Change::Kind::Remove, leftover.path.mid(old.size() - name.size())});
            break;
        }
        if (answer != FileOpAnswer::KeepBoth && answer != FileOpAnswer::Rename)
            return Step::Skipped;
        const QString above = orv::GetParentPath(name);
        const auto inFolder = [&](const QString& one) { return above.isEmpty() ? one : orv::PathCombine(above, one); };
        if (answer == FileOpAnswer::Rename && !IsGoodName(m_context.name))
            return Stop(FileOpResult::BadName);
        name = answer == FileOpAnswer::Rename ? inFolder(m_context.name)
                                              : inFolder(m_freeNames.Make(*entry, u'/' + above,
                                                  orv::GetFileNamePart(name), CFreeNames::Kind::Numbered, u'_'));
    }
    gathered.names.insert(name);
    gathered.changes.push_back({Change::Kind::Add, name, entry->GetPath()});
    gathered.files.push_back({entry, name});
    return Step::Done;
}

bool CFileOpEngine::IsNeededWithout(const CDirRefTable& leaving, const QString& related)
{
    return std::ranges::any_of(FindPicturesOf(related), [&](const QString& picture) {
        return std::ranges::none_of(leaving, [&](const auto& entry) { return entry->GetPath() == picture; });
    });
}

CFileOpEngine::Step CFileOpEngine::FindHarmlessName(
    const DirEntryRefCountPtr& entry, const std::vector<RelatedFile>& related, QString& name, const Gathered& gathered)
{
    const DirEntryRefCountPtr& folder = m_request.targetFolder;
    const auto pathOf = [&](const QString& one) { return folder->GetFolder()->GetChildPath(*folder, one); };
    const auto findTaken = [&](const QString& one) { // what one of its companions would be called
        // Of a new thing in the private folder nobody knows the place yet, and nothing is there.
        const QString path = pathOf(one), target = path.isEmpty() ? u'/' + one : path;
        const CCompanions companions(related, entry->GetPath(), target, CCompanions::Going::Copied);
        for (const CCompanions::Companion& file : companions.GetFiles()) {
            const QString below = file.target.mid(target.size() - one.size());
            if (gathered.names.contains(below) && std::ranges::none_of(gathered.changes, [&](const Change& change) {
                    return change.name == below && change.source == file.path;
                }))
                return file.target;
        }
        return companions.FindOfAnotherPicture();
    };
    for (QString taken; !entry->IsFolder() && !(taken = findTaken(name)).isEmpty();) {
        m_context.entry = entry;
        m_context.name = name;
        m_context.targetPath = taken;
        const FileOpAnswer answer = Ask(State::SidecarTaken);
        if (answer == FileOpAnswer::Cancel)
            return Stop(FileOpResult::Cancelled);
        if (answer != FileOpAnswer::KeepBoth && answer != FileOpAnswer::Rename)
            return Step::Skipped;
        if (answer == FileOpAnswer::Rename && !IsGoodName(m_context.name))
            return Stop(FileOpResult::BadName);
        name = answer == FileOpAnswer::Rename
            ? m_context.name
            : m_freeNames.Make(*entry, u"/"_s, name, CFreeNames::Kind::Numbered, u'_',
                [&](const QString& path) { return findTaken(path.mid(1)).isEmpty(); });
    }
    return Step::Done;
}

// The catalog has to forget what is private. Its rating and keywords wait among the secrets.
orv::Result<> CFileOpEngine::KeepWork(std::span<Gathered::File> files)
{
    const DirEntryRefCountPtr& folder = m_request.targetFolder;
    const bool isRoot = folder == m_pDataManager->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    const QString above = isRoot ? QString() : NameBelow(TopOf(folder), folder->GetPath());
    CPrivateFolderRoot::Notes notes;
    std::vector<std::pair<Gathered::File*, QByteArray>> news;
    for (Gathered::File& file : files) {
        const auto note = TrashNotes(file.entry).GetForAnyCatalog();
        if (!note)
            return tl::unexpected(note.error());
        if (*note == file.work)
            continue;
        const auto hash = HashFile(file.entry->GetPath());
        if (!hash)
            return tl::unexpected(hash.error());
        notes[ToKey(*hash, above.isEmpty() ? file.name : orv::PathCombine(above, file.name))] = *note;
        news.emplace_back(&file, *note);
    }
    if (news.empty())
        return {};
    auto kept = CPrivateFolderRoot::Get(*m_pDataManager)->ChangeNotes([&](auto& all) { all.insert(notes); });
    if (kept)
        for (const auto& [file, note] : news)
            file->work = note;
    return kept;
}

// The record goes first: of a file that a killed program has deleted, its name would stay in the catalog.
orv::Result<> CFileOpEngine::LeaveCatalogAndDisk(Gathered::File& file)
{
    if (auto kept = KeepWork({&file, 1}); !kept) // large files take minutes, and people go on rating
        return kept;
    CDatabaseAccess* const database = m_pDataManager->GetDatabase();
    if (const int64_t record = database ? file.entry->GetAssetID(LoadMode::Catalog) : 0) {
        ForgetFacesOfPersons(*database, record, m_portraits);
        static_cast<void>(database->Insist(CDatabaseRequestManager::DeleteAsset, record)); // tried again later
    }
    file.entry->ForgetRecord();
    auto deleted = orv::DeleteFile(file.entry->GetPath());
    if (!deleted && database && file.entry->Exists(true))
        static_cast<void>(TrashNotes::Restore(file.entry, file.work)); // the private folder has it in any case
    return deleted;
}

// Not Done: the picture stays in the private folder, and what was said about it among the secrets.
CFileOpEngine::Step CFileOpEngine::BringWorkBack(const DirEntryRefCountPtr& secret, const DirEntryRefCountPtr& copy)
{
    if (copy->IsFolder())
        return Step::Done;
    const auto root = CPrivateFolderRoot::Get(*m_pDataManager);
    const DirEntryRefCountPtr secrets = m_pDataManager->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    return Try([&]() -> orv::Result<> {
        if (!m_work) {
            const auto notes = root->GetNotes();
            if (!notes && m_request.m_kind == FileOpKind::Move)
                return orv::Failure(orv::Str(215012, "Its rating and keywords can't be read").toStdString());
            m_work = notes.value_or(CPrivateFolderRoot::Notes());
        }
        if (m_work->isEmpty())
            return {};
        const auto hash = HashFile(copy->GetPath());
        if (!hash)
            return tl::unexpected(hash.error());
        const QByteArray contents = ToKey(*hash, {});
        const auto isOfAnotherCopy = [&](const QByteArray& key) { // else the picture has got another name there
            const QString name = QString::fromUtf8(key.sliced(contents.size()));
            return orv::HaveSameContents(root->GetChildPath(*secrets, name), copy->GetPath());
        };
        auto work = m_work->constFind(ToKey(*hash, NameBelow(TopOf(secret->GetParent()), secret->GetPath())));
        if (work == m_work->constEnd())
            for (work = m_work->lowerBound(contents);
                 work != m_work->constEnd() && work.key().startsWith(contents) && isOfAnotherCopy(work.key());)
                ++work;
        if (work == m_work->constEnd() || !work.key().startsWith(contents))
            return {};
        if (TrashNotes::Restore(copy, *work) == TrashNotes::Restored::Refused)
            return orv::Failure(orv::Str(215011, "Its rating and keywords would be lost").toStdString());
        if (m_request.m_kind == FileOpKind::Move) // else the picture stays private, too
            m_workDone.push_back(work.key());
        m_work->erase(work);
        return {};
    });
}

FileOpResult CFileOpEngine::PutIntoContainer()
{
    const DirEntryRefCountPtr& folder = m_request.targetFolder;
    const bool moves = m_request.m_kind == FileOpKind::Move;
    Gathered gathered;
    CDirRefTable tops;
    m_freeNames = CFreeNames([folder, &gathered](const QString& path) { // "/x.jpg" is x.jpg in the container
        const QString name = path.mid(1);
        return gathered.names.contains(name) || orv::FileExists(folder->GetFolder()->GetChildPath(*folder, name));
    });
    for (Waiting waiting = PutInOrder(m_request.m_items);
         const DirEntryRefCountPtr entry = TakeNext(waiting, u"/"_s);) {
        if (moves && GetShownParent(*entry) == folder)
            continue; // it is there already
        QString name = HasOneItem() && !m_request.newName.isEmpty() ? m_request.newName : entry->GetName();
        if (const QString paired = m_freeNames.FindOfPartner(*entry); !paired.isEmpty())
            name = paired;
        m_context.entry = entry;
        if (WaitForWrites(entry) == Step::Stop)
            return m_result;
        const Step there = WasDeleted(*entry) ? Step::Done : WaitForFile(entry);
        if (there == Step::Stop)
            return m_result;
        if (there == Step::Skipped)
            continue;
        const size_t before = gathered.files.size();
        const bool isBare = entry->IsFolder() || (!moves && !m_request.keepMetadata);
        const std::vector<RelatedFile> related = isBare ? std::vector<RelatedFile>() : FindRelatedFiles(*entry);
        Step step = m_related.contains(entry) ? Step::Skipped : FindHarmlessName(entry, related, name, gathered);
        if (step == Step::Done)
            step = Gather(entry, name, gathered);
        if (step == Step::Stop)
            return m_result;
        if (step == Step::Skipped) {
            for (const RelatedFile& file : related)
                if (!file.isShared)
                    m_related[file.entry] = Step::Skipped;
            continue;
        }
        tops.Add(entry);
        if (isBare || gathered.files.size() == before)
            continue;
        const QString stem = u"/"_s; // their names hang on that of the picture, wherever it lies
        const CCompanions companions(
            related, entry->GetPath(), stem + gathered.files[before].name, CCompanions::Going::Copied);
        for (const CCompanions::Companion& file : companions.GetFiles()) {
            const QString below = file.target.mid(stem.size());
            if (!gathered.names.contains(below)) {
                gathered.names.insert(below);
                gathered.changes.push_back({Change::Kind::Add, below, file.path});
                (file.isShared ? gathered.shared : gathered.files).push_back({file.entry, below});
            }
            m_related[file.entry] = Step::Done;
        }
    }
    if (gathered.changes.empty())
        return FileOpResult::Done;
    if (moves && CPrivateFolderRoot::IsPrivate(*folder)) {
        CPrivateFolderRoot::SetHasTraces(true);
        if (const Step step = Try([&] { return KeepWork(gathered.files); }); step != Step::Done)
            return step == Step::Stop ? m_result : FileOpResult::Done;
    }
    if (const Step step = ChangeContainer(folder, gathered.changes); step != Step::Done)
        return step == Step::Stop ? m_result : FileOpResult::Done;

    for (const DirEntryRefCountPtr& top : tops)
        m_request.m_processed.Add(top);
    const auto content = folder->GetFolder();
    m_context.count = int(gathered.files.size());
    Step step = Step::Done;
    for (Gathered::File& file : gathered.files) {
        m_context.entry = file.entry;
        file.target = content->GetChildPath(*folder, file.name);
        const DirEntryRefCountPtr now = m_pDataManager->GetEntryForPath(file.target);
        if (step != Step::Stop)
            step = now && now->Exists(true) ? CopyRecord(file.entry, now) : Step::Done;
        if (step != Step::Done)
            m_related[file.entry] = Step::Skipped; // it stays where it is, and what has arrived goes again
    }
    const FileOpResult result = step == Step::Stop ? m_result : FileOpResult::Done;
    CDirRefTable listed; // new folders are told as such, not with all that is in them
    folder->EnumerateChildren(listed);
    for (const DirEntryRefCountPtr& child : listed)
        if (gathered.names.contains(child->GetName()))
            (gathered.replaced.contains(child->GetName()) ? m_request.m_replaced : m_request.m_created).Add(child);
    for (Gathered::File& file : gathered.shared)
        file.target = content->GetChildPath(*folder, file.name);
    const FileOpResult left = moves ? LeaveAfterMove(tops, gathered) : TakeSkippedBack(gathered);
    return result == FileOpResult::Done ? left : result;
}

// What was moved into an archive is read back before its file goes. What can't go isn't left in both places.
FileOpResult CFileOpEngine::LeaveAfterMove(const CDirRefTable& tops, const Gathered& gathered)
{
    m_context.canCancel = false;
    CDirRefTable contained, twice;
    std::vector<Gathered::File> files = gathered.files;
    files.insert(files.end(), gathered.shared.begin(), gathered.shared.end()); // when their pictures are gone
    m_context.count = int(files.size());
    FileOpResult result = FileOpResult::Done;
    const bool hides = CPrivateFolderRoot::IsPrivate(*m_request.targetFolder);
    for (size_t i = 0; i < files.size(); ++i) {
        const DirEntryRefCountPtr& entry = files[i].entry;
        const QString& target = files[i].target;
        if (i >= gathered.files.size() && IsNeededWithout(contained, entry->GetPath()))
            continue;
        m_context.entry = entry;
        m_context.index = int(i);
        Report(0, 0);
        if (entry->GetPath() == target)
            continue;
        const CPictureTurn turn(entry);
        const auto fate = m_related.find(entry);
        const bool isPicture = fate == m_related.end() && !GoesWithPictures(*entry);
        const bool goes = fate == m_related.end() || fate->second != Step::Skipped; // as its picture does
        bool isTwice = !goes;
        const auto leave = [&, path = entry->GetPath(), where = target]() -> orv::Result<> {
            const auto before = HashFile(path), after = HashFile(where);
            isTwice = isPicture && before; // else the copy is all that there is
            if (!before || !after)
                return tl::unexpected((before ? after : before).error());
            if (*before != *after)
                return orv::Failure(orv::Str(59104, "Another program changed the file meanwhile.").toStdString());
            if (IsContained(*entry) || entry->IsLink())
                return {};
            if (!hides)
                return orv::DeleteFile(path);
            if (const auto allowed = m_request.mayHide ? m_request.mayHide(*entry) : orv::Result<>(); !allowed)
                return allowed;
            return LeaveCatalogAndDisk(files[i]);
        };
        // Who gives up on one picture is asked no more, and the others still go.
        const Step step = goes && result == FileOpResult::Done ? Try(leave)
            : goes && leave()                                  ? Step::Done
                                                               : Step::Skipped;
        if (step == Step::Stop)
            result = m_result;
        if (step != Step::Done && isTwice && orv::FileExists(entry->GetPath())) {
            twice.Add(m_pDataManager->GetEntryForPath(target));
            m_request.m_processed.RemoveEntries(CDirRefTable({entry}));
            for (const RelatedFile& file : FindRelatedFiles(*entry))
                if (!file.isShared)
                    m_related[file.entry] = Step::Skipped;
        }
        if (step != Step::Done)
            continue;
        if (IsContained(*entry)) {
            contained.Add(entry);
        } else if (!entry->IsLink()) {
            m_request.m_removed.Add(entry);
            m_pDataManager->RemoveEntry(entry, true);
        }
    }
    for (const DirEntryRefCountPtr& top : tops)
        if (IsContained(*top) && top->IsFolder()) {
            contained.Add(top);
        } else if (top->IsFolder() && !top->IsLink() && DeleteEmptyTree(top->GetPath())) {
            m_request.m_removed.Add(top);
            m_pDataManager->RemoveEntry(top, true);
        }
    KeepOccupiedFolders(contained);
    m_request.m_created.RemoveEntries(twice);
    contained.AppendTable(twice);
    const FileOpResult left = RemoveFromContainers(contained);
    return result == FileOpResult::Done ? left : result;
}

// Copies that nobody wants without what was said about their pictures. One that has replaced another file stays.
FileOpResult CFileOpEngine::TakeSkippedBack(const Gathered& gathered)
{
    CDirRefTable skipped;
    for (const Gathered::File& file : gathered.files) {
        const auto fate = m_related.find(file.entry);
        if (fate == m_related.end() || fate->second != Step::Skipped || gathered.replaced.contains(file.name))
            continue;
        skipped.Add(m_pDataManager->GetEntryForPath(file.target));
        m_request.m_processed.RemoveEntries(CDirRefTable({file.entry}));
        for (const RelatedFile& related : FindRelatedFiles(*file.entry)) // they come after it
            if (!related.isShared)
                m_related[related.entry] = Step::Skipped;
    }
    m_context.canCancel = false;
    m_request.m_created.RemoveEntries(skipped);
    return RemoveFromContainers(skipped);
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
    if (!m_workDone.empty()) // if that fails, they are only superfluous
        static_cast<void>(CPrivateFolderRoot::Get(*m_pDataManager)->ChangeNotes([this](auto& all) {
            for (const QByteArray& key : std::exchange(m_workDone, {}))
                all.remove(key);
        }));
    std::unordered_map<DirEntryRefCountPtr, std::pair<std::vector<Change>, CDirRefTable>> byTop;
    for (const DirEntryRefCountPtr& entry : entries) {
        const DirEntryRefCountPtr top = TopOf(entry->GetParent());
        auto& [changes, gone] = byTop[top];
        changes.push_back({Change::Kind::Remove, NameBelow(top, entry->GetPath())});
        gone.Add(entry);
    }
    m_context.hasArrived = m_request.m_kind == FileOpKind::Move;
    FileOpResult result = FileOpResult::Done;
    for (const auto& [top, work] : byTop) {
        m_context.entry = work.second[0];
        const Step step = ChangeContainer(top, work.first);
        for (const DirEntryRefCountPtr& entry : work.second)
            if (step == Step::Done || !entry->Exists(true)) { // a camera deletes one after the other
                m_request.m_removed.Add(entry);
                m_pDataManager->RemoveEntry(entry, true);
            }
        if (step == Step::Stop)
            result = m_result;
        if (step == Step::Stop && m_context.canCancel)
            break;
    }
    return result;
}

// There is no trash for what a container holds: the person has to know.
CFileOpEngine::Step CFileOpEngine::ConfirmLoss(const DirEntryRefCountPtr& entry)
{
    if (m_request.deleteForEver)
        return Step::Done;
    const DirEntryRefCountPtr inWork = std::exchange(m_context.entry, entry);
    const FileOpAnswer answer = Ask(State::NoTrash);
    m_context.entry = inWork;
    return answer == FileOpAnswer::Replace ? Step::Done
        : answer == FileOpAnswer::Skip     ? Step::Skipped
                                           : Stop(FileOpResult::Cancelled);
}

FileOpResult CFileOpEngine::DeleteContained(const CDirRefTable& entries)
{
    if (const Step step = ConfirmLoss(entries[0]); step != Step::Done)
        return step == Step::Stop ? m_result : FileOpResult::Done;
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
    if (const auto& tell = BrowseHost().OnDirEntriesChanged) // nobody watches what a container holds
        tell(CDirRefTable({entry}));
    return Step::Done;
}
