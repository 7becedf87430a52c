#include "Common/Vision/Module/Faces/FaceRegionProposals.h"

#include <opencv2/imgproc.hpp>
#include <opencv2/ximgproc/segmentation.hpp>

#include <algorithm>

namespace orv {

namespace {

constexpr int WorkingSize = 200;
constexpr double LongestRegion = 0.5, SquareSide = 0.42; // of the longer side
constexpr int LeastSide = 30;
constexpr double MostArea = 0.4;   // of the picture
constexpr double MostAspect = 1.2; // a face with its surroundings is about as wide as high
// Tried: regions must also have the colours of skin, and grey pictures wider limits. That found no more faces in
// colours, and only half of them in grey.

void AddSquares(cv::Size size, std::vector<cv::Rect>& regions)
{
    const int side = std::max(1, static_cast<int>(std::max(size.width, size.height) * SquareSide));
    const int width = std::min(side, size.width), height = std::min(side, size.height);
    const auto steps = [](int room, int step) { return room == 0 ? 1 : (room + step - 1) / step + 1; };
    const int columns = steps(size.width - width, width / 2), rows = steps(size.height - height, height / 2);
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            regions.emplace_back((size.width - width) * column / std::max(1, columns - 1),
                (size.height - height) * row / std::max(1, rows - 1), width, height);
}

} // namespace

std::vector<cv::Rect> ProposeFaceRegions(const cv::Mat& picture, const std::function<void()>& check)
{
    const double scale = std::max(picture.cols, picture.rows) / static_cast<double>(WorkingSize);
    cv::Mat small, canvas = cv::Mat::zeros(WorkingSize, WorkingSize, CV_8UC3);
    cv::resize(picture, small,
        {std::max(1, static_cast<int>(picture.cols / scale)), std::max(1, static_cast<int>(picture.rows / scale))}, 0,
        0, scale > 1 ? cv::INTER_AREA : cv::INTER_CUBIC);
    const cv::Rect place((WorkingSize - small.cols) / 2, (WorkingSize - small.rows) / 2, small.cols, small.rows);
    small.copyTo(canvas(place));

    namespace segmentation = cv::ximgproc::segmentation;
    const auto search = segmentation::createSelectiveSearchSegmentation();
    search->addGraphSegmentation(segmentation::createGraphSegmentation(0.5, 300, 100));
    search->setBaseImage(canvas);
    search->switchToSelectiveSearchFast(150, 150, 0.8F);
    std::vector<cv::Rect> found, regions;
    search->process(found);
    check();

    const cv::Rect all(0, 0, picture.cols, picture.rows);
    const double longest = std::max(all.width, all.height) * LongestRegion;
    for (const cv::Rect& rect : found) {
        if ((rect & place) != rect)
            continue;
        const auto enlarge = [=](int length) { return static_cast<int>(length * scale); };
        const cv::Rect region
            = cv::Rect(enlarge(rect.x - place.x), enlarge(rect.y - place.y), enlarge(rect.width), enlarge(rect.height))
            & all;
        const int shorter = std::min(region.width, region.height), longer = std::max(region.width, region.height);
        if (shorter >= LeastSide && longer <= longest && longer <= shorter * MostAspect
            && region.area() < all.area() * MostArea)
            regions.push_back(region);
    }
    AddSquares(all.size(), regions);
    return regions;
}

} // namespace orv
