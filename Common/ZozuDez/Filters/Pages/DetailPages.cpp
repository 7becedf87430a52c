// Sharpening, blurs, noise, grain, skin and colour fringes.
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Blur/CLensBlur.h"
#include "Common/PImage/Filters/Blur/CLinearBlur.h"
#include "Common/PImage/Filters/Blur/CRadialBlur.h"
#include "Common/PImage/Filters/Blur/CSmartBlur.h"
#include "Common/PImage/Filters/Blur/CSpread.h"
#include "Common/PImage/Filters/Blur/CZoomBlur.h"
#include "Common/PImage/Filters/Detail/CUnsharpMask.h"
#include "Common/PImage/Filters/Distortion/CDistortionCorrection.h"
#include "Common/PImage/Filters/Looks/EffectFilters.h"
#include "Common/PImage/Filters/Noise/CAddNoise.h"
#include "Common/PImage/Filters/Noise/CDenoiseDN.h"
#include "Common/PImage/Filters/Noise/CDespeckle.h"
#include "Common/PImage/Filters/Noise/CGrain.h"
#include "Common/PImage/Filters/Noise/CHybridNoiseRemoval.h"
#include "Common/PImage/Filters/Noise/CMedian.h"
#include "Common/PImage/Filters/Noise/CWavelet.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"
#include "Common/PImage/Filters/Tone/CClarity.h"
#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/Controls/CFullSizePreview.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"

namespace orv {

using namespace Rows;

namespace {

void DescribeBlurs(FilterDescriptions& pages)
{
    enum Type { Gaussian, Linear, Radial, Zoom, Spread, Smart, Lens };
    const auto of = [](Type type) { return Is("Type", type); };
    const FilterRow::Condition hasCentre = IsAny("Type", {Radial, Zoom});
    std::vector<FilterChoice> shapes;
    for (int type = 0; type < CLensBlur::ApertureCount; ++type)
        shapes.push_back({type,
            type < 9        ? Str(143031, "%1 sides").arg(type + 3)
                : type == 9 ? Str(143032, "Round")
                            : Str(143033, "Shape %1").arg(type - 9)});
    const auto useTool = [hasCentre](CSliderTabFilterPage& page) {
        if (hasCentre(page.Values()))
            PickCentre(page);
        else
            page.Host().SelectTool(NoTool);
    };

    pages.Add("SHARPNESS", 35, "Blur", Str(8224, "Blur"))
        .Tool(useTool)
        .Runs(KindOf<CGaussianBlur, CGaussianBlurParams>())
        .Runs(KindOf<CLinearBlur, CLinearBlurParams>())
        .Runs(KindOf<CRadialBlur, CRadialBlurParams>())
        .Runs(KindOf<CZoomBlur, CZoomBlurParams>())
        .Runs(KindOf<CSpread, CSpreadParams>())
        .Runs(KindOf<CSmartBlur, CSmartBlurParams>())
        .Runs(KindOf<CLensBlur, CLensBlurParams>())
        .With({Options("Type", Str(143034, "Kind"),
                   {Str(143035, "Gaussian"), Str(143036, "Directional"), Str(143037, "Radial"), Str(143038, "Zoom"),
                       Str(26645, "Spread"), Str(143039, "Smart"), Str(26345, "Lens")})
                   .Field("")
                   .Then(useTool),
            Slider("Radius", Str(26724, "Radius"), 1, 300).ShownIf(of(Gaussian)),
            Slider("Strength", Str(26907, "Length"), 2, 500).ShownIf(of(Linear)), Angle().ShownIf(of(Linear)),
            Slider("Turn", Str(26782, "Angle"), 1, 180).Field("Angle").Default(15).ShownIf(of(Radial)),
            Switch("Clockwise", Str(143040, "Clockwise")).ShownIf(of(Radial)),
            Slider("Intensity", Str(28105, "Strength"), 1, 1000).ShownIf(of(Zoom)),
            Switch("ZoomIn", Str(26694, "Zoom in")).ShownIf(of(Zoom)), CentreAcross().ShownIf(hasCentre),
            CentreUp().ShownIf(hasCentre),
            Slider("HorizontalSpread", Str(26784, "Horizontal"), 1, 1000).ShownIf(of(Spread)),
            Slider("VerticalSpread", Str(26785, "Vertical"), 1, 1000).ShownIf(of(Spread)), Seed().ShownIf(of(Spread)),
            Slider("SmartRadius", Str(26724, "Radius"), 1, 100).Field("Radius").Default(80).ShownIf(of(Smart)),
            Slider("Threshold", Str(26725, "Threshold"), 1, 255).ShownIf(of(Smart)),
            Slider("Size", Str(26723, "Amount"), 1, 100).Percent().ShownIf(of(Lens)),
            Choice("Aperture", Str(143041, "Aperture"), shapes).Field("Type").ShownIf(of(Lens)),
            Slider("BokehBrightness", Str(143042, "Bokeh light"), 0, 100).Default(20).ShownIf(of(Lens)),
            Slider("BokehFrequency", Str(143043, "Bokeh count"), 0, 100).ShownIf(of(Lens))})
        .margin
        = [](const FilterValues& values) {
              return values["Type"] == double(Gaussian) ? 2 * values["Radius"]
                  : values["Type"] == double(Linear)    ? values["Strength"]
                                                        : -1;
          };
}

void DescribeNoise(FilterDescriptions& pages, const QString& altHint)
{
    enum Type { Camera, Hybrid, Wavelet, Median, Despeckle };
    const auto of = [](Type type) { return Is("Type", type); };
    FilterDescription& less
        = pages.Add("NOISE", 36, "RemoveNoise", Str(8159, "Noise reduction"))
              .AtFullSize(IsAny("Type", {Hybrid, Wavelet, Median, Despeckle}))
              .ShowsChangeWithAlt()
              .Tool(CFullSizePreview::Choose)
              .Runs(KindOf<CDenoiseDN, CDenoiseDNParams>())
              .Runs(KindOf<CHybridNoiseRemoval, CHybridNoiseRemovalParams>())
              .Runs(KindOf<CWavelet, CWaveletParams>())
              .Runs(KindOf<CMedian, CMedianParams>())
              .Runs(KindOf<CDespeckle, CDespeckleParams>())
              .With({Options("Type", Str(143034, "Kind"),
                         {Str(143044, "Camera noise"), Str(143045, "Hybrid"), Str(143046, "Wavelet"),
                             Str(8155, "Median"), Str(143047, "Despeckle")}),
                  Slider("LumaAmount", Str(26696, "Luminance"), 0, 100).Percent().Default(20).ShownIf(of(Camera)),
                  Slider("LumaStrength", Str(28105, "Strength"), 0, 100).Percent().ShownIf(of(Camera)),
                  Slider("LumaRange", Str(143048, "Tonal range"), 0, 100).Percent().ShownIf(of(Camera)),
                  Slider("ColorAmount", Str(26136, "Colour"), 0, 100).Percent().Default(40).ShownIf(of(Camera)),
                  Slider("NoiseScale", Str(143049, "Coarseness"), 0, 100).Percent().ShownIf(of(Camera)),
                  Slider("LumaThreshold", Str(26696, "Luminance"), 0, 100).Percent().ShownIf(of(Hybrid)),
                  Slider("ChromaThreshold", Str(26136, "Colour"), 0, 100).Percent().ShownIf(of(Hybrid)),
                  Slider("MaxRadius", Str(26724, "Radius"), 1, 30).ShownIf(of(Hybrid)),
                  Slider("Threshold", Str(28105, "Strength"), 0, 300).Default(50).ShownIf(of(Wavelet)),
                  Slider("Levels", Str(143049, "Coarseness"), 1, 6).Default(3).ShownIf(of(Wavelet)),
                  Options("FilterShape", Str(143050, "Shape"),
                      {Str(26656, "Square"), Str(143051, "Cross"), Str(143052, "Diagonals")})
                      .ShownIf(of(Median)),
                  Group(Str(150218, "Actual size")), Control(CFullSizePreview::Make), Hint(altHint)});
    less.margin = [](const FilterValues&) { return CDenoiseDN::s_margin; };

    pages.Add("NOISE", 37, "AddNoise", Str(26629, "Add noise"))
        .AtFullSize()
        .Runs(KindOf<CAddNoise, CAddNoiseParams>())
        .With({Slider("Intensity", Str(26936, "Density"), 1, 1000),
            Slider("ColorProximity", Str(28105, "Strength"), 1, 255),
            Switch("MonochromeNoise", Str(143054, "Without colour")),
            Switch("AdjustColor", Str(143055, "Lean towards a colour")).EnabledIf(Is("MonochromeNoise", 0)),
            Colour("noiseColorAdjust", Str(143056, "Noise colour")).ShownIf(Is("AdjustColor", 1)),
            Switch("AdjustArea", Str(143057, "Only near one colour")),
            Colour("noiseSource", Str(26136, "Colour")).ShownIf(Is("AdjustArea", 1)), Seed()});

    pages.Add("GRAIN", 127, "Grain", Str(26324, "Grain"))
        .Runs(KindOf<CGrain, CGrainParams>([](CGrainParams& params, const FilterCall& call) {
            if (call.info.IsPartial()) { // the grains lie as they will in the whole
                params.m_wholeSize = call.info.renderSize;
                params.m_origin = call.info.region.topLeft();
            }
        }))
        .ShowsChangeWithAlt()
        .Tool(CFullSizePreview::Choose)
        .With({Slider("Amount", Str(26723, "Amount"), 0, 100), Slider("Sharpness", Str(26964, "Sharpness"), 0, 100),
            Slider("Size", Str(26393, "Size"), 0, 100), Group(Str(150218, "Actual size")),
            Control(CFullSizePreview::Make), Hint(altHint)})
        .margin
        = [](const FilterValues&) { return 0; };
}

} // namespace

void DescribeDetail(FilterDescriptions& pages)
{
    const QString altHint = Str(143252, "Hold Alt on a slider to see only what changes.");
    pages.Add("SHARPNESS", 34, "UnsharpMask", Str(26630, "Sharpen"))
        .Runs(KindOf<CUnsharpMask, CUnsharpMaskParams>())
        .ShowsChangeWithAlt()
        .Tool(CFullSizePreview::Choose)
        .Preset(Str(143058, "Fine detail"), {{"Amount", 150}, {"Radius", 1.5}})
        .Preset(Str(143059, "Portrait"), {{"Amount", 100}, {"Radius", 3}, {"MaskAmount", 50}})
        .With({Slider("Amount", Str(26723, "Amount"), 0, 500),
            Slider("Radius", Str(26724, "Radius"), 0.5, 50).Decimals(1),
            Slider("MaskAmount", Str(143060, "Edges only"), 0, 100), Slider("Detail", Str(26819, "Detail"), 0, 100),
            Slider("Threshold", Str(26725, "Threshold"), 0, 100), Group(Str(150218, "Actual size")),
            Control(CFullSizePreview::Make), Hint(altHint)})
        .margin
        = [](const FilterValues& values) { return values["MaskAmount"] > 0 ? -1 : 3 * values["Radius"]; };

    pages.Add("SHARPNESS", 118, "Clarity", Str(8237, "Clarity"))
        .Runs(KindOf<CClarity, CClarityFilterParams>([](CClarityFilterParams& params, const FilterCall& call) {
            params.m_radius = ClarityRadius(call.info.fullSize);
        }))
        .With({Slider("Amount", Str(28105, "Strength"), -100, 100).Percent()})
        .hasEffect
        = IsSet({"Amount"});

    DescribeBlurs(pages);
    DescribeNoise(pages, altHint);

    FilterDescription& skin = pages.Add("SKIN_TUNE", 125, "SkinTune", Str(8238, "Skin tune"))
                                  .Runs(KindOf<CSkinTune, CSkinTuneParams>())
                                  .With({Slider("Smoothing", Str(26302, "Smoothing"), 0, 100).Percent(),
                                      Slider("Glow", Str(26303, "Glow"), 0, 100).Percent(),
                                      Slider("Radius", Str(26724, "Radius"), 0, 100)
                                          .Percent()
                                          .Default(50)
                                          .EnabledIf(IsSet({"Smoothing", "Glow"}))});
    skin.command = "LCE";
    skin.hasEffect = IsSet({"Smoothing", "Glow"});

    const FilterRow::Condition defringes = IsSet({"DefringeStrength"});
    FilterDescription& fringes
        = pages.Add("CHROMATIC_ABERRATION", 128, "ChromaticAberration", Str(143000, "Colour fringes"))
              .Runs(KindOf<CDistortionCorrection, CDistortionCorrectionParams>())
              .With({Group(Str(143061, "Chromatic aberration")),
                  Slider("RedCyan", Str(26172, "Red, cyan"), -100, 100).Track(TrackGradient::CyanToRed),
                  Slider("BlueYellow", Str(143062, "Blue, yellow"), -100, 100).Track(TrackGradient::BlueToYellow),
                  Stored("UseOriginalColor", 1, 1), Group(Str(26174, "Defringe")),
                  Slider("DefringeStrength", Str(28105, "Strength"), 0, 100),
                  Slider("DefringeRadius", Str(26724, "Radius"), 1, 30).EnabledIf(defringes),
                  Slider("DefringeColor", Str(26136, "Colour"), 0, 100).EnabledIf(defringes)});
    fringes.info.needsColour = true;
    fringes.hasEffect = IsSet({"RedCyan", "BlueYellow", "DefringeStrength"});
}

} // namespace orv
