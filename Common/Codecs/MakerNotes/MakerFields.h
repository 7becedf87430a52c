// Which metadata fields the values of a maker note belong to.
#pragma once

#include <cstdint>
#include <string_view>

namespace orv {

struct MakerField {
    int field = 0; // 202 to 487; 0: none
    int rank = 0;  // some cameras tell a value twice: the lower rank wins
};

// By the name that the library gives the part of the note, such as "CanonCs".
[[nodiscard]] MakerField FindMakerField(std::string_view group, uint16_t tag);

// The number of the maker's group of fields, 13 to 23.
[[nodiscard]] int MakerOfField(int field);

} // namespace orv
