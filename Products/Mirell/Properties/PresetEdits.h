// What a metadata preset changes. Its placeholders and "*" mean each picture's own values.
#pragma once

#include "Products/Mirell/MetadataPresets/CMetadataPreset.h"
#include "Products/Mirell/Properties/FieldEdit.h"

class CDataManager;

[[nodiscard]] std::vector<FieldEdit> MakePresetEdits(const CMetadataPreset& preset, const CDataManager& dataManager);
