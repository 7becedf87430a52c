// What a metadata preset changes in one picture: its placeholders mean that picture's own values.
#pragma once

#include "Products/Mirell/MetadataPresets/CMetadataPreset.h"
#include "Products/Mirell/Properties/FieldEdit.h"

// `index`: of the picture among those that get the preset. May read the file: on a worker.
[[nodiscard]] std::vector<FieldEdit> MakePresetEdits(const CMetadataPreset& preset, const IDirEntry& entry, int index);
