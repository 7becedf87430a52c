// Pictures of one scene and one size, brought into register or blended into one. For workers.
//
// They may have any pixel format; the results have the deepest of them. An error's message is for people.
#pragma once

#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"
#include "Common/Vision/IVision.h"

#include <vector>

namespace orv::MultiImageProcessing {

constexpr int MostImages = 256;
enum ErrorCode : int { Stopped = IVision::Stopped, NoMemory, Refused };

struct AlignResult {
    std::vector<CDIBPtr> images; // with alpha: where a picture has moved away it is transparent
    std::vector<int> doubtful;   // those that couldn't be matched to the others
};

enum class AlignEdges { Transparent, Cropped }; // the second, for exposures only: to what all of them cover

// To the first picture; exposures to the middle one. Lets go of each when its aligned one is there.
[[nodiscard]] Result<AlignResult> AlignImages(std::vector<CDIBPtr> images, AlignMethod method,
    AlignEdges edges = AlignEdges::Transparent, const Progress& progress = {});

// Each place comes from the picture that is sharpest there and well exposed; HDR maps the tones afterwards. It is
// computed from 8 bits.
[[nodiscard]] Result<CDIBPtr> BlendImages(
    const std::vector<CDIBPtr>& images, BlendMethod method, const Progress& progress = {});

} // namespace orv::MultiImageProcessing
