#include "Common/PImage/Develop/Settings/DevelopGroups.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

namespace orv {

namespace {

// Equal, where the named numbers need only be near.
template<typename Group, typename... Members>
bool EqualButNear(Group a, const Group& b, Members... members)
{
    if (!(IsNear(a.*members, b.*members) && ...))
        return false;
    ((a.*members = b.*members), ...);
    return a == b;
}

bool SameBase(const CDevelopParamBase& a, const CDevelopParamBase& b)
{
    return a == b;
}

bool NodesAreNear(const CurveNodes& a, const CurveNodes& b)
{
    return std::ranges::equal(a, b, [](QPointF p, QPointF q) { return IsNear(p.x(), q.x()) && IsNear(p.y(), q.y()); });
}

template<typename Group>
void ResetButStayActive(Group& group)
{
    const bool active = group.Active;
    group = Group();
    group.Active = active;
}

} // namespace

bool IsNear(double a, double b)
{
    return std::abs(a - b) < 1e-37 || std::abs(a - b) <= 1e-5 * std::max(std::abs(a), std::abs(b));
}

int TemperatureFromSlider(int position)
{
    constexpr std::array kelvin{1850, 2850, 3350, 3800, 4200, 4990, 5500, 6500, 7500, 9300, 50000};
    const auto [segment, step] = std::div(std::clamp(position, -100, 100) + 100, 20);
    const int span = kelvin[std::min(segment + 1, 10)] - kelvin[segment];
    return kelvin[segment] + int(step * step * 0.0025 * span + 0.5);
}

bool CDevelopExposureParams::IsEqual(const CDevelopExposureParams& other) const
{
    using Group = CDevelopExposureParams;
    return EqualButNear(
        *this, other, &Group::Exposure, &Group::HighlightRecovery, &Group::FillLight, &Group::ClarityStrength);
}

bool CDevelopWhiteBalanceParams::IsEqual(const CDevelopWhiteBalanceParams& other) const
{
    return AsShot ? SameBase(*this, other) && other.AsShot && Strength == other.Strength : *this == other;
}

CDevelopToneCurveParams::CDevelopToneCurveParams(Set set)
    : CurveSet(set)
{
    if (set == Set::BrightnessContrast)
        for (DevelopCurve& curve : Curves)
            curve.Nodes.clear();
}

bool CDevelopToneCurveParams::IsEqual(const CDevelopToneCurveParams& other) const
{
    return SameBase(*this, other) && std::ranges::equal(Curves, other.Curves, [](const auto& a, const auto& b) {
        return NodesAreNear(a.Nodes, b.Nodes) && a.BlackPoint == b.BlackPoint && a.WhitePoint == b.WhitePoint
            && IsNear(a.Gamma, b.Gamma);
    });
}

void CDevelopAdvancedHSLParams::Reset()
{
    ResetButStayActive(*this);
}

bool CDevelopAdvancedHSLParams::IsEqual(const CDevelopAdvancedHSLParams& other) const
{
    const auto sliders = [](const CDevelopAdvancedHSLParams& of) {
        return std::tie(of.VerticalHue, of.VerticalSaturation, of.VerticalBrightness, of.SaturationSliders,
            of.BrightnessSliders, of.HueSliders, of.ContrastSliders, of.BalanceSliders);
    };
    return SameBase(*this, other)
        && (Mode == other.Mode || Mode == ColorMode::NotSet || other.Mode == ColorMode::NotSet)
        && sliders(*this) == sliders(other) && NodesAreNear(SaturationNodes, other.SaturationNodes)
        && NodesAreNear(BrightnessNodes, other.BrightnessNodes) && NodesAreNear(HueNodes, other.HueNodes);
}

void CDevelopColorWheelParams::Reset()
{
    Version = s_currentVersion;
    SelectedIndex = -1;
    ShowSelectionMask = false;
}

bool CDevelopColorWheelParams::IsEqual(const CDevelopColorWheelParams& other) const
{
    return SameBase(*this, other) && ShowSelectionMask == other.ShowSelectionMask
        && std::ranges::equal(Selections, other.Selections, [](ColorWheelSelection a, const ColorWheelSelection& b) {
               return std::abs(std::exchange(a.HueRangeX, b.HueRangeX) - b.HueRangeX) < 0.001f
                   && std::abs(std::exchange(a.HueRangeY, b.HueRangeY) - b.HueRangeY) < 0.001f && a == b;
           });
}

void CDevelopAdvancedBlackAndWhiteParams::Reset()
{
    ResetButStayActive(*this);
}

bool CDevelopLightingParams::IsEqual(const CDevelopLightingParams& other) const
{
    if (!SameBase(*this, other) || LocalRadius != other.LocalRadius
        || (UseCurves != other.UseCurves && other.Mode != Kind::NotSet))
        return false;
    if (UseCurves)
        return std::ranges::equal(BrighteningCurve, other.BrighteningCurve, IsNear)
            && std::ranges::equal(DarkeningCurve, other.DarkeningCurve, IsNear);
    return EqualButNear(
        Simple, other.Simple, &SimpleValues::Shadows, &SimpleValues::Midtones, &SimpleValues::Highlights);
}

void CDevelopSharpeningParams::Reset(bool forRaw)
{
    *this = {};
    Active = forRaw;
    Amount = forRaw ? 90 : 0;
}

void CDevelopNoiseReductionParams::Reset(bool forRaw)
{
    *this = {};
    if (forRaw) {
        Active = true;
        Color = 0.35;
        FrequencyRange = 0.4;
    }
}

bool CDevelopNoiseReductionParams::IsEqual(const CDevelopNoiseReductionParams& other) const
{
    using Group = CDevelopNoiseReductionParams;
    return EqualButNear(*this, other, &Group::Luma, &Group::LumaStrength, &Group::Color, &Group::PreserveDetail,
        &Group::PreserveDetailThreshold, &Group::TonalRange, &Group::FrequencyRange);
}

bool CDevelopLUTParams::IsEqual(const CDevelopLUTParams& other) const
{
    if (!SameBase(*this, other) || Opacity != other.Opacity || BlendMode != other.BlendMode)
        return false;
    return Table == other.Table
        || (Table && other.Table && Table->title == other.Table->title
            && std::ranges::equal(Table->values, other.Table->values, IsNear));
}

bool CDevelopLensDistortionParams::IsEqual(const CDevelopLensDistortionParams& other) const
{
    CDevelopLensDistortionParams compared = *this;
    if (!IsAutoCorrectionEnabled)
        compared.Auto = other.Auto;
    return compared == other;
}

bool CDevelopRotationParams::IsEqual(const CDevelopRotationParams& other) const
{
    return EqualButNear(*this, other, &CDevelopRotationParams::StraightenAngle);
}

bool CDevelopPostCropVignetteParams::IsEqual(const CDevelopPostCropVignetteParams& other) const
{
    using Group = CDevelopPostCropVignetteParams;
    return EqualButNear(*this, other, &Group::Strength, &Group::Radius, &Group::Feathering, &Group::Roundness);
}

bool CDevelopSoftFocusParams::IsEqual(const CDevelopSoftFocusParams& other) const
{
    using Group = CDevelopSoftFocusParams;
    return EqualButNear(*this, other, &Group::Strength, &Group::Brightness, &Group::Contrast, &Group::TonalWidth);
}

bool CDevelopCrossProcessParams::IsEqual(const CDevelopCrossProcessParams& other) const
{
    return EqualButNear(*this, other, &CDevelopCrossProcessParams::CrossProcessStrength);
}

void CDevelopPerspectiveParams::Turn(int quarters)
{
    if (!Vertical && !Horizontal && !TrapezoidH && !TrapezoidV)
        return;
    for (quarters &= 3; quarters > 0; --quarters) {
        Vertical = std::exchange(Horizontal, -Vertical);
        std::swap(TrapezoidH, TrapezoidV);
        VerticalFirst = !VerticalFirst;
    }
}

void CDevelopCropParams::Turn(int quarters)
{
    for (quarters &= 3; quarters > 0; --quarters) {
        std::tie(Left, Top, Right, Bottom) = std::tuple(1 - Bottom, Left, 1 - Top, Right);
        if (ProportionOrientation == 0 || ProportionOrientation == 1)
            ProportionOrientation = 1 - ProportionOrientation;
    }
}

bool CDevelopCropParams::IsEqual(const CDevelopCropParams& other) const
{
    using Group = CDevelopCropParams;
    Group compared = *this;
    if (ProportionConstrainedOriginal) {
        compared.ProportionNum = other.ProportionNum;
        compared.ProportionDen = other.ProportionDen;
    }
    return EqualButNear(compared, other, &Group::Left, &Group::Top, &Group::Right, &Group::Bottom);
}

bool CDevelopRedEyeParams::IsEqual(const CDevelopRedEyeParams& other) const
{
    return SameBase(*this, other) && std::ranges::equal(Eyes, other.Eyes, [](const Eye& a, const Eye& b) {
        const QPointF apart = a.Position - b.Position;
        return std::abs(apart.x()) < 0.001 && std::abs(apart.y()) < 0.001 && a.Size == b.Size
            && a.Darkening == b.Darkening;
    });
}

} // namespace orv
