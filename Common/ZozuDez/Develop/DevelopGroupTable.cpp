#include "Common/ZozuDez/Develop/DevelopGroupTable.h"

#include "Common/ZozuDez/Develop/CDevelopSession.h"
#include "Common/ZozuDez/Develop/Groups/Groups.h"

namespace orv {

namespace {

template<auto Member>
CDevelopParamBase& State(CDevelopParams& params)
{
    return params.*Member;
}

bool HasColours(const CDevelopSession& session)
{
    return !session.IsGrey();
}

bool LosesColours(const CDevelopSession& session)
{
    return HasColours(session) && !KeepsColours(session);
}

bool IsRaw(const CDevelopSession& session)
{
    return session.IsRaw();
}

template<MaskKind Kind, AdjustmentFamily Family>
constexpr DevelopGroupInfo Local(int title, DevelopGroup group, const char* icon)
{
    return {Family == AdjustmentFamily::Tuning ? DevelopTab::Tune : DevelopTab::Detail, title,
        [](CDevelopGroup& filled) { FillLocalGroup(filled, Kind, Family); },
        [](CDevelopParams& params) -> CDevelopParamBase& { return params.GetSelectiveGroup(Kind, Family); }, {group},
        CORVPreset::PRESET_DEVELOP_GROUP_NOPRESET,
        [](const CDevelopSession& session) {
            return std::ranges::any_of(
                session.GetParams().GetSelectiveGroup(Kind, Family).Entries, &SelectiveAdjustmentEntry::Enabled);
        },
        false, false, icon};
}

using enum DevelopTab;
using enum DevelopGroup;
using enum CORVPreset::PresetTypes;
using G = DevelopGroups;
constexpr bool Open = true, Closed = false, RawDefault = true;

// clang-format off
constexpr DevelopGroupInfo s_groups[] = {
    Local<MaskKind::Brush, AdjustmentFamily::Tuning>(TextId(150241, "Brushes"), TuningBrushes, "brush"),
    Local<MaskKind::Gradient, AdjustmentFamily::Tuning>(TextId(150242, "Linear gradients"), TuningGradients, "gradient-linear"),
    Local<MaskKind::RadialGradient, AdjustmentFamily::Tuning>(TextId(150243, "Radial gradients"), TuningRadialGradients, "gradient-radial"),
    {Tune, TextId(150156, "General"), FillGeneral, State<&G::Exposure>, DevelopGroupSelection::ExposureValues(), PRESET_DEVELOP_GROUP_GENERAL, nullptr, Open},
    {Tune, TextId(150157, "Black and white mix"), FillBlackAndWhite, State<&G::AdvancedBlackAndWhite>, {AdvancedBlackAndWhite}, PRESET_DEVELOP_GROUP_ADVANCEDBLACKANDWHITE, LosesColours, Open},
    {Tune, TextId(150158, "White balance"), FillWhiteBalance, State<&G::WhiteBalance>, {WhiteBalance}, PRESET_DEVELOP_GROUP_WHITEBALANCE, HasColours, Open},
    {Tune, TextId(150159, "Lighting"), FillLighting, State<&G::Lighting>, {Lighting}, PRESET_DEVELOP_GROUP_TARVIX},
    {Tune, TextId(150160, "Colour bands"), FillColourBands, State<&G::AdvancedHSL>, {AdvancedHSL}, PRESET_DEVELOP_GROUP_COLOREQ, KeepsColours},
    {Tune, TextId(150161, "Colour wheel"), FillColourWheel, State<&G::ColorWheel>, {ColorWheel}, PRESET_DEVELOP_GROUP_COLORWHEELS, KeepsColours},
    {Tune, TextId(150162, "Tone wheels"), FillToneWheels, State<&G::ToneWheel>, {ToneWheel}, PRESET_DEVELOP_GROUP_TONEWHEELS, KeepsColours},
    {Tune, TextId(150163, "Tone curves"), FillToneCurves, State<&G::ToneCurves>, {ToneCurves, BrightnessContrastCurves}, PRESET_DEVELOP_GROUP_TONECURVES, nullptr, Open},
    {Tune, TextId(150164, "Soft focus"), FillSoftFocus, State<&G::SoftFocus>, {SoftFocus}, PRESET_DEVELOP_GROUP_SOFTFOCUS},
    {Tune, TextId(150165, "Effects"), FillEffects, State<&G::Style>, DevelopGroupSelection::Effects(), PRESET_DEVELOP_GROUP_EFFECTS, HasColours},
    {Tune, TextId(150166, "Colour table"), FillColourTable, State<&G::LUT>, {LUT}, PRESET_DEVELOP_GROUP_COLORLUTS, HasColours},
    {Tune, TextId(150167, "Split tone"), FillSplitTone, State<&G::SplitTone>, {SplitTone}, PRESET_DEVELOP_GROUP_SPLITTONE, HasColours},
    {Tune, TextId(150168, "Vignette"), FillVignette, State<&G::PostCropVignette>, {PostCropVignette}, PRESET_DEVELOP_GROUP_POSTVIGNETTE},
    {Tune, TextId(150169, "Output colour space"), FillOutputSpace, nullptr, {ColorProfile}, PRESET_DEVELOP_GROUP_NOPRESET, IsRaw},

    Local<MaskKind::Brush, AdjustmentFamily::Detail>(TextId(150241, "Brushes"), DetailBrushes, "brush"),
    Local<MaskKind::Gradient, AdjustmentFamily::Detail>(TextId(150242, "Linear gradients"), DetailGradients, "gradient-linear"),
    Local<MaskKind::RadialGradient, AdjustmentFamily::Detail>(TextId(150243, "Radial gradients"), DetailRadialGradients, "gradient-radial"),
    {Detail, TextId(150218, "Actual size"), FillDetailPreview, nullptr, {}, PRESET_DEVELOP_GROUP_NOPRESET, nullptr, Open},
    {Detail, TextId(150170, "Sharpening"), FillSharpening, State<&G::Sharpening>, {Sharpening}, PRESET_DEVELOP_GROUP_SHARPENING, nullptr, Open, RawDefault},
    {Detail, TextId(150171, "Noise reduction"), FillNoiseReduction, State<&G::NoiseReduction>, {NoiseReduction}, PRESET_DEVELOP_GROUP_NOISEREDUCTION, nullptr, Open, RawDefault},
    {Detail, TextId(150172, "Skin tune"), FillSkinTune, State<&G::SkinTune>, {SkinTune}, PRESET_DEVELOP_GROUP_SKINTUNE, HasColours, Closed, RawDefault},
    {Detail, TextId(150173, "Colour fringes"), FillFringes, State<&G::ChromaticAberration>, {ChromaticAberration}, PRESET_DEVELOP_GROUP_CHROMATICABERRATION, HasColours},

    {Geometry, TextId(150174, "Lens correction"), FillLensCorrection, State<&G::LensDistortion>, {LensDistortion}, PRESET_DEVELOP_GROUP_LENSCORRECTION, nullptr, Open},
    {Geometry, TextId(150175, "Turn and straighten"), FillRotation, State<&G::Rotation>, {Rotation}, PRESET_DEVELOP_GROUP_ROTATE, nullptr, Open},
    {Geometry, TextId(150176, "Perspective"), FillPerspective, State<&G::Perspective>, {Perspective}, PRESET_DEVELOP_GROUP_PERSPECTIVE},
    {Geometry, TextId(150177, "Crop"), FillCrop, State<&G::Crop>, {Crop}, PRESET_DEVELOP_GROUP_CROP, nullptr, Open},
    {Geometry, TextId(150178, "Lens vignette"), FillLensVignette, State<&G::Vignette>, {Vignette}, PRESET_DEVELOP_GROUP_VIGNETTECORRECTION},

    {Repair, TextId(150179, "Heal and clone"), FillHealing, State<&G::CloneHeal>, {CloneHeal}, PRESET_DEVELOP_GROUP_REPAIR, nullptr, Open},
    {Repair, TextId(150180, "Red eyes"), FillRedEyes, State<&G::RedEye>, {RedEye}, PRESET_DEVELOP_GROUP_NOPRESET, HasColours, Open},
};
// clang-format on

} // namespace

bool KeepsColours(const CDevelopSession& session)
{
    return HasColours(session) && !session.GetParams().Exposure.IsBlackAndWhite();
}

std::span<const DevelopGroupInfo> GetDevelopGroups()
{
    return s_groups;
}

QString GetTabTitle(DevelopTab tab)
{
    constexpr int titles[]
        = {TextId(150181, "Tune"), TextId(150080, "Detail"), TextId(150182, "Geometry"), TextId(150183, "Repair")};
    return Str(titles[size_t(tab)]);
}

DevelopGroupSelection GetTabGroups(DevelopTab tab)
{
    DevelopGroupSelection groups;
    for (const DevelopGroupInfo& group : s_groups)
        if (group.tab == tab)
            groups = groups | group.groups;
    return groups;
}

DevelopGroupState GetGroupState(const DevelopGroupInfo& group, const CDevelopSession& session)
{
    if (!group.state)
        return {};
    CDevelopParams standard = session.GetDefaults(), own = standard;
    own.CopySelectedGroups(session.GetParams(), group.groups);
    const bool isOn = std::exchange(group.state(own).Active, true);
    const bool startsOn = std::exchange(group.state(standard).Active, true);
    return {isOn, startsOn, !AreStoredAlike(own, standard) || (startsOn && !isOn)};
}

} // namespace orv
