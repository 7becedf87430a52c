#include "Common/ArchiveFiles/CArchiveFile.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Machine.h"
#include "Common/Platform/Volumes.h"
#include "Common/PlugIns/Worker/CPacket.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <thread>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr uint64_t MostInMemory = 256 << 20;
constexpr uint64_t SpaceLeft = 512 << 20; // on a disk that we fill with what can be read again
constexpr int DeepestPath = 100;          // people have no such folders; who wants to harm us has
constexpr size_t MostNodes = 2'000'000;   // half a gigabyte
constexpr size_t IdleHandles = 8;
constexpr auto HelperStart = 10ms; // about: most members are read faster than another helper is there
constexpr uint64_t MostRecent = 96 << 20;
constexpr size_t MostProofs = 100; // of a password

int GetPriority()
{
    return getpriority(PRIO_PROCESS, id_t(gettid()));
}

Result<std::unique_ptr<QFile>> Adopt(int descriptor)
{
    auto file = std::make_unique<QFile>();
    if (descriptor < 0 || !file->open(descriptor, QIODevice::ReadWrite, QFileDevice::AutoCloseHandle))
        return Failure("no place for what an archive holds", errno);
    return file;
}

// Films, mostly; layered files, scans and other archives get as large.
bool BeginsLikeALargeFile(QByteArrayView bytes)
{
    constexpr std::pair<qsizetype, QByteArrayView> marks[] = {{4, "ftyp"}, {4, "moov"}, {4, "mdat"}, {4, "wide"},
        {4, "free"}, {4, "skip"}, {0, "RIFF"}, {0, "\x1A\x45\xDF\xA3"}, {0, "\x30\x26\xB2\x75"}, {0, {"\0\0\1\xBA", 4}},
        {0, {"\0\0\1\xB3", 4}}, {0, {"\x47\x40\0", 3}}, {4, {"\x47\x40\0", 3}}, {0, {"II*\0", 4}}, {0, {"MM\0*", 4}},
        {0, {"II+\0", 4}}, {0, {"MM\0+", 4}}, {0, "8BPS"}, {0, "PK\3\4"}, {0, "7z\xBC\xAF"}, {0, "Rar!"}};
    return std::ranges::any_of(marks,
        [&](const auto& mark) { return bytes.sliced(std::min(mark.first, bytes.size())).startsWith(mark.second); });
}

} // namespace

Result<std::unique_ptr<QFile>> MakeNamelessFile(uint64_t size, bool isSecret)
{
    if (size > MostInMemory && isSecret && size > GetMachineFacts().memoryFree / 2)
        return Failure("too little memory for a secret of " + std::to_string(size) + " bytes", ENOMEM);
    if (size <= MostInMemory || isSecret)
        return Adopt(memfd_create("orv-archive", MFD_CLOEXEC));
    const QString folder = GetKnownFolder(KnownFolder::Temporary);
    if (const auto space = GetDiskSpace(folder); space && space->free < size + SpaceLeft)
        return Failure("no room to unpack " + std::to_string(size) + " bytes", ENOSPC);
    return Adopt(open(ToFileBytes(folder).c_str(), O_TMPFILE | O_RDWR | O_CLOEXEC, 0600));
}

Error ExplainArchiveError(int plugInError)
{
    const auto explain = [](int text) { return Error{Str(text).toStdString(), 0}; };
    switch (plugInError) {
    case PlugInPassword:
        return explain(TextId(227004, "its password isn't known"));
    case PlugInCancelled:
        return {"stopped", ECANCELED};
    case PlugInNoMemory:
        return {"too little memory for an archive", ENOMEM};
    case ORV_E_IO:
        return {"an archive can't be read or written", EIO};
    case PlugInUnsupported:
        return explain(TextId(227001, "it is encrypted or packed in a way that can't be read here"));
    case PlugInMissingFunction:
        return explain(TextId(227002, "the plug-in for archives is missing or switched off"));
    default:
        return explain(TextId(227003, "the archive is damaged"));
    }
}

CArchiveFile::CArchiveFile(std::shared_ptr<QFile> file, bool isSecret, const QString& path)
    : m_path(path)
    , m_isSecret(isSecret)
    , m_file(std::move(file))
{
    fstat(m_file->handle(), &m_onDisk);
}

CArchiveFile::~CArchiveFile() = default;

Result<std::shared_ptr<QFile>> CArchiveFile::GetFile()
{
    const std::lock_guard lock(m_lock);
    if (m_file)
        return m_file;
    auto file = OpenFile(m_path);
    if (!file)
        return tl::unexpected(file.error());
    struct stat now { };
    if (fstat((*file)->handle(), &now) != 0 || now.st_dev != m_onDisk.st_dev || now.st_ino != m_onDisk.st_ino
        || now.st_size != m_onDisk.st_size || ToFileTime(now.st_mtim) != ToFileTime(m_onDisk.st_mtim))
        return Failure("another archive has taken its place", ESTALE);
    return m_file = std::move(*file);
}

void CArchiveFile::LetGoOfFile()
{
    decltype(m_idle) idle; // let go after the lock
    std::shared_ptr<QFile> file;
    const std::lock_guard lock(m_lock);
    if (m_path.isEmpty() || !m_lent.empty() || m_pass == Pass::Runs)
        return;
    idle.swap(m_idle);
    file.swap(m_file);
}

// ---- the tree

Result<> CArchiveFile::Load()
{
    std::call_once(m_loading, [this] {
        m_nodes.resize(1);
        m_nodes[Root].info.kind = FileKind::Folder;
        auto handle = TakeHandle();
        std::vector<CArchiveHandle::Member> members;
        const int result = handle ? (*handle)->List(members, m_flags) : 0;
        if (!handle)
            m_loaded = tl::unexpected(handle.error());
        else if (result != PlugInOk)
            m_loaded = tl::unexpected(ExplainArchiveError(result));
        if (handle)
            GiveBack(m_loaded ? std::move(*handle) : nullptr);
        if (!m_loaded)
            return;
        m_nodes.reserve(members.size() + 1);
        m_byName.reserve(qsizetype(members.size()));
        for (size_t i = 0; i < members.size(); ++i)
            AddMember(uint32_t(i), members[i]);
        m_copies = {};
    });
    return m_loaded;
}

int CArchiveFile::AddNode(int parent, const QString& name, FileKind kind)
{
    const int node = int(m_nodes.size());
    Node& added = m_nodes.emplace_back();
    added.name = name;
    added.parent = parent;
    added.info.kind = kind;
    added.info.isReadOnly = kind == FileKind::File; // no editor can write into it
    added.info.device = ~uint64_t(m_onDisk.st_ino); // never that of a disk
    added.info.inode = uint64_t(node);
    added.info.modified = ToFileTime(m_onDisk.st_mtim);
    m_nodes[size_t(parent)].children.push_back(node);
    m_byName.insert({parent, name}, node);
    return node;
}

void CArchiveFile::AddMember(uint32_t index, const CArchiveHandle::Member& member)
{
    m_lengths.push_back(member.length);
    std::string path = member.path;
    if (!(member.flags & ORV_M_BACKSLASHES)) // some programs write them between names, also beside slashes
        std::ranges::replace(path, '\\', '/');
    const bool isFolder = member.flags & ORV_M_FOLDER || path.ends_with('/');
    QStringList names;
    for (const QByteArray& part : QByteArray::fromStdString(path).split('/'))
        if (!part.isEmpty() && part != "." && part != "..") // they would lead out of the archive
            names.append(FromFileBytes({part.constData(), size_t(part.size())}));
    if (names.isEmpty() || names.size() > DeepestPath || member.flags & ORV_M_LINK || m_nodes.size() > MostNodes)
        return;

    int node = Root;
    for (qsizetype i = 0; i < names.size(); ++i) {
        const bool isFile = i + 1 == names.size() && !isFolder;
        QString name = names[i];
        int next = m_byName.value({node, name}, -1);
        // Two members of one name: both can be seen. A folder finds the number that it got before.
        for (int n = 0; next >= 0 && (isFile || m_nodes[size_t(next)].info.kind != FileKind::Folder);) {
            int& last = m_copies[{node, isFile ? names[i] : names[i] + u'/'}];
            n = last = isFile || n > 0 ? std::max(last, 1) + 1 : std::max(last, 2);
            const QString extension = GetExtension(names[i]);
            name = extension.isEmpty() ? names[i] + u" (%1)"_s.arg(n)
                                       : names[i].chopped(extension.size() + 1) + u" (%1)."_s.arg(n) + extension;
            next = m_byName.value({node, name}, -1);
        }
        node = next >= 0 ? next : AddNode(node, name, isFile ? FileKind::File : FileKind::Folder);
    }
    Node& last = m_nodes[size_t(node)];
    last.members.push_back(index);
    if (last.info.kind == FileKind::Folder) // keeps the time of the archive, by which others see that it has changed
        return;
    if (member.modified > 0)
        last.info.modified = ToFileTime(timespec{time_t(member.modified), 0});
    last.info.accessed = last.info.modified;
    last.info.size = member.length;
    last.isEncrypted = member.flags & ORV_M_ENCRYPTED;
    // An empty one proves little.
    const auto order = [this](int one) { return m_nodes[size_t(one)].info.size - 1; };
    if (last.isEncrypted && (m_smallestSecret < 0 || order(node) < order(m_smallestSecret)))
        m_smallestSecret = node;
}

int CArchiveFile::Find(const QString& path) const
{
    int node = Root;
    for (const auto& name : QStringView(path).tokenize(u'/', Qt::SkipEmptyParts))
        if (node = m_byName.value({node, name.toString()}, -1); node < 0)
            return -1;
    return node;
}

// ---- reading

Result<> CArchiveFile::Open(CArchiveHandle& handle)
{
    const auto file = GetFile();
    if (!file)
        return tl::unexpected(file.error());
    const int result = handle.Open((*file)->handle());
    return result == PlugInOk ? Result<>() : tl::unexpected(ExplainArchiveError(result));
}

Result<CArchiveFile::Handle> CArchiveFile::TakeHandle()
{
    const int priority = GetPriority(); // people don't wait for a helper of the background
    std::unique_lock lock(m_lock);
    const auto find = [&] { return std::ranges::find(m_idle, priority, &std::pair<int, Handle>::first); };
    m_givenBack.wait_for(lock, HelperStart, [&] { return find() != m_idle.end() || !m_lent.contains(priority); });
    Handle handle;
    if (const auto idle = find(); idle != m_idle.end()) {
        handle = std::move(idle->second);
        m_idle.erase(idle);
    }
    m_lent.insert(priority);
    lock.unlock();
    if (handle)
        return handle;
    handle = std::make_unique<CArchiveHandle>();
    if (const auto opened = Open(*handle); !opened) {
        GiveBack(nullptr);
        return tl::unexpected(opened.error());
    }
    return handle;
}

void CArchiveFile::GiveBack(Handle handle)
{
    decltype(m_idle) lost;
    {
        const std::lock_guard lock(m_lock);
        m_lent.extract(GetPriority());
        if (!handle)
            lost.swap(m_idle); // who killed one may have killed them all
        else if (m_idle.size() < IdleHandles)
            m_idle.emplace_back(GetPriority(), std::move(handle));
    }
    m_givenBack.notify_all();
}

// The same contents, with a place of its own in them.
static std::unique_ptr<QFile> OpenAgain(const QFile& file)
{
    const int descriptor = open(("/proc/self/fd/" + std::to_string(file.handle())).c_str(), O_RDONLY | O_CLOEXEC);
    auto again = std::make_unique<QFile>();
    return descriptor >= 0 && again->open(descriptor, QIODevice::ReadOnly, QFileDevice::AutoCloseHandle)
        ? std::move(again)
        : nullptr;
}

std::unique_ptr<QFile> CArchiveFile::FindRecent(int node)
{
    const std::lock_guard lock(m_lock);
    const auto known = std::ranges::find(m_recent, node, &Recent::node);
    if (known == m_recent.end())
        return {};
    m_recent.splice(m_recent.begin(), m_recent, known);
    return OpenAgain(*m_recent.front().file);
}

Result<std::unique_ptr<QFile>> CArchiveFile::Read(
    int node, const QStringList& passwords, const PlugInProgress& progress)
{
    if (auto recent = FindRecent(node))
        return recent;
    auto file = Extract(node, passwords, progress);
    auto again = file && uint64_t((*file)->size()) <= MostRecent ? OpenAgain(**file) : nullptr;
    if (!again)
        return file;
    std::list<Recent> old; // let go after the lock
    const std::lock_guard lock(m_lock);
    m_recent.push_front({node, std::move(*file)});
    uint64_t total = 0;
    for (auto kept = m_recent.begin(); kept != m_recent.end(); ++kept)
        if ((total += uint64_t(kept->file->size())) > MostRecent) {
            old.splice(old.end(), m_recent, kept, m_recent.end());
            break;
        }
    return again;
}

Result<std::unique_ptr<QFile>> CArchiveFile::Extract(
    int node, const QStringList& passwords, const PlugInProgress& progress)
{
    const Node& file = GetNode(node);
    if (file.members.empty() || file.info.kind != FileKind::File)
        return Failure("a folder of an archive can't be read", EISDIR);
    if (file.isEncrypted && !(m_flags & ORV_A_RANDOM))
        return tl::unexpected(ExplainArchiveError(PlugInUnsupported));
    if (!(m_flags & ORV_A_RANDOM) && BeginPass())
        return ReadFromPass(node, progress);
    auto target = MakeNamelessFile(file.info.size, m_isSecret);
    if (!target)
        return target;
    Result<int> result = ExtractTo(**target, node, passwords.value(0), progress);
    for (qsizetype i = 1; i < passwords.size() && result == PlugInPassword; ++i)
        result = ExtractTo(**target, node, passwords[i], progress);
    if (result == PlugInOk)
        return target;
    const std::lock_guard lock(m_lock);
    if (result == PlugInPassword && !m_passwords.isEmpty()) {
        if ((*target)->size() > 0) // its password is known, and what comes out is damaged
            return tl::unexpected(ExplainArchiveError(PlugInDamaged));
        m_locked.insert(node);
    }
    return tl::unexpected(result ? ExplainArchiveError(*result) : result.error());
}

Result<int> CArchiveFile::ExtractTo(QFile& target, int node, const QString& password, const PlugInProgress& progress)
{
    for (bool isFirst = true;; isFirst = false) {
        auto handle = TakeHandle();
        if (!handle)
            return tl::unexpected(handle.error());
        const int result = (*handle)->Extract(GetNode(node).members.front(), password, target.handle(), progress);
        const bool hasCrashed = result == CodecLease::Crashed;
        GiveBack(hasCrashed ? nullptr : std::move(*handle));
        if (!hasCrashed || !isFirst) // else its helper may have been killed while it waited
            return result;
    }
}

Result<> CArchiveFile::ReadThrough(int node, const QStringList& passwords, const IContainedFiles::Take& take)
{
    if (GetNode(node).info.size <= MostInMemory || !(m_flags & ORV_A_RANDOM)) {
        const auto whole = Read(node, passwords);
        return whole ? orv::ReadThrough(**whole, take) : tl::unexpected(whole.error());
    }
    bool hasBegun = false;
    const auto takeFirst = [&](QByteArrayView bytes) {
        hasBegun = true;
        return take(bytes);
    };
    Result<> read = Stream(node, passwords.value(0), takeFirst);
    for (qsizetype i = 1; i < passwords.size() && !read && !hasBegun; ++i)
        read = Stream(node, passwords[i], takeFirst);
    return read;
}

Result<> CArchiveFile::Stream(int node, const QString& password, const IContainedFiles::Take& take)
{
    CArchiveHandle handle;
    if (auto opened = Open(handle); !opened)
        return opened;
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0)
        return Failure("no pipe for what an archive holds", errno);
    QFile out;
    CPassedFile in(ends[1]);
    fcntl(in.Get(), F_SETFL, O_NONBLOCK); // the helper tells that it waits for us
    if (!out.open(ends[0], QIODevice::ReadOnly | QIODevice::Unbuffered, QFileDevice::AutoCloseHandle))
        return Failure("no pipe for what an archive holds", EMFILE);
    int result = PlugInOk;
    std::thread extraction([&] {
        result = handle.Extract(GetNode(node).members.front(), password, in.Get());
        in = {};
    });
    const Result<> copied = orv::ReadThrough(out, take);
    out.close(); // ends the extraction, too
    extraction.join();
    return !copied || result == PlugInOk ? copied : tl::unexpected(ExplainArchiveError(result));
}

bool CArchiveFile::IsRightPassword(const QString& password, const PlugInProgress& progress)
{
    if (m_smallestSecret < 0)
        return true;
    std::vector<int> secrets; // each may have a password of its own
    {
        const std::lock_guard lock(m_lock);
        if (m_locked.empty() && !m_passwords.isEmpty())
            return m_passwords.contains(password);
        secrets.assign(m_locked.begin(), m_locked.end());
    }
    if (secrets.empty()) {
        secrets.push_back(m_smallestSecret); // mostly all have the same, and this one tells it soonest
        for (int node = 0; node < int(m_nodes.size()); ++node)
            if (GetNode(node).isEncrypted && node != m_smallestSecret)
                secrets.push_back(node);
    }
    // Those that came in one go have one password, so some of thousands tell enough.
    for (size_t i = 0; i < secrets.size(); i += 1 + secrets.size() / MostProofs) {
        if (progress && !progress(0, 0))
            return false;
        if (!Opens(secrets[i], password, progress))
            continue;
        const std::lock_guard lock(m_lock);
        m_passwords.append(password);
        m_locked.clear();
        return true;
    }
    return false;
}

QString CArchiveFile::GetNameOfLocked()
{
    const std::lock_guard lock(m_lock);
    return m_locked.empty() ? QString() : GetNode(*m_locked.begin()).name;
}

// Of the old encryption, one wrong password in 256 opens a member, too, and gives nonsense; its checksum tells that at
// the end. A film that begins like one needn't be read so far.
bool CArchiveFile::Opens(int secret, const QString& password, const PlugInProgress& progress)
{
    if (GetNode(secret).info.size <= MostInMemory)
        return Extract(secret, {password}, progress).has_value(); // what was read before proves nothing
    bool isFirst = true, isKnown = false;
    const auto read = ReadThrough(secret, {password}, [&](QByteArrayView bytes) {
        isKnown = std::exchange(isFirst, false) && BeginsLikeALargeFile(bytes);
        return isKnown || (progress && !progress(0, 0)) ? Result<>(Failure("that is enough", ECANCELED)) : Result<>();
    });
    return isKnown || read;
}

// ---- archives that are read in one go

bool CArchiveFile::BeginPass()
{
    const std::lock_guard lock(m_lock);
    if (m_pass != Pass::NotBegun)
        return m_pass != Pass::Impossible;
    uint64_t total = 0;
    m_offsets.clear();
    for (const uint64_t length : m_lengths) {
        m_offsets.push_back(total);
        if (length > (uint64_t(1) << 62) - total) { // nonsense
            m_pass = Pass::Impossible;
            return false;
        }
        total += length;
    }
    m_offsets.push_back(total);
    auto file = MakeNamelessFile(total + m_lengths.size(), m_isSecret);
    m_pass = file ? Pass::Runs : Pass::Impossible;
    if (!file)
        return false;
    m_unpacked = std::move(*file);
    m_wasUnpacked = true;
    m_thread = std::jthread([this](const std::stop_token& quit) { RunPass(quit); });
    return true;
}

void CArchiveFile::RunPass(const std::stop_token& quit)
{
    const auto unpack = [&] {
        CArchiveHandle handle;
        return Open(handle)
            ? handle.ExtractAll(m_offsets, m_unpacked->handle(), [&](int, int) { return !quit.stop_requested(); })
            : int(ORV_E_IO);
    };
    int result = unpack();
    if (result == CodecLease::Crashed) // its helper may have been killed
        result = unpack();
    const std::lock_guard lock(m_lock);
    m_hasBrokenOff = result == CodecLease::Crashed || result == ORV_E_IO;
    m_pass = Pass::Ended; // what isn't marked as whole by now never will be
    m_passed.notify_all();
}

Result<std::unique_ptr<QFile>> CArchiveFile::ReadFromPass(int node, const PlugInProgress& progress)
{
    const Node& file = GetNode(node);
    const uint32_t member = file.members.front();
    const auto getMark = [&] {
        uint8_t mark = 0;
        return pread(m_unpacked->handle(), &mark, 1, off_t(m_offsets.back() + member)) == 1 ? mark : 0;
    };
    for (std::unique_lock lock(m_lock); getMark() == 0 && m_pass == Pass::Runs;) {
        m_passed.wait_for(lock, std::chrono::milliseconds(10));
        lock.unlock();
        if (progress && !progress(0, 0))
            return tl::unexpected(ExplainArchiveError(PlugInCancelled));
        lock.lock();
    }
    if (const int mark = getMark(); mark != 1)
        return tl::unexpected(ExplainArchiveError(mark == 0 && m_hasBrokenOff ? int(ORV_E_IO) : int(PlugInDamaged)));

    auto target = MakeNamelessFile(file.info.size, m_isSecret);
    if (!target)
        return target;
    QByteArray block(1 << 20, Qt::Uninitialized);
    for (uint64_t done = 0; done < file.info.size;) {
        const ssize_t got = pread(m_unpacked->handle(), block.data(),
            std::min(size_t(block.size()), size_t(file.info.size - done)), off_t(m_offsets[member] + done));
        if (got <= 0 || pwrite((*target)->handle(), block.constData(), size_t(got), off_t(done)) != got)
            return Failure("a member of an archive can't be copied", got < 0 ? errno : EIO);
        done += uint64_t(got);
    }
    return target;
}

} // namespace orv
