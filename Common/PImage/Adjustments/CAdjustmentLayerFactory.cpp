#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"

#include "Common/PImage/Adjustments/AdjustmentKinds.h"
#include "Common/Utils/CXMLParser.h"
#include "Common/Utils/ResourceLibrary.h"

namespace orv {

namespace {

using enum AdjustmentKindInfo::DepthBelow;

template<typename Kind>
constexpr AdjustmentKindInfo Row(
    QStringView element, int nameText, AdjustmentKindInfo::DepthBelow depthBelow = Passes, int version = 1)
{
    const auto create = []() -> std::shared_ptr<CAdjustmentLayerSettings> { return std::make_shared<Kind>(); };
    return {Kind::Type, create, element, nameText, depthBelow, version};
}

constexpr AdjustmentKindInfo AllKinds[] = {
    Row<CAdjustmentLayerExposureSettings>(u"AdjustmentLayerExposure", TextId(8234, "Exposure")),
    Row<CAdjustmentLayerBlurSettings>(u"AdjustmentLayerBlur", TextId(8224, "Blur"), Hidden),
    Row<CAdjustmentLayerSaturationSettings>(u"AdjustmentLayerSaturation", TextId(8165, "Saturation")),
    Row<CAdjustmentLayerPosterizeSettings>(u"AdjustmentLayerPosterize", TextId(8158, "Posterise"), Hidden),
    Row<CAdjustmentLayerCurvesSettings>(u"AdjustmentLayerCurves", TextId(8145, "Curves"), Needed),
    Row<CAdjustmentLayerInvertSettings>(u"AdjustmentLayerInvert", TextId(8179, "Negative"), Needed),
    Row<CAdjustmentLayerDirectionalBlurSettings>(
        u"AdjustmentLayerDirectionalBlur", TextId(8225, "Directional blur"), Hidden),
    Row<CAdjustmentLayerAddSolidColorSettings>(u"AdjustmentLayerAddSolidColor", TextId(8226, "Add colour"), Hidden),
    Row<CAdjustmentLayerBlackAndWhiteSettings>(u"AdjustmentLayerBlackAndWhite", TextId(8227, "Black and white")),
    Row<CAdjustmentLayerThresholdSettings>(u"AdjustmentLayerThreshold", TextId(8170, "Threshold"), Hidden),
    Row<CAdjustmentLayerHSLSettings>(u"AdjustmentLayerHSL", TextId(8153, "Hue, saturation and lightness")),
    Row<CAdjustmentLayerRGBSettings>(u"AdjustmentLayerRGB", TextId(8163, "RGB")),
    Row<CAdjustmentLayerClaritySettings>(u"AdjustmentLayerClarity", TextId(8237, "Clarity")),
    Row<CAdjustmentLayerLevelsSettings>(u"AdjustmentLayerLevels", TextId(8229, "Levels"), NeededAndHidden),
    Row<CAdjustmentLayerVignetteSettings>(u"AdjustmentLayerVignette", TextId(8230, "Vignette")),
    Row<CAdjustmentLayerSharpenSettings>(u"AdjustmentLayerSharpen", TextId(8231, "Sharpen")),
    Row<CAdjustmentLayerColorBalanceSettings>(u"AdjustmentLayerColorBalance", TextId(8232, "Colour balance")),
    Row<CAdjustmentLayerVibranceSettings>(u"AdjustmentLayerVibrance", TextId(8233, "Vibrance")),
    Row<CAdjustmentLayerAdvancedColorSettings>(u"AdjustmentLayerAdvancedColor", TextId(8239, "Advanced colour")),
    Row<CAdjustmentLayerLCESettings>(u"AdjustmentLayerLCE", TextId(8235, "Light equaliser")),
    Row<CAdjustmentLayerGradientMapSettings>(u"AdjustmentLayerGradientMap", TextId(8236, "Gradient map")),
    Row<CAdjustmentLayerSkinTuneSettings>(u"AdjustmentLayerSkinTune", TextId(8238, "Skin tune")),
    Row<CAdjustmentLayerPhotoEffectSettings>(u"AdjustmentLayerPhotoEffect", TextId(8240, "Photo effect")),
    Row<CAdjustmentLayerWhiteBalanceSettings>(u"AdjustmentLayerWhiteBalance", TextId(8243, "White balance")),
    Row<CAdjustmentLayerDehazeSettings>(u"AdjustmentLayerDehaze", TextId(8244, "Dehaze")),
    Row<CAdjustmentLayerDenoiseSettings>(u"AdjustmentLayerDenoise", TextId(8245, "Noise reduction"), Passes, 2),
    Row<CAdjustmentLayerLowLightSettings>(u"AdjustmentLayerLowLight", TextId(8246, "Low light"), Needed),
    Row<CAdjustmentLayerSplitToneSettings>(u"AdjustmentLayerSplitTone", TextId(8200, "Split tone")),
    Row<CAdjustmentLayerColorLUTSettings>(u"AdjustmentLayerColorLUT", TextId(8890, "Colour LUT")),
};

} // namespace

std::span<const AdjustmentKindInfo> CAdjustmentLayerFactory::Kinds()
{
    return AllKinds;
}

const AdjustmentKindInfo* CAdjustmentLayerFactory::Find(AdjustmentType type)
{
    const auto* kind = std::ranges::find(AllKinds, type, &AdjustmentKindInfo::type);
    return kind == std::end(AllKinds) ? nullptr : kind;
}

std::shared_ptr<CAdjustmentLayerSettings> CAdjustmentLayerFactory::CreateByType(AdjustmentType type)
{
    const AdjustmentKindInfo* kind = Find(type);
    return kind ? kind->create() : nullptr;
}

std::shared_ptr<CAdjustmentLayerSettings> CAdjustmentLayerFactory::CreateByName(QStringView element)
{
    const auto* kind = std::ranges::find(AllKinds, element, &AdjustmentKindInfo::element);
    return kind == std::end(AllKinds) ? nullptr : kind->create();
}

std::shared_ptr<CAdjustmentLayerSettings> CAdjustmentLayerFactory::CreateFromXML(const CXMLNode& element)
{
    const auto settings = CreateByName(element.Name());
    return settings && settings->ReadXML(&element) ? settings : nullptr;
}

} // namespace orv
