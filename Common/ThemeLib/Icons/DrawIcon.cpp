#include "Common/ThemeLib/Icons/DrawIcon.h"

#include <QFile>
#include <QPainter>
#include <QPixmapCache>
#include <QSvgRenderer>

QPixmap DrawIcon(const QString& name, const QSize& pixels, const QColor& colour)
{
    const QString key = QStringLiteral("%1 %2 %3x%4").arg(name, colour.name()).arg(pixels.width()).arg(pixels.height());
    QPixmap icon;
    if (QPixmapCache::find(key, &icon))
        return icon;

    QFile file(QStringLiteral(":/icons/%1.svg").arg(name));
    if (!file.open(QIODevice::ReadOnly)) {
        qWarning("no icon %s", qPrintable(name));
        return icon;
    }
    icon = QPixmap(pixels);
    icon.fill(Qt::transparent);
    QPainter painter(&icon);
    QSvgRenderer renderer(file.readAll().replace("currentColor", colour.name().toLatin1()));
    renderer.setAspectRatioMode(Qt::KeepAspectRatio);
    renderer.render(&painter, QRectF(QPointF(), pixels));
    painter.end();
    QPixmapCache::insert(key, icon);
    return icon;
}
