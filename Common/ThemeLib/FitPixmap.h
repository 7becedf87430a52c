// A whole picture in a box of a window's units, with all the pixels that the widget's screen has there.
#pragma once

#include <QPixmap>

class QWidget;

[[nodiscard]] QPixmap FitPixmap(const QImage& picture, const QSize& box, const QWidget& widget);
