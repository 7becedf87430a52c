// How the store's file is opened, shared with other programs, mended, and kept writable on a full disk.
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/OldSettings.h"
#include "Common/Platform/Private/CRegistryStore.h"

#include <QDateTime>
#include <QLoggingCategory>

#include <fcntl.h>
#include <linux/fs.h>
#include <sqlite3.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>
#include <system_error>
#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using namespace std::string_view_literals;

namespace orv {

namespace {

Q_LOGGING_CATEGORY(logRegistry, "orv.registry")

constexpr int s_layout = 1;     // of the tables
constexpr int s_longLog = 1000; // pages
constexpr std::chrono::milliseconds s_patienceToOpen = 5s, s_patienceWithLocked = 10ms;

QString& FileToUse()
{
    static QString file;
    return file;
}

QString UsersFile()
{
    return GetKnownFolder(KnownFolder::Settings) + u"/Settings.db"_s;
}

// Says under which name damaged settings were set aside. It lies with the new ones: at login, programs that can't tell
// anybody come first.
const QString s_setAsideAs = u"DamagedSettings"_s;

CRegistryKey NoticeKey()
{
    return {RegRoot::User, u"Software\\Orv Systems"_s};
}

// Btrfs gives new room to what changes in a file. On a full disk, only what changes in place is still written: so do
// the files that are made here from now on.
void ChangeFilesInPlace(const std::string& folder)
{
    const int handle = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    int flags = 0;
    if (handle >= 0 && ioctl(handle, FS_IOC_GETFLAGS, &flags) == 0 && (flags & FS_NOCOW_FL) == 0) {
        flags |= FS_NOCOW_FL;
        ioctl(handle, FS_IOC_SETFLAGS, &flags); // others can't, and needn't
    }
    if (handle >= 0)
        close(handle);
}

// Whoever writes into a mapped file for which a full disk has no room is killed: the system is asked before.
bool HasRoom(void* mapped, size_t size)
{
    return madvise(mapped, size, MADV_POPULATE_WRITE) == 0 || errno != EFAULT; // older systems don't know the question
}

// Takes the place of SQLite's own call, for the index of the log.
void* MapWithRoom(void* wish, size_t size, int access, int flags, int file, off_t offset)
{
    void* place = mmap(wish, size, access, flags, file, offset);
    if (place == MAP_FAILED || HasRoom(place, size))
        return place;
    munmap(place, size);
    errno = ENOSPC;
    return MAP_FAILED;
}

// Of the log, which says where each page of the file is newest.
bool HasRoomForIndex(sqlite3* database)
{
    constexpr int size = 32768; // of the parts in which SQLite maps it
    sqlite3_file* file = nullptr;
    sqlite3_file_control(database, nullptr, SQLITE_FCNTL_FILE_POINTER, &file);
    void volatile* part = nullptr;
    for (int i = 0; file->pMethods->xShmMap(file, i, size, 0, &part) == SQLITE_OK && part; ++i)
        if (!HasRoom(const_cast<void*>(part), size))
            return false;
    return true;
}

// Changes are written into the log. With its room kept, also for the next runs, a full disk takes none of them.
void KeepRoomForLog(const std::string& file)
{
    const int log = open((file + "-wal").c_str(), O_WRONLY | O_CLOEXEC);
    if (log < 0)
        return;
    fallocate(log, FALLOC_FL_KEEP_SIZE, 0, 2 * s_longLog * 4096); // some disks can't
    close(log);
}

// Brings what the log holds into the file, and begins the log anew: whoever writes there first waits for the disk, too.
// So a value is written that belongs to no key.
void EmptyLog(const std::string& file)
{
    sqlite3* database = nullptr;
    if (sqlite3_open_v2(file.c_str(), &database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr) == SQLITE_OK
        && HasRoomForIndex(database)) {
        sqlite3_busy_timeout(database, 1000);
        sqlite3_exec(database,
            "PRAGMA synchronous=NORMAL; PRAGMA wal_checkpoint(PASSIVE);"
            "INSERT OR REPLACE INTO value VALUES(0, '', '', 0, randomblob(8))",
            nullptr, nullptr, nullptr);
    }
    sqlite3_close(database);
}

// A commit only adds to the log, and waits for no disk. SQLite would let every so many wait, be it the window's thread.
int AfterCommit(void* path, sqlite3* /*database*/, const char* /*name*/, int pages)
{
    static std::atomic<bool> s_isEmptying = false;
    if (pages < s_longLog || s_isEmptying.exchange(true))
        return SQLITE_OK;
    try {
        std::thread([file = *static_cast<const std::string*>(path)] {
            EmptyLog(file);
            s_isEmptying = false;
        }).detach();
    } catch (const std::system_error&) {
        s_isEmptying = false;
    }
    return SQLITE_OK;
}

} // namespace

void CRegistryStore::UseFile(const QString& file)
{
    FileToUse() = file;
}

void WipeOldSettings()
{
    sqlite3* database = nullptr;
    if (sqlite3_open_v2(
            ToFileBytes(UsersFile()).c_str(), &database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr)
            == SQLITE_OK
        && HasRoomForIndex(database)) {
        sqlite3_busy_timeout(database, 2000);
        if (sqlite3_exec(database, "VACUUM; PRAGMA wal_checkpoint(TRUNCATE)", nullptr, nullptr, nullptr) != SQLITE_OK)
            qCWarning(logRegistry) << "old settings stay in their file:" << sqlite3_errmsg(database);
    }
    sqlite3_close(database);
    KeepRoomForLog(ToFileBytes(UsersFile()));
}

CRegistryStore& CRegistryStore::Instance()
{
    static auto* store = new CRegistryStore(FileToUse());
    return *store;
}

CRegistryStore::CRegistryStore(const QString& file)
    : m_file(file.isEmpty() ? UsersFile() : file)
{
    m_path = ToFileBytes(m_file);
    m_counterPath = m_path + ".counter";
    ChangeFilesInPlace(m_path.substr(0, m_path.rfind('/')));
    sqlite3_vfs* system = sqlite3_vfs_find(nullptr);
    system->xSetSystemCall(system, "mmap", reinterpret_cast<sqlite3_syscall_ptr>(MapWithRoom));
    OpenCounters();
    Open();
    if (file.isEmpty())
        ReadMachineStore();
}

void CRegistryStore::OpenCounters()
{
    m_counterFile = open(m_counterPath.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (m_counterFile < 0)
        return;
    m_isAlone = flock(m_counterFile, LOCK_EX | LOCK_NB) == 0;
    // The room is reserved: a write into a mapped hole of a full disk would kill the program.
    if (posix_fallocate(m_counterFile, 0, 4096) == 0) {
        void* place = MapWithRoom(nullptr, sizeof(Counters), PROT_READ | PROT_WRITE, MAP_SHARED, m_counterFile, 0);
        if (place != MAP_FAILED)
            m_counters = static_cast<Counters*>(place);
    }
    // A program that was killed between its commit and the counter leaves them unequal, which is right but slow.
    if (m_counters && m_isAlone)
        m_counters->finished = m_counters->started
            = std::max(m_counters->started.load(), m_counters->finished.load()) + 1;
    if (m_counters)
        m_lastFinished = m_counters->finished;
    flock(m_counterFile, LOCK_SH); // kept to the end: "somebody is here"
}

void CRegistryStore::Open()
{
    m_generation = m_counters ? m_counters->generation.load() : 0;
    for (int attempt = 0; m_counters && attempt < 2; ++attempt) {
        m_patience = s_patienceToOpen; // whoever can't open it has no settings until its end
        if (OpenDatabase() && ReadChanges()) {
            m_canWrite = true;
            KeepLocks();
            KeepRoomForLog(m_path);
            m_patience = s_patienceWithLocked;
            RemoveOldMarks();
            if (const QByteArray name = std::exchange(m_damageNotice, {}).toUtf8(); !name.isEmpty())
                SetValue(NoticeKey(), s_setAsideAs, RegType::Binary, name);
            m_patience = s_patience;
            return;
        }
        if (m_error != SQLITE_NOTADB && m_error != SQLITE_CORRUPT)
            break;
        SetAside();
    }
    qCWarning(logRegistry) << "settings can't be written:" << m_file
                           << (m_counters ? sqlite3_errstr(m_error) : "no file can be made there");
    // "readonly_shm": the log's index is made in memory, should its file have no room. "immutable": SQLite then needs
    // no files of its own beside this one, but doesn't read the log either.
    for (const char* how : {"?mode=ro", "?mode=ro&readonly_shm=1", "?immutable=1"}) {
        Close();
        ForgetAll();
        if (OpenReadOnly(how) && ReadChanges())
            return;
    }
    Close();
}

// Other programs learn from the marks of deleted keys; alone, nobody needs them. The newest number must stay.
void CRegistryStore::RemoveOldMarks()
{
    if (std::exchange(m_isAlone, false))
        Run("DELETE FROM key WHERE gone AND changed < (SELECT max(changed) FROM key)");
}

bool CRegistryStore::OpenDatabase()
{
    const int flags = SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE | SQLITE_OPEN_NOMUTEX;
    if (!Note(sqlite3_open_v2(m_path.c_str(), &m_database, flags, nullptr)))
        return false;
    sqlite3_wal_hook(m_database, AfterCommit, &m_path);

    sqlite3_busy_handler(
        m_database, [](void* store, int tries) { return static_cast<CRegistryStore*>(store)->WaitForOthers(tries); },
        this);

    // Others can't read a write-ahead log in a folder where they may not write: the machine's store has none.
    const bool isMachineStore = !FileToUse().isEmpty();
    if (!Run(isMachineStore ? "PRAGMA journal_mode=DELETE" : "PRAGMA journal_mode=WAL")
        || !Run("PRAGMA synchronous=NORMAL"))
        return false;

    sqlite3_stmt* version = Statement("PRAGMA user_version");
    if (!version || !Note(sqlite3_step(version)))
        return false;
    const int layout = sqlite3_column_int(version, 0);
    sqlite3_reset(version);
    if (layout == s_layout)
        return true;
    return Run("BEGIN IMMEDIATE;"
               "CREATE TABLE IF NOT EXISTS key(id INTEGER PRIMARY KEY, root INTEGER, folded TEXT, path TEXT,"
               " changed INTEGER, gone INTEGER DEFAULT 0, UNIQUE(root, folded));"
               "CREATE INDEX IF NOT EXISTS key_changed ON key(changed);"
               "CREATE TABLE IF NOT EXISTS value(key INTEGER, folded TEXT, name TEXT, type INTEGER, data BLOB,"
               " PRIMARY KEY(key, folded)) WITHOUT ROWID;"
               "PRAGMA user_version=1;"
               "COMMIT");
}

// Programs keep each other out for less than a millisecond, and busy ones for as long as they get through themselves.
// If nobody does, one was stopped amid a change, or somebody works on the file with a tool: then the next writes hardly
// wait, until there is a change again.
int CRegistryStore::WaitForOthers(int tries)
{
    const auto now = std::chrono::steady_clock::now();
    const uint64_t finished = m_counters->finished;
    const bool getsOn = std::exchange(m_lastFinished, finished) != finished;
    if (getsOn)
        m_patience = std::max(m_patience, s_patience);
    if (getsOn || tries == 0)
        m_waitBegin = now;
    if (now - m_waitBegin >= m_patience && tries >= 20) { // one that hardly gets a processor looks often enough, too
        m_patience = s_patienceWithLocked;
        return 0;
    }
    usleep(200); // SQLite's own handler sleeps longer each time, so that two busy programs keep a third out for seconds
    return 1;
}

bool CRegistryStore::OpenReadOnly(const char* how)
{
    const QByteArray uri = "file:" + QByteArray::fromStdString(ToFileBytes(m_file)).toPercentEncoding("/") + how;
    return Note(
        sqlite3_open_v2(uri, &m_database, SQLITE_OPEN_READONLY | SQLITE_OPEN_URI | SQLITE_OPEN_NOMUTEX, nullptr));
}

// SQLite's locks end when this process closes any other handle of the same file, which somebody may copy or look into
// here. The next program that opens and closes the store then seems to be the last one, and deletes the log that is
// still being written. Locks of a handle of its own stay.
void CRegistryStore::KeepLocks()
{
    sqlite3_stmt* mode = Statement("PRAGMA journal_mode");
    const bool hasLog = mode && sqlite3_step(mode) == SQLITE_ROW
        && reinterpret_cast<const char*>(sqlite3_column_text(mode, 0)) == "wal"sv;
    sqlite3_reset(mode);
    if (!hasLog) // then whoever writes needs the file alone
        return;
    // The bytes by which SQLite's readers, and users of the log's index, know of each other.
    for (const auto& [part, start, length] : {std::tuple("", 0x40000002, 510), std::tuple("-shm", 128, 1)}) {
        CDescriptor file(open((m_path + part).c_str(), O_RDONLY | O_CLOEXEC));
        struct flock lock = {};
        lock.l_type = F_RDLCK;
        lock.l_whence = SEEK_SET;
        lock.l_start = start;
        lock.l_len = length;
        fcntl(file.Get(), F_OFD_SETLK, &lock);
        m_locked.push_back(std::move(file)); // in any case: closed, it would end SQLite's
    }
}

void CRegistryStore::Close()
{
    for (const auto& [sql, statement] : m_statements)
        sqlite3_finalize(statement);
    m_statements.clear();
    sqlite3_close(m_database);
    m_locked.clear(); // last: it ends SQLite's locks, too
    m_database = nullptr;
    m_canWrite = m_writing = false;
}

// Moves a damaged file out of the way. Nothing is deleted: somebody may still read it with a tool.
void CRegistryStore::SetAside()
{
    Close();
    struct flock lock = {};
    lock.l_type = F_WRLCK;
    lock.l_whence = SEEK_SET;
    lock.l_start = 64;
    lock.l_len = 1;
    fcntl(m_counterFile, F_OFD_SETLKW, &lock);
    if (m_counters->generation == m_generation) { // else another program has done it meanwhile
        const QString name = m_file + u".damaged-"_s + QDateTime::currentDateTime().toString(u"yyyyMMdd-HHmmss"_s);
        const std::string from = ToFileBytes(m_file), to = ToFileBytes(name);
        for (const char* part : {"", "-wal", "-shm"})
            rename((from + part).c_str(), (to + part).c_str());
        m_damageNotice = name;
        ++m_counters->generation;
        qCWarning(logRegistry) << "damaged settings were set aside as" << name;
    }
    m_generation = m_counters->generation;
    lock.l_type = F_UNLCK;
    fcntl(m_counterFile, F_OFD_SETLK, &lock);
    ForgetAll();
}

// The counters, and SQLite's index of the log: also who reads what others wrote notes it there.
bool CRegistryStore::CanTouchMapped()
{
    if (!m_canWrite || !FileToUse().isEmpty()) // the machine's store has no log
        return true;
    const auto now = std::chrono::steady_clock::now();
    if (now >= m_nextLook) {
        if (HasRoom(m_counters, sizeof(Counters)) && HasRoomForIndex(m_database))
            return true;
        m_nextLook = now + 1s; // a full disk takes milliseconds for each answer
    }
    m_error = SQLITE_FULL;
    return false;
}

QString CRegistryStore::TakeDamageNotice()
{
    const std::lock_guard lock(m_lock);
    const QByteArray name = Value(NoticeKey(), s_setAsideAs).value_or(RegValue()).data;
    DeleteValue(NoticeKey(), s_setAsideAs);
    return QString::fromUtf8(name);
}

} // namespace orv
