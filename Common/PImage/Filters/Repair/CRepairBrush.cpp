#include "Common/PImage/Filters/Repair/CRepairBrush.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Private/SampleRows.h"

#include <cmath>
#include <cstring>
#include <numbers>

namespace orv {

namespace {

CDIBPtr Cut(const CDIBPtr& picture, const QRect& area)
{
    CCropParams crop;
    crop.m_cropRect = area;
    return CCrop().Apply(picture, crop);
}

CDIBPtr Blurred(const CDIBPtr& picture, float radius, const CFilterParams& run)
{
    auto blur = StepOf<CGaussianBlurParams>(run);
    blur.m_radius = radius;
    blur.m_integerRadius = true;
    return picture && radius >= 1 ? CGaussianBlur().Apply(picture, blur) : picture;
}

// Empty unless the settings suit the picture.
QRect AreaToMend(const CDIBPtr& source, const CRepairBrushParams& stroke)
{
    if (!stroke.m_pImage || stroke.m_pImage->GetBitCount() != 8 || !stroke.m_pImage->IsSameSize(source))
        return {};
    return CRepairBrush::ClipRects(source->GetSize(), stroke.m_bounds, stroke.m_position);
}

} // namespace

CDIBPtr FillFromOutside(const CDIBPtr& source, const QRect& area, const QPolygon& line, int diameter)
{
    const CDIBPtr filled = Cut(source, area);
    if (!filled || line.empty() || diameter < 1)
        return filled;
    const double radius = diameter / 2.0;
    const int bytes = source->GetBytesPerPixel();
    const auto fan = [&](QPoint centre, double direction, double halfWidth) {
        for (double turn = -halfWidth; turn < halfWidth; turn += 1 / radius) {
            const double cosine = std::cos(direction + turn), sine = std::sin(direction + turn);
            const auto along = [&](double way) { return centre + QPoint(int(way * cosine), int(way * sine)); };
            for (int step = 0; step < radius; ++step) {
                const QPoint to = along(step), from = along(radius + std::min(step / 8.0, 1.0));
                if (!area.contains(to) || !source->GetRect().contains(from))
                    break;
                std::memcpy(filled->GetScanLine(area.bottom() - to.y()) + (to.x() - area.left()) * bytes,
                    source->GetScanLine(source->GetHeight() - 1 - from.y()) + from.x() * bytes, size_t(bytes));
            }
        }
    };
    const auto towards = [](QPoint way) { return std::atan2(way.y(), way.x()); };
    constexpr double degree = std::numbers::pi / 180;
    if (line.size() < 3) {
        fan(line[0], 0, 180 * degree);
        return filled;
    }
    fan(line[0], towards(line[0] - line[2]), 100 * degree);
    fan(line.back(), towards(line.back() - line[line.size() - 2]), 100 * degree);
    for (qsizetype i = 2; i + 2 < line.size(); ++i) {
        const QRect run = QPolygon(line.sliced(i - 2, 5)).boundingRect();
        for (const double side : {-90, 90}) // a straight run leaves no gaps between its rays
            fan(line[i], towards(line[i + 2] - line[i - 2]) + side * degree,
                (run.width() == 1 || run.height() == 1 ? 1 : 15) * degree);
    }
    return filled;
}

CRepairBrush::CRepairBrush()
    : CImageFilter({FormatBGR24, FormatRGBA64})
{
}

QRect CRepairBrush::ClipRects(QSize picture, const QRect& area, QPoint offset)
{
    return area & QRect({}, picture) & QRect(-offset, picture);
}

CDIBPtr CRepairBrush::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto stroke = Clamped<CRepairBrushParams>(params);
    const QRect area = AreaToMend(source, stroke);
    if (area.isEmpty())
        return {};
    const auto nib = float(stroke.m_nibWidth);
    const CDIBPtr mask = Blurred(Cut(stroke.m_pImage, area), float(stroke.m_feathering), stroke);
    const CDIBPtr patch = Cut(source, area.translated(stroke.m_position)), smooth = Blurred(patch, nib * 0.6F, stroke);
    const CDIBPtr ground
        = Blurred(FillFromOutside(source, area, stroke.m_points, stroke.m_nibWidth), nib * 0.2F, stroke);
    const CDIBPtr result = CDIBFactory::GetInstance()->Clone(source);
    if (!mask || !smooth || !ground || !result)
        return {};

    const int channels = source->GetChannelCount();
    WithSamples(*source, [&]<typename Sample>(Sample) {
        ForEachRow(*patch, [&](int y) {
            const Sample *fine = RowOf<Sample>(*patch, y), *soft = RowOf<Sample>(*smooth, y),
                         *base = RowOf<Sample>(*ground, y);
            Sample* to = RowOf<Sample>(*result, source->GetHeight() - 1 - area.bottom() + y) + area.left() * channels;
            for (int x = 0, at = 0; x < area.width(); ++x, at += channels) {
                const int texture
                    = (fine[at] + fine[at + 1] + fine[at + 2] - soft[at] - soft[at + 1] - soft[at + 2]) / 3;
                for (int c = at; c < at + 3; ++c)
                    to[c] += Sample(
                        (std::clamp<int>(base[c] + texture, 0, Sample(~0)) - to[c]) * mask->GetScanLine(y)[x] / 255);
            }
        });
    });
    return result;
}

CBlendedCloneBrush::CBlendedCloneBrush()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CBlendedCloneBrush::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto& stroke = static_cast<const CRepairBrushParams&>(params);
    const QRect area = AreaToMend(source, stroke);
    if (area.isEmpty())
        return {};
    const CDIBPtr patch = Cut(source, area.translated(stroke.m_position)),
                  result = CDIBFactory::GetInstance()->Clone(source);
    if (!patch || !result)
        return {};
    SeamlessCloneRegion(*result, *patch, area.topLeft(), *stroke.m_pImage);
    return result;
}

} // namespace orv
