// CSourceStage: what is done to a picture before its pixels are moved, and the masks that are made from it.
#pragma once

#include "Common/PImage/Develop/Private/DevelopJob.h"

namespace orv {

using TargetingMasks = std::array<CDIBPtr, 48>; // by the entries' places; of any size

class CSourceStage {
public:
    [[nodiscard]] CDIBPtr Prepare(const DevelopJob& job, const CDIBPtr& source); // 64 bits, of the job's size
    [[nodiscard]] TargetingMasks GetTargetingMasks(const DevelopJob& job, const CDIBPtr& prepared);

private:
    struct Repaired {
        CDIBPtr source;
        QStringList strokes;
        CDIBPtr result;
    };
    [[nodiscard]] CDIBPtr Repair(const DevelopJob& job, const CDIBPtr& source);

    using Raw = std::shared_ptr<const RAWRenderSettings>;
    CMemo<CDIBPtr, CDIBPtr, QSize> m_reduced;
    CMemo<CDIBPtr, CDIBPtr, CDevelopVignetteParams, Raw> m_even;
    CMemo<CDIBPtr, CDIBPtr, int, int, int, float> m_defringed;
    std::array<Repaired, 2> m_repaired; // with all strokes, and without the last one, which may still be growing
    CMemo<CDIBPtr, CDIBPtr, Raw> m_base;
    std::array<CMemo<CDIBPtr, CDIBPtr, PixelTargetingMaskParams>, 48> m_targeting;
};

// Changes the picture, of 64 bits. A stroke that can't be read or lies outside does nothing.
void ApplyRepairStroke(CDIB& picture, QStringView stroke, const RAWRenderSettings* raw);

} // namespace orv
