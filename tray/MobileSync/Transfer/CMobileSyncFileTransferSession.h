// CMobileSyncFileTransferSession: what one phone sends in one go, from its request to the last file set.
//
// Its records may come over several connections at once.
#pragma once

#include "tray/MobileSync/Transfer/CMobileSyncFileSet.h"

#include <atomic>
#include <unordered_map>

// What the companion does with the news; any thread.
struct ReceiverNews {
    std::function<void(const QStringList& paths)> onFilesReceived = {}; // a whole set
    std::function<void(const QString& text, const QString& folder)> onTransferReceived = {};
    std::function<void(const orv::Error&)> onFailure = {};
};

class CMobileSyncFileTransferSession {
public:
    static constexpr uint32_t MostFileSets = 100'000;

    CMobileSyncFileTransferSession(QString id, const QString& folder, ReceiverNews news);

    [[nodiscard]] const QString& GetId() const { return m_id; }

    // Once, before anybody else knows the session. Success leaves the answer that carries its id.
    SyncCode HandleRequest(const QString& version, const QString& clientId, const QString& phone,
        const QJsonObject& request, Reply& reply);

    SyncCode AddFileMetadata(const FileTransferChunkMetadata& metadata);
    SyncCode ProcessChunk(const FileTransferChunkMetadata& metadata, ChunkInProgress& chunk, QByteArrayView piece,
        bool isLast, Reply& reply);
    SyncCode SkipFileSets(const std::vector<uint32_t>& numbers);

    [[nodiscard]] bool IsComplete() const;
    void End();              // the phone has nothing more: people hear of what has come, unless they have already
    void Cancel(bool quiet); // what still comes is dropped. Not quiet: tells what has been received so far

private:
    [[nodiscard]] SyncCode CheckChunkIndexes(const FileTransferChunkMetadata& metadata) const;
    std::shared_ptr<CMobileSyncFileSet> GetFileSet(uint32_t number); // makes it when it is new
    SyncCode FinishFileSet(CMobileSyncFileSet& set, FileSetChunkResult& result, bool& isTransferComplete);
    [[nodiscard]] MobileSyncResponse BuildChunkReply(const FileSetChunkResult& result, bool isTransferComplete) const;
    uint32_t TellReceived(); // answers the number of sets

    const QString m_id;
    const ReceiverNews m_news;
    const std::shared_ptr<const CIncomingFolder> m_incoming;
    QString m_phone;
    CollisionResolution m_resolution = CollisionResolution::Skip;
    uint32_t m_fileSetCount = 0;
    std::atomic<bool> m_isCancelled = false;

    mutable std::mutex m_lock; // guards the table, which grows with what comes
    std::unordered_map<uint32_t, std::shared_ptr<CMobileSyncFileSet>> m_fileSets;

    std::mutex m_finalising; // held while a set gets its names, and while people are told
    bool m_isTold = false;
};
