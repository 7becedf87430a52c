#include "Products/Mirell/Backup/Engine/CProvedCopies.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Threads/OnSeveralThreads.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Backup/Engine/BackupSet.h"

#include <QFile>
#include <QScopeGuard>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>
#include <mutex>
#include <ranges>
#include <set>

using orv::Failure;
using orv::Result;

namespace {

constexpr qsizetype BlockSize = 1 << 20;
constexpr int ReadersAtOnce = 4;
constexpr uint64_t BytesOfProof = 256 << 20; // enough for the disk to be busy, and little to read again after a stop

bool IsStopped(const orv::BytesDone& done, uint64_t bytes)
{
    return done && !done(bytes);
}

// The next one to read it gets what is on the disk. Waiting for the disk once more, after all files were written out
// together, would cost more than reading them.
enum class Written { Yes, Perhaps };
Result<> ForgetCached(const QString& path, Written written)
{
    const int file = open(orv::ToFileBytes(path).c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0)
        return Failure("open " + orv::ToFileBytes(path), errno);
    const int synced = written == Written::Yes ? 0 : fsync(file), error = errno;
    posix_fadvise(file, 0, 0, POSIX_FADV_DONTNEED);
    close(file);
    return synced == 0 ? Result<>() : Failure("sync " + orv::ToFileBytes(path), error);
}

// Of a copy that was killed, and of the archive, whose writer doesn't know of the journal.
void RemoveTemporaryFiles(const QString& folder)
{
    std::error_code error;
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::directory_iterator(orv::ToFileBytes(folder), error))
        if (const std::string name = entry.path().filename().native();
            orv::CFileReplacement::IsTemporaryName(name) || name.starts_with(BackupSet::Archive.toStdString()))
            files.push_back(entry.path());
    for (const auto& file : files)
        std::filesystem::remove(file, error);
}

} // namespace

CProvedCopies::CProvedCopies(QString folder)
    : m_folder(std::move(folder))
{
}

CProvedCopies::~CProvedCopies()
{
    m_isStopped = true;
    EndProof();
}

Result<> CProvedCopies::Begin()
{
    if (orv::FileExists(m_folder))
        return Failure("the folder is there already", EEXIST);
    if (auto made = orv::CreateFolders(m_folder); !made)
        return made;
    auto journal = orv::OpenFile(orv::PathCombine(m_folder, BackupSet::Journal),
        QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered);
    if (!journal) {
        static_cast<void>(orv::DeleteEmptyFolder(m_folder));
        return tl::unexpected(journal.error());
    }
    m_journal = std::move(*journal);
    m_journalInfo = orv::GetFileInfo(orv::PathCombine(m_folder, BackupSet::Journal)).value_or(orv::FileInfo());
    flock(m_journal->handle(), LOCK_EX | LOCK_NB); // as long as this program lives: see DiscardUnfinished
    return {};
}

bool CProvedCopies::IsThere() const
{
    const auto now = orv::GetFileInfo(orv::PathCombine(m_folder, BackupSet::Journal));
    return now && now->IsSameFile(m_journalInfo);
}

Result<> CProvedCopies::Note(const QString& place)
{
    const QByteArray line = QByteArray::fromStdString(orv::ToFileBytes(place)) + '\0';
    if (m_journal && m_journal->write(line) == line.size())
        return {};
    const bool isBroken = m_journal && m_journal->error() == QFileDevice::WriteError; // a full disk has another one
    return Failure("the journal can't be written", isBroken ? EIO : ENOSPC);
}

Result<> CProvedCopies::Copy(const QString& source, const QString& place, const orv::BytesDone& done)
{
    if (!IsThere())
        return Failure("the backup's drive has gone", ENODEV);
    const QString target = orv::PathCombine(m_folder, place);
    if (orv::FileExists(target))
        return Failure("the name is taken", EEXIST);
    const auto input = orv::OpenFile(source, QIODevice::ReadOnly | QIODevice::Unbuffered);
    if (!input)
        return tl::unexpected(input.error());
    struct stat before = {}, after = {};
    if (fstat((*input)->handle(), &before) != 0 || !S_ISREG(before.st_mode))
        return Failure("not a file", EINVAL);
    if (auto noted = Note(place); !noted)
        return noted;
    QStringList folders;
    const auto undo = qScopeGuard([&] { // the drive may have gone a moment ago: these lie in its place then
        if (folders.isEmpty() || IsThere())
            return;
        static_cast<void>(orv::DeleteFile(target));
        for (const QString& folder : folders | std::views::reverse)
            static_cast<void>(orv::DeleteEmptyFolder(folder));
    });
    if (auto made = orv::CreateFolders(orv::GetParentPath(target), &folders); !made)
        return made;

    orv::CFileReplacement output(target, orv::CFileReplacement::Links::Replace);
    output.TakePropertiesFrom(source);
    output.SyncLater();
    if (auto opened = output.Open(); !opened)
        return opened;
    orv::CSha256 hash;
    QByteArray block(BlockSize, Qt::Uninitialized);
    uint64_t size = 0;
    for (;;) {
        const qint64 count = (*input)->read(block.data(), block.size());
        if (count < 0)
            return Failure("reading failed: " + (*input)->errorString().toStdString(), EIO);
        if (count == 0)
            break;
        const auto bytes = QByteArrayView(block).first(count);
        hash.Add(bytes);
        if (auto written = output.Write(bytes); !written)
            return written;
        size += static_cast<uint64_t>(count);
        if (IsStopped(done, static_cast<uint64_t>(count)))
            return Failure("stopped", ECANCELED);
    }
    if (fstat((*input)->handle(), &after) != 0 || after.st_size != before.st_size
        || after.st_mtim.tv_sec != before.st_mtim.tv_sec || after.st_mtim.tv_nsec != before.st_mtim.tv_nsec)
        return Failure("it was changed while it was copied", ESTALE);
    if (auto committed = output.Commit(orv::IfThere::Fail); !committed)
        return committed;
    m_unproved.push_back({place, hash.Finish(), size});
    m_unprovedBytes += size;
    if (m_unprovedBytes >= BytesOfProof)
        StartProof(done);
    return {};
}

Result<> CProvedCopies::Write(const QString& place, QByteArrayView bytes)
{
    if (auto noted = Note(place); !noted)
        return noted;
    orv::CSha256 hash;
    hash.Add(bytes);
    m_sums.Set(place, hash.Finish());
    return orv::ReplaceFile(orv::PathCombine(m_folder, place), bytes);
}

Result<> CProvedCopies::Add(const QString& place, const orv::BytesDone& done)
{
    const QString path = orv::PathCombine(m_folder, place);
    if (auto forgotten = ForgetCached(path, Written::Perhaps); !forgotten)
        return forgotten;
    auto sum = orv::HashFile(path, done);
    if (!sum)
        return tl::unexpected(sum.error());
    m_sums.Set(place, *sum);
    return {};
}

void CProvedCopies::Remove(const QString& place)
{
    std::erase_if(m_unproved, [&](const Copied& copied) { return copied.place == place; });
    static_cast<void>(orv::DeleteFile(orv::PathCombine(m_folder, place)));
}

// --- Proof

void CProvedCopies::StartProof(const orv::BytesDone& done)
{
    EndProof();
    m_unprovedBytes = 0;
    for (const Copied& copied : m_unproved)
        m_sums.Set(copied.place, copied.sum);
    m_proof = std::async(std::launch::async, [this, done, files = std::exchange(m_unproved, {})] {
        // All of them go to the disk first: one by one it would be asked to wait for each.
        const auto written = orv::SyncDisk(m_folder) ? Written::Yes : Written::Perhaps;
        QStringList bad;
        std::mutex lock; // guards the list
        std::atomic<size_t> next = 0;
        orv::OnSeveralThreads(ReadersAtOnce, [&] {
            for (size_t i = next++; i < files.size(); i = next++) {
                const QString path = orv::PathCombine(m_folder, files[i].place);
                const bool isSafe = !m_isStopped && ForgetCached(path, written);
                const auto sum = isSafe ? orv::HashFile(path,
                                     [&](uint64_t bytes) {
                                         if (IsStopped(done, bytes))
                                             m_isStopped = true;
                                         return !m_isStopped;
                                     })
                                        : Result<QByteArray>(Failure("it isn't on the disk"));
                if (!sum || *sum != files[i].sum) {
                    const std::lock_guard guard(lock);
                    bad << files[i].place;
                }
            }
        });
        return bad;
    });
}

void CProvedCopies::EndProof()
{
    if (m_proof.valid())
        m_bad << m_proof.get();
}

QStringList CProvedCopies::Prove(const orv::BytesDone& done)
{
    StartProof(done);
    EndProof();
    for (const QString& place : m_bad) {
        m_sums.Remove(place);
        static_cast<void>(orv::DeleteFile(orv::PathCombine(m_folder, place)));
    }
    return std::exchange(m_bad, {});
}

// --- Taking back

void CProvedCopies::Keep()
{
    m_journal.reset();
    static_cast<void>(orv::DeleteFile(orv::PathCombine(m_folder, BackupSet::Journal)));
}

void CProvedCopies::Discard()
{
    m_isStopped = true;
    EndProof();
    if (std::exchange(m_journal, nullptr))
        DiscardUnfinished(m_folder);
}

bool CProvedCopies::DiscardUnfinished(const QString& folder)
{
    const QString journal = orv::PathCombine(folder, BackupSet::Journal);
    if (orv::StaysSilent(orv::GetParentPath(folder)) || !orv::FileExists(journal)
        || orv::FileExists(orv::PathCombine(folder, BackupSet::Descriptor)))
        return false;
    auto file = orv::OpenFile(journal, QIODevice::ReadOnly);
    if (!file || (flock((*file)->handle(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK))
        return false; // another program is just making it
    const auto noted = orv::ReadWholeFile(journal, 1 << 30);
    if (!noted)
        return false;
    std::set<QString, std::greater<>> folders; // the inner ones come before those that hold them
    for (const QByteArray& bytes : noted->split('\0')) {
        const QString place = orv::FromFileBytes(bytes.toStdString());
        const QString path = orv::PathCombine(folder, place);
        if (place.isEmpty() || place.split(u'/').contains(u".."))
            continue;
        static_cast<void>(orv::DeleteFile(path));
        for (QString parent = orv::GetParentPath(path); parent.size() > folder.size();
             parent = orv::GetParentPath(parent))
            folders.insert(parent);
    }
    folders.insert(folder);
    static_cast<void>(orv::DeleteFile(journal));
    file->reset(); // on a share, a deleted file stays in its folder under another name while it is open
    for (const QString& each : folders) {
        RemoveTemporaryFiles(each);
        static_cast<void>(orv::DeleteEmptyFolder(each)); // stays when somebody has put something there
    }
    return true;
}
