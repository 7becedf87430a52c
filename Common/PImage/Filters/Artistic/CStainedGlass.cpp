#include "Common/PImage/Filters/Artistic/CStainedGlass.h"

#include "Common/PImage/Pixels/CDice.h"
#include "Common/PImage/Private/FilterTools.h"

#include <atomic>

namespace orv {

namespace {

// A seed lies somewhere in each cell of a grid, and a pane is what is nearer to it than to any other.
class CPanes {
public:
    CPanes(QSize size, const CStainedGlassParams& wanted)
        : m_size(size)
        , m_cell(std::max(size.width() * wanted.m_chunkSize * 0.001, 3.0),
              std::max(size.height() * wanted.m_chunkSize * 0.001, 3.0))
        , m_across(int(size.width() / m_cell.width()) + 1)
        , m_up(int(size.height() / m_cell.height()) + 1)
    {
        for (int row = 0; row < m_up; ++row) {
            CDice dice(wanted.m_randomSeed, row);
            for (int column = 0; column < m_across; ++column)
                m_seeds.push_back({float((column + dice.Between(0, 1)) * m_cell.width()),
                    float((row + dice.Between(0, 1)) * m_cell.height())});
        }
    }

    [[nodiscard]] size_t Count() const { return m_seeds.size(); }

    void FindRow(int y, int* __restrict panes) const
    {
        const auto reach
            = [&](double side) { return std::min(int(std::hypot(m_cell.width(), m_cell.height()) / side) + 1, 6); };
        const int ownRow = int(y / m_cell.height());
        const double wide = (reach(m_cell.width()) + 0.5) * m_cell.width();
        std::vector<float> buffer(size_t(m_size.width()), HUGE_VALF);
        float* __restrict nearest = buffer.data();
        std::fill_n(panes, m_size.width(), 0);
        for (int row = std::max(ownRow - reach(m_cell.height()), 0);
             row <= std::min(ownRow + reach(m_cell.height()), m_up - 1); ++row)
            for (int index = row * m_across; index < (row + 1) * m_across; ++index) {
                const auto [seedX, seedY] = m_seeds[size_t(index)];
                for (int x = std::max(int(seedX - wide), 0), end = std::min(int(seedX + wide), m_size.width()); x < end;
                     ++x) {
                    const float distance
                        = (float(x) - seedX) * (float(x) - seedX) + (float(y) - seedY) * (float(y) - seedY);
                    panes[x] = distance < nearest[x] ? index : panes[x];
                    nearest[x] = std::min(distance, nearest[x]);
                }
            }
    }

private:
    QSize m_size;
    QSizeF m_cell;
    int m_across, m_up;
    std::vector<std::array<float, 2>> m_seeds;
};

} // namespace

CStainedGlass::CStainedGlass()
    : CImageFilter({FormatBGR24, FormatBGRA32, FormatRGBA64})
{
}

CDIBPtr CStainedGlass::Run(const CDIBPtr& source, const CFilterParams& params)
{
    const auto wanted = Clamped<CStainedGlassParams>(params);
    if (source->GetBitCount() < 24)
        return {};
    const int width = source->GetWidth(), height = source->GetHeight();
    const CPanes panes(source->GetSize(), wanted);
    const auto owners = std::make_unique_for_overwrite<int[]>(size_t(width) * size_t(height));
    const auto ownersOf = [&](int y) { return owners.get() + ptrdiff_t(std::min(y, height - 1)) * width; };
    std::vector<std::array<std::atomic<int64_t>, 4>> sums(panes.Count());
    const auto measure = [&](int y) {
        int* owner = ownersOf(y);
        panes.FindRow(y, owner);
        for (int x = 0; x < width;) {
            const int pane = owner[x];
            std::array<int64_t, 4> run{};
            for (; x < width && owner[x] == pane; ++x) {
                const Rgb colour = ColourAt(*source, x, y);
                run = {run[0] + colour.red, run[1] + colour.green, run[2] + colour.blue, run[3] + 1};
            }
            for (size_t i = 0; i < run.size(); ++i)
                sums[size_t(pane)][i] += run[i];
        }
    };
    if (!EachRow(height, PartOf(params, 0, 0.8), measure))
        return {};
    std::vector<Rgb> colours;
    for (const auto& [red, green, blue, count] : sums)
        colours.push_back(count > 0 ? Rgb{int(red / count), int(green / count), int(blue / count)} : Rgb());
    return MapPixels(*source, StepOf<ProgressOnly>(params, 0.8, 1), [&, lead = LineWidth(*source)](int y) {
        return [&, own = ownersOf(y), above = ownersOf(y + lead)](int x, Rgb) {
            const int right = std::min(x + lead, width - 1);
            return own[right] != own[x] || above[x] != own[x] || above[right] != own[x] ? Rgb()
                                                                                        : colours[size_t(own[x])];
        };
    });
}

} // namespace orv
