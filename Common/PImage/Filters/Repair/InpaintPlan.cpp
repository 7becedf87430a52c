#include "Common/PImage/Filters/Repair/InpaintPlan.h"

#include <atomic>
#include <cmath>

namespace orv {

namespace {

using Colour = InpaintScene::Colour;

constexpr int Context = 5; // the known pixels around a hole that a patch is held against
constexpr int CoarseColumns = 8, CoarseRows = 7;
constexpr float NoMatch = std::numeric_limits<float>::max();

QRect Around(QPoint centre, int reach)
{
    return {centre - QPoint(reach, reach), centre + QPoint(reach, reach)};
}

// Counts the hole's pixels in any rectangle of an area at once.
class CHoleCounter {
public:
    CHoleCounter(const CPointMap<uint8_t>& hole, const QRect& area)
        : m_area(area)
        , m_sums(area.width() + 1, area.height() + 1)
    {
        ForEachPoint({{}, area.size()}, [&](QPoint at) {
            m_sums[at + QPoint(1, 1)]
                = hole[at + area.topLeft()] + m_sums[at + QPoint(1, 0)] + m_sums[at + QPoint(0, 1)] - m_sums[at];
        });
    }

    // `rect` touches the area.
    [[nodiscard]] float GetShare(const QRect& rect) const
    {
        const QRect part = (rect & m_area).translated(-m_area.topLeft());
        const QRect corners = part.adjusted(0, 0, 1, 1);
        const int count = m_sums[corners.bottomRight()] - m_sums[corners.topRight()] - m_sums[corners.bottomLeft()]
            + m_sums[corners.topLeft()];
        return float(count) / float(part.width() * part.height());
    }

private:
    QRect m_area;
    CPointMap<int> m_sums;
};

// Grows ever more slowly, so that a few stray pixels don't outweigh a good match.
float ColourDistance(const Colour& a, const Colour& b)
{
    constexpr int Coarseness = 16, Scale = 30;
    static const auto s_table = [] {
        std::vector<float> table(3 * 255 * 255 / Coarseness + 1);
        for (size_t index = 0; index < table.size(); ++index)
            table[index] = std::log1p(float(index * Coarseness) / (Scale * Scale));
        return table;
    }();
    int squares = 0;
    for (size_t channel = 0; channel < 3; ++channel)
        squares += (a[channel] - b[channel]) * (a[channel] - b[channel]);
    return s_table[size_t(squares / Coarseness)];
}

// How much the brightness changes over a distance, 0 to 255.
int GetEdge(const CPointMap<Colour>& colours, QPoint at, int reach)
{
    const auto grey = [&](int across, int down) {
        const Colour& colour = colours.Nearest(at.x() + across * reach, at.y() + down * reach);
        return (colour[0] + 2 * colour[1] + colour[2]) / 4;
    };
    const int across = grey(1, -1) + 2 * grey(1, 0) + grey(1, 1) - grey(-1, -1) - 2 * grey(-1, 0) - grey(-1, 1);
    const int down = grey(-1, 1) + 2 * grey(0, 1) + grey(1, 1) - grey(-1, -1) - 2 * grey(0, -1) - grey(1, -1);
    return std::min(int(std::hypot(across, down)), 255);
}

// Finds what one target is best filled with.
class CExemplarSearch {
public:
    CExemplarSearch(const InpaintScene& scene, const CHoleCounter& firstHole, const QRect& target)
        : m_colours(scene.colours)
        , m_firstHole(firstHole)
        , m_target(target)
    {
        constexpr int StrongEdge = 128, FrameWeight = 50, Thinning = 3;
        const CHoleCounter counter(scene.hole, target);
        const QRect inner = target.adjusted(1, 1, -1, -1);
        ForEachPoint(target, [&](QPoint at) {
            if (at.x() % Thinning == 0 && at.y() % Thinning == 0)
                (scene.hole[at] ? m_unknown : m_known).push_back(at);
            if (scene.hole[at])
                return;
            if (const float near = counter.GetShare(Around(at, Context)); near > 0) {
                const bool isEdge = counter.GetShare(Around(at, 1)) == 0 && GetEdge(m_colours, at, 1) > StrongEdge;
                m_probes.push_back({at, isEdge ? 255 : 16 + 200 * near});
            } else if (!inner.contains(at))
                m_probes.push_back({at, FrameWeight});
        });
        m_knownMean = GetMean(m_known, {});
    }

    [[nodiscard]] std::optional<QPoint> FindBestPatch(QPoint hint)
    {
        const QRect offsets(-m_target.topLeft(), m_colours.GetRect().bottomRight() - m_target.bottomRight());
        Match best = offsets.contains(hint) ? Try(hint) : Match();
        best = std::min(best, Scan(offsets, CoarseColumns, CoarseRows));
        // The coarse net can miss the only places that there are.
        best = std::min(best, Scan(best.cost == NoMatch ? offsets : Around(best.offset, CoarseRows) & offsets, 1, 1));
        return best.cost == NoMatch ? std::nullopt : std::optional(best.offset);
    }

private:
    struct Probe {
        QPoint at;
        float weight;
    };
    struct Match {
        float cost = NoMatch;
        QPoint offset;
        bool operator<(const Match& other) const { return cost < other.cost; }
    };

    [[nodiscard]] Colour GetMean(const std::vector<QPoint>& points, QPoint offset) const
    {
        std::array<size_t, 3> sum{};
        for (const QPoint at : points)
            for (size_t channel = 0; channel < 3; ++channel)
                sum[channel] += m_colours[at + offset][channel];
        const size_t count = std::max<size_t>(points.size(), 1);
        return {uint8_t(sum[0] / count), uint8_t(sum[1] / count), uint8_t(sum[2] / count)};
    }

    Match Try(QPoint offset)
    {
        if (m_firstHole.GetShare(m_target.translated(offset)) > 0)
            return {};
        const float limit = m_limit;
        float cost = 1;
        for (const Probe& probe : m_probes)
            if ((cost += probe.weight * ColourDistance(m_colours[probe.at], m_colours[probe.at + offset])) > limit)
                return {};
        // A patch may fit at its rim and yet bring something else into the hole.
        if (const auto [fewer, more] = std::minmax({m_known.size(), m_unknown.size()}); fewer > 0)
            cost *= 1 + float(fewer) / float(more) * ColourDistance(m_knownMean, GetMean(m_unknown, offset));
        if (cost < m_limit)
            m_limit = cost;
        return {cost, offset};
    }

    // Of equal ones the first wins, however the threads run.
    Match Scan(const QRect& offsets, int columnStep, int rowStep)
    {
        std::vector<Match> rows(size_t((offsets.height() + rowStep - 1) / rowStep));
        (void)ParallelRows(int(rows.size()), 1, [&](int first, int end) {
            for (int row = first; row < end; ++row)
                for (int x = offsets.left(); x <= offsets.right(); x += columnStep)
                    rows[size_t(row)] = std::min(rows[size_t(row)], Try({x, offsets.top() + row * rowStep}));
        });
        return *std::min_element(rows.begin(), rows.end());
    }

    const CPointMap<Colour>& m_colours;
    const CHoleCounter& m_firstHole;
    const QRect m_target;
    std::vector<Probe> m_probes;
    std::vector<QPoint> m_known, m_unknown; // some of them
    Colour m_knownMean;
    std::atomic<float> m_limit = NoMatch; // the cost of some match: what is dearer needn't be summed up
};

QRect GetHoleBounds(const CPointMap<uint8_t>& hole, const QRect& area)
{
    QRect bounds;
    ForEachPoint(area, [&](QPoint at) {
        if (hole[at])
            bounds |= QRect(at, at);
    });
    return bounds;
}

// The pixel of the hole's rim that has most of the real picture around it, unless an edge runs into the hole.
QPoint SelectBest(const InpaintScene& scene, const CHoleCounter& firstHole, const QRect& bounds, int patchSize)
{
    constexpr int StructureReach = 7, EdgeThreshold = 50;
    const CPointMap<uint8_t>& hole = scene.hole;
    QPoint best;
    float highest = -2;
    ForEachPoint(bounds, [&](QPoint at) {
        if (!hole[at])
            return;
        const int x = at.x(), y = at.y();
        float priority = -1;
        if (!hole.Nearest(x - 1, y) || !hole.Nearest(x + 1, y) || !hole.Nearest(x, y - 1) || !hole.Nearest(x, y + 1)) {
            const int edge = GetEdge(scene.colours, at, StructureReach);
            priority
                = 255 * (1 - firstHole.GetShare(Around(at, patchSize / 2))) + float(edge > EdgeThreshold ? edge : 0);
        }
        if (priority > highest) {
            highest = priority;
            best = at;
        }
    });
    return best;
}

FillStep PastePatch(InpaintScene& scene, const QRect& target, QPoint offset, int overlap)
{
    FillStep step{target, offset, {target.width(), target.height()}};
    const CHoleCounter counter(scene.hole, target);
    ForEachPoint(target, [&](QPoint at) {
        const float weight = scene.hole[at] ? 1 : std::min(2.5F * counter.GetShare(Around(at, overlap)), 1.0F);
        step.weights[at - target.topLeft()] = weight;
        if (scene.hole[at])
            scene.colours[at] = scene.colours[at + offset];
    });
    return step;
}

} // namespace

std::optional<std::vector<FillStep>> PlanInpainting(InpaintScene scene, int patchSize, const Progress& progress)
{
    const QRect whole = scene.hole.GetRect();
    const CHoleCounter firstHole(scene.hole, whole);
    const int total = qRound(double(firstHole.GetShare(whole)) * whole.width() * whole.height());
    std::vector<FillStep> steps;
    int filled = 0;
    for (QRect bounds = whole; !(bounds = GetHoleBounds(scene.hole, bounds)).isEmpty();) {
        if (progress && !progress(filled, std::max(total, 1)))
            return {};
        const QPoint centre = SelectBest(scene, firstHole, bounds, patchSize);
        QRect target;
        // Where the hole leaves no room for a large patch, a smaller one may be found.
        for (int reach = std::max(patchSize / 2, 2); reach > 1; reach /= 2) {
            const QRect part = GetHoleBounds(scene.hole, Around(centre, reach) & whole);
            const int overlap = std::max(std::min(part.width(), part.height()) / 5, Context); // hides the seams
            target = part.adjusted(-overlap, -overlap, overlap, overlap) & whole;
            const QPoint hint = steps.empty() ? QPoint() : steps.back().offset;
            if (const auto offset = CExemplarSearch(scene, firstHole, target).FindBestPatch(hint)) {
                steps.push_back(PastePatch(scene, target, *offset, overlap));
                break;
            }
        }
        ForEachPoint(target, [&](QPoint at) { filled += std::exchange(scene.hole[at], 0); });
    }
    return steps;
}

} // namespace orv
