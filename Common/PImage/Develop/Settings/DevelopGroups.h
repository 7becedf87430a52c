// The groups of CDevelopParams. Their fields are named as the settings text names them.
//
// `==` is exact: the processor decides by it what must be rendered again. `IsEqual` tells whether two groups are the
// same to a person: it forgives rounding and passes over values that have no effect.
#pragma once

#include "Common/Base/Values.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Colour/CAdvancedColorProcessorParams.h"
#include "Common/PImage/Colour/ColorLUT.h"
#include "Common/PImage/Filters/Distortion/AutoLensCorrectionParams.h"

#include <QPointF>
#include <QRect>
#include <QStringList>

namespace orv {

[[nodiscard]] bool IsNear(double a, double b); // within a hundred-thousandth of the larger one

// A temperature slider of -100 to 100 in kelvin; 0 is 4990.
[[nodiscard]] int TemperatureFromSlider(int position);

struct CDevelopParamBase {
    static constexpr int s_currentVersion = 9;

    bool Active = false;
    int Version = s_currentVersion;

    bool operator==(const CDevelopParamBase&) const = default;
};

template<typename Group>
struct DevelopGroupOf : CDevelopParamBase {
    void Reset() { static_cast<Group&>(*this) = Group(); }
    [[nodiscard]] bool IsEqual(const Group& other) const { return static_cast<const Group&>(*this) == other; }
    bool operator==(const DevelopGroupOf&) const = default;
};

struct CDevelopExposureParams : DevelopGroupOf<CDevelopExposureParams> {
    int Treatment = 0;            // 1: black and white
    double Exposure = 0;          // stops, -4 to 4
    double HighlightRecovery = 0; // 0 to 2
    double FillLight = 0;         // 0 to 1
    int Contrast = 0, Saturation = 0, Vibrance = 0;
    double ClarityStrength = 0; // -1 to 1
    int Dehaze = 0;
    int BlackLevel = 0, WhiteLevel = 255; // not stored

    [[nodiscard]] bool IsBlackAndWhite() const { return Active && Treatment == 1; }
    [[nodiscard]] bool IsEqual(const CDevelopExposureParams& other) const;
    bool operator==(const CDevelopExposureParams&) const = default;
};

struct CDevelopWhiteBalanceParams : DevelopGroupOf<CDevelopWhiteBalanceParams> {
    static constexpr int s_neutralTemperature = 4990; // changes nothing in a picture that is no RAW file

    bool AsShot = true;
    int Temperature = s_neutralTemperature, Tint = 0;
    int Strength = 100;

    [[nodiscard]] bool IsCustom() const { return Active && !AsShot; }
    [[nodiscard]] bool IsEqual(const CDevelopWhiteBalanceParams& other) const;
    bool operator==(const CDevelopWhiteBalanceParams&) const = default;
};

using CurveNodes = std::vector<QPointF>; // 0 to 1, y upwards; at most 256

struct DevelopCurve {
    CurveNodes Nodes{{0, 0}, {1, 1}};
    int BlackPoint = 0;
    double Gamma = 1;
    int WhitePoint = 255;

    bool operator==(const DevelopCurve&) const = default;
};
using DevelopCurveSet = std::array<DevelopCurve, 4>; // the master, red, green, blue

struct CDevelopToneCurveParams : CDevelopParamBase {
    // The camera's curve has no nodes until somebody gives it some.
    enum class Set { Tone, BrightnessContrast };
    explicit CDevelopToneCurveParams(Set set = Set::Tone);

    bool UseLegacyCameraCurve = false;
    DevelopCurveSet Curves;
    Set CurveSet;

    void Reset() { *this = CDevelopToneCurveParams(CurveSet); }
    [[nodiscard]] bool IsIdentity() const { return Curves == DevelopCurveSet(); }
    [[nodiscard]] bool IsEqual(const CDevelopToneCurveParams& other) const;
    bool operator==(const CDevelopToneCurveParams&) const = default;
};

struct CDevelopAdvancedHSLParams : CDevelopParamBase {
    ColorMode Mode = ColorMode::NotSet;
    std::array<int, 256> SaturationCurve{}, HueCurve{}, BrightnessCurve{};
    std::array<int, 8> SaturationSliders{}, BrightnessSliders{}, HueSliders{}, ContrastSliders{}, BalanceSliders{};
    CurveNodes SaturationNodes{{0, 0.5}, {1, 0.5}}, BrightnessNodes = SaturationNodes, HueNodes = SaturationNodes;
    int VerticalSaturation = 0, VerticalBrightness = 0, VerticalHue = 0;

    void Reset(); // stays active
    [[nodiscard]] bool IsEqual(const CDevelopAdvancedHSLParams& other) const;
    bool operator==(const CDevelopAdvancedHSLParams&) const = default;
};

struct CDevelopColorWheelParams : CDevelopParamBase {
    std::vector<ColorWheelSelection> Selections{1};
    int SelectedIndex = -1;
    bool ShowSelectionMask = false; // that selection, in place of what it does; not stored

    void Reset(); // only what is shown
    [[nodiscard]] bool IsEqual(const CDevelopColorWheelParams& other) const;
    bool operator==(const CDevelopColorWheelParams&) const = default;
};

struct CDevelopToneWheelParams : DevelopGroupOf<CDevelopToneWheelParams> {
    ToneWheelZone Shadows, Midtones, Highlights;

    void Reset() { Version = s_currentVersion; } // the wheels stay
    bool operator==(const CDevelopToneWheelParams&) const = default;
};

struct CDevelopAdvancedBlackAndWhiteParams : DevelopGroupOf<CDevelopAdvancedBlackAndWhiteParams> {
    std::array<int, 8> BrightnessBandValues{}, ContrastStrengthBandValues{}, ContrastBalanceBandValues{};
    int TintAmount = 0, TintHue = 0;

    void Reset(); // stays active
    bool operator==(const CDevelopAdvancedBlackAndWhiteParams&) const = default;
};

struct CDevelopColorProfileParams : DevelopGroupOf<CDevelopColorProfileParams> {
    QString ProfileName; // see IsKnownColorProfileName

    bool operator==(const CDevelopColorProfileParams&) const = default;
};

struct CDevelopLightingParams : DevelopGroupOf<CDevelopLightingParams> {
    enum class Kind { NotSet = -1, Simple, Equalizer, Advanced };
    using Curve = std::array<double, 256>;
    static constexpr Curve s_flat = [] {
        Curve curve;
        curve.fill(1);
        return curve;
    }();

    struct SimpleValues {
        double Shadows = 0, Midtones = 0, Highlights = 0;
        bool operator==(const SimpleValues&) const = default;
    };
    struct EqualizerValues {
        double Brightening = 0, Darkening = 0;
        int NumEQPoints = 0;
        std::array<double, 16> BrighteningEQPoints{}, DarkeningEQPoints{};
        bool IsAutoBrightenCurve = true, IsAutoDarkenCurve = true;
        bool operator==(const EqualizerValues&) const = default;
    };
    struct AdvancedValues {
        double BrighteningComp = 0, DarkeningComp = 0, BrighteningAmp = 1, DarkeningAmp = 1;
        bool IsAutoBrightenCurve = true, IsAutoDarkenCurve = true;
        bool operator==(const AdvancedValues&) const = default;
    };

    Kind Mode = Kind::NotSet;
    bool UseCurves = true; // these two hold; otherwise they are made from the values of the mode
    Curve BrighteningCurve = s_flat, DarkeningCurve = s_flat;
    bool UseResponseCurves = false; // old settings of RAW files: the gains act on linear light; not stored
    int LocalRadius = 0;            // not stored
    SimpleValues Simple;
    EqualizerValues Tarvix;
    AdvancedValues Advanced;

    [[nodiscard]] bool IsEqual(const CDevelopLightingParams& other) const;
    bool operator==(const CDevelopLightingParams&) const = default;
};

struct CDevelopSharpeningParams : DevelopGroupOf<CDevelopSharpeningParams> {
    int Amount = 0; // 0 to 300
    int Radius = 2, Threshold = 0, MaskAmount = 0, Detail = 50;

    void Reset(bool forRaw = false);
    bool operator==(const CDevelopSharpeningParams&) const = default;
};

struct CDevelopNoiseReductionParams : DevelopGroupOf<CDevelopNoiseReductionParams> {
    int Quality = 1;
    double Luma = 0, LumaStrength = 1, Color = 0;
    double PreserveDetail = 0, PreserveDetailThreshold = 0.85;
    double TonalRange = 0.5, FrequencyRange = 0.5;

    void Reset(bool forRaw = false);
    [[nodiscard]] bool IsEqual(const CDevelopNoiseReductionParams& other) const;
    bool operator==(const CDevelopNoiseReductionParams&) const = default;
};

struct CDevelopSkinTuneParams : DevelopGroupOf<CDevelopSkinTuneParams> {
    int Smoothing = 0, Glow = 0, Radius = 50;

    bool operator==(const CDevelopSkinTuneParams&) const = default;
};

struct CDevelopLUTParams : DevelopGroupOf<CDevelopLUTParams> {
    std::shared_ptr<const ColorLUT> Table; // megabytes, so copies of the settings share it; may be empty
    int Opacity = 100, BlendMode = 0;

    [[nodiscard]] bool HasTable() const { return Active && Table && Table->IsValid(); }
    [[nodiscard]] bool IsEqual(const CDevelopLUTParams& other) const;
    bool operator==(const CDevelopLUTParams&) const = default;
};

struct CDevelopChromaticAberrationParams : DevelopGroupOf<CDevelopChromaticAberrationParams> {
    int RedCyan = 0, BlueYellow = 0;
    int DefringeStrength = 0, DefringeRadius = 1, DefringeColor = 50;

    bool operator==(const CDevelopChromaticAberrationParams&) const = default;
};

struct CDevelopLensDistortionParams : DevelopGroupOf<CDevelopLensDistortionParams> {
    int Correction = 0; // by hand
    bool LegacyScaleCalculation = false;
    bool IsAutoCorrectionEnabled = false;
    AutoLensCorrectionParams Auto; // all that rendering needs, so a newer lens database changes no picture

    [[nodiscard]] bool IsEqual(const CDevelopLensDistortionParams& other) const;
    bool operator==(const CDevelopLensDistortionParams&) const = default;
};

struct CDevelopRotationParams : DevelopGroupOf<CDevelopRotationParams> {
    int Rotate90 = 0;           // clockwise quarter turns, -1 to 2
    double StraightenAngle = 0; // degrees

    [[nodiscard]] bool IsEqual(const CDevelopRotationParams& other) const;
    bool operator==(const CDevelopRotationParams&) const = default;
};

struct CDevelopPerspectiveParams : DevelopGroupOf<CDevelopPerspectiveParams> {
    int Vertical = 0, Horizontal = 0, TrapezoidH = 0, TrapezoidV = 0;
    bool VerticalFirst = false; // where both directions are corrected, their order counts

    void Turn(int quarters); // along with the picture, clockwise
    bool operator==(const CDevelopPerspectiveParams&) const = default;
};

struct CDevelopVignetteParams : DevelopGroupOf<CDevelopVignetteParams> { // takes that of the lens away
    int Radius = 50, Strength = 0;

    bool operator==(const CDevelopVignetteParams&) const = default;
};

struct CDevelopPostCropVignetteParams : DevelopGroupOf<CDevelopPostCropVignetteParams> {
    double Strength = 0; // -1 black, 1 white
    double Radius = 0.5, Feathering = 0.5, Roundness = 0;

    [[nodiscard]] bool IsEqual(const CDevelopPostCropVignetteParams& other) const;
    bool operator==(const CDevelopPostCropVignetteParams&) const = default;
};

struct CDevelopSoftFocusParams : DevelopGroupOf<CDevelopSoftFocusParams> {
    double Strength = 0, Brightness = 0, Contrast = 0, TonalWidth = 0.5;

    [[nodiscard]] bool IsEqual(const CDevelopSoftFocusParams& other) const;
    bool operator==(const CDevelopSoftFocusParams&) const = default;
};

struct CDevelopCrossProcessParams : DevelopGroupOf<CDevelopCrossProcessParams> {
    struct Overlay { // how an effect is laid over the picture
        bool Enable = false;
        int Opacity = 100, BlendMode = 0;
        bool operator==(const Overlay&) const = default;
    };

    double CrossProcessStrength = 0;
    Overlay PhotoEffectOverlay, AddColor, GradientMap;
    int PhotoEffect = 0;
    ColorRef AddColorColor{};
    ColorRef GradientMapColorDark = MakeColorRef(0, 0, 255), GradientMapColorLight = MakeColorRef(255, 124, 0);
    int GrainAmount = 0, GrainSharpness = 30, GrainSize = 20;

    [[nodiscard]] bool IsEqual(const CDevelopCrossProcessParams& other) const;
    bool operator==(const CDevelopCrossProcessParams&) const = default;
};

struct CDevelopCropParams : DevelopGroupOf<CDevelopCropParams> {
    bool Automatic = true;
    double Left = 0, Top = 0, Right = 1, Bottom = 1; // parts of the turned and corrected picture
    bool ProportionConstrained = true, ProportionConstrainedOriginal = true;
    int ProportionOrientation = 2; // 0 landscape, 1 portrait, 2 as the picture
    int ProportionNum = 0, ProportionDen = 0;

    void Turn(int quarters); // along with the picture, clockwise
    [[nodiscard]] bool IsEqual(const CDevelopCropParams& other) const;
    bool operator==(const CDevelopCropParams&) const = default;
};

struct CDevelopRedEyeParams : DevelopGroupOf<CDevelopRedEyeParams> {
    struct Eye {
        QPointF Position;     // parts of the undeveloped picture
        double Size = 0;      // the radius, as a part of its diagonal
        double Darkening = 0; // 0 to 1
        bool operator==(const Eye&) const = default;
    };
    std::vector<Eye> Eyes;

    [[nodiscard]] bool IsEqual(const CDevelopRedEyeParams& other) const;
    bool operator==(const CDevelopRedEyeParams&) const = default;
};

struct CDevelopCloneHealParams : DevelopGroupOf<CDevelopCloneHealParams> {
    QStringList Strokes; // texts of CRepairToolInstructions

    [[nodiscard]] bool IsEqual(const CDevelopCloneHealParams& other) const
    {
        return Active == other.Active && Strokes == other.Strokes;
    }
    bool operator==(const CDevelopCloneHealParams&) const = default;
};

struct CDevelopSplitToneParams : DevelopGroupOf<CDevelopSplitToneParams> {
    int ShadowsHue = 0, ShadowsSaturation = 0, HighlightsHue = 0, HighlightsSaturation = 0;
    int Balance = 0; // -50 to 50

    bool operator==(const CDevelopSplitToneParams&) const = default;
};

} // namespace orv
