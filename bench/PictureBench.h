// For benchmarks of pixel work: how long it takes, and a contact sheet of what it does.
#pragma once

#include <QColorSpace>
#include <QElapsedTimer>
#include <QImage>
#include <QPainter>
#include <QVector3D>

namespace orv {

template<typename Work>
double Milliseconds(const Work& work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e6;
}

using Cells = std::vector<std::pair<QString, QImage>>; // titles and pictures; the first is the largest

inline bool SaveSheet(const Cells& pictures, int columns, const QString& path)
{
    const QSize cell = pictures.front().second.size() + QSize(4, 20);
    QImage sheet(
        cell.width() * columns, cell.height() * ((int(pictures.size()) + columns - 1) / columns), QImage::Format_RGB32);
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    for (int i = 0; const auto& [title, picture] : pictures) {
        const QPoint at(i % columns * cell.width(), i / columns * cell.height());
        painter.drawText(at + QPoint(2, 15), title);
        painter.drawImage(at + QPoint(0, 20), picture);
        ++i;
    }
    return sheet.save(path);
}

inline QVector3D LabOf(QRgb pixel)
{
    static const QColorTransform toLight
        = QColorSpace(QColorSpace::SRgb).transformationToColorSpace(QColorSpace::SRgbLinear);
    const QColor light = toLight.map(QColor(pixel));
    const auto part = [&](QVector3D weights) {
        const float value = QVector3D::dotProduct(weights, {light.redF(), light.greenF(), light.blueF()});
        return value > 0.008856F ? std::cbrt(value) : 7.787F * value + 16.0F / 116;
    };
    const float x = part({0.4339F, 0.3762F, 0.1899F}), y = part({0.2126F, 0.7152F, 0.0722F}),
                z = part({0.0177F, 0.1095F, 0.8728F});
    return {116 * y - 16, 500 * (x - y), 200 * (y - z)};
}

// Of two pictures of one size.
inline double MeanDeltaE(const QImage& one, const QImage& other)
{
    double sum = 0;
    for (int y = 0; y < one.height(); ++y)
        for (int x = 0; x < one.width(); ++x)
            sum += LabOf(one.pixel(x, y)).distanceToPoint(LabOf(other.pixel(x, y)));
    return sum / one.width() / one.height();
}

} // namespace orv
