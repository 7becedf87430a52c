// SlideGrid: where pictures and texts stand on a slide of a presentation.
#pragma once

#include <QRectF>

#include <vector>

struct SlideLayout {
    int rows = 1, columns = 1;
    [[nodiscard]] int GetCount() const { return rows * columns; }
};
inline constexpr SlideLayout SlideLayouts[] = {{1, 1}, {1, 2}, {2, 2}, {2, 3}, {2, 4}, {3, 3}};

// In points on the slide. Texts with a height of 0 have no place.
struct SlidePlaces {
    QRectF title;
    struct Cell {
        QRectF picture, caption;
    };
    std::vector<Cell> cells;
};
[[nodiscard]] SlidePlaces PlaceOnSlide(
    QSizeF slide, const SlideLayout& layout, double titleHeight, double captionHeight);

[[nodiscard]] QRectF FitPicture(QSizeF picture, const QRectF& place); // whole, in the middle
