#include "Common/Vision/Module/MultiImageAlign.h"

#include "Common/Vision/Module/Steps.h"

#include <opencv2/imgproc.hpp>
#include <opencv2/video/tracking.hpp>

#include <bit>

namespace orv::MultiImageProcessing {

namespace {

struct Bitmaps {
    cv::Mat isBright, counts; // what lies near the median is noise
};

Bitmaps ComputeBitmaps(const cv::Mat& grey)
{
    constexpr int excludeRange = 4;
    std::array<size_t, 256> histogram{};
    for (int y = 0; y < grey.rows; ++y)
        for (const uint8_t value : std::span(grey.ptr(y), size_t(grey.cols)))
            ++histogram[value];
    int median = 0;
    for (size_t sum = 0; sum < grey.total() / 2; ++median)
        sum += histogram[size_t(median)];
    return {grey > median, (grey > median + excludeRange) | (grey < median - excludeRange)};
}

// With the image moved by the shift.
int CountDifferences(const Bitmaps& reference, const Bitmaps& image, cv::Point shift)
{
    const cv::Rect whole({}, reference.counts.size()), both = whole & (whole + shift), moved = both - shift;
    if (both.empty())
        return INT_MAX;
    return cv::countNonZero(
        (reference.isBright(both) ^ image.isBright(moved)) & reference.counts(both) & image.counts(moved));
}

// The library can't be stopped, so it gets a few iterations at a time. False when it finds no likeness.
bool RefineLevel(const cv::Mat& reference, const cv::Mat& image, cv::Mat& warp, const CSteps& steps)
{
    constexpr int maxIterations = 5000, atATime = 8;
    constexpr double epsilon = 1e-4, leastCorrelation = 0.4;
    cv::Mat refined = warp.clone();
    double correlation = -1;
    try {
        for (int done = 0; done < maxIterations; done += atATime) {
            steps.Check();
            const double before = std::exchange(correlation,
                cv::findTransformECC(reference, image, refined, cv::MOTION_HOMOGRAPHY,
                    {cv::TermCriteria::COUNT | cv::TermCriteria::EPS, atATime, epsilon}));
            if (!(correlation - before >= epsilon))
                break;
        }
    } catch (const cv::Exception& error) {
        if (error.code == cv::Error::StsNoMem)
            throw;
        return false;
    }
    if (!(correlation >= leastCorrelation) || !cv::checkRange(refined))
        return false;
    warp = refined;
    return true;
}

} // namespace

Registration ExposureAlign(const cv::Mat& reference, const cv::Mat& image, const IVision::GoesOn& goesOn)
{
    constexpr int maxBits = 6;
    const int top = std::clamp(int(std::bit_width(unsigned(std::max(image.rows, image.cols)))) - 2, 0, maxBits - 1);
    CSteps steps(goesOn, top + 1);
    std::vector<cv::Mat> references, images;
    cv::buildPyramid(reference, references, top);
    cv::buildPyramid(image, images, top);
    cv::Point shift;
    for (int level = top; level >= 0; --level, steps.Step()) {
        const Bitmaps fixed = ComputeBitmaps(references[size_t(level)]), moving = ComputeBitmaps(images[size_t(level)]);
        // Staying wins a tie: a picture without features would wander off.
        const cv::Point start = shift *= 2;
        int least = CountDifferences(fixed, moving, start);
        for (const int dx : {-1, 0, 1})
            for (const int dy : {-1, 0, 1})
                if (const int error = dx || dy ? CountDifferences(fixed, moving, start + cv::Point(dx, dy)) : least;
                    error < least) {
                    least = error;
                    shift = start + cv::Point(dx, dy);
                }
    }
    return {{1, 0, -double(shift.x), 0, 1, -double(shift.y), 0, 0, 1}};
}

Registration HomographyAlign(const cv::Mat& reference, const cv::Mat& image, const IVision::GoesOn& goesOn)
{
    int depth = 1;
    for (int side = std::min(image.rows, image.cols); side >= 300; side /= 2)
        ++depth;
    CSteps steps(goesOn, depth);
    std::vector<cv::Mat> references, images;
    cv::buildPyramid(reference, references, depth);
    cv::buildPyramid(image, images, depth);

    const cv::Matx33f toFiner(1, 1, 2, 1, 1, 2, 0.5F, 0.5F, 1);
    cv::Mat warp = cv::Mat::eye(3, 3, CV_32F);
    Registration found;
    for (int level = depth; level > 0; --level, steps.Step()) {
        found.isSure = RefineLevel(references[size_t(level)], images[size_t(level)], warp, steps);
        warp = warp.mul(toFiner);
    }
    std::copy_n(warp.ptr<float>(), found.toImage.size(), found.toImage.begin());
    return found;
}

} // namespace orv::MultiImageProcessing
