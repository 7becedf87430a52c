// CColorTemperatureConverter: the colour of a light of some temperature and tint, and the way back, for white balance.
#pragma once

#include "Common/PImage/Colour/Rgb.h"

#include <array>
#include <optional>
#include <span>

namespace orv {

class CColorTemperatureConverter {
public:
    enum class System { Ntsc, Ebu, Smpte, Hdtv, Cie, Rec709, AdobeRgb, CieRgb, WideGamut };
    enum class WhitePoint { B, C, D50, D65, E, A, D55, OfSystem };
    enum class Transfer { OfSystem, Rec709, Srgb };
    enum class Curve { SrgbEncoding, SrgbDecoding, Gamma18Encoding, Gamma18Decoding, Gamma22Encoding, Gamma22Decoding };

    using Triple = std::array<double, 3>;
    struct Light {
        int kelvin, tint; // the tint is green above 0, magenta below
    };

    CColorTemperatureConverter() { SetColorSystem(System::Cie, WhitePoint::D50, Transfer::Srgb); }

    void SetColorSystem(System system, WhitePoint white, Transfer transfer);
    void SetRanges(Light lowest, Light highest);

    [[nodiscard]] static Triple TemperatureToChromaticity(double kelvin); // x, y, z of a black body
    [[nodiscard]] Triple ChromaticityToRGB(const Triple& xyz) const;      // linear
    [[nodiscard]] double ApplyTransfer(double light) const;

    // Colours of 8 bits, as bright as they can be.
    [[nodiscard]] Rgb TemperatureToColor(int kelvin) const;
    [[nodiscard]] static Rgb GetTintColor(int tint);

    // The light under which grey looks like this. Nothing when the ranges are empty.
    [[nodiscard]] std::optional<Light> MatchTemperatureAndTint(const std::array<float, 3>& relativeToLuminance) const;
    [[nodiscard]] std::optional<Light> FindTemperatureAndTint(Rgb pixel) const;

    // Red, green and blue divided by these make the pixel grey, at a strength of 100.
    [[nodiscard]] static std::array<float, 3> GetChannelMultipliers(Rgb pixel, int strengthPercent);

    // From and to 0 up to the table's size.
    static void BuildTransferTable(Curve curve, std::span<int32_t> table);

private:
    struct Chromaticity {
        double x, y;
    };

    std::array<Chromaticity, 3> m_primaries{};
    Chromaticity m_white{};
    Transfer m_transfer = Transfer::Srgb;
    Light m_lowest{1920, -150}, m_highest{50000, 150};
};

// What red, green and blue are divided by for the two sliders of white balance, each from -1 to 1.
[[nodiscard]] std::array<float, 3> WhiteBalanceGains(float temperatureOffset, float tintOffset);

} // namespace orv
