#include "Common/Vision/Module/MultiImageAlign.h"

#include "Common/Vision/Module/Steps.h"

#include <opencv2/imgproc.hpp>

#include <array>
#include <bit>
#include <cmath>
#include <numeric>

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

// Both pictures at one size. Places are told in units of the whole picture, its middle being 0, so that a warp is the
// same at every size.
struct Scale {
    cv::Mat_<float> reference;
    cv::Mat_<cv::Vec3f> image; // with its slopes across and down
    float pixel = 0, left = 0, top = 0;
};
using Warp = cv::Matx33d;

Scale MakeScale(const cv::Mat& reference, const cv::Mat& image, float pixel, float left, float top)
{
    const auto blurred = [](const cv::Mat& picture) {
        cv::Mat result;
        picture.convertTo(result, CV_32F);
        cv::GaussianBlur(result, result, {5, 5}, 0);
        return result;
    };
    const cv::Mat soft = blurred(image);
    cv::Mat across, down, all;
    cv::Sobel(soft, across, CV_32F, 1, 0, 1, .5 / pixel);
    cv::Sobel(soft, down, CV_32F, 0, 1, 1, .5 / pixel);
    cv::merge(std::vector{soft, across, down}, all);
    return {blurred(reference), all, pixel, left, top};
}

// The first eight say how each number of a warp changes the picture.
enum Column { AllOfWarp = 8, Image = AllOfWarp, Reference, One, ColumnCount };
using Products = cv::Matx<double, ColumnCount, ColumnCount>; // of each column with each, added up over the picture

float Dot(const float* one, const float* other, size_t count)
{
#pragma clang fp reassociate(on)
    float sum = 0;
    for (size_t i = 0; i < count; ++i)
        sum += one[i] * other[i];
    return sum;
}

// Within a row the place down is a constant, so nine lists make the eleven columns.
void AddRow(const Scale& scale, const Warp& warp, int y, std::vector<float>& lists, Products& sum)
{
    enum List { AcrossX, Across, DownX, Down, FarX, Far, Picture, Wanted, Inside, ListCount };
    constexpr std::array<List, ColumnCount> listOf{
        AcrossX, Across, Across, DownX, Down, Down, FarX, Far, Picture, Wanted, Inside};
    constexpr std::array<bool, ColumnCount> isTimesY{false, true, false, false, true, false, false, true};
    const int width = scale.reference.cols, lastX = width - 1, lastY = scale.reference.rows - 1;
    lists.assign(size_t(width) * ListCount, 0);
    const auto list = [&](int which) { return lists.data() + size_t(which) * size_t(width); };

    const cv::Matx33f w = warp;
    const float placeY = scale.top + float(y) * scale.pixel;
    for (int x = 0; x < width; ++x) {
        const float placeX = scale.left + float(x) * scale.pixel;
        const float depth = 1 / (w(2, 0) * placeX + w(2, 1) * placeY + 1);
        const float toX = (w(0, 0) * placeX + w(0, 1) * placeY + w(0, 2)) * depth,
                    toY = (w(1, 0) * placeX + w(1, 1) * placeY + w(1, 2)) * depth;
        const float atX = (toX - scale.left) / scale.pixel, atY = (toY - scale.top) / scale.pixel;
        if (!(atX >= 0 && atX <= float(lastX) && atY >= 0 && atY <= float(lastY)))
            continue;
        const int column = std::min(int(atX), lastX - 1), row = std::min(int(atY), lastY - 1);
        const float right = atX - float(column), below = atY - float(row);
        const cv::Vec3f *upper = scale.image[row] + column, *lower = scale.image[row + 1] + column;
        const cv::Vec3f seen = (upper[0] * (1 - right) + upper[1] * right) * (1 - below)
            + (lower[0] * (1 - right) + lower[1] * right) * below;
        const float across = seen[1] * depth, down = seen[2] * depth, far = -(toX * across + toY * down);
        list(AcrossX)[x] = across * placeX;
        list(Across)[x] = across;
        list(DownX)[x] = down * placeX;
        list(Down)[x] = down;
        list(FarX)[x] = far * placeX;
        list(Far)[x] = far;
        list(Picture)[x] = seen[0];
        list(Wanted)[x] = scale.reference(y, x);
        list(Inside)[x] = 1;
    }

    cv::Matx<double, ListCount, ListCount> products;
    for (int i = 0; i < ListCount; ++i)
        for (int j = i; j < ListCount; ++j)
            products(i, j) = products(j, i) = Dot(list(i), list(j), size_t(width));
    for (int i = 0; i < ColumnCount; ++i)
        for (int j = 0; j < ColumnCount; ++j)
            sum(i, j) += products(listOf[size_t(i)], listOf[size_t(j)]) * (isTimesY[size_t(i)] ? placeY : 1)
                * (isTimesY[size_t(j)] ? placeY : 1);
}

// In bands that don't depend on the number of threads, as the sums would.
Products AddUp(const Scale& scale, const Warp& warp)
{
    constexpr int bandRows = 32;
    const int rows = scale.reference.rows;
    std::vector<Products> bands(size_t((rows + bandRows - 1) / bandRows), Products::zeros());
    cv::parallel_for_({0, int(bands.size())}, [&](const cv::Range& range) {
        std::vector<float> lists;
        for (int band = range.start; band < range.end; ++band)
            for (int y = band * bandRows; y < std::min((band + 1) * bandRows, rows); ++y)
                AddRow(scale, warp, y, lists, bands[size_t(band)]);
    });
    return std::accumulate(bands.begin(), bands.end(), Products(Products::zeros()));
}

// Steps towards the warp with which the pictures are most alike, whatever their brightness and contrast. False when
// there is no likeness.
bool Refine(const Scale& scale, Warp& warp, const CSteps& steps)
{
    constexpr int maxIterations = 100; // those that are alike take ten
    constexpr double epsilon = 1e-4, leastCorrelation = 0.4;
    if (std::min(scale.reference.rows, scale.reference.cols) < 2)
        return false;
    Warp refined = warp;
    double correlation = -1, change = 1;
    for (int done = 0; done < maxIterations && change >= epsilon; ++done) {
        steps.Check();
        const Products sum = AddUp(scale, refined);
        // As if both pictures had a mean of 0.
        const auto covariance = [&](int i, int j) { return sum(i, j) - sum(i, One) * sum(j, One) / sum(One, One); };
        const double likeness = covariance(Image, Reference);
        change = likeness / std::sqrt(covariance(Image, Image) * covariance(Reference, Reference)) - correlation;
        if (!std::isfinite(change))
            return false;
        correlation += change;
        change = std::abs(change);

        cv::Vec<double, AllOfWarp> ofImage, ofReference;
        for (int i = 0; i < AllOfWarp; ++i) {
            ofImage[i] = covariance(i, Image);
            ofReference[i] = covariance(i, Reference);
        }
        bool isSolved = false;
        const auto inverse = sum.get_minor<AllOfWarp, AllOfWarp>(0, 0).inv(cv::DECOMP_CHOLESKY, &isSolved);
        const cv::Vec<double, AllOfWarp> solved = inverse * ofImage;
        const double gain = (covariance(Image, Image) - ofImage.dot(solved)) / (likeness - ofReference.dot(solved));
        if (!isSolved || !(gain > 0))
            return false;
        const cv::Vec<double, AllOfWarp> step = inverse * (ofReference * gain - ofImage);
        for (int i = 0; i < AllOfWarp; ++i)
            refined.val[i] += step[i];
    }
    if (correlation < leastCorrelation || !cv::checkRange(refined))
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

    const float unit = 2 / float(std::max(image.cols, image.rows)), left = -unit * float(image.cols) / 2,
                top = -unit * float(image.rows) / 2;
    Warp warp = Warp::eye();
    Registration found;
    for (int level = depth; level > 0; --level, steps.Step())
        found.isSure
            = Refine(MakeScale(references[size_t(level)], images[size_t(level)], unit * float(1 << level), left, top),
                warp, steps);
    const Warp toUnits(unit, 0, left, 0, unit, top, 0, 0, 1);
    const Warp inPixels = toUnits.inv() * warp * toUnits;
    std::copy_n(inPixels.val, found.toImage.size(), found.toImage.begin());
    return found;
}

} // namespace orv::MultiImageProcessing
