#include "Common/PImage/Develop/Settings/CDevelopParams.h"

#include "Common/PImage/Develop/Settings/RawDefaults.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"

namespace orv {

namespace {

// Each group but the selective ones, with what selects it.
template<typename Visit>
void ForEachGroup(Visit visit)
{
    using G = DevelopGroups;
    using S = DevelopGroup;
    const auto one = [&](auto member, DevelopGroup group) { visit(member, DevelopGroupSelection{group}); };
    visit(&G::Exposure, DevelopGroupSelection::ExposureValues());
    one(&G::WhiteBalance, S::WhiteBalance);
    one(&G::AdvancedHSL, S::AdvancedHSL);
    one(&G::ColorWheel, S::ColorWheel);
    one(&G::ToneWheel, S::ToneWheel);
    one(&G::AdvancedBlackAndWhite, S::AdvancedBlackAndWhite);
    one(&G::ColorProfile, S::ColorProfile);
    one(&G::ToneCurves, S::ToneCurves);
    one(&G::BrightnessContrastCurves, S::BrightnessContrastCurves);
    one(&G::Lighting, S::Lighting);
    one(&G::Sharpening, S::Sharpening);
    one(&G::NoiseReduction, S::NoiseReduction);
    one(&G::SkinTune, S::SkinTune);
    one(&G::LUT, S::LUT);
    one(&G::ChromaticAberration, S::ChromaticAberration);
    one(&G::LensDistortion, S::LensDistortion);
    one(&G::Rotation, S::Rotation);
    one(&G::Perspective, S::Perspective);
    one(&G::Vignette, S::Vignette);
    one(&G::PostCropVignette, S::PostCropVignette);
    one(&G::SoftFocus, S::SoftFocus);
    visit(&G::Style, DevelopGroupSelection::Effects());
    one(&G::Crop, S::Crop);
    one(&G::RedEye, S::RedEye);
    one(&G::CloneHeal, S::CloneHeal);
    one(&G::SplitTone, S::SplitTone);
}

// Some values of a group. Those of one that is switched off act like the defaults, and must not switch off the others.
template<class Group, class List>
void CopyValues(
    Group& to, const Group& from, DevelopGroupSelection selection, DevelopGroupSelection all, const List& list)
{
    const bool isWhole = (selection & all) == all;
    const Group values = isWhole || from.Active ? from : Group();
    if (!isWhole && from.Active && !to.Active && selection.HasAny(all)) // what was switched off must not come back
        to = Group();
    list([&](DevelopGroup value, auto... members) {
        if (selection.Has(value))
            ((to.*members = values.*members), ...);
    });
    if (isWhole || (from.Active && selection.HasAny(all)))
        static_cast<CDevelopParamBase&>(to) = from;
}

DevelopGroup SelectiveGroupAt(int index)
{
    return DevelopGroup(int(DevelopGroup::TuningBrushes) + index);
}

int IndexOf(MaskKind kind, AdjustmentFamily family)
{
    return int(kind) - int(MaskKind::Brush) + (family == AdjustmentFamily::Detail ? 3 : 0);
}

template<typename Values>
bool AnyOf(const Values& values)
{
    return values != Values();
}

} // namespace

CDevelopParams::CDevelopParams(Defaults defaults)
{
    if (defaults == Defaults::Raw)
        SetDefaults(defaults);
}

void CDevelopParams::Reset()
{
    CFilterParams::operator=(CDevelopParams());
}

bool CDevelopParams::IsEqual(const CFilterParams* other) const
{
    const auto* same = dynamic_cast<const CDevelopParams*>(other);
    return same && IsEqualIgnoringSelective(*same)
        && std::ranges::equal(
            GetSelectiveGroups(), same->GetSelectiveGroups(), [](auto* a, auto* b) { return a->IsEqual(*b); });
}

bool CDevelopParams::IsEqualIgnoringSelective(const CDevelopParams& other) const
{
    bool equal = Platform == other.Platform;
    ForEachGroup([&](auto member, DevelopGroupSelection) { equal = equal && (this->*member).IsEqual(other.*member); });
    return equal;
}

std::unique_ptr<CFilterParams> CDevelopParams::Clone() const
{
    return std::make_unique<CDevelopParams>(*this);
}

void CDevelopParams::SetDefaults(Defaults defaults)
{
    Platform = Origin::Windows;
    ForEachGroup([&](auto member, DevelopGroupSelection) { (this->*member).Reset(); });
    for (CSelectiveAdjustmentGroup* group : GetSelectiveGroups())
        group->Reset();
    if (defaults == Defaults::Raw) {
        Sharpening.Reset(true);
        NoiseReduction.Reset(true);
        LoadGenericRawSettings(*this);
    }
}

void CDevelopParams::CopySelectedGroups(
    const CDevelopParams& source, DevelopGroupSelection selection, SelectiveCopy copy)
{
    using E = CDevelopExposureParams;
    CDevelopExposureParams exposure = Exposure;
    CopyValues(exposure, source.Exposure, selection, DevelopGroupSelection::ExposureValues(), [&](const auto& take) {
        take(DevelopGroup::ExposureTreatment, &E::Treatment);
        take(DevelopGroup::ExposureAmount, &E::Exposure);
        take(DevelopGroup::HighlightRecovery, &E::HighlightRecovery);
        take(DevelopGroup::FillLight, &E::FillLight);
        take(DevelopGroup::Contrast, &E::Contrast);
        take(DevelopGroup::Saturation, &E::Saturation);
        take(DevelopGroup::Dehaze, &E::Dehaze);
        take(DevelopGroup::Vibrance, &E::Vibrance);
        take(DevelopGroup::Clarity, &E::ClarityStrength);
    });
    using C = CDevelopCrossProcessParams;
    CDevelopCrossProcessParams style = Style;
    CopyValues(style, source.Style, selection, DevelopGroupSelection::Effects(), [&](const auto& take) {
        take(DevelopGroup::CrossProcess, &C::CrossProcessStrength);
        take(DevelopGroup::PhotoEffect, &C::PhotoEffectOverlay, &C::PhotoEffect);
        take(DevelopGroup::AddColor, &C::AddColor, &C::AddColorColor);
        take(DevelopGroup::GradientMap, &C::GradientMap, &C::GradientMapColorDark, &C::GradientMapColorLight);
        take(DevelopGroup::Grain, &C::GrainAmount, &C::GrainSharpness, &C::GrainSize);
    });

    ForEachGroup([&](auto member, DevelopGroupSelection selects) {
        if (selection.HasAny(selects))
            this->*member = source.*member;
    });
    Exposure = exposure;
    Style = style;

    for (int i = 0; i < 6; ++i) {
        const bool selected = selection.Has(SelectiveGroupAt(i));
        if (copy == SelectiveCopy::Whole && (selected || selection.Has(DevelopGroup::AllSelectiveGroups)))
            *GetSelectiveGroups()[i] = *source.GetSelectiveGroups()[i];
        else if (selected)
            GetSelectiveGroups()[i]->CopyValuesFrom(*source.GetSelectiveGroups()[i]);
    }
}

void CDevelopParams::SetGroupVersions(int version, DevelopGroupSelection selection)
{
    ForEachGroup([&](auto member, DevelopGroupSelection selects) {
        if (selection.HasAny(selects))
            (this->*member).Version = version;
    });
    for (int i = 0; i < 6; ++i)
        if (selection.Has(SelectiveGroupAt(i)))
            GetSelectiveGroups()[i]->Version = version;
}

std::array<CSelectiveAdjustmentGroup*, 6> CDevelopParams::GetSelectiveGroups()
{
    return {&TuningBrushes, &TuningGradients, &TuningRadialGradients, &DetailBrushes, &DetailGradients,
        &DetailRadialGradients};
}

std::array<const CSelectiveAdjustmentGroup*, 6> CDevelopParams::GetSelectiveGroups() const
{
    return {&TuningBrushes, &TuningGradients, &TuningRadialGradients, &DetailBrushes, &DetailGradients,
        &DetailRadialGradients};
}

CSelectiveAdjustmentGroup& CDevelopParams::GetSelectiveGroup(MaskKind kind, AdjustmentFamily family)
{
    return *GetSelectiveGroups()[IndexOf(kind, family)];
}

const CSelectiveAdjustmentGroup& CDevelopParams::GetSelectiveGroup(MaskKind kind, AdjustmentFamily family) const
{
    return *GetSelectiveGroups()[IndexOf(kind, family)];
}

std::vector<const SelectiveAdjustmentEntry*> CDevelopParams::Collect(
    AdjustmentFamily family, LocalAdjustment kind) const
{
    std::vector<const SelectiveAdjustmentEntry*> entries;
    for (const CSelectiveAdjustmentGroup* group : GetSelectiveGroups())
        if (group->Family == family)
            std::ranges::copy(group->Collect(kind), std::back_inserter(entries));
    return entries;
}

const SelectiveAdjustmentEntry* CDevelopParams::GetCurrentEntry(AdjustmentFamily family) const
{
    const SelectiveAdjustmentEntry* current = nullptr;
    for (const CSelectiveAdjustmentGroup* group : GetSelectiveGroups())
        if (const int index = group->GetOverlayEntry(); group->Family == family && index >= 0)
            current = &group->Entries[index];
    return current;
}

bool CDevelopParams::HasTuningSelectiveAdjustments() const
{
    return TuningBrushes.HasEffect() || TuningGradients.HasEffect() || TuningRadialGradients.HasEffect();
}

bool CDevelopParams::HasActiveDetailAdjustment() const
{
    return std::ranges::any_of(GetSelectiveGroups(), [](const CSelectiveAdjustmentGroup* group) {
        return group->Family == AdjustmentFamily::Detail && group->Active
            && std::ranges::any_of(group->Entries, [](const auto& entry) { return entry.Active && entry.Enabled; });
    });
}

bool CDevelopParams::HasBrushStrokeWithMode() const
{
    for (const CSelectiveAdjustmentGroup* group : {&TuningBrushes, &DetailBrushes})
        for (const SelectiveAdjustmentEntry& entry : group->Entries)
            for (const QString& text : entry.Strokes)
                if (CAirbrushInstructions stroke;
                    stroke.SetText(text) && stroke.Mode != CAirbrushInstructions::s_plainMode)
                    return true;
    return false;
}

void CDevelopParams::ReleaseSelectiveMasks()
{
    for (CSelectiveAdjustmentGroup* group : GetSelectiveGroups())
        for (SelectiveAdjustmentEntry& entry : group->Entries)
            entry.Mask = entry.TargetingMask = {};
}

void CDevelopParams::ClearEntrySelection()
{
    for (CSelectiveAdjustmentGroup* group : GetSelectiveGroups())
        for (SelectiveAdjustmentEntry& entry : group->Entries)
            entry.Selected &= !group->Active;
}

bool CDevelopParams::HasChromaticAberrationCorrection() const
{
    const CDevelopChromaticAberrationParams& fringes = ChromaticAberration;
    return (fringes.Active && (fringes.RedCyan || fringes.BlueYellow || fringes.DefringeStrength))
        || (LensDistortion.Active && LensDistortion.IsAutoCorrectionEnabled && LensDistortion.Auto.m_doTCA);
}

bool CDevelopParams::HasCloneHealStrokes() const
{
    return CloneHeal.Active && !CloneHeal.Strokes.empty();
}

bool CDevelopParams::HasColorAdjustment() const
{
    const CDevelopAdvancedHSLParams& hsl = AdvancedHSL;
    return (Exposure.Active && (Exposure.Treatment == 1 || Exposure.Vibrance || Exposure.Saturation))
        || (hsl.Active
            && (AnyOf(hsl.SaturationCurve) || AnyOf(hsl.BrightnessCurve) || AnyOf(hsl.HueCurve)
                || AnyOf(hsl.SaturationSliders) || AnyOf(hsl.BrightnessSliders) || AnyOf(hsl.HueSliders)
                || AnyOf(hsl.ContrastSliders)));
}

bool CDevelopParams::HasColorWheelAdjustment() const
{
    return ColorWheel.Active
        && (ColorWheel.ShowSelectionMask
            || !std::ranges::all_of(ColorWheel.Selections, &ColorWheelSelection::IsNeutral));
}

bool CDevelopParams::HasCrop() const
{
    return Crop.Active && (Crop.Left != 0 || Crop.Top != 0 || Crop.Right != 1 || Crop.Bottom != 1);
}

bool CDevelopParams::HasFinishingEffects() const
{
    return (Exposure.Active && Exposure.Dehaze) || (SkinTune.Active && (SkinTune.Smoothing || SkinTune.Glow))
        || LUT.HasTable()
        || (Style.Active && (Style.PhotoEffectOverlay.Enable || Style.AddColor.Enable || Style.GradientMap.Enable));
}

bool CDevelopParams::HasLensDistortionCorrection() const
{
    return LensDistortion.Active && (LensDistortion.IsAutoCorrectionEnabled || LensDistortion.Correction);
}

bool CDevelopParams::HasLightingAdjustment() const
{
    using enum CDevelopLightingParams::Kind;
    const CDevelopLightingParams::Kind mode = Lighting.Active ? Lighting.Mode : NotSet;
    return mode == Advanced || (mode == Simple && AnyOf(Lighting.Simple))
        || (mode == Equalizer
            && (AnyOf(Lighting.Tarvix.BrighteningEQPoints) || AnyOf(Lighting.Tarvix.DarkeningEQPoints)));
}

bool CDevelopParams::HasPerspectiveCorrection() const
{
    return Perspective.Active
        && (Perspective.Horizontal || Perspective.Vertical || Perspective.TrapezoidH || Perspective.TrapezoidV);
}

bool CDevelopParams::HasQuarterTurn() const
{
    return Rotation.Active && Rotation.Rotate90;
}

bool CDevelopParams::HasStraighten() const
{
    return Rotation.Active && Rotation.StraightenAngle != 0;
}

bool CDevelopParams::HasToneCurves() const
{
    return ToneCurves.Active && std::ranges::any_of(ToneCurves.Curves, [](const DevelopCurve& curve) {
        return curve.Gamma != 1 || curve.Nodes != DevelopCurve().Nodes;
    });
}

bool CDevelopParams::HasToneWheelAdjustment() const
{
    return ToneWheel.Active
        && !(ToneWheel.Shadows.IsNeutral() && ToneWheel.Midtones.IsNeutral() && ToneWheel.Highlights.IsNeutral());
}

bool CDevelopParams::HasVignetteCorrection() const
{
    return Vignette.Active && Vignette.Strength;
}

bool CDevelopParams::ChangesGeometry() const
{
    return HasQuarterTurn() || HasStraighten() || HasPerspectiveCorrection() || HasLensDistortionCorrection()
        || HasCrop();
}

bool CDevelopParams::NeedsNoiseReduction() const
{
    return (NoiseReduction.Active && (NoiseReduction.Luma != 0 || NoiseReduction.Color != 0))
        || !Collect(AdjustmentFamily::Detail, LocalAdjustment::LumaNoise).empty()
        || !Collect(AdjustmentFamily::Detail, LocalAdjustment::ColorNoise).empty();
}

bool CDevelopParams::NeedsSharpening() const
{
    return (Sharpening.Active && Sharpening.Amount)
        || !Collect(AdjustmentFamily::Detail, LocalAdjustment::Sharpen).empty();
}

bool CDevelopParams::NeedsDetailPass() const
{
    return NeedsSharpening() || NeedsNoiseReduction()
        || !Collect(AdjustmentFamily::Detail, LocalAdjustment::Blur).empty();
}

} // namespace orv
