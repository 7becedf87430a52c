// MergeSettings: gives a picture develop settings that come from somewhere else: from another picture, or a preset.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/PImage/Develop/Settings/DevelopGroupSelection.h"

struct GivenSettings {
    QString text;
    orv::DevelopGroupSelection groups = orv::DevelopGroupSelection::All(); // of those that the text holds
    bool areOwn = false;   // in the place of the text: each picture gets those that it has, and loses the work of Edit
    bool areOnTop = false; // they develop once more what the picture shows now
};

struct MergedSettings {
    QString text; // empty: nothing is left to develop
    bool isNew;   // else the picture has them already
};
// The picture's own settings with these in their place, fitted to its size and its lens. On a worker; errors are
// sentences for people.
[[nodiscard]] orv::Result<MergedSettings> MergeSettings(const DirEntryRefCountPtr& picture, const GivenSettings& given);
