// CTileStore: pieces of a picture on a fixed grid, each made when it is first asked for.
//
// Many threads may call Get at once, and each tile is made by one of them. Those that weren't used for longest go.
#pragma once

#include <QRect>

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <vector>

namespace orv {

constexpr QSize LayerTileSize(256, 128);

// The tiles of the grid that touch the area.
[[nodiscard]] inline std::vector<QRect> TilesOf(const QRect& area, QSize tile = LayerTileSize)
{
    const auto start = [](int at, int step) { return at - (at % step + step) % step; };
    std::vector<QRect> tiles;
    for (int y = start(area.top(), tile.height()); !area.isEmpty() && y <= area.bottom(); y += tile.height())
        for (int x = start(area.left(), tile.width()); x <= area.right(); x += tile.width())
            tiles.emplace_back(QPoint(x, y), tile);
    return tiles;
}

template<typename Tile>
class CTileStore {
public:
    explicit CTileStore(QSize tileSize = LayerTileSize)
        : m_tileSize(tileSize)
    {
    }

    [[nodiscard]] QSize GetTileSize() const { return m_tileSize; }
    void SetCapacity(size_t tiles) { m_capacity = tiles; }

    template<typename Make>
    [[nodiscard]] Tile Get(const QRect& tile, const Make& make)
    {
        const std::shared_ptr<Entry> entry = Find(tile);
        const std::lock_guard guard(entry->making);
        if (!entry->tile)
            entry->tile = make();
        return entry->tile;
    }

    // These two are for the time between two renderings.
    void Clear() { m_entries.clear(); }
    void Drop(const QRect& area)
    {
        if (!area.isEmpty())
            std::erase_if(m_entries, [&](const auto& entry) {
                return QRect(QPoint(entry.first.first, entry.first.second), m_tileSize).intersects(area);
            });
    }

private:
    struct Entry {
        std::mutex making;
        Tile tile;
        uint64_t lastUse = 0;
    };

    std::shared_ptr<Entry> Find(const QRect& tile)
    {
        const std::lock_guard guard(m_lock);
        if (m_entries.size() > m_capacity) {
            std::vector<uint64_t> uses;
            for (const auto& [place, entry] : m_entries)
                uses.push_back(entry->lastUse);
            const auto limit = uses.begin() + ptrdiff_t(uses.size() - m_capacity * 7 / 8 - 1);
            std::nth_element(uses.begin(), limit, uses.end());
            std::erase_if(m_entries, [&](const auto& entry) { return entry.second->lastUse <= *limit; });
        }
        std::shared_ptr<Entry>& entry = m_entries[{tile.x(), tile.y()}];
        if (!entry)
            entry = std::make_shared<Entry>();
        entry->lastUse = ++m_uses;
        return entry;
    }

    QSize m_tileSize;
    size_t m_capacity = 128;

    std::mutex m_lock; // guards the two below
    std::map<std::pair<int, int>, std::shared_ptr<Entry>> m_entries;
    uint64_t m_uses = 0;
};

} // namespace orv
