// Where a picture was taken, as its metadata has it; and the names of that place.
//
// The functions that write answer with a sentence for people. They may wait for a disk: call them from a worker.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Folders/EntryTypes.h"
#include "Common/GeoMap/PlaceNames.h"

struct FieldEdit;

// Nothing without both coordinates, or with ones that aren't on the earth.
[[nodiscard]] std::optional<GeoPosition> ReadGpsPosition(const IDirEntry& entry, LoadMode mode = LoadMode::Catalog);
// Into the file, or into the sidecar of one that is never written, and into the catalog.
orv::Result<> WriteGpsPosition(const DirEntryRefCountPtr& entry, const GeoPosition& position);
// The same for CMetadataWriter.
[[nodiscard]] std::vector<FieldEdit> PreparePosition(const DirEntryRefCountPtr& entry, const GeoPosition& position);
orv::Result<> RemoveGpsPosition(const DirEntryRefCountPtr& entry);

[[nodiscard]] PlaceNames ReadPlaceNames(const IDirEntry& entry);

// Of the place at `position`. What is empty stays as the file has it, unless the file's names are of somewhere else: a
// picture that was moved from Paris into the desert isn't in Paris any more.
orv::Result<> WritePlaceNames(const DirEntryRefCountPtr& entry, const PlaceNames& names, const GeoPosition& position);

[[nodiscard]] bool CanTakeLocation(const IDirEntry& entry); // asks no disk

// Has the catalog tell the positions of all these, so that they can be read with LoadMode::Loaded.
void LoadGpsPositions(CDataManager& dataManager, const CDirRefTable& entries, const std::stop_token& quit);

[[nodiscard]] QString DescribePosition(const GeoPosition& position); // 15° 47' 59.3" S, 47° 51' 52.2" W
