// GammaLumaChromaConverter: colours as three planes of 16-bit grey, in which noise is about equally strong everywhere.
//
// Brightness and the blue and red differences are mixed from linear light and encoded again; the differences are halved
// and lie around 32768. Several threads may use one converter.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

#include <array>
#include <vector>

namespace orv {

struct LumaChromaCoefficients {
    float red = 0.2126F, blue = 0.0722F; // their share of the brightness

    [[nodiscard]] float Green() const { return 1 - red - blue; }
};

using LumaChromaPlanes = std::array<CDIBPtr, 3>;

class GammaLumaChromaConverter {
public:
    explicit GammaLumaChromaConverter(float gamma, LumaChromaCoefficients weights = {}); // 2.2 is the curve of sRGB

    // Of 24 bits or more. Empty planes, or an empty picture, when stopped and without memory.
    [[nodiscard]] LumaChromaPlanes ToPlanes(const CDIBPtr& picture, const Progress& progress = {}) const;
    // In the format and with the alpha of `like`. 8 bits are dithered; what hasn't changed comes back as it was.
    [[nodiscard]] CDIBPtr FromPlanes(
        const LumaChromaPlanes& planes, const CDIBPtr& like, const Progress& progress = {}) const;

private:
    [[nodiscard]] float Decode(int code) const; // both from -65535 to 65535
    [[nodiscard]] float Encode(float light) const;

    LumaChromaCoefficients m_weights;
    std::vector<float> m_decoded, m_encoded;
};

} // namespace orv
