// What the people's side of the program passes around, beside the records of the catalog.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Catalog/Records/FaceRecords.h"
#include "Common/PImage/CDIBPtr.h"

#include <QRectF>

#include <functional>
#include <vector>

namespace ORVCore {
using CRectRelative = CDBFaceBox; // in parts of the picture; y counts from its bottom to the lower edge of the box
}

// From the top, as everybody else counts.
inline QRectF ToPlace(const ORVCore::CRectRelative& box)
{
    return {box.x, 1 - box.y - box.height, box.width, box.height};
}
inline ORVCore::CRectRelative ToBox(const QRectF& place)
{
    return {.x = place.x(), .y = 1 - place.y() - place.height(), .width = place.width(), .height = place.height()};
}

// A face that a person named stays when it isn't in its picture any more, say after a crop: its middle lies outside, or
// its boxes are empty when nobody knows where.
inline bool IsInPicture(const CDBFaceRec& face)
{
    const QPointF middle = ToPlace(face.display).center();
    return face.display.width > 0 && middle.x() > 0 && middle.x() < 1 && middle.y() > 0 && middle.y() < 1;
}

// Asked now and then by long work: true stops it. Empty: nobody wants to.
using Cancelled = std::function<bool()>;
inline bool IsCancelled(const Cancelled& cancelled)
{
    return cancelled && cancelled();
}

struct DBH_FaceIDFaceThumb {
    FaceID faceID{};
    orv::CDIBPtr thumbnail;
};

struct FacesOfEntry {
    DirEntryRefCountPtr entry;
    std::vector<FaceID> faceIDs;
};

// Another descriptor, and how much it differs: 0 is the same, above 0.6 it is somebody else.
struct SimilarDescriptor {
    double distance = 0;
    int64_t descriptorID = 0;
};
using DistanceDescriptorIDVector = std::vector<SimilarDescriptor>;

// The named face that looks most like another one.
struct LabelMatch {
    SimilarDescriptor face;
    PersonID personID{};
    QString name;
};
