#include "Common/PImage/Blend/BlendMode.h"

#include <array>

namespace orv {

namespace {

constexpr std::array<QStringView, 29> Names{u"Normal", u"Screen", u"Multiply", u"Dodge", u"Burn", u"Overlay",
    u"Difference", u"Darken", u"Lighten", u"HardLight", u"SoftLight", u"Hue", u"Saturation", u"Color", u"Luminosity",
    u"Dissolve", u"Exclusion", u"VividLight", u"PinLight", u"LinearLight", u"HardMix", u"Subtract", u"Divide",
    u"DarkerColor", u"LighterColor", {}, {}, u"ScreenOverlay", u"DiffNoMask"};

} // namespace

QString BlendModeToName(BlendMode mode)
{
    const bool hasName = size_t(mode) < Names.size() && !Names[size_t(mode)].isEmpty();
    return Names[hasName ? size_t(mode) : 0].toString();
}

BlendMode BlendModeFromName(QStringView name)
{
    const auto found = std::ranges::find(Names, name);
    return name.isEmpty() || found == Names.end() ? BlendMode::Normal : BlendMode(found - Names.begin());
}

} // namespace orv
