// FilterLimits: where, and how strongly, a filter acts. A cheap value that any thread may use.
#pragma once

#include "Common/LayerEngine/CDIBAndCachedVersions.h"
#include "Common/ZozuDez/Session/Filtering/FilterRun.h"
#include "Common/ZozuDez/Session/IFilterCB.h"

#include <mutex>

namespace orv {

struct PixelTargetingMaskParams;

// Pixels of certain colours and tones. Empty: all.
struct PixelTargeting {
    std::function<CDIBPtr(const CDIBPtr& source)> makeMask; // any thread; of the source's size
    std::shared_ptr<const PixelTargetingMaskParams> params; // for the recording
};

// Up to a quarter of the diagonal.
[[nodiscard]] int FeatherRadius(QSize picture, int percent);

// A mask with soft edges, made when it is first asked for. A reduced one doesn't wait for the full one.
class CFeatheredMask {
public:
    CFeatheredMask(CDIBPtr mask, int radius)
        : m_mask(std::move(mask))
        , m_radius(radius)
    {
    }

    // Empty when it was stopped, and without memory.
    [[nodiscard]] CDIBPtr Get(QSize size, const Progress& progress = {});

private:
    const CDIBAndCachedVersions m_mask;
    const int m_radius;
    std::mutex m_lock;             // guards the one below
    std::array<CDIBPtr, 2> m_made; // the last reduced one, and the full one
};

struct FilterLimits {
    FilterOptions options;
    std::shared_ptr<CFeatheredMask> selection; // null: no limit
    PixelTargeting targeting;
    CDIBAndCachedVersions brush; // or gradient; empty: no limit

    // All limits in one mask of 8 bits, for the source of that call. Empty when there are none; nothing when it failed.
    [[nodiscard]] std::optional<CDIBPtr> BuildFilterMask(const CDIBPtr& source, const FilterRenderInfo& info) const;
};

} // namespace orv
