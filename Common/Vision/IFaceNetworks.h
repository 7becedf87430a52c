// IFaceNetworks: the three networks that find faces and tell them apart, loaded from the program's models.
//
// One thread at a time uses one set of them; several sets may work side by side. Pictures have three channels of 8 bits
// and begin with the bottom row, like all of the program; the places of faces count from the top left.
#pragma once

#include "Common/Vision/IVision.h"

#include <array>
#include <memory>
#include <vector>

namespace orv {

struct FacePoint {
    float x = 0, y = 0; // in parts of the square around the face
};

struct FoundFace {
    int x = 0, y = 0, width = 0, height = 0; // in pixels, and inside the picture
    int squareX = 0, squareY = 0, side = 0;  // around it; may reach beyond the picture
    float confidence = 0;
    std::vector<FacePoint> shape{}; // eyes, nose and mouth, or what the alignment model has
};

// Only faces that are nearly upright are found: the picture is searched turned clockwise by each of these degrees.
struct FaceAngles {
    int first = 0, last = 0, step = 30;
};

using FaceDescriptor = std::array<float, 128>; // near each other: the same person

class IFaceNetworks {
public:
    virtual ~IFaceNetworks() = default;

    // The surest first. `goesOn` is asked between the steps; Error::code is IVision::Stopped when it says no.
    virtual Result<std::vector<FoundFace>> Detect(
        VisionImage picture, const IVision::GoesOn& goesOn, FaceAngles angles = {})
        = 0;
    virtual Result<FaceDescriptor> Describe(VisionImage picture, const FoundFace& face) = 0;
};

} // namespace orv
