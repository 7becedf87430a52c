#include "Common/PImage/Effects/CPlane.h"

#include "Common/PImage/CDIB.h"

namespace orv {

CPlane::CPlane(const QRect& area)
    : m_area(area)
{
    const size_t bytes = size_t(Stride()) * size_t(area.height()) * sizeof(float);
    m_memory.reset(reinterpret_cast<float*>(CDIB::AllocatePixels(bytes)),
        [](float* values) { CDIB::FreePixels(reinterpret_cast<uint8_t*>(values)); });
    m_values = m_memory.get();
    if (!m_values)
        throw std::bad_alloc();
}

CPlane::CPlane(const QRect& area, float value)
    : CPlane(area)
{
    std::fill_n(m_values, size_t(Stride()) * size_t(area.height()), value);
}

CPlane::CPlane(const EffectTile& tile, int plane)
    : m_area(tile.area)
    , m_values(tile.planes[size_t(plane)])
{
}

void CPlane::ReadRow(int x, int y, int count, float* to) const
{
    const float* row = NearestRow(y);
    const int offset = x - m_area.left();
    const int first = std::clamp(-offset, 0, count), end = std::clamp(Width() - offset, first, count);
    std::fill(to, to + first, row[0]);
    if (first < end)
        std::copy(row + offset + first, row + offset + end, to + first);
    std::fill(to + end, to + count, row[Width() - 1]);
}

CPlane CPlane::Translated(QPoint by) const
{
    CPlane moved = *this;
    moved.m_area.translate(by);
    return moved;
}

CScratchTile::CScratchTile(const QRect& where)
    : EffectTile{where, {}}
{
    for (float*& plane : planes)
        plane = m_planes.emplace_back(where).Row(where.top());
}

void ForEachBand(const QRect& area, const std::function<void(const QRect&)>& body)
{
    constexpr int64_t worthSharing = 150'000; // pixels
    constexpr int pairsInBand = 32;
    if (int64_t(area.width()) * area.height() < worthSharing)
        return body(area);
    (void)ParallelRows((area.height() + 1) / 2, pairsInBand, [&](int first, int end) {
        body(QRect(area.left(), area.top() + 2 * first, area.width(), 2 * (end - first)) & area);
    });
}

} // namespace orv
