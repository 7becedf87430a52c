#include "Common/Platform/Files.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Private/SystemCalls.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <array>
#include <climits>
#include <utility>

namespace orv {

namespace {

FileTime ToFileTime(const statx_timestamp& time)
{
    return orv::ToFileTime(timespec{time.tv_sec, static_cast<long>(time.tv_nsec)});
}

FileKind KindOf(uint16_t mode)
{
    return S_ISREG(mode) ? FileKind::File : S_ISDIR(mode) ? FileKind::Folder : FileKind::Other;
}

Result<FileInfo> InfoOf(int folder, const char* name)
{
    constexpr unsigned wanted = STATX_BASIC_STATS | STATX_BTIME;
    struct statx data = {};
    if (statx(folder, name, AT_SYMLINK_NOFOLLOW | AT_NO_AUTOMOUNT, wanted, &data) != 0)
        return SystemFailure("stat", name);

    FileInfo info;
    info.isLink = S_ISLNK(data.stx_mode);
    if (info.isLink && statx(folder, name, 0, wanted, &data) != 0)
        info.kind = FileKind::BrokenLink;
    else
        info.kind = KindOf(data.stx_mode);
    info.isMountPoint = (data.stx_attributes & STATX_ATTR_MOUNT_ROOT) != 0;
    info.size = data.stx_size;
    info.modified = ToFileTime(data.stx_mtime);
    info.accessed = ToFileTime(data.stx_atime);
    if ((data.stx_mask & STATX_BTIME) != 0)
        info.created = ToFileTime(data.stx_btime);
    info.device = static_cast<uint64_t>(data.stx_dev_major) << 32 | data.stx_dev_minor;
    info.inode = data.stx_ino;
    // The mode first: most files are the user's own and need no second question.
    info.isReadOnly
        = (data.stx_mode & 0222) == 0 || (data.stx_uid != geteuid() && faccessat(folder, name, W_OK, AT_EACCESS) != 0);
    return info;
}

DIR* AsFolder(void* folder)
{
    return static_cast<DIR*>(folder);
}

const char* NameOf(const void* entry)
{
    return static_cast<const dirent*>(entry)->d_name;
}

// Opening a pipe would wait for its other end, for ever and deaf to everything.
Result<CDescriptor> OpenWithoutWaiting(const std::string& path, int flags)
{
    CDescriptor file(open(path.c_str(), flags | O_CLOEXEC | O_NONBLOCK | O_NOCTTY, 0666));
    if (!file && errno == EWOULDBLOCK) // a file that a server has lent to somebody: that ends soon
        file = CDescriptor(open(path.c_str(), flags | O_CLOEXEC, 0666));
    struct stat data = {};
    if (!file || fstat(file.Get(), &data) != 0)
        return SystemFailure("open", path);
    if (S_ISDIR(data.st_mode) || S_ISFIFO(data.st_mode))
        return SystemFailure("open", path, S_ISDIR(data.st_mode) ? EISDIR : ESPIPE);
    fcntl(file.Get(), F_SETFL, flags & O_APPEND);
    return file;
}

// Continues whatever happens, so that one locked file doesn't keep the rest; answers the first failure.
Result<> DeleteBelow(int parent, const char* name)
{
    if (unlinkat(parent, name, 0) == 0)
        return {};
    if (errno != EISDIR && errno != EPERM)
        return SystemFailure("delete", name);

    Result<> outcome;
    CDescriptor folder(openat(parent, name, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC));
    if (!folder)
        return SystemFailure("open", name);
    const int descriptor = folder.Get();
    if (DIR* entries = fdopendir(descriptor)) {
        folder.Release();
        while (const dirent* entry = readdir(entries)) {
            const std::string_view child = entry->d_name;
            if (child == "." || child == "..")
                continue;
            if (Result<> done = DeleteBelow(descriptor, entry->d_name); !done && outcome)
                outcome = done;
        }
        closedir(entries);
    }
    if (unlinkat(parent, name, AT_REMOVEDIR) != 0 && outcome)
        return SystemFailure("delete", name);
    return outcome;
}

// After a system call that failed: who has the file, when something on its way is no folder.
IContainedFiles* FindContainerAfter(int error, const QString& path)
{
    return error == ENOTDIR ? FindContainer(path) : nullptr;
}

} // namespace

Result<FileInfo> GetFileInfo(const QString& path)
{
    Result<FileInfo> info = InfoOf(AT_FDCWD, ToFileBytes(path).c_str());
    IContainedFiles* const container = info ? nullptr : FindContainerAfter(info.error().code, path);
    return container ? container->GetInfo(path) : info;
}

bool FileExists(const QString& path)
{
    if (faccessat(AT_FDCWD, ToFileBytes(path).c_str(), F_OK, AT_SYMLINK_NOFOLLOW) == 0)
        return true;
    IContainedFiles* const container = FindContainerAfter(errno, path);
    return container && container->GetInfo(path);
}

bool IsReadOnly(const QString& path)
{
    const auto info = GetFileInfo(path);
    return info && info->isReadOnly;
}

namespace {

bool HasEntry(const QString& path)
{
    const qsizetype slash = path.lastIndexOf(u'/');
    for (CFolderReader folder(path.left(std::max<qsizetype>(slash, 1))); folder.Next();)
        if (folder.Name() == QStringView(path).sliced(slash + 1))
            return true;
    return false;
}

} // namespace

bool IsSameFile(const QString& one, const QString& other)
{
    const auto first = GetFileInfo(one), second = GetFileInfo(other);
    if (!first || !second || first->IsSameFile(*second))
        return first && second;
    // On a card each spelling leads to the file, and some drivers then give each a number of its own. But the folder
    // has an entry for one of them alone.
    return first->device == second->device && first->size == second->size && first->modified == second->modified
        && one.compare(other, Qt::CaseInsensitive) == 0 && !(HasEntry(one) && HasEntry(other));
}

bool IsFolder(const QString& path)
{
    struct stat data = {};
    if (stat(ToFileBytes(path).c_str(), &data) == 0)
        return S_ISDIR(data.st_mode);
    IContainedFiles* const container = FindContainerAfter(errno, path);
    const auto info = container ? container->GetInfo(path) : Result<FileInfo>(Failure({}, ENOENT));
    return info && info->kind == FileKind::Folder;
}

Result<QString> GetRealPath(const QString& path)
{
    const std::string bytes = ToFileBytes(path);
    const std::unique_ptr<char, decltype(&free)> real(realpath(bytes.c_str(), nullptr), free);
    if (!real && FindContainerAfter(errno, path) && FileExists(path)) {
        const qsizetype slash = path.lastIndexOf(u'/');
        Result<QString> above = GetRealPath(path.left(slash));
        return above ? Result<QString>(*above + path.mid(slash)) : above;
    }
    if (!real)
        return SystemFailure("follow", bytes);
    return FromFileBytes(real.get());
}

struct CFolderReader::Contained {
    std::vector<IContainedFiles::Child> children;
    size_t next = 0;

    [[nodiscard]] const IContainedFiles::Child& Current() const { return children[next - 1]; }
};

CFolderReader::CFolderReader(const QString& path)
{
    const std::string bytes = ToFileBytes(path);
    m_folder = opendir(bytes.c_str());
    if (m_folder)
        return;
    m_outcome = SystemFailure("open", bytes);
    if (IContainedFiles* const container = FindContainerAfter(errno, path)) {
        auto children = container->List(path);
        m_outcome = children ? Result<>() : tl::unexpected(children.error());
        if (children)
            m_contained = std::make_unique<Contained>(std::move(*children));
    }
}

CFolderReader::~CFolderReader()
{
    if (m_folder)
        closedir(AsFolder(m_folder));
}

bool CFolderReader::Next()
{
    if (m_contained)
        return m_contained->next++ < m_contained->children.size();
    while (m_folder) {
        errno = 0;
        m_entry = readdir(AsFolder(m_folder));
        if (!m_entry) {
            if (errno != 0)
                m_outcome = SystemFailure("read", "folder");
            return false;
        }
        const std::string_view name = NameOf(m_entry);
        if (name != "." && name != ".." && !CFileReplacement::IsTemporaryName(name))
            return true;
    }
    return false;
}

QString CFolderReader::Name() const
{
    if (m_contained)
        return m_contained->Current().name;
    return FromFileBytes(NameOf(m_entry));
}

FileKind CFolderReader::Kind() const
{
    if (m_contained)
        return m_contained->Current().info.kind;
    switch (static_cast<const dirent*>(m_entry)->d_type) {
    case DT_REG:
        return FileKind::File;
    case DT_DIR:
        return FileKind::Folder;
    case DT_LNK: { // no server is asked: it may be gone, and a file never changes its kind
        struct statx data = {};
        const int found = statx(
            dirfd(AsFolder(m_folder)), NameOf(m_entry), AT_STATX_DONT_SYNC | AT_NO_AUTOMOUNT, STATX_TYPE, &data);
        return found == 0 ? KindOf(data.stx_mode) : FileKind::BrokenLink;
    }
    case DT_UNKNOWN: {
        const Result<FileInfo> info = Info();
        return info ? info->kind : FileKind::Other;
    }
    default:
        return FileKind::Other;
    }
}

bool CFolderReader::IsLink() const
{
    if (m_contained)
        return false;
    const auto* const entry = static_cast<const dirent*>(m_entry);
    if (entry->d_type != DT_UNKNOWN)
        return entry->d_type == DT_LNK;
    const Result<FileInfo> info = Info();
    return info && info->isLink;
}

Result<FileInfo> CFolderReader::Info() const
{
    if (m_contained)
        return m_contained->Current().info;
    return InfoOf(dirfd(AsFolder(m_folder)), NameOf(m_entry));
}

Result<std::unique_ptr<QFile>> OpenFile(const QString& path, QIODevice::OpenMode mode)
{
    int flags = 0;
    if ((mode & QIODevice::ReadWrite) == QIODevice::ReadWrite)
        flags |= O_RDWR;
    else if (mode & QIODevice::WriteOnly)
        flags |= O_WRONLY;
    if ((mode & QIODevice::WriteOnly) && !(mode & QIODevice::ExistingOnly))
        flags |= O_CREAT;
    if ((mode & QIODevice::Truncate) || (mode & (QIODevice::ReadWrite | QIODevice::Append)) == QIODevice::WriteOnly)
        flags |= O_TRUNC;
    if (mode & QIODevice::Append)
        flags |= O_APPEND;
    if (mode & QIODevice::NewOnly)
        flags |= O_EXCL;

    Result<CDescriptor> descriptor = OpenWithoutWaiting(ToFileBytes(path), flags);
    if (!descriptor) {
        IContainedFiles* const container
            = mode & QIODevice::WriteOnly ? nullptr : FindContainerAfter(descriptor.error().code, path);
        return container ? container->Open(path) : Result<std::unique_ptr<QFile>>(tl::unexpected(descriptor.error()));
    }

    auto file = std::make_unique<QFile>();
    const auto streamMode = mode & (QIODevice::ReadWrite | QIODevice::Append | QIODevice::Text | QIODevice::Unbuffered);
    if (!file->open(descriptor->Get(), streamMode, QFileDevice::AutoCloseHandle))
        return Failure(file->errorString().toStdString(), EIO);
    descriptor->Release();
    return file;
}

Result<QByteArray> ReadWholeFile(const QString& path, qint64 limit)
{
    Result<std::unique_ptr<QFile>> file = OpenFile(path);
    if (!file)
        return tl::unexpected(file.error());
    QByteArray bytes = (*file)->read(std::min((*file)->size(), limit) + 1);
    while (bytes.size() <= limit) { // some files grow, those of /proc have no size
        const QByteArray more = (*file)->read(1 << 16);
        if (more.isEmpty())
            break;
        bytes += more;
    }
    if (bytes.size() > limit)
        return SystemFailure("read", ToFileBytes(path), EFBIG);
    if ((*file)->error() != QFileDevice::NoError)
        return SystemFailure("read", ToFileBytes(path), EIO);
    return bytes;
}

Result<> RenameFile(const QString& from, const QString& to, IfThere ifThere)
{
    const std::string source = ToFileBytes(from), target = ToFileBytes(to);
    const unsigned flags = ifThere == IfThere::Fail ? RENAME_NOREPLACE : 0;
    if (renameat2(AT_FDCWD, source.c_str(), AT_FDCWD, target.c_str(), flags) == 0)
        return {};
    if (errno != EINVAL || flags == 0)
        return SystemFailure("rename", source);

    // Some file systems know no such flag. A link fails when the name is taken, but not for folders.
    if (FileExists(to))
        return SystemFailure("rename", source, EEXIST);
    if (rename(source.c_str(), target.c_str()) != 0)
        return SystemFailure("rename", source);
    return {};
}

namespace {

enum class Sync { Now, Later };

// It may come through a cable, and be larger than any temporary folder.
Result<> CopyContained(Sync sync, IContainedFiles& container, const QString& from, const QString& to, IfThere ifThere,
    const std::function<bool(uint64_t done)>& progress, const std::function<Result<>()>& beforeReplacing)
{
    const auto info = container.GetInfo(from);
    if (!info)
        return tl::unexpected(info.error());
    if (ifThere == IfThere::Fail && FileExists(to))
        return SystemFailure("copy", ToFileBytes(from), EEXIST);
    CFileReplacement output(to, CFileReplacement::Links::Replace);
    output.SetModifiedTime(info->modified);
    if (sync == Sync::Later)
        output.SyncLater();
    if (Result<> begun = output.Open(); !begun)
        return begun;
    output.BeforeRename(beforeReplacing);
    uint64_t done = 0;
    const Result<> copied = container.Read(from, [&](QByteArrayView bytes) -> Result<> {
        done += uint64_t(bytes.size());
        if (progress && !progress(done))
            return Failure("cancelled", ECANCELED);
        return output.Write(bytes);
    });
    return copied ? output.Commit(ifThere) : copied;
}

Result<> CopyFileAnd(Sync sync, const QString& from, const QString& to, IfThere ifThere,
    const std::function<bool(uint64_t done)>& progress, const std::function<Result<>()>& beforeReplacing)
{
    const std::string source = ToFileBytes(from);
    struct stat data { };
    if (stat(source.c_str(), &data) != 0) // an archive that lies on the disk is a file like others
        if (IContainedFiles* const container = FindContainerAfter(errno, from))
            return CopyContained(sync, *container, from, to, ifThere, progress, beforeReplacing);
    const Result<std::unique_ptr<QFile>> opened = OpenFile(from);
    if (!opened)
        return tl::unexpected(opened.error());
    const int input = (*opened)->handle();
    if (ifThere == IfThere::Fail && FileExists(to))
        return SystemFailure("copy", source, EEXIST);

    CFileReplacement output(to, CFileReplacement::Links::Replace);
    output.TakePropertiesFrom(from);
    if (sync == Sync::Later)
        output.SyncLater();
    if (Result<> begun = output.Open(); !begun)
        return begun;
    output.BeforeRename(beforeReplacing);

    constexpr size_t block = 8 << 20;
    bool inKernel = true; // shares blocks where the file system can
    for (uint64_t done = 0;;) {
        ssize_t count = inKernel ? copy_file_range(input, nullptr, output.Descriptor(), nullptr, block, 0) : -1;
        if (count < 0 && inKernel && errno != ENOSPC && errno != EDQUOT && errno != EIO)
            inKernel = false;
        if (count < 0 && !inKernel) {
            QByteArray bytes(1 << 20, Qt::Uninitialized);
            count = read(input, bytes.data(), static_cast<size_t>(bytes.size()));
            if (count > 0)
                if (Result<> written = output.Write(QByteArrayView(bytes).first(count)); !written)
                    return written;
        }
        if (count < 0)
            return SystemFailure("copy", source);
        if (count == 0 && std::exchange(inKernel, false))
            continue; // the kernel believes the size that the file system tells, which may be none: reading tells
        if (count == 0)
            break;
        done += static_cast<uint64_t>(count);
        if (progress && !progress(done))
            return SystemFailure("copy", source, ECANCELED);
    }
    return output.Commit(ifThere);
}

} // namespace

Result<> CopyFile(const QString& from, const QString& to, IfThere ifThere,
    const std::function<bool(uint64_t done)>& progress, const std::function<Result<>()>& beforeReplacing)
{
    return CopyFileAnd(Sync::Now, from, to, ifThere, progress, beforeReplacing);
}

Result<> CopyNewFile(const QString& from, const QString& to)
{
    return CopyFileAnd(Sync::Later, from, to, IfThere::Fail, {}, {});
}

Result<> SyncDisk(const QString& path)
{
    const std::string bytes = ToFileBytes(path);
    const CDescriptor file(open(bytes.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    return file && syncfs(file.Get()) == 0 ? Result<>() : SystemFailure("sync", bytes);
}

Result<> CreateLink(const QString& target, const QString& link)
{
    const std::string bytes = ToFileBytes(link);
    if (symlink(ToFileBytes(target).c_str(), bytes.c_str()) != 0)
        return SystemFailure("create link", bytes);
    return {};
}

Result<> CopyLink(const QString& from, const QString& to)
{
    const std::string source = ToFileBytes(from), copy = ToFileBytes(to);
    std::array<char, PATH_MAX> target{};
    const ssize_t length = readlink(source.c_str(), target.data(), target.size() - 1);
    if (length < 0 || symlink(target.data(), copy.c_str()) != 0)
        return SystemFailure("copy link", source);
    return {};
}

Result<> DeleteFile(const QString& path)
{
    const std::string bytes = ToFileBytes(path);
    if (unlink(bytes.c_str()) != 0)
        return SystemFailure("delete", bytes);
    return {};
}

Result<> DeleteEmptyFolder(const QString& path)
{
    const std::string bytes = ToFileBytes(path);
    if (rmdir(bytes.c_str()) != 0)
        return SystemFailure("delete", bytes);
    return {};
}

Result<> DeleteFolderTree(const QString& path)
{
    return DeleteBelow(AT_FDCWD, ToFileBytes(path).c_str());
}

Result<> CreateFolders(const QString& path, QStringList* created)
{
    if (path.isEmpty() || IsFolder(path))
        return {};
    if (const qsizetype slash = path.lastIndexOf(u'/'); slash > 0)
        if (Result<> above = CreateFolders(path.left(slash), created); !above)
            return above;
    const std::string bytes = ToFileBytes(path);
    if (mkdir(bytes.c_str(), 0777) == 0) {
        if (created)
            created->append(path);
        return {};
    }
    if (errno == EEXIST && IsFolder(path)) // somebody was faster
        return {};
    return SystemFailure("create folder", bytes);
}

Result<> SetModifiedTime(const QString& path, FileTime time)
{
    const std::string bytes = ToFileBytes(path);
    const timespec times[] = {{0, UTIME_OMIT}, ToTimespec(time)};
    if (utimensat(AT_FDCWD, bytes.c_str(), times, 0) != 0)
        return SystemFailure("set time", bytes);
    return {};
}

Result<> SetReadOnly(const QString& path, bool readOnly)
{
    const std::string bytes = ToFileBytes(path);
    struct stat data = {};
    if (stat(bytes.c_str(), &data) != 0)
        return SystemFailure("stat", bytes);
    const mode_t mode = readOnly ? data.st_mode & ~0222U : data.st_mode | S_IWUSR;
    if (chmod(bytes.c_str(), mode & 07777) != 0)
        return SystemFailure("change mode", bytes);
    return {};
}

} // namespace orv
