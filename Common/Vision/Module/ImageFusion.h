// One picture of several: each place from the one that is sharpest there, with the seams blurred at every scale.
#pragma once

#include "Common/Vision/Module/Steps.h"

#include <opencv2/core.hpp>

namespace orv::MultiImageProcessing {

[[nodiscard]] constexpr int CountFusionSteps(size_t pictures)
{
    return 2 * int(pictures);
}

// Of pictures with three or four channels of 8 bits; what is transparent takes no part. The rows of the result come in
// any order and on several threads: three channels of floats, about 0 to 1.
using StoreRow = std::function<void(int y, const float* row)>;
void Fuse(const std::vector<cv::Mat>& pictures, CSteps& steps, const StoreRow& store);

// Mantiuk's contrast mapping. A flat picture stays as it is.
[[nodiscard]] cv::Mat MapTones(cv::Mat picture);

} // namespace orv::MultiImageProcessing
