#include "Common/PImage/Filters/Edges/CFurryEdges.h"

#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Edges/CConvolve.h"
#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"

namespace orv {

namespace {

struct Path {
    std::vector<QPoint> points; // from the root
    int lowest = 0, highest = 0;
};

struct Hair {
    int x, length;
    const Path* pPath;
    Rgb colour;
};

std::vector<Path> MakePaths(int length, const CFurryEdgesParams& wanted)
{
    std::vector<Path> paths(30);
    for (int index = 0; Path & path : paths) {
        CDice dice(std::max(wanted.m_randomSeed, 1), ++index + (1 << 24));
        const double angle = (wanted.m_angle + dice.Between(-wanted.m_variance, wanted.m_variance)) * Degree,
                     sine = std::sin(angle), cosine = std::cos(angle);
        for (int along = 1, aside = 0; along <= length; ++along) {
            aside += 2 * dice.Throw(2) - 1;
            const QPoint point = path.points.emplace_back(
                QPointF(aside * cosine - along * sine, aside * sine + along * cosine).toPoint());
            path.lowest = std::min(path.lowest, point.y());
            path.highest = std::max(path.highest, point.y());
        }
    }
    return paths;
}

// A hair ends at the border of the picture.
Hair GrowHair(const CDIB& source, QPoint root, const Path& path, const CFurryEdgesParams& wanted)
{
    const auto end = std::ranges::find_if_not(
        path.points, [&, picture = source.GetRect()](QPoint point) { return picture.contains(root + point); });
    Hair hair{root.x(), int(end - path.points.begin()), &path, ToRgb(wanted.m_color)};
    if (wanted.m_useOriginalColor && hair.length > 0) {
        Rgb sum;
        for (const QPoint point : std::span(path.points.begin(), end)) {
            const Rgb colour = ColourAt(source, root.x() + point.x(), root.y() + point.y());
            sum = {sum.red + colour.red, sum.green + colour.green, sum.blue + colour.blue};
        }
        hair.colour = EachChannel(sum, [&](int all) { return all / hair.length; });
    }
    return hair;
}

} // namespace

CFurryEdges::CFurryEdges()
    : CImageFilter({FormatBGR24})
{
}

CDIBPtr CFurryEdges::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CFurryEdgesParams>(params);
    const CDIBPtr ground = Intermediate(source, "ground", {}, [&] { return MakeDrawingGround(source); });
    CConvolve convolve;
    const CDIBPtr edges
        = Gray8Of(Intermediate(ground, convolve, WithKernel(StepOf<CConvolveParams>(params, 0, 0.2), wanted.m_filter)));
    const CDIBPtr fur = edges ? NewLike(ground, ground->GetSize()) : CDIBPtr();
    if (!IP_Fill(fur, {}, 0))
        return {};
    const int height = ground->GetHeight();
    const std::vector<Path> paths
        = MakePaths(std::max(int(wanted.m_furLength * ground->GetDiagonal() * 0.0002), 1), wanted);
    std::vector<std::vector<Hair>> rows(static_cast<size_t>(height));
    const auto grow = [&](int y) {
        CDice dice(std::max(wanted.m_randomSeed, 1), y);
        for (int x = 0; x < ground->GetWidth(); ++x)
            if (edges->GetScanLine(y)[x] > wanted.m_threshold && dice.Throw(1000) < wanted.m_frequency)
                rows[size_t(y)].push_back(GrowHair(*ground, {x, y}, paths[size_t(dice.Throw(30))], wanted));
    };
    // Each band draws its share of all hairs, the later over the earlier.
    const int bandHeight = std::max(height / 32, 16);
    const auto draw = [&](int band) {
        const int first = band * bandHeight, end = first + bandHeight;
        for (int y = 0; y < height; ++y)
            for (const Hair& hair : rows[size_t(y)]) {
                const bool isNear = y + hair.pPath->highest >= first && y + hair.pPath->lowest < end && hair.length > 1;
                const QPoint* points = hair.pPath->points.data();
                for (int step = 0; isNear && step < hair.length; ++step) {
                    const QPoint at = QPoint(hair.x, y) + points[step];
                    if (at.y() >= first && at.y() < end) {
                        uint8_t* pixel = fur->GetScanLine(at.y()) + 4 * at.x();
                        StoreRgb(hair.colour, pixel);
                        pixel[3] = uint8_t(255 - 255 * step / hair.length);
                    } else // a step is less than two rows
                        step += std::max(first - at.y(), at.y() - end) / 2;
                }
            }
    };
    return EachRow(height, PartOf(params, 0.2, 0.4), grow)
            && EachRow((height - 1) / bandHeight + 1, PartOf(params, 0.4, 0.6), draw, 1)
        ? LayOver(
            wanted.m_useOriginalCanvasColor ? source : FilledLike(source, source->GetSize(), wanted.m_canvasColor), fur,
            StepOf<ProgressOnly>(params, 0.6, 1))
        : CDIBPtr();
}

} // namespace orv
