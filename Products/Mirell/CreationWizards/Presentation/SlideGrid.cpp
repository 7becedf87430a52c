#include "Products/Mirell/CreationWizards/Presentation/SlideGrid.h"

#include <QTransform>

SlidePlaces PlaceOnSlide(QSizeF slide, const SlideLayout& layout, double titleHeight, double captionHeight)
{
    // Laid out on a slide of this size, then brought to that of the presentation.
    constexpr QSizeF size(720, 540);
    constexpr double besides = 30, above = 20, gap = 15;
    const QTransform toSlide = QTransform::fromScale(slide.width() / size.width(), slide.height() / size.height());
    QRectF grid(QPointF(), size);
    grid.adjust(besides, above, -besides, -above);

    SlidePlaces places;
    double below = 0;
    if (titleHeight > 0) {
        places.title = toSlide.mapRect(QRectF(grid.left(), grid.top(), grid.width(), titleHeight));
        below = titleHeight + gap;
    }
    const double width = grid.width() / layout.columns, height = (grid.height() - below) / layout.rows;
    for (int row = 0; row < layout.rows; ++row)
        for (int column = 0; column < layout.columns; ++column) {
            QRectF picture(grid.left() + column * width, grid.top() + row * height, width, height);
            picture.adjust(gap, gap + below, -gap, -gap); // what the title took is left free below: captions may grow
            QRectF caption;
            if (captionHeight > 0) {
                caption = picture;
                caption.setTop(picture.bottom() - captionHeight);
                picture.setBottom(caption.top() - gap);
            }
            places.cells.push_back({toSlide.mapRect(picture), toSlide.mapRect(caption)});
        }
    return places;
}

QRectF FitPicture(QSizeF picture, const QRectF& place)
{
    QRectF fitted(QPointF(), picture.scaled(place.size(), Qt::KeepAspectRatio));
    fitted.moveCenter(place.center());
    return fitted;
}
