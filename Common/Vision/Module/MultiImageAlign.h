// The two ways to find where a picture lies in another. Both take greys of 8 bits and of one size.
#pragma once

#include "Common/Vision/IVision.h"

#include <opencv2/core.hpp>

namespace orv::MultiImageProcessing {

// Compares which pixels are brighter than the median (Ward): a shift of up to 63 pixels.
[[nodiscard]] Registration ExposureAlign(const cv::Mat& reference, const cv::Mat& image, const IVision::GoesOn& goesOn);

// Maximises the enhanced correlation coefficient (Evangelidis, Psarakis), from coarse to half the size.
[[nodiscard]] Registration HomographyAlign(
    const cv::Mat& reference, const cv::Mat& image, const IVision::GoesOn& goesOn);

} // namespace orv::MultiImageProcessing
