// The filters whose work is that of a page in Edit: they turn what is stored into the page's values, and run the page.
#include "Common/PImage/Filters/Params/PageParams.h"
#include "Common/PImage/Filters/Tone/AutoLevels.h"
#include "Common/PImage/Filters/Tone/CLCELightCurve.h"
#include "Common/PImage/Filters/Tone/CLocalContrastEnhancement.h"
#include "Common/PImage/ImageHistogram.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Filters/CFilterAction.h"
#include "Common/ZozuDez/Actions/Filters/RecordedPages.h"
#include "Common/ZozuDez/Actions/Filters/StoredValues.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

using State = CMirellActionStepState;

FilterRun RunOfPage(const FilterDescription& page, const FilterValues& values, const State& state)
{
    FilterValues fitted = page.Tame(values);
    if (page.fitToPicture)
        page.fitToPicture(fitted, state.GetRenderInfo().fullSize);
    return page.MakeRun(page.Tame(fitted));
}

// `Stored` has the fields, the page's name, and the way from one to the other: ToPage for the picture at hand, and
// FromPage, which answers false for values that the fields can't say.
template<typename Stored>
class CPageAction final : public CFilterAction {
public:
    using CFilterAction::CFilterAction;
    Stored stored;

private:
    [[nodiscard]] static const FilterDescription& Page() { return *FindFilterDescription(Stored::Page); }
    [[nodiscard]] FilterTraits GetTraits() const override { return Page().info.traits; }
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& state) const override
    {
        return RunOfPage(Page(), stored.ToPage(state.GetState().GetTargetPixels().GetVersion()), state);
    }
    [[nodiscard]] FieldList Fields(Version /*version*/) override { return stored.Fields(); }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        if constexpr (requires { stored.Peek(from.element); })
            stored.Peek(from.element);
        return CFilterAction::LoadValues(from);
    }
};

// Light

struct ExposureBrightness {
    static constexpr auto Page = "ExposureBrightness";
    bool isAutomatic = false;
    int black = 0, white = 255, brightness = 0, contrast = 0;
    double exposure = 0, gamma = 1, fillLight = 0;

    [[nodiscard]] FieldList Fields()
    {
        const FieldList manual{{"Contrast", contrast, -100, 100}, {"Exposure", exposure, -10, 10}};
        return FieldList{{"Auto", isAutomatic}, {"BlackPoint", black, 0, 254}, {"WhitePoint", white, 1, 255},
                   {"Brightness", brightness, -100, 100}}
        + (isAutomatic ? FieldList() : manual)
            + FieldList{{"Gamma", gamma, 0.01, 100}, {"FillLight", fillLight, -1, 1}};
    }
    [[nodiscard]] FilterValues ToPage(const CDIBPtr& source) const
    {
        const double stops = isAutomatic && source ? EstimateAutoExposure(ImageHistogram(source)) : exposure;
        return FilterValues{{"Exposure", stops}, {"Contrast", isAutomatic ? 0.0 : contrast},
            {"FillLight", fillLight * 100}, {"Brightness", double(brightness)}, {"Gamma", gamma},
            {"BlackPoint", double(black)}, {"WhitePoint", double(white)}};
    }
    [[nodiscard]] bool FromPage(const FilterValues& values, QSize /*picture*/)
    {
        isAutomatic = values["Auto"] != 0;
        black = values.Int("BlackPoint");
        white = values.Int("WhitePoint");
        exposure = values["Exposure"];
        contrast = values.Int("Contrast");
        fillLight = values["FillLight"] / 100;
        brightness = values.Int("Brightness");
        gamma = values["Gamma"];
        return true;
    }
};

struct ExposureAuto {
    static constexpr auto Page = "ExposureAuto";
    int strength = 0, levels = 0;
    [[nodiscard]] FieldList Fields() { return {{"Strength", strength, 0, 100}, {"Levels", levels, 0, 2}}; }
    [[nodiscard]] FilterValues ToPage(const CDIBPtr& /*source*/) const
    {
        return {{"Strength", double(strength)}, {"Levels", double(levels)}};
    }
    [[nodiscard]] bool FromPage(const FilterValues& values, QSize /*picture*/)
    {
        strength = values.Int("Strength");
        levels = values.Int("Levels");
        return true;
    }
};

struct ExposureLevels {
    static constexpr auto Page = "ExposureLevels";
    enum Entry { Red, Blue, Green, All };
    enum Mode { Manual, EachChannel, Brightness, DarkAndLightColours };
    int mode = Manual, channel = All;
    double tolerance = 0;
    std::vector<double> gammas{1, 1, 1, 1};
    std::vector<int> blacks{0, 0, 0, 0}, whites{255, 255, 255, 255};

    [[nodiscard]] FieldList Fields()
    {
        const FieldList manual{{"Gamma", gammas, 0.01, 100}, {"Black", blacks, 0, 254}, {"White", whites, 1, 255}};
        return FieldList{{"AutoMode", mode, 0, 3}, {"Channel", channel, 0, 3}, {"Tolerance", tolerance, 0, 50}}
        + (mode == Manual ? manual : FieldList());
    }
    [[nodiscard]] FilterValues ToPage(const CDIBPtr& source) const
    {
        FilterValues values;
        const auto set = [&](int entry, const ChannelLevels& levels) {
            values.Set(Numbered("Black", entry), levels.m_black)
                .Set(Numbered("White", entry), levels.m_white)
                .Set(Numbered("Gamma", entry), levels.m_gamma);
        };
        if (mode == Brightness && source) {
            set(All, ToWholeLevels(FindClipLevels(ImageHistogram(source), tolerance, tolerance)));
        } else if (mode == DarkAndLightColours && source) {
            const auto [dark, light]
                = FindShadowHighlightColors(source, tolerance, tolerance).value_or(ShadowHighlightColors());
            const double most = source->Is16BitPerChannel() ? 65535 : 255;
            const auto stretch = [&](Entry entry, int black, int white) {
                if (black < white)
                    set(entry, {std::floor(black / most * 255), std::floor(white / most * 255)});
            };
            stretch(Red, dark.red, light.red);
            stretch(Green, dark.green, light.green);
            stretch(Blue, dark.blue, light.blue);
        } else if (mode != Manual && source) {
            for (size_t i = 0;
                 const ChannelLevels& levels : FindClipLevelsRGB(ImageHistogram(source), tolerance, tolerance))
                set(std::array{Red, Green, Blue}[i++], ToWholeLevels(levels));
        } else {
            for (const Entry entry : channel == All ? std::vector{All} : std::vector{Red, Blue, Green})
                if (const auto i = size_t(entry); i < gammas.size() && i < blacks.size() && i < whites.size())
                    set(entry, {double(blacks[i]), double(whites[i]), AsTyped(gammas[i])});
        }
        return values;
    }
    [[nodiscard]] bool FromPage(const FilterValues& values, QSize /*picture*/)
    {
        std::array<bool, 4> isSet{};
        for (int entry = 0; entry < 4; ++entry) {
            const auto i = size_t(entry);
            blacks[i] = values.Int(Numbered("Black", entry));
            whites[i] = values.Int(Numbered("White", entry));
            gammas[i] = values[Numbered("Gamma", entry)];
            isSet[i] = blacks[i] != 0 || whites[i] != 255 || gammas[i] != 1;
        }
        channel = isSet[All] ? All : Red;
        mode = values.Int("Auto");
        tolerance = values["Tolerance"];
        return !isSet[All] || !(isSet[Red] || isSet[Blue] || isSet[Green]);
    }
};

struct Curves {
    static constexpr auto Page = "Curves";
    static constexpr int Grid = 1'000'000;
    int width = Grid, height = Grid;
    QPolygon all, red, green, blue;

    [[nodiscard]] auto Channels()
    {
        return std::array{std::pair("RGBNodes", &all), std::pair("RedNodes", &red), std::pair("GreenNodes", &green),
            std::pair("BlueNodes", &blue)};
    }
    [[nodiscard]] FieldList Fields()
    {
        return {{"Width", width, 1, 1e9}, {"Height", height, 1, 1e9}, {"RGBNodeArray", all, -1e9, 1e9},
            {"RedNodeArray", red, -1e9, 1e9}, {"GreenNodeArray", green, -1e9, 1e9}, {"BlueNodeArray", blue, -1e9, 1e9}};
    }
    [[nodiscard]] FilterValues ToPage(const CDIBPtr& /*source*/) const
    {
        FilterValues values;
        for (const auto& [key, nodes] : const_cast<Curves*>(this)->Channels()) {
            QList<QPointF> points;
            for (const QPoint node : nodes->first(std::min<qsizetype>(nodes->size(), 256)))
                points << QPointF(double(node.x()) / width, 1 - double(node.y()) / height);
            if (points.size() > 1)
                values.SetPoints(key, points);
        }
        return values;
    }
    [[nodiscard]] bool FromPage(const FilterValues& values, QSize /*picture*/)
    {
        for (const auto& [key, nodes] : Channels())
            for (const QPointF point : values.Points(key))
                *nodes << QPoint(qRound(point.x() * width), qRound((1 - point.y()) * height));
        return true;
    }
};

// The light equaliser

// Its curves, with the statistics of the picture.
CLCELightCurve MeasureLight(const CDIBPtr& source, CLocalContrastEnhancement& filter, CLCEParams& params)
{
    CLCELightCurve curves;
    filter.EnableCaching(true);
    if (source && filter.ProcessImage(source, params)) {
        curves.SetPerceptual(true);
        curves.SetImageStatistics(filter.GetStatistics());
    }
    return curves;
}

CLCELightCurve MeasureLight(const CDIBPtr& source)
{
    CLocalContrastEnhancement filter;
    CLCEParams params;
    params.m_radius = params.m_radius2 = source ? std::min(source->GetWidth(), source->GetHeight()) / 2 : 0;
    return MeasureLight(source, filter, params);
}

struct LCEOneStep {
    static constexpr auto Page = "LCEOneStep";
    bool isAutomatic = false;
    double range = 0;
    [[nodiscard]] FieldList Fields()
    {
        return FieldList{{"Auto", isAutomatic}} + (isAutomatic ? FieldList() : FieldList{{"Range", range, 0, 1}});
    }
    [[nodiscard]] FilterValues ToPage(const CDIBPtr& source) const
    {
        return {{"Amount", 100 * (isAutomatic && source ? CLCELightCurve::GetAutomaticAmount(source) : range)}};
    }
    [[nodiscard]] bool FromPage(const FilterValues& values, QSize /*picture*/)
    {
        isAutomatic = values["Auto"] != 0;
        range = values["Amount"] / 100;
        return true;
    }
};

struct LCESimple {
    static constexpr auto Page = "LCESimple";
    bool isAutomatic = false;
    CLCELightCurve::LevelAmounts amounts;
    [[nodiscard]] FieldList Fields()
    {
        const FieldList manual{{"Shadows", amounts.shadows, -1, 1}, {"Midtones", amounts.midtones, -1, 1},
            {"Highlights", amounts.highlights, -1, 1}};
        return FieldList{{"Auto", isAutomatic}} + (isAutomatic ? FieldList() : manual);
    }
    [[nodiscard]] FilterValues ToPage(const CDIBPtr& source) const
    {
        const auto found = isAutomatic ? MeasureLight(source).GetAutomaticLevelAmounts() : std::nullopt;
        const auto [shadows, midtones, highlights] = found.value_or(amounts);
        return {{"Shadows", shadows * 100}, {"Midtones", midtones * 100}, {"Highlights", highlights * 100}};
    }
    [[nodiscard]] bool FromPage(const FilterValues& values, QSize /*picture*/)
    {
        isAutomatic = values["Auto"] != 0;
        amounts = {values["Shadows"] / 100, values["Midtones"] / 100, values["Highlights"] / 100};
        return true;
    }
};

struct LCETarvix {
    static constexpr auto Page = "LCEBands";
    bool isAutomatic = false;
    int fillLight = 0, contrast = 0;
    std::vector<double> brightening, darkening; // the weight of each band

    [[nodiscard]] FieldList Fields()
    {
        return {{"Auto", isAutomatic}, {"FillLight", fillLight, 0, 100}, {"Contrast", contrast, -100, 100},
            {"Brightening", brightening, 0, 1}, {"Darkening", darkening, 0, 1}};
    }
    [[nodiscard]] FilterValues ToPage(const CDIBPtr& source) const
    {
        std::array sides{brightening, darkening};
        const size_t count = brightening.empty() || darkening.size() != brightening.size() ? 5 : brightening.size();
        if (isAutomatic) {
            const CLCELightCurve curves = MeasureLight(source);
            for (const LightSide side : {LightSide::Brightening, LightSide::Darkening}) {
                const double most = std::abs(curves.GetAutomaticCompression(side));
                sides[size_t(side)] = curves.FitBands(side, side == LightSide::Brightening ? 0.005 : 0.02, int(count),
                    side == LightSide::Brightening ? most : most * most / 4);
            }
        }
        FilterValues values{
            {"NumToneBands", double(count)}, {"Contrast", double(contrast)}, {"FillLight", double(fillLight)}};
        for (size_t side = 0; const char* key : {"BrightenBand", "DarkenBand"}) {
            for (int band = 0; const double weight : sides[side])
                values.Set(Numbered(key, ++band), AsTyped(weight * 100));
            ++side;
        }
        return values;
    }
    [[nodiscard]] bool FromPage(const FilterValues& values, QSize /*picture*/)
    {
        isAutomatic = values["Auto"] != 0;
        for (int band = 1; band <= values.Int("NumToneBands"); ++band) {
            brightening.push_back(values[Numbered("BrightenBand", band)] / 100);
            darkening.push_back(values[Numbered("DarkenBand", band)] / 100);
        }
        contrast = values.Int("Contrast");
        fillLight = values.Int("FillLight");
        return true;
    }
};

// Whole curves. Edit records its sliders instead, which suit each picture.
class CLCELightCurveAction final : public CFilterAction {
public:
    using CFilterAction::CFilterAction;

private:
    [[nodiscard]] FieldList Fields(Version /*version*/) override
    {
        return {{"Auto", m_isAutomatic}, {"Scale", m_scale, 0, 10}, {"FillLight", m_fillLight, 0, 100},
            {"Contrast", m_contrast, -100, 100}, {"Brightening", m_brightening, 0, 100},
            {"BrighteningCompression", m_compressions[0], 0, 100}, {"BrighteningAmplitude", m_amplitudes[0], 0, 100},
            {"Darkening", m_darkening, 0, 100}, {"DarkeningCompression", m_compressions[1], 0, 100},
            {"DarkeningAmplitude", m_amplitudes[1], 0, 100}};
    }
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& /*state*/) const override
    {
        FilterRun run;
        run.render = [this](const CDIBPtr& source, const FilterRenderInfo& info) {
            CLocalContrastEnhancement filter;
            CLCEParams params;
            params.m_progress = info.progress;
            params.m_contrast = m_contrast;
            params.m_fillLight = m_fillLight;
            const double reach = std::pow((m_scale * 8 + 20) / 100.0, 2);
            params.m_radius = params.m_radius2 = int(reach * std::min(source->GetWidth(), source->GetHeight()) / 2);
            const auto tableOf = [](std::vector<double> table) {
                table.resize(256, 1);
                std::ranges::transform(table, table.begin(), [](double factor) { return std::max(factor, 1.0); });
                return table;
            };
            params.m_brighteningCurve = tableOf(m_brightening);
            params.m_darkeningCurve = tableOf(m_darkening);
            if (m_isAutomatic) {
                CLCELightCurve curves = MeasureLight(source, filter, params);
                curves.BuildCurve(LightSide::Brightening,
                    std::abs(curves.GetAutomaticCompression(LightSide::Brightening)), 0.005, m_amplitudes[0], 9);
                curves.BuildCurve(LightSide::Darkening, 0, 0.02, m_amplitudes[1], 9);
                params.m_brighteningCurve = curves.GetCurveTable(LightSide::Brightening);
                params.m_darkeningCurve = curves.GetCurveTable(LightSide::Darkening);
            }
            return filter.Apply(source, params);
        };
        return run;
    }
    bool m_isAutomatic = false;
    int m_scale = 10, m_fillLight = 0, m_contrast = 0;
    std::vector<double> m_brightening, m_darkening;
    std::array<double, 2> m_compressions{}, m_amplitudes{1, 1};
};

// Colour

struct BlackAndWhite {
    static constexpr auto Page = "BlackAndWhite";
    CAdvancedBlackAndWhiteParams params;

    [[nodiscard]] auto Sets()
    {
        return std::array{std::tuple("Brightness", &params.m_brightness, 100),
            std::tuple("Contrast", &params.m_contrast, 100), std::tuple("Balance", &params.m_balance, -100)};
    }
    [[nodiscard]] FieldList Fields() { return params.Fields(); }
    [[nodiscard]] FilterValues ToPage(const CDIBPtr& /*source*/) const
    {
        const CChannelMixerParams& mixer = params.m_mixer;
        FilterValues values{{"Red", double(mixer.m_red)}, {"Green", double(mixer.m_green)},
            {"Blue", double(mixer.m_blue)}, {"Brightness", double(mixer.m_constant)},
            {"TintAmount", double(params.m_tintAmount)}, {"TintHue", double(params.m_tintHue)}};
        for (const auto& [key, bands, factor] : const_cast<BlackAndWhite*>(this)->Sets())
            for (int band = 0; const float value : *bands)
                values.Set(Numbered(key, band++), AsTyped(value * factor));
        return values;
    }
    [[nodiscard]] bool FromPage(const FilterValues& values, QSize /*picture*/)
    {
        params.m_mixer.m_red = values.Int("Red");
        params.m_mixer.m_green = values.Int("Green");
        params.m_mixer.m_blue = values.Int("Blue");
        params.m_mixer.m_constant = values.Int("Brightness");
        params.m_tintAmount = values.Int("TintAmount");
        params.m_tintHue = values.Int("TintHue");
        for (const auto& [key, bands, factor] : Sets())
            for (int band = 0; float& value : *bands)
                value = float(values[Numbered(key, band++)] / factor);
        return true;
    }
};

// Geometry

struct Flip {
    static constexpr auto Page = "Flip";
    bool horizontal = false, vertical = false;
    [[nodiscard]] FieldList Fields() { return {{"Horizontal", horizontal}, {"Vertical", vertical}}; }
    [[nodiscard]] FilterValues ToPage(const CDIBPtr& /*source*/) const
    {
        return {{"Horizontal", double(horizontal)}, {"Vertical", double(vertical)}};
    }
    [[nodiscard]] bool FromPage(const FilterValues& values, QSize /*picture*/)
    {
        horizontal = values["Horizontal"] != 0;
        vertical = values["Vertical"] != 0;
        return true;
    }
};

struct RotateAngle {
    static constexpr auto Page = "RotateAngle";
    bool isCropped = false, isTransparent = false;
    double degrees = 0;
    ColorRef colour{};
    [[nodiscard]] FieldList Fields()
    {
        return {{"AutoCrop", isCropped}, {"Transparent", isTransparent}, {"Angle", degrees, -3600, 3600},
            {"Color", colour, 0, 0xFFFFFF}};
    }
    [[nodiscard]] FilterValues ToPage(const CDIBPtr& /*source*/) const
    {
        const double angle = AsTyped(std::remainder(degrees, 90));
        const int turn = (int(std::lround((degrees - angle) / 90)) % 4 + 4) % 4 * 90;
        return {{"Turn", double(turn)}, {"Angle", angle}, {"AutoCrop", double(isCropped)},
            {"Transparent", double(isTransparent)}, {"Color", double(colour)}};
    }
    [[nodiscard]] bool FromPage(const FilterValues& values, QSize /*picture*/)
    {
        degrees = values["Turn"] + values["Angle"];
        isCropped = values["AutoCrop"] != 0;
        isTransparent = values["Transparent"] != 0;
        colour = ColorRef(values.Int("Color"));
        return true;
    }
};

struct Resize {
    static constexpr auto Page = "Resize";
    CResizeParams params;
    bool keepsAspect = false; // stored when it is set: the height then follows from the width

    [[nodiscard]] FieldList Fields()
    {
        return params.Fields() + (keepsAspect ? FieldList{{"KeepAspect", keepsAspect}} : FieldList());
    }
    void Peek(const CXMLNode& element) { keepsAspect = element.FindChild(u"KeepAspect"); }
    [[nodiscard]] FilterValues ToPage(const CDIBPtr& /*source*/) const
    {
        return {{"Mode", double(params.m_mode)}, {"PixelWidth", AsTyped(params.m_pixelWidth)},
            {"PixelHeight", AsTyped(params.m_pixelHeight)}, {"PercentWidth", AsTyped(params.m_percentWidth)},
            {"PercentHeight", AsTyped(params.m_percentHeight)},
            {"ActualWidth", AsTyped(params.m_actualWidth * params.m_unitRatio)},
            {"ActualHeight", AsTyped(params.m_actualHeight * params.m_unitRatio)}, {"Units", 1}, // inches
            {"Resolution", double(params.m_resolution)}, {"Filter", double(params.m_filter)},
            {"Sharpen", double(params.m_sharpen)}, {"KeepAspect", double(keepsAspect)}};
    }
    [[nodiscard]] bool FromPage(const FilterValues& values, QSize /*picture*/)
    {
        constexpr std::array inches{1.0, 1.0, 1 / 2.54, 1 / 25.4};
        params.m_mode = values.Int("Mode");
        params.m_pixelWidth = float(values["PixelWidth"]);
        params.m_pixelHeight = float(values["PixelHeight"]);
        params.m_percentWidth = float(values["PercentWidth"]);
        params.m_percentHeight = float(values["PercentHeight"]);
        params.m_actualWidth = float(values["ActualWidth"]);
        params.m_actualHeight = float(values["ActualHeight"]);
        params.m_unitRatio = float(inches.at(size_t(std::clamp(values.Int("Units"), 0, 3))));
        params.m_resolution = values.Int("Resolution");
        params.m_filter = values.Int("Filter");
        params.m_sharpen = values.Int("Sharpen");
        keepsAspect = values["KeepAspect"] != 0;
        return true;
    }
};

struct RefineSelection {
    static constexpr auto Page = "RefineSelection";
    int strength = 0, feathering = 0;
    [[nodiscard]] FieldList Fields() { return {{"Strength", strength, -100, 100}, {"Feathering", feathering, 0, 100}}; }
    [[nodiscard]] FilterValues ToPage(const CDIBPtr& /*source*/) const
    {
        return {{"Size", double(strength)}, {"Feathering", double(feathering)}};
    }
    [[nodiscard]] bool FromPage(const FilterValues& values, QSize /*picture*/)
    {
        strength = values.Int("Size");
        feathering = values.Int("Feathering");
        return true;
    }
};

// Any page, by its settings: for values that no kind above can say. None of them may name a file.
class CFilterPageAction final : public CFilterAction {
public:
    using CFilterAction::CFilterAction;
    void SetPage(const FilterDescription& page, const FilterValues& values)
    {
        m_pPage = &page;
        m_name = QString::fromLatin1(page.info.name);
        m_settings = page.Write(values);
    }
    [[nodiscard]] static bool MayRun(const FilterDescription* page)
    {
        constexpr std::array withFiles{"Watermark", "BubbleText", "Border", "ImageDifference", "Liquify"};
        return page && std::ranges::find(withFiles, std::string_view(page->info.name)) == withFiles.end();
    }

    [[nodiscard]] QString GetName() const override { return m_pPage ? m_pPage->info.title : m_name.section(u'.', 1); }
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        ActionLayers layers = CFilterAction::GetLayers();
        layers.takesAll = GetTraits().changesAllLayers;
        layers.worksOnImage = layers.worksOnImage && !layers.takesAll;
        layers.worksOnMask = layers.worksOnMask && !layers.takesAll;
        return layers;
    }

private:
    [[nodiscard]] FilterTraits GetTraits() const override { return m_pPage ? m_pPage->info.traits : FilterTraits(); }
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& state) const override
    {
        if (m_pPage)
            return RunOfPage(*m_pPage, *m_pPage->Read(m_settings), state);
        (void)state.Fail(Str(156006, "The plug-in for “%1” isn't installed.").arg(GetName()));
        return {};
    }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        to.element.AddChildText(u"Page"_s, m_name);
        to.element.AddChildText(u"Settings"_s, m_settings);
        return CFilterAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        if (!from.element.GetChildText(u"Page", m_name) || !from.element.GetChildText(u"Settings", m_settings))
            return false;
        m_pPage = FindFilterDescription(m_name.toStdString());
        const bool isOfPlugIn = m_name.contains(u'.'); // which may be installed again
        return (m_pPage ? MayRun(m_pPage) && m_pPage->Read(m_settings) : isOfPlugIn) && CFilterAction::LoadValues(from);
    }

    const FilterDescription* m_pPage = FindFilterDescription("Negative"); // null while its plug-in is missing
    QString m_name = QString::fromLatin1(m_pPage->info.name);
    QString m_settings = m_pPage->Write(m_pPage->defaults);
};

template<typename Stored>
std::shared_ptr<CFilterAction> ActionFrom(const FilterValues& values, QSize picture)
{
    const auto action = NewAction<CPageAction<Stored>>();
    return action->stored.FromPage(values, picture) ? action : nullptr;
}

} // namespace

std::shared_ptr<CFilterAction> ActionOfPageKind(
    const FilterDescription& page, const FilterValues& values, QSize picture)
{
    using Make = std::shared_ptr<CFilterAction> (*)(const FilterValues&, QSize);
    static constexpr std::pair<std::string_view, Make> s_makers[]{
        {ExposureBrightness::Page, ActionFrom<ExposureBrightness>}, {ExposureAuto::Page, ActionFrom<ExposureAuto>},
        {ExposureLevels::Page, ActionFrom<ExposureLevels>}, {Curves::Page, ActionFrom<Curves>},
        {LCEOneStep::Page, ActionFrom<LCEOneStep>}, {LCESimple::Page, ActionFrom<LCESimple>},
        {LCETarvix::Page, ActionFrom<LCETarvix>}, {BlackAndWhite::Page, ActionFrom<BlackAndWhite>},
        {Flip::Page, ActionFrom<Flip>}, {RotateAngle::Page, ActionFrom<RotateAngle>},
        {Resize::Page, ActionFrom<Resize>}, {RefineSelection::Page, ActionFrom<RefineSelection>}};
    const auto maker
        = std::ranges::find(s_makers, std::string_view(page.info.name), [](const auto& entry) { return entry.first; });
    return maker == std::end(s_makers) ? nullptr : maker->second(values, picture);
}

std::shared_ptr<CFilterAction> ActionOfAnyPage(const FilterDescription& page, const FilterValues& values)
{
    if (!CFilterPageAction::MayRun(&page))
        return nullptr;
    const auto action = NewAction<CFilterPageAction>();
    action->SetPage(page, values);
    return action;
}

ActionRows GetPageRows()
{
    using enum ActionFamily;
    constexpr auto Step = ActionStepType::Filter;
    constexpr auto All = ActionKind::AllLayers;
    static constexpr ActionKind s_rows[] = {
        {Filter, 1, "ExposureBrightness", TextId(25229, "Exposure"), Step, 0,
            MakeAction<CPageAction<ExposureBrightness>>},
        {Filter, 3, "BlackAndWhite", TextId(8227, "Black and white"), Step, 0, MakeAction<CPageAction<BlackAndWhite>>},
        {Filter, 74, "Curves", TextId(25581, "Tone curves"), Step, 0, MakeAction<CPageAction<Curves>>},
        {Filter, 83, "Flip", TextId(25593, "Flip"), Step, All, MakeAction<CPageAction<Flip>>},
        {Filter, 85, "ExposureAuto", TextId(25633, "Auto exposure"), Step, 0, MakeAction<CPageAction<ExposureAuto>>},
        {Filter, 86, "LCEOneStep", TextId(25634, "Light equaliser, automatic"), Step, 0,
            MakeAction<CPageAction<LCEOneStep>>},
        {Filter, 87, "LCESimple", TextId(25636, "Light equaliser, basic"), Step, 0, MakeAction<CPageAction<LCESimple>>},
        {Filter, 88, "LCETarvix", TextId(25637, "Light equaliser, standard"), Step, 0,
            MakeAction<CPageAction<LCETarvix>>},
        {Filter, 89, "LCELightCurve", TextId(25638, "Light equaliser, advanced"), Step, 0,
            MakeAction<CLCELightCurveAction>},
        {Filter, 90, "ExposureLevels", TextId(25639, "Levels"), Step, 0, MakeAction<CPageAction<ExposureLevels>>},
        {Filter, 92, "RotateAngle", TextId(25646, "Rotate"), Step, All, MakeAction<CPageAction<RotateAngle>>},
        {Filter, 100, "Resize", TextId(25667, "Resize"), Step, All, MakeAction<CPageAction<Resize>>},
        {Filter, 127, "RefineSelection", TextId(41383, "Refine selection"), ActionStepType::Selection, 0,
            MakeAction<CPageAction<RefineSelection>>},
        {Filter, 129, "FilterPage", TextId(156008, "Filter"), Step, 0, MakeAction<CFilterPageAction>},
    };
    return s_rows;
}

} // namespace orv
