// Effects on light and tone. CD2DEffectThreshold is the one to imitate, CD2DEffectExposure for a curve.
#pragma once

#include "Common/PImage/Effects/Colour/CColourEffect.h"
#include "Common/PImage/Effects/Colour/CToneTable.h"

namespace orv {

// A curve for each channel, straight between its values.
class CD2DEffectTableTransfer : public CColourEffect {
public:
    void SetTables(std::array<CToneTable, 3> redGreenBlue) { m_tables = std::move(redGreenBlue); }

private:
    void ChangeColours(const EffectTile& tile) const override;

    std::array<CToneTable, 3> m_tables;
};

// Brightness in stops, which rolls off towards white instead of burning out, and contrast around middle grey.
class CD2DEffectExposure : public CD2DEffectTableTransfer {
public:
    void SetExposure(float stops) { m_stops = ClampProperty(stops, -2, 2); }
    void SetContrast(float contrast) { m_contrast = ClampProperty(contrast, -1, 1); }

    [[nodiscard]] bool PrepareForRender(const QRect& image, const Progress& progress) override;

private:
    [[nodiscard]] bool IsNeutral() const override { return m_stops == 0 && m_contrast == 0; }

    float m_stops = 0, m_contrast = 0;
};

class CD2DEffectLevels : public CD2DEffectTableTransfer {
public:
    enum Channel { Red, Green, Blue, Composite }; // the composite levels work on what the others give

    // The points from 0 to 1; a gamma above 1 brightens.
    void SetLevels(Channel channel, float blackPoint, float whitePoint, float gamma);

    [[nodiscard]] bool PrepareForRender(const QRect& image, const Progress& progress) override;

private:
    struct Levels {
        float black = 0, white = 1, gamma = 1;
        [[nodiscard]] float operator()(float value) const;
        bool operator==(const Levels&) const = default;
    };
    [[nodiscard]] bool IsNeutral() const override { return m_levels == std::array<Levels, 4>(); }

    std::array<Levels, 4> m_levels;
};

class CD2DEffectPosterize : public CColourEffect {
public:
    CD2DEffectPosterize() { SetLevels(4); }
    void SetLevels(int count);

private:
    void ChangeColours(const EffectTile& tile) const override;

    std::array<float, 100> m_steps{}; // for each hundredth
};

// White from this brightness on, black below.
class CD2DEffectThreshold : public CColourEffect {
public:
    void SetThreshold(float brightness) { m_threshold = ClampProperty(brightness, 0, 1); }

private:
    void ChangeColours(const EffectTile& tile) const override;

    float m_threshold = 0;
};

// Less light towards the corners, or more.
class CD2DEffectVignette : public CColourEffect {
public:
    void SetStrength(float strength) { m_strength = ClampProperty(strength, -1, 1); }
    // Where it begins, between the middle and a corner.
    void SetDistance(float distance) { m_distance = ClampProperty(distance * 0.7F, -1, 1); }
    // 0.5 is an ellipse, less a lozenge, more a rounded frame.
    void SetShape(float shape) { m_shape = ClampProperty(shape + 0.5F, 0, 2); }

    [[nodiscard]] bool PrepareForRender(const QRect& image, const Progress& progress) override;

private:
    [[nodiscard]] bool IsNeutral() const override { return m_strength == 0; }
    void ChangeColours(const EffectTile& tile) const override;

    float m_strength = 0, m_distance = 0, m_shape = 0;
    QRect m_image;
    CToneTable m_gains; // by the mean of the two powers of a superellipse
};

// A scene as the eye sees it by night: without colours but one, and reds dark.
class CD2DEffectLowLight : public CColourEffect {
public:
    void SetScotopicWhite(std::array<float, 3> xyz);
    void SetCurve(std::span<const float, 256> curve); // by L*: 0 is night, 1 day

private:
    void ChangeColours(const EffectTile& tile) const override;

    std::array<float, 3> m_white{0.96422F, 1, 1.6117382F};
    CToneTable m_dayByLuminance{std::array{0.0F}};
};

} // namespace orv
