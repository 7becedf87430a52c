#include "Common/XBase/Private/File.h"

#include "Common/XBase/Private/Failure.h"
#include "Common/XBase/Status.h"

#include <fcntl.h>
#include <strings.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/uio.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <map>

namespace xbase::Private {

namespace {

constexpr size_t s_largestInMemory = 16 << 20;

std::atomic<int64_t> s_writesLeft{-1}; // below 0: no stop is set
std::atomic<int64_t> s_writes{0};
std::atomic<bool> s_stopped{false};
std::atomic<WriteStop::Kind> s_stopKind{WriteStop::Kill};

[[noreturn]] void Fail(const char* tried, const std::string& path, int error = errno)
{
    throw Failure(error == ENOENT ? FileMissing : FileFailed, std::string(tried) + " " + path, error);
}

// A full disk still takes what overwrites bytes that have their place.
bool NeedsSpace(int descriptor, uint64_t offset, size_t length)
{
    const off_t hole = lseek(descriptor, static_cast<off_t>(offset), SEEK_HOLE);
    return hole < 0 || static_cast<uint64_t>(hole) < offset + length;
}

void CheckStop(const std::string& path, int descriptor = -1, uint64_t offset = 0, size_t length = 0)
{
    if (s_writesLeft.load(std::memory_order_relaxed) < 0)
        return;
    ++s_writes;
    if (!s_stopped && s_writesLeft-- > 0)
        return;
    s_writesLeft = 0;
    s_stopped = true;
    if (s_stopKind == WriteStop::Kill)
        Fail("Stopped before writing to", path, EIO);
    if (descriptor >= 0 && NeedsSpace(descriptor, offset, length))
        Fail("Writing to", path, ENOSPC);
}

int OpenDescriptor(const std::string& path, File::Access access)
{
    return open(path.c_str(), (access == File::Access::Write ? O_RDWR : O_RDONLY) | O_CLOEXEC);
}

} // namespace

void WriteStop::After(int64_t writes, Kind kind)
{
    s_stopped = false;
    s_stopKind = kind;
    s_writes = 0;
    s_writesLeft = writes;
}

bool WriteStop::Off()
{
    s_writesLeft = -1;
    return s_stopped.exchange(false);
}

int64_t WriteStop::Count()
{
    return s_writes;
}

std::shared_ptr<File> File::Open(const std::string& path, Access access)
{
    const int descriptor = OpenDescriptor(path, access);
    if (descriptor < 0) {
        if (errno == ENOENT)
            return nullptr;
        Fail("Opening", path);
    }
    std::shared_ptr<File> file(new File);
    file->m_descriptor = descriptor;
    file->m_access = access;
    file->m_path = path;
    return file;
}

std::shared_ptr<File> File::OpenCommon(const std::string& path, Access access)
{
    static std::mutex s_lock; // guards the map
    static std::map<Identity, std::weak_ptr<File>> s_files;

    auto file = Open(path, access);
    if (!file)
        return nullptr;
    const auto identity = file->Identify();
    if (!identity)
        Fail("Looking at", path);

    // The entry of a closed file stays until its number is used again; there are as many as tables.
    const std::scoped_lock guard(s_lock);
    auto& known = s_files[*identity];
    if (auto common = known.lock())
        return common;
    known = file;
    return file;
}

std::shared_ptr<File> File::Create(const std::string& path)
{
    CheckStop(path);
    const int descriptor = open(path.c_str(), O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
    if (descriptor < 0)
        Fail("Creating", path);
    std::shared_ptr<File> file(new File);
    file->m_descriptor = descriptor;
    file->m_path = path;
    return file;
}

std::shared_ptr<File> File::Temporary(std::string folder)
{
    std::shared_ptr<File> file(new File);
    file->m_path = "a temporary table";
    file->m_tempFolder = std::move(folder);
    return file;
}

File::~File()
{
    if (m_descriptor < 0)
        return;
    // A process that is just being started has copies of our descriptors, and with them our locks, until it runs its
    // own program. Somebody who opens the table meanwhile would find it busy.
    Unlock(0, 0); // from the first byte to the end
    close(m_descriptor);
}

size_t File::Read(uint64_t offset, void* to, size_t length) const
{
    auto* out = static_cast<char*>(to);
    size_t done = 0;
    if (m_descriptor < 0) {
        if (offset < m_memory.size()) {
            done = std::min<size_t>(length, m_memory.size() - offset);
            std::memcpy(out, m_memory.data() + offset, done);
        }
    } else {
        while (done < length) {
            const ssize_t got = pread(m_descriptor, out + done, length - done, static_cast<off_t>(offset + done));
            if (got == 0)
                break;
            if (got > 0)
                done += static_cast<size_t>(got);
            else if (errno != EINTR)
                Fail("Reading", m_path);
        }
    }
    std::memset(out + done, 0, length - done);
    return done;
}

void File::ReadPieces(uint64_t offset, std::span<uint8_t* const> pieces, size_t pieceLength) const
{
    std::array<iovec, 16> places{};
    size_t done = 0;
    if (m_descriptor >= 0 && pieces.size() <= places.size()) {
        std::ranges::transform(pieces, places.begin(), [&](uint8_t* piece) { return iovec{piece, pieceLength}; });
        const ssize_t got
            = preadv(m_descriptor, places.data(), static_cast<int>(pieces.size()), static_cast<off_t>(offset));
        done = got < 0 ? 0 : static_cast<size_t>(got) / pieceLength; // whole ones; the rest is read again or fails
    }
    for (; done < pieces.size(); ++done)
        Read(offset + done * pieceLength, pieces[done], pieceLength);
}

void File::Write(uint64_t offset, const void* from, size_t length)
{
    const auto* in = static_cast<const char*>(from);
    if (m_descriptor < 0) {
        if (offset + length > m_memory.size())
            Resize(offset + length);
        if (m_descriptor < 0) {
            std::memcpy(m_memory.data() + offset, in, length);
            return;
        }
    }

    CheckWriteStop(offset, length);
    while (length > 0) {
        const ssize_t put = pwrite(m_descriptor, in, length, static_cast<off_t>(offset));
        if (put < 0) {
            if (errno == EINTR)
                continue;
            Fail("Writing to", m_path);
        }
        in += put;
        offset += static_cast<uint64_t>(put);
        length -= static_cast<size_t>(put);
    }
}

uint64_t File::Size() const
{
    if (m_descriptor < 0)
        return m_memory.size();
    struct stat status { };
    if (fstat(m_descriptor, &status) != 0)
        Fail("Looking at", m_path);
    return static_cast<uint64_t>(status.st_size);
}

void File::Resize(uint64_t size)
{
    if (m_descriptor < 0 && size <= s_largestInMemory) {
        if (size > m_memory.capacity())
            m_memory.reserve(std::max<size_t>(size, 2 * m_memory.capacity()));
        m_memory.resize(size);
        return;
    }
    if (m_descriptor < 0) {
        const std::string folder = m_tempFolder.empty() ? "/var/tmp" : m_tempFolder;
        int descriptor = open(folder.c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600);
        if (descriptor < 0) { // some file systems can't make a file without a name
            std::string name = folder + "/tableXXXXXX";
            descriptor = mkostemp(name.data(), O_CLOEXEC);
            if (descriptor >= 0)
                unlink(name.c_str());
        }
        if (descriptor < 0)
            Fail("Creating a temporary file in", folder);
        m_descriptor = descriptor;
        const std::vector<char> memory = std::move(m_memory);
        m_memory = {};
        Write(0, memory.data(), memory.size());
    }
    CheckStop(m_path);
    if (ftruncate(m_descriptor, static_cast<off_t>(size)) != 0)
        Fail("Resizing", m_path);
}

void File::Sync()
{
    if (m_descriptor >= 0 && fdatasync(m_descriptor) != 0)
        Fail("Syncing", m_path);
}

bool File::IsAt(const std::string& path) const
{
    struct stat own { };
    struct stat there { };
    return fstat(m_descriptor, &own) == 0 && stat(path.c_str(), &there) == 0 && own.st_dev == there.st_dev
        && own.st_ino == there.st_ino;
}

bool File::IsLocal() const
{
    constexpr uint32_t shared[]
        = {0x6969 /* NFS */, 0x517B, 0xFF534D42, 0xFE534D42 /* SMB */, 0x65735546 /* FUSE */, 0x01021997 /* 9P */};
    struct statfs status { };
    return fstatfs(m_descriptor, &status) == 0
        && std::ranges::find(shared, static_cast<uint32_t>(status.f_type)) == std::end(shared);
}

std::optional<File::Identity> File::Identify() const
{
    struct stat status { };
    if (m_descriptor < 0 || fstat(m_descriptor, &status) != 0)
        return {};
    return Identity{status.st_dev, status.st_ino, m_access};
}

char* File::Map(size_t length) const
{
    if (m_descriptor < 0 || !IsLocal())
        return nullptr;
    // A mapping keeps its file open, and the locks with it: it gets a file of its own.
    const int own = OpenDescriptor("/proc/self/fd/" + std::to_string(m_descriptor), m_access);
    if (own < 0)
        return nullptr;
    void* bytes = mmap(nullptr, length, PROT_READ | (m_access == Access::Write ? PROT_WRITE : 0), MAP_SHARED, own, 0);
    close(own);
    return bytes == MAP_FAILED ? nullptr : static_cast<char*>(bytes);
}

void File::CheckWriteStop(uint64_t offset, size_t length) const
{
    CheckStop(m_path, m_descriptor, offset, length);
}

bool File::TryLock(Lock kind, uint64_t first, uint64_t count)
{
    struct flock lock { };
    lock.l_type = kind == Lock::Exclusive ? F_WRLCK : F_RDLCK;
    lock.l_whence = SEEK_SET;
    lock.l_start = static_cast<off_t>(first);
    lock.l_len = static_cast<off_t>(count);
    while (fcntl(m_descriptor, F_OFD_SETLK, &lock) != 0) {
        if (errno == EAGAIN || errno == EACCES)
            return false;
        if (errno != EINTR)
            Fail("Locking", m_path);
    }
    return true;
}

void File::Unlock(uint64_t first, uint64_t count)
{
    struct flock lock { };
    lock.l_type = F_UNLCK;
    lock.l_whence = SEEK_SET;
    lock.l_start = static_cast<off_t>(first);
    lock.l_len = static_cast<off_t>(count);
    fcntl(m_descriptor, F_OFD_SETLK, &lock); // can only fail when there was no lock
}

bool File::IsLocked(uint64_t byte) const
{
    struct flock lock { };
    lock.l_type = F_RDLCK;
    lock.l_whence = SEEK_SET;
    lock.l_start = static_cast<off_t>(byte);
    lock.l_len = 1;
    return fcntl(m_descriptor, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

int File::Detach()
{
    return std::exchange(m_descriptor, -1);
}

bool RenameFile(const std::string& from, const std::string& to)
{
    CheckStop(from);
    if (rename(from.c_str(), to.c_str()) == 0)
        return true;
    if (errno != ENOENT)
        Fail("Renaming", from);
    return false;
}

bool RemoveFile(const std::string& path)
{
    CheckStop(path);
    if (unlink(path.c_str()) == 0)
        return true;
    if (errno != ENOENT)
        Fail("Removing", path);
    return false;
}

bool FileExists(const std::string& path)
{
    return access(path.c_str(), F_OK) == 0;
}

std::string NameOnDisk(const std::string& path)
{
    if (FileExists(path))
        return path;
    const std::filesystem::path wanted(path);
    const auto folder = wanted.has_parent_path() ? wanted.parent_path() : std::filesystem::path(".");
    std::error_code error;
    for (std::filesystem::directory_iterator at(folder, error), end; !error && at != end; at.increment(error))
        if (strcasecmp(at->path().filename().c_str(), wanted.filename().c_str()) == 0)
            return at->path();
    return path;
}

} // namespace xbase::Private
