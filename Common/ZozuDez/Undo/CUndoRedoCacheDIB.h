// CUndoRedoCacheDIB: pixels that only the history needs. They may move into a file and come back.
//
// The pixels never change: they are shared with whoever gave or took them, and who wants to paint on a shared buffer
// copies it first. Any thread may call; nobody waits for another's file.
#pragma once

#include "Common/Base/Result.h"
#include "Common/PImage/CDIB.h"

#include <QString>

#include <memory>
#include <mutex>
#include <optional>
#include <vector>

namespace orv {

class CUndoRedoCacheDIB {
public:
    explicit CUndoRedoCacheDIB(CDIBPtr pixels); // not empty
    ~CUndoRedoCacheDIB();                       // deletes the file
    CUndoRedoCacheDIB(const CUndoRedoCacheDIB&) = delete;
    CUndoRedoCacheDIB& operator=(const CUndoRedoCacheDIB&) = delete;

    // Reads the file if need be, and keeps the pixels in memory from then on. Fails for a lost or damaged file.
    [[nodiscard]] Result<CDIBPtr> Get();

    // Lets go of the memory. When the file can't be written, the pixels stay. One thread at a time.
    void WriteToDisk(const QString& folder);

    [[nodiscard]] size_t GetByteSize() const { return m_byteSize; }
    [[nodiscard]] bool IsInMemory() const;

private:
    struct Stored {
        QString path;
        uint64_t checkSum = 0;
        int grey = -1; // a mask of one value needs no file
    };
    [[nodiscard]] Result<CDIBPtr> Load(const Stored& stored) const;

    const size_t m_byteSize;
    const BitmapHeader m_header;
    const uint32_t m_flags;

    mutable std::mutex m_lock; // guards the two below
    CDIBPtr m_pixels;
    std::optional<Stored> m_stored;
};

using CacheDIBPtr = std::shared_ptr<CUndoRedoCacheDIB>;
using CacheDIBs = std::vector<CacheDIBPtr>;

// Both take "no pixels" too.
[[nodiscard]] CacheDIBPtr KeepPixels(CDIBPtr pixels);
[[nodiscard]] Result<CDIBPtr> GetKeptPixels(const CacheDIBPtr& kept);

} // namespace orv
