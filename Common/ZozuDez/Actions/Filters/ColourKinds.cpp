// The filters that change colours by their place on the wheel.
#include "Common/PImage/Colour/CAdvancedColorProcessor.h"
#include "Common/PImage/Filters/Colour/CColorCube.h"
#include "Common/PImage/Filters/Colour/CRGB.h"
#include "Common/PImage/Filters/Colour/CVibrance.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Filters/RecordedPages.h"
#include "Common/ZozuDez/Actions/Filters/StoredValues.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"

#include <numbers>

namespace orv {

namespace {

using State = CMirellActionStepState;

// Vibrance and one value for all hues; then shares of red, green and blue.
class CColorHSLAction final : public CFilterAction {
public:
    using CFilterAction::CFilterAction;

    [[nodiscard]] bool SetPage(std::string_view page, const FilterValues& values)
    {
        m_hues.m_strength = values.Int("Vibrance");
        m_saturation = values.Int("Saturation");
        m_hue = values.Int("Hue") * 128 / 100;
        m_lightness = values.Int("Lightness");
        for (const FilterField& field : m_shares.Fields())
            field.SetNumber(values[field.Key()]);
        return page == "ColorHSL" || page == "ColorRGB";
    }

private:
    [[nodiscard]] FieldList Fields(Version /*version*/) override
    {
        return FieldList{{"VibranceStrength", m_hues.m_strength, -100, 100}, {"VibranceHue", m_hues.m_hue},
                   {"VibranceRange", m_hues.m_range}, {"VibranceSaturationCurveValue", m_saturation, -100, 100},
                   {"VibranceHueCurveValue", m_hue, -256, 256}, {"VibranceLightnessCurveValue", m_lightness, -100, 100},
                   {"VibranceCurveWidth", m_hues.m_curveWidth},
                   {"VibranceSkinFilterRange", m_hues.m_skinFilterRange, 0, 100},
                   {"VibranceLipFilterRange", m_hues.m_lipFilterRange, 0, 100},
                   {"VibranceSkinAvoidingStrength", m_hues.m_skinAvoidingStrength, 0, 100},
                   {"VibranceLipAvoidingStrength", m_hues.m_lipAvoidingStrength, 0, 100}}
        + m_shares.Fields();
    }
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& /*state*/) const override
    {
        FilterRun run;
        run.render = [this](const CDIBPtr& source, const FilterRenderInfo& info) {
            CVibranceParams hues = m_hues;
            hues.m_progress = info.progress;
            hues.m_saturationCurve.assign(hues.HueSteps, m_saturation);
            hues.m_hueCurve.assign(hues.HueSteps, m_hue);
            hues.m_lightnessCurve.assign(hues.HueSteps, m_lightness);
            CRGBParams shares = m_shares;
            shares.m_progress = info.progress;
            const bool hasHues = m_hues.m_strength || m_saturation || m_hue || m_lightness;
            const CDIBPtr result = hasHues ? CVibrance().Apply(source, hues) : source;
            return result && !m_shares.IsEqual(std::make_unique<CRGBParams>().get()) ? CRGB().Apply(result, shares)
                                                                                     : result;
        };
        return run;
    }

    CVibranceParams m_hues; // its curves follow from the next three
    int m_saturation = 0, m_hue = 0, m_lightness = 0;
    CRGBParams m_shares;
};

// Three kinds store parts of one set of parameters, lists of fixed length among them.
class CColorProcessorAction : public CFilterAction {
public:
    using CFilterAction::CFilterAction;

protected:
    [[nodiscard]] virtual CAdvancedColorProcessorParams GetColours() const = 0;

private:
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& /*state*/) const override
    {
        FilterRun run;
        run.render = [colours = GetColours()](const CDIBPtr& source, const FilterRenderInfo& info) {
            const CAdvancedColorProcessor processor(colours);
            CColorCubeParams params;
            params.m_progress = info.progress;
            params.m_pCube = &processor;
            return CColorCube().Apply(source, params);
        };
        return run;
    }
};

class CAdvancedColorProcessorAction final : public CColorProcessorAction {
public:
    using CColorProcessorAction::CColorProcessorAction;

    [[nodiscard]] bool SetPage(std::string_view page, const FilterValues& values)
    {
        m_saturation = float(values["Saturation"] / 100);
        m_vibrance = float(values["Vibrance"] / 100);
        for (size_t set = 0; const char* key : {"Hue", "Saturation", "Brightness", "Contrast", "Balance"}) {
            const double factor = set == 4 ? -100 : 100;
            for (int band = 0; float& value : m_bands[set])
                value = float(values[Numbered(key, band++)] / factor);
            ++set;
        }
        const auto isNeutral = [&](const char* key) { return values[key] == 0; };
        return page == "Advanced Color - Standard"
            && std::ranges::all_of(std::array{"Color shift", "Hue", "Lightness", "Red", "Green", "Blue"}, isNeutral);
    }

private:
    using Curve = std::vector<int>;
    using Bands = std::vector<float>;

    [[nodiscard]] Version GetVersionToSave() const override { return {2}; }
    [[nodiscard]] FieldList Fields(Version version) override
    {
        const FieldList newer{{"BandValuesContrast", m_bands[3], -10, 10}, {"BandValuesBalance", m_bands[4], -10, 10}};
        return FieldList{{"Mode", m_mode, -1, 2}, {"Saturation", m_saturation, -10, 10},
                   {"Vibrance", m_vibrance, -10, 10}, {"CurveValuesHue", m_curves[0], -1000, 1000},
                   {"CurveValuesSaturation", m_curves[1], -1000, 1000},
                   {"CurveValuesBrightness", m_curves[2], -1000, 1000}, {"BandValuesHue", m_bands[0], -10, 10},
                   {"BandValuesSaturation", m_bands[1], -10, 10}, {"BandValuesBrightness", m_bands[2], -10, 10}}
        + (version.major > 1 ? newer : FieldList())
            + FieldList{{"TintAmount", m_tintAmount, 0, 10}, {"TintHue", m_tintHue, -360, 360}};
    }
    [[nodiscard]] CAdvancedColorProcessorParams GetColours() const override
    {
        const auto fill = [](auto& target, const auto& values) {
            std::copy_n(values.begin(), std::min(values.size(), target.size()), target.begin());
        };
        CAdvancedColorProcessorParams colours;
        colours.Mode = m_mode;
        colours.GlobalSaturation = m_saturation;
        colours.GlobalVibrance = m_vibrance;
        colours.TintAmount = m_tintAmount;
        colours.TintHue = m_tintHue;
        fill(colours.HueCurve, m_curves[0]);
        fill(colours.SaturationCurve, m_curves[1]);
        fill(colours.BrightnessCurve, m_curves[2]);
        fill(colours.HueSliders, m_bands[0]);
        fill(colours.SaturationSliders, m_bands[1]);
        fill(colours.BrightnessSliders, m_bands[2]);
        fill(colours.ContrastSliders, m_bands[3]);
        fill(colours.BalanceSliders, m_bands[4]);
        return colours;
    }

    ColorMode m_mode = ColorMode::Bands;
    float m_saturation = 0, m_vibrance = 0, m_tintAmount = 0, m_tintHue = 0;
    std::array<Curve, 3> m_curves{Curve(256), Curve(256), Curve(256)};
    std::array<Bands, 5> m_bands{Bands(8), Bands(8), Bands(8), Bands(8), Bands(8)};
};

// One list for each value of the ranges.
class CColorWheelAction final : public CColorProcessorAction {
public:
    using CColorProcessorAction::CColorProcessorAction;

    [[nodiscard]] bool SetPage(std::string_view page, const FilterValues& values)
    {
        constexpr std::array keys{"WheelHueLow ", "WheelHueHigh ", "SatRangeLow ", "SatRangeHigh ", "WheelSmoothness ",
            "SaturationWheel ", "HueWheel ", "BrightnessWheel ", "ContrastWheel ", "ContrastBalanceWheel "};
        for (size_t list = 0; list < keys.size(); ++list)
            for (int wheel = 0; wheel < values.Int("NumWheels"); ++wheel)
                m_lists[list].push_back(float(values[Numbered(keys[list], wheel)]));
        return page == "Color wheel";
    }

private:
    static constexpr size_t MostWheels = 100;

    [[nodiscard]] FieldList Fields(Version /*version*/) override
    {
        constexpr std::array keys{"Angle1", "Angle2", "SatRangeLow", "SatRangeHigh", "Smoothness", "Saturation", "Hue",
            "Brightness", "Contrast", "ContrastBalance"};
        FieldList fields;
        for (size_t list = 0; list < keys.size(); ++list)
            fields.emplace_back(keys[list], m_lists[list], -100, 100);
        return fields;
    }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        for (const FilterField& field : const_cast<CColorWheelAction*>(this)->Fields({})) // zeros are written too
            to.element.AddFloatTableDense(
                QString::fromLatin1(field.Key()), *std::get<std::vector<float>*>(field.Get()));
        return SaveLimits(to);
    }
    [[nodiscard]] CAdvancedColorProcessorParams GetColours() const override
    {
        CAdvancedColorProcessorParams colours;
        colours.Selections.assign(std::min(m_lists[0].size(), MostWheels), {});
        for (size_t i = 0; ColorWheelSelection & wheel : colours.Selections) {
            constexpr std::array bounds{&ColorWheelSelection::HueRangeX, &ColorWheelSelection::HueRangeY,
                &ColorWheelSelection::SatRangeLow, &ColorWheelSelection::SatRangeHigh};
            constexpr std::array amounts{&ColorWheelSelection::Smoothness, &ColorWheelSelection::Saturation,
                &ColorWheelSelection::Hue, &ColorWheelSelection::Brightness, &ColorWheelSelection::Contrast,
                &ColorWheelSelection::ContrastBalance};
            for (size_t list = 0; list < m_lists.size(); ++list)
                if (i < m_lists[list].size() && list < bounds.size())
                    wheel.*bounds[list] = m_lists[list][i];
                else if (i < m_lists[list].size())
                    wheel.*amounts[list - bounds.size()] = int(m_lists[list][i]);
            ++i;
        }
        return colours;
    }

    std::array<std::vector<float>, 10> m_lists;
};

class CToneWheelAction final : public CColorProcessorAction {
public:
    using CColorProcessorAction::CColorProcessorAction;

    [[nodiscard]] bool SetPage(std::string_view page, const FilterValues& values)
    {
        for (size_t i = 0; const std::string zone : {"Shadows", "Midtones", "Highlights"})
            m_zones[i++] = {float(values[zone + "Hue"] / (2 * std::numbers::pi) * 360), float(values[zone + "Sat"]),
                float(values[zone + "Light"])};
        return page == "Tone wheels";
    }

private:
    [[nodiscard]] FieldList Fields(Version /*version*/) override
    {
        auto& [shadows, midtones, highlights] = m_zones;
        return {{"ShadowsHue", shadows.Hue, 0, 360}, {"ShadowsSat", shadows.Sat, 0, 1},
            {"ShadowsLight", shadows.Light, 0, 1}, {"MidtonesHue", midtones.Hue, 0, 360},
            {"MidtonesSat", midtones.Sat, 0, 1}, {"MidtonesLight", midtones.Light, 0, 1},
            {"HighlightsHue", highlights.Hue, 0, 360}, {"HighlightsSat", highlights.Sat, 0, 1},
            {"HighlightsLight", highlights.Light, 0, 1}};
    }
    [[nodiscard]] CAdvancedColorProcessorParams GetColours() const override
    {
        CAdvancedColorProcessorParams colours;
        colours.Shadows = m_zones[0];
        colours.Midtones = m_zones[1];
        colours.Highlights = m_zones[2];
        return colours;
    }

    std::array<ToneWheelZone, 3> m_zones;
};

template<typename Action>
std::shared_ptr<CFilterAction> ActionFrom(std::string_view page, const FilterValues& values)
{
    const std::shared_ptr<Action> action = NewAction<Action>();
    return action->SetPage(page, values) ? action : nullptr;
}

} // namespace

std::shared_ptr<CFilterAction> ActionOfColours(
    const FilterDescription& page, const FilterValues& values, QSize /*picture*/)
{
    for (const auto make : {ActionFrom<CColorHSLAction>, ActionFrom<CAdvancedColorProcessorAction>,
             ActionFrom<CColorWheelAction>, ActionFrom<CToneWheelAction>})
        if (const auto action = make(page.info.name, values))
            return action;
    return nullptr;
}

ActionRows GetColourRows()
{
    using enum ActionFamily;
    constexpr auto Step = ActionStepType::Filter;
    static constexpr ActionKind s_rows[] = {
        {Filter, 4, "ColorHSL", TextId(25245, "Hue, saturation and lightness"), Step, 0, MakeAction<CColorHSLAction>},
        {Filter, 76, "AdvancedColorProcessor", TextId(25583, "Advanced colour"), Step, 0,
            MakeAction<CAdvancedColorProcessorAction>, 2},
        {Filter, 125, "ColorWheel", TextId(25590, "Colour wheel"), Step, 0, MakeAction<CColorWheelAction>},
        {Filter, 126, "ToneWheel", TextId(25591, "Tone wheels"), Step, 0, MakeAction<CToneWheelAction>},
    };
    return s_rows;
}

} // namespace orv
