// FilterJob: a filter with all that surrounds it. Preview, applying and replaying all go through here, on any thread,
// so the result is what was seen.
#pragma once

#include "Common/ZozuDez/Session/Filtering/FilterLimits.h"
#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"
#include "Common/ZozuDez/Undo/EditState.h"

namespace orv {

struct FilterJob {
    FilterRun run;
    FilterTraits traits;
    FilterLimits limits;
    std::optional<NewLayerResult> newLayer; // the filter gets a clear layer above the selected one
    QString archiveFolder;

    // The pixels that it is for, and which they are. Empty when there are none.
    [[nodiscard]] CDIBAndCachedVersions GetSource(const EditState& state) const;
    [[nodiscard]] FilterRenderInfo::Subject GetSubject(const EditState& state) const;

    // The two halves, for previews: what limits the filter can change without running it again.
    // Both are empty when they failed or were stopped.
    [[nodiscard]] CDIBPtr Render(const CDIBPtr& source, const FilterRenderInfo& info) const;
    [[nodiscard]] CDIBPtr Blend(const CDIBPtr& source, const CDIBPtr& rendered, const FilterRenderInfo& info) const;

    // The state may be a reduced copy: `info` tells the real size, the progress, and whether it is a preview.
    // After a failure the state means nothing.
    [[nodiscard]] bool Apply(EditState& state, FilterRenderInfo info) const;
};

} // namespace orv
