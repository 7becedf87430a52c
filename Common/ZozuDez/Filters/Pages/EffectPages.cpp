// The special effects, by the sheets under which the browser lists them.
#include "Common/PImage/Effects/Colour/CPhotoEffectResourceSource.h"
#include "Common/PImage/Filters/Artistic/CBlinds.h"
#include "Common/PImage/Filters/Artistic/CCartoon.h"
#include "Common/PImage/Filters/Artistic/CCollage.h"
#include "Common/PImage/Filters/Artistic/CCrosshatch.h"
#include "Common/PImage/Filters/Artistic/CDauber.h"
#include "Common/PImage/Filters/Artistic/COilPaint.h"
#include "Common/PImage/Filters/Artistic/CPainting.h"
#include "Common/PImage/Filters/Artistic/CPixelate.h"
#include "Common/PImage/Filters/Artistic/CScatteredTiles.h"
#include "Common/PImage/Filters/Artistic/CSheetMetal.h"
#include "Common/PImage/Filters/Artistic/CStainedGlass.h"
#include "Common/PImage/Filters/Artistic/CWeave.h"
#include "Common/PImage/Filters/Colour/CColorize.h"
#include "Common/PImage/Filters/Colour/CGradientMap.h"
#include "Common/PImage/Filters/Colour/CNegative.h"
#include "Common/PImage/Filters/Colour/CPosterize.h"
#include "Common/PImage/Filters/Colour/CSolarize.h"
#include "Common/PImage/Filters/Colour/CThreshold.h"
#include "Common/PImage/Filters/Distortion/CBathroomWindow.h"
#include "Common/PImage/Filters/Distortion/CBulge.h"
#include "Common/PImage/Filters/Distortion/CJiggle.h"
#include "Common/PImage/Filters/Distortion/CMirror.h"
#include "Common/PImage/Filters/Distortion/CPixelExplosion.h"
#include "Common/PImage/Filters/Distortion/CRadialWaves.h"
#include "Common/PImage/Filters/Distortion/CRipple.h"
#include "Common/PImage/Filters/Distortion/CShear.h"
#include "Common/PImage/Filters/Distortion/CShift.h"
#include "Common/PImage/Filters/Distortion/CSwirl.h"
#include "Common/PImage/Filters/Distortion/CWaves.h"
#include "Common/PImage/Filters/Edges/CColoredEdges.h"
#include "Common/PImage/Filters/Edges/CContours.h"
#include "Common/PImage/Filters/Edges/CConvolve.h"
#include "Common/PImage/Filters/Edges/CCrayonDrawing.h"
#include "Common/PImage/Filters/Edges/CEdgeDetect.h"
#include "Common/PImage/Filters/Edges/CEmboss.h"
#include "Common/PImage/Filters/Edges/CFurryEdges.h"
#include "Common/PImage/Filters/Edges/CGlowingEdges.h"
#include "Common/PImage/Filters/Edges/ConvolutionKernel.h"
#include "Common/PImage/Filters/Edges/COutline.h"
#include "Common/PImage/Filters/Edges/CPencil.h"
#include "Common/PImage/Filters/Edges/CSobel.h"
#include "Common/PImage/Filters/Edges/CTopography.h"
#include "Common/PImage/Filters/Looks/CChildhood.h"
#include "Common/PImage/Filters/Looks/CDramatic.h"
#include "Common/PImage/Filters/Looks/CGloom.h"
#include "Common/PImage/Filters/Looks/CGrunge.h"
#include "Common/PImage/Filters/Looks/CLomo.h"
#include "Common/PImage/Filters/Looks/COld.h"
#include "Common/PImage/Filters/Looks/COrton.h"
#include "Common/PImage/Filters/Looks/EffectFilters.h"
#include "Common/PImage/Filters/Nature/CGranite.h"
#include "Common/PImage/Filters/Nature/CRain.h"
#include "Common/PImage/Filters/Nature/CSunspot.h"
#include "Common/PImage/Filters/Nature/CTurbulence.h"
#include "Common/PImage/Filters/Nature/CWater.h"
#include "Common/PImage/Filters/Nature/CWaterDrops.h"
#include "Common/PImage/Filters/Nature/CWind.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"
#include "Common/ThemeLib/Controls/CMirellFancySlider.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Filters/Controls/CKernelGrid.h"
#include "Common/ZozuDez/Filters/CSliderTabFilterPage.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/FilterRow.h"
#include "Common/ZozuDez/Filters/FilterValues.h"
#include "Common/ZozuDez/Filters/Pages/Pages.h"

namespace orv {

using namespace Rows;
using namespace Qt::StringLiterals;

namespace {

// Adds effects to one sheet. Their titles are the names of their filters.
struct Sheet {
    FilterDescriptions& pages;
    const char* name;

    template<typename Filter, typename Params>
    FilterDescription& Add(int number, const char* command, void (*finish)(Params&, const FilterCall&) = nullptr) const
    {
        return pages.Add(name, number, command, Str(Filter().GetNameID())).Runs(KindOf<Filter, Params>(finish));
    }
};

FilterRow Strength(const char* key, double least, double greatest)
{
    return Slider(key, Str(28105, "Strength"), least, greatest);
}

// What shows where the effect leaves nothing, unless the switch keeps the picture there.
FilterRow Background(const char* key = "Color", const char* keep = "UseOriginalColor")
{
    return Colour(key, Str(143063, "Background")).EnabledIf(Is(keep, 0));
}

FilterRow Across(const char* key)
{
    return Switch(key, Str(26784, "Horizontal"));
}

FilterRow Down(const char* key)
{
    return Switch(key, Str(26785, "Vertical"));
}

FilterRow Direction(const char* key)
{
    return Options(key, Str(143064, "Direction"), {Str(26785, "Vertical"), Str(26784, "Horizontal")});
}

constexpr std::array EdgeKernels{3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 25, 26, 27, 28, 16, 17};
constexpr std::array BlurKernels{0, 1, 2, 22, 23, 24};

ConvolutionKernel KnownKernel(int id)
{
    return ConvolutionKernel(ConvolutionKernel::Known(id));
}

// Stored by the kernels' numbers, or by their places in the list.
FilterRow KernelChoice(const char* key, const QString& label, std::span<const int> ids, bool byPlace = false)
{
    std::vector<FilterChoice> choices;
    for (const int id : ids)
        choices.push_back({byPlace ? int(choices.size()) : id, KnownKernel(id).Name()});
    return Choice(key, label, choices);
}

void DescribeDistortions(const Sheet& sheet)
{
    sheet.Add<CMirror, CMirrorParams>(40, "Mirror")
        .With({Slider("MirrorPos", Str(143065, "Position"), 1, 1000), Direction("Horizontal")});
    sheet.Add<CBulge, CBulgeParams>(41, "Bulge")
        .Tool(PickCentre)
        .With({Strength("Strength", -300, 300), Slider("Radius", Str(26724, "Radius"), 1, 1000), CentreAcross(),
            CentreUp(), Across("BulgeHorizontally"), Down("BulgeVertically"), Background(),
            KeepOriginal("UseOriginalColor")});
    sheet.Add<CBathroomWindow, CBathroomWindowParams>(42, "BathroomWindow")
        .With({Slider("Privacy", Str(26956, "Width"), 1, 20), Direction("Horizontal")});
    sheet.Add<CJiggle, CJiggleParams>(43, "Jiggle")
        .Hidden()
        .With({Strength("Strength", 0, 200), Slider("BaseFrequency", Str(26393, "Size"), 0, 100),
            Slider("Octaves", Str(26819, "Detail"), 1, 10), Seed()});
    sheet.Add<CPixelate, CPixelateParams>(44, "Pixelate")
        .With({Slider("HorizontalWidth", Str(26956, "Width"), 1, 100).Default(15),
            Slider("VerticalWidth", Str(26842, "Height"), 1, 100).Default(20).EnabledIf(Is("Square", 0)),
            Switch("Square", Str(26656, "Square"))});
    sheet.Add<CRipple, CRippleParams>(45, "Ripple")
        .Tool(PickCentre)
        .With({Slider("Amplitude", Str(26849, "Amplitude"), 1, 100),
            Slider("Wavelength", Str(26850, "Wavelength"), 1, 100),
            Slider("LightStrength", Str(26346, "Lighting"), 0, 100), CentreAcross(), CentreUp(),
            Across("RippleHorizontally"), Down("RippleVertically"), Background(), KeepOriginal("UseOriginalColor")});
    sheet.Add<CShift, CShiftParams>(46, "Shift")
        .With({Strength("Strength", 1, 1000), Slider("Width", Str(26956, "Width"), 1, 1000), Angle(), Background(),
            KeepOriginal("UseOriginalColor"), Seed()});
    sheet.Add<CSwirl, CSwirlParams>(47, "Swirl")
        .Tool(PickCentre)
        .With({Strength("Strength", -200, 200), Slider("Radius", Str(26724, "Radius"), 1, 1000),
            Slider("Focus", Str(143066, "Focus"), 1, 30), CentreAcross(), CentreUp(), Across("SwirlHorizontally"),
            Down("SwirlVertically"), Background(), KeepOriginal("UseOriginalColor")});
    sheet.Add<CWaves, CWavesParams>(48, "Waves")
        .With({Slider("Amplitude", Str(26849, "Amplitude"), 1, 300),
            Slider("WaveLength", Str(26850, "Wavelength"), 1, 300), Angle(), Background(),
            KeepOriginal("UseOriginalColor")});
    sheet.Add<CRadialWaves, CRadialWavesParams>(49, "RadialWaves")
        .Tool(PickCentre)
        .With({Slider("Amplitude", Str(26849, "Amplitude"), 1, 1000),
            Slider("Wavelength", Str(26850, "Wavelength"), 1, 499),
            Slider("LightStrength", Str(26346, "Lighting"), 0, 100), CentreAcross(), CentreUp(),
            Across("WaveHorizontally"), Down("WaveVertically"), Background(), KeepOriginal("UseOriginalColor")});
    sheet.Add<CShear, CShearParams>(50, "Shear")
        .With(
            {Slider("Amount", Str(26723, "Amount"), -1000, 1000), Slider("Fulcrum", Str(143067, "Fulcrum"), -500, 500),
                Options("Horizontal", Str(143064, "Direction"), {Str(26784, "Horizontal"), Str(26785, "Vertical")}),
                Colour("Color", Str(143063, "Background"))});
}

void DescribeWind(const Sheet& sheet)
{
    FilterDescription& wind
        = sheet
              .Add<CWind, CWindParams>(67, "Wind",
                  [](CWindParams& params, const FilterCall& call) {
                      params.m_filter = KnownKernel(call.values.Int("EdgeDetectFilter"));
                  })
              .With({Angle(), Strength("Strength", 1, 100), Slider("Threshold", Str(26725, "Threshold"), 1, 255),
                  Slider("ChanceOfWind", Str(143068, "Chance"), 1, 100),
                  KernelChoice("EdgeDetectFilter", Str(143069, "Edges"), EdgeKernels).Default(3),
                  Colour("WindColor", Str(26136, "Colour")).Field("Color").EnabledIf(Is("UseOriginalWindColor", 0)),
                  KeepOriginal("UseOriginalWindColor").Field("UseOriginalColor"),
                  Background("BGColor", "UseOriginalBGColor").Field("BackgroundColor"),
                  KeepOriginal("UseOriginalBGColor"), Seed()});
    constexpr std::array keys{"Angle", "Strength", "Threshold", "WindColor", "ChanceOfWind", "UseOriginalWindColor",
        "UseOriginalBGColor", "BGColor", "EdgeDetectFilter"};
    constexpr std::pair<int, std::array<int, keys.size()>> presets[]{
        {TextId(26763, "White gusts"), {20, 50, 45, 0xFFFFFF, 50, 0, 1, 0, 5}},
        {TextId(26762, "Orange on black"), {108, 80, 40, 0x226AE1, 90, 0, 0, 0, 8}},
        {TextId(26761, "Colour on white"), {130, 50, 50, 0x3970E1, 80, 1, 0, 0xFFFFFF, 3}},
        {TextId(26759, "Own colours"), {20, 70, 45, 0x3970E1, 86, 1, 1, 0xFFFFFF, 10}},
        {TextId(26758, "White on black"), {20, 70, 45, 0xFFFFFF, 86, 0, 0, 0, 12}},
        {TextId(26756, "Black on white"), {20, 70, 45, 0, 86, 0, 0, 0xFFFFFF, 12}},
        {TextId(26754, "Colour on black"), {20, 50, 34, 0, 86, 1, 0, 0, 27}},
        {TextId(26750, "Dense colour on black"), {20, 14, 84, 0, 86, 1, 0, 0, 28}}};
    for (const auto& [name, numbers] : presets) {
        FilterValues values{{"RandomSeed", 1}};
        for (size_t i = 0; i < keys.size(); ++i)
            values.Set(keys[i], double(numbers[i]));
        wind.Preset(Str(name), values);
    }
}

void DescribeArtistic(const Sheet& sheet)
{
    sheet.Add<CBlinds, CBlindsParams>(51, "Blinds")
        .With(
            {Slider("Width", Str(26956, "Width"), 1, 300), Slider("Opacity", Str(26906, "Opacity"), 1, 99).Default(40),
                Angle(), Colour("Color", Str(26136, "Colour"))});
    sheet.Add<CCollage, CCollageParams>(52, "Collage")
        .With({Slider("NumPhotos", Str(143070, "Photos"), 1, 200), Slider("PhotoSize", Str(26393, "Size"), 1, 150),
            Colour("BGColor", Str(143063, "Background")), Seed()});
    sheet.Add<COrton, COrtonParams>(53, "Orton")
        .With({Slider("Blurring", Str(8224, "Blur"), 0, 100).Percent(),
            Slider("Contrast", Str(26799, "Contrast"), -100, 100),
            Slider("Brightness", Str(26139, "Brightness"), 0, 100)});
    sheet.Add<CLomo, CLomoParams>(54, "Lomo")
        .With({Slider("ColorDistotion", Str(143012, "Colour shift"), 0, 100),
            Slider("VignetteStrength", Str(8230, "Vignette"), 0, 100)});
    sheet.Add<CContours, CContoursParams>(55, "Contours")
        .With({Slider("Rounding", Str(143071, "Rounding"), 0, 100), Slider("Lines", Str(143072, "Lines"), 2, 50),
            Strength("Strength", 1, 100), Colour("LineColor", Str(26136, "Colour")),
            Switch("JustOutline", Str(143073, "Only the lines"))});
    sheet
        .Add<CColoredEdges, CColoredEdgesParams>(56, "ColoredEdges",
            [](CColoredEdgesParams& params, const FilterCall& call) {
                params.m_filter = KnownKernel(EdgeKernels.at(size_t(call.values.Int("Edge_Filters"))));
                params.m_blurFilter = KnownKernel(BlurKernels.at(size_t(call.values.Int("Blur_Filters"))));
            })
        .Preset(Str(26747, "Black edges"), {{"Intensity", 50}})
        .With({Slider("Intensity", Str(26831, "Intensity"), 1, 100), Colour("Color", Str(26136, "Colour")),
            KernelChoice("Edge_Filters", Str(143069, "Edges"), EdgeKernels, true).Default(5),
            Switch("Use_Blur", Str(143074, "Soften the edges")).Field("UseBlurFilter"),
            KernelChoice("Blur_Filters", Str(8224, "Blur"), BlurKernels, true).EnabledIf(Is("Use_Blur", 1))});
    sheet.Add<CEmboss, CEmbossParams>(57, "Emboss")
        .With({Slider("Elevation", Str(26740, "Elevation"), 0, 90), Slider("Weight", Str(143075, "Depth"), 1, 100),
            Angle("Azimuth")});
    sheet
        .Add<CFurryEdges, CFurryEdgesParams>(58, "FurryEdges",
            [](CFurryEdgesParams& params, const FilterCall& call) {
                params.m_filter = KnownKernel(call.values.Int("EdgeDetectFilter"));
                params.m_angle = (params.m_angle + 270) % 360;
            })
        .Preset(Str(26767, "Black fur"),
            {{"Frequency", 345}, {"Threshold", 38}, {"FurLength", 302}, {"Variance", 100}, {"Angle", 0},
                {"BGColor", 0}})
        .With({Slider("Frequency", Str(26832, "Frequency"), 1, 1000),
            Slider("Threshold", Str(26725, "Threshold"), 1, 255),
            Slider("FurLength", Str(26866, "Fur length"), 1, 1000).Default(150),
            Slider("Variance", Str(26867, "Variance"), 1, 359).Default(30), Angle().Default(90),
            KernelChoice("EdgeDetectFilter", Str(143069, "Edges"), EdgeKernels).Default(8),
            Colour("FurryEdgesColor", Str(26136, "Colour"))
                .Field("Color")
                .EnabledIf(Is("UseOriginalFurryEdgesColor", 0)),
            KeepOriginal("UseOriginalFurryEdgesColor").Field("UseOriginalColor"),
            Background("BGColor", "UseOriginalBGColor").Field("CanvasColor"),
            KeepOriginal("UseOriginalBGColor").Field("UseOriginalCanvasColor"), Seed()});
    sheet.Add<CPixelExplosion, CPixelExplosionParams>(59, "PixelExplosion")
        .Tool(PickCentre)
        .With({Slider("Intensity", Str(26831, "Intensity"), 1, 100), CentreAcross(), CentreUp(),
            Across("ExplodeHorizontally"), Down("ExplodeVertically"), Seed()});
    sheet.Add<CScatteredTiles, CScatteredTilesParams>(60, "ScatteredTiles")
        .With({Slider("HorizontalWidth", Str(26956, "Width"), 20, 1000),
            Slider("VerticalWidth", Str(26842, "Height"), 20, 1000).Default(600).EnabledIf(Is("Square", 0)),
            Switch("Square", Str(26656, "Square")), Slider("ScatterAmount", Str(26909, "Scatter"), 1, 1000),
            Colour("BGColor", Str(143063, "Background")), Seed()});
    sheet.Add<CDramatic, CDramaticParams>(61, "Dramatic")
        .With({Strength("Strength", 0, 100), Slider("Radius", Str(26724, "Radius"), 1, 100)});
    sheet.Add<CGrunge, CGrungeParams>(62, "Grunge")
        .Hidden()
        .With({Slider("Color", Str(26136, "Colour"), 0, 100).Track(TrackGradient::Hue)});
    QStringList looks;
    for (int index = 0; index < CPhotoEffectResourceSource::Count; ++index)
        looks << CPhotoEffectResourceSource::GetEntry(index).displayName;
    sheet.Add<CPhotoEffect, CPhotoEffectParams>(63, "PhotoEffect")
        .Hidden()
        .With({Options("Filter", Str(143076, "Look"), looks)});
    sheet.Add<CGloom, CGloomParams>(64, "Gloom").Hidden().With({Slider("Color", Str(26136, "Colour"), 0, 100)});
    sheet.Add<CSheetMetal, CSheetMetalParams>(65, "SheetMetal")
        .With({Slider("Rounding", Str(143071, "Rounding"), 1, 50), Slider("Detail", Str(26819, "Detail"), 2, 50),
            Angle(), Switch("Indented", Str(143077, "Pressed in")),
            Colour("MetalColor", Str(26136, "Colour")).Default(0xB0B0B0)});
    sheet.Add<CTopography, CTopographyParams>(66, "Topography")
        .With({Slider("Rounding", Str(143071, "Rounding"), 0, 100), Slider("NumLines", Str(143072, "Lines"), 2, 50)});
    DescribeWind(sheet);
    sheet.Add<CWeave, CWeaveParams>(68, "Weave")
        .With({Slider("StripWidth", Str(26970, "Strip width"), 5, 500), Slider("GapWidth", Str(26971, "Gap"), 0, 500),
            Colour("BGColor", Str(143063, "Background"))});
    sheet.Add<CStainedGlass, CStainedGlassParams>(69, "StainedGlass")
        .With({Slider("ChunkSize", Str(26393, "Size"), 5, 200), Seed()});
    sheet.Add<CGlowingEdges, CGlowingEdgesParams>(70, "GlowingEdges")
        .With({Slider("Intensity", Str(26831, "Intensity"), 1, 1000), Colour("Color", Str(26136, "Colour"))});
    sheet.Add<CThreshold, CThresholdParams>(71, "Threshold")
        .With({Slider("Threshold", Str(26725, "Threshold"), 0, 255)});
    sheet.Add<CCrosshatch, CCrosshatchParams>(72, "Crosshatch");
}

void DescribePaintings(const Sheet& sheet)
{
    sheet.Add<CDauber, CDauberParams>(74, "Dauber")
        .With({Slider("Intensity", Str(26393, "Size"), 1, 1000), Slider("Frequency", Str(26832, "Frequency"), 1, 1000),
            Background(), KeepOriginal("UseOriginalColor"), Seed()});
    sheet.Add<CPainting, CPaintingParams>(75, "Painting")
        .With({Slider("BrushSize", Str(26393, "Size"), 1, 200).Default(30),
            Slider("Density", Str(26936, "Density"), 10, 3000),
            Slider("PaintThickness", Str(26911, "Thickness"), 0, 100),
            Slider("Colorfulness", Str(8233, "Vibrance"), -100, 100), Background(), KeepOriginal("UseOriginalColor"),
            Seed()});
    sheet.Add<COilPaint, COilPaintParams>(76, "OilPaint")
        .With({Slider("BrushWidth", Str(26393, "Size"), 1, 30).Default(4),
            Slider("Intensity", Str(26867, "Variance"), 2, 255), Slider("Vibrance", Str(8233, "Vibrance"), 0, 100)});
    sheet.Add<CPencil, CPencilParams>(77, "Pencil");
    sheet.Add<CCrayonDrawing, CCrayonDrawingParams>(78, "CrayonDrawing");
    sheet.Add<CCartoon, CCartoonParams>(79, "Cartoon")
        .With({Group(Str(26819, "Detail")), Strength("USMStrength", 0, 300),
            Slider("USMRadius", Str(26724, "Radius"), 1, 100), Slider("USMThreshold", Str(26725, "Threshold"), 0, 255),
            Group(Str(26302, "Smoothing")), Strength("SBStrength", 0, 100),
            Slider("SBThreshold", Str(26725, "Threshold"), 0, 100), Group(Str(143072, "Lines")),
            Slider("GEIntensity", Str(26831, "Intensity"), 0, 200),
            Switch("RemoveSmallDetails", Str(143078, "Leave out small details"))});
}

void DescribeNature(const Sheet& sheet)
{
    sheet.Add<CTurbulence, CTurbulenceParams>(81, "Turbulence")
        .Hidden()
        .With({Slider("BaseFrequency", Str(26393, "Size"), 0, 100), Slider("Octaves", Str(26819, "Detail"), 1, 10),
            Seed()});
    sheet.Add<CWater, CWaterParams>(82, "Water")
        .With({Slider("MirrorPos", Str(143079, "Water line"), 1, 99),
            Slider("VAmplitude", Str(26849, "Amplitude"), 0, 50),
            Slider("VWavelength", Str(26850, "Wavelength"), 1, 50),
            Slider("VPerspective", Str(143080, "Perspective"), 0, 50),
            Slider("Lighting", Str(26346, "Lighting"), 0, 50)});
    sheet.Add<CWaterDrops, CWaterDropsParams>(83, "WaterDrops")
        .With({Slider("DropDensity", Str(26936, "Density"), 1, 2000), Slider("Radius", Str(26724, "Radius"), 10, 500),
            Strength("Strength", 0, 100), Seed()});
    sheet.Add<CRain, CRainParams>(84, "Rain")
        .With({Slider("Amount", Str(26723, "Amount"), 1, 1000), Slider("Strength", Str(26907, "Length"), 1, 1000),
            Slider("Opacity", Str(26906, "Opacity"), 1, 255).Default(180), Angle(),
            Slider("AngleVariance", Str(143081, "Angle spread"), 0, 90),
            Slider("StrengthVariance", Str(26867, "Variance"), 0, 100),
            Slider("BackgroundBlur", Str(8224, "Blur"), 0, 50), Colour("Color", Str(26136, "Colour"))});
    sheet.Add<CGranite, CGraniteParams>(85, "Granite").With({Angle()});
}

void DescribeRetro(const Sheet& sheet)
{
    const size_t first = sheet.pages.all.size();
    sheet.Add<COld, COldParams>(86, "Old").With({Slider("Age", Str(143082, "Age"), 0, 255).Default(70)});
    sheet.Add<CColorize, CColorizeParams>(95, "Colorize")
        .With({Slider("HuePer", Str(28088, "Hue"), 0, 100).Track(TrackGradient::Hue),
            Slider("SatPer", Str(8165, "Saturation"), 0, 100)});
    constexpr std::tuple<int, const char*, int> looks[]{{96, "OldHoliday", 2}, {97, "Childhood", 0},
        {98, "SunnyAfternoon", 3}, {99, "FadedMemory", 1}, {100, "OldSlide", 4}};
    for (const auto& [number, name, type] : looks)
        sheet.Add<CChildhood, CChildhoodParams>(number, name).With({Stored("FilterType", type, type)}).info.title
            = Str(CChildhood::GetNameID(type));
    for (FilterDescription& page : std::span(sheet.pages.all).subspan(first))
        page.info.needsColour = true; // they tint it
}

// A kernel of one's own

ConvolutionKernel KernelOfPage(const FilterValues& values)
{
    ConvolutionKernel kernel;
    ConvolutionKernelFromText(values.Text("Filter"), kernel);
    kernel.Clamp();
    return kernel;
}

QWidget* MakeKernelGrid(CSliderTabFilterPage& page)
{
    auto* grid = new CKernelGrid;
    page.Follow(grid, [&page, grid] { grid->SetKernel(KernelOfPage(page.Values())); });
    QObject::connect(grid, &CKernelGrid::Changed, &page,
        [&page](const ConvolutionKernel& kernel) { page.Change("Filter", ConvolutionKernelToText(kernel)); });
    return grid;
}

} // namespace

void DescribeEffects(FilterDescriptions& pages)
{
    const size_t first = pages.all.size();
    DescribeArtistic({pages, "ARTISTIC"});
    DescribeDistortions({pages, "DISTORT"});
    DescribePaintings({pages, "PAINTING"});
    DescribeNature({pages, "NATURE"});
    DescribeRetro({pages, "RETRO"});

    const Sheet edges{pages, "EDGES"};
    edges.Add<COutline, COutlineParams>(88, "Outline")
        .With({Slider("LineWidth", Str(26956, "Width"), 1, 100),
            Slider("Threshold", Str(26725, "Threshold"), 0, 255).Default(10),
            Colour("LineColor", Str(26136, "Colour")).EnabledIf(Is("UseOriginalLineColor", 0)),
            KeepOriginal("UseOriginalLineColor"), Background("BGColor", "UseOriginalBGColor").Default(0xFFFFFF),
            KeepOriginal("UseOriginalBGColor")});
    edges.Add<CEdgeDetect, CEdgeDetectParams>(89, "EdgeDetect");
    edges.Add<CSobel, CSobelParams>(90, "Sobel");

    const Sheet colours{pages, "EFFECTS_COLOR"};
    colours.Add<CPosterize, CPosterizeParams>(92, "Posterize").With({Slider("NumLevels", Str(8229, "Levels"), 2, 32)});
    colours.Add<CSolarize, CSolarizeParams>(93, "Solarize")
        .With({Slider("Threshold", Str(26725, "Threshold"), 0, 255),
            Options("Solarize", Str(143083, "Reverses"), {Str(27218, "Shadows"), Str(27219, "Highlights")})});
    colours.Add<CNegative, CNegativeParams>(94, "Negative");
    colours.Add<CGradientMap, CGradientMapParams>(124, "GradientMap")
        .Hidden()
        .Preset(Str(26295, "Red to green"), {{"DarkColor", 0xFF}, {"BrightColor", 0xFF00}})
        .With({Colour("DarkColor", Str(27218, "Shadows")).Field("Dark"),
            Colour("BrightColor", Str(27219, "Highlights")).Field("Bright")});

    Sheet{pages, "LIGHT"}
        .Add<CSunspot, CSunspotParams>(101, "Sunspot")
        .Tool(PickCentre)
        .With({Slider("Brightness", Str(26139, "Brightness"), 0, 100), CentreAcross(), CentreUp()});

    Sheet{pages, "USER_DEFINED"}
        .Add<CConvolve, CConvolveParams>(91, "UserDefinedConvolution",
            [](CConvolveParams& params, const FilterCall& call) {
                params = WithKernel(params, KernelOfPage(call.values));
            })
        .AtFullSize()
        .Preset(Str(26765, "Sobel north"),
            FilterValues().Set("Filter", ConvolutionKernelToText(KnownKernel(ConvolutionKernel::SobelNorth))))
        .With({Control(MakeKernelGrid), StoredText("Filter")})
        .hasEffect
        = [](const FilterValues& values) { return std::ranges::any_of(KernelOfPage(values).matrix, std::identity()); };

    for (FilterDescription& page : std::span(pages.all).subspan(first))
        if (std::ranges::all_of(page.rows, [](const FilterRow& row) { return row.kind == FilterRow::Kind::Stored; })) {
            page.With({Hint(Str(143084, "This effect has no settings of its own."))});
            page.info.usesPresets = false;
        }
}

} // namespace orv
