// The stored faces of a picture that was turned or cropped. Needs nothing that finds faces, so any program may have it.
#pragma once

#include "Common/Faces/FaceData.h"

class CDatabaseAccess;

// Where it is after its picture was turned clockwise
[[nodiscard]] ORVCore::CRectRelative TurnBox(ORVCore::CRectRelative box, int quarters);

// On one page, or on all. Tells of each face that it has moved; false when the catalog didn't take all.
using FaceMove = std::function<ORVCore::CRectRelative(const ORVCore::CRectRelative&)>;
using FaceMoved = std::function<void(FaceID, const ORVCore::CRectRelative& display)>;
bool MoveStoredFaces(CDatabaseAccess& database, const DirEntryRefCountPtr& entry, const FaceMove& move,
    std::optional<int> page = {}, const FaceMoved& told = {});
// By full quarters, clockwise. Their files wait to be told.
bool TurnStoredFaces(CDatabaseAccess& database, const DirEntryRefCountPtr& entry, int degrees,
    std::optional<int> page = {}, const FaceMoved& told = {});
