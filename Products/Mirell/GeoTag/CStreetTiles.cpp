#include "Products/Mirell/GeoTag/CStreetTiles.h"

#include "Products/Mirell/GeoTag/CTileFetcher.h"

using namespace Qt::StringLiterals;

CStreetTiles::CStreetTiles() = default;

CStreetTiles::~CStreetTiles()
{
    m_port.Close();
    if (!m_fetcher)
        return;
    m_fetcher->deleteLater(); // on its thread, before that ends
    m_thread.quit();
    m_thread.wait();
}

void CStreetTiles::SetAddress(const QString& address)
{
    if (std::exchange(m_address, address) == address)
        return;
    m_missing.clear();
    m_problem.clear();
    Clear();
    Q_EMIT Ready();
}

void CStreetTiles::Want(const std::vector<MapTile>& tiles)
{
    std::vector<MapTile> missing;
    for (const MapTile& tile : tiles)
        if (!Find(tile))
            missing.push_back(tile);
    if (missing == m_missing)
        return;
    m_missing = missing;
    if (!m_fetcher) {
        m_fetcher = new CTileFetcher(
            [port = m_port, this](const MapTile& tile, const QImage& image) {
                port.Post([this, tile, image] {
                    if (std::erase(m_missing, tile) > 0) // else it is another server's, or was wanted long ago
                        Add(tile, image);
                });
            },
            [port = m_port, this](const QString& problem) {
                port.Post([this, problem] {
                    m_problem = problem;
                    Q_EMIT Ready();
                });
            });
        m_fetcher->moveToThread(&m_thread);
        m_thread.setObjectName(u"Street map"_s);
        m_thread.start(QThread::LowPriority);
    }
    QMetaObject::invokeMethod(
        m_fetcher, [fetcher = m_fetcher, address = m_address, missing] { fetcher->Want(address, missing); });
}
