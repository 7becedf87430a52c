// CMobileSyncFileSet: one thing that a phone sends, in one or more files: a picture with its original, a burst.
//
// Its files come in chunks, in any order and over several connections at once; a chunk may come again. They wait in the
// incoming folder until the whole set is there. Any thread.
#pragma once

#include "tray/MobileSync/Transfer/CIncomingFolder.h"
#include "tray/MobileSync/Transfer/ReceivedFileName.h"

#include <QSet>

#include <condition_variable>
#include <map>
#include <mutex>

enum class CollisionResolution { Overwrite, Rename, Skip, Auto };

// What became of a file that didn't simply get its name.
struct CollisionOutcome {
    enum Kind { Skipped = 1, Overwritten = 2, Renamed = 3 } kind;
    QString newFileName = {};
};

struct FileSetChunkResult {
    bool isFileComplete = false, isFileSkipped = false, isSetComplete = false;
    std::map<uint32_t, CollisionOutcome> collisions; // by the file's number
};

// The chunk that one request brings.
struct ChunkInProgress {
    std::unique_ptr<QFile> file = {};
    uint64_t written = 0;
};

class CMobileSyncFileSet {
public:
    static constexpr uint32_t MostFiles = 1000, MostChunks = 1'000'000;

    CMobileSyncFileSet(std::shared_ptr<const CIncomingFolder> incoming, CollisionResolution resolution);
    ~CMobileSyncFileSet(); // what isn't complete is deleted

    SyncCode AddFileMetadata(const FileTransferChunkMetadata& metadata);
    SyncCode WriteChunk(const FileTransferChunkMetadata& metadata, ChunkInProgress& chunk, QByteArrayView piece,
        bool isLast, FileSetChunkResult& result);
    void Skip();

    [[nodiscard]] bool IsComplete() const; // all files are there, or skipped
    [[nodiscard]] bool IsSettled() const;  // they stand in their places, or are skipped
    // Paths of the complete ones.
    enum class Skipped { Without, With };
    [[nodiscard]] QStringList ListFinalPaths(Skipped skipped) const;

private:
    friend class CMobileSyncFileSetFinalizer;

    struct File {
        FileTransferChunkMetadata first; // as its first chunk announced it
        CReceivedFileName name;
        QString temporary;                  // in the incoming folder
        std::vector<bool> chunks;           // those that have come; grows with them
        uint32_t chunkCount = 0;            // how many of them
        std::map<uint64_t, uint64_t> parts; // begin and end of what has come; they don't touch each other
        int writers = 0;                    // requests that are just writing into it
        bool isComplete = false;
        QStringList finalWays = {}; // below the sync folder
    };

    [[nodiscard]] SyncCode CheckFile(const FileTransferChunkMetadata& metadata, const CReceivedFileName& name) const;
    [[nodiscard]] SyncCode CheckBurst() const;
    [[nodiscard]] SyncCode AddFile(const FileTransferChunkMetadata& metadata, const CReceivedFileName& name);
    [[nodiscard]] SyncCode WritePiece(const FileTransferChunkMetadata& metadata, ChunkInProgress& chunk,
        QByteArrayView piece, const QString& temporary) const;
    static void AddPart(File& file, uint64_t begin, uint64_t end);
    [[nodiscard]] bool IsWhole() const; // under the lock
    void DeleteTemporaries();

    const std::shared_ptr<const CIncomingFolder> m_incoming;
    const CollisionResolution m_resolution;

    mutable std::mutex m_lock; // guards the rest
    std::condition_variable m_pieceWritten;
    std::map<uint32_t, File> m_files;
    QSet<QString> m_targets; // no two files have one
    uint32_t m_fileCount = 0;
    bool m_isSkipped = false, m_isFinalised = false;
};
