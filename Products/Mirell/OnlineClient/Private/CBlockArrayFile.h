// CBlockArrayFile: the local file of a transfer, as blocks that several workers take in turn.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Platform/Files.h"
#include "Products/Mirell/OnlineClient/BlockStateArray.h"

#include <mutex>

class CBlockArrayFile {
public:
    // Blocks that are done stay so; any other number of them means another file, and all begin anew.
    orv::Result<> OpenForReading(const QString& path, const BlockStateArray& states);
    // Of this size from now on. ENOSPC when the disk has no room for it.
    orv::Result<> OpenForWriting(const QString& path, const BlockStateArray& states, uint64_t size);

    [[nodiscard]] uint64_t Length() const { return m_size; }
    [[nodiscard]] size_t BlockCount() const { return BlockStateArray::CountFor(m_size); }
    [[nodiscard]] uint64_t BlockSize(size_t block) const
    {
        return std::min(BlockStateArray::BlockSize, m_size - block * BlockStateArray::BlockSize);
    }

    // The next pending one before `end`, which nobody else gets.
    std::optional<size_t> NextBlock(size_t end);
    // Empty when it can't be read whole.
    [[nodiscard]] QByteArray ReadBlock(size_t block);
    bool WriteBlock(size_t block, QByteArrayView bytes); // whole, or not at all
    void MarkDone(size_t block);
    void StartAgain(); // all blocks are pending

    [[nodiscard]] BlockStateArray GetStates() const;
    [[nodiscard]] bool IsUnchanged() const; // the file that is read, since it was opened

private:
    void Take(const BlockStateArray& states);

    QString m_path;
    uint64_t m_size = 0;
    orv::FileInfo m_info;

    mutable std::mutex m_lock; // guards what follows
    std::unique_ptr<QFile> m_file;
    BlockStateArray m_states;
    size_t m_next = 0;
};
