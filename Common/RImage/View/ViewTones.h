// ViewTones: what a view does to the tones of the pixels that it has drawn, before they get the screen's colours.
#pragma once

#include <array>
#include <cstdint>

namespace orv {

// The levels from which a channel has no detail any more.
struct ExposureLimits {
    bool warnsOfHighlights = true, warnsOfShadows = true;
    int highlights = 255, shadows = 0;
};

class ViewTones {
public:
    void SetGamma(double gamma); // above 1 brightens; 1 changes nothing
    // Highlights without detail turn red, such shadows green: the more channels are lost, the more.
    void SetExposureWarning(bool on) { m_warns = on; }
    void SetExposureLimits(const ExposureLimits& limits) { m_limits = limits; }
    [[nodiscard]] bool HasExposureWarning() const { return m_warns; }

    [[nodiscard]] bool IsNeutral() const { return !m_warns && !m_hasGamma; }
    void Apply(uint8_t* pixels, int count) const; // of four bytes, blue first

private:
    bool m_warns = false, m_hasGamma = false;
    ExposureLimits m_limits;
    std::array<uint8_t, 256> m_gamma{};
};

} // namespace orv
