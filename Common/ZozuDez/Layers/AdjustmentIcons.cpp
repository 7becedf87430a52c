#include "Common/ZozuDez/Layers/AdjustmentIcons.h"

namespace orv {

namespace {

using enum AdjustmentType;

constexpr size_t OfferedCount = 24;
constexpr AdjustmentIcon s_icons[]
    = {{Exposure, "brightness-high"}, {Levels, "levels"}, {Curves, "curve"}, {LCE, "sliders2-vertical"},
        {WhiteBalance, "thermometer-half"}, {Vibrance, "droplet-half"}, {AdvancedColor, "palette"}, {RGB, "aberration"},
        {SplitTone, "back"}, {AddSolidColor, "paint-bucket"}, {BlackAndWhite, "circle-half"}, {Invert, "square-half"},
        {PhotoEffect, "camera"}, {SkinTune, "emoji-smile"}, {Sharpen, "triangle"}, {Blur, "droplet"},
        {Denoise, "grid-3x3"}, {Clarity, "gem"}, {Dehaze, "cloud-haze2"}, {GradientMap, "gradient-map"},
        {Vignette, "vignette"}, {Posterize, "posterize"}, {Threshold, "layout-split"}, {ColorLUT, "box"},
        // Without a button
        {Saturation, "droplet-fill"}, {DirectionalBlur, "wind"}, {HSL, "rainbow"}, {ColorBalance, "palette2"},
        {LowLight, "moon"}};

} // namespace

std::span<const AdjustmentIcon> GetOfferedAdjustments()
{
    return std::span(s_icons).first(OfferedCount);
}

QString GetAdjustmentIcon(AdjustmentType type)
{
    const auto found = std::ranges::find(s_icons, type, &AdjustmentIcon::type);
    return QString::fromLatin1(found == std::end(s_icons) ? "sliders" : found->name);
}

} // namespace orv
