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

} // namespace

void SeamlessCloneRegion(CDIB& picture, const CDIB& patch, QPoint at, const CDIB& mask)
{
    const int channels = picture.GetChannelCount(), firstRow = picture.GetHeight() - at.y() - patch.GetHeight();
    const auto clone = [&]<typename Sample>(Sample, int channel) {
        const auto own = [&](int x, int y) -> Sample& {
            return RowOf<Sample>(picture, firstRow + y)[(at.x() + x) * channels + channel];
        };
        const auto lent = [&](int x, int y) { return float(RowOf<Sample>(patch, y)[x * channels + channel]); };
        Membrane shift{patch.GetWidth(), patch.GetHeight()};
        shift.ForEach([&](int x, int y, size_t index) {
            shift.isKnown[index] = mask.GetScanLine(firstRow + y)[at.x() + x] <= 128;
            shift.values[index] = float(own(x, y)) - lent(x, y);
        });
        shift.Stretch();
        shift.ForEach([&](int x, int y, size_t index) {
            own(x, y) = Sample(std::clamp(lent(x, y) + shift.values[index] + 0.5F, 0.0F, float(Sample(~0))));
        });
    };
    (void)ParallelRows(std::min(channels, 3), 1, [&](int first, int end) {
        for (int channel = first; channel < end; ++channel)
            WithSamples(picture, [&](auto sample) { clone(sample, channel); });
    });
}

} // namespace orv
