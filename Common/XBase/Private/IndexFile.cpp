#include "Common/XBase/Private/IndexFile.h"

#include "Common/XBase/Status.h"

#include <algorithm>
#include <bit>

namespace xbase::Private {

namespace {

constexpr uint32_t s_blocksOfPage = PageSize / BlockSize;
constexpr uint32_t s_mostPagesAhead = 16;
constexpr uint32_t s_mostPagesTogether = 16;

} // namespace

Page& PageCache::Take()
{
    if (m_unused.empty()) {
        m_pages.push_back(std::make_unique<Page>());
        return *m_pages.back();
    }
    Page& page = *m_unused.back();
    m_unused.pop_back();
    return page;
}

void PageCache::Release(Page& page)
{
    page.owner = nullptr;
    page.changedBlocks = 0;
    m_unused.push_back(&page);
}

void PageCache::Trim()
{
    // Goes round and takes what nobody has used since it last came by.
    size_t looks = 2 * m_pages.size();
    while (m_pages.size() - m_unused.size() > m_wanted && looks-- > 0) {
        m_hand = (m_hand + 1) % m_pages.size();
        Page& page = *m_pages[m_hand];
        if (!page.owner)
            continue;
        if (page.usedLately) {
            page.usedLately = false;
            continue;
        }
        if (page.changedBlocks != 0)
            page.owner->Write(); // all at once, in the order of the file
        page.owner->m_pages[page.number] = nullptr;
        Release(page);
    }
}

IndexFile::IndexFile(Storage& storage, PageCache& cache)
    : m_storage(storage)
    , m_cache(cache)
{
}

IndexFile::~IndexFile()
{
    for (Page* page : m_pages)
        if (page)
            m_cache.Release(*page);
}

void IndexFile::LookAtSize()
{
    if (m_sizeEpoch == m_storage.Epoch())
        return;
    const uint64_t size = m_storage.At(Storage::Index).Size();
    if (size > NoBlock - PageSize)
        throw Failure(IndexDamaged, "The index has reached 4 GB");
    m_end = m_written = (static_cast<uint32_t>(size) + BlockSize - 1) / BlockSize * BlockSize;
    m_sizeEpoch = m_storage.Epoch();
}

void IndexFile::ReadPages(uint32_t number)
{
    // Walks go forward through a file that was built in one go.
    m_pagesAhead = number == m_lastMissing + 1 ? std::min(2 * m_pagesAhead, s_mostPagesAhead) : 1;
    uint32_t count = 1;
    while (count < m_pagesAhead && (number + count) * uint64_t{PageSize} < m_written
        && (number + count >= m_pages.size() || !m_pages[number + count]))
        ++count;
    m_lastMissing = number + count - 1;

    if (number + count > m_pages.size())
        m_pages.resize(number + count);
    std::array<uint8_t*, s_mostPagesAhead> pieces{};
    for (uint32_t i = 0; i < count; ++i) {
        Page*& place = m_pages[number + i];
        if (!place)
            place = &m_cache.Take();
        place->owner = this;
        place->number = number + i;
        place->epoch = 0; // nothing, as long as it isn't read
        place->changedBlocks = 0;
        place->usedLately = true;
        std::ranges::fill(place->checkedAs, uint8_t{0});
        pieces[i] = place->bytes;
    }
    m_storage.ReadPieces(Storage::Index, uint64_t{number} * PageSize, {pieces.data(), count}, PageSize);
    for (uint32_t i = 0; i < count; ++i)
        m_pages[number + i]->epoch = m_storage.Epoch();
}

Page& IndexFile::FetchPage(uint32_t offset)
{
    LookAtSize();
    if (offset % BlockSize != 0 || offset >= m_end)
        throw Failure(IndexDamaged, "The index leads to a block that it doesn't have");
    const uint32_t number = offset / PageSize;
    if (number >= m_pages.size() || !m_pages[number] || m_pages[number]->epoch != m_storage.Epoch())
        ReadPages(number);
    return *m_pages[number];
}

const uint8_t* IndexFile::LeafBlock(uint32_t offset, KeyFormat format)
{
    Page& page = PageAt(offset);
    const uint8_t* block = page.bytes + offset % PageSize;
    uint8_t& checked = page.checkedAs[offset % PageSize / BlockSize];
    if (checked != format.length) {
        if (!(Load<uint16_t>(block) & BlockHeader::Leaf) || !Leaf(block, format).IsSound())
            throw Failure(IndexDamaged, "The index has a damaged block");
        checked = static_cast<uint8_t>(format.length);
    }
    return block;
}

uint8_t* IndexFile::Change(uint32_t offset)
{
    Page& page = PageAt(offset);
    if (page.changedBlocks == 0)
        m_changed.push_back(&page);
    page.changedBlocks |= static_cast<uint8_t>(1 << offset % PageSize / BlockSize);
    ++m_changes;
    return page.bytes + offset % PageSize;
}

uint32_t IndexFile::Allocate(uint32_t header)
{
    LookAtSize();
    const uint32_t free = Load<uint32_t>(Block(header) + offsetof(TagHeader, firstFree));
    if (free != 0) {
        const uint32_t next = Load<uint32_t>(Block(free));
        if (next % BlockSize != 0 || next >= m_end)
            throw Failure(IndexDamaged, "The index has a broken list of free blocks");
        Store(Change(header) + offsetof(TagHeader, firstFree), next);
        return free;
    }
    if (m_end > NoBlock - s_mostPagesTogether * PageSize)
        throw Failure(IndexDamaged, "The index has reached 4 GB");

    // A small index takes one block, a large one up to 16 pages, of which all but the first become free blocks.
    constexpr uint32_t small = 1 << 20;
    constexpr uint32_t forEachPage = 8 << 20;
    const uint32_t first = m_end;
    const uint32_t pages = std::min(first / forEachPage + 1, s_mostPagesTogether);
    m_end = first < small ? first + BlockSize : (first / PageSize + pages) * PageSize;
    uint32_t next = 0;
    for (uint32_t block = m_end - BlockSize; block > first; block -= BlockSize) {
        Store(Change(block), next);
        next = block;
    }
    if (next != 0)
        Store(Change(header) + offsetof(TagHeader, firstFree), next);
    return first;
}

void IndexFile::Free(uint32_t offset, uint32_t header)
{
    uint8_t* block = Change(offset);
    std::memset(block, 0, BlockSize);
    Store(block, Load<uint32_t>(Block(header) + offsetof(TagHeader, firstFree)));
    Store(Change(header) + offsetof(TagHeader, firstFree), offset);
}

void IndexFile::WritePage(Page& page)
{
    const uint32_t start = page.number * PageSize;
    uint32_t from = 0;
    while (from < s_blocksOfPage) {
        if (!(page.changedBlocks >> from & 1)) {
            ++from;
            continue;
        }
        const bool isNew = start + from * BlockSize >= m_written;
        uint32_t end = from + 1;
        while (
            end < s_blocksOfPage && (page.changedBlocks >> end & 1) && (start + end * BlockSize >= m_written) == isNew)
            ++end;
        const uint8_t* bytes = page.bytes + from * BlockSize;
        uint32_t length = (end - from) * BlockSize;
        if (start + from == 0) { // the rest of this block is the storage's: boot id and stamp
            end = 1;
            length = offsetof(TagHeader, zero);
        }
        if (isNew)
            m_storage.WriteNew(Storage::Index, start + from * BlockSize, bytes, length);
        else
            m_storage.Overwrite(Storage::Index, start + from * BlockSize, bytes, length);
        from = end;
    }
    page.changedBlocks = 0;
}

size_t IndexFile::ChangedBlocks() const
{
    size_t count = 0;
    for (const Page* page : m_changed)
        count += static_cast<size_t>(std::popcount(page->changedBlocks));
    return count;
}

void IndexFile::Write()
{
    std::ranges::sort(m_changed, {}, &Page::number);
    for (Page* page : m_changed)
        WritePage(*page);
    m_changed.clear();
    m_written = std::max(m_written, m_end);
}

void IndexFile::Discard()
{
    for (Page* page : m_changed) {
        page->changedBlocks = 0;
        page->epoch = 0;
    }
    m_changed.clear();
    m_sizeEpoch = 0;
    ++m_changes;
}

void IndexFile::Restart(uint32_t end)
{
    Discard();
    LookAtSize();
    m_end = end;
    m_written = std::min(m_written, end);
    for (Page* page : m_pages) // what was read behind the end is old
        if (page && (page->number + 1) * uint64_t{PageSize} > end)
            page->epoch = 0;
}

} // namespace xbase::Private
