#include "Common/ArchiveFiles/CArchives.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Machine.h"
#include "Common/Threads/ReleaseLater.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <set>
#include <thread>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int DeepestArchive = 8; // one in the other
constexpr size_t KnownArchives = 8;
constexpr uint64_t MostSourcesInMemory = 512 << 20;

bool IsFileOnDisk(const QString& path)
{
    struct stat data { };
    return stat(ToFileBytes(path).c_str(), &data) == 0 && S_ISREG(data.st_mode);
}

// The first part of the path, as long as `from` or longer, that ends with the name of an archive and suits.
QString FindArchivePart(const QString& path, qsizetype from, const std::function<bool(const QString&)>& suits)
{
    for (qsizetype end = path.indexOf(u'/', from + 1);; end = path.indexOf(u'/', end + 1)) {
        const QString part = end < 0 ? path : path.left(end);
        if (CArchives::IsArchiveName(QStringView(part).mid(part.lastIndexOf(u'/') + 1)) && suits(part))
            return part;
        if (end < 0)
            return {};
    }
}

bool IsUnchanged(const FileInfo& one, const FileInfo& other)
{
    return one.IsSameFile(other) && one.size == other.size && one.modified == other.modified;
}

// Of a result of Rewrite: the helper only knows that writing failed.
Error ExplainWriting(int result, int target)
{
    if (result != ORV_E_IO)
        return ExplainArchiveError(result);
    const QByteArray block(1 << 16, 'x');
    struct stat info { };
    errno = EIO;
    if (fstat(target, &info) == 0 && pwrite(target, block.constData(), size_t(block.size()), info.st_size) > 0)
        errno = EIO;
    return {"an archive can't be written", errno};
}

int64_t ToSeconds(FileTime time)
{
    return time == FileTime::None ? 0 : int64_t(ToTimespec(time).tv_sec);
}

} // namespace

CArchives& CArchives::Get()
{
    static auto* const archives = new CArchives; // others may ask until the very end
    return *archives;
}

void CArchives::Start()
{
    AddContainedFiles(Get());
}

bool CArchives::IsArchiveName(QStringView name)
{
    return GetFormatFlags(name) & FormatArchive;
}

bool CArchives::CanWriteFormat(const QString& archive)
{
    return archive.endsWith(u".zip"_s, Qt::CaseInsensitive);
}

// ---- finding

bool CArchives::Has(const QString& path)
{
    return !FindArchivePart(path, 0, IsFileOnDisk).isEmpty();
}

QString CArchives::FindArchiveOf(const QString& path)
{
    const QString above = GetParentPath(path);
    if (!Has(above))
        return {};
    const auto place = Find(above, LastArchive::IsEntered);
    return place ? place->path : QString();
}

bool CArchives::IsDamaged(const QString& archive)
{
    const auto place = Find(archive, LastArchive::IsEntered);
    return place && place->archive->IsDamaged();
}

bool CArchives::IsSecret(const QString& path)
{
    const std::lock_guard lock(m_lock);
    return IsBelowFolder(path, m_secretFolder);
}

std::shared_ptr<CArchiveFile> CArchives::Remember(const QString& path, std::shared_ptr<CArchiveFile> archive,
    const FileInfo& info, const std::shared_ptr<CArchiveFile>& holder)
{
    std::list<Known> dropped; // let go after the lock: a pass may have to end first
    const std::lock_guard lock(m_lock);
    for (auto known = m_known.begin(); known != m_known.end(); ++known)
        if (known->path == path) {
            if (holder ? known->holder.lock() == holder : IsUnchanged(known->info, info)) // another thread was faster
                return known->archive;
            dropped.splice(dropped.end(), m_known, known);
            break;
        }
    m_known.push_front({path, archive, info, holder});
    if (m_known.size() > KnownArchives)
        dropped.splice(dropped.end(), m_known, std::prev(m_known.end()));
    if (!std::exchange(m_isWatched, true))
        ReleaseLater({nullptr, [this](void*) { LetGoOfUnused(); }}); // beside us
    return archive;
}

std::shared_ptr<CArchiveFile> CArchives::FindKnown(const std::function<bool(const Known&)>& suits)
{
    const std::lock_guard lock(m_lock);
    const auto known = std::ranges::find_if(m_known, suits);
    if (known == m_known.end())
        return {};
    if (!known->hasFailed)
        known->lastUse = Clock::now();
    m_known.splice(m_known.begin(), m_known, known);
    return m_known.front().archive;
}

// An open archive keeps its drive from being taken out, so the file is let go at once. Its list of members isn't: the
// next click wants it.
void CArchives::LetGoOfUnused()
{
    for (;;) {
        std::this_thread::sleep_for(1s);
        std::list<Known> dropped; // let go after the lock
        const std::lock_guard lock(m_lock);
        const auto now = Clock::now();
        for (auto known = m_known.begin(); known != m_known.end();) {
            const auto here = known++;
            here->hasFailed |= here->archive->HasBrokenOff();
            if (here->archive.use_count() > 1)
                here->lastUse = now;
            // Perhaps only the helper was killed: then it opens the next time.
            else if (now - here->lastUse > (here->hasFailed ? 5s : here->archive->WasUnpacked() ? 10min : 1min))
                dropped.splice(dropped.end(), m_known, here);
            else if (now - here->lastUse > 1s)
                here->archive->LetGoOfFile();
        }
        if (m_known.empty()) {
            m_isWatched = false;
            return;
        }
    }
}

Result<std::shared_ptr<CArchiveFile>> CArchives::Load(std::shared_ptr<CArchiveFile> archive)
{
    if (const Result<> loaded = archive->Load(); !loaded) {
        const std::lock_guard lock(m_lock);
        for (Known& known : m_known)
            known.hasFailed |= known.archive == archive;
        return tl::unexpected(loaded.error());
    }
    return archive;
}

Result<std::shared_ptr<CArchiveFile>> CArchives::OpenOnDisk(const QString& path)
{
    const auto info = GetFileInfo(path);
    if (!info)
        return tl::unexpected(info.error());
    auto archive = FindKnown([&](const Known& known) { return known.path == path && IsUnchanged(known.info, *info); });
    if (!archive) {
        auto file = OpenFile(path);
        if (!file)
            return tl::unexpected(file.error());
        archive
            = Remember(path, std::make_shared<CArchiveFile>(std::move(*file), IsSecret(path), path), *info, nullptr);
    }
    return Load(std::move(archive));
}

Result<std::shared_ptr<CArchiveFile>> CArchives::OpenNested(const Place& place, const QString& path)
{
    auto archive
        = FindKnown([&](const Known& known) { return known.path == path && known.holder.lock() == place.archive; });
    if (!archive) {
        auto file = ReadMember(place);
        if (!file)
            return tl::unexpected(file.error());
        archive = Remember(path, std::make_shared<CArchiveFile>(std::move(*file), IsSecret(path)), {}, place.archive);
    }
    return Load(std::move(archive));
}

Result<CArchives::Place> CArchives::Find(const QString& path, LastArchive last)
{
    Place place;
    place.path = FindArchivePart(path, 0, IsFileOnDisk);
    if (place.path.isEmpty())
        return Failure("no archive has this file", ENOENT);
    auto archive = OpenOnDisk(place.path);
    for (int depth = 0; archive; ++depth) {
        place.archive = *archive;
        place.node = place.archive->Find(path.mid(place.path.size()));
        const auto isFile
            = [&](int node) { return node >= 0 && place.archive->GetNode(node).info.kind == FileKind::File; };
        if (place.node >= 0 && !(last == LastArchive::IsEntered && isFile(place.node) && IsArchiveName(path)))
            return place;
        if (depth == DeepestArchive)
            return Failure("too many archives, one in the other", ELOOP);

        const qsizetype length = place.path.size();
        const QString nested = FindArchivePart(path, length,
            [&](const QString& part) { return part.size() > length && isFile(place.archive->Find(part.mid(length))); });
        if (nested.isEmpty())
            return Failure("the archive has no such file", ENOENT);
        place.node = place.archive->Find(nested.mid(length));
        archive = OpenNested(place, nested);
        place.path = nested;
    }
    return tl::unexpected(archive.error());
}

// ---- reading

Result<FileInfo> CArchives::GetInfo(const QString& path)
{
    const auto place = Find(path);
    if (!place)
        return tl::unexpected(place.error());
    return place->archive->GetNode(place->node).info;
}

Result<std::vector<IContainedFiles::Child>> CArchives::List(const QString& path)
{
    const auto place = Find(path, LastArchive::IsEntered);
    if (!place)
        return tl::unexpected(place.error());
    const CArchiveFile::Node& folder = place->archive->GetNode(place->node);
    if (folder.info.kind != FileKind::Folder)
        return Failure("a file isn't a folder", ENOTDIR);
    std::vector<Child> children;
    children.reserve(folder.children.size());
    for (const int child : folder.children) {
        const CArchiveFile::Node& node = place->archive->GetNode(child);
        children.push_back({node.name, node.info});
    }
    return children;
}

Result<std::unique_ptr<QFile>> CArchives::ReadMember(const Place& place)
{
    return place.archive->Read(place.node, GetPasswords(place.path));
}

Result<std::unique_ptr<QFile>> CArchives::Open(const QString& path)
{
    const auto place = Find(path);
    if (!place)
        return tl::unexpected(place.error());
    return ReadMember(*place);
}

Result<> CArchives::Read(const QString& path, const Take& take)
{
    const auto place = Find(path);
    return place ? place->archive->ReadThrough(place->node, GetPasswords(place->path), take)
                 : tl::unexpected(place.error());
}

// ---- passwords

QStringList CArchives::GetPasswords(const QString& archive)
{
    const std::lock_guard lock(m_lock);
    const auto known = m_passwords.find(archive);
    return known == m_passwords.end() ? QStringList() : known->second;
}

bool CArchives::NeedsPassword(const QString& archive)
{
    const auto place = Find(archive, LastArchive::IsEntered);
    if (!place || !place->archive->HasEncrypted() || !place->archive->CanWrite()) // of the others we can't read them
        return false;
    return std::ranges::none_of(GetPasswords(archive), // another archive may have taken its place
        [&](const QString& known) { return place->archive->IsRightPassword(known); });
}

QString CArchives::GetNameOfSecret(const QString& archive)
{
    const auto place = Find(archive, LastArchive::IsEntered);
    const QString locked = place ? place->archive->GetNameOfLocked() : QString();
    return locked.isEmpty() ? GetFileNamePart(archive) : locked;
}

bool CArchives::SetPassword(const QString& archive, const QString& password, const PlugInProgress& progress)
{
    const auto place = Find(archive, LastArchive::IsEntered);
    if (!place || !place->archive->IsRightPassword(password, progress))
        return false;
    const std::lock_guard lock(m_lock);
    QStringList& known = m_passwords[archive];
    known.removeAll(password);
    known.prepend(password);
    return true;
}

void CArchives::SetSecretFolder(const QString& folder)
{
    const std::lock_guard lock(m_lock);
    m_secretFolder = folder;
}

void CArchives::ForgetBelow(const QString& folder)
{
    std::list<Known> dropped; // let go after the lock
    const std::lock_guard lock(m_lock);
    for (auto known = m_known.begin(); known != m_known.end();) {
        const auto here = known++;
        if (IsBelowFolder(here->path, folder))
            dropped.splice(dropped.end(), m_known, here);
    }
    std::erase_if(m_passwords, [&](const auto& known) { return IsBelowFolder(known.first, folder); });
}

void CArchives::OnRenamed(const QString& oldPath, const QString& newPath)
{
    const std::lock_guard lock(m_lock);
    std::map<QString, QStringList> moved;
    std::erase_if(m_passwords, [&](const auto& known) {
        const bool moves = IsBelowFolder(known.first, oldPath);
        if (moves)
            moved[newPath + known.first.mid(oldPath.size())] = known.second;
        return moves;
    });
    m_passwords.merge(moved);
}

// ---- writing

namespace {

// Turns what a command wants into changes of members.
class CChangeList {
public:
    CChangeList(CArchiveHandle& handle, const CArchiveFile* old, bool isEncrypted)
        : m_handle(handle)
        , m_old(old)
        , m_isEncrypted(isEncrypted)
    {
    }

    Result<> Note(const ContainedChange& change)
    {
        using Kind = ContainedChange::Kind;
        const int node = m_old ? m_old->Find(change.name) : -1;
        switch (change.kind) {
        case Kind::Remove:
            return node > 0 ? Remove(node) : Failure("the archive has no such file", ENOENT);
        case Kind::AddFolder:
            return node >= 0 ? Failure("the archive has such a folder", EEXIST)
                             : Tell({ORV_C_FOLDER, 0, ToFileBytes(change.name) + '/', time(nullptr)});
        case Kind::Rename:
            if (node <= 0 || m_old->Find(change.newName) >= 0)
                return Failure("an archive can't give this name", node <= 0 ? ENOENT : EEXIST);
            return Rename(node, ToFileBytes(change.newName));
        case Kind::Add:
            return Add(change, node);
        }
        return {};
    }

    // Folders that only their files have implied don't go with the last of them.
    Result<> KeepFolders()
    {
        for (const int folder : m_left) {
            if (folder == CArchiveFile::Root || m_removed.contains(folder)
                || IsSpecialFolderName(m_old->GetNode(folder).name)) // they are there for their files only
                continue;
            std::string path;
            for (int node = folder; node > 0; node = m_old->GetNode(node).parent)
                path.insert(0, ToFileBytes(m_old->GetNode(node).name) + '/');
            if (auto kept = Tell({ORV_C_FOLDER, 0, path, ToSeconds(m_old->GetNode(folder).info.modified)}); !kept)
                return kept;
        }
        return {};
    }

private:
    Result<> Tell(const CArchiveHandle::Change& change)
    {
        const int result = m_handle.NoteChange(change);
        return result == PlugInOk ? Result<>() : tl::unexpected(ExplainArchiveError(result));
    }

    Result<> Remove(int node)
    {
        if (!m_removed.insert(node).second)
            return {};
        const CArchiveFile::Node& file = m_old->GetNode(node);
        for (const int child : file.children)
            if (auto removed = Remove(child); !removed)
                return removed;
        for (const uint32_t member : file.members)
            if (auto removed = Tell({ORV_C_REMOVE, member, {}}); !removed)
                return removed;
        if (m_old->GetNode(file.parent).members.empty())
            m_left.insert(file.parent);
        return {};
    }

    Result<> Rename(int node, const std::string& path)
    {
        const CArchiveFile::Node& file = m_old->GetNode(node);
        const bool isFolder = file.info.kind == FileKind::Folder;
        for (const uint32_t member : file.members)
            if (auto renamed = Tell({ORV_C_RENAME, member, isFolder ? path + '/' : path}); !renamed)
                return renamed;
        for (const int child : file.children)
            if (auto renamed = Rename(child, path + '/' + ToFileBytes(m_old->GetNode(child).name)); !renamed)
                return renamed;
        return {};
    }

    Result<> Add(const ContainedChange& change, int node)
    {
        if (node >= 0 && m_old->GetNode(node).info.kind == FileKind::Folder)
            return Failure("a folder has the name", EISDIR);
        const auto info = GetFileInfo(change.source);
        if (!info)
            return tl::unexpected(info.error());
        auto file = OpenFile(change.source);
        if (!file)
            return tl::unexpected(file.error());
        if (FindContainer(change.source) && (m_inMemory += info->size) > MostSourcesInMemory) {
            if (m_isEncrypted && CArchives::Get().IsSecret(change.source)) { // never on a disk in the clear
                if (GetMachineFacts().memoryFree < MostSourcesInMemory)
                    return Failure("too little memory for so many secrets at once", ENOMEM);
            } else {
                auto onDisk = MoveToDisk(**file, info->size);
                if (!onDisk)
                    return tl::unexpected(onDisk.error());
                file = std::move(onDisk);
            }
        }
        if (node >= 0)
            if (auto removed = Remove(node); !removed)
                return removed;
        return Tell({ORV_C_ADD, 0, ToFileBytes(change.name), ToSeconds(info->modified), (*file)->handle()});
    }

    static Result<std::unique_ptr<QFile>> MoveToDisk(QFile& file, uint64_t size)
    {
        auto target = MakeNamelessFile(std::max(size, MostSourcesInMemory), false);
        if (!target)
            return target;
        file.seek(0);
        const auto copied = ReadThrough(file, [&](QByteArrayView bytes) -> Result<> {
            if ((*target)->write(bytes.data(), bytes.size()) != bytes.size() || !(*target)->flush())
                return Failure("a file can't be copied for an archive", ENOSPC);
            return {};
        });
        return copied ? std::move(target) : tl::unexpected(copied.error());
    }

    CArchiveHandle& m_handle;
    const CArchiveFile* const m_old;
    const bool m_isEncrypted;
    std::set<int> m_removed, m_left;
    uint64_t m_inMemory = 0;
};

} // namespace

Result<> CArchives::Write(const std::shared_ptr<CArchiveFile>& old, std::span<const ContainedChange> changes,
    const QString& password, int target, const Progress& progress)
{
    CArchiveHandle handle;
    if (auto opened = old ? old->Open(handle) : Result<>(); !opened)
        return opened;
    CChangeList list(handle, old.get(), !password.isEmpty());
    for (const ContainedChange& change : changes) {
        if (auto noted = list.Note(change); !noted)
            return noted;
        if (progress && !progress(0, 0))
            return tl::unexpected(ExplainArchiveError(PlugInCancelled));
    }
    if (auto kept = list.KeepFolders(); !kept)
        return kept;
    const int result = handle.Rewrite(password, target, [&](int done, int total) {
        return !progress || progress(uint64_t(std::max(done, 0)), uint64_t(std::max(total, 0)));
    });
    return result == PlugInOk ? Result<>() : tl::unexpected(ExplainWriting(result, target));
}

Result<> CArchives::Apply(const QString& archive, std::span<const ContainedChange> changes, const Progress& progress)
{
    using Kind = ContainedChange::Kind;
    if (!CanWriteFormat(archive))
        return Failure("only ZIP files can be changed", ENOTSUP);
    const bool adds = std::ranges::any_of(changes, [](const auto& change) { return change.kind == Kind::Add; });
    const QString password = GetPasswords(archive).value(0);
    const auto open = [&]() -> Result<Place> {
        auto place = Find(archive, LastArchive::IsEntered);
        if (place && adds && password.isEmpty() && place->archive->HasEncrypted())
            return tl::unexpected(ExplainArchiveError(PlugInPassword)); // nobody expects plain files among secrets
        return place;
    };

    if (IsFileOnDisk(archive)) {
        if (IsReadOnly(archive)) // a new file in its place needs no right to write the old one
            return Failure("the archive is read-only", EACCES);
        CFileReplacement file(archive);
        if (auto opened = file.Open(); !opened) // first: whoever changes the archive from now on stops us
            return opened;
        const auto place = open();
        if (!place)
            return tl::unexpected(place.error());
        auto written = Write(place->archive, changes, password, file.Descriptor(), progress);
        return written ? file.Commit() : written;
    }
    const auto place = open();
    if (!place)
        return tl::unexpected(place.error());
    const QString holder = FindArchiveOf(archive);
    if (holder.isEmpty() || !CanWriteFormat(holder))
        return Failure("it lies in an archive that can't be changed", ENOTSUP);
    const auto old = place->archive->GetFile();
    auto file = old ? MakeNamelessFile(uint64_t((*old)->size()), IsSecret(archive)) : tl::unexpected(old.error());
    if (!file)
        return tl::unexpected(file.error());
    if (auto written = Write(place->archive, changes, password, (*file)->handle(), progress); !written)
        return written;
    const ContainedChange replaced{
        Kind::Add, archive.mid(holder.size() + 1), u"/proc/self/fd/%1"_s.arg((*file)->handle())};
    return Apply(holder, {&replaced, 1}, progress);
}

Result<> CArchives::Create(
    const QString& archive, std::span<const ContainedChange> changes, const QString& password, const Progress& progress)
{
    CFileReplacement file(archive, CFileReplacement::Links::Replace);
    if (auto opened = file.Open(); !opened)
        return opened;
    if (auto written = Write(nullptr, changes, password, file.Descriptor(), progress); !written)
        return written;
    return file.Commit(IfThere::Fail);
}

} // namespace orv
