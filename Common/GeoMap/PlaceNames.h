// What a position is called: country, state, city and part of the city, without asking anybody on the network.
#pragma once

#include "Common/GeoMap/CMapData.h"

#include <optional>

struct PlaceNames {
    QString country, countryCode; // the code has three letters
    QString state, city, sublocation;

    [[nodiscard]] bool IsEmpty() const
    {
        return country.isEmpty() && countryCode.isEmpty() && state.isEmpty() && city.isEmpty() && sublocation.isEmpty();
    }
};

// Nothing out at sea. What isn't known stays empty.
[[nodiscard]] std::optional<PlaceNames> FindPlaceNames(const CMapData& data, const GeoPosition& position);

// Whether names that a picture has are those of somewhere else. What only people know, such as "Grandma's garden" or
// "München", proves nothing.
[[nodiscard]] bool AreFarFrom(const CMapData& data, const PlaceNames& names, const GeoPosition& position);
