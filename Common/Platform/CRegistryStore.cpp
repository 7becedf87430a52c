#include "Common/Platform/Private/CRegistryStore.h"

#include "Common/Platform/FileName.h"

#include <QLoggingCategory>
#include <QSet>

#include <sqlite3.h>
#include <unistd.h>

#include <ranges>
#include <thread>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

namespace orv {

namespace {

Q_LOGGING_CATEGORY(logRegistry, "orv.registry")

constexpr uint8_t s_machine = static_cast<uint8_t>(RegRoot::Machine);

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

bool IsBelow(const QString& folded, const QString& parent)
{
    return parent.isEmpty()
        ? !folded.isEmpty()
        : folded.startsWith(parent) && folded.size() > parent.size() && folded[parent.size()] == u'\\';
}

} // namespace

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
    m_loggedError = SQLITE_OK;
    m_writes.clear();
    if (before == m_seen && after == m_seen)
        m_seen = before + 1; // nobody else wrote: memory is up to date
    WakeWatchers();
    return RegResult::Done;
}

void CRegistryStore::WakeWatchers() const
{
    const char wake = 0;
    [[maybe_unused]] const auto written = pwrite(m_counterFile, &wake, 1, 128);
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

    if (std::exchange(m_loggedError, m_error) != m_error)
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
    if (!m_heldUp.empty() && !m_triesHeldUp)
        WakeWatchers(); // they try it again from now on: an idle program has no next write
    return RegResult::CantWrite;
}

void CRegistryStore::TryHeldUp()
{
    const std::vector<Write> writes = std::exchange(m_heldUp, {});
    m_triesHeldUp = true;
    Begin();
    for (const Write& write : writes)
        write.call();
    End();
    m_triesHeldUp = false;
}

bool CRegistryStore::CanWrite()
{
    const std::lock_guard lock(m_lock);
    return m_canWrite;
}

bool CRegistryStore::IsLockedByOthers()
{
    const std::lock_guard lock(m_lock);
    return m_error == SQLITE_BUSY;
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

} // namespace orv
