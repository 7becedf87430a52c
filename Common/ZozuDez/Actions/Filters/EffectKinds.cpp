// The effects that are a filter with its parameters, and nothing else.
#include "Common/PImage/Develop/Lenses/LensDatabase.h"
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
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Blur/CLensBlur.h"
#include "Common/PImage/Filters/Blur/CLinearBlur.h"
#include "Common/PImage/Filters/Blur/CRadialBlur.h"
#include "Common/PImage/Filters/Blur/CSmartBlur.h"
#include "Common/PImage/Filters/Blur/CSpread.h"
#include "Common/PImage/Filters/Blur/CTiltShift.h"
#include "Common/PImage/Filters/Blur/CZoomBlur.h"
#include "Common/PImage/Filters/Colour/CAutoColor.h"
#include "Common/PImage/Filters/Colour/CChannelMixer.h"
#include "Common/PImage/Filters/Colour/CColorize.h"
#include "Common/PImage/Filters/Colour/CGradientMap.h"
#include "Common/PImage/Filters/Colour/CNegative.h"
#include "Common/PImage/Filters/Colour/CPosterize.h"
#include "Common/PImage/Filters/Colour/CSolarize.h"
#include "Common/PImage/Filters/Colour/CSplitTone.h"
#include "Common/PImage/Filters/Colour/CThreshold.h"
#include "Common/PImage/Filters/Colour/CVibrance.h"
#include "Common/PImage/Filters/Colour/CWhiteBalanceTintTemp.h"
#include "Common/PImage/Filters/Detail/CUnsharpMask.h"
#include "Common/PImage/Filters/Distortion/CBathroomWindow.h"
#include "Common/PImage/Filters/Distortion/CBulge.h"
#include "Common/PImage/Filters/Distortion/CDistortionCorrection.h"
#include "Common/PImage/Filters/Distortion/CJiggle.h"
#include "Common/PImage/Filters/Distortion/CMirror.h"
#include "Common/PImage/Filters/Distortion/CPerspectiveCorrection.h"
#include "Common/PImage/Filters/Distortion/CPixelExplosion.h"
#include "Common/PImage/Filters/Distortion/CRadialWaves.h"
#include "Common/PImage/Filters/Distortion/CRipple.h"
#include "Common/PImage/Filters/Distortion/CShear.h"
#include "Common/PImage/Filters/Distortion/CShift.h"
#include "Common/PImage/Filters/Distortion/CSwirl.h"
#include "Common/PImage/Filters/Distortion/CWaves.h"
#include "Common/PImage/Filters/Distortion/LensModifier.h"
#include "Common/PImage/Filters/Edges/CColoredEdges.h"
#include "Common/PImage/Filters/Edges/CContours.h"
#include "Common/PImage/Filters/Edges/CConvolve.h"
#include "Common/PImage/Filters/Edges/CCrayonDrawing.h"
#include "Common/PImage/Filters/Edges/CEdgeDetect.h"
#include "Common/PImage/Filters/Edges/CEmboss.h"
#include "Common/PImage/Filters/Edges/CFurryEdges.h"
#include "Common/PImage/Filters/Edges/CGlowingEdges.h"
#include "Common/PImage/Filters/Edges/COutline.h"
#include "Common/PImage/Filters/Edges/CPencil.h"
#include "Common/PImage/Filters/Edges/CSobel.h"
#include "Common/PImage/Filters/Edges/CTopography.h"
#include "Common/PImage/Filters/Frames/CVignette.h"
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
#include "Common/PImage/Filters/Noise/CAddNoise.h"
#include "Common/PImage/Filters/Noise/CDenoiseDN.h"
#include "Common/PImage/Filters/Noise/CDespeckle.h"
#include "Common/PImage/Filters/Noise/CGrain.h"
#include "Common/PImage/Filters/Noise/CMedian.h"
#include "Common/PImage/Filters/Noise/CPyramidNLMDenoise.h"
#include "Common/PImage/Filters/Params/AdjustParams.h"
#include "Common/PImage/Filters/Params/RepairParams.h"
#include "Common/PImage/Filters/Repair/CDevelopRedEye.h"
#include "Common/PImage/Filters/Tone/CClarity.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/Filters/CEffectAction.h"
#include "Common/ZozuDez/Filters/Pages/PageWork.h"

namespace orv {

namespace {

void FitClarity(CClarityFilterParams& params, const CDIBPtr& /*source*/, const FilterRenderInfo& info)
{
    params.m_radius = ClarityRadius(info.fullSize);
}

// These two keep the strength of their blur in percent.
void FitTiltShift(CTiltShiftParams& params, const CDIBPtr& /*source*/, const FilterRenderInfo& info)
{
    params.m_blur = TiltShiftBlurInPixels(params.m_blur, info.fullSize);
}

void FitVignette(CVignetteParams& params, const CDIBPtr& /*source*/, const FilterRenderInfo& info)
{
    if (params.m_operation == VignetteBackground::Blur)
        params.m_setting1 = VignetteBlurInPixels(params.m_setting1, info.fullSize);
}

void FitBalance(CWhiteBalanceTintTempParams& params, const CDIBPtr& source, const FilterRenderInfo& /*info*/)
{
    const auto light = params.m_auto ? EstimateWhiteBalance(source) : std::nullopt;
    if (!light)
        return;
    const auto [temperature, tint] = FindNeutralBalance({light->red, light->green, light->blue});
    params.m_temp = float(temperature) / 100;
    params.m_tint = float(tint) / 100;
}

void FitLens(CDistortionCorrectionParams& params, const CDIBPtr& /*source*/, const FilterRenderInfo& /*info*/)
{
    AutoLensCorrectionParams profile = params.m_lensProfile;
    params.m_autoLensCorrection = params.m_autoLensCorrection && LookUpLensProfile(profile);
    profile.m_doTCA = params.m_autoTCACorrection = params.m_autoTCACorrection && params.m_autoLensCorrection;
    if (params.m_autoLensCorrection)
        params.m_pLensModifier = CreateLensModifier(profile);
}

using enum ActionFamily;
using enum ActionKind::Trait;
constexpr auto Step = ActionStepType::Filter;

// clang-format off
constexpr ActionKind Rows[] = {
    {Filter, 2, "ChannelMixer", TextId(25244, "Channel mixer"), Step, 0, EffectOf<CChannelMixer, CChannelMixerParams>},
    {Filter, 11, "BathroomWindow", TextId(25515, "Bathroom window"), Step, 0, EffectOf<CBathroomWindow, CBathroomWindowParams>},
    {Filter, 12, "Blinds", TextId(25516, "Blinds"), Step, 0, EffectOf<CBlinds, CBlindsParams>},
    {Filter, 13, "Bulge", TextId(25517, "Bulge"), Step, 0, EffectOf<CBulge, CBulgeParams>},
    {Filter, 14, "Cartoon", TextId(25518, "Cartoon"), Step, 0, EffectOf<CCartoon, CCartoonParams>},
    {Filter, 15, "Childhood", TextId(25519, "Old slide"), Step, 0, EffectOf<CChildhood, CChildhoodParams>},
    {Filter, 16, "Clarity", TextId(25520, "Clarity"), Step, 0, EffectOf<CClarity, CClarityFilterParams, FitClarity>},
    {Filter, 17, "Collage", TextId(25521, "Collage"), Step, 0, EffectOf<CCollage, CCollageParams>},
    {Filter, 18, "ColoredEdges", TextId(25522, "Coloured edges"), Step, 0, EffectOf<CColoredEdges, CColoredEdgesParams>},
    {Filter, 19, "Colorize", TextId(25523, "Colourise"), Step, 0, EffectOf<CColorize, CColorizeParams>},
    {Filter, 20, "Contours", TextId(25524, "Contours"), Step, 0, EffectOf<CContours, CContoursParams>},
    {Filter, 21, "Convolve", TextId(25525, "Custom convolution"), Step, 0, EffectOf<CConvolve, CConvolveParams>},
    {Filter, 22, "CrayonDrawing", TextId(25526, "Crayon drawing"), Step, 0, EffectOf<CCrayonDrawing, CCrayonDrawingParams>},
    {Filter, 23, "Crosshatch", TextId(25527, "Crosshatch"), Step, 0, EffectOf<CCrosshatch, CCrosshatchParams>},
    {Filter, 24, "Dauber", TextId(25528, "Dauber"), Step, 0, EffectOf<CDauber, CDauberParams>},
    {Filter, 25, "Dramatic", TextId(25529, "Dramatic"), Step, 0, EffectOf<CDramatic, CDramaticParams>},
    {Filter, 26, "Grunge", TextId(25733, "Grunge"), Step, 0, EffectOf<CGrunge, CGrungeParams>},
    {Filter, 27, "PhotoEffect", TextId(25841, "Photo effect"), Step, 0, EffectOf<CPhotoEffect, CPhotoEffectParams>},
    {Filter, 28, "EdgeDetect", TextId(25530, "Edge detection"), Step, 0, EffectOf<CEdgeDetect, CEdgeDetectParams>},
    {Filter, 29, "Emboss", TextId(25531, "Emboss"), Step, 0, EffectOf<CEmboss, CEmbossParams>},
    {Filter, 30, "FurryEdges", TextId(25532, "Furry edges"), Step, 0, EffectOf<CFurryEdges, CFurryEdgesParams>},
    {Filter, 31, "GlowingEdges", TextId(25533, "Glowing edges"), Step, 0, EffectOf<CGlowingEdges, CGlowingEdgesParams>},
    {Filter, 32, "GradientMap", TextId(25534, "Gradient map"), Step, 0, EffectOf<CGradientMap, CGradientMapParams>},
    {Filter, 33, "Granite", TextId(25535, "Granite"), Step, 0, EffectOf<CGranite, CGraniteParams>},
    {Filter, 34, "Lomo", TextId(25536, "Toy camera"), Step, 0, EffectOf<CLomo, CLomoParams>},
    {Filter, 35, "Mirror", TextId(25537, "Mirror"), Step, 0, EffectOf<CMirror, CMirrorParams>},
    {Filter, 36, "Negative", TextId(25538, "Negative"), Step, 0, EffectOf<CNegative, CNegativeParams>},
    {Filter, 37, "OilPaint", TextId(25539, "Oil paint"), Step, 0, EffectOf<COilPaint, COilPaintParams>},
    {Filter, 38, "Old", TextId(25540, "Old photo"), Step, 0, EffectOf<COld, COldParams>},
    {Filter, 39, "Orton", TextId(25541, "Soft glow"), Step, 0, EffectOf<COrton, COrtonParams>},
    {Filter, 40, "Outline", TextId(25542, "Outline"), Step, 0, EffectOf<COutline, COutlineParams>},
    {Filter, 41, "Painting", TextId(25543, "Painting"), Step, 0, EffectOf<CPainting, CPaintingParams>},
    {Filter, 42, "Pencil", TextId(25544, "Pencil drawing"), Step, 0, EffectOf<CPencil, CPencilParams>},
    {Filter, 43, "Pixelate", TextId(25545, "Pixelate"), Step, 0, EffectOf<CPixelate, CPixelateParams>},
    {Filter, 44, "PixelExplosion", TextId(25546, "Pixel explosion"), Step, 0, EffectOf<CPixelExplosion, CPixelExplosionParams>},
    {Filter, 45, "Posterize", TextId(25547, "Posterise"), Step, 0, EffectOf<CPosterize, CPosterizeParams>},
    {Filter, 46, "RadialWaves", TextId(25548, "Radial waves"), Step, 0, EffectOf<CRadialWaves, CRadialWavesParams>},
    {Filter, 47, "Rain", TextId(25549, "Rain"), Step, 0, EffectOf<CRain, CRainParams>},
    {Filter, 48, "Ripple", TextId(25550, "Ripple"), Step, 0, EffectOf<CRipple, CRippleParams>},
    {Filter, 49, "ScatteredTiles", TextId(25551, "Scattered tiles"), Step, 0, EffectOf<CScatteredTiles, CScatteredTilesParams>},
    {Filter, 50, "Shear", TextId(25552, "Shear"), Step, 0, EffectOf<CShear, CShearParams>},
    {Filter, 51, "SheetMetal", TextId(25553, "Sheet metal"), Step, 0, EffectOf<CSheetMetal, CSheetMetalParams>},
    {Filter, 52, "Shift", TextId(25554, "Shift"), Step, 0, EffectOf<CShift, CShiftParams>},
    {Filter, 53, "Sobel", TextId(25555, "Sobel edges"), Step, 0, EffectOf<CSobel, CSobelParams>},
    {Filter, 54, "Solarize", TextId(25556, "Solarise"), Step, 0, EffectOf<CSolarize, CSolarizeParams>},
    {Filter, 55, "StainedGlass", TextId(25557, "Stained glass"), Step, 0, EffectOf<CStainedGlass, CStainedGlassParams>},
    {Filter, 56, "Sunspot", TextId(25558, "Sunspot"), Step, 0, EffectOf<CSunspot, CSunspotParams>},
    {Filter, 57, "Swirl", TextId(25559, "Swirl"), Step, 0, EffectOf<CSwirl, CSwirlParams>},
    {Filter, 58, "Threshold", TextId(25560, "Threshold"), Step, 0, EffectOf<CThreshold, CThresholdParams>},
    {Filter, 59, "Topography", TextId(25561, "Topography"), Step, 0, EffectOf<CTopography, CTopographyParams>},
    {Filter, 60, "Water", TextId(25562, "Water"), Step, 0, EffectOf<CWater, CWaterParams>},
    {Filter, 61, "WaterDrops", TextId(25563, "Water drops"), Step, 0, EffectOf<CWaterDrops, CWaterDropsParams>},
    {Filter, 62, "Waves", TextId(25564, "Waves"), Step, 0, EffectOf<CWaves, CWavesParams>},
    {Filter, 63, "Weave", TextId(25565, "Weave"), Step, 0, EffectOf<CWeave, CWeaveParams>},
    {Filter, 64, "Wind", TextId(25566, "Wind"), Step, 0, EffectOf<CWind, CWindParams>},
    {Filter, 65, "UnsharpMask", TextId(25567, "Sharpen"), Step, 0, EffectOf<CUnsharpMask, CUnsharpMaskParams>},
    {Filter, 66, "GaussianBlur", TextId(25568, "Gaussian blur"), Step, 0, EffectOf<CGaussianBlur, CGaussianBlurParams>},
    {Filter, 67, "LinearBlur", TextId(25569, "Linear blur"), Step, 0, EffectOf<CLinearBlur, CLinearBlurParams>},
    {Filter, 68, "RadialBlur", TextId(25570, "Radial blur"), Step, 0, EffectOf<CRadialBlur, CRadialBlurParams>},
    {Filter, 69, "Spread", TextId(25571, "Spread"), Step, 0, EffectOf<CSpread, CSpreadParams>},
    {Filter, 70, "ZoomBlur", TextId(25572, "Zoom blur"), Step, 0, EffectOf<CZoomBlur, CZoomBlurParams>},
    {Filter, 71, "SmartBlur", TextId(25573, "Smart blur"), Step, 0, EffectOf<CSmartBlur, CSmartBlurParams>},
    {Filter, 72, "LensBlur", TextId(25574, "Lens blur"), Step, 0, EffectOf<CLensBlur, CLensBlurParams>},
    {Filter, 73, "TiltShift", TextId(25575, "Tilt-shift"), Step, 0, EffectOf<CTiltShift, CTiltShiftParams, FitTiltShift>},
    {Filter, 75, "SplitTone", TextId(25582, "Split tone"), Step, 0, EffectOf<CSplitTone, CSplitToningParams>},
    {Filter, 77, "Vignette", TextId(25584, "Vignette"), Step, 0, EffectOf<CVignette, CVignetteParams, FitVignette>},
    {Filter, 78, "Despeckle", TextId(25585, "Despeckle"), Step, 0, EffectOf<CDespeckle, CDespeckleParams>},
    {Filter, 79, "Median", TextId(25586, "Median"), Step, 0, EffectOf<CMedian, CMedianParams>},
    {Filter, 80, "PyramidNLMDenoise", TextId(25587, "Noise reduction"), Step, 0, EffectOf<CPyramidNLMDenoise, CPyramidNLMDenoiseParams>, 2},
    {Filter, 81, "AddNoise", TextId(25588, "Add noise"), Step, 0, EffectOf<CAddNoise, CAddNoiseParams>},
    {Filter, 82, "RedEye", TextId(25589, "Red-eye removal"), Step, IgnoresSelection, EffectOf<CDevelopRedEye, CRedEyeParams>},
    {Filter, 84, "ColorCast", TextId(25630, "Colour cast"), Step, 0, EffectOf<CWhiteBalanceTintTemp, CWhiteBalanceTintTempParams, FitBalance>},
    {Filter, 91, "PerspectiveCorrection", TextId(25645, "Perspective"), Step, IgnoresSelection | AnyLayer, EffectOf<CPerspectiveCorrection, CPerspectiveCorrectionParams>},
    {Filter, 93, "SkinTune", TextId(25650, "Skin tune"), Step, 0, EffectOf<CSkinTune, CSkinTuneParams>},
    {Filter, 94, "Turbulence", TextId(25651, "Turbulence"), Step, 0, EffectOf<CTurbulence, CTurbulenceParams>},
    {Filter, 95, "Jiggle", TextId(25652, "Jiggle"), Step, 0, EffectOf<CJiggle, CJiggleParams>},
    {Filter, 96, "DistortionCorrection", TextId(25653, "Distortion correction"), Step, IgnoresSelection | AnyLayer, EffectOf<CDistortionCorrection, CDistortionCorrectionParams>},
    {Filter, 97, "ChromaticAberration", TextId(37, "Chromatic aberration"), Step, AnyLayer, EffectOf<CDistortionCorrection, CDistortionCorrectionParams>},
    {Filter, 99, "Vibrance", TextId(25657, "Advanced colour"), Step, 0, EffectOf<CVibrance, CVibranceParams>},
    {Filter, 113, "Gloom", TextId(25734, "Gloom"), Step, 0, EffectOf<CGloom, CGloomParams>},
    {Filter, 114, "Dehaze", TextId(25755, "Dehaze"), Step, 0, EffectOf<CDehaze, CDehazeParams>},
    {Filter, 115, "Grain", TextId(421, "Grain"), Step, 0, EffectOf<CGrain, CGrainParams>},
    {Filter, 117, "LensCorrection", TextId(29815, "Lens correction"), Step, IgnoresSelection | AnyLayer, EffectOf<CDistortionCorrection, CDistortionCorrectionParams, FitLens>},
    {Filter, 118, "ColorLUTEffect", TextId(31146, "Colour LUT"), Step, 0, EffectOf<CColorLUT, CColorLUTParams>},
    {Filter, 128, "DenoiseDN", TextId(41802, "Noise reduction"), Step, 0, EffectOf<CDenoiseDN, CDenoiseDNParams>},
};
// clang-format on

} // namespace

ActionRows GetFilterRows()
{
    return Rows;
}

} // namespace orv
