#include "Common/PImage/Filters/Noise/CPyramidNoiseRemoval.h"

#include "Common/PImage/Colour/YCbCr.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Filters/Detail/CLaplacianPyramid.h"
#include "Common/PImage/Filters/Noise/PlaneDenoise.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

using Levels = std::array<NoiseLevelSettings, 4>;

Levels Scaled(Levels levels, double amount, double factor, double smoothing, bool scalesPasses)
{
    const ptrdiff_t gone = amount < 0.375 ? 2 : amount < 0.75 ? 1 : 0;
    amount *= std::array{1, 4, 8}[size_t(gone)];
    const NoiseLevelSettings coarsest = levels[3];
    std::fill(std::shift_left(levels.begin(), levels.end(), gone), levels.end(), NoiseLevelSettings());
    levels[3] = gone == 1 ? levels[3] : coarsest;
    for (NoiseLevelSettings& level : levels) {
        level.blendStrength = std::min(level.blendStrength * smoothing, 1.0);
        level.coringThreshold *= factor * amount;
        level.rangeSigma *= factor * amount;
        level.medianWeight = std::min(std::min(level.medianWeight * smoothing, 1.0) * amount, 1.0);
        level.passes = scalesPasses && level.passes ? int(level.passes * factor) + 1 : level.passes;
    }
    return levels;
}

// The picture at a level, less some of the weak detail that it has more than the next.
CDIBPtr Cored(const CDIBPtr& level, const CDIBPtr& next, const NoiseLevelSettings& how, const Progress& progress)
{
    const CDIBPtr result = CDIBFactory::GetInstance()->Clone(level);
    const auto threshold = float(std::round(how.coringThreshold) * 256), blend = float(how.blendStrength);
    if (threshold <= 0 || blend <= 0)
        return result;
    const auto core = [&](int y) {
        const uint16_t* own = RowOf<uint16_t>(*level, y);
        uint16_t* to = RowOf<uint16_t>(*result, y);
        std::transform(own, own + level->GetWidth(), to, to, [=](float value, float stored) {
            const float detail = stored - 32767;
            return uint16_t(Saturate(value - detail * std::max(1 - std::abs(detail) / threshold, 0.0F) * blend, 65535));
        });
    };
    return CLaplacianPyramid().ExpandCombine(next, result, CLaplacianPyramid::Combine::Subtract, progress)
            && EachRow(level->GetHeight(), progress, core)
        ? result
        : CDIBPtr();
}

// Neighbours count less the more they differ.
CDIBPtr DiskMean(const CDIBPtr& plane, const NoiseLevelSettings& how, const Progress& progress)
{
    if (!plane || how.blendStrength <= 0 || how.rangeSigma <= 0)
        return plane;
    const int radius = std::clamp(how.diskRadius, 0, 16), width = plane->GetWidth();
    const auto unit = float(2 / (how.rangeSigma * 65535)), blend = float(how.blendStrength);
    return MakeRows(*plane, ProgressOnly(progress), [&](int y, uint8_t* row) {
        const uint16_t* own = RowOf<uint16_t>(*plane, y);
        std::vector<float> buffer(2 * size_t(width));
        float *sums = buffer.data(), *weights = sums + width;
        for (int up = std::max(-radius, -y); up <= std::min(radius, plane->GetHeight() - 1 - y); ++up) {
            const uint16_t* other = RowOf<uint16_t>(*plane, y + up);
            for (int reach = int(std::sqrt(radius * radius - up * up)), way = -reach; way <= reach; ++way)
                for (int x = std::max(-way, 0), end = std::min(width, width - way); x < end; ++x) {
                    const auto difference = float(other[x + way] - own[x]);
                    const float weight = 1 / (1 + difference * difference * unit * unit);
                    sums[x] += weight * difference;
                    weights[x] += weight;
                }
        }
        for (int x = 0; x < width; ++x)
            reinterpret_cast<uint16_t*>(row)[x]
                = uint16_t(Saturate(float(own[x]) + blend * sums[x] / weights[x], 65535));
    });
}

CDIBPtr Denoise(const CDIBPtr& plane, const Levels& levels, const Progress& progress)
{
    CLaplacianPyramid pyramid;
    const int count = std::min(int(std::log2(std::min(plane->GetWidth(), plane->GetHeight()))) + 1, 5);
    if (!pyramid.BuildGaussian(DirectionalMedianBlend(plane, levels[0].medianWeight, PartOf(progress, 0, 0.2)), count,
            PartOf(progress, 0.2, 0.25)))
        return {};
    CDIBPtr result = pyramid.GetLevel(count - 1);
    for (int index = count - 2; index >= 0 && result; --index) {
        const NoiseLevelSettings& how = levels[size_t(index)];
        const Progress part = PartOf(progress, 0.25 + 0.1875 * (3 - index), 0.25 + 0.1875 * (3 - index));
        const CDIBPtr cored = Cored(pyramid.GetLevel(index), pyramid.GetLevel(index + 1), how, part);
        result = CarryChangeDown(pyramid.GetLevel(index + 1), result, cored, part) ? cored : CDIBPtr();
        for (int pass = 0; pass < std::min(how.passes, 16); ++pass)
            result = DiskMean(
                DirectionalMedianBlend(result, pass == 0 && index > 0 ? how.medianWeight : 0, part), how, part);
    }
    return result;
}

} // namespace

CPyramidNoiseRemoval::CPyramidNoiseRemoval()
    : CImageFilter({FormatRGBA64})
{
}

CDIBPtr CPyramidNoiseRemoval::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CPyramidNoiseRemovalParams>(params);
    if (source->GetPixelFormat() != FormatRGBA64)
        return {};
    const CDIBPtr result = CDIBFactory::GetInstance()->Clone(source);
    if (wanted.m_amount < 0.125)
        return result;
    const QSize size = source->GetSize();
    std::array planes{NewGray(size, true), NewGray(size, true), NewGray(size, true)};
    if (!result || std::ranges::any_of(planes, &CDIBPtr::IsEmpty))
        return {};
    const auto row = [&](size_t plane, int y) { return RowOf<uint16_t>(*planes[plane], y); };
    ForEachRow(*source,
        [&](int y) { RgbRowToYCbCr(RowOf<uint16_t>(*source, y), row(0, y), row(1, y), row(2, y), size.width(), 4); });
    const Levels luma
        = Scaled(wanted.m_lumaLevels, wanted.m_amount, wanted.m_lumaFactor, wanted.m_lumaSmoothingFactor, false);
    const Levels chroma = Scaled(wanted.m_chromaLevels, wanted.m_amount, wanted.m_chromaFactor, 1, true);
    for (size_t i = 0; i < planes.size(); ++i)
        if (!(planes[i] = Denoise(planes[i], i == 0 ? luma : chroma, PartOf(params, double(i) / 3, double(i + 1) / 3))))
            return {};
    ForEachRow(*source,
        [&](int y) { YCbCrRowToRgb(row(0, y), row(1, y), row(2, y), RowOf<uint16_t>(*result, y), size.width(), 4); });
    return result;
}

} // namespace orv
