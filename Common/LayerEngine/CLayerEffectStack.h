// CLayerEffectStack: the six effects that every layer has, each switched on or off.
//
// Lengths are pixels of the picture, opacities percent. Angles are degrees: 0 points to the right, 90 down.
#pragma once

#include "Common/Base/Values.h"
#include "Common/PImage/Blend/BlendMode.h"

#include <variant>

namespace orv {

struct CLayerEffectInnerGlow {
    bool active = false;
    float blur = 10, thickness = 30, opacity = 100;
    ColorRef colour = MakeColorRef(255, 255, 255);
    BlendMode blendMode = BlendMode::Screen;
    bool operator==(const CLayerEffectInnerGlow&) const = default;
};

struct CLayerEffectInnerShadow {
    bool active = false;
    float radius = 35, distance = 35, opacity = 100, angle = 45;
    ColorRef colour{};
    BlendMode blendMode = BlendMode::Multiply;
    bool operator==(const CLayerEffectInnerShadow&) const = default;
};

struct CLayerEffectBevel {
    bool active = false;
    float weight = 0.8F, elevation = 80, radius = 5, angle = 0;
    bool operator==(const CLayerEffectBevel&) const = default;
};

struct CLayerEffectOutline {
    bool active = false;
    float thickness = 15, opacity = 100, blur = 5;
    ColorRef colour = MakeColorRef(255, 255, 255);
    bool operator==(const CLayerEffectOutline&) const = default;
};

struct CLayerEffectBlur {
    bool active = false;
    float strength = 10;
    bool operator==(const CLayerEffectBlur&) const = default;
};

struct CLayerEffectDropShadow {
    bool active = false;
    float radius = 15, distance = 35, opacity = 100, angle = 45;
    ColorRef colour{};
    bool operator==(const CLayerEffectDropShadow&) const = default;
};

// In the order in which they are drawn, each on what those before it made. The numbers stand in recorded actions.
enum class LayerEffectType { InnerGlow, InnerShadow, Bevel, Outline, Blur, DropShadow };
constexpr int LayerEffectCount = 6;

using CLayerEffect = std::variant<CLayerEffectInnerGlow, CLayerEffectInnerShadow, CLayerEffectBevel,
    CLayerEffectOutline, CLayerEffectBlur, CLayerEffectDropShadow>;

struct CLayerEffectStack {
    CLayerEffectInnerGlow innerGlow;
    CLayerEffectInnerShadow innerShadow;
    CLayerEffectBevel bevel;
    CLayerEffectOutline outline;
    CLayerEffectBlur blur;
    CLayerEffectDropShadow dropShadow;

    [[nodiscard]] CLayerEffect GetEffect(LayerEffectType type) const;
    void SetEffect(const CLayerEffect& effect); // in the place of its kind
    [[nodiscard]] bool IsActive(LayerEffectType type) const;
    void SetActive(LayerEffectType type, bool active);
    [[nodiscard]] bool HasActiveEffect() const;

    bool operator==(const CLayerEffectStack&) const = default;
};

} // namespace orv
