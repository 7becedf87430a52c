// The store behind CRegistryKey: an SQLite file, all of it in memory, and a small counter file beside it.
//
// Every commit raises the counters; whoever reads compares them first and asks SQLite only for the keys that
// changed. Writing to the counter file also wakes those who watch it, after the change can be seen.
#pragma once

#include "Common/Platform/Private/SystemCalls.h"
#include "Common/Platform/RegistryStore.h"

#include <QHash>

#include <atomic>
#include <functional>
#include <map>
#include <mutex>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

namespace orv {

struct RegistryNode {
    struct Entry {
        QString name; // as it was written first
        RegValue value;
    };

    int64_t id = 0;
    QString path;
    uint64_t stamp = 0;           // of the last change at or below this key
    bool isGone = false;          // deleted, or replaced when the store was read again
    QHash<QString, Entry> values; // by folded name
};
using RegistryNodePtr = std::shared_ptr<RegistryNode>;

class CRegistryStore {
public:
    static CRegistryStore& Instance();        // lives to the end of the process: settings are saved very late
    static void UseFile(const QString& file); // before the first use

    bool Exists(const CRegistryKey& key);
    std::optional<RegValue> Value(const CRegistryKey& key, const QString& name);
    QStringList SubKeys(const CRegistryKey& key);
    QStringList Values(const CRegistryKey& key);
    uint64_t Stamp(const CRegistryKey& key);

    RegResult Create(const CRegistryKey& key);
    RegResult SetValue(const CRegistryKey& key, const QString& name, RegType type, QByteArrayView data);
    RegResult DeleteValue(const CRegistryKey& key, const QString& name);
    RegResult DeleteTree(const CRegistryKey& key, bool onlyWithoutSubKeys);

    enum class IfFails { WriteLater, GiveUp };
    void Begin();
    RegResult End(IfFails ifFails = IfFails::WriteLater);

    [[nodiscard]] const std::string& CounterPath() const { return m_counterPath; }
    [[nodiscard]] bool CanWrite();
    [[nodiscard]] bool IsLockedByOthers();
    bool WriteHeldUp(std::chrono::milliseconds patience);
    QString TakeDamageNotice();

private:
    struct Write {
        uint8_t root;
        QString key; // folded, as is the value's name; none: it is about the key
        std::optional<QString> name;
        std::optional<RegValue> value; // none: it is deleted
        std::function<void()> call;    // of one of the operations above

        [[nodiscard]] bool IsOf(uint8_t ofRoot, const QString& ofKey, const QString& ofName) const
        {
            return name == ofName && key == ofKey && root == ofRoot;
        }
    };
    void TryHeldUp();
    void WakeWatchers() const;
    [[nodiscard]] bool HasUnwritten() const { return m_failed || !m_heldUp.empty(); } // values may be older in memory
    struct Counters {
        std::atomic<uint64_t> started, finished; // commits; they differ while one is under way or after a kill
        std::atomic<uint64_t> generation;        // rises when the file was replaced
    };
    using Nodes = std::map<QString, RegistryNodePtr>; // by folded path: what lies below a key follows it

    static constexpr std::chrono::milliseconds s_patience{1000}; // usually, with others who keep the file locked

    explicit CRegistryStore(const QString& file);

    void Open();
    bool OpenDatabase();
    bool OpenReadOnly(const char* how);
    int WaitForOthers(int tries); // 0 when it takes too long
    void OpenCounters();
    void KeepLocks();
    void Close();
    void SetAside();
    void StoreAgain(const Nodes& nodes, RegRoot root);
    void RemoveOldMarks();
    void ReadMachineStore();

    RegistryNodePtr Find(const CRegistryKey& key); // null when there is none
    void Refresh();                                // what others changed
    bool ReadChanges();
    void ForgetAll();
    bool Note(int result); // whether it is a success; keeps the reason when not

    bool CanTouchMapped(); // else a full disk would kill the program
    bool StartWriting();
    RegResult Commit(IfFails ifFails);
    RegResult Failed(IfFails ifFails);
    RegistryNodePtr MakeNode(const CRegistryKey& key);
    void Touch(uint8_t root, const QString& folded);
    Nodes& NodesOf(uint8_t root) { return m_nodes[root - 1]; }

    bool Run(const char* sql);
    sqlite3_stmt* Statement(const char* sql);
    bool Step(sqlite3_stmt* statement); // for those without rows

    std::recursive_mutex m_lock; // guards everything below
    QString m_file;
    std::string m_path, m_counterPath;
    sqlite3* m_database = nullptr;
    bool m_canWrite = false;
    bool m_isAlone = false; // no other program had the store when it was opened
    int m_error = 0;        // SQLite's code of the last failure
    int m_loggedError = 0;  // said once, not at each new attempt
    std::chrono::steady_clock::time_point m_waitBegin;
    std::chrono::steady_clock::time_point m_nextLook; // for room on a full disk
    uint64_t m_lastFinished = 0;                      // of others' commits, as a waiting one saw it
    std::chrono::milliseconds m_patience = {};        // with others who keep the file locked
    std::map<const char*, sqlite3_stmt*> m_statements;
    Nodes m_nodes[2];
    Nodes m_machineWide;    // the administrator's, read once
    uint64_t m_changed = 0; // number of the newest change that is in memory
    Counters* m_counters = nullptr;
    int m_counterFile = -1;
    std::vector<CDescriptor> m_locked; // see KeepLocks
    uint64_t m_seen = 0, m_generation = 0;
    int m_depth = 0;             // of transactions
    bool m_writing = false;      // SQLite's transaction is open
    bool m_failed = false;       // a write of this transaction
    std::vector<Write> m_writes; // of this transaction
    std::vector<Write> m_heldUp; // of earlier ones: they come before the next
    bool m_triesHeldUp = false;
    bool m_hasLost = false; // some that can't be written at all
    QString m_damageNotice;
};

} // namespace orv
