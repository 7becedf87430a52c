// CDevelopParams: all develop settings of one picture. A plain value; copies share masks and the colour table.
//
// DevelopText.h stores it. To know whether anything would be lost without saving, compare the texts: IsEqual passes
// over some stored values.
#pragma once

#include "Common/PImage/Develop/Settings/CSelectiveAdjustmentGroup.h"
#include "Common/PImage/Develop/Settings/DevelopGroupSelection.h"

namespace orv {

struct DevelopGroups {
    enum class Origin { Mac, Windows }; // stored as a word

    Origin Platform = Origin::Windows;
    CDevelopExposureParams Exposure;
    CDevelopWhiteBalanceParams WhiteBalance;
    CDevelopAdvancedHSLParams AdvancedHSL;
    CDevelopColorWheelParams ColorWheel;
    CDevelopToneWheelParams ToneWheel;
    CDevelopAdvancedBlackAndWhiteParams AdvancedBlackAndWhite;
    CDevelopColorProfileParams ColorProfile;
    CDevelopToneCurveParams ToneCurves;
    CDevelopToneCurveParams BrightnessContrastCurves{CDevelopToneCurveParams::Set::BrightnessContrast};
    CDevelopLightingParams Lighting;
    CDevelopSharpeningParams Sharpening;
    CDevelopNoiseReductionParams NoiseReduction;
    CDevelopSkinTuneParams SkinTune;
    CDevelopLUTParams LUT;
    CDevelopChromaticAberrationParams ChromaticAberration;
    CDevelopLensDistortionParams LensDistortion;
    CDevelopRotationParams Rotation;
    CDevelopPerspectiveParams Perspective;
    CDevelopVignetteParams Vignette;
    CDevelopPostCropVignetteParams PostCropVignette;
    CDevelopSoftFocusParams SoftFocus;
    CDevelopCrossProcessParams Style;
    CDevelopCropParams Crop;
    CDevelopRedEyeParams RedEye;
    CDevelopCloneHealParams CloneHeal;
    CDevelopSplitToneParams SplitTone;

    CSelectiveAdjustmentGroup TuningBrushes{MaskKind::Brush, AdjustmentFamily::Tuning};
    CSelectiveAdjustmentGroup TuningGradients{MaskKind::Gradient, AdjustmentFamily::Tuning};
    CSelectiveAdjustmentGroup TuningRadialGradients{MaskKind::RadialGradient, AdjustmentFamily::Tuning};
    CSelectiveAdjustmentGroup DetailBrushes{MaskKind::Brush, AdjustmentFamily::Detail};
    CSelectiveAdjustmentGroup DetailGradients{MaskKind::Gradient, AdjustmentFamily::Detail};
    CSelectiveAdjustmentGroup DetailRadialGradients{MaskKind::RadialGradient, AdjustmentFamily::Detail};

    bool operator==(const DevelopGroups&) const = default;
};

class CDevelopParams
    : public CFilterParams
    , public DevelopGroups {
public:
    // RAW files start sharpened, with less colour noise, and with what the person made their default.
    enum class Defaults { Plain, Raw };
    enum class SelectiveCopy { Whole, ValuesOnly };

    explicit CDevelopParams(Defaults defaults = Defaults::Plain);

    void Reset() override; // only what every filter's settings have
    [[nodiscard]] FieldList Fields() override { return {Unstored(static_cast<DevelopGroups&>(*this))}; }
    [[nodiscard]] bool IsEqual(const CFilterParams* other) const; // to a person; that of the base is exact
    [[nodiscard]] bool IsEqualIgnoringSelective(const CDevelopParams& other) const;
    [[nodiscard]] std::unique_ptr<CFilterParams> Clone() const override;

    void SetDefaults(Defaults defaults); // each group by its Reset, which for some is less than a new object
    void CopySelectedGroups(
        const CDevelopParams& source, DevelopGroupSelection selection, SelectiveCopy copy = SelectiveCopy::Whole);
    void SetGroupVersions(int version, DevelopGroupSelection selection);

    // Brushes and gradients
    [[nodiscard]] std::array<CSelectiveAdjustmentGroup*, 6> GetSelectiveGroups();
    [[nodiscard]] std::array<const CSelectiveAdjustmentGroup*, 6> GetSelectiveGroups() const;
    [[nodiscard]] CSelectiveAdjustmentGroup& GetSelectiveGroup(MaskKind kind, AdjustmentFamily family);
    [[nodiscard]] const CSelectiveAdjustmentGroup& GetSelectiveGroup(MaskKind kind, AdjustmentFamily family) const;
    [[nodiscard]] std::vector<const SelectiveAdjustmentEntry*> Collect(
        AdjustmentFamily family, LocalAdjustment kind) const;
    [[nodiscard]] const SelectiveAdjustmentEntry* GetCurrentEntry(AdjustmentFamily family) const; // whose mask is shown
    [[nodiscard]] bool HasTuningSelectiveAdjustments() const;
    [[nodiscard]] bool HasActiveDetailAdjustment() const;
    [[nodiscard]] bool HasBrushStrokeWithMode() const; // one that looks at the picture while it paints
    void ReleaseSelectiveMasks();
    void ClearEntrySelection();

    // What would change the picture
    [[nodiscard]] bool HasChromaticAberrationCorrection() const;
    [[nodiscard]] bool HasCloneHealStrokes() const;
    [[nodiscard]] bool HasColorAdjustment() const;
    [[nodiscard]] bool HasColorWheelAdjustment() const;
    [[nodiscard]] bool HasCrop() const;
    [[nodiscard]] bool HasFinishingEffects() const; // without grain
    [[nodiscard]] bool HasLensDistortionCorrection() const;
    [[nodiscard]] bool HasLightingAdjustment() const;
    [[nodiscard]] bool HasPerspectiveCorrection() const;
    [[nodiscard]] bool HasQuarterTurn() const;
    [[nodiscard]] bool HasStraighten() const;
    [[nodiscard]] bool HasToneCurves() const;
    [[nodiscard]] bool HasToneWheelAdjustment() const;
    [[nodiscard]] bool HasVignetteCorrection() const;
    [[nodiscard]] bool ChangesGeometry() const; // a RAW file's own orientation aside
    [[nodiscard]] bool NeedsNoiseReduction() const;
    [[nodiscard]] bool NeedsSharpening() const;
    [[nodiscard]] bool NeedsDetailPass() const;

    bool m_noFinishingEffects = false; // for one render; neither stored nor compared
};

} // namespace orv
