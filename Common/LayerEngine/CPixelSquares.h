// CPixelSquares: what a picture held where somebody paints, kept aside in squares.
//
// A few buffers hold many squares, so that a history can move them into files. Places count from the top left.
#pragma once

#include "Common/PImage/CDIB.h"

#include <map>
#include <vector>

namespace orv {

class CPixelSquares {
public:
    // Copies the squares that the area touches, but for those that are kept already. False without memory.
    bool Keep(const CDIBPtr& picture, const QRect& area);
    // The same squares of another picture of that size. Empty without memory.
    [[nodiscard]] CPixelSquares KeepSame(const CDIBPtr& picture) const;

    // Into a buffer that shows this area of the picture.
    void CopyTo(const CDIBPtr& part, const QRect& area) const;

    [[nodiscard]] bool IsEmpty() const { return m_places.empty(); }
    [[nodiscard]] QRect GetBounds() const;

    // The pixels go, while the places stay; and come back in the same order.
    [[nodiscard]] std::vector<CDIBPtr> TakeBuffers() { return std::exchange(m_buffers, {}); }
    void SetBuffers(std::vector<CDIBPtr> buffers) { m_buffers = std::move(buffers); }

private:
    struct Place {
        size_t buffer;
        int top;
    };
    QRect m_picture;
    std::map<std::pair<int, int>, Place> m_places; // by the left top corner in the picture
    std::vector<CDIBPtr> m_buffers;
    int m_free = 0; // rows at the end of the last buffer
};

} // namespace orv
