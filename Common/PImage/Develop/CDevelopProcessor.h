// CDevelopProcessor: makes the developed picture, or a part or a preview of it, of a source and its settings.
//
//   source   reduced, rid of the lens's vignette and fringes, mended      Private/CSourceStage
//   surface  turned, bent and cropped in one move, and the masks alike    Private/CSurfaceStage
//   pass     tones and colours, pixel by pixel; red eyes                  Private/DevelopPass
//   detail   noise, blur, sharpening                                      Private/CDetailStage
//   finish   skin, haze, looks, grain                                     Private/CFinishingStage
//
// What a pixel needs to know of the far picture comes from small copies of the whole (Private/CSceneStage), so a part
// comes out as in the whole. With keepsStages each stage keeps its last result, and a slider renders again only what
// lies behind it: hold one processor for each view. One thread at a time uses a processor.
#pragma once

#include "Common/PImage/Develop/DevelopRenderSettings.h"
#include "Common/PImage/Develop/Settings/CDevelopParams.h"
#include "Common/PImage/Filters/CImageFilter.h"

namespace orv {

class CDevelopProcessor : public CImageFilter {
public:
    CDevelopProcessor();
    ~CDevelopProcessor() override;

    void SetRenderSettings(DevelopRenderSettings settings) { m_renderSettings = std::move(settings); }
    [[nodiscard]] const DevelopRenderSettings& GetRenderSettings() const { return m_renderSettings; }

    // As Apply, in the format of the render settings. The source may be a reduced one, as m_pixelScale tells. The
    // result must not be written to; it is empty when stopped, without memory, and for a rectangle outside. What is
    // see-through stays so, on white in a format without alpha.
    [[nodiscard]] CDIBPtr Render(const CDIBPtr& source, const CDevelopParams& params);
    [[nodiscard]] const DevelopStatistics& GetStatistics() const { return m_statistics; } // of the last that asked

    // Of the whole result at the settings' scale.
    [[nodiscard]] QSize GetOutputSize(const CDIBPtr& source, const CFilterParams& params) const override;
    [[nodiscard]] int GetNameID() const override { return 8134; }

    void ResetCaches(); // pictures are known by their identity: for whoever has changed one in place

protected:
    [[nodiscard]] CDIBPtr Run(const CDIBPtr& source, const CFilterParams& params) override;
    [[nodiscard]] bool HandlesAlpha(const CFilterParams& /*params*/) const override { return true; }

private:
    struct Stages;

    DevelopRenderSettings m_renderSettings;
    DevelopStatistics m_statistics;
    std::unique_ptr<Stages> m_pStages;
};

} // namespace orv
