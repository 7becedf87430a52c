// The ways in which an upper picture is mixed into a lower one.
#pragma once

#include <QString>

#include <cstdint>

namespace orv {

// The numbers stand in settings and recorded actions. The first 25 are those that a person chooses from.
enum class BlendMode : int32_t {
    Normal = 0,
    Screen,
    Multiply,
    Dodge,
    Burn,
    Overlay,
    Difference,
    Darken,
    Lighten,
    HardLight,
    SoftLight,
    Hue,
    Saturation,
    Color,
    Luminosity,
    Dissolve,
    Exclusion,
    VividLight,
    PinLight,
    LinearLight,
    HardMix,
    Subtract,
    Divide,
    DarkerColor,
    LighterColor,
    LinearBurn,
    Add,
    ScreenOverlay,
    DiffNoMask,
};
constexpr int LayerBlendModeCount = 25;

// The names in files, not those that people read. What has no name, or no known one, is Normal.
[[nodiscard]] QString BlendModeToName(BlendMode mode);
[[nodiscard]] BlendMode BlendModeFromName(QStringView name);

// How the fourth channel of a pixel takes part.
enum class AlphaChannelBlend : uint32_t {
    KeepAlpha = 0,   // the colours are blended, the lower alpha stays
    Over = 1,        // the upper picture lies over the lower one, each as opaque as it is
    AllChannels = 2, // the alpha is blended like a colour
    AlphaOnly = 3,   // in Normal; in other modes as KeepAlpha
};

} // namespace orv
