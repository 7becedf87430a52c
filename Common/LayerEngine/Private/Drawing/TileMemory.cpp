#include "Common/LayerEngine/Private/Drawing/TileMemory.h"

#include <sys/mman.h>

#include <bit>
#include <list>

namespace orv {

namespace {

constexpr size_t HugePage = 2 << 20, LeastPooled = 16 << 10, SparePages = 32;

class CTilePool {
public:
    std::shared_ptr<void> Take(size_t size)
    {
        const std::lock_guard guard(m_lock);
        auto page
            = std::ranges::find_if(m_pages, [&](const Page& each) { return each.size == size && !each.free.empty(); });
        if (page == m_pages.end()) {
            page = m_pages.insert(m_pages.end(), {TakePage(), size, {}});
            for (size_t at = 0; at < HugePage; at += size)
                page->free.push_back(page->memory + at);
        }
        char* tile = page->free.back();
        page->free.pop_back();
        return {tile, [this, page](char* given) { GiveBack(page, given); }};
    }

private:
    struct Page {
        char* memory;
        size_t size; // of its tiles
        std::vector<char*> free;
    };

    char* TakePage()
    {
        if (!m_spare.empty()) {
            char* page = m_spare.back();
            m_spare.pop_back();
            return page;
        }
        void* mapped = mmap(nullptr, 2 * HugePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (mapped == MAP_FAILED)
            throw std::bad_alloc();
        const size_t before = -reinterpret_cast<uintptr_t>(mapped) % HugePage;
        char* page = static_cast<char*>(mapped) + before;
        if (before > 0)
            munmap(mapped, before);
        munmap(page + HugePage, HugePage - before);
        madvise(page, HugePage, MADV_HUGEPAGE);
        return page;
    }

    void GiveBack(std::list<Page>::iterator page, char* tile)
    {
        const std::lock_guard guard(m_lock);
        page->free.push_back(tile);
        if (page->free.size() * page->size < HugePage)
            return;
        if (m_spare.size() < SparePages)
            m_spare.push_back(page->memory);
        else
            munmap(page->memory, HugePage);
        m_pages.erase(page);
    }

    std::recursive_mutex m_lock; // guards the two below; a handle that can't be made gives its tile back at once
    std::list<Page> m_pages;
    std::vector<char*> m_spare;
};

} // namespace

std::shared_ptr<void> AllocateTile(size_t bytes)
{
    static auto* pool = new CTilePool; // outlives the tiles that are left at the program's end
    if (bytes >= LeastPooled && bytes <= HugePage)
        return pool->Take(std::bit_ceil(bytes));
    constexpr std::align_val_t alignment{64};
    return {::operator new(bytes, alignment), [](void* memory) { ::operator delete(memory, alignment); }};
}

} // namespace orv
