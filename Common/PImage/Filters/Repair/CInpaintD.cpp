#include "Common/PImage/Filters/Repair/CInpaintD.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Repair/CRepairBrush.h"
#include "Common/PImage/Filters/Repair/InpaintPlan.h"
#include "Common/PImage/Masks.h"
#include "Common/PImage/Private/SampleRows.h"

namespace orv {

namespace {

constexpr int Marked = 128;

QRect Grown(const QRect& rect, int by)
{
    return rect.adjusted(-by, -by, by, by);
}

int GetWorkingScale(QSize picture, int marked)
{
    return std::min(picture.width(), picture.height()) < 500 ? 1 : marked < 375'000 ? 2 : marked < 1'500'000 ? 4 : 8;
}

template<typename Sample, typename Buffer>
auto* PixelOf(Buffer& picture, QPoint at)
{
    return RowOf<Sample>(picture, picture.GetHeight() - 1 - at.y()) + at.x() * picture.GetChannelCount();
}

// A cell of the copy is a hole as soon as one of its pixels is.
InpaintScene Reduce(const CDIB& picture, const CDIB& mask, const QRect& area, int scale)
{
    InpaintScene scene((area.width() + scale - 1) / scale, (area.height() + scale - 1) / scale);
    const auto reduceCell = [&]<typename Sample>(Sample, QPoint cell) {
        const QRect block = QRect(area.topLeft() + cell * scale, QSize(scale, scale)) & area;
        std::array<int, 3> sum{};
        for (int y = block.top(); y <= block.bottom(); ++y) {
            const Sample* pixel = PixelOf<Sample>(picture, {block.left(), y});
            const uint8_t* marks = mask.GetScanLine(mask.GetHeight() - 1 - y) + block.left();
            for (int x = 0; x < block.width(); ++x, pixel += picture.GetChannelCount()) {
                for (size_t channel = 0; channel < 3; ++channel)
                    sum[channel] += ToSample<uint8_t>(pixel[channel]);
                scene.hole[cell] |= marks[x] != 0;
            }
        }
        for (size_t channel = 0; channel < 3; ++channel)
            scene.colours[cell][channel] = uint8_t(sum[channel] / (block.width() * block.height()));
    };
    (void)ParallelRows(scene.hole.GetRect().height(), 8, [&](int first, int end) {
        for (int y = first; y < end; ++y)
            for (int x = 0; x < scene.hole.GetRect().width(); ++x)
                WithSamples(picture, [&](auto sample) { reduceCell(sample, {x, y}); });
    });
    return scene;
}

// `patch` shows the part `place` of the picture; the step counts in cells of `area`.
template<typename Sample>
void LayPatch(CDIB& patch, const QRect& place, const CDIB& picture, const QRect& area, int scale, const FillStep& step)
{
    const QRect target(area.topLeft() + step.target.topLeft() * scale, step.target.size() * scale);
    const QPoint offset = step.offset * scale;
    ForEachPoint(target & place, [&](QPoint at) {
        const QPoint inTarget = at - target.topLeft();
        const float weight = step.weights[{inTarget.x() / scale, inTarget.y() / scale}];
        const QPoint from(std::min(at.x() + offset.x(), area.right()), std::min(at.y() + offset.y(), area.bottom()));
        const Sample* lent = PixelOf<Sample>(picture, from);
        Sample* own = PixelOf<Sample>(patch, at - place.topLeft());
        for (int channel = 0; channel < 3; ++channel)
            own[channel] = Sample(std::lerp(float(own[channel]), float(lent[channel]), weight) + 0.5F);
    });
}

} // namespace

CInpaintD::CInpaintD()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

bool CInpaintD::IsTooLarge(const CDIBPtr& mask)
{
    return IP_ThresholdMask(mask, Marked).count > int64_t(mask->GetWidth()) * mask->GetHeight() / 2;
}

CDIBPtr CInpaintD::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& settings = static_cast<const CInpaintDParams&>(params);
    if (!source->IsSameSize(settings.m_pMask) || IsTooLarge(settings.m_pMask))
        return {};
    const ThresholdResult hole = IP_ThresholdMask(settings.m_pMask, Marked);
    const CDIBPtr result = hole.mask ? CDIBFactory::GetInstance()->Clone(source) : CDIBPtr();
    if (!result || hole.count == 0)
        return result;

    // What no patch reaches keeps this: the colours of the rim, drawn smoothly over the hole.
    const QRect place = Grown(hole.bounds, 1) & source->GetRect();
    const CDIBPtr patch = CDIBFactory::GetInstance()->GetSimilarDIB(*source, place.width(), place.height());
    if (!patch || !IP_Fill(patch, {}))
        return {};
    SeamlessCloneRegion(*result, *patch, place.topLeft(), *hole.mask);
    IP_CopyRect(result, place, patch, {});

    const int patchSize = std::max(std::min(source->GetWidth(), source->GetHeight()) / 8, 5) | 1;
    const int scale = GetWorkingScale(source->GetSize(), hole.count);
    const QRect area = Grown(hole.bounds, 2 * patchSize) & source->GetRect();
    const auto steps
        = PlanInpainting(Reduce(*result, *hole.mask, area, scale), patchSize / scale, params.ProgressFunction());
    if (!steps)
        return {};
    for (const FillStep& step : *steps)
        WithSamples(
            *source, [&]<typename Sample>(Sample) { LayPatch<Sample>(*patch, place, *source, area, scale, step); });
    SeamlessCloneRegion(*result, *patch, place.topLeft(), *hole.mask);
    return result;
}

} // namespace orv
