// CThumbnailOptions: how thumbnails are drawn in the file lists, and which small signs stand on them.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

#include <QSize>

namespace orv {

class CThumbnailOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<int> thumbSpacingX{this, "ThumbSpacingX", 1};
    Option<int> thumbSpacingY{this, "ThumbSpacingY", 1};
    Option<int> showThumbStyle{this, "ShowThumbStyle", 0};
    Option<bool> showLabels{this, "ShowLabels", true}; // file names
    Option<bool> showThumbOnFolder{this, "ShowThumbOnFolder", true};
    Option<bool> showThumbBackground{this, "ShowThumbBackground", false};
    Option<bool> showDropShadow{this, "ShowDropShadow", false};
    Option<bool> thumbHighQualityScaling{this, "ThumbHighQualityScaling", false};
    Option<int> thumbWidth{this, "ThumbWidth", 130};
    Option<int> thumbAspectThousandths{this, "ThumbAspect", 750}; // height to width; see ThumbAspect()
    Option<int> maxDisplayThumbSize{this, "MaxDisplayThumbSize", 320, OnReset::Keep};
    Option<bool> storeMaxThumbSize{this, "StoreMaxThumbSize", true};

    // Signs on thumbnails
    Option<bool> showMetadataOverlay{this, "ShowMetadataOverlay", true};
    Option<bool> showCategoryOverlay{this, "ShowCategoryOverlay", true};
    Option<bool> showCollectionOverlay{this, "ShowCollectionOverlay", true};
    Option<bool> showAudioOverlay{this, "ShowAudioOverlay", true};
    Option<bool> showRatingsOverlay{this, "ShowRatingsOverlay", true, OnReset::Keep};
    Option<bool> showIconOverlay{this, "ShowIconOverlay", true};
    Option<bool> showShortcutOverlay{this, "ShowShortcutOverlay", true};
    Option<bool> showOfflineOverlay{this, "ShowOfflineOverlay", true};
    Option<bool> showExcludedOverlay{this, "ShowExcludedOverlay", true};
    Option<bool> showTaggedOverlay{this, "ShowTaggedOverlay", true};
    Option<bool> showAutoRotateOverlay{this, "ShowAutoRotateOverlay", true};
    Option<bool> showDevelopedOverlay{this, "ShowDevelopedOverlay", true};
    Option<bool> showEditedOverlay{this, "ShowEditedOverlay", true};
    Option<bool> showGeotaggedOverlay{this, "ShowGeotaggedOverlay", true};
    Option<bool> showSnapshots{this, "ShowSnapshots", true};
    Option<bool> showLabelOverlay{this, "ShowLabelOverlay", true};
    Option<bool> showUnsetOverlay{this, "ShowUnsetOverlay", true};
    Option<int> overlayIconMode{this, "OverlayIconMode", 1};
    Option<int> overlayIconModeSaved{this, "OverlayIconModeSaved", 1}; // the mode to return to
    Option<int> overlayIconPreset{this, "OverlayIconPreset", 0};

    [[nodiscard]] float ThumbAspect() const { return static_cast<float>(thumbAspectThousandths) / 1000; }
    [[nodiscard]] bool AnyOverlayShown() const;
    [[nodiscard]] bool AnyStatusOverlayShown() const;

    enum class Cell { Chosen, Small };
    [[nodiscard]] QSize GetThumbCellSize(Cell cell = Cell::Chosen) const;
};

// Above 1 the cell is higher than wide.
[[nodiscard]] QSize ComputeThumbCellSize(int width, float aspect);

} // namespace orv
