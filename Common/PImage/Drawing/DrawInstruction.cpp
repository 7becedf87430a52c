#include "Common/PImage/Drawing/DrawInstruction.h"

#include "Common/PImage/Drawing/CGradientField.h"
#include "Common/PImage/Drawing/ShapeInstructions.h"
#include "Common/PImage/Drawing/ShapeOutlines.h"
#include "Common/PImage/Filters/Selection/CMagicWandSelector.h"
#include "Common/PImage/Measure.h"

#include <QImage>
#include <QPainter>

namespace orv {

namespace {

constexpr int BandHeight = 64, PatchHeight = 1024;

BlendMode ModeOf(const DrawingInstruction& instruction)
{
    return BlendMode(std::max(instruction.BlendMode, 0));
}

int WeightOf(int opacityPercent)
{
    return 0xFFFF * std::clamp(opacityPercent, 0, 100) / 100;
}

// Evenly spaced, from the first colour to the second.
std::vector<PackedPixel> MakeRamp(const CDIB& picture, ColorRef first, ColorRef second, int count)
{
    std::vector<PackedPixel> ramp;
    for (int i = 0; i < count; ++i) {
        const auto channel = [&](int index) {
            const double from = uint32_t(first) >> 8 * index & 255, to = uint32_t(second) >> 8 * index & 255;
            return uint16_t(257 * (from + (to - from) * i / (count - 1)) + 0.5);
        };
        ramp.emplace_back(picture, std::array<uint16_t, 4>{channel(0), channel(1), channel(2), 0xFFFF});
    }
    return ramp;
}

QImage Cover(std::span<const QPainterPath> paths, const QRect& band)
{
    QImage coverage(band.size(), QImage::Format_Alpha8);
    coverage.fill(0);
    QPainter painter(&coverage);
    painter.setRenderHint(QPainter::Antialiasing);
    for (const QPainterPath& path : paths) {
        QPainterPath own; // a path caches what is worked out while it is painted, so threads can't share one
        own.addPath(path);
        own.setFillRule(path.fillRule());
        painter.fillPath(own.translated(-band.topLeft()), Qt::black);
    }
    return coverage;
}

void PaintShape(
    CDIB& patch, const QTransform& toPatch, QSize picture, const CShapeInstructions& shape, const CDIBPtr& selection)
{
    ShapeOutlines outlines = MakeShapeOutlines(shape, picture);
    for (QPainterPath& path : outlines.covered)
        path = toPatch.map(path);
    outlines.filled = toPatch.map(outlines.filled);
    const QRect area = (outlines.GetBounds() & patch.GetRect()).toAlignedRect();
    const std::vector<PackedPixel> colours = MakeRamp(patch, shape.LineColour, shape.FillColour, 256);
    const int opacity = WeightOf(shape.Opacity);

    std::ignore = ParallelRows((area.height() + BandHeight - 1) / BandHeight, 1, [&](int first, int end) {
        std::vector<uint16_t> weights(size_t(area.width()));
        std::vector<PackedPixel> paint(weights.size(), colours[0]);
        for (int index = first; index < end; ++index) {
            const QRect band = QRect(area.left(), area.top() + index * BandHeight, area.width(), BandHeight) & area;
            const QImage covered = Cover(outlines.covered, band), filled = Cover({&outlines.filled, 1}, band);
            for (int y = 0; y < band.height() && !covered.isNull() && !filled.isNull(); ++y) {
                const uint8_t *share = covered.constScanLine(y), *inside = filled.constScanLine(y);
                for (size_t x = 0; x < weights.size(); ++x) {
                    weights[x] = uint16_t(share[x] * opacity / 255);
                    paint[x] = colours[inside[x]];
                }
                PaintRow(patch, {band.left(), band.top() + y}, weights,
                    selection ? PixelAt(*selection, band.left(), band.top() + y) : nullptr,
                    {.pixels = paint[0].bytes.data(), .step = sizeof(PackedPixel), .mode = ModeOf(shape)});
            }
        }
    });
}

void PaintGradient(CDIB& patch, const QTransform& toPatch, QSize picture, const CGradientInstructions& gradient,
    const CDIBPtr& selection)
{
    const CGradientField field(gradient, picture, toPatch);
    const int steps = patch.Is16BitPerChannel() ? 65535 : 255;
    const std::vector<PackedPixel> colours = gradient.IsRadial
        ? MakeRamp(patch, gradient.FirstColour, gradient.SecondColour, steps + 1)
        : MakeRamp(patch, gradient.SecondColour, gradient.FirstColour, steps + 1);
    const std::vector<uint16_t> weights(size_t(patch.GetWidth()), uint16_t(WeightOf(gradient.Opacity)));
    const QPoint corner(-qRound(toPatch.dx()), -qRound(toPatch.dy()));

    std::ignore = ParallelRows(patch.GetHeight(), 16, [&](int first, int end) {
        std::vector<float> values(weights.size());
        std::vector<PackedPixel> paint(weights.size(), colours[0]);
        for (int y = first; y < end; ++y) {
            field.GetRow(y, values);
            for (size_t x = 0; x < values.size(); ++x)
                paint[x] = colours[size_t(
                    std::min(int(values[x] * float(steps) + GetDither(corner.x() + int(x), corner.y() + y)), steps))];
            PaintRow(patch, {0, y}, weights, selection ? PixelAt(*selection, 0, y) : nullptr,
                {.pixels = paint[0].bytes.data(), .step = sizeof(PackedPixel), .mode = ModeOf(gradient)});
        }
    });
}

} // namespace

void PaintInstruction(CDIB& patch, const QTransform& toPatch, QSize picture, const DrawingInstruction& instruction,
    const CDIBPtr& selection)
{
    if (const auto* shape = dynamic_cast<const CShapeInstructions*>(&instruction))
        PaintShape(patch, toPatch, picture, *shape, selection);
    else if (const auto* gradient = dynamic_cast<const CGradientInstructions*>(&instruction))
        PaintGradient(patch, toPatch, picture, *gradient, selection);
}

PaintedPart PaintFill(
    const CDIBPtr& picture, const CFillInstructions& fill, const CDIBPtr& selection, const Progress& progress)
{
    const QPoint seed = ToStrokePixel(fill.Seed, picture->GetSize());
    CMagicWandSelectorParams wand;
    wand.m_seedX = std::clamp(seed.x(), 0, picture->GetWidth() - 1);
    wand.m_seedY = std::clamp(seed.y(), 0, picture->GetHeight() - 1);
    wand.m_seedColor = picture->GetPixelBGRA(wand.m_seedX, wand.m_seedY);
    wand.m_tolerance = fill.Tolerance;
    wand.m_contiguous = fill.Connected;
    wand.m_compareMode = WandMode::HueAndLightness;
    wand.m_progress = progress;
    const CDIBPtr alike = CMagicWandSelector().Apply(picture, wand);
    if (!alike)
        return {picture->GetRect(), {}};

    const bool isLimited = selection && selection->IsSameSize(picture);
    const QRect area = IP_GetContentBounds(alike) & (isLimited ? IP_GetContentBounds(selection) : picture->GetRect());
    const CDIBPtr patch = CutPart(picture, area);
    const PackedPixel colour(*picture, fill.Colour);
    const int opacity = WeightOf(fill.Opacity);
    const auto rows = [&](int first, int end) {
        std::vector<uint16_t> weights(size_t(area.width()));
        for (int y = first; y < end; ++y) {
            const uint8_t* share = PixelAt(*alike, area.left(), area.top() + y);
            std::transform(
                share, share + area.width(), weights.begin(), [=](int part) { return uint16_t(part * opacity / 255); });
            PaintRow(*patch, {0, y}, weights, isLimited ? PixelAt(*selection, area.left(), area.top() + y) : nullptr,
                {.pixels = colour.bytes.data(), .mode = ModeOf(fill)});
        }
    };
    return {area, patch && ParallelRows(area.height(), 16, rows) ? patch : CDIBPtr()};
}

bool DrawInstruction(IPaintSurface& surface, const DrawingInstruction& instruction,
    const BrushSurroundings& surroundings, const Progress& progress)
{
    if (const auto* stroke = dynamic_cast<const CAirbrushInstructions*>(&instruction))
        return DrawStroke(surface, *stroke, surroundings, progress);
    const QRect all = surface.GetRect();
    const CDIBPtr selection = surroundings.selection && surroundings.selection->GetSize() == all.size()
        ? surroundings.selection
        : CDIBPtr();
    if (const auto* fill = dynamic_cast<const CFillInstructions*>(&instruction)) {
        const CDIBPtr picture = surface.GetOriginal(all);
        const PaintedPart part = picture ? PaintFill(picture, *fill, selection, progress) : PaintedPart();
        return picture && (part.area.isEmpty() || surface.Put(part.pixels, part.area.topLeft()));
    }

    QRect area = selection ? IP_GetContentBounds(selection) : all;
    if (const auto* shape = dynamic_cast<const CShapeInstructions*>(&instruction))
        area = (MakeShapeOutlines(*shape, all.size()).GetBounds() & area).toAlignedRect();
    if (area.isEmpty())
        return !all.isEmpty();
    for (int top = area.top(); top <= area.bottom(); top += PatchHeight) { // no second copy of a large picture
        const QRect part = area & QRect(area.left(), top, area.width(), PatchHeight);
        const CDIBPtr patch = surface.GetOriginal(part), selected = CutPart(selection, part);
        if (!patch || (selection && !selected))
            return false;
        PaintInstruction(
            *patch, QTransform::fromTranslate(-part.left(), -part.top()), all.size(), instruction, selected);
        if (!surface.Put(patch, part.topLeft()))
            return false;
    }
    return true;
}

} // namespace orv
