// AngledLineSet: parallel lines across a picture at an angle. Every pixel lies on exactly one.
//
// Lines run along the columns or along the rows, whichever is nearer, and are worked out when they are used.
#pragma once

#include "Common/PImage/Private/FilterTools.h"

#include <span>

namespace orv {

class AngledLineSet {
public:
    AngledLineSet(QSize size, int degrees);

    [[nodiscard]] int GetCount() const { return m_endLine - m_firstLine; }
    [[nodiscard]] int GetDirection() const { return m_direction; } // 1 or -1: the steps that go against the angle
    void GetLine(int index, std::vector<QPoint>& points) const;    // in columns and storage rows; may be empty

private:
    bool m_isAlongRows;
    int m_direction, m_firstLine, m_endLine, m_breadth;
    std::vector<int> m_offsets; // across, for each step
};

struct Rgba : Rgb {
    int alpha = 0;
};

struct PixelLine {
    int index = 0, direction = 1;
    std::vector<QPoint> places = {};
    std::vector<Rgba> from = {}, to = {}; // `to` begins as a copy

    [[nodiscard]] int Length() const { return int(places.size()); }
    [[nodiscard]] bool Has(int step) const { return step >= 0 && step < Length(); }
};

// A new picture, line by line on all cores. For 24 bits and more; empty when stopped and without memory.
[[nodiscard]] CDIBPtr MapLines(
    const CDIBPtr& source, int degrees, const Progress& progress, const std::function<void(PixelLine&)>& change);

// Each line slides along itself by `shiftOf(index)`. What is uncovered gets the fill, or stays without one.
[[nodiscard]] CDIBPtr SlideLines(const CDIBPtr& source, int degrees, std::optional<ColorQuad> fill,
    const Progress& progress, const std::function<int(int index)>& shiftOf);

} // namespace orv
