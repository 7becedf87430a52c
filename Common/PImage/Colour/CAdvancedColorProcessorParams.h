// CAdvancedColorProcessorParams: saturation, vibrance, the eight colour bands, colour wheel, tone wheels and black
// and white, as AdvancedColorProcessor takes them.
#pragma once

#include "Common/PImage/Filters/CFilterParams.h"

#include <array>
#include <vector>

namespace orv {

// A range of hues and saturations, and what happens to it. The amounts are -100 to 100.
struct ColorWheelSelection {
    float HueRangeX = 0.920382f, HueRangeY = 1.079617f; // parts of the circle; the end may lie beyond 1
    int Smoothness = 20;
    int Saturation = 0, Hue = 0, Brightness = 0, Contrast = 0, ContrastBalance = 0;
    float SatRangeLow = 0, SatRangeHigh = 1;

    [[nodiscard]] bool IsNeutral() const { return !Saturation && !Hue && !Brightness && !Contrast; }
    bool operator==(const ColorWheelSelection&) const = default;
};

struct ToneWheelZone {
    float Hue = 1; // degrees
    float Sat = 0;
    float Light = 0.5f;

    [[nodiscard]] bool IsNeutral() const { return Sat == 0 && Light == 0.5f; }
    bool operator==(const ToneWheelZone&) const = default;
};

enum class ColorMode { NotSet = -1, Curves = 0, Bands = 1, BlackAndWhite = 2 }; // the numbers are stored

struct CAdvancedColorProcessorParams : CFilterParamsOf<CAdvancedColorProcessorParams> {
    ColorMode Mode = ColorMode::Bands;
    float GlobalSaturation = 0, GlobalVibrance = 0; // -1 to 1
    float HueRotation = 0;                          // half turns

    std::array<int, 256> HueCurve{}, SaturationCurve{}, BrightnessCurve{}; // by hue, for ColorMode::Curves

    // Red, orange, yellow, green, aqua, blue, purple, magenta; -1 to 1.
    std::array<float, 8> HueSliders{}, SaturationSliders{}, BrightnessSliders{}, ContrastSliders{}, BalanceSliders{};

    ToneWheelZone Shadows, Midtones, Highlights;
    std::vector<ColorWheelSelection> Selections{1};

    // Black and white.
    float TintAmount = 0, TintHue = 0;
    int MixRed = -1, MixBlue = -1, MixGreen = -1; // percent; negative: not set
    int MixBrightness = 0;
    int Reserved = 0;

    // For showing only; a clone has none of them.
    int SelectedIndex = -1;
    bool ShowSelectionMask = false; // that selection, in place of what it does
    bool MembershipPreview = false; // as grey: how much a colour belongs to the selections

    [[nodiscard]] bool HasActiveSelections() const
    {
        return !Selections.empty() && (ShowSelectionMask || Selections.size() > 1 || !Selections[0].IsNeutral());
    }

    bool operator==(const CAdvancedColorProcessorParams& other) const
    {
        return IsEqual(&other) && SelectedIndex == other.SelectedIndex && MembershipPreview == other.MembershipPreview;
    }

    [[nodiscard]] std::unique_ptr<CFilterParams> Clone() const override
    {
        auto clone = std::make_unique<CAdvancedColorProcessorParams>(*this);
        clone->SelectedIndex = -1;
        clone->ShowSelectionMask = clone->MembershipPreview = false;
        return clone;
    }

    [[nodiscard]] FieldList Fields() override
    {
        return {Unstored(Mode), Unstored(GlobalSaturation), Unstored(GlobalVibrance), Unstored(HueRotation),
            Unstored(TintAmount), Unstored(TintHue), Unstored(MixRed), Unstored(MixBlue), Unstored(MixGreen),
            Unstored(MixBrightness), Unstored(Reserved), Unstored(HueCurve), Unstored(SaturationCurve),
            Unstored(BrightnessCurve), Unstored(HueSliders), Unstored(SaturationSliders), Unstored(BrightnessSliders),
            Unstored(ContrastSliders), Unstored(BalanceSliders), Unstored(Selections), Unstored(Shadows),
            Unstored(Midtones), Unstored(Highlights), Unstored(ShowSelectionMask)};
    }
};

} // namespace orv
