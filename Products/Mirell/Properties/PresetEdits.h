// What a metadata preset changes. Its placeholders and "*" mean each picture's own values.
#pragma once

#include "Products/Mirell/MetadataPresets/CMetadataPreset.h"
#include "Products/Mirell/Properties/FieldEdit.h"

class CDataManager;

[[nodiscard]] std::vector<FieldEdit> MakePresetEdits(const CMetadataPreset& preset, const CDataManager& dataManager);
// For pictures that get it unseen: with the fields that say the same, but for the time at which each was taken.
[[nodiscard]] std::vector<FieldEdit> MakeWholePresetEdits(
    const CMetadataPreset& preset, const CDataManager& dataManager);
