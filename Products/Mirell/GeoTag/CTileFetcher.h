// CTileFetcher: the part of CStreetTiles that works on its thread.
#pragma once

#include "Common/GeoMap/MapTiles.h"

#include <QNetworkDiskCache>
#include <QNetworkReply>
#include <QTimer>

#include <deque>
#include <functional>
#include <map>
#include <set>

// Keeps every tile for a week at least, whatever its server says.
class CTileCache : public QNetworkDiskCache {
    Q_OBJECT
public:
    using QNetworkDiskCache::QNetworkDiskCache;
    QIODevice* prepare(const QNetworkCacheMetaData& metaData) override;
    void updateMetaData(const QNetworkCacheMetaData& metaData) override;
};

class CTileFetcher : public QObject {
    Q_OBJECT

public:
    using Arrived = std::function<void(const MapTile& tile, const QImage& image)>;
    using Told = std::function<void(const QString& problem)>; // an empty one: all is well again
    CTileFetcher(Arrived arrived, Told told);

    void Want(const QString& address, const std::vector<MapTile>& tiles);

private:
    void Start(); // makes what needs this thread
    void AskNext();
    void Ask(const MapTile& tile, bool fromCacheOnly);
    void OnAnswered(const MapTile& tile, QNetworkReply& reply, bool fromCacheOnly);
    void Pause(const QString& problem, int leastSeconds);

    Arrived m_arrived;
    Told m_told;
    QNetworkAccessManager* m_network = nullptr;
    CTileCache* m_cache = nullptr;
    QString m_address;
    std::deque<MapTile> m_wanted;
    std::vector<MapTile> m_waiting; // for the end of a pause
    std::map<MapTile, QNetworkReply*> m_asked;
    std::set<MapTile> m_useless; // the server has no picture for them
    QTimer m_pause{this};
    int m_pauseSeconds = 0; // the last one; grows as long as nothing comes
    bool m_hasProblem = false;
};
