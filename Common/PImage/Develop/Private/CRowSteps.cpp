#include "Common/PImage/Develop/Private/CRowSteps.h"

#include "Common/PImage/Develop/Private/MovePixels.h"
#include "Common/PImage/Effects/CPlane.h"

namespace orv {

namespace {

ORV_WIDE_VECTORS void ReadRun(const uint16_t* __restrict from, PixelRun& run)
{
    for (size_t i = 0, count = size_t(run.count); i < count; ++i)
        for (size_t c = 0; c < 4; ++c)
            run.planes[c][i] = float(from[4 * i + c]) * (1.0F / 65535);
}

ORV_WIDE_VECTORS void WriteRun(const PixelRun& run, uint16_t* __restrict to)
{
    for (size_t i = 0, count = size_t(run.count); i < count; ++i) {
        for (size_t c = 0; c < 3; ++c)
            to[4 * i + c] = uint16_t(int(Unit(run.planes[c][i]) * 65535 + 0.5F));
        to[4 * i + 3] = 65535;
    }
}

template<typename Sample>
void SampleRun(const PixelRun& run, const CDIB& picture, int channel, float* to)
{
    constexpr int samples = sizeof(Sample) == 1 ? 1 : 4;
    const int width = picture.GetWidth(), bottom = picture.GetHeight() - 1;
    const float across = float(width) / float(run.surface.whole.width());
    const float y = std::clamp(
        (float(run.at.y()) + 0.5F) * float(bottom + 1) / float(run.surface.whole.height()) - 0.5F, 0.0F, float(bottom));
    const auto* upper = reinterpret_cast<const Sample*>(picture.GetScanLine(bottom - int(y))) + channel;
    const auto* lower
        = reinterpret_cast<const Sample*>(picture.GetScanLine(std::max(bottom - int(y) - 1, 0))) + channel;
    const float down = (y - std::floor(y)) / Sample(~0), up = 1.0F / Sample(~0) - down;
    for (int i = 0; i < run.count; ++i) {
        const float x = std::max((float(run.at.x() + i) + 0.5F) * across - 0.5F, 0.0F);
        const int left = int(x) * samples, right = std::min(int(x) + 1, width - 1) * samples;
        const float first = upper[left] * up + lower[left] * down;
        to[i] = first + (upper[right] * up + lower[right] * down - first) * (x - float(int(x)));
    }
}

} // namespace

std::vector<LocalEntry> CollectLocal(const CDevelopParams& params, AdjustmentFamily family, LocalAdjustment kind)
{
    std::vector<LocalEntry> entries;
    for (size_t first = 0; const CSelectiveAdjustmentGroup* group : params.GetSelectiveGroups()) {
        if (group->Family == family)
            for (const SelectiveAdjustmentEntry* entry : group->Collect(kind))
                entries.push_back({first + size_t(entry - group->Entries.data()), entry});
        first += CSelectiveAdjustmentGroup::s_entryCount;
    }
    return entries;
}

std::vector<LocalEntry> CollectWeighted(const CDevelopParams& params)
{
    std::vector<LocalEntry> entries;
    for (size_t slot = 0; const CSelectiveAdjustmentGroup* group : params.GetSelectiveGroups()) {
        for (const SelectiveAdjustmentEntry& entry : group->Entries) {
            if (group->Active && entry.IsInForce() && (entry.Selected || entry.HasAdjustment()))
                entries.push_back({slot, &entry});
            ++slot;
        }
    }
    return entries;
}

const uint8_t* PixelRun::RowOf(const CDIB& ofArea) const
{
    return ofArea.GetScanLine(surface.area.bottom() - at.y())
        + ptrdiff_t(at.x() - surface.area.left()) * ofArea.GetBytesPerPixel();
}

void PixelRun::Sample(const CDIB& ofWhole, int channel, Values& values) const
{
    (ofWhole.GetBitCount() == 8 ? SampleRun<uint8_t> : SampleRun<uint16_t>)(*this, ofWhole, channel, values.data());
}

PixelRun::Values CLocalAmount::Along(const PixelRun& run) const
{
    PixelRun::Values sums;
    sums.fill(m_global);
    for (const auto& [slot, value] : m_terms) {
        const uint8_t* __restrict weights = run.Weights(slot);
        for (size_t i = 0, count = size_t(run.count); i < count; ++i)
            sums[i] += float(weights[i]) * (value / 255);
    }
    return sums;
}

void CRowSteps::Add(Step step)
{
    FinishCurves();
    m_steps.push_back(std::move(step));
}

void CRowSteps::AddCurve(std::function<double(double)> curve)
{
    m_curves.push_back([curve = std::move(curve)](size_t, double value) { return curve(value); });
}

void CRowSteps::AddCurves(Curve curves)
{
    m_curves.push_back(std::move(curves));
    m_curvesDiffer = true;
}

void CRowSteps::FinishCurves()
{
    if (m_curves.empty())
        return;
    std::vector<CCurveTable> tables;
    for (size_t channel = 0; channel < (m_curvesDiffer ? 3 : 1); ++channel) {
        tables.emplace_back([&](double value) {
            for (const Curve& curve : m_curves)
                value = std::fmin(std::fmax(curve(channel, value), 0), 1);
            return value;
        });
    }
    m_curves.clear();
    m_curvesDiffer = false;
    m_steps.push_back([tables = std::move(tables)](PixelRun& run) {
        for (size_t channel = 0; channel < 3; ++channel)
            tables[channel % tables.size()].Apply(run.planes[channel].data(), run.count);
    });
}

bool ForEachRun(const DevelopSurface& surface, const CRowSteps::Step& body, const Progress& progress)
{
    const QRect area = surface.area;
    const auto rows = [&](int first, int end) {
        PixelRun run{surface, {}, 0, {}};
        for (int y = area.top() + first; y < area.top() + end; ++y) {
            for (int x = area.left(); x <= area.right(); x += PixelRun::s_longest) {
                run.at = {x, y};
                run.count = std::min(PixelRun::s_longest, area.right() + 1 - x);
                body(run);
            }
        }
    };
    return ParallelRows(area.height(), 8, rows, progress);
}

CDIBPtr CRowSteps::Run(const DevelopSurface& surface, const Progress& progress)
{
    FinishCurves();
    const CDIBPtr result = NewPicture(surface.area.size());
    const auto change = [&](PixelRun& run) {
        ReadRun(reinterpret_cast<const uint16_t*>(run.RowOf(*surface.pixels)), run);
        for (const Step& step : m_steps)
            step(run);
        WriteRun(run, reinterpret_cast<uint16_t*>(const_cast<uint8_t*>(run.RowOf(*result))));
    };
    return ForEachRun(surface, change, progress) ? result : CDIBPtr();
}

} // namespace orv
