#include "Products/Mirell/SubModes/CViewerFeature.h"

#include "Products/Mirell/Shell/Modes.h"

namespace {

std::vector<ViewerFeatureInfo>& Features()
{
    static std::vector<ViewerFeatureInfo> features;
    return features;
}

} // namespace

void AddViewerFeature(ViewerFeatureInfo feature)
{
    if (std::ranges::count(Features(), feature.type, &ViewerFeatureInfo::type))
        return;
    if (feature.isSubMode && feature.subModes.front() != AppMode::View)
        AddMode({.mode = feature.subModes.front()});
    Features().insert(feature.isSubMode ? Features().begin() : Features().end(), std::move(feature));
}

const std::vector<ViewerFeatureInfo>& GetViewerFeatures()
{
    return Features();
}
