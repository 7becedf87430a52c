// COnlineTransferQueue: the uploads or the downloads that people see, with all that a transfer needs to go on after a
// restart. The window's thread only.
#pragma once

#include "Products/Mirell/Online/Model/IOnlineStorage.h"
#include "Products/Mirell/OnlineClient/BlockStateArray.h"

#include <chrono>
#include <map>

struct COnlineTransferEntry {
    QString localPath;        // the file that goes up, or where the one that comes will lie
    QString onlinePath;       // of the client, see OnlineText.h
    QString packagePath = {}; // what travels: in the work folder; uploads have none until it is built
    QString servicePackage{}; // of a download, as the service calls it: its blocks belong to that
    QString builtFrom{};      // the time of the picture that an upload's package holds: fourteen digits
    BlockStateArray blocks{}; // of the package
    OnlineTransferState state = OnlineTransferState::Waiting;
    UploadType uploadType = UploadType::Original;
    int32_t batch = 0; // those that were begun together
    int64_t totalBytes = 0, doneBytes = 0;
    QString message{}; // why it failed, or what it waits for

    // Isn't stored.
    uint64_t jobKey = 0; // of the client; 0: none runs
    uint64_t drive = 0;  // that a download goes to; 0: not known
    double bytesPerSecond = 0;
    bool waitsForNetwork = false; // it goes on by itself
    int retries = 0;
    bool tellsFailure = false;
    bool isFromBefore = false; // the last sign-in: it was read from the file
};

class COnlineTransferQueue {
public:
    explicit COnlineTransferQueue(TransferKind kind)
        : m_kind(kind)
    {
    }

    using Entries = std::map<uint32_t, COnlineTransferEntry>; // by their ids, which are never used again
    [[nodiscard]] const Entries& GetAll() const { return m_entries; }
    [[nodiscard]] int CountIn(std::initializer_list<OnlineTransferState> states) const;
    [[nodiscard]] std::vector<uint32_t> GetIds() const;
    [[nodiscard]] std::vector<uint32_t> GetIdsIn(std::initializer_list<OnlineTransferState> states) const;
    // The same file to the same place: a new wish takes up what is there.
    [[nodiscard]] uint32_t FindSame(const COnlineTransferEntry& entry) const;

    uint32_t Add(COnlineTransferEntry entry);
    [[nodiscard]] COnlineTransferEntry* Find(uint32_t id); // whoever changes it says so: Touch
    void Remove(uint32_t id);

    void Touch() { ++m_revision; }
    [[nodiscard]] uint64_t GetRevision() const { return m_revision; }

    // As their file has them: without finished and cancelled ones, and what runs is paused.
    [[nodiscard]] QByteArray ToBytes() const;
    // Nothing: the file is damaged. Looks at the packages: on a worker.
    [[nodiscard]] static std::optional<std::vector<COnlineTransferEntry>> FromBytes(
        TransferKind kind, const QByteArray& bytes);

private:
    const TransferKind m_kind;
    Entries m_entries;
    uint32_t m_lastId = 0;
    uint64_t m_revision = 1;
};
