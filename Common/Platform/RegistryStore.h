// The registry store: named values under key paths, shared by all programs of the user.
//
// Two roots lie in one file of the user's settings folder. Behind RegRoot::Machine a store of the whole machine
// is read, if the administrator made one; no program writes that.
//
// Values are in memory, so reading is cheap enough for paint code. Every write is on its way to the disk when the
// call returns, and a killed program loses or damages nothing of it. Any thread may call everything here.
//
// Settings code uses RegKey (Common/Utils), which adds the fallback from one root to the other.
#pragma once

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>

namespace orv {

enum class RegRoot : uint8_t { User = 1, Machine = 2 };

// Bytes are stored as they come: texts as UTF-16 with terminator, numbers little-endian.
enum class RegType : uint32_t {
    None = 0,
    String = 1,
    ExpandString = 2,
    Binary = 3,
    DWord = 4,
    MultiString = 7,
    QWord = 11
};

enum class RegResult : int {
    Done = 0,
    NotFound = 2,
    NoKey = 6, // the CRegistryKey names none
    HasSubKeys = 5,
    MoreData = 234,
    CantWrite = 1013, // read-only home, full disk
    OddLength = -1,
};

struct RegValue {
    RegType type = RegType::None;
    QByteArray data;
};

class CRegistryStore;
struct RegistryNode;

// A key by its path below a root. Names are compared without case; "\" separates them. Copies are cheap.
// Used by one thread at a time; separate objects are independent.
class CRegistryKey {
public:
    CRegistryKey() = default;                             // no key: everything answers NoKey
    CRegistryKey(RegRoot root, const QString& path = {}); // NOLINT: a root stands for its topmost key

    [[nodiscard]] bool IsNull() const { return m_root == 0; }
    [[nodiscard]] RegRoot Root() const { return static_cast<RegRoot>(m_root); }
    [[nodiscard]] const QString& Path() const { return m_path; }
    [[nodiscard]] CRegistryKey SubKey(const QString& path) const; // names it, there or not

    [[nodiscard]] bool Exists() const;
    RegResult Create() const; // with all keys above it; writing a value does the same

    [[nodiscard]] std::optional<RegValue> Value(const QString& name) const;
    RegResult SetValue(const QString& name, RegType type, QByteArrayView data) const;
    RegResult DeleteValue(const QString& name) const;

    [[nodiscard]] QStringList SubKeys() const; // names in alphabetical order
    [[nodiscard]] QStringList Values() const;
    RegResult DeleteKey() const; // HasSubKeys when there are any
    RegResult DeleteTree() const;

    // Rises whenever something at or below this key changes, also through another program.
    [[nodiscard]] uint64_t Stamp() const;

private:
    friend class CRegistryStore;

    uint8_t m_root = 0;
    QString m_path;
    QString m_folded;
    mutable std::shared_ptr<RegistryNode> m_node; // found once
};

// While one lives, all writes of this thread are one: others see them together, and two thousand cost as much as
// ten. Reads see one state. Nested ones join the outermost. Other threads wait, so don't keep it longer than a
// group of reads and writes takes.
class CRegistryTransaction {
public:
    CRegistryTransaction();
    ~CRegistryTransaction();
    CRegistryTransaction(const CRegistryTransaction&) = delete;
    CRegistryTransaction& operator=(const CRegistryTransaction&) = delete;

    RegResult Commit(); // else the destructor does it, and what fails is written later: see HeldUpSettings.h

private:
    bool m_open = true;
};

// Wakes when any program has changed something; look at CRegistryKey::Stamp() then.
class CRegistryWatch {
public:
    CRegistryWatch();
    ~CRegistryWatch();
    CRegistryWatch(const CRegistryWatch&) = delete;
    CRegistryWatch& operator=(const CRegistryWatch&) = delete;

    enum class Event { Change, Stopped, Timeout };
    Event Wait(std::chrono::milliseconds timeout = std::chrono::milliseconds::max());
    void Stop(); // from any thread; Wait() answers Stopped from now on

private:
    int m_notify = -1;
    int m_stop = -1;
};

// A damaged store was set aside under this name and defaults are used; empty otherwise. Tell the user once:
// the text is there for one caller only.
[[nodiscard]] QString TakeDamagedStoreNotice();

// For the tool that writes the machine's store: another file than the user's, before anything else is called.
void UseRegistryFile(const QString& file);

} // namespace orv
