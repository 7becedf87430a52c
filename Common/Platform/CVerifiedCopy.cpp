#include "Common/Platform/CVerifiedCopy.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Private/SystemCalls.h"

#include <fcntl.h>
#include <sys/stat.h>

#define XXH_INLINE_ALL
#include <xxhash.h>

namespace orv {

struct CContentHasher::State {
    XXH3_state_t hash;
};

CContentHasher::CContentHasher()
    : m_state(std::make_unique<State>())
{
    XXH3_128bits_reset(&m_state->hash);
}

CContentHasher::~CContentHasher() = default;
CContentHasher::CContentHasher(CContentHasher&&) noexcept = default;

void CContentHasher::Add(QByteArrayView bytes)
{
    XXH3_128bits_update(&m_state->hash, bytes.data(), size_t(bytes.size()));
}

ContentHash CContentHasher::Get() const
{
    const XXH128_hash_t hash = XXH3_128bits_digest(&m_state->hash);
    return {hash.high64, hash.low64};
}

namespace {

constexpr size_t BlockSize = 4096, BufferSize = 4 << 20; // direct reading wants whole blocks at whole places

Result<ContentHash> HashWith(int extraFlags, const std::string& path, const std::function<bool()>& goOn)
{
    const CDescriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | extraFlags));
    struct stat data = {};
    if (!file || fstat(file.Get(), &data) != 0)
        return SystemFailure("open", path);
    if (fsync(file.Get()) != 0)
        return SystemFailure("write", path);
    posix_fadvise(file.Get(), 0, 0, POSIX_FADV_DONTNEED);

    const std::unique_ptr<std::byte, decltype(&std::free)> buffer(
        static_cast<std::byte*>(std::aligned_alloc(BlockSize, BufferSize)), &std::free);
    CContentHasher hasher;
    for (off_t done = 0; done < data.st_size;) {
        if (goOn && !goOn())
            return SystemFailure("read", path, ECANCELED);
        const ssize_t count = pread(file.Get(), buffer.get(), BufferSize, done);
        if (count < 0 && errno == EINTR)
            continue;
        if (count <= 0)
            return SystemFailure("read", path, count == 0 ? EIO : errno);
        hasher.Add(QByteArrayView(buffer.get(), count));
        done += count;
    }
    return hasher.Get();
}

} // namespace

Result<ContentHash> HashFileOnDisk(const QString& path, const std::function<bool()>& goOn)
{
    const std::string file = ToFileBytes(path);
    Result<ContentHash> hash = HashWith(O_DIRECT, file, goOn);
    if (!hash && hash.error().code == EINVAL) // not every file system can
        hash = HashWith(0, file, goOn);
    return hash;
}

CVerifiedCopy::CVerifiedCopy(const QStringList& targets)
    : m_targets(targets)
{
    for (const QString& target : targets)
        m_files.push_back(std::make_unique<CFileReplacement>(target, CFileReplacement::Links::Replace));
}

CVerifiedCopy::~CVerifiedCopy() = default;

Result<> CVerifiedCopy::Open()
{
    for (const auto& file : m_files)
        if (Result<> opened = file->Open(); !opened)
            return opened;
    return {};
}

Result<> CVerifiedCopy::Write(QByteArrayView bytes)
{
    m_hasher.Add(bytes);
    for (const auto& file : m_files)
        if (Result<> written = file->Write(bytes); !written)
            return written;
    return {};
}

void CVerifiedCopy::TakePropertiesFrom(const QString& path)
{
    for (const auto& file : m_files)
        file->TakePropertiesFrom(path);
}

Result<> CVerifiedCopy::Commit(FileTime modified, const std::function<bool()>& goOn)
{
    const ContentHash wanted = GetHash();
    QStringList arrived;
    for (qsizetype i = 0; i < m_targets.size(); ++i) {
        CFileReplacement& file = *m_files[size_t(i)];
        file.SetModifiedTime(modified);
        file.BeforeRename([&]() -> Result<> {
            const auto there = HashFileOnDisk(FromFileBytes(file.TemporaryPath()), goOn);
            if (!there)
                return tl::unexpected(there.error());
            if (*there != wanted)
                return SystemFailure("the disk changed what was written:", file.TemporaryPath(), EBADMSG);
            return m_beforeAppearing ? m_beforeAppearing(m_targets[i]) : Result<>();
        });
        if (Result<> done = file.Commit(m_beforeAppearing ? IfThere::Replace : IfThere::Fail); !done) {
            m_files.clear();
            for (const QString& path : arrived)
                if (Result<> removed = DeleteFile(path); !removed)
                    qWarning("%s", removed.error().message.c_str());
            return done;
        }
        arrived << m_targets[i];
    }
    return {};
}

QStringList CVerifiedCopy::GetTemporaryPaths() const
{
    QStringList paths;
    for (const auto& file : m_files)
        paths << FromFileBytes(file->TemporaryPath());
    return paths;
}

} // namespace orv
