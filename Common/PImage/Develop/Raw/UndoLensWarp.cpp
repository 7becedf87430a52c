#include "Common/PImage/Develop/Raw/UndoLensWarp.h"

#include "Common/PImage/CDIBFactory.h"

namespace orv {

namespace {

using Four = std::array<float, 4>;

Four CubicWeights(float t)
{
    return {
        ((2 - t) * t - 1) * t / 2, ((3 * t - 5) * t * t + 2) / 2, ((4 - 3 * t) * t + 1) * t / 2, (t - 1) * t * t / 2};
}

// All four samples, at a place that counts whole numbers at the middles of pixels, from the top.
Four SampleAt(const CDIB& picture, QPointF place)
{
    const int right = picture.GetWidth() - 1, bottom = picture.GetHeight() - 1;
    const double x = std::clamp<double>(place.x(), 0, right), y = std::clamp<double>(place.y(), 0, bottom);
    const Four across = CubicWeights(float(x - int(x))), down = CubicWeights(float(y - int(y)));
    const uint8_t* const bits = picture.GetBits();
    Four sum{};
    for (int j = 0; j < 4; ++j) {
        const auto* row = reinterpret_cast<const uint16_t*>(
            bits + picture.GetStride() * size_t(bottom - std::clamp(int(y) + j - 1, 0, bottom)));
        for (int i = 0; i < 4; ++i) {
            const uint16_t* pixel = row + 4 * std::clamp(int(x) + i - 1, 0, right);
            for (size_t c = 0; c < 4; ++c)
                sum[c] += across[size_t(i)] * down[size_t(j)] * float(pixel[c]);
        }
    }
    return sum;
}

// Both from the centre, in parts of the way to the farthest corner.
QPointF Bent(const LensWarp::Plane& plane, QPointF place)
{
    const double x = place.x(), y = place.y(), squared = std::min(x * x + y * y, 1.0);
    const auto& [k0, k1, k2, k3] = plane.radial;
    const auto& [t0, t1] = plane.tangential;
    return place * (k0 + squared * (k1 + squared * (k2 + squared * k3)))
        + QPointF(t1 * (squared + 2 * x * x) + 2 * t0 * x * y, t0 * (squared + 2 * y * y) + 2 * t1 * x * y);
}

} // namespace

CDIBPtr UndoLensWarp(const CDIBPtr& picture, const LensWarp& warp, const Progress& progress)
{
    const auto isStraight = [](const LensWarp::Plane& plane) {
        return plane.radial == LensWarp::Plane().radial && plane.tangential == LensWarp::Plane().tangential;
    };
    if (!picture || std::ranges::all_of(warp.planes, isStraight))
        return picture;
    const int width = picture->GetWidth(), height = picture->GetHeight();
    const CDIBPtr result = CDIBFactory::GetInstance()->GetDIB(width, height, 64);
    if (!result)
        return {};
    result->AddFlags(picture->GetFlags());

    const QPointF middle(warp.centre.x() * width, warp.centre.y() * height), centre = middle - QPointF(0.5, 0.5);
    const double radius
        = std::hypot(std::max(middle.x(), width - middle.x()), std::max(middle.y(), height - middle.y()));
    const auto rows = [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            auto* to = reinterpret_cast<uint16_t*>(result->GetScanLine(height - 1 - y));
            for (int x = 0; x < width; ++x) {
                const QPointF place = (QPointF(x, y) - centre) / radius;
                Four samples{};
                for (size_t c = 0; c < 4; ++c) {
                    if (c < warp.planes.size())
                        samples = SampleAt(*picture, centre + Bent(warp.planes[c], place) * radius);
                    *to++ = uint16_t(std::clamp(samples[c] + 0.5F, 0.0F, 65535.0F));
                }
            }
        }
    };
    return ParallelRows(height, 16, rows, progress) ? result : CDIBPtr();
}

} // namespace orv
