// Upper case for comparing names: one letter becomes one letter, by one table for the whole system.
//
// The table engine builds its keys with it and everybody who looks something up by name uses the same, so that
// a name with accents is found again. QString::toUpper() follows other rules (ß becomes SS): don't mix them.
#pragma once

#include <string>
#include <string_view>

namespace orv {

[[nodiscard]] char32_t ToUpper(char32_t letter);

// UTF-8. Bytes that are no letter's are copied as they stand. A result may be longer or shorter by a few bytes.
[[nodiscard]] std::string ToUpper(std::string_view text);
void AppendUpper(std::string& result, std::string_view text);

} // namespace orv
