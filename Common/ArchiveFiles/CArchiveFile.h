// CArchiveFile: one archive as a tree of files, however it is made inside.
//
// Any thread may call everything. Members are read by helper processes. What an archive says isn't believed: names
// lead nowhere but into its own tree, and nothing gets larger than it was announced.
#pragma once

#include "Common/Platform/ContainedFiles.h"
#include "Common/PlugIns/CArchiveHandle.h"

#include <QHash>

#include <sys/stat.h>

#include <atomic>
#include <condition_variable>
#include <list>
#include <mutex>
#include <set>
#include <thread>

namespace orv {

class CArchiveFile {
public:
    // `isSecret`: what it holds never gets on a disk in the clear. `path`: where it is opened again; empty for one that
    // lies in memory.
    CArchiveFile(std::shared_ptr<QFile> file, bool isSecret, const QString& path = {});
    ~CArchiveFile();

    Result<> Load(); // once, by whoever comes first; what can be read of a damaged one counts

    struct Node {
        QString name;
        FileInfo info;
        int parent = -1;
        std::vector<int> children;
        std::vector<uint32_t> members; // as the archive counts them; none for a folder that only its files imply
        bool isEncrypted = false;
    };
    static constexpr int Root = 0;
    [[nodiscard]] const Node& GetNode(int node) const { return m_nodes[size_t(node)]; }
    [[nodiscard]] int Find(const QString& path) const; // below the archive; -1: none
    [[nodiscard]] bool IsDamaged() const { return m_flags & ORV_A_DAMAGED; }
    [[nodiscard]] bool CanWrite() const { return m_flags & ORV_A_WRITES; }
    [[nodiscard]] bool HasEncrypted() const { return m_smallestSecret >= 0; }

    // One of the passwords may open it: members can have different ones.
    Result<std::unique_ptr<QFile>> Read(int node, const QStringList& passwords, const PlugInProgress& progress = {});
    // From the first byte to the last. Of a large one nothing is kept, neither in memory nor on a disk.
    Result<> ReadThrough(int node, const QStringList& passwords, const IContainedFiles::Take& take);
    [[nodiscard]] bool IsRightPassword(const QString& password, const PlugInProgress& progress = {});
    // The first member that was read in vain though others have been opened. Empty: none.
    [[nodiscard]] QString GetNameOfLocked();

    Result<std::shared_ptr<QFile>> GetFile(); // fails when another one has taken its place meanwhile
    Result<> Open(CArchiveHandle& handle);
    void LetGoOfFile(); // while nobody reads; so its drive can be taken out. Its tree stays
    [[nodiscard]] bool WasUnpacked() const { return m_wasUnpacked; } // as a whole, which took its time
    // That ended too early, but not for damage: a disk was gone or full, or the helper was killed.
    [[nodiscard]] bool HasBrokenOff() const { return m_hasBrokenOff; }

private:
    using Handle = std::unique_ptr<CArchiveHandle>;
    Result<Handle> TakeHandle();
    void GiveBack(Handle handle); // null: it has crashed
    int AddNode(int parent, const QString& name, FileKind kind);
    void AddMember(uint32_t index, const CArchiveHandle::Member& member);

    Result<std::unique_ptr<QFile>> Extract(int node, const QStringList& passwords, const PlugInProgress& progress);
    Result<int> ExtractTo(QFile& target, int node, const QString& password, const PlugInProgress& progress);
    Result<> Stream(int node, const QString& password, const IContainedFiles::Take& take);
    std::unique_ptr<QFile> FindRecent(int node);
    Result<std::unique_ptr<QFile>> ReadFromPass(int node, const PlugInProgress& progress);
    bool Opens(int secret, const QString& password, const PlugInProgress& progress);
    bool BeginPass(); // false: there is no room for all of it
    void RunPass(const std::stop_token& quit);

    const QString m_path;
    const bool m_isSecret;
    struct stat m_onDisk { };

    std::once_flag m_loading; // what follows doesn't change afterwards
    Result<> m_loaded;
    std::vector<Node> m_nodes;
    QHash<std::pair<int, QString>, int> m_byName;
    QHash<std::pair<int, QString>, int> m_copies; // while it loads: the last numbers of names that come again
    std::vector<uint64_t> m_lengths;              // of all members
    uint32_t m_flags = 0;
    int m_smallestSecret = -1; // node

    std::mutex m_lock; // guards what follows
    std::shared_ptr<QFile> m_file;
    QStringList m_passwords;                    // that have opened members
    std::set<int> m_locked;                     // nodes that were tried since, in vain
    std::vector<std::pair<int, Handle>> m_idle; // with the priority of the thread that started their helper
    std::multiset<int> m_lent;                  // the priorities of those that are in use
    std::condition_variable m_givenBack;
    // Whoever looks at a picture opens it several times: for its size, its metadata, its pixels.
    struct Recent {
        int node;
        std::unique_ptr<QFile> file;
    };
    std::list<Recent> m_recent; // the last one first

    // Of archives that are read from the beginning to the end: all members, one behind the other, in a file that
    // nobody else sees.
    enum class Pass { NotBegun, Runs, Ended, Impossible } m_pass = Pass::NotBegun;
    std::atomic<bool> m_wasUnpacked = false, m_hasBrokenOff = false;
    std::condition_variable m_passed; // at its end
    std::unique_ptr<QFile> m_unpacked;
    std::vector<uint64_t> m_offsets;
    std::jthread m_thread; // last
};

// Nameless, open for reading and writing: in memory, or on the disk when that would be too much.
[[nodiscard]] Result<std::unique_ptr<QFile>> MakeNamelessFile(uint64_t size, bool isSecret);

// What went wrong inside a helper, with a sentence for people.
[[nodiscard]] Error ExplainArchiveError(int plugInError);

} // namespace orv
