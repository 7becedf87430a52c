// CSceneStage: what a rendering knows about the whole picture. It is learnt from small copies, so that it costs little
// and is the same for a part, a preview and the export.
#pragma once

#include "Common/PImage/Develop/Private/CSurfaceStage.h"
#include "Common/PImage/Develop/Private/DevelopPass.h"

namespace orv {

struct DevelopScene {
    PassContext context;
    DevelopGroups tuning;  // the settings, without those that the pass doesn't read
    DevelopSurface sample; // some pixels from all over
    LocalLevels levels = {};
    std::shared_ptr<const LevelStatistics> lighting = {};
};

class CSceneStage {
public:
    [[nodiscard]] DevelopScene Learn(const DevelopJob& job, const CDevelopGeometryMapper& mapper,
        const CDIBPtr& prepared, const TargetingMasks& targeting);
    [[nodiscard]] CDIBPtr GetDevelopedSample(const DevelopJob& job, const DevelopScene& scene); // after the pass

private:
    using Raw = std::shared_ptr<const RAWRenderSettings>;
    using Colours = std::shared_ptr<const CAdvancedColorProcessor>;
    using Lighting = std::shared_ptr<const LevelStatistics>;

    struct Overview {
        LocalLevels levels;
        DevelopSurface pixels; // some of those that they were made from, undeveloped
    };
    [[nodiscard]] Overview GetOverview(
        const DevelopJob& job, const CDevelopGeometryMapper& mapper, const CDIBPtr& prepared);
    [[nodiscard]] Lighting GetLighting(const DevelopJob& job, const Overview& overview);

    CSurfaceStage m_sample;
    CMemo<Colours, CAdvancedColorProcessorParams> m_colours;
    std::array<CMemo<std::shared_ptr<const CLocalColours>, Colours, CLocalColours::Values>, 48> m_localColours;
    CMemo<CDIBPtr, CDIBPtr, QSize> m_reduced;
    CMemo<Overview, CDIBPtr, DevelopGeometry, Raw, int> m_overview;
    CMemo<Lighting, CDIBPtr, DevelopGroups> m_lighting;
    CMemo<std::array<LightCurve, 2>, CDevelopLightingParams, Lighting> m_curves;
    CMemo<CDIBPtr, DevelopSurface, DevelopGroups, Raw> m_blurred, m_developed;
};

} // namespace orv
