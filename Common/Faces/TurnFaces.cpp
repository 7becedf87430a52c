#include "Common/Faces/TurnFaces.h"

#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/FaceEntries.h"

using Request = CDatabaseRequestManager;

ORVCore::CRectRelative TurnBox(ORVCore::CRectRelative box, int quarters)
{
    for (int i = 0; i < quarters; ++i)
        box = {.x = box.y, .y = 1 - box.x - box.width, .width = box.height, .height = box.width};
    return box;
}

bool MoveStoredFaces(CDatabaseAccess& database, const DirEntryRefCountPtr& entry, const FaceMove& move,
    std::optional<int> page, const FaceMoved& told)
{
    const int64_t assetID = entry->GetAssetID(LoadMode::Catalog);
    if (assetID == 0)
        return true;
    const CFaceCatalog catalog(database);
    std::vector<CDBFaceRec> faces;
    if (!catalog.Read(Request::GetAssetFaceList, faces, assetID))
        return false;
    bool succeeded = true;
    std::erase_if(
        faces, [&](const CDBFaceRec& face) { return face.display.width <= 0 || (page && face.PAGE_NUM != *page); });
    for (const CDBFaceRec& face : faces) {
        CDBNewFaceRec moved;
        static_cast<CDBFaceRec&>(moved) = face;
        moved.alignment = move(face.alignment);
        moved.display = move(face.display);
        if (!IsInPicture(moved)) // nothing else shows who it is; the others get new ones
            static_cast<void>(catalog.Do(Request::GetFaceThumbnail, face.FACE_ID, moved.thumbnail));
        if (!catalog.Do(Request::UpdateFaceBoxes, moved))
            succeeded = false;
        else if (told)
            told(face.FACE_ID, moved.display);
    }
    return succeeded;
}

bool TurnStoredFaces(CDatabaseAccess& database, const DirEntryRefCountPtr& entry, int degrees, std::optional<int> page,
    const FaceMoved& told)
{
    const int quarters = degrees / 90 & 3;
    bool hasFaces = false;
    const auto note = [&](FaceID faceID, const ORVCore::CRectRelative& display) {
        hasFaces = true;
        if (told)
            told(faceID, display);
    };
    const bool succeeded = quarters == 0
        || MoveStoredFaces(
            database, entry, [quarters](const auto& box) { return TurnBox(box, quarters); }, page, note);
    return (!hasFaces || SetFacesPending(entry)) && succeeded;
}
