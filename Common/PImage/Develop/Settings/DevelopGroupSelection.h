// DevelopGroupSelection: which of the develop settings are copied, pasted, saved as a preset or held by a text.
#pragma once

#include <cstdint>
#include <initializer_list>

namespace orv {

// Bits of a mask that is stored.
enum class DevelopGroup {
    ExposureTreatment = 0,
    ExposureAmount = 1,
    HighlightRecovery = 2,
    Contrast = 3,
    FillLight = 4,
    Saturation = 7,
    Vibrance = 8,
    WhiteBalance = 9,
    ColorProfile = 10,
    ToneCurves = 11,
    BrightnessContrastCurves = 12,
    Lighting = 14,
    Sharpening = 15,
    NoiseReduction = 16,
    ChromaticAberration = 17,
    LensDistortion = 18,
    Rotation = 19,
    Perspective = 20,
    Crop = 21,
    AdvancedHSL = 22,
    AdvancedBlackAndWhite = 23,
    Vignette = 24,
    SplitTone = 25,
    RedEye = 26,
    Clarity = 27,
    TuningBrushes = 28,
    TuningGradients = 29,
    TuningRadialGradients = 30,
    DetailBrushes = 31,
    DetailGradients = 32,
    DetailRadialGradients = 33,
    PostCropVignette = 34,
    SoftFocus = 35,
    CrossProcess = 36,
    CloneHeal = 37,
    PhotoEffect = 38,
    AddColor = 39,
    GradientMap = 40,
    Dehaze = 41,
    SkinTune = 42,
    Grain = 43,
    LUT = 44,
    AllSelectiveGroups = 45,
    ColorWheel = 46,
    ToneWheel = 47,
};

class DevelopGroupSelection {
public:
    constexpr DevelopGroupSelection() = default; // nothing
    constexpr DevelopGroupSelection(std::initializer_list<DevelopGroup> groups)
    {
        for (const DevelopGroup group : groups)
            Set(group);
    }

    [[nodiscard]] static constexpr DevelopGroupSelection All() { return FromMask(~uint64_t(0)); }
    [[nodiscard]] static constexpr DevelopGroupSelection ExposureValues()
    {
        using enum DevelopGroup;
        return {ExposureTreatment, ExposureAmount, HighlightRecovery, Contrast, FillLight, Saturation, Dehaze, Vibrance,
            Clarity};
    }
    [[nodiscard]] static constexpr DevelopGroupSelection Effects()
    {
        using enum DevelopGroup;
        return {CrossProcess, PhotoEffect, AddColor, GradientMap, Grain};
    }
    [[nodiscard]] static constexpr DevelopGroupSelection Geometry()
    {
        using enum DevelopGroup;
        return {LensDistortion, Rotation, Perspective, Crop};
    }

    [[nodiscard]] static constexpr DevelopGroupSelection FromMask(uint64_t mask)
    {
        DevelopGroupSelection selection;
        selection.m_mask = mask & 0xFFFF'FFFF'DF9F; // the bits that have a name
        return selection;
    }
    [[nodiscard]] constexpr uint64_t ToMask() const { return m_mask; }

    [[nodiscard]] constexpr bool IsEmpty() const { return m_mask == 0; }
    [[nodiscard]] constexpr bool Has(DevelopGroup group) const { return m_mask >> int(group) & 1; }
    [[nodiscard]] constexpr bool HasAny(DevelopGroupSelection of) const { return m_mask & of.m_mask; }
    constexpr void Set(DevelopGroup group, bool selected = true)
    {
        m_mask = (m_mask & ~(uint64_t(1) << int(group))) | uint64_t(selected) << int(group);
    }

    constexpr DevelopGroupSelection operator&(DevelopGroupSelection other) const
    {
        return FromMask(m_mask & other.m_mask);
    }
    constexpr DevelopGroupSelection operator|(DevelopGroupSelection other) const
    {
        return FromMask(m_mask | other.m_mask);
    }
    constexpr DevelopGroupSelection operator~() const { return FromMask(~m_mask); }
    bool operator==(const DevelopGroupSelection&) const = default;

private:
    uint64_t m_mask = 0;
};

} // namespace orv
