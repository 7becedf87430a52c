#include "Products/Mirell/GeoTag/CTileFetcher.h"

#include "Common/PImage/ToQImage.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QNetworkAccessManager>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;
using orv::Str;

namespace {

constexpr size_t s_mostAtOnce = 2;
constexpr qint64 s_mostBytes = 1 << 20; // of a tile
constexpr int s_mostPixels = 1024;      // of its sides
constexpr qint64 s_cacheBytes = 512 << 20;
constexpr int s_leastDays = 7;
constexpr auto IsTooLarge = "isTooLarge";
constexpr int s_firstPause = 10, s_longestPause = 600; // seconds

// Its bytes come from strangers: the codecs' process decodes them.
QImage DecodeTile(const QByteArray& bytes)
{
    orv::Image image(std::make_shared<orv::MemoryImageSource>(u"tile"_s, bytes));
    if (!image.CanOpen() || image.GetWidth() < 1 || image.GetWidth() > s_mostPixels || image.GetHeight() < 1
        || image.GetHeight() > s_mostPixels || !image.Decode({}))
        return {};
    return ToQImage(image.GetPagePreviewDIB()).convertToFormat(QImage::Format_RGB32);
}

// What servers say about keeping an answer is meant for browsers; the rules for maps ask for a week.
QNetworkCacheMetaData KeepForAWeek(QNetworkCacheMetaData metaData)
{
    const QDateTime least = QDateTime::currentDateTimeUtc().addDays(s_leastDays);
    if (!metaData.expirationDate().isValid() || metaData.expirationDate() < least)
        metaData.setExpirationDate(least);
    auto headers = metaData.rawHeaders();
    headers.removeIf([](const QNetworkCacheMetaData::RawHeader& header) {
        return header.first.compare("cache-control", Qt::CaseInsensitive) == 0
            || header.first.compare("pragma", Qt::CaseInsensitive) == 0;
    });
    metaData.setRawHeaders(headers);
    metaData.setSaveToDisk(true);
    return metaData;
}

} // namespace

QIODevice* CTileCache::prepare(const QNetworkCacheMetaData& metaData)
{
    const int status = metaData.attributes().value(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    return status == 200 ? QNetworkDiskCache::prepare(KeepForAWeek(metaData)) : nullptr;
}

void CTileCache::updateMetaData(const QNetworkCacheMetaData& metaData)
{
    QNetworkDiskCache::updateMetaData(KeepForAWeek(metaData));
}

CTileFetcher::CTileFetcher(Arrived arrived, Told told)
    : m_arrived(std::move(arrived))
    , m_told(std::move(told))
{
    m_pause.setSingleShot(true);
    connect(&m_pause, &QTimer::timeout, this, [this] {
        m_wanted.insert(m_wanted.end(), m_waiting.begin(), m_waiting.end());
        m_waiting.clear();
        AskNext();
    });
}

void CTileFetcher::Start()
{
    m_network = new QNetworkAccessManager(this);
    m_cache = new CTileCache;
    m_cache->setCacheDirectory(orv::GetKnownFolder(orv::KnownFolder::Cache) + u"/Map tiles"_s);
    m_cache->setMaximumCacheSize(s_cacheBytes);
    m_network->setCache(m_cache);
    m_network->setRedirectPolicy(QNetworkRequest::NoLessSafeRedirectPolicy);
}

void CTileFetcher::Want(const QString& address, const std::vector<MapTile>& tiles)
{
    if (!m_network)
        Start();
    if (std::exchange(m_address, address) != address) {
        m_useless.clear();
        m_pause.stop();
        m_pauseSeconds = 0;
        m_hasProblem = false;
        for (const auto& [tile, reply] : std::exchange(m_asked, {}))
            reply->abort();
    }
    m_wanted.clear();
    m_waiting.clear();
    for (const MapTile& tile : tiles)
        if (!m_useless.contains(tile) && !m_asked.contains(tile))
            m_wanted.push_back(tile);
    std::vector<QNetworkReply*> unseen; // nobody waits for them any more
    std::erase_if(m_asked, [&](const auto& asked) {
        const bool isUnseen = std::ranges::find(tiles, asked.first) == tiles.end();
        if (isUnseen)
            unseen.push_back(asked.second);
        return isUnseen;
    });
    for (QNetworkReply* const reply : unseen)
        reply->abort();
    AskNext();
}

void CTileFetcher::AskNext()
{
    while (!m_wanted.empty() && m_asked.size() < s_mostAtOnce) {
        const MapTile tile = m_wanted.front();
        m_wanted.pop_front();
        Ask(tile, m_pause.isActive());
    }
}

void CTileFetcher::Ask(const MapTile& tile, bool fromCacheOnly)
{
    QString address = m_address;
    address.replace(u"{z}"_s, QString::number(tile.zoom))
        .replace(u"{x}"_s, QString::number(tile.x))
        .replace(u"{y}"_s, QString::number(tile.y));
    QNetworkRequest request{QUrl(address)};
    request.setHeader(QNetworkRequest::UserAgentHeader, u"MirellDesk/25 (photo manager; Linux)"_s);
    request.setAttribute(QNetworkRequest::CacheLoadControlAttribute,
        fromCacheOnly ? QNetworkRequest::AlwaysCache : QNetworkRequest::PreferCache);
    request.setTransferTimeout(std::chrono::milliseconds(20s).count());
    QNetworkReply* const reply = m_network->get(request);
    m_asked[tile] = reply;
    connect(reply, &QNetworkReply::downloadProgress, reply, [reply](qint64 received, qint64 total) {
        if (std::max(received, total) <= s_mostBytes)
            return;
        reply->setProperty(IsTooLarge, true);
        reply->abort();
    });
    connect(reply, &QNetworkReply::finished, this, [this, tile, reply, fromCacheOnly] {
        reply->deleteLater();
        const auto asked = m_asked.find(tile);
        if (asked == m_asked.end() || asked->second != reply)
            return; // nobody wants it any more
        m_asked.erase(asked);
        OnAnswered(tile, *reply, fromCacheOnly);
        AskNext();
    });
}

void CTileFetcher::OnAnswered(const MapTile& tile, QNetworkReply& reply, bool fromCacheOnly)
{
    const QByteArray bytes = reply.error() ? QByteArray() : reply.readAll();
    if (const QImage image = bytes.isEmpty() ? QImage() : DecodeTile(bytes); !image.isNull()) {
        m_arrived(tile, image);
        if (fromCacheOnly)
            return;
        m_pauseSeconds = 0;
        if (std::exchange(m_hasProblem, false))
            m_told({});
        return;
    }
    if (fromCacheOnly)
        return m_waiting.push_back(tile);
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    const bool isUseless
        = status == 404 || status == 410 || (status == 200 && !reply.error()) || reply.property(IsTooLarge).toBool();
    if (isUseless) {
        m_cache->remove(reply.request().url()); // else it would stay for a week
        m_useless.insert(tile);
        return;
    }
    m_wanted.push_front(tile); // perhaps the cache has an old one
    Pause(status == 0 ? Str(168301, "The street map can't be reached.")
                      : Str(168302, "The street map doesn't answer (%1).").arg(status),
        reply.rawHeader("Retry-After").toInt());
}

void CTileFetcher::Pause(const QString& problem, int leastSeconds)
{
    m_pauseSeconds = std::clamp(std::max(2 * m_pauseSeconds, leastSeconds), s_firstPause, s_longestPause);
    m_pause.start(std::chrono::seconds(m_pauseSeconds));
    if (!std::exchange(m_hasProblem, true))
        m_told(problem);
}
