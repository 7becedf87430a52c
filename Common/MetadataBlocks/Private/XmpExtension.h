// XMP packets that are too long for one JPEG segment: a standard packet and an extension.
//
// Both are put together and taken apart as texts, so that no property is lost that this library doesn't know.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace orv::blocks {

struct SplitPacket {
    std::string standard;
    std::string extension;
    std::string digest; // 32 letters that name the extension
};

// Moves the longest properties into the extension until the standard packet has at most `limit` bytes; when that isn't
// enough, everything. Many programs and phones read only the standard packet.
[[nodiscard]] SplitPacket SplitXmp(const std::string& packet, size_t limit);

// The digest that a standard packet names; empty when it has no extension.
[[nodiscard]] std::string ExtensionDigest(const std::string& standard);

// Makes a standard packet that names no extension name this one.
void NameExtension(std::string& standard, const std::string& digest);

// Nothing when the two don't fit together. The extension is empty when a program has copied only the packet it knew.
[[nodiscard]] std::optional<std::string> JoinXmp(const std::string& standard, const std::string& extension);

// The packet with those properties of an older one that it doesn't have itself.
[[nodiscard]] std::vector<uint8_t> CompleteXmp(const std::vector<uint8_t>& packet, const std::vector<uint8_t>& older);

} // namespace orv::blocks
