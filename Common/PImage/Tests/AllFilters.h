// Every filter, with settings that do something: the tests that hold for all of them go through this list.
#pragma once

#include "Common/PImage/Filters/Artistic/CAntialiasAroundCircle.h"
#include "Common/PImage/Filters/Artistic/CCrosshatch.h"
#include "Common/PImage/Filters/Artistic/COilPaint.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Colour/CChannelMap.h"
#include "Common/PImage/Filters/Colour/CChannelMixer.h"
#include "Common/PImage/Filters/Colour/CGamma.h"
#include "Common/PImage/Filters/Colour/CHSL.h"
#include "Common/PImage/Filters/Colour/CPosterize.h"
#include "Common/PImage/Filters/Colour/CRGB.h"
#include "Common/PImage/Filters/Colour/CSolarize.h"
#include "Common/PImage/Filters/Colour/CSplitTone.h"
#include "Common/PImage/Filters/Distortion/CBulge.h"
#include "Common/PImage/Filters/Distortion/CDistortionCorrection.h"
#include "Common/PImage/Filters/Distortion/CPerspectiveCorrection.h"
#include "Common/PImage/Filters/Distortion/CRadialWaves.h"
#include "Common/PImage/Filters/Distortion/CShear.h"
#include "Common/PImage/Filters/Edges/CConvolve.h"
#include "Common/PImage/Filters/Edges/CEdgeDetect.h"
#include "Common/PImage/Filters/Edges/CSobel.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Filters/Geometry/CResample.h"
#include "Common/PImage/Filters/Noise/CAddNoise.h"
#include "Common/PImage/Filters/Noise/CHybridNoiseRemoval.h"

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
            "neighbours", "oil", +[](COilPaintParams& p) { p.m_brushWidth = 9; }),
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
    };
}

} // namespace orv
