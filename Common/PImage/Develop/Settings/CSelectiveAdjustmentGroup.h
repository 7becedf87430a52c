// CSelectiveAdjustmentGroup: eight brushes, or linear or radial gradients, each with its mask and its own values.
#pragma once

#include "Common/PImage/Develop/Settings/DevelopGroups.h"
#include "Common/PImage/Targeting/PixelTargetingMaskParams.h"

namespace orv {

enum class MaskKind { Brush = 2, Gradient = 3, RadialGradient = 4 };
enum class AdjustmentFamily { Tuning = 2, Detail = 3 };

enum class LocalAdjustment {
    Any,
    Exposure,
    FillLight,
    Contrast,
    Saturation,
    Clarity,
    Sharpness,
    Sharpen, // sharpness above 0
    Blur,    // ... and below
    LumaNoise,
    ColorNoise,
    Vibrance,
    Bands,
    Curves,
    WhiteBalance,
    Overlay,
};

// Whole numbers are -100 to 100.
struct CSelectiveAdjustmentSettings {
    double Exposure = 0;  // stops
    double FillLight = 0; // 0 to 1
    int Contrast = 0, Saturation = 0, Vibrance = 0, Clarity = 0;
    std::array<int, 8> BandSaturation{}, BandHue{}, BandBrightness{}, BandContrast{};
    std::array<CurveNodes, 4> Curves = IdentityCurves(); // the master, red, green, blue
    int Temp = 0, Tint = 0;
    float OverlayHue = 0.3f, OverlaySaturation = 0; // 0 to 1
    int Sharpness = 0, LumaNoise = 0, ColorNoise = 0;
    int Feathering = 30, Squareness = 0; // of a radial gradient
    bool Selected = false;               // is being worked on; not stored

    [[nodiscard]] static std::array<CurveNodes, 4> IdentityCurves();
    [[nodiscard]] bool HasAdjustment(LocalAdjustment kind = LocalAdjustment::Any) const;
    [[nodiscard]] bool HasEqualValues(const CSelectiveAdjustmentSettings& other) const; // the gradient's shape aside
    bool operator==(const CSelectiveAdjustmentSettings&) const = default;
};

struct SelectiveAdjustmentEntry : CSelectiveAdjustmentSettings {
    bool Enabled = false; // is in use
    bool Active = false;  // is switched on
    QStringList Strokes;  // texts of drawing instructions, in the order of drawing
    PixelTargetingMaskParams Targeting;

    // 8 bits of grey, made from strokes and targeting. Whoever paints into one gives the entry a new buffer, or
    // tells the processor (ResetCaches): it knows masks by their identity.
    CDIBPtr Mask, TargetingMask;

    [[nodiscard]] bool IsInForce() const { return Active && Mask; }
    // Whether a picture would come out otherwise. The flags are those of the two entries' groups.
    [[nodiscard]] bool Differs(const SelectiveAdjustmentEntry& other, bool groupActive, bool otherGroupActive) const;
    bool operator==(const SelectiveAdjustmentEntry&) const = default;
};

struct CSelectiveAdjustmentGroup : CDevelopParamBase {
    static constexpr int s_entryCount = 8;

    CSelectiveAdjustmentGroup(MaskKind kind, AdjustmentFamily family)
        : Kind(kind)
        , Family(family)
    {
    }

    MaskKind Kind;
    AdjustmentFamily Family;
    std::array<SelectiveAdjustmentEntry, s_entryCount> Entries;
    ColorRef OverlayColour = MakeColorRef(255, 0, 0); // in which the selected mask is shown

    void Reset(); // the entries lose strokes and masks, and keep their values
    void CopyValuesFrom(const CSelectiveAdjustmentGroup& other); // of the entries, with their targeting

    // Indexes outside the eight change nothing.
    void SetEntry(int index, CDIBPtr mask, const CSelectiveAdjustmentSettings& settings, bool enabled, bool active);
    void AddStroke(int index, const QString& stroke);

    [[nodiscard]] int GetOverlayEntry() const; // the selected one, if it has a mask to show; else -1
    [[nodiscard]] bool HasEffect() const;      // changes pixels, or has such an entry
    [[nodiscard]] bool HasAdjustment(LocalAdjustment kind) const;
    [[nodiscard]] std::vector<const SelectiveAdjustmentEntry*> Collect(LocalAdjustment kind) const; // those in force

    // Passes over targeting and the shape of gradients.
    [[nodiscard]] bool IsEqual(const CSelectiveAdjustmentGroup& other) const;
    bool operator==(const CSelectiveAdjustmentGroup&) const = default;
};

} // namespace orv
