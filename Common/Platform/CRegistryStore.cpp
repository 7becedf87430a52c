#include "Common/Platform/Private/CRegistryStore.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/OldSettings.h"

#include <QDateTime>
#include <QLoggingCategory>
#include <QSet>

#include <fcntl.h>
#include <linux/fs.h>
#include <sqlite3.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <ranges>
#include <system_error>
#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace orv {

namespace {

Q_LOGGING_CATEGORY(logRegistry, "orv.registry")

constexpr int s_layout = 1;     // of the tables
constexpr int s_longLog = 1000; // pages
constexpr uint8_t s_machine = static_cast<uint8_t>(RegRoot::Machine);
constexpr std::chrono::milliseconds s_patienceToOpen = 5s, s_patience = 1s, s_patienceWithLocked = 10ms;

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

void BindText(sqlite3_stmt* statement, int index, const QString& text)
{
    sqlite3_bind_text16(statement, index, text.constData(), static_cast<int>(text.size() * 2), SQLITE_TRANSIENT);
}

QString TextAt(sqlite3_stmt* statement, int column)
{
    const auto* text = static_cast<const QChar*>(sqlite3_column_text16(statement, column));
    return QString(text, sqlite3_column_bytes16(statement, column) / 2);
}

RegistryNode::Entry EntryAt(sqlite3_stmt* statement, int column) // name, type, data
{
    const QString name = TextAt(statement, column);
    const auto type = static_cast<RegType>(sqlite3_column_int(statement, column + 1));
    const auto* data = static_cast<const char*>(sqlite3_column_blob(statement, column + 2));
    return {name, {type, QByteArray(data, sqlite3_column_bytes(statement, column + 2))}};
}

QString ParentOf(const QString& path)
{
    return path.left(std::max<qsizetype>(path.lastIndexOf(u'\\'), 0));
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

bool IsBelow(const QString& folded, const QString& parent)
{
    return parent.isEmpty()
        ? !folded.isEmpty()
        : folded.startsWith(parent) && folded.size() > parent.size() && folded[parent.size()] == u'\\';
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
        == SQLITE_OK) {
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

void CRegistryStore::Close()
{
    for (const auto& [sql, statement] : m_statements)
        sqlite3_finalize(statement);
    m_statements.clear();
    sqlite3_close(m_database);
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

void CRegistryStore::ReadMachineStore()
{
    const QString folders = qEnvironmentVariable("XDG_CONFIG_DIRS", u"/etc/xdg"_s);
    for (const QString& folder : folders.split(u':', Qt::SkipEmptyParts)) {
        const std::string file = ToFileBytes(folder + u"/Orv Systems/Settings.db"_s);
        if (access(file.c_str(), R_OK) != 0)
            continue;

        sqlite3* database = nullptr;
        sqlite3_stmt* rows = nullptr;
        if (sqlite3_open_v2(file.c_str(), &database, SQLITE_OPEN_READONLY | SQLITE_OPEN_NOMUTEX, nullptr) == SQLITE_OK
            && sqlite3_busy_timeout(database, 100) == SQLITE_OK
            && sqlite3_prepare_v2(database,
                   "SELECT k.folded, k.path, v.folded, v.name, v.type, v.data FROM key k"
                   " LEFT JOIN value v ON v.key = k.id WHERE k.root = 2 AND NOT k.gone",
                   -1, &rows, nullptr)
                == SQLITE_OK) {
            while (sqlite3_step(rows) == SQLITE_ROW) {
                RegistryNodePtr& node = m_machineWide[TextAt(rows, 0)];
                if (!node)
                    node = std::make_shared<RegistryNode>();
                node->path = TextAt(rows, 1);
                if (sqlite3_column_type(rows, 2) != SQLITE_NULL)
                    node->values.insert(TextAt(rows, 2), EntryAt(rows, 3));
            }
        } else {
            qCWarning(logRegistry) << "the machine's settings can't be read:" << sqlite3_errmsg(database);
        }
        sqlite3_finalize(rows);
        sqlite3_close(database);
        return;
    }
}

void CRegistryStore::ForgetAll()
{
    for (Nodes& nodes : m_nodes) {
        for (const auto& [folded, node] : nodes)
            node->isGone = true;
        nodes.clear();
    }
    m_changed = 0;
    m_seen = 0;
}

void CRegistryStore::Refresh()
{
    if (!m_counters || m_depth > 0)
        return;
    const uint64_t started = m_counters->started, finished = m_counters->finished;
    if (started == m_seen && finished == m_seen)
        return;
    if (m_counters->generation != m_generation) {
        Close();
        ForgetAll();
        Open();
        return;
    }
    if (m_database && CanTouchMapped() && ReadChanges() && started == finished)
        m_seen = started;
}

bool CRegistryStore::ReadChanges()
{
    sqlite3_stmt* keys
        = Statement("SELECT id, root, folded, path, changed, gone FROM key WHERE changed > ? ORDER BY changed");
    if (!keys)
        return false;

    // One read transaction around both queries: values that fit the keys.
    const bool ownTransaction = sqlite3_get_autocommit(m_database) != 0;
    if (ownTransaction && !Run("BEGIN"))
        return false;
    const bool readsAll = m_changed == 0;
    QHash<int64_t, RegistryNode*> byId; // for the first reading, with one query for all values
    sqlite3_bind_int64(keys, 1, static_cast<int64_t>(m_changed));
    int result = SQLITE_ROW;
    while ((result = sqlite3_step(keys)) == SQLITE_ROW) {
        const auto root = static_cast<uint8_t>(sqlite3_column_int(keys, 1));
        if (root != 1 && root != 2)
            continue;
        const QString folded = TextAt(keys, 2);
        m_changed = static_cast<uint64_t>(sqlite3_column_int64(keys, 4));
        RegistryNodePtr& node = NodesOf(root)[folded];
        if (sqlite3_column_int(keys, 5) != 0) {
            if (node)
                node->isGone = true;
            NodesOf(root).erase(folded);
        } else {
            if (!node)
                node = std::make_shared<RegistryNode>();
            node->id = sqlite3_column_int64(keys, 0);
            node->path = TextAt(keys, 3);
            node->values.clear();
            if (readsAll)
                byId.insert(node->id, node.get());
            else if (sqlite3_stmt* values = Statement("SELECT folded, name, type, data FROM value WHERE key = ?")) {
                sqlite3_bind_int64(values, 1, node->id);
                while (sqlite3_step(values) == SQLITE_ROW)
                    node->values.insert(TextAt(values, 0), EntryAt(values, 1));
                sqlite3_reset(values);
            }
        }
        Touch(root, folded);
    }
    sqlite3_reset(keys);
    if (result == SQLITE_DONE && readsAll) {
        if (sqlite3_stmt* values = Statement("SELECT key, folded, name, type, data FROM value")) {
            while ((result = sqlite3_step(values)) == SQLITE_ROW)
                if (RegistryNode* node = byId.value(sqlite3_column_int64(values, 0)))
                    node->values.insert(TextAt(values, 1), EntryAt(values, 2));
            sqlite3_reset(values);
        }
    }
    const bool done = Note(result);
    if (ownTransaction)
        sqlite3_exec(m_database, "COMMIT", nullptr, nullptr, nullptr);
    return done;
}

// The newest change at or below a key is what its watchers ask for.
void CRegistryStore::Touch(uint8_t root, const QString& folded)
{
    Nodes& nodes = NodesOf(root);
    for (QString path = folded;; path = ParentOf(path)) {
        if (const auto found = nodes.find(path); found != nodes.end())
            found->second->stamp = m_changed;
        if (path.isEmpty())
            return;
    }
}

RegistryNodePtr CRegistryStore::Find(const CRegistryKey& key)
{
    if (key.m_node && !key.m_node->isGone)
        return key.m_node;
    const Nodes& nodes = NodesOf(key.m_root);
    const auto found = nodes.find(key.m_folded);
    key.m_node = found == nodes.end() ? nullptr : found->second;
    return key.m_node;
}

bool CRegistryStore::Exists(const CRegistryKey& key)
{
    std::lock_guard lock(m_lock);
    Refresh();
    return Find(key) || (key.m_root == s_machine && m_machineWide.contains(key.m_folded));
}

std::optional<RegValue> CRegistryStore::Value(const CRegistryKey& key, const QString& name)
{
    std::lock_guard lock(m_lock);
    Refresh();
    const QString folded = name.toCaseFolded();
    if (HasUnwritten())
        for (const std::vector<Write>* writes : {&m_writes, &m_heldUp})
            for (const Write& write : *writes | std::views::reverse)
                if (write.IsOf(key.m_root, key.m_folded, folded))
                    return write.value;
    if (const RegistryNodePtr node = Find(key))
        if (const auto entry = node->values.constFind(folded); entry != node->values.constEnd())
            return entry->value;
    if (key.m_root == s_machine && !m_machineWide.empty())
        if (const auto node = m_machineWide.find(key.m_folded); node != m_machineWide.end())
            if (const auto entry = node->second->values.constFind(folded); entry != node->second->values.constEnd())
                return entry->value;
    return {};
}

QStringList CRegistryStore::SubKeys(const CRegistryKey& key)
{
    std::lock_guard lock(m_lock);
    Refresh();
    QStringList names;
    QSet<QString> seen;
    const auto collect = [&](const Nodes& nodes) {
        const QString first = key.m_folded.isEmpty() ? QString() : key.m_folded + u'\\';
        for (auto node = nodes.lower_bound(first);
             node != nodes.end() && (first.isEmpty() || node->first.startsWith(first)); ++node) {
            if (node->first.isEmpty())
                continue;
            const QString name = node->second->path.mid(first.size()).section(u'\\', 0, 0);
            if (const QString folded = name.toCaseFolded(); !seen.contains(folded)) {
                seen.insert(folded);
                names.append(name);
            }
        }
    };
    collect(NodesOf(key.m_root));
    if (key.m_root == s_machine)
        collect(m_machineWide);
    names.sort(Qt::CaseInsensitive);
    return names;
}

QStringList CRegistryStore::Values(const CRegistryKey& key)
{
    std::lock_guard lock(m_lock);
    Refresh();
    QHash<QString, RegistryNode::Entry> all;
    if (key.m_root == s_machine)
        if (const auto node = m_machineWide.find(key.m_folded); node != m_machineWide.end())
            all = node->second->values;
    if (const RegistryNodePtr node = Find(key))
        all.insert(node->values);
    QStringList names;
    for (const RegistryNode::Entry& entry : std::as_const(all))
        names.append(entry.name);
    names.sort(Qt::CaseInsensitive);
    return names;
}

uint64_t CRegistryStore::Stamp(const CRegistryKey& key)
{
    std::lock_guard lock(m_lock);
    Refresh();
    // Without the key, whatever happens nearest above it may be its making.
    for (QString path = key.m_folded;; path = ParentOf(path)) {
        if (const auto found = NodesOf(key.m_root).find(path); found != NodesOf(key.m_root).end())
            return found->second->stamp;
        if (path.isEmpty())
            return 0;
    }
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

bool CRegistryStore::StartWriting()
{
    if (!m_canWrite || m_failed)
        return false;
    if (m_writing)
        return true;
    if (!m_heldUp.empty()) // they come first: written later, they would replace what is newer
        return false;
    if (!CanTouchMapped() || !Run("BEGIN IMMEDIATE"))
        return false;
    m_error = SQLITE_OK;
    m_patience = s_patience;
    m_writing = true;
    return ReadChanges(); // of others, until nobody else could write any more
}

RegistryNodePtr CRegistryStore::MakeNode(const CRegistryKey& key)
{
    if (RegistryNodePtr node = Find(key))
        return node;
    if (!key.m_path.isEmpty()) {
        const CRegistryKey parent(key.Root(), ParentOf(key.m_path));
        if (!MakeNode(parent))
            return nullptr;
    }
    sqlite3_stmt* insert = Statement("INSERT INTO key(root, folded, path, changed) VALUES(?, ?, ?, ?)"
                                     " ON CONFLICT(root, folded) DO UPDATE SET path = excluded.path, gone = 0,"
                                     " changed = excluded.changed RETURNING id");
    if (!insert)
        return nullptr;
    auto node = std::make_shared<RegistryNode>();
    sqlite3_bind_int(insert, 1, key.m_root);
    BindText(insert, 2, key.m_folded);
    BindText(insert, 3, key.m_path);
    sqlite3_bind_int64(insert, 4, static_cast<int64_t>(++m_changed));
    if (sqlite3_step(insert) == SQLITE_ROW)
        node->id = sqlite3_column_int64(insert, 0);
    if (!Note(sqlite3_reset(insert)) || node->id == 0)
        return nullptr;
    node->path = key.m_path;
    NodesOf(key.m_root)[key.m_folded] = node;
    key.m_node = node;
    Touch(key.m_root, key.m_folded);
    return node;
}

RegResult CRegistryStore::Create(const CRegistryKey& key)
{
    std::lock_guard lock(m_lock);
    Refresh();
    if (Find(key))
        return RegResult::Done;
    Begin();
    m_writes.push_back({key.m_root, key.m_folded, std::nullopt, std::nullopt, [=, this] { Create(key); }});
    if (!StartWriting() || !MakeNode(key))
        m_failed = true;
    return End();
}

RegResult CRegistryStore::SetValue(const CRegistryKey& key, const QString& name, RegType type, QByteArrayView data)
{
    std::lock_guard lock(m_lock);
    Refresh();
    const QString folded = name.toCaseFolded();
    if (const RegistryNodePtr node = Find(key); node && !HasUnwritten()) {
        const auto entry = node->values.constFind(folded);
        if (entry != node->values.constEnd() && entry->value.type == type && entry->value.data == data)
            return m_canWrite ? RegResult::Done : RegResult::CantWrite;
    }

    Begin();
    const RegValue value = {type, data.toByteArray()};
    m_writes.push_back({key.m_root, key.m_folded, folded, value, [=, this] { SetValue(key, name, type, value.data); }});
    const RegistryNodePtr node = StartWriting() ? MakeNode(key) : nullptr;
    sqlite3_stmt* insert = Statement("INSERT INTO value VALUES(?, ?, ?, ?, ?) ON CONFLICT(key, folded) DO UPDATE"
                                     " SET type = excluded.type, data = excluded.data");
    sqlite3_stmt* stamp = Statement("UPDATE key SET changed = ? WHERE id = ?");
    if (node && insert && stamp) {
        sqlite3_bind_int64(insert, 1, node->id);
        BindText(insert, 2, folded);
        BindText(insert, 3, name);
        sqlite3_bind_int(insert, 4, static_cast<int>(type));
        sqlite3_bind_blob(insert, 5, data.isEmpty() ? "" : data.data(), static_cast<int>(data.size()), SQLITE_STATIC);
        sqlite3_bind_int64(stamp, 1, static_cast<int64_t>(++m_changed));
        sqlite3_bind_int64(stamp, 2, node->id);
        if (Step(insert) && Step(stamp)) {
            RegistryNode::Entry& entry = node->values[folded];
            if (entry.name.isNull())
                entry.name = name;
            entry.value = value;
            Touch(key.m_root, key.m_folded);
            return End();
        }
    }
    m_failed = true;
    return End();
}

RegResult CRegistryStore::DeleteValue(const CRegistryKey& key, const QString& name)
{
    std::lock_guard lock(m_lock);
    Refresh();
    const QString folded = name.toCaseFolded();
    if (const RegistryNodePtr node = Find(key); !HasUnwritten() && (!node || !node->values.contains(folded)))
        return RegResult::NotFound;

    Begin();
    m_writes.push_back({key.m_root, key.m_folded, folded, std::nullopt, [=, this] { DeleteValue(key, name); }});
    const bool isWriting = StartWriting();
    const RegistryNodePtr node = isWriting ? Find(key) : nullptr;
    if (isWriting && (!node || !node->values.contains(folded))) {
        End();
        return RegResult::NotFound;
    }
    sqlite3_stmt* remove = Statement("DELETE FROM value WHERE key = ? AND folded = ?");
    sqlite3_stmt* stamp = Statement("UPDATE key SET changed = ? WHERE id = ?");
    if (node && remove && stamp) {
        sqlite3_bind_int64(remove, 1, node->id);
        BindText(remove, 2, folded);
        sqlite3_bind_int64(stamp, 1, static_cast<int64_t>(++m_changed));
        sqlite3_bind_int64(stamp, 2, node->id);
        if (Step(remove) && Step(stamp)) {
            node->values.remove(folded);
            Touch(key.m_root, key.m_folded);
            return End();
        }
    }
    m_failed = true;
    return End();
}

RegResult CRegistryStore::DeleteTree(const CRegistryKey& key, bool onlyWithoutSubKeys)
{
    std::lock_guard lock(m_lock);
    Refresh();
    if (!Find(key) && !HasUnwritten())
        return RegResult::NotFound;
    Begin();
    m_writes.push_back(
        {key.m_root, key.m_folded, std::nullopt, std::nullopt, [=, this] { DeleteTree(key, onlyWithoutSubKeys); }});
    if (!StartWriting()) {
        m_failed = true;
        return End();
    }

    Nodes& nodes = NodesOf(key.m_root);
    std::vector<QString> below;
    for (auto node = nodes.upper_bound(key.m_folded); node != nodes.end() && node->first.startsWith(key.m_folded);
         ++node)
        if (IsBelow(node->first, key.m_folded))
            below.push_back(node->first);
    if (onlyWithoutSubKeys && !below.empty()) {
        End();
        return RegResult::HasSubKeys;
    }
    if (!key.m_folded.isEmpty()) // a root stays
        below.push_back(key.m_folded);

    // The rows of keys stay, marked: that is how other programs learn of it.
    sqlite3_stmt* values = Statement("DELETE FROM value WHERE key = ?");
    sqlite3_stmt* mark = Statement("UPDATE key SET gone = 1, changed = ? WHERE id = ?");
    for (const QString& folded : below) {
        const auto found = nodes.find(folded);
        if (found == nodes.end())
            continue;
        sqlite3_bind_int64(values, 1, found->second->id);
        sqlite3_bind_int64(mark, 1, static_cast<int64_t>(++m_changed));
        sqlite3_bind_int64(mark, 2, found->second->id);
        if (!Step(values) || !Step(mark)) {
            m_failed = true;
            break;
        }
        found->second->isGone = true;
        Touch(key.m_root, folded);
        nodes.erase(found);
    }
    return End();
}

void CRegistryStore::Begin()
{
    m_lock.lock();
    if (m_depth == 0 && !m_heldUp.empty())
        TryHeldUp();
    Refresh();
    ++m_depth;
}

RegResult CRegistryStore::End(IfFails ifFails)
{
    const RegResult result = --m_depth > 0 ? (m_failed ? RegResult::CantWrite : RegResult::Done) : Commit(ifFails);
    m_lock.unlock();
    return result;
}

RegResult CRegistryStore::Commit(IfFails ifFails)
{
    if (m_failed)
        return Failed(ifFails);
    if (!m_writing)
        return RegResult::Done;

    const uint64_t before = m_counters->started.fetch_add(1);
    const bool done = Run("COMMIT");
    const uint64_t after = m_counters->finished.fetch_add(1);
    if (!done)
        return Failed(ifFails);
    m_writing = false;
    m_writes.clear();
    if (before == m_seen && after == m_seen)
        m_seen = before + 1; // nobody else wrote: memory is up to date
    const char wake = 0;
    [[maybe_unused]] const auto written = pwrite(m_counterFile, &wake, 1, 128); // wakes watchers
    return RegResult::Done;
}

RegResult CRegistryStore::Failed(IfFails ifFails)
{
    const bool wrote = m_writing;
    m_failed = m_writing = false;
    const bool isDamaged = m_canWrite && (m_error == SQLITE_CORRUPT || m_error == SQLITE_NOTADB);
    std::vector<Write> writes = std::exchange(m_writes, {});
    if (ifFails == IfFails::WriteLater) {
        if (!m_canWrite) // who lives in a read-only home knows it, and isn't told at each end
            m_hasLost |= access(m_counterPath.c_str(), W_OK) == 0;
        else if (!isDamaged)
            for (Write& write : writes) {
                if (write.name)
                    std::erase_if(
                        m_heldUp, [&](const Write& older) { return older.IsOf(write.root, write.key, *write.name); });
                m_heldUp.push_back(std::move(write));
            }
    }
    if (!m_canWrite)
        return RegResult::CantWrite;

    qCWarning(logRegistry) << "settings can't be written:" << sqlite3_errstr(m_error);
    if (sqlite3_get_autocommit(m_database) == 0)
        sqlite3_exec(m_database, "ROLLBACK", nullptr, nullptr, nullptr);
    if (isDamaged) {
        // The values are in memory, but for those that met the damage.
        const Nodes nodes[] = {m_nodes[0], m_nodes[1]};
        SetAside();
        m_damageNotice.clear(); // nobody misses anything
        Open();
        if (!m_canWrite)
            return RegResult::CantWrite;
        Begin();
        StoreAgain(nodes[0], RegRoot::User);
        StoreAgain(nodes[1], RegRoot::Machine);
        for (const Write& write : writes)
            write.call();
        return End();
    }
    if (wrote) { // memory holds what isn't stored
        ForgetAll();
        ReadChanges();
    }
    return RegResult::CantWrite;
}

void CRegistryStore::TryHeldUp()
{
    const std::vector<Write> writes = std::exchange(m_heldUp, {});
    Begin();
    for (const Write& write : writes)
        write.call();
    End();
}

bool CRegistryStore::CanWrite()
{
    const std::lock_guard lock(m_lock);
    return m_canWrite;
}

bool CRegistryStore::WriteHeldUp(std::chrono::milliseconds patience)
{
    const auto end = std::chrono::steady_clock::now() + patience;
    for (;; std::this_thread::sleep_for(50ms)) {
        std::lock_guard lock(m_lock);
        if (!m_heldUp.empty())
            TryHeldUp();
        if (m_heldUp.empty() || m_error != SQLITE_BUSY || std::chrono::steady_clock::now() > end)
            return m_heldUp.empty() && !m_hasLost;
    }
}

void CRegistryStore::StoreAgain(const Nodes& nodes, RegRoot root)
{
    for (const auto& [folded, node] : nodes)
        for (const RegistryNode::Entry& entry : std::as_const(node->values))
            SetValue(CRegistryKey(root, node->path), entry.name, entry.value.type, entry.value.data);
}

bool CRegistryStore::Run(const char* sql)
{
    return Note(sqlite3_exec(m_database, sql, nullptr, nullptr, nullptr));
}

bool CRegistryStore::Note(int result)
{
    if (result == SQLITE_OK || result == SQLITE_ROW || result == SQLITE_DONE)
        return true;
    m_error = result & 0xFF;
    return false;
}

sqlite3_stmt* CRegistryStore::Statement(const char* sql)
{
    if (!m_database)
        return nullptr;
    sqlite3_stmt*& statement = m_statements[sql];
    if (!statement)
        Note(sqlite3_prepare_v3(m_database, sql, -1, SQLITE_PREPARE_PERSISTENT, &statement, nullptr));
    return statement;
}

bool CRegistryStore::Step(sqlite3_stmt* statement)
{
    sqlite3_step(statement);
    return Note(sqlite3_reset(statement));
}

QString CRegistryStore::TakeDamageNotice()
{
    const std::lock_guard lock(m_lock);
    const QByteArray name = Value(NoticeKey(), s_setAsideAs).value_or(RegValue()).data;
    DeleteValue(NoticeKey(), s_setAsideAs);
    return QString::fromUtf8(name);
}

} // namespace orv
