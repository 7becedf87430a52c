#include "Common/ThemeLib/FitPixmap.h"

#include <QWidget>

QPixmap FitPixmap(const QImage& picture, const QSize& box, const QWidget& widget)
{
    if (picture.isNull())
        return {};
    const qreal ratio = widget.devicePixelRatioF();
    QPixmap pixmap = QPixmap::fromImage(picture.scaled(box * ratio, Qt::KeepAspectRatio, Qt::SmoothTransformation));
    pixmap.setDevicePixelRatio(ratio);
    return pixmap;
}
