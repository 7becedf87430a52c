// FaceListItem: one cell of the lists of a People window: a face, several that look alike, or a person.
#pragma once

#include "Common/Faces/FaceData.h"

#include <QString>

#include <memory>
#include <optional>

struct ListedFace {
    FaceID faceID{};
    int64_t assetID = 0;
    int64_t descriptorID = 0; // 0 for a face drawn by hand
};

struct FaceListItem {
    int64_t id = 0;                     // by which a list that is filled anew finds it again
    PersonID personID{};                // whom it shows; none for an unnamed face
    std::vector<ListedFace> faces = {}; // the first is its picture; none: that of the person
    QString name = {};
    std::optional<int64_t> count = {}; // of faces, once they are counted
    bool hasSuggestions = false;
    bool isSuggested = false; // the name waits for an answer
};
using FaceListItems = std::vector<FaceListItem>;
using SharedFaceListItems = std::shared_ptr<const FaceListItems>;
