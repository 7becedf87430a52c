// CachedRecordFile: numbered records of any length in one file, the latest of them in memory.
//
// A record that was read is pinned: its bytes stay where they are, and may be changed, until it is released.
// Numbers of deleted records are given again. The index reaches the file with Flush() and Close(). One thread at a
// time; nobody else may have the file open.
#pragma once

#include "Common/Base/Values.h"
#include "Common/Utils/Private/RecordFileFormat.h"

#include <QByteArray>
#include <QFile>
#include <QString>

#include <deque>
#include <memory>
#include <span>
#include <unordered_map>
#include <vector>

namespace orv {

enum class [[nodiscard]] RecordResult : int{
    Done = 0,
    Failed = -1, // reading or writing
    NoFile = -2,
    CantOpen = -3,
    WrongMagic = -4,
    NoRecord = -5,
    ReadOnly = -6,
};

struct RecordView {
    std::span<char> payload;
    uint32_t tag = 0; // the caller's
};

class CachedRecordFile {
public:
    enum class Access { ReadWrite, ReadOnly };

    explicit CachedRecordFile(uint64_t magic = RecordFile::DefaultMagic)
        : m_magic(magic)
    {
    }
    ~CachedRecordFile();
    CachedRecordFile(const CachedRecordFile&) = delete;
    CachedRecordFile& operator=(const CachedRecordFile&) = delete;

    RecordResult Open(const QString& path, Access access = Access::ReadWrite); // see MappedRecordFile::Create()
    RecordResult Flush();
    RecordResult Close(); // flushes

    [[nodiscard]] int GetCount() const { return m_header.recordCount; } // numbers below it exist or are free
    [[nodiscard]] QByteArray& UserHeader() { return m_userHeader; }     // of fixed size, written with Flush()
    void SetCacheBudget(qsizetype bytes) { m_budget = bytes; }          // for records that nobody has pinned

    RecordResult ReadRecord(int number, RecordView& record);
    enum class WriteBack { No, Yes };
    RecordResult ReleaseRecord(int number, WriteBack writeBack = WriteBack::No);

    int AddRecord(std::span<const char> payload, uint32_t tag); // its number, or a RecordResult below 0
    RecordResult DeleteRecord(int number);

private:
    struct Cached {
        QByteArray bytes; // with the record's header
        int32_t offset = 0;
        int pins = 0;
    };

    RecordResult ReadHeader();
    bool ReadAt(int64_t offset, void* data, int64_t size);
    bool WriteAt(int64_t offset, const void* data, int64_t size);

    RecordFile::IndexEntry* FindEntry(int number); // null when there is none; valid until the next call
    bool LoadBlock(int32_t offset);
    bool LoadBlockFor(int number); // the last one for a number that has no place yet
    bool SaveBlock();
    bool AppendBlock();

    std::optional<int> TakeFreeSlot(qsizetype length);
    std::optional<int> AppendSlot(qsizetype length);
    void Evict();

    const uint64_t m_magic;
    std::unique_ptr<QFile> m_file;
    bool m_isReadOnly = false;
    RecordFile::FileHeader m_header;
    QByteArray m_userHeader;

    RecordFile::IndexBlock m_block; // one at a time is in memory
    std::vector<RecordFile::IndexEntry> m_entries;
    int32_t m_blockOffset = 0; // 0: none
    bool m_blockChanged = false;

    std::unordered_map<int, Cached> m_cache;
    std::deque<int> m_released; // the oldest first; some may be pinned again
    qsizetype m_cachedBytes = 0, m_budget = 1 << 20;
};

} // namespace orv
