#include "Common/Base/UpperCase.h"

#include "Common/Base/Utf8.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <iterator>

namespace orv {

namespace {

struct Range {
    char32_t first, last;
    char32_t step; // 2 where upper and lower case letters alternate
    int32_t distance;
};

constexpr Range s_ranges[] = {
#include "Common/Base/UpperCaseTable.inc"
};

constexpr char32_t LookUp(char32_t letter)
{
    const auto* range = std::lower_bound(std::begin(s_ranges), std::end(s_ranges), letter,
        [](const Range& one, char32_t wanted) { return one.last < wanted; });
    if (range == std::end(s_ranges) || letter < range->first || (letter - range->first) % range->step != 0)
        return letter;
    return static_cast<char32_t>(static_cast<int32_t>(letter) + range->distance);
}

// Latin, Greek and Cyrillic are nearly all that names hold.
constexpr std::array<char16_t, 0x600> s_common = [] {
    std::array<char16_t, 0x600> letters{};
    for (char32_t letter = 0; letter < letters.size(); ++letter)
        letters[letter] = static_cast<char16_t>(LookUp(letter));
    return letters;
}();

} // namespace

char32_t ToUpper(char32_t letter)
{
    return letter < s_common.size() ? s_common[letter] : LookUp(letter);
}

std::string ToUpper(std::string_view text)
{
    std::string result;
    result.reserve(text.size());
    AppendUpper(result, text);
    return result;
}

void AppendUpper(std::string& result, std::string_view text)
{
    for (size_t at = 0; at < text.size();) {
        const auto byte = static_cast<unsigned char>(text[at]);
        if (byte < 0x80) {
            result += static_cast<char>(byte >= 'a' && byte <= 'z' ? byte - 32 : byte);
            ++at;
            continue;
        }
        const Utf8Letter letter = DecodeUtf8(text.substr(at));
        if (letter.length == 0) {
            result += text[at++];
            continue;
        }
        AppendUtf8(result, ToUpper(letter.code));
        at += letter.length;
    }
}

} // namespace orv
