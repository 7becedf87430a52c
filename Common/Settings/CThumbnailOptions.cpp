#include "Common/Settings/CThumbnailOptions.h"

namespace orv {

namespace {

constexpr int s_smallWidth = 80;

} // namespace

bool CThumbnailOptions::AnyStatusOverlayShown() const
{
    return showMetadataOverlay || showCategoryOverlay || showCollectionOverlay || showAudioOverlay
        || showAutoRotateOverlay || showDevelopedOverlay || showEditedOverlay || showGeotaggedOverlay
        || showTaggedOverlay;
}

bool CThumbnailOptions::AnyOverlayShown() const
{
    return AnyStatusOverlayShown() || showRatingsOverlay || showIconOverlay || showOfflineOverlay || showExcludedOverlay
        || showShortcutOverlay || showLabelOverlay || showSnapshots;
}

QSize CThumbnailOptions::GetThumbCellSize(Cell cell) const
{
    return ComputeThumbCellSize(cell == Cell::Small ? s_smallWidth : thumbWidth.Get(), ThumbAspect());
}

QSize ComputeThumbCellSize(int width, float aspect)
{
    if (aspect > 1)
        return {static_cast<int>((2.0 - static_cast<double>(aspect)) * width), width};
    return {width, static_cast<int>(static_cast<float>(width) * aspect)};
}

} // namespace orv
