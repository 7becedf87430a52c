#include "Common/Catalog/Folders/CPrivateFolderRoot.h"

#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Platform/CFileToTempFileManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"

#include <QDataStream>
#include <QRandomGenerator>
#include <QScopeGuard>

#include <sys/stat.h>

#include <atomic>
#include <cerrno>
#include <cstring>

using namespace Qt::StringLiterals;
using Change = orv::ContainedChange;

namespace {

constexpr auto s_traces = "PrivateTraces"_L1;
const QString RestoreArchive = u"Restore.zip"_s, ProofFile = u"Restore.txt"_s, CatalogNotes = u"Catalog"_s;

orv::RegKey TracesKey()
{
    return {orv::RegRoot::User, QString::fromUtf16(orv::ApplicationKeyPath)};
}

// A nameless file with these bytes, as a source for an archive.
class CMemorySource {
public:
    explicit CMemorySource(QByteArrayView bytes)
        : m_file(orv::MakeNamelessFile(uint64_t(bytes.size()), true))
    {
        if (m_file) {
            (*m_file)->write(bytes.data(), bytes.size());
            (*m_file)->flush();
        }
    }
    [[nodiscard]] QString GetPath() const
    {
        return m_file ? u"/proc/self/fd/%1"_s.arg((*m_file)->handle()) : QString();
    }

private:
    orv::Result<std::unique_ptr<QFile>> m_file;
};

QString NoteNameOf(const QString& archive)
{
    return orv::GetFileNamePart(archive) + u".txt"_s;
}

// The folder from which the thing is moved that holds this file.
QString GetOrigin(const Change& file)
{
    QString origin = orv::GetParentPath(file.source);
    for (qsizetype depth = file.name.count(u'/'); depth > 0; --depth)
        origin = orv::GetParentPath(origin);
    return origin;
}

} // namespace

DirEntryRefCountPtr GetShownParent(const IDirEntry& entry)
{
    const DirEntryRefCountPtr parent = entry.GetParent();
    if (const QString path = parent ? parent->GetPath() : QString();
        parent && (path == orv::GetCamerasFolder() || path == orv::GetOnlineFolder()))
        return {};
    const DirEntryRefCountPtr above = parent && parent->IsArchive() ? parent->GetParent() : nullptr;
    return above && above->GetKind() == EntryKind::PrivateFolderRoot ? above : parent;
}

std::shared_ptr<CPrivateFolderRoot> CPrivateFolderRoot::Get(CDataManager& dataManager)
{
    const DirEntryRefCountPtr root = dataManager.GetSpecialEntry(EntryKind::PrivateFolderRoot);
    return std::static_pointer_cast<CPrivateFolderRoot>(root->GetFolder());
}

bool CPrivateFolderRoot::IsAllowed()
{
    static const bool isAllowed = orv::RegKey(orv::RegRoot::Machine, QString::fromUtf16(orv::ApplicationKeyPath))
                                      .GetDWORD(u"AllowPrivateFolders"_s, 1)
            != 0
        && orv::CArchiveHandle::HasModule();
    return isAllowed;
}

QString CPrivateFolderRoot::GetDataFolder()
{
    static const QString folder = orv::LocalDataPath(u"Orv Systems/data"_s);
    return folder;
}

bool CPrivateFolderRoot::IsPrivate(const IDirEntry& entry)
{
    if (entry.GetKind() == EntryKind::PrivateFolderRoot || orv::IsBelowFolder(entry.GetPath(), GetDataFolder()))
        return true;
    DirEntryRefCountPtr above = entry.GetParent(); // closed, it has no path, nor has what was shown of it
    while (above && above->GetKind() != EntryKind::PrivateFolderRoot)
        above = above->GetParent();
    return bool(above);
}

bool CPrivateFolderRoot::HasTraces()
{
    return TracesKey().GetDWORD(s_traces, 0) != 0;
}

void CPrivateFolderRoot::SetHasTraces(bool hasTraces)
{
    TracesKey().SetDWORD(s_traces, hasTraces);
}

// ---- opening and closing

CPrivateFolderRoot::Open CPrivateFolderRoot::GetOpen() const
{
    const std::lock_guard lock(m_openLock);
    return m_open;
}

void CPrivateFolderRoot::SetOpen(Open open)
{
    m_pDataManager->GetEntryFactory().SetPrivatePath(open.folder);
    const std::lock_guard lock(m_openLock);
    m_open = std::move(open);
}

bool CPrivateFolderRoot::IsUnlocked() const
{
    return !GetOpen().password.isEmpty();
}

QString CPrivateFolderRoot::FindWithPassword(const QString& password)
{
    if (password.isEmpty())
        return {};
    for (orv::CFolderReader reader(GetDataFolder()); reader.Next();) {
        const QString folder = orv::PathCombine(GetDataFolder(), reader.Name());
        if (orv::CArchives::Get().SetPassword(orv::PathCombine(folder, RestoreArchive), password))
            return folder; // a damaged one doesn't hide those that follow
    }
    return {};
}

bool CPrivateFolderRoot::FindStorageFolder(const QString& password)
{
    const QString folder = FindWithPassword(password);
    if (folder.isEmpty())
        return false;
    SetOpen({folder, password});
    for (const QString& archive : GetArchives())
        static_cast<void>(orv::CArchives::Get().SetPassword(archive, password));
    return true;
}

orv::Result<> CPrivateFolderRoot::CreateStorageFolder(const QString& password)
{
    if (!FindWithPassword(password).isEmpty())
        return orv::Failure("a private folder has this password", EEXIST);
    QString folder;
    for (int n = 1; folder.isEmpty() || orv::FileExists(folder); ++n)
        folder = orv::PathCombine(GetDataFolder(), QString::number(n));
    if (auto made = orv::CreateFolders(folder); !made)
        return made;
    chmod(orv::ToFileBytes(GetDataFolder()).c_str(), 0700);

    // Something that nobody can guess: it proves the password.
    QByteArray proof(32, Qt::Uninitialized);
    QRandomGenerator::system()->generate(proof.begin(), proof.end());
    const CMemorySource source(proof);
    const Change add{Change::Kind::Add, ProofFile, source.GetPath()};
    const QString archive = orv::PathCombine(folder, RestoreArchive);
    auto created = orv::CArchives::Get().Create(archive, {&add, 1}, password);
    if (created && !orv::CArchives::Get().SetPassword(archive, password))
        created = orv::Failure("the new private folder can't be read back", EIO);
    if (!created) {
        static_cast<void>(orv::DeleteFolderTree(folder)); // nothing is in it yet
        return created;
    }
    SetOpen({folder, password});
    return {};
}

void CPrivateFolderRoot::ClearPassword()
{
    const Open open = GetOpen();
    SetOpen({});
    if (!open.folder.isEmpty()) {
        orv::CArchives::Get().ForgetBelow(open.folder);
        orv::CFileToTempFileManager::Get().Forget(open.folder);
    }
}

orv::Result<> CPrivateFolderRoot::DeletePrivateFolders()
{
    const Open open = GetOpen();
    if (open.folder.isEmpty())
        return orv::Failure("the private folder is closed", EACCES);
    ClearPassword();
    return orv::DeleteFolderTree(open.folder);
}

// ---- what is in it

QStringList CPrivateFolderRoot::GetArchives() const
{
    QStringList archives;
    const QString folder = GetOpen().folder;
    if (folder.isEmpty())
        return archives;
    for (orv::CFolderReader reader(folder); reader.Next();)
        if (reader.Kind() == orv::FileKind::File && reader.Name().endsWith(u".zip"_s)
            && reader.Name() != RestoreArchive)
            archives.append(orv::PathCombine(folder, reader.Name()));
    return archives;
}

bool CPrivateFolderRoot::EnumerateEntries(
    const DirEntryRefCountPtr&, CDirRefTable& children, const ListingProgress& progress, QString* error)
{
    bool isWhole = true; // one that is damaged doesn't hide the others
    for (const QString& archive : GetArchives()) {
        if (progress && !progress(children))
            return false;
        const DirEntryRefCountPtr entry = m_pDataManager->GetEntryForPath(archive);
        CDirRefTable own;
        isWhole &= entry->EnumerateChildren(own, {}, error);
        children.AppendTable(own);
    }
    return isWhole;
}

bool CPrivateFolderRoot::HasChildren(const IDirEntry&, bool, bool)
{
    return !GetArchives().isEmpty();
}

bool CPrivateFolderRoot::CanCreateFiles(const IDirEntry&, QString* error)
{
    if (!IsUnlocked() && error)
        *error = orv::Str(227011, "The private folder is closed.");
    return IsUnlocked();
}

QString CPrivateFolderRoot::GetChildPath(const IDirEntry&, const QString& name)
{
    const QString top = name.section(u'/', 0, 0);
    QString above; // "[Originals]" may be in several of them
    for (const QString& archive : GetArchives()) {
        const QString path = orv::PathCombine(archive, name);
        if (orv::FileExists(path))
            return path;
        if (above.isEmpty() && top != name && orv::FileExists(orv::PathCombine(archive, top)))
            above = path;
    }
    return above;
}

DirEntryRefCountPtr CPrivateFolderRoot::CreateFolder(
    const DirEntryRefCountPtr& folder, const QString& name, QString* error)
{
    const Change change{Change::Kind::AddFolder, name};
    const auto made = GetChildPath(*folder, name).isEmpty() ? ChangeChildren(*folder, {&change, 1}, {})
                                                            : orv::Result<>(orv::Failure("taken", EEXIST));
    if (!made && error)
        *error = QString::fromLocal8Bit(std::strerror(std::max(made.error().code, 0)));
    return made ? m_pDataManager->GetEntryForPath(GetChildPath(*folder, name)) : DirEntryRefCountPtr();
}

// A folder gets an archive of its own, or goes to the one that has its name already. Files that come together from one
// folder stay together: a picture's sidecar and its original are looked for beside it.
orv::Result<> CPrivateFolderRoot::ChangeChildren(
    const IDirEntry& folder, std::span<const Change> changes, const ChangeProgress& progress)
{
    const Open open = GetOpen();
    if (open.folder.isEmpty())
        return orv::Failure("the private folder is closed", EACCES);
    std::map<QString, std::vector<Change>> known, replaced; // by the archive
    std::map<QString, std::vector<Change>> added;           // by the folder, or the path of the one they come from
    const QStringList before = GetArchives();
    for (const Change& change : changes) {
        if (change.kind == Change::Kind::Rename)
            return orv::Failure("the things in the private folder get new names in their archives", ENOTSUP);
        const QString top = change.name.section(u'/', 0, 0);
        if (change.kind != Change::Kind::AddFolder && (top == change.name || IsSpecialFolderName(top))) {
            for (const QString& archive : before)
                if (orv::FileExists(orv::PathCombine(archive, change.name)))
                    replaced[archive].push_back({Change::Kind::Remove, change.name});
            if (change.kind == Change::Kind::Add)
                added[GetOrigin(change)].push_back(change);
        } else if (const QString there = GetChildPath(folder, top); !there.isEmpty())
            known[orv::GetParentPath(there)].push_back(change);
        else
            added[top].push_back(change);
    }

    orv::CArchives& archives = orv::CArchives::Get();
    QStringList made;
    auto undo = qScopeGuard([&made] { // else things would be here and where they come from
        for (const QString& archive : made)
            static_cast<void>(orv::DeleteFile(archive));
    });
    static std::atomic<int> s_next = 0; // each number once: other commands may still be packing theirs
    for (const auto& [place, own] : added) {
        QString archive;
        do
            archive = orv::PathCombine(open.folder, u"%1.zip"_s.arg(s_next++));
        while (orv::FileExists(archive));
        // First: a thing whose place nobody knows would be worse than a note too many. A new folder comes from nowhere,
        // and its archive may have the number of a deleted one.
        const auto file = std::ranges::find(own, Change::Kind::Add, &Change::kind);
        const QString origin = file != own.end() ? GetOrigin(*file) : QString();
        const CMemorySource note(QByteArray(reinterpret_cast<const char*>(origin.utf16()), origin.size() * 2));
        const Change add{Change::Kind::Add, NoteNameOf(archive), note.GetPath()};
        if (auto noted = archives.Apply(orv::PathCombine(open.folder, RestoreArchive), {&add, 1}); !noted)
            return noted;
        if (auto created = archives.Create(archive, own, open.password, progress); !created)
            return created;
        made.append(archive);
        if (!archives.SetPassword(archive, open.password))
            return orv::Failure("a new private archive can't be read back", EIO);
    }
    for (const auto& [archive, own] : known)
        if (auto applied = archives.Apply(archive, own, progress); !applied)
            return applied;
    undo.dismiss();
    for (const auto& [archive, own] : replaced) { // last: until now both were there
        const DirEntryRefCountPtr entry = m_pDataManager->GetEntryForPath(archive);
        if (auto removed = entry->GetFolder()->ChangeChildren(*entry, own, {}); !removed)
            return removed;
    }
    return {};
}

// ---- what the catalog knew

orv::Result<CPrivateFolderRoot::Notes> CPrivateFolderRoot::ReadNotes(const QString& folder)
{
    if (folder.isEmpty())
        return orv::Failure("the private folder is closed", EACCES);
    const QString archive = orv::PathCombine(folder, RestoreArchive);
    const auto bytes = orv::ReadWholeFile(archive + u'/' + CatalogNotes);
    Notes notes;
    if (!bytes && bytes.error().code == ENOENT && orv::FileExists(archive))
        return notes; // there are none yet
    if (!bytes)
        return tl::unexpected(bytes.error());
    QDataStream stream(*bytes);
    stream >> notes;
    return notes;
}

orv::Result<> CPrivateFolderRoot::ChangeNotes(const std::function<void(Notes&)>& change)
{
    const std::lock_guard lock(m_notesLock);
    const QString folder = GetOpen().folder;
    auto notes = ReadNotes(folder);
    if (!notes)
        return tl::unexpected(notes.error());
    const Notes before = *notes;
    change(*notes);
    if (*notes == before)
        return {};
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << *notes;
    const CMemorySource source(bytes);
    const Change add{Change::Kind::Add, CatalogNotes, source.GetPath()};
    return orv::CArchives::Get().Apply(orv::PathCombine(folder, RestoreArchive), {&add, 1});
}

QString CPrivateFolderRoot::GetRestorePath(const IDirEntry& entry) const
{
    const Open open = GetOpen();
    const QString path = entry.GetPath();
    if (open.folder.isEmpty() || !orv::IsBelowFolder(path, open.folder))
        return {};
    const QString below = path.mid(open.folder.size() + 1); // "0.zip/Rome/a.jpg"
    const QString archive = below.section(u'/', 0, 0);
    const auto note
        = orv::ReadWholeFile(orv::PathCombine(open.folder, RestoreArchive) + u'/' + NoteNameOf(archive), 1 << 16);
    if (!note || note->isEmpty())
        return {};
    const QString folder(reinterpret_cast<const QChar*>(note->constData()), note->size() / 2);
    return orv::PathCombine(folder, below.section(u'/', 1));
}
