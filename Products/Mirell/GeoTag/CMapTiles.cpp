#include "Products/Mirell/GeoTag/CMapTiles.h"

#include "Common/ThemeLib/Look.h"

namespace {

MapLook GetMapLook()
{
    const bool isDark = Look::IsDark();
    const QColor canvas = Look::Canvas();
    QColor border = Look::Off();
    border.setAlphaF(.55F);
    return {.sea = isDark ? canvas.darker(112) : canvas.darker(109),
        .land = isDark ? canvas.lighter(150) : Look::Pane(),
        .border = border,
        .text = Look::Dim(),
        .font = Look::Small()};
}

} // namespace

void CMapTiles::Add(const MapTile& tile, const QImage& image)
{
    m_tiles.insert(tile, new QImage(image), static_cast<int>(image.sizeInBytes() >> 10) + 1);
    Q_EMIT Ready();
}

CBuiltInTiles::CBuiltInTiles()
{
    m_painters.setMaxThreadCount(std::clamp(QThread::idealThreadCount(), 1, 4));
}

CBuiltInTiles::~CBuiltInTiles()
{
    m_port.Close();
    m_painting.request_stop();
}

void CBuiltInTiles::Want(const std::vector<MapTile>& tiles)
{
    std::vector<MapTile> missing;
    for (const MapTile& tile : tiles)
        if (!Find(tile))
            missing.push_back(tile);
    if (m_isMissing || missing == m_missing)
        return;
    m_missing = missing;
    m_painting.request_stop();
    m_painting = {};
    for (const MapTile& tile : missing)
        m_painters.start([port = m_port, this, tile, look = GetMapLook(), scale = m_scale, manner = m_manner,
                             stop = m_painting.get_token()] {
            if (stop.stop_requested())
                return;
            const auto data = CMapData::Get();
            port.Post([=, this, image = data ? PaintMapTile(*data, tile, look, scale) : QImage()] {
                if (manner != m_manner)
                    return;
                std::erase(m_missing, tile);
                m_isMissing = !data;
                if (data)
                    Add(tile, image);
                else
                    Q_EMIT Ready();
            });
        });
}

void CBuiltInTiles::SetScale(qreal scale)
{
    if (std::exchange(m_scale, scale) != scale)
        StartAgain();
}

void CBuiltInTiles::OnThemeChanged()
{
    StartAgain();
}

void CBuiltInTiles::StartAgain()
{
    ++m_manner;
    m_painting.request_stop();
    m_missing.clear();
    Clear();
    Q_EMIT Ready(); // so that they are wanted again
}
