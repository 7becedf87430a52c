// MemoFile: the texts and bytes of a table that are too long or too different for its rows.
//
// New contents never go where the old ones are: until the change is complete, and for readers who are a moment late,
// those stay what they were. The room of old contents is used again by the table object that changed them.
#pragma once

#include "Common/XBase/Private/Storage.h"

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace xbase::Private {

class MemoFile {
public:
    explicit MemoFile(Storage& storage);

    static void WriteEmpty(File& file, uint16_t blockSize, uint16_t generation);
    void Open(); // looks at the header

    [[nodiscard]] uint32_t BlockSize() const { return m_blockSize; }
    // A number that leads nowhere gives an empty text and MemoDamaged.
    int Read(uint32_t block, std::string& contents) const;

    // Within a change
    uint32_t Write(std::string_view contents, bool isText); // answers the number; 0 for nothing
    void Replaced(uint32_t block);                          // its room is free when the change is complete
    void WriteHeader();
    void Completed();
    void Cancelled();

    // The blocks that a memo takes, 0 when the number leads nowhere.
    [[nodiscard]] uint32_t BlocksOf(uint32_t block) const;
    void SetNextFree(uint32_t block);  // by a rebuild; never lower than the end of the file
    void Restart(uint16_t generation); // nothing is in use any more

private:
    Storage& m_storage;
    uint32_t m_blockSize = 512;
    uint32_t m_nextFree = 1;
    uint64_t m_epoch = 0;      // of the storage when m_nextFree was read
    uint16_t m_generation = 0; // of the rooms below
    bool m_headerChanged = false;
    std::multimap<uint32_t, uint32_t> m_rooms; // blocks in a row, and the first of them
    std::vector<uint32_t> m_replaced;

    void LookAtHeader();
    [[nodiscard]] uint32_t BlocksFor(size_t length) const;
};

} // namespace xbase::Private
