// FilterPageInfo: what a sheet and its dialog need to know of a page.
#pragma once

#include "Common/ZozuDez/Session/Filtering/IEditFilter.h"

namespace orv {

struct FilterPageInfo {
    int number = 0;   // the variant by which it is opened; the tabs of one sheet may share it
    const char* name; // unique and never changed: its presets are kept under it
    QString title;
    FilterTraits traits{.filtersArchive = true, .hasChannels = true};
    QString tab = {}; // its caption among the others of its sheet, where that isn't the title
    bool usesPresets = true;
    bool startsAfresh = false; // the last values belong to the last picture: they are offered, not set
    bool hasWarning = false;   // it can mark what burns out and drowns
    bool needsColour = false;
    bool isOffered = true; // else it is only there for recorded actions
};

} // namespace orv
