// The kinds of adjustment layer: their values, in the units of their sliders, and the values of a new layer.
//
// A new kind takes a number in AdjustmentType, a record here, its two functions in ToneKinds.cpp, ColourKinds.cpp or
// DetailKinds.cpp, and a row in CAdjustmentLayerFactory.cpp.
#pragma once

#include "Common/PImage/Adjustments/CAdjustmentLayerSettings.h"

#include <array>

namespace orv {

class CColourCube;

// Files have these numbers: blue comes before green.
enum AdjustmentChannel : int32_t { ChannelRed = 0, ChannelBlue = 1, ChannelGreen = 2, ChannelRGB = 3 };

// Light

struct CAdjustmentLayerExposureSettings : CAdjustmentKind<CAdjustmentLayerExposureSettings, AdjustmentType::Exposure> {
    int m_brightness = 0, m_contrast = 0; // -100 to 100; brightness 50 is one stop

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerLevelsSettings : CAdjustmentKind<CAdjustmentLayerLevelsSettings, AdjustmentType::Levels> {
    struct Points {
        int black = 0, white = 255;
        float gamma = 1;
    };
    std::array<Points, 4> m_points; // by AdjustmentChannel
    int m_currentChannel = ChannelRGB;

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

// The tables are what is drawn. The nodes (by AdjustmentChannel, in the unit square, y downwards) are only kept for the
// settings window, which makes the tables from them.
struct CAdjustmentLayerCurvesSettings : CAdjustmentKind<CAdjustmentLayerCurvesSettings, AdjustmentType::Curves> {
    using Table = std::array<float, 256>;
    [[nodiscard]] static Table IdentityTable();

    std::array<Table, 3> m_tables{IdentityTable(), IdentityTable(), IdentityTable()}; // by AdjustmentChannel; 0 to 1
    std::array<std::vector<QPointF>, 4> m_nodes{
        {{{0, 1}, {1, 0}}, {{0, 1}, {1, 0}}, {{0, 1}, {1, 0}}, {{0, 1}, {1, 0}}}};
    int m_currentChannel = ChannelRGB, m_showHistogram = 1;

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
    void ReadParameters(const CEITCCXMLParser& command) override;
};

struct CAdjustmentLayerLCESettings : CAdjustmentKind<CAdjustmentLayerLCESettings, AdjustmentType::LCE> {
    float m_brightening = 0.25F, m_darkening = 0; // 0 to 1
    std::array<float, 5> m_equalizerValues{};     // stored, without effect

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerVignetteSettings : CAdjustmentKind<CAdjustmentLayerVignetteSettings, AdjustmentType::Vignette> {
    int m_strength = 50, m_distance = 50, m_shape = 50;

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerPosterizeSettings
    : CAdjustmentKind<CAdjustmentLayerPosterizeSettings, AdjustmentType::Posterize> {
    int m_levels = 4;

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerThresholdSettings
    : CAdjustmentKind<CAdjustmentLayerThresholdSettings, AdjustmentType::Threshold> {
    int m_threshold = 50; // per cent

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerInvertSettings : CAdjustmentKind<CAdjustmentLayerInvertSettings, AdjustmentType::Invert> {
    int m_levels = 4; // stored, without effect

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerLowLightSettings : CAdjustmentKind<CAdjustmentLayerLowLightSettings, AdjustmentType::LowLight> {
    std::array<float, 3> m_scotopicWhite{100, 0, -50}; // L*, a*, b*
    std::vector<QPointF> m_nodes{{0, 0.5}, {0.15, 0.5}, {0.4, 0.5}, {0.6, 0.5}, {0.8, 0.5}, {1, 0.5}};
    std::array<float, 256> m_curve{}; // by lightness: 0 is night, 1 day. The settings window makes it from the nodes.

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

// Colour

struct CAdjustmentLayerWhiteBalanceSettings
    : CAdjustmentKind<CAdjustmentLayerWhiteBalanceSettings, AdjustmentType::WhiteBalance> {
    float m_temperatureOffset = 0, m_tintOffset = 0; // -1 to 1

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerSaturationSettings
    : CAdjustmentKind<CAdjustmentLayerSaturationSettings, AdjustmentType::Saturation> {
    int m_saturation = 50; // 0 is grey, 100 unchanged

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerHSLSettings : CAdjustmentKind<CAdjustmentLayerHSLSettings, AdjustmentType::HSL> {
    int m_hue = 0, m_saturation = 0, m_lightness = 0; // -100 to 100

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerColorBalanceSettings
    : CAdjustmentKind<CAdjustmentLayerColorBalanceSettings, AdjustmentType::ColorBalance> {
    int m_hue = 0, m_saturation = 0, m_lightness = 0; // -100 to 100

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerVibranceSettings : CAdjustmentKind<CAdjustmentLayerVibranceSettings, AdjustmentType::Vibrance> {
    int m_hue = 0, m_saturation = 0, m_lightness = 0, m_vibrance = 0; // -100 to 100

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerAdvancedColorSettings
    : CAdjustmentKind<CAdjustmentLayerAdvancedColorSettings, AdjustmentType::AdvancedColor> {
    std::array<int32_t, 8> m_hue{}, m_saturation{}, m_lightness{}; // from red round to pink; -100 to 100
    int m_vibrance = 0;
    int m_activeChannel = 0; // the band that the settings window shows

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerRGBSettings : CAdjustmentKind<CAdjustmentLayerRGBSettings, AdjustmentType::RGB> {
    int m_red = 0, m_green = 0, m_blue = 0; // -100 to 100

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerBlackAndWhiteSettings
    : CAdjustmentKind<CAdjustmentLayerBlackAndWhiteSettings, AdjustmentType::BlackAndWhite> {
    int m_red = 30, m_green = 59, m_blue = 11, m_brightness = 0; // per cent

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerAddSolidColorSettings
    : CAdjustmentKind<CAdjustmentLayerAddSolidColorSettings, AdjustmentType::AddSolidColor> {
    int m_red = 200, m_green = 200, m_blue = 0;
    int m_density = 30; // per cent

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerGradientMapSettings
    : CAdjustmentKind<CAdjustmentLayerGradientMapSettings, AdjustmentType::GradientMap> {
    int m_red = 0, m_green = 0, m_blue = 255;            // what black becomes
    int m_redEnd = 255, m_greenEnd = 124, m_blueEnd = 0; // and white

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerSplitToneSettings
    : CAdjustmentKind<CAdjustmentLayerSplitToneSettings, AdjustmentType::SplitTone> {
    int m_shadowsHue = 0, m_shadowsSaturation = 0; // degrees; per cent
    int m_highlightsHue = 0, m_highlightsSaturation = 0;
    int m_balance = 0; // -50 to 50

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerPhotoEffectSettings
    : CAdjustmentKind<CAdjustmentLayerPhotoEffectSettings, AdjustmentType::PhotoEffect> {
    int m_effectIndex = 0; // in CPhotoEffectResourceSource; files have its name

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
    void ReadParameters(const CEITCCXMLParser& command) override;
    void WriteValues(CXMLNode& element) const override;
    bool ReadValues(const CXMLNode& element) override;
};

struct CAdjustmentLayerColorLUTSettings : CAdjustmentKind<CAdjustmentLayerColorLUTSettings, AdjustmentType::ColorLUT> {
    QString m_title, m_filePath;                // only shown: the table itself travels in the document
    std::shared_ptr<const CColourCube> m_table; // null: none is loaded
    std::array<int32_t, 2> m_otherExtents{};    // of green and blue as the file gave them; without effect

    void SetTable(std::shared_ptr<const CColourCube> table);

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
    bool IsEqual(const CAdjustmentLayerSettings& other) const override;
    void WriteValues(CXMLNode& element) const override;
    bool ReadValues(const CXMLNode& element) override;
};

// Detail

struct CAdjustmentLayerSharpenSettings : CAdjustmentKind<CAdjustmentLayerSharpenSettings, AdjustmentType::Sharpen> {
    int m_strength = 70, m_radius = 3, m_threshold = 1, m_detail = 50; // the radius in pixels, the rest per cent

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerClaritySettings : CAdjustmentKind<CAdjustmentLayerClaritySettings, AdjustmentType::Clarity> {
    int m_clarity = 0, m_orton = 0, m_softLight = 0, m_tonalWidth = 50;
    int m_enhancedEdgeProcessing = 1, m_radius = 30;

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerDehazeSettings : CAdjustmentKind<CAdjustmentLayerDehazeSettings, AdjustmentType::Dehaze> {
    float m_amount = 0.25F; // 0 to 1

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerSkinTuneSettings : CAdjustmentKind<CAdjustmentLayerSkinTuneSettings, AdjustmentType::SkinTune> {
    float m_smoothing = 0.25F, m_glow = 0, m_radius = 0.5F; // 0 to 1

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerDenoiseSettings : CAdjustmentKind<CAdjustmentLayerDenoiseSettings, AdjustmentType::Denoise> {
    float m_lumaAmount = 0.2F, m_lumaStrength = 1, m_colorAmount = 0.5F; // 0 to 1
    float m_tonalRange = 0.5F, m_tonalFrequency = 0.5F;
    int m_method = 2; // a CD2DEffectDenoise::Method

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
    void ReadParameters(const CEITCCXMLParser& command) override;
    bool ReadValues(const CXMLNode& element) override;
};

struct CAdjustmentLayerBlurSettings : CAdjustmentKind<CAdjustmentLayerBlurSettings, AdjustmentType::Blur> {
    enum BlurType : int32_t { Gaussian, Directional };

    int m_radius = 20, m_angle = 0; // pixels; degrees
    int m_blurType = Gaussian;

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

struct CAdjustmentLayerDirectionalBlurSettings
    : CAdjustmentKind<CAdjustmentLayerDirectionalBlurSettings, AdjustmentType::DirectionalBlur> {
    int m_strength = 40, m_angle = 0; // pixels; degrees

    Fields ListFields() override;
    std::shared_ptr<CPixelEffect> MakeEffect(const CAdjustmentRenderParams& params) const override;
};

} // namespace orv
