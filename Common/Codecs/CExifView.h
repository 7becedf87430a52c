// CExifView: looks up single values in an EXIF block (a TIFF structure) without taking it apart.
//
// Decoders need a few: how the camera was held, and where its preview lies. Everything is checked against the end
// of the block, so any bytes may be given.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

namespace orv {

class CExifView {
public:
    explicit CExifView(std::span<const uint8_t> block);

    // A short or long number of the main directory (0) or of that of the preview (1).
    [[nodiscard]] std::optional<uint32_t> Find(int directory, uint16_t tag) const;

    [[nodiscard]] uint32_t Orientation() const; // 1 to 8; 1 when there is none

private:
    [[nodiscard]] uint32_t Number(uint64_t offset, int bytes) const; // 0 behind the end

    std::span<const uint8_t> m_block;
    bool m_bigEndian = false;
    bool m_valid = false;
};

} // namespace orv
