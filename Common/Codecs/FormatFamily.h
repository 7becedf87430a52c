// Formats that one decoder reads, each with a code and a name of its own: those of the cameras, those of films.
#pragma once

#include "Common/Codecs/CDecoder.h"

#include <array>
#include <string_view>

namespace orv {

struct FamilyFormat {
    uint32_t code;
    const char* name;          // its usual extension in capitals; catalogs know the format by it
    const char* description;   // "Nikon NEF"
    const char* extensions;    // like those of orv_format
    std::string_view origin{}; // whose files these are, as the decoder tells it: a camera's maker, a kind of container
};

constexpr orv_format SharedFormat(uint32_t flags, int32_t colour, uint32_t blobs)
{
    return {flags, 0, nullptr, nullptr, nullptr, colour, blobs, 0};
}

// One reader for each. `common` has what they share; the first of them knows the bytes of all.
template<size_t Count>
constexpr std::array<CodecReader, Count> MakeFamily(
    const std::array<FamilyFormat, Count>& formats, const CodecReader& common)
{
    std::array<CodecReader, Count> readers{};
    for (size_t i = 0; i < Count; ++i) {
        readers[i] = common;
        readers[i].format.code = formats[i].code;
        readers[i].format.name = formats[i].name;
        readers[i].format.description = formats[i].description;
        readers[i].format.extensions = formats[i].extensions;
        if (i > 0)
            readers[i].probe = [](std::span<const uint8_t>) { return 0; };
    }
    return readers;
}

// As the tables of a module take them.
template<const auto& Items>
constexpr auto AddressesOf()
{
    std::array<decltype(&Items[0]), Items.size()> addresses{};
    for (size_t i = 0; i < addresses.size(); ++i)
        addresses[i] = &Items[i];
    return addresses;
}
template<size_t Some, size_t More>
constexpr std::array<CodecReader, Some + More> JoinReaders(
    const std::array<CodecReader, Some>& some, const std::array<CodecReader, More>& more)
{
    std::array<CodecReader, Some + More> all{};
    for (size_t i = 0; i < all.size(); ++i)
        all[i] = i < Some ? some[i] : more[i - Some];
    return all;
}

// The code of a file: that of its name, unless something else is in it. 0: neither tells.
[[nodiscard]] uint32_t ChooseFormat(
    std::span<const FamilyFormat> formats, const char* fileName, std::string_view origin);

[[nodiscard]] bool HasExtension(const char* fileName, const char* extensions);

} // namespace orv
