#include "Common/PImage/Filters/Repair/CRepairBrush.h"
#include "Common/PImage/Private/SampleRows.h"

namespace orv {

namespace {

// What must be added to a patch: known where it isn't used, and stretched like a membrane between.
struct Membrane {
    int width, height;
    std::vector<float> values = std::vector<float>(size_t(width) * size_t(height));
    std::vector<uint8_t> isKnown = std::vector<uint8_t>(values.size());

    [[nodiscard]] size_t At(int x, int y) const
    {
        return size_t(std::clamp(y, 0, height - 1)) * size_t(width) + size_t(std::clamp(x, 0, width - 1));
    }

    template<typename Body>
    void ForEach(const Body& body) const
    {
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                body(x, y, At(x, y));
    }

    // Begins with the answer for half the size, so that a few rounds do at each size.
    void Stretch()
    {
        if (width == 1 && height == 1)
            return;
        Membrane half{(width + 1) / 2, (height + 1) / 2};
        ForEach([&](int x, int y, size_t at) {
            if (const size_t to = half.At(x / 2, y / 2); isKnown[at])
                half.values[to] += (values[at] - half.values[to]) / float(++half.isKnown[to]);
        });
        half.Stretch();
        ForEach([&](int x, int y, size_t at) {
            if (!isKnown[at])
                values[at] = half.values[half.At(x / 2, y / 2)];
        });
        for (int round = 0; round < 24; ++round)
            ForEach([&](int x, int y, size_t at) {
                if (!isKnown[at])
                    values[at]
                        = (values[At(x - 1, y)] + values[At(x + 1, y)] + values[At(x, y - 1)] + values[At(x, y + 1)])
                        / 4;
            });
    }
};

// The marked places of an area, each by itself: the rectangle around two small ones may be the whole picture.
std::vector<QRect> FindSpots(const CDIB& mask, const QRect& area)
{
    std::vector<uint8_t> rows(size_t(area.height())), columns(size_t(area.width()));
    for (size_t y = 0; y < rows.size(); ++y) {
        const uint8_t* marks = mask.GetScanLine(area.top() + int(y)) + area.left();
        for (size_t x = 0; x < columns.size(); ++x)
            if (marks[x] > 128)
                rows[y] = columns[x] = 1;
    }
    const auto cut = [](const std::vector<uint8_t>& isMarked, int start) {
        constexpr int Apart = 32;
        std::vector<std::pair<int, int>> runs; // the first and the last
        for (int at = start; const uint8_t marked : isMarked) {
            if (marked && (runs.empty() || at - runs.back().second > Apart))
                runs.emplace_back(at, at);
            if (marked)
                runs.back().second = at;
            ++at;
        }
        return runs;
    };
    const auto down = cut(rows, area.top()), across = cut(columns, area.left());
    std::vector<QRect> spots;
    for (const auto& [top, bottom] : down)
        for (const auto& [left, right] : across) {
            const QRect part(QPoint(left, top), QPoint(right, bottom));
            const std::vector<QRect> inner
                = down.size() * across.size() > 1 ? FindSpots(mask, part) : std::vector{part};
            spots.insert(spots.end(), inner.begin(), inner.end());
        }
    return spots;
}

} // namespace

void SeamlessCloneRegion(CDIB& picture, const CDIB& patch, QPoint at, const CDIB& mask)
{
    const int channels = picture.GetChannelCount();
    const QRect area(at.x(), picture.GetHeight() - at.y() - patch.GetHeight(), patch.GetWidth(), patch.GetHeight());
    const std::vector<QRect> spots = FindSpots(mask, area); // with rows as in the buffers, from the bottom
    const auto clone = [&]<typename Sample>(Sample, int channel, const QRect& spot) {
        const auto own = [&](int x, int y) -> Sample& {
            return RowOf<Sample>(picture, spot.top() + y)[(spot.left() + x) * channels + channel];
        };
        const QPoint inPatch = spot.topLeft() - area.topLeft();
        const auto lent = [&](int x, int y) {
            return float(RowOf<Sample>(patch, inPatch.y() + y)[(inPatch.x() + x) * channels + channel]);
        };
        Membrane shift{spot.width(), spot.height()};
        shift.ForEach([&](int x, int y, size_t index) {
            shift.isKnown[index] = mask.GetScanLine(spot.top() + y)[spot.left() + x] <= 128;
            shift.values[index] = float(own(x, y)) - lent(x, y);
        });
        shift.Stretch();
        shift.ForEach([&](int x, int y, size_t index) {
            own(x, y) = Sample(std::clamp(lent(x, y) + shift.values[index] + 0.5F, 0.0F, float(Sample(~0))));
        });
    };
    (void)ParallelRows(std::min(channels, 3), 1, [&](int first, int end) {
        for (int channel = first; channel < end; ++channel)
            for (const QRect& spot : spots) // the rim around it is known
                WithSamples(picture, [&](auto sample) { clone(sample, channel, spot.adjusted(-1, -1, 1, 1) & area); });
    });
}

} // namespace orv
