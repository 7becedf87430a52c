// CMapTiles: the pictures of a map's tiles. Those that are wanted come one after the other; the last ones are kept.
//
//     m_tiles->Want(tiles);                                     // whenever the view moves: replaces the last wish
//     if (const QImage* tile = m_tiles->Find({zoom, x, y})) ... // while painting: never waits
#pragma once

#include "Common/GeoMap/MapTiles.h"
#include "Common/Threads/UiPort.h"

#include <QCache>
#include <QThreadPool>

#include <stop_token>

inline size_t qHash(const MapTile& tile, size_t seed = 0)
{
    return qHashMulti(seed, tile.zoom, tile.x, tile.y);
}

class CMapTiles : public QObject {
    Q_OBJECT

public:
    virtual void Want(const std::vector<MapTile>& tiles) = 0; // the most important first
    [[nodiscard]] const QImage* Find(const MapTile& tile) const { return m_tiles.object(tile); }

Q_SIGNALS:
    void Ready(); // one or more

protected:
    void Add(const MapTile& tile, const QImage& image);
    void Clear() { m_tiles.clear(); }

private:
    static constexpr int MostMegabytes = 40;
    QCache<MapTile, QImage> m_tiles{MostMegabytes << 10}; // in kilobytes
};

// Drawn from the data that comes with the program, on workers, in the colours of the theme.
class CBuiltInTiles : public CMapTiles {
    Q_OBJECT

public:
    CBuiltInTiles();
    ~CBuiltInTiles() override;

    void Want(const std::vector<MapTile>& tiles) override;
    void SetScale(qreal scale); // of the screen
    void OnThemeChanged();
    [[nodiscard]] bool IsMissing() const { return m_isMissing; } // the data, once tiles were wanted

private:
    void StartAgain();

    qreal m_scale = 1;
    int m_manner = 0;               // another one with each theme and scale
    std::vector<MapTile> m_missing; // on their way
    bool m_isMissing = false;
    orv::UiPort m_port{this};
    std::stop_source m_painting; // of the last wish
    QThreadPool m_painters;      // its own: what keeps fonts must end before the program does
};
