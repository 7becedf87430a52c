// The pixels of a layered file: a page is cut into strips that are packed one by one (docs/orvc.md).
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace orv {

constexpr uint32_t OrvcStripRows = 256;

struct OrvcPageHead {
    uint32_t width, height, channels, bits, dpiX, dpiY;

    [[nodiscard]] uint32_t Format() const; // as modules number them; 0: there is no such
    [[nodiscard]] size_t RowBytes() const { return size_t(width) * channels * bits / 8; }
    [[nodiscard]] uint32_t StripCount() const { return (height + OrvcStripRows - 1) / OrvcStripRows; }
    [[nodiscard]] uint32_t RowsOf(uint32_t strip) const;
};
static_assert(sizeof(OrvcPageHead) == 24);

// The memory that one thread works in; it is used for strip after strip.
struct OrvcStrip {
    std::vector<uint8_t> stored, planes, pixels;

    // From the page's pixels, whose top row is given, into `stored`.
    bool Pack(const OrvcPageHead& page, uint32_t strip, const uint8_t* top, int64_t stride);
    // From `stored` into `pixels`, row after row without gaps. False when it is damaged.
    bool Unpack(const OrvcPageHead& page, uint32_t strip);
};

// How many are in work at once: one for each core, as long as that takes little memory.
[[nodiscard]] size_t OrvcStripsAtOnce(const OrvcPageHead& page);

} // namespace orv
