// Effects that mix and tint the channels.
#pragma once

#include "Common/PImage/Effects/Colour/CColourEffect.h"
#include "Common/PImage/Effects/Colour/CToneTable.h"

namespace orv {

[[nodiscard]] inline TileColour ClampProperty(TileColour colour, float low, float high)
{
    return EachChannel([=](float value) { return ClampProperty(value, low, high); }, colour);
}

// Makes each channel stronger or weaker; -1 takes it away.
class CD2DEffectRGB : public CColourEffect {
public:
    void SetChanges(TileColour changes) { m_changes = ClampProperty(changes, -1, 1); }

private:
    [[nodiscard]] bool IsNeutral() const override { return m_changes.Least() == 0 && m_changes.Most() == 0; }
    void ChangeColours(const EffectTile& tile) const override;

    TileColour m_changes{};
};

class CD2DEffectSaturation : public CColourEffect {
public:
    void SetSaturation(float part) { m_part = ClampProperty(part, 0, 1); } // 0 is grey, 1 unchanged

private:
    [[nodiscard]] bool IsNeutral() const override { return m_part == 1; }
    void ChangeColours(const EffectTile& tile) const override;

    float m_part = 0.5F;
};

class CD2DEffectBlackAndWhite : public CColourEffect {
public:
    void SetWeights(TileColour weights) { m_weights = ClampProperty(weights, 0, 1); }
    void SetBrightness(float brightness);                                               // -1 to 1
    void SetOpacity(float opacity) { m_opacity = opacity >= 0 ? Limited(opacity) : 1; } // negative means full

private:
    void ChangeColours(const EffectTile& tile) const override;

    TileColour m_weights{0.3F, 0.59F, 0.11F};
    CToneTable m_brightness;
    float m_opacity = 1;
};

class CD2DEffectAddSolidColor : public CColourEffect {
public:
    void SetColor(TileColour colour) { m_colour = ClampProperty(colour, 0, 1); }
    void SetAlpha(float alpha) { m_alpha = ClampProperty(alpha, 0, 1); }

private:
    [[nodiscard]] bool IsNeutral() const override { return m_alpha == 0; }
    void ChangeColours(const EffectTile& tile) const override;

    TileColour m_colour{};
    float m_alpha = 0;
};

// Replaces each pixel by a colour between two, by its brightness.
class CD2DEffectGradientMap : public CColourEffect {
public:
    void SetStartColor(TileColour ofBlack) { m_start = ClampProperty(ofBlack, 0, 1); }
    void SetEndColor(TileColour ofWhite) { m_end = ClampProperty(ofWhite, 0, 1); }

private:
    void ChangeColours(const EffectTile& tile) const override;

    TileColour m_start{}, m_end{};
};

class CD2DEffectWhiteBalance : public CColourEffect {
public:
    // Above 0 the picture gets warmer, and more magenta.
    void SetTemperatureOffset(float offset) { m_temperature = ClampProperty(offset, -1, 1); }
    void SetTintOffset(float offset) { m_tint = ClampProperty(offset, -1, 1); }
    void SetStrength(float strength) { m_strength = ClampProperty(strength, 0, 1); }

    [[nodiscard]] bool PrepareForRender(const QRect& image, const Progress& progress) override;

private:
    [[nodiscard]] bool IsNeutral() const override { return m_strength == 0 || (m_temperature == 0 && m_tint == 0); }
    void ChangeColours(const EffectTile& tile) const override;

    float m_temperature = 0, m_tint = 0, m_strength = 1;
    TileColour m_gains{1, 1, 1};
};

// Tints the shadows with one hue and the highlights with another.
class CD2DEffectSplitTone : public CColourEffect {
public:
    // Hues as a part of the circle, saturations from 0 to 1.
    void SetShadows(float hue, float saturation)
    {
        m_shadows = {ClampProperty(hue, -10, 10), ClampProperty(saturation, 0, 1)};
    }
    void SetHighlights(float hue, float saturation)
    {
        m_highlights = {ClampProperty(hue, -10, 10), ClampProperty(saturation, 0, 1)};
    }
    void SetBalance(float balance) { m_balance = ClampProperty(balance, -50, 50); }

    [[nodiscard]] bool PrepareForRender(const QRect& image, const Progress& progress) override;

    // How much a lightness of 0 to 1 counts as shadow.
    [[nodiscard]] static float ShadowWeight(float lightness, float balance);

private:
    struct Tint {
        float hue = 0, saturation = 0;
    };
    [[nodiscard]] bool IsNeutral() const override { return m_shadows.saturation == 0 && m_highlights.saturation == 0; }
    void ChangeColours(const EffectTile& tile) const override;

    Tint m_shadows, m_highlights;
    float m_balance = 0;
    CToneTable m_shadowWeights;
};

} // namespace orv
