// Records of the people in the pictures: faces, their descriptors, and the persons assigned to them.
#pragma once

#include "Common/Catalog/Records/ThumbnailRecords.h"

#include <QByteArray>
#include <QString>

#include <compare>
#include <cstdint>
#include <functional>
#include <unordered_map>
#include <vector>

// Ids of faces and persons have types of their own, so that they can't be mixed up.
template<class Tag>
struct NamedWithDefaultValType {
    int64_t value = 0;
    auto operator<=>(const NamedWithDefaultValType&) const = default;
};
using DB_FaceTable_FaceID = NamedWithDefaultValType<struct FaceIDTag>;
using DB_PersonTable_PersonID = NamedWithDefaultValType<struct PersonIDTag>;
using FaceID = DB_FaceTable_FaceID;
using PersonID = DB_PersonTable_PersonID;

template<class Tag>
struct std::hash<NamedWithDefaultValType<Tag>> {
    size_t operator()(NamedWithDefaultValType<Tag> id) const { return std::hash<int64_t>()(id.value); }
};

// A box in parts of the picture's size, with the angle in degrees by which it is turned. Stored boxes count y from the
// bottom of the picture to the lower edge of the box.
struct CDBFaceBox {
    double x = 0, y = 0, width = 0, height = 0, angle = 0;
};

struct CDBFaceRec {
    DB_FaceTable_FaceID FACE_ID{};
    int64_t ASSET_ID = 0;
    int64_t DESC_ID = 0; // 0 for a face drawn by hand
    int32_t PAGE_NUM = 0;
    CDBFaceBox alignment{};
    CDBFaceBox display{};
    bool ISMANUAL = false;
    FileTime TS{};
};

struct CDBFaceDescriptorRec {
    int64_t DESC_ID = 0;
    int64_t HASH_VALUE = 0;
    FileTime TS{};
    QByteArray DESCRIPTOR{}; // only the face engine understands it
};

struct CDBPersonRec {
    DB_PersonTable_PersonID PERSON_ID{};
    FileTime TS{};
    QString NAME{};
};

// How a descriptor came to its person. ByUser and Automatic name its faces. A suggestion waits for an answer, and a
// denied one stays so that it isn't made again.
enum class FaceAssignment : int32_t { ByUser = -1, NotAutomatic = 0, Automatic = 1, Suggested = 2, Denied = 3 };

struct CDBRecognizedPersonRec {
    int64_t DESC_ID_R = 0;
    DB_PersonTable_PersonID PERSON_ID{};
    FaceAssignment ISAUTO = FaceAssignment::NotAutomatic;
    double DISTANCE = 0;
    FileTime TS{};
};

struct CDBManualFacePersonRec {
    DB_FaceTable_FaceID FACE_ID{};
    DB_PersonTable_PersonID PERSON_ID{};
    FileTime TS{};
};

// One face of a person, as searches find it.
struct CDBFaceAssetRec {
    DB_FaceTable_FaceID faceID{};
    int64_t assetID = 0;
    FaceAssignment assignment = FaceAssignment::ByUser;
    int64_t descriptorID = 0;
};

// One face with the place of its picture.
struct CDBFaceRelatedInfo {
    FaceID faceID{};
    int64_t assetID = 0;
    int64_t folderID = 0;
    bool operator==(const CDBFaceRelatedInfo&) const = default;
};
// The faces of each descriptor
using CDBFacesByDescriptor = std::unordered_map<int64_t, std::vector<CDBFaceRelatedInfo>>;
// The faces of each person in each folder
using CDBFolderPersonFaces = std::unordered_map<int64_t, std::unordered_map<PersonID, std::vector<CDBFaceAssetRec>>>;

struct CDBDescriptorIDRPS {
    int64_t descriptorID = 0;
    FaceAssignment state = FaceAssignment::NotAutomatic;
    bool operator==(const CDBDescriptorIDRPS&) const = default;
};

// Faces that are to be added, each with its picture. They get their ids and stamps.
struct CDBNewFaceRec : CDBFaceRec {
    CDBFaceThumbnailRec thumbnail{}; // without a size: none
};
struct CDBDetectedFaceRec : CDBNewFaceRec {
    int64_t matchedDescriptorID = 0; // of a named face that looks like this one; it gets the same person
    double distance = 0;             // between the two
    FaceAssignment assignment = FaceAssignment::NotAutomatic;
};
struct CDBManualFaceRec : CDBNewFaceRec {
    PersonID personID{};
};
