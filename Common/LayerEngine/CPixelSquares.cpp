#include "Common/LayerEngine/CPixelSquares.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Fill.h"

namespace orv {

namespace {

constexpr int Side = 128;
constexpr int MostInOneBuffer = 64;

} // namespace

bool CPixelSquares::Keep(const CDIBPtr& picture, const QRect& area)
{
    if (!picture)
        return false;
    m_picture = picture->GetRect();
    const QRect wanted = area & m_picture;
    for (int y = wanted.top() / Side * Side; !wanted.isEmpty() && y <= wanted.bottom(); y += Side)
        for (int x = wanted.left() / Side * Side; x <= wanted.right(); x += Side) {
            if (m_places.contains({x, y}))
                continue;
            if (m_free == 0) { // each is larger than the one before, so that a dab takes little
                const int rows = Side * std::min(1 << std::min<size_t>(m_buffers.size(), 16), MostInOneBuffer);
                CDIBPtr buffer = CDIBFactory::GetInstance()->GetSimilarDIB(*picture, Side, rows);
                if (!buffer)
                    return false;
                m_buffers.push_back(std::move(buffer));
                m_free = rows;
            }
            const int top = m_buffers.back()->GetHeight() - m_free;
            IP_CopyRect(picture, {x, y, Side, Side}, m_buffers.back(), {0, top});
            m_places[{x, y}] = {m_buffers.size() - 1, top};
            m_free -= Side;
        }
    return true;
}

CPixelSquares CPixelSquares::KeepSame(const CDIBPtr& picture) const
{
    CPixelSquares same;
    for (const auto& [corner, place] : m_places)
        if (!same.Keep(picture, {corner.first, corner.second, 1, 1}))
            return {};
    return same;
}

void CPixelSquares::CopyTo(const CDIBPtr& part, const QRect& area) const
{
    for (const auto& [corner, place] : m_places) {
        const QPoint at(corner.first, corner.second);
        const QRect square = QRect(at, QSize(Side, Side)) & m_picture;
        if (square.intersects(area))
            IP_CopyRect(m_buffers[place.buffer], {{0, place.top}, square.size()}, part, at - area.topLeft());
    }
}

QRect CPixelSquares::GetBounds() const
{
    QRect bounds;
    for (const auto& [corner, place] : m_places)
        bounds |= QRect(corner.first, corner.second, Side, Side);
    return bounds & m_picture;
}

} // namespace orv
