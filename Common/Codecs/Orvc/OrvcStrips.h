// The pixels of a layered file: a page is cut into strips that are packed one by one (docs/orvc.md).
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>
#include <vector>

namespace orv {

constexpr uint64_t OrvcLongestDescription = 64 << 20;
constexpr uint32_t OrvcStripRows = 256;

struct OrvcPageHead {
    uint32_t width, height, channels, bits, dpiX, dpiY;

    [[nodiscard]] uint32_t Format() const; // as modules number them; 0: there is no such
    [[nodiscard]] size_t RowBytes() const { return size_t(width) * channels * bits / 8; }
    [[nodiscard]] uint32_t StripCount() const { return (height + OrvcStripRows - 1) / OrvcStripRows; }
    [[nodiscard]] uint32_t RowsOf(uint32_t strip) const;
};
static_assert(sizeof(OrvcPageHead) == 24);

// In huge pages and not cleared: touching the small pages of a new vector takes longer than unpacking into them.
class CStripMemory {
public:
    uint8_t* Reserve(size_t bytes); // what it held may be gone
    [[nodiscard]] const uint8_t* Get() const { return m_memory.get(); }

private:
    std::unique_ptr<uint8_t, decltype(&std::free)> m_memory{nullptr, std::free};
    size_t m_size = 0;
};

// The memory that one thread works in; it is used for strip after strip.
struct OrvcStrip {
    std::vector<uint8_t> stored;
    CStripMemory planes, pixels;

    // From the page's pixels, whose top row is given, into `stored`.
    bool Pack(const OrvcPageHead& page, uint32_t strip, const uint8_t* top, int64_t stride);
    // From `stored` into `pixels`, row after row without gaps. False when it is damaged.
    bool Unpack(const OrvcPageHead& page, uint32_t strip);
};

// How many are in work at once: one for each core, as long as that takes little memory.
[[nodiscard]] size_t OrvcStripsAtOnce(const OrvcPageHead& page);

} // namespace orv
