// The part of SaveImageAs that works, when everything has been asked.
#pragma once

#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/ISaveDialogs.h"
#include "Common/RImage/SaveImageAs.h"

namespace orv {

// `source`: an image of the operation's own, or null when there are only pixels. Answers 0 or a PlugInError.
int WriteSavedPages(const SaveAsParams& params, Image* source, const ISaveDialogs::Report& report);

// All pages of a layered file; `first` has the flattened picture and the metadata.
int WriteLayeredPages(ImageSaver& saver, const DocumentState& document, PageToSave first, bool keepsDepth,
    const PlugInProgress& progress);

// What the colours of the saved page mean; empty: the usual ones.
[[nodiscard]] QByteArray ProfileOfSavedPage(const SaveAsParams& params, Image* source);

} // namespace orv
