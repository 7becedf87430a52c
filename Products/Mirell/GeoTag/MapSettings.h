// Whom the map asks for streets and for the names of places.
#pragma once

#include "Common/Utils/RegKey.h"

struct MapServices {
    QString tiles;  // an address with {z}, {x} and {y}
    QString credit; // to the makers of that map: always in sight
    QString places; // empty: the built-in data tells the names of places

    [[nodiscard]] static MapServices GetDefault();
    [[nodiscard]] static MapServices Load();
    [[nodiscard]] bool Save() const;

    bool operator==(const MapServices&) const = default;
};

[[nodiscard]] bool IsTileAddress(const QString& address);
// What people's positions are sent to: encrypted, unless it is this machine.
[[nodiscard]] bool IsSafeServiceAddress(const QString& address);

[[nodiscard]] orv::RegKey OpenMapKey();
