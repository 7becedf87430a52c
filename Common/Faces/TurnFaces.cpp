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

bool TurnStoredFaces(CDatabaseAccess& database, const DirEntryRefCountPtr& entry, int degrees, std::optional<int> page,
    const FaceTurned& told)
{
    const int64_t assetID = entry->GetAssetID(LoadMode::Catalog);
    const int quarters = degrees / 90 & 3;
    if (assetID == 0 || quarters == 0)
        return true;
    const CFaceCatalog catalog(database);
    std::vector<CDBFaceRec> faces;
    if (!catalog.Read(Request::GetAssetFaceList, faces, assetID))
        return false;
    bool succeeded = true;
    std::erase_if(
        faces, [&](const CDBFaceRec& face) { return !IsInPicture(face) || (page && face.PAGE_NUM != *page); });
    for (const CDBFaceRec& face : faces) {
        CDBNewFaceRec turned;
        static_cast<CDBFaceRec&>(turned) = face;
        turned.alignment = TurnBox(face.alignment, quarters);
        turned.display = TurnBox(face.display, quarters);
        if (!catalog.Do(Request::UpdateFaceBoxes, turned))
            succeeded = false;
        else if (told)
            told(face.FACE_ID, turned.display);
    }
    return (faces.empty() || SetFacesPending(entry)) && succeeded;
}
