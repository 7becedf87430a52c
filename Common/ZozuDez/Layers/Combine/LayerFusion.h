// What an HDR merge is made by. The functions run on workers, and answer nothing when they fail or are stopped.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"

#include <QString>

#include <vector>

namespace orv {

class CEditAction;

struct LayerFusion {
    using Images = std::vector<CDIBPtr>;
    using Align = std::function<Images(const Images&, const Progress&)>;
    using Blend = std::function<CDIBPtr(const Images&, const Progress&)>;

    // What is done to an HDR merge afterwards.
    struct ToneStyle {
        QString name;
        std::function<CDIBPtr(const CDIBPtr&, const Progress&)> apply;
        std::vector<std::shared_ptr<const CEditAction>> actions{}; // the same, for recordings
    };

    Align alignExposures;
    Blend blendExposures;
    std::vector<ToneStyle> toneStyles;
};

} // namespace orv
