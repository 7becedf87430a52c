// A picture that shows what filters do to it: soft changes, hard edges, four different corners.
#pragma once

#include <QImage>
#include <QPainter>

namespace orv {

inline QImage MakeTestPicture(int width, int height)
{
    QImage picture(width, height, QImage::Format_RGB32);
    QPainter painter(&picture);
    QLinearGradient sky(0, 0, width, height);
    sky.setColorAt(0, QColor(30, 60, 160));
    sky.setColorAt(1, QColor(250, 220, 150));
    painter.fillRect(picture.rect(), sky);
    painter.fillRect(width / 8, height / 2, width / 4, height / 3, QColor(200, 30, 20));
    painter.fillRect(width * 5 / 8, height / 8, width / 4, height / 4, QColor(20, 140, 40));
    return picture;
}

// In levels, over all pixels and colours.
inline double MeanDifference(const QImage& one, const QImage& other)
{
    const QImage a = one.convertToFormat(QImage::Format_RGB888), b = other.convertToFormat(QImage::Format_RGB888);
    if (a.size() != b.size() || a.isNull())
        return 255;
    double sum = 0;
    for (int y = 0; y < a.height(); ++y)
        for (int x = 0; x < a.width() * 3; ++x)
            sum += std::abs(int(a.constScanLine(y)[x]) - int(b.constScanLine(y)[x]));
    return sum / (3.0 * a.width() * a.height());
}

} // namespace orv
