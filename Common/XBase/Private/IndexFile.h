// IndexFile: the blocks of a .cdx, through a cache of 4 KB pages that all tables of an engine object share.
//
// Pointers to blocks stay valid until the next Trim, which only runs between two calls of the public classes (and in
// long walks, where the walker says so). Blocks are changed in the cache and reach the file with Write.
#pragma once

#include "Common/XBase/Private/Leaf.h"
#include "Common/XBase/Private/Storage.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace xbase::Private {

class IndexFile;

constexpr uint32_t PageSize = 4096;

struct Page {
    IndexFile* owner = nullptr; // null: unused
    uint32_t number = 0;
    uint64_t epoch = 0;        // of the Storage when it was read
    uint8_t changedBlocks = 0; // a bit for each
    bool usedLately = false;
    uint8_t checkedAs[PageSize / BlockSize] = {}; // the key length with which a leaf was found sound, or 0
    uint8_t bytes[PageSize + 8];                  // entries of a leaf are read eight bytes at a time
};

class PageCache {
public:
    explicit PageCache(size_t bytes) { SetSize(bytes); }

    void SetSize(size_t bytes) { m_wanted = std::max<size_t>(bytes / PageSize, 16); }
    Page& Take();
    void Release(Page& page);
    void Trim();

private:
    std::vector<std::unique_ptr<Page>> m_pages;
    std::vector<Page*> m_unused;
    size_t m_wanted;
    size_t m_hand = 0; // the next one to look at for Trim
};

class IndexFile {
public:
    IndexFile(Storage& storage, PageCache& cache);
    ~IndexFile();
    IndexFile(const IndexFile&) = delete;
    IndexFile& operator=(const IndexFile&) = delete;

    const uint8_t* Block(uint32_t offset) { return PageAt(offset).bytes + offset % PageSize; }
    const uint8_t* LeafBlock(uint32_t offset, KeyFormat format); // its sizes can be trusted
    uint8_t* Change(uint32_t offset);
    // Blocks for the tree of this tag header. Those of one tree lie together, so a walk reads few pages.
    uint32_t Allocate(uint32_t header); // its contents are undefined
    void Free(uint32_t offset, uint32_t header);
    [[nodiscard]] Storage& Files() const { return m_storage; }
    [[nodiscard]] uint32_t End() const { return m_end; }

    // Rises with every change of a block, by whomever: what was learnt from the blocks before is void.
    [[nodiscard]] uint64_t Version() const { return m_storage.Epoch() + m_changes; }

    [[nodiscard]] size_t ChangedBlocks() const; // since the last Write
    void Write();                               // gives the changed blocks to the storage
    void Discard();                             // forgets them
    void Restart(uint32_t end);                 // for a rebuild: everything from there on is free
    void Trim() { m_cache.Trim(); }

private:
    friend class PageCache;

    Storage& m_storage;
    PageCache& m_cache;
    std::vector<Page*> m_pages; // by number, null when not in the cache
    std::vector<Page*> m_changed;
    uint64_t m_changes = 0;
    uint64_t m_sizeEpoch = 0; // of the storage when the two below were true
    uint32_t m_end = 0;       // behind the last block
    uint32_t m_written = 0;   // behind the last block that is in the file
    uint32_t m_lastMissing = 0;
    uint32_t m_pagesAhead = 1;

    Page& PageAt(uint32_t offset)
    {
        const uint32_t number = offset / PageSize;
        const bool isKnown = m_sizeEpoch == m_storage.Epoch() && offset < m_end && offset % BlockSize == 0
            && number < m_pages.size() && m_pages[number] && m_pages[number]->epoch == m_storage.Epoch();
        Page& page = isKnown ? *m_pages[number] : FetchPage(offset);
        page.usedLately = true;
        return page;
    }
    Page& FetchPage(uint32_t offset);
    void ReadPages(uint32_t number);
    void LookAtSize();
    void WritePage(Page& page);
};

} // namespace xbase::Private
