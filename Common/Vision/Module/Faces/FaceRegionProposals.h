#pragma once

#include <opencv2/core.hpp>

#include <functional>
#include <vector>

namespace orv {

// Parts of the picture in which a closer look may find small faces: what stands out by its colours, and squares that
// cover everything. None is longer than half the picture's longer side.
[[nodiscard]] std::vector<cv::Rect> ProposeFaceRegions(const cv::Mat& picture, const std::function<void()>& check);

} // namespace orv
