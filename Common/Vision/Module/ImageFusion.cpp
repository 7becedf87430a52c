#include "Common/Vision/Module/ImageFusion.h"

#include <opencv2/imgproc.hpp>

#include <bit>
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

// Row `y` of the picture at twice its size, which is so wide. All have three channels of floats.
void EnlargeRow(const cv::Mat& picture, int y, int width, std::vector<float>& buffer, float* __restrict to)
{
    const int count = 3 * picture.cols;
    const auto row = [&](int at) { return picture.ptr<float>(std::clamp(at, 0, picture.rows - 1)); };
    const float *before = row(y / 2 - 1), *own = row(y / 2), *after = row(y / 2 + 1);
    buffer.resize(size_t(count) + 6);
    float* __restrict mixed = buffer.data() + 3; // with a pixel more at either end
    for (int i = 0; i < count; ++i)
        mixed[i] = y % 2 ? (own[i] + after[i]) / 2 : (before[i] + 6 * own[i] + after[i]) / 8;
    std::copy_n(mixed, 3, mixed - 3);
    std::copy_n(mixed + count - 3, 3, mixed + count);
    for (int x = 0; x < width; x += 2, mixed += 3, to += 6)
        for (int channel = 0; channel < 3; ++channel) {
            to[channel] = (mixed[channel - 3] + 6 * mixed[channel] + mixed[channel + 3]) / 8;
            if (x + 1 < width)
                to[channel + 3] = (mixed[channel] + mixed[channel + 3]) / 2;
        }
}

// Adds to the sum, by weight, what the level has more than the coarser one. Bytes count as parts of 255.
template<typename Sample>
void AddDetail(const cv::Mat& level, const cv::Mat& coarser, const cv::Mat& weights, cv::Mat& sum)
{
    const bool isFirst = sum.empty();
    if (isFirst)
        sum.create(level.size(), CV_32FC3);
    cv::parallel_for_({0, level.rows}, [&, channels = level.channels()](const cv::Range& rows) {
        constexpr float unit = sizeof(Sample) == 1 ? 1.F / 255 : 1;
        std::vector<float> buffer, around(3 * size_t(level.cols));
        for (int y = rows.start; y < rows.end; ++y) {
            if (!coarser.empty())
                EnlargeRow(coarser, y, level.cols, buffer, around.data());
            const Sample* from = level.ptr<Sample>(y);
            const float *weight = weights.ptr<float>(y), *less = around.data();
            float* __restrict to = sum.ptr<float>(y);
            for (int x = 0; x < level.cols; ++x, from += channels, less += 3, to += 3)
                for (int channel = 0; channel < 3; ++channel)
                    to[channel]
                        = (isFirst ? 0 : to[channel]) + weight[x] * (float(from[channel]) * unit - less[channel]);
        }
    });
}

// Adds the picture's Laplacian pyramid, weighted, level by level.
void AddWeighted(const cv::Mat& picture, const Pyramid& weights, Pyramid& sum)
{
    sum.resize(weights.size());
    cv::Mat level = picture;
    for (size_t k = 0; k < weights.size(); ++k) {
        cv::Mat coarser;
        if (k + 1 < weights.size())
            cv::pyrDown(level, coarser);
        if (k == 0 && !coarser.empty()) {
            if (coarser.channels() == 4)
                cv::cvtColor(coarser, coarser, cv::COLOR_BGRA2BGR);
            coarser.convertTo(coarser, CV_32F, 1. / 255);
        }
        (k == 0 ? AddDetail<uint8_t> : AddDetail<float>)(level, coarser, weights[k], sum[k]);
        level = coarser;
    }
}

cv::Mat Collapsed(Pyramid levels)
{
    for (; levels.size() > 1; levels.pop_back()) {
        cv::Mat& finer = levels[levels.size() - 2];
        cv::parallel_for_({0, finer.rows}, [&](const cv::Range& rows) {
            std::vector<float> buffer, enlarged(3 * size_t(finer.cols));
            for (int y = rows.start; y < rows.end; ++y) {
                EnlargeRow(levels.back(), y, finer.cols, buffer, enlarged.data());
                float* to = finer.ptr<float>(y);
                std::transform(enlarged.begin(), enlarged.end(), to, to, std::plus());
            }
        });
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
    Pyramid sum;
    for (size_t index = 0; index < pictures.size(); ++index, steps.Step()) {
        Pyramid weights;
        cv::buildPyramid(WeightOf(pictures, index, winners), weights, top);
        AddWeighted(pictures[index], weights, sum);
    }
    return Collapsed(std::move(sum));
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
