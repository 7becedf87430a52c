#include "Common/ThemeLib/Theme.h"

#include <QFile>
#include <QIconEngine>
#include <QPixmapCache>
#include <QSvgRenderer>

namespace {

// Draws an icon in the colour that its state has in the current theme, so that icons follow a theme switch.
class CThemeIconEngine : public QIconEngine {
public:
    CThemeIconEngine(QString name, CheckedIcon checked, QColor fixed = {})
        : m_name(std::move(name))
        , m_checked(checked)
        , m_fixed(std::move(fixed))
    {
    }

    QIconEngine* clone() const override { return new CThemeIconEngine(*this); }
    bool isNull() override { return m_name.isEmpty(); }

    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State state, qreal /*scale*/) override
    {
        return pixmap(size, mode, state);
    }

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override
    {
        const QColor color = Color(mode, state);
        const QString key
            = QStringLiteral("%1 %2 %3x%4").arg(m_name, color.name()).arg(size.width()).arg(size.height());
        QPixmap pixmap;
        if (QPixmapCache::find(key, &pixmap))
            return pixmap;

        QFile file(QStringLiteral(":/icons/%1.svg").arg(m_name));
        if (!file.open(QIODevice::ReadOnly)) {
            qWarning("no icon %s", qPrintable(m_name));
            return pixmap;
        }
        pixmap = QPixmap(size);
        pixmap.fill(Qt::transparent);
        QPainter painter(&pixmap);
        QSvgRenderer renderer(file.readAll().replace("currentColor", color.name().toLatin1()));
        renderer.setAspectRatioMode(Qt::KeepAspectRatio);
        renderer.render(&painter, QRectF(QPointF(), size));
        painter.end();
        QPixmapCache::insert(key, pixmap);
        return pixmap;
    }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override
    {
        const qreal ratio = painter->device()->devicePixelRatio();
        QPixmap own = pixmap((QSizeF(rect.size()) * ratio).toSize(), mode, state);
        own.setDevicePixelRatio(ratio);
        painter->drawPixmap(rect.topLeft(), own);
    }

private:
    [[nodiscard]] QColor Color(QIcon::Mode mode, QIcon::State state) const
    {
        if (m_fixed.isValid())
            return m_fixed;
        if (mode == QIcon::Disabled)
            return ThemeColor("ToolBar/TextDisabled");
        if (mode == QIcon::Selected)
            return ThemeColor("Globals/TextHilite");
        if (state == QIcon::On && m_checked == CheckedIcon::Accent)
            return ThemeColor("Frame/AccentText");
        return ThemeColor("ToolBar/Text");
    }

    QString m_name;
    CheckedIcon m_checked;
    QColor m_fixed; // valid: this colour in every state
};

} // namespace

QIcon ThemeIcon(const QString& name, CheckedIcon checked)
{
    return QIcon(new CThemeIconEngine(name, checked));
}

QIcon TintedIcon(const QString& name, const QColor& color)
{
    return QIcon(new CThemeIconEngine(name, CheckedIcon::Plain, color));
}
