// The way between the faces of the catalog and those that files name.
#pragma once

#include "Common/Faces/FaceData.h"
#include "Common/Metadata/CRegions.h"

#include <optional>

class CFaceDataManager;
class CPersonDataManager;

// Ours, else those of other programs; only of one kind on request. Nothing when the file has none.
[[nodiscard]] std::optional<CRegions> ReadFaceRegions(
    const DirEntryRefCountPtr& entry, std::optional<CRegions::Kind> kind = {});

// The faces of a file as the catalog has them, for the file. Nothing when they can't be asked.
[[nodiscard]] std::optional<CRegions> MakeFaceRegions(const DirEntryRefCountPtr& entry, CPersonDataManager& people);
// Writes them into the file or its sidecar; then nothing of its faces waits any more.
bool EmbedFaceRegions(const DirEntryRefCountPtr& entry, CPersonDataManager& people);
