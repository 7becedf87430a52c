// One picture of several: each place from the one that is sharpest there, with the seams blurred at every scale.
#pragma once

#include "Common/Vision/Module/Steps.h"

#include <opencv2/core.hpp>

namespace orv::MultiImageProcessing {

[[nodiscard]] constexpr int CountFusionSteps(size_t pictures)
{
    return 2 * int(pictures);
}

// Of pictures with three or four channels of 8 bits; what is transparent takes no part. Three channels of floats,
// about 0 to 1.
[[nodiscard]] cv::Mat Fuse(const std::vector<cv::Mat>& pictures, CSteps& steps);

// Mantiuk's contrast mapping. A flat picture stays as it is.
[[nodiscard]] cv::Mat MapTones(cv::Mat picture);

} // namespace orv::MultiImageProcessing
