// Effects on hue, saturation and lightness.
#pragma once

#include "Common/PImage/Effects/Colour/CColourEffect.h"
#include "Common/PImage/Effects/Colour/CToneTable.h"

namespace orv {

// All from -1 to 1; a hue of 1 is half the circle.
struct HslChange {
    float hue = 0, saturation = 0, lightness = 0;

    [[nodiscard]] HslChange Clamped() const
    {
        return {ClampProperty(hue, -1, 1), ClampProperty(saturation, -1, 1), ClampProperty(lightness, -1, 1)};
    }
    bool operator==(const HslChange&) const = default;
};

// Grey stays grey.
class CD2DEffectHSL : public CColourEffect {
public:
    void SetChange(HslChange change) { m_change = change.Clamped(); }

private:
    [[nodiscard]] bool IsNeutral() const override { return m_change == HslChange(); }
    void ChangeColours(const EffectTile& tile) const override;

    HslChange m_change;
};

// The same, and a saturation that goes to pale colours first and spares skin.
class CD2DEffectVibrance : public CColourEffect {
public:
    void SetChange(HslChange change) { m_change = change.Clamped(); }
    void SetVibrance(float vibrance) { m_vibrance = ClampProperty(vibrance, -1, 1); }

private:
    [[nodiscard]] bool IsNeutral() const override { return m_change == HslChange() && m_vibrance == 0; }
    void ChangeColours(const EffectTile& tile) const override;

    HslChange m_change;
    float m_vibrance = 0;
};

// A change of its own for each of eight bands of hues.
class CD2DEffectAdvancedColor : public CColourEffect {
public:
    using Bands = std::array<float, 8>; // red, orange, yellow, green, cyan, blue, purple, magenta; -100 to 100

    void SetHues(const Bands& changes) { m_hues = changes; }
    void SetSaturations(const Bands& changes) { m_saturations = changes; }
    void SetLightnesses(const Bands& changes) { m_lightnesses = changes; }
    void SetVibrance(float vibrance) { m_vibrance = ClampProperty(vibrance, -1, 1); }

    [[nodiscard]] bool PrepareForRender(const QRect& image, const Progress& progress) override;

private:
    [[nodiscard]] bool IsNeutral() const override;
    void ChangeColours(const EffectTile& tile) const override;

    Bands m_hues{}, m_saturations{}, m_lightnesses{};
    float m_vibrance = 0;
    CToneTable m_hueByHue, m_saturationByHue, m_lightnessByHue;
};

} // namespace orv
