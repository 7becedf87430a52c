#include "Common/PImage/Develop/Private/CSurfaceStage.h"

#include "Common/PImage/Convert.h"

namespace orv {

namespace {

CDIBPtr Product(const CDIB& one, const CDIB& other)
{
    const CDIBPtr product = NewPicture(one.GetSize(), 8);
    for (int y = 0; y < one.GetHeight(); ++y)
        std::transform(one.GetScanLine(y), one.GetScanLine(y) + one.GetWidth(), other.GetScanLine(y),
            product->GetScanLine(y), [](int a, int b) { return uint8_t((a * b + 127) / 255); });
    return product;
}

} // namespace

DevelopSurface CSurfaceStage::Get(const DevelopJob& job, const CDevelopGeometryMapper& mapper, const CDIBPtr& picture,
    const TargetingMasks& targeting, const PixelMove& move)
{
    const Progress progress = job.Part(0.2, 0.3);
    DevelopSurface surface{{}, move.whole, move.area};
    surface.pixels = m_pixels.Get(
        job, picture, job.geometry, move, [&] { return Needed(MovePixels(picture, mapper, move, progress)); });

    const PixelMove maskMove{move.whole, move.area, Interpolation::Bilinear};
    const auto moved = [&](const CDIBPtr& mask) {
        return Needed(
            MovePixels(Needed(IP_ConvertPixelFormat(mask, FormatGray8)), mapper, maskMove, job.Part(0.3, 0.3)));
    };
    for (const LocalEntry& local : CollectWeighted(job.params)) {
        const CDIBPtr &mask = local.entry->Mask, &target = targeting[local.slot];
        surface.weights[local.slot] = m_weights[local.slot].Get(job, mask, target, job.geometry, maskMove,
            [&] { return target ? Product(*moved(mask), *moved(target)) : moved(mask); });
    }
    return surface;
}

} // namespace orv
