// The pass that gives a picture its tones and colours: which steps there are, and in what order.
#pragma once

#include "Common/PImage/Colour/CAdvancedColorProcessor.h"
#include "Common/PImage/Develop/Private/CRowSteps.h"
#include "Common/PImage/Develop/Raw/RAWRenderSettings.h"
#include "Common/PImage/Filters/Tone/CLevelClipping.h"
#include "Common/PImage/Filters/Tone/LocalLevels.h"

#include <QRectF>

namespace orv {

// What one brush or gradient does to colours. Where no other one reaches, that is looked up.
class CLocalColours {
public:
    struct Values {
        explicit Values(const CSelectiveAdjustmentSettings& entry);

        int saturation, vibrance;
        std::array<std::array<int, 8>, 4> bands;
        bool operator==(const Values&) const = default;
    };
    CLocalColours(const CAdvancedColorProcessor& processor, const Values& values);

    // To a run that has had the global colours.
    void Apply(PixelRun& run, const RunColours& before, const uint8_t* weights) const;

    float saturation, vibrance;
    CAdvancedColorProcessor::BandTables bands;

private:
    [[nodiscard]] CColourCube MakeCube(const CAdvancedColorProcessor& processor, float weight) const;

    CColourCube m_half, m_full;
};
[[nodiscard]] bool ChangesColours(const CSelectiveAdjustmentSettings& entry);

// What steps need beside the pixels. One that lacks its part is left out.
struct PassContext {
    const CDevelopParams& params;
    const RAWRenderSettings* raw = nullptr;
    float scale = 1; // of the surface to the picture for which the settings are meant
    std::shared_ptr<const CAdvancedColorProcessor> colours = {};
    std::vector<std::pair<size_t, std::shared_ptr<const CLocalColours>>> localColours = {}; // by their places
    // Of the whole picture, at any size:
    LocalLevels levels = {};
    LightCurve brightening = {}, darkening = {};
    CDIBPtr blurred = {};     // at PassStage::Curves
    QRectF frame{0, 0, 1, 1}; // what the vignette surrounds
    CDIBPtr fringes = {};     // the edges of the surface's own area
};

// What is done after each. Pictures that are no RAW files have nothing in the first two.
enum class PassStage {
    Source,
    WorkingSpace, // exposed, balanced, and in the working space
    CameraCurve,
    Colours,
    Curves,
    Output, // with clarity, soft focus and vignette, and in the output's space
};

[[nodiscard]] CRowSteps MakePass(
    const PassContext& context, PassStage from = PassStage::Source, PassStage to = PassStage::Output);

// Nothing when the settings leave colours alone.
[[nodiscard]] std::optional<CAdvancedColorProcessorParams> GetColourParams(const CDevelopParams& params, bool isRaw);
[[nodiscard]] bool NeedsBlurredCopy(const CDevelopParams& params);

// The steps, for MakePass.
[[nodiscard]] CLocalAmount TuningAmount(const CDevelopParams& params, LocalAdjustment kind);
void AddCameraSteps(CRowSteps& steps, const PassContext& context);
void AddWorkingEncoding(CRowSteps& steps, const PassContext& context);
void AddOutputConversion(CRowSteps& steps, const PassContext& context);
void AddExposure(CRowSteps& steps, const CDevelopParams& params);
void AddToneEqualizer(CRowSteps& steps, const PassContext& context);
void AddResponseGains(CRowSteps& steps, const PassContext& context);
void AddContrast(CRowSteps& steps, const CDevelopParams& params);
void AddFillLight(CRowSteps& steps, const CDevelopParams& params);
[[nodiscard]] CRowSteps::Step MakeFillLight(const CLocalAmount& amount, size_t planes);
void AddCurveSet(CRowSteps& steps, const DevelopCurveSet& curves, bool withGammas);
void AddToneCurves(CRowSteps& steps, const CDevelopParams& params);
void AddWhiteBalance(CRowSteps& steps, const CDevelopParams& params, bool isRaw);
void AddDefringe(CRowSteps& steps, const PassContext& context);
void AddAdvancedColour(CRowSteps& steps, const PassContext& context);
void AddOverlayColour(CRowSteps& steps, const CDevelopParams& params);
void AddCrossProcess(CRowSteps& steps, const CDevelopParams& params);
void AddSplitTone(CRowSteps& steps, const CDevelopParams& params);
void AddClarityAndSoftFocus(CRowSteps& steps, const PassContext& context);
void AddPostCropVignette(CRowSteps& steps, const PassContext& context);

// Calls `change` with the place of each pixel in the run, and its red, green and blue to be changed.
template<typename Change>
[[gnu::always_inline]] inline void ForEachPixel(PixelRun& run, const Change& change)
{
    for (size_t i = 0, count = size_t(run.count); i < count; ++i)
        change(i, run.planes[0][i], run.planes[1][i], run.planes[2][i]);
}

} // namespace orv
