// COnlineTransferQueue: the uploads or the downloads that people see, with all that a transfer needs to go on after a
// restart. The window's thread only.
#pragma once

#include "Products/Mirell/Online/Model/IOnlineStorage.h"
#include "Products/Mirell/OnlineClient/BlockStateArray.h"

#include <algorithm>
#include <chrono>
#include <map>

// Smoothed; 0 as soon as nothing has travelled for some seconds.
class CTransferSpeed {
public:
    void Add(double bytes, double seconds)
    {
        constexpr double mostStill = 3;
        m_still += seconds;
        if (bytes <= 0 && m_still > mostStill)
            m_bytesPerSecond = 0;
        else if (m_bytesPerSecond < 1) // the first ones were on their way for longer than since the last look
            m_bytesPerSecond = bytes / std::clamp(m_still, 0.1, mostStill);
        else
            m_bytesPerSecond = 0.9 * m_bytesPerSecond + 0.1 * bytes / std::max(seconds, 0.1);
        if (bytes > 0)
            m_still = 0;
    }
    [[nodiscard]] double Get() const { return m_bytesPerSecond; }

private:
    double m_bytesPerSecond = 0, m_still = 0; // for how many seconds
};

struct COnlineTransferEntry {
    QString localPath;        // the file that goes up, or where the one that comes will lie
    QString onlinePath;       // of the client, see OnlineText.h
    QString packagePath = {}; // what travels: in the work folder; uploads have none until it is built
    QString servicePackage{}; // of a download, as the service calls it: its blocks belong to that
    QString builtFrom{};      // the time of the picture that an upload's package holds: fourteen digits
    BlockStateArray blocks{}; // of the package
    OnlineTransferState state = OnlineTransferState::Waiting;
    UploadType uploadType = UploadType::Original;
    QString replaces{}; // an upload: this version of what is there online. Others find a free name
    QString arrivals{}; // an upload: the folder beside its place, with a slash, or the file there, where it arrives
    int32_t batch = 0;  // those that were begun together
    int64_t totalBytes = 0, doneBytes = 0;
    QString message{}; // why it failed, or what it waits for

    // Isn't stored.
    uint64_t jobKey = 0; // of the client; 0: none runs
    uint64_t drive = 0;  // that a download goes to; 0: not known
    CTransferSpeed speed{};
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
    // By both places: a new wish for the same file to the same place takes up what is there.
    using Unfinished = std::map<std::pair<QString, QString>, uint32_t>;
    [[nodiscard]] Unfinished GetUnfinished() const;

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
