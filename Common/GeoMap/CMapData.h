// CMapData: land, borders, countries and places of the built-in map, in one file that is mapped at first use.
//
// tools/pack-map writes it; its records stand here as they lie in the file. Any thread may read.
#pragma once

#include "Common/Base/Result.h"
#include "Common/GeoMap/MapProjection.h"

#include <memory>
#include <span>

class QFile;

struct MapBox {
    int32_t left, top, right, bottom; // all inside

    [[nodiscard]] bool Touches(const MapBox& other) const
    {
        return left <= other.right && right >= other.left && top <= other.bottom && bottom >= other.top;
    }
};

// An outline or an open line. Each 64 of its points have a box, with the one that follows them.
struct MapLine {
    static constexpr uint32_t PointsInBox = 64;

    uint32_t firstPoint, pointCount, firstBox;
    MapBox box;
    uint32_t owner; // of a country's area: the country
};

struct MapCountry {
    uint32_t name;
    char code[4]; // three letters
};

struct MapPlace {
    enum Kind : uint8_t { Settlement, PartOfCity, Former };

    MapPoint at;
    uint32_t population, name;
    uint16_t country, state;
    uint8_t kind;
    uint8_t firstZoom; // from which it is named: names never cover each other
    uint16_t unused;
};

class CMapData {
public:
    // That of the program; null when it was built without.
    [[nodiscard]] static std::shared_ptr<const CMapData> Get();
    [[nodiscard]] static orv::Result<std::shared_ptr<const CMapData>> Open(const QString& path);
    ~CMapData();

    enum class Detail { Coarse, Fine };
    [[nodiscard]] std::span<const MapLine> GetLand(Detail detail) const;
    [[nodiscard]] std::span<const MapLine> GetBorders(Detail detail) const;
    [[nodiscard]] std::span<const MapLine> GetCountryAreas() const { return Read<MapLine>(CountryAreas); }
    [[nodiscard]] std::span<const MapPoint> GetPoints(const MapLine& line) const;
    [[nodiscard]] std::span<const MapBox> GetBoxes(const MapLine& line) const;

    [[nodiscard]] std::span<const MapCountry> GetCountries() const { return Read<MapCountry>(Countries); }
    [[nodiscard]] const MapCountry& GetCountry(int country) const;
    [[nodiscard]] QString GetStateName(int state) const; // 0: none
    [[nodiscard]] QString GetText(uint32_t text) const;
    [[nodiscard]] uint32_t FindText(const QString& text) const; // 0: there is none; equal ones have one number

    // Those of the cells that the box touches, which may reach across the date line. Within a cell the ones that are
    // named first come first, and `visit` answers whether it wants more of it.
    void ForEachPlace(const QRectF& box, const std::function<bool(const MapPlace&)>& visit) const;

private:
    enum Section {
        Points,
        Boxes,
        CoarseLand,
        CoarseBorders,
        FineLand,
        FineBorders,
        CountryAreas,
        Countries,
        States,
        Places,
        PlaceCells, // where the places of each begin, and where the last ones end
        Texts,
        SectionCount
    };
    CMapData();
    template<class Record>
    [[nodiscard]] std::span<const Record> Read(Section section) const
    {
        const auto bytes = m_sections[section];
        return {reinterpret_cast<const Record*>(bytes.data()), bytes.size() / sizeof(Record)};
    }

    std::unique_ptr<QFile> m_file;
    std::span<const uchar> m_sections[SectionCount];
};
