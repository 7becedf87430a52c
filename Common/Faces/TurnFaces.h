// The stored faces of a picture that was turned. Needs nothing that finds faces, so any program may have it.
#pragma once

#include "Common/Faces/FaceData.h"

class CDatabaseAccess;

// Where it is after its picture was turned clockwise
[[nodiscard]] ORVCore::CRectRelative TurnBox(ORVCore::CRectRelative box, int quarters);

// Full quarters, clockwise; on one page, or on all. Tells of each face that it has turned; false when the catalog
// didn't take all.
using FaceTurned = std::function<void(FaceID, const ORVCore::CRectRelative& display)>;
bool TurnStoredFaces(CDatabaseAccess& database, const DirEntryRefCountPtr& entry, int degrees,
    std::optional<int> page = {}, const FaceTurned& told = {});
