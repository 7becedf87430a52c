// For benchmarks of pixel work: how long it takes, and a contact sheet of what it does.
#pragma once

#include <QElapsedTimer>
#include <QImage>
#include <QPainter>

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

} // namespace orv
