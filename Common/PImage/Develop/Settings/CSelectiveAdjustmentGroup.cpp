#include "Common/PImage/Develop/Settings/CSelectiveAdjustmentGroup.h"

#include <cmath>

namespace orv {

namespace {

bool CurvesAreNear(const std::array<CurveNodes, 4>& first, const std::array<CurveNodes, 4>& second)
{
    return std::ranges::equal(first, second, [](const CurveNodes& a, const CurveNodes& b) {
        return std::ranges::equal(a, b,
            [](QPointF p, QPointF q) { return std::abs(p.x() - q.x()) < 0.001 && std::abs(p.y() - q.y()) < 0.001; });
    });
}

} // namespace

std::array<CurveNodes, 4> CSelectiveAdjustmentSettings::IdentityCurves()
{
    const CurveNodes line{{0, 0}, {1, 1}};
    return {line, line, line, line};
}

bool CSelectiveAdjustmentSettings::HasAdjustment(LocalAdjustment kind) const
{
    constexpr std::array<int, 8> none{};
    switch (kind) {
    case LocalAdjustment::Any:
        for (int other = int(LocalAdjustment::Exposure); other <= int(LocalAdjustment::Overlay); ++other)
            if (HasAdjustment(LocalAdjustment(other)))
                return true;
        return false;
    case LocalAdjustment::Exposure:
        return Exposure != 0;
    case LocalAdjustment::FillLight:
        return FillLight != 0;
    case LocalAdjustment::Contrast:
        return Contrast != 0;
    case LocalAdjustment::Saturation:
        return Saturation != 0;
    case LocalAdjustment::Clarity:
        return Clarity != 0;
    case LocalAdjustment::Sharpness:
        return Sharpness != 0;
    case LocalAdjustment::Sharpen:
        return Sharpness > 0;
    case LocalAdjustment::Blur:
        return Sharpness < 0;
    case LocalAdjustment::LumaNoise:
        return LumaNoise != 0;
    case LocalAdjustment::ColorNoise:
        return ColorNoise != 0;
    case LocalAdjustment::Vibrance:
        return Vibrance != 0;
    case LocalAdjustment::Bands:
        return BandSaturation != none || BandHue != none || BandBrightness != none || BandContrast != none;
    case LocalAdjustment::Curves:
        return !CurvesAreNear(Curves, IdentityCurves());
    case LocalAdjustment::WhiteBalance:
        return Temp != 0 || Tint != 0;
    case LocalAdjustment::Overlay:
        return OverlaySaturation != 0;
    }
    return false;
}

bool CSelectiveAdjustmentSettings::HasEqualValues(const CSelectiveAdjustmentSettings& other) const
{
    const auto exact = [](const CSelectiveAdjustmentSettings& of) {
        return std::tie(of.Contrast, of.Saturation, of.Vibrance, of.Clarity, of.BandSaturation, of.BandHue,
            of.BandBrightness, of.BandContrast, of.Temp, of.Tint, of.OverlayHue, of.OverlaySaturation, of.Sharpness,
            of.LumaNoise, of.ColorNoise);
    };
    return std::abs(Exposure - other.Exposure) < 1e-5 && std::abs(FillLight - other.FillLight) < 1e-5
        && exact(*this) == exact(other) && CurvesAreNear(Curves, other.Curves);
}

bool SelectiveAdjustmentEntry::Differs(
    const SelectiveAdjustmentEntry& other, bool groupActive, bool otherGroupActive) const
{
    const auto counts
        = [](const SelectiveAdjustmentEntry& entry) { return entry.HasAdjustment() && !entry.Strokes.empty(); };
    if (!counts(*this) && !counts(other))
        return false;
    PixelTargetingMaskParams targeting = Targeting; // its tables follow from the rest
    targeting.BrightnessLUT = other.Targeting.BrightnessLUT;
    targeting.BrightnessSensitivityLUT = other.Targeting.BrightnessSensitivityLUT;
    return !HasEqualValues(other) || targeting != other.Targeting || Strokes != other.Strokes || Active != other.Active
        || groupActive != otherGroupActive;
}

void CSelectiveAdjustmentGroup::Reset()
{
    CSelectiveAdjustmentGroup fresh(Kind, Family);
    for (int i = 0; i < s_entryCount; ++i) {
        static_cast<CSelectiveAdjustmentSettings&>(fresh.Entries[i]) = Entries[i];
        fresh.Entries[i].Targeting.ColorWheels = Entries[i].Targeting.ColorWheels;
    }
    *this = std::move(fresh);
}

void CSelectiveAdjustmentGroup::CopyValuesFrom(const CSelectiveAdjustmentGroup& other)
{
    for (int i = 0; i < s_entryCount; ++i) {
        static_cast<CSelectiveAdjustmentSettings&>(Entries[i]) = other.Entries[i];
        Entries[i].Targeting = other.Entries[i].Targeting;
    }
}

void CSelectiveAdjustmentGroup::SetEntry(
    int index, CDIBPtr mask, const CSelectiveAdjustmentSettings& settings, bool enabled, bool active)
{
    if (index < 0 || index >= s_entryCount)
        return;
    SelectiveAdjustmentEntry& entry = Entries[index];
    static_cast<CSelectiveAdjustmentSettings&>(entry) = settings;
    entry.Mask = std::move(mask);
    entry.Enabled = enabled;
    entry.Active = active;
}

void CSelectiveAdjustmentGroup::AddStroke(int index, const QString& stroke)
{
    if (index >= 0 && index < s_entryCount)
        Entries[index].Strokes.push_back(stroke);
}

int CSelectiveAdjustmentGroup::GetOverlayEntry() const
{
    for (int i = 0; Active && i < s_entryCount; ++i)
        if (Entries[i].Enabled && Entries[i].IsInForce() && Entries[i].Selected)
            return i;
    return -1;
}

bool CSelectiveAdjustmentGroup::HasEffect() const
{
    return GetOverlayEntry() >= 0
        || (HasAdjustment(LocalAdjustment::Any)
            && std::ranges::any_of(Entries, [](const auto& entry) { return entry.Enabled && entry.IsInForce(); }));
}

bool CSelectiveAdjustmentGroup::HasAdjustment(LocalAdjustment kind) const
{
    return !Collect(kind).empty();
}

std::vector<const SelectiveAdjustmentEntry*> CSelectiveAdjustmentGroup::Collect(LocalAdjustment kind) const
{
    std::vector<const SelectiveAdjustmentEntry*> found;
    for (const SelectiveAdjustmentEntry& entry : Entries)
        if (Active && entry.IsInForce() && entry.HasAdjustment(kind))
            found.push_back(&entry);
    return found;
}

bool CSelectiveAdjustmentGroup::IsEqual(const CSelectiveAdjustmentGroup& other) const
{
    return Active == other.Active && Version == other.Version && OverlayColour == other.OverlayColour
        && std::ranges::equal(Entries, other.Entries, [](const auto& a, const auto& b) {
               return a.Active == b.Active && a.HasEqualValues(b) && a.Strokes == b.Strokes;
           });
}

} // namespace orv
