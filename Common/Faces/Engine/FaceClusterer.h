// Groups faces that are probably one person: two groups become one when their neighbours agree and they are nearer to
// each other than faces usually are.
#pragma once

#include "Common/Faces/FaceData.h"

#include <optional>

namespace ROFC {

struct Parameters {
    uint32_t smalleval = 25; // so many neighbours are compared; at most NeighbourCount
    uint32_t K = 9;          // so many make a face's usual distance
    double t = 25;           // two groups' neighbours may differ so much
    uint32_t n = 1;          // ... and they may be so far apart, in usual distances
    double thresh = 0.47;    // faces further apart are no neighbours
};
constexpr size_t NeighbourCount = 50;

[[nodiscard]] Parameters ReadParameters(); // the settings store may have others

struct Face {
    int64_t id = 0;
    DistanceDescriptorIDVector neighbours; // the nearest first
};

// Their places in the list. First the faces that look like nobody else, and may be none; then the groups, the largest
// first. Nothing when it was cancelled.
using Groups = std::vector<std::vector<size_t>>;
[[nodiscard]] std::optional<Groups> GroupFaces(
    const std::vector<Face>& faces, const Parameters& parameters, const Cancelled& cancelled = {});

} // namespace ROFC
