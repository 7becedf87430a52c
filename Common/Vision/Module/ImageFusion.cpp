#include "Common/Vision/Module/ImageFusion.h"

#include <opencv2/imgproc.hpp>

#include <bit>
#include <future>
#include <span>

namespace orv::MultiImageProcessing {

namespace {

using Pyramid = std::vector<cv::Mat>;

template<typename Body>
void ForEachRow(const cv::Mat& map, const Body& body)
{
    cv::parallel_for_({0, map.rows}, [&](const cv::Range& rows) {
        for (int y = rows.start; y < rows.end; ++y)
            body(y);
    });
}

// In bands, since the library filters on one core. A band sees the rows beyond it.
cv::Mat Filtered(const cv::Mat& map, const cv::Mat& across, const cv::Mat& down, cv::Point anchor = {-1, -1})
{
    cv::Mat result(map.size(), CV_32F);
    cv::parallel_for_(
        {0, map.rows},
        [&](const cv::Range& rows) {
            cv::sepFilter2D(
                map.rowRange(rows), result.rowRange(rows), CV_32F, across, down, anchor, 0, cv::BORDER_REPLICATE);
        },
        1 + map.rows / 128);
    return result;
}

// A tent of 16 pixels around each of two cells, four pixels to either side.
cv::Mat MakeCellWindow()
{
    constexpr int size = 16, spacing = 8;
    cv::Mat_<float> window(1, size + spacing, 0.F);
    for (int tap = 0; tap < size; ++tap)
        for (const int cell : {0, spacing})
            window(tap + cell) += std::max(0.F, 1 - std::abs(float(size - tap) - 7.5F) / spacing);
    return window;
}

// The energy of the gradient in eight sharply tuned directions, summed around each pixel. The smoothing is linear, so
// the directions are added before it; opposite ones make one term.
cv::Mat ComputeSharpness(const cv::Mat& grey)
{
    double brightest = 0;
    cv::minMaxLoc(grey, nullptr, &brightest);
    const cv::Mat_<float> bell = cv::getGaussianKernel(5, 1, CV_32F);
    cv::Mat_<float> slope({bell(1) - bell(0), (bell(2) - bell(0)) / 2, 0, (bell(4) - bell(2)) / 2, bell(4) - bell(3)});
    slope *= 2 / cv::norm(slope, cv::NORM_L1) / std::max(brightest, 1.);

    cv::Mat energy = Filtered(grey, slope, bell);
    const cv::Mat down = Filtered(grey, bell, slope);
    const auto ninth = [](float x) { return x * (x * x * x * x) * (x * x * x * x); };
    ForEachRow(energy, [&](int y) {
        float* row = energy.ptr<float>(y);
        const float* downs = down.ptr<float>(y);
        for (int x = 0, width = energy.cols; x < width; ++x) {
            const float square = row[x] * row[x] + downs[x] * downs[x] + 1e-20F;
            const float cosine = std::max(row[x] * row[x] / square, 1e-3F),
                        diagonal = std::clamp(row[x] * downs[x] / square, -.499F, .499F);
            row[x] = std::sqrt(square)
                * (ninth(cosine) + ninth(1 - cosine) + ninth(.5F + diagonal) + ninth(.5F - diagonal));
        }
    });
    const cv::Mat window = MakeCellWindow();
    return Filtered(energy, window, window, {11, 11});
}

bool Covers(const cv::Mat& picture, const uint8_t* row, int x)
{
    return picture.channels() < 4 || row[4 * x + 3] >= 128;
}

// For each pixel
struct Winners {
    cv::Mat_<uint8_t> picture, isWellExposed;
    cv::Mat_<uint16_t> covering; // how many pictures have it
};

Winners FindWinners(const std::vector<cv::Mat>& pictures, CSteps& steps)
{
    constexpr int darkest = 26, brightest = 229; // a tenth from either end
    const cv::Size size = pictures.front().size();
    Winners winners{{size, 0}, {size, 0}, {size, 0}};
    cv::Mat_<float> best(size, -1.F);
    for (size_t index = 0; index < pictures.size(); ++index, steps.Step()) {
        const cv::Mat& picture = pictures[index];
        cv::Mat_<uint8_t> grey;
        cv::cvtColor(picture, grey, cv::COLOR_BGR2GRAY);
        const cv::Mat_<float> sharpness = ComputeSharpness(grey);
        ForEachRow(grey, [&](int y) {
            for (int x = 0; x < size.width; ++x) {
                if (!Covers(picture, picture.ptr(y), x))
                    continue;
                ++winners.covering(y, x);
                if (sharpness(y, x) > best(y, x)) {
                    best(y, x) = sharpness(y, x);
                    winners.picture(y, x) = uint8_t(index);
                    winners.isWellExposed(y, x) = grey(y, x) >= darkest && grey(y, x) <= brightest;
                }
            }
        });
    }
    return winners;
}

// All to the winner; where that is too dark or too bright, the pictures share alike.
cv::Mat WeightOf(const std::vector<cv::Mat>& pictures, size_t index, const Winners& winners)
{
    const cv::Mat& picture = pictures[index];
    cv::Mat_<float> weight(picture.size());
    ForEachRow(weight, [&](int y) {
        for (int x = 0; x < weight.cols; ++x) {
            const int covering = winners.covering(y, x);
            weight(y, x) = winners.isWellExposed(y, x) || covering == 0
                ? float(winners.picture(y, x) == index)
                : float(Covers(picture, picture.ptr(y), x)) / float(covering);
        }
    });
    return weight;
}

// Adds the channel's Laplacian pyramid, weighted, level by level.
void AddWeighted(cv::Mat level, const Pyramid& weights, Pyramid& sum)
{
    for (size_t k = 0; k < weights.size(); ++k) {
        cv::Mat coarser, enlarged;
        if (k + 1 < weights.size()) {
            cv::pyrDown(level, coarser);
            cv::pyrUp(coarser, enlarged, level.size());
            level -= enlarged;
        }
        if (sum.size() == k)
            sum.push_back(cv::Mat::zeros(level.size(), CV_32F));
        cv::accumulateProduct(level, weights[k], sum[k]);
        level = coarser;
    }
}

cv::Mat Collapsed(Pyramid levels)
{
    for (; levels.size() > 1; levels.pop_back()) {
        cv::Mat& finer = levels[levels.size() - 2];
        cv::Mat enlarged;
        cv::pyrUp(levels.back(), enlarged, finer.size());
        finer += enlarged;
    }
    return levels.front();
}

// To the whole range from 0 to 1. False for a flat picture.
bool Stretch(cv::Mat& picture)
{
    double least = 0, most = 0;
    cv::minMaxLoc(picture.reshape(1), &least, &most);
    if (most - least < 1e-6)
        return false;
    picture.convertTo(picture, CV_32F, 1 / (most - least), -least / (most - least));
    return true;
}

} // namespace

// One picture at a time: a further one takes no more memory.
cv::Mat Fuse(const std::vector<cv::Mat>& pictures, CSteps& steps)
{
    const Winners winners = FindWinners(pictures, steps);
    const int top = int(std::bit_width(unsigned(std::min(winners.picture.rows, winners.picture.cols)))) - 1;
    std::array<Pyramid, 3> sums;
    for (size_t index = 0; index < pictures.size(); ++index) {
        Pyramid weights;
        cv::buildPyramid(WeightOf(pictures, index, winners), weights, top);
        std::array<std::future<void>, 3> channels;
        for (int channel = 0; channel < 3; ++channel)
            channels[channel] = std::async(std::launch::async, [&, channel] {
                cv::Mat plane;
                cv::extractChannel(pictures[index], plane, channel);
                plane.convertTo(plane, CV_32F, 1. / 255);
                AddWeighted(std::move(plane), weights, sums[channel]);
            });
        for (std::future<void>& channel : channels) {
            channel.get();
            steps.Step();
        }
    }
    std::vector<cv::Mat> planes;
    for (Pyramid& sum : sums)
        planes.push_back(Collapsed(std::move(sum)));
    cv::Mat fused;
    cv::merge(planes, fused);
    steps.Step();
    return fused;
}

// Every contrast c, at every scale, becomes (0.9 c^0.4185)^(1/0.4185). That is c times a constant: the picture with
// such contrasts is the one whose brightness is raised to that constant, and nothing has to be solved for.
cv::Mat MapTones(cv::Mat picture)
{
    const float contrast = std::pow(.9F, 1 / .4185F);
    if (!Stretch(picture))
        return picture;
    ForEachRow(picture, [&](int y) {
        for (cv::Vec3f& pixel : std::span(picture.ptr<cv::Vec3f>(y), size_t(picture.cols))) {
            const float brightness = .114F * pixel[0] + .587F * pixel[1] + .299F * pixel[2];
            pixel *= std::pow(std::max(brightness, 1e-4F), contrast - 1);
        }
    });
    (void)Stretch(picture);
    cv::multiply(picture, picture, picture);
    return picture;
}

} // namespace orv::MultiImageProcessing
