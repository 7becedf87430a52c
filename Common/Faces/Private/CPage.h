// One page of a picture that is searched for faces.
#pragma once

#include "Common/Faces/CFaceDataManager.h"
#include "Common/Faces/Engine/CFaceModels.h"

class CFaceDataManager::CPage {
public:
    CPage(int number, orv::CDIBPtr pixels, bool isWhole, CFaceDetection& detection)
        : number(number)
        , pixels(std::move(pixels))
        , isWhole(isWhole)
        , detection(detection)
    {
    }
    const int number;
    const orv::CDIBPtr pixels;
    const bool isWhole; // of a damaged file, only a part may be there
    CFaceDetection& detection;

    // The record of a face that was found here; its thumbnail is made.
    [[nodiscard]] CDBDetectedFaceRec MakeRecord(const ORVCore::CRectRelative& found) const;
    struct Place {
        ORVCore::CRectRelative found, shown;
    };
    // Where a stored face is now, as its thumbnail tells: the picture may have been turned, mirrored or cropped since.
    // Nothing: it can't be found.
    [[nodiscard]] std::optional<Place> Find(const CDBFaceRec& face, const CFaceCatalog& catalog) const;
    // The same face, now elsewhere.
    [[nodiscard]] CDBNewFaceRec MakeMoved(const CDBFaceRec& old, const Place& now) const;
};
