// CDisplayOptions: how pictures are put on the screen, how selections and masks lie over them, the backup reminder.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

namespace orv {

class CDisplayOptions : public COptionsTemplate {
public:
    using COptionsTemplate::COptionsTemplate;

    Option<bool> useGamma{this, "UseGamma", false};
    Option<double> gammaVal{this, "GammaVal", 1.0};
    Option<int> viewingResampleLevel{this, "ViewingResampleLevel", 0};
    Option<bool> useImageAnimation{this, "UseImageAnimation", true};
    Option<bool> useRAWEmbeddedPreview{this, "UseRAWEmbeddedPreview", true};

    // Smooth colours on a screen of 16 bits, as remote desktops have it: in View, in previews, in thumbnails.
    Option<bool> dither16{this, "Dither16", true};
    Option<bool> dither16Preview{this, "Dither16PV", true};
    Option<bool> dither16Thumbnails{this, "Dither16TN", true};

    Option<ColorRef> selectionOverlayColor{this, "SelectionOverlayColor", ColorRef{255}};
    Option<ColorRef> maskOverlayColor{this, "MaskOverlayColor", ColorRef{255}};
    Option<int> selectionOverlayType{this, "SelectionOverlayType", 0};
    Option<int> maskOverlayType{this, "MaskOverlayType", 2};
    Option<int> selectionOverlayAlpha{this, "SelectionOverlayAlpha", 75};
    Option<int> maskOverlayAlpha{this, "MaskOverlayAlpha", 75};

    Option<bool> showBackupReminder{this, "ShowBackupReminder", true};
    Option<int> backupTimeInterval{this, "BackupTimeInterval", 2};
};

} // namespace orv
