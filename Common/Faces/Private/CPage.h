// One page of a picture that is searched for faces.
#pragma once

#include "Common/Faces/CFaceDataManager.h"
#include "Common/Faces/Engine/CFaceModels.h"

class CFaceDataManager::CPage {
public:
    CPage(int number, orv::CDIBPtr pixels, CFaceDetection& detection)
        : number(number)
        , pixels(std::move(pixels))
        , detection(detection)
    {
    }
    const int number;
    const orv::CDIBPtr pixels;
    CFaceDetection& detection;

    // The record of a face that was found here; its thumbnail is made.
    [[nodiscard]] CDBDetectedFaceRec MakeRecord(const ORVCore::CRectRelative& found) const;
    // The same face, now elsewhere.
    [[nodiscard]] CDBNewFaceRec MakeMoved(
        const CDBFaceRec& old, const ORVCore::CRectRelative& found, const ORVCore::CRectRelative& shown) const;
};
