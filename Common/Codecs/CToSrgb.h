// CToSrgb: turns rows of print and laboratory colours into blue, green and red bytes for the screen.
//
// No pixel buffer can hold CMYK or Lab, so decoders convert these and then report no colour profile.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

namespace orv {

enum class InkColours { Cmyk, CmykInverted, Lab, Lab16 };

class CToSrgb {
public:
    // Without a usable profile for CMYK a plain formula does it.
    CToSrgb(InkColours colours, std::span<const uint8_t> profile);
    ~CToSrgb();

    // Interleaved values in, 3 bytes a pixel out; the two rows don't overlap.
    void ConvertRow(const uint8_t* from, uint8_t* to, uint32_t pixels) const;

private:
    struct Transform;
    InkColours m_colours;
    std::unique_ptr<Transform> m_transform; // null: the formula
};

// The formula alone. `planar`: four rows of `count` values follow each other.
void CmykRowToRgb(const uint8_t* from, uint8_t* to, uint32_t count, bool inverted, bool planar = false);

} // namespace orv
