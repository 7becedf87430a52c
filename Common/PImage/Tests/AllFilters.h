// Every filter, with settings that do something: the tests that hold for all of them go through this list.
#pragma once

#include "Common/PImage/Filters/Artistic/CAntialiasAroundCircle.h"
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
#include "Common/PImage/Filters/Blur/CVariableBlur.h"
#include "Common/PImage/Filters/Blur/CZoomBlur.h"
#include "Common/PImage/Filters/Colour/CAutoColor.h"
#include "Common/PImage/Filters/Colour/CChannelMap.h"
#include "Common/PImage/Filters/Colour/CChannelMixer.h"
#include "Common/PImage/Filters/Colour/CColorCast.h"
#include "Common/PImage/Filters/Colour/CColorize.h"
#include "Common/PImage/Filters/Colour/CGamma.h"
#include "Common/PImage/Filters/Colour/CGradientMap.h"
#include "Common/PImage/Filters/Colour/CHSL.h"
#include "Common/PImage/Filters/Colour/CNegative.h"
#include "Common/PImage/Filters/Colour/CPosterize.h"
#include "Common/PImage/Filters/Colour/CRGB.h"
#include "Common/PImage/Filters/Colour/CRGBAndHSL.h"
#include "Common/PImage/Filters/Colour/CSaturation.h"
#include "Common/PImage/Filters/Colour/CSolarize.h"
#include "Common/PImage/Filters/Colour/CSplitTone.h"
#include "Common/PImage/Filters/Colour/CThreshold.h"
#include "Common/PImage/Filters/Colour/CVibrance.h"
#include "Common/PImage/Filters/Colour/CWhiteBalanceTintTemp.h"
#include "Common/PImage/Filters/Detail/CSkeletonize.h"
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
#include "Common/PImage/Filters/FilterPictures.h"
#include "Common/PImage/Filters/Frames/CBorder.h"
#include "Common/PImage/Filters/Frames/CVignette.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Filters/Geometry/CFlip.h"
#include "Common/PImage/Filters/Geometry/CFreeAngleCrop.h"
#include "Common/PImage/Filters/Geometry/CFreeAngleRotate.h"
#include "Common/PImage/Filters/Geometry/CResample.h"
#include "Common/PImage/Filters/Geometry/CTransform.h"
#include "Common/PImage/Filters/Looks/CChildhood.h"
#include "Common/PImage/Filters/Looks/CDiffuseGlow.h"
#include "Common/PImage/Filters/Looks/CDramatic.h"
#include "Common/PImage/Filters/Looks/CGloom.h"
#include "Common/PImage/Filters/Looks/CGrunge.h"
#include "Common/PImage/Filters/Looks/CLomo.h"
#include "Common/PImage/Filters/Looks/COld.h"
#include "Common/PImage/Filters/Looks/COrton.h"
#include "Common/PImage/Filters/Looks/EffectFilters.h"
#include "Common/PImage/Filters/Nature/CClouds.h"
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
#include "Common/PImage/Filters/Noise/CHybridNoiseRemoval.h"
#include "Common/PImage/Filters/Noise/CMedian.h"
#include "Common/PImage/Filters/Noise/CPyramidNLMDenoise.h"
#include "Common/PImage/Filters/Noise/CPyramidNoiseRemoval.h"
#include "Common/PImage/Filters/Noise/CWavelet.h"
#include "Common/PImage/Filters/Overlays/TextRenderer.h"
#include "Common/PImage/Filters/Overlays/WatermarkRenderer.h"
#include "Common/PImage/Filters/Repair/CDevelopRedEye.h"
#include "Common/PImage/Filters/Repair/CInpaintD.h"
#include "Common/PImage/Filters/Selection/ShapeMask.h"
#include "Common/PImage/Filters/Tone/CClarity.h"
#include "Common/PImage/Filters/Tone/CCurves.h"
#include "Common/PImage/Filters/Tone/CLCELightCurve.h"
#include "Common/PImage/Filters/Tone/CLocalContrastEnhancement.h"
#include "Common/PImage/Filters/Tone/CurveTables.h"
#include "Common/PImage/Filters/Tone/CVignetteCorrection.h"
#include "Common/PImage/Tests/TestPicture.h"
#include "Common/PImage/ToQImage.h"

namespace orv {

struct FilterCase {
    const char *family, *name;
    std::shared_ptr<CImageFilter> filter;
    std::shared_ptr<CFilterParams> params;
};

template<typename Filter, typename Params>
FilterCase Case(const char* family, const char* name, void (*set)(Params&))
{
    auto params = std::make_shared<Params>();
    set(*params);
    return {family, name, std::make_shared<Filter>(), params};
}

// The defaults, but for these numbers.
template<typename Filter, typename Params>
FilterCase Case(
    const char* family, const char* name, std::initializer_list<std::pair<const char*, double>> numbers = {})
{
    auto params = std::make_shared<Params>();
    for (const auto& [key, number] : numbers)
        if (!params->SetNumber(key, number))
            qFatal("%s has no setting %s", name, key);
    return {family, name, std::make_shared<Filter>(), params};
}

// An ellipse in the middle of the picture, for the filters that are told where to work.
inline CDIBPtr MakeCentreMask(QSize size)
{
    const int middle = size.height() / 2;
    return IP_MakeShapeMask(size,
        {.start = {size.width() * 2 / 5, middle},
            .end = {size.width() * 3 / 5, middle},
            .width = size.height() * 0.2,
            .isInverted = true});
}

class CEraseCentre : public CInpaintD {
protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override
    {
        auto own = static_cast<const CInpaintDParams&>(params);
        own.SetMask(MakeCentreMask(source->GetSize()));
        return CInpaintD::Run(source, own);
    }
};

class CBlurCentre : public CVariableBlur {
protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override
    {
        auto own = static_cast<const CVariableBlurParams&>(params);
        own.m_pBlurMap = MakeCentreMask(source->GetSize());
        return CVariableBlur::Run(source, own);
    }
};

inline std::vector<FilterCase> AllFilters()
{
    static constexpr ColorQuad white{255, 255, 255};
    return {
        Case<CGaussianBlur>(
            "basic", "blur", +[](CGaussianBlurParams& p) { p.m_radius = 3.3F; }),
        Case<CGamma>(
            "basic", "gamma", +[](CGammaParams& p) { p.m_gamma = 2.2; }),
        Case<CChannelMixer>(
            "basic", "mixer", +[](CChannelMixerParams& p) { p.m_constant = 10; }),
        Case<CCrop>(
            "basic", "crop", +[](CCropParams& p) { p.m_cropRect = QRect(3, 5, 30, 20); }),
        Case<CResample>(
            "basic", "resample", +[](CResampleParams& p) { p.m_size = QSize(50, 70); }),

        Case<CHSL>(
            "colour", "hue", +[](CHSLParams& p) { p.m_hue = -30; }),
        Case<CRGB>(
            "colour", "channels", +[](CRGBParams& p) { p.m_percentRed = -40; }),
        Case<CPosterize>(
            "colour", "posterize", +[](CPosterizeParams&) {}),
        Case<CSolarize>(
            "colour", "solarize", +[](CSolarizeParams&) {}),
        Case<CSplitTone>(
            "colour", "split tone",
            +[](CSplitToningParams& p) {
                p.m_shadowsHue = 200;
                p.m_shadowsSaturation = p.m_highlightsSaturation = 80;
                p.m_balance = 0;
            }),
        Case<CChannelMap>(
            "colour", "channel map", +[](CChannelMapParams& p) { p.m_channel = ChannelMode::LabA; }),

        Case<CSobel>(
            "neighbours", "sobel", +[](CSobelParams&) {}),
        Case<CEdgeDetect>(
            "neighbours", "edges", +[](CEdgeDetectParams&) {}),
        Case<CConvolve>(
            "neighbours", "convolve", +[](CConvolveParams& p) { p.m_bias = 128; }),
        Case<CCrosshatch>(
            "neighbours", "crosshatch", +[](CCrosshatchParams&) {}),
        Case<COilPaint>(
            "neighbours", "oil", +[](COilPaintParams& p) { p.m_brushWidth = 4; }),
        Case<CAddNoise>(
            "neighbours", "noise", +[](CAddNoiseParams&) {}),
        Case<CHybridNoiseRemoval>(
            "neighbours", "less noise", +[](CHybridNoiseRemovalParams&) {}),

        Case<CBulge>(
            "places", "bulge",
            +[](CBulgeParams& p) {
                p.m_strength = 300;
                p.m_color = white;
            }),
        Case<CShear>(
            "places", "shear", +[](CShearParams& p) { p.m_color = white; }),
        Case<CRadialWaves>(
            "places", "waves",
            +[](CRadialWavesParams& p) {
                p.m_wavelength = 488;
                p.m_amplitude = 900;
            }),
        Case<CAntialiasAroundCircle>(
            "places", "disc", +[](CAntialiasAroundCircleParams&) {}),
        Case<CPerspectiveCorrection>(
            "places", "perspective",
            +[](CPerspectiveCorrectionParams& p) {
                p.m_rect = QRect(0, 0, 100, 100);
                p.m_quadrilateral << QPoint(25, 10) << QPoint(75, 10) << QPoint(100, 100) << QPoint(0, 100);
                p.m_antialiasBorder = true;
            }),
        Case<CDistortionCorrection>(
            "places", "lens",
            +[](CDistortionCorrectionParams& p) {
                p.m_strength = 90;
                p.m_scale = 80;
                p.m_redCyan = 100;
                p.m_defringeStrength = 5;
            }),

        Case<CCurves>(
            "tone", "curves",
            +[](CCurvesParams& p) {
                p.m_masterCurve = BuildContrastCurveTable(20);
                p.m_blueCurve = BuildLinearCurveTable(40);
            }),
        Case<CClarity, CClarityFilterParams>("tone", "clarity", {{"Amount", 1}}),
        Case<CLocalContrastEnhancement>(
            "tone", "equalizer",
            +[](CLCEParams& p) {
                p.m_radius = p.m_radius2 = 2000;
                const LightCurve lift = MakeBump(0, 70, FlatSide::None, 2);
                p.m_brighteningCurve.assign(lift.begin(), lift.end());
            }),
        Case<CAutoColor, CAutoColorParams>("tone", "auto colour"),
        Case<CColorCast, CColorCastParams>("tone", "cast", {{"Strength", 100}, {"CastColor", 0x6080A0}}),
        Case<CSaturation, CSaturationParams>("tone", "saturation", {{"Saturation", 60}}),
        Case<CColorize, CColorizeParams>("tone", "colorize"),
        Case<CThreshold, CThresholdParams>("tone", "threshold"),
        Case<CRGBAndHSL, CRGBAndHSLParams>("tone", "gains", {{"Red", 20}, {"Hue", 15}}),

        Case<CNegative, CNegativeParams>("adjust", "negative"),
        Case<CVibrance, CVibranceParams>("adjust", "vibrance", {{"Strength", 70}}),
        Case<CGradientMap, CGradientMapParams>("adjust", "gradient map"),
        Case<CWhiteBalanceTintTemp, CWhiteBalanceTintTempParams>(
            "adjust", "white balance", {{"Strength", 50}, {"Temp", 30}, {"Tint", -10}}),
        Case<CGrain, CGrainParams>("adjust", "grain"),
        Case<CDehaze, CDehazeParams>("adjust", "dehaze", {{"Amount", 50}}),
        Case<CSkinTune, CSkinTuneParams>("adjust", "skin", {{"Smoothing", 60}, {"Glow", 40}, {"Radius", 20}}),
        Case<CPhotoEffect, CPhotoEffectParams>("adjust", "photo effect", {{"Filter", 3}}),

        Case<CUnsharpMask, CUnsharpMaskParams>("detail", "sharpen"),
        Case<CUnsharpMask, CUnsharpMaskParams>("detail", "sharpen edges", {{"MaskAmount", 30}}),
        Case<CMedian, CMedianParams>("detail", "median"),
        Case<CDespeckle, CDespeckleParams>("detail", "despeckle"),
        Case<CWavelet, CWaveletParams>("detail", "wavelet", {{"Levels", 3}, {"Threshold", 60}}),
        Case<CPyramidNLMDenoise, CPyramidNLMDenoiseParams>(
            "detail", "denoise", {{"LumaAmount", 0.6}, {"ColorAmount", 0.6}}),
        Case<CPyramidNLMDenoise, CPyramidNLMDenoiseParams>(
            "detail", "denoise with detail", {{"LumaAmount", 1}, {"ColorAmount", 1}, {"PreserveDetail", 0.4}}),
        Case<CPyramidNoiseRemoval, CPyramidNoiseRemovalParams>("detail", "coring"),
        Case<CSkeletonize, CSkeletonizeParams>("detail", "skeleton"),

        Case<CLinearBlur, CLinearBlurParams>("blurs", "linear blur"),
        Case<CRadialBlur, CRadialBlurParams>("blurs", "radial blur"),
        Case<CZoomBlur, CZoomBlurParams>("blurs", "zoom blur"),
        Case<CSpread, CSpreadParams>("blurs", "spread"),
        Case<CSmartBlur, CSmartBlurParams>("blurs", "smart blur"),
        Case<CLensBlur, CLensBlurParams>("blurs", "lens blur"),
        Case<CTiltShift, CTiltShiftParams>("blurs", "tilt-shift"),
        Case<CTiltShift, CTiltShiftParams>("blurs", "tilt-shift by a lens", {{"blurType", 1}, {"BokehBrightness", 40}}),

        Case<CFreeAngleRotate, CFreeAngleRotateParams>("bent", "rotate", {{"Angle", 12}}),
        Case<CFreeAngleCrop>(
            "bent", "slanted crop",
            +[](CFreeAngleCropParams& p) {
                p.m_corners = {{{0.2, 0.3}, {0.7, 0.15}, {0.8, 0.7}, {0.3, 0.85}}};
            }),
        Case<CFlip, CFlipParams>("bent", "flip", {{"Horizontal", 1}}),
        Case<CRipple, CRippleParams>("bent", "ripple"),
        Case<CSwirl, CSwirlParams>("bent", "swirl"),
        Case<CBathroomWindow, CBathroomWindowParams>("bent", "ribbed glass"),
        Case<CMirror, CMirrorParams>("bent", "mirror"),
        Case<CPixelExplosion, CPixelExplosionParams>("bent", "explosion"),
        Case<CShift, CShiftParams>("bent", "shift"),
        Case<CWaves, CWavesParams>("bent", "sliding waves"),
        Case<CJiggle, CJiggleParams>("bent", "jiggle"),

        Case<CTurbulence, CTurbulenceParams>("nature", "turbulence"),
        Case<CClouds, CCloudParams>("nature", "clouds"),
        Case<CRain, CRainParams>("nature", "rain", {{"Opacity", 180}}),
        Case<CWater, CWaterParams>("nature", "water"),
        Case<CWaterDrops, CWaterDropsParams>("nature", "drops"),
        Case<CSunspot, CSunspotParams>("nature", "sunspot"),
        Case<CWind, CWindParams>("nature", "wind"),
        Case<CGranite, CGraniteParams>("nature", "granite"),

        Case<CEmboss, CEmbossParams>("edges", "emboss"),
        Case<CColoredEdges, CColoredEdgesParams>("edges", "coloured edges"),
        Case<CGlowingEdges, CGlowingEdgesParams>("edges", "glowing edges"),
        Case<CFurryEdges, CFurryEdgesParams>("edges", "furry edges"),
        Case<COutline, COutlineParams>("edges", "outline", {{"Threshold", 10}, {"BGColor", 0xFFFFFF}}),
        Case<CContours, CContoursParams>("edges", "contours"),
        Case<CTopography, CTopographyParams>("edges", "topography"),
        Case<CPencil, CPencilParams>("edges", "pencil"),
        Case<CCrayonDrawing, CCrayonDrawingParams>("edges", "crayon"),

        Case<CBlinds, CBlindsParams>("artistic", "blinds", {{"Opacity", 40}}),
        Case<CPixelate, CPixelateParams>("artistic", "pixelate", {{"HorizontalWidth", 15}}),
        Case<CScatteredTiles, CScatteredTilesParams>("artistic", "tiles"),
        Case<CWeave, CWeaveParams>("artistic", "weave"),
        Case<CStainedGlass, CStainedGlassParams>("artistic", "stained glass"),
        Case<CDauber, CDauberParams>("artistic", "dauber"),
        Case<CPainting, CPaintingParams>("artistic", "painting", {{"BrushSize", 30}}),
        Case<CCollage, CCollageParams>("artistic", "collage"),
        Case<CSheetMetal, CSheetMetalParams>("artistic", "metal", {{"MetalColor", 0xB0B0B0}}),
        Case<CCartoon, CCartoonParams>("artistic", "cartoon"),

        Case<CLomo, CLomoParams>("looks", "toy camera"),
        Case<COrton, COrtonParams>("looks", "soft glow"),
        Case<CDiffuseGlow, CDiffuseGlowParams>("looks", "diffuse glow"),
        Case<CDramatic, CDramaticParams>("looks", "dramatic"),
        Case<CChildhood, CChildhoodParams>("looks", "childhood"),
        Case<CChildhood, CChildhoodParams>("looks", "old slide", {{"FilterType", 4}}),
        Case<COld, COldParams>("looks", "old"),
        Case<CGrunge, CGrungeParams>("looks", "grunge"),
        Case<CGloom, CGloomParams>("looks", "gloom"),

        Case<CVignette, CVignetteParams>("frames", "vignette", {{"ClearRadius", 500}}),
        Case<CVignette, CVignetteParams>("frames", "blurred vignette",
            {{"ClearRadius", 400}, {"dwOperation", 2}, {"Setting1", 40}, {"Round", 0}, {"Outline", 1}}),
        Case<CBorder, CBorderParams>("frames", "shadow", {{"BorderMode", 1}, {"EdgeBlur", 3}}),
        Case<CBorder, CBorderParams>("frames", "bevel",
            {{"BorderMode", 2}, {"Background", 0x4080C0}, {"BevelSize", 40}, {"DropShadowDistance", 0.5}}),
        Case<CBorder>(
            "frames", "torn on oak",
            +[](CBorderParams& p) {
                p.m_useTexture = p.m_useEdgeShape = true;
                p.m_pTextureDIB = FromQImage(QImage(BorderTexturesFolder() + QStringLiteral("/Oak.jpg")));
                p.m_pEdgeDIB = FromQImage(QImage(BorderEdgesFolder() + QStringLiteral("/Torn.png")));
                p.m_borderMode = BorderMode::DropShadow;
            }),
        Case<WatermarkRenderer>(
            "frames", "watermark",
            +[](CWatermarkParams& p) {
                p.m_pImage = FromQImage(MakeTestPicture(40, 30));
                p.m_originalRect = {0, 0, 300, 200};
                p.m_imageRect = {200, 120, 80, 60};
                p.m_opacity = 60;
            }),

        Case<CEraseCentre, CInpaintDParams>("repair", "smart erase"),
        Case<CBlurCentre, CVariableBlurParams>("repair", "variable blur"),
        Case<CDevelopRedEye>(
            "repair", "red eye",
            +[](CRedEyeParams& p) {
                p.m_centerPoints = {{0.3, 0.4}};
                p.m_sizes = {0.2};
                p.m_darkeningAmounts = {50};
            }),
        Case<CDenoiseDN, CDenoiseDNParams>("repair", "sensor noise", {{"LumaAmount", 0.5}, {"ColorAmount", 0.5}}),
        Case<CVignetteCorrection, CVignetteCorrectionParams>("repair", "lighter corners", {{"Strength", 60}}),
        Case<CTransform>(
            "repair", "transform",
            +[](CTransformParams& p) {
                p.m_matrix = QTransform(0.8, 0.2, -0.2, 0.8, 20, 0);
                p.m_transparentFill = false;
            }),

        Case<TextRenderer>(
            "text", "text",
            +[](CTextParams& p) {
                p.m_text = QStringLiteral("Wish you were here");
                p.m_originalRect = {0, 0, 300, 200};
                p.m_imageRect = {20, 20, 180, 120};
                p.m_applyBubbleText = p.m_applyDropShadow = true;
                p.m_bubbleColor = white;
                p.m_borderWidth = 2;
                p.m_angle = 300;
                p.m_shadowOpacity = 60;
                p.m_shadowBlur = p.m_shadowXOffset = 6;
            }),
    };
}

} // namespace orv
