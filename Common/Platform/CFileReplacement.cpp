#include "Common/Platform/CFileReplacement.h"

#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Private/SystemCalls.h"

#include <QLoggingCategory>
#include <QRandomGenerator>

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>

#include <charconv>
#include <climits>
#include <condition_variable>
#include <map>
#include <mutex>
#include <set>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

Q_LOGGING_CATEGORY(logFiles, "orv.files")

constexpr std::string_view s_begin = "ORV";

// The second number follows from the first, so that no name of a person's file is taken for one of these.
std::string TemporaryName(uint32_t number)
{
    return fmt::format("{}{:08x}{:08x}.tmp", s_begin, number, (number ^ 0x4F525621U) * 0x9E3779B1U);
}

std::mutex s_lock; // guards the set, and the times of IsTimeToTidy
std::condition_variable s_free;
std::set<std::string> s_inWork; // targets that this program replaces just now

std::string FolderOf(const std::string& path)
{
    const size_t slash = path.rfind('/');
    return slash == std::string::npos ? "." : slash == 0 ? "/" : path.substr(0, slash);
}

std::string FindTarget(const std::string& path, CFileReplacement::Links links)
{
    char target[PATH_MAX];
    if (links == CFileReplacement::Links::Follow && realpath(path.c_str(), target))
        return target;
    // At least its folder is the real one, so that two names of it share a lock.
    if (realpath(FolderOf(path).c_str(), target))
        return std::string(target) + '/' + path.substr(path.rfind('/') + 1);
    return path;
}

bool SameTime(const timespec& a, const timespec& b)
{
    return a.tv_sec == b.tv_sec && a.tv_nsec == b.tv_nsec;
}

// Reading a folder of 100,000 names for each file that is written would take longer than the writing.
bool IsTimeToTidy(const std::string& folder)
{
    static std::map<std::string, time_t> s_tidied;
    const std::lock_guard lock(s_lock);
    const time_t now = time(nullptr);
    if (s_tidied.size() > 1000)
        s_tidied.clear();
    time_t& last = s_tidied[folder];
    return now - last > 3600 && (last = now);
}

void CopyAttributes(const std::string& from, int to, bool accessLists)
{
    std::string names(64 << 10, '\0');
    const ssize_t length = listxattr(from.c_str(), names.data(), names.size());
    for (ssize_t at = 0; at < length;) {
        const char* name = names.data() + at;
        at += static_cast<ssize_t>(strlen(name)) + 1;
        if (std::string_view(name).starts_with("system.") != accessLists)
            continue;
        std::string value(64 << 10, '\0');
        const ssize_t size = getxattr(from.c_str(), name, value.data(), value.size());
        if (size >= 0 && fsetxattr(to, name, value.data(), static_cast<size_t>(size), 0) != 0 && errno != EPERM
            && errno != ENOTSUP)
            qCDebug(logFiles) << "attribute" << name << "isn't kept:" << strerror(errno);
    }
}

// The rights come last: nobody can give attributes to a file that he may only read.
void CopyAttributesAndRights(const std::string& from, mode_t rights, int to)
{
    CopyAttributes(from, to, false);
    fchmod(to, rights & 07777);
    CopyAttributes(from, to, true);
}

} // namespace

struct CFileReplacement::Original {
    static Original Of(const std::string& path)
    {
        Original found;
        found.exists = lstat(path.c_str(), &found.data) == 0 && !S_ISLNK(found.data.st_mode);
        return found;
    }

    struct stat data = {};
    bool exists = false; // a link that wasn't followed has nothing to lose or to hand on
};

CFileReplacement::CFileReplacement(const QString& path, Links links)
    : m_path(path)
    , m_links(links)
    , m_file(std::make_unique<QFile>())
    , m_original(std::make_unique<Original>())
{
}

CFileReplacement::~CFileReplacement()
{
    Drop();
}

bool CFileReplacement::IsTemporaryName(std::string_view name)
{
    if (!name.starts_with(s_begin) || name.size() < s_begin.size() + 8)
        return false;
    uint32_t number = 0;
    std::from_chars(&name[s_begin.size()], &name[s_begin.size()] + 8, number, 16);
    return name == TemporaryName(number);
}

Result<> CFileReplacement::Open()
{
    const std::string target = FindTarget(ToFileBytes(m_path), m_links);
    {
        std::unique_lock lock(s_lock);
        s_free.wait(lock, [&] { return !s_inWork.contains(target); });
        s_inWork.insert(target);
        m_target = target;
    }

    *m_original = Original::Of(m_target);
    if (m_original->exists && !S_ISREG(m_original->data.st_mode))
        return SystemFailure("replace", m_target, S_ISDIR(m_original->data.st_mode) ? EISDIR : EINVAL);

    const std::string folder = FolderOf(m_target);
    if (IsTimeToTidy(folder))
        RemoveUnfinishedFiles(FromFileBytes(folder), std::chrono::hours(24));
    return CreateTemporary(folder);
}

// A new file gets its rights from the system, as that of any program does. Others are private until they get theirs.
Result<> CFileReplacement::CreateTemporary(const std::string& folder)
{
    const mode_t rights = m_original->exists || !m_propertiesFrom.empty() ? 0600 : 0666;
    std::string name;
    int descriptor = -1;
    do {
        name = folder + '/' + TemporaryName(QRandomGenerator::system()->generate());
        descriptor = open(name.c_str(), O_RDWR | O_CREAT | O_EXCL | O_CLOEXEC, rights);
    } while (descriptor < 0 && errno == EEXIST);
    if (descriptor < 0)
        return SystemFailure("create a file in", folder);
    m_temporary = name;
    m_file->open(descriptor, QIODevice::ReadWrite | QIODevice::Unbuffered, QFileDevice::AutoCloseHandle);
    return {};
}

Result<> CFileReplacement::Write(QByteArrayView bytes)
{
    return WriteOut(bytes, -1);
}

Result<> CFileReplacement::WriteAt(uint64_t position, QByteArrayView bytes)
{
    return WriteOut(bytes, static_cast<int64_t>(position));
}

Result<> CFileReplacement::WriteOut(const QByteArrayView& bytes, int64_t position)
{
    for (qsizetype done = 0; done < bytes.size();) {
        const auto left = static_cast<size_t>(bytes.size() - done);
        const ssize_t count = position < 0 ? write(Descriptor(), bytes.data() + done, left)
                                           : pwrite(Descriptor(), bytes.data() + done, left, position + done);
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0) {
            m_failed = true;
            return SystemFailure("write", m_target, count == 0 ? ENOSPC : errno);
        }
        done += count;
    }
    // The disk begins while the rest is still being copied: Commit waits a third less for it.
    if (bytes.size() >= 256 << 10)
        sync_file_range(Descriptor(), 0, 0, SYNC_FILE_RANGE_WRITE);
    return {};
}

// Owner and group only where the user may; without them the file is the user's own, which is no failure.
void CFileReplacement::CopyProperties()
{
    const std::string source = m_propertiesFrom.empty() ? m_target : m_propertiesFrom;
    struct stat data = {};
    if ((m_original->exists || !m_propertiesFrom.empty()) && stat(source.c_str(), &data) == 0) {
        if (fchown(Descriptor(), data.st_uid, data.st_gid) != 0) [[maybe_unused]]
            const int groupOnly = fchown(Descriptor(), static_cast<uid_t>(-1), data.st_gid);
        CopyAttributesAndRights(source, data.st_mode, Descriptor());
        if (m_keepTimes) {
            const timespec times[] = {data.st_atim, data.st_mtim};
            futimens(Descriptor(), times);
        }
    }
    if (m_modified != FileTime::None) {
        const timespec times[] = {{0, UTIME_OMIT}, ToTimespec(m_modified)};
        futimens(Descriptor(), times);
    }
}

void CFileReplacement::TakePropertiesFrom(const QString& path)
{
    m_propertiesFrom = ToFileBytes(path);
    m_keepTimes = true;
}

Result<> CFileReplacement::Commit(IfThere ifThere)
{
    if (m_temporary.empty())
        return SystemFailure("replace without a new file", m_target, EINVAL);
    if (m_failed || m_file->error() != QFileDevice::NoError)
        return SystemFailure("write", m_target, EIO);
    if (ifThere == IfThere::Fail && FileExists(m_path))
        return SystemFailure("create", m_target, EEXIST);

    CopyProperties();
    if (m_syncs && fsync(Descriptor()) != 0)
        return SystemFailure("write", m_target);

    const auto check = [this]() -> Result<> {
        const auto [now, exists] = Original::Of(m_target);
        const struct stat& before = m_original->data;
        if (exists == m_original->exists
            && (!exists || (now.st_size == before.st_size && SameTime(now.st_mtim, before.st_mtim))))
            return {};
        return SystemFailure("changed by another program meanwhile:", m_target, ESTALE);
    };
    if (Result<> unchanged = check(); !unchanged)
        return unchanged;
    if (m_beforeRename) {
        if (Result<> done = m_beforeRename(); !done)
            return done;
        // That may have taken long, or asked. What isn't there any more was put aside.
        if (m_original->exists && Original::Of(m_target).exists)
            if (Result<> unchanged = check(); !unchanged)
                return unchanged;
    }

    if (Result<> renamed = RenameFile(FromFileBytes(m_temporary), FromFileBytes(m_target), ifThere); !renamed)
        return SystemFailure("rename to", m_target, renamed.error().code);
    m_temporary.clear();

    const CDescriptor folder(m_syncs ? open(FolderOf(m_target).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC) : -1);
    if (folder)
        fsync(folder.Get()); // the new file is in place already: nothing to undo when this fails
    Drop();
    return {};
}

void CFileReplacement::Drop()
{
    m_file->close();
    if (!m_temporary.empty())
        unlink(m_temporary.c_str());
    m_temporary.clear();
    if (!m_target.empty()) {
        std::lock_guard lock(s_lock);
        s_inWork.erase(m_target);
        s_free.notify_all();
    }
    m_target.clear();
}

Result<> CopyRightsAndAttributes(const QString& from, const QString& to)
{
    const std::string source = ToFileBytes(from), target = ToFileBytes(to);
    const CDescriptor file(open(target.c_str(), O_RDONLY | O_CLOEXEC));
    struct stat data = {};
    if (!file || stat(source.c_str(), &data) != 0)
        return SystemFailure("copy the rights to", target);
    CopyAttributesAndRights(source, data.st_mode, file.Get());
    return {};
}

QString MakeTemporaryPath(const QString& path)
{
    const QString folder = path.left(path.lastIndexOf(u'/') + 1);
    for (;;)
        if (QString free = folder + QString::fromStdString(TemporaryName(QRandomGenerator::system()->generate()));
            !FileExists(free))
            return free;
}

Result<> ReplaceFile(const QString& path, QByteArrayView bytes)
{
    CFileReplacement file(path);
    if (Result<> opened = file.Open(); !opened)
        return opened;
    if (Result<> written = file.Write(bytes); !written)
        return written;
    return file.Commit();
}

} // namespace orv
