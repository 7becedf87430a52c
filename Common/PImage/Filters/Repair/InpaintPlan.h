// Which patches of a picture fill a hole in it, and in which order (after Criminisi, Pérez and Toyama): from the rim
// inwards, strong edges first, each time with the patch that goes on best from what is known.
#pragma once

#include "Common/Threads/Parallel.h"

#include <QRect>

#include <array>
#include <optional>
#include <vector>

namespace orv {

template<typename Value>
class CPointMap {
public:
    CPointMap(int width, int height)
        : m_rect(0, 0, width, height)
        , m_values(size_t(width) * size_t(height))
    {
    }

    [[nodiscard]] const QRect& GetRect() const { return m_rect; }
    Value& operator[](QPoint at) { return m_values[IndexOf(at)]; }
    const Value& operator[](QPoint at) const { return m_values[IndexOf(at)]; }
    [[nodiscard]] const Value& Nearest(int x, int y) const
    {
        return (*this)[{std::clamp(x, 0, m_rect.right()), std::clamp(y, 0, m_rect.bottom())}];
    }

private:
    [[nodiscard]] size_t IndexOf(QPoint at) const { return size_t(at.y()) * size_t(m_rect.width()) + size_t(at.x()); }

    QRect m_rect;
    std::vector<Value> m_values;
};

template<typename Body>
void ForEachPoint(const QRect& rect, const Body& body)
{
    for (int y = rect.top(); y <= rect.bottom(); ++y)
        for (int x = rect.left(); x <= rect.right(); ++x)
            body(QPoint(x, y));
}

struct InpaintScene {
    using Colour = std::array<uint8_t, 3>;

    InpaintScene(int width, int height)
        : colours(width, height)
        , hole(width, height)
    {
    }

    CPointMap<Colour> colours;
    CPointMap<uint8_t> hole; // 1 or 0
};

struct FillStep {
    QRect target;
    QPoint offset;            // from the target to what it is filled with, which never touches the hole
    CPointMap<float> weights; // of the target: 1 in the hole, fading around it
};

// Nothing when it is stopped. Parts of the hole for which there is no patch are left out.
[[nodiscard]] std::optional<std::vector<FillStep>> PlanInpainting(
    InpaintScene scene, int patchSize, const Progress& progress);

} // namespace orv
