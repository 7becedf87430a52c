#include "Common/GeoMap/CMapData.h"

#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"

#include <QLoggingCategory>
#include <QRectF>

#include <fmt/format.h>

#include <cstring>

Q_LOGGING_CATEGORY(lcGeoMap, "orv.geomap")

namespace {

constexpr char s_magic[8] = "ORVMAP1";
constexpr int s_cellShift = 20, s_cellsInRow = 1 << 9; // the tiles of zoom 9

static_assert(sizeof(MapLine) == 32 && sizeof(MapPlace) == 24 && sizeof(MapCountry) == 8);

} // namespace

CMapData::CMapData() = default;
CMapData::~CMapData() = default;

std::shared_ptr<const CMapData> CMapData::Get()
{
    static const std::shared_ptr<const CMapData> s_data = [] {
        const auto data = Open(orv::GetProgramFolder() + QStringLiteral("/Map/World.map"));
        if (!data)
            qCWarning(lcGeoMap, "%s", data.error().message.c_str());
        return data.value_or(nullptr);
    }();
    return s_data;
}

orv::Result<std::shared_ptr<const CMapData>> CMapData::Open(const QString& path)
{
    auto file = orv::OpenFile(path);
    if (!file)
        return tl::unexpected(file.error());
    const auto damaged = [&] { return orv::Failure(fmt::format("{} is no map", path.toStdString())); };
    const auto size = static_cast<uint64_t>((*file)->size());
    const uchar* const bytes = (*file)->map(0, (*file)->size());
    constexpr size_t headerSize = sizeof s_magic + SectionCount * 2 * sizeof(uint32_t);
    if (!bytes || size < headerSize || std::memcmp(bytes, s_magic, sizeof s_magic) != 0)
        return damaged();
    std::shared_ptr<CMapData> data(new CMapData);
    for (int i = 0; i < SectionCount; ++i) {
        uint32_t place[2];
        std::memcpy(place, bytes + sizeof s_magic + static_cast<size_t>(i) * sizeof place, sizeof place);
        if (place[0] % 8 != 0 || uint64_t(place[0]) + place[1] > size)
            return damaged();
        data->m_sections[i] = {bytes + place[0], place[1]};
    }
    const auto texts = data->m_sections[Texts];
    if (texts.empty() || texts.back() != 0 || data->Read<uint32_t>(PlaceCells).size() != s_cellsInRow * s_cellsInRow + 1
        || data->Read<uint32_t>(PlaceCells).back() > data->Read<MapPlace>(Places).size())
        return damaged();
    data->m_file = std::move(*file);
    return data;
}

std::span<const MapLine> CMapData::GetLand(Detail detail) const
{
    return Read<MapLine>(detail == Detail::Fine ? FineLand : CoarseLand);
}

std::span<const MapLine> CMapData::GetBorders(Detail detail) const
{
    return Read<MapLine>(detail == Detail::Fine ? FineBorders : CoarseBorders);
}

std::span<const MapPoint> CMapData::GetPoints(const MapLine& line) const
{
    return Read<MapPoint>(Points).subspan(line.firstPoint, line.pointCount);
}

std::span<const MapBox> CMapData::GetBoxes(const MapLine& line) const
{
    return Read<MapBox>(Boxes).subspan(
        line.firstBox, (line.pointCount + MapLine::PointsInBox - 1) / MapLine::PointsInBox);
}

const MapCountry& CMapData::GetCountry(int country) const
{
    return Read<MapCountry>(Countries)[static_cast<size_t>(country)];
}

QString CMapData::GetStateName(int state) const
{
    return GetText(Read<uint32_t>(States)[static_cast<size_t>(state)]);
}

QString CMapData::GetText(uint32_t text) const
{
    return QString::fromUtf8(reinterpret_cast<const char*>(&m_sections[Texts][text]));
}

uint32_t CMapData::FindText(const QString& text) const
{
    const auto all = m_sections[Texts];
    const std::string wanted = '\0' + text.toStdString() + '\0';
    if (text.isEmpty())
        return 0;
    const auto found = std::string_view(reinterpret_cast<const char*>(all.data()), all.size()).find(wanted);
    return found == std::string_view::npos ? 0 : static_cast<uint32_t>(found + 1);
}

void CMapData::ForEachPlace(const QRectF& box, const std::function<bool(const MapPlace&)>& visit) const
{
    const auto cellOf = [](double pixel) { return static_cast<int>(std::floor(pixel / (1 << s_cellShift))); };
    const auto places = Read<MapPlace>(Places);
    const auto cells = Read<uint32_t>(PlaceCells);
    const int top = std::max(cellOf(box.top()), 0), bottom = std::min(cellOf(box.bottom()), s_cellsInRow - 1);
    const int left = cellOf(box.left()), right = std::min(cellOf(box.right()), left + s_cellsInRow - 1);
    for (int row = top; row <= bottom; ++row)
        for (int column = left; column <= right; ++column) {
            const auto cell = static_cast<size_t>(row * s_cellsInRow + (column & (s_cellsInRow - 1)));
            for (uint32_t i = cells[cell]; i < cells[cell + 1] && visit(places[i]); ++i) { }
        }
}
