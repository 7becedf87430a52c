#include "Common/Vision/Module/ImageFusion.h"

#include <opencv2/imgproc.hpp>

#include <array>
#include <bit>
#include <span>

namespace orv::MultiImageProcessing {

namespace {

using Pyramid = std::vector<cv::Mat>;

template<typename Body>
void ForEachRow(int count, const Body& body)
{
    cv::parallel_for_({0, count}, [&](const cv::Range& rows) {
        for (int y = rows.start; y < rows.end; ++y)
            body(y);
    });
}

// How sharp a picture is, and so which one wins, is told for cells of 2 x 2 pixels.
cv::Size CountCells(cv::Size size)
{
    return {(size.width + 1) / 2, (size.height + 1) / 2};
}

// Of the gradient of each pixel, in eight sharply tuned directions; opposite ones make one term.
void ComputeEnergies(int count, const float* across, const float* down, float* __restrict to)
{
    const auto ninth = [](float x) { return x * (x * x * x * x) * (x * x * x * x); };
    for (int x = 0; x < count; ++x) {
        const float square = across[x] * across[x] + down[x] * down[x] + 1e-20F;
        const float cosine = std::max(across[x] * across[x] / square, 1e-3F),
                    diagonal = std::min(std::max(across[x] * down[x] / square, -.499F), .499F);
        to[x] = std::sqrt(square) * (ninth(cosine) + ninth(1 - cosine) + ninth(.5F + diagonal) + ninth(.5F - diagonal));
    }
}

// The energies of each cell. All steps of a row are done while it is in the processor's cache.
cv::Mat_<float> ComputeCellEnergies(const cv::Mat_<uint8_t>& grey)
{
    double brightest = 0;
    cv::minMaxLoc(grey, nullptr, &brightest);
    const cv::Mat_<float> kernel = cv::getGaussianKernel(5, 1, CV_32F);
    const std::array bell{kernel(0), kernel(1), kernel(2)}; // from the end to the middle
    const float gain = 1 / (kernel(1) - kernel(0) + (kernel(2) - kernel(0)) / 2) / float(std::max(brightest, 1.));
    const std::array slope{gain * (kernel(1) - kernel(0)), gain * (kernel(2) - kernel(0)) / 2};

    const int width = grey.cols, last = grey.rows - 1;
    cv::Mat_<float> energies(CountCells(grey.size()));
    cv::parallel_for_({0, energies.rows}, [&](const cv::Range& cells) {
        std::vector<float> smooth(size_t(width) + 4), steep(smooth.size()), across(smooth.size()), down(smooth.size()),
            energy(smooth.size());
        for (int cellY = cells.start; cellY < cells.end; ++cellY) {
            float* const sum = energies[cellY];
            std::fill_n(sum, energies.cols, 0.F);
            for (const int y : {2 * cellY, std::min(2 * cellY + 1, last)}) {
                const auto row = [&](int at) { return grey[std::clamp(at, 0, last)]; };
                const uint8_t *a = row(y - 2), *b = row(y - 1), *c = row(y), *d = row(y + 1), *e = row(y + 2);
                for (int x = 0; x < width; ++x) {
                    smooth[size_t(x) + 2]
                        = bell[0] * float(a[x] + e[x]) + bell[1] * float(b[x] + d[x]) + bell[2] * float(c[x]);
                    steep[size_t(x) + 2] = slope[0] * float(a[x] - e[x]) + slope[1] * float(b[x] - d[x]);
                }
                for (std::vector<float>* const line : {&smooth, &steep}) {
                    (*line)[0] = (*line)[1] = (*line)[2];
                    (*line)[size_t(width) + 2] = (*line)[size_t(width) + 3] = (*line)[size_t(width) + 1];
                }
                for (size_t x = 0; x < size_t(width); ++x) {
                    across[x] = slope[0] * (smooth[x] - smooth[x + 4]) + slope[1] * (smooth[x + 1] - smooth[x + 3]);
                    down[x] = bell[0] * (steep[x] + steep[x + 4]) + bell[1] * (steep[x + 1] + steep[x + 3])
                        + bell[2] * steep[x + 2];
                }
                ComputeEnergies(width, across.data(), down.data(), energy.data());
                energy[size_t(width)] = energy[size_t(width) - 1];
                for (int cellX = 0; cellX < energies.cols; ++cellX)
                    sum[cellX] += energy[2 * size_t(cellX)] + energy[2 * size_t(cellX) + 1];
            }
        }
    });
    return energies;
}

// Summed by a tent of 16 pixels around each of two places, four pixels to either side. In bands, since the library
// filters on one core; a band sees the rows beyond it.
cv::Mat_<float> ComputeSharpness(const cv::Mat_<uint8_t>& grey)
{
    const cv::Mat_<float> energies = ComputeCellEnergies(grey);
    const cv::Mat_<float> tents = (cv::Mat_<float>(1, 11) << .25, .5, .75, 1, 1, 1, 1, 1, .75, .5, .25);
    cv::Mat_<float> sharpness(energies.size());
    cv::parallel_for_(
        {0, energies.rows},
        [&](const cv::Range& rows) {
            cv::sepFilter2D(energies.rowRange(rows), sharpness.rowRange(rows), CV_32F, tents, tents, {-1, -1}, 0,
                cv::BORDER_REPLICATE);
        },
        1 + energies.rows / 64);
    return sharpness;
}

struct Winners {
    // For each cell
    cv::Mat_<uint8_t> picture;
    cv::Mat_<uint16_t> covering; // how many pictures have it
    // For each pixel
    cv::Mat_<uint8_t> isWellExposed; // in the winner
};

bool CoversCell(const cv::Mat& picture, int cellX, int cellY)
{
    if (picture.channels() < 4)
        return true;
    for (const int y : {2 * cellY, std::min(2 * cellY + 1, picture.rows - 1)})
        for (const int x : {2 * cellX, std::min(2 * cellX + 1, picture.cols - 1)})
            if (picture.ptr(y)[4 * x + 3] >= 128)
                return true;
    return false;
}

Winners FindWinners(const std::vector<cv::Mat>& pictures, CSteps& steps)
{
    const cv::Size size = pictures.front().size(), cells = CountCells(size);
    Winners winners{{cells, 0}, {cells, 0}, {size, 0}};
    cv::Mat_<float> best(cells, -1.F);
    cv::Mat_<uint8_t> grey;
    for (size_t index = 0; index < pictures.size(); ++index, steps.Step()) {
        cv::cvtColor(pictures[index], grey, cv::COLOR_BGR2GRAY);
        const cv::Mat_<float> sharpness = ComputeSharpness(grey);
        steps.Check();
        const auto isWellExposed = [&](int y, int x) { // a tenth from either end it isn't
            return uint8_t(grey(y, x) >= 26 && grey(y, x) <= 229);
        };
        ForEachRow(cells.height, [&](int cellY) {
            for (int cellX = 0; cellX < cells.width; ++cellX) {
                if (!CoversCell(pictures[index], cellX, cellY))
                    continue;
                ++winners.covering(cellY, cellX);
                if (sharpness(cellY, cellX) <= best(cellY, cellX))
                    continue;
                best(cellY, cellX) = sharpness(cellY, cellX);
                winners.picture(cellY, cellX) = uint8_t(index);
                for (const int y : {2 * cellY, std::min(2 * cellY + 1, size.height - 1)})
                    for (const int x : {2 * cellX, std::min(2 * cellX + 1, size.width - 1)})
                        winners.isWellExposed(y, x) = isWellExposed(y, x);
            }
        });
    }
    return winners;
}

// All to the winner; where that is too dark or too bright, the pictures share alike. False: this one has no part in
// the row.
bool WeighRow(const std::vector<cv::Mat>& pictures, size_t index, const Winners& winners, int y, float* weights)
{
    const uint8_t *winner = winners.picture[y / 2], *isWellExposed = winners.isWellExposed[y];
    const uint16_t* const covering = winners.covering[y / 2];
    float most = 0;
    for (int x = 0, width = winners.isWellExposed.cols; x < width; ++x) {
        const int cell = x / 2;
        weights[x] = isWellExposed[x] || covering[cell] == 0 ? float(winner[cell] == index)
            : CoversCell(pictures[index], cell, y / 2)       ? 1 / float(covering[cell])
                                                             : 0;
        most = std::max(most, weights[x]);
    }
    return most > 0;
}

template<typename Sample>
constexpr float Unit = sizeof(Sample) == 1 ? 1.F / 255 : 1; // bytes count as parts of 255

// Row `y` of the picture at twice its size, which is so wide. It has three channels.
template<typename Sample>
void EnlargeRow(const cv::Mat& picture, int y, int width, std::vector<float>& buffer, float* __restrict to)
{
    const int count = 3 * picture.cols;
    const auto row = [&](int at) { return picture.ptr<Sample>(std::clamp(at, 0, picture.rows - 1)); };
    const Sample *before = row(y / 2 - 1), *own = row(y / 2), *after = row(y / 2 + 1);
    buffer.resize(size_t(count) + 6);
    float* __restrict mixed = buffer.data() + 3; // with a pixel more at either end
    if (y % 2)
        for (int i = 0; i < count; ++i)
            mixed[i] = Unit<Sample> / 2 * float(own[i] + after[i]);
    else
        for (int i = 0; i < count; ++i)
            mixed[i] = Unit<Sample> / 8 * float(before[i] + 6 * own[i] + after[i]);
    std::copy_n(mixed, 3, mixed - 3);
    std::copy_n(mixed + count - 3, 3, mixed + count);
    for (int x = 0; x < width; x += 2, mixed += 3, to += 6)
        for (int channel = 0; channel < 3; ++channel) {
            to[channel] = (mixed[channel - 3] + 6 * mixed[channel] + mixed[channel + 3]) / 8;
            if (x + 1 < width)
                to[channel + 3] = (mixed[channel] + mixed[channel + 3]) / 2;
        }
}

// Adds to the sum, by weight, what the row has more than that of the coarser level.
template<typename Sample>
void AddDetail(const cv::Mat& level, int y, const float* coarser, const float* weights, float* __restrict sum)
{
    const Sample* from = level.ptr<Sample>(y);
    for (int x = 0, channels = level.channels(); x < level.cols; ++x, from += channels, coarser += 3, sum += 3)
        for (int channel = 0; channel < 3; ++channel)
            sum[channel] += weights[x] * (Unit<Sample> * float(from[channel]) - coarser[channel]);
}

// Adds the Laplacian pyramid of a picture of floats, weighted, level by level.
void AddWeighted(cv::Mat level, const Pyramid& weights, Pyramid& sum)
{
    sum.resize(weights.size());
    for (size_t k = 0; k < weights.size(); ++k) {
        cv::Mat coarser;
        if (k + 1 < weights.size())
            cv::pyrDown(level, coarser);
        if (sum[k].empty())
            sum[k] = cv::Mat::zeros(level.size(), CV_32FC3);
        cv::parallel_for_({0, level.rows}, [&](const cv::Range& rows) {
            std::vector<float> buffer, around(3 * size_t(level.cols));
            for (int y = rows.start; y < rows.end; ++y) {
                if (!coarser.empty())
                    EnlargeRow<float>(coarser, y, level.cols, buffer, around.data());
                AddDetail<float>(level, y, around.data(), weights[k].ptr<float>(y), sum[k].ptr<float>(y));
            }
        });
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
                EnlargeRow<float>(levels.back(), y, finer.cols, buffer, enlarged.data());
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

// The finest level has most of the pixels and is never kept: its rows are made at the end, when the coarser ones are
// there. So a further picture takes a quarter of its own size.
void Fuse(const std::vector<cv::Mat>& pictures, CSteps& steps, const StoreRow& store)
{
    const Winners winners = FindWinners(pictures, steps);
    const cv::Size size = pictures.front().size();
    const int top = int(std::bit_width(unsigned(std::min(size.width, size.height)))) - 1;
    std::vector<cv::Mat> halves(pictures.size());
    Pyramid sum;
    cv::Mat_<float> weight(size);
    for (size_t index = 0; index < pictures.size() && top > 0; ++index, steps.Step()) {
        ForEachRow(size.height, [&](int y) { (void)WeighRow(pictures, index, winners, y, weight[y]); });
        cv::Mat half;
        cv::pyrDown(weight, half);
        Pyramid weights;
        cv::buildPyramid(half, weights, top - 1);
        cv::pyrDown(pictures[index], halves[index]);
        if (halves[index].channels() == 4)
            cv::cvtColor(halves[index], halves[index], cv::COLOR_BGRA2BGR);
        steps.Check();
        halves[index].convertTo(half, CV_32F, Unit<uint8_t>);
        AddWeighted(half, weights, sum);
    }
    weight.release();
    const cv::Mat coarser = top > 0 ? Collapsed(std::move(sum)) : cv::Mat();
    steps.Check();
    cv::parallel_for_({0, size.height}, [&](const cv::Range& rows) {
        std::vector<float> buffer, weights(size_t(size.width)), fused(3 * weights.size()), around(fused.size());
        for (int y = rows.start; y < rows.end; ++y) {
            coarser.empty() ? void(std::ranges::fill(fused, 0.F))
                            : EnlargeRow<float>(coarser, y, size.width, buffer, fused.data());
            for (size_t index = 0; index < pictures.size(); ++index) {
                if (!WeighRow(pictures, index, winners, y, weights.data()))
                    continue;
                if (!coarser.empty())
                    EnlargeRow<uint8_t>(halves[index], y, size.width, buffer, around.data());
                AddDetail<uint8_t>(pictures[index], y, around.data(), weights.data(), fused.data());
            }
            store(y, fused.data());
        }
    });
}

// Every contrast c, at every scale, becomes (0.9 c^0.4185)^(1/0.4185). That is c times a constant: the picture with
// such contrasts is the one whose brightness is raised to that constant, and nothing has to be solved for.
cv::Mat MapTones(cv::Mat picture)
{
    const float contrast = std::pow(.9F, 1 / .4185F);
    if (!Stretch(picture))
        return picture;
    ForEachRow(picture.rows, [&](int y) {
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
